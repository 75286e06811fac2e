/*
 * Traces contour lines through a grid of heights, for a drawing or as features of a set. Tracer
 * takes the rows one by one and holds just two of them; it makes a vertex wherever a level crosses
 * an edge of the grid and links the vertices inside each cell. Collect then follows the links into
 * lines, still in columns and rows, and TraceContours gives them their projected places on several
 * threads. AddContours turns a drawing of its own into features. The caller's drawing or set is
 * touched only after the last step that can be cancelled.
 */
#include "polylines/convert/Contours.h"

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "settings/TConfig.h"

namespace {

// With an interval of 10, a node at 20 counts as 20.001 and lies just above level 2. Without the
// lift, the crossings on all edges that meet at such a node would fall on one point.
constexpr double kLift = 0.001;  // of all heights, so that no node lies on a level
// Lower than the band of any real height, so the minimum of some bands tells whether there is a
// hole among them.
constexpr int kHole = INT_MIN;
// Keeps a band within an int, and also the difference of two bands, at most 2e9.
constexpr double kMostLevels = 1e9;
// Also keeps the index of a vertex within the int of Vertex::next.
constexpr size_t kMostCrossings = 200'000'000;
constexpr int kWideEvery = 500;  // metres
constexpr double kWidePixels = 3;

void ShowStage(TMonitorProc& monitor, const char* stage) {
    DString text;
    monitor.Process = text.Dsprintf(PtrIdiomaDef->Menu[928], stage);  // "Computing, step %s"
}

// Where a level crosses an edge of the grid is a vertex, shared by the two cells of that edge. Each cell
// links its vertices so that the higher ground is on the same hand: then all lines are chains, and nothing is
// searched.
class Tracer {
public:
    Tracer(const HeightGrid& grid, double interval) : grid_(grid), interval_(interval) {
        for (Row* row : {&above_, &below_}) {
            row->heights.resize(grid.columns);
            row->bands.resize(grid.columns);
            row->edges.resize(grid.columns);
        }
    }

    bool TooMany() const { return tooMany_; }

    // Rows must come in order from 0, because the row of the previous call serves as the upper
    // side of the new cells. The first row has no cells yet, only its own edges.
    void AddRow(int y) {
        std::swap(above_, below_);
        grid_.readRow(y, below_.heights);
        for (int x = 0; x < grid_.columns; x++) {
            const double level = (below_.heights[x] + kLift) / interval_;
            // NaN and infinite heights don't count as too many levels and become holes below. A
            // finite height of 2000 with an interval of 0.000001 would need 2e9 levels, and stops
            // the work.
            tooMany_ |= std::isfinite(below_.heights[x]) && std::abs(level) > kMostLevels;
            below_.bands[x] = std::abs(level) <= kMostLevels ? int(std::floor(level)) : kHole;
        }
        for (int x = 0; x + 1 < grid_.columns; x++) below_.edges[x] = Cross(below_, x, below_, x + 1, y, 0);
        if (y == 0) return;
        // The right edge of a cell is the left one of the next. It is crossed once and carried
        // over, so that both cells link the same vertices.
        Edge left = Cross(above_, 0, below_, 0, y - 1, 1);
        for (int x = 0; x + 1 < grid_.columns && !tooMany_; x++) {
            const Edge right = Cross(above_, x + 1, below_, x + 1, y - 1, 1);
            // Corners go top left, bottom left, bottom right, top right, and the edges start at
            // the left one to match.
            LinkCell({above_.bands[x], below_.bands[x], below_.bands[x + 1], above_.bands[x + 1]},
                     {left, below_.edges[x], right, above_.edges[x]});
            left = right;
        }
    }

    // In columns and rows.
    void Collect(std::vector<TPolilinea9>& lines) {
        // Open lines go first, from the vertices that none leads to. What then still has a link
        // belongs to closed lines, which can start anywhere; in a single pass an open line could
        // be started in its middle and come out in pieces.
        for (const bool closed : {false, true})
            for (int i = 0; i < int(vertices_.size()); i++)
                if (vertices_[i].next >= 0 && (closed || !followsAnother_[i])) Follow(i, lines);
    }

private:
    struct Vertex {
        float x, y;
        int level, next = -1;
    };
    using Edge = int64_t;  // plus a level: the vertex where that crosses it
    struct Row {
        std::vector<float> heights;
        std::vector<int> bands;   // the highest level below each node
        std::vector<Edge> edges;  // to the next node
    };

    Edge Cross(const Row& from, int x0, const Row& to, int x1, int y, int down) {
        const auto [low, high] = std::minmax(from.bands[x0], to.bands[x1]);
        // This 0 is never used as an edge: LinkCell skips cells with a hole, and edges whose ends
        // are on the same side of a level.
        if (low == high || low == kHole) return 0;
        if ((tooMany_ |= vertices_.size() + size_t(high - low) > kMostCrossings)) return 0;
        // With 100 vertices so far and bands 2 and 5, levels 3, 4 and 5 get vertices 100, 101 and
        // 102. The edge is 97, and 97 + 3 = 100. It can be negative.
        const Edge edge = Edge(vertices_.size()) - (low + 1);
        const double start = from.heights[x0] + kLift, rise = double(to.heights[x1]) - from.heights[x0];
        for (int level = low + 1; level <= high; level++) {
            // From 12 to 32 with an interval of 10, level 2 is at (20 - 12.001) / 20, about 0.4 of
            // the way. The rise isn't 0, since the bands differ.
            const double share = (level * interval_ - start) / rise;
            vertices_.push_back({float(x0 + (x1 - x0) * share), float(y + down * share), level});
            followsAnother_.push_back(false);
        }
        return edge;
    }

