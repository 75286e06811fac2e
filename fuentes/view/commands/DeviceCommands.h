#pragma once

class TElementoGPS;
class TListStorageElements;
class TVisor_VarnoGPS;

// The devices of the data tree, as the map view works with them.

TListStorageElements& Devices(TVisor_VarnoGPS& view);
void ConnectDevices(TVisor_VarnoGPS& view);  // from now on what is plugged in shows

// Copies a file, or several selected ones, with the questions that this takes, and tells how it went.
bool CopyToDevice(TVisor_VarnoGPS& view, TElementoGPS& sent, TElementoGPS& device);
