/*
 * Checks that projections survive the text formats of calibrations, map files, elevation headers
 * and shape files, and that bad input gives false with a particular message. File puts a text on
 * disk for the readers, Written returns what the header writer produced, and Imp turns a
 * projection into calibration text, so that results can be compared as strings. Two more tests
 * cover the binary map zones and the folder of definition files from which the global list is
 * built. Within a test the projection, message and datum of the fixture are reused from one read
 * to the next.
 */
#include <fstream>
#include <sstream>

#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TItemXML.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TGestorWKT.h"
#include "geo/projections/WellKnownText.h"
#include "support/WithProjections.h"

// Projections in the files of this and other programs.
class ProjectionTexts : public WithProjections {
protected:
    // Each call overwrites the same map.prj, so a text has to be read before the next one is made.
    TStringNomFitx File(const std::string& text = "") {
        const std::string name = folder + "/map.prj";
        std::ofstream(name) << text;
        return name.c_str();
    }
    // Grava_PRJ gets the name of the elevation file and puts the header beside it, with the
    // extension replaced: out.dem gives out.PRJ.
    std::string Written(const TProyeccion& p, int datum) {
        DString e;
        EXPECT_TRUE(p.Grava_PRJ((folder + "/out.dem").c_str(), e, datum)) << e.c_str();
        std::stringstream s;
        s << std::ifstream(folder + "/out.PRJ").rdbuf();
        return s.str();
    }
    static std::string Imp(const TProyeccion& p) {
        DString t;
        p.Guarda_IMP(t);
        return t.c_str();
    }

    TProyeccion p;
    DString error;
    // A start value that no test expects, so a reader that leaves the datum alone is noticed.
    int datum = -7;
};

TEST_F(ProjectionTexts, CalibrationsKeepEveryProjection) {
    for (const TProyeccionVirtual& definition : *ListaProyecciones) {
        TProyeccion in = Named(definition.Nombre_ID());
        // Projections with zones get a southern one: 3 E lies in zone 31, and 45 S makes it 31S.
        in.SetZonaOptima(TPuntoCoord(TPuntoGrados(3, -45)));
        // Units, height factor and shifts are given unusual values, so that one lost on the way
        // through the text makes the projections differ.
        in.Set_unidad_xy(UNI_Foot);
        in.Set_propz(0.5);
        in.Set_unidad_z(UNI_Foot);
        in.Set_offsets({1234.5, -6, 7});
        EXPECT_TRUE(p.Lee_IMP(Imp(in).c_str(), error)) << Imp(in) << error.c_str();
        // The automatic one has no zone in files; the transverse Mercator is a UTM zone as it comes.
        EXPECT_TRUE(p == in || in.Get_Proyeccion() == PROY_Automatic ||
                    in.Get_Proyeccion() == PROY_TransverseMercator)
            << Imp(in) << "\n"
            << Imp(p);
    }
}

TEST_F(ProjectionTexts, CalibrationsOfAllKindsAreRead) {
    // A null "becomes" leaves the projection after a failure unchecked, while an empty one demands
    // that nothing is left in it. The refused texts have a zone beyond 60, two numbers where
    // Lambert 2SP takes six, an unknown unit, or a code or name that isn't in the list.
    const struct {
        const char *text, *becomes, *error;
    } cases[] = {
        {"1", "1,Lat/Long,", ""},
        {"0,Lat/Long,", "1,Lat/Long,", ""},  // the name tells
        {"Mercator", "2,Mercator,", ""},
        {"0,UTM,99,N", nullptr, "Error reading IMP file: UTM"},
        {"0,UTM,30,south,", "0,UTM,30,S,", ""},
        {"", "", "Projection not found"},
        {"77", "", "Error reading IMP file, projection not accepted: 77"},
        {"3,Atlantis,1,2", "", "Error reading IMP file, projection not accepted: Atlantis"},
        {"4,Lambert 2SP,1,2", nullptr, "Error reading IMP file: Lambert 2SP"},
        {"0,UTM,30,N,|league,m,1,0,0", nullptr, "Error reading IMP file: UTM"},
    };
    for (const auto& c : cases) {
        error = "";
        p.Vacia();
        // Success is expected exactly where the table has no message.
        EXPECT_EQ(p.Lee_IMP(c.text, error), !*c.error) << c.text;
        EXPECT_STREQ(error, c.error);
        EXPECT_EQ(Imp(p), c.becomes ? c.becomes : Imp(p));
    }
}

