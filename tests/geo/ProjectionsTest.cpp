/*
 * Sends random and published points through the map projections and datum shifts and measures how
 * far the results lie from what is wanted. The round trip keeps to the area listed for each
 * projection and demands a millimetre; the worldwide test accepts a refusal but no infinite or
 * undefined number, and compares the array call with the single one. The check points come from
 * the projections themselves, and the datum test works on bare degrees. Each test seeds its own
 * generator, so none depends on the order of the others.
 */
#include <random>

#include "geo/datums/DatumShift.h"
#include "geo/positions/TPuntoCoordE.h"
#include "support/WithProjections.h"

namespace {

// Bounds in degrees. West must not exceed east, nor south north, because they become the limits of
// a uniform distribution; an area across the 180 meridian would need two rows.
struct Area {
    const char* name;
    double west, south, east, north;
};

// Where each projection is used.
const Area kAreas[] = {
    {"Automatic", -180, -80, 180, 84},
    {"UTM", -180, -80, 180, 84},
    {"MGRS", -180, -80, 180, 84},
    {"Lat/Long", -180, -90, 180, 90},
    {"Mercator", -180, -85.05, 180, 85.05},
    {"Elliptical Mercator", -180, -85.05, 180, 85.05},
    {"Equirectangular", -180, -90, 180, 90},
    {"Transversal Mercator", 0, -80, 6, 84},
    {"Lambert 2SP", -60, -30, 60, 60},
    {"Lambert 1SP", -78.43, 17.64, -76.17, 18.58},
    {"Albers", -60, 0, 60, 80},
    {"Lambert AzimuthalEqualArea", -60, -60, 60, 60},
    {"Stereographic", -60, -60, 60, 60},
    {"Oblique Stereographic", -30, -30, 30, 30},
    {"Polyconic", -30, -60, 30, 60},
    {"BGN (British National Grid)", -7.6, 49.8, 1.8, 60.9},
    {"Irish Grid", -10.6, 51.3, -5.3, 55.5},
    {"France Lambert I", -4.9, 48.1, 8.3, 51.2},
    {"France Lambert II", -4.9, 45.4, 7.7, 48.2},
    {"France Lambert III", -1.8, 42.3, 7.8, 45.5},
    {"France Lambert IV", 8.5, 41.3, 9.6, 43.1},
    {"Lambert II étendu", -4.9, 41.3, 9.6, 51.2},
    {"Lambert 93", -9.9, 41.1, 10.4, 51.6},
    {"Swiss Grid", 5.9, 45.8, 10.5, 47.9},
    {"Germany Gauss-Kruger 2", 5.8, 49.1, 7.5, 53.9},
    {"Germany Gauss-Kruger 3", 7.5, 47.2, 10.6, 55.1},
    {"Germany Gauss-Kruger 4", 10.5, 47.3, 13.6, 54.6},
    {"Germany Gauss-Kruger 5", 13.5, 48.5, 15.1, 54.6},
    {"Austria Gauss-Kruger West", 9.5, 46.7, 11.9, 47.7},
    {"Austria Gauss-Kruger Central", 11.8, 46.4, 14.9, 48.8},
    {"Austria Gauss-Kruger East", 14.8, 46.5, 17.2, 49.1},
    {"Italy Grid Zone 1", 5.9, 36.5, 12, 47.1},
    {"Italy Grid Zone 2", 12, 34.7, 19, 47.1},
    {"Swedish Grid", 10.9, 55.2, 24.2, 69.1},
    {"Poland CS92", 14.1, 49, 24.2, 56},
    {"Luxembourg Grid", 5.7, 49.4, 6.6, 50.2},
    {"Portugal TM06", -9.6, 36.9, -6.1, 42.2},
    {"New Zealand TM 2000", 166.3, -47.4, 178.7, -34.1},
    {"Israel TM Grid", 34.1, 29.4, 35.7, 33.3},
    {"Netherlands RD New", 3.2, 50.7, 7.3, 53.7},
    {"Belgium Lambert 72", 2.5, 49.5, 6.4, 51.6},
    {"Belgium Lambert 2008", 2.5, 49.5, 6.4, 51.6},
    {"Jamaica Grid", -78.43, 17.6, -76.1, 18.6},
    {"Europe Equal Area", -35.6, 24.6, 44.9, 84.8},
};

}  // namespace

TEST_F(WithProjections, ComeBackToTheMillimetreWhereTheyAreUsed) {
    // A projection added to the list without a row in kAreas fails here, since the loop below
    // would pass it by in silence.
    EXPECT_EQ(ListaProyecciones->Numero(), static_cast<int>(std::size(kAreas)));
    std::mt19937 random(1);
    for (const Area& a : kAreas) {
        TProyeccion p = Named(a.name);
        // A negative preferred datum, meaning none in particular, becomes datum 0.
        const int datum = std::max(p.Datum_Preferido(), 0);
        double worst = 0;
        std::uniform_real_distribution<double> lon(a.west, a.east), lat(a.south, a.north);
        for (int i = 0; i < 20000; i++) {
            TPuntoGrados in(lon(random), lat(random)), out;
            // The zone has to follow each point, as the area spans many zones and the way back
            // must use the same one as the way out.
            if (p.Definition()->Usa_NS_Zona()) p.SetZonaOptima(TPuntoCoord(in));
            vector3D v;
            ASSERT_TRUE(p.Definition()->Grados_a_Proyeccion(in, v, datum)) << a.name;
            ASSERT_TRUE(p.Definition()->Proyeccion_a_Grados(v, out, datum)) << a.name;
            // Degrees become metres on the ground, 111319.5 for one degree along the equator, with
            // longitude shrunk by the cosine of the latitude. At 60 degrees north, 1e-8 degrees of
            // longitude count as 0.00056 m. The difference isn't wrapped, so 180 coming back as
            // -180 would count as a full turn.
            worst = std::max(
                worst, 111319.5 * std::hypot((in.x - out.x) * std::cos(in.y * M_PI / 180), in.y - out.y));
        }
        EXPECT_LT(worst, 0.001) << a.name;
    }
}

