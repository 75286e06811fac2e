// The commands that change tracks, routes, waypoints and lines, each with its undo.
#include <fstream>

#include "WithController.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/TCoordsManager.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "formats/SportNames.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "geo/positions/Distances.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/MadeFlight.h"
#include "tracks/sections/TListaTramosVol.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/PendingDialogs.h"
#include "view/ViewAnimator.h"
#include "view/commands/ListOrder.h"
#include "view/editors/TEditTrack.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/WaypointTools.h"

namespace {

// Fixture of the editing tests. SetUp opens a track of 50 points, and the helpers drive the view
// as a user would: a command goes to the selected object, a mouse event to a pixel. Most tests
// take a copy of the state with Points(), run a command, and compare again after CMD_Undo.
class Editing : public WithController {
protected:
    // Prepares a session in which nothing waits for a user: the notices about tracks and routes
    // are off and questions are answered with Yes. The onInput handler does nothing, so a command
    // that asks for text stays pending until Type() answers it. A test that needs another answer
    // sets it before the command runs.
    void SetUp() override {
        WithController::SetUp();
        Config->Windows.Mostrar_Aviso_Tracks_Cntr = false;
        Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
        Config->Tracks.Recenter_Screen_Adding_WPT = false;
        answer = ANSWER_Yes;
        view->Tool<PendingDialogs>().onInput = [](auto...) {};
        track = &Show<TVolGPS>(SavedTrack("walk.trk"));
        Paint();
    }
    // Works on whatever is selected at that moment. For a command that makes something, the result
    // is the address of the new element, which Made() relies on.
    intptr_t Run(int id, const char* param = nullptr) { return view->Ejecuta_Comanda_ObjD(id, param); }
    // Selects the point of the current track first, because the command itself gets no point
    // number. With -1 the track is selected as a whole. The helper follows the member, so a test
    // that reassigns it moves later calls to the new track.
    void RunAt(int point, int id) {
        view->SetObjetoSeleccionado(track, point, true);
        Run(id);
    }
    // Runs a command that creates an element and returns that element as T. The address is first
    // read as TElementoGPS and then cast down with a check, so a command that makes another type
    // ends the test with std::bad_cast instead of a wrong reference.
    template <class T>
    T& Made(int id, const char* param = nullptr) {
        // 0 and 1 are plain results and not addresses, so they must be sorted out before the cast
        // to a pointer.
        const intptr_t made = Run(id, param);
        if (made <= 1) throw std::runtime_error("nothing was made");
        return dynamic_cast<T&>(*reinterpret_cast<TElementoGPS*>(made));
    }
    // Has an effect after a command that has asked for text, since the answer goes to the question
    // left pending by the empty onInput handler.
    void Type(const char* text) { view->Tool<PendingDialogs>().EndInputTextC(1, text); }
    // Press, one move with the left button held, release. The move is needed to make it a drag and
    // not a click at two places.
    void Drag(const TPointIG& from, const TPointIG& to) {
        Mouse().LButtonDown(from);
        Mouse().MouseMove(to, ViewMouse::Left, false);
        Mouse().LButtonUp(to);
    }
    // Copy of longitude, latitude and time of the points, compared exactly and not within a
    // tolerance. Altitudes, waypoints, sections and pulse are not in it, so tests about those
    // check them separately.
    std::vector<std::tuple<double, double, double>> Points() const {
        std::vector<std::tuple<double, double, double>> points;
        for (const TPuntVol& p : track->puntos)
            points.emplace_back(p.Coord.Lon(), p.Coord.Lat(), p.Temps.segs);
        return points;
    }

    // Borrowed, not owned by the fixture. Several tests point it to another track, and RunAt() and
    // Points() then work on that one.
    TVolGPS* track = nullptr;
};

// Runs commands of different kinds on the same track. A single undo must restore both the points
// and the number of tracks, so the next case starts from the same 50 points.
TEST_F(Editing, EachChangeOfATrackIsOneStepOfUndo) {
    const auto before = Points();
    // The counts follow from point 20 of 50. Cutting leaves points 0 to 20, so 21, and a second
    // track. Beginning a section adds a point, so 51. The track has one section, so deleting that
    // leaves 0 points, yet the empty track stays in the document.
    const struct {
        int id, pointsAfter, tracksAfter;
    } cases[] = {{CMD_ReverseTrack, 50, 1},    {CMD_DeleteThisPoint, 49, 1},  {CMD_CutTracksHere, 21, 2},
                 {CMD_TrackBeginsHere, 50, 1}, {CMD_BeginSectionHere, 51, 1}, {CMD_DeleteSection, 0, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.id);
        RunAt(20, c.id);
        EXPECT_NE(Points(), before);
        EXPECT_EQ(track->NumeroPuntos(), c.pointsAfter);
        EXPECT_EQ(document->Tracks().Numero(), c.tracksAfter);
        Paint();
        Run(CMD_Undo);
        EXPECT_EQ(Points(), before);
        EXPECT_EQ(document->Tracks().Numero(), 1);
    }
}

// Deletes the point that carries a waypoint, once by the command on the selected track and once
// inside the track editor. Depending on the allowed distance the waypoint passes to a neighbour or
// the user is asked about it.
TEST_F(Editing, AWaypointOutlivesThePointThatItHangsOn) {
    const auto hut = [&] {  // its point; -1: it is gone
        for (int i = 0; i < track->NumeroPuntos(); i++)
            if (const TBaliza* waypoint = track->RetoraBalizaPunto(i); waypoint && waypoint->nombre == "Hut")
                return i;
        return -1;
    };
    track->puntos[20].Asocia_Icono_Descr("", "Hut");
    track->TeModifique();
    // Copied by value, because the point is deleted further down and its place is compared
    // afterwards.
    const TPuntoCoord place = track->puntos[20].Coord;
    for (const bool drawing : {false, true}) {
        if (drawing) RunAt(20, CMD_EditTrack);
        // The cast to void gives both branches of the conditional the same type, since Run()
        // returns a number and RunAt() returns nothing.
        const auto remove = [&] { drawing ? void(Run(CMD_DeletePoint)) : RunAt(20, CMD_DeleteThisPoint); };
        Config->Balizas.Wpt_Distance_Atach_ToTrack = 400.f;
        remove();
        EXPECT_EQ(track->NumeroPuntos(), 49);
        // With 400 as limit the neighbour is near enough: the waypoint now hangs on point 19, but
        // keeps its own coordinates instead of jumping to that point.
        ASSERT_EQ(hut(), 19);
        EXPECT_TRUE(track->RetoraBalizaPunto(19)->Coord == place);
        Run(CMD_Undo);
        EXPECT_EQ(hut(), 20);

        Config->Balizas.Wpt_Distance_Atach_ToTrack = 50.f;  // no other point is so near
        if (drawing) RunAt(20, CMD_EditTrack);
        // No comes first, because it has to leave point and waypoint as they were for the second
        // round. After Yes the waypoint is gone, which hut() reports as -1.
        for (const int given : {ANSWER_No, ANSWER_Yes}) {
            answer = given;
            messages.clear();
            remove();
            EXPECT_TRUE(messages.size() == 1 && messages[0].find("Hut") != std::string::npos);
            EXPECT_EQ(hut(), given == ANSWER_No ? 20 : -1);
        }
        // One step is enough, because the refused deletion changed nothing.
        Run(CMD_Undo);
        EXPECT_EQ(hut(), 20);
    }
}

// Redraws the piece from point 15 to 30, which holds three named waypoints, once as a straight
// line and once as a zigzag. The new points differ in number and place, yet the waypoints must
// keep their names and coordinates.
TEST_F(Editing, ARedrawnPieceKeepsItsWaypoints) {
    for (const int i : {20, 22, 24}) track->puntos[i].Asocia_Icono_Descr("", (DString("Hut ") << i).c_str());
    track->TeModifique();
    // Collects by name and not by point number, because the numbers change with the redrawn piece.
    // The first and last point are left out, so waypoints at the ends of the track do not count.
    const auto huts = [&] {
        std::map<std::string, TPuntoCoord> places;
        for (int i = 1; i < track->NumeroPuntos() - 1; i++)
            if (const TBaliza* hut = track->RetoraBalizaPunto(i)) places[hut->nombre.c_str()] = hut->Coord;
        return places;
    };
    const auto before = huts();
    const auto points = Points();
    ASSERT_EQ(before.size(), 3u);
    for (const bool straight : {true, false}) {
        RunAt(15, CMD_EditTrack);
        Run(CMD_RedrawPiece);
        const TPointIG from = Pixel(track->puntos[15].Coord), to = Pixel(track->puntos[30].Coord);
        Mouse().LButtonDown(from);
        // Skipped for the straight line. Otherwise 19 moves go down in steps of a twentieth of the
        // height, while x swings between 40 and 60 pixels beside the start.
        for (int step = 1; step < 20 && !straight; step++)
            Mouse().MouseMove({from.x + (step % 2 ? 40 : 60), from.y + (to.y - from.y) * step / 20},
                              ViewMouse::Left, false);
        Mouse().MouseMove(to, ViewMouse::Left, false);
        Mouse().LButtonUp(to);
        EXPECT_NE(Points(), points);
        EXPECT_EQ(huts(), before);
        Run(CMD_Undo);
        EXPECT_EQ(Points(), points);
        EXPECT_EQ(huts(), before);
        // Leaves the editor, so that the second round opens it anew at point 15.
        view->Aborta();
    }
}

// Redraws from the point before a gap to a point behind it: first to the one where the track goes
// on, then to one four points later. The new line must reach that point, and the gap must survive
// behind it.
TEST_F(Editing, WhatIsDrawnAcrossAGapReachesItsOtherEnd) {
    track->RemovePoints([](int i) { return i > 15 && i < 25; });
    // Removing points 16 to 24 leaves 41, and the former point 25 is now number 16. Not being
    // joined to its predecessor makes the gap.
    track->puntos[16].Estado.joined = false;
    track->RecalculateTodo();
    for (const int end : {16, 20}) {
        RunAt(10, CMD_EditTrack);
        Run(CMD_RedrawPiece);
        const TPointIG from = Pixel(track->puntos[15].Coord), to = Pixel(track->puntos[end].Coord);
        Mouse().LButtonDown(from);
        Mouse().MouseMove({from.x + 100, (from.y + to.y) / 2}, ViewMouse::Left, false);
        Mouse().LButtonUp(to);
        // Two points are added, the one drawn on the way and one at the place reached, while those
        // between the gap and the target go. To point 16 that makes 41 - 0 + 2 = 43, to point 20
        // it makes 41 - 4 + 2 = 39.
        ASSERT_EQ(track->NumeroPuntos(), 41 - (end - 16) + 2);
        // In both rounds the target itself ends up as number 18. It begins the part behind the
        // gap, so it stays unjoined and has the same place as 17, where the drawn line ends.
        EXPECT_FALSE(track->puntos[18].Estado.joined);
        EXPECT_EQ(track->puntos[18].Coord, track->puntos[17].Coord);
        Run(CMD_Undo);
        view->Aborta();
    }
}

// The selection holds a waypoint, a photo inside that waypoint and a second waypoint. The photo
// goes with its parent although it is also selected itself, and undo has to put it back into the
// waypoint.
TEST_F(Editing, APhotoThatIsDeletedWithItsWaypointComesBackWithIt) {
    TBalizas& list = *document->Balizas().BalizasUserC();
    for (int i = 0; i < 2; i++) list.Anyade().Coord = track->puntos[i].Coord;
    TElementoGPS* const photo =
        list[0].CreateContenedor(nullptr)->Anyade_Archivo("inn.jpg", nullptr, TipoCont_Foto);
    // The casts are needed because the braced list must have a single element type for the loop.
    // The photo stands between the waypoints, so something still follows it in the selection after
    // its parent.
    for (TElementoGPS* e :
         {static_cast<TElementoGPS*>(&list[0]), photo, static_cast<TElementoGPS*>(&list[1])})
        document->selection.elems.Anyade(e);
    EXPECT_TRUE(view->Elimina_Objeto(document->selection));
    // A removal ends with a delay, so it is finished here before the list is counted.
    view->Tool<Removals>().Finish();
    EXPECT_EQ(list.Numero(), 0);
    Run(CMD_Undo);
    ASSERT_EQ(list.Numero(), 2);
    EXPECT_TRUE(list[0].GetContenedor() && list[0].GetContenedor()->F_Busca_Fichero("inn.jpg"));
}

// Reverses the track, saves it under a new name and then undoes the reversal. Undo restores the
// points, but must not bring back the name from before the saving.
TEST_F(Editing, UndoKeepsTheNameThatAFileWasSavedUnderSince) {
    RunAt(20, CMD_ReverseTrack);
    DString error;
    const TStringNomFitx copy = (docs / "copy.trk").c_str();
    ASSERT_TRUE(track->GravateComo(copy, error, nullptr, nullptr));
    Run(CMD_Undo);
    EXPECT_EQ(track->nombre.View(), copy.View());
    // The file just written holds the reversed points, so after the undo the track differs from it
    // and counts as changed.
    EXPECT_TRUE(track->Modificado());
}

// Inside a workspace the file name field is a mere name: no folder is put before it. Undo gives
// back the former name in full.
TEST_F(Editing, ATrackOfASetIsRenamedWithoutAFile) {
    ASSERT_TRUE(track->ChangeParent(Made<TConjuntoElemsGPS>(CMD_NewWorkspace)));
    const TStringNomFitx before = track->nombre;
    TValCampo name(0, "Down", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), *track, CAMPO_FileName, name));
    EXPECT_EQ(track->nombre, "Down");  // without the folder that it came from
    Run(CMD_Undo);
    EXPECT_EQ(track->nombre.View(), before.View());
}

