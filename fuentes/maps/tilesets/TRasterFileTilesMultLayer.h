#pragma once
#include "drawing/imagefiles/TVisorGrandesBitmaps.h"
#include "maps/tilesets/TRasterFileTiles.h"
#include "maps/tilesets/TileFinder.h"

// A tiled set: one large image stored as many image files, level by level, that a small XML file describes
// (docs/map-formats.md). Where a file is missing the image is transparent. Any thread may read from it.
class TRasterFileTilesMultLayer : public TVisorGrandesBitmaps {
public:
    // A set that is open stays as it is.
    bool Abre(const TStringNomFitx& name, DString& error, bool readOnly = true, const char* options = nullptr,
              TMonitorProc* monitor = nullptr) override;
    bool Abre_xml(const TItemXML& root, const TStringNomFitx& name, DString& error);
    void Deletea() override { niveles.clear(); }
    bool Abierto() const override { return !niveles.empty(); }

    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) override;
    void Reset_trovat();  // the folders are looked at anew

    bool RecomendableLeerloTodo() const override { return false; }
    bool ReadsInParallel() const override { return true; }
    bool EsTransparente() const override { return true; }
    int Bits_Per_Pixel() const override { return 16; }
    TVisorGrandesBitmaps* TieneTilesPublic() override { return this; }
    bool BuscarEnMadreTambien(int, int ancestor) override { return ancestor == nivel_preferente; }
    int RetornaNumeroNiveles() override;
    TSizeIG GetTileSize(bool ofFiles) const override;
    TSizeIG GetNumTiles(bool ofFiles) const override;
    int GetPixel_Level(const TPointIG& pixel) override;  // the finest level that has a file there
    void GetHint_Pixel(const TPointIG& pixel, DString& text) override;

    // ---- Its files. Pixels are those of level 0. ----
    const TRasterFileTiles* FirstLevel() const { return niveles.empty() ? nullptr : niveles[0].get(); }
    bool GetTileName_Coords(const TPointIG& pixel, int level, TStringNomFitx& name, bool check,
                            TPointIG& tile) const;
    bool GetTileFileData(const TStringNomFitx& file, int& column, int& row, TRectIGd& area) const;
    // those on disk, sorted
    std::vector<TStringNomFitx> GetTilesNames(bool fullPaths, TMonitorProc* monitor);
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& names) const;  // each level's folder, or its one file
    DString GetTilesFolder() const;                                   // its bare name
    DString Get_fileformat() const { return niveles.empty() ? DString() : niveles[0]->filename; }

private:
    TRasterFileTiles& BuscaLevel(int viewLevel) const;

    TileFinder finder_;
    std::vector<std::unique_ptr<TRasterFileTiles>> niveles;
    int nivel_preferente = 3;  // read ahead of finer ones, to stand in for them
};
