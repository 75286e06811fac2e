#pragma once
#include "mapimport/TMapImport.h"
#include "mapimport/teleatlas/TInfoCarrilesVia.h"
#include "mapimport/teleatlas/TTablaSimplific.h"

// The job of a ".ta_creator" file: a TeleAtlas delivery of shapefiles and tables.
class TMapImportTeleatlas : public TMapImport {
public:
    TMapImportTeleatlas(const TStringNomFitx& file, TMonitorProc& monitor)
        : TMapImport(file, JOB_TeleAtlas, monitor) {}

    // What the making of the network finds out for the cells.
    std::vector<uint8_t> speedLimits;  // km/h, by segment
    TInfoCarrilesMap lanes;
    TTablaSimplific simplific;

private:
    // RoadFiles.cpp
    void PrepareSourceFolders() override;
    void SimplifyShp(const TStringNomFitx& source, const TStringNomFitx& target, const DString& name);
    void Fusiona_Campos_FRC_TOW();
    // TMapImportTeleatlas.cpp
    void PrepareWorkFiles() override;
    void Crea_Mapa_PI(TCjtoPolilineasCoords& places) override;
    void Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) override;
    void Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) override;
    std::unique_ptr<TRedCreator> GetNetworkCreator() override;
    std::unique_ptr<TIndiceGeoCodesMPVFCreator> SetCreatorIndex(unsigned flags, TRedMapa& network) override;
    void LoadMainRoads(TCjtoPolilineasCoords& roads) override;
    void StartDrawing(SourceReader& source) override;
    bool PrepareForCells(SourceReader& source, TPolilineaCoords& feature, int record,
                         TDatosExtraAnyade& extra) override;
    TTablaTeleAtlasVarno LayersOfPlaces();

    bool drawingRoads_ = false;
};

// Values of the columns FOW and FEATTYP of a road element.
enum FormOfWay : int {
    FOW_Motorway = 1,
    FOW_Roundabout = 4,
    FOW_ParkingPlace = 6,
    FOW_ParkingGarage,
    FOW_SlipRoad = 10,
    FOW_ParkingEntrance = 12,
    FOW_PedestrianZone = 14,
    FOW_Walkway,
    FOW_ForAuthorities = 20,
};
inline constexpr int kFerryElement = 4130;
