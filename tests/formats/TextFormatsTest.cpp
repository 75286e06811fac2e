// Files written by hand, as other programs and devices write them.
#include "formats/WithFormats.h"
#include "formats/text/TLectorTXTMapsource.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

using TextFormats = WithFormats;

double Utc(int year, int month, int day, int hour, int minute, float second) {
    return TTemps(year, month, day, hour, minute, second).Segs1970();
}

TEST_F(TextFormats, TrkInUtmAndDegreesOfAnOlderVersion) {
    // The degree signs are Latin-1 in one line and UTF-8 in another, and one point gives longitude
    // before latitude, so the letters N, S, E and W decide which is which. Two-digit years fall on
    // both sides of 2000: 99 is 1999 and 24 is 2024.
    const auto track =
        Open("a.trk",
             "G  WGS 84\r\nN  Jos\xE9\r\nV  -1.5 2.5 3 2400 5 800 12.5 -1.0 0\r\nE 0|1|||0|999999999\r\n"
             "T  31T 500000.0 4538757.1 05-MAR-99 08:05:09\r\nU  1\r\n"
             "T  A 2.5\xBAW 41.25\xBAS 05-MAR-24 08:05:09.500 N 120 3 0 0 0 1 294.15 7 -1 359 140 80 -1\r\n"
             "T  A 41.26ºS 2.5ºW 05-MAR-24 08:06:00\r\nF\r\nT  A 1ºN 1ºE 05-MAR-24 08:05:10\r\n");
    ASSERT_EQ(track->NumeroPuntos(), 3);
    EXPECT_STREQ(track->piloto, "José");
    EXPECT_EQ(track->vario_min_fijo, -1.5f);
    EXPECT_EQ(track->altura_max_fija, 2400);
    // An easting of 500000 is the middle of its zone, which for zone 31 is 3ºE.
    EXPECT_THAT(track->puntos[0].Coord, LiesAt(41, 3));
    EXPECT_EQ(track->puntos[0].Temps.segs, Utc(1999, 3, 5, 8, 5, 9));
    const TPuntVol& point = track->puntos[1];
    EXPECT_THAT(point.Coord, LiesAt(-41.25, -2.5));
    EXPECT_EQ(point.Temps.segs, Utc(2024, 3, 5, 8, 5, 9.5f));
    EXPECT_THAT(Save(*track, "b.trk"),
                HasSubstr("ºW 05-MAR-24 08:05:09.500 N 120.000000 3.000000 0.000000 0.000000 0 1.000000 "
                          "294.149994 7 -1.000000 358 140 80 -1\r\n"));

    EXPECT_FALSE(TVolGPS().Lee(files.Set("c.trk", "G  Atlantis\r\n"), error));
    EXPECT_EQ(Error(), "Unknown datum: Atlantis");
}

TEST_F(TextFormats, ABreakBeforeTheCopyThatStartsASectionMovesToTheCopy) {
    // The break (N) stands on the point that ends the old stretch, and the next line repeats that
    // point with a section of its own. Left where it is, the break would cut the leg from 08:00 to
    // 08:10, so it moves from point 1 to point 2.
    const auto track =
        Open("a.trk",
             "U  1\nT  A 41ºN 3ºE 05-MAR-24 08:00:00 s\nT  A 41.1ºN 3ºE 05-MAR-24 08:10:00 N\n"
             "T  A 41.1ºN 3ºE 05-MAR-24 08:10:00 s\nt 255|\nT  A 41.2ºN 3ºE 05-MAR-24 08:20:00 s\n");
    EXPECT_THAT(Breaks(*track), ElementsAre(2));
}

