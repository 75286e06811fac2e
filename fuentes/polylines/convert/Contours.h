#pragma once
#include <functional>
#include <span>

#include "polylines/convert/TDibujoVectorial.h"

class TCjtoPolilineasCoords;
class TMonitorProc;
class TProyeccion;

// Contour lines of a grid of heights, at every multiple of an interval but sea level.
//
// Lines end at the grid's border and at its holes; the others are closed. Those at multiples of 500 m are
// wider. The work grows with the nodes plus the vertices made. False: cancelled, or refused with a reason;
// then nothing was added.

struct HeightGrid {
    int columns = 0, rows = 0;
    // Metres; NaN for a hole. Called once for each row, in order.
    std::function<void(int row, std::span<float> heights)> readRow;
    // The projected place of a node, or of a point between nodes. Called from several threads.
    std::function<vector2D(double column, double row)> place;
};

bool TraceContours(const HeightGrid& grid, double interval, TDibujoVectorial& drawing, DString& error,
                   TMonitorProc& monitor);

// The same as features of the layer LAYER_Contours.
bool AddContours(const HeightGrid& grid, const TProyeccion& projection, double interval,
                 TCjtoPolilineasCoords& set, DString& error, TMonitorProc& monitor);
