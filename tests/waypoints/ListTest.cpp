// Lists of waypoints: searches by place, alarms, painting; symbols, geocache visits and take-off sites.
#include <random>

#include "canvas/IDC_VarnoGPS.h"
#include "document/WithDocument.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "geo/positions/Distances.h"
#include "waypoints/TBasedatosDespegues.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/TGeocache_Visits.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

using WaypointList = WithDocument;

TEST_F(WaypointList, SearchesAgreeWithAPlainWalkAfterRandomEdits) {
    // The seed is fixed, so a failing round comes again with the same library.
    std::mt19937 random(7);
    const auto somewhere = [&] {  // on both sides of 180°
        const double lon = std::uniform_real_distribution(179.0, 181.0)(random);
        // Longitudes above 180 are wrapped, 180.4 becoming -179.6, so that near neighbours can
        // have longitudes of opposite sign.
        return Place(lon > 180 ? lon - 360 : lon, std::uniform_real_distribution(60.0, 61.0)(random));
    };
    TBalizas list;
    for (int round = 0; round < 600; round++) {
        // Below five waypoints it always adds, so there is one to choose for the other actions.
        // Otherwise 0 to 2 add, 3 moves and 4 removes, and the list grows by about two in five
        // rounds.
        const int action = list.Numero() < 5 ? 0 : int(random() % 5);
        if (action <= 2) {
            auto* added = new TBaliza;
            added->Coord = somewhere();
            // The radius is 0, 4000 or 8000. With 0 no distance is below it, so such a waypoint
            // never counts as an alarm in the walk below.
            added->Radio.Set(float(random() % 3 * 4000));
            list.Anyade(*added, int(random() % (list.Numero() + 1)));
        } else if (TBaliza& chosen = list[int(random() % list.Numero())]; action == 3) {
            chosen.Coord = somewhere();
            // The new place is assigned first and then reported, so that the searches below are
            // tested against moved waypoints too.
            chosen.TeModifique();
        } else {
            list.Elimina(list.Busca(&chosen));
        }

        const TPuntoCoord here = somewhere();
        double nearest = 1e9, nearestAlarm = 1e9;
        for (const TBaliza& waypoint : list) {
            const double metres = Distancia(here, waypoint.Coord);
            nearest = std::min(nearest, metres);
            if (metres < waypoint.Radio.AsFloat()) nearestAlarm = std::min(nearestAlarm, metres);
        }
        // Distances are compared and not waypoints, so a tie is no failure, and the search may be
        // off by one part in a hundred: 50 m when the nearest is 5000 m away.
        ASSERT_NEAR(Distancia(here, list[list.Localiza_Proxima_Baliza(here)].Coord), nearest, nearest * 0.01);
        float distance = 0;
        VectorS<TBaliza*> alarms;
        list.lastNear.clear();  // those would warn for a while longer
        const bool alarm = list.Busca_Proximidad(here, -1, 0, distance, alarms);
        // Without an alarm both sides are 1e9 and agree; if only one of them finds an alarm, they
        // differ by far more than the 40 allowed.
        ASSERT_NEAR(alarm ? distance : 1e9, nearestAlarm, 40) << round;
    }
}

TEST_F(WaypointList, WaypointsKeepTheirAddressesAndKnowTheirPlaces) {
    TBalizas list, other;
    TBaliza& first = AddWaypoint(list, "first", 1, 45);
    // Three hundred more waypoints make the list grow while a reference to the first is held; a
    // list that moved its waypoints on growing would leave it dangling. Their latitudes run from
    // 44 down to 41.01, all south of the first.
    for (int i = 0; i < 300; i++) AddWaypoint(list, "more", 1, 44 - i * 0.01);
    list.Reordena(TBalizasBase::FuncOrdenarBalizas_latitud);
    list.CompactaQ();
    // ASSERT stops the test here, since Busca gives -1 for a waypoint that is not in the list and
    // the next line uses its answer as an index.
    ASSERT_TRUE(list.Existe(list.Busca(&first)));
    EXPECT_EQ(&list[list.Busca(&first)], &first);
    list.Swap(other);
    // After the swap the waypoint must name its new list as parent, or what it reports would go to
    // the wrong one.
    EXPECT_EQ(first.padre, &other);
    EXPECT_EQ(list.Busca(&first), -1);
}

TEST_F(WaypointList, TheNameOfAWaypointThatIsNotMadeIsGivenToTheNext) {
    TBalizas list;
    TBaliza given, next;
    list.Set_Nombre_porDefecto(given);
    // Without this call the name would stay used up by a waypoint that never came to be.
    TakeBackDefaultName();
    list.Set_Nombre_porDefecto(next);
    EXPECT_STREQ(given.nombre, next.nombre);
}

