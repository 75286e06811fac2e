#pragma once
#include <memory>

class IDC;
class TStringNomFitx;
class TThreadVistaPrevia;
struct TRectCoord;
struct TRectIG;

// Paints a small picture of what a file holds, for windows that list files. Main thread only.
class TFileThumbPaint {
public:
    enum PreviewMode { PREVIEW_Element = 0, PREVIEW_Blank = 1 };
    static constexpr int repaintMs = 200;

    virtual ~TFileThumbPaint() = default;
    // Paints what there is at once. False: the picture isn't final; paint again after `repaintMs`. An empty
    // `area` means all that the file holds.
    virtual bool Paint(const TRectIG& rect, IDC& idc, const TStringNomFitx& file, int mode,
                       const TRectCoord& area) = 0;
    virtual void Fin() {}
};

// Reads and draws the file on a thread of its own. It asks the user nothing, and follows no links.
class TFileThumbPaintVarno : public TFileThumbPaint {
public:
    TFileThumbPaintVarno();
    ~TFileThumbPaintVarno() override;

    int dialogKind = -1;  // ETipoArchivo; tells what reads a file where its extension doesn't

    bool Paint(const TRectIG& rect, IDC& idc, const TStringNomFitx& file, int mode,
               const TRectCoord& area) override;

private:
    std::unique_ptr<TThreadVistaPrevia> thread_;
};
