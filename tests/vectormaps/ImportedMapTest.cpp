// Maps that plug-ins open, on their way to other files.
#include "../polylines/WithFeatures.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "vectormaps/writer/Conversion.h"

namespace {

// Fetched when the build is configured, so it may be missing; the test that needs it is skipped
// then.
const std::string kExtract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";

using Points = std::vector<vector2D>;

// Half the sum of the cross products of neighbouring points, the last one paired with the first. A
// square of side 10 from the origin gives 0 + 100 + 100 + 0, so 100. A ring that repeats its first
// point has the same area, since that pair adds nothing, and the sign of the direction is dropped.
double AreaOf(const Points& ring) {
    double twice = 0;
    for (size_t i = 0; i < ring.size(); i++)
        twice += Producto_Vectorial(ring[i], ring[(i + 1) % ring.size()]);
    return std::abs(twice) / 2;
}

// How far the place is from the line; `along`: the direction of the line there.
double DistanceTo(const Points& line, const vector2D& p, vector2D& along) {
    // With fewer than two points this is what returns, and `along` stays as it was.
    double least = 1e9;
    for (size_t i = 1; i < line.size(); i++) {
        const vector2D step = line[i] - line[i - 1];
        // `*` of two vectors is their dot product. The share is held between 0 and 1 so that the
        // nearest point stays on the segment: for a segment from (0,0) to (10,0) and the place
        // (15,5) it would be 1.5, becomes 1, and the distance is about 7.07 to the end. Two equal
        // points in a row would divide by zero, hence the test.
        const double share =
            step.norma2() > 0 ? std::clamp((p - line[i - 1]) * step / step.norma2(), 0.0, 1.0) : 0;
        const double distance = distancia(p, line[i - 1] + step * share);
        // Of segments equally near the first one wins, so at a vertex `along` may be that of
        // either neighbour.
        if (distance < least) least = distance, along = step;
    }
    return least;
}

// Converts a real extract and checks each stored piece against the feature that it came from:
// every point must lie on the original line, run the same way, and the totals of length and area
// must agree.
TEST_F(WithFeatures, RoadsOfARealMapStayInTheirPlaceAndAreasKeepTheirSize) {
    if (!std::filesystem::exists(kExtract))
        GTEST_SKIP() << "cmake/fetch-road-extract couldn't fetch " << kExtract;
    const TStringNomFitx osm = files / "town.osm", fastFile = files / "town.mpvf";
    Output("osmium cat " + kExtract + " -o " + osm.c_str() + " 2>&1");
    ListaMapasPlugIn->Init("", "", error);
    TMapa map;
    ASSERT_TRUE(map.Lee(osm, error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr))
        << error.c_str();
    auto& source = dynamic_cast<TMapaVectorial&>(*map.vectorMap);
    const TProyeccion utm32 = Named("UTM 32N");
    TParamsCreateVect params;
    params.version = Get_version_mapa_vect_fast();
    ASSERT_TRUE(Crea_Vectorial_Fast(source, fastFile, utm32, params, {}, error, nullptr)) << error.c_str();
    TMapaVectorialFast fast(nullptr);
    TPolilineaCoords border;
    ASSERT_TRUE(fast.Lee_Cabecera(fastFile, error, nullptr, border, false)) << error.c_str();

    std::vector<Points> lines;
    double area = 0, storedArea = 0, roads = 0, storedRoads = 0;
    const auto layers = source.features.capas.ById();
    for (const TPolilineaCoords& feature : source.features.lineas) {
        // Stored pieces refer to their feature by its position, so each feature gets an entry,
        // even one whose layer is hidden. That is why the check for visibility comes after this.
        Points& line = lines.emplace_back(feature.Vertices().size());
        // The same projection as the file's, so that stored and original points can be compared in
        // metres.
        utm32.Coords_a_Proyeccion(feature.Vertices(), line, -1);
        const TCapaPolilineas& layer = *layers.at(feature.capa_id);
        if (!layer.bits.visible) continue;
        if (feature.tipo == POLIL__POLIGONO) area += AreaOf(line);
        // The lines of road layers. Their total has to match that of the stored lines with an
        // IdPoly, which are the ones measured below.
        if (feature.tipo == POLIL__LINEA && layer.clase_ruta)
            for (size_t i = 1; i < line.size(); i++) roads += distancia(line[i - 1], line[i]);
    }
    TLevelVectorialFast& level = fast.Level(0);
    int astray = 0, turned = 0;
    // Reads each cell of the most detailed level from the file, not from what a search or a
    // painting has loaded.
    for (int index = 0; index < level.ncx * level.ncy; index++) {
        const TDibVect cell = level.Lee_Celda_Disk(index);
        for (const TPolilineaFast& f : cell.features) {
            Points piece;
            for (int i = 0; i < f.NumPunts; i++) piece.push_back(cell.GetPoint(f.firstPoint + i));
            if (f.IsPolygon()) storedArea += AreaOf(piece);
            if (!f.IsLine() || f.IdPoly == f.kNoId) continue;
            for (size_t i = 1; i < piece.size(); i++) {
                const vector2D step = piece[i] - piece[i - 1];
                vector2D along;
                // Includes the points that cutting at the cell borders has added: they too must
                // lie within half a metre of the original. The bounds are checked here, so the
                // next line can do without.
                astray += DistanceTo(lines.at(f.IdPoly), piece[i], along) > 0.5;
                // The direction is taken at the middle of the step, away from the vertices, where
                // two segments are equally near.
                DistanceTo(lines[f.IdPoly], piece[i - 1] + step / 2, along);
                // A negative product means opposite directions. Steps of 2 m or less are left out,
                // as small shifts of their ends could turn them.
                turned += step.norma() > 2 && step * along < 0;
                storedRoads += step.norma();
            }
        }
    }
    EXPECT_EQ(astray, 0);
    EXPECT_EQ(turned, 0);
    EXPECT_NEAR(storedRoads / roads, 1, 0.001);
    EXPECT_NEAR(storedArea / area, 1, 0.001);
}

TEST_F(WithFeatures, APieceOfAFilteredShapefileHasItsRows) {
    // Each row tests something else: `small` lies in the area but fails the filter, `far` passes
    // the filter but lies outside, and `big` alone meets both.
    files.Set("towns.csv",
              "WKT,NAME,POP\n\"LINESTRING(9.5 47.1,9.5 47.3)\",small,100\n\"LINESTRING(9.6 47.1,9.6 "
              "47.3)\",big,9000\n"
              "\"LINESTRING(9.9 47.1,9.9 47.3)\",far,9000\n");
    const std::string folder = files.Ruta();
    // With the types detected, POP becomes a column of numbers instead of text.
    Output("cd " + folder +
           " && ogr2ogr towns.shp towns.csv -oo AUTODETECT_TYPE=YES -oo KEEP_GEOM_COLUMNS=NO -a_srs "
           "EPSG:4326 2>&1");
    ListaMapasPlugIn->Init("", "", error);
    TMapa map;
    ASSERT_TRUE(map.Lee(files / "towns.shp", error, nullptr) &&
                map.Crea__TDib(error, false, nullptr, nullptr))
        << error.c_str();
    TCampos sheet;
    map.AnyadeSubCampos(sheet, CAMPO_MapVectorMap);
    const TEnumCampo filter = BuscaCampoRegistrado("VectorMap::Filter");
    // A filter on a column that doesn't exist is refused, and the message tells which ones there
    // are.
    EXPECT_FALSE(Change(map, filter, 0, "PEOPLE > 1000"));
    EXPECT_THAT(error.c_str(), testing::HasSubstr("columns: POP"));
    EXPECT_TRUE(Change(map, filter, 0, "pop > 1000")) << "letter case doesn't count";
    ASSERT_TRUE(Change(map, filter, 0, "POP > 1000")) << error.c_str();
    EXPECT_STREQ(Value(map, filter).texto, "POP > 1000");

    TMapaVectorial piece(nullptr);
    piece.nombre = files / "piece.shp";
    TRectCoord area;
    area.Importa_LatLon84(9.4, 47, 9.7, 47.2);
    ASSERT_TRUE(piece.CreaTrozo(*map.vectorMap, area, true, error, nullptr)) << error.c_str();
    // The line ran from 47.1 to 47.3. The 47.2 is the northern edge of the area, so the line was
    // cut there and kept its row.
    EXPECT_THAT(Output("ogrinfo -al " + folder + "/piece.shp"),
                testing::AllOf(testing::HasSubstr("Feature Count: 1"), testing::HasSubstr("= big"),
                               testing::HasSubstr("47.2")));
}

TEST_F(WithFeatures, EachKindOfShapeGetsAShapefileOfItsOwn) {
    // One area, one line and one point. A shapefile holds a single kind of shape, so saving this
    // map has to make three.
    files.Set("town.mp",
              "[IMG ID]\nID=1\nName=Town\n[END-IMG ID]\n"
              "[POLYGON]\nType=0x3\nLabel=Park\nData0=(41.0,2.0),(41.1,2.0),(41.1,2.1)\n[END]\n"
              "[POLYLINE]\nType=0x1\nLabel=Road\nData0=(41.0,2.0),(41.1,2.1),(41.2,2.1)\n[END]\n"
              "[POI]\nType=0x2a00\nLabel=Inn\nData0=(41.0,2.0)\n[END]\n");
    ListaMapasPlugIn->Init("", "", error);
    TMapa map;
    ASSERT_TRUE(map.Lee(files / "town.mp", error, nullptr) &&
                map.Crea__TDib(error, false, nullptr, nullptr) &&
                map.GravateComo(files / "town.shp", error, nullptr, nullptr))
        << error.c_str();
    // Saving has succeeded, and yet `error` carries a message: it starts with @ and names the
    // further files.
    EXPECT_THAT(error.c_str(),
                testing::AllOf(testing::StartsWith("@"), testing::HasSubstr("town lines.shp")));
    // The two spaces before the kind and the bracket after it pick out the line of the geometry
    // itself, and keep LINESTRING from matching a MULTILINESTRING.
    for (const auto& [file, name, kind] : {std::tuple("town", "Park", "POLYGON"),
                                           {"town lines", "Road", "LINESTRING"},
                                           {"town points", "Inn", "POINT"}})
        EXPECT_THAT(Output("ogrinfo -al '" + std::string(files / file) + ".shp'"),
                    testing::AllOf(testing::HasSubstr("Feature Count: 1"), testing::HasSubstr(name),
                                   testing::HasSubstr("  " + std::string(kind) + " (")));

    TMapa again;  // town.dbf is the shapefile's
    ASSERT_TRUE(again.Lee(files / "town.mp", error, nullptr) &&
                again.Crea__TDib(error, false, nullptr, nullptr))
        << error.c_str();
    EXPECT_FALSE(again.GetMapaVectorialEd()->features.dbf);
}

TEST_F(WithFeatures, RoadsOfASavedShapefileHaveThePartsThatTheyHad) {
    // The first road has three separate parts, whose order isn't from west to east. The second is
    // a single part that passes its own first point again halfway; it must not be closed or split
    // there.
    files.Set(
        "roads.csv",
        "WKT,NAME\n\"MULTILINESTRING((9.5 47.5,9.5 48.5),(9.7 47.5,9.7 48.5),(9.2 47.5,9.2 48.5))\",parts\n"
        "\"LINESTRING(9.5 47.5,9.7 47.5,9.7 48.5,9.5 47.5,9.2 46.5)\",loop\n");
    const std::string folder = files.Ruta();
    Output("cd " + folder + " && ogr2ogr roads.shp roads.csv -oo KEEP_GEOM_COLUMNS=NO -a_srs EPSG:4326 2>&1");
    // Keeps the lines with geometry alone, with six significant digits, so that tiny differences
    // in the stored coordinates don't count.
    const auto roads = [&](const char* name) {
        return Output("ogrinfo -q -al " + folder + "/" + name + " --config OGR_WKT_PRECISION 6 | grep LINE");
    };
    ListaMapasPlugIn->Init("", "", error);
    // The order matters: the third step reads the copy.mpv that the second one writes.
    for (const auto& [from, to] :
         {std::pair("roads.shp", "copy.shp"), {"roads.shp", "copy.mpv"}, {"copy.mpv", "back.shp"}}) {
        TMapa map;
        ASSERT_TRUE(map.Lee(files / from, error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr) &&
                    map.GravateComo(files / to, error, nullptr, nullptr))
            << error.c_str();
    }
    // Makes sure that the source really has a road of several parts; otherwise the comparison
    // below would show little.
    EXPECT_THAT(roads("roads.shp"), testing::HasSubstr("MULTILINESTRING"));
    for (const char* copy : {"copy.shp", "back.shp"}) EXPECT_EQ(roads(copy), roads("roads.shp")) << copy;
}

TEST_F(WithFeatures, AMapThatWasOnlyOpenedHasNotChanged) {
    const std::string object = "[POLYLINE]\nType=0x1\nData0=(41.0,2.0),(41.1,2.1)\n[END]\n";
    files.Set("town.mp", "[IMG ID]\nID=1\nName=Town\n[END-IMG ID]\n" + object);
    ListaMapasPlugIn->Init("", "", error);
    TMapa map;
    ASSERT_TRUE(map.Lee(files / "town.mp", error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr))
        << error.c_str();
    // The next lines need this feature to exist, and reading it must not count as an edit.
    ASSERT_EQ(map.GetMapaVectorialEd()->Numero(), 1);
    EXPECT_FALSE(map.Modificado());
    // Marking one feature is enough for the whole map to count as changed.
    map.GetMapaVectorialEd()->features[0].TeModifique();
    EXPECT_TRUE(map.Modificado());
}

}  // namespace
