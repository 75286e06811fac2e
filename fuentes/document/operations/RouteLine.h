#pragma once

class TDatos_VarnoGPS;
class TRuta;
class TVolGPS;

// In the line of a route, the point at which waypoint n lies has the value (TPuntoCoord::Aux) this plus n.
inline constexpr int kFirstWaypointTag = 1000;

bool HasPaths(const TRuta& route);  // some waypoint has its own way to the next one

// As a track, for its graph. Only a road tells the speed, and so the times.
void MakeProfile(TDatos_VarnoGPS& document, TRuta& route, TVolGPS& track);
