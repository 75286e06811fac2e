// The context menu of a waypoint.
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/attachments/TContenedor.h"
#include "files/translations/TIdiomaDef.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/WaypointTools.h"

namespace {

// Fills the context menu of one waypoint. SetMenuPopup first lets AddShortMenu answer callers
// whose flags ask for a fixed handful of commands; when that declines, the long menu is built in
// the order in which it is shown. What the long menu offers depends on the view (tree, 3D or
// neither), on whether the waypoint may be changed, on the type of its owner and on its attached
// files, which AddOpening turns into one command or a submenu.
void AddOpening(TVectorComandas& menu, const VectorP<TFitxCont>& files) {
    const char* open = WT_OpenFile.c_str();
    if (files.Numero() == 1)
        return menu.Anyade_Comanda(CMD_OpenElement, true,
                                   DString(open) << " " << files[0].nombre.nom_fitx_ext());
    menu.Anyade_Comanda(CMD_OpenElement, true, WT_OpenAttachments.c_str());
    TVectorComandas each;
    for (const TFitxCont& file : files)
        each.Anyade_Comanda(CMD_OpenElement, false, file.nombre.nom_fitx_ext(), file.nombre);
    menu.Anyade_Popup(open, each);
}

// The flags are tested from top to bottom and the first match wins, so the order decides when a
// caller sets two of them. False means that nothing was added and the long menu is due.
bool AddShortMenu(const TBaliza& waypoint, TVectorComandas& menu, unsigned flags) {
    if (flags & CME_OnlyElement2)
        AddCommands(menu, {CMD_Properties});
    else if (flags & MenuOfSearchResult)
        AddCommands(menu, {CMD_ZoomToThisPoint, CMD_Properties});
    else if (flags & CME_OnlyElement)
        AddCommands(menu, {CMD_GoToWaypoint, CMD_ZoomToThisPoint});
    else if (flags & MenuOfListRow)
        AddCommands(
            menu, {waypoint.IsGeoCache() ? CMD_PropertiesOfWaypoint : CMD_GoToWaypoint, CMD_ZoomToThisPoint});
    else if (flags & MenuOfNewItems)
        AddCommands(menu, {CMD_PropertiesOfWaypoint, CMD_NewWaypoint, CMD_ZoomToThisPoint});
    else
        return false;
    return true;
}

}  // namespace

int TBaliza::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (AddShortMenu(*this, menu, flags)) return true;
    const bool inTree = flags & CME_Tree, in3D = flags & CME_3D;
    // A waypoint without an owner counts as OBJ_None, so the comparisons with `owner` below need
    // no null check of their own.
    const TTipoObjetoGPS owner = padre ? padre->Tipo() : OBJ_None;

    if (inTree) AddCommands(menu, {CMD_ZoomToThisPoint, CMD_Separator});
    menu.Anyade_Comanda(CMD_PropertiesOfWaypoint, true);
    if (!EsSoloLectura()) menu.Anyade_Comanda(CMD_DeleteWaypoint);
    if (!inTree && !in3D && MovesOnMap(*this)) menu.Anyade_Comanda(CMD_HowToMoveWaypoint);
    if (!in3D) menu.Anyade_Comanda(CMD_ProjectNewWaypoint);
    if (*GetURL()) menu.Anyade_Comanda(CMD_OpenWebAddress, true);
    if (owner != OBJ_Track && TieneHijos()) AddOpening(menu, Contenedor->fitxers);
    TVectorComandas attach;
    AddCommands(attach, {CMD_AttachFile, CMD_NewPage});
    menu.Anyade_Popup(WT_Attach.c_str(), attach);

    menu.Anyade_Comanda(CMD_Separator);
    // The menu may arrive with this command already in it. Busca gives a negative number when it
    // is not there, and only then is it added.
    if (menu.Busca(CMD_AnchorHere) < 0) AddCommands(menu, {CMD_AnchorHere, CMD_Separator});
    if (!in3D && !bits.solo_lectura) Anyade_Command_Popup_SendTo(menu, this, OBJ_None);
    if (!in3D) menu.Anyade_Comanda(CMD_GoToWaypoint);
    if (Registro.EsModoProto()) AddCommands(menu, {CMD_StartSimulatorHere, CMD_EndSimulatorHere});
    if (inTree && owner == OBJ_Route) AddCommands(menu, {CMD_MoveUp, CMD_MoveDown});
    // The cast relies on this comparison: it may be made only for an owner that says it is a
    // waypoint file.
    if (inTree && owner == OBJ_WaypointFile)
        static_cast<const TBalizas*>(padre)->Anyade_Submenu_OrderBy(menu);
    return true;
}
