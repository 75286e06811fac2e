/*
 * Makes a device that a plug-in drives look like any other protocol. InitProt turns what the
 * plug-in says of itself into abilities and speeds; ConectaP opens it and keeps the connection in
 * a Link stored with the port. The other device operations fetch that Link through OpenLink, which
 * throws if nothing is open. While it works, the plug-in reaches the port through EvGpsTransmit
 * and EvGpsReceive, and hands over tracks, routes and waypoints point by point through a Loader.
 * Most refusals by the plug-in come back as TErrorPr, carrying its own text.
 */
#include "devices/TProtocolo_Externo.h"

#include "base/Platform.h"
#include "devices/TTracksDisp.h"
#include "devices/nmea/TProtocolo_Terminal.h"
#include "files/translations/TDiccionarioZKV.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kCharacterTimeOut = 150;
constexpr int kAll = -1;

// The plug-in's side of a connection.
struct Link {
    // Covers a connection that is dropped without Desconecta: the plug-in is closed when the
    // port's state goes.
    ~Link() { Close(); }
    void Close() {
        // The pointer is cleared before the call, so a second Close, such as the destructor's
        // after Desconecta, does nothing.
        if (plugIn) std::exchange(plugIn, nullptr)->VarnoPlugIn_GPS_Close(gps);
    }

    TFormatMapaPlugIn* plugIn = nullptr;  // while it is open
    TGPSPlugIn gps;
    // Kept with the connection because the reader carries values over from one sentence to the
    // next.
    NmeaStream sentences;
};

Link& OpenLink(TPuertoCom& port) {
    // The state can exist without an open plug-in, so the pointer is what tells whether ConectaP
    // succeeded.
    Link& link = port.State<Link>();
    if (!link.plugIn) throw TXErrorRScom{TXErrorRScom::Closed};
    return link;
}

// `error` has to stay a reference. Callers write the call that fills it as the first argument of
// the same expression, and a copy could be taken before the text is there.
void Require(bool done, const DString& error) {
    if (!done) throw_TErrorPr(false, error, "");
}

// ---- What the plug-in calls. No exception may pass through it

int EvGpsTransmit(TGPSPlugIn* gps, const char* bytes, int length) {
    // ConectaP put the port's address here; it is the only way back from a C-style callback to the
    // connection.
    auto& port = *static_cast<TPuertoCom*>(gps->hostPort);
    return port.IsOpen() && port.transmit(bytes, length, false);
}

// Returns the number of bytes, 0 if none came in time, or -1 if the port was interrupted or
// failed. The try spans the whole function to keep port errors out of the plug-in.
int EvGpsReceive(TGPSPlugIn* gps, int timeOut, char* buffer, int capacity) try {
    auto& port = *static_cast<TPuertoCom*>(gps->hostPort);
    // Has to come first: with an end mark, a capacity of 0 would make the room below -1, a huge
    // number once it is a size_t.
    if (capacity <= 0) return 0;
    const char last = char(gps->endOfMessage);
    // With an end mark the result is text and one byte is kept for the closing zero: a capacity of
    // 256 takes 255 characters. Without a mark all 256 are data.
    const size_t room = size_t(last ? capacity - 1 : capacity);
    const double end = GetTickCountAdvD() + timeOut;
    // Reads until the buffer's worth is pending, the mark has come or ReadMore gives up. Each read
    // gets only the time left: with a timeout of 500 ms, a read after 200 ms may take 300. The
    // floor of 0 keeps a passed deadline from becoming a negative wait.
    while (port.Pending().size() < room && !(last && port.Pending().find(last) != std::string_view::npos) &&
           port.ReadMore(std::max(int(end - GetTickCountAdvD()), 0))) {
    }
    const size_t count = port.Pending().copy(buffer, room);
    // Only what was copied is removed, so bytes beyond the room wait for the next call.
    port.Consume(count);
    if (last) buffer[count] = 0;
    // Bytes that arrived before an interruption are still delivered; -1 is for an interruption
    // with nothing to hand over.
    return count || !port.Interrupted() ? int(count) : -1;
} catch (const TXErrorRScom&) {
    return -1;
}

// A stream of points, each handed to a function that answers whether it took it.
struct Loader {
    using Take = std::function<bool(const TDataHeaderPlugIn&, const TDataPointPlugIn&)>;

