#pragma once

class DString;
class TElementoGPS;
class TMapa;
class TStringNomFitx;
class TVisor_VarnoGPS;

// Pictures in files, for scripts and printed pages. The extension tells the format. Main thread only.

// The maps and the data, fitted to the element; the view itself stays as it is.
bool CreateView2D(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width, int height,
                  DString& error);
// The graph of a track or a route.
bool CreateGraph(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width, int height,
                 DString& error);
// A part of the map's image. `request`: "bbox=west,south,east,north&width=256&height=256", in degrees.
bool CreateTileWMS(TMapa& map, const DString& request, const TStringNomFitx& file, DString& error);
