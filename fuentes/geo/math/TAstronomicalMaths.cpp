/*
 * Turns a calendar date into a Julian day, taking January and February as months 13 and 14 of the
 * year before, so that the leap day comes last.
 */
#include "geo/math/TAstronomicalMaths.h"

#include <cmath>

float TAstronomicalMaths::calcJD(int year, int month, int day) {
    if (month <= 2) year--, month += 12;
    const int century = static_cast<int>(std::floor(year / 100.0));
    const int gregorian = 2 - century + static_cast<int>(std::floor(century / 4.0));
    return static_cast<float>(gregorian + std::floor(365.25 * (year + 4716)) +
                              std::floor(30.6001 * (month + 1)) + day - 1524.5);
}
