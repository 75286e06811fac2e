/*
 * Gathers named points into places and turns them into a map's place section: a head, the records
 * and a search tree over the words of the names. AddPOI fills the list; Serialize reads it without
 * changing it, so one collection can be written for several rectangles. The offsets in the head
 * and tree count from the start of the file, so the three parts must be written at the given
 * position, in that order.
 */
#include "geocoding/builder/PlaceCollection.h"

#include "files/Warning_VarnoGPS.h"
#include "geocoding/builder/SectionBytes.h"
#include "geocoding/index/IndexFormat.h"
#include "geocoding/index/TernarySearchTree.h"

using namespace addressindex;

namespace {
constexpr int kManyBranches = 32768, kManyBranchesWarning = 26001, kHeadSize = 16;
}

void PlaceCollection::AddPOI(std::string name, int category, const TPuntoCoord& position) {
    const std::string digits = category < 0 ? "" : DString().Dsprintf("%04X", category).c_str();
    // The zero byte keeps category and name apart in the key. The same name under 1000 and 2000
    // makes two places; a repeated pair only adds a branch.
    const auto [known, isNew] = byName_.try_emplace(digits + '\0' + name, places_.size());
    if (isNew) places_.push_back({digits, {std::move(name), {}}});
    places_[known->second].poi.points.push_back(position);
    withCategories |= category >= 0;
    points++;
}

auto PlaceCollection::Serialize(long long position, const TRectCoordi& rect, bool packed) const -> Section {
    const PoiGrid grid = PoiGrid::CalculaBitsCoordenada(rect);
    // Once one place has a category, those without get zeros, so that each key starts with a
    // category.
    const std::string noCategory(withCategories ? kCategoryDigits : 0, '0');
    Section section;
    TernarySearchTree tree(POIIdx);
    TPOI poi;
    for (const Place& place : places_) {
        poi = place.poi;
        std::erase_if(poi.points, [&](const TPuntoCoord& p) {
            return !rect.Rect_Contacto({p.lon, p.lat, p.lon, p.lat});
        });
        if (poi.points.empty()) continue;
        if (poi.points.size() > kManyBranches)
            Warning_VarnoGPS(
                kManyBranchesWarning,
                DString("El poi ") << poi.name.c_str() << " tiene " << poi.points.size() << " elementos", 1);
        // Records follow the head, which is built last, so its size must be exactly kHeadSize.
        const long long record = position + kHeadSize + std::ssize(section.records);
        if (record >> POIIdx.BitsSize)
            throw std::runtime_error("The places must lie within the first 1 GB of a map");
        poi.Serialize(section.records, grid);
        ForEachKey(KeyWords(poi.name), [&](std::string_view words) {
            tree.add(place.category.empty() ? noCategory : place.category, words, int(record));
        });
    }
    const long long treePosition = position + kHeadSize + std::ssize(section.records);
    if (treePosition > INT32_MAX - kHeadSize)
        throw std::runtime_error("The places must lie within the first 2 GB of a map");
    section.tree = tree.Serialize(treePosition, packed);
    SectionBytes head;
    head << int32_t(treePosition) << uint8_t(withCategories ? kPoiKeysHaveCategory : 0) << grid.lonBits
         << grid.latBits << grid.shift << grid.lon << grid.lat;
    section.head = std::move(head.bytes);
    return section;
}
