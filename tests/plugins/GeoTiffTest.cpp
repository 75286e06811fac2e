/*
 * Small GeoTIFFs are made with GDAL's command-line tools, and the calibration text that the TIFF
 * plug-in derives from them is checked. Calibrate is the usual path: it writes a.tif into the
 * test's folder and returns the text, from which ValueOf picks one key. The expected places in the
 * table of projections are computed by gdaltransform while the test runs, so the two programs are
 * compared with each other and not with stored numbers.
 */
#include <cmath>

#include "PlugInTest.h"
#include "geo/positions/TPuntoCoord.h"
#include "support/WithProjections.h"

namespace {

class GeoTiff : public WithProjections {
protected:
    // 100 x 50 pixels.
    std::string Calibrate(const std::string& system, const std::string& corners,
                          const std::string& more = "") {
        // The quotes keep the shell from splitting PROJ strings such as "+proj=utm +zone=33" at
        // their blanks. The corners are upper left x y, then lower right x y: "1 43 2 42" puts
        // pixel 0,0 at longitude 1, latitude 43.
        Shell(folder.Ruta(), "gdal_create -q -outsize 100 50 -a_srs '" + system + "' -a_ullr " + corners +
                                 " " + more + " a.tif");
        return CalibrationOf(plugIn, folder / "a.tif");
    }

