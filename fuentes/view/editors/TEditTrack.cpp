#include "view/editors/TEditTrack.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "view/commands/Edits.h"
#include "view/editors/PointRangeUndo.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"

namespace {

constexpr float kNoGround = -9999;

}  // namespace

TEditTrack::TEditTrack(TVisor_VarnoGPS& view) : view_(view) {}
TEditTrack::~TEditTrack() = default;

TVolGPS* TEditTrack::Track() const {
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
    lines_->Set_Modo_Edit_Polilinea(0, std::max(point, 0), view_.idc);
    CopyFromTrack(track);

    LineEditor& editor = view_.Tool<LineEditor>();
    editor.ForgetUndo();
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
        editor.ForgetUndo();
    }
    track_ = {};
}

bool TEditTrack::CancelaTrackEditando(const TElementoGPS* e) {
    TElementoGPS* holder = Track();
    while (holder && holder != e) holder = holder->padre;
    if (holder) Aborta();
    return holder;
}

void TEditTrack::CopyFromTrack(const TVolGPS& track) {
    std::vector<TPuntoCoord> places;
    places.reserve(track.NumeroPuntos());
    for (const TPuntVol& point : track.puntos) places.push_back(point.Coord);
    TPolilineaCoords& line = (*lines_)[0];
    line.SetVertices(places);
    line.TeModifique();
    const int last = std::max(track.NumeroPuntos() - 1, 0);
    lines_->punto_ini_sel = std::min(lines_->punto_ini_sel, last);
    lines_->punto_fin_sel = std::min(lines_->punto_fin_sel, last);
    version_ = track.Version();
}

void TEditTrack::Refresh() {
    const TVolGPS* const track = Track();
    if (!track) return Aborta();
    if (track->Version() != version_) CopyFromTrack(*track);
    lines_->linea_sel = 0;
}

void TEditTrack::Commit() {
    TVolGPS* const track = Track();
    if (!track) return;
    const std::span<const TPuntoCoord> line = (*lines_)[0].Vertices();
    int first = 0, oldEnd = track->NumeroPuntos(), newEnd = int(line.size());
    while (first < std::min(oldEnd, newEnd) && track->puntos[first].Coord == line[first]) first++;
    while (first < std::min(oldEnd, newEnd) && track->puntos[oldEnd - 1].Coord == line[newEnd - 1])
        oldEnd--, newEnd--;
    if (first == oldEnd && first == newEnd) return;
    const bool changed = Change(*track, first, oldEnd - first, newEnd - first);
    if (!Track()) return;
    if (changed)
        version_ = track->Version();
    else
        CopyFromTrack(*track);
    view_.SetObjetoSeleccionado(track, lines_->punto_ini_sel, true);
}

// A signature goes with the change, and only a copy of the whole track brings it back.
bool TEditTrack::Change(TVolGPS& track, int first, int removed, int added) {
    if (track.EsSoloLectura() || track.Vuelo_Firmado() || track.en_vivo)
        return ChangeElement(view_, track, [&] { return Replace(track, first, removed, added), true; });
    view_.Tool<Removals>().Finish();
    Remember(std::make_unique<PointRange>(track, first, removed, added));
    Replace(track, first, removed, added);
    view_.Modificado_Objetos(false, &track);
    return true;
}

// As many points as before were moved; otherwise the old ones give way to new ones.
void TEditTrack::Replace(TVolGPS& track, int first, int removed, int added) {
    const std::span<const TPuntoCoord> line = (*lines_)[0].Vertices();
    const bool moved = removed == added;
    if (!moved && removed) track.RemovePoints([=](int i) { return i >= first && i < first + removed; });
    for (int i = first; i < first + added; i++) {
        TPuntoCoord place = line[i];
        if (moved) {
            place.alt = track.puntos[i].Coord.alt;
            track.puntos[i].Coord = place;
        } else {
            place.alt = view_.Datos().Altura_Suelo(place, true, kNoGround);
            track.Inserta_Punto(i, place, false);
        }
    }
    track.TeModifique();
}

void TEditTrack::DeleteMarkedPoints() {
    Refresh();
    TVolGPS* const track = Track();
    if (!track || !track->PuntoExiste(lines_->punto_ini_sel)) return;
    const int first = lines_->punto_ini_sel, last = std::max(first, lines_->punto_fin_sel);
    if (!Change(*track, first, last - first + 1, 0) || !Track()) return;
    CopyFromTrack(*track);
    view_.Tool<LineEditor>().Edita_Polilinea(0, std::max(first - 1, 0));
}

// ---- Undo and redo

void TEditTrack::Remember(std::unique_ptr<PointRange> range) {
    auto step = std::make_unique<PointRangeUndo>(std::move(range), *this);
    if (view_.Datos().undo.Empila_UndoV(step.get())) static_cast<void>(step.release());
}

bool TEditTrack::UndoRange(std::unique_ptr<PointRange> range) {
    if (!CanRedo()) undone_.clear();
    const auto before = Track() ? Track()->Version() : 0;
    if (!range->Swap()) return false;
    if (!Track() || Track()->Version() == before) return true;  // it was another track's
    undone_.push_back(std::move(range));
    undoneVersion_ = Track()->Version();
    return true;
}

bool TEditTrack::CanRedo() const { return !undone_.empty() && Track() && Track()->Version() == undoneVersion_; }

void TEditTrack::Redo() {
    if (!CanRedo()) return;
    std::unique_ptr<PointRange> range = std::move(undone_.back());
    undone_.pop_back();
    if (!range->Swap()) return;
    undoneVersion_ = Track()->Version();
    Remember(std::move(range));
    view_.Modificado_Objetos(false, Track());
}
