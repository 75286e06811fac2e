// The commands of the online services, and what those ask of the view.
#include "StorageElements/TListStorageElements.h"
#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "base/threads/TThreadZKV.h"
#include "dialogs/maps/TForm_DescargadorMapasInternet.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "online/cloud/CloudAccount.h"
#include "online/friends/TFriends.h"
#include "online/remote/TRemoteData.h"
#include "online/social/TFacebookElem.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/commands/CommandRow.h"
#include "view/commands/DeviceCommands.h"
#include "view/commands/FileCommands.h"
#include "view/commands/Web.h"
#include "view/online/OnlineParts.h"

// The area is only asked for when the 2D view isn't empty, so it counts only if the answer is
// true.
bool TVisor_VarnoGPSwx::VisibleArea(TRectCoord& area) { return !Visor2DVacio() && Obten_Rect_Pantalla(area); }

// May be called from any thread. Off the main thread it posts a call to itself, which then takes
// the first branch. The list is copied into that call, since the caller's own may be gone by the
// time it runs.
void TVisor_VarnoGPSwx::OpenDownloads(const VectorS<TStringNomFitx>& files) {
    if (TThreadZKV::InMainThreadNow())
        Abre_Archivos(files, nullptr, OPEN_MakeVisible, TA_None, "/mayrun /fromweb");
    else
        Post([this, files] { OpenDownloads(files); });
}

// In the user's browser: the question that follows locks the program's own panel.
void TVisor_VarnoGPSwx::ShowWebPage(const char* address) { Click_Command_Archivo_Abrir_Web_Externo(address); }

// Neither the pointer nor the kind is checked: the document must have its OBJ_Remote collection,
// and that must be a TRemoteData.
TRemoteData& RemoteData(TVisor_VarnoGPS& view) {
    return static_cast<TRemoteData&>(*view.Datos().Collection(OBJ_Remote));
}

namespace {

void Descarga_Mapa_Internet(TVisor_VarnoGPS& view, TMapasInternet kind) {
    TRectCoord area;
    TStringNomFitx file;
    // The order matters: the form gets the area on the screen, so it isn't opened when the view
    // has none. When it is cancelled, nothing is registered or opened.
    if (!view.Obten_Rect_Pantalla(area) || !TForm_DescargadorMapasInternet().Ejecuta(kind, area, file))
        return;
    // The new file is entered in the map index first and then opened as any other file.
    view.Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(file, false);
    view.Abre_Archivo(file);
}

void SendToCloudStorage(CommandCall& call) {
    TStringNomFitx name = DString(call.param).GetParam("/fitx=", "!@");
    // A file named in the parameter wins; the element is only asked for one when the parameter
    // gives none.
    if (!name.strlen() && call.element) name = FileToSend(call.view, *call.element);
    OnlineHost* host = OnlineHost::Of(&call.view);
    DString error;
    // Without a file or a host it ends quietly; an error is shown only when the sending itself
    // fails.
    if (!name.strlen() || !host) return;
    if (!RemoteData(call.view).client.Cloud().SendFile(*host, name, error)) return call.view.ShowError(error);
    // "%s was sent to your cloud storage."
    ShowMessage(WithName(PtrIdiomaDef->Menu[40051], name.nom_fitx_ext()), MB_Information);
}

// A parameter is enough, even without an element. Otherwise it takes a single element that
// GetPersistentElem answers for, so a multiple selection alone leaves the command grey.
CommandState WithFile(const CommandCall& call) {
    const bool isOne = call.element && call.element->Tipo() != OBJ_Multiple;
    return {*call.param || (isOne && call.element->GetPersistentElem())};
}

// For a device they are copied to it; without a download, those of the last one.
void DownloadSpeedCameras(CommandCall& call) {
    // Held until the function returns, so it covers the questions, the download and the copying.
    const TListStorageElements::Busy busy(Devices(call.view));
    // Null when there is no element or it is another kind; then the cameras are downloaded but
    // copied nowhere.
    auto* const device = dynamic_cast<TStorageElementDruvel_Pocket*>(call.element);
    const char* const copyLast = PtrIdiomaDef->Menu[22607];  // "Copy those of the last download to the..."
    // Yes downloads, and a failure ends here, before anything is copied. No leads to the second
    // question, but only with a device; a yes to that skips the download and goes straight to the
    // copying.
    if (AskYesNo(PtrIdiomaDef->Menu[1141])) {                // "Download the speed cameras?"
        if (DString error; !RemoteData(call.view).DownloadRadars(error)) return call.view.ShowError(error);
        call.view.Datos().Abre_BalizasPoi();
    } else if (!device || !AskYesNo(copyLast)) {
        return;
    }
    if (device) device->Download_Remote_Radars();
}

void Click_Command_Facebook_Page(CommandCall& call) {
    // The account belongs to the view and not to this function, because the properties panel gets
    // its address and may use it after the return.
    TFacebookElem& account = call.view.Tool<TFacebookElem>();
    TFriends& friends = TFriends::Of(call.view.Datos());
    account.picture = friends.GetDibStatus0();
    account.userName = friends.own.socialName;
    // Emptied at each opening, so that the text of the last time doesn't come back.
    account.message = "";
    call.view.Muestra_Propiedades(&account, true);
}

// Serves two rows: the id makes the argument true for signing in and false for signing out.
void Click_Command_Facebook_Login(CommandCall& call) {
    if (DString error; !call.view.Tool<TFacebookElem>().Login(call.id == CMD_SignInToSocialNetwork, error))
        call.view.ShowError(error);
}

void Click_Command_Facebook_ScreenshotWall(CommandCall& call) {
    if (DString error; !call.view.Tool<TFacebookElem>().SendToMyWall("Test Wall-1", error))
        call.view.ShowError(error);
}

void Click_Command_Facebook_Places(CommandCall& call) {
    if (DString error; !call.view.Tool<TFacebookElem>().GetNearPlaces(error)) call.view.ShowError(error);
}

}  // namespace

// Both elevation rows share one function and differ in the kind of map. One arc second of latitude
// is about 31 m on the ground and three are about 93 m, hence the 30 and 100 in their names.
CommandRows OnlineCommands() {
    return {
        {CMD_DownloadElevations30M, TABLE_Desktop,
         [](CommandCall& call) { Descarga_Mapa_Internet(call.view, MAPS_Srtm1); }, WithMap},
        {CMD_DownloadElevations100M, TABLE_Desktop,
         [](CommandCall& call) { Descarga_Mapa_Internet(call.view, MAPS_Srtm3); }, WithMap},
        {CMD_SendToCloudStorage, TABLE_AnyElement, SendToCloudStorage, WithFile},
        {CMD_DownloadSpeedCameras, TABLE_AnyElement, DownloadSpeedCameras},
        {CMD_SocialNetworkPage, TABLE_Global, Click_Command_Facebook_Page},
        {CMD_SignInToSocialNetwork, TABLE_Global, Click_Command_Facebook_Login},
        {CMD_SignOutOfSocialNetwork, TABLE_Global, Click_Command_Facebook_Login},
        {CMD_PostPictureOfView, TABLE_Global, Click_Command_Facebook_ScreenshotWall},
        {CMD_PlacesOfSocialNetwork, TABLE_Global, Click_Command_Facebook_Places},
    };
}
