#pragma once

#include <string_view>

#include "base/TStringNomFitx.h"

// Names in XML files: of their tags, and of the elements that they hold.

// In a GPX track's extensions: what its user has entered, as TrkHeader.h writes it.
inline constexpr char kEnteredTag[] = "varnogps";

enum class XmlDialect { Gpx = 0, Tcx = 2 };

inline std::string_view WithoutPrefix(std::string_view tag) { return tag.substr(tag.rfind(':') + 1); }

// An element's name becomes its file's: it gets no folders.
TStringNomFitx NameFromFile(const CDString& text);

// Without folder and extension; "St. Moritz" has none.
DString NameForFile(const TStringNomFitx& name);
