#pragma once
#include <vector>

#include "geocoding/TGeoCode.h"

constexpr int kShortestPostcode = 4;  // digits

// What somebody may mean who types an address on one line, the likeliest first.
//
// Commas part town, street and number in the order of ParseString, or street, number and town. Without commas
// every blank may be where the town begins or ends. The number stands before or behind the street's name, a
// postcode before or behind the town's. Signs for a number, as in "nº 4", don't count. A dash or slash
// between blanks may stand for a comma. None for a text of blanks.
std::vector<TGeoCode> ReadTypedAddress(const DString& text);
// "Mill Lane 4, 2nd floor, Old Town, 9490 Wells, Country": the first field with each of the others as its
// town, and then those behind it, which may be the street as well: "Bar 25, Mill Lane 4, Wells". None when
// the first one has no house number.
std::vector<TGeoCode> ReadTypedLetter(const DString& text);
// "Mill Lane 4 Flat 2, Wells (UK)" without what stands behind the house number, and in brackets: "Mill Lane
// 4, Wells". Empty: there is nothing of that kind.
DString WithoutFlat(const DString& text);
// "2nd floor", "Flat 4", "Block B", "R/C" without what tells the floor or the door.
DString WithoutDoor(const DString& line);
std::vector<TGeoCode> ReadTypedStreet(const DString& text);  // without a town, "Mill Lane, 4"; perhaps none
std::vector<TGeoCode> ReadTypedTown(const DString& text);    // with its postcode, "9490 Wells"; perhaps none
