// The menus of a right click: on the map, and on an element wherever it is shown.
#include "base/TRegistroUsuario.h"
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/LineEditor.h"
#include "waypoints/TBaliza.h"

namespace {

// Bits of the answer of PuedeCopiarCortarPegarBorrar, which can be combined: 3 allows copying and
// cutting.
enum Allowed { MayCopy = 1, MayCut = 2, MayPaste = 4 };  // PuedeCopiarCortarPegarBorrar
// The values of Config->Estado_Ploteo. A paused log is negative, so a test for more than 0 would
// miss it.
enum TripLog { Stopped = 0, Recording = 1, Paused = -1 };
// With any of these flags the menu is about the element alone and leaves out what concerns the
// place under the mouse.
constexpr unsigned kOnlyElement = CME_Tree | CME_OnlyElement | CME_OnlyElementWithoutCopy | CME_OnlyElement2;

void Add(TVectorComandas& menu, std::initializer_list<TComandasVarnoGPS> ids) {
    for (const TComandasVarnoGPS id : ids) menu.Anyade_Comanda(id);
}

void AddNewElements(TVectorComandas& menu, unsigned flags, TElementoGPS* e) {
    TVectorComandas submenu;
    if (!(flags & CME_List)) {
        // A waypoint isn't offered another on top of it, except where it is one of the points that
        // IsNavionicsPOI recognises.
        auto* waypoint = dynamic_cast<TBaliza*>(e);
        if (!waypoint || waypoint->IsNavionicsPOI(false)) submenu.Anyade_Comanda(CMD_NewWaypointHere);
        Add(submenu, {CMD_NewRouteFromHere, CMD_NewTrackFromHere});
    }
    if (const auto* map = dynamic_cast<TMapa*>(e); map && map->VectorialEditable() && Registro.EsModoProto())
        submenu.Anyade_Comanda(CMD_EditMap);
    if (e && e->Tipo() == OBJ_Track && !e->bits.solo_lectura) {
        submenu.Anyade_Comanda(CMD_RoadbookPointHere);
        // In a list the place is a position on the track, which the parameter tells the handler.
        // The block above is skipped for lists, so this entry can't appear twice.
        if (flags & CME_List) submenu.Anyade_Comanda(CMD_NewWaypointHere, false, nullptr, "fromGraph");
    }
    DString title;
    NomComanda(CMD_NewFile, title);
    // An empty submenu is left out entirely, as it is for a list without a writable track or
    // editable map.
    if (submenu.Numero()) menu.Anyade_Popup(title, submenu, CMD_NewFile);
}

void AddPlaceEntries(TVectorComandas& menu, unsigned flags, const TElementoGPS* e) {
    Add(menu, {CMD_AnchorHere, CMD_LiftAnchor, CMD_SearchHere, CMD_WeatherHere});
    if (flags & CME_3D) menu.Anyade_Comanda(CMD_BestElevationModelHere);
    Add(menu, {CMD_BestMapHere, CMD_Separator});
    const bool hasItsOwn = e && (e->Tipo() == OBJ_Waypoint || e->Tipo() == OBJ_Mobile);
    if (!hasItsOwn) menu.Anyade_Comanda(CMD_GoToThisPlace);
    menu.Anyade_Comanda(CMD_Separator);
}

void AddUsualEntries(TVisor_VarnoGPS& view, TVectorComandas& menu, unsigned flags, TElementoGPS* e) {
    const bool onlyElement = flags & kOnlyElement;
    // The element is checked against the document before anything else uses it. An empty view has
    // a menu only when it was asked for an element alone.
    if ((e && !view.Verifica_Objeto(e)) || (view.EstaVacio() && !onlyElement)) return;
    if (!onlyElement && view.Estado() != VIEW_EditingRoute) AddNewElements(menu, flags, e);
    if (!onlyElement && !(flags & CME_List)) AddPlaceEntries(menu, flags, e);
    if (!e) {
        if (!onlyElement && !(flags & CME_3D)) menu.Anyade_Comanda(CMD_FramesOfIndexedMaps);
        return;
    }
    // The selected part belongs to the selected element; for another one its number would be
    // meaningless, so -1 is passed.
    const int part = e == view.Datos().selected ? int(view.selectedPart) : -1;
    // SetMenuPopup comes first in the condition because it must run for each element: it fills the
    // menu. The status report is added only for a device for which it returns false.
    if (!e->SetMenuPopup(menu, EFlagsContextMenuElemGPS(flags), part) && e->Tipo() == OBJ_Device)
        menu.Anyade_Comanda(CMD_StatusReport);
}

// "Send to" becomes the list of places. Its parameter begins with the kind of what is sent.
void FillSendTo(TDatos_VarnoGPS& document, TVectorComandas& menu, TElementoGPS* e) {
    for (TItemComanda& entry : menu) {
        if (entry.id == CMD_SendTo) {
            // The name is fixed before the id is given up, because Nombre() may depend on the id.
            // After that the entry is no longer a command but the head of a submenu, which has to
            // exist before it is filled.
            entry.nombre = entry.Nombre();
            entry.id = -1;
            entry.submenu = std::make_unique<TVectorComandas>();
            document.Rellena_Command_Popup_SendTo(TTipoObjetoGPS(entry.param.atoi()), *entry.submenu, e);
        } else if (entry.submenu) {
            // "Send to" may lie deeper in the menu, so submenus are searched too. A list of places
            // that was just filled is not searched again.
            FillSendTo(document, *entry.submenu, e);
        }
    }
}

void AddClipboardEntries(TVectorComandas& menu, TElementoGPS& e) {
    // A protected element allows nothing. A read-only one keeps at most the copy bit: 7 & 1 leaves
    // 1.
    int allowed = e.bits.protegido ? 0 : e.PuedeCopiarCortarPegarBorrar();
    if (e.bits.solo_lectura) allowed &= MayCopy;
    TVectorComandas submenu;
    if (allowed & MayCopy) submenu.Anyade_Comanda(CMD_Copy);
    if (allowed & MayCut) submenu.Anyade_Comanda(CMD_Cut);
    if (allowed & MayPaste) submenu.Anyade_Comanda(CMD_Paste);
    if (!submenu.Numero()) return;
    // An Edit submenu at the top level takes the entries behind a separator, and the return keeps
    // a second one from being made. Otherwise a new submenu goes to the end.
    for (TItemComanda& item : menu)
        if (item.submenu && item.id == SUBMENU_Edit) {
            item.submenu->Anyade_Comanda(CMD_Separator);
            item.submenu->Anyade(submenu, false);
            return;
        }
    menu.Anyade_Comanda(CMD_Separator);
    menu.Anyade_Popup(PtrIdiomaDef->Menu[1903], submenu);  // "Edit"
}

}  // namespace

