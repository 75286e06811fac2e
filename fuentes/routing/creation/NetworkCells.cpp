// Ends and pieces become the nodes and links of cells.
#include "files/Warning_VarnoGPS.h"
#include "routing/DebugFolder.h"
#include "routing/creation/CreationSteps.h"
#include "routing/network/CellCoding.h"
#include "routing/network/TRedMapa.h"
#include "waypoints/TBalizas.h"

namespace {

using Cell = TDataCeldaNodos;

// Halves the ends again and again, across the longer side of their rectangle.
class Division {
public:
    // Does the whole division, and needs at least one end. maxNodes holds only if the network has
    // more than twice as many ends: with 1000 and 1800 ends, the limit is kMostNodes.
    Division(const LineEnds& ends, int maxNodes, TMonitorProc& monitor)
        : order(ends.size()),
          ends_(ends),
          most_(2 * int64_t{maxNodes} < std::ssize(ends) ? maxNodes : Cell::kMostNodes),
          step_(monitor, "Step 8b2. ....", ends.size()) {
        for (size_t i = 0; i < ends.size(); i++) order[i] = {ends[i].exactPosition, int(i)};
        const vector2D first = DegreesOf(ends[0].exactPosition);
        Divide_Celdas(order, Around(order, IndexBox::Around(first.x, first.y)), true);
    }

    struct End {
        TPointIG place;
        int index;
    };
    // After the division, a place in this list is the new number of a node. The spans of
    // Divide_Celdas point into it, so it must not be resized.
    std::vector<End> order;
    std::vector<Cell> cells;

private:
    static IndexBox Around(std::span<const End> some, const IndexBox& least) {
        std::vector<TPointIG> places;
        for (const End& end : some) places.push_back(end.place);
        return RectAround(places, least);
    }

    // The links are counted from above: one for each piece, and one for each border crossing. A
    // piece with both ends here is listed twice, so the sort that finds the duplicates is left for
    // when the plain count is too high.
    bool Fits(std::span<const End> some) const {
        if (std::ssize(some) > std::min(most_, Cell::kMostNodes)) return false;
        std::vector<int> pieces;
        size_t borders = 0;
        for (const End& end : some) {
            pieces.insert(pieces.end(), ends_[end.index].pieces.begin(), ends_[end.index].pieces.end());
            borders += ends_[end.index].international;
        }
        if (pieces.size() + borders <= Cell::kMostLinks) return true;
        std::ranges::sort(pieces);
        return std::unique(pieces.begin(), pieces.end()) - pieces.begin() + borders <= Cell::kMostLinks;
    }

    // The low half is done first, so the cells come out in order of firstNode, as Find and
    // Crea_RedDefinitiva need them.
    void Divide_Celdas(std::span<End> some, const IndexBox& rect, bool first) {
        const bool byLatitude = first || rect.maxY - rect.minY > rect.maxX - rect.minX;
        // The other coordinate and the index break ties, so ends at the same place still have a
        // definite order.
        const auto key = [&](const End& end) {
            return byLatitude ? std::tuple(end.place.y, end.place.x, end.index)
                              : std::tuple(end.place.x, end.place.y, end.index);
        };
        if (Fits(some)) {
            std::ranges::sort(some, {}, key);
            Cell& cell = cells.emplace_back();
            cell.rect = Around(some, rect);
            // The offset of the span within `order`, which is the number that its first end will
            // get.
            cell.firstNode = int(some.data() - order.data());
            for (size_t i = 0; i < some.size(); i++) step_.Next();
            return;
        }
        // Ten ends split into 4 and 6. Two would give 0, and the least of 1 keeps the low half
        // from being empty, which would repeat the same division forever.
        const size_t half = std::max<size_t>((some.size() - 1) / 2, 1);
        std::ranges::nth_element(some, some.begin() + half, {}, key);
        // nth_element only separates the halves, so the last of the low one has to be looked for.
        // Latitudes 40.0 and 40.2 on either side put the shared edge at 40.1.
        const vector2D border =
            (DegreesOf(std::ranges::max(some.first(half), {}, key).place) + DegreesOf(some[half].place)) / 2;
        IndexBox low = rect, high = rect;
        byLatitude ? low.maxY = high.minY = border.y : low.maxX = high.minX = border.x;
        Divide_Celdas(some.first(half), low, false);
        Divide_Celdas(some.subspan(half), high, false);
    }

    const LineEnds& ends_;
    const int most_;
    CreationStep step_;
};

class CellWriter {
public:
    CellWriter(Cell& cell, int number, const RoadPieces& pieces, TBalizas& troubles)
        : cell_(cell), number_(number), pieces_(pieces), troubles_(troubles) {}

