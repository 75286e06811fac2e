/*
 * Exercises the lists of waypoints, track points, routes, flights and maps, and the file search,
 * on small documents made on the spot. The fixture puts a list on an element of the view; a test
 * then clicks, types or runs a command and reads the row order back as a string of element
 * indexes. Sorting, filtering and the web page are finished in slices by Work(), so Shown() has to
 * run before their results are checked. The search tests leave the list aside: they write files or
 * open elements, build the index where folders are searched, and compare the names found. Two map
 * classes with fixed answers serve the address searches.
 */
#include <fstream>

#include "commands/Keys.h"
#include "dem3d/objects/TCache3DI.h"
#include "dialogs/search/FileSearch.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "frames/lists/ListRows.h"
#include "frames/lists/TFrameListasDatos.h"
#include "geocoding/TGeoCode.h"
#include "routing/guidance/NavigationSymbols.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/WithController.h"
#include "view/commands/Edits.h"
#include "view/tools/FieldEdits.h"

namespace {

// Assign sorts, and drops the negative row and the duplicate, which leaves 2, 3 and 7. Ranges
// exclude their end: Add(4, 7) brings 4, 5 and 6, which closes the gap and makes the rows equal to
// the single range 2 to 8. Toggle(5) then splits that range, and Remove(0, 7) takes away what lies
// below 7, so that just row 7 is left.
TEST(RowRanges, RunsJoinAndSplit) {
    RowRanges rows, whole;
    rows.Assign({7, 2, -1, 3, 2});
    EXPECT_EQ(rows.Count(), 3);
    EXPECT_EQ(rows.First(), 2);
    rows.Add(4, 7);
    whole.Add(2, 8);
    EXPECT_EQ(rows, whole);
    rows.Toggle(5);
    EXPECT_TRUE(rows.Contains(4) && !rows.Contains(5) && rows.Contains(6));
    rows.Remove(0, 7);
    EXPECT_EQ(rows.Count(), 1);
}

// Holds the list under test. Row numbers and element indexes are different things here: the row is
// the place in the sorted or filtered list, the index the place in the file.
class Lists : public WithController {
protected:
    void TearDown() override {
        // The list was given the view in Init, so it has to go before the base fixture takes its
        // own things down.
        list.reset();
        WithController::TearDown();
    }
    void List(TElementoGPS& element) {
        // A second call replaces the list. The assignment destroys the old one before Init of the
        // new one runs, so a test can call this again to see which settings a fresh list picks up.
        list = std::make_unique<TFrameListasDatos>();
        list->Resize(600, 250);
        list->Init(element, KindOfList(element), *view);
    }
    // Five rows chosen for their edge cases: 0 and 3 share the altitude 900, 4 has none, 1 and 3
    // contain the same word in different case, and 1 holds characters that mean something in HTML.
    // The coordinate grows by 0.01 with the number of waypoints already there, from 41.00 to
    // 41.04, so the distance from either end gives a clear order.
    void Fill(TBalizasBase& file) {
        const std::pair<const char*, float> rows[] = {{"Río", 900},
                                                      {"FUENTE <Ñ>", 1000},
                                                      {"árbol", 90},
                                                      {"La fuente", 900},
                                                      {"Ζευς", TBaliza::kNoAltitude}};
        for (const auto& [name, altitude] : rows)
            AddWaypoint(file, name, 2, 41 + file.Numero() * 0.01).Coord.alt = altitude;
    }
    // Goes through a saved file instead of listing the new object, so that the waypoints have a
    // file behind them as after opening. Column 0 is then the name, 1 the altitude and 2 the icon;
    // the clicks in the tests count on these numbers.
    TBalizas& ListWaypoints() {
        auto* made = new TBalizas(nullptr);
        Fill(*made);
        Save(made, docs / "a.wpt");
        TBalizas& file = Show<TBalizas>((docs / "a.wpt").c_str());
        List(file);
        Columns({CAMPO_WaypointName, CAMPO_WaypointAltitude, CAMPO_WaypointIcon});
        return file;
    }
    void Columns(std::initializer_list<TEnumCampo> fields) {
        TCampos columns;
        for (const TEnumCampo field : fields) columns.Anyade(field);
        list->SetColumns(columns);
    }
    std::string Shown() {  // the index of each row
        // Work returns true while something is left to do. Reading the rows earlier could show a
        // half-finished sort or search.
        while (list->Work(100)) {
        }
        // The indexes are joined without a separator, so the string is clear for lists of up to
        // ten elements.
        std::string indexes;
        for (int row = 0; row < list->RowCount(); row++) indexes += std::to_string(list->IndexAt(row));
        return indexes;
    }
    // A key changes the selection of the table first; the second call carries it over to the view
    // and its elements. Without that call the points or the document's selection would still be as
    // before.
    void Press(int key) {
        list->KeyArrow(key);
        list->ActuSels_PropertyTable_to_Ppal();
    }

