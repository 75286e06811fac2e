#pragma once
#include "base/DString.h"

// Pages of the web are seldom well-formed. This one says the same, and the XML reader takes it: all elements
// are closed, names of letters are letters, and line ends are blanks. Both are UTF-8. Any thread.
DString MendedHtml(const DString& html);
