/*
 * Drives the panels of graphs and photos in a real map frame with simulated mouse input, and looks
 * at the view, the settings and the messages for the effect. Tracks get made-up times and
 * altitudes and photos get matching Exif dates, so the expected point, pixel or clock time can be
 * worked out by hand. Forms that open modally are answered by a function handed to InForm before
 * the action that opens them. A change made behind a panel's back has to be announced with
 * Datos_Modificados before the panel is looked at again.
 */
#include <wx/modalhook.h>

#include <filesystem>
#include <fstream>

#include "charts/photos/TCjtoFotos.h"
#include "commands/Commands.h"
#include "dem3d/Terrains.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "dialogs/photos/TForm_wizard_fotos.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/attachments/TContenedor.h"
#include "frames/WithMapFrame.h"
#include "frames/graphs/TCFrame_Graficas_2011.h"
#include "frames/graphs/TForm_Graficas.h"
#include "frames/graphs/TFrame_Graficas_2011B.h"
#include "frames/photos/TFrame_Lista_Fotos.h"
#include "frames/photos/TFrame_Media.h"
#include "tracks/TVolGPS.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

namespace {

class Charts : public WithMapFrame {
protected:
    // Noon in UTC; the clock times expected of the photo wizard are counted from here.
    static constexpr double kStart = 1685620800;

    // Point i is i minutes after the start and climb * i metres above 100, so with a climb of 5
    // point 10 is at 150 m. The points are written directly, and RecalculateTodo brings what
    // derives from them up to date; a test that changes times or altitudes afterwards has to call
    // it again.
    TVolGPS& TimedTrack(float climb) {
        auto& track = static_cast<TVolGPS&>(OpenTrack());
        for (int i = 0; i < track.NumeroPuntos(); i++) {
            track.puntos[i].Temps = kStart + 60 * i;
            track.puntos[i].SetAltura(100 + climb * float(i));
        }
        track.RecalculateTodo();
        return track;
    }

    // A new panel gets its place over several rounds of layout; a click before that misses it.
    static void AwaitPlace(const wxWindow& panel) {
        constexpr int kQuietRounds = 5;
        wxRect last;
        // One move sets the count back to zero, so this returns only after the panel has rested
        // for five rounds, half a second at the least.
        for (int quiet = 0; quiet < kQuietRounds; last = panel.GetScreenRect()) {
            Wait(100);
            quiet = panel.GetScreenRect() == last ? quiet + 1 : 0;
        }
    }

    // Needs an open track, as without one there may be no panel to find. It returns when the panel
    // has come to rest, so pixels taken from the model can be clicked.
    TFrame_Graficas_2011B& ShowGraphs() {
        TCFrame_Graficas_2011::EvMuestraGraficas(*panels, *view, nullptr);
        TFrame_Graficas_2011B& frame = *panels->Find<TCFrame_Graficas_2011>()->frame;
        AwaitPlace(*frame.PaintBoxGraficas);
        MoveTo(*frame.PaintBoxGraficas, 5, 5);
        return frame;
    }

