/*
 * Shows the graphs of one track in a modal window. A route is first turned into a temporary track,
 * lent to the document while the window is open, and then takes the same path as a real track.
 */
#include "frames/graphs/TForm_Graficas.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/operations/RouteLine.h"
#include "frames/graphs/TFrame_Graficas_2011B.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/routes/TRuta.h"

void TForm_Graficas::DeclareControls() { Embed(Frame_Graficas1, "Frame_Graficas1"); }

void TForm_Graficas::Ejecuta(TVolGPS& track, TVisor_VarnoGPS& view) {
    Frame_Graficas1->Borra_Graficas();
    Frame_Graficas1->Crea_DetallesVuelo(track, view);
    Frame_Graficas1->model.verHora(false);
    Frame_Graficas1->model.verMosca(false);
    Frame_Graficas1->model.verMagnitudes(true);
    ShowModal();
    // The graphs let go of the track before returning, as it may be a local of the caller.
    Frame_Graficas1->Borra_Graficas();
}

void TForm_Graficas::Ejecuta(TRuta& route, TVisor_VarnoGPS& view) {
    TDatos_VarnoGPS& document = view.Datos();
    TVolGPS track;
    TRuta onGround;
    onGround = route;
    bool straight = true;
    // A single waypoint with Polilinea set is enough to skip the heights of the route.
    for (const TBaliza& waypoint : route) straight &= !waypoint.Polilinea;
    if (straight) document.Calcula_Alturas_Ruta(onGround);
    MakeProfile(document, onGround, track);
    if (DString message; !track.Vuelo_con_Alturas())
        document.Calcula_Altura_Suelo(&track, nullptr, message, false, false);
    track.bits.visible = true;
    TElementoGPS* const lent = std::exchange(document.lent, &track);
    Ejecuta(track, view);
    // The view must forget the track before it goes out of scope.
    view.Cancela_Referencias_A(&track, true);
    document.lent = lent;
    view.Repaint();
}
