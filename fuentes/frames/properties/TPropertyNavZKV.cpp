#include "frames/properties/TPropertyNavZKV.h"

#include "base/TStringNomFitx.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"

TPropertyNavZKV::TPropertyNavZKV() {
    nameFont_.Create("Tahoma", 15, 1, true);
    textFont_.Create("Tahoma", 15, 1, false);
}

void TPropertyNavZKV::SetNav(int indice, int numero) {
    index_ = indice;
    number_ = numero;
    first_ = indice == 1;
    last_ = indice == numero;
}

void TPropertyNavZKV::Clear() {
    nombre = "";
    number_ = pressed_ = above_ = 0;
    buttonDown_ = false;
}

void TPropertyNavZKV::Pinta_Flecha(IDC& dc, const TRectIG& r, EZone zona, bool disabled) const {
    TRectIG celda;
    TSkinVarnoGPS::Rect_props_arrows_nav(celda, zona == Derecha, pressed_ == zona, above_ == zona, disabled);
    if (celda.Alto()) dc.StretchDIBits_Transparent(r, celda, SkinVarnoGPS.navArrows);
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
    if (number_ > 1) cuenta << "  (" << index_ << "/" << number_ << ")";
    dc.SetFont(nameFont_);
    const TSizeIG lado = dc.GetTextExtent(DString(nombre) << cuenta);
    TRectIG texto = r;
    texto.Resize_Center((lado.cx + 2) & ~1, (lado.cy + 1) & ~1);

    const int arrow = std::abs(SkinVarnoGPS.navArrows.Height()), y = r.Centro().y - arrow / 2;
    leftRect_ = {r.left + 10, y, r.left + 10 + arrow, y + arrow};
    rightRect_ = {r.right - 10 - arrow, y, r.right - 10, y + arrow};
    texto.left = std::max(texto.left, leftRect_.right + 4);
    texto.right = std::min(texto.right, rightRect_.left - 4);
    TRectIG frame = texto;
    frame.Inflate(8, 2);
    SkinVarnoGPS.Section().Pinta(dc, frame, false);

    const TStringNomFitx fichero(nombre);
    const DString extension = fichero.extension();
    DString withoutExt = nombre;
    if (extension.strlen()) withoutExt = nombre.SubString(0, nombre.strlen() - extension.strlen() - 1);
    dc.PushClipRect(texto);
    const auto escribe = [&](const DString& t, const TFontIG& f, const TColorIG& color) {
        dc.SetFont(f);
        dc.SetTextColor(color);
        const TSizeIG itsOwn = dc.GetTextExtent(t);
        TRectIG place(texto.left, texto.top, std::min(texto.left + itsOwn.cx + 1, texto.right), texto.bottom);
        if (t.strlen()) dc.DrawTextA(t, place, 0x800);
        texto.left += itsOwn.cx;
    };
    const TColorIG ink = SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    escribe(withoutExt, nameFont_, ink);
    if (extension.strlen()) escribe(DString(".") << extension, textFont_, ink);
    escribe(cuenta, textFont_, SkinVarnoGPS[TSkinVarnoGPS::TextFaint]);
    dc.PopClipRect();

    Pinta_Flecha(dc, leftRect_, Izquierda, number_ < 2 || first_);
    Pinta_Flecha(dc, rightRect_, Derecha, number_ < 2 || last_);
}

TPropertyNavZKV::EZone TPropertyNavZKV::BuscaZonaXY(const TPointIG& p) const {
    const auto en = [&](const TRectIG& r) {
        return p.x >= r.left && p.x <= r.right && p.y >= r.top && p.y <= r.bottom;
    };
    if (number_ == 0) return Fuera;
    if (en(leftRect_)) return first_ ? Disabled : Izquierda;
    if (en(rightRect_)) return last_ ? Disabled : Derecha;
    return Fuera;
}

bool TPropertyNavZKV::MouseDown(const TPointIG& p) {
    pressed_ = BuscaZonaXY(p);
    above_ = 0;
    buttonDown_ = true;
    return true;
}

bool TPropertyNavZKV::MouseMove(const TPointIG& p) {
    if (buttonDown_) return false;
    const int zona = BuscaZonaXY(p);
    return std::exchange(above_, zona) != zona;
}

bool TPropertyNavZKV::MouseUp(const TPointIG& p, int& paso) {
    const int zona = BuscaZonaXY(p);
    paso = !buttonDown_ || zona != pressed_ ? 0 : zona == Izquierda ? -1 : zona == Derecha ? 1 : 0;
    above_ = zona;
    pressed_ = 0;
    buttonDown_ = false;
    return true;
}

bool TPropertyNavZKV::MouseLeave() {
    pressed_ = above_ = 0;
    buttonDown_ = false;
    return true;
}