// Values derived from a signed flight, such as wind and thermals, and the choice of a polar leave
// the signature valid and the file unchanged. Deleting a point does break it, after one question.
TEST_F(Editing, WindAndThermalsLeaveASignedFlightAsItIs) {
    // Two stretches of circling with a glide between them, in a wind of 3 from or to the east.
    // This is why two thermals and a wind speed near 3 are expected below.
    const std::string igc = MadeFlight{.wind_east = 3}.Circle(4, 50, 2).Glide(40, 150).Circle(4, 50, 2).Igc();
    // The G record appended here is the signature line of an IGC file and makes the flight count
    // as signed.
    std::ofstream(docs / "flight.igc") << igc << "G0123\r\n";
    track = &Show<TVolGPS>((docs / "flight.igc").c_str());
    // Drops what opening the file may have reported, so that the check for no messages is about
    // the commands alone.
    messages.clear();
    RunAt(-1, CMD_ComputeWind);
    EXPECT_NEAR(track->puntos.Last().VelViento(), 3, 1);
    EXPECT_EQ(Made<TBalizas>(CMD_WaypointsAtThermals).Numero(), 2);
    EXPECT_TRUE(messages.empty());
    TValCampo polar(0, "club_glider.POL", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), *track, CAMPO_TrackPolar, polar));
    EXPECT_TRUE(track->Vuelo_Firmado() && !track->Modificado());
    Run(CMD_Undo);
    EXPECT_STREQ(track->nombre_polar, "");
    EXPECT_TRUE(track->Vuelo_Firmado() && !track->Modificado());
    RunAt(5, CMD_DeleteThisPoint);
    // This question is answered with Yes from SetUp, so the point goes and with it the signature.
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_FALSE(track->Vuelo_Firmado());
}

// The order is chosen by a field number that is passed to the command as text. The same text asks
// for the state of the menu entry, so exactly the chosen field must come back as checked.
TEST_F(Editing, TheMenuTicksTheOrderOfTheTracks) {
    const DString byLength = DString() << int(CAMPO_TrackDistance), byStart = DString()
                                                                              << int(CAMPO_TrackStart);
    view->SetObjetoSeleccionado(track, -1, true);
    Run(CMD_SortBy, byLength);
    EXPECT_TRUE(view->Obten_Estado_Boton_2(CMD_SortBy, byLength).checked);
    EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_SortBy, byStart).checked);
    // Begins a new session, which must find the order again in what was stored.
    Start();
    EXPECT_EQ(document->Tracks().SortedBy(), CAMPO_TrackDistance);  // the next time, too
}

// The order made by hand and the order shown are two things. Sorting changes what is shown and
// blocks moving by hand, while the stored order stays and comes back when the sorting is switched
// off.
TEST_F(Editing, WaypointsMoveByHandUntilTheUserSortsThem) {
    auto& file = Show<TBalizas>(SavedWaypoints("places.wpt"));
    view->SetObjetoSeleccionado(&file, -1, true);
    for (const TEnumCampo field : {CAMPO_None, CAMPO_WaypointName, CAMPO_WaypointDistance})
        EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_SortBy, DString() << int(field)).checked);
    // Moves the first waypoint two places down, so A, which was first, is now at index 2. No
    // sorting is active, so there is nothing to tell the user.
    EXPECT_TRUE(file.Desplaza_Orden_hijo(&file[0], 2));
    EXPECT_STREQ(file[2].nombre, "A");
    EXPECT_FALSE(TellOfOrder(file));

    // Asks for the children as they are displayed, in contrast to file[0], which reads the stored
    // order.
    const auto firstShown = [](TBalizas& list) {
        VectorP<TElementoGPS> shown(10, 10, false);
        list.ObtenHijos_Adv(shown, nullptr);
        return shown[0].nombre;
    };
    Run(CMD_SortBy, DString() << int(CAMPO_WaypointName));
    EXPECT_STREQ(firstShown(file), "A");
    // Under a sorting by name the move is refused, and TellOfOrder() explains it with one message.
    EXPECT_FALSE(file.Desplaza_Orden_hijo(&file[0], 2));
    EXPECT_TRUE(TellOfOrder(file));
    EXPECT_EQ(messages.size(), 1u);
    std::ofstream(docs / "b.gpx") << "<gpx><wpt lat='41' lon='2'><name>Z</name></wpt>"
                                     "<wpt lat='41' lon='2'><name>A</name></wpt></gpx>";
    auto& later = Show<TBalizas>((docs / "b.gpx").c_str());
    // The sorting also holds for a list that is opened later: the file has Z before A, but A is
    // shown first.
    EXPECT_STREQ(firstShown(later), "A");
    EXPECT_STREQ(later[0].nombre, "Z");  // the file keeps its order
    view->SetObjetoSeleccionado(&file, -1, true);
    Run(CMD_SortBy, DString() << int(CAMPO_None));
    EXPECT_STREQ(file[2].nombre, "A");  // as the user has put it
    EXPECT_TRUE(file.Desplaza_Orden_hijo(&file[0], 2));
}

// Changes a part and then the whole that contains it. Undoing the second step restores the whole,
// and the first step must still find its part in there.
TEST_F(Editing, StepsBeforeAChangeOfTheWholeAreUndoneToo) {
    auto& file = Show<TBalizas>(SavedWaypoints("places.wpt"));
    view->Ejecuta_Comanda_Obj(CMD_AttachFile, &file[1], false, (docs / "places.wpt").c_str());
    ASSERT_TRUE(file[1].GetContenedor());
    // Sorting and unsorting in between leave no step of undo, as the two undos below reach back to
    // the attached file.
    for (const TEnumCampo order : {CAMPO_WaypointName, CAMPO_None}) {
        view->SetObjetoSeleccionado(&file, -1, true);
        Run(CMD_SortBy, DString() << int(order));
    }
    view->Ejecuta_Comanda_Obj(CMD_MoveUp, &file[1], false, nullptr);
    // B was second and is moved before A. The first undo reverses this, the second takes the
    // attachment off B, and then the list is as it was in its file.
    EXPECT_STREQ(file[0].nombre, "B");
    Run(CMD_Undo), Run(CMD_Undo);
    EXPECT_STREQ(file[1].nombre, "B");
    EXPECT_FALSE(file[1].GetContenedor());
    EXPECT_FALSE(file.Modificado());

    TValCampo pulse(99, "99", nullptr);
    const auto before = track->puntos[3].Pulso;
    // The same with a track: the pulse belongs to point 3, and reversing puts that point
    // elsewhere. Undone in turn, point 3 is back in its place and has its old pulse.
    ASSERT_TRUE(ChangeField(document.get(), track->puntos[3], CAMPO_HeartRate, pulse));
    RunAt(-1, CMD_ReverseTrack);
    Run(CMD_Undo), Run(CMD_Undo);
    EXPECT_EQ(track->puntos[3].Pulso, before);
}

// A claim holds its turning points as fields of one line of text. One set of them is given, so the
// route has one waypoint.
TEST_F(Editing, AClaimOpensAsARoute) {
    std::ofstream(docs / "claim.olc")
        << "na=Gil&w0bh=N&w0bg=41&w0bm=00&w0bmd=000&w0lh=E&w0lg=2&w0lm=00&w0lmd=000&";
    EXPECT_EQ(Show<TRuta>((docs / "claim.olc").c_str()).Numero(), 1);
}

// Text that is no number, a number below two and a number above the present one leave the track
// alone. The rounds build on each other: 10 reduces the 50 points, and 2 then reduces those 10.
TEST_F(Editing, ReducingTakesOnlyANumberOfTwoOrMore) {
    for (const auto& [typed, left] : {std::pair("abc", 50), {"1", 50}, {"900", 50}, {"10", 10}, {"2", 2}}) {
        RunAt(-1, CMD_ReducePoints);
        Type(typed);
        EXPECT_EQ(track->NumeroPuntos(), left) << typed;
    }
}

