#pragma once
#include <vector>

#include "tracks/flight/TQuadProy.h"
#include "tracks/sections/TTramoTrack.h"

// The centre of one full circle in a thermal.
struct TPuntTermica {
    TPuntoCoord position;  // at the circle's mean altitude
    TTempsUTC time;        // of its end
    double climb = 0;      // m/s, 0.01 at least
    double radius = 0;
};

// A climb of a flight, as a section of its track: its circles, its drift, and its wall in the 3D view.
//
// Metres, m/s, seconds and radians. The wall is made when it is first painted, and for each new projection.
class TTermica : public TTramoTrack {
public:
    explicit TTermica(TVolGPS* track) : TTramoTrack(track, SECTION_Thermal) {}
    TTermica& operator=(const TTermica& other);  // only the axis

    std::vector<TPuntTermica> axis;
    std::vector<TQuadProy> walls;             // eight around each piece of the axis that rises steeply enough
    int left_circles = 0, right_circles = 0;  // the positive ones and the negative ones
    double mean_radius = 0;
    double drift_speed = -1, drift_direction = 0;  // with the wind; -1: no circles tell it

    void Calculate(int first, int last);       // it covers these points of its track
    void Anyade_Punto_Eje(int& from, int to);  // the circle of the points before `to`, which `from` becomes
    TDifTemps TiempoTotal() const;             // along the axis

    void Pinta(IDCcoord& dc) override;
    void Calcula_Caras(const IDCcoord& dc);
    void Pinta_Paredes(IDCcoord& dc) const;

    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    int Dragable(int, int) override { return 1; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    bool Retorna_Descripcion_Listas(DString& text) override;  // its climb, radius and turns
    bool Pinta_Descripcion_Listas(IDC&, const TRectIG&) override { return false; }  // that text will do
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;

private:
    void CountCircles();
    void EvenOutRadii();
    std::optional<double> OwnNumber(TEnumCampo field) const;

    int walls_projection_ = 0;  // its handle; 0: they are due
};
