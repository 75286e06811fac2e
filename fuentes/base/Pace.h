#pragma once
#include "base/TUnidades.h"

// A pace: a speed as runners tell it, in minutes for a kilometre or a mile.

inline constexpr TEnumUnidades UNI_MinutePerMile{28};

constexpr bool IsPace(int unit) { return unit == UNI_MinutePerKilometre || unit == UNI_MinutePerMile; }
// What a scale or graph shows of a value, in the user's unit: of a pace at most that of a slow walk, as who
// stands has none.
double ShownOnScale(double value, TEnumTipoMagnitudes quantity);
TEnumUnidades UnitOfPace();  // by the mile for who counts in miles
