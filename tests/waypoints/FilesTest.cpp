// Waypoint files: nothing is lost on saving, and any input is survived.
#include "document/WithDocument.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "geo/positions/Distances.h"
#include "support/KillWriter.h"
#include "support/Mutations.h"
#include "waypoints/files/WaypointLines.h"

using testing::HasSubstr;
using testing::Not;

// The tests share two waypoints, one with its details filled in and one without an altitude, so
// that a format that drops or invents something shows it.
class WaypointFiles : public WithDocument {
protected:
    TBalizas list;

    void SetUp() override {
        WithDocument::SetUp();
        TBaliza& hut = AddWaypoint(list, "Old_hut ñ", -3.25, 40.5);
        // These texts hold what is hard on formats made of lines and commas: a comma in the
        // description and in the symbol, a line break, and a letter outside ASCII. A writer that
        // left them bare would shift the fields behind them.
        hut.SetAllSubStrings("Old_hut ñ", "Water, wood\nand beds", "Flag, Blue");
        hut.SetURL("https://example.org/hut");
        hut.Coord.alt = 1234;
        hut.Radio.Set(250);
        hut.SetTextColour(TColorIG(0, 128, 128));
        AddWaypoint(list, "No altitude", 179.9, -12).Coord.alt = TBaliza::kNoAltitude;
    }

    // A failed save is reported with EXPECT, as ASSERT cannot be used in a function that returns a
    // value. The test then goes on with whatever bytes stand in the file.
    std::string Saved(TBalizas& some, const char* name) {
        EXPECT_TRUE(some.GravateComo((raiz / name).c_str(), error)) << error.c_str();
        return Lee(raiz / name);
    }
    // The bytes are written to the file first, replacing what stood there, so a test can read back
    // what Saved returned, a changed form of it, or text of its own.
    bool Read(TBalizas& into, const char* name, const std::string& bytes) {
        PutFile(raiz / name, bytes);
        return into.Lee((raiz / name).c_str(), error);
    }
};

TEST_F(WaypointFiles, EachFormatGivesBackWhatItHolds) {
    // As string_view the names compare by their text further down, and data() still ends in a zero
    // because each views a whole literal.
    for (const std::string_view name : {"a.wpt", "a.bwpt", "a.gpx", "a.kml"}) {
        SCOPED_TRACE(name);
        TBalizas back;
        ASSERT_TRUE(Read(back, name.data(), Saved(list, name.data()))) << error.c_str();
        ASSERT_EQ(back.Numero(), 2);
        // The waypoint is looked up by name, so the test does not depend on the order in which a
        // format gives them back.
        const TBaliza& hut = back[back.Busca("Old_hut ñ")];
        EXPECT_LT(Distancia(hut.Coord, list[0].Coord), 0.1);
        EXPECT_EQ(hut.Coord.alt, 1234);
        for (const int text : {TBaliza::Description, TBaliza::Url})
            EXPECT_STREQ(hut.GetSubString(text), list[0].GetSubString(text));
        EXPECT_FALSE(back[back.Busca("No altitude")].HasAltitude());
        // For GPX and KML the comparison ends here; symbol, radius and colour are checked for the
        // two other formats alone.
        if (name == "a.gpx" || name == "a.kml") continue;
        EXPECT_STREQ(hut.GetSubString(TBaliza::Symbol), "Flag, Blue");
        EXPECT_EQ(hut.Radio.AsInt(), 250);
        // This checks both ways: .wpt must bring the colour back and .bwpt must not, which agrees
        // with the "styles" that the next test expects to be named as lost for .bwpt.
        EXPECT_EQ(hut.ColorTexto == list[0].ColorTexto, name == "a.wpt");
    }
}

TEST_F(WaypointFiles, TellWhatTheirFormatCannotHold) {
    for (const auto& [name, lost] : {std::pair("a.gpx", ""),
                                     {"a.wpt", ""},
                                     {"a.bwpt", "styles"},
                                     {"a.kml", "details of waypoints, styles"},
                                     {"a.upt", "small letters and accents, details of waypoints, styles"}})
        EXPECT_STREQ(LostInWaypointFile(list, name), lost) << name;
    // What KML holds is saved over what it has written, but not over what somebody has added to.
    for (TBaliza& waypoint : list) waypoint.Radio.Set(0), waypoint.SetTextColour(TBaliza().TextColour());
    // With radius, colour and symbol cleared, nothing is left that KML cannot hold, so the answers
    // below depend on the file that is already there and not on the waypoints.
    list[0].SetSubString(TBaliza::Symbol, "");
    for (const char* name : {"b.kml", "b.kmz"}) {
        Saved(list, name);
        // The list now bears the name of the file it was saved to, which makes this a save over
        // its own file.
        list.nombre = (raiz / name).c_str();
        list[1].Temps = 1.5e9;  // made just now
        EXPECT_STREQ(LostInWaypointFile(list, list.nombre), "") << name;
    }
    // The added comment leaves the waypoints as they were, so only a look at the file itself can
    // tell that saving would drop something.
    PutFile(raiz / "b.kml", "<!-- theirs -->" + Lee(raiz / "b.kml"));
    list.nombre = (raiz / "b.kml").c_str();
    EXPECT_STREQ(LostInWaypointFile(list, list.nombre), "parts of the file that this program doesn't read");
}

