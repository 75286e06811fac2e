#pragma once
#include <string>

// The key that passwords in the settings are enciphered with: 32 random characters, drawn at the first use
// and kept in "gps.key" in the application-data folder, which only the user can read. Settings that are
// copied without it ask for the passwords again. While it can't be written, it holds for this run only.
const std::string& SettingsKey();
