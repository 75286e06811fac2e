/*
 * Turns receiver operations into jobs for a worker thread and tells the user how they ended. The
 * public methods pack their arguments into an OrderData and go through Comanda, which finds the
 * settings and the protocol, pauses the live reading and runs func_comm_gps behind the wait
 * window; that function hands the job to TThreadComm. Files sent by consecutive jobs gather in one
 * list, and a count of open Sendings decides when the user is asked about replacing older ones.
 * The list and the count have no lock: only the main thread may touch them, and the worker gets a
 * copy in its job.
 */
#include "devices/TProtocolos.h"

#include <filesystem>
#include <future>

#include "base/CarefulQuestion.h"
#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "devices/Autodetection.h"
#include "devices/ReceiverHost.h"
#include "devices/TListaProtocolos.h"
#include "devices/TThreadComm.h"
#include "devices/TTracksDisp.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TProtocolos Protocolo;

namespace {

// A job, as its worker gets it.
struct TDatosCommLentos {
    DeviceOrder Orden;
    // Copying this copies pointers only; the lists and structures behind them must live until the
    // job has ended.
    OrderData Datos;
    int Puerto;
    TConfigPuerto settings;
    DString notes = {};
    std::vector<SentFile> sentFiles = {};
};

// The question may outlive a job that is cancelled, so it has a list of its own.
int AskForTrack(const TVectorTracksDisp& tracks, const TEventoGPSMonitor& monitor) {
    // The wait is cut into slices so that a cancel is noticed within about 50 ms, even while the
    // question still stands on the main thread.
    constexpr std::chrono::milliseconds kSlice{50};
    struct Question {
        TVectorTracksDisp tracks;
        std::promise<int> answer;
    };
    // Shared with the lambda below: if this function returns on a cancel, the lambda still has a
    // valid list to show and a promise to fill, though nobody reads the answer.
    const auto question = std::make_shared<Question>();
    question->tracks.Permite_Todos = tracks.Permite_Todos;
    for (const TTracksDisp& track : tracks)
        question->tracks.Anyade(std::make_unique<TTracksDisp>(track).release());
    std::future<int> answer = question->answer.get_future();
    RunOnMainThread([question] {
        // The host is read when the lambda runs, not when it is posted, since the view may have
        // gone in between. Without a view there is nobody to choose, so all tracks are taken.
        ReceiverHost* host = Protocolo.host;
        question->answer.set_value(host ? host->ChooseTrackToDownload(question->tracks) : TRACK_All);
    });
    while (answer.wait_for(kSlice) != std::future_status::ready)
        if (monitor.Cancelled()) return TRACK_Unanswered;
    return answer.get();
}

bool func_comm_gps(void* data, DString& error, TMonitorProc* progress) {
    // The cast relies on Comanda having put a TDatosCommLentos in runner.Datos. The same object
    // carries the notes and the sent files back.
    auto& job = *static_cast<TDatosCommLentos*>(data);
    TEventoGPSMonitor monitor{.Proc = progress};
    monitor.sentFiles = job.sentFiles;
    monitor.FuncLista = [&](const TVectorTracksDisp& tracks) { return AskForTrack(tracks, monitor); };
    monitor.Start(1);
    progress->Process = PtrIdiomaDef->Comunicaciones[0];  // "Connecting"
    const TElemsIO::Unattended readersAskNothing;
    // A failure comes back in the monitor and not as an exception, so the lines below also run
    // after a failed job, and files sent before the failure stay on record.
    TThreadComm(monitor, job.Orden, job.Datos, job.Puerto, job.settings).Run();
    error = monitor.Texto_Fin;
    job.notes = monitor.notes;
    job.sentFiles = monitor.sentFiles;
    return monitor.succeeded;
}

DString WaitText(const TDatosCommLentos& job, TProtocolo& protocol) {
    DString text = TThreadComm::Get_Descripcion_OrdenS(job.Orden, job.Datos), port, instructions;
    // A search has no port or protocol to describe yet, so its title is the whole text.
    if (job.Orden == ORDER_Autodetect) return text;
    LProtocolos->GetInfoStrDlg(job.settings, job.Orden, port);
    text << "\r\n" << port;
    // False ends the text with the port. True with empty instructions goes on, and a track
    // download then gets the general wording.
    if (!protocol.Mensaje_Comanda(nullptr, job.Orden, instructions)) return text;
    // "On the instrument, open the list of...", "Then press the key that sends it to the PC."
    if (!instructions.strlen() && DownloadsTracks(job.Orden))
        instructions << PtrIdiomaDef->Comunicaciones[34] << PtrIdiomaDef->Comunicaciones[35];
    if (instructions.strlen()) text << "\r\n\r\n" << instructions;
    return text;
}

DString Caption() {
    DString caption = PtrIdiomaDef->Menu[39];  // "Communication"
    // In a menu text '&' marks the shortcut key; in a window title it would be out of place.
    caption.Elimina_Caracter_Todos('&');
    return caption;
}

TProtocolo& GpsProtocol() { return LProtocolos->Of(LProtocolos->SettingsForJob(0)); }

// Sendings nest, because Comanda opens one of its own. With a caller's Sending the count goes 1, 2
// during the job and 1 after it, so no question comes yet; the caller's End brings it to 0 and
// asks.
int openSendings = 0;
std::vector<SentFile> sentFiles;  // since the first of them was opened

DString Read(const DStringMPcs& text) {
    // The returned copy is built before the lock is released, so the text can't change halfway
    // through.
    const TMonitorProcCritSect lock;
    return text;
}

}  // namespace

