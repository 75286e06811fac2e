/*
 * Checks the time classes against fixed calendar values, mostly through tables of cases that are
 * run in one loop. Where a conversion has an inverse, the test goes both ways, so that an error in
 * either direction shows. Many tests start from the constant kMarch and copy it before changing
 * anything. The time zone test alters the TZ variable and the global offset derived from it, and
 * puts both back at its end.
 */
#include "base/TTemps.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

#include <limits>
#include <string>

namespace {

// One-digit month, day, hour and seconds show whether a writer pads with zeros, and the fraction
// .123 shows whether it drops or keeps milliseconds.
const TTemps kMarch(2024, 3, 5, 8, 5, 9.123f);

// Takes writers whose only parameter is the text. Those with separators or switches are called
// directly in the tests.
std::string NoteWritten(void (TTemps::*write)(DString&) const) {
    // The old content must vanish, so a writer that appends instead of replacing fails the
    // comparison.
    DString t("is replaced");
    (kMarch.*write)(t);
    return t.c_str();
}

// The case in 2100 checks the century rule: that year has no 29 February, so 1 March is 31 + 28 =
// 59 days after New Year. One hour before 1970 must count as -3600.
TEST(TTemps, CountsSecondsSince1970) {
    // Values of `date -u -d ... +%s`
    const struct {
        TTemps t;
        double segs;
    } cases[] = {
        {TTemps(2024, 3, 5, 8, 5, 9), 1709625909},
        {TTemps(1969, 12, 31, 23, 0, 0), -3600},
        {TTemps(2100, 3, 1, 0, 0, 0), 4107542400},
        {TTemps(1970, 1, 1, 0, 0, 1), 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.t.Segs1970(), c.segs);
        EXPECT_EQ(TTemps(c.segs), c.t);
    }
    // The constructor completes two-digit years, and here 50 already means 1950.
    // Lee_Fecha_aaaa_mm_dd below reads 50 as 2050 and changes century at 51.
    EXPECT_EQ(TTemps(24, 3, 5, 0, 0, 0).Anyo, 2024);
    EXPECT_EQ(TTemps(50, 3, 5, 0, 0, 0).Anyo, 1950);
    // Rounded to a float this value would be 60, so the seconds must be held below 60 without
    // carrying into the minute.
    EXPECT_EQ(TTemps(59.99999999).Minuto, 0);
    EXPECT_LT(TTemps(59.99999999).Segundo, 60);
    EXPECT_TRUE(TTemps(std::numeric_limits<double>::quiet_NaN()).Es_NULL());
}

TEST(TTemps, EmptyTimesStayEmpty) {
    const TTemps nothing;
    EXPECT_TRUE(nothing.Es_NULL());
    EXPECT_FALSE(nothing.Es_Valido());
    EXPECT_EQ(nothing.Segs1970(), 0);
    // Conversions between the classes, even with a zone shift of an hour, must not turn an empty
    // time into a real date.
    EXPECT_TRUE(TTemps(TTemps64_UTC(nothing)).Es_NULL());
    EXPECT_TRUE(TTempsLocal(TTempsUTC(nothing), -3600).Es_NULL());
    EXPECT_EQ(nothing - nothing, 0.0);
    // A difference with one empty side is a fixed large span whose sign puts the empty time first.
    // Two empty times differ by 0.
    EXPECT_EQ(nothing - kMarch, -268435455.0);
    EXPECT_EQ(kMarch - nothing, 268435455.0);
    EXPECT_LT(nothing, kMarch);
}

TEST(TTemps, MovesByASpan) {
    const TTempsUTC t(2023, 12, 31, 23, 59, 30);
    // 30 seconds reach midnight and the 31st lands on 00:00:01, so the carry runs through minute,
    // hour, day, month and year.
    const TTempsUTC later = t + TDifTemps(31);
    EXPECT_EQ(later, TTempsUTC(2024, 1, 1, 0, 0, 1));
    EXPECT_EQ(later - t, 31.0);
    EXPECT_EQ(later - TDifTemps(31), t);
    // The 61 seconds carry up to the day, which becomes 29 February because 2024 is a leap year.
    TTemps past(2024, 2, 28, 23, 59, 61);
    past.Normalizate();
    EXPECT_EQ(past, TTemps(2024, 2, 29, 0, 0, 1));
}

TEST(TTemps, KnowsTheCalendar) {
    EXPECT_EQ(kMarch.Dia_Semana(), 2);                       // a Tuesday
    EXPECT_EQ(TTemps(1900, 1, 1, 0, 0, 0).Dia_Semana(), 1);  // a Monday
    EXPECT_EQ(TTemps::Dias_del_Mes(2, 2024), 29);
    EXPECT_EQ(TTemps::Dias_del_Mes(2, 2023), 28);
    // An impossible month gives -1 instead of a length.
    EXPECT_EQ(TTemps::Dias_del_Mes(13, 2023), -1);

    const struct {
        EIntervalosTemps i;
        TTemps inicio, siguiente;
    } cases[] = {
        {IT_Year, TTemps(2024, 1, 1, 0, 0, 0), TTemps(2025, 1, 1, 0, 0, 0)},
        {IT_Month, TTemps(2024, 3, 1, 0, 0, 0), TTemps(2024, 4, 1, 0, 0, 0)},
        {IT_Week, TTemps(2024, 3, 4, 0, 0, 0), TTemps(2024, 3, 11, 0, 0, 0)},
        {IT_Day, TTemps(2024, 3, 5, 0, 0, 0), TTemps(2024, 3, 6, 0, 0, 0)},
    };
    // Each case first cuts kMarch down to the start of its interval and then steps once from
    // there. Weeks begin on Monday, so Tuesday 5 March goes back to the 4th and on to the 11th.
    for (const auto& c : cases) {
        TTemps t = kMarch;
        t.SetInicioIntervalo(c.i);
        EXPECT_EQ(t, c.inicio);
        t.IncreIntervalo(c.i);
        EXPECT_EQ(t, c.siguiente);
    }
    TTemps january(2024, 1, 31, 0, 0, 0);
    // 31 January plus a month stops at the last day of February and does not spill over into
    // March.
    january.IncreIntervalo(IT_Month);
    EXPECT_EQ(january, TTemps(2024, 2, 29, 0, 0, 0));
}

TEST(TTemps, WritesItsTextForms) {
    EXPECT_EQ(NoteWritten(&TTemps::A_Str_aaaa_mm_dd), "2024-03-05");
    EXPECT_EQ(NoteWritten(&TTemps::A_Str_aaaammdd), "20240305");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_dd_mm_aaaa), "05-03-2024");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_dd_mm_aaaa_hora), "05-03-2024   08:05:09");
    EXPECT_EQ(NoteWritten(&TTemps::A_Str_dd_mmm_aa), "05-MAR-24");
    EXPECT_EQ(NoteWritten(&TTemps::A_Str_dd_mmm_aaaa), "05-MAR-2024");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_dd_mmm_aa__hora), "05-MAR-24 08:05:09");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_dd_mmm_aa__hora_mseg), "05-MAR-24 08:05:09.123");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_dd_mmm_aaaa__hora), "05-MAR-2024 08:05:09");
    EXPECT_EQ(NoteWritten(&TTemps::A_Str_ddmmaaaa_hora), "05032024 08:05:09");
    EXPECT_EQ(NoteWritten(&TTemps::A_str_GPX), "2024-03-05T08:05:09Z");

    DString t;
    // The false leaves out the seconds.
    kMarch.A_str_aaaa_mm_dd_hora(t, false);
    EXPECT_STREQ(t, "2024-03-05 08:05");
    kMarch.A_Str_dd_mm_aa(t);
    EXPECT_STREQ(t, "050324");
    kMarch.A_Str_dd_mm_aa(t, "/");
    EXPECT_STREQ(t, "05/03/24");
    kMarch.A_str_mm_aa(t, "/");
    EXPECT_STREQ(t, "03/24");
    // Milliseconds are cut, not rounded: 59.9999 gives 59.999, as rounding would need a 60th
    // second.
    TTemps(2024, 3, 5, 8, 5, 59.9999f).A_str_Hora(t, true, true, true, true);
    EXPECT_STREQ(t, "08:05:59.999");
}

