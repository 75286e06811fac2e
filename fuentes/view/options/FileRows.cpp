// Rows that choose files, symbols and folders.
#include "drawing/symbols/TCacheBMP.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "files/folders/TIteradorFitx.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/options/SpecialRows.h"

// "symbols/*.zip", in the program's folder.
static TStringNomFitx OfProgram(const char* nombre) {
    return TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << nombre;
}

static void AddFiles(const TStringNomFitx& patron, VectorP<TValCampo>& lista) {
    TIteradorFitx it(patron);
    while (it.Siguiente()) {
        const DString nombre = it.nom_fitx_ext();
        bool nuevo = !it.IsFolder;
        for (const TValCampo& v : lista) nuevo &= !(v.texto == nombre);
        if (nuevo) lista.Anyade(new TValCampo(lista.Numero(), nombre, nullptr));
    }
}

// A row that chooses one of some files, for a setting that keeps its name.
using FileLister = void (*)(VectorP<TValCampo>&);
static OptionRow OneOf(FileLister files, std::function<TstringConfig&()> setting) {
    return {[=](TCampoConfigRaro&, VectorP<TValCampo>& lista) {
                files(lista);
                return lista.Numero() > 0;
            },
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                val.texto = setting().d_str();
                VectorP<TValCampo> lista(10, 10);
                files(lista);
                for (const TValCampo& v : lista)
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
    return {[](TCampoConfigRaro&, VectorP<TValCampo>& lista) {
                return CacheBMP->Get_Lista_Iconos_Pointers(lista, true) != 0;
            },
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                TStringNomFitx nombre(setting().d_str());
                if (!nombre.Path_Absoluto()) nombre.Set_Path(OfProgram("symbols/movingmap.zip"));
                nombre.Anyade_Ext_sinohay("bmp");
                val.texto = nombre;
                return true;
            },
            [=](TCampoConfigRaro&, TValCampo& val, DString&) {
                setting() = TStringNomFitx(val.texto).nom_fitx_ext();
                return true;
            },
            nullptr};
}

static bool FolderValue(TCampoConfigRaro& f, TValCampo& val, bool) {
    TConfigDirs& dirs = f.GetConfigDirListAux();
    dirs.Init(false);
    if (const int i = f.numero - ROW_FirstFolder; dirs.Existe(i)) val.texto = dirs[i];
    return true;
}

static bool ChangeFolder(TCampoConfigRaro& f, TValCampo& val, DString&) {
    TConfigDirs& dirs = f.GetConfigDirListAux();
    dirs.Init(false);
    if (const int i = f.numero - ROW_FirstFolder; dirs.Existe(i))
        dirs[i] = val.texto;
    else
        dirs.Anyade(val.texto);
    dirs.Guarda();
    return true;
}

static void Packs(VectorP<TValCampo>& lista) { AddFiles(OfProgram("symbols/*.zip"), lista); }
static void OsmLayers(VectorP<TValCampo>& lista) { AddFiles(OfProgram("plugins/OSM/*.xml"), lista); }
static void GarminLayers(VectorP<TValCampo>& lista) { AddFiles(OfProgram("plugins/Garmin/*.xml"), lista); }
static void ColourScales(VectorP<TValCampo>& lista) {  // the user's own, and the program's
    TStringNomFitx theirOwn("*.hipcolrs");
    TColorVariableHipsometrico::SetPath(theirOwn);
    AddFiles(theirOwn, lista);
    AddFiles(OfProgram("*.hipcolrs"), lista);
}

void FileRows(OptionRows& rows) {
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
    rows[ROW_HeightColours].modify = [](TCampoConfigRaro& f, TValCampo& val, DString&) {
        if (f.visor) return f.visor->Config_SetValorStr("Colores", "Hypsometric_Colors", val.texto);
        Config->Colores.Hypsometric_Colors = val.texto;
        return true;
    };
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
    for (int n = ROW_FirstFolder; n <= ROW_LastFolder; n++)
        rows[n] = {nullptr, FolderValue, ChangeFolder, nullptr};
}
