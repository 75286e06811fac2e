/*
 * Turns tracks and routes into series of a chart, reading distance, time and two fields of each
 * point in the user's units. Adding an element chooses the axes, notes a source under the number
 * of its series and fills the series from the first point. Following compares the version and
 * epoch in the source with those of the track, and refills the tail or the whole. Series and
 * sources share their numbers, so both lists must grow and be emptied together. New scales must be
 * calculated after filling.
 */
#include "charts/graphs/TGraficas_2011B.h"

#include <cmath>
#include <numbers>

#include "base/Pace.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "charts/graphs/ChartInk.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/GroundHeights.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "waypoints/TBaliza.h"

namespace {

constexpr TColorIG kRouteColour(242, 242, 0), kOddLeg(200, 200, 255);
constexpr int kWidestPen = 8;
constexpr int kUnsettled = 64;  // the last points of a track, whose speeds later ones may still change
constexpr double kDay = 86400;
constexpr double kNearlyFullTurn = 2 * std::numbers::pi - 1e-4;  // radians; north may come as 360 degrees

ChartQuantity QuantityOf(TEnumCampo field) {
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field);
    return {field, magnitude, Unidades.Unidad_Por_Defecto(magnitude)};
}

// Of red and green 360, of blue and navy 136.
double Distance(const TColorIG& a, const TColorIG& b) {
    return std::hypot(a.Red() - b.Red(), a.Green() - b.Green(), a.Blue() - b.Blue());
}

// One field along an element, in the user's unit; not a number where a point has none.
class FieldReader {
public:
    FieldReader(TTrackRutaBase& element, const ChartQuantity& axis)
        : element_(element), track_(dynamic_cast<TVolGPS*>(&element)), axis_(axis) {
        if (axis.IsTime() || axis.magnitude == MAG_None) return;
        // Three conversions tell whether the unit is linear. One that turns 0, 1 and 10 into 32,
        // 33.8 and 50 gives the offset 32 and the factor 1.8, and 32 + 18 is 50 again. Each point
        // of a track then costs a multiplication and an addition instead of a conversion.
        offset_ = Converted(0);
        factor_ = Converted(1) - offset_;
        linear_ = std::abs(Converted(10) - (offset_ + 10 * factor_)) < 1e-9 * (1 + std::abs(factor_));
        if (axis.magnitude == MAG_Angle) fullTurn_ = Converted(kNearlyFullTurn);
    }

    // An axis without a field reads 0 everywhere, whereas a point without a value reads NAN, which
    // leaves a gap in what is known.
    double At(int i) const {
        if (axis_.field == CAMPO_None) return 0;
        if (track_) {
            const auto metric = track_->PointValue(axis_.field, i);
            if (!metric) return NAN;
            const double value = linear_ ? offset_ + factor_ * *metric : Converted(*metric);
            // Keeps a course around due north from jumping to the top of the scale. For other
            // magnitudes the limit is infinite, and NAN passes since it compares false.
            return value > fullTurn_ ? 0 : value;
        }
        TValCampo value;
        TParamsRetValCampo request{.lists = true};
        element_.Retorna_Val_Campo_Punto(axis_.field, i, value, request);
        return value.comun ? value.valor : NAN;
    }

private:
    double Converted(double value) const { return ShownOnScale(value, axis_.magnitude); }

    TTrackRutaBase& element_;
    TVolGPS* const track_;
    const ChartQuantity axis_;
    double offset_ = 0, factor_ = 1;
    double fullTurn_ = INFINITY;  // of headings: from there on it is 0
    bool linear_ = true;          // not so minutes per kilometre
};

// Gives the points of a track their section and colour, in ascending order.
class SectionWalk {
public:
    explicit SectionWalk(const TVolGPS& track) : track_(track), sections_(*track.tramos) {}

