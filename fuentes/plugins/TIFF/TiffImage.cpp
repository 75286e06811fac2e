/*
 * Reads any rectangle of a TIFF file into a bitmap of any size. Open comes first: it makes the
 * converter, the list of levels with the full picture in front, and the range of samples where one
 * is needed. DepthOf and Read both rely on SourceOf, so for the same zone, size and `mixes` they
 * agree on the level and on whether colours are averaged. Read splits the bitmap into runs by
 * block, fetches decoded rows through the shared cache, and converts them directly or gathers them
 * in Means.
 */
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
        // The middle of each pixel is sampled: from 0 to 100 with 10 pixels, at 5, 15, 25 and so
        // on. Pixel 65 of the level, in blocks of 64, is place 1 of block 1.
        const double centre = start + (i + 0.5) * (end - start) / count;
        // Pixels beyond the level get no run and stay zeros in the bitmap. The test also keeps
        // negative values from the unsigned conversion below.
        if (centre < 0 || centre >= levelSize) continue;
        const auto pixel = uint32_t(centre);
        // The centres only grow, as Read refuses empty rectangles, so each block has a single run.
        if (runs.empty() || runs.back().block != pixel / blockSize)
            runs.push_back({pixel / blockSize, size_t(i), {}});
        runs.back().places.push_back(pixel % blockSize);
    }
    return runs;
}

// The mean colours of a bitmap's pixels. What is transparent counts less.
class Means {
public:
    // The bitmap is kept by reference and must outlive this object.
    Means(const TiffImage::Bitmap& bitmap, int across, int down)
        : bitmap_(bitmap), across_(size_t(across)), down_(size_t(down)) {
        sums_.resize(size_t(bitmap.width) * bitmap.height);
    }

    // `colours` are samples of one row, of which `across` make a pixel, and `down` rows.
    void Add(size_t firstSample, size_t row, std::span<const uint32_t> colours) {
        Sum* const sums = &sums_[row / down_ * bitmap_.width];
        for (size_t i = 0; i < colours.size();) {
            // A run may begin or end inside a pixel. With 4 samples across and firstSample 6, the
            // first 2 colours complete pixel 1 and the next 4 make pixel 2.
            const size_t pixel = (firstSample + i) / across_;
            const size_t end = std::min((pixel + 1) * across_ - firstSample, colours.size());
            Sum sum = sums[pixel];
            sum.samples += end - i;
            for (; i < end; i++) {
                const uint64_t colour = colours[i], alpha = colour >> 24;
                sum.alpha += alpha;
                // Colour 0 is the lowest byte, blue, which is also the first in the bitmap.
                for (int c = 0; c < 3; c++) sum.colour[c] += (colour >> 8 * c & 0xFF) * alpha;
            }
            sums[pixel] = sum;
        }
    }

    void Write(bool withAlpha) const {
        const size_t bytes = withAlpha ? 4 : 3;
        for (size_t i = 0; i < sums_.size(); i++) {
            const Sum& sum = sums_[i];
            // Pixels that are wholly transparent or have no samples keep their zeros, and the
            // division below never has a 0.
            if (!sum.alpha) continue;
            uint8_t* out = bitmap_.pixels + i / bitmap_.width * bitmap_.rowBytes + i % bitmap_.width * bytes;
            const double share = 1.0 / double(sum.alpha);
            for (int c = 0; c < 3; c++) out[c] = uint8_t(double(sum.colour[c]) * share + 0.5);
            // Alpha is averaged over all samples, but colour by alpha: one opaque and one
            // transparent sample give the opaque one's colour with alpha 128.
            if (withAlpha) out[3] = uint8_t((sum.alpha + sum.samples / 2) / sum.samples);
        }
    }

private:
    struct Sum {
        uint64_t colour[3] = {}, alpha = 0, samples = 0;
    };
    const TiffImage::Bitmap& bitmap_;
    const size_t across_, down_;
    std::vector<Sum> sums_;
};

}  // namespace

bool TiffImage::Open(const std::string& path, std::string& error) {
    path_ = path;
    TiffFile file;
    if (!file.OpenForReading(path)) return Fail(error, file.LastError("Error opening TIF file"));
    converter_.emplace(file);
    if (!levels_.emplace_back(path, file).Valid())
        return Fail(error, WithFile("This kind of TIF file can't be shown", path));
    // This moves the file on to its other directories, so what needs the first has to be read
    // before.
    FindOverviews(file);
    if (converter_->NeedsRange()) MeasureRange();
    return true;
}

void TiffImage::FindOverviews(TiffFile& file) {
    constexpr int kMostDirectories = 64;
    for (int i = 1; i < kMostDirectories && TIFFReadDirectory(file); i++) {
        const auto type = file.Field<uint32_t>(TIFFTAG_SUBFILETYPE);
        // Masks are passed over, while a full picture ends the search.
        if (type & FILETYPE_MASK) continue;
        if (!(type & FILETYPE_REDUCEDIMAGE)) return;  // another page
        const TiffLevel& level = levels_.emplace_back(path_, file);
        // One converter serves all levels, so their samples must lie alike.
        if (!level.Valid() || level.layout != Full().layout) levels_.pop_back();
    }
}

