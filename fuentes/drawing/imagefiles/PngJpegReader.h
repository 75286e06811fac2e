#pragma once
#include <mutex>

#include "drawing/imagefiles/PngJpeg.h"
#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

// Reads a PNG, GIF or JPEG file as a big image, from disk, an archive or memory on offer (OfferedMemory).
//
// Such files only open from their start, so the reader advises to hold the picture whole; asked for parts, it
// keeps it itself. JPEG pictures wanted much smaller (by the options /x= and /y=, or by the request) are
// decoded smaller, in a fraction of the time. Any thread may ask for zones.
class PngJpegReader : public TVisorGrandesBitmaps {
public:
    static bool IsExtension(const TStringNomFitx& name);

    void Deletea() override;
    bool Abre(const TStringNomFitx& name, DString& error, bool read_only, const char* options,
              TMonitorProc* monitor) override;
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override;
    bool Abierto() const override { return !file_.empty(); }
    bool RecomendableLeerloTodo() const override { return true; }
    int Bits_Per_Pixel() const override { return data_.bits; }
    long long MemoriaUsada() const override;

private:
    bool IsPng() const { return file_.size() > 3 && file_[1] == 'P' && file_[2] == 'N' && file_[3] == 'G'; }
    bool IsGif() const { return file_.size() > 2 && file_[0] == 'G' && file_[1] == 'I' && file_[2] == 'F'; }
    bool Lee(TDibIG& dib, DString& error, TMonitorProc* monitor, int reduction) const;

    std::span<const uint8_t> file_;
    std::vector<uint8_t> bytes_;  // of the file, unless it is in memory already
    ImageData data_;
    int reduction_ = 1;  // 1, 2, 4 or 8: how much smaller than the file's picture this is
    TDibIG whole_;
    std::mutex mutex_;
};
