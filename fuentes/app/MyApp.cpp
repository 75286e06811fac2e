#include "app/MyApp.h"

#include <libintl.h>

#include <clocale>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "app/MyFrame.h"
#include "base/MessageBoxCodes.h"
#include "base/System.h"
#include "base/TCodePageHelper.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/UrlSchemes.h"
#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "dialogs/TForm_Esperar_Proceso.h"
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"
#include "drawing/IDC.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TFontRender.h"
#include "elements/TElementoGPS_Singleton.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCamposXML.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/LanguageTexts.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/pages/TCFrame_Edit_html.h"
#include "frames/pages/TFrame_Edit_html.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "frames/shell/Appearance.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "net/TThreadFileDownload.h"
#include "net/http/HttpTransfer.h"
#include "online/WebLinks.h"
#include "settings/CommandLine.h"
#include "settings/MachineId.h"
#include "settings/ProgramFolders.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"
#include "vcl/forms/Forms.h"
#include "vcl/toolkit/LostDisplay.h"
#include "vcl/toolkit/MenuKeys.h"
#include "vcl/toolkit/TopWindows.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"

wxIMPLEMENT_APP_NO_MAIN(MyApp);

// Help is for a terminal, which may have no display.
int main(int argc, char** argv) {
    if (WritesHelp(argc, argv)) return EXIT_SUCCESS;
    return wxEntry(argc, argv);
}

namespace {

// The toolkit's own messages go to the log, not into boxes.
class ToolkitLog : public wxLog {
    void DoLogTextAtLevel(wxLogLevel, const wxString& text) override { RegistraComun(DString(text)); }
};

// The toolkit takes its own arguments away. But names of files stay as they are: it leaves out those that
// aren't UTF-8, such as from an old disk, and garbles the others where the user's locale isn't installed.
std::vector<std::string> Arguments(const wxCmdLineArgsArray& left, int count) {
    std::set<std::string> plain;
    for (int i = 0; i < count; i++) plain.insert(left[i].utf8_string());
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> arguments;
    for (std::string argument; std::getline(file, argument, '\0');)
        if (!std::ranges::all_of(argument, isascii) || plain.contains(argument))
            arguments.push_back(argument);
    return arguments;
}

bool DiskIsFull(const char* folder) {
    constexpr long long kLeastKb = 4096;
    long long kb = 0;
    return TFitxUtils::Disk_Free(folder, kb) && kb < kLeastKb;
}

// Until the user has chosen one, it is the desktop's at each start, when the program has that. What goes
// wrong here is told with the window.
void ChooseLanguage() {
    DString error;
    if (!TIdiomaDef::Init2(-1, error) || Config->IsChosen("General", "num_idioma")) return;
    if (const int language = LanguageNumber(DesktopLanguage())) {
        Config->ChangeDefault("General", "num_idioma", DString() << language);
        TIdiomaDef::Cambia_Idioma(language);
    }
}

void TellWhatDoesNotOpen(const DString& address) {
    RunOnMainThread([address] {
        // "This computer has no program that opens this. You can copy it from here:"
        const DString text = DString(PtrIdiomaDef->DudazUZI[21901]) << "\n\n" << address;
        ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), MB_Warning);
    });
}

// What the toolkit itself writes, in dialogs for files, fonts and printers.
void LetToolkitSpeakTheSame() {
    setenv("LANGUAGE", TIdiomaDef::NomCurtIdioma2(TIdiomaDef::Idioma()), 1);
    // It heeds that in any locale but "C", of which "C.UTF-8" is one on newer systems.
    for (const char* locale : {"", "en_US.UTF-8", "es_ES.UTF-8", "C.UTF-8"})
        if (*setlocale(LC_MESSAGES, nullptr) == 'C') setlocale(LC_MESSAGES, locale);
    textdomain(textdomain(nullptr));  // drops the texts found so far
    RenameKeysInMenus();
}

// A job that runs closes it, and waits for the main thread until then.
bool IsWaitWindow(const wxDialog& form) { return dynamic_cast<const TForm_Esperar_Proceso*>(&form); }

// Settings and workspace are safe first, whatever keeps the window from closing.
void KeepWhatIsOpen() {
    Config->Flush();
    TVisor_VarnoGPS* const view = MainWindow ? MainWindow->View() : nullptr;
    if (!view) return;
    if (!view->Tool<AutomaticSaving>().started) return PutBackAutomaticWorkspace(*view);
    SaveAutomaticWorkspace(*view);
    CancelComingDialogs(IsWaitWindow);  // nobody answers any more
    TPropertyEditorZKV::TakeAllTyped();
    if (auto* const calibration = MainWindow->Frames().Find<TCFrame_Calibrar_Inferior>())
        calibration->TakeTyped();
    if (auto* const page = MainWindow->Frames().Find<TCFrame_Edit_html>()) page->Editor().SaveUnasked();
    KeepUnsavedChanges(*view);
}

