// The rows of a list: their cells, their order, and the work that takes long.
#include "frames/lists/TFrameListasDatos.h"

#include <algorithm>
#include <climits>

#include "base/Platform.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "settings/TConfig.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/commands/Edits.h"
#include "view/commands/ListOrder.h"
#include "view/navigation/RouteDetail.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kRowHeight = 22, kMapRowHeight = 32, kHeaderHeight = 26;
constexpr int kFewRows = 30;      // columns are fitted again while a list has no more
constexpr double kAtOnceMs = 30;  // small lists are sorted and searched before they are painted

// A picture higher than its cell is shrunk to the cell's height with its width in proportion: 64 x
// 44 in a cell 22 high becomes 32 x 22. A lower one keeps its size and is centred in height. The
// height is taken without its sign because a bitmap stored from the top down has a negative one.
void Pinta_Celda(IDC& dc, const TRectIG& cell, const TDibIG& picture) {
    constexpr int kIndent = 6;
    const TSizeIG own{picture.Width(), std::abs(picture.Height())};
    const TSizeIG shown = own.cy > cell.Alto() ? TSizeIG{own.cx * cell.Alto() / own.cy, cell.Alto()} : own;
    dc.PushClipRect(cell);
    dc.StretchDIBits_Transparent(
        {TPointIG(cell.left + kIndent, cell.top + (cell.Alto() - shown.cy) / 2), shown},
        {0, 0, own.cx, own.cy}, picture);
    dc.PopClipRect();
}

}  // namespace

TFrameListasDatos::~TFrameListasDatos() { MarkPoints(false); }

void TFrameListasDatos::Init(TElementoGPS& element, ListKind kind, TVisor_VarnoGPS& view,
                             const TCampos* fields) {
    DetailWhole(view, element);
    // The marks belong to the element shown until now, so they go before view_ and rows_ change.
    MarkPoints(false);
    // The jobs were built on *rows_ and must be gone before rows_ is replaced below.
    sort_.reset(), find_.reset(), export_.reset();
    order_ = places_ = hits_ = std::vector<int>();
    sought_ = {};
    currentHit_ = 0;
    onlyHits_ = outdated_ = heldBack_ = false;
    selection.Clear();
    current = {0, anchor_ = kNoRow};

    kind_ = kind;
    view_ = &view;
    rows_ = ListRows::Of(element, kind);
    count_ = rows_->Count();
    // Only the two fleet kinds take their sort from the settings; the others start with none.
    sortField_ = KeepsSort() ? TEnumCampo(int(Config->TiempoReal.Campo_Ordenar_ListaMovingMap)) : kNoField;
    sortDirection = !KeepsSort() || Config->TiempoReal.Sentido_Ordenar_ListaMovingMap ? 1 : -1;
    SetItemsHeight(ScaledForText(kind == LIST_Maps ? kMapRowHeight : kRowHeight),
                   ScaledForText(kHeaderHeight));
    fixedColumns_ = fields && fields->Numero();
    if (fixedColumns_) columns_ = *fields;
    CalculaCampos();
    ScrollTo(0, 0);
    // The sort is set up, then gets its 30 ms, and only then is the view's selection taken, so a
    // small list already has its final order when rows are selected.
    Reordena_Items();
    Work(kAtOnceMs);
    TakeSelectionOfView(true);
}

// Undo keeps what was closed alive.
TElementoGPS* TFrameListasDatos::Element() const {
    TElementoGPS* element = rows_ ? rows_->Element() : nullptr;
    return element && view_->Verifica_Objeto(element) ? element : nullptr;
}

bool TFrameListasDatos::ReadOnly() const { return !Element() || Element()->EsSoloLectura(); }

// ---- Rows

