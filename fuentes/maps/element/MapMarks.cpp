// What is painted over a map: its frame, and its calibration points.
#include "canvas/IDCcoord.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"
#include "maps/raster/RequestModes.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

// Paints the marks laid over a map, in flat views only for the selection: a frame when the
// selection sets a flag, the map's own content once more when it carries the marked bit, and then
// what the vector map adds for itself. The frame is drawn along the useful zone, which is worked
// out on first need. Calibration points are drawn one at a time, and the search for a point under
// the cursor uses the same pixel-to-window conversion.
void TMapa::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* params, TTElementoGPS_Sels* selection) {
    if (idc.modo != VIEW_Flat) return;
    if (const int mask = selection ? int(selection->flags_pintar) : 0) {
        Pinta_Marcos(idc, mask);
        if (mask & kMarkedBit) Pinta(idc, true, nullptr, params);
    }
    if (vectorMap) vectorMap->Pinta_Elemento(idc, params, selection);
}

void TMapa::Pinta_Marcos(IDCcoord& idc, int selectionMask) {
    if (idc.modo == VIEW_Scene || worldMap) return;
    // The zone is derived once and kept: from its pixel polygon if there is one, else from a newly
    // made polygon. A map with a vector file is left without.
    if (zoneCoords->Vertices().empty() && !vectorFile.strlen())
        zonePixels.Numero() ? ZonaUtil_a_Coords() : CreaPoligonoZonaUtil();
    if (zoneCoords->Vertices().empty()) return;

    const FramePen plain{unsigned(Config->Colores.Color_Marco_Mapas) & 0xFFFFFF, 1, 0};
    // The first matching bit wins, so a map in both selections gets the selected frame.
    const FramePen& pen = selectionMask & kSelectedBit          ? kSelectedFrame
                          : selectionMask & kSecondSelectionBit ? kSecondFrame
                                                                : plain;
    TAttrLines& style = zoneCoords->Act_AttrLines();
    style.color = pen.colour;
    style.ancho_pix = pen.width;
    style.estilo_linea = int16_t(pen.style);
    zoneCoords->tipo = POLIL__LINEA_CERRADA;
    zoneCoords->Pinta(idc, PAINT_Normal, -1, -1, nullptr, false);
}

void TMapa::Pinta_Punto_Chart_Ex(IDCcoord& idc, int index, bool byCoordinates) {
    constexpr int kFontSize = 25, kBold = 33, kWithBackground = 5;
    constexpr TPointIG kNumberOffset(17, -10);
    constexpr double kFar = 1e6;  // pixels: beyond any window, and less than a whole number holds
    // A pixel coordinate below -0.5 marks a point that has no place on the image yet.
    if (!points.Existe(index) || points[index].pixel.x < -0.5 || points[index].pixel.y < -0.5) return;
    TPuntoCoord coord = points[index].coord.coord(datum);
    coord.Convierte_Datum(datum, -1);
    vector2D window;
    // Either where its coordinates put the point or where its pixel lies; the gap between the two
    // shows the calibration error.
    if (!(byCoordinates ? idc.cvar(coord, window) : CVar_BMP_a_WIN(idc, points[index].pixel, window))) return;
    // Written as a negated "less than" so that NaN is turned away too, before the conversion to
    // whole pixels.
    if (!(std::abs(window.x) < kFar && std::abs(window.y) < kFar)) return;

    const TPointIG at(window);
    const char* symbol = index == selectedPoint ? "punto_cal_select.bmp" : "punto_cal.bmp";
    if (const TDibIGyMask* mark = CacheBMP ? CacheBMP->Carga_DIB_symbols_internal(symbol) : nullptr)
        idc.Pinta_Icono_2D(at, *mark, false);
    idc.SetFont("Arial", kFontSize, 0, 0, 0, kBold);
    idc.SetBkMode(kWithBackground);  // the scan may be dark
    idc.SetBkColor(TColoresIG::White);
    idc.SetTextColor(TColoresIG::Black);
    idc.TextOut(at.x + kNumberOffset.x, at.y + kNumberOffset.y, DString() << index + 1);
}

int TMapa::Localiza_Punto_Calibracion(IDCcoord& idc, int tolerance, const TPointIG& point) const {
    for (int i = 0; i < points.Numero(); i++) {
        vector2D window;
        // The distance is the sum of both offsets: with a tolerance of 10, offsets of 6 and 3 hit,
        // 6 and 5 miss. The lowest index wins, not the nearest point.
        if (points.Existe(i) && !points[i].VacioTodo() && CVar_BMP_a_WIN(idc, points[i].pixel, window) &&
            std::abs(window.x - point.x) + std::abs(window.y - point.y) < tolerance)
            return i;
    }
    return -1;
}
