#pragma once
#include "drawing/bitmaps/TParamsSubTDib.h"

class TBlockerCeldaCelda;
class TDibIGformat;
class TGeoCode;
class TPuntoCoord;
struct TCopyrightData;

// The reader of an image that is too large to hold in memory: it serves any rectangle of it, at any
// reduction.
//
// A reader of its own kind says how to open (`Abre` fills width and height) and how to read a zone. Single
// pixels come from a band of rows kept in memory, so one thread at a time asks for them. Writers of big
// images have the last five operations.
class TVisorGrandesBitmaps {
public:
    TVisorGrandesBitmaps();
    virtual ~TVisorGrandesBitmaps();
    TVisorGrandesBitmaps(const TVisorGrandesBitmaps&) = delete;
    TVisorGrandesBitmaps& operator=(const TVisorGrandesBitmaps&) = delete;

    virtual void Deletea() = 0;  // closes the source
    virtual bool Abre(const TStringNomFitx& name, DString& error, bool read_only, const char* options,
                      TMonitorProc* monitor) = 0;
    // Right and bottom excluded; the result is as large as the target, but never larger than the source.
    virtual bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params);
    virtual bool Abierto() const { return false; }
    virtual bool RecomendableLeerloTodo() const;  // small enough to be held whole
    virtual bool AdmitesLecturasOffset() const { return false; }
    virtual bool ReadsInParallel() const { return false; }  // several threads may ask for zones at once
    virtual int Bits_Per_Pixel() const = 0;
    virtual bool Lee_Extra_Texto(DString&, DString&) { return false; }
    virtual TColorIG GetPixel(int x, int y, int level);
    virtual TColorIG GetPixelL(int x, int y, TParamsSubTDib& params) { return GetPixel_Ex(x, y, params); }
    virtual TColorIG GetPixel_Ex(int x, int y, TParamsSubTDib& params);
    virtual int GetPixelIndex(int x, int y, int level, int* out, TBlockerCeldaCelda* blocker,
                              TMonitorProc* monitor);
    virtual bool GetExtremIndexes(const TRectIG&, int& /*min*/, int& /*max*/) { return false; }
    virtual TFiltroDib* Aplica_Filtro(TFiltroDib* filter) { return filtro = filter; }
    virtual void ResetFiltro() { filtro = nullptr; }
    virtual bool TieneCopyright(int& /*n*/, DString& /*text*/, TCopyrightData** /*data*/, int& count) {
        count = 0;
        return false;
    }
    virtual bool BuscarEnMadreTambien(int, int) { return false; }
    virtual bool Coords_a_Geocode(const TPuntoCoord&, double, TGeoCode&, int) { return false; }
    virtual int Geocode_a_Coords(const TGeoCode&, VectorP<TGeoCode>&, int) { return 0; }
    virtual int ModoChartRemoto() { return 0; }  // not 0: it comes from a server
    virtual bool EstadoProcesos(double& /*progress*/, DString& /*text*/) { return false; }
    virtual bool Get_Escala_Capas(VectorS<double>&) { return false; }
    virtual void SetTransparentColor(const TDibIG::TParansTransparentColor&) {}
    virtual const uint32_t* GetPallete() const { return paleta.get(); }
    virtual int GetNumColorsPallete() const { return 0; }
    virtual bool EsTransparente() const { return false; }
    virtual TVisorGrandesBitmaps* TieneTilesPublic() { return nullptr; }  // the tiled set that it serves
    virtual int GetPixel_Level(const TPointIG&) { return 0; }
    virtual long long MemoriaUsada() const;
    virtual int RetornaNumeroNiveles() { return -1; }
    virtual void GetHint_Pixel(const TPointIG&, DString&) {}
    virtual int GetNumLevels() const { return -1; }
    virtual void GetCompresionStr(DString&) const {}
    virtual void GetVersionStr(DString&) const {}
    virtual TSizeIG GetTileSize(bool) const { return {}; }
    virtual TSizeIG GetNumTiles(bool) const { return {}; }
    virtual bool SetCopyright(const TCopyrightData*, int) { return false; }
    // `bits`, `ydown` and the numbers come back as the format wants the lines.
    virtual bool CreateBig(const TStringNomFitx& /*name*/, int /*width*/, int /*height*/, int& /*bits*/,
                           int /*count*/, const uint32_t* /*palette*/, double /*scale*/,
                           const DString& /*description*/, bool& /*flag*/, int& /*a*/, int& /*b*/, int& /*c*/,
                           DString& /*error*/, TMonitorProc*) {
        return false;
    }
    virtual bool SaveNextLines(TDibIG& /*stripe*/, DString& /*error*/, TMonitorProc*) { return false; }
    virtual bool CloseNextScale(bool /*cancel*/, DString& /*error*/, TMonitorProc*) { return false; }
    virtual bool CloseSaving(bool /*cancel*/, DString& /*error*/, TMonitorProc*) { return false; }
    virtual bool RecellImage(int, int) { return false; }

    bool Lee_Todo(TDibIGformat& target);
    // How often the source may be halved before it is shown in that part of the screen.
    static int CalculaLevelView(const TRectIG& source, const TRectIG& screen);

    int width = 0, height = 0;           // the height negative for rows from the top
    bool attached = false;               // an image reads through this reader itself, without a cell cache
    TFiltroDib* filtro = nullptr;        // not owned
    std::unique_ptr<uint32_t[]> paleta;  // set by readers that have one

private:
    bool ReadBand(int y, TParamsSubTDib& params);

    std::unique_ptr<TDibIGformat> band_;
    TRectIG bandRect_;
};
