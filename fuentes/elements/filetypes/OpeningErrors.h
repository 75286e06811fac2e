#pragma once
#include "base/TStringNomFitx.h"

// Why a file didn't open, in the user's words. Readers and plug-ins tell it in one language only, and many
// name only what they stumbled over: then the file is called damaged, and the log keeps what they said. One
// that this user may not read isn't damaged.
DString WhyNotOpened(const TStringNomFitx& file, const DString& told);
