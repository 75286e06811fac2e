#pragma once
#include "base/DString.h"

// Asks for a folder, beginning at `folder`, or at `defaultPath` when that is empty. False: cancelled.
bool SelectDirectory(void* unusedParent, const char* message, DString& folder, const char* defaultPath = "");
