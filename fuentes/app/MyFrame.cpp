#include "app/MyFrame.h"

#include <wx/app.h>
#include <wx/display.h>
#include <wx/dnd.h>
#include <wx/image.h>
#include <wx/log.h>
#include <wx/textentry.h>

#include <set>
#include <string>

#include "app/OwnWindows.h"
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Keys.h"
#include "dialogs/PropertyDialogs.h"
#include "dialogs/TForm_Esperar_Proceso.h"
#include "dialogs/TForm_Notificaciones.h"
#include "dialogs/TForm_Opciones_New.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/FieldCatalogue.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/lists/ListKinds.h"
#include "frames/lists/TCFrame_Listas.h"
#include "frames/map/MapCursors.h"
#include "frames/map/TFrame_2D.h"
#include "frames/shell/Appearance.h"
#include "frames/toolbars/WindowToolbars.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/warnings/TCFrame_Warnings.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/ClipboardWatch.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/MapScales.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/WindowCallbacks.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/LiveInput.h"
#include "view/tools/LineEditor.h"

// What is made while the window is built, in this order. A step that fails is logged and told to the user
// once; the window opens all the same.
const MyFrame::Paso MyFrame::kSteps[] = {
    {"form descriptions",
     [](MyFrame& v, DString& error) {
         TStringNomFitx f("Unit_Frame_2D.dfm");
         f.Set_Path_Exe();
         f.cd("dfm.zip!");
         return v.hasForms_ = TFicheroZKV().Abre(f, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error);
     }},
    {"wait window",
     [](MyFrame& v, DString&) {
         if (v.hasForms_) TForm_Esperar_Proceso::InitCallbacks(&v);
         RegisterDialogs();
         return true;
     }},
    {"warnings",
     [](MyFrame& v, DString&) {
         CallbackWarningsVarnoGPS.Func = [&v](int code, const char* text, int type) {
             if (Registro.EsModoProto())
                 wxTheApp->CallAfter([&v, code, t = DString(text)] {
                     if (MainWindow == &v) TCFrame_Warnings::Report(v.Frames(), code, t);
                 });
             const bool ofForms = code / 1000 == 31;  // mistakes of the program's own forms
             if ((type != 1 && type != 3) || (ofForms && !Registro.EsModoProto())) return;
             DString t;
             t << text;
             if (Registro.EsModoProto()) t << " (" << code << ")";
             wxTheApp->CallAfter([&v, t] {
                 if (TVisor_VarnoGPS* view = MainWindow == &v ? v.View() : nullptr) {
                     view->Tool<StatusTexts>().Tell(t, true);
                     v.ShowWhole(t);
                 }
             });
         };
         return true;
     }},
    {"text renderer",
     [](MyFrame&, DString&) {
         FontRender.Init();
         TCacheBMP::LeeTexturasIDC();
         return true;
     }},
    {"core", [](MyFrame& v, DString& error) { return v.core_->Initialise(error); }},
    {"map",
     [](MyFrame& v, DString&) {
         Carga_Cursores();
         CreateCentre(v);
         return true;
     }},
    {"commands",
     [](MyFrame&, DString& error) {
         LoadCommands(error);
         return !error.strlen();
     }},
    {"menus",
     [](MyFrame& v, DString&) {
         if (v.hasForms_) v.toolbars_ = std::make_unique<WindowToolbars>(v.frames_->Aui(), *v.View());
         v.Actu_Botones_Configurables();
         return true;
     }},
};

