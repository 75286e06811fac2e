// Everything that follows from the points of a track: computed anew, or carried on over appended points.
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/fields/Fields.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "tracks/TrackCache.h"
#include "tracks/WrittenPoints.h"
#include "tracks/flight/WindPass.h"

namespace {

// Sums up a track's points in one forward pass and turns the sums into its published figures, then
// runs a second pass for energy. A full run mends the points' flags first, because the summing
// goes by them, then sums, builds the search boxes, publishes, and leaves wind, sections and
// energy for last. Appended or replaced points reuse the sums held in the TrackCache where that
// gives the same result, and otherwise fall back to TeModifique. The cache's version, layout and
// `recalcular` together decide whether stored sums may be used, so each path has to keep them in
// step.
constexpr int kPointsOfSlowJob = 500000;  // some 0.1 s
// RunSteps appends just the last run that a piece has produced, so a piece must not be longer than
// one run.
constexpr int kPointsPerReport = StepPass::kRun;
constexpr int kSensorColumns = 3;
constexpr double kDeadVario = 0.01;  // m/s between the highest and the lowest

// Runs `work` on a worker, with a wait window, when it is long and nobody else shows its progress.
bool RunWithProgress(TVolGPS& track, int points, TMonitorProc* monitor,
                     std::function<bool(TMonitorProc*)> work) {
    // A caller with a monitor shows the progress itself. It also learns of a stop only through the
    // return value, as the version is noted as cancelled on the slow path alone.
    if (monitor || points < kPointsOfSlowJob) return work(monitor);
    // The lambda captures nothing so that it converts to a plain function pointer; `work` travels
    // through the void pointer and outlives the call.
    const auto job = [](void* data, DString&, TMonitorProc* m) {
        return (*static_cast<std::function<bool(TMonitorProc*)>*>(data))(m);
    };
    DString error;
    // While this is set, Recalculate and UpdateEnergy return at once and CatchUp starts nothing,
    // so whatever asks for figures during the wait cannot begin a second job on the same points.
    track.Cache().in_job = true;
    // "Computing the track's figures..."
    const bool done =
        Ejecuta_Proceso_Lento(job, &work, error, PtrIdiomaDef->Vuelos[20400], PtrIdiomaDef->ProgramName());
    track.Cache().in_job = false;
    // CatchUp and UpdateEnergy compare this with the current version and do not start the same
    // work again until a change gives the track a new one.
    if (!done) track.Cache().cancelled = track.Version();
    return done;
}

// Calls run(end) for growing ends up to `last_end`; false: cancelled.
bool RunInPieces(int start, int last_end, TMonitorProc* monitor, const std::function<void(int)>& run) {
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, last_end - start);
    while (start < last_end) {
        const int size = std::min(kPointsPerReport, last_end - start);
        // `start` moves first, so `run` gets the end of the piece, one past its last point. With
        // nothing left to do there is no call at all and the result is true.
        run(start += size);
        if (monitor && !monitor->Incre(size)) return false;
    }
    return true;
}

bool HasValidFix(const TPuntVol& p) { return p.Estado.valid_fix && p.Coord.Verifica_NoAberrante(); }
// An altitude counts without a valid fix only where the point has no coordinates at all, as with a
// barometer alone. One that belongs to a position marked invalid does not.
bool HasValidAltitude(const TPuntVol& p) {
    return p.Estado.valid_altitude && (p.Estado.valid_fix || !p.Coord.Rellenado());
}

// Phones write 0 m until they know the height. Then the first other one is far, and nobody climbs there so
// steeply or so fast; between the points of a drawn way he may.
int CountUnknownAltitudes(const PointBlock& points, AltitudeSource source) {
    constexpr double kFar = 100;                           // metres
    constexpr double kLongestWay = 2, kLongestTime = 0.2;  // metres and seconds for each metre of height
    int zeros = 0;
    for (int i = 0; i < points.Numero(); i++) {
        const float altitude = points[i].Altura(source);
        // Points without an altitude are passed over, but those lying before the last zero are
        // still within the count that is returned.
        if (altitude <= -999) continue;
        if (altitude == 0) {
            zeros = i + 1;
            continue;
        }
        const double height = std::abs(altitude);
        // No zeros at the start, or a first height within 100 m of zero, means that the zeros may
        // be real.
        if (!zeros || height <= kFar) return 0;
        const TPuntVol& last = points[zeros - 1];
        const double seconds = points[i].Temps - last.Temps;
        const bool fast = seconds > 0 && seconds < kLongestTime * height;
        // For a first height of 400 m the zeros are unknown if it comes less than 80 s after the
        // last zero, or less than 800 m from it. Times that stand still or fall back say nothing
        // about speed, so then the distance alone decides.
        return fast || Distancia(last.Coord, points[i].Coord) < kLongestWay * height ? zeros : 0;
    }
    // A track that is at zero throughout keeps its zeros.
    return 0;
}

