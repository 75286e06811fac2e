/*
 * Checks how GPX, KML, KMZ and TCX files are read and written, with TGestorGPXvarno for whole
 * files of several elements and with TVolGPS for a single track. A test typically puts a small
 * document in its folder, reads it, checks the elements or the track, saves under another name and
 * compares the text. Where other software has to accept the result, xmllint, ogr2ogr or ogrinfo
 * print it. The overlay and link tests also set global hooks before reading, and some talk to a
 * local server.
 */
#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "formats/PlugInTracks.h"
#include "formats/RelativeLinks.h"
#include "formats/TrackContent.h"
#include "formats/WithFormats.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/kml/KmlFiles.h"
#include "maps/element/TMapa.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/KmlOverlays.h"
#include "net/NetOptions.h"
#include "support/TestServer.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

class XmlFormats : public WithFormats {
protected:
    // The kinds of the file's elements: T, R, W and M.
    std::string Read(const TStringNomFitx& file) {
        // Without this the kinds would include elements of an earlier Read in the same test.
        elements.Vacia();
        error = "";
        TMonitorProc monitor;
        // A reading may succeed and still leave a text in error about what it skipped, so tests
        // look at that text after a Read that passed.
        EXPECT_TRUE(TGestorGPXvarno().Lee(file, file, elements, error, &monitor)) << error.c_str();
        std::string kinds;
        for (const TElementoGPS& e : elements)
            kinds += e.Tipo() == OBJ_Track          ? 'T'
                     : e.Tipo() == OBJ_Route        ? 'R'
                     : e.Tipo() == OBJ_WaypointFile ? 'W'
                                                    : 'M';
        return kinds;
    }
    std::string ReadGpx(const std::string& content) {
        return Read(files.Set("a.gpx", "<gpx>" + content + "</gpx>"));
    }

    template <class Element>
    Element& At(int i) {
        // The cast to a reference throws if the element is of another kind, which ends the test
        // instead of going on with a wrong type.
        return dynamic_cast<Element&>(elements[i]);
    }

    // Read fills it and At looks into it, while some tests hand it to Lee or Guarda themselves. A
    // reference from At must not be used after the next Read, which empties the list first.
    VectorP<TElementoGPS> elements;
};

// Holds four points: three in the second segment, the last of them without a position, and one in
// the third. The first segment is empty, the ns3 prefix is declared nowhere, and the last point
// has its longitude before its latitude.
const std::string kTrack = R"(<trk><name>../St. Moritz</name><desc>a &amp; b</desc><trkseg/><trkseg>
  <trkpt lat="41" lon="3"><ele>12.5</ele><time>2023-11-15T13:00:00.250+01:00</time><sat>7</sat><extensions>
    <ns3:TrackPointExtension><ns3:atemp>21.5</ns3:atemp><ns3:hr>140</ns3:hr><ns3:cad>80</ns3:cad></ns3:TrackPointExtension>
  </extensions></trkpt><trkpt lat="41.01" lon="3"/><trkpt/></trkseg>
  <trkseg><trkpt lon="3" lat="41.02"/></trkseg></trk>)";
const std::string kRoute = R"(<rte><name>R</name><rtept lat="50" lon="8"><name>P</name></rtept></rte>)";

// The position is passed as text, so a test can also give an empty one or a latitude of 139.7.
std::string Waypoint(const char* name, const char* latitude, const char* longitude) {
    return std::string("<wpt lat='") + latitude + "' lon='" + longitude + "'><name>" + name + "</name></wpt>";
}

TEST_F(XmlFormats, GpxIsReadAndWrittenAsGdalUnderstandsIt) {
    ASSERT_EQ(ReadGpx(kTrack + kRoute + Waypoint("Far", "10", "-20")), "TRW");
    TVolGPS& track = At<TVolGPS>(0);
    // A slash cannot stand in a file name, so it becomes a dash here; the name as it was written
    // must still be in the saved file below.
    EXPECT_STREQ(track.nombre, "..-St. Moritz");
    ASSERT_EQ(track.NumeroPuntos(), 4);
    // 13:00:00.250 at an offset of +01:00 is a quarter of a second after noon UTC, so both the
    // offset and the fraction have to be read.
    EXPECT_EQ(track.puntos[0].Temps.segs, kNoon + 0.25);
    // The point without a position counts too: points 0 to 2 are the second segment, and point 3
    // starts the next one. The empty segment adds no break.
    EXPECT_THAT(Breaks(track), ElementsAre(3));

    ASSERT_TRUE(TGestorGPXvarno().Guarda(files / "b.gpx", elements, error));
    const std::string text = files.Lee("b.gpx");
    // The elements were read as track, route, waypoint, but the GPX schema wants waypoints first,
    // then routes, then tracks.
    EXPECT_LT(text.find("<wpt"), text.find("<rte"));
    EXPECT_LT(text.find("<rte"), text.find("<trk"));
    EXPECT_THAT(text, HasSubstr("<name>../St. Moritz</name>"));
    EXPECT_THAT(
        Run("xmllint --noblanks b.gpx"),
        HasSubstr("<gpxtpx:atemp>21.50</gpxtpx:atemp><gpxtpx:hr>140</gpxtpx:hr><gpxtpx:cad>80</gpxtpx:cad>"));
    // The point without a position is not written, so three rows are left. The segment numbers 0
    // and 1 show that the empty first segment has gone, and the missing values of the later points
    // stay missing instead of becoming 0.
    EXPECT_EQ(Run("ogr2ogr -f CSV /vsistdout/ b.gpx track_points -select track_seg_id,ele,time,sat -lco "
                  "GEOMETRY=AS_YX "
                  "-lco STRING_QUOTING=IF_NEEDED"),
              "Y,X,track_seg_id,ele,time,sat\n41,3,0,12.5,2023/11/15 "
              "12:00:00.250+00,7\n41.01,3.0,0,,,\n41.02,3.0,1,,,\n");

    Run("ogr2ogr -f GPX c.gpx b.gpx waypoints routes tracks");
    ASSERT_EQ(Read(files / "c.gpx"), "WRT");
    EXPECT_THAT(At<TBalizas>(0)[0].Coord, LiesAt(10, -20));
    // Index 2 is the point at 41.02, which was at index 3 before the point without a position was
    // dropped.
    EXPECT_THAT(At<TVolGPS>(2).puntos[2].Coord, LiesAt(41.02, 3));
}