// Goes through the two ways of choosing points, a rectangle on the map and a pair of marks for
// begin and end, and through marks that are set in an unusual order.
TEST_F(Editing, PointsGoByRectangleAndByMarks) {
    const TPointIG a = Pixel(track->puntos[10].Coord), b = Pixel(track->puntos[19].Coord);
    // The rectangle spans points 10 and 19 with a margin of two pixels, so those at its corners
    // are surely inside. Ten points go, and 40 are left.
    view->Selecciona_Rect(
        {std::min(a.x, b.x) - 2, std::min(a.y, b.y) - 2, std::max(a.x, b.x) + 2, std::max(a.y, b.y) + 2});
    Run(CMD_DeleteSelectedPoints);
    EXPECT_EQ(track->NumeroPuntos(), 40);

    RunAt(30, CMD_SelectionBeginsHere);
    // The deletion asks first, and Cancel must leave the points alone.
    answer = ANSWER_Cancel;
    Run(CMD_DeleteSelection);
    EXPECT_EQ(track->NumeroPuntos(), 40);
    const auto isOffered = [&] { return view->Obten_Estado_Boton_2(CMD_SaveSelectionAs).enabled; };
    // The marked part is also kept as an interval of time. Moved by 86400 seconds, a whole day, it
    // no longer meets the track, so saving it must not be offered.
    auto& marked = view->Tool<TIntervalSubtrack>().time;
    const auto thatDay = marked;
    marked.ini += 86400, marked.fin += 86400;
    EXPECT_FALSE(isOffered());  // the track has no part in it
    marked = thatDay;
    EXPECT_TRUE(isOffered());
    answer = ANSWER_Yes;
    Run(CMD_DeleteSelection);
    // The begin was marked at point 30 of 40 and no end was given, so the part runs to the end of
    // the track: about ten points go.
    EXPECT_NEAR(track->NumeroPuntos(), 30, 1);

    // The first half was planned, and has no times of its own.
    for (int i = 0; i < 15; i++) track->puntos[i].Temps = track->puntos[15].Temps;
    // Points 0 to 15 now share one time. Marks that went by time alone could not tell them apart,
    // so the next deletion shows that the point numbers count.
    track->TeModifique();
    const int before = track->NumeroPuntos();
    // A second one behind the first leaves that out, and either may be marked from its end.
    for (const int start : {4, 8})
        RunAt(start, CMD_SelectionBeginsHere), RunAt(start - 3, CMD_SelectionEndsHere);
    Run(CMD_DeleteSelection);
    // The first pair marked 4 back to 1, the second 8 back to 5. The second replaces the first, so
    // points 5 to 8 go, four and not eight.
    EXPECT_EQ(track->NumeroPuntos(), before - 4);

    // An end before a marked part, or in an earlier track, takes all up to there.
    TVolGPS& later = Show<TVolGPS>(SavedTrack("later.trk"));
    // A day later than the other tracks, so a begin marked here lies behind every point of the
    // earlier one.
    for (TPuntVol& point : later.puntos) point.Temps += 86400;
    later.TeModifique();
    for (const char* name : {"same.trk", "earlier.trk"}) {
        track = &Show<TVolGPS>(SavedTrack(name));
        view->SetObjetoSeleccionado(name[0] == 's' ? track : &later, 30, true);
        Run(CMD_SelectionBeginsHere);
        // In the first round the part from 30 to 40 is marked completely before the end is set
        // again, now at 9. In the second round the begin lies in the later track.
        if (name[0] == 's') RunAt(40, CMD_SelectionEndsHere);
        RunAt(9, CMD_SelectionEndsHere);
        Run(CMD_DeleteSelection);
        // In both rounds the old begin is given up and the part runs from the start of the track
        // to point 9. That is ten points, so 40 of 50 are left.
        EXPECT_EQ(track->NumeroPuntos(), 40) << name;
    }
}

// Commands from the context menu act at the clicked place on the line, even if no recorded point
// is near. A point is made there, with a time that fits its position between the neighbours.
TEST_F(Editing, APlaceOnADrawnLineIsWhereItWasClicked) {
    // Keeps points 0 and 49, since 49 is the remaining multiple in the range. The track is then
    // one long line, and a place on it is far from both ends.
    track->RemovePoints([](int i) { return i % 49 != 0; });
    track->TeModifique();
    // Copies and not references, because the commands and the undo below change the points of the
    // track.
    const TPuntVol start(nullptr, track->puntos[0]), end(nullptr, track->puntos[1]);
    const TPointIG from = Pixel(start.Coord), way = Pixel(end.Coord) - from;
    const auto runAt = [&](const TPointIG& click, int id) {
        // The menu object lives until the command has run, so the place found for it is still
        // known to the command. The click is focused before the place is looked up.
        ViewMouse::ContextMenu menu(Mouse(), click);
        view->SetFocus_Objeto_Coords(click, false);
        menu.FindPlaceOnTrack();
        Run(id);
    };
    for (const int id : {CMD_RoadbookPointHere, CMD_BeginSectionHere, CMD_CutTracksHere})
        for (const double part : {0.25, 0.75}) {
            const TPointIG click(from.x + int(way.x * part), from.y + int(way.y * part));
            runAt(click, id);
            ASSERT_GE(track->NumeroPuntos(), 2) << id;
            const TPuntVol& made = track->puntos[1];
            EXPECT_LT(DistanciaTx(Pixel(made.Coord), click), 3) << id;
            // A click at a quarter of the way gets a quarter of the time between the ends. Five
            // seconds are allowed, because the click is rounded to whole pixels.
            EXPECT_NEAR(made.Temps, std::lerp(start.Temps.segs, end.Temps.segs, part), 5);
            Run(CMD_Undo);
            EXPECT_EQ(track->NumeroPuntos(), 2);
            EXPECT_TRUE(track->puntos[1].Coord == end.Coord);
        }
    // Three pixels beside an existing point that point is taken, and none is added.
    runAt(from + TPointIG(3, 3), CMD_RoadbookPointHere);
    EXPECT_EQ(track->NumeroPuntos(), 2);
}

// Points are selected in two tracks, but the command runs on one of them. The selection in the
// other must not be deleted along with it.
TEST_F(Editing, DeletingThePointsOfATrackLeavesThoseOfOthers) {
    TVolGPS& other = Show<TVolGPS>(SavedTrack("other.trk"));
    const auto select = [](TVolGPS& t) {
        for (const int i : {3, 4}) t.puntos[i].Estado.selected = true;
    };
    select(*track), select(other);
    RunAt(7, CMD_DeleteSelectedPoints);
    EXPECT_EQ(std::pair(track->NumeroPuntos(), other.NumeroPuntos()), std::pair(48, 50));
    Run(CMD_Undo);
    RunAt(7, CMD_DeleteSelectedPoints);  // nothing is selected any more, so this one goes
    EXPECT_EQ(track->NumeroPuntos(), 49);
}

// Each change breaks the signature, and undo must restore it together with the exact contents of
// the file. What is refused or changes nothing leaves the signature as it is.
TEST_F(Editing, ASignatureComesBackWithTheTrack) {
    const std::string igc = MadeFlight{}.Glide(40, 150).Igc() + "G0123\r\n";
    std::ofstream(docs / "flight.igc") << igc;
    track = &Show<TVolGPS>((docs / "flight.igc").c_str());
    // Writes the track to its own file and reads that back, so the comparison covers the signature
    // line and not just the flag in memory.
    const auto saved = [&] {
        EXPECT_TRUE(track->GravateI(error, nullptr)) << error.c_str();
        return Lee(docs / "flight.igc");
    };
    RunAt(-1, CMD_MergeNeighbouringSections);
    EXPECT_TRUE(messages.size() == 1 && track->Vuelo_Firmado());  // there was nothing to merge
    messages.clear();
    answer = ANSWER_No;
    // Deleting from a signed flight asks first. With No the track is neither changed nor marked as
    // changed.
    RunAt(5, CMD_DeleteThisPoint);
    EXPECT_TRUE(track->Vuelo_Firmado() && !track->Modificado());
    answer = ANSWER_Yes;
    // Kinds of change that reach the track by different ways: points, order, a field of the track,
    // a field of a point and a new waypoint. Each is undone before the next, so they all start
    // from the signed flight.
    const std::function<void()> changes[] = {
        [&] { RunAt(5, CMD_DeleteThisPoint); }, [&] { RunAt(-1, CMD_ReverseTrack); },
        [&] {
            TValCampo pilot(0, "Somebody else", nullptr);
            ASSERT_TRUE(ChangeField(document.get(), *track, CAMPO_TrackPilot, pilot));
        },
        [&] {
            TValCampo pulse(99, "99", nullptr);
            ASSERT_TRUE(ChangeField(document.get(), track->puntos[3], CAMPO_HeartRate, pulse));
        },
        [&] { RunAt(5, CMD_RoadbookPointHere); }};
    for (const auto& change : changes) {
        change();
        EXPECT_FALSE(track->Vuelo_Firmado());
        Run(CMD_Undo);
        EXPECT_EQ(saved(), igc);
    }
}

// An undo step keeps the former state of a section that has a photo. Nothing is checked after the
// restart: the test is that the old session can be taken down while such steps still exist.
TEST_F(Editing, WhatUndoKeepsOfASectionWithAPhotoMayOutlastItsTrack) {
    RunAt(20, CMD_BeginSectionHere);
    // The section begun at point 20 is the second one, so it has index 1.
    TTramoTrack& section = (*track->tramos)[1];
    view->Ejecuta_Comanda_Obj(CMD_AttachFile, &section, false, (docs / "hut.jpg").c_str());
    TValCampo width(6, "6", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), section, CAMPO_TrackLineWidth, width));
    ASSERT_TRUE(document->undo.Numero());
    Start();  // as after a log-out with unsaved changes
}

// The colour of the first section is that of the track, while a later section can have its own.
// Changing the track sets one look for all, and undo must bring back the different ones.
TEST_F(Editing, TheLookOfATrackIsThatOfAllItsSections) {
    const TColorIG red(255, 0, 0), green(0, 255, 0), yellow(255, 255, 0);
    track->puntos[20].CreateSectionData().Color = green;  // as the second segment of a GPX file begins
    track->puntos[20].Estado.joined = false;
    track->TeModifique();
    const auto change = [&](TElementoGPS& e, TEnumCampo field, double value) {
        TValCampo chosen(value, DString() << int(value), nullptr);
        ASSERT_TRUE(ChangeField(document.get(), e, field, chosen));
    };
    // First the colour of the track, which also serves its first section, then that of the section
    // beginning at point 20.
    const auto colours = [&] { return std::pair(track->color, track->puntos[20].DatosTramo()->Color); };
    change((*track->tramos)[0], CAMPO_TrackColour, red.color);
    EXPECT_EQ(colours(), std::pair(red, green));
    change(*track, CAMPO_TrackColour, yellow.color);
    EXPECT_EQ(colours(), std::pair(yellow, yellow));
    Run(CMD_Undo);
    EXPECT_EQ(colours(), std::pair(red, green));

    // The second section gets a style of its own. When the track is then given another, the value
    // of the section becomes negative, which stands for taking over the style of the track.
    change((*track->tramos)[1], CAMPO_TrackLineStyle, 0);
    change(*track, CAMPO_TrackLineStyle, 2);
    EXPECT_LT(track->puntos[20].DatosTramo()->TipoLinea, 0);  // the track's
}