// The enum values serve as indices, and ForgetUnknownAltitudes unpacks the result as barometric
// first, then GPS.
std::array<int, 2> CountUnknownAltitudes(const PointBlock& points) {
    std::array<int, 2> counts;
    for (const AltitudeSource source : {AltitudeSource::Barometric, AltitudeSource::Gps})
        counts[size_t(source)] = CountUnknownAltitudes(points, source);
    return counts;
}

// The test for a row that only adds sensor values to a fix: dated before it, joined to the track,
// and at exactly the same filled coordinates.
bool StandsThereEarlier(const TPuntVol& point, const TPuntVol& fix) {
    return point.Temps < fix.Temps && point.Coord == fix.Coord && point.Coord.Rellenado() &&
           point.Estado.joined;
}

constexpr double kYear = 365 * 86400;  // nobody goes on after such a pause
constexpr int kMostWrong = 5;          // rows in a run

// Only the sensors count of a few rows that are dated ahead or back, when the way goes on at the time before
// them.
void AddWrongDates(const PointBlock& points, std::vector<bool>& rows) {
    // An empty vector stands for no rows at all, so it must not be indexed.
    const auto is_row = [&](int i) { return !rows.empty() && rows[i]; };
    const int count = points.Numero();
    // `last` is the latest point whose date was accepted. It stays put while rows are marked, so
    // each later point is compared with a good date and not with a wrong one.
    for (int i = 1, last = 0; i < count; i++) {
        if (is_row(i)) continue;
        const double before = points[last].Temps, earliest = points[i].Temps - kWrongDate;
        const bool back = before - kWrongDate > points[i].Temps;
        // Tells whether point k still belongs to the jump that began at i. After a jump ahead that
        // is any time near or beyond that of i; after a jump back it must also lie before the last
        // accepted time.
        const auto is_off = [&](int k) {
            return points[k].Temps >= earliest && (!back || points[k].Temps < before);
        };
        // Looks for the point where the old time resumes, at most kMostWrong rows on. Without a
        // jump `next` stays at i, which counts as off by its own time, and the point is accepted
        // below.
        int next = i;
        if (back || before < earliest)
            while (next < std::min(i + kMostWrong, count - 1) && (is_row(next) || is_off(next))) next++;
        // The jump is real if it outlasts the run, or if what follows is a sensor row or dated
        // before the last accepted point. With W for kWrongDate, times of 0, 3W and W/2 mark the
        // second: W/2 lies below 3W - W and not before 0.
        if (is_off(next) || points[next].Temps < before || is_row(next)) {
            last = i;
            continue;
        }
        // Gives the vector its size at the first mark; later calls change nothing.
        rows.resize(size_t(count));
        rows[i] = true;
    }
}

// Leaves out a few at either end that are dated far from all others, of which there are more.
void DropWrongEnds(const PointBlock& points, std::vector<int>& timed) {
    const int count = int(timed.size());
    // At most kMostWrong go at each end, so with more than twice as many at least one remains, and
    // the indices used below stay in range.
    if (count <= 2 * kMostWrong) return;
    const auto time = [&](int k) { return points[timed[k]].Temps.segs; };
    // Apart means a step back by more than kWrongDate or a step ahead by more than a year, from
    // one timed point to the next.
    const auto is_apart = [&](int k) {
        return time(k) < time(k - 1) - kWrongDate || time(k) > time(k - 1) + kYear;
    };
    // Both limits are positions in `timed`. The largest k that qualifies wins, so everything
    // outside the innermost break goes.
    int first = 0, end = count;
    for (int k = 1; k <= kMostWrong; k++) {  // those that are written newest first go on so
        if (is_apart(k) && time(k + 1) >= time(k)) first = k;
        if (is_apart(count - k) && time(count - k - 2) <= time(count - k - 1)) end = count - k;
    }
    // The tail is cut first, since `end` counts from the old beginning.
    timed.resize(size_t(end));
    timed.erase(timed.begin(), timed.begin() + first);
}

// See PointBlock::timed_by.
std::vector<int> FindTimed(const PointBlock& points, bool times_rise, int undated) {
    const int count = points.Numero(), near_start = std::min(kMostWrong, count - 1),
              near_end = std::max(count - 1 - kMostWrong, 0);
    // When more than half of the points have no date, the times are taken as those of a plan, and
    // early ones count too.
    const bool is_plan = undated > count / 2;
    // The usual case needs no list: times rise, dates are all there or mostly absent, and neither
    // end holds a pause of more than a year. An empty result means that each point goes by its own
    // time.
    if (times_rise && (is_plan || !undated) &&
        (!count || std::max(points[near_start].Temps - points[0].Temps,
                            points.Last().Temps - points[near_end].Temps) <= kYear))
        return {};
    std::vector<int> timed, timed_by;
    for (int i = 0; i < count; i++)
        if (!points.IsSensorRow(points[i]) && (is_plan || points[i].Temps >= kYear1990)) timed.push_back(i);
    DropWrongEnds(points, timed);
    if (timed.empty() || int(timed.size()) == count) return {};
    // Each point gets the number of the last timed point at or before it, and those ahead of the
    // first timed one get that one. With 7 points of which 2 and 5 are timed the result is 2, 2,
    // 2, 2, 2, 5, 5.
    for (size_t i = 0, k = 0; i < size_t(count); i++) {
        if (k + 1 < timed.size() && timed[k + 1] <= int(i)) k++;
        timed_by.push_back(timed[k]);
    }
    return timed_by;
}