TEST(TTemps, ReadsDates) {
    // Lee_Fecha_mm_aa takes the day first, so "5/3/24" is 5 March, unless the second number cannot
    // be a month: "3/25/2024" is 25 March.
    const struct {
        bool (TTemps::*read)(const char*);
        const char* texto;
        int year, month, day;  // 0: unreadable
    } cases[] = {
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "2024-03-05", 2024, 3, 5},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "50.3.5", 2050, 3, 5},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "51/3/5", 1951, 3, 5},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "2024-13-05", 0, 0, 0},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "2024-03", 0, 0, 0},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, "99999999999-03-05", 0, 0, 0},
        {&TTemps::Lee_Fecha_aaaa_mm_dd, nullptr, 0, 0, 0},
        {&TTemps::Lee_Fecha_mm_aa, "5/3/24", 2024, 3, 5},
        {&TTemps::Lee_Fecha_mm_aa, "3/25/2024", 2024, 3, 25},
        {&TTemps::Lee_Fecha_mm_aa, "12/25/2024", 2024, 12, 25},
        {&TTemps::Lee_Fecha_mm_aa, "0/3/24", 0, 0, 0},
        {&TTemps::Lee_Fecha_mm_aa, "5/3/99999999999", 0, 0, 0},
        {&TTemps::Lee_Fecha_mmm_aa, "05-mar-24", 2024, 3, 5},
        {&TTemps::Lee_Fecha_mmm_aa, "05-MAR-1998", 1998, 3, 5},
        {&TTemps::Lee_Fecha_mmm_aa, "05-XYZ-24", 0, 0, 0},
        {&TTemps::Lee_Fecha_mmm_aa, "05-M", 0, 0, 0},
        {&TTemps::Lee_Fecha_X, "2024-03-05", 2024, 3, 5},
        {&TTemps::Lee_Fecha_X, "05-03-2024", 2024, 3, 5},
        {&TTemps::Lee_Fecha_X, "05-MAR-24", 2024, 3, 5},
        {&TTemps::Lee_Fecha_X, "yesterday", 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.texto ? c.texto : "null");
        // The date starts as zeros, so a failed read that had already stored a part, such as the
        // year before a month 13, would show.
        TTemps t(0, 0, 0, 8, 5, 9);
        EXPECT_EQ((t.*c.read)(c.texto), c.year > 0);
        EXPECT_EQ(t.Anyo, c.year);
        EXPECT_EQ(t.Mes, c.month);
        EXPECT_EQ(t.Dia, c.day);
        EXPECT_EQ(t.Minuto, 5);  // the time of day stays
    }
}

