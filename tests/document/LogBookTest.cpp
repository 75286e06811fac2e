/*
 * Puts made-up flights into a logbook and checks what it keeps of them: summaries, a tree by year
 * and month, charts, GPX and binary records, and routes that can be picked in a view. Entries are
 * made from the one track that Read fills, so a further call of Log replaces the track but not the
 * earlier entries. Some tests hold a reference to an entry while others are added, so the list
 * must not move its entries when it grows.
 */
#include "canvas/IDC_VarnoGPS.h"
#include "charts/TGraficasBarras.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "support/Mutations.h"
#include "tracks/WithFlights.h"

class LogBook : public WithFlights {
protected:
    // 6 km in ten minutes.
    TCabeceraVol& Log(const TTempsLocal& take_off, const char* mobile = nullptr) {
        // Two legs of 3000 m in 300 s each make 6000 m in 600 s, or 10 m/s, on which the sums and
        // averages below rest. The last entry is returned, so Anyade has to append.
        Read(MadeFlight().To(3000, 0, 300).To(3000, 3000, 300));
        book.Anyade(track, error, id, mobile, &take_off);
        return book.flights[book.flights.Numero() - 1];
    }
    // Names, with what lies below each in brackets.
    static std::string Tree(TElementoGPS& e) {
        VectorP<TElementoGPS> children(1, 1, false);
        e.ObtenHijos_Adv(children, nullptr);
        std::string tree;
        for (TElementoGPS& child : children) {
            DString name;
            child.Nom__Elemento(name);
            tree += name.c_str() + (child.TieneHijos() ? "(" + Tree(child) + ")" : ";");
        }
        return tree;
    }

    TLibro_de_Vuelos book;
    int id = 0;
};
INSTANTIATE_TEST_SUITE_P(Editions, LogBook, kBothEditions);

TEST_P(LogBook, SummarisesAFlightAndFindsItAgain) {
    EXPECT_FALSE(book.Abierto());
    Read(MadeFlight().To(3000, 0, 300).To(3000, 3000, 300));
    track.despegue = "Hill";
    EXPECT_FALSE(book.Guarda(track, error, id));  // it has no store
    // No take-off time is passed, and the searches below find the entry under the track's own
    // local time.
    book.Anyade(track, error, id, "unit", nullptr);
    ASSERT_EQ(book.flights.Numero(), 1);
    TCabeceraVol& flight = book.flights[0];
    EXPECT_NEAR(Field(flight, CAMPO_TrackDistance).valor, 6000, 10);
    EXPECT_NEAR(flight.contest_score, 1.5 * 6000, 30);
    EXPECT_EQ(flight.route.size(), 5u);
    EXPECT_EQ(Text(flight, CAMPO_TrackDuration), "00:10:00");
    // The summary alone doesn't know the number of points. Once the track is attached it is 601:
    // one for each of the 600 seconds and the first.
    EXPECT_EQ(Text(flight, CAMPO_TrackNumberOfPoints), "--");
    EXPECT_TRUE(track.Vuelo_De_Libro());
    EXPECT_EQ(book.Busca_Pos(track.nombre), 0);
    EXPECT_TRUE(book.Busca_Vuelos(track, error));
    EXPECT_EQ(book.Busca_Pos_Flotas("unit", track.Hora__Salida_Local()), 0);
    EXPECT_EQ(book.Busca_Pos_Flotas("Unit", track.Hora__Salida_Local()), -1);
    flight.attached = &track;
    EXPECT_EQ(Text(flight, CAMPO_TrackNumberOfPoints), "601");

    // The track names no site now, so Hill can only come from the earlier entry, which starts at
    // the same place.
    track.despegue = "";
    EXPECT_EQ(Log({2005, 3, 2, 9, 0, 0}).site, "Hill");
    EXPECT_EQ(id, 2);
    // The result is -1 although an entry is added, at index 2, so it can't be used as an index.
    EXPECT_EQ(book.Anyade_Vuelo_Vacio(error), -1);
    TCabeceraVol& typed = book.flights[2];
    EXPECT_TRUE(typed.Campo_Global_Editable(CAMPO_TrackDuration) &&
                Edit(typed, CAMPO_TrackDuration, 0, "1:00:00"));
    EXPECT_EQ(typed.duration, 3600);
    book.trackserver_client = true;
    EXPECT_EQ(book.Anyade_Vuelo_Vacio(error), 0);

    TStringNomFitx table;
    track.tipo_ala = "mountain bike";
    EXPECT_TRUE(Compon_Nombre_Trackserver(table, "Switzerland", track));
    EXPECT_EQ(table, "swiss_MB.mdb");
}

