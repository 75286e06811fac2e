#pragma once
#include <vector>

class TPolilineaCoords;
class TVolGPS;
struct TPuntoCoord;

// A track or a polyline, as a plain row of positions.
class TVolPolilinea {
public:
    explicit TVolPolilinea(TVolGPS& track) : Vuelo(&track) {}
    explicit TVolPolilinea(TPolilineaCoords& line) : Polilinea(&line) {}

    bool RespetaProtegidos = true;
    TVolGPS* Vuelo = nullptr;  // exactly one of the two
    TPolilineaCoords* Polilinea = nullptr;

    int NumeroPuntos() const;
    const TPuntoCoord& punts(int i) const;
    bool punt_protected(int i) const;              // it has a waypoint, or starts a section
    void KeepOnly(const std::vector<bool>& kept);  // one for each point
    void TeModifique();
};

// Reduces a line to a number of points and keeps its shape: it drops near duplicates, then those where it
// turns least between the shortest steps. Time n log n.
class TReductorPuntosTrack {
public:
    explicit TReductorPuntosTrack(TVolPolilinea& line) : Poli(&line) {}

    TVolPolilinea* Poli;

    // False: the line has fewer points, or the target is below 3; only near duplicates have gone then.
    bool Reduce(int target);
    bool Choose(int target, std::vector<bool>& kept);  // the same, but the line stays as it is
};

// Drops the points from `first` to `last` (negative: the track's ends) that lie within some 20 m of the line
// without them. Answers how many of these remain, also in `remain`. The caller tells the track.
int ReductorTrack_DP(TVolGPS& track, int first, int last, int& remain);
