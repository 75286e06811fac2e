// The passes in which a track paints itself, and the marks of its points.
#include "canvas/IDCcoord.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/LinePainter.h"

namespace {

enum LiveMode { kWholeLiveTrack = 0, kTail = 1, kFadingTail = 2, kNoLiveTrack = 3 };
enum PenStyle { kSolidPen = 0, kDashedPen = 1, kDottedPen = 2, kShadedPen = 1242 };
constexpr int kHaloWidth = 8, kSubtrackHalo = 4;
constexpr int kReach = 300;  // pixels outside the window from which a line or label may still show

void FilledSquare(IDC& dc, const TPointIG& centre, int half, const TColorIG& colour) {
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.Rectangle({centre.x - half, centre.y - half, centre.x + half, centre.y + half});
}

void FilledCircle(IDC& dc, const TPointIG& centre, float radius, const TColorIG& colour) {
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.CircleSolid(centre, radius);
}

void PointMark(IDC& dc, const TPointIG& centre) {
    FilledSquare(dc, centre, 5, TColoresIG::Black);
    FilledSquare(dc, centre, 2, TColoresIG::White);
}

std::optional<TPointIG> PixelOf(const IDCcoord& dc, const TPuntVol& point) {
    // The cast gives null when the point has no parent or one that is no track; the view is then
    // taken without a track.
    const auto* const track = dynamic_cast<const TVolGPS*>(point.padre);
    const auto view = track ? ScreenTransform::Of(dc, *track) : ScreenTransform::Of(dc);
    const auto pixel = view ? view->Pixel(point) : std::nullopt;
    return pixel ? std::optional(ScreenTransform::Round(*pixel)) : std::nullopt;
}

void PaintNavigated(TVolGPS& track, IDCcoord& dc, TDatosPintarTrack request) {
    const auto& look = Config->Tracks;
    const TColorIG outer = uint32_t(int(look.Navigated_Track_Ext_Color));
    const TColorIG inner = uint32_t(int(look.Navigated_Track_Int_Color));
    request.estilo = look.Navigated_Track_Dashed ? kDashedPen : kSolidPen;
    // The wide outer line goes first, so that the narrower inner one leaves its edges in sight.
    // With one colour the inner line keeps the width the caller asked for.
    if (look.Navigated_Track_2Colors) {
        request.grosor_extra = look.Navigated_Track_Thickness;
        request.alfa = look.Navigated_Track_Ext_Alpha;
        request.color = &outer;
        track.Pinta_Tramos_Continuos(dc, request);
        request.grosor_extra = 0;
    }
    // 0 means opaque here, so the inner line does not inherit the outer one's transparency.
    request.alfa = 0;
    request.color = &inner;
    track.Pinta_Tramos_Continuos(dc, request);
}

void Pinta_Extremos_Subtrack(const TVolGPS& track, IDCcoord& dc, const TDatosPintarTrack& request) {
    for (double end : {request.subtrack_inicio, request.subtrack_fin}) {
        if (end < 0 || !track.PuntoExiste(int(end))) continue;
        const int i = track.BuscaPuntoXYvalid(int(end), -1), half = track.Espesor_Punto(dc, i, request) / 2;
        if (const auto pixel = PixelOf(dc, track.puntos[i])) {
            // For a width of 9, half is 4: a black disc of radius 7 under one of 4.8 in the
            // track's colour. The added 1 keeps a dark disc even where half is 0.
            FilledCircle(dc, *pixel, half * 1.5f + 1, TColoresIG::Black);
            FilledCircle(dc, *pixel, half * 1.2f, track.color);
        }
    }
}

void PaintSubtrack(TVolGPS& track, IDCcoord& dc, TDatosPintarTrack request) {
    // Worked out first, since the request's own colour is replaced below.
    const TColorIG highlight =
        request.estilo == kDottedPen && request.color ? request.color->Negative2() : TColoresIG::Black;
    request.estilo = kSolidPen, request.antialias = true;
    request.grosor = -1, request.grosor_extra = kSubtrackHalo;
    request.color = &highlight;
    // The positions stay set for both passes, so the halo and the line on top cover the same part.
    request.inicio = request.subtrack_inicio, request.fin = request.subtrack_fin;
    track.Pinta_Tramos_Continuos(dc, request);
    Pinta_Extremos_Subtrack(track, dc, request);
    // Without a colour of its own in the request, the second pass has the track's usual look, and
    // it runs over the discs at the ends.
    request.color = nullptr, request.grosor_extra = 0;
    track.Pinta_Tramos_Continuos(dc, request);
}

void FrameSelectedPoints(const TVolGPS& track, IDCcoord& dc, const ScreenTransform& view) {
    constexpr int kHalf = 2;
    // Starts off the screen, so that the first frame is not mistaken for a repeat. Later, a point
    // on the same pixel as the last frame is skipped.
    TPointIG last(TVolGPS::kOffScreen, 0);
    const auto frame = [&](int first, int end) {
        for (const TPuntVol& point : track.puntos.Block().subspan(first, end - first + 1)) {
            const auto pixel = point.Estado.selected ? view.Pixel(point) : std::nullopt;
            if (pixel && ScreenTransform::Round(*pixel) != last)
                FilledSquare(dc, last = ScreenTransform::Round(*pixel), kHalf, TColoresIG::Black);
        }
    };
    track.Boxes().Walk(
        0, track.NumeroPuntos() - 1,
        [&](const TrackBox& box, int first, int end) {
            if (box.Empty()) return false;
            const ScreenTransform::Sight sight = view.Look(box, kHalf);
            // True goes on into the box. A box of 100 units at 0.01 pixels each spans 1 pixel,
            // less than 2, and is settled by its two end points; where the scale is unknown it is
            // infinite, and the walk goes deeper.
            if (!sight.visible || box.Size() * sight.per_unit >= kHalf) return sight.visible;
            frame(first, first), frame(end, end);  // they stand for a run within one frame
            return false;
        },
        [&](const TrackBox&, int first, int end) { frame(first, end); });
}

}  // namespace

