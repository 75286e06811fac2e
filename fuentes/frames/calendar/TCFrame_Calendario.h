/*
 * Declares the floating panel around the calendar frame, which forwards the window's notifications
 * and drags to it.
 */
#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Calendario;

// The calendar's panel. It follows the date of what is selected.
class TCFrame_Calendario : public TFrameFlotante {
public:
    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 2; }  // at the right
    TFrame* GetFrame() override;
    void GetRecomendedSizes(int& width, int& height) override { width = height = 300; }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override;
    void Set_Seleccionado(TElementoGPS& element, long long) override;
    void TranslateTexts() override;
    // The colours are read from the skin at each painting, so a repaint brings the new ones.
    void Actu_Paneles_Nocturno() override { TranslateTexts(); }
    bool DragOver(TDragDropDataZKV& drag) override;
    bool DropFiles(TDragDropDataZKV& drag) override;

private:
    // Null until Construct has run; the forwarding methods use it without a check.
    TFrame_Calendario* frame_ = nullptr;
};
