#pragma once
#include "mapimport/TMapImport.h"

// The job of a ".creator" file: shapefiles that templates describe, an MP file, an OpenStreetMap file or a
// list of place names.
class TMapImportCM : public TMapImport {
public:
    TMapImportCM(const TStringNomFitx& file, TMonitorProc& monitor)
        : TMapImport(file, JOB_Generic, monitor) {}

    // Gives a line of the road map its layer and flags. True: it is a main road.
    bool ClassifyRoad(TPolilineaCoords& line) const;

private:
    void PrepareWorkFiles() override;
    void Crea_Mapa_PI(TCjtoPolilineasCoords& places) override;
    void Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) override;
    void Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) override;
    std::unique_ptr<TRedCreator> GetNetworkCreator() override;
    std::unique_ptr<TIndiceGeoCodesMPVFCreator> SetCreatorIndex(unsigned flags, TRedMapa& network) override;
    bool CutsAtIntersections(bool fastNetwork) const override {
        return fastNetwork ? IntermodeRed1 : IntermodeRed0;
    }
    void LoadMainRoads(TCjtoPolilineasCoords& roads) override;

    bool TakePoint(TPolilineaCoords& feature, bool settlements) const;
};
