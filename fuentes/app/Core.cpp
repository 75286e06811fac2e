/*
 * Ties the map view and its data to the main window. Commands, questions about their state and the
 * timer's beat go from the window through Core to the view; what the view wants of the window
 * comes back through the callbacks that Connect fills in. These hold references to both, so
 * neither may be gone when one is called. Initialise sets them up and has to run before
 * OpenStartUp, which depends on its outcome.
 */
#include "app/Core.h"

#include "app/MyFrame.h"
#include "app/OwnWindows.h"
#include "base/TRegistroUsuario.h"
#include "dialogs/choosers/TForm_Propiedades_Subtrack.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/dashboard/TFrame_Visor_Campos.h"
#include "frames/graphs/TCFrame_Graficas_2011.h"
#include "frames/lists/TCFrame_Listas.h"
#include "frames/map/TFrame_Simulador_Routing.h"
#include "frames/map/TFrame_Transparencia.h"
#include "frames/photos/TFrame_Lista_Fotos.h"
#include "frames/photos/TFrame_Media.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/simulator/TFrame_Control_Simulador.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/web/TCFrame_Web_Navigator.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/script/TVarnoScript.h"

namespace {

enum StatusField { kPlace, kMovingMap };

// Marks only the panels that it opens itself, so that those the user had open before stay when the
// live data ends.
void OpenLivePanels(MyFrame& window, TVisor_VarnoGPS& view, TElementoGPS* fleet, int mode) {
    TGestorFormsPpal& panels = window.Frames();
    if (!panels.Busca(CMD_LiveData)) {
        window.Ejecuta_Comanda(CMD_LiveData, "");
        if (TFrameFlotante* opened = panels.Busca(CMD_LiveData)) opened->closesWithLiveData = true;
    }
    if (!fleet || !window.HasForms()) return;
    // Has to be asked before ShowList, which may open the list. The |= below keeps an earlier
    // mark: a list that live data opened is still closed with it after a second call.
    const bool wasOpen = panels.Find<TCFrame_Listas>();
    if (TFrameFlotante* list = TCFrame_Listas::ShowList(panels, view, *fleet, nullptr, nullptr, 0, mode))
        list->closesWithLiveData |= !wasOpen;
}

// A list may show something else by now.
void CloseLivePanels(MyFrame& window, const TElementoGPS* fleet) {
    // Closes the marked panels that show the fleet or no element at all. Without a fleet, only
    // those that show none are closed.
    window.Frames().ForEach([&](TFrameFlotante& panel) {
        const TElementoGPS* const shown = panel.GetMainElem();
        if (panel.closesWithLiveData && (!shown || shown == fleet)) window.Frames().Cierra_Frame_new(&panel);
    });
    window.Actu_Checks_Global();
}

// What the map view may ask of the window. A room that brings a panel adds its line.
void Connect(TVisor_VarnoGPS& view, MyFrame& window) {
    WindowCallbacks& w = view.Window();
    w.onDatosModif = [&](TElementoGPS* e, EFlgaDatosModificados what) { window.TellPanels(e, what); };
    w.onInvalidateAll = [&](const TTipoInvalidate* kind) { window.InvalidateAll(kind); };
    w.onCambiaObjoSelc = [&] { window.Cambia_Objeto_Seleccionado(); };
    w.onCambiaObjoSeny = [&] {
        window.Frames().ForEach(
            [&](TFrameFlotante& p) { p.Set_Senyalado(view.Objeto_Senyalado, view.pointedPart); });
    };
    w.onUpdateChecks = [&] { window.Actu_Checks_Global(); };
    w.onActu_Botones_Configurables = [&] { window.Actu_Botones_Configurables(); };
    w.OnAbreScript = [&](const TStringNomFitx& file, const char*, TMonitorProc*) {
        return Abre_Script(view, file);
    };
    w.onTitle = [&](const DString& title) { window.SetTitle(title); };
    w.onStatusBar = [&](const DString& text) { window.Estado(kPlace, text); };
    w.onStatusBarMovingMap = [&](const DString& text) { window.Estado(kMovingMap, text); };
    // Unlike the other callbacks this one is static and outlives the view that it refers to, which
    // is why ~Core clears it.
    TElemsIO::TellSaved = [&](const TStringNomFitx& file) {
        // "Saved in %s."
        view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->DudazUZI[21615], file), true);
    };
    w.onEjecutaComandaPost = [&](int id, const char* param) { window.PostCommand(id, param); };
    w.onMuestraFrame = [&](TFrameFlotante* panel, int id) {
        return window.Frames().Muestra_Frame(panel, id);
    };
    w.onisFrameOn = [&](int id, TFrameFlotante* panel, TElementoGPS* e) {
        return window.isFrameOn(id, panel, e);
    };
    w.onCloseForNow = [&] { window.LayPanelsAside(); };
    w.onOpenAgain = [&] { window.PutBackPanels(); };
    w.onStartWebNav = [&](const char* page) {
        TCFrame_Web_Navigator::Start_Web_Navigator(window.Frames(), view, page);
    };
    w.onAddButtonClick = [&] {
        view.Ejecuta_Comanda(CMD_MenusToolbarsAndKeys, false, DString() << TC_Buttons);
    };
    w.onActu_Favoritos = [&](bool) { window.Actu_Botones_Configurables(); };
    w.onMuestraFrTransp = [&](TElementoGPS*) {
        TCFrame_Transparencia::EvMuestraFrameTransparencias(window.Frames(), view);
    };
    w.onMuestraLista = [&](TElementoGPS* e, TCampos* fields, const char* title, int kind, int mode) {
        return e && window.HasForms() &&
               TCFrame_Listas::ShowList(window.Frames(), view, *e, fields, title, kind, mode);
    };
    w.onMuestraGraficas = [&](TElementoGPS* e) {
        TCFrame_Graficas_2011::EvMuestraGraficas(window.Frames(), view, e);
    };
    w.onMuestraFrFotos = [&](TElementoGPS* e) { TCFrame_Lista_Fotos::Toggle(window.Frames(), view, e); };
    w.onVisualizaMedia = [&](TElementoGPS* e, const TStringNomFitx& file) {
        TCFrame_Media::EvVisualizaMedia(window.Frames(), e, file);
    };
    w.onMuestraImgLib = [&] { RunOwnWindow(window, CMD_IconLibrary, ""); };
    w.onSubtrackChanged = [&] {
        if (auto* analysis = TForm_Propiedades_Subtrack::Of(view, false)) analysis->Actualiza();
    };
    w.OnMuestraVisorCampos = [&](bool show, TElementoGPS* fleet, int mode) {
        show ? OpenLivePanels(window, view, fleet, mode) : CloseLivePanels(window, fleet);
    };
    // Each panel is refreshed only if it is open, as Find gives null otherwise; a new position
    // never opens one.
    w.onNewPosition = [&] {
        if (auto* dashboard = window.Frames().Find<TCFrame_Visor_Campos>()) dashboard->frame->Actualiza();
        if (auto* properties = window.Frames().Find<TCFrame_Propiedades>()) properties->NewPosition();
        if (auto* list = window.Frames().Find<TCFrame_Listas>()) list->NewPosition();
        // Recordings have grown, and friends have moved, or not been heard for longer.
        if (auto* tree = window.Frames().Find<TCFrame_Arbol_Datos>()) tree->InvalidateAll(nullptr);
    };
    if (Registro.EsModoProto())
        w.onMuestraSimOnRoad = [&] { TCFrame_Simulador::Muestra_Simulador_OnRoad(view, nullptr, true); };
    w.onMuestraSimVuelo3D = [&] { TCFrame_Control_Simulador::Toggle(window.Frames(), view); };
    w.onMuestraProps = [&](TElementoGPS* e, bool modal, int field) {
        return ShowProperties(window, e, modal, field);
    };
}

}  // namespace