TProtocolos::LivePause::LivePause() : wasReading_(Protocolo.host && Protocolo.host->SuspendLiveReading()) {}

// The host is tested again because the view may have closed since the constructor ran.
TProtocolos::LivePause::~LivePause() {
    if (wasReading_ && Protocolo.host) Protocolo.host->ResumeLiveReading();
}

TProtocolos::Sending::Sending() {
    openSendings++;
    if (!LProtocolos->dispositivo_directo()) pause_.emplace();
}

bool TProtocolos::Sending::End() {
    pause_.reset();  // the question may stand for long
    // The exchange makes a second End harmless, such as the destructor's after an explicit call:
    // the count goes down once per Sending. While others remain open, the files wait for the last
    // one.
    if (!std::exchange(open_, false) || --openSendings) return true;
    // The list is emptied before the question, so whatever the answer, the next Sending starts
    // with none.
    std::vector<SentFile> again = std::exchange(sentFiles, {});
    // An entry with an empty `known` has no earlier file to replace.
    std::erase_if(again, [](const SentFile& one) { return !one.known.strlen(); });
    if (again.empty()) return true;
    DString names;
    for (const SentFile& one : again) names << "\r\n" << one.known.nom_fitx_ext();
    // "These files are there already:", "Replace them? If not..."
    const DString question = DString(PtrIdiomaDef->Menu[324]) << "\r\n"
                                                              << names << "\r\n\r\n"
                                                              << PtrIdiomaDef->Comunicaciones[22136];
    // Any answer but Yes keeps both files, and that counts as success.
    if (ElemsIO.MessageBoxIO(question, Caption(), MB_CarefulQuestion) != ANSWER_Yes) return true;
    std::error_code failure;
    for (const SentFile& one : again) {
        // The rename puts the sent file in the place of the known one. It stops at the first
        // failure: files already replaced stay so, and the rest keep both versions.
        std::filesystem::rename(one.file.c_str(), one.known.c_str(), failure);
        if (failure) return ElemsIO.MessageBoxIO(failure.message().c_str(), Caption(), MB_Error), false;
    }
    return true;
}

bool TProtocolos::Comanda(DeviceOrder order, const OrderData& data, int portIndex, TMonitorProc* parent) {
    TDatosCommLentos job{order, data, portIndex, LProtocolos->SettingsForJob(portIndex)};
    job.sentFiles = sentFiles;
    TProtocolo& protocol = LProtocolos->Of(job.settings);
    // Refused here, before a worker or a port is needed. This asks about the protocol in general;
    // TThreadComm::Conecta asks again once the connected model is known.
    if (!protocol.Admits(order)) {
        ElemsIO.MessageBoxIO(UnsupportedText(protocol.NomProtocolo), Caption(), MB_Error);
        return false;
    }
    std::optional<LivePause> pause;
    if (order != ORDER_Live && !LProtocolos->dispositivo_directo()) pause.emplace();

    TProcesosLentos runner;
    runner.Func = func_comm_gps;
    runner.Datos = &job;
    runner.Texto = WaitText(job, protocol);
    runner.Titulo = Caption();
    runner.ShowNow = true;
    runner.ParentMonitor = parent;
    // Makes a lone job a Sending by itself, so its question comes at the end of this function;
    // inside a caller's Sending it only adds to the count.
    Sending sending;
    const bool ok = runner.Ejecuta();
    pause.reset();  // messages may stand for long
    // This must come before sending.End(), which reads the list.
    sentFiles = job.sentFiles;
    // "Operation cancelled"
    if (!ok && runner.Error != PtrIdiomaDef->Comunicaciones[8])  // the user knows that he has cancelled
        ElemsIO.MessageBoxIO(runner.Error, runner.Titulo, MB_Error);
    if (ok && job.notes.strlen()) ElemsIO.MessageBoxIO(job.notes, runner.Titulo, MB_Information);
    // End stands first so that it also runs when the job has failed; with the operands swapped,
    // `ok` being false would skip it here.
    return sending.End() && ok;
}

