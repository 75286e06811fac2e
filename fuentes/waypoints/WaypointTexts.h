#pragma once
#include "files/translations/TIdiomaDef.h"

// This room's own texts.
inline constexpr auto WT_None = TIdiomaDefGPS::Balizas(18);             // "None"
inline constexpr auto WT_NoIcon = TIdiomaDefGPS::Balizas(26);           // "No icon"
inline constexpr auto WT_DefaultFileName = TIdiomaDefGPS::Balizas(60);  // "Waypoints"
// "Default"
inline constexpr auto WT_Default = TIdiomaDefGPS::Balizas(20300);  // the four positions of a label follow
// "No background"
inline constexpr auto WT_NoBackground = TIdiomaDefGPS::Balizas(20305);     // plain and pin follow
inline constexpr auto WT_OpenFile = TIdiomaDefGPS::Balizas(20308);         // "Open"
inline constexpr auto WT_OpenAttachments = TIdiomaDefGPS::Balizas(20309);  // "Open the attachments"
inline constexpr auto WT_Attach = TIdiomaDefGPS::Balizas(20310);           // "Attach"
// "GPX files can't hold attached files. Save..."
// "%s: lines that could not be read and were..."
inline constexpr auto WT_LinesSkipped = TIdiomaDefGPS::Balizas(20312);
// "%s: %d of its %d waypoints are missing."
inline constexpr auto WT_RecordsMissing = TIdiomaDefGPS::Balizas(20313);
// "These attached files are not stored in the..."
inline constexpr auto WT_NotStored = TIdiomaDefGPS::Balizas(20314);
// "BWPT files don't store the times of..."
inline constexpr auto WT_TimesNotStored = TIdiomaDefGPS::Balizas(20315);
inline constexpr auto WT_Datum = TIdiomaDefGPS::Balizas(20316);     // "Datum"
inline constexpr auto WT_Unsorted = TIdiomaDefGPS::Balizas(20317);  // "Unsorted"
// "Waypoint files of the format %s are not..."
inline constexpr auto WT_FormatNotSupported = TIdiomaDefGPS::Balizas(20318);
