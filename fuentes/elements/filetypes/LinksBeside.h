#pragma once
#include "base/TStringNomFitx.h"
#include "elements/lifetime/RefElemento.h"

// Elements have links to files that lie beside their own, such as "photos/hut.jpg". Who saves one in another
// folder makes one of these before: while it lives, they lead there from the new file. They stay so if that
// becomes the element's own. Both ends change the element: a thread other than the main one holds ShownData.
//
// The kernel knows no links: the document hands in who does (formats/RelativeLinks.h) when it is made.
class LinksBeside {
public:
    using Function = void (*)(TElementoGPS& e, const TStringNomFitx& from, const TStringNomFitx& to);
    static inline Function Relocate = nullptr;

    LinksBeside(TElementoGPS& e, const TStringNomFitx& target);
    ~LinksBeside();
    LinksBeside(const LinksBeside&) = delete;

private:
    const TStringNomFitx own_, target_;
    RefElemento moved_;  // null: its links need no change
};
