// Garmin's records of waypoints and routes.
#include "devices/garmin/RecordFields.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "files/markup/HtmlText.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TErrorPr.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace garmin {
namespace {

// How a record holds its symbol. The old byte has a lookup of its own, while the plain byte and
// the word share one numbering and differ only in width.
enum Symbols { kNoSymbol, kOldByte, kByte, kWord };
// Offset 0 can stand for an absent field because in these records it belongs to the name.
constexpr size_t kAbsent = 0, kNameWidth = 6, kCommentWidth = 40;

// Records of one size, whose texts are in capitals and filled with blanks. The name is first.
struct FixedLayout {
    Record number;
    size_t size, position, comment, altitude;
    Symbols symbols = kNoSymbol;
    size_t symbol = kAbsent;
};
// The offsets count bytes from the start of the record. In D103 the name takes 0 to 5, the
// position starts at 6, the comment takes 18 to 57 and the symbol is the byte at 58.
constexpr FixedLayout kFixedLayouts[] = {
    {D100, 58, 6, 18, kAbsent},
    {D103, 60, 6, 18, kAbsent, kOldByte, 58},
    {D104, 65, 6, 18, kAbsent, kWord, 62},
    {D107, 65, 6, 18, kAbsent, kByte, 58},
    {D150, 115, 9, 75, 17},
    {D151, 124, 6, 18, 118},
    {D152, 124, 6, 18, 118},
    {D154, 126, 6, 18, 118, kWord, 124},
    {D155, 127, 6, 18, 118, kWord, 124},
};

// Records whose texts follow the fixed part, each with its zero.
struct OpenLayout {
    Record number;
    // Both the length of the fixed part and the offset of the first text.
    size_t texts;
    uint32_t firstBytes;  // class, colour, display and attributes
};
constexpr OpenLayout kOpenLayouts[] = {
    {D108, 48, 0x6000FF00}, {D109, 52, 0x701F0001}, {D110, 62, 0x801F0001}};
// These offsets hold for all three open layouts, except the last: D108's fixed part ends at 48,
// just where the time to go would begin.
enum OpenField : size_t {
    kSymbolAt = 4,
    kUnusedSubclassAt = 10,
    kPositionAt = 24,
    kAltitudeAt = 32,
    kDepthAt = 36,
    kRegionAt = 44,
    kTimeToGoAt = 48
};
constexpr size_t kTextCapacity = 159;  // of a name and a comment together

// Answers null for a number that the table lacks, which lets the callers try one table after the
// other.
template <class Layout, size_t count>
const Layout* Find(const Layout (&layouts)[count], int number) {
    const Layout* found = std::ranges::find(layouts, number, &Layout::number);
    return found == std::end(layouts) ? nullptr : found;
}

// Numbers above 20000 become the plain code, and 20000 itself is kept. The symbol's text is looked
// up afterwards, so it agrees with the code that was stored.
void SetSymbol(TBaliza& waypoint, int number) {
    constexpr int kHighestSymbol = 20000;
    waypoint.Codigo = number > kHighestSymbol ? TBaliza::kPlainCode : number;
    waypoint.SetSubString(TBaliza::Symbol, GarminIcons.Busca_StrIcon(waypoint.Codigo));
}

void ReadFixed(std::string_view record, const FixedLayout& layout, TBaliza& waypoint) {
    // The size is checked first, because the reads below take their offsets from the table.
    RequireSize(record, layout.size, layout.number);
    waypoint.SetSubString(TBaliza::Name, Str_de_GarminFijo(record, 0, kNameWidth));
    waypoint.SetSubString(TBaliza::Description, Str_de_GarminFijo(record, layout.comment, kCommentWidth));
    GetPosition(record, layout.position, waypoint.Coord);
    waypoint.Coord.alt = layout.altitude ? Get<int16_t>(record, layout.altitude) : kNoAltitude;
    // The old byte sets just the symbol's text and leaves Codigo as it was. The other two kinds go
    // through SetSymbol, which sets both.
    if (layout.symbols == kOldByte)
        waypoint.SetSubString(TBaliza::Symbol,
                              GarminIcons.Busca_StrIconG12(Get<uint8_t>(record, layout.symbol)));
    if (layout.symbols == kByte) SetSymbol(waypoint, Get<uint8_t>(record, layout.symbol));
    if (layout.symbols == kWord) SetSymbol(waypoint, Get<uint16_t>(record, layout.symbol));
}

std::string BuildFixed(const FixedLayout& layout, const TBaliza& waypoint) {
    // Starting from zeros gives a defined value to the bytes that no field below fills.
    std::string record(layout.size, '\0');
    Str_a_GarminFijo(record, 0, kNameWidth, waypoint.nom_curt_GPS());
    Str_a_GarminFijo(record, layout.comment, kCommentWidth, waypoint.descripcion_GPS());
    PutPosition(record, layout.position, waypoint.Coord);
    if (layout.altitude) Put(record, layout.altitude, int16_t(TruncInt(waypoint.Coord.alt)));
    // The symbol is found again from its text, not from Codigo, so a waypoint that never came from
    // a unit gets one too.
    const char* symbol = waypoint.GetSubString(TBaliza::Symbol);
    if (layout.symbols == kOldByte) Put(record, layout.symbol, uint8_t(GarminIcons.Busca_Garmin12ID(symbol)));
    if (layout.symbols == kByte) Put(record, layout.symbol, uint8_t(GarminIcons.Busca_GarminID(symbol)));
    if (layout.symbols == kWord) Put(record, layout.symbol, uint16_t(GarminIcons.Busca_GarminID(symbol)));
    return record;
}

void ReadOpen(std::string_view record, const OpenLayout& layout, TBaliza& waypoint) {
    // Just the fixed part is asked for, since the length of the texts varies.
    RequireSize(record, layout.texts, layout.number);
    ByteReader texts(record.substr(layout.texts));
    // The reader moves on past each zero, so the name has to be taken before the comment.
    waypoint.SetSubString(TBaliza::Name, FromDevice(texts.ZeroEndedText()));
    waypoint.SetSubString(TBaliza::Description, FromDevice(texts.ZeroEndedText()));
    SetSymbol(waypoint, Get<uint16_t>(record, kSymbolAt));
    GetPosition(record, kPositionAt, waypoint.Coord);
    waypoint.Coord.alt = BelowWater(GetAltitude(record, kAltitudeAt),
                                    layout.number == D108 ? 0 : Get<float>(record, kDepthAt));
}

std::string BuildOpen(const OpenLayout& layout, const TBaliza& waypoint) {
    // The name has first claim on the shared 159 bytes. A name of 9 leaves 150 for the comment,
    // and one of 159 leaves none.
    const std::string name = ToDevice(waypoint.GetSubString(TBaliza::Name)).substr(0, kTextCapacity);
    const std::string comment = ToDevice(TextOfHtml(waypoint.GetSubString(TBaliza::Description)))
                                    .substr(0, kTextCapacity - name.size());
    std::string record(layout.texts, '\0');
    Put(record, 0, layout.firstBytes);
    Put(record, kSymbolAt, uint16_t(GarminIcons.Busca_GarminID(waypoint.GetSubString(TBaliza::Symbol))));
    std::fill(&record[kUnusedSubclassAt], &record[kPositionAt], '\xFF');
    PutPosition(record, kPositionAt, waypoint.Coord);
    Put(record, kAltitudeAt, waypoint.Coord.alt);
    std::fill_n(&record[kRegionAt], kTimeToGoAt - kRegionAt, ' ');
    // D108's fixed part is 48 bytes long, so writing at 48 would run past its end.
    if (layout.number != D108) Put(record, kTimeToGoAt, UINT32_MAX);
    // The longest result is a D110 with full texts: 62 + 159 + 4 zeros = 225 bytes.
    return record + name + '\0' + comment + std::string(3, '\0');  // two more texts are empty
}

constexpr size_t kRouteCommentWidth = 20, kLongestRouteName = 29;

}  // namespace

