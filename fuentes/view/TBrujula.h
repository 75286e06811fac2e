#pragma once
#include <memory>

#include "base/DString.h"
#include "geo/plane/TRectIG.h"

class IDC;
class IDC_VarnoGPS;
class IDCcoord;
class TObjeto3D;

// The compass rose. Without its picture nothing is drawn.
class TBrujula {
public:
    explicit TBrujula(bool big = false) : big_(big) {}

    void Pinta(IDCcoord& dc, const TRectIG& r, bool always);  // pointing north; else only on a turned map
    void Pinta(IDC& dc, double angle, const TRectIG& r);      // turned by so many radians to the left

private:
    const bool big_;
};

// The scale bar of the flat view, with the rose above it, as the settings ask for them.
class TBrujulaEscala {
public:
    void Pinta(IDC_VarnoGPS& dc, bool atLeft);

    static int Room(const IDC_VarnoGPS& dc);  // pixels from the edge to the end of its texts

    // Moves the bar's end to a round distance, in metres and as text. False: the bar lies beside the world.
    static bool Calcula_Distancia_Escala(DString& text, double& distance, const TPointIG& start,
                                         TPointIG& end, const IDCcoord& dc);

private:
    void Pinta_Escala(IDC_VarnoGPS& dc, TRectIG& rose, bool atLeft);

    TBrujula rose_;
};

// The compass in the lower left corner of the 3D view.
class TBrujula3D {
public:
    void Pinta(IDC_VarnoGPS& dc);

private:
    void Init();

    std::shared_ptr<TObjeto3D> model_;
};
