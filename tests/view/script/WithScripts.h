#pragma once
#include "view/WithController.h"
#include "view/script/TVarnoScriptHtml.h"

// Scripts that run on one object, with the test's folder in the variable `folder`.
class WithScripts : public WithController {
protected:
    // What it echoes, or its error behind "!".
    std::string Run(const std::string& text) {
        DString failure, output;
        const std::string whole = "folder = '" + docs.string() + "/';" + text;
        return Pages().Ejecuta_VGS(whole.c_str(), failure, output) ? output.c_str()
                                                                   : "!" + std::string(failure);
    }
    // The same for the value of `x` afterwards.
    std::string X(const std::string& text) {
        return Run(text + "; shown = ''; shown << x; VarnoScript.Echo(shown);");
    }
    TVarnoScriptHtml& Pages() { return view->Tool<TVarnoScriptHtml>(); }
};
