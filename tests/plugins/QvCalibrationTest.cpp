/*
 * Short lists of keys are turned into calibration files for the TTQV plug-in, and the text it
 * makes of them is checked. Convert writes the file into a folder of its own and returns the
 * calibration or the error, so the cases do not affect each other.
 */
#include "PlugInTest.h"

namespace {

// Of "key=value" words, with "," for a blank.
std::string Convert(const std::string& values) {
    std::string text = "; Calibration File for QV Map, version 5\r\n";
    std::istringstream words(values);
    for (std::string word; words >> word;) {
        std::ranges::replace(word, ',', ' ');
        // Just the first "=" is replaced, since the value may have its own: "projparams=proj=merc"
        // becomes "projparams = 10 = proj=merc".
        text += word.replace(word.find('='), 1, " = 10 = ") + "\r\n";
    }
    const TestFolder folder;
    return CalibrationOf(PlugIn("TTQV"), folder.Set("a.cal", text));
}

TEST(QvCalibration, Projections) {
    // A nord of 0 means south and 42 north. Lambert has two standard parallels when lat_2 is given
    // and one when it is missing; a missing scale becomes 1.
    const std::pair<const char*, const char*> cases[] = {
        {"proj_mode=utm utm_zone=31 nord=42", "0,UTM,31,N"},
        {"proj_mode=utm utm_zone=31 nord=0", "0,UTM,31,S"},
        {"proj_mode=proj projparams=proj=merc", "30,Elliptical Mercator,"},
        {"proj_mode=proj projparams=proj=utm,zone=33,south", "0,UTM,33,S"},
        {"proj_mode=proj projparams=proj=tmerc,lon_0=9,x_0=500", "3,Transversal Mercator,9,0,0,500,1"},
        {"proj_mode=proj projparams=proj=lcc,lat_1=4,lat_2=5,x_0=6,y_0=7", "4,Lambert 2SP,4,5,0,0,6,7"},
        {"proj_mode=proj projparams=proj=lcc,lat_1=4,x_0=6,y_0=7", "5,Lambert 1SP,4,0,6,7,1"}};
    for (const auto& [values, projection] : cases)
        EXPECT_EQ(ValueOf(Convert(values), "Projection"), projection);
    EXPECT_THAT(Convert("proj_mode=3x3"), EndsWith("3x3 not supported by VarnoGPS"));
    EXPECT_THAT(Convert("proj_mode=ng"), StartsWith("error: Error reading projection ng"));
}

TEST(QvCalibration, PointsOfTheirOwnOrOfAGrid) {
    // Corners 3 and 4 have pixels but no degrees. The two longitudes and two latitudes then span a
    // grid, in which the fourth corner gets the second of each, 2 and 43.
    const std::string corners =
        "proj_mode=proj projparams=proj=merc fname=m.png datum1=Nou,Triag,France#x c1_x=0 c1_y=0 c2_x=1000 "
        "c2_y=0 "
        "c3_x=0 c3_y=800 c4_x=1005 c4_y=800 c1_lon=1 c2_lon=2 c1_lat=44 c2_lat=43 ";
    const std::string grid = Convert(corners);
    EXPECT_THAT(
        grid,
        HasSubstr(
            "Datum=NTF France\r\n</Header>\r\n<Map>\r\nBitmap=m.png\r\nBitsPerPixel=0\r\nBitmapWidth=-1"));
    EXPECT_THAT(grid, EndsWith("P4=1005.00000,800.00000,A,2.00000,43.00000,\r\n</Calibration>\r\n"));
    // Once corners 3 and 4 bring their own degrees, these are used instead of the grid.
    EXPECT_EQ(ValueOf(Convert(corners + "c3_lon=3 c4_lon=4 c3_lat=42 c4_lat=41"), "P4"),
              "1005.00000,800.00000,A,4.00000,41.00000,");
}

}  // namespace
