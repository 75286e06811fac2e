#pragma once
#include <optional>

#include "charts/photos/TTifTag.h"
#include "drawing/imagefiles/TJpegExifBase.h"

struct TDifTemps;
struct TPuntoCoord;

// The EXIF tags of a JPEG file. Only the head of the file is read, and large values such as maker notes
// aren't kept. Any thread may use an object of its own.
//
// Saving puts the tags that were changed into the block that the file has by then; all else in the file stays
// byte for byte. It is written beside the old one and moved over it. A file whose tags are damaged is never
// written, nor one that holds another photo by now.
class TJpegExif : public TJpegExifBase {
public:
    std::unique_ptr<TJpegExifBase> CopyFrom() const override { return std::make_unique<TJpegExif>(*this); }

    // A file without tags opens too. `thumbnail` becomes the JPEG file that the camera has embedded, or
    // empty.
    bool Abre(const TStringNomFitx& file, DString& error) override { return Abre(file, error, nullptr); }
    bool Abre(const TStringNomFitx& file, DString& error, std::vector<uint8_t>* thumbnail);
    // Into an existing JPEG file. Sets the software's name.
    bool Guarda(const TStringNomFitx& file, DString& error) override { return SaveCopy(file, file, error); }
    bool SaveCopy(const TStringNomFitx& source, const TStringNomFitx& target, DString& error);

    // Taken at another time. Cameras begin anew with their names, and one card is mounted where another was.
    bool IsOfAnotherPhoto(const TJpegExif& file) const;

    const std::vector<TTifTag>& Tags() const { return tags_; }
    const TTifTag* BuscaTag(ExifDirectory directory, uint16_t number) const;  // null: there is none
    bool IsChanged(ExifDirectory directory, uint16_t number) const;           // or removed, since it was read
    void SetTag(TTifTag tag);
    bool RemoveTag(ExifDirectory directory, uint16_t number);

    bool GetDate(TTempsLocal& date, DString& error) const override;
    std::optional<TDifTemps> GetTimeZone() const;  // UTC minus the clock of GetDate; most cameras don't tell
    // Of the UTC day, by the satellites: some cameras are a day off with their date.
    std::optional<double> GetSatelliteSeconds() const;
    bool SetDate(const TTempsLocal& date, DString& error) override;
    int GetOrientation() const override;
    void SetOrientation(char code) override;
    bool GetCoordinates(TPuntoCoord& position, DString& error) const;  // on the internal datum
    bool GuardaCoordinates(const TPuntoCoord& position);
    void RemoveCoordinates();
    bool LeeMarkPoint(TPointIG& point) const override;
    bool SetMarkPoint(const TPointIG& point) override;
    bool CancelMarkPoint() override { return RemoveTag(EXIF_Photo, TAG_VARNOGPS_MARK); }
    void Resize(int oldWidth, int oldHeight, int width, int height) override;

private:
    std::vector<TTifTag> tags_;
    std::vector<std::pair<ExifDirectory, uint16_t>> removed_;  // since it was read
};
