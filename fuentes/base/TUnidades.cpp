#include "base/TUnidades.h"

#include <cmath>
#include <iterator>
#include <numbers>
#include <vector>

namespace {

struct TUnidad {
    TEnumUnidades unidad;
    const char* nombre;
    double factor;  // of the international unit of its magnitude
};

constexpr double MILLA_HORA = 0.4470474663511111;
constexpr double NUDO = 0.5148111111111111;

constexpr TUnidad UNIDADES[] = {
    {UNI_Metro, "m", 1},
    {UNI_Kilometro, "km", 1000},
    {UNI_Milla, "mi", MILLA_HORA * 3600},
    {UNI_Milla_Nautica, "nm", NUDO * 3600},
    {UNI_Pie, "ft", 0.3048},
    {UNI_Metro_Segundo, "m/s", 1},
    {UNI_Kilometro_Hora, "km/h", 1 / 3.6},
    {UNI_Milla_Hora, "mph", MILLA_HORA},
    {UNI_Nudo, "kt", NUDO},
    {UNI_Pie_Segundo, "ft/s", 0.3048},
    {UNI_Pie_Minuto, "ft/min", 0.3048 / 60},
    {UNI_Metro_Minuto, "m/min", 1.0 / 60},
    {UNI_Minuto_Kilometro, "min/km", 0},  // the reciprocal of a speed
    {UNI_Celsius, "°C", 1},
    {UNI_Fahrenheit, "°F", 1},
    {UNI_Kelvin, "K", 1},
    {UNI_Grado, "°", std::numbers::pi / 180},
    {UNI_Radian, "rad", 1},
    {UNI_Metro_Segundo2, "m/s²", 1},
    {UNI_Gravedad, "g", 9.80665},
    {UNI_Centimetro_Segundo2, "cm/s²", 0.01},
    {UNI_Vatio, "W", 1},
    {UNI_Pendiente, "m/m", 1},
    {UNI_Porcentaje, "%", 0.01},
    {UNI_Escala, "m/pix", 1},
    {UNI_Escala_Mapa, "", 1e-4},  // 1:10000 is a metre a pixel
    {UNI_Segundo, "s", 1},
    {UNI_Minuto, "min", 60},
    {UNI_Hora, "h", 3600},
    {UNI_Metro2, "m²", 1},
    {UNI_Hectarea, "ha", 1e4},
    {UNI_Kilometro2, "km²", 1e6},
    {UNI_Escalar, "", 1},
    {UNI_Escalar_2Dec, "", 1},
    {UNI_Julio, "J", 1},
    {UNI_Kilocaloria, "kcal", 4184},
    {UNI_Kilogramo, "kg", 1},
    {UNI_Pascal, "Pa", 1},
    {UNI_Hectopascal, "hPa", 100},
    {UNI_Pulsaciones_Minuto, "bpm", 1},
    {UNI_Revoluciones_Minuto, "rpm", 1},
};

// The first unit of a list is the user's until another is chosen.
struct TMagnitud {
    TEnumTipoMagnitudes magnitud;
    const char* nombre;
    TEnumUnidades internacional = UNI_Nula;
    std::vector<TEnumUnidades> unidades = {};
};

const std::vector<TMagnitud>& Magnitudes() {
    static const std::vector<TEnumUnidades> distancias{UNI_Kilometro, UNI_Metro, UNI_Milla, UNI_Milla_Nautica,
                                                       UNI_Pie};
    static const std::vector<TEnumUnidades> radios{UNI_Metro, UNI_Kilometro, UNI_Milla, UNI_Milla_Nautica,
                                                   UNI_Pie};
    static const std::vector<TEnumUnidades> alturas{UNI_Metro, UNI_Pie};
    static const std::vector<TEnumUnidades> velocidades{UNI_Kilometro_Hora, UNI_Metro_Segundo, UNI_Milla_Hora,
                                                        UNI_Nudo, UNI_Minuto_Kilometro};
    static const std::vector<TMagnitud> todas{
        {MAG_Nula, "nula"},
        {MAG_Distancia, "Distancia", UNI_Metro, distancias},
        {MAG_Altitud, "Altitud", UNI_Metro, alturas},
        {MAG_Velocidad, "Velocidad", UNI_Metro_Segundo, velocidades},
        {MAG_Velocidad_Vertical,
         "Velocidad Vertical",
         UNI_Metro_Segundo,
         {UNI_Metro_Segundo, UNI_Metro_Minuto, UNI_Pie_Segundo, UNI_Pie_Minuto, UNI_Nudo}},
        {MAG_Temperatura, "Temperatura", UNI_Kelvin, {UNI_Celsius, UNI_Fahrenheit, UNI_Kelvin}},
        {MAG_Angulo, "Angulo", UNI_Radian, {UNI_Grado, UNI_Radian}},
        {MAG_Aceleracion,
         "Aceleracion",
         UNI_Metro_Segundo2,
         {UNI_Metro_Segundo2, UNI_Gravedad, UNI_Centimetro_Segundo2}},
        {MAG_Radio, "Radio", UNI_Metro, radios},
        {MAG_Potencia, "Potencia", UNI_Vatio, {UNI_Vatio}},
        {MAG_Tiempo, "Tiempo"},
        {MAG_Planeo, "Planeo"},
        {MAG_Pendiente, "Pendiente", UNI_Pendiente, {UNI_Porcentaje, UNI_Pendiente}},
        {MAG_Escala_Mapa, "Escala Mapa", UNI_Nula, {UNI_Escala, UNI_Escala_Mapa}},
        {MAG_Color, "Color"},
        {MAG_Dif_Tiempo, "Diferencia de Tiempo", UNI_Segundo, {UNI_Segundo, UNI_Minuto, UNI_Hora}},
        {MAG_Fecha, "Fecha"},
        {MAG_Area, "Area", UNI_Metro2, {UNI_Kilometro2, UNI_Hectarea, UNI_Metro2}},
        {MAG_Coordenada, "Coordenada"},
        {MAG_Icono, "Icono"},
        {MAG_Contador, "Cont????"},
        {MAG_Escalar, "Escalar"},
        {MAG_Booleano, "Booleano"},
        {MAG_Energia, "Energia", UNI_Julio, {UNI_Kilocaloria, UNI_Julio}},
        {MAG_Masa, "Masa", UNI_Kilogramo, {UNI_Kilogramo}},
        {MAG_Contenedor, "Contenedor"},
        {MAG_Campo_Comanda, "Campo Comanda"},
        {MAG_Campo_Grupo, "Campo Grupo"},
        {MAG_Path, "Path"},
        {MAG_Nombre_Fichero, "Nombre de Fichero"},
        {MAG_Memoria, "Memoria"},
        {MAG_Memo, "Memo"},
        {MAG_Coordenada_Angulo, "Coordenada de Angulo"},
        {MAG_Coordenada_Proyeccion, "Coordenada de Proyeccion"},
        {MAG_Presion, "Presion", UNI_Pascal, {UNI_Hectopascal, UNI_Pascal}},
        {MAG_Porcentaje, "Porcentage"},
        {MAG_Tipo_Letra, "Tipo de Letra"},
        {MAG_Tipo_Relleno, "Tipo de Relleno"},
        {MAG_Tipo_Linea, "Tipo de Linea"},
        {MAG_Transparencia, "Transparencia"},
        {MAG_Tipo_Proyeccion, "Tipo de Proyeccion"},
        {MAG_Imagen, "Imagen"},
        {MAG_Pulso, "Pulso", UNI_Pulsaciones_Minuto, {UNI_Pulsaciones_Minuto}},
        {MAG_Cadencia, "Cadencia", UNI_Revoluciones_Minuto, {UNI_Revoluciones_Minuto}},
        {MAG_Icono_3D, "Icono 3D"},
        {MAG_Profundidad, "Profundidad", UNI_Metro, alturas},
        {MAG_Direccion, "Direccion"},
        {MAG_Hora, "Hora"},
        {MAG_Texto, "Texto"},
        {MAG_Velocidad_2, "Velocidad Media", UNI_Metro_Segundo, velocidades},
        {MAG_Texto_Cifrado, "String encript"},
        {MAG_Texto_2, "String"},
        {MAG_Hipsometrico, "Hipsometrico"},
        {MAG_Void, "Void"},
    };
    return todas;
}

const TMagnitud& Busca(TEnumTipoMagnitudes magnitud) {
    static const TMagnitud ninguna{MAG_Nula, ""};
    for (const TMagnitud& m : Magnitudes())
        if (m.magnitud == magnitud) return m;
    return ninguna;
}

const TUnidad* Busca(TEnumUnidades unidad) {
    for (const TUnidad& u : UNIDADES)
        if (u.unidad == unidad) return &u;
    return nullptr;
}

bool Es_Temperatura(TEnumUnidades u) { return u == UNI_Celsius || u == UNI_Fahrenheit || u == UNI_Kelvin; }

double A_Kelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v + 273.15;
    return u == UNI_Fahrenheit ? (v - 32) / 1.8 + 273.15 : v;
}

