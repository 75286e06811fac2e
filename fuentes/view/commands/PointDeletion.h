#pragma once
#include <functional>

class TVolGPS;

// Before points of a track are deleted. False: waypoints would go with them, and the user keeps those.
bool MayDeletePoints(const TVolGPS& track, const std::function<bool(int index)>& goes);
