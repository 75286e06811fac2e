#pragma once

class IDC;
class TStringNomFitx;
struct TRectCoord;
struct TRectIG;

// Paints a small picture of what a file holds, for windows that list files. Main thread only.
class TFileThumbPaint {
public:
    enum PreviewMode { PREVIEW_Element = 0, PREVIEW_Blank = 1 };
    static constexpr int kRepaintMs = 200;

    virtual ~TFileThumbPaint() = default;
    // Paints what there is at once. False: the picture isn't final; paint again after `kRepaintMs`. An empty
    // `area` means all that the file holds.
    virtual bool Paint(const TRectIG& rect, IDC& idc, const TStringNomFitx& file, int mode,
                       const TRectCoord& area) = 0;
    virtual void Fin() {}
};
