#pragma once
#include "base/DString.h"

// What a function leaves in the `error` that its caller gave it.
//
// Who fails answers false and leaves the reason. After a success there may be a note, which tells the user
// what is worth knowing, such as that lines were skipped: "@", then one a line.

// `return Fail(error, reason)`: replaces what was there.
inline bool Fail(DString& error, const DString& reason, const char* detail = "") {
    error = DString(reason) << detail;
    return false;
}

inline bool IsNote(const char* error) { return *error == '@'; }
inline const char* NoteText(const char* error) {
    return error + IsNote(error);
}  // what is shown, of a reason too

// Joins the notes that are there, and replaces a reason.
inline void AddNote(DString& error, const char* note) {
    if (IsNote(error))
        error << "\n" << note;
    else
        error = DString("@") << note;
}
