/*
 * Opens web addresses and links, and downloads pages or files behind a wait window. Commands get
 * their address from the parameter or by asking, then go to the built-in navigator or the user's
 * browser. OpenLink sorts an element's link by scheme and then by file kind. Both download
 * functions pack their arguments into one request, which func_leer_url carries out, as a slow
 * process or directly on a worker's thread.
 */
#include "view/commands/Web.h"

#include "base/System.h"
#include "base/UrlSchemes.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/FetchedFiles.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "frames/shell/MainWindow.h"
#include "frames/web/TCFrame_Web_Navigator.h"
#include "net/TInternetZKV.h"
#include "online/WebLinks.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/attachments/Attachments.h"
#include "view/commands/CommandRow.h"

namespace {

// Only borrows what it points to, so the caller's address, text and file must last until the
// download is over. A null `file` means that the page goes into `text`.
struct Download {
    const DString& address;
    DString* text;  // the page, or the name that the server suggests for the file
    const TStringNomFitx* file;
};

bool func_leer_url(void* request, DString& error, TMonitorProc* monitor) {
    const Download& download = *static_cast<Download*>(request);
    TInternetZKV client;
    // Without a file `text` is dereferenced and must be set; with one it may be null, when nobody
    // wants the suggested name.
    if (!download.file) return client.DescargaHTTP_ZKV_Str(download.address, *download.text, error, monitor);
    return client.DescargaHTTP_ZKV_File(download.address, *download.file, error, monitor, download.text,
                                        nullptr, true);
}

// With the address that the menu, the button or the script names, or else the user.
CommandHandler WithAddress(void (*open)(TVisor_VarnoGPS&, const char* address)) {
    return [open](CommandCall& call) {
        if (*call.param) return open(call.view, call.param);
        // The answer arrives in a callback, so that captures the view and the function, not
        // `call`. An empty answer opens nothing.
        call.view.Tool<PendingDialogs>().AskText(
            PtrIdiomaDef->Menu[21614], "",
            [&view = call.view, open](const DString& address) {  // "Web address:"
                if (address.strlen()) open(view, address);
            });
    };
}

void Click_Command_Archivo_Abrir_Web(TVisor_VarnoGPS& view, const char* address) {
    view.Start_Web_Navigator(address);
}

bool IsShownOrPlayed(TTipoObjetoGPS kind) {
    return kind == OBJ_TextFile || kind == OBJ_Sound || kind == OBJ_Video;
}

}  // namespace

void KeepDownload(TStringNomFitx& file) {
    TStringNomFitx kept = "$(VarnoGPSDownloads)";
    Config->Decodifica_MacrosVarnoGPS(kept);
    TFitxUtils::Verifica_Existencia_Carpeta(kept, true);
    kept << "/" << file.nom_fitx_ext();
    // `file` changes only if the move succeeds; after a failure it still names the place where the
    // download is.
    if (PutBeside(file, kept)) file = kept;
}

DString WithWebScheme(const char* address) { return DString(HasScheme(address) ? "" : "http://") << address; }

void OpenLink(TVisor_VarnoGPS& view, const DString& address) {
    // The scheme is put in small letters first, because the tests below compare exactly: "HTTP:"
    // would otherwise miss the web branch. That branch comes before the file kinds, so a web link
    // ending in the extension of a known file is still shown as a page.
    const DString link = WithSmallScheme(address);
    const TStringNomFitx file = IsFileAddress(link.View()) ? PathOf(link) : link;
    const TTipoObjetoGPS kind = TipoExtension(file);
    if (link.View().starts_with("mailto:"))
        Click_Command_Archivo_Abrir_Web_Externo(PlainMail(link));
    else if (link.View().starts_with("http") || kind == OBJ_None)
        MainWindow ? TCFrame_Web_Navigator::ShowLinkedPage(MainWindow->Frames(), view, link)
                   : Click_Command_Archivo_Abrir_Web_Externo(link);
    else if (IsShownOrPlayed(KindByContent(file, kind))) {
        // A failure with an empty error text stays silent.
        if (DString error; !Ejecuta_Adjunto(view, nullptr, file, RUN_Asked, error) && error.strlen())
            ShowMessage(error, MB_Error);
    } else
        view.Abre_Archivo(file, nullptr, "/passive", OPEN_MakeVisible);
}

void Click_Command_Archivo_Abrir_Web_Externo(const char* address) {
    if (!address || !*address) return;
    if (!IsFileAddress(address)) return void(Mac_ExecuteTask(nullptr, WithWebScheme(address), false));
    if (DString error; !Ejecuta_Archivo_Externo(PathOf(address), error)) ShowMessage(error, MB_Error);
}

DString GetWWWServer() { return TConfig::ServidorWeb(); }

bool DownloadInternetUrl_File_Dialog(const DString& address, const TStringNomFitx& file, const char* title,
                                     DString* suggestedName, DString* error, TMonitorProc* monitor) {
    Download download{address, suggestedName, &file};
    // A worker needs to bring both error and monitor to run directly, with no window or message.
    // With only one of them, or on the main thread, it takes the slow process below.
    if (!TThreadZKV::InMainThreadNow() && error && monitor) return func_leer_url(&download, *error, monitor);
    DString own;
    if (!error) error = &own;
    const bool done =
        Ejecuta_Proceso_Lento(func_leer_url, &download, *error, title, PtrIdiomaDef->ProgramName());
    // Shown even if the caller passed `error`, unlike in the text version below.
    if (!done) ShowMessage(*error, MB_Error);
    return done;
}

bool DownloadInternetUrl_String_Dialog(const DString& address, DString& text, const char* title,
                                       DString* error) {
    Download download{address, &text, nullptr};
    DString reason;
    if (Ejecuta_Proceso_Lento(func_leer_url, &download, reason, title, PtrIdiomaDef->ProgramName()))
        return true;
    if (error)
        *error = reason;
    else
        ShowMessage(reason, MB_Error);
    return false;
}

CommandRows WebCommands() {
    return {
        {CMD_OpenWebPage, TABLE_Desktop, WithAddress(Click_Command_Archivo_Abrir_Web)},
        {CMD_WebBrowser, TABLE_Global, WithAddress(Click_Command_Archivo_Abrir_Web)},
        {CMD_OpenWebPageInBrowser, TABLE_Desktop, WithAddress([](TVisor_VarnoGPS&, const char* address) {
             Click_Command_Archivo_Abrir_Web_Externo(address);
         })},
    };
}
