#include "frames/tree/TCFrame_Arbol_Datos.h"

#include <sstream>

#include "commands/Commands.h"
#include "commands/Keys.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/Menus.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/files/BackgroundListing.h"

namespace {

enum { ActionCambiaAjuste = 566, ActionElimina = 2617 };
enum { Retroceso = 8, Arriba = 38, TeclaAbajo = 40, Suprimir = 46 };

// A command may carry the name of a yes/no setting, "section|key".
bool Ajuste(const char* param, DString& seccion, DString& clave, bool& valor) {
    DString texto;
    if (!DString(param).Separa_en_Dos_Por(seccion, clave, '|')) return false;
    if (!Config->GetValorStr(seccion, clave, texto)) return false;
    valor = texto.atoi() != 0;
    return true;
}

}  // namespace

TCFrame_Arbol_Datos::~TCFrame_Arbol_Datos() { delete frame; }  // while what it refers to is still here

void TCFrame_Arbol_Datos::Construct() {
    if (!onCambiaSelect) LeeAbiertos();
    frame = new TFrame_Arbol_Datos(this, *this);
    frame->arbol.seleccion_multiple = seleccion_multiple;
    frame->arbol.solo_lectura = solo_lectura;
    frame->arbol.OnDescribe = [this](TTreeNodeAdv& n) {
        if (TElementoGPS* e = n.iGetData()) Nodo_de(n, *e);
    };
    Regenera_Todo();
}

TFrame* TCFrame_Arbol_Datos::GetFrame() { return frame; }
void TCFrame_Arbol_Datos::GetTitle(DString& titulo) { NomComanda(CMD_DataTree, titulo); }

void TCFrame_Arbol_Datos::Init(TVisor_VarnoGPS* visor, TElementoGPS* raiz) {
    visor_ = visor;
    raiz_ = raiz;
    de_todo_ = !raiz;
    if (!frame) return;
    frame->arbol.seleccion_multiple = seleccion_multiple;
    frame->arbol.solo_lectura = solo_lectura;
    Regenera_Todo();
}

TElementoGPS* TCFrame_Arbol_Datos::Raiz() const {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    if (!de_todo_) return raiz_;
    if (MainView()) return MainView();
    return datos ? &datos->Cargados() : nullptr;
}

// ---- What was open at the last end
//
// The setting holds the places of the open nodes, such as "Devices/This computer/Tracks", and those of the
// branches that were closed, with a "-" before them.

static constexpr const char *kSection = "Panels", *kOpenNodes = "TreeOpen", *kClosed = "-";
static constexpr char kBetween = '|';

std::string TCFrame_Arbol_Datos::Sitio(const TTreeNodeAdv& n) {
    const TTreeNodeAdv* padre = n.iGetParent();
    if (!padre) return {};  // the root is always open
    const std::string encima = Sitio(*padre);
    return (encima.empty() ? encima : encima + "/") + n.iGetText().c_str();
}

void TCFrame_Arbol_Datos::LeeAbiertos() {
    DString texto;
    Config->GetValorStr(kSection, kOpenNodes, texto);
    std::istringstream sitios(texto.c_str());
    for (std::string sitio; std::getline(sitios, sitio, kBetween);) abiertos_.insert(sitio);
}

void TCFrame_Arbol_Datos::Closing() {
    if (onCambiaSelect || !frame) return;
    std::string texto;
    const std::function<void(const TTreeNodeAdv&)> anota = [&](const TTreeNodeAdv& n) {
        for (const auto& hijo : n.Hijos()) {
            const bool rama = !n.iGetParent();
            if (!hijo->con_hijos || (!hijo->Expandido() && !rama)) continue;
            texto += (hijo->Expandido() ? "" : kClosed) + Sitio(*hijo) + kBetween;
            if (hijo->Expandido()) anota(*hijo);
        }
    };
    for (const auto& raiz : frame->arbol.Raices()) anota(*raiz);
    Config->SetValorStr(kSection, kOpenNodes, texto.c_str());
}

