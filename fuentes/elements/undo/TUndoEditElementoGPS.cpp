#include "elements/undo/TUndoEditElementoGPS.h"

#include <algorithm>

#include "base/Platform.h"
#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/ElementFactory.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/translations/TIdiomaDef.h"

struct TUndoEditElementoGPS::TUnUndoEditElementoGPS {
    int tipo;
    TNumeroElem padre = 0, elemento = 0;
    std::unique_ptr<TElementoGPS> copia;  // knows the parent, which doesn't list it
    std::unique_ptr<TUndoVirtual> undo_v;
    TNumeroElem sel = 0;  // to be selected afterwards
    int sel_punto = -1;
    TEnumCampo campo = TEnumCampo(-1);
    TValCampo valor;
    int indice = -1;  // among the parent's children
    bool agrupado = false;
    unsigned tick = GetTickCountAdv();
    size_t memoria = 0;

    explicit TUnUndoEditElementoGPS(int tipo) : tipo(tipo) {}
    ~TUnUndoEditElementoGPS() {
        if (copia) copia->padre = nullptr;
    }
};

TUndoEditElementoGPS::TUndoEditElementoGPS() = default;
TUndoEditElementoGPS::~TUndoEditElementoGPS() = default;

// ---- Pushing

static bool Se_Puede_Copiar(TTipoObjetoGPS tipo) {
    switch (tipo) {
        case OBJ_Track:
        case OBJ_Ruta:
        case OBJ_Baliza:
        case OBJ_Balizas:
        case OBJ_Punto_Track:
        case OBJ_Foto:
        case OBJ_Adjunto:
            return true;
        default:
            return false;
    }
}

bool TUndoEditElementoGPS::Empila(TElementoGPS& e, int tipo, bool agrupado) {
    if (e.Tipo() == OBJ_Polilinea) return !ocupado_ && visor && visor->Empila_Polilinea(e, tipo, agrupado);
    TElementoGPS* padre = e.GetPadre();
    if (ocupado_ || !padre || !Se_Puede_Copiar(e.Tipo())) return false;
    auto paso = std::make_unique<TUnUndoEditElementoGPS>(tipo);
    paso->padre = Numero_Elemento(padre);
    paso->elemento = Numero_Elemento(&e);
    paso->agrupado = agrupado;
    if (tipo == BORRA) paso->indice = padre->Indice_Subobjeto(&e);
    if (tipo != CREA) {
        paso->copia.reset(CreateElement(e.Tipo(), padre));
        TElementoGPS::TParamsClonate p{e.Tipo(), paso->copia.get()};
        if (!paso->copia || !e.Clonate(p)) return false;
        paso->memoria = paso->copia->MemoriaUsada();
    }
    if (visor) {
        int punto = -1;
        TElementoGPS* sel = visor->Seleccionado(punto);
        if (sel && (tipo != BORRA || sel != &e)) {
            paso->sel = Numero_Elemento(sel);
            paso->sel_punto = punto;
        }
    }
    Guarda(std::move(paso));
    return true;
}

bool TUndoEditElementoGPS::TakeRemoved(TElementoGPS& e, TElementoGPS& parent, int index, bool grouped) {
    if (ocupado_) return false;
    parent.Destroying(&e);  // who refers to it lets go
    e.padre = nullptr;
    auto step = std::make_unique<TUnUndoEditElementoGPS>(BORRA);
    step->padre = Numero_Elemento(&parent);
    step->elemento = Numero_Elemento(&e);
    step->indice = index;
    step->agrupado = grouped;
    step->memoria = e.MemoriaUsada();
    step->copia.reset(&e);
    Guarda(std::move(step));
    return true;
}

void TUndoEditElementoGPS::Clear() {
    pasos_.clear();
    memoria_ = 0;
}

bool TUndoEditElementoGPS::Empila_Propiedad(TElementoGPS& e, TEnumCampo campo) {
    if (ocupado_) return false;
    auto paso = std::make_unique<TUnUndoEditElementoGPS>(CAMPO);
    paso->elemento = Numero_Elemento(&e);
    paso->campo = campo;
    e.Retorna_Val_Campo_Global1(campo, paso->valor, true, false);
    Guarda(std::move(paso));
    return true;
}

