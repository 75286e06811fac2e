// Where the user is bound, and where he has been bound before.
#include "base/FolderServices.h"
#include "document/collections/FileCollection.h"
#include "elements/ElementFactory.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "geocoding/TListaGeoCodes.h"
#include "navigation/GuidanceMark.h"
#include "navigation/mobile/MobileParts.h"

namespace {

// Starts guidance on the selected mobile and notes in the settings what is being followed, so that
// the next start can offer to resume it. The mark reads "N>W>" with a file and a waypoint's name,
// "N>T>" with a line's file and the waypoint ahead, or "#HISTORIC" for the newest past
// destination. A lock in the settings folder tells other running copies that this one is guiding,
// and ForgetNavigation wipes mark and lock together. The lists of past and favourite places are
// read on first use, and the newest past place is what "#HISTORIC" leads back to.
constexpr int kMostHistorics = 15;
// Both are in the unit of Distancia. Below the first, two destinations are merged into one entry
// of the historics; below the second, GetDestination answers with the newest entry instead of the
// waypoint itself.
constexpr double kSameDestination = 50, kSameAddress = 100;
constexpr int kWarningNotWritten = 49001, kWarningNotRead = 49002;
constexpr const char* kLastDestination = "#HISTORIC";

// Reads the list on the first call and hands out the same object afterwards. A file that doesn't
// exist gives an empty list without a word, one that can't be read gives a warning, and the
// reference is valid in either case.
TListaGeoCodes& LeeGeocodes(std::unique_ptr<TListaGeoCodes>& list, const char* name) {
    if (list) return *list;
    list = std::make_unique<TListaGeoCodes>();
    TStringNomFitx file = name;
    file.Set_Path_Exe_o_AppData();
    if (DString error; TFitxUtils::Verifica_Existencia_Archivo(file) && !list->Lee(file, error, nullptr))
        Warning_VarnoGPS(kWarningNotRead, error, 1);
    // Set even when nothing was read, because CreaNuevoWptHistorico saves the list later without
    // passing a file name.
    list->nombre = file;
    return *list;
}

// So that the next start may offer to go on, even if the program is killed right now.
void RememberNavigation(const DString& what) {
    // strstr answers with a position, negative if the text isn't found. Without that step in the
    // initial pages nobody would be offered the mark, so neither mark nor lock is set.
    if (Config->Windows.UIPageInitialSteps3.d_str().strstr("stepShowContinueOrNewNavigation") < 0) return;
    GuidanceMark::Set();
    Config->TiempoReal.IsRoutingNow = what;
    Config->WriteTogether("TiempoReal", "IsRoutingNow");  // with the waypoint ahead and the changed file
    Config->Flush();
}

std::unique_ptr<FolderLock> guiding;  // held while this copy guides

// The lock belongs to the folder of the settings, so copies that share their settings compete for
// it. Null means that it couldn't be had.
std::unique_ptr<FolderLock> TryToGuide() {
    TStringNomFitx settings = "gps.ini";
    settings.Set_Path_AppData();
    return FolderLock::TryLock(settings.npath());
}

DString NameOf(TBaliza& waypoint) {
    DString name;
    waypoint.Nom__Elemento(name);
    return name;
}

// That of its set, if it lies in one.
TStringNomFitx OwnFile(const TElementoGPS& e) {
    const TElementoGPS* const set = IsMemberOfSet(e) ? e.padre->GetPersistentElem() : nullptr;
    return set ? set->nombre : e.nombre;
}

// Its place in the set, and its name.
void RememberMember(const TElementoGPS& e) {
    // Written even when empty: otherwise a line outside any set would inherit the member of the
    // one followed before. The third element of a set may read "2>Name" if the places count from
    // zero.
    DString member;
    if (IsMemberOfSet(e)) member << e.padre->Indice_Subobjeto(&e) << ">" << e.nombre;
    Config->SetValorStr("TiempoReal", "IsRoutingNow_Member", member);
}

// Where the next start finds it: what isn't saved is kept beside the settings.
TStringNomFitx FileOf(TTrackRutaBase& line) {
    const TStringNomFitx saved = OwnFile(line);
    const bool hasFile = TFitxUtils::Verifica_Existencia_Archivo(saved);
    const auto* const track = dynamic_cast<const TVolGPS*>(&line);
    const bool isThinned = track && track->puntos_guardados > 0;  // only its file has all of it
    // A thinned track goes back to its file even when changed, since a copy made from memory would
    // lack points.
    if (hasFile && (!line.Modificado() || isThinned)) return saved;
    // The copy is what gets written under the new name, not the line that the user has open. If it
    // can't be made or written, the answer is the line's own file, which may be older than the
    // line or not exist.
    const std::unique_ptr<TElementoGPS> copy(CreateElement(line.Tipo(), nullptr));
    TElementoGPS::TParamsClonate cloning{line.Tipo(), copy.get()};
    if (!copy || !line.Clonate(cloning)) return saved;
    TStringNomFitx kept = line.nombre.nom_fitx_ext();
    kept.Set_Path_AppData();
    const char* const own = track ? "TRK" : "rte";
    // A track "tour.kml" is therefore kept as "tour.TRK" and a route of that name as "tour.rte",
    // while "tour.gpx" stays as it is.
    if (std::ranges::none_of(std::array{own, "GPX", "IGC"}, [&](auto e) { return kept.es_extension(e); }))
        kept.Cambia_Ext(own);  // the others hold less
    DString error;
    if (copy->GravateComo(kept, error, nullptr, nullptr)) return kept;
    Warning_VarnoGPS(kWarningNotWritten, error, 1);
    return saved;
}

// Takes the path between "N>T>" and the next ">": "N>T>C:\a\x.rte>Inn" gives "C:\a\x.rte". Without
// a second ">" the count is huge and substr stops at the end of the text. The view points into
// `remembered`, so the setting may be overwritten only after this returns.
void DeleteKeptLine(const DString& remembered, const TStringNomFitx& spared = {}) {
    constexpr std::string_view kAlong = "N>T>";
    const std::string_view text = remembered.View();
    if (!text.starts_with(kAlong)) return;
    const TStringNomFitx file =
        std::string(text.substr(kAlong.size(), text.find('>', kAlong.size()) - kAlong.size())).c_str();
    // The same name is built anew in the settings folder and must equal the remembered path, so a
    // line that was remembered from the user's own folder is never deleted.
    TStringNomFitx kept = file.nom_fitx_ext();
    kept.Set_Path_AppData();
    if (kept == file && !(kept == spared)) TFitxUtils::Delete_File(kept);
}

// With the waypoint ahead, and its number: names may stand in a line twice, as at the ends of a round trip.
void RememberPath(TTrackRutaBase& line, int waypoint) {
    // FileOf may write a fresh copy here, perhaps over the former one. That is why the next line
    // spares this file, and why it must run before the old mark is replaced.
    const TStringNomFitx file = FileOf(line), own = OwnFile(line);
    DeleteKeptLine(Config->TiempoReal.IsRoutingNow, file);
    DString what = DString("N>T>") << file;
    if (line.waypoint_holder->Existe(waypoint)) what << ">" << NameOf((*line.waypoint_holder)[waypoint]);
    Config->SetValorStr("TiempoReal", "IsRoutingNow_Waypoint", DString() << waypoint);
    // Filled only when a copy stands in for the line's own file. DropSavedLine relies on this to
    // know whether there is a copy to give up.
    Config->SetValorStr("TiempoReal", "IsRoutingNow_ChangedFile", file == own ? "" : own);
    Config->SetValorStr("TiempoReal", "IsRoutingNow_ChangedFileStamp", FileStamps::Note(own));
    RememberMember(line);
    // Last, because it flushes the settings, and the values set above have to go out with the mark
    // they belong to.
    RememberNavigation(what);
}

}  // namespace

