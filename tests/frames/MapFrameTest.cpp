/*
 * Drives a real map frame with its toolbar, overview, magnifier and panels by simulated mouse
 * moves, clicks and keys, and checks what happens to the view and the document. Input and painting
 * pass through the event loop, so tests wait for a state before they check it. Dialogs would block
 * the test; their answers are therefore prepared before the command that opens them. Hooks on the
 * toolbar and on the window of the view record commands or put panels in place of the main window.
 */
#include <fstream>

#include "charts/photos/TCjtoFotos.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "elements/fields/Fields.h"
#include "frames/WithMapFrame.h"
#include "frames/lists/TCFrame_Listas.h"
#include "frames/lists/TFrame_Lista_Elementos.h"
#include "frames/lists/TFrame_Listas.h"
#include "frames/map/MapCursors.h"
#include "frames/map/SelectionMenu.h"
#include "frames/map/TForm_Lupa.h"
#include "frames/map/TForm_Vista_Total.h"
#include "frames/map/TFrame_Transparencia.h"
#include "frames/properties/ElementEditing.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/toolbars/TFrame_Combo_Escala.h"
#include "frames/toolbars/TFrame_ToolBarVarno.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "tracks/TVolGPS.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/FileDialog.h"
#include "vcl/input/DragAndDrop.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/tools/Removals.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

using MapFrame = WithMapFrame;

TEST(MapCursors, EdgesHaveArrows) {
    constexpr int kWidth = 400, kHeight = 300;
    // The edge takes in 0 to 7 at the left and top: (8, 8) is outside it. At the right, 7 from the
    // width counts and 8 doesn't, so (392, 3) is plain up and (393, 7) a corner. At the bottom
    // even 9 from the height still counts. A point outside the window, as -1, has no arrow.
    const std::pair<TPointIG, MapCursor> cases[] = {
        {{3, kHeight - 5}, crCursorDownLeft}, {{kWidth - 8, 3}, crCursorUp},
        {{kWidth - 7, 7}, crCursorUpRight},   {{8, 8}, crCursorNone},
        {{100, kHeight - 9}, crCursorDown},   {{-1, 100}, crCursorNone}};
    for (const auto& [point, cursor] : cases)
        EXPECT_EQ(EdgeCursor(point, kWidth, kHeight), cursor) << point.x << " " << point.y;
    EXPECT_EQ(GetComandaPorCursor(crCursorDownLeft), 159);
    // A cursor that isn't an arrow stands for no command, which is told by -1.
    EXPECT_EQ(GetComandaPorCursor(crCursorZoom), -1);
}

TEST_F(MapFrame, ShippedButtonsHaveIconsAndStandOnce) {
    for (const TVectorComandas* viewBar : {&CjtoComandas_Botones2D, &CjtoComandas_Botones3D}) {
        // Starts anew for each view, since the bars of 2D and 3D are never shown together and may
        // share commands. Within one view a command must not stand twice over the four sets.
        std::set<int> seen;
        for (const TVectorComandas* set : std::initializer_list<const TVectorComandas*>{
                 &CjtoComandas_Botones, &CjtoComandas_MovingMap, &CjtoComandas_EditPolilineas, viewBar})
            for (const TItemComanda& item : *set) {
                // Separators may repeat, and the scale box is a control of its own without an
                // icon.
                if (item.id == CMD_Separator || item.id == CMD_ScaleBox) continue;
                EXPECT_TRUE(seen.insert(item.id).second) << item.id;
                EXPECT_GE(IDiconComanda(item.id), 0) << item.id;
            }
    }
}

