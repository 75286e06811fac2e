#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

#include "base/DString.h"
#include "geo/colours/TColorIG.h"

class TBaliza;
class TBalizasBase;
class TItemXML;
class TPuntVol;
class TVolGPS;
class XmlSink;

// What a GPX file holds beside what the program understands. It is kept as text where it stood, and written
// back. Tracks, routes and waypoints have it among their extensions (TContenedor).

// A child of the element's item: its name, or one that the program doesn't understand, without what is the
// program's own in it. Or the root of its document ("gpx"), with what stands around the elements.
void KeepGpx(TBalizasBase& element, const TItemXML& item);
const TItemXML* KeptGpx(const TBalizasBase& element, const char* name);  // the first; null: none
// The name that it came with, "" when there was none or it was renamed within a set since.
DString GivenGpxName(const TBalizasBase& element, const TStringNomFitx& file);
DString TitleOrGpxName(const TVolGPS& track);  // the user's title, else the name that it came with
void KeepGpxName(TBalizasBase& element, const DString& name);
DString NameInGpx(const TBalizasBase& element, const TStringNomFitx& file);  // without one, its file's
void ForgetGpxName(TBalizasBase& element);
void AddKeptGpx(TItemXML& parent, const TBalizasBase& element);  // all but the name and the root
bool HasKeptGpx(const TBalizasBase& element);                    // ... there are some

// The waypoint of a line that its file lists among the waypoints, too, perhaps at a place and time of its
// own.
void KeepListing(TBaliza& waypoint, const TBaliza& listed);
bool IsListed(const TBaliza& waypoint);
bool HasOnlyKeptTexts(const TBaliza& waypoint);  // or nothing at all: no file, warning or cache is attached
void PutWhereListed(TBaliza& waypoint);

inline constexpr char kListed[] = "listed";  // of the extension that says so

bool IsGpx10(const TItemXML* document);  // which has no "extensions", and other names for links

// Names of children that only GPX files know: "src", "hdop", ...
bool IsKeptGpxChild(std::string_view name);

void AddXml(TItemXML& parent, const DString& texts);  // the elements that a text holds

// Brings the children of a "wpt", "rte" or "trk" into the order of the schema, with all extensions in one
// element. In a document of version 1.0 those stand there themselves, and links have other names.
void ArrangeGpxItem(TItemXML& item, const TItemXML* document = nullptr);

// Collects what a track's point has beside what the program understands, as one text: pieces that each begin
// with the sign of their place. Points without any cost nothing.
class KeptPointText {
public:
    // Each sign is a character that no XML file holds.
    enum Place : char {
        BeforeComment = 0x11,
        BeforeSymbol,
        BeforeSatellites,
        BehindSatellites,
        Extensions,
        Foreign,
        GivenColour,  // that the reader chose for the section which starts there
        End
    };

    KeptPointText() = default;
    explicit KeptPointText(std::string_view kept);

    void Add(const TItemXML& child);  // one that isn't understood, or "extensions"
    void AddColour(TColorIG colour);
    std::string Take();  // "" when nothing was added; and begins anew
    static bool IsIn(std::string_view kept) {
        return !kept.empty() && kept[0] >= BeforeComment && kept[0] < End;
    }
    static std::string_view Piece(std::string_view kept, Place place);

private:
    std::array<std::string, End - BeforeComment> pieces_;
    bool any_ = false;
};

bool HasChosenColour(const TPuntVol& point);  // its section has one that wasn't the reader's choice

void TakeSensorValues(TPuntVol& point, const TItemXML& extensions);  // wherever they stand in it

// Writes them within what stood there, and the program's `own` element, if any.
void WriteExtensions(XmlSink& xml, const TPuntVol& point, std::string_view kept, std::string_view own,
                     bool version10);
