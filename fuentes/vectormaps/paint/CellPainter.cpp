/*
 * Paints the cells of a vector map, either as a three-dimensional scene or as polygons, lines and
 * symbols with names on top. Paint first brings each cell's points into the projection of the
 * view, then Gather sorts the visible features into three lists, which are painted by the rank of
 * their styles. Lines and symbols also leave their places in streets_, so PaintNames has to follow
 * Paint. The lists point into the cells and their projected points, so both must stay as they are
 * until the names are done. path_ is shared scratch space: what is stroked is whatever was traced
 * last.
 */
#include "vectormaps/paint/CellPainter.h"

#include <optional>
#include <ranges>

#include "base/threads/Parallel.h"
#include "canvas/IDCcoord.h"
#include "drawing/MapNames.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "geo/projections/DateLine.h"
#include "maps/raster/RequestModes.h"
#include "polylines/paint/RoadMarks.h"
#include "settings/NightColours.h"
#include "settings/TConfig.h"
#include "vectormaps/paint/CellScene.h"

namespace {

// Pen styles up to kLastDashStyle are plain or dashed. PaintLine sets a brush as well for those
// above, and polygon outlines fall back to style 0.
constexpr int kHollowBrush = 1, kLastDashStyle = 5, kTunnelStyle = 8;
constexpr int kWidestPen = 1000, kNarrowestCasedRoad = 3, kNarrowestWithMouths = 7;
constexpr int kHalfOpaque = 128, kOpaque = 255;
constexpr int kPlainAmpersand = 0x800;

}  // namespace

// The styles are worked out for the scale that the canvas has now, and the night colours are
// looked up once, so a painter does not follow later changes of either.
CellPainter::CellPainter(IDCcoord& dc, const MapPlane& plane, const TCapasPolilineas& layers, int codepage,
                         const TStringNomFitx& mapFolder)
    : dc_(dc),
      plane_(plane),
      styles_(layers, float(dc.EscalaMpix())),
      codepage_(codepage),
      mapFolder_(mapFolder),
      smooth_(Config->Mapa.AntiAliasing),
      night_(NightColours()),
      path_(dc) {}

// ---- What is in sight

bool CellPainter::InScene() const { return dc_.modo == VIEW_Scene && dc_.InOpenGL(); }

// Gives the boxes, in the map's projection, that cover the window. If the two projections differ,
// a grid of 9 by 9 points is taken from the window to coordinates and on to the map, since
// straight edges may become curves. A single point that can't be converted makes the answer the
// whole map: too much is read rather than too little.
std::vector<TRectIGd> CellPainter::MapInSight(const TRectIGd& wholeMap) const {
    constexpr int kSteps = 8;
    const TRectIGd& window = path_.Window();
    if (plane_.IsThatOf(*dc_.Proyeccion())) return {window};
    std::optional<TRectIGd> seen;
    for (int row = 0; row <= kSteps; row++)
        for (int column = 0; column <= kSteps; column++) {
            vector2D p(window.left + window.Ancho() * column / kSteps,
                       window.bottom + window.Alto() * row / kSteps);
            TPuntoCoord place;
            if (!dc_.Proyeccion()->Proyeccion_a_Coords(p, place, -1) || !plane_.Project(place, p))
                return {wholeMap};
            if (!seen) seen.emplace(p, p);
            seen->Crece_Incluyendo(p.x, p.y);
        }
    std::vector<TRectIGd> boxes{*seen};
    // Near the date line the same place may lie a whole turn further east or west on the map, so
    // the box is tried on both sides and kept where it meets the map.
    if (const double turn = GapAtDateLine(plane_.projection, dc_.GetCoordCenter()))
        for (const double shift : {-turn, turn})
            if (const TRectIGd other(seen->left + shift, seen->right + shift, seen->top, seen->bottom);
                other.Touches(wholeMap))
                boxes.push_back(other);
    return boxes;
}

// The centre of the view in the map's projection, or the given point where it can't be projected.
vector2D CellPainter::ViewerOnMap(const vector2D& otherwise) const {
    vector2D p;
    return plane_.Project(dc_.GetCoordCenter(), p) ? p : otherwise;
}

// Points computed with hills also serve a flat view, but those without hills don't serve a scene.
bool CellPainter::IsStale(const TCeldaMapaVectFast& cell) const {
    return !cell.inView || cell.inView->projection != dc_.Proyeccion()->GetHandle() ||
           (InScene() && !cell.inView->overHills);
}

