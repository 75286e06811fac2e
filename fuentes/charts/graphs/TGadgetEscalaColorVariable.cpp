/*
 * Paints a panel at the right of the client area: a title strip over a colour bar with its unit
 * and, if asked, one marked value. The texts are measured first, and the panel's width follows
 * from them. Its two rectangles are kept, and the hit test answers from those of the last
 * painting.
 */
#include "charts/graphs/TGadgetEscalaColorVariable.h"

#include "canvas/TSkinVarnoGPS.h"
#include "charts/graphs/ChartInk.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"
#include "settings/NightColours.h"
#include "settings/TConfig.h"

using namespace chart_ink;

namespace {
constexpr int kFontSize = 14, kNarrowMargins = 2;
constexpr int kMargin = 10, kTitlePadding = 8, kLegendPadding = 3, kTitleHeight = 25, kLegendTop = 15,
              kBarTop = 45;
constexpr int kValueGap = 1, kUnitRise = 7, kMarkInset = 7;
constexpr TColorIG kTitleInk = 0xECECEC;
}  // namespace

TGadgetEscalaColorVariable::TGadgetEscalaColorVariable() {
    valueFont_.Create("Tahoma", kFontSize, 1, false);
    titleFont_.Create("Tahoma", kFontSize, 1, true);
    SkinVarnoGPS.InitVColor();
}

void TGadgetEscalaColorVariable::Pinta(IDC& dc, const TColorVariableParams& colours, bool showValue,
                                       const TValCampo& value) {
    // Cuts the fraction: at a font scale of 1.5 the title's 25 pixels become 37.
    const auto scaled = [&](int pixels) { return int(float(pixels) * dc.GetFontScreenScale()); };
    const auto field = TEnumCampo(int(Config->Campos.Colorear));
    DString name;
    Nombre_Campo(field, name);
    name.A_Mayusculas();
    dc.SetBkMode(kTransparentText);
    dc.ClearLabels();
    dc.SetFont(titleFont_);
    const int nameWidth = dc.GetTextExtent(name).cx;
    dc.SetFont(valueFont_);
    const int barWidth = colours.GetWidthEscala(dc, field), line = dc.GetTextExtent("0").cy;

    TRectIG panel = Inflated(dc.GetClientRect(), -kMargin);
    // The wider of the two decides: a name of 90 pixels needs 106 and a bar of 60 needs 66, so the
    // panel is 106 wide, with the bar in its middle.
    panel.left = panel.right - std::max(nameWidth + 2 * kTitlePadding, barWidth + 2 * kLegendPadding);
    const int middle = panel.Centro().x;
    title_ = {panel.left, panel.top, panel.right, panel.top + scaled(kTitleHeight)};
    legend_ = {middle - barWidth / 2, panel.top + scaled(kLegendTop), middle + barWidth / 2, panel.bottom};
    TRectIG bar = legend_;
    bar.top = panel.top + scaled(kBarTop) + (showValue ? kUnitRise : 0);

    // The scale writes in white at night.
    (NightColours() ? SkinVarnoGPS.vcolor_title_background : SkinVarnoGPS.vcolor_background)
        .Pinta(dc, legend_, false);
    dc.SetTextColor(TColoresIG::Black);
    colours.Pinta_Escala_Colores(dc, bar, field, kNarrowMargins, &SkinVarnoGPS.vcolor_shadow_bar);
    const auto writeLine = [&](const DString& text, int top) {
        Write(dc, text, {panel.left, top, panel.right, top + line}, TextFormat::kCenter);
    };
    writeLine(DString("[") << Str_Unidad_Campo(field) << "]", bar.top - kUnitRise);
    if (showValue) {
        writeLine(value.texto, title_.bottom + kValueGap);
        const TDibIG& mark = SkinVarnoGPS.vcolor_indicator;
        const TSizeIG size{mark.Width(), std::abs(mark.Height())};
        // The margins must be those that the colours were painted with, or the mark would stand
        // beside its colour.
        const int row = colours.ParamAPixY(bar, value.valor, kNarrowMargins);
        dc.StretchDIBits_Transparent(
            {TPointIG(legend_.right - kMarkInset - size.cx, row - size.cy / 2), size}, {TPointIG(0, 0), size},
            mark);
    }
    // The legend starts above the title's lower edge, so the title is painted after it and covers
    // the overlap.
    SkinVarnoGPS.vcolor_title_background.Pinta(dc, title_, false);
    dc.SetFont(titleFont_);
    dc.SetTextColor(kTitleInk);
    Write(dc, name, title_, kCentred);
}

// The rectangles outlast the hiding of the panel, so `shown` has to be asked too.
bool TGadgetEscalaColorVariable::Punt_Interior(const TPointIG& pixel) const {
    return shown && (Inside(legend_, pixel.x, pixel.y) || Inside(title_, pixel.x, pixel.y));
}
