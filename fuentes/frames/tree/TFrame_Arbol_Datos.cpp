/*
 * Paints the rows of the data tree, and turns what the tree control reports into calls on the
 * panel or changes to elements. Events of the plain tree view bring a plain node, which
 * BuscaNodeVCL turns into the painted node that carries the element; that element may be null.
 * Opening, selection, menus and keys are passed on to the panel, while check boxes and renaming
 * change the elements here. Painting reads the state of a running drag (destino, reorders, fuente)
 * straight from the panel, so the two share it without copies.
 */
#include "frames/tree/TFrame_Arbol_Datos.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "commands/Keys.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/folders/TManagerFiles.h"
#include "drawing/IDC.h"
#include "drawing/text/ShortName.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBaliza.h"

// Dragging and dropping stand in TreeDragging.cpp.

#include "vcl/toolkit/DesktopTheme.h"

namespace {

constexpr auto kNameField = CAMPO_FileName;
// kTwoLines and kLineHeight are sizes before scaling. Painting passes them through ScaledForText,
// while TreeViewA_OnGetItemHeight returns an unscaled height because the tree scales what it is
// given.
constexpr int kTwoLines = 26, kLineHeight = 16, kEverything = 3, kCloseFile = CMD_CloseFile;
// Bits of the state that the tree hands to the row painter; either of them has the row filled.
enum { Chosen = 1, Above = 2 };
enum { NoAnd = 0x800 };

// The parent's text goes along so that the name can be shortened with regard to it. A top row has
// no parent to ask, and an empty text takes its place.
DString ShownName(IDC& dc, const TTreeNodeAdv& n, int width) {
    const TTreeNodeAdv* const above = n.iGetParent();
    return ShortNameBelow(dc, above ? above->iGetText() : DString(), n.iGetText(), width);
}

// Such as " (12 of 300 shown)", for a folder of tracks that the user has filtered.
DString LeftOut(const TElementoGPS* e) {
    // The cast gives null for a null pointer as well as for any other kind of element, so every
    // row can be passed in without a check.
    const auto* const folder = dynamic_cast<const TManagerFiles*>(e);
    const auto share = folder ? folder->Filtered() : TManagerFiles::Share();
    if (share.listed == share.all) return {};
    // "(%d of %d shown)"
    return DString(" ") << DString().Dsprintf(PtrIdiomaDef->Menu[1153], share.listed, share.all);
}

// Of the distance beside a waypoint's flag.
DString WhereDistanceBegins(const TTreeNodeAdv& n) {
    TCampos fields;
    fields << Config->Campos.Campos_Resumen_Waypoint.d_str();
    TVisor_VarnoGPS* const view = MainView();
    // The tip is only for waypoints, and only while the distance is among the fields chosen for
    // their summary.
    if (!view || !dynamic_cast<TBaliza*>(n.iGetData()) || fields.Busca(CAMPO_WaypointDistance) < 0) return {};
    const TElementoGPS* const followed = view->Datos().cameraAnchor;
    const TDatosMovilMovingMap* const own = view->Datos().Flota().MovilSeleccionado();
    // The distance counts as one from the own position only if that position is valid and the
    // camera follows nothing or this very mobile. When the camera follows another element, the
    // text about the middle of the view is taken.
    const bool live = own && own->EsActivo() && own->Posicion_Ok() && (!followed || followed == own);
    // "Straight distance from my position", "Straight distance from the middle of the view"
    return PtrIdiomaDef->Balizas[live ? 63 : 62];
}

}  // namespace

