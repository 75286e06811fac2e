#pragma once

class TVisor_VarnoGPS;

// Offers to go on with a navigation that the program's sudden end has cut short. For its start.
void ContinueInterruptedNavigation(TVisor_VarnoGPS& view);