void TObjetoGarmin::operator>>(TBaliza& waypoint) const {
    if (const auto* layout = Find(kFixedLayouts, number)) return ReadFixed(datos, *layout, waypoint);
    if (const auto* layout = Find(kOpenLayouts, number)) return ReadOpen(datos, *layout, waypoint);
    throw_TErrorPr(true, DString("Formato de Balizas desconocido: D") << number, "");
}

// The number must be set beforehand, since it chooses the layout. The former contents of datos are
// replaced whole.
TObjetoGarmin& TObjetoGarmin::operator<<(const TBaliza& waypoint) {
    if (const auto* fixed = Find(kFixedLayouts, number))
        datos = BuildFixed(*fixed, waypoint);
    else if (const auto* open = Find(kOpenLayouts, number))
        datos = BuildOpen(*open, waypoint);
    else
        throw_TErrorPr(true, DString("Estructura Garmin desconocida D") << number, "");
    return *this;
}

// Finds the name that a unit would show by writing each waypoint into a record and reading it
// back, so capitals, cuts and changed characters come out as they will there. A fixed layout
// limits names to 6, an open one sets no limit here.
void GiveUnitNames(TBalizasBase& waypoints, int number) {
    const size_t longest = Find(kFixedLayouts, number) ? kNameWidth : std::string::npos;
    GiveDeviceNames(waypoints, longest, [number](const TBaliza& waypoint) {
        TBaliza onUnit;
        (TObjetoGarmin{number} << waypoint) >> onUnit;
        return DString(onUnit.GetSubString(TBaliza::Name));
    });
}

