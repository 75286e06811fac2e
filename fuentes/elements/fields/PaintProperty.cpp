// Values that are shown as a sample instead of a text: colours, styles, pictures.
#include <algorithm>
#include <cstdlib>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/ShortName.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/FieldHooks.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"

namespace {

constexpr int kCentredVertically = 4, kWithoutBackground = 4, kWithBackground = 5;

// Goes by the text, not by a value. It compares with the loaded translation, so val.texto must
// come from the same language table.
bool IsWithoutStyle(const DString& text) { return text == PtrIdiomaDef->Mapas[164]; }  // "Not set"

// Leaves the background mode set in idc. Text drawn straight through DrawTextA takes whichever
// mode was set last.
void Write(IDC& idc, const DString& text, TRectIG r, int backgroundMode = kWithoutBackground) {
    idc.SetBkMode(backgroundMode);
    idc.DrawTextA(text, r, kCentredVertically);
}

// Pen and brush get the same colour so that the border doesn't stand out. Both stay selected, and
// callers set their own afterwards.
void Fill(IDC& idc, const TRectIG& r, const TColorIG& color) {
    idc.SetPen(color);
    idc.SetBrush(color);
    idc.Rectangle(r);
}

void PaintColour(IDC& idc, TRectIG r, const TColorIG& background, const TValCampo& val, bool withText) {
    // Goes through 64 bits because a colour with its top bit set doesn't fit an int: 4278190080
    // becomes 0xFF000000.
    TColorIG color = uint32_t(TruncInt64(val.valor));
    DString text;
    const auto says = [&](const char* t) { return val.texto == t; };
    // "Transparent", "None"
    if (says(PtrIdiomaDef->DudazUZI[54]) || IsWithoutStyle(val.texto) || says(PtrIdiomaDef->DudazUZI[163]) ||
        says(PtrIdiomaDef->Menu[337])) {  // "Variable"
        // A value with no colour of its own leaves the cell unfilled. The ground is taken as its
        // colour only so that OppositeBW below finds letters that can be read on it.
        color = background;
        color.DescodificaColorSistema();
        text = val.texto;
    } else {
        // The name is asked for first, because decoding changes color in place and a system colour
        // would then be named by what it stands for.
        color.GetColorName(text);
        color.DescodificaColorSistema();
        Fill(idc, r, color);
        idc.SetPen(TColoresIG::Gray);
        idc.Rectangle_Vacio({r.left, r.top, r.right - 1, r.bottom - 1});
    }
    if (!withText || !text.strlen()) return;
    r.Inflate(-1, 0);
    idc.SetTextColor(color.OppositeBW());
    Write(idc, text, r);
}

// Leaves the pen and a solid brush in ink for whatever is drawn next. The sample is a square at
// the left, as wide as the row is high, and the text starts behind it: in a row 20 high with left
// at 100, the square runs from 103 to 117 and the text begins at 120.
void PaintFill(IDC& idc, const TRectIG& r, const TColorIG& ink, const TValCampo& val) {
    const bool withoutStyle = IsWithoutStyle(val.texto);
    if (val.texto.strlen()) {
        TRectIG t = r;
        if (!withoutStyle) t.left += r.Alto();
        idc.DrawTextA(val.texto, t, kCentredVertically);
    }
    idc.SetPen(ink, 1);
    if (!withoutStyle) {
        idc.SetHatchBrush(ink, TruncInt(val.valor));
        idc.Rectangle(TRectIG(r.left + 3, r.top + 3, r.left + r.Alto() - 3, r.bottom - 3));
    }
    // Replaces the hatch brush, which would otherwise pattern the next thing that is filled.
    idc.SetBrush(ink);
}

// The higher the value, the darker the sample: 56 gives grey 200 and 256 gives 0. Zero would give
// 256, one more than a colour channel holds, hence the clamp. The ground is passed by value, so
// decoding it doesn't change the caller's colour.
void PaintTransparency(IDC& idc, TRectIG r, TColorIG background, const TValCampo& val) {
    if (IsWithoutStyle(val.texto)) return Write(idc, val.texto, r);
    const int grey = std::clamp(TruncInt(256 - val.valor), 0, 255);
    TColorIG color(grey, grey, grey);
    background.DescodificaColorSistema();
    // On a dark ground nothing is as dark as that, and white is the most, instead of the other way round.
    if (background.OppositeBW() == TColoresIG::White)
        Media_Colores(background, TColoresIG::White, color, float(grey) / 255);
    r.Inflate(-2, -2);
    Fill(idc, r, color);
    idc.SetTextColor(color.OppositeBW());
    Write(idc, DString().itoa(RoundIntI(val.valor)), r);
}

void PaintLine(IDC& idc, const TRectIG& r, const TColorIG& background, const TColorIG& ink,
               const TValCampo& val) {
    const int style = val.AsInteger();
    // The value's own texture goes before the standard pattern of that style. Without either, the
    // height depends on the style number alone.
    const TDibIG* pattern = val.dib ? val.dib : StandardIDCStyles.GetDibLineStyleId(style, -1);
    const int height = pattern ? std::abs(pattern->Height()) : style == 7 ? 7 : style > 5 ? 3 : 1;
    // Limited to the row less two pixels before scaling. Style 7 without a pattern in a row 18
    // high: min(7, 16) is 7, and a scale of 1.5 gives 10.
    const int thickness = int(float(std::min(height, r.Alto() - 2)) * idc.screen_scale);
    // A negative style has no sample, but the pen still needs a valid number.
    idc.SetPen(ink, thickness, std::max(style, 0), val.dib);
    idc.SetTextColor(ink);
    idc.SetBrush(background);
    TRectIG t = r;
    const DString name = TStringNomFitx(val.texto).nom_fitx_ext();  // of a texture, too
    if (!IsWithoutStyle(val.texto) && style >= 0) {                 // the left half, or less for a long name
        constexpr int kShortest = 20, kGap = 5;
        TPointIG middle = r.Centro();  // the sample takes half, or less when its name needs more
        constexpr int kShortestSample = 25;
        // With a cell from 0 to 200 and a name 30 wide, 167 is cut to the centre, 100. A name 150
        // wide gives 47, so the name starts there and the line ends at 42. The inner min keeps the
        // lower bound from passing the upper one in a narrow cell, which std::clamp doesn't allow.
        middle.x = std::clamp(r.right - idc.GetTextExtent(val.texto).cx - 3,
                              std::min(r.left + kShortestSample, middle.x), middle.x);
        t.left = std::max(std::min(middle.x, r.right - idc.GetTextExtent(name).cx - 2), r.left + kShortest);
        const TPointIG show[] = {{r.left, middle.y}, {t.left - kGap, middle.y}};
        idc.Polyline(show, 2, nullptr, thickness);
    }
    if (name.strlen()) Write(idc, name, t);
    // Back to a thin plain pen, so that the sample's thickness and texture don't carry over to
    // later drawing.
    idc.SetPen(ink, 1);
}

// Order of choice: the hook's 3D icon, the value's own bitmap, the photo object, then a file
// looked up by name. Null means there is nothing to draw. The result may belong to val or to the
// cache, so it must not be deleted, and val must outlive its use.
TDibIG* PictureOf(TEnumCampo field, TEnumTipoMagnitudes quantity, const TValCampo& val) {
    TDibIG* dib = val.dib;
    if (quantity == MAG_Icon3D && FieldHooks.Icon3D)
        if (TDibIG* icon = FieldHooks.Icon3D(val.texto)) dib = icon;
    if (dib) return dib;
    // The field alone tells what the untyped objeto points to. A null one ends the search here,
    // without trying the text as a file name.
    if (field == CAMPO_PhotoPicture) return static_cast<TDibIG*>(val.objeto);
    if (!val.texto.strlen() || val.texto == PtrIdiomaDef->Balizas[26]) return nullptr;  // "No icon"
    return CacheBMP->Carga_DIB_searching(TStringNomFitx(val.texto), true);
}

void PaintPicture(IDC& idc, const TRectIG& r, const TColorIG& background, const TColorIG& ink,
                  const TDibIG* dib, const DString& name, bool withText) {
    constexpr uint32_t kMagenta = 0xFF00FF;
    // A magenta ground is left unpainted. The mask drops the top byte, which isn't part of the RGB
    // value.
    if ((background.color & 0xFFFFFF) != kMagenta) Fill(idc, r, background);
    TRectIG t(r.left, r.top + 1, r.right, r.bottom - 1);
    // The size as shown, after rotation; the source rectangle below keeps the stored width and
    // height. A DIB's height may be negative, hence abs.
    const TSizeIG side = dib ? TSizeIG{dib->RectRot().Ancho(), std::abs(dib->RectRot().Alto())} : TSizeIG{};
    if (side.cx > 0 && side.cy > 0) {
        TRectIG target(TPointIG(r.left + 1, r.top + 1), side);
        // Only shrinks, never enlarges. A picture of 400 by 300 in a row 30 high becomes 400 * 30
        // / 300 = 40 wide. The product is taken in 64 bits so that large pictures don't overflow.
        if (r.Alto() < side.cy)
            target = TRectIG(TPointIG(r.left, r.top),
                             TSizeIG{int(int64_t{side.cx} * r.Alto() / side.cy), r.Alto()});
        TAdvStetchDIBitsData upright;
        upright.flags = TAdvStetchDIBitsData::Orient;
        // A wide picture, or one as high as the row and placed a pixel lower, would otherwise run
        // into the neighbouring cells.
        idc.PushClipRect(r);
        idc.StretchDIBits_Adv(target, TRectIG(0, 0, dib->Width(), std::abs(dib->Height())), *dib, &upright);
        idc.PopClipRect();
        t.left = target.right + 3;
    }
    if (!withText) return;
    idc.SetBkColor(background);
    idc.SetTextColor(ink);
    Write(idc, CacheBMP->ShownName(name, dib), t, kWithBackground);
}

}  // namespace

