/*
 * Turns the byte stream of a SiRF receiver into fixes, without sending it anything. FindStart
 * lines the stream up with a packet, Lee_Paquete_Sirf checks and extracts the payload, and
 * ReadPacket repeats that a few times. To connect, one good packet of whatever kind is enough. For
 * a live fix, packets are read until a navigation packet fills in the position; satellite packets
 * met on the way add to the same fix.
 */
#include "devices/sirf/TProtocolo_Sirf.h"

#include <numbers>

#include "files/io/ByteReader.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/Distances.h"
#include "geo/projections/kinds/ECEF.h"

namespace {

// A packet: A0 A2, the payload's length, the payload, its 15-bit sum, B0 B3. Numbers are big-endian.
constexpr std::string_view kStart = "\xA0\xA2", kEnd = "\xB0\xB3";
constexpr size_t kHeaderSize = 4, kTrailerSize = 4, kLongestPayload = 500, kMostSkipped = 500;
constexpr int kTimeOut = 2000;

enum Message : char { kNavigation = 2, kTracker = 4 };
// Least sizes, tested before the payload is read. ReadNavigation uses the first 29 bytes; the last
// channel of ReadSatellites starts at 8 + 11 * 15 = 173 and uses 5 bytes, up to 178.
constexpr size_t kNavigationSize = 41, kTrackerSize = 185;

unsigned Word(std::string_view bytes) { return ByteReader(bytes, std::endian::big).U16(); }

bool FindStart(TPuertoCom& port, TErrorPr& error) {
    // Slides on one byte at a time, since the stream may be joined in the middle of a packet. The
    // start stays pending, and the offsets in Lee_Paquete_Sirf count from it.
    for (size_t skipped = 0; skipped < kMostSkipped; skipped++, port.Consume(1)) {
        if (!port.Await(kStart.size(), kTimeOut))
            return error.Fail({true, "Timeout error in start byte", ""});
        if (port.Pending().starts_with(kStart)) return true;
    }
    return error.Fail({false, "Error, received data is not SIRF protocol!", ""});
}

// After a bad packet the next one is looked for right behind its start.
bool Lee_Paquete_Sirf(TPuertoCom& port, std::string& payload, TErrorPr& error) {
    if (!FindStart(port, error)) return false;
    // Only the two start bytes go: they may have been data that looked like a start, with a real
    // packet close behind.
    const auto bad = [&](const char* reason) {
        port.Consume(kStart.size());
        return error.Fail({true, reason, ""});
    };
    if (!port.Await(kHeaderSize, kTimeOut)) return bad("Error tout in 2 len bytes");
    const size_t length = Word(port.Pending().substr(kStart.size()));
    // Tested before the wait, because a false start can announce up to 65535 bytes. For A0 A2 00
    // 29 the length is 41, and the whole packet 4 + 41 + 4 = 49 bytes.
    if (length > kLongestPayload) return bad("Error in packet size.");
    if (!port.Await(kHeaderSize + length, kTimeOut)) return bad("Error in lendata.");
    if (!port.Await(kHeaderSize + length + kTrailerSize, kTimeOut)) return bad("Error last bytes 1");
    const std::string_view trailer = port.Pending().substr(kHeaderSize + length, kTrailerSize);
    if (!trailer.ends_with(kEnd)) return bad("Error last bytes 2");
    // Filled before the sum is checked, so after a failure it may hold a damaged packet.
    payload = port.Pending().substr(kHeaderSize, length);
    unsigned sum = 0;
    // Without the cast, bytes from 0x80 up would count as negative where char is signed.
    for (const char byte : payload) sum += uint8_t(byte);
    if ((sum & 0x7FFF) != Word(trailer)) return bad("Error in packet checksum.");
    port.Consume(kHeaderSize + length + kTrailerSize);
    return true;
}

bool ReadPacket(TPuertoCom& port, std::string& payload, int attempts, TErrorPr& error) {
    while (attempts--)
        if (Lee_Paquete_Sirf(port, payload, error)) return true;
    return false;
}

// The week is counted in ten bits: it is the one nearest to the computer's clock.
TTempsUTC UtcOf(int week, double secondsOfWeek) {
    // GPS time runs ahead of UTC by the leap seconds. Example: the clock is in week 2300 and the
    // receiver says 100. The difference is 2200 / 1024 = 2.15 cycles, rounded to 2, which gives
    // week 2148. A full week number of 2148 rounds to 0 cycles and stays.
    constexpr double kGpsEpoch = 315964800, kWeek = 604800, kCycle = 1024 * kWeek, kLeapSeconds = 18;
    TTemps64_UTC now;
    now.Set_Ahora();
    const double time = kGpsEpoch + week * kWeek + secondsOfWeek - kLeapSeconds;
    return TTemps(time + std::round((now - time) / kCycle) * kCycle);
}

void SetMotion(TDatosGPSActual& fix, const vector3D& velocity) {
    // Turns the earth-centred velocity into east and north at the fix's place; the vertical part
    // is left out. At latitude and longitude 0, a velocity of (0, 3, 4) gives east 3, north 4,
    // speed 5 and course atan2(3, 4) = 0.64 radians.
    const double lon = fix.Coord.Lon() * nmea::kRadiansPerDegree,
                 lat = fix.Coord.Lat() * nmea::kRadiansPerDegree;
    const double east = velocity.y * std::cos(lon) - velocity.x * std::sin(lon);
    const double north = velocity.z * std::cos(lat) -
                         (velocity.x * std::cos(lon) + velocity.y * std::sin(lon)) * std::sin(lat);
    fix.Velocidad = float(std::hypot(east, north));
    // Without movement there is no course, which -1 tells.
    fix.Rumbo = fix.Velocidad > 0 ? float(Normaliza_AnguloRad(std::atan2(east, north))) : -1;
}

void ReadNavigation(std::string_view payload, TDatosGPSActual& fix) {
    constexpr int kFixKindBits = 0x07, kCorrectedBit = 0x80;
    constexpr double kStepsPerMetreASecond = 8, kStepsPerHdop = 5, kStepsPerSecond = 100;
    // The reader moves on with each call, so the order of these reads is the layout of the packet.
    // The week has its own variable because the order in which arguments are evaluated isn't
    // fixed.
    ByteReader in(payload.substr(1), std::endian::big);
    vector3D position, velocity;
    for (double* axis : {&position.x, &position.y, &position.z}) *axis = in.I32();
    for (double* axis : {&velocity.x, &velocity.y, &velocity.z}) *axis = in.I16() / kStepsPerMetreASecond;
    const int mode = in.U8();
    fix.HDOP = float(in.U8() / kStepsPerHdop);
    in.Skip(1);
    const int week = in.U16();
    fix.Hora = UtcOf(week, in.U32() / kStepsPerSecond);
    fix.NumSatelites = in.U8();
    fix.Diferencial = mode & kCorrectedBit;

    TPuntoGrados degrees;
    fix.Valido =
        (mode & kFixKindBits) && TProyeccionECEF().Proyeccion_a_Grados(position, degrees, nmea::kWgs84);
    // Time, HDOP and satellite count are set even so; position and motion keep what they had.
    if (!fix.Valido) return;
    fix.Coord = degrees;
    // Must come before the change of datum, as the velocity's axes are those of WGS84.
    SetMotion(fix, velocity);
    fix.Coord.Convierte_Datum(nmea::kWgs84, nmea::kInternalDatum);
    fix.Coord.alt -= float(Calcula_Altura_Geoide(fix.Coord));  // above the sea, as with other receivers
}

void ReadSatellites(std::string_view payload, TDatosGPSActual& fix) {
    constexpr size_t kCountAt = 7, kChannels = 12, kChannelSize = 15;
    constexpr unsigned kFullyLocked = 0x00BF;
    constexpr float kAzimuthStep = 1.5f, kElevationStep = 0.5f, kStrong = 0.8f, kWeak = 0.2f;
    fix.Texto_GSA = "";
    (fix.Satelites = "$ZKVSIRFGSV,") << int(int8_t(payload[kCountAt])) << ",12,";
    for (size_t channel = 0; channel < kChannels; channel++) {
        // A new reader for each channel, so the ten bytes not used here need no skipping. Channel
        // 2 starts at 8 + 2 * 15 = 38.
        ByteReader in(payload.substr(kCountAt + 1 + channel * kChannelSize), std::endian::big);
        const int number = in.U8();
        const float azimuth = in.U8() * kAzimuthStep, elevation = in.U8() * kElevationStep;
        // No strength is measured here: the channel's state alone chooses between two fixed
        // values.
        fix.AnyadeSat(number, elevation, azimuth, in.U16() == kFullyLocked ? kStrong : kWeak, true);
    }
}

}  // namespace

