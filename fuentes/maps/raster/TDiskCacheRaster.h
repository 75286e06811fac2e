#pragma once
#include <deque>
#include <mutex>

#include "base/TStringNomFitx.h"

class TDibIGformat;
class TMonitorProc;

// The tiles of slow sources, kept on disk within a budget and for at most 30 days.
//
// A tile is a pair of files in the folder of the setting "CacheWebMaps": NAME-LEVEL-X-Y.exti holds the image,
// and .extt its real extension, ";" and the mark of its source. No other file of that folder is counted or
// deleted. What is kept for a trip lies in the folder "kept" there, MARK-NAME-LEVEL-X-Y, and doesn't count.
// Any thread may call it.
class TDiskCacheRaster {
public:
    // Tells sources of one name apart, and a definition from what it was before it was changed.
    static unsigned SourceMark(const TStringNomFitx& viewerName);

    // `cacheName` becomes the name under which a source is to store the tile, with an extension of its own.
    // The rows come in the order that the sign of `viewerHeight` tells.
    bool ReadFile(const TStringNomFitx& viewerName, unsigned sourceMark, int level, int x, int y,
                  TDibIGformat& image, TStringNomFitx& cacheName, int viewerHeight) const;
    bool HayFile(const TStringNomFitx& viewerName, int level, int x, int y) const;
    // Takes in what a source has stored.
    void NewFile(const TStringNomFitx& stored, unsigned sourceMark, TMonitorProc* monitor);
    // Others no longer push it out. False: it isn't there.
    bool Keep(const TStringNomFitx& viewerName, unsigned sourceMark, int level, int x, int y);
    void Mide_Tamanyo_Cache_Ocupado(TMonitorProc* monitor);  // and deletes expired tiles
    void Vacia_Disk_Cache();

private:
    struct TFileDateCacheRaster {
        TStringNomFitx fitx;
        double fecha;  // seconds since 1970
        long long tamanyo;
    };

    void KeepWithinBudget(TMonitorProc* monitor);

    mutable std::recursive_mutex crit_disco;
    std::deque<TFileDateCacheRaster> oldest_;  // the oldest first
    long long kb_ocupados = 0;
    bool medir = true;
};

extern TDiskCacheRaster& DiskCacheRaster;
