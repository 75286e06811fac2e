/*
 * Checks how positions are turned into text and back: one coordinate, the separate fields of a
 * dialog, free text with both coordinates, and the IGC and APRS forms. Each test walks a table of
 * texts and expected degrees, south and west being negative. The form is chosen by a mode number,
 * passed as an argument when writing but taken from the global GeoHooks when reading, so the
 * reading tests that depend on it set it for each case.
 */
#include "geo/positions/TPuntoGrados.h"
#include "support/Near.h"
#include "support/WithDatums.h"

// Expected texts are written with the degree sign in UTF-8.

class Angles : public WithDatums {};

TEST_F(Angles, WritesEachMode) {
    // Mode 0 is decimal degrees, 1 degrees and minutes, 2 adds seconds, 3 is gradians (41.5 / 0.9
    // = 46.1111111), 4 bare signed numbers. In the rounding cases 41.99999999 is 41º59'59.99996",
    // which at one decimal would read 60.0 seconds, so the carry has to run through the minutes
    // into 42º.
    const struct {
        int mode;
        double lat, lon;
        const char* text;
    } cases[] = {
        {0, 41.5, -2.25, "41.500000ºN 2.250000ºW"},
        {1, 41.5, -2.25, "41º30.000'N 002º15.000'W"},
        {2, 41.5, -2.25, "41º30'00.0\"N 002º15'00.0\"W"},
        {3, 41.5, -2.25, "46.1111111gr N -0.0969213gr W"},
        {4, 41.5, -2.25, "41.5000000 -2.2500000"},
        {5, 41.5, -2.25, " "},
        {2, 41.99999999, 0, "42º00'00.0\"N 000º00'00.0\"E"},  // rounding carries through
        {2, 41.49999999, 0, "41º30'00.0\"N 000º00'00.0\"E"},
        {1, 0.99999333, 0.5, "01º00.000'N 000º30.000'E"},
        {-1, -41.5, 0, "41º30'00.0\"S 000º00'00.0\"E"},  // the user's choice
    };
    for (const auto& c : cases) {
        // Starts with text in it to prove that A_Str replaces the content and does not append.
        DString t("left over");
        // The constructor takes longitude first, the reverse of the table.
        TPuntoGrados(c.lon, c.lat).A_Str(t, false, c.mode);
        EXPECT_STREQ(t, c.text);
    }
}

