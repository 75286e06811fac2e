/*
 * Serves single rows of a TIFF picture out of a cache of decoded blocks. For each plane in use,
 * Rows finds the block that holds the row or has Decode fill a fresh one. Decode opens the plane's
 * handle when it isn't open, then renders, reads a tile, or reads on through a strip line by line.
 * The keys hold the directory, so levels of one file can share a cache. The row pointers go
 * straight into cached blocks and last only as long as these stay.
 */
#include "plugins/TIFF/Blocks.h"

#include <cstring>

#include "plugins/common/Host.h"

const uint8_t* BlockCache::Find(const Key& key) {
    const auto found = byKey_.find(key);
    if (found == byKey_.end()) return nullptr;
    // The back of the list is thus the block unused for longest. splice relinks the node without
    // moving it, so the iterators in byKey_ stay valid.
    blocks_.splice(blocks_.begin(), blocks_, found->second);
    return found->second->bytes.data();
}

uint8_t* BlockCache::Add(const Key& key, size_t size) {
    constexpr size_t kMostBlocks = 1 << 16;
    std::vector<uint8_t> bytes;
    // Even over budget, kMostUsed - 1 blocks stay, which with the new one makes one for each
    // plane. Those of the current row were touched last, so they aren't the ones at the back.
    while (blocks_.size() >= SampleLayout::kMostUsed &&
           (used_ + size > budget_ || blocks_.size() >= kMostBlocks)) {
        bytes = std::move(blocks_.back().bytes);
        used_ -= bytes.size();
        byKey_.erase(blocks_.back().key);
        blocks_.pop_back();
    }
    // The memory of a dropped block is used again if its size fits; it then holds old bytes, not
    // zeros.
    if (bytes.size() != size) bytes = std::vector<uint8_t>(size);
    used_ += size;
    blocks_.push_front({key, std::move(bytes)});
    byKey_[key] = blocks_.begin();
    return blocks_.front().bytes.data();
}

// Takes back the last Add. No Find may come between, since that moves another block to the front.
void BlockCache::DropNewest() {
    used_ -= blocks_.front().bytes.size();
    byKey_.erase(blocks_.front().key);
    blocks_.pop_front();
}

TiffLevel::TiffLevel(std::string path, const TiffFile& file)
    : layout(file),
      tiled(TIFFIsTiled(file)),
      width(file.Field<uint32_t>(TIFFTAG_IMAGEWIDTH)),
      height(file.Field<uint32_t>(TIFFTAG_IMAGELENGTH)),
      path_(std::move(path)),
      directory_(int(TIFFCurrentDirectory(file))),
      rowsPerStrip_(std::min(file.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP, height), height)) {
    blockWidth = tiled ? file.Field<uint32_t>(TIFFTAG_TILEWIDTH) : width;
    // Strips are cut into single rows, except when rendered: then a block is a whole strip.
    blockHeight = tiled ? file.Field<uint32_t>(TIFFTAG_TILELENGTH) : layout.rendered ? rowsPerStrip_ : 1;
    // Rounded up to whole bytes: 10 samples of 1 bit take (10 + 7) / 8 = 2.
    rowBytes_ = (uint64_t(blockWidth) * (layout.separatePlanes ? 1 : layout.samples) * layout.bits + 7) / 8;
    // If the library counts another row size, the 0 makes Valid refuse the level.
    if (!layout.rendered && rowBytes_ != (tiled ? TIFFTileRowSize64(file) : TIFFScanlineSize64(file)))
        rowBytes_ = 0;
}

bool TiffLevel::Valid() const {
    constexpr uint64_t kLargestBlock = 1 << 29;
    // A height of 0 is caught through rowsPerStrip_, which is at most the height. Dividing the
    // limit keeps the block size from overflowing.
    return layout.Valid() && width > 0 && width <= INT32_MAX && height <= INT32_MAX && rowsPerStrip_ > 0 &&
           rowBytes_ > 0 && blockHeight > 0 && rowBytes_ <= kLargestBlock / blockHeight;
}

