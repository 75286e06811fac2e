#pragma once
#include "files/ini/TvarConfig.h"
#include "tracks/fields/TCategoria.h"

// Which tracks the data folders list, by their categories. A track whose category isn't set passes.

TintConfig& CategoryFilter(TEnumCampo field);  // the value that tracks are to have, or -1
bool AnyCategoryFilter();
