/*
 * Builds what a file dialog needs from lookup tables: the filter text, the matching list of
 * formats, the default extension and the folder to open in. Obten_Strings_Tipo finds the row for a
 * kind of dialog, and AddSteps runs that row's steps, which add single formats, the groups for
 * tracks or elevations, or what plug-ins bring. List and filter text grow side by side, so a step
 * that sums up all formats has to follow those it gathers. The folders set from outside stay in
 * one static map without a lock.
 */
#include "elements/filetypes/FileTypes.h"

#include <algorithm>
#include <map>

#include "base/TRegistroUsuario.h"
#include "elements/filetypes/FileTypeTable.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

using namespace file_types;

// AnyadeF takes the first row with a given number, so a second row with that number could never be
// reached. Checking it while compiling keeps such a table from being built.
static constexpr bool StandsOnce(const SubtypeRow& format) {
    return std::ranges::count(kSubtypes, format.subtipo, &SubtypeRow::subtipo) == 1;
}
static_assert(std::ranges::all_of(kSubtypes, StandsOnce), "Two formats of kSubtypes have the same number.");

PlugInFormatHooks PlugInFormats;

// Those that the user chose, by kind of dialog; TA_None: the main one.
static std::map<ETipoArchivo, DString> userFolders;

// A leading '^' asks for a capital first letter. The bool is added to the pointer as 0 or 1, which
// skips the mark itself before the language ids are replaced.
static DString Translated(const char* template_text) {
    const bool capital = *template_text == '^';
    DString t = template_text + capital;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    if (capital) t.Primera_Letra_Mayusculas();
    return t;
}

// The folders that a row of the tables names.
static DString Folders(const char* names) {
    static constexpr struct {
        std::string_view name;
        const char* (TConfig::*folder)(bool all) const;
    } kLists[] = {{"Vuelos", &TConfig::GetDirVuelos}, {"Maps2", &TConfig::GetDirMapas},
                  {"Balizas", &TConfig::GetDirWpts},  {"Rutas", &TConfig::GetDirRutas},
                  {"Fotos", &TConfig::GetDirFotos},   {"Perfiles", &TConfig::GetDirPerfiles}};
    DString all;
    const TPalabrasStr words(DString(names), ";");
    for (int i = 0; i < words.Numero; ++i) {
        std::string_view name = words[i];
        DString one;
        if (name == "IconsPlay") one = Config->playIconsFolder;
        if (name == "3D") one = Config->symbols3DFolder;
        if (name[0] == '/') one = TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << words[i];
        // A trailing '*' asks the getter for all its folders: "Maps2*" is looked up as "Maps2" and
        // calls GetDirMapas(true). remove_suffix takes the bool as a length of 0 or 1.
        const bool whole = name.ends_with('*');
        name.remove_suffix(whole);
        for (const auto& l : kLists)
            if (l.name == name) one = (Config->*l.folder)(whole);
        // Unknown names and folders that aren't set are left out, so the joined text gets no empty
        // parts.
        if (!one.strlen()) continue;
        all.AddCommaSical(";");
        all << one;
    }
    return all;
}

// ---- The formats of a dialog

static TDatosSubtipo& AddSubtype(TVecDatosSubtipo& list, DString& filter, ESubtipoArchivo subtype,
                                 const char* description, const char* extensions, const char* folder) {
    auto* s = new TDatosSubtipo;
    list.Anyade(s);
    s->subtipo = subtype;
    s->carpeta = folder;
    DString(extensions).Separa_En_Palabras(",", s->extensiones);
    filter.AddCommaSical("|");
    filter << description << "|";
    for (int i = 0; i < s->extensiones.Numero(); ++i) filter << (i ? ";*." : "*.") << s->extensiones[i];
    return *s;
}

// Of the files that open as tracks when nobody says what they are. A text may be many things.
static DString TrackExtensions() {
    DString list;
    EveryTrackExtension([&](std::string_view extension) {
        const std::string file = "a." + std::string(extension);
        const TTipoObjetoGPS kind = TipoExtension(file.c_str(), OBJ_None, TA_None, true);
        if (kind != OBJ_Track && kind != OBJ_Exchange) return true;
        list.AddCommaSical(",");
        list << file.c_str() + 2;
        return true;
    });
    return list;
}

