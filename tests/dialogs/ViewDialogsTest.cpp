/*
 * Runs commands of the map view against real forms and panels, then checks the document, the files
 * written to `folder` and the texts gathered in `messages`. One fixture joins a view, a document
 * and a manager of floating panels; a second builds on it with a blank scan and an open
 * calibration panel, plus helpers that click on the map and type coordinates as a user would.
 * Handlers for modal forms and file dialogs have to be set before the command that opens them. The
 * tests follow a calibration through saving, cancelling, undoing and a log-out, where the
 * calibrated place of a known pixel is the usual measure.
 */
#include <wx/frame.h>

#include <fstream>

#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/TForm_Guardar_Todo.h"
#include "dialogs/TForm_Importar_TXT.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "dialogs/coordinates/TForm_Proyectar_Waypoint.h"
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"
#include "dialogs/maps/TFrame_Calibrar_Inferior.h"
#include "dialogs/maps/TFrame_Calibrar_Punto.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "document/TPerfil.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/filetypes/TElemsIO.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "support/WithForms.h"
#include "tracks/TVolGPS.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/FileDialog.h"
#include "vcl/lists/Lists.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

// The dialogs and panels that work on the map view, opened by their commands.

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// The view and the document point at each other, and the view's callbacks use the frame manager,
// so SetUp and TearDown keep a strict order instead of leaving it to the members' destructors.
class ViewDialogs : public WithForms {
protected:
    struct View : TVisor_VarnoGPS {
        View() : TVisor_VarnoGPS(context) {}
        // ShutDown is called here, while `context` and `posted` still exist; by the time the base
        // destructor runs, both members are gone.
        ~View() override { ShutDown(); }
        // Queues the call instead of running it, and ignores the delay, so a test decides when
        // deferred work happens.
        void Post(std::function<void()> call, int) override { posted.push_back(std::move(call)); }
        IDC_VarnoGPS context;
        std::vector<std::function<void()>> posted;  // runs only where a test wants it
    };

    void SetUp() override {
        WithForms::SetUp();
        Config->General.View2DOpenGL = false;
        window = new wxFrame(nullptr, wxID_ANY, "View", {20, 20}, {1000, 700});
        frames.emplace(*window);
        window->Show();
        view.emplace();
        document.emplace(&*view);
        view->SetDatos(&*document);
        // The view gets its size by hand, 1000 by 600, because positions in the window are
        // computed from it by the click helpers.
        view->idc.width = 1000;
        view->idc.height = 600;
        // Panels that the view wants shown go to the frame manager, which is how Calibration finds
        // its panel again later.
        view->Window().onMuestraFrame = [this](TFrameFlotante* panel, int id) {
            return frames->Muestra_Frame(panel, id);
        };
        // Changes to the data are passed on to the open panels, so they can react as they would in
        // the running program.
        view->Window().onDatosModif = [this](TElementoGPS* e, EFlgaDatosModificados what) {
            frames->ForEach([&](TFrameFlotante& panel) { panel.Datos_Modificados(e, what); });
        };
    }
    void TearDown() override {
        FileDialog::Answer = nullptr;
        ElemsIO.SetCallbackMessageBox({});
        // The callbacks capture this fixture and use `frames`, so they are dropped before the
        // frame manager goes. The view follows, then the document it works on, and the wxFrame
        // under the panels comes last.
        view->Window() = {};
        frames.reset();
        view.reset();
        document.reset();
        delete window;
        WithForms::TearDown();
    }

    wxFrame* window = nullptr;
    std::optional<TGestorFormsPpal> frames;
    std::optional<View> view;
    std::optional<TDatos_VarnoGPS_PC> document;
};

// Moves a waypoint from `a` to `b`, then saves `a` but not `b`. Each file starts with two
// waypoints; if `a` were written as it stands after the cut, it would reopen with one and the
// moved waypoint would be in neither file. Hence both must reopen with 2.
TEST_F(ViewDialogs, AMovedWaypointStaysInItsListWhenOnlyThatIsSavedAtTheEnd) {
    const auto open = [this](const char* name) -> TBalizas& {
        EXPECT_TRUE(view->Abre_Archivo((folder + name).c_str()));
        return dynamic_cast<TBalizas&>(*view->Busca_Elemento_GPS_nom((folder + name).c_str()));
    };
    // Used when the files are asked about one by one: No for `b.gpx`, Yes for the rest. The pass
    // with `atOnce` gets the same split from the checklist of the form.
    ElemsIO.SetCallbackMessageBox(
        [](const char* text, const char*, int) { return strstr(text, "b.gpx") ? ANSWER_No : ANSWER_Yes; });
    for (const bool atOnce : {true, false}) {
        SCOPED_TRACE(atOnce);
        // Both files are written anew in each pass, so the second doesn't depend on what the first
        // saved.
        for (const char* name : {"a.gpx", "b.gpx"})
            std::ofstream(folder + name) << "<gpx><wpt lat='45' lon='7'/><wpt lat='46' lon='7'/></gpx>";
        TBalizas &a = open("a.gpx"), &b = open("b.gpx");
        view->Ejecuta_Comanda_Obj(CMD_Cut, &a[0]);
        view->Ejecuta_Comanda_Obj(CMD_Paste, &b);
        VectorP<TElementoGPS> files(2, 2, false);
        files.Anyade(&b), files.Anyade(&a);  // `a` is asked about first
        if (atOnce)
            InForm<TForm_Guardar_Todo>([](TForm_Guardar_Todo& form) {
                form.CheckListBoxArchivos->Checked[1] = false, Press(form, "BotSi");
            });
        // Two ways to close: all files at once through the form, or the given files in their order
        // through single questions.
        EXPECT_TRUE(atOnce ? view->Clear_All_b(false) : view->CloseFiles(files));
        for (const char* name : {"a.gpx", "b.gpx"}) EXPECT_EQ(open(name).Numero(), 2) << name;
        EXPECT_TRUE(view->Clear_All_b(false));
    }
}

