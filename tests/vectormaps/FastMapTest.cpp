/*
 * Features drawn in memory go through the whole life of a tiled vector map here: they are
 * converted to a file, opened again, searched, painted and compared with what was drawn. The tests
 * share one fixture, whose constructor fills a set with three layers; a test adds its features to
 * that set, and Converted() then writes them to town.mpvf and opens the result as the current map.
 * What is added to the set after that is missing from the map. Painting goes either to a bitmap or
 * to an OpenGL context, and the checks read single pixels or count them. The view keeps its scale,
 * projection and 3D mode from one painting to the next within a test.
 */
#include <filesystem>
#include <numbers>
#include <numeric>
#include <thread>

#include "../polylines/WithFeatures.h"
#include "canvas/TAltServer.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "routing/network/TRedesMapa.h"
#include "support/GLContext.h"
#include "support/Looks.h"
#include "support/Mutations.h"
#include "support/Pictures.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "vectormaps/paint/LayerStyles.h"
#include "vectormaps/paint/TPantCoordsFast.h"
#include "vectormaps/writer/Conversion.h"

namespace {

class FastMap : public WithFeatures {
protected:
    // 70000 doesn't fit in 16 bits. The converted map knows this layer as 0x3000, so tests look
    // for Roads in the set and for 0x3000 in the opened map.
    enum Layer { Forest = 1, Roads = 70000, Towns = 3 };
    static constexpr TColorIG kPaper = 0xFFFFFF, kCasing = 0x505050, kTar = 0x80D0FF, kGrass = 0xC0F0D0;

    FastMap() {
        FontRender.Init();
        set.capas.Anyade("Forest", true, 0, &TColoresIG::DarkGreen, &kGrass, 1, Forest);
        set.capas.Anyade("Roads", true, 5, &kCasing, &kTar, 1, Roads);
        set.capas.Anyade("Towns", true, 0, &kCasing, &kTar, 1, Towns);
        TCapaPolilineas& roads = *set.capas.Busca(Roads);
        // The clase_ruta makes this a layer of roads that can be searched for; the other two have
        // none until a test gives them one.
        roads.attr_dia.estilo_linea = 6, roads.attr_dia.ancho_metros = 14, roads.clase_ruta = 1;
        // Hides the layer when the map is seen from nearer than 2 metres per pixel: a search at
        // scale 3 finds a point of Towns, one at scale 1 doesn't.
        set.capas.Busca(Towns)->zoom_prox = 2;
    }
    ~FastMap() override { FontRender.Delete(); }

    // Cells of 500 m, whose borders run through the origin.
    bool Convert(int version = 26, const TProyeccion* other = nullptr) {
        // The set is copied into a map made for the conversion, so it keeps its features and tests
        // can still compare set[0] with what was stored.
        TMapaVectorial source(nullptr);
        source.features.Append(set);
        source.Crea_Rects(nullptr);
        TParamsCreateVect params;
        params.version = version;
        params.textureFolder = textureFolder;
        // The area below is 4000 m wide, so the 8 by 8 cells of Level0 have sides of 500 m. Level0
        // serves scales from 0 to 5, Level1 those from 5 up, with a single cell for everything.
        params.Lee_Str("Level0=0,5,0,8,8,12\r\nLevel1=5,1000000,0,1,1,12");
        return Crea_Vectorial_Fast(source, files / "town.mpvf", other ? *other : utm, params,
                                   {At(-2000, -2000), At(2000, 2000)}, error, nullptr);
    }
    // The reference belongs to `map`: the next Open or Converted, or a reset of `map`, ends it.
    // Failure throws, as ASSERT macros can't be used in a function that returns a value; a file
    // that opens as another kind of map makes the cast throw too.
    TMapaVectorialFast& Open(const TStringNomFitx& name) {
        map = std::make_unique<TMapa>();
        if (!map->Lee(name, error, nullptr) || !map->Crea__TDib(error, false, nullptr, nullptr))
            throw std::runtime_error(error.c_str());
        return dynamic_cast<TMapaVectorialFast&>(*map->vectorMap);
    }
    // A failed conversion is reported here without stopping; it is Open that then throws if there
    // is no file to read.
    TMapaVectorialFast& Converted(int version = 26) {
        EXPECT_TRUE(Convert(version)) << error.c_str();
        return Open(files / "town.mpvf");
    }

    // With PICTURES set to a folder, leaves the picture there. `source`: the set that the map is made of.
    void Paint(bool source = false) {
        // A failed ASSERT leaves just this method, and the test that called it goes on.
        ASSERT_TRUE(picture.Crea(800, 600) && view.BeginPaint(picture));
        view.RestoreAll();
        // Names from an earlier painting would otherwise remain in view.labels, which tests count
        // after Paint.
        view.ClearLabels();
        view.Clear(ground);
        view.CalculaZonaRect0();
        // Both arms of ?: must have the same type, hence the cast to void. Painting the set needs
        // its rectangles and its order by layer, which the caller has to make first.
        source ? set.Pinta(view) : void(map->Pinta(view, false, nullptr, nullptr));
        view.EndPaint();
        KeepPicture(picture);
    }
    // The mask drops the highest byte, so that the result can be compared with the 24-bit colours
    // above.
    uint32_t ColourAt(const TPointIG& pixel) const {
        return picture.GetPixel(pixel.x, pixel.y).color & kPaper.color;
    }

