#pragma once
#include <wx/font.h>
#include <wx/gdicmn.h>

namespace downloader {

// The downloader looks as the desktop and the main program do: their letters, and their dark colours, which
// are CurrentTheme.
//
// Its window is laid out for letters of 10 points, and grows as a whole with larger ones, up to the screen.
void ReadLook(bool dark);  // before the first window

wxFont Letters();
int Scaled(int pixels);
wxSize Scaled(const wxSize& size);
wxRect Scaled(const wxRect& place);

}  // namespace downloader
