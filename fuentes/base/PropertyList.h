#pragma once
#include <utility>
#include <vector>

#include "base/TStringNomFitx.h"

// The settings that the two builds of the downloader share: a property list (XML), one dictionary of texts.
//
// It is replaced whole, so a reader never sees half of it. A file that holds anything else than plain values
// is read as far as it goes, but never written.

// The folder of that application among the user's data, and its list there.
bool Apple_GetApppList_Path(const char* application, TStringNomFitx& folder, TStringNomFitx& file);

// "" for a missing key. False: no such dictionary.
bool Apple_GetValuepList(const TStringNomFitx& file, const char* key, DString& value);
bool Apple_SetValuepList(const TStringNomFitx& file, const char* key, const DString& value);

// Makes the application's list, with these values, when it has none yet. False: it can't be made.
bool Apple_InitFTPpList(const char* application,
                        const std::vector<std::pair<const char*, const char*>>& values);
