/*
 * Gets file names from the user through one of two dialogs and makes the answer usable.
 * Get_Nombre_Archivo picks the window's dialog if a callback is set, otherwise the toolkit's. Both
 * fill their settings from the type's formats, show the dialog, and for saving pass the answer
 * through AdjustName and AskReplace, looping until a name is accepted or the user cancels. An
 * accepted name then updates the folder for that type and the recent files. The format's position
 * counts from 1 in `indice`, but from 0 in the list and in the toolkit's dialog.
 */
#include "elements/filetypes/FileNameDialog.h"

#include <filesystem>

#include "base/CarefulQuestion.h"
#include "base/System.h"
#include "base/TAppIcon.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/FileTypeTable.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/filetypes/TFileThumbPaint.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/FileDialog.h"

// Shared by all calls. While it is empty, the toolkit's dialog is used.
static std::function<void(TOpenFileNameVarno&)> windowDialog;

void NomArchivos_SetCallbackFileOpen(std::function<void(TOpenFileNameVarno&)> dialog) {
    windowDialog = std::move(dialog);
}

// Depends on the order of the enum: selecting, saving and naming a destination all count as
// saving, so a new opening mode must stand before GNA_Seleccionar.
static bool IsSaving(EModo_Get_Nombre_Archivo mode) { return mode >= GNA_Seleccionar; }

bool FindReplaced(const TStringNomFitx& name, TStringNomFitx& old) {
    // The projection file may be that of a grid or a picture.
    static constexpr std::pair<const char*, const char*> kParts[] = {
        {"HDR", "HDR"}, {"HDR", "BIL"}, {"HDR", "DEM"}, {"HDR", "PRJ"}, {"SHP", "DBF"}, {"SHP", "PRJ"}};
    // The file itself goes before its parts. With only "hills.bil" on disk, "hills.hdr" fails
    // here, and the table below then finds the BIL.
    if (TFitxUtils::Verifica_Existencia_Archivo(name)) return old = name, true;
    for (const auto& [extension, part] : kParts)
        if (name.es_extension(extension) && FindSideFile(name, part, old)) return true;
    return false;
}

TStringNomFitx NameOffPhone(TStringNomFitx name) {
    if (!TFicheroZKV_FTP::SmellFTPPath_ZKV(name)) return name;
    // Only the folder is exchanged, for the configured one of the file's kind. Whatever is no map,
    // route or waypoint file goes to the folder of GetDirVuelos.
    const TTipoObjetoGPS kind = TipoExtension(name, OBJ_None, TA_None, true);
    name.Set_Path(kind == OBJ_Map            ? Config->GetDirMapas()
                  : kind == OBJ_Route        ? Config->GetDirRutas()
                  : kind == OBJ_WaypointFile ? Config->GetDirWpts()
                                             : Config->GetDirVuelos());
    return name;
}

TStringNomFitx UnusedName(TElementoGPS& root, const TStringNomFitx& wanted, const TElementoGPS* own) {
    TStringNomFitx name = wanted, old;
    // Captures `name` by reference, so each round of the loop below tests the current candidate.
    // The element `own` doesn't block its own name, though an existing file does.
    const auto isOpen = [&] {
        const TElementoGPS* const open = root.Busca_Elemento_GPS_nom(name);
        return open && open != own;
    };
    // Each try starts again from `wanted`, so the endings are "-2", "-3" and so on, and never pile
    // up as "-2-3". Parts of a format count as taken too, as FindReplaced looks for them.
    for (int n = 2; FindReplaced(name, old) || isOpen(); n++) (name = wanted).StrcatNom(DString("-") << n);
    return name;
}

static bool AskReplace(const TStringNomFitx& name) {
    TStringNomFitx old;
    // Nothing to replace means consent without a question. Otherwise the question names the file
    // that was found, which can be a part such as the BIL of an HDR, and any answer but yes
    // refuses.
    if (!FindReplaced(name, old)) return true;
    DString question = PtrIdiomaDef->DudazUZI[14];  // "%s exists already. Replace it?"
    question.Sustituye("%s", old.nom_fitx_ext());
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_CarefulQuestion) == ANSWER_Yes;
}

static bool Has(const TDatosSubtipo& s, const TStringNomFitx& name) {
    for (const DString& e : s.extensiones)
        if (e == "*" || name.es_extension(e)) return true;
    return false;
}

