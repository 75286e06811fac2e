#include "frames/properties/TPropertyNavZKV.h"

#include "base/TStringNomFitx.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"

TPropertyNavZKV::TPropertyNavZKV() {
    f_nombre_.Create("Tahoma", 15, 1, true);
    f_texto_.Create("Tahoma", 15, 1, false);
}

void TPropertyNavZKV::SetNav(int indice, int numero) {
    indice_ = indice;
    numero_ = numero;
    primero_ = indice == 1;
    ultimo_ = indice == numero;
}

void TPropertyNavZKV::Clear() {
    nombre = "";
    numero_ = pulsada_ = encima_ = 0;
    boton_abajo_ = false;
}

void TPropertyNavZKV::Pinta_Flecha(IDC& dc, const TRectIG& r, EZona zona, bool desactivada) const {
    TRectIG celda;
    TSkinVarnoGPS::Rect_props_arrows_nav(celda, zona == Derecha, pulsada_ == zona, encima_ == zona,
                                         desactivada);
    if (celda.Alto()) dc.StretchDIBits_Transparent(r, celda, SkinVarnoGPS.flechas_nav);
}

void TPropertyNavZKV::Paint(IDC& dc) {
    SkinVarnoGPS.InitPropiedades();
    const TRectIG r = dc.GetClientRect();
    const TColorIG fondo = SkinVarnoGPS[TSkinVarnoGPS::Background];
    dc.SetPen(fondo);
    dc.SetBrush(fondo);
    dc.Rectangle(r);
    dc.SetBkMode(4);
    if (!nombre.strlen()) return;

    DString cuenta;
    if (numero_ > 1) cuenta << "  (" << indice_ << "/" << numero_ << ")";
    dc.SetFont(f_nombre_);
    const TSizeIG lado = dc.GetTextExtent(DString(nombre) << cuenta);
    TRectIG texto = r;
    texto.Resize_Center((lado.cx + 2) & ~1, (lado.cy + 1) & ~1);

    const int flecha = std::abs(SkinVarnoGPS.flechas_nav.Height()), y = r.Centro().y - flecha / 2;
    r_izq_ = {r.left + 10, y, r.left + 10 + flecha, y + flecha};
    r_der_ = {r.right - 10 - flecha, y, r.right - 10, y + flecha};
    texto.left = std::max(texto.left, r_izq_.right + 4);
    texto.right = std::min(texto.right, r_der_.left - 4);
    TRectIG marco = texto;
    marco.Inflate(8, 2);
    SkinVarnoGPS.Seccion().Pinta(dc, marco, false);

    const TStringNomFitx fichero(nombre);
    const DString extension = fichero.extension();
    DString sin_ext = nombre;
    if (extension.strlen()) sin_ext = nombre.SubString(0, nombre.strlen() - extension.strlen() - 1);
    dc.PushClipRect(texto);
    const auto escribe = [&](const DString& t, const TFontIG& f, const TColorIG& color) {
        dc.SetFont(f);
        dc.SetTextColor(color);
        const TSizeIG suyo = dc.GetTextExtent(t);
        TRectIG sitio(texto.left, texto.top, std::min(texto.left + suyo.cx + 1, texto.right), texto.bottom);
        if (t.strlen()) dc.DrawTextA(t, sitio, 0x800);
        texto.left += suyo.cx;
    };
    const TColorIG tinta = SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    escribe(sin_ext, f_nombre_, tinta);
    if (extension.strlen()) escribe(DString(".") << extension, f_texto_, tinta);
    escribe(cuenta, f_texto_, SkinVarnoGPS[TSkinVarnoGPS::TextFaint]);
    dc.PopClipRect();

    Pinta_Flecha(dc, r_izq_, Izquierda, numero_ < 2 || primero_);
    Pinta_Flecha(dc, r_der_, Derecha, numero_ < 2 || ultimo_);
}

TPropertyNavZKV::EZona TPropertyNavZKV::BuscaZonaXY(const TPointIG& p) const {
    const auto en = [&](const TRectIG& r) {
        return p.x >= r.left && p.x <= r.right && p.y >= r.top && p.y <= r.bottom;
    };
    if (numero_ == 0) return Fuera;
    if (en(r_izq_)) return primero_ ? Desactivada : Izquierda;
    if (en(r_der_)) return ultimo_ ? Desactivada : Derecha;
    return Fuera;
}

bool TPropertyNavZKV::MouseDown(const TPointIG& p) {
    pulsada_ = BuscaZonaXY(p);
    encima_ = 0;
    boton_abajo_ = true;
    return true;
}

bool TPropertyNavZKV::MouseMove(const TPointIG& p) {
    if (boton_abajo_) return false;
    const int zona = BuscaZonaXY(p);
    return std::exchange(encima_, zona) != zona;
}

bool TPropertyNavZKV::MouseUp(const TPointIG& p, int& paso) {
    const int zona = BuscaZonaXY(p);
    paso = !boton_abajo_ || zona != pulsada_ ? 0 : zona == Izquierda ? -1 : zona == Derecha ? 1 : 0;
    encima_ = zona;
    pulsada_ = 0;
    boton_abajo_ = false;
    return true;
}

bool TPropertyNavZKV::MouseLeave() {
    pulsada_ = encima_ = 0;
    boton_abajo_ = false;
    return true;
}
