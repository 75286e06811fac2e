#pragma once

#include "formats/gpx/GpxReading.h"

// KML documents, and KMZ archives that hold one with its pictures. Callers go through TGestorGPXvarno.

// Appends, for each folder, its tracks and overlays, then a waypoint file of its places, then what lies below
// it. Several overlays end as one map. Links are followed to the web and below the document's folder, each
// once and five deep; one that fails leaves a note. Who cancels the wait for one, or for a picture on the
// web, has what the file itself holds.
XmlOutcome ReadKml(const TStringNomFitx& file, bool zipped, const TStringNomFitx& source,
                   VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor);

// Ground overlays become maps, which are made a floor above. Without these two, which the document hands in,
// they are passed over.
struct TKmlOverlays {
    // null without a whole box
    std::unique_ptr<TElementoGPS> (*read)(const TItemXML& overlay, const TStringNomFitx& picture) = nullptr;
    // once for all that a file holds
    bool (*finish)(VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor) = nullptr;
};
inline TKmlOverlays KmlOverlays;

bool Guarda_KML(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
                TMonitorProc* monitor);
bool SaveKmz(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
             TMonitorProc* monitor);
