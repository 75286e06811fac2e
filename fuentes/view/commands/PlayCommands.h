#pragma once

class TVisor_VarnoGPS;

// Playing tracks back: the document's play clock runs, and each visible track shows where it was at that
// time.

bool AdvancePlay(TVisor_VarnoGPS& view, double elapsedMs);  // true: it goes on
void PaintPlayedPositions(TVisor_VarnoGPS& view);           // over the data
