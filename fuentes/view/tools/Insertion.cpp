/*
 * Copies elements and puts them into others as steps that undo can take back. MayBePutInto is
 * asked first, as it may put a question about a signature to the user; InsertWithUndo then does
 * the work. It keeps the target beforehand where that merges the content, and records the new
 * child afterwards where it doesn't, while new features of a set are recorded by AddFeatures with
 * the help of the line editor.
 */
#include "view/tools/Insertion.h"

#include "document/TDatos_VarnoGPS.h"
#include "elements/ElementFactory.h"
#include "elements/SignatureQuestion.h"
#include "elements/lifetime/RefElemento.h"
#include "formats/RelativeLinks.h"
#include "formats/TrackContent.h"
#include "formats/gpx/KeptGpx.h"
#include "maps/element/TMapa.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/LineEditor.h"

std::unique_ptr<TElementoGPS> CopyOf(const TElementoGPS& e) {
    std::unique_ptr<TElementoGPS> copy(CreateElement(e.Tipo(), nullptr));
    TElementoGPS::TParamsClonate cloning{e.Tipo(), copy.get()};
    // A kind that CreateElement doesn't make and an element that refuses to be cloned both end as
    // null.
    if (!copy || !e.Clonate(cloning)) return nullptr;
    copy->bits.solo_lectura = copy->bits.autoguardar = false;
    copy->bits.visible = true;
    auto* const waypoint = dynamic_cast<TBaliza*>(copy.get());
    if (const auto* from = dynamic_cast<const TBalizasBase*>(e.padre); waypoint && from)
        TakeNamespaces(*waypoint, *from);
    if (!e.IsFile()) FreeLinks(*copy, e);
    if (auto* const list = dynamic_cast<TBalizasBase*>(copy.get())) {
        list->isFile = true;
        for (TBaliza& waypoint : *list) waypoint.bits.solo_lectura = false;
    }
    if (auto* const track = dynamic_cast<TVolGPS*>(copy.get())) {
        DString unread;  // what is recorded for long is thinned in memory
        ReadWhole(static_cast<const TVolGPS&>(e), *track, unread);
        track->Cancela_Firma(TVolGPS::kDropAnySignature);
        track->num_vuelo = track->num_segundo = track->indice_libro = -1;
        track->Anula_Nombre_Logbook();
    }
    return copy;
}

void MarkAsUnsaved(TElementoGPS& copy) {
    // Only a waypoint collection that is a file gets the mark; other copies stay as they are.
    if (!dynamic_cast<TBalizasBase*>(&copy) || !copy.IsFile()) return;
    copy.bits.nuevo = true;  // saving it asks for a name
    copy.TeModifique(nullptr);
}

// Then it is a change of the target, and makes no element that undo could take out.
bool MergesInto(const TElementoGPS& target, const TElementoGPS& e) {
    // A single waypoint becomes a child of a waypoint file and is recorded as created; a whole
    // waypoint file put into another is merged.
    const TTipoObjetoGPS kind = target.Tipo();
    return kind == OBJ_Track || kind == OBJ_Route || kind == OBJ_Polyline || kind == OBJ_Photo ||
           (kind == OBJ_WaypointFile && e.Tipo() != OBJ_Waypoint);
}

// Null: what is put there breaks no signature.
static TElementoGPS* SignedFlight(TElementoGPS& target, const TElementoGPS& e) {
    constexpr TTipoObjetoGPS kSigned[] = {OBJ_Track, OBJ_TrackPoint, OBJ_Waypoint, OBJ_WaypointFile};
    // The target may be a part of the track, such as one of its points, so the track is looked for
    // from there.
    TElementoGPS* const track = target.GetPadreTipo(OBJ_Track);
    return track && track->Tipo_Firma() && std::ranges::count(kSigned, e.Tipo()) ? track : nullptr;
}

