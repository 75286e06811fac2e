/*
 * Checks how elevation models work with the rest of the program: heights given to tracks and
 * waypoints, views in 3D, picking with the mouse, undo, the order of maps and the simulator. Each
 * test writes a small artificial model to disk, opens it through the view and compares what comes
 * out with a formula for the same ground. Commands go through the view, and their effects are read
 * back from the document, from the camera or from the painted picture. Animations are stepped by
 * hand, so a test that changes the view has to let it settle before it measures.
 */
#include "canvas/GroundLine.h"
#include "dem3d/Terrains.h"
#include "dem3d/gridfiles/Dem9.h"
#include "dem3d/relief/TRelieves.h"
#include "dem3d/scene/TSimulador3D.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "support/TestServer.h"
#include "tracks/sections/TTramoTrack.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/ViewAnimator.h"
#include "view/charts/WithPhotos.h"
#include "view/commands/Edits.h"
#include "view/terrain/CameraGlide.h"
#include "view/terrain/HeightServer.h"
#include "view/terrain/SceneCommands.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/TCursorFlechas.h"
// clang-format off
// clang-format on

namespace {

// Shared ground for the tests: a model whose heights follow a formula, the order of the maps as
// text, and a way to finish an animation. Tests that need holes, ridges or steeper hills build
// their own Terrain instead, and there Slope holds only if their height function continues it.
class OverTerrain : public WithPhotos {
protected:
    // Writes the model anew at each call and returns the name to open. One test calls it just for
    // the files it leaves in docs.
    TStringNomFitx Model() { return Terrain{.west = 1.95, .north = 41.07}.ByGdal(docs / "dem"); }
    // The height expected at a place. The ground is an inclined plane, so interpolating between
    // nodes gives the same value as the formula and a test may probe anywhere on the model, not
    // just at a node. At 2.02, 41.02 it is 7000 * 0.07 + 1000 * 0.05 - 50 = 490. With cells of
    // 0.001 degrees that is 7 more per column eastwards and 1 more per row southwards.
    static double Slope(const TPuntoCoord& p) {
        return 7000 * (p.Lon() - 1.95) + 1000 * (41.07 - p.Lat()) - 50;
    }
    // Puts a bar after each name, the last one too, so two maps read as "dem.hdr|World.mpvf|".
    // Expected strings need that closing bar.
    std::string FrontToBack() const {
        std::string all;
        for (const TMapa* map : document->Mapas().DisplayOrder())
            all += map->nombre.nom_fitx_ext().c_str(), all += '|';
        return all;
    }
    // Plays the animation without waiting for a real timer: fifty ticks of 100 each. Whether a
    // tick asks for a repaint is ignored, so a test that needs a fresh picture calls Paint itself.
    void Settle() {
        bool repaint;
        for (int i = 0; i < 50; i++) view->Tool<ViewAnimator>().EvTimer(100, repaint);
    }
};

TEST_F(OverTerrain, TracksAndWaypointsTakeHeightsFromAnIndexedModel) {
    // The model is only entered in the index here, not opened. The command below has to find it
    // there and open it, which is why the count of open models is then expected to be 1.
    document->Mapas().mapIndex->Anyade_Chart_Lista_Marcos(Model(), false);
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.gpx"));
    view->Ejecuta_Comanda_Obj(CMD_AltitudesFromGround, &track);
    EXPECT_EQ(document->Relieves().Numero(), 1);
    EXPECT_TRUE(document->Mapas().mapIndex->Busca_Lista_Dems_En({}, nullptr, true)[0]->IsLoadChecked());
    EXPECT_NEAR(track.puntos[10].Coord.alt, Slope(track.puntos[10].Coord), 0.5);

    TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("a.wpt"));
    // No object is passed this time, so the command has to find the waypoints just shown by
    // itself.
    view->Ejecuta_Comanda(CMD_AltitudesFromElevationModel);
    for (const TBaliza& waypoint : waypoints) EXPECT_NEAR(waypoint.Coord.alt, Slope(waypoint.Coord), 0.5);
}

TEST_F(OverTerrain, AJoinedModelGivesItsHeightsStraightAfterAFreshStart) {
    Terrain holed{.west = 2.05, .north = 41.07};
    // Continues the plane of Slope one tenth of a degree further east: 7000 * 0.1 - 50 = 650 at
    // its north-west node. Column 20 is left without data, so a filled hole can be checked against
    // the same formula.
    holed.height = [](int column, int row) { return column == 20 ? -9999 : 650 + 7 * column + row; };
    Show<TRelieve>(Model());
    TRelieve& east = Show<TRelieve>(holed.ByGdal(docs / "east"));
    view->Ejecuta_Comanda_Obj(CMD_FillElevationHoles, &east);
    EXPECT_EQ(messages.size(), 1);  // that it is done
    EXPECT_TRUE(east.Modificado());
    // Saving comes before joining, and the loop below opens the saved model by its own name, so
    // the filled column has to have reached the disk.
    view->Ejecuta_Comanda(CMD_SaveElevations);
    EXPECT_FALSE(east.Modificado());
    view->Ejecuta_Comanda(CMD_JoinElevationModels, false, (docs / "both.vdem").c_str());

    // Longitude 2.07 is column 20 of the eastern model, the one that was a hole. At row 50 it
    // should hold 650 + 140 + 50 = 840, which is also what Slope gives. Nothing is painted between
    // opening and asking, so the height must be there without a first picture.
    for (const char* name : {"east.hdr", "both.vdem"}) {
        Start();
        Show<TRelieve>((docs / name).c_str());
        EXPECT_NEAR(document->Altura_Suelo(Place(2.07, 41.02), true, -1), Slope(Place(2.07, 41.02)), 1)
            << name;
    }
    // The joined model is still open here because it is the last name in the loop. This place lies
    // west of the eastern model, so its height of 70 can come only from the other half. Changing
    // the order of the names would break this check.
    EXPECT_NEAR(document->Altura_Suelo(Place(1.96, 41.02), true, -1), Slope(Place(1.96, 41.02)), 1);
}