// The list holds hut and inn, and the track accepts just one of them. Inn has the same position as
// the first track point, hut lies a degree further north. The refused hut must return to its list
// and be named in the message, while inn must not be mentioned.
TEST_F(ViewDialogs, WhatIsCutButRefusedWhereItIsPastedIsBackInItsList) {
    std::ofstream(folder + "places.gpx") << "<gpx><wpt lat='46' lon='7'><name>hut</name></wpt>"
                                            "<wpt lat='45' lon='7'><name>inn</name></wpt></gpx>";
    std::ofstream(folder + "walk.gpx") << "<gpx><trk><trkseg><trkpt lat='45' lon='7'/>"
                                          "<trkpt lat='45.01' lon='7'/></trkseg></trk></gpx>";
    for (const char* name : {"places.gpx", "walk.gpx"})
        ASSERT_TRUE(view->Abre_Archivo((folder + name).c_str()));
    auto& places = dynamic_cast<TBalizas&>(*view->Busca_Elemento_GPS_nom((folder + "places.gpx").c_str()));
    DString told;
    // The comma keeps the text for the checks below and still returns the answer.
    ElemsIO.SetCallbackMessageBox([&](const char* text, const char*, int) { return told = text, ANSWER_Ok; });
    for (const int i : {0, 1}) document->selection.elems.Anyade(&places[i]);
    view->Ejecuta_Comanda_Obj(CMD_Cut, &document->selection);
    // The first paste puts hut back, so the count goes from 0 to 1 and undoing it gives 0. It is
    // then pasted again, and the second pass pastes once more with hut already in place, so
    // undoing that paste leaves the count at 1.
    for (const int hadToGoBack : {1, 0}) {  // once it is there it doesn't
        SCOPED_TRACE(hadToGoBack);
        view->Ejecuta_Comanda_Obj(CMD_Paste, &document->Tracks()[0]);
        ASSERT_EQ(places.Numero(), 1);
        EXPECT_STREQ(places[0].nombre, "hut");
        EXPECT_TRUE(told.strstr("hut: ") >= 0 && told.strstr("inn") < 0) << told.c_str();
        view->Ejecuta_Comanda(CMD_Undo);
        EXPECT_EQ(places.Numero(), 1 - hadToGoBack);
        if (hadToGoBack) view->Ejecuta_Comanda_Obj(CMD_Paste, &document->Tracks()[0]);
    }
    // Two steps are left on the undo stack: the repeated paste, which takes hut out again, and the
    // cut, which restores both waypoints.
    view->Ejecuta_Comanda(CMD_Undo);
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_EQ(places.Numero(), 2);
    // One's own list has it all on the disk, whatever becomes of the file that it is pasted into.
    places.Anyade().Coord = places[0].Coord;
    // With the one just added the list has three waypoints, and the file on disk still has two.
    // Reopening with 3 therefore shows that the addition was saved and that the cut didn't empty
    // the file.
    places.TeModifique(), places.bits.autoguardar = true;
    view->Ejecuta_Comanda_Obj(CMD_Cut, &places);
    view->Clear_All_b(false);
    ASSERT_TRUE(view->Abre_Archivo((folder + "places.gpx").c_str()));
    EXPECT_EQ(view->Busca_Elemento_GPS_nom((folder + "places.gpx").c_str())->Numero(), 3);
    view->Clear_All_b(false);
}

// A scan of UTM zone 31 at five metres a pixel.
class Calibration : public ViewDialogs {
protected:
    // Leaves the panel open on its first page with UTM zone 31 chosen. The ASSERT macros return
    // from this function alone, so a failure here ends the setup early.
    void SetUp() override {
        ViewDialogs::SetUp();
        TDibIGrasterizable scan;
        ASSERT_TRUE(scan.Crea(2000, 1600) && scan.SaveFile_BMP((folder + "scan.bmp").c_str()));
        // Answers each file dialog with the same name, so a calibration is saved as scan.IMP
        // beside the image.
        FileDialog::Answer = [this](FileDialog& dialog) {
            return dialog.names.Anyade(TStringNomFitx((folder + "scan.IMP").c_str())), true;
        };
        view->Ejecuta_Comanda(CMD_CalibrateImage, false, (folder + "scan.bmp").c_str());
        ASSERT_TRUE(Panel());
        ChooseUtm();
    }

