#pragma once
#include <functional>

#include "document/DataChange.h"

class DString;
class TCampos;
class TElementoGPS;
class TFrameFlotante;
class TMonitorProc;
class TStringNomFitx;
struct TTipoInvalidate;

// What the controller of a map view asks of the window around it. The main window fills in what it has; each
// may be empty, and a command that needs an empty one is grey. Called on the main thread.
struct WindowCallbacks {
    // News
    std::function<void(TElementoGPS*, EFlgaDatosModificados)> onDatosModif;
    std::function<void(const TTipoInvalidate*)> onInvalidateAll;  // all panels are to be painted
    std::function<void()> onCambiaObjoSelc, onCambiaObjoSeny;     // the selected, the pointed element
    std::function<void()> onUpdateChecks;                         // menus and toolbars show other marks
    std::function<void()> onActu_Botones_Configurables;           // ... other commands
    std::function<void(bool)> onActu_Favoritos;
    std::function<void()> onSubtrackChanged;
    std::function<void()> onNewPosition;  // of a live receiver
    std::function<void(const DString&)> onTitle, onStatusBar, onStatusBarMovingMap;

    // The frame of the map
    std::function<void(bool on)> onStartTimerPlay;  // EvTimer is to be called until it answers false
    std::function<void()> onCursor;                 // the mouse tool has changed
    std::function<void()> onAborta;                 // instead of Aborta2
    std::function<void()> onMiniature;              // the overview has been painted anew

    // Panels and windows
    std::function<void(int id, const char* param)> onEjecutaComandaPost;
    std::function<bool(TFrameFlotante*, int command)> onMuestraFrame;  // takes it over
    std::function<bool(int command, TFrameFlotante*, TElementoGPS*)> onisFrameOn;
    std::function<void()> onCloseForNow, onOpenAgain;  // panels that close with their data come back with it
    // Modal: in a dialog, and true when that was confirmed. `field` is to be selected, -1: none.
    std::function<bool(TElementoGPS*, bool modal, int field)> onMuestraProps;
    std::function<bool(TElementoGPS*, TCampos*, const char* title, int kind, int mode)> onMuestraLista;
    std::function<void(TElementoGPS*)> onMuestraGraficas, onMuestraFrFotos, onMuestraFrTransp;
    std::function<void(TElementoGPS* owner, const TStringNomFitx&)> onVisualizaMedia;
    std::function<void()> onMuestraImgLib, onMuestraSimOnRoad, onMuestraSimVuelo3D;
    // The live data, and that element's list if there is one. Not `show`: closes those that it has opened.
    std::function<void(bool show, TElementoGPS* fleet, int mode)> OnMuestraVisorCampos;
    std::function<void()> onAddButtonClick;
    std::function<void(const char* address)> onStartWebNav;  // "": closes the page
    std::function<bool(const TStringNomFitx&, const char* options, TMonitorProc*)> OnAbreScript;
};
