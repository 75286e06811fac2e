// The fields of a logged flight.
#include <variant>

#include "base/TRegistroUsuario.h"
#include "document/logbook/Aggregates.h"
#include "document/logbook/TCabeceraVol.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"

namespace {

using F = FlightSummary;

// Where a flight keeps a field, whether it takes it from the track, and whether the user can set it.
enum Use { kTaken = 1, kTyped = 2 };
// The alternative that member holds tells the type of the field as well as its place, so Set and
// the readers need no separate type tag. use combines the bits of Use; 0 means that the field can
// be read here, but neither comes from the track nor is typed.
struct Stored {
    TEnumCampo field;
    std::variant<DString F::*, int F::*, double F::*> member;
    int use;
};
// FindStored returns the first row of a field, so a field should have one row. Two fields may
// share a member: CAMPO_ShownName and CAMPO_TrackTitle both write title, but only the first takes
// it from the track. Times have no rows here; DescribeTime and SetTime handle them.
constexpr Stored kStored[] = {
    {CAMPO_TrackPilot, &F::pilot, kTaken | kTyped},
    {CAMPO_TrackStartingPlace, &F::site, kTaken | kTyped},
    {CAMPO_TrackSecondCrewMember, &F::second_crew_member, kTaken | kTyped},
    {CAMPO_TrackNotes, &F::description, kTaken | kTyped},
    {CAMPO_TrackTypeOfAircraft, &F::aircraft, kTaken | kTyped},
    {CAMPO_TrackRegistration, &F::registration, kTaken | kTyped},
    {CAMPO_ShownName, &F::title, kTaken | kTyped},
    {CAMPO_TrackTitle, &F::title, kTyped},
    {CAMPO_FleetId, &F::mobile, 0},
    {CAMPO_TrackHighestClimbRate, &F::highest_climb_rate, kTaken | kTyped},
    {CAMPO_TrackHighestSinkRate, &F::highest_sink_rate, kTaken | kTyped},
    {CAMPO_TrackStraightDistance, &F::straight_distance, kTaken | kTyped},
    {CAMPO_TrackDistance, &F::distance, kTaken | kTyped},
    {CAMPO_TrackHighestSpeed, &F::highest_speed, kTaken | kTyped},
    {CAMPO_TrackAverageSpeed, &F::average_speed, kTaken | kTyped},
    {CAMPO_TrackDistanceOfTask, &F::contest_distance, kTyped},
    {CAMPO_TrackContestScore, &F::contest_score, kTyped},
    {CAMPO_TrackAverageCadence, &F::average_cadence, kTaken},
    {CAMPO_TrackAverageHeartRate, &F::average_heart_rate, kTaken},
    {CAMPO_TrackAverageWheelSpeed, &F::average_wheel_speed, kTaken},
    {CAMPO_TrackHighestAltitude, &F::highest_altitude, kTaken | kTyped},
    {CAMPO_TrackLowestAltitude, &F::lowest_altitude, kTaken | kTyped},
    {CAMPO_TrackTotalClimb, &F::total_climb, kTaken | kTyped},
    {CAMPO_TrackAltitudeFromStartToEnd, &F::altitude_to_end, kTaken},
    {CAMPO_TrackAltitudeRange, &F::altitude_range, kTaken},
    {CAMPO_TrackAltitudeGainedOverStart, &F::gain_over_start, kTaken},
    {CAMPO_TrackFlightNumber, &F::counter, 0},
};

// These two reuse field numbers with other names: for a logged flight, CAMPO_TrackAircraft gives
// second_duration and CAMPO_TrackWebPage gives entered. An attached track is asked first, so these
// meanings hold only when it gives no answer.
constexpr TEnumCampo kSecondDuration = CAMPO_TrackAircraft, kEntryDate = CAMPO_TrackWebPage;
constexpr const char* kNoTime = "---";

// Gives a pointer into the constant table, or null when the field has no row, as with the times.
const Stored* FindStored(TEnumCampo field) {
    const Stored* row = std::ranges::find(kStored, field, &Stored::field);
    return row == std::end(kStored) ? nullptr : row;
}

// Exactly one of the three tests matches, since the variant holds one alternative. Text comes from
// texto and numbers from valor; an int member loses the fraction.
void Set(F& flight, const Stored& row, const TValCampo& value) {
    if (const auto* text = std::get_if<DString F::*>(&row.member)) flight.** text = value.texto;
    if (const auto* whole = std::get_if<int F::*>(&row.member)) flight.** whole = TruncInt(value.valor);
    if (const auto* real = std::get_if<double F::*>(&row.member)) flight.** real = value.valor;
}

// The flight keeps no figures for these fields. Retorna_Val_Campo_Global2 shows "--" for them once
// no track has answered.
bool NeedsTrack(TEnumCampo field) {
    return IsOneOf(field,
                   {CAMPO_TrackName, CAMPO_TrackTimeZone, CAMPO_TrackGpsModel, CAMPO_TrackSerialNumberOfGps,
                    CAMPO_TrackNumberOfPoints, CAMPO_TrackRecordingInterval, CAMPO_TrackWithAltitudes,
                    CAMPO_TrackFile, CAMPO_TrackMeanPointDistance, CAMPO_TrackPressureSensor});
}

// False: it is no time.
bool DescribeTime(const F& flight, TEnumCampo field, TValCampo& value) {
    // Without a valid take-off, the date, start and end show "---", though valor still gets the
    // computed number.
    const bool dated = flight.take_off.Es_Valido();
    // Returns true so that each case can fill the value and report success in one statement.
    const auto describe = [&](double number, bool known, const DString& text) {
        value.valor = number, value.texto = known ? text : DString(kNoTime);
        return true;
    };
    // Both are in seconds since 1970, and the end isn't stored: a take-off at 1000 with a duration
    // of 300 ends at 1300.
    const double start = flight.take_off.Segs1970(), end = start + flight.duration;
    switch (field) {
        case CAMPO_TrackDuration:
            // A duration of one second or less counts as unknown and shows "---", while valor
            // keeps the number. The second duration has no such limit.
            return describe(flight.duration, flight.duration > 1, DurationText(flight.duration));
        case kSecondDuration:
            return describe(flight.second_duration, true, DurationText(flight.second_duration));
        case CAMPO_TrackDate:
            return describe(start, dated, DateText(flight.take_off));
        case CAMPO_TrackStart:
            return describe(start, dated, MomentText(flight.take_off));
        case CAMPO_TrackEnd:
            return describe(end, dated, MomentText(TTemps(end)));
        case kEntryDate:
            return describe(flight.entered.Segs1970(), true, DateText(flight.entered));
        default:
            return false;
    }
}

// False: it is no time.
bool SetTime(F& flight, TEnumCampo field, const TValCampo& value) {
    // Text that Lee_Hora can't read leaves the duration as it was. The result of SetTime depends
    // on the field alone, not on whether the value was usable.
    if (TDifTemps typed; field == CAMPO_TrackDuration && typed.Lee_Hora(value.texto)) flight.duration = typed;
    // The date comes in valor, as seconds since 1970, the same form DescribeTime gives out. A
    // negative number leaves the take-off alone.
    if (field == CAMPO_TrackDate && value.valor >= 0) flight.take_off.Set_Fecha(TTemps(value.valor));
    if (field == CAMPO_TrackStart) flight.take_off.Lee_Hora(value.texto);
    return IsOneOf(field, {CAMPO_TrackDuration, CAMPO_TrackDate, CAMPO_TrackStart, CAMPO_TrackEnd});
}

}  // namespace

