/*
 * Draws the panel's table and the bar above it, and passes mouse, keys, scroll bar and menus on to
 * TCFrame_Propiedades, which holds the element and the rows. Actualiza brings the list of selected
 * elements up to date and asks for a repaint. Painting gives the table its height, so the scroll
 * bar and an open edit box are put right only after it. Edits started by mouse or key come
 * together in Start_Editor. The web page is written from the element's fields and not from the
 * rows.
 */
#include "frames/properties/TFrame_Propiedades.h"

#include <wx/textdlg.h>

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/bitmaps/TDibIG.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/lists/TPaginaWEBTabla.h"
#include "frames/properties/ElementEditing.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/Menus.h"
#include "geo/math/Rounding.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/dialogs/MessageBox.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/lists/Lists.h"
#include "vcl/painting/TPaintBox.h"
#include "view/commands/Edits.h"

namespace {

// ExecKeyDownUp uses these beside wx's own key names in one switch, so no two may have the same
// number.
enum {
    KeyEnter = 13,
    KeyPageUp = 33,
    KeyPageDown = 34,
    KeyLeft = 37,
    KeyUp = 38,
    KeyRight = 39,
    KeyDown = 40
};
enum { CursorArrow = -2, CursorDivisor = -4, CursorHand = -7 };
constexpr int kZoomToIt = CMD_ZoomToElement;

// Several elements are selected together.
TElementoGPSMultipleProps* Selection() {
    TDatos_VarnoGPS* data = OpenData();
    // One selected element counts as no multiple selection.
    return data && data->selection.elems.Numero() > 1 ? &data->selection : nullptr;
}

}  // namespace

TFrame_Propiedades::TFrame_Propiedades(TControl* parent, TCFrame_Propiedades& panel)
    : TFrame(parent), panel_(panel) {
    Create_wx(parent);
    PaintBoxProps->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TFrame_Propiedades::PaintBoxPropsKeyDown, this));
    PaintBoxProps->OnEnter.AddEvent_RunTime(UEventFuncts(&TFrame_Propiedades::PaintBoxPropsEnter, this));
    PaintBoxProps->OnExit.AddEvent_RunTime(UEventFuncts(&TFrame_Propiedades::PaintBoxPropsExit, this));
    PaintBoxProps->OnMouseWheel.AddEvent_RunTime(UEventFuncts(&TFrame_Propiedades::FrameMouseWheel, this));
    PaintBoxProps->Bind(wxEVT_CHAR, [this](wxKeyEvent& e) {
        const int typed = int(TypedLetter(e));
        // A letter opens the edit box and is its first input. Space and control characters are
        // left out, since the key handler gives them other meanings. What opens no editor is
        // passed on.
        if (typed <= WXK_SPACE || panel_.editor.IsActive() || !Start_Editor(typed)) e.Skip();
    });
    PanelPaint->Visible = true;
}

// A parent window can take the frame along before the panel goes; the panel tests this pointer.
TFrame_Propiedades::~TFrame_Propiedades() { panel_.frame = nullptr; }

