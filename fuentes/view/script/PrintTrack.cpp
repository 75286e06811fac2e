// Printing a track: a template is filled, and shown as a page.
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "online/WebLinks.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"
#include "view/script/PrintedTrack.h"
#include "view/script/TVarnoScriptHtml.h"

namespace {

// The user's own, or else the program's.
TStringNomFitx TemplateFolder(const DString& name) {
    // Only the folder's existence is tested, so a user's folder replaces the program's as a whole;
    // files are not mixed from both.
    const TStringNomFitx own = TStringNomFitx(TStringNomFitx::Ret_Path_AppData()) << "templates/" << name;
    if (TFitxUtils::Verifica_Existencia_Carpeta(own)) return own;
    return TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << "templates/" << name;
}

void Click_Command_Popup_Vuelos_Print(CommandCall& call) {
    if (!call.element || call.element->Tipo() != OBJ_Track) return;
    const DString name = PlainFileName(Config->Tracks.HTML_Print_Template.d_str().View());
    const TStringNomFitx source = TemplateFolder(name),
                         folder = TStringNomFitx(TStringNomFitx::GetCachePath()) << "print";
    const TStringNomFitx page = TStringNomFitx(folder) << "track.html";
    DString error;
    TFitxUtils::Crea_Carpeta(folder);
    // For a template named "plain", plain/plain.htm is filled and written as print/track.html. The
    // template's folder is copied beside it only if that worked, so files the page names by
    // relative path are found.
    if (TVarnoScriptHtml(call.view).Parse(TStringNomFitx(source) << (DString(name) << ".htm"),
                                          TVarnoScriptHtml::Naming("track", *call.element), page, error) &&
        TFitxUtils::Copy_Carpeta(source, folder, error, true)) {
        // The version is kept for HasChanged to compare. The cast relies on the OBJ_Track test at
        // the top.
        call.view.Tool<PrintedTrack>() = {page, call.element, static_cast<TVolGPS*>(call.element)->Version()};
        call.view.Start_Web_Navigator(page);
    } else if (error.strlen()) {
        ShowMessage(error, MB_Error);
    }
}

}  // namespace

// False when the track no longer exists, as the reference then gives null. Otherwise a stored
// version 7 against a present 8 means the sheet is out of date.
bool PrintedTrack::HasChanged() const {
    const auto* now = static_cast<const TVolGPS*>(static_cast<TElementoGPS*>(track));
    return now && !now->en_vivo && now->Version() != version;
}

CommandRows PrintTrackCommands() {
    return {{CMD_PrintTrack, TABLE_AnyElement, Click_Command_Popup_Vuelos_Print, OnKind(OBJ_Track)}};
}