// ---- Nodes

void TCFrame_Arbol_Datos::Get_Nom__Elemento(TElementoGPS& e, DString& nombre) {
    e.Nom__Elemento(nombre);
    if (!nombre.strlen()) nombre = e.nombre;
}

void TCFrame_Arbol_Datos::Nodo_de(TTreeNodeAdv& n, TElementoGPS& e) const {
    DString nombre;
    Get_Nom__Elemento(e, nombre);
    n.iSetText(nombre);
    const int check = !e.Visible_Modificable() ? TTreeNodeAdv::SinCheck
                      : e.IsLoadChecked()      ? TTreeNodeAdv::Marcado
                                               : TTreeNodeAdv::Vacio;
    if (check != n.Check()) n.Set_Check(check);
    n.con_hijos = e.TieneHijos();
    n.herramienta = e.CanShowCloseX();
}

TTreeNodeAdv* TCFrame_Arbol_Datos::Anyade(TTreeNodeAdv* padre, TElementoGPS& e) {
    TTreeNodeAdv* n = frame->arbol.Anyade(padre, "", &e);
    if (padre && int(padre->Hijos().size()) > TTreeViewAdv::pagina && !n->Expandido() && !e.bits.expandido) {
        n->por_describir = true;
        return n;
    }
    Nodo_de(*n, e);
    if (n->con_hijos && !abiertos_.empty()) {
        const std::string sitio = Sitio(*n);
        if (abiertos_.erase(sitio)) e.bits.expandido = true;
        if (abiertos_.erase(kClosed + sitio)) e.bits.expandido = false;
    }
    if (n->Expandido())
        Anyade_Hijos_Nodo(*n);
    else if (e.bits.expandido && n->con_hijos)
        n->Expand();
    return n;
}

void TCFrame_Arbol_Datos::Anyade_Hijos_Nodo(TTreeNodeAdv& n) {
    TElementoGPS* e = n.iGetData();
    Olvida_Arrastre();
    frame->arbol.Vacia(&n);
    if (!e) return;
    VectorP<TElementoGPS> hijos(100, 100, false);
    ListChildren(*e, hijos, true);
    for (TElementoGPS& hijo : hijos) Anyade(&n, hijo);
}

// A folder that is being read gives a placeholder. With `mayWait`, one that has yet to be read does too, and
// the panels are told when it has been.
//
// A receiver is read with a wait window. What changes meanwhile is shown afterwards: the nodes are in use.
void TCFrame_Arbol_Datos::ListChildren(TElementoGPS& e, VectorP<TElementoGPS>& children, bool mayWait) {
    TVisor_VarnoGPS* view = MainView();
    listing_++;
    if (view) {
        BackgroundListing::Ended ended;
        if (mayWait) ended = [view](TElementoGPS&) { view->Datos_Modificados(nullptr); };
        view->Tool<BackgroundListing>().Tree_Obten_Hijos(e, children, nullptr, ended, view);
    } else {
        e.ObtenHijos_Adv(children, nullptr);
    }
    if (!--listing_ && std::exchange(changed_, false))
        frame->arbol.Caja()->CallAfter([this] { Datos_Modificados(nullptr, {}); });
}

void TCFrame_Arbol_Datos::Olvida_Arrastre() { nodo_fuente = reordena = destino = nullptr; }

void TCFrame_Arbol_Datos::Regenera_Todo() {
    if (!frame) return;
    TTreeViewAdv& arbol = frame->arbol;
    std::vector<RefElemento> elegidos;
    for (const TTreeNodeAdv* n : arbol.Seleccion()) elegidos.emplace_back(n->iGetData());
    const RefElemento arriba = arbol.iGetTopItemA() ? arbol.iGetTopItemA()->iGetData() : nullptr;
    const bool animaciones = std::exchange(arbol.animaciones, false);
    Olvida_Arrastre();
    arbol.Vacia(nullptr);
    if (TElementoGPS* raiz = Raiz()) {
        TTreeNodeAdv* n = Anyade(nullptr, *raiz);
        n->Expand();
    }
    bool primero = true;
    for (const RefElemento& e : elegidos)
        if (TTreeNodeAdv* n = Busca_Nodo(e)) arbol.iSetSelected(n, false, !std::exchange(primero, false));
    if (TTreeNodeAdv* n = Busca_Nodo(arriba)) arbol.iSetTopItemA(n);
    arbol.animaciones = animaciones;
}