void TFrame_Propiedades::DeclareControls() {
    PanelPaint = GetVCL_control<TPanel>("PanelPaint");
    PaintBoxProps = GetVCL_control<TPaintBox>("PaintBoxProps");
    ScrollBarProps = GetVCL_control<TScrollBar>("ScrollBarProps");
    PanelNav2 = GetVCL_control<TPanel>("PanelNav2");
    PaintBoxNav = GetVCL_control<TPaintBox>("PaintBoxNav");
    ComboBoxMultiple = GetVCL_control<TComboBox>("ComboBoxMultiple");
    using F = TFrame_Propiedades;
    DeclareEventVCL(&F::FrameResize, "TFrame_Propiedades::FrameResize");
    DeclareEventVCL(&F::FrameMouseWheel, "TFrame_Propiedades::FrameMouseWheel");
    DeclareEventVCL(&F::PaintBoxPropsDragOver, "TFrame_Propiedades::PaintBoxPropsDragOver");
    DeclareEventVCL(&F::PanelNavClick, "TFrame_Propiedades::PanelNavClick");
    DeclareEventVCL(&F::PaintBoxPropsPaint, "TFrame_Propiedades::PaintBoxPropsPaint");
    DeclareEventVCL(&F::PaintBoxPropsMouseDown, "TFrame_Propiedades::PaintBoxPropsMouseDown");
    DeclareEventVCL(&F::PaintBoxPropsMouseMove, "TFrame_Propiedades::PaintBoxPropsMouseMove");
    DeclareEventVCL(&F::PaintBoxPropsMouseUp, "TFrame_Propiedades::PaintBoxPropsMouseUp");
    DeclareEventVCL(&F::PaintBoxPropsMouseLeave, "TFrame_Propiedades::PaintBoxPropsMouseLeave");
    DeclareEventVCL(&F::PaintBoxPropsDblClick, "TFrame_Propiedades::PaintBoxPropsDblClick");
    DeclareEventVCL(&F::PaintBoxPropsContextPopup, "TFrame_Propiedades::PaintBoxPropsContextPopup");
    DeclareEventVCL(&F::ScrollBarPropsChange, "TFrame_Propiedades::ScrollBarPropsChange");
    DeclareEventVCL(&F::PaintBoxNavPaint, "TFrame_Propiedades::PaintBoxNavPaint");
    DeclareEventVCL(&F::PaintBoxNavMouseDown, "TFrame_Propiedades::PaintBoxNavMouseDown");
    DeclareEventVCL(&F::PaintBoxNavMouseMove, "TFrame_Propiedades::PaintBoxNavMouseMove");
    DeclareEventVCL(&F::PaintBoxNavMouseUp, "TFrame_Propiedades::PaintBoxNavMouseUp");
    DeclareEventVCL(&F::FrameMouseLeave, "TFrame_Propiedades::FrameMouseLeave");
    DeclareEventVCL(&F::ComboBoxMultipleChange, "TFrame_Propiedades::ComboBoxMultipleChange");
}

// ---- In a dialog

void TFrame_Propiedades::Modal(TButton& ok) {
    PanelNav2->Visible = false;
    RelayoutVCL();
    // Kept so that Enter in the table can press the button.
    ok_ = &ok;
    ok.SetDefault();
    ok.OnClick.AddEvent_RunTime(UEventFuncts(&TFrame_Propiedades::ModalOnClicl, this));
}

void TFrame_Propiedades::ModalOnClicl(TvclObject* button) {
    // First of all, so that Valida judges what was still being typed.
    panel_.EndEditors();
    DString error;
    // An element that refuses without saying why is accepted, as there would be nothing to tell
    // the user.
    const bool wrong = panel_.elemento && !panel_.elemento->Valida(error) && error.strlen();
    // 0 keeps the dialog open; 1 is what TForm_Propiedades::Ejecuta takes for accepted.
    if (auto* ok = dynamic_cast<TButton*>(button)) ok->ModalResult = wrong ? 0 : 1;
    if (wrong) ShowError(error);
}

// ---- What is shown

