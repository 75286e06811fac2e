// A road network's part of a map file (docs/routing.md).
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/TFicheroThreaded.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/TMapStats.h"
#include "routing/network/CellCoding.h"
#include "routing/network/TRedMapa.h"
#include "routing/network/TTablaTMCGlobal.h"
#include "settings/TConfig.h"

namespace {

// Reads and writes the road network's section of a map file: head with border nodes, traffic
// table, cell table, then the cells themselves. Lee_Fitx checks the head and the table, then
// either decodes all cells at once or keeps the file in file_, from which ReadCell fetches single
// cells later. Guarda_Fitx writes the same order, with the cell table twice, because the positions
// are known only after the cells. Guarda_En_Temporal joins both: it writes the network out and
// reads it back lazily.
constexpr int kBorderNodeBytes = 12, kMostBorderNodes = 10'000'000, kLargestCellBytes = 1 << 24;
constexpr double kFarthestDegrees = 360;

// Returns false so that a check can end in `|| Damaged(error)`.
bool Damaged(DString& error) {
    error = "Error reading routing info";
    return false;
}

// Tested before memory is reserved, so that a damaged count can't ask for more than the file could
// fill: 3 border nodes of 12 bytes need 36 bytes ahead. A negative count would pass, so callers
// rule it out first.
bool CanHold(TFicheroZKV& file, long long count, int size) {
    return count * size <= file.FileSize64() - file.PosActual64();
}

// Cells number their nodes without gaps, so each must begin at `firstNode`. An empty cell has its
// last node one before its first: 99 for a cell beginning at 100. The size limit of 16 MB holds
// before any buffer is made from it.
bool IsPlausible(const TCeldaNodosV9& head, int firstNode) {
    const IndexBox rect = head.Rect();
    return head.firstNode == firstNode && head.lastNode >= firstNode - 1 && head.lastNode <= kNodeMask &&
           head.packedSize >= 0 && head.packedSize <= kLargestCellBytes && rect.Valid() &&
           std::max({-rect.minX, -rect.minY, rect.maxX, rect.maxY}) <= kFarthestDegrees;
}

// Its links follow lines that have got other places.
HeldNodes WithSegments(HeldNodes cell, const std::vector<int>& segments) {
    // Works on a copy, because the cell may be shared with others who need the old numbers. With
    // the list {0, 2, 1} a link on segment 2 is moved to 1; numbers beyond the list stay. An empty
    // list means that nothing moved.
    if (segments.empty()) return cell;
    auto moved = std::make_shared<TDataCeldaNodos>(*cell);
    for (TUnion2& link : moved->links)
        if (link.segment < segments.size()) link.segment = segments[link.segment];
    return moved;
}

// Measures what is written while it lives, as a child of `parent`.
class Measured {
public:
    // With a null parent `stats` stays null and both constructor and destructor do nothing, so
    // callers needn't ask whether statistics are wanted.
    Measured(TMapStats* parent, const char* name, const TFicheroZKV& file)
        : stats(parent ? &parent->Add(name, true) : nullptr), file_(file) {
        if (stats) stats->Start(file);
    }
    ~Measured() {
        if (stats) stats->Stop(file_);
    }

    // Public because inner measurements are added below it, as "Cell" is below "Cells".
    TMapStats* const stats;

private:
    const TFicheroZKV& file_;
};

}  // namespace

// Depends on `version` and `codepage`, so these must be set before. ReadCellTable calls it while
// the node count isn't complete yet, which does no harm as it takes only the record size.
NodeCellFormat TRedMapa::Format(int compression) const {
    return {version, compression == kBitPacked, codepage, NodeCount()};
}

// ---- Reading

bool TRedMapa::Lee_Fitx(TFicheroThreaded& file, bool lazy, int datum, TMonitorProc* monitor, DString& error) {
    Vacia();
    dataDatum_ = datum, currentDatum_ = Config->Coordenadas.Datum;
    int cellCount = 0;
    // Every failure empties the network again, so that no half-read one is left behind.
    if (!ReadHead(file, cellCount, error)) return Vacia(), false;
    // Takes the traffic table if the network has no `tmc` to fill. The table must be read all the
    // same, since the cell table comes right behind it.
    TTablaTMCGlobal unwanted;
    if ((version >= WithSignposts && detailed && !(tmc ? *tmc : unwanted).Lee_Fitx(file, lazy)) ||
        !ReadCellTable(file, cellCount))
        return Vacia(), Damaged(error);
    // ReadCell needs this even when all cells are read now. When lazy it stays set, and the file
    // must then stay open as long as cells may be asked for.
    file_ = &file;
    if (!lazy) {
        // Reading the cells moves the position; it is put back afterwards so that the caller goes
        // on behind the network.
        const long long end = file.PosActual64();
        try {
            for (int cell = 0; cell < cellCount; cell++) {
                // A stop by the user returns false without an error text, unlike damage.
                if (TMonitorProc::HayStop(monitor)) return Vacia(), false;
                cells_[cell].resident = ReadCell(cell);
            }
        } catch (const TXErrorRouting&) {
            return Vacia(), Damaged(error);
        }
        file.Posicionate64(end);
        file_ = nullptr;
    }
    IndexCells();
    Filled();
    return true;
}

