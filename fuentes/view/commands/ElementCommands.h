#pragma once

class TElementoGPS;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// Those commands on any element that other code runs too.

// A hidden element is shown first.
bool Click_Command_Popup_Vistas_Zoom_To_It(TVisor_VarnoGPS& view, TElementoGPS& e, bool animated,
                                           bool northUp);

// The anchor is a waypoint of the view's own, which the camera follows; `follow`: it goes there now.
void SetAnchorOnCoords(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool follow);
bool IsViewAnchor(TVisor_VarnoGPS& view, const TElementoGPS* e);
void Click_Command_Popup_Vistas_CancelAnchor(TVisor_VarnoGPS& view);