TFrame_Arbol_Datos::TFrame_Arbol_Datos(TControl* parent, TCFrame_Arbol_Datos& panel)
    : TFrame(parent), panel_(panel) {
    // The controls must exist before tree.Init, which dereferences TreeViewDatosOld; that pointer
    // is null until DeclareControls has looked it up.
    Create_wx(parent);
    tree.animations = Config->Vistas.Animations_Tree != 0;
    tree.Init(*TreeViewDatosOld);
    tree.OnDrawItemAdv = [this](IDC& dc, TTreeNodeAdv& n, int state, const TRectIG& row, const TRectIG& text,
                                TColorIG& background) {
        return TreeViewA_OnDrawItemAdv(dc, n, state, row, text, background);
    };
    tree.OnGetItemHeight = TreeViewA_OnGetItemHeight;
    tree.OnGetTip = WhereDistanceBegins;
    tree.OnChecked = [this](TTreeNodeAdv& n, bool exclusive) { TreeViewA_OnChecked(n, exclusive); };
    tree.OnToolClick = [this](TTreeNodeAdv& n, int button) { TreeViewA_OnToolClick(n, button); };
    tree.OnGetNodeIcon = TreeViewA_OnGetNodeIcon;
    tree.OnGetDrawItemMode = [](TTreeNodeAdv&) { return kEverything; };
    tree.OnPostDraw = [this](IDC& dc, const TRectIG& area) { TreeViewA_OnPostDraw(dc, area); };
    TPaintBox* box = tree.Box();
    box->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TFrame_Arbol_Datos::TreeViewDatosOldKeyDown, this));
    box->OnKeyUp.AddEvent_RunTime(UEventFuncts(&TFrame_Arbol_Datos::TreeViewDatosOldKeyUp, this));
    box->OnMouseWheel.AddEvent_RunTime(UEventFuncts(&TFrame_Arbol_Datos::FrameMouseWheel, this));
    tree.moreText = PtrIdiomaDef->Menu[1152];  // "%d more..."
    tree.opacidad = 64;
    tree.ActivaAdv(true);
    // Until this is set, a request for the context menu is marked as done without reaching the
    // panel.
    ready_ = true;
}

// The panel tests nothing but its own pointer, so it gets null here instead of one that dangles.
// The panel has to be alive still at this moment.
TFrame_Arbol_Datos::~TFrame_Arbol_Datos() { panel_.frame = nullptr; }

void TFrame_Arbol_Datos::DeclareControls() {
    TreeViewDatosOld = GetVCL_control<TTreeView>("TreeViewDatosOld");
    using F = TFrame_Arbol_Datos;
    DeclareEventVCL(&F::TreeViewDatosOldClick, "TFrame_Arbol_Datos::TreeViewDatosOldClick");
    DeclareEventVCL(&F::TreeViewDatosOldChange, "TFrame_Arbol_Datos::TreeViewDatosOldChange");
    DeclareEventVCL(&F::TreeViewDatosOldExpanding, "TFrame_Arbol_Datos::TreeViewDatosOldExpanding");
    DeclareEventVCL(&F::TreeViewDatosOldExpanded, "TFrame_Arbol_Datos::TreeViewDatosOldExpanded");
    DeclareEventVCL(&F::TreeViewDatosOldCollapsed, "TFrame_Arbol_Datos::TreeViewDatosOldCollapsed");
    DeclareEventVCL(&F::TreeViewDatosOldContextPopup, "TFrame_Arbol_Datos::TreeViewDatosOldContextPopup");
    DeclareEventVCL(&F::TreeViewDatosOldDblClick, "TFrame_Arbol_Datos::TreeViewDatosOldDblClick");
    DeclareEventVCL(&F::TreeViewDatosOldMouseDown, "TFrame_Arbol_Datos::TreeViewDatosOldMouseDown");
    DeclareEventVCL(&F::TreeViewDatosOldMouseMove, "TFrame_Arbol_Datos::TreeViewDatosOldMouseMove");
    DeclareEventVCL(&F::TreeViewDatosOldMouseUp, "TFrame_Arbol_Datos::TreeViewDatosOldMouseUp");
    DeclareEventVCL(&F::TreeViewDatosOldStartDrag, "TFrame_Arbol_Datos::TreeViewDatosOldStartDrag");
    DeclareEventVCL(&F::TreeViewDatosDragOver2, "TFrame_Arbol_Datos::TreeViewDatosDragOver2");
    DeclareEventVCL(&F::TreeViewDatosOldDragDrop, "TFrame_Arbol_Datos::TreeViewDatosOldDragDrop");
    DeclareEventVCL(&F::TreeViewDatosOldEndDrag, "TFrame_Arbol_Datos::TreeViewDatosOldEndDrag");
    DeclareEventVCL(&F::TreeViewDatosOldEditing, "TFrame_Arbol_Datos::TreeViewDatosOldEditing");
    DeclareEventVCL(&F::TreeViewDatosOldEdited, "TFrame_Arbol_Datos::TreeViewDatosOldEdited");
}

// ---- How rows look