    PlugIn plugIn{"TIFF"};
    TestFolder folder;
};

TEST_F(GeoTiff, WritesTheFourCorners) {
    // The points come as upper left, lower right, lower left and upper right, each with its pixel
    // first and then longitude before latitude.
    EXPECT_EQ(Calibrate("EPSG:4326", "1 43 2 42"),
              "VarnoGPS MAP File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.2.n\r\nProjection=1,Lat/Long\r\n"
              "Coordinates=1\r\nDatum=WGS 84\r\n</Header>\r\n<Map>\r\nBitmap=" +
                  folder.Ruta() +
                  "/a.tif\r\nBitmapWidth=100\r\nBitmapHeight=50\r\n</Map>\r\n<Calibration>\r\n"
                  "P0=0.0000000,0.0000000,A,1.0000000,43.0000000\r\nP1=100.0000000,50.0000000,A,2.0000000,42."
                  "0000000\r\n"
                  "P2=0.0000000,50.0000000,A,1.0000000,42.0000000\r\nP3=100.0000000,0.0000000,A,2.0000000,43."
                  "0000000\r\n"
                  "</Calibration>\r\n");
    // GDAL then ties the file to the centre of a pixel. A reader that ignored this would be half a
    // pixel off, here 0.005 degrees in longitude and 0.01 in latitude.
    EXPECT_EQ(ValueOf(Calibrate("EPSG:4326", "1 43 2 42", "-mo AREA_OR_POINT=Point"), "P0"),
              "0.0000000,0.0000000,A,1.0000000,43.0000000");
}

// The program's own projections put the corner where GDAL does, on the file's datum.
TEST_F(GeoTiff, PlacesEveryProjectionOfTheProgram) {
    // The geographic system shares the datum of the projected one, so gdaltransform undoes the
    // projection without a datum shift. x and y are in the system's own units, which are feet for
    // EPSG:2263.
    const struct {
        const char *system, *geographic;
        int x, y;
        const char* datum;
    } cases[] = {
        {"EPSG:25831", "EPSG:4258", 368000, 4725000, "WGS 84"},
        {"EPSG:3857", "EPSG:4326", 170000, 5250000, "WGS 84"},
        {"EPSG:3395", "EPSG:4326", 170000, 5250000, "WGS 84"},
        {"ESRI:102100", "EPSG:4326", 170000, 5250000, "WGS 84"},
        {"EPSG:27700", "EPSG:4277", 300000, 700000, "Ord Srvy Grt Britn"},
        {"EPSG:26771", "EPSG:4267", 681480, 1913050, "NAD27 (by region)"},
        {"EPSG:2263", "EPSG:4269", 1000000, 200000, "NAD83"},
        {"EPSG:27572", "EPSG:4275", 700000, 2300000, "NTF France"},
        {"EPSG:2154", "EPSG:4171", 800000, 6500000, "WGS 84"},
        {"EPSG:3035", "EPSG:4258", 4000000, 3000000, "WGS 84"},
        {"EPSG:5070", "EPSG:4269", 1000000, 2000000, "NAD83"},
        {"EPSG:28992", "EPSG:4289", 120000, 480000, "Amersfoort"},
        {"EPSG:2056", "EPSG:4150", 2680000, 1250000, "CH-1903"},
        {"EPSG:4087", "EPSG:4326", 170000, 5250000, "WGS 84"},
        {"+proj=utm +zone=33 +south +ellps=WGS84", "EPSG:4326", 400000, 8000000, "WGS 84"},
        {"+proj=utm +zone=31 +ellps=intl +towgs84=-87,-98,-121", "+proj=longlat +ellps=intl", 400000, 4500000,
         "European 1950"},
        {"+proj=tmerc +lon_0=9 +k=0.9 +x_0=1000 +datum=WGS84 +units=us-ft", "EPSG:4326", 90000, 9000000,
         "WGS 84"},
        {"+proj=merc +lon_0=100 +lat_ts=-41 +x_0=5000 +datum=WGS84", "EPSG:4326", 6000000, -4000000,
         "WGS 84"},
        {"+proj=lcc +lat_1=33 +lat_2=45 +lat_0=39 +lon_0=-96 +x_0=7 +datum=NAD83", "EPSG:4269", 9000, 8000,
         "NAD83"},
        {"+proj=stere +lat_0=50 +lon_0=10 +k=0.99 +R=6371000", "+proj=longlat +R=6371000", 90000, 80000,
         "WGS 84"},
        {"+proj=poly +lat_0=30 +lon_0=10 +R=6371000", "+proj=longlat +R=6371000", 90000, 80000, "WGS 84"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.system);
        const std::string corner = std::to_string(c.x) + " " + std::to_string(c.y);
        // 1000 by 500 units on 100 by 50 pixels give square pixels of 10 units, with the tested
        // corner at P0.
        const std::string text =
            Calibrate(c.system, corner + " " + std::to_string(c.x + 1000) + " " + std::to_string(c.y - 500));
        double longitude = 0, latitude = 0;
        std::istringstream(Shell(".", "echo " + corner + " | gdaltransform -s_srs '" + c.system +
                                          "' -t_srs '" + c.geographic + "'")) >>
            longitude >> latitude;

        // Both names go through the same lookup, so numbers are compared and not spellings.
        const int datum = Datums->Obten_Datum_Str(ValueOf(text, "Datum").c_str());
        EXPECT_EQ(datum, Datums->Obten_Datum_Str(c.datum)) << text;
        TProyeccion projection;
        DString error;
        vector2D place;
        std::sscanf(ValueOf(text, "P0").c_str(), "%*f,%*f,A,%lf,%lf", &place.x, &place.y);
        // With -1 the point holds projected values, which the text's own Projection line must turn
        // back into degrees. Lee_IMP has to come first, as it fills the projection that the second
        // call uses.
        if (ValueOf(text, "Coordinates") == "-1") {
            TPuntoCoord degrees;
            EXPECT_TRUE(projection.Lee_IMP(ValueOf(text, "Projection").c_str(), error) &&
                        projection.Proyeccion_a_Coords(place, degrees, datum))
                << text;
            place = {degrees.Lon(), degrees.Lat()};
        }
        // The tolerance of 1e-5 degrees is about one metre of latitude.
        EXPECT_LT(std::hypot(place.x - longitude, place.y - latitude), 1e-5) << text;
    }
}

TEST_F(GeoTiff, ReadsWhatSomeProgramsTellOnlyInAText) {
    constexpr const char* kInText = "-co GEOTIFF_KEYS_FLAVOR=ESRI_PE";
    for (const auto& [system, projection] :
         {std::pair("EPSG:3857", "2,Mercator,"), {"EPSG:4326", "1,Lat/Long"}})
        EXPECT_EQ(ValueOf(Calibrate(system, "9 47 10 46", kInText), "Projection"), projection);
}

TEST_F(GeoTiff, NoOtherProjectionIsGuessed) {
    // An empty value is better than a near match: the table above accepts +proj=poly on a sphere,
    // while here it stands on the WGS84 ellipsoid and has to be refused.
    for (const char* system : {"EPSG:5514", "EPSG:3413", "+proj=cea +datum=WGS84", "+proj=poly +datum=WGS84"})
        EXPECT_EQ(ValueOf(Calibrate(system, "0 500 1000 0"), "Projection"), "") << system;
}

TEST_F(GeoTiff, SaysWhatIsMissing) {
    // Without -a_srs and -a_ullr this is a valid image that has no place on the earth, unlike
    // bad.tif, which is not even a TIFF.
    Shell(folder.Ruta(), "gdal_create -q -outsize 9 9 plain.tif");
    EXPECT_THAT(CalibrationOf(plugIn, folder / "plain.tif"), HasSubstr("has not geographic information"));
    EXPECT_THAT(CalibrationOf(plugIn, folder.Set("bad.tif", "no")),
                StartsWith("error: Error opening TIF file"));
}

}  // namespace
