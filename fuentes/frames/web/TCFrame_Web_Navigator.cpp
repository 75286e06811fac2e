/*
 * Shows web pages in a panel, with a browser that comes from a separately loaded module, and
 * carries out the links of those pages that stand for scripts, files or downloads. An address is
 * completed or filled in first and then goes to Show, which either loads it or runs it as a link.
 * What a page asks for is put off with RunLater and reaches Follow, which asks the user unless the
 * page is trusted. The page that asks is known from shown_, so that has to be kept right during
 * navigation.
 */
#include "frames/web/TCFrame_Web_Navigator.h"

#include <wx/dynlib.h>

#include "base/Meanwhile.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "commands/Commands.h"
#include "dialogs/TForm_Esperar_URL.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/web/WebViewModule.h"
#include "net/NetOptions.h"
#include "net/http/HttpTransfer.h"
#include "online/WebLinks.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Web.h"
#include "view/script/PrintedTrack.h"
#include "view/script/TVarnoScriptHtml.h"

namespace {

constexpr char kDataMacro[] = "$(VarnoGPSData)";
constexpr int kSpanish = 1;
constexpr char kNoPage[] = "about:blank";  // a menu or a script names the address
constexpr int kMostShown = 80;             // letters of an address

// It stays for good: the browser can't be unloaded.
const WebViewModule* Module() {
    // Loaded at the first call and remembered, a failure too: a missing module isn't looked for
    // again until the program restarts.
    static const WebViewModule* const kModule = []() -> const WebViewModule* {
        // Keeps wxWidgets from showing its own message when the library is missing.
        const wxLogNull quiet;
        const TStringNomFitx file = TStringNomFitx(TStringNomFitx::Ret_Path_AppMain()) << kWebViewModuleFile;
        wxDynamicLibrary library(wxString::FromUTF8(file), wxDL_NOW | wxDL_VERBATIM);
        if (!library.IsLoaded()) return nullptr;
        const void* found = library.GetSymbol(kWebViewModuleSymbol);
        // Detached, the library stays loaded when the local object ends, so the pointer found in
        // it remains valid.
        library.Detach();
        return static_cast<const WebViewModule*>(found);
    }();
    return kModule;
}

TStringNomFitx ShippedPages() { return TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << "web"; }

// That of the settings, as all other transfers use it.
DString ProxyAddress() {
    // The settings may not have been connected yet; that counts as no proxy, and an empty address
    // is returned.
    const ProxySettings proxy = NetOptions.Proxy ? NetOptions.Proxy() : ProxySettings();
    if (!proxy.host.strlen()) return {};
    DString user = proxy.user, password = proxy.password, address = "http://";
    // Encoded before they are joined, as ":" and "@" separate the parts of the address.
    user.Codifica_String_url(false, false);
    password.Codifica_String_url(false, false);
    if (user.strlen()) address << user << ":" << password << "@";
    address << proxy.host;
    if (proxy.port > 0) address << ":" << proxy.port;
    return address;
}

// An address, or the path of a file.
TStringNomFitx WholeAddress(TStringNomFitx page) {
    page.Arregla_dir_carac();
    // Only what has neither a scheme nor an absolute path gets the web scheme, as a bare host name
    // does.
    return page.strstr("://") < 0 && !page.Path_Absoluto() ? WithWebScheme(page) : page;
}

// Enter and Escape both say no.
bool Allowed(const DString& page) {
    if (IsTrustedPage(page)) return true;
    // The user sees the host of a web page; another address is cut to 80 letters to fit the
    // question.
    const DString site = IsWebAddress(page.View()) ? HostOf(page) : page.SubString(0, kMostShown);
    // "A page of %s wants to run a script or a..."
    const DString text = WithName(PtrIdiomaDef->DudazUZI[21003], site);
    wxMessageDialog question(wxTheApp->GetTopWindow(), text, DString(PtrIdiomaDef->ProgramName()),
                             wxYES_NO | wxNO_DEFAULT | wxICON_WARNING);
    question.SetYesNoLabels(wxString::FromUTF8(PtrIdiomaDef->Windows.Yes),
                            wxString::FromUTF8(PtrIdiomaDef->Windows.No));
    return question.ShowModal() == wxID_YES;
}

// With the variables of the pages before.
void ExecVarnoScript(TVisor_VarnoGPS& view, const DString& statements) {
    if (DString error, output; !view.Tool<TVarnoScriptHtml>().Ejecuta_VGS(statements, error, output))
        view.ShowError(error);
}

// Into a temporary file, of the name that the server suggests. "": it has failed, or was cancelled.
TStringNomFitx Fetch(const DString& address) {
    // The suggested name is only known after the download, so the file starts under a provisional
    // one.
    const TStringNomFitx file = GestorArchivosTemporales.Nuevo("kkk");
    DString name;
    // "Downloading..."
    if (!TForm_Esperar_URL().Descarga_URL(address, file, PtrIdiomaDef->Menu[218], &name)) return {};
    // Without a suggested name the address gives it, less its query: "a/b.gpx?x=1" leaves
    // "a/b.gpx".
    const std::string_view path = address.View().substr(0, address.View().find('?'));
    const TStringNomFitx named =
        GestorArchivosTemporales.Nuevo(TStringNomFitx(PlainFileName(name.strlen() ? name.View() : path)));
    return TFitxUtils::Move_File(file, named) ? named : TStringNomFitx();
}

// Files from the web are asked about when they are opened.
bool NeedsTrust(const WebLink& link) {
    return link.RunsSomething() && !(link.kind == WebLink::File && IsWebAddress(link.text.View()));
}

void Follow(TVisor_VarnoGPS& view, const DString& page, const WebLink& link) {
    // It is the page that asks, not the link's target, whose trust counts.
    if (NeedsTrust(link) && !Allowed(page)) return;
    if (link.kind == WebLink::Script) return ExecVarnoScript(view, link.text);
    if (link.kind == WebLink::Downloader) {
        Mac_ExecuteTask(nullptr, link.text, false);
    } else if (link.kind == WebLink::File) {
        view.Ejecuta_Comanda(CMD_OpenFile, false, link.text);
    } else if (const TStringNomFitx file =
                   IsWebAddress(link.text.View()) ? Fetch(link.text) : TStringNomFitx(link.text);
               file.strlen()) {
        Abre_Script(view, file, link.prefix);
    }
}

void DownloadFile(TVisor_VarnoGPS& view, const DString& page, const DString& address) {
    // Other addresses aren't fetched and end here, as does a failed or cancelled download.
    TStringNomFitx file = IsWebAddress(address.View()) ? Fetch(address) : TStringNomFitx();
    if (!file.strlen()) return;
    const bool script = file.es_extension("vgs") || file.es_extension("VarnoScript");
    // Scripts stay temporary and are only run; other files are kept before they are opened.
    if (!script) KeepDownload(file);
    // The link now names a local file, so NeedsTrust no longer exempts it as a file from the web.
    Follow(view, page, {script ? WebLink::ScriptFile : WebLink::File, file});
}

// Questions and downloads don't run within the browser's call, and the panel may be gone by then. While one
// is under way the page starts no other.
void RunLater(TVisor_VarnoGPS& view, const DString& page,
              const std::function<void(TVisor_VarnoGPS&, const DString&)>& work) {
    // The page is copied, as the panel that named it may close before this runs. The view must
    // outlive it.
    view.Post([&view, page, work] {
        // Static, so it holds for all panels. A question or a download lets other events in, and a
        // request that comes meanwhile is dropped, not queued.
        static bool busy = false;
        if (busy) return;
        const Meanwhile noOther(busy, true);
        work(view, page);
    });
}

}  // namespace

