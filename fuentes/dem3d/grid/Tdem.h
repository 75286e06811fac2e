#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "elements/TElementoGPS.h"
#include "geo/datums/DatumShift.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TRectCoord.h"
#include "geo/positions/TRectCoordf.h"
#include "geo/projections/TProyeccion.h"

class FormerHeights;
class TBlockerCeldaCelda;
class TDibIGformat;
class TFiltroDibDem;
class TMapa;
class TPolilineaCoords;
class TRasterUndo;
class TVisorVarnoGPSFormat;

// How a height between nodes is found.
enum EAlgoritmoAlt : int {
    ALT_Bilinear = 0,
    ALT_Triangles = 1,  // the cell is split from its first corner to the opposite one
    ALT_OtherTriangles = 2,
    ALT_HigherTriangles = 3,
    ALT_Node = 4,  // no interpolation
};

// How many neighbours make a normal.
enum ENormalMode : int { NORMAL_Four = 0, NORMAL_Six = 1, NORMAL_Eight = 3 };

// An elevation grid: heights in metres at the nodes of a regular lattice.
//
// The lattice lies in the grid's own projection and datum ("projected" below); coordinates handed in and out
// are on the internal datum. Heights are in memory, or paged (read tile by tile), or absent after a reading
// of the header alone. A hole is a node without data: see IsHole.
//
// Any thread may ask for heights while nobody changes the grid. `level`: the detail that is wanted, in
// metres; 0 or less is the finest. A query without `status` waits for its tile. One with it never waits:
// `status` is above 0 while the tile is still being read, and the answer is then a coarser height or kNotYet.
class Tdem : public TElementoGPS {
public:
    static constexpr int kHole = -9999, kLowestHeight = -9998, kNotYet = -32767;

    // `map` is to show it; without one it makes its own when needed.
    explicit Tdem(TElementoGPS* parent = nullptr, TMapa* map = nullptr);
    ~Tdem() override;
    void Reset();

