#pragma once
#include "base/DString.h"

// Sets the folders that the program works with, and makes those that are missing; `name` is its own folder
// among the user's data. The documents lie with the settings until the user chooses otherwise.
//
// False, with the reason: the user's folder can't be written. The program then works in a temporary one, and
// forgets its settings at the end.
bool Apple_Init_Paths(const char* name, DString& error);
void DeleteTemporaryFolders();  // at the program's end
