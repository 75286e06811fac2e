/*
 * Gives a list its window: it passes paint, mouse, key, scroll and drag events to `list`, which
 * holds the rows, the layout and the selection. Input that may change the selection runs inside
 * Selecting, which hands a changed one to the map and then calls onChanged. After changes of size
 * or content Invalidate2 fits the scroll bars and repaints. The cell editor lies over the table,
 * so it is ended before a press is handled and whenever the table scrolls. Most handlers use
 * `list` without a test, so it must be set before input arrives.
 */
#include "frames/lists/TFrame_Lista_Elementos.h"

#include "base/Meanwhile.h"
#include "commands/Commands.h"
#include "commands/Keys.h"
#include "drawing/IDCPaintBox.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "frames/TIconLibraryImageVarno.h"
#include "frames/properties/ElementEditing.h"
#include "vcl/controls/Buttons.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/painting/TPaintBox.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"

namespace {

using Table = TPropertyTable2D_ZKV;
// ExecKeyDownUp compares with these codes; PaintBoxKeyDown translates the toolkit's own Delete and
// F2 into them.
enum Key { KeyEnter = 13, KeyEscape = 27, KeyDelete = 46, KeyF2 = 113 };
enum Cursor { kArrow = -2, kResizeColumn = -4 };

// True: it has come or gone.
bool SetShown(TControl& control, bool shown) {
    if (control.Visible == shown) return false;
    control.Visible = shown;
    return true;
}

// Nothing is assigned when all three values are already right, which spares the bar needless
// updates.
void SetBar(TScrollBar& bar, int total, int page, int position) {
    if (bar.Max == total && bar.PageSize == page && bar.Position == position) return;
    bar.Max = total;
    bar.PageSize = page;
    bar.Position = position;
}

}  // namespace

TFrame_Lista_Elementos::TFrame_Lista_Elementos(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    editor_.onChange = [this] { PaintBoxTabla->Invalidate(); };
}

void TFrame_Lista_Elementos::DeclareControls() {
    using F = TFrame_Lista_Elementos;
    Find(PanelBotonesUpDown, "PanelBotonesUpDown");
    Find(BotSubir, "BotSubir");
    Find(BotBajar, "BotBajar");
    Find(PanelTabla, "PanelTabla");
    Find(PaintBoxTabla, "PaintBoxTabla");
    Find(ScrollBarVert, "ScrollBarVert");
    Find(ScrollBarHorizontal, "ScrollBarHorizontal");
    DeclareEventVCL(&F::BotSubirClick, "TFrame_Lista_Elementos::BotSubirClick");
    DeclareEventVCL(&F::BotBajarClick, "TFrame_Lista_Elementos::BotBajarClick");
    DeclareEventVCL(&F::PaintBoxTablaPaint, "TFrame_Lista_Elementos::PaintBoxTablaPaint");
    DeclareEventVCL(&F::PaintBoxTablaResize, "TFrame_Lista_Elementos::PaintBoxTablaResize");
    DeclareEventVCL(&F::PaintBoxTablaMouseDown, "TFrame_Lista_Elementos::PaintBoxTablaMouseDown");
    DeclareEventVCL(&F::PaintBoxTablaMouseMove, "TFrame_Lista_Elementos::PaintBoxTablaMouseMove");
    DeclareEventVCL(&F::PaintBoxTablaMouseUp, "TFrame_Lista_Elementos::PaintBoxTablaMouseUp");
    DeclareEventVCL(&F::PaintBoxTablaMouseLeave, "TFrame_Lista_Elementos::PaintBoxTablaMouseLeave");
    DeclareEventVCL(&F::PaintBoxTablaDblClick, "TFrame_Lista_Elementos::PaintBoxTablaDblClick");
    DeclareEventVCL(&F::PaintBoxTablaContextPopup, "TFrame_Lista_Elementos::PaintBoxTablaContextPopup");
    DeclareEventVCL(&F::PaintBoxTablaDragOver, "TFrame_Lista_Elementos::PaintBoxTablaDragOver");
    DeclareEventVCL(&F::PaintBoxKeyDown, "TFrame_Lista_Elementos::PaintBoxKeyDown");
    DeclareEventVCL(&F::PaintBoxKeyUp, "TFrame_Lista_Elementos::PaintBoxKeyUp");
    DeclareEventVCL(&F::FrameMouseWheel, "TFrame_Lista_Elementos::FrameMouseWheel");
    DeclareEventVCL(&F::ScrollBarVertChange, "TFrame_Lista_Elementos::ScrollBarVertChange");
    DeclareEventVCL(&F::ScrollBarHorizontalChange, "TFrame_Lista_Elementos::ScrollBarHorizontalChange");
}

