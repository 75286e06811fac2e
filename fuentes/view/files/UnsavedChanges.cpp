#include "view/files/UnsavedChanges.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "base/FolderServices.h"
#include "charts/photos/TFoto.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "elements/ElementFactory.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/ContentStates.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/SportNames.h"
#include "formats/TrackContent.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlNames.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/files/ElementFiles.h"
#include "view/files/MovedWaypoints.h"
#include "view/files/Saving.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/RouteDetail.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kWarningNotKept = 33006;
constexpr const char* kMoved = "moved";   // of the list of waypoints that were, see there
constexpr const char* kNote = "unsaved";  // the extension of the file that tells whose copy lies beside it

struct KeptCopies {
    struct Entry {
        RefElemento element;
        TStringNomFitx note, copy;
        ContentState state = 0;  // that the copy holds
    };
    // Of what this run has put back, and of what can't save itself. They stay until the changes are saved,
    // given up or kept anew.
    std::vector<Entry> entries;
    std::vector<Entry> final;          // written as the program ends
    bool photosWait = false;           // for their disk
    std::unique_ptr<FolderLock> mine;  // the changes go to one copy of the program
};

struct Note {
    struct Member {
        TTipoObjetoGPS kind = OBJ_None;
        bool visible = true;
        DString name;
        TStringNomFitx copy;  // a map has none: that of the file stays
    };

    TTipoObjetoGPS kind = OBJ_None;
    bool asks = false;          // for a name, when it is saved
    TStringNomFitx copy, file;  // without a copy the changes are lost
    DString stamp;  // of the file as the changes know it: others may have saved into it before or since
    std::vector<Member> members;  // of a set, whose copy is the note itself, or the layers of a map
};

TStringNomFitx Folder() {
    TStringNomFitx folder("unsaved");
    folder.Set_Path_AppData();
    return folder;
}

// The disk may be full at the end. What this has taken is free then: for the copies, or at least for notes of
// what is lost.
std::string Reserve() {
    TStringNomFitx name("unsaved.reserve");
    name.Set_Path_AppData();
    return DiskPath(name);
}

void TakeReserve() {
    constexpr size_t kBytes = 1 << 20;
    std::error_code missing;
    if (std::filesystem::file_size(Reserve(), missing) != kBytes)
        std::ofstream(Reserve(), std::ios::binary) << std::string(kBytes, ' ');
}

VectorP<TElementoGPS> MembersOf(TElementoGPS& set) {
    VectorP<TElementoGPS> members(10, 10, false);
    set.ObtenHijos_Adv(members, nullptr);
    return members;
}

// The map on which lines were drawn. A shapefile takes them at once, unless it can't be written.
TMapaVectorial* DrawnOn(const TElementoGPS& e) {
    const auto* const map = dynamic_cast<const TMapa*>(&e);
    auto* const vectors = map ? dynamic_cast<TMapaVectorial*>(map->vectorMap.get()) : nullptr;
    return vectors && vectors->Modificado() ? vectors : nullptr;
}

// A map whose own file only tells where its pictures lie, as of one that was calibrated, or still is, or is
// made of several, and doesn't say so yet.
TMapa* PutTogether(TElementoGPS& e) {
    auto* const map = dynamic_cast<TMapa*>(&e);
    if (!map || map->vectorMap || map->calibrationMode) return nullptr;
    const bool placed = map->points.Numero() &&
                        TFitxUtils::Verifica_Existencia_Archivo(map->Pon_Path_Archivo_Mapa(map->imageFile));
    return (placed || map->HasSubMaps()) &&
                   (map->Modificado() || !TFitxUtils::Verifica_Existencia_Archivo(map->nombre))
               ? map
               : nullptr;
}

// No copy could hold them.
bool AreChangesLost(TElementoGPS& e) {
    return e.Tipo() == OBJ_Map ? !DrawnOn(e) && !PutTogether(e) : e.Tipo() == OBJ_ElevationModel;
}

TDatosMovilMovingMap* RecorderOf(const TElementoGPS& e) {
    const auto* const track = dynamic_cast<const TVolGPS*>(&e);
    return track ? RecorderOf(*track) : nullptr;
}

