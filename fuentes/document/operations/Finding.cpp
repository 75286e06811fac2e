// Which elements the document holds, and where they lie.
#include "dem3d/relief/TRelieves.h"
#include "document/FileNameIndex.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "document/operations/FittedFiles.h"
#include "elements/lifetime/ElementLinks.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

// ---- Is it loaded?
//
// The pointer may have outlived its element, so its parents can only be asked once it is known to live: from
// the first time that it was found, for it gets a number then, which dies with it.

bool TDatos_VarnoGPS::IsListedFile(const TElementoGPS* e) {
    // These four collections are the quick test. An element kept elsewhere, such as a member of a
    // set that is in no list, must be found by the later steps of Verifica_Objeto.
    return Tracks().Contains(e) || Balizas().Contains(e) || Rutas().Contains(e) || POIs().Contains(e);
}

// Climbs the chain of parents until one is a listed file or a collection, then asks downwards
// whether it really holds the element. It reads e.padre at once, so e must be known to live.
bool TDatos_VarnoGPS::HoldsLivingElement(const TElementoGPS& e) {
    const TElementoGPS* file = &e;  // the one of its ancestors that a collection lists
    for (; file->padre; file = file->padre) {
        // A direct child is looked up by its index first, and the file is searched only if that
        // fails. For anything deeper, only the search can answer.
        if (IsListedFile(file->padre))
            return (file == &e && e.padre->Indice_Subobjeto(&e) >= 0) || file->padre->Busca_Elemento_GPS(e);
        // Having a parent pointer is no proof of membership: the collection must confirm the file,
        // and the file must confirm the element. A refusal here isn't final, as Verifica_Objeto
        // goes on with its full search.
        for (const DocumentCollection& c : collections_)
            if (c.node.get() == file->padre)
                return c.node->Busca_Elemento_GPS(*file) && (file == &e || file->Busca_Elemento_GPS(e));
    }
    return false;
}

// Goes from cheap tests to dear ones. Null gives false, and any other pointer may be passed, even
// one whose element is gone.
bool TDatos_VarnoGPS::Verifica_Objeto(const TElementoGPS* e) {
    if (!e) return false;
    // The order counts: HasNumber must be true before e is dereferenced for HoldsLivingElement.
    if (IsListedFile(e) || (HasNumber(e) && HoldsLivingElement(*e))) return true;
    const auto holds = [e](const TElementoGPS* node) {
        return node && (node == e || node->Busca_Elemento_GPS(*e));
    };
    // These nodes stand apart from the collections, so they are asked one by one. A hit here
    // returns without giving the element a number.
    if (holds(lent) || holds(&Libro_de_Vuelos()) || holds(marinePois_.get()) || e == empty_.get() ||
        e == navigationPreview_.get() || placeholders.Busca_Numero(e) >= 0)
        return true;
    // The folders answer by hash; the POIs are the most.
    const auto other = [&](const DocumentCollection& c) {
        // The POIs are left out of this round because they are asked last, once everything else
        // has said no.
        return c.node.get() != &POIs() && holds(c.node.get());
    };
    if (!holds(Collection(OBJ_Devices)) && std::ranges::none_of(collections_, other) && !holds(&POIs()))
        return false;
    // With its number, the element passes the short test at the top next time and needs no full
    // search.
    NumberOfElement(const_cast<TElementoGPS*>(e));
    return true;
}

// For a track the answer is its recorder alone, and the fleet isn't asked even if there is none.
TDatosMovilMovingMap* TDatos_VarnoGPS::Busca_MovingMap(const TElementoGPS* e) {
    const TVolGPS* const track = Tracks().list.Find(e);
    return track ? RecorderOf(*track) : Flota().Find(e);
}

