/*
 * Decides whether a layer shows at a given scale and which style, brush and icon it shows with.
 * The scale tests share ChainShows, which climbs from a layer through its parents, and differ in
 * the unit of the limits they compare. Those limits are worked out from zoom_prox and zoom_dist by
 * UpdateEscalasMPix, which must run again whenever either changes. The list versions find a layer
 * by its id or go through ForEachLayer.
 */
#include "base/TRegistroUsuario.h"
#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "settings/NightColours.h"

namespace {

// Limits up to this value count as absent, which also keeps the reciprocals in UpdateEscalasMPix
// finite, at 100000 at most.
constexpr float kLeastLimit = 0.00001f;
constexpr int kLayerPicture = 6, kActiveLayerPicture = 12;  // of the data tree

// The layer and all above it are switched on, and those with limits are `inRange`.
template <class Layer, class InRange>
bool ChainShows(Layer* layer, InRange inRange) {
    // One refusal on the way up settles it, so a sublayer stays hidden while its parent is out of
    // range. Layers without hay_zoom are not asked about the scale.
    for (; layer; layer = layer->GetCapaMadre())
        if (!layer->bits.visible || !layer->visible2 || (layer->hay_zoom && !inRange(*layer))) return false;
    return true;
}

// Keeps the limits as whole numbers with `shift` binary places: 0.5 at shift 16 becomes 32768. The
// shift is stored too, so that EsPintablePixMi can tell whether they fit its argument.
void SetFixedPointLimits(TCapaPolilineas& layer, int shift) {
    layer.shift_pixmi = shift;
    layer.pixmi_prox = TruncInt(std::ldexp(layer.pixm_prox, shift));
    layer.pixmi_dist = TruncInt(std::ldexp(layer.pixm_dist, shift));
}

// Lays light red over a copy of the icon, leaving the icon itself as it is. Returns null when the
// painting cannot begin or end.
std::unique_ptr<TDibIGyMask> Tinted(const TDibIGyMask& icon) {
    constexpr int kTint = 64;
    // The height of a bitmap may be negative, depending on the order of its rows, so its size is
    // taken.
    const TRectIG all(0, 0, icon.Width(), std::abs(icon.Height()));
    IDC dc;
    auto tinted = std::make_unique<TDibIGyMask>();
    if (!dc.BeginPaintDib(all)) return nullptr;
    dc.Clear(TColoresIG::White);
    dc.StretchDIBits_Transparent(all, all, icon);
    dc.SetBrush(TColoresIG::LtRed);
    dc.RectangleA(all, kTint);
    if (!dc.EndPaintDib(*tinted)) return nullptr;
    if (tinted->Bits_Per_Pixel() == 32) tinted->ConvertDIB_32_24();
    return tinted;
}

}  // namespace

// ---- A layer

bool TCapaPolilineas::EsPintable(float scale, int shift) const {
    // Takes the binary places off: 131072 at shift 16 is a scale of 2. Here a larger value is
    // farther out, so the far limit is the upper one.
    scale = std::ldexp(scale, -shift);
    return ChainShows(this, [&](const TCapaPolilineas& l) {
        return !(l.hay_dist && scale > l.zoom_dist) && !(l.hay_prox && scale < l.zoom_prox);
    });
}

bool TCapaPolilineas::EsPintable(float scale, TAttrLines& style) const {
    if (!EsPintable(scale, 0)) return false;
    // The caller's style is replaced by the layer's, except for the three values put back below.
    // If the layer does not show, the style is left alone.
    const TAttrLines former = std::exchange(style, *AttrLines());
    style.max_mpix = former.max_mpix;
    style.altura = former.altura;
    style.altura_techo = former.altura_techo;
    return true;
}

// In pixels per metre the comparisons turn round: a zoom_dist of 10 is a pixm_dist of 0.1, and
// 0.05 is already too far out.
bool TCapaPolilineas::EsPintablePixM(float pixelsPerMetre, int shift) const {
    const float scale = std::ldexp(pixelsPerMetre, -shift);
    return ChainShows(this, [&](const TCapaPolilineas& l) {
        return !(l.hay_dist && scale < l.pixm_dist) && !(l.hay_prox && scale > l.pixm_prox);
    });
}

