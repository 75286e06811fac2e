#pragma once
#include <algorithm>
#include <optional>

#include "base/Platform.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"

class TDibIG;
struct TMatriz3;

// The heights of the ground that a 3D view asks for; who has elevation models answers.
class TAltServer {
public:
    virtual ~TAltServer() = default;

    virtual bool FillAltsHayDems() = 0;  // there are elevation models
    // The height of the first point, given in the view's projected metres; `resolution`: metres.
    virtual bool FillAltsProys(vector3D* points, int count, int& resolution) = 0;
    // True: the point has the ground's height now. `pending` is above 0 while heights are still being read.
    virtual bool FillAltsCoord(TPuntoCoord& /*point*/, int& /*pending*/) { return false; }
    // Whether they reach there, over holes too. For many places: it reads few tiles, and no fine ones.
    virtual bool HasGroundAt(const TPuntoCoord& /*place*/) { return FillAltsHayDems(); }
    virtual bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& surface) = 0;
    // The heights below a raster cell: a top-down grid of 16-bit metres whose outer samples lie on the cell's
    // edges. `retry`: the tick count from which more will be known, 0 when all is.
    virtual bool FillAltsDem(TDibIG& /*grid*/, const TMatriz3& /*cellToView*/, int /*width*/, int /*height*/,
                             int /*tileSize*/, int /*level*/, unsigned& /*retry*/, int& /*resolution*/) {
        return false;
    }

    // Heights are worked out while a picture is painted, for 32 ms at most; each coarser level of detail gets
    // half as much. RestartTimer is false once that is spent; else StopTimer follows the work.
    void ResetTimer() { busyMs_ = 0, level_ = 0, overBudget = false, paintedThere_.reset(); }
    bool RestartTimer() {
        startMs_ = GetTickCountAdvD();
        const bool spent = busyMs_ > (kBudgetMs >> level_);
        overBudget |= spent;
        return !spent;
    }
    void StopTimer() { busyMs_ += GetTickCountAdvD() - startMs_; }
    void SetMultiResLevelTimer(int level) {
        if (level != level_) busyMs_ = 0, level_ = level;
    }
    bool overBudget = false;

    // The painted ground is coarser than the models, so who has to stay above it asks here: while a picture
    // is painted, each piece of ground tells how high it lies at the watched place, in the view's projected
    // metres.
    void Watch(std::optional<vector2D> place) { watched_ = place; }
    const std::optional<vector2D>& Watched() const { return watched_; }
    void GroundPainted(double height) { paintedThere_ = std::max(height, paintedThere_.value_or(height)); }
    std::optional<double> PaintedAtWatched() const { return paintedThere_; }

private:
    static constexpr int kBudgetMs = 32;
    double startMs_ = 0, busyMs_ = 0;
    int level_ = 0;
    std::optional<vector2D> watched_;
    std::optional<double> paintedThere_;
};
