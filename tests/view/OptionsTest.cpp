/*
 * Checks the option pages by building a small page from XML, changing its rows as a user would,
 * and comparing the text shown with Config and with the stored values. The fixture copies the data
 * files and loads datums and projections first, since rows for these need them. Tests address a
 * row by its index in the XML, which counts hidden rows as well, while the list of names holds
 * just the visible ones. The last two tests load the program's own pages and walk them
 * recursively. Config, the hooks, the language and the joystick settings are shared, so the order
 * of changes within a test matters.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/TRegistroUsuario.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/TGestorXML.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfigJoystick.h"
#include "support/WithTexts.h"
#include "view/options/Joystick.h"
#include "view/options/TCampoConfigRaro.h"
#include "view/options/TConfigManager.h"

// The pages of the options and their rows, without a view.
class Opciones : public WithTexts {
protected:
    void SetUp() override {
        WithTexts::SetUp();
        for (const char* f : {"options.vxml", "datumsb.dat", "projections.zip"})
            std::filesystem::copy(Path(BUILD_DATA) / f, datos / f);
        const Path byRegion = "datumgrids/regions/European_1950.gsb";
        // Copying a file does not create its folders, so they are made first; the copy would throw
        // without them.
        std::filesystem::create_directories((datos / byRegion).parent_path());
        std::filesystem::copy(Path(BUILD_DATA) / byRegion, datos / byRegion);
        DString error;
        // A fatal failure during set-up keeps the test body from running, so no test works with
        // half-loaded datums or projections.
        ASSERT_TRUE(Datums->Lee(error)) << error.c_str();
        ASSERT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
    }
    void TearDown() override {
        // The hooks are global. One left behind would capture nothing of the next test but would
        // still show rows there that should be hidden.
        OptionHooks = {};
        ListaProyecciones->Vacia();
        WithTexts::TearDown();
    }

    // Wraps the rows in a root element, parses the text and replaces the content of the page, so a
    // test states only the rows it cares about. A failed parse leaves this helper, not the calling
    // test, which then goes on with the page as it was.
    void Lee(const std::string& rows) {
        TItemXML raiz("TConfigManager");
        DString error;
        const std::string xml = "<TConfigManager name=\"Top\">" + rows + "</TConfigManager>";
        ASSERT_TRUE(TGestorXML().Lee_Str(xml.c_str(), raiz, error)) << error.c_str();
        page.Vacia();
        page.Lee_XML(raiz);
    }
    // The names of the rows that are listed.
    static std::string Rows(TConfigManager& p) {
        // Asks the page for the rows it would show now and writes a space after each name, the
        // last included; two rows a and e give "a e ".
        TCampos campos;
        p.Obten_Campos_Props(campos);
        std::string names;
        for (const TDatosCampo& d : campos) names += Nombre(d.campo) + " ";
        return names;
    }
    std::string Rows() { return Rows(page); }
    // The index goes into the full set of rows, hidden ones too. A row can thus be changed before
    // it is listed, and its index stays the same when others appear.
    TEnumCampo Campo(int fila) const { return page.Rows()[fila].campo; }
    // Gives the text as the user sees it. The result of the call is not looked at, so a row
    // without a value yields whatever the fresh value holds.
    std::string Texto(int fila) {
        TValCampo val;
        page.Retorna_Val_Campo_Global1(Campo(fila), val, false, true);
        return val.texto.c_str();
    }
    // Takes a number and a text because rows differ in which of them they read: a language goes by
    // its place in the list, a datum by its name. The error is cleared first, so a text found in
    // it afterwards comes from this call.
    bool Change(int fila, double valor, const char* texto = "") {
        TValCampo val(valor, texto, nullptr);
        error = "";
        return page.Modifica_Campo_Global2(Campo(fila), val, error);
    }

    TConfigManager page{nullptr, nullptr};
    // Filled by Change and by loading the program's pages. The set-up and Lee use local variables
    // of the same name, so their errors do not end up here.
    DString error;
};

TEST_F(Opciones, ShowRowsByTheValuesOfOthers) {
    Lee(R"(<Property name="a" type="4" c1="Mapa" c2="PintarBrujula"/>
           <Property name="b" type="3" c1="GPRS" c2="GPRS_Sending_Nick"/>
           <Property name="c" type="6" c1="Mapa" c2="AntiAliasing"/>)");
    Config->Mapa.PintarBrujula = 2;
    Config->GPRS.GPRS_Sending_Nick = "";
    // A small letter counts rows from the top, starting at one; a capital counts back from the
    // given position. At position 2, I2 is therefore the first row, whose value is 2, and S1 is
    // the second, whose text is empty and so hides the row. A condition that cannot be read or
    // that points outside the page, such as x, i9 or S1 at position 0, shows the row, and so does
    // "i1 ==1" with its space, although the value is 2. An empty condition hides it.
    const struct {
        const char* condition;
        int pos;
        bool isSeen;
    } cases[] = {{"i1==2", 2, true},
                 {"i1!=2", 2, false},
                 {"i1==1||i1==2", 2, true},
                 {"i1==2&&i1==1", 2, false},
                 {"i3", 0, true},
                 {"I2==2", 2, true},
                 {"S1", 2, false},
                 {"S1", 0, true},
                 {"0", 0, false},
                 {"1", 0, true},
                 {"x", 0, true},
                 {"i9", 0, true},
                 {"i1 ==1", 2, true},
                 {"s2==Anna", 2, false},
                 {"", 0, false}};
    for (const auto& c : cases) EXPECT_EQ(page.EvaluaVisibleEx(c.condition, c.pos), c.isSeen) << c.condition;
    // The same condition turns from false to true with the nickname alone, so it is evaluated anew
    // at each call.
    Config->GPRS.GPRS_Sending_Nick = "Anna";
    EXPECT_TRUE(page.EvaluaVisibleEx("s2==Anna", 2));
}

TEST_F(Opciones, KeepToPlatformLevelAndPrototype) {
    // Each element differs in one reason to be shown or not: two platforms, a prototype, a level,
    // a subpage, a page with visible 0 and an unknown element. The subpage e is listed as a row of
    // its parent, but its own row f is not.
    Lee(R"(<Property name="a" type="3" c1="x" c2="1" platform="16"/><Property name="b" type="3" c1="x" c2="2" platform="1"/>
           <Property name="c" type="3" c1="x" c2="3" proto="1"/><Property name="d" type="3" c1="x" c2="4" adv="2"/>
           <TConfigManager name="e" id="page"><Property name="f" type="3" c1="x" c2="5"/></TConfigManager>
           <TConfigManager name="g" visible="0"/><Other name="h"/>)");
    EXPECT_EQ(Rows(), "a e ");
    // Raising the level brings in d at its place in the XML, between a and e, without reading the
    // page again.
    Config->General.Advanced_Level = 2;
    EXPECT_EQ(Rows(), "a d e ");

    EXPECT_EQ(page.RetornaPaginaId("none"), nullptr);
    TConfigManager* e = page.RetornaPaginaId("page");
    ASSERT_TRUE(e);
    EXPECT_FALSE(e->PropsGotoParentOk());
    EXPECT_TRUE(page.Busca_Elemento_GPS(*e));
}

TEST_F(Opciones, AreFoundByNameSectionAndKey) {
    Lee(R"(<TConfigManager name="Maps"><Property name="Compass" type="4" c1="Mapa" c2="PintarBrujula"/>
             <Property name="Smooth" type="6" c1="Mapa" c2="AntiAliasing"/></TConfigManager>
           <TConfigManager name="Tracks"><Property name="Arrows" type="6" c1="Tracks" c2="DrawTrackArrows"/></TConfigManager>)");
    // The filter is set on the top page only; the subpages it returns then list just the rows that
    // match, so the filter has to reach them as well.
    const auto find = [&](const char* texto) {
        page.SetSearchFilter(texto);
        std::string all;
        VectorP<TElementoGPS> hijos(10, 10, false);
        page.ObtenHijos_Adv(hijos, nullptr);
        for (TElementoGPS& h : hijos)
            all += std::string(h.nombre.c_str()) + ": " + Rows(static_cast<TConfigManager&>(h));
        return all;
    };
    EXPECT_EQ(find("COMPASS"), "Maps: Compass ");
    EXPECT_EQ(find("ARROWS"), "Tracks: Arrows ");
    // The row is named Smooth, so this hit can only come from its key, AntiAliasing. The filter is
    // in capitals and still matches mixed case.
    EXPECT_EQ(find("ANTIALI"), "Maps: Smooth ");
    EXPECT_EQ(find("MAPS"), "Maps: Compass Smooth ");  // the whole page
    EXPECT_EQ(find("NOWHERE"), "");
    // An empty filter hides nothing, so both pages come back with all their rows.
    EXPECT_EQ(find(""), "Maps: Compass Smooth Tracks: Arrows ");
}

TEST_F(Opciones, AreFoundWithoutTypingAccents) {
    // Accents are ignored on both sides: a plain filter finds an accented text, and an accented
    // filter finds a plain one. Part of a word is enough.
    const char* const cases[][2] = {
        {"Brújula", "BRUJULA"}, {"Brújula", "BRÚJ"}, {"Año", "ANO"}, {"Menu", "MENÚ"}};
    for (const auto& [texto, filtro] : cases)
        EXPECT_TRUE(cSearchStr(texto, filtro)) << texto << " " << filtro;
    // The first three letters agree but the rest does not; the whole filter has to occur in the
    // text.
    EXPECT_FALSE(cSearchStr("Brújula", "BRUTO"));
}

TEST_F(Opciones, ShowAndStoreSettingsInTheUsersUnits) {
    // The rows are named after their index, which is also the number used in the table of cases
    // and in the table of keys below.
    Lee(R"(<Property name="0" type="6" c1="Mapa" c2="AntiAliasing"/>
           <Property name="1" type="11" c1="Colores" c2="Rutas"/>
           <Property name="2" type="2" mag="2" c1="Rutas" c2="End_Navigation_Dist"/>
           <Property name="3" type="2" c1="3D" c2="Z_Proportion"/>
           <Property name="4" type="4" c1="Mapa" c2="PintarBrujula"><Value id="0" Text="Never"/><Value id="2" Text="{B7}"/></Property>
           <Property name="5" type="2" mag="3" c1="TiempoReal" c2="MinSpeed_Moving2"/>
           <Property name="6" type="7" mag="2"/>
           <Property name="7" type="3" c1="GPRS" c2="GPRS_Sending_Nick"/>)");
    // The cases run in this order for a reason: distances are in metres until row 6 selects feet,
    // after which 100 is stored as 100 * 0.3048 = 30.48. Speeds are stored in metres per second,
    // so 36 km/h becomes 36 / 3.6 = 10. A decimal comma is accepted, and "1,50" is stored as 1.5.
    // A null means that this column is not compared.
    const struct {
        int fila;
        double numero;
        const char *written, *saved, *visible;
    } cases[] = {{0, 0, "", "0", "No"},         {1, 255, "255", "0x000000FF", nullptr},
                 {2, 40, "40", "40", "40 m"},   {3, 1.5, "1,50", "1.5", "1.5"},
                 {4, 2, "Yes", "2", "&Yes"},    {5, 36, "36", "10", "36 km/h"},
                 {6, 1, "ft", nullptr, "ft"},   {2, 100, "100", "30.48", "100 ft"},
                 {7, 0, "Anna", "Anna", "Anna"}};
    // Section and key under which each row is stored, in the order of the rows. Row 6 has none,
    // which is why its saved column is null.
    const char* const keys[][2] = {{"Mapa", "AntiAliasing"},
                                   {"Colores", "Rutas"},
                                   {"Rutas", "End_Navigation_Dist"},
                                   {"3D", "Z_Proportion"},
                                   {"Mapa", "PintarBrujula"},
                                   {"TiempoReal", "MinSpeed_Moving2"},
                                   {"", ""},
                                   {"GPRS", "GPRS_Sending_Nick"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.fila);
        EXPECT_TRUE(Change(c.fila, c.numero, c.written)) << error.c_str();
        const std::string saved = Value(keys[c.fila][0], keys[c.fila][1]);
        // These rows hold decimal numbers, some of them converted between units, so they are
        // compared with a tolerance instead of as text.
        if (c.fila == 2 || c.fila == 3 || c.fila == 5) {
            EXPECT_NEAR(atof(saved.c_str()), atof(c.saved), 1e-4);
        } else if (c.saved) {
            EXPECT_EQ(saved, c.saved);
        }
        if (c.visible) {
            EXPECT_EQ(Texto(c.fila), c.visible);
        }
    }
    EXPECT_FALSE(Change(3, 0, "much"));  // no number
    // A number can be read here, but it lies outside what the row accepts. The refusal has to
    // leave an explanation and the old value of 1.5 in place.
    EXPECT_FALSE(Change(3, -9999999, "-9999999"));
    EXPECT_GT(error.strlen(), 0);
    EXPECT_EQ(Config->_3D.Z_Proportion, 1.5);
    // An unknown unit is refused in the same way, and feet stay selected.
    EXPECT_FALSE(Change(6, 0, "parsec"));
    EXPECT_EQ(Texto(6), "ft");
    TValCampo feet;
    ASSERT_TRUE(page.Retorna_Val_Campo_Global1(Campo(6), feet, false, true));
    EXPECT_EQ(feet.valor, 1);  // its place in the list
    // Puts the rows back to their defaults; for the proportion that is 1 instead of the 1.5 set
    // above.
    page.SetByDefault();
    EXPECT_EQ(Texto(3), "1");
}

TEST_F(Opciones, ListFoldersOneAfterTheOther) {
    // The three rows are the first, second and third place of one list of folders.
    Lee(R"(<Property name="a" extype="281" aux="4"/><Property name="b" extype="282" aux="4"/>
           <Property name="c" extype="283" aux="4"/>)");
    Config->Directorios.Balizas.Texto = "/one";
    // One folder is set, so its row is shown together with one empty row for adding the next. The
    // third appears only when the second is filled.
    EXPECT_EQ(Rows(), "a b ");
    EXPECT_EQ(Texto(0), "/one");
    EXPECT_FALSE(page.PropiedadDeleteable(Campo(1)));
    // The semicolon is part of the folder's name and must not split it into two entries.
    EXPECT_TRUE(Change(2, 0, "/t;wo"));  // appended, though there is no second one
    EXPECT_EQ(Texto(1), "/t;wo");
    EXPECT_EQ(Rows(), "a b c ");
    EXPECT_TRUE(page.PropiedadDeleteable(Campo(1)));
    EXPECT_TRUE(Change(0, 0, ""));  // cleared: the next one takes its place
    EXPECT_EQ(Texto(0), "/t;wo");
}

TEST_F(Opciones, ChooseLanguageDatumAndProjection) {
    Lee(R"(<Property name="a" extype="31"/><Property name="b" extype="30"/><Property name="c" extype="29"/>
           <Property name="d" extype="27" aux="1"/>)");
    // The language is chosen by its place in this list, so the entry at 1 and the later change to
    // 1 have to mean the same language.
    VectorP<TValCampo> idiomas(10, 10);
    EXPECT_TRUE(page.Get_Lista_Campo(nullptr, Campo(0), idiomas));
    ASSERT_GE(idiomas.Numero(), 2);
    EXPECT_EQ(idiomas[1].texto, "Español");
    EXPECT_EQ(Texto(0), "English");
    EXPECT_TRUE(Change(0, 1));
    EXPECT_EQ(Texto(0), "Español");

    EXPECT_TRUE(Change(1, 0, "European 1950"));
    EXPECT_EQ(Texto(1), "European 1950");
    // A datum that was accepted also moves to the front of the recent ones.
    EXPECT_STREQ(Config->Files.Recent_Datums[0], "European 1950");
    // A name that is not in the list is refused with an error, and the datum chosen before stays.
    EXPECT_FALSE(Change(1, 0, "Flat earth"));
    EXPECT_GT(error.strlen(), 0);
    EXPECT_EQ(Texto(1), "European 1950");
    EXPECT_TRUE(Change(3, 0, "European 1950"));
    EXPECT_EQ(Texto(3), "European 1950");

    // Tells whether the list offered for a row holds the datum that picks its grid by region. The
    // display row must offer it and the receiver's row must not.
    const auto offersByRegion = [&](int row) {
        VectorP<TValCampo> datums(100, 100);
        EXPECT_TRUE(page.Get_Lista_Campo(nullptr, Campo(row), datums));
        for (const TValCampo& datum : datums)
            if (datum.texto == "European 1950 (by region)") return true;
        return false;
    };
    EXPECT_TRUE(offersByRegion(1));
    EXPECT_FALSE(offersByRegion(3)) << "receivers have no such datum";

    EXPECT_TRUE(Change(2, PROY_UTM));
    EXPECT_EQ(Texto(2), "UTM");
    EXPECT_EQ(Config->Coordenadas.DatumDisplay, 0);  // the projection prefers none
}

TEST_F(Opciones, KeepTheSizeOfAFontAndTheLettersOfAName) {
    Config->Tracks.Default_Naming_Track = 2;  // IGC's short names: 23 March 2002 is "23N"
    Config->Tracks.DefaultTrackFormat = 2;
    Lee(R"(<Property name="a" extype="53"/><Property name="b" extype="56"/><Property name="c" extype="107"/>)");
    // The sizes from 7 to 13 follow each other without a gap, so a conversion that rounds to a
    // neighbouring size would be noticed.
    for (const int puntos : {7, 8, 9, 10, 11, 12, 13, 24}) {
        EXPECT_TRUE(Change(0, puntos));
        TValCampo val;
        page.Retorna_Val_Campo_Global1(Campo(0), val, false, false);
        EXPECT_EQ(val.valor, puntos);
    }
    // Punctuation is dropped, a short name is filled up with Y to three letters, and a long one is
    // cut to four: "a" gives "aYY" and "abcde" gives "abcd". An accented letter counts as one
    // letter, however many bytes it takes.
    const char* const names[][2] = {{"", "YYY"},    {"a", "aYY"},     {"abcde", "abcd"},
                                    {"áèê", "áèê"}, {"ñ-o_ñ", "ñoñ"}, {"¿qué?", "qué"}};
    for (const auto& [setting, visible] : names) {
        // The raw name goes straight into the setting. It is compared only after the row has been
        // read, and by then the setting itself must hold the tidied form.
        Config->Tracks.Default_IGC_Name = setting;
        EXPECT_THAT(Texto(1), testing::AllOf(testing::StartsWith("23N"), testing::HasSubstr(visible)));
        EXPECT_STREQ(Config->Tracks.Default_IGC_Name.d_str(), visible);
    }

    // The setting keeps field numbers separated by commas, while the row shows and accepts the
    // names of the fields. Writing the names of 702 and 713 stores "702,713", in the order typed.
    Config->Campos.Campos_Resumen_Waypoint = "713,707";
    EXPECT_EQ(Texto(2), Nombre(713) + ", " + Nombre(707));
    EXPECT_TRUE(Change(2, 0, (Nombre(702) + ", " + Nombre(713)).c_str()));
    EXPECT_EQ(Config->Campos.Campos_Resumen_Waypoint.d_str(), "702,713");
    // One unknown name refuses the whole text, so the list from before is kept.
    EXPECT_FALSE(Change(2, 0, "Colour of the sky"));
    EXPECT_EQ(Config->Campos.Campos_Resumen_Waypoint.d_str(), "702,713");
}

TEST_F(Opciones, LetAHeartRateCountOnceItIsTyped) {
    Lee(R"(<Property name="a" extype="116"/>)");
    EXPECT_EQ(Texto(0), "Automatic");
    // Typing a rate does two things: it stores the number and switches to manual. Without the
    // switch the row would go on showing "Automatic".
    EXPECT_TRUE(Change(0, 0, "180"));
    EXPECT_TRUE(Config->TiempoReal.HRM_Manual_MaxRest && Config->TiempoReal.HRM_Max_Piloto == 180);
    EXPECT_EQ(Texto(0), "180");
    // Clearing the text is the way back to automatic.
    EXPECT_TRUE(Change(0, 0, ""));
    EXPECT_FALSE(Config->TiempoReal.HRM_Manual_MaxRest);
}

TEST_F(Opciones, ChooseFilesOfTheProgram) {
    Lee(R"(<Property name="a" extype="33"/><Property name="b" extype="55"/><Property name="c" extype="110"/>)");
    const Path symbols = datos / "symbols", capas = datos / "plugins/OSM";
    for (const Path& carpeta : {symbols, capas}) std::filesystem::create_directories(carpeta);
    // Opening the stream is enough to create an empty file. The archive outside the symbols folder
    // is there to be left out: the list below must hold exactly one entry.
    for (const Path& f : {datos / "other.zip", symbols / "mine.zip", capas / "layers.xml"}) std::ofstream{f};
    Config->TiempoReal.Nom_Bitmap_MovingMap2 = "A1_red.png";
    EXPECT_EQ(Texto(0), symbols / "movingmap.zip/A1_red.png");
    const char* const cases[] = {"mine.zip", "layers.xml"};
    // The first row is a single file and was checked above, so the lists belong to the rows from
    // index 1 on.
    for (int i = 0; i < 2; i++) {
        VectorP<TValCampo> lista(10, 10);
        EXPECT_TRUE(page.Get_Lista_Campo(nullptr, Campo(i + 1), lista));
        ASSERT_EQ(lista.Numero(), 1);
        EXPECT_EQ(lista[0].texto, cases[i]);
    }
}

TEST_F(Opciones, WaitForWhatOtherRoomsBring) {
    Lee(R"(<Property name="a" extype="28"/><Property name="b" extype="112"/><Property name="c" extype="301"/>
           <Property name="d" extype="302"/>)");
    // Only b has something to show yet. It is the first name listed but keeps index 1, which the
    // later calls use.
    EXPECT_EQ(Rows(), "b ");
    // Supplying a source of devices is what makes row c appear; the page asks again at the next
    // listing.
    OptionHooks.Devices = [](VectorP<TValCampo>& l) { l.Anyade(new TValCampo(0, "Watch", nullptr)); };
    EXPECT_EQ(Rows(), "b c ");
    EXPECT_EQ(Texto(1), "Not signed in");
    // The choice of a first device opens row d for a second one, just as with the folders.
    EXPECT_TRUE(Change(2, 0, "Watch"));
    EXPECT_EQ(Rows(), "b c d ");
    // This name is not among those offered by the hook and is accepted all the same. Both devices
    // share one setting, joined by a semicolon.
    EXPECT_TRUE(Change(3, 0, "Phone"));
    EXPECT_EQ(Value("Com", "TrackLog_SyncDevices"), "Watch;Phone");
}

TEST_F(Opciones, TellWhatAJoystickDoes) {
    TValCampo val;
    // The last argument tells which set of joystick settings is meant. For 2, row 91 stands in for
    // the others while no joystick is found, so row 80 is neither visible nor editable; for 4 not
    // even row 91 is shown.
    EXPECT_TRUE(EsVisible_Raro_Joystick(91, 2));  // there is none
    EXPECT_FALSE(EsVisible_Raro_Joystick(80, 2));
    EXPECT_FALSE(Campo_Global_Editable_Raro_Joystick(80, 2));
    EXPECT_FALSE(EsVisible_Raro_Joystick(91, 4));

    VectorP<TValCampo> lista(10, 10);
    EXPECT_TRUE(Get_Lista_Campo_Raro_Joystick(80, lista));
    EXPECT_EQ(lista.Numero(), 5);
    // These settings are global, so they are reset before the test and again at its end to keep
    // the brake out of other tests.
    ConfigJoystickView3D.ReInit();
    // The value is the place in the list of five actions, which is why the text read back is
    // compared with the entry at that index. The change stays in memory until row 90 is written.
    Modifica_Campo_Global_Raro_Joystick(81, TValCampo(CJ_Brake, "", nullptr), 2);
    EXPECT_TRUE(Retorna_Val_Campo_Global0_Raro_Joystick(81, val, 2));
    EXPECT_EQ(val.texto, lista[CJ_Brake].texto);
    EXPECT_EQ(Value("Joystick2", "Axis2"), "");  // stored with row 90
    Modifica_Campo_Global_Raro_Joystick(90, TValCampo(1, "", nullptr), 2);
    EXPECT_EQ(Value("Joystick2", "Axis2"), "3");
    EXPECT_FALSE(Retorna_Val_Campo_Global0_Raro_Joystick(81, val, 4));
    ConfigJoystickView3D.ReInit();
}

// As a user would: every row of the program's pages shows what was chosen or typed there.
TEST_F(Opciones, OfTheProgramKeepWhatIsChosen) {
    TConfigManagerMain raiz(nullptr);
    ASSERT_TRUE(raiz.Load_XML(error)) << error.c_str();
    int changes = 0;
    // Writes a value, empties the variable and reads the row again, so what is returned can only
    // come from the page and not from what was passed in. The count shows later that the walk did
    // reach the rows.
    const auto change = [&](TConfigManager& p, TEnumCampo campo, TValCampo val) {
        SCOPED_TRACE(Nombre(campo) + " = " + val.texto.c_str());
        EXPECT_TRUE(p.Modifica_Campo_Global2(campo, val, error)) << error.c_str();
        val = TValCampo();
        EXPECT_TRUE(p.Retorna_Val_Campo_Global1(campo, val, false, false));
        changes++;
        return val;
    };
    // A std::function, because the lambda calls itself for the subpages.
    const std::function<void(TConfigManager&)> look = [&](TConfigManager& p) {
        TstringConfig* offered;
        TstringConfigRtng* chosen;
        for (const TCampoConfigBase& f : p.Rows()) {
            const auto m = p.Magnitud_Campo(f.campo);
            // Visibility is asked when the row's turn comes, so earlier changes on the way can
            // show or hide the rows that follow.
            if (!f.EsVisible(nullptr) || !p.Campo_Global_Editable(f.campo)) continue;
            if (m == MAG_Font || m == MAG_ColourScale || m == MAG_Icon) continue;
            if (p.Get_DataField_List(f.campo, offered, chosen)) continue;
            VectorP<TValCampo> lista(10, 10);
            // The colour is passed as a number and as decimal text, and both must agree: 0x123456
            // is 1193046.
            if (m == MAG_Color) {
                EXPECT_EQ(change(p, f.campo, TValCampo(0x123456, "1193046", nullptr)).valor, 0x123456);
            } else if (m == MAG_Boolean) {
                for (const double si : {1, 0})
                    EXPECT_EQ(change(p, f.campo, TValCampo(si, "", nullptr)).valor, si);
            } else if (p.Get_Lista_Campo(nullptr, f.campo, lista)) {
                // Goes from the end to the beginning, so the first entry is the one left selected.
                // At most the first 30 entries are tried, which keeps long lists from slowing the
                // test.
                for (int i = std::min(lista.Numero(), 30); i-- > 0;) {
                    if (lista[i].texto[0] == '-') continue;  // a line
                    EXPECT_EQ(change(p, f.campo, lista[i]).texto, lista[i].texto);
                }
            } else {
                // Rows whose name gives a range of 0 to 1 would refuse a 7, so they get the upper
                // end of their range.
                const int number = Nombre(f.campo).ends_with("(0 to 1)") ? 1 : 7;
                TValCampo val(number, DString() << number, nullptr);
                // The number is meant in the user's unit, whereas the page takes the basic one.
                // After the way there and back, the text has to show the number typed.
                val.Cambia_Unidades_SI(f.campo);
                EXPECT_EQ(change(p, f.campo, val).texto.atof(), number) << Nombre(f.campo);
            }
        }
        for (TConfigManager& sub : p.Paginas()) look(sub);
    };
    look(raiz);
    // A walk that skipped every row would pass all the checks above, so a minimum of changes is
    // demanded.
    EXPECT_GT(changes, 200);

    // What automatic sections are cut by.
    Config->Tracks.TrackLegMode = 2;
    const std::string rows = Rows(*raiz.RetornaPaginaId("tracks"));
    EXPECT_NE(rows.find("Length of a section"), rows.npos);
    EXPECT_EQ(rows.find("Time of a section"), rows.npos);
}

// Every page of the program, in both languages: names, values, and nothing secret.
TEST_F(Opciones, OfTheProgramAreCompleteInBothLanguages) {
    // A marker in two passwords; further down, no visible text may contain it.
    Config->General.DropBoxPass = "hush";
    Config->Internet.Proxy_Password = "hush";
    for (const int idioma : {0, 1}) {
        // The language is switched and the global fields are dropped before the pages are loaded,
        // so that no name from the other language is carried over.
        TIdiomaDef::Cambia_Idioma(idioma);
        Campos_DeleteGlobals();
        TConfigManagerMain raiz(nullptr);
        ASSERT_TRUE(raiz.Load_XML(error)) << error.c_str();
        int rows = 0;
        const std::function<void(TConfigManager&)> look = [&](TConfigManager& p) {
            SCOPED_TRACE(p.nombre.c_str());
            EXPECT_GT(p.nombre.strlen(), 0);
            TCampos campos;
            p.Obten_Campos_Props(campos);
            EXPECT_GT(campos.Numero(), 0);
            for (const TDatosCampo& d : campos) {
                // This row stands for a subpage and has no value of its own; the recursion below
                // visits its content.
                if (p.Retorna_Val_Campo_Elemento(d.campo)) continue;
                const std::string nombre = Nombre(d.campo);
                TValCampo val;
                EXPECT_TRUE(p.Retorna_Val_Campo_Global1(d.campo, val, false, true)) << nombre;
                // A brace left in a name or a value means that a reference such as {B7} was not
                // replaced by its text in this language.
                EXPECT_EQ(nombre.find('{'), nombre.npos) << nombre;
                EXPECT_EQ(val.texto.strstr("{"), -1) << nombre;
                EXPECT_EQ(val.texto.strstr("hush"), -1) << nombre;
                rows++;
            }
            for (TConfigManager& sub : p.Paginas()) look(sub);
        };
        look(raiz);
        // Checked for each language on its own, so one with most of its rows missing cannot hide
        // behind the other.
        EXPECT_GT(rows, 150);
    }
    // The language is global, so the first one is put back for the tests that follow.
    TIdiomaDef::Cambia_Idioma(0);
}
