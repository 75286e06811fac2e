#pragma once
#include <map>

#include "view/options/TCampoConfigRaro.h"

// The special rows that this room knows itself, by number; gathered at the first use.
using OptionRows = std::map<int, OptionRow>;

void LanguageAndCoordinateRows(OptionRows& filas);
void DeviceRows(OptionRows& filas);
void AddPortRows(OptionRows& rows);
void FileRows(OptionRows& filas);
void DataRows(OptionRows& filas);
void JoystickRows(OptionRows& filas);
