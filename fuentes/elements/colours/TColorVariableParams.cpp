/*
 * Turns numbers into colours in two ways over one list of colours, `degradado`. ColorParam and the
 * row of doubles lock and mix exactly through Color; ColorParamFi and the row of integers use
 * `quick_`, a table of whole numbers that InitFast builds from the list. The usual order is a
 * gradient, then SetExtremos, then InitFast before a loop over pixels. Set, SetExtremos and LeeBin
 * drop the table when they replace or move colours, and it stays empty until InitFast is called
 * again.
 */
#include "elements/colours/TColorVariableParams.h"

#include <algorithm>
#include <cmath>

#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"

using Entra = TCriticalSectionZKVEntra;
// Const methods must lock too, and `crit` isn't mutable.
static TCriticalSectionZKV& LockOf(const TColorVariableParams& c) {
    return const_cast<TColorVariableParams&>(c).crit;
}

TColorVariableParams::TColorVariableParams() { SetDegradadoNormalInv(); }

// ---- Gradients

void TColorVariableParams::Set(std::span<const InitialColour> colours) {
    // A colour that isn't absolute gets its listed number only as a provisional value, which keeps
    // the list in order until SetExtremos spreads it.
    Entra entered(crit);
    degradado.Vacia();
    for (const auto& [value, absolute, color] : colours)
        degradado.Anyade(new TColorDeg{color, value, value, absolute});
    VaciaFast();
}

void TColorVariableParams::SetDegradadoNormalInv() {
    static constexpr InitialColour kColours[] = {{1, false, {0, 0, 255}},   {2, false, {0, 255, 255}},
                                                 {3, false, {0, 255, 0}},   {4, false, {255, 255, 0}},
                                                 {5, false, {255, 150, 0}}, {6, false, {255, 0, 0}}};
    Set(kColours);
}

void TColorVariableParams::SetDegradadoMarMontanya(bool heights) {
    // 1 and 1.001 make the shore a sharp edge from blue to green instead of a blend.
    static constexpr InitialColour kColours[] = {
        {-10000, true, {0, 0, 0}},  {-5000, true, {0, 0, 119}},    {-10, true, {0, 0, 255}},
        {1, true, {0, 0, 255}},     {1.001, true, {0, 255, 0}},    {1000, true, {255, 255, 0}},
        {2000, true, {128, 64, 0}}, {3000, true, {255, 255, 255}}, {4000, true, {0, 255, 255}}};
    if (heights)
        Set(kColours);
    else
        SetDegradadoNormalInv();
}

void TColorVariableParams::SetDegreadadoVario() {
    // Two colours at 0 make a jump: below it the mix runs towards cyan, from 0 on it starts at
    // yellow.
    static constexpr InitialColour kColours[] = {{-1, false, {0, 0, 255}},
                                                 {0, true, {0, 255, 255}},
                                                 {0, true, {255, 255, 0}},
                                                 {2, false, {255, 0, 0}}};
    Set(kColours);
}

void TColorVariableParams::SetDegradadoDifSpeedToFly() {
    static constexpr InitialColour kColours[] = {{-1, false, {255, 0, 0}},
                                                 {0, true, {255, 255, 0}},
                                                 {0, true, {255, 255, 0}},
                                                 {1, false, {0, 255, 0}}};
    Set(kColours);
}

void TColorVariableParams::SetExtremos(double a, double b) {
    Entra entered(crit);
    minimo = std::min(a, b);
    maximo = std::max(a, b);
    const int n = degradado.Numero();
    if (n < 2) return;
    // The ends go first, because the loop needs a known value at or before the last colour to
    // measure from.
    if (!degradado[0].absoluto) degradado[0].valor_rel = minimo;
    if (!degradado[n - 1].absoluto) degradado[n - 1].valor_rel = maximo;
    for (int i = 1; i < n - 1; i++) {
        if (degradado[i].absoluto) continue;
        int anchor = i + 1;  // the next one whose value is known
        while (anchor < n - 1 && !degradado[anchor].absoluto) anchor++;
        const double before = degradado[i - 1].Value();
        // Shares what is left up to the anchor equally, starting from the neighbour just placed.
        // Six free colours from 0 to 100: the second gets 0 + 100 / 5 = 20, the third 20 + 80 / 4
        // = 40.
        degradado[i].valor_rel = before + (degradado[anchor].Value() - before) / (anchor - i + 1);
    }
    // Fixed colours can lie outside the extremes: fixed ones at 0 with extremes 1 to 5 must come
    // before the first. Color and Stretch both rely on rising values, so the list is built anew.
    VectorPO<TColorDeg> order(n, 10, true);  // equal ones keep their order
    while (degradado.Numero()) order.Anyade(degradado.Eliminado_Objeto(0));
    degradado.Swap(order);
    VaciaFast();
}

// ---- Colours

TColorIG TColorVariableParams::Color(double x) const {
    const int n = degradado.Numero();
    if (n < 2) return {};
    for (int i = 0; i + 1 < n; i++) {
        const TColorDeg &a = degradado[i], &b = degradado[i + 1];
        const double lower = a.Value(), upper = b.Value();
        // The upper end belongs to the next stretch, so two colours at the same value are passed
        // over. NaN fits no stretch and ends up with the last colour.
        if (!(lower <= x && x < upper)) continue;
        if (upper - lower < 0.00001) return TColorIG(a.color.Red(), a.color.Green(), a.color.Blue());
        // In 256ths: x = 25 between 0 and 100 gives 64, and a channel going from 0 to 200 becomes
        // 200 * 64 / 256 = 50.
        const int weight = TruncInt((x - lower) * 256 / (upper - lower));
        const auto mix = [weight](int from, int to) { return (to * weight + from * (256 - weight)) / 256; };
        return TColorIG(mix(a.color.Red(), b.color.Red()), mix(a.color.Green(), b.color.Green()),
                        mix(a.color.Blue(), b.color.Blue()));
    }
    return degradado[x < degradado[0].Value() ? 0 : n - 1].color;
}

