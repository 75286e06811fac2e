#pragma once
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "mapimport/JobWork.h"

class TParamsCreateVect;

enum class SourceFormat { Shapefiles, Polish, Text, OpenStreetMap };

// What a job does or leaves out.
enum JobBit : int {
    JOB_Navteq,
    JOB_TeleAtlas,
    JOB_Generic,
    JOB_DropNeighbourhoods = 6,
    JOB_DetailedNetworkOnly,
    JOB_AllLayersVisible,
    JOB_ReducedEdition,
    JOB_LeftHandTraffic,
    JOB_PoiIndex,
    JOB_TrafficCodes,
    JOB_Subfolders,
    JOB_KeepPreparedSources,
    JOB_AddressIndex,
    JOB_FullStatistics,
    JOB_NoLanes,
    JOB_NoHeights,
    JOB_PostcodeIndex,
    JOB_StreetsInBothAreas,
    JOB_MilesPerHour,
    JOB_DecompressOnly,
    JOB_PoisByCategory,
    JOB_DropRepeatedIds,
    JOB_NotRoutable,
    JOB_SaveDebugMaps,
    JOB_Submunicipalities,
    JOB_CompatibleTables,
    JOB_CloseProgram,
    JOB_DeleteSources,
    JOB_SkipTableCheck,
};

// All that a job file, the "version.ini" beside it and its format's "map.cfg" say (docs/making-maps.md).
//
// Members that are named like a key hold its value. Folders are absolute.
struct JobSettings {
    explicit JobSettings(const TStringNomFitx& file);

    // In this order. They only read.
    void LeeVersionIni();
    void LeeConfigData();
    void LeeMapConfig();

    // Completes `nom_mapa` with the map's options and its running number, so that no map in the folder has
    // it.
    void SetMapName(const TStringNomFitx& folder);
    void SetParams(TParamsCreateVect& levels, int widthMetres, int heightMetres) const;
    bool Has(JobBit bit) const { return bits >> bit & 1; }
    void Set(JobBit bit, bool on = true) { bits |= unsigned{on} << bit; }
    unsigned GetBitMask() const { return bits; }
    int InKmh(int speed) const;  // of a speed in the sources
    int GetCodif() const;
    int CalculaVersionRed() const;
    const char* GetMapExtension() const;
    bool UsesPlugInLayers() const;    // no style file is read
    FileNames FoldersAtRisk() const;  // outside the job's own, in which it would delete something

    const TStringNomFitx jobFile, jobFolder;
    unsigned bits = 0;

    // ---- Folders ----
    TStringNomFitx maps_path, config_path, formatsFolder, numbersFile;
    FileNames sourceFolders, replacedFolders, additionalFolders;
    std::vector<DString> sourceUrls;
    DString urlSource;

    // ---- The map ----
    DString nom_mapa, nombre_fecha, nombre_capas, descripcion, layers, poi_icons = "poi_icons.vbmp",
                                                                       mapDetailedBorder;
    DString OSMVectConfigFile, GarminVectConfigFile, creditText;
    TPuntoCoord creditPlace;  // empty: the map gets no credit point
    int serieId = 0, internationalId = 0, version_mpvf = 17, map_type = 0, codepage = 0, outputCodepage = 0;
    int pinceladas = 1, factorX = 0, factorY = 0, maxItems = 0;
    std::vector<DString> levels;  // "scale,divisor"
    TRectCoord zone;              // not filled: that of the data
    TProyeccion proyeccion;
    TListaCapas capasNoUsar, borderLayers;

    // ---- Its networks and addresses ----
    float DistMinRed = 0.5;
    int IntermodeRed0 = 0, IntermodeRed1 = 1, nodosCeldaRed0 = 1000, nodosCeldaRed1 = 1000;
    TListaCapas capasRed1, funcClassRed1;
    DString Keyboard, NotAddCountryGeocode, addCountryName;

    // ---- Its sources ----
    SourceFormat formatoFuentes = SourceFormat::Shapefiles;
    DString NombresParciales, mapList, mapListAux, mapListPoligons, mapListPoligonsFar, mapListBorders,
        mapListPOIs;
    DString simplifiedMapList, mapListConfigFiles, additionalMapList, networkMap, localityMap,
        roadRestrictionsMap;
    DString administrativeTree, cityCenter, theMap, POIMap, POIMapFormat;

private:
    void ReadSwitches(TDiccionarioZKV& keys);
    void ReadLayerLists(const TDiccionarioZKV& keys);
};

[[noreturn]] void FailMissingKey(const TStringNomFitx& file, const char* key);
