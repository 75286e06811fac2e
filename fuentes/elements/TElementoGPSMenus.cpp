// What elements add to menus.
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/TElementoGPS.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

void TElementoGPS::Anyade_Submenu_SubItem_Conjunto(TVectorComandas& menu) const {
    const TElementoGPS* file = GetPersistentElem();
    if (!file) return;
    const DString name = file->nombre.nom_fitx_ext();
    TVectorComandas submenu;
    submenu.Anyade_Comanda(CMD_CloseFile);
    // "Remove %s from the open data", "Delete %s from the disk"
    for (const auto& [command, text] : {std::pair{CMD_RemoveFromOpenData, PtrIdiomaDef->Menu[614]},
                                        {CMD_DeleteFromDisk, PtrIdiomaDef->Menu[615]}}) {
        // A copy, because Sustituye works in place and the translated text must keep its %s; with
        // "alps.gpx" the second title becomes "Delete alps.gpx from the disk".
        DString title = text;
        title.Sustituye("%s", name);
        submenu.Anyade_Comanda(command, false, title);
    }
    menu.Anyade_Popup(name, submenu);
}

// strstr gives a position, or a negative number when the text is absent. An element that is itself
// a file gets no submenu, and false means that the menu is unchanged.
bool TElementoGPS::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                               bool submenu) const {
    if (options.strstr("+gpx") < 0 || IsFile()) return false;
    TVectorComandas commands(title, 1);
    Anyade_Submenu_SubItem_Conjunto(commands);
    menu.Anyade(commands, submenu);
    return true;
}

// Without the setting neither menu gains an entry. Both references may name the same menu, which
// is found by comparing addresses; the second entry then gets a text of its own.
void TElementoGPS::AddSentToFriends(TVectorComandas& menu, TVectorComandas& share) {
    if (!Config->GPRS.GPRS_Sending_Email.d_str().strlen()) return;
    menu.Anyade_Comanda(CMD_SendToFriend);
    // "Share with friends"
    share.Anyade_Comanda(CMD_ShareWithFriends, false, &menu == &share ? PtrIdiomaDef->Menu[1100] : nullptr);
}

void TElementoGPS::Anyade_Command_Popup_SendTo(TVectorComandas& menu, TElementoGPS* e, TTipoObjetoGPS type) {
    if (!e) return;
    DString param;
    // Type and address travel as text, such as "3,4096", so the element has to live as long as the
    // entry can be used. OBJ_None asks for the element's own type.
    param << int(type == OBJ_None ? e->Tipo() : type) << "," << reinterpret_cast<uintptr_t>(e);
    menu.Anyade_Comanda(CMD_SendTo, false, nullptr, param);
}

int TElementoGPSMultipleProps::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    if (!elems.Numero()) return 0;
    const TTipoObjetoGPS type = Tipo_Obj_0();
    bool files = false, deletables = false;
    for (TElementoGPS& e : elems) {
        files |= e.Tipo() != OBJ_DataFolder && e.nombre.Path_Absoluto() &&
                 TFitxUtils::Verifica_Existencia_Archivo(e.nombre);
        deletables |= bool(e.PuedeCopiarCortarPegarBorrar() & 8);
    }
    if (type == OBJ_DataFolder && Todos_Mismo_Tipo()) menu.Anyade_Comanda(CMD_ShowFile, true);
    menu.Anyade_Comanda(CMD_ZoomToElement);
    if (Registro.EsModoProto()) menu.Anyade_Comanda(CMD_Properties);
    // The first case that fits wins: a selection of a track file on the disk and a deletable
    // waypoint gets the command to close, not the one to delete.
    if (type == OBJ_DataFolder)
        menu.Anyade_Comanda(CMD_DeleteFromDisk);
    else if (files)
        menu.Anyade_Comanda(CMD_CloseFile);
    else if (deletables)
        menu.Anyade_Comanda(CMD_Delete);
    if (Todos_Mismo_Tipo()) {
        if (type == OBJ_Track || type == OBJ_Route || type == OBJ_WaypointFile || type == OBJ_Map)
            menu.Anyade_Comanda(CMD_SaveAs);
        // The type is passed because the selection's own is OBJ_Multiple, which says nothing about
        // its contents.
        Anyade_Command_Popup_SendTo(menu, this, type);
    }
    return 1;
}

void TVectorComandas::Anyade_Submenu_Sort(const TCampos& fields) {
    TVectorComandas order;
    for (const TDatosCampo& c : fields) {
        DString name = c.etiqueta, param;
        if (!name.strlen()) Nombre_Campo(c.campo, name);
        param << int(c.campo);
        order.Anyade_Comanda(CMD_SortBy, false, name, param);
    }
    DString title;
    NomComanda(CMD_SortBy, title);
    Anyade_Popup(title, order);
}

// Items marked "+submenu+" or "+menu+" are placeholders when an element is given: SetMenuRaro puts
// its commands in their place or, if it refuses, nothing. Without an element they are copied like
// the rest.
void TVectorComandas::Anyade(const TVectorComandas& other, const TElementoGPS* e) {
    for (const TItemComanda& item : other) {
        const bool submenu = item.param.strstr("+submenu+") >= 0;
        if (e && (submenu || item.param.strstr("+menu+") >= 0))
            e->SetMenuRaro(*this, item.nombre, item.param, submenu);
        else
            Anyade(new TItemComanda(item));
    }
}
