// The commands that a list runs itself.
#include "base/Meanwhile.h"
#include "base/System.h"
#include "commands/Commands.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "frames/lists/TFrame_Buscar_String.h"
#include "frames/lists/TFrame_Lista_Elementos.h"
#include "frames/lists/TFrame_Listas.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "tracks/TVolGPS.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/commands/Edits.h"

#include "waypoints/TBalizas.h"

namespace {

bool IsOneOf(int command, std::initializer_list<int> commands) {
    return std::ranges::count(commands, command);
}

// These work on the selection of the view, so one that the list still holds back has to be handed
// over before they run.
bool ActsOnSelection(int command) {
    return IsOneOf(command, {CMD_Copy, CMD_Cut, CMD_Delete, CMD_DeleteWaypoint, CMD_DeleteSelectedPoints,
                             CMD_RemoveFromOpenData, CMD_ZoomToElement, CMD_JoinTracks, CMD_Properties});
}

}  // namespace

// Some are the list's only while the user works in it.
bool TFrame_Listas::IsOwnCommand(int command) const {
    // These need no focus. Those further down do, and no cell may be in editing, so that the keys
    // for copying and deleting are not taken from the text being edited.
    if (IsOneOf(command, {CMD_ChooseColumns, CMD_FindText, CMD_SaveAsWebPage})) return true;
    if (IsOneOf(command, {CMD_ImportWaypoints, CMD_ExportSelectedWaypoints}))
        return list_.Kind() == LIST_Waypoints;
    if (!HasFocusInside() || table->IsEditing()) return false;
    if (command == CMD_SearchHere) return true;
    // Only a roadbook copies, cuts and deletes by itself. In other lists the answer is false, and
    // Ejecuta_Comanda_Ppal passes the command on to the view.
    return list_.SelCount() && list_.Kind() == LIST_Roadbook &&
           IsOneOf(command, {CMD_Copy, CMD_Cut, CMD_Delete, CMD_DeleteSelectedPoints});
}

// Gives -1 for a command that is not the list's, which differs from one that is visible but
// disabled. In a read-only roadbook with a row selected, Copy is active while Cut is only visible.
int TFrame_Listas::GetCommandState(int command) const {
    if (!list_.Element() || !IsOwnCommand(command)) return -1;
    const bool changes =
        IsOneOf(command, {CMD_ImportWaypoints, CMD_Cut, CMD_Delete, CMD_DeleteSelectedPoints});
    const bool enabled = command == CMD_ChooseColumns             ? list_.PuedeSeleccionarCampos()
                         : command == CMD_ExportSelectedWaypoints ? list_.SelCount() > 0
                                                                  : !changes || !list_.ReadOnly();
    return CommandVisible | (enabled ? CommandActive : 0);
}

// True means that the command belongs to the list, even if it is disabled and nothing was run; the
// caller then must not pass it on.
bool TFrame_Listas::Ejecuta_Comanda(int command) {
    if (list_.HoldsSelectionBack() && ActsOnSelection(command)) list_.ActuSels_PropertyTable_to_Ppal(true);
    const int state = GetCommandState(command);
    if (state < 0 || !(state & CommandActive)) return state >= 0;
    {
        // The braces end the life of `asking` before Follow is called, so Follow finds `asking_`
        // without this command's increment.
        const Meanwhile asking(asking_, asking_ + 1);
        RunOwnCommand(command);
    }
    Follow();
    return true;
}

// What the list doesn't run itself goes to the view, which needs the list's selection first.
// Properties are shown at once, and the rest is posted.
void TFrame_Listas::Ejecuta_Comanda_Ppal(int command) {
    if (!list_.Element() || Ejecuta_Comanda(command)) return;
    if (list_.SelCount()) list_.ActuSels_PropertyTable_to_Ppal(true);
    if (command == CMD_Properties)  // the window would close the panel
        return void(list_.View().Muestra_Propiedades(list_.View().GetObjetoSeleccionado()));
    if (command == CMD_Delete && !list_.View().Obten_Estado_Boton_2(command).enabled) return;  // by key
    list_.View().Post_Ejecuta_Comanda_ObjD(command);
}

