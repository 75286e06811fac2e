#pragma once
#include <string>

// The full path of the program or plug-in file that this code is linked into; "" when it can't be told.
std::string FileOfThisModule();