    // The walk only goes forward, so the sections must be in ascending order as well. With
    // sections 0 to 9 and 20 to 29, point 15 moves on to the second, which hasn't begun, and gets
    // -1. A walk may start at a later point, as the loop skips what ended before it.
    void Visit(int i, TPuntoGraf& point) {
        while (next_ < sections_.Numero() && sections_[next_].last < i) next_++;
        point.section = next_ < sections_.Numero() && sections_[next_].first <= i ? next_ : -1;
        const ETipoTramo kind =
            sections_.Numero() ? sections_[std::max(point.section, 0)].kind : SECTION_User;
        // Where neither case applies the colour is left alone. The caller passes the same object
        // for each point, so the colour of the point before goes on.
        if (kind == SECTION_DistanceLeg || kind == SECTION_TimeLeg)
            point.colour = point.section % 2 ? kOddLeg : track_.color;
        else if (const TDatosTramoTrack* style = track_.puntos[i].DatosTramo();
                 style && style->Color != kNoColour)
            point.colour = style->Color;
    }

private:
    const TVolGPS& track_;
    const TListaTramosVol& sections_;
    int next_ = 0;
};

Grafica::Mark MarkOfPoint(TTrackRutaBase& element, int i) {
    TValCampo icon, name;
    TParamsRetValCampo request{.lists = true};
    if (!element.Retorna_Val_Campo_Punto(CAMPO_NavIcon, i, icon, request) || !icon.dib) return {};
    element.Retorna_Val_Campo_Punto(CAMPO_Description, i, name, request);
    return {icon.dib, name.texto, false};
}

Grafica::Mark MarkOfWaypoint(TBaliza& waypoint) {
    TValCampo icon, name;
    TParamsRetValCampo request{.lists = true};
    if (!waypoint.Retorna_Val_Campo_Global2(CAMPO_WaypointIcon, icon, request) || !icon.dib) return {};
    waypoint.Retorna_Val_Campo_Global2(CAMPO_WaypointName, name, request);
    return {icon.dib, name.texto, false};
}

bool KnowsGround(const TVolGPS& track) {
    const GroundHeights* const models = track.Ground();
    return track.Vuelo_con_TrackSuelo() || (models && models->HasModels());
}

// The ground is drawn on the scale of Y1, so that must be an altitude. A height above the ground
// counts from another zero, and the ground's own altitude would give the same line twice.
bool ShowsGround(const TVolGPS* track, const ChartQuantity& axis) {
    return track && KnowsGround(*track) && axis.magnitude == MAG_Altitude &&
           axis.field != CAMPO_HeightAboveGround && axis.field != CAMPO_GroundAltitude &&
           (Config->Tracks.Draw_LandAltitude_Graph || Registro.EsVarnoGPS_Ulsen());
}

}  // namespace

// Without a chosen field this fails before any axis is touched.
bool TGraficas_2011B::ChooseAxes() {
    TCampos fields;
    fields << Config->Campos.Graficas;
    if (!fields.Numero()) return false;
    axisX1 = QuantityOf(CAMPO_DistanceFromStart);
    axisX2 = {CAMPO_LocalTime, MAG_TimeOfDay};
    axisY1 = QuantityOf(fields[0].campo);
    axisY2 = fields.Numero() > 1 ? QuantityOf(fields[1].campo) : ChartQuantity();
    timeOfDay_ = Config->Graficas.IgnorarDia == 0;
    setPintarParrilla(true);
    return true;
}

