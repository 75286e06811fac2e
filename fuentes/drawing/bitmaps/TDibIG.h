#pragma once
#include <cstdint>
#include <memory>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "base/threads/TCriticalSectionZKV.h"
#include "drawing/bitmaps/TDibMem16.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIG.h"

class TDibIG;
class TFicheroZKV;
class TFiltroDib;
class TJpegExifBase;
class TMatrizDibPaleta;
class TMonitorProc;
struct TTempsLocal;
class wxBitmap;
class wxImage;
struct TMatriz3;
struct TParamsSubTDib;

// Is told when the drawing code converts its bitmap in place.
class TDibIGModifyEvent {
public:
    virtual void DibIGModified(TDibIG& dib) = 0;
    virtual ~TDibIGModifyEvent() = default;
};

// The picture in memory: map cells, symbols, photos, heights, what the screen is painted into.
//
// Depths: 1, 4 and 8 bits index a palette. 16 bits are words of 5 bits of red, 6 of green and 5 of blue. 24
// and 32 bits are bytes, the fourth being alpha; 48 bits are three words red, green, blue. `blue_first` tells
// what the first byte of 24 and 32 bits means to GetPixel and to the conversions that keep it. Pictures from
// BMP files and from 16 bits hold blue first with the flag clear: their readers exchange red and blue of what
// GetPixel answers. Rows are addressed in memory order: row 0 is the first in memory, and the picture's top
// row only while the height is negative.
//
// Conversions and geometry work in place and keep the name and the EXIF block. An operation on another depth
// than its own changes nothing and answers false. Reads outside the picture answer black or 0.
// One thread at a time uses a bitmap; only depth conversions and MemoriaUsada hold `crit_dib`.
class TDibIG {
public:
    TDibIG() = default;
    virtual ~TDibIG();
    TDibIG(const TDibIG&) = delete;
    TDibIG& operator=(const TDibIG&) = delete;

    // What big images, read in pieces, answer in their own way.
    virtual const uint32_t* GetPallete() const;  // null without one
    // The colours up to 16 bits; above, the order of the bytes: 321 blue first, 123 red first.
    virtual int GetNumColorsPallete() const;
    virtual int Width() const;
    virtual int Height() const;  // with its sign
    virtual TColorIG GetPixel(int x, int y) const;
    virtual TColorIG GetPixel_Ex(int x, int y, TParamsSubTDib&) const { return GetPixel(x, y); }
    virtual bool RecellImage(int, int) { return false; }
    virtual long long MemoriaUsada() const;
    virtual void Deletea();  // empties it; the name stays
    virtual bool Genera_SubTdib2(TRectIG&, TRectIG&, TParamsSubTDib&) { return false; }
    virtual bool EsDinamico() const { return false; }  // read in pieces
    virtual int Bits_Per_Pixel() const;                // 0 without pixels
    virtual void Aplica_Filtro(TFiltroDib* filter);
    virtual void ResetFiltro() {}
    virtual bool PrepareToPaint(int, int) { return true; }

    // One colour made transparent; `tolerance` 0 is that colour only. The last two are for big images: what
    // lies outside a polygon in source pixels gets that alpha. A colour of -1 is none.
    struct TParansTransparentColor {
        TColorIG color;
        uint8_t tolerance = 0;
        const VectorS<vector2D>* polygon = nullptr;
        int outside_alpha = 0;
    };
    virtual void SetTransparentColor(const TParansTransparentColor& params);

    // ---- Making and emptying (TDibIG.cpp) ----

    // Pixels of zeros; the same size and depth again keeps what there is. `count`: the colours of the palette
    // (0: all that the depth has; without `palette`, greys), or 565, or above 16 bits 321 for blue first.
    bool Crea(int width, int height, int bits, int count = 0, const uint32_t* palette = nullptr,
              bool = false);
    // Takes over pixels from Memory::New; null describes a picture without pixels.
    bool Crea3(int width, int height, int bits, int count, const uint32_t* palette, uint8_t* pixels,
               int row_bytes, bool = false);
    void SetPtrNULLs();  // as new, but nothing is freed: the memory belongs to somebody else now
    void Calc_rgbOrder(int code);
    void Deletea_Textura();
    bool Es_Ok(int flags = 15) const;  // 1: has pixels; with 2: or a texture
    bool IsPower2() const;             // as a texture would need it

