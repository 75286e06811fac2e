#include "base/TUnidades.h"

#include <cmath>
#include <iterator>
#include <numbers>
#include <vector>

#include "base/DecimalMark.h"
#include "base/Pace.h"

namespace {

struct Unit {
    TEnumUnidades unidad;
    const char* nombre;
    double factor;  // of the international unit of its magnitude
};

// Speeds come in and go out with these two; lengths have the true miles.
constexpr double kMilePerHour = 0.4470474663511111;
constexpr double kKnot = 0.5148111111111111;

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
    TEnumTipoMagnitudes magnitud;
    const char* nombre;
    TEnumUnidades internacional = UNI_None;
    std::vector<TEnumUnidades> units = {};
};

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

const Magnitude& Busca(TEnumTipoMagnitudes magnitud) {
    static const Magnitude kNone{MAG_None, ""};
    for (const Magnitude& m : Magnitudes())
        if (m.magnitud == magnitud) return m;
    return kNone;
}

const Unit* Busca(TEnumUnidades unidad) {
    for (const Unit& u : kUnits)
        if (u.unidad == unidad) return &u;
    return nullptr;
}

bool IsTemperature(TEnumUnidades u) { return u == UNI_Celsius || u == UNI_Fahrenheit || u == UNI_Kelvin; }

double A_Kelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v + 273.15;
    return u == UNI_Fahrenheit ? (v - 32) / 1.8 + 273.15 : v;
}

double FromKelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v - 273.15;
    return u == UNI_Fahrenheit ? (v - 273.15) * 1.8 + 32 : v;
}

double Factor(TEnumUnidades u) {
    const Unit* unidad = Busca(u);
    return unidad ? unidad->factor : 1;
}

// Minutes a kilometre and metres a second turn into each other by the same rule.
double Inversa(double v, TEnumUnidades pace) { return v < 0.00001 ? 0 : Factor(pace) / 60.0 / v; }

// 2000 m are more than a mile: who thinks in miles reads 1.08 nm.
double LongestInSmallUnit(TEnumUnidades unit) {
    return unit == UNI_NauticalMile ? 0.11 : unit == UNI_Mile ? 0.4 : 2.1;
}

double RoundScale(double v) {
    if (!(v > 0) || !std::isfinite(v)) return v;
    const double powerOfTen = std::pow(10, std::floor(std::log10(v)));
    double best = 1;
    for (const double paso : {1.5, 2.0, 3.0, 5.0, 7.5, 10.0})
        if (std::abs(v - paso * powerOfTen) < std::abs(v - best * powerOfTen)) best = paso;
    return best * powerOfTen;
}

}  // namespace

__attribute__((init_priority(200))) TUnidades Unidades;

double TUnidades::Convierte(double v, m, u de, u a) {
    if (de == a) return v;
    if (IsTemperature(de) && IsTemperature(a)) return FromKelvin(A_Kelvin(v, de), a);
    const double internacional = IsPace(de) ? Inversa(v, de) : v * Factor(de);
    return IsPace(a) ? Inversa(internacional, a) : internacional / Factor(a);
}

double TUnidades::Convierte_a_Usuario(double v, m magnitud) {
    return Convierte(v, magnitud, Unidad_Internacional(magnitud), Unidad_Por_Defecto(magnitud));
}

double TUnidades::Convierte_a_Metrico(double v, m magnitud, u de) {
    return Convierte(v, magnitud, de == u(-1) ? Unidad_Por_Defecto(magnitud) : de,
                     Unidad_Internacional(magnitud));
}

TEnumUnidades TUnidades::Unidad_Por_Defecto(m magnitud) {
    const std::vector<u>& units = Busca(magnitud).units;
    if (units.empty()) return UNI_None;
    const int chosen = ReadChosen ? ReadChosen(magnitud) : -1;
    for (const u unidad : units)
        if (unidad == chosen) return unidad;
    return units.front();
}

