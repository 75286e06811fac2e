#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/DString.h"
#include "files/io/ByteReader.h"
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIGd.h"

class TDibIG;

// One cell of a fast vector map: the features inside a small rectangle, on a grid of 12 bits.
//
// Its bytes are described in docs/fast-vector-maps.md. A cell knows its layers only by their ids, and is
// filled once; after that any number of threads may read it. Positions are in the map's projected units.

struct GridPoint {
    uint16_t x = 0, y = 0;
    bool operator==(const GridPoint&) const = default;
};

struct GridBox {
    uint16_t minX = 0, minY = 0, maxX = 0, maxY = 0;
};

// What all cells of a level have in common.
struct CellFormat {
    enum Mode : int { Unframed = 0, Zipped = 1, Plain = 2 };
    // The versions, by what each one brought.
    enum Version : int {
        Oldest = 9,
        WithSpeeds,
        WithPackedPoints,
        WithPackedHeaders,
        WithBuildings,
        WithBitHead,
        WithLanes,
        Newest = WithLanes
    };
    int mode = Zipped;
    int version = Newest;
    int bits = 12;  // of a coordinate; -12: only the middle half of the grid is the cell
};

// A line, point or polygon of a cell. Polygons have one ring; see TDibVect::IsCutEdge.
struct TPolilineaFast {
    enum Kind : uint8_t { Line = 0, Point = 1, Polygon = 3 };
    enum NameMode : uint8_t { Nameless = 0, SameName = 1, NextName = 2 };
    static constexpr int kNoId = 0xFFFFFF, kMostPoints = 2047, kMostLayers = 1 << 14, kKmhPerSpeed = 5;

    uint16_t TipoCapa = 0, NumPunts = 0;
    uint8_t Tipo = Line, LabelPos = Nameless;
    uint8_t Speed = 0, NumCarriles = 0;
    bool SentidoDirecto = false, SentidoInverso = false, MarcaExtra = false, EsTunel = false;
    int8_t H1 = 0, H2 = 0;  // the storeys of its ends: bridges above 0
    int IdPoly = kNoId;

    int firstPoint = 0;
    int nameOffset = -1, firstLane = -1, building = -1;  // in the cell's lists; -1: none
    GridBox box;

    bool IsPoint() const { return NumPunts == 1; }
    bool IsPolygon() const { return Tipo == Polygon && !IsPoint(); }
    bool IsLine() const { return Tipo != Polygon && !IsPoint(); }
    int OneWay() const { return SentidoInverso ? -1 : SentidoDirecto; }
};

struct CellBuilding {
    enum RoofType : uint8_t { FlatRoof = 0, SlopingRoof = 1 };  // sloping: from its first two corners of four

    uint16_t top = 0, base = 0;  // centimetres
    uint16_t colour = 0;         // 5-6-5
    uint16_t landmark = 0;       // not 0: the feature is named after the file of a 3D object
    uint8_t roofType = FlatRoof;
    uint8_t texelCount = 0;                // one for each corner, or none
    int firstTexel = 0, firstHeight = -1;  // in the cell's lists; -1: all corners are at the top
};

struct NearestFeature {
    int feature = -1, segment = 0;
    double cost = 0;  // the distance, with a grid step for each degree of a wrong heading
    vector2D place;
};

class TDibVect {
public:
    static constexpr int kLowestGrid = 2, kHighestGrid = 4093;
    static constexpr int kLongestFraming = 256, kLongestBody = 1 << 24;
    enum Border : int { South = 1, North = 2, East = 4, West = 8 };
    enum NamePart : int { Name, Phone, Description, Url };
    using LayerTest = std::function<bool(int layerId)>;

    // ---- Bytes (CellReader.cpp, CellWriter.cpp) ----
    // The length of the cell that begins so; 0: the format doesn't tell, -1: damaged.
    static int StoredSize(ByteReader start, const CellFormat& format);
    bool Lee(ByteReader in, const CellFormat& format);  // into a new cell; false: damaged
    // Appends. Only lines of layers that `routes` keep id, direction and speed. False: the cell is too full.
    bool Guarda(std::string& out, const CellFormat& format, const LayerTest& routes, DString& error) const;

    // ---- Filling ----
    void SetBitsCodif(int levelBits);
    GridPoint ToGrid(const vector2D& p) const;
    void Add(TPolilineaFast feature, std::span<const GridPoint> shape, std::string_view name);
    void CreateBackgroundPoliLine(int layerId);  // a polygon over the whole grid

    // ---- Features ----
    std::span<const GridPoint> Points(const TPolilineaFast& f) const {
        return {&points[f.firstPoint], f.NumPunts};
    }
    vector2D Step() const { return vector2D(rect.Ancho(), rect.Alto()) / (gridMax - gridMin); }
    vector2D ToProjected(double x, double y) const;
    vector2D GetPoint(int i) const { return ToProjected(points[i].x, points[i].y); }
    TRectIGd GetRectProy(const TPolilineaFast& f) const;
    std::string_view FullName(const TPolilineaFast& f) const;  // its parts, with "|" between them
    std::string_view NombrePolilinea(const TPolilineaFast& f, NamePart part = Name) const;
    int GetContinuidadesPunto(GridPoint p, int tolerance) const;  // the Borders that it lies on
    int GetContinuidadesPolilinea(const TPolilineaFast& f) const;
    // The edge from point i to the next is no part of the polygon's outline: it runs along the cell's border,
    // or both its ends are stored twice, which marks the way to a hole and the cut through a long polygon.
    bool IsCutEdge(const TPolilineaFast& f, int i) const;
    void GetPolylineFamily(int feature, int& first, int& last) const;  // the lines beside it with its name
    int Busca_Elemento_Capa(int layerId) const;                        // its first feature; -1
    size_t Memory_Used() const;

    // The nearest of the features that `wanted` lets through, when it costs less than `best`. `heading`:
    // degrees, negative for none.
    bool Localiza_Polilinea(const vector2D& p, const std::function<bool(const TPolilineaFast&)>& wanted,
                            double heading, NearestFeature& best) const;
    static double Calc_Diferencia_Rumbos(double heading, double along, int oneWay);  // degrees

    TRectIGd rect;  // corners that floats can hold
    int bits = 12, gridMin = kLowestGrid, gridMax = kHighestGrid;
    std::vector<GridPoint> points;
    std::vector<TPolilineaFast> features;
    std::string names;  // each ended by two zeros
    std::vector<uint16_t> laneWords;
    std::vector<CellBuilding> buildings;
    std::vector<vector2Df> texels;    // places in the texture, as fractions of it from its top left
    std::vector<uint16_t> heights;    // of single corners of buildings, centimetres
    std::shared_ptr<TDibIG> texture;  // null: none
    bool absoluteHeights = false;     // of buildings: above the sea, not the ground

private:
    int lastName_ = -1;
};
