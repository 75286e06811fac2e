/*
 * Converts values between units, and writes and reads them as text, from two tables: one gives a
 * unit its name and factor, the other gives a magnitude its international unit and the units to
 * choose from. Convierte goes through the international unit, with separate rules for temperatures
 * and paces; other methods pick the units for it. The user's choice isn't kept here: ReadChosen is
 * asked for it on each use and SaveChosen is handed a change, both being hooks on the global
 * object Unidades.
 */
#include "base/TUnidades.h"

#include <cmath>
#include <iterator>
#include <numbers>
#include <vector>

#include "base/DecimalMark.h"
#include "base/Pace.h"

namespace {

struct Unit {
    TEnumUnidades unit;
    const char* name;
    double factor;  // of the international unit of its magnitude
};

// Speeds come in and go out with these two; lengths have the true miles.
constexpr double kMilePerHour = 0.4470474663511111;
constexpr double kKnot = 0.5148111111111111;

// Value times factor is the international value: 3 km x 1000 = 3000 m. The temperatures carry 1
// because their zero points differ and no factor alone can convert them; A_Kelvin and FromKelvin
// do that.
constexpr Unit kUnits[] = {
    {UNI_Metre, "m", 1},
    {UNI_Kilometre, "km", 1000},
    {UNI_Mile, "mi", 1609.344},
    {UNI_NauticalMile, "nm", 1852},
    {UNI_Foot, "ft", 0.3048},
    {UNI_MetrePerSecond, "m/s", 1},
    {UNI_KilometrePerHour, "km/h", 1 / 3.6},
    {UNI_MilePerHour, "mph", kMilePerHour},
    {UNI_Knot, "kt", kKnot},
    {UNI_FootPerSecond, "ft/s", 0.3048},
    {UNI_FootPerMinute, "ft/min", 0.3048 / 60},
    {UNI_MetrePerMinute, "m/min", 1.0 / 60},
    {UNI_MinutePerKilometre, "min/km", 1000},  // metres; both are the reciprocal of a speed
    {UNI_MinutePerMile, "min/mi", 1609.344},
    {UNI_Celsius, "°C", 1},
    {UNI_Fahrenheit, "°F", 1},
    {UNI_Kelvin, "K", 1},
    {UNI_Degree, "°", std::numbers::pi / 180},
    {UNI_Radian, "rad", 1},
    {UNI_MetrePerSecond2, "m/s²", 1},
    {UNI_Gravity, "g", 9.80665},
    {UNI_CentimetrePerSecond2, "cm/s²", 0.01},
    {UNI_Watt, "W", 1},
    {UNI_Slope, "m/m", 1},
    {UNI_Percentage, "%", 0.01},
    {UNI_Scale, "m/pix", 1},
    {UNI_MapScale, "", 1e-4},  // 1:10000 is a metre a pixel
    {UNI_Second, "s", 1},
    {UNI_Minute, "min", 60},
    {UNI_Hour, "h", 3600},
    {UNI_SquareMetre, "m²", 1},
    {UNI_Hectare, "ha", 1e4},
    {UNI_SquareKilometre, "km²", 1e6},
    {UNI_Scalar, "", 1},
    {UNI_Scalar2Decimals, "", 1},
    {UNI_Joule, "J", 1},
    {UNI_Kilocalorie, "kcal", 4184},
    {UNI_Kilogram, "kg", 1},
    {UNI_Pascal, "Pa", 1},
    {UNI_Hectopascal, "hPa", 100},
    {UNI_BeatsPerMinute, "bpm", 1},
    {UNI_RevolutionsPerMinute, "rpm", 1},
};

// The first unit of a list is the user's until another is chosen.
struct Magnitude {
    TEnumTipoMagnitudes quantity;
    const char* name;
    TEnumUnidades international = UNI_None;
    std::vector<TEnumUnidades> units = {};
};

// The tables are built at the first call, so they can be used even while other global objects are
// being constructed. The shared lists stand before `kAll`, which copies them.
const std::vector<Magnitude>& Magnitudes() {
    static const std::vector<TEnumUnidades> kDistances{UNI_Kilometre, UNI_Metre, UNI_Mile, UNI_NauticalMile,
                                                       UNI_Foot};
    static const std::vector<TEnumUnidades> kRadii{UNI_Metre, UNI_Kilometre, UNI_Mile, UNI_NauticalMile,
                                                   UNI_Foot};
    static const std::vector<TEnumUnidades> kAltitudes{UNI_Metre, UNI_Foot};
    static const std::vector<TEnumUnidades> kSpeeds{UNI_KilometrePerHour,   UNI_MetrePerSecond,
                                                    UNI_MilePerHour,        UNI_Knot,
                                                    UNI_MinutePerKilometre, UNI_MinutePerMile};
    static const std::vector<Magnitude> kAll{
        {MAG_None, "nula"},
        {MAG_Distance, "Distancia", UNI_Metre, kDistances},
        {MAG_Altitude, "Altitud", UNI_Metre, kAltitudes},
        {MAG_Speed, "Velocidad", UNI_MetrePerSecond, kSpeeds},
        {MAG_VerticalSpeed,
         "Velocidad Vertical",
         UNI_MetrePerSecond,
         {UNI_MetrePerSecond, UNI_MetrePerMinute, UNI_FootPerSecond, UNI_FootPerMinute, UNI_Knot}},
        {MAG_Temperature, "Temperatura", UNI_Kelvin, {UNI_Celsius, UNI_Fahrenheit, UNI_Kelvin}},
        {MAG_Angle, "Angulo", UNI_Radian, {UNI_Degree, UNI_Radian}},
        {MAG_Acceleration,
         "Aceleracion",
         UNI_MetrePerSecond2,
         {UNI_MetrePerSecond2, UNI_Gravity, UNI_CentimetrePerSecond2}},
        {MAG_Radio, "Radio", UNI_Metre, kRadii},
        {MAG_Power, "Potencia", UNI_Watt, {UNI_Watt}},
        {MAG_TimeOfDay, "Tiempo"},
        {MAG_GlideRatio, "Planeo"},
        {MAG_Slope, "Pendiente", UNI_Slope, {UNI_Percentage, UNI_Slope}},
        {MAG_MapScale, "Escala Mapa", UNI_None, {UNI_Scale, UNI_MapScale}},
        {MAG_Color, "Color"},
        {MAG_Duration, "Diferencia de Tiempo", UNI_Second, {UNI_Second, UNI_Minute, UNI_Hour}},
        {MAG_Date, "Fecha"},
        {MAG_Area, "Area", UNI_SquareMetre, {UNI_SquareKilometre, UNI_Hectare, UNI_SquareMetre}},
        {MAG_Coordinate, "Coordenada"},
        {MAG_Icon, "Icono"},
        {MAG_Counter, "Cont????"},
        {MAG_Scalar, "Escalar"},
        {MAG_Boolean, "Booleano"},
        {MAG_Energy, "Energia", UNI_Joule, {UNI_Kilocalorie, UNI_Joule}},
        {MAG_Mass, "Masa", UNI_Kilogram, {UNI_Kilogram}},
        {MAG_Attachments, "Contenedor"},
        {MAG_CommandField, "Campo Comanda"},
        {MAG_GroupField, "Campo Grupo"},
        {MAG_Path, "Path"},
        {MAG_FileName, "Nombre de Fichero"},
        {MAG_Memory, "Memoria"},
        {MAG_Memo, "Memo"},
        {MAG_AngleCoordinate, "Coordenada de Angulo"},
        {MAG_ProjectedCoordinate, "Coordenada de Proyeccion"},
        {MAG_Pressure, "Presion", UNI_Pascal, {UNI_Hectopascal, UNI_Pascal}},
        {MAG_Percentage, "Porcentage"},
        {MAG_Font, "Tipo de Letra"},
        {MAG_FillStyle, "Tipo de Relleno"},
        {MAG_LineStyle, "Tipo de Linea"},
        {MAG_Transparency, "Transparencia"},
        {MAG_Projection, "Tipo de Proyeccion"},
        {MAG_Picture, "Imagen"},
        {MAG_HeartRate, "Pulso", UNI_BeatsPerMinute, {UNI_BeatsPerMinute}},
        {MAG_Cadence, "Cadencia", UNI_RevolutionsPerMinute, {UNI_RevolutionsPerMinute}},
        {MAG_Icon3D, "Icono 3D"},
        {MAG_Depth, "Profundidad", UNI_Metre, kAltitudes},
        {MAG_Address, "Direccion"},
        {MAG_Time, "Hora"},
        {MAG_Text, "Texto"},
        {MAG_Speed2, "Velocidad Media", UNI_MetrePerSecond, kSpeeds},
        {MAG_EncryptedText, "String encript"},
        {MAG_Text2, "String"},
        {MAG_ColourScale, "Hipsometrico"},
        {MAG_Void, "Void"},
    };
    return kAll;
}

const Magnitude& Find(TEnumTipoMagnitudes quantity) {
    // An unknown number gets this entry, so callers need no test: it has an empty name, UNI_None
    // and no units.
    static const Magnitude kNone{MAG_None, ""};
    for (const Magnitude& m : Magnitudes())
        if (m.quantity == quantity) return m;
    return kNone;
}

const Unit* Find(TEnumUnidades unit) {
    for (const Unit& u : kUnits)
        if (u.unit == unit) return &u;
    return nullptr;
}

bool IsTemperature(TEnumUnidades u) { return u == UNI_Celsius || u == UNI_Fahrenheit || u == UNI_Kelvin; }

// 68 °F are (68 - 32) / 1.8 = 20 °C, plus 273.15 makes 293.15 K. Kelvin passes unchanged.
double A_Kelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v + 273.15;
    return u == UNI_Fahrenheit ? (v - 32) / 1.8 + 273.15 : v;
}

double FromKelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v - 273.15;
    return u == UNI_Fahrenheit ? (v - 273.15) * 1.8 + 32 : v;
}

double Factor(TEnumUnidades u) {
    const Unit* unit = Find(u);
    // A unit that isn't in the table, UNI_None included, counts as 1, which leaves the value as it
    // is and keeps Convierte from dividing by 0.
    return unit ? unit->factor : 1;
}

// Minutes a kilometre and metres a second turn into each other by the same rule.
double InversePace(double v, TEnumUnidades pace) { return v < 0.00001 ? 0 : Factor(pace) / 60.0 / v; }

// 2000 m are more than a mile: who thinks in miles reads 1.08 nm.
double LongestInSmallUnit(TEnumUnidades unit) {
    // The limits are in the large unit: 0.4 mi is 2112 ft and 0.11 nm is about 204 m.
    return unit == UNI_NauticalMile ? 0.11 : unit == UNI_Mile ? 0.4 : 2.1;
}

double RoundScale(double v) {
    // Zero, negative and infinite values have no finite logarithm to take a power of ten from, so
    // they go back unchanged. The negated test catches NaN too.
    if (!(v > 0) || !std::isfinite(v)) return v;
    const double powerOfTen = std::pow(10, std::floor(std::log10(v)));
    double best = 1;
    // For 37 the power is 10 and 30 is nearest. The last step, 10, lets 960 go up to 1000. A tie
    // keeps the smaller step, so 40 gives 30.
    for (const double step : {1.5, 2.0, 3.0, 5.0, 7.5, 10.0})
        if (std::abs(v - step * powerOfTen) < std::abs(v - best * powerOfTen)) best = step;
    return best * powerOfTen;
}

}  // namespace

