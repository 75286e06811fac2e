#pragma once
#include "base/MessageBoxCodes.h"

// A message box over the window in front; returns when it was answered. From a worker's thread it hands over
// to the main one and waits. Takes MessageBoxFlags, and gives a MessageBoxAnswer.
int Application_MessageBox(const char* text, const char* title, int flags);  // no title: the program's name