TEST_F(MapFrame, AButtonRunsWhenItIsPressedAndReleased) {
    TFrame_ToolBarVarno& toolbar = *map->toolbar;
    std::vector<int> run;
    toolbar.onCommand = [&](int command, const char*) { run.push_back(command); };
    // Print is the one command that is disabled here; the test clicks on it to see that nothing
    // runs.
    toolbar.onState = [](int command, const char*) { return CommandState{command != CMD_Print}; };
    TVectorComandas set;
    // The buttons are 29 wide, so their middles lie at about 15, 44, 73 and 102 in this order.
    for (const int command : {CMD_SaveAll, CMD_Print, CMD_Exit, CMD_ZoomIn}) set.Anyade_Comanda(command);
    toolbar.Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &set, view.get());
    Wait();
    EXPECT_EQ(toolbar.GetSize().y, 29);

    // Pressed on the first button and released on the third: neither may run. The click at 44 hits
    // the disabled one. Two quick clicks on Exit must give two commands and not be swallowed as a
    // double click.
    Drag(*toolbar.PaintBox, {15, 14}, {73, 14});
    Click(*toolbar.PaintBox, 44, 14);
    EXPECT_THAT(run, testing::IsEmpty());
    Click(*toolbar.PaintBox, 73, 14);
    Click(*toolbar.PaintBox, 73, 14);
    EXPECT_THAT(run, testing::ElementsAre(CMD_Exit, CMD_Exit));
    Click(*toolbar.PaintBox, 102, 14);  // for a third of a second
    // Zooming repeats while the button is held, so one long press gives several commands.
    EXPECT_GT(std::ranges::count(run, CMD_ZoomIn), 1);

    toolbar.SetBarsVisible({true, true});
    // Two bars take 57, one less than twice the height of 29. With both hidden the toolbar takes
    // no room.
    EXPECT_EQ(toolbar.Thickness(), 57);
    toolbar.SetBarsVisible({false, false});
    EXPECT_EQ(toolbar.Thickness(), 0);
}

TEST_F(MapFrame, ANarrowToolbarTellsCommandsWithoutIconsApart) {
    TFrame_ToolBarVarno& toolbar = *map->toolbar;
    toolbar.onState = [](int, const char*) { return CommandState{}; };
    toolbar.SetVertical(true);
    TVectorComandas set;
    // Commands without an icon get three letters of their name. When these are taken, the number
    // replaces the last ones: counter 4 gets "Res", counter 5 "Re5" and counter 10 "R10". Print
    // has an icon and so no caption.
    for (const int command : {CMD_OnFootOnStreets, CMD_OnFootOffRoads, CMD_OnFoot, CMD_ResetCounter4,
                              CMD_ResetCounter5, CMD_ResetCounter10, CMD_Print})
        set.Anyade_Comanda(command);
    toolbar.Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &set, view.get());
    std::vector<std::string> captions;
    for (const auto& button : toolbar.bars.Get(0).buttons) captions.push_back(button->caption.c_str());
    EXPECT_THAT(captions, testing::ElementsAre("Str", "Roa", "Onf", "Res", "Re5", "R10", ""));
}

TEST_F(MapFrame, AShortToolbarHasAMenuForTheRest) {
    TFrame_ToolBarVarno& toolbar = *map->toolbar;
    std::vector<int> run;
    toolbar.onCommand = [&](int command, const char*) { run.push_back(command); };
    toolbar.onState = [](int, const char*) { return CommandState{}; };
    TVectorComandas set;
    for (int i = 0; i < 50; i++) set.Anyade_Comanda(CMD_SaveAll);
    for (const int command : {CMD_Separator, CMD_Print, CMD_Exit}) set.Anyade_Comanda(command);
    toolbar.Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &set, view.get());
    const TToolBarZKV& bar = toolbar.bars.Get(0);
    int end = 0;  // the panel may still be laid out
    // The width is read again at each try, because the layout may still change it; the button for
    // the rest has to end exactly at the right edge.
    EXPECT_TRUE(WaitUntil([&] { return bar.more.right == (end = toolbar.PaintBox->GetSize().x); }));
    EXPECT_TRUE(bar.buttons[0]->fits);
    // The place near the edge belongs to the menu button, so no command button may be found there,
    // though one would lie there if the bar were long enough.
    EXPECT_EQ(bar.BuscaToolXY({end - 5, 14}), -1);

    // The open menu holds up the code after the click, so the keys are queued from the event that
    // opens it. Up goes from no choice to the last entry, which is Exit, and Return runs it.
    const auto chooseLast = [](wxMenuEvent&) {
        Later([] {
            for (const int key : {WXK_UP, WXK_RETURN}) wxUIActionSimulator().Char(key), Wait();
        });
    };
    wxTheApp->Bind(wxEVT_MENU_OPEN, chooseLast);
    Click(*toolbar.PaintBox, end - 5, 14);
    // Unbind recognises the handler by the same object that was bound, which is why it's kept in a
    // variable.
    wxTheApp->Unbind(wxEVT_MENU_OPEN, chooseLast);
    EXPECT_THAT(run, testing::ElementsAre(CMD_Exit));

    TVectorComandas few;
    few.Anyade_Comanda(CMD_Print);
    toolbar.Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &few, view.get());
    // With a single button everything fits again and the menu button shrinks to nothing.
    EXPECT_TRUE(WaitUntil([&] { return bar.more.Ancho() == 0; }));
}

