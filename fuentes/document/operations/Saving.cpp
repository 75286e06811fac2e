// Saving what has changed.
#include <cerrno>
#include <chrono>
#include <thread>

#include "base/FolderServices.h"
#include "charts/photos/TCjtoFotos.h"
#include "document/KeepAside.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"

namespace {

// The collections, in the order in which the user is asked.
constexpr TTipoObjetoGPS kSavedAlone[] = {OBJ_WaypointSet, OBJ_TrackSet, OBJ_RouteSet, OBJ_MapSet};
constexpr TTipoObjetoGPS kSavedOnRequest[] = {OBJ_ElevationModelSet, OBJ_ElementSet};

// The changed files of a collection, without the members of sets.
void AddChanged(TElementoGPS* collection, VectorP<TElementoGPS>& changed) {
    for (int i = 0; collection && i < collection->Numero(); i++) {
        TElementoGPS* e = collection->ElemN(i);
        if (e && e->Modificado() && (e->padre == collection || !IsMemberOfSet(*e))) changed.Anyade(e);
    }
}

bool AskToSave(VectorP<TElementoGPS>& changed, bool ask) {
    return ElemsIO.SaveEach(changed,
                            [ask](TElementoGPS& e) { return ElemsIO.Guarda_Elemento_Preguntando(e, ask); });
}

bool AskToSave(TElementoGPS* collection, bool ask) {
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
    for (TElementoGPS& e : all)
        if (const TVolGPS* track = Busca_Vuelo(&e); !track || !track->en_vivo) changed.Anyade(e);
}

// Two copies of the program may save the same list at once, as when the session ends: the second has to see
// what the first has written. Null: it takes too long, or that disk knows no locks.
static std::unique_ptr<FolderLock> WaitForFolder(const DString& folder) {
    constexpr std::chrono::milliseconds kPause(50);
    constexpr int kMostTries = 40;
    const DString itself = DString(folder) << "/.";  // also behind a link
    for (int i = 0; i < kMostTries; i++) {
        if (auto lock = FolderLock::TryLock(itself)) return lock;
        if (errno != EWOULDBLOCK) break;
        std::this_thread::sleep_for(kPause);
    }
    return nullptr;
}

// Nobody is asked: what somebody else has changed stays, and a file beside it takes what is new here.
static void GiveWayToOthers(VectorP<TElementoGPS>& due) {
    constexpr int kWarningChangedElsewhere = 33005;
    for (TElementoGPS& e : due) {
        if (!FileStamps::ChangedElsewhere(e.nombre)) continue;
        const TStringNomFitx theirs = e.nombre;
        e.nombre = FreeNameBeside(theirs, PtrIdiomaDef->DudazUZI[20204]);  // "new"
        DString parted;
        Config->GetValorStr(kPartedFilesSection, kPartedFiles, parted);
        parted << theirs << "|" << e.nombre << "|";
        Config->SetValorStr(kPartedFilesSection, kPartedFiles, parted);
        // "%s has been changed by somebody else. What..."
        const DString text = DString().Dsprintf(PtrIdiomaDef->DudazUZI[20811], theirs.nom_fitx_ext().c_str(),
                                                e.nombre.nom_fitx_ext().c_str());
        Warning_VarnoGPS(kWarningChangedElsewhere, text, 1);
    }
}

// Else the file of that name may hold what isn't open, or couldn't hold what is.
static bool MayReplaceFile(TElementoGPS& e) {
    return e.nombre.strlen() && !(e.bits.nuevo && TFitxUtils::Verifica_Existencia_Archivo(e.nombre)) &&
           !LostInFile(e, e.nombre).strlen();
}

bool TDatos_VarnoGPS::Guarda_Elementos_autoguardar() {
    VectorP<TElementoGPS> changed(10, 10, false), due(10, 10, false);
    GetElemParaGuardar(changed);
    for (TElementoGPS& e : changed)
        if (e.bits.autoguardar && MayReplaceFile(e)) due.Anyade(e);
    const auto alone = due.Numero() ? WaitForFolder(due[0].nombre.npath()) : nullptr;
    GiveWayToOthers(due);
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
        TElementoGPS* file = track ? track->GetPersistentElem() : nullptr;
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
    return IsMemberOfSet(map) || ElemsIO.Guarda_Elemento_Preguntando(map, ask);
}

bool TDatos_VarnoGPS::Guarda_Elementos(VectorP<TElementoGPS>& list, bool oneByOne) {
    VectorP<TElementoGPS> files(list.Numero(), 10, false);
    std::unordered_set<const TElementoGPS*> taken;
    for (TElementoGPS& e : list) {
        TElementoGPS* set = IsMemberOfSet(e) ? e.padre->GetPersistentElem() : nullptr;
        if (taken.insert(set ? set : &e).second) files.Anyade(set ? set : &e);
    }
    return ElemsIO.Guarda_Elementos(files, oneByOne);
}

bool TDatos_VarnoGPS::Pregunta_Firma_Editable(TElementoGPS& e, bool changesPoints) {
    return e.Pregunta_Firma_Editable(changesPoints);
}
