/*
 * Keeps a line that mirrors a track, or the part of a long one around the place in use, and
 * carries changes between the two. Indices of the line count from first_, those of the track from
 * its start. Hold picks the part and CopyFromTrack fills the line; the track's version tells
 * Refresh whether it has fallen behind. Commit finds the stretch where the two differ and hands it
 * to ChangePoints, which stores the old points for undo before the edit runs. Undone ranges wait
 * in undone_ for Redo while the track's version stays as noted.
 */
#include "view/editors/TEditTrack.h"

#include <algorithm>
#include <ranges>

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/GroundHeights.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "tracks/analysis/PointsReplaced.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TrackTools.h"
#include "view/commands/Edits.h"
#include "view/commands/PointDeletion.h"
#include "view/editors/PointRangeUndo.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"

namespace {

constexpr float kNoGround = -9999;
constexpr int kLongTrack = 20000, kAround = 5000;  // points; those held on each side of the place in use
constexpr float kPickPixels = 30;

// A measured altitude stays. Without times nothing was measured, nor was the height of the ground itself.
std::optional<float> AltitudeFromGround(const TVolGPS& track, const TPuntoCoord& from,
                                        const TPuntoCoord& to) {
    constexpr float kSame = 1;  // metres
    GroundHeights* const ground = track.Ground();
    if (!ground || !ground->HasModels()) return std::nullopt;
    // With times, the altitude follows the ground only if it lay on it before: at 512.9 over
    // ground of 512.4 the point takes the new height, at 530 it keeps its own.
    if (!track.Track_sin_Fecha()) {
        const std::optional<float> before = ground->Below(from);
        if (!before || std::abs(*before - from.alt) >= kSame) return std::nullopt;
    }
    return ground->Below(to);
}

}  // namespace

TEditTrack::TEditTrack(TVisor_VarnoGPS& view) : view_(view) {}
TEditTrack::~TEditTrack() = default;

TVolGPS* TEditTrack::Track() const {
    // The line editor may have been given other lines by now; then nothing is being edited here,
    // though lines_ still exists.
    if (!lines_ || view_.Tool<LineEditor>().lines != lines_.get()) return nullptr;
    return static_cast<TVolGPS*>(static_cast<TElementoGPS*>(track_));
}

void TEditTrack::Inicia(TVolGPS& track, int point) {
    view_.Aborta2();
    view_.Anula_ZoomPan();
    lines_ = std::make_unique<TCjtoPolilineasCoords>();
    lines_->NewFeature();
    lines_->Crea_Rects();
    track_ = &track;
    if (point < 0) point = track.NumeroPuntos() - 1;
    first_ = 0;
    // first_ is still 0, so the point counts from the track's start; Hold then moves the marks to
    // the part it picks. An empty track gives -1 above, hence the max.
    lines_->Set_Modo_Edit_Polilinea(0, std::max(point, 0), view_.idc);
    Hold(track, point, point);

    LineEditor& editor = view_.Tool<LineEditor>();
    editor.lines = lines_.get();
    editor.mode = LineEditor::Plain;
    view_.SetEstado(VIEW_EditingTrack);
    view_.SetObjetoSeleccionado(&track, point, true);
    view_.Actu_Checks_Global();
    view_.Invalidate(nullptr);
}

void TEditTrack::Aborta() {
    if (LineEditor& editor = view_.Tool<LineEditor>(); lines_ && editor.lines == lines_.get()) {
        editor.Set_Estado_Normal();
        editor.mode = LineEditor::Plain;
    }
    track_ = {};
}

bool TEditTrack::CancelaTrackEditando(const TElementoGPS* e) {
    // Climbs from the edited track through its parents, so `e` may be the track itself or whatever
    // it lies in.
    TElementoGPS* holder = Track();
    while (holder && holder != e) holder = holder->padre;
    if (holder) Aborta();
    return holder;
}

// ---- The part that the line holds

bool TEditTrack::IsLong(const TVolGPS& track) const { return track.NumeroPuntos() > kLongTrack; }

int TEditTrack::SelectedPoint() const {
    return lines_ && lines_->punto_ini_sel >= 0 ? first_ + lines_->punto_ini_sel : -1;
}

int TEditTrack::LastMarkedPoint() const {
    return std::max(SelectedPoint(),
                    lines_ && lines_->punto_fin_sel >= 0 ? first_ + lines_->punto_fin_sel : -1);
}