// Beginning a section is undone by restoring the track. The step before it belongs to a waypoint
// of that track and must find it again afterwards to take the photo off.
TEST_F(Editing, UndoKnowsAWaypointOfATrackThatItHasBroughtBack) {
    RunAt(20, CMD_RoadbookPointHere);
    // Looks the waypoint up at every call instead of holding a reference, because restoring the
    // track may replace its waypoints.
    const auto waypoint = [&] { return track->RetoraBalizaPunto(20); };
    view->Ejecuta_Comanda_Obj(CMD_AttachFile, waypoint(), false, (docs / "hut.jpg").c_str());
    RunAt(30, CMD_BeginSectionHere);
    Run(CMD_Undo);
    EXPECT_TRUE(waypoint()->TieneHijos());
    Run(CMD_Undo);
    EXPECT_FALSE(waypoint()->TieneHijos());
}

// The description must be offered among the properties even while it is empty, or the user could
// not enter a first one.
TEST_F(Editing, TheNoteOfAWaypointOfATrackIsAmongItsProperties) {
    TBaliza& spring = *track->Crea_PuntoRoadbook(20);
    TCampos fields;
    spring.Obten_Campos_Props(fields);
    EXPECT_GE(fields.Busca(CAMPO_WaypointDescription), 0);
    const auto note = [&] { return track->RetoraBalizaPunto(20)->GetSubString(TBaliza::Description); };
    TValCampo dry(0, "Dry in August", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), spring, CAMPO_WaypointDescription, dry));
    EXPECT_STREQ(note(), "Dry in August");
    Run(CMD_Undo);
    EXPECT_STREQ(note(), "");
}

// Covers values that cannot be computed back from the new ones: uneven times, a time zone that was
// not set and an altitude that was not known. Undo has to have kept them.
TEST_F(Editing, UndoGivesBackRecordedTimesAndUnknownAltitudes) {
    // Adds 0, 1, 4, 9 seconds and so on, which makes the intervals uneven. Times merely worked out
    // from some average speed would not match them.
    for (int i = 0; i < 50; i++) track->puntos[i].Temps += i * i;
    track->TeModifique();
    RunAt(20, CMD_BeginSectionHere);
    const auto before = Points();
    TValCampo speed(3, "3", nullptr);
    // Setting an average speed rewrites the times of the section, so the points differ until the
    // undo.
    ASSERT_TRUE(ChangeField(document.get(), (*track->tramos)[0], CAMPO_TrackAverageSpeed, speed));
    EXPECT_NE(Points(), before);
    Run(CMD_Undo);
    EXPECT_EQ(Points(), before);
    // The same change for both sections at once through the selection, which must again be a
    // single step.
    VectorP<TElementoGPS> both(2, 2, false);
    for (TTramoTrack& section : *track->tramos) both.Anyade(&section);
    view->SetObjetosSeleccionados(both);
    speed = TValCampo(3, "3", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), document->selection, CAMPO_TrackAverageSpeed, speed));
    EXPECT_NE(Points(), before);
    Run(CMD_Undo);
    EXPECT_EQ(Points(), before);
    TValCampo zone(0, "5:30", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), *track, CAMPO_TrackTimeZone, zone));
    // The offset is kept with the opposite sign: 5:30 becomes -19800 seconds.
    EXPECT_EQ(track->Hora_Local_Vol(), -5.5 * 3600);  // east of Greenwich
    Run(CMD_Undo);
    EXPECT_FALSE(track->hora_local_fijada);

    TBalizas& file = Show<TBalizas>(SavedWaypoints("a.wpt"));
    TBaliza& waypoint = file[0];
    const TPuntoCoord place = waypoint.Coord;
    ASSERT_FALSE(waypoint.HasAltitude());
    TValCampo altitude(900, "900", nullptr), latitude(42, "", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), waypoint, CAMPO_WaypointAltitude, altitude));
    // An empty value does not mean an altitude of zero but takes the altitude away.
    TValCampo emptied;
    ASSERT_TRUE(ChangeField(document.get(), waypoint, CAMPO_WaypointAltitude, emptied));
    EXPECT_FALSE(waypoint.HasAltitude());
    Run(CMD_Undo);
    TElementoGPS& position = *waypoint.Retorna_Val_Campo_Elemento(CAMPO_WaypointCoordinates);
    // Ground that depends on the latitude alone, so the altitude shows which place was asked for:
    // 100 * 42 gives 4200.
    TCoordsManager::Altura_Suelo = [](const TPuntoCoord& p) { return float(100 * p.Lat()); };
    ASSERT_TRUE(ChangeField(document.get(), position, TEnumCampo(CAMPO_CoordLatitude), latitude));
    EXPECT_NEAR(waypoint.Coord.Lat(), 42, 1e-6);
    EXPECT_NEAR(waypoint.Coord.alt, 4200, 0.1);
    Run(CMD_Undo);
    // The undo of the latitude also returns the 900 entered before, not the altitude of the
    // ground. One step further the altitude is unknown again and the file counts as unchanged.
    EXPECT_TRUE(waypoint.Coord == place && waypoint.Coord.alt == 900);
    Run(CMD_Undo);
    EXPECT_FALSE(waypoint.HasAltitude() || file.Modificado());
    TValCampo found(0, "Found it", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), waypoint, CAMPO_WaypointVisit, found));
    EXPECT_TRUE(waypoint.IsGeocacheFound());
    Run(CMD_Undo);
    EXPECT_FALSE(waypoint.IsGeocacheFound());
}

// Points 20 and 40 lie on the same spot, so a click there fits both. The one chosen before must
// win, in pointing, in clicking and in dragging.
TEST_F(Editing, WhereATrackPassesTwiceTheChosenPointStaysChosen) {
    const TPuntoCoord place = track->puntos[40].Coord = track->puntos[20].Coord;
    track->RecalculateTodo();
    Paint();
    const TPointIG mark = Pixel(place);
    // A point can be chosen as a part of the track, given by its number, or as an element of its
    // own, where the number is -1.
    const std::pair<TElementoGPS*, int> choices[] = {{track, 40}, {&track->puntos[40], -1}};  // map, list
    for (const auto& [chosen, point] : choices) {
        view->SetObjetoSeleccionado(chosen, point, true);
        Mouse().MouseMove(mark, 0, false);
        EXPECT_EQ(view->pointedPart, 40);
        Click(mark + TPointIG(3, 3));
        EXPECT_EQ(view->selectedPart, 40);
    }
    Run(CMD_EditTrack);
    Drag(mark, mark + TPointIG(60, 0));
    // The drag moves point 40 away, while 20, which lay under the mouse as well, stays.
    EXPECT_TRUE(track->puntos[20].Coord == place);
    EXPECT_NEAR(Pixel(track->puntos[40].Coord).x, mark.x + 60, 1);
}

// Cuts a track, joins the parts into a new one and converts the result into a route. Cutting at
// the very first point is refused with a hint in the status bar.
TEST_F(Editing, WhatWasCutJoinsAgainAndBecomesARoute) {
    const double length = track->Distancia_Total();
    DString status;
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    RunAt(0, CMD_CutTracksHere);
    EXPECT_GT(status.strstr("first or last point"), 0) << status.c_str();
    RunAt(20, CMD_CutTracksHere);
    // Joining makes a third element and does not extend the first part, which therefore still has
    // points 0 to 20.
    const TVolGPS& joined = Made<TVolGPS>(CMD_JoinTracks);
    EXPECT_NEAR(joined.Distancia_Total(), length, 1);
    EXPECT_NE(&joined, track);  // whose file keeps what it had
    EXPECT_EQ(track->NumeroPuntos(), 21);
    RunAt(-1, CMD_ConvertIntoRoute);
    // The conversion asks for a number and goes on once it is given.
    Type("5");
    ASSERT_EQ(document->Rutas().Numero(), 1);
    EXPECT_TRUE(document->Rutas()[0].bits.nuevo);
}

// Follows one point through moving, undo, redo and deletion in the editor. Its waypoint moves with
// it, its recorded time stays, and opening the editor alone changes nothing.
TEST_F(Editing, TheEditorMovesAndDeletesPointsAndKeepsTheirTimes) {
    track->puntos[1].Temps += 3;  // as recorded: a steady speed would be a planned one
    const auto before = Points();
    TBaliza& waypoint = track->puntos[20].CreateWaypoint();
    const TPuntoCoord stood = waypoint.Coord;
    RunAt(-1, CMD_EditTrack);
    view->Aborta();
    EXPECT_FALSE(track->Modificado());

    RunAt(-1, CMD_EditTrack);
    const TPointIG from = Pixel(track->puntos[20].Coord), to(from.x + 60, from.y);
    Drag(from, to);
    EXPECT_NEAR(Pixel(track->puntos[20].Coord).x, to.x, 1);
    // A recorded time is a fact and stays, although the way to this point is now longer.
    EXPECT_EQ(track->puntos[20].Temps.segs, std::get<2>(before[20]));
    EXPECT_TRUE(waypoint.Coord == track->puntos[20].Coord);
    Run(CMD_Undo);
    EXPECT_TRUE(track->puntos[20].Baliza()->Coord == stood);
    Run(CMD_Redo);
    // Without its waypoint the point can simply be deleted. Otherwise the waypoint would have to
    // pass to a neighbour or be asked about.
    track->puntos[20].QuitaContenedor();
    Paint("track-editor");
    view->Key_Delete();
    // Number 20 is now the former 21, so exactly one point went and the one behind it is
    // untouched.
    EXPECT_EQ(Points()[20], before[21]);
    Run(CMD_Undo);
    // The first undo brings the point back, the second takes back the move that was redone. The
    // editor stays open through both.
    Run(CMD_Undo);
    EXPECT_EQ(Points(), before);
    Paint();
    EXPECT_EQ(view->Estado(), VIEW_EditingTrack);
    Run(CMD_CloseTrack);
    EXPECT_EQ(view->Estado(), VIEW_Normal);
}

// Selecting a point outside the editor has two meanings. While points are being appended it must
// not change where the line goes on, but a following command does act on it.
TEST_F(Editing, TheEditorTakesThePointThatWasChosenInAGraph) {
    const auto points = Points();
    RunAt(49, CMD_EditTrack);
    Run(CMD_AppendPoints);
    view->SetObjetoSeleccionado(track, 10, true);
    Click({kWidth / 2, 20});
    EXPECT_EQ(Points()[49], points[49]);  // what is being drawn goes on from its end
    EXPECT_EQ(track->NumeroPuntos(), 51);
    view->Aborta();

    RunAt(30, CMD_EditTrack);
    RunAt(10, CMD_CutLineHere);
    // The editor was opened at 30 and point 10 chosen later. The cut follows the later choice and
    // leaves points 0 to 10.
    EXPECT_EQ(track->NumeroPuntos(), 11);
}

