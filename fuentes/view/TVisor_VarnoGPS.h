#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/ViewStates.h"

class TFrameFlotante;
class TPerfil;
class TvclObject;
struct CommandState;
struct WindowCallbacks;
enum ETipoArchivo : int;

// The controller of the map view: it opens, shows, picks, edits and saves the document, and runs commands.
//
// Very many files include this header, so it isn't to grow. A command is a row of a table in a file of its
// own (commands/CommandRow.h). State of its own that a room needs is a class that `Tool` keeps; the view's
// are ViewMouse, ViewPainter, ViewAnimator, StatusTexts, PendingDialogs and those in tools/.
//
// Parts of elements (a point of a track, a leg of a route) are indexes; -1 is the whole. Main thread only,
// but for Post, Post_DatosModificados, DeleteElement, Do_WM_DEVICECHANGE and Abre_Archivos.
class TVisor_VarnoGPS : public TVisor_VarnoGPS_Comun {
public:
    explicit TVisor_VarnoGPS(IDC_VarnoGPS& view);
    ~TVisor_VarnoGPS() override;

    // The view's only object of a class: made at first need, from the controller if it takes one, and deleted
    // with the view.
    template <class T>
    T& Tool() {
        static const size_t kSlot = NewToolSlot();
        if (kSlot < tools_.size() && tools_[kSlot]) return *static_cast<T*>(tools_[kSlot]);
        if constexpr (requires { T(*this); } && !std::is_aggregate_v<T>)
            return *static_cast<T*>(KeepTool(kSlot, std::make_shared<T>(*this)));
        else
            return *static_cast<T*>(KeepTool(kSlot, std::make_shared<T>()));
    }
    WindowCallbacks& Window() { return *window_; }
    // Runs the call on the main thread, after the present event or later; dropped when the view goes.
    virtual void Post(std::function<void()> call, int delayMs = 0) = 0;

    // ---- Start and end (StartUp.cpp) ----
    void SetDatos(TDatos_VarnoGPS* document);  // which is to outlive the view
    // texts, datums, projections; failed: there is no going on
    bool Inicializa1(DString& error, bool& failed);
    void Init_Nombres();
    void Carga_AutoOpen(bool& closeWindow);  // the command line's files, or those of the last run
    void OnTimerBeat();                      // each second
    bool CanCloseV();                        // asks, saves and closes all

    // ---- Commands (commands/Router.cpp, ContextMenus.cpp) ----
    // Not 0: done; the element, for commands that open or make one. Those of TABLE_AnyElement answer 0 too.
    // `ms`: for how long its key or button has been held.
    intptr_t Ejecuta_Comanda_ObjD(int id, const char* param = nullptr, bool flag = false,
                                  TMonitorProc* monitor = nullptr);  // on the selected element
    intptr_t Ejecuta_Comanda_Obj(int id, TElementoGPS* e, bool flag = false, const char* param = nullptr,
                                 int ms = -1, TMonitorProc* monitor = nullptr);
    intptr_t Ejecuta_Comanda(int id, bool flag = false, const char* param = nullptr, int ms = -1,
                             TMonitorProc* monitor = nullptr);
    bool Ejecuta_Comanda_MultpObj(int id);  // on the multiple selection; false: not one for several
    bool Post_Ejecuta_Comanda_ObjD(int id, const char* param = nullptr);
    static bool HasCommand(int id);                                          // some table has a row for it
    CommandState Obten_Estado_Boton_2(int id, const char* param = nullptr);  // for the selected element
    // Null: the selected element's.
    void SetMenuPopup1(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, TElementoGPS* e);