namespace {

// What is dropped on the window itself. Controls that take drops have targets of their own.
class FileDropTarget : public wxFileDropTarget {
public:
    explicit FileDropTarget(MyFrame& window) : window_(window) {}
    bool OnDropFiles(wxCoord x, wxCoord y, const wxArrayString& names) override {
        const wxPoint screen = window_.ClientToScreen({x, y});
        TDragDropDataZKV drag;
        drag.kind = TDragDropDataZKV::Files;
        drag.X = screen.x, drag.Y = screen.y;
        for (const wxString& n : names) drag.files.Anyade(TStringNomFitx(DString(n)));
        window_.OnDrop(drag);
        return drag.accept;
    }

private:
    MyFrame& window_;
};

// The list of all tracks, waypoint files, routes or maps comes back, and that of one file.
constexpr const char *kPanels = "Panels", *kList = "List", *kListedFile = "ListedFile",
                     *kListedKind = "ListedKind";

int CommandOfList(const TCFrame_Listas* panel) {
    const TElementoGPS* const listed = panel ? panel->list.Element() : nullptr;
    switch (listed ? listed->Tipo() : OBJ_None) {
        case OBJ_TrackSet:
            return CMD_ListOfTracks;
        case OBJ_WaypointSet:
            return CMD_ListOfWaypoints;
        case OBJ_RouteSet:
            return CMD_ListOfRoutes;
        case OBJ_MapSet:
            return CMD_ListOfMaps;
        case OBJ_ElevationModelSet:
            return CMD_ListOfElevationModels;
        default:
            return 0;
    }
}

DString ListedFile(const TCFrame_Listas* panel) {
    TElementoGPS* const listed = panel ? panel->list.Element() : nullptr;
    const bool usual =
        listed && listed->IsFile() && panel->list.Kind() == KindOfList(*listed, panel->list.Kind());
    return usual ? listed->nombre : DString();
}

// The window manager's borders are only known some time after the window is shown. With them, the window
// would grow at each start.
wxRect WithoutBorders(const wxFrame& window) {
    wxSize size;
    window.GTKDoGetSize(&size.x, &size.y);
    return {window.GetPosition(), size};
}

wxSize WithBorders(const wxFrame& window, wxSize size) {
    const auto& borders = window.m_decorSize;
    return size + wxSize(borders.left + borders.right, borders.top + borders.bottom);
}

constexpr int kBordersMs = 50;  // between two looks at whether they are known

wxRect ScreenAround(wxPoint p) {
    const int screen = wxDisplay::GetFromPoint(p);
    return wxDisplay(screen == wxNOT_FOUND ? 0u : unsigned(screen)).GetClientArea();
}

wxRect Within(const wxRect& area, wxRect r) {
    r.width = std::clamp(r.width, std::min(400, area.width), area.width);
    r.height = std::clamp(r.height, std::min(300, area.height), area.height);
    r.x = std::clamp(r.x, area.x, area.GetRight() + 1 - r.width);
    r.y = std::clamp(r.y, area.y, area.GetBottom() + 1 - r.height);
    return r;
}

}  // namespace

MyFrame::MyFrame() : MyFrame(ReadPosition()) {}

MyFrame::MyFrame(const Place& place)
    : wxFrame(nullptr, wxID_ANY, "VarnoGPSPerdo", place.rect.GetPosition(), place.rect.GetSize()) {
    Application->SetMainFormWX(this);
    MainWindow = this;
    core_ = std::make_unique<Core>(*this);
    beat_.Start(1000);
    Pon_Posicion(place);
    CreateStatusBar(kStatusFields)->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) { DivideStatusBar(), e.Skip(); });
    SetStatusBarPane(-1);  // an open menu would empty it, and bring an old notice back
    MakeRoomInStatusBar(1, " ");
    frames_ = std::make_unique<TGestorFormsPpal>(*this);

    handlers_ = {
        [this](int id, const char* param, intptr_t&, DString&) {
            return frames_->Ejecuta_Comanda(id, param);
        },
        [](int id, const char* param, intptr_t&, DString&) {
            TForm_Opciones_New* options = TForm_Opciones_New::OpenOne();
            return options && options->Ejecuta_Comanda(id, param);
        },
        [this](int id, const char* param, intptr_t&, DString&) { return RunOwnWindow(*this, id, param); },
        [this](int id, const char* param, intptr_t& result, DString& error) {
            return core_->Comanda(id, param, result, error);
        },
    };
    TMenuVarnoGPSCreator::Ejecuta = [this](int id, const char* param) { Ejecuta_Comanda(id, param); };
    TMenuVarnoGPSCreator::Estado = [this](int id, const char* param) { return GetCommandState(id, param); };

    Bind(wxEVT_MENU, &MyFrame::OnMenuClick, this);
    Bind(wxEVT_MENU_OPEN, [this](wxMenuEvent& e) {  // the position or a job may have changed what can be done
        e.Skip();
        if (!e.IsPopup()) TakeTyped();
        if (e.GetMenu() && !e.IsPopup()) menus_.Actualiza(*e.GetMenu());
    });
    Bind(wxEVT_CHAR_HOOK, &MyFrame::OnKey, this);
    wxTheApp->Bind(wxEVT_CHAR_HOOK, &MyFrame::OnKeyInForm, this);
    Bind(wxEVT_CHILD_FOCUS, [this](wxChildFocusEvent& e) {
        e.Skip();
        if (IsActive()) lastFocus_ = e.GetWindow();
    });
    Bind(wxEVT_ACTIVATE, &MyFrame::OnActivate, this);
    Bind(wxEVT_TIMER, &MyFrame::OnBeat, this, 2);
    Bind(wxEVT_TIMER, &MyFrame::OnStart, this, 3);
    Bind(wxEVT_CLOSE_WINDOW, &MyFrame::OnClose, this);
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        if (!IsMaximized() && !IsFullScreen() && !IsIconized()) normal_ = WithoutBorders(*this);
        e.Skip();
    });
    Bind(wxEVT_MOVE, [this](wxMoveEvent& e) {
        if (!IsMaximized() && !IsFullScreen() && !IsIconized()) normal_ = WithoutBorders(*this);
        frames_->ForEach([](TFrameFlotante& p) { p.FormMainMoved(); });
        e.Skip();
    });
    Application->OnDrop = [this](TDragDropDataZKV& drag) { OnDrop(drag); };
    Application->OnDragOver = [this](TDragDropDataZKV& drag) {
        if (toolbars_ && toolbars_->TakeDrag(drag)) return;
        TFrameFlotante* panel = frames_->FindXY({drag.X, drag.Y});
        drag.accept = (panel && panel->DragOver(drag)) || !drag.source;  // files are always welcome
    };
    FormCreate();
    SetProgramIcon();
    SetDropTarget(new FileDropTarget(*this));
}

