/*
 * Builds GPX documents of version 1.0 or 1.1 for tests and brings XML files into a form that can
 * be compared. Callers work from the inside out: the text from Point goes into Segment or Line,
 * and that into Document as its body. All of them draw numbers from one counter, so the same calls
 * in the same order give the same text, and inner parts have lower numbers than what encloses
 * them. CanonicalXml needs xmllint to be installed.
 */
#pragma once
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <regex>
#include <sstream>
#include <string>
#include <string_view>

// Writes a document in which each element has a value of its own. What only one of the two versions has is
// marked with it.
class EveryElement {
public:
    explicit EveryElement(bool version10) : version10_(version10) {}

    std::string Document(const std::string& body) {
        const std::string number = version10_ ? "0" : "1";
        std::string text = "<gpx xmlns='http://www.topografix.com/GPX/1/" + number +
                           "' xmlns:x='http://x.invalid/1' version='1." + number + "' creator='Other'>";
        const std::string about =
            "name desc 0:author 0:email 1:person 1:copyright link time keywords bounds 1:ext";
        // Version 1.0 has these elements directly under gpx, 1.1 inside metadata.
        text += version10_ ? Elements(about) : "<metadata>" + Elements(about) + "</metadata>";
        return text + body + Elements("1:ext") + "</gpx>";
    }
    std::string Line(const char* tag, const std::string& points) {
        // The points were written before this call, but in the text they follow the line's own
        // elements, as the format demands.
        return Open(tag) + Elements("name cmt desc src link number 1:type ext") + points + Close(tag);
    }
    std::string Segment(const std::string& points) {
        return "<trkseg>" + points + Elements("1:ext") + "</trkseg>";
    }
    // `without`: elements that it lacks. `name`: else it has one of its own.
    std::string Point(const std::string& tag, double latitude, const char* name = nullptr,
                      const std::string& without = "") {
        char place[64];
        // Track points get six decimals and other points seven, in both coordinates: 41.5 becomes
        // 41.500000 or 41.5000000.
        std::snprintf(place, sizeof place, " lat='%.*f' lon='2.000000%s'>", tag == "trkpt" ? 6 : 7, latitude,
                      tag == "trkpt" ? "" : "0");
        std::string elements = "ele time ";
        // These belong between time and magvar, so they are added before the rest of the list; the
        // order of the words is the order in the document.
        if (tag == "trkpt") elements += "0:course 0:speed ";
        elements +=
            "magvar geoidheight name cmt desc src link sym type fix sat hdop vdop pdop ageofdgpsdata "
            "dgpsid ext";
        return "<" + tag + place + Elements(elements, name, without) + Close(tag.c_str());
    }

private:
    static std::string Open(const std::string& tag) { return "<" + tag + ">"; }
    static std::string Close(const std::string& tag) { return "</" + tag + ">"; }

    std::string Elements(const std::string& names, const char* name = nullptr,
                         const std::string& without = "") {
        std::istringstream words(names);
        std::string text;
        for (std::string word; words >> word;) {
            const bool marked = word[1] == ':';
            // "1:person" is skipped for version 1.0 and becomes "person" for 1.1; "0:speed" is the
            // reverse. A word without a mark is in both.
            if (marked && (word[0] == '0') != version10_) continue;
            const std::string tag = marked ? word.substr(2) : word;
            // The spaces around both texts make only whole words match. An element left out, or a
            // name given by the caller, uses no number, so the following ones move up.
            if ((" " + without + " ").find(" " + tag + " ") == std::string::npos)
                text += name && tag == "name" ? Open(tag) + name + Close(tag) : Element(tag);
        }
        return text;
    }
    std::string Element(const std::string& tag) {
        // Raised first, so the numbers begin at 1. Each call takes one, even for elements such as
        // bounds that don't show it.
        const std::string n = std::to_string(++count_);
        // Version 1.0 allows foreign elements among its own, 1.1 only inside extensions.
        if (tag == "ext") {
            const std::string own = "<x:own a='" + n + "'><x:in>" + n + "</x:in></x:own>";
            return version10_ ? own : "<extensions>" + own + "</extensions>";
        }
        if (tag == "link" && version10_)
            return "<url>http://a.invalid/" + n + "</url><urlname>u" + n + "</urlname>";
        // Three links in a row: one with text and type, one with a type only and one with nothing
        // but its address. Version 1.0 has room for a single url and its name.
        if (tag == "link")
            return "<link href='http://a.invalid/" + n + "'><text>t" + n + "</text><type>a/" + n +
                   "</type></link><link href='b" + n + ".html'><type>b/" + n + "</type></link><link href='c" +
                   n + ".html'/>";
        // The author as 1.1 has it, with parts of its own; in 1.0 plain author and email elements
        // take its place.
        if (tag == "person")
            return "<author><name>n" + n + "</name><email id='i" + n + "' domain='d.invalid'/><link href='p" +
                   n + "'><text>t</text></link></author>";
        if (tag == "copyright")
            return "<copyright author='a" + n + "'><year>2021</year><license>l" + n +
                   "</license></copyright>";
        if (tag == "bounds") return "<bounds maxlat='60' maxlon='9' minlat='10' minlon='1'/>";
        constexpr std::string_view kFigures =
            " ele course speed magvar geoidheight hdop vdop pdop ageofdgpsdata number dgpsid ";
        std::string value = tag + n;
        // Number 27 gives 17:00:07: the hour is 10 + 27 % 10 and the second its last digit. Times
        // therefore repeat after ten numbers.
        if (tag == "time")
            value = "2021-03-05T" + std::to_string(10 + count_ % 10) + ":00:0" + n.back() + "Z";
        if (tag == "fix") value = "dgps";
        // Stays below 12, so 27 gives 3; like fix, it isn't different in each element.
        if (tag == "sat") value = std::to_string(count_ % 12);
        // Figures have to be numeric: 7 becomes 7.5 for ele, but stays 7 for number and dgpsid,
        // which are whole numbers.
        if (kFigures.find(" " + tag + " ") != kFigures.npos)
            value = n + (tag == "number" || tag == "dgpsid" ? "" : ".5");
        return Open(tag) + value + Close(tag);
    }

    const bool version10_;
    int count_ = 0;
};

// In one form whoever has written it, an element a line; without what is the program's own.
inline std::string CanonicalXml(const std::filesystem::path& file) {
    FILE* const pipe = popen(("xmllint --noblanks --c14n '" + file.string() + "'").c_str(), "r");
    std::string text;
    // c is an int so that the end of the output can be told from a byte of 0xFF.
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += char(c);
    EXPECT_EQ(pclose(pipe), 0) << file;
    text = std::regex_replace(text, std::regex("<varnogps[^>]*>[^<]*</varnogps>"), "");
    // A line break between neighbouring tags lets a failed comparison point at the element that
    // differs, instead of at one endless line.
    return std::regex_replace(text, std::regex("><"), ">\n<");
}
