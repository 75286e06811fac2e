// GPX files of other programs that are changed in one place and saved over themselves.
#include <gmock/gmock.h>

#include <regex>

#include "WithDocument.h"
#include "elements/attachments/TContenedor.h"
#include "support/EveryElement.h"
#include "waypoints/routes/TRuta.h"

using testing::HasSubstr;

namespace {

// Each test writes a GPX file with PutFile, opens it, changes something, saves it and looks at the
// result on disk. Passes of a loop end with DeleteElement, because the next pass writes and opens
// the same path again.
class KeptGpx : public WithDocument {
protected:
    const Path file = raiz / "trip.gpx";

    // Throws with the reader's own message if nothing could be opened, so callers can bind the
    // reference without a check. Where they use dynamic_cast on it, an element of the wrong kind
    // throws std::bad_cast; the static_cast to TRuta further down isn't checked.
    TElementoGPS& OpenFile(const Path& name) {
        TElementoGPS* const e = document->Abrir_Perfil_xml(name.c_str(), error, nullptr);
        if (!e) throw std::runtime_error(error.c_str());
        return *e;
    }
};

TEST_F(KeptGpx, HoldsAllThatItHeldBesideTheNameThatWasChanged) {
    constexpr double kCarPark = 41.003, kHut = 41.005, kPeak = 41.006;  // which lose no digit
    for (const bool version10 : {false, true}) {
        EveryElement every(version10);
        const auto points = [&](const char* tag) {
            return every.Point(tag, kCarPark) + every.Point(tag, kHut) + every.Point(tag, kPeak);
        };
        // Hut comes first here, though the track and the route reach the car park first (41.003
        // before 41.005). A writer that lists waypoints in the order of the way would change the
        // file and fail the comparison.
        const std::string waypoints =
            every.Point("wpt", kHut, "Hut") + every.Point("wpt", kCarPark, "Car park");
        // The stops bear the same names and places as the waypoints, so Hut stands in two lists of
        // that file and has to be renamed in both.
        const std::string stops = every.Point("rtept", kCarPark, "Car park", "cmt desc link sym type") +
                                  every.Point("rtept", kHut, "Hut", "cmt desc link sym type ele time");
        const auto track = [&] {
            return every.Line("trk", every.Segment(points("trkpt")) + every.Segment(points("trkpt")));
        };
        const auto route = [&] { return every.Line("rte", points("rtept")); };
        for (const auto& [what, body] : std::vector<std::pair<const char*, std::string>>{
                 {"all", waypoints + every.Point("wpt", kCarPark) + route() + route() + track() + track()},
                 {"waypoints", waypoints},
                 {"a track with waypoints", waypoints + track()},
                 {"a route with its stops", waypoints + every.Line("rte", stops)}}) {
            SCOPED_TRACE(std::string(what) + (version10 ? ", 1.0" : ", 1.1"));
            PutFile(file, every.Document(body));
            // Taken before opening, as the save goes over this same file and nothing else keeps
            // the old content.
            const std::string before = CanonicalXml(file);
            TElementoGPS& opened = OpenFile(file);
            VectorP<TElementoGPS> all(10, 10, false);
            // A set gives its children, anything else goes into the list by itself, so the loop
            // below serves both. The casts to void give the two branches of the conditional one
            // type.
            opened.Tipo() == OBJ_ElementSet ? void(opened.ObtenHijos_Adv(all, nullptr))
                                            : void(all.Anyade(opened));
            // The cast isn't checked: it relies on waypoint lists, routes and tracks all being
            // TBalizasBase. The name is assigned directly, so TeModifique is called beside it.
            for (TElementoGPS& e : all)
                for (TBaliza& waypoint : static_cast<TBalizasBase&>(e))
                    if (waypoint.nombre == "Hut") waypoint.nombre = "Shelter", waypoint.TeModifique();
            EXPECT_TRUE(ElemsIO.Guarda_Elemento(opened));
            // The brackets in the pattern limit it to whole texts: an element that holds just Hut
            // is changed, while a longer text with Hut in it would stay. Any other difference is
            // something that the save lost, added or moved.
            EXPECT_EQ(CanonicalXml(file), std::regex_replace(before, std::regex(">Hut<"), ">Shelter<"));
            EXPECT_THAT(messages, testing::IsEmpty());
            opened.DeleteElement(&opened, 1);
        }
    }
}

TEST_F(KeptGpx, HoldsDatesBefore1970) {
    const std::string track =
        "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='41.01' lon='2'/></trkseg></trk>";
    // The first pass has the two waypoints alone. The second adds a track whose points lie exactly
    // on them and have no time, so the dates must also last where waypoints and track points meet.
    for (const std::string& more : {std::string(), track}) {
        // One date has a time of day and the other has none. Both are looked for in exactly this
        // form, so 1891-05-01 mustn't come back with midnight added.
        PutFile(file,
                "<gpx><wpt lat='41' lon='2'><time>1944-11-02T12:00:00Z</time><name>Camp</name></wpt>"
                "<wpt lat='41.01' lon='2'><time>1891-05-01</time><name>Pier</name></wpt>" +
                    more + "</gpx>");
        auto& opened = dynamic_cast<TBalizasBase&>(OpenFile(file));
        // Nothing is edited. The mark alone makes it a changed element, and the file is then
        // written from what was read.
        opened.TeModifique();
        EXPECT_TRUE(ElemsIO.Guarda_Elemento(opened));
        const std::string saved = Lee(file);
        for (const char* date : {"<time>1944-11-02T12:00:00Z</time>", "<time>1891-05-01</time>"})
            EXPECT_THAT(saved, HasSubstr(date));
        opened.DeleteElement(&opened, 1);
    }
}

// The hut lies at 41.0031, which is 0.0001 degrees or some 11 m from the first track point at
// 41.003, and is tied to that point on opening. The table says where the saved file must list it:
// still at 41.0031 if no position changed, else at the new place.
TEST_F(KeptGpx, ListsAWaypointWhereItsPointHasGone) {
    using Change = std::function<void(TVolGPS&)>;
    for (const auto& [what, change, listed] : std::vector<std::tuple<const char*, Change, const char*>>{
             {"another title", [](TVolGPS& track) { track.TeModifique(); }, "41.0031000"},
             {"another day",
              [](TVolGPS& track) {
                  // No shift in position and 86400 seconds, one day, in time: the waypoint keeps
                  // its own latitude and doesn't take the 41.003 of its point.
                  track.Desplaza_Todo({0, 0}, 0, 0, 86400);
              },
              "41.0031000"},
             {"along the track",
              [](TVolGPS& track) {
                  // A copy of the second point's place. The waypoint goes there from point 0 and
                  // is listed at exactly 41.005, without the offset of 0.0001 that it had before.
                  TPuntoCoord to = track.puntos[1].Coord;
                  EXPECT_TRUE(track.Desplaza_a(to, 0, DESPL_Normal));
              },
              "41.0050000"},
             {"off the track",
              [](TVolGPS& track) {
                  // Here the waypoint itself is moved, to 0.0011 degrees beyond the last point, so
                  // it is listed at the given place and not at that of a track point.
                  TPuntoCoord to(TPuntoGrados(2, 41.0071));
                  EXPECT_TRUE(track.puntos[0].Baliza()->Desplaza_a(to));
              },
              "41.0071000"},
             {"with its point", [](TVolGPS& track) { track.puntos[0].Set_Pos(track.puntos[2].Coord); },
              "41.0060000"}}) {
        SCOPED_TRACE(what);
        PutFile(file,
                "<gpx><wpt lat='41.0031' lon='2'><name>Hut</name></wpt><trk><trkseg>"
                "<trkpt lat='41.003' lon='2'><time>2024-03-05T08:00:00Z</time></trkpt>"
                "<trkpt lat='41.005' lon='2'><time>2024-03-05T08:10:00Z</time></trkpt>"
                "<trkpt lat='41.006' lon='2'><time>2024-03-05T08:20:00Z</time></trkpt></trkseg></trk></gpx>");
        auto& track = dynamic_cast<TVolGPS&>(OpenFile(file));
        // One of the changes uses puntos[0].Baliza() without a check, so the waypoint must be on
        // point 0 before it runs.
        ASSERT_TRUE(track.RetoraBalizaPunto(0));
        change(track);
        track.TeModifique();
        EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
        // The input has single quotes and the saved text double ones with seven decimals, so an
        // untouched file can't match.
        EXPECT_THAT(Lee(file), HasSubstr(std::string("<wpt lat=\"") + listed + "\""));
        track.DeleteElement(&track, 1);
    }
}

TEST_F(KeptGpx, ListsAWaypointThatTheUserBringsToATrackButNotItsNotes) {
    PutFile(file,
            "<gpx><trk><trkseg><trkpt lat='41.003' lon='2'><cmt>Turn left</cmt></trkpt>"
            "<trkpt lat='41.005' lon='2'/><trkpt lat='41.006' lon='2'/></trkseg></trk></gpx>");
    auto& track = dynamic_cast<TVolGPS&>(OpenFile(file));
    const auto bring = [&](const char* name, double latitude, TElementoGPS* from) {
        // The unique_ptr frees the waypoint if the insertion fails, since ASSERT_TRUE then leaves
        // the lambda early. After a success the track keeps the waypoint, so it is released and
        // not deleted here.
        auto waypoint = std::make_unique<TBaliza>();
        waypoint->SetSubString(TBaliza::Name, name);
        waypoint->Coord = TPuntoCoord(TPuntoGrados(2, latitude));
        // The parent tells where the waypoint comes from, and the saved form follows from it:
        // without one it is listed as a waypoint at 41.0051, with the track itself as parent it
        // becomes the comment of the point at 41.006.
        waypoint->padre = from;
        TParamsInsertaHijo where;
        ASSERT_TRUE(track.Inserta_Hijo(*waypoint, where, error));
        waypoint.release();
    };
    bring("Bus stop", 41.0051, nullptr);
    bring("Undone", 41.006, &track);
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    const std::string saved = Lee(file);
    for (const char* part :
         {"<wpt lat=\"41.0051000\"", "<name>Bus stop</name>", "<cmt>Turn left</cmt>", "<cmt>Undone</cmt>"})
        EXPECT_THAT(saved, HasSubstr(part));

    // At 41.0071 the track has no point, so the text can't be a point's comment any more. It turns
    // into a listed waypoint with the text as its name.
    TPuntoCoord beside(TPuntoGrados(2, 41.0071));
    ASSERT_TRUE(track.puntos[2].Baliza()->Desplaza_a(beside));
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    EXPECT_THAT(Lee(file), testing::AllOf(HasSubstr("<wpt lat=\"41.0071"), HasSubstr("<name>Undone</name>")));
    track.DeleteElement(&track, 1);
}

TEST_F(KeptGpx, ReturnsEachWaypointOfAWayThereAndBackToItsPoint) {
    for (const bool timed : {false, true}) {
        SCOPED_TRACE(timed);
        const auto at = [&](const char* tag, const char* latitude, int hour, const char* more = "") {
            // There is room for one digit after T0, so hour has to stay below 10.
            const std::string time = "<time>2024-03-05T0" + std::to_string(hour) + ":00:00.25Z</time>";
            return std::string("<") + tag + " lat='" + latitude + "' lon='2'>" + (timed ? time : "") + more +
                   "</" + tag + ">";
        };
        // The way passes 41.01 twice, at points 1 and 3, so position alone can't tell which
        // waypoint belongs where. Without times the order in the file decides, Up before Down.
        // With times Down is listed first, and the hours 1 and 3 have to put them right.
        const std::string up = at("wpt", "41.01", 1, "<name>Up</name>"),
                          down = at("wpt", "41.01", 3, "<name>Down</name>");
        PutFile(file, "<gpx>" + (timed ? down + up : up + down) + "<trk><trkseg>" + at("trkpt", "41", 0) +
                          at("trkpt", "41.01", 1) + at("trkpt", "41.02", 2) + at("trkpt", "41.01", 3) +
                          at("trkpt", "41", 4) + "</trkseg></trk></gpx>");
        auto& track = dynamic_cast<TVolGPS&>(OpenFile(file));
        ASSERT_TRUE(track.RetoraBalizaPunto(1) && track.RetoraBalizaPunto(3));
        EXPECT_STREQ(track.RetoraBalizaPunto(1)->nombre, "Up");
        EXPECT_STREQ(track.RetoraBalizaPunto(3)->nombre, "Down");

        // Takes Up away. Down is then the only waypoint at 41.01, and after reopening it must
        // still be on point 3 and not on point 1, which by position would fit as well.
        track.puntos[1].QuitaContenedor();
        EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
        track.DeleteElement(&track, 1);
        auto& again = dynamic_cast<TVolGPS&>(OpenFile(file));
        EXPECT_FALSE(again.RetoraBalizaPunto(1));
        EXPECT_TRUE(again.RetoraBalizaPunto(3));
        again.DeleteElement(&again, 1);
    }
}

TEST_F(KeptGpx, HasTheWayBetweenStopsThatStayedWhereTheyWere) {
    std::string stops;
    // Stop n carries the road point n.5, which lies on the way to stop n + 1.
    for (const std::string at : {"1", "2", "3", "4"})
        stops += "<rtept lat='41' lon='" + at + "'><name>" + at +
                 "</name><extensions><gpxx:RoutePointExtension><gpxx:Subclass>0</gpxx:Subclass>" +
                 "<gpxx:rpt lat='41' lon='" + at + ".5'/></gpxx:RoutePointExtension></extensions></rtept>";
    // The digits name the stops whose road points must remain. These go when either end of their
    // leg changes: moving stop 3 spoils 2.5 and 3.5, so 1 and 4 remain; removing stop 2 keeps 3
    // and 4; with stop 1 put at the end, 4.5 goes too, because stop 4 now has a follower.
    const std::pair<std::function<void(TRuta&)>, const char*> cases[] = {
        {[](TRuta& route) { route[1].nombre = "Fuel"; }, "1234"},
        {[](TRuta& route) { route[2].Coord.lat += 1000; }, "14"},
        {[](TRuta& route) { route.Elimina(1); }, "34"},
        {[](TRuta& route) { route.Desplaza_Orden_hijo(&route[0], 3); }, "23"}};
    for (const auto& [change, ways] : cases) {
        PutFile(file, "<gpx xmlns:gpxx='http://www.garmin.com/xmlschemas/GpxExtensions/v3'><rte>" + stops +
                          "</rte></gpx>");
        auto& route = static_cast<TRuta&>(OpenFile(file));
        change(route);
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo(file.c_str(), route));
        const std::string saved = Lee(file);
        std::string left;
        // Looks only for the start of the longitude, such as 2.5, whatever decimals follow.
        for (const char at : std::string("1234"))
            if (saved.find(std::string("lon=\"") + at + ".5") != saved.npos) left += at;
        EXPECT_EQ(left, ways);
        route.DeleteElement(&route, 1);
    }
}