    // Row by row, 480000 values for a picture of 800 by 600. One channel is enough to tell the
    // colours in use apart: paper has 0xFF, tar 0xD0 and casing 0x50. The height may come with a
    // negative sign, hence std::abs.
    std::vector<int> Greens() const {
        std::vector<int> all;
        for (int y = 0; y < std::abs(picture.Height()); y++)
            for (int x = 0; x < picture.Width(); x++) all.push_back(picture.GetPixel(x, y).Green());
        return all;
    }
    // Counts the pixels whose green differs by more than 64 from `other`, which must come from a
    // picture of the same size. Tar against paper, 208 and 255, differs by 47 and doesn't count;
    // casing against paper, 80 and 255, does.
    int ClearDifferences(const std::vector<int>& other) const {
        constexpr int kClear = 64;
        const std::vector<int> shown = Greens();
        return std::transform_reduce(other.begin(), other.end(), shown.begin(), 0, std::plus(),
                                     [](int a, int b) { return int(std::abs(a - b) > kClear); });
    }

    // Draws the current map into the context, whose pixels the caller reads afterwards. The view
    // borrows the context's OpenGL for this call and gives it up at the end, so a later Paint goes
    // to the bitmap again and the context may be destroyed.
    void PaintWithOpenGL(GLContext& context) {
        view.opengl = context.dc.opengl, view.opengl_active = true;
        context.gl().IniPaint();
        context.gl().SetClearColor(kPaper);
        view.CalculaZonaRect0();
        if (view.modo) view.Activa_Matrix4x4_OpenGL(0, false);
        map->Pinta_Mapa_Vectorial(view, PAINT_All);
        view.Desactiva_Matrix4x4_OpenGL();
        view.opengl_active = false, view.opengl = nullptr;
    }

    // With teeth, so that no point can be left out.
    static Spots Cog(int radius, int count) {
        // Points lie in turn at `radius` and 6 m beyond it. Coordinates are cut to whole metres,
        // and with 12000 points on a radius of 450 the steps along the circle are about 0.24 m;
        // without the teeth many neighbours would coincide or lie in line. The first point is
        // repeated to close the ring, so it has count + 1 points.
        Spots ring;
        for (int i = 0; i < count; i++) {
            const double angle = 2 * std::numbers::pi * i / count, reach = radius + i % 2 * 6;
            ring.emplace_back(int(reach * std::sin(angle)), int(reach * std::cos(angle)));
        }
        ring.push_back(ring[0]);
        return ring;
    }