TEST_F(WaypointList, AFileHasAZoomLimitOnlyWhenAllItsWaypointsHaveOne) {
    constexpr double kFarAway = 0.0001;
    TBalizas list;
    AddWaypoint(list, "near only", 1, 45).NivZoom.Set(100);
    list.TeModifique();
    EXPECT_FALSE(list.VisibleNivZoom(kFarAway));
    // One waypoint without a limit is enough to keep the whole file visible; otherwise it would
    // vanish along with the limited one.
    AddWaypoint(list, "always", 1, 46);
    EXPECT_TRUE(list.VisibleNivZoom(kFarAway));
}

TEST_F(WaypointList, WhatIsPaintedIsPickedAndAFoundGeocacheLeavesTheMap) {
    FontRender.Init();
    TDibIGrasterizable picture;
    picture.Crea(500, 400);
    IDC_VarnoGPS view;
    view.BeginPaint(picture);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    view.Set_Proyeccion(mercator);
    view.Posiciona_Centro_y_Escala(Place(6, 45), 0.1f);

    TBalizas list;
    TBaliza& cache = AddWaypoint(list, "GC1234", 6.01, 45.005);
    cache.SetSubString(TBaliza::Symbol, "Closed Box");
    TBaliza& hut = AddWaypoint(list, "Hut", 5.99, 45);
    hut.SetAllSubStrings("Hut", "Open in summer", "Lodgind");
    hut.Radio.Set(500);
    AddWaypoint(list, "Spring", 6.008, 44.995);
    TBaliza& bridge = AddWaypoint(list, "Old bridge", 6, 45.01);
    // The bridge and the ford stand on the same point, so their names have to find room on
    // different sides of it.
    TBaliza& ford = AddWaypoint(list, "A ford", 6, 45.01);
    list.TeModifique();
    // This painting comes before any Pick, as the checks below rely on the names standing where it
    // put them.
    list.Pinta_(view, false, nullptr);
    // The picture is written out for looking at only if PICTURES names a folder; the variable is
    // tested first, so no path is made from a null pointer.
    if (TFicheroZKV out; getenv("PICTURES") && out.Abre((Path(getenv("PICTURES")) / "waypoints.bmp").c_str(),
                                                        TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary))
        picture.Save_BMP_FicheroZKV(out, true);

    const auto pickedAt = [&](const TBaliza& waypoint) {
        TPointIG pixel;
        view.cvar(waypoint.Coord, pixel);
        int within = 5;
        return list.Pick(view, pixel, within);
    };
    EXPECT_EQ(pickedAt(hut), &hut);
    EXPECT_EQ(pickedAt(cache), &cache);

    TPointIG inName;  // the ford's stands on the other side
    view.cvar(bridge.Coord, inName);
    // At 25 pixels from the point, with a reach of 5, the hit can only come from the name and not
    // from the point itself.
    inName.x += 25;
    int within = 5;
    EXPECT_EQ(list.Pick(view, inName, within), &bridge);
    // Thirty pixels in one row through the bridge's name serve as its fingerprint: if they are
    // equal, it has not been painted over there.
    const auto rowOfName = [&] {
        std::vector<unsigned> pixels;
        for (int x = inName.x; x < inName.x + 30; x++) pixels.push_back(picture.GetPixel(x, inName.y).color);
        return pixels;
    };
    const std::vector<unsigned> name = rowOfName();
    ford.Pinta(view, true, true, TBaliza::Selected);  // over its name, wherever that is
    EXPECT_TRUE(rowOfName() == name);
    // The counterpart of the check above: the row does change when its own waypoint is painted as
    // selected, so the equality did not come from looking at the wrong pixels.
    bridge.Pinta(view, true, true, TBaliza::Selected);
    EXPECT_FALSE(rowOfName() == name);
    const std::vector<unsigned> once = rowOfName();
    bridge.SetSubString(TBaliza::Description, "Old bridge");  // isn't written below the name
    bridge.Pinta(view, true, true, TBaliza::Selected);
    EXPECT_TRUE(rowOfName() == once);

    Config->Balizas.Hide_Found_Geocaches = true;
    TValCampo found(0, "Found it", nullptr);
    ASSERT_TRUE(cache.Modifica_Campo_Global2(CAMPO_WaypointVisit, found, error)) << error.c_str();
    geocache_visits.Vacia();  // as at the next start
    // The visits in memory have just been emptied, so this holds only if the edit above was stored
    // elsewhere too.
    EXPECT_TRUE(cache.IsGeocacheFound());
    // The list is not painted again in between, so Pick itself has to leave out a waypoint that
    // has become hidden.
    EXPECT_EQ(pickedAt(cache), nullptr);
    view.EndPaint();
    // The visits are global, and this one must not reach the tests that follow.
    geocache_visits.Vacia();
    FontRender.Delete();
}

