/*
 * Translates waypoint symbols between their names here and the numbers, letters and texts of other
 * devices and formats. It works from two constant tables: the symbols, searched by a column given
 * as a member pointer, and the course points, whose place in the array is their number. A name
 * without a row is treated as "Waypoint" when a device code is wanted, while unknown codes give an
 * empty text or one that keeps the code. Many results point into the tables or into the text
 * passed in, so the caller must not free them.
 */
#include "waypoints/TGarminIcons.h"

namespace {

// A null text means that the row has no such code; the searches skip it.
struct TGarminIcon {
    const char *name, *mapSource;
    int garmin, ozi, garmin12, mlr;
    const char* magellan;
};

constexpr TGarminIcon kSymbols[] = {
#include "waypoints/deviceSymbols.def"
};

constexpr const char* kCoursePointPack = "garmin_edge.zip";
struct CoursePointKind {
    std::string_view name;
    // Equals `name` unless a second text is given, which works because `name` is initialised
    // first.
    const char* inGpx = name.data();  // of the symbol with the same picture
};
// The order is fixed: the index is the number used in TCX and in the picture's file name, so
// "Food" is 4 and its picture 4.bmp.
constexpr CoursePointKind kCoursePoints[] = {{"Generic"},
                                             {"Summit"},
                                             {"Valley"},
                                             {"Water", "Drinking Water"},
                                             {"Food", "Restaurant"},
                                             {"Danger", "Danger Area"},
                                             {"Left"},
                                             {"Right"},
                                             {"Straight"},
                                             {"First Aid", "Medical Facility"},
                                             {"4th Category"},
                                             {"3rd Category"},
                                             {"2nd Category"},
                                             {"1st Category"},
                                             {"Hors Category"},
                                             {"Sprint"}};

TStringNomFitx PictureOf(size_t coursePoint) {
    TStringNomFitx path = TStringNomFitx::Ret_Path_Exe();
    path << "symbols" << kCoursePointPack << (DString() << int(coursePoint) << ".bmp");
    return path;
}

// Whose picture it is; null: none's.
const CoursePointKind* CoursePointOf(const char* symbol) {
    const char* const pack = symbol ? std::strstr(symbol, kCoursePointPack) : nullptr;
    const char* const name = pack ? TGarminIcons::PlainName(pack) : "";
    // From "garmin_edge.zip/4.bmp" the part "4.bmp" is left, and atoi stops at the dot. Without a
    // leading digit, -1 becomes the largest size_t and fails the range check below.
    const size_t number = std::isdigit(static_cast<unsigned char>(*name)) ? size_t(std::atoi(name)) : -1;
    return number < std::size(kCoursePoints) ? &kCoursePoints[number] : nullptr;
}

const TGarminIcon* ByNumber(int TGarminIcon::*column, int number) {
    // If several rows share a number, the first one wins, so the order of rows matters.
    const auto* row = std::ranges::find(kSymbols, number, column);
    return row == std::end(kSymbols) ? nullptr : row;
}

// Asked for every waypoint of a file: the first letter sorts nearly all rows out.
const TGarminIcon* ByText(const char* TGarminIcon::*column, const char* text, bool withMagellanCode = false) {
    // Setting this bit makes capital and small letters alike. Other characters may coincide as
    // well, but the full comparison decides.
    constexpr char kSmallLetter = 0x20;
    if (!text) return nullptr;
    for (const TGarminIcon& row : kSymbols)
        if (row.*column && (*(row.*column) | kSmallLetter) == (*text | kSmallLetter) &&
            !Dstrcmpi(row.*column, text) && (row.magellan || !withMagellanCode))
            return &row;
    return nullptr;
}

const TGarminIcon& NamedOrPlain(const char* symbol, bool withMagellanCode = false) {
    const TGarminIcon* row = ByText(&TGarminIcon::name, symbol, withMagellanCode);
    // The table must keep a row named "Waypoint", as the result is used without a check.
    return row ? *row : *ByText(&TGarminIcon::name, "Waypoint");
}

const char* NameOf(const TGarminIcon* row, const char* otherwise = "") { return row ? row->name : otherwise; }

}  // namespace

