// What is picked in a view, and the previews of files.
#include <thread>

#include "WithDocument.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/preview/TFileThumbPaintVarno.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "files/TFicheroZKV.h"
#include "routing/guidance/NavigationSymbols.h"
#include "waypoints/routes/TRutaOnRoad.h"

// Previews and views are painted into the same bitmap, which is created anew at the size needed.
// The constructor and destructor keep FontRender ready for the life of the fixture.
class Pictures : public WithDocument {
protected:
    TDibIGrasterizable picture;

    Pictures() { FontRender.Init(); }
    ~Pictures() override { FontRender.Delete(); }

    // The rectangle of all that isn't white. With PICTURES set to a folder, leaves the picture there.
    TRectIG Preview(TFileThumbPaint& painter, const Path& file, int size) {
        picture.Crea(size, size);
        IDC idc;
        idc.BeginPaint(picture);
        // Paint returns false until the preview is final, so it is called again and again, and
        // yielding lets other threads run meanwhile. A painter that never got final would hang the
        // test here.
        while (!painter.Paint({0, 0, size, size}, idc, file.c_str(), TFileThumbPaint::PREVIEW_Element, {}))
            std::this_thread::yield();
        idc.EndPaint();
        // getenv stands first, so that without the variable no path is made from a null pointer
        // and no file is opened.
        if (TFicheroZKV out; getenv("PICTURES") &&
                             out.Abre((Path(getenv("PICTURES")) / file.filename()).concat(".bmp").c_str(),
                                      TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary))
            picture.Save_BMP_FicheroZKV(out, true);
        // The box starts inside out, so the first coloured pixel sets all its sides. If there is
        // none, right stays 0 and the result is an empty rectangle.
        int left = size, top = size, right = 0, bottom = 0;
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
                if (picture.GetPixel(x, y) != TColoresIG::White)
                    left = std::min(left, x), top = std::min(top, y), right = std::max(right, x),
                    bottom = std::max(bottom, y);
        return right ? TRectIG(left, top, right, bottom) : TRectIG(0, 0, 0, 0);
    }
};

TEST_F(Pictures, APreviewIsFinalOnlyForItsFileAndSize) {
    Save(NewTrack("x", 50), raiz / "north.trk");
    Save(NewTrack("x", 50), raiz / "north.gpx");
    PutFile(raiz / "damaged.gpx", "<gpx><trk");
    PutFile(raiz / "letter.odt", "x");
    TFileThumbPaintVarno painter;
    IDC nowhere;
    // Asks for north.gpx once and doesn't wait until it is final. The next preview, of another
    // file, must show the error's symbol and not this track.
    painter.Paint({0, 0, 200, 200}, nowhere, (raiz / "north.gpx").c_str(), 0, {});
    EXPECT_NEAR(Preview(painter, raiz / "damaged.gpx", 200).Alto(), 22, 3);  // the error's symbol
    EXPECT_EQ(Preview(painter, raiz / "letter.odt", 200).Alto(), 0);
    // Two files with the same stem at two sizes. The height must be 110 to 190 at size 200 and 220
    // to 380 at size 400, so a preview kept from the other size falls outside.
    for (const char* name : {"north.trk", "north.gpx"})
        for (const int size : {200, 400})
            EXPECT_NEAR(Preview(painter, raiz / name, size).Alto(), size * 0.75, size * 0.2) << name;
    const std::unique_ptr<TVolGPS> open(NewTrack("x", 50));
    // Gives the open track for whatever name is asked, so the file that showed nothing before now
    // shows the track.
    painter.unsaved = [&](const TStringNomFitx&) { return open.get(); };
    EXPECT_NEAR(Preview(painter, raiz / "letter.odt", 200).Alto(), 150, 40);  // as it is now
    EXPECT_TRUE(messages.empty());
}