TEST_F(MapFrame, TheToolbarIsPaintedOnlyWhenItChanges) {
    OpenTrack();
    map->Actu_Checks_Global_Frame();
    MoveTo(*map->toolbar->PaintBox, 8, 14);
    Wait();
    // Counted once the pointer rests on the first button. Moving from 8 to 18 stays on it, and
    // updating the states changes nothing, so no paint may follow. At 44 the highlight moves to
    // the second button: exactly one paint of the toolbar and none of the map.
    const int paints = map->toolbar->paints;
    const double mapPainted = view->Tool<ViewPainter>().lastPaintEnd;
    MoveTo(*map->toolbar->PaintBox, 18, 14);
    map->Actu_Checks_Global_Frame();
    Wait();
    EXPECT_EQ(map->toolbar->paints, paints);
    MoveTo(*map->toolbar->PaintBox, 44, 14);
    EXPECT_EQ(map->toolbar->paints, paints + 1);
    EXPECT_EQ(view->Tool<ViewPainter>().lastPaintEnd, mapPainted);
}

TEST_F(MapFrame, TheScaleBoxShowsAndTakesScales) {
    auto& box = *new TFrame_Combo_Escala(map->toolbar->PaintBox, map->toolbar->bars);
    std::vector<float> chosen;
    box.onChange = [&](float scale) { chosen.push_back(scale); };
    // The label is the scale as a percentage of the reference: 0.1234 of 1 gives "12%", and 2.5 of
    // 2.5 gives "100%". Without a reference, at 0, it stays empty. The last line leaves 2.5 as the
    // reference for the entries typed below.
    for (const auto& [scale, reference, label] :
         {std::tuple{0.5, 1.0, "50%"}, {0.1234, 1, "12%"}, {1, 0, ""}, {2.5, 2.5, "100%"}}) {
        box.Set_Escala(scale, reference, "Alps");
        EXPECT_STREQ(box.LabelComboEscala, label);
    }
    EXPECT_THAT(box.hint.c_str(), testing::HasSubstr("100% of Alps"));
    box.MenuClick(6);
    // Zero, a negative number and a word are refused in both dialogs. "2" as a percentage of 2.5
    // gives 0.05, and as metres per pixel 1/2 = 0.5. The 10 at the front comes from the menu
    // entry.
    for (const char* typed : {"0", "-5", "much", "2"})
        for (const auto ask :
             {&TFrame_Combo_Escala::SelectEscalaPorcClick, &TFrame_Combo_Escala::SelectEscalaMxPClick}) {
            // Prepared before the dialog is opened, since the call below returns only when it's
            // closed.
            InForm<TForm_InputDialog>(
                [=](auto& form) { form.EditRespuesta->Text = typed, Press(form, "BotOk"); });
            (box.*ask)();
        }
    EXPECT_THAT(chosen, testing::ElementsAre(10, 0.05f, 0.5));
}

