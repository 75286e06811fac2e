/*
 * Paints a feature, be it a point, a line or an area, in the plane or through OpenGL. Paint merges
 * the feature's style with its layer's into a Look and picks the way: PaintIn3D, PaintPoint, or
 * Fill and PaintLine. The last two trace the vertices into path_, and StrokePath, Annotate and
 * WriteCoveredNames work on whatever was traced last. Names are only gathered meanwhile, and
 * PaintLabels writes them afterwards, so the features must live until then. The projected points
 * have to be computed before Paint, as Pinta does.
 */
#include "polylines/paint/FeaturePainter.h"

#include <numbers>

#include "base/DecimalMark.h"
#include "canvas/GroundLine.h"
#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "canvas/ViewModes.h"
#include "drawing/MapNames.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "polylines/layers/TCapaPolilineas.h"
#include "polylines/paint/RoadMarks.h"
#include "polylines/paint/TurnedText.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "settings/TConfig.h"

namespace {

constexpr int kLastDashStyle = 5, kDottedStyle = 3, kThickCasing = 7, kMarkedStyle = 9,
              kOtherMarkedStyle = 11;  // of pens
constexpr int kHollowBrush = 1;
constexpr int kOpaque = 255;
constexpr int kTransparentText = 4, kOpaqueText = 5;
constexpr int kSmallFont = 2;
constexpr int kWidestPen = 4000;
constexpr int kArrowheadVertices = 4;

bool IsEditing(int mode) { return mode == PAINT_Editing || mode == PAINT_Editing3D; }

TColorIG ColourOfKind(ETipoPolil kind) {
    return kind == POLIL__RIO      ? TColoresIG::LtBlue
           : kind == POLIL__ARISTA ? TColoresIG::Black
           : kind == POLIL__NIVEL  ? TColorIG(Config->Colores.Color_Linea_Nivel)
                                   : TAttrLines::kNoColour;
}

TColorIG FirstSet(std::initializer_list<TColorIG> colours, TColorIG plain) {
    for (const TColorIG colour : colours)
        if (TAttrLines::IsSet(colour)) return colour;
    return plain;
}

bool IsOfMap(const TPolilineaCoords& feature) {
    const TCjtoPolilineasCoords* const set = feature.OwnerSet();
    return set && set->padre && set->padre->Tipo() == OBJ_VectorMap;
}

// The layer's value counts only where it is positive and the feature's isn't. Own 0 and layer 3
// give 3, but own -1 and layer 0 give -1, which the caller can still tell from 0.
template <class T>
T OwnOrLayers(T own, T layers) {
    return own > 0 || !(layers > 0) ? own : layers;
}

const TAttrLines* StyleOfLayer(const TPolilineaCoords& feature) {
    return feature.capa ? feature.capa->AttrLines() : nullptr;
}

}  // namespace

// A feature's own style, completed by its layer's.
struct FeaturePainter::Look {
    TColorIG line, fill;
    int penStyle, brushStyle, opacity;
    int width;  // pixels
    float metres;
    const TDibIGyMask* icon;
    bool outlined = false;  // it lies within the outline of a road

    Look(const TPolilineaCoords& feature, const TAttrLines* layerStyle, float screenScale) {
        static constexpr TAttrLines unset;
        const TAttrLines& own = feature.attr_lines ? *feature.attr_lines : unset;
        const TAttrLines& layer = layerStyle ? *layerStyle : unset;
        // A river in a green layer stays blue, because the kind's colour ranks before the layer's;
        // only a colour of its own changes it.
        line = FirstSet({own.color, ColourOfKind(feature.tipo), layer.color}, TColoresIG::Black);
        fill = FirstSet({own.color_relleno, layer.color_relleno}, TColoresIG::White);
        penStyle = std::max<int>(OwnOrLayers(own.estilo_linea, layer.estilo_linea), 0);
        brushStyle = std::max(OwnOrLayers(own.FillStyle(), layer.FillStyle()), 0);
        const auto translucent = [](int alpha) { return alpha > 0 && alpha < kOpaque; };
        // Both 0 and 255 count as not set: a feature with 255 in a layer with 128 is painted with
        // 128.
        opacity = translucent(own.alfa) ? own.alfa : translucent(layer.alfa) ? layer.alfa : kOpaque;
        const int styled = OwnOrLayers(own.ancho_pix, layer.ancho_pix);
        // A negative width means one pixel before scaling, while 0 stays 0 and draws no line
        // unless the ground width provides one. With 2 pixels and a screen scale of 1.5 the result
        // is 3.
        width = std::min(TruncInt((styled < 0 ? 1 : styled) * screenScale), kWidestPen);
        metres = OwnOrLayers(own.ancho_metros, layer.ancho_metros);
        icon = own.icono ? own.icono : layer.icono;
    }