// Whether these new points leave it as it was what counts in the others, which had those sums.
bool KeepsWhatCounts(const PointBlock& points, const StepSums& others, int first, int end) {
    // With borrowed times, or with some points dated and some not, new points can shift the choice
    // for all others, so no shortcut is taken.
    if (!points.timed_by.empty() || (others.undated && others.undated < others.next)) return false;
    // If all known altitudes were zero, a first other height among the new points may turn those
    // zeros into unknown ones.
    const bool all_at_zero = others.altitude_min == 0 && others.altitude_max == 0;
    // Stays true only for points added at the very end that leave the zeros at the start as they
    // were; then the count of unknown altitudes need not be made again.
    bool keeps_start = end == points.Numero() && first == others.next;
    for (int i = first; i < end; i++) {
        const TPuntVol& point = points[i];
        // While no fix is valid all of them count. A first valid one would end that for the
        // others, and the same goes for altitudes.
        if ((points.all_fixes_count && HasValidFix(point)) ||
            (points.all_altitudes_count && HasValidAltitude(point)))
            return false;
        keeps_start &= !all_at_zero || point.Altura() == 0;
    }
    // Looks at the steps around the change for anything that could mark sensor rows or wrong
    // dates. It begins two runs of kMostWrong earlier, as a new point can complete a run that
    // began before it, and includes the step to the point after the change.
    for (int i = std::max(first - 2 * kMostWrong, 1); i <= end && points.Existe(i); i++)
        if (StandsThereEarlier(points[i], points[i - 1]) ||
            points[i].Temps < points[i - 1].Temps - kWrongDate ||
            points[i].Temps > points[i - 1].Temps + kYear)
            return false;
    return keeps_start || CountUnknownAltitudes(points) == points.unknown_altitudes;
}

// True when more than 10 of 11 points start a section: of 100 points 91 are enough and 90 are not.
// The long long factors keep large counts from overflowing, and an empty track gives false.
bool AllStartSections(int points, int section_starts) { return points * 10LL < section_starts * 11LL; }

// Brings the sums from `start` to the last point. It runs again when it has changed what it went by.
bool RunSteps(TVolGPS& track, const StepSums start, TMonitorProc* monitor) {
    TrackCache& cache = track.Cache();
    const int count = track.NumeroPuntos();
    for (;;) {
        // Each round needs a new pass, because the findings that are asked for below belong to a
        // single run over the points.
        StepPass pass(track.puntos, track.distancias_leidas);
        StepSums settled = start;
        std::vector<StepSums> runs;
        const auto go_on = [&](int end) {
            // A fresh start also keeps the sums of each run for RunStepsAround; going on after
            // appended points only extends the total.
            if (start.next) return pass.Run(settled, end);
            pass.RunInRuns(settled.next, end, settled.last_placed, runs);
            settled.Append(runs.back());
        };
        // `settled` stops before the last point and a copy takes that one in. Points appended
        // later can then go on from `settled` without having to undo the provisional end.
        if (!RunInPieces(start.next, count - 1, monitor, go_on)) return false;
        StepSums all = settled;
        pass.Run(all, count);

        // Some devices record a climb rate that is always 0.
        const bool dead_vario = pass.saw_recorded_vario && all.vario_max - all.vario_min < kDeadVario;
        if (dead_vario)
            for (TPuntVol& point : track.puntos.Block().subspan(start.next)) point.Vario = TPuntVol::kNoVario;
        // In both cases the points now differ from what the pass has read, so they are summed
        // again. Nothing is stored until a round leaves them alone.
        if (dead_vario || pass.filled_distances) continue;
        // After an append the old runs stay and cover fewer points than the sums do;
        // RunStepsAround adds the rest when it needs them.
        if (!start.next) cache.runs = std::move(runs);
        cache.settled_steps = settled;
        cache.steps = all;
        cache.steps_layout = track.puntos.Layout();
        return true;
    }
}