double De_Kelvin(double v, TEnumUnidades u) {
    if (u == UNI_Celsius) return v - 273.15;
    return u == UNI_Fahrenheit ? (v - 273.15) * 1.8 + 32 : v;
}

double Factor(TEnumUnidades u) {
    const TUnidad* unidad = Busca(u);
    return unidad ? unidad->factor : 1;
}

// Minutes a kilometre and metres a second turn into each other by the same rule.
double Inversa(double v) { return v < 0.00001 ? 0 : 1000 / 60.0 / v; }

double Redondea_Escala(double v) {
    if (!(v > 0) || !std::isfinite(v)) return v;
    const double decena = std::pow(10, std::floor(std::log10(v)));
    double mejor = 1;
    for (const double paso : {1.5, 2.0, 3.0, 5.0, 7.5, 10.0})
        if (std::abs(v - paso * decena) < std::abs(v - mejor * decena)) mejor = paso;
    return mejor * decena;
}

}  // namespace

__attribute__((init_priority(200))) TUnidades Unidades;

double TUnidades::Convierte(double v, m, u de, u a) {
    if (de == a) return v;
    if (Es_Temperatura(de) && Es_Temperatura(a)) return De_Kelvin(A_Kelvin(v, de), a);
    const double internacional = de == UNI_Minuto_Kilometro ? Inversa(v) : v * Factor(de);
    return a == UNI_Minuto_Kilometro ? Inversa(internacional) : internacional / Factor(a);
}

