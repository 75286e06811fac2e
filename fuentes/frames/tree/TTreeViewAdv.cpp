#include "frames/tree/TTreeViewAdv.h"

#include <algorithm>

#include "base/Platform.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "vcl/controls/Panels.h"
#include "vcl/toolkit/DesktopTheme.h"

// Nodes and rows stand in TTreeNodeAdv.cpp.

namespace {

constexpr int sangria = 16, hueco = 4, lado_icono = 20;
constexpr double duracion = 140;     // of an animation, in milliseconds
constexpr int espera_edicion = 500;  // a double click comes sooner
enum {
    TeclaEnter = 13,
    TeclaEscape = 27,
    TeclaEspacio = 32,
    RePag,
    AvPag,
    Fin,
    Inicio,
    Izquierda,
    Arriba,
    Derecha,
    TeclaAbajo,
    TeclaF2 = 113
};

bool Dentro(const TRectIG& r, const TPointIG& p) {
    return r.Ancho() > 0 && p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}

void Rellena(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

void Pinta_En(IDC& dc, const TRectIG& r, const TDibIG& dib, const TRectIG& parte) {
    if (parte.Alto() <= 0) return;
    TRectIG sitio = r;
    const double k = std::min({1.0, double(r.Ancho()) / parte.Ancho(), double(r.Alto()) / parte.Alto()});
    sitio.Resize_Center(int(parte.Ancho() * k), int(parte.Alto() * k));
    dc.StretchDIBits_Transparent(sitio, parte, dib);
}

}  // namespace

TTreeViewAdv::TTreeViewAdv() : raiz_(new TTreeNodeAdv(*this, nullptr)) {
    f_titulo.Create("Tahoma", 15, 1, true);
    f_texto.Create("Tahoma", 15, 1, false);
    reloj_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (!anima_ || Avance() >= 1) {
            reloj_.Stop();
            anima_ = nullptr;
            colocadas_ = false;
        }
        Invalidate();
    });
    reloj_edicion_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { Edita(std::exchange(por_editar_, nullptr)); });
}

TTreeViewAdv::~TTreeViewAdv() {
    delete edit_.get();
    delete caja_.get();
    delete barra_.get();
}

void TTreeViewAdv::Init(TTreeView& plano) {
    plano_ = &plano;
    TControl* padre = plano.Parent;
    auto* barra = new TScrollBar;
    barra_ = barra;
    barra->Kind = 1;
    barra->DatosDFM.Width = 12;
    barra->DatosDFM.Align = 4;
    barra->Visible = false;
    barra->Parent = padre;
    barra->OnChange.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnBarra, this));
    auto* caja = new TPaintBox;
    caja_ = caja;
    caja->DatosDFM.Width = caja->DatosDFM.Height = 100;
    caja->DatosDFM.Align = 5;
    caja->Parent = padre;
    using T = TTreeViewAdv;
    caja->OnPaint.AddEvent_RunTime(UEventFuncts(&T::Pinta, this));
    caja->OnMouseDown.AddEvent_RunTime(UEventFuncts(&T::OnMouseDown, this));
    caja->OnMouseMove.AddEvent_RunTime(UEventFuncts(&T::OnMouseMove, this));
    caja->OnMouseUp.AddEvent_RunTime(UEventFuncts(&T::OnMouseUp, this));
    caja->OnMouseLeave.AddEvent_RunTime(UEventFuncts(&T::OnMouseLeave, this));
    caja->OnDblClick.AddEvent_RunTime(UEventFuncts(&T::OnDblClick, this));
    caja->OnContextPopup.AddEvent_RunTime(UEventFuncts(&T::OnContextPopup, this));
    caja->OnDragOver.AddEvent_RunTime(UEventFuncts(&T::OnDragOver, this));
    caja->OnDragDrop.AddEvent_RunTime(UEventFuncts(&T::OnDragDrop, this));
    caja->AddEvent_RunTime(this, UEventFuncts(&T::OnEndDrag), eOnEndDrag);
}

void TTreeViewAdv::ActivaAdv(bool pintado) {
    plano_->Visible = !pintado;
    caja_->Visible = pintado;
    plano_->Parent->RelayoutVCL();
}

