// Figures of a whole track or a stretch of it, and its summaries as text.
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TProyeccion.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr double kKmhPerMs = 3.6;

// A stored value counts only from 1 up to below 10000 in size: -3.2 is taken as it is, while 0,
// 0.5 or 10000 give way to the computed one.
float StoredOrComputedVario(float stored, float computed) {
    return std::abs(stored) >= 1 && std::abs(stored) < 10000 ? stored : computed;
}

double StraightDistance(const PointBlock& points) {
    if (!points.Numero()) return 0;
    return std::max(Distancia(points[points.LastFix()].Coord, points[points.FirstFix()].Coord), 0.0);
}

}  // namespace

// Climb or descent between two points. A stretch is counted afresh, but for the whole track a
// counter is kept in the cache, one for each direction, so that a growing track needn't be counted
// from its start again.
float TVolGPS::Calcula_Ascension_Acumulada(int first, int last, bool ascent) const {
    const int end = puntos.Numero() - 1;
    first = std::max(first, 0);
    // A last that doesn't exist, such as -1, means up to the end.
    if (!puntos.Existe(last)) last = end;
    if (first >= last) return 0;
    const ClimbCounter fresh(first, ascent);
    if (first > 0 || last < end || !CurrentSums(*this)) return fresh.Total(puntos, last);

    // The method is const but changes the shared counter, so the lock is held until the total has
    // been read.
    std::lock_guard guard(cache_->lock);
    std::optional<ClimbCounter>& settled = ascent ? cache_->ascent : cache_->descent;
    // A counter made with other settings can't be continued and starts over.
    if (!settled || !settled->SameSettings(fresh)) settled = fresh;
    settled->Run(puntos, last);
    return settled->Total(puntos, last);
}

float TVolGPS::Velocidad_Media(bool with_stops) {
    // Comes before the lines that read timeless_way and tiempo_parado, which are taken off only
    // for the mean without stops.
    if (!with_stops) UpdateEnergy();
    const double metres = distancia - (with_stops ? 0 : cache_->timeless_way);
    const double seconds = Duracion() - (with_stops ? 0 : tiempo_parado.segs);
    // A second or less gives 0 instead of a wild quotient. For 10000 m in 3600 s, 600 of them at
    // rest and no timeless way, the mean without stops is 10000 / 3000 = 3.33 m/s.
    return seconds > 1 ? float(std::max(metres, 0.0) / seconds) : 0;
}

float TVolGPS::Velocidad_Media(const TTempsUTC* t, float window) {
    // A negative window asks for the mean of the whole track without stops, 0 for the speed at one
    // point. An answer of -1 means that there are no points.
    if (window < 0) return Velocidad_Media(false);
    if (!puntos.Numero()) return -1;
    const TTempsUTC end = t ? *t : Hora__Llegada();
    if (window == 0) return Velocidad_Punto(std::min(Posicion_TiempoI(end, true), puntos.Numero() - 1));
    TTempsUTC start = end - TDifTemps(window);
    return float(
        (Distancia_Total_Hasta(puntos.Numero() - 1) - std::max(Posicion_Metros_Tiempo(start, true), 0.0)) /
        window);
}

float TVolGPS::Velocidad_Maxima() {
    UpdateEnergy();
    return velocidad_max;
}

// Sums the changes of direction and counts quarter turns, carrying the rest over. Because the rest
// stays, a slight swing back after a counted quarter isn't at once a quarter to the other side.
// Four turns of 100 degrees to the left leave 10, 20, 30 and 40 degrees over and count four
// quarters, which make one full turn.
void TVolGPS::Calcula_Vueltas(int first, int last, int& left, int& right, bool& complete) const {
    constexpr double kLongestStep = 6, kQuarter = M_PI / 2;
    complete = true;
    left = right = 0;
    double angle = 0;
    for (int i = std::max(first, 0) + 1; i <= last && puntos.Existe(i); i++) {
        angle += Calcula_Angulo_Giro(i);
        if (angle > kQuarter) left++, angle -= kQuarter;
        if (angle < -kQuarter) right++, angle += kQuarter;
        // Turns may go unseen within a joined step of more than 6 seconds, so the counts are then
        // marked as incomplete.
        if (puntos[i].Estado.joined && puntos.TimeAt(i) - puntos.TimeAt(i - 1) > kLongestStep)
            complete = false;
    }
    // Rounds quarters to whole turns: 1 gives 0, 2 to 5 give 1, and 6 gives 2.
    left = (left + 2) / 4, right = (right + 2) / 4;
}

