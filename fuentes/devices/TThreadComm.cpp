/*
 * Carries out one device order, from connecting to closing the port, and words whatever goes wrong
 * for the user. Run calls Conecta, which fills version_ and checks that the connected model takes
 * the order; Perform then passes the order to the protocol or to one of the longer procedures
 * here. These report failure by throwing, and Run turns the exception into text, disconnects,
 * closes the port and tells the monitor. Results are written through the pointers in OrderData, so
 * the caller's objects must outlive Run.
 */
#include "devices/TThreadComm.h"

#include "devices/TListaProtocolos.h"
#include "devices/TTracksDisp.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "tracks/TVolGPS.h"

namespace {

// Of the exception that is being handled.
DString FailureText() {
    // Rethrowing lets one list of handlers sort the exception in flight. It works only when called
    // from within a catch block; with no exception active, `throw;` ends the program.
    try {
        throw;
    } catch (const TErrorPr& error) {
        return error.message;
    } catch (const TXErrorRScom& error) {
        DString text;
        error.GetString(text);
        return error.type == TXErrorRScom::Lost ? text : DString("TXErrorRScom error:") << text;
    } catch (const TXErrorVectoresDG& error) {
        // This text and the one for unknown exceptions begin with "Error", so IsTechnical
        // recognises them and Run shows them as a detail.
        return DString("Error vectores_dg, id=") << error.codigo;
    } catch (const char* text) {
        return DString("TThreadComm::Run () (2),=") << text;
    } catch (...) {
        return "Error indeterminado 2 (...) ";
    }
}

// What protocols say of a reply that they can't read is for the maker's support, and partly Spanish: the user
// gets it as a detail.
bool IsTechnical(const DString& text) {
    // Only the start of the text counts, and case matters, which is why "Error" and "error" are
    // both listed.
    constexpr std::string_view kStarts[] = {"Error",   "error", "errutm",  "Paquete", "Pid",
                                            " Header", "NMEA-", "Latitud", "No hay",  "Datum No"};
    return std::ranges::any_of(kStarts,
                               [&](std::string_view start) { return text.View().starts_with(start); });
}

// An order without a case gets "". The menu texts may still hold '&', which Get_Descripcion_OrdenS
// takes out.
const char* OrderTitle(DeviceOrder order) {
    switch (order) {
        case ORDER_SendWaypoints:
        case ORDER_ConnectOnly:
            return PtrIdiomaDef->Menu[35];  // "Send waypoints to the GPS"
        case ORDER_DownloadTracks:
        case ORDER_DownloadTracksAgain:
            return PtrIdiomaDef->Menu[33];  // "Receive tracks from the GPS"
        case ORDER_SendTracks:
            return PtrIdiomaDef->Vuelos[2];  // "Send tracks to the GPS"
        case ORDER_AskVersion:
            return PtrIdiomaDef->Menu[37];  // "Version of the GPS"
        case ORDER_DownloadWaypoints:
            return PtrIdiomaDef->Menu[34];  // "Receive waypoints from the GPS"
        case ORDER_SendRoute:
            return PtrIdiomaDef->Rutas[4];  // "Send the route to the GPS"
        case ORDER_DownloadRoutes:
            return PtrIdiomaDef->Menu[36];  // "Receive routes from the GPS"
        case ORDER_SetComputerClock:
            return PtrIdiomaDef->Comunicaciones[27];  // "Set the computer's clock by the GPS"
        case ORDER_SetUserName:
            return PtrIdiomaDef->Menu[72];  // "Name of the GPS's user"
        case ORDER_EraseTracks:
            return PtrIdiomaDef->Menu[71];  // "Delete the tracks of the GPS"
        case ORDER_SwitchOff:
            return PtrIdiomaDef->Menu[73];  // "Switch the GPS off"
        case ORDER_Live:
            return PtrIdiomaDef->Comunicaciones[42];  // "Start reading positions"
        case ORDER_EraseWaypoints:
            return PtrIdiomaDef->Menu[122];  // "Delete the waypoints of the GPS"
        case ORDER_EraseRoutes:
            return PtrIdiomaDef->Menu[121];  // "Delete the routes of the GPS"
        case ORDER_Autodetect:
            return PtrIdiomaDef->Menu[3025];  // "Find the GPS"
        case ORDER_SendDate:
            return PtrIdiomaDef->Menu[3009];  // "Set the clock of the GPS"
        default:
            return "";
    }
}

TVolGPS& AddTrack(VectorP<TVolGPS>& tracks) {
    // Anyade returns the new element's index, so the caller gets a reference to the track inside
    // the list. release() leaves the list as the owner.
    return tracks[tracks.Anyade(std::make_unique<TVolGPS>().release())];
}

}  // namespace

