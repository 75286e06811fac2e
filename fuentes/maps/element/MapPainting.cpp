// Painting a map's content, and what the set of open maps asks before it.
#include <numbers>

#include "canvas/IDCcoord.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/opengl/GLTranslucent.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "geo/datums/DatumShift.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/element/Warp.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/HalvedImages.h"
#include "maps/raster/RequestModes.h"
#include "maps/raster/ZonePainter.h"
#include "maps/tilesets/TManagerTileList.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

constexpr double kWarpTolerance = 0.5, kWarpToleranceOfFiles = 0.02;  // pixels
// Multiplied by the view's pixels per metre this becomes a tolerance: at 10 pixels per metre it
// allows 1 pixel, more than the 0.5 for the screen.
constexpr double kCoordinateGrain = 0.1;  // metres: stored positions are no finer than a few times this
constexpr int kLargestTexture = 2048;
constexpr float kLeastLimit = 0.000001f;

// Charts of this kind come with their lettering upright for each of four headings.
char ColourMode(const TMapa& map, double heading) {
    if (!map.nombre.es_extension("CBIR")) return '*';
    // The heading is in radians and rounded to the nearest quarter turn: 100 degrees gives 1,
    // hence W. The mask also wraps negative headings: -90 degrees gives -1, which becomes 3, hence
    // E.
    return "NWSE"[std::lround(heading / (std::numbers::pi / 2)) & 3];
}

// Takes the image to the screen: by one matrix where that will do, else piece by piece.
class RasterPainter {
public:
    // A bitmap's height is negative when its rows are stored from the top, so the size takes the
    // absolute value.
    RasterPainter(TMapa& map, IDCcoord& idc, TParamsSubTDib& request)
        : map_(map), idc_(idc), request_(request), size_{map.image->Width(), std::abs(map.image->Height())} {}

    // Chooses among three ways: one fitted matrix for views in perspective, one exact matrix when
    // map and view share a plane, and otherwise pieces that each have their own matrix. All of
    // them end in Pinta_Mapa_RasterZ.
    bool Paint() {
        const TRectIG client = idc_.GetClientRect();
        if (idc_.modo != VIEW_Flat) return PaintInPerspective(client);
        if (OnViewPlane()) return PaintFlat({client, idc_.world_to_screen * map_.PixelsToProjected()});
        bool painted = PaintInPieces(client);
        // The view may go on across the 180th meridian, where a world map begins anew.
        const TRectCoordf& seen = idc_.visible_rect;
        // A view that reaches 185 degrees east shows there what the map holds at -175, so one turn
        // is taken off. The second pass paints only that part, since PixelAt adds the turn before
        // it asks the map.
        turns_ = seen.e > 180 ? -1 : seen.w < -180 ? 1 : 0;
        if (turns_ && map_.worldMap && !samePlane_ &&
            !GapAtDateLine(*idc_.Proyeccion(), idc_.GetCoordCenter()))
            painted |= PaintInPieces(client);
        // Back to zero, because PixelAt reads it on each call.
        turns_ = 0;
        return painted;
    }

    // True when the view's plane coordinates can be handed to the map as they are. While
    // calibrating, or without a projection in the view, there is nothing to convert between.
    bool SamePlane() const {
        return idc_.calibrating || map_.calibrationMode || !idc_.Proyeccion() ||
               (map_.projection == *idc_.Proyeccion() && DatumShift(map_.datum, -1).Null() && OnSameTurn());
    }