void TVolGPS::Pinta(IDCcoord& dc, TDatosPintarTrack& request) {
    if (!bits.visible || cache_->in_job) return;
    TThreadBlockElem block(*this, false, "TVolGPS::Pinta");
    const auto view = ScreenTransform::Of(dc, *this);
    // PreCalculosPintar may change the caller's request, so what it fills in holds for the passes
    // below and after the return.
    if (!puntos.Numero() || !view || !PreCalculosPintar(request)) return;
    const bool in_sight = !Boxes().Root().Empty() && view->Look(Boxes().Root(), kReach).visible;
    // Out of sight the remembered view is dropped, so that no outdated place on the screen stays
    // behind.
    if (request.guardar_pantalla) screen_ = in_sight ? view : nullptr;
    if (!in_sight) return;

    proy_puntos = uint16_t(dc.hProyeccion());
    Pinta_Tramos_Continuos_S(dc, request);
    if (Config->Tracks.TrackLegMode == kThermals) tramos->Pinta(dc);
    if (request.subtrack_inicio >= 0) PaintSubtrack(*this, dc, request);
    if (request.marcar_seleccionados) FrameSelectedPoints(*this, dc, *view);
}

// False: the track is not to be painted now. Otherwise the request gets the limits in time of a
// live track and a width in metres, as far as they apply.
bool TVolGPS::PreCalculosPintar(TDatosPintarTrack& request) const {
    const auto& live = Config->TiempoReal;
    if (en_vivo) {
        if (datos_movil && !datos_movil->bits.visible) return false;
        const int mode = live.Modo_Pintar_Track_MovingMap;
        if (mode == kNoLiveTrack) return false;
        TTemps64_UTC now;
        now.Set_Ahora();
        if (mode == kTail || mode == kFadingTail) {
            const double start = Posicion_TiempoFd(now - live.Tiempo_Cola_Track_Movingmap, false);
            // The tail starts at a whole point, 12.3 becoming 13, and does not reach back before a
            // start that the caller set. A negative start is not rounded, so it still means none.
            request.inicio = std::max(request.inicio, start < 0 ? start : std::ceil(start));
        }
        if (const double delay = live.Animacion_Retardada.ReadValT(); delay > 0.5) {
            const double end = Posicion_TiempoFd(now - delay, true);
            // A negative end means none and must not win the minimum: with -1 and 40 the end is
            // 40, with 30 and 40 it is 30.
            request.fin = request.fin < 0 ? end : std::min(request.fin, end);
        }
    }
    if ((en_vivo || modo_pintar == 1) && request.grosor_metros < 0)
        request.grosor_metros = live.Espesor_m_Track_MovingMap;
    return true;
}

void TVolGPS::Pinta_Tramos_Continuos_S(IDCcoord& dc, TDatosPintarTrack& request) {
    // Navigation has its own look, which takes the place of the halo, the usual line and the
    // thread.
    if (request.resalte & TDatosPintarTrack::kNavigated && Config->Tracks.Navigated_Track_Highlight)
        return PaintNavigated(*this, dc, request);
    if (request.resalte & TDatosPintarTrack::kSelected) {
        TDatosPintarTrack halo = request;
        // Drawn before the line itself, so it shows only at the sides. The copy keeps the halo's
        // width and style out of the next pass.
        halo.grosor_extra = kHaloWidth, halo.estilo = kShadedPen, halo.antialias = dc.modo == 2;
        Pinta_Tramos_Continuos(dc, halo);
    }
    Pinta_Tramos_Continuos(dc, request);
    if (request.resalte & TDatosPintarTrack::kPointed) {
        TColorIG light = color;
        light.SumaPor(192);
        TDatosPintarTrack thread = request;
        // A light dashed line, one pixel wide, runs on top of the usual one; its colour is a local
        // that has to last through the call.
        thread.antialias = true, thread.grosor = 1, thread.alfa = 0, thread.estilo = kDashedPen;
        thread.color = &light;
        Pinta_Tramos_Continuos(dc, thread);
    }
}

