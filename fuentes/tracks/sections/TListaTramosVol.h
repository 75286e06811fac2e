#pragma once
#include "tracks/sections/TTramoTrack.h"

class TBalizas;

// The sections of a track, in the order of their points. It owns them.
class TListaTramosVol : public VectorP<TTramoTrack> {
public:
    TListaTramosVol() : VectorP(20, 20, true) {}

    int TramoPuntoTrack(int point) const;  // the first one that holds it, or -1
    bool Busca_Tramo_Temps(const TTempsUTC& t, int& index, int = 0) const;
    // From within a section to the start of the one before or after it; false: t stays.
    bool Rew_Previus(TTempsUTC& t) const { return Step(t, -1); }
    bool FF_Next(TTempsUTC& t) const { return Step(t, 1); }
    void Pinta(IDCcoord& dc);

    // Of the thermals among them.
    int NumeroTermicas() const;
    TDifTemps TiempoTotal_Termica() const;
    TDifTemps TiempoTotal_Termica_Derecha() const;
    TDifTemps TiempoTotal_Termica_Izquierda() const;
    double RadioMedio_Termicas();
    int Calcula_Balizas_Termicas(TBalizas& set) const;  // adds a waypoint for each; answers Numero()

private:
    bool Step(TTempsUTC& t, int step) const;
};