void TEditTrack::Hold(const TVolGPS& track, int first, int last) {
    const int count = track.NumeroPuntos(), before = first_;
    // For 50,000 points and the place 30,000 the part begins at 25,000, and held_ is 35,001 -
    // 25,000 = 10,001.
    first_ = IsLong(track) ? std::max(first - kAround, 0) : 0;
    held_ = (IsLong(track) ? std::min(last + kAround + 1, count) : count) - first_;
    // The marks are indices of the line, so they shift with its start: when first_ goes from
    // 25,000 to 27,000, mark 4,000 becomes 2,000. One that falls before the new start becomes -1,
    // none; CopyFromTrack pulls back those beyond the end.
    for (int* point : {&lines_->punto_ini_sel, &lines_->punto_fin_sel, &lines_->punto_ancla})
        if (*point >= 0) *point = std::max(*point + before - first_, -1);
    CopyFromTrack(track);
}

void TEditTrack::CopyFromTrack(const TVolGPS& track) {
    std::vector<TPuntoCoord> places;
    places.reserve(held_);
    for (const TPuntVol& point : track.puntos.Block().subspan(first_, held_)) places.push_back(point.Coord);
    TPolilineaCoords& line = (*lines_)[0];
    line.SetVertices(places);
    line.TeModifique();
    const int last = std::max(held_ - 1, 0);
    for (int* point : {&lines_->punto_ini_sel, &lines_->punto_fin_sel, &lines_->punto_ancla})
        *point = std::clamp(*point, -1, last);
    version_ = track.Version();
}

void TEditTrack::Refresh() {
    const TVolGPS* const track = Track();
    if (!track) return Aborta();
    if (track->Version() != version_) {
        // Others may have shortened the track: with point 900 selected and 500 points left, 499 is
        // used. Without a selection it is point 0.
        const int point = std::clamp(SelectedPoint(), 0, std::max(track->NumeroPuntos() - 1, 0));
        Hold(*track, point, point);
    }
    lines_->linea_sel = 0;
}

void TEditTrack::Reach(const TPointIG& pixel, bool withSelection) {
    Refresh();
    const TVolGPS* const track = Track();
    float distance = kPickPixels;
    int point = -1;
    if (!track || !IsLong(*track) || view_.Tool<LineEditor>().LiesOnSelectedPoint(pixel) ||
        (!track->PickPoint(view_.idc, pixel, distance, point) &&
         !track->PickSegment(view_.idc, pixel, distance, point)))
        return;
    const int margin = kAround / 2, count = track->NumeroPuntos();
    // Held means with 2,500 points to spare on each side, unless the part ends there with the
    // track. In a part from 25,000 to 35,000, point 28,000 changes nothing, while 33,000 brings a
    // new part.
    const bool held = (point >= first_ + margin || first_ == 0) &&
                      (point < first_ + held_ - margin || first_ + held_ == count) && point >= first_ &&
                      point < first_ + held_;
    if (held) return;
    int first = point, last = point;
    // With a selection the new part has to span the marks as well as the point, or the range
    // between them would not fit in the line.
    for (int* selected : {&lines_->punto_ini_sel, &lines_->punto_fin_sel, &lines_->punto_ancla}) {
        if (!withSelection) *selected = -1;
        if (*selected < 0) continue;
        first = std::min(first, first_ + *selected), last = std::max(last, first_ + *selected);
    }
    Hold(*track, first, last);
}

void TEditTrack::ReachEnd() {
    Refresh();
    const TVolGPS* const track = Track();
    if (track && first_ + held_ < track->NumeroPuntos())
        Hold(*track, track->NumeroPuntos() - 1, track->NumeroPuntos() - 1);
}

void TEditTrack::ReachAll() {
    Refresh();
    const TVolGPS* const track = Track();
    if (track && held_ < track->NumeroPuntos()) Hold(*track, 0, track->NumeroPuntos() - 1);
}

// ---- Changes

