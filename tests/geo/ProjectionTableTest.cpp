/*
 * Compares conversions with table rows that hold the results of other programs. A row's input text
 * is parsed into a projection and a datum, the row's values go through one conversion, and the
 * outcome is returned by name to the row checker. MGRS texts are compared in place instead,
 * because their digits may differ slightly. The test at the end ties each kind of row to its
 * function.
 */
#include "geo/GeometryTable.h"
#include "geo/positions/TPuntoCoordE.h"
#include "support/WithProjections.h"

using Values = GeometryRow::Values;

namespace {

// "code 4: SP -36 and -38, latF -37, lon0 145, FE 2500000, ..." and "code 10, datum NTF France; ..."
struct Definition {
    // A number is stored under the last word before it, with 2 added if that name is taken. In "SP
    // -36 and -38" the word "and" is passed over, so -36 goes to SP and -38 to SP2. Text after the
    // first semicolon is ignored.
    explicit Definition(const GeometryRow& r) {
        std::map<std::string, double> n;
        int code = 0;
        std::string t = r.input.substr(0, r.input.find(';')), word, before;
        // The datum name runs to the end of the kept text, so it has to come last there.
        if (const size_t d = t.find("datum "); d != t.npos) {
            std::string name = t.substr(d + 6);
            if (name.find(" WGS 84") != name.npos) name = "WGS 84";  // "internal datum and argument"
            datum = Datums->Obten_Datum_Str(name.c_str());
            EXPECT_GE(datum, 0) << name;
        }
        std::istringstream words(t);
        while (words >> word) {
            char* end;
            const double v = std::strtod(word.c_str(), &end);
            if (end == word.c_str()) {
                if (word != "and") before = word;
                continue;
            }
            if (before == "code" && !code) code = static_cast<int>(v);
            if (n.contains(before)) before += "2";
            n[before] = v;
        }
        EXPECT_TRUE(projection.Set_Proyeccion(static_cast<EProyeccion>(code))) << code;
        // Parameters in the order of map files.
        const std::map<int, std::vector<const char*>> order = {
            {3, {"lon0", "lat0", "FN", "FE", "k"}},
            {4, {"SP", "SP2", "latF", "lon0", "FE", "FN"}},
            {25, {"SP", "SP2", "lat0", "lon0", "FE", "FN"}},
            {26, {"lat0", "lon0", "FE", "FN"}},
            {28, {"lat0", "lon0", "FE", "FN"}},
            {31, {"lat0", "lon0", "FE", "FN", "k"}}};
        // A projection without an entry, such as code 10, keeps what Set_Proyeccion gave it.
        if (!order.contains(code)) return;
        std::string imp = projection.Nombre_ID();
        for (const char* key : order.at(code)) {
            // A missing name has to be reported here, since n[key] below would supply 0 for it.
            EXPECT_TRUE(n.contains(key)) << key;
            char number[40];
            // 17 significant digits bring a double back from text unchanged.
            std::snprintf(number, sizeof number, ",%.17g", n[key]);
            imp += number;
        }
        DString error;
        EXPECT_TRUE(projection.Lee_IMP(imp.c_str(), error)) << error.c_str();
    }
    TProyeccion projection;
    int datum = 0;
};

Values Forward(Values v, const GeometryRow& r) {
    const Definition d(r);
    vector3D p;
    EXPECT_TRUE(d.projection.Definition()->Grados_a_Proyeccion({v["lon"], v["lat"]}, p, d.datum));
    return {{"x", p.x}, {"y", p.y}};
}

Values Inverse(Values v, const GeometryRow& r) {
    const Definition d(r);
    TPuntoGrados g;
    EXPECT_TRUE(d.projection.Definition()->Proyeccion_a_Grados({v["x"], v["y"], 0}, g, d.datum));
    return {{"lon", g.x}, {"lat", g.y}};
}

// The texts may differ by one in the last digit of each half.
Values MgrsText(Values v, const GeometryRow& r) {
    const TPuntoCoord p(TPuntoGrados(v["lon"], v["lat"]));
    DString text;
    p.Coord_a_String(PROY_MGRS, text);
    const std::string t = text.c_str();
    // Three characters for zone and band, two for the square, then five digits each for easting
    // and northing.
    EXPECT_EQ(t.size(), 15u) << t;
    EXPECT_EQ(t.substr(0, 5), r.expected.substr(0, 5));
    EXPECT_NEAR(std::stoi(t.substr(5, 5)), std::stoi(r.expected.substr(5, 5)), 1);
    EXPECT_NEAR(std::stoi(t.substr(10)), std::stoi(r.expected.substr(10)), 1);
    return {};
}

Values MgrsRead(Values, const GeometryRow& r) {
    TPuntoProyZona p;
    TProyeccion mgrs;
    EXPECT_TRUE(mgrs.Set_Proyeccion(PROY_MGRS));
    EXPECT_TRUE(mgrs.Str_a_Proy(r.input.c_str(), p));
    // The hemisphere follows from the band letter; the rows read here lie in the south.
    EXPECT_FALSE(p.norte);
    return {{"zone", TZona(p.zona).numero}, {"x", p.x}, {"y", p.y}};
}

}  // namespace

TEST_F(WithProjections, AgreeWithOtherPrograms) {
    CheckGeometryRows({
        {"Irish Grid forward", Forward},
        {"transverse Mercator inverse", Inverse},
        {"France Lambert III forward", Forward},
        {"France Lambert II etendu forward", Forward},
        {"Lambert 93 inverse", Inverse},
        {"Lambert 2SP inverse", Inverse},
        {"Lambert 1SP forward", Forward},
        {"Lambert azimuthal equal area forward", Forward},
        {"Lambert azimuthal equal area inverse", Inverse},
        {"Albers inverse", Inverse},
        {"Mercator (spherical) forward", Forward},
        {"elliptical Mercator inverse", Inverse},
        {"oblique stereographic inverse", Inverse},
        {"stereographic inverse", Inverse},
        {"Swiss Grid forward", Forward},
        {"equirectangular forward", Forward},
        {"MGRS text", MgrsText},
        {"MGRS read", MgrsRead},
    });
}
