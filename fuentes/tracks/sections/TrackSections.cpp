// How a track is cut into sections, and the edits of their borders.
#include "base/TUnidades.h"
#include "elements/attachments/TContenedor.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/sections/FormerSections.h"
#include "tracks/sections/TTramoTrackPerdo.h"

namespace {

// A border whose two points lie at least this far apart stays when only small gaps are to be
// joined.
constexpr double kSmallGap = 25;  // metres

// Replaces the last sections of a list.
class SectionMaker {
public:
    // `kept`: how many sections at the front of the list stay as they are.
    SectionMaker(TVolGPS& track, int kept) : track_(track), former_(*track.tramos, kept) {}

    // Looks for a former section with the same first point before making a new one. The list takes
    // over the pointer, and numbers count from 1: after two kept sections comes number 3.
    TTramoTrack& Add(int first, int last) {
        TListaTramosVol& list = former_.list;
        const int number = list.Numero() + 1;
        auto section = former_.Take<TTramoTrackPerdo>(first);
        if (section)
            section->Init(first, last, number);
        else
            section = std::make_unique<TTramoTrackPerdo>(track_, first, last, number);
        return list[list.Anyade(section.release())];
    }

private:
    TVolGPS& track_;
    FormerSections former_;
};

int CountSectionStarts(const TVolGPS& track) {
    return int(
        std::ranges::count_if(track.puntos, [](const TPuntVol& p) { return p.DatosTramo() != nullptr; }));
}

// From where appended points can have changed sections of that kind: the last but one point that they had.
int FirstChanged(const TVolGPS& track, ETipoTramo kind, bool extend) {
    const TListaTramosVol& list = *track.tramos;
    if (!extend || !list.Numero()) return 0;
    const TTramoTrack& last = list[list.Numero() - 1];
    // 0 means starting from scratch. That also happens when the last section is of another kind,
    // as after a change of leg mode, or when its last point is gone.
    return last.kind == kind && track.PuntoExiste(last.last) ? last.last : 0;
}

void MakeUserSections(TVolGPS& track, int section_starts, bool extend) {
    TListaTramosVol& list = *track.tramos;
    if (!section_starts) return list.Vacia();
    const int known = FirstChanged(track, SECTION_User, extend);
    // The last known section may grow, so it is made again from its first point. With sections 0-9
    // and 10-19, and new points up to 29 with a start at 25, the search begins at 20 and adds
    // 10-24 and then 25-29.
    int start = known ? list[list.Numero() - 1].first : 0;
    SectionMaker maker(track, known ? list.Numero() - 1 : 0);
    for (int i = known; (i = FindPoint(track, TrackBox::kSectionStart, i + 1, INT_MAX)) >= 0;) {
        // A stretch of a single point between two starts gets no section: with starts at 10 and
        // 11, point 10 is passed over.
        if (start < i - 1) maker.Add(start, i - 1);
        start = i;
    }
    maker.Add(start, track.NumeroPuntos() - 1);
}

// `end`: metres or seconds from the track's start.
void NameLeg(TTramoTrack& leg, double end) {
    constexpr double kWithoutDecimals = 100;  // as metres and feet soon are
    DString name;
    if (leg.kind == SECTION_DistanceLeg) {
        const double distance = Unidades.Convierte_a_Usuario(end, MAG_Distance);
        // The limit applies to the user's unit: 2.5 keeps its decimal, 250 has none.
        name.Dsprintf(distance < kWithoutDecimals ? "%.1f %s" : "%.0f %s", distance,
                      Unidades.Nombre_Unidad_Mag(MAG_Distance));
    } else {
        TDifTemps(end).A_str_Hora(name, true, true, true, false);
    }
    leg.nombre = name;
}

// Takes default colours in turn until one differs enough from both neighbours. After 100 tries the
// last one is used even if it is alike.
TColorIG UnusedColour(const TVolGPS& track, int start) {
    constexpr int kTries = 100;
    constexpr uint8_t kAlike = 150;  // as navy is to blue
    const auto colour_at = [&](int i) {
        const TDatosTramoTrack* section = track.PuntoExiste(i) ? track.puntos[i].DatosTramo() : nullptr;
        // A section without a colour of its own is drawn in the track's, which also stands in
        // where there is no neighbour.
        return section && section->Color != kNoColour ? section->Color : track.color;
    };
    const TColorIG before = colour_at(track.Punto_Inicio_Tramo(start - 1));
    const TColorIG after = colour_at(track.SectionEnd(start) + 1);
    TColorIG colour = TColoresIG::Siguiente_Color_Predeterminado_NoW();
    for (int tries = 0; tries < kTries &&
                        (Compara_Colores(colour, before, kAlike) || Compara_Colores(colour, after, kAlike));
         tries++)
        colour = TColoresIG::Siguiente_Color_Predeterminado_NoW();
    return colour;
}

// The point after i, when a break lies between; else a copy of i that is put there.
TPuntVol& StartAfter(TVolGPS& track, int i) {
    track.recalcular = true;
    if (track.PuntoExiste(i + 1) && !track.puntos[i + 1].Estado.joined) return track.puntos[i + 1];
    // The copy lets both sections touch at the same place, so no gap appears in the line. It moves
    // the later points up by one, so indices beyond i no longer hold. Its attachments are dropped,
    // or the same files would hang on two points.
    TPuntVol copy(&track, track.puntos[i]);
    copy.QuitaContenedor();
    copy.Estado.joined = false;
    return track.puntos[track.puntos.Anyade(std::move(copy), i + 1)];
}

// What was written about a section, and the files attached to it, stay when it is one with that before.
// `before`: where that one starts; the track has what has no section.
void EndSection(TVolGPS& track, int i, int before) {
    // Taking the record is what ends the section, since a point counts as a start only while it
    // has one.
    const std::unique_ptr<TDatosTramoTrack> ended = track.puntos[i].TakeSectionData();
    if (!ended) return;
    // Without an heir, notes and files go to the track.
    TDatosTramoTrack* const heir = before < 0 ? nullptr : track.puntos[before].DatosTramo();
    AddNotes(heir ? heir->Nombre : track.comentarios, ended->Nombre, true);
    if (!ended->Contenedor || !ended->Contenedor->fitxers.Numero()) return;
    if (heir && !heir->Contenedor) heir->Contenedor = std::make_unique<TContenedor>(&track);
    AddFiles(heir ? *heir->Contenedor : *track.CreateContenedor(nullptr), *ended->Contenedor);
}

// A break that only the section made goes with it.
void RemoveStart(TVolGPS& track, int i) {
    int before = i - 1;
    while (before >= 0 && !track.puntos[before].DatosTramo()) before--;
    EndSection(track, i, before);
    // Equal coordinates are the trace of a copy made by StartAfter, so the line is joined again. A
    // start at a real gap keeps its break.
    if (i > 0 && track.puntos[i].Coord == track.puntos[i - 1].Coord) track.puntos[i].Estado.joined = true;
    track.recalcular = true;
}

}  // namespace

