#pragma once
#include "mapimport/SourceReader.h"
#include "mapimport/TMapImport.h"
#include "routing/creation/TRedCreator.h"

// What the makers of a job's detailed network share. They read the roads from the source one by one and keep
// only their pieces, whose segment ids are the roads' records.
class SourceNetworkCreator : public TRedCreator {
public:
    explicit SourceNetworkCreator(TMapImport& job) : job_(job), layers_(job.layerDefinition.ById()) {}

protected:
    // The routing layer of a line that will be drawn; null: it is no road.
    const TCapaPolilineas* RoadLayer(const TPolilineaCoords& line) const;
    bool Open(SourceTable& table, const char* name) const;  // in the working folder; false: there is none
    void OpenRequired(SourceTable& table, const char* name) const;

    static TCarretera3* PieceOf(RoadPieces& pieces, int segment);  // null: none
    // The node where two roads meet, the end of the first one before its start; kNoNode: they don't.
    static int Get_Vectors_Intersec(RoadPieces& pieces, int from, int to);
    // Gives each road the place of its codes in the network's table, whose first entry means "none".
    static void StoreTrafficCodes(TRedMapa& network, RoadPieces& pieces,
                                  const std::map<int, std::vector<std::string>>& codesOfSegments);
    const char* SignpostSeparator() const;  // between the destinations of a sign

    TMapImport& job_;

private:
    const std::unordered_map<int, TCapaPolilineas*> layers_;
};
