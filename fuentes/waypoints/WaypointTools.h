#pragma once
#include <memory>
#include <vector>

#include "base/DString.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TPointIG.h"

class IDCcoord;
class TBaliza;
class TElementoGPS;
class TPolilineaCoords;
class TValCampo;
class TVectorComandas;
enum TEnumCampo : int;
struct TPuntoCoord;

// What the sources of waypoints, their files and routes share.

// Answers of Dragable and PuedeCopiarCortarPegarBorrar.
enum : int { DragRefused = 0, DragCopies = 1, DragAsFile = 2, DragMoves = 3, AllEditCommands = 15 };

bool MovesOnMap(TBaliza& waypoint);  // when it is dragged with Ctrl and Shift
// Where a view shows it, and the mouse finds it: in 3D never below the ground. Its own altitude stays.
TPuntoCoord PlaceShown(const IDCcoord& dc, const TBaliza& waypoint);
bool SymbolCovers(IDCcoord& dc, TBaliza& waypoint, TPointIG pixel);  // its name doesn't count

// The field by which all waypoint files are sorted; CAMPO_None: each keeps its own order, as it does until
// the user has chosen another.
TEnumCampo OrderOfWaypointFiles();

// Where a context menu is asked for, beside EFlagsContextMenuElemGPS; bits.
enum : unsigned { MenuOfListRow = 0x08, MenuOfNewItems = 0x40, MenuOfSearchResult = 0x200 };

std::unique_ptr<TPolilineaCoords> CopyOfPath(const TPolilineaCoords& path, TElementoGPS* owner);

inline constexpr const char* kRoutePointName = "r";  // with a number, as that of other new waypoints
bool IsDefaultName(const TStringNomFitx& name);
void TakeBackDefaultName();  // the last one that a list gave, when its waypoint isn't made after all

DString SymbolOfNewRoutePoints();   // by the settings; may be ""
DString LengthText(double metres);  // in the unit that suits it
void AddCommands(TVectorComandas& menu, std::initializer_list<int> commands);
void ClearValue(TValCampo& value);

// When the ground is asked again for heights that were still being read.
constexpr unsigned kGroundRetryMs = 3000;

constexpr int kFlatView = 0, View3D = 2;                          // a drawing context's `modo`
constexpr size_t kMostWithLabels = 100, kMostWithSymbols = 5000;  // in sight, of one list
// Pixels that they reach from their place: a pin with its symbol, and a name.
constexpr int kSymbolReach = 48, kLabelReach = 200;
int ReachIntoView(const IDCcoord& dc);  // how far beside a view a waypoint may stand that shows in it

inline bool WithinZoomLimit(float limit, double pixelsPerMetre) {
    return limit <= 0 || pixelsPerMetre <= 1e-7 || 100 / pixelsPerMetre <= limit;
}
TColorIG RubberBandColour();

struct NamedWaypoint {
    TBaliza* waypoint;
    TPointIG at;    // pixel
    int selection;  // of TBaliza::ESelection
};

// Writes names beside symbols that are painted already, but none over another name or symbol: it goes to
// another side, or is left out. The selected ones keep their place; then the list's order counts. Gives those
// whose names aren't in their own place.
std::vector<const TBaliza*> PaintNames(IDCcoord& dc, const std::vector<NamedWaypoint>& waypoints);