TEST_F(OverTerrain, TheGroundGoesOnAcrossAHole) {
    Terrain holed{.west = 1.95, .north = 41.07};
    holed.height = [](int column, int row) {
        // Three columns without data, with 393 at their western edge and 421 at their eastern edge
        // in row 50.
        return column >= 50 && column <= 52 ? -9999 : 7 * column + row;
    };
    Show<TRelieve>(holed.ByGdal(docs / "holed"));
    int pending = 0;
    TPuntoCoord inHole = Place(2.0015, 41.02);
    ASSERT_TRUE(view->Tool<HeightServer>().FillAltsCoord(inHole, pending));
    // Longitude 2.0015 is column 51.5, where the plane would be at 410.5. The nearest valid
    // columns are 17.5 and 10.5 away from that, so a tolerance of 8 accepts a height carried
    // across the hole but not a copy of either edge.
    EXPECT_NEAR(inHole.alt, 7 * 51.5 + 50, 8);
}

TEST_F(OverTerrain, WaypointsAndPhotosLieOnTheGroundWhereNothingElseIsKnown) {
    Show<TRelieve>(Model());
    TBalizas& file = Show<TBalizas>(SavedWaypoints("w.wpt"));
    view->Ejecuta_Comanda(CMD_View3D, false, "2");
    Settle();
    // The first place lies on the model, and there the waypoint is to be found at its own altitude
    // of 1500. The second lies beyond it, and there it is to be found at height 0 although it
    // carries the same altitude.
    for (const auto& [longitude, altitude] : {std::pair(2.02, 1500), {2.3, 0}}) {
        TPuntoCoord place = Place(longitude, 41.02);
        view->idc.Posiciona_Centro_y_Escala(place, 0.1);
        Paint();
        file[0].Coord = place;
        file[0].Coord.alt = 1500;
        // The same place is projected at both heights, and the waypoint must be hit at exactly one
        // of them. This also catches a hit area so large that it would cover both.
        for (const int height : {0, 1500}) {
            int distance;
            place.alt = float(height);
            EXPECT_EQ(file[0].IsPointOver(view->idc, Pixel(place), distance), height == altitude)
                << longitude;
        }
    }

    Config->Fotos.Pinta_thumbnail = false;
    // The photo gets a latitude and a longitude but no altitude, so the ground below it, at 490,
    // is the only height to go by.
    TFoto& photo = Show<TFoto>(Photo("p.jpg", "-GPSLatitude*=41.02 -GPSLongitude*=2.02 ").c_str());
    TPuntoCoord place = photo.position;
    place.alt = float(Slope(place));
    view->idc.Posiciona_Centro_y_Escala(place, 0.1);
    Paint();
    file[0].Coord = photo.position;  // as that of a track's point, which no list lays on the ground
    file[0].Coord.alt = TBaliza::kNoAltitude;
    for (const bool onGround : {true, false}) {
        // On the second round the same place is tried at height 0, where neither the photo nor the
        // waypoint may be found.
        if (!onGround) place.alt = 0;
        int distance;
        EXPECT_EQ(TCjtoFotos::Of(*document).Localiza_Foto(view->idc, Pixel(place)) == &photo, onGround);
        EXPECT_EQ(file[0].IsPointOver(view->idc, Pixel(place), distance), onGround);
    }

    // Here the altitude of place is still 0 from the last round of the loop. The mark is
    // nevertheless expected at the height of the ground, which is why Slope is put in only after
    // painting, to find the pixel to look at.
    view->Tool<FoundPlace>().Show(place, "");
    Paint("found");
    place.alt = float(Slope(place));
    EXPECT_EQ(picture.GetPixel(Pixel(place).x, Pixel(place).y), TColoresIG::LtRed);
}

TEST_F(OverTerrain, ALookIn3DChangesNothingThatIsSaved) {
    Show<TRelieve>(Model());
    auto* planned = new TRuta;
    // Both route points are far above the ground, which is at 490 and 470 there, so laying them on
    // the ground for display would show up as a change if it leaked into what is saved.
    for (const double latitude : {41.02, 41.04})
        AddWaypoint(*planned, "Summit", 2.02, latitude).Coord.alt = 2500;
    TBaliza& start = (*planned)[0];
    start.Polilinea = std::make_unique<TPolilineaCoords>(&start);
    for (const double latitude : {41.02, 41.03, 41.04}) start.Polilinea->AddVertex(Place(2.021, latitude));
    start.Polilinea->VerticesChanged();
    Save(planned, docs / "r.rte");
    TRuta& route = Show<TRuta>((docs / "r.rte").c_str());
    TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("w.wpt"));
    waypoints[0].Coord.alt = 10;  // below the ground
    view->Ejecuta_Comanda(CMD_NewVectorMap, false, (docs / "m.mpv").c_str());
    TMapa& map = *document->Mapas().MapaDelantero();
    TCjtoPolilineasCoords& features = *map.vectorMap->GetPolilineas();
    TPolilineaCoords& line = features.NewFeature();
    for (const double latitude : {41.02, 41.03}) line.AddVertex(Place(2.02, latitude));
    features.Crea_Rects();

    // Writes the route, the waypoints and the vector map and returns the bytes of the files. The
    // second call overwrites the same names, so the first result has to be kept in memory for the
    // comparison.
    const auto saved = [&] {
        std::vector<std::string> files;
        for (const auto& [e, name] : std::initializer_list<std::pair<TElementoGPS*, const char*>>{
                 {&route, "1.rte"}, {&waypoints, "1.wpt"}, {map.vectorMap.get(), "1.mpv"}}) {
            EXPECT_TRUE(e->GravateComo((docs / name).c_str(), error, nullptr, nullptr)) << error.c_str();
            files.push_back(Bytes(docs / name));
        }
        return files;
    };
    // Must be taken before the switch to 3D, or a change made by that switch would be in both
    // results and go unnoticed.
    const std::vector<std::string> before = saved();
    view->Ejecuta_Comanda(CMD_View3D, false, "2");
    Settle();
    TPuntoCoord summit = route[0].Coord;
    view->idc.Posiciona_Centro_y_Escala(summit, 0.1);
    Paint("look");
    EXPECT_EQ(saved(), before);

    summit.alt = float(Slope(summit));  // there it is shown, and so is the line
    int distance;
    EXPECT_TRUE(route[0].IsPointOver(view->idc, Pixel(summit), distance));
    // The altitude shown for the line comes from the ground, about 490, while the bytes compared
    // above prove that its saved form stayed as it was.
    EXPECT_NEAR(line.ShownAltitude(0), summit.alt, 1);
}