// Also what saves itself: its file may not hold all of it, or its disk be full, read-only or gone.
bool NeedsCopy(TElementoGPS& e) {
    if (e.Tipo() == OBJ_ElementSet || e.Tipo() == OBJ_Photo || DrawnOn(e) || PutTogether(e)) return true;
    if (e.Tipo() != OBJ_Track && e.Tipo() != OBJ_Route && e.Tipo() != OBJ_WaypointFile) return false;
    if (TDatosMovilMovingMap* const recorder = RecorderOf(e))
        return !recorder->SaveRecording() || e.Modificado();
    const auto* const track = dynamic_cast<const TVolGPS*>(&e);
    return !track || !(track->en_vivo || track->Vuelo_De_Libro());
}

bool WriteDrawn(TMapaVectorial& vectors, TStringNomFitx& copy, DString& error) {
    const TStringNomFitx own = vectors.nombre;
    const bool asks = vectors.bits.nuevo;
    copy.Cambia_Ext("mpv");
    const bool written = vectors.GravateComo(copy, error, nullptr, nullptr);
    vectors.nombre = own;
    vectors.bits.nuevo = asks;
    vectors.bits.modificado = true;
    return written;
}

bool WriteMapFile(TMapa& map, TStringNomFitx& copy, DString& error) {
    map.MakeNamesAbsolute();
    const TStringNomFitx own = map.nombre;
    copy.Cambia_Ext("IMP");
    const bool written = map.GravateComo_IMP2(copy, error);
    map.nombre = own;
    map.TeModifique();
    return written;
}

bool WriteAnyCopy(TElementoGPS& e, TStringNomFitx& copy, bool& whole, DString& error) {
    if (TMapaVectorial* const vectors = DrawnOn(e)) return WriteDrawn(*vectors, copy, error);
    if (TMapa* const map = PutTogether(e)) return WriteMapFile(*map, copy, error);
    if (const auto* const photo = dynamic_cast<const TFoto*>(&e)) {
        copy.Cambia_Ext("jpg");
        return photo->WriteChanges(copy, error);
    }
    return WriteCopy(e, copy, whole, error);
}

// Each has a copy of its own: one GPX file would make one list of several, and none of an empty one.
bool WriteMembers(TElementoGPS& set, Note& note, DString& error) {
    TBalizas around;  // holds what stands around them in their file
    VectorP<TElementoGPS> members = MembersOf(set);
    for (const TElementoGPS& member : members) {
        const auto* const line = dynamic_cast<const TBalizasBase*>(&member);
        const TItemXML* const document = line ? KeptGpx(*line, "gpx") : nullptr;
        if (document && !KeptGpx(around, "gpx")) KeepGpx(around, *document);
    }
    for (TElementoGPS& member : members) {
        Note::Member& kept =
            note.members.emplace_back(member.Tipo(), bool(member.bits.visible), member.nombre);
        if (kept.kind == OBJ_Map) continue;
        kept.copy = DString(note.copy) << "." << int(note.members.size()) << ".gpx";
        if (!WriteGpxCopy(member, &around, kept.copy, error)) return false;
    }
    return true;
}

bool WriteNote(const TStringNomFitx& name, const Note& note, DString& error) {
    RecordText text;
    text << int(note.kind) << "\n"
         << int(note.asks) << "\n"
         << note.copy.nom_fitx_ext().View() << "\n"
         << note.file.View() << "\n"
         << note.stamp.View() << "\n";
    for (const Note::Member& member : note.members) {
        text << int(member.kind) << "\n" << int(member.visible) << "\n";
        text.OneLine(member.name.View()) << "\n" << member.copy.nom_fitx_ext().View() << "\n";
    }
    return SaveFile(name, kWritePlainText, error, [&](TFicheroZKV& f) { return text.WriteTo(f); });
}

bool WriteNoteOfLoss(const TElementoGPS& e, const TStringNomFitx& name, DString& error) {
    return WriteNote(name, {e.Tipo(), false, {}, e.nombre, {}, {}}, error);
}

