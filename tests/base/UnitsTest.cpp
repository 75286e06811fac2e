#include "base/TUnidades.h"

#include <gtest/gtest.h>

#include <map>

namespace {

using m = TEnumTipoMagnitudes;
using u = TEnumUnidades;

std::map<m, u> elegidas;

struct TUnidadesTest : testing::Test {
    void SetUp() override {
        elegidas.clear();
        Unidades.Lee_Elegida = [](m magnitud) -> int {
            return elegidas.count(magnitud) ? elegidas[magnitud] : -1;
        };
        Unidades.Guarda_Elegida = [](m magnitud, u unidad) { elegidas[magnitud] = unidad; };
    }
    void TearDown() override {
        Unidades.Lee_Elegida = nullptr;
        Unidades.Guarda_Elegida = nullptr;
    }
};

TEST_F(TUnidadesTest, Converts) {
    const struct {
        m magnitud;
        double v;
        u de;
        double esperado;
        u a;
    } casos[] = {
        {MAG_Altitud, 100, UNI_Pie, 30.48, UNI_Metro},
        {MAG_Distancia, 26.2188, UNI_Milla, 42.195, UNI_Kilometro},
        {MAG_Distancia, 1, UNI_Milla_Nautica, 1853.32, UNI_Metro},
        {MAG_Velocidad, 36, UNI_Kilometro_Hora, 10, UNI_Metro_Segundo},
        {MAG_Velocidad, 5, UNI_Minuto_Kilometro, 12, UNI_Kilometro_Hora},
        {MAG_Velocidad, 12, UNI_Kilometro_Hora, 5, UNI_Minuto_Kilometro},
        {MAG_Velocidad, 0.000001, UNI_Metro_Segundo, 0, UNI_Minuto_Kilometro},
        {MAG_Temperatura, 212, UNI_Fahrenheit, 100, UNI_Celsius},
        {MAG_Temperatura, 0, UNI_Celsius, 273.15, UNI_Kelvin},
        {MAG_Temperatura, 273.15, UNI_Kelvin, 32, UNI_Fahrenheit},
        {MAG_Angulo, 180, UNI_Grado, 3.14159265, UNI_Radian},
        {MAG_Area, 1, UNI_Kilometro2, 1e6, UNI_Metro2},
    };
    for (const auto& c : casos)
        EXPECT_NEAR(Unidades.Convierte(c.v, c.magnitud, c.de, c.a), c.esperado, 1e-3 + c.esperado * 1e-5);
}

TEST_F(TUnidadesTest, FollowsTheUsersChoice) {
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_Velocidad), "km/h");
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_Velocidad, true), "m/s");
    Unidades.Cambia_Default_Unit(MAG_Altitud, Unidades.Busca_Unidad("FT"));
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Altitud), UNI_Pie);
    EXPECT_NEAR(Unidades.Convierte_a_Usuario(304.8, MAG_Altitud), 1000, 1e-9);
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(1000, MAG_Altitud), 304.8, 1e-9);
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(1, MAG_Altitud, UNI_Kilometro), 1000, 1e-9);
    elegidas[MAG_Altitud] = UNI_Kelvin;  // a damaged setting
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Altitud), UNI_Metro);

    VectorS<DString> lista;
    Unidades.Rellena_Lista_Combo(lista, MAG_Temperatura);
    ASSERT_EQ(lista.Numero(), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(Unidades.Unidad_Lista(MAG_Temperatura, i), Unidades.Busca_Unidad(lista[i]));
}

TEST_F(TUnidadesTest, MapScalesAreMetresAPixelOrARatio) {
    EXPECT_STREQ(Unidades.Nombre_Unidad_Mag(MAG_Escala_Mapa), "m/pix");
    EXPECT_EQ(Unidades.Convierte_a_Usuario(2.5, MAG_Escala_Mapa), 2.5);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Escala_Mapa), 0);
    Unidades.Cambia_Default_Unit(MAG_Escala_Mapa, Unidades.Busca_Unidad("1:XXX.XXX"));
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Escala_Mapa), UNI_Escala_Mapa);
    EXPECT_NEAR(Unidades.Convierte_a_Usuario(2.5, MAG_Escala_Mapa), 25000, 1e-6);
    EXPECT_NEAR(Unidades.Convierte_a_Metrico(50000, MAG_Escala_Mapa), 5, 1e-9);
}

TEST_F(TUnidadesTest, KnowsHowToShowEachMagnitude) {
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Altitud), 0);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Distancia), 3);
    EXPECT_EQ(Unidades.Decimales_Display(MAG_Velocidad), 1);
    EXPECT_EQ(Unidades.Cifras_Display(MAG_Angulo), 3);
    EXPECT_EQ(Unidades.Cifras_Display(MAG_Altitud), 0);
    EXPECT_TRUE(Unidades.IsMagnitudeString(MAG_Path));
    EXPECT_FALSE(Unidades.IsMagnitudeString(MAG_Fecha));
    EXPECT_EQ(Unidades.Unidad_Internacional(m(99)), UNI_Nula);
    EXPECT_EQ(Unidades.Unidad_Standard_IGC(MAG_Radio), UNI_Kilometro);
    EXPECT_EQ(Unidades.Unidad_Standard_IGC(MAG_Temperatura), UNI_Kelvin);
    EXPECT_STREQ(Unidades.Nombre_Unidad(UNI_Escala_Mapa), "");
    EXPECT_STREQ(Unidades.Nombre_Unidad(UNI_Escala_Mapa, true), "1:XXX.XXX");
    EXPECT_STREQ(Unidades.Nombre_Unidad(u(999)), "");
    EXPECT_EQ(Unidades.Busca_Unidad("parsec"), UNI_Nula);
    DString t;
    Unidades.Nombre_Mag(MAG_Porcentaje, t);
    EXPECT_STREQ(t, "Porcentage");
}

TEST_F(TUnidadesTest, WritesAndReadsLengths) {
    const struct {
        double metros;
        bool pequenyas;
        int redondeo;
        const char* texto;
    } casos[] = {
        {12345.6, true, 0, "12.35 km"},
        {1234.56, true, 0, "1235 m"},
        {1234.56, false, 0, "1.235 km"},
        {5400, false, 1, "5 km"},
        {880, true, 1, "1000 m"},
        {17, true, 1, "15 m"},
        {0, true, 1, "0 m"},
    };
    for (const auto& c : casos) {
        double v = c.metros;
        u unidad;
        DString t;
        Unidades.Convierte_a_Longitud_Oportuna(v, unidad, t, c.pequenyas, c.redondeo, true);
        EXPECT_STREQ(t, c.texto);
        if (!c.redondeo) {
            EXPECT_NEAR(Unidades.Convierte(v, MAG_Distancia, unidad, UNI_Metro), c.metros, 1e-6);
        }
    }
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitud, "12 ft"), 3.6576, 1e-9);
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitud, " 12.5m "), 12.5, 1e-9);
    EXPECT_NEAR(Unidades.Lee_String_Unit(MAG_Altitud, "-3"), -3, 1e-9);
}

}  // namespace