    bool IsCased() const { return penStyle == kCasedRoad || penStyle == kThickCasing; }

    void WidenSelected() {
        if (width && (penStyle < 1 || penStyle > kLastDashStyle)) width += 2;
    }

    // The scale is in pixels per metre, and the styled width is the least: 8 m at 0.5 give 4
    // pixels, but at 0.1 they give 0, and a width of 2 stays 2. The upper bound is never below the
    // lower one, as std::clamp requires, even after WidenSelected has gone past kWidestPen.
    void WidenToGround(double scale) {
        width = std::clamp(TruncInt(scale * metres), width, std::max(width, kWidestPen));
    }

    // Three quarters of the ground width leave an eighth as outline on each side: of 8 m, 6 m
    // inside and 1 m at either edge. The width in pixels is left as it is.
    Look Inside() const {  // of a road, as a plain line
        constexpr float kShare = 0.75;
        Look inside = *this;
        inside.line = fill;
        inside.metres *= kShare;
        inside.penStyle = 0;
        inside.outlined = true;
        return inside;
    }

    // Lines of two colours need room.
    void FitPenStyle(Stroke stroke) {
        constexpr int kNarrowest = 3;
        // Too narrow for an outline, the road becomes one plain line in its fill colour, or in the
        // outline's where white would be lost on the paper. This goes before the test of the
        // stroke, so the pass of the outlines draws the road whole and PaintLine finds nothing to
        // do for Stroke::Inside.
        if (penStyle == kCasedRoad && width < kNarrowest) {
            if (fill != TColoresIG::White) line = fill;
            penStyle = 0;
        } else if (penStyle == kCasedRoad && stroke != Stroke::Whole) {
            // In two passes the outline is a plain line of full width, and the inside is laid over
            // it 2 pixels narrower: a road of 7 pixels shows 5 of fill and 1 of outline on each
            // side.
            penStyle = 0;
            if (stroke == Stroke::Inside) line = fill, width -= 2, outlined = true;
        } else if (penStyle > kLastDashStyle && penStyle != kMarkedStyle && penStyle != kOtherMarkedStyle) {
            width = std::max(width, kNarrowest);
        }
    }
};

FeaturePainter::FeaturePainter(IDCcoord& dc)
    : dc_(dc), scale_(dc.Escala()), smooth_(Config->Mapa.AntiAliasing), path_(dc) {}

// False for a vertex that either array lacks, so callers may ask for the one after the last, or
// for a negative index, without checking the range.
bool FeaturePainter::PixelOf(const TPolilineaCoords& feature, int vertex, TPointIG& pixel) const {
    return feature.puntos_proy.Existe(vertex) && feature.puntos.Existe(vertex) &&
           dc_.cvar_matrix(vector3D(feature.puntos_proy[vertex], feature.ShownAltitude(vertex)), pixel);
}