TEST_F(MapFrame, ATrackThatIsRenamedWithinItsFileTakesItsNameAlong) {
    const std::string name = folder + "days.gpx",
                      point = "<trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    std::ofstream(name) << "<gpx version='1.1'><trk><name>Day 1</name>" + point + "<trk><name>Day 2</name>" +
                               point + "</gpx>";
    TElementoGPS* const days = view->Abre_Archivo(name.c_str());
    ASSERT_TRUE(days && days->Numero() == 2);
    // The dialog answers with the new name of the first of two tracks in the file. Saved alone to
    // another file, this track has to write "Pass" and not the name it was read with.
    InForm<TForm_InputDialog>([](auto& form) { form.EditRespuesta->Text = "Pass", Press(form, "BotOk"); });
    view->Ejecuta_Comanda_Obj(CMD_Rename, days->ElemN(0));
    DString error;
    ASSERT_TRUE(days->ElemN(0)->GravateComo((folder + "own.gpx").c_str(), error, nullptr, nullptr));
    EXPECT_THAT((std::stringstream() << std::ifstream(folder + "own.gpx").rdbuf()).str(),
                testing::HasSubstr("<name>Pass<"));
}

TEST_F(MapFrame, AnEdgePansAndKeepsTheTool) {
    OpenTrack();
    // A tool that uses clicks itself is active. The click at x = 3 lies on the edge, so it has to
    // pan and must not begin a zoom window.
    view->Ejecuta_Comanda(CMD_ZoomToWindow);
    const double before = view->idc.target.x;
    Click(*map->PaintBoxGPS, 3, 300);
    EXPECT_LT(view->idc.target.x, before);
    EXPECT_EQ(view->idc.default_mode, TZoomScrolls::ZOOM);
    const double stopped = view->idc.target.x;
    // Panning goes on while the button is down. After the release the view has to stand still.
    Wait(150);
    EXPECT_EQ(view->idc.target.x, stopped);
}

TEST_F(MapFrame, TheTabKeyStopsOnlyWhereItShows) {
    Click(*map->PaintBoxGPS, 200, 200);
    wxUIActionSimulator().Char(WXK_TAB);
    Wait(200);
    // The cast also gives null when no window has the focus; what is excluded is a focus on a bare
    // panel, where nobody would see it.
    EXPECT_FALSE(dynamic_cast<TPanel*>(wxWindow::FindFocus()));
}

TEST_F(MapFrame, TheTabKeyLeadsToTheMapAndAwayFromIt) {
    auto* const field = new wxTextCtrl(window, wxID_ANY);
    field->SetFocus();
    Wait(200);
    // The field has the focus at first, so Tab leads to the map, then away from it, and then back.
    for (const bool onMap : {true, false, true}) {
        wxUIActionSimulator().Char(WXK_TAB);
        EXPECT_TRUE(WaitUntil([&] { return map->PaintBoxGPS->HasFocus() == onMap; }));
    }
}

TEST_F(MapFrame, TheOverviewMovesTheViewWithoutANewPicture) {
    OpenTrack();
    view->idc.ZoomProp(0.2f, nullptr, false);
    for (const bool docked : {false, true}) {
        Config->Vistas.Dock_Miniature = docked;
        // Far beyond the screen, as a setting from a larger desktop might be. The overview has to
        // be brought back into sight.
        Config->Vistas.Pos_X_Mapa_Miniatura = 90000;
        view->Ejecuta_Comanda(CMD_OverviewMap);
        Wait(500);
        const TPaintBox& box = *map->Overview()->PaintBoxTotal;
        EXPECT_TRUE(wxRect(wxGetDisplaySize()).Contains(box.GetScreenRect()));
        TDibIG& picture = view->Tool<ViewPainter>().miniature;
        // The picture is wiped, so that a new one would show in its pixels. Dragging in the
        // overview must move the view and leave the wiped picture as it is.
        picture.SetAllBytes8(0);
        const double before = view->idc.target.y;
        // The docked overview is dragged downwards and the floating one upwards, so the target has
        // to fall in the first case and not in the second.
        Drag(box, {20, 100}, {30, docked ? 140 : 20});
        EXPECT_EQ(view->idc.target.y < before, docked);
        EXPECT_EQ(picture.GetPixel(1, 1).Green(), 0);
        // These commands change how the map looks, so the overview does need a new picture here.
        // The second call of each switches it off again.
        for (const int look : {CMD_ShowAllPointsOfGrid, CMD_HillShading}) {  // in the overview as in the view
            picture.SetAllBytes8(0);
            view->Ejecuta_Comanda(look);
            Wait(200);
            EXPECT_NE(picture.GetPixel(1, 1).Green(), 0) << look;
            view->Ejecuta_Comanda(look);
        }
        view->Ejecuta_Comanda(CMD_OverviewMap);
        EXPECT_FALSE(box.IsShownOnScreen());
    }
    Config->Vistas.Dock_Miniature = false;
    // The command toggles: the first call docks the overview and opens it, the second closes it.
    for (const bool shown : {true, false}) {  // docking shows it, too
        view->Ejecuta_Comanda(CMD_OverviewInCorner);
        EXPECT_EQ(map->Overview()->Active(), shown);
    }
}