void TFrame_Propiedades::Actualiza() {
    TElementoGPSMultipleProps* several = Selection();
    TElementoGPS* e = panel_.elemento;
    // The list is offered only if the panel shows the selection as a whole or one of its elements.
    if (several && e != several && several->elems.Busca_Numero(e) < 0) several = nullptr;
    constexpr int kMostToChooseFrom = 500;
    // A longer selection gets no list, which would be filled anew at each refresh.
    if (several && several->elems.Numero() > kMostToChooseFrom) several = nullptr;
    if (several) {
        ComboBoxMultiple->Items->Clear();
        const auto add = [this](TElementoGPS& one) {
            DString name;
            one.Nom__Elemento(name);
            ComboBoxMultiple->Items->Add(name);
        };
        add(*several);  // all at once
        for (TElementoGPS& one : several->elems) add(one);
        // Entry 0 stands for all, so the element at place 2 is entry 3. The selection itself isn't
        // among its elements: -1 gives entry 0.
        ComboBoxMultiple->ItemIndex = several->elems.Busca_Numero(e) + 1;
    }
    // A new layout only when the list appears or goes, not at each refresh.
    if (ComboBoxMultiple->TControl::Visible != (several != nullptr)) {
        ComboBoxMultiple->TControl::Visible = several != nullptr;
        RelayoutVCL();
    }
    PaintBoxNav->Invalidate();
    Invalidate2();
}

void TFrame_Propiedades::Invalidate2() { PaintBoxProps->Invalidate(); }

void TFrame_Propiedades::SetCursorShape(int cursor) {
    PaintBoxProps->Cursor = cursor == 1 ? CursorDivisor : cursor == 2 ? CursorHand : CursorArrow;
}

void TFrame_Propiedades::PaintBoxPropsPaint(TvclObject*) {
    if (!PanelPaint->Visible) return;
    {
        // The block ends the drawing before the controls are changed below.
        IDCPaintBox dc(PaintBoxProps);
        panel_.table.Paint(dc);
    }
    UpdateScroll();
    // The rows' new places are known now, but the box is moved only once the paint event is over.
    if (std::exchange(placeAgain_, false)) PaintBoxProps->CallAfter([this] { PlaceEditorAgain(); });
}

// The bar follows the table, whose height is known once it has been painted.
void TFrame_Propiedades::UpdateScroll() {
    const int viewHeight = PaintBoxProps->GetClientSize().y, height = panel_.table.content;
    // With 900 of content in a view of 400 the furthest scroll is 500, so 600 becomes 500. The
    // repaint this asks for comes back here with a value in range, and it ends there.
    const int scroll = std::clamp(panel_.table.scroll, 0, std::max(height - viewHeight, 0));
    if (std::exchange(panel_.table.scroll, scroll) != scroll) Invalidate2();
    const bool needed = height > viewHeight;
    // Only a real difference touches the bar. This runs after each paint, and a change of the bar
    // ends the edit and paints again.
    if (needed && (ScrollBarProps->Max != height || ScrollBarProps->PageSize != viewHeight ||
                   ScrollBarProps->Position != scroll)) {
        ScrollBarProps->Max = height;
        ScrollBarProps->PageSize = viewHeight;
        ScrollBarProps->PostExecuteF(UEventFuncts(&TScrollBar::pe_iSetPosition),
                                     reinterpret_cast<void*>(intptr_t(scroll)));
    }
    if (ScrollBarProps->Visible != needed) {
        ScrollBarProps->Visible = needed;
        // Left until the paint event is over, as a new layout resizes the box being painted.
        PanelPaint->CallAfter([this] { PanelPaint->RelayoutVCL(); });
    }
}

void TFrame_Propiedades::ScrollBarPropsChange(TvclObject*) {
    const int max = std::max(ScrollBarProps->Max - ScrollBarProps->PageSize, 0);
    // Set before the edit ends: if that reads the table again, Actu_Propiedades keeps the new
    // place.
    panel_.table.scroll = std::min<int>(ScrollBarProps->Position, max);
    // The box wouldn't move with its row and would cover another one.
    panel_.EndEditors();
    Invalidate2();
}

void TFrame_Propiedades::FrameResize(TvclObject*) {
    // Sizes can arrive while the window is being created, before DeclareControls has found the
    // box.
    if (!PaintBoxProps) return;
    const wxSize side = GetClientSize();
    panel_.table.Resize({0, 0, side.x, side.y});
    // The edited row's new rectangle is known only after the next paint, which then moves the box.
    placeAgain_ = panel_.editor.IsActive();
    Invalidate2();
}

