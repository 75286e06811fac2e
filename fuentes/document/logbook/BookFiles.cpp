// The log book in files: its binary list, its GPX form, and the route of a flight as IGC records.
#include "document/logbook/TLibro_de_Vuelos.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/igc/IgcPoints.h"
#include "geo/positions/Distances.h"

namespace {

constexpr std::string_view kFlightMarker = "INITRACK";
constexpr int kListPositionAt = 4;
// Lists before version 2 hold the basics alone. Version 2 adds the figures and the take-off point,
// and from version 3 on the two distances are in metres.
constexpr int kVersionWithFigures = 2, kVersionInMetres = 3;

// These two call field(member) for the members of a record, in their order.
template <class Flight, class Field>
void VisitBasics(Flight& f, Field field) {
    // Saving and loading both go through this order, so it is the layout of the file: moving,
    // adding or retyping a member makes existing lists unreadable unless the version tells them
    // apart.
    field(f.id), field(f.data_position), field(f.data_size), field(f.counter);
    field(f.take_off.Dia), field(f.take_off.Mes), field(f.take_off.Anyo);
    field(f.take_off.Hora), field(f.take_off.Minuto), field(f.take_off.Segundo);
    field(f.duration), field(f.second_duration), field(f.site), field(f.description);
}

// The same holds here; this part is read only if the list's version has it.
template <class Flight, class Field>
void VisitFigures(Flight& f, Field field) {
    field(f.altitude_to_end), field(f.altitude_range), field(f.total_climb), field(f.gain_over_start);
    field(f.highest_altitude), field(f.lowest_altitude), field(f.highest_climb_rate),
        field(f.highest_sink_rate);
    field(f.straight_distance), field(f.distance), field(f.highest_speed), field(f.average_speed);
    field(f.second_crew_member);
}

// False: the file ends before the value does.
template <class T>
bool ReadWhole(TFicheroZKV& file, T& value) {
    const long long start = file.PosActual64();
    if constexpr (std::is_same_v<T, DString>) {
        unsigned short length;
        // The length is read ahead just to check it, and the position then goes back so that the
        // string is read whole, length included. At least one byte must follow the text: in a file
        // of 12 bytes with the length at 4, the text starts at 6, so 5 characters pass and 6 are
        // refused.
        if (!ReadWhole(file, length) || file.PosActual64() + length >= file.FileSize64()) return false;
        file.Posicionate64(start);
    } else if (start + static_cast<long long>(sizeof value) > file.FileSize64()) {
        return false;
    }
    file >> value;
    return true;
}

DString Decimal(double number, int decimals) { return ToText(RecordText().Fixed(number, decimals).View()); }

void ReadRoute(const TItemXML& segment, std::vector<TPuntVol>& route) {
    const DatumShift shift(kWgs84, kInternalDatum);
    for (int i = 0; i < segment.Numero(); i++) {
        const TItemXML& item = segment[i];
        const double lat = ParseReal(item["lat"]), lon = ParseReal(item["lon"]);
        // Tests the texts rather than the numbers, so a point on the equator or the zero meridian
        // is kept while one that lacks a coordinate is skipped.
        if (item.Nombre != "trkpt" || !*item["lat"] || !*item["lon"]) continue;
        TPuntVol point;
        // A point out of range, or one that can't be converted, is dropped without giving up the
        // rest of the route.
        if (std::abs(lat) > 90 || std::abs(lon) > 180 || !ImportPosition(shift, lon, lat, point.Coord))
            continue;
        point.SetAltura(float(ParseReal(item["ele"])));
        point.Temps = ParseIsoTime(DString(item["time"]));
        route.push_back(std::move(point));
    }
}

void ReadSummary(const TItemXML& item, FlightSummary& flight) {
    flight.site = item["place"], flight.pilot = item["pilot"], flight.url = item["url"];
    flight.distance = ParseReal(item["real_dist"]), flight.contest_distance = ParseReal(item["opt_dist"]);
    flight.duration = ParseReal(item["duration"]);
    Lee_Temps_GPX(item["starttime"], flight.take_off);
    // The item carries none of these figures, so values from before are cleared.
    flight.counter = flight.altitude_to_end = flight.altitude_range = flight.total_climb =
        flight.gain_over_start = 0;
    flight.highest_altitude = flight.lowest_altitude = 0;
    flight.highest_climb_rate = flight.highest_sink_rate = 0;
}

}  // namespace

// ---- The binary list