// Elements whose children are still the same only get their new texts.
void TCFrame_Arbol_Datos::Actualiza(TTreeNodeAdv* n) {
    TElementoGPS* e = n->por_describir ? nullptr : n->iGetData();
    if (!e) return;
    Nodo_de(*n, *e);
    if (!n->Expandido()) return frame->arbol.Vacia(n);  // read again when it is opened
    VectorP<TElementoGPS> hijos(100, 100, false);
    ListChildren(*e, hijos, false);
    if (!hijos.Numero() && !e->bits.expandido && !frame->arbol.expandido_defecto) {  // it has closed itself
        frame->arbol.Vacia(n);
        return n->Expand(false);
    }
    const auto& nodos = n->Hijos();
    bool iguales = int(nodos.size()) == hijos.Numero();
    for (size_t i = 0; iguales && i < nodos.size(); i++) iguales = nodos[i]->iGetData() == &hijos[int(i)];
    if (!iguales) return Anyade_Hijos_Nodo(*n);
    for (const auto& hijo : nodos) Actualiza(hijo.get());
}

TTreeNodeAdv* TCFrame_Arbol_Datos::Busca_Nodo_Hijo(const TTreeNodeAdv& n, const TElementoGPS* e) {
    for (const auto& hijo : n.Hijos()) {
        if (hijo->iGetData() == e) return hijo.get();
        if (TTreeNodeAdv* dentro = Busca_Nodo_Hijo(*hijo, e)) return dentro;
    }
    return nullptr;
}

TTreeNodeAdv* TCFrame_Arbol_Datos::Busca_Nodo(const TElementoGPS* e) const {
    if (!e || !frame) return nullptr;
    for (const auto& n : frame->arbol.Raices()) {
        if (n->iGetData() == e) return n.get();
        if (TTreeNodeAdv* dentro = Busca_Nodo_Hijo(*n, e)) return dentro;
    }
    return nullptr;
}

// Opens what lies above it, from the nearest element that is listed.
void TCFrame_Arbol_Datos::Selecciona_Elemento(TElementoGPS& e) {
    std::vector<TElementoGPS*> camino;
    TTreeNodeAdv* n = nullptr;
    for (TElementoGPS* a = &e; a && !n && camino.size() < 100; a = a->GetPadre()) {
        n = Busca_Nodo(a);
        if (!n) camino.push_back(a);
    }
    for (; n && !camino.empty(); camino.pop_back()) {
        n->Expand();
        if (TTreeNodeAdv* hijo = Busca_Nodo_Hijo(*n, camino.back())) n = hijo;
    }
    if (n && n->iGetData() == &e) frame->arbol.iSetSelected(n, true);
}

void TCFrame_Arbol_Datos::AseguraSeleccionado() {
    TTreeViewAdv& arbol = frame->arbol;
    if (arbol.Foco() && !arbol.Seleccionado(arbol.Foco())) arbol.iSetSelected(arbol.Foco(), true);
}

// ---- What happens in the window

void TCFrame_Arbol_Datos::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    if (!frame) return;
    if (listing_) {
        changed_ = true;
        return;
    }
    const auto& raices = frame->arbol.Raices();
    if (raices.size() != 1 || raices[0]->iGetData() != Raiz()) return Regenera_Todo();
    Actualiza(raices[0].get());
    frame->arbol.texto_mas = PtrIdiomaDef->Menu[1152];  // "%d more..."
    frame->arbol.Cambiado();
}