    // What Paint clears the picture with; a test may darken it to make light pixels stand out.
    TColorIG ground = kPaper;
    TStringNomFitx textureFolder;
    std::unique_ptr<TMapa> map;
    TDibIGrasterizable picture;
};

// The road crosses many cell borders, so it is stored in pieces, and one piece is enough to get it
// all back. First and last points are compared in order, because a road joined backwards would
// have the same length but the wrong meaning for `sentido`. This must hold for each file version
// listed.
TEST_F(FastMap, ARoadComesBackWholeAndRunsTheSameWay) {
    Line({{1700, 1650}, {-1800, 300}, {-1750, -1900}}, Roads, "Long Lane").sentido = 1;
    for (const int version : {15, 17, 20, 22, 23, 25, 26}) {
        SCOPED_TRACE(version);
        TMapaVectorialFast& fast = Converted(version);
        TMapaVectorialFast::RoadHit hit;
        // The place is 200 m east of the road's start, and the road leads away from it, so the
        // nearest point is the first vertex itself.
        ASSERT_TRUE(fast.NearestRoad(At(1900, 1650), 300, -1, hit));
        EXPECT_EQ(SpotOf(hit.place), Spot(1700, 1650));
        TPolilineaCoords road;
        ASSERT_TRUE(fast.Extract_PolylineId(0, hit.place, hit.place, 0x10000000, road));
        EXPECT_EQ(SpotsOf(road).front(), Spot(1700, 1650));
        EXPECT_EQ(SpotsOf(road).back(), Spot(-1750, -1900));
        EXPECT_NEAR(road.Calcula_Longitud(), set[0].Calcula_Longitud(), 1);
        EXPECT_EQ(road.sentido, 1);
        EXPECT_EQ(road.capa_id, 0x3000);
        EXPECT_STREQ(road.nombre, "Long Lane");
    }
}

TEST_F(FastMap, ABusyRoadIsFoundBehindAPath) {
    set.capas.Busca(Towns)->clase_ruta = ROAD_Walking;
    Line({{-900, 20}, {900, 20}}, Roads), Line({{-900, 30}, {900, 30}}, Towns);
    TMapaVectorialFast& fast = Converted();
    // From north 40 the path is 10 m away and the road 20 m, both within the 50 m allowed. A
    // search among all roads takes the nearer path; one for busy roads has to pass over it and go
    // on to the road. The first pair gives its type to the whole list.
    for (const auto& [which, north] : {std::pair(fast.ROADS_All, 30), {fast.ROADS_Busy, 20}}) {
        TMapaVectorialFast::RoadHit hit;
        ASSERT_TRUE(fast.NearestRoad(At(100, 40), 50, -1, hit, which));
        EXPECT_NEAR(SpotOf(hit.place).second, north, 1);
    }
}

TEST_F(FastMap, AMapInLatitudeAndLongitudeComesBackInItsPlace) {
    Line({{1700, 1650}, {-1800, 300}}, Roads, "Long Lane");
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    // The file holds degrees, while the features and the search are still given as metres from the
    // origin, so both ways of the conversion are tested.
    ASSERT_TRUE(Convert(26, &degrees)) << error.c_str();
    TMapaVectorialFast::RoadHit hit;
    ASSERT_TRUE(Open(files / "town.mpvf").NearestRoad(At(1900, 1650), 400, -1, hit));
    EXPECT_EQ(SpotOf(hit.place), Spot(1700, 1650));
}

TEST_F(FastMap, PolygonsKeepTheirAreaAndShowNoCuts) {
    // The outer ring reaches 456 m at most, so the borders through the origin cut it into four
    // cells, right across the middle. One hole spans 100 to 150 both ways, the other -40 to 40
    // east and -200 to -120 north.
    Polygon({Cog(450, 12000), Square(100, 100, 50), Square(-40, -200, 80)}, Forest);
    TMapaVectorialFast& fast = Converted();
    double area = 0;
    TPolilineaCoords piece;
    // 64 is all 8 by 8 cells of Level0. Pieces that overlapped or left gaps would change the sum
    // of their areas.
    for (int index = 0; index < 64; index++) {
        const TDibVect cell = fast.Level(0).Lee_Celda_Disk(index);
        for (int i = 0; i < std::ssize(cell.features); i++)
            fast.PolilineaFast_to_PolilineaCoord(cell, i, piece), area += std::abs(piece.Area());
    }
    EXPECT_NEAR(area / std::abs(set[0].Area()), 1, 0.002);

    // At least two of these projections differ from the file's, so the borders of the cells don't
    // keep to rows and columns of pixels, where a thin gap might go unseen.
    for (const char* projection : {"UTM 31N", "Mercator", "UTM 30N"}) {
        view.Set_Proyeccion(Named(projection));
        view.Posiciona_Centro_y_Escala(At(0, 0), 0.6f);
        Paint();
        int flaws = 0;
        // The rectangle covers the crossing of the cell borders and keeps clear of both holes: it
        // ends at north 89, below the hole that starts at 100, and begins at -100, above the one
        // that ends at -120.
        for (int east = -290; east < 290; east++)
            for (int north = -100; north < 90; north++) flaws += ColourAt(Pixel(east, north)) != kGrass.color;
        EXPECT_EQ(flaws, 0) << projection;
        EXPECT_EQ(ColourAt(Pixel(125, 125)), kPaper.color) << projection;
    }
}

TEST_F(FastMap, IsPaintedPointedAtAndRestyled) {
    Polygon({Square(-150, -150, 400)}, Forest).Act_AttrLines().color = TColoresIG::LtRed;
    Line({{-900, 20}, {-100, 20}, {100, 60}, {300, 160}}, Roads, "High Street <1>").sentido = -1;
    Line({{-50, -900}, {-50, 900}}, Roads, "Carrer de l'Església");
    Line({{200, -200}}, Towns, "Inn|555 123").tipo = POLIL__PUNTO;
    TMapaVectorialFast& fast = Converted();
    Paint();
    EXPECT_EQ(ColourAt(Pixel(-380, 20)), kTar.color);
    EXPECT_EQ(ColourAt(Pixel(100, -100)), kGrass.color);  // its own style lacks a fill colour

    // Searches as a pointer would at this scale and returns the text of its hint. The index has
    // idx_poli2 in its upper 32 bits and idx_poli in the lower: 3 and 5 give 0x300000005. A
    // negative idx_poli means nothing found and goes on as -1, for which the text is empty.
    const auto hint = [&](int east, int north, float scale) {
        TDatosBuscarPunto search;
        fast.Localiza_Polilinea(At(east, north), search, -1, scale);
        THintElementoParams params;
        params.indice = search.idx_poli < 0 ? -1 : int64_t{search.idx_poli2} << 32 | search.idx_poli;
        fast.Hint_Elemento(params);
        return std::string(params.texto.View());
    };
    EXPECT_EQ(hint(-45, -600, 1), "Carrer de l'Església");
    // What follows the bar in a name goes on a line of its own.
    EXPECT_EQ(hint(200, -200, 3), "Inn\r\n555 123");
    EXPECT_EQ(hint(200, -200, 1), "");
    // The street runs 5 m away, but Roads were added with a limit of 5, so at scale 20 they aren't
    // there to be found.
    EXPECT_EQ(hint(-45, -900, 20), "");
    VectorP<TElementoGPS> clicked(1, 1, false);
    ASSERT_TRUE(map->Busca_Objetos_en(At(-500, 25), 1, clicked));
    EXPECT_STREQ(clicked[0].nombre, "High Street <1>");

    fast.Elimina_Capa(fast.GetCapas()->Busca(Towns), false);
    fast.GetCapas()->Busca(0x3000)->bits.visible = false;
    Paint();
    // A place on Carrer de l'Església: with its layer hidden, the forest beneath shows.
    EXPECT_EQ(ColourAt(Pixel(-50, 20)), kGrass.color);
}

TEST_F(FastMap, ADashedPathIsSeenOverAnElevationModel) {
    // A light pixel has a green above 200, and the path is 600 m long. Neither the ground set
    // below (green 0x30) nor the casing (0x50) is that light, so light pixels must come from what
    // is painted along the dashes.
    constexpr int kLight = 200, kLength = 600;
    Line({{-300, 0}, {300, 0}}, Roads);
    // Assigning the whole style also puts its other members back to their defaults, the width in
    // metres among them.
    set.capas.Busca(Roads)->attr_dia = {.color = kCasing, .estilo_linea = 2};
    // Converted() prepares its own copy. The set is painted directly as well, so it needs its own
    // rectangles and order.
    set.Crea_Rects();
    set.OrdenarPoligs_Por_Capa();
    Converted();
    ground = 0x203040;
    for (const bool source : {false, true})
        for (const int underlay : {0, +IDCcoord::UNDERLAY_Elevations}) {
            view.underlay = underlay;
            Paint(source);
            // Tested both ways: there must be more light pixels than the path has metres over
            // elevations, and no more than that without them.
            EXPECT_EQ(std::ranges::count_if(Greens(), [](int green) { return green > kLight; }) > kLength,
                      underlay != 0)
                << source;
        }
}

TEST_F(FastMap, NamesItsStreetsAsTheMapThatItWasMadeOf) {
    // Up to 29 pixels may differ between the two pictures, for smoothed edges; a street name that
    // is there or not changes more than 100.
    constexpr int kSmoothing = 30, kLetters = 100;
    Line({{-900, 20}, {-100, 20}, {100, 60}, {300, 160}}, Roads, "High Street").sentido = -1;
    // The second street is two lines that meet at the origin's height, of which one has a name and
    // the other none.
    Line({{-52, 900}, {-52, 0}}, Roads, "Carrer de l'Església"), Line({{-52, 0}, {-52, -900}}, Roads);
    set.Crea_Rects();
    set.OrdenarPoligs_Por_Capa();
    Converted();
    // 4.9 is still within the scales of Level0, so the streets themselves are painted there but
    // carry no names.
    for (const auto& [metresPerPixel, named] : {std::pair(1.f, true), {4.f, true}, {4.9f, false}}) {
        SCOPED_TRACE(metresPerPixel);
        view.Posiciona_Centro_y_Escala(At(0, 0), 1 / metresPerPixel);
        Paint();
        const std::vector<int> fast = Greens();
        Paint(true);
        EXPECT_LT(ClearDifferences(fast), kSmoothing);
        // The fast picture stays as it was while the source is painted again without names. A
        // large difference then proves that the fast one had them. The setting is global, so it is
        // put back before the next scale; nothing in between leaves the loop.
        Config->Mapa.DrawStreetNames = false;
        Paint(true);
        EXPECT_EQ(ClearDifferences(fast) > kLetters, named);
        Config->Mapa.DrawStreetNames = true;
    }
}

TEST_F(FastMap, IsPaintedTiltedAndWithOpenGL) {
    // The area spans -150 to 150 both ways, with a hole from 60 to 110.
    Polygon({Square(-150, -150, 300), Square(60, 60, 50)}, Forest);
    Line({{-50, -1900}, {-50, 1900}}, Roads, "North Road");
    set.capas.Busca(Forest)->altura = 80;
    Converted();
    view.IncreAngloVista(0.4f);
    GLContext context(800, 600);
    ASSERT_TRUE(context.ok);
    const auto shows = [&](const TPointIG& pixel, TColorIG colour) {
        return Looks(context.At(pixel.x, pixel.y), colour);
    };
    PaintWithOpenGL(context);
    // This row keeps clear of the road at east -50 and of the hole, which begins at north 60.
    for (int east = -30; east < 140; east++) EXPECT_TRUE(shows(Pixel(east, 20), kGrass)) << east;
    EXPECT_TRUE(shows(Pixel(85, 85), kPaper));

    view.Set_Vista_3D(1, At(0, -600), At(0, 0), 0, 0.9f);
    Paint();
    EXPECT_EQ(ColourAt(Pixel(50, -50)), kGrass.color);
    EXPECT_NE(ColourAt(Pixel(-50, 400)), kPaper.color);

    // The area's layer is 80 m high, seen from the south. The place at north 165 is 15 m past the
    // northern edge, so the roof covers it; the one at -140 is 10 m behind the southern wall,
    // which covers it.
    view.Set_Vista_3D(2, At(0, -600), At(0, 0), 0, 0.6f);
    PaintWithOpenGL(context);
    EXPECT_TRUE(shows(Pixel(0, 165), kGrass));  // the roof hides the ground behind it
    EXPECT_FALSE(shows(Pixel(0, -140), kGrass) || shows(Pixel(0, -140), kPaper));  // a wall
}

TEST_F(FastMap, AStreetOfHairpinsHasNoRoomForLetters) {
    Spots bends;
    // Each leg is about 4.5 m long, from east 0 to 4 and back while going 2 m north. The 79 legs
    // add up to some 350 m, plenty for four letters by length alone, but no stretch is straight
    // enough to write on.
    for (int i = 0; i < 80; i++) bends.emplace_back(i % 2 * 4, 2 * i);
    Line(bends, Roads, "Pass");
    Converted();
    Paint();
    EXPECT_EQ(view.labels.Numero(), 0);
}

// Its neighbour, which sees another part of the street, would place its name otherwise.
TEST_F(FastMap, NoStreetNameCrossesTheSeamsOfALargePicture) {
    constexpr int kSharedRows = 64;
    Line({{0, 120}, {0, 900}}, Roads, "High Street");
    Converted();
    // Without shared rows a name has to reach into the top 64 rows, or the second pass would prove
    // nothing. With them, every name must start at row 64 or lower.
    for (const int rows : {0, kSharedRows}) {
        view.shared_rows = rows;
        Paint();
        // With no labels `top` would stay at 600 and the check below would pass for nothing.
        ASSERT_GT(view.labels.Numero(), 0);
        int top = 600;
        for (int i = 0; i < view.labels.Numero(); i++) top = std::min(top, view.labels[i].top);
        EXPECT_EQ(top >= kSharedRows, rows > 0) << top;
    }
}

TEST_F(FastMap, IconsWithAWidthInMetresShrinkWithTheMap) {
    set.capas.Busca(Towns)->zoom_prox = 0;
    Line({{0, 0}}, Towns).tipo = POLIL__PUNTO;
    Output("convert -size 16x16 xc:red PNG32:" + files.Ruta() + "/red.png");
    TDibIGyMask icon;
    ASSERT_TRUE(icon.Lee(files / "red.png", error));
    TAttrLines& style = Converted().GetCapas()->Busca(Towns)->attr_dia;
    style.icono = &icon, style.ancho_metros = 40;
    // 40 m at 0.25 pixels per metre are 10 pixels. At 1 they would be 40, but the icon isn't
    // enlarged beyond its own 16. At 0.1 they would be 4, and a single pixel is left; at 0.05
    // nothing is.
    for (const auto& [pixelsPerMetre, width] : {std::pair(1.f, 16), {0.25f, 10}, {0.1f, 1}, {0.05f, 0}}) {
        view.Posiciona_Centro_y_Escala(At(0, 0), pixelsPerMetre);
        Paint();
        const TPointIG centre = Pixel(0, 0);
        int painted = 0;
        for (int x = -20; x <= 20; x++) painted += ColourAt(centre + TPointIG(x, 0)) != kPaper.color;
        EXPECT_EQ(painted, width) << pixelsPerMetre;
    }
    // The icon is a local of this test, while the map lives on in the fixture.
    style.icono = nullptr;
}

// The ground rises by half a metre for each metre to the north.
struct Slope : TAltServer {
    bool FillAltsHayDems() override { return true; }
    bool FillAltsProys(vector3D*, int, int&) override { return false; }
    bool FillAltsCoord(TPuntoCoord& point, int&) override {
        // A degree of latitude is about 111200 m, so a place 400 m north of `south` gets 200 m.
        // The comma makes the method return true after storing the altitude.
        return point.alt = float((point.Lat() - south) * 111200 / 2), true;
    }
    bool GetCoordsPantallaSuperf(const TPointIG&, TPuntoCoord&) override { return false; }
    // The latitude at which the ground has altitude 0.
    double south = 0;
};

TEST_F(FastMap, AreasLieOnTheGroundAndFarBuildingsAreLeftOut) {
    enum { Houses = 5 };
    set.capas.Anyade("Houses", true, 0, &TColoresIG::LtRed, &TColoresIG::LtRed, 1, Houses);
    set.capas.Busca(Houses)->altura = 30;
    set.capas.Busca(Forest)->opciones_relleno = LayerStyle::In3D;
    Polygon({Square(50, 50, 400)}, Forest);
    // Two equal houses at the same distance from the viewer, so each takes about half of the red
    // columns.
    for (const int west : {100, 300}) Polygon({Square(west, 200, 50)}, Houses);
    TLevelVectorialFast& level = Converted().Level(0);
    GLContext context(800, 600);
    ASSERT_TRUE(context.ok);
    Slope slope;
    slope.south = At(50, 50).Lat();
    view.alt_server = &slope;
    view.Set_Vista_3D(2, At(250, -300), At(250, 250), 0, 0.9f);
    // Counts the columns of pixels with some red in them. One is enough, so the rest of the column
    // is skipped.
    const auto redColumns = [&] {
        slope.ResetTimer();
        PaintWithOpenGL(context);
        int columns = 0;
        for (int x = 0; x < 800; x++)
            for (int y = 0; y < 600; y++)
                if (const TColorIG c = context.At(x, y); c.Red() > 2 * c.Green()) {
                    columns++;
                    break;
                }
        return columns;
    };
    const int both = redColumns();
    // A limit of one face leaves room for one of the two houses, which halves the red columns.
    Config->_3D.MaxBuildingFacesToDraw = 1;
    EXPECT_NEAR(redColumns(), both / 2, both / 10);
    // The slope is a local, and the view outlives it.
    view.alt_server = nullptr;

    // Busca, unlike Busca_o_Crea, takes the cell that painting has left in memory, with the faces
    // made for the view. The area, 50 to 450 both ways, lies within this one cell of 0 to 500, so
    // its heights go from 0 to half of 400 m.
    const HeldCell cell = level.Busca(level.CellAt({kEast + 250, kNorth + 250}));
    ASSERT_TRUE(cell && cell->inView);
    const auto [low, high] =
        std::ranges::minmax(cell->inView->faces.vertices, {}, [](const vector3Df& v) { return v.z; });
    EXPECT_NEAR(low.z, 0, 2);
    EXPECT_NEAR(high.z, 200, 2);
}

// Maps of the program's own have none.
TEST_F(FastMap, ALandmarkIsTheObjectThatItsNameTells) {
    files.Set("tower.3di", "VERSION=1\nCOLOR=(0,0,255)\nSPHERE=[0,0,40]:40\n");
    TPolilineaCoords& house = Polygon({Square(200, 200, 20)}, Forest);
    house.nombre = "tower.3di", house.Act_AttrLines().altura_techo = 10;
    TLevelVectorialFast& level = Converted().Level(0);
    // The cell is loaded before painting and held, so that the mark set on it by hand is still
    // there when the view draws it.
    const HeldCell cell = level.Busca_o_Crea(level.CellAt({kEast + 210, kNorth + 210}));
    cell->content.buildings.at(0).landmark = 1;
    view.Set_Vista_3D(2, At(210, -200), At(210, 210), 0, 0.9f);
    GLContext context(800, 600);
    ASSERT_TRUE(context.ok);
    PaintWithOpenGL(context);
    int blue = 0;
    // Every fifth pixel both ways gives 19200 samples; more than 100 blue ones are an object of
    // some size, not a stray edge.
    for (int x = 0; x < 800; x += 5)
        for (int y = 0; y < 600; y += 5) {
            const TColorIG c = context.At(x, y);
            blue += c.Blue() > 100 && c.Red() < 50 && c.Green() < 50;
        }
    EXPECT_GT(blue, 100);
}

TEST_F(FastMap, TheFastNetworkHasItsRoadsInTheSecondLevel) {
    // Level0 ends at scale 5, so a layer seen from 6 up is stored in Level1 alone. The network
    // asked for with `true` must have the road, and the other one must not.
    set.capas.Busca(Roads)->zoom_dist = 0, set.capas.Busca(Roads)->zoom_prox = 6;
    Line({{-900, 20}, {900, 20}}, Roads);
    TRedesMapa& networks = *Converted().GetRedesMapa();
    for (const bool fast : {false, true}) {
        TPolilineaCoords road;
        EXPECT_EQ(networks.GetRed(fast).GetPolilineaMapa(0, At(-900, 20), At(900, 20), road), fast);
    }
}

TEST_F(FastMap, RoofsAndWallsShowTheirPictures) {
    Output("convert -size 60x40 xc:red -fill blue -draw 'rectangle 30,0 60,40' " + files.Ruta() +
           "/half.png");
    // The name holds the picture and, for each vertex in turn, its place on it as fractions of
    // width and height. The polygon starts at its north-western corner, so the red left half falls
    // to the west. The line has two vertices and becomes an upright wall.
    const auto build = [&](TPolilineaCoords& feature, float top) {
        feature.nombre = "half.png||(0,0)|(1,0)|(1,1)|(0,1)";
        feature.Act_AttrLines().altura_techo = top, feature.Act_AttrLines().altura = 0;
    };
    build(Polygon({{{150, 400}, {350, 400}, {350, 200}, {150, 200}}}, Forest), 10);
    build(Line({{150, 150}, {350, 150}}, Forest), 60);
    // Convert hands this folder on with its parameters, so it has to be set before.
    textureFolder = files.Ruta().c_str();
    Converted();
    view.Set_Vista_3D(2, At(250, -300), At(250, 300), 0, 0.9f);
    GLContext context(800, 600);
    ASSERT_TRUE(context.ok);
    PaintWithOpenGL(context);
    const auto at = [&](double east, double north) {
        const TPointIG pixel = Pixel(east, north);
        return context.At(pixel.x, pixel.y);
    };
    EXPECT_TRUE(Looks(at(200, 360), TColoresIG::LtRed));
    EXPECT_TRUE(Looks(at(300, 360), TColoresIG::LtBlue));
    // This place is on the ground 15 m behind the wall and south of the roof, so the colour seen
    // there is the wall's.
    EXPECT_TRUE(Looks(at(200, 165), TColoresIG::LtRed));
    EXPECT_TRUE(Looks(at(300, 165), TColoresIG::LtBlue));

    // A raster map beside it has a tile for each cell.
    Output("convert -size 2048x2048 xc:lime " + files.Ruta() + "/lime.png");
    TDibIGformat tiles;
    ASSERT_TRUE(tiles.Lee(files / "lime.png", error) && tiles.Guarda(files / "tiles.rmap", error))
        << error.c_str();
    // It is found by the name it shares with town.mpvf, in spite of the capitals.
    std::filesystem::rename(files.Ruta() + "/tiles.rmap", files.Ruta() + "/TOWN.RMAPF");
    // The raster wasn't there when the map was first opened, so the map is opened again.
    Open(files / "town.mpvf");
    // Waits two seconds at most, painting again after each pause.
    for (int tries = 0; tries < 100 && !Looks(at(200, 360), TColoresIG::LtGreen); tries++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));  // it is read on a thread
        PaintWithOpenGL(context);
    }
    EXPECT_TRUE(Looks(at(200, 360), TColoresIG::LtGreen));
    EXPECT_TRUE(Looks(at(300, 165), TColoresIG::LtGreen));
}

