#pragma once
#include <unordered_map>

#include "geo/positions/TRectCoord.h"
#include "routing/network/TPseudoRed.h"
#include "routing/network/TRedesMapa.h"

class TCjtoCharts;
class TMapa;

// The road networks of the open maps as one graph, for one thread at a time.
//
// Each job has its own, so none waits for another. It is made, or refreshed, where the list of maps may be
// read: on the main thread, or in a slow job that it waits for. All else happens inside a Use, on any thread;
// closing one of the maps then makes Check throw.
//
// Maps of one series are joined at their border nodes. A joined id has the map's international id above
// kNodeBits; negative ones are those of TPseudoRed.
class TRedMapaRedes {
public:
    // Keeps the networks and the cells that were read, until the outermost one ends.
    class Use {
    public:
        explicit Use(TRedMapaRedes& networks);
        ~Use();
        Use(const Use&) = delete;

    private:
        TRedMapaRedes& networks_;
    };

    struct OpenMap {
        std::shared_ptr<NetworkGate> gate;
        TRectCoord extent;
        TRedesMapa* networks = nullptr;  // while in use
    };

    // A cell in use, with what the search has noted on it.
    struct TUsadosCelda {
        HeldNodes data;
        TRedMapa* network = nullptr;
        int firstId = 0;              // the joined id of its first node
        std::vector<float> cheapest;  // for each entry: the lowest cost at which the search got through it
        std::vector<bool> closed;     // for each node: the search is done with it
    };

    // What the turn instructions know of a way out of a node.
    struct Way {
        float heading = 0;
        float farHeading = 0;  // to where it has got after some metres more
        DString name;
        int lineType = 0;  // as the road types of Polish-format maps: 1 a motorway, 6 a street
    };

    explicit TRedMapaRedes(TCjtoCharts& maps);

    // ---- The maps ----
    void Refresh();
    const std::vector<OpenMap>& OpenMaps() const { return open_; }  // front first
    // Opens a map of the index that may have roads there; null: there is none. The main thread does it.
    TRedesMapa* OpenMapAt(const TPuntoCoord& point, const TMonitorProc* monitor);
    void Check() const;
    void DescargaCeldas();
    static long long MemoriaUsada();

    // ---- Choosing networks ----
    void InitPreCalc(bool fast, TRedMapa& start, TRedMapa& end, const TMonitorProc* monitor = nullptr);
    bool InitPreDetallar(int fingerprint);  // that of the network where a route began; false: it isn't open
    TRedMapa& StartNetwork() const { return *start_; }
    TRedMapa& EndNetwork() const { return *end_; }
    static bool CanJoin(const TRedMapa& a, const TRedMapa& b);

    // ---- Nodes ----
    static int SetMaskNodos(int node, const TRedMapa& network) {  // its joined id
        return node < 0 || network.idInternacional < kFirstMapId
                   ? node
                   : node | network.idInternacional << kNodeBits;
    }
    int GetNodo3(int id, TNodoMapa3& view);  // the number of its entries
    TPointIG GetNodoCoordsI(int id);
    TPuntoCoord GetNodoCoords(int id) { return PlaceAt(GetNodoCoordsI(id)); }
    int vecinos_nodeEx(const TNodoMapa3& view, int i) {  // kNoNode: it leads nowhere
        return view.entries[i].otherMap ? AcrossBorder(view)
                                        : SetMaskNodos(view.entries[i].node, *view.network);
    }
    int NeighbourOf(const TNodoMapa3& view, int i) {  // also of a junction
        return view.id == TPseudoRed::kJunction ? view.entries[i].node : vecinos_nodeEx(view, i);
    }
    int EntryTo(const TNodoMapa3& view, int id, int segment);  // by that line if there is one; -1: none
    TUsadosCelda& CellOf(int id) {                             // of a real node
        const bool same = lastCell_ && unsigned(id - lastCell_->firstId) < lastCell_->data->places.size();
        return same ? *lastCell_ : *(lastCell_ = &FindCell(id));
    }
    void Reset_Usados();

    // ---- Roads ----
    bool Shape(const TNodoMapa3& view, int i, TPolilineaCoords& line);  // false: the line is just straight
    Way vecinos_rumbo_nom(const TNodoMapa3& view, int i);
    DString vecinos_signpost(const TNodoMapa3& view, int i);
    // all: also against a one-way street
    void GetAlternativasNodo(int id, TAlternativasRuta& ways, bool all);

    // ---- Pseudo nodes ----
    // Gives the joined ids of start and end; one that is kNoNode lies at its point.
    void Crea_PseudoRed(int& start, const TCarretPunt& startPoint, int& end, const TCarretPunt& endPoint);
    int CreaPseudoNodoPJ(int first, int excluded, int last);  // the junction around `first`
    TPseudoRed pseudo;

private:
    static constexpr int kFirstMapId = 2, kMapIds = 64;

    struct Member {
        TRedMapa* network = nullptr;
        bool sought = false;
        std::vector<TUsadosCelda*> cells;
    };

    void Join(TRedMapa& network);
    void Forget();
    static OpenMap Describe(TMapa& map);
    TRedesMapa* Open(const std::function<TMapa*()>& open, const TMonitorProc* monitor);
    Member& MaskRedNodo(int id);
    TUsadosCelda& FindCell(int id);
    TRedMapa* CargaMapa_idInternacional(int id);
    int AcrossBorder(const TNodoMapa3& view);
    void AnyadeNodoPj(int id, std::vector<int>& members, int excluded);

    TCjtoCharts& maps_;
    std::vector<OpenMap> open_;
    int uses_ = 0;
    bool fast_ = false;
    TRedMapa *start_ = nullptr, *end_ = nullptr;
    const TMonitorProc* monitor_ = nullptr;
    std::array<Member, kMapIds> members_;  // by international id; 0: a network without one
    std::deque<TUsadosCelda> cells_;
    TUsadosCelda* lastCell_ = nullptr;
};

// Of a line, from its start to where it is after so many metres. What it does on the way there doesn't count.
double StraightHeading(const TPolilineaCoords& line, float metres);