// May be called for every leg: a lock already held is kept. If another copy has it, `guiding`
// stays null and the next call tries again.
void GuidanceMark::Set() {
    if (!guiding) guiding = TryToGuide();
}

void GuidanceMark::Clear() { guiding = nullptr; }

// A lock obtained just for asking is a temporary and is given back at the end of the expression,
// so the question doesn't make this copy the guiding one.
bool GuidanceMark::IsElsewhere() { return !guiding && !TryToGuide(); }

// ---- Navigation

void TControlFlota::Ini_Navegacion(TBaliza& waypoint) {
    if (!MovilSeleccionado(true)) return;
    MovilSeleccionado(true)->Navegacion_Ruteada = false;
    MovilSeleccionado(true)->Ini_Navegacion(waypoint);
    // A waypoint without a parent has no file to name. Its mark is "#HISTORIC", which holds true
    // because the waypoint is put on top of the historics below.
    const TElementoGPS* const file = waypoint.GetPadre();
    if (file) RememberMember(*file);
    RememberNavigation(file ? DString("N>W>") << OwnFile(*file) << ">" << NameOf(waypoint)
                            : DString(kLastDestination));
    // This one was filled from the newest entry by GetUltimaBalizaHistorics, so it needn't be
    // entered again.
    if (&waypoint == lastDestination_.get()) return;
    TGeoCode address;
    CreaNuevoWptHistorico(address = waypoint);
}