    // Taken a minute apart, from ten minutes after the track's start.
    TFotos& OpenPhotos(int count) {
        std::filesystem::create_directory(folder + "trip");
        for (int i = 0; i < count; i++) {
            const TStringNomFitx file = (folder + "trip/" + std::to_string(i) + ".jpg").c_str();
            TDibIGformat picture;
            TJpegExif tags;
            DString error;
            // Exif dates are clock times without a zone, hence the conversion to local time. The
            // picture is saved before its tags because both go into the same file, and the first
            // step to fail ends the chain and leaves its reason in error.
            tags.SetDate(TTempsLocal(TTemps64_UTC(kStart + 600 + 60 * i)), error);
            EXPECT_TRUE(picture.Crea(80, 60, 24) && picture.Guarda(file, error) && tags.Guarda(file, error))
                << error.c_str();
        }
        return dynamic_cast<TFotos&>(*view->Abre_Archivo((folder + "trip").c_str()));
    }
};

TEST_F(Charts, TheGraphPointsAndSelectsOnTheMapAndSwitchesItsAxis) {
    TVolGPS& track = TimedTrack(5);
    TFrame_Graficas_2011B& frame = ShowGraphs();
    const TGraficas_2011B& graph = frame.model;
    // Point 10 is at 100 + 5 * 10 = 150 m. The pointer then goes 30 pixels above the curve and
    // still has to find the point, as the column decides where there is one curve.
    const int x = graph.ScaleX().WholePixel(graph[0].x2[10]), y = graph.ScaleY().WholePixel(150);
    MoveTo(*frame.PaintBoxGraficas, x, y - 30);
    EXPECT_EQ(view->Objeto_Senyalado, &track);
    EXPECT_EQ(view->pointedPart, 10);
    Click(*frame.PaintBoxGraficas, x, y);
    EXPECT_EQ(view->selectedPart, 10);

    // Five pixels above the lower edge is the axis, not the plot; a click there changes from times
    // to distances and stores the choice in the settings.
    Click(*frame.PaintBoxGraficas, graph.PlotArea().Centro().x, graph.getHeight() - 5);
    EXPECT_TRUE(graph.ShowsX1());
    EXPECT_EQ(int(Config->Graficas.ParamX_Graficas), 1);

    // The command makes the next drag choose a part of the graph. A quarter of the plot's width is
    // dragged over, so the scale has to be enlarged about 4 times, and the notice of changed data
    // must not undo that.
    frame.Ejecuta_Comanda(CMD_ZoomToPartOfGraph, "");
    const wxPoint end(x + graph.PlotArea().Ancho() / 4, 90);
    Drag(*frame.PaintBoxGraficas, {x, 40}, end);
    EXPECT_EQ(view->pointedPart, graph.findPuntoCoords(end.x, end.y, false).position);  // another one now
    panels->Find<TCFrame_Graficas_2011>()->Datos_Modificados(nullptr, DM_General);
    EXPECT_NEAR(graph.ScaleX().zoom, 4, 0.3);
}

TEST_F(Charts, AClickTellsOfOnePointOnly) {
    TVolGPS& track = TimedTrack(5);
    // One second apart, the two points share a column of pixels, so here the height of the click
    // has to decide: 1000 m is point 11, while point 10 is at 150 m.
    track.puntos[11].Temps = track.puntos[10].Temps + 1;  // in the same column
    track.puntos[11].SetAltura(1000);
    track.RecalculateTodo();
    TFrame_Graficas_2011B& frame = ShowGraphs();
    const TGraficas_2011B& graph = frame.model;
    const int x = graph.ScaleX().WholePixel(graph[0].x2[10]);
    Click(*frame.PaintBoxGraficas, x, graph.ScaleY().WholePixel(1000));
    Wait(100);
    EXPECT_EQ(view->selectedPart, 11);
    EXPECT_EQ(view->pointedPart, 11);
}

TEST_F(Charts, TracksOfAHiddenSetAreNotGraphed) {
    constexpr char kTrack[] =
        "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    OpenTrack();
    // The temporary stream is closed at the end of the statement, so the file is complete before
    // the view opens it.
    std::ofstream(folder + "two.gpx") << "<gpx>" << kTrack << kTrack << "</gpx>";
    TElementoGPS* const set = view->Abre_Archivo((folder + "two.gpx").c_str());
    ASSERT_TRUE(set);
    const TGraficas_2011B& graph = ShowGraphs().model;
    // One track by itself and two in the set make three curves; with the set hidden the single one
    // remains.
    EXPECT_EQ(graph.Numero(), 3);
    set->Modifica_Visible(false);
    panels->Find<TCFrame_Graficas_2011>()->Datos_Modificados(nullptr, DM_General);
    EXPECT_EQ(graph.Numero(), 1);
}

TEST_F(Charts, APlannedTrackBringsTheAxisOfDistances) {
    OpenTrack();
    const TFrame_Graficas_2011B& frame = ShowGraphs();
    EXPECT_TRUE(frame.model.ShowsX1());
    // A track without times can be drawn over distance alone. The graph makes that choice for
    // itself and leaves -1 in the settings, so a later track with times is not bound by it.
    EXPECT_EQ(int(Config->Graficas.ParamX_Graficas), -1);  // still automatic
}

TEST_F(Charts, OfATrackWithoutAltitudesTheGroundIsShownAndTheTrackStaysAsItWas) {
    Config->Campos.Graficas = "6,";
    auto& track = static_cast<TVolGPS&>(OpenTrack());
    ASSERT_TRUE(view->Abre_Archivo(Terrain().ByGdal(folder + "dem"), nullptr, "/nothread"));
    const Grafica& curve = ShowGraphs().model[0];
    // The curve takes its heights from the terrain, 230 m at point 30. They belong to the graph
    // alone: the ground height stored in the points must still be -1 afterwards.
    EXPECT_NEAR(curve.y[30], 7 * 30 + 70 - 50, 1);
    EXPECT_FALSE(track.Vuelo_con_Alturas());
    for (const TPuntVol& point : track.puntos) ASSERT_EQ(point.AlturaSuelo, -1);
}

TEST_F(Charts, WithoutTracksARouteShowsItsProfileOrSaysWhatIsMissing) {
    // The first point is left open so that an altitude can be put inside it, and the second closes
    // the route and the file. With nothing open the first call says nothing, since later there is
    // just one message, the one for the flat route.
    const std::string point = "<rtept lat='41' lon='2'>", next = "<rtept lat='41.1' lon='2'/></rte></gpx>";
    const auto graphs = [&] { TCFrame_Graficas_2011::EvMuestraGraficas(*panels, *view, nullptr); };
    graphs();
    std::ofstream(folder + "flat.gpx") << "<gpx><rte>" << point << "</rtept>" << next;
    view->Abre_Archivo((folder + "flat.gpx").c_str());
    graphs();
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("choose \"Download elevations (30 m)\"")));
    std::ofstream(folder + "hill.gpx") << "<gpx><rte>" << point << "<ele>700</ele></rtept>" << next;
    view->Abre_Archivo((folder + "hill.gpx").c_str());
    // With nothing selected, the route has to be found among the open elements. One altitude in it
    // is enough for a profile, which comes in a modal form instead of the panel.
    view->SetObjetoSeleccionado(nullptr, -1, true);  // as when a model was opened
    int shown = 0;
    InForm<TForm_Graficas>([&](TForm_Graficas& form) { shown = form.Frame_Graficas1->model.Numero(); });
    graphs();
    EXPECT_EQ(shown, 1);
}