// After a cut the rest becomes the selected and edited track, so that one can go on cutting. Undo
// has to lead selection and editor back the same way.
TEST_F(Editing, WhatACommandMakesOfTheEditedTrackIsChosenAndEdited) {
    const auto before = Points();
    const TEditTrack& editor = view->Tool<TEditTrack>();
    RunAt(10, CMD_EditTrack);
    Run(CMD_CutLineHere);
    EXPECT_EQ(track->NumeroPuntos(), 11);
    TVolGPS* const rest = editor.Track();
    ASSERT_TRUE(rest && rest != track);
    EXPECT_EQ(view->GetObjetoSeleccionado(), rest);
    Click(Pixel(rest->puntos[20].Coord));
    Run(CMD_CutLineHere);
    EXPECT_EQ(rest->NumeroPuntos(), 21);
    EXPECT_EQ(document->Tracks().Numero(), 3);
    // In reverse order of the cuts: the first undo makes the rest whole again, the second the
    // original track.
    for (TVolGPS* const whole : {rest, track}) {
        Run(CMD_Undo);
        EXPECT_EQ(view->GetObjetoSeleccionado(), whole);
        EXPECT_EQ(editor.Track(), whole);
    }
    EXPECT_EQ(Points(), before);
    EXPECT_FALSE(track->Modificado());

    // A route cannot stay in the track editor, so the editor closes and the route is selected.
    Run(CMD_ConvertIntoRoute);
    Type("5");
    EXPECT_EQ(view->GetObjetoSeleccionado(), &document->Rutas()[0]);
    EXPECT_EQ(view->Estado(), VIEW_Normal);
}

// If the times of a track result from a steady speed, editing must recompute them. The track goes
// through a file first, so the speed has to be recognised although the places were rounded.
TEST_F(Editing, APlannedTrackKeepsItsSpeedWhileItIsChanged) {
    constexpr double kSpeed = 1.5;
    track->Asigna_Fecha_Velocidad(track->Hora__Salida(), kSpeed);
    const TStringNomFitx plan = (docs / "plan.gpx").c_str();  // which rounds places
    DString error;
    ASSERT_TRUE(track->GravateComo(plan, error));
    view->CloseFile(*track);
    track = &Show<TVolGPS>(plan);
    Paint();
    const auto before = Points();
    // Between neighbours the time must be the distance divided by 1.5, within a tenth of a second.
    // A detour thus takes longer, unlike in a recorded track.
    const auto expectSteady = [&] {
        for (int i = 1; i < track->NumeroPuntos(); i++) {
            const TPuntVol &from = track->puntos[i - 1], &to = track->puntos[i];
            EXPECT_NEAR(to.Temps - from.Temps, Distancia(from.Coord, to.Coord) / kSpeed, 0.1) << i;
        }
    };
    RunAt(-1, CMD_EditTrack);
    const TPointIG from = Pixel(track->puntos[20].Coord);
    Drag(from, {from.x + 60, from.y});
    expectSteady();
    view->Key_Delete();
    expectSteady();
    Run(CMD_AppendPoints);
    Click({100, 100});
    // One point deleted and one appended make 50 again, so comparing counts with the start works.
    ASSERT_EQ(track->NumeroPuntos(), int(before.size()));
    expectSteady();
    const auto after = Points();
    // Moving, deleting and appending are three steps. Undo must also restore the times behind the
    // changed places, which Points() includes.
    for (int step = 0; step < 3; step++) Run(CMD_Undo);
    EXPECT_EQ(Points(), before);
    for (int step = 0; step < 3; step++) Run(CMD_Redo);
    EXPECT_EQ(Points(), after);
    view->Aborta();
    for (const int i : {3, 4}) track->puntos[i].Estado.selected = true;
    // The same rule outside the editor: when two selected points go, the times behind them are
    // recomputed too.
    RunAt(7, CMD_DeleteSelectedPoints);
    expectSteady();
}

// The editor is opened at point 20, but appending goes on from the last point. The new point gets
// a time that fits the average speed so far.
TEST_F(Editing, ATrackGrowsAtItsEndWhateverPointIsSelected) {
    track->puntos[10].Temps += 4;  // no plan has such times
    const auto before = Points();
    const double speed = track->Distancia_Total() / track->Duracion();
    RunAt(20, CMD_EditTrack);
    Run(CMD_AppendPoints);
    Click({100, 100});
    ASSERT_EQ(track->NumeroPuntos(), int(before.size()) + 1);
    EXPECT_NEAR(Pixel(track->puntos.Last().Coord).x, 100, 1);
    track->Recalculate();
    EXPECT_NEAR(track->Distancia_Total() / track->Duracion(), speed, 0.01) << "the way there took time";
}

// Twelve deletions have to be undoable within a memory limit that would not hold twelve copies of
// the track.
TEST_F(Editing, TheEditorsUndoKeepsOnlyWhatChangedAndBringsSectionsBack) {
    RunAt(20, CMD_BeginSectionHere);
    const auto before = Points();
    const int sections = track->tramos->Numero(), steps = document->undo.Numero();
    // Room for eight copies of the whole track, fewer than the steps that follow.
    document->undo.MaxMemory = 8 * track->MemoriaUsada();
    RunAt(-1, CMD_EditTrack);
    // Includes both points at the section border, the first point and the last one: after three
    // deletions 48 of 51 points are left, so 47 is the last. The repeated numbers delete whatever
    // has moved up.
    for (const int point : {21, 20, 0, 47, 19, 19, 19, 0, 0, 5, 5, 5}) {
        view->Tool<LineEditor>().Edita_Polilinea(0, point);
        view->Key_Delete();
    }
    EXPECT_EQ(track->NumeroPuntos(), 39);
    const auto after = Points();
    for (int step = 0; step < 12; step++) Run(CMD_Undo);
    // One redo more than there are steps. The surplus one must change nothing.
    for (int step = 0; step < 13; step++) Run(CMD_Redo);
    EXPECT_EQ(Points(), after);
    for (int step = 0; step < 12; step++) Run(CMD_Undo);
    EXPECT_EQ(Points(), before);
    EXPECT_EQ(track->tramos->Numero(), sections);
    // With all deletions undone, the number of steps is again that from before the editor was
    // opened.
    EXPECT_EQ(document->undo.Numero(), steps);
}

// The editor holds only the part of a long track that it works on.
TEST_F(Editing, ALongTrackIsEditedWhereverItIsClicked) {
    // The points clicked lie far apart, so the editor has to change the part it holds between the
    // rounds. Numbers must still refer to the whole track.
    constexpr int kPoints = 30000;
    track = &Show<TVolGPS>(SavedTrack("long.trk", kPoints));
    for (TPuntVol& point : track->puntos) point.SetAltura(100);
    // One uneven interval makes the times recorded ones, so that moving a point leaves them as
    // they are.
    track->puntos[1].Temps += 3;
    track->RecalculateTodo();
    const auto before = Points();
    RunAt(-1, CMD_EditTrack);
    int steps = 0;
    for (const int i : {kPoints - 1, 6000, 18000, 0}) {
        view->idc.Posiciona_Centro_y_Escala(track->puntos[i].Coord, 1);
        Paint();
        const TPointIG from = Pixel(track->puntos[i].Coord), to(from.x + 60, from.y);
        Drag(from, to);
        EXPECT_NEAR(Pixel(track->puntos[i].Coord).x, to.x, 1) << i;
        EXPECT_EQ(track->puntos[i].Temps.segs, std::get<2>(before[i]));
        view->Key_Delete();
        EXPECT_EQ(track->NumeroPuntos(), kPoints - 1) << i;
        // Takes back the deletion, while the move remains. The counter therefore grows by one per
        // round and tells how many moves are still to be undone at the end.
        Run(CMD_Undo);
        steps++;
    }
    EXPECT_EQ(track->NumeroPuntos(), kPoints);
    while (steps--) Run(CMD_Undo);
    EXPECT_EQ(Points(), before);

    view->Aborta();
    RunAt(6000, CMD_EditTrack);
    Run(CMD_RedrawPiece);
    // Centred between the two ends of the drag and at a much smaller scale, so that both can be
    // reached with the mouse.
    view->idc.Posiciona_Centro_y_Escala(track->puntos[12000].Coord, 5000);
    Paint();
    Drag(Pixel(track->puntos[6000].Coord), Pixel(track->puntos[18000].Coord));
    // The 12000 points between 6000 and 18000 are replaced by a nearly straight line of few
    // points.
    EXPECT_NEAR(track->NumeroPuntos(), kPoints - 12000, 100);
}

// The first section ends with the point at which the second begins, so it brings points 0 to 20,
// which is 21.
TEST_F(Editing, ASectionDroppedOnAnotherTrackJoinsIt) {
    RunAt(20, CMD_BeginSectionHere);
    TVolGPS& other = Show<TVolGPS>(SavedTrack("other.trk", 5));
    EXPECT_TRUE(view->Convierte_Objeto(&(*track->tramos)[0], &other, OBJ_TrackPoint, nullptr));
    EXPECT_EQ(other.NumeroPuntos(), 5 + 21);
    Run(CMD_Undo);
    EXPECT_EQ(other.NumeroPuntos(), 5);
}

// Its first and last point have their flags.
TEST_F(Editing, WhatWasUndoneInATrackMayOutliveIt) {
    // The undone point lives on in what redo keeps. The track is then closed together with its
    // document, and these remains must not depend on it any more.
    auto& drawn = Made<TVolGPS>(CMD_NewTrack);
    for (const TPointIG& p : {TPointIG(100, 100), {200, 300}, {300, 150}}) Click(p);
    Run(CMD_Undo);
    view->Aborta();
    ASSERT_TRUE(drawn.GravateComo((docs / "drawn.trk").c_str(), error)) << error.c_str();
    track->TeGuarde();
    ASSERT_TRUE(view->Clear_All_b(false));
    EXPECT_FALSE(document->Tracks().Numero());
}

