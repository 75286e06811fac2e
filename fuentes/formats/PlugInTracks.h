#pragma once

#include "plugins/Include_DLL_PlugInMapas.h"

class TVolGPS;

// Tracks that a plug-in reads: it hands their points, one by one, to a loader record.

// What the host of plug-ins does for the formats that PlugInFormats says a plug-in knows. It fills both in
// at once. `text`: of plug-ins that answer with an IGC file.
struct TPlugInTracks {
    std::function<bool(const TStringNomFitx&, DString& text, DString& error, TDataLoaderPlugIn&)> Lee_Track;
    std::function<bool(const TVolGPS&, const TStringNomFitx&, DString& error, TMonitorProc*)> Guarda_Track;
};
inline TPlugInTracks PlugInTracks;

TDataLoaderPlugIn ReceiverOfPoints(TVolGPS& track);  // appends to the track, which must outlive it
int VarnoPCallbackNewPointTrk(TDataLoaderPlugIn* loader, TDataHeaderPlugIn* header, TDataPointPlugIn* point);
