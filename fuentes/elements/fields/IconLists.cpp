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

void Anyade_Icono(VectorP<TValCampo>& lista, int numero, const TStringNomFitx& icono, bool con_path,
                  TDibIG* dib = nullptr) {
    Anyade(lista, numero, con_path ? DString(icono) : icono.nom_fitx_sinext(), dib);
}

// "No icon"
void Anyade_Sin_Icono(VectorP<TValCampo>& lista) { Anyade(lista, 0, PtrIdiomaDef->Balizas[26]); }

constexpr const char* SEPARADOR = "--------------";

// The icons chosen last, numbered from `n` on; the next free number.
int Anyade_Recientes(VectorP<TValCampo>& lista, int n, bool con_path, const TStringNomFitx& carpeta) {
    TConfigRecent& recientes = Config->Files.Recent_Symbols;
    recientes.ReadRecents();
    for (int i = 0; i < recientes.Numero(); i++) {
        TStringNomFitx icono(recientes[i]);
        if (!icono.strlen()) continue;
        if (carpeta.strlen() && !icono.Path_Absoluto()) icono.Set_Path(carpeta);
        Anyade_Icono(lista, n++, icono, con_path);
    }
    return n;
}

}  // namespace

int TCacheBMP::Get_Lista_Iconos_Zip(const char* pack, VectorP<TValCampo>& lista, bool con_path) {
    const TStringNomFitx zip = GetFitxZipSymbols(pack);
    VectorS<DString> entradas;
    GetListaZip(zip, entradas);
    std::vector<DString> iconos;
    for (const DString& e : entradas)
        if (Es_Imagen(e)) iconos.push_back(e);
    std::sort(iconos.begin(), iconos.end(),
              [](const DString& a, const DString& b) { return Dstrcmpi(a, b) < 0; });
    int n = 0;
    for (const DString& e : iconos) {
        TStringNomFitx icono = zip;
        icono << e;
        Anyade_Icono(lista, ++n, icono, con_path, Carga_DIB_nomfitx(icono, false, true));
    }
    return n;
}

int TCacheBMP::Get_Lista_Iconos_vbmp(const char* pack, VectorP<TValCampo>& lista, bool con_path) {
    const DString nombre = TStringNomFitx(pack).nom_fitx_ext();
    for (size_t i = 0; indexado_ && i < index_.size(); i++) {
        if (Dstrcmpi(index_[i].pack, nombre) != 0) continue;
        TStringNomFitx icono(pack);
        icono << index_[i].fichero;
        Anyade_Icono(lista, int(i) + 1, icono, con_path);
    }
    return lista.Numero();
}

int TCacheBMP::Get_Lista_Iconos(const char* origen, VectorP<TValCampo>& lista, bool con_path,
                                bool recientes) {
    int n = 0;
    if (recientes && (n = Anyade_Recientes(lista, 0, con_path, "")) > 0) Anyade(lista, n++, SEPARADOR);

    const TStringNomFitx nombre(origen);
    if (TFitxUtils::Verifica_Existencia_Archivo(nombre)) {
        if (nombre.es_extension("zip")) return Get_Lista_Iconos_Zip(origen, lista, con_path);
        if (nombre.es_extension("vbmp")) return Get_Lista_Iconos_vbmp(origen, lista, con_path);
    }
    for (const char* patron : {"*.BMP", "*.ICO"}) {
        TStringNomFitx todos = nombre;
        TIteradorFitx it(todos << patron);
        while (it.Siguiente())
            if (!it.EsCarpeta) Anyade_Icono(lista, n++, it, con_path);
    }
    return n;
}

int TCacheBMP::Get_Lista_Iconos_Wpts(VectorP<TValCampo>& lista, bool con_path, bool recientes) {
    Anyade_Sin_Icono(lista);
    const DString pack = Config->Directorios.IconosBalizas_Combo_2.d_str();
    int n = 1;
    if (recientes && (n = Anyade_Recientes(lista, 1, con_path, GetFitxZipSymbols(pack))) > 1)
        Anyade(lista, 0, SEPARADOR);
    return Get_Lista_Iconos_Zip(pack, lista, con_path) + n;
}

int TCacheBMP::Get_Lista_Iconos_Pointers(VectorP<TValCampo>& lista, bool con_path) {
    return Get_Lista_Iconos_Zip(Config->Directorios.dir_icons_movingmap_3.d_str(), lista, con_path);
}

int TCacheBMP::Get_Lista_Iconos_PuntTracks(VectorP<TValCampo>& lista, bool con_path) {
    Anyade_Sin_Icono(lista);
    return Get_Lista_Iconos_Zip(Config->Directorios.CouseTrackIcons_3.d_str(), lista, con_path);
}

int TCacheBMP::Get_Lista_Iconos_Tracks(VectorP<TValCampo>& lista, bool con_path) {
    Anyade_Sin_Icono(lista);
    TStringNomFitx carpeta = TStringNomFitx::Ret_Path_Exe();
    carpeta << "symbols"
            << "IconsPlay";
    return Get_Lista_Iconos(carpeta, lista, con_path, false) + 1;
}

int TCacheBMP::Get_Lista_PenStyles(VectorP<TValCampo>& lista, bool con_ninguno) {
    lista.Vacia();
    if (con_ninguno) Anyade(lista, -1, PtrIdiomaDef->Mapas[164]);  // "Not set"
    for (int i = 0; i < StandardIDCStyles.PenCount(); i++)
        if (const char* nombre = StandardIDCStyles.PenName(i))
            Anyade(lista, i, nombre, StandardIDCStyles.GetDibLineStyleId(i, -1));
    return lista.Numero();
}