// `number`: of the copies that are written together.
KeptCopies::Entry NewEntry(TElementoGPS& e, int& number) {
    TStringNomFitx name = Folder();
    TFitxUtils::Verifica_Existencia_Carpeta(name, true);
    do (name = Folder()) << "/" << int(getpid()) << "-" << number++ << "." << kNote;
    while (TFitxUtils::Verifica_Existencia_Archivo(name));
    return {&e, name, {}, StateOf(e)};
}

bool Keep(TVisor_VarnoGPS& view, KeptCopies::Entry& entry, DString& error) {
    TElementoGPS& e = *entry.element;
    bool whole = true;
    entry.copy = entry.note;
    Note note{e.Tipo(), bool(e.bits.nuevo), entry.note, {}, {}, {}};
    if (!(e.Tipo() == OBJ_ElementSet ? WriteMembers(e, note, error)
                                     : WriteAnyCopy(e, entry.copy, whole, error)))
        return false;
    note.copy = entry.copy;
    if (entry.copy.es_extension("IMP"))
        for (const TElementoGPS& layer : MembersOf(e))
            note.members.emplace_back(layer.Tipo(), true, layer.nombre);
    // The rest of it may be there again at the next start.
    note.file = whole ? e.nombre : UnusedName(view, e.nombre);
    note.stamp = FileStamps::Note(note.file);
    return WriteNote(entry.note, note, error);
}

bool ReadNote(const TStringNomFitx& name, Note& note) {
    TFicheroZKV file;
    DString kind, asks, copy, whose;
    if (!file.Abre(name, kReadText) || !file.get_linea_CR(kind) || !file.get_linea_CR(asks) ||
        !file.get_linea_CR(copy) || !file.get_linea_CR(whose) || !whose.strlen())
        return false;
    note = {TTipoObjetoGPS(kind.atoi()), asks.atoi() != 0, {}, whose, {}, {}};
    Config->Decodifica_MacrosVarnoGPS(note.file);
    file.get_linea_CR(note.stamp);
    if (!copy.strlen()) return true;
    const auto inFolder = [](const DString& own) { return Folder() << "/" << own; };
    note.copy = inFolder(copy);
    for (DString visible, name; file.get_linea_CR(kind) && file.get_linea_CR(visible) &&
                                file.get_linea_CR(name) && file.get_linea_CR(copy);)
        note.members.emplace_back(TTipoObjetoGPS(kind.atoi()), visible.atoi() != 0, name, inFolder(copy));
    if (note.kind == OBJ_ElementSet && note.copy.es_extension("gpx"))  // of an older version
        note.members.emplace_back(OBJ_Exchange, true, "", note.copy);
    return TFitxUtils::Verifica_Existencia_Archivo(note.copy);
}

void Delete(const KeptCopies::Entry& entry) {
    TFitxUtils::Delete_File(entry.note);
    if (!entry.copy.strlen()) return;
    TFitxUtils::Delete_File(entry.copy);
    // Of a drawn map its table, of a set its members.
    for (TIteradorFitx more(DString(entry.copy) << ".*"); more.Siguiente();) TFitxUtils::Delete_File(more);
}

// What its copy doesn't tell, as that is in a format of the program's own.
void TakeWhatOnlyFileTells(TElementoGPS& changed, const TElementoGPS& file) {
    const auto take = [&]<class Holder, class Value>(Value Holder::*member) {
        auto* const to = dynamic_cast<Holder*>(&changed);
        const auto* const from = dynamic_cast<const Holder*>(&file);
        if (to && from) to->*member = from->*member;
    };
    take(&TBalizas::readFromOzi);
    take(&TRuta::readFromOzi);
    take(&TVolGPS::ozi_atributos);
}

TElementoGPS* OpenFile(TVisor_VarnoGPS& view, const TStringNomFitx& name) {
    TElementoGPS* const open = view.Busca_Elemento_GPS_nom(name);
    if (open) return open;
    TElementoGPS* const file = view.Abre_Archivo(name, nullptr, "/passive");
    view.Datos().Balizas().WasOpened(file);
    return file;
}