MyFrame::~MyFrame() {
    Application->OnDrop = Application->OnDragOver = nullptr;
    wxTheApp->Unbind(wxEVT_CHAR_HOOK, &MyFrame::OnKeyInForm, this);
    MainWindow = nullptr;
    Config->Files.Recent.FuncMenu = nullptr;
    View()->Window() = {};
    core_->Datos()->SetWindow(nullptr);
    CallbackWarningsVarnoGPS.Func = nullptr;
    TMenuVarnoGPSCreator::Ejecuta = nullptr;
    TMenuVarnoGPSCreator::Estado = nullptr;
    toolbars_.reset();
    frames_.reset();
    core_.reset();
}

void MyFrame::SetProgramIcon() {
    TStringNomFitx file("icon.png");
    file.Set_Path_Exe();
    if (!wxImage::FindHandler(wxBITMAP_TYPE_PNG)) wxImage::AddHandler(new wxPNGHandler);
    wxImage icon;
    if (const wxLogNull quiet; !icon.LoadFile(wxString::FromUTF8(file.c_str()), wxBITMAP_TYPE_PNG)) return;
    wxIconBundle icons;
    for (const int side : {16, 24, 32, 48, 96}) {
        wxIcon scaled;
        scaled.CopyFromBitmap(icon.Scale(side, side, wxIMAGE_QUALITY_HIGH));
        icons.AddIcon(scaled);
    }
    SetIcons(icons);
}

void MyFrame::FormCreate() {
    for (const Paso& step : kSteps) {
        DString error;
        bool done = false;
        try {
            done = step.run(*this, error);
        } catch (const std::exception& e) {
            error << e.what();
        }
        if (done) continue;
        RegistraComun(DString() << "Start-up, " << step.nombre << ": " << error);
        notices_ << error << "\n";
    }
}

void MyFrame::ReopenListOfFile() {
    DString file, kind;
    Config->GetValorStr(kPanels, kListedFile, file);
    Config->GetValorStr(kPanels, kListedKind, kind);
    TElementoGPS* const e = file.strlen() ? Datos()->Busca_Elemento_GPS_nom(file) : nullptr;
    if (!e) return;
    if (kind.atoi() == LIST_Sections || kind.atoi() == LIST_Roadbook)
        View()->Ejecuta_Comanda_Obj(kind.atoi() == LIST_Sections ? CMD_ListOfSections : CMD_EditRoadbook, e);
    else
        View()->Muestra_Lista(e);
}

bool MyFrame::ReopenPanels() {
    const bool known = frames_->ReadLayout([this](int command) {
        if (command == CMD_ListOfPoints) {  // once there is something to list
            DString list;
            Config->GetValorStr(kPanels, kList, list);
            command = View()->Tool<AutomaticSaving>().started ? list.atoi() : 0;
            if (!command) ReopenListOfFile();
        }
        const bool takesOff = command == CMD_Simulator3D, asksForPage = command == CMD_WebBrowser;
        // Without a track, a route's graph comes, in a window that waits for its user.
        const bool ofRoute = command == CMD_Graphs && !View()->Datos().Tracks().Numero();
        if (command && !takesOff && !asksForPage && !ofRoute) Ejecuta_Comanda(command, nullptr);
    });
    if (toolbars_) toolbars_->Dock();  // the layout may tell of the moving map's bar
    return known;
}