void TEditTrack::Commit() {
    TVolGPS* const track = Track();
    if (!track) return;
    TPolilineaCoords& feature = (*lines_)[0];
    const std::span<const TPuntoCoord> line = feature.Vertices();
    // Narrows the change by what line and track share at the front, then at the back. If vertex 4
    // of 10 was moved, first is 4 and both ends are 5; if one was inserted before it, oldEnd is 4
    // and newEnd 5. Both scans stop at the shorter end, so equal neighbours aren't counted twice.
    int first = 0, oldEnd = held_, newEnd = int(line.size());
    const auto same = [&](int point, int vertex) {
        return track->puntos[first_ + point].Coord == line[vertex];
    };
    while (first < std::min(oldEnd, newEnd) && same(first, first)) first++;
    while (first < std::min(oldEnd, newEnd) && same(oldEnd - 1, newEnd - 1)) oldEnd--, newEnd--;
    if (first == oldEnd && first == newEnd) return;
    const auto begins = [&](int point) {
        return track->PuntoExiste(first_ + point) && !track->puntos[first_ + point].Estado.joined;
    };
    // What is drawn from one section to the next reaches it.
    if (newEnd > first && newEnd != oldEnd && newEnd < std::ssize(line) &&
        std::ranges::any_of(std::views::iota(first, oldEnd + 1), begins)) {
        // Copied first, since inserting may move the vertices; `line` must not be read after this.
        // The extra vertex counts as added, so the new piece ends at the place of the next kept
        // point.
        const TPuntoCoord next = line[newEnd];
        feature.InsertVertices(newEnd++, {&next, 1});
    }
    const int at = first_ + first, removed = oldEnd - first, added = newEnd - first;
    constexpr float kAnywhere = 2e7f;  // metres: who redraws a piece deletes no places
    const bool changed = ChangePoints(
        *track, at, removed, added, [&] { Replace(*track, at, removed, added, kAnywhere); }, kAnywhere);
    if (!Track()) return;
    // The line already has these points, so taking over version and length saves a fresh copy.
    // After a refusal the line goes back to what the track has.
    if (changed)
        version_ = track->Version(), held_ += newEnd - oldEnd;
    else
        CopyFromTrack(*track);
    view_.SetObjetoSeleccionado(track, SelectedPoint(), true);
}

// A signature goes with the change, and only a copy of the whole track brings it back.
bool TEditTrack::ChangePoints(TVolGPS& track, int first, int removed, int added,
                              const std::function<void()>& edit, float reach) {
    if (track.EsSoloLectura() || track.Vuelo_Firmado() || track.en_vivo)
        return ChangeElement(view_, track, [&] { return edit(), true; });
    view_.Tool<Removals>().Finish();
    const CompleteEdit complete(view_.Datos().undo, track);
    // A pure deletion may hand waypoints to points farther off, so the range is widened to those,
    // or undo would miss them. If deleting 3 points widens it to 7, 4 are expected afterwards.
    const auto [begin, end] =
        added ? std::pair(first, first + removed) : WithNewPlaces(track, first, first + removed, reach);
    const double steady = SteadySpeed(track);
    // What is drawn on to a recording, at either end, took time, too.
    const bool isMissed =
        steady <= 0 && !removed && IsRecorded(track) && (!first || first == track.NumeroPuntos());
    const double speed = isMissed ? track.Distancia_Total() / track.Duracion() : steady;
    const double recordedFrom = isMissed ? track.puntos[0].Temps.segs : 0;
    Remember(
        std::make_unique<PointRange>(track, begin, end - begin, end - begin - removed + added, steady > 0));
    edit();
    if (speed > 0 && track.NumeroPuntos())
        Retime(track, std::max(first - 1, 0), std::min(first + added, track.NumeroPuntos() - 1), speed);
    // Points drawn in front must not delay the recording: puntos[added] is the former first point,
    // and the shift gives it back its recorded time.
    if (isMissed && !first) ShiftTimes(track, 0, recordedFrom - track.puntos[added].Temps);
    view_.Modificado_Objetos(false, &track);
    return true;
}

