#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

#include "base/TStringNomFitx.h"
#include "geo/colours/TColorIG.h"
#include "geo/positions/TPuntoCoord.h"

class TBaliza;
class TBalizasBase;
class TItemXML;
class TPuntVol;
class TRuta;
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
DString NameInGpx(const TVolGPS& track, const TStringNomFitx& file);         // ... and before both its title
void ForgetGpxName(TBalizasBase& element);

// A track or route that bears its file's name, as one does that was saved without a title, is renamed with
// it. Who writes one into another file makes one of these before: it has that name if the file becomes its
// own.
bool IsNamedAsFile(const TBalizasBase& element);
void NoteNameInFile(TBalizasBase& element);  // which was written without a title
class NameOfNewFile {
public:
    NameOfNewFile(TBalizasBase& element, const TStringNomFitx& target);
    ~NameOfNewFile();
    NameOfNewFile(const NameOfNewFile&) = delete;

private:
    TBalizasBase& element_;
    const TStringNomFitx target_;
    DString former_;  // "": it has a name of its own
};

void AddKeptGpx(TItemXML& parent, const TBalizasBase& element);  // all but the name and the root
bool HasKeptGpx(const TBalizasBase& element);                    // ... there are some

// What the list's document declares for the waypoint's extensions, which goes along into another one.
void TakeNamespaces(TBaliza& waypoint, const TBalizasBase& list);

// The waypoint of a line that its file lists among the waypoints, too. `order`: its place among these.
//
// That of a track's point may be listed with a time of its own, which it keeps until the point gets another.
// The stop of a route is two in the file, with different texts: it takes what it lacks from the other, and
// both are kept as they came. They are written so, but for what has been changed since, which is changed in
// both.
void KeepListing(TPuntVol& point, const TBaliza& listed, int order);  // of its waypoint
void JoinListing(TBaliza& stop, const TBaliza& listed, int order);
bool IsListed(const TBaliza& waypoint);
int ListedOrder(const TBaliza& waypoint);  // of one that isn't listed: behind all others
bool CameAsTwo(const TBaliza& waypoint);
void TakeApart(TItemXML& item, const TBaliza& stop, const TStringNomFitx& file);  // its "wpt" or "rtept"
bool TellsNoMore(const TBaliza& copy, const TBaliza& waypoint);  // but for its time and altitude
bool HasOnlyKeptTexts(const TBaliza& waypoint);  // or nothing at all: no file, warning or cache is attached
void TakeListedTime(TBaliza& waypoint, const TPuntVol& point);

// A way may pass one place again, and a waypoint lie far beside its point, or nearer to another. Its "wpt"
// then tells on which of how many points of the track it hangs, and where that is. Another program may have
// made them more or fewer since.
inline constexpr float kOnePlace = 0.2f;  // metres, as the file rounds
void TellPoint(TItemXML& wpt, const TVolGPS& track, const TPuntVol& point);
void TakeToldPoint(TBaliza& waypoint, const TItemXML& entered);  // of its item
struct PointTold {
    int number = 0;  // about
    TPuntoCoord place;
};
PointTold ToldPoint(const TBaliza& waypoint, const TVolGPS& track);  // an empty one: its file tells none

// Extensions of waypoints that tell how their file had them. They aren't written themselves.
inline constexpr char kListed[] = "listed", kOnPoint[] = "onpoint", kFirstLink[] = "firstlink",
                      kWayOn[] = "wayon",
                      kOldDate[] = "olddate";  // before 1970
bool IsNoteOnReading(std::string_view extension);
void NoteWithoutSymbol(TBaliza& waypoint);  // it gets the usual one, which isn't written

// Garmin's programs and units put the way to the next stop into each stop's extensions. It is right as long
// as both are where they were as the route was read.
void NoteWaysOn(TRuta& route);
void DropOldWayOn(TItemXML& rtept, const TRuta& route, int stop);

// Items of a document. In a `file`, attachments below its folder are named from there; elsewhere all paths
// are whole. Without a position a waypoint adds none.
void AddWaypointItem(TItemXML& parent, const char* itemName, const TBaliza& waypoint,
                     const TStringNomFitx& file = {});
void FillRouteItem(TItemXML& rte, const TRuta& route, const TStringNomFitx& file = {});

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
        OfSegment,    // extensions of the segment that ends there
        End
    };

    KeptPointText() = default;
    explicit KeptPointText(std::string_view kept);

    void Add(const TItemXML& child);  // one that isn't understood, or "extensions"
    void AddColour(TColorIG colour);
    void AddPower(int watts);  // that another format has: as most programs write it
    void AddOfSegment(const TItemXML& extensions);
    std::string Take();  // "" when nothing was added; and begins anew
    static bool IsIn(std::string_view kept) {
        return !kept.empty() && kept[0] >= BeforeComment && kept[0] < End;
    }
    static bool HasMoreThanColour(std::string_view kept) {
        return IsIn(kept) && (kept[0] != GivenColour || kept.find(OfSegment) != kept.npos);
    }
    static std::string_view Piece(std::string_view kept, Place place);

private:
    std::array<std::string, End - BeforeComment> pieces_;
    bool any_ = false;
};

bool HasChosenColour(const TPuntVol& point);  // its section has one that wasn't the reader's choice
void ForgetGivenColour(TPuntVol& point);      // the user chose one, be it the same

void TakeSensorValues(TPuntVol& point, const TItemXML& extensions);  // wherever they stand in it

// Writes them within what stood there, and the program's `own` element, if any.
void WriteExtensions(XmlSink& xml, const TPuntVol& point, std::string_view kept, std::string_view own,
                     bool version10);
