// Whatever way data takes to another place, it is saved there as it was.
#include <wx/frame.h>

#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "formats/SportNames.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "geo/positions/Distances.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "support/EveryElement.h"
#include "support/Output.h"
#include "support/WithWindows.h"
#include "vcl/input/DragAndDrop.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/WithSheet.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"

namespace {

// The fixture plays the main window itself, around a real data tree in a real frame. Commands that
// the tree sends to the main window are run by the view under test, and most notices to the window
// do nothing.
class MovedData : public WithSheet, public MainWindowBase {
protected:
    void SetUp() override {
        WithSheet::SetUp();
        // This is set before the panels and the tree are made, so that they find a main window
        // from the start.
        MainWindow = this;
        window_ = new wxFrame(nullptr, wxID_ANY, "Panels", {20, 20}, {400, 600});
        panels_ = std::make_unique<TGestorFormsPpal>(*window_);
        window_->Show();
        tree_ = new TCFrame_Arbol_Datos;
        ASSERT_TRUE(panels_->Muestra_Frame(tree_, CMD_DataTree));
    }
    void TearDown() override {
        // The panels refer to the frame, so they go first. Destroy only marks a wxWidgets frame
        // for deletion; Wait lets the events run that delete it. The global pointer stays valid
        // until then.
        panels_.reset();
        window_->Destroy();
        WithWindows::Wait();
        MainWindow = nullptr;
        WithSheet::TearDown();
    }

    intptr_t Ejecuta_Comanda(int id, const char* param) override { return Run(id, param); }
    intptr_t EvEjecutaComanda(int id, const char* param, DString&) override { return Run(id, param); }
    void PostCommand(int, const char*) override {}
    // Every command counts as visible, so none is held back for its state.
    int GetCommandState(int, const char*) override { return CommandVisible; }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override {}
    void InvalidateAll(const TTipoInvalidate*) override {}
    void Actu_Checks_Global() override {}
    void Cambia_Objeto_Seleccionado() override {}
    void Traduce_Todo() override {}
    void Actu_Botones_Configurables() override {}
    void Estado(int, const char*) override {}
    void OpenFiles(VectorS<TStringNomFitx>&) override {}
    TGestorFormsPpal& Frames() override { return *panels_; }
    TDatos_VarnoGPS* Datos() override { return document.get(); }
    TVisor_VarnoGPS* View() override { return view.get(); }

    void Paste(TElementoGPS& target) {
        // Events left by the copy or cut are handled before the paste begins.
        WithWindows::Wait();
        Run(CMD_Paste, nullptr, &target);
    }
    void Cut(TElementoGPS& e) {
        Run(CMD_Cut, nullptr, &e);
        // The removal is finished at once, so that the paste meets a source that has already lost
        // the element.
        view->Tool<Removals>().Finish();
    }
    void Drag(TElementoGPS& e, TElementoGPS& target, bool copy) {
        // This flag is what separates moving from copying, so no key has to be pressed. The drop
        // is then called directly, without movements of the mouse.
        tree_->copia = copy;
        EXPECT_TRUE(tree_->frame->TreeViewDatosDragDrop2(target, e, false, error)) << error.c_str();
    }

    using Door = std::function<void(TElementoGPS& e, TElementoGPS& target)>;
    // Each entry takes an element to its target in another way. The words are more than labels:
    // some tests pick entries by comparing or searching them, and MovedShapes takes the first
    // three by position. Take care when they are reworded or put in another order.
    const std::vector<std::pair<const char*, Door>> kDoors = {
        {"copied", [this](auto& e, auto& target) { Run(CMD_Copy, nullptr, &e), Paste(target); }},
        {"copied, and its file closed",
         [this](auto& e, auto& target) {
             Run(CMD_Copy, nullptr, &e);
             // A waypoint within a file isn't a file itself, so its parent is the one to close.
             // The paste then has to manage without its source.
             view->Elimina_Objeto(e.IsFile() ? e : *e.GetPadre(), false, false);
             view->Tool<Removals>().Finish();
             Paste(target);
         }},
        {"cut", [this](auto& e, auto& target) { Cut(e), Paste(target); }},
        {"cut, and pasted a second time",
         [this](auto& e, auto& target) {
             Cut(e), Paste(target);
             // This takes back the last step, the paste, but not the cut. Files that save
             // themselves are written in between, and then the same data is pasted again.
             view->Tool<Removals>().Undo();
             view->Guarda_Elementos_autoguardar();
             Paste(target);
         }},
        {"cut, and the user logged out",
         [this](auto& e, auto& target) {
             Cut(e), Paste(target);
             // The changes are kept before Start replaces the document, and put back into the new
             // one. References to elements from before don't outlive this, so tests that use this
             // way look up their files again by name.
             KeepUnsavedChanges(*view);
             Start();
             PutBackUnsavedChanges(*view);
             document->undo.Clear();  // the cut can't be taken back any more
         }},
        {"dragged", [this](auto& e, auto& target) { Drag(e, target, false); }},
        {"dragged with Ctrl", [this](auto& e, auto& target) { Drag(e, target, true); }},
    };