bool MayBePutInto(TElementoGPS& target, const TElementoGPS& e) {
    const TElementoGPS* const flight = SignedFlight(target, e);
    // Only a foreign signature needs the user's consent; without a signed flight, or with another
    // kind of signature, the answer is yes at once.
    return !flight || flight->Tipo_Firma() != TVolGPS::kForeignSignature || AskToLoseSignature({flight});
}

TElementoGPS* InsertWithUndo(TVisor_VarnoGPS* view, TElementoGPS& target, int position, TElementoGPS& e,
                             bool join, DString& error) {
    // Takes the steps when there is no view, and is dropped with them at the end. It is declared
    // before `complete`, which refers to it and so must go first.
    TUndoEditElementoGPS unused;
    TUndoEditElementoGPS& undo = view ? view->Datos().undo : unused;
    const CompleteEdit complete(undo, target);
    // Only a copy of the whole flight brings its signature back.
    TElementoGPS* const flight = SignedFlight(target, e);
    const bool merges = flight || MergesInto(target, e);
    const bool remembered =
        merges && undo.Empila(flight ? *flight : target, TUndoEditElementoGPS::MODIFIES, join);
    TCjtoPolilineasCoords* const features = FeaturesOf(&target);
    const int known = features ? features->Numero() : 0;
    TParamsInsertaHijo where{.pos = position};
    // Turns null if the target deletes the element while merging it, so `e` must not be touched
    // after the insertion without asking this first.
    const RefElemento inserted = &e;
    if (target.GetPersistentElem() && e.IsFile()) FreeLinks(e, e);
    bool taken = false;
    const auto insert = [&] { taken = target.Inserta_Hijo(e, where, error); };
    view&& features&& e.Tipo() != OBJ_Layer ? AddFeatures(*view, *features, join, insert) : insert();
    // The step pushed beforehand would undo nothing, so it is cancelled. The links are settled
    // again because the caller keeps the element.
    if (!taken) {
        if (remembered) undo.UndoCancel(target);
        SettleLinks(e, e);
        return nullptr;
    }
    if (flight && flight->Tipo_Firma() == TVolGPS::kForeignSignature)
        flight->Cancela_Firma(TVolGPS::kDropAnySignature);
    TElementoGPS* const child = inserted ? &e : where.copied;
    if (child) SettleLinks(*child, *child);
    // AddFeatures has already recorded the new features, so a CREATES step here would record them
    // twice.
    if (features && features->Numero() > known) return child ? child : &target;
    if (merges || !child) return &target;
    undo.Empila(*child, TUndoEditElementoGPS::CREATES, join);
    return child;
}

bool TakesOver(const TElementoGPS& target, const TElementoGPS& e) {
    // Tracks are joined point by point, and only the waypoints that lie near one are attached to it.
    return target.Tipo() != OBJ_Track || (e.Tipo() != OBJ_Track && e.Tipo() != OBJ_WaypointFile);
}

TCjtoPolilineasCoords* FeaturesOf(TElementoGPS* e) {
    if (auto* layer = dynamic_cast<TCapaPolilineas*>(e)) return layer->GetPolilineas();
    if (auto* layers = dynamic_cast<TCapasPolilineas*>(e)) return layers->GetPolilineas();
    auto* map = dynamic_cast<TMapa*>(e);
    return map && map->VectorialEditable() ? map->vectorMap->GetPolilineas() : nullptr;
}

void AddFeatures(TVisor_VarnoGPS& view, TCjtoPolilineasCoords& features, bool join,
                 const std::function<void()>& add) {
    const int known = features.Numero();
    const bool newLayers = view.Tool<LineEditor>().ChangeLayers(features, add, join);
    // With 5 features known and 8 afterwards, numbers 5, 6 and 7 are pushed. The last two always
    // join the step before; number 5 does so only if the caller asked for it or new layers have
    // just made a step.
    for (int i = known; i < features.Numero(); i++)
        view.Datos().undo.Empila(features[i], TUndoEditElementoGPS::CREATES, join || newLayers || i > known);
}