void TCabeceraVol::Guardar_Datos(TFicheroZKV& file) const {
    const auto write = [&](const auto& value) { file << value; };
    VisitBasics(*this, write);
    VisitFigures(*this, write);
    TPuntoUTM place;
    // The take-off point comes last, as a UTM record; Leer_Datos expects it right after the
    // figures.
    take_off_point.A_UTM(place);
    place.Graba(file);
}

bool TCabeceraVol::Leer_Datos(TFicheroZKV& file, int version) {
    constexpr int kUtmRecord = 22;  // bytes
    // Everything is read into a copy, so a list that is cut short or makes no sense leaves this
    // flight unchanged.
    FlightSummary read = *this;
    bool whole = true;
    // After the first value that doesn't fit, the && skips the remaining reads.
    const auto take = [&](auto& value) { whole = whole && ReadWhole(file, value); };
    VisitBasics(read, take);
    if (version >= kVersionWithFigures) {
        VisitFigures(read, take);
        // The UTM record is read in one go, so its room in the file is checked beforehand.
        if (!whole || file.PosActual64() + kUtmRecord > file.FileSize64()) return false;
        TPuntoUTM place;
        place.Lee(file);
        read.take_off_point = place;
        // Older lists hold kilometres: 12.5 becomes 12500.
        if (version < kVersionInMetres) read.straight_distance *= 1000, read.distance *= 1000;
    }
    // The last condition keeps data_position + data_size, the end of the flight's data, within an
    // int; written as a subtraction, it can't overflow itself.
    if (!whole || read.data_position < 0 || read.data_size < 0 ||
        read.data_size > INT_MAX - read.data_position)
        return false;
    // Only the summary part is replaced; the other members of the flight, such as its route, stay.
    static_cast<FlightSummary&>(*this) = read;
    return true;
}

void TLibro_de_Vuelos::Pon_Inicio_Track(TFicheroZKV& out, int id) {
    out.PonTokenBin(kFlightMarker.data(), std::ssize(kFlightMarker));
    out << id;
    out.PonTokenBin(kLineEnd.data(), std::ssize(kLineEnd));
}

bool TLibro_de_Vuelos::Lee_Inicio_Track(TFicheroZKV& in, int, DString& error) {
    // Only the marker is compared, not the id that Pon_Inicio_Track writes after it.
    if (DString line; in.get_linea_CR(line) && line.View().starts_with(kFlightMarker)) return true;
    error = "Error 4 in FlightBook";
    return false;
}

bool TLibro_de_Vuelos::Verifica_Consistencia(DString& error) {
    if (true_tracks) return true;
    for (const TCabeceraVol& flight : flights) {
        // If the position can't be reached, go to the end of the file: nothing can be read there,
        // so the check below fails instead of testing whatever lies at the old position.
        if (!file.Posicionate(flight.data_position)) file.Posicionate64(file.FileSize64());
        if (!Lee_Inicio_Track(file, flight.id, error)) return false;
    }
    return true;
}

void TLibro_de_Vuelos::Guarda_Pos_Tabla(int position) {
    if (file.Posicionate(kListPositionAt)) file << position;
}

void TLibro_de_Vuelos::Guarda_Lista() {
    const int position = Get_Posicion_Lista();
    if (database || !file.Posicionate(position)) return;
    file << flights.Numero() << TCabeceraVol::kListVersion;
    for (const TCabeceraVol& flight : flights) flight.Guardar_Datos(file);
    // The header is pointed at the list only after the list has been written.
    Guarda_Pos_Tabla(position);
}

void TLibro_de_Vuelos::Modificacion_Tamanyo_Vuelo(int index, int size) {
    // With flights at 100 and 150 and the list at 400, growing the first from 50 to 70 moves bytes
    // 150 to 399 up by 20, and the second flight then starts at 170. This relies on the flights
    // being in the order of their data. The list is not moved, and growth writes over its start,
    // so it has to be saved again afterwards.
    const int growth = size - flights[index].data_size;
    if (database || growth == 0 || size < 0) return;
    if (flights.Existe(index + 1)) {
        const int start = flights[index + 1].data_position, end = Get_Posicion_Lista();
        if (end < start || end > file.FileSize()) return;
        // The old and new places overlap, so all later data is held in memory before any of it is
        // written.
        std::vector<char> later(size_t(end - start));
        if (!file.LeeBytesPos(start, later.data(), end - start) || !file.Posicionate(start + growth) ||
            !file.PonTokenBin(later.data(), end - start))
            return;
    }
    // Sizes and positions change only once the bytes have moved; each failure above returns with
    // them untouched.
    flights[index].data_size = size;
    for (int i = index + 1; i < flights.Numero(); i++) flights[i].data_position += growth;
}

// ---- The route as IGC

