/*
 * Builds the tree's list of open data from the document's collections, with a node per kind or
 * with the elements directly under this one, as Tree_Open_Branched says. ObtenHijos_Adv makes the
 * list afresh at each call. The same setting decides whether maps can be reordered here, and the
 * context menu switches it.
 */
#include "document/TLoadedElements.h"

#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TLoadedElements::TLoadedElements(TDatos_VarnoGPS& data) : TElementoGPS(OBJ_Other, nullptr), data_(data) {
    nombre = "TLoadedElements";
    bits.expandido = true;
}

// The members of a set are listed under their set.
static void AddOwnChildren(TElementoGPS& collection, VectorP<TElementoGPS>& list, TObtenHijosParams* p) {
    VectorP<TElementoGPS> children(10, 10, false);
    collection.ObtenHijos_Adv(children, p);
    // Outside the sets' own collection a member of a set is skipped, or it would appear both here
    // and under its set.
    for (TElementoGPS& child : children)
        if (collection.Tipo() == OBJ_ElementSet || !IsMemberOfSet(child)) list.Anyade(child);
}

int TLoadedElements::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    const bool branches = Config->Vistas.Tree_Open_Branched;
    const int before = children.Numero();
    // One pass per place, so the order in the tree follows the place first and Collections()
    // second.
    for (const auto place :
         {DocumentCollection::CHILDREN, DocumentCollection::CHILDREN_ONLY, DocumentCollection::ALONE})
        for (const DocumentCollection& c : data_.Collections()) {
            if (!c.node || c.tree != place) continue;
            if (place == DocumentCollection::ALONE) {
                if (!c.isEmpty || !c.isEmpty()) children.Anyade(c.node.get());
            } else if (place == DocumentCollection::CHILDREN && branches) {
                children.Anyade(c.node.get());
            } else {
                AddOwnChildren(*c.node, children, p);
            }
        }
    if (Libro_de_Vuelos().Abierto()) children.Anyade(Libro_de_Vuelos());
    const int n = children.Numero() - before;
    // Opens itself only on the change from nothing listed to something; if the user closes it, it
    // stays closed until the list has been empty once.
    if (n && !shown_) bits.expandido = true;
    shown_ = n > 0;
    return n;
}

void TDatos_VarnoGPS::ShowUnlistedKinds() {
    // In the flat list these nodes have no line of their own, so a hidden kind couldn't be
    // switched on there.
    if (Config->Vistas.Tree_Open_Branched) return;
    for (const DocumentCollection& c : Collections())
        if (c.node && c.tree == DocumentCollection::CHILDREN && !c.node->bits.visible)
            c.node->Modifica_Visible(true);
}

TDibIG* TLoadedElements::GetIcon(int& index, TStringNomFitx&) {
    index = 32;
    return nullptr;
}

bool TLoadedElements::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    // Only maps in the flat list move here; the map set holds their order.
    if (Config->Vistas.Tree_Open_Branched || !child || child->Tipo() != OBJ_Map) return false;
    TElementoGPS* maps = data_.Collection(OBJ_MapSet);
    return maps && maps->Desplaza_Orden_hijo(child, steps);
}

int TLoadedElements::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    // "Group by kind"
    menu.Anyade_Comanda(CMD_ChangeSetting, false, PtrIdiomaDef->Menu[926], "Vistas|Tree_Open_Branched");
    TVectorComandas submenu;
    submenu.Anyade_Comanda(CMD_RecentFiles, false, nullptr, "");
    menu.Anyade_Popup(PtrIdiomaDef->Windows[29], submenu);  // "Recent files"
    return 1;
}