void MyFrame::SavePanels() {
    const auto* const list = frames_->Find<TCFrame_Listas>();
    Config->SetValorStr(kPanels, kList, DString() << CommandOfList(list));
    Config->SetValorStr(kPanels, kListedFile, ListedFile(list));
    Config->SetValorStr(kPanels, kListedKind, DString() << int(list ? list->list.Kind() : LIST_Points));
    if (auto* const tree = frames_->Find<TCFrame_Arbol_Datos>()) tree->RememberOpenNodes();
    frames_->SaveLayout();
    Config->WriteTogether(kPanels);
}

void MyFrame::LayPanelsAside() {
    if (!std::exchange(panelsAside_, true)) SavePanels();
}

void MyFrame::PutBackPanels() {
    if (std::exchange(panelsAside_, false) && frames_->AnyMissing()) ReopenPanels();
}

void MyFrame::ActivateSplash() {
    if (!ReopenPanels() && hasForms_) {
        if (Config->Vistas.View_Tree) Ejecuta_Comanda(CMD_DataTree, nullptr);
        Ejecuta_Comanda(CMD_Properties, nullptr);
    }
    Config->Files.Recent.FuncMenu = [this] {  // not while a menu runs its command, and once for many files
        if (!std::exchange(menusAsked_, true)) CallAfter([this] { menusAsked_ = false, CreateMenus(); });
    };
    const auto look = [] {
        wxTheApp->CallAfter([] {
            if (!MainWindow) return;
            MainWindow->Frames().ForEach([](TFrameFlotante& p) { p.Actu_Paneles_Nocturno(); });
        });
    };
    FollowAppearance(*this);
    ClipboardWatch::Get().onChange = [] { MainWindow ? MainWindow->Actu_Checks_Global() : void(); };
    Config->Listen(Config->Vistas.View_Scrolls, look);
    Config->Listen(Config->Vistas.Animations_Tree, look);
    Config->Listen(Config->General.num_idioma,
                   [] { wxTheApp->CallAfter([] { MainWindow ? MainWindow->Traduce_Todo() : void(); }); });
    // Once the window is seen, so that messages lie over it.
    Bind(wxEVT_SHOW, [this](wxShowEvent& e) {
        if (e.IsShown()) start_.StartOnce(100);
        e.Skip();
    });
}

void MyFrame::OnStart(wxTimerEvent&) {
    if (notices_.strlen()) Application_MessageBox(std::exchange(notices_, ""), nullptr, MB_Error);
    bool close = false;
    core_->OpenStartUp(close);
    if (frames_->AnyMissing()) ReopenPanels();  // those that had no data to show before
    RegistraComun("Started");
    if (close) Close();
}

void MyFrame::TellAtStart(const DString& notice) { notices_ << notice << "\n"; }

// Menus and toolbars

void MyFrame::CreateMenus() {
    if (!GetMenuBar()) SetMenuBar(new wxMenuBar);
    menus_.Vacia();
    menus_.CreateMenuBar(*GetMenuBar(), CjtoComandas_MenuPpal, CjtoComandas_Teclas);
    Actu_Checks_Global();
}

void MyFrame::Actu_Botones_Configurables() {
    CreateMenus();
    if (toolbars_) toolbars_->Rebuild();
    frames_->ForEach([](TFrameFlotante& p) { p.Actu_Botones(); });
}

// A name that is being edited ends when another window comes in front. Then nobody would have the keys
// afterwards.
void MyFrame::OnActivate(wxActivateEvent& e) {
    e.Skip();
    if (!e.GetActive()) return;
    CallAfter([this, before = lastFocus_] {
        if (IsBeingDeleted()) return;
        const bool comesBack = before && before->IsShownOnScreen();
        if (TFrame_2D* map = TFrame_2D::Of(*View()); map && IsActive() && !comesBack && !FindFocus())
            map->PaintBoxGPS->SetFocus();
    });
}

void MyFrame::OnMenuClick(wxCommandEvent& e) {
    if (const TMenuVarnoGPSCreator::Entry* entry = menus_.Busca(e.GetId())) {
        const TMenuVarnoGPSCreator::Entry copy = *entry;  // the menu may be made anew meanwhile
        Ejecuta_Comanda(copy.id, copy.param);
        TellOfRestingMouse();
        return Actu_Checks_Global();
    }
    e.Skip();
}

// So that it can be saved.
void MyFrame::TakeTyped() {
    if (dynamic_cast<wxTextEntry*>(FindFocus())) frames_->ForEach([](TFrameFlotante& p) { p.TakeTyped(); });
}