// As the list for new waypoints is at each start.
bool IsOpenAndEmpty(TVisor_VarnoGPS& view, const TStringNomFitx& name) {
    const TElementoGPS* const open = view.Busca_Elemento_GPS_nom(name);
    return open && open->Tipo() == OBJ_WaypointFile && !open->Numero();
}

// Another program may have made something else of it.
bool IsStillOne(TVisor_VarnoGPS& view, const Note& note) {
    const TElementoGPS* const file = OpenFile(view, note.file);
    return file && file->Tipo() == note.kind;
}

// Each to the nearest free point, however far: they hung on this track. For copies of an older version, which
// don't tell their points.
void AttachListed(TVolGPS& track, const TBalizas& waypoints) {
    for (int i = 0; i < waypoints.Numero(); i++) {
        const int nearest = NearestPoint(track, waypoints[i].Coord, INFINITY,
                                         [&](int k) { return !StoredWaypoint(track.puntos[k]); });
        if (nearest < 0) continue;
        track.puntos[nearest].Asocia_Baliza(waypoints[i]);
        KeepListing(track.puntos[nearest], waypoints[i], i);
    }
    track.TeModifique();
}

// A GPX file lists waypoints apart from its track; here all of them hang on its points.
std::unique_ptr<TElementoGPS> ReadChanged(TTipoObjetoGPS kind, const TStringNomFitx& copy, DString& error) {
    const bool listsWaypoints = kind == OBJ_Track && copy.es_extension("gpx");
    VectorP<TElementoGPS> read;
    if (!ReadFile(listsWaypoints ? OBJ_Exchange : kind, copy, nullptr, read, error, nullptr)) return nullptr;
    std::unique_ptr<TElementoGPS> changed;
    for (TElementoGPS& e : read)
        if (!changed && e.Tipo() == kind) changed.reset(&e);
    if (!changed) return nullptr;
    read.EliminaP_sinDelete(changed.get());
    if (listsWaypoints)
        for (const TElementoGPS& list : read)
            if (const auto* const waypoints = dynamic_cast<const TBalizas*>(&list))
                AttachListed(static_cast<TVolGPS&>(*changed), *waypoints);
    return changed;
}

// Which a line without a name of its own has in there.
void ForgetNameOfCopy(TElementoGPS& file, const TStringNomFitx& copy) {
    auto* const line = dynamic_cast<TBalizasBase*>(&file);
    if (line && GivenGpxName(*line, copy) == NameForFile(copy)) ForgetGpxName(*line);
}

// Not by ChangeElement: whether the signature of a flight may go the user has said before.
void PutBack(TVisor_VarnoGPS& view, TElementoGPS& file, TElementoGPS& changed, const TStringNomFitx& copy) {
    const TStringNomFitx name = file.nombre;
    // Only a copy in the file's own format tells whether it is still signed.
    const bool mayBeSigned =
        file.Tipo_Firma() == TVolGPS::kForeignSignature && !copy.es_extension(name.extension());
    const bool asks = file.bits.nuevo || file.EsSoloLectura() || mayBeSigned;
    TElementoGPS::TParamsClonate cloning{changed.Tipo(), &file, true};
    changed.Clonate(cloning);
    file.nombre = name;
    file.bits.nuevo = asks;
    file.TeModifique();
    view.Modificado_Objetos(false, &file);
}

// Its own, if the file opens as another kind only because it was saved empty, or with one element left: then
// that is closed. What others have made of it stays.
TStringNomFitx FreeName(TVisor_VarnoGPS& view, const Note& note) {
    TElementoGPS* const file = view.Busca_Elemento_GPS_nom(note.file);
    if (!file || file->Tipo() == note.kind || file->Modificado() || FileStamps::Note(note.file) != note.stamp)
        return UnusedName(view, NameOffPhone(note.file));
    if (auto out = view.Tool<Removals>().TakeOut(*file)) view.PostDeleteElem(*out.release());
    return note.file;
}