// What stands open is cancelled. The window goes when nobody waits for an answer any more: who asked still
// needs it.
void CancelAndClose() {
    constexpr int kRetryMs = 20;
    static wxTimer& retry = *[] {
        auto* timer = new wxTimer;
        timer->Bind(wxEVT_TIMER, [](wxTimerEvent&) { CancelAndClose(); });
        return timer;
    }();
    TForm_Esperar_Proceso::CancelCurrent();
    CancelModalDialogs(IsWaitWindow);
    if (Procesos_Lentos_On() || WithinOtherEvent())
        retry.StartOnce(kRetryMs);
    else if (wxWindow* main = wxTheApp->GetTopWindow())
        main->Close(true);
}

enum { Runs, Keeps, HasKept } ending = Runs;
bool displayIsLost = false;

// Kept or not, what saves itself is still to be saved. The window can't close any more.
[[noreturn]] void EndAtOnce() {
    if (auto* const window = dynamic_cast<MyFrame*>(MainWindow)) window->SaveUnasked();
    std::_Exit(EXIT_FAILURE);
}

void KeepToEnd() {
    ending = Keeps;
    std::thread([] {  // whatever hangs
        constexpr std::chrono::seconds kPatience(60);
        std::this_thread::sleep_for(kPatience);
        std::_Exit(EXIT_FAILURE);
    })
        .detach();
    KeepWhatIsOpen();
    ending = HasKept;
    if (displayIsLost) EndAtOnce();
}

// The toolkit calls it from its loop.
void EndWithoutQuestions(int) {
    if (ending != Runs) return;
    KeepToEnd();
    TForm_Esperar_Proceso::CancelCurrent();  // at once: some jobs let nothing else through
    wxTheApp->CallAfter([] { CancelAndClose(); });
}

// Before a signal came, or after it.
void EndWithoutDisplay() {
    displayIsLost = true;
    if (ending == Keeps) return;  // it goes on where it was
    if (ending == Runs) KeepToEnd();
    EndAtOnce();
}

// The services end in this order, after all windows. Each function also bears a service that never started.
constexpr void (*kCleaning[])() = {
    TVisorVarnoGPSFormat_Cache::DeleteGlobals,
    TThreadFileDownload::DeleteGlobals,
    [] { CamposXML.DeleteGlobals(); },
    Campos_DeleteGlobals,
    Singletons_DeleteAll,
    datos_dlg_archivos_DeleteGlobals,
    TVisorVarnoGPSFormat_Cache::DeleteGlobals,
    [] { ListaMapasPlugIn->Cierra(); },
    TGestorArchivosTemporales::DeleteGlobals,
    [] {
        delete std::exchange(Config, nullptr);
        Vacia_ID_Maquina();
    },
    DeleteCommandGlobals,
    [] { FontRender.Delete(); },
    [] { delete std::exchange(CacheBMP, nullptr); },
    IDC::DeleteGlobals,
    IDCOpenGL::DeleteGlobals,
    Delete_Globals_VCLwx,
    TCodePageHelper::DeleteGlobals,
    DeleteTemporaryFolders,
};

}  // namespace

bool MyApp::Initialize(int& argc, wxChar** argv) {
    if (getenv("DISPLAY")) setenv("GDK_BACKEND", "x11", 1);  // maps are drawn with OpenGL, which needs it
    // On a full disk the graphics library's own cache would end the program.
    if (const char* home = getenv("HOME"); home && DiskIsFull(home)) {
        setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
        setenv("MESA_GLSL_CACHE_DISABLE", "true", 1);  // its former name
    }
    if (!wxApp::Initialize(argc, argv)) return false;
    WatchVolumes([this](int, const char*) { DeviceChange(); });
    return true;
}