bool TFrame_Arbol_Datos::TreeViewA_OnDrawItemAdv(IDC& dc, TTreeNodeAdv& n, int state, const TRectIG& row,
                                                 const TRectIG& text, TColorIG& background) {
    // Draws the name first and then, in tall rows only, the description below it. A node without
    // an element gets just its text.
    TElementoGPS* e = n.iGetData();
    const int height = text.Alto(), textHeight = dc.GetTextExtent(n.iGetText()).cy;
    const TDatos_VarnoGPS* data = OpenData();
    bool filled = state & (Chosen | Above);
    // Prepares the filling and also reports the colour through `background`, so that the caller
    // knows what lies behind the text.
    const auto mark = [&](const TColorIG& color) {
        dc.SetPen(color);
        dc.SetBrush(color);
        background = color;
        filled = true;
    };
    if (e && data && data->beingDeleted.Busca_Numero(e) >= 0) mark(TColoresIG::LtRed);
    // Stands after the red mark so that green wins where both apply. While `reorders` is set the
    // dragged element goes beside a row, not into one, and no row turns green.
    if (&n == panel_.destino && !panel_.reorders) mark(TColoresIG::LtGreen);
    if (filled) dc.Rectangle(text);

    TRectIG place = text;
    // A low row holds the name alone, centred: with a height of 22 and a text of 14 it starts 4
    // further down.
    if (height < ScaledForText(kTwoLines)) {
        place.top += (height - textHeight) / 2;
    } else if (dc.SetFont(tree.titleFont); e && e->Tipo() == OBJ_Photo) {  // beside its picture
        place.top += (height - textHeight) / 2;
    } else {
        // The name gets a strip of 20 units before scaling, cut at the row's end, which leaves the
        // rest to the description. The title font has been set by then for photos too, as that
        // call is the first part of the condition above.
        place.bottom = std::min(place.top + ScaledForText(kLineHeight + 4), text.bottom);
    }
    if (!e || !e->Pinta_TreeItem(dc, place)) {
        // An element that paints itself skips this block. Only the name is fitted to the width and
        // the count of a filtered folder is added to it, so the clip holds both within the text
        // area.
        dc.PushClipRect(text);
        TRectIG r = place;
        dc.DrawTextA(ShownName(dc, n, r.Ancho()) << LeftOut(e), r, NoAnd);
        if (Registro.EsModoProto() && e && e->IsFile() && e->Modificado()) {
            r = place;
            r.left += dc.GetTextExtent(n.iGetText()).cx + 10;
            dc.DrawTextA("*", r, 0);
        }
        dc.PopClipRect();
    }
    if (height < ScaledForText(kTwoLines) || !e) return true;

    dc.SetFont(tree.textFont);
    place = {text.left, text.top + textHeight + 3, row.right, text.bottom};  // below the button, too
    DString description;
    // The order matters: the element may paint its description itself, and is asked for a text
    // only if it didn't. An empty text draws nothing.
    if (!e->Pinta_Descripcion_Listas(dc, place) && e->Retorna_Descripcion_Listas(description) &&
        description.strlen()) {
        ShrinkLetters(dc, place.Ancho(), description);
        dc.PushClipRect(place);
        dc.DrawTextA(description, place, NoAnd);
        dc.PopClipRect();
    }
    return true;
}

// Elements give their height in rows. Up to 1.1 rows the answer is -1, which makes the tree use
// its own row height; 2 rows give 32.
int TFrame_Arbol_Datos::TreeViewA_OnGetItemHeight(TTreeNodeAdv& n) {
    constexpr double kOnce = 1.1;
    TElementoGPS* e = n.iGetData();
    const double rows = e ? e->GetHeightOnTreeView() : -1;
    return rows > kOnce ? int(rows * kLineHeight) : -1;
}

TDibIG* TFrame_Arbol_Datos::TreeViewA_OnGetNodeIcon(TTreeNodeAdv& n, int& icon) {
    TStringNomFitx file;
    // Set before the element is asked, so a node without one leaves -1 and a null picture.
    icon = -1;
    TElementoGPS* e = n.iGetData();
    return e ? e->GetIcon(icon, file) : nullptr;
}