TEST_F(MapFrame, TheOverviewShowsMoreThanTheView) {
    auto* const world = dynamic_cast<TMapa*>(
        view->Abre_Archivo(BUILD_DATA "/maps/World.mpvf", nullptr, "/nothread", OPEN_ZoomToAll));
    ASSERT_TRUE(world);
    world->backdrop = true;
    OpenTrack();
    view->Ejecuta_Comanda(CMD_OverviewMap);
    MoveTo(*map->PaintBoxGPS, 50, 50);
    const IDC_VarnoGPS& camera = view->idc;
    // The scale is read anew in each round and divided by three, so the second place is seen at a
    // ninth of the first scale. The overview has to follow both the jump and the zoom.
    for (const TPuntoCoord& place : {camera.GetCoordCenter(), TPuntoCoord(TPuntoGrados(3, 42))}) {
        view->idc.Posiciona_Centro_y_Escala(place, float(camera.Escala() / 3));
        view->Repaint();
        Wait(500);
        // The new picture is made apart from the view; checking its context earlier could meet the
        // old one.
        EXPECT_TRUE(WaitUntil([&] { return !view->Tool<ViewPainter>().miniatureOld; }));
        const TRectIG seen = camera.GetClientRect();
        for (const TPointIG& corner : {TPointIG(seen.left, seen.top), TPointIG(seen.right, seen.bottom)}) {
            const ViewPainter& painter = view->Tool<ViewPainter>();
            TPuntoCoord there;
            TPointIG pixel;
            // Each corner goes from the pixel of the view to the place on earth and from there to
            // the pixel of the overview. Both must lie within the overview's rectangle, so the
            // whole view is contained.
            ASSERT_TRUE(camera.cvar_inv(corner, there) && painter.miniatureContext->cvar(there, pixel));
            EXPECT_TRUE(painter.miniatureRect.Contains({pixel, pixel}));
        }
    }
}

TEST_F(MapFrame, TheMagnifierFollowsThePointerUntilItIsFrozen) {
    auto& track = static_cast<TVolGPS&>(OpenTrack());
    view->Ejecuta_Comanda(CMD_MagnifyingGlass);
    TPointIG onTrack;
    view->idc.cvar(*track.CoordPtr(20), onTrack);
    // The pointer stands 30 pixels left of the track. The magnifier opens 10 to the right of and
    // 10 below the pointer, which is why its place is worked out from -20 and +10.
    MoveTo(*map->PaintBoxGPS, onTrack.x - 30, onTrack.y);
    TForm_Lupa& magnifier = *map->Magnifier();
    const wxPoint place = map->PaintBoxGPS->ClientToScreen(wxPoint(onTrack.x - 20, onTrack.y + 10));
    EXPECT_TRUE(WaitUntil([&] { return magnifier.GetPosition() == place; }));
    const int middle = magnifier.GetSize().x / 2;
    // At twice the size, the 30 pixels to the track become 60 from the middle. The colour there
    // has to differ from that at 30, which is background.
    EXPECT_TRUE(WaitUntil(
        [&] { return !(Color(magnifier, middle + 60, middle) == Color(magnifier, middle + 30, middle)); }));

    magnifier.PointerLeft();  // on its way to the menu
    view->Ejecuta_Comanda(CMD_MagnifyingGlass, false, "2");
    EXPECT_TRUE(magnifier.IsShown());
    MoveTo(*map->PaintBoxGPS, 50, 50);
    // Waits until the view has noticed the move. Otherwise the magnifier might stand still merely
    // because the event hadn't arrived.
    EXPECT_TRUE(WaitUntil([&] { return view->Tool<ViewMouse>().mouse == TPointIG(50, 50); }));
    EXPECT_EQ(magnifier.GetPosition(), place);
}

