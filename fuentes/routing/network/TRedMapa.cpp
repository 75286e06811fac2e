/*
 * Finds the nodes of one network and hands out the cells they are in. A node id leads through
 * BuscaCeldaNodo to a cell number, Carga takes that cell from the shared cache or makes it from
 * resident or stored data, and GetNodo3 gives a view that keeps the cell alive. Cells may be in
 * use elsewhere, so a change is made in a copy. The data stays on its own datum: conversion and
 * speed edits are applied again whenever a cell is loaded anew.
 */
#include "routing/network/TRedMapa.h"

#include "files/io/TFicheroThreaded.h"
#include "routing/network/CellCoding.h"
#include "routing/network/TCacheCeldasRedMapa.h"
#include "routing/network/TElementoRedSeleccionado.h"
#include "settings/TConfig.h"

namespace {

constexpr int kPageBits = 8;

IndexBox OnDatum(const IndexBox& rect, int from, int to) {
    if (from == to) return rect;
    TPuntoCoord low(TPuntoGrados(rect.minX, rect.minY)), high(TPuntoGrados(rect.maxX, rect.maxY));
    low.Convierte_Datum(from, to), high.Convierte_Datum(from, to);
    return IndexBox::Between(low.Lon(), low.Lat(), high.Lon(), high.Lat());
}

}  // namespace

TRedMapa::TRedMapa(bool detailed, TTablaTMCGlobal* tmc, TElementoGPS* parent)
    : TElementoGPS(OBJ_Other, parent), detailed(detailed), tmc(tmc) {
    bits.visible = false;
}

TRedMapa::~TRedMapa() { TRedMapa::Vacia(); }

void TRedMapa::Vacia() {
    DescargaCeldas();
    DropTemporaryFile();
    if (!cells_.empty() && SelectedRoad().network == this) SelectedRoad().network = nullptr;
    cells_.clear();
    IndexCells();
    borderNodes.clear();
    editedSpeeds_.clear();
    file_ = nullptr;
    nodeBytes_ = 0;
    version = Newest;
    hasRestrictions = true;
}

void TRedMapa::SetCells(std::vector<TDataCeldaNodos> cells) {
    DescargaCeldas();
    cells_.clear();
    nodeBytes_ = 0;
    for (TDataCeldaNodos& cell : cells) {
        nodeBytes_ += NodeRecordBytes(cell);
        // The last node is worked out before the cell is moved from. Cells must come in ascending
        // node order without gaps, since a node belongs to the first cell whose lastNode reaches
        // it.
        TCeldaNodos entry{cell.rect, cell.firstNode + cell.NodeCount() - 1, 0, nullptr};
        entry.resident = std::make_shared<TDataCeldaNodos>(std::move(cell));
        cells_.push_back(std::move(entry));
    }
    dataDatum_ = currentDatum_ = Config->Coordenadas.Datum;
    IndexCells();
    Filled();
}

// Call it in ascending node order, because GetDataNodoEx does a binary search.
void TRedMapa::AnyadeNodoInternacionalVacio(int node, const vector2Df& position) {
    borderNodes.push_back({.node = node, .position = position});
}

// A page covers 256 ids and stores the cell that holds its first one. With last nodes 99, 299 and
// 700, pages 0, 1 and 2 get cells 0, 1 and 2; the search for node 150 then starts at cell 0 and
// steps on to cell 1.
void TRedMapa::IndexCells() {
    cellOfPage_.clear();
    std::vector<BoxIndex::Entry> boxes;
    for (int cell = 0; cell < CellCount(); cell++) {
        while (int(cellOfPage_.size()) << kPageBits <= cells_[cell].lastNode) cellOfPage_.push_back(cell);
        boxes.push_back({OnDatum(cells_[cell].rect, dataDatum_, currentDatum_), BoxIndex::Id(cell)});
    }
    cellIndex_.Build(boxes);
}

void TRedMapa::Cambia_Datums_Todo(int, int to) {
    // This comes first because IndexCells converts the boxes to it. Cached cells must go, being on
    // the former datum; dataDatum_ stays, so repeated changes don't pile up rounding.
    currentDatum_ = to;
    DescargaCeldas();
    IndexCells();
    Filled();
}

// ---- Cells

int TRedMapa::BuscaCeldaNodo(int node) const {
    // The sign is tested before the mask, which would turn a negative id into one that looks real.
    if (node < 0 || (node &= kNodeMask) >= NodeCount()) return -1;
    int cell = cellOfPage_[node >> kPageBits];
    while (cells_[cell].lastNode < node) cell++;
    return cell;
}

int TRedMapa::Numero_Nodos_Celda(int cell) const {
    return cells_[cell].lastNode - (cell ? cells_[cell - 1].lastNode : -1);
}

