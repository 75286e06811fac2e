#include "frames/properties/TPropertyTableZKV.h"

#include "files/translations/TIdiomaDef.h"
#include "vcl/toolkit/DesktopTheme.h"

// What the table knows about its rows, and what mouse and keys do. How it looks is in PropertyPainting.cpp.

namespace {

constexpr int max_hint = 300, margen_divisor = 20;

bool Dentro(const TRectIG& r, const TPointIG& p) {
    return p.x >= r.left && p.x <= r.right && p.y >= r.top && p.y <= r.bottom;
}

}  // namespace

// ---- A row

DString TPropertyItemZKV::GetValue() const {
    return oculto == 1              ? DString(PtrIdiomaDef->MovingMap[239])  // "Show"
           : texto_visible.strlen() ? texto_visible
                                    : valor;
}

EZonasPropertyItem TPropertyItemZKV::PuntoInterior(const TPointIG& p) const {
    const bool en_valor = Dentro(r_valor, p);
    if (!Dentro(r_fila, p) && !en_valor) return ZPI_Fuera;
    if (Dentro(r_flecha, p)) return ZPI_Flecha;
    if (Dentro(r_check, p)) return ZPI_Check;
    if (Dentro(r_editar, p) && editable) return ZPI_Editar;
    if (en_valor) return ZPI_Valor;
    return borrable && Dentro(r_borrar, p) ? ZPI_Borrar : ZPI_Nombre;
}

// ---- The rows

TPropertyTableZKV::TPropertyTableZKV() {
    f_nombre_ = f_valor_ = PanelFont();
    f_grupo_ = PanelFont(true);
    f_enlace_ = PanelFont(false, true);
}

TPropertyItemZKV& TPropertyTableZKV::AddItem(int nivel) {
    auto* item = new TPropertyItemZKV;
    item->nivel = nivel;
    nivel_max_ = std::max(nivel_max_, nivel);
    items_.Anyade(item);
    return *item;
}

void TPropertyTableZKV::Done() {
    for (int i = 1; i < items_.Numero(); i++) {
        TPropertyItemZKV *p = &items_[i - 1], &q = items_[i];
        if (q.nivel > p->nivel) {
            p->hijo = &q;
            q.padre = p;
            continue;
        }
        while (p->nivel > q.nivel && p->padre) p = p->padre;
        p->siguiente = &q;
        q.padre = p->padre;
    }
    // The mouse may come before the next painting.
    for (int i = 0; i < items_.Numero() && antes_.Existe(i) && antes_[i].campo == items_[i].campo; i++) {
        const TPropertyItemZKV& vieja = antes_[i];
        TPropertyItemZKV& f = items_[i];
        f.r_fila = vieja.r_fila;
        f.r_valor = vieja.r_valor;
        f.r_flecha = vieja.r_flecha;
        f.r_borrar = vieja.r_borrar;
        f.r_check = vieja.r_check;
        f.r_editar = vieja.r_editar;
    }
    antes_.Vacia();
}

void TPropertyTableZKV::Clear() {
    if (items_.Numero()) antes_ = std::exchange(items_, VectorP<TPropertyItemZKV>(100, 100));
    sel_ = encima_ = nullptr;
    zona_encima_ = pulsada_ = ZPI_Fuera;
    nivel_max_ = scroll = contenido = 0;
    marco_ = false;
}

void TPropertyTableZKV::Resize(const TRectIG& r) {
    divisor_ = r.Ancho() / 2;
    divisor_elegido_ = false;
}

bool TPropertyTableZKV::Item_Visible(const TPropertyItemZKV& item) const {
    for (const TPropertyItemZKV* p = item.padre; p; p = p->padre)
        if (!p->expandido) return false;
    return true;
}

// ---- The selected row

bool TPropertyTableZKV::SetSelected(TEnumCampo campo) {
    for (TPropertyItemZKV& item : items_)
        if (item.campo == campo) {
            sel_ = &item;
            for (TPropertyItemZKV* p = item.padre; p; p = p->padre) p->expandido = true;
            return true;
        }
    return false;
}

TEnumCampo TPropertyTableZKV::GetSelected() const { return sel_ ? sel_->campo : TEnumCampo(-1); }

bool TPropertyTableZKV::GetSelectedEx(TEnumCampo& campo, TRectIG& valor, RefElemento& e) const {
    if (!sel_) return false;
    campo = sel_->campo;
    valor = sel_->r_valor;
    e = sel_->elemento;
    return true;
}

DString TPropertyTableZKV::GetSelValue() const { return sel_ ? sel_->valor : DString(); }

bool TPropertyTableZKV::IsSelectEditable() const {
    return sel_ && sel_->editable && !sel_->check && !sel_->hijo;
}

// ---- Mouse and keys