TEST_F(OverTerrain, ARemoteModelIsAskedTileByTile) {
    // A flat tile makes the expected height independent of where in the tile the place falls and
    // of any interpolation.
    std::vector<int16_t> plateau(128 * 128, 777);
    TDem9Compresor tile;
    tile.Comprime(128, 128, 128, plateau.data());
    std::string address;
    // One server plays both parts: asked for "/where" it answers with the address to fetch tiles
    // from, and to any other request it returns the same compressed tile. The handler holds
    // address by reference, because the server's own URL is known only after it has been built.
    const HttpServer server([&](const HttpRequest& request) {
        return HttpReply{request.target == "/where" ? address
                                                    : std::string(tile.output.begin(), tile.output.end())};
    });
    address = server.Url("/");
    // Called for its side effect: it writes dem.prj, which is copied to the end of the header
    // below.
    Model();
    // The grid spans the whole globe in longitude, as 432000 columns of 1/1200 degree make 360
    // degrees, and 144 degrees in latitude, from 80 down to -64. The address of the tiles is not
    // in the header, only the place to ask for it.
    std::ofstream(docs / "world.VWDEM")
        << "WEB=" << server.Url("/where")
        << "\nPIXWIDTH=432000\nPIXHEIGHT=172800\n[DEM_DATA]\nBYTEORDER I\nNROWS 172800\n"
        << "NCOLS 432000\nNBITS 16\nULXMAP -180\nULYMAP 80\nXDIM 0.000833333333333\nYDIM "
           "0.000833333333333\n|\n"
        << std::ifstream(docs / "dem.prj").rdbuf();
    Show<TRelieve>((docs / "world.VWDEM").c_str());
    EXPECT_EQ(document->Altura_Suelo(Place(2.05, 41.05), true, -1), 777);
    // The tile has to be the last thing requested, so the question for the address must come
    // before it.
    EXPECT_EQ(server.Requests().back().target, "/0/-4/48/DEM-56-65.dem9");
}

TEST_F(OverTerrain, TheCameraGlidesToAWaypoint) {
    // With the timer start replaced by nothing, only the loop below moves the camera, which keeps
    // the number of steps out of the clock's hands.
    view->Window().onStartTimerPlay = [](bool) {};
    Show<TRelieve>(Model());
    TBaliza& waypoint = *Show<TBalizas>(SavedWaypoints("a.wpt")).begin();
    view->Ejecuta_Comanda_Obj(CMD_ZoomToElement, &waypoint);
    ASSERT_TRUE(view->Tool<CameraGlide>().Flying());
    EXPECT_LE(view->Tool<CameraGlide>().transition.Duration(), 1500);  // however far it is, nobody waits
    // Advance returns false once the glide is over, which ends the loop. Painting between the
    // steps lets the glide run as it would on screen.
    for (bool repaint; view->Tool<CameraGlide>().Advance(repaint);) Paint();
    EXPECT_NEAR(view->idc.GetCoordCenter().Lat(), waypoint.Coord.Lat(), 1e-4);
    EXPECT_FALSE(document->cameraAnchor);
}

TEST_F(OverTerrain, AJumpEndsTheGlideToAnotherPlace) {
    view->Window().onStartTimerPlay = [](bool) {};
    Show<TRelieve>(Model());
    TBaliza& there = *Show<TBalizas>(SavedWaypoints("a.wpt")).begin();
    TBaliza elsewhere;
    elsewhere.Coord = Place(2.4, 41.3);
    // Two ways to go somewhere at once: to an element, and to a rectangle that has shrunk to a
    // single point.
    const std::function<void()> jumps[] = {[&] { view->Zoom_To_it(&elsewhere, -1, 100, false, false); },
                                           [&] {
                                               view->ZoomRect({elsewhere.Coord, elsewhere.Coord}, 100, false);
                                           }};
    for (const auto& jump : jumps) {
        // Each round starts from the same place, away from both goals. Otherwise the second round
        // would begin where the first jump ended and would prove nothing.
        view->idc.Posiciona_Centro_y_Escala(Place(2.2, 41.2), float(view->idc.Escala()));
        Paint();
        view->Tool<ViewPainter>().lastPaintMs = 0;  // else a slow machine jumps
        view->Ejecuta_Comanda_Obj(CMD_ZoomToElement, &there);
        ASSERT_TRUE(view->Tool<CameraGlide>().Flying());
        jump();
        // Runs whatever is left of the glide. If a jump did not end it, these steps would carry
        // the camera back to the waypoint and the latitude below would be wrong.
        for (bool repaint; view->Tool<CameraGlide>().Advance(repaint);) Paint();
        EXPECT_NEAR(view->idc.GetCoordCenter().Lat(), elsewhere.Coord.Lat(), 1e-3);
    }
}

