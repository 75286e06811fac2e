// Waypoints, routes and tracks to and from Garmin units. On a serial line each transfer is the count of its
// records, the records, and an end mark.
#include "base/TRegistra.h"
#include "devices/garmin/GarminDisk.h"
#include "devices/garmin/GarminLink.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "devices/garmin/TProtocoloGarmin.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

using namespace garmin;

namespace {

using Packet = TPaqueteDatosGarmin;

// Null stands for a unit on a serial line, and the transfers below branch on it. The pointer leads
// into the port's state, so it is not to be deleted or kept beyond the port.
const GarminDisk* DiskOf(TPuertoCom& port) {
    const auto& disk = port.State<GarminDisk>();
    return disk.IsRead() ? &disk : nullptr;
}

// ---- Downloading

// A packet that is lost or damaged is asked for again.
Packet NextRecord(TPuertoCom& port, int previous, const TEventoGPSMonitor& monitor) {
    // The third failure in a row throws its error; a packet that arrives starts the count afresh
    // with the next call.
    constexpr int kMostErrors = 3;
    for (int errors = 1;; errors++) {
        Packet packet;
        TErrorPr error;
        try {
            // Trouble comes in two ways, as false with error filled in or as an exception. Both
            // end up in error and are handled alike below.
            if (Recibe(port, packet, error)) return packet;
        } catch (const TErrorPr& damage) {
            error = damage;
        }
        monitor.ThrowIfCancelled();
        if (errors == kMostErrors) throw error;
        // Empties the buffers before the unit is answered, so that remains of the damaged packet
        // aren't taken for the start of the next.
        port.Vacia_Buffers();
        // A refusal from the unit means that the last acknowledgement didn't arrive intact, so
        // that is repeated. Otherwise the unit is asked to send its packet again.
        const bool ackWasLost = packet.pid == PID_Refusal;
        Transmite(port, Packet::OfNumber(ackWasLost ? PID_Ack : PID_Refusal, previous));
    }
}

// `take` answers false for a packet that doesn't belong there.
void Download(TEventoGPSMonitor& monitor, TPuertoCom& port, Command command, const char* strayText,
              const std::function<bool(const Packet&)>& take) {
    constexpr int kPauseOfFastTracks = 5;
    const bool paced = command == COMMAND_Tracks && Config->Com.Comm_Fast_Garmin;
    SendCommand(port, command);
    // previous is the packet acknowledged last, which NextRecord names when it has to answer. It
    // starts as PID_Records because the count is what comes first.
    for (int previous = PID_Records;;) {
        monitor.ThrowIfCancelled();
        const Packet packet = NextRecord(port, previous, monitor);
        if (packet.pid == PID_Ack) continue;  // of an earlier request
        if (paced) port.Pause(kPauseOfFastTracks);
        Acknowledge(port, previous = packet.pid);
        // A count of 0 ends the transfer at once, without waiting for an end mark.
        if (packet.pid == PID_TransferComplete || (packet.pid == PID_Records && !packet.Number())) return;
        // The count only sets the range of the progress display; the loop goes on until the end
        // mark, however many records come.
        if (packet.pid == PID_Records)
            monitor.Start(packet.Number());
        else if (take(packet))
            monitor.Progress2(command == COMMAND_Tracks ? STEP_TrackPoint : STEP_Record);
        else
            throw WrongAnswerError(strayText, packet.StrInfo());
    }
}

void Lee_Baliza_rx(const Packet& packet, const TProtCaps& capabilities, TBalizasBase& list) {
    auto waypoint = std::make_unique<TBaliza>();
    // The pointer still owns the waypoint here, so it is freed if the record can't be decoded.
    // After release that is up to the list.
    TObjetoGarmin{capabilities.tipo_wpt, packet.datos} >> *waypoint;
    list.Anyade(*waypoint.release(), -1, false);
}

TVolGPS& TrackForHeader(VectorP<TVolGPS>& tracks) {
    // Needs at least one track in the list. A last track that is still empty is used again, so the
    // first header doesn't leave an empty track in front.
    if (tracks[tracks.Numero() - 1].NumeroPuntos()) tracks.Anyade(std::make_unique<TVolGPS>().release());
    return tracks[tracks.Numero() - 1];
}

void Fin_Bajar_Tracks(VectorP<TVolGPS>& tracks) {
    for (TVolGPS& track : tracks) {
        track.Interpola_Puntos_Erroneos();
        track.VerificaCamposExtra();
        track.RecalculateTodo();
    }
}

// ---- Uploading

void Envia_Numero_Paquetes(TEventoGPSMonitor& monitor, TPuertoCom& port, int count) {
    // The count has to match the records sent afterwards, headers and links included, because the
    // unit is told to expect that many.
    monitor.Start(count);
    TransrecACK(port, Packet::OfNumber(PID_Records, count));
}

void Envia_Transfer_Complete(TPuertoCom& port) {
    TransrecACK(port, Packet::OfNumber(PID_TransferComplete, COMMAND_Tracks));  // whatever was sent
}

void SendRecord(TEventoGPSMonitor& monitor, TPuertoCom& port, Pid pid, const TObjetoGarmin& record) {
    monitor.ThrowIfCancelled();
    TransrecACK(port, {pid, record.datos}, true);
    monitor.Progress2(STEP_Record);
}

void Enviar_Baliza(TEventoGPSMonitor& monitor, TPuertoCom& port, const TBaliza& waypoint, bool inRoute) {
    const auto& capabilities = port.State<TProtCaps>();
    const int link = capabilities.prot_link;
    // The packet numbers for waypoints depend on the link protocol, so there is nothing valid to
    // send under any other.
    if (link != L001 && link != L002)
        throw_TErrorPr(
            true, inRoute ? "Error en L0XX en Pid_Rte_Wpt_Data()" : "Error en L0XX en Pid_Wpt_Data()", "");
    const Pid pid = link == L001 ? (inRoute ? PID_RouteWaypoint : PID_Waypoint)
                                 : (inRoute ? PID_RouteWaypointL002 : PID_WaypointL002);
    SendRecord(monitor, port, pid, TObjetoGarmin{capabilities.tipo_wpt} << waypoint);
}

void Enviar_Punto_Track(TEventoGPSMonitor& monitor, TPuertoCom& port, const TPuntVol& point) {
    constexpr int kAttempts = 10, kPauseBeforeRetry = 20;
    // Encoded once, outside the retries, since an unknown layout would fail the same way each
    // time.
    const TObjetoGarmin record = TObjetoGarmin{port.State<TProtCaps>().tipo_trk_point} << point;
    for (int attempt = 0;; attempt++) {
        try {
            return SendRecord(monitor, port, PID_TrackPoint, record);
        } catch (const TErrorPr& error) {
            // Errors not marked as serious leave at once. Attempts count from 0, so the tenth
            // failure, with attempt at 9, is the one that is passed on.
            if (attempt + 1 == kAttempts || !error.serious) throw;
        }
        port.Pause(kPauseBeforeRetry);
        RegistraComun(DString("Reintento Envio Punto track ") << attempt);
    }
}

void SendTrack(TEventoGPSMonitor& monitor, TPuertoCom& port, const TVolGPS& track, int index) {
    constexpr int kPauseBeforeEnd = 20;
    const int header = port.State<TProtCaps>().tipo_trk_hdr;
    // The header counts as a record: a track of 100 points is announced as 101 with one and as 100
    // without.
    Envia_Numero_Paquetes(monitor, port, track.NumeroPuntos() + (header != kNone));
    if (header != kNone)
        SendRecord(monitor, port, PID_TrackHeader, TObjetoGarmin{header}.SetTrackHeader(track, index));
    // Needs a track with at least one point, which Enviar_Tracks sees to. The flag is changed in a
    // copy, as the caller's track must stay as it is.
    TPuntVol first = track.puntos[0];
    first.Estado.joined = false;  // not to what the unit holds already
    Enviar_Punto_Track(monitor, port, first);
    for (const TPuntVol& point : track.puntos.Block().subspan(1)) Enviar_Punto_Track(monitor, port, point);
    port.Pause(kPauseBeforeEnd);
    // The error is only logged, so that Enviar_Tracks goes on with the tracks that follow.
    try {
        Envia_Transfer_Complete(port);
    } catch (const TErrorPr&) {  // it has all the points
        RegistraComun("Error en Envia_Transfer_Complete");
    }
}

}  // namespace

