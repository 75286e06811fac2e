#pragma once
#include "mapindex/import/FilesToMake.h"

class TVisor_VarnoGPS;

// Jobs that make several files under names that the user hasn't chosen one by one.

// Asks once before files are replaced. With No they stay, and theirs aren't made.
void AskBeforeReplacing(FilesToMake& job);

// Opens the first that was made, and tells where the others lie and what could not be imported. Null: none
// was made.
TElementoGPS* OpenAndTell(TVisor_VarnoGPS& view, const FilesToMake& job);
