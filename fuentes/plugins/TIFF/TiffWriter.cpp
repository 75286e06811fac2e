/*
 * Writes one picture as a PackBits TIFF with one row per strip, into a staged file that takes the
 * final name at the end. Create sets the tags and the colour map before the first row, Add appends
 * rows and may be called repeatedly, and Commit finishes the file. rowsWritten_ carries the
 * position from one Add to the next and tells Commit whether the picture is complete.
 */
#include "plugins/TIFF/TiffWriter.h"

#include <vector>

bool TiffWriter::Create(const char* path, const TDatosSaveDibPlugIn& picture) {
    constexpr double kDotsPerInch = 72, kLargestClassicFile = 4e9;
    if (picture.width < 1 || picture.height == 0 || picture.bitsPerPixel < 1) return false;
    const bool indexed = picture.bitsPerPixel <= 8;
    depth_ = indexed ? picture.bitsPerPixel : 24;
    width_ = uint32_t(picture.width);
    height_ = uint32_t(std::abs(picture.height));
    // The estimate is of uncompressed bytes and stays under the 4 GiB that classic TIFF's 32-bit
    // offsets can reach. 40000 x 40000 at 24 bits is 4.8e9 bytes, so it becomes a BigTIFF through
    // "w8".
    const bool big = double(width_) * height_ * depth_ / 8 > kLargestClassicFile;
    if (!file_.Open(transaction_.Stage(path).c_str(), big ? "w8" : "w")) return false;

    const std::pair<uint32_t, uint32_t> fields[] = {
        {TIFFTAG_SUBFILETYPE, 0},
        {TIFFTAG_IMAGEWIDTH, width_},
        {TIFFTAG_IMAGELENGTH, height_},
        {TIFFTAG_SAMPLESPERPIXEL, indexed ? 1 : 3},
        {TIFFTAG_BITSPERSAMPLE, indexed ? depth_ : 8},
        {TIFFTAG_PHOTOMETRIC, indexed ? PHOTOMETRIC_PALETTE : PHOTOMETRIC_RGB},
        {TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT},
        {TIFFTAG_ROWSPERSTRIP, 1},
        {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG},
        {TIFFTAG_COMPRESSION, COMPRESSION_PACKBITS},
        {TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH}};
    for (const auto& [tag, value] : fields) TIFFSetField(file_, tag, value);
    for (const uint32_t tag : {TIFFTAG_XRESOLUTION, TIFFTAG_YRESOLUTION})
        TIFFSetField(file_, tag, kDotsPerInch);
    if (indexed) WriteColourMap(picture);
    return true;
}

// A picture without a palette is grey.
void TiffWriter::WriteColourMap(const TDatosSaveDibPlugIn& picture) {
    constexpr uint16_t kByteToWord = 0x101;
    const int count = 1 << depth_;
    const bool given = picture.palette && picture.colours > 0;
    std::vector<uint16_t> red(count), green(count), blue(count);
    for (int i = 0; i < (given ? std::min(count, int(picture.colours)) : count); i++) {
        // Greys are spread over the whole range: at 4 bits entry 5 is 5 * 255 / 15 = 85, or
        // 0x555555. Entries beyond a short palette stay black.
        const uint32_t colour = given ? picture.palette[i] : i * 255 / (count - 1) * 0x010101;
        red[i] = uint8_t(colour >> 16) * kByteToWord;
        green[i] = uint8_t(colour >> 8) * kByteToWord;
        blue[i] = uint8_t(colour) * kByteToWord;
    }
    TIFFSetField(file_, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
}

bool TiffWriter::Add(const TLinesPlugIn& lines, Progress progress, std::string& error) {
    // Rows come padded to 4 bytes: 5 pixels at 24 bits take 15 bytes but lie 16 apart.
    const size_t rowBytes = (size_t(width_) * depth_ + 31) / 32 * 4;
    const auto count = uint32_t(std::abs(lines.rows));
    if (uint32_t(lines.width) != width_ || lines.bitsPerPixel != depth_)
        return Fail(error, "Error in TIFFWriteScanline");
    progress.Start(count);
    std::vector<uint8_t> row;
    for (size_t i = 0; i < count && rowsWritten_ < height_; i++) {
        // A copy, since the swap of blue and red must not touch the caller's pixels.
        row.assign(lines.pixels + i * rowBytes, lines.pixels + (i + 1) * rowBytes);
        if (depth_ == 24)
            for (size_t x = 0; x < width_; x++) std::swap(row[3 * x], row[3 * x + 2]);
        if (TIFFWriteScanline(file_, row.data(), rowsWritten_, 0) < 0)
            return Fail(error, file_.LastError("Error in TIFFWriteScanline"));
        rowsWritten_++;
        if (!progress.Advance()) return false;
    }
    return true;
}

bool TiffWriter::Commit(std::string& error) {
    if (rowsWritten_ < height_ || !TIFFFlush(file_))
        return Fail(error, file_.LastError("Error creating TIF file"));
    // Closed first, so that the transaction takes over a finished file.
    file_.Close();
    DString reason;
    return transaction_.Commit(reason) || Fail(error, reason.c_str());
}