bool TUndoEditElementoGPS::Empila_UndoV(TUndoVirtual* u, bool agrupado) {
    if (ocupado_ || !u) return false;
    auto paso = std::make_unique<TUnUndoEditElementoGPS>(VIRTUAL);
    paso->undo_v.reset(u);
    paso->agrupado = agrupado;
    auto* const measured = dynamic_cast<MeasuredUndo*>(u);
    if (measured) paso->memoria = measured->Bytes();
    Guarda(std::move(paso));
    while (!measured && pasos_.size() > 20 && Pasos_Accion() < pasos_.size()) Olvida_Accion();
    return true;
}

void TUndoEditElementoGPS::Guarda(std::unique_ptr<TUnUndoEditElementoGPS> paso) {
    memoria_ += paso->memoria;
    pasos_.push_back(std::move(paso));
    while (memoria_ > Memoria_Max && Pasos_Accion() < pasos_.size()) Olvida_Accion();
}

void TUndoEditElementoGPS::Olvida_Accion() {
    do {
        memoria_ -= pasos_.front()->memoria;
        pasos_.pop_front();
    } while (!pasos_.empty() && pasos_.front()->agrupado);
}

size_t TUndoEditElementoGPS::Pasos_Accion() const {
    size_t n = 0;
    while (n < pasos_.size() && pasos_[pasos_.size() - 1 - n++]->agrupado) {
    }
    return n;
}

bool TUndoEditElementoGPS::UndoCancel(TElementoGPS&) {
    if (ocupado_ || pasos_.empty()) return false;
    memoria_ -= pasos_.back()->memoria;
    pasos_.pop_back();
    return true;
}

// ---- Undoing

bool TUndoEditElementoGPS::Conoce(const TElementoGPS* e) const { return visor && e && visor->Conoce(e); }

// Whether all that the last action took away has a place to come back to. Else what it created stays: a moved
// element would be lost at both ends.
bool TUndoEditElementoGPS::Cabe_Restaurar() const {
    const auto desde = pasos_.end() - ptrdiff_t(Pasos_Accion());
    return std::all_of(desde, pasos_.end(), [&](const auto& p) {
        return p->tipo != BORRA || Conoce(Elemento_Numerado(p->padre)) ||
               std::any_of(desde, pasos_.end(),
                           [&](const auto& q) { return q->tipo == BORRA && q->elemento == p->padre; });
    });
}

bool TUndoEditElementoGPS::Deshaz(TUnUndoEditElementoGPS& p, bool borra) {
    if (p.tipo == VIRTUAL) return p.undo_v->Undo();
    DString error;
    if (p.tipo == BORRA) {
        TElementoGPS* padre = Elemento_Numerado(p.padre);
        if (!Conoce(padre)) return false;
        TParamsInsertaHijo donde{.pos = p.indice};
        if (!padre->Inserta_Hijo(*p.copia, donde, error)) return false;
        TElementoGPS* vuelto = p.copia.release();
        if (donde.copiado) vuelto = donde.copiado;  // a track has moved it into its block
        vuelto->Deselecciona();
        Pasa_Numero(p.elemento, *vuelto);
        if (!p.sel) p.sel = p.elemento;
        return true;
    }
    TElementoGPS* e = Elemento_Numerado(p.elemento);
    if (!Conoce(e)) return false;
    switch (p.tipo) {
        case CREA:
            if (!borra) return false;
            if (p.sel == p.elemento) p.sel = 0;
            visor->Elimina(e);
            return true;
        case MODIFICA: {
            TElementoGPS::TParamsClonate a{p.copia->Tipo(), e, true};
            // After "Save as" it must not go back to its former file, and be saved over that.
            const bool hasFile = e->IsFile() && !e->bits.nuevo;
            if (hasFile) p.copia->nombre = e->nombre, p.copia->bits.nuevo = false;
            if (!p.copia->Clonate(a)) return false;
            e->TeModifique();  // it may have been saved since
            e->Deselecciona();
            return true;
        }
        case CAMPO:
            return e->Modifica_Campo_Global2(p.campo, p.valor, error);
        default:
            return false;
    }
}