void TControlFlota::Ini_Navegacion(TTrackRutaBase* line, int leg, bool routed) {
    if (!MovilSeleccionado(true)) return;
    MovilSeleccionado(true)->Navegacion_Ruteada = routed;
    MovilSeleccionado(true)->Ini_Navegacion(line, leg);
    if (!line) return;
    // A routed line isn't noted itself. Under an itinerary the mark of the itinerary stays, and
    // otherwise the newest destination is noted.
    if (!routed)
        RememberPath(*line, leg);
    else if (!MovilSeleccionado(true)->Itinerario)
        RememberNavigation(kLastDestination);
}

// Renews the mark as the selected mobile moves along a remembered line. The index is a fraction
// between two waypoints: at 3.4 the floor is 3 and waypoint 4 is noted. Nothing happens under an
// itinerary or when the mark doesn't begin with "N>T>".
void TControlFlota::RememberLeg(const Mobile& mobile) {
    const DString kept = Config->TiempoReal.IsRoutingNow;
    if (kept.strstr("N>T>") != 0 || &mobile != MovilSeleccionado(true) || mobile.Itinerario) return;
    if (mobile.Navegacion_Ruteada)  // the user has closed the itinerary
        DeleteKeptLine(kept), RememberNavigation(kLastDestination);
    else if (mobile.WaypointAhead())
        RememberPath(*mobile.Ruta_Nav, int(std::floor(mobile.Indice_Ruta)) + 1);
}

// Once a changed line has been saved, its copy beside the settings is no longer needed.
// Remembering the line again makes FileOf choose the saved file, and RememberPath then deletes the
// copy. The waypoint number is carried over from the settings.
void TControlFlota::DropSavedLine() {
    const Mobile* const mobile = MovilSeleccionado();
    if (!mobile || Config->TiempoReal.IsRoutingNow.d_str().strstr("N>T>") != 0) return;
    TTrackRutaBase *const itinerary = mobile->Itinerario, *const way = mobile->Ruta_Nav;
    TTrackRutaBase* const line = itinerary ? itinerary : way;
    DString changedFile, waypoint;
    Config->GetValorStr("TiempoReal", "IsRoutingNow_ChangedFile", changedFile);
    if (!line || line->Modificado() || !changedFile.strlen() ||
        !TFitxUtils::Verifica_Existencia_Archivo(OwnFile(*line)))
        return;
    Config->GetValorStr("TiempoReal", "IsRoutingNow_Waypoint", waypoint);
    RememberPath(*line, std::atoi(waypoint));
}

