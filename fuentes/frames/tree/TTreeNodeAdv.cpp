// The nodes of a painted tree, and where they stand.
#include <algorithm>

#include "frames/tree/TTreeViewAdv.h"

#include "vcl/toolkit/DesktopTheme.h"

namespace {

constexpr int alto_fila = 22;

}  // namespace

TTreeNodeAdv* TTreeNodeAdv::iGetParent() const { return padre_ && padre_->padre_ ? padre_ : nullptr; }

void TTreeNodeAdv::iSetText(const DString& texto) {
    if (texto_ == texto) return;
    texto_ = texto;
    arbol_.Invalidate();
}

int TTreeNodeAdv::Indice() const {
    const auto& todos = padre_->hijos_;
    return int(std::ranges::find(todos, this, &std::unique_ptr<TTreeNodeAdv>::get) - todos.begin());
}

TTreeNodeAdv* TTreeNodeAdv::GetPrevVisible() const {
    for (int i = arbol_.Busca_Fila(this) - 1; i >= 0; i--)
        if (!arbol_.filas_[size_t(i)].mas) return arbol_.filas_[size_t(i)].nodo;
    return nullptr;
}

TTreeNodeAdv* TTreeNodeAdv::GetNextVisible() const {
    const int aqui = arbol_.Busca_Fila(this);
    for (size_t i = size_t(aqui + 1); aqui >= 0 && i < arbol_.filas_.size(); i++)
        if (!arbol_.filas_[i].mas) return arbol_.filas_[i].nodo;
    return nullptr;
}

TTreeNodeAdv* TTreeNodeAdv::GetNextChild(const TTreeNodeAdv* hijo) const {
    const size_t i = size_t(hijo->Indice()) + 1;
    return i < hijos_.size() ? hijos_[i].get() : nullptr;
}

TRectIG TTreeNodeAdv::DisplayRect(int parte) const {
    const int i = arbol_.Busca_Fila(this);
    if (i < 0) return {};
    const TTreeViewAdv::TSitios sitios = arbol_.Sitios(arbol_.filas_[size_t(i)]);
    return parte == Texto ? sitios.texto : sitios.fila;
}

void TTreeNodeAdv::Set_Check(int estado) {
    check_ = estado;
    if (plano_) plano_->StateIndex = estado;
    arbol_.Invalidate();
}

TTreeNode& TTreeNodeAdv::Plano() {
    if (!plano_) {
        plano_ = std::make_unique<TTreeNode>(*arbol_.plano_, nullptr);
        plano_->Data = this;
        plano_->StateIndex = check_;
    }
    return *plano_;
}

void TTreeNodeAdv::Expand(bool abre) {
    if (abre == expandido_ || (abre && !con_hijos && hijos_.empty())) return;
    if (abre && !arbol_.Avisa(eOnExpanding, this)) return;
    expandido_ = abre;
    if (!abre) {  // what can't be seen isn't selected
        const auto dentro = [&](const TTreeNodeAdv* n) {
            while (n && n != this) n = n->padre_;
            return n != nullptr;
        };
        if (std::ranges::any_of(arbol_.seleccion_,
                                [&](const TTreeNodeAdv* n) { return n != this && dentro(n); }))
            arbol_.iSetSelected(this, true);
    }
    arbol_.Empieza_Animacion(*this, !abre);
    arbol_.Cambiado();
    arbol_.Avisa(abre ? eOnExpanded : eOnCollapsed, this);
}

// ---- Making and deleting

TTreeNodeAdv* TTreeViewAdv::Anyade(TTreeNodeAdv* padre, const DString& texto, TElementoGPS* e) {
    if (!padre) padre = raiz_.get();
    std::unique_ptr<TTreeNodeAdv> n(new TTreeNodeAdv(*this, padre));
    n->elemento_ = e;
    n->texto_ = texto;
    n->expandido_ = expandido_defecto;
    padre->hijos_.push_back(std::move(n));
    Cambiado();
    return padre->hijos_.back().get();
}

void TTreeViewAdv::Vacia(TTreeNodeAdv* padre) {
    if (!padre) padre = raiz_.get();
    for (const auto& n : padre->hijos_) Olvida(*n);
    padre->hijos_.clear();
    padre->mostrados_ = 0;
    Cambiado();
}