// The time of day goes on past midnight, so that a night or a tour of months reads from left to right. It
// begins anew where a receiver didn't know the date at first, which makes it many years. What was recorded
// side by side has one clock, whatever time zones the files name.
double TGraficas_2011B::OnTimeAxis(double utc, Source& source) const {
    constexpr double kLongestTour = 5 * 365 * kDay;
    // A time that isn't finite must not become the start, for the start decides on the clock of
    // the whole series.
    if (!std::isfinite(utc)) return utc;
    if (!source.start) {
        const auto isOfSameNight = [=](const Source& other) {
            // The source itself has no start yet, so it can't find itself here. Two that start
            // less than twelve hours apart share clock and midnight.
            return other.start && std::abs(*other.start - utc) < kDay / 2;
        };
        const auto other = std::ranges::find_if(sources_, isOfSameNight);
        if (other != sources_.end()) {
            source.behindUtc = other->behindUtc, source.midnight = other->midnight;
        } else {
            const auto* track = dynamic_cast<TVolGPS*>(static_cast<TElementoGPS*>(source.element));
            source.behindUtc = track ? track->Hora_Local_Vol() : hora_local_global;
            // With utc 200000 and behindUtc -3600 the local time is 203600, its midnight 172800,
            // and the axis shows 30800, which is 8:33:20.
            source.midnight = std::floor((utc - source.behindUtc) / kDay) * kDay;
        }
        source.start = utc;
    }
    const double local = utc - source.behindUtc;
    if (!timeOfDay_) return local;
    const double time = local - source.midnight;
    // Twenty minutes after 23:50 this gives 87000 and not 600. Beyond the limit only the time
    // within its day is left; rounding down keeps that from being negative even for times before
    // the midnight.
    return std::abs(time) < kLongestTour ? time : time - std::floor(time / kDay) * kDay;
}

// None without dates, or when each series counts from another day.
std::optional<double> TGraficas_2011B::SharedMidnight() const {
    if (!timeOfDay_) return 0;
    std::optional<double> shared;
    for (const Source& source : sources_) {
        if (!source.start) continue;
        // A clock that had only the time, say 36000 for ten in the morning, has its midnight at 0
        // and thus no date.
        if (source.midnight <= 0 || (shared && *shared != source.midnight)) return {};
        shared = source.midnight;
    }
    return shared;
}

int TGraficas_2011B::addVuelo(TTrackRutaBase& element, const VectorP<TBaliza>& waypoints,
                              const VectorS<int>& points, bool) {
    const TRelojTierra busy;
    if (!ChooseAxes()) return -1;
    const auto* track = dynamic_cast<TVolGPS*>(&element);
    const TColorIG colour = track ? track->color : kRouteColour;
    const int series = addGrafica(colour, colour, "primera grafica", Grafica::kLine, &element);
    // A new track may come close to a second colour that is in use, so all are chosen again.
    ChooseSecondColours();
    if (track)
        Series(series).pen.Create(colour, std::min(track->ancho, kWidestPen), track->estilo_linea,
                                  track->estilo_dib);
    // Brings the list to the length at which the new source gets the number of its series.
    sources_.resize(size_t(series));
    Source& source = sources_.emplace_back(Source{&element});
    // Of several waypoints at one point the first is kept.
    for (int k = 0; k < points.Numero(); k++)
        source.waypoints.try_emplace(points[k], MarkOfWaypoint(const_cast<TBaliza&>(waypoints[k])));
    Fill(series, 0);
    ReCalculateData();
    setSelectedGraph(series);
    return series;
}

