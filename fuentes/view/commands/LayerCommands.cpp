// The commands on a vector map's list of layers.
#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "view/commands/CommandRow.h"

namespace {

constexpr double kSimplifyMetres = 100;

TCjtoPolilineasCoords* LinesOf(const CommandCall& call) {
    auto* layers = dynamic_cast<TCapasPolilineas*>(call.element);
    return layers ? layers->GetPolilineas() : nullptr;
}

CommandRow LinesRow(TComandasVarnoGPS id, void (*change)(TCjtoPolilineasCoords&, CommandCall&)) {
    const auto run = [change](CommandCall& call) {
        TCjtoPolilineasCoords* const lines = LinesOf(call);
        if (!lines) return;
        const TRelojTierra busy;
        change(*lines, call);
        lines->TeModifique();
        call.view.Modificado_Objetos(false, nullptr);
    };
    return {id, TABLE_AnyElement, run,
            [](const CommandCall& call) { return CommandState{LinesOf(call) != nullptr}; }};
}

void Simplify(TCjtoPolilineasCoords& lines, CommandCall& call) {
    TMonitorProc own;
    lines.Simplifica_Mapa(kSimplifyMetres, call.monitor ? *call.monitor : own,
                          static_cast<unsigned short>(call.view.idc.hProyeccion()));
}

void SaveStyles(CommandCall& call) {
    if (call.element && ElemsIO.Guarda_Elemento_Como(*call.element))
        call.view.Modificado_Objetos(false, call.element);
}

}  // namespace

CommandRows LayerCommands() {
    return {
        LinesRow(CMD_SortByLayer,
                 [](auto& lines, auto& call) { lines.OrdenarPoligs_Por_Capa(call.monitor); }),
        LinesRow(CMD_ApplyLayerStyleToAll, [](auto& lines, auto&) { lines.Modifica_Todo_Por_Capa(); }),
        LinesRow(CMD_RemoveEmptyLayers, [](auto& lines, auto&) { lines.EliminaCapasVacias(); }),
        LinesRow(CMD_SimplifyMap, Simplify),
        {CMD_SaveStylesOfLayers, TABLE_AnyElement, SaveStyles, OnKind(OBJ_Capas)},
    };
}