// The dialog selects only the stem of the proposed name, so "walk.kml" that is typed comes as "walk.kml.gpx".
static TStringNomFitx AsTyped(const TStringNomFitx& name, const TVecDatosSubtipo& list,
                              const TStringNomFitx& proposed) {
    // Only a name that still ends in the proposed extension can have had it added behind the typed
    // one.
    if (!proposed.extension().strlen() || !name.es_extension(proposed.extension())) return name;
    TStringNomFitx typed = name;
    typed.Elimina_Ultima_Extension();
    // With "track.gpx" proposed, "walk.kml.gpx" becomes "walk.kml" if the list knows KML, and
    // "walk.gpx.gpx" becomes "walk.gpx". "walk.v2.gpx" stays, as "v2" is no format of the list. So
    // does a proposed "walk.kml.gpx" that the user left alone: that is what `own` tells.
    const bool own = typed.nom_fitx_ext() == proposed.nom_fitx_sinext(),
               known = typed.es_extension(proposed.extension()) || list.Busca_Por_Extension(typed) >= 0;
    return own || !typed.extension().strlen() || !known ? name : typed;
}

static bool TellsFormat(const TStringNomFitx& name) {
    if (TipoExtension(name, OBJ_None, TA_None, true) != OBJ_None) return true;
    // Goes through the formats of all dialogs, not just the current one, so that an extension
    // known elsewhere isn't taken for a part of the bare name.
    for (const file_types::SubtypeRow& row : file_types::kSubtypes) {
        VectorS<DString> extensions;
        DString(row.extensiones).Separa_En_Palabras(",", extensions);
        for (const DString& e : extensions)
            if (name.es_extension(e)) return true;
    }
    return false;
}

void AddExtension(TStringNomFitx& name, const DString& extension) {
    // The extension goes behind the whole text and replaces nothing: "walk.v2" becomes
    // "walk.v2.gpx" when "v2" tells no format.
    if (extension.strlen() && !name.es_extension(extension) && !TellsFormat(name))
        name.Texto() << "." << extension;
}

// Makes a name to be saved and its format fit each other: a bare name gets the extension of the chosen format
// (or the default one). Where they differ, the name's extension counts, as the writers go by it, unless the
// user chose another format and left the proposed extension.
static void AdjustName(TStringNomFitx& name, const TVecDatosSubtipo& list, int chosen,
                       const DString& fallback, bool otherFormat, const TStringNomFitx& proposed,
                       ESubtipoArchivo* subtype) {
    name = AsTyped(name, list, proposed);
    // A choice outside the list leaves this null: then `fallback` gives the extension and the
    // reported format is ST_All.
    const TDatosSubtipo* s = list.Existe(chosen) ? &list[chosen] : nullptr;
    DString extension = s && s->extensiones.Existe(0) ? s->extensiones[0] : DString();
    // The format for any file has "*" as its extension, which can't be put on a name.
    if (!extension.strlen() || extension == "*") extension = fallback;
    extension.A_Minusculas();

    // Taken from the name as typed, before an extension is added. ST_All accepts every name.
    const bool listed = s && (s->subtipo == ST_All || Has(*s, name));
    if (!name.extension().strlen()) {
        name.Cambia_Ext(extension);
    } else if (extension.strlen() && !listed && !name.es_extension(extension) && !TellsFormat(name)) {
        name.Texto() << "." << extension;
    } else if (s && s->subtipo != ST_All && !Has(*s, name)) {
        // The user went from GPX to KMZ and left "walk.gpx": the name follows and becomes
        // "walk.kmz". If he typed "walk.plt" under GPX instead, the name stays and the format
        // becomes the one that the list has for PLT.
        if (otherFormat && name.es_extension(proposed.extension()))
            name.Cambia_Ext(extension);
        else if (const int i = list.Busca_Por_Extension(name); i >= 0)
            s = &list[i];
    }
    if (subtype) *subtype = s ? s->subtipo : ST_All;
}

// Of several folders, joined by ";", the first that exists.
static TStringNomFitx InitialFolder(const DString& folders) {
    VectorS<DString> list;
    // The whole text is tried first, so an existing folder with ";" in its name isn't split. The
    // list then stays empty and the text is returned as it is.
    if (!TFitxUtils::Verifica_Existencia_Carpeta(folders)) folders.Separa_En_Palabras(";", list);
    for (DString& c : list) {
        c.Saca_Comillas();
        if (TFitxUtils::Verifica_Existencia_Carpeta(c)) return c;
    }
    // If none exists, a single folder comes back without its quotes, but several come back still
    // joined. Callers that need a real folder must check the result.
    return list.Numero() == 1 ? list[0] : folders;
}