    std::unique_ptr<TFrameListasDatos> list;
};

TEST_F(Lists, SortingOrdersTheViewByValueAndStably) {
    TBalizas& file = ListWaypoints();
    list->SelectRow(1);
    // Altitude rising gives 90, 900, 900, 1000: rows 2, 0, 3, 1. The second click on the same
    // column reverses this to 1, 0, 3, 2. Waypoint 4 has no altitude and stays last both ways, and
    // 0 stays before 3 because equal values keep the order of the file. By name, accents and case
    // don't count and Greek comes after Latin.
    const std::pair<int, const char*> clicks[] = {{1, "20314"}, {1, "10324"}, {0, "21304"}};
    for (const auto& [column, order] : clicks) {
        list->Click_Reordena_Items(column);
        EXPECT_EQ(Shown(), order);
        // The selection belongs to the waypoint, not to the row number, so it has to survive each
        // new order.
        EXPECT_EQ(list->GetSelPtr(), file.ElemN(1));
    }
    // Sorting changes the view alone; the first waypoint of the file is still the first.
    EXPECT_STREQ(file[0].nombre.c_str(), "Río");
}

TEST_F(Lists, TheNearestStaysOnTopUnderWay) {
    TBalizas& file = ListWaypoints();
    Columns({CAMPO_WaypointDistance});
    const std::pair<int, const char*> places[] = {{0, "01234"}, {4, "43210"}};
    for (const auto& [place, order] : places) {
        view->idc.Posiciona_Centro_y_Escala(file[place].Coord, 10);
        // The first place starts the sort with a click. For the second, just the new position is
        // reported, and the list has to sort itself again: from waypoint 4 the order is turned
        // round.
        place ? list->NewPosition() : list->Click_Reordena_Items(0);
        EXPECT_EQ(Shown(), order);
    }
}

TEST_F(Lists, FindingIgnoresCaseInEveryAlphabet) {
    ListWaypoints();
    // Upper and lower case match in Latin and Greek, and a letter without its accent finds the
    // accented one, as "arbol" finds "árbol". A text without hits leaves an empty list, and an
    // empty text brings back the five rows.
    const std::pair<const char*, const char*> searches[] = {{"fuente", "13"}, {"ñ", "1"},     {"ΖΕΥ", "4"},
                                                            {"ÁRBOL", "2"},   {"arbol", "2"}, {"nothing", ""},
                                                            {"", "01234"}};
    for (const auto& [text, hits] : searches) {
        list->BuscarTexto(text, true, 0);
        EXPECT_EQ(Shown(), hits) << text;
    }
    // With false the search doesn't filter: the rows stay, and the hits are visited one by one.
    // "fuente" is in rows 1 and 3, so the step onward ends at row 3.
    list->BuscarTexto("fuente", false, 0);
    EXPECT_EQ(Shown(), "01234");
    list->BuscarSiguiente(1);
    EXPECT_EQ(list->selection.First(), 3);
}

TEST_F(Lists, SeveralWaypointsGetOneColourInOneStepOfUndo) {
    TBalizas& file = ListWaypoints();
    const auto at = [&](int i) -> TBaliza& { return *static_cast<TBaliza*>(file.ElemN(i)); };
    // Waypoint 3 gets a colour of its own first. Undo then has two different colours to restore,
    // and couldn't pass by giving both the same one.
    at(3).SetTextColour(TColoresIG::LtBlue);
    const std::array before{at(1).ColorTexto, at(3).ColorTexto};
    list->BuscarTexto("fuente", true, 0);
    // The filter has to be finished before Ctrl+A, as the key selects the rows that are listed:
    // here waypoints 1 and 3, and not the other three.
    Shown();
    Press(keycode::Ctrl | 'A');

    TValCampo green;
    green.valor = TColorIG(TColoresIG::LtGreen).color;
    // A field value carries a number and a text; both are filled with the same colour before the
    // change.
    green.texto << int(green.valor);
    ASSERT_TRUE(ChangeField(document.get(), document->selection, CAMPO_WaypointTextColour, green));
    EXPECT_EQ(at(1).ColorTexto, at(3).ColorTexto);
    // Waypoint 0 was filtered out and so wasn't selected; it must not take the colour. The
    // altitude checked next shows that the change touched no more than the field asked for.
    EXPECT_NE(at(1).ColorTexto, at(0).ColorTexto);
    EXPECT_EQ(at(3).Coord.alt, 900);
    // A single undo has to bring back both waypoints, since the change of the whole selection
    // counts as one step.
    view->Ejecuta_Comanda_ObjD(CMD_Undo, nullptr);
    EXPECT_EQ((std::array{at(1).ColorTexto, at(3).ColorTexto}), before);
}

TEST_F(Lists, WhatAReadOnlyFileCanNotKeepIsNotChanged) {
    ListWaypoints();
    // The file is closed before its permissions change and opened again afterwards, so that it's
    // read as a read-only one.
    view->Ejecuta_Comanda(CMD_CloseAllWaypoints);
    namespace fs = std::filesystem;
    fs::permissions(docs / "a.wpt", fs::perms::owner_read);
    TBalizas& file = Show<TBalizas>((docs / "a.wpt").c_str());
    // Asks anew at each call, since the answer depends on the file the element currently belongs
    // to. ChangeElement is reached just when the field itself may be edited.
    const auto mayChange = [&] {
        return file[0].Campo_Global_Editable(CAMPO_WaypointName) &&
               ChangeElement(*view, file[0], [] { return true; });
    };
    EXPECT_FALSE(mayChange());
    EXPECT_STREQ(TitleOfList(LIST_Waypoints, file), "Waypoints: a.wpt (read-only)");
    // The same object is saved under another name that can be written. From then on its waypoints
    // may be changed, without being loaded again.
    ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo((docs / "b.wpt").c_str(), file));
    EXPECT_TRUE(mayChange());
}

