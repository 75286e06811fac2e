/*
 * Checks the datum list from its names and files to the coordinates it converts. Names lead to
 * indices, index 0 being WGS 84, and conversions take a pair of indices or a DatumShift built from
 * them. The list and the settings in GeoHooks are shared state: adding, removing or rereading
 * datums moves indices, and the settings have to follow. Grid files are built in memory, written
 * to the fixture's folder and read back, both whole and damaged.
 */
#include <fstream>
#include <thread>
#include <vector>

#include "files/io/TFicheroZKVdatos.h"
#include "geo/datums/DatumShift.h"
#include "geo/datums/TDatumFileNTV2.h"
#include "geo/positions/TPuntoCoord.h"
#include "support/Near.h"
#include "support/WithDatums.h"

class DatumList : public WithDatums {
protected:
    // The temporary stream closes at the end of its statement, so the file is complete on disk
    // before its path is returned.
    std::string File(const char* name, const std::string& bytes) const {
        const std::string path = folder + "/" + name;
        std::ofstream(path, std::ios::binary) << bytes;
        return path;
    }
    // Appends the raw bytes of each int in the machine's own order, as the binary datum files are
    // expected to hold them.
    static std::string Ints(std::initializer_list<int> values) {
        std::string t;
        for (int v : values) t.append(reinterpret_cast<char*>(&v), 4);
        return t;
    }
    DString error;
};

// Case, outer blanks, hyphens and underscores make no difference. Alternative names and
// translations lead to the same index, and whatever isn't found gives -1.
TEST_F(DatumList, FoundByAnyName) {
    for (const char* name : {"WGS 84", "WGS84", " WGS-84 ", "World_Geodetic_System_1984", "wgs 84", "ETRS89",
                             "Auto Shift whatever"})
        EXPECT_EQ(Datum(name), 0) << name;
    for (const char* name :
         {"European 1950", "European 1979", "NTF France", "NTF", "Ord Srvy Grt Britn", "Ireland 1965",
          "CH-1903", "Potsdam", "Amersfoort", "Luxembourg 1930", "Jamaica 1969"})
        EXPECT_GT(Datum(name), 0) << name;
    EXPECT_EQ(Datum("Europeo 1979"), Datum("European 1979"));
    for (const char* name : {"", "   ", "nowhere"}) EXPECT_EQ(Datum(name), -1);
    EXPECT_EQ(Datum(nullptr), -1);
    for (const char* name : {"GCS_European_Datum_1950", "D_European_1950", "Datum_European_1950"})
        EXPECT_EQ(Datums->Obten_Datum_Geotiff(name), Datum("European 1950")) << name;

    const TDatum& wgs84 = Datums->See(0);
    EXPECT_NEAR(wgs84.b, 6356752.3142, 1e-4);
    EXPECT_NEAR(wgs84.ep2, 0.00673949674228, 1e-13);
    // The ECW name is shorter than the full one: here it equals its first 15 characters.
    EXPECT_STREQ(Datums->See(Datum("European 1950 Spain Portugal")).NomDatumECW(), "European 1950 S");
    EXPECT_THROW((*Datums)[5000], TXErrorVectoresDG);
}