TEST_F(WaypointFiles, ALinkToAHostGetsItsScheme) {
    TBaliza hut;
    // A map keyed by const char* sorts by address and not by text, so the cases run in no fixed
    // order and none may rely on the one before. The waypoint is reused, so each link also has to
    // replace the last, even with an empty one.
    for (const auto& [typed, kept] :
         std::map<const char*, const char*>{{"", ""},
                                            {"example.org/hut", "http://example.org/hut"},
                                            {"example.org:8080/hut", "http://example.org:8080/hut"},
                                            {"HTTPS://example.org", "HTTPS://example.org"},
                                            {"file:///tmp/x.vgs", "file:///tmp/x.vgs"},
                                            {"/home/me/hut.html", "file:///home/me/hut.html"},
                                            {"www.example.org/hut.html", "http://www.example.org/hut.html"},
                                            {"hut.html", "hut.html"},
                                            {"photos/My%20Hut.JPG", "photos/My%20Hut.JPG"},
                                            {"../huts#way", "../huts#way"},
                                            {"mailto:hut@example.org", "mailto:hut@example.org"}}) {
        hut.SetURL(typed);
        EXPECT_STREQ(hut.GetURL(), kept);
    }
}

TEST_F(WaypointFiles, AGeocacheStaysWholeThroughWptAndGpx) {
    TBalizas caches, again;
    ASSERT_TRUE(Read(caches, "caches.gpx",
                     R"(<gpx version="1.0" xmlns:groundspeak="http://www.groundspeak.com/cache/1/0">
<wpt lat="45" lon="6"><name>GC1</name><cmt>short</cmt><desc>long</desc><type>Geocache|Multi</type>
<groundspeak:cache><groundspeak:name>Oak</groundspeak:name>
<groundspeak:encoded_hints>Under &amp; behind</groundspeak:encoded_hints></groundspeak:cache></wpt></gpx>)"));
    EXPECT_TRUE(caches.IsGeoCache());
    TValCampo name(0, "Elm", nullptr);  // it shows the title, and would take the code's place
    EXPECT_FALSE(caches[0].Modifica_Campo_Global2(CAMPO_WaypointName, name, error));
    EXPECT_STREQ(caches[0].nombre, "GC1");
    const std::string gpx = Saved(caches, "saved.gpx");
    for (const char* piece :
         {"<cmt>short", "<desc>long", "<type>Geocache|Multi",
          "xmlns:groundspeak=\"http://www.groundspeak.com/cache/1/0\"", "Under &amp; behind"})
        EXPECT_THAT(gpx, HasSubstr(piece));

    // The radius is set after the GPX was read, so that the .wpt has to carry both a detail of its
    // own and the geocache's part.
    caches[0].Radio.Set(30);
    ASSERT_TRUE(Read(again, "caches.wpt", Saved(caches, "caches.wpt"))) << error.c_str();
    EXPECT_EQ(again[0].Radio.AsInt(), 30);
    // Whether the .wpt kept the hint is seen by writing GPX from it once more. The ampersand must
    // be escaped exactly once; a second time would give &amp;amp; and fail.
    EXPECT_THAT(Saved(again, "again.gpx"), HasSubstr("Under &amp; behind"));
}

TEST_F(WaypointFiles, ARouteKeepsItsNameWhateverItsFileIsCalled) {
    TRuta route, again;
    // The dots in the name are the point: code that took it for a file name and cut off its ending
    // would leave "Route no. 1 to St".
    PutFile(raiz / "one.rte",
            "G  WGS 84\r\nU  1\r\nR  255,Route no. 1 to St. Anton,3,7\r\n"
            "W  A A 45ºN 6ºE 01-JAN-70 00:00:00 -9999 \r\n");
    ASSERT_TRUE(route.Lee((raiz / "one.rte").c_str(), error, nullptr)) << error.c_str();
    for (const char* name : {"two.rte", "three.gpx", "four.rte"}) {
        TRuta next;
        ASSERT_TRUE(route.GravateComo((raiz / name).c_str(), error)) << error.c_str();
        EXPECT_THAT(Lee(raiz / name), HasSubstr("Route no. 1 to St. Anton"));
        ASSERT_TRUE(next.Lee((raiz / name).c_str(), error, nullptr)) << error.c_str();
        // Each file is written from what the last one gave back, so a name lost on reading
        // three.gpx is missed in four.rte.
        route = next;
    }
}

TEST_F(WaypointFiles, PhotosSurviveSavingTwiceAndMoving) {
    // Both photos are called view.jpg, so a writer that tells them apart by file name alone would
    // give one waypoint the other's picture.
    PutFile(raiz / "one/view.jpg", "first"), PutFile(raiz / "two/view.jpg", "second");
    PutFile(raiz / "main.data", "a stranger's");
    list[0].CreateContenedor()->Anyade_Archivo((raiz / "one/view.jpg").c_str(), "", TipoCont_Foto);
    list[1].CreateContenedor()->Anyade_Archivo((raiz / "two/view.jpg").c_str(), "", TipoCont_Foto);
    TBalizas opened, moved;
    ASSERT_TRUE(Read(opened, "photos.bwpt", Saved(list, "photos.bwpt")));
    // The second save goes over the very file that the list was read from, so the photos must be
    // carried across before the old contents are gone.
    const std::string twice = Saved(opened, "photos.bwpt");
    // With the originals and the saved file removed, the photos can only come from the bytes held
    // in twice.
    for (const char* gone : {"one", "two", "photos.bwpt"}) std::filesystem::remove_all(raiz / gone);

    ASSERT_TRUE(Read(moved, "elsewhere/photos.bwpt", twice)) << error.c_str();
    for (const auto& [name, bytes] : {std::pair("Old_hut ñ", "first"), {"No altitude", "second"}}) {
        TFicheroZKV photo;
        DString line;
        ASSERT_TRUE(
            photo.Abre(moved[moved.Busca(name)].Contenedor->Busca_Tipo(TipoCont_Foto), TFicheroZKV::MF_Read));
        photo.get_linea_CR(line);
        EXPECT_EQ(line, bytes);
    }
    EXPECT_EQ(Lee(raiz / "main.data"), "a stranger's");
}

TEST_F(WaypointFiles, ForeignFormatsAreRead) {
    // In .wpt and .mrk the é of the name is the single byte E9, in .loc it is UTF-8; all three
    // names have to come out alike as UTF-8.
    const std::pair<const char*, const char*> files[] = {
        // one counts its longitudes round the world
        {"ozi.wpt",
         "OziExplorer Waypoint File Version 1.1\nWGS 84\nReserved 2\nReserved 3\n"
         "1,Caf\xE9,45.5,6.25,,0,1,3,0,65535,,0,0,0,-777,0,0\n"},
        {"cache.loc",
         R"(<loc><waypoint><name id="Café">Oak
</name><coord lat="45.5" lon="-353.75"/></waypoint></loc>)"},
        {"marks.mrk", "G  WGS 84\r\nU  1\r\nW  Caf\xE9 A 45.5ºN 6.25ºE 01-JAN-70 00:00:00 -9999 \r\n"},
    };
    for (const auto& [name, bytes] : files) {
        TBalizas read;
        ASSERT_TRUE(Read(read, name, bytes)) << name << error.c_str();
        ASSERT_EQ(read.Numero(), 1) << name;
        EXPECT_STREQ(read[0].nombre.c_str(), "Café");
        // The name in the .loc ends with a line break before its closing tag, which must not get
        // into the description.
        EXPECT_THAT(read[0].GetSubString(TBaliza::Description), Not(HasSubstr("\n")));
        // The longitude of the .loc is brought back into range by a full turn: -353.75 + 360 =
        // 6.25.
        EXPECT_LT(Distancia(read[0].Coord, Place(6.25, 45.5)), 0.1);
        // A reader may give 0 or no altitude at all, but -777 or -9999 taken for a height would
        // fail.
        EXPECT_TRUE(read[0].Coord.alt == 0 || !read[0].HasAltitude());
        EXPECT_FALSE(read[0].Fuente);  // a size of 0 is the usual one
        EXPECT_TRUE(read.bits.nuevo);  // saving asks for a name
        // Who saves it over itself is told first that more stands there.
        EXPECT_TRUE(read.Get_Nom_Guardar_Como().es_extension(read.readFromOzi ? "gpx" : "wpt"));
    }
}

TEST_F(WaypointFiles, ALinkIsAnAddressWhateverFileItComesFrom) {
    const DString own = "$(VarnoGPSData)/web/friends.hvgs?VarnoScript.Exit()";
    // The link is set as plain text and not through SetURL, which can put a scheme before it.
    list[0].SetSubString(TBaliza::Url, own);
    for (const auto& [name, bytes] :
         {std::pair<const char*, std::string>("own.bwpt", Saved(list, "own.bwpt")),
          {"own.loc", std::string("<loc><waypoint><coord lat='45' lon='6'/><link>") + own.c_str() +
                          "</link></waypoint></loc>"}}) {
        TBalizas read;
        ASSERT_TRUE(Read(read, name, bytes)) << error.c_str();
        bool found = false;
        // The .bwpt holds two waypoints and only one has this link, so one match in the list is
        // enough.
        for (const TBaliza& w : read) found |= w.GetURL() == std::string("http://") + own.c_str();
        EXPECT_TRUE(found) << name;
    }
}

TEST_F(WaypointFiles, BadLinesAreSkippedWithTheirStyleAndTold) {
    TBalizas read;
    // The appended "w" line is the style of the broken waypoint before it. Were only the "W" line
    // dropped, its 900 would go to the last good waypoint, whose radius must stay 0.
    ASSERT_TRUE(
        Read(read, "bad.wpt", Saved(list, "bad.wpt") + "W  broken\r\nw Skull,0,-1.0,0,0,0,39,,900\r\n"));
    ASSERT_EQ(read.Numero(), 2);
    EXPECT_EQ(read[read.Busca("No altitude")].Radio.AsInt(), 0);
    // Reading succeeds and still leaves a message, so success does not mean that error is empty.
    EXPECT_THAT(error.c_str(), HasSubstr("1"));
    // With this set, saving asks for a name, which keeps the skipped lines from being overwritten
    // unasked.
    EXPECT_TRUE(read.bits.nuevo);
}

TEST_F(WaypointFiles, OtherProgramsGetTheNameOfASymbolWithoutItsPack) {
    // One symbol lies within a pack and one is a picture of its own: the first is told as "right",
    // and the second must not appear as a path.
    list[0].SetSubString(TBaliza::Symbol, "/home/me/navigation.zip/right");
    list[1].SetSubString(TBaliza::Symbol, "/home/me/own.png");
    const std::string gpx = Saved(list, "named.gpx");
    EXPECT_THAT(gpx, testing::AllOf(HasSubstr("<sym>right</sym>"), Not(HasSubstr("navigation.zip")),
                                    Not(HasSubstr("<sym>/"))));
}

TEST_F(WaypointFiles, APictureForASymbolIsFoundAgainButNotTold) {
    // The pictures have a comma in the name, lie beside the GPX, or lie within an archive. Each is
    // tried with the default colour too, so that finding it again does not hang on a colour having
    // been set.
    for (const std::string& picture : {std::string("/home/me/own, big.png"), (raiz / "own.png").string(),
                                       (raiz / "a.kmz!/own.png").string()})
        for (const TColorIG colour : {TBaliza().TextColour(), TColorIG(0, 128, 128)}) {
            list[0].SetSubString(TBaliza::Symbol, picture.c_str());
            list[0].SetTextColour(colour);
            const std::string gpx = Saved(list, "own.gpx");
            EXPECT_THAT(gpx, testing::AllOf(Not(HasSubstr("<sym>/")), Not(HasSubstr(raiz.string()))));
            TBalizas back;
            ASSERT_TRUE(Read(back, "own.gpx", gpx)) << error.c_str();
            EXPECT_EQ(back[back.Busca("Old_hut ñ")].GetSubString(TBaliza::Symbol), picture);
        }
}

TEST_F(WaypointFiles, AFailedSaveLeavesTheFileAndTheName) {
    for (const char* name : {"full.wpt", "full.bwpt", "full.gpx", "full.upt"}) {
        PutFile(raiz / name, "old");
        list.nombre = "mine.wpt";
        {
            // The inner block ends the full disk before the checks, so that only the save runs
            // short of room.
            const FullDisk full(20);
            EXPECT_FALSE(list.GravateComo((raiz / name).c_str(), error)) << name;
        }
        // The old bytes must be whole, which rules out emptying the target before the new contents
        // are complete.
        EXPECT_EQ(Lee(raiz / name), "old");
        EXPECT_STREQ(list.nombre.c_str(), "mine.wpt");
    }
}

TEST_F(WaypointFiles, DamagedFilesAreSurvived) {
    // What Lee returns is ignored, since a damaged file may be read or refused; the test only asks
    // that no read brings the program down. Each file gets a new list, so nothing carries over
    // from the one before.
    for (const char* name : {"m.wpt", "m.bwpt", "m.gpx", "m.upt"})
        ForEachMutatedFile(name, Saved(list, name), 150,
                           [&](const TStringNomFitx& file) { TBalizas().Lee(file, error); });
}