// Draws by clicks in normal use, with undo and redo in between, and goes on to what can be made
// from the drawn lines.
TEST_F(Editing, ClicksDrawATrackARouteAndAWaypoint) {
    const TPointIG clicks[] = {{100, 100}, {200, 300}, {300, 150}};
    auto& drawn = Made<TVolGPS>(CMD_NewTrack);
    for (const TPointIG& p : clicks) {
        // Following roads needs a point to start from, so it is offered after the first click.
        EXPECT_EQ(view->Obten_Estado_Boton_2(CMD_FollowRoads).enabled, drawn.NumeroPuntos() > 0);
        Click(p);
        // Selecting at an empty place in between must not move the end from which the drawing
        // continues.
        view->Tool<LineEditor>().Selecciona_Polilinea_Click({600, 500}, true, false);  // as for a menu
    }
    ASSERT_EQ(drawn.NumeroPuntos(), 3);
    for (const int command : {CMD_Undo, CMD_Undo, CMD_Redo, CMD_Redo}) Run(command);
    Click({400, 200});  // goes on from the last point, which came back
    // Just eight pixels from the previous point, and still a point of its own and not a choice of
    // that one.
    Click({408, 200});  // a narrow bend
    ASSERT_EQ(drawn.NumeroPuntos(), 5);
    EXPECT_NEAR(Pixel(drawn.puntos[2].Coord).x, 300, 1);
    EXPECT_NEAR(Pixel(drawn.puntos[3].Coord).x, 400, 1);
    EXPECT_NEAR(Pixel(drawn.puntos[4].Coord).x, 408, 1);
    // Five points and the making of the track itself are six steps. After the last the track is
    // gone and the drawing has ended.
    for (int step = 0; step < 6; step++) Run(CMD_Undo);
    EXPECT_EQ(document->Tracks().Numero(), 1);
    EXPECT_EQ(view->Estado(), VIEW_Normal);

    auto& route = Made<TRuta>(CMD_NewRoute);
    for (const TPointIG& p : clicks) Click(p);
    ASSERT_EQ(route.Numero(), 3);
    view->Aborta();
    Run(CMD_ReverseRoute);
    // The last click was at x = 300, so after reversing it is the first waypoint.
    EXPECT_NEAR(Pixel(route[0].Coord).x, 300, 1);
    route.nombre = TRuta::kNavigationName;  // as the tree shows it
    const TVolGPS& way = Made<TVolGPS>(CMD_ConvertIntoTrack);
    EXPECT_NEAR(way.Distancia_Total(), route.Distancia_Total(), 1);
    EXPECT_STREQ(way.nombre, "Track from Route to the destination.trk");

    Click({850, 500});
    EXPECT_NEAR(Pixel(Made<TBaliza>(CMD_NewWaypointHere).Coord).x, 850, 1);
}

// Clicking on a waypoint selects it, but its name covers part of the map. A click on the name must
// count as one on the map below.
TEST_F(Editing, AClickOnTheNameOfARoutesWaypointAddsOneThere) {
    auto& route = Made<TRuta>(CMD_NewRoute);
    Click({200, 300});
    ASSERT_EQ(route.Numero(), 1);
    Paint("route-name");
    // Uses the drawing of the waypoint as a test for a hit, with or without its name.
    const auto isOn = [&](TPointIG p, bool named) {
        return route[0].Pinta2w(view->idc, Pixel(route[0].Coord), 0, named, named, 0, false, &p);
    };
    TPointIG name(200, 300);
    // Looks for a pixel that belongs to the name but not to the symbol: along a row up to x = 300,
    // then one row higher, up to y = 250.
    while (name.y > 250 && !(isOn(name, true) && !isOn(name, false)))
        if (++name.x > 300) name = {200, name.y - 1};
    Click(name);
    ASSERT_EQ(route.Numero(), 2);
    EXPECT_NEAR(Pixel(route[1].Coord).x, name.x, 1);
    Click({200, 300});  // the first one is selected
    Click({400, 100});
    ASSERT_EQ(route.Numero(), 3);
    // With the first waypoint selected, the new one goes in behind it, as number 1, and not at the
    // end.
    EXPECT_NEAR(Pixel(route[1].Coord).x, 400, 1);
}

// Mixes waypoints made by command with clicked ones. Selecting the whole route in between must not
// change the place where it goes on, so the order is that of the input.
TEST_F(Editing, ARouteGoesOnBehindAWaypointThatWasTyped) {
    // Stands for a user who accepts the dialog of properties for each typed waypoint.
    view->Window().onMuestraProps = [](auto&&...) { return true; };
    auto& route = Made<TRuta>(CMD_NewRoute);
    const auto type = [&] {
        view->SetObjetoSeleccionado(&route, -1, true);  // as the button of its list
        return &Made<TBaliza>(CMD_NewWaypoint, "add");
    };
    const TBaliza* const first = type();
    Click({200, 300});
    Click({400, 100});
    const TBaliza* const fourth = type();
    Click({600, 300});
    view->SetObjetoSeleccionado(&route, -1, true);  // as the tree
    Click({300, 500});
    ASSERT_EQ(route.Numero(), 6);
    EXPECT_EQ(route.Busca(first), 0);
    EXPECT_EQ(route.Busca(fourth), 3);
    EXPECT_NEAR(Pixel(route[4].Coord).x, 600, 1);
    EXPECT_NEAR(Pixel(route[5].Coord).x, 300, 1);
}

// The first click back on the start merely selects it. A further click adds a waypoint with the
// same place and name.
TEST_F(Editing, ARoundTripEndsWithASecondClickOnItsStart) {
    const auto& route = Made<TRuta>(CMD_NewRoute);
    for (const TPointIG& p : {TPointIG(200, 300), {400, 100}, {600, 300}, {200, 300}}) Click(p);
    EXPECT_EQ(route.Numero(), 3);
    // Three clicks add one waypoint and not three, so more clicking on the same spot does not pile
    // up copies.
    for (int again = 0; again < 3; again++) Click({200, 300});
    ASSERT_EQ(route.Numero(), 4);
    EXPECT_TRUE(route[3].Coord == route[0].Coord);
    EXPECT_STREQ(route[3].nombre, route[0].nombre);
    Click({300, 500});
    EXPECT_NEAR(Pixel(route[4].Coord).y, 500, 1);  // and it goes on from there
}

// A line needs two points. A drawing that ends with fewer must leave neither an element nor a step
// of undo, and beginning the same drawing twice must not leave the first one behind.
TEST_F(Editing, ADrawingEndedBeforeItsSecondPointLeavesNothing) {
    const int tracks = document->Tracks().Numero(), routes = document->Rutas().Numero();
    TBalizas& file = Show<TBalizas>(SavedWaypoints("places.wpt"));
    int waypoints = file.Numero();
    for (const int drawing : {CMD_NewTrack, CMD_NewRoute, CMD_NewRoadRoute}) {
        // Starts a drawing while a removal is still on its way. The waypoint must be gone
        // afterwards, one per round, and the drawing must not bring it back.
        view->Elimina_Objeto(file[0]);  // which stays in sight for a moment
        Run(drawing);
        Run(drawing);  // begun anew
        view->Aborta();
        EXPECT_EQ(view->Estado(), VIEW_Normal);
        EXPECT_EQ(file.Numero(), --waypoints);
        const int steps = document->undo.Numero();
        Run(drawing);
        Click({100, 100});
        view->Aborta();
        EXPECT_EQ(document->undo.Numero(), steps);
    }
    EXPECT_EQ(document->Tracks().Numero(), tracks);
    EXPECT_EQ(document->Rutas().Numero(), routes);

    Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    const TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
    // Beginning the next drawing ends the one before. Line and polygon have one point by then and
    // vanish, while the point remains.
    for (const int drawing : {CMD_NewLine, CMD_NewPolygon, CMD_NewPoint}) {
        Run(drawing);
        Click({100, 100});
    }
    view->Aborta();
    EXPECT_EQ(lines.Numero(), 1) << "a point is whole with one";
}

// A click near the mark takes its exact place, and the click also removes the mark. The 0 stands
// for no drawing, so normal use is covered too.
TEST_F(Editing, AClickTakesAwayTheMarkOfAFoundPlaceAlsoWhileDrawing) {
    FoundPlace& found = view->Tool<FoundPlace>();
    for (const int drawing : std::array<int, 4>{0, CMD_NewTrack, CMD_NewRoute, CMD_NewRoadRoute}) {
        if (drawing) Run(drawing);
        TPuntoCoord place;
        ASSERT_TRUE(view->GetCoordsPantallaSuperf({300, 300}, place));
        found.Show(place, "High Street");
        TPuntoCoord marked;
        view->Tool<ViewMouse>().click = {304, 304};  // on the mark
        EXPECT_TRUE(view->GetClickCoord(marked) && marked == place);
        Click({300, 300});
        EXPECT_FALSE(found.Shown()) << drawing;
        view->Aborta();
    }
}

// With recentring switched on, the map glides when a click falls near the edge and stays still for
// clicks further inside.
TEST_F(Editing, TheMapFollowsADrawingOnlyNearItsEdge) {
    Config->Tracks.Recenter_Screen_Adding_WPT = true;
    // Keeps the animation from being run by a timer, so the test can ask whether a flight has
    // begun and finish it itself.
    view->Window().onStartTimerPlay = [](bool) {};
    CameraGlide& glide = view->Tool<CameraGlide>();
    for (const int drawing : {CMD_NewTrack, CMD_NewRoute}) {
        Run(drawing);
        for (const TPointIG& p : {TPointIG(200, 100), {800, 100}, {800, 500}}) {
            Click(p);
            EXPECT_FALSE(glide.Flying()) << p.x << " " << p.y;
        }
        if (drawing == CMD_NewRoute) {  // its place counts, not that of its name
            // Ten pixels inside nine tenths of the width. The name drawn beside the waypoint may
            // reach further, which must not set the map in motion.
            const TPointIG hut(kWidth * 9 / 10 - 10, 300);
            TPuntoCoord place;
            ASSERT_TRUE(view->idc.cvar_inv(hut, place));
            AddWaypoint(Open(new TBalizas(nullptr)), "Hut", place.Lon(), place.Lat());
            Paint();
            Click(hut);
            EXPECT_FALSE(glide.Flying());
        }
        Click({kWidth - 30, 300});
        EXPECT_TRUE(glide.Flying());
        glide.Finish();
        view->Aborta();
    }
    view->Tool<RoadRouteDraft>().route = &Made<TRuta>(CMD_NewRoute);  // its second click ends it
    Click({kWidth - 30, 300});
    EXPECT_FALSE(glide.Flying());
}

