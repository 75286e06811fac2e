/*
 * Checks that definition texts are parsed into a record, and that a projection class works with
 * points, texts, copies and comparisons. The fixture writes each text to a file and reads it into
 * one shared record, so a test has to examine the record before the next read. A small linear
 * projection is then added to the global list as code 120, and points and texts reach it through
 * that code.
 */
#include "geo/projections/TDatosProyeccion.h"

#include <fstream>

#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TListaProyecciones.h"
#include "support/Near.h"
#include "support/WithDatums.h"

class ProjectionDefinition : public WithDatums {
protected:
    // The temporary stream closes the file at the end of its statement, so Lee finds the text
    // complete. Clearing error keeps an earlier message from passing for a new one.
    bool Read(const char* text) {
        const std::string path = folder + "/VarnoProy_x.dat";
        std::ofstream(path) << text;
        error = "";
        return data.Lee(path.c_str(), error);
    }
    TDatosProyeccion data;
    DString error;
};

TEST_F(ProjectionDefinition, ReadsAFile) {
    ASSERT_TRUE(Read(
        "version=1\r\n\r\nPROJECTION=Lambert 2SP\r\nNAME=Somewhere\r\nLON_ORIGIN=2º30'0\"W\r\nLAT1=41.5\r\n"
        "FE=150000.5\r\nOTHER_NAMES=Here\r\nOTHER_NAMES=There\r\nPREFERED_DATUM=ED50\r\nUNIT=feet\r\n"));
    EXPECT_STREQ(data.nombre, "Somewhere");
    // West is negative: -(2 + 30/60) = -2.5.
    EXPECT_EQ(data.originLon, -2.5);
    EXPECT_EQ(data.lat1, 41.5);
    EXPECT_EQ(data.falseEasting, 150000.5);
    EXPECT_STREQ(data.otherNames, "Here;There;");
    EXPECT_EQ(data.preferredDatum, Datum("European 1950"));
    EXPECT_EQ(data.xyUnit, UNI_Foot);
    EXPECT_EQ(data.keys, 1 + 2 + 4 + 8 + 128 + 256);
    // The texts fail at four different checks: nothing to read, a key without a value, a version
    // other than 1, an unknown key.
    const struct {
        const char *text, *error;
    } bad[] = {{"", "TDatosProyeccion Err 1"},
               {"VERSION", "TDatosProyeccion Err 2"},
               {"VERSION=2", "TDatosProyeccion Err 3"},
               {"VERSION=1\nCOLOUR=red", "TDatosProyeccion Err 4"}};
    for (const auto& c : bad) {
        EXPECT_FALSE(Read(c.text));
        EXPECT_STREQ(error, c.error);
    }
}

// Ten units to the degree, and nothing south of the equator.
struct Simple : TProyeccionVirtual {
    double scale = 10;
    Simple() : TProyeccionVirtual(static_cast<EProyeccion>(120)) { idName = "Simple"; }
    // The coordinates are filled in even when a southern point is refused.
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const override {
        v.x = g.x * scale, v.y = g.y * scale;
        return g.y >= 0;
    }
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const override {
        g.x = v.x / scale, g.y = v.y / scale;
        return g.y >= 0;
    }
    void GetParams(TParamsProy& p, bool) override { p.Anyade_Double(scale, "Scale"); }
    // Only the scale is copied here; the copying test expects CreaCopia to bring the offsets
    // along.
    TProyeccionVirtual* Crea_Copia() const override {
        Simple* p = new Simple;
        p->scale = scale;
        return p;
    }
};

TEST_F(ProjectionDefinition, ServesPointsAndTheirTexts) {
    ListaProyecciones->Anyade(new Simple);
    const TPuntoCoord p(TPuntoGrados(3, 45)), south(TPuntoGrados(3, -45));
    TPuntoCoordE e(p);
    ASSERT_TRUE(e.Set_Tipo_Coords(static_cast<EProyeccion>(120), true));
    EXPECT_TRUE(Near(e, 30, 450, 1e-5));
    EXPECT_EQ(e.coord(), p);
    EXPECT_FALSE(TPuntoCoordE(south).Set_Tipo_Coords(static_cast<EProyeccion>(120), true));
    // Coord_a_String without a projection argument takes this global choice.
    GeoHooks.Sistema = 120;
    DString t;
    p.Coord_a_String(t);
    EXPECT_STREQ(t, "x=30  y=450");
    p.Coord_a_String(t, true);
    EXPECT_STREQ(t, "30\t450");
    // -3.06 * 10 is -30.6, which is rounded to -31 and not cut to -30.
    TPuntoCoord(TPuntoGrados(-3.06, 45)).Coord_a_String(t);
    EXPECT_STREQ(t, "x=-31  y=450");
    south.Coord_a_String(t);
    EXPECT_STREQ(t, "---");
    ListaProyecciones->Vacia();
}

TEST_F(ProjectionDefinition, CopiesAndCompares) {
    Simple a;
    a.offsets.xyUnit = UNI_Foot;
    a.preferredDatum = 0;
    a.checkPoints = "3E,45N,30,450;4E,46N,40,460;";
    const std::unique_ptr<TProyeccionVirtual> b(a.CreaCopia());
    EXPECT_TRUE(b->offsets.withOffsets);
    EXPECT_FALSE(*b == Simple());
    EXPECT_TRUE(*b == *std::unique_ptr<TProyeccionVirtual>(b->CreaCopia()));
    static_cast<Simple&>(*b).scale += 1e-5;
    EXPECT_FALSE(*b == *std::unique_ptr<TProyeccionVirtual>(a.CreaCopia()));
    DString t;
    EXPECT_TRUE(a.Verifica(t));
    EXPECT_STREQ(t, "_!!!!");
    // The numbers fit the scale, but Grados_a_Proyeccion returns false south of the equator, so
    // the check fails by refusal and not by a difference.
    a.checkPoints = "3E,45S,30,-450;";
    EXPECT_FALSE(a.Verifica(t));
    EXPECT_STREQ(t, "Error en Grados_a_Proyeccion ");
}