// The duration has no row in the table, so it is tested first. Whole numbers are widened to
// double, and text fields give 0 like unknown ones.
double TCabeceraVol::Figure(TEnumCampo field) const {
    if (field == CAMPO_TrackDuration) return duration;
    const Stored* row = FindStored(field);
    if (const auto* whole = row ? std::get_if<int F::*>(&row->member) : nullptr) return this->**whole;
    const auto* real = row ? std::get_if<double F::*>(&row->member) : nullptr;
    return real ? this->**real : 0;
}

void TCabeceraVol::TakeFigures(TVolGPS& track) {
    for (const Stored& row : kStored) {
        // The contest distance and score lack this bit: Rellenate gets them from FindContestRoute
        // instead.
        if (!(row.use & kTaken)) continue;
        // A new value for each row, so that nothing left from the previous field can end up in
        // this one.
        TValCampo value;
        track.Retorna_Val_Campo_Global1(row.field, value, true, false);
        Set(*this, row, value);
    }
}

bool TCabeceraVol::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // An aggregate of the book is turned into the flight's field behind it, so that the same
    // column can serve periods and flights. The average speed is the exception, and is mapped by
    // hand to the flight's own average.
    if (const Aggregate* aggregate = FindAggregate(field))
        field = field == CAMPO_BookAverageSpeed ? CAMPO_TrackAverageSpeed : aggregate->of_flight;
    // The track comes first, but when it returns false the kept figures still get their turn.
    if (TVolGPS* track = Track(); track && track->Retorna_Val_Campo_Global2(field, value, p)) return true;
    // The track may have written to value before it gave up. The text must also be empty because
    // the number is appended to it below.
    value.valor = 0, value.texto = "";
    if (NeedsTrack(field)) return value.texto = "--", true;
    if (DescribeTime(*this, field, value)) return true;
    const Stored* row = FindStored(field);
    if (!row) return false;
    // Text goes out as it is kept, and skips the number formatting below.
    if (const auto* text = std::get_if<DString F::*>(&row->member)) return value.texto = this->**text, true;
    value.valor = Figure(field);
    value.texto << TruncInt(value.valor);  // for fields without a magnitude
    Prepara_String_Campo(field, value, p);
    return true;
}

