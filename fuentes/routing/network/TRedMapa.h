#pragma once
#include <functional>
#include <map>
#include <mutex>

#include "elements/TElementoGPS.h"
#include "routing/network/RoadShape.h"
#include "routing/network/TNodoMapa3.h"

class TAlternativasRuta;
class TFicheroThreaded;
class TFicheroZKV;
class TMapStats;
class TTablaTMCGlobal;
struct NodeCellFormat;

// One road network of a map: the detailed one with all roads, or the fast one with the main roads.
//
// Only its table of cells is always in memory; their content comes through CacheCeldasRed. Any thread may ask
// for nodes, roads and places, and gets TXErrorRouting when a cell is damaged or a node doesn't exist.
// Reading, filling and emptying belong to its owner, once nobody else uses it (TRedesMapa::Withdraw). Places
// are on the internal datum. Searches measure in squared degrees.
class TRedMapa : public TElementoGPS {
public:
    // The formats of its file, by what each one brought.
    enum Version : int {
        Oldest = 55,
        WithBorderNodes,
        WithSignposts,
        AlwaysPacked,
        WithFineSpeeds,
        Newest = WithFineSpeeds
    };
    static constexpr int kZipped = 1, kBitPacked = 8;  // how cells are stored
    // What GetPolilineaMapa gives.
    enum ShapeMode : int { StretchBetween = 0, WholeRoadAtA = 1, WholeRoadBetween = 2 };

    TRedMapa(bool detailed, TTablaTMCGlobal* tmc, TElementoGPS* parent = nullptr);
    ~TRedMapa() override;

    const bool detailed;
    TTablaTMCGlobal* const tmc;  // its set's; may be null
    int version = Newest;
    bool hasRestrictions = true;  // it knows toll roads
    double tolerance = 4.5e-6;    // degrees within which ends were joined
    int idInternacional = 0, idSerie = 0;
    int codepage = 0;                      // of its stored texts; 0: the program's
    std::vector<TNodoMapaEx> borderNodes;  // by ascending node

    // ---- Nodes and cells (TRedMapa.cpp) ----
    bool EsOk() const { return NodeCount() > 1; }
    int NodeCount() const { return cells_.empty() ? 0 : cells_.back().lastNode + 1; }
    int CellCount() const { return int(cells_.size()); }
    int BuscaCeldaNodo(int node) const;  // -1: none
    int Numero_Nodos_Celda(int cell) const;
    HeldNodes Carga(int cell);
    std::vector<HeldNodes> LoadedCells() const;
    void DescargaCeldas();
    int GetNodo3(int node, TNodoMapa3& view);  // the number of its entries
    TPuntoCoord GetNodoCoords(int node);
    bool GetDataNodoEx(int node, int& map, int& otherNode) const;  // false: it isn't linked
    void SetSpeed(int node, int entry, int code);                  // of that cell's link, until it is closed
    int Fingerprint() const;  // equal for copies of a network, so that a route finds its own again
    long long Memoria_Estimada() const;

    void SetCells(std::vector<TDataCeldaNodos> cells);  // of a new network; they stay in memory
    void AnyadeNodoInternacionalVacio(int node, const vector2Df& position);
    void Vacia() override;
    void Cambia_Datums_Todo(int from, int to) override;

    // ---- Its part of a file (NetworkFile.cpp). Writers throw std::runtime_error ----
    // `lazy`: cells stay in the file, which must stay open.
    bool Lee_Fitx(TFicheroThreaded& file, bool lazy, int datum, TMonitorProc* monitor, DString& error);
    // False: cancelled. `stats` and `monitor` may be null.
    bool Guarda_Fitx(TFicheroZKV& file, int compression, TMapStats* stats, TMonitorProc* monitor);
    bool Guarda_En_Temporal(int compression, TMonitorProc* monitor);  // it is read from there from now on
    bool ReGuarda_NodosEx();                                          // over those in its file
    void GetStatsSaving(DString& text) const;                         // appends