TEnumUnidades UnitOfPace() {
    return Unidades.Unidad_Por_Defecto(MAG_Distance) == UNI_Mile ? UNI_MinutePerMile : UNI_MinutePerKilometre;
}

TEnumUnidades TUnidades::Unidad_Internacional(m magnitud) { return Busca(magnitud).internacional; }

TEnumUnidades TUnidades::Unidad_Standard_IGC(m magnitud) {
    switch (magnitud) {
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
            return Unidad_Internacional(magnitud);
    }
}

void TUnidades::Cambia_Default_Unit(m magnitud, u unidad) {
    if (SaveChosen) SaveChosen(magnitud, unidad);
}

TEnumUnidades TUnidades::Busca_Unidad(const char* nombre) {
    if (!nombre || !*nombre) return UNI_None;
    for (const Unit& u : kUnits)
        if (Dstrcmpi(nombre, Nombre_Unidad(u.unidad, true)) == 0) return u.unidad;
    return UNI_None;
}

bool TUnidades::IsMagnitudeString(m magnitud) {
    return magnitud == MAG_None || magnitud == MAG_Path || magnitud == MAG_FileName || magnitud == MAG_Memo ||
           magnitud == MAG_Text || magnitud == MAG_Text2;
}

const char* TUnidades::Nombre_Unidad(u unidad, bool longForm) {
    if (unidad == UNI_MapScale) return longForm ? "1:XXX.XXX" : "";
    const Unit* found = Busca(unidad);
    return found ? found->nombre : "";
}

const char* TUnidades::Nombre_Unidad_Mag(m magnitud, bool internacional) {
    return Nombre_Unidad(internacional ? Unidad_Internacional(magnitud) : Unidad_Por_Defecto(magnitud));
}

void TUnidades::Nombre_Mag(m magnitud, DString& t) { t = Busca(magnitud).nombre; }

int TUnidades::Decimales_Display(m magnitud) {
    if (magnitud == MAG_Transparency) return 0;
    switch (Unidad_Por_Defecto(magnitud)) {
        case UNI_Metre:
            return magnitud == MAG_Altitude ? 0 : 1;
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

int TUnidades::Cifras_Display(m magnitud) { return Unidad_Por_Defecto(magnitud) == UNI_Degree ? 3 : 0; }

void TUnidades::Convierte_a_Longitud_Oportuna(double& v, u& unidad, DString& t, bool smallUnits, int rounding,
                                              bool con_unidad) {
    const double metros = v;
    unidad = Unidad_Por_Defecto(MAG_Distance);
    v = metros / Factor(unidad);
    if (smallUnits && v <= LongestInSmallUnit(unidad)) {
        unidad = unidad == UNI_Mile || unidad == UNI_Foot ? UNI_Foot : UNI_Metre;
        v = metros / Factor(unidad);
    }
    if (rounding == 1) v = RoundScale(v);
    t.Print_Float_Cifras(v, 4);
    t = WithDecimalMark(t);
    if (con_unidad) t << " " << Nombre_Unidad(unidad);
}

double TUnidades::Lee_String_Unit(m magnitud, const char* t) {
    if (!t) return 0;
    while (*t == ' ') ++t;
    const char* nombre = t;
    while (*nombre && std::strchr("0123456789.,+-", *nombre)) ++nombre;
    DString unidad(nombre);
    unidad.Saca_Espacios_AntesDespues();
    const u found = Busca_Unidad(unidad);
    const u internacional = Unidad_Internacional(magnitud);
    return Convierte(Datof(t, true), magnitud, found == UNI_None ? internacional : found, internacional);
}

void TUnidades::Rellena_Lista_Combo(VectorS<DString>& lista, m magnitud) {
    lista.Vacia();
    for (const u unidad : Busca(magnitud).units) lista.Anyade(DString(Nombre_Unidad(unidad, true)));
}

TEnumUnidades TUnidades::UnitInList(m magnitud, int i) {
    const std::vector<u>& units = Busca(magnitud).units;
    return i >= 0 && i < std::ssize(units) ? units[i] : UNI_None;
}
