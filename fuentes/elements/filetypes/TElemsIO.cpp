/*
 * Opens, saves and copies files, with the questions, messages and progress that belong to it.
 * Apart from CSV exports, a single save ends in Guarda_Elemento_Directo and a list saved in one go
 * in Guarda_Elementos_Dir; both run func_guardar as a slow process, which writes through SaveOne.
 * Guarda_Elemento goes by SaveInOwnFile, which turns to Guarda_Elemento_Como when the element's
 * own file won't do. A failure is shown to the user, or lands in reasonTaker while SaveEach
 * gathers the reasons. Opening leads through Abre_Elemento to the element's LeeEx.
 */
#include "elements/filetypes/TElemsIO.h"

#include <cerrno>
#include <cstring>
#include <map>
#include <utility>

#include "base/CarefulQuestion.h"
#include "base/ErrorTexts.h"
#include "base/Meanwhile.h"
#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/EachOf.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/LinksBeside.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/filetypes/PartedFiles.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/ContentStates.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "vcl/dialogs/MessageBox.h"

TElemsIO ElemsIO;

// Gets why the next file can't be saved, instead of the user.
static thread_local DString* reasonTaker = nullptr;

static DString WithName(const char* format, const TStringNomFitx& name) {
    DString t = format;
    t.Sustituye("%s", name);
    return t;
}

DString FriendlyNameFitx(const TStringNomFitx& name) { return name; }

// ---- Messages

int TElemsIO::MessageBoxIO(const char* text, const char* title, int flags) {
    // With nobody there to answer, Cancel is the reply, so Guarda_Elemento_Como gives up instead
    // of writing something poorer.
    if (Unattended::Now()) return ANSWER_Cancel;
    if (message_) return message_(text, title, flags);
    static bool showing = false;
    // One box at a time: a call that comes while another is open gets 1 at once, and its text
    // isn't shown.
    if (showing) return 1;
    const Meanwhile noOther(showing, true);
    return Application_MessageBox(text, title, flags);
}

void TElemsIO::MessageBoxIO2(bool ok, const DString& error) {
    // Success is silent unless the text is a note. A failure without a text is silent, too.
    if (!error.strlen() || (ok && !IsNote(error))) return;
    MessageBoxIO(ok ? NoteText(error) : error.c_str(), PtrIdiomaDef->ProgramName(), ok ? 64 : 16);
}

void TElemsIO::MessageBoxIO_Warning(const char* text, const char* title) {
    MessageBoxIO(NoteText(text), title, MB_Information);
}

// ---- Questions

ETipoArchivo TElemsIO::Tipo_Archivo_Elemento(TElementoGPS& e) {
    switch (e.Tipo()) {
        case OBJ_Track:
            return TA_Vuelos;
        case OBJ_Route:
            return TA_Rutas;
        case OBJ_Waypoint:
        case OBJ_Polyline:
        case OBJ_PolylineSet:
            return TA_Scripts;
        case OBJ_WaypointFile:
            return TA_Balizas;
        case OBJ_ElevationModel:
            // The name decides between the two kinds here, and likewise for maps below, so the
            // dialog depends on the extension that the element has now.
            return e.nombre.es_extension("3DR") ? TA_Relieve3DR : TA_RelievesDEM;
        case OBJ_Map:
            return e.nombre.es_extension("MPV") || e.nombre.es_extension("ZNA") ? TA_MapasVectoriales
                                                                                : TA_Mapas;
        case OBJ_Polar:
            return TA_Polares;
        case OBJ_VectorMap:
            return TA_MapasVectoriales;
        case OBJ_Dem:
            return TA_RelievesDEM;
        case OBJ_LayerList:
            return TA_Capas;
        case OBJ_Photo:
            return TA_Fotos;
        case OBJ_ImportScheme:
            return TA_Esquemas;
        case OBJ_ElementSet:
            return TA_PerfilesGPX;
        case OBJ_Multiple: {
            VectorP<TElementoGPS> children(10, 10, false);
            e.ObtenHijos_Adv(children, nullptr);
            // Several elements go by the first child, which may itself be a group; an empty group
            // has no type.
            return children.Existe(0) ? Tipo_Archivo_Elemento(children[0]) : TA_None;
        }
        default:
            return TA_None;
    }
}

void TElemsIO::Titulo_Guardar(const TElementoGPS& e, DString& title) {
    if (e.Tipo() == OBJ_WaypointFile) title = PtrIdiomaDef->Menu[16];  // "Save waypoints as"
    if (e.Tipo() == OBJ_Map) title = PtrIdiomaDef->Mapas[17];          // "Save map as"
    if (e.Tipo() == OBJ_Track) title = PtrIdiomaDef->Vuelos[8];        // "Save track as"
    if (e.Tipo() == OBJ_Route) title = PtrIdiomaDef->Menu[2866];       // "Save the route as..."
    // A title that was handed in stays for the types not named above; only an empty one gets the
    // general text.
    if (!title.strlen()) title = PtrIdiomaDef->Menu[2581];             // "Save the file"
    // The texts come from menu entries, so what belongs to a menu is removed: "Save the route
    // as..." becomes "Save the route as".
    title.Elimina_Umpersand();
    title.Sustituye("...", "");
}

