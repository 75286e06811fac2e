// The figures of a thermal.
#include "tracks/flight/TTermica.h"

#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr double kFullCircle = 2 * M_PI;
constexpr int kIconThermal = 18;

// Of the fixes, at their mean altitude.
TPuntoCoord MeanPosition(const PointBlock& points, int first, int end) {
    const AltitudeSource source = ChosenAltitudeSource();
    TPuntoCoord mean;
    double east = 0, north = 0, altitude = 0, count = 0;
    for (const TPuntVol& point : points.Block().subspan(first, end - first)) {
        if (!points.IsFix(point)) continue;
        if (count++ == 0) mean = point.Coord;
        // Differences are taken from the first fix, so `mean` must not move within the loop.
        // Across the date line the remainder takes the short way: from 179.9° to -179.9° it is
        // 0.2°, not -359.8°.
        const double difference = double(point.Coord.lon) - mean.lon;
        east += std::abs(difference) > TPuntoCoord::Limit
                    ? std::remainder(difference, 2.0 * TPuntoCoord::Limit)
                    : difference;
        north += double(point.Coord.lat) - mean.lat;
        altitude += point.Altura(source);
    }
    // Without a single fix the position stays as it was constructed.
    if (count == 0) return mean;
    mean.lon += RoundIntI(east / count), mean.lat += RoundIntI(north / count);
    mean.alt = float(altitude / count);
    return mean;
}

double LongestStep(const PointBlock& points, int first, int end) {
    double longest = 0;
    // DistAcum grows along the track, so differences of neighbours are the steps. The step that
    // arrives at `end` isn't among them.
    for (int i = first + 1; i < end; i++)
        longest = std::max(longest, points[i].DistAcum - points[i - 1].DistAcum);
    return longest;
}

double MeanRadius(const std::vector<TPuntTermica>& axis) {
    double sum = 0;
    for (const TPuntTermica& circle : axis) sum += circle.radius;
    return axis.empty() ? 0 : sum / double(axis.size());
}

}  // namespace

TTermica& TTermica::operator=(const TTermica& other) {
    axis = other.axis;
    // Marks the walls as due, since those made before belong to the former axis.
    walls_projection_ = 0;
    return *this;
}

void TTermica::Calculate(int from, int to) {
    SetRange(from, to);
    axis.clear();
    walls_projection_ = left_circles = right_circles = 0;
    // Fills the axis from the range set above. The radii can only be evened out when all circles
    // are there, and the mean radius is to include that correction.
    CountCircles();
    EvenOutRadii();
    mean_radius = MeanRadius(axis);
}

// Who changes to the other way begins a new circle. The one that he leaves counts if hardly any of it is
// missing.
void TTermica::CountCircles() {
    constexpr double kOtherWay = kFullCircle / 2;  // turned back; less is a correction
    constexpr double kHardlyMissing = kFullCircle * 3 / 4;
    double turned = 0, furthest = 0, left_time = 0, right_time = 0;
    int start = first, furthest_point = first;
    // Anyade_Punto_Eje also moves `start` on to `end`, so the next circle begins where this one
    // stops.
    const auto count = [&](bool to_left, int end) {
        (to_left ? left_circles : right_circles)++;
        Anyade_Punto_Eje(start, end);
    };
    for (int i = first + 1; i <= last; i++) {
        // Positive angles turn left. A straight step, with angle 0, adds to the time on the left.
        const double angle = track->Calcula_Angulo_Giro(i);
        (angle < 0 ? right_time : left_time) += track->puntos[i].Temps - track->puntos[i - 1].Temps;
        turned += angle;
        // The turning has changed its sign or gone back by more than half a circle from its
        // furthest point. After 300° to the left, a return to 110° is 190° back: the left circle
        // counts, as 300° is more than 270°, and -190° is what the new one has already turned.
        if (turned * furthest < 0 || std::abs(furthest) - std::abs(turned) > kOtherWay) {
            if (std::abs(furthest) > kHardlyMissing) count(furthest > 0, furthest_point);
            // Also moves `start` when the circle didn't count, so that its points don't enter the
            // next one.
            turned -= std::exchange(furthest, 0), start = furthest_point;
        }
        if (std::abs(turned) > std::abs(furthest)) furthest = turned, furthest_point = i;
        if (std::abs(turned) <= kFullCircle) continue;

        const bool to_left = turned > 0;
        // What exceeds the full circle is kept for the next: 350° and a step of 20° leave 10°.
        // Whatever is still open after the last point counts as no circle.
        turned -= std::copysign(kFullCircle, turned);
        furthest = turned, furthest_point = i;
        count(to_left, i);
    }
    const double duration = left_time + right_time;
    // The shares add up to 1, or are both 0 for a second or less.
    left_share = duration > 1 ? left_time / duration : 0;
    right_share = duration > 1 ? right_time / duration : 0;
}