    uint64_t Size() const { return uint64_t(uint32_t(Height())) << 32 | uint32_t(Width()); }
    static int ScanBytes(int width, int bits) { return TDibMem16::ScanBytes(width, bits); }
    int LineSizeBytes() const { return mem ? mem->row_bytes : ScanBytes(Width(), Bits_Per_Pixel()); }
    int BitsSize() const { return LineSizeBytes() * std::abs(Height()); }
    void SetLineSizeBytes(int n);                        // moves the rows n bytes apart
    void SetYDirection(bool bottom_up, int height = 0);  // reverses the rows when they stand the other way
    void FlipY();
    void FlipX();

    uint8_t* GetBits() { return mem ? mem->pixels.get() : nullptr; }
    const uint8_t* GetBits() const { return mem ? mem->pixels.get() : nullptr; }
    uint8_t* GetBitsMem16() { return GetBits(); }
    const uint8_t* GetBitsMem16() const { return GetBits(); }
    // Rows of the transparency plane: the width rounded up to even.
    int AlphaLineBytes() const { return (Width() + 1) & ~1; }

    int GetPixelIndex(int x, int y) const;  // or the word of 16 bits
    void SetPixel(int x, int y, int value);
    void SetPixelIndex(int x, int y, int index) { SetPixel(x, y, index); }
    // alpha -1: opaque; 16 bits: the plane's own
    void SetPixel(int x, int y, const TColorIG& color, int alpha);
    void SetAllPixels(const TColorIG& color);  // at 32 bits red first, alpha as in the colour
    void SetAllIndexs(int index);
    void SetAllBytes8(int byte);
    void SetAllAlphas(int alpha);
    void SetColorIndex(int index, const TColorIG& color);

    bool Asigna(const TDibIG& other, bool = false);
    void Swap(TDibIG& other);  // the picture, its name, texture and EXIF block; the flags of use stay

    // Pixels are always plain memory here.
    void Descomprime() {}
    void Desplaza(int, int) {}
    void Deletea_Native() {}
    void CBitmap_To_Mem16() {}
    bool IsNative() const { return false; }
    bool SetNative(bool = true) { return true; }
    int GetRGBOrder() const { return 321; }
    void SetRGBOrder(int) {}
    int GetPixelFormat() const { return Bits_Per_Pixel() == 16 ? 565 : 888; }

    // ---- Depths and palettes (DibConvert.cpp, DibPalette.cpp) ----

    // To 16, 24 or 32 bits; other requests change nothing. `code` 555 packs 16 bits that way.
    void ConvertDIB_Bits(int bits, int code = -1);
    void ConvertDIB_16_24(int code = -1);
    void ConvertDIB_16_32();  // the plane becomes the alpha
    void ConvertDIB_24_16(int code = -1);
    void ConvertDIB_24_32(int alpha = 255);
    void ConvertDIB_32_16(int code = -1, const TColorIG* = nullptr);
    void ConvertDIB_32_24(const TColorIG* background = nullptr);  // null: alpha is dropped
    void ConvertDIB_48_24();
    void ConvierteDIB_Pal_24o16(TDibIG& result, int bits, int code) const;
    void ConvierteDIB_Pal_32(int alpha = 255);
    void ConvertDIB_16_32b(TDibIG& result) const;  // alpha 0
    static void ConvertDIB_16_32b_c(int count, const uint16_t* from, uint32_t* to);

    // 16 bits plus a plane, the form that is drawn; or plain 16 bits for pictures without alpha.
    void ConvertDIB_16xAlpha(bool premultiply);
    void CreaAlphaBuffer();  // a new plane: opaque, or the alpha of 32 bits
    // The alpha of 32 bits, one byte a pixel, rows of AlphaLineBytes.
    void Rellena_alphas(uint8_t* buffer, bool transparency) const;
    bool Tiene_Alphas() const { return transparency || Bits_Per_Pixel() == 32; }
    void Set_PreMultiplied(bool = true);  // multiplies the colours by alpha, once
    void Cancel_PreMultiplied();
    void Invierte_Rojo_Azul();

    void ConvertDIB_Grises();
    bool ConvertDIB_Grises(TDibIG& result) const;
    bool EsSoloGrises() const;  // by the palette, or every pixel of 32 bits
    void Crea_Paleta_Grises();

    // Colours of the palette have blue lowest here. 0 when `nearest` is off and the colour is missing.
    int IndexColorPal(uint32_t color, bool nearest) const;
    bool ConvertDIB_a_Paleta(int bits, int count, const uint32_t* palette, TMatrizDibPaleta* table);
    void ReduceHalfSize(TMatrizDibPaleta* table = nullptr);