// Mean power of the climb from the altitudes at both ends, after moving the ends inwards to points
// whose altitude counts. With a peso of 80, 100 m in 600 s give 80 * 100 * 9.81 / 600 = 130.8; a
// descent gives a negative figure.
float TVolGPS::Calcula_Potencia_Tramo(int first, int last) const {
    if (!puntos.Existe(first) || !puntos.Existe(last)) return 0;
    const AltitudeSource source = ChosenAltitudeSource();
    while (first < last && !puntos.AltitudeCounts(puntos[first], source)) first++;
    while (first < last && !puntos.AltitudeCounts(puntos[last], source)) last--;
    const double seconds = puntos[last].Temps - puntos[first].Temps;
    const float low = puntos.AltitudeOf(puntos[first]), high = puntos.AltitudeOf(puntos[last]);
    // If no altitude counted, both ends have met at one point, the time is 0 and so is the answer.
    if (seconds < 0.5 || low < -1000 || high < -1000) return 0;
    return float(peso * (high - low) * 9.81 / seconds);
}

// Adds up the triangles between the start and each pair of successive places on a plane centred on
// the start's longitude. The sign tells the sense of rotation. The way back to the start needs no
// term, since a triangle with two corners at the origin has no area. A square with sides of 100 m
// gives two triangles of 5000.
double TVolGPS::Area_Track() const {
    const auto placed = [this](const TPuntVol& p) {
        return puntos.IsFix(p) && p.Coord.Verifica_NoAberrante();
    };
    const TPuntVol* start = std::find_if(puntos.begin(), puntos.end(), placed);
    if (puntos.Numero() < 3 || start == puntos.end()) return 0;
    TProyeccion plane;
    plane.Set_Proyeccion_TM_en(start->Coord.Lon());
    vector2D origin, previous(0, 0), place;
    if (!plane.Coords_a_Proyeccion(start->Coord, origin, -1)) return 0;
    double area = 0;
    for (const TPuntVol& point : puntos) {
        // A skipped point leaves previous as it was, so the outline runs straight on to the next
        // usable place.
        if (!placed(point) || !plane.Coords_a_Proyeccion(point.Coord, place, -1)) continue;
        place = place - origin;
        area += Producto_Vectorial(place, previous) / 2;
        previous = place;
    }
    return std::isfinite(area) ? area : 0;
}

void TVolGPS::Calcula_Alturas_Max_Min(float& max, float& min) const {
    // A fixed altitude above 0 takes precedence over the computed one; 0 or less means that none
    // was set.
    max = altura_max_fija > 0 ? float(altura_max_fija) : altura_max;
    min = altura_min_fija > 0 ? float(altura_min_fija) : altura_min;
}

float TVolGPS::Max_Vario() const { return StoredOrComputedVario(vario_max_fijo, vario_max); }
float TVolGPS::Min_Vario() const { return StoredOrComputedVario(vario_min_fijo, vario_min); }

bool TVolGPS::Vuelo_con_Alturas() {
    // Looks at the last point only while neither kind of altitude is known. Once found, the flags
    // stay set.
    if (!con_altura_gps && !con_altura_baro && puntos.Numero()) {
        con_altura_gps = IsMeasuredAltitude(puntos.Last().AlturaGPS);
        con_altura_baro = IsMeasuredAltitude(puntos.Last().AlturaBaro);
    }
    return con_altura_gps || con_altura_baro;
}