int TFrameListasDatos::IndexAt(int row) const {
    if (row < 0 || row >= RowCount()) return -1;
    // With only the hits shown, a row is an entry of hits_. Otherwise order_ gives the index, and
    // rows beyond its end stand at their own: with order_ {2, 0, 1} and five rows, row 0 is index
    // 2 and row 4 is index 4.
    return onlyHits_ ? hits_[size_t(row)] : size_t(row) < order_.size() ? order_[size_t(row)] : row;
}

int TFrameListasDatos::RowOf(int index) const {
    if (index < 0 || index >= count_) return -1;
    if (!onlyHits_) return PlaceOf(index);
    // The binary search needs hits_ sorted by place. With places_ {1, 2, 0} and hits_ {2, 1},
    // index 1 has place 2 and is found in row 1; index 0 has place 1, lands on the same entry,
    // differs from it and gives -1.
    const auto hit =
        std::ranges::lower_bound(hits_, PlaceOf(index), {}, [this](int i) { return PlaceOf(i); });
    return hit != hits_.end() && *hit == index ? int(hit - hits_.begin()) : -1;
}

// Rows are turned into indexes before the change and back into rows after it, so `change` may
// alter the order and the hits but must not renumber the data. A selection of the whole list isn't
// copied row by row: it becomes all rows that are shown afterwards.
void TFrameListasDatos::Rearrange(const std::function<void()>& change) {
    const bool wasAll = count_ > 1 && SelCount() == count_;
    std::vector<int> chosen;
    if (!wasAll) selection.ForEach([&](int row) { chosen.push_back(IndexAt(row)); });
    const int currentIndex = IndexAt(current.row), anchorIndex = IndexAt(anchor_);
    change();
    for (int& index : chosen) index = RowOf(index);
    selection.Assign(std::move(chosen));
    if (wasAll) selection.Add(0, RowCount());
    current.row = RowOf(currentIndex);
    anchor_ = RowOf(anchorIndex);
    ScrollTo(TopRow(), LeftOffset());
}

// A change matters in both directions: to something inside the element, or to something that
// contains it. The walk goes up through the parents and ends at null when the two aren't related.
bool TFrameListasDatos::Concerns(const TElementoGPS* changed) const {
    const auto liesIn = [](const TElementoGPS* part, const TElementoGPS* whole) {
        while (part && part != whole) part = part->padre;
        return part != nullptr;
    };
    const TElementoGPS* element = Element();
    return !changed || changed->Tipo() == OBJ_Multiple || liesIn(changed, element) ||
           liesIn(element, changed) ||
           // members of sets, and elevation models, have another parent
           kind_ == LIST_Tracks || kind_ == LIST_Routes || kind_ == LIST_Maps;
}

void TFrameListasDatos::Actu_Lista() {
    if (!Element()) return;
    DetailWhole(*view_, *Element());
    const ListRows::Change change = rows_->Reread();
    const int before = std::exchange(count_, rows_->Count());
    if (change == ListRows::Change::Nothing && count_ == before) return;

    // Indexes past the new end may stand in order_ and in the running jobs, so these are dropped,
    // and the export with them. The hits that still exist are kept.
    if (count_ < before) {
        sort_.reset(), find_.reset(), export_.reset();
        order_ = places_ = std::vector<int>();
        std::erase_if(hits_, [this](int index) { return index >= count_; });
        // Without places_ a place equals its index, so the hits go back to ascending indexes, as
        // RowOf needs them.
        std::ranges::sort(hits_);
        selection.Remove(RowCount(), INT_MAX);
        heldBack_ = false;
    }
    // The smaller of both counts decides: growing from 29 to 500 rows fits the columns again,
    // growing from 30 to 31 doesn't.
    if (count_ != before && std::min(count_, before) < kFewRows)
        columns_.Numero() ? Init_Header() : CalculaCampos();
    // Both are read before Work, because a sort that ends there moves the current row and scrolls.
    const int top = TopRow(), place = current.row;
    outdated_ = true;
    Work(kAtOnceMs);
    if (change == ListRows::Change::Order) TakeSelectionOfView(false);
    if (heldBack_ && ElementAt(selection.First()) != firstHeldBack_) {  // the rows have other places now
        selection.Remove(0, RowCount());
        heldBack_ = false;
    }
    // When the selected rows are gone, the cursor stays at its place or goes to the last row:
    // after the last of 8 rows is deleted, place 7 becomes 6. An empty list gives -1.
    if (!SelCount()) current.row = std::min(place, RowCount() - 1);
    ScrollTo(top, LeftOffset());
}

