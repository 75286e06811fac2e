#pragma once
#include <wx/weakref.h>

#include "view/TVisor_VarnoGPS.h"

// The one window of class F that floats over a view, or null when there is none and `create` is false. The
// view deletes it when it goes; the main window may take it along before.
template <class F>
F* WindowOfView(TVisor_VarnoGPS& view, bool create) {
    struct Kept {
        ~Kept() { delete form.get(); }
        wxWeakRef<F> form;
    };
    auto& form = view.Tool<Kept>().form;
    if (!form && create) form = new F;
    return form;
}
