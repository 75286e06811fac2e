#pragma once
#include "base/DString.h"

namespace downloader {

inline constexpr char kFirstScheme[] = "varnoinstallwizard:", kSecondScheme[] = "varnoinstallwizard2:";

// Who has followed the link on the maker's page, as that page says. Any other page can say it too.
struct LaunchRecord {
    bool loginOK = false;
    DString sessionId, Idioma, Email, Pwd, Token;

    // `parameters`: a JSON object, packed and enciphered. False: with the reason, and all that could be read.
    bool Read(const DString& parameters, DString& error);
};

// What follows the scheme in the address, up to a blank. The second program answers to both schemes.
DString GetInstallParams(const DString& url);

}  // namespace downloader
