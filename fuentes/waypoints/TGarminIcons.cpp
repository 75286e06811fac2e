#include "waypoints/TGarminIcons.h"

namespace {

struct TGarminIcon {
    const char *name, *mapSource;
    int garmin, ozi, garmin12, mlr;
    const char* magellan;
};

constexpr TGarminIcon kSymbols[] = {
#include "waypoints/deviceSymbols.def"
};

constexpr std::string_view kCoursePoints[] = {"Generic",      "Summit",       "Valley",        "Water",
                                              "Food",         "Danger",       "Left",          "Right",
                                              "Straight",     "First Aid",    "4th Category",  "3rd Category",
                                              "2nd Category", "1st Category", "Hors Category", "Sprint"};

const TGarminIcon* ByNumber(int TGarminIcon::*column, int number) {
    const auto* row = std::ranges::find(kSymbols, number, column);
    return row == std::end(kSymbols) ? nullptr : row;
}

// Asked for every waypoint of a file: the first letter sorts nearly all rows out.
const TGarminIcon* ByText(const char* TGarminIcon::*column, const char* text, bool withMagellanCode = false) {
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
    return row ? *row : *ByText(&TGarminIcon::name, "Waypoint");
}

const char* NameOf(const TGarminIcon* row, const char* otherwise = "") { return row ? row->name : otherwise; }

}  // namespace

int TGarminIcons::Busca_GarminID(const char* symbol) { return NamedOrPlain(symbol).garmin; }
int TGarminIcons::Busca_Garmin12ID(const char* symbol) { return std::max(NamedOrPlain(symbol).garmin12, 0); }
char TGarminIcons::Busca_MLR_ID(const char* symbol) { return char(NamedOrPlain(symbol).mlr); }
const char* TGarminIcons::Busca_Mag_ID(const char* symbol) { return NamedOrPlain(symbol, true).magellan; }

const char* TGarminIcons::PlainName(const char* symbol) {
    constexpr std::string_view kPack = ".zip/";
    const char* pack = symbol ? std::strstr(symbol, kPack.data()) : nullptr;
    return pack ? pack + kPack.size() : symbol;
}

const char* TGarminIcons::MapSourceText(const char* symbol) {
    symbol = PlainName(symbol);
    if (const TGarminIcon* row = ByText(&TGarminIcon::name, symbol)) return row->mapSource;
    return TStringNomFitx(symbol).Path_Absoluto() ? "" : symbol;
}

DString TGarminIcons::Busca_StrIcon(int number) {
    const TGarminIcon* row = ByNumber(&TGarminIcon::garmin, number);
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
    return row ? DString(row->name) : DString() << char(code);
}

const char* TGarminIcons::Busca_StrIconMapsource(const char* text) {
    return NameOf(ByText(&TGarminIcon::mapSource, text), text);
}

int TGarminIcons::Busca_GarminCourseTCX_ID(const char* text) {
    const auto* found = std::ranges::find(kCoursePoints, text ? text : "");
    return found == std::end(kCoursePoints) ? 0 : int(found - kCoursePoints);
}

const char* TGarminIcons::Busca_GarminCourseTCX_Str(int number) {
    return size_t(number) < std::size(kCoursePoints) ? kCoursePoints[number].data() : nullptr;
}