void TUndoEditElementoGPS::DropGone() {
    while (!pasos_.empty() && pasos_.back()->undo_v && pasos_.back()->undo_v->IsGone()) {
        memoria_ -= pasos_.back()->memoria;
        pasos_.pop_back();
    }
}

namespace {

struct Turno {
    bool& ocupado;
    explicit Turno(bool& ocupado) : ocupado(ocupado) { ocupado = true; }
    ~Turno() { ocupado = false; }
};

}  // namespace

bool TUndoEditElementoGPS::TakeBack() {
    if (ocupado_ || pasos_.empty()) return false;
    const Turno turno(ocupado_);
    const auto p = std::move(pasos_.back());
    pasos_.pop_back();
    memoria_ -= p->memoria;
    return Deshaz(*p, true);
}

bool TUndoEditElementoGPS::Undo() {
    if (!ocupado_) DropGone();
    if (ocupado_ || pasos_.empty()) return false;
    const Turno turno(ocupado_);
    const bool borra = Cabe_Restaurar();
    for (;;) {
        const auto p = std::move(pasos_.back());
        pasos_.pop_back();
        memoria_ -= p->memoria;
        const bool ok = Deshaz(*p, borra);
        if (p->agrupado && !pasos_.empty()) continue;
        TElementoGPS* sel = Elemento_Numerado(p->sel);
        if (Conoce(sel)) visor->Selecciona(sel, p->sel_punto);
        return ok;
    }
}

// ---- The toolbar's button

int TUndoEditElementoGPS::Numero() const { return int(pasos_.size()); }

TElementoGPS* TUndoEditElementoGPS::LastElement() const {
    if (pasos_.empty()) return nullptr;
    const auto& last = *pasos_.back();
    return last.undo_v ? last.undo_v->Element() : Elemento_Numerado(last.elemento);
}

TUndoVirtual* TUndoEditElementoGPS::LastVirtual() const {
    return pasos_.empty() ? nullptr : pasos_.back()->undo_v.get();
}

int TUndoEditElementoGPS::MemoriaUsada() const { return 4 * Numero(); }
int TUndoEditElementoGPS::TempsUltimoPush() const { return pasos_.empty() ? 0 : int(pasos_.back()->tick); }

bool TUndoEditElementoGPS::IsRecent() const {
    return !pasos_.empty() && GetTickCountAdv() - pasos_.back()->tick < 10000;
}

DString TUndoEditElementoGPS::GetHint() {
    DString texto = PtrIdiomaDef->DudazUZI[120];  // "Undo"
    if (pasos_.empty()) return texto;
    TElementoGPS* e = pasos_.back()->copia.get();
    if (!e) e = Elemento_Numerado(pasos_.back()->elemento);
    DString nombre;
    if (e && (e == pasos_.back()->copia.get() || Conoce(e))) e->Nom__Elemento(nombre);
    return texto << " " << nombre;
}

TDibIG* TUndoEditElementoGPS::GetBotIcon() {
    if (const TDibIG* tira = icono_ ? nullptr : CacheBMP->Carga_DIB_symbols_skins("buttons24.png")) {
        const int lado = std::abs(tira->Height()), n = IDiconComanda(CMD_Undo);
        const TRectIG trozo(n * lado, 0, (n + 1) * lado, lado);
        for (auto* icono : {&icono_, &icono_reciente_}) {
            *icono = std::make_unique<TDibIG>();
            tira->Copia_Trozo(**icono, trozo);
        }
        icono_reciente_->Invierte_Rojo_Azul();
        if (const TDibIG* large = CacheBMP->Carga_DIB_symbols_skins("buttons48.png")) {
            icono_reciente_->twice = std::make_unique<TDibIG>();
            large->Copia_Trozo(*icono_reciente_->twice, {2 * trozo.left, 0, 2 * trozo.right, 2 * lado});
            icono_reciente_->twice->Invierte_Rojo_Azul();
        }
    }
    return (IsRecent() ? icono_reciente_ : icono_).get();
}
