/*
 * Shows the document's elements as a tree whose nodes point at elements and take text, check box
 * and children from them. News arrives in `Datos_Modificados`, which goes through the open nodes
 * with `Actualiza` and builds anew just those levels whose children differ. The choice of rows
 * travels both ways: `OnSelChange` gives it to the document, `Set_Seleccionado` takes it from the
 * view. Whether a node is open is kept in the element's `bits.expandido`, so it outlives the node.
 * While `ListChildren` reads, `listing_` holds news back, since nodes are in use.
 */
#include "frames/tree/TCFrame_Arbol_Datos.h"

#include <sstream>
#include <unordered_map>
#include <unordered_set>

#include "base/Meanwhile.h"
#include "commands/Commands.h"
#include "commands/Keys.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "document/folders/TManagerFiles.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/Menus.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "settings/TConfig.h"
#include "tracks/TTrackRutaBase.h"
#include "tracks/fields/CategoryFilters.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/commands/ListOrder.h"
#include "view/files/BackgroundListing.h"
#include "view/navigation/RouteDetail.h"
#include "waypoints/TBaliza.h"

namespace {

constexpr int ActionDelete = 2617;
enum { KeyBackspace = 8, KeyUp = 38, KeyDown = 40, KeyDelete = 46 };

}  // namespace

TCFrame_Arbol_Datos::~TCFrame_Arbol_Datos() { delete frame; }  // while what it refers to is still here

void TCFrame_Arbol_Datos::Construct() {
    // With `onSelectionChange` set the tree is a mere chooser: it neither reads nor stores the
    // open places and leaves the document's selection alone.
    if (!onSelectionChange) ReadOpenPlaces();
    frame = new TFrame_Arbol_Datos(this, *this);
    frame->tree.multipleSelection = multipleSelection;
    frame->tree.solo_lectura = solo_lectura;
    frame->tree.OnDescribe = [this](TTreeNodeAdv& n) {
        if (TElementoGPS* e = n.iGetData()) FillNode(n, *e);
    };
    frame->tree.IsChosen = [this] { return IsChosen(); };
    // The nodes must be there before the view's selection can be looked up among them.
    Regenera_Todo();
    TakeSelectionOfView();
}

TFrame* TCFrame_Arbol_Datos::GetFrame() { return frame; }
void TCFrame_Arbol_Datos::GetTitle(DString& title) { NomComanda(CMD_DataTree, title); }

void TCFrame_Arbol_Datos::Init(TVisor_VarnoGPS* view, TElementoGPS* root) {
    view_ = view;
    root_ = root;
    // Without a root of its own the tree shows the whole document, and `Root` looks that up at
    // each call instead of keeping a pointer. Before `Construct` there is no frame, and the values
    // are just stored.
    ofAll_ = !root;
    if (!frame) return;
    frame->tree.multipleSelection = multipleSelection;
    frame->tree.solo_lectura = solo_lectura;
    Regenera_Todo();
}

TElementoGPS* TCFrame_Arbol_Datos::Root() const {
    TDatos_VarnoGPS* data = OpenData();
    if (!ofAll_) return root_;
    if (MainView()) return MainView();
    return data ? &data->Loaded() : nullptr;
}

// ---- What was open at the last end
//
// The setting holds the places of the open nodes, such as "Devices/This computer/Tracks", and those of the
// branches that were closed, with a "-" before them.

static constexpr const char *kSection = "Panels", *kOpenNodes = "TreeOpen", *kClosed = "-";
static constexpr char kBetween = '|';

// Built from the texts of the nodes from below the root down to `n`, so `n` and what lies above it
// must have been given their texts first.
std::string TCFrame_Arbol_Datos::Place(const TTreeNodeAdv& n) {
    const TTreeNodeAdv* parent = n.iGetParent();
    if (!parent) return {};  // the root is always open
    const std::string above = Place(*parent);
    return (above.empty() ? above : above + "/") + n.iGetText().c_str();
}

