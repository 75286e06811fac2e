/*
 * Opens, shows and closes photos, places them by a track, and makes waypoints from those that
 * carry a position. The handlers at the top are reached through the rows at the end, while
 * SavePhotosOrGiveUp and PlacePhotos can also be called from elsewhere. The photos live in one
 * collection of the document, which the handlers fetch anew through PhotosOf. Whatever closes all
 * of them asks about changes first, and placing them notes the old positions beforehand so that it
 * can be undone.
 */
#include "view/commands/PhotoCommands.h"

#include <wx/stdpaths.h>

#include "charts/photos/TCjtoFotos.h"
#include "dialogs/SelectDirectory.h"
#include "dialogs/TForm_Guardar_Todo.h"
#include "dialogs/photos/TForm_wizard_fotos.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/attachments/Attachments.h"
#include "view/commands/Edits.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizas.h"

namespace {

TCjtoFotos& PhotosOf(const CommandCall& call) { return TCjtoFotos::Of(call.view.Datos()); }

CommandState WithPhotos(const CommandCall& call) { return {PhotosOf(call).TieneHijos()}; }

// Where the user was last, or his pictures: the settings name the waypoints' folder until he names another.
DString FolderOfPhotos() {
    DialogFormats dialog;
    Obten_Strings_Tipo(TA_Fotos, false, {}, dialog);
    // The waypoints' folder stands for "none chosen yet", so finding it here leads to the user's
    // pictures instead.
    const bool chosen = dialog.carpeta != DString(Config->GetDirWpts(true));
    return chosen ? dialog.carpeta
                  : DString(wxStandardPaths::Get().GetUserDir(wxStandardPaths::Dir_Pictures));
}

// The parameter, or else the user's choice. Empty: he has cancelled.
TStringNomFitx ChosenFolder(const CommandCall& call) {
    DString folder = call.param;
    if (folder.strlen()) return folder;
    // "Choose a photo folder"
    if (!SelectDirectory(nullptr, PtrIdiomaDef->Fotos[21], folder, FolderOfPhotos())) return {};
    // Only a folder picked in the dialog is remembered, and FolderOfPhotos proposes it the next
    // time. One that came as a parameter has already been returned above.
    Set_Dir_Usuario(TA_Fotos, TStringNomFitx(folder).npath());
    return folder;
}

// Does nothing when the window has no photo panel or already shows this folder. Null asks for the
// panel without a particular folder.
void ShowList(TVisor_VarnoGPS& view, TElementoGPS* folder) {
    if (view.Window().onMuestraFrFotos && !view.isFrameOn(CMD_Photos, nullptr, folder))
        view.Window().onMuestraFrFotos(folder);
}

void Click_Command_Fotos_Abrir_Carpeta(CommandCall& call) {
    const TStringNomFitx folder = ChosenFolder(call);
    if (folder.strlen()) call.made = call.view.Abre_Archivo(folder, nullptr, nullptr, OPEN_MakeVisible);
    // A folder that couldn't be opened must not get into the list of recent files, nor bring up
    // the panel.
    if (!call.made) return;
    Nuevo_Archivo_Recent(folder, OBJ_PhotoFolder, TA_Fotos);
    ShowList(call.view, call.made);
}

void Click_Command_Fotos_Abrir_Foto(CommandCall& call) {
    DString title;
    NomComanda(CMD_OpenPhotos, title);
    if (call.view.FileOpen(call.param, TA_Fotos, title)) ShowList(call.view, nullptr);
}

void Click_Command_Fotos_Cerrar_Todo(CommandCall& call) {
    // Comes before any change, so giving up leaves all photos open.
    if (!SavePhotosOrGiveUp(PhotosOf(call))) return;
    // The references have to go before the collection is emptied, or the view would still refer to
    // photos that are gone.
    call.view.Cancela_Referencias_A(&PhotosOf(call), true);
    PhotosOf(call).Vacia();
    call.view.Modificado_Objetos(false, nullptr);
}

void Click_Command_Popup_Fotos_Cerrar_Carpeta(CommandCall& call) {
    if (call.element && call.element->Tipo() == OBJ_PhotoFolder) call.view.CloseFile(*call.element);
}

void Click_Command_Popup_Fotos_Ver(CommandCall& call) {
    DString error;
    // Reads the element without a null test, unlike the closing command above, so it must be run
    // with one.
    if (call.element->Tipo() == OBJ_Photo)
        Ejecuta_Visor_Fotos_Contenedor(call.view, call.element, call.element->nombre, error);
    call.view.ShowError(error);
}

// What is selected, or the one that it belongs to; null: neither.
template <class T>
T* Selected(TElementoGPS* selection) {
    if (auto* several = dynamic_cast<TElementoGPSMultipleProps*>(selection)) {
        VectorP<T> found(10, 10, false);
        for (TElementoGPS& e : several->elems)
            if (T* const one = Selected<T>(&e)) found.Anyade(one);
        // Counts only when the selection leads to exactly one. A track and a folder selected
        // together give the track for TVolGPS and the folder for TFotos, but two different tracks
        // give null, as nothing says which is meant.
        return found.Numero() == 1 ? &found[0] : nullptr;
    }
    // Starts with the selection itself and then climbs through its parents, so something inside a
    // track finds that track. A null selection skips the loop.
    for (; selection; selection = selection->GetPadre())
        if (T* const found = dynamic_cast<T*>(selection)) return found;
    return nullptr;
}

void Click_Command_Fotos_Asistente_Foto_Track(CommandCall& call) {
    const auto& texts = PtrIdiomaDef->Fotos;
    std::vector<TFotos*> groups = PhotosOf(call).Groups();
    TVecVuelos& tracks = call.view.Datos().Tracks();
    auto* track = Selected<TVolGPS>(call.element);
    auto* folder = Selected<TFotos>(call.element);
    // A photo whose parents include no folder is looked up in the collection instead.
    if (auto* photo = Selected<TFoto>(call.element); photo && !folder)
        folder = PhotosOf(call).GroupOf(*photo);
    // "No photo folder is open. Open one now?"
    if (groups.empty() && ShowMessage(texts[28], MB_OkCancel) == ANSWER_Ok) {
        call.view.Ejecuta_Comanda(CMD_OpenPhotoFolder);
        // The list was fetched before the command ran and doesn't know the new folder, so it is
        // fetched again.
        groups = PhotosOf(call).Groups();
    }
    if (groups.empty()) return;
    // Checked before offering to open a track: several candidates with none selected can't be
    // resolved. With two folders open, one track and nothing selected, it ends here.
    if ((!folder && groups.size() > 1) || (!track && tracks.Numero() > 1))
        return void(ShowMessage(texts[24], MB_Error));  // "Several tracks or photo folders are open...."
    // "No track is open. Open one now?"
    if (!tracks.Numero() && ShowMessage(texts[29], MB_OkCancel) == ANSWER_Ok)
        call.view.Ejecuta_Comanda(CMD_OpenTracks);
    // Repeated after the questions, since a track may just have been opened. If that brought in
    // several, none is taken and the function ends without placing anything.
    if (!track && tracks.Numero() == 1) track = &*tracks.begin();
    if (!folder && groups.size() == 1) folder = groups[0];
    if (!track || !folder) return;
    PlacePhotos(call.view, *track, *folder);
}

void Click_Command_Waypoints_Import_JPGs(CommandCall& call) {
    const TStringNomFitx folder = ChosenFolder(call);
    if (!folder.strlen()) return;
    std::unique_ptr<TBalizas> file = WaypointsOfPhotoFiles(folder);
    // "No photo of this folder has a position."
    if (!file->Numero()) return void(ShowMessage(PtrIdiomaDef->Fotos[21704], MB_Information));
    // The ownership passes on here; on the earlier return the empty file is freed by its pointer.
    call.made = AddNewFile(call.view, std::move(file));
    if (call.made) call.view.Ejecuta_Comanda_Obj(CMD_ZoomToElement, call.made);
}

}  // namespace