// A file of other programs: all but its positions and times are to come back as they were.
const std::string kForeign[] = {
    R"(<gpx xmlns="http://www.topografix.com/GPX/1/1" xmlns:x="http://x.invalid/1")",
    R"( version="1.1" creator="Other")",
    "><metadata><name>Trip</name><author><name>Me</name></author><keywords>a, b</keywords></metadata>",
    R"(<wpt lat="10.0000001" lon="-20.0000000"><ele>5.25</ele><time>2023-11-15T12:00:00.250Z</time>)"
    R"(<magvar>2</magvar><name>Far</name><cmt>c</cmt><desc>d</desc><src>s</src>)"
    R"(<link href="http://a.invalid/1"><text>one</text></link><link href="http://a.invalid/2"/>)"
    R"(<sym>lodging</sym><hdop>1.5</hdop><extensions><x:depth>3</x:depth></extensions></wpt>)",
    R"(<rte><name>Route no. 1 to St. Anton</name><desc>r</desc><number>3</number>)"
    R"(<extensions><x:guid>7</x:guid></extensions>)",
    R"(<trk><name>Morning ride/lake</name><cmt>c</cmt><src>watch</src>)"
    R"(<link href="http://a.invalid/3"><text>three</text></link><number>2</number><type>17</type>)",
    "<x:colour>red</x:colour>",
    R"(<name>p</name><desc>q</desc><fix>3d</fix><hdop>2</hdop><extensions><x:power>150</x:power>)"
    R"(<gpxtpx:TrackPointExtension><gpxtpx:wtemp>9</gpxtpx:wtemp><gpxtpx:hr>140</gpxtpx:hr>)"
    R"(</gpxtpx:TrackPointExtension></extensions></trkpt>)",
    "</trkseg></trk><extensions><x:page>1</x:page></extensions></gpx>"};

// With the prefix, the elements have to be found by their local names; "10,5" must become 10.5 and
// not 10 or 105.
TEST_F(XmlFormats, GpxMayHaveAPrefixAndDecimalCommasButNoOtherRoot) {
    const std::string far = "lat='10,5' lon='-20,25'", name = "<n:name>Far</n:name>";
    const std::string track = "<n:trk><n:trkseg><n:trkpt " + far + "/></n:trkseg></n:trk>";
    const std::string waypoint = "<n:wpt lat='50,5' lon='1'>" + name + "</n:wpt>";
    ASSERT_EQ(Read(files.Set("a.gpx", "<n:gpx xmlns:n='http://x'>" + track + waypoint + "</n:gpx>")), "TW");
    EXPECT_NEAR(At<TVolGPS>(0).puntos[0].Coord.Lat(), 10.5, 0.01);
    EXPECT_NEAR(At<TVolGPS>(0).puntos[0].Coord.Lon(), -20.25, 0.01);
    EXPECT_NEAR(At<TBalizas>(1)[0].Coord.Lat(), 50.5, 0.01);
    EXPECT_STREQ(At<TBalizas>(1)[0].GetSubString(TBaliza::Name), "Far");

    // The name ends in .gpx but the root is kml, and such a file makes the reading fail.
    const TStringNomFitx other = files.Set("b.gpx", "<kml><Document/></kml>");
    EXPECT_FALSE(TGestorGPXvarno().Lee(other, other, elements, error, nullptr));
}

// The link is relative to the folder of its file, so it has to change when the waypoint goes to a
// file in another folder: "my/hut.jpg" in 2023/a.gpx is "2023/my/hut.jpg" in b.gpx. The extension
// has to take along the declaration of its prefix.
TEST_F(XmlFormats, AWaypointMeansTheSameInAnotherFile) {
    const TStringNomFitx file =
        files.Set("2023/a.gpx",
                  "<gpx xmlns:x='http://x.invalid/1'><wpt lat='10' lon='20'><link href='my/hut.jpg'/>"
                  "<extensions><x:icon>hut</x:icon></extensions></wpt></gpx>");
    // The waypoint is taken out of one list before it goes into the other. A failed assertion
    // leaves only this lambda, not the test.
    const auto move = [&](TBalizas& from, TBalizas& to) {
        TBaliza& waypoint = from[0];
        TParamsInsertaHijo end;
        ASSERT_TRUE(from.Saca_Hijo(waypoint) && to.Inserta_Hijo(waypoint, end, error));
    };
    for (const bool copied : {true, false}) {
        TBalizas from, to;
        ASSERT_TRUE(from.Lee(file, error, nullptr)) << error.c_str();
        // The new list needs its file name before the waypoint arrives, as the link is rewritten
        // for the folder of that file.
        to.nombre = files / "b.gpx";
        // Both branches of the conditional must have the type void, hence the cast. The release
        // gives the copy up to the list, so the unique_ptr does not delete it.
        copied ? void(to.Anyade(*CopyFor(to, from[0]).release())) : move(from, to);
        ASSERT_TRUE(to.GravateComo(files / "b.gpx", error, nullptr, nullptr)) << error.c_str();
        for (const char* there : {"\"2023/my/hut.jpg\"", "<x:icon", "xmlns:x=\"http://x.invalid/1\""})
            EXPECT_THAT(files.Lee("b.gpx"), HasSubstr(there));
        TBalizas again;
        // This list is neither read nor saved, so its name alone tells which folder the link is to
        // be relative to. Back in the folder 2023, the link must be as it was at first.
        again.nombre = file;
        move(to, again);
        EXPECT_STREQ(again[0].GetURL(), "my/hut.jpg");
    }
}

// In both files the waypoint lies on the first point of the track. KML has the longitude first, so
// "3,41" there is the same place as lat 41, lon 3 in the GPX file.
TEST_F(XmlFormats, TheLinkOfAPlaceIsAmongItsProperties) {
    const std::string place =
        "<Placemark><atom:link href='http://a.invalid/hut'/><Point><coordinates>3,41"
        "</coordinates></Point></Placemark>";
    const std::string line =
        "<Placemark><LineString><coordinates>3,41 3,42</coordinates></LineString></Placemark>";
    for (const TStringNomFitx& file :
         {files.Set("a.gpx", "<gpx><wpt lat='41' lon='3'><link href='http://a.invalid/hut'/></wpt>" + kTrack +
                                 "</gpx>"),
          files.Set("a.kml", "<kml><Document>" + place + line + "</Document></kml>")}) {
        Read(file);
        // After joining, the waypoint belongs to the point of the track, and one element is left.
        TGestorGPXvarno::Fusiona_Trk_Wpts(elements);
        ASSERT_EQ(elements.Numero(), 1);
        TPuntVol& point = At<TVolGPS>(0).puntos[0];
        // The list needs its type spelled out, as the two pointers have different ones. The link
        // must be shown for the point as well as for its waypoint, and the check for null guards
        // against a point that got no waypoint.
        for (TElementoGPS* shown : std::initializer_list<TElementoGPS*>{&point, point.Baliza()}) {
            ASSERT_TRUE(shown);
            TCampos rows;
            shown->Obten_Campos_Props(rows);
            rows.Cancela_Forma_Arbol();
            EXPECT_GE(rows.Busca(CAMPO_WaypointLink), 0);
            TValCampo value;
            shown->Retorna_Val_Campo_Global1(CAMPO_WaypointLink, value, false, false);
            EXPECT_STREQ(value.texto, "http://a.invalid/hut");
        }
    }
}

