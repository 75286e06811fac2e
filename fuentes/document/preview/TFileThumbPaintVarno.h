#pragma once
#include <functional>
#include <memory>

#include "elements/filetypes/TFileThumbPaint.h"

class TElementoGPS;
class TThreadVistaPrevia;

// Reads and draws the file on a thread of its own. It asks the user nothing, and follows no links.
class TFileThumbPaintVarno : public TFileThumbPaint {
public:
    TFileThumbPaintVarno();
    ~TFileThumbPaintVarno() override;

    int dialogKind = -1;  // ETipoArchivo; tells what reads a file where its extension doesn't
    // The open element of a file that has changes, which are to be seen; null: the file is up to date.
    std::function<TElementoGPS*(const TStringNomFitx& file)> unsaved;

    bool Paint(const TRectIG& rect, IDC& idc, const TStringNomFitx& file, int mode,
               const TRectCoord& area) override;

private:
    std::unique_ptr<TThreadVistaPrevia> thread_;
};
