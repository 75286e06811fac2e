// The legend of a colour scale: a bar with ticks and their values.
#include <algorithm>
#include <cmath>

#include "base/DecimalMark.h"
#include "base/TTemps.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/Fields.h"
#include "geo/math/Rounding.h"
#include "settings/NightColours.h"

static constexpr double kDay = 86400;

// Free pixels above and below the bar. Ticks and colours both take them from here, or they would
// no longer line up.
static int Margin(int style) { return style == 2 ? 10 : 33; }
static bool IsTime(TEnumCampo field) { return field == CAMPO_TimeUtc || field == CAMPO_LocalTime; }

// The minimum lies at the bottom. With top 0, height 266 and margin 33 the bar has 200 pixels:
// `minimo` falls on 233, the middle on 133, `maximo` on 33. Values outside the extremes aren't
// clamped.
int TColorVariableParams::ParamAPixY(const TRectIG& r, double value, int style) const {
    const double range = maximo - minimo;
    if (std::abs(range) < 0.0000001) return 0;
    const int height = r.Alto(), margin = Margin(style);
    return TruncInt(r.top + (height - ((height - 2 * margin) * (value - minimo) / range + margin)));
}

void TColorVariableParams::GetStringYLegend(TEnumCampo field, double value, double step,
                                            DString& text) const {
    text = "";
    if (!IsTime(field)) {
        // Decided by the maximum and not by the value, so that all labels of one legend have the
        // same form.
        if (maximo > 20)
            text.Dsprintf("%.0f", value);
        else
            text = WithDecimalMark(DString() << value);
    } else if (step < kDay) {
        TTemps(value).A_str_Hora(text, true, true, true, false);
    } else {
        TTemps(value).A_str_dd_mm_aaaa(text);
    }
}

int TColorVariableParams::GetWidthEscala(IDC& idc, TEnumCampo field) const {
    int width = 0;
    for (const double value : {minimo, maximo}) {
        DString text;
        // A step of 1 makes times be measured as hours, not as dates.
        GetStringYLegend(field, value, 1, text);
        width = std::max(width, idc.GetTextExtent(text).cx);
    }
    return width + 42;
}

// A power of ten, or a round time, for a label about every 15 pixels.
double TColorVariableParams::LegendStep(TEnumCampo field, int height) const {
    const auto power = [](double x) { return std::pow(10, std::trunc(x)); };
    // At least two labels, so the divisor is never zero. The range must be above zero for the
    // logarithm; the painter sees to that.
    const double s = (maximo - minimo) / std::max(2, height / 15), e = std::log10(s);
    // The next power of ten upwards: a range of 4000 on 300 pixels gives s = 200, e = 2.3 and a
    // step of 1000. Truncation goes towards zero, which is already upwards for a negative e, so
    // there the 1 is taken off first: s = 0.02 gives 0.1.
    double step = power((e < 0 ? e - 1 : e) + 1);
    if (!IsTime(field)) return step;
    if (s < 60) {
        step = step > 11 ? 60 : std::max(step, 1.0);
    } else if (s < kDay) {
        // Up to an hour the step is 1 or 10 minutes; what comes out larger is worked out again in
        // hours. s = 120 gives 600; s = 1800 gives 6000 and then 3600. 3601 only forces that
        // second round.
        step = s < 3600 ? 60 * power(std::log10(s / 60) + 0.9) : 3601;
        if (step > 3600) step = 3600 * power(std::log10(std::max(s, 3601.0) / 3600) + 0.9);
    }
    return step >= 4000 && step < 20 * kDay ? kDay : step;
}

void TColorVariableParams::Pinta_Escala_Colores(IDC& idc, const TRectIG& r, TEnumCampo field, int style,
                                                TDibIG* dib) const {
    // Held for the whole drawing, since Color and ParamAPixY don't lock and the bar and its ticks
    // must show the same scale.
    TCriticalSectionZKVEntra entered(const_cast<TCriticalSectionZKV&>(crit));
    const bool night = NightColours(), left = style == 1;
    const TColorIG ink = night ? TColoresIG::White : TColoresIG::Black;
    if (night) idc.SetTextColor(ink);

    const int margin = Margin(style), height = r.Alto() - 2 * margin;
    const int bar = left ? r.left + 10 : r.right - 30, barEnd = left ? r.left + 30 : r.right - 15;
    const int markEnd = left ? r.left + 40 : r.right - 25;
    const double range = maximo - minimo;
    // Also keeps zero out of the divisions below. A picture and the name are still drawn when this
    // fails.
    if (height >= 10 && range >= 0.01) {
        for (int t = 0; t < height; t++) {
            const int y = r.top + r.Alto() - t - margin;
            idc.SetPen(Color(minimo + range * t / height));
            idc.Line(bar, y, barEnd, y);
        }
        // The first multiple of the step above the minimum: from 250 to 4000 by 1000 the ticks are
        // 1000, 2000 and 3000, as the loop stops at the maximum.
        const double step = LegendStep(field, height), first = std::floor(minimo / step) + 1;
        idc.SetPen(ink);
        idc.SetTextAlign(left ? 0 : 2);
        for (int i = 0; i <= range / step; i++) {
            // Multiplied afresh each time, so rounding errors don't add up along the bar.
            const double value = (first + i) * step;
            if (value >= maximo) break;
            const int y = ParamAPixY(r, value, style);
            DString text;
            GetStringYLegend(field, value, step, text);
            idc.Line(bar, y, markEnd, y);
            idc.ClearLabels();  // values may touch: none gives way, as names on the map do
            idc.TextOut(left ? r.left + 45 : r.right - 35, y - 8, text);
        }
        idc.SetTextAlign(0);
    }
    if (dib)
        idc.StretchDIBits_Transparent(TRectIG(bar, r.top + margin, barEnd, r.bottom - margin),
                                      TRectIG(0, 0, dib->Width(), std::abs(dib->Height())), *dib);
    if (!left) return;
    DString name;
    Nombre_Campo(field, name);
    const int y = r.top + r.Alto() - margin + 3;
    idc.TextOut(bar, y, name);
    idc.TextOut(bar, y + 18, DString() << "[" << Str_Unidad_Campo(field) << "]");
}