TEST_F(Charts, AnEmptyGraphOffersOtherFieldsToWhoClicksIt) {
    TVolGPS& track = TimedTrack(0);
    // Altitudes that are all zero leave the graph without a curve. Showing it must not bring up
    // the choice of fields unasked, so the count is checked before the click as well as after it.
    for (TPuntVol& point : track.puntos) point.SetAltura(0);
    track.RecalculateTodo();
    int asked = 0;
    InForm<TForm_Seleccion_Campos>([&](auto&) { asked++; });
    TFrame_Graficas_2011B& frame = ShowGraphs();
    EXPECT_EQ(asked, 0);
    Click(*frame.PaintBoxGraficas, 90, 50);
    EXPECT_EQ(asked, 1);
}

TEST_F(Charts, TheWizardCorrectsTheCamerasClock) {
    TVolGPS& track = TimedTrack(5);
    // The offset is what leads from local time to UTC, so minus three hours means UTC+03:00 and
    // the track starts at 15:00 on its own clock.
    track.Set_Hora_Local(-3 * 3600.0, false);  // the camera kept the time of home, five minutes fast
    TFotos& photos = OpenPhotos(7);
    InForm<TForm_wizard_fotos>([&](TForm_wizard_fotos& form) {
        EXPECT_EQ(form.GetVCL_control<TRadioButton>("RadioButton3")->Caption,
                  "Yes, it showed the time of UTC+03:00");
        for (const char* button : {"Siguiente", "Siguiente", "RadioButton4", "Siguiente", "CheckBox1"})
            Press(form, button);
        // The first is refused, the second places nothing and asks again.
        for (const char* typed : {"nonsense", "05:00:00", "02:55:00"}) {
            form.GetVCL_control<TEdit>("MaskEdit1")->Text = DString(typed);
            Press(form, "Siguiente");
            // After a refused entry the form is still on the same page, so the second press, which
            // finishes the wizard, is left out.
            if (*typed != 'n') Press(form, "Siguiente");
        }
        TDifTemps shown;
        ASSERT_TRUE(shown.Lee_Hora(DString(form.GetVCL_control<TEdit>("Edit3")->Text)));
        // With a correction of 02:55 the camera is that much behind UTC+03:00, so its clock now
        // shows UTC plus five minutes. The remainder folds the difference around midnight, and a
        // minute is allowed for the time the test takes.
        EXPECT_LT(std::abs(std::remainder(shown.segs - 300 - double(std::time(nullptr)), 24 * 3600.0)), 60);
    });
    EXPECT_TRUE(view->Convierte_Objeto(&track, &photos, OBJ_None, nullptr));
    // Photo 1 has 12:11 in its tags; with 2:55 added that is 15:06, six minutes into the track and
    // so point 6.
    EXPECT_EQ(photos.Photos()[1]->position, track.puntos[6].Coord);
    // With 05:00 photo 4 moves from 12:14 to 17:14, past the end of the track, like the others.
    // The message lists five of the seven and counts the remaining two.
    EXPECT_THAT(messages, testing::ElementsAre(testing::AllOf(testing::HasSubstr("Placed: 0"),
                                                              testing::ContainsRegex("4.jpg: .*17:14"),
                                                              testing::HasSubstr("\r\nand 2 more\r\n")),
                                               testing::HasSubstr("Placed: 7")));
    EXPECT_TRUE(photos.Modificado());
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_FALSE(photos.Modificado());
}

