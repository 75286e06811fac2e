#pragma once
#include <memory>
#include <vector>

#include "elements/TElementoGPS.h"
#include "geo/plane/TRectIGd.h"

class TManagerTileList;
class TMapa;
class TRasterFileTilesMultLayer;

// One file of a tiled map in the data tree; `nombre` is its path.
class TManagerTile : public TElementoGPS {
public:
    TManagerTile(TManagerTileList& list, const TStringNomFitx& file, bool installed);

    bool IsFile() const override { return true; }
    bool CanShowCloseX() const override { return false; }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool Incre_Extremos(TRectCoord& rect) override;
    double GetScaleMPixZooms() const override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    void Hint_Elemento(THintElementoParams& params) override;
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) override;
    void PintaMarked(IDCcoord& idc, const TColorIG& colour, const char* status) const;  // while it is small

    void SetFile(const TStringNomFitx& file);
    bool Touches(const TRectIG& pixels) const;

    const bool installed;

private:
    TManagerTileList& list_;
    bool placed_ = false;  // its name is that of a tile
    TPointIG position_;    // column and row
    TRectIGd area_;        // in pixels of the map
};

// The files of a tiled map, as its child in the data tree. They are listed once, at first need. Main thread.
class TManagerTileList : public TElementoGPS {
public:
    TManagerTileList(TMapa& map, TRasterFileTilesMultLayer& set, double metresPerPixel);
    ~TManagerTileList() override;

    void ScanAllTiles(TMonitorProc* monitor);
    void Rescan() { scanned_ = false; }                 // at the next need; tiles that are still there stay
    void AddPending(const TStringNomFitx& file);        // marked as being downloaded, until it is there
    int BuscaTile(const TStringNomFitx& name) const;    // by the start of its name, up to a "*"; -1: none
    TManagerTile* BuscaTile_En(const TPointIG& pixel);  // also for one that isn't installed
    void BuscaTiles_En(const TRectIG& pixels, VectorP<TElementoGPS>& found);
    DString GetHint_Pixel(const TPointIG& pixel);
    void PintaRectsTiles(IDCcoord& idc, bool sameProjection);

    void Nom__Elemento(DString& text) override;
    bool CanDoObtenHijos_Adv_Delayed() override { return !scanned_; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    bool TieneHijos() const override { return true; }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>&) override;

    TMapa& map;
    TRasterFileTilesMultLayer& set;
    const double metresPerPixel;

private:
    void PaintOutlines(IDCcoord& idc, bool sameProjection) const;

    std::vector<std::unique_ptr<TManagerTile>> tiles_, pending_;
    std::unique_ptr<TManagerTile> spares_[2];  // stand in turn for missing tiles, so that each looks new
    int currentSpare_ = 0;
    bool scanned_ = false;
};