bool TElementoGPS::HayPintaPropiedad(TEnumCampo field) {
    switch (Magnitud_Campo(field)) {
        case MAG_Color:
        case MAG_Icon:
        case MAG_FillStyle:
        case MAG_LineStyle:
        case MAG_Transparency:
        case MAG_Picture:
        case MAG_Icon3D:
        case MAG_ColourScale:
            return true;
        default:
            return false;
    }
}

// The result doesn't tell whether something was drawn: fill, transparency and line samples are
// painted and still answer false. Without a given value, the element's own is fetched.
bool TElementoGPS::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                  TEnumCampo field, TValCampo* given, bool withText) {
    if (!HayPintaPropiedad(field)) return false;
    TValCampo val;
    if (given)
        val = *given;
    else
        Retorna_Val_Campo_Global1(field, val, false, false);

    const TEnumTipoMagnitudes quantity = Magnitud_Campo(field);
    switch (quantity) {
        case MAG_Color:
            PaintColour(idc, r, background, val, withText);
            return true;
        case MAG_FillStyle:
            PaintFill(idc, r, ink, val);
            return false;
        case MAG_Transparency:
            PaintTransparency(idc, r, background, val);
            return false;
        case MAG_LineStyle:
            PaintLine(idc, r, background, ink, val);
            return false;
        case MAG_Icon:
        case MAG_Picture:
        case MAG_Icon3D:
            PaintPicture(idc, r, background, ink, PictureOf(field, quantity, val), val.texto, withText);
            return true;
        default:
            return false;
    }
}

