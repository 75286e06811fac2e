// Magellan, MLR and the flight instruments.
#include "devices/WithReceivers.h"

namespace {

using Transfers = WithReceivers;

TEST_F(Transfers, AMagellanGivesBackWhatItWasSentAndTellsALoss) {
    StandIn<Magellan> unit({.damageSentence = 2});
    Plug(unit.Path(), "Magellan");
    ExpectPlacesAndRouteToComeBack();
    EXPECT_THAT(messages, IsEmpty());  // the damaged one came again

    TVolGPS* track = NewTrack("a.trk");
    // The last of five points now lies 601 seconds after the one before it, a gap that comes back
    // as a break in the track.
    track->puntos[4].Temps += 591;
    ASSERT_TRUE(SendTrack(track) && GetTracks()) << Said();
    EXPECT_THAT(messages, ElementsAre(HasSubstr("left out (1)")));
    const PointBlock& points = tracks[0].puntos;
    ASSERT_EQ(points.Numero(), 4);
    // Noon + 30 at index 2 belongs to the fourth point sent, so the lost one lay before it.
    EXPECT_EQ(points[2].Temps, noon + 30);
    EXPECT_EQ(points[2].Altura(), 115);
    EXPECT_TRUE(points[2].Estado.joined && !points[3].Estado.joined);
    EXPECT_TRUE(Protocolo.Borra_Track());
    EXPECT_THAT(unit.Now().track, IsEmpty());
}

TEST_F(Transfers, AMagellansOwnRoutesHaveSymbolsAndNoName) {
    // Route 9 sends only its second part and yields nothing. Route 3 comes in two parts, A1 and B
    // and then A1 again, which makes three points.
    StandIn<Magellan> unit(
        {{"PMGNWPL,4100.000,N,00200.000,E,5,M,A1,,a", "PMGNWPL,4200.000,N,00200.000,E,5,M,B,,b"},
         {"PMGNRTE,2,2,c,9,B,b", "PMGNRTE,2,1,c,3,A1,b,B,b", "PMGNRTE,2,2,c,3,A1,ac"}});
    Plug(unit.Path(), "Magellan");
    ASSERT_TRUE(Protocolo.Bajar_Ruta(routes)) << Said();
    ASSERT_EQ(routes.Numero(), 1);
    EXPECT_EQ(routes[0].Numero(), 3);
}

TEST_F(Transfers, AMagellanDiskOfEitherKindTakesAndGivesFiles) {
    for (const char* identity : {"USBTRANS/Unit_ID.dat", "Sys/usbtrans/unit_id.dat"}) {
        remove_all(volumes);
        PutFile(volumes / "MAG" / identity, "Model=Explorer\nModel name=Explorer\n");
        Plug("", "Magellan", PORT_USB);
        routes.Vacia(), tracks.Vacia(), offered.clear();
        ExpectPlacesAndRouteToComeBack();
        // Both have the same file name and still arrive as two files, since two are offered; of
        // these one is taken.
        tracks.Anyade(NewTrack("a.trk", 4)), tracks.Anyade(NewTrack("a.trk", 8));
        ASSERT_TRUE(Protocolo.Envia_Vuelos(tracks) && GetTracks()) << Said();
        EXPECT_EQ(offered.size(), 2u);
        EXPECT_EQ(tracks.Numero(), 1);
        EXPECT_FALSE(Protocolo.Borra_Track());
        EXPECT_THAT(Said(), HasSubstr("cannot be erased"));
    }
}

TEST_F(Transfers, AnMlrLogComesAtItsFastSpeed) {
    StandIn<Mlr> unit;
    Plug(unit.Path(), "MLR", 0, 9600);
    ASSERT_TRUE(GetTracks()) << Said();
    EXPECT_EQ(unit.Now().fastBaud, 38400);
    // The last field is the plain sum of the characters before it, $ and commas included: 681 is
    // 02A9.
    EXPECT_EQ(unit.Now().heard.back(), "$PMLR,06,00,02A9");
    const PointBlock& points = tracks[0].puntos;
    ASSERT_EQ(points.Numero(), 45);
    EXPECT_EQ(points[0].Temps, noon);
    EXPECT_EQ(points[0].AlturaGPS, -1);
    EXPECT_NEAR(points[44].Coord.Lon(), -2, 1e-6);
    EXPECT_TRUE(points[29].Estado.joined && !points[30].Estado.joined && points[30].Estado.satellites == 7);
    EXPECT_STREQ(tracks[0].piloto, "Ada");

    places[0].SetSubString(TBaliza::Name, "Homestead");
    EXPECT_TRUE(Protocolo.Enviar_Balizas(places)) << Said();  // and reads them back
}

TEST_F(Transfers, ALoggerListsItsTracksAndTakesOrders) {
    StandIn<Mlr> logger({"MUZZY"});
    Plug(logger.Path(), "Muzzy Logger");
    ASSERT_TRUE(GetTracks() && Protocolo.Set_Nombre_Usuario("Ada") && Protocolo.Borra_Track()) << Said();
    EXPECT_THAT(offered, ElementsAre("2009-06-11 14:30:00", "2009-06-12 14:30:00", "2009-06-13 14:30:00"));
    // Other sentences may pass as well, so only these are demanded. The pilot's name is filled up
    // to 9 characters.
    EXPECT_THAT(logger.Now().heard,
                testing::IsSupersetOf({"$PMLR,58,03,2,0311", "$PMLR,24,02,0102,039A", "$PMLR,99,00,02B5",
                                       "$PMLR,IDGPS,01,Ada      ,-------,*00"}));
}

TEST_F(Transfers, AnMlrSendsItsSentencesRoundAndRound) {
    const auto round = [](std::vector<std::string> list) {
        // The list is captured by copy because the talker calls this after round has returned.
        return Talker{
            4800,
            [=](int i) { return "$PMLR,IDGPS,01,SP24,*00\r\n" + Sentence(list[size_t(i) % list.size()]); },
            20};
    };
    const std::string place = "GPWPL,4100.000,N,00200.000,E,";
    StandIn<Talker> log(
        round({place + "TR0000FC 000100 120000 010623", place + "TR0001FA 000110 120010 010623"}));
    Plug(log.Path(), "MLR nmea mode");
    // The list comes round again and again, so the download has to stop by itself and keep each
    // point once.
    ASSERT_TRUE(GetTracks()) << Said();
    ASSERT_EQ(tracks[0].NumeroPuntos(), 2);
    EXPECT_EQ(tracks[0].puntos[1].Temps, noon + 10);

    StandIn<Talker> list(round({place + "HOME  Ahouse", place + "LAKE  A-----"}));
    Plug(list.Path(), "MLR nmea mode");
    ASSERT_TRUE(Protocolo.Bajar_Balizas(files)) << Said();
    EXPECT_EQ(files[0].Numero(), 2);
}

TEST_F(Transfers, PlacesOfLikeNamesStayApart) {
    // They are alike in their first twelve characters and two are equal throughout, so merely
    // cutting them to a unit's length would make them one.
    const auto names = {"Refuge St. Pau", "Refuge St. Pere", "Refuge St. Pau"};
    for (int i = 0; const char* name : names) {
        places[i].SetSubString(TBaliza::Name, name);
        route[i].SetSubString(TBaliza::Name, name);
        i++;
    }
    const auto expectThree = [](const TBalizasBase& list) {
        std::set<std::string> apart;
        for (const TBaliza& place : list) apart.insert(place.GetSubString(TBaliza::Name));
        EXPECT_EQ(apart.size(), 3u) << *apart.begin();
    };
    StandIn<Garmin> old, newer({{"L001", "A100", "D108", "A201", "D202", "D210"}});
    StandIn<Magellan> magellan;
    for (const auto& [path, protocol] :
         {std::pair(old.Path(), "Garmin"), {newer.Path(), "Garmin"}, {magellan.Path(), "Magellan"}}) {
        Plug(path, protocol);
        files.Vacia(), routes.Vacia();
        ASSERT_TRUE(Protocolo.Enviar_Balizas(places) && Protocolo.Bajar_Balizas(files) &&
                    Protocolo.Enviar_Ruta(route) && Protocolo.Bajar_Ruta(routes))
            << Said();
        expectThree(files[0]), expectThree(routes[0]);
    }
    StandIn<Mlr> mlr;
    Plug(mlr.Path(), "MLR");
    EXPECT_TRUE(Protocolo.Enviar_Balizas(places)) << Said();  // it checks what has arrived
}

TEST_F(Transfers, APilotPicksAFlightFromTheList) {
    choice = 0;
    // The firmware decides how many points the log gives, 120 or 360.
    for (const auto& [firmware, points] : {std::pair("2.20", 120), {"1.14", 360}}) {
        StandIn<Compeo> instrument({firmware});
        Plug(instrument.Path(), "Brauniger IQ-Compeo");
        ASSERT_TRUE(GetTracks()) << Said();
        EXPECT_EQ(offered.at(1), "02.06.23   12:00:00   (00:40:00)");
        EXPECT_EQ(tracks[0].NumeroPuntos(), points);
        EXPECT_STREQ(tracks[0].piloto, "Ada Lovelace");
    }
    EXPECT_THAT(messages, IsEmpty());
}

TEST_F(Transfers, ACompeoGivesBackARoute) {
    StandIn<Compeo> instrument;
    Plug(instrument.Path(), "Flytech 5030");
    ASSERT_TRUE(Protocolo.Enviar_Ruta(route) && Protocolo.Bajar_Ruta(routes) && Protocolo.Borra_Waypoints())
        << Said();
    ExpectThePlaces(routes[0]);
    EXPECT_THAT(instrument.Now().waypoints, IsEmpty());
}

TEST_F(Transfers, AnAircotecsMessagesMayHoldAnyByte) {
    places[1].SetSubString(TBaliza::Name, "BOX");
    // Positions travel in hundredths of a minute, 6000 to the degree. 0x0A0A of them are two line
    // feeds, which must not be taken for the end of a message. The added 1e-6 keeps a truncated
    // value from falling to 0x0A09.
    places[1].Coord.SetDegrees(-0x0A0A / 6000., 0x0A0A / 6000. + 1e-6);
    route.ClearWaypoints();
    route.Anyade(places);
    StandIn<Aircotec> taking;
    Plug(taking.Path(), "Aircotec TOP Navigator TNCOM");
    ASSERT_TRUE(Protocolo.Enviar_Ruta(route)) << Said();
    // Sends back the messages that the first one recorded, so what was written is also what is
    // read.
    StandIn<Aircotec> giving({taking.Now().messages, true});
    Plug(giving.Path(), "Aircotec TOP Navigator TNCOM");
    ASSERT_TRUE(Protocolo.Bajar_Ruta(routes)) << Said();
    ExpectThePlaces(routes[0], 30);
    EXPECT_EQ(routes[0][2].Coord.alt, 522);
}

// It sends them one by one, as the pilot picks them.
TEST_F(Transfers, ACancelEndsTheWaypointsOfAnAircotecAndKeepsThem) {
    StandIn<Aircotec> taking;
    Plug(taking.Path(), "Aircotec TOP Navigator TNCOM");
    ASSERT_TRUE(Protocolo.Enviar_Balizas(places)) << Said();
    StandIn<Aircotec> giving({taking.Now().messages, true});
    Plug(giving.Path(), "Aircotec TOP Navigator TNCOM");
    // Declared before the thread that uses it, which is joined at the end of the test while this
    // still exists.
    TMonitorProc progress;
    const std::jthread pilot([&] {
        // Waits for all three places, so that the cancel finds a complete list.
        while (giving.Now().sent < 3) {
        }
        progress.Cancelar();
    });
    ASSERT_TRUE(Protocolo.Bajar_Balizas(files, &progress)) << Said();
    ExpectThePlaces(files[0], 30);
}

TEST_F(Transfers, AnAircotecSendsItsFlightInEitherForm) {
    // The header names its datum by a code in two hexadecimal digits; this is the first of the
    // table.
    const std::string datum = DString().Dsprintf("%02X", Datums->See(0).codigo).c_str();
    const auto download = [&](const char* protocol, int baud, const std::string& text) {
        // The text goes out once, on call 10, and the other calls give nothing.
        StandIn<Talker> instrument({baud, [&](int i) { return i == 10 ? text : ""; }});
        Plug(instrument.Path(), protocol);
        return GetTracks();
    };
    // 04D2 is the serial number 1234, and the name of the take-off ends at the dot.
    const std::string header =
        "@tn..04D212..0723060112001210" + datum + "Ager.0      ...........0BB8........2314.......\r\n";
    // In hexadecimal, 6000 to the degree: 03C0F0 is 246000, or 41 degrees, and FFD120 is -12000 in
    // two's complement, or -2. 07D0 is a height of 2000.
    const std::string point = "03C0F0FFD12007D00F5080..0C8..2\r\n";
    ASSERT_TRUE(download("Aircotec TOP Navigator TNCOM", 9600,
                         header + point + point + "123045145A....\r\n" + point + "@EOF\r\n"))
        << Said();
    const PointBlock& slow = tracks[0].puntos;
    ASSERT_EQ(slow.Numero(), 3);
    EXPECT_NEAR(slow[0].Coord.Lat(), 41, 1e-6);
    EXPECT_NEAR(slow[0].Coord.Lon(), -2, 1e-6);
    EXPECT_NEAR(slow[0].VelSuelo * 3.6, 65, 0.01);
    EXPECT_NEAR(slow[1].VelViento() * 3.6, 10, 0.01);
    // The line that begins with 123045 sets the clock to 12:30:45 for the point after it, and the
    // local hour is added.
    EXPECT_EQ(slow[2].Temps, noon + 30 * 60 + 45 + hora_local_global);
    EXPECT_STREQ(tracks[0].despegue, "Ager");
    EXPECT_STREQ(tracks[0].serie_gps, "1234");

    // The fast form closes without @EOF.
    const std::string fast = "@xc1.204D2..230601120000" + datum + "0002..\r\n",
                      line = "....03C0F0FFD12007D0..\r\n";
    ASSERT_TRUE(download("Aircotec Top Navigator PWC", 19200, fast + line + line)) << Said();
    EXPECT_EQ(tracks[0].puntos[1].Temps, noon + 10);
    EXPECT_EQ(tracks[0].puntos[1].AlturaBaro, 2000);
    // Points without a header are no flight.
    EXPECT_FALSE(download("Aircotec TOP Navigator TNCOM", 9600, point));
}

}  // namespace