bool ReadMember(const Note::Member& member, VectorP<TElementoGPS>& members) {
    VectorP<TElementoGPS> read;
    if (!ReadGpxCopy(member.kind, member.copy, read)) return false;
    for (TElementoGPS& e : read) {
        if (e.Tipo() == member.kind) e.nombre = member.name;
        e.bits.visible = member.visible;
        members.Anyade(e);
    }
    read.Vacia(false);
    return true;
}

void TakeMaps(TConjuntoElemsGPS& set, const Note& note, VectorP<TElementoGPS>& members) {
    VectorP<TElementoGPS> former = MembersOf(set);
    for (int position = 0; const Note::Member& member : note.members) {
        for (TElementoGPS& e : former) {
            if (member.kind != OBJ_Map || e.Tipo() != OBJ_Map || e.nombre != member.name) continue;
            former.EliminaP_sinDelete(&e);
            set.Saca_Hijo(e);
            members.Anyade(e, std::min(position, members.Numero()));
            break;
        }
        position++;
    }
}

TElementoGPS* PutBackSet(TVisor_VarnoGPS& view, const Note& note, bool intoFile) {
    VectorP<TElementoGPS> members;
    for (const Note::Member& member : note.members)
        if (member.kind != OBJ_Map && !ReadMember(member, members)) return nullptr;
    TElementoGPS* file = intoFile ? OpenFile(view, note.file) : nullptr;
    if (auto* const set = dynamic_cast<TConjuntoElemsGPS*>(file)) {
        TakeMaps(*set, note, members);
        set->InsertaElems(members);
    } else {
        DString error;
        const TStringNomFitx name = FreeName(view, note);
        file = view.Datos().AddReadFile(OBJ_Exchange, name, nullptr, members, error);
        if (file) file->bits.nuevo = !TFitxUtils::Verifica_Existencia_Archivo(name);
    }
    if (!file) return nullptr;
    file->TeModifique();
    view.Modificado_Objetos(false, file);
    return file;
}

// The lines take the place of those that the map's file holds. A shapefile, which could not be written, stays
// as it is, with the changed map beside it.
TElementoGPS* PutBackDrawn(TVisor_VarnoGPS& view, const Note& note, bool intoFile) {
    DString error;
    const bool replaces = intoFile && !note.file.es_extension("shp");
    auto* const map = replaces ? dynamic_cast<TMapa*>(OpenFile(view, note.file)) : nullptr;
    if (!map || !dynamic_cast<TMapaVectorial*>(map->vectorMap.get())) {
        auto fresh = std::make_unique<TMapa>();
        if (!fresh->LeeTot(note.copy, nullptr)) return nullptr;
        TStringNomFitx wanted = note.file;
        wanted.Cambia_Ext("mpv");
        fresh->nombre = fresh->vectorFile = fresh->vectorMap->nombre = UnusedName(view, wanted);
        return AddNewFile(view, std::move(fresh));
    }
    auto vectors = std::make_unique<TMapaVectorial>(map);
    if (!vectors->Lee(note.copy, error, nullptr)) return nullptr;
    vectors->nombre = map->vectorMap->nombre;
    vectors->bits.nuevo = map->vectorMap->bits.nuevo;
    map->vectorMap = std::move(vectors);
    if (!map->imageFile.strlen()) map->Set_Extremos_Mapa_Vectorial();
    map->vectorMap->TeModifique();
    view.Modificado_Objetos(false, map);
    return map;
}

TElementoGPS* PutBackMapFile(TVisor_VarnoGPS& view, const Note& note, bool intoFile) {
    auto map = std::make_unique<TMapa>();
    if (!map->LeeTot(note.copy, nullptr)) return nullptr;
    map->MakeNamesAbsolute();
    auto* const file = intoFile ? dynamic_cast<TMapa*>(OpenFile(view, note.file)) : nullptr;
    map->nombre = file ? note.file : UnusedName(view, note.file);
    if (!file) return AddNewFile(view, std::move(map));

    // It looks as the workspace has left it, and lies there.
    TCjtoCharts& maps = view.Datos().Mapas();
    TMapa* const primary = maps.Primario();
    const bool isPrimary = file == primary;
    const auto above = std::ranges::find(maps.DisplayOrder(), file) - maps.DisplayOrder().begin();
    map->bits.visible = file->bits.visible;
    map->backdrop = file->backdrop;
    map->opacity = file->opacity;
    map->RecalcTransparente();
    if (auto out = view.Tool<Removals>().TakeOut(*file)) view.PostDeleteElem(*out.release());
    auto* const added = static_cast<TMapa*>(AddNamedFile(view, std::move(map)));
    if (!added) return nullptr;
    maps.Desplaza_Orden_hijo(added, int(above));
    maps.Set_Primario(isPrimary ? added : primary);
    added->bits.nuevo = false;
    return added;
}

