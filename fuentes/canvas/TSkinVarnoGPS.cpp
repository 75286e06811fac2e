/*
 * Holds the colours and small pictures for what the program paints itself. Init picks a theme,
 * derives each colour from it and lets the user's settings replace those that have a key. Pictures
 * are read on first use and kept: the legend's by InitVColor, those of property tables by
 * InitPropiedades, and command strips in a map by file name until Delete. InitPropiedades calls
 * Init first, because in the dark it recolours its pictures with what Init has chosen.
 */
#include "canvas/TSkinVarnoGPS.h"

#include "base/TRegistroUsuario.h"
#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/Warning_VarnoGPS.h"
#include "settings/TConfig.h"
#include "vcl/tabs/TabSkin.h"
#include "vcl/toolkit/DesktopTheme.h"

TSkinVarnoGPS SkinVarnoGPS;

namespace {

constexpr int kBorder = 10;

// For nights on a desktop whose theme has no dark variant.
const DesktopTheme kSoftDark{
    .panel = 0x353535, .window = 0x2D2D2D, .text = 0xECEEEE, .link = 0xEDAE78, .selection = 0x9E5315};

// What a colour is while the user hasn't set it: one of the theme's, with a share of the text's colour.
struct SkinColour {
    const char* key;  // null: not to be changed by the user
    TColorIG DesktopTheme::*from;
    float ink = 0;
};

using T = DesktopTheme;
// Init uses one index for this table and for EColor, so the rows must keep the order of the enum.
// A row too few would still compile and leave a null `from` at the end.
constexpr SkinColour kColours[TSkinVarnoGPS::NumColours] = {
    {"Background", &T::panel},
    {"BackgroundWin", &T::window},
    {nullptr, &T::window, 0.1f},
    {"TextWin", &T::text},
    {"ToolBar_bk1", &T::panel},
    {"ToolBar_bk2", &T::panel},
    {"Favorites_bk1", &T::panel},
    {"Favorites_bk2", &T::panel, 0.1f},
    {"MovingMap_bk1", &T::panel},
    {"MovingMap_bk2", &T::panel},
    {"ViewBar_bk1", &T::panel},
    {"ViewBar_bk2", &T::panel},
    {"EditBar_bk1", &T::panel},
    {"EditBar_bk2", &T::panel},
    {"MenuBackground", &T::window},
    {"MenuBackgroundMain", &T::panel},
    {"MenuText", &T::text},
    {"MenuSelectedBackground", &T::selection},
    {nullptr, &T::selection},
    {"MenuSelectedText", &T::selectedText},
    {"MenuSeparator", &T::window, 0.2f},
    {nullptr, &T::link},
    {nullptr, &T::window, 0.55f},
};

constexpr int kCheckSide = 26, kSmallestIcon = 16, kWidestKeyedStrip = 10000;
constexpr int kWarningIconFile = 72001;

// `dib` points at the object's own image, so the object must stay where it is while in use.
// Without the file neither `dib` nor the borders are set.
bool LoadStretched(TDibStretched9s& picture, const char* name) {
    if (!CargaImagenSkinB(name, picture.imagen)) return false;
    picture.dib = &picture.imagen;
    picture.Init(kBorder);
    return true;
}

// For drawings in black and grey on a dark ground: white becomes the ground, and black white.
void Invert(TDibIG& picture, const TColorIG& ground) {
    static constexpr int kWhite = 255;
    ChangePixels(picture, [floor = ground.MediaGrisQuick()](uint8_t* pixel) {
        // With a ground of 45, white 255 becomes 45, grey 128 becomes 172, and black would be 300
        // and is held at 255. The fourth byte, alpha, stays.
        for (int c = 0; c < 3; c++) pixel[c] = uint8_t(std::min<int>(kWhite, floor + kWhite - pixel[c]));
    });
}

TStringNomFitx InSkinFolder(const char* name) {
    TStringNomFitx path(name);
    if (!path.Path_Absoluto()) path.Set_Path_ExeD("symbols/skins");
    return path;
}
}  // namespace

void ChangePixels(TDibIG& picture, const std::function<void(uint8_t* pixel)>& change) {
    constexpr int kPixelBytes = 4;
    if (!picture.GetBits()) return;
    // `change` is to see plain colour values, so the multiplication by alpha is undone first; the
    // loop steps by four bytes, hence the 32 bits.
    picture.Cancel_PreMultiplied();
    picture.ConvertDIB_Bits(32);
    for (int y = 0; y < std::abs(picture.Height()); y++)
        for (int x = 0; x < picture.Width(); x++) change(picture.mem->Row(y) + x * kPixelBytes);
    if (picture.twice) ChangePixels(*picture.twice, change);
}

