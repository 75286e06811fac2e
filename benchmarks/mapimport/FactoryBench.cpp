// Shapefile jobs on a made grid of streets, 100 m apart, with a turn ban at every tenth road. The argument is
// the junctions each way; there are twice its square in roads.
#include <benchmark/benchmark.h>

#include <fstream>

#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapimport/SourceJoining.h"
#include "mapimport/TMapImport.h"
#include "mapindex/host/TListaMapasPlugIn.h"

namespace {

namespace fs = std::filesystem;

// Runs the command inside the folder and throws with its text if it does not end with 0. The shell
// gets the path without quotes, so it must have no spaces.
void Shell(const fs::path& folder, const std::string& command) {
    if (std::system(("cd " + folder.string() + " && " + command).c_str())) throw std::runtime_error(command);
}

// Writes the grid as CSV, lets ogr2ogr turn it into the shapefiles of a job, and removes it all at
// the end. Process number and size are in the folder's name, so that neither two runs nor two
// sizes meet.
struct Sources {
    static constexpr double kStep = 0.0009;
    const fs::path folder;

    explicit Sources(int count)
        : folder(fs::temp_directory_path() /
                 ("factory-bench-" + std::to_string(getpid()) + "-" + std::to_string(count))) {
        fs::create_directories(folder / "src_/grid");
        // The folders must be set before the lists below are read.
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.c_str(), folder.c_str(), "",
                                   folder.c_str());
        // A static, so that the lists are read once in the process although Sources are made for
        // several sizes. Nobody needs the value itself.
        static const bool kReady [[maybe_unused]] = [] {
            DString error;
            return TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error) &&
                   (ListaMapasPlugIn->Init("", "", error), true);
        }();
        std::ofstream(folder / "version.ini") << "serieId=1\nversion_mpvf=26\n";
        // The job's bounds leave 0.01 degrees around the grid: with 100 junctions it ends at
        // latitude 1.09 and the bounds at 1.10.
        std::ofstream(folder / "grid.creator")
            << "cfgPath=SHP/\ninternationalId=1\nKeyboard=A\nsrc1=grid\nlat1=0.99\nlon1=8.99\nlat2="
            << 1.01 + count * kStep << "\nlon2=" << 9.01 + count * kStep << "\n";
        WriteRoads(count);
        // The square of one degree holds the grid up to 1111 junctions each way. The town below
        // has id 2 and lies in area 1; the roads name that 2 on both sides.
        std::ofstream(folder / "area.csv")
            << "WKT,ID,PARENT,NAME,LAYER\n\"POLYGON ((9 1,9 2,10 2,10 1,9 1))\",1,0,Land,7168\n";
        std::ofstream(folder / "town.csv")
            << "WKT,ID,PARENT,NAME,LAYER\n\"POLYGON ((9 1,9 2,10 2,10 1,9 1))\",2,1,Town,7168\n";
        // Only a header, which gives layers without any shapes.
        std::ofstream(folder / "none.csv") << "WKT,NAME,LAYER\n";
        // Each pair is target and source: the first gives src_/grid/roads.shp roads.csv at the end
        // of the command.
        for (const char* pair :
             {"roads.shp roads", "bans.shp bans", "countries.shp area", "towns.shp town",
              "settlements.shp none", "places.shp none", "areas.shp none", "lines.shp none"})
            Shell(folder,
                  std::string(
                      "ogr2ogr -oo KEEP_GEOM_COLUMNS=NO -oo AUTODETECT_TYPE=YES -lco RESIZE=YES src_/grid/") +
                      pair + ".csv");
    }
    ~Sources() { fs::remove_all(folder); }

    double Bytes() const {
        double all = 0;
        for (const fs::directory_entry& file : fs::directory_iterator(folder / "src_/grid"))
            all += double(file.file_size());
        return all;
    }

    void WriteRoads(int count) const {
        std::ofstream roads(folder / "roads.csv"), bans(folder / "bans.csv");
        roads.precision(9);
        roads << "WKT,ID,NAME,LAYER,SPEED,L_FROM,L_TO,L_TOWN,R_TOWN\n";
        bans << "WKT,FROM_ID,TO_ID\n";
        // Each junction has two roads, an even id to the east and an odd one to the north. With
        // 100 junctions, id 203 is x = 1, y = 1, north: Avenue 1 from there to the junction above.
        for (int id = 0; id < 2 * count * count; id++) {
            const int x = id / 2 % count, y = id / 2 / count, north = id % 2, street = north ? x : y;
            const double lon = 9 + x * kStep, lat = 1 + y * kStep;
            roads << "\"LINESTRING (" << lon << ' ' << lat << ',' << lon + !north * kStep << ' '
                  << lat + north * kStep << ")\"," << id + 1 << ',' << (north ? "Avenue " : "Street ")
                  << street << ',' << (street % 20 ? 6 : 2) << ",50,1,9,2,2\n";
            // The ID column starts at 1, hence the additions. The ban goes from the eastward road
            // of a junction to the northward road of the same junction.
            if (id % 10 == 0) bans << "POINT (9 1)," << id + 1 << ',' << id + 2 << '\n';
        }
    }
};

