// What becomes of an element that is dropped or pasted where another kind is kept.
#include "polylines/convert/Conversions.h"
#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "charts/photos/TFotos.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "maps/element/TMapa.h"
#include "online/friends/TFriend.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/sections/TTramoTrack.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/commands/PhotoCommands.h"
#include "view/online/FriendsCommands.h"
#include "view/tools/Insertion.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The -1 stands for "no layer chosen": the drop went onto the map as a whole, not onto one of its
// layers.
constexpr int kFewestRoutePoints = 3, kActiveLayer = -1;

// One drop or paste on its way through the table. `target` may be null when only a kind is wanted.
// `made` owns the new element until Convierte_Objeto hands it over, so a conversion that fails
// halfway leaves nothing behind.
struct Drop {
    TVisor_VarnoGPS& view;
    TElementoGPS& source;
    TElementoGPS* target;
    TTipoObjetoGPS wanted;
    std::unique_ptr<TElementoGPS> made = {};

    template <class T>
    T& Make() {
        return static_cast<T&>(*(made = std::make_unique<T>(nullptr)));
    }
    template <class T>
    T& Source() const {
        // Unchecked: it is right only because Find has compared the kind of the source with that
        // of the table row.
        return static_cast<T&>(source);
    }
    bool Onto(TTipoObjetoGPS kind) const { return target && target->Tipo() == kind; }
};

template <TTipoObjetoGPS kind>
bool Wanted(const Drop& drop) {
    return drop.wanted == kind;
}

bool TrackToRoute(Drop& drop) {
    DString count = "10";
    // "Number of route points"
    if (!Execute_Dialog_Input(PtrIdiomaDef->Rutas[36], PtrIdiomaDef->ProgramName(), count)) return false;
    TMonitorProc monitor;
    Convierte_Track_a_Ruta(drop.Source<TVolGPS>(), drop.Make<TRuta>(), TRACKRUTA_WaypointsOnly,
                           std::max(atoi(count), kFewestRoutePoints), monitor);
    return true;
}

bool RouteToWaypoints(Drop& drop) {
    drop.view.Datos().Convierte_Ruta_a_Waypoints(drop.Source<TRuta>(), drop.Make<TBalizas>());
    return true;
}

bool RouteToTrack(Drop& drop) {
    drop.view.Datos().Convierte_Ruta_a_Track(drop.Source<TRuta>(), drop.Make<TVolGPS>());
    return true;
}

bool OntoLines(const Drop& drop) {
    // FeaturesOf is tested here because WaypointsToLines uses its result without asking again.
    return (drop.Onto(OBJ_Map) || drop.Onto(OBJ_Layer)) && FeaturesOf(drop.target);
}

bool WaypointsToLines(Drop& drop) {
    TCjtoPolilineasCoords& lines = *FeaturesOf(drop.target);
    // Refused before the edit is recorded, so that a refusal leaves no step to undo.
    if (!lines.Puede_Nuevos_Puntos()) {
        drop.view.ShowError(PtrIdiomaDef->Mapas[22400]);  // "This shapefile holds another kind of shapes..."
        return false;
    }
    const int layer =
        drop.Onto(OBJ_Layer) ? static_cast<TCapaPolilineas*>(drop.target)->idcapa : kActiveLayer;
    const CompleteEdit complete(drop.view.Datos().undo, *drop.target);
    AddFeatures(drop.view, lines, false, [&] {
        if (drop.source.Tipo() == OBJ_WaypointFile) {
            Convierte_Balizas_Polilineas(drop.Source<TBalizas>(), lines, layer);
        } else {
            auto* const point = new TPolilineaCoords;
            // A single waypoint needs a real layer, so -1 is replaced by the layer for new
            // features; for a whole file it is passed on as it is.
            Convierte_Baliza_Polilinea(drop.Source<TBaliza>(), *point,
                                       layer == kActiveLayer ? LayerOfNewFeatures(lines.capas) : layer);
            lines.Anyade(*point);
        }
        lines.Crea_Rects();
    });
    lines.TeModifique();
    return true;
}