TEST_F(MapFrame, WhatABandSelectsIsDeletedAndComesBack) {
    auto& track = static_cast<TVolGPS&>(OpenTrack());
    TBalizas& waypoints = *document->Balizas().BalizasUserC();
    // Three waypoints lie on points 10 to 19, which the band will cover, and the one at 30 lies
    // outside. The second gets a zoom level at which it isn't visible.
    for (const int point : {12, 13, 14, 30}) waypoints.NuevaBalizaDefault(view->idc, *track.CoordPtr(point));
    waypoints[1].NivZoom.Set(0.1F);  // isn't seen from here, and stays
    TPointIG from, to;
    view->idc.cvar(*track.CoordPtr(10), from);
    view->idc.cvar(*track.CoordPtr(19), to);
    TRectIG band(from, to);
    band.Inflate(3, 3);
    // Selects with the band, makes sure that the menu offers the action, runs it, and then empties
    // the selection as closing the menu does. Each action therefore starts from a fresh selection.
    const auto choose = [&](void (SelectionMenu::*action)()) {
        view->Selecciona_Rect(band);
        SelectionMenu menu(*view, band);
        EXPECT_TRUE(std::ranges::count(menu.Items(), action, &SelectionMenu::Item::action));
        (menu.*action)();
        menu.PostVaciaObjsSelect();
        EXPECT_EQ(document->selection.Numero(), 0);
    };

    choose(&SelectionMenu::PupupSelectCrearSubtrackClick);
    EXPECT_NEAR(view->Tool<TIntervalSubtrack>().end_distance, track.Distancia_Total_Hasta(19), 0.1);
    choose(&SelectionMenu::PupupSelectEliminarPuntosClick);
    // The band holds points 10 to 19, ten of the 41.
    EXPECT_EQ(track.NumeroPuntos(), 31);
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(track.NumeroPuntos(), 41);
    choose(&SelectionMenu::PopupSelectEliminarWaypointsClick);
    // Waypoints are removed with a delay, and Finish carries it out now. The two visible ones in
    // the band go; the hidden one at 13 and the one at 30 remain.
    view->Tool<Removals>().Finish();
    EXPECT_EQ(waypoints.Numero(), 2);
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(waypoints.Numero(), 4);
}

TEST_F(MapFrame, WaypointsThatABandSelectsKeepTheirLinksWhereTheyAreSaved) {
    auto& track = static_cast<TVolGPS&>(OpenTrack());
    TBalizas& waypoints = *document->Balizas().BalizasUserC();
    waypoints.nombre = (folder + "own/huts.gpx").c_str();
    waypoints.NuevaBalizaDefault(view->idc, *track.CoordPtr(12));
    // The link is relative to the folder of its own file, "own". Saved one folder higher, it has
    // to become "own/hut.jpg" to lead to the same picture.
    waypoints[0].SetSubString(TBaliza::Url, "hut.jpg");
    const TStringNomFitx file = (folder + "marked.gpx").c_str();
    FileDialog::Answer = [&](FileDialog& dialog) { return dialog.names.Anyade(file), true; };
    TPointIG place;
    view->idc.cvar(*track.CoordPtr(12), place);
    TRectIG band(place, place);
    band.Inflate(3, 3);
    view->Selecciona_Rect(band);
    SelectionMenu(*view, band).PopupSelectGuardarCjtoBalizasClick();
    // The answer is shared by all file dialogs and refers to a local variable, so it's taken away
    // before the test ends.
    FileDialog::Answer = nullptr;

    TBalizas marked;
    DString error;
    ASSERT_TRUE(marked.LeeEx(file, error, nullptr, false, nullptr)) << error.c_str();
    EXPECT_STREQ(marked[0].GetURL(), "own/hut.jpg");
}

