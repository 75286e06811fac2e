#pragma once
#include "base/TStringNomFitx.h"
#include "elements/TTipoObjetoGPS.h"
#include "files/folders/SafePaths.h"

// What the links of a web page mean to the program, and which pages it trusts.

class TElementoGPS;

struct WebLink {
    enum Kind {
        Page,        // the view's own business
        Script,      // `text` is to be run
        ScriptFile,  // `text`: its address or path; `prefix`: statements that go before it
        File,        // `text`: its address or path
        Downloader,  // `text` starts the companion program
    };
    Kind kind = Page;
    DString text = {}, prefix = {};

    // `target` is that of an HTML link; it may carry a script, too.
    static WebLink Read(const DString& address, const DString& target);
    bool RunsSomething() const;  // which only trusted pages do unasked
};

DString WithSmallScheme(const DString& link);  // "VGPS://..." is "vgps://..."

// A "mailto:" with its address, subject and text. What else may stand there could attach the user's files.
DString PlainMail(const DString& link);

// What an element's link leads to: "page.html" is the file beside the element's own.
DString LinkOf(const TElementoGPS& element, const DString& link);

TStringNomFitx WebFolder();  // the user's copy of the program's pages
// Pages of the program's own folders, and of the maker's hosts over https.
bool IsTrustedPage(const DString& address);
DString PageAddress(const DString& page);  // a path becomes "file://..."; an address stays