// The same after points gave way to others: sums up the runs that hold them or their neighbours, and moves
// the distances of all later points. False: all must be summed up anew.
bool RunStepsAround(TVolGPS& track, const PointsReplaced& change) {
    TrackCache& cache = track.Cache();
    std::vector<StepSums>& runs = cache.runs;
    PointBlock& points = track.puntos;
    const int count = points.Numero(), grown = change.added - change.removed;
    // The first run that ends beyond point i, which is the run that holds it. Runs store the
    // number after their last point as `next`.
    const auto run_with = [&](int i) {
        return std::ranges::upper_bound(runs, i, {}, &StepSums::next) - runs.begin();
    };
    if (runs.empty() || count < 2) return false;
    // The point before the change is included, since its step leads into the replaced ones. With
    // runs ending at 100, 200 and 300 and point 100 giving way to three, runs 0 and 1 are summed
    // anew from 0 to 202, and the third then ends at 302.
    const size_t from = std::min<size_t>(run_with(std::max(change.first - 1, 0)), runs.size() - 1);
    const size_t to = std::min<size_t>(run_with(change.first + change.removed + 1) + 1, runs.size());
    const bool to_end = to == runs.size();
    // `begin` and `end` are in the new numbering, while the stored runs still hold the old one
    // until they are moved below.
    const int begin = from ? runs[from - 1].next : 0, end = to_end ? count - 1 : runs[to - 1].next + grown;
    const int placed_before = runs[to - 1].last_placed;
    // The run after these started from the last placed point. If that was replaced, or lies before
    // the change, later sums may rest on a step that no longer holds.
    if (!to_end && placed_before >= 0 && placed_before < change.first + change.removed) return false;

    StepPass pass(points, false);
    // Becomes the change in length: the new runs' moving distance less that of the old ones.
    double longer = 0;
    for (size_t run = from; run < to; run++) longer -= runs[run].moving;
    std::vector<StepSums> anew;
    pass.RunInRuns(begin, end, from ? runs[from - 1].last_placed : -1, anew);
    if (anew.empty()) return false;
    for (const StepSums& run : anew) longer += run.moving;
    // Must come before the runs are exchanged, while `to` still points at the first later one.
    // Their own sums stay valid; only their position and their starting distance move.
    for (size_t run = to; run < runs.size(); run++) {
        runs[run].next += grown, runs[run].start += longer;
        if (runs[run].last_placed >= change.first + change.removed) runs[run].last_placed += grown;
    }
    // erase returns the place of the gap, and the new runs go in there, whether they are more or
    // fewer than the old.
    runs.insert(runs.erase(runs.begin() + from, runs.begin() + to), anew.begin(), anew.end());
    if (!to_end && longer != 0)
        for (TPuntVol& point : points.Block().subspan(end)) point.DistAcum += longer;
    pass.RunInRuns(runs.back().next, count - 1, runs.back().last_placed, runs);  // what was appended since

    // The totals are put together from all runs, as extremes cannot be corrected by subtracting
    // the old run.
    StepSums settled;
    for (const StepSums& run : runs) settled.Append(run);
    StepSums all = settled;
    pass.Run(all, count);
    // The replaced points may have held the only real climb rates. RunSteps knows how to drop a
    // dead vario, so that is left to a full run.
    if (pass.saw_recorded_vario && all.vario_max - all.vario_min < kDeadVario) return false;
    cache.settled_steps = settled;
    cache.steps = all;
    cache.steps_layout = points.Layout();
    return true;
}

// A column is listed only when the highest value exceeds its threshold, so a constant pulse of 30
// adds none. Columns are added here and not taken away.
void ListSensors(TVolGPS& track, float pulse, float temperature, float cadence) {
    if (pulse > 30) track.campos_punto.Anyade(CAMPO_HeartRate, kSensorColumns);
    if (temperature > 100) track.campos_punto.Anyade(CAMPO_Temperature, kSensorColumns);
    if (cadence > 3) track.campos_punto.Anyade(CAMPO_Cadence, kSensorColumns);
}

// Takes away a heading column for which the sums counted no heading, and resets the flag in all
// points so that the two agree. An empty track keeps its columns, having shown nothing about them.
void DropDeadHeadings(TVolGPS& track, const StepSums& sums) {
    const int field = track.campos_punto.Busca(CAMPO_Heading);
    if (field < 0 || sums.headings || !track.NumeroPuntos()) return;
    track.campos_punto.Elimina(field);
    for (TPuntVol& point : track.puntos) point.Estado.heading = TFlagsPunt::kNoHeading;
}

