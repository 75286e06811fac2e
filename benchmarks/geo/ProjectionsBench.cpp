/*
 * Times the program's projections and datum shifts on a million points and sets PROJ beside them.
 * Each Proj object holds the input already in radians and yields a Side, the named function that
 * Compare times. Results stay in vectors that outlive the timing, and after it the check takes the
 * largest difference between them. CompareProjections must set the folders and load the datums
 * before any point is converted.
 */
#include <proj.h>

#include <cmath>
#include <random>
#include <stdexcept>

#include "Table.h"
#include "geo/datums/DatumShift.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"

// A million stored points into a projection and from one datum to another, beside PROJ. A stored unit is 19
// mm.

namespace {

constexpr size_t kCount = 1000000;
constexpr double kRadiansPerDegree = M_PI / 180;

// Two doubles side by side, so PROJ can be given the address of the first x and the first y with
// sizeof(XY) as the stride.
struct XY {
    double x, y;
};

std::vector<TPuntoCoord> Points() {
    // A fixed seed, so each run has the same points. Longitudes 0 to 6 are those of UTM zone 31.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> lon(0, 6), lat(43, 50);
    std::vector<TPuntoCoord> points;
    for (size_t i = 0; i < kCount; i++) points.emplace_back(TPuntoGrados(lon(random), lat(random)));
    return points;
}

// The same points by PROJ: longitude and latitude in radians in, its own units out.
class Proj {
public:
    Proj(const std::vector<TPuntoCoord>& points, const char* definition)
        : definition_(definition), proj_(proj_create(PJ_DEFAULT_CTX, definition)) {
        if (!proj_) throw std::runtime_error(definition);
        for (const TPuntoCoord& p : points)
            in_.push_back({p.Lon() * kRadiansPerDegree, p.Lat() * kRadiansPerDegree});
    }
    // A copy would destroy the same PROJ object twice.
    Proj(const Proj&) = delete;
    ~Proj() { proj_destroy(proj_); }

    // The function holds a pointer to this object, which must therefore stay alive and in place
    // while the Side is used. The name stops before " +ellps", or is whole where that is not
    // found.
    Side operator()() {
        return {"PROJ " + definition_.substr(0, definition_.find(" +ellps")), [this] {
                    // PROJ writes over its input, so each run starts from a copy, which is part of
                    // the time.
                    out = in_;
                    proj_trans_generic(proj_, PJ_FWD, &out[0].x, sizeof(XY), kCount, &out[0].y, sizeof(XY),
                                       kCount, nullptr, 0, 0, nullptr, 0, 0);
                }};
    }
    std::vector<XY> out;

private:
    std::string definition_;
    PJ* proj_;
    std::vector<XY> in_;
};

void Project(const char* what, const std::vector<TPuntoCoord>& points, const TProyeccion& projection,
             const std::vector<const char*>& definitions) {
    std::vector<vector2D> xy(kCount);
    // Held by pointer, because the sides refer to these objects and a growing vector would
    // otherwise move them.
    std::vector<std::unique_ptr<Proj>> others;
    std::vector<Side> sides = {{"VarnoGPS", [&] { projection.Coords_a_Proyeccion(points, xy, 0); }},
                               {"VarnoGPS, one by one", [&] {
                                    for (size_t i = 0; i < kCount; i++)
                                        projection.Coords_a_Proyeccion(points[i], xy[i], 0);
                                }}};
    for (const char* d : definitions)
        sides.push_back((*others.emplace_back(std::make_unique<Proj>(points, d)))());
    // Compared with the first definition only. For UTM that is the one without +approx, so the
    // order of the list matters.
    Compare(what, kCount, sides, [&] {
        double apart = 0;
        for (size_t i = 0; i < kCount; i++)
            apart = std::max(apart, std::hypot(xy[i].x - others[0]->out[i].x, xy[i].y - others[0]->out[i].y));
        return Apart(apart * 1000, "mm");
    });
}

void Shift(const char* what, const std::vector<TPuntoCoord>& points, const char* from,
           const char* definition) {
    std::vector<TPuntoCoord> shifted;
    Proj other(points, definition);
    const Side own = {"VarnoGPS", [&] {
                          // Convierte changes the points in place, so they are copied for each
                          // run, just as on PROJ's side.
                          shifted = points;
                          DatumShift(Datums->Obten_Datum_Str(from), 0).Convierte(shifted);
                      }};
    Side proj = other();
    // Shortens the name for the table to "PROJ +proj=molodensky". The grid definition has no " +a"
    // and stays whole.
    proj.who = proj.who.substr(0, proj.who.find(" +a"));
    Compare(what, kCount, {own, proj}, [&] {
        double apart = 0;
        for (size_t i = 0; i < kCount; i++)
            apart = std::max({apart, std::fabs(shifted[i].Lon() - other.out[i].x / kRadiansPerDegree),
                              std::fabs(shifted[i].Lat() - other.out[i].y / kRadiansPerDegree)});
        // Degrees into millimetres at 111 km a degree: a millionth of a degree gives 111 mm.
        // Longitude is not reduced by latitude, so its differences come out larger than on the
        // ground.
        return Apart(apart * 111e6, "mm");
    });
}

}  // namespace

void CompareProjections() {
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
    DString error;
    if (!Datums->Lee(error)) throw std::runtime_error(error.c_str());
    const std::vector<TPuntoCoord> points = Points();
    TProyeccion utm, mercator;
    utm.Set_Proyeccion("UTM 31N");
    mercator.Set_Proyeccion(PROY_Mercator);
    Project("point to UTM", points, utm,
            {"+proj=utm +zone=31 +ellps=WGS84", "+proj=utm +zone=31 +approx +ellps=WGS84"});
    Project("point to spherical Mercator", points, mercator, {"+proj=webmerc +ellps=WGS84"});
    // The size and shape differences lead from the ellipsoid of European 1950 to WGS84: da is
    // 6378137 - 6378388 = -251.
    Shift("datum shift, three parameters", points, "European 1950",
          "+proj=molodensky +a=6378388 +rf=297 +da=-251 +df=-1.41927022558864e-05 +dx=-87 +dy=-98 +dz=-121");
    Shift("datum shift, grid", points, "NTF France", "+proj=hgridshift +grids=ntf_r93.gsb");
}
