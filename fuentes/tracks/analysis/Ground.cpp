// The ground below the points of a track.
#include "elements/GroundHeights.h"
#include "elements/fields/Fields.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr float kNotAsked = -1, kAskedInVain = -2;

// Nothing else changes with the ground, so the sections stay.
void NoteGround(TVolGPS& track, bool known) {
    TrackCache& cache = track.Cache();
    track.con_suelo = cache.steps.ground = known;
    if (cache.settled_steps) cache.settled_steps->ground = known;
    for (StepSums& run : cache.runs) run.ground = known;
    cache.Changed(true);
}

}  // namespace

// A height held by the point wins over the models, unless it was painted for the 3D view or is
// older than they are. The models are asked only for a point of a track that has a position, and
// the answer isn't stored here. Without either the result is empty.
std::optional<float> GroundBelow(const TPuntVol& point) {
    const bool of_track = point.padre && point.padre->Tipo() == OBJ_Track;
    const auto* track = of_track ? static_cast<const TVolGPS*>(point.padre) : nullptr;
    // The 3D view makes do with coarse heights, and spans the holes of a model.
    const bool holds = !point.Estado.painted_ground && !(track && track->HasOldGround());
    if (holds && point.AlturaSuelo != kNotAsked && point.AlturaSuelo != kAskedInVain)
        return point.AlturaSuelo;
    GroundHeights* models = track && point.Coord.Rellenado() ? track->Ground() : nullptr;
    return models ? models->Below(point.Coord) : std::nullopt;
}

// The count of ground changes is added above bit 40, apart from the track's own epoch as long as
// that stays below 2^40. Altitude depends on the ground only where the track has neither GPS nor
// barometric altitudes.
unsigned long long EpochOf(const TVolGPS& track, TEnumCampo field) {
    constexpr int kModelsShift = 40;
    const bool on_ground = field == CAMPO_Altitude && !track.con_altura_gps && !track.con_altura_baro;
    const bool of_ground = on_ground || IsOneOf(field, {CAMPO_GroundAltitude, CAMPO_HeightAboveGround});
    return track.Cache().epoch + (of_ground ? uint64_t(GroundHeights::Changes()) << kModelsShift : 0);
}

bool TVolGPS::HasOldGround() const { return ground_models && ground_models != GroundHeights::Changes(); }

void TVolGPS::BeginGroundOfModels() {
    if (con_suelo && !ground_models) return;  // the file's own stay
    // This has to be asked before ground_models is renewed, as HasOldGround compares the two.
    const bool old = HasOldGround();
    ground_models = GroundHeights::Changes();
    if (!old) return;
    // With con_suelo set the heights of all points came from the former models; otherwise only the
    // painted ones are forgotten.
    for (TPuntVol& point : puntos)
        if (con_suelo || point.Estado.painted_ground) point.AlturaSuelo = kNotAsked;
    NoteGround(*this, false);
}

void TVolGPS::EndGroundOfModels() { NoteGround(*this, true); }