bool FeaturePainter::Paint(TPolilineaCoords& feature, const TAttrLines* layerStyle, const Request& request) {
    const int count = feature.puntos.Numero(), mode = request.mode;
    // Vertices and projected points are read by the same index, so a feature whose projection is
    // missing or differs in number isn't painted.
    if (!count || !feature.bits.visible || feature.puntos_proy.Numero() != count) return false;
    const Look look(feature, layerStyle, dc_.screen_scale);
    const bool area = feature.IsArea() || mode == PAINT_FillOnly;
    const bool in3D = dc_.InOpenGL() && dc_.modo == VIEW_3D;
    if (dc_.modo == VIEW_3D && dc_.alt_server && IsOfMap(feature))
        feature.ShowOnGround(*dc_.alt_server, false);
    // Only a cased road outside the OpenGL 3D view has an inside to paint. Anything else was
    // finished with the outlines and would be painted twice.
    if (request.stroke == Stroke::Inside && (area || in3D || count == 1 || look.penStyle != kCasedRoad))
        return false;

    if (in3D) {
        const bool inScene = dc_.modo3D;  // who paints symbols, like a route, has left it
        if (!inScene) dc_.Set_Z_Level_OpenGL(1, 1);
        PaintIn3D(feature, look, mode);
        if (!inScene) dc_.Desactiva_Matrix4x4_OpenGL();
    } else if (count == 1) {
        PaintPoint(feature, look, mode);
    } else {
        if (area && mode != PAINT_Editing && mode != PAINT_Highlighted && look.brushStyle != kHollowBrush) {
            const bool filled = Fill(feature, layerStyle, mode);
            // Fill strokes the outline itself, so these modes are done; the others still need what
            // PaintLine adds.
            if (mode == PAINT_Normal || mode == PAINT_FillOnly) return filled;
        }
        PaintLine(feature, look, request);
    }
    return true;
}

// ---- Areas

bool FeaturePainter::Fill(TPolilineaCoords& feature, const TAttrLines* layerStyle, int mode) {
    if (feature.puntos_proy.Numero() < 3) return false;
    Look look(feature, layerStyle, dc_.screen_scale);
    look.WidenToGround(scale_);
    dc_.SetHatchBrush(look.fill, look.brushStyle);
    if (feature.tipo != POLIL__POLIGONO && mode != PAINT_FillOnly) {
        dc_.SetPen(look.line);
        if (feature.tipo == POLIL__POLIGTRANGS) FillQuadrilaterals(feature);
        return true;
    }

    path_.TraceAreas(feature, look.width);
    // An outline in the colour of a solid fill wouldn't show, so it is left out; around a hatch it
    // would, and is drawn.
    const bool outlined = look.width > 0 && (look.brushStyle || look.line != look.fill);
    const int total = int(path_.points.size());
    // Several rings go out in one call, so that one within another can leave a hole. A lone ring
    // is passed without its closing point, 3 points for a traced triangle of 4. An area shrunk to
    // less keeps one pixel, so that it doesn't vanish when no outline marks it.
    if (path_.counts.size() > 1)
        dc_.AlphaBlend_PolyPolygon_i(path_.points.data(), path_.counts.data(), int(path_.counts.size()),
                                     look.opacity);
    else if (total > 3)
        dc_.AlphaBlend_Polygon_i(path_.points.data(), total - 1, look.opacity);
    else if (total && !outlined)
        dc_.SetPixel(path_.points[0], look.fill);
    if (outlined) StrokePath(look, 0);
    return true;
}

// Each four vertices make a quadrilateral, and leftovers are ignored: of 10 vertices the last 2
// aren't used. One corner without a pixel drops its whole quadrilateral.
void FeaturePainter::FillQuadrilaterals(TPolilineaCoords& feature) {
    constexpr int kCorners = 4;
    for (int first = 0; first + kCorners <= feature.puntos.Numero(); first += kCorners) {
        TPointIG pixels[kCorners];
        bool seen = true;
        for (int i = 0; i < kCorners; i++) seen &= PixelOf(feature, first + i, pixels[i]);
        if (seen) dc_.Polygon(pixels, kCorners);
    }
}

// ---- Lines

