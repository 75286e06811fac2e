/*
 * Turns projected features into pixel polylines for one view. The constructor derives the
 * projected window and the size of a pixel from the context. Each public Trace method then empties
 * `points` and `counts`, cuts its input to the window, and sends the pieces through AddPiece to
 * AppendPixels, which thins them and appends the result. In perspective, whole rings are lifted by
 * their altitudes instead and cut at the viewer. The scratch vectors are shared by these steps, so
 * a result lasts until the next trace and one object can't serve two threads at once.
 */
#include "polylines/paint/ScreenPath.h"

#include "canvas/IDCcoord.h"
#include "geo/clipping/PerspectiveClip.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// Pixels around the screen: symbols and names reach in from there. On the next page a name goes on to its
// end.
constexpr int kMargin = 100, kMarginOfPages = 200;
constexpr double kFar = 1e15;
// Stands as the window when none can be computed, so that nothing is cut away. The top is the
// larger value, as projected y grows upwards.
constexpr TRectIGd kEverywhere(-kFar, kFar, kFar, -kFar);

}  // namespace

ScreenPath::ScreenPath(IDCcoord& dc) : dc_(dc), window_(kEverywhere) {
    if (dc.modo != 0) {
        // Leaving here or below keeps the window unlimited. In this mode `pixel_` stays 0, so no
        // chunk counts as smaller than a pixel.
        if (!(dc.visible_box.Ancho() > 0 && dc.visible_box.Alto() > 0)) return;
        window_ = dc.visible_box;
        window_.Inflate(window_.Ancho() / 10, window_.Alto() / 10);
        return;
    }
    TRectIG screen = dc.GetClientRectV();
    const int margin = int(float(dc.continued ? kMarginOfPages : kMargin) * dc.screen_scale);
    screen.Inflate(margin, margin);
    TRect4d corners;
    corners.Importa(screen);
    for (vector2D& corner : corners.corner)
        if (!dc.cvar_inv_matrix(vector2D(corner), corner)) return;
    // In a turned view the corners form a slanted rectangle, and the window is the upright one
    // around it.
    corners.Rect_Excrito(window_);
    // The margin is in both numbers: 1000 pixels with 100 on either side that span 2400 units give
    // 2 units per pixel.
    pixel_ = distancia(corners.corner[0], corners.corner[1]) / screen.Ancho();
}

TRectCoordi ScreenPath::GroundInSight() const {
    constexpr int32_t kLimit = TPuntoCoord::Limit - 1;
    const TRectCoordi world(INT32_MIN, -kLimit, INT32_MAX, kLimit);
    // Wide views hold poles and edges of the projection, which their border doesn't tell of.
    constexpr double kWidestRegular = 3'000'000;
    // Without a projection, or with the unlimited window, the whole world is the answer that can't
    // lose a feature.
    if (!dc_.Proyeccion() || std::max(window_.Ancho(), window_.Alto()) > kWidestRegular) return world;

    // Five by five places, borders included, because the extremes of latitude and longitude need
    // not lie at the corners.
    constexpr int kSteps = 4;
    TRectCoordi seen;
    for (int row = 0; row <= kSteps; row++)
        for (int column = 0; column <= kSteps; column++) {
            const vector2D p(window_.left + window_.Ancho() * column / kSteps,
                             window_.bottom + window_.Alto() * row / kSteps);
            TPuntoCoord place;
            if (!dc_.Proyeccion()->Proyeccion_a_Coords(p, place, -1) || !place.Rellenado()) return world;
            seen.Incrementa(place);
        }
    // A span of more than half a turn, such as from -170 to 170 degrees, may come from a view
    // across the 180th meridian. The subtraction needs 64 bits, or it could overflow.
    return int64_t(seen.e) - seen.w > kLimit ? world : seen;
}

void ScreenPath::TraceLines(const TPolilineaCoords& feature, int width) { Trace(feature, width, false); }

void ScreenPath::TraceAreas(const TPolilineaCoords& feature, int width) { Trace(feature, width, true); }

void ScreenPath::TraceLine(std::span<const vector2D> line) {
    points.clear();
    counts.clear();
    AddClipped(line, window_);
}

void ScreenPath::TraceRing(std::span<const vector2D> ring) {
    points.clear();
    counts.clear();
    ClipRing(ring, window_, ring_);
    // With no slack just repeated pixels are dropped. It must go back to 1, since the other traces
    // share AppendPixels.
    slack_ = 0;
    AddPiece(ring_, true);
    slack_ = 1;
}

void ScreenPath::AddClipped(std::span<const vector2D> line, const TRectIGd& window) {
    pieces_.puntos.clear();
    pieces_.finales.clear();
    ClipToWindow(line, window, pieces_);
    // `finales` holds the index behind each stretch: 3 and 7 stand for points 0 to 2 and 3 to 6.
    size_t start = 0;
    for (const size_t end : pieces_.finales) {
        AddPiece(std::span(pieces_.puntos).subspan(start, end - start), false);
        start = end;
    }
}

