/*
 * Answers questions about commands, such as name, icon, repetition and the sets they may stand in,
 * from one constant table built from commands.def. The single lookups go through Find, a binary
 * search that relies on the sorted order checked at compile time. TListaTodasComandas instead
 * walks the whole table and picks rows by the letter of a set.
 */
#include <algorithm>
#include <string_view>

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"

namespace {

struct Comanda {
    TComandasVarnoGPS id;
    const char *nombre, *texto;
    int icono;
    bool repeats;
    // One letter for each kind of set that may hold the command, see Letter; an `x` at the end
    // marks one that can be ticked. So "mkx" means main menu, keys and a tick.
    std::string_view sets;
};

// Commands.h builds its constants from the same rows, so numbers and table agree. A new column has
// to be added to the macro in both places.
constexpr Comanda kCommands[] = {
#define COMMAND(constant, id, nombre, texto, icono, repeats, sets) {id, nombre, texto, icono, repeats, sets},
#include "commands/commands.def"
#undef COMMAND
};
// Looks for a neighbour that is not smaller than the next: 10, 12, 12 stops the build as much as
// 12, 10 does.
static_assert(std::ranges::adjacent_find(kCommands, std::ranges::greater_equal(), &Comanda::id) ==
                  std::end(kCommands),
              "The rows of commands.def stand in the order of their numbers, and each number stands once.");

const Comanda* Find(TComandasVarnoGPS id) {
    const auto* c = std::ranges::lower_bound(kCommands, id, {}, &Comanda::id);
    return c != std::end(kCommands) && c->id == id ? c : nullptr;
}

// Several kinds share a letter and so offer the same commands. 0 stands for an unknown kind, for
// which Set_Comandas leaves the list empty.
char Letter(int type) {
    switch (type) {
        case TC_MainMenu:
            return 'm';
        case TC_Buttons:
        case TC_Buttons2D:
            return 'b';
        case TC_Keys:
        case TC_DruvelKeys:
            return 'k';
        case TC_Buttons3D:
            return '3';
        case TC_MovingMap:
        case TC_DruvelMenu:
        case TC_DruvelButtons:
            return 'g';
        case TC_LeftPanel:
            return 'b';
        case TC_EditPolylines:
            return 'e';
        case TC_PopupMap:
            return 'p';
        case TC_PopupTrack:
            return 't';
        case TC_PopupWpt:
            return 'w';
        default:
            return 0;
    }
}

}  // namespace

void NomComanda(TComandasVarnoGPS id, DString& name, const char*) {
    const Comanda* c = Find(id);
    name = !c ? "" : *c->texto ? c->texto : c->nombre;
    if (!c || !*c->texto) return;
    TIdiomaDef::Sustituye_Id_Idioma(name);
    // A text that is still marked as missing, or that came back unchanged, has no translation, so
    // the fixed name is shown.
    if (name.strstr("_???_") >= 0 || name == c->texto) name = c->nombre;  // without a language file
}

int IDiconComanda(TComandasVarnoGPS id, bool, bool) {
    const Comanda* c = Find(id);
    return c ? c->icono : -1;
}

bool ComandaRepetitiva(TComandasVarnoGPS id) {
    const Comanda* c = Find(id);
    return c && c->repeats;
}

bool IsTickableCommand(TComandasVarnoGPS id) {
    const Comanda* c = Find(id);
    return c && c->sets.ends_with('x');
}

void TListaTodasComandas::Set_Comandas(int type) {
    clear();
    const char letter = Letter(type);
    for (const Comanda& c : kCommands)
        if (letter && c.sets.find(letter) != c.sets.npos) push_back(c.id);
}

void TListaTodasComandas::SortAlpha() {
    std::vector<std::pair<DString, TComandasVarnoGPS>> names;
    // Names are looked up once for each command, not in each comparison. Equal names keep their
    // former order.
    for (const TComandasVarnoGPS id : *this) NomComanda(id, names.emplace_back(DString(), id).first);
    std::ranges::stable_sort(names,
                             [](const auto& a, const auto& b) { return a.first.Strcmpi(b.first) < 0; });
    std::ranges::transform(names, begin(), [](const auto& n) { return n.second; });
}