    // The mean over the requests made: two pieces at 1 and 0.5 give 0.75. An image that needed no
    // request counts as complete.
    double Completion() const { return requests_ ? completions_ / requests_ : 1; }

private:
    bool PaintInPieces(const TRectIG& client) {
        // Finer pieces than the stored positions can justify would only follow their rounding, so
        // the tolerance grows as the view zooms in.
        const double tolerance = std::max(idc_.IsExportBMP() ? kWarpToleranceOfFiles : kWarpTolerance,
                                          kCoordinateGrain * idc_.Escala());
        const std::vector<WarpPiece> pieces =
            CutIntoPieces(ScreenBounds(client), size_, tolerance,
                          [&](const vector2D& p) { return PixelAt(idc_.screen_to_world * p); });
        bool painted = false;
        for (const WarpPiece& piece : pieces) {
            // A clip rectangle without width means that none is set, and then every piece is
            // painted.
            if (!idc_.clip_rect.Ancho() || idc_.clip_rect.Touches(piece.screen)) {
                // Neighbouring pieces have slightly different matrices; clipping each to its own
                // rectangle keeps it from painting over the next.
                idc_.PushClipRect(piece.screen);
                painted |= PaintFlat(piece);
                idc_.PopClipRect();
            }
        }
        return painted;
    }

    // A chart beside the 180th meridian may lie at the far end of the view's plane.
    bool OnSameTurn() const {
        const TPuntoCoord centre = idc_.GetCoordCenter();
        // Either the map counts the view's centre on the same turn as the view does, or the view's
        // projection has no gap there and the turn makes no difference.
        return map_.CountedFromMiddle(centre).lon == centre.lon || !GapAtDateLine(*idc_.Proyeccion(), centre);
    }

    // On the far side of the world from the map: a piece across it would hold the whole image.
    bool IsWhereTurnsBegin(TPuntoCoord place) const {
        constexpr int32_t kMargin = TPuntoCoord::Limit / 36;  // 5 degrees: wider than the smallest piece
        // The whole turns between the map's count of a longitude and the plain one, in 64 bits
        // because the difference may exceed what 32 hold.
        const auto turn = [&] { return map_.CountedFromMiddle(place).lon - int64_t{place.lon}; };
        place = WithinHalfTurn(place);
        // Compares the count 5 degrees to the west with that 5 degrees to the east. If a map's
        // count turns over at 180, a place at 178 is tested at 173 and 183, the two differ, and
        // the place is refused.
        place.lon -= kMargin;
        const int64_t before = turn();
        place.lon += 2 * kMargin;
        return turn() != before;
    }

    // A projective calibration can't be written as the plain matrix PaintFlat is given here, so it
    // goes by pieces even on a shared plane.
    bool OnViewPlane() const { return SamePlane() && !map_.pixelToProj.projective; }

    // The pixel at a point of the view's plane. Beyond its domain a projection may answer anything, so the
    // way back is checked.
    std::optional<vector2D> PixelAt(const vector2D& plane) const {
        constexpr double kGreatestMissMetres = 2000;
        vector2D pixel, back;
        if (samePlane_) return map_.Proy_a_bitmap(plane, pixel), pixel;
        const TProyeccion& view = *idc_.Proyeccion();
        TPuntoCoord coord;
        // There and back again: a point that returns 2 km or more from where it began, or as NaN,
        // has no pixel.
        if (!view.Proyeccion_a_Coords(plane, coord, -1) || !view.Coords_a_Proyeccion(coord, back, -1) ||
            !(distancia(plane, back) < kGreatestMissMetres))
            return {};
        // The turn is added only after the check, which has to be made with the view's own
        // longitude. The sum is made in 64 bits and refused below if it doesn't fit in 32.
        const int64_t lon = coord.lon + turns_ * 2 * int64_t{TPuntoCoord::Limit};
        coord.lon = int32_t(lon);
        if (coord.lon != lon || IsWhereTurnsBegin(coord) || !map_.Coord_a_bitmap(coord, pixel)) return {};
        return pixel;
    }

