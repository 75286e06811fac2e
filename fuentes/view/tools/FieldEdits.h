#pragma once

class TDatos_VarnoGPS;
class TElementoGPS;
class TUndoEditElementoGPS;
class TValCampo;
enum TEnumCampo : int;

// Gives a field another value, in the user's units. False: refused, and the user knows why.
//
// A change of open data can be undone, and the document hears of it; other elements, such as pages of
// options, are simply changed, also without a document. A value with an `objeto` has changed the element
// already.
bool ChangeField(TDatos_VarnoGPS* document, TElementoGPS& e, TEnumCampo field, TValCampo& value);

// Keeps what a change of the field changes, as one action. Answers the steps pushed.
int RememberField(TDatos_VarnoGPS& document, TElementoGPS& e, TEnumCampo field);

// Keeps the element as it is, or each member of a multiple selection, as one action. Answers the steps
// pushed.
int RememberWhole(TUndoEditElementoGPS& undo, TElementoGPS& e);
