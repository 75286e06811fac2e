#pragma once
#include "elements/TElementoGPS_Singleton.h"
#include "elements/fields/TCampos.h"
#include "elements/lifetime/RefElemento.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "frames/properties/TPropertyNavZKV.h"
#include "frames/properties/TPropertyTableZKV.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "vcl/toolkit/DesktopTheme.h"

class TFrame_Propiedades;

// The properties panel: all fields of one element, or of several at once, to read and edit.
//
// It follows what is selected in the window, unless somebody gives it an element of its own: any
// TElementoGPS, open data or not. Main thread only.
class TCFrame_Propiedades : public TFrameFlotante {
public:
    ~TCFrame_Propiedades() override;
    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 2; }
    void GetRecomendedSizes(int& width, int& height) override { width = ScaledForText(320), height = 400; }
    TFrame* GetFrame() override;
    TElementoGPS* GetMainElem() override { return elemento; }

    // propio: it stays with this element, whatever is selected in the window.
    void Init(TElementoGPS* e, TVisor_VarnoGPS* view, bool own);
    void ReInit(TElementoGPS* e);  // shows another element; null: none
    // Who gave it an element of its own hears that the user went on to the one beside it.
    std::function<void(TElementoGPS&)> onOtherElement;
    void EndEditors() { editor.ControlExit(); }
    void TakeTyped() override { editor.TakeTyped(); }
    void EscapeCloses(wxWindow& form);      // unless a value is being edited
    void Actu_Propiedades(int field = -1);  // reads all values again; selects that field, -1: the same one
    void NewPosition();                     // of a receiver or the map: what depends on it is read again

    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) override;
    void Set_Seleccionado(TElementoGPS& e, long long sub) override;
    void NothingSelected() override;
    void InvalidateAll(const TTipoInvalidate*) override;
    void Actu_Paneles_Nocturno() override { InvalidateAll(nullptr); }
    void TranslateTexts() override { Actu_Propiedades(); }
    int GetCommandState(int id, const char* param) override;
    bool Ejecuta_Comanda(int id, const char* param) override;
    bool DropFiles(TDragDropDataZKV& data) override;
    bool DragOver(TDragDropDataZKV& data) override;
    bool QueryClose() override { return EndEditors(), true; }

    // Mouse in the table; boton: 1 left, 2 right.
    void OnMouseDown(const TPointIG& p, int button);
    void OnMouseMove(const TPointIG& p, bool pressed);
    void OnMouseUp(const TPointIG& p, int button);
    void OnMouseDblClk();
    void OnMouseLeave();
    bool OnMouseWheel(int turn);
    void BotIzqClick() { OtherElement(-1); }
    void BotDerClick() { OtherElement(1); }

    // Opens (1) or closes (-1) the selected group, or turns it over (0). False: there was nothing to do.
    bool FoldSelected(int expand);
    void ClearValue();  // of the selected row, where it can be
    TEnumCampo GetSelCampo() const { return table.GetSelected(); }
    TElementoGPS* GetElem2() const;  // whose field the selected row shows, if it can be edited
    // A field's value as the table shows it. False: there is none.
    static bool Retorna_Val_Campo_Global(TElementoGPS& e, TEnumCampo field, TValCampo& val);

    // Of its own menu: copies one value, writes a page of them all. The main menu's page is of the map.
    static constexpr int kActionCopyValue = 1910, kActionSaveAsWebPage = 1911;

    RefElemento elemento;
    TPropertyTableZKV table;
    TPropertyNavZKV nav;
    TPropertyEditorZKV editor;
    TVisor_VarnoGPS* visor = nullptr;
    TFrame_Propiedades* frame = nullptr;

private:
    void Anyade_Campos(const TCampos& fields, int level, TElementoGPS& e);
    void FillRow(TPropertyItemZKV& row, const TDatosCampo& d, TElementoGPS& e);
    void UpdateNav();
    void OtherElement(int step);
    void ChangeValue(TValCampo val);
    void KeepFolding(TEnumCampo group, bool open);  // for the next time, too
    bool IsMine() const;                            // the user works in this panel

    StandIns standIns_;
    TCampos expanded_;  // the groups that are open, also the next time
    bool own_ = false;
    double liveReadAt_ = -1e9;  // tick count; long ago
};
