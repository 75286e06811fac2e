#include "devices/magellan/TProtocoloMagellan.h"

#include "devices/TTracksDisp.h"
#include "devices/UnitFiles.h"
#include "devices/magellan/MagellanDisk.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

struct TProtocoloMagellan::Transfer {
    const char* sentence;
    bool acknowledged;
    int mostOthers;  // sentences in a row that are none of its own
    const char* othersText;
};

namespace {

constexpr int kTimeOut = 500;
constexpr int kPauseAfterWaypoint = 500, kPauseAfterRoute = 500, kPauseAfterTrackPoint = 100;
constexpr int kPauseAfterStop = 100, kPauseAfterHandshake = 200;
constexpr double kLongestStep = 600;  // seconds; after more a track's line is broken

const MagellanDisk* DiskOf(TPuertoCom& port) {
    const auto& disk = port.State<MagellanDisk>();
    return disk.format ? &disk : nullptr;
}

bool IsCommand(const TComandaNMEA& sentence, std::string_view name) {
    return sentence.firstField == "PMGNCMD" && sentence.words[1] == name;
}

// Units give each waypoint of a route with its symbol; this program gives the route's name and no symbols.
bool HasRouteName(const TComandaNMEA& sentence, const TBalizas& known) {
    constexpr int kFirstNameWord = 5;
    const char* second = sentence.words[kFirstNameWord + 1];
    return known.Busca(sentence.words[kFirstNameWord]) < 0 ||
           (known.Busca(second) >= 0 && !TComandaNMEA::IsMagellanSymbol(second));
}

std::vector<TStringNomFitx> RequireFiles(const MagellanDisk::Folder& folder, const char* noneText) {
    std::vector<TStringNomFitx> files = folder.Files();
    if (files.empty()) throw_TErrorPr(true, noneText, "");
    return files;
}

void ReadTrackFiles(const MagellanDisk& disk, int number, VectorP<TVolGPS>& tracks,
                    TEventoGPSMonitor& monitor) {
    std::vector<TStringNomFitx> files = disk.tracks.Files();
    if (size_t(number) < files.size()) files = {files[size_t(number)]};
    tracks.Vacia();
    for (const TStringNomFitx& file : files)
        if (auto track = std::make_unique<TVolGPS>(); ReadFromUnit(*track, file, monitor))
            tracks.Anyade(track.release());
}

}  // namespace

TProtocoloMagellan::TProtocoloMagellan()
    : TProtocolo_Terminal(
          kName, '$', kTimeOut, "MAG",
          kVersion | kLive | kAllTransfers | kEraseTracks | kEraseWaypoints | kEraseRoutes | kServer | kUsb) {
    SetSpeeds({1200, 4800, 9600, 19200, 57600, 115200}, kUsualBaud);
}

void TProtocoloMagellan::Comanda_Enviar(TPuertoCom& port, const char* name, const char* argument) {
    TComandaNMEA_Tx sentence("PMGNCMD", "");
    sentence.toSend.emplace_back(name);
    if (argument) sentence.toSend.emplace_back(argument);
    SendSentence(port, sentence);
}

void TProtocoloMagellan::Envia_Checksum(TPuertoCom& port, const TComandaNMEA& received) {
    const int star = received.text.strchr('*');
    TComandaNMEA_Tx sentence("PMGNCSM", "");
    sentence.toSend.push_back(star < 0 ? DString() : received.text.Mid(star + 1, 2));
    SendSentence(port, sentence);
}

// ---- Connecting

UnitCode TProtocoloMagellan::SmellDriveGPS(const char* volume, TStringNomFitx& file) {
    return MagellanDisk::SelectDataProtocol(RootOfVolume(volume), MagellanDisk::kIdentity, file)
               ? UNIT_Magellan
               : UNIT_None;
}

bool TProtocoloMagellan::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                  DeviceOrder order, bool wait, TErrorPr& error) {
    if (port.NumPuerto != PORT_USB) return TProtocolo::ConectaP(monitor, port, version, order, wait, error);
    try {
        for (const TStringNomFitx& root : UnitRoots(port))
            if (port.State<MagellanDisk>().Open(root))
                return Pregunta_Version(monitor, version, port, false, order, error);
    } catch (const TErrorPr& thrown) {
        return error.Fail(thrown);
    }
    return error.Fail({false, "VarnoGPS did not detect a Magellan GPS connected as a USB disk.", ""});
}

