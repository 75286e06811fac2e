/*
 * Feeds the rows of the geometry table to the conversion functions. CheckGeometryRows picks the
 * function by the start of a row's first column and compares the named numbers that it returns, so
 * the names in the returned maps must be those of the table. The functions also expect their own
 * conversions to report success.
 */
#include "geo/GeometryTable.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TPuntoCoord.h"
#include "support/WithDatums.h"

using Values = GeometryRow::Values;

// A name that the row lacks reads as 0, because operator[] inserts it.
static TPuntoGrados Degrees(Values& v) { return {v["lon"], v["lat"]}; }

// "zone 22 south"
static TZona Zone(const GeometryRow& r) {
    // Skips the five characters of "zone ". The letter only tells the hemisphere, T for north and
    // G for south, not the true band.
    return {std::stoi(r.input.substr(5)), r.input.find("south") == std::string::npos ? 'T' : 'G'};
}

static Values Shift(Values v, const GeometryRow& r) {
    const size_t to = r.input.find(" to ");
    // In "A to B, lon=2" the second name starts 4 after " to " and ends before the comma. A
    // lower-case w ends it too, so a datum name with one would be cut.
    const std::string from_name = r.input.substr(0, to),
                      to_name = r.input.substr(to + 4, r.input.find_first_of(",;w", to + 4) - to - 4);
    const int a = Datums->Obten_Datum_Str(from_name.c_str()), b = Datums->Obten_Datum_Str(to_name.c_str());
    EXPECT_GE(a, 0) << from_name;
    EXPECT_GE(b, 0) << to_name;
    TPuntoGrados p = Degrees(v);
    DString error;
    EXPECT_TRUE(Transforma_Grados_Datum(p, a, b, error));
    return {{"lon", p.x}, {"lat", p.y}};
}

static Values Bearing(Values v, const GeometryRow&) {
    double distance, bearing;
    EXPECT_TRUE(Demora_Dist_Grados({v["lon1"], v["lat1"]}, {v["lon2"], v["lat2"]}, distance, bearing));
    return {{"distance", distance}, {"bearing", bearing * 180 / M_PI}};
}

TEST_F(WithDatums, AgreesWithOtherPrograms) {
    CheckGeometryRows({
        {"UTM forward",
         [](Values v, const GeometryRow& r) -> Values {
             TPuntoUTM u;
             DString error;
             const TZona zone = Zone(r);
             // The row's zone is handed in, so that x and y refer to it even for a point outside.
             EXPECT_TRUE(Grados_a_UTM(Degrees(v), u, 0, 0, error, &zone));
             return {{"x", u.x}, {"y", u.y}};
         }},
        {"UTM inverse",
         [](Values v, const GeometryRow& r) -> Values {
             TPuntoGrados g;
             DString error;
             EXPECT_TRUE(UTM_a_Grados({v["x"], v["y"], Zone(r)}, g, 0, 0, error));
             return {{"lon", g.x}, {"lat", g.y}};
         }},
        {"datum shift", Shift},
        {"distance and bearing", Bearing},
        {"bearing", Bearing},
        {"distance, sphere",
         [](Values v, const GeometryRow&) -> Values {
             return {
                 {"distance", Distancia_Grados({v["lon1"], v["lat1"]}, {v["lon2"], v["lat2"]}, DIST_Sphere)}};
         }},
        {"geoid height",
         [](Values v, const GeometryRow&) -> Values {
             return {{"height", Calcula_Altura_Geoide(TPuntoCoord(Degrees(v)))}};
         }},
    });
}