static bool HoldsSomething(const DString& folder) {
    std::error_code failure;
    // With the error code, a folder that is absent or can't be read gives the end iterator instead
    // of an exception, and so counts as empty. Any entry counts, a subfolder too.
    return std::filesystem::directory_iterator(DiskPath(folder), failure) !=
           std::filesystem::directory_iterator();
}

TStringNomFitx NameInDialog(ETipoArchivo type, TStringNomFitx name) {
    DialogFormats f;
    // Makes a full name for saving without showing a dialog. A type without formats leaves the
    // name as it was.
    if (!Obten_Strings_Tipo(type, true, name, f)) return name;
    AddExtension(name, f.extension);
    name.Anyade_dir_sinotiene(InitialFolder(f.carpeta));
    return name;
}

// The program's own folders are empty at first: then the user's files are elsewhere.
static DString FolderToOpenFrom(const DString& own) {
    DString folder = InitialFolder(own), above, documents;
    const bool holdsOnlyThose = TStringNomFitx(folder) == Config->GetDirMyDocs(above);
    // A folder equal to that of GetDirMyDocs is passed over even if it holds something, as its
    // contents are no sign of the user's files. If the system's documents folder doesn't exist,
    // the first choice still stands.
    if (!holdsOnlyThose && HoldsSomething(folder)) return folder;
    Mac_GetPathDocs(documents);
    return TFitxUtils::Verifica_Existencia_Carpeta(documents) ? documents : folder;
}

// ---- The toolkit's dialog

static bool AskSave(FileDialog& d, const DialogFormats& f, TStringNomFitx& name, ESubtipoArchivo* subtype) {
    TStringNomFitx proposed = name;
    // `format` keeps the entry from before the dialog is shown, and is renewed for each further
    // round. AdjustName needs the comparison to tell whether the user changed the format.
    for (int format = d.entry; d.Show(); format = d.entry) {
        TStringNomFitx chosen = d.names[0];
        if (d.name.strlen()) proposed.Set_nom_fitx_ext(d.name);  // which has followed the format
        AdjustName(chosen, f.lista, d.entry, f.extension, d.entry != format, proposed, subtype);
        if (AskReplace(chosen)) {
            name = chosen;
            return true;
        }
        // After a refusal the dialog comes back with the adjusted name in its folder, and that
        // name is the proposal from now on. `name` changes only on acceptance.
        d.folder = chosen.npath();
        d.name = chosen.nom_fitx_ext();
        proposed = chosen;
    }
    return false;
}

static FileDialog::Preview PreviewBy(TFileThumbPaint& painter) {
    // Holds the painter by reference, so the painter must outlive the dialog.
    return [&painter](const TStringNomFitx& file, TDibIGrasterizable& picture) {
        IDC idc;
        idc.BeginPaint(picture);
        // A bitmap's height can be negative to tell the order of its rows; the rectangle needs the
        // size alone.
        const TRectIG all(0, 0, picture.Width(), std::abs(picture.Height()));
        const bool final = painter.Paint(all, idc, file, TFileThumbPaint::PREVIEW_Element, TRectCoord());
        idc.EndPaint();
        return final;
    };
}

