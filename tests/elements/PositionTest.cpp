/*
 * Shows one point, punto, through TCoordsManager in several coordinate systems and changes it by
 * what a user would type. Reveal comes first in each test: it picks the system and sets c, on
 * which Campos, Texto and Change then call. A change goes straight into punto and marks its owner
 * e as modified. SetUp loads the datum and projection files before any of this.
 */
#include "elements/TCoordsManager.h"
#include "elements/fields/TCampos.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "support/TestElement.h"
#include "support/WithTexts.h"

// A position as the property panel shows and changes it.
class Position : public WithTexts {
protected:
    void SetUp() override {
        WithTexts::SetUp();
        for (const char* f : {"datumsb.dat", "projections.zip"})
            std::filesystem::copy(Path(BUILD_DATA) / f, datos / f);
        DString error;
        ASSERT_TRUE(Datums->Lee(error)) << error.c_str();
        ASSERT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
    }
    void TearDown() override {
        Singletons_DeleteAll();
        TCoordsManager::Direccion = nullptr;
        ListaProyecciones->Vacia();
        WithTexts::TearDown();
    }

    void Reveal(EProyeccion sistema, bool withAltitude = false) {
        Config->Coordenadas.Sistema = sistema;
        // Done before asking for the manager, so that it is made for the system just chosen. A
        // pointer kept from an earlier Reveal must not be used after this.
        Singletons_DeleteAll();
        c = TCoordsManager::GetGlobalCoordsManager(punto, e.get(), true, withAltitude);
    }
    std::string Campos() {
        TCampos campos;
        c->Obten_Campos_Props(campos);
        std::string t;
        for (const TDatosCampo& d : campos) t += std::to_string(d.campo) + " ";
        return t;
    }
    std::string Texto(int campo) {
        TValCampo val;
        c->Retorna_Val_Campo_Global1(TEnumCampo(campo), val, false, false);
        return val.texto.c_str();
    }
    bool Change(int campo, double valor, const char* texto = "") {
        TValCampo val(valor, texto, nullptr);
        return c->Modifica_Campo_Global2(TEnumCampo(campo), val, error);
    }

    std::unique_ptr<TestElement> e = std::make_unique<TestElement>("place");
    TPuntoCoord punto{TPuntoGrados(2.1, 41.5)};
    TCoordsManager* c = nullptr;
    DString error;
};

TEST_F(Position, OffersTheFieldsOfItsCoordinateSystem) {
    Reveal(PROY_LatLon, true);
    EXPECT_EQ(Campos(), "2508 2509 2504 2505 2516 2514 ");
    Reveal(PROY_UTM);
    EXPECT_EQ(Campos(), "2502 2503 2504 2505 2506 2507 ");
    Reveal(PROY_MGRS);
    EXPECT_EQ(Campos(), "2517 2504 2505 ");
    TCoordsManager::Direccion = [](const TPuntoCoord&, float, DString& t) {
        return t = "High Street 1", true;
    };
    // The address field appears as soon as Direccion is set, without a new Reveal. It can be read
    // but not changed.
    EXPECT_EQ(Campos(), "2517 2504 2505 2515 ");
    EXPECT_EQ(Texto(2515), "High Street 1");
    EXPECT_FALSE(c->Campo_Global_Editable(TEnumCampo(2515)));
}

TEST_F(Position, TakesWhatIsTyped) {
    Reveal(PROY_LatLon);
    EXPECT_TRUE(Change(2508, 0, "45.5N"));
    EXPECT_NEAR(punto.Lat(), 45.5, 1e-6);
    EXPECT_TRUE(Change(2508, 0, "41.5 7.25"));  // both
    // The longitude stays at 7.25, and the latitude becomes 42 + 30.6 / 60 = 42.51.
    EXPECT_TRUE(Change(2508, 0, "42 30.6"));    // minutes
    EXPECT_NEAR(punto.Lat(), 42.51, 1e-6);
    EXPECT_NEAR(punto.Lon(), 7.25, 1e-6);
    EXPECT_TRUE(Change(2509, -3.25));
    EXPECT_NEAR(punto.Lon(), -3.25, 1e-6);
    EXPECT_TRUE(e->Modificado());

    const TPuntoCoord before = punto;
    const struct {
        int campo;
        double valor;
        const char* texto;
    } badOnes[] = {
        {2508, 0, "somewhere"}, {2508, 90.01, ""}, {2509, 400, ""}, {2509, 0, "181W"}, {2508, 0, "12E"}};
    for (const auto& m : badOnes) {
        // Emptied each time, or the message of the former case would pass for this one's. A
        // refused value, such as 90.01 or an E in the latitude, must leave punto as it was.
        error = "";
        EXPECT_FALSE(Change(m.campo, m.valor, m.texto)) << m.texto << m.valor;
        EXPECT_GT(error.strlen(), 0);
        EXPECT_EQ(punto, before);
    }
}

// 41.5 N 2.1 E is 31 T 424883 4594655 (WGS 84), by PROJ.
TEST_F(Position, IsProjected) {
    Reveal(PROY_UTM);
    EXPECT_NEAR(atof(Texto(2502).c_str()), 424883, 1);
    EXPECT_NEAR(atof(Texto(2503).c_str()), 4594655, 1);
    EXPECT_EQ(Texto(2506), "31T");
    EXPECT_EQ(Texto(2502).find('.'), std::string::npos);
    Config->Coordenadas.Precision_Display = 2;
    // Six digits, the point and two decimals.
    EXPECT_EQ(Texto(2502).size(), 9u);

    const double lon = punto.Lon();
    EXPECT_TRUE(Change(2502, atof(Texto(2502).c_str()) + 1000, ""));
    EXPECT_NEAR((punto.Lon() - lon) * 83.5, 1, 0.02);  // kilometres at that latitude
    EXPECT_TRUE(Change(2506, 0, "30T"));
    // The same easting one zone to the west is 6 degrees less. The 1000 m added before make about
    // 0.012 degrees, which the tolerance covers.
    EXPECT_NEAR(punto.Lon(), lon - 6, 0.02);
    EXPECT_TRUE(Change(2507, 0));  // south
    EXPECT_LT(punto.Lat(), 0);

    EXPECT_TRUE(Change(2505, Datums->Obten_Datum_Str("European 1950")));
    EXPECT_EQ(Texto(2505), "European 1950");
    EXPECT_EQ(Config->Coordenadas.DatumDisplay, 0);
}

TEST_F(Position, IsForgottenWithItsOwner) {
    Reveal(PROY_LatLon);
    EXPECT_TRUE(c->PropsGotoParentOk());
    // punto lives on in the fixture, but without its owner c shows no fields and refuses the
    // change.
    e.reset();
    EXPECT_FALSE(c->PropsGotoParentOk());
    EXPECT_EQ(Campos(), "");
    EXPECT_FALSE(Change(2508, 10));
    EXPECT_NEAR(punto.Lat(), 41.5, 1e-6);
}
