#pragma once
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

class TItemXML;

// A picture that reads and writes image files, by their extension.
//
// BMP, VBMP, DEM9 and most PNG and JPEG files become its own pixels. Images that are too large are held by a
// reader (EsDinamico): size, depth and single pixels come from there, and Genera_SubTdib2 gives parts of it.
//
// Options are words in one text:
//   /ftype=EXT;     read it as that kind of file
//   /onlyPaged      fail, without a text, when the image would be read whole
//   /OnlyHeader     open without reading pixels       /nocache      no cell cache: own formats are read whole
//   /forcetiles     keep it in pieces                 /notiles      plug-in formats: read it whole
//   /nobits         plug-in formats: only see whether it opens
//   /x= /y=         the size at which a vector image is drawn, and below which a JPEG photo isn't reduced
class TDibIGformat : public TDibIG {
public:
    TDibIGformat() = default;
    ~TDibIGformat() override;
    void Init_NULLs();

    const uint32_t* GetPallete() const override;
    int GetNumColorsPallete() const override;
    int Width() const override;
    int Height() const override;
    TColorIG GetPixel(int x, int y) const override;
    TColorIG GetPixel_Ex(int x, int y, TParamsSubTDib& params) const override;
    bool RecellImage(int a, int b) override;
    long long MemoriaUsada() const override;
    void Deletea() override;
    // The source rectangle becomes that of the result, which is never larger than the source. A failure is
    // told in `params`.
    bool Genera_SubTdib2(TRectIG& target, TRectIG& source, TParamsSubTDib& params) override;
    bool EsDinamico() const override { return largeImage != nullptr; }
    int Bits_Per_Pixel() const override;
    void Aplica_Filtro(TFiltroDib* filter) override;
    void ResetFiltro() override;
    bool PrepareToPaint(int width, int height) override;  // draws a vector image again at that size
    void SetTransparentColor(const TParansTransparentColor& params) override;
    virtual bool EsTransparente() const;
    virtual TColorIG GetPixelL(int x, int y, TParamsSubTDib& params) const;

    bool TieneCopyright(int& n, DString& text, TCopyrightData** data, int& count) const;
    int GetNumLevels() const;

    // Reading. Every reader empties the picture first; after a failure it is empty.
    bool Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor = nullptr,
             const char* options = nullptr);  // also "http://...", entries of archives, "FTP1:..."
    bool Lee2(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, const char* options);
    bool Lee_VBMP(const TStringNomFitx& name, DString& error);
    bool Lee_DEM9(const TStringNomFitx& name, DString& error);
    bool Lee_VarnoGPS_Format(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                             const char* options);
    bool Lee_Tiles_Format(const TStringNomFitx& name, TItemXML* item, DString& error, TMonitorProc* monitor,
                          const char* options);
    bool Lee_PlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, const char* options);
    // a tiled set
    bool Lee_XML(TItemXML& item, const TStringNomFitx& name, DString& error, const char* options);
    bool Lee_RAS(const TStringNomFitx& name, DString& error, TMonitorProc* monitor);  // Sun raster
    // Size and depth without reading pixels.
    static bool Lee_Cabecera_File(const TStringNomFitx& name, int& width, int& height, int& bits,
                                  const char* options = nullptr);
    static bool Lee_PlugIn_Cabecera(const TStringNomFitx& name, int& width, int& height, int& bits,
                                    const char* options);

    // Writing. Formats other than VBMP leave this picture at 24 bits or less, without alpha.
    bool Guarda(const TStringNomFitx& name, DString& error, TMonitorProc* monitor = nullptr);
    bool Guarda2(const TStringNomFitx& name, DString& error, TMonitorProc* monitor);
    bool Guarda_VBMP(const TStringNomFitx& name, DString& error) const;
    bool Guarda_DEM9(const TStringNomFitx& name, DString& error);
    bool Guarda_PlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor);
    using TDibIG::Guarda_VBMP;
    using TDibIG::Lee_VBMP;

    // Opens the held reader. mode 0: as the reader advises, 1: in pieces, 2: whole.
    bool Lee_GranBitmap(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, int mode,
                        const char* options);
    bool Carga_GranBitmapEntero(const TStringNomFitx& name, DString& error, TMonitorProc* monitor);
    bool FragmentaEnCeldas();  // serves its own pixels in cells from now on

    // Writes an image piece by piece: CreateBig, SaveNextLines for each stripe, CloseNextScale for each level
    // of formats that have them, CloseSaving. Small formats take one stripe with everything.
    bool CreateBig(const TStringNomFitx& name, int width, int height, int& bits, int count,
                   const uint32_t* palette, double scale, const DString& description, bool& flag, int& a,
                   int& b, int& c, DString& error, TMonitorProc* monitor, const TCopyrightData* copyright,
                   int copyright_count);
    bool SaveNextLines(TDibIG& stripe, DString& error, TMonitorProc* monitor);
    bool CloseNextScale(bool cancel, DString& error, TMonitorProc* monitor);
    bool CloseSaving(bool cancel, DString& error, TMonitorProc* monitor);

    static constexpr const char* errOnlyPaged = "";

    TVisorGrandesBitmaps* largeImage = nullptr;
    bool owns_reader = true;

private:
    std::shared_ptr<void> source_;  // memory or a file that the reader reads from

    void SetReader(std::unique_ptr<TVisorGrandesBitmaps> reader);
    std::unique_ptr<TVisorGrandesBitmaps> TakeReader();
    bool ReadByPlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, const char* options);
};

void FlipaLong(uint32_t& value);  // reverses its bytes