// Accepts a track, a mobile or something the logbook can match to a track. A mobile ends the
// search: if it records nothing, the result is null and the logbook isn't asked.
TVolGPS* TDatos_VarnoGPS::Busca_Vuelo(const TElementoGPS* e) {
    if (TVolGPS* track = Tracks().list.Find(e)) return track;
    if (const TDatosMovilMovingMap* mobile = Flota().Find(e)) return mobile->Track_Grabacion;
    return Libro_de_Vuelos().TrackOf(e);
}

TRuta* TDatos_VarnoGPS::Busca_Ruta(const TElementoGPS* e) { return Rutas().list.Find(e); }
TBalizas* TDatos_VarnoGPS::Busca_Balizas(const TElementoGPS* e) { return Balizas().list.Find(e); }
TBalizas* TDatos_VarnoGPS::Busca_ArchivoBalizasDe(const TBaliza*) { return Balizas().Active(); }

// Since Busca_Vuelo comes first, a mobile also leads to its track here, not just a track or a
// route.
TTrackRutaBase* TDatos_VarnoGPS::Busca_TrackRuta(const TElementoGPS* e) {
    if (TVolGPS* track = Busca_Vuelo(e)) return track;
    return Busca_Ruta(e);
}

TBaliza* TDatos_VarnoGPS::Busca_Waypoint(const TElementoGPS* e) {
    // Verifica_Objeto must come before Tipo(), which reads the element itself.
    if (IsListedFile(e) || !TDatos_VarnoGPS::Verifica_Objeto(e) || e->Tipo() != OBJ_Waypoint) return nullptr;
    // The waypoint counts only if some ancestor, at any height, is a waypoint file, a route or a
    // track. Otherwise the result is null, though the document holds the element.
    for (const TElementoGPS* above = e->padre; above; above = above->padre)
        if (Busca_Balizas(above) || Busca_TrackRuta(above))
            return dynamic_cast<TBaliza*>(const_cast<TElementoGPS*>(e));
    return nullptr;
}

TMapa* TDatos_VarnoGPS::Busca_Mapa(const TElementoGPS* e) {
    if (!e) return nullptr;
    // Each open map is compared first and then asked to search within itself, so the result can be
    // a map nested in another.
    for (int i = 0; i < Mapas().Numero(); i++)
        if (TMapa* map = Mapas().ElemN(i))
            if (TMapa* found = map == e ? map : map->Busca_Mapa(e)) return found;
    return nullptr;
}

TRelieve* TDatos_VarnoGPS::Busca_Relieve(const TElementoGPS* e) {
    // Only addresses are compared, so e isn't read and needn't be alive.
    const auto found = std::ranges::find(Relieves().All(), e);
    return found == Relieves().All().end() ? nullptr : *found;
}

int TDatos_VarnoGPS::Localiza_Relieve_Proximo(const TPuntoCoord& place, bool withHidden) {
    return Relieves().Localiza_Relieve_Punto(place, withHidden);
}

// An elevation model is a TMapa too, so one return type serves both. Maps are asked first.
TMapa* TDatos_VarnoGPS::Busca_MapaRel(const TElementoGPS* e) {
    TMapa* map = Busca_Mapa(e);
    return map ? map : Busca_Relieve(e);
}

// ---- By name

void TDatos_VarnoGPS::ForEachFile(const std::function<void(TElementoGPS&)>& visit) {
    for (const DocumentCollection& c : collections_) {
        TElementoGPS* node = c.node.get();
        // Collections that can't take new elements have no add function and are passed over.
        if (!node || !c.add) continue;
        // The count is read once, so elements that visit appends aren't visited. A file in a set
        // is skipped in the collection of its kind, while the direct members of ElementSets are
        // visited without that test.
        for (int i = 0, count = node->Numero(); i < count; i++)
            if (TElementoGPS* e = node->ElemN(i); e && (node == &ElementSets() || !IsMemberOfSet(*e)))
                visit(*e);
    }
}