TElementoGPS* PutBackPhoto(TVisor_VarnoGPS& view, const Note& note, bool intoFile) {
    DString error;
    auto* const photo = intoFile ? dynamic_cast<TFoto*>(OpenFile(view, note.file)) : nullptr;
    if (!photo || !photo->TakeChanges(note.copy, error)) return nullptr;
    view.Modificado_Objetos(false, photo);
    return photo;
}

TElementoGPS* AddAsNew(TVisor_VarnoGPS& view, const Note& note) {
    DString error;
    std::unique_ptr<TElementoGPS> file = ReadChanged(note.kind, note.copy, error);
    if (!file) return nullptr;
    if (const TElementoGPS* const first = view.Busca_Elemento_GPS_nom(note.file))
        TakeWhatOnlyFileTells(*file, *first);
    file->nombre = FreeName(view, note);
    TElementoGPS* const added = AddNamedFile(view, std::move(file));
    if (added) added->bits.nuevo = !TFitxUtils::Verifica_Existencia_Archivo(added->nombre);
    return added;
}

TElementoGPS* PutBackLine(TVisor_VarnoGPS& view, const Note& note) {
    TElementoGPS* const file = OpenFile(view, note.file);
    if (file) TakeChangesFrom(view, *file, note.copy);
    return file;
}

// The copy holds only what was changed of a picture, or which maps were put together, and one of them is on a
// card or disk that isn't plugged in.
bool WaitsForItsDisk(const Note& note) {
    const auto isAway = [](const TStringNomFitx& file) {
        std::error_code missing;  // the folder of some disks stays, but empty
        return file.Path_Absoluto() &&
               (std::filesystem::is_empty(DiskPath(file.npath()), missing) || missing);
    };
    return (note.kind == OBJ_Photo || note.copy.es_extension("IMP")) &&
           (isAway(note.file) ||
            std::ranges::any_of(note.members, [&](const Note::Member& layer) { return isAway(layer.name); }));
}

}  // namespace

bool IsNewerThanCopy(TVisor_VarnoGPS& view, const TElementoGPS& changed, const TStringNomFitx& file) {
    const auto written = [](const TStringNomFitx& name) {
        std::error_code missing;
        return std::filesystem::last_write_time(DiskPath(name), missing);
    };
    return std::ranges::any_of(view.Tool<KeptCopies>().entries, [&](const auto& entry) {
        return entry.element == &changed && written(file) > written(entry.copy);
    });
}

void TakeChangesFrom(TVisor_VarnoGPS& view, TElementoGPS& changed, const TStringNomFitx& copy) {
    const TUndoEditElementoGPS::Unnoticed unnoticed(view.Datos().undo);
    DString error;
    const std::unique_ptr<TElementoGPS> read = ReadChanged(changed.Tipo(), copy, error);
    if (!read) return view.ShowError(error);
    if (auto* const track = dynamic_cast<TVolGPS*>(read.get()); track && !track->SoportaCategorias())
        GuessActivity(*track, copy);  // as of every track that is opened
    TakeWhatOnlyFileTells(*read, changed);
    PutBack(view, changed, *read, copy);
}