void TCFrame_Arbol_Datos::Set_Seleccionado(TElementoGPS& e, long long) {
    if (onCambiaSelect || !frame || e.Tipo() == OBJ_Multiple) return;
    TTreeNodeAdv* n = Busca_Nodo(&e);
    // One that is not listed leaves no row marked: commands would seem to be for that row.
    if (!n || !frame->arbol.Seleccionado(n)) frame->arbol.iSetSelected(n, false);
}

// What the user chose for how panels look.
void TCFrame_Arbol_Datos::Actu_Paneles_Nocturno() {
    if (frame) frame->arbol.animaciones = Config->Vistas.Animations_Tree != 0;
    InvalidateAll(nullptr);
}

void TCFrame_Arbol_Datos::InvalidateAll(const TTipoInvalidate*) {
    if (frame) frame->arbol.Invalidate();
}

bool TCFrame_Arbol_Datos::DropFiles(TDragDropDataZKV& datos) { return frame && frame->DropFiles(datos); }
bool TCFrame_Arbol_Datos::DragOver(TDragDropDataZKV& datos) { return frame && frame->iDragOver(datos); }

// ---- What the user does in the tree

void TCFrame_Arbol_Datos::OnSelChange(TTreeNodeAdv* n) {
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (onCambiaSelect) {
        if (e) onCambiaSelect(e);
        return;
    }
    TDatos_VarnoGPS* datos = DatosAbiertos();
    if (!datos) return;
    VectorP<TElementoGPS>& varios = datos->seleccion.elems;
    varios.Vacia();
    datos->seleccion.actual = e;
    if (frame->arbol.iGetSelectionCount() < 2) return Selecciona_Objeto(e);
    for (const TTreeNodeAdv* elegido : frame->arbol.Seleccion())
        if (elegido->iGetData()) varios.Anyade(elegido->iGetData());
    datos->seleccionado = nullptr;  // another choice of several is news, too
    Selecciona_Objeto(&datos->seleccion);
}

void TCFrame_Arbol_Datos::OnExpanding(TTreeNodeAdv& n, bool& permite) {
    TElementoGPS* e = n.iGetData();
    permite = e;
    if (!e || !n.Hijos().empty()) return;
    e->bits.expandido = true;
    Anyade_Hijos_Nodo(n);
    permite = e->bits.expandido;  // one that has nothing to show may stay closed
}

void TCFrame_Arbol_Datos::OnExpanded(TTreeNodeAdv& n) {
    if (TElementoGPS* e = n.iGetData()) e->bits.expandido = true;
}

void TCFrame_Arbol_Datos::OnCollapsed(TTreeNodeAdv& n) {
    if (TElementoGPS* e = n.iGetData()) e->bits.expandido = false;
}

void TCFrame_Arbol_Datos::OnContextMenu(const TPointIG& p) {
    if (onCambiaSelect) return;  // pages of options and the like
    TDatos_VarnoGPS* datos = DatosAbiertos();
    const TTreeNodeAdv* n = frame->arbol.Foco();
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (datos && frame->arbol.iGetSelectionCount() > 1) e = &datos->seleccion;
    if (!e) return;
    // Its commands act on the view's selection, which a tool of the map may have changed meanwhile.
    const TElementoGPS* selected = MainView() ? MainView()->GetObjetoSeleccionado() : e;
    if (!selected || (selected != e && frame->arbol.iGetSelectionCount() <= 1))
        MainView()->SetObjetoSeleccionado(e, -1, true);
    TVectorComandas comandas;
    if (MainView())
        MainView()->SetMenuPopup1(comandas, CME_Arbol, e);
    else
        e->SetMenuPopup(comandas, CME_Arbol, -1);
    if (comandas.Numero()) ExecContextMenu(frame->arbol.Caja(), this, comandas, p, visor_);
}

