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

TElementoGPS* TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS tipo, TElementoGPS* padre) {
    switch (tipo) {
        case OBJ_Track:
            return new TVolGPS(padre);
        case OBJ_Ruta:
            return new TRuta(padre);
        case OBJ_Baliza:
            return new TBaliza(padre);
        case OBJ_Balizas:
            return new TBalizas(padre);
        case OBJ_Polilinea:
            return new TPolilineaCoords(padre);
        case OBJ_Mapa:
            return new TMapa(padre);
        case OBJ_Capa:
            return new TCapaPolilineas(padre);
        case OBJ_Capas:
            return new TCapasPolilineas(padre);
        case OBJ_Punto_Track:
            return new TPuntVol(padre);
        case OBJ_Contenedor:
            return new TContenedor(padre);
        case OBJ_Multiple:
            return new TElementoGPSMultipleProps;
        case OBJ_Carpeta:
            return new TManagerFiles(nullptr, padre);
        case OBJ_Adjunto:
            return new TFitxCont(nullptr, padre);
        case OBJ_Relieve:
            return new TRelieve(padre);
        case OBJ_Fotos:
            return new TFotos(padre);
        case OBJ_Foto:
            return new TFoto(padre);
        default:
            return nullptr;
    }
}

namespace {

// A collection that takes elements of one kind and class.
template <class Element, class Node>
ColeccionDocumento CollectionFor(TTipoObjetoGPS kind, Node* node, TIdiomaTexto nameText,
                                 bool (*add)(Node&, Element&, DString&)) {
    ColeccionDocumento c;
    c.nodo.reset(node);
    c.tipos = {kind};
    c.anyade = [node, add](TElementoGPS& e, DString& error) {
        auto* element = dynamic_cast<Element*>(&e);
        return element && add(*node, *element, error);
    };
    c.vacia = [node] { return !node->Numero(); };
    c.memoria = [node] { return node->MemoriaUsada(); };
    c.texto = nameText;
    c.mayuscula = true;
    return c;
}

ColeccionDocumento Maps(TElementoGPS* parent) {
    auto* maps = new TCjtoCharts(parent);
    auto c = CollectionFor<TMapa, TCjtoCharts>(OBJ_Mapa, maps, TIdiomaDefGPS::Menu(5),  // "Maps"
                                               [](TCjtoCharts& all, TMapa& map, DString& error) {
                                                   map.SetPadre(&all);
                                                   return all.Anyade_Chart(&map, error, nullptr, nullptr);
                                               });
    c.vacia = [maps] { return maps->EsVacio() || (maps->Numero() == 1 && maps->ElemN(0)->Es_Vacio()); };
    c.memoria = [maps] { return size_t(maps->Memoria_Total_Usada()); };
    c.campo = [maps](TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
        return (field == CAMPO_MapCacheMemory || field == CAMPO_MapVectorCacheMemory ||
                field == CAMPO_MapTimeLastCell || field == CAMPO_MapCacheMapsStatus) &&
               maps->Retorna_Val_Campo_Global2(field, value, p);
    };
    return c;
}

// The reader of such a file has seen to the track's activity.
bool NamesItsSport(const TStringNomFitx& file) {
    return std::ranges::any_of(std::to_array({"gpx", "tcx", "crs", "fit"}),
                               [&](const char* extension) { return file.es_extension(extension); });
}

bool AddTrack(TVecVuelos& all, TVolGPS& track, DString&) {
    if (!track.SoportaCategorias() && !NamesItsSport(track.nombre)) {
        const bool flight = track.nombre.es_extension("igc") || track.nombre.es_extension("igz");
        if (TCategoria* activity = track.Category(CAMPO_CategoryActivity))
            *activity = flight ? kActivityFlying : kActivityWalking;
    }
    all.Anyade_Trk(track);
    return true;
}

ColeccionDocumento Tracks(TElementoGPS* parent) {
    auto* tracks = new TVecVuelos(parent);
    auto c = CollectionFor(OBJ_Track, tracks, TIdiomaDefGPS::Menu(42), AddTrack);  // "Tracks"
    c.olvida_carpetas = [tracks] { tracks->folder->ClearScan(); };
    return c;
}

bool AddWaypointFile(TVecBalizas& all, TBalizas& file, DString& error) {
    if (!all.HayWpts()) all.Vacia();
    if (!file.nombre.strlen()) file.Set_Default_New_Name();
    return all.Anyade(file, error) >= 0;
}

ColeccionDocumento WaypointFiles(TElementoGPS* parent) {
    auto* files = new TVecBalizas(parent);
    auto c = CollectionFor(OBJ_Balizas, files, TIdiomaDefGPS::Menu(17), AddWaypointFile);  // "Waypoints"
    c.vacia = [files] { return !files->HayWpts(); };
    c.olvida_carpetas = [files] { files->folder->ClearScan(); };
    return c;
}

ColeccionDocumento Routes(TElementoGPS* parent) {
    auto* routes = new TVecRutas(parent);
    auto c = CollectionFor<TRuta, TVecRutas>(
        OBJ_Ruta, routes, TIdiomaDefGPS::Menu(20),  // "Routes"
        [](TVecRutas& all, TRuta& route, DString&) { return all.Anyade(route) >= 0; });
    c.olvida_carpetas = [routes] { routes->folder->ClearScan(); };
    return c;
}

ColeccionDocumento Sets(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    return CollectionFor<TConjuntoElemsGPS, TConjuntoElemsGPS>(
        OBJ_Conjunto, new TConjuntoElemsGPS(parent, document), TIdiomaDefGPS::Menu(27),  // "Workspaces"
        [](TConjuntoElemsGPS& root, TConjuntoElemsGPS& set, DString&) {
            root.AddSet(set);
            return true;
        });
}

ColeccionDocumento Photos(TElementoGPS* parent) {
    // "Photos"
    auto c =
        CollectionFor<TElementoGPS, TCjtoFotos>(OBJ_Fotos, new TCjtoFotos(parent), TIdiomaDefGPS::Menu(1913),
                                                [](TCjtoFotos& all, TElementoGPS& e, DString& error) {
                                                    TParamsInsertaHijo atEnd;
                                                    return all.Inserta_Hijo(e, atEnd, error);
                                                });
    c.tipos.push_back(OBJ_Foto);
    c.arbol = ColeccionDocumento::SOLA;
    return c;
}

ColeccionDocumento Pois(TElementoGPS* parent) {
    ColeccionDocumento c;
    c.nodo = std::make_unique<TVecBalizasPOIs>(parent);
    c.memoria = [pois = c.nodo.get()] { return pois->MemoriaUsada(); };
    c.arbol = ColeccionDocumento::CHILDREN_ONLY;
    return c;
}

// While nothing is live, place and altitude are those under the mouse.
ColeccionDocumento Fleet(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* fleet = new TControlFlota(parent, document);
    ColeccionDocumento c;
    c.nodo.reset(fleet);
    c.vacia = [fleet] { return !fleet->EsActivo(); };
    c.campo = [fleet](TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
        if (field == CAMPO_FleetLastMessages) return Protocolo.UltimosMensajesRx(value.texto), true;
        if (field == CAMPO_FleetNotTreatedMessages)
            return Protocolo.UltimosMensajesRxErroneos(value.texto), true;
        const bool ofMouse =
            field == CAMPO_MouseCoordinates || field == CAMPO_GroundAltitudeUnderCursor ||
            ((field == CAMPO_Coordinates || field == CAMPO_LiveAltitude) && !fleet->EsActivo());
        return !ofMouse && fleet->Retorna_Val_Campo_Global2(field, value, p);
    };
    c.texto = TIdiomaDefGPS::MovingMap(22203);  // "Live positions"
    c.arbol = ColeccionDocumento::SOLA;
    return c;
}

ColeccionDocumento Devices(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* devices = new TListStorageElements(parent, &document);
    ColeccionDocumento c;
    c.nodo.reset(devices);
    c.olvida_carpetas = [devices] { devices->ClearScan(); };
    c.arbol = ColeccionDocumento::NO;
    return c;
}

ColeccionDocumento RemoteData(TElementoGPS* parent) {
    ColeccionDocumento c;
    c.nodo = std::make_unique<TRemoteData>(parent);
    c.arbol = ColeccionDocumento::NO;
    return c;
}

// Nothing is shown before the user has connected.
ColeccionDocumento Friends(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* friends = new TFriends(parent, &document);
    ColeccionDocumento c;
    c.nodo.reset(friends);
    c.vacia = [friends] { return !friends->IsShown(); };
    c.campo = [friends](TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
        if (field != CAMPO_FriendsMessages) return false;
        value.valor = friends->GetNumeroMensajesTotal();
        value.texto.itoa(int(value.valor));
        return true;
    };
    c.texto = TIdiomaDefGPS::MovingMap(89);  // "Friends"
    c.arbol = ColeccionDocumento::SOLA;
    return c;
}

// The data tree lists them among the maps.
ColeccionDocumento Reliefs(TElementoGPS* parent, TDatos_VarnoGPS& document) {
    auto* reliefs = new TRelieves(parent, &document.Mapas());
    document.ground = document.Mapas().reliefs = reliefs;
    auto c = CollectionFor<TRelieve, TRelieves>(
        OBJ_Relieve, reliefs, TIdiomaDefGPS::Relieves(85),  // "Elevation models"
        [](TRelieves& all, TRelieve& relief, DString&) { return all.Anyade(&relief); });
    c.arbol = ColeccionDocumento::NO;
    return c;
}

void SendPosition(const TPuntoCoord& position, const TTempsUTC& time) {
    constexpr int secondForm = 2;
    TVecDatosGPSActual fixes;
    fixes.Ultimo().Coord = position;
    fixes.Ultimo().Hora = time;
    DString ignored;
    Protocolo.Envia_Posicion_NMEA(fixes, ignored, Config->Play.Enviar_Pos_Animacion == secondForm);
}

ColeccionDocumento Simulator() {
    ColeccionDocumento c;
    auto simulator = std::make_unique<TSimulador3D>();
    simulator->onRecorded = SendPosition;
    c.nodo = std::move(simulator);
    c.arbol = ColeccionDocumento::NO;
    return c;
}

// As Crea_Colecciones adds them.
enum Place {
    PLACE_Maps,
    PLACE_Tracks,
    PLACE_WaypointFiles,
    PLACE_Routes,
    PLACE_Sets,
    PLACE_Pois,
    PLACE_Fleet
};

}  // namespace

