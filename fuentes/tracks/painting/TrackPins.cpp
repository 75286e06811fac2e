// The waypoints at the points of a track, painted and picked.
#include "tracks/painting/TrackPins.h"

#include "canvas/IDCcoord.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/LinePainter.h"
#include "waypoints/TBaliza.h"

namespace {

// How a waypoint looks on its track. What the user has chosen is put back afterwards, as it is saved.
class LookOnTrack {
public:
    // The look must be a named local: its destructor puts the user's settings back at the end of
    // the scope, on early returns too.
    explicit LookOnTrack(TBaliza& waypoint) : waypoint_(waypoint) {
        if (!waypoint.Verifica_Carga_DIB()) waypoint.Icono = CacheBMP->Carga_DIB_shortcut();
        own_ = waypoint.Modo, ownColour_ = waypoint.ColorTexto;
        waypoint.Modo.Show(ShowName, true);
        waypoint.Modo.FondoTransp = true;
        waypoint.ColorTexto = 0;
    }
    ~LookOnTrack() { waypoint_.Modo = own_, waypoint_.ColorTexto = ownColour_; }

private:
    TBaliza& waypoint_;
    TModoPresentacion own_;
    uint16_t ownColour_;
};

}  // namespace

// The flags of start and end are hidden unless the user shows them. In 3D they stand on the line.
void LinePainter::Pinta_Dibs_Contenedor(int first, int last) {
    // The callback runs for points whose box may hold a waypoint, so each is still tested for
    // having one that is visible.
    EachInSight(TrackBox::kWaypoint, first, last, [&](int i) {
        TBaliza* const waypoint = track_.puntos[i].Baliza();
        if (!waypoint || !waypoint->bits.visible) return;
        const LookOnTrack look(*waypoint);
        if (!solid_) return waypoint->Pinta_Elemento(dc_, nullptr, nullptr);
        // A copy, so that setting the altitude to that of the line in the 3D view leaves the
        // waypoint's own coordinate alone.
        TPuntoCoord foot = waypoint->Coord;
        foot.alt = float(AlturaPunt3Dview(i, false));
        TPointIG at;
        if (!waypoint->VisibleNivZoom(dc_.Escala()) || !dc_.cvar(foot, at)) return;
        dc_.Desactiva_Matrix4x4_OpenGL();
        waypoint->Pinta2w(dc_, at, 0, true, true, 0, false);
    });
    // The callback turns the matrix off for each waypoint it paints in 3D; it is turned on again
    // here once, after the last.
    if (solid_ && !dc_.modo3D) dc_.Activa_Matrix4x4_OpenGL(0, true);
}

int PickPin(TVolGPS& track, IDCcoord& dc, const TPointIG& pixel, bool withTexts) {
    // Cheap refusals come first: a track in a job is left alone, and the root box tells whether
    // there is a waypoint at all.
    if (track.Cache().in_job || !(track.Boxes().Root().flags & TrackBox::kWaypoint)) return -1;
    const auto view = ScreenTransform::Of(dc, track);
    if (!view) return -1;
    TThreadBlockElem block(track, false, "PickPin");
    TPointIG mouse = pixel;
    int found = -1;
    const auto pick = [&](int i) {
        TBaliza* const waypoint = track.puntos[i].Baliza();
        if (!waypoint || !waypoint->VisibleNivZoom(dc.Escala())) return;
        const auto foot = view->Pixel(waypoint->Coord, view->Height(track.puntos[i]));
        if (!foot || distancia(*foot, pixel.vec2D()) > kPinReach) return;
        const LookOnTrack look(*waypoint);
        const TPointIG at = ScreenTransform::Round(*foot);
        // A later hit replaces an earlier one, so the last point visited wins. Passing the mouse
        // makes the painting routine answer whether the pixel is hit, with the same look as when
        // painted.
        if (waypoint->Pinta2w(dc, at, 0, withTexts, withTexts, 0, false, &mouse)) found = i;
    };
    track.Boxes().Walk(
        0, track.NumeroPuntos() - 1,
        [&](const TrackBox& box, int, int) {
            // The reach is allowed for here as in pick, since a symbol can show although its point
            // lies outside the view.
            return box.flags & TrackBox::kWaypoint && !box.Empty() && view->Look(box, kPinReach).visible;
        },
        [&](const TrackBox&, int first, int last) {
            for (int i = first; i <= last; i++) pick(i);
        });
    return found;
}
