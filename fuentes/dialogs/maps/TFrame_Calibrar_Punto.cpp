/*
 * Shows and reads one calibration point, which lives in the map's list: Point() looks it up anew
 * by the page's index in the panel. Activa has to come first, for it sets panel_, on which the
 * rest depends. Actu_XY and Actu_Coords bring the point into the fields; Lee brings the fields
 * back and decides whether the point is usable. A click on the map or a chosen waypoint changes
 * the point first and then refreshes the fields.
 */
#include "dialogs/maps/TFrame_Calibrar_Punto.h"

#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/choosers/TForm_Seleccion_Baliza.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizas.h"

namespace {

// Stands in a pixel for a coordinate that is missing, and is shown as an empty field.
constexpr double kNotPlaced = -1;

// Halfway between -1 and the first pixel, 0: so -0.2 still counts as placed. Both coordinates are
// needed.
bool IsPlaced(const vector2D& pixel) { return pixel.x > -0.5 && pixel.y > -0.5; }

}  // namespace

void TFrame_Calibrar_Punto::DeclareControls() {
    Find(EditX, "EditX");
    Find(EditY, "EditY");
    Find(BotEliminarPunto, "BotEliminarPunto");
    DeclareEventVCL(&TFrame_Calibrar_Punto::BotUsarWaypointClick,
                    "TFrame_Calibrar_Punto::BotUsarWaypointClick");
    DeclareEventVCL(&TFrame_Calibrar_Punto::BotVerPuntoClick, "TFrame_Calibrar_Punto::BotVerPuntoClick");
    DeclareEventVCL(&TFrame_Calibrar_Punto::BotEliminarPuntoClick,
                    "TFrame_Calibrar_Punto::BotEliminarPuntoClick");
    Embed(Frame_Coordenadas, "Frame_Coordenadas");
}

// Needs a map and this page among the panel's pages. Don't keep the reference while points are
// added or removed.
TPuntoUnion& TFrame_Calibrar_Punto::Point() const { return panel_->Map()->points[panel_->IndexOf(*this)]; }
int TFrame_Calibrar_Punto::Num_Punto_Frame() const { return panel_->IndexOf(*this) + 1; }

void TFrame_Calibrar_Punto::Activa(TCFrame_Calibrar_Inferior& panel) {
    panel_ = &panel;
    Actu_XY();
    Actu_Coords();
    // Set after the first filling, which so can't run it. Only while the fields hold no readable
    // position is the chosen system passed on to the panel.
    Frame_Coordenadas->onChange = [this](TFrame_Coordenadas& fields) {
        if (TPuntoCoordE typed; !fields.LeeE(typed, false)) panel_->GridChosen(fields.GetSistemaActual());
    };
}

void TFrame_Calibrar_Punto::Actu_XY() {
    const vector2D& pixel = Point().pixel;
    if (pixel.x > kNotPlaced) {
        x_.Show(EditX, pixel.x);
        y_.Show(EditY, pixel.y);
    } else {
        x_.Show(EditX, kNotPlaced, "");
        y_.Show(EditY, kNotPlaced, "");
    }
}

void TFrame_Calibrar_Punto::Actu_Coords() {
    const TPuntoUnion& point = Point();
    const TDatosCalibraDefecto& usual = panel_->defaults;
    TPuntoCoordE shown = point.coord;
    // A point may be known only by its projected x and y. These are then shown in the map's
    // projection, through a copy, so that point.coord stays empty.
    const bool onlyProjected = !shown.Rellenado() && point.Correcto() && panel_->Map()->projectedPoints;
    if (onlyProjected) {
        shown.Set_Tipo_Coords(panel_->Projection().Get_Proyeccion(), false);
        shown.Set_xy(point.projected);
    }
    Frame_Coordenadas->Activa(shown, usual.system, false, panel_->Datum(),
                              onlyProjected ? COORDS_CompactRaw : COORDS_Compact, &usual.zone,
                              usual.northSouth, usual.eastWest);
}

// ---- Reading

bool TFrame_Calibrar_Punto::IsBlank() const {
    // What is typed reaches the point only when it is read, so both the point and the fields are
    // looked at.
    return Point().VacioTodo() && x_.Empty() && y_.Empty() && !Frame_Coordenadas->Touched();
}

bool TFrame_Calibrar_Punto::IsUnfinished() const { return !Point().usable && Frame_Coordenadas->Touched(); }

bool TFrame_Calibrar_Punto::Lee_XY(bool messages) {
    const auto read = [](const forms::NumberField& field) {
        return field.Empty() ? kNotPlaced : field.Value().value_or(kNotPlaced);
    };
    vector2D& pixel = Point().pixel;
    // Stored even when incomplete: 12 and an empty or unreadable field give (12, -1), which isn't
    // placed.
    pixel = {read(x_), read(y_)};
    if (IsPlaced(pixel) || !messages) return IsPlaced(pixel);
    forms::ShowError(PtrIdiomaDef->Mapas[20912]);  // "Click the place of this point in the..."
    return forms::Refuse(pixel.x < 0 ? *EditX : *EditY);
}