void TCFrame_Arbol_Datos::ReadOpenPlaces() {
    DString text;
    Config->GetValorStr(kSection, kOpenNodes, text);
    std::istringstream places(text.c_str());
    // The stored text ends with a separator, but `getline` gives no empty place after it.
    for (std::string place; std::getline(places, place, kBetween);) openPlaces_.insert(place);
}

// A window that ends has asked before, while the data was open.
void TCFrame_Arbol_Datos::Closing() {
    if (MainWindow) RememberOpenNodes();
}

void TCFrame_Arbol_Datos::RememberOpenNodes() {
    if (onSelectionChange || !frame) return;
    std::string text;
    const std::function<void(const TTreeNodeAdv&)> note = [&](const TTreeNodeAdv& n) {
        for (const auto& child : n.ChildNodes()) {
            // `branch` is true for what lies directly below the root. There a closed node is noted
            // too, while deeper down a closed one is simply left out, with all below it. An open
            // "Devices" and a closed "Tracks" give "Devices|-Tracks|".
            const bool branch = !n.iGetParent();
            if (!child->hasChildren || (!child->IsExpanded() && !branch)) continue;
            text += (child->IsExpanded() ? "" : kClosed) + Place(*child) + kBetween;
            if (child->IsExpanded()) note(*child);
        }
    };
    for (const auto& root : frame->tree.Roots()) note(*root);
    Config->SetValorStr(kSection, kOpenNodes, text.c_str());
}

void TCFrame_Arbol_Datos::AsAtLastEnd(const TTreeNodeAdv& n, TElementoGPS& e) {
    // A node without children keeps its entry in `openPlaces_`, so that it can still be opened
    // when its children turn up later.
    if (!n.hasChildren || openPlaces_.empty()) return;
    const std::string place = Place(n);
    // `erase` tells whether the place was there and removes it: a stored state is applied once,
    // and what the user opens or closes afterwards is not undone by the next rebuild.
    if (openPlaces_.erase(place)) e.bits.expandido = true;
    if (openPlaces_.erase(kClosed + place)) e.bits.expandido = false;
}

// ---- Nodes

void TCFrame_Arbol_Datos::Get_Nom__Elemento(TElementoGPS& e, DString& name) {
    // The name is sought in steps, each taken while it is still empty: the element's own,
    // `nombre`, the text of a waypoint's description, and last a dash or its place in the list.
    // The third child has index 2 and becomes "#3".
    e.Nom__Elemento(name);
    if (!name.strlen()) name = e.nombre;
    const auto* waypoint = name.strlen() ? nullptr : dynamic_cast<const TBaliza*>(&e);
    if (!waypoint) return;
    name = TextOfHtml(waypoint->GetSubString(TBaliza::Description));
    // When the description gave a name, `list` is null. Then the cast gives null and `place` is
    // -1, so neither branch touches the name.
    const TElementoGPS* const list = name.strlen() ? nullptr : e.GetPadre();
    if (const auto* way = dynamic_cast<const TTrackRutaBase*>(list); way && way->EsRutaOnRoad())
        name = "–";  // the road has no name, and the number isn't that of the exit
    else if (const int place = list ? list->Indice_Subobjeto(&e) : -1; place >= 0)
        name << "#" << place + 1;
}

// A folder tells how many of its tracks are shown: all below it is looked through, one folder after the
// other.
static void CountTracks(TManagerFiles& whole) {
    TVisor_VarnoGPS* const view = MainView();
    TManagerFiles* const next = view ? whole.NotCounted() : nullptr;
    if (!next) return;
    // What is listed into it is not used; the folder is listed for the sake of its count.
    VectorP<TElementoGPS> placeholder(1, 1, false);
    const auto goOn = [view, above = RefElemento(&whole)](const TElementoGPS& counted) {
        auto* const folder = dynamic_cast<TManagerFiles*>(static_cast<TElementoGPS*>(above));
        // Goes on silently while folders remain and the one just counted is closed. An open one
        // has rows to refresh, so the panels are told first; `Datos_Modificados` then starts the
        // count again for what is left.
        if (folder && folder->NotCounted() && !counted.bits.expandido) return CountTracks(*folder);
        view->Datos_Modificados(nullptr);
    };
    view->Tool<BackgroundListing>().Tree_Obten_Hijos(*next, placeholder, nullptr, goOn, view);
}