// ---- Painting and scrolling

void TFrame_Lista_Elementos::StringGrid_SetFocus() { PaintBoxTabla->SetFocus(); }

void TFrame_Lista_Elementos::Invalidate2() {
    if (!list || !Created()) return;
    UpdateBars();
    PaintBoxTabla->Invalidate();
}

void TFrame_Lista_Elementos::UpdateBars() {
    // Setting a bar or laying out the panel can call back into this frame. While the flag is set,
    // the handlers of both bars return at once, so that they don't scroll the list or end the
    // editor.
    if (updatingBars_) return;
    const Meanwhile noOther(updatingBars_, true);
    if (SetShown(*PanelBotonesUpDown, StyleOf(list->Kind()).ownOrder)) RelayoutVCL();
    BotSubir->Enabled = list->CanMoveRow(-1);
    BotBajar->Enabled = list->CanMoveRow(1);

    // Each bar takes room that the other may miss.
    wxSize room = PaintBoxTabla->GetClientSize();
    // A vertical bar narrows the table, which may call for the horizontal one, which lowers it and
    // may hide another row. The loop ends when neither bar has come or gone; the limit stops two
    // bars that keep changing each other.
    for (int round = 0; round < 3; round++) {
        list->Resize(room.x, room.y);
        // `vertical` tells that the bar has changed, not that it is visible.
        const bool vertical = SetShown(*ScrollBarVert, list->RowCount() > list->PageRows());
        if (!SetShown(*ScrollBarHorizontal, list->TotalWidth() > room.x) && !vertical) break;
        PanelTabla->RelayoutVCL();
        room = PaintBoxTabla->GetClientSize();
    }
    // The total is never less than a page: 8 rows on a page of 20 give 20 and 20, so there is
    // nothing to scroll.
    SetBar(*ScrollBarVert, std::max(list->RowCount(), list->PageRows()), list->PageRows(), list->TopRow());
    SetBar(*ScrollBarHorizontal, std::max(list->TotalWidth(), room.x), room.x, list->LeftOffset());
}

void TFrame_Lista_Elementos::PaintBoxTablaPaint(TvclObject*) {
    if (!list) return;
    const int widthBefore = list->TotalWidth();
    {
        // The element is held only while its cells are read and drawn.
        const TThreadBlockElem block(list->Element(), false, "TFrame_Lista_Elementos::PaintBoxTablaPaint");
        IDCPaintBox dc(PaintBoxTabla);
        list->Actu_Deletings();
        list->Paint(dc);
    }
    // New widths may bring a scroll bar and a new layout, which must wait until this painting is
    // over.
    if (list->TotalWidth() != widthBefore) CallAfter([this] { Invalidate2(); });  // columns have been fitted
}

void TFrame_Lista_Elementos::ScrollBarVertChange(TvclObject*) {
    if (updatingBars_) return;
    list->ScrollTo(ScrollBarVert->Position, list->LeftOffset());
    // The editor was placed on the cell's old rectangle and would now stand over another row.
    EndEditor();
    PaintBoxTabla->Invalidate();
}

