#pragma once
#define XML_DTD  // declares the limits on entities, which every build of the library has
#include <expat.h>

// The XML library, and where its parser stands. Newer versions deprecate these four calls in favour of ones
// that older versions lack; ours work with both.

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
inline long long ExpatLine(XML_Parser p) { return static_cast<long long>(XML_GetCurrentLineNumber(p)); }
inline long long ExpatColumn(XML_Parser p) { return static_cast<long long>(XML_GetCurrentColumnNumber(p)); }
inline long long ExpatByteIndex(XML_Parser p) { return XML_GetCurrentByteIndex(p); }
inline long long ExpatByteCount(XML_Parser p) { return XML_GetCurrentByteCount(p); }
#pragma GCC diagnostic pop