void TFrame_Propiedades::PlaceEditorAgain() {
    TEnumCampo field;
    TRectIG r;
    RefElemento e;
    // Nothing is moved if no row is selected any more.
    if (panel_.table.GetSelectedEx(field, r, e)) panel_.editor.Resize(r);
}

// ---- The table

bool TFrame_Propiedades::Start_Editor(int key) {
    TEnumCampo field;
    TRectIG r;
    RefElemento e;
    if (!panel_.elemento || !panel_.table.GetSelectedEx(field, r, e)) return false;
    // A row without an element of its own belongs to the one the panel shows.
    TElementoGPS* const owner = e ? e : panel_.elemento;
    // Says why, if the element is read-only, and opens nothing. The false lets a typed letter go
    // on to others.
    if (!panel_.table.IsSelectEditable()) {
        if (MainView()) TellIfReadOnly(*MainView(), *owner);
        return false;
    }
    return panel_.editor.Activate(r, owner, field, *PaintBoxProps, panel_.visor, key);
}

void TFrame_Propiedades::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& done) {
    done = panel_.OnMouseWheel(turn);
}

void TFrame_Propiedades::PaintBoxPropsMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y) {
    // The commands need the focus here: IsMine looks for it.
    PaintBoxProps->SetFocus();
    if (button == MouseLeft) panel_.OnMouseDown({x, y}, 1);
}

void TFrame_Propiedades::PaintBoxPropsMouseMove(TvclObject*, TShiftState keys, int x, int y) {
    panel_.OnMouseMove({x, y}, keys & TShiftState::Left);
    DString hint;
    panel_.table.DoShowHint(hint);
    // The tip is set only when its text changes, not at each move of the mouse.
    if (!(hint == hint_)) PaintBoxProps->SetToolTip(wxString(hint_ = hint));
}

void TFrame_Propiedades::PaintBoxPropsMouseUp(TvclObject*, TMouseButton button, TShiftState, int x, int y) {
    if (button == MouseLeft) panel_.OnMouseUp({x, y}, 1);
}

void TFrame_Propiedades::PaintBoxPropsMouseLeave(TvclObject*) { panel_.OnMouseLeave(); }
void TFrame_Propiedades::PaintBoxPropsDblClick(TvclObject*) {
    const TPropertyItemZKV* row = panel_.table.Selected();
    if (row && !row->hijo) panel_.OnMouseDblClk();  // the first click has opened or closed a group
}

int TFrame_Propiedades::RowAt(const TPointIG& screen) {
    // Acts like a right click, so it ends an open edit and selects the row under the point, but
    // starts nothing. The answer is the field's number and not a row index; negative means none.
    const TPointIG p = PaintBoxProps->ScreenToClientV(screen);
    panel_.OnMouseDown(p, 2);
    panel_.OnMouseUp(p, 2);
    return panel_.GetSelCampo();
}

// The keys go where the user sees it: a selected row has a frame around it then.
void TFrame_Propiedades::PaintBoxPropsEnter(TvclObject*) {
    panel_.table.focused = true;
    // With the left button down the focus came from a click, which picks its own row. By keyboard
    // there must be a row to start from.
    if (!wxGetMouseState().LeftIsDown()) panel_.table.SelectFirst();
    Invalidate2();
}

void TFrame_Propiedades::PaintBoxPropsExit(TvclObject*) {
    panel_.table.focused = false;
    Invalidate2();
}

