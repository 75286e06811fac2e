// The ports of the fleet, and how their fixes reach the mobiles.
#include "base/Platform.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "navigation/TThreadTiempoReal.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/services/TThreadPitidos.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"

namespace {

// Opens and closes the ports and carries their fixes to the mobiles. Each port has a thread that
// reads, a queue of readings not yet applied and a last state. TakeFixes empties the thread into
// the queue and applies the readings in order: states go to NuevoEstadoGPS, valid fixes to
// AnyadePuntos, which finds or creates the mobile and, when recording, its track. A reading that
// would touch what a job is using stays in the queue for a later call. The questions about
// activity are answered from the threads, the mobiles and the simulator.
constexpr int kFirstBelievedYear = 2009;  // before it the receiver doesn't know the date yet

bool IsPort(int port) { return port >= 0 && port < PORT_Count; }

// A job may read what the user has open on a thread of its own.
bool IsHeldByJob(const TElementoGPS* e) {
    return e && (Procesos_Lentos_On() || TThreadBlockElem::IsBlocked(*e));
}

}  // namespace

// ---- Opening and closing

TThreadTiempoReal* TControlFlota::Port(int port) const {
    // Null both for a closed port and for a number that is none, so callers needn't check the
    // range first.
    return IsPort(port) ? threads_[port].get() : nullptr;
}

void TControlFlota::Activate(int port, TEventoGPS* sink) {
    CreaMovil0();
    Activa_Puerto(port, sink);
    selected_ = nullptr;
}

void TControlFlota::Activa_Puerto(int port, TEventoGPS* sink) {
    if (!IsPort(port)) return;
    Cierra_Puerto(port);
    // Must follow the closing, which leaves kNoData behind. A simulated receiver gets this state
    // too, though no thread is started for it.
    states_[port].Estado = TDatosGPSActual::kNotKnownYet;
    if (port == PORT_Gps && IsPortSimulated()) return;
    threads_[port] = std::make_unique<TThreadTiempoReal>(port);
    threads_[port]->Inicia(sink);
}

void TControlFlota::Cierra_Puerto(int port) {
    // A negative number closes the ports one by one. Port then yields null for the number itself,
    // and the call ends there.
    for (int each = 0; port < 0 && each < PORT_Count; each++) Cierra_Puerto(each);
    if (!Port(port)) return;
    // The thread is stopped first and its last readings are taken afterwards, so they still reach
    // the mobiles. Those that have to wait for a job even now are dropped with the queue.
    Port(port)->Parate();
    bool dataChanged = false;
    TakeFixes(port, dataChanged);
    threads_[port].reset();
    waiting_[port].clear();
    states_[port] = {};
    states_[port].Estado = TDatosGPSActual::kNoData;
}

void TControlFlota::Desactivate(int port) {
    Cierra_Puerto(port);
    for (Mobile& mobile : mobiles_) {
        // The player is fed by no thread, so it goes with the receiver's port only while that port
        // is simulated.
        const bool onPort = mobile.Tipo_Movil == MOBILE_Player ? port == PORT_Gps && IsPortSimulated()
                                                               : mobile.Num_Puerto == port;
        if (port < 0 || onPort) mobile.Desactivate();
    }
    // Asked after the loop, which may just have deactivated the simulator's mobile; the choice of
    // another selected one depends on the same.
    if (!EsActivoSim()) simulator_ = nullptr;
    if (!selected_ || !selected_->EsActivo()) Selecciona_Otro();
}

void TControlFlota::Desactiva_Todos() {
    Desactivate(PORT_All);
    DeleteMobiles();
}

// ---- Fixes

bool TControlFlota::MustWait(int port, const TDatosGPSActual& fix) const {
    const Mobile* const mobile = fix.Valido ? MobileOf(port, fix) : nullptr;
    // Holds for mobiles not known yet as well, since a valid fix may create one and begin its
    // track. An invalid fix never waits: `mobile` is null for it.
    if (fix.Valido && Procesos_Lentos_On() && Config->Estado_Ploteo != RECORDING_Off) return true;
    return mobile && (IsHeldByJob(mobile->Track_Grabacion) || IsHeldByJob(mobile->Ruta_Nav));
}

