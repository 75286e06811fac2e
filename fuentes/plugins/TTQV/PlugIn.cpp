// Turns a ".cal" calibration into the program's own. The host opens the picture that it names.
#include <map>

#include "base/TCodePageHelper.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

constexpr int kMostPoints = 9;

struct Values : std::map<std::string, std::string> {
    // Leaves the map as it is when the key is absent, where operator[] would add an empty entry
    // and upset later calls of contains.
    std::string Get(const std::string& key, const char* standard = "") const {
        const auto found = find(key);
        return found == end() ? standard : found->second;
    }
};

// Lines are "key = type = value".
Values ReadValues(const std::vector<std::string_view>& lines) {
    // Only the first two "=" of a line separate, so "projparams = 10 = proj=lcc lat_1=45" keeps
    // "proj=lcc lat_1=45" as its value. A key that comes twice keeps its last value.
    Values values;
    for (const std::string_view line : lines)
        values[std::string(text::Trim(text::Before(line, '=')))] =
            text::Trim(text::After(text::After(line, "="), "="));
    return values;
}

std::string SupportSentence() {
    return ". Please tell us at " + kSupportSite.Value() + ", with the reference 1001.";
}

// "proj=lcc lat_1=45 ..."
bool ProjectionOfParameters(const std::string& parameters, std::string& projection, std::string& error) {
    Values given;
    std::string name;
    for (std::string_view word : text::Split(parameters, ' ')) {
        // The first word names the projection, whatever its key, so it has to be taken before
        // anything is stored in `given`.
        if (given.empty()) name = text::After(word, "=");
        if (word.starts_with('+')) word.remove_prefix(1);
        const std::string_view key = text::Before(word, '=');
        // Two spellings are stored under one key, so that the lists below need to know only lat_0
        // and k_0.
        given[std::string(key == "lat_ts" ? "lat_0" : key == "k" ? "k_0" : key)] = text::After(word, "=");
    }
    // Appends the values in the order of `keys`, which is that of the fields in the result; an
    // absent one is 0, or 1 for the scale. "proj=tmerc lon_0=9 k=0.9996 x_0=500000" gives
    // "3,Transversal Mercator,9,0,0,500000,0.9996".
    const auto with = [&](const char* start, std::initializer_list<std::string> keys) {
        projection = start;
        for (const std::string& key : keys) projection += "," + given.Get(key, key == "k_0" ? "1" : "0");
        return true;
    };

    if (name == "merc") return with("30,Elliptical Mercator,", {});
    if (name == "tmerc") return with("3,Transversal Mercator", {"lon_0", "lat_0", "y_0", "x_0", "k_0"});
    // A second parallel that is absent or "0" leads to the form with one parallel below.
    if (name == "lcc" && given.Get("lat_2", "0") != "0")
        return with("4,Lambert 2SP", {"lat_1", "lat_2", "lat_0", "lon_0", "x_0", "y_0"});
    if (name == "lcc") return with("5,Lambert 1SP", {"lat_1", "lon_0", "x_0", "y_0", "k_0"});
    if (name == "laea") return with("26,Lambert AzimuthalEqualArea", {"lat_0", "lon_0", "x_0", "y_0"});
    if (name != "utm") return Fail(error, "Error reading " + name + SupportSentence());
    projection = "0,UTM," + given.Get("zone", "0") + (given.contains("south") ? ",S" : ",N");
    return true;
}

// Only the modes "proj" and "utm" can give a projection; the others end with a text in `error` and
// leave `projection` as it was.
bool Projection(const Values& values, std::string& projection, std::string& error) {
    const std::string mode = values.Get("proj_mode");
    if (mode == "proj") return ProjectionOfParameters(values.Get("projparams"), projection, error);
    if (mode == "3x3" || mode == "frei")
        return Fail(error,
                    "Transformation to IMP file for projection " + mode + " not supported by VarnoGPS");
    if (mode != "utm") return Fail(error, "Error reading projection " + mode + SupportSentence());
    projection = "0,UTM," + values.Get("utm_zone") + (text::Decimal(values.Get("nord")) > 0 ? ",N" : ",S");
    return true;
}

// One of x, y, lon and lat of all points.
struct Series {
    double value[kMostPoints] = {};
    int count = 0;

    Series(const Values& values, const char* suffix) {
        for (int i = 0; i < kMostPoints; i++) {
            const std::string key = "c" + std::to_string(i + 1) + suffix;
            value[i] = text::Decimal(values.Get(key));
            // A later point's zero is taken as a missing value, while the first point counts if
            // its key is there: x values of 0, 1000, 0, 1000 count as 3.
            count += values.contains(key) && (i == 0 || value[i] != 0);
        }
    }
};