TControl* TTreeViewAdv::GetVControl() const {
    return plano_->Visible ? static_cast<TControl*>(plano_) : caja_.get();
}

void TTreeViewAdv::Invalidate() {
    if (caja_ && !std::exchange(por_pintar_, true)) caja_->Invalidate();  // for very many nodes it would cost
}

void TTreeViewAdv::SetFocus() {
    if (caja_) caja_->SetFocus();
}

// ---- To the handlers of the plain tree

bool TTreeViewAdv::Avisa(eTipoEventos tipo, TTreeNodeAdv* n, const DString& texto) {
    TwxvclEventParams p;
    p.Node = n ? &n->Plano() : nullptr;
    p.Text = texto;
    plano_->DoEvent(tipo, static_cast<TControl*>(plano_), &p);
    return p.Accept;
}

void TTreeViewAdv::Raton(eTipoEventos tipo, TShiftState teclas, int x, int y) {
    TwxvclEventParams p;
    p.X = x, p.Y = y;
    p.Shift = teclas;
    plano_->DoEvent(tipo, static_cast<TControl*>(plano_), &p);
}

// ---- Selection

bool TTreeViewAdv::Seleccionado(const TTreeNodeAdv* n) const { return std::ranges::count(seleccion_, n) > 0; }

void TTreeViewAdv::iSetSelected(TTreeNodeAdv* n, bool avisa, bool anyade) {
    if (!anyade || !seleccion_multiple) seleccion_.clear();
    if (n && !Seleccionado(n)) seleccion_.push_back(n);
    foco_ = ancla_ = n;
    Muestra(n);
    Invalidate();
    if (avisa) Avisa(eOnChange, n);
}

void TTreeViewAdv::Pulsa(TTreeNodeAdv& n, TShiftState teclas) {
    const bool ctrl = teclas & TShiftState::Ctrl && seleccion_multiple;
    const bool tramo = teclas & TShiftState::Shift && seleccion_multiple && ancla_;
    if (tramo) {
        const int a = Busca_Fila(ancla_), b = Busca_Fila(&n);
        seleccion_.clear();
        for (int i = std::max(std::min(a, b), 0); i <= std::max(a, b); i++)
            if (!filas_[size_t(i)].mas) seleccion_.push_back(filas_[size_t(i)].nodo);
        foco_ = &n;
    } else if (ctrl && Seleccionado(&n)) {
        std::erase(seleccion_, &n);
        foco_ = ancla_ = seleccion_.empty() ? nullptr : seleccion_.back();
    } else if (ctrl) {
        return iSetSelected(&n, true, true);
    } else if (Seleccionado(&n) && seleccion_.size() > 1) {
        al_soltar_ = &n;  // all of them may be dragged
        return;
    } else if (Seleccionado(&n)) {
        por_editar_ = &n;
        return;
    } else {
        return iSetSelected(&n, true);
    }
    Invalidate();
    Avisa(eOnChange, foco_);
}

// ---- Mouse

void TTreeViewAdv::OnMouseDown(TvclObject*, TMouseButton boton, TShiftState teclas, int x, int y) {
    SetFocus();
    reloj_edicion_.Stop();
    al_soltar_ = por_editar_ = boton_pulsado_ = nullptr;
    const int i = Fila_En(y);
    derecho_en_vacio_ = boton == MouseRight && i < 0;
    if (i >= 0) {
        const TFila f = filas_[size_t(i)];
        const TSitios sitios = Sitios(f);
        const TPointIG p(x, y);
        if (f.mas) {
            f.nodo->mostrados_ += pagina;
            return Cambiado();
        }
        if (boton == MouseLeft && Dentro(sitios.flecha, p)) return f.nodo->Expand(!f.nodo->Expandido());
        if (boton == MouseLeft && Dentro(sitios.check, p)) {
            if (OnChecked) OnChecked(*f.nodo, teclas & TShiftState::Ctrl);
            return;
        }
        if (boton == MouseLeft && Dentro(sitios.boton, p)) {
            boton_pulsado_ = f.nodo;
            if (!Seleccionado(f.nodo)) iSetSelected(f.nodo, true);
            return Invalidate();
        }
        if (boton == MouseLeft)
            Pulsa(*f.nodo, teclas);
        else if (!Seleccionado(f.nodo))
            iSetSelected(f.nodo, true);
    }
    Raton(eOnMouseDown, teclas, x, y);
}