void TVolGPS::Calcula_Tramos(bool extend) {
    // Current sums already hold the number of starts; otherwise the points are counted.
    const StepSums* sums = CurrentSums(*this);
    const int section_starts = sums ? sums->section_starts : CountSectionStarts(*this);
    varios_tramos = section_starts > 1;
    switch (Config->Tracks.TrackLegMode) {
        case kThermals:
            return extend ? ExtendThermals(*this) : Calcula_Termicas(-1, -1);
        case kDistanceLegs:
        case kTimeLegs:
            return Calcula_Tramos_Fitness(extend);
        default:
            return MakeUserSections(*this, section_starts, extend);
    }
}

void TVolGPS::Calcula_Tramos_Fitness(bool extend) {
    const bool by_time = Config->Tracks.TrackLegMode == kTimeLegs;
    const ETipoTramo kind = by_time ? SECTION_TimeLeg : SECTION_DistanceLeg;
    // At least one metre or second: with 0, std::fmod below would have no valid result.
    const double size = std::max<double>(
        by_time ? float(Config->Tracks.TrackLegTimeInterval) : float(Config->Tracks.TrackLegDistanceInterval),
        1);
    const auto measure = [&](int i) { return by_time ? puntos.TimeAt(i) : puntos[i].DistAcum; };

    const int changed = FirstChanged(*this, kind, extend);
    // The last leg was probably cut short by the end of the track, so it is made again, from the
    // end of the leg before it and with that leg's remainder. The loop begins at the former last
    // point because its `leg_end` mark has to be decided anew.
    const int kept = changed ? tramos->Numero() - 1 : 0;
    int start = kept ? (*tramos)[kept - 1].last : 0;
    double carried = kept ? (*tramos)[kept - 1].remainder : 0;
    SectionMaker maker(*this, kept);
    const int end = puntos.RowBeside(puntos.Numero(), -1);  // sensor rows behind it make no leg
    for (int i = changed; i < puntos.Numero(); i++) {
        // With legs of 1000 m and a first point beyond that at 1030 m, the leg ends there and 30
        // is carried. The next one then ends at the first point beyond 2000 m, so the overshoots
        // don't add up.
        const double amount = carried + measure(i) - measure(start);
        puntos[i].Estado.leg_end = i <= end && (amount > size || i == end);
        if (!puntos[i].Estado.leg_end) continue;
        // The last leg also takes the rows behind `end`, so the tail of the track belongs to it.
        TTramoTrack& leg = maker.Add(start, i == end ? puntos.Numero() - 1 : i);
        leg.kind = kind, leg.bits.solo_lectura = true;
        // A pause or gap may be longer than several legs: it ends one, and the next goes on from there.
        leg.remainder = carried = amount > size ? std::fmod(amount, size) : amount - size;
        const double gone = measure(i) - measure(0);
        // A full leg is named after the round border it passed: 1030 gone less 30 carried gives
        // 1000. A short last leg shows the true figure.
        NameLeg(leg, amount > size ? std::round((gone - carried) / size) * size : gone);
        start = i;
    }
}

