// The commands that find a GPS, and exchange tracks, waypoints and routes with it.
#include "view/commands/ReceiverCommands.h"

#include <fstream>

#include "StorageElements/TListStorageElements.h"
#include "StorageElements/TStorageElement_GPS_Serial.h"
#include "base/threads/TProcesosLentos.h"
#include "devices/TListaProtocolos.h"
#include "devices/TProtocolos.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/tracks/TForm_Select_Track_Descargar.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "document/operations/SendingToGps.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/commands/DeviceCommands.h"
#include "view/commands/Edits.h"
#include "view/navigation/LiveInput.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;

// While it lives, jobs go to the unit that shows as a disk, if there is one and the user has chosen no other
// GPS.
class UnitAtHand {
public:
    explicit UnitAtHand(TVisor_VarnoGPS& view) {
        const TConfigPuerto& gps = Config->puertos[0];
        const bool isChosen = gps.puerto != PORT_Automatic && TConfigPuerto(gps).Lee(0);
        const auto* const unit = Devices(view).First<TStorageElement_GPS_Serial>();
        if (!isChosen && LProtocolos->Actual() == &(*LProtocolos)[0] && unit && unit->EsHardDrive())
            disk_.emplace(UNIT_Garmin);
    }

private:
    std::optional<TListaProtocolos::DirectUnit> disk_;
};

// ---- Downloading

// The view goes to what has come last.
void ShowDownload(CommandCall& call) {
    constexpr float kSmallestShown = 100;  // metres
    if (!call.made) {
        ShowMessage(PtrIdiomaDef->Comunicaciones[22111], MB_Information);  // "The GPS holds no such data"
        return;
    }
    call.view.Modificado_Objetos(true, call.made);
    call.view.SetObjetoSeleccionado(call.made, -1, true);
    call.view.Zoom_To_it(call.made, TVisor_VarnoGPS::kKeepScale, kSmallestShown, false, false);
    call.view.Actu_Checks_Global();
}

// Formats round, but another device's recording of the same run has other places.
bool IsSamePlace(const TPuntVol& a, const TPuntVol& b) {
    constexpr double kSamePlace = 1.5;  // metres
    const vector2D apart = MetresBetween(a.Coord, b.Coord);
    return std::hypot(apart.x, apart.y) < kSamePlace;
}

// Whether it leads anywhere after that time. Who is back home may leave his GPS on.
bool HasGoneOn(const TVolGPS& run, double since) {
    constexpr double kAtRest = 100;  // metres by which fixes may stray there
    const TPuntVol* last = nullptr;
    for (const TPuntVol& point : run.puntos) {
        if (point.Temps <= since)
            last = &point;
        else if (last && Distancia(last->Coord, point.Coord) > kAtRest)
            return true;
    }
    return false;
}

struct FormerReceptions {
    std::set<double> times = TimesOfReceptions();
    DString outgrown;  // the kept file of a run that has gone on since
};

// By some points all along it.
bool LiesIn(const TVolGPS& part, const TVolGPS& whole) {
    constexpr double kSameSecond = 1;
    constexpr int kCompared = 20;
    const int last = part.NumeroPuntos() - 1;
    for (int i = 0; i < kCompared; i++) {
        const TPuntVol& point = part.puntos[int((long long)(last)*i / (kCompared - 1))];
        if (std::ranges::none_of(whole.puntos, [&](const TPuntVol& other) {
                return std::abs(other.Temps - point.Temps) < kSameSecond && IsSamePlace(other, point);
            }))
            return false;
    }
    return true;
}

// Whether it is the same run, which the user may have joined with others or shortened since. What was
// recorded after he had received it he can't have cut off: then the run has gone on.
bool IsSameRun(const TVolGPS& kept, const TVolGPS& received, FormerReceptions& former) {
    if (kept.NumeroPuntos() < 2) return false;
    if (received.sin_fecha) return std::ranges::equal(kept.puntos, received.puntos, IsSamePlace);  // a plan
    if (LiesIn(received, kept)) return true;
    if (!LiesIn(kept, received)) return false;
    const double end = kept.Hora__Llegada().Segs1970();
    const auto reception = former.times.lower_bound(end);
    if (!HasGoneOn(received, reception == former.times.end() ? end : *reception)) return true;
    former.outgrown = kept.nombre.nom_fitx_ext();
    return false;
}