// Replaces the cell's projected points if they are stale, which invalidates references to the old
// ones. Paint therefore refreshes all its cells before Gather takes pointers to them.
TPantCoordsFast& CellPainter::InView(TCeldaMapaVectFast& cell) const {
    if (IsStale(cell))
        cell.inView = std::make_shared<TPantCoordsFast>(cell.content, plane_, *dc_.Proyeccion(), InScene());
    return *cell.inView;
}

// In a tilted view details end before the horizon.
bool CellPainter::ShowsAtItsDistance(const LayerStyle& style, const TRectIGd& box) const {
    // The scale is taken at the point of the box nearest to the bottom centre of the view, so a
    // large feature shows as soon as its near side qualifies. With a zoom_dist of 100 the limit is
    // a scale of 0.005, as 0.005 * 100 * 2 = 1. If that point has no pixel, the feature is kept.
    constexpr double kLeniency = 2;
    if (!style.layer || !style.layer->hay_dist) return true;
    const vector2D nearest(std::clamp(dc_.bottom_centre.x, box.left, box.right),
                           std::clamp(dc_.bottom_centre.y, box.bottom, box.top));
    TPointIG pixel;
    return !dc_.cvar_matrix(nearest, pixel) ||
           dc_.EscalaPuntY(pixel.y) * style.layer->zoom_dist * kLeniency >= 1;
}

// Appends to the lists without emptying them, so a painter serves one picture.
void CellPainter::Gather(TCeldaMapaVectFast& cell) {
    const TPantCoordsFast& shown = InView(cell);
    const std::vector<TPolilineaFast>& features = cell.content.features;
    const LayerStyle* style = nullptr;
    for (int i = 0; i < int(features.size()); i++) {
        const TPolilineaFast& f = features[i];
        // Neighbouring features often share a layer, so the style is looked up only when the layer
        // changes. This happens before the tests that skip a feature; otherwise the next one of
        // the same layer would be left with the style of an earlier layer.
        if (!i || f.TipoCapa != features[i - 1].TipoCapa) style = &styles_[f.TipoCapa];
        const TPantCoordsFast::Shape& shape = shown.shapes[i];
        if (!style->shows || !shape.count || !shape.box.Touches(path_.Window())) continue;
        if (dc_.modo != VIEW_Flat && !ShowsAtItsDistance(*style, shape.box)) continue;
        (f.IsPoint()     ? points_
         : f.IsPolygon() ? polygons_
                         : lines_)
            .push_back({&cell.content, &shown, style, i});
    }
}

void CellPainter::Paint(std::span<const HeldCell> cells, const PictureOf& pictureOf) {
    std::vector<TCeldaMapaVectFast*> stale;
    for (const HeldCell& cell : cells)
        if (IsStale(*cell)) stale.push_back(cell.get());
    // Each task replaces the points of its own cell only, so the threads need no lock as long as
    // no cell is listed twice.
    if (!stale.empty()) ParallelFor(stale.size(), [&](size_t i) { InView(*stale[i]); });

    if (InScene()) {
        // A little nearer than the terrain, whose bumps between two points would hide the roads.
        dc_.Set_Z_Level_OpenGL(1, 1);
        int facesLeft = Config->_3D.MaxBuildingFacesToDraw;
        for (size_t i = 0; i < cells.size(); i++) {
            const TDibVect& cell = cells[i]->content;
            // The holder lives until the end of the round, so it outlasts the painting that uses
            // the picture. A cell without texels, or for which no picture is found, falls back on
            // its own texture.
            TBlockerCelda holder;
            TDibIG* const picture = pictureOf && !cell.texels.empty() ? pictureOf(i, holder) : nullptr;
            PaintCellInScene(dc_, cell, *cells[i]->inView, styles_, mapFolder_,
                             picture ? picture : cell.texture.get(), facesLeft);
        }
        // The canvas is shared with other painters, so the depth is put back before leaving.
        dc_.Set_Z_Level_OpenGL(0, 1);
        return;
    }
    // Until the next scene elevation models may come and go.
    for (const HeldCell& cell : cells) cell->inView->groundKnown &= dc_.miniature;
    for (const HeldCell& cell : cells) Gather(*cell);
    // The sort is stable: features of equal rank stay in the order of the cells and of their
    // places within them, so the same cells give the same picture each time.
    for (std::vector<Item>* items : {&polygons_, &lines_, &points_})
        std::ranges::stable_sort(*items, {}, [](const Item& item) { return item.style->rank; });
    for (const Item& item : polygons_) Pinta_Poligono(item);
    PaintLines();
    for (const Item& item : points_) PaintSymbol(item);
}

