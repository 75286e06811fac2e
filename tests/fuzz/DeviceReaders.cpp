/*
 * Plays the part of a GPS device and hands the program whatever the input makes that device say.
 * OnLine puts all bytes on a pseudo-terminal at once and calls one low-level reader until they are
 * used up. Download holds a whole conversation: a second thread answers through TalkInTurns while
 * the program connects, downloads and disconnects. The remaining functions need no cable and read
 * records, sentences or files. All settings go through Config, which must be loaded before any of
 * them runs.
 */
#include <filesystem>
#include <thread>

#include "StorageElements/DeviceLayout.h"
#include "devices/DownloadReaders.h"
#include "devices/TListaProtocolos.h"
#include "devices/TTracksDisp.h"
#include "devices/garmin/GarminDisk.h"
#include "devices/garmin/GarminLink.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "fuzz/Readers.h"
#include "settings/TConfig.h"
#include "support/PseudoTerminal.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// A connection on which all the bytes have come. Then the cable is pulled: nothing waits for a time-out.
struct Line {
    TEventoGPSMonitor monitor;
    TPuertoCom port;
    TErrorPr error;
};

// The returned function keeps copies of its arguments, but protocol is only a pointer, so it must
// be a literal or live as long. With once, read is called a single time.
std::function<void(const Input&)> OnLine(const char* protocol, std::function<void(Line&)> read,
                                         bool once = false) {
    return [=](const Input& in) {
        constexpr size_t kLongest = 4000;  // that a pseudo-terminal holds
        const std::string bytes(in.bytes.substr(0, kLongest));
        PseudoTerminal cable;
        // The port is found through this variable, so it is set before ConectaM.
        setenv("VARNOGPS_PORTS", cable.Path().c_str(), 1);
        TConfigPuerto& settings = Config->puertos[0];
        settings.protocolName = protocol, settings.puerto = 0, settings.velocidad = -1;
        Config->TiempoReal.Use_Checksum_NMEA = false;
        Line line;
        // Nothing is written unless the port has opened.
        if (!line.port.ConectaM(4800, 0, -1, line.error, TConfigPuerto()) || !cable.Write(bytes)) return;
        line.port.Await(bytes.size(), 1000);
        cable.Unplug();
        try {
            // One round more than there are bytes, so a reader that takes a single byte per call
            // still gets to the end: 3 bytes give 4 rounds. A TErrorPr ends only its own round,
            // and the next goes on with what is left; a TXErrorRScom that gets past it ends them
            // all.
            for (size_t i = 0; i <= (once ? 0 : bytes.size()); i++) {
                try {
                    read(line);
                } catch (const TErrorPr&) {
                }
            }
        } catch (const TXErrorRScom&) {
        }
    };
}

void Poll(Line& line) {
    TVecDatosGPSActual fixes;
    LProtocolos->Actual()->Pregunta_Datos_Actual(fixes, line.port, false, line.error, line.monitor);
}

void GetFlights(Line& line) {
    VectorP<TVolGPS> list;
    // The list starts with one empty track for the download to fill.
    list.Anyade(new TVolGPS);
    LProtocolos->Actual()->Bajar_Track(line.monitor, list, line.port, true, TRACK_All);
}

// The device's part of a whole download, in turns: the first at once, the next after each message that it
// hears, or after a silence. Once all is said and read the cable is pulled, and the user gives up.
void TalkInTurns(PseudoTerminal& cable, std::string_view endOfMessage, std::string_view turns,
                 TMonitorProc& user, const std::stop_token& over) {
    // Turns are split at this mark. "A", the mark and "B" make the device say A, listen, say B and
    // listen again.
    constexpr std::string_view kEndOfTurn = "\n>\n";
    constexpr int kSilence = 10;  // milliseconds
    constexpr size_t kLongest = 4000;
    std::string heard;
    // True once a whole message has come, or when silence follows at least one new byte. In the
    // second case heard keeps the part, so the next call can complete the message. Reading byte by
    // byte stops right at the end of a message and leaves the following one for the next turn.
    const auto listen = [&] {  // false: nothing was said
        const size_t before = heard.size();
        while (!heard.ends_with(endOfMessage)) {
            const std::string next = cable.Read(1, kSilence);
            if (next.empty()) return heard.size() > before;
            heard += next;
        }
        heard.clear();
        return true;
    };
    // The stop request is looked at before each turn, so the thread ends soon after the download
    // does, even with turns left.
    for (bool more = true; more && !over.stop_requested(); listen()) {
        const size_t end = std::min(turns.find(kEndOfTurn), turns.size());
        // An empty turn says nothing but still listens. Of a longer one only the first 4000 bytes
        // are sent; the rest is skipped with the turn.
        if (end) cable.Write(std::string(turns.substr(0, std::min(end, kLongest))));
        more = end < turns.size();
        if (more) turns.remove_prefix(end + kEndOfTurn.size());
    }
    while (!over.stop_requested() && (listen() || !cable.Heard())) continue;
    cable.Unplug();
    user.Cancelar();
}

struct HastyPort : TPuertoCom {  // the stand-in needs no rest between two messages
    void Pause(int) const override {}
};

