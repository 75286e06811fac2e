#pragma once
#include "base/MessageBoxCodes.h"

// The flags of a question about what can't be undone: Return answers No.
constexpr int MB_NoFirst = 0x100;
constexpr int MB_CarefulQuestion = MB_YesNo | MB_Warning | MB_NoFirst;
