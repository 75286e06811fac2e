#pragma once
#include "mapimport/TMapImport.h"

// The job of an ".nq_creator" file: a Navteq delivery of shapefiles and tables.
class TMapImportNavteq : public TMapImport {
public:
    TMapImportNavteq(const TStringNomFitx& file, TMonitorProc& monitor)
        : TMapImport(file, JOB_Navteq, monitor) {}

private:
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

    bool Repeats(const TPolilineaCoords& feature);  // the one before it: a further record gives another name

    enum class Drawing { Streets, Railways, Others } drawing_ = Drawing::Others;
    int lastId_ = 0;
};