// Made once for each size, for that takes longer than what is measured.
const Sources& SourcesOf(const benchmark::State& state) {
    static std::map<int, Sources> made;
    const int count = int(state.range());
    // Builds the Sources in place and only when the size is new. A temporary one would remove the
    // folder as it died. References into a map stay good when others are added.
    return made.try_emplace(count, count).first->second;
}

// Of this process, since the last call: "VmHWM" is the most that it held, "VmRSS" what it holds.
double MemoryBytes(const std::string& kind) {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    // Goes word by word up to the label; the number after it is in kilobytes. Without the label
    // the result is 0.
    for (std::string word; status >> word && word != kind + ":";) continue;
    status >> kilobytes;
    // Writing 5 sets the peak back to what is held now, so the next VmHWM tells of the time since
    // this call.
    std::ofstream("/proc/self/clear_refs") << "5";
    return kilobytes * 1024;
}

void WholeJob(benchmark::State& state) {
    const Sources& sources = SourcesOf(state);
    // Read after the sources are there, so that making them does not count. The call also starts
    // the peak anew.
    const double before = MemoryBytes("VmRSS");
    for (auto _ : state) {
        TMonitorProc monitor;
        DString error;
        if (bool close;
            !TMapImport::MapImport((sources.folder / "grid.creator").c_str(), monitor, error, close))
            state.SkipWithError(error);
    }
    // The most memory the job took beyond the start, for each byte of its shapefiles.
    state.counters["memory/sources"] = (MemoryBytes("VmHWM") - before) / sources.Bytes();
}
BENCHMARK(WholeJob)->Arg(100)->Arg(316)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void GeoPackageOfGdal(benchmark::State& state) {
    const Sources& sources = SourcesOf(state);
    for (auto _ : state) Shell(sources.folder, "ogr2ogr -overwrite grid.gpkg src_/grid");
}
// ogr2ogr is a process of its own, whose work shows only in the wall time.
BENCHMARK(GeoPackageOfGdal)->Arg(316)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void Joining(benchmark::State& state) {
    const Sources& sources = SourcesOf(state);
    const auto in = [&](const char* name) { return TStringNomFitx((sources.folder / name).c_str()); };
    TMonitorProc monitor;
    // Joins the roads with themselves, four times the same file, shapes first and then the tables.
    for (auto _ : state) {
        JoinShapes(FileNames(4, in("src_/grid/roads.shp")), in("all.shp"), monitor);
        JoinTables(FileNames(4, in("src_/grid/roads.dbf")), in("all.dbf"), false, monitor);
    }
}
BENCHMARK(Joining)->Arg(316)->UseRealTime()->Unit(benchmark::kMillisecond);

// The yardstick for Joining: the shell reads the same road files four times and writes them out
// unchanged.
void Copying(benchmark::State& state) {
    const Sources& sources = SourcesOf(state);
    for (auto _ : state) Shell(sources.folder, "for n in 1 2 3 4; do cat src_/grid/roads.*; done >copy");
}
BENCHMARK(Copying)->Arg(316)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
