#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

// Magnitudes, their units, and the user's choice among them.
//
// Values inside the program are in the international unit of their magnitude (metres,
// metres per second, kelvin ...); only what the user reads or types is converted.
// The numbers of both lists stand in stored files and never change.

class TComboBox;

enum TEnumTipoMagnitudes : int {
    MAG_Nula = 0,
    MAG_Distancia = 1,
    MAG_Altitud = 2,
    MAG_Velocidad = 3,
    MAG_Velocidad_Vertical = 4,
    MAG_Temperatura = 5,
    MAG_Angulo = 6,
    MAG_Aceleracion = 7,
    MAG_Radio = 8,
    MAG_Potencia = 9,
    MAG_Tiempo = 10,  // time of day
    MAG_Planeo = 11,
    MAG_Pendiente = 12,
    MAG_Escala_Mapa = 13,
    MAG_Color = 14,
    MAG_Dif_Tiempo = 15,
    MAG_Fecha = 16,
    MAG_Area = 17,
    MAG_Coordenada = 18,
    MAG_Icono = 19,
    MAG_Contador = 20,
    MAG_Escalar = 21,
    MAG_Booleano = 22,
    MAG_Energia = 23,
    MAG_Masa = 24,
    MAG_Contenedor = 25,
    MAG_Campo_Comanda = 26,
    MAG_Campo_Grupo = 27,
    MAG_Path = 28,
    MAG_Nombre_Fichero = 29,
    MAG_Memoria = 31,
    MAG_Memo = 32,
    MAG_Coordenada_Angulo = 33,
    MAG_Coordenada_Proyeccion = 34,
    MAG_Presion = 35,
    MAG_Porcentaje = 36,
    MAG_Tipo_Letra = 37,
    MAG_Tipo_Relleno = 38,
    MAG_Tipo_Linea = 39,
    MAG_Transparencia = 40,
    MAG_Tipo_Proyeccion = 41,
    MAG_Imagen = 42,
    MAG_Pulso = 43,
    MAG_Cadencia = 44,
    MAG_Icono_3D = 45,
    MAG_Profundidad = 46,
    MAG_Direccion = 47,
    MAG_Hora = 48,
    MAG_Texto = 49,
    MAG_Velocidad_2 = 51,
    MAG_Texto_Cifrado = 100,
    MAG_Texto_2 = 101,
    MAG_Hipsometrico = 102,
    MAG_Void = 103,
};

enum TEnumUnidades : int {
    UNI_Nula = 0,
    UNI_Metro = 10,
    UNI_Kilometro = 11,
    UNI_Milla = 12,
    UNI_Milla_Nautica = 13,
    UNI_Pie = 14,
    UNI_Metro_Segundo = 20,
    UNI_Kilometro_Hora = 21,
    UNI_Milla_Hora = 22,
    UNI_Nudo = 23,
    UNI_Pie_Segundo = 24,
    UNI_Pie_Minuto = 25,
    UNI_Metro_Minuto = 26,
    UNI_Minuto_Kilometro = 27,
    UNI_Celsius = 30,
    UNI_Fahrenheit = 31,
    UNI_Kelvin = 32,
    UNI_Grado = 40,
    UNI_Radian = 41,
    UNI_Metro_Segundo2 = 50,
    UNI_Gravedad = 51,
    UNI_Centimetro_Segundo2 = 52,
    UNI_Vatio = 60,
    UNI_Pendiente = 70,
    UNI_Porcentaje = 71,
    UNI_Escala = 80,
    UNI_Escala_Mapa = 81,
    UNI_Segundo = 100,
    UNI_Minuto = 101,
    UNI_Hora = 102,
    UNI_Metro2 = 110,
    UNI_Hectarea = 111,
    UNI_Kilometro2 = 112,
    UNI_Escalar = 120,
    UNI_Escalar_2Dec = 121,
    UNI_Julio = 130,
    UNI_Kilocaloria = 131,
    UNI_Kilogramo = 140,
    UNI_Pascal = 160,
    UNI_Hectopascal = 161,
    UNI_Pulsaciones_Minuto = 162,
    UNI_Revoluciones_Minuto = 163,
};

class TUnidades {
public:
    using m = TEnumTipoMagnitudes;
    using u = TEnumUnidades;

    double Convierte(double v, m magnitud, u de, u a);
    double Convierte_a_Usuario(double v, m magnitud);
    double Convierte_a_Metrico(double v, m magnitud, u de = u(-1));  // -1: from the user's unit

    u Unidad_Por_Defecto(m magnitud);  // the user's
    u Unidad_Internacional(m magnitud);
    u Unidad_Standard_IGC(m magnitud);
    void Cambia_Default_Unit(m magnitud, u unidad);
    u Busca_Unidad(const char* nombre);  // UNI_Nula when there is none of that name
    bool IsMagnitudeString(m magnitud);

    const char* Nombre_Unidad(u unidad, bool larga = false);  // "" when unknown
    const char* Nombre_Unidad_Mag(m magnitud, bool internacional = false);
    void Nombre_Mag(m magnitud, DString& t);
    int Decimales_Display(m magnitud);
    int Cifras_Display(m magnitud);

    // Metres to the user's unit of distance, or to its short one (`pequenyas`) up to 2.1 of them.
    // `redondeo` 1 rounds to 1, 1.5, 2, 3, 5, 7.5 or 10 x 10^n, as a scale bar does. `t`: 4 figures.
    void Convierte_a_Longitud_Oportuna(double& v, u& unidad, DString& t, bool pequenyas, int redondeo,
                                       bool con_unidad);
    // "12 ft" -> 3.6576; without a unit it is the international one
    double Lee_String_Unit(m magnitud, const char* t);

    void Rellena_Lista_Combo(VectorS<DString>& lista, m magnitud);  // names of its units, in order
    void Rellena_Combo(TComboBox* combo, m magnitud, u elegida);    // in vcl/
    u Lee_Combo(TComboBox* combo, m magnitud, bool guarda);  // in vcl/; `guarda`: it becomes the user's unit
    u Unidad_Lista(m magnitud, int i);                       // the unit of that line of the list

    // The settings install these; without them every magnitude has its built-in default.
    int (*Lee_Elegida)(m magnitud) = nullptr;  // -1: the default
    void (*Guarda_Elegida)(m magnitud, u unidad) = nullptr;
};

extern TUnidades Unidades;
