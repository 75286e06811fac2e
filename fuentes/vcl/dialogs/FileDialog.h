#pragma once
#include <functional>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TDibIGrasterizable;
class wxDialog;

// The toolkit's dialog that asks for the name of a file. Main thread only.
//
// The filter is a text of descriptions and patterns, "Tracks (*.TRK)|*.TRK|CSV File|*.CSV;*.CVS". Patterns
// match in any letter case.
struct FileDialog {
    enum Mode { Open, OpenSeveral, Save };  // Save asks nothing about a file that exists already

    Mode mode = Open;
    DString title, folder, filter;
    DString name;                   // proposed; when one is saved, its extension follows the chosen entry
    int entry = 0;                  // of the filter, from 0; on return the user's choice
    VectorS<TStringNomFitx> names;  // what he chose, with their folders

    // Fills the picture that is shown beside the chosen file. False: it isn't final, and is asked for again.
    using Preview = std::function<bool(const TStringNomFitx& file, TDibIGrasterizable& picture)>;
    Preview preview;

    bool Show();  // false: cancelled

    // Tests answer here in the user's place.
    static inline std::function<bool(FileDialog&)> Answer;
};

// The toolkit makes its own dialogs for files as wide as its letters and the preview want, or as they were
// last, whatever the screen.
void KeepWithinScreen(wxDialog& ofToolkit);
