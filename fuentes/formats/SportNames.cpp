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

constexpr Sport kSports[] = {
    {"cycling", kActivityCycling},
    {"biking", kActivityCycling},
    {"mountain biking", kActivityMountainBike},
    {"road biking", kActivityRoadBike},
    {"e-biking", kActivityElectricBike},
    {"walking", kActivityWalking},
    {"running", kActivityRunning},
    {"trail running", kActivityTrailRunning},
    {"hiking", kActivityHiking},
    {"mountaineering", kActivityMountaineering},
    {"climbing", kActivityClimbing},
    {"alpine skiing", kActivityDownhillSkiing},
    {"cross-country skiing", kActivityCrossCountrySkiing},
    {"snowshoeing", kActivitySnowshoeing},
    {"horse riding", kActivityHorseRiding},
    {"motorcycling", kActivityMotorcycle},
    {"driving", kActivityCar},
    {"boating", kActivityBoat},
    {"sailing", kActivityBoat},
    {"kayaking", kActivityCanoeing},
    {"flying", kActivityFlying},
    {"hang gliding", kActivityHangGliding},
    {"paragliding", kActivityParagliding},
    {"multisport", kActivityOther},
    {"other", kActivityOther},
};

// The reader of such a file has seen to the track's activity.
bool NamesItsSport(const TStringNomFitx& file) {
    return std::ranges::any_of(std::to_array({"gpx", "tcx", "crs", "fit"}),
                               [&](const char* extension) { return file.es_extension(extension); });
}

}  // namespace

void TakeSport(TVolGPS& track, std::string_view name) {
    std::string plain(name);
    std::ranges::transform(plain, plain.begin(), [](char c) {
        return c == '_' ? ' ' : c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    });
    const auto* sport = std::ranges::find(kSports, std::string_view(plain), &Sport::name);
    if (sport != std::end(kSports)) *track.Category(CAMPO_CategoryActivity) = sport->activity;
}

void GuessActivity(TVolGPS& track) {
    constexpr float kFastestWalk = 15 / 3.6f;  // metres a second
    constexpr int kNotSet = -1;
    TCategoria* const activity = track.Category(CAMPO_CategoryActivity);
    const bool namesSport = NamesItsSport(track.nombre);
    if (!activity || (track.SoportaCategorias() && !namesSport)) return;
    const bool flight = track.nombre.es_extension("igc") || track.nombre.es_extension("igz");
    if (!namesSport) *activity = flight ? kActivityFlying : kActivityWalking;
    if (activity->valor == kActivityWalking && track.Velocidad_Media(true) > kFastestWalk)
        activity->valor = kNotSet;
}

std::string_view SportOf(const TVolGPS& track) {
    const int activity = const_cast<TVolGPS&>(track).Category(CAMPO_CategoryActivity)->valor;
    const auto* sport = std::ranges::find(kSports, activity, &Sport::activity);
    return sport == std::end(kSports) ? std::string_view() : sport->name;
}