void TiffImage::MeasureRange() {
    constexpr uint64_t kRowsMeasured = 16;
    // A step as wide as the picture needs a single pixel, so this is the narrowest level, the
    // cheapest to read.
    TiffLevel& level = LevelFor(Full().width);
    cache_.SetBudget(kBudgetForTiles);
    std::string ignored;
    PlaneRows rows;
    for (uint64_t i = 0; i < kRowsMeasured; i++)
        for (uint32_t x = 0; x < level.width; x += level.blockWidth) {
            // The rows are spread evenly: for a height of 320 they are 10, 30 and so on up to 310.
            const auto y = uint32_t((2 * i + 1) * level.height / (2 * kRowsMeasured));
            // An unreadable row doesn't stop the file from opening; the range found so far is
            // kept.
            if (!level.Rows(cache_, x / level.blockWidth, y, rows, ignored)) return;
            // The last block may reach past the picture, and its filling mustn't count.
            converter_->Measure(rows, std::min(level.blockWidth, level.width - x));
        }
}

TiffLevel& TiffImage::LevelFor(double step) {
    // Picks the narrowest level that still has a pixel for each one wanted. For a width of 10000
    // and a step of 4 that is 2500 or more. Enlarging asks for more than any level has, and the
    // full picture stays.
    const double neededWidth = std::floor(Full().width / step);
    TiffLevel* best = &levels_.front();
    for (TiffLevel& level : levels_)
        if (level.width >= neededWidth && level.width < best->width) best = &level;
    return *best;
}

TiffImage::Source TiffImage::SourceOf(const Rectangle& zone, int width, int height) {
    constexpr double kRounded = 0.01;  // overviews have whole pixels
    const double stepX = double(zone.right - zone.left) / width,
                 stepY = double(zone.bottom - zone.top) / height;
    // The smaller step decides, so neither direction lacks detail.
    TiffLevel& level = LevelFor(std::min(stepX, stepY));
    if (!mixes || Full().Pixels() > kMostWholePixels) return {level, 1, 1};
    const auto samples = [](double step, uint32_t side, uint32_t fullSide) {
        // A step of 4 on a level of half the size takes 2 samples. With 500 pixels for 1001 it
        // would be 1.998, which the small addition saves from being cut to 1.
        return std::clamp(int(step * side / fullSide + kRounded), 1, int(side));
    };
    return {level, samples(stepX, level.width, Full().width), samples(stepY, level.height, Full().height)};
}

int TiffImage::DepthOf(const Rectangle& zone, int width, int height) {
    // Means of palette colours needn't be in the palette, so they need at least 24 bits.
    return SourceOf(zone, width, height).HasMeans() ? std::max(Depth(), 24) : Depth();
}

bool TiffImage::Read(const Rectangle& zone, const Bitmap& bitmap, Progress progress, std::string& error) {
    std::memset(bitmap.pixels, 0, bitmap.rowBytes * bitmap.height);
    if (zone.right <= zone.left || zone.bottom <= zone.top) return true;
    const Source source = SourceOf(zone, bitmap.width, bitmap.height);
    TiffLevel& level = source.level;
    // The zone is given in pixels of the full picture and has to be scaled to the level.
    const double scaleX = double(level.width) / Full().width, scaleY = double(level.height) / Full().height;
    const std::vector<Run> columns = RunsOf(double(zone.left) * scaleX, double(zone.right) * scaleX,
                                            bitmap.width * source.across, level.width, level.blockWidth);
    const std::vector<Run> bands = RunsOf(double(zone.top) * scaleY, double(zone.bottom) * scaleY,
                                          bitmap.height * source.down, level.height, level.blockHeight);
    const bool wholeRows = zone.left <= 0 && zone.right >= Full().width;
    // Whole rows leave no neighbour to the side that would use the same strips again, so nothing
    // is budgeted for them.
    cache_.SetBudget(level.tiled ? kBudgetForTiles : wholeRows ? 0 : kBudgetForRows);

    progress.Start(std::ssize(bands) * std::ssize(columns));
    std::optional<Means> means;
    if (source.HasMeans()) means.emplace(bitmap, source.across, source.down);
    std::vector<uint32_t> colours;
    PlaneRows rows;
    for (const Run& band : bands) {
        for (const Run& run : columns) {
            colours.resize(run.places.size());
            // All the rows wanted of a block are taken before the next block, so it needn't be
            // decoded again for each.
            for (size_t i = 0; i < band.places.size(); i++) {
                const uint32_t y = band.block * level.blockHeight + band.places[i];
                if (!level.Rows(cache_, run.block, y, rows, error))
                    return Fail(error, WithFile(error, path_));
                const size_t row = band.first + i;
                if (means) {
                    converter_->Colours(rows, run.places, colours.data());
                    means->Add(run.first, row, colours);
                } else {
                    converter_->Convert(rows, run.places, bitmap.pixels + row * bitmap.rowBytes, run.first);
                }
            }
            // Stopping here leaves the error text as it is.
            if (!progress.Advance()) return false;
        }
    }
    // A pixel's samples can come from several blocks, so the means are written only after the last
    // one. The choice of alpha matches DepthOf.
    if (means) means->Write(Depth() == 32);
    return true;
}
