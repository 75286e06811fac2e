#pragma once
#include "files/translations/TIdiomaDef.h"
#include "navigation/mobile/MobileParts.h"
#include "view/commands/CommandRow.h"

// What the sources of the map view's moving map share.

using Mobile = TDatosMovilMovingMap;

// "CenterMode_MovingMap".
enum FollowMode : int { FOLLOW_Never = 0, FOLLOW_InView = 1, FOLLOW_Ahead = 2, FOLLOW_Centred = 3 };

inline TControlFlota& Fleet(TVisor_VarnoGPS& view) { return view.Datos().Flota(); }
inline Mobile* SelectedMobile(TVisor_VarnoGPS& view) { return Fleet(view).MovilSeleccionado(); }

// How far the route that the mobile follows leads to that speed camera beside it; negative: it doesn't, or no
// longer.
double DistanceAhead(TVisor_VarnoGPS& view, const Mobile& mobile, const TBaliza& camera);

void PostNotice(TVisor_VarnoGPS& view, const DString& text, int flags);  // a box, after the present event

// Rows of commands without an element: one that needs only the view, and one that needs the selected mobile.
CommandRow ViewRow(TComandasVarnoGPS id, std::function<void(TVisor_VarnoGPS&)> run,
                   StateOfCommand state = {});
CommandRow MobileRow(TComandasVarnoGPS id, std::function<void(CommandCall&, Mobile&)> run,
                     std::function<bool(Mobile&)> enabled = {});
