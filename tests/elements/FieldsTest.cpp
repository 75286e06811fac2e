/*
 * Checks the numbered data fields: their names, units and sizes, the table of fields registered at
 * run time under a text key, and TCampos, the list that is read from and written to text. The
 * registered table and the settings behind Config are shared state, so the numbers expected here,
 * from 10000 upwards, hold only when a test starts with an empty table. Names are expected in
 * English unless a test switches the language.
 */
#include <gtest/gtest.h>

#include <set>

#include "elements/fields/FieldTable.h"
#include "elements/fields/TCampos.h"
#include "support/WithTexts.h"

namespace {

class FieldsTest : public WithTexts {
protected:
    static std::string Texto(const TCampos& c) {
        DString t;
        c >> t;
        return t.c_str();
    }
    static TCampos Lista(const char* texto) {
        TCampos c;
        c << texto;
        return c;
    }
    static std::vector<int> Numbers(const TCampos& c) {
        std::vector<int> n;
        for (const TDatosCampo& d : c) n.push_back(d.campo);
        return n;
    }
};
using NumberList = std::vector<int>;

TEST_F(FieldsTest, EveryBuiltInFieldHasATextAndAnEnglishAndSpanishName) {
    static std::set<std::string> missing;
    DString error;
    for (int idioma : {0, 1}) {
        ASSERT_TRUE(TIdiomaDef::Init2(idioma, error));
        for (int n = -1; n <= 3302; n++) {
            const FixedField* f = FindFixedField(TEnumCampo(n));
            // Numbers without a fixed field, and fields with neither a section nor a literal for
            // their name, have no text to look up and are passed over.
            if (!f || !(f->nombre.section || f->nombre.literal)) continue;
            EXPECT_EQ(Nombre(n).find("_???_"), std::string::npos) << n;
            DString hint;
            Hint_Campo(TEnumCampo(n), hint);
            EXPECT_EQ(hint.strstr("_???_"), -1) << n;
        }
    }
}

TEST_F(FieldsTest, NamesFields) {
    const std::pair<int, const char*> cases[] = {{0, "Coordinates of the mouse"},
                                                 {1, "Date (UTC)"},
                                                 {10, "Vertical speed"},
                                                 {28, "Error (28)"},
                                                 {2506, "Zone"},
                                                 {2853, "File 3"},
                                                 {3101, ""},
                                                 {9999, "Error (9999)"},
                                                 {111, "End"},
                                                 {367, "Error (367)"}};
    for (const auto& [campo, nombre] : cases) EXPECT_EQ(Nombre(campo), nombre) << campo;
    Config->Tracks.Use_Flight_for_Track = false;
    EXPECT_EQ(Nombre(111), "End");
    // Field 368 takes the second entry of this comma list, so "petrol,hotel" gives "DistTo:
    // hotel".
    Config->TiempoReal.DistToNext_Poi_Types = "petrol,hotel";
    EXPECT_EQ(Nombre(368), "DistTo: hotel");
    DString t;
    Abreviacion_Campo(TEnumCampo(1304), t);
    EXPECT_STREQ(t, "#");
}

TEST_F(FieldsTest, TellsMagnitudesUnitsAndSizes) {
    int valor = 0, etiqueta = 0;
    EXPECT_EQ(Magnitud_Campo(TEnumCampo(112)), MAG_Distance);
    EXPECT_EQ(Magnitud_Campo(TEnumCampo(51)), MAG_Acceleration);
    EXPECT_EQ(Unidad_Campo(TEnumCampo(223)), UNI_MinutePerKilometre);
    EXPECT_EQ(IDicon_Campo(TEnumCampo(2720)), 40);
    EXPECT_EQ(Espesor_Campo(TEnumCampo(46)), 300);
    EXPECT_EQ(Espesor_Campo(TEnumCampo(47)), 50);
    // Each row holds a field, the height expected for its value and the one for its label. As
    // etiqueta starts at 0, the first row also shows that -1 is really written.
    const int cases[][3] = {{113, 80, -1},  {2508, 32, -1}, {3302, 150, -1}, {703, 32, -1}, {903, 40, -1},
                            {314, 100, -1}, {1110, 40, -1}, {1109, 30, -1},  {107, 18, -1}};
    for (const auto& [campo, v, e] : cases) {
        AlturaProps_Campo(TEnumCampo(campo), valor, etiqueta);
        EXPECT_EQ(valor, v) << campo;
        EXPECT_EQ(etiqueta, e) << campo;
    }
}

TEST_F(FieldsTest, RegistersAFieldOnceByItsKey) {
    const TEnumCampo a = RegistraCampo("TrkPnt:lux", "Light|Lx", MAG_Scalar, -1, -1, 1);
    EXPECT_EQ(int(a), 10000);
    // Registering a known key again returns the old number and adds no entry. The magnitude
    // follows the second call, but the name stays "Light|Lx", and neither the 3 nor the 7 passed
    // here shows up in the group or command.
    EXPECT_EQ(RegistraCampo("TrkPnt:lux", "Other", MAG_Temperature, 3, 7, 0), a);
    EXPECT_EQ(RegisteredFields().Numero(), 1);
    EXPECT_EQ(Magnitud_Campo(a), MAG_Temperature);
    EXPECT_EQ(RegisteredFields().Busca(a)->grupo, OBJ_TrackPoint);
    EXPECT_EQ(GetCommandCampoReg(a), -1);
    EXPECT_EQ(Nombre(a, 1) + "," + Nombre(a, 2), "Light,Lx");
    const TEnumCampo b = RegistraCampo(":x", "Long|Short|Third", MAG_None, 5, -1, 0);
    EXPECT_EQ(RegisteredFields().Busca(b)->grupo, 5);
    // Three parts answer to 0, 1 and 2 in order. With only two, as in "Light|Lx" above, 1 gives
    // the first part and 2 the second.
    EXPECT_EQ(Nombre(b) + "," + Nombre(b, 1) + "," + Nombre(b, 2), "Long,Short,Third");
    EXPECT_EQ(BuscaCampoRegistrado(":x"), b);
    // Text that is no registered key is read as a number as far as its digits go, so "12ab" means
    // field 12, while "none" finds nothing.
    EXPECT_EQ(BuscaCampoRegistrado("12ab"), 12);
    EXPECT_EQ(BuscaCampoRegistrado("none"), CAMPO_None);
}

TEST_F(FieldsTest, TranslatesRegisteredNamesAnew) {
    const TEnumCampo a = RegistraCampo("k", "{I14}", MAG_None, -1, -1, 1);
    EXPECT_EQ(Nombre(a), "Duration");
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(1, error));
    // The name was registered as a reference to a translated text, and is looked up again here
    // once the new language is loaded.
    Campos_ReTranslate();
    EXPECT_EQ(Nombre(a), "Duración");
}

