// All that the document knows of the kinds of elements: how each is made, and which collection takes it.
#include "document/TDatos_VarnoGPS.h"

#include <algorithm>
#include <array>

#include "StorageElements/TListStorageElements.h"
#include "charts/photos/TCjtoFotos.h"
#include "dem3d/relief/TRelieves.h"
#include "dem3d/scene/TSimulador3D.h"
#include "devices/TProtocolos.h"
#include "document/TLoadedElements.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "online/friends/TFriends.h"
#include "online/remote/TRemoteData.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineas.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

// Null for a kind that isn't listed, OBJ_ElementSet among them, so the result must be tested
// before use.
TElementoGPS* TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS type, TElementoGPS* parent) {
    switch (type) {
        case OBJ_Track:
            return new TVolGPS(parent);
        case OBJ_Route:
            return new TRuta(parent);
        case OBJ_Waypoint:
            return new TBaliza(parent);
        case OBJ_WaypointFile:
            return new TBalizas(parent);
        case OBJ_Polyline:
            return new TPolilineaCoords(parent);
        case OBJ_Map:
            return new TMapa(parent);
        case OBJ_Layer:
            return new TCapaPolilineas(parent);
        case OBJ_LayerList:
            return new TCapasPolilineas(parent);
        case OBJ_TrackPoint:
            return new TPuntVol(parent);
        case OBJ_Attachments:
            return new TContenedor(parent);
        case OBJ_Multiple:
            // The one kind that is made without its parent.
            return new TElementoGPSMultipleProps;
        case OBJ_DataFolder:
            return new TManagerFiles(nullptr, parent);
        case OBJ_AttachedFile:
            return new TFitxCont(nullptr, parent);
        case OBJ_ElevationModel:
            return new TRelieve(parent);
        case OBJ_PhotoFolder:
            return new TFotos(parent);
        case OBJ_Photo:
            return new TFoto(parent);
        default:
            return nullptr;
    }
}

