#include "elements/colours/TColorVariableParams.h"

#include <algorithm>
#include <cmath>

#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"

using Entra = TCriticalSectionZKVEntra;
static TCriticalSectionZKV& Cerrojo(const TColorVariableParams& c) {
    return const_cast<TColorVariableParams&>(c).crit;
}

TColorVariableParams::TColorVariableParams() { SetDegradadoNormalInv(); }

// ---- Gradients

void TColorVariableParams::Pon(std::span<const TColorInicial> colores) {
    Entra entra(crit);
    degradado.Vacia();
    for (const auto& [valor, absoluto, color] : colores)
        degradado.Anyade(new TColorDeg{color, valor, valor, absoluto});
    VaciaFast();
}

void TColorVariableParams::SetDegradadoNormalInv() {
    static constexpr TColorInicial colores[] = {{1, false, {0, 0, 255}},   {2, false, {0, 255, 255}},
                                                {3, false, {0, 255, 0}},   {4, false, {255, 255, 0}},
                                                {5, false, {255, 150, 0}}, {6, false, {255, 0, 0}}};
    Pon(colores);
}

void TColorVariableParams::SetDegradadoMarMontanya(bool alturas) {
    static constexpr TColorInicial colores[] = {
        {-10000, true, {0, 0, 0}},  {-5000, true, {0, 0, 119}},    {-10, true, {0, 0, 255}},
        {1, true, {0, 0, 255}},     {1.001, true, {0, 255, 0}},    {1000, true, {255, 255, 0}},
        {2000, true, {128, 64, 0}}, {3000, true, {255, 255, 255}}, {4000, true, {0, 255, 255}}};
    if (alturas)
        Pon(colores);
    else
        SetDegradadoNormalInv();
}

void TColorVariableParams::SetDegreadadoVario() {
    static constexpr TColorInicial colores[] = {{-1, false, {0, 0, 255}},
                                                {0, true, {0, 255, 255}},
                                                {0, true, {255, 255, 0}},
                                                {2, false, {255, 0, 0}}};
    Pon(colores);
}

void TColorVariableParams::SetDegradadoDifSpeedToFly() {
    static constexpr TColorInicial colores[] = {{-1, false, {255, 0, 0}},
                                                {0, true, {255, 255, 0}},
                                                {0, true, {255, 255, 0}},
                                                {1, false, {0, 255, 0}}};
    Pon(colores);
}

void TColorVariableParams::SetExtremos(double a, double b) {
    Entra entra(crit);
    minimo = std::min(a, b);
    maximo = std::max(a, b);
    const int n = degradado.Numero();
    if (n < 2) return;
    if (!degradado[0].absoluto) degradado[0].valor_rel = minimo;
    if (!degradado[n - 1].absoluto) degradado[n - 1].valor_rel = maximo;
    for (int i = 1; i < n - 1; i++) {
        if (degradado[i].absoluto) continue;
        int ancla = i + 1;  // the next one whose value is known
        while (ancla < n - 1 && !degradado[ancla].absoluto) ancla++;
        const double antes = degradado[i - 1].Valor();
        degradado[i].valor_rel = antes + (degradado[ancla].Valor() - antes) / (ancla - i + 1);
    }
    VectorPO<TColorDeg> orden(n, 10, true);  // equal ones keep their order
    while (degradado.Numero()) orden.Anyade(degradado.Eliminado_Objeto(0));
    degradado.Swap(orden);
    VaciaFast();
}

// ---- Colours

TColorIG TColorVariableParams::Color(double x) const {
    const int n = degradado.Numero();
    if (n < 2) return {};
    for (int i = 0; i + 1 < n; i++) {
        const TColorDeg &a = degradado[i], &b = degradado[i + 1];
        const double abajo = a.Valor(), arriba = b.Valor();
        if (!(abajo <= x && x < arriba)) continue;
        if (arriba - abajo < 0.00001) return TColorIG(a.color.Red(), a.color.Green(), a.color.Blue());
        const int peso = TruncInt((x - abajo) * 256 / (arriba - abajo));
        const auto mezcla = [peso](int de, int a) { return (a * peso + de * (256 - peso)) / 256; };
        return TColorIG(mezcla(a.color.Red(), b.color.Red()), mezcla(a.color.Green(), b.color.Green()),
                        mezcla(a.color.Blue(), b.color.Blue()));
    }
    return degradado[x < degradado[0].Valor() ? 0 : n - 1].color;
}

