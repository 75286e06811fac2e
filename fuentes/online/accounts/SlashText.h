#pragma once
#include "base/DString.h"

// Texts of options, "/command=200 /msg=No%20such%20user!@": a value ends at a blank, or at "!@". What the
// user has typed or a server has sent is escaped in them, so that it can't end a value or add an option.

inline DString SlashValue(DString value) {
    value.Codifica_String_url(false, true);
    return value;
}

inline DString SlashParam(const DString& options, const char* key, const char* end = " ") {
    DString value = options.GetParam(key, end);
    value.DescodificaComasRet();
    return value;
}

constexpr const char* kSlashEnd = "!@";