void TFrame_Propiedades::PaintBoxPropsKeyDown(TvclObject*, unsigned short& key, TShiftState keys) {
    // Must come before the line that lets go of all combinations with Alt.
    if ((keys & TShiftState::Alt) && key == KeyDown) {  // as on any box with a list
        key = 0;
        return void(Start_Editor(0));
    }
    // The key stays as it was, so shortcuts reach the menus.
    if (keys & (TShiftState::Ctrl | TShiftState::Alt)) return;
    int k = key;
    // Keys come as capitals. Shift and Caps Lock cancel each other out: with both or neither, 65
    // for A becomes 97 for a.
    const bool capitals = bool(keys & TShiftState::Shift) != wxGetKeyState(WXK_CAPITAL);
    if (k >= 'A' && k <= 'Z' && !capitals) k += 'a' - 'A';
    ExecKeyDownUp(k, true);
    // A 0 from ExecKeyDownUp goes back too and marks the key as used.
    key = static_cast<unsigned short>(k);
}

bool TFrame_Propiedades::ExecKeyDownUp(int& key, bool pressed) {
    // The answer is false throughout; whether the key was used is told by `key`, which is then 0.
    if (!pressed || panel_.editor.IsActive()) return false;
    int step = 0;
    switch (key) {
        case KeyEnter:
        case WXK_SPACE: {
            // Read before `key` is set to 0.
            const bool accept = ok_ && key == KeyEnter;
            key = 0;
            // Enter and Space fold a group first. On other rows Enter presses OK in a dialog;
            // otherwise both act as a double click.
            if (panel_.FoldSelected(0)) return false;
            if (!accept) return panel_.OnMouseDblClk(), false;
            // Goes through the button's own event, so ModalOnClicl checks the element as after a
            // click.
            wxCommandEvent press(wxEVT_BUTTON, ok_->GetId());
            press.SetEventObject(ok_);
            ok_->HandleWindowEvent(press);
            return false;
        }
        case KeyPageUp:
            step = -10;
            break;
        case KeyPageDown:
            step = 10;
            break;
        case KeyLeft:
            // Closes the group, or goes up a row if there was nothing to close. After a folding
            // the step is 0 and the selection stays.
            step = panel_.FoldSelected(-1) ? 0 : -1;
            break;
        case KeyUp:
            step = -1;
            break;
        case KeyRight:
            step = panel_.FoldSelected(1) ? 0 : 1;
            break;
        case KeyDown:
            step = 1;
            break;
        case WXK_F2:
            key = 0;
            Start_Editor(0);
            return false;
        case WXK_DELETE:
            key = 0;
            panel_.ClearValue();
            return false;
        default:
            return false;
    }
    key = 0;  // the toolkit would go to another control
    TPropertyTableZKV& table = panel_.table;
    // If no row was selected, the key only selects the first. A step of ten that doesn't fit is
    // made up of single ones until the end is reached.
    if (step && !table.SelectFirst() && !table.KeyArrow(step))
        while (table.KeyArrow(step > 0 ? 1 : -1)) {
        }
    Invalidate2();
    return false;
}

// ---- The bar above

void TFrame_Propiedades::PaintBoxNavPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxNav);
    panel_.nav.Paint(dc);
}

void TFrame_Propiedades::PaintBoxNavMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y) {
    if (panel_.nav.MouseDown({x, y})) PaintBoxNav->Invalidate();
}

void TFrame_Propiedades::PaintBoxNavMouseMove(TvclObject*, TShiftState, int x, int y) {
    if (panel_.nav.MouseMove({x, y})) PaintBoxNav->Invalidate();
}

void TFrame_Propiedades::PaintBoxNavMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y) {
    int step;
    if (panel_.nav.MouseUp({x, y}, step)) PaintBoxNav->Invalidate();
    if (step < 0) panel_.BotIzqClick();
    if (step > 0) panel_.BotDerClick();
}

void TFrame_Propiedades::FrameMouseLeave(TvclObject*) {
    if (panel_.nav.MouseLeave()) PaintBoxNav->Invalidate();
}