    // The fields for the parameters are looked for after the projection is chosen, since they
    // depend on it. Each edit field directly on the options panel gets 31, which relies on the
    // zone being the one number UTM asks for.
    void ChooseUtm() {
        Choose(*Panel()->Frame().Frame_Proyecciones->ComboBoxProyecciones, "UTM");
        for (TControl& parameter : Panel()->Frame().Frame_Proyecciones->PanelOpcionesProys->ChildControls())
            if (auto* zone = dynamic_cast<TEdit*>(&parameter)) zone->Text = "31";
    }

    // Null once the panel has closed. Ask again after a step that may close or reopen it, and
    // don't keep the pointer.
    TCFrame_Calibrar_Inferior* Panel() { return frames->Find<TCFrame_Calibrar_Inferior>(); }
    void Button(const char* name) { Press(Panel()->Frame(), name), Wait(); }
    // Depends on the present position and zoom of the view, so the result is good only until the
    // view moves. It is rounded to whole window pixels, as a mouse position would be.
    TPointIG InWindow(const vector2D& pixel) {
        vector2D at;
        EXPECT_TRUE(Panel()->Map()->CVar_BMP_a_WIN(view->idc, pixel, at));
        return TPointIG(int(std::lround(at.x)), int(std::lround(at.y)));
    }
    void Click(const vector2D& pixel) {
        view->Tool<ViewMouse>().LButtonDown(InWindow(pixel));
        view->Tool<ViewMouse>().LButtonUp(InWindow(pixel));
    }
    // Types the true place of a scan pixel: pixel (200, 200) gives easting 431000 and northing
    // 4589000. Northing falls as y grows because rows count downwards. The field named for x or
    // latitude takes the easting here, as the point is in a grid system. Passing a pixel other
    // than the one clicked is how tests make a point wrong.
    void TypePlaceOf(const vector2D& pixel) {
        TFrame_Coordenadas& fields = *Panel()->ActivePoint()->Frame_Coordenadas;
        fields.Frame_Coordenada_X_o_lat->EditGr2->Text = DString() << int(430000 + 5 * pixel.x);
        fields.Frame_Coordenada_Y_o_lon->EditGr2->Text = DString() << int(4590000 - 5 * pixel.y);
    }
    // Goes to the next page, brings the pixel to the middle of the window so that the click lands
    // inside it, then types over whatever the click filled in.
    void AddPoint(const vector2D& pixel) {
        Button("BotSiguiente");
        view->idc.Panning_a_Punt_Central(InWindow(pixel));
        Click(pixel);
        TypePlaceOf(pixel);
    }
    // Goes through the whole panel: outline, three points, an empty last page, save. Call it
    // within ASSERT_NO_FATAL_FAILURE, because a failed ASSERT in here doesn't stop the calling
    // test.
    void CalibrateAndSave() {
        Button("BotSiguiente");
        Button("BotonStartMarcos");
        // The corners come in no order around the sheet, and its middle is clicked twice, each
        // time after two opposite corners. ExpectRight wants an outline of exactly four corners
        // from these six clicks.
        for (const vector2D& corner :
             {vector2D(100, 100), {1900, 1500}, {1000, 800}, {1900, 100}, {100, 1500}, {1000, 800}})
            Click(corner);
        view->ZoomDins(nullptr, false, 0.1f, 0);
        for (const vector2D& pixel : {vector2D(200, 200), {1800, 1400}, {1800, 200}}) AddPoint(pixel);
        ExpectWellLaidOut(Panel()->Frame());
        Picture(*Panel(), "Calibration");
        Button("BotSiguiente");  // to a page that stays empty
        // After zooming in, 100 scan pixels must still span more than 200 window pixels, even
        // though the last page has no point to show.
        EXPECT_GT(InWindow({100, 0}).x - InWindow({0, 0}).x, 200) << "the zoom is lost";
        Button("BotOk");
        // Emptying `messages` here lets later checks in a test count just their own.
        EXPECT_THAT(std::exchange(messages, {}), ElementsAre(HasSubstr("scan.IMP")));
        ASSERT_FALSE(Panel());
    }
    // The second point gets easting 445000 where its pixel would give 439000. Across, that is
    // 14000 metres over 1600 pixels, or 8.75 a pixel; down, it is 6000 over 1200, or 5. The
    // unequal scales make a difference between the map shown and the map reopened visible.
    void AddTwoPoints() {  // and a page that stays empty
        Button("BotSiguiente");
        for (const vector2D& pixel : {vector2D(200, 200), {1800, 1400}}) AddPoint(pixel);
        Panel()->ActivePoint()->Frame_Coordenadas->Frame_Coordenada_X_o_lat->EditGr2->Text = "445000";
        Button("BotSiguiente");
    }
    // The place has to be read before BotOk, while the panel still has its map. Pixel (1800, 200)
    // is neither of the two points but takes x from one and y from the other, so it tests how the
    // map is fitted between them.
    void ExpectToLieAsItsFileOpens() {
        TPuntoCoord shown, opened;
        ASSERT_TRUE(Panel()->Map()->bitmap_a_Coord({1800, 200}, shown));
        Button("BotOk");
        messages.clear();
        TMapa saved;
        DString error;
        ASSERT_TRUE(saved.Lee((folder + "scan.IMP").c_str(), error, nullptr)) << error.c_str();
        ASSERT_TRUE(saved.bitmap_a_Coord({1800, 200}, opened));
        EXPECT_LT(Distancia(shown, opened), 1);
    }
    // The middle pixel (1000, 800) works out as 430000 + 5 * 1000 and 4590000 - 5 * 800.
    // TPuntoGrados takes the longitude first. The counts also confirm that the three points and
    // the four corners of the outline are there.
    static void ExpectRight(TMapa& map) {
        TPuntoCoord middle;
        ASSERT_TRUE(map.bitmap_a_Coord({1000, 800}, middle));
        // cs2cs, of 435000 4586000
        EXPECT_LT(Distancia(middle, TPuntoCoord(TPuntoGrados(2.2221342, 41.4229303))), 3);
        EXPECT_EQ(map.points.Numero(), 3);
        EXPECT_TRUE(map.explicitZone && map.zonePixels.Numero() == 4);
    }
};

