/*
 * Writes the rows of a picture to an image file, with a map calibration if wanted. Create has to
 * come first, then Add for each strip from the top down, then Close. RMAP and TIFF files take the
 * strips as they arrive, so the whole image needn't fit in memory; for other formats it is
 * gathered in image_ and saved at Close. EsDinamico tells the two ways apart after Create.
 */
#include "view/export/ImageFile.h"

#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "settings/TConfig.h"
#include "view/export/Sheet.h"

namespace {

constexpr int kBits = 24, kBlueFirst = 321;
constexpr int kLongestSide = 1'000'000;
// At 24 bits this is 1.35 GB: 20,000 x 20,000 pixels are accepted, 25,000 x 20,000 are not.
constexpr double kMostPixelsInMemory = 450e6;

bool IsWrittenInBands(const TStringNomFitx& name) {
    return name.es_extension("rmap") || name.es_extension("tif") || name.es_extension("tiff");
}

std::unique_ptr<TMapa> CalibrationOf(const Sheet& sheet, const TStringNomFitx& image, DString& error) {
    auto map = std::make_unique<TMapa>();
    const vector2D origin = sheet.PlaneAt({0, 0});
    // The step in the plane for one pixel: 1,000 pixels across 2,000 m give 2 m.
    const vector2D right = (sheet.PlaneAt({double(sheet.width), 0}) - origin) / sheet.width;
    const vector2D down = (sheet.PlaneAt({0, double(sheet.height)}) - origin) / sheet.height;
    map->projection = sheet.projection;
    map->datum = Config->Coordenadas.Datum;
    map->nombre = map->imageFile = image;
    map->bitsPerPixel = kBits;
    map->Crea_Puntos_De_Matrix(right.x, right.y, down.x, down.y, origin.x, origin.y, sheet.width,
                               sheet.height);
    if (!map->Calcula_Coordenadas_Calibracion(error) || !map->Crea_Matriz()) return nullptr;
    return map;
}

}  // namespace

ImageFile::ImageFile() = default;

ImageFile::~ImageFile() {
    if (DString ignored; image_.EsDinamico()) image_.CloseSaving(true, ignored, nullptr);
}

bool ImageFile::Create(const TStringNomFitx& name, const Sheet& sheet, bool calibrated, DString& error) {
    name_ = name;
    if (!name.extension().strlen()) {
        // "Error saving image: Extension not recognized: "
        error = DString(PtrIdiomaDef->DudazUZI[24274]) << name.nom_fitx_ext();
        return false;
    }
    // Has to precede CalibrationOf, which divides by both sides.
    if (std::min(sheet.width, sheet.height) < 1 || std::max(sheet.width, sheet.height) > kLongestSide) {
        error.Dsprintf(PtrIdiomaDef->Mapas[21903], sheet.width, sheet.height);  // "... can't be made."
        return false;
    }
    if (calibrated && !(calibration_ = CalibrationOf(sheet, name, error))) return false;
    if (!IsWrittenInBands(name)) {
        // Multiplied as double, since two sides of up to a million would overflow an int.
        if (double(sheet.width) * sheet.height <= kMostPixelsInMemory &&
            image_.Crea(sheet.width, -sheet.height, kBits, kBlueFirst))
            return true;
        error.Dsprintf(PtrIdiomaDef->Mapas[21904], sheet.width, sheet.height);  // "... Choose RMAP or TIFF."
        return false;
    }
    int bits = kBits, tileHeight = kBandUnit, tileWidth = kBandUnit, rowOrder = 0;
    bool inBands = true;
    return image_.CreateBig(name, sheet.width, -sheet.height, bits, kBlueFirst, nullptr, 1 / sheet.scale,
                            calibrated ? calibration_->Guarda_Calibracion_a_Str(name) : DString(), inBands,
                            tileHeight, tileWidth, rowOrder, error, nullptr, nullptr, 0);
}

bool ImageFile::Add(const TDibIG& picture, int firstRow, int rows, DString& error) {
    const int width = picture.Width();
    TDibIG band;
    if (image_.EsDinamico() && !band.Crea(width, -rows, kBits, kBlueFirst)) {
        error.Dsprintf(PtrIdiomaDef->Mapas[21903], width, rows);  // "... can't be made."
        return false;
    }
    for (int y = 0; y < rows; y++) {
        // Four bytes for a pixel come in and three go out. In memory the rows go straight to their
        // place, from nextRow_ on; for a file in bands they are gathered in `band` first.
        const uint8_t* from = picture.mem->Row(firstRow + y);
        uint8_t* to = band.mem ? band.mem->Row(y) : image_.mem->Row(nextRow_ + y);
        for (int x = 0; x < width; x++, from += 4, to += 3) to[0] = from[0], to[1] = from[1], to[2] = from[2];
    }
    nextRow_ += rows;
    return !band.mem || image_.SaveNextLines(band, error, nullptr);
}

bool ImageFile::Close(DString& error, TMonitorProc* monitor) {
    // For an image in memory, Commit runs only once the staged file has been saved.
    const bool written = image_.EsDinamico() ? image_.CloseSaving(false, error, monitor)
                                             : image_.Guarda(transaction_.Stage(name_), error, monitor) &&
                                                   transaction_.Commit(error);
    // An RMAP got its calibration in Create and needs no more; other formats have it saved
    // separately, once the image is written.
    const bool withFiles = calibration_ && !name_.es_extension("rmap");
    return written && (!withFiles || SaveCalibrationOf(*calibration_, name_, error));
}