bool SectionToLine(Drop& drop) {
    const auto& section = drop.Source<TTramoTrack>();
    Convierte_Track_Polilinea(*section.track, drop.Make<TPolilineaCoords>(), section.first, section.last);
    return true;
}

bool OntoOtherTrack(const Drop& drop) {
    // A section dropped on its own track would only duplicate its points.
    return drop.Onto(OBJ_Track) && drop.target != drop.Source<TTramoTrack>().track;
}

// As if it were copied and pasted, but the clipboard stays as it is.
bool SectionIntoTrack(Drop& drop) {
    std::unique_ptr<TElementoGPS> points(drop.source.CreaElementoToCopy(""));
    const auto insert = [&] {
        TParamsInsertaHijo where;
        DString error;
        // Whether the target will keep the points is asked before they are inserted. If it does,
        // the pointer gives them up after success; in the other cases, failure included, they are
        // freed here.
        const bool taken = TakesOver(*drop.target, *points);
        FreeLinks(*points, *points);
        if (!drop.target->Inserta_Hijo(*points, where, error)) return false;
        if (taken) static_cast<void>(points.release());
        return true;
    };
    // The copy may be null, and the function above uses it without a test, so it must not be
    // called then.
    return points && ChangeElement(drop.view, *drop.target, insert);
}

bool ThermalOntoWaypoints(const Drop& drop) {
    return drop.Source<TTramoTrack>().kind == SECTION_Thermal &&
           (drop.Onto(OBJ_WaypointFile) || drop.Onto(OBJ_WaypointSet));
}

bool ThermalToWaypoint(Drop& drop) {
    TBaliza& waypoint = drop.Make<TBaliza>();
    drop.Source<TTramoTrack>().Exporta_a_WPT(waypoint);
    waypoint.nombre = PtrIdiomaDef->Vuelos[185];  // "Thermal"
    return true;
}

bool LayerOntoOtherLines(const Drop& drop) {
    auto& layer = drop.Source<TCapaPolilineas>();
    if (!drop.Onto(OBJ_Layer) && !drop.Onto(OBJ_LayerList)) return false;
    // A list that already has a layer with this number refuses it.
    if (drop.Onto(OBJ_LayerList) && static_cast<TCapasPolilineas*>(drop.target)->Busca(layer.idcapa))
        return false;
    return layer.GetMapa() && FeaturesOf(drop.target) && FeaturesOf(drop.target) != layer.GetPolilineas();
}

// Only its lines are copied: the layer itself isn't used up.
bool CopyLinesOfLayer(Drop& drop) {
    auto& layer = drop.Source<TCapaPolilineas>();
    TCjtoPolilineasCoords* const lines = FeaturesOf(drop.target);
    bool copied = false;
    const CompleteEdit complete(drop.view.Datos().undo, *drop.target);
    AddFeatures(drop.view, *lines, false, [&] {
        copied = Copia_Polilineas_Por_Capa(layer.GetMapa(), &layer, lines,
                                           dynamic_cast<TCapaPolilineas*>(drop.target));
    });
    if (copied) {
        lines->TeModifique();
        // As the result is false, the caller won't treat this as a conversion; the change of the
        // target has to be announced here.
        drop.view.Modificado_Objetos(false, drop.target);
    } else if (layer.GetPolilineas()) {
        drop.view.ShowError(PtrIdiomaDef->Mapas[22400]);  // "This shapefile holds another kind of shapes..."
    }
    return false;
}

bool LayerToFile(Drop& drop) {
    const TRelojTierra busy;
    auto& layer = drop.Source<TCapaPolilineas>();
    TCjtoPolilineasCoords* const lines = layer.GetPolilineas();
    if (!lines) return false;
    // One function serves two rows of the table, so the wanted kind decides what is made. If the
    // export fails, the new element goes away with the drop.
    return drop.wanted == OBJ_Track
               ? Exportar_CapaPolilineas_a_Track(*lines, layer.idcapa, drop.Make<TVolGPS>())
               : Exportar_CapaPolilineas_a_WPTs(*lines, layer.idcapa, drop.Make<TBalizas>());
}

bool OntoPhotos(const Drop& drop) { return drop.Onto(OBJ_Photo) || drop.Onto(OBJ_PhotoFolder); }

