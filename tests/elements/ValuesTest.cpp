/*
 * These tests follow a field value from number to text and back, then through merging, sorting,
 * lists and painting. The field code decides the rule that applies, so Elemento answers the same
 * number and text for whatever field is asked. Numbers to be shown go in as international units
 * and are converted on the way to text. Default units, language and driving mode are shared
 * settings: a test that depends on one sets it before formatting, and loops that switch the
 * language put English back at the end of each round.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "base/DecimalMark.h"
#include "drawing/IDC.h"
#include "drawing/TStandardIDCStyles.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/SortElements.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/TCampos.h"
#include "geo/positions/TPuntoCoord.h"
#include "support/WithTexts.h"

namespace {

class Values : public WithTexts {
protected:
    static std::string Texto(int campo, double valor, int unidad = 0, bool con_unidad = false) {
        // The text starts as "kept" so that a field without a numeric format can be recognised:
        // its text comes out untouched, while other fields overwrite it, be it with an empty
        // string.
        TValCampo v(valor, "kept", nullptr);
        v.unidad = unidad;
        TParamsRetValCampo p{.con_unidad = con_unidad};
        TElementoGPS::Prepara_String_Campo_S(TEnumCampo(campo), v, p, Magnitud_Campo(TEnumCampo(campo)));
        return v.texto.c_str();
    }
};

// An element that answers one number and one text for every field.
struct Elemento : TElementoGPS {
    double valor;
    DString texto;
    TPuntoCoord place;
    // Without a place CoordPtr answers null, which lets the sorting test mix elements that have
    // coordinates with one that has none.
    bool withPlace = false;

    explicit Elemento(double valor, const char* texto = "")
        : TElementoGPS(OBJ_Other, nullptr), valor(valor), texto(texto) {}
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo& p) override {
        // Number and raw text are filled in first, because Prepara_String_Campo works on `v` in
        // place and may replace the text.
        v.valor = valor;
        v.texto = texto;
        Prepara_String_Campo(campo, v, p);
        return true;
    }
    TPuntoCoord* CoordPtr(int) override { return withPlace ? &place : nullptr; }
};

TEST_F(Values, AreWrittenInTheUsersUnits) {
    struct Case {
        int campo;
        double valor;
        int unidad;
        const char* texto;
    };
    // Distances of field 112 get four figures, with at most one decimal in metres: 12341 m is
    // 12.34 km and 5.25 m is 5.3. The number of decimals is chosen by the rounded value: 9999.7 m
    // is 9.9997 km, which becomes 10.00 and not 10.000. Field 300 is coarser, 551 becoming 600 and
    // 123 becoming 120, and it goes over to kilometres at 1500 even when metres are asked for.
    const Case cases[] = {
        {112, 1234.5, UNI_Metre, "1235"},  // four figures
        {112, 12341, UNI_Kilometre, "12.34"},
        {112, 5.25, UNI_Metre, "5.3"},
        {112, 127010, UNI_Kilometre, "127.0"},  // also when the last one is 0
        {112, 9999.7, UNI_Kilometre, "10.00"},
        {CAMPO_TrackArea, 1270000, UNI_Hectare, "127.0"},
        {CAMPO_DistanceFromPreviousPoint, 0.75, UNI_Metre, "0.8"},
        {10, -0.7, UNI_MetrePerSecond, "-0.7"},
        {10, -1.52, UNI_MetrePerSecond, "-1.5"},
        {3, 2.9, UNI_KilometrePerHour, "10"},
        {3, 3, UNI_KilometrePerHour, "11"},
        {CAMPO_TrackPace, 2.5, UNI_MinutePerKilometre, "6:40"},
        {300, 551, UNI_Metre, "600"},  // something ahead
        {300, 1500, UNI_Metre, "1.5"},
        {300, 123, UNI_Metre, "120"},
        {83, 90, UNI_Hour, "90"},
        {83, 3600, UNI_Hour, "60"},
        {16, 45.7 * M_PI / 180, 0, "045"},
        {5, 0.5, 0, "No"},
        {5, 1, 0, "Yes"},
        {701, 7, 0, "kept"},
        {24, 7, 0, "kept"},
        {112, NAN, UNI_Metre, ""},
    };
    // Other rules in the table: 2.9 m/s is 10.44 km/h and shows 10, while 3 m/s is 10.8 and shows
    // 11. A pace of 2.5 m/s takes 400 s per kilometre, so 6:40. The angle of 45.7 degrees is cut,
    // not rounded, to 045. NAN gives an empty text.
    for (const Case& c : cases)
        EXPECT_EQ(Texto(c.campo, c.valor, c.unidad), c.texto) << c.campo << " " << c.valor;
    // With unit 0 the field picks its own unit by size, so the suffix has to change along with the
    // number.
    EXPECT_EQ(Texto(300, 123, 0, true), "120 m");
    EXPECT_EQ(Texto(300, 1500, 0, true), "1.5 km");
    EXPECT_EQ(Texto(112, 12000, UNI_Kilometre, true), "12.00 km");
}

TEST_F(Values, OfWaysAndDepthsFollowTheirUnitAndShortOnesAreInMetres) {
    struct Case {
        TEnumUnidades ofUser;
        double metres;
        const char* text;
        TEnumCampo field = CAMPO_NavDistanceToRoute;
    };
    // Short ways are shown in metres or feet, longer ones in the user's unit with two figures. In
    // nautical miles of 1852 m, 1845 m is 0.996 and rounds to 1.0, while 1840 m is 0.9935 and
    // stays 0.99. In kilometres 960 m already reads 1.0 km, whereas 940 m reads 900 m. Leg
    // distances keep more places, so 2000 m is 1.243 mi there and 1.2 mi for the next point.
    for (const Case& c : {Case{UNI_NauticalMile, 9, "9 m"},
                          {UNI_NauticalMile, 409, "400 m"},
                          {UNI_NauticalMile, 2040, "1.1 nm"},  // as many places all the way
                          {UNI_NauticalMile, 1860, "1.0 nm"},
                          {UNI_NauticalMile, 1845, "1.0 nm"},
                          {UNI_NauticalMile, 1840, "0.99 nm"},
                          {UNI_NauticalMile, 1000, "0.54 nm"},
                          {UNI_NauticalMile, 34, "34 m", CAMPO_NavDistanceToDestination},
                          {UNI_Kilometre, 203, "200 m", CAMPO_NavDistanceToDestination},
                          {UNI_Metre, 203, "200 m", CAMPO_NavDistanceToNextPoint},
                          {UNI_Kilometre, 680, "700 m", CAMPO_NavDistanceToDestination},
                          {UNI_Metre, 680, "700 m", CAMPO_NavDistanceToNextPoint},
                          {UNI_Mile, 30.48, "100 ft"},
                          {UNI_Metre, 1500, "1.5 km"},
                          {UNI_Metre, 1000, "1.0 km"},
                          {UNI_Kilometre, 960, "1.0 km"},  // not 1000 m after 1.0 km
                          {UNI_NauticalMile, 1848, "1.0 nm"},
                          {UNI_NauticalMile, 1835, "0.99 nm"},
                          {UNI_Kilometre, 940, "900 m"},
                          {UNI_NauticalMile, 3, "3 m", CAMPO_TrackPositionError},
                          {UNI_NauticalMile, 3, "3 m", CAMPO_GridCellSize},
                          {UNI_Mile, 2000, "1.2 mi", CAMPO_NavDistanceToNextPoint},
                          {UNI_Mile, 2000, "1.243 mi", CAMPO_LegDistanceFromPreviousWaypoint},
                          {UNI_Kilometre, 350, "350.0 m", CAMPO_LegDistanceFromPreviousWaypoint},
                          {UNI_Mile, 0, "0.0 ft", CAMPO_LegDistanceFromPreviousWaypoint},
                          {UNI_Foot, 5, "16.4 ft", CAMPO_SeaDepth},
                          {UNI_Metre, 5, "5.0 m", CAMPO_SeaDepth}}) {
        const TEnumTipoMagnitudes magnitude = Magnitud_Campo(c.field);
        // The unit is set for the magnitude under which the field is shown, which may differ from
        // the field's own. The setting outlasts the round, so each case sets the one it needs.
        Unidades.Cambia_Default_Unit(MagnitudeShown(c.field, magnitude), c.ofUser);
        TValCampo v(c.metres, "", nullptr);
        FieldFormat(c.field, magnitude, {.con_unidad = true}).Format(v);
        EXPECT_STREQ(v.texto, c.text);
        // Rounding touches the text alone: 409 m reads "400 m", but converting the value back
        // still gives 409.
        EXPECT_NEAR(InInternationalUnit(c.field, v), c.metres, 1e-6);  // what alarms compare
    }
    // 5460 m would otherwise have a decimal; in this mode it is rounded to the nearest whole
    // kilometre, also for a user whose unit is the metre.
    Config->TiempoReal.XX_OffRoadOnRoadMode = 1;  // a driver reads whole ones: the nearest
    for (const TEnumUnidades ofUser : {UNI_Kilometre, UNI_Metre}) {
        Unidades.Cambia_Default_Unit(MAG_Distance, ofUser);
        TValCampo v(5460, "", nullptr);
        FieldFormat(CAMPO_NavDistanceToDestination, MAG_Distance, {.con_unidad = true}).Format(v);
        EXPECT_STREQ(v.texto, "5 km");
    }
}

TEST_F(Values, AreTypedWithAnyUnit) {
    // The result is in the field's current unit, whatever unit was typed: "2h" gives 120 minutes
    // and "1500 m" gives 1.5 km. A bare "7" is taken to be in that unit already. A pace typed for
    // a speed is inverted: 5.5 minutes per kilometre is 60 / 5.5, about 10.9 km/h.
    for (const auto& [field, magnitude, text, value] :
         {std::tuple(CAMPO_MapReloadEvery, MAG_Duration, "10 min", 10.),
          {CAMPO_MapReloadEvery, MAG_Duration, "2h", 120},
          {CAMPO_TrackDistance, MAG_Distance, "1500 m", 1.5},
          {CAMPO_TrackDistance, MAG_Distance, "2,5 km", 2.5},
          {CAMPO_TrackDistance, MAG_Distance, "7", 7},
          {CAMPO_TrackPace, MAG_Speed2, "5:30 min/km", 60 / 5.5}})
        EXPECT_FLOAT_EQ(TypedNumber(text, field, magnitude).valor, value) << text;
    // Once the pace itself is the user's unit, the same text is no longer inverted: 5 minutes 30
    // seconds is 5.5.
    Unidades.Cambia_Default_Unit(MAG_Speed2, UNI_MinutePerKilometre);
    EXPECT_EQ(TypedNumber("5:30", CAMPO_TrackPace, MAG_Speed2).valor, 5.5);
    // A name has no magnitude, so its text stays whole even when it holds digits, a colon or a
    // unit.
    for (const char* text : {"Day 2: up", "5:30 min/km"})
        EXPECT_STREQ(TypedNumber(text, CAMPO_WaypointName, MAG_None).texto, text);
}

TEST_F(Values, OfAltitudesAreTypedWithTheThousandsOfTheLanguage) {
    constexpr int kEnglish = 0, kSpanish = 1;
    // One mark followed by three digits is ambiguous: "1.890 m" is 1.89 in English and 1890 in
    // Spanish, and "1,890" the reverse. With both marks present, as in "1.890,5", the last one is
    // the decimal mark in either language. "987.123" and "0.500" stay decimals even in Spanish.
    for (const auto& [text, english, spanish] : {std::tuple("1.890 m", 1.89, 1890.),
                                                 {"1,890", 1890, 1.89},
                                                 {"1.890,5", 1890.5, 1890.5},
                                                 {"987.123", 987.123, 987.123},
                                                 {"0.500", 0.5, 0.5},
                                                 {"12,5", 12.5, 12.5}}) {
        EXPECT_TRUE(StartsNumber(text, MAG_Altitude));
        EXPECT_DOUBLE_EQ(TypedNumber(text, CAMPO_WaypointAltitude, MAG_Altitude).valor, english) << text;
        TIdiomaDef::Cambia_Idioma(kSpanish);
        EXPECT_DOUBLE_EQ(TypedNumber(text, CAMPO_WaypointAltitude, MAG_Altitude).valor, spanish) << text;
        // Reading a mark as thousands is a rule for altitudes; the same text typed as a distance
        // must not become 1890.
        EXPECT_NE(TypedNumber(text, CAMPO_TrackDistance, MAG_Distance).valor, 1890) << text;
        // English must be back before the next round, whose first check expects the English
        // reading.
        TIdiomaDef::Cambia_Idioma(kEnglish);
    }
}

TEST_F(Values, HaveTheDecimalMarkOfTheLanguageButForPrograms) {
    constexpr int kEnglish = 0, kSpanish = 1;
    struct Case {
        int campo;
        double valor;
        int unidad;
        const char *english, *spanish;
    };
    for (const Case& c : {Case{112, 4001.2, UNI_Kilometre, "4.001 km", "4,001 km"},
                          {112, 12341, UNI_Kilometre, "12.34 km", "12,34 km"},
                          {10, -1.52, UNI_MetrePerSecond, "-1.5 m/s", "-1,5 m/s"},
                          {300, 1500, 0, "1.5 km", "1,5 km"},
                          {300, 551, 0, "600 m", "600 m"}}) {
        EXPECT_EQ(Texto(c.campo, c.valor, c.unidad, true), c.english);
        TIdiomaDef::Cambia_Idioma(kSpanish);
        const std::string shown = Texto(c.campo, c.valor, c.unidad, true);
        EXPECT_EQ(shown, c.spanish);
        // Text with a decimal comma has to be read back as the same number as its English form.
        EXPECT_EQ(Datof(shown.c_str(), true), Datof(c.english, true));
        TValCampo stored;
        Elemento(c.valor).Retorna_Val_Campo_Global1(TEnumCampo(c.campo), stored, true, false);
        // Values fetched for storage keep the point even while the language is Spanish, so stored
        // files don't depend on it. Here strchr gives an index, with -1 for not found.
        EXPECT_EQ(stored.texto.strchr(','), -1) << stored.texto.c_str();
        // A point is replaced just where it stands between two digits, so the one after "No" and
        // the one before "5" stay.
        EXPECT_STREQ(WithDecimalMark("No. 2.5 m x .5"), "No. 2,5 m x .5");
        {
            // While this object lives, figures are written with a point whatever the language. The
            // inner block ends its effect before the next round.
            const FiguresForPrograms plain;
            EXPECT_EQ(Texto(c.campo, c.valor, c.unidad, true), c.english);
        }
        TIdiomaDef::Cambia_Idioma(kEnglish);
    }
}

TEST_F(Values, KeepTheNumberThatTheTextRounds) {
    TValCampo v(551, "", nullptr);
    v.unidad = UNI_Metre;
    FieldFormat(TEnumCampo(300), MAG_Distance, {}).Format(v);
    // The text of this field is rounded to 600, but the number must survive as it was.
    EXPECT_EQ(v.valor, 551);
    v = TValCampo(10, "", nullptr);  // typed in km/h
    Unidades.Cambia_Default_Unit(MAG_Speed, UNI_KilometrePerHour);
    // A typed number carries no unit of its own, so it is taken in the default unit set just
    // above: 10 km/h / 3.6 = 2.7778 m/s. The unit stored with it changes too, or the value would
    // be converted twice.
    v.Cambia_Unidades_SI(TEnumCampo(3));
    EXPECT_NEAR(v.valor, 2.7778, 0.0001);
    EXPECT_EQ(v.unidad, UNI_MetrePerSecond);
}

TEST_F(Values, OfSeveralElementsMerge) {
    struct Case {
        int tipo;
        double a, b;
        const char *ta, *tb;
        bool comun;
        const char* stays;
    };
    // `tipo` decides what is compared. With 16 the numbers are rounded first, so 5.2 and 4.9 agree
    // while 5 and 6 don't. With 4 the text counts and with 1 the number; a difference empties the
    // text. With 2 the values always pass as common in this table, and the first text stays.
    const Case cases[] = {{16, 5.2, 4.9, "x", "y", true, "x"}, {16, 5, 6, "x", "y", false, "x"},
                          {4, 1, 2, "a", "a", true, "a"},      {4, 1, 1, "a", "b", false, ""},
                          {1, 1, 1.1, "1", "1", false, ""},    {2, 1, 2, "a", "b", true, "a"}};
    for (const Case& c : cases) {
        TValCampo a(c.a, c.ta, nullptr), b(c.b, c.tb, nullptr);
        a.tipo = c.tipo;
        EXPECT_EQ(Fusiona_ValCampos(a, b), c.comun);
        EXPECT_STREQ(a.texto, c.stays);
        // Merging the result with itself gives the same answer, so a difference once found is
        // remembered in `a` and isn't undone by later elements that agree.
        EXPECT_EQ(Fusiona_ValCampos(a, a), c.comun);
    }
}

TEST_F(Values, SortElements) {
    Elemento one(10, "b"), two(9, "C"), three(NAN, "a");
    const auto orden = [&](int campo, int sentido, const TPuntoCoord* centro = nullptr) {
        // The list refers to elements on the stack that are sorted again by each call, so it must
        // not own them.
        VectorP<TElementoGPS> lista(10, 10, false);
        for (TElementoGPS* e : {&one, &two, &three}) lista.Anyade(e);
        Sort_VectorP_ElementosGPS(lista, TEnumCampo(campo), sentido, centro);
        std::string t;
        for (TElementoGPS& e : lista) t += static_cast<Elemento&>(e).texto;
        return t;
    };
    // Names are compared without regard to case; by plain character codes "C" would come before
    // "a".
    EXPECT_EQ(orden(2701, 1), "abC");  // a name
    EXPECT_EQ(orden(2701, -1), "Cba");
    // The numbers are 10, 9 and NAN for b, C and a. The element without a number comes last in
    // both directions, as the descending line below shows too.
    EXPECT_EQ(orden(16, 1), "Cba");  // an angle
    EXPECT_EQ(orden(112, -1), "bCa");
    TPuntoCoord centro;
    centro.SetDegrees(2, 41);
    two.withPlace = three.withPlace = true;
    two.place.SetDegrees(2.1, 41);
    three.place.SetDegrees(2, 42);
    // C lies a tenth of a degree from the centre and a one degree; b has no place and counts as
    // the farthest. So it is last when ascending and, unlike NAN above, first when descending.
    EXPECT_EQ(orden(713, 1, &centro), "Cab");
    EXPECT_EQ(orden(713, -1, &centro), "baC");
}

TEST_F(Values, CanBeChosenFromLists) {
    Elemento e(TColoresIG::Black.color);
    VectorP<TValCampo> lista;
    EXPECT_TRUE(e.Get_Lista_Campo(nullptr, TEnumCampo(709), lista));
    EXPECT_STREQ(lista[0].texto, "Transparent");
    // "Transparent" is put before the predefined colours, hence the one extra entry.
    EXPECT_EQ(lista.Numero(), 1 + TColoresIG::num_colores_predeterminados);
    TValCampo v(0xFFFFFF, "", nullptr);
    EXPECT_TRUE(e.GetValorStringCampo(TEnumCampo(709), v));
    EXPECT_STREQ(v.texto, "Transparent");
    v = TValCampo(7.9, "n", nullptr);
    EXPECT_FALSE(e.GetValorStringCampo(TEnumCampo(112), v));
    // This field has no list to look in, so the answer is false and the number, cut from 7.9 to 7,
    // is appended to the text that was there.
    EXPECT_STREQ(v.texto, "n7");
    EXPECT_FALSE(e.Hay_Lista_Campo(TEnumCampo(2711)));
}

TEST_F(Values, SumUpInOneLine) {
    Elemento e(12000);
    TCampos c;
    c << "112,1304";
    DString t;
    Unidades.Cambia_Default_Unit(MAG_Distance, UNI_Kilometre);
    e.Obten_String_Campos(t, c, true);
    // Both fields get the same 12000 from the element: the first is formatted as a distance in
    // kilometres, the second as a plain number.
    EXPECT_STREQ(t, "Distance: 12.00 km  #: 12000   ");
}

TEST_F(Values, ArePaintedAsSamples) {
    TDibIGrasterizable paper;
    ASSERT_TRUE(paper.Crea(100, 20));
    IDC idc;
    ASSERT_TRUE(idc.BeginPaint(paper));
    const TRectIG r(0, 0, 100, 20);
    idc.Clear(0xFFFFFF);
    TColorIG background = 0xFFFFFF, ink = 0x0000FF;
    Elemento e(0);
    const auto paint = [&](int campo, TValCampo v) {
        return e.PintaPropiedad(idc, r, background, ink, TEnumCampo(campo), &v, false);
    };
    EXPECT_FALSE(paint(112, {}));
    EXPECT_TRUE(paint(169, TValCampo(0x112233, "", nullptr)));
    EXPECT_EQ(idc.GetPixel(TPointIG(50, 10)).color & 0xFFFFFF, 0x112233u);
    // The result doesn't tell whether something was painted: this call answers false and still
    // leaves a grey sample. The value 216 gives 256 - 216 = 40, which is 0x28 in each colour
    // channel.
    EXPECT_FALSE(paint(2306, TValCampo(256 - 40, "", nullptr)));
    EXPECT_EQ(idc.GetPixel(TPointIG(90, 10)).color & 0xFFFFFF, 0x282828u);

    TDibIGyMask icono;  // higher than the row: shrinks to it
    ASSERT_TRUE(icono.Crea(40, 40, 24));
    for (int y = 0; y < 40; y++)
        for (int x = 0; x < 40; x++) icono.SetPixel(x, y, TColorIG(0x00FF00), 255);
    // The picture is cached under a name without extension, yet the value below asks for it with
    // ".png" and must find it.
    CacheBMP->Carga_DIB_TDibIG("/mine/flag", icono);
    EXPECT_TRUE(paint(703, TValCampo(0, "/mine/flag.png", nullptr)));
    // The icon of 40 pixels shrinks to the row height of 20, so x = 10 falls inside it and x = 30
    // shows the background.
    EXPECT_EQ(idc.GetPixel(TPointIG(10, 10)).color & 0xFFFFFF, 0x00FF00u);
    EXPECT_EQ(idc.GetPixel(TPointIG(30, 10)).color & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_FALSE(paint(2317, TValCampo(0, "", nullptr)));
    EXPECT_EQ(idc.GetPixel(TPointIG(20, 10)).color & 0xFFFFFF, 0x0000FFu);
    idc.EndPaint();
}

TEST_F(Values, ShowEachLineStyleByItsOwnSample) {
    std::filesystem::create_directories(datos / "symbols");
    std::filesystem::copy(BUILD_DATA "/symbols/LineStyles.zip", datos / "symbols/LineStyles.zip");
    // The styles are read from the data folder, so the zip has to be copied there first.
    TCacheBMP::LeeTexturasIDC();
    VectorP<TValCampo> styles;
    TCacheBMP().Get_Lista_PenStyles(styles, false);
    TDibIGrasterizable page;
    ASSERT_TRUE(page.Crea(240, 24 * styles.Numero()));
    IDC dc;
    ASSERT_TRUE(dc.BeginPaint(page));
    dc.Clear(TColoresIG::White);
    std::set<std::string> samples;
    for (int i = 0; i < styles.Numero(); i++) {
        const TRectIG row(0, 24 * i, 240, 24 * i + 24);
        TColorIG back = TColoresIG::White, ink = TColoresIG::Black;
        Elemento(0).PintaPropiedad(dc, row, back, ink, CAMPO_TrackLineStyle, &styles[i], false);
        std::string sample;
        for (int y = row.top; y < row.bottom; y++)
            for (int x = 0; x < 110; x++) sample += dc.GetPixel(TPointIG(x, y)).color & 0x80 ? '.' : '#';
        // Insertion fails if an earlier style looks exactly the same. A blank sample could still
        // be unique, so the next check asks for at least one dark pixel.
        EXPECT_TRUE(samples.insert(sample).second) << styles[i].texto.c_str();
        EXPECT_NE(sample.find('#'), sample.npos) << styles[i].texto.c_str();
    }
    dc.EndPaint();
    // The styles are global and were loaded from this test's folder, so they are dropped before
    // another test can meet them.
    StandardIDCStyles.Deletea();
}

TEST_F(Values, AreListedBehindTheIconsOfTheirFields) {
    std::filesystem::create_directories(datos / "symbols");
    std::filesystem::copy(BUILD_DATA "/symbols/skins", datos / "symbols/skins",
                          std::filesystem::copy_options::recursive);
    TDibIGrasterizable paper;
    ASSERT_TRUE(paper.Crea(300, 20));
    IDC idc;
    ASSERT_TRUE(idc.BeginPaint(paper));
    // The columns are scanned from the right, so the first pixel that isn't white gives the extent
    // of the painting; -1 means that nothing was painted.
    const auto ancho = [&](int campo) {  // of what is painted
        idc.Clear(0xFFFFFF);
        TCampos campos;
        campos.Anyade(TEnumCampo(campo));
        Elemento(0).Pinta_Lista_Campos(idc, TRectIG(0, 0, 300, 20), campos);
        for (int x = 299; x >= 0; x--)
            for (int y = 0; y < 20; y++)
                if ((idc.GetPixel(TPointIG(x, y)).color & 0xFFFFFF) != 0xFFFFFF) return x;
        return -1;
    };
    EXPECT_GT(ancho(108), 5);  // an icon alone
    // A label or a value beside the icon would reach beyond 16 pixels.
    EXPECT_LE(ancho(108), 16);
    idc.EndPaint();
}

}  // namespace