static void CountTracks(const TTreeNodeAdv& listed) {
    // The descent ends at the first folder on a way down, because `NotCounted` already covers what
    // lies below that one.
    if (auto* const folder = dynamic_cast<TManagerFiles*>(listed.iGetData())) return CountTracks(*folder);
    for (const auto& child : listed.ChildNodes()) CountTracks(*child);
}

void TCFrame_Arbol_Datos::FillNode(TTreeNodeAdv& n, TElementoGPS& e) const {
    DString name;
    Get_Nom__Elemento(e, name);
    n.iSetText(name);
    // An element whose visibility can't be changed has no check box at all, which differs from an
    // empty one.
    const int check = !e.Visible_Modificable() ? TTreeNodeAdv::NoCheck
                      : e.IsLoadChecked()      ? TTreeNodeAdv::Marcado
                                               : TTreeNodeAdv::Empty;
    if (check != n.Check()) n.Set_Check(check);
    n.hasChildren = e.TieneHijos();
    n.tool = e.CanShowCloseX();
}

TTreeNodeAdv* TCFrame_Arbol_Datos::Anyade(TTreeNodeAdv* parent, TElementoGPS& e) {
    TTreeNodeAdv* n = frame->tree.Anyade(parent, "", &e);
    // The new node is already among the children here, so the first `TTreeViewAdv::page` of them
    // are filled at once. Later ones stay blank with `toDescribe` set until `OnDescribe` fills
    // them, which keeps long lists quick. Open ones can't wait, as their children have to be
    // listed.
    if (parent && int(parent->ChildNodes().size()) > TTreeViewAdv::page && !n->IsExpanded() &&
        !e.bits.expandido) {
        n->toDescribe = true;
        return n;
    }
    // `FillNode` comes first: `AsAtLastEnd` needs the node's text for its place and `hasChildren`
    // to decide whether to look.
    FillNode(*n, e);
    AsAtLastEnd(*n, e);
    // A node may be open from the start, and then its children are added here. Otherwise `Expand`
    // opens it, and `OnExpanding` adds them. Either way open branches are built down to their
    // ends.
    if (n->IsExpanded())
        Anyade_Hijos_Nodo(*n);
    else if (e.bits.expandido && n->hasChildren)
        n->Expand();
    return n;
}

void TCFrame_Arbol_Datos::Anyade_Hijos_Nodo(TTreeNodeAdv& n) {
    TElementoGPS* e = n.iGetData();
    // The drag fields point at nodes, and `Vacia` is about to remove some.
    ForgetDrag();
    frame->tree.Vacia(&n);
    if (!e) return;
    VectorP<TElementoGPS> children(100, 100, false);
    ListChildren(*e, children, true);
    for (TElementoGPS& child : children) Anyade(&n, child);
}

// A folder that is being read gives a placeholder. With `mayWait`, one that has yet to be read does too, and
// the panels are told when it has been.
//
// A receiver is read with a wait window. What changes meanwhile is shown afterwards: the nodes are in use.
void TCFrame_Arbol_Datos::ListChildren(TElementoGPS& e, VectorP<TElementoGPS>& children, bool mayWait) {
    TVisor_VarnoGPS* view = MainView();
    {
        // Counts the listings under way, as another may begin during the wait. The inner block
        // ends this one before `listing_` is tested below.
        const Meanwhile listing(listing_, listing_ + 1);
        BackgroundListing::Ended ended;
        if (view) DetailWhole(*view, e);
        if (view && mayWait) ended = [view](TElementoGPS&) { view->Datos_Modificados(nullptr); };
        if (view)
            view->Tool<BackgroundListing>().Tree_Obten_Hijos(e, children, nullptr, ended, view);
        else
            e.ObtenHijos_Adv(children, nullptr);
    }
    // Just the outermost listing, with `listing_` back at 0, passes on the changes that were held
    // back, as one update however many there were. `CallAfter` delays it until the callers have
    // finished with their nodes.
    if (!listing_ && std::exchange(changed_, false))
        frame->tree.Box()->CallAfter([this] { Datos_Modificados(nullptr, {}); });
}