DString UnsupportedText(const DString& protocol) {
    return DString().Dsprintf(PtrIdiomaDef->Comunicaciones[22103], protocol.c_str());  // "%s cannot do this"
}

DString TThreadComm::Get_Descripcion_OrdenS(DeviceOrder order, const OrderData& data) {
    // "Connect a serial GPS"
    DString text = data.connecting ? PtrIdiomaDef->Menu[3024] : OrderTitle(order);
    text.Elimina_Caracter_Todos('&');
    // A download into a list whose first track has a name shows it after the title, as in "Receive
    // tracks from the GPS: name". Existe(0) guards against an empty list.
    if (data.tracks && data.tracks->Existe(0) && (*data.tracks)[0].nombre.strlen())
        text << ": " << (*data.tracks)[0].nombre;
    return text;
}

// No port is opened until Run. data_ is a copy of pointers, and monitor_ and protocol_ are
// references, so what they refer to has to outlive this object.
TThreadComm::TThreadComm(TEventoGPSMonitor& monitor, DeviceOrder order, const OrderData& data, int portIndex,
                         const TConfigPuerto& settings)
    : monitor_(monitor),
      order_(order),
      data_(data),
      portIndex_(portIndex),
      settings_(settings),
      protocol_(LProtocolos->Of(settings)) {}

void TThreadComm::Run() {
    const TPuertoCom::Watch watch(port_, monitor_);
    bool ok = false;
    DString failure;
    try {
        // The search is what finds port and protocol, so there is nothing to connect to
        // beforehand.
        if (order_ != ORDER_Autodetect) Conecta();
        Perform();
        ok = true;
    } catch (...) {
        // Cancelling can surface as any kind of exception, so a cancelled job is reported as
        // cancelled whatever was thrown.
        failure = monitor_.Cancelled() ? CancelledError().message : FailureText();
        // By now the exception is only a text, so it is recognised by comparison and replaced with
        // one that names the protocol.
        if (failure == kUnsupportedMessage) failure = UnsupportedText(protocol_.GetNomProtocolo(&port_));
        const DString plain =
            PtrIdiomaDef->Comunicaciones[22110];  // "Communication with the device has failed."
        // An empty text becomes the plain sentence. A technical one goes in brackets after it:
        // "Paquete 7" gives "Communication with the device has failed. (Paquete 7)". Other texts
        // stay as they are.
        if (!failure.strlen())
            failure = plain;
        else if (IsTechnical(failure))
            failure = DString(plain) << " (" << failure << ")";
    }
    // "Damaged messages from the device have been..."
    if (port_.lostSentences)  // "Damaged messages have been left out (%d)"
        monitor_.AddNote(DString().Dsprintf(PtrIdiomaDef->Comunicaciones[22105], port_.lostSentences));
    // Reached after success and failure alike, even if Conecta failed, so a protocol's Desconecta
    // must cope with a connection that was never made. It comes before Cierra because it is handed
    // the port to work with. Both calls are outside the try block and must not throw.
    protocol_.Desconecta(port_);
    port_.Cierra();
    // Reported last, when the port has been closed.
    monitor_.Mensaje_Fin(ok, failure);
}