    // Around the image in the view's plane; none when a part of it has no place there.
    std::optional<TRectIGd> PlaneBounds() const {
        constexpr int kSteps = 8;
        constexpr double kMargin = 0.05;
        // Without bounds ScreenBounds falls back to the whole window, which suits a world map.
        if (map_.worldMap || samePlane_) return {};
        std::optional<TRectIGd> box;
        const int32_t middle = idc_.GetCoordCenter().lon;
        for (int i = 0; i <= kSteps; i++) {
            for (int j = 0; j <= kSteps; j++) {
                TPuntoCoord coord;
                vector2D p;
                // Samples a grid of 9 by 9 points, edges included. Longitudes are counted from the
                // view's centre, so that a map across the 180th meridian isn't torn into two far
                // ends.
                if (!map_.bitmap_a_Coord({double(size_.cx) * i / kSteps, double(size_.cy) * j / kSteps},
                                         coord) ||
                    !idc_.Proyeccion()->Coords_a_Proyeccion(CountedFrom(coord, middle), p, -1))
                    return {};
                if (!box) box.emplace(p, p);
                box->Crece_Incluyendo(p.x, p.y);
            }
        }
        // The margin takes in what bulges out between the sampled points.
        box->Inflate(box->Ancho() * kMargin, box->Alto() * kMargin);
        return box;
    }

    TRectIG ScreenBounds(const TRectIG& client) const {
        const std::optional<TRectIGd> box = PlaneBounds();
        if (!box) return client;
        TRect4d corners;
        box->Exporta_Perimetro(corners.corner);
        // With the view turned, the box is no longer upright on the screen, so all four corners
        // are taken and then boxed again.
        for (vector2D& corner : corners.corner) corner = idc_.world_to_screen * corner;
        TRectIG bounds;
        corners.Rect_Excrito(bounds);
        bounds.Inflate(1, 1);
        bounds.ClipWith(client);
        return bounds;
    }

    // One matrix for all that is in sight, which is best where the camera looks.
    std::optional<TMatriz3> ImageToPlane() const {
        constexpr int kAttempts = 6;
        // Nothing to fit: the map's own matrix is exact here.
        if (OnViewPlane()) return map_.PixelsToProjected();
        TRectIGd area = idc_.limited_box;
        if (const std::optional<TRectIGd> box = PlaneBounds();
            box && !Interseccion_Rect(idc_.limited_box, *box, area))
            return {};
        // The camera's target, moved to the nearest place on the visible part of the map. In the
        // plane y grows upwards, so bottom is the lower limit.
        const vector2D focus(std::clamp(idc_.target.x, area.left, area.right),
                             std::clamp(idc_.target.y, area.bottom, area.top));
        std::optional<AffineFit> fit;
        // Fits a matrix to the area and, while the error is above one screen pixel, tries again on
        // an area half as wide and high. If none of the attempts fits, nothing is painted.
        for (int i = 0; i < kAttempts && (!fit || fit->error * idc_.Escala() > 1); i++) {
            fit = FitAffine(area, [&](const vector2D& p) { return PixelAt(p); });
            // Each side moves halfway to the focus, which therefore stays inside: 0 to 800 with
            // the focus at 200 becomes 100 to 500.
            area = {(focus + vector2D(area.left, area.bottom)) / 2,
                    (focus + vector2D(area.right, area.top)) / 2};
        }
        return fit ? std::optional(fit->fromImage) : std::nullopt;
    }

    bool PaintFlat(const WarpPiece& piece) {
        TRect4d area;
        area.Importa(piece.screen);
        // The matrix on the right acts first: stored rows are turned to rows from the top, which
        // is what the fitted matrix expects.
        const TMatriz3 toScreen = piece.fromImage * RowsInMemory();
        TRectIG source;
        return PixelsSeen(area, toScreen, size_, source) &&
               Pinta_Mapa_RasterZ(source, piece.screen, toScreen);
    }