TEST_F(Charts, TheWizardOffersToMoveAttachedPhotosToo) {
    TVolGPS& track = TimedTrack(5);
    TFotos& photos = OpenPhotos(7);
    // Runs the wizard again and reads the box as the form proposes it. The first time the photo
    // hangs on point 6 but has no such position of its own; once its position equals the point's,
    // the attachment counts as the wizard's work and the box is ticked.
    const auto isTicked = [&] {
        bool ticked = false;
        InForm<TForm_wizard_fotos>(
            [&](TForm_wizard_fotos& form) { ticked = form.GetVCL_control<TCheckBox>("track")->Checked; });
        view->Convierte_Objeto(&track, &photos, OBJ_None, nullptr);
        return ticked;
    };
    TFoto& photo = *photos.Photos()[3];
    track.puntos[6].CreateContenedor()->Anyade_Archivo(photo.nombre, "", TipoCont_Default);
    EXPECT_FALSE(isTicked());  // somebody hung it there by hand
    photo.position = track.puntos[6].Coord;
    EXPECT_TRUE(isTicked());
}

TEST_F(Charts, OfATrackFromWinterToSummerTheWizardComparesTheCameraWithTodaysClock) {
    constexpr double kMonth = 30 * 24 * 3600;
    // A zone in POSIX notation: one hour ahead of UTC, with summer time from day 153 until day 151
    // of the next year, so winter is left for about two days. The start of the track falls in them
    // and the part a month later does not. Calcula_Hora_Local has to follow each change of the
    // variable, also the one that takes it away.
    setenv("TZ", "CET-1CEST,J153,J151", 1);  // winter about the first of June only
    Calcula_Hora_Local();
    const std::time_t now = std::time(nullptr);
    // Asked of the system because the test may itself run in those two winter days.
    const bool summer = std::localtime(&now)->tm_isdst;
    TVolGPS& track = TimedTrack(5);
    for (int i = 12; i < track.NumeroPuntos(); i++) track.puntos[i].Temps += kMonth;
    track.RecalculateTodo();
    TFotos& photos = OpenPhotos(7);
    DString error;
    // The last photo goes to the time of point 15, 900 seconds and a month after the start, so the
    // photos too lie on both sides of the change and the caption has to name both offsets.
    photos.Photos()[6]->exif.SetDate(TTempsLocal(TTemps64_UTC(kStart + 900 + kMonth)), error);
    int asked = 0;
    InForm<TForm_wizard_fotos>([&](TForm_wizard_fotos& form) {
        asked++;
        EXPECT_EQ(form.GetVCL_control<TRadioButton>("RadioButton3")->Caption,
                  "Yes, it showed the time of UTC+01:00/+02:00");
        EXPECT_EQ(form.GetVCL_control<TLabel>("Label4")->Caption,
                  summer ? "Time now at UTC+02:00" : "Time now at UTC+01:00");
    });
    view->Convierte_Objeto(&track, &photos, OBJ_None, nullptr);
    unsetenv("TZ");
    Calcula_Hora_Local();
    EXPECT_EQ(asked, 1);
}

