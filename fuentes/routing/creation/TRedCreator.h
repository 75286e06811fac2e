#pragma once
#include <set>

#include "base/DString.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "routing/creation/RoadPieces.h"
#include "routing/network/TRedMapa.h"

class TCapaPolilineas;
class TIndiceGeoCodesMPVFCreator;
class TMapa;
class TMapaVectorial;
class TMonitorProc;

// The turn rules and signposts of a network whose nodes have been written (Manoeuvres.cpp).
//
// A manoeuvre is the segment id that one comes from, a node, and the segment id that one goes into. Nothing
// happens when the node lacks either road.
class TRedCreatorBase {
public:
    virtual ~TRedCreatorBase() = default;

    void Anyade_Maniobra_Prohibida(int from, int node, int to);
    void Anyade_Maniobra_Obligada(int from, int node, int to);  // several of them allow several
    void Anyade_Maniobra_Prioritaria(int from, int node, int to);
    void Anyade_Info_Carriles_Nodo(int from, int node, int to);
    void Anyade_Bifurcacion_MultiLane(int from, int node, int first, int second);
    void Anyade_Bifurcacion_SalidaAutopista(int from, int node, int ahead, int exit);
    void Anyade_Info_Signpost_Nodo(int from, int node, int to, const DString& text);  // one road is enough
    void Anyade_LaneInfo_Nodo(int from, int node, int to, const DString& text);
    void Anula_Giros_V(int node, std::span<const float> headings);  // forbids turns of 130° and more

    static int IdTramo_to_IdVec2(const RoadPieces& pieces, int segment);  // its first piece; -1: none
    // Whether a line belongs in the fast network, by its layer or else its class. The sets may be null.
    static bool UsarEndRedSimplificada(int roadClass, const TPolilineaCoords& line,
                                       const std::set<int>* layers, const std::set<int>* classes);

    int mapVersion = 0;  // of the fast map that it is made for

protected:
    std::vector<TDataCeldaNodos> cells_;

private:
    struct Manoeuvre;
    Manoeuvre Find(int from, int node, int to);
};

// Makes the road network of a map from the lines of its routing layers (docs/routing.md).
//
// Set it up, and run it once, on any thread, while nobody changes the map. A creator for one kind of source
// overrides the hooks. Pieces stand in the order of their lines.
class TRedCreator : public TRedCreatorBase {
public:
    static constexpr int kAllLevels = -1, kUsualCellNodes = 1000;
    // "This map has no roads: none of its..."
    static constexpr LanguageText kNoRoads = TIdiomaDefGPS::DudazUZI(24275);

    struct Options {
        int level = kAllLevels;         // only lines of that level; above 0 the network is simplified
        double tolerance = 0.5;         // metres within which ends are one
        bool useIntersections = false;  // lines are also joined at inner vertices
        int maxNodes = kUsualCellNodes;
        bool createTMC = false;
    };

    // False with an empty text: cancelled. After a failure the network is empty.
    bool Crea_InformacionRed(TMapa& map, TRedMapa& network, TMonitorProc& monitor, const Options& options,
                             DString& error);

    int firstSegment = 0;  // is added to a line's place in the map, or with `useLineIds` to its id
    bool useLineIds = false;
    TRectCoord area;                      // when filled: only the lines that touch it
    const TRedMapa* reference = nullptr;  // the detailed network, whose border nodes the fast one gets too
    int compression = TRedMapa::kBitPacked;

    // The address index. Without a builder of the caller's, the map gets a new index when a level is given.
    TIndiceGeoCodesMPVFCreator* indexBuilder = nullptr;
    TStringNomFitx indexFolder;
    int indexVersion = 0, mapCodepage = 0;
    std::vector<TMapa*> poiMaps;
    bool poisByLayer = false;

protected:
    virtual void Rellena_Vector_TCarretera3(TMapaVectorial& map, RoadPieces& pieces, TMonitorProc& monitor,
                                            const Options& options);
    // The pieces of one line on a routing layer.
    void AddPieces(const TPolilineaCoords& line, const TCapaPolilineas& layer, int segment,
                   const Options& options, RoadPieces& pieces) const;
    static bool IsRoad(const TPolilineaCoords& line);  // by its kind
    // by their places
    virtual LineEnds MakeEnds(RoadPieces& pieces, TMonitorProc& monitor, const Options& options);
    virtual void Calcula_Extremos_Frontera(LineEnds&, RoadPieces&, TMonitorProc&) {}  // marks border ends
    virtual bool Lee_Extras_TMC(TRedMapa& network, TMapa& map, TMonitorProc& monitor, RoadPieces& pieces);
    // In these two the ends of the pieces are the nodes.
    virtual void Trata_Maniobras_Prohibidas(RoadPieces&, TMonitorProc&) {}
    virtual void Trata_Signpost_Info(RoadPieces&, TMonitorProc&) {}
    virtual void Lee_Arbol_Administrativo(TMapaVectorial& map, TIndiceGeoCodesMPVFCreator& builder);
    virtual void Lee_Info_Geocodes(TMapaVectorial& map, RoadPieces& pieces,
                                   TIndiceGeoCodesMPVFCreator& builder, TMonitorProc& monitor);

private:
    void Run(TMapa& map, TRedMapa& network, TMonitorProc& monitor, const Options& options);
    void CreateAddressIndex(TMapaVectorial& map, TRedMapa& network, RoadPieces& pieces, TMonitorProc& monitor,
                            int level);
};