    bool PaintInPerspective(const TRectIG& client) {
        const std::optional<TMatriz3> upright = ImageToPlane();
        if (!upright) return false;
        const TMatriz3 toPlane = *upright * RowsInMemory();
        TMatriz3 toImage;
        TRectIG source;
        // A matrix without an inverse, or a map with no pixel in the visible zone, ends it before
        // the request is touched.
        if (!toPlane.Inversa(toImage) || !PixelsSeen(idc_.limited_zone, toPlane, size_, source)) return false;

        // Points at a local matrix, so it has to be cleared before returning: the request may
        // belong to the caller.
        request_.matriz_gl = &toPlane;
        request_.AltServer = idc_.alt_server;
        // Image pixels per screen pixel. With 2 metres to an image pixel the root of the
        // determinant is 0.5; at 0.25 screen pixels per metre the factor is 2. The floor keeps a
        // zero scale from dividing.
        request_.factor_zoom =
            float(std::sqrt(std::abs(toImage.Determinante())) / std::max(idc_.Escala(), 1e-8));
        // First the eye, then the four corners of the visible zone, all in pixels of the image as
        // stored.
        request_.puntos_3d[0] = toImage * vector2D(idc_.eye.x, idc_.eye.y);
        for (int i = 0; i < 4; i++) request_.puntos_3d[i + 1] = toImage * idc_.limited_zone.corner[i];

        // Coarser cells lie below the nearest ones, and slopes behind others: they mustn't add up.
        std::optional<GLTranslucent> translucent;
        // The cells are painted opaque and the map's real opacity is handed to the translucent
        // object, which lasts until this method returns.
        if (idc_.modo == VIEW_Scene && idc_.InOpenGL() && request_.alpha < TMapa::kOpaque)
            translucent.emplace(*idc_.InOpenGL(), std::exchange(request_.alpha, TMapa::kOpaque));
        // Entered only if the view isn't in 3D already, and left below only if it was entered
        // here.
        const bool enterScene =
            idc_.modo == VIEW_Scene && !idc_.modo3D && idc_.Activa_Matrix4x4_OpenGL(0, true);
        const bool painted = Pinta_Mapa_RasterZ(source, client, idc_.world_to_screen * toPlane);
        if (enterScene) idc_.Desactiva_Matrix4x4_OpenGL();
        request_.matriz_gl = nullptr;
        return painted;
    }

    // Takes rows as they are stored to rows from the top.
    TMatriz3 RowsInMemory() const {
        TMatriz3 matrix;
        // A positive height means rows stored from the bottom: for 100 rows, y becomes 100 - y, so
        // 0 and 100 change places.
        if (map_.image->Height() > 0) matrix.Set_Fila(1, {0, -1, double(size_.cy)});
        return matrix;
    }

    bool Pinta_Mapa_RasterZ(const TRectIG& source, const TRectIG& dest, const TMatriz3& toScreen) {
        TDibIGformat& image = *map_.image;
        // An image held whole in memory needs no request and leaves the completion as it is.
        if (!image.EsDinamico()) return PaintWhole(source, dest, toScreen);

        TDibIGformat copy;  // for readers that don't paint themselves
        request_.dib = &copy;
        request_.matriz = request_.matriz_pantalla = &toScreen;
        // Reset for every request, as pieces share one request: afterwards pintado and proporcion
        // must tell of this call alone. A reader that doesn't touch proporcion counts as complete.
        request_.pintado = PAINTED_Nothing;
        request_.proporcion = 1;
        // Copies, because the reader is given variables of its own while source and dest are still
        // needed below.
        TRectIG target = dest, part = source;
        const bool read = image.Genera_SubTdib2(target, part, request_);
        // The copy and the matrix are locals, so the request must not keep pointers to them.
        request_.dib = nullptr;
        request_.matriz = request_.matriz_pantalla = nullptr;
        completions_ += request_.proporcion;
        requests_++;
        // Nothing is left to draw if the reader painted by itself, failed, or delivered no bits.
        if (request_.pintado == PAINTED_Context || !read || !copy.GetBits()) return read;

        const TRectIG whole(0, 0, copy.Width(), std::abs(copy.Height()));
        TMatriz3 toSource;
        // The copy may have another size than the part it stands for. If 256 pixels stand for 1024
        // that begin at 512, the factor is 4 and pixel 128 lies at 1024 in the image.
        toSource.Set_Fila(0, {double(source.Ancho()) / whole.right, 0, double(source.left)});
        toSource.Set_Fila(1, {0, double(source.Alto()) / whole.bottom, double(source.top)});
        return DrawImage(idc_, dest, whole, copy, toScreen * toSource, request_.alpha);
    }