TEST_F(DatumList, TheUsersOwn) {
    // New datums go to the end, so this count is also the index of the first one that the user
    // adds.
    const int first = Datums->Numero();
    EXPECT_EQ(Datums->FirstUser(), first);
    for (const char* name : {"Mars", "Ball", "Nonsense"}) Datums->Crea_Nuevo(name);
    (*Datums)[first]->dx = 12.5;
    (*Datums)[first]->otherNames = "Ares;Ñandú";
    (*Datums)[first + 1]->inv_f = 0;  // a sphere
    (*Datums)[first + 2]->inv_f = -3;
    // Saving also reads the list again. The derived values checked below, such as e2, are looked
    // at only after this.
    ASSERT_TRUE(Datums->Guarda());
    ASSERT_EQ(Datums->Numero(), first + 3);
    // The name comes from the second entry of a list separated by semicolons, and its accents have
    // to survive the file.
    EXPECT_EQ(Datums->See(Datum("Ñandú")).dx, 12.5);
    EXPECT_EQ(Datums->See(first + 1).e2, 0);
    EXPECT_TRUE(Datums->See(first + 1).Valido());

    // What makes no sense stays in the list, but nobody is offered it and it converts nothing.
    EXPECT_FALSE(Datums->See(first + 2).Valido());
    TPuntoGrados p(2, 41);
    EXPECT_FALSE(Transforma_Grados_Datum(p, 0, first + 2, error));
    EXPECT_GT(error.strlen(), 0);
    EXPECT_TRUE(Near(p, 2, 41));
    std::vector<TListaDatums::Opcion> choices;
    Datums->Opciones(choices);
    const auto byRegion = [](const auto& choice) {
        return choice.texto.View().ends_with(TListaDatums::kByRegion);
    };
    // Entries by region are extra and left out of the count. What remains is the shipped datums
    // plus Mars and Ball, without Nonsense.
    EXPECT_EQ(choices.size() - std::ranges::count_if(choices, byRegion), static_cast<size_t>(first) + 2);
    EXPECT_STREQ(choices[0].texto, "Adindan");

    // Settings go on naming the same datums when one before them goes.
    GeoHooks.Datum = GeoHooks.DatumDisplay = first + 1;
    // Ball is in use by the settings and index 0 is WGS 84, so neither may go. Mars may, and Ball
    // then moves from first + 1 down to first.
    EXPECT_FALSE(Datums->Elimina(first + 1));
    EXPECT_FALSE(Datums->Elimina(0));
    EXPECT_TRUE(Datums->Elimina(first));
    EXPECT_STREQ(Datums->Indica_Datum_Usado_Internal(), "Ball");
    EXPECT_STREQ(Datums->Indica_Datum_Usado_Display(), "Ball");

    // A shipped one comes back at the next reading, and moves them up again.
    EXPECT_TRUE(Datums->Elimina(3));
    ASSERT_TRUE(Datums->Guarda());
    // The count goes from first + 3 to first + 2 without Mars, to first + 1 without the shipped
    // datum, and back to first + 2 when saving restores that one.
    EXPECT_EQ(Datums->Numero(), first + 2);
    EXPECT_STREQ(Datums->Indica_Datum_Usado_Internal(), "Ball");
    EXPECT_STREQ(Datums->Indica_Datum_Usado_Display(), "Ball");

    // A disk that takes nothing costs no datum.
    std::filesystem::remove_all(folder);
    const int n = Datums->Numero();
    EXPECT_FALSE(Datums->Guarda());
    EXPECT_EQ(Datums->Numero(), n);
}

TEST_F(DatumList, DamagedFiles) {
    // A file starts with its version and the number of records. Version 4, 1001 records and -1
    // records are refused from these alone; the last file promises two records and stops six bytes
    // into the first.
    const struct {
        std::string bytes;
        const char* error;
    } cases[] = {{Ints({4, 0}), "Version error in datumsb.dat"},
                 {Ints({3, 1001}), "n error in datumsb.dat"},
                 {Ints({3, -1}), "n error in datumsb.dat"},
                 {Ints({3, 2}) + std::string("\2\0ab\0\1", 6), "The datum file ends inside a record"}};
    for (const auto& c : cases) {
        EXPECT_FALSE(Datums->LeeBin(File("x.dat", c.bytes).c_str(), error));
        EXPECT_STREQ(error, c.error);
    }
    // Older files hold 8-bit names, the oldest no ECW name.
    const double numbers[] = {297, 6378388, 1, 2, 3};
    // Version 1 with one record: a length of 4 with "Espa" and its zero, the foreign number 17,
    // five doubles in 40 bytes, then a length of 3 with the other name. That literal is split
    // after \xD1 because the a and 2 that follow would be read as more hex digits. The byte 0xD1
    // is the 8-bit Ñ.
    EXPECT_TRUE(Datums->LeeBin(File("old.dat", Ints({1, 1}) + std::string("\4\0Espa\0", 7) + Ints({17}) +
                                                   std::string(reinterpret_cast<const char*>(numbers), 40) +
                                                   std::string("\3\0\xD1"
                                                               "a2\0",
                                                               6))
                                   .c_str(),
                               error));
    EXPECT_EQ(Datums->Obten_Datum_Str("Ña2"), Datums->Numero() - 1);
    EXPECT_EQ(Datums->Datum_Top_a_ZKV(17), Datums->Numero() - 1);
}

TEST_F(DatumList, ShiftsThereAndBack) {
    const double lats[] = {-60, -33, 0, 51, 70};
    // Index 0 is left out, as it is the other end of each conversion. The tolerance of 1e-5
    // degrees is about a metre on the ground.
    for (int i = 1; i < Datums->Numero(); i++)
        for (double lat : lats) {
            TPuntoGrados p(12, lat);
            ASSERT_TRUE(Transforma_Grados_Datum(p, 0, i, error));
            ASSERT_TRUE(Transforma_Grados_Datum(p, i, 0, error));
            EXPECT_TRUE(Near(p, 12, lat, 1e-5)) << Datums->See(i).nombre.c_str();
        }
    TPuntoGrados pole(5, 89.99995);
    // This near the pole the call succeeds but leaves the point where it was. A stored point is
    // already left alone at 89.95.
    EXPECT_TRUE(Transforma_Grados_Datum(pole, 0, 1, error));
    EXPECT_TRUE(Near(pole, 5, 89.99995));
    TPuntoCoord near(TPuntoGrados(5, 89.95)), before = near;
    near.Convierte_Datum(0, 1);
    EXPECT_EQ(near, before);

    // Settings from another copy of the program, whose user had more datums.
    GeoHooks.Datum = 5000;
    // The index -1 stands for the datum in the settings. 5000 is beyond the list, so the setting
    // falls back to 0 and the conversion still succeeds.
    EXPECT_TRUE(Transforma_Grados_Datum(pole, -1, 0, error));
    EXPECT_EQ(GeoHooks.Datum, 0);
    GeoHooks.Datum = GeoHooks.DatumDisplay = 5000;
    EXPECT_TRUE(Datums->Lee(error));
    EXPECT_EQ(GeoHooks.Datum, 0);
    EXPECT_EQ(GeoHooks.DatumDisplay, 0);
}