void TThreadComm::Conecta() {
    TErrorPr error;
    // A false result becomes an exception, so that Run words it like any other failure.
    if (!LProtocolos->ConectaL(monitor_, version_, order_, portIndex_, port_, true, error, &settings_)) {
        monitor_.PostSetErrMessage(error.message);
        throw error;
    }
    monitor_.PostInitOkVersion(version_.version);
    // Comanda has asked this without a port; only now can the answer depend on the device that is
    // connected.
    if (!protocol_.Admits(order_, &port_)) throw UnsupportedError();  // this model of it doesn't
}

void TThreadComm::Perform() {
    // Each case uses its own pointers in data_ without a test, so whoever gives the order must
    // have set them: ORDER_SendDate needs `time`, ORDER_SendRoute needs `route`. An unknown order
    // ends as a failure.
    switch (order_) {
        case ORDER_DownloadTracks:
        case ORDER_DownloadTracksAgain:
            return DownloadTracks();
        case ORDER_DownloadWaypoints:
            return protocol_.Bajar_BalizasV(monitor_, *data_.waypointFiles, port_);
        case ORDER_DownloadRoutes:
            return protocol_.Bajar_Rutas(monitor_, *data_.routes, port_);
        case ORDER_SendTracks:
            return protocol_.Enviar_Tracks(monitor_, *data_.tracksToSend, port_);
        case ORDER_SendWaypoints:
            return protocol_.Enviar_Balizas(monitor_, *data_.waypoints, port_);
        case ORDER_SendRoute:
            return protocol_.Enviar_Ruta(monitor_, *data_.route, port_);
        case ORDER_SendDate:
            return protocol_.Enviar_Fecha(port_, *data_.time);
        case ORDER_SetUserName:
            return protocol_.Set_Nombre_Usuario(data_.userName, port_);
        case ORDER_EraseTracks:
            return protocol_.Borra_Track(port_);
        case ORDER_EraseWaypoints:
            return protocol_.Borra_Waypoints(port_);
        case ORDER_EraseRoutes:
            return protocol_.Borra_Rutas(port_);
        case ORDER_SwitchOff:
            return protocol_.Apaga_GPS(port_);
        case ORDER_AskVersion:
            return AskVersion();
        case ORDER_SetComputerClock:
            return SetComputerClock();
        case ORDER_Live:
            return MovingMap_Espera_Cobertura_GPS();
        case ORDER_Autodetect:
            return Autodetect_GPS(*data_.found, monitor_, port_);
        // Conecta has done all the work of this order.
        case ORDER_ConnectOnly:
            return;
        default:
            throw_TErrorPr(false, "mensaje no tratado", "Run");
    }
}

void TThreadComm::DownloadTracks() {
    VectorP<TVolGPS>& tracks = *data_.tracks;
    const auto tellRecorder = [&] {
        for (TVolGPS& track : tracks)
            track.Set_Datos_GPS(protocol_.GetNomProtocolo(&port_), version_.version, version_.serial,
                                version_.pilot, protocol_.GetNomProtocolo3(&port_));
    };
    // The choice is written back to the caller's variable, so a TRACK_ constant may come back as
    // the number of the track that the user picked.
    const int number = *data_.trackNumber = Pregunta_Vuelo_Descargar(*data_.trackNumber, tracks);
    // The protocol and tellRecorder then have at least one track to fill.
    if (!tracks.Numero()) AddTrack(tracks);
    tellRecorder();
    if (number == TRACK_ListOnly) return;
    protocol_.Bajar_Track(monitor_, tracks, port_, data_.split, number);
    // Repeated because the download may have added tracks. With an empty version_ it would put
    // blanks over what the download has filled in.
    if (version_.version.strlen()) tellRecorder();  // else the flight's own header has told more
}