void KeepUnsavedChanges(TVisor_VarnoGPS& view) {
    std::error_code missing;
    std::filesystem::remove(Reserve(), missing);
    TMapa* const map = view.Datos().Mapas().Primario();  // maybe being calibrated, and alone until then
    BringBackChanged(view);
    view.Tool<MovedWaypoints>().Settle();  // before copies are written
    VectorP<TElementoGPS> changed(10, 10, false);
    view.Datos().Obten_Modificados(changed);
    if (map && PutTogether(*map) && !map->Modificado()) changed.Anyade(*map);
    // The disk of a recording may hang.
    std::vector<TElementoGPS*> recordingsLast;
    for (TElementoGPS& e : changed) {
        recordingsLast.push_back(&e);
        const bool isSet = e.Tipo() == OBJ_ElementSet;
        if (!isSet && !PutTogether(e)) continue;
        for (TElementoGPS& member : MembersOf(e))  // the copy of a map only names its layers
            if (isSet ? member.Tipo() == OBJ_Map && member.Modificado() : DrawnOn(member) != nullptr)
                recordingsLast.push_back(&member);
    }
    std::ranges::stable_partition(recordingsLast, [](const TElementoGPS* e) { return !RecorderOf(*e); });
    // They are written anew, and stay when the program closes its files.
    KeptCopies& copies = view.Tool<KeptCopies>();
    auto former = std::exchange(copies.entries, {});
    for (int n = 1; TElementoGPS* const e : recordingsLast) {
        const bool lost = AreChangesLost(*e);
        if ((!lost && !NeedsCopy(*e)) || GoesWithNavigation(view, *e)) continue;
        DetailWhole(view, *e);
        KeptCopies::Entry entry = NewEntry(*e, n);
        DString error;
        if (!lost && Keep(view, entry, error)) {
            copies.final.push_back(entry);
            continue;
        }
        if (!lost) Warning_VarnoGPS(kWarningNotKept, error, 1), Delete(entry);
        // A former copy has to do. Without one the next start tells of the loss.
        if (!std::erase_if(former, [e](const auto& old) { return old.element == e && old.copy.strlen(); }))
            WriteNoteOfLoss(*e, entry.note, error);
    }
    for (const auto& entry : former) Delete(entry);
    view.Tool<MovedWaypoints>().Keep(Folder() << "/" << int(getpid()) << "." << kMoved);
}

void KeepWhatCannotSaveItself(TVisor_VarnoGPS& view) {
    KeptCopies& copies = view.Tool<KeptCopies>();
    VectorP<TElementoGPS> changed(10, 10, false);
    view.Datos().GetElemParaGuardar(changed);
    for (int n = 1; TElementoGPS & e : changed) {
        const auto former =
            std::ranges::find_if(copies.entries, [&](const auto& old) { return old.element == &e; });
        const bool known = former != copies.entries.end();
        if (!e.bits.autoguardar || (known && former->state == StateOf(e))) continue;
        KeptCopies::Entry entry = NewEntry(e, n);
        if (!copies.mine) copies.mine = FolderLock::TryLock(Folder());
        if (!copies.mine) return;  // another copy of the program would take it for that of a former run
        if (DString error; !Keep(view, entry, error)) {
            Warning_VarnoGPS(kWarningNotKept, error, 1);
            Delete(entry);
        } else if (known) {
            Delete(std::exchange(*former, entry));
        } else {
            copies.entries.push_back(entry);
        }
    }
}

void SaveWhatSavesItself(TVisor_VarnoGPS& view) {
    // A copy may hold more by now than what is open, such as the waypoint of a dialog that was cancelled.
    auto copies = std::exchange(view.Tool<KeptCopies>().final, {});
    std::erase_if(copies,
                  [](const auto& entry) { return !entry.element || StateOf(*entry.element) != entry.state; });
    view.Guarda_Elementos_autoguardar();
    for (const auto& entry : copies)
        if (entry.element && !entry.element->Modificado()) Delete(entry);
    // What was saved here is no change by others.
    for (TIteradorFitx name(DString(Folder()) << "/" << int(getpid()) << "-*." << kNote); name.Siguiente();) {
        Note note;
        if (!ReadNote(name, note)) continue;
        note.stamp = FileStamps::Note(note.file);
        DString ignored;  // then saving asks once too often
        WriteNote(name, note, ignored);
    }
}