TEST_F(Pictures, OnlyWhatIsPaintedIsPicked) {
    IDC_VarnoGPS view;
    picture.Crea(400, 400);
    view.BeginPaint(picture);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    view.Set_Proyeccion(mercator);
    view.Posiciona_Centro_y_Escala(Place(6, 45), 0.01f);
    const auto pixelOf = [&](const TPuntoCoord& place, int dy = 0) {
        TPointIG pixel;
        view.cvar(place, pixel);
        return TPointIG(pixel.x, pixel.y + dy);
    };
    // The hidden waypoint is exactly where the click goes, the shown one 0.002 degrees beside it.
    // The nearer one must be passed over all the same.
    TBalizas &hidden = Open(new TBalizas), &shown = Open(new TBalizas);
    AddWaypoint(hidden, "hidden", 6, 45.1);
    TBaliza& beside = AddWaypoint(shown, "shown", 6.002, 45.1);
    hidden.bits.visible = false;
    float best = 0;
    EXPECT_EQ(document->Localiza_Baliza(pixelOf(Place(6, 45.1)), Place(6, 45.1), best, view), &beside);
    EXPECT_FALSE(document->Localiza_Baliza(pixelOf(Place(6, 44.9)), Place(6, 44.9), best, view));

    TRuta& route = Open(new TRuta);  // across the border of two UTM zones
    TBaliza& above = AddWaypoint(route, "made from it", 6.002, 45.1);
    // Two waypoints lie on one spot, and the selection decides between them: the selected waypoint
    // itself, or the one in the selected list.
    const std::pair<TElementoGPS*, TBaliza*> meant[] = {
        {&above, &above}, {&beside, &beside}, {&route, &above}, {&shown, &beside}};
    for (const auto& [selected, waypoint] : meant) {
        document->selected = selected;
        EXPECT_EQ(document->Localiza_Baliza(pixelOf(beside.Coord), beside.Coord, best, view), waypoint);
    }
    const TPuntoCoord next = AddWaypoint(shown, "next", 6.02, 45.1).Coord;
    const TBaliza& ofRoute = AddWaypoint(route, "next of the route", 6.02, 45.1);
    // The selected waypoint isn't at the place that is clicked now, but its route still goes first
    // there: the route's waypoint wins over the one from the other list.
    document->selected = &above;
    EXPECT_EQ(document->Localiza_Baliza(pixelOf(next), next, best, view), &ofRoute);
    // Cleared before the waypoint that it points to is removed. The route is emptied from the
    // back, so that index 0 still holds for the second call.
    document->selected = nullptr;
    route.Elimina(1), route.Elimina(0);
    for (const double lon : {5.8, 5.9, 6.1}) AddWaypoint(route, "r", lon, 45);
    int waypoint = 0, leg = 0;
    // Six pixels below the leg from 5.9 to 6.1, which is number 1. No stop is near, so waypoint is
    // -1, and best is the distance in pixels. On a stop it is the other way round, with leg -1.
    EXPECT_EQ(document->Localiza_Ruta(Place(6, 45), best, waypoint, pixelOf(Place(6, 45), 6), leg, view),
              &route);
    EXPECT_TRUE(waypoint == -1 && leg == 1 && std::abs(best - 6) <= 1);
    EXPECT_EQ(document->Localiza_Ruta(route[1].Coord, best, waypoint, pixelOf(route[1].Coord), leg, view),
              &route);
    EXPECT_TRUE(waypoint == 1 && leg == -1);

    // Of a way by road a place that it has to pass goes before a turn beside it.
    route.roadPath = std::make_unique<TRutaOnRoad>();
    TBaliza& turn = AddWaypoint(route, "turn", 6.11, 45);
    AddWaypoint(route, "end", 6.5, 45);
    turn.Codigo = NAV_TurnLeft;
    SetNavigationSymbolWpt(turn);
    // Once with nothing selected and once with the place itself. Both times a click on the place
    // or on the turn gives the place, index 2. Localiza_Baliza gives it only when it is selected
    // and null otherwise, so its result equals the selection.
    for (TBaliza* selected : {static_cast<TBaliza*>(nullptr), &route[2]}) {
        document->selected = selected;
        for (const TPuntoCoord& place : {route[2].Coord, turn.Coord}) {
            document->Localiza_Ruta(place, best, waypoint, pixelOf(place), leg, view);
            EXPECT_EQ(waypoint, 2);
        }
        EXPECT_EQ(document->Localiza_Baliza(pixelOf(route[2].Coord), route[2].Coord, best, view), selected);
    }
    route.roadPath = nullptr;  // the turn is painted, and the selected place over it
    EXPECT_EQ(document->Localiza_Baliza(pixelOf(route[2].Coord), route[2].Coord, best, view), &route[2]);
    view.EndPaint();
}

TEST_F(Pictures, TheExtentFallsBackOnAllData) {
    // Waypoints aren't to set the extent, but a single one is all that there is. It is used then,
    // and as a point has no height the area is widened to 10 km.
    Config->Vistas.Centrar_Waypoints = false;
    AddWaypoint(*document->BalizasUserA(), "only", 2, 41);
    TRectCoord area;
    document->Incre_Extremos(area, true);
    EXPECT_NEAR(area.Alto(), 10000, 200);
}