// Only these two sort fields depend on the position. A sort that is already running isn't
// disturbed, as Work looks at outdated_ once it has ended.
void TFrameListasDatos::NewPosition() {
    if (sortField_ != CAMPO_WaypointDistance && sortField_ != CAMPO_WaypointBearingToIt) return;
    outdated_ = true;
    Work(kAtOnceMs);
}

// The set makes IsGoing one lookup for a row instead of a walk through all deletions. It holds
// bare pointers that are only compared, and is filled anew before each painting.
void TFrameListasDatos::Actu_Deletings() {
    going_.clear();
    if (!view_) return;
    for (const TElementoGPS& element : view_->Datos().beingDeleted) going_.insert(&element);
}

// The neighbour is sought in the data, not in the table, so with only the hits shown a row may
// change places with a hidden one.
bool TFrameListasDatos::CanMoveRow(int step) const {
    return StyleOf(kind_).ownOrder && !ReadOnly() && GetSelPtr() &&
           rows_->At(IndexAt(selection.First()) + step);
}

// In a route MoveStop has the first try; if it gives nothing, the two points are swapped by their
// positions in the route. Outside a route MoveInList does the work, and the view is told only if
// that succeeded.
void TFrameListasDatos::MoveRow(int step) {
    if (!CanMoveRow(step)) return;
    RefElemento moved = GetSelPtr();
    const RefElemento other = rows_->At(IndexAt(selection.First()) + step);
    auto* const route = dynamic_cast<TRuta*>(Element());
    if (TElementoGPS* const stop = route ? MoveStop(*view_, *route, *moved, step) : nullptr)
        moved = stop;
    else if (route)
        ChangeElement(*view_, *route, [&] {
            route->Invierte_Balizas(route->Indice_Subobjeto(moved), route->Indice_Subobjeto(other));
            route->TeModifique();
            return true;
        });
    else if (MoveInList(view_, view_->Datos().undo, *Element(), *moved, step))
        view_->Modificado_Objetos(false, Element());
    // The row is found from the element and not as row + step, because `moved` may be another
    // element by now and a filter may hide it. Then the selection is left alone.
    if (const int row = moved ? RowOf(rows_->IndexOf(*moved)) : -1; row >= 0) SelectRow(row);
    ActuSels_PropertyTable_to_Ppal();
}

// ---- Cells

void TFrameListasDatos::EvOnGetElementStr(int row, int column, CellText& cell) {
    cell.text = rows_->Text(IndexAt(row), FieldOf(column), true);
    if (sought_.InColumn(column)) std::tie(cell.matchStart, cell.matchEnd) = sought_.Span(cell.text);
}

// An icon that the program lacks is a name. Photos aren't loaded to find out.
bool TFrameListasDatos::IsPicture(int row, int column) const {
    const TEnumCampo field = FieldOf(column);
    TValCampo value;
    return Magnitud_Campo(field) == MAG_Picture ||
           (IsPictureField(field) && rows_->Value(IndexAt(row), field, value) && value.dib);
}

