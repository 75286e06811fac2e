/*
 * Answers questions about the sections of a track taken together: which one holds a point or a
 * time, where the next one starts, and what the thermals add up to. Finding by point is a binary
 * search that relies on the order of the points, while finding by time goes from the front and
 * takes the first match. The thermal totals share one sum of durations with a weight, worked out
 * anew at each call.
 */
#include "tracks/sections/TListaTramosVol.h"

#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "waypoints/TBalizas.h"

namespace {

template <class List, class Weight>
double SumOverThermals(List& list, Weight weight) {
    double sum = 0;
    for (auto& section : list)
        if (section.kind == SECTION_Thermal) sum += weight(section) * section.Figures().duration;
    return sum;
}

}  // namespace

// Finds the first section that ends at or after the point, then checks that it has begun. With
// sections 0-10, 10-25 and 40-50, point 10 gives 0, point 30 falls in the gap and gives -1, and so
// does 60.
int TListaTramosVol::TramoPuntoTrack(int point) const {
    const auto all = std::views::iota(0, Numero());
    const int i =
        int(std::ranges::partition_point(all, [&](int k) { return (*this)[k].last < point; }) - all.begin());
    return Existe(i) && (*this)[i].first <= point ? i : -1;
}

bool TListaTramosVol::Busca_Tramo_Temps(const TTempsUTC& t, int& index, int) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].Temps_Interior(t) == 0) return index = i, true;
    return false;
}

// With starts at 10:00, 10:20 and 10:40, going forward from 10:20 finds section 0, moves to 1 and
// answers 10:40 instead of 10:20 again.
bool TListaTramosVol::Step(TTempsUTC& t, int step) const {
    int index;
    if (!Busca_Tramo_Temps(t, index)) return false;
    // A border belongs to both sections; going on from it must not stay there.
    if (step > 0 && Existe(index + 1) && (*this)[index + 1].Hora_Inicio() <= t) index++;
    if (!Existe(index + step)) return false;
    t = (*this)[index + step].Hora_Inicio();
    return true;
}

void TListaTramosVol::Pinta(IDCcoord& dc) {
    for (TTramoTrack& section : *this) section.Pinta(dc);
}

int TListaTramosVol::NumeroTermicas() const {
    int count = 0;
    for (const TTramoTrack& section : *this) count += section.kind == SECTION_Thermal;
    return count;
}

TDifTemps TListaTramosVol::TiempoTotal_Termica() const {
    return SumOverThermals(*this, [](const TTramoTrack&) { return 1; });
}

TDifTemps TListaTramosVol::TiempoTotal_Termica_Derecha() const {
    return SumOverThermals(*this, [](const TTramoTrack& thermal) { return thermal.right_share; });
}

TDifTemps TListaTramosVol::TiempoTotal_Termica_Izquierda() const {
    return SumOverThermals(*this, [](const TTramoTrack& thermal) { return thermal.left_share; });
}

// The mean is weighted by duration: 100 s at radius 50 and 300 s at 90 give 32000 / 400 = 80.
// Under one second in all it is 0, which also avoids dividing by zero.
double TListaTramosVol::RadioMedio_Termicas() {
    const double seconds = TiempoTotal_Termica();
    const auto radius = [](TTramoTrack& thermal) {
        TValCampo value;
        thermal.Retorna_Val_Campo_Global1(CAMPO_TrackRadiusOfThermal, value, true, false);
        return value.valor;
    };
    return seconds < 1 ? 0 : SumOverThermals(*this, radius) / seconds;
}

int TListaTramosVol::Calcula_Balizas_Termicas(TBalizas& set) const {
    int counter = 1;
    for (const TTramoTrack& section : *this) {
        if (section.kind != SECTION_Thermal) continue;
        DString name;
        // The counter runs on over names already in the set: if th2 is taken, th1 is followed by
        // th3.
        do name = DString("th") << counter++;
        while (set.Busca(name.c_str()) >= 0);
        auto waypoint = std::make_unique<TBaliza>(&set);
        waypoint->SetSubString(TBaliza::Name, name);
        section.Exporta_a_WPT(*waypoint);
        set.Anyade(*waypoint.release());
    }
    return Numero();
}
