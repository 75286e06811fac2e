#pragma once
#include "mapimport/SourceNetworkCreator.h"
#include "mapimport/teleatlas/TMapImportTeleatlas.h"

// Makes the detailed network of a TeleAtlas delivery, with its turn rules, signposts, lanes, traffic codes
// and addresses. Road elements meet at the junctions that they name. Side tables that aren't there add
// nothing.
class TRedCreator_Teleatlas : public SourceNetworkCreator {
public:
    explicit TRedCreator_Teleatlas(TMapImportTeleatlas& job) : SourceNetworkCreator(job), source_(job) {}

private:
    // The segments of a way through a junction; -1: none.
    struct Path {
        int entry = -1, middle = -1, exit = -1;
    };
    using Paths = std::unordered_map<long long, Path>;  // by the ids of what they belong to
    using VisitTurn = std::function<void(int row, const Path& path, int node)>;

    // TRedCreator_Teleatlas.cpp
    void Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces, TMonitorProc& monitor,
                                    const Options&) override;
    void FuncAnyadir_vec2(TPolilineaCoords& line, SourceTable& table, int row, RoadPieces& pieces);
    LineEnds MakeEnds(RoadPieces& pieces, TMonitorProc& monitor, const Options&) override;
    void Calcula_Extremos_Frontera(LineEnds& ends, RoadPieces& pieces, TMonitorProc&) override;
    bool Lee_Extras_TMC(TRedMapa& network, TMapa&, TMonitorProc& monitor, RoadPieces& pieces) override;
    void Anyade_Velocidades_Maximas(RoadPieces& pieces, TMonitorProc& monitor);
    // visit(row, segment), for the rows whose ID is a road's
    void ForEachRoadRow(SourceTable& table, TMonitorProc& monitor,
                        const std::function<void(int, int)>& visit) const;
    // Manoeuvres.cpp
    Paths ReadPaths(SourceTable& table, TMonitorProc& monitor) const;
    void ForEachTurn(SourceTable& table, const Paths& paths, RoadPieces& pieces, TMonitorProc& monitor,
                     const VisitTurn& visit) const;
    void Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) override;
    void Trata_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor) override;
    void Anyade_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor);
    DString Get_Signpost_Info(SourceTable& texts, std::vector<int> rows) const;
    void Anyade_Lane_Info(TMonitorProc& monitor);
    void Anyade_Relaciones_Carriles(RoadPieces& pieces, TMonitorProc& monitor);
    // Addresses.cpp
    // left and right, by element; -1: none
    using SideAreas = std::unordered_map<long long, std::array<long long, 2>>;
    SideAreas LeeTA(TIndiceGeoCodesMPVFCreator& index, TMonitorProc& monitor) const;
    void Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces, TIndiceGeoCodesMPVFCreator& index,
                           TMonitorProc& monitor) override;

    TMapImportTeleatlas& source_;
    TTablaTeleAtlasVarno segments_;                    // by the ids of road elements
    std::vector<std::array<long long, 2>> junctions_;  // of each segment: the ids at its start and end
    std::unordered_map<int, int> firstOfJoined_;       // the segment of each of `simplific`'s roads
};
