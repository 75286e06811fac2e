#pragma once
#include <memory>
#include <vector>

class TElementoGPS;
class TMapa;
class TPerfil;
class TStringNomFitx;
class TVisor_VarnoGPS;

bool NeedsName(const TElementoGPS& file);  // saving it asks for one
// One that was read from another program's format has a file, though saving asks for a name.
bool HasFile(const TElementoGPS& file);
void ShowIfOutOfSight(TVisor_VarnoGPS& view, TMapa& map);
bool IsBeingCalibrated(const TElementoGPS& e);  // a map whose new calibration isn't saved yet
// Asks before its changes are lost. False: it is to stay as it is.
bool SavedOrGivenUp(TElementoGPS& file);
// Closes all that is open, without a question. `closing`: the program ends, and keeps its workspace first.
// `changed` takes over what has changes that aren't saved.
void Clear_All_2(TVisor_VarnoGPS& view, bool closing,
                 std::vector<std::unique_ptr<TElementoGPS>>* changed = nullptr);

// After the questions of Clear_All_b; undo opens all again.
bool CloseAll(TVisor_VarnoGPS& view);

constexpr const char* kOpenAgain = "open-again.cjt";  // how the names of such workspaces end
// Closes all that is open as Clear_All_b does; `workspace` then lists it, for OpenAgain. What the user
// doesn't save meanwhile comes back with its changes.
bool CloseForNow(TVisor_VarnoGPS& view, TStringNomFitx& workspace);
void BringBackChanged(TVisor_VarnoGPS& view);  // those alone, as the program ends
// The maps alone and the view, for Abrir_Perfil.
TPerfil OpenMaps(TVisor_VarnoGPS& view);
// The view goes back to where it was, or to the map that was made meanwhile. `wasOpen`: that is one of those,
// calibrated anew; the view only goes there if it doesn't show it.
void OpenAgain(TVisor_VarnoGPS& view, const TStringNomFitx& workspace, TMapa* made, bool wasOpen = false);
