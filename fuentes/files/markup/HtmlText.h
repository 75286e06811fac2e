#pragma once
#include <string>

#include "base/DString.h"

// A text as a person reads it: without HTML tags, a new line where the page begins one, and letters for
// entities. A text without tags stays as it is, and so does "<" before what HTML doesn't know.
DString TextOfHtml(const DString& text);

// "&amp;", "&ouml;", "&#8211;": all that HTML 4 names, and any number. The letters come in that code page, 0:
// the program's.
void DecodeEntities(std::string& text, int codepage = 0);