void TSkinVarnoGPS::Init(bool force) {
    const int night = Config->Windows.Vision_Nocturna != 0;
    // night_ starts at -1, so the first call always gets through. Only the setting is compared: a
    // new desktop theme needs `force`.
    if (!force && night == night_) return;
    // Must be set before the loop, as GetSkinSection reads it to choose the section for the user's
    // colours.
    night_ = night;
    const DesktopTheme& theme = night && !CurrentTheme.IsDark() ? kSoftDark : CurrentTheme;
    for (int i = 0; i < NumColours; i++) {
        // The theme's colour goes in first and stays unless the user has set the key. `ink` is the
        // share of the text's colour: 0 leaves `from` as it is, and 0.1 between a window of 45 and
        // a text of 238 gives about 64.
        Media_Colores(theme.text, theme.*kColours[i].from, colours_[i], kColours[i].ink);
        if (kColours[i].key) LeeColor_GpsIni(kColours[i].key, colours_[i]);
        colours_[i].DescodificaColorSistema();
    }
    SkinPestanyas.background = colours_[Background];
    if (std::exchange(dark_, theme.IsDark()) != dark_) read_ = false;
    // Its row holds the theme's plain selection colour, which is darkened here: 100 becomes 60.
    // Having no key, the border doesn't follow a MenuSelectedBackground set by the user.
    colours_[MenuSelectedBorder].MultiplicaPor(0.6f);
    // The assignment restores the default before the key is read, so a value from the other
    // section doesn't linger when this one has none.
    LeeInt_GpsIni("ToolBarsGradientDir", ToolBarsGradientDir = 1);
    LeeInt_GpsIni("Menus_Owner_Draw", Menus_Owner_Draw = 1);
}

void TSkinVarnoGPS::LeeColor_GpsIni(const char* key, TColorIG& color) const {
    DString text;
    Config->GetValorStr(GetSkinSection(), key, text);
    // An empty value counts as not set, so the empty keys written below change no colour. The
    // number is read in 64 bits, as a colour with its top bit set doesn't fit a signed int.
    if (text.strlen())
        color = uint32_t(text.atoi64());
    else if (Registro.EsModoProto())  // so that the file lists every key
        Config->SetValorStr(GetSkinSection(), key, "");
}

void TSkinVarnoGPS::LeeInt_GpsIni(const char* key, int& value) const {
    DString text;
    Config->GetValorStr(GetSkinSection(), key, text);
    if (text.strlen()) value = int(text.atoi64());
}

bool TSkinVarnoGPS::InitVColor() {
    // Joined by & and not &&, so that all four are loaded even when one is missing. A failure is
    // remembered too, and not tried again.
    if (!legendRead_)
        legendRead_ = int(LoadStretched(vcolor_title_background, "vcolor_title_background.png")) &
                      LoadStretched(vcolor_background, "vcolor_background.png") &
                      CargaImagenSkinB("vcolor_shadow_bar.png", vcolor_shadow_bar) &
                      CargaImagenSkinB("vcolor_indicador.png", vcolor_indicator);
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
    // The entry is made before the file is read, so a missing file leaves an empty strip and isn't
    // tried again until Delete. Adding other strips to the map doesn't move this one.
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
    const bool ofElements = name.View().starts_with(".elems"), ofFields = name.View().starts_with(".campo");
    if (ofElements || ofFields) {
        // Both prefixes have six characters, so one offset serves for both: ".campo12" gives 12.
        // Without digits it is cell 0.
        index = std::atoi(name.c_str() + std::size(".elems") - 1);
    } else if (name.strlen()) {
        TDibIGformat file;
        DString error;
        // A file that can't be read is warned of, and the command then gets its usual cell at
        // `index`.
        if (file.Lee(InSkinFolder(name), error)) return icon.Asigna(file);
        Warning_VarnoGPS(kWarningIconFile, error, 1);
    }
    const TDibIG& strip = ofElements ? Strip("elements20.png", true)
                          : ofFields ? Strip("buttonsCampos24.png", true)
                                     : Strip("buttons24.png", false);
    const int side = std::abs(strip.Height());
    // The side is tested before the division, so an empty strip with side 0 ends here. A strip of
    // 240 x 24 has the cells 0 to 9.
    if (index < 0 || side < kSmallestIcon || index >= strip.Width() / side) return false;
    return strip.Copia_Trozo(icon, Cell(strip, index));
}

TDibIG* TSkinVarnoGPS::GetMenuCheckedImage() { return &Strip("checkedbutton.png", false); }

void TSkinVarnoGPS::Pinta_Menu_Checked(IDC& dc, const TRectIG& rect, bool checked) {
    const TDibIG& strip = *GetMenuCheckedImage();
    // The cells are taken to be 26 pixels square; with another height nothing is painted.
    if (std::abs(strip.Height()) != kCheckSide) return;
    dc.StretchDIBits_Transparent({rect.left - 2, rect.top - 2, rect.right, rect.bottom},
                                 Cell(strip, checked ? 1 : 2), strip);
}