bool TFrame_Calibrar_Punto::ReadCoordinates(bool messages) {
    TPuntoUnion& point = Point();
    const bool projected = panel_->Map()->projectedPoints;
    // An untouched projected point keeps its exact values instead of being read back from the
    // text.
    if (projected && point.Correcto() && !Frame_Coordenadas->Touched()) return true;
    TPuntoCoordE coord = point.coord;
    vector2D typed;
    if (!Frame_Coordenadas->LeeE(coord, messages, &typed)) return false;
    point.coord = coord;
    if (!projected) return true;
    const TProyeccion& projection = panel_->Projection();
    // Typed in the map's own projection, x and y are taken as they are, without a conversion there
    // and back.
    if (Frame_Coordenadas->Touched() &&
        Frame_Coordenadas->GetSistemaActual() == projection.Get_Proyeccion()) {
        point.projected = typed;
        return true;
    }
    // If this fails, Lee marks the point as unusable, though point.coord is replaced already.
    return projection.Coords_a_Proyeccion(coord.coord(panel_->Datum()), point.projected, panel_->Datum());
}

bool TFrame_Calibrar_Punto::LiesOnAnother(const vector2D& pixel, const TPuntoCoordE* coord,
                                          bool messages) const {
    constexpr double kSamePixel = 0.5, kSamePlace = 0.01;  // metres
    const TPuntosUnion& points = panel_->Map()->points;
    for (int i = 0; i < points.Numero(); i++) {
        const TPuntoUnion& other = points[i];
        // The point itself is recognised by its address in the list.
        if (&other == &Point() || !other.Correcto()) continue;
        const bool samePlace = coord && coord->Rellenado() && other.coord.Rellenado() &&
                               Distancia(coord->coord(), other.coord.coord()) < kSamePlace;
        // Either match is enough. Pixels (100, 100) and (100.3, 100.3) are 0.42 apart and count as
        // one; (101, 100) is another. Without coordinates, as on a click, only the pixels are
        // compared.
        if (!samePlace && std::hypot(other.pixel.x - pixel.x, other.pixel.y - pixel.y) >= kSamePixel)
            continue;
        // "Point %d is at this place already. Choose..."
        if (messages) forms::ShowError(forms::Filled(PtrIdiomaDef->Mapas[20911], DString() << i + 1));
        return true;
    }
    return false;
}

bool TFrame_Calibrar_Punto::Lee(bool messages) {
    TPuntoUnion& point = Point();
    const bool placed = Lee_XY(messages);
    // Read even without a pixel, so that the coordinates are stored, but then without a second
    // message.
    const bool located = ReadCoordinates(messages && placed);
    point.usable = placed && located && !LiesOnAnother(point.pixel, &point.coord, messages);
    if (!point.usable) return false;

    TDatosCalibraDefecto& usual = panel_->defaults;
    usual.chosen = true;
    usual.system = Frame_Coordenadas->GetSistemaActual();
    // Without coordinates that convert to UTM, the former zone stays the usual one.
    if (TPuntoUTM utm; point.coord.Rellenado() && point.coord.A_UTM(utm, panel_->Datum()))
        usual.zone = utm.zona;
    return true;
}

// ---- What the user does

void TFrame_Calibrar_Punto::Take(const TPuntoCoord& place, bool proposed) {
    TPuntoUnion& point = Point();
    point.coord = TPuntoCoordE(place);
    // The place comes on the datum of the settings, but the point is kept on the map's.
    point.coord.Convierte_Datum(Config->Coordenadas.Datum, panel_->Datum());
    point.usable = false;  // until it is read
    Frame_Coordenadas->SetProposed(proposed);
    Actu_Coords();
}

bool TFrame_Calibrar_Punto::Click_Punto(const vector2D& pixel, const TPuntoCoord* offered) {
    // Refused before the question about moving, so that nobody confirms a move that can't be made.
    if (pixel.x < 0 || pixel.y < 0 || LiesOnAnother(pixel, nullptr, true)) return false;
    if (IsPlaced(Point().pixel) &&
        !forms::AskCarefully(
            forms::Filled(PtrIdiomaDef->Mapas[47], DString() << Num_Punto_Frame())))  // "Move point %d?"
        return false;
    // The map may have been closed while the question was open.
    if (!panel_->Map()) return false;
    // Remembered before Take fills in the offer: the focus still goes to the position then, where
    // a proposed one can be corrected.
    const bool located = Point().Correcto() || Point().coord.Rellenado() || Frame_Coordenadas->Touched();
    Point().pixel = pixel;
    Actu_XY();
    if (offered && !located) Take(*offered, true);
    if (!located) Frame_Coordenadas->FocusPosition();
    return true;
}

void TFrame_Calibrar_Punto::BotUsarWaypointClick(TvclObject*) {
    if (!panel_->Map()) return;
    const TBaliza* chosen =
        TForm_Seleccion_Baliza().Ejecuta(*panel_->View().Datos().Balizas().BalizasUserC(), true);
    // Nothing was chosen, or the map went while the dialog was open.
    if (!chosen || !panel_->Map()) return;
    Take(chosen->Coord, false);
    // Take leaves the point unusable, so the page is read at once.
    panel_->Lee_Pagina(!x_.Empty());
}

void TFrame_Calibrar_Punto::BotVerPuntoClick(TvclObject*) {
    // Takes over what the fields say now, so that the view moves to a pixel just typed.
    if (!panel_->Map() || !Lee_XY(false)) return;
    IDC_VarnoGPS& idc = panel_->View().idc;
    if (vector2D window; panel_->Map()->CVar_BMP_a_WIN(idc, Point().pixel, window))
        idc.Panning_a_Punt_Central(TPointIG(window));
}

// The panel runs it, for this page goes.
void TFrame_Calibrar_Punto::BotEliminarPuntoClick(TvclObject*) {
    // Runs after this handler has returned. It captures the panel's pointer and not the page,
    // which is gone once the point is removed.
    panel_->CallAfter([panel = panel_] { panel->EliminaPunto(); });
}
