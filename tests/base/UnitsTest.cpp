/*
 * Checks the global Unidades: conversion between units, the units a user has chosen, and the
 * writing and reading of lengths. Unidades reaches stored choices through two hooks, which the
 * fixture points at a map in memory. A test can therefore choose a unit through Unidades, or plant
 * one in the map, and see the effect on later calls.
 */
#include "base/TUnidades.h"

#include <gtest/gtest.h>

#include <map>

#include "base/Pace.h"

namespace {

using m = TEnumTipoMagnitudes;
using u = TEnumUnidades;

// Stands at namespace scope so that the hooks can use it without capturing anything.
std::map<m, u> chosenUnits;

// Every test begins with no choice stored. The hooks are removed afterwards because Unidades
// outlives the test.
struct UnitsTest : testing::Test {
    void SetUp() override {
        chosenUnits.clear();
        Unidades.ReadChosen = [](m magnitud) -> int {
            // -1 means that nothing was chosen. The count comes first, since operator[] alone
            // would insert a zero entry and pass it off as a choice.
            return chosenUnits.count(magnitud) ? chosenUnits[magnitud] : -1;
        };
        Unidades.SaveChosen = [](m magnitud, u unidad) { chosenUnits[magnitud] = unidad; };
    }
    void TearDown() override {
        Unidades.ReadChosen = nullptr;
        Unidades.SaveChosen = nullptr;
    }
};

TEST_F(UnitsTest, Converts) {
    // Pace is the inverse of speed: 60 / 12 km/h = 5 minutes per kilometre, and 5 * 1.609344 =
    // 8.04672 per mile. Near standstill the pace would grow into the millions, and 0 is expected
    // instead.
    const struct {
        m magnitud;
        double v;
        u de;
        double expected;
        u a;
    } cases[] = {
        {MAG_Altitude, 100, UNI_Foot, 30.48, UNI_Metre},
        {MAG_Distance, 26.2188, UNI_Mile, 42.195, UNI_Kilometre},
        {MAG_Distance, 1, UNI_NauticalMile, 1852, UNI_Metre},
        {MAG_Speed, 36, UNI_KilometrePerHour, 10, UNI_MetrePerSecond},
        {MAG_Speed, 5, UNI_MinutePerKilometre, 12, UNI_KilometrePerHour},
        {MAG_Speed, 12, UNI_KilometrePerHour, 5, UNI_MinutePerKilometre},
        {MAG_Speed, 0.000001, UNI_MetrePerSecond, 0, UNI_MinutePerKilometre},
        {MAG_Speed, 5, UNI_MinutePerKilometre, 8.04672, UNI_MinutePerMile},
        {MAG_Temperature, 212, UNI_Fahrenheit, 100, UNI_Celsius},
        {MAG_Temperature, 0, UNI_Celsius, 273.15, UNI_Kelvin},
        {MAG_Temperature, 273.15, UNI_Kelvin, 32, UNI_Fahrenheit},
        {MAG_Angle, 180, UNI_Degree, 3.14159265, UNI_Radian},
        {MAG_Area, 1, UNI_SquareKilometre, 1e6, UNI_SquareMetre},
    };
    // The tolerance grows with the result, about 10 for the million square metres, while its fixed
    // part covers an expected 0.
    for (const auto& c : cases)
        EXPECT_NEAR(Unidades.Convierte(c.v, c.magnitud, c.de, c.a), c.expected, 1e-3 + c.expected * 1e-5);
}

TEST_F(UnitsTest, FollowsTheUsersChoice) {
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_Speed), "km/h");
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_Speed, true), "m/s");
    // The search ignores case; the unit is written "ft".
    Unidades.Cambia_Default_Unit(MAG_Altitude, Unidades.Busca_Unidad("FT"));
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Altitude), UNI_Foot);
    EXPECT_NEAR(Unidades.Convierte_a_Usuario(304.8, MAG_Altitude), 1000, 1e-9);
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(1000, MAG_Altitude), 304.8, 1e-9);
    // A unit given explicitly overrides the user's feet.
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(1, MAG_Altitude, UNI_Kilometre), 1000, 1e-9);
    EXPECT_EQ(UnitOfPace(), UNI_MinutePerKilometre);
    Unidades.Cambia_Default_Unit(MAG_Distance, UNI_Mile);
    // Pace has no setting of its own here but follows the unit of distance.
    EXPECT_EQ(UnitOfPace(), UNI_MinutePerMile);
    // Kelvin does not measure altitude, so the default falls back to metres.
    chosenUnits[MAG_Altitude] = UNI_Kelvin;  // a damaged setting
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Altitude), UNI_Metre);

    VectorS<DString> lista;
    Unidades.Rellena_Lista_Combo(lista, MAG_Temperature);
    ASSERT_EQ(lista.Numero(), 3);
    // The position in the list is what links an entry to its unit, so both calls must use the same
    // order.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(Unidades.UnitInList(MAG_Temperature, i), Unidades.Busca_Unidad(lista[i]));
}

