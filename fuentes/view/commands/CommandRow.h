#pragma once
#include <functional>
#include <vector>

#include "commands/Commands.h"
#include "view/TVisor_VarnoGPS.h"

// The commands of the map view are rows of tables: an id, what it does, and how menus show it.
//
// A topic keeps its handlers and rows in a file of its own, and names its function in topics.def:
//
//     static void Click_Command_Popup_Vuelos_Invertir(CommandCall& call) { ... *call.element ... }
//
//     CommandRows TrackCommands() {
//         return {{CMD_ReverseTrack, TABLE_Element, Click_Command_Popup_Vuelos_Invertir, OnKind(OBJ_Track)}};
//     }
//
// An id without a row is grey in every menu. Scripts and other code run commands whatever their state says,
// so a handler checks its element itself.

class TboolConfig;

// In the order in which they are asked. An id may have a row in each.
enum CommandTable {
    TABLE_AnyElement,  // A: the element may be null
    TABLE_Element,     // B: only asked with an element
    TABLE_Desktop,     // C: no element
    TABLE_Global,      // D: no element
};

struct CommandCall {
    TVisor_VarnoGPS& view;
    TComandasVarnoGPS id;
    TElementoGPS* element = nullptr;  // in the tables without one: the selected element
    const char* param = "";           // never null
    bool flag = false;
    int ms = -1;  // for how long its key or button has been held
    TMonitorProc* monitor = nullptr;
    TElementoGPS* made = nullptr;  // the answer, for scripts: what was opened or created
};

struct CommandState {
    bool enabled = true;   // it has something to act on
    bool checked = false;  // its setting, tool or panel is on
};

using CommandHandler = std::function<void(CommandCall&)>;
using StateOfCommand = std::function<CommandState(const CommandCall&)>;

struct CommandRow {
    TComandasVarnoGPS id;
    CommandTable table;
    CommandHandler run;
    StateOfCommand state = {};  // empty: always enabled
};
using CommandRows = std::vector<CommandRow>;

// Usual states.
StateOfCommand OnKind(TTipoObjetoGPS kind);         // the element is of that kind
CommandState WithElement(const CommandCall& call);  // there is one
CommandState WithMap(const CommandCall& call);      // the view isn't empty

// A row that switches a setting and repaints: `SettingSwitch(id, table, [] { return &Config->Mapa.X; })`.
CommandRow SettingSwitch(TComandasVarnoGPS id, CommandTable table, TboolConfig* (*setting)());