    // ---- News (Notifications.cpp) ----
    void Invalidate(const TTipoInvalidate* kind) override;
    void Repaint();        // only what lies over the data has changed: highlights, tools
    void InvalidateAll();  // data or maps look otherwise now: the panels and the overview too
    // Open data has changed; `fit`: the view may move to show it.
    void Modificado_Objetos(bool fit, TElementoGPS* e, EFlgaDatosModificados what = DM_General);
    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what = DM_General) override;
    void RefrescaElementoGPS(TElementoGPS* e);
    void Actu_Checks_Global();
    void SetTitulo();
    void GetTituloVarno(DString& title);
    void ShowError(const DString& text);  // "": nothing; with "@" in front it is only a note
    void Do_WM_DEVICECHANGE();
    bool busy = false;  // many changes are being made: Modificado_Objetos waits for who set it

    // ---- Panels; false: there is none such (Panels.cpp) ----
    bool Muestra_Propiedades(TElementoGPS* e, bool modal = false, int field = -1);
    bool Muestra_Lista(TElementoGPS* e, TCampos* fields = nullptr, const char* title = nullptr, int kind = 0,
                       int mode = -1);
    bool Muestra_Frame(TFrameFlotante* panel, int command = -1);  // takes it over
    bool isFrameOn(int command, TFrameFlotante* panel = nullptr, TElementoGPS* e = nullptr);
    void Activa_Frame_Campos(bool show, int mode);
    void Start_Web_Navigator(const char* address);  // in the user's browser, without a panel for it
    void Cierra_Frame_Web();
    void Actu_Botones_Configurables();
    bool StartTimerPlay(bool on = true);

    // ---- What the mouse does (tools/ViewMouse.cpp) ----
    TEnumEstadoWinMapa Estado() const { return state_; }
    void SetEstado(TEnumEstadoWinMapa state);
    void Anula_ZoomPan();  // puts the mouse tool away
    void Actu_Cursor_Arrow();
    void Aborta();   // Escape
    void Aborta2();  // leaves every editor

    // ---- The camera (Navigation.cpp). Scales are pixels per metre, sizes metres. ----
    // A negative factor: one step, or as much as suits `ms` (above 0). `push`: "previous view" comes back
    // here. The point stays where it is; null: the middle.
    void ZoomDins(const TPointIG* p, bool push, float factor, int ms);
    void ZoomFora(const TPointIG* p, bool push, float factor, int ms);
    void ZoomWheel(int amount, const TPointIG& p, float factor);
    void SetEscalaPorc(double share);  // of the primary map's own scale
    void VerTodo(bool holdFollow, bool animated);
    // `elements`: whose extent it is, so that their names are seen, too.
    void ZoomRect(TRectCoord area, float minimumSize, bool animated,
                  std::span<TElementoGPS* const> elements = {});
    bool Zoom_To_it(TElementoGPS* e, float metresPerPixel, float minimumSize, bool animated, bool northUp);
    static constexpr float kKeepScale = -1, kKeepHeading = -10;
    bool StartTransicionadorCoord(const TPuntoCoord& to, float scale, float heading);  // false: no glide
    void Empila_Vista_Previa();
    void SizeChanged();  // of the window: the middle stays, or all that was fitted in
    bool Obten_Rect_Pantalla(TRectCoord& area, float share = 1);
    bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& place);  // with the ground's height
    void Incre_Extremos3(TRectCoord& area, bool bySettings);                  // all data
    bool Visor2DVacio();                                                      // there is nothing to look at
    bool EstaVacio() { return Visor2DVacio(); }
    void Set_IDC_Projection();  // that of the primary map
    void Calcula_Vistas_Chart_Primario(bool useView, const TPerfil& view, bool notify);
    bool Recarga_Chart_Vacia(const TRectCoord& area, const TProyeccion* projection);  // a blank map behind it

    // ---- Picking and selection (tools/Picking.cpp, tools/Selection.cpp) ----
    TElementoGPS* Busca_Objeto_en(const TPointIG& pixel, long long& part);
    bool Busca_Objetos_en_P(const TPointIG& pixel, VectorP<TElementoGPS>& found);
    bool SetFocus_Objeto_Coords(const TPointIG& pixel, bool add);  // picks and selects; true: it changed
    void Selecciona_Rect(const TRectIG& pixels);                   // fills the multiple selection
    // Of the last click; the place of the selected waypoint, or of the selected track's point near it.
    bool GetClickCoord(TPuntoCoord& place, TElementoGPS** e = nullptr, int* index = nullptr,
                       bool force = false);
    TElementoGPS* GetObjetoSeleccionado();  // of two or more: the multiple selection
    void SetObjetoSeleccionado(TElementoGPS* e, int part, bool notify);
    void SetObjetosSeleccionados(const VectorP<TElementoGPS>& elements);
    bool ToggleSelected(TElementoGPS& e, long long part);  // in the multiple selection; true: added
    static constexpr long long kSamePart = -2;
    void SetObjetoSenyalado(TElementoGPS* e, long long part);
    TElementoGPS* GetObjetoEditando();
    void SetObjetoEditando(TElementoGPS* e);
    void Cambia_Objeto_Seleccionado();            // tells the window
    bool Verifica_Objeto(const TElementoGPS* e);  // it is still there: ask before using a kept pointer
    bool Verifica_Objetos_SenySelec();            // forgets those that aren't; true: one is pointed at
    void Cancela_Referencias_A(TElementoGPS* e, bool notify);
    TElementoGPS* Objeto_Senyalado = nullptr;  // under the mouse
    long long pointedPart = -1, selectedPart = -1;

    // ---- Editing (tools/Removals.cpp, Conversions.cpp, DragAndDrop.cpp) ----
    // Can be undone; `join`: together with the step before. Waypoints stay in sight for a second.
    bool Elimina_Objeto(TElementoGPS& e, bool join = false, bool ignoreMap = false);
    void PostDeleteElem(TElementoGPS& e);  // of one that has left its parent
    void Key_Delete();
    // True: the source was used up. `made` may be a new element of the wanted kind, the caller's.
    bool Convierte_Objeto(TElementoGPS* source, TElementoGPS* target, TTipoObjetoGPS wanted,
                          TElementoGPS** made);
    bool Permiso_Convierte_Objeto(TElementoGPS* source, TElementoGPS* target, TTipoObjetoGPS wanted);
    TElementoGPS* LeeElementoDrag_VCL(TvclObject* source);
    bool DropIconHere(const TPointIG& pixel, const TDibIGyMask& icon);

    // ---- Files (files/) ----
    // The first element that was opened, or null; the user is told what failed. `drop`: where they were
    // dropped. Options: "/nothread", "/automaps" (no messages), "/norecent", "/noDatosModif" (nobody is
    // told), "/visible=0", "/passive" (no window comes up), and those of the readers. Scripts, jobs and
    // workspaces start only with "/mayrun": it says that the user himself has chosen the file.
    TElementoGPS* Abre_Archivos(const VectorS<TStringNomFitx>& names, const TPointIG* drop = nullptr,
                                EOpenFileZoomToParam zoom = OPEN_KeepView,
                                ETipoArchivo type = ETipoArchivo(-1), const char* options = nullptr);
    TElementoGPS* Abre_Archivo(const TStringNomFitx& name, const TPointIG* drop = nullptr,
                               const char* options = nullptr, EOpenFileZoomToParam zoom = OPEN_KeepView,
                               ETipoArchivo type = ETipoArchivo(-1));
    TElementoGPS* Abre_Archivo_noThread(const TStringNomFitx& name, TMonitorProc*, const char* options);
    bool FileOpen(const char* name, ETipoArchivo type, const char* title);  // without a name it asks
    // False: the user cancelled, or it failed, which he has been told.
    bool SaveFile(TElementoGPS& e, bool closeAfter = false);
    bool SaveFileAs(TElementoGPS& e);
    void SaveFiles(const VectorP<TElementoGPS>& files);
    bool GuardarTodo(bool offerNo);
    bool Guarda_Elementos_autoguardar();
    bool CloseFile(TElementoGPS& e, bool ignoreMap = false);
    bool CloseFiles(const VectorP<TElementoGPS>& files);  // and sets of nothing else; tells which stay
    bool Clear_All_b(bool closing);
    bool Guarda_Perfil(const TStringNomFitx& name, DString& error);
    bool Abrir_Perfil(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool clearFirst);
    bool Abrir_Perfil(const TPerfil& workspace, TMonitorProc* monitor);
    bool Guarda_Vista_Perfil(TPerfil& workspace);
    bool Set_Vista_Perfil(const TPerfil& workspace);

    // ---- Settings (TVisor_VarnoGPS.cpp) ----
    bool Config_SetValorStr(const char* section, const char* key, const char* text) override;
    void Cambia_Datum_Interno(int datum) override;

    // ---- As the root of the data tree (RootElement.cpp) ----
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override { return true; }
    int Numero() const override;
    TElementoGPS* ElemN(int i) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    int PuedeCopiarCortarPegarBorrar() override;
    bool CopyObjectToDevice(TElementoGPS& e, TElementoGPS& device) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override;
    bool IsActiveElem(const TElementoGPS& e) const override;
    bool IsReadOnlyElement(const TElementoGPS* e) const override;
    GroundHeights* Ground() const override;
    bool GetCoordProximityCenter(TPuntoCoord& p) override;
    bool GetCurrentBearing(float& bearing) override;
    void TeModifique(TeModifiqueParam*) override {}
    void Destroying(TElementoGPS* e) override;
    bool DeleteElement(TElementoGPS* e, int interactive) override;
    void Post_DatosModificados(TElementoGPS* e) override;
    TElementoGPS* LoadElement(TStringNomFitx& name, TElementoGPS* e, const char* options,
                              TElementoGPS* proxy) override;

protected:
    void ShutDown();  // lets go of the document and deletes the tools; first in a derived destructor

private:
    static size_t NewToolSlot();
    void* KeepTool(size_t slot, std::shared_ptr<void> tool);

    std::vector<void*> tools_;                       // by slot
    std::vector<std::shared_ptr<void>> toolOwners_;  // the oldest first
    std::unique_ptr<WindowCallbacks> window_;
    TEnumEstadoWinMapa state_ = VIEW_Normal;
    bool destroying_ = false;
};
