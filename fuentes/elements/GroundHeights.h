#pragma once
#include <atomic>
#include <optional>

class TMonitorProc;
class TPolilineaCoords;
struct TPuntoCoord;

// What elements and their document ask of the open elevation models. Heights are metres. A slow job's worker
// may ask while the main thread waits for it.
class GroundHeights {
public:
    virtual ~GroundHeights() = default;

    virtual bool HasModels() const = 0;
    virtual bool Son_Todos_DEMS() const = 0;  // all are grids
    virtual float HeightAt(const TPuntoCoord& p, float unknown, TMonitorProc* monitor) = 0;
    std::optional<float> Below(const TPuntoCoord& p, TMonitorProc* monitor = nullptr) {
        constexpr float kNone = -9999, kLowest = -998;
        const float height = HasModels() ? HeightAt(p, kNone, monitor) : kNone;
        return height > kLowest ? std::optional(height) : std::nullopt;
    }
    // Without waiting for what is still being read.
    virtual float HeightNow(const TPuntoCoord& p, float unknown) { return HeightAt(p, unknown, nullptr); }
    // Appends the points of the ground between two places.
    virtual void AppendProfile(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line) = 0;

    // Another number each time that a model opens or closes, for who keeps heights; never 0.
    static unsigned Changes() { return changes_; }

protected:
    static inline std::atomic<unsigned> changes_ = 1;
};