// Keys with Ctrl or Alt, and the function keys, run their command wherever the focus is, unless a text field
// needs them. All others belong to the panel that has the focus.
void MyFrame::OnKey(wxKeyEvent& e) {
    if (e.GetEventObject() == GetMenuBar()) return e.Skip();  // Escape closes an open menu
    const int key = PressedKey(e);
    wxWindow* const focus = FindFocus();
    const bool inText = dynamic_cast<wxTextEntry*>(focus);
    bool inCentre = !focus || focus == this;
    for (wxWindow* w = focus; w && !inCentre; w = w->GetParent())
        inCentre = w == frames_->Centro() || (toolbars_ && toolbars_->Holds(w));
    const bool drawing = View()->Tool<LineEditor>().lines || View()->Estado() == VIEW_EditingRoute;
    const bool shownOnly =
        !inText && (inCentre || dynamic_cast<TPaintBox*>(focus));  // nothing is typed there
    if (key == keycode::Escape && IsFullScreen() && shownOnly && !drawing && View()->Estado() == VIEW_Normal)
        return ToggleFullScreen();  // the menu, which has the command, isn't there
    const bool free =
        !keycode::BelongsToFocus(key) || (!inText && (inCentre || key & (keycode::Ctrl | keycode::Alt)));
    if (key && free && RunCommandOfKey(key, false)) return;
    // Panels leave Escape to the map while something is drawn there.
    if (key == keycode::Escape && drawing && !inCentre && shownOnly) View()->Aborta();
    e.Skip();
}

// What no form had a use for. The window of a running job takes nothing.
void MyFrame::OnKeyInForm(wxKeyEvent& e) {
    const int key = PressedKey(e);
    if (!key || keycode::BelongsToFocus(key) || Procesos_Lentos_On() || !RunCommandOfKey(key, true)) e.Skip();
}

// In a form those that change only the program's look: what it asks about stays as it is.
bool MyFrame::RunCommandOfKey(int key, bool inForm) {
    constexpr int kLook[] = {CMD_NightColours, CMD_FullScreen, CMD_GridOfDegrees, CMD_UtmGrid};
    for (const TItemComanda& item : CjtoComandas_Teclas) {
        if (item.key != key || (inForm && std::ranges::find(kLook, item.id) == std::end(kLook))) continue;
        if (!inForm) TakeTyped();
        if (!(GetCommandState(item.id, item.param) & CommandActive)) continue;
        const TItemComanda copy = item;
        Ejecuta_Comanda(copy.id, copy.param);
        Actu_Checks_Global();
        return true;
    }
    return false;
}

void MyFrame::Actu_Checks_Global() {
    if (std::exchange(checksAsked_, true)) return;
    CallAfter([this] {
        checksAsked_ = false;
        if (wxMenuBar* bar = GetMenuBar()) menus_.Actualiza(*bar);
        if (toolbars_) toolbars_->Update();
        frames_->ForEach([](TFrameFlotante& p) { p.Actu_Checks_Global_Frame(); });
    });
}

// Commands

intptr_t MyFrame::EvEjecutaComanda(int id, const char* param, DString& error) {
    const DString copy = param;  // whoever asked may be gone before it is done
    intptr_t result = 0;
    try {
        for (const CommandHandler& m : handlers_)
            if (m(id, copy, result, error)) return result == 1 ? 0 : result;
        RegistraComun(DString() << "Nobody takes command " << id);
    } catch (const std::exception& e) {
        error << e.what();
        RegistraComun(DString() << "Command " << id << ": " << e.what());
    }
    return 0;
}

intptr_t MyFrame::Ejecuta_Comanda(int id, const char* param) {
    DString error;
    const intptr_t result = EvEjecutaComanda(id, param, error);
    if (error.strlen()) Application_MessageBox(error, nullptr, MB_Error);
    return result;
}

void MyFrame::PostCommand(int id, const char* param) {
    wxTheApp->CallAfter([id, p = DString(param)] {
        // A double click on a button mustn't open its dialog twice, one over the other.
        static std::set<std::pair<int, std::string>> running;
        const auto [own, isNew] = running.emplace(id, p.c_str());
        if (!isNew) return;
        if (MainWindow) MainWindow->Ejecuta_Comanda(id, p);
        running.erase(own);
    });
}

int MyFrame::GetCommandState(int id, const char* param) {
    if (const int state = frames_->GetCommandState(id, param); state >= 0) return state;
    if (TForm_Opciones_New* options = TForm_Opciones_New::OpenOne())
        if (const int state = options->GetCommandState(id, param); state >= 0) return state;
    if (const int state = OwnWindowState(*this, id); state >= 0) return state;
    return core_->Estado(id, param);
}

void MyFrame::ToggleFullScreen() { ShowFullScreen(!IsFullScreen()); }

// News for the panels