// The first one may begin with the straight way in, which is no part of its round; it takes the climb of the
// second.
void TTermica::Anyade_Punto_Eje(int& from, int to) {
    constexpr double kLeastRadiusInSteps = 0.7, kLeastClimb = 0.01, kLeastTime = 0.1;
    const PointBlock& points = track->puntos;
    const int start = std::exchange(from, to);
    axis.push_back({MeanPosition(points, start, to), TTemps(points[to].Temps)});
    TPuntTermica& circle = axis.back();
    const TPuntVol &a = points[start], &b = points[points.FixBefore(to)], &end = points[to];
    // A closed circle ends where it began, so the distance between the ends of the first one is
    // taken as its straight way in. A path of 900 m with ends 270 m apart leaves 630 m, a radius
    // of about 100 m.
    const double way_in = axis.size() == 1 ? std::max(Distancia(a.Coord, end.Coord), 0.0) : 0;
    const double length = end.DistAcum - a.DistAcum - way_in;
    const double seconds = b.Temps - a.Temps;
    // Begins one point earlier, so that the step into the circle counts as well; at the start of
    // the track there is none.
    const double longest_step = LongestStep(points, std::max(start - 1, 0), to);
    // With few fixes the path cuts across the circle and comes out too short. A step that spans a
    // quarter of a circle is about 1.4 radii long, so a step of 100 m asks for at least 70 m.
    circle.radius = std::max(kLeastRadiusInSteps * longest_step, length / kFullCircle);
    // Circles that sink or last too short a time to divide by get the least climb, so the value is
    // always positive.
    circle.climb = std::max(seconds > kLeastTime ? (b.Altura() - a.Altura()) / seconds : 0, kLeastClimb);
    // When there is only one circle, it keeps its own climb.
    if (axis.size() == 2) axis[0].climb = circle.climb;
}

// Those that stray further than the standard deviation become the mean of the others.
void TTermica::EvenOutRadii() {
    // Two radii both stray by exactly the standard deviation, so neither could correct the other.
    if (axis.size() <= 2) return;
    const double mean = MeanRadius(axis);
    const auto deviation = [&](const TPuntTermica& circle) { return std::pow(circle.radius - mean, 2); };
    double variance = 0, sum = 0, usual = 0;
    for (const TPuntTermica& circle : axis) variance += deviation(circle) / double(axis.size());
    // Radii of 100, 100 and 160 m have a mean of 120 and a variance of 800. The squares of their
    // deviations are 400, 400 and 1600, so the third becomes 100.
    for (const TPuntTermica& circle : axis)
        if (deviation(circle) < variance) sum += circle.radius, usual++;
    // `mean` and `variance` stay those of the radii before the change, so the order of the circles
    // doesn't matter. Equal radii have no variance and none counts as usual; they stay as they
    // are.
    for (TPuntTermica& circle : axis)
        if (usual > 0 && deviation(circle) >= variance) circle.radius = sum / usual;
}

TDifTemps TTermica::TiempoTotal() const {
    // Each time is that of a circle's end, so the first circle's own duration isn't included.
    return axis.size() < 2 ? TDifTemps() : axis.back().time - axis[0].time;
}

// ---- As an element