// The pieces of kForeign are joined to one file, with text put between them that is not compared
// literally. Each piece must then be found unbroken in the saved file, which fixes the order of
// the elements within a piece as well as their text.
TEST_F(XmlFormats, WhatOtherProgramsWroteInAGpxFileStaysThere) {
    std::string text;
    for (const std::string& piece : kForeign) {
        text += piece;
        // The declaration goes between two pieces, in the middle of the gpx tag, so the test does
        // not depend on where the writer puts it.
        if (piece.starts_with("<gpx"))
            text += R"( xmlns:gpxtpx="http://www.garmin.com/xmlschemas/TrackPointExtension/v1")";
        if (piece.starts_with("<rte")) text += "<rtept lat='50' lon='8'/></rte>";
        if (piece.starts_with("<trk")) text += "<extensions>";
        // The next piece continues the second point, right after its altitude, so this text must
        // leave that trkpt open.
        if (piece.starts_with("<x:colour"))
            text += "</extensions><trkseg><trkpt lat='41' lon='3'/><trkpt lat='41.1' lon='3'><ele>12.5</ele>";
    }
    ASSERT_EQ(Read(files.Set("a.gpx", text)), "WRT");
    // Both points now have the same position, and what was written at the second one must still be
    // saved.
    At<TVolGPS>(2).puntos[0].Set_Pos(At<TVolGPS>(2).puntos[1].Coord);
    // An empty answer means that nothing would be lost. The .trk format has no place for the
    // foreign elements, and the answer has to say so.
    EXPECT_EQ(LostInTrackFile(At<TVolGPS>(2), "b.gpx"), "");
    EXPECT_STREQ(LostInTrackFile(At<TVolGPS>(2), "b.trk"), "what other programs have written");
    ASSERT_TRUE(TGestorGPXvarno().Guarda(files / "b.gpx", elements, error));
    const std::string saved = Run("xmllint --noblanks b.gpx");
    for (const std::string& piece : kForeign) EXPECT_THAT(saved, HasSubstr(piece));
}

TEST_F(XmlFormats, WhatJoinsAnotherGpxFileBringsItsNamespaces) {
    ASSERT_EQ(ReadGpx(Waypoint("Far", "10", "-20")), "W");
    // One element of the first namespace stands in the route, one in the track and one in a point.
    // The heart rate of the second point has a prefix that this file binds to an address of its
    // own.
    const TStringNomFitx other = files.Set(
        "b.gpx",
        R"(<gpx xmlns:x="http://x.invalid/1" xmlns:gpxdata="http://x.invalid/2"><rte><extensions><x:guid>7</x:guid></extensions>)"
        R"(<rtept lat="50" lon="8"/></rte><trk><extensions><x:colour>red</x:colour></extensions>)"
        R"(<trkseg><trkpt lat="41" lon="3"><extensions><x:power>150</x:power></extensions></trkpt>)"
        R"(<trkpt lat="41" lon="4"><extensions><gpxdata:hr>120</gpxdata:hr></extensions></trkpt>)"
        R"(</trkseg></trk></gpx>)");
    ASSERT_TRUE(TGestorGPXvarno().Lee(other, other, elements, error)) << error.c_str();
    ASSERT_TRUE(TGestorGPXvarno().Guarda(files / "c.gpx", elements, error));
    // The count goes by the namespace and not by the prefix, so the writer may choose another
    // prefix. The three are guid, colour and power. A complaint about an undeclared prefix would
    // be in the output too and make the comparison fail.
    EXPECT_EQ(Run("xmllint --xpath \"count(//*[namespace-uri()='http://x.invalid/1'])\" c.gpx 2>&1"), "3\n");
}

TEST_F(XmlFormats, ATrackKeepsItsNameThroughOtherFormats) {
    for (const char* other : {"walk.trk", "walk.igc"}) {
        // The track from Open is a temporary and lives until the end of this statement, long
        // enough for Save.
        Save(*Open("file.gpx", "<gpx>" + kTrack + "</gpx>"), other);
        const auto track = Open(files / other);
        EXPECT_STREQ(track->nombre_corto, "");  // which would be shown in the place of its file
        // The name has to come back with its slash and dot, although the file between is called
        // walk and knows nothing of GPX.
        EXPECT_THAT(Save(*track, "again.gpx"), HasSubstr("<name>../St. Moritz</name>")) << other;
    }
}

TEST_F(XmlFormats, TheNameOfAGpxTrackIsItsTitleUntilTheUserChangesOrEmptiesIt) {
    const auto track = Open("file.gpx", "<gpx>" + kTrack + "</gpx>");
    // Sets the title as if it had been typed and gives back what the field then holds.
    const auto titled = [&](const char* typed) {
        TValCampo title(0, typed, nullptr);
        EXPECT_TRUE(track->Modifica_Campo_Global2(CAMPO_TrackTitle, title, error));
        track->Retorna_Val_Campo_Global1(CAMPO_TrackTitle, title, false, false);
        return std::string(title.texto.View());
    };
    EXPECT_EQ(titled("Alps"), "Alps");
    EXPECT_EQ(titled("../St. Moritz"), "../St. Moritz");  // as undo does
    // With the original name typed again, the track is as it was after reading and has no short
    // name of its own.
    EXPECT_STREQ(track->nombre_corto, "");
    // An emptied title must stay empty and not fall back to the name from the file.
    EXPECT_EQ(titled(""), "");
}

