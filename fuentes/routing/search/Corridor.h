#pragma once
#include <array>
#include <map>
#include <vector>

#include "geo/plane/TRectIG.h"
#include "geo/positions/TPuntoCoord.h"

class TRuta;
class TStringNomFitx;

// Where the search on the detailed network may go: around the route that was found on the fast one. All is in
// the units of stored points.

// The corridor as a sparse picture of the earth, with pixels of some 600 m. A pixel holds the layer category
// of the guide's road there, or one of two classes more.
class TRedMapaBitsGuia {
public:
    static constexpr int kNearEnds = 4, kLongSegment = 6;

    void AnyadeCaja(TPointIG low, TPointIG high, int roadClass);
    // False: outside. The class then becomes -1 near the corridor, and stays far from it.
    bool Dentro(TPointIG place, int& roadClass) const;
    void Exporta_Rmap(const TStringNomFitx& folder) const;  // as a map, to look at

private:
    static constexpr int kPixelBits = 15, kCellBits = 7, kCellSide = 1 << kCellBits;
    using TCeldaGradosRaster = std::array<uint8_t, kCellSide * kCellSide>;  // the class + 1; 0: outside

    static int PlaceInCell(int x, int y) { return (y & (kCellSide - 1)) * kCellSide + (x & (kCellSide - 1)); }

    std::map<std::pair<int, int>, TCeldaGradosRaster> cells_;  // by column and row
};

// The corridor as one box around each leg of the guide, wider where its road winds or changes its class.
class TPolilineaCoordsCajas {
public:
    explicit TPolilineaCoordsCajas(const TRuta& guide);  // of one waypoint at least

    // `margin`: degrees. `wide`: for a last try.
    void CreaCajas(TRedMapaBitsGuia& picture, double margin, bool wide) const;

    std::vector<TPuntoCoord> points;

private:
    double HalfWidth(int leg, bool wide) const;  // degrees
    int ClassOf(int leg) const;
    double Degrees(int leg) const;

    std::vector<int> classes_;  // these two for each point, or empty
    std::vector<float> roadMetres_;
};
