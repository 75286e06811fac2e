#pragma once

#include <vector>

class TElementoGPS;

// Whether the user lets go the signatures that somebody else gave the files. Nothing has changed then.
bool AskToLoseSignature(const std::vector<const TElementoGPS*>& files);
