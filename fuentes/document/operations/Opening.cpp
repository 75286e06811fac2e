// Opening and closing files, and the members of sets in their collections.
#include "base/TMonitorProc.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/FileStamps.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "formats/SportNames.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

// Its only element, or else a set of them all.
static std::unique_ptr<TElementoGPS> ExchangeFileOf(const TStringNomFitx& name, VectorP<TElementoGPS>& read) {
    if (read.Numero() == 1) {
        // Eliminado_Objeto takes the element out of the list and hands it over, so from here the
        // unique_ptr is its owner.
        std::unique_ptr<TElementoGPS> only(read.Eliminado_Objeto(0));
        only->nombre = name;
        // Giving the name must not leave the element looking changed: it was just read and has no
        // edits to save.
        only->bits.modificado = false;
        return only;
    }
    auto set = std::make_unique<TConjuntoElemsGPS>(nullptr);
    set->nombre = name;
    bool incomplete = false;
    // The flags are gathered before InsertaElems takes the parts out of reach, and the result is
    // set after it, so that inserting can't disturb it. Parts flagged false, true, false make the
    // whole set nuevo. An empty list also comes this way and gives an empty set.
    for (const TElementoGPS& part : read) incomplete |= part.bits.nuevo;
    set->InsertaElems(read);
    set->bits.nuevo = incomplete;
    return set;
}

// Adds a map to the collection of maps, which stays blocked until the method returns, through the
// change of the index too. On failure the index is untouched and the caller still owns the map.
bool TDatos_VarnoGPS::AddMap(TMapa& map, const char* options, DString& error, TMonitorProc* monitor) {
    const TThreadBlockElem block(Mapas(), true, "TDatos_VarnoGPS::Abrir_Archivo_Chart");
    map.SetPadre(&Mapas());
    if (!Mapas().Anyade_Chart(&map, error, monitor, options)) return false;
    // as the world map
    const bool shipped = TStringNomFitx(map.nombre).Resta_Path(TStringNomFitx::Ret_Path_Exe());
    // A negative strstr means that the option is absent. A map under the program's own folder, or
    // one opened with /noindex, is added without being entered in the index.
    if (!shipped && DString(options).strstr("/noindex") < 0)
        Mapas().mapIndex->Anyade_Chart_Lista_Marcos(map.nombre, true);
    return true;
}

// Turns what ReadFile delivered into one open element. Only an exchange file joins all its parts;
// for the other kinds the first element is taken and the rest stays in the list. Until the end the
// unique_ptr owns the element, so a failed addition deletes it.
TElementoGPS* TDatos_VarnoGPS::AddReadFile(TTipoObjetoGPS kind, const TStringNomFitx& name,
                                           const char* options, VectorP<TElementoGPS>& read, DString& error,
                                           TMonitorProc* monitor) {
    std::unique_ptr<TElementoGPS> file = kind == OBJ_Exchange
                                             ? ExchangeFileOf(name, read)
                                             : std::unique_ptr<TElementoGPS>(read.Eliminado_Objeto(0));
    // What can't be written back has the name under which it can be saved. A file of that name is another's.
    if (dynamic_cast<TBalizasBase*>(file.get()) && !file->nombre.es_extension(name.extension()))
        file->nombre = UnusedName(*loaded_, file->nombre);
    // Noted only when reading gave both an element and an error text, and the element is nuevo and
    // still bears the file's name. One renamed just above is left out, since saving it would go to
    // another file.
    if (file && error.strlen() && file->bits.nuevo && file->nombre == name) FileStamps::NoteUnread(name);
    if (auto* track = dynamic_cast<TVolGPS*>(file.get()); track && !track->SoportaCategorias())
        GuessActivity(*track, track->nombre);
    auto* map = dynamic_cast<TMapa*>(file.get());
    if (map && map->Tipo() == OBJ_Map ? !AddMap(*map, options, error, monitor)
                                      : !Anyade_Objeto(file.get(), error)) {
        // "The file can't be added to the open data", "File not found"
        if (!error.strlen())
            error = PtrIdiomaDef->DudazUZI[TFitxUtils::Verifica_Existencia_Archivo(name) ? 20206 : 24204];
        return nullptr;
    }
    if (kind == OBJ_Exchange) Modificado_Objetos(false, file.get());
    // The collection has the element now, so the unique_ptr must let go. The caller gets a pointer
    // to use, not to delete.
    return file.release();
}

// The common path of opening: find the file, note its stamp, read it, add what was read. It
// returns null if reading or adding fails, with the reason in error.
TElementoGPS* TDatos_VarnoGPS::Abre_Archivo_pr(TTipoObjetoGPS kind, const TStringNomFitx& name,
                                               const char* options, DString& error, TMonitorProc* monitor) {
    VectorP<TElementoGPS> read;
    TStringNomFitx file = name;
    // The search may put another path in file, which is why it is a copy of name. All later steps
    // have to use file, or the stamp and the element would belong to the old place.
    if (kind == OBJ_Map && !TFitxUtils::Verifica_Existencia_Archivo(file))
        Mapas().mapIndex->Busca_Mapa_ConNombre(file);  // it may have moved
    // The stamp is taken before reading. Taken afterwards, a change made to the file during the
    // read would pass as already known.
    FileStamps::Remember(file);
    if (!ReadFile(kind, file, options, read, error, monitor)) return nullptr;
    return AddReadFile(kind, file, options, read, error, monitor);
}

TMapa* TDatos_VarnoGPS::Abrir_Archivo_Chart(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                            const char* options) {
    // The cast isn't checked: it relies on OBJ_Map giving a TMapa. A null result passes through as
    // null.
    return static_cast<TMapa*>(Abre_Archivo_pr(OBJ_Map, name, options, error, monitor));
}

