#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/TStringNomFitx.h"

class TItemXML;

// Names in XML files: of their tags, and of the elements that they hold.

// Among an element's extensions in a GPX file: what its user has entered, and GPX has no place for.
inline constexpr char kEnteredTag[] = "varnogps";
inline constexpr char kJoinedSection = 'j';  // of a point: its section begins without a break
void AddEntered(TItemXML& extensions, const DString& lines);
std::string EnteredElement(std::string_view lines);  // the same as text

enum class XmlDialect { Gpx = 0, Tcx = 2 };

inline std::string_view WithoutPrefix(std::string_view tag) { return tag.substr(tag.rfind(':') + 1); }

void AppendEscapedXml(std::string& text, std::string_view value);

// The namespaces of elements that a text holds, unless it declares them itself.
void ForEachPrefix(std::string_view xml, const std::function<void(const std::string&)>& use);
// As the document declares it that it came with, else as other programs do.
std::string NamespaceOf(std::string_view prefix, const TItemXML* document = nullptr);
void DeclarePrefixes(TItemXML& item, const TItemXML* document = nullptr);  // it may go into another one

// An element's name becomes its file's: it gets no folders.
TStringNomFitx NameFromFile(const CDString& text);

// Without folder and extension; "St. Moritz" has none.
DString NameForFile(const TStringNomFitx& name);