// `leastWidth` above 0: the line is as wide on the ground as its style says, which varies in perspective.
void FeaturePainter::StrokePath(const Look& look, int leastWidth) {
    if (path_.points.size() == 1 && look.width <= 2) return dc_.SetPixel(path_.points[0], look.line);
    // Within its outline a white road may be as white as the paper.
    const TColorIG avoided = dc_.avoid_color;
    if (look.outlined || look.penStyle > kLastDashStyle) dc_.avoid_color = kNoColour;
    if (look.penStyle > kLastDashStyle) dc_.SetBrush(look.fill);
    dc_.SetPen(look.line, look.width, look.penStyle);
    const TPointIG* piece = path_.points.data();
    for (const int count : path_.counts) {
        const TPointIG dot[] = {*piece, *piece + TPointIG(1, 0)};
        if (count == 1)
            dc_.Polyline(dot, 2, nullptr, look.width);
        else if (leastWidth)
            dc_.PolylineGvar(piece, count, look.metres, leastWidth);
        else
            dc_.Polyline(piece, count, nullptr, look.width, smooth_);
        piece += count;
    }
    dc_.avoid_color = avoided;
}

void FeaturePainter::PaintLine(TPolilineaCoords& feature, Look look, const Request& request) {
    constexpr size_t kMostWidePoints = 15000;
    const int mode = request.mode;
    if (mode == PAINT_Editing) look.WidenSelected();
    // Taken before the line is widened to the ground, as the far end of a line in perspective must
    // not get thinner than its style in pixels.
    const int leastWidth = std::max(look.width, 1);
    look.WidenToGround(scale_);
    path_.TraceLines(feature, look.width);
    // The name is noted with the colour and ground width of the road, before these are changed
    // below, and not in the pass of the insides, or it would be noted twice.
    if (request.stroke != Stroke::Inside && mode != PAINT_Highlighted && !IsEditing(mode) &&
        !feature.IsArea())
        Annotate(feature, look);
    if (path_.points.size() > kMostWidePoints) look.width = 1;
    if (mode == PAINT_Highlighted) {
        look.line = look.line.Negative2();
        look.fill = look.fill.Negative2();
        look.width = 1;
    } else {
        look.FitPenStyle(request.stroke);
    }
    const bool tapered = dc_.modo != 0 && look.metres > 0.5;
    const bool outside = request.stroke != Stroke::Inside;
    if (outside && dc_.underlay && look.penStyle > 0 && look.penStyle <= kLastDashStyle) {
        Look ground = look;  // as of a footpath, which is lost on dark ground
        ground.line = NameHalo(), ground.width += 2, ground.penStyle = 0;
        StrokePath(ground, 0);
    }
    // In perspective a cased road painted whole is stroked twice, the second time narrower and in
    // the fill colour. For Stroke::Inside FitPenStyle has set the outlined flag, and only that
    // second stroke is made.
    const bool inside = look.outlined || (tapered && look.penStyle == kCasedRoad);
    if (outside && (look.width > 0 || tapered)) StrokePath(look, tapered ? leastWidth : 0);
    if (inside) tapered ? StrokePath(look.Inside(), std::max(leastWidth - 2, 1)) : StrokePath(look, 0);
    if (!outside) return;

    if (mode == PAINT_Arrow) PaintArrowhead(feature, look.line);
    if (feature.tipo_dato_aux == TPolilineaCoords::kKilometreValues) PaintKilometres(feature);
    if (mode == PAINT_Editing || mode == PAINT_Highlighted) PaintRoutingInfo(feature, look.width);
    if (IsEditing(mode)) PaintSelection(feature, look, request);
}

// The last four vertices of an arrow are the corners of its head. With fewer the index is negative
// and PixelOf refuses it, so nothing is painted.
void FeaturePainter::PaintArrowhead(TPolilineaCoords& feature, TColorIG colour) {
    TPointIG head[kArrowheadVertices];
    for (int i = 0; i < kArrowheadVertices; i++)
        if (!PixelOf(feature, feature.puntos.Numero() - kArrowheadVertices + i, head[i])) return;
    dc_.SetBrush(colour);
    dc_.Polygon(head, kArrowheadVertices);
}