TEST_F(MapFrame, ADropPlacesAPhotoAndAsksBeforeItMovesWhatHasAPosition) {
    auto& track = static_cast<TVolGPS&>(OpenTrack());
    TBalizas& waypoints = *document->Balizas().BalizasUserC();
    waypoints.NuevaBalizaDefault(view->idc, *track.CoordPtr(12));
    auto* const photo = new TFoto(nullptr);
    TCjtoFotos::Of(*document).Anyade_Suelta(*photo);
    const TPuntoCoord bench = waypoints[0].Coord, there = *track.CoordPtr(30);
    // Plays a drop at point 30 of the track. The position is handed over in screen coordinates,
    // and the dragged element is set just for the duration of the drop.
    const auto drop = [&](TElementoGPS& e, int answer) {
        TPointIG pixel;
        view->idc.cvar(there, pixel);
        const TPointIG mouse = map->PaintBoxGPS->ClientToScreenV(pixel);
        TDragDropDataZKV drag;
        drag.X = mouse.x, drag.Y = mouse.y, drag.source = map->PaintBoxGPS;
        DraggedElement = &e;
        messageAnswer = answer;
        EXPECT_TRUE(map->DropFiles(drag));
        DraggedElement = {};
        Wait();
    };

    // The photo has no position yet, so it's placed without a question, and the prepared "no"
    // isn't used. Dropped again, both it and the waypoint have one: that gives two questions, and
    // "no" leaves the waypoint at its bench.
    drop(*photo, wxID_NO);
    EXPECT_TRUE(photo->Tiene_Coordenadas());
    EXPECT_EQ(messages.size(), 0u);
    for (TElementoGPS* e : {static_cast<TElementoGPS*>(photo), static_cast<TElementoGPS*>(&waypoints[0])})
        drop(*e, wxID_NO);
    EXPECT_EQ(messages.size(), 2u);
    EXPECT_EQ(waypoints[0].Coord, bench);
    drop(waypoints[0], wxID_YES);
    // The drop is accurate to a pixel of the map, not to the exact coordinate, hence the tolerance
    // of 50.
    EXPECT_LT(Distancia(waypoints[0].Coord, there), 50);
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(waypoints[0].Coord, bench);
}

TEST_F(MapFrame, TheTransparencyPanelGoesWithItsMap) {
    OpenTrack();
    TMapa& sheet = *document->Mapas().ElemN(0);
    sheet.opacity = TMapa::kMultiply;
    TCFrame_Transparencia::EvMuestraFrameTransparencias(*panels, *view);
    TFrame_Transparencia& frame = *panels->Find<TCFrame_Transparencia>()->frame;
    EXPECT_TRUE(frame.CheckBoxMult->Checked);
    Press(frame, "CheckBoxMult");
    EXPECT_EQ(sheet.opacity, TMapa::kOpaque);
    // Setting the position and reporting the change are two steps here. The full 255 is stored as
    // 254.
    frame.TrackBarTranspTrack->Position = 255;
    frame.TrackBarTranspTrack->DoEvent(eOnChange);
    EXPECT_EQ(Config->Tracks.TrackTransparency2, 254);

    // The panel belongs to the map and has to close with it. After this line neither the map nor
    // the frame may be used.
    view->Elimina_Objeto(sheet);
    EXPECT_TRUE(WaitUntil([&] { return !panels->Find<TCFrame_Transparencia>(); }));
}

TEST_F(MapFrame, ThePropertiesOfTheSelectionComeBackAfterThoseOfATool) {
    TElementoGPS& track = OpenTrack();
    auto* const properties = new TCFrame_Propiedades;
    properties->Init(view->GetObjetoSeleccionado(), view.get(), false);
    panels->Muestra_Frame(properties, CMD_Properties);
    // Takes the place of the main window: whatever the view wants to show goes to this one panel.
    view->Window().onMuestraProps = [&](TElementoGPS* e, bool, int) { return properties->ReInit(e), true; };
    // The same command starts and ends measuring. While it runs the panel shows what the tool
    // measures; at the end it has to return to the selected track.
    view->Ejecuta_Comanda_ObjD(CMD_Measure);
    EXPECT_NE(properties->elemento, &track);
    view->Ejecuta_Comanda_ObjD(CMD_Measure);
    EXPECT_EQ(properties->elemento, &track);
    view->Elimina_Objeto(track, false, false);
    // The removal is completed here; the panel must not hold on to a deleted track.
    view->Tool<Removals>().Finish();
    EXPECT_EQ(properties->elemento, nullptr);
}

