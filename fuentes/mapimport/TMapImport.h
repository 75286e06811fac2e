#pragma once
#include <memory>

#include "mapimport/JobSettings.h"
#include "mapimport/TMapStats.h"
#include "polylines/layers/TCapasPolilineasMain.h"

class SourceReader;
class TCjtoPolilineasCoords;
class TIndiceGeoCodesMPVFCreator;
class TMapa;
class TMapaVectorialFastCreator;
class TPolilineaCoords;
class TRedCreator;
class TRedesMapa;
class TRedMapa;
struct TDatosExtraAnyade;

TCjtoPolilineasCoords& FeaturesOf(TMapa& map);  // of a map that is being filled

// One job of the map factory: turns road data into a fast vector map with networks and address index
// (docs/making-maps.md).
//
// Each kind of source has a class derived from this one. A job runs once, on a worker, while the main thread
// waits; its steps fail as JobWork.h says. The map takes its name only when it is whole.
class TMapImport : public JobSettings {
public:
    // ---- Job files of all kinds (Dispatch.cpp) ----
    // `close`: the program is to end afterwards. Unless `mayDelete`, a job that has FoldersAtRisk is refused.
    static bool MapImport(const TStringNomFitx& jobFile, TMonitorProc& monitor, DString& error, bool& close,
                          bool mayDelete = false);
    static FileNames FoldersAtRisk(const TStringNomFitx& jobFile);  // of all jobs of a batch
    static bool MakesRoadMaps(const TStringNomFitx& jobFile);

    TMapImport(const TStringNomFitx& file, JobBit vendor, TMonitorProc& monitor);
    virtual ~TMapImport();
    void GenerateMap(bool mayDelete);  // Pipeline.cpp

    // ---- The working files (SourceMaps.cpp) ----
    TStringNomFitx WorkFile(const DString& name, const char* extension) const;
    void Crea_Archivo_IMP(const TStringNomFitx& impFile, const TStringNomFitx& mapFile) const;
    TStringNomFitx Calibrated(const DString& name) const;  // writes the IMP of that source; -> that file
    static void Copy_File(const TStringNomFitx& from, const TStringNomFitx& to);

    // ---- What differs by source while it is drawn ----
    static constexpr int kNoSpeedLimit = 1;  // km/h; 0 would show the speed for routing
    virtual void StartDrawing(SourceReader&) {}
    // Gives the feature its layer and what else its cells are to know. False: it isn't drawn.
    virtual bool PrepareForCells(SourceReader&, TPolilineaCoords&, int /*record*/, TDatosExtraAnyade&) {
        return true;
    }

    bool IsMainRoad(const TPolilineaCoords& road) const;

    TMonitorProc& monitor;
    TStringNomFitx outputFolder, workFolder, networkFile;  // the last is an IMP; empty: the map has no roads
    TCapasPolilineasMain layerDefinition;

protected:
    // ---- What else differs by source ----
    virtual void PrepareSourceFolders() {}  // before their files are joined
    virtual void PrepareWorkFiles() {}      // afterwards
    virtual void Crea_Mapa_PI(TCjtoPolilineasCoords& places) = 0;
    virtual void Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) = 0;
    virtual void Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) = 0;
    virtual std::unique_ptr<TRedCreator> GetNetworkCreator() = 0;
    virtual std::unique_ptr<TIndiceGeoCodesMPVFCreator> SetCreatorIndex(unsigned flags,
                                                                        TRedMapa& network) = 0;
    virtual bool CutsAtIntersections(bool fastNetwork) const { return fastNetwork; }
    virtual void LoadMainRoads(TCjtoPolilineasCoords& roads) = 0;  // those of the fast network

    // ---- For those (SourceMaps.cpp, FastNetwork.cpp) ----
    using Filter = std::function<bool(SourceReader&, TPolilineaCoords&, int record)>;
    // appends
    void Load(const TStringNomFitx& calibration, TCjtoPolilineasCoords& target, const Filter& keeps);
    void AddOuterBorder(const char* name, TCjtoPolilineasCoords& borders, const Filter& isSea);
    void Anyade_Fronteras_SubZona(const DString& name, TCjtoPolilineasCoords& borders, int layer,
                                  const Filter& keeps);  // layer -1: its own
    void Save_Mapa_Debug(TCjtoPolilineasCoords& features, const char* step);
    static void Elimina_IDs_repetidas(TCjtoPolilineasCoords& roads);

    FileNames preparedFolders;  // that hold the sources
    TRectCoord dataExtent;      // when filled: the zone of a job that gives none

private:
    struct Maps;

    // Preparation.cpp
    void DownloadFiles();
    void Prepara_Lista_Carpetas();
    void CopiaArchivosConfiguracion();
    void UpgradeExternalFiles();
    void Descomprime_Archivos_GZ();
    void JoinFiles();
    void Unifica_Todos_Archivos(const DString& names, bool auxiliary);
    void DeleteSources() const;
    // SourceMaps.cpp
    TStringNomFitx LayersFile() const;
    void Anyade_POI_Credito(TCjtoPolilineasCoords& places) const;
    // FastNetwork.cpp
    void CreateSimplifiedNetwork(TMapa& roads, TRedesMapa& networks, TMapStats& stats);
    void Simplifica_Red(TCjtoPolilineasCoords& roads, TMapStats& stats);
    void Simplifica_Red_Capas(TCjtoPolilineasCoords& roads, TMapStats& stats);
    // Pipeline.cpp
    void PrepareSources(TMapStats& stats);
    void CheckSources();
    TStringNomFitx IconFile() const;
    void CreateNetworks(Maps& maps);
    void CreateDetailedNetwork(Maps& maps);
    TRectCoord Zone(Maps& maps) const;
    void StartMap(TMapaVectorialFastCreator& writer, Maps& maps, const TStringNomFitx& file,
                  TParamsCreateVect& levels);
    void WriteMap(Maps& maps, const TStringNomFitx& file, DString& report);
    void WriteReports(const TStringNomFitx& mapFile, DString report);

    TMapStats stats_{"Map", true};
    std::unique_ptr<TPolilineaCoords> outline_;
};