void TTreeViewAdv::OnMouseMove(TvclObject*, TShiftState teclas, int x, int y) {
    raton_ = {x, y};
    if (TTreeNodeAdv* n = GetNodeAt(x, y); std::exchange(encima_, n) != n) {
        Invalidate();
        Muestra_Entero(n);
    }
    Raton(eOnMouseMove, teclas, x, y);
}

// A text that is cut off stands in a tip.
void TTreeViewAdv::Muestra_Entero(TTreeNodeAdv* n) {
    const wxString texto = n ? wxString(n->iGetText()) : wxString();
    const wxFont letra = caja_->GetFont().Bold();
    int ancho = 0, alto = 0;
    caja_->GetTextExtent(texto, &ancho, &alto, nullptr, nullptr, &letra);
    if (n && ancho > n->DisplayRect(TTreeNodeAdv::Texto).Ancho())
        caja_->SetToolTip(texto);
    else
        caja_->UnsetToolTip();
}

void TTreeViewAdv::OnMouseUp(TvclObject*, TMouseButton boton, TShiftState teclas, int x, int y) {
    if (TTreeNodeAdv* n = std::exchange(boton_pulsado_, nullptr)) {
        Invalidate();
        const int i = Busca_Fila(n);
        if (i >= 0 && Dentro(Sitios(filas_[size_t(i)]).boton, {x, y}) && OnToolClick) OnToolClick(*n, 0);
        return;
    }
    if (TTreeNodeAdv* n = std::exchange(al_soltar_, nullptr); n && boton == MouseLeft) iSetSelected(n, true);
    if (por_editar_ && Dentro(por_editar_->DisplayRect(TTreeNodeAdv::Texto), {x, y}))
        reloj_edicion_.StartOnce(espera_edicion);
    Raton(eOnMouseUp, teclas, x, y);
}

void TTreeViewAdv::OnMouseLeave(TvclObject*) {
    if (std::exchange(encima_, nullptr)) Invalidate();
}

void TTreeViewAdv::OnDblClick(TvclObject*) {
    reloj_edicion_.Stop();
    por_editar_ = nullptr;
    const int i = Fila_En(raton_.y);
    if (i < 0 || filas_[size_t(i)].mas) return;
    const TSitios sitios = Sitios(filas_[size_t(i)]);
    if (Dentro(sitios.texto, raton_) || Dentro(sitios.icono, raton_)) Raton(eOnDblClick, {}, 0, 0);
}

void TTreeViewAdv::OnContextPopup(TvclObject*, const TPointIG& p, bool& hecho) {
    if (std::exchange(derecho_en_vacio_, false)) return void(hecho = true);
    TwxvclEventParams params;
    params.MousePos = p;
    plano_->DoEvent(eOnContextPopup, static_cast<TControl*>(plano_), &params);
    hecho = params.Handled;
}

// ---- Dragging

void TTreeViewAdv::BeginDrag(const DString& texto) {
    al_soltar_ = por_editar_ = nullptr;
    if (caja_) caja_->BeginDrag(false, -1, texto);
}

void TTreeViewAdv::OnDragOver(TvclObject*, TvclObject* origen, int x, int y, TDragState estado,
                              bool& acepta) {
    TwxvclEventParams p;
    p.Source = origen;
    p.X = x, p.Y = y;
    p.State = estado;
    plano_->DoEvent(eOnDragOver, static_cast<TControl*>(plano_), &p);
    acepta = p.Accept;
}

void TTreeViewAdv::OnDragDrop(TvclObject*, TvclObject* origen, int x, int y) {
    TwxvclEventParams p;
    p.Source = origen;
    p.X = x, p.Y = y;
    plano_->DoEvent(eOnDragDrop, static_cast<TControl*>(plano_), &p);
}