TEST_F(Lists, SelectionGoesBothWays) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.trk"));
    List(track);
    view->SetObjetoSeleccionado(&track, 40, true);
    // First direction, from the view to the list: point 40 is selected in the view and the list
    // takes it over. It also has to scroll, as row 40 isn't among the first rows of a list 250
    // high; hence the check of the top row.
    list->TakeSelectionOfView(true);
    EXPECT_EQ(list->selection.First(), 40);
    EXPECT_GT(list->TopRow(), 25);

    // Second direction: Shift+End extends the selection from 40 to the last point, 49, which makes
    // ten points. Home without Shift starts a new selection at the top, so point 45 has to be
    // released in the track, too.
    Press(int(keycode::Shift) | keycode::End);
    EXPECT_EQ(std::ranges::count_if(track.puntos, [](const TPuntVol& p) { return p.Estado.selected; }), 10);
    Press(keycode::Home);
    EXPECT_FALSE(track.puntos[45].Estado.selected);
}

TEST_F(Lists, TheOrderOfTheTreeIsNotThatOfTheFile) {
    TBalizas& file = ListWaypoints();
    list->SelectRow(1);
    const TElementoGPS* const selected = list->GetSelPtr();
    view->idc.Posiciona_Centro_y_Escala(file[4].Coord, 10);
    // The tree is sorted by the distance from the centre of the view, which was just put on
    // waypoint 4, so that one becomes the first child. The list keeps its own order and its
    // selected waypoint.
    Config->Balizas.Wpts_Sort.Set(CAMPO_WaypointDistance, 1, nullptr, 0);
    VectorP<TElementoGPS> children(10, 10, false);
    file.ObtenHijos_Adv(children, nullptr);
    EXPECT_EQ(&children[0], &file[4]);
    EXPECT_EQ(list->GetSelPtr(), selected);
    // The sort order is a setting and not part of the file, so it's put back by hand.
    Config->Balizas.Wpts_Sort.Set(CAMPO_None, 1, nullptr, 0);
}

TEST_F(Lists, ItFollowsATrackThatIsCutAndEndsWithIt) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.trk", 6));
    List(track);
    Columns({CAMPO_Altitude});
    // Two clicks sort by falling altitude. The points climb, so the order is that of the track
    // reversed.
    list->Click_Reordena_Items(0);
    list->Click_Reordena_Items(0);
    EXPECT_EQ(Shown(), "543210");
    // Rows 0 and 1 are points 5 and 4 here, as the end of the range is excluded. After the
    // deletion the points 0 to 3 remain, still sorted downwards. Actu_Lista has to be called after
    // each change of the track, and undo must bring back the same order.
    list->selection.Add(0, 2);
    list->ActuSels_PropertyTable_to_Ppal(true);
    view->Ejecuta_Comanda_ObjD(CMD_DeleteSelectedPoints, nullptr);
    list->Actu_Lista();
    EXPECT_EQ(Shown(), "3210");
    view->Ejecuta_Comanda_ObjD(CMD_Undo, nullptr);
    list->Actu_Lista();
    EXPECT_EQ(Shown(), "543210");

    // The export is only started here; Work would carry it out. As the track is deleted before
    // that, the callback must not be called, the page must not appear, and the list must be left
    // without an element or work.
    list->Exporta_a_Web((docs / "late.html").c_str(), false, [](bool, const DString&) { ADD_FAILURE(); });
    answer = ANSWER_No;
    view->DeleteElement(&track, 0);
    RunPosted();
    EXPECT_FALSE(list->Work(100));
    EXPECT_FALSE(list->Element() || std::filesystem::exists(docs / "late.html"));
}

TEST_F(Lists, TheRoadbookTellsWhereAPlaceBesideTheTrackLies) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.trk", 6));
    TBaliza hut;
    hut.nombre = "Hut";
    // Both coordinates are kept as copies before anything is changed. The hut lies away from the
    // point it is tied to, so a test can tell which of the two was shown or moved.
    const TPuntoCoord place = hut.Coord = TPuntoCoord(TPuntoGrados(2.5, 41.5)), point = track.puntos[2].Coord;
    track.puntos[2].Asocia_Baliza(hut);
    // Marked as changed and then as saved, so that the track starts clean. The last check relies
    // on this: undoing the one edit has to lead back to an unmodified track.
    track.TeModifique();
    track.TeGuarde();
    const auto rows = ListRows::Of(track, LIST_Roadbook);
    DString shown;
    place.Coord_a_String(shown);
    EXPECT_EQ(rows->Text(1, CAMPO_PointCoordinates, false), shown);  // behind the start

    // A row of the roadbook can show a field that belongs to another object. HolderOf names the
    // holder and the field there, and the edit goes to the element behind it: latitude 42 moves
    // the hut, while the track point stays where it is.
    const auto [holder, field] = rows->HolderOf(1, CAMPO_PointCoordinates);
    TValCampo latitude(42, "", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), *holder->Retorna_Val_Campo_Elemento(field),
                            TEnumCampo(CAMPO_CoordLatitude), latitude));
    EXPECT_NEAR(track.puntos[2].Baliza()->Coord.Lat(), 42, 1e-6);
    EXPECT_TRUE(track.puntos[2].Coord == point);
    view->Ejecuta_Comanda_ObjD(CMD_Undo, nullptr);
    EXPECT_TRUE(track.puntos[2].Baliza()->Coord == place && track.puntos[2].Coord == point);
    EXPECT_FALSE(track.Modificado());
}