    // ---- Scaling, turning, cutting (DibGeometry.cpp, DibRotation.cpp) ----
    // Always the nearest pixel, truncated. Right and bottom of rectangles are excluded.

    // False, and nothing drawn, when a rectangle sticks out of its bitmap.
    bool StretchDIBits(const TRectIG& dest, const TRectIG& source_rect, const TDibIG& source);
    // Never enlarges: the result is as large as the smaller of both rectangles.
    bool Genera_SubTdib_dir(const TRectIG& target, const TRectIG& source_rect, TDibIG& result, bool = false,
                            TMonitorProc* monitor = nullptr) const;
    bool StretchDIBitsMatrix16(const TRectIG& dest_rect, const TRectIG& source_rect, TDibIG& dest,
                               const TMatriz3& matrix);
    bool Copia_Trozo(TDibIG& result, const TRectIG& rect) const;
    bool CropToRect(const TRectIG& rect);
    // not stretched: cut or filled with zeros
    bool Resize(int width, int height, DString& error, bool stretch);
    void ReduceImageSizeMax(int max, bool by_halves);
    bool ConvertToPower2();

    // This becomes `source` turned by `angle` radians; by quarters to 'N', 'E', 'S' or 'W' for square
    // pictures.
    bool Copia_Girando(const TDibIG& source, double angle, const TColorIG& outside, bool fill_outside,
                       const TColorIG& background, TMonitorProc* monitor = nullptr);
    int64_t Tamanyo_Girado(double angle) const;  // bytes that this will need; -1 without pixels
    bool Copia_Girando_NSEW(const TDibIG& source, char direction, const TColorIG& outside, bool fill_outside,
                            const TColorIG& background, TMonitorProc* monitor = nullptr);

    // ---- The photo's EXIF block (DibExif.cpp) ----
    int GetOrientation() const;  // as stored: 1 upright, 3 upside down, 6 and 8 a quarter; -1 without a block
    void SetOrientation(int code);
    TRectIG RectRot() const;  // the size when seen upright
    void DesOrienta();        // turns the pixels upright
    bool LeeOrientacion_Exif(const TStringNomFitx& name);
    bool GuardaOrientacion_Exif(const TStringNomFitx& name);
    bool LeeMarkPoint_Exif(TPointIG& point) const;
    bool SetMarkPoint_Exif(const TPointIG& point);  // these two also write the picture's own file
    bool RemoveMarkPoint_Exif();
    bool Get_Date_Exif(TTempsLocal& date) const;
    bool Set_Date_Exif(const TTempsLocal& date);
    void UseThisExif(TJpegExifBase* block, bool owned);

    // ---- For the toolkit; in vcl/ ----
    // The image uses the pixels of this bitmap, which must outlive it and is red first afterwards.
    void Exporta_a_WX(wxImage& image, const TColorIG* transparent);
    wxBitmap* Exporta_a_WX(bool, const TColorIG* transparent);  // the caller's
    bool Crea_de_Bitmap(const wxBitmap& bitmap, bool flag, bool bottom_up);

    // ---- Alpha, masks and statistics (DibAlpha.cpp, DibStatistics.cpp) ----
    bool ConvertDIB_Alpha_conColTransp(const TColorIG& color, int alpha);
    // small pictures (-1: up to 64) lose the last pixel's colour
    bool Crea_Alphas_RightBottom(int max_width);
    void SetBkColorAlpha(const TColorIG& color);
    void Tranform_Alphas(int add, double factor);
    bool GetIntervalAlphas(int& min, int& max) const;  // signed bytes: 255 is -1
    void ArreglaAlphaSiTodoZeros();
    void AlphaNegative();
    void Negative();
    void CreaAlphaCanalRojo(int add, const TColorIG* color);
    void SustituyeColoresBN(const TColorIG& white, const TColorIG& black);
    void Crea_Mascara(TDibIG& source, const TColorIG& color);
    void Calcula_Color_Medio_Rect(const TRectIG& rect, TColorIG& mean, int& variance) const;
    TColorIG Calcula_Color_Triangulo(vector2D (&vertices)[3]) const;
    bool GetAllPixelsColor(TColorIG& color) const;  // true: every pixel has it