TEST_F(WaypointList, ANameGoesOnOnTheNextPage) {
    constexpr int kBeside = 100;  // pixels
    FontRender.Init();
    TDibIGrasterizable picture;
    picture.Crea(300, 100);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    TBalizas list;
    TRuta route;
    // With <= there is one waypoint more than kMostWithLabels, and the route gets as many points.
    for (size_t i = 0; i <= kMostWithLabels; i++) {  // they crowd the page before, not this one
        AddWaypoint(list, "Refreshments at the upper hut", 6, 45);
        route.Anyade_coord(Place(6, 45), "Refreshments at the upper hut");
    }
    list.TeModifique();
    route.Anyade_coord(Place(5.9, 45), "Start");
    const std::function<void(IDCcoord&)> paints[] = {[&](IDCcoord& dc) { list.Pinta_(dc, false, nullptr); },
                                                     [&](IDCcoord& dc) { route.Pinta_(dc, nullptr); }};
    for (const auto& [continued, paint] :
         {std::pair(false, paints[0]), {true, paints[0]}, {false, paints[1]}, {true, paints[1]}}) {
        IDC_VarnoGPS view;
        view.BeginPaint(picture);
        view.continued = continued;
        view.Set_Proyeccion(mercator);
        // The crowded place is put 100 pixels left of the picture's edge, so a symbol stays
        // outside and only a long name reaches in.
        view.Posiciona(Place(6, 45), {-kBeside, 50}, 0.1f, nullptr);
        view.Clear(TColoresIG::White);
        paint(view);
        int painted = 0;
        // The index runs row by row: 301 is x = 1, y = 1.
        for (int i = 0; i < 300 * 100; i++)
            painted += picture.GetPixel(i % 300, i / 300) != TColoresIG::White;
        // Ink is wanted only on a continued page; without that flag the same view must stay white.
        EXPECT_EQ(painted > 0, continued);
        view.EndPaint();
    }
    FontRender.Delete();
}

TEST_F(WaypointList, DotsLookTheSameWhileTheMapIsPushed) {
    constexpr int kWidth = 600, kHeight = 500;
    std::mt19937 random(3);
    TBalizas list;
    for (int i = 0; i < 9000; i++) {
        // The waypoints fill a square of one degree. The order of the two draws is up to the
        // compiler, so the layout may differ between builds, but only pictures of one run are
        // compared.
        TBaliza& waypoint = AddWaypoint(list, "w", 6 + random() % 10000 * 1e-4, 45 + random() % 10000 * 1e-4);
        // Every third dot is black and the others red, so where dots overlap, a different order of
        // painting shows as well.
        waypoint.SetTextColour(i % 3 ? TColoresIG::LtRed : TColoresIG::Black);
    }
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    IDC_VarnoGPS view;
    const auto paintedAt = [&](double lon, bool pushed) {
        TDibIGrasterizable picture;
        picture.Crea(kWidth, kHeight);
        view.BeginPaint(picture);
        view.Set_Proyeccion(mercator);
        view.Posiciona_Centro_y_Escala(Place(lon, 45.5), 0.005f);
        view.SetPanning(pushed);
        view.Clear(TColoresIG::White);
        list.Pinta_(view, false, nullptr);
        std::vector<unsigned> pixels;
        for (int i = 0; i < kWidth * kHeight; i++)
            pixels.push_back(picture.GetPixel(i % kWidth, i / kWidth).color);
        view.EndPaint();
        return pixels;
    };
    const auto here = paintedAt(6.5, false), there = paintedAt(6.6, false);
    // The two places must look different, or the equalities below would prove nothing.
    EXPECT_TRUE(here != there);
    EXPECT_TRUE(paintedAt(6.5, true) == here);
    EXPECT_TRUE(paintedAt(6.6, true) == there);
    // The first 500 go while the view has pictures from before, so anything kept for pushing the
    // map has to be renewed and not shown again.
    for (int i = 0; i < 500; i++) list.Elimina(0);
    const auto pushed = paintedAt(6.6, true);
    EXPECT_TRUE(pushed != there);
    EXPECT_TRUE(pushed == paintedAt(6.6, false));
}

// The pixels that a list paints on the left part of a view.
int InkOf(TBalizas& list, const TPuntoCoord& centre, float scale, int columns, int times = 1) {
    // Only the columns from 0 up to the given number are counted, out of a width of 600, so a
    // caller can leave out what stands further right.
    constexpr int kHeight = 500;
    TDibIGrasterizable picture;
    picture.Crea(600, kHeight);
    IDC_VarnoGPS view;
    view.BeginPaint(picture);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    view.Set_Proyeccion(mercator);
    view.Posiciona_Centro_y_Escala(centre, scale);
    // The picture is cleared once, before the loop, so that repeated paintings lie on top of each
    // other.
    view.Clear(TColoresIG::White);
    while (times--) list.Pinta_(view, false, nullptr);
    int ink = 0;
    for (int y = 0; y < kHeight; y++)
        for (int x = 0; x < columns; x++) ink += picture.GetPixel(x, y) != TColoresIG::White;
    view.EndPaint();
    return ink;
}

