// Saving what has changed.
#include "charts/photos/TCjtoFotos.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/PartedFiles.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "maps/element/TMapa.h"
#include "tracks/TVolGPS.h"

namespace {

// The collections, in the order in which the user is asked.
constexpr TTipoObjetoGPS kSavedAlone[] = {OBJ_WaypointSet, OBJ_TrackSet, OBJ_RouteSet, OBJ_MapSet};
// These come after the others in Obten_Modificados, and GetElemParaGuardar leaves them out.
constexpr TTipoObjetoGPS kSavedOnRequest[] = {OBJ_ElevationModelSet, OBJ_ElementSet};

// The changed files of a collection, without the members of sets.
void AddChanged(TElementoGPS* collection, VectorP<TElementoGPS>& changed) {
    // A collection that doesn't exist adds nothing.
    for (int i = 0; collection && i < collection->Numero(); i++) {
        TElementoGPS* e = collection->ElemN(i);
        // A collection may also list members of sets, whose changes are saved with the set. What
        // has the collection itself as parent is taken in any case.
        if (e && e->Modificado() && (e->padre == collection || !IsMemberOfSet(*e))) changed.Anyade(e);
    }
}

bool AskToSave(VectorP<TElementoGPS>& changed, bool ask) {
    return ElemsIO.SaveEach(changed,
                            [ask](TElementoGPS& e) { return ElemsIO.Guarda_Elemento_Preguntando(e, ask); });
}

bool AskToSave(TElementoGPS* collection, bool ask) {
    // The list only refers to the files and doesn't delete them at the end.
    VectorP<TElementoGPS> changed(10, 10, false);
    AddChanged(collection, changed);
    return AskToSave(changed, ask);
}

}  // namespace

void TDatos_VarnoGPS::Obten_Modificados(VectorP<TElementoGPS>& changed) {
    for (const TTipoObjetoGPS kind : kSavedAlone) AddChanged(Collection(kind), changed);
    for (const TTipoObjetoGPS kind : kSavedOnRequest) AddChanged(Collection(kind), changed);
    TCjtoFotos::Of(*this).Obten_Modificados(changed);
}

void TDatos_VarnoGPS::GetElemParaGuardar(VectorP<TElementoGPS>& changed) {
    VectorP<TElementoGPS> all(10, 10, false);
    for (const TTipoObjetoGPS kind : kSavedAlone) AddChanged(Collection(kind), all);
    // Tracks with en_vivo set are passed over. Busca_Vuelo gives null for what isn't a track, and
    // that is taken.
    for (TElementoGPS& e : all)
        if (const TVolGPS* track = Busca_Vuelo(&e); !track || !track->en_vivo) changed.Anyade(e);
}

// Else the file of that name may hold what isn't open, or couldn't hold what is.
static bool MayReplaceFile(TElementoGPS& e) {
    // A nameless element has nowhere to go. A nuevo one passes only while no file has its name,
    // and LostInFile has to return an empty text, meaning that nothing would be lost.
    return e.nombre.strlen() && !(e.bits.nuevo && TFitxUtils::Verifica_Existencia_Archivo(e.nombre)) &&
           !LostInFile(e, e.nombre).strlen();
}

bool TDatos_VarnoGPS::Guarda_Elementos_autoguardar() {
    VectorP<TElementoGPS> changed(10, 10, false), due(10, 10, false);
    GetElemParaGuardar(changed);
    for (TElementoGPS& e : changed)
        if (e.bits.autoguardar && MayReplaceFile(e)) due.Anyade(e);
    // Held until the method returns, so that it covers both giving way to others and the writing.
    // With nothing due there is no folder to wait for.
    const auto alone = due.Numero() ? WaitForFolder(due[0].nombre.npath()) : nullptr;
    for (TElementoGPS& e : due) GiveWayToOthers(e);
    // False also when nothing was due, not only when saving failed.
    return due.Numero() && ElemsIO.Guarda_Elementos(due, false);
}

bool TDatos_VarnoGPS::Guardar_Todo(bool ask) {
    VectorP<TElementoGPS> changed(10, 10, false);
    Obten_Modificados(changed);
    return AskToSave(changed, ask);
}

// Those that lie in a file with others, too.
bool TDatos_VarnoGPS::Guarda_Vuelos_Preguntando(bool ask) {
    TElementoGPS& tracks = *Collection(OBJ_TrackSet);
    VectorP<TElementoGPS> files(10, 10, false);
    std::unordered_set<const TElementoGPS*> taken;
    for (int i = 0; i < tracks.Numero(); i++) {
        const TElementoGPS* track = tracks.ElemN(i);
        // For a track in a set this is the element that is saved for it, so changes are looked for
        // there and not in the track.
        TElementoGPS* file = track ? track->GetPersistentElem() : nullptr;
        // The insertion succeeds only the first time: three tracks of which two share a file make
        // two files at most, and the user is asked once about each.
        if (file && file->Modificado() && taken.insert(file).second) files.Anyade(file);
    }
    return AskToSave(files, ask);
}

bool TDatos_VarnoGPS::Guarda_Rutas_Preguntando(bool ask) { return AskToSave(Collection(OBJ_RouteSet), ask); }
bool TDatos_VarnoGPS::Guarda_Mapas_Preguntando(bool ask) { return AskToSave(Collection(OBJ_MapSet), ask); }
bool TDatos_VarnoGPS::Guardar_Relieves_Preguntando(bool ask) {
    return AskToSave(Collection(OBJ_ElevationModelSet), ask);
}

bool TDatos_VarnoGPS::Guarda_Mapa_Preguntando(TMapa& map, bool ask) {
    // A member of a set counts as done without a question, as it has no file of its own.
    return IsMemberOfSet(map) || ElemsIO.Guarda_Elemento_Preguntando(map, ask);
}

bool TDatos_VarnoGPS::Guarda_Elementos(VectorP<TElementoGPS>& list, bool oneByOne) {
    VectorP<TElementoGPS> files(list.Numero(), 10, false);
    std::unordered_set<const TElementoGPS*> taken;
    for (TElementoGPS& e : list) {
        // Members are replaced by what is saved for them. If there is no such element, the member
        // itself is taken.
        TElementoGPS* set = IsMemberOfSet(e) ? e.padre->GetPersistentElem() : nullptr;
        // Several chosen members of one set lead to the same element, which must be written once
        // only.
        if (taken.insert(set ? set : &e).second) files.Anyade(set ? set : &e);
    }
    return ElemsIO.Guarda_Elementos(files, oneByOne);
}

bool TDatos_VarnoGPS::Pregunta_Firma_Editable(TElementoGPS& e, bool changesPoints) {
    return e.Pregunta_Firma_Editable(changesPoints);
}