void TVolGPS::Pinta_Tramos_Continuos(IDCcoord& dc, TDatosPintarTrack& request) {
    const auto view = ScreenTransform::Of(dc, *this);
    if (!view || !puntos.Numero()) return;
    IDCcoord* const targets[] = {&dc};
    LinePainter painter(*this, targets, *view, request);
    painter.Lines();
    painter.Symbols(0, puntos.Numero() - 1);
}

// Returns the first point of the next stretch, to be passed in again as `first`, or -1 after the
// last stretch and on an index or view that does not exist.
int TVolGPS::Pinta_Tramo_Continuo(int start, int first, IDCcoord& dc, TDatosPintarTrack& request) {
    TThreadBlockElem block(*this, false, "TVolGPS::Pinta_Tramo_Continuo");
    const auto view = ScreenTransform::Of(dc, *this);
    if (!view || !puntos.Existe(start) || !puntos.Existe(first)) return -1;
    const int last = Punto_Final_Tramo(first);
    IDCcoord* const targets[] = {&dc};
    LinePainter painter(*this, targets, *view, request);
    // Where the stretch begins at `start` itself, the lines are asked for from one point earlier,
    // but not before 0: first = 10 gives 9, first = 0 gives 0.
    painter.Lines(start, first == start ? std::max(first - 1, 0) : first, last);
    painter.Symbols(first, last);
    return puntos.Existe(last + 1) ? last + 1 : -1;
}

int TVolGPS::Espesor_Punto(IDCcoord& dc, int i, const TDatosPintarTrack& request) const {
    // The style belongs to a whole stretch, so it is looked up by the stretch's first point; an
    // empty track has none and gives its plain width.
    return puntos.Numero() ? LineStyle(*this, Punto_Inicio_Tramo(i), dc, request).width : ancho;
}

void TVolGPS::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    TDatosPintarTrack request;
    if (!sels) {  // a layer of a hyper map; the others are painted all together
        request.guardar_pantalla = false;
        return Pinta(dc, request);
    }
    // An exact comparison: a selection with further bits beside kMarked paints nothing here.
    if (sels->flags_pintar != TDatosPintarTrack::kMarked) return;
    request.resalte = TDatosPintarTrack::kMarked;
    Pinta(dc, request);
    if (!puntos.Existe(int(sels->indice_sub))) return;
    if (const auto pixel = PixelOf(dc, puntos[int(sels->indice_sub)]))
        FilledCircle(dc, *pixel, 4, TColoresIG::Black);
}

void TVolGPS::Selecciona_Puntos(int count, const int* indexes, IDCcoord& dc) {
    // A negative count becomes an empty span rather than a huge one.
    for (int i : std::span(indexes, std::max(count, 0))) {
        if (!puntos.Existe(i)) continue;
        TTElementoGPS_Sels selection;
        selection.flags_pintar = TDatosPintarTrack::kSelected;
        // One point alone gets its full mark, with rings if it has a waypoint; several get the
        // small square.
        if (count == 1)
            puntos[i].Pinta_Elemento(dc, nullptr, &selection);
        else if (const auto pixel = PixelOf(dc, puntos[i]))
            PointMark(dc, *pixel);
    }
}

void TVolGPS::Pinta_Drag(IDCcoord& dc, const TPointIG& mouse, int i, int mode) {
    constexpr int kMovingPoint = 1;
    if (!puntos.Existe(i)) return;
    dc.SetPen(Config->Windows.Vision_Nocturna ? TColoresIG::White : TColoresIG::Black);
    // Moving point 5 draws lines from 4 and 6 to the mouse; other modes draw them from 5 and 6, as
    // for a point put in between. Neighbours beyond the ends are skipped.
    for (int neighbour : {mode == kMovingPoint && puntos.Numero() > 1 ? i - 1 : i, i + 1})
        if (puntos.Existe(neighbour))
            if (const auto pixel = PixelOf(dc, puntos[neighbour])) dc.Line(*pixel, mouse);
}

void TPuntVol::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    const auto pixel = sels ? PixelOf(dc, *this) : std::nullopt;
    if (!pixel) return;
    if (sels->flags_pintar & TDatosPintarTrack::kPointed) FilledCircle(dc, *pixel, 5, TColoresIG::LtRed);
    if (!(sels->flags_pintar & TDatosPintarTrack::kSelected)) return;
    if (!Baliza()) return PointMark(dc, *pixel);
    for (int ring = 0; ring < 4; ring++) {
        // Black and white rings alternate at radii 10, 12, 14 and 16, times the screen scale, so
        // they stand out on light and dark maps.
        dc.SetPen(ring % 2 ? TColoresIG::White : TColoresIG::Black);
        dc.Circle(*pixel, float(10 + 2 * ring) * dc.screen_scale);
    }
}
