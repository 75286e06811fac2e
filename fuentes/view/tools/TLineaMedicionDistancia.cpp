/*
 * Measures between two places on the map and shows the result as an element with fields of its
 * own. Init sets the start, MoviendoMouse moves the end along, and Fin fixes it, places the text
 * box and builds a route of two waypoints. Painting as an element and picking need the Finished
 * state, while the fields have values from Measuring on. Later changes of the ends go through
 * TeModifique, which builds the route again where it differs from them. Picking the box relies on
 * the rectangle that the last painting left.
 */
#include "view/tools/TLineaMedicionDistancia.h"

#include "base/Meanwhile.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "elements/TCoordsManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "settings/TConfig.h"
#include "view/tools/TextBox.h"
#include "waypoints/TBaliza.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kShortestWithBox = 100, kEndReach = 4, kDotWidth = 5, kArrowHead = 10;  // pixels
constexpr unsigned kSelected = 1, kPointed = 2;
constexpr int kNoCommand = -11;

TColorIG Ink() { return Config->Windows.Vision_Nocturna ? TColoresIG::White : TColoresIG::Black; }

// In the middle of the line, or above it where it would hide most of it.
TPointIG PlaceOfBox(IDCcoord& dc, const TPointIG& a, const TPointIG& b, const DString& text) {
    constexpr double kGap = 12, kMostHidden = 0.5;
    const vector2D span = b.vec2D() - a.vec2D(), middle = a.vec2D() + span / 2;
    const TSizeIG size = SizeOfTextBox(dc, text);
    const double x = std::fabs(span.x), y = std::fabs(span.y);
    // The box stays in the middle if it covers less than half of the line's extent in either
    // direction. A box of 80 x 30 does so on a level line of 200 pixels, as 80 < 100, but not on
    // one of 120. Two equal points stop here too, before the divisions by the length.
    if (x + y == 0 || size.cx < x * kMostHidden || size.cy < y * kMostHidden) return TPointIG(middle);
    // Half of the box's extent across the line, plus the gap. For the 80 x 30 box on the level
    // line of 120 pixels: 12 + 30 * 120 / 240 = 27.
    const double away = kGap + (size.cx * y + size.cy * x) / (2 * std::hypot(x, y));
    // Perpendicular to the line. The sign follows span.x so that the box goes up, towards smaller
    // y, whichever way the line was drawn.
    const vector2D up = vector2D(span.y, -span.x) * ((span.x < 0 ? -away : away) / std::hypot(x, y));
    return TPointIG(middle + up);
}

void Pinta_Punto(IDCcoord& dc, const TPointIG& pixel) {
    dc.SetPen(TColoresIG::LtGreen);
    dc.SetBrush(TColoresIG::LtGreen);
    dc.CircleSolid(pixel, kDotWidth * dc.screen_scale / 2, true);
}

}  // namespace

TLineaMedicionDistancia::TLineaMedicionDistancia()
    : TElementoGPS(OBJ_Other, nullptr), route(std::make_unique<TRuta>(this)) {}

// The route is destroyed after this body. Without a parent it can't report a change to a line that
// is already going.
TLineaMedicionDistancia::~TLineaMedicionDistancia() { route->padre = nullptr; }

// ---- Measuring

void TLineaMedicionDistancia::Init(const TPuntoCoord& first) {
    start = end = first;
    // Set before the route is emptied: in the Finished state, TeModifique would answer that change
    // by filling it again.
    state = Measuring;
    route->Vacia();
}

bool TLineaMedicionDistancia::MoviendoMouse(const TPuntoCoord& place) {
    if (state != Measuring) return false;
    end = place;
    return true;
}

void TLineaMedicionDistancia::Fin(IDCcoord& dc, const TPuntoCoord& last) {
    // The end serves as the anchor where the ends have no pixels to place the box by. The anchor
    // is a place on the map, so the box moves along with the map.
    anchor_ = end = last;
    state = Finished;
    DString text;
    Obten_Str(text, false);
    if (TPointIG a, b; dc.cvar(start, a) && dc.cvar(end, b)) dc.cvar_inv(PlaceOfBox(dc, a, b, text), anchor_);
    CreaRuta();
}

void TLineaMedicionDistancia::CreaRuta() {
    if (fillingRoute_) return;  // the route tells its parent of each change
    // While it is filled, the route has fewer than two waypoints, which TeModifique would take for
    // a change and start over.
    const Meanwhile noOther(fillingRoute_, true);
    route->Vacia();
    for (const TPuntoCoord& place : {start, end}) {
        auto waypoint = std::make_unique<TBaliza>();
        waypoint->Coord = place;
        route->Anyade(*waypoint.release(), -1, true);
    }
}

