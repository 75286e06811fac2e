#pragma once
#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"

class IDC;
class TFoto;
class TFotos;
class TPaintBox;
class TScrollBar;
class TVisor_VarnoGPS;

// The photos of one folder, a row for each. It follows the view's selection, and the selection follows it.
class TFrame_Lista_Fotos : public TFrame {
public:
    static int RowHeight();

    TFrame_Lista_Fotos(TControl* parent, TVisor_VarnoGPS& view);
    void DeclareControls() override;

    void Activate(TFotos& folder);
    void Set_Seleccionado(TElementoGPS& element);
    TFotos* Folder() const;  // null once it is closed
    int Selected() const;    // -1: none
    int Offset() const { return offset_; }

    TPaintBox* PaintBoxListaFotos = nullptr;

private:
    int Count() const;
    void Select(int row);
    void EnsureSelectedVisible();
    void PintaFoto(IDC& dc, const TRectIG& row, bool selected, TFoto& photo);

    void PaintBoxListaFotosPaint(TvclObject*);
    void PaintBoxListaFotosMouseDown(TvclObject*, TMouseButton, TShiftState, int, int y);
    void PaintBoxListaFotosDblClick(TvclObject*);
    void FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& handled);
    void ListBoxContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void ScrollBarListasChange(TvclObject*);

    TVisor_VarnoGPS& view_;
    TScrollBar* ScrollBarListas = nullptr;
    RefElemento folder_, selected_;
    int offset_ = 0;  // pixels above the first row in sight
};

// Its panel, which closes with the folder.
class TCFrame_Lista_Fotos : public TFrameFlotante {
public:
    // The folder that the element is or lies in, else the first one. A panel that shows it already is closed.
    static void Toggle(TGestorFormsPpal& panels, TVisor_VarnoGPS& view, TElementoGPS* element);

    explicit TCFrame_Lista_Fotos(TVisor_VarnoGPS& view) : view_(view) {}
    void Construct() override { frame = new TFrame_Lista_Fotos(this, view_); }
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 3; }  // at the right, below
    void GetRecomendedSizes(int& width, int& height) override { width = 300, height = 210; }
    TFrame* GetFrame() override { return frame; }
    TElementoGPS* GetMainElem() override;
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override;
    void Set_Seleccionado(TElementoGPS& element, long long) override { frame->Set_Seleccionado(element); }

    TFrame_Lista_Fotos* frame = nullptr;

private:
    TVisor_VarnoGPS& view_;
};