void TTermica::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Vuelos[185]; }  // "Thermal"

TDibIG* TTermica::GetIcon(int& index, TStringNomFitx& file) {
    index = kIconThermal, file = "";
    return nullptr;
}

int TTermica::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_Properties);
    return true;
}

bool TTermica::Retorna_Descripcion_Listas(DString& text) {
    const auto shown = [&](TEnumCampo field) {
        TValCampo value;
        Retorna_Val_Campo_Global1(field, value, false, true);
        return value.texto;
    };
    const DString climb = shown(CAMPO_TrackVerticalSpeed), radius = shown(CAMPO_TrackRadiusOfThermal);
    const int turns = left_circles + right_circles;
    // Without circles there is no radius to show, so the climb stands alone.
    if (turns == 0) return text = climb, true;
    // "%s, r %s, 1 turn", "%s, r %s, %d turns"
    const char* const form = turns == 1 ? PtrIdiomaDef->Vuelos[21805] : PtrIdiomaDef->Vuelos[21804];
    text.Dsprintf(form, climb.c_str(), radius.c_str(), turns);
    return true;
}

void TTermica::Obten_Campos_Props(TCampos& fields) {
    AddFields(fields, {CAMPO_SectionKind, CAMPO_TrackVerticalSpeed, CAMPO_TrackTurns, CAMPO_TrackDuration,
                       CAMPO_TrackDistance, CAMPO_TrackAverageSpeed, CAMPO_TrackAltitudeFromStartToEnd,
                       CAMPO_TrackHeading, CAMPO_TrackRadiusOfThermal, CAMPO_TrackDriftDirection,
                       CAMPO_TrackDriftSpeed, CAMPO_TrackInclination, CAMPO_SectionHighestClimbRate,
                       CAMPO_SectionHighestSinkRate});
}

std::optional<double> TTermica::OwnNumber(TEnumCampo field) const {
    switch (field) {
        case CAMPO_TrackTurns:
            return left_circles + right_circles;
        case CAMPO_TrackTurnsToLeft:
            return left_circles;
        case CAMPO_TrackTurnsToRight:
            return right_circles;
        case CAMPO_TrackRadiusOfThermal:
            return mean_radius;
        case CAMPO_TrackDriftDirection:
            return drift_direction;
        case CAMPO_TrackDriftSpeed:
            return drift_speed;
        case CAMPO_TrackInclination:
            // The lean from the vertical: a drift as fast as the climb gives 45°. With atan2 a
            // vertical speed of zero gives 90° rather than a division by zero.
            return std::atan2(drift_speed, Figures().vertical_speed);
        default:
            return {};
    }
}

bool TTermica::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0, value.texto = "";
    if (field == CAMPO_SectionKind) return Nom__Elemento(value.texto), true;
    if (field == CAMPO_SectionIcon)
        return value.dib = CacheBMP->Carga_DIB_symbols_internal("thermal.bmp"), true;
    // Has to come before OwnNumber, which would give the -1 of an unknown drift as a number. A
    // drift of exactly 0 is a valid speed but has no direction.
    if ((drift_speed <= 0 && field == CAMPO_TrackDriftDirection) ||
        (drift_speed < 0 && IsOneOf(field, {CAMPO_TrackDriftSpeed, CAMPO_TrackInclination})))
        return value.valor = -1, value.texto = "-", true;
    const std::optional<double> number = OwnNumber(field);
    // Fields that aren't particular to a thermal are left to the section it derives from.
    if (!number) return TTramoTrack::Retorna_Val_Campo_Global2(field, value, p);
    value.valor = *number;
    value.texto << TruncInt(*number);  // for the counts
    Prepara_String_Campo(field, value, p);
    // A zero goes only when another digit follows, so "007" becomes "7" and "000" keeps its last
    // "0".
    if (field == CAMPO_TrackInclination)  // 51°: with 051° it would look like a course
        while (value.texto.View().size() > 1 && value.texto.View()[0] == '0' &&
               isdigit(value.texto.View()[1]))
            value.texto.Elimina(0);
    return true;
}