TEST(TTemps, ReadsTimesOfDay) {
    TTemps t(2024, 3, 5, 1, 2, 3);
    EXPECT_FALSE(t.Lee_Hora("10:20"));
    // A refused text leaves the time as it was.
    EXPECT_EQ(t, TTemps(2024, 3, 5, 1, 2, 3));
    EXPECT_TRUE(t.Lee_Hora(" 10:20:30.5"));
    EXPECT_EQ(t, TTemps(2024, 3, 5, 10, 20, 30.5f));
    EXPECT_FALSE(t.Lee_Hora("24:00:00"));
    // A blank may stand between the sign and the digits.
    EXPECT_TRUE(t.Lee_Hora("- 2:00:00"));
    EXPECT_EQ(t.Hora, -2);

    EXPECT_TRUE(t.Lee_Fecha_mmm_Hora("05-MAR-2024 08:05:09"));
    EXPECT_EQ(t, TTemps(2024, 3, 5, 8, 5, 9));
    // The second argument names the separators that the text uses.
    EXPECT_TRUE(t.Lee_Fecha_aaaa_mm_dd_hora("2024/03/05 08.05.10", "/ ."));
    EXPECT_EQ(t, TTemps(2024, 3, 5, 8, 5, 10));
    // Unlike a refused Lee_Hora, this failure empties the time.
    EXPECT_FALSE(t.Lee_Fecha_aaaa_mm_dd_hora("soon", "/ ."));
    EXPECT_TRUE(t.Es_NULL());
}

