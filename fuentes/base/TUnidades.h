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
    MAG_None = 0,
    MAG_Distance = 1,
    MAG_Altitude = 2,
    MAG_Speed = 3,
    MAG_VerticalSpeed = 4,
    MAG_Temperature = 5,
    MAG_Angle = 6,
    MAG_Acceleration = 7,
    MAG_Radio = 8,
    MAG_Power = 9,
    MAG_TimeOfDay = 10,  // time of day
    MAG_GlideRatio = 11,
    MAG_Slope = 12,
    MAG_MapScale = 13,
    MAG_Color = 14,
    MAG_Duration = 15,
    MAG_Date = 16,
    MAG_Area = 17,
    MAG_Coordinate = 18,
    MAG_Icon = 19,
    MAG_Counter = 20,
    MAG_Scalar = 21,
    MAG_Boolean = 22,
    MAG_Energy = 23,
    MAG_Mass = 24,
    MAG_Attachments = 25,
    MAG_CommandField = 26,
    MAG_GroupField = 27,
    MAG_Path = 28,
    MAG_FileName = 29,
    MAG_Memory = 31,
    MAG_Memo = 32,
    MAG_AngleCoordinate = 33,
    MAG_ProjectedCoordinate = 34,
    MAG_Pressure = 35,
    MAG_Percentage = 36,
    MAG_Font = 37,
    MAG_FillStyle = 38,
    MAG_LineStyle = 39,
    MAG_Transparency = 40,
    MAG_Projection = 41,
    MAG_Picture = 42,
    MAG_HeartRate = 43,
    MAG_Cadence = 44,
    MAG_Icon3D = 45,
    MAG_Depth = 46,
    MAG_Address = 47,
    MAG_Time = 48,
    MAG_Text = 49,
    MAG_Speed2 = 51,
    MAG_EncryptedText = 100,
    MAG_Text2 = 101,
    MAG_ColourScale = 102,
    MAG_Void = 103,
};

enum TEnumUnidades : int {
    UNI_None = 0,
    UNI_Metre = 10,
    UNI_Kilometre = 11,
    UNI_Mile = 12,
    UNI_NauticalMile = 13,
    UNI_Foot = 14,
    UNI_MetrePerSecond = 20,
    UNI_KilometrePerHour = 21,
    UNI_MilePerHour = 22,
    UNI_Knot = 23,
    UNI_FootPerSecond = 24,
    UNI_FootPerMinute = 25,
    UNI_MetrePerMinute = 26,
    UNI_MinutePerKilometre = 27,
    UNI_Celsius = 30,
    UNI_Fahrenheit = 31,
    UNI_Kelvin = 32,
    UNI_Degree = 40,
    UNI_Radian = 41,
    UNI_MetrePerSecond2 = 50,
    UNI_Gravity = 51,
    UNI_CentimetrePerSecond2 = 52,
    UNI_Watt = 60,
    UNI_Slope = 70,
    UNI_Percentage = 71,
    UNI_Scale = 80,
    UNI_MapScale = 81,
    UNI_Second = 100,
    UNI_Minute = 101,
    UNI_Hour = 102,
    UNI_SquareMetre = 110,
    UNI_Hectare = 111,
    UNI_SquareKilometre = 112,
    UNI_Scalar = 120,
    UNI_Scalar2Decimals = 121,
    UNI_Joule = 130,
    UNI_Kilocalorie = 131,
    UNI_Kilogram = 140,
    UNI_Pascal = 160,
    UNI_Hectopascal = 161,
    UNI_BeatsPerMinute = 162,
    UNI_RevolutionsPerMinute = 163,
};

class TUnidades {
public:
    using m = TEnumTipoMagnitudes;
    using u = TEnumUnidades;

    double Convierte(double v, m quantity, u from, u to);
    double Convierte_a_Usuario(double v, m quantity);
    double Convierte_a_Metrico(double v, m quantity, u from = u(-1));  // -1: from the user's unit

    u Unidad_Por_Defecto(m quantity);  // the user's
    u Unidad_Internacional(m quantity);
    u Unidad_Standard_IGC(m quantity);
    void Cambia_Default_Unit(m quantity, u unit);
    u Busca_Unidad(const char* name);  // UNI_None when there is none of that name
    bool IsMagnitudeString(m quantity);

    const char* Nombre_Unidad(u unit, bool longForm = false);  // "" when unknown
    const char* Nombre_Unidad_Mag(m quantity, bool international = false);
    void Nombre_Mag(m quantity, DString& t);
    int Decimales_Display(m quantity);
    int Cifras_Display(m quantity);

    // Metres to the user's unit of distance, or to its short one (`smallUnits`) up to 2.1 of them.
    // `rounding` 1 rounds to 1, 1.5, 2, 3, 5, 7.5 or 10 x 10^n, as a scale bar does. `t`: 4 figures.
    void Convierte_a_Longitud_Oportuna(double& v, u& unit, DString& t, bool smallUnits, int rounding,
                                       bool withUnit);
    // "12 ft" -> 3.6576; without a unit it is the international one
    double Lee_String_Unit(m quantity, const char* t);

    void Rellena_Lista_Combo(VectorS<DString>& list, m quantity);  // names of its units, in order
    void Rellena_Combo(TComboBox* combo, m quantity, u chosen);    // in vcl/
    u Lee_Combo(TComboBox* combo, m quantity, bool keep);  // in vcl/; `keep`: it becomes the user's unit
    u UnitInList(m quantity, int i);                       // the unit of that line of the list

    // The settings install these; without them every magnitude has its built-in default.
    int (*ReadChosen)(m quantity) = nullptr;  // -1: the default
    void (*SaveChosen)(m quantity, u unit) = nullptr;
};

extern TUnidades Unidades;