// Places are named before streets, as in the maps that can be edited.
void CellPainter::PaintNames() {
    if (InScene()) return;
    dc_.SetFont(Config->Balizas.Fuente.f());
    // Backwards, so that the symbols painted last, those of the highest rank, are the first to
    // claim room for their names.
    for (const Item& item : points_ | std::views::reverse) PaintName(item);
    streets_.Pinta_StreetName(dc_, codepage_);
}

// Marks the whole family that the feature belongs to, not just the one piece. The mark is red, or
// blue where the layer itself is red and the mark would be lost.
void CellPainter::PintaSelect(TCeldaMapaVectFast& cell, int feature) {
    constexpr int kWidth = 1, kPointRadius = 15;  // tracks are thicker
    const LayerStyle& style = styles_[cell.content.features[feature].TipoCapa];
    dc_.SetPen(style.line == TColoresIG::LtRed || style.fill == TColoresIG::LtRed ? TColoresIG::LtBlue
                                                                                  : TColoresIG::LtRed,
               kWidth);
    int first, last;
    cell.content.GetPolylineFamily(feature, first, last);
    for (int i = first; i <= last; i++) {
        const Item item{&cell.content, &InView(cell), &style, i};
        if (item.Points().empty()) continue;
        if (item.Feature().IsPolygon())
            Outline(item, kWidth);
        else if (item.Feature().IsLine())
            path_.TraceLine(item.Points()), StrokePath(kWidth);
        else if (TPointIG centre; dc_.cvar_matrix(item.Points()[0], centre))
            dc_.Circle(centre, kPointRadius);
    }
}

// ---- Polygons

void CellPainter::Pinta_Poligono(const Item& item) {
    const LayerStyle& style = *item.style;
    // Two options make a fill give way: over raster maps it is left out, and over elevations alone
    // an opaque fill with the terrain option is painted half opaque. A layer that is translucent
    // anyway keeps its own opacity.
    const bool givesWay =
        style.fillOptions & (LayerStyle::NotOverPictures | LayerStyle::TranslucentOverTerrain);
    const bool filled =
        style.brushStyle != kHollowBrush && !(givesWay && dc_.underlay & IDCcoord::UNDERLAY_Rasters);
    if (filled) {
        const bool overTerrain = style.fillOptions & LayerStyle::TranslucentOverTerrain &&
                                 dc_.underlay & IDCcoord::UNDERLAY_Elevations;
        const bool ownColour = item.Feature().building >= 0 && !night_;
        dc_.SetHatchBrush(
            ownColour ? BuildingColour(item.cell->buildings[item.Feature().building]) : style.fill,
            style.brushStyle);
        Fill(item, overTerrain && style.opacity == kOpaque ? kHalfOpaque : style.opacity);
    }
    // An outline in the colour of a solid fill adds nothing to see, so it is dropped, except for a
    // thin stroke that smooths the edge. That stroke is limited to opaque fills, as on a
    // translucent one it would show as a darker rim.
    if (style.pixels <= 0 || (filled && !style.brushStyle && style.line == style.fill)) {
        // Only lines have soft edges.
        if (!filled || style.brushStyle || !smooth_ || style.opacity != kOpaque || dc_.modo != VIEW_Flat)
            return;
        dc_.SetPen(dc_.brush_color);
        return item.shown->shapes[item.index].hasCuts ? Outline(item, 1) : StrokePath(1);
    }
    dc_.SetPen(style.line, style.pixels, style.penStyle > kLastDashStyle ? 0 : style.penStyle);
    // Without cuts the pixels that Fill has just traced are stroked again, so nothing may use
    // path_ in between. Unfilled polygons and those with cuts have to be traced by Outline.
    filled && !item.shown->shapes[item.index].hasCuts ? StrokePath(style.pixels)
                                                      : Outline(item, style.pixels);
}

