/*
 * Works out how many pages an area needs at a scale and where each page lies. The constructor
 * measures the area in millimetres of ground, settles the scale and builds a model page in the
 * middle. Page then copies that model and moves its centre.
 */
#include "view/export/PageLayout.h"

#include "geo/positions/TPuntoCoord.h"

namespace {

constexpr double kMmPerMetre = 1000, kScreenPixelsPerMm = 96 / 25.4;

// A plane that stretches the ground more one way than the other has no one scale: Mercator's takes its place.
void MakeConformal(Sheet& sheet, vector2D& ground) {
    constexpr double kMostStretch = 0.01;
    TPuntoCoord middle;
    // Nothing changes if both directions agree within 1 percent, or if the centre can't be turned
    // into coordinates.
    if (std::abs(ground.x / ground.y - 1) < kMostStretch ||
        !sheet.projection.Proyeccion_a_Coords(sheet.centre, middle, -1))
        return;
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    mercator.SetUnidadMetros(true);
    if (!mercator.Coords_a_Proyeccion(middle, sheet.centre, -1)) return;
    sheet.projection = mercator;
    sheet.mapAngle = 0;
    ground = GroundScale(mercator, sheet.centre);
}

// A need of 2.005 pages gives 2, one of 2.02 gives 3. The upper limit keeps the conversion to int
// in range.
int PagesAlong(double needed, double room) {
    constexpr double kSlack = 0.01, kMost = 1e6;  // of a page: nobody misses a strip that thin
    return int(std::clamp(std::ceil(needed / room - kSlack), 1.0, kMost));
}

}  // namespace

PageLayout::PageLayout(const Sheet& area, const vector2D& room, double scale, bool severalPages)
    : middle_(area) {
    vector2D ground = GroundScale(area.projection, area.centre);
    // Taken before MakeConformal, which may replace the projection and ground.
    const vector2D mm = vector2D(area.width * ground.x, area.height * ground.y) * (kMmPerMetre / area.scale);
    MakeConformal(middle_, ground);
    // The larger ratio wins, so that both sides fit.
    scale_ = scale > 0 ? scale : std::max(mm.x / room.x, mm.y / room.y);
    middle_.width = int(room.x * kPixelsPerMm), middle_.height = int(room.y * kPixelsPerMm);
    // At 1:25 000 on true ground: 1000 / 25000 * 8 = 0.32 pixels a metre.
    middle_.scale = (ground.x + ground.y) / 2 * kMmPerMetre / scale_ * kPixelsPerMm;
    middle_.symbolScale = float(kPixelsPerMm / kScreenPixelsPerMm);

    const int columns = PagesAlong(mm.x / scale_, room.x), rows = PagesAlong(mm.y / scale_, room.y);
    if (severalPages)
        columns_ = columns, rows_ = rows;
    else
        cuts_ = columns > 1 || rows > 1;
}

Sheet PageLayout::Page(int index) const {
    const int column = index % columns_, row = index / columns_;
    Sheet page = middle_;
    // Offsets count from the model page's left edge: one column gives 0.5 widths, its own centre;
    // two give 0 and 1, so they meet in the middle.
    page.centre =
        middle_.PlaneAt({(column + 1 - columns_ / 2.0) * page.width, (row + 1 - rows_ / 2.0) * page.height});
    page.continued = Pages() > 1;
    page.legend = index == columns_ - 1;  // it stands at the right, where no other page follows
    return page;
}
