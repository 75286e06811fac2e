/*
 * Measures how fast a view that shows little but a degree grid is redrawn while it is dragged.
 * Drag builds a new scene, switches the grid on in the shared Config, loads an empty chart of the
 * world and leaves the timed moves and paints to ViewScene::Drag. World and Europa differ only in
 * grid step and scale. WorldByCairo draws similar lines and labels with bare Cairo, as a yardstick
 * for World.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>

#include "ViewScene.h"
#include "document/TPerfil.h"

// A drag over the map area at 1920 x 1080: 60 pictures a second leave 16.7 ms for each.

namespace {

// Step in degrees, pixels per metre.
void Drag(benchmark::State& state, float step, double scale) {
    ViewScene scene;
    Config->Mapa.Pinta_Rejilla_Grados = true;
    Config->Mapa.Pinta_Labels_Rejilla_Grad = true;
    Config->Mapa.Escala_Rejilla_Grados = step;
    TRectCoord world;
    world.Importa_LatLon84(-180, -90, 180, 90);
    scene.view->Recarga_Chart_Vacia(world, nullptr);
    scene.view->Calcula_Vistas_Chart_Primario(false, {}, false);
    // A scale of 0 leaves the view as the chart set it. At 0.0004 the 1920 pixels span 4800 km.
    if (scale > 0) scene.view->idc.Posiciona_Centro_y_Escala(TPuntoCoord(TPuntoGrados(2, 41)), float(scale));
    scene.Drag(state);
    // Config outlives the scene, so the grid would otherwise stay on for the benchmarks that
    // follow in this process.
    Config->Mapa.Pinta_Rejilla_Grados = false;
}

void World(benchmark::State& state) { Drag(state, 10, 0); }
void Europa(benchmark::State& state) { Drag(state, 1, 0.0004); }

// The lines and labels of the whole world, and nothing else.
void WorldByCairo(benchmark::State& state) {
    cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    for (auto _ : state) {
        cairo_t* cr = cairo_create(picture);
        cairo_set_source_rgb(cr, 1, 1, 1);
        cairo_paint(cr);
        cairo_set_source_rgb(cr, 0.6, 0.6, 0.6);
        cairo_set_line_width(cr, 1);
        cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
        // Lines for every ten degrees: 36 x 53.3 = 1918.8 fills the width, and 18 x 53.3 = 959.4
        // reaches from 60 to the lower end at 1020.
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

BENCHMARK(World)->Unit(benchmark::kMillisecond);
BENCHMARK(WorldByCairo)->Unit(benchmark::kMillisecond);
BENCHMARK(Europa)->Unit(benchmark::kMillisecond);