TElementoGPS* TDatos_VarnoGPS::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    // The index is made at the first search by name. It gets one function that lists the files and
    // another that tells whether a file it remembers still counts.
    if (!fileNames_)
        fileNames_ = std::make_unique<FileNameIndex>(
            [this](const FileNameIndex::Visitor& visit) { ForEachFile(visit); },
            [this](const TElementoGPS* e) {
                // This must match the choice made in ForEachFile. Verifica_Objeto comes first,
                // because a remembered file may be gone and IsMemberOfSet reads it.
                return TDatos_VarnoGPS::Verifica_Objeto(e) &&
                       (!IsMemberOfSet(*e) || e->padre == &ElementSets());
            });
    if (TElementoGPS* file = fileNames_->Find(name)) return file;
    // Photos are searched only when the index knows no such name.
    TElementoGPS* photos = Collection(OBJ_PhotoSet);
    return photos ? photos->Busca_Elemento_GPS_nom(name) : nullptr;
}

// ---- By kind

void TDatos_VarnoGPS::ObtenTodosElemsTipo(VectorP<TElementoGPS>& found, TTipoObjetoGPS kind) {
    TObtenHijosParams wanted{.tipo = kind};
    VectorP<TElementoGPS> members(10, 10, false);
    Rutas().ObtenHijos_Adv(found, &wanted);
    Balizas().ObtenHijos_Adv(found, &wanted);
    Tracks().ObtenHijos_Adv(found, &wanted);
    ElementSets().ObtenHijos_Adv(members, &wanted);
    // Members of sets are gathered apart because they may be listed as well: a track that is both
    // in Tracks and in a set is added once.
    for (TElementoGPS& member : members)
        if (!IsListedFile(&member)) found.Anyade(member);
}

void TDatos_VarnoGPS::ObtenTodosElems_Trk(VectorP<TVolGPS>& found) {
    VectorP<TElementoGPS> tracks(10, 10, false);
    ObtenTodosElemsTipo(tracks, OBJ_Track);
    // Elements for which Busca_Vuelo knows no track are left out.
    for (TElementoGPS& e : tracks)
        if (TVolGPS* track = Busca_Vuelo(&e)) found.Anyade(track);
}

// A hidden collection yields nothing, and a member of a set needs its set to be shown. Whether the
// file itself is shown isn't tested here.
void TDatos_VarnoGPS::GetElemsPintar(TTipoObjetoGPS kind, VectorP<TElementoGPS>& found) {
    const auto add = [&](TElementoGPS& file) {
        if (!IsMemberOfSet(file) || IsShown(*file.padre)) found.Anyade(file);
    };
    if (kind == OBJ_WaypointFile && Balizas().bits.visible) Balizas().ForEach(add);
    if (kind == OBJ_Route && Rutas().bits.visible) Rutas().ForEach(add);
    if (kind != OBJ_Track || !Tracks().bits.visible) return;
    // Two passes put the live tracks after all others, whatever their order in the collection.
    for (const bool live : {false, true})
        for (TVolGPS& track : Tracks())
            if (track.en_vivo == live) add(track);
}

// ---- Extent

// A waypoint's extent takes in its radius, but it is one point all the same.
static bool IsLoneWaypoint(const TRectCoord& area, TVecBalizas& files) {
    for (TBalizas& file : files)
        if (TRectCoord own; file.Numero() == 1 && file.Incre_Extremos(own) && own == area) return true;
    return false;
}

