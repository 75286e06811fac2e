/*
 * Keeps an orientation and a marked point in memory in place of EXIF data, so that tests can turn
 * pictures without a photo file. Opening fails, while saving reports success without writing
 * anything.
 */
#pragma once
#include "drawing/imagefiles/TJpegExifBase.h"

// An EXIF block that belongs to no file.
struct TFakeExif : TJpegExifBase {
    int orientation = -1;
    TPointIG mark;

    std::unique_ptr<TJpegExifBase> CopyFrom() const override { return std::make_unique<TFakeExif>(*this); }
    bool Abre(const TStringNomFitx&, DString&) override { return false; }
    bool Guarda(const TStringNomFitx&, DString&) override { return true; }
    int GetOrientation() const override { return orientation; }
    void SetOrientation(char code) override { orientation = code; }
    bool LeeMarkPoint(TPointIG& point) const override { return point = mark, true; }
    bool SetMarkPoint(const TPointIG& point) override { return mark = point, true; }
    bool CancelMarkPoint() override { return true; }
    bool GetDate(TTempsLocal&, DString&) const override { return false; }
    bool SetDate(const TTempsLocal&, DString&) override { return false; }
    // The mark moves with the width: from x = 30 a change from 40 to 20 brings it to 15.
    void Resize(int old_width, int, int width, int) override { mark.x = mark.x * width / old_width; }
};