TProtocolo_Sirf::TProtocolo_Sirf() : TProtocolo("Sirf", "Sirf", kLive | kServer) {
    SetSpeeds({4800, 9600, 19200, 38400, 57600, 115200}, kUsualBaud);
}

bool TProtocolo_Sirf::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                               DeviceOrder, bool wait, TErrorPr& error) {
    // Each failed packet marks the port silent before the next try. An error that isn't serious
    // ends the loop even with `wait`.
    for (std::string payload; !Lee_Paquete_Sirf(port, payload, error); port.MarkSilent(monitor)) {
        if (monitor.Cancelled()) return error.Fail(CancelledError());
        if (!error.serious || !wait) return false;
    }
    version.version = NomProtocolo;
    return true;
}

bool TProtocolo_Sirf::Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port,
                                       bool trust, DeviceOrder, TErrorPr& error) {
    constexpr int kAttempts = 4;
    // With `trust` nothing is read, and the answer is true at once.
    if (std::string payload; !trust && !ReadPacket(port, payload, kAttempts, error)) return false;
    version.version = NomProtocolo;
    return true;
}

bool TProtocolo_Sirf::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool,
                                            TErrorPr& error, TEventoGPSMonitor& monitor) {
    constexpr int kMostPackets = 50, kAttempts = 3;
    // Makes a cancel end the waits inside ReadPacket, which then fails; below, the cancel replaces
    // the packet's error.
    const TPuertoCom::Watch watch(port, monitor);
    std::string payload;
    for (int i = 0; i < kMostPackets; i++) {
        if (!ReadPacket(port, payload, kAttempts, error))
            return monitor.Cancelled() && error.Fail(CancelledError());
        // Doesn't end the loop: satellites reach the fix only if their packet comes before the
        // navigation packet.
        if (payload.starts_with(kTracker) && payload.size() >= kTrackerSize)
            ReadSatellites(payload, fixes.Ultimo());
        if (payload.starts_with(kNavigation) && payload.size() >= kNavigationSize)
            return ReadNavigation(payload, fixes.Ultimo()), true;
    }
    return error.Fail({true, "Sirf error: No position messages received!", ""});
}
