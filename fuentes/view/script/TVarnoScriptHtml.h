#pragma once
#include "view/script/TVarnoScript.h"

// Fills templates: each script between "<@@@[" and "]@@@>" gives way to what it echoes.
//
// Variables stay from block to block and from page to page. The web panel's holder is `view.Tool<>()`. Main
// thread only. A failure with an empty error text is a cancel.
class TVarnoScriptHtml {
public:
    explicit TVarnoScriptHtml(TVisor_VarnoGPS& view) : script_(view) {}

    // `prefix` is run before each block. After a failure the output file is as it was.
    bool Parse(const TStringNomFitx& page, const DString& prefix, const TStringNomFitx& output,
               DString& error);
    bool Ejecuta_VGS(const DString& text, DString& error, DString& output);

    static DString Naming(const char* variable, TElementoGPS& element);  // a prefix that hands it to the page

private:
    bool RunBlock(const DString& text, ScriptText& echoed, DString& error);

    TVarnoScript script_;
};