int TElemsIO::Pregunta_Guardar_Cambios(const TStringNomFitx& name, bool withNo) {
    DString t = WithName(PtrIdiomaDef->DudazUZI[52], name);  // "%s has changes that are not saved."
    t << " " << PtrIdiomaDef->DudazUZI[8];                   // "Save them?"
    return MessageBoxIO(t, PtrIdiomaDef->ProgramName(), withNo ? 35 : 33);
}

// One UTM zone holds what lies around it. Across the 180th meridian an extent goes round the world.
static void FitZone(const TRectCoord& place) {
    constexpr double kWidestInUtm = 12;  // degrees
    // An element without positions leaves the projection as it was.
    if (!place.filled) return;
    double west, south, east, north;
    place.Exporta_LatLon84(west, south, east, north);
    // An extent from 10 to 25 degrees east is 15 wide and switches to degrees; one from 3 to 9
    // stays in UTM, with the zone taken from its middle.
    if (ProyeccionExport.Get_Proyeccion() == PROY_UTM && east - west > kWidestInUtm)
        ProyeccionExport.Set_Proyeccion(PROY_LatLon);
    ProyeccionExport.SetZonaOptima(place.Centro());
}

// A table doesn't tell its zone, and who reads it looks for degrees.
static void ProposeProjection(bool table) {
    static bool lastWasTable = false;
    // Two tables in a row keep the choice made for the first; a change from table to other files,
    // or back, clears projection and datum. It starts as if the last file had been no table.
    if (std::exchange(lastWasTable, table) != table) {  // what was chosen is for other files
        ProyeccionExport.Vacia();
        DatumExport = -1;
    }
    // Fills in only what is missing, so an earlier choice for the same sort of file stays.
    if (ProyeccionExport.Es_NULL()) ProyeccionExport.Set_Proyeccion(table ? PROY_LatLon : PROY_UTM);
}

static bool IsInSet(const TElementoGPS& e) {
    // Only a set that is a file counts: its name then stands for the element's own in IsOfOwnKind,
    // and "Save as" proposes a free name.
    return e.padre && e.padre->Tipo() == OBJ_ElementSet && e.padre->IsFile();
}

static bool IsLocked(const TStringNomFitx& file) {
    return TFitxUtils::Verifica_Existencia_Archivo(file) && IsReadOnly(DiskPath(file).c_str());
}

// Why its file can't be written, or 0: its folder has been renamed, or the disk unplugged. Or it is
// read-only, as mail programs leave what they open. A photo can't be saved elsewhere.
static int Obstacle(const TElementoGPS& e) {
    // A relative name tells no folder to check, and the name of a new element isn't yet that of
    // its file.
    if (e.Tipo() == OBJ_Photo || !e.nombre.Path_Absoluto() || e.bits.nuevo) return 0;
    // The folder is checked first, since in a missing one the file would merely seem unlocked. The
    // result is an errno value, which SaveInOwnFile turns into words with strerror.
    if (!TFitxUtils::Verifica_Existencia_Carpeta(e.nombre.npath())) return ENOENT;
    return IsLocked(e.nombre) ? EACCES : 0;
}

// An attachment that was opened from the mail program lies where a restart deletes it.
static TStringNomFitx NameToSaveAs(const TElementoGPS& e) {
    const TStringNomFitx name = e.Get_Nom_Guardar_Como();
    // Without its folder the name no longer points to the temporary place.
    return IsLocked(e.nombre) && !TFitxUtils::IsFilePermanentDisk(e.nombre) ? name.nom_fitx_ext() : name;
}

bool TElemsIO::Pregunta_Guardar_Como(TElementoGPS& e, TStringNomFitx& old, TStringNomFitx& fresh,
                                     ETipoArchivo type, const char* title, ESubtipoArchivo& subtype) {
    fresh = NameToSaveAs(e);
    if (type == TA_None) type = SaveDialogOf ? SaveDialogOf(e) : Tipo_Archivo_Elemento(e);
    // It may bear the name of the file in which it lies with others, or into which somebody else has written,
    // or which is damaged.
    if (IsInSet(e) || e.ReplacesOthersWork() || FileStamps::HasUnread(fresh)) {
        // UnusedName compares with the open elements below the root, so the outermost parent is
        // needed; `e` itself may keep its name.
        TElementoGPS* root = &e;
        while (root->padre) root = root->padre;
        fresh = UnusedName(*root, NameInDialog(type, fresh), &e);
    }
    DString t = title;
    if (!t.strlen()) Titulo_Guardar(e, t);
    if (!Get_Nombre_Archivo(type, fresh, GNA_Guardar, t, nullptr, nullptr, &subtype)) return false;
    // Where no ChooseProjection has been set, nobody is asked and the present projection is used.
    const bool asks = e.RequierePreguntarProy(fresh) && ChooseProjection;
    if (asks) ProposeProjection(fresh.es_extension("CSV"));
    TRectCoord place;
    e.Incre_Extremos(place);
    FitZone(place);  // also where the last choice is taken unasked
    if (asks) {
        // Declining the projection calls off the whole save; nothing has been written by then.
        if (!ChooseProjection(fresh, place, ProyeccionExport, DatumExport)) return false;
        ProyeccionExport.SetUnidadMetros(false);
        // Who reads it takes the published shift, even where the file tells another.
        if (fresh.es_extension("SHP")) DatumExport = Datums->ByRegion(DatumExport);
    }
    // Set only when all questions have been answered, so after false the caller can't rely on it.
    old = e.nombre;
    return true;
}

