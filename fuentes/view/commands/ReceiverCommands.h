#pragma once

class TElementoGPSMultipleProps;
class TVisor_VarnoGPS;

// Sends copies of the waypoints among the selected elements to the GPS, in one go.
void SendSelectedWaypointsToGps(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection);