    // ---- Reading (gridfiles/). Options: "/nobits" the header alone, "/nofilter" no map image ----
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
               const char* options) override;
    bool LeeSinAlturas(const TStringNomFitx& file, DString& error);
    bool BitsLoaded() override { return heights_ || raster_; }
    bool InMemory() const { return heights_ != nullptr; }
    bool OpenBits(DString& error, TMonitorProc* monitor, const char* options) override;
    void CloseBits() override;
    // A header set or an ASCII grid. True with `needsProjection`: only `plane` is known, call again with a
    // projection and a datum.
    bool Importa_DEM(const TStringNomFitx& file, bool& needsProjection, DString& error,
                     const TProyeccion* given, const int* givenDatum, TMonitorProc* monitor);
    bool IsInDegrees() const;  // by the numbers of `plane` alone
    bool Importa_DEM_TXT_Arcview(const TStringNomFitx& file, bool& needsProjection, DString& error,
                                 const TProyeccion* given, const int* givenDatum, TMonitorProc* monitor);

    // ---- Writing (gridfiles/). A failure leaves the files as they were ----
    // By extension: "hdr", "vdem" (it is paged afterwards), "dem9", "txt".
    bool GravateComo(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    bool Grava_DEM(DString& error, TMonitorProc* monitor);  // the raw heights alone, into its own file
    void Guarda_como_VDEM();                                // beside its own file
    // The ".prj" that a header set lacks, as other programs understand it.
    static bool SaveProjectionBeside(const TStringNomFitx& header, const TProyeccion& projection, int datum,
                                     DString& error);
    // A VDEM file with this grid's lattice, whose rows come from elsewhere, in order. `readRow` false: stop.
    using RowSource = std::function<bool(int row, std::span<int16_t> heights)>;
    bool Guarda_RasterDEM_vdem(const TStringNomFitx& target, const RowSource& readRow, const char* options,
                               DString& error, TMonitorProc* monitor) const;
    bool Guarda_Cabecera_Binario(TFicheroZKV& file) const;  // for the map index
    bool Lee_Cabecera_Binario(TFicheroZKV& file);

    // ---- Geometry ----
    vector2D GridPosition(const vector2D& projected) const {
        return {(projected.x - plane.left) / cellWidth, (FirstRowY() - projected.y) / cellHeight};
    }
    vector2D NodePlace(double column, double row) const {
        return {plane.left + column * cellWidth, FirstRowY() - row * cellHeight};
    }
    bool ToProjected(const TPuntoCoord& point, vector2D& projected) const;
    bool ToCoord(const vector2D& projected, TPuntoCoord& point) const;
    void Obten_coord_gradilla(const vector2D& projected, float& column, float& row) const;
    void Obten_Proy(int column, int row, vector2D& projected) const { projected = NodePlace(column, row); }
    void Obten_Proy(int column, int row, vector3D& projected) const;  // z: its height
    bool Obten_Coord(int column, int row, TPuntoCoord& point) const;
    // altitude -1 for a level below 0
    bool Obten_Punto(int column, int row, TPuntoCoord& point, int level) const;
    bool Retorna_Params_Gradilla(const TRectCoordi& rect, int& firstColumn, int& columnEnd, int& firstRow,
                                 int& rowEnd, bool clamp) const;
    // `withMargin`: up to a cell outside. A node that is still being read counts as one with data.
    bool Punto_Pertenece(const TPuntoCoord& point, bool withMargin, bool excludeHoles,
                         int* status = nullptr) const;
    bool Proy_Pertenece(const vector2D& projected, bool withMargin, bool excludeHoles,
                        int* status = nullptr) const;
    void Get_Extension_Proy(TRectIGd& rect) const { rect = plane; }
    double Escala() const;  // nodes per metre
    long long Tamanyo_Memoria() const { return paged_ ? 0 : 1LL * bytesPerSample * columns * rows; }
    void Calcula_Proyeccion();  // all that follows from `plane`, the projection and the datum

    // ---- Heights (Heights.cpp) ----
    bool IsHole(float height) const { return !(height >= kLowestHeight) || height == float(noData); }
    // As it is stored, holes too; beyond the border that of the border. 0 without heights.
    float Obten_Altura(int column, int row, int level = 0, int* status = nullptr,
                       TBlockerCeldaCelda* memo = nullptr, TMonitorProc* monitor = nullptr) const;
    // For a picture of a place among holes: between the nodes with data on both sides, else `unknown`.
    float HeightAcrossHole(const vector2D& projected, float unknown) const;
    // `unknown` among holes, and more than a cell outside.
    float Calcula_Altura_Proy(const vector2D& projected, EAlgoritmoAlt algorithm, float unknown,
                              int level = 0, int* status = nullptr, TBlockerCeldaCelda* memo = nullptr,
                              TMonitorProc* monitor = nullptr) const;
    float Calcula_Altura_Punto(const TPuntoCoord& point, EAlgoritmoAlt algorithm, float unknown,
                               int* status = nullptr, TMonitorProc* monitor = nullptr) const;
    void ReadRow(int row, int firstColumn, std::span<float> out) const;  // holes are NaN
    // Whole metres; Hole for holes and for floats beyond 9999.
    void ReadRow(int row, int firstColumn, std::span<int16_t> out) const;
    template <class Height>  // either of them; holes are kHole
    void ReadHeights(int row, int firstColumn, std::span<Height> out) const {
        ReadRow(row, firstColumn, out);
        if constexpr (std::is_same_v<Height, float>)
            for (float& height : out)
                if (std::isnan(height)) height = kHole;
    }
    bool Set_Altura(int column, int row, double height);  // false: not in memory, or outside
    void Verifica_Alturas_MaxMin();                       // finds `lowest` and `highest`, of a grid in memory
    bool Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const;

    // ---- Normals and lines on the ground (Draping.cpp). `spacing`: metres ----
    // The distances are between the samples, in projected units; 0 or less: those of the nodes.
    vector3D Obten_Normal(int column, int row, const TProyeccion& view, double xDistance, double yDistance,
                          ENormalMode mode, int fixedStep) const;
    // These append points from the start on, without the end. `aboveLine`: none lies below the straight line.
    void Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line, double spacing,
                     bool aboveLine) const;
    void Apoya_Linea_Proy(const vector3D& from, const vector3D& to, TPolilineaCoords& line, bool geographic,
                          double spacing, bool aboveLine) const;
    void Apoya_Polilinea(TPolilineaCoords& line, EAlgoritmoAlt algorithm) const;  // uncovered points stay

    // ---- Editing (Editing.cpp). The caller marks it as changed, but for filled holes ----
    // Fills holes, and nodes below `threshold`, from their row and column. `rect` null: everywhere.
    bool Elimina_Agujeros_de_3DR(TMonitorProc* monitor, double threshold, DString& error,
                                 const TRectCoordi* rect, FormerHeights* former = nullptr);
    void PutBack(const FormerHeights& former);
    void ManchaPincel(const TRectCoord& brush, double height, TRasterUndo* undo);  // the ellipse inside it
    void Efectua_Offset(const vector3D& offset);                                   // metres east and north
    void MoveTo(const TRectIGd& place);                                            // which `plane` was before
    // `budget`: the most nodes, 0 or less: no limit.
    bool Exporta_subDEM(const TRectCoordi& rect, Tdem& target, int budget, TMonitorProc* monitor,
                        DString& error) const;
    bool Create_Vacio(const TProyeccion& wanted, double xMin, double yMin, double xMax, double yMax,
                      double width,
                      double height);  // all heights 0
    // A 16-bit lattice without heights, in the projection and datum of `model`.
    void SetLattice(const Tdem& model, const vector2D& firstNode, int columnCount, int rowCount, double width,
                    double height);
    bool Crea_new_mem(DString& error);  // its heights, not set
    template <class Height>             // the type of its samples
    std::span<Height> RowInMemory(int row) {
        return {reinterpret_cast<Height*>(heights_.get()) + int64_t{row} * columns, size_t(columns)};
    }
    void HeightsChanged();  // the map image shows them anew

    // ---- As a map (MapImage.cpp) ----
    TMapa* Map() const { return map_; }  // may be null
    void CreaChartDem(bool rebuild, TMonitorProc* monitor);
    void Crea_Chart_Calibrado(TMapa& map) const;
    void CancelaFiltros();
    using Covers = std::function<bool(const TPuntoCoord&)>;
    void Pinta_Vect(IDCcoord& idc,
                    const Covers& another) const;  // its outline, but where it meets another one
    // a pixel for each node; null: cancelled
    std::unique_ptr<TDibIGformat> Exporta_a_BMP(TMonitorProc* monitor);

    // ---- As an element ----
    bool operator<(const Tdem& other) const { return nombre.Strcmp(other.nombre) < 0; }
    bool operator==(const Tdem& other) const { return nombre.View() == other.nombre.View(); }
    bool IsFile() const override { return true; }
    void Cambia_Datums_Todo(int from, int to) override;
    bool Incre_Extremos(TRectCoord& rect) override;
    bool Incre_Extremos2(TRectCoordProy& rect) override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;

    int columns = 0, rows = 0;
    int bytesPerSample = 0;                // 2: whole metres, 4: floats
    double cellWidth = 0, cellHeight = 0;  // projected units; the height is negative when rows run northwards
    TProyeccion projection;
    int datum = -1;
    TRectIGd plane;                 // through the corner nodes, projected
    TRectCoord extent;              // around them, in degrees
    float meanCell = kUnknownCell;  // metres
    double noData = kHole;
    int lowest = kHole, highest = kHole;
    int columnOffset = 0, rowOffset = 0;  // added to the place of each node that is read from memory