    // Without a taker the loader only tells the plug-in the kind of data, which is enough for
    // sending and erasing; a point offered to it is refused.
    explicit Loader(int kind, Take taker = {}) : take(std::move(taker)) {
        // The record holds the address of this object, which is why copying is forbidden.
        record.hostContext = this;
        record.dataKind = kind;
        // A lambda without captures converts to the plain function pointer the record needs, so it
        // finds its Loader through hostContext.
        record.NewPoint = [](TDataLoaderPlugIn* self, TDataHeaderPlugIn* header,
                             TDataPointPlugIn* point) -> int {
            const Take& take = static_cast<Loader*>(self->hostContext)->take;
            try {
                // A missing point is refused and a missing header replaced by a default one, so
                // takers can use both without testing.
                return take && point && take(header ? *header : TDataHeaderPlugIn(), *point);
            } catch (...) {
                return 0;
            }
        };
    }
    Loader(const Loader&) = delete;

    TDataLoaderPlugIn record;
    Take take;
};

void Download(TEventoGPSMonitor& monitor, TPuertoCom& port, int kind, int number, Loader::Take take) {
    Link& link = OpenLink(port);
    // Lives only during the call below, as do the variables the taker refers to; the plug-in may
    // use the record no longer than that.
    Loader loader(kind, std::move(take));
    DString error;
    Require(link.plugIn->VarnoPlugIn_GPS_Download_Data(link.gps, number, loader.record, monitor.Proc, error),
            error);
}

bool AddWaypoint(TBalizasBase& list, const TDataPointPlugIn& point, int codepage) {
    auto waypoint = std::make_unique<TBaliza>();
    // The waypoint is released to the list only after it was read well; one that can't be read is
    // freed here and refused.
    return waypoint->Lee_PlugIn(point, codepage) && list.Anyade(*waypoint.release(), -1, false) >= 0;
}

// Works for waypoint files and routes alike, with only `kind` telling them apart. The plug-in sees
// an open, one call per point and a close.
void Send(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port, int kind) {
    Link& link = OpenLink(port);
    const TFormatMapaPlugIn& plugIn = *link.plugIn;
    Loader loader(kind);
    DString error, ignored;
    const DString name = plugIn.InItsCodepage(waypoints.nombre.nom_fitx_sinext());
    Require(plugIn.VarnoPlugIn_GPS_Save_Data_Open(link.gps, name, loader.record, error), error);
    monitor.Start(waypoints.Numero());
    bool sent = true;
    for (int i = 0; sent && i < waypoints.Numero(); i++) {
        TDataHeaderPlugIn header;
        TDataPointPlugIn point;
        // These hold the text that the record refers to, so they have to live until the plug-in
        // has taken the point.
        DString title, comment, symbol;
        waypoints[i].Grava_PlugIn(point, title, comment, symbol);
        point.name = title = plugIn.InItsCodepage(title);
        point.comment = comment = plugIn.InItsCodepage(comment);
        point.description = symbol = plugIn.InItsCodepage(symbol);
        // A cancel stops the loop just as a refusal does, and also ends in a throw once the
        // plug-in has been told to close.
        sent = !monitor.Cancelled() &&
               plugIn.VarnoPlugIn_GPS_Save_Data_NewPoint(link.gps, loader.record, header, point, error);
        monitor.Progress2(STEP_Record);
    }
    // Done after a failure too, since the opening succeeded. Its message goes to a separate string
    // so as not to replace the one that explains the failure.
    plugIn.VarnoPlugIn_GPS_Save_Data_Close(link.gps, loader.record, ignored);
    Require(sent, error);
}

void Erase(TPuertoCom& port, int kind) {
    Link& link = OpenLink(port);
    Loader loader(kind);
    DString error;
    Require(link.plugIn->VarnoPlugIn_GPS_Delete_Data(link.gps, kAll, loader.record, error), error);
}

DString TrackTitle(const TDataHeaderPlugIn& header, const TDataPointPlugIn& point) {
    TTempsUTC start(point.time);
    // The time as text, if the plug-in's record has that field and it is filled, takes precedence
    // over the numeric one.
    if (VARNO_HAS(&point, TDataPointPlugIn, timeText) && point.timeText)
        start.Lee_Fecha_aaaa_mm_dd_hora(point.timeText, "-;:/ ");
    DString title, duration;
    TTempsLocal(start).A_str_aaaa_mm_dd_hora(title);
    TDifTemps(header.duration).A_str_Hora(duration, true, true, true, false);
    // A duration of 0 or less counts as unknown, and the title is then just the local start time.
    return header.duration > 0 ? title << "     " << duration : title;
}

DString NameIn(const DString& offer) {
    // "Foo|bar" gives the name "Foo", and the constructor takes "bar" as the id. With no bar, or
    // nothing before it, the general name is used and no id is set.
    const int bar = offer.strchr('|');
    return bar > 0 ? offer.SubString(0, bar) : DString("Extern Source");
}

}  // namespace

TProtocolo_Externo::TProtocolo_Externo(const DString& offer) : TProtocolo(NameIn(offer), nullptr, kServer) {
    if (const int bar = offer.strchr('|'); bar > 0) protocolId_ = offer.SubString(bar + 1);
    // Comes last because it asks the plug-in about protocolId_ and finds the plug-in by
    // NomProtocolo.
    InitProt();
}

