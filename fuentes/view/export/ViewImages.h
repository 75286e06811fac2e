#pragma once
#include "view/export/SheetPainter.h"

class TDibIG;
class TElementoGPS;
class TMapa;
class TStringNomFitx;

// Pictures in files, for people, scripts and printed pages. The extension tells the format. They wait for all
// tiles; a failure leaves an older file of that name as it was. Main thread only.

// Any sheet in the colours of the day, in bands when it is large. Maps, with or without the data, are written
// with their calibration.
bool Exporta_Imagen_Ex(TVisor_VarnoGPS& view, const Sheet& sheet, SheetContent content,
                       const TStringNomFitx& file, DString& error);
// What the view shows now, also in 3D.
bool ExportView(TVisor_VarnoGPS& view, const TStringNomFitx& file, DString& error);
// The maps and the data, fitted to the element; the view itself stays as it is.
bool CreateView2D(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width,
                  int height, DString& error);
// The graph of a track or a route. `hasCurve`: else a text says why there is none.
bool CreateGraph(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width,
                 int height, DString& error, bool* hasCurve = nullptr);
// A part of the map's image. `request`: "bbox=west,south,east,north&width=256&height=256", in degrees.
bool CreateTileWMS(TMapa& map, const DString& request, const TStringNomFitx& file, DString& error);
