#pragma once
#include <span>

// The folders in which the stores of SRTM tiles keep them, by the place of a tile. Degrees, edges included.
struct TZonaHGT {
    double west, south, east, north;
    const char* name;

    bool Contains(double longitude, double latitude) const {
        return west <= longitude && longitude <= east && south <= latitude && latitude <= north;
    }
};

// The first zone that holds a place is its one.
inline constexpr TZonaHGT kZonesSrtm3[] = {
    {-20, 36, 180, 60, "Eurasia"},        {60, -10, 180, 36, "Eurasia"}, {-180, 15, -40, 60, "North_America"},
    {-85, -60, -30, 15, "South_America"}, {-30, -36, 60, 35, "Africa"},  {110, -45, 160, -10, "Australia"},
    {-179, -80, 179, 80, "Islands"}};
inline constexpr TZonaHGT kZonesSrtm1[] = {
    {-125, 38, -111, 49, "Region_01"}, {-111, 38, -97, 49, "Region_02"}, {-97, 38, -83, 49, "Region_03"},
    {-123, 28, -100, 37, "Region_04"}, {-100, 25, -83, 37, "Region_05"}, {-83, 17, -64, 37, "Region_06"},
    {-180, -15, -130, 60, "Region_07"}};

inline const TZonaHGT* ZoneAt(std::span<const TZonaHGT> zones, double longitude, double latitude) {
    for (const TZonaHGT& zone : zones)
        if (zone.Contains(longitude, latitude)) return &zone;
    return nullptr;
}