void TVecDatosSubtipo::AnyadeF(ESubtipoArchivo subtype, DString& filter, bool onlyMpvf) {
    if (subtype == ST_MPVF && onlyMpvf) {
        // "VarnoGPS Fast Vector Maps"
        ::AddSubtype(*this, filter, subtype, Translated("{E24108} (*.MPVF)"), "MPVF", "");
        return;
    }
    const auto* row = std::ranges::find(kSubtypes, subtype, &SubtypeRow::subtipo);
    if (row == std::end(kSubtypes)) return;
    // The track group takes its extensions from TipoExtension instead of its row, so the dialog
    // offers just what would open as a track.
    const DString extensions = subtype == ST_Grupo_Vuelos ? TrackExtensions() : DString(row->extensiones);
    ::AddSubtype(*this, filter, subtype, Translated(row->descripcion), extensions, Folders(row->carpetas));
}

void TVecDatosSubtipo::AddPlugIn(const char* name, const char* extension, const char* folder,
                                 DString& filter) {
    const auto* known =
        std::ranges::find(kPlugInFormats, name, [](const auto& format) { return format.first; });
    // A name missing from kPlugInFormats is shown as the plug-in gave it. All these entries share
    // ST_PlugIn, so Busca finds only the first of them; the extension tells them apart.
    DString description = known == std::end(kPlugInFormats) ? DString(name) : Translated(known->second);
    description << " (*." << extension << ")";
    ::AddSubtype(*this, filter, ST_PlugIn, description, extension, folder);
}

void TVecDatosSubtipo::AnyadeTodosAlPrincipio(const char* description, DString& filter, const char* folder) {
    if (Numero() < 2) return;
    DString list, patterns;
    for (const TDatosSubtipo& s : *this)
        for (const DString& e : s.extensiones) {
            // The misspelt extension is hidden from the description only; the patterns below still
            // match such files.
            if (!(e == "CVS")) list << (list.strlen() ? "," : "") << "*." << e;  // which is a slip of CSV
            patterns.AddCommaSical(";");
            patterns << "*." << e;
        }
    list.A_Minusculas();
    DString entry = description;
    entry << " (" << list << ")";
    // The limit counts the description and its list together: 40 characters stay as they are, 41
    // are replaced by the general text.
    if (entry.strlen() > 40) entry = PtrIdiomaDef->DudazUZI[299];  // "All known formats"
    entry << "|" << patterns << "|" << filter;
    filter = entry;

    auto* s = new TDatosSubtipo;
    // Goes to position 0 because its text was also put at the front of the filter. Its subtype
    // stays ST_All, the default.
    Anyade(s, 0);
    s->extensiones.Anyade(DString());
    s->carpeta = folder;
}

void TVecDatosSubtipo::PonTipoConocido(ETipoArchivo type) {
    for (TDatosSubtipo& s : *this)
        if (s.tipo == TA_None) s.tipo = type;
}

int TVecDatosSubtipo::Busca(ESubtipoArchivo subtype) const {
    for (int i = 0; i < Numero(); ++i)
        if ((*this)[i].subtipo == subtype) return i;
    return -1;
}

int TVecDatosSubtipo::Busca_Por_Extension(const TStringNomFitx& name, ETipoArchivo type) const {
    // Without this, a name with no extension could match the empty one that stands in the entry
    // for all formats.
    if (!name.extension().strlen()) return -1;
    for (int i = 0; i < Numero(); ++i) {
        const TDatosSubtipo& s = (*this)[i];
        // Types exclude an entry only when both are known and differ; TA_None on either side fits
        // everything.
        if (type != TA_None && s.tipo != TA_None && s.tipo != type) continue;
        for (const DString& e : s.extensiones)
            if (name.es_extension(e)) return i;
    }
    return -1;
}

ESubtipoArchivo TVecDatosSubtipo::BuscaSubtipo_Por_Extension(const TStringNomFitx& name,
                                                             ETipoArchivo type) const {
    const int i = Busca_Por_Extension(name, type);
    // ST_All also means that nothing matched, so callers who must tell the two apart need
    // Busca_Por_Extension.
    return i < 0 ? ST_All : (*this)[i].subtipo;
}

// ---- The kinds of dialogs

