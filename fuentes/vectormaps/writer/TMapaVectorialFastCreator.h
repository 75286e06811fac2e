#pragma once
#include <map>

#include "files/TFicheroZKV.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/writer/TLevelVectorialFastCreator.h"

class TIndiceGeoCodesMPVF;
class TMapStats;
class TPolilineaCoords;
class TRedesMapa;

// What a caller knows of a road beyond its feature.
struct TDatosExtraAnyade {
    int speed = 0;  // km/h; 0: that of its routing record
    int lanes = 0;
    bool extraMark = false, tunnel = false;
    std::vector<uint16_t> laneWords;
    int firstStorey = 0, lastStorey = 0;  // -2 to 1
};

// Writes one fast vector map: fill `layers`, call Crea, add the features, call Cierra.
//
// The features are only read. Nothing is written before Cierra, which packs the cells on all cores and leaves
// a former file of that name as it was unless all went well. A large map is filled band by band, from the
// south: Guarda_Pincelada packs a band's cells into a file beside the map and frees them.
class TMapaVectorialFastCreator {
public:
    bool Crea(const TStringNomFitx& target, const TRectCoord& rect, const TProyeccion& projection,
              DString& error, const TParamsCreateVect& params);

    // To each level that shows it, simplified to the level's lowest scale. `id`: of a road, 24 bits. False:
    // the map has too many layers.
    bool Anyade_Poly_a_MPVF(const TCjtoPolilineasCoords& source, const TPolilineaCoords& feature, int id,
                            const TDatosExtraAnyade& extra, DString& error);
    // As it is, to those rows of one level (-1: all), if that shows it. -> the points added; -1: too many
    // layers.
    struct Band {
        int level, firstRow = -1, lastRow = -1;
    };
    int Anyade_Poly_a_MPVF(const TCjtoPolilineasCoords& source, const TPolilineaCoords& feature, int id,
                           const Band& band, const TDatosExtraAnyade& extra, DString& error);
    // Fills one cell from a small MPV map. The image plays no part.
    bool AddCellMPV(int level, int row, int column, const TStringNomFitx& cellMap,
                    const TStringNomFitx& image, DString& error);
    bool Guarda_Pincelada(int level, TMonitorProc* monitor, int firstRow, int lastRow, DString& error);
    bool Cierra(TMonitorProc* monitor, DString& error);

    // Reports, after Cierra. They append.
    void Guarda_Stats_Cabecera(DString& text) const;
    void Guarda_Stats(int level, DString& text) const;

    TCapasPolilineasMain layers;  // Crea gives large ids smaller ones; features with own styles add sublayers
    double nominalScale = 0;      // metres per pixel
    int internationalId = 0, seriesId = 0;
    int overflowedLevel = -1;  // after Cierra failed: a cell of this level was too full
    // not owned; in the program's code page; a builder also has places
    TIndiceGeoCodesMPVF* addressIndex = nullptr;
    TRedesMapa* networks = nullptr;  // the caller's, whose segment ids are the ids of the roads here
    int codepage = 0;                // of the file's texts; 0: the program's, in which all are handed in
    DString layersName;              // maps of a series that name the same layers share them
    const TPolilineaCoords* border = nullptr;
    bool dropLanes = false, dropHeights = false;
    TMapStats* stats = nullptr;  // gets the bytes of each section

private:
    using CellRange = TLevelVectorialFastCreator::CellRange;
    struct LevelBytes {
        std::vector<std::pair<long long, int>> packed;  // place and size of the first cells in `bands_`
        long long written = 0;
    };

    TDatosF2 Prepared(const TPolilineaCoords& feature, const TCapaPolilineas& layer, int id,
                      const TDatosExtraAnyade& extra) const;
    DString InMapPage(DString text) const;
    bool PackCells(size_t level, size_t first, size_t end, TMonitorProc* monitor, DString& error,
                   const std::function<void(const std::string&)>& take);
    bool ReduceCapas14bits();
    int FreeLayerId();                                           // -1: none is left
    TCapaPolilineas* LayerFor(const TPolilineaCoords& feature);  // null: there are too many
    TCapaPolilineas* SearchOrCreateSubLayer(TCapaPolilineas& layer, const TAttrLines& own);
    bool Shows(size_t level, const TCjtoPolilineasCoords& source, const TPolilineaCoords& feature,
               const TCapaPolilineas& layer) const;
    void Anyade(const TPolilineaCoords& feature, const TDatosF2& prepared, TLevelVectorialFastCreator& level,
                const CellRange& cells) const;

    void WriteHeader(TFicheroZKV& file) const;
    void WriteAddressIndex(TFicheroZKV& file) const;
    bool WriteSections(TFicheroZKV& file, TMonitorProc* monitor, DString& error);
    bool WriteNetworks(TFicheroZKV& file, TMonitorProc* monitor, DString& error) const;
    bool Guarda_Celdas(TFicheroZKV& file, size_t level, TMonitorProc* monitor, DString& error);

    TStringNomFitx target_;
    TParamsCreateVect params_;
    TProyeccion projection_;
    TRectCoord rect_;
    TRectIGd projectedRect_;
    std::vector<TLevelVectorialFastCreator> levels_;
    std::vector<LevelBytes> levelBytes_;
    TStringNomFitxDel bandsName_;
    TFicheroZKV bands_;

    std::unordered_map<int, TCapaPolilineas*> bySourceId_;
    // by their mother's id and their style
    std::map<std::pair<int, std::string>, TCapaPolilineas*> styleLayers_;
    std::vector<bool> usedIds_;
    int triedIds_ = 0;
};