// The first letter of the input says what is asked for: waypoints, routes or else tracks.
std::function<void(const Input&)> Download(const char* protocol, std::string_view endOfMessage = "\n") {
    return [=](const Input& in) {
        // The letter and the substr(1) below need at least one byte.
        if (in.bytes.empty()) return;
        PseudoTerminal cable;
        setenv("VARNOGPS_PORTS", cable.Path().c_str(), 1);
        TConfigPuerto& settings = Config->puertos[0];
        settings.protocolName = protocol, settings.puerto = 0, settings.velocidad = -1;
        TMonitorProc user;
        TEventoGPSMonitor monitor{.Proc = &user};
        HastyPort port;
        const TPuertoCom::Watch watch(port, monitor);
        TProtocolo& device = *LProtocolos->Actual();
        // Declared after cable, user and port, so it is destroyed before them: its destructor asks
        // the thread to stop and waits for it while everything that it refers to still exists.
        const std::jthread talking([&](const std::stop_token& over) {
            TalkInTurns(cable, endOfMessage, in.bytes.substr(1), user, over);
        });
        const auto download = [&](DeviceOrder order, const std::function<void()>& get) {
            TDatosVersionGPS version;
            TErrorPr error;
            try {
                if (LProtocolos->ConectaL(monitor, version, order, 0, port, true, error)) get();
            } catch (const TErrorPr&) {
            } catch (const TXErrorRScom&) {
            }
            // Reached after a failed connection and after either exception as well, so the device
            // is always told to disconnect before the port goes.
            device.Desconecta(port);
        };
        if (in.bytes[0] == 'W') {
            VectorP<TBalizas> files;
            download(ORDER_DownloadWaypoints, [&] { device.Bajar_BalizasV(monitor, files, port); });
        } else if (in.bytes[0] == 'R') {
            VectorP<TRuta> routes;
            download(ORDER_DownloadRoutes, [&] { device.Bajar_Rutas(monitor, routes, port); });
        } else {
            VectorP<TVolGPS> tracks;
            tracks.Anyade(std::make_unique<TVolGPS>().release());
            download(ORDER_DownloadTracks, [&] {
                TVectorTracksDisp offered;
                // The first track on offer is asked for by its number; without an offer, all of
                // them are.
                device.Obten_Lista_Tracks_Disponibles(port, offered);
                device.Bajar_Track(monitor, tracks, port, true,
                                   offered.Numero() ? offered[0].Numero : int(TRACK_All));
            });
        }
    };
}

// The first two bytes are the record's number.
void ReadGarminRecord(const Input& in) {
    if (in.bytes.size() < 2) return;
    // The low byte comes first: 0x23 0x01 gives 0x0123, or 291. The casts keep bytes from 0x80 up
    // from turning negative where char is signed.
    const garmin::TObjetoGarmin record{uint8_t(in.bytes[0]) | uint8_t(in.bytes[1]) << 8,
                                       std::string(in.bytes.substr(2))};
    // The same record is tried as every type in turn, each time into a fresh element. A TErrorPr
    // from one doesn't keep the next from being tried.
    const auto read = [&]<class Element>(Element element) {
        try {
            record >> element;
        } catch (const TErrorPr&) {
        }
    };
    read(TBaliza()), read(TPuntVol()), read(TTempsUTC()), read(TDatosGPSActual());
    TVolGPS track;
    TRuta route;
    try {
        record >> track;
    } catch (const TErrorPr&) {
    }
    try {
        record >> route;
    } catch (const TErrorPr&) {
    }
}

void ReadGarminDisk(const Input& in) {
    // GarminDisk gets the root of a disk, so the input is copied to the place where the device
    // description belongs. The folder may remain from an earlier input; without
    // overwrite_existing, copy_file would then throw.
    const std::filesystem::path root = std::filesystem::path(in.file.c_str()).parent_path() / "disk";
    create_directories(root / "Garmin");
    copy_file(in.file.c_str(), root / "Garmin/GarminDevice.xml",
              std::filesystem::copy_options::overwrite_existing);
    garmin::GarminDisk().Lee_GarminDevices_xml((root.string() + "/").c_str());
}

void ReadUnit(const Input& in) {
    DeviceLayout unit;
    if (unit.Read(in.file.c_str())) unit.UserFolders();
    // Tried on the same file even if the layout could not be read.
    DeviceIdentity().Read_Device_Id_From_RegInfo_ini(in.file.c_str());
}

}  // namespace

// The first text given to OnLine or Download is the protocol name put into the settings. Garmin
// messages end with the bytes 0x10 0x03, those of the other conversations with a line feed. The
// two Aircotec readers on a plain line run once, since each call is a whole track download.
std::vector<Reader> DeviceReaders() {
    return {
        {"live-nmea", nullptr, OnLine("NMEA", Poll)},
        {"live-sirf", nullptr, OnLine("Sirf", Poll)},
        {"live-aprs", nullptr, OnLine("APRS", Poll)},
        {"garmin-frames", nullptr, OnLine("Garmin", [](Line& line) { garmin::RecibeTh(line.port); })},
        {"garmin-records", nullptr, ReadGarminRecord},
        {"garmin-disk", "GarminDevice.xml", ReadGarminDisk},
        {"sentences", nullptr, [](const Input& in) { ReadDownloadedSentence(std::string(in.bytes)); }},
        {"mlr", nullptr, OnLine("NMEA", [](Line& line) { ReadMlrPacket(line.port, line.monitor); })},
        {"aircotec-top", nullptr, OnLine("Aircotec TOP Navigator TNCOM", GetFlights, true)},
        {"aircotec-xc", nullptr, OnLine("Aircotec XC Trainer MXP", GetFlights, true)},
        {"unit", "gps.ini", ReadUnit},
        {"garmin-talk", nullptr, Download("Garmin", "\x10\x03")},
        {"magellan-talk", nullptr, Download("Magellan")},
        {"mlr-talk", nullptr, Download("MLR")},
        {"logger-talk", nullptr, Download("Muzzy Logger")},
        {"mlr-nmea-talk", nullptr, Download("MLR nmea mode")},
        {"compeo-talk", nullptr, Download("Brauniger IQ-Compeo")},
        {"aircotec-talk", nullptr, Download("Aircotec TOP Navigator TNCOM")},
    };
}