static void AddSteps(std::span<const Paso> steps, const char* folder, TVecDatosSubtipo& list, DString& filter,
                     bool saving) {
    const auto& plug = PlugInFormats;
    const unsigned now = WRITABLE | (saving ? SAVING : OPENING) | (EsModoProto() ? PROTO : NOT_PROTOTYPE) |
                         (Registro.EsVarnoGPS_Ulsen() ? ULSEN : ALWAYS);
    for (const Paso& p : steps) {
        // A step runs only if every bit it asks for is set in `now`. WRITABLE is always set there,
        // so it never holds a step back; it is just passed on to the raster plug-ins.
        if (p.when & ~now) continue;
        const bool writable = p.when & WRITABLE;
        switch (p.what) {
            case Literal:
                // Only the filter text grows here. The list gets no entry, so a later entry for
                // all formats doesn't include these patterns.
                filter.AddCommaSical("|");
                filter << Translated(p.texto);
                break;
            case All:
                list.AnyadeTodosAlPrincipio(Translated(p.texto), filter);
                break;
            case AllWithFolder:
                list.AnyadeTodosAlPrincipio(Translated(p.texto), filter, folder);
                break;
            case OnlyMpvf:
                list.AnyadeF(ST_MPVF, filter, true);
                break;
            // This comes back into AddSteps with kTrackSteps, as DemFilters does with kDemSteps.
            // Neither table may contain the step that leads to itself, or the calls would never
            // end.
            case TrackFilters:
            case AllTrackFilters:
                Anyade_Filtros_Track(list, filter, saving, p.what == AllTrackFilters);
                break;
            case DemFilters:
                Anyade_Filtros_Dem(list, filter, saving);
                break;
            case PlugInTrack:
                plug.GetListaFormatosTrack(list, filter, saving);
                break;
            case PlugInWpts:
                plug.GetListaFormatosWpts(list, filter, saving);
                break;
            case PlugInRaster:
                plug.GetListaFormatosRaster(list, filter, writable);
                break;
            case PlugInDEM:
                plug.GetListaFormatosDEM(list, filter, false);
                break;
            case MapPlugIns:
            case ImageMapPlugIns:
                plug.GetListaFormatosMapas(list, filter, p.what == ImageMapPlugIns);
                break;
            case PlugInVectorImport:
                plug.GetListaFormatosMapasVectImport(list, filter, false);
                break;
            // Any other value is itself a format's number, so the special steps need values that
            // no format uses.
            default:
                list.AnyadeF(ESubtipoArchivo(p.what), filter);
        }
    }
}

void Anyade_Filtros_Track(TVecDatosSubtipo& list, DString& filter, bool saving, bool withAll) {
    AddSteps(kTrackSteps, "", list, filter, saving);
    if (withAll && !saving) list.AnyadeTodosAlPrincipio(PtrIdiomaDef->Vuelos[0], filter);  // "tracks"
}

void Anyade_Filtros_Dem(TVecDatosSubtipo& list, DString& filter, bool saving) {
    AddSteps(kDemSteps, "", list, filter, saving);
}

bool Obten_Strings_Tipo(ETipoArchivo type, bool saving, const TStringNomFitx& proposed, DialogFormats& f) {
    // The list and the filter are appended to, not cleared, so `f` should come in fresh. For an
    // unknown kind only the index is touched.
    f.indice = 0;
    const auto* row = std::ranges::find(kTypes, type, &TypeRow::tipo);
    if (row == std::end(kTypes)) return false;

    const DString own = Folders(row->carpetas);
    AddSteps(row->pasos, own, f.lista, f.filtro, saving);
    if (!saving || (type != TA_Mapas && type != TA_MapasConvertir)) f.extension = row->extension;
    // For tracks, the extension of the proposed name wins over the row's.
    if (type == TA_Vuelos && proposed.extension().strlen()) f.extension = proposed.extension();
    if (type == TA_General) f.indice = Config->Windows.Last_Open_Format;

    // Looking up a kind that has no folder yet inserts an empty one, so even this read changes the
    // map.
    f.carpeta = userFolders[type];
    if (!f.carpeta.strlen()) f.carpeta = own;
    if (!f.carpeta.strlen()) f.carpeta = userFolders[TA_None];
    // Has to follow AddSteps, so that the plug-ins' entries get the type too.
    f.lista.PonTipoConocido(type);
    return true;
}

// An empty folder makes the dialog fall back to the kind's own one.
void Set_Dir_Usuario(ETipoArchivo type, const char* folder) { userFolders[type] = folder; }
void Ini_Nom_Archivos(const char* folder) { userFolders[TA_None] = folder; }
// Drops the main folder as well, until Ini_Nom_Archivos sets it again.
void datos_dlg_archivos_DeleteGlobals() { userFolders.clear(); }
