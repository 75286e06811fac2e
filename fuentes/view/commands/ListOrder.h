#pragma once

class TElementoGPS;
class TUndoEditElementoGPS;
class TVisor_VarnoGPS;
enum TEnumCampo : int;

// The order in which the data tree shows a list, as the user chose it with "Sort by".

TEnumCampo OrderOf(const TElementoGPS& list);  // CAMPO_None: the list's own, in which things move by hand
// Says that a sorted list forbids that. False: it isn't sorted, and forbids it for another reason or not at
// all.
bool TellOfOrder(const TElementoGPS& list);
// By so many places, as a step of undo; without a view only where undo can copy the list. False: it stays.
bool MoveInList(TVisor_VarnoGPS* view, TUndoEditElementoGPS& undo, TElementoGPS& list, TElementoGPS& child,
                int places);