TEST_F(Angles, ReadsOneCoordinate) {
    // A hyphen between numbers separates, so "041-30-36W" is 41 + 30/60 + 36/3600 = 41.51,
    // negative for west. A leading minus covers the minutes too: "-41 30 E" is -41.5. The mode and
    // not the "gr" in the text decides on gradians: 46.1111111 becomes 41.49999999 in mode 3 and
    // stays as it is in mode 0. Without a letter the axis is unknown and the text is refused.
    const struct {
        const char* text;
        int mode;
        bool ok, latitude;
        double value;
    } cases[] = {
        {"41º30'00\"N", 2, true, true, 41.5},
        {"41°30′00″ S", 2, true, true, -41.5},
        {"2.5E", 2, true, false, 2.5},
        {" 2.25ºw ", 2, true, false, -2.25},
        {"41 30 00N", 2, true, true, 41.5},
        {"N 41° 30.600", 2, true, true, 41.51},
        {"S41°30.600", 2, true, true, -41.51},
        {"041-30-36W", 2, true, false, -41.51},
        {"41:30:36 N", 2, true, true, 41.51},
        {"41°30’36” N", 2, true, true, 41.51},
        {"-41 30 E", 2, true, false, -41.5},
        {"46.1111111gr N", 3, true, true, 41.49999999},
        {"46.1111111gr N", 0, true, true, 46.1111111},
        {"46.5gr N", 4, true, true, 46.5},
        {"2.5", 2, false, false, 0},
        {"North", 2, false, false, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        GeoHooks.Modo_Grados_Min_Seg = c.mode;
        bool latitude = false;
        double value = 0;
        DString error;
        ASSERT_EQ(TPuntoGrados::Lee_Coord(c.text, latitude, value, error), c.ok);
        // An error text must be there exactly when the reading fails.
        EXPECT_EQ(error.strlen() == 0, c.ok);
        EXPECT_EQ(latitude, c.latitude);
        EXPECT_NEAR(value, c.value, 1e-8);
    }
}

TEST_F(Angles, ReadsTheFieldsOfADialog) {
    // Sixty minutes are accepted and make the next degree, but anything above sixty or below zero
    // is refused. The sign argument multiplies the result, and a minus in the degrees covers the
    // minutes: "-3" and "30" give -3.5. In mode 3, 10 gradians are 9 degrees, and longitude counts
    // from Paris, 2.337229 east of Greenwich, hence 11.337229.
    const struct {
        int mode;
        bool latitude;
        const char *d, *m, *s;
        double sign;
        bool ok;
        double value;
    } cases[] = {
        {0, true, "41.5", "", "", 1, true, 41.5},    {1, true, "41", "30.6", "", -1, true, -41.51},
        {2, true, "41", "30", "36", 1, true, 41.51}, {2, true, "-3", "30", "0", 1, true, -3.5},
        {2, true, "41", "60", "0", 1, true, 42},     {2, true, "41", "30", "60.0001", 1, false, 7},
        {1, true, "41", "-0.0001", "", 1, false, 7}, {3, false, "10", "", "", 1, true, 11.337229166666667},
        {4, false, "-2.25", "", "", 1, true, -2.25},
    };
    for (const auto& c : cases) {
        GeoHooks.Modo_Grados_Min_Seg = c.mode;
        // A value no case expects from a good reading, so the refused ones show that it was left
        // alone.
        double value = 7;
        DString error;
        EXPECT_EQ(TPuntoGrados::Lee_GGMMSS(c.latitude, value, c.d, c.m, c.s, c.sign, error, false), c.ok);
        EXPECT_NEAR(value, c.value, 1e-12) << c.mode << " " << c.d;
    }
}

TEST_F(Angles, ReadsWhatPeoplePaste) {
    // All spell 41º23'45"N 2º10'5"E. With dots throughout, a last group of three digits holds
    // thousandths of a minute: 23.750 is 23'45", whereas 23.45 is 23 minutes and 45 seconds.
    // Heights and accuracies after the position are ignored. One literal is cut in pieces because
    // a hex escape would otherwise swallow the digits that follow it.
    const char* good[] = {
        "41º23'45\"N 2º10'5\"E",
        "41°23'45\"N 2°10'5\"E",
        "N 41º23'45\" E 2º10'5\"",
        "41°23′45″N, 2°10′5″E",
        "41\xBA"
        "23'45''N 2\xB0"
        "10\xB4"
        "5\"E",
        "41 23 45 N 2 10 5 E",
        "41°\u00A023′\u00A045″\u00A0N, 2°\u202F10′\u200905″\u00A0E",
        "2º10'5\"E 41º23'45\"N",
        "41.3958333,2.1680556",
        "41.3958333N2.1680556E",
        "41,3958333 2,1680556",
        "N 41° 23.75' E 002° 10.0833' 2300 m",  // a whole line of a mail
        "N41.3958333 E2.1680556 ±15 m",
        "N 41° 23' 45\" E 2° 10' 5\" 320 m",
        "41.23.45 N, 2.10.05 E",
        "N41.23.750 E002.10.083",
        "41 23.75 2 10.0833",
        "41 23 45, 2 10 5",
    };
    DString error;
    for (const char* t : good) {
        TPuntoGrados p;
        EXPECT_TRUE(p.LeeEx(t, error)) << t;
        // The tolerance covers the coarsest text: 10.083 minutes are 0.16805 degrees, about 6e-6
        // less than 10'5".
        EXPECT_TRUE(Near(p, 2 + 10 / 60.0 + 5 / 3600.0, 41 + 23 / 60.0 + 45 / 3600.0, 1e-5)) << t;
    }
    // Without letters latitude comes first; with them the order is free. The minus of "-0" must
    // not get lost: "-0 30" is -0.5.
    const struct {
        const char* text;
        double lon, lat;
    } others[] = {{"41.5N 2.1E", 2.1, 41.5},          {"N41.5 E2.1", 2.1, 41.5},
                  {"41.5ºN 2.25ºW", -2.25, 41.5},     {"41.5, 2.1", 2.1, 41.5},
                  {"-33.9, -70.5", -70.5, -33.9},     {"-0 30 -70 15", -70.25, -0.5},
                  {"Lat 41.5S Lon 2.1W", -2.1, -41.5}};
    for (const auto& c : others) {
        TPuntoGrados p;
        EXPECT_TRUE(p.LeeEx(c.text, error)) << c.text;
        EXPECT_TRUE(Near(p, c.lon, c.lat)) << c.text;
    }
    // Refused are, among others, a lone coordinate, two latitudes, degrees out of range, 75
    // minutes, a fraction in the degrees with minutes after it, and three bare numbers, which
    // cannot be shared out evenly.
    for (const char* t : {"41º N", "", "Calle Mayor 41, 2", "41º23'", "N E", "30'N 5'E", "41.5 30 N 2 E",
                          "41N 42N", "410N 2E", "5", "41 23 2", "41.5 30 2.5 30", "41 75 2 10"}) {
        TPuntoGrados p(7, 8);
        EXPECT_FALSE(p.LeeEx(t, error)) << t;
        // A refused text leaves the point as it was.
        EXPECT_TRUE(Near(p, 7, 8)) << t;
    }
}

TEST_F(Angles, IgcAndAprs) {
    DString t, error;
    TPuntoGrados(-2.25, 41.5).A_Str_IGC(t);
    EXPECT_STREQ(t, "4130000N00215000W");
    // 29.9999995 minutes must round to 30.000 and not be cut to 29.999.
    TPuntoGrados(0, 41 + 29.9999995 / 60).A_Str_IGC(t);  // not a minute less
    EXPECT_STREQ(t, "4130000N00000000E");

    TPuntoGrados p;
    // The last three digits are thousandths of a minute: 4130500N is 41 + 30.5 / 60 = 41.5083333.
    EXPECT_TRUE(p.Lee_IGC("4130500N00215250E", error));
    EXPECT_TRUE(Near(p, 2.2541666667, 41.5083333333, 1e-9));
    EXPECT_FALSE(p.Lee_IGC("4130500N", error));

    // Degrees, minutes and seconds: 2.10.30 is 2 + 10/60 + 30/3600 = 2.175. The letters tell the
    // axes, so either order is accepted, but two latitudes are not.
    EXPECT_TRUE(p.Lee_X_Y_APRS("41.30.15N,2.10.30E"));
    EXPECT_TRUE(Near(p, 2.175, 41.5041666667, 1e-9));
    EXPECT_TRUE(p.Lee_X_Y_APRS("2.10.30W,41.30.15S"));
    EXPECT_TRUE(Near(p, -2.175, -41.5041666667, 1e-9));
    for (const char* bad : {"41.30.15N", "41.30N,2.10.30E", "41.30.15N,2.10.30N"})
        EXPECT_FALSE(p.Lee_X_Y_APRS(bad)) << bad;
}