TEST_F(Calibration, AScanIsOutlinedCalibratedAndOpensAgain) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    EXPECT_FALSE(view->idc.calibrating);
    // Reads the file into a fresh map, so the check covers what was written and not what the view
    // still holds.
    TMapa saved;
    DString error;
    ASSERT_TRUE(saved.Lee((folder + "scan.IMP").c_str(), error, nullptr)) << error.c_str();
    ExpectRight(saved);
}

// Each pass saves one calibration and opens the image again, and the new panel must start from the
// projection and datum just used. The second pass works on the panel that the first one opened.
TEST_F(Calibration, TheNextSheetOfASeriesIsProposedOnTheSameDatum) {
    for (const auto& [projection, datum] : {std::pair{"UTM", "European 1950"}, {"Swiss Grid", "CH-1903"}}) {
        TFrame_Proyecciones* system = Panel()->Frame().Frame_Proyecciones;
        Choose(*system->ComboBoxProyecciones, projection);
        if (projection == std::string("UTM")) ChooseUtm();
        // The datum is chosen after the projection, so it stands whatever the choice of projection
        // did to it.
        Choose(*system->ComboBoxDatums, datum);
        AddTwoPoints();
        Button("BotOk");
        messages.clear();
        ASSERT_FALSE(Panel());
        view->Ejecuta_Comanda(CMD_CalibrateImage, false, (folder + "scan.bmp").c_str());
        ASSERT_TRUE(Panel());
        // The old pointer belonged to the closed panel, so the frame is fetched again.
        system = Panel()->Frame().Frame_Proyecciones;
        EXPECT_EQ(TextOf(system->ComboBoxProyecciones), projection);
        EXPECT_EQ(TextOf(system->ComboBoxDatums), datum);
    }
    Button("BotCancelar");
}

TEST_F(Calibration, TheGridOfTheFirstPointBringsItsDatumUnlessOneWasChosen) {
    // Chooses a grid for the first point and returns the datum that the projection page then
    // shows.
    const auto datumWith = [&](const char* grid) {
        Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::FirstPointPage);
        Choose(*Panel()->ActivePoint()->Frame_Coordenadas->ComboBoxSistema, grid);
        EXPECT_EQ(TextOf(Panel()->ActivePoint()->Frame_Coordenadas->ComboBoxSistema), grid);
        return TextOf(Panel()->Frame().Frame_Proyecciones->ComboBoxDatums);
    };
    // SetUp chose a projection in this panel, so the Swiss grid of the point leaves the datum
    // alone.
    EXPECT_EQ(datumWith("Swiss Grid"), "WGS 84");
    // A choice made in a cancelled panel must not count in the next. In the new one nothing has
    // been chosen, so the datum follows the grid of the point there and back: WGS 84, CH-1903, WGS
    // 84.
    for (const char* before : {"Swiss Grid", "Automatic (UTM)"}) {
        Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::ProjectionPage);
        Choose(*Panel()->Frame().Frame_Proyecciones->ComboBoxProyecciones, before);
        Button("BotCancelar");
        view->Ejecuta_Comanda(CMD_CalibrateImage, false, (folder + "scan.bmp").c_str());
        ASSERT_TRUE(Panel());
        EXPECT_EQ(datumWith("UTM"), "WGS 84");
        EXPECT_EQ(datumWith("Swiss Grid"), "CH-1903");
        EXPECT_EQ(datumWith("UTM"), "WGS 84");
    }
    EXPECT_EQ(datumWith("Swiss Grid"), "CH-1903");
    // cs2cs, of 751000 219000 on CH1903
    TFrame_Coordenadas& fields = *Panel()->ActivePoint()->Frame_Coordenadas;
    fields.Frame_Coordenada_X_o_lat->EditGr2->Text = "751000";
    fields.Frame_Coordenada_Y_o_lon->EditGr2->Text = "219000";
    // Takes the typed figures into the map's first point without leaving the page.
    Panel()->Lee_Pagina(false);
    TPuntoCoordE place = Panel()->Map()->points[0].coord;
    // The coordinate is still on the panel's datum, so it is converted before it is compared with
    // the reference place.
    place.Convierte_Datum(Panel()->Datum(), 0);
    EXPECT_LT(Distancia(place.coord(), TPuntoCoord(TPuntoGrados(9.4280914, 47.1047722))), 5);
    Button("BotCancelar");
}