TEST_F(FastMap, APlugInsCellsBecomeAMap) {
    ListaMapasPlugIn->Init1("", "", error);
    // Comes before Open, so that the plug-in is there to take the file. Open's cast then also
    // shows that its cells became a fast map.
    ASSERT_GE(ListaMapasPlugIn->Registra_DLL(SAMPLE_PLUGIN, error), 0) << error.c_str();
    TMapaVectorialFast& fast = Open(files.Set("a.cells", ""));
    TPuntoCoord middle;
    middle.SetDegrees(-59.95, 70);
    VectorP<TElementoGPS> clicked(1, 1, false);
    ASSERT_TRUE(fast.Busca_Objetos_en(middle, 1, clicked));
    EXPECT_STREQ(clicked[0].nombre, "Cell Lane");
}

TEST_F(FastMap, IsSearchedFromSeveralThreadsAndItsCellsOutliveIt) {
    Line({{-1900, -1900}, {1900, 1900}}, Roads, "Diagonal");
    TMapaVectorialFast& fast = Converted();
    std::array<TMapaVectorialFast::RoadHit, 3> hits;
    {
        std::vector<std::jthread> threads;
        // Each thread writes to its own element, so the hits need no lock. The places lie 30 m
        // north of the diagonal, about 21 m from it, well within the 50 m searched.
        for (auto& hit : hits)
            threads.emplace_back([&] {
                for (int at = -1800; at < 1800; at += 100)
                    EXPECT_TRUE(fast.NearestRoad(At(at, at + 30), 50, -1, hit));
            });
        // Painting uses the cells at the same time as the searches. The threads are joined at the
        // end of this block, before the map goes.
        Paint();
    }
    map = nullptr;
    // The cells still held by the hits no longer count as cache. They own their content, names
    // included, so it can be read without the map.
    EXPECT_EQ(TMapaVectorialFast::Memoria_Usada_Cache(), 0);
    EXPECT_EQ(hits[0].cell->content.NombrePolilinea(hits[0].cell->content.features[hits[0].feature]),
              "Diagonal");
}