// An empty mark is taken to mean a simulation, and none is written then.
void TControlFlota::Ini_Navegacion_Itinerario(TTrackRutaBase* line, int leg) {
    if (!MovilSeleccionado(true)) return;
    MovilSeleccionado(true)->Ini_Navegacion_Itinerario(line, leg);
    const bool isSimulated = !Config->TiempoReal.IsRoutingNow.d_str().strlen();
    if (line && !isSimulated) RememberPath(*line, leg);
}

// Who has arrived may switch the computer off at once.
void TControlFlota::ForgetNavigation() {
    if (goesOnLater) return;
    auto& remembered = Config->TiempoReal.IsRoutingNow;
    // While another copy guides, the mark is that copy's and must stay.
    if (remembered.d_str().strlen() && !GuidanceMark::IsElsewhere()) {
        DeleteKeptLine(remembered);
        remembered = "";
        Config->Flush();
    }
    // Released after the wiping, so that no other copy can begin to guide and write its mark in
    // between.
    GuidanceMark::Clear();
}

void TControlFlota::Cancela_Navegacion() {
    ForgetNavigation();
    for (Mobile& mobile : mobiles_) mobile.Reset_Navegacion();
}

void TControlFlota::End_Training() {
    if (Mobile* mobile = MovilSeleccionado(true)) mobile->End_Training();
}

bool TControlFlota::Is_Training() {
    return MovilSeleccionado(true) && MovilSeleccionado(true)->Is_Training();
}

bool TControlFlota::GetDestination(TGeoCode& address) {
    if (!MovilSeleccionado()) return false;
    const TBaliza* end = selected_->Wpt_Destino;
    const TTrackRutaBase *const whole = selected_->Itinerario, *const way = selected_->Ruta_Nav;
    // The end of an itinerary counts before that of the way computed for it, unless the itinerary
    // is a track. With no way at all the single waypoint remains.
    if (const TTrackRutaBase* line = way && whole && !whole->EsTrack() ? whole : way)
        end = static_cast<TBaliza*>(line->waypoint_holder->ElemN(line->waypoint_holder->Numero() - 1));
    if (!end) return false;
    address = *end;
    if (const TGeoCode* last = GetUltimaHistorics();  // that of a route names its file
        last && last->kind != TGeoCode::PathFile && Distancia(last->position, end->Coord) < kSameAddress)
        address = *last;
    return true;
}

// A waypoint counts as passed as soon as the mobile is within its radius, so the one just passed is asked
// too.
TBaliza* TControlFlota::Busca_Proximidad() {
    constexpr double kLeastRadius = 1;  // those of a road route have none
    Mobile* const mobile = MovilSeleccionado();
    if (!mobile || !mobile->Wpt_Destino || !mobile->Ruta_Nav) return nullptr;
    const auto isPlain = [mobile](TBaliza& waypoint) {
        return !mobile->Ruta_Nav->EsRutaOnRoad() && (!IsOnRoad() || waypoint.GetContenedor());
    };
    // A plain waypoint without a radius of its own gets the default, cut to a whole number: 35.7
    // counts as 35. Others keep their zero.
    const auto radiusOf = [&](TBaliza& waypoint) {
        const float own = waypoint.Radio.AsFloat();
        return own > 0 || !isPlain(waypoint) ? double(own)
                                             : std::trunc(Config->Rutas.Radio_Default_Balizas_Ruta);
    };
    TBaliza* const next = mobile->WaypointAhead();
    if (next && isPlain(*next) && mobile->Dist_Siguiente >= 0 && mobile->Dist_Siguiente < radiusOf(*next))
        return next;
    TBaliza* const passed = mobile->WaypointAhead(-1);
    // Zero when there is no passed waypoint, which fails the test against kLeastRadius and so
    // keeps the null pointer from being used.
    const double radius = passed ? radiusOf(*passed) : 0;
    return radius >= kLeastRadius && Distancia(mobile->Ultimo(), passed->Coord) < radius ? passed : nullptr;
}