TEST_F(Calibration, ByTwoPointsTheMapLiesAsItsFileOpens) {
    // Going through another projection and back must leave nothing behind that changes the fit.
    Choose(*Panel()->Frame().Frame_Proyecciones->ComboBoxProyecciones, "Latitude/Longitude");  // a try
    ChooseUtm();
    AddTwoPoints();
    ExpectToLieAsItsFileOpens();
}

// A calibration that was never saved must survive a log-out. Keeping the changes, cancelling the
// panel and putting them back stands for the end of one session and the start of the next.
TEST_F(Calibration, OutlastsALogOut) {
    Button("BotCancelar");
    view->Ejecuta_Comanda(CMD_NewVectorMap, false, (folder + "drawing.mpv").c_str());
    view->Datos().Mapas().Primario()->vectorMap->TeModifique();
    // Starting to calibrate asks about the modified drawing, so the answer is set before the
    // command.
    InForm<TForm_Guardar_Todo>([](TForm_Guardar_Todo& form) { Press(form, "BotNo"); });
    view->Ejecuta_Comanda(CMD_CalibrateImage, false, (folder + "scan.bmp").c_str());
    ASSERT_TRUE(Panel());
    ChooseUtm();
    AddTwoPoints();
    TPuntoCoord before, after;
    ASSERT_TRUE(Panel()->Map()->bitmap_a_Coord({1800, 200}, before));
    KeepUnsavedChanges(*view);
    Button("BotCancelar");
    ASSERT_FALSE(Panel());
    PutBackUnsavedChanges(*view);
    TMapa* const map = view->Datos().Mapas().Busca_Mapa((folder + "scan.IMP").c_str());
    ASSERT_TRUE(map && map->Modificado() && map->image);
    // The map must still count as new, since scan.IMP was never written.
    EXPECT_TRUE(map->bits.nuevo);
    ASSERT_TRUE(map->bitmap_a_Coord({1800, 200}, after));
    EXPECT_LT(Distancia(before, after), 1);
}

// One point can't place a map, so that work can't be put back and the user must be told, once.
// With nothing entered there is nothing to lose and no message may come; `size_t(typed)` is the 1
// or 0 expected.
TEST_F(Calibration, ThatPlacesNothingYetIsToldToBeLostByALogOut) {
    for (const bool typed : {true, false}) {
        if (typed) Button("BotSiguiente"), AddPoint({200, 200});
        // Figures still in the edit fields are taken into the map first, as KeepUnsavedChanges
        // would otherwise be tried without them.
        Panel()->TakeTyped();
        KeepUnsavedChanges(*view);
        Button("BotCancelar");
        // Clears what cancelling may have said, so the count covers PutBackUnsavedChanges alone.
        messages.clear();
        PutBackUnsavedChanges(*view);
        EXPECT_EQ(messages.size(), size_t(typed));
        EXPECT_THAT(messages, Each(HasSubstr("scan.IMP")));
        view->Ejecuta_Comanda(CMD_CalibrateImage, false, (folder + "scan.bmp").c_str());
        ASSERT_TRUE(Panel());
    }
    Button("BotCancelar");
}

TEST_F(Calibration, AnewOutlastsALogOutToo) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    ASSERT_TRUE(Panel());
    Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::FirstPointPage);
    // The first point keeps pixel (200, 200) but gets the place of (0, 0), a thousand metres west
    // and north. The saved file still has the old place, so a match afterwards can only come from
    // the unsaved calibration.
    TypePlaceOf({0, 0});
    Panel()->TakeTyped();
    TPuntoCoord before, after;
    ASSERT_TRUE(Panel()->Map()->bitmap_a_Coord({200, 200}, before));
    KeepUnsavedChanges(*view);
    Button("BotCancelar");
    ASSERT_FALSE(Panel());
    PutBackUnsavedChanges(*view);
    TMapa* const map = view->Datos().Mapas().Busca_Mapa((folder + "scan.IMP").c_str());
    ASSERT_TRUE(map && map->Modificado() && map->image);
    ASSERT_TRUE(map->bitmap_a_Coord({200, 200}, after));
    EXPECT_LT(Distancia(before, after), 1);
}

// The points are entered in UTM and the projection is changed afterwards, so the map is fitted in
// degrees from points typed in metres.
TEST_F(Calibration, ByTwoPointsInDegreesTheMapLiesAsItsFileOpens) {
    AddTwoPoints();
    Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::ProjectionPage);
    Choose(*Panel()->Frame().Frame_Proyecciones->ComboBoxProyecciones, "Latitude/Longitude");
    ExpectToLieAsItsFileOpens();
}