bool TElemsIO::Guarda_Elemento_Preguntando(TElementoGPS& e, bool) {
    // Nothing to save counts as success, so a caller that wants to close may go on.
    if (!e.Modificado()) return true;
    // Saved without a question, but only if it has a file already; a new one still asks, although
    // it saves itself.
    if (e.bits.autoguardar && !e.bits.nuevo) return Guarda_Elemento(e);
    const int answer = Pregunta_Guardar_Cambios(e.nombre, true);
    // The result tells whether the caller may go on: 1 and 6 save and pass on how that went, 2
    // gives false, and any other answer gives true with the changes unsaved.
    return answer == 1 || answer == 6 ? Guarda_Elemento(e) : answer != 2;
}

// ---- Saving

DString LossText(const TStringNomFitx& file, const DString& lost) {
    // "%s can't hold all of this. It would lose: %s."
    return DString().Dsprintf(PtrIdiomaDef->DudazUZI[20209], file.nom_fitx_ext().c_str(), lost.c_str());
}

// A part of a track or list is an export; so may a map be that is written smaller.
static bool IsOfOwnKind(const TElementoGPS& e, const TStringNomFitx& own, const TStringNomFitx& file) {
    const bool isInSet = IsInSet(e);
    // For an element in a set, the set's file sets the measure: from a set in "a.gpx", "b.gpx" is
    // of its own kind and "b.kml" is an export. A map, or a part that is neither a file nor in
    // such a set, passes only with exactly its own name.
    const TStringNomFitx& holder = isInSet ? e.padre->nombre : own;
    return file == own ||
           ((isInSet || e.IsFile()) && e.Tipo() != OBJ_Map && file.es_extension(holder.extension()));
}

static bool BecomesOwn(TElementoGPS& e, const TStringNomFitx& file) {
    // NombreElemNatural judges by the name that the element bears, so the new one is put in just
    // for that call and the old one is back before anything else looks at it.
    const TStringNomFitx own = std::exchange(e.nombre, file);
    const bool natural = e.NombreElemNatural();
    e.nombre = own;
    return natural || IsOfOwnKind(e, own, file);
}

// What its file lost when it was last saved. It has none of it any more, so it is asked about no more.
static std::string& LastLoss(TElementoGPS& e) {
    // An element that has not been saved yet gets an empty entry. That equals no result of LossIn,
    // which holds at least the line break.
    static std::map<ElementNumber, std::string> losses;
    return losses[NumberOfElement(&e)];
}

static std::string LossIn(const TStringNomFitx& file, const DString& lost) {
    // The file is part of the key, so the same loss in another file is reported again: "a.trk"
    // with "times" differs from "b.trk" with "times".
    return std::string(file.View()) + '\n' + lost.c_str();
}

int AskAboutLosses(TElementoGPS& e, const TStringNomFitx& file, const char* options) {
    // For a group, one element that takes the file as its own is enough to ask about everything
    // that would be lost.
    const bool anyKeepsIt =
        std::ranges::any_of(EachOf(e), [&](TElementoGPS* one) { return BecomesOwn(*one, file); });
    const DString files = PtrIdiomaDef->DudazUZI[20220];  // "attached files"
    const TStringNomFitx archive = ShownArchive ? ShownArchive(e) : TStringNomFitx();
    const bool leavesArchive = archive.strlen() && !(archive == file);
    DString lost = LostInFile(e, file, options);
    // Saving over the archive itself would lose the files inside it, so they join the list unless
    // the format's own losses name them already: "times" becomes "times, attached files".
    if (archive.strlen() && !leavesArchive && lost.strstr(files) < 0) lost.AddCommaSical(", "), lost << files;
    // For a mere export "times, attached files" shrinks to "attached files", and "times" alone to
    // nothing, so that no question comes up.
    if (!anyKeepsIt) lost = lost.strstr(files) < 0 ? DString() : files;
    // "Save it all the same?..."
    const int answer =
        !lost.strlen()
            ? int(ANSWER_Yes)
            : ElemsIO.MessageBoxIO(LossText(file, lost) << "\r\n"
                                                        << PtrIdiomaDef->DudazUZI[20210],
                                   PtrIdiomaDef->ProgramName(), MB_YesNoCancel | MB_Question | MB_NoFirst);
    // Told only after Yes, because the other answers don't write this file.
    if (answer == ANSWER_Yes && leavesArchive)  // "Pictures and other files inside %s aren't copied..."
        ElemsIO.MessageBoxIO(WithName(PtrIdiomaDef->DudazUZI[20244], archive.nom_fitx_ext()),
                             PtrIdiomaDef->ProgramName(), MB_Information);
    return answer;
}

