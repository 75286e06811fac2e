#pragma once
#include "mapimport/SourceNetworkCreator.h"
#include "mapimport/TTablaTeleAtlasVarno.h"
#include "mapimport/navteq/StreetRules.h"

// Makes the detailed network of a Navteq delivery, with its turn bans, signposts, traffic codes and
// addresses. Streets meet where their ends lie together on the same level.
class TRedCreator_Navteq : public SourceNetworkCreator {
public:
    using SourceNetworkCreator::SourceNetworkCreator;

private:
    struct Street {
        bool divided = false;
        std::array<float, 2> leaving{};  // the headings away from its start and its end, in radians
    };

    // TRedCreator_Navteq.cpp
    void Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces, TMonitorProc& monitor,
                                    const Options& options) override;
    void FuncAnyadir_Street_NQ(const NavteqStreet& street, RoadPieces& pieces, const Options& options);
    void ReadLevels(RoadPieces& pieces, TMonitorProc& monitor);
    void Calcula_Extremos_Frontera(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor) override;
    bool Lee_Extras_TMC(TRedMapa& network, TMapa&, TMonitorProc& monitor, RoadPieces& pieces) override;
    void Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces, TIndiceGeoCodesMPVFCreator& index,
                           TMonitorProc& monitor) override;
    int SegmentOf(SourceTable& table, int row, const char* column) const {
        return links_.Teleatlas64_a_Varno32(table.Number(row, column));
    }
    // Manoeuvres.cpp
    void Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) override;
    void BanTurnsAcrossDividers(RoadPieces& pieces, TMonitorProc& monitor);
    void BanTurnsAcrossDivider(const TCarretera3& arriving, std::span<const TCarretera3* const> atItsEnd);
    void Trata_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor) override;
    DString Get_Signpost_Info(SourceTable& signs, int first, int end) const;

    TTablaTeleAtlasVarno links_;   // segments by LINK_ID
    std::vector<Street> streets_;  // by segment
    std::optional<NavteqConditions> conditions_;
};
