// Live positions, beside what gpsd makes of the same bytes.
#include <sstream>

#include "devices/WithReceivers.h"
#include "support/TestServer.h"

namespace {

// Bytes reach the program through a StandIn or through `cable`, live.Poll turns them into
// live.Fix, and gpsdecode, given bytes of the same making, supplies the values to compare. The
// tools of gpsd, jq and a shell must be installed.
class LivePositions : public WithReceivers {
protected:
    // Seconds since 1970, degrees, metres per second and metres.
    struct Fix {
        double time, latitude, longitude, speed, altitude;  // the last above the sea
    };

    // Runs in the test's own folder, and the brackets gather the output of every part in one file.
    // A command that fails is reported, but what it wrote is still returned.
    std::string Run(const std::string& command) const {
        EXPECT_EQ(std::system(("cd " + raiz.string() + " && (" + command + ") > output").c_str()), 0)
            << command;
        return Lee(raiz / "output");
    }

    // The last report of each second.
    std::vector<Fix> ByGpsd(const std::string& bytes) const {
        PutFile(raiz / "bytes", bytes);
        // jq keeps reports with a time, a place and a speed, and the last of each time, in order
        // of time. fromdate takes no fractions, hence the removal of .000. The raw string needs
        // its own delimiter because the filter itself holds )".
        std::istringstream in(Run(
            R"jq(gpsdecode < bytes | jq -sr 'map(select(.class == "TPV" and .time and .lat and .speed)) | group_by(.time)[] | last | "\(.time | sub("\\.000"; "") | fromdate) \(.lat) \(.lon) \(.speed) \(.altMSL)"')jq"));
        std::vector<Fix> fixes;
        for (Fix fix; in >> fix.time >> fix.latitude >> fix.longitude >> fix.speed >> fix.altitude;)
            fixes.push_back(fix);
        return fixes;
    }

    static void ExpectAmong(const std::vector<Fix>& expected, const TDatosGPSActual& fix) {
        // gpsd guesses SiRF's cycle of weeks and the leap seconds otherwise
        const auto same = std::ranges::find_if(expected, [&](const Fix& f) {
            // remainder gives the distance to the nearest whole cycle of 1024 weeks, 619315200
            // seconds, so times a full cycle apart count as the same.
            return std::abs(std::remainder(f.time - fix.Hora.Segs1970(), 1024 * 604800.)) < 0.01;
        });
        ASSERT_NE(same, expected.end()) << long(fix.Hora.Segs1970()) << " " << long(expected.at(0).time);
        EXPECT_TRUE(fix.Valido);
        EXPECT_NEAR(fix.Coord.Lat(), same->latitude, 1e-6);
        EXPECT_NEAR(fix.Coord.Lon(), same->longitude, 1e-6);
        EXPECT_NEAR(fix.Velocidad, same->speed, 0.02);
    }

    static std::string Seconds(const std::function<std::string(int)>& second, int count = 200) {
        std::string bytes;
        for (int i = 0; i < count; i++) bytes += second(i);
        return bytes;
    }

    // The port is open, and `cable` the device's end.
    void Open(const char* protocol) {
        Plug(cable.Path(), protocol);
        // A failed ASSERT leaves only this function, and the calling test still goes on.
        ASSERT_TRUE(
            LProtocolos->ConectaL(live.monitor, live.version, ORDER_Live, 0, live.port, false, live.error));
    }