// A polygon of one ring leaves its pixels in `path_`.
void CellPainter::Fill(const Item& item, int opacity) {
    const TPantCoordsFast::Shape& shape = item.shown->shapes[item.index];
    if (shape.rings == 1) {
        path_.TraceRing(item.Points());
        // A ring needs more than three traced points to enclose anything. Four points are handed
        // over as three, without the last.
        if (path_.points.size() > 3)
            dc_.AlphaBlend_Polygon_i(path_.points.data(), int(path_.points.size()) - 1, opacity);
        return;
    }
    std::vector<std::vector<vector2D>> rings(shape.rings);
    // The points of all rings stand in one run, and ringOf tells them apart. Those with a negative
    // number belong to no ring and are left out.
    for (int i = shape.first; i < shape.first + shape.count; i++)
        if (const int ring = item.shown->ringOf[i]; ring >= 0) rings[ring].push_back(item.shown->points[i]);
    std::vector<TPointIG> pixels;
    std::vector<int> counts;
    for (const std::vector<vector2D>& ring : rings) {
        path_.TraceRing(ring);
        // A ring that has shrunk to nothing is skipped before either list grows, so pixels and
        // counts keep matching.
        if (path_.points.size() <= 3) continue;
        pixels.insert(pixels.end(), path_.points.begin(), path_.points.end());
        counts.push_back(int(path_.points.size()));
    }
    if (!counts.empty())
        dc_.AlphaBlend_PolyPolygon_i(pixels.data(), counts.data(), int(counts.size()), opacity);
}

// Draws the edges of a polygon except those marked as cuts, which are no real borders. The loop
// takes one step more than there are points, to return to the first. With points A, B, C, D and a
// cut after B, it strokes A-B and then C-D-A.
void CellPainter::Outline(const Item& item, int width) {
    const std::span<const vector2D> ring = item.Points();
    const int first = item.shown->shapes[item.index].first;
    stretch_.clear();
    for (size_t i = 0; i <= ring.size(); i++) {
        stretch_.push_back(ring[i % ring.size()]);
        if (i < ring.size() && !item.shown->cutFollows[first + i]) continue;
        if (stretch_.size() > 1) {
            path_.TraceLine(stretch_);
            StrokePath(width);
            // a line leaves out its end
            if (!path_.points.empty()) dc_.SetPixel(path_.points.back(), dc_.pen_color);
        }
        stretch_.clear();
    }
}

// ---- Lines

// With `metres`, it narrows towards the horizon.
void CellPainter::StrokePath(int width, float metres) {
    const TPointIG* piece = path_.points.data();
    for (const int count : path_.counts) {
        if (count > 1)
            metres > 0 ? dc_.PolylineGvar(piece, count, metres, width)
                       : dc_.Polyline(piece, count, nullptr, width, smooth_);
        piece += count;
    }
}

// What lies below the roads, the outlines of all roads, then the rest.
void CellPainter::PaintLines() {
    // The lines are sorted by rank, so the first cased one divides them. Painting all casings
    // before any inside lets roads flow into each other at junctions, where otherwise the edge of
    // one would cross the other.
    const auto roads = std::ranges::find_if(lines_, [](const Item& item) { return item.style->IsCased(); });
    for (const Item& item : std::span(lines_.begin(), roads)) PaintLine(item, Stroke::Inside);
    for (const Item& item : std::span(roads, lines_.end()))
        if (item.style->IsCased() && !item.Feature().EsTunel) PaintLine(item, Stroke::Casing);
    for (const Item& item : std::span(roads, lines_.end())) PaintLine(item, Stroke::Inside);
    for (const Item& item : lines_)
        if (item.Feature().EsTunel) PaintTunnelMouths(item);
}

