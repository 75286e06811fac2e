/*
 * Cuts the byte stream of a binary transfer into packets and decodes their records. A caller uses
 * Lee_Inicio once to find the start of the wanted kind, then repeats Lee until the type is kEnd.
 * Lee overwrites the packet's fields and clears its records, so they must be used before the next
 * call. Records stay raw bytes until Lee_Punto_Track or Lee_Baliza reads them.
 */
#include "devices/mlr/TPaqueteMLR.h"

#include "devices/TProtocolo.h"
#include "files/io/ByteReader.h"
#include "formats/sentences/NmeaUnits.h"
#include "tracks/TPuntVol.h"
#include "waypoints/TBaliza.h"

namespace {

// The header: the mark, the number, the kind, the mode, then "DE", "FI", or 0 and the count of records.
constexpr char kMark = '\x8B';
enum HeaderField : size_t { kNumberAt = 1, kKindAt, kModeAt, kWordAt, kCountAt, kHeaderSize };
// A track record is 2 bytes of number, 4 of time, 8 of position, 3 of altitude and 1 of status.
// Lee_Baliza reads 21 of the 22 bytes in the other size.
constexpr size_t kTrackRecordSize = 18, kOtherRecordSize = 22, kTrailerSize = 4, kRouteTrailerSize = 12;
constexpr int kTimeOut = 3000;

DString Dump(std::string_view bytes) { return DString::Hexadecimal(bytes.data(), int(bytes.size())); }

bool IsHeader(std::string_view bytes) {
    return bytes[0] == kMark && std::string_view("TWR").find(bytes[kKindAt]) != bytes.npos;
}

// The six header bytes already hold the first two letters, so for "DEBUT" just "BUT" is still to
// come. MLR-8 means that it came short, MLR-9 that it differs.
void Lee_Palabra(TPuertoCom& port, std::string_view header, std::string_view word) {
    if (header[kCountAt] != word[1]) throw WrongAnswerError("error MLR-7", Dump(header));
    const std::string rest = port.Take(word.size() - 2, kTimeOut);
    if (rest != word.substr(2))
        throw WrongAnswerError(rest.size() + 2 < word.size() ? "error MLR-8" : "error MLR-9", Dump(rest));
}

void Lee_Posicion(ByteReader& in, TPuntoCoord& position) {
    // A full circle is 2^32 units, so 0x20000000 is 45 degrees; signed values give south and west.
    constexpr double kDegreesPerUnit = 360 / 4294967296.0;
    constexpr int kNegativeBit = 0x08;
    const double latitude = in.I32() * kDegreesPerUnit, longitude = in.I32() * kDegreesPerUnit;
    position.SetDegrees(longitude, latitude);
    position.Convierte_Datum(nmea::kWgs84, nmea::kInternalDatum);
    const int high = in.U8();
    // The altitude has 24 bits, and bit 3 of the high byte marks it as negative. FF FF F6 is
    // 16777206 - 16777216 = -10 decimetres, or -1 m.
    const int decimetres = (high << 16 | in.U16()) - (high & kNegativeBit ? 1 << 24 : 0);
    position.alt = float(decimetres) / 10;
}

}  // namespace

void TDatoMLR::Lee_Punto_Track(TPuntVol& point, bool barometric) const {
    constexpr double kGpsEpoch = 315964800;
    ByteReader in(bytes, std::endian::big);
    in.Skip(sizeof(int16_t));  // its number
    point.Temps = kGpsEpoch + in.I32();
    Lee_Posicion(in, point.Coord);
    (barometric ? point.AlturaBaro : point.AlturaGPS) = point.Coord.alt;
    // The high half counts satellites and a low half of zero means joined: 0x70 is 7 and joined,
    // 0x71 is 7 and not joined.
    const int status = in.U8();
    point.Estado.satellites = int8_t(status >> 4);
    point.Estado.joined = !(status & 0x0F);
}

void TDatoMLR::Lee_Baliza(TBaliza& waypoint) const {
    constexpr int kNameWidth = 6, kUnusedBytes = 4;
    constexpr char kBlank = 0x19;
    ByteReader in(bytes, std::endian::big);
    DString name = std::string(in.PaddedText(kNameWidth)).c_str();
    // Blanks become spaces before the trim, which then removes those at the ends as well.
    name.Sustituye(kBlank, ' ');
    name.Saca_Espacios_AntesDespues();
    waypoint.SetSubString(TBaliza::Name, name);
    in.Skip(kUnusedBytes);
    Lee_Posicion(in, waypoint.Coord);
}

DString TPaqueteMLR::StrInfo() const {
    return DString("npaq=") << number << " TX=" << kind << " tipoMsg=" << int(type)
                            << " numdatos=" << records.size();
}

void TPaqueteMLR::Lee_Inicio(TPuertoCom& port, Kind wanted, const TEventoGPSMonitor& monitor) {
    // Packets of other kinds, and data packets met on the way, are read whole and dropped.
    do Lee(port, monitor, true);
    while (type != kStart || kind != wanted);
    port.Take(kind == kRoutes ? kRouteTrailerSize : kTrailerSize, kTimeOut);
}

void TPaqueteMLR::Lee(TPuertoCom& port, const TEventoGPSMonitor& monitor, bool resynchronise) {
    for (;;) {
        const bool came = port.Await(kHeaderSize, kTimeOut);
        monitor.ThrowIfCancelled();
        if (came && IsHeader(port.Pending())) break;
        if (!resynchronise)
            throw came ? TErrorPr(true, "Error MLR-1", Dump(port.Take(kHeaderSize, 0)))
                       : TErrorPrNoResponde();
        // Drops a single byte, so that a header beginning at the next one is still found.
        if (came) port.Consume(1);
    }
    const std::string header = port.Take(kHeaderSize, 0);
    number = uint8_t(header[kNumberAt]);
    kind = header[kKindAt];
    records.clear();
    if (header[kModeAt] != 1 && header[kModeAt] != 2) throw_TErrorPr(true, "Error MLR-4", Dump(header));
    type = header.ends_with("DE") ? kStart : header[kWordAt] == 'F' ? kEnd : kData;
    // The trailer of an end packet is left unread; Restaura_NMEA empties the buffers later.
    if (type != kData) return Lee_Palabra(port, header, type == kStart ? "DEBUT" : "FIN");
    if (kind == kRoutes) return;
    if (header[kWordAt]) throw_TErrorPr(true, "Error MLR-5", Dump(header));
    // As a signed byte, the count reaches 127 at most; 0x80 and above turn negative and fail with
    // MLR-10.
    Lee_Datos(port, int8_t(header[kCountAt]));
}

void TPaqueteMLR::Lee_Datos(TPuertoCom& port, int count) {
    const size_t size = kind == kTracks ? kTrackRecordSize : kOtherRecordSize;
    // Waits for the whole body, 10 * 18 + 4 = 184 bytes for ten track points, so the records can
    // be taken without a timeout.
    if (count < 0 || !port.Await(size_t(count) * size + kTrailerSize, kTimeOut))
        throw_TErrorPr(true, "Error MLR-10", StrInfo());
    while (count--) records.push_back({port.Take(size, 0)});
    port.Consume(kTrailerSize);
}
