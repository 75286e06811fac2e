#include "plugins/TIFF/TiffImage.h"

#include <cmath>
#include <cstring>

namespace {

// Cells that lie side by side share the rows of strips, so a screen's height of whole rows is worth keeping.
constexpr size_t kBudgetForRows = 256 << 20, kBudgetForTiles = 32 << 20;

// Neighbouring pixels of a bitmap that come from one column, or one row, of blocks.
struct Run {
    uint32_t block;
    size_t first;                  // in the bitmap
    std::vector<uint32_t> places;  // within the block
};

// `count` pixels between two edges, which are given in pixels of the level.
std::vector<Run> RunsOf(double start, double end, int count, uint32_t levelSize, uint32_t blockSize) {
    std::vector<Run> runs;
    for (int i = 0; i < count; i++) {
        const double centre = start + (i + 0.5) * (end - start) / count;
        if (centre < 0 || centre >= levelSize) continue;
        const auto pixel = uint32_t(centre);
        if (runs.empty() || runs.back().block != pixel / blockSize)
            runs.push_back({pixel / blockSize, size_t(i), {}});
        runs.back().places.push_back(pixel % blockSize);
    }
    return runs;
}

}  // namespace

bool TiffImage::Open(const std::string& path, std::string& error) {
    path_ = path;
    TiffFile file;
    if (!file.OpenForReading(path)) return Fail(error, file.LastError("Error opening TIF file"));
    converter_.emplace(file);
    if (!levels_.emplace_back(path, file).Valid())
        return Fail(error, WithFile("This kind of TIF file can't be shown", path));
    FindOverviews(file);
    if (converter_->NeedsRange()) MeasureRange();
    return true;
}

void TiffImage::FindOverviews(TiffFile& file) {
    constexpr int kMostDirectories = 64;
    for (int i = 1; i < kMostDirectories && TIFFReadDirectory(file); i++) {
        const auto type = file.Field<uint32_t>(TIFFTAG_SUBFILETYPE);
        if (type & FILETYPE_MASK) continue;
        if (!(type & FILETYPE_REDUCEDIMAGE)) return;  // another page
        const TiffLevel& level = levels_.emplace_back(path_, file);
        if (!level.Valid() || level.layout != Full().layout) levels_.pop_back();
    }
}

void TiffImage::MeasureRange() {
    constexpr uint64_t kRowsMeasured = 16;
    TiffLevel& level = LevelFor(Full().width);
    cache_.SetBudget(kBudgetForTiles);
    std::string ignored;
    PlaneRows rows;
    for (uint64_t i = 0; i < kRowsMeasured; i++)
        for (uint32_t x = 0; x < level.width; x += level.blockWidth) {
            const auto y = uint32_t((2 * i + 1) * level.height / (2 * kRowsMeasured));
            if (!level.Rows(cache_, x / level.blockWidth, y, rows, ignored)) return;
            converter_->Measure(rows, std::min(level.blockWidth, level.width - x));
        }
}

TiffLevel& TiffImage::LevelFor(double step) {
    const double neededWidth = std::floor(Full().width / step);
    TiffLevel* best = &levels_.front();
    for (TiffLevel& level : levels_)
        if (level.width >= neededWidth && level.width < best->width) best = &level;
    return *best;
}

bool TiffImage::Read(const Rectangle& zone, const Bitmap& bitmap, Progress progress, std::string& error) {
    std::memset(bitmap.pixels, 0, bitmap.rowBytes * bitmap.height);
    if (zone.right <= zone.left || zone.bottom <= zone.top) return true;
    TiffLevel& level = LevelFor(std::min(double(zone.right - zone.left) / bitmap.width,
                                         double(zone.bottom - zone.top) / bitmap.height));
    const double scaleX = double(level.width) / Full().width, scaleY = double(level.height) / Full().height;
    const std::vector<Run> columns = RunsOf(double(zone.left) * scaleX, double(zone.right) * scaleX,
                                            bitmap.width, level.width, level.blockWidth);
    const std::vector<Run> bands = RunsOf(double(zone.top) * scaleY, double(zone.bottom) * scaleY,
                                          bitmap.height, level.height, level.blockHeight);
    const bool wholeRows = zone.left <= 0 && zone.right >= Full().width;
    cache_.SetBudget(level.tiled ? kBudgetForTiles : wholeRows ? 0 : kBudgetForRows);

    progress.Start(std::ssize(bands) * std::ssize(columns));
    PlaneRows rows;
    for (const Run& band : bands) {
        for (const Run& run : columns) {
            uint8_t* out = bitmap.pixels + band.first * bitmap.rowBytes;
            for (const uint32_t y : band.places) {
                if (!level.Rows(cache_, run.block, band.block * level.blockHeight + y, rows, error))
                    return Fail(error, WithFile(error, path_));
                converter_->Convert(rows, run.places, out, run.first);
                out += bitmap.rowBytes;
            }
            if (!progress.Advance()) return false;
        }
    }
    return true;
}