void CellPainter::PaintLine(const Item& item, Stroke stroke) {
    const LayerStyle& style = *item.style;
    const TPolilineaFast& f = item.Feature();
    // The width on the ground, but never less than the layer's width in pixels: 12 metres at half
    // a pixel per metre give 6, even if the style asks for 2.
    const double exact =
        std::clamp<double>(std::max<double>(style.metres * dc_.Escala(), style.pixels), 1, kWidestPen);
    const int full = int(exact);
    const bool wide = full >= kNarrowestCasedRoad, tapered = dc_.modo != VIEW_Flat && style.metres > 0;
    // A road this narrow has no room for an outline and gets the inside stroke alone.
    if (stroke == Stroke::Casing && !wide) return;

    int width = full, penStyle = style.penStyle;
    TColorIG colour = style.line;
    if (f.EsTunel && wide) {
        penStyle = kTunnelStyle;
    } else if (style.IsCased()) {
        penStyle = 0;
        // At a full width of 6 a thin casing leaves 4 for the inside, one pixel on either side,
        // while the other kind leaves a quarter, here 1.
        if (stroke == Stroke::Inside && wide)
            width = style.penStyle == LayerStyle::kThinCasing ? full - 2 : std::max(full / 4, 1);
        // A narrow road has no casing around it, so a white one takes the line colour instead, or
        // it would vanish on white paper.
        if (stroke == Stroke::Inside && (wide || style.fill != TColoresIG::White)) colour = style.fill;
    }
    if (dc_.underlay && penStyle > 0 &&
        penStyle <= kLastDashStyle) {  // as of a footpath, which is lost on dark ground
        dc_.SetPen(NameHalo(), width + 2);
        path_.TraceLine(item.Points());
        StrokePath(width + 2);
    }
    if (penStyle > kLastDashStyle) dc_.SetBrush(style.fill);
    // Within its outline a white road may be as white as the paper.
    const TColorIG avoided = dc_.avoid_color;
    // The exception spans SetPen only, so that later pens still avoid the colour.
    if (style.IsCased() && wide && stroke == Stroke::Inside) dc_.avoid_color = kNoColour;
    dc_.SetPen(colour, width, penStyle);
    dc_.avoid_color = avoided;
    path_.TraceLine(item.Points());
    // In a tilted view the inside must narrow in step with its casing. For a road of 12 metres
    // whose inside takes 4 of 6 pixels, it is drawn as 8 metres wide, and its width in pixels is
    // less by the same 2, though at least 1.
    tapered && !penStyle
        ? StrokePath(std::max(style.pixels - (full - width), 1), style.metres * float(width) / float(full))
        : StrokePath(width);

    // Only the inside stroke hands the line on for naming, or cased roads would be entered twice.
    if (stroke == Stroke::Casing) return;
    const TPointIG* piece = path_.points.data();
    for (const int count : path_.counts) {
        streets_.Push_Pants_StreetName({piece, size_t(count)}, item.cell->NombrePolilinea(f), exact,
                                       f.OneWay(), style.line, style.IsCased());
        piece += count;
    }
}

void CellPainter::PaintTunnelMouths(const Item& item) {
    const TDibIGyMask* mouth =
        item.style->metres * dc_.Escala() >= kNarrowestWithMouths ? CacheBMP->Carga_DIB_Tunnel() : nullptr;
    if (!mouth) return;
    const std::span<const vector2D> line = item.Points();
    const TRectIG source(0, 0, mouth->Width(), std::abs(mouth->Height()));
    for (const bool atStart : {true, false}) {
        const std::span<const GridPoint> grid = item.cell->Points(item.Feature());
        vector2D end, inner;
        // Where another line continues from this end, as when a tunnel is stored in several parts,
        // there is no mouth. The test needs the stored grid points, while the direction comes from
        // the projected ones.
        if (item.cell->GetContinuidadesPunto(atStart ? grid.front() : grid.back(), 0) ||
            !dc_.cvar_matrix(atStart ? line.front() : line.back(), end) ||
            !dc_.cvar_matrix(line[atStart ? 1 : line.size() - 2], inner))
            continue;
        vector2D outwards = end - inner;
        // If the last two points fall together there is no direction to turn the picture to.
        if (!outwards.Normalizate() || !dc_.GetClientRectV().Touches({TPointIG(end), TPointIG(end)}))
            continue;
        // Places the middle of the picture on the end of the line, with its rows running outwards.
        // With a picture of 20 by 10, the origin lies 10 to the left and 5 inwards, so that its
        // pixel (10, 5) meets the end.
        const vector2D right = outwards.perpendicular(),
                       origin = end - right * (source.right / 2.0) - outwards * (source.bottom / 2.0);
        TMatriz3 placing;
        placing.Set_Fila(0, {right.x, outwards.x, origin.x});
        placing.Set_Fila(1, {right.y, outwards.y, origin.y});
        const TAdvStetchDIBitsData how{
            .flags = TAdvStetchDIBitsData::Transparent, .color = {}, .matriz = &placing};
        TRectIG bounds{TPointIG(end), TPointIG(end)};
        bounds.Inflate(source.right, source.bottom);
        dc_.StretchDIBits_Adv(bounds, source, *mouth, &how);
    }
}