TEST_F(TextFormats, IgcOfTodaysRecorders) {
    const std::string text =
        "AXCS123\r\nHFDTEDATE:150723,01\r\nHFPLTPILOTINCHARGE: Ann\r\nHFFTYFRTYPE:Logger\r\n"
        "HFTZNTIMEZONE:+5.50\r\nI033638FXA3942VAR4345ENL\r\n\r\n\r\n"
        "B2359504510123N00712345EA00000-0012015-012123\r\nB23595\r\n"
        "B0000104510123S00712345WV00000-0003015+025123\r\nG1234\r\n";
    const auto track = Open("a.igc", text);
    EXPECT_THAT(Error(), HasSubstr("left out: 1."));
    ASSERT_EQ(track->NumeroPuntos(), 2);
    EXPECT_STREQ(track->piloto, "Ann");
    // The offset is held as what is added to local time to reach UTC, so a zone of +5.50 is
    // negative.
    EXPECT_EQ(track->Hora_Local_Vol().segs, -5.5 * 3600);
    EXPECT_THAT(track->puntos[0].Coord, LiesAt(45 + 10.123 / 60, 7 + 12.345 / 60));
    // The header's date is the 15th; the clock goes from 23:59:50 to 00:00:10, which begins the
    // 16th.
    EXPECT_EQ(track->puntos[1].Temps.segs, Utc(2023, 7, 16, 0, 0, 10));
    EXPECT_EQ(track->puntos[0].Altura(), -12);
    EXPECT_EQ(track->puntos[0].AlturaBaro, -9999);
    EXPECT_FLOAT_EQ(track->puntos[0].Vario, -1.2f);

    // An unchanged flight is written back byte for byte, as its signature in the G record would
    // not fit otherwise. Once the signature is given up, the header is written anew, the G record
    // goes and a new date record stands before the first fix after midnight.
    EXPECT_EQ(Save(*track, "signed.igc"), text);
    track->CancelaFirmaIGC_ModifPuntos();
    track->Set_Hora_Local(-3600, false);
    const std::string written = Save(*track, "edited.igc");
    EXPECT_THAT(written, HasSubstr("HFFTYFRTYPE:Logger\r\nHFTZNTIMEZONE:1\r\n"));
    EXPECT_THAT(written, HasSubstr("HFTZOTimezone:1\r\n"));
    EXPECT_THAT(written, HasSubstr("I033638FXA3942VAR4345ENL\r\n"
                                   "B2359504510123N00712345EA00000-0012015-012123\r\nHFDTE160723\r\n"
                                   "B0000104510123S00712345WV00000-0003015+025123\r\n"));
    EXPECT_THAT(written, Not(HasSubstr("G1234")));

    Run("mv signed.igc b.igc && python3 -m zipfile -c b.igz b.igc");
    EXPECT_TRUE(Open(files / "b.igz")->bits.nuevo);
    EXPECT_FALSE(TVolGPS().Lee(files.Set("c.igc", "B2359504510123N00712345EA0000000012\r\n"), error));
    EXPECT_THAT(Error(), StartsWith("Record HFDTE"));

    const struct {
        const char* zone;
        double hours;
    } zones[] = {{"0.0", 0}, {"+05:30", 5.5}, {"-03:30", -3.5}};
    for (const auto& [zone, hours] : zones) {
        const auto flight = Open("zone.igc", "AXCS123\r\nHFDTE150723\r\nHFTZNTIMEZONE:" + std::string(zone) +
                                                 "\r\nB2359504510123N00712345EA00000-0012\r\n");
        EXPECT_EQ(flight->hora_local_fijada, hours != 0) << zone;
        EXPECT_EQ(flight->hora_local.segs, -hours * 3600) << zone;
    }
}

