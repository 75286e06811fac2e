/*
 * Checks each menu file of a fixed list and passes its bytes on unchanged. The packer parses a
 * file, makes sure that its root is a Menu, and lets Check walk down the nested menus. Errors are
 * collected through Packing, so one run reports the problems of all the files.
 */
#include <algorithm>

#include "app/Teclas.h"
#include "files/TGestorXML.h"
#include "tools/PackData/PackData.h"

// The menus, toolbars and key tables that the program comes with. They must name commands that there are.

namespace {

// Each COMANDA row shrinks to its first argument, so this array follows comandas.def when it is
// compiled.
constexpr int comandas[] = {
#define COMANDA(id, ...) id,
#include "app/comandas.def"
#undef COMANDA
};

constexpr std::string_view attributes[] = {"id",      "key",     "name",     "param",    "icon",
                                           "default", "version", "platform", "prodvers", "proto"};

void Check(Packing& p, const Path& file, const TItemXML& menu) {
    for (int i = 0; i < menu.Numero(); i++) {
        const TItemXML& item = menu[i];
        if (!(item.Nombre == "Item")) {
            p.Error(file, 1, "<" + std::string(item.Nombre.Vista()) + "> isn't an Item");
            continue;
        }
        const std::string id = item["id"], key = item["key"], name = item["name"];
        const TItemXML* submenu = nullptr;
        // Attributes and child elements stand in one list, so the name of either must be known,
        // apart from an element called Menu.
        for (int j = 0; j < item.Numero(); j++)
            if (!item[j].EsAtributo && item[j].Nombre == "Menu")
                submenu = &item[j];
            else if (!std::ranges::count(attributes, item[j].Nombre.Vista()))
                p.Error(file, 1,
                        "item " + id + name + ": what is \"" + std::string(item[j].Nombre.Vista()) + "\"?");
        // An item without an id passes if it has both a name and a submenu; one with an id must
        // have its number in comandas.
        if (id.empty() ? !submenu || name.empty() : !std::ranges::count(comandas, std::atoi(id.c_str())))
            p.Error(file, 1,
                    id.empty() ? "an item without command needs a name and a menu" : "no command " + id);
        if (!key.empty() && !teclas::Lee(key)) p.Error(file, 1, "no key \"" + key + "\"");
        if (submenu) Check(p, file, *submenu);
    }
}

// Stands above packer, whose constructor copies it: the objects of one source are built from top
// to bottom.
const std::vector<Path> sets = {"buttons.vxml",  "keys.vxml",      "MovingMap.vxml", "buttons3D.vxml",
                                "main.vxml",     "left.vxml",      "PopupMap.vxml",  "PopupTrack.vxml",
                                "PopupWpt.vxml", "buttons2D.vxml", "EditPol.vxml",   "DvMenu2.vxml",
                                "DvMenu.vxml",   "DvKeys.vxml"};

const Packer packer("Comandas", sets, [](Packing& p) {
    for (const Path& file : sets) {
        const std::string bytes = p.Read(file);
        TItemXML menu;
        DString error;
        if (!TGestorXML().Lee_Str(bytes.c_str(), menu, error))
            p.Error(file, 1, error.c_str());
        else if (!(menu.Nombre == "Menu"))
            p.Error(file, 1, "the document's element isn't \"Menu\"");
        else
            Check(p, file, menu);
        // This also happens after an error, but Finish then writes nothing.
        p.Write(file, bytes);
    }
});

}  // namespace
