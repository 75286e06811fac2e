#pragma once
#include <wx/frame.h>
#include <wx/timer.h>
#include <wx/weakref.h>

#include <functional>
#include <memory>
#include <vector>

#include "app/Core.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/Menus.h"
#include "frames/shell/TGestorFormsPpal.h"

class TForm_Notificaciones;
class WindowToolbars;

// The main window: it leads commands to who carries them out, and news to all panels.
//
// What a new room brings is hung in by one line: a step of the start-up (pasos, in MyFrame.cpp), or a panel
// or dialog of its own with the command that opens it (OwnWindows.cpp).
class MyFrame : public wxFrame, public MainWindowBase, public DataWindow {
public:
    // Takes part in the command chain; true ends it.
    using CommandHandler = std::function<bool(int id, const char* param, intptr_t& result, DString& error)>;

    MyFrame();
    ~MyFrame() override;
    void TellAtStart(const DString& notice);  // in the one message box of the start-up
    void ActivateSplash();  // after the constructor: toolbars, panels, and later what the user wants opened

    // MainWindowBase
    intptr_t Ejecuta_Comanda(int id, const char* param) override;
    intptr_t EvEjecutaComanda(int id, const char* param, DString& error) override;
    void PostCommand(int id, const char* param) override;
    int GetCommandState(int id, const char* param) override;
    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) override;
    void InvalidateAll(const TTipoInvalidate* type) override;
    void Actu_Checks_Global() override;
    void Cambia_Objeto_Seleccionado() override;
    void Traduce_Todo() override;
    void Actu_Botones_Configurables() override;
    void Estado(int field, const char* text) override;  // a text in the status bar
    void OpenFiles(VectorS<TStringNomFitx>& files) override;
    TGestorFormsPpal& Frames() override { return *frames_; }
    TDatos_VarnoGPS* Datos() override { return core_->Datos(); }
    TVisor_VarnoGPS* View() override;

    // DataWindow
    void Modificado_Objetos(bool fit, TElementoGPS* e) override;
    void Invalidate(const TTipoInvalidate* type) override;
    int MessageBoxGPS(const char* text, const char* title, int flags) override;
    int AlertPopup(const char* field, const char* value, const char* unit, int above) override;
    void FollowAlert(const char* field, const char* value, const char* unit) override;
    double GetEscalaPorcent() override;
    double GetEscalaMPix() override;

    void TellPanels(TElementoGPS* e, EFlgaDatosModificados what);         // the map view has heard of it
    bool isFrameOn(int command, TFrameFlotante* panel, TElementoGPS* e);  // it is open, or shows that element
    Core& GetCore() { return *core_; }
    bool HasForms() const { return hasForms_; }  // else no panel or dialog can be built
    void ToggleFullScreen();
    void OnDrop(TDragDropDataZKV& drag);
    void DevicesChanged();
    void LayPanelsAside();  // remembers those that are open
    void PutBackPanels();   // opens them again
    void SaveUnasked();     // what saves itself: the recorded track, new waypoints

private:
    wxStatusBar* OnCreateStatusBar(int fields, long style, wxWindowID id, const wxString& name) override;
    struct Paso {
        const char* nombre;
        bool (*run)(MyFrame&, DString& error);
    };
    static const Paso kSteps[];

    struct Place {
        wxRect rect;
        bool chosen, maximised;  // by the user
    };
    explicit MyFrame(const Place& place);

    void FormCreate();
    bool ReopenPanels();  // false: it is the first start
    void ReopenListOfFile();
    void SavePanels();
    void TakeTyped();
    void SetProgramIcon();
    void CreateMenus();
    void OnMenuClick(wxCommandEvent& e);
    void OnActivate(wxActivateEvent& e);
    void OnKey(wxKeyEvent& e);
    void OnKeyInForm(wxKeyEvent& e);
    bool RunCommandOfKey(int key, bool inForm);
    void OnBeat(wxTimerEvent&);
    void OnStart(wxTimerEvent&);
    void OnClose(wxCloseEvent& e);
    void MakeRoomInStatusBar(int field, const wxString& text);
    void DivideStatusBar();
    void TellInStatusBar(const DString& news);
    void ShowNews(const DString& title, const DString& notice, int seconds);  // in the map's corner
    DString AllNews() const;
    void ShowWhole(const DString& notice);
    void SavePosition();
    static Place ReadPosition();  // on a screen that is there
    void Pon_Posicion(const Place& place);
    void PutWithinScreen(const Place& place);  // again, once the window's borders are known

    std::unique_ptr<Core> core_;
    std::unique_ptr<TGestorFormsPpal> frames_;
    std::vector<CommandHandler> handlers_;
    TMenuVarnoGPSCreator menus_{20000};
    std::unique_ptr<WindowToolbars> toolbars_;    // null without the descriptions of forms
    wxString toldInStatusBar_;                    // by `news_`
    std::unique_ptr<TForm_Notificaciones> news_;  // null until something is told
    struct News {
        DString title, text;
        double until;  // a tick count
    };
    std::vector<News> told_;  // what it shows, the newest last
    wxTimer beat_{this, 2}, start_{this, 3}, placing_;
    static constexpr int kStatusFields = 2;
    int messageWidth_ = 0, movingMapWidth_ = 0;  // that the texts in the status bar want
    wxRect normal_;                              // where the window is when it isn't maximised
    DString notices_;                            // of the start-up, shown once the window stands
    wxWeakRef<wxWindow> lastFocus_;
    bool hasForms_ = false, checksAsked_ = false, menusAsked_ = false, closesLater_ = false;
    bool panelsAside_ = false;
};
