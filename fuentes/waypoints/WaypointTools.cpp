/*
 * Small helpers shared by the waypoint and route code: copying a path for a new owner, finding the
 * sort order and the symbol for new route points, and writing lengths and bearings as text. None
 * of them keeps state. Those that follow the user's settings read Config at each call, so a
 * changed setting counts from the next call on.
 */
#include "waypoints/WaypointTools.h"

#include "commands/Commands.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "waypoints/TBaliza.h"

std::unique_ptr<TPolilineaCoords> CopyOfPath(const TPolilineaCoords& path, TElementoGPS* owner) {
    // The caller owns the copy; owner is only entered as its parent.
    auto copy = std::make_unique<TPolilineaCoords>(path);
    copy->SetPadre(owner);
    return copy;
}

bool MovesOnMap(TBaliza& waypoint) {
    constexpr int kDragOnMap = 1;
    return waypoint.Dragable(kDragOnMap, -1) && !waypoint.EsSoloLectura();
}

TEnumCampo OrderOfWaypointFiles() {
    TModoOrdenarElems& order = Config->Balizas.Wpts_Sort;
    // KindPos of -1 together with CAMPO_WaypointDistance counts as not chosen yet and gives
    // CAMPO_None; a change to either one counts as a choice.
    const bool chosen = order.KindPos >= 0 || order.Campo != CAMPO_WaypointDistance;
    return chosen ? TEnumCampo(order.Campo.GetValor()) : CAMPO_None;
}

DString SymbolOfNewRoutePoints() {
    const DString own = Config->Rutas.Simbolo_WP_Ruta.d_str();
    return own.strlen() ? own : Config->Balizas.Simbolo.d_str();
}

void AddCommands(TVectorComandas& menu, std::initializer_list<int> commands) {
    for (const int command : commands) menu.Anyade_Comanda(command);
}

void ClearValue(TValCampo& value) {
    value.texto = "";
    value.valor = 0;
}

DString LengthText(double metres) {
    DString text;
    TEnumUnidades unit{};
    Unidades.Convierte_a_Longitud_Oportuna(metres, unit, text, true, 0, true);
    return text;
}

// A positive given is printed as the distance with climbs; zero or less has it worked out from
// both points and their flat distance.
void String_Distancia_Rumbo_S(const TPuntoCoord& a, const TPuntoCoord& b, DString& text, bool, float given) {
    const double distance = Distancia(a, b);
    TValCampo bearing(Demora_Coords(a, b, false), "", nullptr);
    FieldFormat(CAMPO_WaypointBearing, MAG_Angle, {.con_unidad = true}).Format(bearing);
    text << PtrIdiomaDef->DudazUZI[7] << "= " << LengthText(distance) << "\r\n"  // "Length"
         << PtrIdiomaDef->Vuelos[167] << "= "                                    // "Distance with climbs"
         << LengthText(given > 0 ? given : DistanciaAlts2(a, b, distance)) << "\r\n"
         << PtrIdiomaDef->DudazUZI[103] << "= " << bearing.texto;  // "Bearing"
}

TColorIG RubberBandColour() {
    return Config->Windows.Vision_Nocturna ? TColoresIG::White : TColoresIG::Black;
}