// A drawing needs a visible layer. If there is no suitable one, a layer is made, and it belongs to
// the same step of undo as the drawing.
TEST_F(Editing, ALayerThatWasMadeForADrawingGoesAndComesWithIt) {
    TMapa& map = Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
    for (const char* name : {"Ground", "Air"}) lines.capas.Anyade(name, false, 0, nullptr, nullptr, 1, -1);
    // No layer is active and the first is hidden, so the line drawn next gets a new layer.
    lines.capas.SetCapaActiva(nullptr);
    lines.capas.lista[0].bits.visible = false;
    const int layers = lines.capas.lista.Numero();
    Run(CMD_NewLine);
    for (const TPointIG p : {TPointIG(100, 100), TPointIG(300, 200)}) Click(p);
    // The lines, and the layers beyond those that were there at the start.
    const auto drawn = [&] { return std::pair(lines.Numero(), lines.capas.lista.Numero() - layers); };
    EXPECT_EQ(drawn(), std::pair(1, 1));
    while (lines.Numero()) Run(CMD_Undo);
    EXPECT_EQ(drawn(), std::pair(0, 0));
    Run(CMD_Redo);
    EXPECT_EQ(drawn(), std::pair(1, 1));
    EXPECT_STREQ(lines.LayerOf(lines[0])->nombre, "My drawings");

    Run(CMD_Undo);
    TValCampo name(0, "Soil", nullptr);
    const auto named = [&](int layer) { return std::string(lines.capas.lista[layer].nombre.c_str()); };
    ASSERT_TRUE(ChangeField(document.get(), lines.capas.lista[1], CAMPO_LayerName, name));
    Run(CMD_NewPoint), Click({200, 100});
    // The layer list grows and shrinks with the drawing. The new name, an earlier step, must
    // survive this and be undone in its own turn on the right layer.
    EXPECT_EQ(drawn(), std::pair(1, 1));
    while (lines.Numero()) Run(CMD_Undo);
    EXPECT_EQ(named(1), "Soil");
    Run(CMD_Undo);
    EXPECT_EQ(named(1), "Ground");
    VectorP<TElementoGPS> both(2, 2, false);
    for (const int i : {1, 2}) both.Anyade(&lines.capas.lista[i]);
    // Renaming two layers through the selection is one step, and its undo gives each its own
    // former name.
    view->SetObjetosSeleccionados(both);
    ASSERT_TRUE(ChangeField(document.get(), document->selection, CAMPO_LayerName, name));
    EXPECT_EQ(named(1) + named(2), "SoilSoil");
    Run(CMD_Undo);
    EXPECT_EQ(named(1) + named(2), "GroundAir");

    static const TDibIGyMask icon;  // points refer to it
    ASSERT_TRUE(view->DropIconHere({300, 200}, icon));
    EXPECT_EQ(drawn(), std::pair(1, 1));
    Run(CMD_Undo);
    EXPECT_EQ(drawn(), std::pair(0, 0));
    view->Aborta();
    TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("dropped.wpt"));
    ASSERT_TRUE(view->Convierte_Objeto(&waypoints, &map, map.Tipo_Obj_Hijo(), nullptr));
    // Three waypoints dropped at once share one new layer and go with one undo.
    EXPECT_EQ(drawn(), std::pair(3, 1));
    Run(CMD_Undo);
    EXPECT_EQ(drawn(), std::pair(0, 0));
    ASSERT_TRUE(InsertWithUndo(view.get(), map, -1, *NewTrack(docs / "dropped.trk", 9), false, error));
    EXPECT_EQ(drawn(), std::pair(1, 1));

    TVecVuelos& tracks = document->Tracks();
    const int open = tracks.Numero();
    // The new element is handed over to InsertWithUndo() and not deleted here.
    auto* const nameless = new TPolilineaCoords(lines[0]);
    nameless->nombre = "";
    for (TElementoGPS* const e :
         {static_cast<TElementoGPS*>(nameless), static_cast<TElementoGPS*>(NewTrack(""))}) {
        ASSERT_TRUE(InsertWithUndo(view.get(), tracks, -1, *e, false, error));
        ASSERT_EQ(tracks.Numero(), open + 1);
        EXPECT_TRUE(tracks[open].nombre.strlen());  // else a log-out would lose it
        Run(CMD_Undo);
        EXPECT_EQ(tracks.Numero(), open);
    }
    // Belongs to the track inserted into the map further up, whose step still lies below those
    // undone in the loop.
    Run(CMD_Undo);
    EXPECT_EQ(drawn(), std::pair(0, 0));
}

// While one map is edited, something is inserted into another. The steps of both must be undone in
// the order in which they were made, without leaving the editor.
TEST_F(Editing, UndoAlsoTakesBackWhatIsPutIntoAnotherMapMeanwhile) {
    Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    const TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
    TMapa& other = Made<TMapa>(CMD_NewVectorMap, (docs / "other.mpv").c_str());
    EXPECT_EQ(view->GetObjetoSeleccionado(), &other) << "it takes what is pasted";
    const TCjtoPolilineasCoords& others = *other.vectorMap->GetPolilineas();
    const auto both = [&] { return std::pair(lines.Numero(), others.Numero()); };
    const auto draw = [&](int x) { Run(CMD_NewPoint), Click({x, 100}); };
    draw(100);
    // Saved right before the insertion, so that undoing it can be checked to return the map to an
    // unchanged state.
    ASSERT_TRUE(other.GravateI(error, nullptr)) << error.c_str();
    // A copy is given away here, since the original line stays in the first map.
    ASSERT_TRUE(InsertWithUndo(view.get(), other, -1, *CopyOf(lines[0]).release(), false, error));
    draw(200);
    ASSERT_EQ(both(), std::pair(2, 1));
    while (lines.Numero() == 2) Run(CMD_Undo);
    EXPECT_EQ(both(), std::pair(1, 1));
    Run(CMD_Undo);
    EXPECT_EQ(both(), std::pair(1, 0));
    EXPECT_FALSE(other.Modificado());
    EXPECT_EQ(view->Estado(), VIEW_EditingVectorMap);
    while (view->Obten_Estado_Boton_2(CMD_Redo).enabled) Run(CMD_Redo);
    // Redo brings the second drawn point back, whereas the insertion into the other map is not
    // repeated.
    EXPECT_EQ(both(), std::pair(2, 0));
}

// Takes one map through cutting, joining, deleting, reordering and restyling, and then undoes the
// last steps one after the other.
TEST_F(Editing, LinesOfANewVectorMapAreDrawnCutAndJoined) {
    Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    ASSERT_EQ(view->Estado(), VIEW_EditingVectorMap);
    LineEditor& editor = view->Tool<LineEditor>();
    TCjtoPolilineasCoords& lines = *editor.lines;
    Run(CMD_NewLine);
    // x % 200 alternates between 100 and 0, so the line zigzags between y = 200 and y = 100.
    for (const int x : {100, 200, 300, 400}) Click({x, 100 + x % 200});
    editor.Edita_Polilinea(0, 2);
    Run(CMD_CutLineHere);
    ASSERT_EQ(lines.Numero(), 2);
    lines[1].nombre = "Cart track";
    // The first part has no name, so the joined line takes the one given to the second.
    Run(CMD_JoinLineHere);
    EXPECT_EQ(lines.Numero(), 1);
    EXPECT_STREQ(lines[0].nombre, "Cart track");
    Run(CMD_NewPolygon);
    for (const TPointIG p : {TPointIG(700, 100), TPointIG(900, 150), TPointIG(800, 400)}) Click(p);
    Paint("vector-editor");
    Run(CMD_DeleteLine);
    EXPECT_EQ(lines.Numero(), 1);
    Run(CMD_Undo);
    ASSERT_EQ(lines.Numero(), 2);
    EXPECT_EQ(lines[1].puntos.Numero(), 3);

    Run(CMD_SendLineToBack);
    TValCampo width(5, "5", nullptr);
    ASSERT_TRUE(ChangeField(document.get(), lines[0], CAMPO_LineWidthPixels, width));
    std::string shown;  // what the panels hear: whether the lines may be changed
    view->Window().onDatosModif = [&](auto...) {
        shown += lines[0].Campo_Global_Editable(CAMPO_LineDescription) ? "yes " : "no ";
    };
    // Lets notices still waiting from earlier commands arrive before the record is cleared, so
    // that it holds just those of the next four commands.
    RunPosted();
    shown.clear();
    // The editor is open at the start. The command closes it, opens it, placing waypoints leaves
    // it, and the last one opens it again: no, yes, no, yes.
    for (const int command : {CMD_EditVectorMap, CMD_EditVectorMap, CMD_PlaceWaypoints, CMD_EditVectorMap})
        Run(command), RunPosted();
    view->Aborta2();
    // The handler refers to local variables of this test, so it must not be called once they are
    // gone.
    view->Window().onDatosModif = nullptr;
    EXPECT_EQ(shown, "no yes no yes ");
    TCapaPolilineas& layer = *lines.LayerOf(lines[0]);
    const std::string name = layer.nombre.c_str();
    view->Ejecuta_Comanda_Obj(CMD_DeleteLayer, &layer);
    EXPECT_EQ(lines.Numero(), 0);
    // Deleting the layer took both lines along. One undo returns them with name and width, the
    // next removes the width and the third the change of order.
    Run(CMD_Undo);
    ASSERT_EQ(lines.Numero(), 2);
    EXPECT_STREQ(lines.LayerOf(lines[0])->nombre, name.c_str());
    EXPECT_EQ(lines[0].attr_lines->ancho_pix, 5);
    Run(CMD_Undo);
    EXPECT_FALSE(lines[0].attr_lines);
    Run(CMD_Undo);
    EXPECT_EQ(lines[1].puntos.Numero(), 3);
}

// Three areas, of which the third lies inside the second. A click selects the area around it, and
// one outside of all clears the selection.
TEST_F(Editing, AClickIntoAnAreaSelectsItAndAClickBesideAllNothing) {
    Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
    for (const auto& [left, right] : {std::pair(100, 400), {500, 800}, {600, 700}}) {
        Run(CMD_NewPolygon);
        for (const TPointIG p : {TPointIG(left, 100), {right, 100}, {right, 400}, {left, 400}}) Click(p);
    }
    // Leaves the editor and opens it again, so that the last polygon is no longer being drawn.
    Run(CMD_EditVectorMap), Run(CMD_EditVectorMap);
    // x = 650 lies in areas 1 and 2, and the inner one is expected. 450 is in the space between
    // the first two, so nothing is selected there.
    for (const auto& [x, area] : {std::pair(250, 0), {550, 1}, {650, 2}, {450, -1}, {250, 0}}) {
        Click({x, 250});
        EXPECT_EQ(lines.linea_sel, area) << x;
        EXPECT_EQ(view->GetObjetoSeleccionado(), area < 0 ? nullptr : &lines[area]) << x;
    }
    for (const TPointIG p : {TPointIG(550, 250), {550, 250}, {650, 250}})
        Mouse().ShiftButtonDown(p), Mouse().ShiftButtonUp(p);
    // Area 0 was still selected. Shift adds area 1, a second time removes it, then adds area 2,
    // which leaves 0 and 2.
    EXPECT_EQ(document->selection.Numero(), 2);
    Click({450, 250});
    EXPECT_EQ(view->GetObjetoSeleccionado(), nullptr);
}