// Priority 200 builds this before the global objects that have no priority, so their constructors
// can already use it or set its hooks.
__attribute__((init_priority(200))) TUnidades Unidades;

double TUnidades::Convierte(double v, m, u from, u to) {
    if (from == to) return v;
    if (IsTemperature(from) && IsTemperature(to)) return FromKelvin(A_Kelvin(v, from), to);
    // 5 min/km are 1000 / 60 / 5 = 3.33 m/s, and 1609.344 / 60 / 3.33 makes 8.05 min/mi.
    // InversePace turns speeds below 0.00001 into 0, so standing still reads as pace 0, not as
    // infinity.
    const double international = IsPace(from) ? InversePace(v, from) : v * Factor(from);
    return IsPace(to) ? InversePace(international, to) : international / Factor(to);
}

double ShownOnScale(double value, TEnumTipoMagnitudes quantity) {
    constexpr double kSlowWalk = 1000 / (20 * 60.0);  // 20 minutes a kilometre
    // A pace grows as the speed falls, then drops to 0 at standstill, which would put a stop at
    // the fast end of a scale. Raising slow values to 0.83 m/s caps the pace at 20 min/km.
    const bool pace = IsPace(Unidades.Unidad_Por_Defecto(quantity));
    return Unidades.Convierte_a_Usuario(pace ? std::max(value, kSlowWalk) : value, quantity);
}