TEST_F(Calibration, AMapWithAWorldFileStaysWhenAnotherProjectionIsLookedAt) {
    Button("BotCancelar");
    // A world file gives the centre of the upper left pixel: 430002.5 and 4589997.5 are half of a
    // five-metre pixel inside the corner at 430000 and 4590000. The .prj beside it describes UTM
    // zone 31 by its parameters, with central meridian 3.
    std::ofstream(folder + "scan.bpw") << "5\n0\n0\n-5\n430002.5\n4589997.5\n";
    std::ofstream(folder + "scan.prj")
        << "PROJCS[\"\",GEOGCS[\"\",DATUM[\"WGS_1984\",SPHEROID[\"\",6378137,298.257223563]],PRIMEM[\"\",0],"
           "UNIT[\"\",0.0174532925199433]],PROJECTION[\"Transverse_Mercator\"],PARAMETER[\"False_Easting\","
           "500000],PARAMETER[\"False_Northing\",0],PARAMETER[\"Central_Meridian\",3],PARAMETER["
           "\"Scale_Factor\",0.9996],PARAMETER[\"Latitude_Of_Origin\",0],UNIT[\"Meter\",1]]";
    ASSERT_TRUE(view->Abre_Archivo((folder + "scan.bmp").c_str()));
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    ASSERT_TRUE(Panel());
    TPuntoCoord before, after;
    ASSERT_TRUE(Panel()->Map()->bitmap_a_Coord({1000, 800}, before));
    // Each projection is compared with the place before the first change, so small shifts can't
    // add up unnoticed.
    for (const char* projection : {"Latitude/Longitude", "Elliptical Mercator", "Automatic (UTM)"}) {
        Choose(*Panel()->Frame().Frame_Proyecciones->ComboBoxProyecciones, projection);
        ASSERT_TRUE(Panel()->Map()->bitmap_a_Coord({1000, 800}, after));
        EXPECT_LT(Distancia(before, after), 20) << projection;
    }
    Button("BotCancelar");
}

// Cancels twice, first after only leafing through the pages, then after real changes. The view is
// turned and scaled beforehand, because calibrating changes it and Cancel has to restore it too.
TEST_F(Calibration, CancelGivesTheOldCalibrationAndViewBack) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    const TPuntoCoord place(TPuntoGrados(2.2, 41.42));
    view->idc.SetRumboVista(1);
    view->idc.Posiciona_Centro_y_Escala(place, 2);
    TPuntoCoord centre;
    float scale = 0;
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    for (int page = 0; page < 3; page++) Button("BotSiguiente");
    Button("BotCancelar");
    EXPECT_FALSE(Panel());
    EXPECT_THAT(messages, IsEmpty()) << "nothing was changed";

    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    ASSERT_TRUE(Panel());
    Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::FirstPointPage);
    TypePlaceOf({0, 0});
    Button("BotSiguiente");
    Press(*Panel()->ActivePoint(), "BotEliminarPunto");
    Wait();
    // The deletion already shows in the map itself, so Cancel has to restore the third point, not
    // merely drop the panel's fields.
    EXPECT_EQ(Panel()->Map()->points.Numero(), 2);
    Button("BotCancelar");
    EXPECT_FALSE(Panel());
    ExpectRight(*document->Mapas().Primario());
    ASSERT_TRUE(view->idc.Get_Centro_y_Escala(centre, scale));
    EXPECT_LT(Distancia(centre, place), 1);
    EXPECT_NEAR(scale, 2, 0.01);
    EXPECT_NEAR(view->idc.Rumbo(), 1, 0.01);
}

// The shifts of 70 and 30 add up to about 100, far beyond the tolerance of 3 in ExpectRight.
// Retyping the printed coordinates must therefore replace the offset, while opening the panel and
// cancelling must leave it exactly as it was.
TEST_F(Calibration, AShiftedMapIsCalibratedAnewByItsPrintedCoordinates) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    TMapa& map = *document->Mapas().Primario();
    for (const char* metres : {"70", "30"}) {
        InForm<TForm_Offset_Track>([=](auto& form) { form.EditX->Text = metres, Press(form, "BotOk"); });
        view->Ejecuta_Comanda_Obj(CMD_ShiftCalibration, &map);
    }
    const double shifted = map.offset.x;
    EXPECT_GT(shifted, 90);
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::FirstPointPage);
    Button("BotCancelar");
    EXPECT_EQ(map.offset.x, shifted);
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    Panel()->Set_Pagina_Activa(TCFrame_Calibrar_Inferior::FirstPointPage);
    for (const vector2D& pixel : {vector2D(200, 200), {1800, 1400}, {1800, 200}})
        TypePlaceOf(pixel), Button("BotSiguiente");
    Button("BotOk");
    messages.clear();
    ExpectRight(map);
    // Undo must not bring a shift back on top of the new calibration.
    view->Ejecuta_Comanda(CMD_Undo);
    ExpectRight(map);
}