// Version 1.0 has url and urlname where 1.1 has link, and the name of the file right below the
// root and not in metadata. A saved file that mixed the two would be valid in neither.
TEST_F(XmlFormats, AGpxFileOfVersion10StaysOne) {
    const std::string cache =
        "<groundspeak:cache xmlns:groundspeak=\"http://www.groundspeak.com/cache/1/0\">";
    ASSERT_EQ(Read(files.Set("a.gpx",
                             "<gpx version='1.0' xmlns='http://www.topografix.com/GPX/1/0'><name>N</name>"
                             "<wpt lat='1' lon='2'><name>GC1</name><url>http://a.invalid/</url>"
                             "<urlname>Cache</urlname>" +
                                 cache +
                                 "<groundspeak:owner>O</groundspeak:owner></groundspeak:cache></wpt></gpx>")),
              "W");
    ASSERT_TRUE(TGestorGPXvarno().Guarda(files / "b.gpx", elements, error));
    const std::string saved = Run("xmllint --noblanks b.gpx");
    // The second piece ties the name to the end of the gpx tag before it and to the waypoint after
    // it, so nothing may be added there. The cache element must keep the declaration on its own
    // tag.
    for (const std::string& piece :
         {std::string("version=\"1.0\""), std::string("><name>N</name><wpt"),
          std::string("<url>http://a.invalid/</url><urlname>Cache</urlname>"),
          cache + "<groundspeak:owner>O</groundspeak:owner></groundspeak:cache></wpt>"})
        EXPECT_THAT(saved, HasSubstr(piece));
    // The waypoint had no symbol, and none may be made up for it.
    EXPECT_THAT(saved, Not(HasSubstr("<sym>")));
}

TEST_F(XmlFormats, WaypointsJoinALoneTrackOrRouteOnlyWhenNoneIsLost) {
    // 0.0001 degrees of latitude are about 11 m, near enough to join the point at 41.01.
    EXPECT_EQ(ReadGpx(Waypoint("A", "41.0101", "3") + kTrack), "T");
    ASSERT_TRUE(At<TVolGPS>(0).puntos[1].Baliza());
    EXPECT_STREQ(At<TVolGPS>(0).puntos[1].Baliza()->GetSubString(TBaliza::Name), "A");
    // Both waypoints are nearest to the same point, which can hold only one, so neither is joined
    // and the list stays whole.
    EXPECT_EQ(ReadGpx(Waypoint("A", "41.0101", "3") + Waypoint("B", "41.0102", "3") + kTrack), "WT");
    EXPECT_EQ(ReadGpx(Waypoint("P", "50", "8") + kRoute), "R");
    // At 50 degrees of latitude, one degree of longitude is about 70 km, too far to join; the
    // waypoint stays in a list of its own.
    EXPECT_EQ(ReadGpx(Waypoint("P", "50", "9") + kRoute), "WR");
}

TEST_F(XmlFormats, OneTrackTakesAllTracksOfAFileAndLeavesAMixedFileAlone) {
    const auto track =
        Open("a.gpx", "<gpx>" + kTrack + kRoute + kTrack + "<trk><desc>Rain</desc></trk></gpx>");
    // The first track gives points 0 to 3 and the second 4 to 7, each with a break before its last
    // point, and there is one more where the second begins. The track without points adds none.
    EXPECT_THAT(Breaks(*track), ElementsAre(3, 4, 7));
    // Both full tracks have the comment "a & b", which is taken once; that of the track without
    // points is still added.
    EXPECT_STREQ(track->comentarios, "a & b\nRain");
    // The file also holds a route, which saving the track under the same name would destroy, so
    // the track is named as a .trk file instead.
    EXPECT_EQ(track->nombre, files / "a.trk");

    // The first text is sound XML without a track and the second is broken XML; each has to be
    // refused with a reason of its own.
    for (const auto& [text, reason] : {std::pair("<gpx>" + kRoute + "</gpx>", "No trk sections"),
                                       {"<gpx><trk></gpx>", "could not read"}}) {
        EXPECT_FALSE(TVolGPS().Lee(files.Set("b.gpx", text), error));
        EXPECT_THAT(Error(), HasSubstr(reason));
    }
    // A segment outside a track gives no element. Read expects success, so this is a reading that
    // passes with nothing but a message.
    EXPECT_EQ(ReadGpx("<trkseg><trkpt lat='1' lon='1'/></trkseg>"), "");
    EXPECT_THAT(Error(), StartsWith("@VarnoGPS could not read"));
}

TEST_F(XmlFormats, ContentIsSmelledAcrossChunks) {
    // The tag starts two bytes before 65536, so "<r" is at the end of the first 64 KiB and "te>"
    // at the start of the next. A search that looked at such chunks one by one would miss it.
    const TStringNomFitx file = files.Set("a.gpx", std::string(65534, ' ') + "<rte>");
    EXPECT_TRUE(TGestorGPXvarno::Smell_GPX(file, OBJ_Route));
    EXPECT_FALSE(TGestorGPXvarno::Smell_GPX(file, OBJ_Track));
    // The tag may have attributes or be the gx:Track with times, and both count as a track.
    for (const char* line : {"<LineString>", "<LineString id='a'>", "<gx:Track>"})
        EXPECT_TRUE(TGestorGPXvarno::Smell_GPX(files.Set("a.kml", line), OBJ_Track)) << line;
}

TEST_F(XmlFormats, ARunInLapsIsOneWayWithItsCadence) {
    // A lap has two points with the same speed, cadence and power. The std::string is needed
    // there, as two plain character pointers cannot be added.
    const auto lap = [](const char* from, const char* to) {
        std::string text = "<Lap><Track>";
        for (const char* latitude : {from, to})
            (text += "<Trackpoint><Position><LatitudeDegrees>") +=
                latitude +
                std::string(
                    "</LatitudeDegrees><LongitudeDegrees>3</LongitudeDegrees></Position>"
                    "<Extensions><ns3:TPX><ns3:Speed>3.5</ns3:Speed><ns3:RunCadence>82</ns3:RunCadence>"
                    "<ns3:Watts>240</ns3:Watts>"
                    "</ns3:TPX></Extensions></Trackpoint>");
        return text + "</Track></Lap>";
    };
    const auto track =
        Open("a.tcx", "<TrainingCenterDatabase><Activities><Activity Sport='Running'>" + lap("41", "41.001") +
                          lap("41.002", "41.003") + "</Activity></Activities></TrainingCenterDatabase>");
    // From 41 to 41.003 degrees are about 333 m. Of these, 111 m lie between the two laps, so the
    // way must not be broken there.
    EXPECT_NEAR(track->distancia, 333, 1);
    ASSERT_EQ(track->tramos->Numero(), 2);
    // The second lap has points 2 and 3 of its own but starts at point 1, and 3 - 1 is 2.
    EXPECT_EQ((*track->tramos)[1].last - (*track->tramos)[1].first, 2);  // from where the first lap ends
    // The running cadence is taken as it is told and not doubled to steps.
    EXPECT_EQ(track->puntos[3].GetRPMCadencia(), 82);
    EXPECT_EQ(track->puntos[3].VelSuelo, 3.5f);
    EXPECT_THAT(Save(*track, "b.gpx"), HasSubstr("<power>240</power>"));
}

