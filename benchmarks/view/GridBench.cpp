#include <benchmark/benchmark.h>
#include <cairo.h>

#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPSwx.h"

// A drag over the map area at 1920 x 1080: 60 pictures a second leave 16.7 ms for each.

namespace {

constexpr int kWidth = 1920, kHeight = 1080;

void Prepara() {
    static const bool once = [] {
        TStringNomFitx::Set_Carpetas(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
        DString error;
        TIdiomaDef::Init2(0, error);
        Datums->Lee(error);
        ListaProyecciones->Init(error);
        FontRender.Init();
        Config->General.View2DOpenGL = false;
        Config->Mapa.Pinta_Rejilla_Grados = true;
        Config->Mapa.Pinta_Labels_Rejilla_Grad = true;
        return true;
    }();
    (void)once;
}

// Step in degrees, pixels per metre.
void Arrastra(benchmark::State& state, float step, double scale) {
    Prepara();
    Config->Mapa.Escala_Rejilla_Grados = step;
    TDibIGrasterizable picture;
    TVisor_VarnoGPSwx map;
    map.context.width = kWidth;
    map.context.height = kHeight;
    map.Inicializa();
    if (scale > 0) map.context.Posiciona_Centro_y_Escala(TPuntoCoord(TPuntoGrados(2, 41)), float(scale));
    int cursor = 0, x = 500;
    map.LButtonDown({x, 500});
    for (auto _ : state) {
        x += x < 900 ? 3 : -400;
        map.MouseMove({x, 500}, 1, false, cursor);
        picture.Crea(kWidth, kHeight);
        map.context.BeginPaint(picture);
        map.context.RestoreAll();
        map.Pinta2();
        map.context.EndPaint();
        benchmark::DoNotOptimize(picture.GetBits());
    }
    map.context.Cerrar();
}

void Mundo(benchmark::State& state) { Arrastra(state, 10, 0); }
void Europa(benchmark::State& state) { Arrastra(state, 1, 0.0004); }

// The lines and labels of the whole world, and nothing else.
void Mundo_cairo(benchmark::State& state) {
    cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    for (auto _ : state) {
        cairo_t* cr = cairo_create(picture);
        cairo_set_source_rgb(cr, 1, 1, 1);
        cairo_paint(cr);
        cairo_set_source_rgb(cr, 0.6, 0.6, 0.6);
        cairo_set_line_width(cr, 1);
        cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
        for (int i = 0; i <= 36; i++) {
            cairo_move_to(cr, i * 53.3, 60);
            cairo_line_to(cr, i * 53.3, 1020);
        }
        for (int i = 0; i <= 18; i++) {
            cairo_move_to(cr, 0, 60 + i * 53.3);
            cairo_line_to(cr, kWidth, 60 + i * 53.3);
        }
        cairo_stroke(cr);
        cairo_set_source_rgb(cr, 0, 0, 0);
        for (int i = 0; i <= 18; i++)
            for (int x : {0, 1890}) {
                cairo_move_to(cr, x, 64 + i * 53.3);
                cairo_show_text(cr, "40°N");
            }
        cairo_destroy(cr);
    }
    cairo_surface_destroy(picture);
}

}  // namespace

BENCHMARK(Mundo)->Unit(benchmark::kMillisecond);
BENCHMARK(Mundo_cairo)->Unit(benchmark::kMillisecond);
BENCHMARK(Europa)->Unit(benchmark::kMillisecond);