void FeaturePainter::PaintKilometres(TPolilineaCoords& feature) {
    constexpr double kLeastScale = 0.1;
    if (scale_ <= kLeastScale) return;
    dc_.SetFontStock(kSmallFont);
    dc_.SetTextColor(TColoresIG::Black);
    dc_.SetBkColor(TColoresIG::White);
    dc_.SetBkMode(kOpaqueText);
    dc_.SetTextAlign(0);
    dc_.SetBrush(TColoresIG::LtRed);
    for (int i = 0; i < feature.puntos.Numero(); i++) {
        const double kilometre = feature.puntos[i].GetDatoAux(TPolilineaCoords::kKilometreValues);
        TPointIG p;
        if (!(kilometre > -0.5) || !PixelOf(feature, i, p) || !dc_.GetClientRectV().Touches({p, p})) continue;
        dc_.CircleSolid(p, 4);
        // The 0.1 lifts a value just short of a whole number: 6.98 becomes 7.08 and is written as
        // pk7, while 6.5 stays pk6.
        dc_.TextOut(p + TPointIG(3, 3), DString("pk") << TruncInt(kilometre + 0.1));
    }
    dc_.SetBkMode(kTransparentText);
}

// Its name and direction.
void FeaturePainter::Annotate(const TPolilineaCoords& feature, const Look& look) {
    const std::string_view name = feature.nombre.View();
    const double width = std::max<double>(look.metres * scale_, look.width);
    const int oneWay = (feature.sentido > 0) - (feature.sentido < 0);
    const bool ofRoute = feature.padre && feature.padre->Tipo() == OBJ_Waypoint;
    const TPointIG* piece = path_.points.data();
    for (const int count : path_.counts) {
        streets_.Push_Pants_StreetName({piece, size_t(count)}, name.substr(0, name.find('|')), width, oneWay,
                                       look.line, look.IsCased(), ofRoute);
        piece += count;
    }
}

void FeaturePainter::PaintRoutingInfo(TPolilineaCoords& feature, int width) {
    constexpr double kSpacedVertices = 20;  // pixels; closer ones leave no room
    if (!feature.ext_routing || path_.points.size() < 2) return;
    double length = 0;
    for (size_t i = 1; i < path_.points.size(); i++)
        length += (path_.points[i] - path_.points[i - 1]).Modulo();
    const int last = feature.puntos.Numero() - 1;
    TPointIG ends[4];
    // On average the path needs over 20 pixels a point, so more than 100 for 5 points. The first
    // two and last two vertices give the direction at either end; in a feature of just two
    // vertices both pairs are the same, and one is passed.
    if (length > kSpacedVertices * double(path_.points.size()) && PixelOf(feature, 0, ends[0]) &&
        PixelOf(feature, 1, ends[1]) && PixelOf(feature, last - 1, ends[2]) &&
        PixelOf(feature, last, ends[3]))
        feature.Pinta_Info_ExtRouting(dc_, ends, last == 1 ? 2 : 4, width);
}

void FeaturePainter::PaintSelection(TPolilineaCoords& feature, const Look& look, const Request& request) {
    const int first = request.firstSelected, last = request.lastSelected < 0 ? first : request.lastSelected;
    // A single index stands for the segment from that vertex to the next. A thin line is marked in
    // its own colour and one pixel wider; from 4 pixels on, a strip of half the width in the
    // negative colour runs along the middle, 5 pixels for a line of 10.
    if (TPointIG a, b; first == last && !feature.Complex_Segmento_Singular(first, false) &&
                       PixelOf(feature, first, a) && PixelOf(feature, first + 1, b)) {
        const bool thin = look.width < 4;
        dc_.SetPen(thin ? look.line : look.line.Negative(), thin ? look.width + 1 : look.width / 2,
                   look.penStyle);
        dc_.Line(a, b);
    }
    if (look.width > 5) {  // where it really runs
        Look axis = look;
        axis.width = 1;
        axis.penStyle = kDottedStyle;
        axis.line = look.line.Negative();
        StrokePath(axis, 0);
    }
    WriteCoveredNames(look.width);
    constexpr int kPlain = 1, kSelected = 2;
    const bool withAltitudes = feature.tipo == POLIL__ARISTA || feature.tipo == POLIL__RIO;
    TPointIG previous(INT_MIN, INT_MIN);
    for (int i = 0; i < feature.puntos.Numero(); i++)
        feature.Pinta_Punto(dc_, i, i == first || (i > first && i <= last) ? kSelected : kPlain,
                            withAltitudes, previous);
}

