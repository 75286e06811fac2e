#pragma once
#include <array>
#include <memory>
#include <string>

// Paints with Mapnik.
class MapnikMap {
public:
    MapnikMap(const std::string& xmlFile, int width, int height);
    ~MapnikMap();

    void Paint(const std::array<double, 4>& box);  // west, south, east, north
    void Save(const std::string& pngFile) const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};
