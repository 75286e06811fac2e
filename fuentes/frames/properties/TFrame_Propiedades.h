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

    void Modal(TButton& ok);      // in a dialog: its button asks whether the element can be accepted
    void Actualiza();             // another element, or other rows: shows what is needed
    void Invalidate2();           // the table is painted soon
    void Pon_Cursor(int cursor);  // 0 normal, 1 moves the splitter, 2 over a link
    bool Start_Editor(int tecla);
    bool ExecKeyDownUp(int& tecla, bool pulsada);
    int FilaEn(const TPointIG& pantalla);  // selects the row there; its field, -1: none

    // Commands of a row
    void Carga_Menu_Popup(TVectorComandas& comandas) const;  // of the selected row and element
    void Carga_Menu_Popup2(TEnumCampo campo, TVectorComandas& comandas) const;
    void MenuExportWEBClick();
    void MenuCopyClick();
    void MenuPasteClick();
    void MenuViewExplorerClick();

private:
    void FrameResize(TvclObject*);
    void FrameMouseWheel(TvclObject*, TShiftState, int giro, TPointIG& pantalla, bool& hecho);
    void PaintBoxPropsDragOver(TvclObject*, TvclObject*, int, int, TDragState, bool& acepta) {
        acepta = true;
    }
    void PanelNavClick(TvclObject*);
    void PaintBoxPropsPaint(TvclObject*);
    void PaintBoxPropsMouseDown(TvclObject*, TMouseButton boton, TShiftState, int x, int y);
    void PaintBoxPropsMouseMove(TvclObject*, TShiftState teclas, int x, int y);
    void PaintBoxPropsMouseUp(TvclObject*, TMouseButton boton, TShiftState, int x, int y);
    void PaintBoxPropsMouseLeave(TvclObject*);
    void PaintBoxPropsDblClick(TvclObject*);
    void PaintBoxPropsContextPopup(TvclObject*, const TPointIG& p, bool& hecho);
    void PaintBoxPropsKeyDown(TvclObject*, unsigned short& tecla, TShiftState teclas);
    void ScrollBarPropsChange(TvclObject*);
    void PaintBoxNavPaint(TvclObject*);
    void PaintBoxNavMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxNavMouseMove(TvclObject*, TShiftState, int x, int y);
    void PaintBoxNavMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void FrameMouseLeave(TvclObject*);
    void ComboBoxMultipleChange(TvclObject*);
    void ModalOnClicl(TvclObject* boton);

    bool Es_Fichero(TEnumCampo campo) const;
    void Anyade_Campos_WEB(int nivel, const TCampos& campos, TPaginaWEBTabla& pagina) const;
    void Actu_Scroll();
    void Recoloca_Editor();  // over the selected row

    TCFrame_Propiedades& panel_;
    bool recoloca_ = false;  // the editor, once the rows stand in their new places
    TPanel *PanelPaint = nullptr, *PanelNav2 = nullptr;
    TPaintBox *PaintBoxProps = nullptr, *PaintBoxNav = nullptr;
    DString hint_;  // shown at the mouse
    TScrollBar* ScrollBarProps = nullptr;
    TComboBox* ComboBoxMultiple = nullptr;
};