namespace {

// A collection that takes elements of one kind and class.
template <class Element, class Node>
DocumentCollection CollectionFor(TTipoObjetoGPS kind, Node* node, LanguageText nameText,
                                 bool (*add)(Node&, Element&, DString&)) {
    // The collection owns the node, while the functions below hold a bare pointer to it. That
    // pointer stays good when the collection is moved, since the node itself keeps its place in
    // memory, but not beyond the node's life.
    DocumentCollection c;
    c.node.reset(node);
    c.tipos = {kind};
    // An element of another class is turned down with false, and `error` stays as it was.
    c.add = [node, add](TElementoGPS& e, DString& error) {
        auto* element = dynamic_cast<Element*>(&e);
        return element && add(*node, *element, error);
    };
    // The default test, which some of the collections below replace with their own.
    c.isEmpty = [node] { return !node->Numero(); };
    c.memoria = [node] { return node->MemoriaUsada(); };
    c.texto = nameText;
    c.capital = true;
    return c;
}

DocumentCollection Maps(TElementoGPS* parent) {
    auto* maps = new TCjtoCharts(parent);
    auto c = CollectionFor<TMapa, TCjtoCharts>(OBJ_Map, maps, TIdiomaDefGPS::Menu(5),  // "Maps"
                                               [](TCjtoCharts& all, TMapa& map, DString& error) {
                                                   // Set first, so that the map already hangs under the
                                                   // collection when Anyade_Chart gets it.
                                                   map.SetPadre(&all);
                                                   return all.Anyade_Chart(&map, error, nullptr, nullptr);
                                               });
    // A single map that is itself empty counts as no map at all. With two maps the second test no
    // longer applies, even if both are empty.
    c.isEmpty = [maps] { return maps->EsVacio() || (maps->Numero() == 1 && maps->ElemN(0)->Es_Vacio()); };
    c.memoria = [maps] { return size_t(maps->Memoria_Total_Usada()); };
    // Answers these four fields alone. For any other the result is false, the maps aren't asked
    // and `value` isn't touched.
    c.campo = [maps](TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
        return (field == CAMPO_MapCacheMemory || field == CAMPO_MapVectorCacheMemory ||
                field == CAMPO_MapTimeLastCell || field == CAMPO_MapCacheMapsStatus) &&
               maps->Retorna_Val_Campo_Global2(field, value, p);
    };
    return c;
}

bool AddTrack(TVecVuelos& all, TVolGPS& track, DString&) {
    // Nothing comes back from this call, so adding a track counts as done and `error` is not used.
    all.Anyade_Trk(track);
    return true;
}

DocumentCollection Tracks(TElementoGPS* parent) {
    auto* tracks = new TVecVuelos(parent);
    // Both classes are deduced from AddTrack's parameters. A lambda can't be used for that, which
    // is why Maps and Routes name theirs.
    auto c = CollectionFor(OBJ_Track, tracks, TIdiomaDefGPS::Menu(42), AddTrack);  // "Tracks"
    // The folder is looked up at each call, so if it is replaced later, the new one is cleared.
    c.forgetFolders = [tracks] { tracks->folder->ClearScan(); };
    return c;
}

bool AddWaypointFile(TVecBalizas& all, TBalizas& file, DString& error) {
    // If HayWpts finds nothing, whatever the collection still holds is dropped first, so that the
    // new file doesn't stand beside empty ones.
    if (!all.HayWpts()) all.Vacia();
    // Done before the file is added, so that it never enters the collection without a name.
    if (!file.nombre.strlen()) file.Set_Default_New_Name();
    // 0 is a success too, which a plain conversion to bool would turn into a failure.
    return all.Anyade(file, error) >= 0;
}

DocumentCollection WaypointFiles(TElementoGPS* parent) {
    auto* files = new TVecBalizas(parent);
    auto c = CollectionFor(OBJ_WaypointFile, files, TIdiomaDefGPS::Menu(17), AddWaypointFile);  // "Waypoints"
    // Replaces the count of files: by this test, files without waypoints still make an empty
    // collection, in line with AddWaypointFile.
    c.isEmpty = [files] { return !files->HayWpts(); };
    c.forgetFolders = [files] { files->folder->ClearScan(); };
    return c;
}

DocumentCollection Routes(TElementoGPS* parent) {
    auto* routes = new TVecRutas(parent);
    auto c = CollectionFor<TRuta, TVecRutas>(
        OBJ_Route, routes, TIdiomaDefGPS::Menu(20),  // "Routes"
        [](TVecRutas& all, TRuta& route, DString&) { return all.Anyade(route) >= 0; });
    c.forgetFolders = [routes] { routes->folder->ClearScan(); };
    return c;
}

DocumentCollection Sets(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    // The root is a set like those it takes, so both classes are the same and only the order of
    // the parameters tells them apart: the root comes first.
    return CollectionFor<TConjuntoElemsGPS, TConjuntoElemsGPS>(
        OBJ_ElementSet, new TConjuntoElemsGPS(parent, document), TIdiomaDefGPS::Menu(27),  // "Workspaces"
        [](TConjuntoElemsGPS& root, TConjuntoElemsGPS& set, DString&) {
            root.AddSet(set);
            return true;
        });
}

// The element class is the base of all, so the cast in CollectionFor lets everything through, and
// Inserta_Hijo decides what is accepted. A narrower class would shut out either the folders or the
// single photos.
DocumentCollection Photos(TElementoGPS* parent) {
    // "Photos"
    auto c = CollectionFor<TElementoGPS, TCjtoFotos>(OBJ_PhotoFolder, new TCjtoFotos(parent),
                                                     TIdiomaDefGPS::Menu(1913),
                                                     [](TCjtoFotos& all, TElementoGPS& e, DString& error) {
                                                         TParamsInsertaHijo atEnd;
                                                         return all.Inserta_Hijo(e, atEnd, error);
                                                     });
    // CollectionFor registers one kind, the folders; single photos are added to it here.
    c.tipos.push_back(OBJ_Photo);
    c.tree = DocumentCollection::ALONE;
    return c;
}

// Built by hand, because it takes no elements: `add` is not set, nor are a name and a test for
// emptiness.
DocumentCollection Pois(TElementoGPS* parent) {
    DocumentCollection c;
    c.node = std::make_unique<TVecBalizasPOIs>(parent);
    c.memoria = [pois = c.node.get()] { return pois->MemoriaUsada(); };
    c.tree = DocumentCollection::CHILDREN_ONLY;
    return c;
}

// While nothing is live, place and altitude are those under the mouse.
DocumentCollection Fleet(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* fleet = new TControlFlota(parent, document);
    DocumentCollection c;
    c.node.reset(fleet);
    c.isEmpty = [fleet] { return !fleet->TieneHijos(); };  // the friends have a branch of their own
    // The fields are sorted in three steps: the two message texts come from Protocolo, those of
    // the mouse are declined, and the fleet is asked for the rest.
    c.campo = [fleet](TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
        // The comma fills the text and then returns true, whatever the text turned out to be.
        if (field == CAMPO_FleetLastMessages) return Protocolo.UltimosMensajesRx(value.texto), true;
        if (field == CAMPO_FleetNotTreatedMessages)
            return Protocolo.UltimosMensajesRxErroneos(value.texto), true;
        // The first two fields are never the fleet's. The others depend on its state:
        // CAMPO_LiveAltitude is declined with false while the fleet is inactive, and goes to the
        // fleet once it is active.
        const bool ofMouse =
            field == CAMPO_MouseCoordinates || field == CAMPO_GroundAltitudeUnderCursor ||
            ((field == CAMPO_Coordinates || field == CAMPO_LiveAltitude) && !fleet->EsActivo());
        return !ofMouse && fleet->Retorna_Val_Campo_Global2(field, value, p);
    };
    c.texto = TIdiomaDefGPS::MovingMap(22203);  // "Live positions"
    c.tree = DocumentCollection::ALONE;
    return c;
}

DocumentCollection Devices(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* devices = new TListStorageElements(parent, &document);
    DocumentCollection c;
    c.node.reset(devices);
    // The devices are scanned by the node itself, so there is no folder in between as with tracks
    // or routes.
    c.forgetFolders = [devices] { devices->ClearScan(); };
    c.tree = DocumentCollection::NO;
    return c;
}

DocumentCollection RemoteData(TElementoGPS* parent) {
    DocumentCollection c;
    c.node = std::make_unique<TRemoteData>(parent);
    c.tree = DocumentCollection::NO;
    return c;
}

// Nothing is shown before the user has connected.
DocumentCollection Friends(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* friends = new TFriends(parent, &document);
    DocumentCollection c;
    c.node.reset(friends);
    c.isEmpty = [friends] { return !friends->IsShown(); };
    // One field is answered, as a number and as text: three messages give 3 in `valor` and "3" in
    // `texto`.
    c.campo = [friends](TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
        if (field != CAMPO_FriendsMessages) return false;
        value.valor = friends->GetNumeroMensajesTotal();
        value.texto.itoa(int(value.valor));
        return true;
    };
    c.texto = TIdiomaDefGPS::MovingMap(89);  // "Friends"
    c.tree = DocumentCollection::ALONE;
    return c;
}

// The data tree lists them among the maps.
DocumentCollection Reliefs(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    // Calls Mapas(), so the collection of maps must have been added before this runs.
    auto* reliefs = new TRelieves(parent, &document.Mapas());
    // The document and the maps share this one object without owning it; the collection made below
    // does. Whoever replaces the node has to set both pointers anew.
    document.ground = document.Mapas().reliefs = reliefs;
    auto c = CollectionFor<TRelieve, TRelieves>(
        OBJ_ElevationModel, reliefs, TIdiomaDefGPS::Relieves(85),  // "Elevation models"
        [](TRelieves& all, TRelieve& relief, DString&) { return all.Anyade(&relief); });
    c.tree = DocumentCollection::NO;
    return c;
}

void SendPosition(const TPuntoCoord& position, const TTempsUTC& time) {
    constexpr int kSecondForm = 2;
    // Writes into Ultimo() without adding anything, and so relies on a new vector already holding
    // one fix.
    TVecDatosGPSActual fixes;
    fixes.Ultimo().Coord = position;
    fixes.Ultimo().Hora = time;
    // A failure to send is not reported: the text is dropped here and the simulator learns nothing
    // of it.
    DString ignored;
    // The setting is read at each position, so a change takes effect with the next one. Any value
    // other than kSecondForm gives the first form.
    Protocolo.Envia_Posicion_NMEA(fixes, ignored, Config->Play.Enviar_Pos_Animacion == kSecondForm);
}

DocumentCollection Simulator() {
    DocumentCollection c;
    // Kept under its own type until onRecorded is set, as the collection's node is a pointer to a
    // more general class. It is also the one node here that gets no parent.
    auto simulator = std::make_unique<TSimulador3D>();
    simulator->onRecorded = SendPosition;
    c.node = std::move(simulator);
    c.tree = DocumentCollection::NO;
    return c;
}

// As CreateCollections adds them.
enum Place {
    // These are indexes into collections_, starting at 0 for the maps. A collection put in or
    // moved among the first seven needs the same change here, or the accessors below would cast a
    // node to the wrong class. Those after the fleet need no entry.
    PLACE_Maps,
    PLACE_Tracks,
    PLACE_WaypointFiles,
    PLACE_Routes,
    PLACE_Sets,
    PLACE_Pois,
    PLACE_Fleet
};

}  // namespace

