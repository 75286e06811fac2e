#pragma once
#include "base/DString.h"
#include "base/MessageBoxCodes.h"

// Message boxes of the map view, under the program's name. Main thread only, and never from inside a paint.

int ShowMessage(const char* text, int flags);  // MessageBoxFlags; answers a MessageBoxAnswer
bool AskYesNo(const char* question);
DString WithName(const char* text, const char* name);  // the name in the place of its "%s"