TEST_F(XmlFormats, APlugInsPowerIsInTheGpxFileFromItsFirstReadingOn) {
    TVolGPS ride;
    TDataLoaderPlugIn loader = ReceiverOfPoints(ride);
    // The zero before the first real power may only mean that there is no meter, while the one
    // after it is a rider who does not pedal.
    for (const int watts : {0, 210, 0}) {
        TDataPointPlugIn point;
        // The latitude grows with the number of points taken so far, so no two points lie at the
        // same place.
        point.latitude = 41 + ride.NumeroPuntos() / 1000.0, point.longitude = 3, point.power = watts;
        ASSERT_TRUE(loader.NewPoint(&loader, nullptr, &point));
    }
    const std::string saved = Save(ride, "ride.gpx");
    // 210 must be followed by a zero, which is the third point. The next check then finds the same
    // place from both ends, so there is just one zero, and the first point has no power.
    EXPECT_THAT(saved, testing::ContainsRegex("<power>210</power>(.|\n)*<power>0</power>"));
    EXPECT_EQ(saved.find("<power>0"), saved.rfind("<power>0"));
}

TEST_F(XmlFormats, PointsWithoutPlaceAndDistanceShareThatOfTheirLap) {
    const auto distances = [&](const std::string& told) {
        // The seconds are written without a leading zero, so they must have two digits for the
        // time to be valid.
        const auto lap = [&](const char* metres, std::initializer_list<int> seconds) {
            std::string text = std::string("<Lap><DistanceMeters>") + metres + "</DistanceMeters><Track>";
            for (const int second : seconds)
                text += "<Trackpoint><Time>2023-11-15T12:00:" + std::to_string(second) + "Z</Time>" + told +
                        "</Trackpoint>";
            return text + "</Track></Lap>";
        };
        const auto track = Open("a.tcx", "<TrainingCenterDatabase><Activity>" + lap("50", {10, 20, 50}) +
                                             lap("0", {50, 55}) + lap("100", {55, 59}) +
                                             "</Activity></TrainingCenterDatabase>");
        std::vector<double> found;
        for (const TPuntVol& point : track->puntos) found.push_back(point.DistAcum);
        return found;
    };
    // The first lap has 50 m in 40 s, so second 20, after a quarter of the time, is at 12.5 m. The
    // lap of 0 m stays at 50, and the last one adds its 100 m and ends at 150.
    EXPECT_THAT(distances(""), ElementsAre(0, 12.5, 50, 50, 50, 50, 50, 50, 150));
    // Once the points tell a distance themselves, the one of the lap is not shared out, even
    // though the same 7 m at each point add up to nothing.
    EXPECT_THAT(distances("<DistanceMeters>7</DistanceMeters>"), testing::Each(0));
}

TEST_F(XmlFormats, ACourseKeepsItsPulseAndTurns) {
    const auto point = [](const char* second, const char* latitude) {
        return std::string("<Trackpoint><Time>2023-11-15T12:00:") + second +
               "Z</Time><Position><LatitudeDegrees>" + latitude +
               "</LatitudeDegrees><LongitudeDegrees>3</LongitudeDegrees></Position><HeartRateBpm><Value>99</"
               "Value>"
               "</HeartRateBpm></Trackpoint>";
    };
    // The lap is empty and the track stands beside it, as courses have it. The course points have
    // no position here; their times put Bridge on point 1 and Well on point 2.
    const auto track =
        Open("a.tcx",
             "<TrainingCenterDatabase><Courses><Course><Name>Lake</Name><Lap/><Track>" + point("00", "41") +
                 point("10", "41.001") + point("20", "41.002") +
                 "</Track><Notes>Muddy</Notes><CoursePoint><Name>Bridge</Name>"
                 "<Time>2023-11-15T12:00:10Z</Time><PointType>Left</PointType><Notes>Steep</Notes>"
                 "</CoursePoint><CoursePoint><Name>Well</Name><Time>2023-11-15T12:00:20Z</Time>"
                 "<PointType>Water</PointType></CoursePoint></Course></Courses></TrainingCenterDatabase>");
    ASSERT_EQ(track->NumeroPuntos(), 3);
    EXPECT_EQ(track->puntos[2].GetHRMPulso(), 99);
    Save(*track, "b.gpx");
    // "Water" is a type of TCX and has to become the name of a symbol in GPX.
    EXPECT_THAT(Run("cat b.gpx"), testing::AllOf(testing::HasSubstr("<name>Lake</name>"),
                                                 testing::HasSubstr("<sym>Drinking Water</sym>")));
    const auto fromGpx = Open(files / "b.gpx");
    EXPECT_STREQ(fromGpx->puntos[1].Baliza()->GetSubString(TBaliza::Symbol),
                 track->puntos[1].Baliza()->GetSubString(TBaliza::Symbol));
    // The track from the course and the one that went through GPX must give the same course, with
    // notes, turn types and times. The notes must follow the track, as the pattern fixes the
    // order.
    for (TVolGPS* saved : {track.get(), fromGpx.get()}) {
        Save(*saved, "b.crs");
        EXPECT_THAT(Run("xmllint --noblanks b.crs"),
                    testing::ContainsRegex("<Name>Lake<.*</Track><Notes>Muddy<.*<CoursePoint><Name>Bridge"
                                           ".*12:00:10Z.*>Left</PointType><Notes>Steep<.*>Well<.*>Water<"));
    }

    track->puntos[0].Asocia_Icono_Descr("Drinking Water", "Fountain");
    // Without a description, the course point takes its name from the symbol.
    track->puntos[1].Asocia_Icono_Descr("Summit", "");
    // The symbol is given here as a picture in an archive, and "right" in its name has to be
    // enough for the type Right.
    track->puntos[2].Asocia_Icono_Descr("/symbols/navigation.zip/right_light", "High Street");
    Save(*track, "c.tcx");
    EXPECT_THAT(Run("xmllint --noblanks c.tcx"),
                testing::ContainsRegex(
                    "<Name>Fountain<.*>Water<.*<Name>Summit<.*>Summit<.*<Name>High Street<.*>Right<"));

    constexpr double kWhenDrawn = 1700049600;
    // All points get one and the same time, so times cannot tell which point a course point
    // belongs to. The first two points must still get their waypoints back, and the track must
    // come back as one without a date.
    for (const double time : {0.0, kWhenDrawn}) {  // a tour that was planned elsewhere, and a drawn one
        for (TPuntVol& point : track->puntos) point.Temps = time;
        // The times were changed directly in the points, so what is derived from them has to be
        // computed again before saving.
        track->RecalculateTodo();
        Save(*track, "d.tcx");
        const auto planned = Open("d.tcx", Run("cat d.tcx"));
        ASSERT_EQ(planned->NumeroPuntos(), 3);
        EXPECT_TRUE(planned->puntos[0].Baliza() && planned->puntos[1].Baliza());
        EXPECT_TRUE(planned->sin_fecha);
    }
}