// The nearest start at or before i; the stretch before the first start counts from point 0.
int TVolGPS::Punto_Inicio_Tramo(int i) const {
    return std::max(FindPoint(*this, TrackBox::kSectionStart, 0, i, true), 0);
}

// Stops at a break as well, unlike SectionEnd. In a section 0-20 with a break at point 8, asking
// for point 3 gives 7 here and 20 there.
int TVolGPS::Punto_Final_Tramo(int i) const {
    const int next =
        FindPoint(*this, TrackBox::kBreak | TrackBox::kSectionStart, std::max(i, 0) + 1, INT_MAX);
    return (next < 0 ? puntos.Numero() : next) - 1;
}

int TVolGPS::SectionEnd(int i) const {
    const int next = FindPoint(*this, TrackBox::kSectionStart, std::max(i, 0) + 1, INT_MAX);
    return (next < 0 ? puntos.Numero() : next) - 1;
}

TTramoTrack* TVolGPS::Busca_Tramo_Punt(int i) const {
    const int index = tramos->TramoPuntoTrack(i);
    return index < 0 ? nullptr : &(*tramos)[index];
}

// What is left from `distance` to the next break or section start.
double TVolGPS::Distancia_Siguiente_Tramo(double distance) const {
    return Distancia_Total_Hasta(Punto_Final_Tramo(Posicion_Distancia(distance))) - distance;
}

// ---- Edits

TDatosTramoTrack* TVolGPS::SetHdrTramo0() {
    // An empty track gives null, and an existing record is returned untouched. A new one copies
    // the track's look, so the first section looks the same once others have their own.
    if (!puntos.Numero() || puntos[0].DatosTramo()) return puntos.Numero() ? puntos[0].DatosTramo() : nullptr;
    TDatosTramoTrack& section = puntos[0].CreateSectionData();
    section.Color = color, section.AnchoPx = int16_t(ancho), section.AnchoM = ancho_metros;
    section.TipoLinea = int16_t(estilo_linea);
    recalcular = true;
    return &section;
}