TPropertyItemZKV* TPropertyTableZKV::Busca_XY(const TPointIG& p, EZonasPropertyItem& zona) {
    for (TPropertyItemZKV& item : items_)
        if (Item_Visible(item) && (zona = item.PuntoInterior(p)) != ZPI_Fuera) return &item;
    zona = ZPI_Fuera;
    return nullptr;
}

bool TPropertyTableZKV::MouseDown(const TPointIG& p, TEnumCampo& campo, int& expande) {
    campo = TEnumCampo(-1);
    expande = 0;
    pulsada_ = ZPI_Fuera;
    moviendo_divisor_ = En_Divisor(p);
    if (moviendo_divisor_) return false;
    EZonasPropertyItem zona;
    TPropertyItemZKV* item = Busca_XY(p, zona);
    if (!item) return false;
    const bool otra = std::exchange(sel_, item) != item;
    if (zona == ZPI_Flecha) {
        item->expandido = !item->expandido;
        expande = item->expandido ? 1 : -1;
        campo = item->campo;
    } else if (zona == ZPI_Valor ? item->enlace : zona != ZPI_Nombre) {
        pulsada_ = zona;
    }
    return otra || expande || pulsada_;
}

bool TPropertyTableZKV::MouseMove(const TPointIG& p, bool pulsado, int& cursor) {
    cursor = 0;
    if (moviendo_divisor_) {
        divisor_ = std::max(margen_divisor, std::min(p.x, cliente_.Ancho() - margen_divisor));
        divisor_elegido_ = true;
        cursor = 1;
        return true;
    }
    EZonasPropertyItem zona;
    TPropertyItemZKV* item = Busca_XY(p, zona);
    if (!pulsado) cursor = En_Divisor(p) ? 1 : item && item->enlace && zona == ZPI_Valor ? 2 : 0;
    const bool otra = std::exchange(encima_, item) != item;
    return (std::exchange(zona_encima_, zona) != zona) || otra;
}

bool TPropertyTableZKV::MouseUp(const TPointIG& p, TEnumCampo& campo, int& accion) {
    campo = TEnumCampo(-1);
    accion = AP_Ninguna;
    if (std::exchange(moviendo_divisor_, false)) return true;
    const EZonasPropertyItem pulsada = std::exchange(pulsada_, ZPI_Fuera);
    if (pulsada == ZPI_Fuera) return false;
    EZonasPropertyItem zona;
    if (Busca_XY(p, zona) != sel_ || zona != pulsada) return true;
    if (zona == ZPI_Borrar)
        accion = AP_Borrar;
    else if (zona == ZPI_Check && sel_->editable && sel_->check)
        accion = AP_Check;
    else if (zona == ZPI_Editar)
        accion = AP_Editar;
    else if (zona == ZPI_Valor && sel_->oculto)
        sel_->oculto = 2;
    else if (zona == ZPI_Valor)
        accion = AP_Enlace;
    if (accion) campo = sel_->campo;
    return true;
}

bool TPropertyTableZKV::MouseLeave() {
    zona_encima_ = ZPI_Fuera;
    return std::exchange(encima_, nullptr) != nullptr;
}

bool TPropertyTableZKV::MouseWheel(int giro) {
    constexpr int kPixelsOfStep = 60;
    const int step = (giro > 0) - (giro < 0);
    if (sel_) return KeyArrow(step);
    const int before = scroll;
    scroll = std::clamp(scroll + step * kPixelsOfStep, 0, std::max(contenido - cliente_.Alto(), 0));
    return scroll != before;
}

bool TPropertyTableZKV::KeyArrow(int paso) {
    if (!sel_ || !paso) return false;
    int i = items_.Busca_Numero(sel_) + paso;
    while (items_.Existe(i) && !Item_Visible(items_[i])) i += paso;
    if (!items_.Existe(i)) return false;
    sel_ = &items_[i];
    const int dy = scroll_pintado_ - scroll;  // keys may come faster than paintings
    if (sel_->r_fila.top + dy < 0)
        scroll += sel_->r_fila.top + dy;
    else if (sel_->r_fila.bottom + dy > cliente_.bottom)
        scroll += sel_->r_fila.bottom + dy - cliente_.bottom;
    return true;
}

void TPropertyTableZKV::DoShowHint(DString& texto) const {
    // the others are never cut
    if (encima_ && zona_encima_ == ZPI_Valor)
        texto = encima_->texto_completo;
    else if (encima_ && zona_encima_ == ZPI_Nombre)
        texto = !encima_->name_cut       ? encima_->hint
                : encima_->hint.strlen() ? DString(encima_->nombre) << "\n"
                                                                    << encima_->hint
                                         : encima_->nombre;
    const bool shown = encima_ && !encima_->name_cut && texto == encima_->nombre;
    if (texto.strlen() > max_hint || texto == " " || shown) texto = "";
}
