/*
 * Loads a style into a Mapnik map and renders boxes of it into one picture that is kept between
 * calls and can be saved as PNG.
 */
#include "Mapnik.h"

#include <mapnik/agg_renderer.hpp>
#include <mapnik/datasource_cache.hpp>
#include <mapnik/font_engine_freetype.hpp>
#include <mapnik/image.hpp>
#include <mapnik/image_util.hpp>
#include <mapnik/load_map.hpp>
#include <mapnik/map.hpp>

struct MapnikMap::Parts {
    mapnik::Map map;
    mapnik::image_rgba8 picture;
};

MapnikMap::MapnikMap(const std::string& xmlFile, int width, int height)
    : parts_(new Parts{mapnik::Map(width, height), mapnik::image_rgba8(width, height)}) {
    // Plugins and fonts are registered first, since load_map creates the datasources that the
    // style names.
    mapnik::datasource_cache::instance().register_datasources(MAPNIK_PLUGINS);
    mapnik::freetype_engine::register_fonts("/usr/share/fonts/truetype/dejavu", false);
    mapnik::load_map(parts_->map, xmlFile);
}

// Defined here because unique_ptr needs the complete Parts to delete it.
MapnikMap::~MapnikMap() = default;

void MapnikMap::Paint(const std::array<double, 4>& box) {
    parts_->map.zoom_to_box({box[0], box[1], box[2], box[3]});
    // The renderer draws over what is there, so the last picture is wiped first.
    mapnik::fill(parts_->picture, mapnik::color(255, 255, 255));
    mapnik::agg_renderer<mapnik::image_rgba8>(parts_->map, parts_->picture).apply();
}

void MapnikMap::Save(const std::string& pngFile) const {
    mapnik::save_to_file(parts_->picture, pngFile, "png");
}