void PublishSteps(TVolGPS& track) {
    const StepSums& sums = track.Cache().steps;
    const int count = track.NumeroPuntos();
    ListSensors(track, sums.pulse.highest, sums.highest_temperature, sums.cadence.highest);
    DropDeadHeadings(track, sums);

    track.con_posiciones = sums.valid_extent.low.Rellenado();
    track.con_altura_baro = sums.baro_altitudes && Registro.EsVarnoGPS_Ulsen();
    // Altitudes found only in the coordinates count as those of the GPS, unless the barometric
    // ones are in use.
    track.con_altura_gps = sums.gps_altitudes || (sums.coordinate_altitudes && !track.con_altura_baro);
    track.con_suelo = sums.ground;
    track.con_descripciones = sums.descriptions;
    // Values below -999 mean that no altitude was found; both limits are then 0.
    const bool altitudes = sums.altitude_max >= -999;
    track.altura_min = altitudes ? sums.altitude_min : 0;
    track.altura_max = altitudes ? sums.altitude_max : 0;
    // The fixed maximum can raise the computed one but not lower it.
    if (track.altura_max_fija > 0)
        track.altura_max = std::max(track.altura_max, float(track.altura_max_fija));
    track.vario_min = sums.vario_min, track.vario_max = sums.vario_max;

    if (count) track.salida_resumen = {};  // the points know better
    const double duration = track.Duracion();
    track.sin_fecha = sums.undated > count / 2;
    // Dates without any duration, from three points on. Like mostly undated points, such a track
    // has no usable times, so the plain sums replace those of the moving steps.
    track.duracion_nula = !track.sin_fecha && count > 2 && duration > -1 && duration < 0.1;
    const bool timed = !track.sin_fecha && !track.duracion_nula;
    track.distancia = timed ? sums.moving : sums.plain;
    track.distancia_3d = (timed ? sums.moving_3d : sums.plain_3d).Total();
    track.intervalo_medio = sums.steps ? float(sums.time / sums.steps) : -1;
    track.distancia_media = sums.steps ? float(track.distancia / sums.steps) : 0;
    track.cadencia_media = sums.cadence.Mean(), track.cadencia_max = sums.cadence.max;
    track.vel_sensor_media = sums.wheel.Mean(), track.vel_sensor_max = sums.wheel.max;
    track.pulso_medio = sums.pulse.Mean(), track.pulso_max = sums.pulse.max;
    track.ascenso_acumulado = -2;
    track.recalcular_energia = true;

    // A track that has points but no positions keeps the extent it had. Otherwise it is emptied
    // first, because Widen only adds to it.
    if (track.con_posiciones || !count) track.extremos.Vacia();
    if (track.con_posiciones) sums.extent.Widen(track.extremos);
}

// A single recorded wind column is enough to prevent the computation, and so is a signed flight.
bool WantsWind(const TVolGPS& track) {
    return Registro.EsVarnoGPS_Ulsen() && !track.Vuelo_Firmado() &&
           track.campos_punto.Busca(CAMPO_WindSpeed) < 0 && track.campos_punto.Busca(CAMPO_WindDirection) < 0;
}

void RunEnergy(TVolGPS& track, TMonitorProc* outer) {
    std::optional<EnergyPass>& settled = track.Cache().settled_energy;
    // A pass with the present settings is made for comparison. If the stored one goes on as that
    // would, its work is kept; otherwise the energy is computed from the first point.
    if (const EnergyPass fresh(track); !settled || !settled->GoesOnAs(fresh)) settled = fresh;
    const int count = track.NumeroPuntos();
    RunWithProgress(track, count - settled->Next(), outer, [&](TMonitorProc* monitor) {
        if (!RunInPieces(settled->Next(), count, monitor, [&](int end) { settled->Run(track, end, true); }))
            return false;
        // The end is finished on a copy, so that provisional values do not enter the pass that
        // appended points will continue.
        EnergyPass all = *settled;
        all.Run(track, count, false);
        all.Publish(track);
        track.Cache().timeless_way = all.TimelessWay(track.puntos);
        // Cleared only after a complete run. When stopped, the stored pass keeps its progress and
        // the flag still asks for the rest.
        track.recalcular_energia = false;
        return true;
    });
}

}  // namespace

// A stricter form for a single row, which must carry a pulse as well.
bool RepeatsPlaceEarlier(const TPuntVol& point, const TPuntVol& fix) {
    return point.TieneHRMPulso() && StandsThereEarlier(point, fix);
}

// Time goes on from fix to fix. In a track that is written newest first, who stands somewhere has no such
// rows.
std::vector<bool> FindSensorRows(const PointBlock& points) {
    std::vector<bool> rows;
    const int count = points.Numero();
    // `fix` opens a group, `before` is the previous group's fix and `end` the next one's. For
    // times 10, 20, 12, 15, 30 with the middle three at one place, the group runs from 1 to 4, and
    // points 2 and 3 become rows.
    for (int before = 0, fix = 0, end = 0; fix < count; before = fix, fix = end) {
        for (end = fix + 1; end < count && StandsThereEarlier(points[end], points[fix]);) end++;
        const bool alone = fix == 0 && end == count;
        // No rows are marked if the whole track is one group, or if time falls back from one fix
        // to the next on either side.
        if (end == fix + 1 || alone || points[fix].Temps < points[before].Temps ||
            (end < count && points[end].Temps < points[fix].Temps))
            continue;
        rows.resize(count);
        std::fill(rows.begin() + fix + 1, rows.begin() + end, true);
    }
    return rows;
}

void ForgetUnknownAltitudes(PointBlock& points) {
    const auto [barometric, gps] = CountUnknownAltitudes(points);
    // The two sources may have counts of different length; a point that is unknown in one keeps
    // the altitude of the other.
    for (int i = 0; i < std::max(barometric, gps); i++) {
        TPuntVol& point = points[i];
        if (i < gps) point.AlturaGPS = TPuntVol::kNoAltitude;
        if (i < barometric) point.AlturaBaro = TPuntVol::kNoAltitude;
        // Cleared before Altura() is asked, so that the old zero in the coordinates cannot come
        // back as its answer.
        point.Coord.alt = TBaliza::kNoAltitude;
        point.Coord.alt = point.Altura();
    }
}

