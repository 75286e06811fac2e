#pragma once
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/io/FileTransaction.h"

class TMapa;
struct Sheet;

// Writes a sheet's pixels, band after band from the top, in the format that the file's extension tells.
//
// RMAP and TIFF files take any size in little memory; the others are put together in memory. Until Close an
// older file of that name stays as it is.
class ImageFile {
public:
    static constexpr int kBandUnit = 256;  // each band but the last has a whole number of so many rows

    ImageFile();
    ~ImageFile();
    // Calibrated: it opens as a map, by itself or by the IMP file beside it. Other programs get a world file.
    bool Create(const TStringNomFitx& name, const Sheet& sheet, bool calibrated, DString& error);
    // as painted: 32 bits, blue first
    bool Add(const TDibIG& picture, int firstRow, int rows, DString& error);
    bool Close(DString& error, TMonitorProc* monitor);

private:
    TStringNomFitx name_;
    std::unique_ptr<TMapa> calibration_;
    TDibIGformat image_;
    int nextRow_ = 0;
    FileTransaction transaction_;
};
