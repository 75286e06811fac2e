#pragma once
#include <vector>

#include "base/DString.h"

class TCampos;
class TElementoGPS;
class TstringConfig;

// What the rows of a list are, and all that follows from that: columns, their setting, buttons and title.

enum ListKind : int {
    LIST_Points = 0,
    LIST_RouteWaypoints = 1,
    LIST_Sections = 2,
    LIST_Waypoints = 3,
    LIST_Roadbook = 4,  // the points of a track that carry a waypoint
    LIST_LogBook = 14,
    LIST_Maps = 25,
    LIST_Tracks = 26,
    LIST_Routes = 28,
    LIST_ElevationModels = 29,
    LIST_Fleet = 30,
    LIST_FleetHistory = 31,
    LIST_Children = 255,  // of any other element
};

// `asked` chooses among the lists of a track; a `mode` above 0 is the history of a fleet.
ListKind KindOfList(const TElementoGPS& element, int asked = LIST_Points, int mode = -1);

struct ListButton {
    enum Target { Document, WholeList, SelectedRows };  // what its command acts on
    int command;
    Target target;
};

struct ListStyle {
    // Null: the fields that the first row has for lists.
    void (*offered)(TCampos&) = nullptr;
    void (*offeredWithoutRows)(TCampos&) = nullptr;
    void (*usual)(TCampos&) = nullptr;      // null: all that are offered
    TstringConfig& (*setting)() = nullptr;  // null: the columns aren't kept
    std::vector<ListButton> buttons = {};
    int deleteCommand = -1;
    bool ownOrder = false;  // the order is part of the data: rows are moved, not sorted
};

const ListStyle& StyleOf(ListKind kind);
DString TitleOfList(ListKind kind, TElementoGPS& element);