    wxFrame* window_ = nullptr;
    std::unique_ptr<TGestorFormsPpal> panels_;
    TCFrame_Arbol_Datos* tree_ = nullptr;
};

// Takes waypoints, tracks and routes with every child that EveryElement writes through each of the
// ways. The saved target must contain the same text as the source, and after undo the source must
// be as before.
TEST_F(MovedData, OfGpxFilesHasAllThatTheyHeld) {
    EveryElement every(false);
    const auto points = [&](const char* tag) { return every.Point(tag, 41.003) + every.Point(tag, 41.005); };
    const std::string hut = "<wpt lat='45' lon='7'><name>Hut</name></wpt>",
                      walk = "<trk><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk>";
    // Each row has the tag to follow, the source and what the target already holds. A waypoint
    // goes into a file of waypoints, tracks and routes into a file that already has several things
    // in it.
    for (const auto& [tag, source, there] : std::vector<std::tuple<std::string, std::string, std::string>>{
             {"wpt", every.Point("wpt", 41.003), hut},
             {"trk", every.Line("trk", every.Segment(points("trkpt"))), hut + walk + walk},
             {"rte", every.Line("rte", points("rtept")), hut + walk + walk}})
        for (const auto& [way, go] : kDoors) {
            SCOPED_TRACE(tag + " " + way);
            const auto whole = [&](const char* file) {
                // Takes the text from the first opening tag to the last closing one. For a track
                // "<trk>" is sought with its bracket, as "<trk" alone would also fit "<trkseg>"; a
                // waypoint has attributes, so a blank follows its tag. Without a closing tag the
                // result is empty.
                const std::string text = CanonicalXml(docs / file), end = "</" + tag + ">";
                const size_t from = text.find("<" + tag + (tag == "wpt" ? " " : ">")), last = text.rfind(end);
                return last == text.npos ? "" : text.substr(from, last + end.size() - from);
            };
            // The way with the log-out stores changes on disk. They are removed, or they could get
            // into the next round.
            std::filesystem::remove_all(appdata / "unsaved");
            Start();
            PutFile(docs / "source.gpx", every.Document(source));
            PutFile(docs / "target.gpx", "<gpx xmlns:x='http://x.invalid/1'>" + there + "</gpx>");
            // This is read before the program opens the file, so it shows what was really given.
            const std::string before = whole("source.gpx");
            TElementoGPS& opened = Show<TElementoGPS>(File("source.gpx"));
            TElementoGPS& target = Show<TElementoGPS>(File("target.gpx"));
            const auto savedAgain = [&](const char* file) {
                // The file is sought by name because some ways close it or replace the whole
                // document. If it isn't open, the words returned here appear in the failure.
                TElementoGPS* const e = view->Busca_Elemento_GPS_nom(File(file));
                return e && ElemsIO.Guarda_Elemento(*e) ? whole(file) : "It isn't open.";
            };
            // A waypoint is moved out of its file, while a track or route is the opened element
            // itself.
            go(tag == "wpt" ? *opened.ElemN(0) : opened, target);
            EXPECT_THAT(savedAgain("target.gpx"), testing::HasSubstr(before));
            // After the log-out the list of steps is empty, so there is nothing to take back and
            // the source isn't checked.
            if (!document->undo.Numero()) continue;
            while (document->undo.Numero()) view->Tool<Removals>().Undo();
            EXPECT_EQ(savedAgain("source.gpx"), before);
        }
}

// The source lies in a subfolder and its links are relative. "my/hut.jpg" in 2023/source.gpx must
// become "2023/my/hut.jpg" in target.gpx, and after undo the source must have its short link
// again.
TEST_F(MovedData, LeadsToTheSameFilesFromAnotherFolder) {
    const auto place = [](const std::string& tag) {
        return "<" + tag + " lat='45' lon='7'><link href='my/hut.jpg'/></" + tag + ">";
    };
    const std::string walk = "<trk><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk>",
                      hut = "<wpt lat='47' lon='7'/>",
                      tour = "<trk><trkseg>" + place("trkpt") + "<trkpt lat='45.1' lon='7'/></trkseg></trk>",
                      plan = "<rte>" + place("rtept") + "<rtept lat='46' lon='7'/></rte>";
    for (const auto& [source, there] : std::vector<std::pair<std::string, std::string>>{
             {place("wpt"), hut}, {place("wpt"), walk}, {tour, hut + walk + walk}, {plan, hut + walk + walk}})
        for (const auto& [way, go] : kDoors) {
            SCOPED_TRACE(source + " to " + there + " " + way);
            std::filesystem::remove_all(appdata / "unsaved");
            Start();
            PutFile(docs / "2023/source.gpx", "<gpx>" + source + "</gpx>");
            PutFile(docs / "target.gpx", "<gpx>" + there + "</gpx>");
            TElementoGPS& opened = Show<TElementoGPS>(File("2023/source.gpx"));
            TElementoGPS& target = Show<TElementoGPS>(File("target.gpx"));
            const auto savedAgain = [&](const char* file) {
                TElementoGPS* const e = view->Busca_Elemento_GPS_nom(File(file));
                return e && ElemsIO.Guarda_Elemento(*e) ? Lee(docs / file) : "It isn't open.";
            };
            go(source.starts_with("<wpt") ? *opened.ElemN(0) : opened, target);
            // The files are put there with single quotes and sought with double ones, so only text
            // that the program has written itself can match.
            EXPECT_THAT(savedAgain("target.gpx"), testing::HasSubstr("\"2023/my/hut.jpg\""));
            if (!document->undo.Numero()) continue;
            while (document->undo.Numero()) view->Tool<Removals>().Undo();
            EXPECT_THAT(savedAgain("2023/source.gpx"), testing::HasSubstr("\"my/hut.jpg\""));
        }
}

// The source saves itself, the target doesn't. Until the target is saved, the moved waypoint must
// stay in the file of the source, or closing the target without saving would lose it.
TEST_F(MovedData, OfAFileThatSavesItselfIsAlwaysInOneOfTheTwo) {
    const auto hut = [](const char* lat) { return "<wpt lat='" + std::string(lat) + "' lon='7'/>"; };
    const std::pair<const char*, std::function<void(TElementoGPS&)>> ends[] = {
        {"saved", [this](auto& target) { EXPECT_TRUE(view->SaveFile(target)); }},
        {"given up", [this](auto& target) { EXPECT_TRUE(view->CloseFile(target)); }},
        {"undone",
         [this](auto&) {
             while (document->undo.Numero()) view->Tool<Removals>().Undo();
         }},
    };
    // Closing a changed file asks whether to save it, and here the answer is no.
    answer = ANSWER_No;
    for (const auto& [way, go] : kDoors)
        for (const auto& [outcome, end] : ends) {
            // Three ways are left: cut, cut with a second paste, and dragged. Copies leave the
            // source whole, and the log-out replaces the document to which "own" and "target"
            // belong.
            if (!strcmp(way, "cut, and the user logged out") || strstr(way, "cop") || strstr(way, "Ctrl"))
                continue;
            SCOPED_TRACE(std::string(way) + ", " + outcome);
            Start();
            PutFile(docs / "own.gpx", "<gpx>" + hut("45") + hut("46") + "</gpx>");
            PutFile(docs / "target.gpx", "<gpx>" + hut("47") + "</gpx>");
            TElementoGPS& own = Show<TElementoGPS>(File("own.gpx"));
            TElementoGPS& target = Show<TElementoGPS>(File("target.gpx"));
            own.bits.autoguardar = true;
            go(*own.ElemN(0), target);
            // In memory the waypoint has left its list at once, though its file may still hold it.
            EXPECT_EQ(own.Numero(), 1);
            Run(CMD_Copy, nullptr, target.ElemN(0)), Paste(*view);
            view->Guarda_Elementos_autoguardar();
            // The source has just been told to save itself, yet it still writes the waypoint at
            // 45, because the target isn't saved.
            EXPECT_THAT(Lee(docs / "own.gpx"), testing::HasSubstr("\"45"));
            end(target);
            view->Guarda_Elementos_autoguardar();
            // Only a saved target lets the waypoint leave for good. Given up or undone, it is back
            // in its list, which makes two, and in its file.
            const bool left = !strcmp(outcome, "saved");
            EXPECT_EQ(own.Numero(), left ? 1 : 2);
            EXPECT_EQ(Lee(docs / "own.gpx").find("\"45") == std::string::npos, left);
        }
}

// Here the source doesn't save itself but is saved by hand after the move. If the new file is then
// closed unsaved, the waypoint returns to the list of the source.
TEST_F(MovedData, IsBackInItsListWhenItsNewFileIsGivenUp) {
    answer = ANSWER_No;
    for (const auto& [way, go] : kDoors) {
        if (std::string_view(way) != "cut" && std::string_view(way) != "dragged") continue;
        for (const bool isKept : {false, true}) {
            SCOPED_TRACE(way);
            Start();
            for (const char* name : {"a.gpx", "b.gpx"})
                PutFile(docs / name, "<gpx><wpt lat='45' lon='7'/><wpt lat='46' lon='7'/></gpx>");
            auto &a = Show<TBalizas>(File("a.gpx")), &b = Show<TBalizas>(File("b.gpx"));
            go(a[0], b);
            // The order counts: the source is saved while the waypoint is away, then the target is
            // saved or not, and closed last.
            EXPECT_TRUE(view->SaveFile(a) && (!isKept || view->SaveFile(b)) && view->CloseFile(b));
            view->Tool<Removals>().Finish();
            EXPECT_EQ(a.Numero(), isKept ? 1 : 2);
            // The source was saved without the waypoint, so getting it back is a change that has
            // yet to be saved.
            EXPECT_EQ(a.Modificado(), !isKept);
        }
    }
}

TEST_F(MovedData, OfAFileThatSavesItselfIsInOneOfTheTwoAfterALogOut) {
    const auto open = [this](const char* name) -> TElementoGPS& { return Show<TElementoGPS>(File(name)); };
    // Changes are kept before the files that save themselves are written, and both come before
    // Start. The flag is set again by hand on the file that is opened in the new document.
    const auto logOut = [&] {
        KeepUnsavedChanges(*view);
        SaveWhatSavesItself(*view);
        Start();
        open("own.gpx").bits.autoguardar = true;
    };
    PutFile(docs / "own.gpx", "<gpx><wpt lat='45' lon='7'/><wpt lat='46' lon='7'/></gpx>");
    PutFile(docs / "target.gpx", "<gpx><wpt lat='47' lon='7'/></gpx>");
    open("own.gpx").bits.autoguardar = true;
    // The same waypoint goes out, back and out again, so the program has to follow a chain of
    // moves and not just the last one.
    Cut(*open("own.gpx").ElemN(0)), Paste(open("target.gpx"));
    Cut(*open("target.gpx").ElemN(1)), Paste(open("own.gpx"));  // back: it was the wrong one
    Cut(*open("own.gpx").ElemN(0)), Paste(open("target.gpx"));
    logOut();
    // The target wasn't saved, so the file of the source must still have both waypoints when it is
    // read again.
    EXPECT_EQ(open("own.gpx").Numero(), 2);
    // With the kept changes the move is there again: one waypoint in the source, two in the
    // target.
    PutBackUnsavedChanges(*view);
    EXPECT_EQ(open("own.gpx").Numero(), 1);
    EXPECT_EQ(open("target.gpx").Numero(), 2);
    answer = ANSWER_No;
    EXPECT_TRUE(view->CloseFile(open("target.gpx")));
    // Marked as changed, the source is written at the next log-out, now with the waypoint that
    // came back.
    open("own.gpx").TeModifique();
    logOut();
    PutBackUnsavedChanges(*view);
    EXPECT_EQ(open("own.gpx").Numero(), 2);

    // The same must hold when the waypoint goes into a vector map, which is another kind of file,
    // and that map is given up.
    Run(CMD_NewVectorMap, File("map.mpv"));
    Cut(*open("own.gpx").ElemN(0)), Paste(open("map.mpv"));
    EXPECT_EQ(open("own.gpx").Numero(), 1);
    EXPECT_TRUE(view->CloseFile(open("map.mpv")));
    view->Guarda_Elementos_autoguardar();
    EXPECT_EQ(open("own.gpx").Numero(), 2);
}

TEST_F(MovedData, IsSomewhereWhateverWasUndoneAndSaved) {
    // "oa": the last waypoint of o.gpx, which saves itself, goes to a.gpx; "a!" saves that, "a~" gives the
    // waypoint another name, "<" undoes a step
    for (const std::string way : {"oa ao <", "oa a! ao a! <", "oa ab a!", "or", "or ra r!", "oa a~ ab a!",
                                  "oa a~ ao", "oa ao a! oa a~ <"}) {
        SCOPED_TRACE(way);
        Start();
        // Only the second waypoint has a name, so finding "hut" in the file shows that this very
        // one is there.
        PutFile(docs / "o.gpx",
                "<gpx><wpt lat='45' lon='7'/><wpt lat='46' lon='7'><name>hut</name></wpt></gpx>");
        for (const char* other : {"a.gpx", "b.gpx"})
            PutFile(docs / other, "<gpx><wpt lat='47' lon='7'/></gpx>");
        // A route takes the waypoint as one of its own points, which makes it a target of another
        // kind.
        PutFile(docs / "r.gpx", "<gpx><rte><rtept lat='47' lon='7'/><rtept lat='48' lon='7'/></rte></gpx>");
        const auto open = [&](char name) -> TBalizasBase& {
            return Show<TBalizasBase>(File(std::string(1, name) + ".gpx"));
        };
        open('o').bits.autoguardar = true;
        std::istringstream steps(way);
        // The files that save themselves are written after each step, so each state in between
        // also gets to disk.
        for (std::string step; steps >> step; view->Guarda_Elementos_autoguardar()) {
            // The new name still contains "hut", so the check at the end also fits the scripts
            // that rename.
            TValCampo name(0, "small hut", nullptr);
            // The sign for undo names no file, so o.gpx stands in for one and isn't used.
            TBalizasBase& file = open(step[0] == '<' ? 'o' : step[0]);
            if (step == "<")
                view->Tool<Removals>().Undo();
            else if (step[1] == '!')
                EXPECT_TRUE(view->SaveFile(file));
            else if (step[1] == '~')
                EXPECT_TRUE(ChangeField(document.get(), file[file.Numero() - 1], CAMPO_WaypointName, name));
            else
                Drag(file[file.Numero() - 1], open(step[1]), false);
        }
        answer = ANSWER_No;
        for (const char other : {'a', 'b', 'r'}) EXPECT_TRUE(view->CloseFile(open(other)));
        // The source is written once more after the other files are closed, as only now is it
        // settled what belongs to it.
        view->Guarda_Elementos_autoguardar();
        EXPECT_THAT(Lee(docs / "o.gpx"), testing::HasSubstr("hut"));
        EXPECT_EQ(open('o').Numero(), 2);
    }
}

TEST_F(MovedData, GoesBackAlsoAfterItsNewFileWasMovedAndCameBack) {
    for (const char* name : {"a.gpx", "b.gpx"})
        PutFile(docs / name, "<gpx><wpt lat='45' lon='7'/><wpt lat='46' lon='7'/></gpx>");
    auto& a = Show<TBalizas>(File("a.gpx"));
    auto& b = Show<TBalizas>(File("b.gpx"));
    a.bits.autoguardar = true;
    Drag(a[0], b, false);
    // Now the whole file b is dragged, not one waypoint of it.
    Drag(b, a, false);
    view->Guarda_Elementos_autoguardar();
    // One waypoint was left in a and b had three, the moved one among them, which makes four.
    EXPECT_EQ(a.Numero(), 4);
    while (document->undo.Numero()) view->Tool<Removals>().Undo();
    EXPECT_EQ(a.Numero(), 2);
    // After undo the file b is opened by its name again, as it had gone into a.
    EXPECT_EQ(Show<TBalizas>(File("b.gpx")).Numero(), 2);
}

// Both waypoints lie at the same place. One is away in another file while the datum changes, so on
// its return it must have been converted like the one that stayed, or the two would lie apart.
TEST_F(MovedData, ComesBackToItsPlaceAfterAChangeOfDatum) {
    PutFile(
        docs / "own.gpx",
        "<gpx><wpt lat='45' lon='7'><name>a</name></wpt><wpt lat='45' lon='7'><name>b</name></wpt></gpx>");
    PutFile(docs / "target.gpx", "<gpx><wpt lat='47' lon='7'/></gpx>");
    auto& own = Show<TBalizas>(File("own.gpx"));
    auto& target = Show<TBalizas>(File("target.gpx"));
    own.bits.autoguardar = true;
    Cut(own[0]), Paste(target);
    // The datum is part of the shared configuration, so it is noted here and set back at the end.
    const int former = Config->Coordenadas.Datum;
    view->Cambia_Datum_Interno(former + 1);
    answer = ANSWER_No;
    EXPECT_TRUE(view->CloseFile(target));
    view->Guarda_Elementos_autoguardar();
    ASSERT_EQ(own.Numero(), 2);
    EXPECT_LT(Distancia(own[0].Coord, own[1].Coord), 1);
    view->Cambia_Datum_Interno(former);
}

// A track that is copied from a set onto the list of tracks becomes a file of its own, new and not
// yet saved. One copy is dragged, the other pasted.
TEST_F(MovedData, IsInNoFileYetWhenACopyStandsAlone) {
    const std::string ride =
        "<trk><type>cycling</type><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk>";
    PutFile(docs / "set.gpx", "<gpx>" + ride + ride + "</gpx>");
    TElementoGPS& first = *Children(Show<TElementoGPS>(File("set.gpx")))[0];
    Drag(first, document->Tracks(), true);
    Run(CMD_Copy, nullptr, &first), Paste(document->Tracks());
    // The set has two tracks and two copies were added, so the copies are at 2 and 3.
    ASSERT_EQ(document->Tracks().Numero(), 4);
    for (const int copy : {2, 3}) {
        const TVolGPS& track = document->Tracks()[copy];
        EXPECT_TRUE(track.IsFile() && track.Modificado() && track.bits.nuevo);
        // The kind of sport is read from the copy, to show that it came along with the track.
        EXPECT_EQ(SportOf(track), "cycling");
    }
    answer = ANSWER_No;
    view->CloseFile(document->Tracks()[3]);
    view->Tool<Removals>().Undo();
    EXPECT_EQ(document->Tracks().Numero(), 4);  // though both have the same name
}

TEST_F(MovedData, IsWhatAFileOfSeveralHoldsWhenItIsTakenWithOthers) {
    const std::string walk = "<trk><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk>";
    PutFile(docs / "single.gpx", "<gpx>" + walk + "</gpx>");
    for (const char* name : {"two.gpx", "target.gpx"}) PutFile(docs / name, "<gpx>" + walk + walk + "</gpx>");
    auto &single = Show<TElementoGPS>(File("single.gpx")), &two = Show<TElementoGPS>(File("two.gpx")),
         &target = Show<TElementoGPS>(File("target.gpx"));
    // The file has two tracks and the target had two, which makes four.
    Run(CMD_Copy, nullptr, &two), Paste(target);
    EXPECT_EQ(target.Numero(), 4);
    // Pasted onto itself, the file isn't doubled.
    Paste(two);  // beside itself
    EXPECT_EQ(two.Numero(), 2);
    TElementoGPSMultipleProps& marked = document->selection;
    // One of the tracks is marked both by itself and through its file, and must be copied only
    // once.
    for (TElementoGPS* e : {&two, two.ElemN(0), &single}) marked.elems.Anyade(e);
    Run(CMD_Copy, nullptr, &marked), Paste(target);
    // Two tracks from the file and one from "single" are added to four, which makes seven.
    EXPECT_EQ(target.Numero(), 7);

    for (TElementoGPS* e : {&two, two.ElemN(0), &single}) marked.elems.Anyade(e);
    tree_->Regenera_Todo();
    // A drop of several elements is imitated: the marked ones are the source, and one of them
    // gives the node where the drag began.
    tree_->fuente = &marked, tree_->sourceNode = tree_->Busca_Nodo(&two), tree_->copia = false;
    // DropFiles works with positions on the screen, so the middle of the target's row is converted
    // from the coordinates of the tree.
    const TPointIG row = tree_->Busca_Nodo(&target)->DisplayRect(TTreeNodeAdv::Row).Centro(),
                   p = tree_->frame->tree.Box()->ClientToScreenV(row);
    TDragDropDataZKV drag;
    drag.X = p.x, drag.Y = p.y, drag.source = tree_->frame->tree.Box();
    EXPECT_TRUE(tree_->DropFiles(drag));
    EXPECT_EQ(target.Numero(), 10);
    // Without copying, the single track has moved into the target, while the file of several keeps
    // its own two tracks. The target still gets three more.
    EXPECT_EQ(two.Numero(), 2);
    EXPECT_EQ(single.GetPadre(), &target);

    // Nothing has been refused so far, so the message below can come only from copying a raster
    // map.
    EXPECT_TRUE(messages.empty());
    SavedSheet();
    Run(CMD_Copy, nullptr, &Show<TMapa>(File("sheet.imp")));
    EXPECT_THAT(messages, testing::ElementsAre("Cannot copy this element"));
}

TEST_F(MovedData, OfAHyperMapGoesBackStepByStep) {
    SavedSheet();
    // They are opened in reverse, because the display order puts the last one opened in front: the
    // first state reads "a b c".
    for (const char* name : {"c.imp", "b.imp", "a.imp"}) {
        std::filesystem::copy(docs / "sheet.imp", docs / name);
        Show<TMapa>(File(name));
    }
    TMapa &a = *document->Mapas().Busca_Mapa(File("a.imp")),
          &b = *document->Mapas().Busca_Mapa(File("b.imp")),
          &c = *document->Mapas().Busca_Mapa(File("c.imp"));
    Run(CMD_NewHyperMap);
    TCjtoCharts& maps = document->Mapas();
    // The new map is taken from the end of the display order.
    TMapa& atlas = *maps.DisplayOrder().back();
    // Writes a map as the first letter of its file name, followed by its layers, each with a plus
    // sign and by the same rule. A map N with the layers b and c becomes "N+b+c".
    const std::function<std::string(TElementoGPS&)> names = [&](TElementoGPS& map) {
        VectorP<TElementoGPS> layers(4, 4, false);
        map.ObtenHijos_Adv(layers, nullptr);
        std::string text(1, map.nombre.nom_fitx_ext().c_str()[0]);
        for (TElementoGPS& layer : layers) text += "+" + names(layer);
        return text;
    };
    const auto shown = [&] {
        std::string text;
        for (TMapa* map : maps.DisplayOrder()) text += names(*map) + " ";
        return text;
    };
    const std::vector<std::function<void()>> steps = {
        [&] { Drag(b, atlas, false); },
        [&] { Drag(c, atlas, false); },
        [&] { Drag(a, atlas, false); },
        [&] { tree_->frame->Desplaza_Orden_hijo2(atlas, b, 1); },
        [&] { view->Elimina_Objeto(a, false, false); },
    };
    std::vector<std::string> states;
    // The state is noted before each step, so the last one in the list is from before the removal,
    // and what comes after it isn't listed.
    for (const auto& step : steps) states.push_back(shown()), step();
    EXPECT_THAT(states, testing::ElementsAre("a b c N ", "a N+b c ", "a N+b+c ", "N+b+c+a ", "N+c+b+a "));
    // Each undo must lead to exactly the state before the step it takes back, from the last step
    // to the first.
    for (; !states.empty(); states.pop_back()) {
        Run(CMD_Undo);
        EXPECT_EQ(shown(), states.back());
    }
    EXPECT_FALSE(a.Modificado() || b.Modificado());
}

// The waypoint at 45 lies on the start of the track, the one at 47 a degree beyond its end. The
// first joins the track, and the other stays behind in a set of its own.
TEST_F(MovedData, StaysASetWhereItLiesTooFarFromTheTrack) {
    const std::string walk = "<trk><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk>";
    PutFile(docs / "set.gpx", "<gpx><wpt lat='45' lon='7'/><wpt lat='47' lon='7'/>" + walk + walk + "</gpx>");
    // The parts are sorted by type. A later part of the same type replaces the former, so of the
    // two tracks the last one is kept.
    std::map<TTipoObjetoGPS, TElementoGPS*> parts;
    for (TElementoGPS* part : Children(Show<TElementoGPS>(File("set.gpx")))) parts[part->Tipo()] = part;
    Cut(*parts[OBJ_WaypointFile]);
    Paste(*parts[OBJ_Track]);
    EXPECT_EQ(static_cast<TVolGPS*>(parts[OBJ_Track])->Numero(), 2);
    ASSERT_EQ(document->Balizas().Numero(), 1);
    EXPECT_EQ(document->Balizas()[0].Numero(), 1);
}

// Unlike a cut set, waypoints that are marked one by one don't get a new file when they find no
// place on the track.
TEST_F(MovedData, IsNotPutElsewhereWhenItLiesTooFarFromTheTrack) {
    PutFile(docs / "camps.gpx",
            "<gpx><wpt lat='45' lon='7'><name>Hut</name></wpt><wpt lat='47' lon='7'/></gpx>");
    PutFile(docs / "walk.gpx",
            "<gpx><trk><trkseg><trkpt lat='45' lon='7'/><trkpt lat='46' lon='7'/></trkseg></trk></gpx>");
    auto& camps = Show<TBalizas>(File("camps.gpx"));
    auto& track = Show<TVolGPS>(File("walk.gpx"));
    for (TBaliza& camp : camps) document->selection.elems.Anyade(&camp);
    Run(CMD_Copy, nullptr, &document->selection);
    // The near waypoint goes onto the first point of the track and the far one is refused, which
    // gives the first message.
    Paste(track);
    EXPECT_STREQ(track.RetoraBalizaPunto(0)->nombre, "Hut");  // the near one
    EXPECT_EQ(camps.Numero(), 2);
    Cut(camps[1]);
    Paste(track);
    EXPECT_EQ(camps.Numero(), 2);  // it is back
    // Still only the file of the camps: the refused waypoint hasn't made another one.
    EXPECT_EQ(document->Balizas().Numero(), 1);
    const auto told = testing::HasSubstr("no free point");
    // One message is from the copy and one from the cut.
    EXPECT_THAT(messages, testing::ElementsAre(told, told));
}

// Follows what a command means when part of a line is selected: one point, the stretch between two
// marks, or the whole element if neither applies to it.
TEST_F(MovedData, IsThePartThatIsSelectedOrMarked) {
    PutFile(docs / "way.gpx",
            "<gpx><rte><rtept lat='45' lon='7'><name>a</name></rtept><rtept lat='46' lon='7'><name>b</name>"
            "</rtept><rtept lat='47' lon='7'><name>c</name></rtept></rte></gpx>");
    auto& route = Show<TRuta>(File("way.gpx"));
    const auto names = [&] {
        std::string all;
        for (const TBaliza& waypoint : route) all += waypoint.nombre.c_str();
        return all;
    };
    Run(CMD_EditRoute, nullptr, &route);
    // With point 0 selected, Cut takes only the first waypoint and not the route.
    view->SetObjetoSeleccionado(&route, 0, true);
    Cut(route);
    EXPECT_EQ(names(), "bc");
    Paste(route);  // behind the one that is selected now
    EXPECT_EQ(names(), "bac");
    // The last waypoint is selected, so after the cut it has to return to the end and not behind
    // the first.
    view->SetObjetoSeleccionado(&route, 2, true);
    Cut(route);
    Paste(route);  // where it was
    EXPECT_EQ(names(), "bac");
    for (const char* rest : {"ba", "b"}) {  // each time the last
        Run(CMD_Delete, nullptr, &route);
        view->Tool<Removals>().Finish();
        EXPECT_EQ(names(), rest);
    }
    tree_->Datos_Modificados(nullptr, {});
    // The tree selects the whole route, but in the view a point of it remains selected. The
    // context menu of the row has to clear that, as the last check here shows.
    tree_->Set_Seleccionado(route, -1);
    EXPECT_EQ(view->selectedPart, 0);
    Config->General.Use_Context_Menus = false;  // nobody would close it
    tree_->OnContextMenu({});                   // of its row: all of it is meant
    EXPECT_EQ(view->selectedPart, -1);
    view->Aborta();

    std::string points;
    for (const char* latitude : {"45", "45.1", "45.2", "45.3", "45.4"})
        points += std::string("<trkpt lat='") + latitude + "' lon='7'/>";
    PutFile(docs / "walk.gpx", "<gpx><trk><trkseg>" + points + "</trkseg></trk></gpx>");
    auto& track = Show<TVolGPS>(File("walk.gpx"));
    // The marks are set at points 1 and 3 and both ends count, so the cut takes three of the five
    // points and leaves two.
    for (const auto& [point, mark] : {std::pair{1, CMD_SelectionBeginsHere}, {3, CMD_SelectionEndsHere}}) {
        view->SetObjetoSeleccionado(&track, point, true);
        Run(mark, nullptr, &track);
    }
    Cut(track);
    EXPECT_EQ(track.NumeroPuntos(), 2);
    // Pasted onto the list of tracks, the stretch becomes a track of its own.
    Paste(document->Tracks());
    ASSERT_EQ(document->Tracks().Numero(), 2);
    EXPECT_EQ(document->Tracks()[1].NumeroPuntos(), 3);

    Run(CMD_EditTrack, nullptr, &document->Tracks()[1]);
    // Two points of the track are marked in the editor, but then the route is selected. The cut
    // must take the route and leave the three points of the track alone.
    view->Tool<LineEditor>().lines->punto_ini_sel = 0;
    view->Tool<LineEditor>().lines->punto_fin_sel = 1;
    view->SetObjetoSeleccionado(&route, -1, true);  // it is meant now
    Cut(route);
    EXPECT_EQ(document->Rutas().Numero(), 0);
    EXPECT_EQ(document->Tracks()[1].NumeroPuntos(), 3);
}

// Adds shapefiles with a table of attributes. They are made and read back with ogr2ogr, so the
// checks don't depend on the program's own reader.
class MovedShapes : public MovedData {
protected:
    TCjtoPolilineasCoords& Put(const std::string& name, const char* rows) {
        // The stream is a temporary that closes at the end of this statement, so the rows are on
        // disk before ogr2ogr reads them.
        std::ofstream(docs / (name + ".csv")) << rows;
        // The WKT column becomes the geometry and is kept out of the table. The types of the other
        // columns are guessed from their values, so that a height becomes a number.
        Output(inFolder + "-overwrite " + name + ".shp " + name +
               ".csv -oo KEEP_GEOM_COLUMNS=NO -oo AUTODETECT_TYPE=YES -a_srs EPSG:4326 2>&1");
        return *Show<TMapa>(File(name + ".shp")).vectorMap->GetPolilineas();
    }
    // This is set when the fixture is constructed, which is before SetUp, so the base class must
    // have its folder by then.
    const std::string inFolder = "cd " + docs.string() + " && ogr2ogr ";
    // The name with an accent also shows whether the encoding of the text survives the move.
    const char* const kHut = "WKT,NAME,HEIGHT,KEEPER\nPOINT(2 41),Hut,2215.5,Zoë\n";
};

TEST_F(MovedShapes, GoIntoTheEditedMapWhenNothingIsSelected) {
    TBalizas& places = Show<TBalizas>(SavedWaypoints("places.wpt"));
    TCjtoPolilineasCoords& huts = Put("huts", kHut);
    Run(CMD_EditVectorMap);
    for (TElementoGPS* e : {static_cast<TElementoGPS*>(&huts[0]), static_cast<TElementoGPS*>(&places[0])}) {
        const int before = huts.Numero();
        Run(CMD_Copy, nullptr, e);
        // With the selection gone, only the map that is being edited can say where the paste
        // belongs.
        view->Tool<LineEditor>().Relieve_Deselecciona();
        WithWindows::Wait();
        // The command is run without an element; the helper Paste would name a target.
        view->Ejecuta_Comanda_ObjD(CMD_Paste);
        EXPECT_EQ(huts.Numero(), before + 1);
    }
}

// The columns of the target stand in another order, so values must find their places by name and
// not by position.
TEST_F(MovedShapes, HaveTheirRowInTheTable) {
    // The layer of the shape is dragged as a copy onto the first layer of the other map.
    const auto layerDragged = [this](TElementoGPS& e, TElementoGPS& target) {
        Drag(*static_cast<TPolilineaCoords&>(e).capa, FeaturesOf(&target)->capas.lista[0], true);
    };
    // The first three ways are both kinds of copying and the plain cut.
    std::vector<std::pair<const char*, Door>> doors(kDoors.begin(), kDoors.begin() + 3);
    doors.emplace_back("its layer dragged", layerDragged);
    doors.emplace_back("copied, and pasted where another shape is selected", [this](auto& e, auto& target) {
        Run(CMD_Copy, nullptr, &e), Paste((*FeaturesOf(&target))[0]);
    });
    for (const auto& [way, go] : doors) {
        SCOPED_TRACE(way);
        Start();
        TPolilineaCoords& hut = Put("from", kHut)[0];
        // The shape already there has no keeper, so "Zoë" can come only from the one that arrives.
        TCjtoPolilineasCoords& there = Put("to", "WKT,KEEPER,NAME,HEIGHT\nPOINT(3 41),,Inn,7\n");
        go(hut, *there.GetPadreTipo(OBJ_Map));
        // The table is printed from the file on disk, so the new row has to be there and not only
        // in memory.
        EXPECT_THAT(Output(inFolder + "-f CSV /vsistdout/ to.shp"), testing::HasSubstr("\nZoë,Hut,2215.5"));
    }
}

// The target has columns for the name and the height but none for the keeper, so only that value
// must be reported as lost.
TEST_F(MovedShapes, TellWhatTheOtherTableCantHold) {
    DString status;
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    Cut(Put("from", kHut)[0]);
    Paste(*Put("to", "WKT,NAME,HEIGHT\nPOINT(3 41),Inn,7\n").GetPadreTipo(OBJ_Map));
    EXPECT_THAT(status.c_str(), testing::HasSubstr("values of the shape: KEEPER Zoë."));
}

// Points can't go into a file of polygons. The drop is refused with a message, and the target
// keeps its one shape.
TEST_F(MovedShapes, DontGoIntoAFileOfAnotherKind) {
    TCjtoPolilineasCoords& plots = Put("plots", "WKT,NAME\n\"POLYGON((2 41,2 42,3 41,2 41))\",Plot\n");
    Drag(*Put("huts", kHut)[0].capa, *plots[0].capa, true);
    EXPECT_EQ(plots.Numero(), 1);
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("another kind of shapes")));
}

}  // namespace
