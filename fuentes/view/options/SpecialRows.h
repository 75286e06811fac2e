#pragma once
#include <map>

#include "view/options/TCampoConfigRaro.h"

// The special rows that this room knows itself, by number; gathered at the first use.
using OptionRows = std::map<int, OptionRow>;

void LanguageAndCoordinateRows(OptionRows& rows);
void DeviceRows(OptionRows& rows);
void AddPortRows(OptionRows& rows);
void FileRows(OptionRows& rows);
void DataRows(OptionRows& rows);
void JoystickRows(OptionRows& rows);
