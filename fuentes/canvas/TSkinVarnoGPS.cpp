#include "canvas/TSkinVarnoGPS.h"

#include "drawing/IDC.h"
#include "settings/TConfig.h"
#include "vcl/tabs/TabSkin.h"

TSkinVarnoGPS SkinVarnoGPS;

namespace {

constexpr int borde = 10;

// A colour of the desktop theme, which is found out later.
constexpr TColorIG Sistema(int indice) { return uint32_t(indice | 0x80) << 24; }

struct ColorSkin {
    const char* clave;  // null: not to be changed by the user
    TColorIG dia, noche;
};
constexpr TColorIG gris = 0xF0F0F0, negro = TColoresIG::Black, blanco = TColoresIG::White;
constexpr ColorSkin colores[TSkinVarnoGPS::NumColores] = {
    {"Background", 0xF5F5F5, negro},
    {"BackgroundWin", Sistema(5), negro},
    {nullptr, 0xE6E6E6, 0x282828},
    {"TextWin", Sistema(8), blanco},
    {"ToolBar_bk1", gris, negro},
    {"ToolBar_bk2", gris, negro},
    {"Favorites_bk1", gris, negro},
    {"Favorites_bk2", 0xDBDBDB, negro},
    {"MovingMap_bk1", gris, negro},
    {"MovingMap_bk2", gris, negro},
    {"ViewBar_bk1", gris, negro},
    {"ViewBar_bk2", gris, negro},
    {"EditBar_bk1", gris, negro},
    {"EditBar_bk2", gris, negro},
    {"MenuBackground", Sistema(4), negro},
    {"MenuBackgroundMain", 0xF5F5F5, negro},
    {"MenuText", Sistema(7), blanco},
    {"MenuSelectedBackground", Sistema(13), TColoresIG::LtBlue},
    {nullptr, Sistema(13), TColoresIG::LtBlue},
    {"MenuSelectedText", Sistema(14), blanco},
    {"MenuSeparator", TColoresIG::LtGray, blanco},
};

}  // namespace

void TSkinVarnoGPS::Init(bool forzar) {
    const int noche = Config->Windows.Vision_Nocturna != 0;
    if (!forzar && noche == noche_) return;
    noche_ = noche;
    SkinPestanyas.background = noche ? colores[Background].noche : colores[Background].dia;
    for (int i = 0; i < NumColores; i++) {
        colores_[i] = noche ? colores[i].noche : colores[i].dia;
        if (colores[i].clave) LeeColor_GpsIni(colores[i].clave, colores_[i]);
        colores_[i].DescodificaColorSistema();
    }
    colores_[MenuSelectedBorder].MultiplicaPor(0.6f);
}

void TSkinVarnoGPS::LeeColor_GpsIni(const char* clave, TColorIG& color) const {
    DString texto;
    Config->GetValorStr(GetSkinSection(), clave, texto);
    if (texto.strlen()) color = uint32_t(texto.atoi64());
}

void TSkinVarnoGPS::InitPropiedades() {
    Init(false);
    if (std::exchange(leidas_, true)) return;
    const auto estirada = [](TDibStretched9s& d, const char* nombre) {
        if (!CargaImagenSkinB(nombre, d.imagen)) return;
        d.dib = &d.imagen;
        d.Init(borde);
    };
    estirada(seccion_[0], "props_background_section.png");
    estirada(seccion_[1], "props_background_section.png");
    TDibIG& negativo = seccion_[1].imagen;
    negativo.ConvertDIB_Bits(32);
    for (int y = 0; y < std::abs(negativo.Height()); y++)
        for (int x = 0; x < negativo.Width(); x++) {
            const TColorIG c = negativo.GetPixel(x, y);
            negativo.SetPixel(x, y, c.Negative(), c.Alpha());
        }
    estirada(but_normal, "but_normal.png");
    estirada(but_pressed, "but_pressed.png");
    const std::pair<TDibIG*, const char*> sueltas[] = {{&flecha_cerrada, "props_arrow_folders_closed.png"},
                                                       {&flecha_abierta, "props_arrow_folders_open.png"},
                                                       {&checks, "props_tree_checks.png"},
                                                       {&flechas_nav, "props_arrows_nav.png"},
                                                       {&editar, "props_edit.png"},
                                                       {&elementos, "elements20.png"}};
    for (const auto& [dib, nombre] : sueltas) CargaImagenSkinB(nombre, *dib);
}

TRectIG TSkinVarnoGPS::Celda(const TDibIG& tira, int n) {
    const int lado = std::abs(tira.Height());
    return {n * lado, 0, (n + 1) * lado, lado};
}

bool TSkinVarnoGPS::Rect_props_arrows_nav(TRectIG& out, bool siguiente, bool pulsada, bool encima,
                                          bool desactivada) {
    const int n = desactivada ? 0 : pulsada ? 1 : encima ? 2 : 3;
    out = Celda(SkinVarnoGPS.flechas_nav, siguiente ? 7 - n : n);
    return true;
}

bool TSkinVarnoGPS::Rect_props_edit(TRectIG& out, bool pulsado, bool encima) {
    out = Celda(SkinVarnoGPS.editar, pulsado ? 0 : encima ? 1 : 2);
    return true;
}

void TSkinVarnoGPS::Pinta_BotonCerrarX(IDC& dc, TRectIG& rect, int flags) {
    SkinPestanyas.InitPestanyas();
    const TDibIG& dib = flags & 0x10 ? SkinPestanyas.cerrar_pulsado
                        : flags & 4  ? SkinPestanyas.cerrar_encima
                                     : SkinPestanyas.cerrar;
    const int ancho = dib.Width(), alto = std::abs(dib.Height()), medio = (rect.top + rect.bottom) / 2;
    rect.left = rect.right - 2 - ancho;
    rect.top = medio - alto / 2;
    rect.bottom = medio + alto / 2;
    if (ancho)
        dc.StretchDIBits_Transparent({rect.left, rect.top, rect.left + ancho, rect.top + alto},
                                     {0, 0, ancho, alto}, dib);
}
