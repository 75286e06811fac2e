#include "canvas/TSkinVarnoGPS.h"

#include "base/TRegistroUsuario.h"
#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/Warning_VarnoGPS.h"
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

constexpr int kCheckSide = 26, kSmallestIcon = 16, kWidestKeyedStrip = 10000;
constexpr int kWarningIconFile = 72001;

bool LoadStretched(TDibStretched9s& picture, const char* name) {
    if (!CargaImagenSkinB(name, picture.imagen)) return false;
    picture.dib = &picture.imagen;
    picture.Init(borde);
    return true;
}

TStringNomFitx InSkinFolder(const char* name) {
    TStringNomFitx path(name);
    if (!path.Path_Absoluto()) path.Set_Path_ExeD("symbols/skins");
    return path;
}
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
    LeeInt_GpsIni("ToolBarsGradientDir", ToolBarsGradientDir = 1);
    LeeInt_GpsIni("Menus_Owner_Draw", Menus_Owner_Draw = 1);
}

void TSkinVarnoGPS::LeeColor_GpsIni(const char* clave, TColorIG& color) const {
    DString texto;
    Config->GetValorStr(GetSkinSection(), clave, texto);
    if (texto.strlen())
        color = uint32_t(texto.atoi64());
    else if (Registro.EsModoProto())  // so that the file lists every key
        Config->SetValorStr(GetSkinSection(), clave, texto.Dsprintf("0x%08X", unsigned(color.color)));
}

void TSkinVarnoGPS::LeeInt_GpsIni(const char* key, int& value) const {
    DString text;
    Config->GetValorStr(GetSkinSection(), key, text);
    if (text.strlen()) value = int(text.atoi64());
}

bool TSkinVarnoGPS::InitVColor() {
    if (!legendRead_)
        legendRead_ = int(LoadStretched(vcolor_title_background, "vcolor_title_background.png")) &
                      LoadStretched(vcolor_background, "vcolor_background.png") &
                      CargaImagenSkinB("vcolor_shadow_bar.png", vcolor_shadow_bar) &
                      CargaImagenSkinB("vcolor_indicador.png", vcolor_indicador);
    return *legendRead_;
}

bool TSkinVarnoGPS::CargaImagenSkin(TDibIG& picture, const char* name) {
    return CargaImagenSkinB(name, picture);
}

TDibIG* TSkinVarnoGPS::CargaImagenSkin(const char* name) {
    const TStringNomFitx path = InSkinFolder(name);
    TDibIG* picture = CacheBMP->Carga_DIB_nomfitx(path, false, true);
    if (!picture) WarnErrorFileSkins(path, nullptr);
    return picture;
}

// `keyed`: the colour of its last pixel is transparent.
TDibIG& TSkinVarnoGPS::Strip(const char* file, bool keyed) {
    const auto [place, isNew] = strips_.try_emplace(file);
    TDibIG& strip = place->second;
    if (isNew && CargaImagenSkinB(file, strip)) {
        strip.SetYDirection(false);
        if (keyed && !strip.Tiene_Alphas()) strip.Crea_Alphas_RightBottom(kWidestKeyedStrip);
    }
    return strip;
}

bool TSkinVarnoGPS::GetCommandImage(int index, const DString& name, TDibIG& icon) {
    if (name == "0") return false;
    const bool ofElements = name.Vista().starts_with(".elems"), ofFields = name.Vista().starts_with(".campo");
    if (ofElements || ofFields) {
        index = std::atoi(name.c_str() + std::size(".elems") - 1);
    } else if (name.strlen()) {
        TDibIGformat file;
        DString error;
        if (file.Lee(InSkinFolder(name), error)) return icon.Asigna(file);
        Warning_VarnoGPS(kWarningIconFile, error, 1);
    }
    const TDibIG& strip = ofElements ? Strip("elements20.png", true)
                          : ofFields ? Strip("buttonsCampos24.png", true)
                                     : Strip("buttons24.png", false);
    const int side = std::abs(strip.Height());
    if (index < 0 || side < kSmallestIcon || index >= strip.Width() / side) return false;
    return strip.Copia_Trozo(icon, Celda(strip, index));
}

TDibIG* TSkinVarnoGPS::GetMenuCheckedImage() { return &Strip("checkedbutton.png", false); }

void TSkinVarnoGPS::Pinta_Menu_Checked(IDC& dc, const TRectIG& rect, bool checked) {
    const TDibIG& strip = *GetMenuCheckedImage();
    if (std::abs(strip.Height()) != kCheckSide) return;
    dc.StretchDIBits_Transparent({rect.left - 2, rect.top - 2, rect.right, rect.bottom},
                                 Celda(strip, checked ? 1 : 2), strip);
}

void TSkinVarnoGPS::Delete() { strips_.clear(); }

TRectIG TSkinVarnoGPS::lists_arrows_GetRect_down() {
    InitPropiedades();
    return Celda(updown_arrow, 1);
}

TRectIG TSkinVarnoGPS::buttons_more_GetRect(bool first) {
    InitPropiedades();
    const int half = buttons_more.Width() / 2, left = first ? 0 : half;
    return {left, 0, left + half, std::abs(buttons_more.Height())};
}

void TSkinVarnoGPS::InitPropiedades() {
    Init(false);
    if (std::exchange(leidas_, true)) return;
    LoadStretched(seccion_[0], "props_background_section.png");
    LoadStretched(seccion_[1], "props_background_section.png");
    TDibIG& negativo = seccion_[1].imagen;
    negativo.ConvertDIB_Bits(32);
    for (int y = 0; y < std::abs(negativo.Height()); y++)
        for (int x = 0; x < negativo.Width(); x++) {
            const TColorIG c = negativo.GetPixel(x, y);
            negativo.SetPixel(x, y, c.Negative(), c.Alpha());
        }
    LoadStretched(but_normal, "but_normal.png");
    LoadStretched(but_pressed, "but_pressed.png");
    const std::pair<TDibIG*, const char*> sueltas[] = {{&flecha_cerrada, "props_arrow_folders_closed.png"},
                                                       {&flecha_abierta, "props_arrow_folders_open.png"},
                                                       {&checks, "props_tree_checks.png"},
                                                       {&flechas_nav, "props_arrows_nav.png"},
                                                       {&editar, "props_edit.png"},
                                                       {&updown_arrow, "updown_arrow.png"},
                                                       {&bot_fields_select, "bot_fields_select.png"},
                                                       {&buttons_more, "buttons_more.png"},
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