// For those who develop: asks for the number of the element beside this one.
void TFrame_Propiedades::PanelNavClick(TvclObject*) {
    TElementoGPS *e = panel_.elemento, *parent = e ? e->GetPadre() : nullptr;
    if (!Registro.EsModoProto() || !parent) return;
    VectorP<TElementoGPS> children(100, 100, false);
    parent->ObtenHijos_Adv(children, nullptr);
    // An only child has no neighbour to go to.
    if (children.Numero() < 2) return;
    const DString question = DString("Introduce element #, (from 0 to ") << children.Numero() - 1 << ")";
    const DString answer(wxGetTextFromUser(question, DString(PtrIdiomaDef->ProgramName()), "", this));
    // Anything but the number of an existing child changes nothing.
    if (!answer.is_numeric() || !children.Existe(answer.atoi())) return;
    panel_.ReInit(&children[answer.atoi()]);
    SelectObject(panel_.elemento);
    if (MainWindow) MainWindow->Ejecuta_Comanda(kZoomToIt, nullptr);
}

void TFrame_Propiedades::ComboBoxMultipleChange(TvclObject*) {
    TElementoGPSMultipleProps* several = Selection();
    const int i = ComboBoxMultiple->ItemIndex - 1;
    const bool all = i < 0;
    // The list may be older than the data, so the chosen element is looked up again before it is
    // used.
    if (!several || (!all && (!several->elems.Existe(i) || !OpenData()->Verifica_Objeto(&several->elems[i]))))
        return;
    // Null in `actual` stands for all of them together.
    several->actual = all ? nullptr : &several->elems[i];
    panel_.ReInit(all ? several : several->actual);
    MainWindow->InvalidateAll(nullptr);
}

// ---- The menu of a row

void TFrame_Propiedades::PaintBoxPropsContextPopup(TvclObject*, const TPointIG& p, bool& done) {
    done = true;
    // Selects the row under the mouse first, because the menu is made for the selected field.
    panel_.OnMouseDown(p, 2);
    panel_.OnMouseUp(p, 2);
    if (!panel_.elemento) return;
    TVectorComandas commands;
    Carga_Menu_Popup(commands);
    ExecContextMenu(PaintBoxProps, PanelPaint, commands, p, panel_.visor);
}

void TFrame_Propiedades::Carga_Menu_Popup(TVectorComandas& commands) const {
    Carga_Menu_Popup2(panel_.GetSelCampo(), commands);
    // The window runs these for what is selected in it, which may be another element than the one shown.
    TDatos_VarnoGPS* data = OpenData();
    TElementoGPS *e = panel_.elemento, *selected = data ? data->selected : nullptr;
    const bool amongSeveral =
        data && selected == &data->selection && data->selection.elems.Busca_Numero(e) >= 0;
    // With a single selection it must be the element shown; with several, the shown one must be
    // among them. Otherwise the menu keeps to the panel's own commands.
    if (!selected || (selected != e && !amongSeveral)) return;
    TVectorComandas theirOwn;
    selected->SetMenuPopup(theirOwn, CME_OnlyElementWithoutCopy, -1);
    // The properties are on show already. If nothing is left after this, no separator is added
    // either.
    theirOwn.Elimina_Comanda_Propiedades();
    if (theirOwn.Numero()) {
        commands.Anyade_Comanda(CMD_Separator);
        commands.Anyade(theirOwn, false);
    }
}

bool TFrame_Propiedades::IsFile(TEnumCampo field) const {
    const TPropertyItemZKV* row = panel_.table.Selected();
    // The element comes from the selected row, so any other field counts as no file.
    TElementoGPS* e = row && row->campo == field ? row->elemento : nullptr;
    const int m = e ? e->Magnitud_Campo(field) : MAG_None;
    return m == MAG_Path || m == MAG_FileName;
}