// True means that the cell is finished, false that its text is still to be drawn, with the colours
// set here. A picture field without a usable picture therefore falls back to text.
bool TFrameListasDatos::EvOnDrawElement(int row, int column, IDC& dc, const TRectIG& r, TColorIG& background,
                                        TColorIG& ink) {
    TElementoGPS* element = ElementAt(row);
    const TEnumCampo field = FieldOf(column);
    if (!element) return true;
    if (IsPictureField(field)) {
        TValCampo value;
        if (!rows_->Value(IndexAt(row), field, value) || !value.dib || !value.dib->Height()) return false;
        return Pinta_Celda(dc, r, *value.dib), true;
    }
    if (Magnitud_Campo(field) == MAG_Color) {
        TRectIG sample = r;
        sample.Inflate(-2, -2);
        return element->PintaPropiedad(dc, sample, background, ink, field, nullptr, true);
    }
    element->Color_Campo_en_Lista(field, background, ink);
    return false;
}

// ---- Sorting

void TFrameListasDatos::Click_Reordena_Items(int column) {
    if (!rows_ || StyleOf(kind_).ownOrder || !columns_.Existe(column)) return;
    // The comparison needs the old sortField_, which the next line replaces. The same column turns
    // the direction round, another one starts ascending.
    sortDirection = FieldOf(column) == sortField_ ? -sortDirection : 1;
    sortField_ = FieldOf(sortedColumn = column);
    if (KeepsSort()) {
        Config->TiempoReal.Campo_Ordenar_ListaMovingMap = sortField_;
        Config->TiempoReal.Sentido_Ordenar_ListaMovingMap = sortDirection > 0;
    }
    Reordena_Items();
    Work(kAtOnceMs);
    ScrollTo(0, LeftOffset());
}

// This only prepares the sort: the old order stays in the table until SortEnded. Waypoints without
// a chosen column follow the order of the waypoint files, always forwards. If there is no field at
// all, the rows return to the order of the data.
void TFrameListasDatos::Reordena_Items() {
    const bool likeTheTree = sortField_ < 0 && kind_ == LIST_Waypoints;
    const TEnumCampo field = likeTheTree ? OrderOfWaypointFiles() : sortField_;
    if (field >= 0)
        sort_ = std::make_unique<ListSort>(*rows_, field, likeTheTree ? 1 : sortDirection);
    else if (!order_.empty())
        Rearrange([this] { order_.clear(), places_.clear(); });
}

void TFrameListasDatos::SortEnded() {
    Rearrange([this] {
        order_ = std::exchange(sort_, nullptr)->Order();
        places_.resize(order_.size());
        // places_ is the inverse of order_: {2, 0, 1} gives {1, 2, 0}.
        for (size_t place = 0; place < order_.size(); place++) places_[size_t(order_[place])] = int(place);
        std::ranges::sort(hits_, {}, [this](int index) { return PlaceOf(index); });
        // The sort may cover more rows than were counted last, and each place in order_ needs a
        // row.
        count_ = std::max(count_, int(order_.size()));
    });
    // A search that was under way had been given the old order, so it begins again.
    if (find_) StartFind();
}

// ---- Finding

void TFrameListasDatos::BuscarTexto(const DString& text, bool onlyResults, unsigned long long columns) {
    if (!rows_) return;
    sought_ = SoughtText(text, columns);
    find_.reset();
    Rearrange([&] {
        hits_.clear();
        // An empty text never filters, or the table would have no rows.
        onlyHits_ = onlyResults && !sought_.Empty();
    });
    currentHit_ = 0;
    freshSearch_ = true;
    StartFind();
    Work(kAtOnceMs);
    ShowRow(current.row);
    // The filter has taken the selected rows away and no hit has replaced them yet, so the map
    // must hear of it here; otherwise GoToHit tells it.
    if (onlyHits_ && hits_.empty()) ActuSels_PropertyTable_to_Ppal();
}

void TFrameListasDatos::StartFind() {
    if (sought_.Empty()) return;
    find_ = std::make_unique<ListFind>(*rows_, order_, Fields(), sought_);
    // A search that is repeated while hits are shown gathers its own unseen and replaces them at
    // the end.
    freshSearch_ = freshSearch_ && hits_.empty();
}

