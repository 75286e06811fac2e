// Scanning the map index, and opening maps out of it.
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandRow.h"
#include "view/navigation/MapChange.h"

namespace {

TIndiceMapas& MainIndex(const CommandCall& call) { return *call.view.Datos().Mapas().mapIndex; }

CommandState WithIndexedMaps(const CommandCall& call) { return {MainIndex(call).MapCount() > 0}; }

void Click_Command_Mapas_ScanIndexMap(CommandCall& call) {
    auto* own = dynamic_cast<TIndiceMapas*>(call.element);
    TIndiceMapas& index = own ? *own : MainIndex(call);
    if (index.Crea_Indice(nullptr, true)) {
        const DString held = index.WhatItHolds();
        const char* const text = held.strlen()
                                     ? PtrIdiomaDef->Mapas[21957]   // "The index of your folders is up..."
                                     : PtrIdiomaDef->Mapas[21960];  // "Your folders hold no maps, tracks..."
        call.view.Tool<StatusTexts>().Tell(DString().Dsprintf(text, held.c_str()), true);
    }
    call.view.Datos().ClearManagerFiles();
    call.view.Datos().Mapas().ReloadMapTiles();
    call.view.Modificado_Objetos(false, nullptr);
}

// The view stays where it is.
void OpenBest(CommandCall& call, int position) {
    // "There is no map of this place."
    if (position < 0) return void(ShowMessage(PtrIdiomaDef->Mapas[21106], MB_Ok));
    const TStringNomFitx file = MainIndex(call).Map(position).nombre;
    TCjtoCharts& maps = call.view.Datos().Mapas();
    // One that is open already may lie behind others.
    if (TMapa* const open = maps.Busca_Mapa(file)) {
        if (!open->backdrop) maps.Pon_Delante(open);
        // "The best map of this place is open: %s."
        call.view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Mapas[21972], file.nom_fitx_ext()), true);
    }
    call.made = call.view.Abre_Archivo(file);
    call.view.Modificado_Objetos(false, nullptr);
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
    // A web map covers every view: one of the user's own that lies in the middle comes first.
    if (best < 0 || MainIndex(call).Map(best).remote || MainIndex(call).Map(best).backdrop)
        best = MainIndex(call).Busca_Mejor_Mapa_En(call.view.idc.GetCoordCenter(), false, 0, BEST_Finest, 0);
    OpenBest(call, best);
}

CommandRow DetailRow(TComandasVarnoGPS id, int mode) {
    const auto run = [mode](CommandCall& call) {
        if (call.view.Visor2DVacio() ||
            Cambio_de_Plano(call.view, call.view.idc.GetCoordCenter(), false, mode))
            return;
        ShowMessage(mode == BEST_NextFiner
                        ? PtrIdiomaDef->Mapas[22610]   // "There is no more detailed map of this place."
                        : PtrIdiomaDef->Mapas[22611],  // "There is no less detailed map of this place."
                    MB_Information);
    };
    return {id, TABLE_Global, run, WithIndexedMaps};
}

// ---- The index map: an overview, on which the frames of the others are shown

void OpenIndexMap(CommandCall& call) {
    call.made = call.view.Abre_Archivo(Config->Mapa.Index_Map.d_str(), nullptr, nullptr, OPEN_ZoomToFirst);
    if (call.made) Config->Mapa.Pintar_RecuadrosMapas = true;
    call.view.Modificado_Objetos(false, nullptr);
}

void Click_Command_Mapas_Define_Index(CommandCall& call) {
    call.view.Anula_ZoomPan();
    TStringNomFitx file;
    // "Choose the index map"
    if (!Get_Nombre_Archivo(TA_Mapas, file, GNA_Abrir, PtrIdiomaDef->Mapas[52])) return;
    Config->Mapa.Index_Map = file;
    OpenIndexMap(call);
}

void Click_Command_Mapas_Abrir_Index(CommandCall& call) {
    if (Config->Mapa.Index_Map.d_str().strlen())
        OpenIndexMap(call);
    else if (AskYesNo(PtrIdiomaDef->Mapas[109]))  // "... Choose one now?"
        Click_Command_Mapas_Define_Index(call);
}

}  // namespace

CommandRows MapIndexCommands() {
    return {
        {CMD_ScanMapIndex, TABLE_AnyElement, Click_Command_Mapas_ScanIndexMap},
        {CMD_BestMapHere, TABLE_Desktop, Click_Command_Popup_Mapas_Buscar_Mejor, WithIndexedMaps},
        {CMD_BestMapForThisView, TABLE_Global, Click_Command_Mapas_AbrirMejorPant, WithIndexedMaps},
        DetailRow(CMD_MoreDetailedMap, BEST_NextFiner),
        DetailRow(CMD_LessDetailedMap, BEST_NextCoarser),
        {CMD_OpenIndexMap, TABLE_Desktop, Click_Command_Mapas_Abrir_Index},
        {CMD_ChooseIndexMap, TABLE_Desktop, Click_Command_Mapas_Define_Index},
    };
}
