// Sums, means and records over the flights of the log book, and their bar charts.
#include "document/logbook/Aggregates.h"

#include "charts/TGraficasBarras.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "elements/fields/TValCampo.h"
#include "tracks/TVolGPS.h"

namespace {

// A row reads: the book's field, the flight's field it is built from, and the rule. Average speed
// starts from the distance, as kPerSecond divides the summed distance by the summed duration.
constexpr Aggregate kAggregates[] = {
    {CAMPO_BookNumberOfTracks, CAMPO_BookNumberOfTracks, Aggregate::kCount},
    {CAMPO_BookHighestAltitude, CAMPO_TrackHighestAltitude, Aggregate::kLargest},
    {CAMPO_BookHighestClimbRate, CAMPO_TrackHighestClimbRate, Aggregate::kLargest},
    {CAMPO_BookHighestSinkRate, CAMPO_TrackHighestSinkRate, Aggregate::kSmallest},
    {CAMPO_BookTotalDuration, CAMPO_TrackDuration, Aggregate::kSum},
    {CAMPO_BookAverageDuration, CAMPO_TrackDuration, Aggregate::kMean},
    {CAMPO_BookHighestSpeed, CAMPO_TrackHighestSpeed, Aggregate::kLargest},
    {CAMPO_BookDistance, CAMPO_TrackDistance, Aggregate::kSum},
    {CAMPO_BookAverageSpeed, CAMPO_TrackDistance, Aggregate::kPerSecond},
    {CAMPO_BookTotalClimb, CAMPO_TrackTotalClimb, Aggregate::kSum},
};

// `figure` answers the fields of one flight.
template <class Figure>
void Apply(double before, double& after, TEnumCampo field, double& weight, Figure figure) {
    // Callers pass the same variable as `before` and `after`; that works because `before` is a
    // copy. A field without a row leaves everything as it was.
    const Aggregate* aggregate = FindAggregate(field);
    if (!aggregate) return;
    const double value = aggregate->rule == Aggregate::kCount ? 1 : figure(aggregate->of_flight);
    // Values build up from 0, so kSmallest turns -2 and then -5 into -5, and kLargest never falls
    // below 0. Means are only summed here; Finished divides them.
    after = aggregate->rule == Aggregate::kLargest    ? std::max(before, value)
            : aggregate->rule == Aggregate::kSmallest ? std::min(before, value)
                                                      : before + value;
    // Under the other rules the weight stays at the caller's 1, so the total weight counts the
    // flights.
    if (aggregate->rule == Aggregate::kPerSecond) weight = figure(CAMPO_TrackDuration);
}

double Finished(TEnumCampo field, double value, double weight) {
    constexpr double kLeastWeight = 0.00001;
    const Aggregate* aggregate = FindAggregate(field);
    const bool divided =
        aggregate && (aggregate->rule == Aggregate::kMean || aggregate->rule == Aggregate::kPerSecond);
    // Durations of 600 and 1200 give 1800 / 2 = 900. Distances of 3000 and 1000 flown in 300 and
    // 100 seconds give 4000 / 400 = 10, which is not the mean of the flights' speeds. With hardly
    // any weight the sum is returned undivided, which avoids a division by zero.
    return divided && weight > kLeastWeight ? value / weight : value;
}

// The start of each bar, and the end of the last.
std::vector<TTemps> BarBorders(TIntervalTemps span, const TDatosGraficasBarras& request) {
    if (request.start.Es_Valido()) span.ini = std::max(span.ini, request.start);
    if (request.end.Es_Valido()) span.fin = std::max(span.fin, request.end);
    span.ini.SetInicioIntervalo(request.interval);
    // Borders are added until one lies beyond the span, so the last flight falls before the last
    // border. By month, 10 March to 5 May gives the firsts of March, April, May and June: three
    // bars. If the first border is already past the end it stays alone, and there are no bars.
    std::vector<TTemps> borders{span.ini};
    while (borders.back() <= span.fin) borders.emplace_back(borders.back()).IncreIntervalo(request.interval);
    return borders;
}

void Label(TGraficasBarras& chart, const std::vector<TTemps>& borders) {
    constexpr size_t kTooManyToLabel = 50;
    chart.title = "";
    Nombre_Campo(chart.field, chart.axis_title = "");
    if (const DString unit = Str_Unidad_Campo(chart.field); unit.strlen())
        chart.axis_title << " [" << unit << "]";
    chart.labels.clear(), chart.value_labels.clear();
    // There is one border more than there are bars; borders[k] is where bar k starts, and the last
    // one gets no label.
    for (size_t k = 0; k < chart.bars.size(); k++) {
        borders[k].A_str_mm_aa(chart.labels.emplace_back(), "-");
        // From 50 bars on, only the dates are written; 49 bars still get their values.
        if (chart.bars.size() >= kTooManyToLabel) continue;
        TValCampo value(chart.bars[k].value, "", nullptr);
        TParamsRetValCampo plain;
        TElementoGPS::Prepara_String_Campo_S(chart.field, value, plain, Magnitud_Campo(chart.field));
        chart.value_labels.push_back(value.texto);
    }
}

}  // namespace

