/*
 * Counts the living DayColours, so that they may overlap; night colours need a count of zero and
 * the user's setting.
 */
#include "settings/NightColours.h"

#include <atomic>

#include "settings/TConfig.h"

static std::atomic<int> pictures_of_the_day = 0;

bool NightColours() { return !pictures_of_the_day && Config->Windows.Vision_Nocturna != 0; }

DayColours::DayColours() { pictures_of_the_day++; }
DayColours::~DayColours() { pictures_of_the_day--; }
