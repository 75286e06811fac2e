/*
 * Converts names between elements, files and XML: it makes file names from element names and back,
 * escapes text, and finds the namespace prefixes that need a declaration. Prefixes are gathered
 * from an item's tree or from raw text. Their namespace comes from the document they came with,
 * else from a table, else it is made from the prefix, so none is left without one.
 */
#include "formats/gpx/XmlNames.h"

#include <algorithm>
#include <cctype>
#include <set>
#include <string>

#include "files/markup/TItemXML.h"
#include "formats/RecordText.h"

TStringNomFitx NameFromFile(const CDString& text) {
    std::string name(Trimmed(text.View()));
    std::ranges::replace_if(
        name, [](char c) { return c == '/' || c == '\\'; }, '-');
    // As `unsigned char`, because bytes of letters beyond ASCII may be negative as `char` and
    // would be taken for control characters.
    std::ranges::replace_if(
        name, [](unsigned char c) { return c < ' '; }, ' ');
    // Both names stand for folders, so neither can be a file's.
    return name == "." || name == ".." ? "_" : name.c_str();
}

// An ending counts as an extension only if it has at most four characters, all letters. "Tour.gpx"
// gives "Tour", but "Ride 2.5" stays whole because of its digit.
DString NameForFile(const TStringNomFitx& name) {
    constexpr int kLongestExtension = 4;
    const DString extension = name.extension();
    const bool real = extension.strlen() <= kLongestExtension &&
                      std::ranges::all_of(extension.View(), [](unsigned char c) { return std::isalpha(c); });
    return real ? name.nom_fitx_sinext() : name.nom_fitx_ext();
}

// Tag and namespace must agree with those in AddEntered, which builds the same element as an item.
std::string EnteredElement(std::string_view lines) {
    std::string text("<varnogps xmlns=\"urn:varnogps:entered\">");
    AppendEscapedXml(text, lines);
    text.append("</varnogps>");
    return text;
}

// Double quotes are escaped as well, so the result also fits into an attribute. Text that is
// escaped already is escaped again: "&lt;" becomes "&amp;lt;".
void AppendEscapedXml(std::string& text, std::string_view value) {
    for (const char c : value)
        if (c == '&')
            text += "&amp;";
        else if (c == '<')
            text += "&lt;";
        else if (c == '>')
            text += "&gt;";
        else if (c == '"')
            text += "&quot;";
        else
            text += c;
}

std::string NamespaceOf(std::string_view prefix, const TItemXML* document) {
    if (document)
        if (const DString declared = (*document)[("xmlns:" + std::string(prefix)).c_str()]; declared.strlen())
            return declared.c_str();
    constexpr std::pair<std::string_view, const char*> kKnown[] = {
        {"groundspeak", "http://www.groundspeak.com/cache/1/0/1"},
        {"gpxx", "http://www.garmin.com/xmlschemas/GpxExtensions/v3"},
        {"gpxtpx", "http://www.garmin.com/xmlschemas/TrackPointExtension/v1"},
        {"wptx1", "http://www.garmin.com/xmlschemas/WaypointExtension/v1"},
        {"gpxdata", "http://www.cluetrust.com/XML/GPXDATA/1/0"},
        {"gpx_style", "http://www.topografix.com/GPX/gpx_style/0/2"},
        {"topografix", "http://www.topografix.com/GPX/Private/TopoGrafix/0/2"},
        {"opencpn", "http://www.opencpn.org"},
        {"osmand", "https://osmand.net"}};
    // An unknown prefix "foo" gives "urn:x-gpx:foo". Left undeclared, it would make parsers that
    // heed namespaces reject the document.
    const auto* known = std::ranges::find(kKnown, prefix, [](const auto& row) { return row.first; });
    return known != std::end(kKnown) ? known->second : std::string("urn:x-gpx:").append(prefix);
}

// Attributes are among an item's children, so their prefixes count, too. Names that begin with
// "xml" are left out: "xmlns:" is itself a declaration, and "xml:" needs none.
static void CollectPrefixes(const TItemXML& item, std::set<std::string>& prefixes) {
    const std::string_view name = item.Nombre.View();
    if (const size_t colon = name.find(':'); colon != name.npos && !name.starts_with("xml"))
        prefixes.emplace(name.substr(0, colon));
    for (int i = 0; i < item.Numero(); i++) CollectPrefixes(item[i], prefixes);
}

void DeclarePrefixes(TItemXML& item, const TItemXML* document) {
    std::set<std::string> prefixes;
    CollectPrefixes(item, prefixes);
    for (const std::string& prefix : prefixes) {
        const std::string attribute = "xmlns:" + prefix;
        // A declaration that the item already has is kept, whatever the document says.
        if (!*item[attribute.c_str()])
            item.AddStr(attribute.c_str(), NamespaceOf(prefix, document).c_str(), true, 0);
    }
}

void ForEachPrefix(std::string_view xml, const std::function<void(const std::string&)>& use) {
    // Also in a point's kept text, where other marks stand around names.
    constexpr std::string_view kBegins = "<\x01", kEnds = ":/> =\"\x02";
    // Spares calls only within a run of one prefix. The sequence a, a, b, a makes three calls, so
    // `use` must bear repeats.
    std::string last;
    for (size_t at = 0; (at = xml.find_first_of(kBegins, at)) != xml.npos;) {
        const size_t end = xml.find_first_of(kEnds, ++at);
        // A name without a prefix ends at another sign than the colon, and an end tag at once at
        // its slash. Both are passed over.
        if (end == xml.npos || xml[end] != ':' || xml.substr(at, end - at) == last) continue;
        last = xml.substr(at, end - at);
        if (xml.find("xmlns:" + last) == xml.npos) use(last);
    }
}

void AddEntered(TItemXML& extensions, const DString& lines) {
    TItemXML& entered = *extensions.NewItem(kEnteredTag);
    entered.AddStr("xmlns", "urn:varnogps:entered", true);
    entered.Value = lines;
}
