// How a property table looks.
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "elements/fields/Fields.h"
#include "frames/properties/TPropertyTableZKV.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

constexpr int alto_linea = 22, alto_con_boton = 24, alto_boton = 40;
constexpr int sangria = 17, margen = 5, margen_marco = 15, aire_marco = 12, sitio_editar = 20,
              sitio_valor = 60;
enum { Centred = 1, Middle = 4, Envuelve = 0x10, Mide = 0x400, SinAnd = 0x800 };
constexpr TRectIG nada(0, 0, 0, -10000);  // no point lies in it

int Indent(const TPropertyItemZKV& item) {
    return item.hijo || item.nivel > 0 ? sangria : item.boton ? 0 : margen;
}

void Rellena(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

void Texto(IDC& dc, const DString& texto, const TRectIG& r, const TColorIG& color, int formato) {
    TRectIG sitio = r;
    dc.SetTextColor(color);
    dc.PushClipRect(r);
    dc.DrawTextA(texto, sitio, formato | SinAnd);
    dc.PopClipRect();
}

// Into a square as high as the strip.
void Pinta_Celda(IDC& dc, const TPointIG& p, const TDibIG& tira, const TRectIG& celda) {
    if (tira.Height()) dc.StretchDIBits_Transparent({p, TSizeIG{celda.Ancho(), celda.Alto()}}, celda, tira);
}

}  // namespace

struct TPropertyTableZKV::Fila {
    TRectIG nombre, valor;
    TColorIG fondo, tinta, tinta_valor;
    bool dos_lineas = false;
};

TColorIG TPropertyTableZKV::Color_Background() const { return SkinVarnoGPS[TSkinVarnoGPS::Background]; }

void TPropertyTableZKV::Paint(IDC& dc) {
    SkinVarnoGPS.InitPropiedades();
    cliente_ = dc.GetClientRect();
    Rellena(dc, cliente_, Color_Background());
    dc.SetBkMode(4);
    marco_ = nivel_max_ == 0;
    scroll_pintado_ = scroll;
    int y = -scroll;
    marco_y_ = y;
    if (marco_) y += aire_marco;
    for (TPropertyItemZKV& item : items_)
        if (Item_Visible(item)) Pinta_Fila(dc, item, y);
    contenido = scroll + y;
}

// One line, or the value below the name when they don't fit beside each other.
void TPropertyTableZKV::Coloca(IDC& dc, TPropertyItemZKV& item, int y, Fila& f) const {
    const int linea = ScaledForText(item.boton            ? alto_boton
                                    : item.alto_linea > 0 ? item.alto_linea
                                    : item.borrable       ? alto_con_boton
                                                          : alto_linea);
    TRectIG& r = item.r_fila;
    r = {cliente_.left, y, cliente_.right, y + std::max(item.alto_fila, linea)};
    if (marco_) r.Inflate(-margen_marco, 0);
    f.nombre = r;
    f.valor = nada;
    if (item.hijo && !item.valor.strlen()) return;

    f.valor = r;
    f.valor.left = divisor_ + 2;
    f.valor.right -= margen_marco + (item.editable ? sitio_editar : 0);
    f.nombre.right = item.boton ? f.valor.right : divisor_ - 2;
    if (item.boton || item.check || item.pinta || item.oculto == 1) return;

    const DString texto = item.titulo ? item.nombre : item.GetValue();
    dc.SetFont(f_valor_);
    const TSizeIG lado = dc.GetTextExtent(texto);
    if (!item.titulo && !divisor_elegido_) {  // a long name takes what its value leaves free
        const int needed = std::max(lado.cx, item.editable ? ScaledForText(sitio_valor) : 0) + margen;
        dc.SetFont(item.hijo ? f_grupo_ : f_nombre_);
        const int missing = Indent(item) + dc.GetTextExtent(item.nombre).cx + margen - f.nombre.Ancho();
        const int more = std::clamp(f.valor.Ancho() - needed, 0, std::max(missing, 0));
        f.nombre.right += more;
        f.valor.left += more;
        dc.SetFont(f_valor_);
    }
    const int ancho = std::max(item.titulo ? f.valor.right - r.left : f.valor.Ancho(), 0);
    if (lado.cx <= ancho && lado.cy <= r.Alto() && r.Alto() <= linea) return;

    f.dos_lineas = true;
    f.nombre = {r.left, y, f.valor.right, y + linea};
    TRectIG &cuerpo = item.titulo ? f.nombre : f.valor, medida;
    if (!item.titulo) cuerpo = {r.left, y + linea, f.valor.right, y + 2 * linea};
    medida = cuerpo;
    medida.left += Indent(item);
    if (texto.strlen()) {
        dc.DrawTextA(texto, medida, Envuelve | Mide | SinAnd);
        cuerpo.bottom = medida.bottom + 10;
    }
    r.bottom = std::max(r.bottom, cuerpo.bottom);
}

void TPropertyTableZKV::Pinta_Fila(IDC& dc, TPropertyItemZKV& item, int& y) {
    using S = TSkinVarnoGPS;
    Fila f;
    Coloca(dc, item, y, f);
    y = item.r_fila.bottom;
    const TRectIG fila = item.r_fila;
    item.r_fila.right -= margen_marco;
    item.r_flecha = item.r_borrar = item.r_check = item.r_editar = nada;

    const bool elegida = &item == sel_ && !item.boton;
    f.fondo = SkinVarnoGPS[elegida            ? S::MenuSelectedBackground
                           : &item == encima_ ? S::BackgroundOver
                           : marco_           ? S::BackgroundWin
                                              : S::Background];
    f.tinta = f.tinta_valor = SkinVarnoGPS[elegida ? S::MenuSelectedText : S::TextWin];
    if (item.enlace && !elegida) f.tinta_valor = SkinVarnoGPS[S::TextLink];
    if (item.check && !item.editable) f.tinta = SkinVarnoGPS[S::TextFaint];

    if (fila.bottom >= cliente_.top && fila.top <= cliente_.bottom) {
        Rellena(dc, fila, f.fondo);
        Pinta_Botones(dc, item, f);
        Pinta_Nombre(dc, item, f);
        if (!item.titulo) Pinta_Valor(dc, item, f);
    }
    item.r_valor = f.valor;
    Pinta_Marco(dc, item, fila, y);
}

