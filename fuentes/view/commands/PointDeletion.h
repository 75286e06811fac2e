#pragma once
#include <functional>

#include "base/DString.h"

class TVolGPS;

// Before points of a track are deleted. False: waypoints would go with them, and the user keeps those. Where
// none would, `question` is asked, if there is one.
bool MayDeletePoints(const TVolGPS& track, const std::function<bool(int index)>& goes,
                     const DString& question = "");