// Also where they make no sense: an answer or a refusal, but never half a number.
TEST_F(WithProjections, GiveNumbersOrNothingForAnyPoint) {
    std::mt19937 random(2);
    // The plane coordinates reach 30000 km each way, more than half the equator, so many lie off
    // any map.
    std::uniform_real_distribution<double> lon(-180, 180), lat(-90, 90), metres(-3e7, 3e7);
    std::vector<TPuntoCoord> points(100000);
    for (TPuntoCoord& p : points) p = TPuntoGrados(lon(random), lat(random));
    // The poles, the 180 meridian and a default point replace the first random ones, so that they
    // are tried with each projection.
    points[0] = TPuntoGrados(0, 90), points[1] = TPuntoGrados(0, -90), points[2] = TPuntoGrados(180, 0);
    points[3] = TPuntoCoord();
    std::vector<vector2D> xy(points.size());
    for (int i = 0; i < ListaProyecciones->Numero(); i++) {
        TProyeccion p = Named((*ListaProyecciones)[i].Nombre_ID());
        // One zone is kept for the whole world here, which puts most points far outside it.
        p.SetZonaOptima(TPuntoCoord(TPuntoGrados(3, 45)));
        // Walks through the datums along with the projections instead of trying each pair.
        const int datum = i % Datums->Numero();
        p.Coords_a_Proyeccion(points, xy, datum);
        int wrong = 0, apart = 0;
        for (size_t k = 0; k < points.size(); k++) {
            vector2D one;
            TPuntoCoord back;
            const bool ok = p.Coords_a_Proyeccion(points[k], one, datum);
            if (!ok) one = {NAN, NAN};
            // The sum is finite only if both coordinates are, since infinities of opposite sign
            // add up to NaN.
            wrong += ok && !std::isfinite(one.x + one.y);
            // Written as a negated comparison so that a NaN distance counts as a difference. The
            // margin grows with the coordinates: about 5 units at a norm of 5000000. For a point
            // that the single call refuses, the array call must leave a non-finite x.
            apart += ok ? !(distancia(one, xy[k]) <= 1e-6 * (1 + one.norma())) : std::isfinite(xy[k].x);
            if (p.Proyeccion_a_Coords(vector2D(metres(random), metres(random)), back, datum))
                wrong += !std::isfinite(back.Lon() + back.Lat());
        }
        EXPECT_EQ(wrong, 0) << p.Nombre_ID();
        EXPECT_EQ(apart, 0) << p.Nombre_ID();  // many at once and one by one
    }
}

TEST_F(WithProjections, MeetTheCheckPointsOfTheirCountries) {
    int checked = 0;
    for (const TProyeccionVirtual& p : *ListaProyecciones) {
        VectorS<TPuntoGrados> degrees;
        VectorS<vector2D> points;
        int datum = -1;
        // Projections without check points are skipped, and the total at the end notices if one
        // loses them.
        if (!p.Get_Puntos_Comprovacion(degrees, points, datum)) continue;
        const double tolerance = p.fichero.strlen() ? 0.001 : 5;  // the others are published in whole seconds
        DString text;
        EXPECT_TRUE(p.Verifica(text)) << p.Nombre_ID() << text.c_str();
        for (int i = 0; i < degrees.Numero(); i++) {
            vector3D v;
            EXPECT_TRUE(p.Grados_a_Proyeccion(degrees[i], v, datum));
            EXPECT_LT(distancia(v.vec2D(), points[i]), tolerance) << p.Nombre_ID();
            checked++;
        }
    }
    EXPECT_EQ(checked, 22);
}

TEST_F(WithDatums, TakeAnyPointToEveryDatumAndBack) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> lon(-180, 180), lat(-90, 90);
    std::vector<TPuntoGrados> points(100000);
    for (TPuntoGrados& p : points) p = TPuntoGrados(lon(random), lat(random));
    // Starts at 1 because datum 0 is the one that the shifts leave from and return to.
    for (int datum = 1; datum < Datums->Numero(); datum++) {
        const DatumShift there(0, datum), back(datum, 0);
        double worst = 0;
        for (const TPuntoGrados& p : points) {
            double x = p.x, y = p.y;
            // Both shifts change x and y in place, so the second starts from the result of the
            // first; && guarantees that order.
            ASSERT_TRUE(there(x, y) && back(x, y));
            ASSERT_TRUE(std::isfinite(x + y));
            if (std::fabs(p.y) < 80)  // where meridians meet, the formula isn't its own inverse
                worst = std::max(worst, std::hypot((x - p.x) * std::cos(p.y * M_PI / 180), y - p.y));
        }
        EXPECT_LT(worst, 2e-4) << Datums->See(datum).nombre;  // a metre; up to 20 at the edge of a grid
    }
}
