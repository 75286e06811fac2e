// Liechtenstein as a fast map, as it is opened, and with Mapnik: the same features in the same look. The argument
// is the scale, in metres a pixel. With PICTURES set to a folder, each leaves its picture there.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "Mapnik.h"
#include "MapnikStyle.h"
#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "support/TestFolder.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

using benchmark::State;

constexpr int Width = 1920, Height = 1080;
constexpr double VaduzLongitude = 9.5215, VaduzLatitude = 47.1392;
const std::string Extract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";

void Check(bool ok, const DString& error) {
    if (!ok) throw std::runtime_error(error.c_str());
}

struct Town {
    Town() {
        DString error;
        TStringNomFitx::Set_Carpetas(BUILD_DATA, BUILD_DATA, folder.Ruta().c_str(), folder.Ruta().c_str(), "", folder.Ruta().c_str());
        Check(TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error), error);
        FontRender.Init();
        ListaMapasPlugIn->Init("", "", error);
        const std::string osm = Path("town.osm"), icons = Path("icons");
        if (std::system(("osmium cat " + Extract + " -o " + osm + " && unzip -qo " BUILD_DATA "/symbols/poiicons.zip -d " + icons).c_str()))
            throw std::runtime_error("osmium or unzip failed");
        Check(source.Lee(osm.c_str(), error, nullptr) && source.Crea__TDib(error, false, nullptr, nullptr), error);
        projection.Set_Proyeccion("UTM 32N");
        source.viewProjection = std::make_unique<TProyeccion>(projection);
        Check(source.GravateComo(Path("town.mpvf").c_str(), error, nullptr, nullptr), error);
        Check(fast.Lee(Path("town.mpvf").c_str(), error, nullptr) && fast.Crea__TDib(error, false, nullptr, nullptr), error);
        WriteShapes(Features(), projection, folder.Ruta());
    }
    std::string Path(const char* name) const { return folder.Ruta() + "/" + name; }
    TCjtoPolilineasCoords& Features() { return *source.vectorMap->GetPolilineas(); }

    static Town& Get() {
        static auto& town = *new Town;
        return town;
    }

    TestFolder folder;
    TMapa source, fast;
    TProyeccion projection;
};

std::string PictureFile(const char* name, const State& state) {
    const char* pictures = std::getenv("PICTURES");
    return pictures ? std::string(pictures) + "/" + name + std::to_string(state.range()) : "";
}

void Paint(State& state, TMapa Town::*map, const char* name) {
    Town& town = Town::Get();
    IDC_VarnoGPS view;
    view.width = Width, view.height = Height;
    view.Set_Proyeccion(town.projection);
    TPuntoCoord vaduz;
    vaduz.Set_Grados(VaduzLongitude, VaduzLatitude);
    view.Posiciona_Centro_y_Escala(vaduz, 1 / float(state.range()));
    TDibIGrasterizable picture;
    picture.Crea(Width, Height);
    const auto paint = [&] {
        view.BeginPaint(picture);
        view.RestoreAll();
        view.ClearLabels();
        view.Clear(TColoresIG::White);
        view.CalculaZonaRect0();
        (town.*map).Pinta(view, false, nullptr, nullptr);
        view.EndPaint();
    };
    paint();
    for (auto _ : state) paint();
    if (const std::string file = PictureFile(name, state); !file.empty()) picture.SaveFile_BMP((file + ".bmp").c_str());
    view.Cerrar();
}

void PaintWithMapnik(State& state) {
    Town& town = Town::Get();
    MapnikMap map(WriteStyle(town.Features(), double(state.range()), town.folder.Ruta()), Width, Height);
    TPuntoCoord vaduz;
    vaduz.Set_Grados(VaduzLongitude, VaduzLatitude);
    vector2D centre;
    town.projection.Coords_a_Proyeccion(vaduz, centre, -1);
    const vector2D reach = vector2D(Width, Height) * (double(state.range()) / 2);
    const auto paint = [&] { map.Paint(centre.x - reach.x, centre.y - reach.y, centre.x + reach.x, centre.y + reach.y); };
    paint();
    for (auto _ : state) paint();
    if (const std::string file = PictureFile("mapnik", state); !file.empty()) map.Save(file + ".png");
}

#define SCALES Arg(1)->Arg(5)->Arg(30)->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(Paint, fast, &Town::fast, "fast")->SCALES;
BENCHMARK_CAPTURE(Paint, unconverted, &Town::source, "source")->SCALES;
BENCHMARK(PaintWithMapnik)->SCALES;

}  // namespace