void ScreenPath::Trace(const TPolilineaCoords& feature, int width, bool filled) {
    points.clear();
    counts.clear();
    const std::span<const vector2D> all = feature.puntos_proy.Block();
    // Features that aren't projected, or whose vertices have changed in number since, leave the
    // result empty.
    if (all.size() != feature.Vertices().size()) return;
    TRectIGd window = window_;
    // A pen wider than the margin could reach into the screen from a line that was cut away, so
    // the window grows by the pen's width.
    if (width > kMargin) window.Inflate(width * pixel_, width * pixel_);
    const bool closed = filled || feature.IsClosedKind();

    feature.ForEachRing([&](int first, int count) {
        if (dc_.modo == 2 || dc_.use4_for_3d) return AddLifted(feature, first, count, closed);
        const std::span<const vector2D> ring = all.subspan(first, count);
        if (count <= TPolilineaCoords::kChunkSize &&
            std::ranges::all_of(ring, [&](const vector2D& p) { return window.Contains(p); }))
            return AddPiece(ring, closed);

        Gather(feature, first, count, window);
        // An area is cut as a ring, which stays closed along the window's border. An outline is
        // cut as a line, with its first vertex repeated, so that the border isn't drawn.
        if (filled) {
            ClipRing(gathered_, window, ring_);
            return AddPiece(ring_, true);
        }
        if (closed) gathered_.push_back(ring[0]);
        AddClipped(gathered_, window);
    });
    if (dc_.modo == 0 && GoesRoundTheWorld(feature.rect)) TraceOtherSide(feature, window, filled, closed);
}

// What lies on both sides of the 180th meridian was projected in one piece, beyond the eastern edge of the
// map. It shows at the western one, too.
void ScreenPath::TraceOtherSide(const TPolilineaCoords& feature, const TRectIGd& window, bool filled,
                                bool closed) {
    std::vector<TPuntoCoord> places = TogetherOnDateLine(feature.Vertices());
    // One full turn to the west: 190 degrees become -170.
    for (TPuntoCoord& p : places) p.lon = int32_t(p.lon - 2 * int64_t{TPuntoCoord::Limit});
    std::vector<vector2D> moved(places.size());
    // If the projection wraps longitudes itself, the moved copy falls on the first one, and
    // painting it twice is pointless.
    if (places.empty() || !dc_.Proyeccion()->Coords_a_Proyeccion(places, moved, -1) ||
        distancia(moved[0], feature.puntos_proy[0]) < 1)
        return;
    feature.ForEachRing([&](int first, int count) {
        gathered_.assign(moved.begin() + first, moved.begin() + first + count);
        if (filled) {
            ClipRing(gathered_, window, ring_);
            return AddPiece(ring_, true);
        }
        if (closed) gathered_.push_back(gathered_[0]);
        AddClipped(gathered_, window);
    });
}

// The way from a chunk's first vertex straight to its last stays in its box, so it may stand for the chunk.
void ScreenPath::Gather(const TPolilineaCoords& feature, int first, int count, const TRectIGd& window) {
    constexpr int kSize = TPolilineaCoords::kChunkSize;
    const std::span<const vector2D> all = feature.puntos_proy.Block();
    const std::span<const IndexBox> chunks = feature.Chunks();
    const IndexBox seen{window.left, window.bottom, window.right, window.top};
    const auto negligible = [&](const IndexBox& box) {
        return !box.Touches(seen) || (box.maxX - box.minX < pixel_ && box.maxY - box.minY < pixel_);
    };
    gathered_.clear();
    const int end = first + count;
    for (int i = first; i < end;) {
        gathered_.push_back(all[i]);
        // A jump needs a chunk that begins at `i` and a vertex of the ring behind it, so the last
        // vertex is never skipped. With chunks of 64, a ring from 10 would go singly to 64 and
        // might then jump to 128.
        i += i % kSize == 0 && i + kSize < end && i / kSize < int(chunks.size()) &&
                     negligible(chunks[i / kSize])
                 ? kSize
                 : 1;
    }
}

void ScreenPath::AddPiece(std::span<const vector2D> piece, bool closed) {
    if (piece.empty()) return;
    pixels_.resize(piece.size());
    inFront_.resize(piece.size());
    AppendPixels(closed, dc_.cvar_matrix(piece, pixels_, inFront_.data()));
}

void ScreenPath::AddLifted(const TPolilineaCoords& feature, int first, int count, bool closed) {
    pixels_.resize(count);
    inFront_.resize(count);
    bool allInFront = true;
    for (int i = 0; i < count; i++) {
        inFront_[i] = dc_.cvar_matrix(
            vector3D(feature.puntos_proy[first + i], feature.ShownAltitude(first + i)), pixels_[i]);
        allInFront &= inFront_[i];
    }
    AppendPixels(closed, allInFront);
}

void ScreenPath::AppendPixels(bool closed, bool allInFront) {
    int count = int(pixels_.size());
    if (!allInFront) {
        // With no point in front of the viewer there is nothing to cut.
        if (std::ranges::count(inFront_, 0) == count) return;
        // The clipping works on bare arrays, so the room for one more vertex has to be there
        // before the pointers are taken.
        pixels_.emplace_back();
        inFront_.emplace_back();
        ClipPerspectiveYDownW(count, 2 * dc_.GetClientRectV().Alto(), closed, pixels_.data(), inFront_.data(),
                              closed);
        if (count < 1) return;
    }
    const size_t start = points.size();
    points.push_back(pixels_[0]);
    for (int i = 1; i < count; i++) {
        // Measured from the last point kept, not the last one seen, so slow drift isn't lost: x of
        // 0, 1, 2, 3 leaves 0 and 2, and the end adds 3.
        const TPointIG step = pixels_[i] - points.back();
        if (step.x < -slack_ || step.x > slack_ || step.y < -slack_ || step.y > slack_)
            points.push_back(pixels_[i]);
    }
    // A closed piece returns to its first pixel. If nothing else was kept, it remains a single
    // point.
    const TPointIG& end = pixels_[closed ? 0 : count - 1];
    if (points.back() != end) points.push_back(end);
    counts.push_back(int(points.size() - start));
}
