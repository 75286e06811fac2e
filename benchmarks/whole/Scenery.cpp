/*
 * Makes the data files that the whole-program benchmark opens: a huge raster map, many tracks, a
 * file of waypoints and one GPX track of a million points. The constructor sets the paths and
 * passes each file through MakeOnce, which calls the writer only when the file doesn't exist yet.
 * The map is written byte by byte in the rmap layout, while tracks and waypoints are built as the
 * program's own objects and saved by them. Failures are thrown as exceptions.
 */
#include "whole/Scenery.h"

#include <cmath>
#include <fstream>
#include <random>
#include <stdexcept>

#include "maps/rmap/RmapFormat.h"
#include "maps/rmap/TCeldaRaster.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace fs = std::filesystem;

namespace {

constexpr double kWest = 0.8, kEast = 2.8, kSouth = 40.8, kNorth = 42.2;  // of the data

void Check(bool ok, const DString& error) {
    if (!ok) throw std::runtime_error(error.c_str());
}

// Under another name until it is whole, so that a stopped run leaves no half file.
template <class Make>
void MakeOnce(const fs::path& file, const Make& make) {
    // A file that exists is taken as it is, so after a change to a writer the old files must be
    // deleted by hand.
    if (fs::exists(file)) return;
    // The prefix keeps the extension, which is all that tells a .trk from a .gpx in WriteTrack.
    // The same folder keeps the rename within one file system.
    const fs::path begun = file.parent_path() / ("begun-" + file.filename().string());
    make(begun);
    fs::rename(begun, file);
}

// ---- The map

constexpr int kSide = 200'000, kTile = 256, kMotif = 8;  // the picture repeats after so many cells each way
// Sides are halved, rounding up, while they are at least this long: 200000, 100000 and so on to
// 391 and 196, which makes 11 levels.
constexpr int kSmallestLevel = 128;

std::vector<uint8_t> Cell(int column, int row) {
    // One full wave spans the motif of 8 x 256 = 2048 pixels. The factors of u and v below are
    // whole numbers, so the pattern joins without a seam where the motif repeats.
    constexpr double kWave = 2 * M_PI / (kMotif * kTile);
    TCeldaRaster cell;
    cell.dib.Crea(kTile, -kTile, 24);
    unsigned noise = unsigned(column * 7919 + row);
    for (int y = 0; y < kTile; y++)
        for (int x = 0; x < kTile; x++) {
            const double u = (column * kTile + x) * kWave, v = (row * kTile + y) * kWave;
            const double height = std::sin(3 * u + 2 * std::sin(2 * v)) + std::cos(5 * v + std::sin(4 * u));
            // Contours lie at each sixth of the height: 0.5 gives 3.0 and is on a line, 0.55 gives
            // 3.3 and is not.
            const bool contour = std::fabs(height * 6 - std::round(height * 6)) < 0.06;
            // Unsigned arithmetic wraps by definition. The top three bits, 0 to 7, serve as grain.
            // With heights from -2 to 2 the channels stay between 126 and 236, so the cast to a
            // byte never overflows.
            noise = noise * 1103515245 + 12345;
            uint8_t* const pixel = cell.dib.mem->Row(y) + 3 * x;
            for (int i = 0; i < 3; i++)
                pixel[i] = uint8_t((contour ? 150 : 205) + 12 * height * (i - 1) + (noise >> 29));
        }
    DString error;
    Check(cell.Guarda_Raster(CELL_Jpeg, {{24, nullptr, 0}, {kTile, kTile}}, error), error);
    return cell.datos_crudos;
}

// An rmap file whose levels share the cells of the motif: a map of any size, in a moment.
void WriteMap(const fs::path& name) {
    std::ofstream file(name, std::ios::binary);
    // Writes the bytes of each value as they lie in memory, so the type of an argument sets the
    // width of its field: 0LL takes 8 bytes and 0 takes 4. Changing a literal's type would shift
    // all that follows.
    const auto put = [&](auto... values) {
        (file.write(reinterpret_cast<const char*>(&values), sizeof values), ...);
    };
    std::vector<int> sides;
    for (int side = kSide; side >= kSmallestLevel; side = (side + 1) / 2) sides.push_back(side);

    file << rmap::kMagic;
    put(rmap::kNewestVersion, int(CELL_Jpeg), 0, kSide, -kSide, 24, 1, kTile, kTile);
    const auto placeOfText = file.tellp();
    // The zero in front holds the place of the text's offset, which is known only after the levels
    // are written.
    put(0LL, 0, int(sides.size()));
    const auto placeOfLevels = file.tellp();
    for (size_t i = 0; i < sides.size(); i++) put(0LL);

    long long cells[kMotif][kMotif];
    for (int row = 0; row < kMotif; row++)
        for (int column = 0; column < kMotif; column++) {
            cells[row][column] = file.tellp();
            const std::vector<uint8_t> record = Cell(column, row);
            file.write(reinterpret_cast<const char*>(record.data()), std::ssize(record));
        }
    std::vector<long long> levels;
    for (const int side : sides) {
        levels.push_back(file.tellp());
        const int count = rmap::CellsAlong(side, kTile);
        put(side, -side, count, count);
        // Each entry is the offset of one of the 64 stored cells: row 9, column 17 points to the
        // cell at 1, 1. Coarser levels reuse the same pictures rather than reduced ones.
        for (int row = 0; row < count; row++)
            for (int column = 0; column < count; column++) put(cells[row % kMotif][column % kMotif]);
    }
    // The sizes and the second calibration point repeat kSide and must change with it. The points
    // span 200 km over 200,000 pixels, so a pixel is one metre.
    const std::string text =
        "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=0,UTM,31,\nCoordinates=0\nDatum=WGS "
        "84\n</Header>\n"
        "<Map>\nBitmap=map.rmap\nBitmapWidth=200000\nBitmapHeight=200000\n</Map>\n"
        "<Calibration>\nP0=0,0,31T,300000,4700000\nP1=200000,200000,31T,500000,4500000\n</Calibration>\n";
    const long long textAt = file.tellp();
    // The length counts the closing zero, which is written with the text.
    put(rmap::kTextSection, int(text.size() + 1));
    file.write(text.c_str(), std::ssize(text) + 1);
    file.seekp(placeOfText), put(textAt);
    file.seekp(placeOfLevels);
    for (const long long level : levels) put(level);
    // A stream that failed once stays failed, so this one check covers all the writes above. When
    // it throws, MakeOnce doesn't reach its rename.
    Check(bool(file.flush()), "The map can't be written");
}

// ---- What lies on it

template <class Place>
void WriteTrack(const fs::path& name, int points, const Place& place) {
    TVolGPS track;
    // Only the lowest byte of kTrackColour is kept, so its value has to fit there for the painted
    // pixels to match it.
    track.color = TColorIG(0, 0, uint8_t(Scenery::kTrackColour));
    for (int i = 0; i < points; i++) {
        TPuntVol& point = track.puntos.Anyade();
        point.Coord = place(i);
        point.SetAlturaGPS(float(500 + 300 * std::sin(i * 1e-3)));
        point.Temps = 1.6e9 + i;
    }
    track.RecalculateTodo();
    DString error;
    Check(track.GravateComo(name.c_str(), error), error);
}

}  // namespace