// The reverse of SetHdrTramo0: when the only start left is at point 0, its look passes to the
// track and the record goes. Values that mean "not set" leave the track's own in place.
void TVolGPS::LeeHdrTramo0() {
    if (!puntos.Numero()) return tramos->Vacia();
    const TDatosTramoTrack* section = puntos[0].DatosTramo();
    if (!section || CountSectionStarts(*this) > 1) return;
    if (section->Color != kNoColour) color = section->Color;
    if (section->AnchoPx > 0) ancho = section->AnchoPx;
    if (section->AnchoM > 0) ancho_metros = section->AnchoM;
    if (section->TipoLinea >= 0) estilo_linea = section->TipoLinea;
    EndSection(*this, 0, -1);
    if (!recalcular) RecalculateTodo();
}

TTramoTrack* TVolGPS::Crea_Nuevo_Tramo(int i) {
    // Where a break already follows i, nothing is done. The last point is accepted, and its copy
    // is appended.
    if (!puntos.Existe(i) || (puntos.Existe(i + 1) && !puntos[i + 1].Estado.joined)) return nullptr;
    TDatosTramoTrack& section = StartAfter(*this, i).CreateSectionData();
    // Chosen after the record exists, since the search for both neighbours relies on the new start
    // at i + 1.
    section.Color = UnusedColour(*this, i + 1);
    SetHdrTramo0();
    TeModifique();
    return Busca_Tramo_Punt(i + 1);
}

bool TVolGPS::Cambia_Inicio_Tramo(int start, int i) {
    if (!puntos.Existe(start) || !puntos.Existe(i + 1) || i < 0) return false;
    if (!puntos[start].DatosTramo() || puntos[i + 1].DatosTramo()) return false;
    // Taken out first, so that RemoveStart finds nothing to merge into the section before and only
    // mends the break. The old start must go before StartAfter, which may insert a point and shift
    // `start`.
    auto section = puntos[start].TakeSectionData();
    RemoveStart(*this, start);
    StartAfter(*this, i).SetSectionData(std::move(section));
    // If the section began at point 0, the points before its new start now need a record.
    SetHdrTramo0();
    TeModifique();
    return true;
}

bool TVolGPS::CancelaCambioTramoTrackEn(int start) {
    if (!puntos.Existe(start) || !puntos[start].DatosTramo()) return false;
    RemoveStart(*this, start);
    LeeHdrTramo0();
    TeModifique();
    return true;
}

bool TVolGPS::Cancela_Tramos(bool only_small_gaps) {
    bool changed = false;
    // `before` is the latest start that stays and inherits from those removed after it. Point 0 is
    // left to LeeHdrTramo0, which dissolves it if no other start remains.
    for (int i = 1, before = 0; i < puntos.Numero(); i++) {
        TPuntVol& point = puntos[i];
        if (!point.DatosTramo()) continue;
        if (only_small_gaps && Distancia(puntos[i - 1].Coord, point.Coord) >= kSmallGap) {
            before = i;
            continue;
        }
        EndSection(*this, i, before);
        // Joined whatever the distance, unless only small gaps were asked for: then a gap of 10 m
        // closes and one of 40 m stays.
        point.Estado.joined = changed = true;
    }
    if (!changed) return false;
    recalcular = true;
    LeeHdrTramo0();
    TeModifique();
    return true;
}

// Joins the breaks that start no section, however wide they are, and leaves the section borders
// alone.
bool TVolGPS::Tramos_Cancelar_Microcortes() {
    bool changed = false;
    for (int i = 1; i < puntos.Numero(); i++)
        if (!puntos[i].Estado.joined && !puntos[i].DatosTramo()) puntos[i].Estado.joined = changed = true;
    if (!changed) return false;
    recalcular = true;
    LeeHdrTramo0();
    TeModifique();
    return true;
}

void TVolGPS::Elimina_Tramo(int i) {
    if (!puntos.Existe(i)) return;
    // The whole section goes, including the parts behind breaks inside it.
    const int first = Punto_Inicio_Tramo(i), last = SectionEnd(i);
    const auto goes = [=](int k) { return k >= first && k <= last; };
    // Waypoints move while the points still exist, because `goes` tests indices that the removal
    // changes.
    MoveWaypointsOff(*this, goes);
    RemovePoints(goes);
    CancelaFirmaIGC_Borrando();
    LeeHdrTramo0();
    TeModifique();
}
