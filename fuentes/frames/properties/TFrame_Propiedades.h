#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TCFrame_Propiedades;
class TCampos;
class TComboBox;
class TElementoGPS;
class TPaginaWEBTabla;
class TPaintBox;
class TPanel;
class TScrollBar;
class TVectorComandas;
enum TEnumCampo : int;

// The controls of the properties panel: the painted table with its scroll bar, the bar above it, and the list
// of the elements that are selected together. What they show and do belongs to the panel.
class TFrame_Propiedades : public TFrame {
public:
    TFrame_Propiedades(TControl* parent, TCFrame_Propiedades& panel);
    ~TFrame_Propiedades() override;
    void DeclareControls() override;

    // In a dialog: its button asks whether the element can be accepted. Return presses it.
    void Modal(TButton& ok);
    void Actualiza();                 // another element, or other rows: shows what is needed
    void Invalidate2();               // the table is painted soon
    void SetCursorShape(int cursor);  // 0 normal, 1 moves the splitter, 2 over a link
    bool Start_Editor(int key);
    bool ExecKeyDownUp(int& key, bool pressed);
    int RowAt(const TPointIG& screen);  // selects the row there; its field, -1: none

    // Commands of a row
    void Carga_Menu_Popup(TVectorComandas& commands) const;  // of the selected row and element
    void Carga_Menu_Popup2(TEnumCampo field, TVectorComandas& commands) const;
    void MenuExportWEBClick();
    void MenuCopyClick();
    void MenuPasteClick();
    void MenuViewExplorerClick();

private:
    void FrameResize(TvclObject*);
    void FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& done);
    void PaintBoxPropsDragOver(TvclObject*, TvclObject*, int, int, TDragState, bool& accepts) {
        accepts = true;
    }
    void PanelNavClick(TvclObject*);
    void PaintBoxPropsPaint(TvclObject*);
    void PaintBoxPropsMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxPropsMouseMove(TvclObject*, TShiftState keys, int x, int y);
    void PaintBoxPropsMouseUp(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxPropsMouseLeave(TvclObject*);
    void PaintBoxPropsDblClick(TvclObject*);
    void PaintBoxPropsContextPopup(TvclObject*, const TPointIG& p, bool& done);
    void PaintBoxPropsEnter(TvclObject*);
    void PaintBoxPropsExit(TvclObject*);
    void PaintBoxPropsKeyDown(TvclObject*, unsigned short& key, TShiftState keys);
    void ScrollBarPropsChange(TvclObject*);
    void PaintBoxNavPaint(TvclObject*);
    void PaintBoxNavMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxNavMouseMove(TvclObject*, TShiftState, int x, int y);
    void PaintBoxNavMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void FrameMouseLeave(TvclObject*);
    void ComboBoxMultipleChange(TvclObject*);
    void ModalOnClicl(TvclObject* button);

    bool IsFile(TEnumCampo field) const;
    void Anyade_Campos_WEB(int level, const TCampos& fields, TPaginaWEBTabla& page) const;
    void UpdateScroll();
    void PlaceEditorAgain();  // over the selected row

    TCFrame_Propiedades& panel_;
    bool placeAgain_ = false;  // the editor, once the rows stand in their new places
    TButton* ok_ = nullptr;    // of the dialog around it
    TPanel *PanelPaint = nullptr, *PanelNav2 = nullptr;
    TPaintBox *PaintBoxProps = nullptr, *PaintBoxNav = nullptr;
    DString hint_;  // shown at the mouse
    TScrollBar* ScrollBarProps = nullptr;
    TComboBox* ComboBoxMultiple = nullptr;
};
