#pragma once

class TElementoGPS;
enum TEnumCampo : int;

// The order in which the data tree shows a list, as the user chose it with "Sort by".

TEnumCampo OrderOf(const TElementoGPS& list);  // CAMPO_None: the list's own, in which things move by hand
// Says that a sorted list forbids that. False: it isn't sorted, and forbids it for another reason or not at
// all.
bool TellOfOrder(const TElementoGPS& list);