// Ends the life of the picture that GetMenuCheckedImage pointed to, so that pointer must not be
// kept across this call.
void TSkinVarnoGPS::Delete() { strips_.clear(); }

TRectIG TSkinVarnoGPS::lists_arrows_GetRect_down() {
    InitPropiedades();
    return Cell(updown_arrow, 1);
}

TRectIG TSkinVarnoGPS::buttons_more_GetRect(bool first) {
    InitPropiedades();
    // The width is known only once the pictures are read, hence the call above. An odd width
    // leaves its last column out of both halves.
    const int half = buttons_more.Width() / 2, left = first ? 0 : half;
    return {left, 0, left + half, std::abs(buttons_more.Height())};
}

void TSkinVarnoGPS::InitPropiedades() {
    Init(false);
    if (std::exchange(read_, true)) return;
    LoadStretched(section_, "props_background_section.png");
    LoadStretched(but_normal, "but_normal.png");
    LoadStretched(but_pressed, "but_pressed.png");
    const std::pair<TDibIG*, const char*> looseOnes[] = {{&closedArrow, "props_arrow_folders_closed.png"},
                                                         {&openArrow, "props_arrow_folders_open.png"},
                                                         {&checks, "props_tree_checks.png"},
                                                         {&navArrows, "props_arrows_nav.png"},
                                                         {&edit, "props_edit.png"},
                                                         {&updown_arrow, "updown_arrow.png"},
                                                         {&bot_fields_select, "bot_fields_select.png"},
                                                         {&buttons_more, "buttons_more.png"},
                                                         {&elements, "elements20.png"},
                                                         {&fields, "buttonsCampos16.png"}};
    for (const auto& [dib, name] : looseOnes) CargaImagenSkinB(name, *dib);
    // What follows may run only on pictures just loaded, which read_ sees to: a second Invert
    // would turn a ground of 45 back into 255.
    if (!dark_) return;
    for (TDibIG* picture :
         {&section_.imagen, &but_normal.imagen, &but_pressed.imagen, &closedArrow, &openArrow, &updown_arrow})
        Invert(*picture, colours_[BackgroundWin]);
    for (TDibIG* icons : {&elements, &fields}) ChangePixels(*icons, LightenInk);
}

// `n` isn't checked against the width. Cell 3 of a strip 20 high is {60, 0, 80, 20}.
TRectIG TSkinVarnoGPS::Cell(const TDibIG& strip, int n) {
    const int side = std::abs(strip.Height());
    return {n * side, 0, (n + 1) * side, side};
}

bool TSkinVarnoGPS::Rect_props_arrows_nav(TRectIG& out, bool next, bool pressed, bool above, bool disabled) {
    // Disabled goes before pressed, and pressed before hovered. The cells for `next` mirror the
    // others from the far end: pressed is 1 or 6, idle 3 or 4. InitPropiedades must have run, as
    // nothing is loaded here.
    const int n = disabled ? 0 : pressed ? 1 : above ? 2 : 3;
    out = Cell(SkinVarnoGPS.navArrows, next ? 7 - n : n);
    return true;
}

bool TSkinVarnoGPS::Rect_props_edit(TRectIG& out, bool pressed, bool above) {
    out = Cell(SkinVarnoGPS.edit, pressed ? 0 : above ? 1 : 2);
    return true;
}

void TSkinVarnoGPS::PaintFocus(IDC& dc, const TRectIG& row, EColor colour) const {
    // The lower edge keeps one pixel row free: a row from 0 to 20 gets it at 18.
    const int right = row.right - 1, bottom = row.bottom - 2;
    dc.SetPen((*this)[colour]);
    dc.Line(row.left, row.top, right, row.top);
    dc.Line(right, row.top, right, bottom);
    dc.Line(right, bottom, row.left, bottom);
    dc.Line(row.left, bottom, row.left, row.top);
}

void TSkinVarnoGPS::Pinta_BotonCerrarX(IDC& dc, TRectIG& rect, int flags) {
    SkinPestanyas.InitPestanyas();
    enum { Hovered = 4, Pressed = 0x10 };
    const TDibIG& dib = flags & Pressed   ? SkinPestanyas.closePressed
                        : flags & Hovered ? SkinPestanyas.closeHover
                                          : SkinPestanyas.close;
    const int width = dib.Width(), height = std::abs(dib.Height()), middle = (rect.top + rect.bottom) / 2;
    // The caller's left edge isn't used. A picture of 16 x 16 in a box with right 200, top 0 and
    // bottom 30 gives left 182, top 7 and bottom 23. The rectangle changes even if there is no
    // picture to draw.
    rect.left = rect.right - 2 - width;
    rect.top = middle - height / 2;
    rect.bottom = middle + height / 2;
    if (width)
        dc.StretchDIBits_Transparent({rect.left, rect.top, rect.left + width, rect.top + height},
                                     {0, 0, width, height}, dib);
}