void TTreeViewAdv::OnEndDrag(TvclObject*, TvclObject* destino, int x, int y) {
    TwxvclEventParams p;
    p.Source = destino;
    p.X = x, p.Y = y;
    plano_->DoEvent(eOnEndDrag, static_cast<TControl*>(plano_), &p);
}

// ---- Keys

bool TTreeViewAdv::Tecla(int tecla, TShiftState teclas) {
    Coloca();
    if (filas_.empty() || edit_) return false;
    const int i = Busca_Fila(foco_), ultima = int(filas_.size()) - 1;
    const auto ve = [&](int a) {
        a = std::clamp(a, 0, ultima);
        while (a > 0 && filas_[size_t(a)].mas) a--;
        TTreeNodeAdv* n = filas_[size_t(a)].nodo;
        if (n == foco_) return;
        if (teclas & TShiftState::Shift)
            Pulsa(*n, teclas), Muestra(n);
        else
            iSetSelected(n, true);
    };
    const int por_pagina = std::max(caja_->GetClientSize().y / filas_[0].alto - 1, 1);
    switch (tecla) {
        case Arriba:
            ve(i - 1);
            break;
        case TeclaAbajo:
            ve(i + 1);
            break;
        case RePag:
            ve(i - por_pagina);
            break;
        case AvPag:
            ve(i + por_pagina);
            break;
        case Inicio:
            ve(0);
            break;
        case Fin:
            ve(ultima);
            break;
        case Izquierda:
            if (foco_ && foco_->Expandido() && !foco_->Hijos().empty())
                foco_->Expand(false);
            else if (foco_ && foco_->iGetParent())
                iSetSelected(foco_->iGetParent(), true);
            break;
        case Derecha:
            if (foco_ && !foco_->Expandido())
                foco_->Expand();
            else if (foco_ && !foco_->Hijos().empty())
                ve(i + 1);
            break;
        case TeclaEspacio:
            if (foco_ && foco_->Check() && OnChecked) OnChecked(*foco_, false);
            break;
        case TeclaEnter:
            if (foco_) Raton(eOnDblClick, {}, 0, 0);
            break;
        case TeclaF2:
            Edita(foco_);
            break;
        default:
            return false;
    }
    return true;
}

// ---- Editing a name

void TTreeViewAdv::Edita(TTreeNodeAdv* n) {
    if (!n || solo_lectura || edit_ || !Avisa(eOnEditing, n)) return;
    Muestra(n);
    editado_ = n;
    auto* edit = new TEdit;
    edit_ = edit;
    edit->Parent = caja_.get();
    TRectIG r = n->DisplayRect(TTreeNodeAdv::Texto);
    r.bottom = std::min(r.bottom, r.top + edit->GetBestSize().y);
    edit->SetSize(r.left - 2, r.top, r.Ancho(), r.Alto());
    edit->Text = n->iGetText();
    edit->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnEditKey, this));
    edit->OnExit.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnEditExit, this));
    edit->wxTextCtrl::SetFocus();
    edit->SelectAll();
}

void TTreeViewAdv::OnEditKey(TvclObject*, unsigned short& tecla, TShiftState) {
    if (tecla != TeclaEnter && tecla != TeclaEscape) return;
    const bool guarda = tecla == TeclaEnter;
    tecla = 0;
    Acaba_Edicion(guarda);
    SetFocus();
}

void TTreeViewAdv::Acaba_Edicion(bool guarda) {
    TEdit* edit = edit_;
    if (!edit) return;
    edit_ = nullptr;
    const DString texto = edit->Text;
    edit->Hide();
    edit->CallAfter([edit] { delete edit; });  // it may be in one of its events
    TTreeNodeAdv* n = std::exchange(editado_, nullptr);
    if (n && guarda && texto.strlen() && !(texto == n->iGetText())) Avisa(eOnEdited, n, texto);
}

// ---- Scrolling and animations

void TTreeViewAdv::Desplaza(int y) {
    Coloca();
    const int vista = caja_ ? caja_->GetClientSize().y : 0;
    Acaba_Edicion(true);
    scroll_ = std::clamp(y, 0, std::max(alto_ - vista, 0));
    Invalidate();
}