void MendStructure(PointBlock& points) {
    int joined = 0, section_starts = 0, undated = 0;
    bool times_rise = true;
    double latest = -INFINITY;
    // These stay true only if no point at all is valid; then the invalid ones are used rather than
    // none.
    points.all_fixes_count = points.all_altitudes_count = true;
    for (const TPuntVol& point : points) {
        if (points.all_fixes_count) points.all_fixes_count = !HasValidFix(point);
        if (points.all_altitudes_count) points.all_altitudes_count = !HasValidAltitude(point);
        // The flag of the first point is left out, as nothing precedes it.
        joined += point.Estado.joined && &point != points.begin();
        section_starts += point.DatosTramo() != nullptr;
        undated += point.Temps < kYear1990;
        times_rise &= point.Temps >= latest;
        latest = point.Temps;
    }
    // Without a single joined point there would be no steps to sum, so all are joined.
    if (!joined)
        for (TPuntVol& point : points) point.Estado.joined = true;
    // Where nearly every point starts a section the marks divide nothing, and they are removed.
    if (AllStartSections(points.Numero(), section_starts))
        for (TPuntVol& point : points) point.SetSectionData(nullptr);
    points.unknown_altitudes = CountUnknownAltitudes(points);
    std::vector<bool> rows;
    // Both kinds of row need a time that falls back somewhere, so rising times save the search.
    // Sensor rows are found first because the search for wrong dates steps over them.
    if (!times_rise) rows = FindSensorRows(points), AddWrongDates(points, rows);
    if (rows != points.sensor_rows) points.sensor_rows = std::move(rows);  // else others may be reading them
    // Comes after the rows are stored, since FindTimed asks the points which of them are sensor
    // rows.
    if (std::vector<int> timed_by = FindTimed(points, times_rise, undated); timed_by != points.timed_by)
        points.timed_by = std::move(timed_by);
    points.passes_some_over = std::ranges::max(points.unknown_altitudes) > 0 || !points.sensor_rows.empty();
}

void TrackCache::Changed(bool only_appended) {
    // One counter serves all tracks, so no two changes share a version, not even those of
    // different tracks.
    static std::atomic<unsigned long long> last = 0;
    version = ++last;
    // Appending leaves the epoch and the stored passes alone, as they can be continued. Any other
    // change drops them.
    if (only_appended) return;
    epoch = version.load();
    boxes_due = true;
    settled_energy.reset();
    ascent.reset(), descent.reset();
    thermals.reset(), wind.reset();
}

unsigned long long TVolGPS::Version() const { return cache_->version; }

const BoxTree& TVolGPS::Boxes() const {
    TrackCache& cache = *cache_;
    std::lock_guard guard(cache.lock);
    // A new layout or another choice of altitude source makes the old boxes useless; mere growth
    // only extends them. The lock covers this because a const method changes the shared cache.
    if (cache.boxes_due || cache.boxes_layout != puntos.Layout() ||
        cache.boxes.Source() != ChosenAltitudeSource())
        cache.boxes.Build(puntos);
    else if (cache.boxes.Count() < puntos.Numero())
        cache.boxes.Extend(puntos);
    cache.boxes_due = false;
    cache.boxes_layout = puntos.Layout();
    return cache.boxes;
}

// Gives null unless the sums cover exactly the present points in their present layout and no
// recalculation is due.
const StepSums* CurrentSums(const TVolGPS& track) {
    const TrackCache& cache = track.Cache();
    const bool current = !track.recalcular && cache.settled_steps &&
                         cache.steps.next == track.NumeroPuntos() &&
                         cache.steps_layout == track.puntos.Layout();
    return current ? &cache.steps : nullptr;
}

// False also when the sums are out of date, so it means "not known to rise".
bool TimesRise(const TVolGPS& track) {
    const StepSums* sums = CurrentSums(track);
    return sums && sums->times_rise;
}

bool DistancesRise(const TVolGPS& track) {
    const StepSums* sums = CurrentSums(track);
    return sums && sums->distances_rise;
}

int FindPoint(const TVolGPS& track, int flags, int first, int last, bool backwards) {
    // Clamping lets callers pass INT_MAX for the end. An empty range finds nothing and gives -1.
    first = std::max(first, 0), last = std::min(last, track.NumeroPuntos() - 1);
    if (!track.recalcular) return track.Boxes().Find(track.puntos, flags, first, last, backwards);
    for (int k = 0; k <= last - first; k++) {  // the boxes may not know of the change
        const int i = backwards ? last - k : first + k;
        if (BoxTree::FlagsOf(track.puntos[i]) & flags) return i;
    }
    return -1;
}

