// The start of the controller, its beat, and its end.
#include "StorageElements/TListStorageElements.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "devices/TListaProtocolos.h"
#include "dialogs/TForm_MessageBox_Check.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/PartedFiles.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/LiveModes.h"
#include "settings/CommandLine.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/VolumeChanges.h"
#include "view/WindowCallbacks.h"
#include "view/commands/DeviceCommands.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/InterruptedNavigation.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/online/FriendsCommands.h"
#include "view/online/FriendsService.h"
#include "view/tools/Removals.h"
#include "view/tools/ViewMouse.h"

namespace {

// Counted in calls of OnTimerBeat that get past its checks, not in time: saves fall on beats 60,
// 120 and so on.
constexpr int kBeatsBetweenSaves = 60;
constexpr int kBeatsToFirstSave = 5;  // what was opened at the start hasn't crashed the program
constexpr int kBothScrollBars = 3;

// Hands what the threads of devices post to the window.
class TEventoDatos : public TEventoGPS {
public:
    explicit TEventoDatos(TVisor_VarnoGPS& view) : view_(view) {}
    void Post_Message(unsigned message, unsigned a, unsigned b) override {
        // A device's thread must not touch the view itself, so the message is queued and handled
        // later. The three numbers are copied into the lambda, while the view is held by reference
        // and has to outlive whatever is still queued.
        view_.Post([&view = view_, message, a, b] {
            // the dialogs of devices watch their monitors
            if (message == kLiveMessage) MsgTiempoReal(view, a, b);
        });
    }
    void Post_MessageNew(unsigned message, unsigned a, unsigned b) override { Post_Message(message, a, b); }

private:
    TVisor_VarnoGPS& view_;
};

TMapa* FuncAbrirChartVisor(void* view, const TStringNomFitx& file, const char* options) {
    // A file that opens as something other than a map gives null here, since the cast checks the
    // real type.
    return dynamic_cast<TMapa*>(
        static_cast<TVisor_VarnoGPS*>(view)->Abre_Archivo_noThread(file, nullptr, options));
}

int MainCallBackFromPlugIn(const char* tag, void* context, int code, void* data) {
    // Another tag gives the nonzero result of strcmp, which tells the caller that this message
    // wasn't taken; 0 means it was.
    if (const int other = std::strcmp(tag, PLUGIN_TAG_DISCOVERY)) return other;
    auto& view = *static_cast<TVisor_VarnoGPS*>(context);
    // The text is copied into a DString before posting, because the lambda runs after this call
    // has returned and the caller's buffer may be gone by then. Null data becomes an empty text.
    view.Post([&view, code, text = DString(data ? static_cast<const char*>(data) : "")] {
        Devices(view).DoCallBackFromPlugIn_Bonjour(code, text);
    });
    return 0;
}

// They load in a moment, so all formats are known before anything is opened.
bool InitPlugIns(TVisor_VarnoGPS& view, DString& error) {
    DString user, password;
    Registro.GetDatosLogin(user, password);
    ListaMapasPlugIn->Init(user, password, error);
    ListaMapasPlugIn->SetMainCallBack(MainCallBackFromPlugIn, &view);
    if (Config->Com.Conn_iPhone_Bonjour)
        ListaMapasPlugIn->Invoke("VarnoPlugIn_Bonjour.so", "VarnoPlugIn_BonjourStart", nullptr);
    // Success is judged by the error text alone, so the caller has to pass an empty one.
    return !error.strlen();
}

void OpenWhatSettingsName(TVisor_VarnoGPS& view) {
    auto& start = Config->AutoOpen;
    for (TstringConfig* file : {&start.Tracks, &start.Marcas, &start.Mapas})
        view.Abre_Archivo(file->d_str(), nullptr, "/mayrun");
    DString parted;
    Config->GetValorStr(kPartedFilesSection, kPartedFiles, parted);
    // The list is emptied before its files are opened, so each list serves one start only.
    Config->SetValorStr(kPartedFilesSection, kPartedFiles, "");
    const TPalabrasStr files(parted, "|");
    for (int i = 0; i < files.Numero; i++)
        if (TFitxUtils::Verifica_Existencia_Archivo(files[i])) view.Abre_Archivo(files[i]);
    // The single map of the index is considered only when the last objects are not wanted, and
    // only if the index holds exactly one.
    if (Config->Windows.Cargar_Ultimos_Objetos)
        OpenAutomaticWorkspace(view);
    else if (const TIndiceMapas& index = *view.Datos().Mapas().mapIndex;
             Config->Windows.Cargar_Mapa_Unico && index.MapCount() == 1)
        view.Abre_Archivo(TStringNomFitx(index.Map(0).nombre));
    // Checked after all the openings above, because any of them may have brought a map; the
    // factory workspace fills in only when none did.
    if (!view.Datos().Mapas().HayChart()) OpenFactoryWorkspace(view);
    OpenFileOfNewWaypoints(view);
    if (const DString page = start.AutoOpen_Web.d_str(); page.strlen()) view.Start_Web_Navigator(page);
}

// Another place may have come under the mouse, which stands still, or is elsewhere.
void FollowMap(TVisor_VarnoGPS& view) {
    const TPuntoCoord before = view.Datos().raton;
    // Something is pointed at while the mouse is outside the map, so it was pointed at in a graph
    // and the map's movement says nothing about it.
    const bool pointedInGraph = view.Objeto_Senyalado && !view.Tool<ViewMouse>().inside;
    if (!before.Rellenado() || view.Visor2DVacio() || pointedInGraph) return;
    StatusTexts& status = view.Tool<StatusTexts>();
    status.Calcula_Datos_Ptr_Status(view.Tool<ViewMouse>().mouse);
    if (view.Datos().raton == before) return;
    // The status bar asks the pointed element for its fields, so an element that has moved away
    // has to be let go of before the bars are written.
    view.Tool<ViewMouse>().LetGoOfWhatMovedAway();
    status.Actu_Barras_Status();
}

}  // namespace