TFormatMapaPlugIn* TProtocolo_Externo::PlugIn() const {
    // Looked up by name each time instead of being kept, so callers have to test for null.
    return ListaMapasPlugIn->GetPlugInComm(NomProtocolo);
}

void TProtocolo_Externo::InitProt() {
    TProtocolDataPlugIn data;
    // If the plug-in is absent or lacks this entry, the initial values of `data` decide what is
    // offered.
    if (const auto* plugIn = PlugIn(); plugIn && plugIn->entry.GPS_GetProtocolData)
        plugIn->entry.GPS_GetProtocolData(protocolId_, &data);
    const auto when = [](bool offered, Ability ability) { return offered ? unsigned(ability) : 0; };
    // Replaces all the bits, so kServer from the constructor has to be given again.
    SetAbilities(kServer | when(data.tellsVersion, kVersion) | when(data.livePositions, kLive) |
                 when(data.downloadsTracks, kDownloadTracks) | when(data.downloadsRoutes, kDownloadRoutes) |
                 when(data.downloadsWaypoints, kDownloadWaypoints) | when(data.sendsTracks, kSendTracks) |
                 when(data.sendsRoutes, kSendRoutes) | when(data.sendsWaypoints, kSendWaypoints) |
                 when(data.deletesTracks, kEraseTracks) | when(data.deletesRoutes, kEraseRoutes) |
                 when(data.deletesWaypoints, kEraseWaypoints));
    usesSerialPort_ = data.usesSerialPort;
    endOfMessage_ = char(data.endOfMessage);
    VectorS<DString> rates;
    // "4800,9600" becomes the speeds 4800 and 9600.
    DString(data.baudRates).Separa_En_Palabras(",", rates);
    std::vector<int> speeds;
    for (const DString& rate : rates) speeds.push_back(rate.atoi());
    // Has to precede SetSpeeds, which moves the vector away.
    if (!speeds.empty()) speedText_ = data.text;
    SetSpeeds(std::move(speeds), data.defaultBaudRate);
}

void TProtocolo_Externo::Obten_Velocidades(VectorS<int>& speeds, int& usual, DString& text) {
    TProtocolo::Obten_Velocidades(speeds, usual, text);
    if (speedText_.strlen()) text = speedText_;
}

// ---- Connecting

bool TProtocolo_Externo::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                  DeviceOrder order, bool, TErrorPr& error) {
    TFormatMapaPlugIn* plugIn = PlugIn();
    if (!plugIn) return false;
    Link& link = port.State<Link>();
    // Filled before opening, so that the plug-in can already send and receive while it opens.
    link.gps = {.hostPort = &port,
                .portNumber = port.NumPuerto,
                .endOfMessage = endOfMessage_,
                .Transmit = EvGpsTransmit,
                .Receive = EvGpsReceive};
    port.SetTimeOutCaracteres(kCharacterTimeOut);
    if (DString reason; !plugIn->VarnoPlugIn_GPS_Open(protocolId_, link.gps, reason))
        return error.Fail({false, reason, ""});
    // Set only once the opening succeeded, so a failed one is never closed; and before the version
    // is asked for, because that goes through OpenLink.
    link.plugIn = plugIn;
    if (Admites_Preguntar_Version()) return Pregunta_Version(monitor, version, port, false, order, error);
    // A plug-in that can't tell a version still needs a non-empty one here, since an empty version
    // means that no device has answered.
    version.version = NomProtocolo;
    return true;
}

void TProtocolo_Externo::Desconecta(TPuertoCom& port) { port.State<Link>().Close(); }

bool TProtocolo_Externo::Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port,
                                          bool, DeviceOrder, TErrorPr& error) {
    Link& link = OpenLink(port);
    DString text, reason;
    if (!link.plugIn->VarnoPlugIn_GPS_GetVersion(link.gps, text, reason))
        return error.Fail(
            {false, reason.strlen() ? reason.c_str() : "Unknown plug-in error reading GPS version data", ""});
    // The plug-in answers with lines of keys and values, of which three are used.
    TDiccionarioZKV values;
    values.Lee_Lineas(text);
    version.version = values["version"];
    version.serial = values["SN"];
    version.pilot = values["user"];
    return true;
}

