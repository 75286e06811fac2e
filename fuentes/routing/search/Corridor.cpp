/*
 * Draws a corridor around a guide route and tells whether a place lies in it, and with what road
 * class. Each leg of the guide gets a class and a half width, from its length, its place in the
 * route and, if known, its road data; its box is then painted into a sparse grid of cells. Later
 * boxes overwrite earlier ones, so the order of painting decides. The grid can be exported as a
 * bitmap with a calibration text.
 */
#include "routing/search/Corridor.h"

#include "drawing/bitmaps/TDibIG.h"
#include "files/TFicheroZKV.h"
#include "geo/positions/Distances.h"
#include "routing/network/TDataCeldaNodos.h"
#include "waypoints/routes/TRuta.h"

namespace {

// HalfWidth and ClassOf share this limit, so that a leg drawn as a long one also gets the width of
// one.
constexpr double kLongLegDegrees = 1;

}  // namespace

// ---- The picture

void TRedMapaBitsGuia::AnyadeCaja(TPointIG low, TPointIG high, int roadClass) {
    for (int y = low.y >> kPixelBits; y <= high.y >> kPixelBits; y++)
        for (int x = low.x >> kPixelBits, right = high.x >> kPixelBits; x <= right;) {
            // Fills a row in runs that end at a cell's border, with one lookup for each. From 100
            // to 300 these are 100 to 127, 128 to 255 and 256 to 300; both corners belong to the
            // box.
            const int end = std::min(right, x | (kCellSide - 1)) + 1;
            std::fill_n(&cells_[{x >> kCellBits, y >> kCellBits}][PlaceInCell(x, y)], end - x, roadClass + 1);
            x = end;
        }
}

bool TRedMapaBitsGuia::Dentro(TPointIG place, int& roadClass) const {
    const int x = place.x >> kPixelBits, y = place.y >> kPixelBits;
    const auto cell = cells_.find({x >> kCellBits, y >> kCellBits});
    // The class is assigned only where a cell exists, so an empty pixel there gives 0 - 1 = -1,
    // while a place without a cell leaves the caller's value alone.
    return cell != cells_.end() && (roadClass = cell->second[PlaceInCell(x, y)] - 1) >= 0;
}

void TRedMapaBitsGuia::Exporta_Rmap(const TStringNomFitx& folder) const {
    constexpr char kName[] = "debugmapbitsguia";
    constexpr double kCellDegrees = 360.0 / (1 << (31 - kPixelBits - kCellBits));
    constexpr uint32_t kPalette[] = {0xFFFFFF, 0x00FF00, 0xFFFF00, 0xFF0000,
                                     0x0000FF, 0x00FFFF, 0xFFFFFF, 0x999999};
    if (cells_.empty()) return;
    const auto [west, east] = std::ranges::minmax(cells_ | std::views::keys | std::views::elements<0>);
    const auto [south, north] = std::ranges::minmax(cells_ | std::views::keys | std::views::elements<1>);
    // One empty column and row follow the last cell, hence + 2; the calibrated right and top edges
    // below must count them too.
    const int width = (east + 2 - west) * kCellSide, height = (north + 2 - south) * kCellSide;
    TDibIG image;
    if (!image.Crea(width, height, 8, std::size(kPalette), kPalette)) return;
    image.SetYDirection(false);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const auto cell = cells_.find({west + (x >> kCellBits), south + (y >> kCellBits)});
            // Rows of the grid count northwards, so they are turned over here. The pixel is the
            // class + 1, at most kLongSegment + 1 = 7, which the eight colours cover.
            image.SetPixelIndex(x, height - 1 - y,
                                cell == cells_.end() ? 0 : cell->second[PlaceInCell(x, y)]);
        }
    TStringNomFitx file;
    file.Set_Path_y_Fitx(folder, DString(kName) << ".bmp");
    TFicheroZKV text;
    if (!image.SaveFile_BMP(file) ||
        (file.Cambia_Ext("imp"), !text.Abre(file, text.MF_Write | text.MF_Binary)))
        return;
    const double left = west * kCellDegrees, right = (east + 2) * kCellDegrees;
    const double bottom = south * kCellDegrees, top = (north + 2) * kCellDegrees;
    text.fprintf(
        "VarnoGPS MAP "
        "File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.4.f\r\nProjection=1,Lat/Long\r\nCoordinates=1\r\n"
        "Datum=WGS84\r\n</"
        "Header>\r\n<Map>\r\nBitmap=%s.bmp\r\nBitmapWidth=%d\r\nBitmapHeight=%d\r\nType=6\r\n</Map>\r\n",
        kName, width, height);
    text.fprintf(
        "<Calibration>\r\nP0=    0   ,    0      ,A,%.7f,%.7f\r\nP1=%d,%d,A,%.7f,%.7f\r\n"
        "P2=%d,    0      ,A,%.7f,%.7f\r\n</Calibration>\r\n",
        left, top, width, height, right, bottom, width, right, top);
}