int TGarminIcons::Busca_GarminID(const char* symbol) { return NamedOrPlain(symbol).garmin; }
// A negative number in the table is given out as 0.
int TGarminIcons::Busca_Garmin12ID(const char* symbol) { return std::max(NamedOrPlain(symbol).garmin12, 0); }
char TGarminIcons::Busca_MLR_ID(const char* symbol) { return char(NamedOrPlain(symbol).mlr); }
const char* TGarminIcons::Busca_Mag_ID(const char* symbol) { return NamedOrPlain(symbol, true).magellan; }

// Answers a pointer into the text it was given: "pack.zip/Flag" gives "Flag". Null and names
// without a pack come back unchanged.
const char* TGarminIcons::PlainName(const char* symbol) {
    constexpr std::string_view kPack = ".zip/";
    const char* pack = symbol ? std::strstr(symbol, kPack.data()) : nullptr;
    return pack ? pack + kPack.size() : symbol;
}

const char* TGarminIcons::MapSourceText(const char* symbol) {
    // Course points go first, because after PlainName only something like "4.bmp" would be left of
    // them.
    if (const CoursePointKind* kind = CoursePointOf(symbol)) return kind->inGpx;
    symbol = PlainName(symbol);
    if (const TGarminIcon* row = ByText(&TGarminIcon::name, symbol)) return row->mapSource;
    // A full path means nothing on another device, so it isn't passed on; any other unknown text
    // is.
    return TStringNomFitx(symbol).Path_Absoluto() ? "" : symbol;
}

DString TGarminIcons::Busca_StrIcon(int number) {
    const TGarminIcon* row = ByNumber(&TGarminIcon::garmin, number);
    // An unknown number stays readable in the text: 9999 without a row gives "_garminID9999".
    return row ? DString(row->name) : DString("_garminID") << number;
}

const char* TGarminIcons::Busca_StrIconG12(int number) {
    return NameOf(ByNumber(&TGarminIcon::garmin12, number));
}
const char* TGarminIcons::Busca_StrIconOZI(int number) { return NameOf(ByNumber(&TGarminIcon::ozi, number)); }

const char* TGarminIcons::Busca_StrIconMag(const char* code) {
    for (const TGarminIcon& row : kSymbols)
        if (row.magellan && code && !std::strcmp(row.magellan, code)) return row.name;
    return "";
}

DString TGarminIcons::Busca_StrIconMLR(int code) {
    const TGarminIcon* row = ByNumber(&TGarminIcon::mlr, code);
    // A code without a row becomes a text of that one character, 65 giving "A".
    return row ? DString(row->name) : DString() << char(code);
}

const char* TGarminIcons::Busca_StrIconMapsource(const char* text) {
    if (const TGarminIcon* row = ByText(&TGarminIcon::mapSource, text)) return row->name;
    // Built once, when a text is first missing from the table. Being static, the paths outlive the
    // call, so the returned pointers stay valid.
    static const auto kPictures = [] {
        std::array<TStringNomFitx, std::size(kCoursePoints)> paths;
        for (size_t i = 0; i < paths.size(); i++) paths[i] = PictureOf(i);
        return paths;
    }();
    // In small letters they are the turns of our road routes.
    const std::string_view name = text ? text : "";
    const auto* kind = std::ranges::find(kCoursePoints, name, &CoursePointKind::inGpx);
    // A text that is no course point either comes back as it was, null included.
    return kind == std::end(kCoursePoints) ? text : kPictures[size_t(kind - kCoursePoints)].c_str();
}

int TGarminIcons::Busca_GarminCourseTCX_ID(const char* text) {
    const std::string_view name = text ? text : "";
    const auto* found = std::ranges::find_if(
        kCoursePoints, [&](const CoursePointKind& kind) { return name == kind.name || name == kind.inGpx; });
    // Both names lead to the same number, "Food" and "Restaurant" to 4; an unknown one gives 0,
    // which is "Generic".
    return found == std::end(kCoursePoints) ? 0 : int(found - kCoursePoints);
}

const char* TGarminIcons::Busca_GarminCourseTCX_Str(int number) {
    // The cast turns a negative number into a huge one, so a single comparison covers both ends.
    return size_t(number) < std::size(kCoursePoints) ? kCoursePoints[number].name.data() : nullptr;
}