TEST_F(OverTerrain, TheButtonStepsThroughTheViews) {
    // Each row gives the setting of the button, whether a model is open, and the modes that
    // successive presses must lead to. Every list ends with 0, so the next row begins in the flat
    // view. Rows without a model come first because a model stays open once it has been shown.
    const struct {
        int setting;
        bool withModel;
        std::vector<int> modes;
    } cases[] = {
        {1, false, {1, 0}}, {4, false, {1, 0}}, {1, true, {1, 2, 0}}, {2, true, {2, 0}}, {4, true, {1, 0}}};
    Show<TVolGPS>(SavedTrack("a.gpx"));
    constexpr float kHeading = 0.3f;
    view->idc.SetRumboVista(kHeading);
    for (const auto& c : cases) {
        Config->_3D.Mode3Dbutton3 = c.setting;
        if (c.withModel && !document->Relieves().Numero()) Show<TRelieve>(Model());
        for (const int mode : c.modes) {
            view->Ejecuta_Comanda(CMD_View3D);
            // The mode asked for is known at once, whereas the camera takes it over only after the
            // animation, hence the second check after Settle.
            EXPECT_EQ(Get3DMode(*view), mode) << c.setting;
            Settle();
            EXPECT_EQ(view->idc.modo, mode) << c.setting;
            // The heading is turned while in 3D so that the return to the flat view has something
            // to restore. There it must be 0.3 again, not the 2 set here.
            if (mode)
                view->idc.SetRumboVista(2);
            else
                EXPECT_NEAR(view->idc.Rumbo(), kHeading, 1e-5);
        }
    }
}

TEST_F(OverTerrain, WhatFillsTheMapStaysInSightIn3D) {
    constexpr float kHigh = 3000;
    Show<TRelieve>(Model());
    TVolGPS& flight = Show<TVolGPS>(SavedTrack("a.gpx"));
    for (TPuntVol& point : flight.puntos) point.SetAltura(kHigh);
    flight.TeModifique();
    TBalizas& file = Show<TBalizas>(SavedWaypoints("w.wpt"));
    TBaliza &high = file[0], &farAway = file[1];
    high.Coord.alt = kHigh;
    farAway.Coord.SetDegrees(3.05, 36.75);  // no model tells its height, nor does it
    ASSERT_FALSE(farAway.HasAltitude());
    // Three situations: the middle of the selected flight, a high waypoint with nothing selected,
    // and a distant point without any altitude while the flight is selected. The last one requires
    // that the place the map shows stays in sight, whatever is selected. The places are copies
    // taken after the altitudes were set.
    const struct {
        TElementoGPS* selected;
        TPuntoCoord place;
    } cases[] = {{&flight, flight.puntos[flight.puntos.Numero() / 2].Coord},
                 {nullptr, high.Coord},
                 {&flight, farAway.Coord}};
    for (const auto& [selected, place] : cases) {
        // Goes back to the flat view first, since each case is about the change from a filled flat
        // map to 3D.
        view->Ejecuta_Comanda(CMD_View3D, false, "0");
        Settle();
        view->SetObjetoSeleccionado(selected, -1, true);
        view->idc.Posiciona_Centro_y_Escala(place, 1);
        Paint();
        view->Ejecuta_Comanda(CMD_View3D, false, "2");
        Settle();
        EXPECT_TRUE(view->idc.Punto_Visible(Pixel(place), 0)) << &place - &cases[0].place;
    }
}

TEST_F(OverTerrain, ATrackFromEdgeToEdgeStaysWholeIn3D) {
    Show<TRelieve>(Model());
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.gpx", 4));
    // The corners of a rectangle over the model, where the ground lies at 70, 490, 450 and 30.
    // Zooming to the track makes them reach the edges of the map, so any loss of width in 3D would
    // push one out.
    const std::pair<double, double> corners[] = {{1.96, 41.02}, {2.02, 41.02}, {2.02, 41.06}, {1.96, 41.06}};
    for (int i = 0; i < 4; i++) track.puntos[i].Coord.SetDegrees(corners[i].first, corners[i].second);
    track.TeModifique();
    view->Zoom_To_it(&track, -1, -1, false, true);
    Paint();
    const double flat = view->idc.Escala();
    view->Ejecuta_Comanda(CMD_View3D, false, "2");
    Settle();
    for (const TPuntVol& point : track.puntos)
        EXPECT_TRUE(view->idc.Punto_Visible(Pixel(point.Coord), 0)) << &point - &track.puntos[0];
    view->Ejecuta_Comanda(CMD_View3D, false, "0");
    Settle();
    // Going to 3D may change the scale to keep the track whole, but coming back must give the old
    // one within a thousandth.
    EXPECT_NEAR(view->idc.Escala(), flat, flat / 1000);
}

