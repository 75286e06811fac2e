/*
 * Looks up an EPSG code in a text file of labels and WKT lines and turns the WKT into a
 * CoordinateSystem with lengths in metres and angles in degrees. Interpreta finds the line,
 * SystemOf picks the values out, and Node searches the plain text without parsing the brackets. So
 * a search is narrowed to the part of the text where the wanted keyword comes first.
 */
#include <numbers>

#include "files/TFicheroZKV.h"
#include "plugins/TIFF/GeoTiff.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

// Of the first KEYWORD["name",number,number...
struct Node {
    // Views into the caller's text, which must outlive the node. `numbers` runs on to the end of
    // the text, not of the node.
    std::string_view name, numbers;

    Node(std::string_view wkt, const std::string& keyword) {
        const std::string_view inside = text::After(wkt, keyword + "[\"");
        name = text::Before(inside, '"');
        numbers = text::After(inside, "\",");
    }
    double First(double absent = 0) const { return numbers.empty() ? absent : text::Decimal(numbers); }
    double Second() const { return text::Decimal(text::After(numbers, ",")); }
};

CoordinateSystem SystemOf(std::string_view wkt) {
    constexpr double kDegree = std::numbers::pi / 180;
    const std::string_view projected = text::After(wkt, "PROJECTION[");
    const Node ellipsoid(wkt, "SPHEROID");
    CoordinateSystem system;
    system.method = Node(wkt, "PROJECTION").name;
    system.datum = Node(wkt, "GEOGCS").name.empty() ? Node(wkt, "DATUM").name : Node(wkt, "GEOGCS").name;
    system.metresPerUnit = Node(projected, "UNIT").First(1);
    system.semiMajor = ellipsoid.First();
    // The web's Mercator puts an ellipsoid's positions on a sphere, which only its extension tells.
    const bool sphere = ellipsoid.Second() == 0 || wkt.find("+a=6378137 +b=6378137") != wkt.npos;
    // The second number is the inverse flattening: 6378137 and 298.257 give about 6356752.
    system.semiMinor = sphere ? system.semiMajor : system.semiMajor * (1 - 1 / ellipsoid.Second());

    // The UNIT before the projection is that of angles, in radians: grads, 0.015708, give 0.9
    // degrees.
    const double degreesPerUnit =
        Node(wkt.substr(0, wkt.find("PROJECTION[")), "UNIT").First(kDegree) / kDegree;
    // Each search starts in the rest left by the parameter before, until none is found.
    for (Node p(projected, "PARAMETER"); !p.name.empty(); p = Node(p.numbers, "PARAMETER")) {
        const std::string name = p.name == "latitude_of_center"    ? "latitude_of_origin"
                                 : p.name == "longitude_of_center" ? "central_meridian"
                                                                   : std::string(p.name);
        // False origins are lengths: 500000 in feet of 0.3048 m becomes 152400.
        const double unit = name.starts_with("false_") ? system.metresPerUnit
                            : name == "scale_factor"   ? 1
                                                       : degreesPerUnit;
        system.parameters[name] = p.First() * unit;
    }
    system.parameters["central_meridian"] += Node(wkt, "PRIMEM").First();
    return system;
}

}  // namespace

bool Twkt_Zelm::Interpreta(int epsgCode, CoordinateSystem& system, std::string& error) const {
    const std::string path = DataFile("wkt_zelm.dat"), wanted = "EPSG=" + std::to_string(epsgCode);
    TFicheroZKV file;
    if (!file.Abre(path.c_str(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        return Fail(error, "File not found: " + path);
    DString line;
    // An empty line ends the search just as the end of the file does, so entries can't be
    // separated by one.
    do file.get_linea(line);
    while (line.strlen() > 0 && line.View() != wanted);
    if (line.strlen() == 0) return Fail(error, wanted + " not found in wpt_zelm.dat");
    file.get_linea(line);
    if (line.strlen() == 0) return Fail(error, "Error 2 in Twkt_Zelm::Interpreta");
    system = SystemOf(line.View());
    return true;
}