// ---- Transfers

bool TProtocolos::Bajar_Track(VectorP<TVolGPS>& tracks, bool split, int& number, TMonitorProc* parent) {
    return Comanda(ORDER_DownloadTracks, {.tracks = &tracks, .split = split, .trackNumber = &number}, 0,
                   parent);
}

bool TProtocolos::Bajar_Balizas(VectorP<TBalizas>& files, TMonitorProc* parent) {
    return Comanda(ORDER_DownloadWaypoints, {.waypointFiles = &files}, 0, parent);
}

bool TProtocolos::Bajar_Ruta(VectorP<TRuta>& routes, TMonitorProc* parent) {
    return Comanda(ORDER_DownloadRoutes, {.routes = &routes}, 0, parent);
}

bool TProtocolos::Envia_Vuelos(const VectorP<TVolGPS>& tracks) {
    return Comanda(ORDER_SendTracks, {.tracksToSend = &tracks});
}

bool TProtocolos::Enviar_Balizas(const TBalizasBase& waypoints, int portIndex) {
    return Comanda(ORDER_SendWaypoints, {.waypoints = &waypoints}, portIndex);
}

bool TProtocolos::Enviar_Ruta(const TRuta& route) { return Comanda(ORDER_SendRoute, {.route = &route}); }

// ---- Other orders

bool TProtocolos::Pregunta_Version(TDatosVersionGPS& version, bool connecting) {
    return Comanda(ORDER_AskVersion, {.version = &version, .connecting = connecting});
}

bool TProtocolos::Poner_en_Hora() { return Comanda(ORDER_SetComputerClock, {}); }
bool TProtocolos::Enviar_Fecha(const TTempsUTC& time) { return Comanda(ORDER_SendDate, {.time = &time}); }
bool TProtocolos::Set_Nombre_Usuario(const char* name) {
    return Comanda(ORDER_SetUserName, {.userName = name});
}
bool TProtocolos::Borra_Track() { return Comanda(ORDER_EraseTracks, {}); }
bool TProtocolos::Borra_Waypoints() { return Comanda(ORDER_EraseWaypoints, {}); }
bool TProtocolos::Borra_Rutas() { return Comanda(ORDER_EraseRoutes, {}); }
bool TProtocolos::Apagar_GPS() { return Comanda(ORDER_SwitchOff, {}); }

bool TProtocolos::Activa_TiempoReal(int portIndex) {
    // A port that needn't wait for a fix succeeds at once, without a job or a wait window.
    return !LProtocolos->Actual_Num_Puerto(portIndex)->Debo_Esperar_Cobertura() ||
           Comanda(ORDER_Live, {}, portIndex);
}

// ---- The search

bool TProtocolos::Autodetect(int& portNumber, DString& protocol, int& baud, DString& error) {
    TAutodetectData found;
    // The result isn't needed: `found` tells the outcome, and Comanda has already shown any
    // failure.
    Comanda(ORDER_Autodetect, {.found = &found});
    error = found.Error;
    // When nothing is found, only `error` is written; the other three arguments keep their values.
    if (!found.Encontrado) return false;
    portNumber = found.Puerto;
    protocol = found.Protocolo;
    baud = found.Velocidad;
    return true;
}

bool TProtocolos::AutodetectAndSave(int portIndex, DString& text) {
    const LivePause pause;  // it goes on with the new settings
    int port = 0, baud = 0;
    DString protocol;
    // On failure `text` already holds the search's error, and the stored settings are untouched.
    if (!Autodetect(port, protocol, baud, text)) return false;
    text = FoundText(protocol, port);
    TConfigPuerto& settings = Config->puertos[portIndex];
    settings.puerto = port;
    settings.velocidad = baud;
    settings.protocolName = protocol;
    settings.Guarda(portIndex);  // the port is chosen
    Config->puertos.Guarda();
    return true;
}

// ---- Questions

bool TProtocolos::Admits(DeviceOrder order) const { return GpsProtocol().Admits(order); }
// Both message queries look at the protocol of port index 0, whichever port the last job used.
void TProtocolos::UltimosMensajesRx(DString& text) const { text = Read(GpsProtocol().MensajesRx); }
void TProtocolos::UltimosMensajesRxErroneos(DString& text) const {
    text = Read(GpsProtocol().MensajesRxErroneos);
}