TEST_F(OverTerrain, AClimbThatLeansAwayIsShownFromBottomToTop) {
    Show<TRelieve>(Model());
    TVolGPS& flight = Show<TVolGPS>(SavedTrack("a.gpx", 20));
    // Heights run from 1500 to 1500 + 150 * 19 = 4350, so top and bottom are far apart on a tilted
    // view.
    for (int i = 0; i < 20; i++) flight.puntos[i].SetAltura(1500 + 150.f * float(i));
    flight.TeModifique();
    TTramoTrack climb(&flight, SECTION_Thermal);
    climb.first = 0, climb.last = 19;
    view->Ejecuta_Comanda(CMD_View3D, false, "2");
    Settle();
    view->SetObjetoSeleccionado(&climb, -1, true);
    view->Zoom_To_it(&climb, -1, -1, false, false);
    Paint();
    for (const int end : {climb.first, climb.last})
        EXPECT_TRUE(view->idc.Punto_Visible(Pixel(flight.puntos[end].Coord), 0)) << end;
    // The section lives on the stack of this test, so the view must let go of it before the test
    // returns. The checks above are EXPECT and not ASSERT, so a failure still gets here.
    view->SetObjetoSeleccionado(nullptr, -1, true);
}

TEST_F(OverTerrain, AllDataIsSeenIn3DTooAndTheViewBeforeComesBack) {
    constexpr float kHigh = 3000, kHeading = 0.5f, kScale = 1;
    Show<TRelieve>(Model());
    TVolGPS& flight = Show<TVolGPS>(SavedTrack("a.gpx"));
    for (TPuntVol& point : flight.puntos) point.SetAltura(kHigh);
    flight.TeModifique();
    Config->Vistas.Centrar_Mapas = false;
    view->Ejecuta_Comanda(CMD_View3D, false, "2");
    Settle();
    IDC_VarnoGPS& camera = view->idc;
    camera.SetRumboVista(kHeading);
    camera.Posiciona_Centro_y_Escala(Place(2.08, 41.08), kScale);
    // A copy, because camera refers to the live view and its target moves with the next command.
    const vector3D before = camera.target;
    view->VerTodo(false, false);
    for (const TPuntVol& point : flight.puntos)
        EXPECT_TRUE(camera.Punto_Visible(Pixel(point.Coord), 0)) << &point - &flight.puntos[0];
    view->Ejecuta_Comanda(CMD_PreviousView);
    EXPECT_FLOAT_EQ(camera.Rumbo(), kHeading);
    EXPECT_FLOAT_EQ(camera.Escala(), kScale);
    EXPECT_LT(distancia(camera.target, before), 1);
}

TEST_F(OverTerrain, AClickLandsOnTheHillsideUnderTheMouse) {
    Show<TRelieve>(Model());
    view->Ejecuta_Comanda(CMD_View3D);
    Settle();
    // Comes after Settle, when the camera has reached its final place, and before a pixel is
    // turned back into a place on the ground.
    view->Tool<HeightServer>().CalculaZonaVistas3D();
    TPuntoCoord hillside = Place(2.03, 41.04), hit;
    hillside.alt = float(Slope(hillside));
    ASSERT_TRUE(view->GetCoordsPantallaSuperf(Pixel(hillside), hit));
    // Half a cell in each direction. On this plane such an error changes the height by at most 3.5
    // + 0.5 = 4, so the 8 allowed below leaves some room for it. The hillside itself is at 540.
    EXPECT_NEAR(hit.Lon(), 2.03, 0.0005);
    EXPECT_NEAR(hit.Lat(), 41.04, 0.0005);
    EXPECT_NEAR(hit.alt, hillside.alt, 8);
}

TEST_F(OverTerrain, TheWheelStaysWithTheGroundUnderTheMouseInALevelViewToo) {
    Terrain ridges{.west = 1.95, .north = 41.07};
    // Bands of ten rows, alternately 300 and 1000 high, so the ground under the mouse can jump by
    // 700 within one row.
    ridges.height = [](int, int row) { return row % 20 < 10 ? 300 : 1000; };
    Show<TRelieve>(ridges.ByGdal(docs / "ridges"));
    TPuntoCoord low = Place(2, 41), ground;
    low.alt = 300;  // behind a ridge, which lifts the eye
    const TPointIG mouse(kWidth - 50, kHeight / 2 + 20);
    for (const char* mode : {"1", "2"}) {
        view->Ejecuta_Comanda(CMD_View3D, false, mode);
        Settle();
        view->idc.IncreAngloVista3Dx(2);
        view->idc.Posiciona_Centro_y_Escala(low, 0.1f);
        view->Tool<HeightServer>().CalculaZonaVistas3D();
        // The place is looked up once for each mode and then followed through all six turns, so
        // small errors that add up from turn to turn are caught as well.
        ASSERT_TRUE(view->GetCoordsPantallaSuperf(mouse, ground));
        for (const int turn : {-120, -120, -120, 120, 120, -120}) {
            const double scale = view->idc.Escala();
            view->ZoomWheel(turn, mouse, -1);
            EXPECT_LE(DistanciaTx(Pixel(ground), mouse), 2) << mode;
            // A negative turn must raise the scale and a positive one lower it. A wheel that did
            // nothing would keep the place under the mouse but fail here.
            EXPECT_EQ(view->idc.Escala() > scale, turn < 0) << mode;
        }
    }
}

TEST_F(OverTerrain, APointThatLiesOnTheGroundStaysThereWhenItIsMoved) {
    Show<TRelieve>(Model());
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.gpx"));
    view->Ejecuta_Comanda_Obj(CMD_AltitudesFromGround, &track);
    constexpr int kDrawn = 20, kMeasured = 30;
    constexpr float kHigh = 3000;
    // Only this point gets an altitude of its own. The others keep the height of the ground, given
    // by the command above.
    track.puntos[kMeasured].SetAltura(kHigh);
    Paint();
    view->Ejecuta_Comanda_Obj(CMD_EditTrack, &track);
    for (const int point : {kDrawn, kMeasured}) {
        const TPuntoCoord before = track.puntos[point].Coord;
        const TPointIG from = Pixel(before);
        Mouse().LButtonDown(from);
        Mouse().MouseMove({from.x + 60, from.y}, ViewMouse::Left, false);
        Mouse().LButtonUp({from.x + 60, from.y});
        const TPuntoCoord now = track.puntos[point].Coord;
        EXPECT_GT(now.Lon(), before.Lon());
        // Both points are dragged 60 pixels to the east. The one on the ground must take the
        // height of its new place, as Slope gives it, while the other keeps its 3000.
        EXPECT_NEAR(track.puntos[point].Altura(), point == kDrawn ? Slope(now) : kHigh, 1);
    }
}