// The order and width of the fields must match WriteHead. Leaves the file behind the border nodes.
bool TRedMapa::ReadHead(TFicheroThreaded& file, int& cellCount, DString& error) {
    unsigned char stored, unusedByte;
    int nodeCount, unused, borderCount = 0, borderSize = kBorderNodeBytes;
    file >> stored;
    if (stored < Oldest) return Fail(error, PtrIdiomaDef->Mapas[230]);  // "...road network is too old"
    if (stored > Newest) return Damaged(error);
    version = stored;
    file >> nodeCount >> nodeBytes_ >> cellCount >> unusedByte >> tolerance >> unused >> compression_;
    if (version >= WithBorderNodes) file >> borderCount >> borderSize;
    // A negative count is taken as none.
    borderCount = std::max(borderCount, 0);
    if (borderSize != kBorderNodeBytes || !CanHold(file, borderCount, borderSize)) return Damaged(error);
    borderTable_ = file.PosActual64();
    // At most ten million are kept. The jump at the end uses the full count, so the rest is passed
    // over and the traffic table is still found.
    borderNodes.resize(std::min(borderCount, kMostBorderNodes));
    for (TNodoMapaEx& border : borderNodes) file >> border.node >> border.idInternacional >> border.otherNode;
    // Stable, so that several records of one node keep the order of the file.
    std::ranges::stable_sort(borderNodes, {}, &TNodoMapaEx::node);
    return file.Posicionate64(borderTable_ + int64_t{borderCount} * borderSize) || Damaged(error);
}

// Leaves the file behind the cells.
bool TRedMapa::ReadCellTable(TFicheroThreaded& file, int cellCount) {
    // The record length depends on the format; what a shorter record lacks keeps the defaults of
    // TCeldaNodosV9.
    const int size = Format(compression_).Get_sizeof_celda();
    if (cellCount < 1 || !CanHold(file, cellCount, size)) return false;
    cellTable_ = file.PosActual64();
    cells_.reserve(cellCount);
    long long bytes = 0;
    for (int cell = 0; cell < cellCount; cell++) {
        TCeldaNodosV9 head;
        // NodeCount() has to cover the cells pushed so far, so that each record must begin where
        // the previous one ended.
        if (!file.LeeTokenBin(&head, size) || !IsPlausible(head, NodeCount())) return false;
        cells_.push_back({head.Rect(), head.lastNode, head.packedSize, nullptr});
        // Added up to step over all cells in one go without reading them.
        bytes += head.StoredBytes();
    }
    return CanHold(file, bytes, 1) && file.Skip(bytes);
}

// Reads the record again, since cells_ keeps neither position nor offsets, and checks it against
// what was read at opening. The first node follows from the last: 119 with 20 nodes gives 100. Any
// mismatch throws TXErrorRouting.
HeldNodes TRedMapa::ReadCell(int cell) {
    const NodeCellFormat format = Format(compression_);
    const int size = format.Get_sizeof_celda();
    TCeldaNodosV9 head;
    std::vector<uint8_t> bytes;
    {
        // Held only while the file is read; decoding works on the copied bytes and needn't block
        // other readers.
        const TCriticalSectionZKVEntra lock(file_->Lock);
        if (!file_->LeeBytesPos(cellTable_ + int64_t{cell} * size, &head, size) ||
            head.lastNode != cells_[cell].lastNode ||
            !IsPlausible(head, head.lastNode - Numero_Nodos_Celda(cell) + 1))
            throw TXErrorRouting();
        bytes.resize(head.StoredBytes());
        if (head.position < 0 || head.position > file_->FileSize64() ||
            !file_->LeeBytesPos(head.position, bytes.data(), std::ssize(bytes)))
            throw TXErrorRouting();
    }
    auto data = std::make_shared<TDataCeldaNodos>();
    if (!DecodeCell(head, ByteReader(bytes), format, *data)) throw TXErrorRouting();
    return data;
}

// ---- Writing

void TRedMapa::WriteBorderNodes(TFicheroZKV& file) const {
    for (const TNodoMapaEx& border : borderNodes)
        file << border.node << border.idInternacional << border.otherNode;
}

// The single types matter, as they fix how many bytes are written: ReadHead expects the same
// widths.
void TRedMapa::WriteHead(TFicheroZKV& file, int compression) const {
    constexpr char kConstant = 2;
    file << char(version) << NodeCount() << nodeBytes_ << CellCount() << kConstant << tolerance << 0
         << compression;
    if (version < WithBorderNodes) return;
    file << int(borderNodes.size()) << kBorderNodeBytes;
    WriteBorderNodes(file);
}