bool TCapaPolilineas::EsPintablePixMi(int pixelsPerMetre, int shift) {
    return ChainShows(this, [&](TCapaPolilineas& l) {
        // The whole-number limits are kept for one shift at a time and renewed on a mismatch, for
        // each parent on the way as well; this is why the method is not const.
        if (l.shift_pixmi != shift) SetFixedPointLimits(l, shift);
        return !(l.hay_dist && pixelsPerMetre < l.pixmi_dist) &&
               !(l.hay_prox && pixelsPerMetre > l.pixmi_prox);
    });
}

// With a zoom_dist of 20, pixm_dist is 0.05 and pixmi_dist 3276. An absent limit gets 0, which is
// not compared because its hay_ flag is false.
void TCapaPolilineas::UpdateEscalasMPix() {
    constexpr int kUsualShift = 16;
    hay_prox = zoom_prox > kLeastLimit;
    hay_dist = zoom_dist > kLeastLimit;
    hay_zoom = hay_prox || hay_dist;
    pixm_prox = hay_prox ? 1 / zoom_prox : 0;
    pixm_dist = hay_dist ? 1 / zoom_dist : 0;
    SetFixedPointLimits(*this, kUsualShift);
}

// Everything that goes through here or AttrLines() follows the night setting; code that names
// attr_dia does not.
TAttrLines* TCapaPolilineas::AttrLinesModif() { return NightColours() ? &attr_noche : &attr_dia; }

const TAttrLines* TCapaPolilineas::AttrLines() const {
    return const_cast<TCapaPolilineas*>(this)->AttrLinesModif();
}

// Widths under 0.1 count as not given. With `inherit` the nearest parent that has one supplies it,
// and -1 means that none was found.
float TCapaPolilineas::Get_grosor_m(bool inherit) const {
    for (const TCapaPolilineas* layer = this; layer; layer = inherit ? layer->GetCapaMadre() : nullptr)
        if (const float width = layer->AttrLines()->ancho_metros; width >= 0.1f) return width;
    return -1;
}

void TCapaPolilineas::UpdateBrush() { brush.Create(AttrLines()->color_relleno, AttrLines()->FillStyle()); }

// The folder belongs to the main list; a layer under no such list gets an empty path.
DString TCapaPolilineas::GetPathPois() const {
    const auto* top = dynamic_cast<const TCapasPolilineasMain*>(GetCapasMain());
    return top ? DString(top->path_iconos) : DString();
}

// With a folder, the name is looked for there as a png; without one, the cache searches for it.
// Day and night get the same picture, and an empty name leaves the icons as they are.
void TCapaPolilineas::Load_Icon() {
    fitx_icono.Saca_Espacios_AntesDespues();
    if (!fitx_icono.strlen()) return;
    TStringNomFitx file = GetPathPois();
    if (file.strlen()) {
        file << fitx_icono;
        file.Cambia_Ext("png");
    }
    attr_dia.icono = attr_noche.icono = file.strlen() ? CacheBMP->Carga_DIB_nomfitx(file, true, true)
                                                      : CacheBMP->Carga_DIB_searching(fitx_icono.c_str());
}

TDibIG* TCapaPolilineas::GetIcon(int& index, TStringNomFitx& file) {
    TDibIGyMask* icon = AttrLines()->icono;
    // -1 tells the caller to use the returned picture; otherwise the index picks one of the tree's
    // own.
    index = icon ? -1 : activa ? kActiveLayerPicture : kLayerPicture;
    file = icon ? icon->nom_fitx.c_str() : "";
    if (!icon || !activa) return icon;
    // The tinted copy is made again only when the icon is a different one from last time. If
    // tinting failed, the plain icon serves.
    if (std::exchange(tintedFrom_, icon) != icon) icono_activa = Tinted(*icon);
    return icono_activa ? icono_activa.get() : icon;
}

