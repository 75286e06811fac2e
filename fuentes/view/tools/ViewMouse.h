#pragma once
#include <functional>

#include "elements/lifetime/RefElemento.h"
#include "geo/plane/TPointIG.h"
#include "geo/positions/TPuntoCoord.h"

class TVisor_VarnoGPS;

// What the mouse does in the map view: pointing, selecting, panning, dragging, measuring, placing waypoints
// and editing a route. The frame calls one handler for each event; points are pixels of the view.
class ViewMouse {
public:
    enum Button : int { Left = 1, Right = 2, Middle = 16 };

    explicit ViewMouse(TVisor_VarnoGPS& view) : view_(view) {}

    void LButtonDown(const TPointIG& p);
    void CntrButtonDown(const TPointIG& p);   // adds to the selection; a drag makes a copy
    void ShiftButtonDown(const TPointIG& p);  // adds to the selection
    void AltButtonDown(const TPointIG& p);    // a drag moves the element; also for Ctrl with Shift
    void RButtonDown(const TPointIG& p);
    void MButtonDown(const TPointIG& p);
    void MouseMove(const TPointIG& p, int buttons, bool ctrl);
    void LButtonUp(const TPointIG& p);
    void CntrButtonUp(const TPointIG& p);
    void ShiftButtonUp(const TPointIG& p);  // marks a stretch of a track
    void MButtonUp(const TPointIG& p);      // the right button too
    void MouseLeave();
    void LetGoOfWhatMovedAway();  // the map moves on below the resting mouse

    TPointIG press, mouse, click;  // of the last left press, move, and left release or context menu
    // What lies under the last click. While a context menu is open, and its command runs, that is the place
    // that was clicked, wherever the map moves meanwhile.
    bool GroundAtClick(TPuntoCoord& place);
    class ContextMenu;
    // Where such a menu, or a graph's, was opened on the line of the selected track: 2.25 is a quarter of the
    // way from point 2 to the next. -1: at a point, or elsewhere.
    double betweenPoints = -1;
    bool inside = false;  // the mouse is over the view
    RefElemento dragged;
    int draggedPart = -1;
    bool ctrlHeld = false;                             // or something else forbids panning
    bool pendingPan = false;                           // the press may become a pan
    std::function<void(const TPointIG&)> takesClicks;  // a panel that gets them all, under a cross cursor

    void Escape();  // the key and its command: ends what was begun, and takes away what was measured
    void RemoveMeasuringLine();
    void DoubleClickOnRoute();
    int WaypointToGoOnFrom() const;  // in the route editor: the next one comes behind it
    void WithdrawRouteHints();

private:
    void StartDrag(const TPointIG& p, bool copy);
    void DropDragged(const TPointIG& p);
    void DropCopy(TElementoGPS& original, TPuntoCoord& place);
    bool MoveView(const TPointIG& p, bool held);
    void Hover(const TPointIG& p);
    void ShowStatus(const TPointIG& p);
    void Click(const TPointIG& p, bool grabbed, int tool);
    void HideFoundPlace();
    void EndMeasuring();
    void KeepGliding();
    void RouteMouseDown(const TPointIG& p);
    void ClickOnRoute(const TPointIG& p);
    void RouteClick(const TPointIG& p);
    void AddToRoute(TElementoGPS& route, long long position, TPuntoCoord place, TElementoGPS* model);

    TVisor_VarnoGPS& view_;
    TPuntoCoord pointedPlace_;
    TPuntoCoord menuPlace_;    // empty without a context menu
    bool onWaypoint_ = false;  // a plain press, whose drag moves nothing
    bool dragCopies_ = false;
    int selectedBefore_ = -1;   // the route's waypoint, before the press
    RefElemento chosen_;        // the route's waypoint, if the last click was on one
    RefElemento stretchTrack_;  // selected before a press with Shift
    long long stretchStart_ = -1;
};

// For as long as a context menu of the map or a graph is open, and its command runs.
class ViewMouse::ContextMenu {
public:
    explicit ContextMenu(ViewMouse& mouse) : mouse_(mouse) {}
    ContextMenu(ViewMouse& mouse, const TPointIG& click) : mouse_(mouse) {
        mouse.click = click;
        if (!mouse.GroundAtClick(mouse.menuPlace_)) mouse.menuPlace_ = TPuntoCoord();
    }
    ~ContextMenu() { mouse_.menuPlace_ = TPuntoCoord(), mouse_.betweenPoints = -1; }
    ContextMenu(const ContextMenu&) = delete;
    ContextMenu& operator=(const ContextMenu&) = delete;

    void SetPlaceOnTrack(double position);  // next to the selected point
    void FindPlaceOnTrack();                // under the click on the map, once that has selected

private:
    ViewMouse& mouse_;
};