void TCFrame_Web_Navigator::Start_Web_Navigator(TGestorFormsPpal& frames, TVisor_VarnoGPS& view,
                                                const char* wanted) {
    // An empty address closes the panel.
    if (!*wanted) {
        if (auto* panel = frames.Find<TCFrame_Web_Navigator>()) panel->CloseFrame8_delay();
        return;
    }
    TStringNomFitx page = wanted;
    DString error;
    ParseVarnoScript(view, page, error) ? Show(frames, view, page) : view.ShowError(error);
}

void TCFrame_Web_Navigator::ShowLinkedPage(TGestorFormsPpal& frames, TVisor_VarnoGPS& view,
                                           const char* address) {
    const TStringNomFitx page = WholeAddress(address);
    // Linked pages may only be shown. What would run something is refused here, without a
    // question.
    if (!NeedsTrust(WebLink::Read(PageAddress(page), ""))) return Show(frames, view, page);
    // "%s isn't started from a workspace or a..."
    view.ShowError(WithName(PtrIdiomaDef->DudazUZI[20806], page.SubString(0, kMostShown)));
}

void TCFrame_Web_Navigator::Show(TGestorFormsPpal& frames, TVisor_VarnoGPS& view,
                                 const TStringNomFitx& page) {
    auto* panel = frames.Find<TCFrame_Web_Navigator>();
    // A menu or script may also name something to run. No page asks for it, so kNoPage stands for
    // one in the check of trust.
    if (const WebLink link = WebLink::Read(PageAddress(page), ""); link.kind != WebLink::Page) {
        RunLater(view, kNoPage, [link](TVisor_VarnoGPS& v, const DString& none) { Follow(v, none, link); });
    } else if (!Module()) {
        RegistraComun("Can't open web browser, please reinstall the application");
        // Without the module, web pages still open in the external browser.
        if (IsWebAddress(page.View())) Click_Command_Archivo_Abrir_Web_Externo(page);
    } else if (panel || frames.Muestra_Frame(panel = new TCFrame_Web_Navigator(view), CMD_WebBrowser)) {
        panel->Init(page);
    }
}