// What it would lose beyond that.
static DString LostInOwnFile(TElementoGPS& e) {
    // That of a new element may be another's.
    const bool own =
        e.nombre.strlen() && (!e.bits.nuevo || TFitxUtils::Verifica_Existencia_Archivo(e.nombre));
    const DString lost = own ? LostInFile(e, e.nombre) : DString();
    // The same file with the same loss as after the last save has nothing more to lose, so the
    // answer is empty and SaveInOwnFile saves without a message.
    return LastLoss(e) == LossIn(e.nombre, lost) ? DString() : lost;
}

bool SaveInOwnFile(TElementoGPS& e) {
    const DString lost = LostInOwnFile(e);
    if (lost.strlen())  // "Please choose another name."
        ElemsIO.MessageBoxIO(LossText(e.nombre, lost) << "\r\n"
                                                      << PtrIdiomaDef->DudazUZI[20211],
                             PtrIdiomaDef->ProgramName(), MB_Information);
    const int obstacle = Obstacle(e);
    // The save isn't tried at all: the reason is shown first, and then the dialog opens for
    // another place.
    if (DString reason; obstacle) {
        TFicheroZKV::ComposeStringError(reason, TFicheroZKV::MF_Write, e.nombre);
        reason << ": " << std::strerror(obstacle);
        ElemsIO.MessageBoxIO(reason, PtrIdiomaDef->ProgramName(), MB_Information);
    }
    // A missing name or a new element leads to the dialog without a message, for there is nothing
    // to explain.
    if (lost.strlen() || !e.nombre.strlen() || e.bits.nuevo || obstacle)
        return ElemsIO.Guarda_Elemento_Como(e);
    // Held until the function returns, so the check for changes and the save both happen under the
    // lock. It may be null, and then the save goes on without it.
    const auto alone = e.bits.autoguardar ? WaitForFolder(e.nombre.npath()) : nullptr;
    if (e.bits.autoguardar) GiveWayToOthers(e);
    // Read after GiveWayToOthers, which may have changed the name, and copied, because saving can
    // change e.nombre while the parameter is still in use.
    return ElemsIO.Guarda_Elemento_Directo(TStringNomFitx(e.nombre), e);
}

namespace {
// Either `element` and `name` are set, or `list`; func_guardar looks at `element` first. It holds
// only pointers, so what they point to must outlive the run.
struct Saving {
    TElementoGPS* element;        // or null
    VectorP<TElementoGPS>* list;  // ... each under its own name
    const TStringNomFitx* name;
    const char* options;
};
}  // namespace

static bool SaveOne(TElementoGPS& e, const TStringNomFitx& name, DString& error, TMonitorProc* m,
                    const char* options) {
    if (e.bits.save_prohibido) {
        error = "datos.obj->bits.save_prohibido";
        return false;
    }
    // Kept for the export below, which has to leave the element as if nothing had been written.
    const TStringNomFitx old = e.nombre;
    const bool changed = e.bits.modificado, kNoName = e.bits.nuevo;
    // Locked while the links change, free during the long writing, and locked again before the
    // element is touched. It is declared before `links`, so `links` is destroyed first and puts
    // the links back while the lock is still held; swapping the two lines would break that.
    std::unique_lock change(ShownData);
    const LinksBeside links(e, name);
    change.unlock();
    const bool written = e.GravateComo(name, error, m, options);
    change.lock();
    if (!written) {
        // After a stop the reason stays empty, and SaveEach takes an empty reason for a
        // cancellation.
        if (!error.strlen() && !TMonitorProc::HayStop(m))  // not every writer says why
            TFicheroZKV::ComposeStringError(error, TFicheroZKV::MF_Write, name);
        // After a failure it no longer saves itself, so Guarda_Elemento_Preguntando asks about it
        // again.
        e.bits.autoguardar = false;
        return false;
    }
    // Taken after the writing, so that the program's own save isn't mistaken for a change by
    // somebody else.
    FileStamps::Remember(name);
    // A name that the writer has set itself stays. This comes before the next test, because
    // NombreElemNatural looks at the name.
    if (e.Tipo() != OBJ_Multiple && e.nombre == old) e.nombre = name;
    if (e.NombreElemNatural() || IsOfOwnKind(e, old, name)) return e.TeGuarde(), true;
    // An export: the element and its changes still belong to the old file.
    e.nombre = old;
    e.bits.modificado = changed;
    e.bits.nuevo = kNoName;
    return true;
}

