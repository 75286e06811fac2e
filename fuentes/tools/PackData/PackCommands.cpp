#include <algorithm>

#include "commands/Keys.h"
#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// The menus, toolbars and key tables that the program comes with. They must name commands that there are.

namespace {

constexpr int kCommands[] = {
#define COMMAND(constant, id, ...) id,
#include "commands/comandas.def"
#undef COMMAND
};

constexpr std::string_view kAttributes[] = {"id",      "key",     "name",     "param",    "icon",
                                            "default", "version", "platform", "prodvers", "proto"};

void Check(const XmlSource& xml, const TItemXML& menu) {
    for (int i = 0; i < menu.Numero(); i++) {
        const TItemXML& item = menu[i];
        if (!(item.Nombre == "Item")) {
            xml.Error(item.IsAttribute ? menu : item,
                      "<" + std::string(item.Nombre.Vista()) + "> isn't an Item");
            continue;
        }
        const std::string id = item["id"], key = item["key"], name = item["name"];
        const TItemXML* submenu = nullptr;
        for (int j = 0; j < item.Numero(); j++)
            if (!item[j].IsAttribute && item[j].Nombre == "Menu")
                submenu = &item[j];
            else if (!std::ranges::count(kAttributes, item[j].Nombre.Vista()))
                xml.Error(item,
                          "item " + id + name + ": what is \"" + std::string(item[j].Nombre.Vista()) + "\"?");
        if (id.empty() ? !submenu || name.empty() : !std::ranges::count(kCommands, std::atoi(id.c_str())))
            xml.Error(item,
                      id.empty() ? "an item without command needs a name and a menu" : "no command " + id);
        if (!key.empty() && !teclas::Lee(key)) xml.Error(item, "no key \"" + key + "\"");
        if (submenu) Check(xml, *submenu);
    }
}

const std::vector<Path> kSets = {"buttons.vxml",  "keys.vxml",      "MovingMap.vxml", "buttons3D.vxml",
                                 "main.vxml",     "left.vxml",      "PopupMap.vxml",  "PopupTrack.vxml",
                                 "PopupWpt.vxml", "buttons2D.vxml", "EditPol.vxml",   "DvMenu2.vxml",
                                 "DvMenu.vxml",   "DvKeys.vxml"};

const Packer packer("Commands", kSets, [](Packing& p) {
    for (const Path& file : kSets) {
        const XmlSource xml(p, file);
        if (!xml.good) continue;
        if (xml.root.Nombre == "Menu")
            Check(xml, xml.root);
        else
            xml.Error(xml.root, "the document's element isn't \"Menu\"");
        p.Write(file, xml.bytes);
    }
});

}  // namespace
