/*
 * Works out scales for the zoom lists and the view. Crea_Lista_Escalas_Norm fills a list with
 * values in metres per pixel, and Str_Escala writes their texts, which can also tell whether
 * something would be visible at the current scale. OwnScale and PixelsPerMetre go between the
 * plane of the projection and the ground, since a projection stretches the one against the other.
 */
#include "view/MapScales.h"

#include "base/DecimalMark.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

// A pixel counts as a tenth of a millimetre of paper, so 1:25000 is 2.5 metres per pixel.
constexpr double kPixelsPerMetreOfPaper = 10000;
constexpr double kLeastScale = 1e-8;
constexpr int kRoundScales[] = {2000000, 1000000, 500000, 250000, 125000, 100000, 80000, 60000,
                                50000,   40000,   30000,  25000,  20000,  15000,  12000, 10000,
                                9000,    6000,    5000,   2500,   2000,   1200,   1000};

DString Str_Escala(bool finest, double scale, double current, bool isCurrent) {
    DString text;
    text.Dsprintf("%.*f m/pix   ", scale > 4 ? 0 : scale > 1 ? 1 : 2, scale);
    text = WithDecimalMark(text);
    if (isCurrent) return text << PtrIdiomaDef->DudazUZI[185];  // "Current scale"
    text << DString().Dsprintf("1:%.0f", scale * kPixelsPerMetreOfPaper);
    if (current <= kLeastScale) return text;
    // With 2.5 as the finest limit, a current scale of 5 is visible; with 2.5 as the coarsest it
    // isn't. A current scale equal to the limit is visible for the coarsest alone.
    const bool visible = (current > scale) == finest;
    // "Visible", "Not visible"
    return text << " (" << (visible ? PtrIdiomaDef->DudazUZI[144] : PtrIdiomaDef->DudazUZI[145]) << ")";
}

// Where the map has the scale that it tells; that of a world map is the one on its plane.
std::optional<TPuntoCoord> PlaceOfScale(TMapa& map) {
    if (map.worldMap || map.calibrationMode) return std::nullopt;
    // A vector map is measured at the middle of its extent, another at its first calibration
    // point.
    if (TRectCoord extent; map.vectorMap && map.Incre_Extremos(extent) && extent.filled)
        return extent.Centro();
    if (map.vectorMap || !map.points.Existe(0)) return std::nullopt;
    return map.points[0].coord.coord(map.datum);
}

}  // namespace

void Crea_Lista_Escalas_Norm(const IDCcoord* view, VectorP<TValCampo>& list, double requested, bool finest) {
    const double current = view ? view->EscalaMpix() : 0;
    const auto add = [&](double scale, const DString& text) {
        list.Anyade(std::make_unique<TValCampo>(scale, text, nullptr).release());
    };
    list.Vacia();
    add(0, PtrIdiomaDef->DudazUZI[143]);  // "No limit"
    if (requested > kLeastScale) add(requested, Str_Escala(finest, requested, current, false));
    if (current > kLeastScale) add(current, Str_Escala(finest, current, current, true));
    for (const int denominator : kRoundScales) {
        const double scale = denominator / kPixelsPerMetreOfPaper;
        add(scale, Str_Escala(finest, scale, current, false));
    }
}

// A map's scale is that on the ground, the view's that on the plane of its projection.
double OwnScale(TVisor_VarnoGPS& view) {
    TCjtoCharts& maps = view.Datos().Mapas();
    if (view.Visor2DVacio() || !maps.HayChart()) return 0;
    double across = 1, down = 1;
    if (const auto place = PlaceOfScale(*maps.Primario()); place && view.idc.Proyeccion())
        view.idc.Proyeccion()->Calcula_K(*place, across, down);
    // With factors of 2 both ways the map's scale is doubled; without a place or a projection both
    // stay 1.
    return maps.Escala_Dib() * (across + down) / 2;
}

// The drawing context's own scale of a flat view is that of its upper edge.
double PixelsPerMetre(const IDC_VarnoGPS& dc, int row) {
    constexpr int kMeasured = 100;
    TPuntoCoord from, to;
    const int middle = dc.GetClientRect().Ancho() / 2;
    // A view that isn't flat, or an end of the 100 pixels without a place, leaves the context's
    // own value for the row. Otherwise 100 pixels over 250 metres give 0.4.
    if (dc.modo != MODE_Flat || !dc.cvar_inv(TPointIG(middle, row), from) ||
        !dc.cvar_inv(TPointIG(middle + kMeasured, row), to))
        return dc.EscalaPuntY(row);
    const double metres = Distancia(from, to);
    return metres > 0 ? kMeasured / metres : 0;
}
