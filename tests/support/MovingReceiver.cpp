/*
 * Plays a moving GPS receiver on a pseudo terminal. A thread takes one step towards the target per
 * fix, then writes an RMC and a GGA sentence for the new place. GoTo and Arrived share the two
 * places with that thread under the mutex; the destructor sets the stop flag and joins it.
 */
#include "support/MovingReceiver.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <ctime>

namespace {

constexpr double kMetresPerDegree = 111195, kDegreesPerRadian = 180 / M_PI, kMetresPerMile = 1852;

double East(MovingReceiver::Place from, MovingReceiver::Place to) {
    // Degrees of longitude shrink with the cosine of the latitude: at 60° one is 55,597.5 m, half
    // of a degree of latitude.
    return (to.longitude - from.longitude) * kMetresPerDegree * std::cos(from.latitude / kDegreesPerRadian);
}

double North(MovingReceiver::Place from, MovingReceiver::Place to) {
    return (to.latitude - from.latitude) * kMetresPerDegree;
}

double DegreesAndMinutes(double degrees) {
    // NMEA writes degrees and minutes as one number: 48.5 becomes 4830. The sign is dropped here,
    // and the letter after the number tells the side.
    return std::floor(std::abs(degrees)) * 100 + std::fmod(std::abs(degrees), 1) * 60;
}

}  // namespace

double MovingReceiver::Place::MetresTo(Place other) const {
    return std::hypot(East(*this, other), North(*this, other));
}

MovingReceiver::MovingReceiver(Place at, double metresPerSecond)
    : speed_(metresPerSecond), at_(at), to_(at), thread_([this] { Run(); }) {}

MovingReceiver::~MovingReceiver() {
    stopped_ = true;
    thread_.join();
}

void MovingReceiver::GoTo(Place place) {
    const std::scoped_lock lock(mutex_);
    to_ = place;
}

bool MovingReceiver::Arrived() {
    const std::scoped_lock lock(mutex_);
    return at_.MetresTo(to_) < 1;
}

void MovingReceiver::Run() {
    constexpr auto kBetweenFixes = std::chrono::milliseconds(60);
    double course = 0;
    for (std::time_t clock = std::time(nullptr); !stopped_;
         clock++, std::this_thread::sleep_for(kBetweenFixes)) {
        // Held until both sentences are written, but not during the pause, so GoTo can get in
        // between two fixes.
        const std::scoped_lock lock(mutex_);
        // Each fix is one second of the receiver's clock, so a step is `speed_` metres: with 100 m
        // left at 25 m/s the share is 0.25. A last, shorter step lands exactly on the target.
        const double left = at_.MetresTo(to_), share = left > speed_ ? speed_ / left : 1;
        // At the target there is no direction to compute, so the last course stays. Due west,
        // atan2 gives -90, which becomes 270.
        if (left > 0)
            course = std::fmod(std::atan2(East(at_, to_), North(at_, to_)) * kDegreesPerRadian + 360, 360);
        at_ = {at_.latitude + (to_.latitude - at_.latitude) * share,
               at_.longitude + (to_.longitude - at_.longitude) * share};

        char time[20], date[20], place[60], body[140];
        std::tm utc{};
        gmtime_r(&clock, &utc);
        std::strftime(time, sizeof time, "%H%M%S.00", &utc);
        std::strftime(date, sizeof date, "%d%m%y", &utc);
        std::snprintf(place, sizeof place, "%010.5f,%c,%011.5f,%c", DegreesAndMinutes(at_.latitude),
                      at_.latitude < 0 ? 'S' : 'N', DegreesAndMinutes(at_.longitude),
                      at_.longitude < 0 ? 'W' : 'E');
        std::snprintf(body, sizeof body, "GPRMC,%s,A,%s,%.1f,%.1f,%s,,,A", time, place,
                      left > 0 ? speed_ * 3600 / kMetresPerMile : 0.0, course, date);
        Send(body);
        std::snprintf(body, sizeof body, "GPGGA,%s,%s,1,09,0.9,3.0,M,47.0,M,,", time, place);
        Send(body);
    }
}

void MovingReceiver::Send(const char* body) {
    int sum = 0;
    // The checksum is the XOR of all characters between $ and *, sent as two hex digits.
    for (const char* c = body; *c; c++) sum ^= *c;
    char sentence[160];
    std::snprintf(sentence, sizeof sentence, "$%s*%02X\r\n", body, static_cast<unsigned>(sum));
    cable_.Write(sentence);
}
