/*
 * Puts a live map view, its document and its panels into a real window for each test, and drives
 * them with simulated mouse input. SetUp ties view and document together and routes the view's
 * callbacks to the map frame and to each panel; TearDown undoes this in an order that leaves no
 * callback behind. The mouse helpers wait after each step, and Click is a Drag that ends where it
 * began.
 */
#include "frames/WithMapFrame.h"

#include <fstream>

#include "base/Platform.h"
#include "commands/Commands.h"
#include "frames/shell/Appearance.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"

void WithMapFrame::SetUp() {
    WithForms::SetUp();
    Config->General.View2DOpenGL = false;
    Config->Vistas.Use_Inertial_Panning_p2 = false;
    ApplyAppearance();
    DString error;
    LoadCommands(error);
    view = std::make_unique<TVisor_VarnoGPSwx>();
    // View and document hold plain pointers to each other, so from here on neither may work
    // without the other.
    document = std::make_unique<TDatos_VarnoGPS_PC>(view.get());
    view->SetDatos(document.get());
    window = new wxFrame(nullptr, wxID_ANY, "Map", {0, 0}, {900, 700});
    panels = std::make_unique<TGestorFormsPpal>(*window);
    panels->SetCentre(new TCFrame_2D(*view));
    map = TFrame_2D::Of(*view);
    view->Window().onUpdateChecks = [this] { map->Actu_Checks_Global_Frame(); };
    view->Window().onDatosModif = [this](TElementoGPS* e, EFlgaDatosModificados what) {
        panels->ForEach([&](TFrameFlotante& panel) { panel.Datos_Modificados(e, what); });
    };
    window->Show();
    Wait(300);
}

void WithMapFrame::TearDown() {
    // The callbacks capture this and use panels and map, so they are emptied before the panels go.
    view->Window() = {};
    panels.reset();
    view.reset();
    document.reset();
    window->Destroy();
    Wait();
    WithForms::TearDown();
}

void WithMapFrame::MoveTo(const wxWindow& window, int x, int y) {
    wxUIActionSimulator().MouseMove(window.ClientToScreen(wxPoint(x, y)));
    Wait(100);
}

void WithMapFrame::Click(const wxWindow& window, int x, int y) { Drag(window, {x, y}, {x, y}); }

void WithMapFrame::Drag(const wxWindow& window, const wxPoint& from, const wxPoint& to) {
    MoveTo(window, from.x, from.y);
    wxUIActionSimulator().MouseDown();
    Wait(100);
    // The stop halfway gives a movement with the button held. From 10 to 50 it is at 30.
    MoveTo(window, (from.x + to.x) / 2, (from.y + to.y) / 2);
    MoveTo(window, to.x, to.y);
    wxUIActionSimulator().MouseUp();
    Wait(150);
}

TElementoGPS& WithMapFrame::OpenTrack() {
    const std::string file = folder + "line.gpx";
    std::ofstream out(file);
    out << "<gpx version='1.1'><trk><trkseg>";
    for (int i = 0; i <= 40; i++)
        out << "<trkpt lat='" << 41 + i * 0.001 << "' lon='" << 2 + i * 0.001 << "'/>";
    // The stream is still open while the view reads the file; without the flush the last points
    // could be missing.
    out << "</trkseg></trk></gpx>" << std::flush;
    TElementoGPS* track =
        view->Abre_Archivo(TStringNomFitx(file.c_str()), nullptr, "/nothread", OPEN_ZoomToAll);
    // Painted, and no more paints to come: maps load in the background.
    constexpr double kQuietMs = 400;
    // Taken after the file is opened, so an earlier paint doesn't count. painted is a reference,
    // so each check sees the newest time: opened at 1000 and last painted at 1300, the wait ends
    // after 1700.
    const double opened = GetTickCountAdvD();
    const double& painted = view->Tool<ViewPainter>().lastPaintEnd;
    EXPECT_TRUE(WaitUntil([&] { return painted > opened && GetTickCountAdvD() - painted > kQuietMs; }));
    return *track;
}