TEST_F(DatumList, GridsComeToTheirDatum) {
    for (const char* name : {"NTF France", "Potsdam", "Geodetic Datum '49", "CH-1903"})
        EXPECT_TRUE(Datums->See(Datum(name)).grid) << name;

    // The first conversions come from several threads at once.
    const DatumShift shift(Datum("NTF France"), 0);
    std::vector<std::thread> threads;
    std::vector<TPuntoGrados> points(8, TPuntoGrados(2.35, 48.85));
    // p is itself a reference, so each thread works on its own element of points; the vector
    // mustn't grow while they run. The shift is shared by all eight.
    for (TPuntoGrados& p : points) threads.emplace_back([&] { shift(p.x, p.y); });
    for (std::thread& t : threads) t.join();
    for (const TPuntoGrados& p : points) EXPECT_TRUE(Near(p, 2.3492955937, 48.8499335626, 2e-9));

    // A point beyond the grid is no failure: the call returns true and still moves the point.
    TPuntoGrados outside(40, 10);  // by the formula then
    EXPECT_TRUE(shift(outside.x, outside.y));
    EXPECT_FALSE(Near(outside, 40, 10, 1e-5));
}

// Wanted: gdaltransform -s_srs EPSG:code -t_srs EPSG:4326; in south-west Spain UTM 30 on ED50, EPSG:23030
TEST_F(DatumList, ByRegionPlacesLieWhereGdalPutsThem) {
    const struct {
        const char* datum;
        double lon, lat, wantedLon, wantedLat;
    } cases[] = {{"European 1950", -6.945596283, 37.250226213, -6.946956238, 37.248950341},
                 {"European 1950", -8.4, 43.3, -8.401529595, 43.298864222},
                 {"European 1950", 2.65, 39.6, 2.648870099, 39.598823869},
                 {"European 1950", 32.9, 39.9, 32.899664705, 39.899021639},
                 {"NAD27", -150, 61.2, -150.002220902, 61.199434408},
                 {"NAD27", -105, 39.7, -105.000569919, 39.699979442},
                 {"RT 90", 18, 59.3, 17.996563315, 59.299513596},
                 {"S-JTSK", 18.3, 49.8, 18.298389198, 49.799385578},
                 {"Pulkovo 1942", 37.6, 55.7, 37.598128235, 55.700041470},
                 {"PSAD56", -70.6, -33.4, -70.602111696, -33.403852638},
                 {"Austria MGI", 9.8, 47.4, 9.799751963, 47.399391442}};
    // A degree of latitude is about 111 km, so 4.5e-5 degrees make 5 m and 1e-6 make 0.11 m. The
    // way back is held to the tighter limit because it has to undo our own shift, whatever its
    // distance from the wanted place.
    constexpr double kFiveMetres = 4.5e-5, kDecimetre = 1e-6;
    for (const auto& c : cases) {
        SCOPED_TRACE(DString(c.datum) << " " << c.lon);
        // ByRegion goes from the plain datum to its regional variant and EverywhereAlike goes
        // back. The variant has a name of its own that finds it again.
        const int plain = Datum(c.datum), datum = Datums->ByRegion(plain);
        ASSERT_NE(datum, plain);
        EXPECT_EQ(Datum(Datums->See(datum).nombre), datum);
        EXPECT_EQ(Datums->EverywhereAlike(datum), plain);
        TPuntoGrados p(c.lon, c.lat);
        ASSERT_TRUE(Transforma_Grados_Datum(p, datum, 0, error));
        EXPECT_TRUE(Near(p, c.wantedLon, c.wantedLat, kFiveMetres));
        // p isn't reset, so this takes the converted point back to where it started.
        ASSERT_TRUE(Transforma_Grados_Datum(p, 0, datum, error));
        EXPECT_TRUE(Near(p, c.lon, c.lat, kDecimetre));
    }

    // From region to region the shift changes by less than a thousandth of the way.
    const DatumShift shift(Datums->ByRegion(Datum("European 1950")), 0);
    constexpr double kStep = 0.01;
    for (double lon = -12; lon < 6; lon += kStep)
        for (const double lat : {34.3, 37.5, 39.5, 41.5, 43.9}) {
            TPuntoGrados west(lon, lat), east(lon + kStep, lat);
            shift(west.x, west.y), shift(east.x, east.y);
            // Two points a step apart have to stay a step apart. A jump at the border between two
            // regions would show here as a gap differing by more than 1e-5 degrees.
            EXPECT_TRUE(Near(TPuntoGrados(east.x - west.x, east.y - west.y), kStep, 0, kStep / 1000)) << lon;
        }
    // WGS 84 has no regional variant and gives itself.
    EXPECT_EQ(Datums->ByRegion(0), 0);

    // The settings keep it, whatever the user does to his own.
    const int chosen = Datums->ByRegion(Datum("European 1950"));
    GeoHooks.DatumDisplay = chosen;
    EXPECT_TRUE(Datums->Elimina(Datums->Crea_Nuevo("Mars")));
    ASSERT_TRUE(Datums->Lee(error));
    EXPECT_EQ(GeoHooks.DatumDisplay, chosen);
}

