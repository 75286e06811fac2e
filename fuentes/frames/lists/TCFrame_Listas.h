/*
 * Joins the list panel to the window around it. News of data, selection, receiver and commands
 * comes in through the overridden methods and goes on to the list or to the frame around it. The
 * frame works on the list held here, so `Construct` must have run before such news arrives.
 */
#pragma once
#include "frames/lists/TFrameListasDatos.h"
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Listas;

// The list panel. The window has one, which shows the list that was asked for last, and closes with its
// element.
class TCFrame_Listas : public TFrameFlotante {
public:
    // As TVisor_VarnoGPS::Muestra_Lista. Null: it couldn't be opened.
    static TCFrame_Listas* ShowList(TGestorFormsPpal& panels, TVisor_VarnoGPS& view, TElementoGPS& element,
                                    const TCampos* fields = nullptr, const char* title = nullptr,
                                    int kind = 0, int mode = -1);
    ~TCFrame_Listas() override;

    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 1; }
    void GetRecomendedSizes(int& width, int& height) override { width = 800, height = 280; }
    TFrame* GetFrame() override;
    TElementoGPS* GetMainElem() override { return list.Element(); }
    bool QueryClose() override;
    void TakeTyped() override;
    void Closing() override;

    void Datos_Modificados(TElementoGPS* changed, EFlgaDatosModificados what) override;
    void Set_Seleccionado(TElementoGPS&, long long) override;
    void InvalidateAll(const TTipoInvalidate*) override;
    void NewPosition();  // of the receiver
    void Pinta_2D(IDCcoord& map) override { list.PaintOnMap(map); }
    void Actu_Checks_Global_Frame() override;
    void Actu_Paneles_Nocturno() override { InvalidateAll(nullptr); }
    void TranslateTexts() override;
    int GetCommandState(int command, const char*) override;
    bool Ejecuta_Comanda(int command, const char*) override;
    bool DropFiles(TDragDropDataZKV& drag) override;
    bool DragOver(TDragDropDataZKV& drag) override;

    TFrameListasDatos list;
    // Owned by the panel and null until `Construct`. It is deleted in the destructor's body, since
    // members such as `list` are destroyed only after that.
    TFrame_Listas* frame = nullptr;

private:
    // Stops the list's work at once but closes later, and only if there is still no element and
    // the frame isn't asking.
    void CloseWhenFree();
    bool IsForTheView(int command) const;
};