// ---- Points

// On a screen of scale 1. A layer with a width in metres has icons that shrink with the map; 0: until they
// are gone.
int CellPainter::IconWidth(const LayerStyle& style, const TPointIG& at) const {
    constexpr float kLeastMetres = 1;
    constexpr int kLeastWidth = 3;
    const int full = style.icon->Width();
    // Written as a negation so that a width that is not a number also gives the full icon.
    if (!(style.metres > kLeastMetres)) return full;
    const double pixelsPerMetre = dc_.modo == VIEW_Flat ? dc_.Escala() : dc_.EscalaPuntY(at.y);
    // An icon of 16 pixels on a layer of 20 metres is 10 wide at half a pixel per metre. At a
    // tenth it would be 2, below the least, and becomes 0. Icons never grow beyond their own size.
    const int width = TruncInt(style.metres * pixelsPerMetre / dc_.screen_scale);
    return width < kLeastWidth ? 0 : std::min(width, full);
}

void CellPainter::PaintSymbol(const Item& item) {
    constexpr int kDotRadius = 2, kWidestSpeck = 6;
    const LayerStyle& style = *item.style;
    const bool labelled = !style.layer || style.layer->etiquetar;
    TPointIG centre;
    if (!dc_.cvar_matrix(item.Points()[0], centre)) return;
    if (style.icon) {
        // The setting for points of interest hides only icons of layers without labels.
        if (!labelled && !Config->Mapa.ShowPOIs_on_Map) return;
        const int width = IconWidth(style, centre);
        // Too small to be recognised, the icon becomes a single grey pixel, and at width 0
        // nothing. Neither keeps street names away.
        if (width <= kWidestSpeck) return width ? dc_.SetPixel(centre, TColoresIG::LtGray) : void();
        int reach = TruncInt(width * dc_.screen_scale) / 2;
        const TRectIG place(centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach);
        // At its own size the icon is painted unscaled, and the reach is taken from what was
        // really drawn. Bitmap heights may be negative for rows stored from the top, hence the
        // absolute value below.
        if (width == style.icon->Width())
            reach = dc_.Pinta_Icono_2D(centre, *style.icon, false) / 2;
        else
            dc_.StretchDIBits_Transparent(place, {0, 0, style.icon->Width(), std::abs(style.icon->Height())},
                                          *style.icon);
        streets_.KeepFree({centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach});
    } else if (!labelled || item.Feature().nameOffset < 0) {
        dc_.SetBrush(style.line);
        dc_.CircleSolid(centre, kDotRadius, smooth_);
    }
}

// Beside its symbol. Without one it gets a dot, so that no dot stands without its name.
void CellPainter::PaintName(const Item& item) {
    constexpr int kDotRadius = 2, kGap = 3;
    const LayerStyle& style = *item.style;
    const std::string_view stored = item.cell->NombrePolilinea(item.Feature());
    TPointIG centre;
    if (stored.empty() || (style.layer && !style.layer->etiquetar) ||
        !dc_.cvar_matrix(item.Points()[0], centre) || (style.icon && !IconWidth(style, centre)))
        return;

    const DString name(stored.data(), int(stored.size()), codepage_);
    const TSizeIG size = dc_.GetTextExtent(name, -1, codepage_);
    const int reach = (style.icon ? IconWidth(style, centre) / 2 : kDotRadius) + kGap;
    const TRectIG box(centre + TPointIG(reach, -size.cy / 2), size);
    // Without an icon the box also takes in the dot: the name starts 5 pixels right of the centre,
    // and the room claimed starts 5 pixels left of it.
    const int left = style.icon ? box.left : centre.x - reach;  // symbols stand there already
    // InsertLabel comes last, so that a name that is turned down for another reason claims no
    // room.
    if (!MapNames::MayStand(dc_, name, centre.vec2D()) ||
        !dc_.InsertLabel({left, box.top, box.right, box.bottom}))
        return;
    MapNames::Note(dc_, name, centre.vec2D());

    PaintPlaceName(dc_, name, box, style.line, kPlainAmpersand, codepage_);
    if (style.icon) return;
    // The dot follows the name because it takes the text colour that painting the name leaves
    // behind.
    dc_.SetBrush(dc_.text_color);
    dc_.CircleSolid(centre, kDotRadius, smooth_);
}