bool MyApp::OnInit() {
    wxSetAssertHandler([](const wxString& file, int line, const wxString&, const wxString& condition,
                          const wxString& message) {
        RegistraComun(DString(wxString::Format("%s:%d: %s %s", file, line, condition, message)));
    });
    delete wxLog::SetActiveTarget(new ToolkitLog);
    setlocale(LC_NUMERIC, "C");
    setlocale(LC_TIME, "");     // for the dates in file dialogs
    setlocale(LC_COLLATE, "");  // ... and the order of their names
    TCodePageHelper::SetCountry(setlocale(LC_CTYPE, ""));
    setlocale(LC_CTYPE, "C.UTF-8");  // else the toolkit has no names for months beyond ASCII
    SetAppName("VarnoGPSPerdo");
    TIdiomaDef::SetProgramName("VarnoGPSPerdo");

    DString folder;
    const bool writable = ComputePaths(folder);
    RegisterDownloaders();
    InitVcl();
    Config->Init();
    Registro.ReadEdition();
    ChooseLanguage();
    TIdiomaDef::LoadedFunction = LetToolkitSpeakTheSame;
    LetToolkitSpeakTheSame();
    TellNotOpened = TellWhatDoesNotOpen;
    ApplyAppearance();
    AskDocumentsFolder();
    UseOwnDocuments(Config->General.MAC_AskFolderCreationInDocuments2 == 1);
    ReadCommandLine();
    window_ = new MyFrame;
    window_->ActivateSplash();
    for (const int signal : {SIGTERM, SIGHUP, SIGINT}) SetSignalHandler(signal, EndWithoutQuestions);
    Bind(wxEVT_END_SESSION, [](wxCloseEvent&) { EndWithoutQuestions(SIGTERM); });
    WhenDisplayIsLost(EndWithoutDisplay);
    if (!writable) {
        DString notice;
        // "The folder %s can't be written. The..."
        window_->TellAtStart(notice.Dsprintf(PtrIdiomaDef->DudazUZI[911], folder.c_str()));
    }
    // "The disk with your settings is full. Make..."
    if (writable && DiskIsFull(TStringNomFitx::Ret_Path_AppData()))
        window_->TellAtStart(PtrIdiomaDef->DudazUZI[913]);
    RealizeAtFullSize(*window_);
    window_->Show();
    return true;
}

bool MyApp::ComputePaths(DString& error) { return Apple_Init_Paths("VarnoGPS", error); }

// Where maps, tracks and waypoints lie: in the user's documents, or with the settings.
void MyApp::UseOwnDocuments(bool own) {
    if (own) {
        const SystemFolders c = GetSystemFolders();
        TStringNomFitx::SetFolders(c.program, c.datos, TStringNomFitx::Ret_Path_AppData(), c.docs,
                                   TStringNomFitx::GetCachePath(), c.temp);
    }
    Config->Crea_Carpetas(false);
    GestorArchivosTemporales.RemoveDeadRuns();
    DString documents;
    Ini_Nom_Archivos(Config->GetDirMyDocs(documents));
}

// Links on the maker's page then start the downloader. It follows the program when that is moved.
void MyApp::RegisterDownloaders() {
    for (const auto& [scheme, program] : {std::pair{"varnoinstallwizard", "VarnoGPSDownloader"},
                                          {"varnoinstallwizard2", "VarnoGPSDownloader2"}}) {
        const DString file = Mac_GetPathExe() << "/" << program;
        if (TFitxUtils::Verifica_Existencia_Archivo(file) && !RegisterUrlScheme(scheme, file))
            RegistraComun(DString("Can't register ") << scheme);
    }
}

// Names of files are kept with their whole path, since the program may work in another folder later.
void MyApp::ReadCommandLine() {
    static std::vector<std::string> texts = Arguments(argv, argc);
    static std::vector<char*> pointers;
    for (std::string& t : texts) {
        if (&t == &texts[0]) continue;
        if (IsFileAddress(t)) t = PathOf(t.c_str()).c_str();
        if (t.empty() || t[0] == '-' || t[0] == '/' || IsWebAddress(t)) continue;
        std::error_code failure;
        t = std::filesystem::absolute(t, failure).lexically_normal().string();
    }
    for (std::string& t : texts) pointers.push_back(t.data());
    pointers.push_back(nullptr);
    Ejecuta_CmdLineP(int(texts.size()), pointers.data());
}

void MyApp::AskDocumentsFolder() {
    auto& setting = Config->General.MAC_AskFolderCreationInDocuments2;
    if (setting != -1) return;
    // "Keep your maps, tracks and waypoints in a..."
    const bool own =
        Application_MessageBox(PtrIdiomaDef->DudazUZI[912], nullptr, MB_YesNo | MB_Question) == ANSWER_Yes;
    setting = own ? 1 : 0;
}

void MyApp::CleanUp() {
    WatchVolumes(nullptr);
    for (const auto clean : kCleaning) clean();
    wxApp::CleanUp();
}

bool MyApp::OnExceptionInMainLoop() {
    try {
        throw;
    } catch (const std::exception& e) {
        RegistraComun(DString() << "Exception in the main loop: " << e.what());
    } catch (...) {
        RegistraComun("Exception in the main loop");
    }
    return true;
}

void MyApp::DeviceChange() {
    CallAfter([this] {
        if (window_ && MainWindow) window_->DevicesChanged();
    });
}
