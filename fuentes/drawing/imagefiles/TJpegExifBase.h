#pragma once
#include <memory>

#include "base/TStringNomFitx.h"
#include "geo/plane/TPointIG.h"

struct TTempsLocal;

// What a picture does with the EXIF block of the photo that it came from. The block itself reads and writes
// the JPEG file.
class TJpegExifBase {
public:
    virtual ~TJpegExifBase() = default;
    virtual std::unique_ptr<TJpegExifBase> CopyFrom() const = 0;
    virtual bool Abre(const TStringNomFitx& name, DString& error) = 0;
    virtual bool Guarda(const TStringNomFitx& name, DString& error) = 0;
    virtual int GetOrientation() const = 0;  // as stored; -1 when absent
    virtual void SetOrientation(char code) = 0;
    virtual bool LeeMarkPoint(TPointIG& point) const = 0;  // the point that the user marked on the picture
    virtual bool SetMarkPoint(const TPointIG& point) = 0;
    virtual bool CancelMarkPoint() = 0;
    virtual bool GetDate(TTempsLocal& date, DString& error) const = 0;
    virtual bool SetDate(const TTempsLocal& date, DString& error) = 0;
    virtual void Resize(int old_width, int old_height, int width, int height) = 0;  // moves the marked point
};