    // The number comes from the nodes already in the cell, so nodes must be added in ascending
    // order without gaps. Entries follow the order of end.pieces, with the crossing last; BanTurns
    // depends on that.
    void AddNode(const TExtremoLinea& end, bool onBorder) {
        const int node = cell_.firstNode + cell_.NodeCount();
        for (const int i : end.pieces) {
            const TCarretera3& piece = pieces_[i];
            cell_.entries.push_back({piece.Nodo_Contrario(node), LinkOf(piece, end), piece.SentidoOk(node)});
        }
        // Borrows the class of the first road, so the caller must make sure that there is one.
        if (onBorder) {
            TCarretera2 crossing = pieces_[end.pieces[0]];
            crossing.segment = 0, crossing.length = 0, crossing.pj = 0, crossing.tmc = 0;
            cell_.entries.push_back({0, LinkOf(crossing, end), true, true});
        }
        cell_.places.push_back(end.exactPosition);
        // Pushed once the entries are complete, and before BanTurns, which asks the cell for them.
        cell_.firstEntry.push_back(uint32_t(cell_.entries.size()));
        BanTurns(end, node);
    }

private:
    // The index is 0 where the piece starts here and 1 where it ends here. A ban closes the turn
    // from this piece to those with the banned id, not the way back.
    void BanTurns(const TExtremoLinea& end, int node) {
        const std::span<TVecinoCarrEx> entries = cell_.Entries(node - cell_.firstNode);
        for (int from = 0; from < std::ssize(end.pieces); from++) {
            const TCarretera3& piece = pieces_[end.pieces[from]];
            for (const int banned : piece.bannedTurns[piece.start != node])
                for (size_t to = 0; banned && to < end.pieces.size(); to++)
                    if (pieces_[end.pieces[to]].restrictionId == banned)
                        entries[to].SetTurnFrom(from, TURN_Forbidden);
        }
    }

    // Equal links are stored once.
    uint16_t LinkOf(const TCarretera2& piece, const TExtremoLinea& end) {
        TUnion2 link;
        link.speed = std::max<int>(piece.speed, 1), link.category = piece.category,
        link.segment = piece.segment;
        link.levelUp = piece.levelUp, link.toll = piece.toll, link.pj = piece.pj,
        link.layerCategory = piece.layerClass;
        link.tmc = piece.tmc ? TmcIndex(piece.tmc, end) : 0;
        link.SetDistance(piece.length);
        // The link is compared by all its 64 bits, so TUnion2 must stay that size. A piece with
        // both ends in the cell gives the same bits twice and so shares one link. The size before
        // the push is the new index.
        const auto [known, isNew] = links_.try_emplace(std::bit_cast<uint64_t>(link), cell_.links.size());
        if (isNew) cell_.links.push_back(link);
        return known->second;
    }

    // Index 0 means no code, so the table starts with a 0 and real codes from 1: the first code
    // gets 1, and gets it again when it returns. Once the table is full, a new code is reported
    // and its link goes without one.
    int TmcIndex(int code, const TExtremoLinea& end) {
        constexpr int kWarning = 30001;
        if (cell_.tmc.empty()) cell_.tmc = {0};
        const int index = int(std::ranges::find(cell_.tmc, code) - cell_.tmc.begin());
        if (index == Cell::kMostTmcCodes) {
            Warning_VarnoGPS(kWarning,
                             DString().Dsprintf("Problema TMC: faltan bits!! x: %f y: %f celda: %d",
                                                end.position.x, end.position.y, number_),
                             1);
            TBaliza& trouble = troubles_.Anyade();
            trouble.SetSubString(TBaliza::Name, "TMC KO");
            trouble.Coord = PlaceAt(end.exactPosition);
            return 0;
        }
        if (index == std::ssize(cell_.tmc)) cell_.tmc.push_back(code);
        return index;
    }

    Cell& cell_;
    const int number_;
    const RoadPieces& pieces_;
    TBalizas& troubles_;
    std::unordered_map<uint64_t, uint16_t> links_;
};

void AddToDebugFile(const TBalizas& troubles) {
    const TStringNomFitx file = DebugFile("TMC256.wpt", true);
    TBalizas all;
    DString ignored;
    // What the file already holds is read first, because the whole file is written again.
    if (TFitxUtils::Verifica_Existencia_Archivo(file)) all.Lee(file, ignored);
    all.Anyade(troubles);
    all.GravateComo(file, ignored);
}

}  // namespace

// If the division puts ends 2, 0 and 1 in that order, `numbers` is 1, 2, 0, and a piece from 0 to
// 2 now runs from 1 to 0. The pieces keep their places, so the lists within the ends stay valid.
std::vector<Cell> Separa_Por_Celdas(LineEnds& ends, RoadPieces& pieces, int maxNodes, TMonitorProc& monitor) {
    Division division(ends, maxNodes, monitor);
    LineEnds ordered;
    ordered.reserve(ends.size());
    std::vector<int> numbers(ends.size());
    for (const Division::End& end : division.order) {
        numbers[end.index] = int(ordered.size());
        ordered.push_back(std::move(ends[end.index]));
    }
    ends = std::move(ordered);
    for (TCarretera3& piece : pieces) piece.start = numbers[piece.start], piece.end = numbers[piece.end];
    return std::move(division.cells);
}

void Crea_RedDefinitiva(TRedMapa& network, std::vector<Cell>& cells, const LineEnds& ends,
                        const RoadPieces& pieces, TMonitorProc& monitor) {
    CreationStep step(monitor, "Step 9: Saving the joints. (", ends.size());
    TBalizas troubles;
    for (size_t i = 0; i < cells.size(); i++) {
        CellWriter writer(cells[i], int(i), pieces, troubles);
        // A cell knows only its first node; the next cell, or the end of the list, tells where it
        // stops.
        const int end = i + 1 < cells.size() ? cells[i + 1].firstNode : int(ends.size());
        for (int node = cells[i].firstNode; node < end; node++, step.Next()) {
            // AddNode reads the first road of a border node, hence the test for pieces.
            const bool onBorder = ends[node].international && !ends[node].pieces.empty() &&
                                  network.version >= TRedMapa::WithBorderNodes;
            if (onBorder) network.AnyadeNodoInternacionalVacio(node, ends[node].position);
            writer.AddNode(ends[node], onBorder);
        }
    }
    if (troubles.Numero()) AddToDebugFile(troubles);
}