void TLineaMedicionDistancia::Obten_Str(DString& text, bool withPoints) const {
    text = "";
    for (int i = 0; withPoints && i < 2; i++) {
        DString place;
        (i ? end : start).Coord_a_String(place);
        text << PtrIdiomaDef->DudazUZI[6] << " " << i + 1 << ": " << place << "\n";  // "Point"
    }
    String_Distancia_Rumbo_S(start, end, text, false, 0);
}

// ---- Painting and picking

void TLineaMedicionDistancia::PintaMouseMove(IDCcoord& dc, const TPointIG& mouse) {
    TPointIG first;
    if (state != Measuring || !dc.cvar(start, first)) return;
    dc.SetPen(Ink());
    // The line is drawn to the mouse pixel, but the text measures to end, so MoviendoMouse has to
    // come first for both to agree.
    dc.Line(first, mouse);
    Pinta_Punto(dc, first);
    Pinta_Cuadro_Datos(dc, first, mouse, false);
}

void TLineaMedicionDistancia::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    TPointIG a, b;
    if (state != Finished || !dc.cvar(start, a) || !dc.cvar(end, b)) return;
    // Without sels it is painted as neither selected nor pointed. The two can also come together:
    // a red line of width 3.
    const unsigned mode = sels ? sels->flags_pintar : 0;
    const TColorIG colour = mode & kPointed ? TColorIG(TColoresIG::LtRed) : Ink();
    dc.SetPen(colour, mode & kSelected ? 3 : 1);
    dc.SetBrush(colour);
    dc.DobleFlecha(a, b, int(kArrowHead * dc.screen_scale), int(kArrowHead * dc.screen_scale / 2), true);
    Pinta_Punto(dc, a);
    Pinta_Punto(dc, b);
    Pinta_Cuadro_Datos(dc, a, b, true);
}

void TLineaMedicionDistancia::Pinta_Cuadro_Datos(IDCcoord& dc, const TPointIG& a, const TPointIG& b,
                                                 bool atAnchor) {
    // Cleared first, so that a line too short for a box leaves none to be picked.
    box_ = {};
    const vector2D span = b.vec2D() - a.vec2D();
    // Either extent is enough: 101 x 0 pixels gets a box, 100 x 100 doesn't.
    if (std::fabs(span.x) <= kShortestWithBox && std::fabs(span.y) <= kShortestWithBox) return;
    DString text;
    Obten_Str(text, false);
    TPointIG centre = PlaceOfBox(dc, a, b, text);
    // With atAnchor, the conversion replaces the centre by the pixel of the anchor, and a line
    // joins it to its foot on the measured line where there is one. Otherwise the centre from
    // PlaceOfBox stays.
    if (vector2D foot; atAnchor && dc.cvar(anchor_, centre) &&
                       segmento2D(a.vec2D(), span).Proyeccion(centre.vec2D(), foot)) {
        dc.SetPen(Ink());
        dc.Line(TPointIG(foot), centre);
    }
    box_ = PaintTextBox(dc, centre, text, TColoresIG::Black);
}

bool TLineaMedicionDistancia::Localiza(IDCcoord& dc, const TPointIG& pixel, int& part) const {
    const auto near = [&](const TPuntoCoord& place, int reachX, int reachY) {
        vector2D p;
        return dc.cvar(place, p) && std::fabs(p.x - pixel.x) <= reachX && std::fabs(p.y - pixel.y) <= reachY;
    };
    if (state != Finished) return false;
    // The ends come before the box, so they can still be grabbed where it covers them. Where
    // nothing is hit, part keeps its value.
    if (near(start, kEndReach, kEndReach)) return part = StartPoint, true;
    if (near(end, kEndReach, kEndReach)) return part = EndPoint, true;
    // The anchor is the middle of the box: one 80 pixels wide is hit up to 40 to either side.
    if (box_.Ancho() > 0 && near(anchor_, box_.Ancho() / 2, box_.Alto() / 2)) return part = Box, true;
    return false;
}

// ---- Dragging

bool TLineaMedicionDistancia::Desplaza_a(TPuntoCoord& place, int part, EMoveFlags flags) {
    if (part < StartPoint || part > Box) return false;
    // Only asks whether the part can be moved; nothing changes.
    if (flags & DESPL_Try) return true;
    (part == StartPoint ? start : part == EndPoint ? end : anchor_) = place;
    // Moving the box leaves the measured ends alone, so the route needn't follow.
    if (part != Box) TeModifique();
    return true;
}