void TFrame_Listas::RunOwnCommand(int command) {
    switch (command) {
        case CMD_ChooseColumns:
            return Seleccionar_Campos();
        case CMD_FindText:
        case CMD_SearchHere:
            return Click_Command_EditPol_Buscar_DBF();
        case CMD_SaveAsWebPage:
            return ExportarWEB();
        case CMD_ImportWaypoints:
            return ImportWaypoints();
        case CMD_ExportSelectedWaypoints:
            return ExportWaypoints();
        case CMD_Copy:
            return void(CopyRoadbookRow());
        case CMD_Cut:
            // Cutting deletes just the one row that was copied, and nothing if the copy failed;
            // otherwise waypoints would be lost that the clipboard doesn't hold.
            if (CopyRoadbookRow()) DeleteRoadbookRows(true);
            return;
        // IsOwnCommand lets only CMD_Delete and CMD_DeleteSelectedPoints get this far.
        default:
            return DeleteRoadbookRows(false);
    }
}

// The dialog works on a copy, so cancelling leaves the columns as they are. An open find bar gets
// the new names, because a search tells columns by their position.
void TFrame_Listas::Seleccionar_Campos() {
    TCampos columns = list_.Columns();
    if (!TForm_Seleccion_Campos().Ejecuta(columns, list_.OfferedColumns(), true, false)) return;
    list_.SetColumns(columns);
    if (findBar->Visible) findBar->SetColumns(ColumnNames());
}

void TFrame_Listas::ExportarWEB() {
    TStringNomFitx file;
    if (!AskForWebPage(*list_.Element(), file)) return;
    // The callback has its own copy of the file name, as the local one may be gone when the export
    // ends.
    list_.Exporta_a_Web(file, false, [&view = list_.View(), file](bool saved, const DString& error) {
        saved ? void(Mac_ExecuteTask("", file, false)) : view.ShowError(error);
    });
}

// ---- Waypoints

bool TFrame_Listas::CreaBalizasSelect(TBalizas& file) const {
    // Rows that are not waypoints are skipped. The result is false when nothing was gathered, and
    // ExportWaypoints then doesn't ask for a file.
    list_.selection.ForEach([&](int row) {
        if (const auto* waypoint = dynamic_cast<TBaliza*>(list_.ElementAt(row)))
            file.Anyade(*CopyFor(file, *waypoint).release(), -1, false);
    });
    return file.Numero() > 0;
}

void TFrame_Listas::ExportWaypoints() {
    TBalizas chosen;
    chosen.Set_Default_New_Name();
    if (!CreaBalizasSelect(chosen)) return;
    ElemsIO.Guarda_Elemento_Como(chosen);
}

// The waypoints are read into a separate object first. If that stays empty, as after cancelling,
// the list's element is not touched and no edit begins.
void TFrame_Listas::ImportWaypoints() {
    TBalizas read;
    ElemsIO.Abre_Elemento_Preguntando(read);
    auto* file = dynamic_cast<TBalizas*>(list_.Element());
    if (!file || !read.Numero()) return;
    ChangeElement(list_.View(), *file, [&] {
        file->Anyade(read);
        file->TeModifique();
        return true;
    });
}

// ---- The roadbook. The clipboard holds one row: the first of those selected.

bool TFrame_Listas::CopyRoadbookRow() {
    // A row can only be copied if it is a track point with a waypoint attached, and it is the
    // waypoint that goes to the clipboard.
    const auto* point = dynamic_cast<TPuntVol*>(list_.ElementAt(list_.selection.First()));
    return point && point->Baliza() && list_.View().Tool<TClipboardObjsVarno>().Copy(*point->Baliza(), "");
}

void TFrame_Listas::DeleteRoadbookRows(bool onlyCopied) {
    // The cast relies on the kind being LIST_Roadbook, which KindOfList gives for tracks alone.
    auto& track = static_cast<TVolGPS&>(*list_.Element());
    std::vector<int> points;
    // The points are noted before the edit, so that the loop inside it depends on neither rows nor
    // selection. At least one row must be selected, as IsOwnCommand has checked, or resize(1)
    // would make up a point 0.
    list_.selection.ForEach([&](int row) { points.push_back(track.Indice_Subobjeto(list_.ElementAt(row))); });
    if (onlyCopied) points.resize(1);
    ChangeElement(list_.View(), track, [&] {
        // Only the attachment goes. The point stays in the track, so the indexes noted remain
        // right all through the loop.
        for (const int point : points)
            if (track.PuntoExiste(point)) track.puntos[point].QuitaContenedor();
        track.TeModifique();
        return true;
    });
}