TEST_F(FastMap, IsPaintedAndClosedWhileOthersFollowItsRoads) {
    Line({{-1900, -1900}, {1900, 1900}}, Roads);
    // Shared, so that the threads can still ask it once the map is gone.
    const std::shared_ptr<NetworkGate> gate = Converted().GetRedesMapa()->Gate();
    std::atomic<int> followed = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 3; i++)
        threads.emplace_back([&] {
            // Each Enter that gives the networks is matched by a Leave after the pass, and a null
            // one ends the thread.
            for (; TRedesMapa* networks = gate->Enter(); gate->Leave()) {
                TPolilineaCoords road;
                // Steps of 37 m that wrap round within -1800 to 1799: the first places are -1800
                // and -1763. All threads draw from the same counter, so they are spread over
                // different cells.
                const int at = followed++ * 37 % 3600 - 1800;
                EXPECT_TRUE(networks->GetRed(false).GetPolilineaMapa(0, At(at, at), At(at, at), road,
                                                                     TRedMapa::WholeRoadAtA));
            }
        });
    while (followed < 100) Paint();
    // Closes the map while the threads are still following roads. They are joined at the end of
    // the test, which is reached only if Enter has begun to return null.
    map = nullptr;
}

TEST_F(FastMap, RefusesWhatItCannotWriteAndSurvivesDamage) {
    EXPECT_FALSE(Convert());
    EXPECT_THAT(error.c_str(), testing::HasSubstr("empty"));
    Line({{-900, 20}, {900, 20}}, Roads, "High Street");
    // The oldest version that the tests convert to is 15. A refused conversion must leave no file
    // behind.
    EXPECT_FALSE(Convert(14));
    EXPECT_FALSE(files.Has("town.mpvf"));
    ASSERT_TRUE(Convert());
    // There is nothing to expect from a damaged file but that reading ends, refused or not. It is
    // read by an object of its own, as Open would throw on a refusal.
    ForEachMutatedFile("damaged.mpvf", files.Lee("town.mpvf"), 150, [&](const TStringNomFitx& name) {
        TMapaVectorialFast fast(nullptr);
        TPolilineaCoords border;
        int level = -1;
        if (fast.Lee_Cabecera(name, error, nullptr, border, false)) fast.Pinta(view, PAINT_All, level);
    });
}