void TVisor_VarnoGPS::SetMenuPopup1(TVectorComandas& menu, EFlagsContextMenuElemGPS asked, TElementoGPS* e) {
    if (!Config->General.Use_Context_Menus) return;
    TDatos_VarnoGPS& document = Datos();
    // The 3D flag follows from the camera's mode, so callers needn't pass it.
    const unsigned flags = asked | (idc.modo == MODE_3D ? CME_3D : CME_None);
    // May still be null afterwards, when nothing is selected; the functions below and the
    // clipboard entries allow for that.
    if (!e) e = GetObjetoSeleccionado();
    menu.Vacia();

    LineEditor& editor = Tool<LineEditor>();
    const bool onLines = editor.lines && !(flags & (CME_Tree | CME_3D));
    // While a track is edited its menu stands alone: the return skips the clipboard entries, which
    // the menus of a vector map do get.
    if (onLines && Estado() == VIEW_EditingTrack)
        return document.SetMenuPopupEditTrack(menu, editor.HasSelection());
    if (!onLines || Estado() != VIEW_EditingVectorMap)
        AddUsualEntries(*this, menu, flags, e), FillSendTo(document, menu, e);
    else if (document.selection.Numero() < 2)
        document.SetMenuPopupEditMapaVectorial(menu, editor.HasSelection(), editor.lines);
    else
        document.SetMenuPopupEditMapaVectorial_Multiple(menu, editor.lines, document.selection);
    // An empty menu stays empty and doesn't get an Edit submenu of its own. Without an element the
    // entries are those of the view, but none are added when the view itself was named as the
    // element.
    if (menu.Numero() && !(flags & CME_OnlyElementWithoutCopy) && e != this)
        AddClipboardEntries(menu, e ? *e : *this);
}

int TVisor_VarnoGPS::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    Add(menu, {CMD_Properties, CMD_Options, CMD_SaveAll, CMD_CloseAll});
    return true;
}

bool TVisor_VarnoGPS::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                                  bool submenu) const {
    // Just the "+triplog" option is handled here; other menus of this kind are left to the base
    // class.
    if (options.View().find("+triplog") == std::string_view::npos)
        return TElementoGPS::SetMenuRaro(menu, title, options, submenu);
    TVectorComandas entries(title, 0);
    const int log = Config->Estado_Ploteo;
    if (log == Stopped) {
        entries.Anyade_Comanda(CMD_StartRecording);
    } else {
        // Pausing and resuming are one command: while paused, the parameter "RESUME" makes the
        // difference.
        entries.Anyade_Comanda(CMD_PauseRecording, false, nullptr, log == Paused ? "RESUME" : nullptr);
        entries.Anyade_Comanda(CMD_StopRecording);
    }
    menu.Anyade(entries, submenu);
    return true;
}