void TCabeceraVol::Obten_Campos_Props(TCampos& fields) {
    // An open track supplies the whole list; the fields below are not added to it.
    if (TVolGPS* track = Track()) return track->Obten_Campos_Props(fields);
    AddFields(fields,
              {CAMPO_TrackFlightNumber, CAMPO_TrackStartingPlace, CAMPO_TrackDate, CAMPO_TrackStart,
               CAMPO_TrackEnd, CAMPO_TrackDuration, kSecondDuration, CAMPO_TrackNotes, CAMPO_TrackPilot});
    AddFields(fields, {CAMPO_TrackSecondCrewMember, CAMPO_TrackDistance, CAMPO_TrackStraightDistance,
                       CAMPO_TrackDistanceOfTask, CAMPO_TrackHighestAltitude, CAMPO_TrackLowestAltitude,
                       CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackAltitudeRange, CAMPO_TrackTotalClimb});
    AddFields(fields, {CAMPO_TrackAltitudeGainedOverStart, CAMPO_TrackHighestSpeed, CAMPO_TrackAverageSpeed,
                       CAMPO_TrackHighestClimbRate, CAMPO_TrackHighestSinkRate, CAMPO_TrackTypeOfAircraft,
                       kEntryDate, CAMPO_ShownName});
    AddFields(fields, {CAMPO_TrackDistanceWithClimbs, CAMPO_TrackContestScore, CAMPO_TrackStoppedTime},
              EsModoProto());
}

bool TCabeceraVol::Campo_Global_Editable(TEnumCampo field) const {
    // With a track open the answer is the track's, whatever editable says. Otherwise only typed
    // flights can change, and not in the fields listed here: the end, for one, is worked out from
    // the take-off and the duration.
    if (const TVolGPS* track = Track()) return track->Campo_Global_Editable(field);
    return editable && !IsOneOf(field, {CAMPO_TrackEnd, CAMPO_TrackAltitudeFromStartToEnd,
                                        CAMPO_TrackAltitudeRange, CAMPO_TrackAltitudeGainedOverStart,
                                        CAMPO_TrackFlightNumber, kSecondDuration, kEntryDate});
}

bool TCabeceraVol::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (TVolGPS* track = Track()) return track->Modifica_Campo_Global2(field, value, error);
    // Fields with the typed bit are written through the table. The rest go to SetTime, which
    // refuses those that are no time, so CAMPO_FleetId returns false and the flight isn't marked
    // as modified.
    if (const Stored* row = FindStored(field); row && row->use & kTyped)
        Set(*this, *row, value);
    else if (!SetTime(*this, field, value))
        return false;
    TeModifique();
    return true;
}

void TCabeceraVol::Obten_Str_Vuelo_Num(DString& text, const TCampos& fields, const char* separator) {
    for (const TDatosCampo& entry : fields) {
        TValCampo value;
        // The separator follows the last field too: values A and B with ";" append "A;B;". The
        // text already in the string stays.
        Retorna_Val_Campo_Global1(entry.campo, value, false, true);
        // Notes can hold several lines. Each line break becomes a space, so that a flight stays on
        // one line; a CR and LF pair gives two spaces.
        value.texto.Sustituye('\r', ' ');
        value.texto.Sustituye('\n', ' ');
        text << value.texto << separator;
    }
}
