#pragma once
#include <wx/frame.h>
#include <wx/timer.h>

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
class MyFrame : public wxFrame, public TVentanaPrincipal, public TVentanaDatos {
public:
    // Takes part in the command chain; true ends it.
    using TManejador = std::function<bool(int id, const char* param, intptr_t& resultado, DString& error)>;

    MyFrame();
    ~MyFrame() override;
    void Avisa_Al_Empezar(const DString& aviso);  // in the one message box of the start-up
    void ActivateSplash();  // after the constructor: toolbars, panels, and later what the user wants opened

    // TVentanaPrincipal
    intptr_t Ejecuta_Comanda(int id, const char* param) override;
    intptr_t EvEjecutaComanda(int id, const char* param, DString& error) override;
    void PostComanda(int id, const char* param) override;
    int Estado_Comanda(int id, const char* param) override;
    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados que) override;
    void InvalidateAll(const TTipoInvalidate* tipo) override;
    void Actu_Checks_Global() override;
    void Cambia_Objeto_Seleccionado() override;
    void Traduce_Todo() override;
    void Actu_Botones_Configurables() override;
    void Estado(int campo, const char* texto) override;
    void AbreFicheros(VectorS<TStringNomFitx>& ficheros) override;
    TGestorFormsPpal& Frames() override { return *frames_; }
    TDatos_VarnoGPS* Datos() override { return nucleo_->Datos(); }
    TVisor_VarnoGPS* Visor() override;

    // TVentanaDatos
    void Modificado_Objetos(bool encaja, TElementoGPS* e) override;
    void Invalidate(const TTipoInvalidate* tipo) override;
    int MessageBoxGPS(const char* texto, const char* titulo, int flags) override;
    int AlertPopup(const char* campo, const char* valor, const char* unidad, int encima) override;
    double GetEscalaPorcent() override;
    double GetEscalaMPix() override;

    void TellPanels(TElementoGPS* e, EFlgaDatosModificados que);          // the map view has heard of it
    bool isFrameOn(int comanda, TFrameFlotante* panel, TElementoGPS* e);  // it is open, or shows that element
    TNucleo& Nucleo() { return *nucleo_; }
    bool Hay_Formularios() const { return hay_formularios_; }  // else no panel or dialog can be built
    void PantallaCompleta();
    void OnDrop(TDragDropDataZKV& datos);
    void Cambio_Dispositivos();

private:
    struct Paso {
        const char* nombre;
        bool (*ejecuta)(MyFrame&, DString& error);
    };
    static const Paso pasos[];

    struct Sitio {
        wxRect rect;
        bool elegido, maximizada;  // by the user
    };
    explicit MyFrame(const Sitio& sitio);

    void FormCreate();
    bool ReopenPanels();  // false: it is the first start
    void Pon_Icono();
    void Crea_Menus();
    void OnMenuClick(wxCommandEvent& e);
    void OnKey(wxKeyEvent& e);
    void OnBeat(wxTimerEvent&);
    void OnInicio(wxTimerEvent&);
    void OnClose(wxCloseEvent& e);
    void GuardaPosicion();
    static Sitio LeePosicion();  // on a screen that is there
    void Pon_Posicion(const Sitio& sitio);

    std::unique_ptr<TNucleo> nucleo_;
    std::unique_ptr<TGestorFormsPpal> frames_;
    std::vector<TManejador> manejadores_;
    TMenuVarnoGPSCreator menus_{20000};
    std::unique_ptr<WindowToolbars> toolbars_;        // null without the descriptions of forms
    std::unique_ptr<TForm_Notificaciones> noticias_;  // null until something is told
    wxTimer beat_{this, 2}, inicio_{this, 3};
    wxRect normal_;   // where the window is when it isn't maximised
    DString avisos_;  // of the start-up, shown once the window stands
    bool hay_formularios_ = false, checks_pedidos_ = false, menus_pedidos_ = false, cierra_luego_ = false;
};