bool SavePhotosOrGiveUp(TElementoGPS& folderOrAll) {
    VectorP<TElementoGPS> changed(10, 10, false);
    // Takes one folder or the whole collection; for another kind of element the list stays empty
    // and the answer is true without a question.
    if (auto* folder = dynamic_cast<TFotos*>(&folderOrAll)) folder->Obten_Modificados(changed);
    if (auto* all = dynamic_cast<TCjtoFotos*>(&folderOrAll)) all->Obten_Modificados(changed);
    if (changed.Numero() && !TForm_Guardar_Todo().Ejecuta(changed, true)) return false;
    // True when nothing had changed or the saving worked. A failed saving answers false, just as
    // cancelling does, so the caller keeps the photos open.
    return !changed.Numero() || ElemsIO.Guarda_Elementos(changed, false);
}

void PlacePhotos(TVisor_VarnoGPS& view, TVolGPS& track, TElementoGPS& photoOrFolder) {
    auto* const one = dynamic_cast<TFoto*>(&photoOrFolder);
    auto* const folder = dynamic_cast<TFotos*>(&photoOrFolder);
    TElementoGPSMultipleProps changing;
    changing.elems.Anyade(&track);
    // Each photo is noted with its position from before the wizard. It is held by a reference that
    // can turn null, so undoing later skips a photo that no longer exists.
    std::vector<std::pair<RefElemento, TPuntoCoord>> places;
    const auto note = [&](TFoto& photo) {
        changing.elems.Anyade(&photo);
        places.emplace_back(&photo, photo.position);
    };
    if (one) note(*one);
    if (folder)
        for (const auto& photo : folder->Photos()) note(*photo);
    // Copies the list, because the undo step outlives this function. It must therefore be made
    // after the photos are noted and before the wizard moves them.
    const auto putBack = [places] {
        for (auto [photo, place] : places)
            if (photo) photo->Desplaza_a(place, -1, DESPL_Normal);
    };
    view.Tool<Removals>().Finish();
    TUndoEditElementoGPS& undo = view.Datos().undo;
    // Stays in force to the end of the function, and so spans the undo step, the wizard and the
    // final update.
    const CompleteEdit complete(undo, changing);
    // Put on the undo list before the wizard runs, since the track's old state can't be recorded
    // afterwards.
    bool remembered = undo.Empila(track, TUndoEditElementoGPS::MODIFIES, false);
    TForm_wizard_fotos wizard;
    if (one) wizard.Wizard_Importar_Coords_Track_a_Foto(track, *one);
    if (folder) wizard.Wizard_Importar_Coords_Track_a_Fotos(track, *folder);
    // When no photo was attached, the step for the track is taken back. If that succeeds,
    // remembered becomes false, so that RememberHow doesn't count on a step that is gone.
    if (remembered && !wizard.Done().attached) remembered = !undo.UndoCancel(track);
    if (wizard.Done().placed)
        RememberHow(view, photoOrFolder, putBack, places.size() * sizeof places[0], remembered);
    view.Modificado_Objetos(false, nullptr);
}