// Calibrating leaves only its own map in the document and puts the others and the tracks aside.
// They must return on Cancel, and the workspace saved meanwhile must still list the maps put
// aside.
TEST_F(Calibration, OtherMapsAreAsideMeanwhile) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    // The queue is swapped out before it is run, since a call may post another and growing the
    // vector would break the loop.
    for (const auto& call : std::exchange(view->posted, {})) call();
    std::filesystem::copy(folder + "scan.IMP", folder + "other.IMP");
    ASSERT_TRUE(view->Abre_Archivo((folder + "other.IMP").c_str()));
    const int open = document->Mapas().Numero();
    // Adds an unsaved track under a fixed name. A second call while the first track is aside sets
    // up two tracks of the same name.
    const auto draw = [&] {
        auto drawn = std::make_unique<TVolGPS>(&document->Tracks());
        drawn->nombre = (folder + "drawn.trk").c_str();
        drawn->Inserta_Punto(0, TPuntoCoord(TPuntoGrados(3, 41)), true);
        ASSERT_TRUE(AddNewFile(*view, std::move(drawn)));
    };
    draw();
    view->SetObjetoSeleccionado(document->Mapas().Busca_Mapa((folder + "scan.IMP").c_str()), -1, true);
    InForm<TForm_Guardar_Todo>([](TForm_Guardar_Todo& form) { Press(form, "BotNo"); });
    view->Ejecuta_Comanda(CMD_CalibrateAgain);
    ASSERT_TRUE(Panel());
    EXPECT_EQ(document->Mapas().Numero(), 1);
    EXPECT_STREQ(Panel()->Map()->nombre.nom_fitx_ext().c_str(), "scan.IMP");
    EXPECT_EQ(document->Tracks().Numero(), 0);
    std::ofstream(folder + "walk.gpx") << "<gpx><trk><trkseg><trkpt lat='41' lon='2'/></trkseg></trk></gpx>";
    ASSERT_TRUE(view->Abre_Archivo((folder + "walk.gpx").c_str()));
    SaveAutomaticWorkspace(*view);  // as when the program ends now
    TStringNomFitx next("default.cjt");
    next.Set_Path_AppData();
    TPerfil workspace;
    DString error;
    EXPECT_TRUE(workspace.Abre(next, error)) << error.c_str();
    EXPECT_EQ(std::ssize(workspace.maps), open);
    // Of the tracks only walk.gpx is expected; the drawn one has no file to open again.
    EXPECT_EQ(std::ssize(workspace.tracks), 1);
    draw();
    // Drops older calls, so what runs below is what cancelling posted.
    view->posted.clear();
    Button("BotCancelar");
    for (const auto& call : std::exchange(view->posted, {})) call();
    EXPECT_EQ(document->Mapas().Numero(), open);
    const auto& tracks = document->Tracks();
    // The walk and the two drawn tracks.
    ASSERT_EQ(tracks.Numero(), 3);
    EXPECT_TRUE(tracks[1].Modificado() && tracks[2].Modificado());
    EXPECT_NE(tracks[1].nombre.View(), tracks[2].nombre.View()) << "one would be saved over the other";
}

// The second point is refused twice: first for having the typed place of point 1 at another pixel,
// then after a click on the pixel of point 1. Cancelling an image that was never saved must also
// take it out of the document.
TEST_F(Calibration, PointsThatCoincideAreRefusedAndCancelClosesANewImage) {
    Button("BotSiguiente");
    AddPoint({200, 200});
    AddPoint({900, 900});
    TypePlaceOf({200, 200});
    Button("BotOk");
    Click({200, 200});
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Point 1 is"), HasSubstr("Point 1 is")));
    Button("BotCancelar");
    EXPECT_FALSE(Panel() || document->Mapas().HayRasters() || view->idc.calibrating);
}

TEST_F(Calibration, WhatCannotBeReadStaysOnItsPageAndSavingGoesThere) {
    Button("BotSiguiente");
    AddPoint({200, 200});
    TEdit& typed = *Panel()->ActivePoint()->Frame_Coordenadas->Frame_Coordenada_X_o_lat->EditGr2;
    // Ends in the letter o, not a zero, so it isn't a number.
    typed.Text = "43o";
    // Leaving and entering are called directly, in the order in which a change of tab causes them.
    Panel()->TabLeft();  // by a click on the next page
    Panel()->TabEntered(TCFrame_Calibrar_Inferior::FirstPointPage + 1);
    Click({900, 900});
    TypePlaceOf({900, 900});
    Button("BotOk");
    // Points count from zero: saving went back to the first point, where the unreadable text still
    // stands for correction.
    EXPECT_EQ(Panel()->Map()->selectedPoint, 0);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("can't be read")));
    EXPECT_EQ(DString(typed.Text), "43o");
}

// Two points already place the map, so a third click can propose its own coordinates. A larger
// unit typed over a proposal must clear the smaller ones, or the old seconds would be mixed with
// the new minutes.
TEST_F(Calibration, TheFiguresThatAClickProposesGiveWayToTheTypedOnes) {
    AddTwoPoints();
    Click({1800, 200});
    TFrame_Coordenadas& fields = *Panel()->ActivePoint()->Frame_Coordenadas;
    Choose(*fields.ComboBoxSistema, "Latitude/Longitude");
    TFrame_Coordenada_Angular &latitude = *fields.Frame_Coordenada_X_o_lat,
                              &longitude = *fields.Frame_Coordenada_Y_o_lon;
    ASSERT_NE(TextOf(latitude.EditSeg), "");
    latitude.EditMin->Text = "30";
    Button("BotAtras");  // to look at the point before
    Button("BotSiguiente");
    // Only the latitude was typed over, so its seconds return as zero, while the longitude still
    // has its proposed seconds.
    EXPECT_THAT(TextOf(latitude.EditSeg), testing::StartsWith("00"));
    ASSERT_NE(TextOf(longitude.EditSeg), "");
    longitude.EditMin->Text = "10";
    EXPECT_EQ(TextOf(longitude.EditSeg), "");
}

