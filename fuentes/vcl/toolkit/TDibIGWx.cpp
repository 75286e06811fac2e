/*
 * Turns a bitmap into an image or bitmap of wxWidgets, and back. The export converts the object's
 * own pixels in place and lends them to the image, so the object stays converted and must outlive
 * that image.
 */
#include <wx/bitmap.h>
#include <wx/image.h>

#include <cstdlib>
#include <cstring>

#include "drawing/bitmaps/TDibIG.h"

void TDibIG::Exporta_a_WX(wxImage& image, const TColorIG* transparent) {
    if (!GetBits() || !mem->width || !mem->height) return;
    if (transparency) ConvertDIB_16_32();  // with the colours as they were
    Cancel_PreMultiplied();
    SetYDirection(false);
    int width = mem->width, height = mem->Rows();
    unsigned char* alpha = nullptr;  // the image frees it
    // Taken now, since the conversion to 24 bits drops the fourth byte.
    if (mem->bits == 32 && !transparent) {
        alpha = static_cast<unsigned char*>(std::malloc(size_t(width) * size_t(height)));
        for (int y = 0; alpha && y < height; y++)
            for (int x = 0; x < width; x++)
                alpha[size_t(y) * size_t(width) + size_t(x)] = mem->Row(y)[4 * x + 3];
    }
    ConvertDIB_48_24();
    ConvertDIB_Bits(24, 888);
    Invierte_Rojo_Azul();
    // wxImage wants rows without padding: 5 pixels take 15 bytes, not 16.
    SetLineSizeBytes(3 * width);
    // With true the image neither copies nor frees the pixels.
    image.Create(width, height, GetBits(), true);
    if (transparent)
        image.SetMaskColour(static_cast<unsigned char>(transparent->Red()),
                            static_cast<unsigned char>(transparent->Green()),
                            static_cast<unsigned char>(transparent->Blue()));
    if (alpha) image.SetAlpha(alpha);
}

wxBitmap* TDibIG::Exporta_a_WX(bool, const TColorIG* transparent) {
    wxImage image;
    Exporta_a_WX(image, transparent);
    // The bitmap has pixels of its own, and the caller owns it. An empty source gives an invalid
    // one, not null.
    return image.IsOk() ? new wxBitmap(image) : new wxBitmap;
}

bool TDibIG::Crea_de_Bitmap(const wxBitmap& bitmap, bool flag, bool bottom_up) {
    if (flag || !bitmap.IsOk()) return false;
    wxImage image = bitmap.ConvertToImage();
    int width = image.GetWidth(), height = image.GetHeight(), bits = image.HasAlpha() ? 32 : 24;
    Deletea();
    if (!Crea(width, -height, bits, 565)) return false;
    const unsigned char *from = image.GetData(), *alpha = image.GetAlpha();
    for (int y = 0; y < height; y++) {
        uint8_t* to = mem->Row(y);
        for (int x = 0; x < width; x++, from += 3, to += bits / 8) {
            // wxImage has red first and its alpha in a separate plane.
            to[0] = from[2], to[1] = from[1], to[2] = from[0];
            if (alpha) to[3] = *alpha++;
        }
    }
    SetYDirection(bottom_up);
    return true;
}