TEST_F(KeptGpx, NamesAttachedFilesFromItsOwnFolder) {
    const Path folder = raiz / "walks", moved = raiz / "moved";
    PutFile(folder / "photos/hut.jpg", "");
    PutFile(raiz / "up.jpg", "");
    const std::string points = "<trkseg><trkpt lat='41' lon='2'/><trkpt lat='41.1' lon='2'/></trkseg></trk>";
    for (const char* content : {"<wpt lat='41' lon='2'/>", "<rte><rtept lat='41' lon='2'/></rte>", "<trk>"}) {
        // Only the track is left open in the list above. Its first letter, t, tells it from the
        // other two, and the points then close it.
        PutFile(folder / "a.gpx",
                std::string("<gpx>") + content + (content[1] == 't' ? points : "") + "</gpx>");
        TElementoGPS& opened = OpenFile(folder / "a.gpx");
        // The files are attached to the track itself, but in a waypoint list or a route to its
        // first child.
        TElementoGPS& owner = opened.Tipo() == OBJ_Track ? opened : *opened.ElemN(0);
        for (const Path& attached : {folder / "photos/hut.jpg", raiz / "up.jpg"})
            owner.CreateContenedor(nullptr)->Anyade_Archivo(attached.c_str(), "", TipoCont_Default);
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo((folder / "a.gpx").c_str(), opened));
        const std::string saved = Lee(folder / "a.gpx");
        // What lies below the folder of the GPX file is written relative to it, the file outside
        // with its full path.
        EXPECT_THAT(saved, HasSubstr("a photos/hut.jpg,0"));
        EXPECT_THAT(saved, HasSubstr("a " + (raiz / "up.jpg").string() + ",0"));
        opened.DeleteElement(&opened, 1);

        // With the whole folder moved, the relative name must lead to the new place. The folder is
        // moved back at the end, as the next pass writes its file and expects the photo under the
        // old path.
        std::filesystem::rename(folder, moved);
        TElementoGPS& again = OpenFile(moved / "a.gpx");
        TElementoGPS& heir = again.Tipo() == OBJ_Track ? again : *again.ElemN(0);
        EXPECT_STREQ(heir.GetContenedor(-1)->fitxers[0].nombre, (moved / "photos/hut.jpg").c_str());
        again.DeleteElement(&again, 1);
        std::filesystem::rename(moved, folder);
    }
}

}  // namespace
