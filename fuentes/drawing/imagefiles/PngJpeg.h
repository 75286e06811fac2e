#pragma once
#include <span>
#include <vector>

#include "drawing/bitmaps/TDibIG.h"

// PNG and JPEG files in memory, to bitmaps and back; GIF files to bitmaps.
//
// Pictures come top-down and blue first: greys and up to 256 colours with a palette, the rest with 24 bits,
// or 32 when there is transparency. A damaged or cut-off file gives false, a text, and an empty bitmap; a
// cancelled one no text. Any thread may read: nothing is shared.

struct ImageData {
    int width = 0, height = 0, bits = 0;
};

bool ReadPngHeader(std::span<const uint8_t> file, ImageData& data, DString& error);
bool DecodePng(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr);
bool SavePng(const TDibIG& dib, std::vector<uint8_t>& file, DString& error, TMonitorProc* monitor = nullptr);

// The first picture of the file.
bool ReadGifHeader(std::span<const uint8_t> file, ImageData& data, DString& error);
bool ReadGif(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr);

// `reduction` 2, 4 or 8: a picture so many times smaller, much sooner; sizes are rounded up.
bool ReadJpegHeader(std::span<const uint8_t> file, ImageData& data, DString& error);
bool DecodeJpeg(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr,
                int reduction = 1);
bool SaveJpeg(const TDibIG& dib, std::vector<uint8_t>& file, DString& error, TMonitorProc* monitor = nullptr);