TEST_F(WaypointList, WaypointsWithoutSymbolsAreDotsWhereNamesHaveNoRoom) {
    TBalizas list;
    // This lays a grid of 20 by 10: waypoint 45 gets column 5 and row 2, thus 6.05 and 45.02.
    for (int i = 0; i < 200; i++)
        AddWaypoint(list, "w", 6 + i % 20 * 0.01, 45 + i / 20 * 0.01).Modo.Mostrar = ShowName;
    // Each waypoint is exactly one pixel: any letter would raise the count, and two dots on one
    // pixel would lower it.
    EXPECT_EQ(InkOf(list, Place(6.1, 45.05), 0.02f, 600), 200);
}

TEST_F(WaypointList, EachNameHasItsOwnLetters) {
    FontRender.Init();
    const auto inkOfFirst = [&](bool another) {
        TBalizas list;
        const auto add = [&](const char* name, double lon, int height) {
            // The waypoint owns the font; the reference is to its own pointer, just assigned.
            auto& font = AddWaypoint(list, name, lon, 45).Fuente = std::make_unique<TFontIG>();
            font->Create("Arial", height, 1, false);
        };
        add("Large", 6, 30);
        if (another) add("Small", 6.1, 8);
        // The centre of 6.05 falls in the middle of the 600 columns, so "Large" at 6 is counted
        // and "Small" at 6.1 is not. Ink that changes with the second waypoint means that its font
        // was used for the first.
        return InkOf(list, Place(6.05, 45), 0.03f, 300);
    };
    EXPECT_GT(inkOfFirst(false), 0);
    EXPECT_EQ(inkOfFirst(true), inkOfFirst(false));
    FontRender.Delete();
}

TEST_F(WaypointList, WaypointsOfOneNameOnOnePlaceShowItOnce) {
    FontRender.Init();
    TBalizas list;
    AddWaypoint(list, "Hut", 6, 45);
    // The second painting brings the same name to the same place again; if it were moved aside to
    // find room, there would be more ink.
    EXPECT_EQ(InkOf(list, Place(6, 45), 0.03f, 600, 2), InkOf(list, Place(6, 45), 0.03f, 600));
    FontRender.Delete();
}

TEST_F(WaypointList, SymbolsAreTranslatedBothWays) {
    EXPECT_STREQ(GarminIcons.MapSourceText("Lodgind"), "Lodging");
    // "Lodgind" is the spelling that the table knows, so correcting it here would break the
    // lookup. The search also takes no notice of capitals.
    EXPECT_STREQ(GarminIcons.Busca_StrIconMapsource("lodging"), "Lodgind");
    EXPECT_STREQ(GarminIcons.Busca_StrIconMapsource("Flag, Blue"), "Blue Flag");
    EXPECT_STREQ(GarminIcons.MapSourceText("Blue Flag"), "Flag, Blue");
    EXPECT_EQ(GarminIcons.Busca_StrIcon(GarminIcons.Busca_GarminID("Lodgind")), "Lodgind");
    // A number without a symbol becomes a name that contains it, so it is not lost.
    EXPECT_EQ(GarminIcons.Busca_StrIcon(54321), "_garminID54321");
    EXPECT_STREQ(GarminIcons.MapSourceText("my own"), "my own");
}

TEST_F(WaypointList, TakeOffSitesAreKeptButNeverOverADamagedFile) {
    DString name;
    // Each call uses a database of its own that is gone at the end of the line, so the next one
    // can only know the site from what was stored.
    TBasedatosDespegues().Anyade_Despegue(Place(1, 42), "Col");
    // 0.005 degrees of latitude are about 560 m and still belong to the site; the 0.02 below are
    // about 2.2 km and do not.
    EXPECT_TRUE(TBasedatosDespegues().Obten_Despegue(Place(1, 42.005), name));
    EXPECT_EQ(name, "Col");
    EXPECT_FALSE(TBasedatosDespegues().Obten_Despegue(Place(1, 42.02), name));

    const std::string damaged = Lee(appdata / "takeoffs.wpt") + "W  broken\r\n";
    PutFile(appdata / "takeoffs.wpt", damaged);
    TBasedatosDespegues().Anyade_Despegue(Place(2, 42), "Other");
    // The new site is given up for the sake of the file: writing back only what could be read
    // would drop the broken line.
    EXPECT_EQ(Lee(appdata / "takeoffs.wpt"), damaged);
}