TEST_F(XmlFormats, TracksHaveTheActivityThatTheFileNames) {
    const std::string points =
        "<trkseg><trkpt lat='41' lon='3'/><trkpt lat='41.1' lon='3'/></trkseg></trk></gpx>";
    const std::string lap = "<Lap><Track/></Lap></Activity></Activities></TrainingCenterDatabase>";
    const std::string activity = "<TrainingCenterDatabase><Activities><Activity Sport=";
    // Underscores count as spaces, and "cross_country_skiing_ws" is known despite its ending. Type
    // 17 gives the same as no type at all, while 9 is running. "Swim" names an activity that is
    // not matched and gives -1, so it is not taken for the default.
    for (const auto& [name, text, expected] : std::vector<std::tuple<std::string, std::string, int>>{
             {"a.gpx", "<gpx><trk><type>Cycling</type>" + points, 1},
             {"b.gpx", "<gpx><trk><type>trail_running</type>" + points, 24},
             {"c.gpx", "<gpx><trk>" + points, 4},
             {"e.gpx", "<gpx><trk><type>Swim</type>" + points, -1},
             {"f.gpx", "<gpx><trk><type>17</type>" + points, 4},
             {"g.gpx", "<gpx><trk><type>9</type>" + points, kActivityRunning},
             {"d.gpx", "<gpx><trk><type>cross_country_skiing_ws</type>" + points, 10},
             {"a.tcx", activity + "'Biking'>" + lap, 1},
             {"b.tcx", activity + "'Other'>" + lap, 23}})
        EXPECT_EQ(Open(name, text)->Category(CAMPO_CategoryActivity)->valor, expected) << name;

    for (const char* type : {"<type>Cycling</type>", "<type>17</type>", ""}) {
        const auto track = Open("a.gpx", "<gpx><trk>" + (type + points));
        constexpr int kTrailRunning = 24;
        track->Category(CAMPO_CategoryActivity)->valor = kTrailRunning;
        Save(*track, "changed.gpx");
        // The query prints the text of any type element, so this also checks that the old type was
        // replaced and not joined by a second one.
        EXPECT_EQ(Run("xmllint --xpath \"//*[local-name()='type']/text()\" changed.gpx"), "trail running\n")
            << type;
        Run("sed -i 's/trail running/sailing/' changed.gpx");  // as another program does
        // The changed type has to win over whatever else was saved with the track. 17 is the
        // category here and has nothing to do with the type 17 above.
        EXPECT_EQ(Open(files / "changed.gpx")->Category(CAMPO_CategoryActivity)->valor, 17);
    }
}

// ---- KML

const std::string kKml = R"(<kml><Document><name>Trip</name>
  <Style id="red"><LineStyle><color>ff0000ff</color></LineStyle><IconStyle><Icon><href>pin.png</href></Icon></IconStyle></Style>
  <StyleMap id="map"><Pair><key>normal</key><styleUrl>#red</styleUrl></Pair></StyleMap>
  <Placemark><name>Hut</name><styleUrl>#red</styleUrl><Point><coordinates>3,41,1200</coordinates></Point></Placemark>
  <Placemark><name>Way</name><styleUrl>#map</styleUrl><MultiGeometry>
    <LineString><coordinates>3,41 3,41.1</coordinates></LineString>
    <Polygon><outerBoundaryIs><LinearRing><coordinates>4,41 4,42 5,41 4,41</coordinates></LinearRing></outerBoundaryIs></Polygon>
  </MultiGeometry></Placemark>
  <Folder><Placemark><gx:MultiTrack><gx:Track><when>2023-11-15T12:00:00Z</when><when>2023-11-15T12:00:09Z</when>
    <gx:coord>3 41 10</gx:coord><gx:coord>3 41.1 20</gx:coord></gx:Track></gx:MultiTrack></Placemark></Folder>
</Document></kml>)";

TEST_F(XmlFormats, KmlBringsColoursIconsAndTimes) {
    ASSERT_EQ(Read(files.Set("a.kml", kKml)), "TWT");
    // KML colours are alpha, blue, green, red, so ff0000ff is opaque red. The placemark reaches it
    // through the StyleMap, which leads on to the style "red".
    EXPECT_EQ(At<TVolGPS>(0).color, TColoresIG::LtRed);
    // The line has two points and the ring of the polygon follows in the same track, so it begins
    // at point 2.
    EXPECT_THAT(Breaks(At<TVolGPS>(0)), ElementsAre(2));
    EXPECT_STREQ(elements[1].nombre, "Trip");
    // The picture is named relative to the KML file and must become a full path.
    EXPECT_STREQ(At<TBalizas>(1)[0].GetSubString(TBaliza::Symbol), files / "pin.png");
    EXPECT_EQ(At<TVolGPS>(2).Duracion().segs, 9);

    ASSERT_TRUE(TGestorGPXvarno().Guarda(files / "b.kmz", elements, error));
    const std::string listed = Run("ogrinfo -al -q b.kmz");
    EXPECT_THAT(listed, HasSubstr("MULTILINESTRING"));
    // The longitude 3 may be printed as 2.999..., hence the class [23].
    EXPECT_THAT(listed, testing::ContainsRegex("POINT Z \\([23].* 1200\\)"));
    Run("ogr2ogr -f KML c.kml b.kmz");
    EXPECT_EQ(Read(files / "c.kml"), "TTW");
}

TEST_F(XmlFormats, TheNameOfALoneKmlTrackIsItsTitle) {
    const auto track = Open("a.kml",
                            "<kml><Placemark><name>\n To St. Anna </name><LineString><coordinates>3,41 3,41.1"
                            "</coordinates></LineString></Placemark></kml>");
    TValCampo title;
    EXPECT_TRUE(track->Retorna_Val_Campo_Global1(CAMPO_TrackTitle, title, false, false));
    // The line break and the blanks around the name are not part of it, and the dot in "St." does
    // not cut it.
    EXPECT_EQ(title.texto, "To St. Anna");
    for (const char* name : {"To St. Anna", "Over the pass"}) {
        for (const char* file : {"b.gpx", "b.kml"})
            EXPECT_THAT(Save(*track, file), HasSubstr("<name>" + std::string(name) + "</name>")) << file;
        // Set at the end of the first round for the second one, which expects this name in both
        // formats.
        track->nombre_corto = "Over the pass";
    }
}

