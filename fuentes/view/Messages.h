#pragma once
#include <vector>

#include "base/DString.h"
#include "base/MessageBoxCodes.h"

// Message boxes of the map view, under the program's name. Main thread only, and never from inside a paint.

int ShowMessage(const char* text, int flags);  // MessageBoxFlags; answers a MessageBoxAnswer
void TellNotUnderstood(const char* answer);    // to a question for a number or a time
bool AskYesNo(const char* question);
bool AskCarefully(const char* question);  // about what can't be undone: Return answers No

// Tells what is worth knowing of something that was done. An "@" before it isn't shown.
void ShowNote(const char* text);

// While it lives, errors and notes are gathered instead of shown: a script tells the errors as its own, and
// the notes when it ends.
class GatheredErrors {
public:
    GatheredErrors();
    ~GatheredErrors();
    DString text;
    std::vector<DString> notes;

private:
    GatheredErrors* const outer_;
};

DString WithName(const char* text, const char* name);  // the name in the place of its "%s"