bool TProtocolo_Externo::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool,
                                               TErrorPr& error, TEventoGPSMonitor& monitor) {
    // The plug-in answers 0 for a failure and 2 for no data yet; any other value promises a
    // sentence.
    constexpr int kNothingYet = 2, kRestMs = 2;
    const TPuertoCom::Watch watch(port, monitor);
    Link& link = OpenLink(port);
    Loader loader(PLUGIN_DATA_Tracks);
    DString sentence, reason;
    int answer;
    while ((answer = link.plugIn->VarnoPlugIn_GPS_GetRealTimeData(link.gps, sentence, loader.record,
                                                                  reason)) == kNothingYet) {
        if (monitor.Cancelled()) return error.Fail({false, reason, ""});
        // Keeps the loop from spinning while the plug-in has nothing to give.
        port.Pause(kRestMs);
    }
    // Success without a sentence is treated as a failure and given a text that tells the plug-in's
    // author what is expected.
    if (answer && !sentence.strlen())
        reason = "nmea-string = NULL. (VarnoPlugIn_GPS_GetRealTimeData only works with nmea string...)";
    if (!answer || !sentence.strlen()) return error.Fail({false, reason, ""});
    TErrorPr problem;
    // Comes before the new sentence is read, so that what it brings isn't dropped with the old
    // values.
    link.sentences.ForgetOldValues(fixes.Ultimo());
    if (link.sentences.Trata_Sentencia_NMEA(sentence, fixes.Ultimo(), port.Config_Puerto, problem))
        return true;
    // If the reader gives no reason, the error is marked serious, which lets the caller try again.
    return error.Fail(problem.message.strlen() ? problem
                                               : TErrorPr(true, "Error en Prot.Trata_Sentencia_NMEA", ""));
}

// ---- Transfers

void TProtocolo_Externo::Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) {
    Link& link = OpenLink(port);
    Loader loader(PLUGIN_DATA_Tracks, [&](const TDataHeaderPlugIn& header, const TDataPointPlugIn& point) {
        return list.Anyade(new TTracksDisp{TrackTitle(header, point), header.trackNumber}) >= 0;
    });
    // This call is given no monitor, so a local one fills the argument.
    TMonitorProc progress;
    DString ignored;
    link.plugIn->VarnoPlugIn_GPS_GetTrackList(link.gps, loader.record, &progress, ignored);
}

void TProtocolo_Externo::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                     bool, int number) {
    // The caller supplies this first, empty track; all that arrives goes into it, as `split` is
    // ignored.
    TVolGPS& track = tracks[0];
    DString igc, error;
    Download(monitor, port, PLUGIN_DATA_Tracks, number, [&](const auto&, const TDataPointPlugIn& record) {
        monitor.Progress2(STEP_TrackPoint);
        // A plug-in sends either pieces of IGC text or separate points. The pieces are joined and
        // parsed together at the end, so one needn't be complete by itself.
        if (VARNO_HAS(&record, TDataPointPlugIn, igcText) && record.igcText)
            return igc << record.igcText, true;
        TPuntVol point;
        return point.Lee_PlugIn(record) && track.puntos.Anyade(std::move(point)) >= 0;
    });
    if (igc.strlen()) Require(track.Set_IGC(igc, error, nullptr), error);
    // Left until all points are in, whichever way they came.
    track.RecalculateTodo();
}

void TProtocolo_Externo::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    const int codepage = OpenLink(port).plugIn->codepage;
    Download(monitor, port, PLUGIN_DATA_Waypoints, 0,
             [&](const auto&, const TDataPointPlugIn& point) { return AddWaypoint(file, point, codepage); });
}

void TProtocolo_Externo::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    const int codepage = OpenLink(port).plugIn->codepage;
    TRuta* route = nullptr;
    Download(monitor, port, PLUGIN_DATA_Routes, 0, [&](const TDataHeaderPlugIn& header, const auto& point) {
        DString name = header.name;
        name.SetCodepage(codepage, 0);
        // A point without a route name continues the current route. The names A, A, none, B give a
        // route A of three points and a route B of one; A, B, A gives three routes, as only the
        // current one is compared.
        if (!route || (header.name && route->nombre.View() != name.View())) {
            route = &routes[routes.Anyade(std::make_unique<TRuta>().release())];
            route->nombre = name;
        }
        return AddWaypoint(*route, point, codepage);
    });
}

void TProtocolo_Externo::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                        TPuertoCom& port) {
    Send(monitor, waypoints, port, PLUGIN_DATA_Waypoints);
}

void TProtocolo_Externo::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    Send(monitor, route, port, PLUGIN_DATA_Routes);
}

// The three erasing orders delete everything of their kind, since Erase passes kAll as the number.
void TProtocolo_Externo::Borra_Track(TPuertoCom& port) { Erase(port, PLUGIN_DATA_Tracks); }
void TProtocolo_Externo::Borra_Waypoints(TPuertoCom& port) { Erase(port, PLUGIN_DATA_Waypoints); }
void TProtocolo_Externo::Borra_Rutas(TPuertoCom& port) { Erase(port, PLUGIN_DATA_Routes); }
