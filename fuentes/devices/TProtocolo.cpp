/*
 * Holds the defaults that device protocols inherit: the connect loop, the answers to orders a
 * protocol doesn't override, and the mapping from an order to the question that admits it.
 * ConectaP repeats the virtual Pregunta_Version until a device names itself, so overriding that
 * one method is enough to take part in connecting. Bajar_BalizasV and Verifica_Balizas are built
 * in the same way on the virtual Bajar_Balizas. What is read from a device goes to the caller's
 * arguments, while the abilities and speeds belong to the object.
 */
#include "devices/TProtocolo.h"

#include "devices/TTracksDisp.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "waypoints/TBalizas.h"

TProtocolo::TProtocolo(const char* name, const char* shortName, unsigned abilities)
    : NomProtocolo(name), NomProtocolo3(shortName ? shortName : "XXX"), abilities_(abilities) {}

bool TProtocolo::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                          DeviceOrder order, bool wait, TErrorPr& error) {
    constexpr int kAttempts = 5;
    // Counts failures in a row: four serious ones are retried and the fifth is returned, while one
    // that isn't serious is returned at once.
    for (int failures = 0;;) {
        TErrorPr failure;
        bool answered = false;
        try {
            answered = Pregunta_Version(monitor, version, port, wait, order, failure);
        } catch (const TErrorPr& thrown) {
            failure = thrown;
        }
        // Tested before the result, so a cancel wins even over an answer that has just come in.
        if (monitor.Cancelled()) return error.Fail(CancelledError());
        failures = answered ? 0 : failures + 1;
        if (!answered && (failures == kAttempts || !failure.serious)) return error.Fail(failure);
        // An answer with an empty version is no failure. With `wait` the question is repeated
        // without limit; otherwise the caller gets true and has to look at the version itself.
        if (version.version.strlen() || !wait) return true;
    }
}

bool TProtocolo::Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom&, bool,
                                  DeviceOrder, TErrorPr&) {
    // Being non-empty, this text ends the loop of ConectaP on its first pass, so a protocol that
    // can't ask counts as connected.
    version.version = "!!!!";
    return true;
}

bool TProtocolo::Pregunta_Datos_Actual(TVecDatosGPSActual&, TPuertoCom&, bool, TErrorPr& error,
                                       TEventoGPSMonitor&) {
    return error.Fail(UnsupportedError());
}

void TProtocolo::Obten_Lista_Tracks_Disponibles(TPuertoCom&, TVectorTracksDisp& list) { list.Vacia(); }

void TProtocolo::Bajar_Track(TEventoGPSMonitor&, VectorP<TVolGPS>&, TPuertoCom&, bool, int) {
    throw UnsupportedError();
}

void TProtocolo::Enviar_Fecha(TPuertoCom&, const TTempsUTC&) { throw UnsupportedError(); }

void TProtocolo::Bajar_BalizasV(TEventoGPSMonitor& monitor, VectorP<TBalizas>& files, TPuertoCom& port) {
    // Shared by all protocols and threads; being atomic, it gives simultaneous downloads different
    // numbers. A download that fails uses one up too.
    static std::atomic<int> downloads = 0;
    files.Vacia();
    // The file joins the list before the transfer, so if Bajar_Balizas throws halfway the caller
    // still has the waypoints that arrived.
    TBalizas& file = files[files.Anyade(std::make_unique<TBalizas>().release())];
    file.nombre = DString(PtrIdiomaDef->Balizas[11]) << " " << ++downloads;  // "GPS waypoints"
    file.bits.nuevo = true;
    Bajar_Balizas(monitor, file, port);
}

void TProtocolo::Verifica_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& sent, TPuertoCom& port) {
    constexpr double kTolerance = 10;  // metres
    TBalizas stored;
    Bajar_Balizas(monitor, stored, port);
    // Checks in one direction only: extra waypoints on the device are ignored, and the first one
    // missing or displaced ends the check. A distance of exactly 10 passes.
    for (const TBaliza& waypoint : sent) {
        const char* name = waypoint.GetSubString(TBaliza::Name);
        const int found = stored.Busca(name);
        if (found < 0)  // "The waypoint %s has not arrived"
            throw_TErrorPr(false, DString().Dsprintf(PtrIdiomaDef->Comunicaciones[43], name), "");
        const double distance = Distancia(waypoint.Coord, stored[found].Coord, DIST_Normal);
        if (distance > kTolerance) {
            DString text = PtrIdiomaDef->Comunicaciones[33];  // "A waypoint has arrived at another..."
            throw_TErrorPr(false, text << "\r\n(" << name << ":err=" << distance << "m)", "");
        }
    }
}

bool TProtocolo::Admits(DeviceOrder order, TPuertoCom* port) {
    switch (order) {
        case ORDER_DownloadTracks:
        case ORDER_DownloadTracksAgain:
            return Admites_Bajar_Track();
        case ORDER_SendTracks:
            return Admites_Enviar_Track();
        case ORDER_DownloadWaypoints:
            return Admites_Bajar_Balizas(port);
        case ORDER_SendWaypoints:
            return Admites_Enviar_Balizas();
        case ORDER_DownloadRoutes:
            return Admites_Bajar_Rutas();
        case ORDER_SendRoute:
            return Admites_Enviar_Rutas();
        case ORDER_EraseTracks:
            return Admites_Borrar_Track();
        case ORDER_EraseWaypoints:
            return Admites_Borrar_Waypoints();
        case ORDER_EraseRoutes:
            return Admites_Borrar_Rutas();
        case ORDER_SetUserName:
            return Admites_Nombre_Usuario();
        case ORDER_SwitchOff:
            return Admites_Apagar(port);
        case ORDER_SetComputerClock:
            return Admites_PonerEnHora();
        // No virtual question covers this order, so a protocol changes the answer through its
        // ability bits.
        case ORDER_SendDate:
            return Can(kSetClock);
        case ORDER_Live:
            return Admites_MovingMap();
        default:
            return true;
    }
}

void TProtocolo::SetSpeeds(std::vector<int> speeds, int usual) {
    speeds_ = std::move(speeds);
    usualSpeed_ = usual;
}

void TProtocolo::Obten_Velocidades(VectorS<int>& speeds, int& usual, DString&) {
    for (const int speed : speeds_) speeds.Anyade(speed);
    // Without speeds of its own the protocol leaves the caller's `usual` untouched.
    if (!speeds_.empty()) usual = usualSpeed_;
}

// With speeds 4800 and 9600 and 4800 as the usual one, 9600 gives 9600 and 19200 gives 4800.
int TProtocolo::UsableSpeed(int baud) const { return std::ranges::count(speeds_, baud) ? baud : usualSpeed_; }
