#pragma once
#include <wx/bmpbndl.h>

#include "base/DString.h"

namespace downloader {

// The texts and pictures that the program carries inside itself.

wxBitmapBundle Picture(const char* name);  // "header", of data/downloader/pictures

// From now on all texts are in that language ("de"); English when there is none of that name. True: it reads
// from right to left.
bool SelectLanguage(const DString& code);

wxString Shown(const DString& text);  // for a control: each line goes in the language's direction

}  // namespace downloader