void TCabeceraVol::Genera_IGC_Reducido(DString& text, int) {
    RecordText records;
    for (TPuntVolZ& point : route) IgcPointWriter(nombre, {}, point.Temps).Guarda_IGC(records, point);
    text = ToText(records.View());
}

void TCabeceraVol::Lee_IGC_Reducido(const DString& text) {
    IgcPointReader reader;
    // B records give a time of day without a date, so the day has to come from the take-off.
    reader.SetDay(take_off.Es_Valido() ? StartOfDay(take_off.Anyo, take_off.Mes, take_off.Dia) : 0);
    route.clear();
    contest_distance = 0;
    const TPalabrasStr lines(text, "\r\n");
    for (int i = 0; i < lines.Numero; i++) {
        TPuntVolZ point;
        if (*lines[i] != 'B' || !reader.Lee_de_IGC(lines[i], point, {})) continue;
        // The distance is rebuilt as the sum of the legs: 3000 and 4000 give 7000. A negative
        // result counts as 0. This must come before push_back, while back() is still the previous
        // point.
        if (!route.empty()) contest_distance += std::max(Distancia(route.back().Coord, point.Coord), 0.0);
        route.push_back(std::move(point));
    }
}

// ---- GPX

void TCabeceraVol::Guarda_GPX(TItemXML& trk) const {
    constexpr int kDegreeDecimals = 6;
    trk.AddStr("name", "tracksevertrack");
    trk.AddStr("desc", description);
    TItemXML& segment = *trk.NewItem("trkseg");
    const ExportedPositions positions;
    for (const TPuntVolZ& point : route) {
        double lon, lat;
        // Points without an exportable position are left out of the file.
        if (!positions.Get(point.Coord, lon, lat)) continue;
        TItemXML& item = *segment.NewItem("trkpt");
        item.AddStr("lat", Decimal(lat, kDegreeDecimals), true);
        item.AddStr("lon", Decimal(lon, kDegreeDecimals), true);
        if (IsAltitude(point.Altura())) item.AddStr("ele", Decimal(point.Altura(), 1));
        item.AddStr("time", Set_Temps_GPX(TTemps(point.Temps)));
    }
    // GPX has no place for these values, so they get an item of their own. ReadSummary looks them
    // up by the same names, so both must change together.
    TItemXML& summary = *trk.NewItem("varnologbook");
    summary.AddStr("place", site, true);
    summary.AddStr("real_dist", Decimal(distance, 1), true);
    summary.AddStr("opt_dist", Decimal(contest_distance, 1), true);
    summary.AddStr("pilot", pilot, true);
    summary.AddStr("url", url);
    summary.AddStr("starttime", Set_Temps_GPX(take_off));
    summary.AddStr("duration", Decimal(duration, 1));
}

bool TCabeceraVol::Lee_GPX(const TItemXML& trk, DString&) {
    route.clear();
    for (int i = 0; i < trk.Numero(); i++) {
        const TItemXML& item = trk[i];
        if (item.Nombre == "desc") description = item.Value;
        // Points are appended, so a track of several segments becomes one continuous route.
        if (item.Nombre == "trkseg") ReadRoute(item, route);
        if (item.Nombre == "varnologbook") ReadSummary(item, *this);
    }
    return true;
}

bool TLibro_de_Vuelos::Lee_Libro_GPX(const TStringNomFitx& name, DString& error) {
    TItemXML gpx("gpx");
    if (!TGestorXML().Lee(name, gpx, error)) return false;
    // "%s is no..."
    if (gpx.Nombre != "gpx") return error.Dsprintf(PtrIdiomaDef->Vuelos[21801], name.c_str()), false;
    for (int i = 0; i < gpx.Numero(); i++) {
        // Tracks without any content are passed over. The rest join the flights already in the
        // book, which is not emptied first.
        if (gpx[i].Nombre != "trk" || !gpx[i].Numero()) continue;
        auto flight = std::make_unique<TCabeceraVol>(this);
        flight->Lee_GPX(gpx[i], error);
        flight->id = Busca_ID_Libre();
        flight->data_position = Get_Posicion_Lista();
        // The list takes over the flight. It is added before the next one asks for a free id.
        flights.Anyade(flight.release());
    }
    return true;
}

bool TLibro_de_Vuelos::Guarda_Libro_GPX(const TStringNomFitx& name, DString& error) const {
    TItemXML gpx("gpx");
    Anyade_Items_GPX_Varno(gpx);
    for (const TCabeceraVol& flight : flights) flight.Guarda_GPX(*gpx.NewItem("trk"));
    return TGestorXML().Guarda(name, gpx, error);
}
