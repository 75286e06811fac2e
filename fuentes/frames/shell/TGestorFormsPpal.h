#pragma once
#include <wx/aui/framemanager.h>
#include <wx/panel.h>

#include <functional>
#include <map>
#include <vector>

#include "document/DataChange.h"
#include "geo/views/TTipoInvalidate.h"
#include "vcl/forms/Forms.h"

// The panels of the main window: those who show something derive a container from TFrameFlotante, with a
// frame (TFrame) inside that holds the controls. The frames manager docks and floats them, and remembers
// where they were.
//
//     class TCFrame_Calendario : public TFrameFlotante {
//     public:
//         void Construct() override { frame = new TFrame_Calendario(this); }   // deleted with the container
//         void GetTitle(DString& t) override { t = PtrIdiomaDef->Menu[12]; }
//         TFrame* GetFrame() override { return frame; }
//     private:
//         TFrame_Calendario* frame = nullptr;
//     };
//     frames.Muestra_Frame(new TCFrame_Calendario, 2448);
//
// All on the main thread.

enum : int { CommandActive = 1, CommandTicked = 2, CommandVisible = 4 };

class IDCcoord;
class TDragDropDataZKV;
class TElementoGPS;
class TGestorFormsPpal;

// A panel of the toolkit that is a form of the control layer, too. The inner frame fills it.
class xwFrameFlotante : public wxPanel, public TwxVCLform {
public:
    xwFrameFlotante();
    bool Create(wxWindow* parent);  // makes the window
    void DeclareControls() override {}
    void SetFocus() override { wxPanel::SetFocus(); }
};

class TFrameFlotante : public xwFrameFlotante {
public:
    TFrameFlotante();
    ~TFrameFlotante() override;

    int command = 0;                  // the command that opened it, and closes it again
    bool closesWithLiveData = false;  // they have opened it; else the user has

    // What the panel is. Construct makes the inner frame; the container's window stands by then.
    virtual void Construct() = 0;
    virtual void GetTitle(DString& title) = 0;
    // 0: the lower panel, in the place of the last one; 1: below, beside it; 2: right; 3: right, below; 4:
    // left
    virtual int GetDefaultPos() { return 0; }
    virtual TFrame* GetFrame() { return nullptr; }
    virtual TElementoGPS* GetMainElem() { return nullptr; }  // the element shown
    virtual void GetRecomendedSizes(int& width, int& height) {
        width = 300, height = 200;
    }                                         // 0: the full width
    virtual bool CanClose() { return true; }  // has a close button

    // Closing: a panel that agrees is told once more, then deleted. Whoever keeps a pointer to a panel gets
    // it cleared from Closing.
    virtual bool QueryClose() { return true; }
    virtual void Closing() {}
    void Close(bool force);    // force: without asking
    void CloseFrame8_delay();  // after the present event

    // Commands. The state is a sum of CommandActive, CommandTicked and CommandVisible, -1 for a command that
    // isn't this panel's; menus and toolbars show it.
    virtual int GetCommandState(int, const char*) { return -1; }
    virtual bool Ejecuta_Comanda(int, const char*) { return false; }  // true: it was for this panel

    virtual void TakeTyped() {}  // a text that is being typed counts as it is now, and goes on