TEST_F(Charts, TheListFollowsTheSelectionAndTheViewerOutlivesItsPhoto) {
    TFotos& photos = OpenPhotos(9);
    TCFrame_Lista_Fotos::Toggle(*panels, *view, nullptr);
    TFrame_Lista_Fotos& list = *panels->Find<TCFrame_Lista_Fotos>()->frame;
    AwaitPlace(*list.PaintBoxListaFotos);
    // A photo takes 140 pixels in the list, so a click at 150 falls on the second. For the last of
    // the nine the list scrolls as far as it goes, to 9 * 140 less its own height.
    Click(*list.PaintBoxListaFotos, 20, 150);
    EXPECT_EQ(view->GetObjetoSeleccionado(), photos.ElemN(1));
    list.Set_Seleccionado(*photos.ElemN(8));
    EXPECT_EQ(list.Offset(), 9 * 140 - list.PaintBoxListaFotos->Height);

    // The names are copied because the photos are closed further down, after which neither the
    // elements nor the reference to their set may be used.
    const TStringNomFitx marked = photos.ElemN(0)->nombre, plain = photos.ElemN(1)->nombre;
    TCFrame_Media::EvVisualizaMedia(*panels, photos.ElemN(0), marked);
    TFrame_Media& viewer = *panels->Find<TCFrame_Media>()->frame;
    MoveTo(viewer, 5, 5);
    view->Ejecuta_Comanda(CMD_ClosePhotos);
    viewer.SetMarkAt({viewer.Width / 2, viewer.Height / 2});
    // The mark is set when the photo's element is already gone, so it has to be kept with the
    // file: the other picture shows none, and on return to the first it is there again.
    for (const TStringNomFitx& file : {plain, marked}) {
        viewer.Activate(file, nullptr);
        EXPECT_EQ(viewer.Mark().Present(), file == marked);
    }
    TElementoGPS& track = OpenTrack();
    track.CreateContenedor(nullptr);
    TContenedor& attached = *track.GetContenedor(-1);
    for (const TStringNomFitx& file : {marked, plain, TStringNomFitx("http://127.0.0.1/a.jpg")})
        attached.Anyade_Archivo(file, nullptr, TipoCont_Foto);
    for (int i = 0; i < 3; i++) {
        panels->Find<TCFrame_Media>()->Set_Seleccionado(attached.fitxers[i], -1);
        EXPECT_EQ(viewer.Element(), &attached.fitxers[i]);
        EXPECT_EQ(viewer.ShowsPicture(), i < 2);  // and nothing is said of the one on the web
    }
    struct SpeedCamera : TElementoGPS {
        using TElementoGPS::TElementoGPS;
        bool IsRadar() override { return true; }
    } camera(OBJ_Waypoint, nullptr);
    // The picture is an ordinary file; the title has to come from the kind of element it is shown
    // for.
    TCFrame_Media::EvVisualizaMedia(*panels, &camera, plain);
    DString title;
    panels->Find<TCFrame_Media>()->GetTitle(title);
    EXPECT_STREQ(title, "Speed camera");
    for (int i = 0; i < 2; i++) viewer.Activate((folder + "missing.jpg").c_str(), nullptr);
    // Counts the messages of the whole test: the missing file, asked for twice, is told once, and
    // nothing before it gave a message.
    EXPECT_EQ(messages.size(), 1u);
}

TEST_F(Charts, APictureThatCantBeReadClosesTheViewerUnlessAGoodOneHasCome) {
    const TStringNomFitx good = OpenPhotos(1).ElemN(0)->nombre;
    const auto show = [&](const std::string& file) {
        TCFrame_Media::EvVisualizaMedia(*panels, nullptr, file.c_str());
    };
    // While the messages of several that are opened at once stand, the panel of the one before closes.
    struct Reader : ::wxModalDialogHook {
        std::function<void()> read;
        // Any answer but wxID_NONE makes wxWidgets skip the dialog and take that answer as its
        // result. The function runs first, so its Wait lets events through just as they would pass
        // while a message stands open.
        int Enter(wxDialog*) override { return read(), wxID_OK; }
    } reader;
    int told = 0;
    reader.read = [&] {
        Wait(200);
        // The third message is that of 3.png; the good picture arrives while it stands, and the
        // failure before it must not close the panel that now shows it.
        if (++told == 3) show(good.c_str());
    };
    reader.Register();
    for (const char* bad : {"1.png", "2.png"}) {
        show(folder + bad);
        Wait(200);
        EXPECT_FALSE(panels->Find<TCFrame_Media>()) << bad;
    }
    show(folder + "3.png");
    Wait(200);
    reader.Unregister();
    EXPECT_EQ(told, 3);
    ASSERT_TRUE(panels->Find<TCFrame_Media>());
    EXPECT_TRUE(panels->Find<TCFrame_Media>()->frame->ShowsPicture());
}

}  // namespace