bool PlacePhotosOf(Drop& drop) {
    PlacePhotos(drop.view, drop.Source<TVolGPS>(), *drop.target);
    return true;
}

// Once the drag has ended, for there are questions.
bool ToFriend(Drop& drop) {
    // The call runs later, when either element may be gone. Hence the references instead of plain
    // pointers, and the test of both before they are used.
    drop.view.Post([&view = drop.view, sent = RefElemento(&drop.source), target = RefElemento(drop.target)] {
        if (auto* receiver = dynamic_cast<TFriend*>(static_cast<TElementoGPS*>(target)); sent && receiver)
            Click_Command_Popup_SendTo_Friend_paso2(view, *sent, *receiver);
    });
    // Nothing has been sent yet, so the source doesn't count as used.
    return false;
}

// A row of the table. `applies` must change nothing and ask nothing, because it is also called
// just to learn whether a drop would be allowed.
struct Conversion {
    TTipoObjetoGPS source;
    bool (*applies)(const Drop&);
    bool (*run)(Drop&);  // true: the source was used
};

// The first row that fits wins, so the order matters where a source has several: a track dropped
// on photos places them, even if a route is wanted.
constexpr Conversion kConversions[] = {
    {OBJ_Track, OntoPhotos, PlacePhotosOf},
    {OBJ_Track, Wanted<OBJ_Route>, TrackToRoute},
    {OBJ_Route, Wanted<OBJ_WaypointFile>, RouteToWaypoints},
    {OBJ_Route, Wanted<OBJ_Track>, RouteToTrack},
    {OBJ_Waypoint, OntoLines, WaypointsToLines},
    {OBJ_WaypointFile, OntoLines, WaypointsToLines},
    {OBJ_TrackSection, Wanted<OBJ_Polyline>, SectionToLine},
    {OBJ_TrackSection, OntoOtherTrack, SectionIntoTrack},
    {OBJ_TrackSection, ThermalOntoWaypoints, ThermalToWaypoint},
    {OBJ_Layer, LayerOntoOtherLines, CopyLinesOfLayer},
    {OBJ_Layer, Wanted<OBJ_WaypointFile>, LayerToFile},
    {OBJ_Layer, Wanted<OBJ_Track>, LayerToFile},
};

// It has no `applies`, which is why it stays outside the table: Find would call the null pointer
// there.
constexpr Conversion kToFriend{OBJ_None, nullptr, ToFriend};  // of anything but a layer, which is no file

const Conversion* Find(const Drop& drop) {
    // An element that is of the wanted kind already needs no conversion, whatever the target is.
    if (drop.source.Tipo() == drop.wanted) return nullptr;
    for (const Conversion& conversion : kConversions)
        if (conversion.source == drop.source.Tipo() && conversion.applies(drop)) return &conversion;
    // The friend comes last, after the rows for particular kinds have been tried.
    return drop.Onto(OBJ_Friend) && drop.source.Tipo() != OBJ_Layer ? &kToFriend : nullptr;
}

}  // namespace

bool TVisor_VarnoGPS::Permiso_Convierte_Objeto(TElementoGPS* source, TElementoGPS* target,
                                               TTipoObjetoGPS wanted) {
    // The temporary drop is only looked up, never run, so asking has no effect on the document.
    return source && Find({*this, *source, target, wanted});
}

// True means that the source was used, not that something new exists: waypoints turned into lines
// change the target, and `*made` stays null. A new element belongs to the caller from then on.
bool TVisor_VarnoGPS::Convierte_Objeto(TElementoGPS* source, TElementoGPS* target, TTipoObjetoGPS wanted,
                                       TElementoGPS** made) {
    // Set before the first return, so that the caller finds null after a failure too.
    if (made) *made = nullptr;
    if (!source) return false;
    Drop drop{*this, *source, target, wanted};
    const Conversion* const conversion = Find(drop);
    if (!conversion || !conversion->run(drop)) return false;
    if (drop.made) MarkAsUnsaved(*drop.made);
    // Without a place to put it, the new element stays with the drop and is deleted at the end.
    if (made) *made = drop.made.release();
    return true;
}
