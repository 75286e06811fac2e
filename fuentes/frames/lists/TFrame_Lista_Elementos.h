#pragma once
#include <functional>

#include "frames/lists/TFrameListasDatos.h"
#include "frames/properties/TPropertyEditorZKV.h"

class TButton;
class TDragDropDataZKV;
class TPaintBox;

// The table of a list in a window: its paint box and scroll bars, the editor of a cell, dragging and
// dropping.
class TFrame_Lista_Elementos : public TFrame {
public:
    explicit TFrame_Lista_Elementos(TControl* parent);
    void DeclareControls() override;

    // Its owner's, before anything else is called.
    TFrameListasDatos* list = nullptr;
    std::function<void()> onChanged;  // the user has selected, sorted or moved something
    std::function<void(int command)> onCommand;
    std::function<void(const TPointIG& p, bool onHeader)> onContextMenu;

    void Invalidate2();  // the bars follow the list, and it is painted soon
    void StringGrid_SetFocus();
    void EndEditor() { editor_.ControlExit(); }
    void TakeTyped() { editor_.TakeTyped(); }
    bool IsEditing() const { return editor_.IsActive(); }
    bool IsAsking() const { return asking_; }  // a dialog or a drag is open: it mustn't be deleted now

    bool ExecKeyDownUp(int& key, bool down);
    bool DoShowHint(DString& text, TControl* control) const;
    bool iDragOver(TDragDropDataZKV& drag);
    bool DropFiles(TDragDropDataZKV& drag);  // a symbol of the library becomes its row's

    TPaintBox* PaintBoxTabla = nullptr;

private:
    void PaintBoxTablaPaint(TvclObject*);
    void PaintBoxTablaResize(TvclObject*) { Invalidate2(); }
    void PaintBoxTablaMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x, int y);
    void PaintBoxTablaMouseMove(TvclObject*, TShiftState keys, int x, int y);
    void PaintBoxTablaMouseUp(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxTablaMouseLeave(TvclObject*);
    void PaintBoxTablaDblClick(TvclObject*);
    void PaintBoxTablaContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void PaintBoxTablaDragOver(TvclObject*, TvclObject*, int, int, TDragState state, bool& accept);
    void PaintBoxKeyDown(TvclObject*, unsigned short& key, TShiftState keys);
    void PaintBoxKeyUp(TvclObject*, unsigned short&, TShiftState);
    void FrameMouseWheel(TvclObject*, TShiftState, int rotation, TPointIG&, bool& handled);
    void ScrollBarVertChange(TvclObject*);
    void ScrollBarHorizontalChange(TvclObject*);
    void BotSubirClick(TvclObject*) { list->MoveRow(-1), onChanged(); }
    void BotBajarClick(TvclObject*) { list->MoveRow(1), onChanged(); }

    void Selecting(const std::function<void()>& input);  // the map follows what it selects
    void Press(const TPointIG& p, TShiftState keys, bool right);
    void Act(const TPropertyTable2D_ZKV::Action& action);
    void OpenRow();
    bool EditCell();
    void DragRows();
    void UpdateBars();
    TElementoGPS* RowForIcon(const TDragDropDataZKV& drag);

    TPropertyEditorZKV editor_;
    TPanel *PanelBotonesUpDown = nullptr, *PanelTabla = nullptr;
    TButton *BotSubir = nullptr, *BotBajar = nullptr;
    TScrollBar *ScrollBarVert = nullptr, *ScrollBarHorizontal = nullptr;
    TPointIG mouse_;
    int pressedIndex_ = -1;  // what lay under the mouse as it was pressed
    DString hint_;
    int pressedKey_ = 0;
    bool updatingBars_ = false, asking_ = false;
};