TVisor_VarnoGPS* MyFrame::View() { return core_ ? core_->View() : nullptr; }
double MyFrame::GetEscalaMPix() { return View()->idc.EscalaMpix(); }

double MyFrame::GetEscalaPorcent() {
    const double own = OwnScale(*View());
    return own > 0 ? View()->idc.Escala() / own : 1;
}

void MyFrame::Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) {
    View()->Datos_Modificados(e, what);
}

void MyFrame::TellPanels(TElementoGPS* e, EFlgaDatosModificados what) {
    frames_->ForEach([&](TFrameFlotante& p) { p.Datos_Modificados(e, what); });
    if (TForm_Opciones_New* options = TForm_Opciones_New::OpenOne()) options->Datos_Modificados(e);
    Actu_Checks_Global();
}
void MyFrame::InvalidateAll(const TTipoInvalidate* type) {
    frames_->ForEach([&](TFrameFlotante& p) { p.InvalidateAll(type); });
}
void MyFrame::Invalidate(const TTipoInvalidate* type) {
    if (TFrameFlotante* centre = frames_->Centro()) centre->InvalidateAll(type);
}
void MyFrame::Modificado_Objetos(bool fit, TElementoGPS* e) { View()->Modificado_Objetos(fit, e); }

void MyFrame::Cambia_Objeto_Seleccionado() {
    TVisor_VarnoGPS& view = *View();
    TElementoGPS* const e = view.GetObjetoSeleccionado();
    if (!e) frames_->ForEach([](TFrameFlotante& p) { p.NothingSelected(); });
    if (view.Verifica_Objeto(e))
        frames_->ForEach([&](TFrameFlotante& p) { p.Set_Seleccionado(*e, view.selectedPart); });
    Actu_Checks_Global();
}

void MyFrame::Traduce_Todo() {
    core_->TranslateTexts();
    Campos_ReTranslate();
    Actu_Botones_Configurables();
    frames_->TranslateTexts();
    if (TForm_Opciones_New* options = TForm_Opciones_New::OpenOne()) options->ReTranslate();
    Datos_Modificados(nullptr, DM_General);
}

bool MyFrame::isFrameOn(int command, TFrameFlotante* panel, TElementoGPS* e) {
    if (!panel) panel = frames_->Busca(command);
    return frames_->Has(panel) && (!e || panel->GetMainElem() == e);
}

void MyFrame::Estado(int field, const char* text) {
    constexpr size_t kLongest = 500;
    wxString t = DString(text);
    t.Truncate(kLongest);
    t.Replace(":\n", ": ");
    t.Replace("\n", "; ");
    if (field >= 0 && GetStatusBar() && field < GetStatusBar()->GetFieldsCount() &&
        GetStatusBar()->GetStatusText(field) != t) {
        MakeRoomInStatusBar(field, t);
        SetStatusText(t, field);
    }
}

// What the moving map tells has the room that it needs, and the rest is for places and messages. It only
// grows until there is nothing to tell, and gives way to a long message by steps, so that the bar is calm.
void MyFrame::MakeRoomInStatusBar(int field, const wxString& text) {
    constexpr int kMargin = 6;  // in letters; with the grip of a window that isn't maximised
    const wxStatusBar& bar = *GetStatusBar();
    const int wanted = bar.GetTextExtent(text).x + kMargin * bar.GetCharWidth();
    if (!field)
        messageWidth_ = wanted;
    else if (wanted > movingMapWidth_ || text.empty())
        movingMapWidth_ = wanted;
    DivideStatusBar();
}

// The toolkit's own one paints the whole window as soon as a text changes: each step of a drag would paint
// the map twice.
wxStatusBar* MyFrame::OnCreateStatusBar(int fields, long style, wxWindowID id, const wxString& name) {
    struct PatientStatusBar : wxStatusBar {
        using wxStatusBar::wxStatusBar;
        void DoUpdateStatusText(int) override { Refresh(); }
        // A message often ends in a file's name; of several things that are told the first is what matters.
        void DrawFieldText(wxDC& dc, const wxRect& place, int field, int textHeight) override {
            const long own = m_windowStyle;
            const bool isOne = !field && !GetStatusText(field).Contains("    ");
            if (isOne) m_windowStyle = (own & ~wxSTB_ELLIPSIZE_END) | wxSTB_ELLIPSIZE_MIDDLE;
            wxStatusBar::DrawFieldText(dc, place, field, textHeight);
            m_windowStyle = own;
        }
    };
    auto* const bar = new PatientStatusBar(this, id, style, name);
    bar->SetFieldsCount(fields);
    return bar;
}

