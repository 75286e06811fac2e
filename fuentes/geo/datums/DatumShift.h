#pragma once
#include <span>

class TDatumFileNTV2;
struct TPuntoCoord;

// The shift from one datum to another, worked out once for many points. Uses the NTv2
// grid of either datum where it leads to datum 0 and holds the point, else the
// three-parameter formula. Never changes after construction, so threads may share it.
class DatumShift {
public:
    DatumShift(int from, int to);  // positions in the datum list, -1 the internal datum

    bool Null() const { return null_; }               // both are the same
    bool operator()(double& lon, double& lat) const;  // degrees; false: can't be converted
    // As TPuntoCoord::Convierte_Datum does for one.
    void Convierte(std::span<TPuntoCoord> points) const;

private:
    bool null_ = false, valid_ = false, forward_ = true;
    const TDatumFileNTV2* grid_ = nullptr;
    double a_ = 0, e2_ = 0, f_ = 0, da_ = 0, df_ = 0, dx_ = 0, dy_ = 0, dz_ = 0;
};
