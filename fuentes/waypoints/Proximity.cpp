// Which waypoints of a file set off an alarm, and other questions of distance.
#include <numbers>

#include "elements/fields/Fields.h"
#include "formats/gpx/KeptGpx.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr double kPi = std::numbers::pi;
// Angles to either side, in radians: 30 degrees ahead, 90 once warned, and 45 around a waypoint's
// own heading.
constexpr double kConeAhead = kPi / 6, kConeWhileWarned = kPi / 2, kConeOfDirection = kPi / 4;
constexpr double kBehindMetres = 50;
constexpr double kRadiiWhileWarned = 1.2;  // where one stands at the border, the receiver comes and goes
constexpr float kLeastHeading = -0.5f;     // below: unknown

// The rules of one search.
struct Alarm {
    const TPuntoCoord& position;
    float heading;
    bool cameras;
    std::vector<const TBaliza*> warned;  // so far
    // negative: for all
    float cameraRadius = cameras ? Config->TiempoReal.DefaultRADAR_radius.GetValor() : 0;
    bool plainOnesToo = Config->TiempoReal.SaveNearWaypoints || Config->TiempoReal.Waypoint_Alarm;
    // Built from cameraRadius, which must stay declared above it, since members are initialised in
    // that order.
    float defaultRadius =
        cameraRadius >= 1 ? cameraRadius : Config->Rutas.Radio_Default_Balizas_Ruta.GetValor();

    double Reach() const { return kRadiiWhileWarned * std::max(defaultRadius, -cameraRadius); }

    // A negative camera radius overrules all others: -500 gives 500 metres to every waypoint.
    // Otherwise its own radius counts, and the default where it has none.
    int RadiusOf(const TBaliza& waypoint) const {
        const int radius = cameraRadius < 0 ? int(-cameraRadius) : waypoint.Radio.AsInt();
        return radius > 0 ? radius : int(defaultRadius);
    }

    // Its distance, negative just behind.
    std::optional<double> SetOffBy(const TBaliza& waypoint) const {
        if (!plainOnesToo && HasOnlyKeptTexts(waypoint)) return {};
        const double distance = Distancia(waypoint.Coord, position);
        // With a radius of 100 metres the alarm starts below 100 and lasts until 120.
        const bool isWarned = std::ranges::count(warned, &waypoint) > 0;
        if (distance < 0 || distance >= RadiusOf(waypoint) * (isWarned ? kRadiiWhileWarned : 1)) return {};
        // Without a heading, distance alone decides.
        if (heading < kLeastHeading) return distance;
        // A waypoint with a heading of its own counts only for those who travel roughly that way.
        if (waypoint.GetRumbo() >= 0 &&
            std::abs(Diferencia_Rumbos(waypoint.GetRumbo(), heading)) >= kConeOfDirection)
            return {};
        // The angle between the heading and the bearing to the waypoint. Outside camera lists it
        // is 0, which passes either cone.
        const double aside =
            cameras ? Diferencia_Rumbos(Demora_Coords(position, waypoint.Coord, false), double(heading)) : 0;
        const double cone = isWarned ? kConeWhileWarned : kConeAhead;
        if (std::abs(aside) < cone) return distance;
        return distance < kBehindMetres ? std::optional(-distance) : std::nullopt;
    }
};

}  // namespace

bool TBalizas::Busca_Proximidad(const TPuntoCoord& position, float heading, float, float& distance,
                                VectorS<TBaliza*>& found) {
    // Hands over the waypoints of the last search and empties lastNear, even if the alarms turn
    // out to be off.
    const Alarm alarm{position, heading, IsRadar(), std::exchange(lastNear, {})};
    distance = -1;
    if (!AlarmsAreOn()) return false;
    const int first = found.Numero();
    int nearest = -1;
    for (TBaliza* waypoint : WaypointsNear(position, alarm.Reach())) {
        const std::optional<double> away = alarm.SetOffBy(*waypoint);
        if (!away) continue;
        const int place = found.Anyade(waypoint);
        lastNear.push_back(waypoint);
        // By size, since those just behind are negative; on a tie the earlier one stays.
        if (nearest >= 0 && std::abs(float(*away)) >= std::abs(distance)) continue;
        nearest = place;
        distance = float(*away);
    }
    if (nearest < 0) return false;
    // `found` may already hold others, so the nearest goes to the first place filled here.
    found.Swap(first, nearest);
    return true;
}

void TBalizas::Ordena_Proximidad(const TPuntoCoord& position) {
    SortBy(CAMPO_WaypointDistance, 1, &position);
}

// Without any coordinates to average, the centre is left untouched.
void TBalizas::Calcula_Centro(TPuntoCoord& centre) const {
    double lon = 0, lat = 0;
    int count = 0;
    for (const TBaliza& waypoint : *this)
        if (waypoint.Coord.Rellenado()) lon += waypoint.Coord.Lon(), lat += waypoint.Coord.Lat(), count++;
    if (count) centre.SetDegrees(lon / count, lat / count);
}

// Gives -1 when no other waypoint is found.
double TBalizas::Distancia_a_la_mas_Cercana(int i) const {
    const TBaliza& waypoint = (*this)[i];
    const int nearest = Localiza_Proxima_Baliza(waypoint.Coord, &waypoint);
    return nearest < 0 ? -1 : Distancia(waypoint.Coord, (*this)[nearest].Coord);
}