Scenery::Scenery(const fs::path& folder)
    : map(folder / "map.rmap"), waypoints(folder / "waypoints.wpt"), millionPoints(folder / "million.gpx") {
    constexpr int kTracks = 1000, kPoints = 10'000, kWaypoints = 100'000, kMillion = 1'000'000;
    constexpr double kStep = 5e-5;  // degrees: some 5 m
    std::mt19937 random(1);
    const auto between = [&](double from, double to) {
        return std::uniform_real_distribution<double>(from, to)(random);
    };
    fs::create_directories(folder / "tracks");
    MakeOnce(map, WriteMap);
    for (int i = 0; i < kTracks; i++) {
        double lon = between(kWest, kEast), lat = between(kSouth, kNorth), heading = 0;
        // The path is listed even when the file is already there, as the benchmark opens every
        // track.
        tracks.push_back(folder / "tracks" / (std::to_string(i) + ".trk"));
        MakeOnce(tracks.back(), [&](const fs::path& name) {
            WriteTrack(name, kPoints, [&](int) {
                heading += between(-1, 1) / 6;
                return TPuntoCoord(
                    TPuntoGrados(lon += kStep * std::sin(heading), lat += kStep * std::cos(heading)));
            });
        });
    }
    MakeOnce(waypoints, [&](const fs::path& name) {
        TBalizas file;
        for (int i = 0; i < kWaypoints; i++) {
            TBaliza& waypoint = file.Anyade();
            waypoint.SetSubString(TBaliza::Name, DString("W") << i);
            waypoint.Coord = TPuntoCoord(TPuntoGrados(between(kWest, kEast), between(kSouth, kNorth)));
        }
        DString error;
        Check(file.GravateComo(name.c_str(), error), error);
    });
    MakeOnce(millionPoints, [&](const fs::path& name) {
        WriteTrack(name, kMillion, [](int i) {
            // The longitude runs from 0.8 to 2.8 and the latitude from 40.9 to 42.1, so the track
            // stays within the bounds of the other data.
            return TPuntoCoord(TPuntoGrados(1.8 + std::sin(i * 1e-4), 41.5 + 0.6 * std::cos(i * 3e-5)));
        });
    });
}
