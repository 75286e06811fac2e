#pragma once

class IDC;
class TDibIG;
class TLevelRaster_BASE;
struct TMatriz3;
struct TParamsSubTDib;
struct TRectIG;
struct TRectIGd;

// One request to a level, cell by cell: see TLevelRaster_BASE::Lee_Zona_Ex.
bool PaintZone(TLevelRaster_BASE& level, const TRectIGd& zone, const TRectIG& dest, TParamsSubTDib& params);

// Draws a part of a map's image or cell. `bounds` only count for what reaches behind the viewer. `atBorder`:
// it has the map's left or upper edge, where another map may follow.
bool DrawImage(IDC& idc, const TRectIG& bounds, const TRectIG& part, const TDibIG& image,
               const TMatriz3& toScreen, int alpha, bool atBorder = true);

// How dark the veil is that lies over a map's image at night, from 0 to 255; 0 also by day.
int NightVeil(const IDC& idc);