void TVolGPS::Recalculate(bool sections, bool second_pass, bool distances, TMonitorProc* monitor) {
    if (!recalcular || cache_->in_job) return;
    TThreadBlockElem block(*this, false, "TVolGPS::Recalculate");
    // The new version is taken before the work, so a stop is noted against this very attempt.
    cache_->Changed(false);
    // Until the run succeeds no one may go on from the old sums.
    cache_->settled_steps.reset();
    MendStructure(puntos);
    PlaceEndMarks(*this, 0);
    const bool done = RunWithProgress(*this, puntos.Numero(), monitor, [&](TMonitorProc* m) {
        if (distances && !RunSteps(*this, {}, m)) return false;
        // Built at once, within the job, so that a long build shows its progress window and not a
        // delay at the first search.
        cache_->boxes_due = true;
        Boxes();
        return true;
    });
    // `recalcular` stays set after a stop, so the figures are still known to be out of date.
    if (!done) return;

    // Must precede what follows, as CurrentSums and FindPoint use the stored sums and boxes only
    // when this is false.
    recalcular = false;
    recalcular_energia = true;
    proy_puntos = 0;
    ListWaypoints(*this, 0);
    // Without distances no sums were made, and the figures published earlier stay; ThinPoints
    // relies on that.
    if (distances) PublishSteps(*this);
    if (sections && WantsWind(*this)) Calcula_Vientos();
    if (sections) Calcula_Tramos(false);
    if (second_pass) RunEnergy(*this, monitor);
    RegisterTrackFields();
}

void TVolGPS::RecalculateTodo() {
    recalcular = true;
    Recalculate();
}

// Brings the figures up to date if it may, and tells whether they are. It starts nothing on an
// empty track, during a download or a job, or after a stop for the same version.
bool CatchUp(TVolGPS& track) {
    const TrackCache& cache = track.Cache();
    if (!track.NumeroPuntos() || track.descargando) return false;
    // the second pass leaves the figures of the first as they are
    if (cache.in_job) return !track.recalcular;
    if (cache.cancelled == cache.version) return !track.recalcular;
    track.Recalculate();
    return !track.recalcular;
}

void TVolGPS::UpdateEnergy() {
    // The cancelled version is compared after CatchUp, which may itself have run a job that was
    // stopped.
    if (cache_->in_job || !CatchUp(*this) || !recalcular_energia || cache_->cancelled == cache_->version)
        return;
    TThreadBlockElem block(*this, false, "TVolGPS::UpdateEnergy");
    RunEnergy(*this, nullptr);
}

void NotifyLater(TVolGPS& track) {
    TeModifiqueParam later{TVolGPS::kRecalculateLater};
    track.TeModifique(&later);
}

static void FollowAppended(TVolGPS& track) {
    TrackCache& cache = track.Cache();
    // Going on is possible only from current sums of a joined track, and only if the new points
    // leave the older ones' standing as it was.
    if (track.recalcular || !cache.settled_steps || cache.steps_layout != track.puntos.Layout() ||
        !cache.steps.joined ||
        !KeepsWhatCounts(track.puntos, cache.steps, cache.steps.next, track.NumeroPuntos()))
        return track.TeModifique();

    // Read before RunSteps, which moves the settled end on.
    const int first_changed = cache.settled_steps->next;
    RunSteps(track, *cache.settled_steps, nullptr);
    // The new points can tip the share of section starts, and only a full run takes the marks
    // away.
    if (AllStartSections(track.NumeroPuntos(), cache.steps.section_starts)) return track.TeModifique();
    track.MarkModified();
    PlaceEndMarks(track, first_changed);
    ListWaypoints(track, first_changed);
    PublishSteps(track);
    // Wind that was already being followed goes on from its own state.
    if (cache.wind && WantsWind(track)) cache.wind->Run(track);
    track.Calcula_Tramos(true);
}

void UpdateAppended(TVolGPS& track) {
    const bool edited = track.Cache().edited_since;
    FollowAppended(track);
    track.Cache().edited_since = edited;  // its file only grows
}

int ThinPoints(TVolGPS& track, const std::function<bool(int)>& goes) {
    TrackCache& cache = track.Cache();
    // Asked before any point goes, since the sums are matched against the number of points.
    const bool was_current = CurrentSums(track);
    // Copies, because Recalculate clears the originals in the cache.
    std::optional<StepSums> settled = cache.settled_steps;
    StepSums all = cache.steps;
    // Called for its effect on the cached counters, which must have passed the final points before
    // they are copied.
    for (const bool up : {true, false})
        track.Calcula_Ascension_Acumulada(-1, -1, up);  // counts the last ones
    std::optional<ClimbCounter> ascent = cache.ascent, descent = cache.descent;
    int last_gone = -1;
    const int removed = track.RemovePoints([&](int i) {
        const bool leaves = goes(i);
        if (leaves) last_gone = i;
        return leaves;
    });
    // Mends flags and boxes without summing again, so the figures still describe the way as it was
    // recorded.
    track.Recalculate(true, false, false);
    // Old sums can be kept only if all the points that went lie within the settled part. Otherwise
    // the cache stays empty and the next change sums everything.
    if (!was_current || last_gone >= settled->next) return removed;

    for (StepSums* sums : {&*settled, &all}) {
        // Numbers after the last removed point simply move down. With 300 removed up to number
        // 800, an end of 1000 becomes 700; a last placed point at or before 800 has no such simple
        // number.
        if (sums->last_placed >= 0 && sums->last_placed <= last_gone) return removed;
        sums->next -= removed;
        if (sums->last_placed >= 0) sums->last_placed -= removed;
    }
    for (std::optional<ClimbCounter>* climbs : {&ascent, &descent})
        if (*climbs) (*climbs)->PassedPointsGo(removed);
    cache.ascent = ascent, cache.descent = descent;
    cache.settled_steps = settled;
    cache.steps = all;
    // The borders of the runs no longer fit, and without runs RunStepsAround asks for a full run.
    cache.runs.clear();
    cache.steps_layout = track.puntos.Layout();
    return removed;
}

