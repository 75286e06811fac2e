#pragma once

#include "plugins/Include_DLL_PlugInMapas.h"

class TVolGPS;

// Tracks that a plug-in reads: it hands their points, one by one, to a loader record.

TDataLoaderPlugIn ReceiverOfPoints(TVolGPS& track);  // appends to the track, which must outlive it
int VarnoPCallbackNewPointTrk(TDataLoaderPlugIn* loader, TDataHeaderPlugIn* header, TDataPointPlugIn* point);