// The columns or the rows of a grid of points, numbered as they are met.
class GridLines {
public:
    // Compares with the first pixel met on each line, not with a mean: 100, 900 and 104 give 0, 1
    // and 0. A new line gets the next number, which is the old size.
    size_t IndexOf(double pixel) {
        const auto near = [pixel](double known) { return std::abs(known - pixel) < kTolerance; };
        const size_t index = std::ranges::find_if(pixels_, near) - pixels_.begin();
        if (index == pixels_.size()) pixels_.push_back(pixel);
        return index;
    }

private:
    static constexpr double kTolerance = 10;
    std::vector<double> pixels_;
};

// A file gives a place for each point, or one longitude a column and one latitude a row.
std::string PointLines(const Values& values) {
    const Series x(values, "_x"), y(values, "_y"), longitude(values, "_lon"), latitude(values, "_lat");
    const std::string zone =
        values.Get("proj_mode") == "utm" ? values.Get("utm_zone") + values.Get("utm_letter") : "A";
    // The first point stands even at 0,0. After it, the first one with both pixels zero ends the
    // list, and later ones are ignored.
    int points = 1;
    while (points < kMostPoints && (x.value[points] != 0 || y.value[points] != 0)) points++;
    // Points on the picture's left or top edge have a zero that isn't counted.
    const auto forEachPoint = [points](const Series& place, const Series& pixel) {
        return place.count == pixel.count || place.count == points;
    };
    // Four corners with x of 0, 1000, 0, 1000 count 3 in x. Four longitudes match the number of
    // points, so each point has its own; two match neither number, so they belong to the columns.
    // Both axes must agree, or the grid is used.
    const bool ownPlaces = forEachPoint(longitude, x) && forEachPoint(latitude, y);

    GridLines columns, rows;
    std::string lines;
    for (int i = 0; i < points; i++) {
        // In a grid the numbers follow the order of first appearance, so the file's first
        // longitude has to be that of the first column met. With points at 0,0 and then 1000,800,
        // the latter takes the second longitude and the second latitude.
        const size_t column = ownPlaces ? i : columns.IndexOf(x.value[i]);
        const size_t row = ownPlaces ? i : rows.IndexOf(y.value[i]);
        lines += "P" + std::to_string(i + 1) + "=" + text::Fixed(x.value[i], 5) + "," +
                 text::Fixed(y.value[i], 5) + "," + zone + "," + text::Fixed(longitude.value[column], 5) +
                 "," + text::Fixed(latitude.value[row], 5) + ",\r\n";
    }
    return lines;
}

std::string Calibration(const std::string& path, const Values& values, const std::string& projection) {
    std::string datum(text::Trim(text::Before(values.Get("datum1"), '#')));
    if (datum == "Nou Triag France") datum = "NTF France";
    // An absent size becomes -1.
    const auto pixels = [&](const char* key) { return std::to_string(text::Integer(values.Get(key, "-1"))); };
    // In the mode "proj" the points are degrees, whatever the projection.
    const bool utmPoints = values.Get("proj_mode") == "utm";

    std::string t = "VarnoGPS MAP File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.8\r\n";
    t += "Name=" + path + "\r\nProjection=" + projection + "\r\n";
    t += utmPoints ? "Coordinates=0\r\n" : "Coordinates=1\r\n";
    t += "Copyright=1\r\nDatum=" + datum + "\r\n</Header>\r\n<Map>\r\n";
    t += "Bitmap=" + values.Get("fname") + "\r\nBitsPerPixel=0\r\n";
    t += "BitmapWidth=" + pixels("map_w") + "\r\nBitmapHeight=" + pixels("map_h") + "\r\n";
    return t + "</Map>\r\n<Calibration>\r\n" + PointLines(values) + "</Calibration>\r\n";
}

}  // namespace

const char* VarnoPlugIn_VersionStr() { return "VarnoGPS TTQV plug-in, version 1"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "2|TTQV map|cal|"; }

// Success with a null handle: no picture is decoded here.
bool VarnoPlugIn_Abre_Raster(const char*, TDatosDibPlugIn* map, TStringPlugIn*) {
    map->handle = nullptr;
    return true;
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    constexpr int kEightBitPage = 1;
    std::optional<std::string> content = ReadWholeFile(path);
    if (!content) return Fail(err, std::string("Error opening calibration map: ") + path);
    // Must come before the split, as the lines are views into `content`. If the conversion fails,
    // the bytes are used as they are.
    if (std::string utf8; TCodePageHelper::Convierte(*content, kEightBitPage, PLUGIN_CodePageUtf8, utf8))
        content = utf8;
    const std::vector<std::string_view> lines = text::Lines(*content);
    // Checked before the values are read, since ReadValues itself rejects nothing.
    if (lines.empty() || !lines[0].starts_with("; Calibration File for QV Map"))
        return Fail(err, "map: " + std::string(path) + " doesn't correspond with a TTQV calibration map");

    const Values values = ReadValues(lines);
    std::string projection, error;
    if (!Projection(values, projection, error)) return Fail(err, error);
    SetText(calibration, Calibration(path, values, projection));
    return true;
}
