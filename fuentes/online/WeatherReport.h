#pragma once
#include "base/DString.h"

// Reads what the weather service answers for a place into a text in the user's units. False: it has refused,
// or knows no weather there; `text` then tells why.
bool ReadWeather(const DString& reply, DString& text);
