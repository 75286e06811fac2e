#pragma once
#include <span>
#include <vector>

#include "drawing/bitmaps/TDibIG.h"

// PNG and JPEG files in memory, to bitmaps and back; GIF files to bitmaps.
//
// Pictures come top-down and blue first: greys and up to 256 colours with a palette, the rest with 24 bits,
// or 32 when there is transparency. A damaged or cut-off file gives false, a text, and an empty bitmap; a
// cancelled one no text. Any thread may read: nothing is shared.

struct TDatosImagen {
    int width = 0, height = 0, bits = 0;
};

bool Lee_Cabecera_PNG(std::span<const uint8_t> file, TDatosImagen& data, DString& error);
bool Lee_PNG(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr);
bool Guarda_PNG(const TDibIG& dib, std::vector<uint8_t>& file, DString& error,
                TMonitorProc* monitor = nullptr);

// The first picture of the file.
bool ReadGifHeader(std::span<const uint8_t> file, TDatosImagen& data, DString& error);
bool ReadGif(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr);

// `reduction` 2, 4 or 8: a picture so many times smaller, much sooner; sizes are rounded up.
bool Lee_Cabecera_JPEG(std::span<const uint8_t> file, TDatosImagen& data, DString& error);
bool Lee_JPEG(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor = nullptr,
              int reduction = 1);
bool Guarda_JPEG(const TDibIG& dib, std::vector<uint8_t>& file, DString& error,
                 TMonitorProc* monitor = nullptr);