    // What happens in the window.
    virtual void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {}  // null: anything
    virtual void Set_Seleccionado(TElementoGPS&, long long) {}               // which part of it: -1 all
    virtual void NothingSelected() {}
    virtual void Set_Senyalado(TElementoGPS*, long long) {}
    virtual void InvalidateAll(const TTipoInvalidate*) {}
    virtual void OnSize() {}                  // lay the inner frame out again; by itself it fills the panel
    virtual void Pinta_2D(IDCcoord&) {}       // adds its marks whenever the map is painted
    virtual bool EvTimer() { return false; }  // a step of an animation; true: go on
    virtual void Actu_Checks_Global_Frame() {}
    virtual void Actu_Botones() {}           // command sets were edited, or the theme has changed
    virtual void Actu_Paneles_Nocturno() {}  // day or night colours
    virtual void TranslateTexts() {}         // the language has changed; the title is seen to
    virtual void FormMainMoved() {}
    virtual void Movido_Hwnd() {}  // the panel was docked, floated or moved
    virtual void Aborta() {}
    virtual bool ExecKeyDownUp(int&, bool) { return false; }  // key, pressed; 0 keeps the key
    virtual bool DropFiles(TDragDropDataZKV&) { return false; }
    virtual bool DragOver(TDragDropDataZKV&) { return false; }

private:
    friend class TGestorFormsPpal;
    void CloseLater(void*);
    TGestorFormsPpal* manager_ = nullptr;
};

class TGestorFormsPpal {
public:
    explicit TGestorFormsPpal(wxFrame& window);
    ~TGestorFormsPpal();  // deletes the panels
    TGestorFormsPpal(const TGestorFormsPpal&) = delete;
    TGestorFormsPpal& operator=(const TGestorFormsPpal&) = delete;

    // The manager takes the panels over. False: refused, and deleted.
    void SetCentre(TFrameFlotante* panel);  // the map; never floats or closes
    TFrameFlotante* Centro() const { return centre_; }
    bool Set_Frame_Inferior_new(TFrameFlotante* panel);      // in place of the lower panel, if that agrees
    bool Muestra_Frame(TFrameFlotante* panel, int command);  // where it was last, or at its default place
    bool Cierra_Frame_new(TFrameFlotante* panel);            // true: closed, or none of ours

    TFrameFlotante* Busca(int command) const;  // null: not open
    // the first open one of that class, or null
    template <class Panel>
    Panel* Find() const {
        for (TFrameFlotante* panel : panels_)
            if (auto* found = dynamic_cast<Panel*>(panel)) return found;
        return nullptr;
    }
    TFrameFlotante* FindXY(const TPointIG& screen) const;
    bool Has(const TFrameFlotante* panel) const;
    // The focused panel first, then the others.
    bool Ejecuta_Comanda(int id, const char* param);
    int GetCommandState(int id, const char* param) const;  // -1: no panel's command

    // Walks a copy: panels may close meanwhile.
    template <class F>
    void ForEach(F f) {
        const std::vector<TFrameFlotante*> copy = panels_;
        for (TFrameFlotante* p : copy)
            if (Has(p)) f(*p);
    }

    void TranslateTexts();  // titles
    bool QueryClose();
    void RaiseFloating();  // above the main window, which has just been shown
    void SaveLayout();
    // Opens the panels that were open, by their commands. False: none was ever stored. An unreadable layout
    // is ignored.
    bool ReadLayout(const std::function<void(int command)>& open);
    bool AnyMissing() const;  // one of them isn't open
    wxAuiManager& Aui() { return aui_; }

private:
    friend class TFrameFlotante;
    void OnPaneClose(wxAuiManagerEvent& e);
    bool Anyade(TFrameFlotante* panel, wxAuiPaneInfo info);
    int WantedDepth(const wxAuiPaneInfo& info) const;
    void DeepenDock(TFrameFlotante& panel);
    void FlattenDock(const std::vector<TFrameFlotante*>& dock, int depth);
    std::vector<TFrameFlotante*> DockOf(const wxAuiPaneInfo& info);  // the panels that share it
    int WantedDepth(const std::vector<TFrameFlotante*>& dock);
    void Remove(TFrameFlotante& panel);
    static wxString Nombre(const TFrameFlotante& panel);

    wxFrame& window_;
    wxAuiManager aui_;
    std::vector<TFrameFlotante*> panels_;
    TFrameFlotante *centre_ = nullptr, *bottom_ = nullptr;
    std::map<int, wxString> places_;  // where panels were when they closed, by command
};