// ---- Waypoints

void TProtocoloGarmin::Bajar_BalizasV(TEventoGPSMonitor& monitor, VectorP<TBalizas>& files,
                                      TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) return disk->ReadWaypoints(files, monitor);
    TProtocolo::Bajar_BalizasV(monitor, files, port);
    // If nothing was downloaded, the caller gets no file at all rather than an empty one. The
    // index relies on the base class leaving at least one file in the list.
    if (!files[0].Numero()) files.Vacia();
}

void TProtocoloGarmin::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) {
        // The disk can yield several files, while the caller wants one, so they are merged into
        // it.
        VectorP<TBalizas> files;
        disk->ReadWaypoints(files, monitor);
        for (TBalizas& read : files) file.Devora(read);
        return;
    }
    Download(monitor, port, COMMAND_Waypoints, "Error en un paquete, Bajar Balizas",
             [&](const Packet& packet) {
                 if (packet.pid == PID_Waypoint) Lee_Baliza_rx(packet, port.State<TProtCaps>(), file);
                 return packet.pid == PID_Waypoint;
             });
}

void TProtocoloGarmin::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                      TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) return disk->Write(waypoints, monitor);
    // The names are adapted to the unit in a copy, so the caller's waypoints keep theirs.
    TBalizas named;
    named.Anyade(waypoints);
    GiveUnitNames(named, port.State<TProtCaps>().tipo_wpt);
    Envia_Numero_Paquetes(monitor, port, named.Numero());
    for (const TBaliza& waypoint : named) Enviar_Baliza(monitor, port, waypoint, false);
    Envia_Transfer_Complete(port);
}