bool TiffLevel::Rows(BlockCache& cache, uint32_t blockColumn, uint32_t y, PlaneRows& rows,
                     std::string& error) {
    // With blocks of 256 rows, row 300 lies in the block that starts at 256, 44 rows down.
    const uint32_t top = y - y % blockHeight;
    for (int plane = 0; plane < layout.UsedPlanes(); plane++) {
        const BlockCache::Key key{directory_, plane, blockColumn, top};
        const uint8_t* block = cache.Find(key);
        if (!block) {
            uint8_t* fresh = cache.Add(key, rowBytes_ * blockHeight);
            if (!Decode(decoders_[plane], plane, blockColumn * blockWidth, top, fresh)) {
                // Otherwise a later Find would serve the half-filled block. Closing the handle
                // makes the next try open the file afresh.
                cache.DropNewest();
                decoders_[plane].file.Close();
                return Fail(error, decoders_[plane].file.LastError("Error reading TIF file"));
            }
            block = fresh;
        }
        rows[plane] = block + (y - top) * rowBytes_;
    }
    return true;
}

bool TiffLevel::Decode(Decoder& decoder, int plane, uint32_t x, uint32_t y, uint8_t* block) {
    TiffFile& file = decoder.file;
    if (!file) {
        decoder.nextRow = 0;
        if (!file.OpenForReading(path_) || (directory_ && !TIFFSetDirectory(file, directory_))) return false;
        const TiffLevel now(path_, file);  // the file may have been replaced since it was opened
        if (now.layout != layout || now.tiled != tiled || now.rowBytes_ != rowBytes_) return false;
    }
    if (layout.rendered) return Render(file, x, y, block);

    const uint32_t piece = tiled ? TIFFComputeTile(file, x, y, 0, plane) : TIFFComputeStrip(file, y, plane);
    const auto size = tmsize_t(rowBytes_ * blockHeight);
    int failed = 0;
    if (TIFFGetStrileByteCountWithErr(file, piece, &failed) == 0) {  // writers may leave out what is empty
        std::memset(block, 0, size);
        // The count is also 0 when it couldn't be read; failed tells the two cases apart.
        return !failed;
    }
    return tiled ? TIFFReadEncodedTile(file, piece, block, size) == size
                 : DecodeRow(decoder, plane, y, block);
}

// A compressed strip can only be decoded from its start.
bool TiffLevel::DecodeRow(Decoder& decoder, int plane, uint32_t y, uint8_t* row) {
    const uint32_t stripTop = y - y % rowsPerStrip_;
    // Goes on from the last row if it can. With 16 rows to a strip and nextRow 18, row 20 takes
    // rows 18 to 20; asking for row 17 after that starts again at 16. All are decoded into the
    // same buffer, where the wanted one comes last.
    if (decoder.nextRow < stripTop || decoder.nextRow > y) decoder.nextRow = stripTop;
    for (; decoder.nextRow <= y; decoder.nextRow++)
        if (TIFFReadScanline(decoder.file, row, decoder.nextRow, uint16_t(plane)) < 0) return false;
    return true;
}

bool TiffLevel::Render(TIFF* tiff, uint32_t x, uint32_t y, uint8_t* block) const {
    char reason[1024];
    TIFFRGBAImage image;
    if (!TIFFRGBAImageOK(tiff, reason) || !TIFFRGBAImageBegin(&image, tiff, true, reason)) return false;
    // Asking for the orientation that the picture has keeps its rows from being flipped.
    image.req_orientation = image.orientation;
    image.col_offset = int(x);
    image.row_offset = int(y);
    // Blocks at the edges reach beyond the picture: at width 1000, the tile from 768 has 232
    // columns. Its rows come packed and are spread from the last one upwards, since each moves to
    // a higher address and would overwrite rows still to be moved.
    const uint32_t columns = std::min(blockWidth, width - x), lines = std::min(blockHeight, height - y);
    const bool done = TIFFRGBAImageGet(&image, reinterpret_cast<uint32_t*>(block), columns, lines);
    TIFFRGBAImageEnd(&image);
    // A tile at the right edge came with shorter rows.
    for (size_t line = lines - 1; line > 0 && columns < blockWidth; line--)
        std::memmove(block + line * rowBytes_, block + line * columns * sizeof(uint32_t),
                     columns * sizeof(uint32_t));
    return done;
}