    // ---- Files of this program and BMP (ImageBMP.cpp, ImageVBMP.cpp) ----
    bool ReadFile_BMP(const TStringNomFitx& name, DString& error, TMonitorProc* monitor = nullptr);
    bool Read_BMP_FicheroZKV(TFicheroZKV& file, bool with_header, DString& error,
                             TMonitorProc* monitor = nullptr);
    static bool Lee_Cabecera_File_BMP(const TStringNomFitx& name, int& width, int& height, int& bits);
    bool SaveFile_BMP(const TStringNomFitx& name, TMonitorProc* monitor = nullptr) const;
    bool Save_BMP_FicheroZKV(TFicheroZKV& file, bool with_header, TMonitorProc* monitor = nullptr) const;
    // `text` travels with the picture; null: none.
    bool Lee_VBMP(TFicheroZKV& file, DString& error, DString* text = nullptr);
    bool Guarda_VBMP(TFicheroZKV& file, DString& error, const DString* text = nullptr) const;
    static bool Lee_Cabecera_File_VBMP(const TStringNomFitx& name, int& width, int& height, int& bits);

    // Without `mem`, pictures that together form this one, from the first row on.
    VectorP<TDibIG> strips{10, 10};
    bool premultiplied = false;
    // One byte a pixel, 255 - alpha; rows of AlphaLineBytes. Of 16 bits it is the alpha, of 32 bits a copy.
    TBytesDib transparency;
    std::unique_ptr<TDibIG> twice;  // an icon in twice the size, for dense screens; may be null

    struct DibTexture {
        int name = 0;        // 0: none
        int generation = 0;  // of the rendering context that it was made for
        int bytes = 0, width = 0, height = 0;
        bool alpha = false;
    } texture;

    bool is_mask = false;  // greys that the drawing colours: 255 no ink, 0 full ink
    short keep_depth = 0;  // not 0: drawing may not convert it to 16 bits plus a plane
    TDibIGModifyEvent* listener = nullptr;
    TStringNomFitx nom_fitx;  // read from or last written to
    TJpegExifBase* exif = nullptr;
    bool owns_exif = true;
    std::unique_ptr<TDibMem16> mem;
    short format = 0;  // the `count` of the last Crea
    bool blue_first = false;

private:
    void DeleteExif();
    // Takes the pixels of `result`; name and EXIF block stay.
    void TakePixels(TDibIG& result);
};

// Held by depth conversions and by the accounting of memory.
inline TCriticalSectionZKV crit_dib;

int NColors(int bits);                                               // 0 above 8 bits, -1: no such depth
int GetColorIndexLine(const uint8_t* row, int x, int bits);          // index or word of 16 bits
uint32_t Mix4Colors(const uint32_t (&c)[4]);                         // the mean, byte by byte
int Interseccion_y(double y, const vector2D& a, const vector2D& b);  // where a-b crosses that row

// The memory of a bitmap, for as long as the scope lasts.
class TGetTDibBits {
public:
    explicit TGetTDibBits(TDibIG& dib) : dib_(dib) {}
    explicit TGetTDibBits(const TDibIG& dib) : dib_(const_cast<TDibIG&>(dib)) {}
    uint8_t* GetBits() const { return dib_.GetBits(); }
    uint8_t* GetBitsAlpha() const { return dib_.transparency.get(); }
    void Close() {}

private:
    TDibIG& dib_;
};

// Remembers which entry of one palette is the nearest to each colour, for many pictures (32 MB at most; only
// what is used takes memory). It has no lock.
class TMatrizDibPaleta {
public:
    TMatrizDibPaleta();
    int IndexColorPal(uint32_t color) const { return table_[color & 0xFFFFFF] - 1; }  // -1: not yet known
    void SetIndexColorPal(uint32_t color, int index) { table_[color & 0xFFFFFF] = short(index + 1); }

private:
    std::unique_ptr<short[], FreeMemory> table_;
};

// Changes the pixels of an image as it is shown: relief shading, colours made transparent.
class TFiltroDib {
public:
    virtual ~TFiltroDib() = default;
    virtual bool Requiere_Vecinos(int /*mode*/) const { return false; }
    virtual bool Requiere_Matrix(int /*mode*/) const { return false; }
    // `neighbours`: the 8 around it when they are required, else null. `scale`: source pixels to a pixel.
    virtual bool Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale,
                               TMonitorProc* monitor, int mode, const TMatriz3* matrix) = 0;
    virtual int Bits_Per_Pixel_Salida(const TDibIG& source) const = 0;  // 0: it has nothing to do
    virtual bool PuedePintarNoFiltrados() const {
        return true;
    }  // the unfiltered image may be shown meanwhile
};