// ---- Routes

void TProtocoloGarmin::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) return disk->ReadRoutes(routes, monitor);
    const auto& capabilities = port.State<TProtCaps>();
    // The route that the last header opened. While it is null, a waypoint is refused as stray,
    // since it would belong to no route.
    TRuta* route = nullptr;
    Download(monitor, port, COMMAND_Routes, "Error en Pid al recibir paquete de ruta",
             [&](const Packet& packet) {
                 if (packet.pid == PID_RouteHeader) {
                     route = &routes[routes.Anyade(std::make_unique<TRuta>().release())];
                     TObjetoGarmin{capabilities.tipo_rte_hdr, packet.datos} >> *route;
                 } else if (packet.pid == PID_RouteWaypoint && route) {
                     Lee_Baliza_rx(packet, capabilities, *route);
                 } else {
                     // Links are accepted but not stored: the order of the waypoints already gives
                     // the route.
                     return packet.pid == PID_RouteLink;
                 }
                 return true;
             });
}

void TProtocoloGarmin::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    if (const auto* disk = DiskOf(port)) return disk->Write(route, monitor);
    const auto& capabilities = port.State<TProtCaps>();
    // A link joins two neighbours, so five waypoints under A201 need four, and 1 + 5 + 4 = 10
    // records are announced. The lower limit of 0 is for an empty route.
    const int links = capabilities.prot_rte == A201 ? std::max(route.Numero() - 1, 0) : 0;
    Envia_Numero_Paquetes(monitor, port, 1 + route.Numero() + links);
    SendRecord(monitor, port, PID_RouteHeader, TObjetoGarmin{capabilities.tipo_rte_hdr} << route);
    TBalizas named;
    named.Anyade(route);
    GiveUnitNames(named, capabilities.tipo_wpt);
    for (int i = 0; i < named.Numero(); i++) {
        Enviar_Baliza(monitor, port, named[i], true);
        // Follows each waypoint but the last, as i stays below the number of links.
        if (i < links) SendRecord(monitor, port, PID_RouteLink, TObjetoGarmin{D210}.SetRouteLink());
    }
    Envia_Transfer_Complete(port);
}

// ---- Tracks

void TProtocoloGarmin::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                   bool split, int) {
    if (const auto* disk = DiskOf(port)) {
        // Only the disk's tracks replace the caller's list; those from a serial line are added to
        // it.
        tracks.Vacia();
        return disk->ReadTracks(tracks, monitor);
    }
    const auto& capabilities = port.State<TProtCaps>();
    Download(monitor, port, COMMAND_Tracks, "Error en Pid al recibir paquete de track",
             [&](const Packet& packet) {
                 if (packet.pid == PID_TrackPoint) {
                     TPuntVol point;
                     TObjetoGarmin{capabilities.tipo_trk_point, packet.datos} >> point;
                     // Points go to the last track, so on a serial line the caller has to pass a
                     // list with at least one.
                     tracks[tracks.Numero() - 1].puntos.Anyade(std::move(point));
                 } else if (packet.pid == PID_TrackHeader && split) {
                     const int record = capabilities.tipo_trk_hdr;
                     // A unit that sends a header without having announced its type is read as
                     // D310.
                     TObjetoGarmin{record == kNone ? D310 : record, packet.datos} >> TrackForHeader(tracks);
                 }
                 // Without split a header is accepted but not decoded, so the points all land in
                 // one track.
                 return packet.pid == PID_TrackPoint || packet.pid == PID_TrackHeader;
             });
    Fin_Bajar_Tracks(tracks);
}

void TProtocoloGarmin::Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks,
                                     TPuertoCom& port) {
    // Counts only the tracks sent over the line, for headers that carry a number: if the second of
    // three is empty, the others get 0 and 1.
    int index = 0;
    for (const TVolGPS& track : tracks) {
        monitor.ThrowIfCancelled();
        if (!track.NumeroPuntos()) continue;
        if (const auto* disk = DiskOf(port))
            disk->Write(track, monitor);
        else
            SendTrack(monitor, port, track, index++);
    }
}