    // Shown small it is painted from a smaller copy, in which each pixel is the mean of several. That of half
    // the size serves up to two thirds: a larger one would lose thin lines on the way there.
    bool PaintWhole(const TRectIG& source, const TRectIG& dest, const TMatriz3& toScreen) {
        constexpr double kEnlarged = 0.4;
        // How often the image is halved at this scale. The determinant is a ratio of areas, hence
        // the division by 2: at half size it is 0.25, which gives 1. The floor keeps the logarithm
        // finite.
        const double shrunk = -std::log2(std::max(std::abs(toScreen.Determinante()), 1e-12)) / 2;
        const bool smooth = Config->Mapa.Pintar_mapas_halftone && !map_.Es_Dem() && !idc_.InOpenGL();
        // Cut to a whole number after adding 0.4: at half size 1.4 gives one halving, at 0.7 of
        // the size 0.91 gives none. Enlarged images come out negative and are held at 0.
        int halvings = smooth ? std::max(int(shrunk + kEnlarged), 0) : 0;
        const TDibIG& image = halved::Get(*map_.image, halvings);
        const double size = std::ldexp(1, halvings);
        // Takes pixels of the smaller copy back to those of the full image, so that the same
        // screen matrix serves both.
        TMatriz3 grown;
        grown.Set_Fila(0, {size, 0, 0});
        grown.Set_Fila(1, {0, size, 0});
        // Shifting rounds down, so one pixel is added at the far sides and held within the copy: 5
        // to 11 halved once becomes 2 to 5, then 2 to 6, which covers 4 to 12 of the original.
        TRectIG part(source.left >> halvings, source.top >> halvings, source.right >> halvings,
                     source.bottom >> halvings);
        part.right = std::min(part.right + 1, image.Width());
        part.bottom = std::min(part.bottom + 1, std::abs(image.Height()));
        return DrawImage(idc_, dest, halvings ? part : source, image, toScreen * grown, request_.alpha);
    }

    TMapa& map_;
    IDCcoord& idc_;
    TParamsSubTDib& request_;
    const TSizeIG size_;
    // Worked out once from map_ and idc_, which must therefore stay declared above it.
    const bool samePlane_ = SamePlane();
    double completions_ = 0;
    int requests_ = 0;
    int turns_ = 0;  // round the world, from the view's longitudes to the map's
};

void FillBehindCalibration(IDCcoord& idc) {
    constexpr int kDiagonal = 4;
    // Fills the whole window, so it has to come before the raster, which then covers it where
    // there is image.
    const TRectIG client = idc.GetClientRect();
    const TPointIG corners[] = {{client.left, client.top},
                                {client.right, client.top},
                                {client.right, client.bottom},
                                {client.left, client.bottom}};
    idc.SetPen(TColoresIG::LtRed);
    idc.SetHatchBrush(TColoresIG::LtBlue, kDiagonal);
    idc.Polygon(corners, 4);
    idc.SetBrush(TColoresIG::White);
}

// No edge of the polygon comes near the box, and the box's centre lies inside.
bool Surrounds(const VectorS<vector2D>& polygon, const TRectIGd& box) {
    const vector2D centre = box.Centro();
    bool inside = false;
    for (int i = 0, count = polygon.Numero(); i < count; i++) {
        const vector2D &a = polygon[i], &b = polygon[(i + 1) % count];
        vector2D first, last;
        // Once no edge touches the box, it lies wholly inside or wholly outside, and testing one
        // point is enough.
        if (box.Contains(a) || box.CalcInterseccion(a, b, first, last)) return false;
        // Counts the edges crossed on the way from the centre to the right; an odd number means
        // inside. Level edges fail the first test, so the division is never by zero.
        if ((a.y > centre.y) != (b.y > centre.y) &&
            centre.x < a.x + (b.x - a.x) * (centre.y - a.y) / (b.y - a.y))
            inside = !inside;
    }
    return inside;
}

}  // namespace