TEST_F(OverTerrain, ChangesOfAModelAreUndoneAndNothingElse) {
    Terrain holed{.west = 1.95, .north = 41.07, .noData = -32768};
    holed.height = [](int column, int row) { return row == 30 && column > 8 ? -32768 : 650 + column; };
    for (const char* type : {"Int16", "Float32"}) {
        Start();
        TRelieve& relief = Show<TRelieve>(holed.ByGdal(docs / type, type));
        TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("a.wpt"));
        // A change of the waypoints is recorded first, so it lies below the changes of the model
        // in the undo history. An undo that took back too much would reach it.
        ChangeElement(*view, waypoints,
                      [&] { return waypoints[0].nombre = "changed", waypoints.TeModifique(), true; });
        // Describes the model by its position and by the number of valid heights in row 30. Before
        // any command these are the nine columns 0 to 8, with 650 to 658. Filling the hole raises
        // the count and shifting moves the position, so each command shows up in one of the two.
        const auto state = [&] {
            std::vector<float> heights(size_t(relief.grid->columns));
            relief.grid->ReadRow(30, 0, heights);
            return std::pair(relief.grid->plane,
                             std::ranges::count_if(heights, [](float h) { return h > 0; }));
        };
        const auto before = state();
        const std::pair<int, const char*> commands[] = {{CMD_FillElevationHoles, "quiet"},
                                                        {CMD_ShiftElevationModel, "100, 50"}};
        for (const auto& [command, param] : commands) {
            view->Ejecuta_Comanda_Obj(command, &relief, false, param);
            EXPECT_NE(state(), before);
            EXPECT_TRUE(relief.Modificado());
            view->Ejecuta_Comanda(CMD_Undo);
            EXPECT_EQ(state(), before);
            EXPECT_FALSE(relief.Modificado());
        }
        // After two commands and two undos on the model the waypoints must still be changed. One
        // more undo then reaches them.
        EXPECT_TRUE(waypoints.Modificado());
        view->Ejecuta_Comanda(CMD_Undo);
        EXPECT_FALSE(waypoints.Modificado());
    }
}

TEST_F(OverTerrain, AClosedModelComesBackBeforeAnythingElseIsUndone) {
    TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("a.wpt"));
    ChangeElement(*view, waypoints, [&] { return waypoints.TeModifique(), true; });
    TRelieve& relief = Show<TRelieve>(Model());
    relief.Modifica_Visible(false);
    ASSERT_TRUE(view->CloseFile(relief));
    EXPECT_EQ(document->Relieves().Numero(), 0);
    view->Ejecuta_Comanda(CMD_Undo);
    // Lets work posted by the undo run before the document is asked for the model. The model is
    // looked up there again, as the reference from before the closing is no longer relied on.
    RunPosted();
    ASSERT_EQ(document->Relieves().Numero(), 1);
    // It was hidden before it was closed and must come back hidden.
    EXPECT_FALSE(document->Relieves()[0]->bits.visible);
    EXPECT_TRUE(waypoints.Modificado());
}

TEST_F(OverTerrain, AModelThatWasClosedUnsavedComesBackWithItsChanges) {
    TRelieve& relief = Show<TRelieve>(Model());
    const TRectIGd before = relief.grid->plane;
    view->Ejecuta_Comanda_Obj(CMD_ShiftElevationModel, &relief, false, "100, 50");
    const TRectIGd shifted = relief.grid->plane;
    // The answer to the question whether to save. It must be set before closing, since the model
    // has an unsaved shift.
    answer = ANSWER_No;
    ASSERT_TRUE(view->CloseFile(relief));
    // The first undo brings back the closed model with its shift, still marked as modified. The
    // second takes back the shift itself, which leaves the model at its old place and unmodified.
    for (const TRectIGd& plane : {shifted, before}) {
        view->Ejecuta_Comanda(CMD_Undo);
        RunPosted();
        ASSERT_EQ(document->Relieves().Numero(), 1);
        EXPECT_EQ(document->Relieves()[0]->grid->plane, plane);
        EXPECT_EQ(document->Relieves()[0]->Modificado(), plane == shifted);
    }
}

TEST_F(OverTerrain, AModelKeepsItsPlaceAmongTheMaps) {
    TRelieve& relief = Show<TRelieve>(Model());
    const auto openMap = [&](const char* name) -> TMapa& {
        view->Ejecuta_Comanda(CMD_NewVectorMap, false, (docs / name).c_str());
        return *document->Mapas().MapaDelantero();
    };
    TMapa& first = openMap("first.mpv");
    EXPECT_EQ(document->Mapas().DisplayOrder(), (std::vector<TMapa*>{&first, &relief}));
    // From here on the model is in front of the first map. The next map must go before both
    // without sorting the model back behind the first.
    view->Ejecuta_Comanda_Obj(CMD_BringToFront, &relief);
    TMapa& second = openMap("second.mpv");
    EXPECT_EQ(document->Mapas().DisplayOrder(), (std::vector<TMapa*>{&second, &relief, &first}));
    // The state of the button is asked without an object, so the model has to be the selected one.
    view->SetObjetoSeleccionado(&relief, -1, true);
    EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_MakeMainMap).checked);
    view->Ejecuta_Comanda_Obj(CMD_MakeMainMap, &relief);
    EXPECT_TRUE(view->Obten_Estado_Boton_2(CMD_MakeMainMap).checked);
    view->Ejecuta_Comanda(CMD_CloseAllElevationModels);
    EXPECT_EQ(document->Mapas().DisplayOrder(), (std::vector<TMapa*>{&second, &first}));
}