// What the element's menu offers first, or else its children.
void TCFrame_Arbol_Datos::OnMouseDblClk() {
    TTreeNodeAdv* n = frame->arbol.Foco();
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (!e) return;
    TVectorComandas comandas;
    if (!onCambiaSelect) e->SetMenuPopup(comandas, CME_Arbol, -1);
    const int comanda = comandas.GetComandaDefault();
    if (comanda == CMD_Properties && MainView())  // the window would close the panel
        MainView()->Muestra_Propiedades(e);
    else if (comanda > 0 && VentanaPrincipal &&
             VentanaPrincipal->Estado_Comanda(comanda, nullptr) & ComandaActiva)
        VentanaPrincipal->PostComanda(comanda, nullptr);
    else
        n->Expand(!n->Expandido());
}

bool TCFrame_Arbol_Datos::StartDrag(TTreeNodeAdv& n, bool ctrl) {
    TElementoGPS* e = n.iGetData();
    if (!e || solo_lectura) return false;
    TElementoGPS* padre = e->GetPadre();
    const int arrastrable = e->Dragable(2, -1);
    const bool parte = e->Tipo() == OBJ_Baliza || e->Tipo() == OBJ_Carpeta || e->Tipo() == OBJ_Tramo_Track;
    if (!(padre && padre->Desplaza_Orden_hijo(e, 0)) && !arrastrable && (parte || !e->nombre.Path_Absoluto()))
        return false;
    fuente = e;
    nodo_fuente = &n;
    copia = ctrl || arrastrable == 1;
    return true;
}

// ---- Keys

bool TCFrame_Arbol_Datos::ExecKeyDownUp(int& tecla, bool pulsada) {
    const int sola = tecla & 0xFFF;
    if (pulsada) {
        alt = tecla & teclas::Alt;
        TShiftState con;
        if (tecla & teclas::Shift) con.flags = TShiftState::Shift;
        if (!alt && sola == Retroceso && frame->arbol.Foco() && frame->arbol.Foco()->iGetParent())
            frame->arbol.iSetSelected(frame->arbol.Foco()->iGetParent(), true);
        else if (alt || !frame->arbol.Tecla(sola, con))
            return false;
        tecla = 0;
        return true;
    }
    const bool con_alt = std::exchange(alt, false) || tecla & teclas::Alt;
    if (con_alt && (sola == Arriba || sola == TeclaAbajo)) {
        Mueve(sola == Arriba ? -1 : 1);
    } else if (sola == Suprimir && !onCambiaSelect && VentanaPrincipal) {
        AseguraSeleccionado();
        VentanaPrincipal->PostComanda(ActionElimina, nullptr);
    } else {
        return false;
    }
    tecla = 0;
    return true;
}

// The focused element, among its brothers.
void TCFrame_Arbol_Datos::Mueve(int pasos) {
    TTreeNodeAdv* n = frame->arbol.Foco();
    TTreeNodeAdv* encima = n ? n->iGetParent() : nullptr;
    const RefElemento e = n ? n->iGetData() : nullptr, padre = encima ? encima->iGetData() : nullptr;
    if (!e || !padre || !padre->Desplaza_Orden_hijo(e, 0)) return;
    if (!TFrame_Arbol_Datos::Desplaza_Orden_hijo2(*padre, *e, pasos)) return;
    Anyade_Hijos_Nodo(*encima);
    Modificado_Objetos(padre);
    if (e) Selecciona_Elemento(*e);
}

// ---- The settings of the tree, in its menu

int TCFrame_Arbol_Datos::Estado_Comanda(int id, const char* param) {
    DString seccion, clave;
    bool valor;
    if (id != ActionCambiaAjuste || !Ajuste(param, seccion, clave, valor)) return -1;
    return ComandaVisible | ComandaActiva | (valor ? ComandaMarcada : 0);
}

bool TCFrame_Arbol_Datos::Ejecuta_Comanda(int id, const char* param) {
    DString seccion, clave;
    bool valor;
    if (id != ActionCambiaAjuste || !Ajuste(param, seccion, clave, valor)) return false;
    Config->SetValorStr(seccion, clave, valor ? "0" : "1");
    Modificado_Objetos(nullptr);
    return true;
}