TEST_P(LogBook, AMonthHoldsItsFirstMomentAndForgetsWhatIsDeleted) {
    // Logged out of order, for the tree to sort. The flight at midnight of 1 April belongs to
    // April, and the one of 1975 is neither in the tree nor in the count of 3.
    Log({2006, 3, 15, 12, 0, 0}), Log({2006, 4, 1, 0, 0, 0}), Log({2006, 3, 2, 12, 0, 0}),
        Log({1975, 1, 2, 0, 0, 0});
    EXPECT_EQ(Tree(book), "2006(03-06(2006-03-02;2006-03-15;)04-06(2006-04-01;))");
    EXPECT_EQ(Field(book, CAMPO_BookNumberOfTracks).valor, 3);
    EXPECT_EQ(Field(book, CAMPO_BookAverageDuration).valor, 600);
    EXPECT_NEAR(Field(book, CAMPO_BookAverageSpeed).valor, 10, 0.05);

    TGraficasBarras chart;
    // Without a start the bars begin at the first month in the tree: March to December 2006 makes
    // ten. March has two flights of 600 s, so 1200, and April has one.
    book.Calcula_Graficas(chart, {CAMPO_BookTotalDuration, {}, {2006, 12, 31, 0, 0, 0}, IT_Month}, nullptr);
    ASSERT_EQ(chart.bars.size(), 10u);
    EXPECT_EQ(chart.bars[0].value, 1200);
    EXPECT_EQ(chart.bars[1].value, 600);
    EXPECT_EQ(chart.labels[9], "12-06");
    EXPECT_EQ(chart.value_labels.size(), 10u);
    // With a list of tracks the chart is made from these and not from the log: 6000 m, where the
    // three flights of 2006 would give 18000.
    VectorP<TVolGPS> tracks(1, 1, false);
    tracks.Anyade(track);
    book.Calcula_Graficas(chart, {CAMPO_BookDistance, {}, {}, IT_Year}, &tracks);
    ASSERT_EQ(chart.bars.size(), 1u);
    EXPECT_NEAR(chart.bars[0].value, 6000, 10);

    // The year is fetched before the deletion, so this same object must drop April. The date given
    // says 9:00 while the flight began at 0:00: the day decides. The last argument receives the
    // latest flight that is left, that of 15 March.
    VectorP<TElementoGPS> years(1, 1, false);
    book.ObtenHijos_Adv(years, nullptr);
    TTempsLocal latest;
    book.Elimina_Vuelo_Flotas_Fecha({2006, 4, 1, 9, 0, 0}, error, latest);
    EXPECT_EQ(Tree(years[0]), "03-06(2006-03-02;2006-03-15;)");
    EXPECT_EQ(latest.Dia, 15);
}