// Where what is dragged will stand.
void TFrame_Arbol_Datos::TreeViewA_OnPostDraw(IDC& dc, const TRectIG& area) {
    const TTreeNodeAdv* place = panel_.reorders;
    if (!place) return;
    constexpr int kLength = 150;
    const TRectIG r = place->DisplayRect(TTreeNodeAdv::Texto);
    // The line goes under the row when the drag leads down and above it when it leads up: child 1
    // dragged over child 4 draws below 4, child 4 over child 1 draws above 1. For a top row it is
    // always below.
    const bool below =
        !place->iGetParent() || (panel_.sourceNode && place->Indice() > panel_.sourceNode->Indice());
    const int y = below ? r.bottom - 1 : r.top;
    dc.SetPen(TColoresIG::LtRed, 3);
    dc.Line(r.left, y, r.left + kLength, y);
    dc.Line(r.left, y, r.left, y - 5);
    if (!panel_.fuente) return;
    DString name;
    TCFrame_Arbol_Datos::Get_Nom__Elemento(*panel_.fuente, name);
    dc.SetFont("Arial", 16);
    dc.SetTextColor(TColoresIG::White);
    dc.SetBkColor(TColoresIG::LtRed);
    dc.SetBkMode(5);
    const int middle = dc.GetTextExtent(name).cy / 2;
    // The name begins where the line ends and is centred on it: a text 24 high reaches from y - 12
    // to y + 12.
    TRectIG text(r.left + kLength, y - middle, area.right, y + middle);
    dc.DrawTextA(name, text, 8);
    dc.SetBkMode(4);
}

// ---- Check boxes and buttons

void TFrame_Arbol_Datos::TreeViewA_OnChecked(TTreeNodeAdv& n, bool exclusive) {
    TElementoGPS* e = n.iGetData();
    if (!e) return;
    const auto mark = [](TTreeNodeAdv& node, const TElementoGPS& itsOwn) {
        node.Set_Check(itsOwn.bits.visible ? TTreeNodeAdv::Marcado : TTreeNodeAdv::Empty);
    };
    if (!exclusive) {
        const RefElemento shown = e;  // a file is read, and the tree may be made anew meanwhile
        e->Modifica_Visible(!e->bits.visible);
        // `n` may be gone by now, so the node is looked up again by its element. If either has
        // vanished, there is no box left to mark.
        if (TTreeNodeAdv* node = shown ? panel_.Busca_Nodo(shown) : nullptr) mark(*node, *shown);
    } else if (const TTreeNodeAdv* parent = n.iGetParent()) {
        // An exclusive click shows this element alone, or all its brothers if it already was the
        // only one. With A, B and C visible, a click on B leaves just B, and the next one brings
        // back all three. Top rows have no parent here and stay as they are.
        bool other = false;
        for (const auto& h : parent->ChildNodes())
            other |= h.get() != &n && h->iGetData() && h->iGetData()->bits.visible;
        for (const auto& h : parent->ChildNodes())
            if (TElementoGPS* itsOwn = h->iGetData()) {
                itsOwn->bits.visible = h.get() == &n || !other;
                mark(*h, *itsOwn);
            }
    }
    // Told once, after the last bit has been set, so that brothers changed together make a single
    // notice.
    Modificado_Objetos(nullptr);
}

void TFrame_Arbol_Datos::TreeViewA_OnToolClick(TTreeNodeAdv&, int button) {
    if (button != 0) return;
    // The command is posted without a node and acts on the marked rows, so this has to come first.
    panel_.AseguraSeleccionado();
    if (MainWindow) MainWindow->PostCommand(kCloseFile, nullptr);
}

// ---- To the panel

void TFrame_Arbol_Datos::TreeViewDatosOldChange(TvclObject*, TTreeNode* n) {
    // The panel takes a pointer here because there may be no selected node; the handlers for
    // opening and closing need a real one.
    panel_.OnSelChange(tree.BuscaNodeVCL(n));
}
void TFrame_Arbol_Datos::TreeViewDatosOldExpanding(TvclObject*, TTreeNode* n, bool& allow) {
    panel_.OnExpanding(*tree.BuscaNodeVCL(n), allow);
}
void TFrame_Arbol_Datos::TreeViewDatosOldExpanded(TvclObject*, TTreeNode* n) {
    panel_.OnExpanded(*tree.BuscaNodeVCL(n));
}
void TFrame_Arbol_Datos::TreeViewDatosOldCollapsed(TvclObject*, TTreeNode* n) {
    panel_.OnCollapsed(*tree.BuscaNodeVCL(n));
}
void TFrame_Arbol_Datos::TreeViewDatosOldContextPopup(TvclObject*, const TPointIG& p, bool& done) {
    done = true;
    if (ready_) panel_.OnContextMenu(p);
}
void TFrame_Arbol_Datos::TreeViewDatosOldDblClick(TvclObject*) { panel_.OnMouseDblClk(); }