void TTreeViewAdv::OnBarra(TvclObject*) {
    if (barra_->Position != scroll_) Desplaza(barra_->Position);
}

void TTreeViewAdv::Actu_Scroll() {
    const int vista = caja_->GetClientSize().y;
    if (const int max = std::max(alto_ - vista, 0); scroll_ > max) Desplaza(max);
    const bool hace_falta = alto_ > vista;
    if (hace_falta &&
        (barra_->Max != alto_ || barra_->PageSize != vista || barra_->GetThumbPosition() != scroll_)) {
        barra_->Max = alto_;
        barra_->PageSize = vista;
        barra_->PostExecuteF(UEventFuncts(&TScrollBar::pe_iSetPosition),
                             reinterpret_cast<void*>(intptr_t(scroll_)));
    }
    if (barra_->Visible == hace_falta) return;
    barra_->Visible = hace_falta;
    caja_->CallAfter([caja = caja_.get()] { caja->Parent->RelayoutVCL(); });
}

void TTreeViewAdv::Empieza_Animacion(TTreeNodeAdv& n, bool cierra) {
    anima_ = nullptr;
    if (!animaciones || !caja_ || !caja_->IsShownOnScreen() || n.hijos_.empty()) return;
    anima_ = &n;
    cerrando_ = cierra;
    inicio_ = GetTickCountAdvD();
    reloj_.Start(15);
}

double TTreeViewAdv::Avance() const {
    return std::clamp((GetTickCountAdvD() - inicio_) / duracion, 0.0, 1.0);
}

// ---- Painting

TTreeViewAdv::TSitios TTreeViewAdv::Sitios(const TFila& f) const {
    TSitios s;
    const int ancho = caja_->GetClientSize().x, y = f.y - scroll_,
              linea = std::min(f.alto, ScaledForText(24));
    s.fila = {0, y, ancho, y + f.alto};
    int x = hueco + f.nivel * sangria;
    const auto toma = [&](int lado) {
        const TRectIG r(x, y, x + lado, y + linea);
        x += lado;
        return r;
    };
    const TRectIG flecha = toma(sangria);
    if (f.mas) {
        s.texto = {x, y, ancho, y + f.alto};
        return s;
    }
    enum { Icons = 1, CheckBoxes = 2 };
    const int modo = OnGetDrawItemMode ? OnGetDrawItemMode(*f.nodo) : Icons;
    if (f.nodo->con_hijos || !f.nodo->hijos_.empty()) s.flecha = flecha;
    if (modo & CheckBoxes && f.nodo->check_) s.check = toma(sangria), x += hueco;
    if (modo & Icons) {  // a large picture fills a high row
        int icono = -1;
        const TDibIG* const dib = f.alto > linea && OnGetNodeIcon ? OnGetNodeIcon(*f.nodo, icono) : nullptr;
        const bool alto = dib && std::abs(dib->Height()) >= f.alto;
        s.icono = toma(alto ? f.alto - hueco : lado_icono), x += hueco;
        if (alto) s.icono.bottom = s.fila.bottom;
    }
    s.texto = {x, y, ancho, y + f.alto};
    if (f.nodo->herramienta && (f.nodo == encima_ || Seleccionado(f.nodo))) {
        s.boton = {ancho - lado_icono, y, ancho, y + linea};
        s.texto.right = s.boton.left;
    }
    return s;
}

