/*
 * Reads lists of properties from properties.vxml and picks one by the element's type, subtype and
 * GPX extension. TCamposXML registers the fields that the file itself defines and hands out the
 * list, the subfields, and the fields marked main, icon or sort; Keys turns a list into text to
 * compare. Values for such fields are kept by TDatosExtraCampos. Registered fields are global, so
 * a field's number depends on what was registered before it.
 */
#include <gtest/gtest.h>

#include "elements/fields/TCamposXML.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TGestorXML.h"
#include "support/WithTexts.h"

namespace {

class Properties : public WithTexts {
protected:
    TCamposXML defs;

    void WriteDefinitions(const char* texto) {
        PutFile(datos / "properties.vxml",
                std::string("<VarnoGPSPropertiesDef>") + texto + "</VarnoGPSPropertiesDef>");
    }
    static std::string Keys(const TCampos& c) {
        std::string t;
        for (const TDatosCampo& d : c) {
            // A registered field prints as its key, another as its number. Subfields follow in
            // parentheses, so g with 702 and s gives g(702 s ).
            const char* clave = IDCampoRegistrado(d.campo);
            t += clave ? clave : std::to_string(d.campo);
            if (d.subcampos) t += "(" + Keys(*d.subcampos) + ")";
            t += " ";
        }
        return t;
    }
};

TEST_F(Properties, ComeFromTheFirstDefinitionThatFits) {
    WriteDefinitions(R"(
        <ElementProperties type="2" gpxextPref="cache"><Property field="701" main="1"/>
            <Property id="g" name="{L6}" command="3"><Property field="702" sort="1"/><Property id="s" magn="3"/></Property>
            <Property id="n" magn="1" sort="1" main="1" icon="1" show="0"/></ElementProperties>
        <Other/>
        <ElementProperties type="0" stype="5"><Property field="100"/></ElementProperties>
        <ElementProperties type="0"><Property field="101"/></ElementProperties>
        <ElementProperties type="0" stype="7"><Property field="102"/></ElementProperties>)");
    TCampos c;
    ASSERT_TRUE(defs.Obten_Campos_Props(c, OBJ_Waypoint, 0, "my:cache"));
    EXPECT_EQ(Keys(c), "701 g(702 s ) n ");
    EXPECT_EQ(Nombre(c[1].campo), "Name");
    EXPECT_EQ(Magnitud_Campo(c[1].campo), MAG_CommandField);
    EXPECT_EQ(RegisteredFields().Busca(c[1].campo)->grupo, -1);
    EXPECT_EQ(RegisteredFields().Busca(c[2].campo)->grupo, OBJ_Waypoint);
    EXPECT_EQ(c[2].mostrar, 0);
    // 701 and n are both marked main; the later one wins.
    EXPECT_EQ(defs.Get_Campo_Main(OBJ_Waypoint, 0, "cache"), c[2].campo);
    EXPECT_EQ(defs.Get_Campo_Icon(OBJ_Waypoint, 0, "cache"), c[2].campo);
    TCampos orden, subs;
    // Fields to sort by are gathered from the subfields too and come out flat: 702 stands inside
    // g.
    EXPECT_TRUE(defs.Obten_Campos_Props_PorOrdenarWpts(orden, OBJ_Waypoint, 0, "cache"));
    EXPECT_EQ(Keys(orden), "702 n ");
    EXPECT_TRUE(defs.Obten_SubCampos_Props(c[1].campo, subs, OBJ_Waypoint, 0, "cache"));
    EXPECT_EQ(Keys(subs), "702 s ");

    // Subtype 5 has its own definition. So has subtype 7, but it stands after the one without
    // stype, which fits any subtype and is met first, hence 101.
    for (const auto& [subtipo, campos] : {std::pair(5, "100 "), {7, "101 "}, {1, "101 "}}) {
        c.Vacia();
        EXPECT_TRUE(defs.Obten_Campos_Props(c, OBJ_Track, subtipo, nullptr));
        EXPECT_EQ(Keys(c), campos);
    }
    EXPECT_FALSE(defs.Obten_Campos_Props(c, OBJ_Waypoint, 0, nullptr));
}

TEST_F(Properties, WithoutAKeyKeepTheirFieldInTheNextRun) {
    WriteDefinitions(
        R"(<ElementProperties type="8"><Property name="a"/><Property name="b"/></ElementProperties>)");
    const auto keys = [this] {
        TCampos c;
        // Makes the next call read the file again, as a new run would.
        defs.cargado = false;
        defs.Obten_Campos_Props(c, OBJ_Map, 0, nullptr);
        return Keys(c);
    };
    const std::string before = keys();
    Campos_DeleteGlobals();
    // Takes a place ahead of a and b, so a key made from the order of registration would change.
    // Three fields are registered in the end: other, a and b, none of them twice.
    RegistraCampo("other", "", MAG_None, -1, -1, 1);
    EXPECT_EQ(keys(), before);
    EXPECT_EQ(RegisteredFields().Numero(), 3);
}

TEST_F(Properties, OfAMapStandInItsOwnFile) {
    WriteDefinitions(R"(<ElementProperties type="8"><Property field="801"/></ElementProperties>)");
    PutFile(datos / "map", "<Map/><Properties type=\"3\"><Property field=\"805\"/></Properties>");
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre((datos / "map").c_str(), 9));
    TItemXML mapa;
    DString error;
    // Reads the Map item and leaves the file at Properties, where Lee_Props_XML goes on. Its 805
    // then replaces the 801 of the common file, and a second call finds nothing left and fails.
    ASSERT_TRUE(TGestorXML().LeeItem(f, mapa, error)) << error.c_str();
    EXPECT_TRUE(defs.Lee_Props_XML(f, error)) << error.c_str();
    TCampos c;
    EXPECT_TRUE(defs.Obten_Campos_Props(c, OBJ_Map, 0, nullptr));
    EXPECT_EQ(Keys(c), "805 ");
    EXPECT_FALSE(defs.Lee_Props_XML(f, error));
    EXPECT_GT(error.strlen(), 0);
}

