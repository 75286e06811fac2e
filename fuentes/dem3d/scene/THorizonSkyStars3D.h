#pragma once
#include <memory>
#include <string>

#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC_VarnoGPS;
class TDibIG;

// The setting "Tipo_Fondo_3D", and the night.
enum SkyKind : int { SKY_Plain = 0, SKY_Gradient = 1, SKY_Picture = 2, SKY_Night = 3 };

// Paints what lies above the horizon of a tilted or 3D view, in its pixels: a colour, a gradient or a
// panorama that turns with the heading, darker towards space when the eye is very high.
class THorizonSkyStars3D {
public:
    THorizonSkyStars3D();
    ~THorizonSkyStars3D();

    static int GetTipoFondo3D();
    TColorIG ColorHorizInferior() const;  // at the horizon
    TColorIG ColorHorizSuperior() const;  // high up
    void Carga_DibCielo();                // tried once for each name in the settings
    void Recarga_Dib();
    void Pinta(IDC_VarnoGPS& view);  // it also sets the colour of the view's fog

private:
    void Pinta_Cielo_Rect(IDC_VarnoGPS& view, const TRectIG& sky, int top) const;
    void Pinta_Cielo_BMP(IDC_VarnoGPS& view, const TRectIG& area) const;
    void Pinta_Estratosfera(IDC_VarnoGPS& view, const TRectIG& sky, int bottom, int top) const;
    static void Pinta_Ionosfera_Negra(IDC_VarnoGPS& view, const TRectIG& sky, int bottom);
    void PaintHaze(IDC_VarnoGPS& view, int horizon) const;
    bool ShowsPicture() const;

    std::unique_ptr<TDibIG> picture_;  // null: not tried; empty: it couldn't be read
    std::string pictureName_;
    TColorIG lower_, upper_;
};
