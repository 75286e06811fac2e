#pragma once
#include <filesystem>
#include <vector>

// The files that the figures of the whole program are taken with, made once in the folder given:
// Catalonia with a map of 200,000 pixels square, a thousand tracks of 10,000 points each on it, 100,000
// waypoints, and a track of a million points.
struct Scenery {
    static constexpr unsigned kTrackColour = 0x0000FF;

    explicit Scenery(const std::filesystem::path& folder);

    std::filesystem::path map, waypoints, millionPoints;
    std::vector<std::filesystem::path> tracks;
};