// What `each` does may close the port, or take further fixes.
TControlFlota::Taken TControlFlota::TakeFixes(int port, bool& dataChanged,
                                              const std::function<void(Mobile&)>& each, double ms) {
    // All means that nothing is left, Held that the foremost reading must wait for a job, and More
    // that the time is up. A held reading also holds back those behind it, so the order is kept.
    if (!Port(port)) return Taken::All;
    std::deque<PortReading>& waiting = waiting_[port];
    std::ranges::move(Port(port)->TakeReadings(), std::back_inserter(waiting));
    if (port == PORT_Friends) TProtocolo_cPosServer::Get().TakeReplies();  // they bring whom the fixes are of
    for (const double start = GetTickCountAdvD(); !waiting.empty();) {
        if (MustWait(port, waiting.front().record)) return Taken::Held;
        // Tested between readings, so a slow one may run over the limit but is never cut short.
        if (GetTickCountAdvD() - start > ms) return Taken::More;
        // Taken out of the queue before it is applied. If the port is closed meanwhile, the queue
        // is merely cleared and the loop ends; further fixes taken inside find no reading twice.
        PortReading reading = std::move(waiting.front());
        waiting.pop_front();
        // The reading carries only a number. The friend is looked up here, after the replies that
        // may have brought him.
        if (const int id = reading.record.friendId)
            reading.record.Elemento = TFriends::Of(document_).BuscaFriendMID(id);
        if (reading.isState) NuevoEstadoGPS(reading.record, port);
        bool repaint = false;
        const int number =
            reading.record.Valido ? AnyadePuntos(port, reading.record, repaint, dataChanged) : -1;
        if (each && number >= 0) each(mobiles_[number]);
    }
    return Taken::All;
}

void TControlFlota::NuevoEstadoGPS(const TDatosGPSActual& state, int port) {
    if (!IsPort(port)) return;
    // Compared before the old state is overwritten. Friends and mobiles with an identifier of
    // their own aren't announced.
    if (!state.Id_Movil.strlen() && port != PORT_Friends) TellState(states_[port], state);
    states_[port] = state;
    // Only an invalid state is copied here; a valid fix reaches the mobile through Anyade.
    if (Mobile* mobile = MobileOf(port, state); mobile && !state.Valido) mobile->Ultimo_Fix = state;
}

void TControlFlota::TellState(const TDatosGPSActual& before, const TDatosGPSActual& now) {
    if (!Config->TiempoReal.Voice_Message_GPS_Connect) return;
    const bool was = before.Estado == TDatosGPSActual::kDataReceived,
               is = now.Estado == TDatosGPSActual::kDataReceived;
    // One notice at most: when the connection itself changes, the change of validity isn't spoken.
    if (was != is)
        ThreadPitidos->AvisoVoz(is ? NOTICE_Connected : NOTICE_Disconnected);
    else if (before.Valido != now.Valido)
        ThreadPitidos->AvisoVoz(now.Valido ? NOTICE_PositionFound : NOTICE_PositionLost);
}

int TControlFlota::AnyadePuntos(int port, const TDatosGPSActual& fix, bool& repaint, bool& dataChanged) {
    Actualiza_Cronometro();
    lastFixTime_ = UtcNow();
    // Looked up before anything else is done with the fix, as this may create the mobile, wake it
    // or begin its track.
    Mobile& mobile = mobiles_[NumMovil_APRS(port, fix, dataChanged)];
    if (auto* ofFriend = dynamic_cast<TDatosMovilMovingMapFriend*>(&mobile))
        ofFriend->person = dynamic_cast<TFriend*>(fix.Elemento);
    repaint |= mobile.Anyade(true, fix);
    CheckAlarms(mobile);

    if (Config->TiempoReal.MostrarPuntoRecibido && !mobile.EsPrimario()) {
        ThreadPitidos->Ejecuta_WAV("soundMessageBox.wav", WAV_Alarm);
        // Only one mobile carries the mark. It is cleared before it is set, so the same mobile fed
        // twice keeps it.
        if (lastFed_) lastFed_->Punto_Recibido = false;
        (lastFed_ = &mobile)->Punto_Recibido = true;
    }
    return mobile.number;
}

// An identifier decides alone: if it is unknown the answer is null, even when the port has a
// mobile.
TDatosMovilMovingMap* TControlFlota::MobileOf(int port, const TDatosGPSActual& fix) const {
    return fix.Id_Movil.strlen() ? Busca_Movil_Id(fix.Id_Movil) : IsPort(port) ? ofPort_[port] : nullptr;
}

int TControlFlota::NumMovil_APRS(int port, const TDatosGPSActual& fix, bool& dataChanged) {
    Mobile* mobile = MobileOf(port, fix);
    if (!mobile) mobile = &Crea_Nuevo_Movil(port, fix), dataChanged = true;
    if (fix.Valido && !mobile->EsActivo())
        mobile->Activate(port, mobile->Track_Grabacion), dataChanged = true;

    // A receiver reporting 2008 still feeds its mobile, but no track is begun. This is asked again
    // with every fix until there is one.
    const bool dated =
        fix.Valido && fix.Estado != TDatosGPSActual::kNoData && fix.Hora.Anyo >= kFirstBelievedYear;
    if (dated && !mobile->Track_Grabacion && IsRecording()) Crea_Track_Movil(*mobile, fix, dataChanged);
    return mobile->number;
}