void TCFrame_Arbol_Datos::ForgetDrag() { sourceNode = reorders = destino = nullptr; }

void TCFrame_Arbol_Datos::Regenera_Todo() {
    if (!frame) return;
    TTreeViewAdv& tree = frame->tree;
    // The top row is remembered by its element, because all nodes are replaced. The same holds for
    // the selection, which `KeepSelection` restores.
    const RefElemento above = tree.iGetTopItemA() ? tree.iGetTopItemA()->iGetData() : nullptr;
    // Opening branches during the rebuild is not to be animated; the former setting returns at the
    // end.
    const bool animations = std::exchange(tree.animations, false);
    ForgetDrag();
    KeepSelection([&] {
        tree.Vacia(nullptr);
        if (TElementoGPS* root = Root()) Anyade(nullptr, *root)->Expand();
    });
    if (TTreeNodeAdv* n = Busca_Nodo(above)) tree.iSetTopItemA(n);
    tree.animations = animations;
}

// What may have the keyboard's place: what has it now, or is nearest to it, or lies around it. Some of it may
// be deleted, and is only compared.
static std::vector<const TElementoGPS*> PlacesNear(const TTreeNodeAdv* n) {
    // The order is that of preference: the element itself, the siblings after it, those before it
    // from the nearest on, then the same for its parent. With the second of four focused, the
    // indices come as 1, 2, 3, 0.
    std::vector<const TElementoGPS*> places;
    for (; n; n = n->iGetParent()) {
        places.push_back(n->iGetData());
        if (!n->iGetParent()) break;
        const auto& siblings = n->iGetParent()->ChildNodes();
        const size_t here = size_t(n->Indice());
        for (size_t i = here + 1; i < siblings.size(); i++) places.push_back(siblings[i]->iGetData());
        for (size_t i = here; i-- > 0;) places.push_back(siblings[i]->iGetData());
    }
    return places;
}

void TCFrame_Arbol_Datos::KeepSelection(const std::function<void()>& change) {
    TTreeViewAdv& tree = frame->tree;
    std::vector<RefElemento> chosen;
    // `change` may destroy nodes, so elements are kept instead, and their nodes are searched for
    // afterwards.
    for (const TTreeNodeAdv* n : tree.Selection()) chosen.emplace_back(n->iGetData());
    const std::vector<const TElementoGPS*> places = PlacesNear(tree.Focused());
    change();
    // An equal count means that the change took no marked node away. Otherwise the first element
    // found starts the selection anew and the others are added to it.
    if (tree.Selection().size() != chosen.size()) {
        bool first = true;
        for (const RefElemento& e : chosen)
            if (TTreeNodeAdv* n = Busca_Nodo(e)) tree.iSetSelected(n, false, !std::exchange(first, false));
    }
    if (tree.Focused() || places.empty()) return;
    // Collected in one pass over the tree, so that the many candidates needn't each be searched
    // for. An element that is listed twice keeps its first node.
    std::unordered_map<const TElementoGPS*, TTreeNodeAdv*> listed;
    const std::function<void(TTreeNodeAdv&)> note = [&](TTreeNodeAdv& n) {
        if (n.iGetData()) listed.emplace(n.iGetData(), &n);
        for (const auto& child : n.ChildNodes()) note(*child);
    };
    for (const auto& root : tree.Roots()) note(*root);
    const auto nearest = std::ranges::find_if(places, [&](const auto* e) { return listed.contains(e); });
    if (nearest != places.end()) tree.Focus(*listed[*nearest]);
}