void TVolGPS::Obten_Str_Datos(DString& text) {
    const TIdiomaSeccion words = PtrIdiomaDef->Vuelos;
    text = puntos.Numero() ? "" : words[20];  // "Too few points"
    if (!puntos.Numero()) return;
    const auto line = [&](const char* label, const char* gap, const auto& value, const char* unit = "") {
        text << label << gap << value << unit << "\r\n";
    };
    const TTempsLocal start = Hora__Salida_Local(), end = Hora__Llegada_Local();
    const bool one_day = Mismo_Dia(start, end);
    const double seconds = Duracion();

    line(words[40], " ", modelo_gps);  // "GPS model"
    line("SN", ": ", serie_gps);
    if (one_day) line(PtrIdiomaDef->DudazUZI[11], " ", DateText(start));                // "Date"
    line(words[12], ": ", MomentText(start, one_day));                                  // "Start"
    line(words[13], ": ", MomentText(end, one_day));                                    // "End"
    line(words[14], ": ", DurationText(seconds));                                       // "Duration"
    line(words[15], ": ", StraightDistance(puntos) / 1000, "Km");                       // "Straight distance"
    line(words[16], ": ", Velocidad_Maxima() * kKmhPerMs, "Km/h");                      // "Highest speed"
    line(words[17], ": ", distancia / 1000, "Km");                                      // "Distance"
    // Left out for a second or less, for which Velocidad_Media would only answer 0.
    if (seconds > 1) line(words[18], ": ", Velocidad_Media(true) * kKmhPerMs, "Km/h");  // "Average speed"
    line(words[46], " ", YesNoText(Vuelo_3D()));                                        // "With altitudes"
    if (Vuelo_3D()) {
        float highest, lowest;
        Calcula_Alturas_Max_Min(highest, lowest);
        line(words[37], " ", highest, "m");  // "Highest altitude"
        line(words[38], " ", lowest, "m");   // "Lowest altitude"
    }
    line(words[19], ": ", int(intervalo_medio), "s");  // "Recording interval"
    line(words[39], " ", puntos.Numero());             // "Number of points"
    text << WithoutMenuKey(PtrIdiomaDef->Opciones[27]) << ": " << TimeZoneText(*this);  // "Time zone"
}

void TVolGPS::Obten_String_Datos_Diario(DString& text) const {
    const int first = puntos.Numero() ? TruncInt(puntos[puntos.FirstFix()].Altura()) : 0;
    const int last = puntos.Numero() ? TruncInt(puntos[puntos.LastFix()].Altura()) : 0;
    float highest, lowest;
    Calcula_Alturas_Max_Min(highest, lowest);
    DString start, diary;
    Hora__Salida_Local().A_str_Hora(start, true, true, false, false);
    tiempo_diario.A_str_Hora(diary, true, true, false, false);
    const double seconds = Duracion();
    // 5430 seconds give 1 hour and 30 minutes.
    const int hours = TruncInt(seconds / 3600), minutes = TruncInt(seconds / 60) % 60;

    text = "";
    // With a second crew member his own number and name come first, and the number of the flight
    // follows in brackets.
    if (con_segundo) text << "n" << num_segundo << " \"" << segundo_tripulante << " \" (";
    text << "n" << num_vuelo << (con_segundo ? ")" : "") << " " << despegue << " ";
    text << "(" << first - last << "m) " << TruncInt(highest - lowest) << "m (";
    if (hours > 0) text << hours << ":";
    text << minutes << (hours == 0 && seconds >= 0 ? "min" : "") << ") ";
    text << "(" << start << ") (" << diary << ") +" << TruncInt(highest - first) << "m ";
    text << "+" << Max_Vario() << "m/s -" << std::abs(Min_Vario()) << "m/s ";
    // Cut to whole metres before the division, so 12345.6 m appear as 12.345 Km.
    text << std::trunc(StraightDistance(puntos)) / 1000 << "Km";
}

TVolGPSresum& TVolGPSresum::operator=(const TVolGPS& track) {
    // A track with points and no arrival in its summary tells its times from the points; otherwise
    // the summary's own times are copied.
    const bool loaded = track.NumeroPuntos() > 0 && !track.llegada_resumen.Es_Valido();  // not only a header
    salida = loaded ? track.Hora__Salida() : track.salida_resumen;
    llegada = loaded ? track.Hora__Llegada() : track.llegada_resumen;
    distancia = float(track.distancia), distancia_3d = float(track.distancia_3d);
    velocidad_max = track.velocidad_max;
    ascenso = track.ascenso_resumen, ascenso2 = track.ascenso_resumen2;
    vel_media = track.vel_media_resumen, vel_media2 = track.vel_media_resumen2;
    tiempo_parado = track.tiempo_parado;
    ancho_resumen = track.ancho_resumen;
    return *this;
}
