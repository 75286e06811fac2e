#pragma once
#include <atomic>
#include <mutex>
#include <string>
#include <thread>

#include "support/PseudoTerminal.h"

// A GPS receiver under way: it tells NMEA fixes of today, a second apart by its own clock but sent faster,
// and goes on telling where it stands.
class MovingReceiver {
public:
    struct Place {
        double latitude, longitude;  // degrees
        double MetresTo(Place other) const;
    };

    MovingReceiver(Place at, double metresPerSecond);
    ~MovingReceiver();

    void GoTo(Place place);
    bool Arrived();
    const std::string& Port() const { return cable_.Path(); }

private:
    void Run();
    void Send(const char* body);

    PseudoTerminal cable_;
    const double speed_;
    std::mutex mutex_;
    Place at_, to_;
    std::atomic<bool> stopped_ = false;
    std::thread thread_;
};