// Elements whose children are still the same only get their new texts.
void TCFrame_Arbol_Datos::Actualiza(TTreeNodeAdv* n) {
    // A node that still waits for its description has nothing out of date; it reads the element
    // when it is filled.
    TElementoGPS* e = n->toDescribe ? nullptr : n->iGetData();
    if (!e) return;
    // Taken before `FillNode` overwrites it: a node that has just got its first children may have
    // to be opened as it was at the last end.
    const bool wasEmpty = !n->hasChildren;
    FillNode(*n, *e);
    if (!n->IsExpanded()) {
        if (wasEmpty) AsAtLastEnd(*n, *e);  // the map index comes late
        if (wasEmpty && n->hasChildren && e->bits.expandido) return n->Expand();
        return frame->tree.Vacia(n);  // read again when it is opened
    }
    VectorP<TElementoGPS> children(100, 100, false);
    const auto* folder = dynamic_cast<TManagerFiles*>(e);
    ListChildren(*e, children, folder && folder->IsForgotten());
    // An open node may stay open without children, unless the element itself has cleared
    // `expandido` during the listing.
    if (!children.Numero() && !e->bits.expandido && !frame->tree.openByDefault) {  // it has closed itself
        frame->tree.Vacia(n);
        return n->Expand(false);
    }
    const auto& nodes = n->ChildNodes();
    // Compared by element and order. For nodes A, B, C both the children A, C and A, C, B count as
    // different, and the whole level is built anew. If all are equal the nodes stay, with
    // selection and focus, and the update goes one level down.
    bool equal = int(nodes.size()) == children.Numero();
    for (size_t i = 0; equal && i < nodes.size(); i++) equal = nodes[i]->iGetData() == &children[int(i)];
    if (!equal) return KeepSelection([&] { Anyade_Hijos_Nodo(*n); });
    for (const auto& child : nodes) Actualiza(child.get());
}

// Searches depth first and compares pointers without reading `e`. It finds what has a node now; an
// element in a branch that has not been listed gives null.
TTreeNodeAdv* TCFrame_Arbol_Datos::Busca_Nodo_Hijo(const TTreeNodeAdv& n, const TElementoGPS* e) {
    for (const auto& child : n.ChildNodes()) {
        if (child->iGetData() == e) return child.get();
        if (TTreeNodeAdv* inside = Busca_Nodo_Hijo(*child, e)) return inside;
    }
    return nullptr;
}

TTreeNodeAdv* TCFrame_Arbol_Datos::Busca_Nodo(const TElementoGPS* e) const {
    // A null element is refused, as it would match a node that has no data.
    if (!e || !frame) return nullptr;
    for (const auto& n : frame->tree.Roots()) {
        if (n->iGetData() == e) return n.get();
        if (TTreeNodeAdv* inside = Busca_Nodo_Hijo(*n, e)) return inside;
    }
    return nullptr;
}

// Opens what lies above it, from the nearest element that is listed.
void TCFrame_Arbol_Datos::Selecciona_Elemento(TElementoGPS& e) {
    std::vector<TElementoGPS*> path;
    TTreeNodeAdv* n = nullptr;
    // Climbs until an ancestor has a node, noting those that have none. If the root is listed but
    // folder F and its child `e` are not, `path` is `e`, F. The loop below takes it from the back:
    // it opens the root, finds F, opens F and finds `e`. The limit of 100 ends a climb that finds
    // nothing.
    for (TElementoGPS* a = &e; a && !n && path.size() < 100; a = a->GetPadre()) {
        n = Busca_Nodo(a);
        if (!n) path.push_back(a);
    }
    for (; n && !path.empty(); path.pop_back()) {
        n->Expand();
        if (TTreeNodeAdv* child = Busca_Nodo_Hijo(*n, path.back())) n = child;
    }
    // If a step was not found, `n` is still some ancestor, and that is not selected in its place.
    if (n && n->iGetData() == &e) frame->tree.iSetSelected(n, true);
}

// A click on free ground of the map, or on one point of a track, leaves the rows marked.
bool TCFrame_Arbol_Datos::IsChosen() const {
    const TDatos_VarnoGPS* const data = onSelectionChange ? nullptr : OpenData();
    const auto& marked = frame->tree.Selection();
    // Without a document or a marked row there is nothing that could disagree.
    if (!data || marked.empty()) return true;
    // For several rows just the number is looked at: the document must hold more than one element,
    // not necessarily these.
    if (marked.size() > 1) return data->selection.Numero() > 1;
    return data->selected == marked[0]->iGetData() && (!MainView() || MainView()->selectedPart < 0);
}