void TVisor_VarnoGPS::SetDatos(TDatos_VarnoGPS* document) {
    DatosC = document;
    // Both pointers may still name elements of the previous document, so they are cleared before
    // anything can follow them.
    Objeto_Senyalado = document->selected = nullptr;
    document->Mapas().openMap = FuncAbrirChartVisor;
    document->Mapas().openMapContext = this;
    document->undo.visor = &Tool<Removals>();
    // The event keeps a reference to this view; a document that already has one keeps it.
    if (!document->gpsEvent) document->gpsEvent = std::make_unique<TEventoDatos>(*this);
    ConnectMovingMap(*this);
}

// Returns true only if each step succeeded, while failed tells whether one of the needed steps did
// not. If only the projections can't be read, the result is false and failed stays false; without
// languages or datums, failed is true as well.
bool TVisor_VarnoGPS::Inicializa1(DString& error, bool& failed) {
    DString version;
    Registro.GetStrVersion(version);
    RegistraComun(DString("***** VERSION VarnoGPS PERDO ") << version << " *****");

    failed = false;
    bool complete = true;
    // A failing step adds its reason as a line to error and the next steps still run, so one start
    // reports all the troubles together.
    const auto step = [&](bool needed, const auto& run) {
        DString reason;
        if (run(reason)) return;
        error << reason << "\n";
        complete = false;
        failed |= needed;
    };
    step(true, [](DString& reason) {
        if (!TIdiomaDef::Init2(-1, reason)) return false;
        // Set in advance for the count below; step reads it only if this lambda returns false.
        reason = "idioma.def holds no texts";
        return TIdiomaDef::Numero_Idiomas() > 0;
    });
    // Takes the program's name from the texts that the first step has read, so it can't come
    // earlier.
    Init_Nombres();
    step(true, [](DString& reason) { return Datums->Lee(reason); });
    step(false, [](DString& reason) { return ListaProyecciones->Init(reason); });
    step(false, [this](DString& reason) { return InitPlugIns(*this, reason); });
    LProtocolos->Init();
    idc.DisableScrolls(kBothScrollBars);
    colores_hipsometricos.Lee();
    Tool<VolumeChanges>().listening = true;
    ConnectDevices(*this);
    return complete;
}