struct TrackFile {
    TStringNomFitx name;
    std::string head;
};

std::vector<TrackFile> ListTrackFiles() {
    constexpr size_t kTellsTheRun = 16384;  // bytes
    std::vector<TrackFile> files;
    WalkFolder(Config->GetDirVuelos(), true, false, [&](const TStringNomFitx& file, bool isFolder) {
        if (isFolder) return false;
        TrackFile& next = files.emplace_back(file, std::string(kTellsTheRun, 0));
        std::ifstream in(file.c_str(), std::ios::binary);
        in.read(next.head.data(), std::streamsize(kTellsTheRun));
        next.head.resize(size_t(in.gcount()));
        return false;
    });
    return files;
}

// What the file of a run has in its head, one of them at least.
std::vector<std::string> SignsOf(const TVolGPS& run) {
    if (run.sin_fecha) {  // where it begins, in degrees; formats round that, and leave out zeros
        constexpr double kRounded = 1e-6;
        const double latitude = std::abs(run.puntos[0].Coord.Lat());
        const auto cut = [](double degrees) {
            const std::string text = std::to_string(degrees);
            return text.substr(0, text.find_last_not_of('0', text.size() - 3) + 1);
        };
        return {cut(latitude - kRounded), cut(latitude + kRounded)};
    }
    DString days[3];  // as GPX, TRK and IGC files have them
    run.Hora__Salida().A_Str_aaaa_mm_dd(days[0]);
    run.Hora__Salida().A_Str_dd_mmm_aa(days[1]);
    run.Hora__Salida().A_Str_dd_mm_aa(days[2]);
    return {days[0].c_str(), days[1].c_str(), days[2].c_str()};
}

std::unique_ptr<TVolGPS> ReadKeptRun(const TVolGPS& received, const std::vector<TrackFile>& files,
                                     FormerReceptions& former) {
    const std::vector<std::string> signs = SignsOf(received);
    DString error;
    for (const TrackFile& file : files) {
        const auto tellsIt = [&](const std::string& sign) {
            return file.head.find(sign) != std::string::npos;
        };
        if (std::ranges::none_of(signs, tellsIt)) continue;
        auto kept = std::make_unique<TVolGPS>();
        if (kept->Lee(file.name, error) && IsSameRun(*kept, received, former)) return kept;
    }
    return nullptr;
}

// Who fetches all his runs each week gets the former ones as he has kept them, not once more. Answers the
// latest, to be shown: a new one, if there is any. The new ones begin at `firstReceived` then.
TVolGPS* TakeKeptRuns(TVecVuelos& tracks, int& firstReceived, FormerReceptions& former, DString& message) {
    const std::vector<TrackFile> files = ListTrackFiles();
    TVolGPS *latestNew = nullptr, *latestKept = nullptr;
    for (int i = firstReceived; i < tracks.Numero(); i++) {
        TVolGPS* run = &tracks[i];
        int open = 0;
        former.outgrown = "";
        while (open < firstReceived && !IsSameRun(tracks[open], *run, former)) open++;
        bool isKept = open < firstReceived;
        if (std::unique_ptr<TVolGPS> kept = isKept ? nullptr : ReadKeptRun(*run, files, former)) {
            tracks.Anyade_Trk(*kept.release(),
                              firstReceived++);  // open from now on: a device may have it twice
            i++;
            isKept = true;
        }
        if (isKept) {
            tracks.list.Elimina(i--);
            run = &tracks[open];
        } else if (former.outgrown.strlen()) {
            message.AddCommaSical("\r\n");
            // "%s has gone on since you received it. All..."
            message << WithName(PtrIdiomaDef->Vuelos[20201], former.outgrown);
        }
        TVolGPS*& latest = isKept ? latestKept : latestNew;
        if (!latest || latest->Hora__Salida() < run->Hora__Salida()) latest = run;
    }
    return latestNew ? latestNew : latestKept;
}

