#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

// From a file's GeoTIFF keys to the program's calibration text.
//
// An EPSG code and explicit keys both become a CoordinateSystem, and that a projection of the program. What
// the program's projection lacks (other units, a Mercator's origin) is taken out of the calibration points. A
// system that it can't match exactly gets no projection.

// With the names of well-known text. Angles are degrees, longitudes from Greenwich, lengths metres.
struct CoordinateSystem {
    std::string method;  // "Transverse_Mercator"; empty when not known
    std::map<std::string, double> parameters;
    double metresPerUnit = 1;  // of the file's coordinates
    double semiMajor = 0, semiMinor = 0;
    std::string datum;

    double operator[](const char* parameter) const;  // 0 when absent
};

// Pixels count from the picture's corner.
struct TPuntCal {
    double x, y, modelX, modelY;
};

struct TDatosGeoTiffDLL {
    int width = 0, height = 0;
    std::vector<TPuntCal> tiePoints;  // at most four
    std::optional<std::pair<double, double>> pixelScale;
    bool hasMatrix = false, pixelIsPoint = false;

    bool geographic = false;
    double degreesPerUnit = 1, primeMeridian = 0;  // of a geographic file
    int projectedCode = 0;                         // EPSG; 0: none, or the user's own
    int transformationCode = 0;
    double metresPerUnit = 0;  // where the file names a unit, which may be another than that of its code
    std::string projectionName, citation;
    CoordinateSystem system;  // as the keys spell it out
};

// A projection's text, and how the file's coordinates become its own: times a scale, plus a shift.
struct ProgramProjection {
    std::string text;
    double scaleX = 1, scaleY = 1, shiftX = 0, shiftY = 0;
    bool degrees = false;
};

struct Twkt_Zelm {
    // From "wkt_zelm.dat" in the data folder.
    bool Interpreta(int epsgCode, CoordinateSystem& system, std::string& error) const;
};
inline constexpr Twkt_Zelm wkt_zelm;

bool Lee_GeoTIFF(const std::string& path, TDatosGeoTiffDLL& keys, std::string& error);
bool GeoTiff_To_IMP(const TDatosGeoTiffDLL& keys, const std::string& path, std::string& calibration,
                    std::string& error);

// May change the datum. Its text is empty for a projection that the program doesn't have.
ProgramProjection TProyeccion_Lee_Geotif(const TDatosGeoTiffDLL& keys, const CoordinateSystem& system,
                                         std::string& datum);
std::string Obten_Datum_Geotiff(std::string name);  // as the program's list of datums knows it
