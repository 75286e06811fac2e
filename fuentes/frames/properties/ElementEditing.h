#pragma once
#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TPuntoCoord.h"

class DString;
class TDatos_VarnoGPS;
class TElementoGPS;
class TValCampo;
class TVisor_VarnoGPS;
enum TEnumCampo : int;

// What the user changes in panels. Changes of open data can be undone, and all panels hear of them; other
// elements, such as pages of options, are simply changed. Main thread only.

TDatos_VarnoGPS* OpenData();  // the document, or null
TVisor_VarnoGPS* MainView();  // the controller of the window's map view, or null

// Before something that a value only refers to is changed in place, such as a position: undo needs the
// element as it was. Answers how many steps are new.
int RememberElement(TElementoGPS& e);
// Gives a field another value, in the user's units. False: refused, and the user knows why. A value with an
// `objeto` has changed the element already: see above.
bool Modifica_Campo_Global3(TElementoGPS& e, TEnumCampo field, TValCampo& val);
// After the last step of undo may have moved the waypoint of a route, which the element is, or belongs to:
// the way leads there as if it had been dragged. It stays selected, for the rest of its coordinates.
void TakeWayAlong(TElementoGPS& e, const TPuntoCoord& before);
TPuntoCoord PlaceOfWaypoint(TElementoGPS& e);  // to be kept before; empty when it is none
void Modificado_Objetos(TElementoGPS* e);      // tells all panels; null: anything
void SelectObject(TElementoGPS* e);            // in the window: all panels show it
void ShowError(const DString& error);          // "" shows nothing

// The element that is being dragged from one of the program's panels.
inline RefElemento DraggedElement;