bool TCFrame_Web_Navigator::ParseVarnoScript(TVisor_VarnoGPS& view, TStringNomFitx& page, DString& error) {
    page.Arregla_dir_carac();
    // Only pages in the data folder can be templates; for others completing the address is enough.
    if (!page.View().starts_with(kDataMacro)) {
        page = WholeAddress(page);
        return true;
    }
    static bool doItOnceWebCopy = false;
    // The pages supplied with the program are copied once per run. The flag is set before the
    // folder is made, so a failure isn't tried again.
    if (DString ignored; !std::exchange(doItOnceWebCopy, true) && TFitxUtils::Crea_Carpeta(WebFolder()))
        TFitxUtils::Copy_Carpeta(ShippedPages(), WebFolder(), ignored, true);
    page.Sustituye(kDataMacro, WebFolder().npath());

    const int query = page.strchr('?');
    const TStringNomFitx file = query < 0 ? DString(page) : page.SubString(0, query);
    if (!file.es_extension("hvgs")) {
        // The query is put back after the file has become an address, so that its "?" isn't taken
        // as part of the path.
        page = PageAddress(file) << (query < 0 ? DString() : page.SubString(query));
        return true;
    }
    // The query becomes statements to run before the template: "a=1&b=2" gives "a=1;b=2;".
    DString prefix = query < 0 ? DString() : page.SubString(query + 1) << ";";
    prefix.Sustituye("&", ";");
    TStringNomFitx filled = file;
    // The filled page is written beside its template, with the extension html, and that is what
    // gets shown.
    filled.Cambia_Ext("html");
    page = PageAddress(filled);
    return view.Tool<TVarnoScriptHtml>().Parse(file, prefix, filled, error);
}

TCFrame_Web_Navigator::~TCFrame_Web_Navigator() {
    // Emptied first, so that an event during the destruction finds no browser.
    if (wxWindow* web = std::exchange(web_, nullptr)) web->Destroy();
}