static bool func_guardar(void* data, DString& error, TMonitorProc* m) {
    const auto& t = *static_cast<Saving*>(data);
    if (t.element) return SaveOne(*t.element, *t.name, error, m, t.options);
    DString errors, notes;
    bool ok = true;
    for (TElementoGPS& e : *t.list) {
        // What was saved before the stop stays saved; the messages gathered so far are dropped.
        if (TMonitorProc::HayStop(m)) return false;
        // Nobody can be asked in the middle of a list, so an element that would lose something
        // isn't written. Its loss is listed as an error, and the others are still saved.
        const DString lost = LostInFile(e, e.nombre, t.options);
        DString itsOwn = lost.strlen() ? LossText(e.nombre, lost) : DString();
        const bool saved = !lost.strlen() && SaveOne(e, TStringNomFitx(e.nombre), itsOwn, m, t.options);
        DString& all = saved ? notes : errors;
        ok &= saved;
        if (!itsOwn.strlen()) continue;
        all.AddCommaSical("\r\n");
        // The first text keeps its mark, by which MessageBoxIO2 knows the whole as a note; the
        // later ones are joined without theirs.
        all << (all.strlen() ? NoteText(itsOwn) : itsOwn.c_str());
    }
    // As soon as one element fails, the notes of the others give way to the errors.
    error = ok ? notes : errors;
    return ok;
}

// An empty element counts as saved, and no file is written for it.
bool TElemsIO::Guarda_Elemento(TElementoGPS& e) { return e.Es_Vacio() || SaveInOwnFile(e); }

// An open element that bears the new name shows it.
static void TellUnlessShown(const TElementoGPS& e, const TStringNomFitx& file) {
    if (TElemsIO::TellSaved && !(e.padre && e.nombre == file)) TElemsIO::TellSaved(file);
}

bool TElemsIO::Guarda_Elemento_Como(TElementoGPS& e, ETipoArchivo type) {
    for (;;) {
        TStringNomFitx old, fresh;
        ESubtipoArchivo subtype = ST_All;
        if (!Pregunta_Guardar_Como(e, old, fresh, type, nullptr, subtype)) return false;
        // CSV has a writer of its own, so the question about losses and Guarda_Elemento_Directo
        // are passed over.
        if (fresh.es_extension("CSV")) return ExportCsv(fresh, e) && (TellUnlessShown(e, fresh), true);

        DString options;
        // The writer learns the chosen subtype as text, such as "/subtipo=3".
        if (subtype != ST_All) options << "/subtipo=" << int(subtype);
        const int answer = AskAboutLosses(e, fresh, options);
        // No opens the dialog again with fresh names; anything else but Yes gives up.
        if (answer == ANSWER_No) continue;
        if (answer != ANSWER_Yes) return false;
        FileStamps::Remember(fresh);  // what is there may go
        GestionAdjutosSaveAs(e, old, fresh);
        // Added only now, so the losses are judged by the subtype alone.
        options << kFileWasChosen;
        if (!Guarda_Elemento_Directo(fresh, e, options)) return false;
        // A caller that asked for a particular type gets no notice. For a group the folder is told
        // instead of the file.
        if (type == TA_None) TellUnlessShown(e, e.Tipo() == OBJ_Multiple ? fresh.npath() : fresh);
        return true;
    }
}

ReplacedElement::ReplacedElement(const TStringNomFitx& file, const TElementoGPS& e) {
    TElementoGPS* root = e.padre;
    if (!root) {  // a part of others, which may have their name
        // Without a parent there is no tree to search, so the open elements are looked through by
        // way of OpenElementOf, if that has been set.
        if (OpenElementOf) other_ = OpenElementOf(file);
        return;
    }
    // Saving over its own file replaces nobody else. Otherwise the search starts at the root, and
    // finding `e` itself counts as finding none.
    if (e.IsFile() && file.View() == e.nombre.View()) return;
    while (root->padre) root = root->padre;
    // Maybe the one that holds `e`: its file loses all the rest.
    if (TElementoGPS* const other = root->Busca_Elemento_GPS_nom(file); other != &e) other_ = other;
}

void LeaveFile(TElementoGPS& e) {
    TElementoGPS* root = &e;
    while (root->padre) root = root->padre;
    e.nombre = UnusedName(*root, NameOffPhone(e.nombre));
    // This makes SaveInOwnFile open the dialog, so the free name is only a proposal.
    e.bits.nuevo = true;
    e.TeModifique();
    Inherit(e, {.now = StateOf(e), .saved = 0});  // no undo leads back to what was saved
}

void ReplacedElement::FileWasReplaced() const {
    TElementoGPS* const other = other_;
    if (!other) return;
    // Only the element in memory changes here; the file now belongs to the one that was saved.
    LeaveFile(*other);
    other->Post_DatosModificados(other);
}

// It could only be read because its old file could; or because of what it holds.
static void ForgetReadOnlyFile(TElementoGPS& e) {
    // One read-only child is enough to keep the whole read-only. The loop doesn't run when the
    // flag isn't set, and it skips children that are null.
    bool holdsReadOnly = false;
    for (int i = 0; e.bits.solo_lectura && i < e.Numero(); i++)
        holdsReadOnly |= e.ElemN(i) && e.ElemN(i)->bits.solo_lectura;
    if (!holdsReadOnly) e.bits.solo_lectura = false;
}

