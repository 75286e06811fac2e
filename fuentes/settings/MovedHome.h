#pragma once
#include "base/TStringNomFitx.h"

// The profile names files by their whole path. When it has come to another home together with them, as on a
// new computer where the user has another name, they lie below the new one.

void FollowMovedHome();  // before the settings are read, which then name the folders there

// A file below a home that the profile has left, in which it isn't, is sought below this one. False: it isn't
// such a name, and stays.
bool IsInFormerHome(TStringNomFitx& name);
