/*
 * Checks the lists that TCacheBMP fills for choosing icons and pen styles: their order, numbers,
 * shown names and pictures. The symbols are copied into the test's data folder first, because the
 * lists are read from there, and each entry is reduced to one line of text for comparing.
 */
#include <gtest/gtest.h>

#include "drawing/TStandardIDCStyles.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/TValCampo.h"
#include "support/WithTexts.h"

namespace {

class IconLists : public WithTexts {
protected:
    void SetUp() override {
        WithTexts::SetUp();
        std::filesystem::copy(BUILD_DATA "/symbols", datos / "symbols",
                              std::filesystem::copy_options::recursive);
        Config->Crea_Carpetas(false);
    }
    // "number text", "!" behind those with a picture
    static std::string Line(const TValCampo& v) {
        return std::to_string(v.AsInteger()) + " " + v.texto.c_str() + (v.dib ? "!" : "");
    }

    TCacheBMP cache;
    VectorP<TValCampo> lista;
};

TEST_F(IconLists, OfWaypointsBeginWithTheRecentOnes) {
    // Added oldest first, so the list must show them the other way round: Marina, own, Summit.
    for (const char* nombre : {"Summit.png", "/mine/own.png", "Marina"})
        Config->Files.Recent_Symbols.Nuevo_Archivo(nombre);
    const int n = cache.Get_Lista_Iconos_Wpts(lista, false, true);
    const char* const beginning[] = {"0 No icon",        "1 Marina", "2 own", "3 Summit",
                                     "0 --------------", "1 0!",     "2 1!"};
    for (int i = 0; i < 7; i++) EXPECT_EQ(Line(lista[i]), beginning[i]);
    // Five entries come before the symbols of the pack, but only four of them are counted, so n is
    // one less than the size of the list.
    EXPECT_EQ(n, lista.Numero() - 5 + 4);
    EXPECT_GT(n, 200);

    lista.Vacia();
    // Asks for full paths this time: a symbol of the pack carries the path of its zip file, the
    // user's own picture keeps the path it had.
    cache.Get_Lista_Iconos_Wpts(lista, true, true);
    const std::string pack = (datos / "symbols/varnogps.zip/").string();
    EXPECT_EQ(Line(lista[1]), "1 " + pack + "Marina");
    EXPECT_EQ(Line(lista[2]), "2 /mine/own.png");
    EXPECT_EQ(Line(lista[5]), "1 " + pack + "0.png!");

    // What a receiver knows only by its number is drawn, but not offered.
    for (const TValCampo& v : lista) EXPECT_FALSE(v.texto.strstr("/__") >= 0) << v.texto.c_str();
    EXPECT_TRUE(cache.Carga_DIB_searching("__8192", false));
}

TEST_F(IconLists, NamesAreInTheUsersLanguage) {
    const struct {
        const char *icon, *english, *spanish;
    } cases[] = {{"Campground", "Campground", "Camping"},
                 {"Letter A-Green", "Green Letter A", "Letra verde A"},
                 {"/mine/own.png", "own", "own"}};
    for (const auto& c : cases) {
        const auto shown = [&] { return cache.ShownName(c.icon, cache.Carga_DIB_searching(c.icon, false)); };
        EXPECT_EQ(shown(), c.english);
        // The name must follow the language at once, with the same cache. A picture of the user's
        // own has no translation and keeps its file name. English is restored for the next row.
        TIdiomaDef::Cambia_Idioma(1);
        EXPECT_EQ(shown(), c.spanish);
        TIdiomaDef::Cambia_Idioma(0);
    }
}

TEST_F(IconLists, OfOtherThings) {
    EXPECT_EQ(cache.Get_Lista_Iconos_Pointers(lista, false), 5);
    EXPECT_EQ(Line(lista[0]), "1 arrow!");  // "Blue Arrow"

    lista.Vacia();
    int n = cache.Get_Lista_Iconos_Tracks(lista, false);
    EXPECT_EQ(n, lista.Numero());
    EXPECT_EQ(Line(lista[0]), "0 No icon");
    EXPECT_EQ(Line(lista[1]), "0 Bike");

    lista.Vacia();
    n = cache.Get_Lista_Iconos_PuntTracks(lista, false);
    EXPECT_EQ(n, lista.Numero() - 1);

    lista.Vacia();
    const DString pointers = (datos / "symbols/movingmap.zip").c_str();
    EXPECT_EQ(cache.Get_Lista_Iconos(pointers, lista, false, true), 5);  // nothing was used yet
    EXPECT_EQ(lista.Numero(), 5);
    EXPECT_EQ(cache.Get_Lista_Iconos("/nowhere", lista, false, false), 0);

    // The textures must be loaded before the pen styles can be listed; they are global and are
    // released at the end.
    TCacheBMP::LeeTexturasIDC();
    n = cache.Get_Lista_PenStyles(lista, true);
    EXPECT_EQ(n, lista.Numero());
    EXPECT_EQ(Line(lista[0]), "-1 Not set");
    EXPECT_EQ(Line(lista[1]), "0 Solid");
    EXPECT_EQ(Line(lista[2]), "1 Dashes!");
    // Numbers are not positions: entry 2 has number 1, but entry 13 has 14.
    EXPECT_EQ(Line(lista[13]), "14 Round dots!");
    StandardIDCStyles.Deletea();
}

}  // namespace