bool TRedMapa::Guarda_Fitx(TFicheroZKV& file, int compression, TMapStats* stats, TMonitorProc* monitor) {
    // Must come before Format and WriteHead, so that head, record size and cells agree on the
    // packing.
    if (version >= AlwaysPacked) compression = kBitPacked;
    const NodeCellFormat format = Format(compression);
    // The temporary lives to the end of the whole expression, so the comma makes it measure the
    // call behind it.
    Measured{stats, "Head", file}, WriteHead(file, compression);
    if (version >= WithSignposts && detailed) {
        const Measured measured(stats, "TMC", file);
        // Without a table an empty one is written, because Lee_Fitx expects one here for a
        // detailed network.
        tmc ? tmc->Guarda_Fitx(file) : TTablaTMCGlobal().Guarda_Fitx(file);
    }
    std::vector<TCeldaNodosV9> heads(cells_.size());
    const auto writeTable = [&] {
        for (const TCeldaNodosV9& head : heads) file.PonTokenBin(&head, format.Get_sizeof_celda());
    };
    const long long table = file.PosActual64();
    // Only takes up the room: the heads are still blank and are written again once the cells have
    // their positions.
    Measured{stats, "CellsHeads", file}, writeTable();

    const Measured all(stats, "Cells", file);
    if (all.stats) all.stats->SumarizeIt(false);
    TMonitorProcHijo progress(monitor, 0);
    progress.Start(CellCount());
    // "Saving the road network"
    progress.Process = PtrIdiomaDef->DudazUZI[24281];
    const std::vector<int> segments = SegmentsInFile();
    for (int cell = 0; cell < CellCount(); cell++) {
        const Measured one(all.stats, "Cell", file);
        const HeldNodes nodes = WithSegments(OnCurrentDatum(cell), segments);
        const std::string bytes = EncodeCell(*nodes, format, heads[cell], one.stats);
        // EncodeCell fills the rest of the head; the position is known only here, just before the
        // bytes go out.
        heads[cell].position = file.PosActual64();
        file.PonTokenBin(bytes.data(), std::ssize(bytes));
        // A stop leaves the blank cell table in the file, so after false it can't be read as a
        // network.
        if (!progress.Incre()) return false;
    }
    // "Saving the road network"
    progress.Process = PtrIdiomaDef->DudazUZI[24281];
    // The end is kept so that the caller can write on behind the cells after the table has been
    // filled in.
    const long long end = file.PosActual64();
    file.Posicionate64(table);
    writeTable();
    file.Posicionate64(end);
    return true;
}

// Lee_Fitx empties the network before reading, so the border nodes are set aside first and put
// back after. The cells were written on the current datum, which is why that one is given for
// reading.
bool TRedMapa::Guarda_En_Temporal(int compression, TMonitorProc* monitor) {
    const TStringNomFitx name = GestorArchivosTemporales.Nuevo("dat");
    auto file = std::make_unique<TFicheroThreaded>();
    const std::vector<TNodoMapaEx> borders = borderNodes;  // with their positions
    DString error;
    if (!file->Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Binary) ||
        !Guarda_Fitx(*file, compression, nullptr, monitor) || !file->CierraEx() ||
        !file->Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Binary) ||
        !Lee_Fitx(*file, true, currentDatum_, nullptr, error)) {
        // Closes the file before its name is given up.
        file = nullptr;
        GestorArchivosTemporales.Fin(name);
        return false;
    }
    if (TTMCbits first; detailed && tmc) tmc->GetBitsTMC(0, first);  // the table outlives this file
    borderNodes = borders;
    // The object keeps its address when the pointer moves, so file_, set by Lee_Fitx, still points
    // to it.
    temporaryFile_ = std::move(file);
    return true;
}

void TRedMapa::DropTemporaryFile() {
    if (!temporaryFile_) return;
    // Copied, because the name goes with the file object, which must be closed first.
    const TStringNomFitx name = temporaryFile_->Nombre();
    temporaryFile_ = nullptr;
    GestorArchivosTemporales.Fin(name);
}

// The map has opened its file only for reading.
bool TRedMapa::ReGuarda_NodosEx() {
    TFicheroZKV file;
    if (!file_ ||
        !file.Abre(file_->Nombre(),
                   TFicheroZKV::MF_Read | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Binary) ||
        !file.Posicionate64(borderTable_))
        return false;
    WriteBorderNodes(file);
    return file.CierraEx();
}

void TRedMapa::GetStatsSaving(DString& text) const {
    long long bytes = 0;
    for (const TCeldaNodos& cell : cells_) bytes += cell.storedBytes;
    text << "  memused:  " << nodeBytes_ << "\r\n  numnodes: " << NodeCount()
         << "\r\n  numcells: " << CellCount() << "\r\n  disksize: " << bytes << "\r\n";
}