TEST_F(ProjectionTexts, OziMaps) {
    // The setup line gives latitude, longitude, scale, easting, northing; the calibration text
    // below has longitude, latitude, northing, easting, scale. A mix-up of two fields would show
    // in the string.
    EXPECT_TRUE(p.Lee_OZI("Map Projection,Transverse Mercator,PolyCal,No",
                          "Projection Setup,49,-2,0.9996013,400000,-100000,,,,,", error));
    EXPECT_EQ(Imp(p),
              "3,Transversal Mercator,-2.00000000,49.00000000,-100000.00000000,400000.00000000,0.99960130,");
    // The latitude of origin is left empty and becomes the middle of the two parallels, (44 + 49)
    // / 2 = 46.5.
    EXPECT_TRUE(p.Lee_OZI("Map Projection,Lambert Conformal Conic,PolyCal,No",
                          "Projection Setup,,3.000000,,700000,6600000,44,49,,,", error));
    EXPECT_EQ(
        Imp(p),
        "4,Lambert 2SP,44.00000000,49.00000000,46.50000000,3.00000000,700000.00000000,6600000.00000000,");
    // National grids are complete by name: with an empty setup line they must equal the projection
    // found under the same name.
    for (const char* grid : {"(SG) Swedish Grid", "(ITA1) Italy Grid Zone 1", "(NZTM2) New Zealand TM 2000",
                             "(BNG) British National Grid"}) {
        EXPECT_TRUE(p.Lee_OZI((std::string("Map Projection,") + grid + ",PolyCal,No").c_str(),
                              "Projection Setup,,,,,,,,,,", error));
        EXPECT_EQ(Imp(p), Imp(Named(grid))) << grid;
    }
    EXPECT_FALSE(p.Lee_OZI("Map Projection", "", error));
    EXPECT_STREQ(error, "Error reading MAP file.");
    EXPECT_FALSE(p.Lee_OZI("Map Projection,Gnomonic", "", error));
    EXPECT_STREQ(error, "Error reading MAP file: projection not compatible with Varno-GPS: Gnomonic");

    DString name, setup;
    TProyeccion automatic;
    automatic.Set_Proyeccion(PROY_Automatic);
    automatic.SetZonaOptima(TPuntoCoord(TPuntoGrados(2, 41)));
    // An automatic projection is written as the UTM it stands for at its place. Neither text holds
    // the zone, so both cases give the same strings.
    for (const TProyeccion& utm : {Named("UTM 31N"), automatic}) {
        EXPECT_TRUE(utm.Guarda_Ozi(name, setup, error));
        EXPECT_STREQ(name, "(UTM) Universal Transverse Mercator");
    }
    EXPECT_STREQ(setup, ",,,,,,,,,");
    EXPECT_FALSE(Named("Mercator").Guarda_Ozi(name, setup, error));
}

TEST_F(ProjectionTexts, HeadersAreWrittenAndReadBack) {
    TProyeccion shifted = Named("UTM 33S");
    shifted.Set_offsets({1000.25, -5, 0});
    // The z shift of 0 has no line in the header.
    EXPECT_EQ(
        Written(shifted, 1),
        "Projection    UTM\r\nZone          33S\r\nDatum         European 1950\r\nZunits        METERS\r\n"
        "Units         METERS\r\nXshift        1000.25\r\nYshift        -5\r\n");
    for (const TProyeccion& in :
         {shifted, Named("Lat/Long"), Named("France Lambert II"), Named("Poland CS92")}) {
        EXPECT_TRUE(p.Lee_PRJ(File(Written(in, 1)), error, datum)) << Written(in, 1) << error.c_str();
        EXPECT_TRUE(p == in) << Written(in, 1);
        EXPECT_EQ(datum, 1);
    }
}