TEST_F(TextFormats, Plt) {
    // 45245.5 counts days from 30 December 1899, so it is noon of 15 November 2023. An altitude of
    // -777 means none and 1000 feet are 304.8 metres. The file announces two points, yet the three
    // that follow are read.
    const std::string rest =
        "\r\nWGS 84\r\nAltitude is in Feet\r\nReserved 3\r\n0,4,255,Walk,1,0,2,8421376\r\n2\r\n"
        "45.1,7.2,0,-777,45245.5\r\n\r\n45.2,7.2,1,1000,45245.75\r\n45.3,7.2,0,0,45245.8\r\n";
    const auto track = Open("a.plt", "OziExplorer Track Point File Version 2.1" + rest);
    ASSERT_EQ(track->NumeroPuntos(), 3);
    EXPECT_EQ(track->puntos[0].Temps.segs, kNoon);
    EXPECT_LT(track->puntos[0].Altura(), -999);
    EXPECT_FLOAT_EQ(track->puntos[1].Altura(), 304.8f);
    EXPECT_THAT(Save(*track, "b.plt"),
                HasSubstr("0,4,255,Walk,1,0,0,8421376,0,0,8421376\r\n3\r\n"
                          "45.100000,  7.200000,0,   -777,45245.500000, 15-NOV-23, 12:00:00\r\n"
                          "45.200000,  7.200000,1,   1000,"));
    // The same lines under version 1.0 give no break, so the 1 in the third column is not taken
    // for one there.
    EXPECT_THAT(Breaks(*Open("old.plt", "OziExplorer Track Point File Version 1.0" + rest)), ElementsAre());
    const std::string oneBad =
        "OziExplorer Track Point File Version 2.1" + rest + "junk\r\n45.4,7.2,0,0,45245.9\r\n";
    EXPECT_EQ(Open("junk.plt", oneBad)->NumeroPuntos(), 4);
    // Where a field is lost, the colour stands in the place of the width.
    std::string lost = rest;
    lost.replace(lost.find("0,4,255"), 7, "4,16711680");
    EXPECT_LE(Open("lost.plt", "OziExplorer Track Point File Version 2.1" + lost)->ancho, 100);
}

// The checksum of an NMEA sentence is the exclusive or of the characters between $ and *, in two
// hexadecimal digits.
std::string Sentence(const std::string& fields) {
    int sum = 0;
    for (const char c : fields) sum ^= c;
    return "$" + fields + DString().Dsprintf("*%02X\r\n", sum).c_str();
}

TEST_F(TextFormats, AnNmeaLogGivesTheFixesThatGpsdFinds) {
    std::string log = "# a receiver\n", onBoat;
    for (const auto& [time, date] :
         {std::pair("235958", "311223"), {"235959", "311223"}, {"000000", "010124"}}) {
        // time + 4 skips four characters of the time and leaves the seconds, which serve as
        // minutes of latitude: 235958 gives 4858.038, that is 48º 58.038'. So the fixes lie apart.
        const std::string place = std::string("48") + (time + 4) + ".038,N,01131.000,W,";
        // The GGA comes before the RMC with the date, so at midnight a fix must not take the date
        // of the one before.
        log += Sentence(std::string("GNGGA,") + time + "," + place + "1,08,0.9,545.4,M,46.9,M,,");
        log += Sentence(std::string("GNRMC,") + time + ",A," + place + "022.4,084.4," + date + ",003.1,W");
        log += "\r\n$GPGGA,2359\r\n";
    }
    const auto track = Open("a.nmea", log);
    EXPECT_THAT(Error(), HasSubstr("left out: 3."));
    std::string ours;
    ASSERT_EQ(track->NumeroPuntos(), 3);
    EXPECT_EQ(track->Duracion().segs, 2);
    for (const TPuntVol& point : track->puntos.Block().subspan(1)) {  // gpsd learns the cycle from the first
        ours += DString().Dsprintf("%s %.0f %.0f %.1f\n", Set_Temps_GPX(point.Temps).SubString(0, 19).c_str(),
                                   point.Coord.Lat() * 1e4, point.Coord.Lon() * 1e4, point.Altura());
    }
    EXPECT_EQ(
        ours,
        Run("gpsdecode < a.nmea | jq -sr 'map(select(.class == \"TPV\" and .time)) | unique_by(.time)[] | "
            "\"\\(.time[:19]) \\(.lat * 1e4 | round) \\(.lon * 1e4 | round) \\(.altMSL + 0)\"'"));
    EXPECT_TRUE(Open("receiver.log", log)->bits.nuevo);

    // On a boat the instruments repeat the place, late and rounded, and go on when the receiver is silent.
    for (const char* time : {"000000", "000001", "000009", "000010"})
        log += Sentence(std::string("IIRMC,") + time + ",A,4830.04,N,01131.00,W,22,84,010124,3,W");
    // Another log, joined to this one.
    log += Sentence("IIRMC,120000,A,4830.04,N,01131.00,W,22,84,241223,3,W");
    // Three fixes are the receiver's. The instruments at 000000 and 000001 repeat what it covers,
    // those at 000009 and 000010 fill the silence after it, and the joined log adds one.
    EXPECT_EQ(Open("boat.txt", log)->NumeroPuntos(), 6);
}

