// What editing and playing a track cost as it grows, and writing a large map.
#include <filesystem>
#include <fstream>

#include "ViewScene.h"
#include "commands/Commands.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "tracks/TVolGPS.h"
#include "view/ViewAnimator.h"

namespace {

// A scene with one made-up track of the given length, centred on its middle point, which is also
// selected. The benchmarks rely on both: one drags the point at the centre, the other plays from
// it.
struct LongTrack : ViewScene {
    explicit LongTrack(int points) {
        constexpr double kStep = 4e-5;  // degrees
        for (int i = 0; i < points; i++) {
            TPuntVol& point = track->puntos.Anyade();
            // One point a second on a winding line northwards. Each adds 2e-5 degrees of latitude,
            // about 2 metres, so a million points run from 41 to 61 degrees.
            point.Coord = TPuntoCoord(TPuntoGrados(2 + 0.3 * std::sin(i * kStep), 41 + i * kStep / 2));
            point.Temps = 1.6e9 + i, point.Estado.joined = true;
        }
        track->RecalculateTodo();
        DString error;
        document->Anyade_Objeto(track, error);
        view->Modificado_Objetos(true, nullptr);
        view->idc.Posiciona_Centro_y_Escala(track->puntos[points / 2].Coord, 4);
        view->SetObjetoSeleccionado(track, points / 2, true);
    }

    // Initialised before the constructor's body runs, so the body can fill it.
    TVolGPS* const track = new TVolGPS;
};

// A point is dragged, and that is undone; each with its picture.
void MovePointAndUndo(benchmark::State& state) {
    LongTrack scene(int(state.range(0)));
    Config->Windows.Mostrar_Aviso_Tracks_Cntr = false;
    scene.view->Ejecuta_Comanda_ObjD(CMD_EditTrack);
    scene.Paint();
    ViewMouse& mouse = scene.view->Tool<ViewMouse>();
    for (auto _ : state) {
        // The middle of the picture is where LongTrack put the selected point, so the press falls
        // on it.
        const TPointIG from(kWidth / 2, kHeight / 2), to(from.x, from.y + 60);
        mouse.LButtonDown(from);
        mouse.MouseMove(to, ViewMouse::Left, false);
        mouse.LButtonUp(to);
        scene.Paint();
        // An empty undo list means that the drag missed the point. It has to be tested before the
        // undo, which puts the track back for the next iteration.
        if (!scene.document->undo.Numero()) state.SkipWithError("nothing moved");
        scene.view->Ejecuta_Comanda(CMD_Undo);
        scene.Paint();
    }
}

void PlayStepWithColours(benchmark::State& state) {
    LongTrack scene(int(state.range(0)));
    scene.view->Tool<ViewPainter>().Set_ColorVariable(CAMPO_VerticalSpeed);
    scene.view->Ejecuta_Comanda_ObjD(CMD_PlayFromHere);
    // Painted once before the timing, so the loop measures steps and not the start.
    scene.Paint();
    for (bool repaint = false; auto _ : state) {
        scene.view->Tool<ViewAnimator>().EvTimer(10, repaint);
        scene.Paint();
    }
    // Config outlives the scene, so the colouring is switched off for the benchmarks that follow.
    Config->Campos.Colorear = int(CAMPO_None);
}

// A map of 5,000 pixels square is written with 20,000.
void JoinMaps(benchmark::State& state) {
    constexpr int kSide = 5000;
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "bench-join";
    std::filesystem::create_directories(folder);
    TDibIGformat image;
    DString error;
    image.Crea(kSide, -kSide, 24);
    // At 24 bits a row has three bytes a pixel, 15,000 here. The pattern changes every 7 bytes and
    // 3 rows, so that the sheet isn't one flat colour.
    for (int y = 0; y < kSide; y++)
        for (int x = 0; x < 3 * kSide; x++) image.mem->Row(y)[x] = uint8_t(x / 7 ^ y / 3);
    image.Guarda((folder / "sheet.bmp").c_str(), error);
    // The two calibration points put 5000 pixels on 20,000 metres each way, which is 4 metres a
    // pixel. The bitmap's size is repeated in this text, so it has to change along with kSide.
    std::ofstream(folder / "sheet.imp")
        << "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=0,UTM,31,\nCoordinates=0\nDatum=WGS "
           "84\n</Header>\n"
           "<Map>\nBitmap=sheet.bmp\nBitmapWidth=5000\nBitmapHeight=5000\n</Map>\n"
           "<Calibration>\nP0=0,0,31T,400000,4520000\nP1=5000,5000,31T,420000,4500000\n</Calibration>\n";
    {
        // The scene has a block of its own, so that it is gone before the folder with its map is
        // removed.
        ViewScene scene;
        scene.view->Abre_Archivo((folder / "sheet.imp").c_str(), nullptr, nullptr, OPEN_MakeVisible);
        for (auto _ : state)
            scene.view->Ejecuta_Comanda(CMD_JoinMaps, false, DString((folder / "all.rmap").c_str()) << ",,1");
    }
    // The loop doesn't look at any result of the command, so the file itself shows whether it
    // worked.
    if (!std::filesystem::exists(folder / "all.rmap")) state.SkipWithError("nothing was written");
    std::filesystem::remove_all(folder);
}

BENCHMARK(MovePointAndUndo)->Arg(1000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(PlayStepWithColours)->Arg(1000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(JoinMaps)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kSecond);

}  // namespace
