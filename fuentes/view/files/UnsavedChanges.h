#pragma once
#include "base/TStringNomFitx.h"

class TElementoGPS;
class TVisor_VarnoGPS;

// Tracks, routes, waypoint files, files that hold several of these, photos, and maps that were drawn on or
// calibrated, whose changes weren't saved when the program had to end without a question, as with the user's
// session. Copies of them lie in the folder "unsaved" beside the automatic workspace, and the next start puts
// the changes back as unsaved ones. Undo doesn't know them: one key would take all of them back. A copy goes
// once its file is saved or closed. Of other changes the next start says that they are lost.

void KeepUnsavedChanges(TVisor_VarnoGPS& view);   // before the program ends
void SaveWhatSavesItself(TVisor_VarnoGPS& view);  // after that: what could be saved needs no copy
// In case of a power cut: new waypoints whose file can't hold them. Their copies are no change by others.
void KeepWhatCannotSaveItself(TVisor_VarnoGPS& view);
void PutBackUnsavedChanges(TVisor_VarnoGPS& view);  // once the workspace is open
void PutBackWaitingPhotos(TVisor_VarnoGPS& view);   // once more is open, as from a card that is back
void DropSavedCopies(TVisor_VarnoGPS& view);        // now and then

// As a line that guidance has kept since, until a power cut.
bool IsNewerThanCopy(TVisor_VarnoGPS& view, const TElementoGPS& changed, const TStringNomFitx& file);
// Gives an open file, or a member of one, what `copy` holds, as an unsaved change.
void TakeChangesFrom(TVisor_VarnoGPS& view, TElementoGPS& changed, const TStringNomFitx& copy);
