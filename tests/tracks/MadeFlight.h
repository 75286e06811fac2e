/*
 * Makes up a flight second by second and writes it as the text of an IGC file. Circle and Glide
 * set the heading and let Step append fixes moved by air speed and wind, while To appends points
 * on a straight line and ignores both. Moves can be chained, and each starts from the last fix, so
 * their order shapes the flight.
 */
#pragma once
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

// A flight from formulas, with a fix each second from noon of 15 November 2023, near 41° N 3° E. Metres, m/s
// and degrees.
class MadeFlight {
public:
    struct Fix {
        double east, north, altitude;
    };

    double air_speed = 12, heading = 0;
    double wind_east = 0, wind_north = 0;  // where it blows to
    std::vector<Fix> fixes{{0, 0, 1000}};

    // `turns` are positive to the right.
    MadeFlight& Circle(double turns, double radius, double climb) {
        // Degrees turned in a second: 12 m/s on a radius of 60 m gives 11.46, so a full turn needs
        // 31.4 steps and takes 32.
        const double rate = air_speed / radius * 180 / M_PI;
        for (int i = 0; i < std::abs(turns) * 360 / rate; i++)
            heading += std::copysign(rate, turns), Step(climb);
        return *this;
    }
    MadeFlight& Glide(double towards, int seconds, double climb = -1) {
        heading = towards;
        for (int i = 0; i < seconds; i++) Step(climb);
        return *this;
    }
    MadeFlight& To(double east, double north, int steps) {
        // A copy, since push_back may move the fixes while the loop still reads it.
        const Fix from = fixes.back();
        for (double i = 1; i <= steps; i++)
            fixes.push_back({std::lerp(from.east, east, i / steps), std::lerp(from.north, north, i / steps),
                             from.altitude});
        return *this;
    }

    std::string Igc() const {
        constexpr double kThousandthsPerMetre = 60000 / (6371000 * M_PI / 180);
        std::string text =
            "AABC001\r\nHFDTE151123\r\nHFPLTPILOT:Ana_Maria Gil\r\nHFCCLCLASS:Paraglider Sport\r\n";
        int time = 12 * 3600;
        for (const Fix& fix : fixes) {
            const long lat = std::lround(41 * 60000 + fix.north * kThousandthsPerMetre);
            // A degree of longitude shrinks with the cosine of the latitude, so a metre is 0.715
            // thousandths of a minute here against 0.540 northwards.
            const long lon =
                std::lround(3 * 60000 + fix.east * kThousandthsPerMetre / std::cos(41 * M_PI / 180));
            const long altitude = std::lround(fix.altitude);
            char line[200];
            std::snprintf(line, sizeof line, "B%02d%02d%02d%02ld%05ldN%03ld%05ldEA%05ld%05ld\r\n",
                          time / 3600, time / 60 % 60, time % 60, lat / 60000, lat % 60000, lon / 60000,
                          lon % 60000, altitude, altitude);
            text += line, time++;
        }
        return text;
    }

private:
    void Step(double climb) {
        const Fix from = fixes.back();
        // Clockwise from north, hence the sine for east.
        const double angle = heading * M_PI / 180;
        fixes.push_back({from.east + air_speed * std::sin(angle) + wind_east,
                         from.north + air_speed * std::cos(angle) + wind_north, from.altitude + climb});
    }
};