// ---- Changes of some points

PointsReplaced::PointsReplaced(TVolGPS& changing, int first_point, int removed_points, int added_points)
    : track(changing),
      first(first_point),
      removed(removed_points),
      added(added_points),
      was_current_(CurrentSums(track) && !track.distancias_leidas && !track.texto_firmado.strlen() &&
                   !track.Cache().in_job) {}

void PointsReplaced::Tell() const {
    TrackCache& cache = track.Cache();
    const int before = std::max(first - 1, 0), after = std::min(first + added, track.NumeroPuntos() - 1);
    // The order matters: KeepsWhatCounts compares with the old sums, RunStepsAround replaces them,
    // and the remaining tests read the new ones.
    if (!was_current_ || !KeepsWhatCounts(track.puntos, cache.steps, first, first + added) ||
        !RunStepsAround(track, *this) || !cache.steps.joined || cache.steps.NothingCounts() ||
        AllStartSections(track.NumeroPuntos(), cache.steps.section_starts))
        return track.TeModifique();
    // Kept aside because Changed marks the boxes as due in any case.
    const bool boxes_follow = !cache.boxes_due;
    track.MarkModified();
    cache.Changed(false);
    // The sums were brought up to date above and Changed does not clear them, so no full run is
    // needed.
    track.recalcular = false;
    PlaceEndMarks(track, before, after);
    // If the boxes cannot take the change they stay due, and the next search rebuilds them.
    if (boxes_follow && cache.boxes.Replace(track.puntos, first, removed, added))
        cache.boxes_due = false, cache.boxes_layout = track.puntos.Layout();
    ListWaypoints(track, 0);
    PublishSteps(track);
    if (WantsWind(track)) track.Calcula_Vientos();
    track.Calcula_Tramos(false);
}

// Finds the highest sensor values straight from the points, so it works without current sums.
void TVolGPS::VerificaCamposExtra() {
    float pulse = 0, temperature = 0, cadence = 0;
    for (const TPuntVol& point : puntos) {
        pulse = std::max(pulse, float(point.GetHRMPulso()));
        temperature = std::max(temperature, point.GetTemperatura());
        cadence = std::max(cadence, float(point.GetRPMCadencia()));
    }
    ListSensors(*this, pulse, temperature, cadence);
}

// ---- Extents

void TVolGPS::Calcula_Rect_Extremos() {
    if (!con_posiciones) return;
    // Takes in every plausible place, whether or not its fix is marked valid.
    PlainExtent extent;
    for (const TPuntVol& point : puntos)
        if (point.Coord.Verifica_NoAberrante()) extent.Add(point.Coord);
    extremos.Vacia();
    extent.Widen(extremos);
}

bool TVolGPS::Incre_Extremos(TRectCoord& r) {
    // With one point or none the stored extent is used, which may come from elsewhere than the
    // points.
    if (puntos.Numero() > 1) return Incre_Extremos_Punts(r, -1, -1);
    return r.Incrementa(extremos);
}

bool TVolGPS::Incre_Extremos_Punts(TRectCoord& r, int first, int last) const {
    if (!con_posiciones) return false;
    // A negative start means the first point, and an end that does not exist means the last.
    first = std::max(first, 0);
    if (!puntos.Existe(last)) last = puntos.Numero() - 1;
    const StepSums* sums = CurrentSums(*this);
    // For the whole track the sums already hold this extent.
    if (sums && first == 0 && last == puntos.Numero() - 1) return sums->valid_extent.Widen(r);

    PlainExtent valid, all;
    for (int i = first; i <= last; i++) {
        const TPuntVol& point = puntos[i];
        if (point.Coord.Verifica_NoAberrante()) (puntos.IsFix(point) ? valid : all).Add(point.Coord);
    }
    // Places that do not count as fixes matter only when the stretch has no fix at all.
    if (!valid.Widen(r)) all.Widen(r);
    return true;
}

// Unlike the search by numbers this makes no difference between fixes and other places, and it
// returns whether anything lay in the interval.
bool TVolGPS::Incre_Extremos_Temps(TRectCoord& r, const TIntervalSubtrack& interval) const {
    if (!con_posiciones) return false;
    PlainExtent extent;
    for (int i = 0; i < puntos.Numero(); i++)
        if (InInterval(interval, i) && puntos[i].Coord.Verifica_NoAberrante()) extent.Add(puntos[i].Coord);
    return extent.Widen(r);
}