bool TElemsIO::Guarda_Elemento_Directo(const TStringNomFitx& name, TElementoGPS& e, const char* options) {
    // Asked only when the element goes back into its own file. No leads to "Save as", and Cancel
    // ends with nothing written.
    if (name.View() == e.nombre.View() && e.ReplacesOthersWork()) {
        // "%s has been changed by somebody else since..."
        const int answer =
            MessageBoxIO(WithName(PtrIdiomaDef->DudazUZI[20810], name.nom_fitx_ext()),
                         PtrIdiomaDef->ProgramName(), MB_YesNoCancel | MB_Warning | MB_NoFirst);
        if (answer == ANSWER_No) return Guarda_Elemento_Como(e);
        if (answer != ANSWER_Yes) return false;
    }
    // Looked up before saving, since afterwards `e` may bear this name as well and the search
    // could find it instead.
    const ReplacedElement replaced(name, e);
    // Compared now, because a successful save may already have changed e.nombre.
    const bool elsewhere = name.View() != e.nombre.View();
    Saving work{&e, nullptr, &name, options};
    DString error;
    DString* const taker = std::exchange(reasonTaker, nullptr);  // what fails meanwhile isn't its business
    // "Saving %s"
    const bool ok = Ejecuta_Proceso_Lento(
        func_guardar, &work, error, WithName(PtrIdiomaDef->DudazUZI[122], name), PtrIdiomaDef->ProgramName());
    // Back in place before TellFailure, which needs it to hand this failure to SaveEach.
    reasonTaker = taker;
    if (!ok) return TellFailure(error);
    replaced.FileWasReplaced();
    // True when the file has become, or already was, the element's own; an export keeps its old
    // name and skips this. What the file lacks is noted, so that LostInOwnFile doesn't bring it up
    // at the next save.
    if (e.nombre.View() == name.View()) {
        LastLoss(e) = LossIn(name, LostInFile(e, name));
        if (elsewhere) ForgetReadOnlyFile(e);
    }
    MessageBoxIO2(ok, error);
    return ok;
}

// The result is false in both cases, so a caller can return it directly.
bool TElemsIO::TellFailure(const DString& error) {
    if (reasonTaker)
        *reasonTaker = error;
    else
        MessageBoxIO2(false, error);
    return false;
}

bool TElemsIO::Guarda_Elementos(VectorP<TElementoGPS>& list, bool oneByOne) {
    // In one go, elements that would lose something are only reported as errors; one by one, each
    // may ask its own questions.
    if (!oneByOne) return Guarda_Elementos_Dir(list);
    return SaveEach(list, [this](TElementoGPS& e) { return Guarda_Elemento(e); });
}

// To save it, somebody must choose another name, or say whether another's work may go.
static bool NeedsAnswer(TElementoGPS& e) {
    // These are the cases in which SaveInOwnFile or Guarda_Elemento_Directo would stop to ask, so
    // a new question there belongs here as well. An element that saves itself doesn't ask about
    // another's work, because GiveWayToOthers gives it a new name.
    return !e.Es_Vacio() && (!e.nombre.strlen() || e.bits.nuevo || LostInOwnFile(e).strlen() ||
                             (!e.bits.autoguardar && e.ReplacesOthersWork()) || Obstacle(e));
}

// Where "Save as" proposes it, but over nothing that is there.
static bool SaveBeside(TElementoGPS& e) {
    TElementoGPS* root = &e;
    while (root->padre) root = root->padre;
    const ETipoArchivo kind = SaveDialogOf ? SaveDialogOf(e) : ElemsIO.Tipo_Archivo_Elemento(e);
    const TStringNomFitx name = UnusedName(*root, NameInDialog(kind, NameToSaveAs(e)), &e);
    // The projection must be chosen by somebody, so this one goes through the dialog after all.
    if (e.RequierePreguntarProy(name)) return ElemsIO.Guarda_Elemento_Como(e);
    // Writes through reasonTaker without testing it, so it must be set; saveOne in SaveEach does
    // that before each call.
    if (const DString lost = LostInFile(e, name); lost.strlen())
        return *reasonTaker = LossText(name, lost), false;
    FileStamps::Remember(name);
    return ElemsIO.Guarda_Elemento_Directo(name, e, kFileWasChosen);
}

static int AskWhereToSave(const std::vector<DString>& names) {
    // "These need a file of another name: their own..."
    DString question = PtrIdiomaDef->DudazUZI[20235];
    question << "\r\n" << FirstLines(names) << "\r\n\r\n";
    // "Save each under a free name in its folder?..."
    question << PtrIdiomaDef->DudazUZI[20236];
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_YesNoCancel | MB_Question);
}