static bool ByToolkit(ETipoArchivo type, TStringNomFitx& name, EModo_Get_Nombre_Archivo mode,
                      const char* title, VectorS<TStringNomFitx>* names, const char* folder,
                      ESubtipoArchivo* subtype, TFileThumbPaint* previews) {
    const bool saving = IsSaving(mode);
    DialogFormats f;
    if (!Obten_Strings_Tipo(type, saving, name, f)) {
        ElemsIO.MessageBoxIO(f.extension, "Unknown extension", MB_Ok);
        return false;
    }
    if (type == TA_General) f.indice = 0;  // all formats: this dialog remembers none
    TStringNomFitx proposed = name;
    // The extension of the proposed name goes before the default of the type when AdjustName later
    // needs a fallback.
    if (saving && proposed.extension().strlen()) f.extension = proposed.extension();
    // A format that the caller asks for wins over the one that the proposed extension tells.
    if (const int i = subtype ? f.lista.Busca(*subtype) : -1; i >= 0) {
        f.indice = i + 1;
    } else if (saving && proposed.strlen()) {
        f.indice = f.lista.Busca_Por_Extension(proposed) + 1;
        // A dialog that takes any file has no formats to compare with.
        if (!f.indice && f.lista.Numero() && f.lista.Busca(ST_Cualquiera) < 0)
            proposed.Elimina_Ultima_Extension();
    }
    // A name with "://" is an address, which gives neither a folder nor a file name to propose.
    if (proposed.strstr("://") >= 0) proposed = "";
    // The caller gets the cleaned proposal even if the user cancels later. The two modes below end
    // with it, without a dialog and without touching the recent files.
    if (saving) name = proposed;
    if (mode == GNA_Seleccionar || mode == GNA_Destino) return true;

    // The later assignment wins: the type's folder, then the caller's, then that of a proposed
    // name with an absolute path.
    if (!saving) f.carpeta = FolderToOpenFrom(f.carpeta);
    if (folder && *folder) f.carpeta = folder;
    if (proposed.Path_Absoluto()) f.carpeta = proposed.npath();

    FileDialog d;
    d.mode = mode == GNA_Guardar       ? FileDialog::Save
             : mode == GNA_AbrirVarios ? FileDialog::OpenSeveral
                                       : FileDialog::Open;
    d.title = title && *title ? title : PtrIdiomaDef->DudazUZI[22611];  // "Choose a file"
    d.title.Elimina_Umpersand();
    d.title.Sustituye("...", "");  // of a command that opens this dialog
    d.filter = f.filtro;
    if (previews && !saving && Config->General.Preview_in_FileOpen) d.preview = PreviewBy(*previews);
    // Position 0, no format found, becomes the first entry, as does position 1.
    d.entry = std::max(f.indice - 1, 0);
    d.name = proposed.nom_fitx_ext();
    // A proposal such as "walk 12:30" is shown as "walk 12_30". A "|" empties the name altogether.
    d.name.Sustituye(':', '_');
    d.name.Sustituye('"', '_');
    if (d.name.strchr('|') >= 0) d.name = "";
    d.folder = InitialFolder(f.carpeta);
    // Also catches the joined text that InitialFolder returns when none of several folders exists.
    // An empty folder leaves the place to the dialog.
    if (d.folder.strlen() && !TFitxUtils::Verifica_Existencia_Carpeta(d.folder)) {
        // The program's own are only there when it brings files of that kind.
        if (!TStringNomFitx(d.folder).Resta_Path(TStringNomFitx::Ret_Path_Exe())) {
            DString notice = "Folder does not exist: ";
            Warning_VarnoGPS(36001, notice << d.folder, 1);
        }
        d.folder = "";
    }

    if (mode == GNA_Guardar) {
        if (!AskSave(d, f, name, subtype)) return false;
        Set_Dir_Usuario(type, name.npath());
        Nuevo_Archivo_Recent(name, OBJ_None, type);
        return true;
    }
    if (!d.Show()) return false;
    if (subtype) *subtype = f.lista.Existe(d.entry) ? f.lista[d.entry].subtipo : ST_All;
    // `name` ends as the last of the chosen files, and `names`, if given, receives them all.
    for (const TStringNomFitx& n : d.names) {
        name = n;
        if (names) names->Anyade(n);
        Nuevo_Archivo_Recent(n, OBJ_None, type);
    }
    Set_Dir_Usuario(type, name.npath());  // the next dialog of this kind opens there
    return true;
}

// ---- The window's dialog

bool TOpenFileNameVarnoPriv::Rellena(ETipoArchivo type, const TStringNomFitx& name,
                                     EModo_Get_Nombre_Archivo m, const char* t, const char* otherFolder,
                                     const ESubtipoArchivo* subtype) {
    const bool saving = IsSaving(m);
    DialogFormats f;
    if (!Obten_Strings_Tipo(type, saving, name, f)) return false;
    modo = m;
    nombre = name;
    title = t;
    carpeta = otherFolder && *otherFolder ? DString(otherFolder) : f.carpeta;
    extension = saving && name.extension().strlen() ? name.extension() : f.extension;
    filtro = f.filtro;
    indice = f.indice;
    neverOtherFolders = Config->Directorios.never_show_other_folders;

    // Only a format found by the extension takes the extension off the shown name; one that the
    // caller asked for leaves the name whole.
    if (const int i = subtype ? f.lista.Busca(*subtype) : -1; i >= 0) {
        indice = i + 1;
    } else if (const int j = saving ? f.lista.Busca_Por_Extension(name) : -1; j >= 0) {
        indice = j + 1;
        nombre.Elimina_Ultima_Extension();
    }
    // Here the name is shown without folder and extension, and its folder, if it has one, replaces
    // the one set above.
    if (m == GNA_Seleccionar || m == GNA_Destino) {
        nombre = name.nom_fitx_sinext();
        if (name.npath().strlen()) carpeta = name.npath();
    }
    carpetas = "";
    // Formats without a folder add an empty piece, so that the pieces keep step with the entries:
    // folders A, none and B give "A||B|".
    for (const TDatosSubtipo& s : f.lista) carpetas << s.carpeta << "|";
    // Comes last, so the chosen format's own folder overrules the caller's and that of the name.
    if (f.lista.Existe(indice - 1) && f.lista[indice - 1].carpeta.strlen())
        carpeta = f.lista[indice - 1].carpeta;
    // Moved only now, as the steps above still read the list.
    lista = std::move(f.lista);
    return true;
}