void TCFrame_Web_Navigator::Construct() {
    // May be called again without making a second browser. Without the module web_ stays null,
    // which Init and OnSize test.
    if (web_ || !Module()) return;
    WebViewEvents events;
    events.navigating = [this](const std::string& address, const std::string& target) {
        return BeforeNavigate(address.c_str(), target.c_str());
    };
    events.shown = [this](const std::string& address) { shown_ = address.c_str(); };
    events.download = [this](const std::string& address) {
        Later([address](TVisor_VarnoGPS& view, const DString& page) {
            DownloadFile(view, page, address.c_str());
        });
    };
    events.failed = [this] {
        // Only the first failure after Init shows the error page. Should that fail as well, false
        // ends it instead of loading it again and again.
        if (!std::exchange(firstFailure_, false)) return false;
        // Put off, so that the new page isn't loaded from within the browser's own call.
        wxPanel::CallAfter([this] { ErrorWebPage(); });
        return true;
    };
    // Holds the view and not the panel, which may have been closed when the printer is done.
    events.printed = [&view = view_](bool done) {
        // "The page has been printed."
        if (done) return view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Printer[21909], true);
        // "The printer reported an error."
        view.Post([&view] { view.ShowError(PtrIdiomaDef->Printer[21905]); });
    };
    web_ = Module()->create(static_cast<wxPanel*>(this), events);
}

void TCFrame_Web_Navigator::Init(const DString& page) {
    if (!web_) return;
    // Set before loading, as the failure may be reported at once.
    firstFailure_ = true;
    const DString address = PageAddress(page);
    if (!IsTrustedPage(address)) shown_ = address;  // trust begins only when the old page is gone
    // The proxy has to be known before the first request.
    Module()->useProxy(web_, ProxyAddress().c_str());
    Module()->load(web_, address);
    OnSize();
}

void TCFrame_Web_Navigator::Later(std::function<void(TVisor_VarnoGPS&, const DString&)> work) {
    // Passes the page shown at the moment of the request; another may be open when the work runs.
    RunLater(view_, shown_, work);
}

bool TCFrame_Web_Navigator::BeforeNavigate(const DString& address, const DString& target) {
    // True stops the browser from going there, because the link is carried out by Follow. False
    // lets it load an ordinary page.
    const WebLink link = WebLink::Read(address, target);
    if (link.kind == WebLink::Page) {
        // Trust ends on the way out already: the stranger may redirect to a script.
        if (IsWebAddress(address.View()) && IsTrustedPage(shown_)) shown_ = address;
        return false;
    }
    Later([link](TVisor_VarnoGPS& view, const DString& page) { Follow(view, page, link); });
    return true;
}

void TCFrame_Web_Navigator::ErrorWebPage() {
    const char* name =
        Config->General.num_idioma == kSpanish ? "noinetplugin_es.html" : "noinetplugin_uk.html";
    TStringNomFitx file = WebFolder() << name;
    // The copy in the web folder may be missing; the supplied page then serves.
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) file = ShippedPages() << name;
    Module()->load(web_, PageAddress(file));
}

void TCFrame_Web_Navigator::OnSize() {
    if (web_) web_->SetSize(wxPanel::GetClientRect());
}

// A sheet to print goes when its track has changed: it would be printed as it was.
void TCFrame_Web_Navigator::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    const PrintedTrack& printed = view_.Tool<PrintedTrack>();
    // The address is compared too, so that a panel showing some other page stays open.
    if (printed.HasChanged() && shown_ == PageAddress(printed.page)) CloseFrame8_delay();
}

void TCFrame_Web_Navigator::GetTitle(DString& title) { title = PtrIdiomaDef->Menu[211]; }  // "Web page"

int TCFrame_Web_Navigator::GetDefaultPos() {
    constexpr int kRightBelow = 3;
    return kRightBelow;
}

bool TCFrame_Web_Navigator::CanClose() { return Config->Vistas.Can_Close_Web_Frame; }