void TFrame_Lista_Elementos::ScrollBarHorizontalChange(TvclObject*) {
    if (updatingBars_) return;
    list->ScrollTo(list->TopRow(), ScrollBarHorizontal->Position);
    EndEditor();
    PaintBoxTabla->Invalidate();
}

void TFrame_Lista_Elementos::FrameMouseWheel(TvclObject*, TShiftState, int rotation, TPointIG&,
                                             bool& handled) {
    handled = true;
    EndEditor();
    list->MouseWheel(rotation, wxGetKeyState(WXK_SHIFT));
    Invalidate2();
}

// ---- The mouse

void TFrame_Lista_Elementos::Selecting(const std::function<void()>& input) {
    // A copy is compared afterwards, so that the map is told, and moved, only by a real change.
    // onChanged is called in either case.
    const RowRanges before = list->selection;
    input();
    if (list->selection != before) {
        list->ActuSels_PropertyTable_to_Ppal();
        list->RevealOnMap();
    }
    onChanged();
}

void TFrame_Lista_Elementos::PaintBoxTablaMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x,
                                                    int y) {
    Table::Cell cell;
    mouse_ = {x, y};
    // The index is kept, not the row, and before EndEditor: ending the editor may sort the rows,
    // after which the same point shows another element.
    pressedIndex_ = list->MousePosToCellPos(mouse_, cell) == Table::Zone::Data ? list->IndexAt(cell.row) : -1;
    EndEditor();
    StringGrid_SetFocus();
    if (button == MouseLeft) Press(mouse_, keys, false);
}

// What was being typed has ended by then, which may have sorted the rows anew: the one that he saw is meant.
void TFrame_Lista_Elementos::Press(const TPointIG& p, TShiftState keys, bool right) {
    Table::Cell cell;
    list->MousePosToCellPos(p, cell);
    // The index serves for one press only. With -1, when no data row was pressed, the point is
    // taken as it is.
    const int row = list->RowOf(std::exchange(pressedIndex_, -1));
    TPointIG meant = p;
    if (row >= 0 && row != cell.row) {
        // The row is scrolled into view first, since its rectangle depends on that; then the press
        // is moved to its new height, in the same column.
        list->ShowRow(row);
        meant.y = list->CellRect(0, row).Centro().y;
    }
    Selecting([&] { list->MouseDown(meant, keys & TShiftState::Shift, keys & TShiftState::Ctrl, right); });
    // The next mouse move would otherwise look like a drag from the moved point to the real one.
    if (!(meant == p)) list->CancelPress();  // the mouse isn't there
}

void TFrame_Lista_Elementos::PaintBoxTablaMouseMove(TvclObject*, TShiftState, int x, int y) {
    // The position is kept because a double click arrives without one.
    if (list->MouseMove(mouse_ = {x, y})) Invalidate2();
    PaintBoxTabla->Cursor = list->OverColumnBorder() ? kResizeColumn : kArrow;
    DString hint;
    DoShowHint(hint, PaintBoxTabla);
    if (!(hint == hint_)) PaintBoxTabla->SetToolTip(wxString(hint_ = hint));
    if (list->DragsRows()) DragRows();
}

void TFrame_Lista_Elementos::PaintBoxTablaMouseUp(TvclObject*, TMouseButton button, TShiftState, int x,
                                                  int y) {
    if (button != MouseLeft) return;
    Table::Action action;
    // The selection is handed over before the action is carried out, as sorting or moving columns
    // may follow.
    Selecting([&] { action = list->MouseUp({x, y}); });
    Act(action);
}

// `value` is the new width for ColumnWidth and the target column for ColumnMoved. Choosing columns
// is left to the command, without onChanged here.
void TFrame_Lista_Elementos::Act(const Table::Action& action) {
    switch (action.kind) {
        case Table::Action::None:
            return;
        case Table::Action::ColumnWidth:
            list->SetColumnWidth(action.column, action.value);
            break;
        case Table::Action::HeaderClick:
            list->Click_Reordena_Items(action.column);
            break;
        case Table::Action::ColumnMoved:
            list->ColumnMoved(action.column, action.value);
            break;
        case Table::Action::ChooseColumns:
            return onCommand(CMD_ChooseColumns);
    }
    onChanged();
}