double TUnidades::Convierte_a_Usuario(double v, m quantity) {
    return Convierte(v, quantity, Unidad_Internacional(quantity), Unidad_Por_Defecto(quantity));
}

double TUnidades::Convierte_a_Metrico(double v, m quantity, u from) {
    // -1 and UNI_None differ: -1 asks for the user's unit, while UNI_None has the factor 1 and so
    // takes `v` as international already.
    return Convierte(v, quantity, from == u(-1) ? Unidad_Por_Defecto(quantity) : from,
                     Unidad_Internacional(quantity));
}

TEnumUnidades TUnidades::Unidad_Por_Defecto(m quantity) {
    const std::vector<u>& units = Find(quantity).units;
    if (units.empty()) return UNI_None;
    // Asked on every call, so a change holds at once. The answer counts only if the magnitude
    // lists that unit; -1 or a unit of another magnitude gives the first of the list.
    const int chosen = ReadChosen ? ReadChosen(quantity) : -1;
    for (const u unit : units)
        if (unit == chosen) return unit;
    return units.front();
}

TEnumUnidades UnitOfPace() {
    // Follows the unit of distance, not that of speed. Nautical miles and feet get minutes per
    // kilometre too.
    return Unidades.Unidad_Por_Defecto(MAG_Distance) == UNI_Mile ? UNI_MinutePerMile : UNI_MinutePerKilometre;
}

TEnumUnidades TUnidades::Unidad_Internacional(m quantity) { return Find(quantity).international; }

// Independent of the user's choice. What isn't named here goes out in the international unit, so
// altitudes are in metres and temperatures in kelvin.
TEnumUnidades TUnidades::Unidad_Standard_IGC(m quantity) {
    switch (quantity) {
        case MAG_Distance:
        case MAG_Radio:
            return UNI_Kilometre;
        case MAG_Speed:
            return UNI_KilometrePerHour;
        case MAG_Angle:
            return UNI_Degree;
        case MAG_Acceleration:
            return UNI_CentimetrePerSecond2;
        default:
            return Unidad_Internacional(quantity);
    }
}

void TUnidades::Cambia_Default_Unit(m quantity, u unit) {
    // Without the hook the call has no effect. The unit isn't compared with the magnitude's list
    // here; Unidad_Por_Defecto does that when it reads the choice back.
    if (SaveChosen) SaveChosen(quantity, unit);
}

TEnumUnidades TUnidades::Busca_Unidad(const char* name) {
    // An empty name is refused first, as UNI_Scalar is called "" and would match it. The search
    // below uses long names because the short one of UNI_MapScale is empty.
    if (!name || !*name) return UNI_None;
    for (const Unit& u : kUnits)
        if (Dstrcmpi(name, Nombre_Unidad(u.unit, true)) == 0) return u.unit;
    return UNI_None;
}

bool TUnidades::IsMagnitudeString(m quantity) {
    return quantity == MAG_None || quantity == MAG_Path || quantity == MAG_FileName || quantity == MAG_Memo ||
           quantity == MAG_Text || quantity == MAG_Text2;
}

const char* TUnidades::Nombre_Unidad(u unit, bool longForm) {
    if (unit == UNI_MapScale) return longForm ? "1:XXX.XXX" : "";
    const Unit* found = Find(unit);
    return found ? found->name : "";
}

