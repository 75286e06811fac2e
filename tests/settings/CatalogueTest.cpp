/*
 * Holds the settings against a table in settings.tsv: their defaults, what a restart keeps, and
 * what starts afresh. Settings reads the table into rows, and Check compares the program's current
 * text for a row with an expected one, by the row's type. Types that begin with r, other than
 * recent, have a default for each pair of mode and vehicle, eight in all, so they are checked once
 * per profile.
 */
#include <cmath>
#include <set>
#include <sstream>

#include "support/WithSettings.h"

namespace {

struct Setting {
    std::string sec, clave, tipo, defecto;
    // Set from marks after the type: '-' clears `saved`, '=' sets `same`, which gives a mode's
    // vehicles the default of its first.
    bool saved = true, same = false;
};

std::vector<Setting> Settings() {
    std::vector<Setting> v;
    std::ifstream f(TEST_FIXTURES "/settings.tsv");
    for (std::string linea; std::getline(f, linea);) {
        if (linea[0] == '#') continue;
        std::istringstream campos(linea);
        Setting a;
        for (std::string* t : {&a.sec, &a.clave, &a.tipo, &a.defecto}) std::getline(campos, *t, '\t');
        // The '-' is taken off first, so the marks have to be written as "rint=-"; in "rint-=" the
        // '-' would stay in the type.
        if (a.tipo.ends_with('-')) a.saved = false, a.tipo.pop_back();
        if (a.tipo.ends_with('=')) a.same = true, a.tipo.pop_back();
        // Turns the two UTF-8 bytes of the sign into its single Latin-1 byte, 272 in octal.
        for (size_t i = 0; (i = a.defecto.find("º", i)) != a.defecto.npos;) a.defecto.replace(i, 2, "\272");
        v.push_back(a);
    }
    return v;
}

// What the program should read for a text of the table.
void Check(const Setting& a, const std::string& expected) {
    SCOPED_TRACE(a.sec + " " + a.clave + " = " + expected);
    const std::string valor = Value(a.sec.c_str(), a.clave.c_str());
    // Numbers are compared by value, as their spelling may differ: "0x00123456" and "123456" are
    // the same colour.
    if (a.tipo == "bool")
        EXPECT_EQ(valor, expected == "true" || expected == "1" ? "1" : "0");
    else if (a.tipo == "color")
        EXPECT_EQ(std::stoul(valor, nullptr, 16), std::stoul(expected, nullptr, 16));
    else if (a.tipo == "float" || a.tipo == "rfloat" || a.tipo == "span")
        EXPECT_FLOAT_EQ(std::stof(valor), std::stof(expected));
    else if (a.tipo == "rint")
        EXPECT_EQ(valor, std::to_string(std::stoi(expected)));
    else
        EXPECT_EQ(valor, expected);
}

// The eight values of a default; one alone stands for all.
std::vector<std::string> Split(const std::string& linea, char separator) {
    std::vector<std::string> v;
    std::istringstream f(linea);
    // getline drops an empty field at the end, and an empty text gives no values, which the
    // caller's count of eight catches.
    for (std::string t; std::getline(f, t, separator);) v.push_back(t);
    if (v.size() == 1) v.resize(8, v[0]);
    return v;
}

// The number of ports and the profile in use say how others are read.
bool Try(const Setting& a) {
    return a.saved && a.clave != "total_puertos" && a.clave != "Vehicle_Type" &&
           a.clave != "XX_OffRoadOnRoadMode" && a.clave != "UseProfiles";
}

class Catalogue : public WithSettings {};

TEST_F(Catalogue, EverySettingHasItsDefault) {
    std::set<std::string> secciones;
    const auto settings = Settings();
    ASSERT_EQ(settings.size(), 803u);
    for (const Setting& a : settings) {
        secciones.insert(a.sec);
        // "recent" begins with r too but has a single default, hence the exception.
        if (a.saved && (a.tipo[0] != 'r' || a.tipo == "recent")) Check(a, a.defecto);
    }
    EXPECT_EQ(secciones.size(), 38u);
    for (int profile = 0; profile < 8; ++profile) {
        const int modo = profile / 4, vehicle = profile % 4;
        Config->TiempoReal.XX_OffRoadOnRoadMode = modo;
        Config->TiempoReal.Vehicle_Type = vehicle;
        for (const Setting& a : settings) {
            if (a.tipo[0] != 'r' || a.tipo == "recent" || a.clave == "Vehicle_Type") continue;
            const auto values = Split(a.defecto, a.tipo == "rstr" ? '|' : ',');
            ASSERT_EQ(values.size(), 8u) << a.clave;
            // Profile 6 is mode 1, vehicle 2, and reads values[6]; with `same` it reads values[4].
            Check(a, values[modo * 4 + (a.same ? 0 : vehicle)]);
        }
    }
}

TEST_F(Catalogue, EverySettingSurvivesARestart) {
    // at() throws for a type without a sample, so a new type in the table needs one here.
    const std::map<std::string, std::string> muestras = {{"int", "77"},
                                                         {"bool", "1"},
                                                         {"float", "0.25"},
                                                         {"color", "0x00123456"},
                                                         {"str", "a=b; ñ,\"c\""},
                                                         {"crypt", "s3cr3t"},
                                                         {"time", "2024-02-29 23:59:58"},
                                                         {"span", "90"},
                                                         {"coord", "A,1ºN,2ºE"},
                                                         {"font", "-20,33,0,0,Serif"},
                                                         {"dirs", "/a;/b"},
                                                         {"recent", "x,,,,,,,,,"},
                                                         {"rint", "5"},
                                                         {"rfloat", "0.5"},
                                                         {"rstr", "green"}};
    const auto settings = Settings();
    for (const Setting& a : settings) {
        // A sample equal to the default would pass even if nothing was saved, so bools that
        // default to true get "0".
        const std::string show = a.tipo == "bool" && a.defecto == "true" ? "0" : muestras.at(a.tipo);
        if (!Try(a)) continue;
        EXPECT_TRUE(Config->SetValorStr(a.sec.c_str(), a.clave.c_str(), show.c_str())) << a.clave;
    }
    InitSettings();
    // The sample of the crypt type must not stand in the file as plain text.
    EXPECT_EQ(Ini().find("s3cr3t"), std::string::npos);
    for (const Setting& a : settings) {
        if (!Try(a)) continue;
        const bool comesBack = a.clave != "Pintar_en_BitmapBase" && a.clave != "DropBoxPass";
        const std::string show = a.tipo == "bool" && a.defecto == "true" ? "0" : muestras.at(a.tipo);
        Check(a, comesBack ? show : a.defecto);
    }
}

TEST_F(Catalogue, SomeBeginAnewAtEachStart) {
    InitSettings(
        "[Mapa]\nPintar_en_BitmapBase=0\nMaximum_MegaRAM_Cache_Maps_v25=5000\nDraw_Map_File_Tiles=1\n"
        "[GPRS]\nGPRS_Sending_Enabled=1\n[Play]\nEnviar_Pos_Animacion=1\nVirtual_Partner_Mode=2\n");
    EXPECT_TRUE(Config->Mapa.Pintar_en_BitmapBase);
    EXPECT_FALSE(Config->Mapa.Draw_Map_File_Tiles || Config->GPRS.GPRS_Sending_Enabled ||
                 Config->Play.Enviar_Pos_Animacion);
    EXPECT_EQ(Config->Play.Virtual_Partner_Mode, 0);
    EXPECT_NE(Ini().find("Virtual_Partner_Mode=0"), std::string::npos);
    auto& cache = Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25;
    EXPECT_EQ(cache, 5000);  // only what is assigned is limited
    // Through the reference, assignment keeps the value within 0 to 1000.
    cache = 6000;
    EXPECT_EQ(cache, 1000);
    cache = -3;
    EXPECT_EQ(cache, 0);
    Config->ReInit();
    // True after the start in spite of the 0 in the file, then false after ReInit.
    EXPECT_FALSE(Config->Mapa.Pintar_en_BitmapBase);
}

}  // namespace