void TCFrame_Arbol_Datos::AseguraSeleccionado() {
    TTreeViewAdv& tree = frame->tree;
    // Two cases to mend: the focused row is not marked, or it is marked but the document's
    // selection has moved on. In the second case the rows stay as they are and the choice is
    // handed over again.
    if (tree.Focused() && !tree.Selected(tree.Focused()))
        tree.iSetSelected(tree.Focused(), true);
    else if (!IsChosen())
        OnSelChange(tree.Focused());
}

// ---- What happens in the window

void TCFrame_Arbol_Datos::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    if (!frame) return;
    // `Actualiza` could remove nodes that the running listing still needs. The change is noted,
    // and `ListChildren` calls here again later.
    if (listing_) {
        changed_ = true;
        return;
    }
    const auto& roots = frame->tree.Roots();
    // Another document or view has another root, and then no node can be kept.
    if (roots.size() != 1 || roots[0]->iGetData() != Root()) return Regenera_Todo();
    Actualiza(roots[0].get());
    // Comes after the update, so that it starts from the folders that are listed now.
    if (AnyCategoryFilter()) CountTracks(*roots[0]);
    frame->tree.moreText = PtrIdiomaDef->Menu[1152];  // "%d more..."
    frame->tree.Changed();
    if (frame->tree.Selection().empty()) TakeSelectionOfView();  // it may be listed only now
}

void TCFrame_Arbol_Datos::TakeSelectionOfView() {
    TVisor_VarnoGPS* const view = MainView();
    if (TElementoGPS* e = view ? view->GetObjetoSeleccionado() : nullptr; e && view->Verifica_Objeto(e))
        Set_Seleccionado(*e, -1);
}

void TCFrame_Arbol_Datos::Set_Seleccionado(TElementoGPS& e, long long) {
    if (onSelectionChange || !frame) return;
    // The document's selection object stands for several elements and has no node of its own.
    if (const TDatos_VarnoGPS* data = OpenData(); data && &e == &data->selection)
        return SelectSeveral(data->selection.elems);
    // A row that is already the single marked one is left alone; otherwise it becomes the only
    // one.
    TTreeNodeAdv* n = Busca_Nodo(&e);
    // One that is not listed leaves no row marked: commands would seem to be for that row.
    if (!n || !frame->tree.Selected(n) || frame->tree.iGetSelectionCount() > 1)
        frame->tree.iSetSelected(n, false);
}

// Those that are listed and in open branches.
void TCFrame_Arbol_Datos::SelectSeveral(const VectorP<TElementoGPS>& several) {
    std::unordered_set<const TElementoGPS*> wanted;
    for (const TElementoGPS& e : several) wanted.insert(&e);
    const auto& selection = frame->tree.Selection();
    // Equal size and each marked row wanted means the same set, since `wanted` holds no
    // duplicates.
    if (selection.size() == wanted.size() &&
        std::ranges::all_of(selection, [&](TTreeNodeAdv* n) { return wanted.contains(n->iGetData()); }))
        return;  // chosen here
    std::vector<TTreeNodeAdv*> rows;
    const std::function<void(TTreeNodeAdv&)> collect = [&](TTreeNodeAdv& n) {
        // `erase` makes an element count once, even if it is listed twice, and lets the search
        // stop going deeper as soon as all are found.
        if (wanted.erase(n.iGetData())) rows.push_back(&n);
        if (n.IsExpanded() && !wanted.empty())
            for (const auto& child : n.ChildNodes()) collect(*child);
    };
    for (const auto& root : frame->tree.Roots()) collect(*root);
    frame->tree.SelectAll(std::move(rows));
}

// What the user chose for how panels look.
void TCFrame_Arbol_Datos::Actu_Paneles_Nocturno() {
    if (frame) frame->tree.animations = Config->Vistas.Animations_Tree != 0;
    InvalidateAll(nullptr);
}

void TCFrame_Arbol_Datos::InvalidateAll(const TTipoInvalidate*) {
    if (frame) frame->tree.Invalidate();
}

