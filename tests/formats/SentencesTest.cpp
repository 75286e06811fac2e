/*
 * Checks the reading and writing of position sentences: NMEA lines through TComandaNMEA and APRS
 * packets through Lee_Posicion_ID. Lee splits a line into words and checks its sum, then a second
 * call takes a fix, course, waypoint or route out of those words, so the order of the two matters.
 * The members sentence and fix live through a whole test, and what an earlier line left in them,
 * such as the date, completes a later one.
 */
#include "formats/WithFormats.h"
#include "formats/sentences/AprsPackets.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "formats/sentences/TErrorPr.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

class Sentences : public WithFormats {
protected:
    bool Fix(const char* line) {
        return sentence.Lee(line, problem) && sentence.Lee_Posicion_NMEA(fix, port, "");
    }

    static std::string Line(const TComandaNMEA& written) {
        DString line;
        written.Forma_Str_Enviar(line);
        return line.c_str();
    }

    TComandaNMEA sentence;
    TDatosGPSActual fix;
    TConfigPuerto port;
    TErrorPr problem;
};

TEST_F(Sentences, AreFramedAndChecked) {
    // A line without a sum, or with a wrong one, is still read but marked not valid; a sum cut to
    // one digit is refused. Noise before the dollar sign is skipped.
    const struct {
        const char* line;
        bool read, valid;
    } cases[] = {
        {"noise$GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,*47\r\n", true, true},
        {"$GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,*48", true, false},
        {"$GPGGA,123519", true, false},
        {"$GPGGA,123519*4", false, false},
        {"GPGGA", false, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(sentence.Lee(c.line, problem), c.read) << c.line;
        EXPECT_EQ(sentence.checksumValid, c.valid) << c.line;
    }
    sentence.Lee("$GNVTG,,1,,*00", problem);
    EXPECT_STREQ(sentence.kind, "VTG");
    EXPECT_EQ(sentence.words.Numero, 5);
}

TEST_F(Sentences, MakeFixesThatPassMidnight) {
    ASSERT_TRUE(Fix("$GPRMC,235959,A,4807.038,N,01131.000,W,10.0,90.0,311223,003.1,W"));
    EXPECT_THAT(fix.Coord, LiesAt(48.1173, -11.516667));
    EXPECT_NEAR(fix.Velocidad, 5.148, 0.001);
    // GGA carries no date, so a time earlier than the last one, 23:59:59, moves the kept day on to
    // 1 January 2024. 1000 feet are 304.8 m.
    ASSERT_TRUE(Fix("$GPGGA,000000.5,4807.038,S,01131.000,E,2,03,0.9,1000,F,46.9,M,,"));
    EXPECT_EQ(fix.Hora, TTemps(2024, 1, 1, 0, 0, 0.5f));
    EXPECT_TRUE(fix.Valido && fix.Diferencial);
    EXPECT_FLOAT_EQ(fix.Coord.alt, 304.8f);

    ASSERT_TRUE(Fix("$GPRMC,000000,A,4807.038,N,01131.000,W,0.0,,010124,003.1,W"));  // it stands
    EXPECT_EQ(fix.Rumbo, -1);
    EXPECT_EQ(fix.Rumbo_Magnetico, -1);

    EXPECT_FALSE(Fix("$GPGGA,000001,4807,S,01131.000,E,1,03"));
    Config->TiempoReal.MINSatellitesPosition = 4;
    EXPECT_TRUE(Fix("$GPGGA,000002,4807.038,S,01131.000,E,1,03") && !fix.Valido);
}

// The courses of one moment, as a boat's receiver tells them.
TEST_F(Sentences, TellTheMagneticCourse) {
    constexpr double kDegree = M_PI / 180;
    const std::string rmc = "$GPRMC,094737,A,5251.0093,N,00518.8170,E,5.6,230.5,200818,";
    // East variation is subtracted, 230.5 - 1.4 = 229.1, and west is added, 231.9; fix holds
    // radians.
    for (const auto& [variation, magnetic] : {std::pair{"1.4,E,A", 229.1}, {"1.4,W,A", 231.9}}) {
        ASSERT_TRUE(Fix((rmc + variation).c_str()));
        EXPECT_NEAR(fix.Rumbo_Magnetico, magnetic * kDegree, 1e-4);
    }
    ASSERT_TRUE(Fix((rmc + ",,A").c_str()));
    EXPECT_EQ(fix.Rumbo_Magnetico, -1);  // the true one is none
    // The second line leaves the magnetic word empty, and the result of the first must stand.
    for (const char* vtg : {"$GPVTG,230.5,T,229.1,M,5.6,N,10.4,K,A", "$GPVTG,230.5,T,,M,5.6,N,10.4,K,A"}) {
        sentence.Lee(vtg, problem);
        ASSERT_TRUE(sentence.Lee_Velocidad_Rumbo_Real_VTG(fix.Velocidad, fix.Rumbo, fix.Rumbo_Magnetico));
        EXPECT_NEAR(fix.Rumbo_Magnetico, 229.1 * kDegree, 1e-4);
    }
}

TEST_F(Sentences, FromBeforeTheReceiverKnowsTheDateLieInThePast) {
    // Two-digit years from 70 on belong to the 1900s, and 69 to the 2000s.
    for (const auto& [date, year] :
         {std::pair{"060180", 1980}, {"220899", 1999}, {"010170", 1970}, {"010169", 2069}}) {
        ASSERT_TRUE(Fix(
            (std::string("$GPRMC,120000,A,4807.038,N,01131.000,W,10.0,90.0,") + date + ",003.1,W").c_str()));
        EXPECT_EQ(fix.Hora.Anyo, year);
    }
}

TEST_F(Sentences, ThatWeWriteAreReadByGpsd) {
    // Longitude comes first. The latitude is 47 degrees and 59.999994 minutes, which rounds to
    // 60.000 and must carry into 4800.000 instead of giving 4760.000.
    fix.Coord.SetDegrees(-0.5, 47.9999999);
    fix.Hora = TTemps(2024, 3, 5, 9, 3, 5);
    fix.Velocidad = 5.148f, fix.Rumbo = float(M_PI);
    sentence.Pon_Punt_Tiempo_Real("RMC", fix, -1);
    EXPECT_THAT(Line(sentence),
                StartsWith("$GPRMC,090305.000,A,4800.000,N,00030.000,W,10.0,180.0,050324,000.0,E*"));
    std::string log;
    for (; fix.Hora.Segundo < 9; fix.Hora.Segundo++) {
        // GGA and RMC of the same second go together, for seconds 5 to 8, since of the two just
        // RMC names the day.
        for (const char* kind : {"GGA", "RMC"}) {
            TComandaNMEA written;
            written.Pon_Punt_Tiempo_Real(kind, fix, -1);
            log += Line(written);
        }
    }
    files.Set("a.nmea", log);
    EXPECT_THAT(Run("gpsdecode < a.nmea | jq -c '[.time, .lat + 0, .lon + 0, .track + 0]'"),
                HasSubstr(R"(["2024-03-05T09:03:07.000Z",48,-0.5,180])"));
}

TEST_F(Sentences, CarryWaypointsAndRoutesInEachDialect) {
    TBalizas known;
    TBaliza& home = known.Anyade();
    home.Coord = TPuntoGrados(11.5, 48.25, 120);
    // A comma would split the sentence and so is written as a blank; the line break tag gives
    // another, hence the two blanks expected between door and back.
    home.SetAllSubStrings("Home", "door,<br>back", "Waypoint");
    TRuta route, received;
    for (int i = 0; i < 7; i++) route.Anyade() = home;
    // Leaves the line parsed in sentence, so the matching read must follow before the next send.
    const auto send = [&](const char* name, auto write) {
        TComandaNMEA_Tx written(name);
        write(written);
        EXPECT_TRUE(sentence.Lee(Line(written).c_str(), problem) && sentence.checksumValid);
        return Line(written);
    };

    TBaliza read;
    send("WPL", [&](TComandaNMEA& s) { s.Pon_Baliza_Mag(home); });
    sentence.Lee_Baliza_Mag(read);
    EXPECT_STREQ(read.GetSubString(TBaliza::Description), "door  back");
    EXPECT_EQ(read.Coord.alt, 120);
    send("WPL", [&](TComandaNMEA& s) { s.Pon_Baliza_MLR(home); });
    sentence.Lee_Baliza_MLR(read);
    EXPECT_STREQ(read.GetSubString(TBaliza::Name), "HOME");
    EXPECT_THAT(send("WPL", [&](TComandaNMEA& s) { s.Pon_Baliza_Galileo(home); }),
                HasSubstr(",4815.000,N,01130.000,E,,Home door  back  ,0120*"));

    int total = 0, index = 0;
    // Five of the seven points go into the first sentence, so the second of two holds the last
    // two.
    EXPECT_THAT(send("RTE", [&](TComandaNMEA& s) { s.Pon_Ruta_MLR(route, 2, 1); }),
                testing::ContainsRegex(",2,2,C,..,HOME,HOME\\*"));
    route.nombre = "Tour.rte";
    send("RTE", [&](TComandaNMEA& s) { s.Pon_Ruta_Mag(route, 1, 1); });
    sentence.Lee_Ruta_Mag(received, known, total, index, true);
    EXPECT_EQ(received.Numero(), 7);
    // Route points are looked up by name in the waypoints given, so an empty list is an error.
    EXPECT_THROW(sentence.Lee_Ruta_Mag(received, TBalizas(), total, index, true), TErrorPr);
}

TEST_F(Sentences, OfAprsGiveThePositionsOfItsPublishedExamples) {
    // Degrees and minutes are joined: 4903.50N is 49 + 3.5 / 60 = 49.058333. The fourth packet is
    // compressed, and the last carries its latitude, 33 degrees 25.64 minutes, in the destination
    // S32UVT.
    const struct {
        const char* packet;
        double latitude, longitude;
    } cases[] = {
        {"N0CALL>APRS,WIDE:!4903.50N/07201.75W-Test", 49.058333, -72.029167},
        {"N0CALL>APRS:@092345z4903.50N/07201.75W>", 49.058333, -72.029167},
        {"N0CALL>APRS:;LEADER   *092345z4903.50N/07201.75W>", 49.058333, -72.029167},
        {"N0CALL>APRS:=/5L!!<*e7>7P[", 49.5, -72.750004},
        {"N0CALL>S32UVT:`(_fn\"Oj/", 33 + 25.64 / 60, -112 - 7.74 / 60},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(Lee_Posicion_ID(c.packet, fix, port, problem) && fix.Valido) << c.packet;
        EXPECT_THAT(fix.Coord, LiesAt(c.latitude, c.longitude)) << c.packet;
        EXPECT_STREQ(fix.Id_Movil, "N0CALL");
    }
    // A status holds no position, e is no hemisphere letter and the last has no sender.
    for (const char* packet : {"N0CALL>APRS:>status", "N0CALL>APRS:!4903.50N/07201.75e-", "no packet"})
        EXPECT_FALSE(Lee_Posicion_ID(packet, fix, port, problem)) << packet;
}

}  // namespace
