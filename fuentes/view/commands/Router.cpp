// Leads a command to its row.
#include <array>
#include <stdexcept>
#include <unordered_map>

#include "document/TDatos_VarnoGPS.h"
#include "files/ini/TvarConfig.h"
#include "geo/views/TTipoInvalidate.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"

// The list of topics is included twice: here it declares the functions, below it fills the array
// with them. A new topic needs its line in topics.def and a function of that name that returns its
// rows.
#define TOPIC(function) CommandRows function();
#include "view/commands/topics.def"
#undef TOPIC

namespace {

constexpr CommandRows (*kTopics[])() = {
#define TOPIC(function) function,
#include "view/commands/topics.def"
#undef TOPIC
};

using RowsOfCommand = std::array<CommandRow, TABLE_Global + 1>;  // those without a handler are none

// The index is built at the first question and never changes afterwards, so the pointers into it
// stay good. Null means that no topic has the command.
const RowsOfCommand* Rows(TComandasVarnoGPS id) {
    static const auto kAll = [] {
        std::unordered_map<TComandasVarnoGPS, RowsOfCommand> rows;
        for (const auto topic : kTopics)
            for (CommandRow& row : topic()) {
                // One command may have a row in several tables, each in its own place. Two rows
                // for the same command and table are a mistake in the topics, told by an
                // exception; a place counts as taken once it has a handler.
                CommandRow& place = rows[row.id][row.table];
                if (place.run) throw std::logic_error("Two rows for command " + std::to_string(row.id));
                place = std::move(row);
            }
        return rows;
    }();
    const auto found = kAll.find(id);
    return found == kAll.end() ? nullptr : &found->second;
}

// Goes up from the given table to TABLE_Global and takes the first row with a handler. A command
// with rows for both an element and the desktop thus runs the desktop's when nothing is selected
// and the search began lower.
const CommandRow* FindRow(TComandasVarnoGPS id, CommandTable first, bool withElement) {
    const RowsOfCommand* rows = Rows(id);
    for (int table = first; rows && table <= TABLE_Global; table++)
        if ((*rows)[table].run && (withElement || table != TABLE_Element)) return &(*rows)[table];
    return nullptr;
}

// The call is a copy, so what a handler changes in it, such as param or made, is seen here and not
// by the caller. The result is 0 without a row, the address of what was made if there is
// something, and otherwise 1, except for TABLE_AnyElement, which gives 0.
intptr_t Run(const CommandRow* row, CommandCall call) {
    if (!row) return 0;
    const DString param = call.param;  // who asked may be gone before it is done
    call.param = param.c_str();
    // Rows of the desktop and global tables work on the selected object, whatever element the
    // caller passed.
    if (row->table >= TABLE_Desktop) call.element = call.view.GetObjetoSeleccionado();
    row->run(call);
    return call.made ? reinterpret_cast<intptr_t>(call.made) : row->table != TABLE_AnyElement;
}

}  // namespace

bool TVisor_VarnoGPS::HasCommand(int id) { return Rows(id); }

intptr_t TVisor_VarnoGPS::Ejecuta_Comanda_ObjD(int id, const char* param, bool flag, TMonitorProc* monitor) {
    Verifica_Objetos_SenySelec();
    return Ejecuta_Comanda_Obj(id, GetObjetoSeleccionado(), flag, param, -1, monitor);
}

intptr_t TVisor_VarnoGPS::Ejecuta_Comanda_Obj(int id, TElementoGPS* e, bool flag, const char* param, int ms,
                                              TMonitorProc* monitor) {
    // A selection of several elements gets its own handling first. If that doesn't take the
    // command, the selection goes on to the rows like any other element.
    if (e == &Datos().selection && Ejecuta_Comanda_MultpObj(id)) return 1;
    return Run(FindRow(id, TABLE_AnyElement, e), {*this, id, e, param ? param : "", flag, ms, monitor});
}

intptr_t TVisor_VarnoGPS::Ejecuta_Comanda(int id, bool flag, const char* param, int ms,
                                          TMonitorProc* monitor) {
    // The search starts at the desktop, so rows for elements are out of reach here even if
    // something is selected.
    return Run(FindRow(id, TABLE_Desktop, false),
               {*this, id, nullptr, param ? param : "", flag, ms, monitor});
}

bool TVisor_VarnoGPS::Post_Ejecuta_Comanda_ObjD(int id, const char* param) {
    // False tells the caller that nobody listens, and so nothing was posted.
    if (!Window().onEjecutaComandaPost) return false;
    Window().onEjecutaComandaPost(id, param);
    return true;
}

bool IsCommandForSeveral(TComandasVarnoGPS id);  // in MultipleSelection.cpp

CommandState TVisor_VarnoGPS::Obten_Estado_Boton_2(int id, const char* param) {
    TElementoGPS* const e = GetObjetoSeleccionado();
    // The rows are not asked about a command that works on several elements at once; it gets the
    // default state, as do rows without a state function.
    if (e == &Datos().selection && IsCommandForSeveral(id)) return {};
    const CommandRow* row = FindRow(id, TABLE_AnyElement, e);
    if (!row) return {.enabled = false};
    CommandState state = row->state ? row->state({*this, id, e, param ? param : ""}) : CommandState();
    // The element has a say just in the rows of its own two tables.
    if (!e || row->table > TABLE_Element) return state;

    int picture = 0, unused = 0;
    bool enabled = true, checked = state.checked;
    // If the element answers, it can disable what the row enables but not the reverse, since both
    // must agree. Its check mark replaces that of the row, which it was given to start from. The
    // picture is not used.
    if (e->Obten_Estado_Boton(id, picture, unused, enabled, checked))
        return {state.enabled && enabled, checked};
    return state;
}

// ---- Usual rows

StateOfCommand OnKind(TTipoObjetoGPS kind) {
    return [kind](const CommandCall& call) {
        return CommandState{call.element && call.element->Tipo() == kind};
    };
}

CommandState WithElement(const CommandCall& call) { return {call.element != nullptr}; }

CommandState WithMap(const CommandCall& call) { return {!call.view.Visor2DVacio()}; }

// The setting is passed as a function and not as an address, because rows are built once and kept:
// each run and each question for the state looks it up again.
CommandRow SettingSwitch(TComandasVarnoGPS id, CommandTable table, TboolConfig* (*setting)()) {
    const auto run = [setting](CommandCall& call) {
        *setting() = !*setting();
        call.view.InvalidateAll();
        call.view.Actu_Checks_Global();
    };
    return {id, table, run, [setting](const CommandCall&) { return CommandState{true, *setting()}; }};
}