void TTreeViewAdv::Pinta(TvclObject*) {
    por_pintar_ = false;
    SkinVarnoGPS.InitPropiedades();
    Coloca();
    {
        IDCPaintBox dc(caja_);
        const TRectIG area = dc.GetClientRect();
        Rellena(dc, area, SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
        dc.SetBkMode(4);

        // While children slide in or out, they and all below stand higher.
        size_t primera = filas_.size(), despues = filas_.size();
        int sube = 0;
        if (const int i = anima_ ? Busca_Fila(anima_) : -1; i >= 0) {
            primera = despues = size_t(i) + 1;
            while (despues < filas_.size() && filas_[despues].nivel > filas_[size_t(i)].nivel) despues++;
            const int fin = despues < filas_.size() ? filas_[despues].y : alto_;
            const double abierto = cerrando_ ? 1 - Avance() : Avance();
            if (primera < filas_.size()) sube = int((1 - abierto) * (fin - filas_[primera].y));
        }
        for (size_t i = size_t(std::max(Fila_En(0), 0)); i < filas_.size(); i++) {
            const TFila& f = filas_[i];
            const int dy = i < primera ? 0 : -sube;
            if (f.y + dy - scroll_ > area.bottom) break;
            if (i < primera || i >= despues) {
                Pinta_Fila(dc, f, dy);
                continue;
            }
            dc.PushClipRect({0, std::max(filas_[primera].y - scroll_, 0), area.right, area.bottom});
            Pinta_Fila(dc, f, dy);
            dc.PopClipRect();
        }
        if (OnPostDraw) OnPostDraw(dc, area);
    }
    Actu_Scroll();
}

void TTreeViewAdv::Pinta_Fila(IDC& dc, const TFila& f, int dy) {
    using S = TSkinVarnoGPS;
    TSitios s = Sitios(f);
    for (TRectIG* r : {&s.fila, &s.flecha, &s.check, &s.icono, &s.texto, &s.boton}) r->Desplaza(0, dy);
    const TColorIG tinta = SkinVarnoGPS[S::TextWin];
    dc.SetFont(f_texto);
    dc.SetTextColor(tinta);
    if (f.mas) {
        DString texto;
        texto.Dsprintf(texto_mas, int(f.nodo->hijos_.size()) - f.nodo->mostrados_);
        dc.SetTextColor(SkinVarnoGPS[S::TextFaint]);
        return dc.DrawTextA(texto, s.texto, 4);
    }

    TTreeNodeAdv& n = *f.nodo;
    const bool elegida = Seleccionado(&n), encima = &n == encima_;
    TColorIG fondo = SkinVarnoGPS[S::BackgroundWin];
    if (elegida)
        Media_Colores(SkinVarnoGPS[S::MenuSelectedBackground], fondo, fondo, float(opacidad) / 255);
    else if (encima)
        fondo = SkinVarnoGPS[S::BackgroundOver];
    if (elegida || encima) Rellena(dc, s.fila, fondo);

    if (s.flecha.Ancho()) {
        const TDibIG& flecha = Abierto(n) ? SkinVarnoGPS.flecha_abierta : SkinVarnoGPS.flecha_cerrada;
        Pinta_En(dc, s.flecha, flecha, S::Celda(flecha, 0));
    }
    if (s.check.Ancho()) Pinta_En(dc, s.check, SkinVarnoGPS.checks, S::Celda(SkinVarnoGPS.checks, n.check_));
    if (s.icono.Ancho()) {
        int icono = -1;
        if (const TDibIG* dib = OnGetNodeIcon ? OnGetNodeIcon(n, icono) : nullptr; dib && dib->Height())
            Pinta_En(dc, s.icono, *dib, {0, 0, dib->Width(), std::abs(dib->Height())});
        else if (const TRectIG celda = S::Celda(SkinVarnoGPS.elementos, icono);
                 icono >= 0 && celda.right <= SkinVarnoGPS.elementos.Width())
            Pinta_En(dc, s.icono, SkinVarnoGPS.elementos, celda);
    }
    if (s.boton.Ancho()) {
        const int flags = (Dentro(s.boton, raton_) && encima ? 4 : 0) | (&n == boton_pulsado_ ? 0x10 : 0);
        TRectIG r = s.boton;
        SkinVarnoGPS.Pinta_BotonCerrarX(dc, r, flags);
    }
    dc.SetPen(fondo);
    dc.SetBrush(fondo);
    if (OnDrawItemAdv && OnDrawItemAdv(dc, n, (elegida ? 1 : 0) | (encima ? 2 : 0), s.fila, s.texto, fondo))
        return;
    dc.SetFont(f_texto);
    dc.SetTextColor(tinta);
    dc.DrawTextA(n.texto_, s.texto, 4);
}