TEST_F(ProjectionTexts, HeadersOfOthers) {
    // Fields may be parted by tabs or spaces and come in any order: in the second text the shift
    // and the zone stand before the projection they belong to. A zone without a letter is
    // northern. A header without a datum is refused, even for geographic coordinates.
    const struct {
        const char *text, *becomes, *error;
    } cases[] = {
        {"Projection\tUTM\nZone\t31\nDatum\tWGS84\nUnits\tMETERS\n", "0,UTM,31,N,", ""},
        {"Xshift 5\nDatum WGS84\nZone 31 S\nProjection UTM",
         "0,UTM,31,S,|m,m,1.00000000,5.00000000,0.00000000", ""},
        {"Projection GEOGRAPHIC\nUnits DD\n", nullptr, "Data not found in PRJ file."},
        {"Projection Atlantis\nDatum WGS84\n", nullptr,
         "Error reading DEM, projection not accepted: Atlantis"},
        {"Projection GEOGRAPHIC\nDatum Atlantis\n", nullptr, "Unknown datum: Atlantis"},
        {"", nullptr, "Data not found in PRJ file."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(p.Lee_PRJ(File(c.text), error, datum), c.becomes != nullptr) << c.text;
        if (c.becomes) {
            EXPECT_EQ(Imp(p), c.becomes);
        } else {
            // The message isn't cleared between cases, so a failure has to replace the one left by
            // the case before.
            EXPECT_STREQ(error, c.error);
        }
    }
    EXPECT_TRUE(p.Lee_DEM_AUX("UTM 31 WGS84", error));
    EXPECT_EQ(Imp(p), "0,UTM,31,N,");
    EXPECT_FALSE(p.Lee_DEM_AUX("UTM", error));
    EXPECT_TRUE(p.Lee_ECW("MERCATOR", error));
    // In this format the plain name means the elliptical Mercator.
    EXPECT_EQ(p.Get_Proyeccion(), PROY_Mercator_Elliptical);
}

// Shape files. The strings are those of other programs.
TEST_F(ProjectionTexts, WellKnownText) {
#define WGS84                                                                                       \
    "GEOGCS[\"GCS_WGS_1984\",DATUM[\"D_WGS_1984\",SPHEROID[\"WGS_1984\",6378137.0,298.257223563]]," \
    "PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.0174532925199433]]"
// The unit argument brings its own leading comma, so an empty one leaves out the whole UNIT node.
#define TM(easting, meridian, unit)            \
    "PROJCS[\"x\"," WGS84                      \
    ",PROJECTION[\"Transverse_Mercator\"],"    \
    "PARAMETER[\"False_Easting\"," easting     \
    "],PARAMETER[\"False_Northing\",0.0],"     \
    "PARAMETER[\"Central_Meridian\"," meridian \
    "],PARAMETER[\"Scale_Factor\",0.9996],"    \
    "PARAMETER[\"Latitude_Of_Origin\",0.0]" unit "]"
    // The false easting counts in the unit of the file: 1640419.94750656 * 0.3048 is 500000 m,
    // which with meridian -75 = 6 * 18 - 183 makes UTM zone 18. Without a UNIT node metres are
    // taken. Lambert with one parallel at 49 and an origin at 44 is refused as contradictory. The
    // Vietnam text shows that a known ellipsoid isn't enough to accept an unknown datum.
    const struct {
        std::string text;
        const char *becomes, *error;
    } cases[] = {
        {WGS84, "1,Lat/Long,", ""},
        {TM("500000.0", "3.0", ",UNIT[\"Meter\",1.0]"), "0,UTM,31,N,", ""},
        {TM("500000.0", "3.0", ""), "0,UTM,31,N,", ""},
        {TM("1640419.94750656", "-75.0", ",\n  UNIT[\"Foot\",0.3048]"),
         "0,UTM,18,N,|ft,m,1.00000000,0.00000000,0.00000000", ""},
        {TM("500.0", "3.0", ",UNIT[\"Kilometer\",1000.0]"), nullptr,
         "Unknown length unit in WKT prj file: Kilometer"},
        {"PROJCS[\"x\"," WGS84 ",PROJECTION[\"Transverse_Mercator\"],PARAMETER[\"False_Easting\",0.0]]",
         nullptr, "WKT parameters needed for projection TM"},
        {"PROJCS[\"x\"," WGS84 ",PROJECTION[\"Bonne\"]]", nullptr, "WKT Projection not found Bonne"},
        {"PROJCS[\"x\"," WGS84
         ",PROJECTION[\"Mercator_1SP\"],PARAMETER[\"central_meridian\",0],PARAMETER[\"scale_factor\",0.75]]",
         nullptr, "Unknown scale in WKT prj file: 0.75"},
        {"PROJCS[\"x\"," WGS84 ",PROJECTION[\"Lambert_Conformal_Conic\"],PARAMETER[\"False_Easting\",0],"
         "PARAMETER[\"False_Northing\",0],PARAMETER[\"Central_Meridian\",2],PARAMETER[\"Scale_Factor\",1],"
         "PARAMETER[\"Standard_Parallel_1\",49],PARAMETER[\"Latitude_Of_Origin\",44]]",
         nullptr, "Two values in WKT prj file for Latitude_Of_Origin"},
        {"PROJCS[\"x\"," WGS84 "]", nullptr, "PROJECTION tag not found"},
        {"PROJCS[\"x\"," WGS84 ",PROJECTION[\"Albers\"]]", nullptr,
         "WKT parameters needed for projection Albers"},
        {"GEOGCS[\"GCS_Atlantis\",DATUM[\"D_Atlantis\"]]", nullptr,
         "Unknown Datum in WKT prj file:GCS_Atlantis"},
        {"GEOGCS[\"GCS_RGF_1993\",DATUM[\"D_RGF_1993\",SPHEROID[\"GRS_1980\",6378137.0,298.257222101]]]",
         "1,Lat/Long,", ""},
        {"GEOGCS[\"GCS_VN_2000\",DATUM[\"D_Vietnam_2000\",SPHEROID[\"WGS_1984\",6378137.0,298.257223563]]]",
         nullptr, "Unknown Datum in WKT prj file:GCS_VN_2000"},
        {"GEOGCS[\"GCS_Atlantis\",DATUM[\"D_Atlantis\",SPHEROID[\"GRS_1980\",6378137.0,298.257222101],"
         "TOWGS84[0,0,9]]]",
         nullptr, "Unknown Datum in WKT prj file:GCS_Atlantis"},
        {"GEOGCS[\"GCS_NTF_Paris\",DATUM[\"D_NTF\"],PRIMEM[\"Paris\",2.337],UNIT[\"Grad\",0.01570796]]",
         nullptr, "Unknown angle unit in WKT prj file: Grad"},
        {"GEOGCS[\"GCS_MGI_Ferro\",DATUM[\"D_MGI\"],PRIMEM[\"Ferro\",-17.66667]]", nullptr,
         "Unknown prime meridian in WKT prj file: Ferro"},
        {"VERT_CS[\"x\"]", nullptr, "Datum info not found in WKT prj file"},
        {"GEOGCS[\"x\",DATUM", nullptr, "EOF"},
        {"GEOGCS[x]", nullptr, "Token type error reading WKT"},
        {"A[1,B\"x\"]", nullptr, "Syntax error"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(p.Lee_PRJ(File(c.text), error, datum), c.becomes != nullptr) << c.text << error.c_str();
        if (c.becomes) {
            EXPECT_EQ(Imp(p), c.becomes);
            // Datum 0 is WGS 84, and RGF 1993 is read as the same.
            EXPECT_EQ(datum, 0);
        } else {
            EXPECT_STREQ(error, c.error);
        }
    }
    // Surveyors' feet: what other programs put at 300000 m, 4000000 m
    ASSERT_TRUE(p.Lee_PRJ(File(TM("1640416.66666667", "3.0", ",UNIT[\"Foot_US\",0.3048006096012192]")), error,
                          datum));
    vector2D feet;
    ASSERT_TRUE(p.Coords_a_Proyeccion(TPuntoCoord(TPuntoUTM(300000, 4000000, TZona("31T"))), feet, 0));
    EXPECT_NEAR(feet.x, 300000 / 0.3048006096012192, 0.1);
    EXPECT_NEAR(feet.y, 4000000 / 0.3048006096012192, 0.1);

    // A national grid with another false origin, in metres or feet, is written as it was read.
    for (const std::string unit : {"UNIT[\"Meter\",1]", "UNIT[\"Foot\",0.3048]"}) {
        const std::string origin =
            "PARAMETER[\"False_Easting\",2600000],PARAMETER[\"False_Northing\",1200000]";
        const std::string text =
            "PROJCS[\"x\"," WGS84 ",PROJECTION[\"Hotine_Oblique_Mercator_Azimuth_Center\"]," + origin +
            ",PARAMETER[\"Scale_Factor\",1],PARAMETER[\"Azimuth\",90],PARAMETER[\"Longitude_Of_Center\","
            "7.439583333333333],PARAMETER[\"Latitude_Of_Center\",46.95240555555556]," +
            unit + "]";
        ASSERT_TRUE(p.Lee_PRJ(File(text), error, datum)) << error.c_str();
        vector2D bern;
        // The point is the centre of the projection, where the false origin itself comes out. That
        // origin counts in the file's unit, so 2600000 is expected for metres and feet alike.
        ASSERT_TRUE(p.Coords_a_Proyeccion(TPuntoCoord(TPuntoGrados(7.439583333, 46.952405556)), bern, 0));
        EXPECT_NEAR(bern.x, 2600000, 600);  // the grid belongs to another datum
        const std::string written = WellKnownText(p, 0, error).c_str();
        EXPECT_TRUE(written.find(origin) != written.npos && written.find(unit) != written.npos) << written;
    }

    // Others shift an old datum as is published for the place, unless the file tells how.
    const int ed50 = Datums->Obten_Datum_Str("European 1950");
    for (const int written : {ed50, Datums->ByRegion(ed50)}) {
        const DString text = WellKnownText(p, written, error);
        // Both datums are written under the same name, so the TOWGS84 node is what tells them
        // apart on reading: plain European 1950 has it, the regional one doesn't.
        EXPECT_EQ(text.View().find("TOWGS84") == std::string_view::npos, written != ed50);
        EXPECT_NE(text.View().find("\"GCS_European_1950\""), std::string_view::npos) << text.c_str();
        ASSERT_TRUE(p.Lee_PRJ(File(text.c_str()), error, datum)) << error.c_str();
        EXPECT_EQ(datum, written);
    }

    std::string deep;
    // Nesting this deep must end in a refusal and not use up the stack of a recursive reader.
    for (int i = 0; i < 100000; i++) deep += "A[1,";
    EXPECT_FALSE(p.Lee_PRJ(File(deep), error, datum));

    TFicheroZKV f;
    TItemXML root;
    ASSERT_TRUE(f.Abre(File("A[\"a b\", 1.5,\"t\",EAST,\tB[-2e1]]"),
                       TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error));
    // A node's first quoted text is its own value; a bare number goes under "float", a later
    // quoted text under "value", and an inner node under its tag. Numbers stay as written, so
    // "-2e1" isn't turned into -20.
    ASSERT_TRUE(TGestorWKT().Lee(f, root, error)) << error.c_str();
    EXPECT_STREQ(root.Value, "a b");
    EXPECT_STREQ(root["float"], "1.5");
    EXPECT_STREQ(root["value"], "t");
    EXPECT_STREQ(root["B"], "-2e1");
}

TEST_F(ProjectionTexts, MapZonesHoldOnlyTheCode) {
    const std::string name = folder + "/zones";
    // Each pair is the code written and the code read: these two, Lambert IV and no projection,
    // come back as Lat/Long.
    for (const auto& [written, read] : {std::pair{PROY_Mercator, PROY_Mercator},
                                        {PROY_Lambert_IV, PROY_LatLon},
                                        {PROY_None, PROY_LatLon}}) {
        TProyeccion in;
        in.Set_Proyeccion(written);
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(name.c_str(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error));
        in.Guarda_ZNA(f);
        // The file has to be closed first, so that what was written is on disk when it is opened
        // again.
        ASSERT_TRUE(f.CierraEx());
        ASSERT_TRUE(f.Abre(name.c_str(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error));
        p.Lee_ZNA(f);
        EXPECT_EQ(p.Get_Proyeccion(), read);
    }
}

// Definition files: those that can't be read are left out, two of one name are reported.
TEST_F(ProjectionTexts, DefinitionFiles) {
    const std::string data = folder + "/data", projections = data + "/projections";
    std::filesystem::create_directories(projections);
    const auto write = [&](const char* name, const char* text) {
        std::ofstream(projections + "/" + name) << text;
    };
    // Files named VarnoTMProy need neither PROJECTION nor VERSION, but a wrong version or a
    // missing name makes them unusable.
    write("VarnoTMProy_a.dat", "NAME=Mine\nFE=7\n");
    write("VarnoTMProy_b.dat", "PROJECTION=Transveral Mercator\nVERSION=2\n");
    write("VarnoTMProy_c.dat", "OTHER_NAMES=x\n");
    write("VarnoProy_a.dat",
          "version=1\nPROJECTION=lambert "
          "2sp\nNAME=Cone\nLON_ORIGIN=3E\nLAT_ORIGIN=46.5\nSCALE_FACTOR=1\nFN=0\nFE=0\n"
          "LAT1=44\nLAT2=49\nOTHER_NAMES=Ice\nUNIT=feet\n");
    write("VarnoProy_b.dat", "VERSION=1\nPROJECTION=Lambert 2SP\nNAME=No parallels\n");
    write("VarnoProy_c.dat", "VERSION=1\nPROJECTION=Atlantis\nNAME=Atlantis\n");
    std::vector<std::string> warnings;
    // Only the text after the last slash is kept, so the folder doesn't matter. Without a slash
    // rfind gives npos, and npos + 1 wraps to 0, which keeps the whole text.
    CallbackWarningsVarnoGPS.Func = [&](int code, const char* text, int) {
        warnings.push_back(std::to_string(code) + " " +
                           std::string(text).substr(std::string(text).rfind('/') + 1));
    };
    TStringNomFitx::SetFolders(data.c_str(), data.c_str(), folder.c_str(), folder.c_str(), folder.c_str(),
                               folder.c_str());
    // Unreadable files cost a warning each, but Init still succeeds; Mine and Cone are among the
    // 26.
    EXPECT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
    EXPECT_EQ(ListaProyecciones->Numero(), 26);
    EXPECT_EQ(warnings,
              (std::vector<std::string>{
                  "58001 Error: file projections.zip not found",
                  "58002 VarnoTMProy_b.dat\r\n Error in 'VERSION'",
                  "58002 VarnoTMProy_c.dat\r\n Error, some fields missing",
                  "58003 Error reading projection: VarnoProy_b.dat : parameter mask error",
                  "58003 Error reading projection: VarnoProy_c.dat : Base projection not found: Atlantis",
              }));
    // Found by its other name, whatever the case; its unit of feet counts as an offset.
    EXPECT_TRUE(Named("ice").TieneOffsets());
    EXPECT_EQ(Imp(Named("Ice")).substr(0, 29), "101,Cone,44.00000000,49.00000");
    vector2D v;
    Named("Mine").GetFalseNE(v);
    EXPECT_EQ(v.x, 7);
    // The file gives no FN, so this is the value filled in for it.
    EXPECT_EQ(v.y, -5316592);

    // Names have to be unique across both kinds of definition file, and a duplicate makes Init
    // fail, unlike an unreadable file.
    write("VarnoProy_d.dat", "VERSION=1\nPROJECTION=Polyconic\nNAME=Mine\nLON_ORIGIN=3\n");
    EXPECT_FALSE(ListaProyecciones->Init(error));
    EXPECT_STREQ(error, "Error: duplicated projections: Mine (VarnoTMProy_a.dat)  (VarnoProy_d.dat) ");
    // The callback holds a reference to the local list of warnings, so it must be gone before the
    // test returns.
    CallbackWarningsVarnoGPS.Func = nullptr;
}