HeldNodes TRedMapa::OnCurrentDatum(int cell) {
    HeldNodes stored = cells_[cell].resident ? cells_[cell].resident : ReadCell(cell);
    if (dataDatum_ == currentDatum_) return stored;
    auto moved = std::make_shared<TDataCeldaNodos>(*stored);
    for (TPointIG& units : moved->places) {
        TPuntoCoord place = PlaceAt(units);
        place.Convierte_Datum(dataDatum_, currentDatum_);
        units = {place.lon, place.lat};
    }
    moved->rect = RectAround(moved->places, OnDatum(stored->rect, dataDatum_, currentDatum_));
    return moved;
}

HeldNodes TRedMapa::Carga(int cell) {
    if (cell < 0 || cell >= CellCount()) throw TXErrorRouting();
    if (HeldNodes known = CacheCeldasRed().Busca(*this, cell)) return known;
    HeldNodes data = OnCurrentDatum(cell);
    // The lock is held until the cell is in the cache. Otherwise a SetSpeed between reading the
    // edits and storing the cell would have its newer copy replaced by this older one.
    const std::lock_guard lock(editing_);
    const auto first = editedSpeeds_.lower_bound({cell, 0}), end = editedSpeeds_.lower_bound({cell + 1, 0});
    if (first != end) {
        auto edited = std::make_shared<TDataCeldaNodos>(*data);
        for (auto edit = first; edit != end; ++edit)
            edited->links.at(edit->first.second).speed = edit->second;
        data = std::move(edited);
    }
    CacheCeldasRed().Anyade(*this, cell, data);
    return data;
}

std::vector<HeldNodes> TRedMapa::LoadedCells() const {
    // Resident cells are on the datum of the data, so they can stand in for uncached ones only
    // while that is the current datum. A cached cell is preferred because it contains the edited
    // speeds.
    if (file_ || dataDatum_ != currentDatum_) return CacheCeldasRed().CellsOf(*this);
    std::vector<HeldNodes> all;
    for (int cell = 0; cell < CellCount(); cell++) {
        HeldNodes used = CacheCeldasRed().Busca(*this, cell);
        all.push_back(used ? used : cells_[cell].resident);
    }
    return all;
}

void TRedMapa::DescargaCeldas() { CacheCeldasRed().Vacia(*this); }

// ---- Nodes

int TRedMapa::GetNodo3(int node, TNodoMapa3& view) {
    // For an unknown node the cell is -1, which Carga answers with TXErrorRouting.
    HeldNodes cell = Carga(BuscaCeldaNodo(node));
    const int i = (node & kNodeMask) - cell->firstNode;
    view = {node, cell->places[i], cell->Entries(i), cell->links.data(), this, cell};
    return view.Numero();
}

TPuntoCoord TRedMapa::GetNodoCoords(int node) {
    TNodoMapa3 view;
    GetNodo3(node, view);
    return view.GetCoords();
}

bool TRedMapa::GetDataNodoEx(int node, int& map, int& otherNode) const {
    const auto found = std::ranges::lower_bound(borderNodes, node & kNodeMask, {}, &TNodoMapaEx::node);
    if (found == borderNodes.end() || found->node != (node & kNodeMask) || !found->idInternacional)
        return false;
    map = found->idInternacional, otherNode = found->otherNode;
    return true;
}

void TRedMapa::SetSpeed(int node, int entry, int code) {
    TNodoMapa3 view;
    GetNodo3(node, view);
    const int cell = BuscaCeldaNodo(node), link = view.entries[entry].link;
    // Views handed out earlier keep the old cell and its old speed.
    auto edited = std::make_shared<TDataCeldaNodos>(*view.held);
    edited->links[link].speed = code;
    const std::lock_guard lock(editing_);
    editedSpeeds_[{cell, link}] = code;
    CacheCeldasRed().Anyade(*this, cell, std::move(edited));
}

int TRedMapa::Fingerprint() const {
    constexpr unsigned kPrime = 1000003;
    unsigned hash = NodeCount();
    // These values come from the cell table and the ids, so neither a speed edit nor a change of
    // datum alters the result. The final shift keeps it from being negative.
    for (const int part : {CellCount(), nodeBytes_, idInternacional, idSerie}) hash = hash * kPrime + part;
    if (!cells_.empty())
        for (const double edge : {cells_.front().rect.minX, cells_.back().rect.maxY})
            hash = hash * kPrime + std::bit_cast<unsigned>(float(edge));
    return int(hash >> 1);
}

long long TRedMapa::Memoria_Estimada() const {
    size_t bytes = cells_.size() * sizeof(TCeldaNodos);
    for (const HeldNodes& cell : LoadedCells()) bytes += cell->MemoriaUsada();
    return static_cast<long long>(bytes);
}