bool TCFrame_Arbol_Datos::DropFiles(TDragDropDataZKV& data) { return frame && frame->DropFiles(data); }
bool TCFrame_Arbol_Datos::DragOver(TDragDropDataZKV& data) { return frame && frame->iDragOver(data); }

// ---- What the user does in the tree

void TCFrame_Arbol_Datos::OnSelChange(TTreeNodeAdv* n) {
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (onSelectionChange) {
        if (e) onSelectionChange(e);
        return;
    }
    TDatos_VarnoGPS* data = OpenData();
    if (!data) return;
    VectorP<TElementoGPS>& several = data->selection.elems;
    // Emptied for a single choice too, so that elements of an earlier choice of several don't
    // linger. `actual` is the row the choice was made on.
    several.Vacia();
    data->selection.actual = e;
    if (frame->tree.iGetSelectionCount() < 2) return SelectObject(e);
    for (const TTreeNodeAdv* chosen : frame->tree.Selection())
        if (chosen->iGetData()) several.Anyade(chosen->iGetData());
    data->selected = nullptr;  // another choice of several is news, too
    // A choice of several is always passed as this same object, so its address alone wouldn't show
    // that the elements in it have changed.
    SelectObject(&data->selection);
}

void TCFrame_Arbol_Datos::OnExpanding(TTreeNodeAdv& n, bool& allow) {
    TElementoGPS* e = n.iGetData();
    allow = e;
    if (!e || !n.ChildNodes().empty()) return;
    // Set before the listing, which may clear it again; the answer is read from it afterwards. A
    // node that already has children is opened without listing them anew.
    e->bits.expandido = true;
    Anyade_Hijos_Nodo(n);
    allow = e->bits.expandido;  // one that has nothing to show may stay closed
}

void TCFrame_Arbol_Datos::OnExpanded(TTreeNodeAdv& n) {
    // Kept in the element, from where `Anyade` takes it when the nodes are built again.
    if (TElementoGPS* e = n.iGetData()) e->bits.expandido = true;
}

void TCFrame_Arbol_Datos::OnCollapsed(TTreeNodeAdv& n) {
    if (TElementoGPS* e = n.iGetData()) e->bits.expandido = false;
}

void TCFrame_Arbol_Datos::OnContextMenu(const TPointIG& p) {
    if (onSelectionChange) return;  // pages of options and the like
    if (frame->tree.iGetSelectionCount() > 1) AseguraSeleccionado();
    TDatos_VarnoGPS* data = OpenData();
    const TTreeNodeAdv* n = frame->tree.Focused();
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    // With several rows marked the menu is for all of them, not for the focused one.
    if (data && frame->tree.iGetSelectionCount() > 1) e = &data->selection;
    if (!e) return;
    // Its commands act on the view's selection, which a tool of the map may have changed meanwhile, as to a
    // waypoint of the route.
    const TElementoGPS* selected = MainView() ? MainView()->GetObjetoSeleccionado() : e;
    // One row is always handed to the view again. With several, `AseguraSeleccionado` has seen to
    // the selection above, and it is set here just when the view has none.
    if (MainView() && (!selected || frame->tree.iGetSelectionCount() <= 1))
        MainView()->SetObjetoSeleccionado(e, -1, true);
    TVectorComandas commands;
    if (MainView())
        MainView()->SetMenuPopup1(commands, CME_Tree, e);
    else
        e->SetMenuPopup(commands, CME_Tree, -1);
    if (commands.Numero()) ExecContextMenu(frame->tree.Box(), this, commands, p, view_);
}

// What the element's menu offers first, or else its children.
void TCFrame_Arbol_Datos::OnMouseDblClk() {
    TTreeNodeAdv* n = frame->tree.Focused();
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (!e) return;
    TVectorComandas commands;
    // A chooser collects no commands.
    if (!onSelectionChange) e->SetMenuPopup(commands, CME_Tree, -1);
    const int command = commands.GetComandaDefault();
    if (command == CMD_Properties && MainView())  // the window would close the panel
        MainView()->Muestra_Propiedades(e);
    else if (command > 0 && MainWindow && MainWindow->GetCommandState(command, nullptr) & CommandActive)
        MainWindow->PostCommand(command, nullptr);
    else
        n->Expand(!n->IsExpanded());
}

