#pragma once
#include <vector>

#include "base/DString.h"

// The first few of a list that a message tells, and how many more there are.
DString FirstLines(const std::vector<DString>& lines);