TEST_F(Calibration, WhoGoesToCoordinatesTypesOverThePlaceInTheMiddle) {
    ASSERT_NO_FATAL_FAILURE(CalibrateAndSave());
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TFrame_Coordenada_Angular& latitude = *form.Frame_Coordenadas1->Frame_Coordenada_X_o_lat;
        EXPECT_NE(TextOf(latitude.EditSeg), "");
        latitude.EditGr2->Text = "42";
        // Joining the two texts checks that both minutes and seconds are empty.
        EXPECT_EQ(TextOf(latitude.EditMin) + TextOf(latitude.EditSeg), "");
        form.Close();
    });
    view->Ejecuta_Comanda(CMD_GoToCoordinates);
}

TEST_F(Calibration, ThePanelClosesWithItsMapAfterAQuestion) {
    messageAnswer = wxID_NO;
    // Both calls are made, because the second runs only if the first returns false. With the
    // deletion that makes the three questions counted below.
    EXPECT_FALSE(view->CloseFile(*Panel()->Map()) || view->Clear_All_b(false));
    view->Ejecuta_Comanda_Obj(CMD_Delete, Panel()->Map());
    Wait();
    EXPECT_THAT(messages, SizeIs(3));
    ASSERT_TRUE(Panel() && Panel()->Map());
    messageAnswer = wxID_YES;
    view->CloseFile(*Panel()->Map());
    // The panel may close after the command has returned, so it is looked for only after waiting.
    Wait();
    EXPECT_FALSE(Panel());
    EXPECT_EQ(view->Estado(), VIEW_Normal);
}

TEST_F(ViewDialogs, ADamagedImageIsToldBeforeAnythingIsAskedForIt) {
    TDibIGrasterizable scan;
    ASSERT_TRUE(scan.Crea(200, 160) && scan.SaveFile_BMP((folder + "cut.bmp").c_str()));
    // At 1000 bytes the header is still whole but most of the pixels are missing. The world file
    // gives a position without a projection, yet the damage must be the one thing reported.
    std::filesystem::resize_file(folder + "cut.bmp", 1000);
    std::ofstream(folder + "cut.bpw") << "5\n0\n0\n-5\n430000\n4590000\n";
    view->Ejecuta_Comanda(CMD_ImportMap, false, (folder + "cut.bmp").c_str());
    EXPECT_THAT(messages, ElementsAre(HasSubstr("cut.bmp")));
}

TEST_F(ViewDialogs, ATableBecomesWaypointsAndAnotherIsProjectedFromOne) {
    std::ofstream(folder + "metres.csv") << "name;x;y\nPeak;430000;4590000\n";
    std::ofstream(folder + "peaks.csv") << "ID;Lon;latitude\nPeak;2,5;41,25\n";  // known by their headings
    // The headings x and y don't settle the columns, so the three choosers are set in the order of
    // the table: name, easting, northing.
    const auto chooseColumns = [](auto& form) {
        int column = 0;
        for (const char* field : {"Name", "Longitude or x (easting)", "Latitude or y (northing)"})
            Choose(*form.Choosers()[column++], field);
        Press(form, "BotOk");
    };
    // Two handlers are set for one command, as the import opens the column form and then the
    // projection form.
    InForm<TForm_Importar_TXT>(chooseColumns);
    InForm<TForm_Proyeccion_Datum>([](auto& form) {
        // Values such as 430000 and 4590000 can't be degrees, and the form is expected to propose
        // UTM for them.
        EXPECT_STREQ(DString(form.Frame_Proyecciones1->ComboBoxProyecciones->Text), "UTM");
        Press(form, "BotCancel");
    });
    view->Ejecuta_Comanda(CMD_ImportWaypointsFromText, false, (folder + "metres.csv").c_str());

    // ID, Lon and latitude are recognised, so the proposals are accepted as they are. The figures
    // have decimal commas: 2,5 and 41,25 must become 2.5 and 41.25.
    InForm<TForm_Importar_TXT>([](auto& form) { Press(form, "BotOk"); });
    InForm<TForm_Proyeccion_Datum>([](auto& form) { Press(form, "BotOk"); });
    auto* file = reinterpret_cast<TBalizas*>(
        view->Ejecuta_Comanda(CMD_ImportWaypointsFromText, false, (folder + "peaks.csv").c_str()));
    ASSERT_TRUE(file && file->Numero() == 1);
    EXPECT_STREQ((*file)[0].nombre, "Peak");
    EXPECT_LT(Distancia((*file)[0].Coord, TPuntoCoord(TPuntoGrados(2.5, 41.25))), 0.1);

    view->Ejecuta_Comanda_Obj(CMD_ProjectNewWaypoint, &(*file)[0]);
    TForm_Proyectar_Waypoint& form = *TForm_Proyectar_Waypoint::Of(*view, false);
    Press(form, "BotOk");  // without a distance it stays
    EXPECT_TRUE(form.IsShown());
    // One degree at bearing 180 takes the new waypoint due south, from latitude 41.25 to 40.25 on
    // the same longitude.
    form.EditDistancia->Text = "111195,0";  // metres: a degree
    form.EditRumbo->Text = "180";
    Press(form, "BotOk");
    TBalizas* const active = document->Balizas().Active();  // as any new waypoint
    // The projected waypoint goes into the active list, and the imported file isn't that list.
    ASSERT_TRUE(active && active != file && active->Numero() == 1);
    EXPECT_LT(Distancia((*active)[0].Coord, TPuntoCoord(TPuntoGrados(2.5, 40.25))), 1);
}

}  // namespace