void TFrame_Arbol_Datos::TreeViewDatosOldKeyDown(TvclObject*, unsigned short& key, TShiftState keys) {
    // wxWidgets has numbers of its own for Delete and F2, and the panel expects the Windows key
    // codes 46 and 113. key_ keeps the number without Shift and Alt, for the release.
    key_ = key == WXK_DELETE ? 46 : key == WXK_F2 ? 113 : key;
    int k = key_ | (keys & TShiftState::Shift ? keycode::Shift : 0) |
            (keys & TShiftState::Alt ? keycode::Alt : 0);
    panel_.ExecKeyDownUp(k, true);
    // The panel gets `k` by reference and sets it to zero when it has used the key; clearing `key`
    // passes that on.
    if (!k) key = 0;
}

void TFrame_Arbol_Datos::TreeViewDatosOldKeyUp(TvclObject*, unsigned short& key, TShiftState keys) {
    // The number comes from the last press, not from this event. Taking it empties key_, so a
    // further release without a press carries no key.
    int k = std::exchange(key_, 0) | (keys & TShiftState::Alt ? keycode::Alt : 0);
    panel_.ExecKeyDownUp(k, false);
    if (!k) key = 0;
}

void TFrame_Arbol_Datos::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& done) {
    const TPointIG p = ScreenToClientV(screen);
    const wxSize side = GetClientSize();
    TTreeNodeAdv* n = tree.iGetTopItemA();
    // Outside the frame `done` stays untouched, which leaves the wheel to others.
    if (!n || p.x < 0 || p.y < 0 || p.x > side.x || p.y > side.y) return;
    done = true;
    // Only the direction of the turn counts: each event moves the tree by one visible row. At
    // either end there is no neighbour and the tree stays put.
    if (TTreeNodeAdv* other = turn > 0 ? n->GetPrevVisible() : n->GetNextVisible()) tree.iSetTopItemA(other);
}

// ---- Renaming

void TFrame_Arbol_Datos::TreeViewDatosOldEditing(TvclObject*, TTreeNode* n, bool& allow) {
    TElementoGPS* const e = tree.BuscaNodeVCL(n)->iGetData();
    // The graph leaves the row marked when it selects a point of the track, or nothing.
    if (TVisor_VarnoGPS* const view = MainView(); view && e && e->Tipo() == OBJ_Track) {
        const TElementoGPS* const selected = view->GetObjetoSeleccionado();
        // Here the click only leads the selection back from a point, or from nothing, to the whole
        // track, so it must not begin a rename as well. The -1 stands for no part, since parts
        // count from 0.
        if (!selected || selected->padre == e || (selected == e && view->selectedPart >= 0)) {
            allow = false;
            return view->SetObjetoSeleccionado(e, -1, true);
        }
    }
    allow = e && e->Campo_Global_Editable(kNameField);
    if (!allow) TCFrame_Arbol_Datos::TellIfLocked(e);
}

// A track with a title shows that in the place of its file's name.
void TFrame_Arbol_Datos::TreeViewDatosOldEdited(TvclObject*, TTreeNode* n, DString& text) {
    const TTreeNodeAdv& node = *tree.BuscaNodeVCL(n);
    TElementoGPS* const e = node.iGetData();
    if (!e) return;
    TValCampo title, val(0, text, nullptr);
    // The node still holds its old text, while `text` has the new one. If the old text equals the
    // track's title and the title may be changed, the new text becomes the title; otherwise it
    // goes to the name field.
    const bool showsTitle = e->Retorna_Val_Campo_Global1(CAMPO_TrackTitle, title, false, true) &&
                            title.texto == node.iGetText() && e->Campo_Global_Editable(CAMPO_TrackTitle);
    Modifica_Campo_Global3(*e, showsTitle ? CAMPO_TrackTitle : kNameField, val);
}