TEST(TTemps, ReadsGpxTimes) {
    // The zone offset is subtracted to reach UTC: 08:05:09+02:00 is 06:05:09, and 23:05:09-05:00
    // falls on the next day at 04:05:09. An empty time in the table marks a text that must be
    // refused.
    const struct {
        const char* texto;
        TTemps t;
    } cases[] = {
        {"2024-03-05T08:05:09Z", TTemps(2024, 3, 5, 8, 5, 9)},
        {"2024-03-05T08:05:09.5", TTemps(2024, 3, 5, 8, 5, 9.5f)},
        {"2024-03-05T08:05:09+02:00", TTemps(2024, 3, 5, 6, 5, 9)},
        {"2024-03-05T23:05:09-05:00", TTemps(2024, 3, 6, 4, 5, 9)},
        {"2024-03-05T08:05:09+0530", TTemps(2024, 3, 5, 2, 35, 9)},
        {"2024-03-05T08:05:09-02", TTemps(2024, 3, 5, 10, 5, 9)},
        {"2024-03-05T08:05-02:00", TTemps(2024, 3, 5, 10, 5, 0)},
        {"2024-03-05 08:05:09", TTemps(2024, 3, 5, 8, 5, 9)},
        {"2024/03/05 08:05:09", TTemps(2024, 3, 5, 8, 5, 9)},
        {"05.03.2024 08:05:09", TTemps(2024, 3, 5, 8, 5, 9)},
        {"3/15/2024 8:05:09 PM", TTemps()},
        {"", TTemps()},
        {"2024-03-05T25:05:09Z", TTemps()},
    };
    for (const auto& c : cases) {
        // Starting from a real time proves that a failed read empties it.
        TTemps t = kMarch;
        EXPECT_EQ(Lee_Temps_GPX(c.texto, t), !c.t.Es_NULL()) << c.texto;
        EXPECT_EQ(t, c.t) << c.texto;
    }
    EXPECT_STREQ(Set_Temps_GPX(kMarch), "2024-03-05T08:05:09Z");
}

TEST(TTemps, CountsDaysLikePascal) {
    double days = 0;
    EXPECT_TRUE(TTemps(2000, 1, 1, 12, 0, 0).Get_Temps_Pascal(days));
    EXPECT_DOUBLE_EQ(days, 36526.5);  // as a spreadsheet counts
    EXPECT_FALSE(TTemps().Get_Temps_Pascal(days));
    TTemps turn;
    kMarch.Get_Temps_Pascal(days);
    turn.Set_Temps_Pascal(days);
    // The way through days and back involves rounding, so equality is too much to ask.
    EXPECT_NEAR(turn - kMarch, 0, 1e-4);
}

TEST(TTemps, FollowsTheComputersTimeZone) {
    // In a POSIX TZ text a negative number lies east of Greenwich, so this zone is two hours ahead
    // of UTC. The global holds UTC minus local time, hence -7200. Calcula_Hora_Local has to run
    // after each change of TZ.
    setenv("TZ", "XXX-2", 1);
    Calcula_Hora_Local();
    EXPECT_EQ(hora_local_global, -7200.0);
    const TTempsUTC utc(2024, 3, 5, 23, 0, 0);
    const TTempsLocal local(utc);
    EXPECT_EQ(local, TTemps(2024, 3, 6, 1, 0, 0));
    TTempsUTC turn;
    Pasa_a_UTC(local, turn);
    EXPECT_EQ(turn, utc);
    // Both are the same instant, but their calendar dates are 5 and 6 March.
    EXPECT_FALSE(Mismo_Dia(utc, local));

    TTempsUTC now;
    now.Set_Ahora();
    EXPECT_NEAR(now.Segs1970(), double(time(nullptr)), 2);
    EXPECT_TRUE(TTempsLocal(now).Es_Hoy());

    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);  // whatever the season is today
    Calcula_Hora_Local();
    // Central European time is one hour ahead in January and two in September. The offset must
    // come from the date converted, not from today's, or one of the two cases fails.
    for (const auto& [month, hour] : {std::pair{1, 8}, {9, 9}}) {
        const TTempsUTC morning(2019, month, 14, 7, 0, 0);
        const TTempsLocal there(morning);
        EXPECT_EQ(there.Hora, hour);
        Pasa_a_UTC(there, turn);
        EXPECT_EQ(turn, morning);
    }
    // Later tests in the same process would otherwise keep this zone.
    unsetenv("TZ");
    Calcula_Hora_Local();
}

