#pragma once
#include "base/TStringNomFitx.h"

// Batch tools for scripts that prepare data files.
class TMapFactoryUtils {
public:
    // Copies an XML file with only the elements for some platforms ("A|B"). An element's children "add" and
    // "remove" list those that it is only for, and not for; they aren't copied.
    static bool CreateSpecificVXML(const TStringNomFitx& input, const TStringNomFitx& output,
                                   const char* rootName, const DString& platforms, DString& error);
};
