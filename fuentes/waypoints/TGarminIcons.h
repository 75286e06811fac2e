#pragma once
#include "base/DString.h"

// Translates between the names of waypoint symbols and what receivers and other programs call them. Texts
// match in any letter case; of several rows the first counts. Any thread may ask.
struct TGarminIcons {
    static int Busca_GarminID(const char* symbol);    // unknown: that of "Waypoint"
    static int Busca_Garmin12ID(const char* symbol);  // of the older receivers; unknown: 0
    static char Busca_MLR_ID(const char* symbol);
    static const char* Busca_Mag_ID(const char* symbol);
    static const char* PlainName(const char* symbol);  // of one that is named with its pack's path
    // As GPX files have it; unknown: the name itself; "" for a picture's path, which only this computer
    // knows.
    static const char* MapSourceText(const char* symbol);

    static DString Busca_StrIcon(int number);         // unknown: "_garminID" and the number
    static const char* Busca_StrIconG12(int number);  // unknown: ""
    static const char* Busca_StrIconOZI(int number);
    static DString Busca_StrIconMLR(int code);  // unknown: that character
    static const char* Busca_StrIconMag(const char* code);
    // Of a point of courses, such as "Left", its picture's path; unknown: the text itself.
    static const char* Busca_StrIconMapsource(const char* text);

    // The kinds of a course's points in TCX files, 0 to 15. The text may also be that of a symbol in GPX
    // files.
    static int Busca_GarminCourseTCX_ID(const char* text);
    static const char* Busca_GarminCourseTCX_Str(int number);
};
inline constexpr TGarminIcons GarminIcons;