static void PutBackAll(TVisor_VarnoGPS& view, bool onlyOpenPhotos) {
    KeptCopies& returned = view.Tool<KeptCopies>();
    if (!TFitxUtils::Verifica_Existencia_Carpeta(Folder())) return;
    if (!returned.mine) returned.mine = FolderLock::TryLock(Folder());
    if (!returned.mine) return;
    const TUndoEditElementoGPS::Unnoticed unnoticed(view.Datos().undo);
    const RefElemento selected = view.GetObjetoSeleccionado();
    const size_t before = returned.entries.size();
    bool photosWait = false;
    std::vector<DString> lost;
    for (TIteradorFitx name(DString(Folder()) << "/*." << kNote); name.Siguiente();) {
        Note note;
        if (!ReadNote(name, note)) continue;
        if (onlyOpenPhotos) {
            const bool isBack = std::ranges::any_of(
                returned.entries, [&](const auto& entry) { return entry.note.View() == name.View(); });
            if (note.kind != OBJ_Photo || !note.copy.strlen() || isBack) continue;
            if (!view.Busca_Elemento_GPS_nom(note.file)) {
                photosWait = true;
                continue;
            }
        }
        if (!note.copy.strlen()) {
            lost.push_back(FriendlyNameFitx(note.file));
            Delete({nullptr, name, {}});
            continue;
        }
        if (WaitsForItsDisk(note)) {
            photosWait |= note.kind == OBJ_Photo;
            continue;
        }
        const bool exists = TFitxUtils::Verifica_Existencia_Archivo(note.file);
        // Two copies of the program may have changed the same file: the later change is a file of its own.
        const bool first = (exists || IsOpenAndEmpty(view, note.file)) &&
                           std::ranges::none_of(returned.entries, [&](const auto& entry) {
                               return entry.element && entry.element->nombre == note.file;
                           });
        TElementoGPS* const file = note.kind == OBJ_ElementSet       ? PutBackSet(view, note, first)
                                   : note.copy.es_extension("IMP")   ? PutBackMapFile(view, note, first)
                                   : note.kind == OBJ_Map            ? PutBackDrawn(view, note, first)
                                   : note.kind == OBJ_Photo          ? PutBackPhoto(view, note, first)
                                   : first && IsStillOne(view, note) ? PutBackLine(view, note)
                                                                     : AddAsNew(view, note);
        if (!file || !file->Modificado()) {
            // What can't be read stays there, but isn't tried again.
            if (!file || !file->EsSoloLectura()) {
                lost.push_back(FriendlyNameFitx(note.file));
                Delete({nullptr, name, {}});
            }
            continue;
        }
        if (note.asks) file->bits.nuevo = true;
        ForgetNameOfCopy(*file, note.copy);
        if (file->nombre == note.file) FileStamps::Recall(note.file, note.stamp);
        returned.entries.push_back({file, name, note.copy, StateOf(*file)});
    }
    returned.photosWait = photosWait;
    if (returned.entries.size() > before) view.SetObjetoSeleccionado(selected, -1, true);
    // "The session ended before these files were saved...."
    if (!lost.empty()) ShowMessage(DString(PtrIdiomaDef->DudazUZI[20815]) << FirstLines(lost), MB_Warning);
}

void PutBackUnsavedChanges(TVisor_VarnoGPS& view) {
    TakeReserve();
    PutBackAll(view, false);
    if (!view.Tool<KeptCopies>().mine) return;
    for (TIteradorFitx list(DString(Folder()) << "/*." << kMoved); list.Siguiente();)
        view.Tool<MovedWaypoints>().TakeUp(list);
}

void PutBackWaitingPhotos(TVisor_VarnoGPS& view) {
    if (view.Tool<KeptCopies>().photosWait) PutBackAll(view, true);
}

void DropSavedCopies(TVisor_VarnoGPS& view) {
    std::erase_if(view.Tool<KeptCopies>().entries, [](const KeptCopies::Entry& entry) {
        if (entry.element && entry.element->Modificado()) return false;
        Delete(entry);
        return true;
    });
}
