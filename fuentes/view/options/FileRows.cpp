// Rows that choose files, symbols and folders.
#include "drawing/symbols/TCacheBMP.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "files/folders/TIteradorFitx.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/options/SpecialRows.h"

// "symbols/*.zip", in the program's folder.
static TStringNomFitx OfProgram(const char* name) {
    return TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << name;
}

static void AddFiles(const TStringNomFitx& pattern, VectorP<TValCampo>& values) {
    // Goes on filling the list it is given, so several folders can be joined by calling it in
    // turn.
    TIteradorFitx it(pattern);
    while (it.Siguiente()) {
        const DString name = it.nom_fitx_ext();
        // Folders are passed over, and so is a name already in the list, whichever folder it came
        // from. The value of an entry is its place: the first gets 0, the next 1.
        bool isNew = !it.IsFolder;
        for (const TValCampo& v : values) isNew &= !(v.texto == name);
        if (isNew) values.Anyade(new TValCampo(values.Numero(), name, nullptr));
    }
}

// A row that chooses one of some files, for a setting that keeps its name.
using FileLister = void (*)(VectorP<TValCampo>&);
// The setting keeps the name because the numbers given by AddFiles shift when files come or go.
// They serve only to mark the present choice in a list made at the same time.
static OptionRow OneOf(FileLister files, std::function<TstringConfig&()> setting) {
    return {[=](TCampoConfigRaro&, VectorP<TValCampo>& values) {
                files(values);
                // An empty list is reported as false, so the caller can tell that there is nothing
                // to choose.
                return values.Numero() > 0;
            },
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                // The stored name is shown even if no such file is found; in that case val.valor
                // stays as it came.
                val.texto = setting().d_str();
                VectorP<TValCampo> values(10, 10);
                files(values);
                for (const TValCampo& v : values)
                    if (v.texto == val.texto) val.valor = v.valor;
                return true;
            },
            [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                setting() = val.texto;
                if (f.visor) f.visor->Invalidate(nullptr);
                return true;
            },
            nullptr};
}

// The mark of the own position, from the pack of such marks.
static OptionRow Pointer(std::function<TstringConfigRtng&()> setting) {
    return {[](TCampoConfigRaro&, VectorP<TValCampo>& values) {
                return CacheBMP->Get_Lista_Iconos_Pointers(values, true) != 0;
            },
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                // The setting may hold a bare name, while the value shown is a full path. "arrow"
                // becomes "arrow.bmp" within symbols/movingmap.zip of the program's folder; an
                // absolute path keeps its place, and an extension already there is kept.
                TStringNomFitx name(setting().d_str());
                if (!name.Path_Absoluto()) name.Set_Path(OfProgram("symbols/movingmap.zip"));
                name.Anyade_Ext_sinohay("bmp");
                val.texto = name;
                return true;
            },
            [=](TCampoConfigRaro&, TValCampo& val, DString&) {
                // Stores the name and extension without the path, which the reader puts in front
                // again.
                setting() = TStringNomFitx(val.texto).nom_fitx_ext();
                return true;
            },
            nullptr};
}

static bool FolderValue(TCampoConfigRaro& f, TValCampo& val, bool) {
    TConfigDirs& dirs = f.GetConfigDirListAux();
    // Called before the list is read here, and before it is changed in ChangeFolder.
    dirs.Init(false);
    // The row's number gives the place in the list. A row beyond the end leaves the text as it
    // came and still counts as read.
    if (const int i = f.numero - ROW_FirstFolder; dirs.Existe(i)) val.texto = dirs[i];
    return true;
}

static bool ChangeFolder(TCampoConfigRaro& f, TValCampo& val, DString&) {
    TConfigDirs& dirs = f.GetConfigDirListAux();
    dirs.Init(false);
    // A folder typed beyond the end goes to the next free place, which may belong to an earlier
    // row. Clearing a row stores an empty text in its place, so the folders after it do not move.
    if (const int i = f.numero - ROW_FirstFolder; dirs.Existe(i))
        dirs[i] = val.texto;
    else
        dirs.Anyade(val.texto);
    dirs.Guarda();
    return true;
}

static void Packs(VectorP<TValCampo>& values) { AddFiles(OfProgram("symbols/*.zip"), values); }
static void OsmLayers(VectorP<TValCampo>& values) { AddFiles(OfProgram("plugins/OSM/*.xml"), values); }
static void GarminLayers(VectorP<TValCampo>& values) { AddFiles(OfProgram("plugins/Garmin/*.xml"), values); }
static void ColourScales(VectorP<TValCampo>& values) {  // the user's own, and the program's
    TStringNomFitx theirOwn("*.hipcolrs");
    // Puts the pattern into the user's folder, so it must come before the search. That folder is
    // searched first, so when both have a file of the same name, the user's is the one listed.
    TColorVariableHipsometrico::SetPath(theirOwn);
    AddFiles(theirOwn, values);
    AddFiles(OfProgram("*.hipcolrs"), values);
}

void FileRows(OptionRows& rows) {
    // The two pointer rows differ only in the setting they are bound to.
    rows[ROW_Pointer] = Pointer([]() -> auto& { return Config->TiempoReal.Nom_Bitmap_MovingMap2; });
    rows[ROW_AnimatedPointer] =
        Pointer([]() -> auto& { return Config->TiempoReal.Nom_Bitmap_MovingMapAnim; });
    rows[ROW_WaypointSymbols] = OneOf(
        Packs, []() -> auto& { return Config->Directorios.IconosBalizas_Combo_2; });
    rows[ROW_RoadbookSymbols] = OneOf(
        Packs, []() -> auto& { return Config->Directorios.CouseTrackIcons_3; });
    rows[ROW_OsmStyle] = OneOf(
        OsmLayers, []() -> auto& { return Config->Config.OSM_Config; });
    rows[ROW_MpStyle] = OneOf(
        GarminLayers, []() -> auto& { return Config->Config.MP_Config; });
    rows[ROW_HeightColours] = OneOf(
        ColourScales, []() -> auto& { return Config->Colores.Hypsometric_Colors; });
    // Replaces only the change function made by OneOf and keeps its list and reader, so it must
    // come after the assignment above. With a view, the change goes through it by the names of
    // section and setting, and its answer is returned; otherwise the setting is written directly.
    rows[ROW_HeightColours].modify = [](TCampoConfigRaro& f, TValCampo& val, DString&) {
        if (f.visor) return f.visor->Config_SetValorStr("Colores", "Hypsometric_Colors", val.texto);
        Config->Colores.Hypsometric_Colors = val.texto;
        return true;
    };
    // Unlike the other pointers, this one offers no list and shows the stored name as it is,
    // without a path. A change still cuts a full path down to name and extension.
    rows[ROW_Pointer3D] = {nullptr,
                           [](TCampoConfigRaro&, TValCampo& val, bool) {
                               val.texto = Config->TiempoReal.Nom_3DIcon_MovingMap_Anim.d_str();
                               return true;
                           },
                           [](TCampoConfigRaro&, TValCampo& val, DString&) {
                               Config->TiempoReal.Nom_3DIcon_MovingMap_Anim =
                                   TStringNomFitx(val.texto).nom_fitx_ext();
                               return true;
                           },
                           nullptr};
    // These rows share their functions, which work out the folder's place from the row's number,
    // so the numbers from first to last must stay consecutive.
    for (int n = ROW_FirstFolder; n <= ROW_LastFolder; n++)
        rows[n] = {nullptr, FolderValue, ChangeFolder, nullptr};
}
