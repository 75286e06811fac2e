#pragma once

class TRuta;

// In the line of a route, the point at which waypoint n lies has the value (TPuntoCoord::Aux) this plus n.
inline constexpr int kFirstWaypointTag = 1000;

bool HasPaths(const TRuta& route);  // some waypoint has its own way to the next one
