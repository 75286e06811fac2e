#include "frames/shell/TGestorFormsPpal.h"
#include "support/GLContext.h"
#include "support/Near.h"
#include "view/WithView.h"
#include "view/TVisor_VarnoGPSwx.h"

class Visor : public WithView {
protected:
    Visor() {
        map.context.width = 1000;
        map.context.height = 600;
        map.context.onRepinta = [this] { repaints++; };
        map.Inicializa();
        Config->General.View2DOpenGL = false;
    }
    ~Visor() override {
        map.context.Cerrar();
        Config->General.View2DOpenGL.ResetValor();
    }
    vector2D Pixel(double lon, double lat) {
        vector2D p;
        map.context.cvar(Lugar(lon, lat), p);
        return p;
    }
    void Mueve(const TPointIG& p, bool ctrl = false) {
        int cursor = 0;
        map.MouseMove(p, 1, ctrl, cursor);
    }

    TVisor_VarnoGPSwx map;
    int repaints = 0;
};

TEST_F(Visor, BeginsWithTheWholeWorldWhateverTheSize) {
    for (float width : {1000.0f, 1600.0f}) {
        map.context.width = width;
        map.Cambio_Tamanyo();
        EXPECT_TRUE(Cerca(Pixel(-180, 0), width == 1000 ? 0 : 200, 300, 0.1));
        EXPECT_TRUE(Cerca(Pixel(0, 0), width / 2, 300, 0.1));
    }
    // Once the user has chosen a place, that stays in the middle.
    map.ZoomWheel(-120, {100, 100}, -1);
    TPuntoCoord middle, after;
    map.context.cvar_inv(map.context.GetClientRect().Centro(), middle);
    const double scale = map.context.Escala();
    map.context.width = 700;
    map.Cambio_Tamanyo();
    map.context.cvar_inv(map.context.GetClientRect().Centro(), after);
    EXPECT_NEAR(after.Lon(), middle.Lon(), 0.001);
    EXPECT_EQ(map.context.Escala(), scale);
}

TEST_F(Visor, AShortPressKeepsTheArrowAndALongerOnePans) {
    const vector2D before = Pixel(10, 10);
    map.LButtonDown({400, 300});
    Mueve({401, 301});
    EXPECT_EQ(map.context.default_mode, TZoomScrolls::NADA);
    Mueve({402, 301});
    EXPECT_EQ(map.context.default_mode, TZoomScrolls::PAN);
    repaints = 0;
    Mueve({452, 281});
    EXPECT_GT(repaints, 0);
    map.LButtonUp({452, 281});
    EXPECT_TRUE(Cerca(Pixel(10, 10), before.x + 52, before.y - 19, 0.01));

    map.CntrButtonDown({400, 300});
    Mueve({460, 300}, true);
    map.LButtonUp({460, 300});
    EXPECT_TRUE(Cerca(Pixel(10, 10), before.x + 52, before.y - 19, 0.01));
}

TEST_F(Visor, WheelZoomsAboutTheMouse) {
    const TPointIG mouse(700, 200);
    TPuntoCoord under, after;
    map.context.cvar_inv(mouse, under);
    const double scale = map.context.Escala();
    map.ZoomWheel(-120, mouse, -1);
    map.ZoomWheel(-120, mouse, -1);  // before it was painted
    EXPECT_NEAR(map.context.Escala(), scale / 0.64, scale * 1e-5);
    map.context.cvar_inv(mouse, after);
    EXPECT_NEAR(after.Lon(), under.Lon(), 0.001);
    EXPECT_NEAR(after.Lat(), under.Lat(), 0.001);
    map.ZoomWheel(120, mouse, -1);
    EXPECT_NEAR(map.context.Escala(), scale / 0.8, scale * 1e-5);
}

