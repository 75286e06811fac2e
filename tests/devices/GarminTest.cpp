#include "devices/WithReceivers.h"
#include "devices/garmin/GarminLink.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "formats/gpx/KeptGpx.h"

namespace {

using namespace std::string_literals;

class Garmins : public WithReceivers {
protected:
    static std::string File(const char* direction, const char* path, const char* extension,
                            const char* name = "") {
        return "<File><Location><Path>"s + path + "</Path><BaseName>" + name + "</BaseName><FileExtension>" +
               extension + "</FileExtension></Location><TransferDirection>" + direction +
               "</TransferDirection></File>";
    }

    void Mount() {
        // The description and the disk differ in case and in the slant of the separators, so
        // folders must be found regardless of both. The first folder for incoming GPX climbs out
        // of the unit and has to be passed over for the second.
        PutFile(unit / "GARMIN/garmindevice.XML",
                "<Device><Model><SoftwareVersion>290</SoftwareVersion><Description>Hiker</Description></"
                "Model><Id>1234</Id>"
                "<MassStorageMode><DataType><Name>GPSData</Name>" +
                    File("InputToUnit", "../outside", "GPX") + File("InputToUnit", "Garmin/GPX", "GPX") +
                    File("OutputFromUnit", "Garmin\\GPX\\Current", "GPX", "Current") +
                    "</DataType><DataType><Name>FitnessHistory</Name>" +
                    File("OutputFromUnit", "Garmin/History", "TCX") +
                    "</DataType></MassStorageMode></Device>");
        Save(NewTrack("log", 7), unit / "GARMIN/gpx/current/current.gpx");
        Save(NewTrack("ride", 9), unit / "GARMIN/history/ride.tcx");
        PutFile(unit / "GARMIN/history/broken.tcx", "no track");
        PutFile(unit / "GARMIN/gpx/walk.gpx", "<gpx/>");
    }

