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

void Add(VectorP<TValCampo>& list, int number, const char* text, TDibIG* dib = nullptr) {
    list.Anyade(new TValCampo(number, text, dib));
}

void Anyade_Icono(VectorP<TValCampo>& list, int number, const TStringNomFitx& icon, bool withPath,
                  TDibIG* dib = nullptr) {
    Add(list, number, withPath ? DString(icon) : icon.nom_fitx_sinext(), dib);
}

// "No icon"
void AddNoIcon(VectorP<TValCampo>& list) { Add(list, 0, PtrIdiomaDef->Balizas[26]); }

constexpr const char* kSeparator = "--------------";

// The icons chosen last, numbered from `n` on; the next free number.
int AddRecent(VectorP<TValCampo>& list, int n, bool withPath, const TStringNomFitx& folder) {
    // Empty entries are skipped and take no number, so the count has no gaps. A name without a
    // path is completed with folder, if one is given. With n of 1 and three icons the result is 4.
    TConfigRecent& recent = Config->Files.Recent_Symbols;
    recent.ReadRecents();
    for (int i = 0; i < recent.Numero(); i++) {
        TStringNomFitx icon(recent[i]);
        if (!icon.strlen()) continue;
        if (folder.strlen() && !icon.Path_Absoluto()) icon.Set_Path(folder);
        Anyade_Icono(list, n++, icon, withPath);
    }
    return n;
}

}  // namespace

// Lists the pictures of an archive, sorted by the name shown and numbered from 1 in that order.
// The result is the number of icons from this pack, without what the list already held.
int TCacheBMP::Get_Lista_Iconos_Zip(const char* pack, VectorP<TValCampo>& list, bool withPath) {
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
        // Done after IsOffered, which gets the name as it is. From here on the name serves just
        // for sorting; the list takes its text from the file.
        shown.SimplificaAcentosEnyesEtc();
        icons.push_back({shown, file, picture});
    }
    std::ranges::stable_sort(icons,
                             [](const Icon& a, const Icon& b) { return a.shown.Strcmpi(b.shown) < 0; });
    int n = 0;
    for (const Icon& icon : icons) Anyade_Icono(list, ++n, icon.file, withPath, icon.picture);
    return n;
}

// An icon's number is its place in index_ plus 1, so the numbers have gaps where the index holds
// icons of other packs. Without an index nothing is added.
int TCacheBMP::Get_Lista_Iconos_vbmp(const char* pack, VectorP<TValCampo>& list, bool withPath) {
    const DString name = TStringNomFitx(pack).nom_fitx_ext();
    for (size_t i = 0; indexed_ && i < index_.size(); i++) {
        if (Dstrcmpi(index_[i].pack, name) != 0) continue;
        TStringNomFitx icon(pack);
        icon << index_[i].fichero;
        Anyade_Icono(list, int(i) + 1, icon, withPath);
    }
    return list.Numero();
}

int TCacheBMP::Get_Lista_Iconos(const char* source, VectorP<TValCampo>& list, bool withPath, bool recent) {
    int n = 0;
    if (recent && (n = AddRecent(list, 0, withPath, "")) > 0) Add(list, n++, kSeparator);

    const TStringNomFitx name(source);
    // A source that isn't an existing zip or vbmp file is searched as a folder.
    if (TFitxUtils::Verifica_Existencia_Archivo(name)) {
        if (name.es_extension("zip")) return Get_Lista_Iconos_Zip(source, list, withPath);
        if (name.es_extension("vbmp")) return Get_Lista_Iconos_vbmp(source, list, withPath);
    }
    for (const char* pattern : {"*.BMP", "*.ICO"}) {
        // A fresh copy for each pattern, because << appends to the name itself.
        TStringNomFitx all = name;
        TIteradorFitx it(all << pattern);
        while (it.Siguiente())
            if (!it.IsFolder) Anyade_Icono(list, n++, it, withPath);
    }
    return n;
}

// "No icon" has number 0 and the recent ones start at 1, so an n above 1 means that there were
// some. In the result n also counts "No icon": three recent and ten in the pack give 4 + 10 = 14,
// the separator left out.
int TCacheBMP::Get_Lista_Iconos_Wpts(VectorP<TValCampo>& list, bool withPath, bool recent) {
    AddNoIcon(list);
    const DString pack = Config->Directorios.IconosBalizas_Combo_2.d_str();
    int n = 1;
    if (recent && (n = AddRecent(list, 1, withPath, GetFitxZipSymbols(pack))) > 1) Add(list, 0, kSeparator);
    return Get_Lista_Iconos_Zip(pack, list, withPath) + n;
}

int TCacheBMP::Get_Lista_Iconos_Pointers(VectorP<TValCampo>& list, bool withPath) {
    return Get_Lista_Iconos_Zip(Config->Directorios.dir_icons_movingmap_3.d_str(), list, withPath);
}

int TCacheBMP::Get_Lista_Iconos_PuntTracks(VectorP<TValCampo>& list, bool withPath) {
    AddNoIcon(list);
    return Get_Lista_Iconos_Zip(Config->Directorios.CouseTrackIcons_3.d_str(), list, withPath);
}

int TCacheBMP::Get_Lista_Iconos_Tracks(VectorP<TValCampo>& list, bool withPath) {
    AddNoIcon(list);
    TStringNomFitx folder = TStringNomFitx::Ret_Path_Exe();
    folder << "symbols"
           << "IconsPlay";
    return Get_Lista_Iconos(folder, list, withPath, false) + 1;
}

// Those that come with the program have a name in each language.
static const char* ShownPenName(int style) {
    // The translated names follow one another in the order of the styles, so style 3 has the text
    // three after "Solid". Styles from 20 on show the name they have. Without a name the result is
    // null, and Get_Lista_PenStyles leaves the style out.
    constexpr auto kSolid = TIdiomaDefGPS::Mapas(22620);  // "Solid"
    constexpr int kNames = 20;                            // the last is "Power line"
    const char* name = StandardIDCStyles.PenName(style);
    return name && style < kNames ? kSolid.Next(style).c_str() : name;
}

// Empties the list first, which the lists of icons don't. -1 stands for no choice because 0 is a
// style, and the numbers are the styles' own, with gaps where a style has no name.
int TCacheBMP::Get_Lista_PenStyles(VectorP<TValCampo>& list, bool withNone) {
    list.Vacia();
    if (withNone) Add(list, -1, PtrIdiomaDef->Mapas[164]);  // "Not set"
    for (int i = 0; i < StandardIDCStyles.PenCount(); i++)
        if (const char* name = ShownPenName(i))
            Add(list, i, name, StandardIDCStyles.GetDibLineStyleId(i, -1));
    return list.Numero();
}