bool TProtocoloMagellan::Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version,
                                          TPuertoCom& port, bool wait, DeviceOrder order, TErrorPr& error) {
    constexpr int kMostLines = 8, kHastyAttempts = 2;
    if (const auto* disk = DiskOf(port)) return disk->ReadIdentity(version), true;
    if (order == ORDER_Live || order == ORDER_SetComputerClock) return version.version = kName, true;
    Comanda_Enviar(port, "STOP");
    port.Pause(kPauseAfterStop);
    Comanda_Enviar(port, "HANDON");
    port.Pause(kPauseAfterHandshake);
    port.Vacia_Buffers();
    Comanda_Enviar(port, "VERSION");
    TComandaNMEA sentence;
    for (int i = 0; i < kMostLines && !monitor.Cancelled(); i++) {
        if (!Obten_rx_NMEA(port, sentence, wait ? kPatient : kHastyAttempts))
            return error.Fail(SilenceError());
        if (sentence.firstField != "PMGNVER" || sentence.words.Numero < 3) continue;
        version.software = sentence.words[2], version.name = sentence.words[3];
        version.version = DString(version.software) << " " << version.name;
        Envia_Checksum(port, sentence);
        return true;
    }
    port.Pause(kPauseAfterHandshake);
    return true;  // without a version: who waits asks again
}

bool TProtocoloMagellan::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool wait,
                                               TErrorPr& error, TEventoGPSMonitor& monitor) {
    if (DiskOf(port))
        throw_TErrorPr(true, "You must switch your GPS to nmea mode to make this operation", "");
    return TProtocolo_Terminal::Pregunta_Datos_Actual(fixes, port, wait, error, monitor);
}

// ---- Downloading

void TProtocoloMagellan::Download(TEventoGPSMonitor& monitor, TPuertoCom& port, const Transfer& transfer,
                                  const std::function<void(const TComandaNMEA&)>& take) const {
    TComandaNMEA sentence;
    for (int others = 0;;) {
        RequireSentence(port, sentence);
        monitor.ThrowIfCancelled();
        const bool isData = sentence.firstField == transfer.sentence && sentence.words.Numero >= 3;
        const bool isEnd = IsCommand(sentence, "END");
        if (isData) take(sentence);
        if (transfer.acknowledged && (isData || isEnd)) Envia_Checksum(port, sentence);
        if (isEnd) return;
        if (IsCommand(sentence, "UNABLE")) throw_TErrorPr(true, "PMGNCMD,UNABLE", sentence.text);
        others = isData ? 0 : others + 1;
        if (others > transfer.mostOthers) throw_TErrorPr(true, transfer.othersText, sentence.text);
        if (isData) monitor.Progress2(STEP_Record);
    }
}

void TProtocoloMagellan::Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) {
    const auto* disk = DiskOf(port);
    if (!disk) return;
    list.Permite_Todos = true;
    int number = 0;
    for (const TStringNomFitx& file : disk->tracks.Files()) {
        if (port.Interrupted()) return;
        TVolGPS track;
        DString error, start = file.nom_fitx_ext(), duration;
        if (track.Lee(file, error)) {
            track.Hora__Salida_Local().A_str_aaaa_mm_dd_hora(start);
            track.Duracion().A_str_Hora(duration, true, true, true, false);
        }
        list.Anyade(new TTracksDisp{start << "  " << duration, number++});
    }
}

void TProtocoloMagellan::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                     bool, int number) {
    if (const auto* disk = DiskOf(port)) return ReadTrackFiles(*disk, number, tracks, monitor);
    static constexpr Transfer kTrack{"PMGNTRK", false, 20,
                                     "Error reading tracks, there are no PMGNTRK messages"};
    PointBlock& points = tracks[0].puntos;
    points.Vacia();
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    Comanda_Enviar(port, "HANDOFF");
    Comanda_Enviar(port, "TRACK", "2");
    Download(monitor, port, kTrack, [&](const TComandaNMEA& sentence) {
        TPuntVol point;
        sentence.Lee_Punt_Track_Mag(point);
        if (points.Numero() && std::abs(point.Temps - points.Last().Temps) > kLongestStep)
            point.Estado.joined = false;
        points.Anyade(std::move(point));
    });
    tracks[0].RecalculateTodo();
}