const char* TUnidades::Nombre_Unidad_Mag(m quantity, bool international) {
    return Nombre_Unidad(international ? Unidad_Internacional(quantity) : Unidad_Por_Defecto(quantity));
}

void TUnidades::Nombre_Mag(m quantity, DString& t) { t = Find(quantity).name; }

int TUnidades::Decimales_Display(m quantity) {
    if (quantity == MAG_Transparency) return 0;
    switch (Unidad_Por_Defecto(quantity)) {
        case UNI_Metre:
            // Altitudes show whole metres; distances, radii and depths in metres get one decimal.
            return quantity == MAG_Altitude ? 0 : 1;
        case UNI_Kilometre:
        case UNI_Mile:
        case UNI_NauticalMile:
        case UNI_Gravity:
        case UNI_Hectare:
        case UNI_SquareKilometre:
            return 3;
        case UNI_Foot:
        case UNI_FootPerSecond:
        case UNI_FootPerMinute:
        case UNI_MetrePerMinute:
        case UNI_Celsius:
        case UNI_Degree:
        case UNI_Scale:
        case UNI_MapScale:
        case UNI_Scalar:
        case UNI_Pascal:
        case UNI_Hectopascal:
        case UNI_BeatsPerMinute:
        case UNI_RevolutionsPerMinute:
            return 0;
        case UNI_MetrePerSecond2:
        case UNI_CentimetrePerSecond2:
        case UNI_Slope:
        case UNI_Scalar2Decimals:
            return 2;
        default:
            return 1;
    }
}

int TUnidades::Cifras_Display(m quantity) { return Unidad_Por_Defecto(quantity) == UNI_Degree ? 3 : 0; }

void TUnidades::Convierte_a_Longitud_Oportuna(double& v, u& unit, DString& t, bool smallUnits, int rounding,
                                              bool withUnit) {
    // `v` is overwritten below, so the metres are kept for the second conversion: 500 m are 0.31
    // mi, under the limit of 0.4, and become 1640 ft.
    const double metres = v;
    unit = Unidad_Por_Defecto(MAG_Distance);
    v = metres / Factor(unit);
    if (smallUnits && v <= LongestInSmallUnit(unit)) {
        // Nautical miles go down to metres, not to feet.
        unit = unit == UNI_Mile || unit == UNI_Foot ? UNI_Foot : UNI_Metre;
        v = metres / Factor(unit);
    }
    // Comes after the choice of unit, so that the number is round in the unit shown: 1640 ft
    // become 1500 ft. The caller gets the rounded `v` back, not the exact length.
    if (rounding == 1) v = RoundScale(v);
    t.Print_Float_Cifras(v, 4);
    t = WithDecimalMark(t);
    if (withUnit) t << " " << Nombre_Unidad(unit);
}

double TUnidades::Lee_String_Unit(m quantity, const char* t) {
    if (!t) return 0;
    while (*t == ' ') ++t;
    // The unit starts after the digits, marks and signs: "12 ft" leaves " ft", trimmed to "ft".
    // The loop tests for the end itself because strchr also finds the closing null.
    const char* name = t;
    while (*name && std::strchr("0123456789.,+-", *name)) ++name;
    DString unit(name);
    unit.Saca_Espacios_AntesDespues();
    const u found = Busca_Unidad(unit);
    const u international = Unidad_Internacional(quantity);
    // With no known unit, both units are the same and Convierte returns the number as typed.
    return Convierte(Datof(t, true), quantity, found == UNI_None ? international : found, international);
}

void TUnidades::Rellena_Lista_Combo(VectorS<DString>& list, m quantity) {
    list.Vacia();
    // UnitInList indexes this same list, so line i shown is unit i. Both must keep the order.
    for (const u unit : Find(quantity).units) list.Anyade(DString(Nombre_Unidad(unit, true)));
}

TEnumUnidades TUnidades::UnitInList(m quantity, int i) {
    const std::vector<u>& units = Find(quantity).units;
    // An index outside the list, such as -1 for no selected line, gives UNI_None.
    return i >= 0 && i < std::ssize(units) ? units[i] : UNI_None;
}