TEST_P(LogBook, TravelsAsGpxAndAsRecords) {
    TCabeceraVol& flight = Log({2006, 3, 15, 12, 0, 0});
    // The ampersand has to be escaped in the XML and come back as it was.
    flight.site = "Hill & dale";
    ASSERT_TRUE(book.Guarda_Libro_GPX(folder / "book.gpx", error));
    // Reading adds to the log: the flight stays at index 0 and its copy is at index 1, with an id
    // of its own.
    ASSERT_TRUE(book.Lee_Libro_GPX(folder / "book.gpx", error));
    TCabeceraVol& copy = book.flights[1];
    EXPECT_EQ(copy.id, 2);
    EXPECT_EQ(copy.site, flight.site);
    EXPECT_EQ(copy.take_off, flight.take_off);
    ASSERT_EQ(copy.route.size(), 5u);
    EXPECT_LT(Distancia(copy.route[4].Coord, flight.route[4].Coord), 0.2);
    EXPECT_FALSE(book.Lee_Libro_GPX(folder.Set("other.gpx", "<kml/>"), error));

    DString records;
    flight.Genera_IGC_Reducido(records);
    copy.Lee_IGC_Reducido(DString("junk\r\n") << records);
    EXPECT_EQ(copy.route.size(), 5u);
    EXPECT_NEAR(copy.contest_distance, flight.contest_distance, 3);

    using File = TFicheroZKV;
    ASSERT_TRUE(book.file.Abre(folder / "book.fbk", File::MF_Write | File::MF_Binary | File::MF_InPlace));
    EXPECT_FALSE(book.Verifica_Consistencia(error));
    // Entry 1 gets its 14 bytes first, so making room for entry 0 has to shift data that is
    // already written. Afterwards entry 1 starts at 62, and the list follows at 62 + 14 = 76.
    for (const int i : {1, 0}) {  // the second one's marker moves
        book.Modificacion_Tamanyo_Vuelo(i, 14);
        book.file.Posicionate(book.flights[i].data_position);
        book.Pon_Inicio_Track(book.file, book.flights[i].id);
    }
    EXPECT_EQ(copy.data_position, 62);
    EXPECT_TRUE(book.Verifica_Consistencia(error));
    book.Guarda_Lista();
    int position, count, version;
    // The integer at offset 4 leads to the list, which begins with count and version. The first
    // entry follows directly, and Leer_Datos goes on from there.
    book.file.Posicionate(4), book.file >> position;
    book.file.Posicionate(position), book.file >> count >> version;
    EXPECT_EQ(std::tuple(position, count, version), std::tuple(76, 2, 3));
    TCabeceraVol read(nullptr);
    ASSERT_TRUE(read.Leer_Datos(book.file, 2));
    EXPECT_EQ(read.site, flight.site);
    EXPECT_EQ(read.distance, flight.distance * 1000);
    EXPECT_LT(Distancia(read.take_off_point, At(0, 0)), 1);
    book.file.Skip(100);
    EXPECT_FALSE(read.Leer_Datos(book.file, 3));

    // Nothing is asserted: a damaged copy may be refused or read, but neither reading nor building
    // the tree may crash.
    ForEachMutatedFile("m.gpx", folder.Lee("book.gpx"), 100, [&](const TStringNomFitx& name) {
        TLibro_de_Vuelos other;
        if (other.Lee_Libro_GPX(name, error)) Tree(other);
    });
}

TEST_P(LogBook, ItsRoutesArePickedWhileTheyAreShown) {
    TCabeceraVol& flight = Log({2006, 3, 15, 12, 0, 0});
    IDC_VarnoGPS view;
    view.width = view.height = 600;
    view.Set_Proyeccion(Named("UTM 31N"));
    // The first leg runs east from 0 to 3000, so its middle is at the centre of the view, pixel
    // 300,300. A click 2 pixels below finds the flight only while the log is shown; 20 pixels are
    // beyond the tolerance of 5.
    view.Posiciona_Centro_y_Escala(At(1500, 0), 0.05f);
    int part;
    EXPECT_EQ(book.Busca_Objeto_en(view, {300, 302}, part), nullptr);
    book.show_on_map = true;
    EXPECT_EQ(book.Busca_Objeto_en(view, {300, 302}, part), &flight);
    EXPECT_EQ(book.Localiza_Vuelo(view, 5, {300, 320}), -1);
    view.Cerrar();
}