void Click_Command_Comm_Bajar_Track(CommandCall& call) {
    VectorP<TVolGPS> downloaded;
    downloaded[downloaded.Anyade(std::make_unique<TVolGPS>().release())].SetValoresDefecto();
    if (int number = TRACK_All; !Protocolo.Bajar_Track(downloaded, true, number)) return;

    TVecVuelos& tracks = call.view.Datos().Tracks();
    int firstNew = tracks.Numero();
    DString message;
    FormerReceptions former;
    {
        const TRelojTierra busy;
        tracks.Integra_Tracks_Descargados(true, downloaded, message, nullptr);
    }
    call.made = TakeKeptRuns(tracks, firstNew, former, message);
    while (firstNew < tracks.Numero() && !tracks[firstNew].sin_fecha) firstNew++;
    if (firstNew < tracks.Numero()) {
        message.AddCommaSical("\r\n");
        message << PtrIdiomaDef->Vuelos[224];  // "Some of the downloaded tracks have no date."
    }
    ShowDownload(call);
    if (message.strlen()) ShowMessage(message, MB_Information);
}

// Each joins the document as a file that has never been saved; all are one step of undo.
template <class File>
void AddDownloads(CommandCall& call, VectorP<File>& files) {
    while (files.Numero()) {
        std::unique_ptr<File> file(files.Eliminado_Objeto(0));
        if (!file || !file->Numero()) continue;
        if (!file->nombre.strlen()) file->Set_Default_New_Name();
        if (TElementoGPS* added = AddNewFile(call.view, std::move(file), call.made)) call.made = added;
    }
    ShowDownload(call);
}

void Click_Command_Comm_Bajar_Waypoints(CommandCall& call) {
    if (VectorP<TBalizas> files; Protocolo.Bajar_Balizas(files)) AddDownloads(call, files);
}

void Click_Command_Comm_Bajar_Rutas(CommandCall& call) {
    if (VectorP<TRuta> routes; Protocolo.Bajar_Ruta(routes)) AddDownloads(call, routes);
}

// ---- Sending one element

// What failed has told so itself.
void TellWhen(bool done, const char* text) {
    if (done) ShowMessage(text, MB_Information);
}

void TellWhenSent(bool sent) { TellWhen(sent, PtrIdiomaDef->Menu[1111]); }  // "It has been copied."

void Click_Command_Popup_Vuelos_Enviar_GPS(CommandCall& call) {
    VectorP<TVolGPS> tracks(1, 1, false);
    if (TVolGPS* track = TrackOf(call)) tracks.Anyade(track), TellWhenSent(Protocolo.Envia_Vuelos(tracks));
}

TRuta* RouteOf(Call call) {
    return call.element ? dynamic_cast<TRuta*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
}

void Click_Command_Pupup_Rutas_EnviarGPS(CommandCall& call) {
    if (TRuta* route = RouteOf(call)) TellWhenSent(call.view.Datos().Envia_Ruta_GPS(*route));
}

// A waypoint of a route goes with its route.
void Click_Command_Popup_Waypoints_SendGPS(CommandCall& call) {
    if (RouteOf(call)) {
        Click_Command_Pupup_Rutas_EnviarGPS(call);
    } else if (const auto* file = dynamic_cast<TBalizas*>(call.element)) {
        TellWhenSent(Protocolo.Enviar_Balizas(*file));
    } else if (const auto* waypoint = dynamic_cast<TBaliza*>(call.element)) {
        TBalizas one;
        one.Anyade() = *waypoint;
        one.nombre = "";  // it is no file
        TellWhenSent(Protocolo.Enviar_Balizas(one));
    }
}

// The one that is selected, or in which a waypoint or a part of a track is; null: another or none.
TElementoGPS* SelectedFile(Call call) {
    const auto* const set = dynamic_cast<TConjuntoElemsGPS*>(call.element);
    if (!call.element || (set && set->IsFile())) return call.element;
    TElementoGPS* const track = call.element->GetPadreTipo(OBJ_Track);
    return track ? track : call.element->GetPadreTipo(OBJ_WaypointFile);
}

// If nothing that has any is selected, the document finds out which.
void Click_Command_Comm_Enviar_Waypoints(CommandCall& call) {
    TElementoGPS* const file = SelectedFile(call);
    TBalizas waypoints;
    for (const TBaliza* waypoint : WaypointsIn(file)) waypoints.Anyade() = *waypoint;
    if (!waypoints.Numero()) return call.view.Datos().Enviar_Balizas();
    waypoints.nombre = file->nombre;
    TellWhen(
        Protocolo.Enviar_Balizas(waypoints),
        WithName(PtrIdiomaDef->Comunicaciones[22135], file->nombre.nom_fitx_ext()));  // "Sent to the GPS: %s"
}