// The two rows for closing share one handler, so both close all photos; a single folder is closed
// by the row for OBJ_PhotoFolder.
CommandRows PhotoCommands() {
    return {
        {CMD_OpenPhotoFolder, TABLE_Desktop, Click_Command_Fotos_Abrir_Carpeta},
        {CMD_OpenPhotos, TABLE_Desktop, Click_Command_Fotos_Abrir_Foto},
        {CMD_PlacePhotosByTrack, TABLE_Desktop, Click_Command_Fotos_Asistente_Foto_Track},
        {CMD_ImportGeotaggedPhotos, TABLE_Desktop, Click_Command_Waypoints_Import_JPGs},
        {CMD_ClosePhotos, TABLE_Desktop, Click_Command_Fotos_Cerrar_Todo, WithPhotos},
        {CMD_ClosePhotoFolder, TABLE_Desktop, Click_Command_Fotos_Cerrar_Todo, WithPhotos},
        {CMD_CloseThisPhotoFolder, TABLE_AnyElement, Click_Command_Popup_Fotos_Cerrar_Carpeta,
         OnKind(OBJ_PhotoFolder)},
        {CMD_ShowPhoto, TABLE_Element, Click_Command_Popup_Fotos_Ver, OnKind(OBJ_Photo)},
    };
}