bool TCapaPolilineas::Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) {
    constexpr int kWidest = 8, kLength = 100;
    if (!EsModoProto()) return false;
    const TPointIG sample[] = {{r.left, r.Centro().y}, {r.left + kLength, r.Centro().y}};
    // The sample is drawn from the day style, and a width of 20 is cut to 8.
    const int width = std::min(attr_dia.ancho_pix, kWidest);
    dc.SetBrush(attr_dia.color_relleno);
    dc.SetPen(attr_dia.color, width, attr_dia.estilo_linea);
    dc.Polyline(sample, 2, nullptr, width);
    return true;
}

double TCapaPolilineas::GetHeightOnTreeView() { return EsModoProto() ? 2 : 1; }

bool TCapaPolilineas::HideElement() {
    if (GetPadreTipo(OBJ_WaypointSet)) return false;
    // A layer with sublayers is hidden only if all of them are, which also holds for an empty
    // list.
    if (subcapas) {
        for (TCapaPolilineas& layer : subcapas->lista)
            if (!layer.HideElement()) return false;
        return true;
    }
    const TElementoGPS* map = GetPadreTipo(OBJ_Map);
    // an empty layer of the user's map is yet to be filled
    return !num_entidades && (!map || !map->FreeToCopy());
}

// ---- A list

bool TCapasPolilineas::EsPintable(float scale, int id) const {
    const int i = CapaId_to_Index(id);
    // An id that is not in the list counts as showing; the version with a style then leaves that
    // style unchanged.
    return i < 0 || lista[i].EsPintable(scale, 0);
}

bool TCapasPolilineas::EsPintable(float scale, int id, TAttrLines& style) const {
    const int i = CapaId_to_Index(id);
    return i < 0 || lista[i].EsPintable(scale, style);
}

// One negative far limit makes the whole list unlimited, reported as -1. Otherwise the largest
// wins: 5 and 20 give 20.
float TCapasPolilineas::GetFarZoomLevel() const {
    float farthest = 0.0000001f;
    bool unlimited = false;
    ForEachLayer([&](const TCapaPolilineas& layer) {
        farthest = std::max(farthest, layer.zoom_dist);
        unlimited |= layer.zoom_dist < 0;
    });
    return unlimited ? -1 : farthest;
}

bool TCapasPolilineas::CalcHayTransparency32() const {
    bool any = false;
    ForEachLayer([&](const TCapaPolilineas& layer) {
        // Both styles are looked at, so the answer does not depend on day or night. Only values
        // strictly between 0 and 255 count.
        for (const int opacity : {layer.attr_dia.alfa, layer.attr_noche.alfa})
            any |= opacity > 0 && opacity < 255;
    });
    return any;
}

void TCapasPolilineas::LoadIcons() {
    ForEachLayer([](TCapaPolilineas& layer) { layer.Load_Icon(); });
}

void TCapasPolilineas::SetAllVisible() {
    ForEachLayer([](TCapaPolilineas& layer) { layer.bits.visible = true; });
}

// This second switch is separate from bits.visible, and a layer needs both to show. Only the first
// is written by LineOf.
void TCapasPolilineas::ResetVisible2() {
    ForEachLayer([](TCapaPolilineas& layer) { layer.visible2 = true; });
}

TDibIG* TCapasPolilineas::GetIcon(int& index, TStringNomFitx& file) {
    index = kLayerPicture;
    file = "";
    return nullptr;
}

bool TCapasPolilineasMain::HasTransparency32() {
    // Worked out once and then kept until transparencia32 is set to kNotKnown again.
    if (transparencia32 == kNotKnown) transparencia32 = CalcHayTransparency32();
    return transparencia32;
}

// Load_Icon reads this folder at the moment it runs, so it has to be set before the layers are
// loaded. A relative path keeps just its last part, placed under "symbols".
void TCapasPolilineasMain::SetPathIcons(const char* folder) {
    path_iconos = folder;
    if (!path_iconos.strlen()) return;
    if (!path_iconos.Path_Absoluto()) {
        path_iconos = path_iconos.nom_fitx_ext();
        path_iconos.Set_Path_ExeD("symbols");
    }
    CacheBMP->CargaTodoZip(path_iconos);
}
