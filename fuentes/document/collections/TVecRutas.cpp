/*
 * Keeps the open routes, finds the navigated one and the itinerary among them, and takes in what
 * is dropped on the collection. Routes enter through Anyade, also those made here by AddNewRoute,
 * so that they get their parent and bring along the further routes read with them. Aceptas_Drag
 * says what may be dropped and Inserta_Hijo carries it out; the two must agree on the limits.
 */
#include "document/collections/TVecRutas.h"

#include "base/TMonitorProc.h"
#include "commands/Commands.h"
#include "document/folders/TManagerFilesMain.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "waypoints/TBaliza.h"
#include "waypoints/routes/TRuta.h"

// Only the pack's name is exchanged. Neither name contains the other, so a second call changes
// nothing, and a symbol from elsewhere stays as it is.
void RefreshNavigateSymbol(DString& symbol) {
    constexpr const char *kDay = "navigation.zip", *kNight = "navigation_night.zip";
    Config->Windows.Vision_Nocturna ? symbol.Sustituye(kDay, kNight) : symbol.Sustituye(kNight, kDay);
}

TVecRutas::TVecRutas(TElementoGPS* parent, bool)
    : CollectionOf(OBJ_RouteSet, parent), folder(std::make_unique<TManagerFilesRtes>(this)) {
    nombre = "Rutas";
    folder->opciones_carga = "/mayrun";
}

TVecRutas::~TVecRutas() = default;

int TVecRutas::Anyade(TRuta& route, int position, bool own) {
    if (own) route.SetPadre(this);
    position = list.Anyade(route, position, own);
    // Moved out of the route, so that adding it again wouldn't add them twice. They go to the end,
    // which leaves `position` valid, and `further` is emptied without deleting them because the
    // list owns them now.
    if (const auto further = std::move(route.otherRoutes)) {
        for (TRuta& other : *further) Anyade(other);
        further->Vacia(false);
    }
    return position;
}

TRuta& TVecRutas::AddNewRoute() {
    auto* route = new TRuta(this);
    Anyade(*route);
    return *route;
}

TRuta* TVecRutas::BuscaRutaNav() {
    for (TRuta& route : list)
        if (route.EsRutaOnRoad()) return &route;
    return nullptr;
}

TRuta* TVecRutas::BuscaRutaItin() {
    for (TRuta& route : list)
        if (route.nombre.View() == TRuta::kItineraryName) return &route;
    return nullptr;
}

TRuta* TVecRutas::GetRutaItinerary() {
    // The name must be set before the second search, which finds the route by it.
    if (!BuscaRutaItin()) AddNewRoute().nombre = TRuta::kItineraryName;
    return BuscaRutaItin();
}

void TVecRutas::ActuVisNocturna() {
    for (TRuta& route : list) {
        if (!route.EsRutaOnRoad()) continue;
        for (TBaliza& waypoint : route) {
            DString icon = waypoint.GetSubString(TBaliza::Symbol),
                    image = waypoint.GetSubString(TBaliza::Overlay);
            RefreshNavigateSymbol(icon);
            RefreshNavigateSymbol(image);
            // The symbol decides: if it needs no exchange, the overlay isn't written either.
            if (icon == waypoint.GetSubString(TBaliza::Symbol)) continue;
            waypoint.SetSubString(TBaliza::Overlay, image);
            waypoint.SetSubString(TBaliza::Symbol, icon);
        }
    }
}

// ---- In the data tree

int TVecRutas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (p && p->tipo != OBJ_Route && p->tipo != OBJ_WaypointFile && p->tipo != OBJ_None) return 0;
    for (TRuta& route : list) children.Anyade(route);
    return children.Numero();
}

TDibIG* TVecRutas::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kRoutesIcon = 30;
    index = kRoutesIcon;
    file = "";
    return nullptr;
}

bool TVecRutas::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return folder->Busca_Elemento_GPS(e) || CollectionOf::Busca_Elemento_GPS(e);
}

// A waypoint is taken only while there is at most one route, since with two it wouldn't be clear
// which one is meant.
bool TVecRutas::Aceptas_Drag(TElementoGPS& e, bool copy) {
    return (e.Tipo() == OBJ_Waypoint && Numero() < 2) || (e.Tipo() == OBJ_Track && copy) ||
           (e.Tipo() == OBJ_Route && IsMemberOfSet(e));
}

bool TVecRutas::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (p.copia) return false;
    // A position beyond the end is brought back to it: 9 among 3 routes becomes 3.
    if (auto* route = dynamic_cast<TRuta*>(&child)) return Anyade(*route, std::min(p.pos, Numero())) >= 0;
    if (auto* track = dynamic_cast<TVolGPS*>(&child)) {
        // The track was handed over for good and is deleted once the route has been made from it.
        const std::unique_ptr<TVolGPS> used(track);
        TRuta& route = AddNewRoute();
        TMonitorProc monitor;
        Convierte_Track_a_Ruta(*track, route, TRACKRUTA_WithPaths, 0, monitor);
        route.TeModifique();
        p.copied = &route;
        return true;
    }
    if (child.Tipo() != OBJ_Waypoint || Numero() > 1) return false;
    // With no route yet, the waypoint starts a new one.
    if (!Numero()) AddNewRoute().TeModifique();
    return list[0].Inserta_Hijo(child, p, error);
}

bool TVecRutas::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    return MemoryField(field, value, p);
}

int TVecRutas::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (WantsNoMenu(flags)) return 0;
    for (const TComandasVarnoGPS command :
         {CMD_Properties, CMD_CloseAllRoutes, CMD_ListOfRoutes, CMD_Separator})
        menu.Anyade_Comanda(command);
    AddRecentFiles(menu, "R");
    return 1;
}