    const Path unit = volumes / "HIKER";
};

TEST_F(Garmins, FramesDoubleTheirDle) {
    // The size byte, 2, leaves out the doubling of the data byte 0x10. The checksum brings the
    // undoubled sum to zero: 0A + 02 + 10 + 00 is 1C, and 1C + E4 is 100.
    EXPECT_EQ(garmin::TPaqueteDatosGarmin::OfNumber(garmin::PID_Command, 0x10).Genera_Str(),
              "\x10\x0A\x02\x10\x10\x00\xE4\x10\x03"s);
}

TEST_F(Garmins, RecordsFollowThePublishedLayouts) {
    using namespace garmin;
    TBaliza waypoint;
    waypoint.SetSubString(TBaliza::Name, "home.base");
    waypoint.Coord = Place(-90, 45);
    const std::string record = (TObjetoGarmin{D100} << waypoint).datos;
    EXPECT_EQ(record.substr(0, 6), "HOME  ");
    int32_t semicircles[2];
    // Place takes the longitude first, the record the latitude. 180 degrees are 2^31 units, so 45
    // become 536870912 and -90 become -1073741824. The copy avoids reading an integer at an
    // unaligned offset.
    std::memcpy(semicircles, &record[6], sizeof semicircles);
    EXPECT_NEAR(semicircles[0], 536870912, 2);
    EXPECT_NEAR(semicircles[1], -1073741824, 2);
    for (const int number : {D103, D104, D107, D108, D109, D110, D150, D151, D152, D154, D155}) {
        TBaliza back;
        (TObjetoGarmin{number} << places[0]) >> back;
        EXPECT_STREQ(back.GetSubString(TBaliza::Description), "OUR HOUSE") << number;
        EXPECT_EQ(back.HasAltitude(), number >= D108);
    }
    TBaliza cut;
    // The name of 9 letters is kept whole and the description gives way: 159 - 9 leaves 150 of the
    // 300.
    waypoint.SetSubString(TBaliza::Description, std::string(300, 'x').c_str());
    (TObjetoGarmin{D108} << waypoint) >> cut;  // there is room for 159 letters of both
    EXPECT_STREQ(cut.GetSubString(TBaliza::Name), "home.base");
    EXPECT_EQ(cut.GetSubString(TBaliza::Description), std::string(150, 'x'));
    EXPECT_THROW(TObjetoGarmin{101} << waypoint, TErrorPr);
    EXPECT_THROW((TObjetoGarmin{D108, "short"} >> waypoint), TErrorPr);

    TPuntVol point;
    point.Coord = Place(2, 41), point.SetAlturaGPS(300), point.SetHRMPulso(140), point.Estado.joined = false;
    // D303 and D304 carry the break flag beyond their real size: whole records bring it back, but
    // cut to 17 or 23 bytes they lose it and the point reads as joined. D301 and D302 keep the
    // flag when cut, but give no pulse, which reads as -1.
    for (const auto& [number, realSize] : {std::pair(D301, 21), {D302, 25}, {D303, 17}, {D304, 23}}) {
        TObjetoGarmin written = TObjetoGarmin{number} << point;
        TPuntVol whole, real;
        written >> whole;
        EXPECT_EQ(whole.AlturaGPS, 300);
        EXPECT_FALSE(whole.Estado.joined);
        written.datos.resize(size_t(realSize));
        written >> real;
        EXPECT_EQ(real.Estado.joined, number >= D303);
        EXPECT_EQ(real.GetHRMPulso(), number >= D303 ? 140 : -1);
    }
}

TEST_F(Garmins, OldAndNewGiveBackWhatTheyWereSent) {
    const std::vector<std::string> newer = {"L001", "A100", "D110", "A201", "D202",
                                            "D210", "A301", "D310", "D301", "A1006"};
    for (const bool old : {true, false}) {
        StandIn<Garmin> device({old ? std::vector<std::string>() : newer, 2, 1});
        Plug(device.Path(), "Garmin");
        routes.Vacia();
        ExpectPlacesAndRouteToComeBack();
        TVolGPS* track = NewTrack("a.trk", 6);
        track->nombre_corto = "Morning walk";
        track->puntos[3].Estado.joined = false;
        ASSERT_TRUE(SendTrack(track) && GetTracks() &&
                    Protocolo.Enviar_Fecha(TTempsUTC(2023, 6, 1, 12, 1, 2)) && Protocolo.Apagar_GPS())
            << Said();

        ASSERT_EQ(tracks.Numero(), 1);
        const PointBlock& points = tracks[0].puntos;
        ASSERT_EQ(points.Numero(), 6);
        EXPECT_NEAR(points[5].Coord.Lat(), 41.005, 1e-6);
        EXPECT_TRUE(points[2].Estado.joined && !points[3].Estado.joined);
        // Points lie 10 seconds and 5 metres apart, so the sixth has 50 seconds and 125 metres.
        // The old unit is held to the time, the newer one to the altitude.
        EXPECT_EQ(old ? points[5].Temps - noon : points[5].Altura(), old ? 50 : 125);
        EXPECT_STREQ(tracks[0].nombre_en_gps, old ? "" : "Morning walk");
        EXPECT_STREQ(tracks[0].modelo_gps, "Garmin  Stand-in 3.01");
        Garmin after = device.Now();
        EXPECT_EQ(after.miscounts, 0);
        // A route of three places takes a header and three points, 4 records; the newer unit adds
        // the 2 links between them.
        EXPECT_EQ(after.stored[4].size(), old ? 4u : 6u);  // with links
        // Month, day, year 0x07E7 (2023) with its low byte first, hour 12 in two bytes, minute and
        // second. The suffix s keeps the zero byte from ending the text.
        EXPECT_EQ(after.clock, "\6\1\xE7\7\xC\0\1\2"s);
        EXPECT_EQ(after.commands.back(), 8);
    }
}

TEST_F(Garmins, GetWhatIsSelectedOrAllAfterAQuestion) {
    StandIn<Garmin> device;
    Plug(device.Path(), "Garmin");
    const auto open = [&](const char* name) {
        auto* tour = new TRuta;
        *tour = route, tour->nombre = name;
        return &Open(tour);
    };
    TRuta *const north = open("north.rte"), *const south = open("south.rte");
    // A point stands for the route that holds it, so this sends the whole of south.
    document->Enviar_Rutas(&(*south)[0]), document->Enviar_Rutas(north);
    Open(NewTrack("a.trk")), document->Enviar_Tracks(&Open(NewTrack("b.trk")));
    EXPECT_THAT(messages, ElementsAre("Sent to the GPS: south.rte", "Sent to the GPS: north.rte",
                                      "Sent to the GPS: b.trk"));
    const std::vector<Garmin::Packet> stored = device.Now().stored[4];
    ASSERT_EQ(stored.size(), 8u);
    // The first byte is the route's number, which follows the order of opening and not of sending:
    // south went first but was opened second. Each route takes 4 records, hence the index 4 for
    // the next one.
    EXPECT_EQ(stored[0].second.substr(0, 6), "\2SOUTH");  // else the unit would replace it
    EXPECT_EQ(stored[4].second.substr(0, 6), "\1NORTH");

    // With nothing selected the user is asked about all that are open, and No leads to the advice
    // to select one. A route passed to Enviar_Tracks counts as no selection.
    answer = ANSWER_No;
    messages.clear();
    document->Enviar_Rutas(nullptr), document->Enviar_Tracks(north);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Several routes"), HasSubstr("select it first"),
                                      HasSubstr("Several tracks"), HasSubstr("select it first")));
}

