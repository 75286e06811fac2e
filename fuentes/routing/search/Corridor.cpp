#include "routing/search/Corridor.h"

#include "drawing/bitmaps/TDibIG.h"
#include "files/TFicheroZKV.h"
#include "geo/positions/Distances.h"
#include "routing/network/TDataCeldaNodos.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double LongLegDegrees = 1;

}  // namespace

// ---- The picture

void TRedMapaBitsGuia::AnyadeCaja(TPointIG low, TPointIG high, int roadClass) {
    for (int y = low.y >> PixelBits; y <= high.y >> PixelBits; y++)
        for (int x = low.x >> PixelBits, right = high.x >> PixelBits; x <= right;) {
            const int end = std::min(right, x | (CellSide - 1)) + 1;
            std::fill_n(&cells_[{x >> CellBits, y >> CellBits}][PlaceInCell(x, y)], end - x, roadClass + 1);
            x = end;
        }
}

bool TRedMapaBitsGuia::Dentro(TPointIG place, int& roadClass) const {
    const int x = place.x >> PixelBits, y = place.y >> PixelBits;
    const auto cell = cells_.find({x >> CellBits, y >> CellBits});
    return cell != cells_.end() && (roadClass = cell->second[PlaceInCell(x, y)] - 1) >= 0;
}

void TRedMapaBitsGuia::Exporta_Rmap(const TStringNomFitx& folder) const {
    constexpr char Name[] = "debugmapbitsguia";
    constexpr double CellDegrees = 360.0 / (1 << (31 - PixelBits - CellBits));
    constexpr uint32_t Palette[] = {0xFFFFFF, 0x00FF00, 0xFFFF00, 0xFF0000,
                                    0x0000FF, 0x00FFFF, 0xFFFFFF, 0x999999};
    if (cells_.empty()) return;
    const auto [west, east] = std::ranges::minmax(cells_ | std::views::keys | std::views::elements<0>);
    const auto [south, north] = std::ranges::minmax(cells_ | std::views::keys | std::views::elements<1>);
    const int width = (east + 2 - west) * CellSide, height = (north + 2 - south) * CellSide;
    TDibIG image;
    if (!image.Crea(width, height, 8, std::size(Palette), Palette)) return;
    image.SetYDirection(false);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const auto cell = cells_.find({west + (x >> CellBits), south + (y >> CellBits)});
            image.SetPixelIndex(x, height - 1 - y,
                                cell == cells_.end() ? 0 : cell->second[PlaceInCell(x, y)]);
        }
    TStringNomFitx file;
    file.Set_Path_y_Fitx(folder, DString(Name) << ".bmp");
    TFicheroZKV text;
    if (!image.SaveFile_BMP(file) ||
        (file.Cambia_Ext("imp"), !text.Abre(file, text.MF_Escribe | text.MF_Binario)))
        return;
    const double left = west * CellDegrees, right = (east + 2) * CellDegrees;
    const double bottom = south * CellDegrees, top = (north + 2) * CellDegrees;
    text.fprintf(
        "VarnoGPS MAP "
        "File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.4.f\r\nProjection=1,Lat/Long\r\nCoordinates=1\r\n"
        "Datum=WGS84\r\n</"
        "Header>\r\n<Map>\r\nBitmap=%s.bmp\r\nBitmapWidth=%d\r\nBitmapHeight=%d\r\nType=6\r\n</Map>\r\n",
        Name, width, height);
    text.fprintf(
        "<Calibration>\r\nP0=    0   ,    0      ,A,%.7f,%.7f\r\nP1=%d,%d,A,%.7f,%.7f\r\n"
        "P2=%d,    0      ,A,%.7f,%.7f\r\n</Calibration>\r\n",
        left, top, width, height, right, bottom, width, right, top);
}

// ---- The boxes

TPolilineaCoordsCajas::TPolilineaCoordsCajas(const TRuta& guide) {
    for (const TBaliza& waypoint : guide) points.push_back(waypoint.Coord);
    if (!guide.roadPath || guide.roadPath->Numero() != guide.Numero()) return;
    for (const TPuntRutaOnRoad& point : guide.roadPath->entries)
        classes_.push_back(point.leg.roadClass), roadMetres_.push_back(point.leg.distance);
}

double TPolilineaCoordsCajas::Degrees(int leg) const {
    return distancia(DegreesOf(points[leg]), DegreesOf(points[leg + 1]));
}

double TPolilineaCoordsCajas::HalfWidth(int leg, bool wide) const {
    constexpr double ShortLegDegrees = 0.0001, NearlyStraight = 1.1;
    constexpr double OuterShare = 0.85, InnerShare = 0.4, StraightShare = 0.05;
    constexpr int FirstInnerLeg = 24, OuterPointsAtEnd = 6;
    const int count = int(points.size());
    const double degrees = Degrees(leg), metres = Distancia(points[leg], points[leg + 1]);
    const bool measured = !wide && !roadMetres_.empty() && degrees > ShortLegDegrees && metres > 1;
    const double winding = measured ? std::max(roadMetres_[leg] / metres, 1.0) : 1;
    const bool isLong = degrees > LongLegDegrees;
    const bool inner = !wide && (isLong || (leg >= FirstInnerLeg && leg < count - OuterPointsAtEnd));
    double half = degrees * winding *
                  (!inner                                ? OuterShare
                   : isLong && winding <= NearlyStraight ? StraightShare
                                                         : InnerShare);
    const auto widen = [&](int step) {
        constexpr double ForAChange = 0.02, ForEachClass = 0.015;
        if (step > 0) half += std::min(step, 2) * ForEachClass + ForAChange;
    };
    if (classes_.empty() || leg < 1) return half;
    widen(classes_[leg] - classes_[leg - 1]);
    if (leg + 2 < count) widen(classes_[leg + 1] - classes_[leg + 2]);
    return half;
}

int TPolilineaCoordsCajas::ClassOf(int leg) const {
    constexpr int LegsAtStart = 15, LegsAtEnd = 4;
    if (!classes_.empty() && leg > 0 && Degrees(leg) > LongLegDegrees) return TRedMapaBitsGuia::LongSegment;
    if (leg < LegsAtStart || leg >= std::ssize(points) - 1 - LegsAtEnd) return TRedMapaBitsGuia::NearEnds;
    return classes_.empty() ? 0 : classes_[leg];
}

// Where boxes overlap, the class that allows more is drawn later.
void TPolilineaCoordsCajas::CreaCajas(TRedMapaBitsGuia& picture, double margin, bool wide) const {
    const auto units = [](double lon, double lat) {
        return TPointIG(Grados_a_Unidades(std::clamp(lon, -180.0, 180.0)),
                        Grados_a_Unidades(std::clamp(lat, -90.0, 90.0)));
    };
    for (const int roadClass : {TRedMapaBitsGuia::LongSegment, 0, 1, 2, 3, TRedMapaBitsGuia::NearEnds})
        for (int leg = 0; leg + 1 < std::ssize(points); leg++) {
            if (ClassOf(leg) != roadClass) continue;
            const TPuntoCoord &p = points[leg], &q = points[leg + 1];
            const IndexBox box = IndexBox::Between(p.Lon(), p.Lat(), q.Lon(), q.Lat());
            const double half = HalfWidth(leg, wide), down = half + margin;
            const double across = half / std::cos(p.Lat() * std::numbers::pi / 180) + margin;
            picture.AnyadeCaja(units(box.minX - across, box.minY - down),
                               units(box.maxX + across, box.maxY + down), roadClass);
        }
}