void TObjetoGarmin::operator>>(TRuta& route) const {
    if (number != D201 && number != D202) throw_TErrorPr(true, "Error: estructura D20X desconocida", "");
    RequireSize(datos, 1, number);
    // Without the cast, a number above 127 would turn negative where char is signed. D202 carries
    // no number, so the route keeps its own.
    if (number == D201) route.number = uint8_t(datos[0]);
    DString name = number == D201 ? Str_de_GarminFijo(datos, 1, kRouteCommentWidth) : FromDevice(datos);
    name.Sustituye('/', '-');  // it is to be a file's name
    name.Sustituye('\\', '-');
    route.nombre = name;
}

TObjetoGarmin& TObjetoGarmin::operator<<(const TRuta& route) {
    const DString name = NameInGpx(route, route.nombre);
    if (number == D201) {
        // The fill puts the number into all 21 bytes, and the name then overwrites the last 20,
        // which leaves it in byte 0. A route without a number, marked by a negative one, goes out
        // as 1.
        datos.assign(1 + kRouteCommentWidth, char(route.number < 0 ? 1 : route.number));
        Str_a_GarminFijo(datos, 1, kRouteCommentWidth, name);
    } else if (number == D202) {
        // At most 29 bytes of name, or 30 with the zero.
        datos = ToDevice(name).substr(0, kLongestRouteName) + '\0';
    } else {
        throw_TErrorPr(true, "Error: estructura D2XX desconocida", "");
    }
    return *this;
}

// The link is the same between any two points: bytes 8 to 19 are set to 0xFF, byte 20 stays zero
// and the two after it hold 0xFFFF.
TObjetoGarmin& TObjetoGarmin::SetRouteLink() {
    constexpr size_t kSize = 50, kUnusedAt = 8, kNameAt = 20;
    constexpr uint16_t kDirect = 3;
    datos.assign(kSize, '\0');
    Put(datos, 0, kDirect);
    std::fill(&datos[kUnusedAt], &datos[kNameAt], '\xFF');
    Put(datos, kNameAt + 1, uint16_t(UINT16_MAX));
    return *this;
}

}  // namespace garmin
