// The commands on a vector map's list of layers.
#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/sheets/SheetRepair.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/Messages.h"
#include "view/commands/Edits.h"
#include "view/tools/LineEditor.h"

namespace {

constexpr double kSimplifyMetres = 100;

// Null if the element is missing, is no list of layers, or is a list without lines. Both the
// states and the commands rely on this one test.
TCjtoPolilineasCoords* LinesOf(const CommandCall& call) {
    auto* layers = dynamic_cast<TCapasPolilineas*>(call.element);
    return layers ? layers->GetPolilineas() : nullptr;
}

// Makes a row for a change to all the lines of a map. The change runs inside the line editor's
// Change, not directly on the lines, and it is a plain function pointer, so the lambdas in the
// table can't capture anything.
CommandRow LinesRow(TComandasVarnoGPS id, void (*change)(TCjtoPolilineasCoords&, CommandCall&)) {
    const auto run = [change](CommandCall& call) {
        TCjtoPolilineasCoords* const lines = LinesOf(call);
        if (!lines) return;
        const TRelojTierra busy;
        call.view.Tool<LineEditor>().Change(*lines, [&] { change(*lines, call); });
    };
    return {id, TABLE_AnyElement, run,
            [](const CommandCall& call) { return CommandState{LinesOf(call) != nullptr}; }};
}

void Simplify(TCjtoPolilineasCoords& lines, CommandCall& call) {
    // The caller may have no monitor, but the simplification takes a reference, so a local one
    // steps in.
    TMonitorProc own;
    lines.Simplifica_Mapa(kSimplifyMetres, call.monitor ? *call.monitor : own,
                          static_cast<unsigned short>(call.view.idc.hProyeccion()));
}

void SaveStyles(CommandCall& call) {
    auto* const layers = dynamic_cast<TCapasPolilineas*>(call.element);
    if (!layers) return;
    // Kept so that a name suggested below can be taken back if nothing is saved.
    const TStringNomFitx former = layers->nombre;
    // Only a list without a name gets a suggestion, taken from its map: "spain.map" gives
    // "spain.vlay".
    if (const auto* map = layers->GetMapa(); map && !former.strlen()) {
        layers->nombre = map->nombre.nom_fitx_ext();
        layers->nombre.Cambia_Ext("vlay");
    }
    // Only a successful save clears the mark of modification. Otherwise the former name returns,
    // or the list would bear the name of a file that was never written.
    if (ElemsIO.Guarda_Elemento_Como(*layers))
        call.view.Modificado_Objetos(false, layers);
    else
        layers->nombre = former;
}

// Layers of the same id take the file's style, wherever they stand; the others are added.
void MergeLayers(const TCapasPolilineas& read, TCapasPolilineas& into) {
    for (const TCapaPolilineas& layer : read.lista) {
        // The search starts from the main list at each depth. If the file has layer 7 below layer
        // 3 and the map has it at the top, the one at the top takes the style, and the sublayers
        // of 7 are merged below it there.
        TCapaPolilineas* own = into.GetCapasMain()->Busca(layer.idcapa);
        // A layer found nowhere is added to the list being merged into, so it keeps the depth it
        // has in the file unless its parent was found elsewhere.
        if (!own) own = &into.AddLayer(layer.idcapa);
        own->Asigna_Atributos(layer);
        if (layer.subcapas) MergeLayers(*layer.subcapas, own->Sublayers());
    }
}

void Click_Command_Popup_Mapas_Capas_Importar(CommandCall& call) {
    TStringNomFitx file = call.param;
    // The lines are tested first, so that no file is asked for when there is nothing to import
    // into. A file in the parameter skips the dialogue.
    if (!LinesOf(call) || (!*call.param && !Get_Nombre_Archivo(TA_Capas, file, GNA_Abrir, TitleOf(call))))
        return;
    TCapasPolilineasMain read;
    // The file is read completely before the change begins, so one that can't be read leaves the
    // map's layers as they were.
    if (DString error; !read.Lee(file, error, nullptr)) return void(ShowMessage(error, MB_Error));
    TCjtoPolilineasCoords& lines = *LinesOf(call);
    call.view.Tool<LineEditor>().Change(lines, [&] {
        MergeLayers(read, lines.capas);
        // Comes after the merge, when new and changed layers have their attributes.
        lines.capas.LoadIcons();
        lines.capas.TeModifique();
    });
}

// ---- Labels

// Labels name the features near them, and go. The parameter is the tolerance in metres.
void LinkLabels(CommandCall& call, TCjtoPolilineasCoords& lines, int targetLayer, int labelLayer) {
    // A given parameter skips the question; otherwise 0 is proposed. Either way the text goes
    // through the same test below.
    DString typed = *call.param ? call.param : "0";
    // "How far labels may lie from what they name (metres):"
    if (!*call.param && !Execute_Dialog_Input(PtrIdiomaDef->Menu[5707], PtrIdiomaDef->ProgramName(), typed))
        return;
    const std::optional<double> metres = forms::ParseNumber(typed);
    // "Type a distance in metres, 0 or more."
    if (!metres || *metres < 0) return void(ShowMessage(PtrIdiomaDef->Mapas[21911], MB_Error));
    // Begins only after the question and the messages, so that it covers just the work itself.
    const TRelojTierra busy;
    call.view.Tool<LineEditor>().Change(
        lines, [&] { lines.Vincular_Etiqutas_Entidades(targetLayer, labelLayer, false, *metres); });
}

void Click_Command_Popup_Mapas_Capas_Etiquetar_por_CapaActiva(CommandCall& call) {
    auto* const layer = dynamic_cast<TCapaPolilineas*>(call.element);
    TCjtoPolilineasCoords* const lines = layer ? layer->GetPolilineas() : nullptr;
    // The layer the command was called on is the target, and the active one holds the labels.
    // Without lines or an active layer the number is negative and nothing happens.
    if (const int active = lines ? lines->capas.GetNumCapaActiva(false, true) : -1; active >= 0)
        LinkLabels(call, *lines, layer->idcapa, active);
}

// Serves as the state of the row and again as the test when the command runs.
CommandState EditsVectorMap(const CommandCall& call) { return {call.view.Estado() == VIEW_EditingVectorMap}; }

void Click_Command_EditPol_Edit_Vincular_Etiqutas_Entidades(CommandCall& call) {
    constexpr int kAnyLayer = -1;
    // Here the lines come from the editor, not from an element, so both they and the editing state
    // are tested. Passing kAnyLayer twice limits neither the targets nor the labels to one layer.
    if (TCjtoPolilineasCoords* lines = call.view.Tool<LineEditor>().lines;
        lines && EditsVectorMap(call).enabled)
        LinkLabels(call, *lines, kAnyLayer, kAnyLayer);
}

}  // namespace

