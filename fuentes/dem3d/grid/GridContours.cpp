/*
 * Presents the grid's rows and node places as a HeightGrid, from which AddContours adds lines to
 * the map's polylines. If the datum needs a shift, each place is projected again through its
 * coordinates; where that conversion fails, the grid's own place stands.
 */
#include "dem3d/grid/GridContours.h"

#include "dem3d/grid/Tdem.h"
#include "polylines/convert/Contours.h"
#include "vectormaps/TMapaVectorial.h"

bool Crea_Curvas_Nivel_Vectorial(Tdem& grid, TMapaVectorial& map, double interval, DString& error,
                                 TMonitorProc& monitor) {
    const bool otherDatum = !DatumShift(grid.datum, -1).Null();
    const auto place = [&](double column, double row) {
        vector2D projected = grid.NodePlace(column, row);
        if (TPuntoCoord point; otherDatum && grid.ToCoord(projected, point))
            grid.projection.Coords_a_Proyeccion(point, projected, -1);
        return projected;
    };
    const HeightGrid heights{grid.columns, grid.rows,
                             [&](int row, std::span<float> out) { grid.ReadRow(row, 0, out); }, place};
    return AddContours(heights, grid.projection, interval, *map.GetPolilineas(), error, monitor);
}