// ---- The boxes

TPolilineaCoordsCajas::TPolilineaCoordsCajas(const TRuta& guide) {
    for (const TBaliza& waypoint : guide) points.push_back(waypoint.Coord);
    // Both lists are indexed like the points. If the numbers differ they stay empty, and widths
    // and classes come from the geometry alone.
    if (!guide.roadPath || guide.roadPath->Numero() != guide.Numero()) return;
    for (const TPuntRutaOnRoad& point : guide.roadPath->entries)
        classes_.push_back(point.leg.roadClass), roadMetres_.push_back(point.leg.distance);
}

double TPolilineaCoordsCajas::Degrees(int leg) const {
    return distancia(DegreesOf(points[leg]), DegreesOf(points[leg + 1]));
}

double TPolilineaCoordsCajas::HalfWidth(int leg, bool wide) const {
    constexpr double kShortLegDegrees = 0.0001, kNearlyStraight = 1.1;
    constexpr double kOuterShare = 0.85, kInnerShare = 0.4, kStraightShare = 0.05;
    constexpr int kFirstInnerLeg = 24, kOuterPointsAtEnd = 6;
    const int count = int(points.size());
    const double degrees = Degrees(leg), metres = Distancia(points[leg], points[leg + 1]);
    const bool measured = !wide && !roadMetres_.empty() && degrees > kShortLegDegrees && metres > 1;
    const double winding = measured ? std::max(roadMetres_[leg] / metres, 1.0) : 1;
    const bool isLong = degrees > kLongLegDegrees;
    const bool inner = !wide && (isLong || (leg >= kFirstInnerLeg && leg < count - kOuterPointsAtEnd));
    double half = degrees * winding *
                  (!inner                                 ? kOuterShare
                   : isLong && winding <= kNearlyStraight ? kStraightShare
                                                          : kInnerShare);
    const auto widen = [&](int step) {
        constexpr double kForAChange = 0.02, kForEachClass = 0.015;
        // Only a rise in class number adds width: 0.035 degrees for one step, 0.05 for two or
        // more.
        if (step > 0) half += std::min(step, 2) * kForEachClass + kForAChange;
    };
    if (classes_.empty() || leg < 1) return half;
    widen(classes_[leg] - classes_[leg - 1]);
    if (leg + 2 < count) widen(classes_[leg + 1] - classes_[leg + 2]);
    return half;
}

// The test for long legs comes first, so with road classes one near the ends still counts as long,
// except leg 0. Otherwise the first 15 and last 4 legs are near the ends; a guide of up to 19 legs
// has no others.
int TPolilineaCoordsCajas::ClassOf(int leg) const {
    constexpr int kLegsAtStart = 15, kLegsAtEnd = 4;
    if (!classes_.empty() && leg > 0 && Degrees(leg) > kLongLegDegrees) return TRedMapaBitsGuia::kLongSegment;
    if (leg < kLegsAtStart || leg >= std::ssize(points) - 1 - kLegsAtEnd) return TRedMapaBitsGuia::kNearEnds;
    return classes_.empty() ? 0 : classes_[leg];
}

// Where boxes overlap, the class that allows more is drawn later.
void TPolilineaCoordsCajas::CreaCajas(TRedMapaBitsGuia& picture, double margin, bool wide) const {
    const auto units = [](double lon, double lat) {
        return TPointIG(DegreesToUnits(std::clamp(lon, -180.0, 180.0)),
                        DegreesToUnits(std::clamp(lat, -90.0, 90.0)));
    };
    // A class that isn't in this list would leave its legs out of the picture.
    for (const int roadClass : {TRedMapaBitsGuia::kLongSegment, 0, 1, 2, 3, TRedMapaBitsGuia::kNearEnds})
        for (int leg = 0; leg + 1 < std::ssize(points); leg++) {
            if (ClassOf(leg) != roadClass) continue;
            const TPuntoCoord &p = points[leg], &q = points[leg + 1];
            const IndexBox box = IndexBox::Between(p.Lon(), p.Lat(), q.Lon(), q.Lat());
            const double half = HalfWidth(leg, wide), down = half + margin;
            // Degrees of longitude shrink with latitude: at 60 degrees a half width of 0.1 becomes
            // 0.2. Near a pole the quotient gets huge, and the clamp in `units` holds it at 180.
            const double across = half / std::cos(p.Lat() * std::numbers::pi / 180) + margin;
            picture.AnyadeCaja(units(box.minX - across, box.minY - down),
                               units(box.maxX + across, box.maxY + down), roadClass);
        }
}