// The feature was painted over the finished picture. Alone it would be named elsewhere than its whole street
// is.
void FeaturePainter::WriteCoveredNames(int width) {
    constexpr double kHalfLetter = 9;
    const TPointIG* piece = path_.points.data();
    for (const int count : path_.counts) {
        // The reach is half the line's width plus half a letter: for a line of 6 pixels at a
        // screen scale of 1 that is 3 + 9 = 12 pixels.
        MapNames::WriteAgain(dc_, {piece, size_t(count)}, width / 2.0 + kHalfLetter * dc_.screen_scale);
        piece += count;
    }
}

// ---- Points

void FeaturePainter::PaintPoint(TPolilineaCoords& feature, const Look& look, int mode) {
    TPointIG centre;
    if (!PixelOf(feature, 0, centre)) return;
    const int iconWidth = look.icon ? dc_.Pinta_Icono_2D(centre, *look.icon, false) : 0;
    const bool named =
        feature.nombre.strlen() && (mode != PAINT_Normal || !feature.capa || feature.capa->etiquetar);
    // The entry holds a pointer to the feature, not a copy. The limit bounds the list in a normal
    // picture, and a point in another mode gets in past it.
    if (named && (mode != PAINT_Normal || labels_.size() < 4 * DcLabels::kMaxLabels))
        labels_.push_back({&feature, centre, iconWidth, look.line, mode != PAINT_Normal});
    if (const int reach = iconWidth / 2)
        streets_.KeepFree({centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach});
    // Without a row of a table a named point is but a text.
    if ((!named || feature.datos_dbf) && !look.icon) {
        dc_.SetPen(TColoresIG::Black);
        dc_.SetBrush(TColoresIG::Black);
        dc_.Cruz(centre, 5);
        dc_.Rectangle(centre - TPointIG(2, 2), centre + TPointIG(3, 3));
    }
    if (mode == PAINT_Normal) return;
    dc_.SetPen(TColoresIG::LtRed, mode == PAINT_Highlighted ? 1 : 2);
    dc_.Circle(centre, 5);
}

