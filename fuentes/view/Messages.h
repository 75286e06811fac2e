#pragma once
#include "base/DString.h"
#include "base/MessageBoxCodes.h"

// Message boxes of the map view, under the program's name. Main thread only, and never from inside a paint.

int ShowMessage(const char* text, int flags);  // MessageBoxFlags; answers a MessageBoxAnswer
bool AskYesNo(const char* question);

// While it lives, error messages are gathered instead of shown: a script tells them as its own.
class GatheredErrors {
public:
    GatheredErrors();
    ~GatheredErrors();
    DString text;

private:
    GatheredErrors* const outer_;
};

DString WithName(const char* text, const char* name);  // the name in the place of its "%s"
