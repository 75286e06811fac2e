#pragma once
#include <wx/stattext.h>

namespace downloader {

// Writes a text into a control and shows it there: broken to the width of the room, and in smaller letters
// where it would be higher. `link`, when there is one, goes on with the last line.
void Write(wxStaticText& control, const wxString& text, const wxRect& room, wxWindow* link = nullptr);

// The same in the middle of the room.
void WriteCentred(wxStaticText& control, const wxString& text, const wxRect& room);

}  // namespace downloader
