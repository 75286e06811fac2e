/*
 * Runs script texts against an open view and document, then compares what they give, what the
 * document holds and which files are written. X yields what the script leaves in x, Run yields
 * what it echoes, and both give an error as text that begins with '!'. Script variables outlive a
 * Run, so later calls in a test go on with objects made by earlier ones.
 */
#include <fstream>

#include "drawing/imagefiles/TDibIGformat.h"
#include "geo/positions/Distances.h"
#include "support/Output.h"
#include "view/PanelNews.h"
#include "view/script/WithScripts.h"

namespace {

using BuiltIns = WithScripts;
using Cases = std::vector<std::pair<std::string, std::string>>;
using testing::HasSubstr;

// Inserting into a temporary stream gives back the stringstream itself, which is why str() can
// follow. A file that is absent or empty yields an empty text.
std::string Contents(const std::filesystem::path& file) {
    return (std::stringstream() << std::ifstream(file).rdbuf()).str();
}

TEST_F(BuiltIns, TextsArraysAndRectangles) {
    // SubString takes first and last index, both included and cut to the text: -3 to 1 gives "ab",
    // 3 to 2 nothing, 4 to 99 "ef". The split parts sort as "", "A", "b", so b[1] is "A" of 3, and
    // they survive a = 0 because b still holds the array. Assigning a TCoord shares it as well: p
    // sees the 41 set through q. RoundInt takes halves away from zero.
    for (const auto& [script, value] :
         Cases{{"s = '/a.b/track.gpx'; x = s.FileNameNoEx() + s.FileNameChangeExt('kml')",
                "track/a.b/track.kml"},
               {"x = 'banana'; x.Replace('a', 'aa'); x.A_Mayusculas()", "BAANAANAA"},
               {"s = 'abcdef'; x = s.SubString(-3, 1) + s.SubString(3, 2) + s.SubString(4, 99)", "abef"},
               {"s = 'abc'; x = s.Md5()", "900150983CD24FB0D6963F7D28E17F72"},
               {"s = 5; x = s.strlen()", "!Object should be a string"},
               {"a = VarnoGPS.Split('b,,A,', ','); a.Sort(); b = a; a = 0; x = b[1]; x << b.Count()", "A3"},
               {"a = VarnoGPS.new('TArray'); a.SetValues(1, 2); x = a[2]", "!Integer out of range"},
               {"p = VarnoGPS.new('TCoord'); q = p; q.lat = 41; q.lon = 2; x = VarnoScript.RoundInt(p.lat * "
                "1000)",
                "41000"},
               {"r = VarnoGPS.QuadTreeStr_to_Rect('1'); r.Increase(VarnoGPS.QuadTreeStr_to_Rect('3'));"
                "x = r.Height() / r.Width()",
                "2"},
               {"x = VarnoScript.RoundInt(-2.5)", "-3"},
               {"VarnoScript.RequiredVersion(7.53)",
                "!This VarnoScript is designed for a newer version or VarnoGPS"},
               {"VarnoGPS.CopyToPocketPC()", "!CopyToPocketPC is not available in this program"}})
        EXPECT_EQ(X(script), value) << script;
}

TEST_F(BuiltIns, AnUnknownSettingIsNotWritten) {
    EXPECT_EQ(
        X("VarnoGPS.Config.Tracks.HTML_Print_Template = 'a'; x = VarnoGPS.Config.Tracks.HTML_Print_Template"),
        "a");
    EXPECT_EQ(Run("VarnoGPS.Config.Tracks.Nonsense = 1;"), "!Error In Config");
    // The settings are flushed before the file is read, so that a wrongly accepted name would show
    // up in it.
    Config->Flush();
    EXPECT_THAT(Contents(Config->File().c_str()), testing::Not(HasSubstr("Nonsense")));
}

// cs2cs: 430000 4580000 of UTM 31 on ED50 is 2.16189 E, 41.36662 N on WGS 84, to some metres.
TEST_F(BuiltIns, WaypointsAreMadeInTheScriptsDatum) {
    // The script's own projection must not leak into the program, so the datum is compared again
    // once the script has ended.
    const int internal = Config->Coordenadas.Datum;
    EXPECT_EQ(X("VarnoScript.SetProjection('0,UTM,31,N', 'European 1950');"
                "f = VarnoGPS.CreateWpts(); w = f.CreateWpt(); w.shortname = 'A'; w.SetCoord_UTM('31T', "
                "430000, 4580000);"
                "v = f.CreateWpt(); v.Coord.x = 430000; v.Coord.y = 4580100; f.AllChilds.symbol = 'Flag';"
                "x = f[0].shortname; x << VarnoScript.RoundInt(v.Coord.y) - VarnoScript.RoundInt(w.Coord.y)"),
              "A100");
    EXPECT_EQ(Config->Coordenadas.Datum, internal);
    TElementoGPS& file = *document->Balizas().ElemN(0);
    EXPECT_TRUE(file.Modificado());
    // Reading the ED50 numbers as if they were WGS 84 would miss by far more than 15 m, while the
    // margin still allows for the few metres between transformations.
    EXPECT_LT(Distancia(*file.ElemN(0)->CoordPtr(-1), TPuntoCoord(TPuntoGrados{2.16189, 41.36662})), 15);
    Paint();
    long long part = -1;
    EXPECT_EQ(X("VarnoGPS.ZoomTo(w, 1); x = 1"), "1");
    Paint();
    // w was left in the script's variables by the first call. Once the view is zoomed to it and
    // painted, its neighbour v, 100 m further north, has to be found at its own pixel.
    EXPECT_EQ(view->Busca_Objeto_en(Pixel(*file.ElemN(1)->CoordPtr(-1)), part), file.ElemN(1));
}

TEST_F(BuiltIns, PanelsHearAtOnceOfAllThatAScriptOrCommandOpens) {
    int news = 0;
    view->Window().onDatosModif = [&](TElementoGPS*, EFlgaDatosModificados) { news++; };
    const auto newsOf = [&](const std::string& script) {
        news = 0;
        EXPECT_EQ(Run(script), "");
        return news;
    };
    const std::string many = "for (i = 0; i < 10; i++) VarnoGPS.CreateWpts();";
    // Ten lists are created, yet the panels hear at most twice, not once per list. A command in
    // the middle has to bring the news forward, hence the larger count below.
    const int once = newsOf(many);
    EXPECT_GT(once, 0);
    EXPECT_LE(once, 2);
    EXPECT_GT(newsOf(many + "VarnoGPS.Exec(" + std::to_string(CMD_ShowAllData) + ");" + many), once)
        << "a command may be for a panel";
    news = 0;
    {
        // The two guards are nested, as when a command runs inside another. Ten changes stay
        // silent while either lives, and leaving the block gives one notice for them together, not
        // one per guard.
        const PanelsWait command(*view), within(*view);
        for (int i = 0; i < 10; i++) view->Datos_Modificados(nullptr);
        EXPECT_EQ(news, 0);
    }
    EXPECT_EQ(news, 1);
}

TEST_F(BuiltIns, ATrackIsBuiltPointByPointAndItsFiguresFollow) {
    // The variable first is taken before 5000 more points are added and is used after them, so it
    // must still reach its point when the track has grown. Latitudes run from 0 to 5000 / 5000 = 1
    // degree, which is about 111 km of height.
    EXPECT_EQ(X("t = VarnoGPS.CreateTrack(); first = t.CreateNewTrackPoint();"
                "for (i = 1; i <= 5000; i++) { p = t.CreateNewTrackPoint(); p.Coord.lat = i / 5000; "
                "p.Coord.lon = 2; };"
                "first.Coord.lat = 0; first.Coord.lon = 2; x = VarnoScript.RoundInt(t.Rect.height / 1000)"),
              "111");
    auto& track = dynamic_cast<TVolGPS&>(*document->Tracks().ElemN(0));
    EXPECT_TRUE(track.Modificado());
    EXPECT_TRUE(track.nombre.es_extension("trk"));
    EXPECT_EQ(track.puntos[1].Altura(), TPuntVol::kNoAltitude);
    EXPECT_THAT(X("x = t.GetPropertyStr(112, 0, 1)"), testing::StartsWith("111"));
    track.puntos[1].SetAltura(5);
    // Copying a Coord carries its altitude along, directly to point 2 and by way of c to point 3.
    // The new TCoord has no altitude: point 4 therefore stays without one, and point 1, which is
    // given it last, keeps its 1234.5.
    EXPECT_EQ(Run("p = t[1]; p.Coord.alt = 1234.5; q = t[2]; q.Coord = p.Coord; c = p.Coord; q = t[3];"
                  "q.Coord = c; c = VarnoGPS.new('TCoord'); c.lat = 1; c.lon = 2; q = t[4]; q.Coord = c; "
                  "p.Coord = c;"),
              "");
    for (const int copy : {1, 2, 3}) EXPECT_EQ(track.puntos[copy].Altura(), 1234.5) << "as it is saved";
    EXPECT_LT(track.puntos[4].Altura(), -999) << "none";

    view->Elimina_Objeto(track);  // by the user's hand, between two pages
    // Both the track and one of its points are still named by script variables after the removal.
    // Using either has to end in a script error, not in a visit to an object that is gone.
    for (const char* gone : {"t.Count();", "x = p.Coord.lat;"}) EXPECT_EQ(Run(gone), "!Should be an Object!");
}

TEST_F(BuiltIns, FilesOfAnyNameOpenAndTheirErrorsAreTheScripts) {
    SavedTrack("a, b|c \"d\" .trk");
    // The name holds a comma, a bar, quotes and a space, so the options travel as a separate
    // argument and must not be cut out of it. The sum is 50 points plus 0 for hidden; an ignored
    // option would make it 51.
    EXPECT_EQ(X("t = VarnoGPS.Open(folder + 'a, b|c \"d\" .trk', '/visible=0'); t.SaveAs(folder + 'o.gpx');"
                "x = t.Count() + t.visible; t.Close()"),
              "50");
    EXPECT_THAT(Contents(docs / "o.gpx"), HasSubstr("<trkpt"));
    EXPECT_EQ(Run("t = VarnoGPS.Open(folder + 'o.gpx'); t.SaveAs(folder + 'o.csv'); t.Close();"), "");
    EXPECT_THAT(Contents(docs / "o.csv"), testing::ContainsRegex("\n[0-9-]+,[0-9:]+,[0-9.]+,[0-9.]+,"));
    EXPECT_EQ(document->Tracks().Numero(), 0);
    // This activity has a heart rate but no position, so there is nothing to export. The failure
    // goes to the script under the file's name, and t can still be closed afterwards.
    std::ofstream(docs / "indoors.tcx") << "<TrainingCenterDatabase><Activities><Activity><Id>2020-06-01T12:"
                                           "00:00Z</Id><Lap><Track><Trackpoint>"
                                           "<Time>2020-06-01T12:00:00Z</Time><HeartRateBpm><Value>99</"
                                           "Value></HeartRateBpm></Trackpoint></Track>"
                                           "</Lap></Activity></Activities></TrainingCenterDatabase>";
    EXPECT_THAT(Run("t = VarnoGPS.Open(folder + 'indoors.tcx'); t.SaveAs(folder + 'o.gpx');"),
                HasSubstr("indoors.tcx: None of its points"));
    EXPECT_EQ(Run("t.Close();"), "");
    std::ofstream(docs / "bad.rmap") << "nothing";
    EXPECT_THAT(Run("VarnoGPS.Open(folder + 'bad.rmap');"),
                testing::AllOf(testing::StartsWith("!"), HasSubstr("bad.rmap")));
    // The errors above were handed to the scripts, so none of them may have been shown to the user
    // too.
    EXPECT_THAT(messages, testing::IsEmpty());
    EXPECT_EQ(Run("f = folder + 'o.gpx'; VarnoGPS.AppendCRC32(f); VarnoGPS.CheckCRC32(f); "
                  "VarnoGPS.AppendMd5(f, 'k');"
                  "VarnoGPS.CheckMd5(f, 'k'); VarnoGPS.CheckMd5(f, 'other');"),
              "!Check Md5 Error");
}

TEST_F(BuiltIns, WhatTheUserSelectedStaysSoWhenAScriptClosesWhatItOpens) {
    SavedTrack("a.trk"), SavedTrack("b.trk"), SavedTrack("c.trk");
    EXPECT_EQ(Run("VarnoGPS.Open(folder + 'a.trk'); VarnoGPS.Open(folder + 'b.trk');"), "");
    for (const int count : {1, 2}) {
        VectorP<TElementoGPS> chosen(2, 2, false);
        for (int i = 0; i < count; i++) chosen.Anyade(&document->Tracks()[i]);
        view->SetObjetosSeleccionados(chosen);
        // With one or two tracks chosen, what counts as the selected object is compared before and
        // after, whatever it is. Opening and closing c.trk in between must not replace it.
        TElementoGPS* const selected = view->GetObjetoSeleccionado();
        EXPECT_EQ(Run("c = VarnoGPS.Open(folder + 'c.trk'); c.Close();"), "");
        EXPECT_EQ(view->GetObjetoSeleccionado(), selected);
    }
    EXPECT_EQ(document->selection.Numero(), 2);
}

TEST_F(BuiltIns, AScriptIsOneStepOfUndo) {
    SavedTrack("a.trk"), SavedTrack("b.trk"), SavedTrack("c.trk");
    EXPECT_EQ(Run("a = VarnoGPS.Open(folder + 'a.trk'); b = VarnoGPS.Open(folder + 'b.trk');"), "");
    TVolGPS& changed = document->Tracks()[0];
    const TPuntoCoord start = changed.puntos[0].Coord;
    const std::string reverse = "Exec(" + std::to_string(CMD_ReverseTrack) + ", ''); ";
    // One script closes b, reverses a, handles c from opening to closing and makes a list. A
    // single undo then returns b and turns a back, giving 2 tracks; c does not return, because the
    // script itself had opened it. The reference to a is used throughout, so undo has to restore
    // the points within the same object.
    EXPECT_EQ(Run("b.Close(); a." + reverse + "c = VarnoGPS.Open(folder + 'c.trk'); c." + reverse +
                  "c.Save(); c.Close(); d = VarnoGPS.CreateWpts();"),
              "");
    EXPECT_EQ(document->Tracks().Numero(), 1);
    EXPECT_FALSE(changed.puntos[0].Coord == start);
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(document->Tracks().Numero(), 2) << "without what the script opened itself";
    EXPECT_TRUE(changed.puntos[0].Coord == start);
    // b now carries a change by the user, so a script that opens and closes it must leave it in
    // the document. The list d belongs to the scripts and does go, which brings the count back to
    // the earlier one.
    document->Busca_Elemento_GPS_nom((docs / "b.trk").c_str())->TeModifique();
    const int lists = document->Balizas().Numero();
    EXPECT_EQ(Run("b = VarnoGPS.Open(folder + 'b.trk'); b.Close(); d = VarnoGPS.CreateWpts();"), "");
    EXPECT_EQ(Run("d.Close();"), "");
    EXPECT_EQ(document->Tracks().Numero(), 2) << "the user's changes stay";
    EXPECT_EQ(document->Balizas().Numero(), lists);
}

TEST_F(BuiltIns, WhatAShapefileCannotHoldIsStillToBeSaved) {
    std::ofstream(docs / "huts.csv") << "WKT,HEIGHT\nPOINT(2 41),100\n";
    Output("cd " + docs.string() +
           " && ogr2ogr huts.shp huts.csv -oo KEEP_GEOM_COLUMNS=NO -a_srs EPSG:4326 2>&1");
    // Opening alone must not mark the map as modified, but a description must. The unnamed round
    // comes first, since no script closes the map and a change would carry over into the next
    // round.
    for (const bool named : {false, true}) {
        const std::string name = named ? "p = m.Polygon(0); p.Description = 'Hut';" : "";
        EXPECT_EQ(Run("m = VarnoGPS.Open(folder + 'huts.shp'); " + name), "");
        EXPECT_EQ(document->Mapas().Busca_Mapa((docs / "huts.shp").c_str())->Modificado(), named);
    }
}

TEST_F(BuiltIns, DamagedFilesAndWhatCommandsSayAreToldOnceAtTheEnd) {
    // The text breaks off within the second point, so one whole point can still be read from each
    // file.
    for (const char* name : {"a.gpx", "b.gpx"})
        std::ofstream(docs / name) << "<gpx><trk><trkseg><trkpt lat='1' lon='2'/><trkpt lat='1' lo";
    EXPECT_EQ(Run("a = VarnoGPS.Open(folder + 'a.gpx'); b = VarnoGPS.Open(folder + 'b.gpx');"
                  "a.Exec(2209, ''); b.Exec(2209, ''); VarnoGPS.MessageBox('both');"),
              "");
    // The script's own message comes first. Damage to both files and the words of both commands
    // are gathered into one further message instead of four.
    EXPECT_THAT(messages,
                testing::ElementsAre("both", testing::AllOf(HasSubstr("a.gpx"), HasSubstr("b.gpx"),
                                                            testing::EndsWith("no stray points."))));
    const std::string whole = Contents(docs / "a.gpx");
    // Saving over the damaged file is refused, whether by Save or by SaveAs to the same name.
    // Under another name it works, and from then on Save writes to that new file.
    for (const char* over : {"a.Save();", "a.SaveAs(folder + 'a.gpx');"})
        EXPECT_THAT(Run(over), testing::AllOf(testing::StartsWith("!a.gpx"), HasSubstr("another name")));
    EXPECT_EQ(Contents(docs / "a.gpx"), whole) << "the rest may be rescued by other means";
    EXPECT_EQ(Run("a.SaveAs(folder + 'c.gpx'); a.Save(); a.SaveAs(folder + 'c.kml'); a.Close();"
                  "a = VarnoGPS.Open(folder + 'c.kml'); a.Save();"),
              "")
        << "whole ones are written as before";
}

TEST_F(BuiltIns, WhatIsSavedOverLeavesTheOtherElementWithoutAFile) {
    SavedTrack("a.trk"), SavedTrack("b.trk");
    // The zoom sets a scale that fitting the map to a track would hardly give, so an unwanted
    // refit by the next script would be noticed.
    EXPECT_EQ(Run("a = VarnoGPS.Open(folder + 'a.trk'); VarnoGPS.ZoomPercent(0.001);"), "");
    const double scale = view->idc.Escala();
    EXPECT_EQ(Run("b = VarnoGPS.Open(folder + 'b.trk'); b.SaveAs(folder + 'a.trk');"), "");
    EXPECT_EQ(view->idc.Escala(), scale) << "the map stays as it is";
    const TVolGPS &a = document->Tracks()[0], &b = document->Tracks()[1];
    // Both elements would otherwise claim a.trk. b now owns it and counts as saved, while a turns
    // into a new element with changes still to be saved.
    EXPECT_TRUE(a.bits.nuevo && a.bits.modificado);
    EXPECT_FALSE(b.bits.nuevo || b.bits.modificado);
}

TEST_F(BuiltIns, WhatSomebodyElseHasChangedIsNotSavedOver) {
    SavedTrack("a.trk");
    EXPECT_EQ(Run("a = VarnoGPS.Open(folder + 'a.trk');"), "");
    std::ofstream(docs / "a.trk", std::ios::app) << "F  theirs";
    // To the script the save succeeds, but it goes to "a new.trk" so that the foreign line
    // survives. The user is told of both names.
    EXPECT_EQ(Run("a.Save();"), "");
    EXPECT_THAT(Contents(docs / "a.trk"), testing::EndsWith("theirs"));
    EXPECT_TRUE(std::filesystem::exists(docs / "a new.trk"));
    EXPECT_THAT(messages, testing::ElementsAre(testing::AllOf(HasSubstr("a.trk"), HasSubstr("a new.trk"))));
}

TEST_F(BuiltIns, ScriptsThatOpenEachOtherComeToAnEnd) {
    view->Window().OnAbreScript = [&](const TStringNomFitx& file, const char*, TMonitorProc*) {
        return Abre_Script(*view, file);
    };
    // The script starts with a UTF-8 byte order mark, which must not be taken for part of its
    // first word. It opens itself until the nesting limit stops it, and one message is shown, not
    // one for every level.
    std::ofstream(docs / "self.vgs") << "\xEF\xBB\xBFVarnoGPS.Open('" << (docs / "self.vgs").string()
                                     << "');";
    view->Abre_Archivo((docs / "self.vgs").c_str(), nullptr, "/mayrun");
    EXPECT_THAT(messages, testing::ElementsAre("Too many nested scripts\n\nThe script self.vgs has stopped "
                                               "at line 1. What it has done so far stays."));
}

TEST_F(BuiltIns, AnXmlFileIsCopiedForSomePlatforms) {
    // Asked for A and B, a stays because it adds them, and b goes because it adds C alone. c goes
    // because it removes A, though it adds B, and e goes by its attribute, leaving d empty. The
    // add and remove elements are themselves left out of the copy.
    std::ofstream(docs / "in.xml") << "<M><a><add>A, B</add><k/></a><b><add>C</add></b>"
                                      "<c><add>B</add><remove>A</remove></c><d><e remove='B'/></d></M>";
    EXPECT_EQ(Run("VarnoGPS.CreateSpecificVXML(folder + 'in.xml', folder + 'out.xml', 'M', 'A | B');"), "");
    std::string copy = Contents(docs / "out.xml");
    std::erase_if(copy, isspace);
    EXPECT_THAT(copy, testing::ContainsRegex("<M><a><k(/|></k)></a><d(/|></d)></M>"));
}

TEST_F(BuiltIns, AnImageWithAWorldFileIsImportedWithoutAQuestion) {
    TDibIGformat image;
    ASSERT_TRUE(image.Crea(4, -4, 24, 321));
    ASSERT_TRUE(image.Guarda((docs / "a.png").c_str(), error));
    // A world file gives the size of a pixel and the centre of the top left one. With pixels of 10
    // m the corner lies 5 m further west, at 400005 - 5 = 400000, which is what the map must say.
    std::ofstream(docs / "a.pgw") << "10\n0\n0\n-10\n400005\n4699995\n";
    EXPECT_EQ(Run("VarnoGPS.ImportMap(folder + 'a.png', 'a', '0,UTM,31,N', 'WGS 84');"), "");
    const std::string map = Contents(docs / "a.IMP");
    EXPECT_THAT(map, testing::AllOf(HasSubstr("31T,400000"), HasSubstr("BitmapWidth=4")));
}

// The guide's whole examples are those marked "vgs"; they begin by naming their folder.
TEST_F(BuiltIns, TheExamplesOfTheGuideRun) {
    SavedTrack("walk.trk");
    std::ofstream grid(docs / "N41E002.hgt", std::ios::binary);
    // Heights are 16-bit numbers with the high byte first, 1201 rows of 1201. Each height is its
    // row number, so row 300 is written as 1 and 44, and the slope gives the examples contours to
    // draw.
    for (int i = 0; i < 1201 * 1201; i++) grid.put(char(i / 1201 >> 8)).put(char(i / 1201));
    grid.close();
    const std::string guide = Contents(SCRIPTING_GUIDE);
    for (size_t at = 0; (at = guide.find("```vgs\n", at)) != guide.npos;) {
        // Jumping to the first semicolon skips the statement that names the folder, so the example
        // works in the fixture's folder instead. Each example therefore needs that statement
        // first. It also moves the search past this opening mark.
        at = guide.find(';', at);
        const std::string example = guide.substr(at, guide.find("```", at) - at);
        EXPECT_EQ(Run(example), "") << example;
    }
    for (const char* made : {"walk.gpx", "huts.wpt", "contours.vmap", "corner.mpv", "view.png"})
        EXPECT_TRUE(std::filesystem::exists(docs / made)) << made;
}

}  // namespace
