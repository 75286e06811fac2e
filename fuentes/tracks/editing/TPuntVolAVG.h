#pragma once
#include "tracks/TPuntVol.h"

// Averages a block of 2^Nivel consecutive points into one. Feed it until it is full, read `point`, then Init.
class TPuntVolAVG {
public:
    TPuntVol point;                 // the average, once it is full
    int Nivel = 0;                  // 0 to 5
    int Paso = kFull, Llenado = 0;  // a point's weight and that of all so far, in 32nds of the block
    double SumaTemps = 0;
    int SinAltura = 0;  // points without one count with the last one known
    float UltimaAltura = -9999;

    void Init();
    void Increase(int level);  // a lower one, or one above 5, is ignored
    bool isFull() const { return Llenado >= kFull; }
    bool isEmpty() const { return Llenado == 0; }
    bool isAveraging() const { return Nivel != 0; }
    TPuntVolAVG& operator<<(const TPuntVol& p);  // ignored when it is full
    void SetFirst(const TPuntVol& p);

private:
    static constexpr int kFull = 32;
    void Complete();

    // Weighted sums; those of position and time count from the block's first point.
    int64_t lon_sum_ = 0, lat_sum_ = 0;
    double altitude_sum_ = 0;
    int weight_without_altitude_ = 0;
};