// Icon or short name, then the value, one field behind the other; in smaller letters where they find no room.
void TElementoGPS::Pinta_Lista_Campos(IDC& idc, const TRectIG& r, const TCampos& fields) {
    constexpr int kGap = 5;
    SkinVarnoGPS.InitPropiedades();
    const TDibIG& strip = SkinVarnoGPS.fields;
    const int side = std::abs(strip.Height());
    // Above 1.1, icons grow by only half of the extra scale: at 2.0 the factor is 1.5, so a strip
    // 16 high gives icons 24 wide.
    const float scale = idc.screen_scale > 1.1f ? (idc.screen_scale - 1) * 0.5f + 1 : idc.screen_scale;
    const int iconWidth = int(float(side) * scale);

    struct Part {
        int icon;  // 0 or less: none
        DString text;
    };
    std::vector<Part> parts;
    int icons = 0;
    for (const TDatosCampo& d : fields) {
        // An empty strip has height 0; every field then falls back to its short name.
        Part part{side ? IDicon_Campo(d.campo) : 0, {}};
        if (part.icon > 0)
            icons += iconWidth;
        else
            Abreviacion_Campo(d.campo, part.text), part.text << ": ";
        TValCampo val;
        Retorna_Val_Campo_Global1(d.campo, val, false, true);
        part.text << TextOfHtml(val.texto);
        parts.push_back(part);
    }
    const int font = idc.font_size;
    // Icons keep their size, so their total is taken off the room first and only the text shrinks.
    // Starting at minus one gap leaves gaps between the parts but none after the last.
    ShrinkLetters(idc, r.Ancho() - icons, [&] {
        int width = -kGap;
        for (const Part& part : parts) width += idc.GetTextExtent(part.text).cx + kGap;
        return width;
    });

    // Measured after shrinking, so that the boxes fit the letters really used.
    const int height = idc.GetTextExtent("W").cy, middle = (r.top + r.bottom) / 2;
    int x = r.left;
    for (const Part& part : parts) {
        if (part.icon > 0) {
            TRectIG target;
            target.Set_Center(TPointIG(x + iconWidth / 2, middle));
            target.Resize_Center(iconWidth, iconWidth);
            idc.StretchDIBits_Transparent(target, TSkinVarnoGPS::Cell(strip, part.icon), strip);
            x += iconWidth;
        }
        TRectIG box(x, middle - height / 2, r.right, middle - height / 2 + height);
        idc.DrawTextA(part.text, box, kCentredVertically);
        x += idc.GetTextExtent(part.text).cx + kGap;
    }
    // The caller's size comes back; it was saved before ShrinkLetters could change it.
    idc.font_size = font;
}
