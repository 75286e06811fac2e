/*
 * Translates between the sport names in track files and our activities, by one table for both
 * directions. While a file is read, TakeSport sets the activity and notes in namesActivity that a
 * known name was found; GuessActivity comes after it and leaves such a track alone. For writing,
 * SportOf gives the name, and TellsActivity tries a name on an empty track to see what a reader
 * would make of it.
 */
#include "formats/SportNames.h"

#include <algorithm>
#include <array>
#include <string>

#include "elements/fields/Fields.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"

namespace {

struct Sport {
    std::string_view name;
    TrackActivity activity;
};

// The order counts: several names may share an activity, and SportOf takes the first. Cycling is
// thus written as "cycling", while "biking" and "ride" are just understood. Further synonyms
// belong below the name to be written.
constexpr Sport kSports[] = {
    {"cycling", kActivityCycling},
    {"biking", kActivityCycling},
    {"ride", kActivityCycling},
    {"mountain biking", kActivityMountainBike},
    {"road biking", kActivityRoadBike},
    {"e-biking", kActivityElectricBike},
    {"walking", kActivityWalking},
    {"walk", kActivityWalking},
    {"running", kActivityRunning},
    {"run", kActivityRunning},
    {"trail running", kActivityTrailRunning},
    {"hiking", kActivityHiking},
    {"hike", kActivityHiking},
    {"mountaineering", kActivityMountaineering},
    {"climbing", kActivityClimbing},
    {"rock climbing", kActivityClimbing},
    {"alpine skiing", kActivityDownhillSkiing},
    {"resort skiing", kActivityDownhillSkiing},
    {"cross-country skiing", kActivityCrossCountrySkiing},
    {"snowshoeing", kActivitySnowshoeing},
    {"horse riding", kActivityHorseRiding},
    {"horseback riding", kActivityHorseRiding},
    {"motorcycling", kActivityMotorcycle},
    {"driving", kActivityCar},
    {"boating", kActivityBoat},
    {"sailing", kActivityBoat},
    {"kayaking", kActivityCanoeing},
    {"rowing", kActivityCanoeing},
    {"flying", kActivityFlying},
    {"hang gliding", kActivityHangGliding},
    {"paragliding", kActivityParagliding},
    {"multisport", kActivityOther},
    {"other", kActivityOther},
    // As a training site exported them for years.
    {"1", kActivityCycling},
    {"4", kActivityHiking},
    {"9", kActivityRunning},
    {"10", kActivityWalking},
};

// "Cross-country skiing" is "cross_country_skiing", too.
bool IsSameName(std::string_view a, std::string_view b) {
    // Both sides are folded, so "E_Biking" and "e-biking" are both "e biking". The lengths must
    // still agree: "trailrunning" is not "trail running".
    const auto plain = [](char c) {
        return c == '_' || c == '-' ? ' ' : c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    };
    return std::ranges::equal(a, b, {}, plain, plain);
}

int ActivityOf(const TVolGPS& track) {
    return const_cast<TVolGPS&>(track).Category(CAMPO_CategoryActivity)->valor;
}

// The reader of such a file has seen to the track's activity.
bool NamesItsSport(const TStringNomFitx& file) {
    return std::ranges::any_of(std::to_array({"gpx", "tcx", "crs", "fit"}),
                               [&](const char* extension) { return file.es_extension(extension); });
}

}  // namespace

void TakeSport(TVolGPS& track, std::string_view name) {
    constexpr std::string_view kWinterSport = "_ws";  // "cross_country_skiing_ws"
    if (name.ends_with(kWinterSport)) name.remove_suffix(kWinterSport.size());
    const auto* sport =
        std::ranges::find_if(kSports, [&](const Sport& known) { return IsSameName(known.name, name); });
    // Setting this bit makes a capital ASCII letter small, while a digit stays a digit.
    const auto isLetter = [](char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; };
    // Three outcomes: a known name sets the activity and the mark; an unknown one with letters
    // clears the activity but sets no mark; one without letters, such as "7", changes nothing.
    if (sport != std::end(kSports))
        *track.Category(CAMPO_CategoryActivity) = sport->activity, track.namesActivity = true;
    else if (std::ranges::any_of(name, isLetter))
        *track.Category(CAMPO_CategoryActivity) = kActivityNotSet;
}

void GuessActivity(TVolGPS& track, const TStringNomFitx& file) {
    constexpr float kFastestWalk = 15 / 3.6f;  // metres a second
    TCategoria* const activity = track.Category(CAMPO_CategoryActivity);
    if (!activity || track.namesActivity) return;
    const bool namesSport = NamesItsSport(file);
    const bool flight = file.es_extension("igc") || file.es_extension("igz");
    // For formats that can name a sport, the activity that the reader left is kept, and just the
    // speed is checked below. A walk at 20 km/h on average, 5.6 m/s, is above the 4.2 allowed and
    // becomes no activity; a flight is not tested.
    if (!namesSport) *activity = flight ? kActivityFlying : kActivityWalking;
    if (activity->valor == kActivityWalking && track.Velocidad_Media(true) > kFastestWalk)
        activity->valor = kActivityNotSet;
}

bool TellsActivity(std::string_view sport, const TVolGPS& track) {
    TVolGPS read;
    // Starts as a walk, so a name without meaning, such as "7", leaves a walk. Activities below
    // kActivityCycling are compared as if they were a walk, too.
    read.Category(CAMPO_CategoryActivity)->valor = kActivityWalking;
    TakeSport(read, sport);
    const auto known = [](int activity) { return activity < kActivityCycling ? kActivityWalking : activity; };
    return known(ActivityOf(read)) == known(ActivityOf(track));
}

// The view is of a literal in the table, so it outlives the track.
std::string_view SportOf(const TVolGPS& track) {
    const int activity = ActivityOf(track);
    const auto* sport = std::ranges::find(kSports, activity, &Sport::activity);
    return sport == std::end(kSports) ? std::string_view() : sport->name;
}