// As many points as before were moved; otherwise the old ones give way to new ones, which are made on a copy
// of the points around.
void TEditTrack::Replace(TVolGPS& track, int first, int removed, int added, float reach) {
    const std::span<const TPuntoCoord> line = (*lines_)[0].Vertices();
    if (removed == added) {
        const PointsReplaced change(track, first, removed, added);
        for (int i = first; i < first + added; i++) {
            TPuntVol& point = track.puntos[i];
            const TPuntoCoord from = std::exchange(point.Coord, line[i - first_]);
            point.Coord.alt = from.alt;
            point.AlturaSuelo = -1;
            if (const auto altitude = AltitudeFromGround(track, from, point.Coord))
                point.SetAltura(*altitude);
            TakeWaypointAlong(point, from);
        }
        return change.Tell();
    }
    // Comes before the copy below is taken; otherwise the exchange would put back neighbours
    // without the waypoints they have just received.
    const bool moved = !added && MoveWaypointsOff(
                                     track, [=](int i) { return i >= first && i < first + removed; }, reach);
    // One neighbour on each side comes along: with first 10 and removed 2 the copy has points 9 to
    // 12, and the change starts at its index 1.
    const int begin = std::max(first - 1, 0), end = std::min(first + removed + 1, track.NumeroPuntos());
    const int at = first - begin;
    TVolGPS part;
    part.puntos.Insert(0, std::as_const(track.puntos).Block().subspan(begin, end - begin));
    PointBlock leaving(nullptr);
    for (int i = at; added && i < at + removed; i++)
        if (part.puntos[i].Baliza()) leaving.Anyade(TPuntVol(nullptr, std::as_const(part.puntos[i])));
    if (removed) part.RemovePoints([=](int i) { return i >= at && i < at + removed; });
    for (int i = 0; i < added; i++) {
        TPuntoCoord place = line[first - first_ + i];
        place.alt = view_.Datos().Altura_Suelo(place, true, kNoGround);
        part.Inserta_Punto(at + i, place, false);
    }
    for (TPuntVol& point : leaving) MoveWaypointToNearest(point, part);
    ExchangePoints(track, begin, end - begin, part.puntos);
    if (moved) track.TeModifique();
}

void TEditTrack::DeleteMarkedPoints() {
    Refresh();
    TVolGPS* const track = Track();
    const int first = SelectedPoint();
    if (!track || !track->PuntoExiste(first)) return;
    const int last = LastMarkedPoint(), count = last - first + 1;
    if (!MayDeletePoints(*track, [=](int i) { return i >= first && i <= last; })) return;
    if (!ChangePoints(*track, first, count, 0, [&] { Replace(*track, first, count, 0); }) || !Track()) return;
    // The line still has the deleted points until Select copies it again. After deleting 40 to 44,
    // point 39 is selected.
    Select(*track, std::max(first - 1, 0));
}

void TEditTrack::MakeCurrent(const TElementoGPS* e, int point) {
    const TVolGPS* const track = Track();
    const bool isDrawing = view_.Tool<LineEditor>().mode != LineEditor::Plain;  // that goes on where it was
    if (!track || e != track || isDrawing || !track->PuntoExiste(point) || point == SelectedPoint()) return;
    // Hold changes first_, so the index in the line has to be worked out after it.
    Hold(*track, point, point);
    lines_->Set_Modo_Edit_Polilinea(0, point - first_, view_.idc);
}

void TEditTrack::Select(const TVolGPS& track, int point) {
    Hold(track, point, point);
    view_.Tool<LineEditor>().Edita_Polilinea(0, point - first_);
}

// ---- Undo and redo

void TEditTrack::Remember(std::unique_ptr<PointRange> range) {
    auto step = std::make_unique<PointRangeUndo>(std::move(range), *this);
    // Once the undo list accepts the step it owns it; otherwise the step is destroyed here, with
    // its range.
    if (view_.Datos().undo.Empila_UndoV(step.get())) static_cast<void>(step.release());
}

bool TEditTrack::UndoRange(std::unique_ptr<PointRange> range) {
    // After a change from elsewhere the waiting ranges no longer fit the track. Several undos in a
    // row keep the noted version, so the list grows.
    if (!CanRedo()) undone_.clear();
    const auto before = Track() ? Track()->Version() : 0;
    if (!range->Swap()) return false;
    if (!Track() || Track()->Version() == before) return true;  // it was another track's
    Select(*Track(), range->LastChanged());
    undone_.push_back(std::move(range));
    undoneVersion_ = Track()->Version();
    return true;
}

bool TEditTrack::CanRedo() const {
    return !undone_.empty() && Track() && Track()->Version() == undoneVersion_;
}

void TEditTrack::Redo() {
    if (!CanRedo()) return;
    std::unique_ptr<PointRange> range = std::move(undone_.back());
    // Last undone, first redone. The range leaves the list before the swap, so one that fails is
    // not tried again.
    undone_.pop_back();
    const CompleteEdit complete(view_.Datos().undo, *Track());
    if (!range->Swap()) return;
    undoneVersion_ = Track()->Version();
    Select(*Track(), range->LastChanged());
    // Swap left the points from before the redo in the range, so it serves as an undo step again.
    Remember(std::move(range));
    view_.Modificado_Objetos(false, Track());
}