TColorIG TColorVariableParams::ColorParam(double valor, const TColorIG&) const {
    Entra entra(Cerrojo(*this));
    return Color(valor);
}

void TColorVariableParams::ColorFila(std::span<const double> valores, TColorIG* colores) const {
    Entra entra(Cerrojo(*this));
    for (const double v : valores) *colores++ = Color(v);
}

void TColorVariableParams::InitFast() {
    Entra entra(crit);
    if (!rapida_.empty()) return;
    for (const TColorDeg& d : degradado)
        rapida_.push_back({TruncInt(d.Valor()), 0, uint32_t(d.color.Red()), uint32_t(d.color.Green()),
                           uint32_t(d.color.Blue())});
    for (size_t i = 0; i + 1 < rapida_.size(); i++) {
        const int64_t ancho = int64_t{rapida_[i + 1].valor} - rapida_[i].valor;
        if (ancho > 0) rapida_[i].factor = uint32_t((1 << 24) / ancho);
    }
}

// The last colour at or below the value; 0 too when there is none.
inline size_t TColorVariableParams::Tramo(int x, size_t i) const {
    while (i > 0 && x < rapida_[i].valor) i--;
    while (i + 1 < rapida_.size() && x >= rapida_[i + 1].valor) i++;
    return i;
}

inline TColorIG TColorVariableParams::ColorTramo(int x, size_t i) const {
    const TColorRapido& a = rapida_[i];
    const TColorRapido& b = rapida_[i + 1 < rapida_.size() ? i + 1 : i];
    const uint32_t pb = x > a.valor ? uint32_t(x - a.valor) * a.factor : 0, pa = (1 << 24) - pb;
    return (a.rojo * pa + b.rojo * pb) >> 24 | (a.verde * pa + b.verde * pb) >> 24 << 8 |
           (a.azul * pa + b.azul * pb) >> 24 << 16;
}

TColorIG TColorVariableParams::ColorParamFi(int valor, const TColorIG&) const {
    return rapida_.size() < 2 ? TColorIG() : ColorTramo(valor, Tramo(valor, 0));
}

void TColorVariableParams::ColorFila(std::span<const int16_t> valores, TColorIG* colores) const {
    if (rapida_.size() < 2) {
        std::fill_n(colores, valores.size(), TColorIG());
        return;
    }
    size_t tramo = 0;  // heights beside each other mostly lie in the same one
    for (const int16_t v : valores) {
        tramo = Tramo(v, tramo);
        *colores++ = ColorTramo(v, tramo);
    }
}

// ---- Files

bool TColorVariableParams::GuardaBin(const TStringNomFitx& nombre, DString& error) const {
    Entra entra(Cerrojo(*this));
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario, &error)) return false;
    f << 1 << minimo << maximo << degradado.Numero();
    for (const TColorDeg& d : degradado)
        f << (d.color.color & 0xFFFFFF) << d.absoluto << d.valor_abs << d.valor_rel;
    return f.CierraEx(true, &error);
}

bool TColorVariableParams::LeeBin(const TStringNomFitx& nombre, DString& error) {
    Entra entra(crit);
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario)) {
        error = "Error opening ";
        error << nombre.nom_fitx_ext();
        return false;
    }
    degradado.Vacia();
    VaciaFast();
    int version = 0, n = 0;
    double abajo = 0, arriba = 0;
    f >> version;
    if (version != 1) {
        error = "Version error in ";
        error << nombre;
        return false;
    }
    f >> abajo >> arriba >> n;
    if (n < 0 || f.FileSize64() < 24 + 21 * int64_t{n} || !std::isfinite(abajo + arriba)) {
        error = "Error reading ";
        error << nombre;
        return false;
    }
    minimo = abajo;
    maximo = arriba;
    for (int i = 0; i < n; i++) {
        TColorDeg d;
        f >> d.color.color >> d.absoluto >> d.valor_abs >> d.valor_rel;
        if (std::isfinite(d.Valor())) degradado.Anyade(new TColorDeg(d));
    }
    return true;
}