static bool ByWindow(ETipoArchivo type, TStringNomFitx& name, EModo_Get_Nombre_Archivo mode,
                     const char* title, VectorS<TStringNomFitx>* names, ESubtipoArchivo* subtype,
                     const FileFilterFunction& filter, TFileThumbPaint* thumbnails, bool* zoom) {
    TOpenFileNameVarnoPriv d;
    if (!d.Rellena(type, name, mode, title)) {
        ElemsIO.MessageBoxIO("", "Unknown extension", MB_Ok);
        return false;
    }
    d.filterFunction = filter;
    d.thumbnails = thumbnails;
    for (;;) {
        // Taken before each showing, since the dialog writes the user's choice into the same
        // field. After a refused replacement `d` goes back as the user left it.
        const int format = d.indice;
        d.accepted = false;
        windowDialog(d);
        if (!d.accepted) return false;
        TStringNomFitx chosen = d.chosen;
        if (IsSaving(mode))
            AdjustName(chosen, d.lista, d.indice - 1, d.extension, d.indice != format, name, subtype);
        else if (subtype)
            *subtype = d.lista.Existe(d.indice - 1) ? d.lista[d.indice - 1].subtipo : ST_All;
        // Asked after the adjustment, so the question is about the name that will really be
        // written.
        if (mode == GNA_Guardar && !AskReplace(chosen)) continue;
        name = chosen;
        break;
    }
    if (zoom) *zoom = d.zoom;
    if (names) names->Anyade(name);
    if (type == TA_General) Config->Windows.Last_Open_Format = d.indice;
    Set_Dir_Usuario(type, name.npath());
    Nuevo_Archivo_Recent(name);
    return true;
}

bool Get_Nombre_Archivo(ETipoArchivo type, TStringNomFitx& name, EModo_Get_Nombre_Archivo mode,
                        const char* title, VectorS<TStringNomFitx>* names, const char* folder,
                        ESubtipoArchivo* subtype, const FileFilterFunction& filter,
                        TFileThumbPaint* thumbnails, bool* zoom) {
    // Set first, so a cancelled dialog, or the toolkit's, which has no such choice, leaves it
    // false.
    if (zoom) *zoom = false;
    return windowDialog ? ByWindow(type, name, mode, title, names, subtype, filter, thumbnails, zoom)
                        : ByToolkit(type, name, mode, title, names, folder, subtype, thumbnails);
}

// ---- Recent files

void Nuevo_Archivo_Recent(const TStringNomFitx& name, TTipoObjetoGPS hint, ETipoArchivo type) {
    // A file that is about to be saved needn't exist yet.
    if (!Config->General.SaveRecents ||
        !(TFitxUtils::IsFilePermanentDisk(name) || TFitxUtils::IsFilePermanentDisk(name.Obten_Carpeta())))
        return;
    auto& f = Config->Files;
    // The general list takes files of every kind, including those that the switch below passes
    // over.
    f.Nuevo_Archivo(name, hint != OBJ_PhotoFolder);
    switch (TipoExtension(name, hint, type)) {
        case OBJ_Track:
            f.Recent_Tracks.Nuevo_Archivo(name);
            break;
        case OBJ_Route:
            f.Recent_Rtes.Nuevo_Archivo(name);
            break;
        case OBJ_WaypointFile:
            f.Recent_Wpts.Nuevo_Archivo(name);
            break;
        // Elevation models are listed twice, under their own kind and, by falling through, among
        // the maps.
        case OBJ_ElevationModel:
            f.Recent_Dems.Nuevo_Archivo(name);
            [[fallthrough]];
        case OBJ_Map:
            f.Recent_Maps.Nuevo_Archivo(name);
            break;
        case OBJ_Workspace:
        case OBJ_Exchange:
            f.Recent_Profiles.Nuevo_Archivo(name);
            break;
        case OBJ_PhotoFolder:
        case OBJ_Photo:
            f.Recent_Fotos.Nuevo_Archivo(name);
            break;
        default:
            break;
    }
    TAppIcon::AddToRecent(name);
}