void TFrame_Lista_Elementos::PaintBoxTablaMouseLeave(TvclObject*) {
    if (list->MouseLeave()) PaintBoxTabla->Invalidate();
}

// In the header it is a second click, or fits a column to its texts.
void TFrame_Lista_Elementos::PaintBoxTablaDblClick(TvclObject*) {
    list->CancelPress();
    Table::Cell cell;
    const Table::Zone zone = list->MousePosToCellPos(mouse_, cell);
    if (zone == Table::Zone::Data) OpenRow();
    if (zone == Table::Zone::Header) Act({Table::Action::HeaderClick, cell.column});
    if (zone == Table::Zone::ColumnBorder) Act({Table::Action::ColumnWidth, cell.column, Table::kFitted});
}

void TFrame_Lista_Elementos::PaintBoxTablaContextPopup(TvclObject*, const TPointIG& p, bool& handled) {
    handled = true;
    if (IsEditing()) return;
    // The press comes first, so that the menu applies to the row under the mouse.
    Press(p, {}, true);
    onContextMenu(p, list->hovered.row == Table::kHeaderRow);
}

bool TFrame_Lista_Elementos::DoShowHint(DString& text, TControl* control) const {
    const auto [column, row] = list->hovered;
    if (control != PaintBoxTabla || row != Table::kHeaderRow || !list->Columns().Existe(column)) return false;
    Hint_Campo(list->FieldOf(column), text);
    // A field without a hint shows its name, which helps where the column is too narrow for its
    // title.
    if (!text.strlen()) Nombre_Campo(list->FieldOf(column), text);
    text = WithUnit(text, list->FieldOf(column));
    return true;
}

// ---- Editing

bool TFrame_Lista_Elementos::EditCell() {
    const int column = list->current.column;
    if (!list->GetSelPtr() || !list->Columns().Existe(column)) return false;
    // The value may belong to another element than the row's own, so the checks and the editor use
    // `holder`. The read-only test comes first.
    const auto [holder, field] = list->HolderOf(list->selection.First(), column);
    if (TellIfReadOnly(list->View(), *holder) || !holder->Campo_Global_Editable(field) ||
        !TPropertyEditorZKV::HasEditor(*holder, field))
        return false;

    // The rectangle is right only after the row has been scrolled into view and the bars have
    // settled.
    list->ShowRow(list->selection.First());
    Invalidate2();
    const Meanwhile asking(asking_, true);
    editor_.Activate(list->CellRect(column, list->selection.First()), holder, field, *PaintBoxTabla,
                     &list->View(), 0);
    return true;
}

void TFrame_Lista_Elementos::OpenRow() {
    TVectorComandas menu;
    // A cell that can be edited wins; only otherwise does the default command of the row's menu
    // run, if there is one.
    if (!list->GetSelPtr() || EditCell() || !list->Carga_Menu_Popup(menu, false)) return;
    if (const int command = menu.GetComandaDefault(); command >= 0) onCommand(command);
}

// ---- Keys

void TFrame_Lista_Elementos::PaintBoxKeyDown(TvclObject*, unsigned short& key, TShiftState keys) {
    if (keys & TShiftState::Alt) return;
    pressedKey_ = key == WXK_DELETE ? KeyDelete : key == WXK_F2 ? KeyF2 : int(key);
    int code = pressedKey_ | (keys & TShiftState::Shift ? keycode::Shift : 0) |
               (keys & TShiftState::Ctrl ? keycode::Ctrl : 0);
    // Enter and F2 return false but set the code to 0, so both signs of a used key are tested.
    if (ExecKeyDownUp(code, true) || !code) key = 0;
}