TEST_F(FieldsTest, DeclaresFieldsInIGCFiles) {
    struct Case {
        const char *linea, *clave, *nombre;
        int magnitud;
    };
    // The key ends at the first comma and the magnitude follows the last one, so "c2,Speed,
    // highest,3" keeps the comma inside its name. Line ends are dropped, and the unknown magnitude
    // 7777 becomes 0.
    const Case cases[] = {{"LXVG FIELD:TrkPnt:t1,Inside,5", "TrkPnt:t1", "Inside", 5},
                          {"LXVG FIELD:c2,Speed, highest,3\r\n", "c2", "Speed, highest", 3},
                          {"LXVG FIELD:c3,Odd,7777", "c3", "Odd", 0},
                          {"LXVG FIELD:c4,5\" tube,1", "c4", "5\" tube", 1}};
    for (const Case& c : cases) {
        const TEnumCampo campo = Lee_LXVG_FIELD_Campo(c.linea);
        EXPECT_STREQ(IDCampoRegistrado(campo), c.clave);
        EXPECT_EQ(Nombre(campo), c.nombre);
        EXPECT_EQ(Magnitud_Campo(campo), c.magnitud);
    }
    EXPECT_EQ(Lee_LXVG_FIELD_Campo("LXVG FIELD:k,name"), CAMPO_None);
    EXPECT_EQ(Lee_LXVG_FIELD_Campo("LXVG"), CAMPO_None);
    DString t;
    Guarda_LXVG_FIELD_Campo(TEnumCampo(10000), t);
    EXPECT_STREQ(t, "LXVG FIELD:TrkPnt:t1,Inside,5");
    // Reading and writing a code need not mirror each other: TAS is read as field 4, but field 4
    // is written as IAS. An unknown code gives -1, which is written as XXX.
    for (const auto& [codigo, campo, turn] : {std::tuple("TAS", 4, "IAS"),
                                              {"HDM", 16, "HDT"},
                                              {"SIV", 13, "SIU"},
                                              {"RPM", 377, "RPM"},
                                              {"ABC", -1, "XXX"}}) {
        EXPECT_EQ(Busca_Campo_IGC3(codigo), campo);
        Set_Campo_IGC3(TEnumCampo(campo), t);
        EXPECT_STREQ(t, turn);
    }
}