// ---- The device

void Click_Command_Comm_Autosearch_GPS(CommandCall& call) {
    DString text;
    const bool found = Protocolo.AutodetectAndSave(0, text);
    call.view.Datos_Modificados(nullptr);
    call.view.Actu_Checks_Global();
    if (text.strlen()) ShowMessage(text, found ? MB_Information : MB_Warning);
}

void Click_Command_Comm_Preguntar_Version(CommandCall& call) {
    if (TElementoGPS* receiver = Devices(call.view).Click_Command_Comm_Connect_Serial_GPS(true))
        call.view.Muestra_Propiedades(receiver);
}

void Click_Command_Comm_Apagar_GPS(CommandCall& call) {
    if (!Protocolo.Apagar_GPS()) return;
    TProtocolo_cPosServer::Get().ForgetMyPosition();
    TListStorageElements& devices = Devices(call.view);
    for (int i = devices.Numero(); i--;)
        if (auto* receiver = dynamic_cast<TStorageElement_GPS_Serial*>(devices.ElemN(i));
            receiver && receiver->volume.empty())
            devices.Click_Command_Popup_Archivo_DisconectDevice(*receiver);
}

void Click_Command_Comm_SetUserName(CommandCall&) {
    const TProtocolos::LivePause pause;
    TDatosVersionGPS device;
    // "Name of the GPS's user:"
    if (Protocolo.Admites_Nombre_Usuario() && Protocolo.Pregunta_Version(device) &&
        Execute_Dialog_Input(PtrIdiomaDef->Comunicaciones[31], PtrIdiomaDef->ProgramName(), device.pilot))
        TellWhen(Protocolo.Set_Nombre_Usuario(device.pilot),
                 PtrIdiomaDef->Comunicaciones[22132]);  // "The GPS has taken the name."
}

void Click_Command_Comm_Enviar_Fecha(CommandCall&) {
    TTempsUTC now;
    now.Set_Ahora();
    // "The clock of the GPS has been set."
    TellWhen(Protocolo.Enviar_Fecha(now), PtrIdiomaDef->Comunicaciones[22130]);
}

void TellWhenDeleted(bool deleted) {
    TellWhen(deleted, PtrIdiomaDef->Comunicaciones[22131]);  // "They have been deleted from the GPS."
}

void Click_Command_Comm_Borrar_Track(CommandCall&) {
    // "Delete all tracks in the GPS? This cannot..."
    if (Protocolo.Admites_Borrar_Track() && AskCarefully(PtrIdiomaDef->Vuelos[54]))
        TellWhenDeleted(Protocolo.Borra_Track());
}

void Click_Command_Comm_Borrar_Waypoints(CommandCall&) {
    // "Delete all waypoints in the GPS? This..."
    if (Protocolo.Admites_Borrar_Waypoints() && AskCarefully(PtrIdiomaDef->Balizas[40]))
        TellWhenDeleted(Protocolo.Borra_Waypoints());
}

void Click_Command_Comm_Borrar_Rutas(CommandCall&) {
    // "Delete all routes in the GPS? This cannot..."
    if (Protocolo.Admites_Borrar_Rutas() && AskCarefully(PtrIdiomaDef->Rutas[33]))
        TellWhenDeleted(Protocolo.Borra_Rutas());
}

// Grey when the GPS's protocol can't do that, or there is nothing to do it with. The mouse tool is put away.
CommandRow JobRow(TComandasVarnoGPS id, CommandTable table, DeviceOrder order, CommandHandler run,
                  bool (*hasData)(Call) = nullptr) {
    return {id, table,
            [order, run = std::move(run)](CommandCall& call) {
                call.view.Anula_ZoomPan();
                std::optional<UnitAtHand> unit;
                if (order != ORDER_SetComputerClock) unit.emplace(call.view);  // disks tell no time
                run(call);
            },
            [=](Call call) { return CommandState{Protocolo.Admits(order) && (!hasData || hasData(call))}; }};
}

}  // namespace

void SendSelectedWaypointsToGps(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection) {
    TBalizas copies;
    for (const TElementoGPS& e : selection.elems)
        if (const auto* waypoint = dynamic_cast<const TBaliza*>(&e)) copies.Anyade() = *waypoint;
    copies.nombre = "";  // they are no file
    const UnitAtHand unit(view);
    if (copies.Numero()) TellWhenSent(Protocolo.Enviar_Balizas(copies));
}