TEST_F(XmlFormats, WhatIsNoNumberIsNoPointAndNoAltitude) {
    ASSERT_EQ(Read(files.Set("a.kml",
                             "<kml><Placemark><LineString><coordinates>lon,lat,ele 3,41,NaN 3,41.1,20"
                             "</coordinates></LineString></Placemark></kml>")),
              "T");
    // "lon,lat,ele" is a heading that some files have among the coordinates and is no point; the
    // two others stay.
    ASSERT_EQ(At<TVolGPS>(0).NumeroPuntos(), 2);
    // An altitude below -999 stands for an unknown one, which 0 could not do, as it is a real
    // height.
    EXPECT_LT(At<TVolGPS>(0).puntos[0].Coord.alt, -999);
    const auto track = Open("a.gpx",
                            "<gpx><trk><trkseg><trkpt lat='41' lon='3'><ele>NaN</ele></trkpt>"
                            "<trkpt lat='41.1' lon='3'><ele>20</ele></trkpt><trkpt lat='NaN' lon='NaN'/>"
                            "<trkpt lat='' lon=''/></trkseg></trk></gpx>");
    EXPECT_LT(track->puntos[0].Coord.alt, -999);
    EXPECT_EQ(track->puntos[1].Coord.alt, 20);
    // Unlike in the KML above, the points without a position stay in the track, but as not filled
    // in.
    EXPECT_FALSE(track->puntos[2].Coord.Rellenado() || track->puntos[3].Coord.Rellenado());
}

TEST_F(XmlFormats, WhatIsLeftOutIsToldAndNotWrittenOver) {
    const std::string hut = Waypoint("Hut", "47", "11"), notes = Waypoint("My notes", "", ""),
                      swapped = Waypoint("Hotel", "139.7", "35.7");
    const std::string point = "<Placemark><Point><coordinates>11,47</coordinates></Point></Placemark>";
    // In the first file the notes have no position and the hotel has a latitude beyond 90, so two
    // are left out. The zeros of the third are part of the std::string, which keeps its length.
    // The last one ends in the middle of a coordinate, and the place before it must still be read.
    const struct {
        const char* name;
        std::string content;
        const char* told;
    } cases[] = {
        {"places.gpx", "<gpx>" + hut + notes + swapped + "</gpx>", "no valid position and were left out: 2"},
        {"page.gpx", "<gpx>" + hut + "</gpx>\n<script src='x'></script>", "What follows the end"},
        {"card.gpx", "<gpx>" + hut + "</gpx>" + std::string(600, '\0'), "What follows the end"},
        {"page.kml", "<kml>" + point + "</kml>\nServed in 0.2 s", "What follows the end"},
        {"cut.kml", "<kml><Folder>" + point + "<Placemark><Point><coordinates>1", "is cut short"},
    };
    for (const auto& [name, content, told] : cases) {
        ASSERT_EQ(Read(files.Set(name, content)), "W") << name;
        EXPECT_EQ(At<TBalizas>(0).Numero(), 1) << name;
        // Marked as new, the element does not count as saved in this file, so the part that was
        // not read is not written over.
        EXPECT_TRUE(elements[0].bits.nuevo) << name;
        EXPECT_THAT(error.c_str(), HasSubstr(told)) << name;
    }
}

TEST_F(XmlFormats, OverlaysLieOnTheirBoxesWhateverTheirSize) {
    // The functions are set in each of the overlay tests, so that none depends on another having
    // run before it.
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    const auto overlay = [](const char* west) {
        return std::string(
                   "<GroundOverlay><Icon><href>my%20files/a.png</href></Icon><LatLonBox><north>60</"
                   "north><south>40</south><west>") +
               west + "</west><east>12.123456</east></LatLonBox></GroundOverlay>";
    };
    // This document in the subfolder is empty and must not be taken for the main one of the
    // archive.
    files.Set("my files/doc.kml", "");
    Run("convert -size 200x100 xc:red PNG24:'my files/a.png'");
    // A file of the same name beside the document that is no picture: a search by the bare name,
    // without "my files", would end here.
    files.Set("a.png", "another one");
    for (const bool several : {false, true}) {
        files.Set("doc.kml",
                  "<kml><Folder>" + overlay("2.123456") + (several ? overlay("5") : "") + "</Folder></kml>");
        Run("python3 -m zipfile -c " + std::to_string(several) + ".kmz doc.kml a.png 'my files'");
        ASSERT_EQ(Read(files / (std::to_string(several) + ".kmz")), "M");
        // Two overlays make one map that holds them as submaps, while a single one is the map
        // itself.
        TMapa& map = several ? At<TMapa>(0).subMaps->maps[0] : At<TMapa>(0);
        ASSERT_TRUE(map.image);
        TPuntoCoord middle;
        // The picture has 200 by 100 pixels, so (100, 50) is its middle. The longitude there is
        // (2.123456 + 12.123456) / 2 = 7.123456, and all six decimals count.
        ASSERT_TRUE(map.bitmap_a_Coord(vector2D(100, 50), middle));
        EXPECT_THAT(middle, LiesAt(50, 7.123456));
    }
}

TEST_F(XmlFormats, AnOverlayOfAHigherOrderLiesOnTop) {
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    Run("convert -size 200x100 xc:red PNG24:a.png");
    const auto overlay = [](const char* order, const char* west) {
        return std::string("<GroundOverlay>") + order + "<Icon><href>a.png</href></Icon><LatLonBox>" +
               "<north>60</north><south>40</south><east>12</east><west>" + west +
               "</west></LatLonBox></GroundOverlay>";
    };
    // The linked file has the highest order, so orders must be compared across files and not just
    // within one.
    files.Set("detail.kml", "<kml>" + overlay("<drawOrder>2</drawOrder>", "9") + "</kml>");
    const TStringNomFitx file = files.Set(
        "a.kml", "<kml><Folder>" + overlay("", "5") + overlay("", "6") +
                     overlay("<drawOrder>1</drawOrder>", "7") +
                     "<NetworkLink><Link><href>detail.kml</href></Link></NetworkLink></Folder></kml>");
    ASSERT_EQ(Read(file), "M");
    std::vector<int> wests;
    for (TMapa& map : At<TMapa>(0).subMaps->maps) {  // the first one covers the others
        TRectCoord extent;
        ASSERT_TRUE(map.Incre_Extremos(extent));
        wests.push_back(int(std::lround(extent.ExtremoSW().Lon())));
    }
    // Order 2 and order 1 come first, then the two without an order, which stay as they are in the
    // file.
    EXPECT_THAT(wests, ElementsAre(9, 7, 5, 6));
}