void FeaturePainter::PaintPointLabel(const Label& label) {
    constexpr double kPixelsPerFontMetre = 1.6;
    constexpr int kSmallest = 8, kLargest = 400, kGap = 3, kFreeGap = 9;
    constexpr int kMeasureOnly = 0x400, kLines = TextFormat::kBreakLines | 0x800;  // "&" is a letter
    const TAttrFont* font = label.feature->attr_font.get();
    if (font) {
        // The font's size is in metres on the ground: 10 at half a pixel per metre give 8 pixels,
        // the least that is written. A selected point is no exception.
        const int height = TruncInt(font->tamanyo * kPixelsPerFontMetre * scale_);
        if (height < kSmallest) return;
        dc_.SetFont(font->fuente ? font->fuente : "Arial", std::min(height, kLargest));
    } else {
        dc_.SetFont(Config->Balizas.Fuente.f());
    }
    dc_.SetTextColor(label.selected ? TColoresIG::Black : label.colour);
    const DString text = label.feature->LabelText();
    const vector2D place = label.centre.vec2D();
    if (!label.selected && !MapNames::MayStand(dc_, text, place)) return;
    const int gap = label.symbolWidth ? label.symbolWidth / 2 + kGap : TruncInt(kFreeGap * dc_.screen_scale);
    if (font && font->angulo && !label.selected) {
        // Pixel rows grow downwards, hence the negated sine: 90 degrees give (0, -1), a text that
        // runs up.
        const double angle = font->angulo * std::numbers::pi / 180;
        const vector2D along(std::cos(angle), -std::sin(angle));
        const TurnedText turned(dc_, text);
        // The text is placed by its middle, so half its width is added to the gap to make it start
        // beside the symbol. A name that Paint turns down isn't noted.
        if (turned.Paint(place + along * (gap + turned.Width() / 2.0), along))
            MapNames::Note(dc_, text, place);
        return;
    }

    TRectIG box(0, 0, kWidestPen, kWidestPen);
    dc_.DrawTextA(text, box, kMeasureOnly | kLines);
    box.Desplaza(label.centre.x + gap - box.left, label.centre.y - box.Centro().y);
    // InsertLabel comes first in the test, so a selected name asks for its box as well; it is
    // written even if the box was refused.
    if (!dc_.InsertLabel(box) && !label.selected) return;
    MapNames::Note(dc_, text, place);
    if (!font && !label.selected) return PaintPlaceName(dc_, text, box, label.colour, kLines);
    dc_.SetBkColor(TColoresIG::Yellow);
    dc_.SetBkMode(label.selected ? kOpaqueText : kTransparentText);
    dc_.DrawTextA(text, box, kLines);
    dc_.SetBkMode(kTransparentText);
}

// Places are named before lines, and what lies on top before what lies below.
void FeaturePainter::PaintLabels() {
    for (const Label& label : labels_ | std::views::reverse) PaintPointLabel(label);
    labels_.clear();
    streets_.Pinta_StreetName(dc_);
}

// ---- With OpenGL

void FeaturePainter::PaintIn3D(TPolilineaCoords& feature, const Look& look, int mode) {
    constexpr int kLineStrip = 3, kTriangleFan = 6, kDoubles = 0x140A;
    const auto draw = [&](std::span<vector3D> points, int kind) {
        dc_.InOpenGL()->DrawElementsV_c(points.data(), kDoubles, nullptr, int(points.size()), kind);
    };
    const double lift = mode == PAINT_Arrow ? 1 : 0;
    const auto vertex = [&](int i) {
        return vector3D(feature.puntos_proy[i], feature.ShownAltitude(i) + lift);
    };
    const bool area = feature.IsArea() || mode == PAINT_FillOnly;
    dc_.paint_count++;

    const TAttrLines* own = feature.attr_lines.get();
    // The wall's upper edge follows the shown altitude of the two vertices, and its foot lies at
    // altura. The 0.1 keeps out walls of practically no height.
    if (!area && feature.puntos.Numero() == 2 && own && own->altura_techo > own->altura + 0.1f) {  // a wall
        vector3D wall[] = {vertex(0), vertex(1), vertex(1), vertex(0)};
        wall[2].z = wall[3].z = own->altura;
        dc_.SetPen(TColoresIG::LtGreen);
        return draw(wall, kTriangleFan);
    }

    // Of a road's two colours the outline's is the dark one, which doesn't show at night.
    Look pen = Config->Windows.Vision_Nocturna && look.IsCased() ? look.Inside() : look;
    if (mode == PAINT_Editing) pen.WidenSelected();
    area ? dc_.SetPen(look.fill) : dc_.SetPen(pen.line, pen.width, pen.penStyle);
    const GroundLine ground(dc_);
    std::vector<vector3D> points;
    feature.ForEachRing([&](int first, int count) {
        points.clear();
        for (int i = first; i < first + count; i++) points.push_back(vertex(i));
        // The shaft keeps the head's first vertex, so that the two join: of 10 vertices the head
        // takes 6 to 9 and the strip 0 to 6.
        if (mode == PAINT_Arrow && count >= kArrowheadVertices) {
            draw(std::span(points).last(kArrowheadVertices), kTriangleFan);
            points.resize(count - kArrowheadVertices + 1);
        } else if (area || feature.IsClosedKind()) {
            points.push_back(vertex(first));
        }
        ground.Follow(points);
        draw(points, kLineStrip);
    });
}