int TVisor_VarnoGPSwx::ChooseTrackToDownload(const TVectorTracksDisp& tracks) {
    int answer = TForm_Select_Track_Descargar::kCancelled;
    TForm_Select_Track_Descargar().Ejecuta(answer, tracks);
    return answer;
}

bool TVisor_VarnoGPSwx::SuspendLiveReading() { return Cancela_Movingmap_Comm(*this); }
void TVisor_VarnoGPSwx::ResumeLiveReading() { Reactiva_Movingmap_Comm(*this); }

CommandRows ReceiverCommands() {
    constexpr CommandTable kGlobal = TABLE_Global, kElement = TABLE_Element;
    return {
        JobRow(CMD_FindGps, kGlobal, ORDER_Autodetect, Click_Command_Comm_Autosearch_GPS),
        JobRow(CMD_VersionOfGps, kGlobal, ORDER_AskVersion, Click_Command_Comm_Preguntar_Version),
        JobRow(CMD_ReceiveTracksFromGps, kGlobal, ORDER_DownloadTracks, Click_Command_Comm_Bajar_Track),
        JobRow(CMD_ReceiveWaypointsFromGps, kGlobal, ORDER_DownloadWaypoints,
               Click_Command_Comm_Bajar_Waypoints),
        JobRow(CMD_ReceiveRoutesFromGps, kGlobal, ORDER_DownloadRoutes, Click_Command_Comm_Bajar_Rutas),
        JobRow(
            CMD_SendTracksToGps, kGlobal, ORDER_SendTracks,
            [](Call call) { call.view.Datos().Enviar_Tracks(call.element); },
            [](Call call) { return call.view.Datos().Tracks().Numero() > 0; }),
        JobRow(CMD_SendWaypointsToGps, kGlobal, ORDER_SendWaypoints, Click_Command_Comm_Enviar_Waypoints,
               [](Call call) {
                   TDatos_VarnoGPS& document = call.view.Datos();
                   return document.Balizas().Numero() > 0 || !WaypointsIn(SelectedFile(call)).empty() ||
                          !FilesWithWaypoints(document).empty();
               }),
        JobRow(
            CMD_SendRoutesToGps, kGlobal, ORDER_SendRoute,
            [](Call call) { call.view.Datos().Enviar_Rutas(call.element); },
            [](Call call) { return call.view.Datos().Rutas().Numero() > 0; }),
        JobRow(CMD_SendTrackToGps, kElement, ORDER_SendTracks, Click_Command_Popup_Vuelos_Enviar_GPS,
               [](Call call) { return TrackOf(call) != nullptr; }),
        JobRow(CMD_SendRouteToGps, kElement, ORDER_SendRoute, Click_Command_Pupup_Rutas_EnviarGPS,
               [](Call call) { return RouteOf(call) != nullptr; }),
        JobRow(CMD_SendWaypointToGps, kElement, ORDER_SendWaypoints, Click_Command_Popup_Waypoints_SendGPS,
               [](Call call) { return call.element != nullptr; }),
        JobRow(CMD_DeleteTracksOfGps, kGlobal, ORDER_EraseTracks, Click_Command_Comm_Borrar_Track),
        JobRow(CMD_DeleteWaypointsOfGps, kGlobal, ORDER_EraseWaypoints, Click_Command_Comm_Borrar_Waypoints),
        JobRow(CMD_DeleteRoutesOfGps, kGlobal, ORDER_EraseRoutes, Click_Command_Comm_Borrar_Rutas),
        JobRow(CMD_NameOfGpsUser, kGlobal, ORDER_SetUserName, Click_Command_Comm_SetUserName),
        JobRow(CMD_SetClockOfGps, kGlobal, ORDER_SendDate, Click_Command_Comm_Enviar_Fecha),
        JobRow(CMD_SetComputerClockByGps, kGlobal, ORDER_SetComputerClock,
               [](Call) { Protocolo.Poner_en_Hora(); }),
        JobRow(CMD_SwitchGpsOff, kGlobal, ORDER_SwitchOff, Click_Command_Comm_Apagar_GPS),
    };
}