bool TMapa::Visible(double metresPerPixel, double heading) const {
    if (!bits.visible) return false;
    // Negative values mean that the chart isn't tied to a heading. Otherwise it shows only while
    // the view's heading is less than the half range away.
    if (orientation > -0.5 && orientationHalfRange > -0.5 &&
        std::abs(Diferencia_Rumbos(heading, double(orientation))) >= orientationHalfRange)
        return false;
    // Brought to the precision of the limits, so that a scale equal to a limit still counts as
    // within it. A limit near zero is no limit: with 5 and 50 set, 2 and 60 are hidden.
    const float scale = float(metresPerPixel);
    return !(coarsestScale > kLeastLimit && scale > coarsestScale) &&
           !(finestScale > kLeastLimit && scale < finestScale);
}

bool TMapa::Pinta(IDCcoord& idc, bool halftone, TMonitorProc* monitor, TParamsSubTDib* params, int what) {
    if (!Visible(idc.EscalaMpix(), idc.Rumbo()) || HasSubMaps()) return false;
    if (Es_Dem() && !Config->DEM.Pintar_Grid_Todo__DEM) return false;
    // When the raster isn't asked for, its part counts as done. The vectors are painted whatever
    // the raster answers, and over it.
    bool painted = !(what & PAINT_Raster) || Pinta_Mapa_Raster(idc, halftone, monitor, params);
    painted |= Pinta_Mapa_Vectorial(idc, what);
    lastPaintTick = GetTickCount();
    return painted;
}

bool TMapa::Pinta_Mapa_Vectorial(IDCcoord& idc, int what) {
    if (vectorMap) vectorMap->Pinta(idc, what, levelToDraw);
    // Tells that there are vectors, not that something was drawn.
    return vectorMap != nullptr;
}

bool TMapa::Pinta_Mapa_Raster(IDCcoord& idc, bool halftone, TMonitorProc* monitor, TParamsSubTDib* params) {
    const TThreadBlockElem block(*this, false, "TMapa::Pinta_Mapa_Raster");
    if (!image) return false;
    if (calibrationDisplay) FillBehindCalibration(idc);
    const bool tooLarge =
        idc.InOpenGL() && std::max(image->Width(), std::abs(image->Height())) > kLargestTexture;
    // Scenes, and OpenGL images with a side beyond the largest texture, are painted by cells; this
    // must precede the painter, which reads the image's size and kind.
    if (idc.modo == VIEW_Scene || tooLarge) image->FragmentaEnCeldas();

    TParamsSubTDib own;
    // A caller's request also carries results back, such as completion and messages; without one a
    // local request takes its place.
    TParamsSubTDib& request = params ? *params : own;
    request.idc = &idc;
    request.monitor = monitor;
    request.modo_3d = idc.modo;
    request.alpha = opacity;
    request.nivel_forzado = &levelToDraw;
    request.modo_color = ColourMode(*this, idc.Rumbo());
    request.usar_matriz = true;
    request.texto_error = request.texto_estado = "";
    // A scene reaches to the horizon: the view itself waits for its cells, as long as one can.
    if (idc.IsPrinter() && idc.modo != VIEW_Scene) request.multithread = false;
    // Local cells go on coming while the view is dragged; a server isn't asked for all that passes by.
    request.solo_buscar = idc.IsPanning() && ModoChartRemoto() != REMOTE_None;

    idc.SetHalftoneMode(halftone);
    RasterPainter painter(*this, idc, request);
    const bool painted = painter.Paint();
    // The view and the level are lent for the painting only; a caller's request may outlive them.
    request.idc = nullptr;
    request.nivel_forzado = nullptr;
    request.proporcion = painter.Completion();
    // A miniature is no measure of the map in the main view, so it leaves these as they were.
    if (!idc.miniature) {
        completion = float(request.proporcion);
        sourceNumber = float(request.dato_fuente);
    }
    // What has been overcome is no message; what is still coming, or isn't asked for, overcomes nothing.
    const DString& said = request.texto_error.strlen() ? request.texto_error : request.texto_estado;
    const bool complete =
        !request.pending && !request.solo_buscar && !idc.miniature && ModoChartRemoto() == REMOTE_Zones;
    // An empty message replaces the last one only after a complete painting; otherwise the earlier
    // message stays.
    if (said.strlen() || complete) lastMessage = said;

    if (Config->Mapa.Draw_Map_File_Tiles && idc.modo == VIEW_Flat && GetManagerTiles())
        tileManager->PintaRectsTiles(idc, painter.SamePlane());
    return painted;
}

