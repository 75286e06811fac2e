// Scanning the map index, and opening maps out of it.
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"

namespace {

TIndiceMapas& MainIndex(const CommandCall& call) { return *call.view.Datos().Mapas().mapIndex; }

CommandState WithIndexedMaps(const CommandCall& call) { return {MainIndex(call).MapCount() > 0}; }

void Click_Command_Mapas_ScanIndexMap(CommandCall& call) {
    auto* own = dynamic_cast<TIndiceMapas*>(call.element);
    (own ? *own : MainIndex(call)).Crea_Indice(nullptr, true);
    call.view.Modificado_Objetos(false, nullptr);
}

// The view stays where it is.
void OpenBest(CommandCall& call, int position) {
    if (position < 0)
        return void(ShowMessage(PtrIdiomaDef->Mapas[21106], MB_Ok));  // "There is no map of this place."
    call.made = call.view.Abre_Archivo(TStringNomFitx(MainIndex(call).Map(position).nombre));
}

void Click_Command_Popup_Mapas_Buscar_Mejor(CommandCall& call) {
    TPuntoCoord place;
    if (!call.view.GetClickCoord(place)) place = call.view.idc.GetCoordCenter();
    OpenBest(call, MainIndex(call).Busca_Mejor_Mapa_En(place, false, 0, BEST_Finest, 0));
}

void Click_Command_Mapas_AbrirMejorPant(CommandCall& call) {
    const IDCcoord& idc = call.view.idc;
    TRectCoord seen;
    int best = idc.cvar_inv(idc.GetClientRectV(), seen)
                   ? MainIndex(call).Busca_Mejor_Mapa_En(seen.ExtremoSW(), seen.ExtremoNE(), false)
                   : -1;
    if (best < 0)
        best = MainIndex(call).Busca_Mejor_Mapa_En(call.view.idc.GetCoordCenter(), false, 0, BEST_Finest, 0);
    OpenBest(call, best);
}

}  // namespace

CommandRows MapIndexCommands() {
    return {
        {CMD_ScanMapIndex, TABLE_AnyElement, Click_Command_Mapas_ScanIndexMap},
        {CMD_BestMapHere, TABLE_Desktop, Click_Command_Popup_Mapas_Buscar_Mejor, WithIndexedMaps},
        {CMD_BestMapForThisView, TABLE_Global, Click_Command_Mapas_AbrirMejorPant, WithIndexedMaps},
    };
}