TEST_F(UnitsTest, MapScalesAreMetresAPixelOrARatio) {
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_MapScale), "m/pix");
    EXPECT_EQ(Unidades.Convierte_a_Usuario(2.5, MAG_MapScale), 2.5);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_MapScale), 0);
    Unidades.Cambia_Default_Unit(MAG_MapScale, Unidades.Busca_Unidad("1:XXX.XXX"));
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_MapScale), UNI_MapScale);
    // One metre a pixel corresponds to 1:10,000, so 2.5 becomes 25000, and 50000 goes back to 5.
    EXPECT_NEAR(Unidades.Convierte_a_Usuario(2.5, MAG_MapScale), 25000, 1e-6);
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(50000, MAG_MapScale), 5, 1e-9);
}

TEST_F(UnitsTest, KnowsHowToShowEachMagnitude) {
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Altitude), 0);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Distance), 3);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Speed), 1);
    EXPECT_EQ(Unidades.Cifras_Display(MAG_Angle), 3);
    EXPECT_EQ(Unidades.Cifras_Display(MAG_Altitude), 0);
    EXPECT_TRUE(Unidades.IsMagnitudeString(MAG_Path));
    EXPECT_FALSE(Unidades.IsMagnitudeString(MAG_Date));
    // Numbers outside the enumerations must give UNI_None or an empty name.
    EXPECT_EQ(Unidades.Unidad_Internacional(m(99)), UNI_None);
    EXPECT_EQ(Unidades.Unidad_Standard_IGC(MAG_Radio), UNI_Kilometre);
    EXPECT_EQ(Unidades.Unidad_Standard_IGC(MAG_Temperature), UNI_Kelvin);
    // This unit shows no name unless the second argument asks for it.
    EXPECT_STREQ(Unidades.Nombre_Unidad(UNI_MapScale), "");
    EXPECT_STREQ(Unidades.Nombre_Unidad(UNI_MapScale, true), "1:XXX.XXX");
    EXPECT_STREQ(Unidades.Nombre_Unidad(u(999)), "");
    EXPECT_EQ(Unidades.Busca_Unidad("parsec"), UNI_None);
    DString t;
    Unidades.Nombre_Mag(MAG_Percentage, t);
    EXPECT_STREQ(t, "Porcentage");
}

TEST_F(UnitsTest, WritesAndReadsLengths) {
    // Rounding 1 goes to a handy figure in the unit picked: 2950 m is 1.59 nautical miles and
    // becomes 1.5, and 620 m is 2034 feet and becomes 2000.
    const struct {
        double metros;
        bool smallUnits;
        int rounding;
        const char* texto;
        u ofUser = UNI_Kilometre;
    } cases[] = {
        {12345.6, true, 0, "12.35 km"},
        {1234.56, true, 0, "1235 m"},
        {1234.56, false, 0, "1.235 km"},
        {5400, false, 1, "5 km"},
        {880, true, 1, "1000 m"},
        {17, true, 1, "15 m"},
        {0, true, 1, "0 m"},
        {2950, true, 1, "1.5 nm", UNI_NauticalMile},
        {880, true, 1, "0.5 nm", UNI_NauticalMile},
        {190, true, 1, "200 m", UNI_NauticalMile},
        {2950, true, 1, "2 mi", UNI_Mile},
        {620, true, 1, "2000 ft", UNI_Mile},
    };
    for (const auto& c : cases) {
        Unidades.Cambia_Default_Unit(MAG_Distance, c.ofUser);
        // The call replaces v with the number in the unit it picks and stores that unit in unidad.
        double v = c.metros;
        u unidad;
        DString t;
        Unidades.Convierte_a_Longitud_Oportuna(v, unidad, t, c.smallUnits, c.rounding, true);
        EXPECT_STREQ(t, c.texto);
        // Handy figures no longer equal the length. Without them v keeps full precision, even
        // though the text shows fewer digits.
        if (!c.rounding) {
            EXPECT_NEAR(Unidades.Convierte(v, MAG_Distance, unidad, UNI_Metre), c.metros, 1e-6);
        }
    }
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitude, "12 ft"), 3.6576, 1e-9);
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitude, " 12.5m "), 12.5, 1e-9);
    // A number without a unit comes back unchanged here, where no altitude unit is chosen.
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitude, "-3"), -3, 1e-9);
}

}  // namespace
