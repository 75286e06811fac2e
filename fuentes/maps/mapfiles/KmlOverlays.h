#pragma once

#include <memory>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TElementoGPS;
class TItemXML;
class TMonitorProc;

// The ground overlays of KML: pictures laid over a box of latitudes and longitudes.

// A map of that picture, which isn't opened yet; null without a whole box.
std::unique_ptr<TElementoGPS> Lee_KML_GroundOverlay(const TItemXML& overlay, const TStringNomFitx& picture);

// Fits the maps among the elements to their pictures. Two or more become one, at the end of the list. Of
// these, and on the web, one whose picture can't be had is left out, with a note. False only when it is
// cancelled; who cancels the wait for the web keeps the others.
bool Post_Process_KMZ(VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor);