TEST(TDifTemps, IsWrittenAndRead) {
    // 29109 is 8 * 3600 + 5 * 60 + 9. Here 59.9999 is rounded and carries to a full minute, and
    // hours run past 24.
    const struct {
        double segs;
        const char *hour, *millis, *simple;
    } cases[] = {
        {29109, "08:05:09", "08:05:09.000", "8.1 h"},    {-90.25, "-00:01:30", "-00:01:30.250", "-1.5 min"},
        {360000, "100:00:00", "100:00:00.000", "4.2 d"}, {59.9999, "00:01:00", "00:01:00.000", "1 min"},
        {0, "00:00:00", "00:00:00.000", "0 s"},
    };
    for (const auto& c : cases) {
        DString t;
        TDifTemps(c.segs).A_str_Hora(t, true, true, true, false);
        EXPECT_STREQ(t, c.hour);
        TDifTemps(c.segs).A_str_Hora(t, true, true, true, true);
        EXPECT_STREQ(t, c.millis);
        TDifTemps turn;
        EXPECT_TRUE(turn.Lee_Hora(t));
        // Rounding to milliseconds loses up to 0.0005 s.
        EXPECT_NEAR(turn, c.segs, 0.0006);
        TDifTemps(c.segs).A_str_Simple(t);
        EXPECT_STREQ(t, c.simple);
    }
    TDifTemps d = 5;
    // Two fields are hours and minutes: -(3600 + 30 * 60) = -5400.
    EXPECT_TRUE(d.Lee_Hora("-01:30"));
    EXPECT_EQ(d, -5400.0);
    EXPECT_FALSE(d.Lee_Hora("90"));
    EXPECT_FALSE(d.Lee_Hora("1:75"));
    EXPECT_EQ(d, -5400.0);
}

TEST(TIntervalTemps, WidensFromNothing) {
    TIntervalTemps i;
    // The first time sets both ends; later ones move just the end they lie beyond.
    i.Incrementa(kMarch);
    EXPECT_EQ(i.ini, kMarch);
    EXPECT_EQ(i.fin, kMarch);
    i.Incrementa(TTemps(2023, 1, 1, 0, 0, 0));
    EXPECT_EQ(i.ini.Anyo, 2023);
    EXPECT_EQ(i.fin, kMarch);

    TIntervalTempsUTC u;
    u.ModificaIntervalo(100);
    u.ModificaIntervalo(50);
    // Both ends belong to the interval.
    EXPECT_TRUE(u.Pertenece(50));
    EXPECT_TRUE(u.Pertenece(100));
    EXPECT_FALSE(u.Pertenece(100.5));
    std::swap(u.ini, u.fin);
    EXPECT_EQ(u.Normalizate().ini, 50.0);
}

TEST(TTimeZonesZKV, GoFromWestToEast) {
    VectorS<TTimeZonesZKV> zones;
    Enum_TimeZone_Names(zones);
    ASSERT_EQ(zones.Numero(), 35);
    EXPECT_EQ(zones[0].secondsEast, -12 * 3600);
    EXPECT_EQ(zones[34].secondsEast, 13 * 3600);
    bool caracas = false;
    for (int i = 0; i < 35; ++i) {
        caracas |= zones[i].secondsEast == -4.5 * 3600;
        // Offsets rise strictly, so no two zones share one. The first has no predecessor and is
        // compared with a very low number.
        EXPECT_GT(zones[i].secondsEast, i ? zones[i - 1].secondsEast : -1e9);
    }
    EXPECT_TRUE(caracas);
}

TEST(TCronometro, AddsItsRuns) {
    // The true starts the clock at once.
    TCronometro c(true);
    const timespec pause{0, 20'000'000};
    nanosleep(&pause, nullptr);
    c.Stop();
    const double primero = c.TiempoPasado();
    // Only lower limits are checked, because a sleep may last longer than asked.
    EXPECT_GE(primero, 0.02);
    nanosleep(&pause, nullptr);
    EXPECT_EQ(c.TiempoPasado(), primero);
    c.Start();
    nanosleep(&pause, nullptr);
    EXPECT_GE(c.TiempoPasado(), primero + 0.02);
    c.Reset();
    EXPECT_EQ(c.TiempoPasadoMs(), 0);
}

}  // namespace