TEST_F(OverTerrain, RoadsLieBeforeTheReliefInWhateverOrderAllIsOpened) {
    view->Ejecuta_Comanda(CMD_NewVectorMap, false, (docs / "own.mpv").c_str());
    // The new map has to be on disk, because each round below begins with a fresh start and opens
    // it by name.
    ASSERT_TRUE(view->GuardarTodo(false));
    std::vector<std::string> files{BUILD_DATA "/maps/OpenStreetMap.vosm", BUILD_DATA "/maps/World.mpvf",
                                   Model().c_str(), (docs / "own.mpv").string()};
    // Starting from sorted names, next_permutation visits all 24 orders of the four files and
    // reports found as false when it wraps around. Without sorting it would stop early.
    std::ranges::sort(files);
    do {
        Start();
        for (const std::string& file : files) view->Abre_Archivo(file.c_str());
        EXPECT_EQ(FrontToBack(), "own.mpv|OpenStreetMap.vosm|dem.hdr|World.mpvf|")
            << testing::PrintToString(files);
    } while (std::ranges::next_permutation(files).found);
    for (const char* const name : {"own.mpv", "dem.hdr"}) {
        // Sending either of these to the back must change nothing, as each stays in its place
        // relative to the other kinds of map.
        view->Ejecuta_Comanda_Obj(CMD_SendToBack, document->Busca_Elemento_GPS_nom((docs / name).c_str()));
        EXPECT_EQ(FrontToBack(), "own.mpv|OpenStreetMap.vosm|dem.hdr|World.mpvf|") << name;
    }
    EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_SwapMaps).enabled);
}

TEST_F(OverTerrain, TwoModelsOfOnePlaceShadeTheMapOnce) {
    // Its eastern slopes lie in the shade.
    const Terrain slope{
        .west = 2, .north = 41.1, .height = [](int column, int) { return 4000 - 30 * column; }};
    std::vector<TColorIG> seen;
    for (const char* const name : {"one", "two"}) {
        Show<TRelieve>(slope.ByGdal(docs / name));
        view->idc.Posiciona_Centro_y_Escala(Place(2.05, 41.05), 0.2f);
        // Repeated painting with pauses, at least 200 milliseconds in all, leaves time for shading
        // that is not ready in the first picture.
        for (int i = 0; i < 20; i++) Paint(name), std::this_thread::sleep_for(std::chrono::milliseconds(10));
        seen.push_back(picture.GetPixel(kWidth / 2, kHeight / 2));
    }
    // With both models open the pixel must be as dark as with one. Shading it twice would make it
    // darker.
    EXPECT_EQ(seen[0], seen[1]);
}

TEST_F(OverTerrain, TheNextStartShowsWhatTheUserBroughtToTheFront) {
    TMapa& world = Show<TMapa>(BUILD_DATA "/maps/World.mpvf");
    Show<TRelieve>(Model());
    // The order without any action of the user. The profile must bring back the opposite one, so
    // the last check cannot pass by default.
    EXPECT_EQ(FrontToBack(), "dem.hdr|World.mpvf|");
    view->Ejecuta_Comanda_Obj(CMD_BringToFront, &world);
    ASSERT_TRUE(view->Guarda_Perfil((docs / "w.cjt").c_str(), error)) << error.c_str();
    Start();
    ASSERT_TRUE(view->Abrir_Perfil((docs / "w.cjt").c_str(), error, nullptr, true)) << error.c_str();
    EXPECT_EQ(FrontToBack(), "World.mpvf|dem.hdr|");
}

TEST_F(OverTerrain, LongSidesOfLinesFollowTheHills) {
    // A ridge of 1000 m in the middle, on the slopes of which the line begins and ends.
    Terrain ridge{.west = 2, .north = 41.1};
    // The crest is at longitude 2.05. The ends of the line, at 2.02 and 2.08, are columns 20 and
    // 80, where the ground is 1000 - 20 * 30 = 400.
    ridge.height = [](int column, int) { return 1000 - 20 * std::abs(column - 50); };
    Show<TRelieve>(ridge.ByGdal(docs / "ridge"));
    view->Ejecuta_Comanda(CMD_View3D);
    Settle();
    view->idc.Posiciona_Centro_y_Escala(Place(2.05, 41.05), 0.05f);
    view->Tool<HeightServer>().CalculaZonaVistas3D();
    // Builds a line of just two vertices with the heights given, so any vertex in between must
    // come from following the ground.
    const auto across = [&](float from, float to) {
        std::vector<vector3D> line(2);
        view->idc.Coord_a_Proy(Place(2.02, 41.05), line[0]);
        view->idc.Coord_a_Proy(Place(2.08, 41.05), line[1]);
        line[0].z = from, line[1].z = to;
        return line;
    };
    const auto highest = [](const std::vector<vector3D>& line) {
        return std::ranges::max(line, {}, &vector3D::z).z;
    };

    // Four cases: ends on the slopes at 400, ends above them but below the crest at 900, a line
    // over everything at 2000, and one whose ends lie under the ground at 0.
    std::vector<vector3D> onGround = across(400, 400), above = across(900, 900), high = across(2000, 2000),
                          below = across(0, 0);
    std::vector<TColorIG> colours{TColoresIG::Black, TColoresIG::White};
    const GroundLine ground(view->idc);
    ground.Follow(onGround, &colours);
    EXPECT_NEAR(highest(onGround), 1000, 15);
    // Vertices are added along the way, and each needs a colour, so the two lists have to stay of
    // equal length.
    EXPECT_EQ(colours.size(), onGround.size());
    ground.Follow(above);
    EXPECT_NEAR(highest(above), 1000, 15);
    // The line at 900 stays level until the hill reaches it, at column 45, where 1000 - 20 * 5 =
    // 900. So the second vertex is still at 900.
    EXPECT_NEAR(above[1].z, 900, 1);
    // A line that clears the crest and one that starts and ends below the ground must both keep
    // their height.
    for (std::vector<vector3D>* line : {&high, &below}) {
        const double level = line->front().z;
        ground.Follow(*line);
        EXPECT_EQ(highest(*line), level);
    }
}