std::vector<TElementoGPS*> FittedFiles(TDatos_VarnoGPS& data, bool bySettings) {
    const auto& chosen = Config->Vistas;
    // The logbook is included whatever the settings say.
    std::vector<TElementoGPS*> found{&Libro_de_Vuelos()};
    for (const DocumentCollection& c : data.Collections()) {
        TElementoGPS* node = c.node.get();
        if (!node || node == &data.POIs()) continue;
        const TTipoObjetoGPS kind = node->Tipo();
        const bool waypoints = node == &data.Balizas();
        // Waypoints and routes share one setting. Kinds without a setting of their own are always
        // wanted.
        const bool wanted = waypoints || kind == OBJ_RouteSet ? chosen.Centrar_Waypoints.GetValor()
                            : kind == OBJ_TrackSet            ? chosen.Centrar_Tracks.GetValor()
                            : kind == OBJ_MapSet              ? chosen.Centrar_Mapas.GetValor()
                            : kind == OBJ_ElevationModelSet   ? chosen.Centrar_Relieves.GetValor()
                                                              : true;
        if (bySettings && !wanted) continue;
        if (auto* files = dynamic_cast<FileCollection*>(node)) {
            files->ForEach([&](TElementoGPS& file) {
                // The active waypoint file is left out; Incre_Extremos turns to the waypoints
                // separately if nothing else gives an extent.
                if (IsShown(file) && !(waypoints && node->IsActiveElem(file))) found.push_back(&file);
            });
        } else if (kind == OBJ_MapSet) {
            for (int i = 0; i < node->Numero(); i++)
                if (TMapa& map = *data.Mapas().ElemN(i); !map.backdrop && !map.worldMap && !map.Es_Vacio())
                    found.push_back(&map);
        } else {
            found.push_back(node);
        }
    }
    return found;
}

// Widens the area in rounds, each later one only while the area is still empty. An area that comes
// in already filled therefore skips the fallbacks.
void TDatos_VarnoGPS::Incre_Extremos(TRectCoord& area, bool bySettings) {
    const auto addAll = [&](bool all) {
        for (TElementoGPS* e : FittedFiles(*this, !all)) e->Incre_Extremos(area);
    };
    addAll(!bySettings);
    // Needed only with settings: without them the first round already took every kind.
    if (bySettings && !area.filled) addAll(true);
    if (!area.filled) Balizas().Incre_Extremos_B(area, true);
    // the world
    if (TElementoGPS* maps = Collection(OBJ_MapSet); maps && !area.filled) maps->Incre_Extremos(area);
    // A single point has no size to fit into a window, so it gets a margin on all sides.
    constexpr float kMarginOfOnePoint = 5000;
    if (area.filled && (area.Solo_1_Punto() || IsLoneWaypoint(area, Balizas())))
        area.Expandete(kMarginOfOnePoint);
}

// ---- Alarms

bool TDatos_VarnoGPS::Busca_Proximidad(const TPuntoCoord& position, float course, float speed,
                                       float& distance, VectorS<TBaliza*>& found) {
    TBaliza* const onRoute = Flota().Busca_Proximidad();
    if (onRoute) found.Anyade(onRoute);
    // Marks where the nearby waypoints begin in the list: 1 if the route gave a waypoint and the
    // list came in empty, else 0.
    const int first = found.Numero();
    const bool waypoints = Balizas().Busca_Proximidad(position, course, speed, distance, found);
    const int firstPoi = found.Numero();
    // The POI has its own distance, so that it can be compared with that of the waypoint before
    // either is chosen.
    float toPoi = -1;
    const bool pois = POIs().Busca_Proximidad(position, course, speed, toPoi, found);
    const bool isCamera = pois && found[firstPoi]->GetPadre()->IsRadar();
    // A speed camera goes ahead of a waypoint even when it is farther away; other POIs must be
    // nearer. Signs are ignored in the comparison.
    if (pois && (!waypoints || isCamera || std::abs(toPoi) < std::abs(distance))) {
        // With a route waypoint at 0, a waypoint at 1 and a POI at 2, this brings the POI to 1.
        // With no waypoint both indices are equal and nothing moves.
        found.Swap(first, firstPoi);
        distance = toPoi;
    }
    // The route's waypoint stays first in the list and sets the distance, unless a camera was
    // found.
    if (onRoute && !isCamera) distance = float(Distancia(position, onRoute->Coord));
    return found.Numero() > 0;
}