void TProtocoloMagellan::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) {
        for (const TStringNomFitx& name : RequireFiles(disk->waypoints, "There are no waypoints in this GPS"))
            if (TBalizas read; ReadFromUnit(read, name, monitor)) file.Devora(read);
        return;
    }
    static constexpr Transfer kWaypoints{"PMGNWPL", true, 18,
                                         "Error reading waypoints, there are no messages of type PMGNWPL"};
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    Comanda_Enviar(port, "WAYPOINT");
    Download(monitor, port, kWaypoints, [&](const TComandaNMEA& sentence) {
        auto waypoint = std::make_unique<TBaliza>();
        sentence.Lee_Baliza_Mag(*waypoint);
        file.Anyade(*waypoint.release(), -1, false);
    });
}

void TProtocoloMagellan::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) {
        for (const TStringNomFitx& name : RequireFiles(disk->routes, "There are no routes in this GPS"))
            ReadRoutesFromUnit(name, routes, monitor);
        return;
    }
    static constexpr Transfer kRoutes{"PMGNRTE", true, 8, "Error reading tracks, no PMGNRTE are arriving"};
    TBalizas known;
    Bajar_Balizas(monitor, known, port);
    Comanda_Enviar(port, "ROUTE");
    TRuta* last = nullptr;
    Download(monitor, port, kRoutes, [&](const TComandaNMEA& sentence) {
        auto part = std::make_unique<TRuta>();
        int total = 0, index = 0;
        sentence.Lee_Ruta_Mag(*part, known, total, index, HasRouteName(sentence, known));
        if (index == 1)
            routes.Anyade(last = part.release());
        else if (last)
            last->Anyade(*part);
    });
}

// ---- Uploading

void TProtocoloMagellan::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                        TPuertoCom& port) {
    if (const auto* disk = DiskOf(port))
        return WriteToUnit(waypoints, disk->waypoints.path, disk->waypoints.extension, monitor);
    TBalizas named;
    named.Anyade(waypoints);
    GiveDeviceNames(named);
    monitor.Start(named.Numero());
    for (const TBaliza& waypoint : named) {
        TComandaNMEA_Tx sentence("PMGNWPL", "");
        sentence.Pon_Baliza_Mag(waypoint);
        SendSentence(port, sentence);
        port.Pause(kPauseAfterWaypoint);
        monitor.Progress2(STEP_Record);
        monitor.ThrowIfCancelled();
    }
}

void TProtocoloMagellan::Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks,
                                       TPuertoCom& port) {
    for (const TVolGPS& track : tracks) {
        if (const auto* disk = DiskOf(port)) {
            WriteToUnit(track, disk->tracks.path, disk->tracks.extension, monitor);
            continue;
        }
        monitor.Start(track.NumeroPuntos());
        for (const TPuntVol& point : track.puntos) {
            monitor.ThrowIfCancelled();
            TComandaNMEA_Tx sentence("PMGNTRK", "");
            sentence.Pon_Punt_Track_Mag(point);
            SendSentence(port, sentence);
            port.Pause(kPauseAfterTrackPoint);
            monitor.Progress2(STEP_Record);
        }
    }
}

void TProtocoloMagellan::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port))
        return WriteToUnit(route, disk->routes.path, disk->routes.extension, monitor);
    TRuta named;
    named = route;
    GiveDeviceNames(named);
    Enviar_Balizas(monitor, named, port);
    TComandaNMEA_Tx sentence("PMGNRTE", "");
    sentence.Pon_Ruta_Mag(named, 1, 1);
    SendSentence(port, sentence);
    port.Pause(kPauseAfterRoute);
}

void TProtocoloMagellan::Erase(TPuertoCom& port, const char* what) {
    if (DiskOf(port))
        throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[22108], "");  // "A disk cannot be erased"
    Comanda_Enviar(port, "DELETE", what);
}
