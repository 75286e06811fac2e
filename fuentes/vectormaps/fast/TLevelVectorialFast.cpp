/*
 * Finds a cell's bytes through a table of 64-bit file positions and unpacks them into the shared
 * cache. RangeOf turns coordinates into columns and rows, and the counting, listing and point
 * queries rest on it. Busca_o_Crea asks the cache first and goes to the file for what is missing,
 * one cell at a time or many in parallel. Lee must succeed before any of this, since it sets the
 * grid's size and the table's place.
 */
#include "vectormaps/fast/TLevelVectorialFast.h"

#include "base/TRegistra.h"
#include "base/threads/Parallel.h"
#include "files/Warning_VarnoGPS.h"
#include "files/io/TFicheroThreaded.h"
#include "vectormaps/fast/MpvfFormat.h"

namespace {

constexpr int kPositionSize = sizeof(int64_t);

}  // namespace

// The cache's keys hold this address, and a later level made at the same one would find these
// cells.
TLevelVectorialFast::~TLevelVectorialFast() { CacheCeldasMPVF().VaciaCapa(*this); }

bool TLevelVectorialFast::Lee(long long position, int fileVersion) {
    if (!file_.Posicionate64(position)) return false;
    double threshold = 0;
    signed char bits = 12;
    file_ >> ncx >> ncy >> threshold;
    if (fileVersion >= mpvf::WithIconFile) file_ >> bits;
    format_.bits = bits;
    scale = float(threshold);
    table_ = file_.PosActual64();
    fileSize_ = file_.FileSize64();
    // The whole table must fit in the file: 100 by 50 cells need 40000 bytes. The INT32_MAX bound
    // keeps ncx * ncy within an int elsewhere.
    return std::min(ncx, ncy) >= 1 &&
           int64_t{ncx} * ncy <= std::min<int64_t>((fileSize_ - table_) / kPositionSize, INT32_MAX);
}

// ---- The grid

auto TLevelVectorialFast::RangeOf(const TRectIGd& box) const -> Range {
    if (!(box.right >= rect.left && box.left <= rect.right && box.top >= rect.bottom &&
          box.bottom <= rect.top))
        return {};
    // Clamping before the cast puts the map's far edge, which works out as ncx, in the last
    // column, and cuts a larger box to the grid.
    const auto column = [&](double x) {
        return int(std::clamp((x - rect.left) / rect.Ancho() * ncx, 0.0, ncx - 1.0));
    };
    const auto row = [&](double y) {
        return int(std::clamp((y - rect.bottom) / rect.Alto() * ncy, 0.0, ncy - 1.0));
    };
    return {column(box.left), column(box.right), row(box.bottom), row(box.top)};
}

long long TLevelVectorialFast::CountCells(const TRectIGd& box) const {
    // An empty Range has -1 as its last column and row, which makes both factors 0.
    const Range r = RangeOf(box);
    return int64_t{r.lastColumn - r.firstColumn + 1} * (r.lastRow - r.firstRow + 1);
}

std::vector<int> TLevelVectorialFast::CellsTouching(const TRectIGd& box) const {
    const Range r = RangeOf(box);
    std::vector<int> cells;
    for (int row = r.firstRow; row <= r.lastRow; row++)
        for (int column = r.firstColumn; column <= r.lastColumn; column++)
            cells.push_back(row * ncx + column);
    return cells;
}

int TLevelVectorialFast::CellAt(const vector2D& p) const {
    const Range r = RangeOf({p, p});
    return r.lastRow < 0 ? -1 : r.firstRow * ncx + r.firstColumn;
}

vector2D TLevelVectorialFast::CentreOf(int cell) const {
    return {rect.left + (cell % ncx + 0.5) * rect.Ancho() / ncx,
            rect.bottom + (cell / ncx + 0.5) * rect.Alto() / ncy};
}

// ---- Its cells

HeldCell TLevelVectorialFast::Busca(int cell) const { return CacheCeldasMPVF().Busca(*this, cell); }

HeldCell TLevelVectorialFast::Busca_o_Crea(int cell) {
    if (cell < 0 || cell >= ncx * ncy) return nullptr;
    if (HeldCell known = Busca(cell)) return known;
    // Two threads may read the same cell at once; both get the one that entered the cache first.
    return CacheCeldasMPVF().Anyade(
        std::make_shared<TCeldaMapaVectFast>(TCeldaMapaVectFast{Lee_Celda_Disk(cell), {}}), *this, cell);
}

std::vector<HeldCell> TLevelVectorialFast::Busca_o_Crea(std::span<const int> cells) {
    std::vector<HeldCell> held;
    std::vector<size_t> missing;
    for (const int cell : cells)
        if (!held.emplace_back(Busca(cell))) missing.push_back(held.size() - 1);
    // held already has its full length, so the workers fill separate slots and nothing moves.
    if (!missing.empty())
        ParallelFor(missing.size(), [&](size_t i) { held[missing[i]] = Busca_o_Crea(cells[missing[i]]); });
    return held;
}

TDibVect TLevelVectorialFast::Lee_Celda_Disk(int cell) {
    std::vector<uint8_t> bytes;
    TDibVect content;
    // Damage gives an empty cell, which Busca_o_Crea caches like any other.
    if (!ReadBytes(cell, bytes) || !content.Lee(ByteReader(bytes), format_))
        return ReportDamage(cell), TDibVect();
    if (!content.buildings.empty()) hasBuildings = true;
    return content;
}

bool TLevelVectorialFast::ReadBytes(int cell, std::vector<uint8_t>& bytes) {
    const TCriticalSectionZKVEntra lock(file_.Lock);
    long long start = 0, next = 0;
    if (damaged_.contains(cell) || !file_.Posicionate64(table_ + int64_t{kPositionSize} * cell)) return false;
    file_ >> start;
    if (cell + 1 < ncx * ncy) file_ >> next;
    if (start <= 0 || start >= fileSize_) return false;
    const long long left = fileSize_ - start;
    const auto read = [&](long long size) {
        bytes.resize(size);
        return file_.LeeBytesPos(start, bytes.data(), size);
    };
    if (!read(std::min<long long>(left, TDibVect::kLongestFraming))) return false;
    const int size = TDibVect::StoredSize(ByteReader(bytes), format_);
    if (size < 0 || size > left) return false;
    // With a StoredSize of 0 the next cell's position sets the limit: start 1000 and next 1600
    // give 600 bytes. When next doesn't lie after start, it is all that is left. Both are capped
    // at kLongestBody.
    return read(
        size ? size
             : std::min<long long>({left, next > start ? next - start : left, TDibVect::kLongestBody}));
}

void TLevelVectorialFast::ReportDamage(int cell) {
    constexpr int kWarningNumber = 100002, kMostWarnings = 9, kMostLogLines = 99;
    static std::atomic<int> reported = 0;
    DString text;
    {
        const TCriticalSectionZKVEntra lock(file_.Lock);
        if (!damaged_.insert(cell).second) return;
        text.Dsprintf("Error reading vmap cell version %d codifiks %d in file %s\n", format_.version,
                      format_.mode, file_.Nombre().c_str());
    }
    // The counter serves all levels of all maps: reports 1 to 9 are warnings, 10 to 99 go to the
    // log, and later ones are silent.
    if (const int count = ++reported; count <= kMostWarnings)
        Warning_VarnoGPS(kWarningNumber, text, 1);
    else if (count <= kMostLogLines)
        RegistraComun(text);
}
