/*
 * Adapts wxGrid, whose headings are labels outside the cell numbering, to callers who count fixed
 * rows and columns as cells. Numbers coming in lose FixedRows and FixedCols, those going out get
 * them back, and rows_ and columns_ hold the counts without them. Setting RowCount or ColCount
 * goes through SetDimensions to ReCreateGrid, which makes the table once and from then on adds or
 * deletes the difference. Cells leads through a column and a row to SetCellValueV and
 * GetCellValueV.
 */
#include "vcl/lists/StringGrid.h"

#include "vcl/forms/Forms.h"
#include "vcl/toolkit/Scrollbars.h"

TvclObject* TStringGrid::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxGrid::Create(parent->Window(), GetID(), r.Pos(), r.Size());
    KeepScrollbarsInSight(*this);
    columns_ = DfmData.ColCount - FixedCols;
    EnableEditing(false);
    return this;
}

bool TStringGrid::CreaEvento_WX(eTipoEventos kind) {
    switch (kind) {
        case eOnClick:
            return BindEvent(kind, &TStringGrid::OnCellClick, wxEVT_GRID_CELL_LEFT_CLICK);
        case eOnDblClick:
            return BindEvent(kind, &TStringGrid::OnCellDblClick, wxEVT_GRID_CELL_LEFT_DCLICK);
        case eOnSetEditText:
            return BindEvent(kind, &TStringGrid::OnCellChanged, wxEVT_GRID_CELL_CHANGED);
        case eOnDrawCell:  // accepted, never raised: the grid draws its texts
        case eOnColumnMoved:
            return true;
        default:
            return TControl::CreaEvento_WX(kind);
    }
}

bool TStringGrid::PassesToToolkit(eTipoEventos kind) const { return kind != eOnKeyUp; }

// The field of the cell that was edited last stays, hidden.
void TStringGrid::ScrollWindow(int dx, int dy, const wxRect* part) {
    ScrollWithHiddenChildren(*GetGridWindow(), [&] { wxGrid::ScrollWindow(dx, dy, part); });
}

void TStringGrid::OnCellClick(wxGridEvent& e) {
    // The handler may destroy the grid; the weak reference then turns null and the click isn't
    // passed on to it.
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClick);
    e.Skip(alive);
}

void TStringGrid::OnCellDblClick(wxGridEvent&) { DoEvent(eOnDblClick); }

void TStringGrid::OnCellChanged(wxGridEvent& e) {
    TwxvclEventParams p;
    // With one fixed row and no fixed column, the toolkit's cell 0, 0 is reported as X 0, Y 1.
    p.X = e.GetCol() + FixedCols;
    p.Y = e.GetRow() + FixedRows;
    p.Text = GetCellValue(e.GetRow(), e.GetCol());
    DoEvent(eOnSetEditText, nullptr, &p);
}

void TStringGrid::SetDimensions(int rows, int columns) {
    rows_ = rows;
    columns_ = columns;
    if (rows > 0 && columns > 0) ReCreateGrid();
}

void TStringGrid::ReCreateGrid() {
    // CreateGrid may run just once for a wxGrid, so later calls resize: from 5 columns to 3, more
    // is -2 and two are deleted.
    if (std::exchange(created_, true)) {
        if (const int more = columns_ - GetNumberCols(); more > 0)
            AppendCols(more);
        else if (more < 0)
            DeleteCols(0, -more);
        if (const int more = rows_ - GetNumberRows(); more > 0)
            AppendRows(more);
        else if (more < 0)
            DeleteRows(0, -more);
        return;
    }
    CreateGrid(rows_, columns_, wxGridSelectCells);
    if (FixedCols == 0) SetRowLabelSize(0);
    if (FixedRows == 0) SetColLabelSize(0);
}

void TStringGrid::MoveTo(int row, int column) { SetGridCursor(row - FixedRows, column - FixedCols); }

void TStringGrid::SetCellValueV(int row, int column, const DString& text) {
    // A negative index means a heading: with one fixed row and column, row 0, column 2 gives r -1,
    // c 1, the label of the toolkit's second column. Where both are negative, the corner, nothing
    // is written.
    const int r = row - FixedRows, c = column - FixedCols;
    if (r >= 0 && c >= 0)
        SetCellValue(r, c, text);
    else if (c >= 0)
        SetColLabelValue(c, text);
    else if (r >= 0)
        SetRowLabelValue(r, text);
}

DString TStringGrid::GetCellValueV(int row, int column) const {
    const int r = row - FixedRows, c = column - FixedCols;
    return r >= 0 && c >= 0 ? GetCellValue(r, c)
           : c >= 0         ? GetColLabelValue(c)
           : r >= 0         ? GetRowLabelValue(r)
                            : "";
}

TStringGrid::TCellMng& TStringGrid::TCellMng::operator=(const DString& text) {
    grid_.SetCellValueV(row_, column_, text);
    return *this;
}

TStringGrid::TCellMng::operator DString() const { return grid_.GetCellValueV(row_, column_); }

const char* TStringGrid::TCellMng::c_str() {
    // Kept in the member because the converted text is a temporary, whose characters would be gone
    // on return.
    read_ = *this;
    return read_.c_str();
}

ValueMng<int> TStringGrid::TColWidthsMng::operator[](int column) const {
    TStringGrid& grid = grid_;
    // All fixed columns share the width of the row labels.
    const int c = column - grid.FixedCols;
    return {[&grid, c] { return c < 0 ? grid.GetRowLabelSize() : grid.GetColSize(c); },
            [&grid, c](int width) { c < 0 ? grid.SetRowLabelSize(width) : grid.SetColSize(c, width); }};
}

TStringGrid::TOptionsMng& TStringGrid::TOptionsMng::operator<<(TGridOption option) {
    if (option == goEditing) grid_.EnableEditing(true);
    return *this;
}

TRectIG TStringGrid::CellRect(int column, int row) {
    wxRect r = CellToRect(row - FixedRows, column - FixedCols);
    // CellToRect counts from the first cell that isn't a heading, so the headings' space is added.
    if (FixedCols == 1) r.x += GetRowLabelSize();
    if (FixedRows == 1) r.y += GetColLabelSize();
    return {r.x, r.y, r.x + r.width, r.y + r.height};
}