TEST_F(Visor, Commands) {
    const double scale = map.context.Escala();
    const vector2D before = Pixel(0, 0);
    int checks = 0;
    map.onActuChecks = [&] { checks++; };
    EXPECT_EQ(map.Estado_Comanda(127), ComandaVisible);
    float wide = 0;
    map.context.scroll_callback = [&](float, float visible, float, float) { wide = visible; };
    EXPECT_TRUE(map.Ejecuta_Comanda(101, nullptr));
    EXPECT_GT(map.context.Escala(), scale);
    EXPECT_NEAR(wide, 0.8, 0.01);
    map.context.scroll_callback = nullptr;
    EXPECT_TRUE(map.Ejecuta_Comanda(135, nullptr));  // a quarter of the window to the right
    EXPECT_NEAR(Pixel(0, 0).x, before.x - 250, 1);
    EXPECT_EQ(map.Estado_Comanda(127), ComandaVisible | ComandaActiva);
    EXPECT_TRUE(map.Ejecuta_Comanda(127, nullptr));
    EXPECT_NEAR(map.context.Escala(), scale, scale * 1e-5);
    EXPECT_TRUE(Cerca(Pixel(0, 0), before.x, before.y, 1));

    EXPECT_TRUE(map.Ejecuta_Comanda(113, nullptr));
    EXPECT_EQ(Config->Mapa.Escala_Rejilla_UTM, 25);
    EXPECT_TRUE(map.Estado_Comanda(113) & ComandaMarcada);
    EXPECT_TRUE(map.Ejecuta_Comanda(104, nullptr));
    EXPECT_TRUE(map.Estado_Comanda(104) & ComandaMarcada);
    map.LButtonDown({400, 200});
    Mueve({500, 260});
    map.LButtonUp({500, 260});
    EXPECT_NEAR(map.context.Escala(), scale * 10, scale * 0.01);
    EXPECT_EQ(checks, 4);  // each grid and tool, and twice the first view to come back to
    EXPECT_TRUE(map.Ejecuta_Comanda(127, nullptr));
    EXPECT_NEAR(map.context.Escala(), scale, scale * 1e-5);

    EXPECT_TRUE(map.Ejecuta_Comanda(129, nullptr));
    EXPECT_EQ(Config->Windows.Vision_Nocturna, 1);
    EXPECT_TRUE(map.Estado_Comanda(129) & ComandaMarcada);
    EXPECT_TRUE(map.Ejecuta_Comanda(129, "0"));
    EXPECT_EQ(Config->Windows.Vision_Nocturna, 0);

    EXPECT_FALSE(map.Ejecuta_Comanda(999999, nullptr));
    EXPECT_EQ(map.Estado_Comanda(999999), -1);
}

TEST_F(Visor, GlidesOnAfterAFastDrag) {
    Config->Vistas.Use_Inertial_Panning_p2 = true;
    bool timer = false;
    map.onStartTimerPlay = [&](bool on) { timer = on; };
    const vector2D before = Pixel(0, 0);
    map.Ejecuta_Comanda(105, nullptr);
    map.LButtonDown({400, 300});
    for (int x = 420; x <= 500; x += 20) {
        usleep(15000);
        Mueve({x, 300});
        map.EvTimer(-1);
    }
    map.LButtonUp({500, 300});
    EXPECT_TRUE(timer);
    for (int i = 0; i < 10; i++) {
        usleep(10000);
        EXPECT_TRUE(map.EvTimer(-1));
    }
    EXPECT_GT(Pixel(0, 0).x, before.x + 110);
    map.LButtonDown({500, 300});  // a touch stops it
    EXPECT_FALSE((usleep(2000), map.EvTimer(-1)));
    Config->Vistas.Use_Inertial_Panning_p2.ResetValor();
}

// The same picture, whoever paints it.
TEST_F(Visor, PaintsWithOpenGLWhenTheSettingAsksForIt) {
    Config->Mapa.Pinta_Rejilla_Grados = true;
    Config->Mapa.Escala_Rejilla_Grados = 30;
    GLContext screen(1000, 600);
    ASSERT_TRUE(screen.ok);
    map.ventana_opengl = &screen;
    Config->General.View2DOpenGL = true;
    map.Pinta2();
    EXPECT_TRUE(map.context.EnOpenGL());
    const auto dark = [&](int x, int y) { return screen.At(x, y).Red() < 250; };
    EXPECT_EQ(dark(499, 250) + dark(500, 250) + dark(501, 250), 1);
    EXPECT_EQ(dark(270, 299) + dark(270, 300) + dark(270, 301), 1);
    EXPECT_FALSE(dark(470, 270));
    EXPECT_FALSE(Config->General.View2DOpenGL);  // there is no graphics card here
}

TEST_F(Visor, PaintsInSoftwareWhereThereIsNoOpenGL) {
    Config->Mapa.Pinta_Rejilla_Grados = true;
    Config->Mapa.Escala_Rejilla_Grados = 30;
    Config->General.View2DOpenGL = true;
    ASSERT_TRUE(picture.Crea(1000, 600) && map.context.BeginPaint(picture));
    map.Pinta2();
    map.context.EndPaint();
    EXPECT_TRUE(Hay(500, 250));
    EXPECT_FALSE(Hay(470, 270));
}
