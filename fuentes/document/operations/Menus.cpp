// The menus for sending an element away, and for editing lines.
#include "StorageElements/TListStorageElements.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"

namespace {

void Add(TVectorComandas& menu, std::initializer_list<TComandasVarnoGPS> commands) {
    for (const TComandasVarnoGPS command : commands) menu.Anyade_Comanda(command);
}

// With nothing selected the command is still offered. A polygon needs both ends of the selection
// marked, and must not be ext_routing. Lines is read only when there is a line, which came from
// it, so it isn't null then.
bool CanBeCut(const TPolilineaCoords* line, const TCjtoPolilineasCoords* lines) {
    if (!line || line->tipo == POLIL__LINEA) return true;
    return line->tipo == POLIL__POLIGONO && !line->ext_routing && lines->punto_ini_sel >= 0 &&
           lines->punto_fin_sel >= 0;
}

// Lines may be null, as it is for elevation models and tracks. Then no line counts as selected,
// and the commands that need the set are left out.
void AddEditingCommands(TVectorComandas& menu, TCjtoPolilineasCoords* lines) {
    const TPolilineaCoords* line = lines ? lines->Selected() : nullptr;
    const bool point = line && line->tipo == POLIL__PUNTO;
    menu.Anyade_Comanda(CMD_EditLine);
    // A point is a line with one vertex, so deleting it means deleting the line. The menu shows
    // that command under the name for deleting a point.
    if (point) {
        DString name;
        NomComanda(CMD_DeletePoint, name);
        menu.Anyade_Comanda(CMD_DeleteLine, false, name);
    } else {
        Add(menu, {CMD_DeleteLine, CMD_DeletePoint});
    }
    menu.Anyade_Comanda(CMD_EditPointValues);
    if (CanBeCut(line, lines)) menu.Anyade_Comanda(CMD_CutLineHere);
    menu.Anyade_Comanda(CMD_ShiftLine);
    if (lines) menu.Anyade_Comanda(point ? CMD_ExportToWaypoints : CMD_ExportToTrack);
    // What follows is offered only in this special mode.
    if (!EsModoProto()) return;
    if (lines) Add(menu, {CMD_EditLineLayer, CMD_ShowLayerLines, CMD_DeletePoints, CMD_GroundAltitudes});
    Add(menu, {CMD_ChangeElevationsInPolygon, CMD_DeleteIsland});
}

}  // namespace

void TDatos_VarnoGPS::Rellena_Command_Popup_SendTo(TTipoObjetoGPS kind, TVectorComandas& menu,
                                                   TElementoGPS* e) {
    TVectorComandas unused;
    if (kind == OBJ_Track) {
        // Cloud storage gets an entry of its own only if the track providers' submenu reports
        // false.
        if (!TVolGPS::AddSendToTrackProvidersSubMenu(menu, unused, false))
            Add(menu, {CMD_SendToCloudStorage});
        menu.Anyade_Comanda(CMD_SendByEMail);
    }
    if (kind == OBJ_Route || kind == OBJ_WaypointFile) Add(menu, {CMD_SendByEMail, CMD_SendToCloudStorage});
    // There may be no devices collection; the cast relies on this node always being the list of
    // storage elements.
    if (auto* devices = static_cast<TListStorageElements*>(Collection(OBJ_Devices)))
        devices->GetCommandsSendToDevice(menu, e);
    if (kind != OBJ_Waypoint) menu.Anyade_Comanda(CMD_SendToFolder);
    if (kind != OBJ_Track && kind != OBJ_ElevationModel && kind != OBJ_Map)
        TElementoGPS::AddSentToFriends(menu, menu);
}

// The choice between editing and drawing changes only the first part; the last commands are the
// same for both.
void TDatos_VarnoGPS::SetMenuPopupEditMapaVectorial(TVectorComandas& menu, bool editing,
                                                    TCjtoPolilineasCoords* lines) {
    if (editing) {
        AddEditingCommands(menu, lines);
    } else {
        Add(menu, {CMD_NewReliefLine, CMD_NewEdge, CMD_NewRiver, CMD_NewPolygon, CMD_NewLine, CMD_NewPoint});
        if (EsModoProto()) menu.Anyade_Comanda(CMD_FindPolygonInMaps);
    }
    Add(menu, {CMD_Separator, CMD_CentreLine, CMD_EndEditing});
}

// Passes no set of lines, so the menu has neither the export commands nor those that work on a
// layer.
void TDatos_VarnoGPS::SetMenuPopupEditRelive(TVectorComandas& menu, bool editing) {
    SetMenuPopupEditMapaVectorial(menu, editing, nullptr);
}

void TDatos_VarnoGPS::SetMenuPopupEditTrack(TVectorComandas& menu, bool editing) {
    SetMenuPopupEditMapaVectorial(menu, editing, nullptr);
}

// Decides by counting kinds: a command for one kind appears only if the whole selection is of that
// kind. Elements that aren't polylines aren't counted.
void TDatos_VarnoGPS::SetMenuPopupEditMapaVectorial_Multiple(TVectorComandas& menu, TCjtoPolilineasCoords*,
                                                             TElementoGPSMultipleProps& selection) {
    int all = 0, polygons = 0, lines = 0, points = 0;
    for (TElementoGPS& e : selection.elems) {
        const auto* line = dynamic_cast<TPolilineaCoords*>(&e);
        if (!line) continue;
        all++;
        polygons += line->tipo == POLIL__POLIGONO;
        lines += line->tipo == POLIL__LINEA;
        points += line->tipo == POLIL__PUNTO;
    }
    const char* join = PtrIdiomaDef->Mapas[231];  // "Join lines"
    Add(menu, {CMD_EditLine, CMD_DeleteLine});
    // Two polygons can be combined in three ways, so they get a submenu in place of one command.
    // The menu ends there, without any export.
    if (all == 2 && polygons == all) {
        TVectorComandas ways;
        Add(ways, {CMD_UnitePolygons, CMD_CutOutPolygon, CMD_IntersectPolygons});
        menu.Anyade_Popup(join, ways);
        return;
    }
    // With three or more polygons, joining is a single command under the same text.
    if (all > 2 && polygons == all) menu.Anyade_Comanda(CMD_JoinLineHere, false, join);
    if (EsModoProto() && all > 1 && lines == all) Add(menu, {CMD_JoinLineHere, CMD_InsertNodesAtCrossings});
    // Polygons and lines can go to a track together, but one point among them rules it out. A
    // mixture of points and lines gets neither export.
    if (!points) menu.Anyade_Comanda(CMD_ExportToTrack);
    if (points == all) menu.Anyade_Comanda(CMD_ExportToWaypoints);
}