void MyFrame::DivideStatusBar() {
    constexpr int kRest = -1, kShares = 20;
    wxStatusBar* const bar = GetStatusBar();
    if (!bar) return;
    const int whole = std::max(bar->GetSize().x, 1),
              message = std::clamp(messageWidth_ * kShares / whole + 1, 1, kShares - 1);
    const int widths[] = {kRest, std::min(movingMapWidth_, whole * (kShares - message) / kShares)};
    if (bar->GetStatusWidth(1) != widths[1]) bar->SetStatusWidths(int(std::size(widths)), widths);
}

int MyFrame::MessageBoxGPS(const char* text, const char* title, int flags) {
    return Application_MessageBox(text, title, flags);
}

static DString TextOfAlert(const char* field, const char* value, const char* unit) {
    DString text = field;
    if (*value) text << ": " << value << " " << unit;
    return text;
}

int MyFrame::AlertPopup(const char* field, const char* value, const char* unit, int) {
    constexpr int kLeastSecondsToRead = 5;
    const DString notice = TextOfAlert(field, value, unit);
    if (!hasForms_) return Estado(0, notice), 0;
    ShowNews(*value ? field : PtrIdiomaDef->ProgramName(), notice,
             std::max(int(Config->TiempoReal.PopupWake_Alert), kLeastSecondsToRead));
    TellInStatusBar(notice);  // after the last notice has gone, which clears the bar
    return 0;
}

void MyFrame::ShowNews(const DString& title, const DString& notice, int seconds) {
    if (!news_) {
        news_ = std::make_unique<TForm_Notificaciones>();
        news_->Bind(wxEVT_SHOW, [this](wxShowEvent& e) {  // what it told isn't true for ever
            if (!e.IsShown() && GetStatusBar() && GetStatusBar()->GetStatusText() == toldInStatusBar_)
                Estado(0, "");
            e.Skip();
        });
        if (TFrameFlotante* map = frames_->Centro())  // panels that open meanwhile stay free
            map->Bind(wxEVT_SIZE, [this, map](wxSizeEvent& e) {
                news_->PlaceIn(map->GetScreenRect());
                e.Skip();
            });
    }
    // Two alarms may go off at once. Of one thing only the last word counts.
    const double now = GetTickCountAdvD();
    if (!news_->IsShown()) told_.clear();
    std::erase_if(told_, [&](const News& old) { return old.until < now || old.title == title; });
    told_.push_back({title, notice, now + seconds * 1000.0});
    news_->Reset();
    const DString program = PtrIdiomaDef->ProgramName();
    news_->title = "";
    for (const News& news : told_) news_->title << (news_->title.strlen() ? ", " : "") << news.title;
    if (std::ranges::any_of(told_, [&](const News& news) { return news.title == program; }))
        news_->title = program;  // some of it has no title of its own
    if (const TFrameFlotante* map = frames_->Centro()) news_->area = map->GetScreenRect();
    news_->displayTime = seconds;
    news_->AnyadeTexto(AllNews());
    news_->Start();
}

DString MyFrame::AllNews() const {
    DString all;
    for (const News& news : told_) all << (all.strlen() ? "\n" : "") << news.text;
    return all;
}

// The status bar has room for one line, and cuts a list off.
void MyFrame::ShowWhole(const DString& notice) {
    constexpr int kSecondsForLine = 8;
    const int lines = int(std::ranges::count(notice.View(), '\n'));
    if (lines && hasForms_) ShowNews(PtrIdiomaDef->ProgramName(), notice, (lines + 1) * kSecondsForLine);
}

void MyFrame::TellInStatusBar(const DString& news) {
    Estado(0, news);
    if (GetStatusBar()) toldInStatusBar_ = GetStatusBar()->GetStatusText();
}

void MyFrame::FollowAlert(const char* field, const char* value, const char* unit) {
    const DString text = TextOfAlert(field, value, unit);
    const auto news = std::ranges::find_if(told_, [&](const News& told) { return told.title == field; });
    if (news == told_.end() || std::exchange(news->text, text) == text || !news_->ReplaceText(AllNews()))
        return;
    const bool isNewest = news + 1 == told_.end();
    if (isNewest && GetStatusBar() && GetStatusBar()->GetStatusText() == toldInStatusBar_)
        TellInStatusBar(text);
}

// The panel under the pointer may take it; else files are opened.
void MyFrame::OnDrop(TDragDropDataZKV& drag) {
    if (toolbars_ && toolbars_->TakeDrag(drag)) return;
    TFrameFlotante* panel = frames_->FindXY({drag.X, drag.Y});
    drag.accept = panel && panel->DropFiles(drag);
    if (drag.accept || !drag.files.Numero()) return;
    drag.accept = true;
    // The other program waits until this event is over.
    CallAfter([this, files = std::make_shared<VectorS<TStringNomFitx>>(std::move(drag.files))] {
        OpenFiles(*files);
    });
}