    // Edge i runs from corner i to the next, around the cell.
    void LinkCell(const std::array<int, 4>& corners, const std::array<Edge, 4>& edges) {
        const auto [low, high] = std::ranges::minmax(corners);
        if (low == kHole || tooMany_) return;
        for (int level = low + 1; level <= high; level++) {
            int waiting = -1;
            for (int i = 0; i < 4; i++) {
                const bool climbs = corners[(i + 1) % 4] >= level;
                if ((corners[i] >= level) == climbs) continue;
                // The first crossing of a pair is put aside and gives -1; the second takes it out
                // again.
                const int vertex = int(edges[i] + level),
                          other = std::exchange(waiting, waiting < 0 ? vertex : -1);
                if (other < 0) continue;
                vertices_[climbs ? vertex : other].next = climbs ? other : vertex;
                followsAnother_[climbs ? other : vertex] = true;
            }
        }
    }

    // A closed line comes back to its first vertex, whose link is gone by then.
    void Follow(int first, std::vector<TPolilinea9>& lines) {
        const double height = vertices_[first].level * interval_;
        points_.clear();
        for (int i = first; i >= 0; i = std::exchange(vertices_[i].next, -1))
            points_.emplace_back(vertices_[i].x, vertices_[i].y, height);
        // Comes after the walk, so the links of a dropped line are used up as well.
        if (TruncInt(height) == 0) return;
        TPolilinea9& line = lines.emplace_back();
        line.vertices = points_;
        line.altura = float(height);
        if (TruncInt(height) % kWideEvery == 0) line.grosor = kWidePixels;
    }

    const HeightGrid& grid_;
    double interval_;
    Row above_, below_;
    std::vector<Vertex> vertices_;
    std::vector<char> followsAnother_;
    std::vector<vector3D> points_;
    bool tooMany_ = false;
};

constexpr size_t kLinesPerRun = 64;

}  // namespace

bool TraceContours(const HeightGrid& grid, double interval, TDibujoVectorial& drawing, DString& error,
                   TMonitorProc& monitor) {
    // Negated so that NaN is refused too.
    if (!(interval > 0)) {
        error = PtrIdiomaDef->Mapas[20603];  // "The interval between contour lines must be above 0."
        return false;
    }
    if (monitor.HayStop()) return false;
    ShowStage(monitor, "1");
    monitor.Start(grid.rows);
    std::vector<TPolilinea9> lines;
    {
        // The block ends the tracer's life, and frees its vertices, before the lines are placed.
        Tracer tracer(grid, interval);
        for (int row = 0; row < grid.rows && grid.columns > 1 && !tracer.TooMany(); row++) {
            tracer.AddRow(row);
            if (!monitor.Incre()) return false;
        }
        if (tracer.TooMany()) {
            // "There would be too many contour lines: choose a larger interval."
            error = PtrIdiomaDef->Mapas[20604];
            return false;
        }
        ShowStage(monitor, "2");
        tracer.Collect(lines);
    }
    const auto place = [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++)
            for (vector3D& p : lines[i].vertices) p = {grid.place(p.x, p.y), p.z};
    };
    if (!ParallelRuns(lines.size(), kLinesPerRun, place, &monitor)) return false;
    std::ranges::move(lines, std::back_inserter(drawing.polylines));
    return true;
}

bool AddContours(const HeightGrid& grid, const TProyeccion& projection, double interval,
                 TCjtoPolilineasCoords& set, DString& error, TMonitorProc& monitor) {
    TDibujoVectorial drawing;
    if (!TraceContours(grid, interval, drawing, error, monitor)) return false;
    std::vector<std::unique_ptr<TPolilineaCoords>> lines(drawing.polylines.size());
    const auto convert = [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) {
            lines[i] = std::make_unique<TPolilineaCoords>();
            // The exchange leaves an empty polyline behind, so each one is freed once converted
            // instead of the whole drawing staying beside the features.
            lines[i]->Importa_Polilinea9(std::exchange(drawing.polylines[i], {}), projection, -1);
            // the layer's
            lines[i]->attr_lines->color = lines[i]->attr_lines->color_relleno = TAttrLines::kNoColour;
            lines[i]->capa_id = LAYER_Contours;
        }
    };
    if (!ParallelRuns(lines.size(), kLinesPerRun, convert, &monitor)) return false;

    // An empty set takes the projection of the grid; one with features keeps its own.
    if (!set.Numero()) set.proyeccion = projection;
    const TColorIG colour = Config->Colores.Color_Linea_Nivel.GetValor();
    if (!set.capas.Busca(LAYER_Contours)) set.capas.Anyade(LAYER_Contours, true, 0, &colour, &colour, 1);
    set.lineas.DropIndex();
    for (std::unique_ptr<TPolilineaCoords>& line : lines) set.Anyade(*line.release());
    set.TeModifique();
    return true;
}