double TUnidades::Convierte_a_Usuario(double v, m magnitud) {
    return Convierte(v, magnitud, Unidad_Internacional(magnitud), Unidad_Por_Defecto(magnitud));
}

double TUnidades::Convierte_a_Metrico(double v, m magnitud, u de) {
    return Convierte(v, magnitud, de == u(-1) ? Unidad_Por_Defecto(magnitud) : de,
                     Unidad_Internacional(magnitud));
}

TEnumUnidades TUnidades::Unidad_Por_Defecto(m magnitud) {
    const std::vector<u>& unidades = Busca(magnitud).unidades;
    if (unidades.empty()) return UNI_Nula;
    const int elegida = Lee_Elegida ? Lee_Elegida(magnitud) : -1;
    for (const u unidad : unidades)
        if (unidad == elegida) return unidad;
    return unidades.front();
}

TEnumUnidades TUnidades::Unidad_Internacional(m magnitud) { return Busca(magnitud).internacional; }

TEnumUnidades TUnidades::Unidad_Standard_IGC(m magnitud) {
    switch (magnitud) {
        case MAG_Distancia:
        case MAG_Radio:
            return UNI_Kilometro;
        case MAG_Velocidad:
            return UNI_Kilometro_Hora;
        case MAG_Angulo:
            return UNI_Grado;
        case MAG_Aceleracion:
            return UNI_Centimetro_Segundo2;
        default:
            return Unidad_Internacional(magnitud);
    }
}

void TUnidades::Cambia_Default_Unit(m magnitud, u unidad) {
    if (Guarda_Elegida) Guarda_Elegida(magnitud, unidad);
}

TEnumUnidades TUnidades::Busca_Unidad(const char* nombre) {
    if (!nombre || !*nombre) return UNI_Nula;
    for (const TUnidad& u : UNIDADES)
        if (Dstrcmpi(nombre, Nombre_Unidad(u.unidad, true)) == 0) return u.unidad;
    return UNI_Nula;
}

