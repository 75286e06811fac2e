/*
 * Checks the menu files against the command table and against the program's own sources. The
 * packer first gathers the CMD_ names that occur in the sources, then walks each menu tree with
 * Check. An item's number leads through kCommands to its constant, and that constant must be among
 * the gathered names. Files go out with their bytes unchanged, provided that no error was found in
 * any of them.
 */
#include <algorithm>
#include <set>

#include "commands/Keys.h"
#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// The menus, toolbars and key tables that the program comes with. They must name commands that there are, and
// that some source answers: the program leaves out the others.

namespace {

// Ties the number that a menu file uses to the name that sources use, since the two checks need
// one each.
struct Command {
    int id;
    std::string_view constant;
};
constexpr Command kCommands[] = {
#define COMMAND(constant, id, ...) {id, #constant},
#include "commands/commands.def"
#undef COMMAND
};

// The constants that sources name.
std::set<std::string, std::less<>> ReadNamedCommands(Packing& p) {
    constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";
    std::set<std::string, std::less<>> named;
    for (const Path& file : p.Sources()) {
        // A .def file can list constants without running them, as commands.def does, so a name
        // there doesn't count.
        if (file.extension() == ".def") continue;
        const std::string text = p.Read(file);
        for (size_t at = text.find("CMD_"); at != text.npos;) {
            // Takes the whole identifier: "case CMD_ZOOM_IN:" yields CMD_ZOOM_IN and doesn't count
            // for CMD_ZOOM. At the end of the text the search gives npos, which min turns into the
            // size.
            const size_t end = std::min(text.find_first_not_of(kLetters, at), text.size());
            named.insert(text.substr(at, end - at));
            at = text.find("CMD_", end);
        }
    }
    return named;
}

constexpr std::string_view kAttributes[] = {"id",      "key",     "name",     "param",    "icon",
                                            "default", "version", "platform", "prodvers", "proto"};

void Check(const XmlSource& xml, const TItemXML& menu, const std::set<std::string, std::less<>>& named) {
    for (int i = 0; i < menu.Numero(); i++) {
        const TItemXML& item = menu[i];
        if (!(item.Nombre == "Item")) {
            // An attribute that stands directly in a menu is reported at that menu.
            xml.Error(item.IsAttribute ? menu : item,
                      "<" + std::string(item.Nombre.View()) + "> isn't an Item");
            continue;
        }
        const std::string id = item["id"], key = item["key"], name = item["name"];
        const TItemXML* submenu = nullptr;
        for (int j = 0; j < item.Numero(); j++)
            if (!item[j].IsAttribute && item[j].Nombre == "Menu")
                submenu = &item[j];
            else if (!std::ranges::count(kAttributes, item[j].Nombre.View()))
                xml.Error(item,
                          "item " + id + name + ": what is \"" + std::string(item[j].Nombre.View()) + "\"?");
        // Without an id this looks for 0, and the result goes unused, as both tests below ask for
        // the id first.
        const Command* command = std::ranges::find(kCommands, std::atoi(id.c_str()), &Command::id);
        // The order matters: command may be dereferenced in the next branch because an unknown
        // number has already been caught here.
        if (id.empty() ? !submenu || name.empty() : command == std::end(kCommands))
            xml.Error(item,
                      id.empty() ? "an item without command needs a name and a menu" : "no command " + id);
        else if (!id.empty() && !named.contains(command->constant))
            xml.Error(item, "nothing runs " + std::string(command->constant) +
                                ": it needs a row in a file of fuentes/view/commands (see CommandRow.h)");
        if (!key.empty() && !keycode::Lee(key)) xml.Error(item, "no key \"" + key + "\"");
        // Each level gets the same set of names, so the sources are read once for all menus.
        if (submenu) Check(xml, *submenu, named);
    }
}

const std::vector<Path> kSets = {"buttons.vxml",  "keys.vxml",      "MovingMap.vxml", "buttons3D.vxml",
                                 "main.vxml",     "left.vxml",      "PopupMap.vxml",  "PopupTrack.vxml",
                                 "PopupWpt.vxml", "buttons2D.vxml", "EditPol.vxml",   "DvMenu2.vxml",
                                 "DvMenu.vxml",   "DvKeys.vxml"};

const Packer packer("Commands", kSets, [](Packing& p) {
    const auto named = ReadNamedCommands(p);
    for (const Path& file : kSets) {
        const XmlSource xml(p, file);
        // A file that isn't good is neither checked nor written, and the loop goes on to the next
        // one.
        if (!xml.good) continue;
        if (xml.root.Nombre == "Menu")
            Check(xml, xml.root, named);
        else
            xml.Error(xml.root, "the document's element isn't \"Menu\"");
        p.Write(file, xml.bytes);
    }
});

}  // namespace