TEST_F(TextFormats, AnNmeaExportHasAFixEachSecondAndAtTheEnd) {
    TVolGPS track;
    FillStraight(track, 4);
    EXPECT_THAT(Save(track, "a.nmea"),
                StartsWith("$GPGGA,120000.000,4100.00000,N,00300.00000,E,1,4,0,100.0,M,0,M,0,0*"));
    // A fix a second from 0 to 30 makes 31. A track that ends at 30.4 or 30.6 gets one more at its
    // true end, so neither its length nor its last place is rounded.
    for (const double last : {30.0, 30.4, 30.6}) {
        track.puntos.Last().Temps = track.puntos[0].Temps + last;
        Save(track, "a.nmea");
        const auto read = Open(files / "a.nmea");
        EXPECT_EQ(read->NumeroPuntos(), last > 30 ? 32 : 31);
        EXPECT_NEAR(read->Duracion().segs, last, 0.001);
        EXPECT_LT(Distancia(read->puntos.Last().Coord, track.puntos.Last().Coord), 0.1);
    }
    for (TPuntVol& point : track.puntos) point.Temps = 0;
    Save(track, "drawn.nmea");
    EXPECT_EQ(Open(files / "drawn.nmea")->NumeroPuntos(), 4);
}

TEST_F(TextFormats, AMagellanLogHasItsDateInEitherField) {
    // An altitude of 0 counts as none in this format, and the date stands right after the A or one
    // field later.
    const auto track = Open("a.log", Sentence("PMGNTRK,4100.000,N,00300.000,E,1000,F,120000.00,A,151123") +
                                         Sentence("PMGNTRK,4101.000,N,00300.000,E,0,M,120100.00,A,,151123"));
    ASSERT_EQ(track->NumeroPuntos(), 2);
    EXPECT_EQ(track->puntos[0].Temps.segs, kNoon);
    EXPECT_EQ(track->puntos[1].Temps.segs, kNoon + 60);
    EXPECT_FLOAT_EQ(track->puntos[0].Altura(), 304.8f);
    EXPECT_LT(track->puntos[1].Altura(), -999);
}

// The lines up to X are samples of altitude and speed: 20350 stands for 350 metres, and 45 km/h
// are 12.5 m/s. The 4 at the end is the number of seconds between samples.
constexpr const char* kCmp =
    "20350 45\n360 54\nX\n0\n15\n11\n2023\n12\n0\nAnn\nHill\n\n\n\n\n77\n0\n3.5\n4\n";
constexpr const char* kHrm =
    "[Params]\nDate=20231115\nStartTime=12:00:00.0\nInterval=4\n\n[HRData]\n25\t0\n140\t0\n";
// The first column is the time in seconds, so 8.5 and 12.5 lie 4 seconds apart. Reading ends at
// END, which leaves the row behind it out.
constexpr const char* kCsv = "a\nb\nc\nDate,2023-11-15\ne\nf\n8.5,90\n12.5,140.7\nEND\n13,1\n";