void TFrame_Propiedades::Carga_Menu_Popup2(TEnumCampo field, TVectorComandas& commands) const {
    // There must be an element; the caller has asked.
    TElementoGPS* e = panel_.elemento;
    DString page;
    NomComanda(CMD_SaveAsWebPage, page);
    commands.Anyade_Comanda(TCFrame_Propiedades::kActionSaveAsWebPage, false, page);
    if (e->PuedePredeterminar()) commands.Anyade_Comanda(CMD_MakeDefault);
    if (e->nombre.Path_Absoluto() || IsFile(field)) commands.Anyade_Comanda(CMD_ShowInFileBrowser);
    DString copy;
    NomComanda(CMD_Copy, copy);
    commands.Anyade_Comanda(TCFrame_Propiedades::kActionCopyValue, false, copy);
    // GetElem2 is the same test that the paste itself makes.
    if (panel_.GetElem2()) commands.Anyade_Comanda(CMD_Paste);
}

void TFrame_Propiedades::MenuCopyClick() {
    if (panel_.elemento) Clipboard_SetTextBuf(panel_.table.GetSelValue());
}

void TFrame_Propiedades::MenuPasteClick() {
    if (TElementoGPS* e = panel_.GetElem2()) panel_.editor.Paste(*e, panel_.GetSelCampo());
}

void TFrame_Propiedades::MenuViewExplorerClick() {
    DString name = panel_.elemento->nombre;
    // A file named in the selected row goes before the file of the element itself.
    if (IsFile(panel_.GetSelCampo())) name = panel_.table.GetSelValue();
    Mac_RevealInFinder(name);
}

// ---- Export

void TFrame_Propiedades::MenuExportWEBClick() {
    TElementoGPS* e = panel_.elemento;
    TStringNomFitx name;
    if (!e || !AskForWebPage(*e, name)) return;
    DString title;
    e->Nom__Elemento(title);
    TPaginaWEBTabla page(title, name);
    page.Anyade_Header("", 50);
    page.Anyade_Header("", 50);
    // Read anew from the element, so the page also has the groups that are closed in the table.
    TCampos fields;
    e->Obten_Campos_Props(fields);
    e->InflaSubCampos(fields);
    Anyade_Campos_WEB(0, fields, page);
    page.Termina_Fichero();
    DString error;
    if (!page.Guarda(error)) ShowError(error);
}

// Writes a line of two cells for each field and then goes into its subfields. Unlike the table it
// doesn't follow a field to another element: all values are those of the one shown.
void TFrame_Propiedades::Anyade_Campos_WEB(int level, const TCampos& fields, TPaginaWEBTabla& page) const {
    constexpr int kPictureSide = 32;
    for (const TDatosCampo& d : fields) {
        DString indent, name, error;
        // A browser would run plain spaces together. Each level adds four, so level 2 starts with
        // eight.
        for (int i = 0; i < level; i++) indent << "\u00A0\u00A0\u00A0\u00A0";
        if (!(name = d.etiqueta).strlen()) Nombre_Campo(d.campo, name, 1);
        page.Anyade_Item_Tabla(indent << name);

        TValCampo val;
        // The answer isn't needed: a value that isn't `comun` still has its text written.
        TCFrame_Propiedades::Retorna_Val_Campo_Global(*panel_.elemento, d.campo, val);
        if (d.campo == CAMPO_TrackIcon3D) {
            // Without an icon of its own the track gets the one from the settings.
            DString icon =
                val.texto.strlen() ? val.texto : Config->TiempoReal.Nom_3DIcon_MovingMap_Anim.d_str();
            page.Anyade_Imagen_Tabla(icon << ".bmp", kPictureSide, kPictureSide);
        } else if (panel_.elemento->Magnitud_Campo(d.campo) == MAG_Color && val.texto.is_numeric()) {
            page.AddColour(uint32_t(TruncInt64(val.valor)));
        } else if (!val.dib || !page.Anyade_Imagen_Tabla(*val.dib, error)) {
            // Also taken when the picture couldn't be added, so the line still gets its second
            // cell.
            page.Anyade_Item_Tabla(TextOfHtml(val.texto));
        }
        page.Fin_Linea();
        if (d.subcampos) Anyade_Campos_WEB(level + 1, *d.subcampos, page);
    }
}