// Ending a line close to a road puts a point into that road at the same place, so the two are
// connected. Lines in a layer without a road class are left alone.
TEST_F(Editing, ARoadThatIsDrawnUpToAnotherHasAPointInCommonWithIt) {
    Made<TMapa>(CMD_NewVectorMap, (docs / "plots.mpv").c_str());
    Run(CMD_EditVectorMap);
    TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
    const auto draw = [&](const TPointIG& from, const TPointIG& to) {
        Run(CMD_NewLine), Click(from), Click(to);
    };
    draw({100, 300}, {500, 310});
    draw({200, 100}, {200, 300});
    ASSERT_EQ(lines[0].puntos.Numero(), 2) << "it is no road";
    lines.LayerOf(lines[0])->clase_ruta = 1;
    // At x = 300 the first line runs at y = 305, three pixels from this click. It gets a third
    // point there, equal to the end of the new line.
    draw({300, 100}, {300, 302});
    ASSERT_EQ(lines[0].puntos.Numero(), 3);
    EXPECT_TRUE(lines[0].puntos[1] == lines[2].puntos[1]);
    // The last point drawn and the one put into the road are a single step, so both go together.
    Run(CMD_Undo);
    EXPECT_EQ(lines[0].puntos.Numero(), 2);
    EXPECT_EQ(lines[2].puntos.Numero(), 1);
}

// Plays a track through its states, then compares the figures shown on the way with those of the
// part already covered, and finally checks which track a selection of several plays.
TEST_F(Editing, PlayingRunsPausesAndEndsWithTheTrack) {
    Config->Play.Velocidad = 10;
    Config->TiempoReal.CenterMode_MovingMap = 0;  // else the camera goes on gliding and turning
    bool repaint = false;
    const auto tick = [&](double ms) { return view->Tool<ViewAnimator>().EvTimer(ms, repaint); };
    RunAt(20, CMD_PlayFromHere);
    EXPECT_TRUE(tick(1000));
    // A speed of 10 turns one second of the clock into ten seconds of the track.
    EXPECT_NEAR(document->animator.tiempo.Segs1970(), track->puntos[20].Temps.segs + 10, 0.01);
    Paint("playing");
    Run(CMD_Pause);
    EXPECT_FALSE(tick(1000));
    Run(CMD_Play);
    EXPECT_TRUE(tick(10));
    // 1e7 milliseconds at tenfold speed are 100000 seconds of track time, far beyond the end, so
    // playing stops and no track is animated any more.
    EXPECT_FALSE(tick(1e7));
    EXPECT_EQ(document->GetAnimationTrack(), nullptr);

    const auto told = [&](TEnumCampo field) {
        TValCampo value;
        TParamsRetValCampo metric;
        metric.internacional = true;
        view->Retorna_Val_Campo_Global2(field, value, metric);
        return value.valor;
    };
    TVolGPS& other = Show<TVolGPS>(SavedTrack("other.trk", 3000));
    for (TVolGPS* const selected : {&other, track}) {
        view->SetObjetoSeleccionado(selected, -1, true);
        Run(CMD_Play);
        EXPECT_EQ(document->GetAnimationTrack(), selected);
        // Goes forward, back and forward again, so figures that were merely added up while playing
        // would be wrong after the second jump.
        for (const double share : {0.8, 0.3, 0.9}) {  // the figures are those of the way so far
            const int reached = int(share * selected->NumeroPuntos());
            document->animator.tiempo = selected->Temps_Punt_UTC(reached);
            EXPECT_TRUE(tick(100));
            // A separate track of the points reached so far gives the expected figures
            // independently of the animation.
            TVolGPS part;
            part.Asigna_Vuelo(*selected, 0, reached);
            EXPECT_NEAR(told(CAMPO_TripDistance), part.Distancia_Total(), 0.1);
            EXPECT_NEAR(told(CAMPO_NavAverageSpeed), part.Velocidad_Media(true), 0.01);
            EXPECT_NEAR(told(CAMPO_HighestSpeed), part.Velocidad_Maxima(), 0.01);
            EXPECT_NEAR(told(CAMPO_TimeInMovement), part.Duracion().segs, 0.1);
            EXPECT_NEAR(told(CAMPO_TrackTotalClimb), part.Calcula_Ascension_Acumulada(0, -1, true), 0.1);
        }
        Run(CMD_Stop);
    }

    TVolGPS &older = Show<TVolGPS>(SavedTrack("older.trk")), &later = Show<TVolGPS>(SavedTrack("later.trk"));
    for (const auto& [moved, seconds] : {std::pair(&older, -1000), {&later, 1000}})
        moved->Desplaza_Todo({}, 0, 0, TDifTemps(seconds));
    VectorP<TElementoGPS> several(2, 2, false);
    several.Anyade(&later), several.Anyade(track);
    view->SetObjetosSeleccionados(several);
    Run(CMD_Play);
    // The earliest of the selected tracks is played, though it was added second. The one a
    // thousand seconds older is open but not selected, so it does not count.
    EXPECT_EQ(document->GetAnimationTrack(), track);

    Run(CMD_Stop);
    std::ofstream(docs / "trip.gpx")
        << "<gpx><wpt lat='40' lon='3'><name>Hut</name></wpt><trk><name>Day</name><trkseg>"
           "<trkpt lat='41' lon='2'><time>2026-08-01T08:00:00Z</time></trkpt>"
           "<trkpt lat='42' lon='2'><time>2026-08-01T18:00:00Z</time></trkpt>"
           "</trkseg></trk></gpx>";
    view->SetObjetoSeleccionado(view->Abre_Archivo((docs / "trip.gpx").c_str()), -1, true);
    Run(CMD_Play);
    ASSERT_TRUE(document->GetAnimationTrack());
    // The opened file holds a waypoint and a track. Playing it as a whole finds the track inside.
    EXPECT_EQ(document->GetAnimationTrack()->nombre, TStringNomFitx("Day"));
}

// Stops while the camera is still gliding to the track and the map is partly turned. The following
// ticks must turn it back to north and release the camera.
TEST_F(Editing, NorthIsUpAgainWhenPlayingStopsWhileTheCameraIsOnItsWay) {
    view->Window().onStartTimerPlay = [](bool) {};
    // A place away from the track, so that the camera has to travel when playing begins.
    view->idc.Posiciona_Centro_y_Escala(Place(2.3, 41.2), float(view->idc.Escala()));
    Paint();
    view->Tool<ViewPainter>().lastPaintMs = 0;  // else a slow machine jumps
    RunAt(20, CMD_PlayFromHere);
    ASSERT_TRUE(view->Tool<CameraGlide>().Flying());
    view->idc.SetRumboVista(1);  // so far it has turned
    Run(CMD_Stop);
    bool repaint = false;
    // Four seconds in ticks of 20 milliseconds, as turning back takes time at the normal speed.
    for (int i = 0; i < 200; i++) view->Tool<ViewAnimator>().EvTimer(20, repaint);
    EXPECT_NEAR(view->idc.Rumbo(), 0, 1e-6);
    EXPECT_FALSE(document->cameraAnchor);

    Config->TiempoReal.MapRotatingSpeed = 0;  // at once
    track->Invertir();                        // southwards
    RunAt(20, CMD_PlayFromHere);
    view->Tool<CameraGlide>().Finish();
    for (int i = 0; i < 5; i++) view->Tool<ViewAnimator>().EvTimer(1000, repaint), Paint();
    EXPECT_NE(view->idc.Rumbo(), 0);
    // Closing the track in the middle of playing must reset the bearing too, here at once and
    // exactly.
    Run(CMD_CloseTrack), Paint();
    EXPECT_EQ(view->idc.Rumbo(), 0);
}

// Imports text tables by means of a schema that is saved as a file of its own. The row of titles
// must not become a point.
TEST_F(Editing, ATableBecomesATrackWithoutItsHeading) {
    // The rows end with a carriage return alone. The second has date and time together in the day
    // column, an empty time column and no height.
    std::ofstream(docs / "ride.csv")
        << "lon;lat;day;time;height\r0;41.5;2024-05-01;10:00:00;120\r0.01;41.5;2024-05-01 10:05:00;;\r";
    TSchemaImportDataGPS schema;
    schema.separators = ";";
    for (const auto field : {CAMPO_CoordX, CAMPO_CoordY, CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_GpsAltitude})
        schema.fields.Anyade(field);
    DString error;
    ASSERT_TRUE(schema.GravateComo((docs / "schema.xml").c_str(), error));
    // The parameter holds the table and the schema, separated by a vertical bar.
    auto& ride = Made<TVolGPS>(CMD_ImportTracks,
                               ((docs / "ride.csv").string() + "|" + (docs / "schema.xml").string()).c_str());
    ASSERT_EQ(ride.NumeroPuntos(), 2);
    EXPECT_EQ(ride.Duracion().segs, 300);
    EXPECT_EQ(SportOf(ride), "walking");  // at 10 km/h
    EXPECT_EQ(ride.puntos[0].Altura(), 120);
    // The missing height must stay unknown and not become zero.
    EXPECT_LE(ride.puntos[1].Altura(), -999);
    EXPECT_EQ(ride.nombre.nom_fitx_ext().View(), "ride.trk");
    EXPECT_TRUE(ride.bits.nuevo);

    std::ofstream(docs / "feet.csv") << "400000;4600000;;;1000\n";
    ASSERT_TRUE(schema.projection.Set_Proyeccion("UTM 31N"));
    schema.projection.Set_unidad_z(UNI_Foot);
    ASSERT_TRUE(schema.GravateComo((docs / "schema.xml").c_str(), error));
    const std::string feet = (docs / "feet.csv").string() + "|" + (docs / "schema.xml").string();
    for (const auto altitude : {CAMPO_GpsAltitude, CAMPO_NavAltitudeAboveSeaLevel, CAMPO_WaypointAltitude,
                                CAMPO_WaypointAltitudeAboveSeaLevel}) {
        // Replaces the altitude column of the schema with the next kind of altitude. All four
        // kinds must be read in the unit of the schema: 1000 feet are 304.8 metres.
        schema.fields.EliminaUltim();
        schema.fields.Anyade(altitude);
        ASSERT_TRUE(schema.GravateComo((docs / "schema.xml").c_str(), error));
        // The first two kinds are tried with the import of tracks, the other two with that of
        // waypoints.
        const bool ofTrack = altitude == CAMPO_GpsAltitude || altitude == CAMPO_NavAltitudeAboveSeaLevel;
        EXPECT_NEAR(ofTrack ? Made<TVolGPS>(CMD_ImportTracks, feet.c_str()).puntos[0].Altura()
                            : Made<TBalizas>(CMD_ImportWaypointsFromText, feet.c_str())[0].Coord.alt,
                    304.8, 0.01)
            << altitude;
    }
    const int tracks = document->Tracks().Numero(), lists = document->Balizas().Numero();
    Run(CMD_Undo);  // the last import, and no other
    EXPECT_EQ(document->Tracks().Numero(), tracks);
    // The loop ended with an import of waypoints, so the undo takes one list away and leaves the
    // tracks alone.
    EXPECT_EQ(document->Balizas().Numero(), lists - 1);
}

}  // namespace