void TLineaMedicionDistancia::Pinta_Drag(IDCcoord& dc, const TPointIG& pixel, int part, int) {
    TPuntoCoord place;
    if (!dc.cvar_inv(pixel, place)) return;
    place = WithinHalfTurn(place);
    // Dragging moves the real point, not a preview, so the text and the route follow at once.
    Desplaza_a(place, part, DESPL_Normal);
}

void TLineaMedicionDistancia::TeModifique(TeModifiqueParam*) {
    // The ends of the line decide: a waypoint that was moved or deleted in the route is put back
    // from them. Once both agree nothing is filled, which ends the chain of reports.
    const bool moved = route->Numero() != 2 || !((*route)[0].Coord == start) || !((*route)[1].Coord == end);
    if (state == Finished && moved) CreaRuta();
}

void TLineaMedicionDistancia::Cambia_Datums_Todo(int from, int to) {
    if (state < Measuring) return;
    // All three are converted before TeModifique, so the route is compared with ends that are both
    // in the new datum.
    for (TPuntoCoord* place : {&start, &end, &anchor_}) place->Convierte_Datum(from, to);
    TeModifique();
}

// ---- As an element

// "Measuring line"
void TLineaMedicionDistancia::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Menu[31]; }

void TLineaMedicionDistancia::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_TrackDistance, PtrIdiomaDef->DudazUZI[7]);  // "Length"
    fields.Anyade(CAMPO_TrackDistanceWithClimbs);
    fields.Anyade(CAMPO_Heading, PtrIdiomaDef->DudazUZI[103]);  // "Bearing"
    for (const TEnumCampo field : {CAMPO_TrackFirstPoint, CAMPO_TrackLastPoint}) fields.Anyade(field);
    // Offered once the line is Finished, when the route has its two waypoints.
    if (state == Finished) fields.Anyade(CAMPO_NavElevationProfile);
}

bool TLineaMedicionDistancia::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                        TParamsRetValCampo& p) {
    if (state < Measuring) return false;
    switch (int(field)) {
        case CAMPO_TrackDistance:
            value.valor = Distancia(start, end);
            break;
        case CAMPO_TrackDistanceWithClimbs:
        case CAMPO_LineLength:
            value.valor = DistanciaAlts(start, end);
            break;
        case CAMPO_Heading:
            value.valor = Demora_Coords(start, end, false);
            break;
        case CAMPO_TrackFirstPoint:
        case CAMPO_TrackLastPoint:
            (field == CAMPO_TrackFirstPoint ? start : end).Coord_a_String(value.texto = "");
            // The coordinates are ready as text and skip the number formatting below.
            return true;
        case CAMPO_NavElevationProfile:
            NomComanda(CMD_ElevationProfile, value.texto);
            return true;
        default:
            return false;
    }
    const double metres = value.valor;  // which turns into the user's unit
    Prepara_String_Campo(field, value, p);
    // The bearing is left out because it is an angle, not a length.
    if (!p.internacional && p.con_unidad && field != CAMPO_Heading)
        value.texto = LengthText(metres);  // as in the box
    return true;
}

TElementoGPS* TLineaMedicionDistancia::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (state < Measuring || (field != CAMPO_TrackFirstPoint && field != CAMPO_TrackLastPoint))
        return nullptr;
    return TCoordsManager::GetGlobalCoordsManager(field == CAMPO_TrackFirstPoint ? start : end, this, true,
                                                  true);
}

bool TLineaMedicionDistancia::Campo_Global_Editable(TEnumCampo field) const {
    // The elevation profile is a command shown as a field: it counts as editable, has the
    // magnitude of a command field, and GetComandaCampo gives the command to run.
    return field == CAMPO_NavElevationProfile;
}

TEnumTipoMagnitudes TLineaMedicionDistancia::Magnitud_Campo(TEnumCampo field) const {
    return field == CAMPO_NavElevationProfile ? MAG_CommandField : TElementoGPS::Magnitud_Campo(field);
}

int TLineaMedicionDistancia::GetComandaCampo(TEnumCampo field, DString&) {
    return field == CAMPO_NavElevationProfile ? int(CMD_ElevationProfile) : kNoCommand;
}

bool TLineaMedicionDistancia::Incre_Extremos(TRectCoord& area) {
    // Without a measurement the area stays untouched. The anchor of the box never widens it.
    if (state < Measuring) return false;
    area.Incrementa(start);
    area.Incrementa(end);
    return true;
}

bool TLineaMedicionDistancia::Busca_Elemento_GPS(const TElementoGPS& e) const {
    // Compares addresses only. The waypoints of the route aren't recognised here.
    return &e == this || &e == route.get();
}