TEST_F(Garmins, APointThatIsRefusedAgainAndAgainAndARoutePointWithoutARouteFail) {
    StandIn<Garmin> device({.refusePoints = 10, .stored = {{4, {{30, std::string(58, ' ')}}}}});
    Plug(device.Path(), "Garmin");
    EXPECT_FALSE(SendTrack(NewTrack("a.trk")));
    EXPECT_FALSE(Protocolo.Bajar_Ruta(routes));
    EXPECT_EQ(messages.size(), 2u);
}

TEST_F(Garmins, ADiskGivesItsTracksTakesNewOnesAndLeavesTheSerialPortsAlone) {
    Mount();
    Plug("", "NMEA");
    ASSERT_TRUE(Protocolo.AutodetectAndSave(0, error) && Config->puertos[0].puerto == PORT_USB);
    ASSERT_TRUE(GetTracks());
    ASSERT_EQ(tracks.Numero(), 2);
    // 9 * 100 + 7: the ride from the history comes before the log.
    EXPECT_EQ(tracks[0].NumeroPuntos() * 100 + tracks[1].NumeroPuntos(), 907);
    EXPECT_STREQ(tracks[1].serie_gps, "1234");
    EXPECT_THAT(messages, ElementsAre(HasSubstr("broken.tcx")));

    // Of a damaged one comes what lies before the damage, and the user is told.
    const Path log = unit / "GARMIN/gpx/current/current.gpx";
    std::string text = Lee(log);
    // Six zero bytes over the last point's tag leave the file as long as before but unreadable
    // from there, so 6 of the 7 points remain and the sum falls to 906.
    PutFile(log, text.replace(text.rfind("<trkpt"), 6, 6, '\0'));
    tracks.Vacia(), messages.clear();
    ASSERT_TRUE(GetTracks());
    EXPECT_EQ(tracks[0].NumeroPuntos() * 100 + tracks[1].NumeroPuntos(), 906);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("current.gpx is cut short or damaged")));

    tracks.Vacia();
    // Two share the stem walk, which the unit already has in use, so they must become walk-2 and
    // walk-3.
    for (const char* name : {"walk.trk", "walk.igc", "ride.trk"})
        tracks[tracks.Anyade(NewTrack(docs / name))].TeModifique();
    KeepGpxName(tracks[2], "Sunday's ride");
    tracks[2].puntos[1].Asocia_Icono_Descr("", "Inn");
    ASSERT_TRUE(Protocolo.Envia_Vuelos(tracks)) << Said();
    EXPECT_THAT(Lee(unit / "GARMIN/gpx/ride.GPX"), HasSubstr("<name>Sunday's ride<"));
    for (const char* name : {"walk-2.GPX", "walk-3.GPX", "ride.GPX"})
        EXPECT_THAT(Lee(unit / "GARMIN/gpx" / name), HasSubstr("<trkpt")) << name;
    EXPECT_EQ(Lee(unit / "GARMIN/gpx/walk.gpx"), "<gpx/>");
    // No has to come first: it keeps the files and adds three under new names, from 5 entries to
    // 8. Yes then replaces, and the count stays 8.
    for (const int again : {ANSWER_No, ANSWER_Yes}) {
        answer = again;
        EXPECT_TRUE(Protocolo.Envia_Vuelos(tracks));
        EXPECT_THAT(Said(), HasSubstr("walk-2.GPX\r\nwalk-3.GPX\r\nride.GPX\r\n\r\nReplace them?"));
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(unit / "GARMIN/gpx"), {}), 8);
    }
    EXPECT_TRUE(tracks[0].Modificado() && tracks[0].nombre == (docs / "walk.trk").c_str());
    EXPECT_FALSE(exists(volumes / "outside"));
    KeepGpxName(route, "As it was called before");
    places.nombre = "TOUR.wpt";
    ExpectPlacesAndRouteToComeBack();
    EXPECT_THAT(Lee(unit / "GARMIN/gpx/TOUR.GPX"), HasSubstr("<wpt"));  // the route lies beside it

    StandIn<Garmin> serial;
    Plug(serial.Path(), "Garmin");
    TDatosVersionGPS version;
    {
        // While it lives, Protocolo talks to the disk HIKER although a serial unit is plugged; the
        // checks after the block show that its end restores the port.
        const TListaProtocolos::DirectUnit direct(UNIT_Garmin, "HIKER");
        EXPECT_TRUE(Protocolo.Pregunta_Version(version) && version.version == "Hiker 290");
        EXPECT_TRUE(version.name == "Hiker" && version.software == "2.90");
        PutFile(unit / "GARMIN/garmindevice.XML", "<Device><MassStorageMode><DataType><Name>GPSData</Name>" +
                                                      File("InputOutput", "Garmin/GPX", "GPX") +
                                                      "</DataType></MassStorageMode></Device>");
        tracks.Vacia();
        ASSERT_TRUE(GetTracks());
        EXPECT_TRUE(std::ranges::any_of(std::views::iota(0, tracks.Numero()), [&](int i) {
            return tracks[i].NumeroPuntos() ==
                   6;  // current/current.gpx, of which the description says nothing
        }));
        // With FIT as the only kind the unit takes, a track has to be refused instead of being put
        // in that folder.
        PutFile(unit / "GARMIN/garmindevice.XML",
                "<Device><MassStorageMode><DataType><Name>FIT_TYPE_6</Name>" +
                    File("InputToUnit", "Garmin/NewFiles", "FIT") + "</DataType></MassStorageMode></Device>");
        EXPECT_FALSE(SendTrack(NewTrack("course.trk")));
        EXPECT_THAT(Said(), HasSubstr("no folder for this kind"));
        // With the disk gone the call must fail and not fall back on the serial unit.
        remove_all(unit);
        EXPECT_FALSE(Protocolo.Pregunta_Version(version));
    }
    EXPECT_TRUE(Protocolo.Pregunta_Version(version) && version.version == "Stand-in 3.01");
    EXPECT_TRUE(version.name == "Stand-in" && version.software == "3.01");
}

}  // namespace