// Each gets the preset that is least like any track's colour, and if possible like the other second ones. Of
// those that are far from all, the later ones come first, which tracks seldom have. White is the paper, black
// the axes.
void TGraficas_2011B::ChooseSecondColours() {
    constexpr double kFar = 250, kFaint = 100, kStillTold = 160;
    constexpr int kBrightest = 160;
    struct Preset {
        TColorIG colour;
        double fromTracks, fromSecond;
    };
    std::vector<Preset> presets;
    const int count = TColoresIG::num_colores_predeterminados;
    for (int i = 0; i < count; i++) {
        // Starts just past the middle and wraps around: of 16 presets number 9 comes first and
        // number 8 last. The search below takes the first of equals, which makes this order count.
        const TColorIG colour = TColoresIG::predeterminados[(i + count / 2 + 1) % count];
        if (colour == TColoresIG::White || colour == TColoresIG::Black) continue;
        // Light colours start at 100, so they win only when the darker ones are closer than that
        // to a track.
        double distance = colour.MediaGris() < kBrightest ? kFar : kFaint;
        for (int k = 0; k < Numero(); k++) distance = std::min(distance, Distance(colour, (*this)[k].colour));
        presets.push_back({colour, distance, kFar});
    }
    if (presets.empty()) return;
    for (int i = 0; i < Numero(); i++) {
        const Preset chosen = *std::ranges::max_element(presets, {}, [=](const Preset& p) {
            // Likeness to another second colour lowers the score to 160 at worst. A preset that is
            // already taken but 250 from the tracks scores 160, and so beats an unused one that is
            // 120 from a track.
            return std::min(p.fromTracks, std::max(p.fromSecond, kStillTold));
        });
        Series(i).colour2 = chosen.colour;
        for (Preset& p : presets) p.fromSecond = std::min(p.fromSecond, Distance(p.colour, chosen.colour));
    }
}

// Reads the element's points from `first` on, in the place of those that the series had there.
void TGraficas_2011B::Fill(int number, int first) {
    Grafica& series = Series(number);
    Source& source = sources_[size_t(number)];
    auto& element = static_cast<TTrackRutaBase&>(*source.element);
    auto* const track = dynamic_cast<TVolGPS*>(&element);
    if (track) CatchUp(*track);
    const TThreadBlockElem block(element, false, "TGraficas_2011B::addVuelo");
    // Noted before the points are read, so that a later change shows as a difference in Follow.
    if (track) source.version = track->Version(), source.epoch = EpochOf(*track, CAMPO_GroundAltitude);
    const int count = element.NumeroPuntos();
    series.Truncate(first);
    // A complete refill chooses the clock anew. A partial one keeps it, or the new points wouldn't
    // continue the old ones.
    if (first == 0) series.Reserve(count), source.start.reset();

    const FieldReader distance(element, axisX1), time(element, {CAMPO_TimeUtc, MAG_TimeOfDay});
    // Built from the field again, so that its values are read even while the magnitude of axisY2
    // is MAG_None.
    const FieldReader y(element, axisY1), y2(element, QuantityOf(axisY2.field));
    std::optional<SectionWalk> sections;
    if (track) sections.emplace(*track);
    auto waypoint = source.waypoints.lower_bound(first);
    // When appending, the line goes on in the colour of the last point that was kept.
    TPuntoGraf point{.colour = first ? series.ColourAt(first - 1) : series.colour, .parent = &element};
    for (int i = first; i < count; i++) {
        point.position = i;
        point.x = distance.At(i), point.x2 = OnTimeAxis(time.At(i), source);
        point.y = y.At(i), point.y2 = y2.At(i);
        if (sections) sections->Visit(i, point);
        const bool passed = waypoint != source.waypoints.end() && waypoint->first == i;
        // The short way for the bulk of a track. Points of a route always take the long one, as
        // each may have an icon.
        if (!passed && track && !track->puntos[i].Baliza()) [[likely]] {
            series.addPoint(point);
            continue;
        }
        Grafica::Mark mark = MarkOfPoint(element, i);
        // The point's own icon goes before that of the waypoint that was given.
        if (passed && !mark.icon) mark = waypoint->second;
        if (passed) ++waypoint;
        // A copy, because `point` is used again and would carry icon and legend on to the points
        // that follow.
        TPuntoGraf marked = point;
        marked.legend = mark.legend;
        marked.icon = i == 0 || i == count - 1 ? nullptr : mark.icon;  // the flags of start and end
        if (marked.icon) setHayWP(true);
        series.addPoint(marked);
    }
    // Only now does the source surely have its start, if it has times at all.
    firstMidnight = SharedMidnight();
    if (!ShowsGround(track, axisY1)) return;
    const FieldReader ground(element, QuantityOf(CAMPO_GroundAltitude));
    // Goes on after the heights that are there, so that an index means the same point as in the
    // other values.
    for (int i = series.ground.Size(); i < count; i++) series.ground.Append(ground.At(i));
}

