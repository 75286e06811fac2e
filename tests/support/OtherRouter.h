#pragma once
#include <functional>
#include <sstream>

#include "base/DString.h"
#include "geo/positions/Distances.h"

// The length of another router's shortest route by car, summed from the points that it lists; -1: it finds
// none. `run` gives what a command prints, in the folder of its roads.
inline double OtherRoutersMetres(const TPuntoCoord& from, const TPuntoCoord& to,
                                 const std::function<std::string(const std::string&)>& run) {
    DString command =
        "routino-router --shortest --exact-nodes-only --profile=motorcar --quiet --output-text-all "
        "--output-stdout";
    for (const char* road :
         {"motorway", "trunk", "primary", "secondary", "tertiary", "unclassified", "residential", "service"})
        command << " --highway-" << road << "=100";
    for (const char* property : {"paved", "multilane", "bridge", "tunnel", "footroute", "bicycleroute"})
        command << " --property-" << property << "=50";
    command << DString().Dsprintf(" --lon1=%.7f --lat1=%.7f --lon2=%.7f --lat2=%.7f", from.Lon(), from.Lat(),
                                  to.Lon(), to.Lat());
    std::istringstream listed(run(command.c_str()));
    double metres = -1, lat, lon;
    TPuntoCoord last;
    for (std::string line; std::getline(listed, line);) {
        if (!(std::istringstream(line) >> lat >> lon)) continue;
        const TPuntoCoord next(TPuntoGrados(lon, lat));
        metres = last.Rellenado() ? metres + Distancia(last, next) : 0;
        last = next;
    }
    return metres;
}