void TVisor_VarnoGPS::Init_Nombres() {
    nombre = PtrIdiomaDef->ProgramName();
    if (DatosC) Datos().Init_Nombres();
}

void TVisor_VarnoGPS::Carga_AutoOpen(bool& closeWindow) {
    closeWindow = false;
    // OpenWhatSettingsName counts the maps of this index, so it is built first.
    Datos().Mapas().mapIndex->Crea_Indice(nullptr, false);
    VectorS<TStringNomFitx> files;
    // Files on the command line replace everything that the settings would open.
    if (GetFiles_CmdLine(files)) {
        OpenFactoryWorkspace(*this);  // the world behind them
        Abre_Archivos(files, nullptr, OPEN_MakeVisible, TA_None, "/mayrun");
    } else {
        OpenWhatSettingsName(*this);
    }
    PutBackUnsavedChanges(*this);
    Datos().Abre_BalizasPoi();
    // From here on the beat may save and CanCloseV takes its other path. It is set after the
    // openings, so a half-loaded state isn't saved as the workspace.
    Tool<AutomaticSaving>().started = true;
    if (Config->Com.ActivateMovingMap_at_Start) StartMovingMap_Silent(*this);
    if (Config->GPRS.GPRS_ActivateFriends_at_Start) Post_Ejecuta_Comanda_ObjD(CMD_ConnectWithFriends);
    Post([this] { ContinueInterruptedNavigation(*this); });
}

// Messages and broadcast go on even during a long job; all that follows waits until the view is
// idle. Beats are counted only at the end of that path, so a long job postpones the saves instead
// of skipping them.
void TVisor_VarnoGPS::OnTimerBeat() {
    ActuDlgMensajesFriends(*this);
    BeatBroadcast(*this);
    if (busy || Procesos_Lentos_On()) return;
    Datos().garbage.TimerBeat();
    BeatMovingMap(*this);
    FollowMap(*this);
    Tool<StatusTexts>().DropOldNotices();
    Tool<ViewPainter>().WatchLoadingMaps();
    AutomaticSaving& saving = Tool<AutomaticSaving>();
    if (!saving.started) return;
    DropSavedCopies(*this);
    Fleet(*this).DropSavedLine();
    if (++saving.beats % kBeatsBetweenSaves == 0) {
        Guarda_Elementos_autoguardar();
        KeepWhatCannotSaveItself(*this);
    }
    // Compared with ==, so this runs once, at beat 5, and not at each later beat.
    if (saving.beats == kBeatsToFirstSave) {
        SaveAutomaticWorkspace(*this);
        saving.starting = nullptr;
    }
}

bool TVisor_VarnoGPS::CanCloseV() {
    if (auto& ask = Config->Windows.Mostrar_Aviso_Cerrar) {
        bool askAgain = true;
        // "Do you really want to quit?"
        const int answer = TForm_MessageBox_Check().Ejecuta(
            PtrIdiomaDef->DudazUZI[20800], PtrIdiomaDef->ProgramName(), MB_YesNo | MB_Question, askAgain);
        // Kept before the answer is looked at, so the tick in the box counts even if the user
        // decides to stay.
        ask = askAgain;
        if (answer != ANSWER_Yes) return false;
    }
    // Which call decides depends on whether Carga_AutoOpen got as far as setting started; false
    // from either keeps the window open.
    return !Tool<AutomaticSaving>().started ? GuardarTodo(true) : Clear_All_b(true);
}
