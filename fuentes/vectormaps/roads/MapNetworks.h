#pragma once
#include "routing/network/TRedesMapa.h"

class TCjtoPolilineasCoords;
class TMapaVectorialFast;

// The road networks of vector maps, which find the shapes of their links in the map. A link's segment id is
// the place of its line in an editable map, and the id of its features in a fast one.

// It keeps a copy of the roads as they were when it was made or read, so the map may be edited meanwhile, and
// knows its lines by their numbers, so that a file that is written has the links at their lines' places.
class TRedMapaMPV : public TRedMapa {
public:
    TRedMapaMPV(TCjtoPolilineasCoords& lines, bool detailed, TTablaTMCGlobal* tmc, TElementoGPS* parent)
        : TRedMapa(detailed, tmc, parent), lines_(lines) {}

private:
    HeldRoad Road(int segment, const TPuntoCoord&, const TPuntoCoord&) override;
    bool NearestRoadPlace(const TPuntoCoord& point, double metres, TPuntoCoord& place) override;
    void Filled() override;
    void Vacia() override;
    std::vector<int> SegmentsInFile() const override;
    void NumberLines();

    TCjtoPolilineasCoords& lines_;
    std::vector<int64_t> numbers_;  // of the lines, by segment id
    std::vector<HeldRoad> roads_;
    BoxIndex index_;
};

// It keeps the roads that it gathered last from the map's cells: a route asks for each several times.
class TRedMapaMPVF : public TRedMapa {
public:
    TRedMapaMPVF(TMapaVectorialFast& map, bool detailed, TTablaTMCGlobal* tmc, TElementoGPS* parent)
        : TRedMapa(detailed, tmc, parent), map_(map) {}

private:
    HeldRoad Road(int segment, const TPuntoCoord& a, const TPuntoCoord& b) override;
    bool NearestRoadPlace(const TPuntoCoord& point, double metres, TPuntoCoord& place) override;
    void Filled() override;

    TMapaVectorialFast& map_;
    std::mutex lock_;
    std::array<std::pair<int, HeldRoad>, 1024> recent_;  // by their ids, each in one place only
};

template <class Network, class Map>
std::unique_ptr<TRedesMapa> MakeNetworks(TElementoGPS& owner, Map& map) {
    return std::make_unique<TRedesMapa>(&owner, [&](bool detailed, TTablaTMCGlobal* tmc, TElementoGPS* set) {
        return std::make_unique<Network>(map, detailed, tmc, set);
    });
}