void TFrameListasDatos::TakeHits(bool ended) {
    std::vector<int>& found = find_->found;
    if (freshSearch_) {
        hits_.insert(hits_.end(), found.begin(), found.end());
        found.clear();
    } else if (ended) {
        Rearrange([&] { hits_ = std::move(found); });
        // The current hit keeps its number as far as possible: 5 becomes 3 when three hits are
        // left, and 0 when there are none.
        currentHit_ = std::min(std::max(currentHit_, 1), HitCount());
    }
    // This is read before freshSearch_ is cleared. While nothing has been found GoToHit returns at
    // once and currentHit_ stays 0, so the next step tries again.
    const bool first = freshSearch_ && !currentHit_;
    if (ended) find_.reset(), freshSearch_ = false;
    if (first) GoToHit(1);
}

void TFrameListasDatos::BuscarSiguiente(int direction) { GoToHit(currentHit_ + direction); }

void TFrameListasDatos::GoToHit(int number) {
    if (hits_.empty()) return;
    // There is no wrapping round: after the last hit comes the last hit again.
    currentHit_ = std::clamp(number, 1, HitCount());
    SelectRow(RowOf(hits_[size_t(currentHit_ - 1)]));
    ActuSels_PropertyTable_to_Ppal();
}

// ---- Long work

void TFrameListasDatos::Exporta_a_Web(const TStringNomFitx& file, bool temporary, ExportEnded ended) {
    export_.reset();  // it may be writing that very file
    if (!Element()) return;
    export_ = std::make_unique<ListExport>(*rows_, onlyHits_ ? hits_ : order_, RowCount(), Fields(), file,
                                           temporary);
    exportEnded_ = std::move(ended);
}

// One job runs at a time, in the same sequence as in Step: the export, then the sort, then the
// search, whose hits must come in the sorted order.
const ListJob* TFrameListasDatos::Job() const {
    if (export_) return export_.get();
    return sort_ ? static_cast<const ListJob*>(sort_.get()) : find_.get();
}

void TFrameListasDatos::Step() {
    const auto step = [this](ListJob& job) {
        // it may be recorded
        const TThreadBlockElem block(rows_->Element(), false, "TFrameListasDatos::Step");
        return job.Step();
    };
    if (export_) {
        if (!step(*export_)) return;
        // The job and its callback are both taken out of the members before the call, so that the
        // callback may start another export.
        const auto done = std::move(export_);
        std::exchange(exportEnded_, {})(done->saved, done->error);
    } else if (sort_) {
        if (step(*sort_)) SortEnded();
    } else {
        TakeHits(step(*find_));
    }
}

// What changes meanwhile waits for the next round, so that a list that grows all the time still gets its
// order.
bool TFrameListasDatos::Work(double milliseconds) {
    if (!Element()) return CancelWork(), false;
    const double end = GetTickCountAdvD() + milliseconds;
    // At least one step is done, however short the time. The clock is read only between steps, so
    // a long step can exceed it.
    do {
        if (!sort_ && !find_ && std::exchange(outdated_, false)) Reordena_Items(), StartFind();
        if (!Job()) return false;
        Step();
    } while (GetTickCountAdvD() < end);
    return Job() || outdated_;
}

void TFrameListasDatos::CancelWork() {
    // While the element is open, a running export is cancelled alone and a sort or search goes on.
    // If the element has been closed, everything is dropped.
    if (std::exchange(export_, nullptr) && Element()) return;
    if (std::exchange(sort_, nullptr)) {
        // Half a sort is of no use: the table returns to the order of the data and the header
        // loses its sorted column.
        sortField_ = kNoField;
        sortedColumn = -1;
        Rearrange([this] { order_ = places_ = std::vector<int>(), std::ranges::sort(hits_); });
    }
    find_.reset();
    // Without this the next Work would start the cancelled sort or search again. Hits found so far
    // remain.
    outdated_ = freshSearch_ = false;
}
