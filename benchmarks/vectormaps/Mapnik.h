#pragma once
#include <memory>
#include <string>

// Paints with Mapnik.
class MapnikMap {
public:
    MapnikMap(const std::string& xmlFile, int width, int height);
    ~MapnikMap();

    void Paint(double west, double south, double east, double north);
    void Save(const std::string& pngFile) const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};