// The order matters twice. The first seven must follow Place, and the maps must come before the
// elevation models, which reach for them while they are made. Most nodes hang under the loaded
// elements; devices and remote data go directly under `parent`, beside them.
void CreateCollections(TDatos_VarnoGPS& data, TElementoGPS* parent) {
    TElementoGPS* loaded = &data.Loaded();
    data.AddCollection(Maps(loaded));
    data.AddCollection(Tracks(loaded));
    data.AddCollection(WaypointFiles(loaded));
    data.AddCollection(Routes(loaded));
    data.AddCollection(Sets(loaded, data));
    data.AddCollection(Pois(loaded));
    data.AddCollection(Fleet(loaded, data));
    data.AddCollection(Devices(parent, data));
    data.AddCollection(RemoteData(parent));
    data.AddCollection(Photos(loaded));
    data.AddCollection(Friends(loaded, data));
    data.AddCollection(Reliefs(loaded, data));
    data.AddCollection(Simulator());
}

// This and the other accessors that use Place cast without a check, so they hold only once
// CreateCollections has added the collection in question.
TCjtoCharts& TDatos_VarnoGPS::Mapas() { return static_cast<TCjtoCharts&>(*collections_[PLACE_Maps].node); }
TVecVuelos& TDatos_VarnoGPS::Tracks() { return static_cast<TVecVuelos&>(*collections_[PLACE_Tracks].node); }
TVecBalizas& TDatos_VarnoGPS::Balizas() {
    return static_cast<TVecBalizas&>(*collections_[PLACE_WaypointFiles].node);
}
TVecRutas& TDatos_VarnoGPS::Rutas() { return static_cast<TVecRutas&>(*collections_[PLACE_Routes].node); }
TConjuntoElemsGPS& TDatos_VarnoGPS::ElementSets() {
    return static_cast<TConjuntoElemsGPS&>(*collections_[PLACE_Sets].node);
}
TVecBalizasPOIs& TDatos_VarnoGPS::POIs() {
    return static_cast<TVecBalizasPOIs&>(*collections_[PLACE_Pois].node);
}

// The elevation models and the simulator are looked up by kind, so their position is free. The
// result is used without a test: the collection must exist by then.
TRelieves& TDatos_VarnoGPS::Relieves() { return static_cast<TRelieves&>(*Collection(OBJ_ElevationModelSet)); }
TSimulador3D& TDatos_VarnoGPS::Simulator3D() {
    return static_cast<TSimulador3D&>(*Collection(OBJ_Simulator3D));
}
TControlFlota& TDatos_VarnoGPS::Flota() {
    return static_cast<TControlFlota&>(*collections_[PLACE_Fleet].node);
}

TBalizas& TDatos_VarnoGPS::MarinePois() {
    // Made at the first call and kept, so later calls return the same object. It is not among
    // collections_, and its parent is that of the loaded elements, which sets it beside them and
    // not inside.
    if (!marinePois_) {
        marinePois_ = std::make_unique<TBalizas>(loaded_->padre);
        marinePois_->nombre = "Navionics POI info";
    }
    return static_cast<TBalizas&>(*marinePois_);
}