TEST_F(MapFrame, AListTakesTheWebPageOnlyWhileItIsWorkedIn) {
    TCFrame_Listas* const list = TCFrame_Listas::ShowList(*panels, *view, OpenTrack());
    ASSERT_TRUE(list);
    // A state of zero or more means that the panel takes the command, a negative one that it
    // leaves it to others. This has to follow the focus, so the list gives the command up once the
    // map is clicked into.
    EXPECT_TRUE(WaitUntil([&] { return panels->GetCommandState(CMD_SaveAsWebPage, "") >= 0; }));
    map->PaintBoxGPS->Window()->SetFocus();
    EXPECT_TRUE(WaitUntil([&] { return panels->GetCommandState(CMD_SaveAsWebPage, "") < 0; }));
}

TEST_F(MapFrame, AClickIntoAListThatEndsATypingChoosesTheRowThatWasSeen) {
    const TPuntoCoord place = dynamic_cast<TVolGPS&>(OpenTrack()).puntos[0].Coord;
    TBalizas& file = *document->Balizas().BalizasUserC();
    for (const char* name : {"A", "B", "C", "D"}) {
        auto waypoint = std::make_unique<TBaliza>(&file);
        waypoint->Coord = place, waypoint->nombre = name;
        file.Anyade(*waypoint.release());
    }
    TCFrame_Listas* const panel = TCFrame_Listas::ShowList(*panels, *view, file);
    ASSERT_TRUE(panel);
    TFrameListasDatos& list = panel->list;
    // Sorted by name, so a change of name can move rows. Row 1 is "B", the second waypoint of the
    // file.
    list.Click_Reordena_Items(list.Columns().Busca(CAMPO_WaypointName));
    TPaintBox& table = *panel->frame->table->PaintBoxTabla;
    ASSERT_TRUE(WaitUntil([&] { return !list.Work(100) && table.GetClientSize().y > 100; }));

    auto* const typed = new wxTextCtrl(window, wxID_ANY, "", {}, {50, 20});
    typed->SetFocus();
    ASSERT_TRUE(WaitUntil([&] { return typed->HasFocus(); }));
    // Runs in the middle of the click, when the text field loses the focus. "A" becomes "Z" and
    // sinks to the end, so that "C" would now be in row 1. The click still has to choose "B",
    // which stood there when the user aimed. Skip lets the toolkit finish its own handling of the
    // focus.
    typed->Bind(wxEVT_KILL_FOCUS, [&](wxFocusEvent& e) {
        file[0].SetSubString(TBaliza::Name, "Z");
        panel->Datos_Modificados(&file, {});
        e.Skip();
    });
    const TPointIG second = list.CellRect(0, 1).Centro();
    Click(*table.Window(), second.x, second.y);
    EXPECT_TRUE(WaitUntil([&] { return list.GetSelPtr() == &file[1]; }));
    typed->Destroy();
}

TEST_F(MapFrame, ANewRouteStaysWhenItsListIsClosedToSeeTheMap) {
    Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
    TCFrame_Listas* list = nullptr;
    // Catches the list that the view asks for when the route is begun, so that the test can close
    // it like a user.
    view->Window().onMuestraLista = [&](TElementoGPS* e, auto&&...) {
        return (list = TCFrame_Listas::ShowList(*panels, *view, *e)) != nullptr;
    };
    OpenTrack();  // a map to draw on
    const int routes = view->Datos().Rutas().Numero();
    view->Ejecuta_Comanda(CMD_NewRoute);
    ASSERT_TRUE(list);
    // Closing the list ends the editing, but not at once. Aborta afterwards must find nothing to
    // cancel, and the new route has to be there still.
    panels->Cierra_Frame_new(list);
    EXPECT_TRUE(WaitUntil([&] { return view->Estado() == VIEW_Normal; }));
    view->Aborta();
    EXPECT_EQ(view->Datos().Rutas().Numero(), routes + 1);
}

}  // namespace