private:
    static constexpr float kUnknownCell = 5000;
    enum class Samples { Unstated, Signed, Unsigned, Float };  // as a header names them
    class HeldTile;

    double FirstRowY() const { return cellHeight > 0 ? plane.top : plane.bottom; }
    void PlaceFirstNode(const vector2D& node);
    void PlaceCorners(const vector2D& firstNode, const vector2D& lastNode);  // the cells follow
    // Header sets and ASCII grids are shared with other programs, which know some projections otherwise.
    void ReadAsOthersDo();
    bool PlaceForOthers(Tdem& told, DString& error) const;
    float NodeInMemory(int column, int row) const;
    float PagedNode(int column, int row, int level, int* status, TBlockerCeldaCelda* memo,
                    TMonitorProc* monitor) const;
    void Crea_vdem_hdr();

    bool Lee2(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool withHeights);
    bool Verifica_Headers(DString& error) const;
    bool Lee_HDR(DString& error);
    bool Lee_HDR(TFicheroZKV& file, DString& error, bool withWorldFile);
    bool ReadHeaderKey(const DString& key, const char* value, vector2D& corner, bool& fromLastRow,
                       DString& error);
    bool ReadHeaderTexts(const DString& header, const DString& projectionText, DString& error);
    void Lee_BLW(vector2D& firstNode, bool& fromLastRow);
    bool Lee_PRJ(DString& error);
    void Lee_Extras();
    bool Lee_Alturas(DString& error, TMonitorProc* monitor);
    bool TakeSamples(std::shared_ptr<char[]> raw, DString& error);
    bool Lee_Comprimido_TAR_GZ(DString& error);
    bool Busca_Archivos_DEM() const;
    bool Lee_VDEM(const TStringNomFitx& file, DString& error, bool withHeights, TMonitorProc* monitor);
    bool Lee_DEM_Rimini(DString& error);
    bool Lee_DEM_PlugIn(DString& error, bool withHeights, TMonitorProc* monitor);
    bool ReadAsciiHeader(TFicheroZKV& file, DString& error);
    bool ReadAsciiHeights(TFicheroZKV& file, DString& error, TMonitorProc* monitor);
    bool TakeHeightsAs(const TOffsetsProyeccion& stated, DString& error);
    bool BecomeFloats(size_t count, bool unsignedSamples, DString& error);

    // `packed`: for 16-bit heights whose holes are Hole.
    DString Grava_HDR(bool packed, const Tdem& lattice) const;
    DString Grava_PRJ() const;
    bool SaveHeaderSet(const TStringNomFitx& target, DString& error, TMonitorProc* monitor);
    bool WriteRawHeights(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) const;
    bool Grava_VDEM(const TStringNomFitx& target, const char* options, DString& error, TMonitorProc* monitor);
    void Guarda_Calibracion_vdem(TVisorVarnoGPSFormat& writer) const;
    bool Grava_DEM9(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) const;
    bool Grava_TXT_Punts(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) const;

    bool littleEndian_ = false;  // of its file and its tiles; in memory all is in the machine's order
    Samples samples_ = Samples::Unstated;
    bool paged_ = false;
    DatumShift toOwnDatum_{-1, -1}, fromOwnDatum_{-1, -1};
    TMapa* map_;
    std::unique_ptr<TMapa> ownMap_;
    std::unique_ptr<TFiltroDibDem> filter_;
    std::shared_ptr<char[]> heights_;
    std::unique_ptr<TDibIGformat> raster_;        // of a paged grid
    std::unique_ptr<TDibIGformat> memoryRaster_;  // `heights_` as cells, for the map image
    mutable std::unique_ptr<TBlockerCeldaCelda> lastTile_;
    mutable std::atomic_flag lastTileInUse_;
};
