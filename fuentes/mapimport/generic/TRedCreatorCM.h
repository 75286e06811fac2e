#pragma once
#include <deque>

#include "mapimport/SourceNetworkCreator.h"
#include "mapimport/TTablaTeleAtlasVarno.h"

class TMapImportCM;

// Makes the detailed network of a ".creator" job. Its turn bans are a map or table of their own, which names
// roads by their ids.
class TRedCreatorCM : public SourceNetworkCreator {
public:
    explicit TRedCreatorCM(TMapImportCM& job);

protected:
    virtual void NoteRoad(const TPolilineaCoords& line, int segment);  // for the bans
    void Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces, TMonitorProc& monitor,
                                    const Options& options) override;
    void Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) override;
    void Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces, TIndiceGeoCodesMPVFCreator& index,
                           TMonitorProc& monitor) override;

private:
    void Ban(RoadPieces& pieces, long long fromId, long long toId);
    void ReadPlainBans(const DString& name, RoadPieces& pieces, TMonitorProc& monitor);
    void ReadLinkedBans(const std::vector<DString>& own, const std::vector<DString>& linked,
                        RoadPieces& pieces, TMonitorProc& monitor);

    TMapImportCM& source_;
    TTablaTeleAtlasVarno segments_;           // by the ids of their lines
    std::deque<TPolilineaCoords> withCodes_;  // the lines that have traffic codes
};

// The same for an MP file, whose bans name three nodes.
class TRedCreatorMP : public TRedCreatorCM {
public:
    using TRedCreatorCM::TRedCreatorCM;

private:
    void NoteRoad(const TPolilineaCoords& line, int segment) override;
    void Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) override;

    TTablaTeleAtlasVarno roads_;  // by their first and last node
};