// ---- Destinations

TListaGeoCodes& TControlFlota::Historics() { return LeeGeocodes(historics_, "historics.gwpt"); }

TListaGeoCodes& TControlFlota::GetMyDestinations(ETypeFavorites kind) {
    if (kind == FAVOURITES_Itinerary) return LeeGeocodes(itinerary_, "Itinerary.gwpt");
    // Sorted only when loaded; later calls return the list in whatever order it has by then.
    if (!destinations_) LeeGeocodes(destinations_, "MyDestinations.gwpt").Sort_By(0);
    return *destinations_;
}

void TControlFlota::CreaNuevoWptHistorico(const TGeoCode& destination) {
    if (!destination.position.Rellenado()) return;
    VectorP<TGeoCode>& entries = Historics().entries;
    // Searched from the oldest entry to the newest; -1 means that no entry is near enough.
    int same = entries.Numero() - 1;
    while (same >= 0 && Distancia(entries[same].position, destination.position) >= kSameDestination) same--;
    if (same >= 0) {
        FusionaGeocodes(entries[same], destination);
        // The entry takes the newer position and moves to the front, so the list stays ordered by
        // last use.
        entries[same].position = destination.position;
        entries.Desplaza(same, 0);
    } else {
        // The list takes over the released pointer. A sixteenth entry pushes out the last one,
        // which is the oldest.
        entries.Anyade(std::make_unique<TGeoCode>(destination).release(), 0);
        if (entries.Numero() > kMostHistorics) entries.EliminaUltim();
    }
    if (DString error; !Historics().GravateI(error, nullptr)) Warning_VarnoGPS(kWarningNotWritten, error, 1);
}

TGeoCode* TControlFlota::GetUltimaHistorics() { return Historics().ElemN(0); }

const TGeoCode* TControlFlota::AddressLedTo(const TPuntoCoord& place) {
    const TGeoCode* nearest = nullptr;
    // Shrinks with each better find: houses 40 and 20 away yield the second, and one exactly 50
    // away is not taken. The result points into the historics, so it mustn't be held across a
    // change of that list.
    double distance = kSameDestination;
    for (const TGeoCode& entry : Historics().entries) {
        const bool isHouse = entry.kind == TGeoCode::Address && entry.streetnum > 0;
        if (const double away = Distancia(entry.position, place); isHouse && away < distance)
            nearest = &entry, distance = away;
    }
    return nearest;
}

// One object serves all calls, so a waypoint got earlier changes with the next call.
// Ini_Navegacion recognises it by its address.
TBaliza* TControlFlota::GetUltimaBalizaHistorics() {
    const TGeoCode* const last = GetUltimaHistorics();
    if (!last) return nullptr;
    if (!lastDestination_) lastDestination_ = std::make_unique<TBaliza>();
    lastDestination_->DeleteStrings();
    return &(*lastDestination_ = *last);
}

void TControlFlota::Cambia_Datums_Todo(int from, int to) {
    // Asking for the lists loads those not used yet, so they are converted too. The last
    // destination is a separate object and needs its own conversion.
    for (TListaGeoCodes* list : {&Historics(), &GetMyDestinations(FAVOURITES_Destinations),
                                 &GetMyDestinations(FAVOURITES_Itinerary)})
        list->Cambia_Datums_Todo(from, to);
    if (lastDestination_) lastDestination_->Cambia_Datums_Todo(from, to);
}

TGeoCode* TControlFlota::GetHomeG() { return GetMyDestinations(FAVOURITES_Destinations).GetHome(); }

void TControlFlota::SetHomePosition(const TGeoCode& address) {
    GetMyDestinations(FAVOURITES_Destinations).Anyade_Home(address);
}