// Works in two rounds: first the elements that need no answer, then those in `asking`, with one
// common question if there are several. The failures are gathered and shown in a single message at
// the end.
bool TElemsIO::SaveEach(VectorP<TElementoGPS>& list, const std::function<bool(TElementoGPS&)>& save) {
    std::vector<DString> failures;
    bool ok = true, cancelled = false;
    const auto saveOne = [&](TElementoGPS& e, const std::function<bool(TElementoGPS&)>& how) {
        DString reason;
        // While this is set, TellFailure stores the reason here instead of showing a box for each
        // element.
        reasonTaker = &reason;
        const bool saved = how(e);
        reasonTaker = nullptr;
        if (saved) return;
        ok = false;
        cancelled = !reason.strlen() || reason == PtrIdiomaDef->DudazUZI[81];  // "Cancelled by the user"
        // In the first round a cancellation leaves out the remaining elements, and the second
        // round then saves nothing.
        if (cancelled) return;
        // In a joint message each line must tell its file, so the name goes in front where the
        // reason lacks it.
        if (reason.strstr(e.nombre) < 0) reason = DString(e.nombre) << ": " << reason;
        failures.push_back(reason);
    };
    // What needs no answer is safe before the first question.
    struct Asking {
        // Earlier saves and questions lie between noting these and using them, so both are tested
        // before use.
        RefElemento element, file;
    };
    std::vector<Asking> asking;
    std::vector<TElementoGPS*> plain;
    std::vector<DString> names;
    for (TElementoGPS& e : list) {
        TElementoGPS* const itsOwn = e.GetPersistentElem();
        TElementoGPS& file = itsOwn ? *itsOwn : e;
        // Several elements may lie in one file: two tracks of the same unsaved file give one entry
        // and one name in the question.
        const auto same = [&](const Asking& known) { return known.file == &file; };
        if (!NeedsAnswer(file)) {
            plain.push_back(&e);
        } else if (std::ranges::none_of(asking, same)) {
            asking.push_back({&e, &file});
            names.push_back(file.nombre.nom_fitx_ext());
        }
    }
    for (TElementoGPS* e : plain)
        if (!cancelled) saveOne(*e, save);

    // One alone gets ANSWER_None, and `save` asks whatever it needs to; two or more get the common
    // question. After a cancellation No stands in, so neither branch below saves anything.
    const int answer = cancelled ? ANSWER_No : asking.size() > 1 ? AskWhereToSave(names) : ANSWER_None;
    for (const Asking& next : asking) {
        // After Yes the file as a whole gets a free name, not just the element that was in the
        // list.
        if (answer == ANSWER_Yes && next.file) saveOne(*next.file, SaveBeside);
        if (answer == ANSWER_None && next.element) saveOne(*next.element, save);
    }
    ok &= answer == ANSWER_Yes || answer == ANSWER_None;  // else the program mustn't end
    MessageBoxIO2(ok, FirstLines(failures));
    return ok;
}

bool TElemsIO::Guarda_Elementos_Dir(VectorP<TElementoGPS>& list, const char* options) {
    Saving work{nullptr, &list, nullptr, options};
    TProcesosLentos process;
    process.Func = func_guardar;
    process.Datos = &work;
    process.Texto = PtrIdiomaDef->DudazUZI[24182];  // "Saving the files"
    process.Titulo = PtrIdiomaDef->ProgramName();
    const bool ok = process.Ejecuta();
    MessageBoxIO2(ok, process.Error);
    return ok;
}

void TElemsIO::GestionAdjutosSaveAs(TElementoGPS& e, const TStringNomFitx& old, const TStringNomFitx& fresh) {
    if (fresh.es_extension("bwpt") || fresh.es_extension("btrk")) return;  // these take them along
    VectorS<TStringNomFitx> main, attachments;
    e.Lista_Todos_Archivos(main, attachments);
    // In the same folder the attachments still lie beside the file, so there is nothing to tell.
    if (MismoPath(old, fresh) || !attachments.Numero()) return;
    DString t = PtrIdiomaDef->DudazUZI[284];  // "These attached files stay in the old folder:"
    for (const TStringNomFitx& a : attachments) t << "\r\n" << a;
    MessageBoxIO(t, PtrIdiomaDef->ProgramName(), MB_Information);
}

// ---- Opening

namespace {
struct Opening {
    TElementoGPS& element;
    const TStringNomFitx& name;
    const char* options;
};
}  // namespace

static bool IsFromMemory(const TStringNomFitx& name) { return name.strncmp("ISTREAM:") == 0; }

static void Ajusta_NomFitx_Obj(TElementoGPS& e) {
    if (!IsFromMemory(e.nombre)) return;
    // What was read from memory has no file yet: counting as new and changed, it is asked about
    // before closing and gets a name through "Save as".
    e.bits.modificado = e.bits.nuevo = true;
    e.nombre.Set_Path("");
}

static bool func_abrir(void* data, DString& error, TMonitorProc* m) {
    const auto& t = *static_cast<Opening*>(data);
    // Refused without a text, so MessageBoxIO2 shows nothing for it.
    if (t.name.strncmp("http://") == 0) return false;
    // Whatever a reader throws ends here as an ordinary failure that names the file.
    try {
        return t.element.LeeEx(t.name, error, m, false, t.options);
    } catch (...) {
        error = "Undefined Exception reading ";
        error << t.name;
        return false;
    }
}

