#pragma once

#include <string_view>

#include "base/TStringNomFitx.h"

class TItemXML;

// Names in XML files: of their tags, and of the elements that they hold.

// Among an element's extensions in a GPX file: what its user has entered, and GPX has no place for.
inline constexpr char kEnteredTag[] = "varnogps";
void AddEntered(TItemXML& extensions, const DString& lines);

enum class XmlDialect { Gpx = 0, Tcx = 2 };

inline std::string_view WithoutPrefix(std::string_view tag) { return tag.substr(tag.rfind(':') + 1); }

// An element's name becomes its file's: it gets no folders.
TStringNomFitx NameFromFile(const CDString& text);

// Without folder and extension; "St. Moritz" has none.
DString NameForFile(const TStringNomFitx& name);