TEST_F(Lists, TheWaypointsOfARouteAreMovedNotSorted) {
    auto* made = new TRuta(nullptr);
    Fill(*made);
    Save(made, docs / "a.rte");
    TRuta& route = Show<TRuta>((docs / "a.rte").c_str());
    List(route);
    // The order of a route is its course, so a click on the heading must not sort it. Rows are
    // moved instead, and that changes the route itself.
    list->Click_Reordena_Items(0);
    EXPECT_EQ(Shown(), "01234");
    list->SelectRow(0);
    // The first row has nothing above it. Moved down by one, "Río" changes places with the row
    // below, and the selection goes along to row 1.
    EXPECT_FALSE(list->CanMoveRow(-1));
    list->MoveRow(1);
    EXPECT_STREQ(route[0].nombre.c_str(), "FUENTE <Ñ>");
    EXPECT_EQ(list->selection.First(), 1);
    view->Ejecuta_Comanda_ObjD(CMD_Undo, nullptr);
    EXPECT_STREQ(route[0].nombre.c_str(), "Río");
}

TEST_F(Lists, OfAWayByRoadOnlyTheTurnsAreListed) {
    TRuta way(nullptr);
    for (const int turn : {NAV_Start, NAV_Undecided, NAV_TurnLeft, NAV_End}) {
        TBaliza& waypoint = AddWaypoint(way, "", 2, 41 + way.Numero() * 0.01);
        waypoint.Codigo = turn;
        // The undecided waypoint gets no symbol. It's a point on the way without an instruction,
        // and the list has to leave it out.
        if (turn != NAV_Undecided) SetNavigationSymbolWpt(waypoint);
    }
    // The path on roads is what makes this a way by road. Of the four waypoints three are listed,
    // so row 1 is waypoint 2, the left turn, and its number reads 2.
    way.roadPath = std::make_unique<TRutaOnRoad>();
    const auto rows = ListRows::Of(way, LIST_RouteWaypoints);
    TValCampo number;
    EXPECT_EQ(rows->Count(), 3);
    EXPECT_EQ(rows->At(1), &way[2]);
    EXPECT_TRUE(rows->Value(1, CAMPO_LegWptNumber, number) && number.valor == 2);
}

TEST_F(Lists, ALogBookListsItsFlightsWhateverTheirYear) {
    TLibro_de_Vuelos& book = Libro_de_Vuelos();
    for (const double start : {noon, noon + 4e7}) {
        int id = 0;
        // The temporary track is destroyed at the end of this statement, so the book must not
        // depend on it later. Both flights use the same file name and differ by their start.
        book.Anyade(*std::unique_ptr<TVolGPS>(NewTrack(docs / "a.trk", 5, start)), error, id, nullptr,
                    nullptr);
    }
    List(book);
    EXPECT_EQ(Shown(), "01");
    // A row of the book is the header of a flight, not a loaded track.
    EXPECT_TRUE(list->Element() && dynamic_cast<TCabeceraVol*>(list->ElementAt(1)));
    book.Cierra_();
}

TEST_F(Lists, A3DIconIsReadOnceAndFoundByItsName) {
    TCache3DI cache;
    TStringNomFitx::SetFolders(docs.c_str(), docs.c_str(), appdata.c_str(), docs.c_str(), "", docs.c_str());
    std::filesystem::create_directories(docs / "symbols/3D/cars");
    const std::string own = docs / "symbols/3D/cars/own.3di";
    // The first request fails because the file isn't there yet. It's written afterwards, but the
    // same path still fails: the cache remembers the failure and doesn't look at the disk again.
    // The last request has another path, whose folder doesn't exist, and is answered by the file
    // name from the symbols folder.
    EXPECT_FALSE(cache.Carga_DIB(own.c_str()));
    std::ofstream(own) << "VERSION=1\nSPHERE=[0,0,0]:3\n";
    EXPECT_FALSE(cache.Carga_DIB(own.c_str()));
    EXPECT_TRUE(cache.Carga_DIB("/no/such/folder/own.3di"));
}