int TThreadComm::Pregunta_Vuelo_Descargar(int number, VectorP<TVolGPS>& tracks) {
    // A number from 0 up is already a track, so the device isn't asked for its list.
    if (number >= 0) return number;
    monitor_.Mensaje_Usuario(PtrIdiomaDef->Comunicaciones[68]);  // "Reading the list of tracks"
    TVectorTracksDisp offered;
    protocol_.Obten_Lista_Tracks_Disponibles(port_, offered);
    // A cancelled reading may leave the list empty, which the test below would take for a device
    // without a list and start a full download.
    monitor_.ThrowIfCancelled();
    monitor_.Mensaje_Usuario("");
    // With no list there is nothing to choose from. TRACK_ListOnly becomes TRACK_All here too, so
    // DownloadTracks goes on to download.
    if (!offered.Numero()) return TRACK_All;
    if (number == TRACK_ListOnly) {
        // Listing replaces what the caller's list held, whereas a download leaves it in place.
        tracks.Vacia();
        for (const TTracksDisp& entry : offered) {
            TVolGPS& track = AddTrack(tracks);
            track.nombre = entry.Nombre;
            track.device_index = entry.Numero;
        }
        return TRACK_ListOnly;
    }
    const int answer = monitor_.Syncro_Ejecuta_Lista_Tracks_Descargar(offered);
    // Values below TRACK_All are no choice. The cancel is tested as well, since it may come
    // together with a valid answer.
    if (answer < TRACK_All || monitor_.Cancelled()) throw CancelledError();
    return answer;
}

void TThreadComm::AskVersion() {
    // The reference is to the caller's structure, not to version_, so a later answer of the device
    // lands there directly. The device is asked only if connecting has left the version text
    // empty.
    TDatosVersionGPS& version = *data_.version = version_;
    TErrorPr error;
    if (!version.version.strlen() &&
        !protocol_.Pregunta_Version(monitor_, version, port_, false, order_, error))
        throw error;
}

bool TThreadComm::ReadFix(TVecDatosGPSActual& fixes, bool wait, TErrorPr& error) {
    // Protocols fail in two ways, by returning false or by throwing a TErrorPr; both end up in
    // `error`. Exceptions of other types pass through to Run and end the job.
    try {
        return protocol_.Pregunta_Datos_Actual(fixes, port_, wait, error, monitor_);
    } catch (const TErrorPr& thrown) {
        return error.Fail(thrown);
    }
}

void TThreadComm::SetComputerClock() {
    TVecDatosGPSActual fixes;
    TErrorPr error;
    const bool read = ReadFix(fixes, false, error);
    if (error.message == kUnsupportedMessage) throw error;  // waiting for satellites wouldn't help
    // The order of the tests matters: the last fix is looked at only after a successful reading.
    if (!read || !fixes.Ultimo().Valido)
        throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[49], error.message);  // "No valid position yet"
    // "The system has refused"
    if (!fixes.Ultimo().Hora.Set_Hora_PC()) throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[22104], "");
    monitor_.AddNote(PtrIdiomaDef->Comunicaciones[48]);  // "The computer's clock has been set by the GPS."
}

void TThreadComm::MovingMap_Espera_Cobertura_GPS() {
    constexpr int kRestAfterFailure = 100;
    const char* waiting = PtrIdiomaDef->Comunicaciones[50];  // "Waiting for satellites"
    monitor_.Mensaje_Error(waiting);
    // The list is emptied in the loop's step, which `continue` also runs, so every round starts
    // without old fixes.
    for (TVecDatosGPSActual fixes;; fixes.Vacia()) {
        // There is no time limit: the loop goes on until a valid fix, a cancel, an unsupported
        // reading or an exception that ReadFix lets through.
        monitor_.ThrowIfCancelled();
        if (TErrorPr error; !ReadFix(fixes, true, error)) {
            if (error.message == kUnsupportedMessage) throw error;
            monitor_.Mensaje_Error(error.message.strlen() ? error.message.c_str() : "GPS Error!");
            // Keeps the loop from spinning when the device fails at once each time.
            port_.Pause(kRestAfterFailure);
            continue;
        }
        const TDatosGPSActual& fix = fixes.Ultimo();
        // The fix itself isn't kept; the job only establishes that there is one.
        if (fix.Valido) return;
        monitor_.Mensaje_Error(waiting);
        if (fix.Satelites.strlen() || fix.Texto_GSA.strlen()) monitor_.Post(DEVICE_Satellites);
    }
}
