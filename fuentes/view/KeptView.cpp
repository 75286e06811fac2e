/*
 * Notes a camera's centre and scale and sets them again, with the scale taken through pixels per
 * metre on the ground, so a KeptView must be built before the projection changes and restored
 * after it.
 */
#include "view/KeptView.h"

#include "canvas/IDC_VarnoGPS.h"
#include "geo/projections/DateLine.h"
#include "view/export/Sheet.h"

namespace {

double GroundMetres(const IDC_VarnoGPS& camera, const TPuntoCoord& place) {
    vector2D middle;
    return camera.Proyeccion()->Coords_a_Proyeccion(place, middle, -1)
               ? GroundScale(*camera.Proyeccion(), middle).y
               : 1;
}

}  // namespace

KeptView::KeptView(IDC_VarnoGPS& camera) : camera_(camera) {
    float scale;
    if (!camera.Get_Centro_y_Escala(centre_, scale)) return;
    centre_ = WithinHalfTurn(centre_);
    scale_ = scale / GroundMetres(camera, centre_);
}

void KeptView::Restore() {
    if (scale_ > 0)
        camera_.Posiciona_Centro_y_Escala(centre_, float(scale_ * GroundMetres(camera_, centre_)));
}
