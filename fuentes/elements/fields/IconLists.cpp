// The lists of icons and line styles that the user chooses from.

#include "drawing/TStandardIDCStyles.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/TValCampo.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace {

void Anyade(VectorP<TValCampo>& lista, int numero, const char* texto, TDibIG* dib = nullptr) {
    lista.Anyade(new TValCampo(numero, texto, dib));
}

void Anyade_Icono(VectorP<TValCampo>& lista, int numero, const TStringNomFitx& icono, bool withPath,
                  TDibIG* dib = nullptr) {
    Anyade(lista, numero, withPath ? DString(icono) : icono.nom_fitx_sinext(), dib);
}

// "No icon"
void AddNoIcon(VectorP<TValCampo>& lista) { Anyade(lista, 0, PtrIdiomaDef->Balizas[26]); }

constexpr const char* kSeparator = "--------------";

// The icons chosen last, numbered from `n` on; the next free number.
int AddRecent(VectorP<TValCampo>& lista, int n, bool withPath, const TStringNomFitx& carpeta) {
    TConfigRecent& recent = Config->Files.Recent_Symbols;
    recent.ReadRecents();
    for (int i = 0; i < recent.Numero(); i++) {
        TStringNomFitx icono(recent[i]);
        if (!icono.strlen()) continue;
        if (carpeta.strlen() && !icono.Path_Absoluto()) icono.Set_Path(carpeta);
        Anyade_Icono(lista, n++, icono, withPath);
    }
    return n;
}

}  // namespace

int TCacheBMP::Get_Lista_Iconos_Zip(const char* pack, VectorP<TValCampo>& lista, bool withPath) {
    const TStringNomFitx zip = GetFitxZipSymbols(pack);
    VectorS<DString> entries;
    GetListaZip(zip, entries);
    struct Icon {
        DString shown;
        TStringNomFitx file;
        TDibIG* picture;
    };
    std::vector<Icon> icons;
    for (const DString& e : entries) {
        if (!IsPicture(e)) continue;
        TStringNomFitx file = zip;
        file << e;
        TDibIG* picture = Carga_DIB_nomfitx(file, false, true);
        DString shown = ShownName(file, picture);
        if (!IsOffered(shown)) continue;
        shown.SimplificaAcentosEnyesEtc();
        icons.push_back({shown, file, picture});
    }
    std::ranges::stable_sort(icons,
                             [](const Icon& a, const Icon& b) { return a.shown.Strcmpi(b.shown) < 0; });
    int n = 0;
    for (const Icon& icon : icons) Anyade_Icono(lista, ++n, icon.file, withPath, icon.picture);
    return n;
}

int TCacheBMP::Get_Lista_Iconos_vbmp(const char* pack, VectorP<TValCampo>& lista, bool withPath) {
    const DString nombre = TStringNomFitx(pack).nom_fitx_ext();
    for (size_t i = 0; indexed_ && i < index_.size(); i++) {
        if (Dstrcmpi(index_[i].pack, nombre) != 0) continue;
        TStringNomFitx icono(pack);
        icono << index_[i].fichero;
        Anyade_Icono(lista, int(i) + 1, icono, withPath);
    }
    return lista.Numero();
}

int TCacheBMP::Get_Lista_Iconos(const char* origen, VectorP<TValCampo>& lista, bool withPath, bool recent) {
    int n = 0;
    if (recent && (n = AddRecent(lista, 0, withPath, "")) > 0) Anyade(lista, n++, kSeparator);

    const TStringNomFitx nombre(origen);
    if (TFitxUtils::Verifica_Existencia_Archivo(nombre)) {
        if (nombre.es_extension("zip")) return Get_Lista_Iconos_Zip(origen, lista, withPath);
        if (nombre.es_extension("vbmp")) return Get_Lista_Iconos_vbmp(origen, lista, withPath);
    }
    for (const char* patron : {"*.BMP", "*.ICO"}) {
        TStringNomFitx all = nombre;
        TIteradorFitx it(all << patron);
        while (it.Siguiente())
            if (!it.IsFolder) Anyade_Icono(lista, n++, it, withPath);
    }
    return n;
}

int TCacheBMP::Get_Lista_Iconos_Wpts(VectorP<TValCampo>& lista, bool withPath, bool recent) {
    AddNoIcon(lista);
    const DString pack = Config->Directorios.IconosBalizas_Combo_2.d_str();
    int n = 1;
    if (recent && (n = AddRecent(lista, 1, withPath, GetFitxZipSymbols(pack))) > 1)
        Anyade(lista, 0, kSeparator);
    return Get_Lista_Iconos_Zip(pack, lista, withPath) + n;
}

int TCacheBMP::Get_Lista_Iconos_Pointers(VectorP<TValCampo>& lista, bool withPath) {
    return Get_Lista_Iconos_Zip(Config->Directorios.dir_icons_movingmap_3.d_str(), lista, withPath);
}

int TCacheBMP::Get_Lista_Iconos_PuntTracks(VectorP<TValCampo>& lista, bool withPath) {
    AddNoIcon(lista);
    return Get_Lista_Iconos_Zip(Config->Directorios.CouseTrackIcons_3.d_str(), lista, withPath);
}

int TCacheBMP::Get_Lista_Iconos_Tracks(VectorP<TValCampo>& lista, bool withPath) {
    AddNoIcon(lista);
    TStringNomFitx carpeta = TStringNomFitx::Ret_Path_Exe();
    carpeta << "symbols"
            << "IconsPlay";
    return Get_Lista_Iconos(carpeta, lista, withPath, false) + 1;
}

// Those that come with the program have a name in each language.
static const char* ShownPenName(int style) {
    constexpr auto kSolid = TIdiomaDefGPS::Mapas(22620);  // "Solid"
    constexpr int kNames = 20;                            // the last is "Power line"
    const char* name = StandardIDCStyles.PenName(style);
    return name && style < kNames ? kSolid.Next(style).c_str() : name;
}

int TCacheBMP::Get_Lista_PenStyles(VectorP<TValCampo>& lista, bool withNone) {
    lista.Vacia();
    if (withNone) Anyade(lista, -1, PtrIdiomaDef->Mapas[164]);  // "Not set"
    for (int i = 0; i < StandardIDCStyles.PenCount(); i++)
        if (const char* nombre = ShownPenName(i))
            Anyade(lista, i, nombre, StandardIDCStyles.GetDibLineStyleId(i, -1));
    return lista.Numero();
}
