#pragma once
#include <cstdint>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "document/DataChange.h"

class TDatos_VarnoGPS;
class TElementoGPS;
class TGestorFormsPpal;
class TVisor_VarnoGPS;
struct TTipoInvalidate;

// The main window, as panels, dialogs and the map view know it. All on the main thread, but for PostCommand.
class MainWindowBase {
public:
    virtual ~MainWindowBase() = default;

    // Commands: 0 done, else an element that was created or opened.
    virtual intptr_t Ejecuta_Comanda(int id, const char* param) = 0;
    virtual intptr_t EvEjecutaComanda(int id, const char* param, DString& error) = 0;
    virtual void PostCommand(int id, const char* param) = 0;  // after the present event
    // CommandActive, CommandTicked, CommandVisible
    virtual int GetCommandState(int id, const char* param) = 0;

    // Tells all panels.
    virtual void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) = 0;
    virtual void InvalidateAll(const TTipoInvalidate* type) = 0;  // null: everything
    virtual void Actu_Checks_Global() = 0;  // marks in menus and toolbars, a little later
    virtual void Cambia_Objeto_Seleccionado() = 0;
    virtual void Traduce_Todo() = 0;
    virtual void Actu_Botones_Configurables() = 0;  // command sets were edited

    virtual void Estado(int field, const char* text) = 0;  // a field of the status bar, 0 to 2
    virtual void OpenFiles(VectorS<TStringNomFitx>& files) = 0;

    virtual TGestorFormsPpal& Frames() = 0;
    virtual TDatos_VarnoGPS* Datos() = 0;                // null until it stands
    virtual TVisor_VarnoGPS* View() { return nullptr; }  // the controller of its map view
};

extern MainWindowBase* MainWindow;  // null in tests, and before and after the window