    // Declared before live, so that it outlives the port that live holds open.
    PseudoTerminal cable;
    Live live;
    const std::string gga = Sentence("GPGGA,120000,4100.000,N,00200.000,E,1,08,0.9,545.4,M,46.9,M,,");
};

TEST_F(LivePositions, OfNmeaAreThoseOfGpsd) {
    StandIn<Talker> receiver({4800, NmeaSecond});
    Plug(receiver.Path(), "NMEA");
    ASSERT_TRUE(live.Connect());
    for (int i = 0; i < 8; i++) ASSERT_TRUE(live.Poll());
    ExpectAmong(ByGpsd(Seconds(NmeaSecond)), live.Fix());
    EXPECT_EQ(live.Fix().Satelites.Cuenta_Caracter('$'), 2);  // a cycle of each talker
}

TEST_F(LivePositions, OfSirfAreThoseOfGpsd) {
    Open("Sirf");
    std::string damaged = SirfSecond(1);
    // One flipped bit makes second 1 unacceptable, and the packet after it gives no position, so
    // the first Poll has to arrive at second 3.
    damaged[8] ^= 1;
    cable.Write(damaged + SirfPacket("\4" + std::string(187, '\2')) + SirfSecond(3));
    ASSERT_TRUE(live.Poll());
    const std::vector<Fix> expected = ByGpsd(Seconds(SirfSecond, 6));
    ExpectAmong(expected, live.Fix());
    EXPECT_NEAR(live.Fix().Coord.alt, expected.at(3).altitude, 5);  // the geoids differ a little
    EXPECT_NEAR(live.Fix().Hora.Segs1970(), double(std::time(nullptr)), 86400 + 10);
    EXPECT_EQ(live.Fix().Hora.Segundo, 3);
    EXPECT_FLOAT_EQ(live.Fix().HDOP, 1.2f);
    EXPECT_THAT(live.Fix().Satelites.c_str(), testing::StartsWith("$ZKVSIRFGSV,2,12,2,1.0,3.0,0.2,1,"));
}

TEST_F(LivePositions, OfAGarminAreThoseOfGpsdAndStopAtTheEnd) {
    StandIn<Garmin> unit({{"L001", "A800", "D800"}});
    Plug(unit.Path(), "Garmin");
    {
        // Its end is what tells the unit to stop: 49 starts the stream and 50 ends it.
        Live stream;
        ASSERT_TRUE(stream.Connect() && stream.Poll() && stream.Poll() && stream.Poll());
        ExpectAmong(ByGpsd(Seconds([](int i) { return Garmin::Frame({51, Garmin::Pvt(i)}); })), stream.Fix());
        EXPECT_EQ(stream.Fix().Coord.alt, 500);
        EXPECT_EQ(stream.Fix().NumSatelites, 12);
    }
    for (int i = 0; i < 50 && unit.Now().streaming; i++) {
    }
    EXPECT_THAT(unit.Now().commands, ElementsAre(49, 50));
}

TEST_F(LivePositions, ComeThroughGpsd) {
    Open("NMEA");
    PutFile(raiz / "log", Seconds(NmeaSecond));
    const std::string port = std::to_string(FreePort());
    // gpsfake replays the log through a gpsd, and gpspipe fetches 40 raw lines of it for the
    // cable. The loop repeats gpspipe until the daemon listens. The timeouts bound a hang, and the
    // last wait returns zero even after the kill, as Run demands.
    cable.Write(Run("GPSD_HOME=" + ServerProgram("usr/sbin") + " timeout -k 2 20 gpsfake -q -n -c 0.01 -P " +
                    port + " log 2>/dev/null & " +
                    "for i in $(seq 100); do timeout 10 gpspipe -r -n 40 127.0.0.1:" + port +
                    " 2>/dev/null && break; sleep 0.1; done; kill $!; wait"));
    for (int i = 0; i < 8; i++) ASSERT_TRUE(live.Poll()) << live.error.message.c_str();
    ExpectAmong(ByGpsd(Seconds(NmeaSecond)), live.Fix());
}

TEST_F(LivePositions, ThatAreSentAreReadByGpsd) {
    Open("NMEA");
    TDatosGPSActual fix;
    fix.Valido = true, fix.Velocidad = 12, fix.Rumbo = 1, fix.Coord = Place(-70.5, -33.25);
    for (int i = 0; i < 4; i++)
        fix.Hora = TTemps(noon + i), LProtocolos->Actual()->Envia_Punto(live.port, fix);
    const std::vector<Fix> read = ByGpsd(cable.Read(10'000, 200));
    ASSERT_FALSE(read.empty());
    EXPECT_EQ(read.back().time, noon + 3);
    EXPECT_NEAR(read.back().longitude, -70.5, 1e-4);
    EXPECT_NEAR(read.back().speed, 12, 0.1);
}

TEST_F(LivePositions, FollowTheRulesOfTheStream) {
    Open("NMEA");
    const std::string gll = Sentence("GPGLL,4200.000,N,00200.000,E,120001,A");
    // The first position has one digit of its latitude changed under the old checksum, and the
    // second breaks off after 30 characters. Poll must skip the one and wait for the rest of the
    // other, which the thread sends.
    cable.Write("noise" + std::string(gga).replace(15, 1, "3") + Sentence("SDDBT,10,M,,") +
                gga.substr(0, 30));
    const std::jthread device([&] { Line::Rest(100), cable.Write(gga.substr(30)); });
    ASSERT_TRUE(live.Poll());
    EXPECT_NEAR(live.Fix().Coord.Lat(), 41, 1e-6);
    EXPECT_EQ(live.Fix().Profundidad, 10);
    EXPECT_FLOAT_EQ(live.Fix().Coord.alt, 545.4f);  // a boat's isn't its depth

    // Sixty sentences without a position don't make Poll give up, though they outnumber the 51
    // that do so further down.
    const std::string headings = Seconds([](int) { return Sentence("SDHDG,230.0,,,1.3,E"); }, 60);
    cable.Write(Sentence("SDDBT,,f,,M,,F") + headings + Sentence("GPGSV,1,1,01,07,10,333,39") + gga);
    ASSERT_TRUE(live.Poll());
    EXPECT_TRUE(live.Fix().Valido);
    EXPECT_EQ(live.Fix().Profundidad, 10);  // the last one that was measured

    Config->Com.Comm_NNEA_Timeout = 30;
    // Outlasts the timeout, so the receiver counts as silent: the depth alone then completes a
    // Poll, with an invalid fix.
    Line::Rest(100);
    cable.Write(Sentence("SDDBT,,f,7,M,,F"));  // goes on when the receiver is dead
    ASSERT_TRUE(live.Poll());
    EXPECT_FALSE(live.Fix().Valido);
    EXPECT_EQ(live.Fix().Profundidad, 7);
    // The first Poll over these 51 ends in the error, yet the next one takes latitude 42 from the
    // same kind of sentence.
    cable.Write(Seconds([&](int) { return gll; }, 51));
    EXPECT_FALSE(live.Poll());
    EXPECT_STREQ(live.error.message, "No se reciben mensajes NMEA de posicion");
    ASSERT_TRUE(live.Poll());
    EXPECT_NEAR(live.Fix().Coord.Lat(), 42, 1e-6);
}

TEST_F(LivePositions, AreThoseOfTheReceiverWhileInstrumentsRepeatThem) {
    Open("NMEA");
    // 41 degrees and 3 minutes, 41.05, to be told from the receiver's 41. It counts while nothing
    // better is heard, is passed over once the receiver speaks, and counts again after its
    // silence.
    const std::string repeated = Sentence("IIRMC,115959,A,4103.00,N,00200.00,E,5,90,010124,,");
    const auto latitude = [&](const std::string& bytes) {
        cable.Write(bytes);
        EXPECT_TRUE(live.Poll());
        return live.Fix().Coord.Lat();
    };
    EXPECT_NEAR(latitude(repeated), 41.05, 1e-6);
    EXPECT_NEAR(latitude(gga), 41, 1e-6);
    EXPECT_NEAR(latitude(repeated + gga), 41, 1e-6);
    Config->Com.Comm_NNEA_Timeout = 30;
    Line::Rest(100);
    EXPECT_NEAR(latitude(repeated), 41.05, 1e-6);
}

TEST_F(LivePositions, CarryWhatTheInstrumentsTellWhileTheyAreHeard) {
    Open("NMEA");
    // The position goes last, so that the instruments are read before the fix is complete. The
    // result is a reference, to be checked before the next call.
    const auto after = [&](const std::string& instruments) -> const TDatosGPSActual& {
        cable.Write(instruments + gga);
        EXPECT_TRUE(live.Poll());
        return live.Fix();
    };
    const std::string plainDepth = Sentence("SDDBT,4.9,f,1.5,M,0.8,F");
    const TDatosGPSActual& fix = after(plainDepth + Sentence("SDDPT,1.5,0.4,") + plainDepth +
                                       Sentence("SDMTW,,C") + Sentence("WIMWV,90.0,R,36.0,K,A") +
                                       Sentence("WIMWV,90.0,T,20.0,N,V") + Sentence("HEHDT,180.0,T"));
    // 1.5 + 0.4 of the SDDPT; the plain 1.5 before and after it must not win.
    EXPECT_FLOAT_EQ(fix.Profundidad, 1.9f);  // from the surface
    EXPECT_FLOAT_EQ(fix.Viento_Rel_Vel, 10);
    EXPECT_NEAR(fix.Viento_Rel_Ang, M_PI / 2, 1e-6);
    EXPECT_TRUE(fix.Hay_Profundidad && fix.Hay_Viento_Rel && fix.Hay_Rumbo_Proa);
    EXPECT_FALSE(fix.Hay_Temp_Agua || fix.Hay_Viento);  // blank, and declared invalid

    Config->Com.Comm_NNEA_Timeout = 30;
    Line::Rest(100);
    const TDatosGPSActual& silent = after("");
    EXPECT_FALSE(silent.Hay_Profundidad || silent.Hay_Viento_Rel || silent.Hay_Rumbo_Proa);

    const TDatosGPSActual& byLog = after(Sentence("SDVHW,234.3,T,233.0,M,6.6,N,12.3,K"));
    EXPECT_TRUE(byLog.Hay_Vel_Agua && byLog.Hay_Rumbo_Proa);
    EXPECT_NEAR(byLog.Rumbo_Proa, 234.3 * M_PI / 180, 1e-4);
}

TEST_F(LivePositions, TellTheAirSpeedThatAFlightInstrumentMeasures) {
    Open("NMEA");
    // 36 km/h give 10 m/s and 54 give 15. The first row has no speed and a blank temperature, so
    // one condition, speed > 0, serves both flags. These sentences complete a Poll without a GGA
    // beside them.
    for (const auto& [sentence, speed] : {std::pair("VMVABD,545.4,M,530.0,M,-1.1,,,MS,0.0,KH,,C", 0.f),
                                          {"VMVABD,545.4,M,530.0,M,-1.1,,,MS,36.0,KH,12.4,C", 10.f},
                                          {"D,-11,95000,0,54,12,0,0,0,,,0,", 15.f}}) {
        cable.Write(Sentence(sentence));
        ASSERT_TRUE(live.Poll());
        EXPECT_FLOAT_EQ(live.Fix().Vel_Aire, speed) << sentence;
        EXPECT_EQ(live.Fix().Hay_Vel_Aire, speed > 0) << sentence;
        EXPECT_EQ(live.Fix().Hay_Temperatura, speed > 0) << sentence;
    }
}

TEST_F(LivePositions, KnowTheDepthBelowTheSurfaceOrTheKeel) {
    Open("NMEA");
    // The offset is added with its sign: 5.3 + 0.4 is 5.7 from the surface, 5.3 - 1.1 is 4.2 below
    // the keel, and a blank one changes nothing.
    for (const auto& [sentence, depth] :
         {std::pair("SDDPT,5.3,0.4,", 5.7f), {"SDDPT,5.3,-1.1", 4.2f}, {"SDDPT,5.3,", 5.3f}}) {
        cable.Write(Sentence(sentence) + gga);
        ASSERT_TRUE(live.Poll());
        EXPECT_FLOAT_EQ(live.Fix().Profundidad, depth) << sentence;
    }
}

TEST_F(LivePositions, AreJoinedByTheAuxiliaryPortAndRepeated) {
    PseudoTerminal instruments, plotter;
    // These are places in the list given to Plug, counted from 0: the cable, the instruments, the
    // plotter.
    Config->puertos[0].auxPort = 1, Config->puertos[0].auxPort2 = 2;
    Plug(cable.Path() + ":" + instruments.Path() + ":" + plotter.Path(), "NMEA");
    ASSERT_TRUE(
        LProtocolos->ConectaL(live.monitor, live.version, ORDER_Live, 0, live.port, false, live.error));
    // Written first and given time, so that it is waiting when the receiver's fix comes. Its
    // latitude is 1.05, hence the limit of 2.
    instruments.Write(Sentence("YXMTW,17,C") + Sentence("IIRMC,115959,A,0103.00,N,00200.00,E,5,90,010124,,"));
    Line::Rest(100);
    cable.Write(NmeaSecond(0));
    ASSERT_TRUE(live.Poll());
    EXPECT_GT(live.Fix().Coord.Lat(), 2);  // not the place that the instruments repeat
    EXPECT_TRUE(live.Fix().Hay_Temp_Agua);
    EXPECT_THAT(plotter.ReadUntil("\n"), testing::StartsWith("$GNGGA"));
}

TEST_F(LivePositions, OfRadiosNameTheStation) {
    Open("APRS");
    // The status has no position, so Poll goes on to the second line and the first is kept among
    // the useless ones.
    cable.Write("N0CALL>APRS:>just a status\r\nN0CALL>APRS:=/5L!!<*e7>7P[\r\n");
    ASSERT_TRUE(live.Poll());
    EXPECT_STREQ(live.Fix().Id_Movil, "N0CALL");
    EXPECT_NEAR(live.Fix().Coord.Lon(), -72.75, 1e-4);
    DString useless;
    Protocolo.UltimosMensajesRxErroneos(useless);
    EXPECT_THAT(useless.c_str(), HasSubstr("just a status"));

    Open("Kenwood nmea");
    cable.Write(Sentence("GPWPL,4100.000,N,00200.000,E,EA3XYZ"));
    ASSERT_TRUE(live.Poll());
    EXPECT_STREQ(live.Fix().Id_Movil, "EA3XYZ");
}

}  // namespace