TEST_F(Lists, ColumnsReturnWithoutWhatIsAbsurd) {
    TBalizas& file = ListWaypoints();
    // Four columns are stored, as a damaged or foreign setting might hold them: a width of a
    // million, a field number that doesn't exist, a heading and a plain name. The unknown field
    // and the heading are dropped, and the width is cut to the widest allowed.
    TCampos stored;
    stored.Anyade(CAMPO_WaypointAltitude)->ancho = 1'000'000;
    stored.Anyade(TEnumCampo(987'654));
    stored.Anyade(CAMPO_LineGroupDbf);  // a heading
    stored.Anyade(CAMPO_WaypointName);
    DString text;
    stored >> text;
    Config->Campos.Campos_Lista_Waypoints = text;
    List(file);
    ASSERT_EQ(list->Columns().Numero(), 2);
    EXPECT_EQ(list->header[0].width, TPropertyTable2D_ZKV::kWidest);

    // The width is set while the name is still column 1, and then the column moves to the front.
    // The next list has to find both in the settings: the name first, 123 wide.
    list->SetColumnWidth(1, 123);
    list->ColumnMoved(1, 0);
    List(file);
    EXPECT_EQ(list->FieldOf(0), CAMPO_WaypointName);
    EXPECT_EQ(list->header[0].width, 123);
}

TEST_F(Lists, ThePageHoldsTheRowsThatAreShown) {
    TBaliza& turn = ListWaypoints()[1];
    turn.Codigo = NAV_TurnRight;
    SetNavigationSymbolWpt(turn);
    list->BuscarTexto("fuente", true, 0);
    // The first Shown() completes the filter, so that the page takes the two rows found. The
    // second, after the export was started, runs Work until the page is written and the callback
    // has set saved.
    Shown();
    const std::string page = docs / "list.html";
    bool saved = false;
    list->Exporta_a_Web(page.c_str(), false, [&](bool done, const DString&) { saved = done; });
    Shown();
    ASSERT_TRUE(saved);
    // Lets xmllint evaluate an XPath expression on the page and returns the first line of its
    // output. The expression stands in single quotes for the shell, so it can't contain one
    // itself.
    const auto ask = [&](const std::string& path) {
        const std::string reply = docs / "reply";
        EXPECT_EQ(system(("xmllint --html --xpath '" + path + "' " + page + " >" + reply + " 2>&1").c_str()),
                  0);
        std::string line;
        std::getline(std::ifstream(reply), line);
        return line;
    };
    // One heading and two rows. The name comes back with its angle brackets, which shows that they
    // were escaped in the page. The address of the picture is relative to the folder of the page.
    EXPECT_EQ(ask("count(//tr)"), "3");
    EXPECT_EQ(ask("string((//tr)[2]/td[1])"), "\u00A0FUENTE <Ñ>");
    const std::string symbol = ask("string(//img/@src)");
    EXPECT_TRUE(std::filesystem::is_regular_file(docs / symbol)) << symbol;
    EXPECT_EQ(ask("string(//img/@height)"), "32");  // the picture has 128
}

TEST_F(Lists, ASearchReadsOnlyFilesThatChanged) {
    // The list of files holds one that doesn't exist and one that can't be understood; the search
    // has to pass both and still find the waypoint "B" in each of the other two.
    std::vector<TIndexElemRect> files(4);
    files[0].file = (docs / "gone.wpt").c_str();
    files[1].file = (docs / "damaged.wpt").c_str();
    std::ofstream(docs / "damaged.wpt") << "\x01\x02";
    files[2].file = SavedWaypoints("a.wpt");
    files[3].file = SavedWaypoints("b.wpt");
    FileSearch search;
    const auto find = [&](const char* name) {
        std::vector<FoundItem> found;
        search.FindWaypoints(files, name, found, nullptr);
        return found;
    };
    EXPECT_EQ(find("B").size(), 2u);

    auto* changed = new TBalizas(nullptr);
    Fill(*changed);
    Save(changed, docs / "b.wpt");
    // The counter is reset after b.wpt was written anew. The next search reads that file alone;
    // the unchanged, the damaged and the absent one must not be tried again.
    search.filesRead = 0;
    const std::vector<FoundItem> found = find("RÍO");
    EXPECT_EQ(search.filesRead, 1);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_STREQ(found[0].GetNom().c_str(), "Río");
    // The words may be spread over the file name and the waypoint name. The title of the file, set
    // below, doesn't count for its waypoints.
    EXPECT_EQ(find("b.wpt río").size(), 1u);
    files[3].title = "Short loop";  // of a track beside it
    EXPECT_TRUE(find("loop río").empty());
}

TEST_F(Lists, WhatIsOpenIsFoundOutsideTheUsersFolders) {
    for (const char* name : {"a.wpt", "b.wpt"}) {
        auto* file = new TBalizas(&document->Balizas());
        ASSERT_TRUE(file->Lee(SavedWaypoints(name), error, nullptr)) << error.c_str();
        ASSERT_TRUE(document->Anyade_Objeto(file, error)) << error.c_str();
    }
    FileSearch::Question question;
    question.name = "b";
    std::string found;
    for (const FoundItem& item : FileSearch().Run(*document, question))
        found += item.GetNom().c_str() + std::string("; ");
    // The file comes before its waypoints. One "B" is from each file, and a.wpt itself isn't
    // listed because its name doesn't match.
    EXPECT_EQ(found, "b.wpt; B; B; ");
    // Changed in memory while the file on disk keeps the old name, so the hit shows that open
    // waypoints are searched as they are now.
    document->Balizas().list[0][0].nombre = "Summit";  // isn't saved yet
    question.name = "summit";
    EXPECT_EQ(FileSearch().Run(*document, question).size(), 1u);

    std::ofstream(docs / "r.gpx")
        << "<gpx version='1.1'><rte><name>Round trip</name><rtept lat='1' lon='1'/></rte></gpx>";
    auto* route = new TRuta(&document->Rutas());
    ASSERT_TRUE(route->Lee((docs / "r.gpx").c_str(), error, nullptr)) << error.c_str();
    ASSERT_TRUE(document->Anyade_Objeto(route, error)) << error.c_str();
    question.name = "round trip";
    EXPECT_EQ(FileSearch().Run(*document, question).size(), 1u);

    // A track can be found by its own name or by that of a waypoint on one of its points; each
    // word has to give one hit.
    TVolGPS* const track = NewTrack(docs / "unsaved.trk", 3);
    track->puntos[1].CreateWaypoint().SetAllSubStrings("Red boat", "", "");
    ASSERT_TRUE(document->Anyade_Objeto(track, error)) << error.c_str();
    for (const char* sought : {"unsaved", "boat"}) {
        question.name = sought;
        EXPECT_EQ(FileSearch().Run(*document, question).size(), 1u) << sought;
    }
}

TEST_F(Lists, StopsOfClosedRoutesAreFoundButNotTheirTurns) {
    // These files are never opened in the document; they're found through the folder index. They
    // cover a file with waypoints and two routes, a second format with two routes, and a way by
    // road. The route points without a name must not appear.
    std::ofstream(docs / "several.gpx")
        << "<gpx version='1.1'><wpt lat='5' lon='5'><name>Inn A</name></wpt>"
           "<rte><rtept lat='1' lon='1'><name>Inn B</name></rtept><rtept lat='2' lon='1'/></rte>"
           "<rte><rtept lat='1' lon='1'><name>Inn C</name></rtept><rtept lat='2' lon='1'/></rte></gpx>";
    std::ofstream(docs / "two.rte")
        << "OziExplorer Route File Version 1.0\nWGS 84\nReserved 1\nReserved 2\n"
           "R,0,R0,,255\nW,0,1,1,Inn D,41.0,2.0\nR,1,R1,,255\nW,1,1,1,Inn E,41,2\n";
    TRuta road(nullptr);
    for (const char* name : {"Inn F", "Inn Lane", "Inn G"}) {
        TBaliza& waypoint = road.Anyade();
        waypoint.Coord = Place(1, 41 + road.Numero());
        waypoint.nombre = name;
    }
    // "Inn Lane" matches the search text but gets a turn as its code and symbol, so it counts as
    // an instruction and not as a stop.
    road[1].Codigo = NAV_TurnRight;
    SetNavigationSymbolWpt(road[1]);
    ASSERT_TRUE(road.GravateComo((docs / "way.rte").c_str(), error, nullptr, nullptr)) << error.c_str();
    // The folder setting is replaced, not extended, so no other routes can get into the result.
    // The index has to be built after the files are written and the folder is set.
    Config->Directorios.Rutas.Vacia(), Config->Directorios.Rutas.Anyade(DString(docs.c_str()));
    document->Mapas().mapIndex->Crea_Indice(nullptr, true);
    FileSearch::Question question;
    question.name = "inn", question.kinds = FIND_Waypoints;
    std::string found;
    for (const FoundItem& item : FileSearch().Run(*document, question))
        found += item.GetNom().c_str() + std::string("; ");
    EXPECT_EQ(found, "Inn A; Inn B; Inn C; Inn D; Inn E; Inn F; Inn G; ");
}

// A slanting line lies away from most of its area. One degree of latitude has 111195 m on the sphere.
TEST_F(Lists, WhatLiesAroundAPlaceIsListedByTheDistanceToIt) {
    const auto slanting = [&](const char* name, double west) {
        TVolGPS* const track = NewTrack(docs / name, 2);
        track->puntos[0].Coord = Place(west, 0), track->puntos[1].Coord = Place(west + 0.2, 0.2);
        // The points were placed by hand, so what the track derives from them is worked out again
        // before it's saved.
        track->RecalculateTodo();
        EXPECT_TRUE(track->GravateComo(track->nombre, error, nullptr, nullptr)) << error.c_str();
        return std::unique_ptr<TVolGPS>(track);
    };
    // The returned track is dropped at once and just its file stays, so this one is closed. The
    // other two are released into the document and lie on disk as well; an open one must still be
    // listed once.
    slanting("closed.trk", 2.02);
    std::ofstream(docs / "place.gpx") << "<gpx version='1.1'><wpt lat='0.05' lon='2.15'/></gpx>";  // no track
    for (const auto& [name, west] : {std::pair("open.trk", 2.0), {"far.trk", 2.4}})
        ASSERT_TRUE(document->Anyade_Objeto(slanting(name, west).release(), error)) << error.c_str();
    Config->Directorios.Vuelos.Vacia(), Config->Directorios.Vuelos.Anyade(DString(docs.c_str()));
    document->Mapas().mapIndex->Crea_Indice(nullptr, true);
    FileSearch::Question question;
    // The place is 0.1 degree of latitude below the line of open.trk and 0.08 below that of
    // closed.trk. Across a slope of 45 degrees this gives about 7860 m and 6290 m, more than the
    // radius of 5000, but the rectangles around both tracks hold the place. The rectangle of
    // far.trk begins 0.25 degrees to the east. The order follows the distance to the line, so the
    // closed track comes first.
    question.point = Place(2.15, 0.05), question.radius = 5000, question.kinds = FIND_Tracks;
    std::string found;
    for (const FoundItem& item : FileSearch().Run(*document, question)) {
        found += item.GetNom().c_str() + std::string("; ");
        EXPECT_NEAR(item.distance, 111195 * std::sqrt(0.5) * (item.GetNom() == "open.trk" ? 0.1 : 0.08), 20);
    }
    EXPECT_EQ(found, "closed.trk; open.trk; ");
}

// Knows every town of its country, but houses in Andorra only.
struct CountryMap : TMapaVectorial {
    CountryMap(TMapa* map, const char* country) : TMapaVectorial(map) {
        countries.Anyade(country);
        localCountries.Anyade(DString("la ") << country);
    }
    // Echoes the question as the answer, with its own country filled in. A question that names
    // another country gets nothing, one without a country is accepted. The house number is removed
    // outside Andorra, so a test can see that the more exact answer is preferred.
    int Geocode_a_Coords(const TGeoCode& asked, VectorP<TGeoCode>& results, int, int, DString&,
                         const TPuntoCoord&) override {
        if (asked.country.strlen() && !(asked.country == countries[0])) return 0;
        auto* town = new TGeoCode(asked);
        town->country = countries[0];
        if (!(town->country == "Andorra")) town->streetnum = -1;
        return results.Anyade(town), 1;
    }
};

TEST_F(Lists, AnAddressIsSoughtInTheCountriesOfAllOpenMaps) {
    TCjtoCharts& maps = document->Mapas();
    const TRectCoord extent(Place(1, 41), Place(2, 42));
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    for (const char* country : {"Andorra", "France"}) {
        auto* map = new TMapa(&maps);
        ASSERT_TRUE(map->Crea_Mapa_Vectorial((docs / country += ".mpv").c_str(), error, &extent, &mercator));
        // The map is created as an ordinary vector map first and then gets the class with the
        // fixed answers, before it joins the document.
        map->vectorMap = std::make_unique<CountryMap>(map, country);
        ASSERT_TRUE(maps.Anyade_Chart(map, error, nullptr, nullptr)) << error.c_str();
    }
    FileSearch::Question question;
    question.kinds = FIND_Addresses;
    // Without a number the two answers are equally good. With house 4, Andorra moves to the front
    // because it keeps the number, while France can offer the street alone.
    for (const auto& [typed, answer] :
         {std::pair("Sant Martí", "France  Sant Martí; Andorra  Sant Martí; "),
          {"Vic, Major, 4", "Andorra  Vic  Major  4; France  Vic  Major; "}}) {  // the house comes first
        question.name = typed;
        std::string found;
        for (const FoundItem& item : FileSearch().Run(*document, question))
            found += item.GetNom().c_str() + std::string("; ");
        EXPECT_EQ(found, answer);
    }

    Config->Mapa.DefaultCountry = "la Andorra";  // as it was chosen from the list
    VectorS<DString> countries;
    int chosen;
    // The setting holds the local name. The list has to mark that entry as chosen and turn the
    // setting into the plain country name.
    ASSERT_TRUE(document->GetCountryList(countries, chosen));
    EXPECT_STREQ(countries[chosen], "la Andorra");
    EXPECT_STREQ(Config->Mapa.DefaultCountry.d_str(), "Andorra");
}

TEST_F(Lists, MapsAreListedAsTheyLieOnEachOther) {
    TCjtoCharts& maps = document->Mapas();
    const TRectCoord extent(Place(1, 41), Place(2, 42));
    for (const char* name : {"below.mpv", "above.mpv"}) {
        auto* map = new TMapa(&maps);
        ASSERT_TRUE(map->Crea_Mapa_Vectorial((docs / name).c_str(), error, &extent, nullptr));
        ASSERT_TRUE(maps.Anyade_Chart(map, error, nullptr, nullptr)) << error.c_str();
    }
    const std::unique_ptr<ListRows> rows = ListRows::Of(maps, LIST_Maps);
    // The map added last lies on top and so has row 0. After it's moved down by one, the rows must
    // be read again before IndexOf can tell the new place.
    TElementoGPS* const above = rows->At(0);
    EXPECT_EQ(above->nombre.nom_fitx_sinext(), "above");
    maps.Desplaza_Orden_hijo(above, 1);
    rows->Reread();
    EXPECT_EQ(rows->IndexOf(*above), 1);
}

// "Weston" is a village of Bath, without streets of its own; "Norton" lies far from it. "E" knows all
// streets.
struct BathMap : CountryMap {
    explicit BathMap(TMapa* map) : CountryMap(map, "UK") {}
    int Geocode_a_Coords(const TGeoCode& asked, VectorP<TGeoCode>& results, int flags, int, DString&,
                         const TPuntoCoord&) override {
        // Places by name come before addresses. Two are known exactly, "Café Room" just in a
        // search by words. The first two latitudes are some 11 m apart and have to end up as one
        // hit; the third is far off and must not be listed for Bath.
        if (asked.poi_name == "Pump Room" || asked.poi_name == "fuel" ||
            (asked.poi_name == "Café Room" && flags & SEARCH_ByWords)) {
            for (const double latitude : {41.51, 41.5101, 41.9}) {  // once as its building
                auto* room = new TGeoCode(asked);
                room->country = "UK", room->position = TPuntoCoord(TPuntoGrados(1.5, latitude));
                results.Anyade(room);
            }
            return 2;
        }
        const bool street = asked.city == "E" ||
                            (asked.city == "Bath" &&
                             (asked.street == "Mill Lane" || asked.street == "UK" || asked.street == "Bath" ||
                              (asked.street == "Old Lane" && flags & SEARCH_ByWords)));
        // A misleading answer on purpose: when "Bath" is taken for a street along with this
        // postcode, the map offers another street. The search must not prefer it to the town with
        // its postcode.
        if (asked.postcode == "9490" && asked.city.strlen() &&
            asked.street == "Bath") {  // whatever the town is called
            auto* other = new TGeoCode(asked);
            other->city = "Bath", other->street = "Bathwick Hill";
            return results.Anyade(other), 1;
        }
        // A street without a town is found when it's near, or with the flag for far streets.
        if ((asked.street == "Mill Lane" || (asked.street == "Far Lane" && flags & SEARCH_FarStreets)) &&
            !asked.city.strlen())
            return results.Anyade(new TGeoCode(asked)), 1;
        const std::pair<const char*, double> places[] = {
            {"Bath", 41.5}, {"Weston", 41.52}, {"Norton", 41.8}, {"E", 41.9}};
        for (const auto& [name, latitude] : places)
            if (asked.city == name && (street || !asked.street.strlen())) {
                auto* place = new TGeoCode(asked);
                place->country = "UK", place->position = TPuntoCoord(TPuntoGrados(1.5, latitude));
                // The map answers an unknown number with one it has. From the difference between
                // 9490 and 4 the search can tell that the number was a postcode; 1462 is returned
                // unchanged and stays a house number.
                if (asked.streetnum == 9490) place->streetnum = 4;  // the nearest that it knows
                return results.Anyade(place), 1;
            }
        return 0;
    }
    bool Coords_a_Geocode(const TPuntoCoord& point, double, TGeoCode& address, int, unsigned short, float,
                          float) override {
        // Latitude 41.7 is the border: Weston at 41.52 belongs to Bath, while Norton at 41.8
        // doesn't. This lets "Mill Lane 4, Weston" be found in Bath and makes "Norton 4, Bath"
        // fail.
        address.city = point.Lat() < 41.7 ? "Bath" : "Norton";
        return true;
    }
};

TEST_F(Lists, AnAddressMayNameTheVillageOrAPlaceThere) {
    TCjtoCharts& maps = document->Mapas();
    const TRectCoord extent(Place(1, 41), Place(2, 42));
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    auto* map = new TMapa(&maps);
    ASSERT_TRUE(map->Crea_Mapa_Vectorial((docs / "uk.mpv").c_str(), error, &extent, &mercator));
    map->vectorMap = std::make_unique<BathMap>(map);
    ASSERT_TRUE(maps.Anyade_Chart(map, error, nullptr, nullptr)) << error.c_str();
    // An expected empty text means that a part of the address contradicts the map, as a street
    // unknown in Weston does. Floors, flats and names of people or firms are passed over when the
    // street is found. "41 N 12 E" is read as town E, street "41 N", number 12, but full degrees
    // and minutes are a position and give no address.
    for (const auto& [typed, answer] :
         {std::pair("Mill Lane 4, Weston", "UK  Bath  Mill Lane  4"),
          {"Weston 4, Bath", "UK  Weston"},
          {"Weston 4", "UK  Weston"},
          {"Norton 4, Bath", ""},
          {"High Street 4, Weston", ""},
          {"Pump Room, Bath", "UK  Pump Room"},
          {"Pump Room Bath", "UK  Pump Room"},
          {"Pump Room, Mill Lane 4, Bath", "UK  Pump Room"},
          {"Pump Room, High Street 4, 9490 Bath, UK", "UK  Pump Room"},  // that street isn't on the map
          {"Pump Room, High Street 4, Norton", ""},
          {"Pump Room, Ely", ""},
          {"Gas Stations, Bath", "UK  fuel"},
          {"Café Room, Bath", "UK  Café Room"},
          {"Café Room, Mill Lane 4, Bath", "UK  Bath  Mill Lane  4UK  Café Room"},
          {"Roman Baths, Mill Lane 4, Bath", "UK  Bath  Mill Lane  4"},
          {"Mrs\r\nA. Poe\nMill Lane 4\nBath\n", "UK  Bath  Mill Lane  4"},
          {"Bar 25, Mill Lane 4, Bath", "UK  Bath  Mill Lane  4"},
          {"Mill Lane 4, 2. floor, Bath, UK", "UK  Bath  Mill Lane  4"},
          {"Mill Lane 4 Flat 2, Bath", "UK  Bath  Mill Lane  4"},
          {"9490 Bath", "UK  Bath (9490)"},
          {"Mill Lane 9490 Bath", "UK  Bath (9490)  Mill Lane"},
          {"Mill Lane 1462 Bath", "UK  Bath  Mill Lane  1462"},
          {"Old Lane 4 9490 Bath", "UK  Bath (9490)  Old Lane  4"},
          {"Bath, UK", "UK  Bath"},
          {"Pump Room, Bath, UK", "UK  Pump Room"},
          {"Roman Baths, Bath", ""},
          {"41 N 12 E", "UK  E  41 N  12"},
          {"41 30.98 N 1 33.9 E", ""}}) {  // a position
        FileSearch::Question question;
        question.name = typed, question.kinds = FIND_Addresses | FIND_Places;
        std::string found;
        // The names are joined without a separator, so a second hit would show at once. "Café
        // Room" with a street expects two: the address, and the place behind it.
        for (const FoundItem& item : FileSearch().Run(*document, question)) found += item.GetNom().c_str();
        EXPECT_EQ(found, answer) << typed;
    }
    FileSearch::Question here;
    here.name = "Mill Lane 4, 2. floor", here.kinds = FIND_Addresses;
    // No town was typed, so the place supplies it. At 41.5 that is Bath; at 41.8 it is Norton,
    // which doesn't have the street, and the one in reach must be found all the same.
    for (const double latitude : {41.5, 41.8}) {  // also from a town around
        here.point = Place(1.5, latitude);
        EXPECT_EQ(FileSearch().Run(*document, here).size(), 1u);
    }
    here.name = "Far Lane 4";
    // Far streets are sought when the radius is negative, which means no limit. With a radius of
    // 1000 the same name gives nothing.
    for (const auto& [radius, count] : {std::pair(-1.0f, 1u), {1000.0f, 0u}}) {
        here.radius = radius;
        EXPECT_EQ(FileSearch().Run(*document, here).size(), count);
    }
    here.radius = -1;
    here.kinds |= FIND_Places, here.point = Place(1.5, 41.5);
    // Vienna is on no map, and Bath Street isn't meant.
    for (const char* unknown : {"Mill Lane 4, 1010 Vienna", "Mil Lane, 4, Bath"}) {
        // The place from above still lies in Bath, where Mill Lane exists. A town that isn't known
        // must not be dropped in favour of it.
        here.name = unknown;
        EXPECT_TRUE(FileSearch().Run(*document, here).empty()) << unknown;
    }
}

}  // namespace