// ---- What a feature offers

bool TPolilineaCoords::Polilinea_Visible(IDCcoord& dc) const {
    if (!attr_lines || !(attr_lines->max_mpix > 0)) return true;
    // The limit is in metres per pixel. With 20, a scale of 0.1, or 10 metres, shows the feature,
    // and 0.04, or 25 metres, doesn't. The first test keeps a scale of 0 out of the division.
    return dc.Escala() >= 1e-8 && 1 / dc.Escala() <= attr_lines->max_mpix;
}

int TPolilineaCoords::Pinta(IDCcoord& dc, int mode, int firstSelected, int lastSelected,
                            const TAttrLines* layerStyle, bool check) {
    if (!bits.visible || (check && mode == PAINT_Normal && !Polilinea_Visible(dc))) return 0;
    if (!Calcula_Puntos_Proy(static_cast<unsigned short>(dc.hProyeccion()))) return 0;
    // The painter lives for this one feature, so the names it gathers have to be written before it
    // goes.
    FeaturePainter painter(dc);
    const bool drawn = painter.Paint(*this, layerStyle ? layerStyle : StyleOfLayer(*this),
                                     {mode, firstSelected, lastSelected});
    painter.PaintLabels();
    return drawn;
}

void TPolilineaCoords::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* selection) {
    constexpr unsigned kSelected = 1, kPointedAt = 2;
    const unsigned state = selection ? selection->flags_pintar : 0;
    const int mode = state & kSelected    ? PAINT_Editing
                     : state & kPointedAt ? PAINT_Highlighted
                                          : PAINT_Normal;
    Pinta(dc, mode, selection ? int(selection->indice_sub) : -1, -1, nullptr, true);
}

int TPolilineaCoords::Pinta_Poligono(IDCcoord& dc, const TAttrLines* layerStyle, int mode) {
    // The projection must succeed before Fill reads it. Paint is bypassed here, and with it the
    // test of the visible bit.
    return Calcula_Puntos_Proy(static_cast<unsigned short>(dc.hProyeccion())) &&
           FeaturePainter(dc).Fill(*this, layerStyle, mode);
}

void TPolilineaCoords::Pinta_Punto(IDCcoord& dc, int i, int state, bool withAltitude, TPointIG& previous) {
    constexpr int kMarkerSpacing = 7, kSelected = 2;
    TPointIG p;
    if (!state || !puntos_proy.Existe(i) || !dc.cvar_matrix(puntos_proy[i], p)) return;
    // Measured from the vertex before, whether or not that one was drawn: with vertices every 5
    // pixels only the first shows, apart from selected ones.
    const bool crowded = DistanciaTx(p, std::exchange(previous, p)) <= kMarkerSpacing;
    if ((crowded && state != kSelected) || !dc.GetClientRectV().Touches({p, p})) return;

    const auto square = [&](int half, TColorIG colour) {
        dc.SetBrush(colour);
        dc.Rectangle(TRectIG(p.x - half, p.y - half, p.x + half + 1, p.y + half + 1));
    };
    int twin;
    const bool endsRing = Complex_Punto_Doble(i, twin), last = i == puntos.Numero() - 1;
    const TColorIG fill = endsRing ? TColoresIG::LtRed : last ? TColoresIG::Gray : TColoresIG::LtGray;
    if (state != kSelected) {
        square(2, fill);
    } else {
        const bool end = i == 0 || last;
        square(4, end && !endsRing ? TColoresIG::Black : fill);
        square(end ? 2 : 1, TColoresIG::White);
    }
    if (!withAltitude || !(puntos[i].alt > -0.5)) return;
    dc.SetBkColor(TColoresIG::White);
    dc.TextOut(p + TPointIG(kMarkerSpacing, 0), WithDecimalMark(DString() << puntos[i].alt));
}