TDatosMovilMovingMap& TControlFlota::Crea_Nuevo_Movil(int port, const TDatosGPSActual& fix) {
    // An identifier alone isn't enough, since other ports deliver mobiles with identifiers too.
    const bool isFriend = fix.Id_Movil.strlen() && (fix.Elemento || port == PORT_Friends);
    Mobile& mobile = isFriend ? Add(std::make_unique<TDatosMovilMovingMapFriend>(document_, *this, port,
                                                                                 fix.Id_Movil, fix.Elemento))
                              : Add(std::make_unique<Mobile>(document_, *this, port, fix.Id_Movil));
    mobile.Lee_Atributos_F();
    return mobile;
}

void TControlFlota::Crea_Track_Movil(Mobile& mobile, const TDatosGPSActual& fix, bool& dataChanged) {
    if (mobile.Tipo_Movil != MOBILE_Receiver) return;
    if (Config->TiempoReal.AskMovingMapTrackName && &mobile == own_) return;  // the user names it
    // Set before the naming, which isn't handed the fix itself.
    mobile.Ultimo_Fix.Hora = fix.Hora;
    TStringNomFitx name;
    if (mobile.SetNomTrackAPRS(name) && &mobile == own_) chronometer_ = {.watch = TCronometro(true)};

    bool created = false;
    TVolGPS* track = document_.Crea_Track_MovingMap(name, created);
    // The number is the port's counted from one: port 1 adds "-2" to the name.
    if (track->datos_movil) {  // another receiver has chosen that name, and not saved it yet
        name.StrcatNom(DString("-") << mobile.Num_Puerto + 1);
        track = document_.Crea_Track_MovingMap(name, created);
    }
    mobile.Configura_Vuelo_Moving_Map(track);
    mobile.Lee_Atributos_F();
    dataChanged = true;
}

// ---- States

bool TControlFlota::EsActivo() const {
    if (std::ranges::any_of(threads_, [](const auto& thread) { return thread != nullptr; })) return true;
    for (const Mobile& mobile : mobiles_)
        if (mobile.EsActivo()) return true;
    return false;
}

bool TControlFlota::EsActivoNoSim() const { return !simulator_ && !IsPortSimulated() && EsActivo(); }

bool TControlFlota::EsActivoSim() const { return simulator_ && simulator_->EsActivo(); }

// The virtual partner is left out, because its position is not a received one.
bool TControlFlota::EsActivoPos() const {
    const Mobile* const partner = MovilVirtualPartner();
    for (const Mobile& mobile : mobiles_)
        if (mobile.EsActivo() && mobile.Posicion_Ok() && &mobile != partner) return true;
    return false;
}

bool TControlFlota::EsActivoGPS() const { return own_ && own_->EsActivo(); }

int TControlFlota::EstaGravandoTrack() const { return Config->Estado_Ploteo; }

GpsState TControlFlota::GetEstadoGPS() const {
    // A simulator that plays the virtual partner doesn't hide the state of the real receiver.
    if (simulator_ && !MovilVirtualPartner()) return GPS_Simulated;
    if (!Port(PORT_Gps) && !simulator_) return GPS_Off;
    // Without an open port the state comes from the own mobile's last fix, if there is such a
    // mobile.
    const TDatosGPSActual& state = Port(PORT_Gps) || !own_ ? GpsRecord() : own_->Ultimo_Fix;
    if (state.Estado == TDatosGPSActual::kNoData) return GPS_Silent;
    return state.Estado == TDatosGPSActual::kNotKnownYet ? GPS_Connecting
           : state.Valido                                ? GPS_Position
                                                         : GPS_NoPosition;
}

int TControlFlota::GetEstadoFriends(DString* text) const {
    if (!Config->GPRS.GPRS_Sending_Email.d_str().strlen()) return 0;
    constexpr int kFriendsAreThere = 5;
    const auto& service = TProtocolo_cPosServer::Get();
    if (!EsActivoAmigos()) {
        if (text) *text << "off";
        return TProtocolo_cPosServer::STATUS_Off;
    }
    if (text) service.GetStrStatus(*text);
    const auto status = service.GetStatus();
    // Replaces the status only while the service is waiting. The text still tells the service's
    // own status.
    const bool somebody =
        status == TProtocolo_cPosServer::STATUS_Waiting && TFriends::Of(document_).GetNumeroConnected();
    return somebody ? kFriendsAreThere : status;
}