void TFrame_Lista_Elementos::PaintBoxKeyUp(TvclObject*, unsigned short&, TShiftState) {
    // The key remembered from the press counts, not the one released: if the press went to another
    // control, pressedKey_ is 0 and nothing is deleted.
    int code = std::exchange(pressedKey_, 0);
    ExecKeyDownUp(code, false);
}

bool TFrame_Lista_Elementos::ExecKeyDownUp(int& key, bool down) {
    if (IsEditing()) return false;
    if (!down) {
        const int command = StyleOf(list->Kind()).deleteCommand;
        if (key != KeyDelete || command < 0 || !list->SelCount()) return false;
        // Deleting waits for the release, so the repeated presses of a held key don't each send
        // the command.
        return onCommand(command), true;
    }
    if (key == KeyEnter || key == KeyF2) {
        std::exchange(key, 0) == KeyF2 ? void(EditCell()) : OpenRow();
        return false;
    }
    // Escape first cancels running work and then goes no further; without any, it reaches KeyArrow
    // like other keys.
    bool used = key == KeyEscape && list->Job();
    if (used) list->CancelWork();
    Selecting([&] { used = used || list->KeyArrow(key); });
    return used;
}

// ---- Dragging

void TFrame_Lista_Elementos::DragRows() {
    list->CancelPress();
    if (!list->SelCount()) return;
    // A large selection may be held back from the map; `true` hands it over now, because the
    // view's selected object stands for several rows below.
    list->ActuSels_PropertyTable_to_Ppal(true);
    TElementoGPS* const dragged =
        list->SelCount() == 1 ? list->GetSelPtr() : list->View().GetObjetoSeleccionado();
    if (dragged == list->Element()) return;  // several points are no element
    // DraggedElement is set only while BeginDrag runs and cleared as soon as it returns.
    DraggedElement = dragged;
    const Meanwhile asking(asking_, true);
    PaintBoxTabla->BeginDrag(true);
    DraggedElement = {};
}

void TFrame_Lista_Elementos::PaintBoxTablaDragOver(TvclObject*, TvclObject*, int, int, TDragState state,
                                                   bool& accept) {
    accept = state != TDragState::Leaves;
    if (!accept) PaintBoxTablaMouseLeave(nullptr);
}

// Gives the row under the mouse if it takes the dragged library icon, else null. MouseMove is used
// to find the row, so the highlight follows the drag as well.
TElementoGPS* TFrame_Lista_Elementos::RowForIcon(const TDragDropDataZKV& drag) {
    TElementoGPS* const dragged = list->View().LeeElementoDrag_VCL(drag.source);
    if (!dragged || dragged->Tipo() != OBJ_LibraryIcon || !list->Element() ||
        TellIfReadOnly(list->View(), *list->Element()))
        return nullptr;
    if (list->MouseMove(PaintBoxTabla->ScreenToClientV({drag.X, drag.Y}))) PaintBoxTabla->Invalidate();
    TElementoGPS* const row = list->ElementAt(list->hovered.row);
    return row && row->Aceptas_Drag(*dragged, true) ? row : nullptr;
}

bool TFrame_Lista_Elementos::iDragOver(TDragDropDataZKV& drag) {
    // A drag without a source is accepted without looking for a row.
    return drag.accept = !drag.source || RowForIcon(drag);
}

bool TFrame_Lista_Elementos::DropFiles(TDragDropDataZKV& drag) {
    // The row is looked up again at the drop, so the last iDragOver needn't have been at the same
    // point. If the icon can't be assigned, the drop is refused and nothing is repainted.
    TElementoGPS* const row = RowForIcon(drag);
    const auto* icon =
        row ? dynamic_cast<TIconLibraryImageVarno*>(list->View().LeeElementoDrag_VCL(drag.source)) : nullptr;
    if (!icon || !ChangeElement(list->View(), *row, [&] { return row->Asocia_Icono(icon->dib, -1, {}); }))
        return false;
    list->View().InvalidateAll();
    return true;
}
