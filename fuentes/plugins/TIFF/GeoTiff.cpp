/*
 * Writes the program's calibration text from the gathered keys. GeoTiff_To_IMP settles the
 * coordinate system first, then datum and projection, then the points, whose model coordinates get
 * the projection's scale and shift as they are written. The order matters, since
 * TProyeccion_Lee_Geotif may change the datum. All failures return before calibration is assigned,
 * so it then keeps its old text.
 */
#include "plugins/TIFF/GeoTiff.h"

#include "plugins/Reasons.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

std::vector<TPuntCal> CalibrationPoints(const TDatosGeoTiffDLL& keys) {
    // Where tie points name pixel centres, pixel 0 lies at 0.5 when counted from the corner.
    const double toCentre = keys.pixelIsPoint ? 0.5 : 0;
    std::vector<TPuntCal> points = keys.tiePoints;
    // A single point with a scale is spread into four below; other sets are used as they are,
    // apart from the half pixel.
    if (points.size() != 1 || !keys.pixelScale) {
        for (TPuntCal& point : points) point.x += toCentre, point.y += toCentre;
        return points;
    }
    const TPuntCal tie = points[0];
    const auto at = [&](double x, double y) {
        // x and y count from the tie point, and rows run down while the model's y runs up. With
        // toCentre 0.5 and a scale of 10, at(0, 0) gives modelX - 5 and modelY + 5.
        return TPuntCal{tie.x + x, tie.y + y, tie.modelX + (x - toCentre) * keys.pixelScale->first,
                        tie.modelY - (y - toCentre) * keys.pixelScale->second};
    };
    return {at(0, 0), at(keys.width, keys.height), at(0, keys.height), at(keys.width, 0)};
}

}  // namespace

bool GeoTiff_To_IMP(const TDatosGeoTiffDLL& keys, const std::string& path, std::string& calibration,
                    std::string& error) {
    if (keys.tiePoints.empty() && !keys.pixelScale && !keys.hasMatrix)
        return Fail(error, reason::kNoGeoreference);
    CoordinateSystem system = keys.system;
    if (keys.projectedCode && !keys.geographic) {
        if (!wkt_zelm.Interpreta(keys.projectedCode, system, error)) return false;
        // A unit named in the file goes before that of the code.
        if (keys.metresPerUnit > 0) system.metresPerUnit = keys.metresPerUnit;
    }
    // Likewise the datum from the keys goes before that of the code.
    std::string datum = Obten_Datum_Geotiff(keys.system.datum.empty() ? system.datum : keys.system.datum);
    const ProgramProjection projection = TProyeccion_Lee_Geotif(keys, system, datum);
    if (datum.empty()) datum = text::Fixed(keys.system.semiMajor, 0);  // unknown: at least its ellipsoid
    const std::vector<TPuntCal> points = CalibrationPoints(keys);
    // A matrix is no obstacle while there are points enough; it only decides which reason is
    // given.
    if (points.size() < 2)
        return Fail(error, keys.hasMatrix ? reason::kTurnedByMatrix : reason::kTooFewPoints);

    std::string& t = calibration = "VarnoGPS MAP File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.2.n\r\n";
    t += "Projection=" + projection.text + "\r\nCoordinates=" + (projection.degrees ? "1" : "-1") + "\r\n";
    // As in other programs that read it. Figures tell all.
    const char* const asInOthers =
        datum == "WGS 84" || datum.find_first_not_of("0123456789.- ") == std::string::npos ? ""
                                                                                           : " (by region)";
    t += "Datum=" + datum + asInOthers + "\r\n</Header>\r\n<Map>\r\nBitmap=" + path + "\r\n";
    t += "BitmapWidth=" + std::to_string(keys.width) + "\r\nBitmapHeight=" + std::to_string(keys.height) +
         "\r\n";
    t += "</Map>\r\n<Calibration>\r\n";
    const auto pair = [](double x, double y) { return text::Fixed(x, 7) + "," + text::Fixed(y, 7); };
    for (int number = 0; const TPuntCal& p : points)
        t += "P" + std::to_string(number++) + "=" + pair(p.x, p.y) + ",A," +
             pair(p.modelX * projection.scaleX + projection.shiftX,
                  p.modelY * projection.scaleY + projection.shiftY) +
             "\r\n";
    t += "</Calibration>\r\n";
    return true;
}