    // ---- Places and roads (NetworkQueries.cpp) ----
    int BuscaCeldaCoords(const TPuntoCoord& point) const;  // -1: none
    // Whether a way out of a node counts; an empty test takes all.
    using RoadTest = std::function<bool(int node, const TVecinoCarrEx& way, const TUnion2& link)>;
    // What is nearer than `distance2`, which it lowers: a node, or else kNoNode and a point on a link. A node
    // that is given is kept when it is very near.
    bool Localiza_Nodo_o_Carretera(const TPuntoCoord& point, double& distance2, bool onlyNodes, int& node,
                                   TCarretPunt& onRoad, const RoadTest& wanted = {});
    // The road with its name and layer. In the modes for a whole road b may be empty.
    bool GetPolilineaMapa(int segment, const TPuntoCoord& a, const TPuntoCoord& b, TPolilineaCoords& line,
                          int mode = StretchBetween);
    // Of the link from a to b; as DistanciaPolyGr.
    bool LocalizaPuntoPolilinea(int segment, const TPuntoCoord& a, const TPuntoCoord& b, const TPuntoCoord& p,
                                double& distance2, float& position, TPuntoCoord& nearest);
    // From the point to the nodes at both ends of its link.
    void SplitLink(const TCarretPunt& at, TPolilineaCoords& back, TPolilineaCoords& ahead);
    void GetAlternativasUnion(const TCarretPunt& at, TAlternativasRuta& ways);
    int Busca_Tramo_entre_Nodos(int a, int b);                                          // -1: none
    bool BuscaVelocidadTramo(int node, int segment, float& speed, int& layerCategory);  // m/s
    bool GetNetCategory(int segment, const TPuntoCoord& point, int& layerCategory);
    bool GetIdTMC(const TPuntoCoord& point, int segment, DString& code);
    DString vecinos_signpost(int node, int entry);  // "": none

    // ---- For who looks into it (NetworkPainting.cpp, NetworkFields.cpp) ----
    void Pinta(IDCcoord& idc);  // the cells in memory
    void Pinta_Maniobras_Tramo(IDCcoord& idc, const TPuntoCoord& a, const TPuntoCoord& b, int segment);
    TElementoGPS* Selecciona_Elemento_Red(const TPuntoCoord& point);  // until the next; null: nothing near
    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Visible_Modificable() override { return true; }
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

protected:
    // What its map knows, from any thread: the line of a link that lies between a and b, or null; and a
    // place on the road nearest to a point, within so many metres.
    virtual HeldRoad Road(int /*segment*/, const TPuntoCoord& /*a*/, const TPuntoCoord& /*b*/) { return {}; }
    virtual bool NearestRoadPlace(const TPuntoCoord&, double /*metres*/, TPuntoCoord& /*place*/) {
        return false;
    }
    virtual void Filled() {}  // it has been read or made, or its datum has changed
    // By segment id, those that the map's lines get in the file that is written; empty: they keep them.
    virtual std::vector<int> SegmentsInFile() const { return {}; }

private:
    friend class NearestSearch;

    struct TCeldaNodos {
        IndexBox rect;  // on the datum of the data
        int lastNode = 0;
        int storedBytes = 0;
        HeldNodes resident;  // null: it is in the file
    };

    void IndexCells();
    HeldNodes OnCurrentDatum(int cell);
    HeldNodes ReadCell(int cell);
    NodeCellFormat Format(int compression) const;
    bool ReadHead(TFicheroThreaded& file, int& cellCount, DString& error);
    bool ReadCellTable(TFicheroThreaded& file, int cellCount);
    void WriteHead(TFicheroZKV& file, int compression) const;
    void WriteBorderNodes(TFicheroZKV& file) const;
    void DropTemporaryFile();

    std::vector<TCeldaNodos> cells_;
    std::vector<int> cellOfPage_;  // of each run of node ids, the cell of its first
    BoxIndex cellIndex_;
    int nodeBytes_ = 0, compression_ = kZipped;
    int dataDatum_ = -1, currentDatum_ = -1;

    TFicheroThreaded* file_ = nullptr;
    std::unique_ptr<TFicheroThreaded> temporaryFile_;
    long long cellTable_ = 0, borderTable_ = 0;

    std::mutex editing_;
    std::map<std::pair<int, int>, int> editedSpeeds_;  // by cell and link
};
