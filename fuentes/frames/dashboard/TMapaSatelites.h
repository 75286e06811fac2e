#pragma once
#include <string_view>
#include <vector>

#include "frames/dashboard/Instruments.h"

struct TInfoSatelite {
    int number = 0;
    float elevation = 0, azimuth = 0;  // degrees: 0 to 90; clockwise from north
    float signal = 0;                  // 0 to 100
    bool used = false;                 // in the fix
};

// The state of a receiver as a picture: its fix, a bar for each signal, and the satellites in the sky.
//
// It is read from the GSV and GSA sentences of one fix, or from the program's own text "$ZKVSIRFGSV,...".
// Both come from outside: numbers are brought into their ranges, and what is none reads 0.
class TMapaSatelites {
public:
    // An empty text: there is no data. `dilution` counts for the program's own text, which has none.
    void Lee_Satelites(std::string_view text, double dilution = 0);
    DString StateText() const;
    void Pinta(IDC& dc, const TRectIG& rect, const TileColours& colours) const;

    std::vector<TInfoSatelite> satellites;
    double pdop = 0, hdop = 0, vdop = 0;
    bool hasData = false, hasFix = false, fix3D = false;

private:
    using Fields = std::vector<std::string_view>;

    void Lee_Satelites_Sirf_ZKV(const Fields& fields, double dilution);
    void ReadInView(const Fields& fields);
    void ReadInUse(const Fields& fields);
    void Add(double number, double elevation, double azimuth, double signal, bool used);
    void Elimina_Repetidos();
    void Pintar_Visor_Valores(IDC& dc, const TRectIG& rect, const TileColours& colours) const;
    void Pinta_Barras_Intensidad(IDC& dc, const TRectIG& rect, const TileColours& colours) const;
    void Pinta_Cielo_Satelites(IDC& dc, const TRectIG& rect, const TileColours& colours) const;
};