TElementoGPS* TDatos_VarnoGPS::Abrir_Perfil_xml(const TStringNomFitx& name, DString& error,
                                                TMonitorProc* monitor) {
    return Abre_Archivo_pr(OBJ_Exchange, name, nullptr, error, monitor);
}

bool TDatos_VarnoGPS::Anyade_Archivo_Balizas(TBalizas& file) {
    return Balizas().Anyade_Archivo_Balizas(file);
}

void TDatos_VarnoGPS::Abre_BalizasPoi(TMonitorProc*) {
    // The lambda keeps a pointer to this document, which therefore has to exist for as long as the
    // lambda may be called.
    POIs().InitInBackground([this] {
        Modificado_Objetos(false, nullptr);
        InvalidateAll(nullptr);
    });
}

void TDatos_VarnoGPS::Reabriendo_Archivo(TElementoGPS* e) {
    constexpr int kFirstMapStaysPrimary = 1;
    // With the mode at 1 the primary map stays as it is; with another value the reopened map takes
    // its place. Null and elements that aren't maps are ignored.
    if (e && e->Tipo() == OBJ_Map && Config->Mapa.PrimaryMapMode != kFirstMapStaysPrimary)
        Mapas().Set_Primario(static_cast<TMapa*>(e));
}

void TDatos_VarnoGPS::Cierra_Elementos_Inexistentes() {
    const auto vanished = [](const TElementoGPS* e) {
        // Closing must not lose work, so what is nuevo or modified stays open. Members of sets
        // have no file of their own to look for, and a name without an absolute path can't be
        // judged by whether the file exists.
        return e && !e->bits.nuevo && !e->Modificado() && !IsMemberOfSet(*e) && e->nombre.Path_Absoluto() &&
               !TFitxUtils::Verifica_Existencia_Archivo(e->nombre);
    };
    const auto close = [&](auto& collection) {
        // Backwards, because removal shifts what follows. With three elements, removing number 1
        // moves number 2 into its place, and that one has been tested already.
        for (int i = collection.Numero(); i-- > 0;)
            if (vanished(collection.ElemN(i))) collection.list.Elimina(i);
    };
    close(Balizas());
    close(Tracks());
    close(Rutas());
    for (int i = Mapas().Numero(); i-- > 0;)
        if (vanished(Mapas().ElemN(i))) Mapas().Cierra__Chart(Mapas().ElemN(i), true);
}

void TDatos_VarnoGPS::PartFromPhone() {
    // The files are gathered first and unlinked afterwards, so that unlinking can't disturb the
    // walk of ForEachFile. The references are tested again below, as one file may be gone by the
    // time its turn comes.
    std::vector<RefElemento> files;
    ForEachFile([&](TElementoGPS& e) {
        if (TFicheroZKV_FTP::SmellFTPPath_ZKV(e.nombre)) files.emplace_back(&e);
    });
    for (const RefElemento& file : files)
        if (file) file->DesvinculaLink(nullptr);
}

// ---- Members of sets

bool TDatos_VarnoGPS::Conjunto_Arbol_Anyade(TElementoGPS& e) {
    DString error;
    if (auto* track = dynamic_cast<TVolGPS*>(&e)) Tracks().Anyade_Trk(*track, -1, false);
    if (auto* route = dynamic_cast<TRuta*>(&e)) Rutas().Anyade(*route, -1, false);
    if (auto* file = dynamic_cast<TBalizas*>(&e)) Balizas().Anyade(*file, error, -1, false);
    // The search keeps a map that is already in the collection from being added a second time.
    if (auto* map = dynamic_cast<TMapa*>(&e); map && !Busca_Mapa(map)) {
        // Whichever of the two deletes it, the other has let go: see TConjuntoElemsGPS::Destroying.
        TElementoGPS* set = map->padre;
        // Joining the collection may change the map's parent. It is noted before and restored
        // after, or the map would no longer count as a member of its set.
        Mapas().Anyade_Chart(map, error, nullptr, nullptr);
        map->SetPadre(set);
    }
    // Sets may hold sets, so each member goes through the same method, and empty places are
    // skipped.
    if (e.Tipo() == OBJ_ElementSet)
        for (int i = 0; i < e.Numero(); i++)
            if (TElementoGPS* member = e.ElemN(i)) Conjunto_Arbol_Anyade(*member);
    return true;
}

// The reverse of Conjunto_Arbol_Anyade: takes the members of a set out of the collections and
// deletes none, as the set still holds them. An element outside a set is left alone and gives
// true.
bool TDatos_VarnoGPS::Conjunto_Arbol_Cierra(TElementoGPS& e) {
    if (e.Tipo() == OBJ_ElementSet) {
        for (int i = e.Numero(); i-- > 0;)
            if (TElementoGPS* member = e.ElemN(i)) Conjunto_Arbol_Cierra(*member);
        return true;
    }
    if (!IsMemberOfSet(e)) return true;
    // The active file is remembered in wasActive and then deactivated before it leaves the list;
    // otherwise the collection would go on pointing to a file that it no longer holds.
    if (Balizas().IsActiveElem(e)) {
        static_cast<TBalizas&>(e).wasActive = true;
        Balizas().Set_Active(nullptr);
    }
    if (Busca_Mapa(&e)) {
        // As when adding, the parent is kept across the call, so the map still belongs to its set
        // after leaving the collection.
        TElementoGPS* set = e.padre;
        Mapas().Saca_Hijo(e);
        e.padre = set;
        return true;
    }
    // The search ends at the first list that held the element. The result is false if none did.
    return Tracks().list.EliminaP_sinDelete(&e) || Rutas().list.EliminaP_sinDelete(&e) ||
           Balizas().list.EliminaP_sinDelete(&e);
}