void TTreeViewAdv::Olvida(const TTreeNodeAdv& n) {
    for (const auto& hijo : n.hijos_) Olvida(*hijo);
    std::erase(seleccion_, &n);
    for (TTreeNodeAdv** p :
         {&foco_, &ancla_, &encima_, &al_soltar_, &por_editar_, &editado_, &boton_pulsado_, &anima_})
        if (*p == &n) *p = nullptr;
}

TTreeNodeAdv* TTreeViewAdv::BuscaNodeVCL(const TTreeNode* plano) const {
    return plano ? static_cast<TTreeNodeAdv*>(plano->Data) : nullptr;
}

// ---- Rows

void TTreeViewAdv::Cambiado() {
    colocadas_ = false;
    Invalidate();
}

void TTreeViewAdv::Coloca() {
    if (std::exchange(colocadas_, true)) return;
    filas_.clear();
    alto_ = 0;
    Coloca_Hijos(*raiz_, 0, alto_);
}

void TTreeViewAdv::Coloca_Hijos(TTreeNodeAdv& n, int nivel, int& y) {
    const int total = int(n.hijos_.size());
    n.mostrados_ = std::max(n.mostrados_, pagina);
    for (int i = 0; i < std::min(total, n.mostrados_); i++) {
        TTreeNodeAdv& hijo = *n.hijos_[size_t(i)];
        if (std::exchange(hijo.por_describir, false) && OnDescribe) OnDescribe(hijo);
        int alto = OnGetItemHeight ? OnGetItemHeight(hijo) : -1;
        alto = ScaledForText(alto < 0 ? alto_fila : alto);
        filas_.push_back({&hijo, y, alto, nivel, false});
        y += alto;
        if (Abierto(hijo)) Coloca_Hijos(hijo, nivel + 1, y);
    }
    if (total <= n.mostrados_) return;
    filas_.push_back({&n, y, ScaledForText(alto_fila), nivel, true});
    y += ScaledForText(alto_fila);
}

int TTreeViewAdv::Busca_Fila(const TTreeNodeAdv* n) {
    Coloca();
    for (size_t i = 0; i < filas_.size(); i++)
        if (filas_[i].nodo == n && !filas_[i].mas) return int(i);
    return -1;
}

int TTreeViewAdv::Fila_En(int y) {
    Coloca();
    const int aqui = y + scroll_;
    const auto despues = std::ranges::upper_bound(filas_, aqui, {}, &TFila::y);
    if (aqui < 0 || despues == filas_.begin() || aqui >= alto_) return -1;
    return int(despues - filas_.begin()) - 1;
}

TTreeNodeAdv* TTreeViewAdv::GetNodeAt(int, int y) {
    const int i = Fila_En(y);
    return i < 0 || filas_[size_t(i)].mas ? nullptr : filas_[size_t(i)].nodo;
}

TTreeNodeAdv* TTreeViewAdv::iGetTopItemA() {
    const int i = Fila_En(0);
    return i < 0 ? nullptr : filas_[size_t(i)].nodo;
}

void TTreeViewAdv::iSetTopItemA(TTreeNodeAdv* n) {
    if (const int i = Busca_Fila(n); i >= 0) Desplaza(filas_[size_t(i)].y);
}

void TTreeViewAdv::Muestra(TTreeNodeAdv* n) {
    if (!n) return;
    for (TTreeNodeAdv* p = n->iGetParent(); p; p = p->iGetParent()) p->Expand();
    for (TTreeNodeAdv* p = n; p->padre_; p = p->padre_)
        if (const int i = p->Indice(); i >= p->padre_->mostrados_ && p->padre_->mostrados_ > 0) {
            p->padre_->mostrados_ = (i / pagina + 1) * pagina;
            colocadas_ = false;
        }
    const int i = Busca_Fila(n);
    if (i < 0 || !caja_) return;
    const TFila& f = filas_[size_t(i)];
    const int vista = caja_->GetClientSize().y;
    if (f.y < scroll_)
        Desplaza(f.y);
    else if (f.y + f.alto > scroll_ + vista && vista > f.alto)
        Desplaza(f.y + f.alto - vista);
}