void Crea_Colecciones(TDatos_VarnoGPS& datos, TElementoGPS* padre) {
    TElementoGPS* loaded = &datos.Cargados();
    datos.Anyade_Coleccion(Maps(loaded));
    datos.Anyade_Coleccion(Tracks(loaded));
    datos.Anyade_Coleccion(WaypointFiles(loaded));
    datos.Anyade_Coleccion(Routes(loaded));
    datos.Anyade_Coleccion(Sets(loaded, datos));
    datos.Anyade_Coleccion(Pois(loaded));
    datos.Anyade_Coleccion(Fleet(loaded, datos));
    datos.Anyade_Coleccion(Devices(padre, datos));
    datos.Anyade_Coleccion(RemoteData(padre));
    datos.Anyade_Coleccion(Photos(loaded));
    datos.Anyade_Coleccion(Friends(loaded, datos));
    datos.Anyade_Coleccion(Reliefs(loaded, datos));
    datos.Anyade_Coleccion(Simulator());
}

TCjtoCharts& TDatos_VarnoGPS::Mapas() { return static_cast<TCjtoCharts&>(*colecciones_[PLACE_Maps].nodo); }
TVecVuelos& TDatos_VarnoGPS::Tracks() { return static_cast<TVecVuelos&>(*colecciones_[PLACE_Tracks].nodo); }
TVecBalizas& TDatos_VarnoGPS::Balizas() {
    return static_cast<TVecBalizas&>(*colecciones_[PLACE_WaypointFiles].nodo);
}
TVecRutas& TDatos_VarnoGPS::Rutas() { return static_cast<TVecRutas&>(*colecciones_[PLACE_Routes].nodo); }
TConjuntoElemsGPS& TDatos_VarnoGPS::Conjuntos() {
    return static_cast<TConjuntoElemsGPS&>(*colecciones_[PLACE_Sets].nodo);
}
TVecBalizasPOIs& TDatos_VarnoGPS::POIs() {
    return static_cast<TVecBalizasPOIs&>(*colecciones_[PLACE_Pois].nodo);
}

TRelieves& TDatos_VarnoGPS::Relieves() { return static_cast<TRelieves&>(*Coleccion(OBJ_Cjto_Relieves)); }
TSimulador3D& TDatos_VarnoGPS::Simulador3D() {
    return static_cast<TSimulador3D&>(*Coleccion(OBJ_Simulador3D));
}
TControlFlota& TDatos_VarnoGPS::Flota() {
    return static_cast<TControlFlota&>(*colecciones_[PLACE_Fleet].nodo);
}

TBalizas& TDatos_VarnoGPS::MarinePois() {
    if (!marinePois_) {
        marinePois_ = std::make_unique<TBalizas>(cargados_->padre);
        marinePois_->nombre = "Navionics POI info";
    }
    return static_cast<TBalizas&>(*marinePois_);
}