TEST_F(XmlFormats, ATurnedOverlayKeepsItsMiddleAndItsShapeOnTheGround) {
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    Run("convert -size 200x100 xc:red PNG24:'a b.png'");
    // At 60° a degree of longitude is half as long as one of latitude: the box is a square on the ground.
    const TStringNomFitx file =
        files.Set("a.kml",
                  "<kml><GroundOverlay><Icon><href>C:/Users/Hans/a%20b.png</href></"
                  "Icon><LatLonBox><north>60.5</north><south>59.5</south>"
                  "<east>13</east><west>11</west><rotation>90</rotation></LatLonBox></GroundOverlay></kml>");
    ASSERT_EQ(Read(file), "M");
    // The rotation is counterclockwise around the middle at 60, 12. The upper edge of the picture
    // therefore faces west, its right edge north, and its upper left corner lies in the southwest.
    const std::pair<vector2D, std::pair<double, double>> places[] = {
        {{100, 50}, {60, 12}}, {{100, 0}, {60, 11}}, {{200, 50}, {60.5, 12}}, {{0, 0}, {59.5, 11}}};
    for (const auto& [pixel, place] : places) {
        TPuntoCoord at;
        ASSERT_TRUE(At<TMapa>(0).bitmap_a_Coord(pixel, at));
        EXPECT_THAT(at, LiesAt(place.first, place.second));
    }
}

TEST_F(XmlFormats, WhoCancelsTheWaitForAServerHasWhatTheFileItselfHolds) {
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    InstallNetHooks();
    const std::string place = "<Placemark><Point><coordinates>3,41</coordinates></Point></Placemark>";
    Run("convert -size 200x100 xc:red PNG24:b.png");
    // L is a link to another file and O an overlay with its picture on the web, so the wait is
    // cancelled in either, also with more of them to follow.
    for (const std::string web : {"L", "O", "OO", "LOL"})
        for (const bool holds : {false, true}) {
            SCOPED_TRACE(web);
            // A new one for each round, as the one before has been cancelled.
            TMonitorProc monitor;
            TcpServer silent([&](Connection& connection) {
                monitor.Cancelar();
                // Keeps the connection open without an answer, so that only the cancelling can end
                // the wait.
                connection.ReadUntil("an end that never comes");
            });
            const auto overlay = [](const std::string& picture) {
                return "<GroundOverlay><Icon><href>" + picture +
                       "</href></Icon><LatLonBox><north>60</north><south>40</south><west>2</west>"
                       "<east>12</east></LatLonBox></GroundOverlay>";
            };
            std::string text;
            for (size_t i = 0; i < web.size(); i++) {
                const std::string there =
                    "http://127.0.0.1:" + std::to_string(silent.Port()) + "/" + std::to_string(i);
                text += web[i] == 'O' ? overlay(there)
                                      : "<NetworkLink><Link><href>" + there + "</href></Link></NetworkLink>";
            }
            if (holds) text += "<Folder>" + place + overlay("b.png") + "</Folder>";
            const TStringNomFitx file = files.Set("a.kml", "<kml><Folder>" + text + "</Folder></kml>");
            elements.Vacia();
            // With something of its own, the reading succeeds and gives the waypoints and the map;
            // with nothing but web addresses, it fails as cancelled.
            EXPECT_EQ(TGestorGPXvarno().Lee(file, file, elements, error, &monitor), holds);
            EXPECT_EQ(elements.Numero(), holds ? 2 : 0);
            // After the cancelling, no further address is tried. The message must still name the
            // last one, so that what was never asked for is reported as well.
            EXPECT_EQ(silent.Connections(), 1);
            const std::string last = "/" + std::to_string(web.size() - 1);
            EXPECT_THAT(Error(), HasSubstr(holds ? last : "Cancelled"));
        }
}

TEST_F(XmlFormats, LinksStayBelowTheFolderOrOnTheWebAndEnd) {
    const auto link = [](const std::string& to) {
        return "<NetworkLink><Link><href>" + to + "</href></Link></NetworkLink>";
    };
    const std::string place = "<Placemark><Point><coordinates>3,41</coordinates></Point></Placemark>";
    const std::string secret = files.Set("secret.kml", "<kml>" + place + "</kml>").c_str();
    InstallNetHooks();
    // The reply to /a links to "ax", that one to "axx", and so on without end.
    HttpServer server([&](const HttpRequest& request) {  // each leads to a further one
        return HttpReply{"<kml>" + place + link(request.target.substr(1) + "x") + "</kml>"};
    });
    // The link back to a.kml would go round for ever if files that are already being read were
    // read again.
    files.Set("in/below/b.kml", "<kml>" + place + link("../a.kml") + "</kml>");
    const TStringNomFitx file =
        files.Set("in/a.kml", "<kml>" + link("below/b.kml") + link("../secret.kml") + link(secret) +
                                  link("missing.kml") + link(server.Url("/a")) + "</kml>");
    // One waypoint list comes from b.kml and five from the server; a.kml has no place of its own.
    // The requests are a to axxxx, and the sixth, axxxxx, is refused.
    EXPECT_EQ(Read(file), "WWWWWW");
    EXPECT_EQ(server.Requests().size(), 5u);
    for (const char* refused : {"../secret.kml", "missing.kml", "axxxxx"})
        EXPECT_THAT(Error(), HasSubstr(refused));

    // As long as this object lives, no links are followed, not even the one to below/b.kml. It
    // needs a name, since a temporary would be gone before the next line.
    const TElemsIO::Unattended preview;
    EXPECT_EQ(Read(file), "");
}

// Tours, and maps that are split into regions.
TEST_F(XmlFormats, AKmzLinksToOnesWithinIt) {
    const auto document = [](const std::vector<const char*>& links) {
        std::string text = "<kml><Placemark><Point><coordinates>3,41</coordinates></Point></Placemark>";
        for (const char* to : links)
            text += std::string("<NetworkLink><Link><href>") + to + "</href></Link></NetworkLink>";
        return text + "</kml>";
    };
    // The inner document links to itself, which must be the doc.kml in its own archive and not the
    // outer one.
    files.Set("files/doc.kml", document({"doc.kml"}));
    Run("cd files && python3 -m zipfile -c day2.kmz doc.kml");
    files.Set("doc.kml", document({"files/day2.kmz", "files/day2.kmz", "doc.kml", "day3.kmz"}));
    Run("python3 -m zipfile -c tour.kmz doc.kml files");
    // One list comes from the outer document and one from day2.kmz, which is linked twice but read
    // once. Only day3.kmz, which is not in the archive, may be reported.
    EXPECT_EQ(Read(files / "tour.kmz"), "WW");
    EXPECT_THAT(Error(), AllOf(HasSubstr("day3.kmz"), Not(HasSubstr("day2.kmz"))));
}

}  // namespace