TEST_F(OverTerrain, ARasterCellGetsSamplesAtLeastFiveMetresApart) {
    Show<TRelieve>(Model());
    vector3D corner;
    view->idc.Coord_a_Proy(Place(2, 41.04), corner);
    TMatriz3 cellToView;
    // Maps 256 pixels to 40 units of the projection, with the first pixel at the corner just
    // computed.
    cellToView.m[0][0] = cellToView.m[1][1] = 40.0 / 256, cellToView.m[0][2] = corner.x,
    cellToView.m[1][2] = corner.y;
    TDibIG grid;
    unsigned retry = 1;
    int spacing = 0;
    ASSERT_TRUE(view->Tool<HeightServer>().FillAltsDem(grid, cellToView, 256, 256, 256, 0, retry, spacing));
    // Samples 5 apart over a width of 40 make 8 intervals and so 9 columns, both edges included.
    // The spacing went in as 0 and the retry flag as 1, so both values must have been set by the
    // call.
    EXPECT_EQ(std::tuple(grid.Width(), spacing, retry), std::tuple(9, 5, 0u));
    EXPECT_NEAR(*reinterpret_cast<const int16_t*>(grid.mem->Row(0)), Slope(Place(2, 41.04)), 1);
}

TEST_F(OverTerrain, TheArrowKeysSteerTheSimulator) {
    Show<TRelieve>(Model());
    StartSimulator3D(*view);
    TSimulador3D& simulator = document->Simulator3D();
    const double heading = simulator.heading;
    view->Ejecuta_Comanda(CMD_CursorLeft);
    // A turn to the left adds to the heading.
    EXPECT_NEAR(simulator.heading, heading + TSimulador3D::kTurnStep, 1e-6);
    EXPECT_GE(simulator.position.alt, Slope(simulator.position));
    StopSimulator3D(*view);
    EXPECT_FALSE(document->cameraAnchor);
}

TEST_F(OverTerrain, AModelGivesContoursAndAMapAndCloses) {
    TRelieve& relief = Show<TRelieve>(Model());
    view->Ejecuta_Comanda_Obj(CMD_ContourLines, &relief, false, "9000");
    // Taking the messages out leaves the list empty, so the check at the end covers everything
    // that comes later. An interval of 9000 is higher than the whole model.
    EXPECT_THAT(std::exchange(messages, {}), testing::ElementsAre(testing::HasSubstr("no contour lines")));
    view->Ejecuta_Comanda_Obj(CMD_ContourLines, &relief, false, "100");
    EXPECT_TRUE(document->Mapas().MapaDelantero()->Es_Vectorial());
    view->Ejecuta_Comanda_Obj(CMD_ExportAsMap, &relief, false, (docs / "relief.bmp").c_str());
    TPuntoCoord corner;
    ASSERT_TRUE(document->Mapas().MapaDelantero()->bitmap_a_Coord(vector2D(0, 0), corner));
    // Nodes of the model are points, whereas a pixel has an area around its node. With cells of
    // 0.001 degrees the corner of the picture lies 0.0005 north of 41.07 and as much west of 1.95.
    EXPECT_NEAR(corner.Lat(), 41.0705, 1e-6) << "half a cell outside of the first node";
    EXPECT_THAT(ShellOutput("gdalinfo " + (docs / "relief.bmp").string()),
                testing::HasSubstr("Origin = (1.9495"));
    view->Ejecuta_Comanda(CMD_CloseAllElevationModels);
    // With no model left the height comes back as the -1 that was passed in.
    EXPECT_EQ(document->Altura_Suelo(Place(2, 41.04), true, -1), -1);
    EXPECT_EQ(messages, std::vector<std::string>());
    Paint();
}

}  // namespace

TEST_F(OverTerrain, TheSimulatorComesCloseAndLeavesTheMapAtItsScale) {
    Show<TRelieve>(Model());
    const double flat = view->idc.Escala();
    // Leaves 3D once with the simulator still running and once after stopping it. Both ways must
    // lead back to the scale the map had before.
    for (const bool stopsFirst : {false, true}) {
        view->Ejecuta_Comanda(CMD_View3D, false, "2");
        Settle();
        StartSimulator3D(*view);
        EXPECT_GT(view->idc.Escala(), 4 * flat);
        if (stopsFirst) StopSimulator3D(*view);
        view->Ejecuta_Comanda(CMD_View3D, false, "0");
        Settle();
        EXPECT_NEAR(view->idc.Escala(), flat, flat / 1000) << stopsFirst;
        // Ends the simulator in the round that left 3D with it running, so the next round starts
        // without one. In the other round it is a second stop.
        StopSimulator3D(*view);
    }
}