bool TPropertyTableZKV::Pulsada(const TPropertyItemZKV& item, EZonasPropertyItem zona) const {
    return &item == sel_ && pulsada_ == zona;
}

// What one can press in a row; the name gives way.
void TPropertyTableZKV::Pinta_Botones(IDC& dc, TPropertyItemZKV& item, Fila& f) {
    const bool encima = &item == encima_;
    if (nivel_max_ > 0 && item.hijo) {
        const TDibIG& flecha = item.expandido ? SkinVarnoGPS.flecha_abierta : SkinVarnoGPS.flecha_cerrada;
        Pinta_Celda(dc, {f.nombre.left - 1, f.nombre.Centro().y - std::abs(flecha.Height()) / 2}, flecha,
                    TSkinVarnoGPS::Celda(flecha, 0));
        item.r_flecha = f.nombre;
        item.r_flecha.right = f.nombre.left + sangria;
    }
    const int sangrado = Indent(item);
    f.nombre.left += sangrado;
    if (f.dos_lineas && !item.titulo) f.valor.left += sangrado;

    if (item.boton) {
        f.nombre.Inflate(-2, -2);
        item.r_editar = f.nombre;
        (Pulsada(item, ZPI_Editar) ? SkinVarnoGPS.but_pressed : SkinVarnoGPS.but_normal)
            .Pinta(dc, f.nombre, false);
        f.nombre.Inflate(-5, -5);
    } else if (item.editable && !item.check && !item.hijo) {
        TRectIG celda;
        TSkinVarnoGPS::Rect_props_edit(celda, Pulsada(item, ZPI_Editar),
                                       encima && zona_encima_ == ZPI_Editar);
        const TPointIG p(item.r_fila.right - celda.Ancho(), item.r_fila.top + 1);
        item.r_editar = {p, TSizeIG{celda.Ancho(), celda.Alto()}};
        Pinta_Celda(dc, p, SkinVarnoGPS.editar, celda);
    }
    if (item.borrable) {
        if (f.dos_lineas) f.nombre.right -= 40;
        item.r_borrar = f.nombre;
        item.r_borrar.left = f.nombre.right -= 20;
        TRectIG boton = item.r_borrar;
        SkinVarnoGPS.Pinta_BotonCerrarX(
            dc, boton,
            (encima && zona_encima_ == ZPI_Borrar ? 4 : 0) | (Pulsada(item, ZPI_Borrar) ? 0x10 : 0));
    }
}

void TPropertyTableZKV::Pinta_Nombre(IDC& dc, TPropertyItemZKV& item, Fila& f) {
    if (item.titulo) {
        dc.SetFont(f_valor_);
        f.nombre.right = std::max(f.nombre.right, f.valor.right);
        return Texto(dc, item.nombre, f.nombre, f.tinta, Envuelve);
    }
    dc.SetFont(item.hijo ? f_grupo_ : f_nombre_);
    item.name_cut = dc.GetTextExtent(item.nombre).cx > f.nombre.Ancho();
    Texto(dc, item.nombre, f.nombre, f.tinta, item.boton ? Centred | Middle : Middle);
}

void TPropertyTableZKV::Pinta_Valor(IDC& dc, TPropertyItemZKV& item, const Fila& f) {
    if (!item.con_valor || f.valor == nada || (item.boton && item.nombre.strlen())) return;
    if (item.check) {
        const TRectIG celda = TSkinVarnoGPS::Celda(SkinVarnoGPS.checks, item.check);
        const TPointIG p(f.valor.left + 10, f.valor.Centro().y - celda.Alto() / 2);
        item.r_check = {p, TSizeIG{celda.Ancho(), celda.Alto()}};
        Pinta_Celda(dc, p, SkinVarnoGPS.checks, celda);
    } else if (item.pinta) {
        TRectIG r = f.valor;
        r.Inflate(0, -2);
        dc.SetFont(f_valor_);
        item.pinta(item.campo, item.elemento, dc, r, f.fondo, f.tinta_valor);
        dc.SetBkMode(4);
    } else {
        dc.SetFont(item.enlace ? f_enlace_ : f_valor_);
        Texto(dc, item.GetValue(), f.valor, f.tinta_valor, f.dos_lineas ? Envuelve : Middle);
    }
}

// Rows that belong together have a frame around them, and lines between them.
void TPropertyTableZKV::Pinta_Marco(IDC& dc, const TPropertyItemZKV& item, const TRectIG& fila, int& y) {
    if (!marco_) {
        if (!item.hijo || !item.expandido) return;
        marco_ = true;
        marco_y_ = y;
        y += aire_marco;
    } else if (item.siguiente) {
        dc.SetPen(SkinVarnoGPS[TSkinVarnoGPS::MenuSeparator]);
        dc.Line(fila.left, fila.bottom - 1, fila.right - 25, fila.bottom - 1);
    } else {
        y += aire_marco;
        marco_ = false;
        SkinVarnoGPS.Seccion().Pinta(dc, {cliente_.left + 5, marco_y_ + 3, cliente_.right - 5, y - 3}, true);
    }
}