void MyFrame::OpenFiles(VectorS<TStringNomFitx>& files) { core_->OpenFiles(files); }

void MyFrame::DevicesChanged() { View()->Do_WM_DEVICECHANGE(); }

void MyFrame::OnBeat(wxTimerEvent&) {
    core_->Beat();
    Config->FlushWhenDue();
    if (closesLater_ && !Procesos_Lentos_On()) Close();
}

// The end

void MyFrame::SaveUnasked() {
    if (!View()->Tool<AutomaticSaving>().started) return;
    StopMovingMapUnasked(*View());
    SaveWhatSavesItself(*View());
}

void MyFrame::OnClose(wxCloseEvent& e) {
    if (Procesos_Lentos_On() && e.CanVeto()) {  // the job is cancelled; the window goes once it has ended
        TForm_Esperar_Proceso::CancelCurrent();
        closesLater_ = true;
        return e.Veto();
    }
    closesLater_ = false;
    if (!e.CanVeto()) SaveUnasked();  // the session may end before a question about unsaved data is answered
    if (!panelsAside_) SavePanels();  // some close with the data that they show
    if ((!frames_->QueryClose() || !core_->MayClose()) && e.CanVeto()) return e.Veto();
    beat_.Stop();
    SavePosition();
    Destroy();
}

// The window's place: "x,y,width,height,maximised"

void MyFrame::SavePosition() {
    if (IsIconized() || IsFullScreen()) return;
    DString place;
    const wxRect r = IsMaximized() ? normal_ : WithoutBorders(*this);
    place << r.x << "," << r.y << "," << r.width << "," << r.height << "," << (IsMaximized() ? 1 : 0);
    Config->Windows.UIWindowBounds = place;
    Config->WriteTogether("Windows", "UIWindowBounds");  // of the copy of the program that ends last
}

MyFrame::Place MyFrame::ReadPosition() {
    int x, y, width, height, maximised = 0;
    const DString text = Config->Windows.UIWindowBounds.d_str();
    const bool has = sscanf(text.c_str(), "%d,%d,%d,%d,%d", &x, &y, &width, &height, &maximised) >= 4;
    const wxRect area = ScreenAround(has ? wxPoint(x + width / 2, y + height / 2) : wxDefaultPosition);
    if (has) return {Within(area, {x, y, width, height}), true, maximised != 0};
    const wxRect usual(0, 0, ScaledForText(area.width * 4 / 5), ScaledForText(area.height * 4 / 5));
    return {Within(area, Within(area, usual).CentreIn(area)), false, false};
}

// The toolkit maps a window that has bars and panels in its smallest size first, so that is the real one
// until then. And some window managers choose a place of their own for a new window, which the toolkit
// doesn't know yet.
void MyFrame::Pon_Posicion(const Place& place) {
    normal_ = place.rect;
    wxSize least = place.rect.GetSize();  // which still counts when the borders need their room
    least.DecTo(ScreenAround(place.rect.GetPosition() + least / 2).GetSize() - FromDIP(wxSize(40, 60)));
    SetMinSize(least);
    Bind(wxEVT_SHOW, [this, place](wxShowEvent& e) {
        e.Skip();
        if (!e.IsShown()) return;
        CallAfter([this, place] {
            SetMinSize(FromDIP(wxSize(400, 300)));
            frames_->RaiseFloating();
            if (!place.maximised) PutWithinScreen(place);
        });
    });
    if (place.maximised) Maximize();
    placing_.Bind(wxEVT_TIMER, [this, place, tries = 0](wxTimerEvent&) mutable {
        constexpr int kMostTries = 20;
        if (WithBorders(*this, {}) != wxSize())
            PutWithinScreen(place);
        else if (++tries < kMostTries)
            placing_.StartOnce(kBordersMs);
    });
}

void MyFrame::PutWithinScreen(const Place& place) {
    if (IsMaximized() || IsFullScreen()) return;
    const wxRect whole(place.rect.GetPosition(), WithBorders(*this, place.rect.GetSize()));
    const wxRect seen = Within(ScreenAround(whole.GetPosition() + place.rect.GetSize() / 2), whole);
    if (whole.GetSize() == place.rect.GetSize()) placing_.StartOnce(kBordersMs);  // no borders so far
    if (!place.chosen && seen == whole) return;
    SetSize({{seen.x, seen.y + 1}, seen.GetSize()});
    SetSize(seen);
}
