#pragma once
#include <list>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "plugins/TIFF/Pixels.h"

// The decoded blocks that were used last, up to a size that doesn't depend on the picture.
class BlockCache {
public:
    using Key = std::tuple<int, int, uint32_t, uint32_t>;  // directory, plane, column, row

    void SetBudget(size_t bytes) { budget_ = bytes; }
    const uint8_t* Find(const Key& key);
    // Room for a new block. The blocks of one pixel's planes never push each other out.
    uint8_t* Add(const Key& key, size_t bytes);
    void DropNewest();

private:
    struct Block {
        Key key;
        std::vector<uint8_t> bytes;
    };

    std::list<Block> blocks_;  // the newest first
    std::map<Key, std::list<Block>::iterator> byKey_;
    size_t budget_ = 0, used_ = 0;
};

// One picture of a file, the full one or an overview, as a grid of blocks.
//
// A block is a tile, or one row of a strip: of a strip only the rows that are asked for are kept, and rows
// that are asked for downwards decode it once, however large it is.
class TiffLevel {
public:
    TiffLevel(std::string path, const TiffFile& atDirectory);

    const SampleLayout layout;
    const bool tiled;
    const uint32_t width, height;
    uint32_t blockWidth, blockHeight;

    uint64_t Pixels() const { return uint64_t(width) * height; }
    bool Valid() const;
    // Row y of the picture within the blocks of a column; it holds until the next call.
    bool Rows(BlockCache& cache, uint32_t blockColumn, uint32_t y, PlaneRows& rows, std::string& error);

private:
    // Each plane has a handle of its own, since a handle decodes one strip at a time.
    struct Decoder {
        TiffFile file;
        uint32_t nextRow = 0;
    };

    bool Decode(Decoder& decoder, int plane, uint32_t x, uint32_t y, uint8_t* block);
    bool DecodeRow(Decoder& decoder, int plane, uint32_t y, uint8_t* row);
    bool Render(TIFF* tiff, uint32_t x, uint32_t y, uint8_t* block) const;

    std::string path_;
    int directory_;
    uint32_t rowsPerStrip_;
    uint64_t rowBytes_;
    std::array<Decoder, SampleLayout::kMostUsed> decoders_;
};