TEST_F(FieldsTest, KeepsListsAsText) {
    // The number after a colon is the width, -1 if absent. The negative field -3 is dropped, which
    // leaves two fields, and neither belongs to a group.
    TCampos c = Lista("5,7:120,-3,");
    EXPECT_EQ(c.Numero(), 2);
    EXPECT_EQ(c[0].ancho, -1);
    EXPECT_EQ(c[1].grupo, -1);
    EXPECT_EQ(Texto(c), "5,7:120,");

    // After a word the colon ends a group name, after a number it begins a width. A semicolon
    // starts the next group, counted from 0. Writing the list keeps fields and widths but no
    // groups.
    c = Lista("First:1,2:30;Second:3");
    EXPECT_EQ(Numbers(c), (NumberList{1, 2, 3}));
    EXPECT_EQ(c[1].grupo, 0);
    EXPECT_EQ(c[2].grupo, 1);
    EXPECT_EQ(Texto(c), "1,2:30,3,");
}

TEST_F(FieldsTest, KnowsRegisteredFieldsOfAListInAnotherRun) {
    TCampos c;
    c.Anyade(TEnumCampo(5));
    c.Anyade(RegistraCampo("TrkPnt:cad", "Cadence, \"mean\"; x", MAG_Cadence, -1, -1, 1));
    c.Anyade(RegistraCampo("Wpt:run", "", MAG_CommandField, -1, 3, 1))->ancho = 70;
    const std::string texto = Texto(c);

    // Plays a new run: the table is emptied and "another" takes 10000 first. The list's fields
    // therefore return as 10001 and 10002 instead of 10000 and 10001, which works only if the text
    // carries their keys. The commas, quotes and semicolon in the first name must not split the
    // list either.
    Campos_DeleteGlobals();
    RegistraCampo("another", "", MAG_None, -1, -1, 1);
    c = Lista(texto.c_str());
    EXPECT_EQ(Numbers(c), (NumberList{5, 10001, 10002}));
    EXPECT_STREQ(IDCampoRegistrado(c[1].campo), "TrkPnt:cad");
    EXPECT_EQ(Magnitud_Campo(c[1].campo), MAG_Cadence);
    EXPECT_STREQ(IDCampoRegistrado(c[2].campo), "Wpt:run");
    EXPECT_EQ(c[2].ancho, 70);
}

TEST_F(FieldsTest, FlattensCopiesAndSorts) {
    TCampos c = Lista("112,107");
    c[0].Anyade(TEnumCampo(1));
    c[0].Anyade(TEnumCampo(2));
    // Copied before the tree is flattened, so it must still hold both subfields afterwards.
    // Flattening puts them right behind their parent 112.
    const TCampos copia = c;
    c.Cancela_Forma_Arbol();
    EXPECT_EQ(Numbers(c), (NumberList{112, 1, 2, 107}));
    EXPECT_EQ(copia[0].subcampos->Numero(), 2);

    c = Lista("B:108,107;A:101,100");  // Duration, Straight distance; Pilot, Track
    // Leaves 100, 107, 101, 108, with both groups mixed. Sorting goes by group first and by name
    // within it: names alone would put Pilot (101) before Straight distance (107).
    c.Swap(0, 3);
    c.ReordenaAlpha();
    EXPECT_EQ(Numbers(c), (NumberList{108, 107, 101, 100}));

    c = Lista("342,345");  // CO2 emitted, Climb and descent
    // Case must not count: by bytes the capital O of "CO2" would come before the l of "Climb".
    c.ReordenaAlpha();
    EXPECT_EQ(Numbers(c), (NumberList{345, 342}));
}

TEST_F(FieldsTest, OffersFieldsForEachPlace) {
    const TEnumCampo extra = RegistraCampo("TrkPnt:x", "X", MAG_None, -1, -1, 1);
    TCampos c;
    c.Set_Campos_Disponibles_GraficaX();
    EXPECT_EQ(Numbers(c), (NumberList{35, 2, 14, 6, 12, 43, 44, 36, 3, 4, 10, 74, 60, 16, 32, 33, 376, 377}));
    c.Set_Campos_Disponibles_Grafica();
    EXPECT_EQ(c[c.Numero() - 1].campo, extra);

    c.Set_Campos_Disponibles_MovingMap(4);
    EXPECT_EQ(c.Numero(), 6);
    c.Set_Campos_Disponibles_MovingMap(3);
    EXPECT_EQ(c.Busca(TEnumCampo(376)), -1);
    EXPECT_GE(c.Busca(TEnumCampo(21)), 0);
    Config->General.IsANTPlus = true;
    // Field 376, missing from the list before, is offered under the new settings, while 74 is left
    // out though it is listed. The group name is a text reference as well, hence "Duration" for
    // group 0.
    Config->Campos.Fields_List_MovingMap = "{I14}:376,21;Other:41,74";
    c.Set_Campos_Disponibles_MovingMap(3);
    EXPECT_EQ(Numbers(c), (NumberList{376, 21, 41}));
    DString t;
    TDatosCampo::GetDescripcionGrupo(0, t);
    EXPECT_STREQ(t, "Duration");
}

}  // namespace