void TGraficas_2011B::RemoveSeries() {
    TVarnoCharts::Vacia(kAllSeries);
    sources_.clear();
    setHayWP(false);
}

void TGraficas_2011B::Vacia() {
    RemoveSeries();
    clean();
}

// The sources are copied first, since removing the series empties the list. Elements that no
// longer exist are left out. Adding selects each new series, so the selection is restored at the
// end.
void TGraficas_2011B::Reload() {
    const std::vector<Source> sources = sources_;
    const int selected = SelectedGraph();
    RemoveSeries();
    for (const Source& source : sources)
        if (TElementoGPS* element = source.element) addVuelo(static_cast<TTrackRutaBase&>(*element));
    setSelectedGraph(selected);
}

bool TGraficas_2011B::Follow() {
    bool changed = false;
    for (int i = 0; i < std::min(Numero(), int(sources_.size())); i++) {
        const Source& source = sources_[size_t(i)];
        const auto* track = dynamic_cast<TVolGPS*>(static_cast<TElementoGPS*>(source.element));
        // Routes are not followed, and a track with a job under way waits for a later call.
        if (!track || track->Cache().in_job) continue;
        const bool sameEpoch = EpochOf(*track, CAMPO_GroundAltitude) == source.epoch;
        if (sameEpoch && track->Version() == source.version) continue;
        const bool grew = sameEpoch && track->NumeroPuntos() > getNumPoints(i);
        // With 1000 points shown and 1010 in the track, points 936 to 999 are read again and ten
        // are added. A change that isn't growth within the same epoch starts from 0.
        Fill(i, grew ? std::max(getNumPoints(i) - kUnsettled, 0) : 0);
        changed = true;
    }
    if (!changed) return false;
    axisY2 = QuantityOf(axisY2.field);  // it may have values by now
    ReCalculateData();
    return true;
}

// The time goes through the same clock as the points, so that the slider stays on the curve past
// midnight.
void TGraficas_2011B::ShowPlayed(TTrackRutaBase* element, const TTempsUTC& time) {
    const auto source = std::ranges::find_if(sources_, [=](const Source& s) { return s.element == element; });
    setDeslizador(element, source != sources_.end() ? OnTimeAxis(time.Segs1970(), *source) : 0, true);
}

void TGraficas_2011B::pintaMosca(TElementoGPS* element, int point) {
    TVarnoCharts::pintaMosca(element, point);
    resaltaWP(true);
}

void TGraficas_2011B::mouseLeave() {
    TVarnoCharts::pintaMosca(nullptr, -1);
    setPintaBolita(false);
    resaltaWP(false);
    TVarnoCharts::mouseLeave();
}

bool TGraficas_2011B::PaintPicture(TDibIG& picture, int width, int height) {
    constexpr int kMostTries = 3;  // the second axis may go, then the X axis may change
    TDibIGrasterizable paper;
    IDC dc;
    if (width < 1 || height < 1 || !paper.Crea(width, height) || !dc.BeginPaint(paper)) return false;
    // The default colours stand in while painting. From here to their return there must be no way
    // out, or the panel would keep them.
    const Colours shown = std::exchange(colours, {});
    for (int i = 0; i < kMostTries; i++) {
        // A failed try may have left something on the paper, so each begins with a blank one.
        dc.Clear(colours.paper);
        const PaintResult result = PaintWithoutCursor(dc, {0, 0, width, height});
        if (result != DroppedY2 && result != SwitchedToX1 && result != SwitchedToX2) break;
    }
    colours = shown;
    dc.EndPaint();
    if (!picture.Asigna(paper)) return false;
    picture.ConvertDIB_32_24();
    return true;
}
