#pragma once
#include <string>
#include <string_view>

#include "base/DString.h"

// Passwords and keys in "gps.ini" are enciphered with the text of "gps.key" beside it; the program's settings
// do that at its start with those that were written by hand.

// before the clear text, so that a wrong key shows
inline constexpr std::string_view kStoredSecretMark = "VGPS";

// For plug-ins and the downloader, which know no settings. A clear text is itself; "" with another key.
DString ClearSecret(const DString& stored, const std::string& folder);