// A grid of 3 x 3 nodes over 2 x 2 degrees: longitude and latitude grow by a whole degree in the north.
static std::string Grid(int records, double step, int nodes) {
    std::string t;
    const auto put = [&t](const char* key, auto value) {
        // Starts from zeros, so an int of 4 bytes leaves the rest of its 8-byte field clean.
        char bytes[8] = {};
        std::memcpy(bytes, &value, sizeof value);
        t.append(key, 8).append(bytes, 8);
    };
    put("NUM_OREC", records);
    put("NUM_SREC", 8);
    put("NUM_FILE", 1);
    t += "SYSTEM_FNTF     SYSTEM_TWGS84   SUB_NAMEONE     ";
    // Limits and steps are in seconds of arc, 3600 to the degree, and longitudes count positive to
    // the west: W_LONG 7200 is 2 degrees west.
    put("S_LAT   ", 0.0);
    put("N_LAT   ", 7200.0);
    put("E_LONG  ", 0.0);
    put("W_LONG  ", 7200.0);
    put("LAT_INC ", step);
    put("LONG_INC", step);
    put("GS_COUNT", nodes);
    // Rows run from south to north, so nodes 6 to 8 are the northern ones. Each node has the
    // shifts in latitude and longitude and two accuracies; -3600 in longitude moves a point one
    // degree east.
    for (int i = 0; i < 9; i++)
        for (float v : {i < 6 ? 0.0f : 3600.0f, i < 6 ? 0.0f : -3600.0f, 0.0f, 0.0f})
            t.append(reinterpret_cast<char*>(&v), 4);
    return t;
}

TEST_F(DatumList, GridFiles) {
    const auto convert = [&](const std::string& bytes, double lon, double lat, bool& read) {
        TDatumFileNTV2 grid;
        read = grid.Lee(File("x.gsb", bytes).c_str(), error);
        TPuntoGrados p(lon, lat);
        // A failed conversion comes out as (0, 0), which the checks below use as their sign of
        // failure.
        return grid.Convert(p, true) ? p : TPuntoGrados(0, 0);
    };
    bool read;
    // Latitude 1.5 lies halfway between a row without shift and one with a whole degree, so half a
    // degree is added to both coordinates.
    EXPECT_TRUE(Near(convert(Grid(5, 3600, 9), -1, 1.5, read), -0.5, 2));
    EXPECT_TRUE(Near(convert(Grid(5, 3600, 9), 0, 0.5, read), 0, 0.5));  // the eastern limit is inside
    EXPECT_TRUE(Near(convert(Grid(5, 3600, 9), -2, 0.5, read), 0, 0));   // the western isn't
    EXPECT_TRUE(read);
    // The first has the 5 in the opposite byte order, the second a wrong number of header records.
    // These are already refused by Lee.
    const std::string bad[] = {Grid(5 << 24, 3600, 9), Grid(1, 3600, 9), "", "hello"};
    for (const std::string& bytes : bad) {
        EXPECT_TRUE(Near(convert(bytes, -1, 1.5, read), 0, 0));
        EXPECT_FALSE(read);
    }
    // A step of 0, 8 nodes where 3 x 3 are needed, over 51 million nodes promised with nine
    // present, and a file cut inside its sixth node. Only the conversion has to fail here; what
    // Lee returns isn't checked.
    const std::string damaged[] = {Grid(5, 0, 9), Grid(5, 3600, 8), Grid(5, 1, 7201 * 7201),
                                   Grid(5, 3600, 9).substr(0, 300)};
    for (const std::string& bytes : damaged) EXPECT_TRUE(Near(convert(bytes, -1, 1.5, read), 0, 0));
}