// The rows made by LinesRow need a list of layers that has lines. Saving styles asks only for the
// kind of element, as it writes the list and leaves the lines alone.
CommandRows LayerCommands() {
    return {
        LinesRow(CMD_SortByLayer,
                 [](auto& lines, auto& call) { lines.OrdenarPoligs_Por_Capa(call.monitor); }),
        LinesRow(CMD_ApplyLayerStyleToAll, [](auto& lines, auto&) { lines.Modifica_Todo_Por_Capa(); }),
        LinesRow(CMD_RemoveEmptyLayers, [](auto& lines, auto&) { lines.EliminaCapasVacias(); }),
        LinesRow(CMD_SimplifyMap, Simplify),
        LinesRow(CMD_JoinRivers, [](auto& lines, auto&) { CNIG_Unir_Rios(lines); }),
        {CMD_SaveStylesOfLayers, TABLE_AnyElement, SaveStyles, OnKind(OBJ_LayerList)},
        {CMD_ImportLayers, TABLE_AnyElement, Click_Command_Popup_Mapas_Capas_Importar,
         [](const CommandCall& call) { return CommandState{LinesOf(call) != nullptr}; }},
        {CMD_LabelByActiveLayer, TABLE_AnyElement, Click_Command_Popup_Mapas_Capas_Etiquetar_por_CapaActiva,
         OnKind(OBJ_Layer)},
        {CMD_LinkLabelsToEntities, TABLE_Desktop, Click_Command_EditPol_Edit_Vincular_Etiqutas_Entidades,
         EditsVectorMap},
    };
}
