#pragma once
#include <memory>

#include "drawing/imagefiles/TDibIGformat.h"

class TCeldaRaster_BASE;

// The reading of one cell, from the disk cache or from its source.
//
// It holds all that it needs, so that the viewer may go while a server keeps it waiting.
class CellRead {
public:
    CellRead(const TCeldaRaster_BASE& cell, char colourMode);

    bool Run(TMonitorProc& monitor);  // no exception leaves it

    std::shared_ptr<TVisorGrandesBitmaps> source;
    // What came of it.
    TDibIGformat image;
    vector2D pixelSize{1, 1};
    DString error;
    double sourceNumber = -1;
    bool fromSource = false;

private:
    bool ReadSource(TMonitorProc& monitor, TStringNomFitx* cacheName);
    void FitToCell();

    TStringNomFitx viewerName_;
    unsigned sourceMark_;
    int level_, column_, row_;
    int viewerHeight_;
    bool diskCache_, cutBorders_, unmixed_;
    char colourMode_;
    TRectIG rect_origen;  // in pixels of the source
    TSizeIG tile_;
    TSizeIG inside_;  // the part of the tile that lies within the image
};