TEST_F(FastMap, SavingAMapChoosesItsLevelsAndMakesFullCellsSmaller) {
    TMapa editable;
    TCjtoPolilineasCoords& features = editable.Crea_Mapa_Vectorial("new.mpv", error, nullptr, &utm)->features;
    Line({{0, 0}, {12600, 4000}}, Roads);
    features.Append(set);
    editable.vectorMap->Crea_Rects(nullptr);
    ASSERT_TRUE(editable.GravateComo(files / "saved.mpvf", error, nullptr, nullptr)) << error.c_str();
    editable.nombre = files / "saved.mpvf";
    EXPECT_FALSE(editable.NombreElemNatural());  // it was a copy
    TMapaVectorialFast& fast = Open(files / "saved.mpvf");
    EXPECT_EQ(Value(fast, CAMPO_MapVersion).valor, 26);
    EXPECT_EQ(fast.GetNumLevels(), 2);
    // No levels are given here: saving chooses them from the map, which is 12600 m wide.
    EXPECT_EQ(fast.Level(0).ncx, 10);
    EXPECT_EQ(fast.Level(0).scale, 5);
    // The current map is already a fast one, which can't be saved as another.
    EXPECT_FALSE(map->GravateComo(files / "again.mpvf", error, nullptr, nullptr));

    // 200 points to a row and 170 rows, 10 m apart, crowd into an area of about 2 by 1.7 km. Both
    // products rely on whole-number division and remainder being done first.
    for (int i = 0; i < 34000; i++)
        features.NewFeature().AddVertex(At(5000 + i % 200 * 10, 1000 + i / 200 * 10));
    editable.vectorMap->Crea_Rects(nullptr);
    ASSERT_TRUE(editable.GravateComo(files / "full.mpvf", error, nullptr, nullptr)) << error.c_str();
    // So many features in one place must lead to smaller cells, hence more columns, in the second
    // level too.
    EXPECT_GT(Open(files / "full.mpvf").Level(1).ncx, 3);
}

TEST_F(FastMap, TheWorldHasLandAndSea) {
    Open(BUILD_DATA "/maps/World.mpvf");
    const auto colourAt = [&](double longitude, double latitude) {
        TPuntoCoord place;
        place.SetDegrees(longitude, latitude);
        TPointIG pixel;
        view.cvar(place, pixel);
        return ColourAt(pixel);
    };
    // Metres per pixel. At 45000 the 800 pixels span 36000 km, nearly the whole world; land is
    // checked at the closer scales alone.
    for (const auto& [projection, metres] :
         {std::pair("Mercator", 45000.f), {"Mercator", 4000.f}, {"UTM 31N", 1000.f}}) {
        view.Set_Proyeccion(Named(projection));
        view.Posiciona_Centro_y_Escala(At(0, 0), 1 / metres);
        Paint();
        EXPECT_EQ(colourAt(5.5, 41.5), TColorIG(0xaa, 0xd3, 0xe8).color) << metres;
        if (metres < 5000) {
            EXPECT_EQ(colourAt(-0.6, 40.6), TColorIG(0xf4, 0xf2, 0xec).color) << metres;
        }
    }
}

}  // namespace
