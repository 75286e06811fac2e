#pragma once
#include <functional>
#include <memory>

#include "elements/lifetime/RefElemento.h"
#include "view/commands/CommandRow.h"

class TBalizas;
class TMapa;
class TVolGPS;
struct TRectCoord;

// What the commands that change or make tracks, routes and waypoints share.
//
// A change asks before a signature is lost, is one step of undo, and is announced. Read-only data stays as it
// is.

// True: it can't be changed, and where that is for its file the user knows why.
bool TellIfReadOnly(TVisor_VarnoGPS& view, const TElementoGPS& e);
// `change` answers false when it changed nothing. `grouped`: undone with the step before.
bool ChangeElement(TVisor_VarnoGPS& view, TElementoGPS& e, const std::function<bool()>& change,
                   bool grouped = false);
// For what undo can't copy, such as a map: `back` makes the element what it was before the change, and takes
// that many bytes. A CompleteEdit has to surround the change.
void RememberHow(TVisor_VarnoGPS& view, TElementoGPS& e, std::function<void()> back, size_t bytes = 0,
                 bool grouped = false);
void RememberNewMap(TVisor_VarnoGPS& view, TElementoGPS& map);  // once it is open
// A file that has never been saved joins the document, and is selected. Null: it was refused. It gets an
// unused name: whoever renames, saves or deletes it would take a file of its name for its own.
TElementoGPS* AddNewFile(TVisor_VarnoGPS& view, std::unique_ptr<TElementoGPS> file, bool grouped = false);
// The same under its own name, whose file it takes over.
TElementoGPS* AddNamedFile(TVisor_VarnoGPS& view, std::unique_ptr<TElementoGPS> file, bool grouped = false);
void LeaveTrackOrRoute(TVisor_VarnoGPS& view);  // its editor, when a new file is selected instead
// "walk.trk", or else "walk-2.trk" ...: neither on the disk nor open.
TStringNomFitx UnusedName(TVisor_VarnoGPS& view, const TStringNomFitx& wanted);
TRectCoord SeenArea(TVisor_VarnoGPS& view);                   // on the map; empty without one
bool HasMapToDrawOn(TVisor_VarnoGPS& view);                   // else the user is told
void ShowNotice(const char* text, TboolConfig& stillWanted);  // one that he may switch off
void CloseAllOf(TVisor_VarnoGPS& view, TElementoGPS& collection, const TElementoGPS* except = nullptr);

DString TitleOf(const CommandCall& call);  // the command's name, for its dialogs
TMapa* MapOf(const CommandCall& call);     // the open map that the element is, or belongs to; may be null
// The waypoints that the element is, belongs to, or holds as a set does; else those that the user has open,
// and they may be none.
TBalizas& WaypointsFor(const CommandCall& call);
// To copy, cut or delete: in the route editor the selected waypoint, not the route; else the element.
TElementoGPS* SelectedInEditor(const CommandCall& call);
TVolGPS* TrackOf(const CommandCall& call);  // the element, or the track of that point or section; may be null
int PointOf(const CommandCall& call);       // the point of that track that is meant, or -1
// ... where the place counts: on a drawn line one is made where it was clicked. Part of a change.
int PointAtClick(const CommandCall& call, TVolGPS& track, int point);
CommandState WithTrack(const CommandCall& call);

// Rows whose handler only runs with a track, or with one of its points.
CommandRow TrackRow(TComandasVarnoGPS id, std::function<void(CommandCall&, TVolGPS&)> run);
CommandRow PointRow(TComandasVarnoGPS id, std::function<void(CommandCall&, TVolGPS&, int point)> run);
// ... and whose handler is a `change` of the track.
CommandRow TrackChangeRow(TComandasVarnoGPS id, bool (*change)(TVolGPS&));
