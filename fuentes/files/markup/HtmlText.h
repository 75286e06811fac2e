#pragma once
#include <string>

#include "base/DString.h"

// A text as a person reads it: without HTML tags, a new line where the page begins one, and letters for
// entities. A text without tags stays as it is, and so does "<" before what HTML doesn't know.
DString TextOfHtml(const DString& text);

void DecodeEntities(std::string& text);  // "&amp;" and the other usual ones