const Aggregate* FindAggregate(TEnumCampo field) {
    const Aggregate* row = std::ranges::find(kAggregates, field, &Aggregate::field);
    // The row lies in a constant table, so the pointer stays valid for good.
    return row == std::end(kAggregates) ? nullptr : row;
}

void TLibro_de_Vuelos::Recalcula_Valor_Barra(double before, double& after, TEnumCampo field, int i,
                                             double& weight) const {
    Apply(before, after, field, weight, [&](TEnumCampo of_flight) { return flights[i].Figure(of_flight); });
}

void TLibro_de_Vuelos::Recalcula_Valor_Barra_Tramo(double before, double& after, TEnumCampo field,
                                                   TVolGPS& track, double& weight) {
    Apply(before, after, field, weight, [&](TEnumCampo of_flight) {
        TValCampo value;
        track.Retorna_Val_Campo_Global1(of_flight, value, true, false);
        return value.valor;
    });
}

bool TLibro_de_Vuelos::Calcula_Valor_Barra3(TEnumCampo field, const TTemps& from, const TTemps& to,
                                            double& value, double& weight) const {
    value = weight = 0;
    for (int i = 0; i < flights.Numero(); i++) {
        // `from` belongs to the interval and `to` does not, so a flight on the border of two
        // adjoining intervals counts in one of them only.
        if (flights[i].take_off < from || flights[i].take_off >= to) continue;
        double its_weight = 1;
        Recalcula_Valor_Barra(value, value, field, i, its_weight);
        // The weight starts again at 1 for each flight, since Apply replaces it only for
        // kPerSecond.
        weight += its_weight;
    }
    value = Finished(field, value, weight);
    return true;
}

void TLibro_de_Vuelos::Calcula_Graficas(TGraficasBarras& chart, const TDatosGraficasBarras& request,
                                        VectorP<TVolGPS>* tracks) const {
    const TTemps undated(1995, 1, 1, 1, 1, 1);  // up to here
    const int count = tracks ? tracks->Numero() : flights.Numero();
    const auto take_off = [&](int i) {
        // Given tracks replace the book's own flights throughout, both for the dates and for the
        // figures.
        return tracks ? (*tracks)[i].Hora__Salida_Local() : flights[i].take_off;
    };
    TIntervalTemps span;
    for (int i = 0; i < count; i++)
        if (take_off(i) > undated) span.Incrementa(take_off(i));
    // Without a single dated flight the chart is left as it came.
    if (span.ini.Es_NULL()) return;

    const std::vector<TTemps> borders = BarBorders(span, request);
    chart.Init(request.field, false, int(borders.size()) - 1, 1);
    for (int i = 0; i < count; i++) {
        const TTemps time = take_off(i);
        if (time <= undated || time < borders.front() || time >= borders.back()) continue;
        // The first border after the take-off ends its bar, hence the minus one. With borders at 1
        // March, 1 April and 1 May, a take-off exactly on 1 April finds index 2 and so bar 1. The
        // test above keeps the index within the bars.
        TGraficasBarras::Bar& bar =
            chart.bars[size_t(std::ranges::upper_bound(borders, time) - borders.begin()) - 1];
        double weight = 1;
        if (tracks)
            Recalcula_Valor_Barra_Tramo(bar.value, bar.value, request.field, (*tracks)[i], weight);
        else
            Recalcula_Valor_Barra(bar.value, bar.value, request.field, i, weight);
        bar.weight += weight;
    }
    // Division has to wait until all flights are in, as the bars hold plain sums until then.
    for (TGraficasBarras::Bar& bar : chart.bars) bar.value = Finished(request.field, bar.value, bar.weight);
    Label(chart, borders);
}
