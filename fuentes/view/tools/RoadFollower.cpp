/*
 * Lengthens the edited track along roads, either by one of the ways that leave its end or by a
 * route to a given place. Actu_Alternativas_TrackEdit finds the ways and notes in shownEnd_ for
 * which end they hold; arrows, list and clicks all work on that result. Each extension goes
 * through Append, which commits it and searches again from the new end.
 */
#include "view/tools/RoadFollower.h"

#include <wx/app.h>

#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/tracks/TForm_Alternativas_Ruta.h"
#include "document/TDatos_VarnoGPS.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/convert/Conversions.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/editors/TEditTrack.h"
#include "view/navigation/RoadRequests.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/LineEditor.h"
#include "waypoints/routes/TRuta.h"

RoadFollower::RoadFollower(TVisor_VarnoGPS& view) : view_(view) {}
RoadFollower::~RoadFollower() = default;

bool RoadFollower::Active() const {
    return view_.Tool<LineEditor>().mode == LineEditor::AlongRoads && view_.Tool<TEditTrack>().Track();
}

TPuntoCoord RoadFollower::TrackEnd() const {
    const TVolGPS* track = Active() ? view_.Tool<TEditTrack>().Track() : nullptr;
    return track && track->NumeroPuntos() ? track->puntos[track->NumeroPuntos() - 1].Coord : TPuntoCoord();
}

bool RoadFollower::Actu_Alternativas_TrackEdit() {
    // 0.01 degrees squared; with some 111 km to a degree of latitude that is 1.1 km.
    constexpr double kFarthestDistance2 = 0.0001;  // squared degrees: about a kilometre
    ways.Vacia();
    // Noted before the search, so that painting doesn't repeat it for the same end.
    shownEnd_ = TrackEnd();
    TPuntoCoord onRoad;
    const bool found =
        shownEnd_.Rellenado() && view_.Datos().Mapas().BuscaPuntoVectorial(
                                     shownEnd_, kNoNode, kFarthestDistance2, false, onRoad, &ways);
    // Once the mode is left, TrackEnd is empty, and so is shownEnd_; the two agree, and the next
    // painting starts no new search.
    if (LineEditor& editor = view_.Tool<LineEditor>(); !found && editor.mode == LineEditor::AlongRoads)
        editor.mode = LineEditor::Plain, shownEnd_ = TPuntoCoord();
    ShowList(true);
    return found;
}

void RoadFollower::ShowList(bool refill) {
    // Without ways, or without a running wxWidgets application, no window is made.
    if (!ways.Alternativas.Numero() || !wxTheApp) {
        if (list_) list_->Hide();
        return;
    }
    if (!list_) {
        list_ = std::make_unique<TForm_Alternativas_Ruta>();
        // The callbacks hold `this`, which is sound because the list is owned here.
        list_->onSelect = [this](int index) { ways.Senyalado = index, view_.Repaint(); };
        list_->onTake = [this](int index) { Crece_Lineas_Edit_Alternativas(index); };
    }
    VectorS<DString> texts;
    for (const TAlternativaRuta& way : ways.Alternativas) texts.Anyade(way.Texto);
    list_->Activa(texts, ways.Senyalado, refill);
}

// ---- Growing

void RoadFollower::Append(std::span<const TPuntoCoord> places) {
    TEditTrack& edited = view_.Tool<TEditTrack>();
    edited.ReachEnd();
    if (!Active() || places.empty()) return;
    TCjtoPolilineasCoords& lines = *view_.Tool<LineEditor>().lines;
    // A way usually starts where the track ends: with B as the last vertex, the places B, C, D add
    // just C and D.
    for (const TPuntoCoord& place : places)
        if (lines[0].Vertices().empty() || place != lines[0].Vertices().back()) lines[0].AddVertex(place);
    lines[0].TeModifique();
    lines.punto_ini_sel = lines[0].puntos.Numero() - 1;
    const TPuntoCoord end = places.back();
    edited.Commit();
    Actu_Alternativas_TrackEdit();
    view_.Tool<CameraGlide>().KeepInView(end);
    view_.Invalidate(nullptr);
}

void RoadFollower::Crece_Lineas_Edit_Alternativas(int index) {
    // Also ends a click that met no arrow, whose index is -1.
    if (!ways.Alternativas.Existe(index)) return;
    // A copy, because Append searches anew and empties the list that the original is in.
    TPolilineaCoords road = ways.Alternativas[index].Polilinea;
    // The track is to end on the node itself, from which the next search starts.
    road.Vertices().back() = ways.Alternativas[index].Nodo_Fin;
    Append(road.Vertices());
}

void RoadFollower::Navega_TrackEdit_Hasta(const TPuntoCoord& place) {
    TRuta route;
    TDadesCamiCurt request;
    request.Punto_Inicio = TrackEnd(), request.Punto_Fin = place;
    request.Puntos_Detalle = 0;
    request.Ruta = &route;
    // Without a track end there is nothing to start from, and the user isn't told anything.
    if (!request.Punto_Inicio.Rellenado()) return;
    TellWayOfTravelling(view_);  // it may be why there is no way
    if (!BuscaTramoVectorial_Thr(view_, request)) return;
    TPolilineaCoords way;
    Convierte_Ruta_Polilinea(route, way);
    Append(way.Vertices());
}

// ---- On the map

void RoadFollower::Pinta_Alternativas_Ruta() {
    // Catches changes of the end that didn't come through Append, such as an undo, at the next
    // painting.
    if (TrackEnd() != shownEnd_) Actu_Alternativas_TrackEdit();
    ways.Pinta(view_.idc);
}

void RoadFollower::MouseOver(const TPointIG& pixel) {
    // Nothing is refreshed unless the ways report a change; the list is then updated without being
    // refilled.
    if (!ways.Pinta_MouseOver(view_.idc, pixel)) return;
    ShowList(false);
    view_.Repaint();
}

bool RoadFollower::Click(const TPointIG& pixel) {
    const int index = Active() ? ways.Busca(view_.idc, pixel) : -1;
    Crece_Lineas_Edit_Alternativas(index);
    return index >= 0;
}