// The data takes the view's pointer, so the view has to exist first. Members are built in the
// order in which the class declares them, not the order written here, so view_ must stay declared
// before data_. The body then closes the circle from the view to the data.
Core::Core(MyFrame& window)
    : window_(window),
      view_(std::make_unique<TVisor_VarnoGPSwx>()),
      data_(std::make_unique<TDatos_VarnoGPS_PC>(view_.get())) {
    view_->SetDatos(data_.get());
    data_->SetWindow(&window);
}

// The view goes first, by hand, while the data that it points to still exists. TellSaved is
// cleared before that, since it would otherwise refer to a view that is gone.
Core::~Core() {
    TElemsIO::TellSaved = nullptr;
    view_.reset();
}

bool Core::Initialise(DString& error) {
    // The callbacks are set before the view initialises, so that it can already call on the window
    // while it does so.
    Connect(*view_, window_);
    return view_->Inicializa1(error, failed_);
}

void Core::OpenStartUp(bool& close) {
    // After a failed start nothing is opened, and `close` keeps the caller's value.
    if (!failed_) view_->Carga_AutoOpen(close);
}

void Core::OpenFiles(VectorS<TStringNomFitx>& files) {
    view_->Abre_Archivos(files, nullptr, OPEN_MakeVisible, TA_None, "/mayrun");
}

// The return value tells only whether the number is one of the view's commands. How the command
// went is in `result`, which stays untouched for a foreign number.
bool Core::Comanda(int id, const char* param, intptr_t& result, DString&) {
    if (!TVisor_VarnoGPS::HasCommand(id)) return false;
    result = view_->Ejecuta_Comanda_ObjD(id, param);
    return true;
}

// A number that isn't the view's gives 0, without even the visible bit. A known command is always
// visible: disabled but checked, it gives CommandVisible | CommandTicked.
int Core::Estado(int id, const char* param) {
    if (!TVisor_VarnoGPS::HasCommand(id)) return 0;
    const CommandState state = view_->Obten_Estado_Boton_2(id, param);
    return CommandVisible | (state.enabled ? CommandActive : 0) | (state.checked ? CommandTicked : 0);
}

void Core::TranslateTexts() {
    view_->Cambia_Idioma(Config->General.num_idioma);
    view_->Init_Nombres();
    view_->Tool<StatusTexts>().ForgetNotices();
}

// Runs at each beat of the timer and so redraws as little as it can. The tree is refreshed while
// placeholders are left, even if the position stands still; the rest follows only when the centre
// has changed.
void Core::Beat() {
    view_->OnTimerBeat();
    auto* const tree = window_.Frames().Find<TCFrame_Arbol_Datos>();
    // Folders that are being read tell how far they are.
    if (tree && view_->Datos().placeholders.Numero()) tree->InvalidateAll(nullptr);
    TPuntoCoord centre;
    // No centre, or the same as last time, ends the beat here. centre_ keeps the last one that was
    // shown, so a single move causes a single refresh.
    if (!view_->GetCoordProximityCenter(centre) || centre == centre_) return;
    centre_ = centre;
    if (tree) tree->InvalidateAll(nullptr);
    if (auto* properties = window_.Frames().Find<TCFrame_Propiedades>()) properties->NewPosition();
    if (auto* list = window_.Frames().Find<TCFrame_Listas>()) list->InvalidateAll(nullptr);
}

// Without forms the view isn't asked at all, and the window may close at once.
bool Core::MayClose() { return !window_.HasForms() || view_->CanCloseV(); }