bool TUnidades::IsMagnitudeString(m magnitud) {
    return magnitud == MAG_Nula || magnitud == MAG_Path || magnitud == MAG_Nombre_Fichero ||
           magnitud == MAG_Memo || magnitud == MAG_Texto || magnitud == MAG_Texto_2;
}

const char* TUnidades::Nombre_Unidad(u unidad, bool larga) {
    if (unidad == UNI_Escala_Mapa) return larga ? "1:XXX.XXX" : "";
    const TUnidad* encontrada = Busca(unidad);
    return encontrada ? encontrada->nombre : "";
}

const char* TUnidades::Nombre_Unidad_Mag(m magnitud, bool internacional) {
    return Nombre_Unidad(internacional ? Unidad_Internacional(magnitud) : Unidad_Por_Defecto(magnitud));
}

void TUnidades::Nombre_Mag(m magnitud, DString& t) { t = Busca(magnitud).nombre; }

int TUnidades::Decimales_Display(m magnitud) {
    if (magnitud == MAG_Transparencia) return 0;
    switch (Unidad_Por_Defecto(magnitud)) {
        case UNI_Metro:
            return magnitud == MAG_Altitud ? 0 : 1;
        case UNI_Kilometro:
        case UNI_Milla:
        case UNI_Milla_Nautica:
        case UNI_Gravedad:
        case UNI_Hectarea:
        case UNI_Kilometro2:
            return 3;
        case UNI_Pie:
        case UNI_Pie_Segundo:
        case UNI_Pie_Minuto:
        case UNI_Metro_Minuto:
        case UNI_Celsius:
        case UNI_Grado:
        case UNI_Escala:
        case UNI_Escala_Mapa:
        case UNI_Escalar:
        case UNI_Pascal:
        case UNI_Hectopascal:
        case UNI_Pulsaciones_Minuto:
        case UNI_Revoluciones_Minuto:
            return 0;
        case UNI_Metro_Segundo2:
        case UNI_Centimetro_Segundo2:
        case UNI_Pendiente:
        case UNI_Escalar_2Dec:
            return 2;
        default:
            return 1;
    }
}

int TUnidades::Cifras_Display(m magnitud) { return Unidad_Por_Defecto(magnitud) == UNI_Grado ? 3 : 0; }

void TUnidades::Convierte_a_Longitud_Oportuna(double& v, u& unidad, DString& t, bool pequenyas, int redondeo,
                                              bool con_unidad) {
    const double metros = v;
    unidad = Unidad_Por_Defecto(MAG_Distancia);
    v = metros / Factor(unidad);
    if (pequenyas && v <= 2.1) {
        unidad = unidad == UNI_Milla || unidad == UNI_Pie ? UNI_Pie : UNI_Metro;
        v = metros / Factor(unidad);
    }
    if (redondeo == 1) v = Redondea_Escala(v);
    t.Print_Float_Cifras(v, 4);
    if (con_unidad) t << " " << Nombre_Unidad(unidad);
}

double TUnidades::Lee_String_Unit(m magnitud, const char* t) {
    if (!t) return 0;
    while (*t == ' ') ++t;
    const char* nombre = t;
    while (*nombre && std::strchr("0123456789.,+-", *nombre)) ++nombre;
    DString unidad(nombre);
    unidad.Saca_Espacios_AntesDespues();
    const u encontrada = Busca_Unidad(unidad);
    const u internacional = Unidad_Internacional(magnitud);
    return Convierte(Datof(t, true), magnitud, encontrada == UNI_Nula ? internacional : encontrada,
                     internacional);
}

void TUnidades::Rellena_Lista_Combo(VectorS<DString>& lista, m magnitud) {
    lista.Vacia();
    for (const u unidad : Busca(magnitud).unidades) lista.Anyade(DString(Nombre_Unidad(unidad, true)));
}

TEnumUnidades TUnidades::Unidad_Lista(m magnitud, int i) {
    const std::vector<u>& unidades = Busca(magnitud).unidades;
    return i >= 0 && i < std::ssize(unidades) ? unidades[i] : UNI_Nula;
}