bool TCFrame_Arbol_Datos::StartDrag(TTreeNodeAdv& n, bool ctrl) {
    TElementoGPS* e = n.iGetData();
    if (!e || solo_lectura) return false;
    TElementoGPS* parent = e->GetPadre();
    // The result is used twice: 0 means that the element can't be dragged out by itself, and 1
    // makes the drag a copy even without Ctrl.
    const int draggable = e->Dragable(2, -1);
    const bool part =
        e->Tipo() == OBJ_Waypoint || e->Tipo() == OBJ_DataFolder || e->Tipo() == OBJ_TrackSection;
    // One of three grounds is enough: the parent lets its children be reordered, which a move by 0
    // steps asks without moving; the element is draggable; or it has an absolute path and isn't
    // merely a part. A waypoint with such a path but neither of the other grounds is refused.
    if (!(parent && parent->Desplaza_Orden_hijo(e, 0)) && !draggable && (part || !e->nombre.Path_Absoluto()))
        return false;
    fuente = e;
    sourceNode = &n;
    copia = ctrl || draggable == 1;
    return true;
}

// ---- Keys

void TCFrame_Arbol_Datos::TellIfLocked(const TElementoGPS* e) {
    // Files are passed over; the message is for elements within them.
    if (e && !e->IsFile() && MainView()) TellIfReadOnly(*MainView(), *e);
}

bool TCFrame_Arbol_Datos::ExecKeyDownUp(int& key, bool pressed) {
    // The low 12 bits are the key itself; Shift and Alt are tested in `key` apart from them.
    const int single = key & 0xFFF;
    if (pressed) {
        alt = key & keycode::Alt;
        TShiftState with;
        if (key & keycode::Shift) with.flags = TShiftState::Shift;
        // Goes to the parent. On a root there is none, and the key is offered to the tree like
        // others.
        if (!alt && single == KeyBackspace && frame->tree.Focused() && frame->tree.Focused()->iGetParent())
            frame->tree.iSetSelected(frame->tree.Focused()->iGetParent(), true);
        else if (alt || !frame->tree.OnTreeKey(single, with))
            return false;
        // A key of 0 tells the caller that it has been used up.
        key = 0;
        return true;
    }
    // Alt counts if it was down at the press or still is at the release. `exchange` clears the
    // note, so that it can't affect the next key.
    const bool withAlt = std::exchange(alt, false) || key & keycode::Alt;
    if (withAlt && (single == KeyUp || single == KeyDown)) {
        Move(single == KeyUp ? -1 : 1);
    } else if (single == KeyDelete && !onSelectionChange && MainWindow) {
        // The delete command works on the document's selection, which must match the marked rows
        // before it is posted.
        AseguraSeleccionado();
        const TTreeNodeAdv* const focused = frame->tree.Focused();
        if (focused) TellIfLocked(focused->iGetData());
        MainWindow->PostCommand(ActionDelete, nullptr);
    } else {
        return false;
    }
    key = 0;
    return true;
}

// The focused element, among its brothers.
void TCFrame_Arbol_Datos::Move(int steps) {
    TTreeNodeAdv* n = frame->tree.Focused();
    TTreeNodeAdv* above = n ? n->iGetParent() : nullptr;
    // Held as elements, because the rebuild below destroys `n`; the moved element is then found
    // again through its new node.
    const RefElemento e = n ? n->iGetData() : nullptr, parent = above ? above->iGetData() : nullptr;
    if (!e || !parent) return;
    // 0 steps ask whether this parent has an order that can be changed. If not, the user is told
    // instead.
    if (!parent->Desplaza_Orden_hijo(e, 0)) return void(TellOfOrder(*parent));
    if (!TFrame_Arbol_Datos::Desplaza_Orden_hijo2(*parent, *e, steps)) return;
    Anyade_Hijos_Nodo(*above);
    Modificado_Objetos(parent);
    if (e) Selecciona_Elemento(*e);
}