TEST_F(TextFormats, InstrumentsWithoutPositions) {
    const auto vario = Open("a.cmp", kCmp), pulse = Open("a.hrm", kHrm), table = Open("a.csv", kCsv);
    for (const TVolGPS* track : {vario.get(), pulse.get(), table.get()}) {
        ASSERT_EQ(track->NumeroPuntos(), 2);
        EXPECT_NEAR(track->Duracion(), 4, 1e-5);
        EXPECT_TRUE(track->bits.nuevo);
    }
    // The vario's date is in local time, so the global offset is added to reach UTC.
    EXPECT_EQ(vario->puntos[0].Temps.segs, kNoon + hora_local_global);
    EXPECT_EQ(vario->puntos[0].Altura(), 350);
    EXPECT_FLOAT_EQ(vario->puntos[0].VelAire(), 12.5f);
    EXPECT_STREQ(vario->serie_gps, "77");
    EXPECT_FALSE(pulse->puntos[0].TieneHRMPulso());
    EXPECT_EQ(table->puntos[1].GetHRMPulso(), 140);
}

constexpr const char* kMapSource =
    "Grid\tLat/Lon hddd\xB0mm.mmm'\nDatum\tWGS 84\n\n"
    "Waypoint\tA\tTop; 24\" wide\tUser Waypoint\tS33 52.000 W070 40.000\t100 ft\t\t\t"
    "Symbol & Name\tUnknown\tSummit\n"
    "Route\tTour\nRoute Waypoint\tA\nRoute Waypoint\tB\n"
    "Track\tDay 1\nTrackpoint\tN41 23.456 E002 10.500\t10/22/2007 12:30:00 AM\t10 m\n"
    "Trackpoint\tN41 24.000 E002 10.500\t10/22/2007 1:30:00 PM\t\n";

TEST_F(TextFormats, MapSource) {
    TBalizas waypoints;
    TRuta route;
    TVolGPS track;
    ASSERT_TRUE(LectorTXTMapsource.Lee(files.Set("a.txt", kMapSource), error, &waypoints, &route, &track));
    ASSERT_EQ(waypoints.Numero(), 1);
    EXPECT_THAT(waypoints[0].Coord, LiesAt(-33 - 52 / 60.0, -70 - 40 / 60.0));
    EXPECT_FLOAT_EQ(waypoints[0].Coord.alt, 30.48f);
    EXPECT_STREQ(waypoints[0].GetSubString(TBaliza::Description), "Top; 24\" wide");
    // B is not among the waypoints and so has no place, which leaves the route with A.
    EXPECT_EQ(route.Numero(), 1);
    ASSERT_EQ(track.NumeroPuntos(), 2);
    EXPECT_EQ(track.puntos[0].Temps.segs, Utc(2007, 10, 22, 0, 30, 0));
    EXPECT_EQ(track.puntos[1].Temps.segs, Utc(2007, 10, 22, 13, 30, 0));

    // Later versions have another column, which the header tells.
    TBalizas later;
    // Temperature stands before the display mode and the symbol. Read by the older order, the
    // symbol would come from the wrong column, so the Header line has to set the order.
    const char* withTemperature =
        "Grid\tLat/Lon hddd.ddddd\n"
        "Header\tName\tDescription\tType\tPosition\tAltitude\tDepth\tProximity\tTemperature\t"
        "Display Mode\tColor\tSymbol\n"
        "Waypoint\tA\t\tUser Waypoint\tN41.0 E3.0\t\t\t\t12 C\tSymbol & Name\tUnknown\tSummit\n";
    ASSERT_TRUE(LectorTXTMapsource.Lee(files.Set("c.txt", withTemperature), error, &later, nullptr, nullptr));
    EXPECT_STREQ(later[0].GetSubString(TBaliza::Symbol), waypoints[0].GetSubString(TBaliza::Symbol));

    const auto shifted =
        Open("b.txt", "Grid\tLat/Lon hddd.ddddd\nDatum\tEuropean 1950\nTrackpoint\tN41.0 E3.0\n");
    // 41ºN 3ºE in European 1950 lies roughly 160 metres from the same figures in WGS 84.
    EXPECT_NEAR(Distancia(shifted->puntos[0].Coord, At(0, 0)), 160, 30);
}

}  // namespace
