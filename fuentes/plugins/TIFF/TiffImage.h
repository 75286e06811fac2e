#pragma once
#include <deque>
#include <optional>
#include <string>

#include "plugins/TIFF/Blocks.h"
#include "plugins/common/Host.h"

// An open TIFF picture, of which any rectangle can be had at any size. One thread at a time.
class TiffImage {
public:
    static constexpr uint64_t kMostWholePixels = 100'000'000;  // of pictures that are looked at whole

    struct Rectangle {
        int64_t left, right, top, bottom;  // right and bottom are excluded
    };
    struct Bitmap {
        uint8_t* pixels;  // the top row first
        size_t rowBytes;
        int width, height;
    };

    bool Open(const std::string& path, std::string& error);

    const TiffLevel& Full() const { return levels_.front(); }
    int Depth() const { return converter_->Depth(); }
    int DepthOf(const Rectangle& zone, int width, int height);  // that of a bitmap for Read
    const std::vector<uint32_t>& Palette() const { return converter_->Palette(); }

    // The nearest pixels of the smallest overview that is fine enough; zeros outside the picture. Where
    // there is none, each pixel is the mean of all that it stands for, so that thin lines stay, unless
    // `mixes` is off or the picture is huge. False without a text after a cancel.
    bool mixes = true;
    bool Read(const Rectangle& zone, const Bitmap& bitmap, Progress progress, std::string& error);

private:
    void FindOverviews(TiffFile& file);
    void MeasureRange();
    TiffLevel& LevelFor(double step);
    // Which level serves a zone, and how many of its pixels each of the bitmap's is the mean of.
    struct Source {
        TiffLevel& level;
        int across, down;

        bool HasMeans() const { return across > 1 || down > 1; }
    };
    Source SourceOf(const Rectangle& zone, int width, int height);

    std::string path_;
    std::deque<TiffLevel> levels_;
    std::optional<PixelConverter> converter_;
    BlockCache cache_;
};
