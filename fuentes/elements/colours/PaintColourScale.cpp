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

static int Margin(int estilo) { return estilo == 2 ? 10 : 33; }
static bool IsTime(TEnumCampo campo) { return campo == CAMPO_TimeUtc || campo == CAMPO_LocalTime; }

int TColorVariableParams::ParamAPixY(const TRectIG& r, double valor, int estilo) const {
    const double range = maximo - minimo;
    if (std::abs(range) < 0.0000001) return 0;
    const int alto = r.Alto(), margen = Margin(estilo);
    return TruncInt(r.top + (alto - ((alto - 2 * margen) * (valor - minimo) / range + margen)));
}

void TColorVariableParams::GetStringYLegend(TEnumCampo campo, double valor, double paso,
                                            DString& texto) const {
    texto = "";
    if (!IsTime(campo)) {
        if (maximo > 20)
            texto.Dsprintf("%.0f", valor);
        else
            texto = WithDecimalMark(DString() << valor);
    } else if (paso < kDay) {
        TTemps(valor).A_str_Hora(texto, true, true, true, false);
    } else {
        TTemps(valor).A_str_dd_mm_aaaa(texto);
    }
}

int TColorVariableParams::GetWidthEscala(IDC& idc, TEnumCampo campo) const {
    int ancho = 0;
    for (const double valor : {minimo, maximo}) {
        DString texto;
        GetStringYLegend(campo, valor, 1, texto);
        ancho = std::max(ancho, idc.GetTextExtent(texto).cx);
    }
    return ancho + 42;
}

// A power of ten, or a round time, for a label about every 15 pixels.
double TColorVariableParams::LegendStep(TEnumCampo campo, int alto) const {
    const auto power = [](double x) { return std::pow(10, std::trunc(x)); };
    const double s = (maximo - minimo) / std::max(2, alto / 15), e = std::log10(s);
    double paso = power((e < 0 ? e - 1 : e) + 1);
    if (!IsTime(campo)) return paso;
    if (s < 60) {
        paso = paso > 11 ? 60 : std::max(paso, 1.0);
    } else if (s < kDay) {
        paso = s < 3600 ? 60 * power(std::log10(s / 60) + 0.9) : 3601;
        if (paso > 3600) paso = 3600 * power(std::log10(std::max(s, 3601.0) / 3600) + 0.9);
    }
    return paso >= 4000 && paso < 20 * kDay ? kDay : paso;
}

void TColorVariableParams::Pinta_Escala_Colores(IDC& idc, const TRectIG& r, TEnumCampo campo, int estilo,
                                                TDibIG* dib) const {
    TCriticalSectionZKVEntra entered(const_cast<TCriticalSectionZKV&>(crit));
    const bool night = NightColours(), left = estilo == 1;
    const TColorIG ink = night ? TColoresIG::White : TColoresIG::Black;
    if (night) idc.SetTextColor(ink);

    const int margen = Margin(estilo), alto = r.Alto() - 2 * margen;
    const int bar = left ? r.left + 10 : r.right - 30, barEnd = left ? r.left + 30 : r.right - 15;
    const int markEnd = left ? r.left + 40 : r.right - 25;
    const double range = maximo - minimo;
    if (alto >= 10 && range >= 0.01) {
        for (int t = 0; t < alto; t++) {
            const int y = r.top + r.Alto() - t - margen;
            idc.SetPen(Color(minimo + range * t / alto));
            idc.Line(bar, y, barEnd, y);
        }
        const double paso = LegendStep(campo, alto), first = std::floor(minimo / paso) + 1;
        idc.SetPen(ink);
        idc.SetTextAlign(left ? 0 : 2);
        for (int i = 0; i <= range / paso; i++) {
            const double valor = (first + i) * paso;
            if (valor >= maximo) break;
            const int y = ParamAPixY(r, valor, estilo);
            DString texto;
            GetStringYLegend(campo, valor, paso, texto);
            idc.Line(bar, y, markEnd, y);
            idc.ClearLabels();  // values may touch: none gives way, as names on the map do
            idc.TextOut(left ? r.left + 45 : r.right - 35, y - 8, texto);
        }
        idc.SetTextAlign(0);
    }
    if (dib)
        idc.StretchDIBits_Transparent(TRectIG(bar, r.top + margen, barEnd, r.bottom - margen),
                                      TRectIG(0, 0, dib->Width(), std::abs(dib->Height())), *dib);
    if (!left) return;
    DString nombre;
    Nombre_Campo(campo, nombre);
    const int y = r.top + r.Alto() - margen + 3;
    idc.TextOut(bar, y, nombre);
    idc.TextOut(bar, y + 18, DString() << "[" << Str_Unidad_Campo(campo) << "]");
}