bool TElemsIO::Abre_Elemento(TElementoGPS& e, const TStringNomFitx& name, DString& error, bool inThread,
                             const char* options, TMonitorProc* m) {
    // What comes from memory is read directly, whatever `inThread` says.
    if (IsFromMemory(name) || !inThread) return Abre_Elemento_noTh(e, name, options, error, m);
    Opening work{e, name, options};
    const DString process = WithName(PtrIdiomaDef->DudazUZI[82], name);  // "Opening %s"
    // A caller with a monitor of its own already runs a process, so the reading joins that one
    // instead of starting a second.
    const bool ok = m ? func_abrir(&work, error, m)
                      : Ejecuta_Proceso_Lento(func_abrir, &work, error, process, PtrIdiomaDef->ProgramName());
    if (ok) Ajusta_NomFitx_Obj(e);
    return ok;
}

bool TElemsIO::Abre_Elemento_noTh(TElementoGPS& e, const TStringNomFitx& name, const char* options,
                                  DString& error, TMonitorProc* m) {
    const bool ok = e.LeeEx(name, error, m, false, options);
    if (ok) Ajusta_NomFitx_Obj(e);
    return ok;
}

bool TElemsIO::Abre_Elemento_Msg(TElementoGPS& e, const TStringNomFitx& name, bool inThread,
                                 const char* options) {
    DString error;
    const bool ok = Abre_Elemento(e, name, error, inThread, options);
    MessageBoxIO2(ok, error);
    return ok;
}

bool TElemsIO::Abre_Elemento_Preguntando(TElementoGPS& e, TFileThumbPaint* thumbnails, bool* zoom) {
    const auto& menu = PtrIdiomaDef->Menu;
    const char* title = "";
    if (e.Tipo() == OBJ_Track) title = menu[6];            // "Open track"
    if (e.Tipo() == OBJ_Route) title = menu[18];           // "Open route"
    if (e.Tipo() == OBJ_WaypointFile) title = menu[12];    // "Open waypoints"
    if (e.Tipo() == OBJ_ElevationModel) title = menu[62];  // "Open elevation model"
    if (e.Tipo() == OBJ_Map) title = menu[3];              // "Open map"
    TStringNomFitx name;
    // Closing the dialog gives false without a message; the element is read only after a name was
    // chosen.
    return Get_Nombre_Archivo(Tipo_Archivo_Elemento(e), name, GNA_Abrir, title, nullptr, nullptr, nullptr, {},
                              thumbnails, zoom) &&
           Abre_Elemento_Msg(e, name);
}

// ---- Copying

static bool func_CopyToDevice(void* data, DString& error, TMonitorProc* m) {
    auto& t = *static_cast<TDatosCopyToDevice*>(data);
    const int n = t.files.Numero();
    // Counts the entries that are dealt with, including those that were there already and stay.
    t.hechos = 0;
    if (n > 1) TMonitorProc::Start(m, n);
    for (int i = 0; i < n; ++i) {
        const TStringNomFitxEnviar& from = t.files[i];
        if (n > 1 && m) {
            DString detail = "File ";
            m->Detail = detail << i + 1 << "/" << n << "  " << from.nom_fitx_ext();
        }
        // With several files each takes one step of the n announced above; a single file uses the
        // whole monitor for its own progress.
        TMonitorProcHijo itsOwn(n > 1 ? m : nullptr, 1);
        TMonitorProc* monitor = n > 1 ? &itsOwn : m;
        const TStringNomFitx a = NameInFolder(from, from.destino);
        // For a folder only the folder itself is made at the target, not what it contains. If that
        // fails, the loop goes on, unlike after a failed copy.
        if (TFitxUtils::Verifica_Existencia_Carpeta(from)) {
            if (TFitxUtils::Verifica_Existencia_Carpeta(a, true))
                ++t.hechos;
            else
                error << "Error creating folder.\r\n";
        } else if (!t.overwrite && TFitxUtils::Verifica_Existencia_Archivo(a)) {
            ++t.hechos;
        } else {
            // Noted before copying, because the copy itself changes the file.
            const DString stamp = FileStamps::Note(a);
            const bool copied = TFitxUtils::CopyFileEx_ZKV(from, a, monitor, error);
            FileStamps::Recall(a, stamp);  // where it is open, its next save has to ask
            if (!copied) break;            // the card is full, or gone
            ++t.hechos;
        }
        if (TMonitorProc::HayStop(monitor) || TMonitorProc::HayStop(m)) break;
    }
    // True even if the loop ended early: whether all arrived shows in `hechos` compared with the
    // number of files, and the reason is in `error`.
    return true;
}

bool TElemsIO::CopyFiles(TDatosCopyToDevice& data, const char* process, DString& error) {
    return Ejecuta_Proceso_Lento(func_CopyToDevice, &data, error, process, PtrIdiomaDef->ProgramName());
}
