#pragma once
#include <vector>

#include "geocoding/TGeoCode.h"

// What somebody may mean who types an address on one line, the likeliest first.
//
// Commas part town, street and number in the order of ParseString, or street, number and town. Without commas
// every blank may be where the town begins or ends. The number stands before or behind the street's name, a
// postcode before or behind the town's. None for a text of blanks.
std::vector<TGeoCode> ReadTypedAddress(const DString& text);
std::vector<TGeoCode> ReadTypedStreet(const DString& text);  // without a town, "Mill Lane, 4"; perhaps none