TEST_F(Properties, WarnOnceWithoutTheirFile) {
    int avisos = 0;
    // The function refers to a local variable, so it is taken away again below. Two lookups
    // without the file must give one warning.
    CallbackWarningsVarnoGPS.Func = [&](int codigo, const char*, int) { avisos += codigo == 39001; };
    TCampos c;
    EXPECT_FALSE(defs.Obten_Campos_Props(c, OBJ_Track, 0, nullptr));
    EXPECT_EQ(defs.Get_Campo_Main(OBJ_Track, 0, nullptr), CAMPO_None);
    CallbackWarningsVarnoGPS.Func = nullptr;
    EXPECT_EQ(avisos, 1);
}

TEST_F(Properties, OfGeocachesComeWithTheProgram) {
    std::filesystem::copy(BUILD_DATA "/properties.vxml", datos / "properties.vxml");
    TCampos c;
    EXPECT_FALSE(defs.Obten_Campos_Props(c, OBJ_Waypoint, 0, ""));  // other waypoints keep their own list
    EXPECT_TRUE(defs.Obten_Campos_Props(c, OBJ_Waypoint, 0, "groundspeak:cache"));
    const TEnumCampo title = defs.Get_Campo_Main(OBJ_Waypoint, 0, "groundspeak:cache");
    EXPECT_EQ(Nombre(title), "Title");
    for (const TDatosCampo& d : c) EXPECT_EQ(Nombre(d.campo).find('{'), std::string::npos);
}

TEST_F(Properties, ExtraValuesAreFormatted) {
    TElementoGPS punto(OBJ_TrackPoint, nullptr);
    TDatosExtraCampos extra(&punto);
    const TEnumCampo campo = RegistraCampo("TrkPnt:d", "", MAG_Temperature, -1, -1, 1);
    DString error;
    // The value is in kelvin: 300.15 - 273.15 shows as 27 Celsius. Until it is set, reading the
    // field fails.
    TValCampo v(300.15, "", nullptr), readTime;
    EXPECT_FALSE(extra.Retorna_Val_Campo_Global1(campo, readTime, false, false));
    EXPECT_TRUE(extra.Modifica_Campo_Global2(campo, v, error));
    v = TValCampo(0, "abc", nullptr);
    EXPECT_TRUE(extra.Modifica_Campo_Global2(TEnumCampo(701), v, error));
    Unidades.Cambia_Default_Unit(MAG_Temperature, UNI_Celsius);
    TDatosExtraCampos copia(&punto);
    // Both kinds of value, number and text, must come through the assignment.
    copia = extra;
    EXPECT_TRUE(copia.Retorna_Val_Campo_Global1(campo, readTime, false, true));
    EXPECT_STREQ(readTime.texto, (std::string("27 ") + Unidades.Nombre_Unidad(UNI_Celsius)).c_str());
    EXPECT_TRUE(copia.Retorna_Val_Campo_Global1(TEnumCampo(701), readTime, false, true));
    EXPECT_STREQ(readTime.texto, "abc");
    EXPECT_EQ(copia.MemoriaUsada(), 48u + 32 + 3);
}

}  // namespace