bool TMapa::ScreenRect_To_BmpRect(const IDCcoord& idc, const TRectIG& screen, TRectIG& pixels) const {
    TRect4d corners;
    corners.Importa(screen);
    // The box around the four converted corners: in a turned view it holds more than is seen. If a
    // corner can't be converted, pixels is left unchanged.
    for (vector2D& corner : corners.corner)
        if (!CVar_WIN_a_BMP(idc, vector2D(corner), corner)) return false;
    corners.Rect_Excrito(pixels);
    return true;
}

// Answers whether nothing beneath this map could show through. Whatever is uncertain counts as no,
// since a wrong yes would leave holes.
bool TMapa::Pintaria_Toda_Pantalla(IDCcoord& idc) {
    constexpr int kSteps = 4;
    if (!image || Es_Vacio() || transparent || image->EsTransparente() || idc.modo != VIEW_Flat ||
        !Visible(idc.EscalaMpix(), idc.Rumbo()) || (Es_Dem() && !Config->DEM.Pintar_Grid_Todo__DEM))
        return false;

    const TRectIG client = idc.GetClientRect();
    std::optional<TRectIGd> seen;
    // Tests 25 points, window edges included: across 1000 pixels at 0, 250, 500, 750 and 1000. One
    // without a pixel is enough for a no.
    for (int i = 0; i <= kSteps; i++) {
        for (int j = 0; j <= kSteps; j++) {
            vector2D pixel;
            if (!CVar_WIN_a_BMP(idc,
                                vector2D(client.left + client.Ancho() * i / kSteps,
                                         client.top + client.Alto() * j / kSteps),
                                pixel))
                return false;
            if (!seen) seen.emplace(pixel, pixel);
            seen->Crece_Incluyendo(pixel.x, pixel.y);
        }
    }
    // In image pixels bottom is the smaller y, so it is held against 0 and top against the height.
    // With a zone set by hand, the zone must enclose all of it as well.
    return seen->left >= 0 && seen->bottom >= 0 && seen->right <= image->Width() &&
           seen->top <= std::abs(image->Height()) && (!explicitZone || Surrounds(zonePixels, *seen));
}

TMapa::Transparency TMapa::GetTransparencia() const {
    Transparency result;
    result.opacity = opacity;
    if (image) {
        // An image read by parts is transparent if a colour was named for it; one in memory if it
        // has 32 bits and isn't a bmp.
        result.transparent = result.alphaChannel =
            image->EsDinamico() ? transparentColour != kNoColour
                                : image->Bits_Per_Pixel() == 32 && !imageFile.es_extension("bmp");
    }
    if (!transparent && vectorMap) {
        TCapasPolilineasMain* layers = vectorMap->GetCapas();
        // Replaces what the image gave: with vectors, their layers decide about the alpha channel.
        result.alphaChannel = layers && layers->HasTransparency32();
        result.vector = true;
    }
    result.transparent |= transparent || vectorMap;
    return result;
}

TColorIG TMapa::GetColor(const TPuntoCoord& point, TParamsSubTDib* params) const {
    vector2D pixel;
    if (!image || !Coord_a_bitmap(point, pixel)) return TColoresIG::White;
    const int height = std::abs(image->Height());
    // Tested before the conversion to int, in a form that turns NaN away too.
    if (!(pixel.x >= 0 && pixel.y >= 0 && pixel.x < image->Width() && pixel.y < height))
        return TColoresIG::White;
    // Rows stored from the bottom are counted backwards: with 100 rows, y 10.7 is row 89.
    const int x = int(pixel.x), y = image->Height() > 0 ? height - 1 - int(pixel.y) : int(pixel.y);
    if (!image->EsDinamico()) return ColourAt(*image, x, y);
    return params ? image->GetPixelL(x, y, *params) : image->GetPixel(x, y);
}