TColorIG TColorVariableParams::ColorParam(double value, const TColorIG&) const {
    Entra entered(LockOf(*this));
    return Color(value);
}

// `colours` must have room for as many entries as there are values.
void TColorVariableParams::ColourRow(std::span<const double> values, TColorIG* colours) const {
    Entra entered(LockOf(*this));
    for (const double v : values) *colours++ = Color(v);
}

void TColorVariableParams::InitFast() {
    Entra entered(crit);
    // A table that exists is kept as it is, so whoever edits `degradado` directly must call
    // VaciaFast first.
    if (!quick_.empty()) return;
    for (const TColorDeg& d : degradado)
        quick_.push_back({TruncInt(d.Value()), 0, uint32_t(d.color.Red()), uint32_t(d.color.Green()),
                          uint32_t(d.color.Blue())});
    for (size_t i = 0; i + 1 < quick_.size(); i++) {
        // Computed in 64 bits, as the distance between two ints may not fit in one.
        const int64_t width = int64_t{quick_[i + 1].valor} - quick_[i].valor;
        // Colours that truncate to the same number keep factor 0, which also spares a division by
        // zero. The last colour has 0 as well and so stays unmixed beyond the end.
        if (width > 0) quick_[i].factor = uint32_t((1 << 24) / width);
    }
}

// The last colour at or below the value; 0 too when there is none.
inline size_t TColorVariableParams::Stretch(int x, size_t i) const {
    while (i > 0 && x < quick_[i].valor) i--;
    while (i + 1 < quick_.size() && x >= quick_[i + 1].valor) i++;
    // Of several colours with the same whole value the last one is taken. The starting index only
    // saves steps and doesn't change the result.
    return i;
}

inline TColorIG TColorVariableParams::StretchColour(int x, size_t i) const {
    const QuickColour& a = quick_[i];
    const QuickColour& b = quick_[i + 1 < quick_.size() ? i + 1 : i];
    // The two weights add up to 2^24, so a channel reaches at most 255 * 2^24, which still fits in
    // 32 bits. Below the first colour pb is 0 and that colour stays pure.
    const uint32_t pb = x > a.valor ? uint32_t(x - a.valor) * a.factor : 0, pa = (1 << 24) - pb;
    return (a.red * pa + b.red * pb) >> 24 | (a.green * pa + b.green * pb) >> 24 << 8 |
           (a.blue * pa + b.blue * pb) >> 24 << 16;
}

TColorIG TColorVariableParams::ColorParamFi(int value, const TColorIG&) const {
    return quick_.size() < 2 ? TColorIG() : StretchColour(value, Stretch(value, 0));
}

void TColorVariableParams::ColourRow(std::span<const int16_t> values, TColorIG* colours) const {
    // Also the case when InitFast wasn't called: every pixel gets the default colour.
    if (quick_.size() < 2) {
        std::fill_n(colours, values.size(), TColorIG());
        return;
    }
    size_t stretch = 0;  // heights beside each other mostly lie in the same one
    for (const int16_t v : values) {
        stretch = Stretch(v, stretch);
        *colours++ = StretchColour(v, stretch);
    }
}

// ---- Files

bool TColorVariableParams::GuardaBin(const TStringNomFitx& name, DString& error) const {
    Entra entered(LockOf(*this));
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error)) return false;
    // LeeBin reads in exactly this order and with these widths; both must change together, with a
    // new version number.
    f << 1 << minimo << maximo << degradado.Numero();
    for (const TColorDeg& d : degradado)
        f << (d.color.color & 0xFFFFFF) << d.absoluto << d.valor_abs << d.valor_rel;
    return f.CierraEx(true, &error);
}

bool TColorVariableParams::LeeBin(const TStringNomFitx& name, DString& error) {
    Entra entered(crit);
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) {
        error = "Error opening ";
        error << name.nom_fitx_ext();
        return false;
    }
    // From here on a failure leaves the scale without colours, whereas a file that can't be opened
    // leaves it as it was.
    degradado.Vacia();
    VaciaFast();
    int version = 0, n = 0;
    double lower = 0, upper = 0;
    f >> version;
    if (version != 1) {
        error = "Version error in ";
        error << name;
        return false;
    }
    f >> lower >> upper >> n;
    // The head takes 4 + 8 + 8 + 4 = 24 bytes and each colour 4 + 1 + 8 + 8 = 21, so nine colours
    // need 213. A false count is thus refused before the loop, and the sum isn't finite if either
    // extreme isn't.
    if (n < 0 || f.FileSize64() < 24 + 21 * int64_t{n} || !std::isfinite(lower + upper)) {
        error = "Error reading ";
        error << name;
        return false;
    }
    minimo = lower;
    maximo = upper;
    for (int i = 0; i < n; i++) {
        TColorDeg d;
        f >> d.color.color >> d.absoluto >> d.valor_abs >> d.valor_rel;
        // Infinity or NaN would upset the order of the list; such a colour is left out and the
        // rest are kept.
        if (std::isfinite(d.Value())) degradado.Anyade(new TColorDeg(d));
    }
    return true;
}
