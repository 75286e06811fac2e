#pragma once
#include <wx/grid.h>

#include "vcl/TControl.h"
#include "vcl/ValueMng.h"

enum TGridOption { goEditing = 10 };  // the others change nothing

// A table of texts. Columns and rows are counted with the fixed ones, which are its headings: with one fixed
// row, `grid->Cells[2][0]` is the heading of the third column. The table comes into being when it has both
// rows and columns; made smaller, it loses its first ones.
class TStringGrid : public wxGrid, public TControl {
public:
    class TCellMng {
    public:
        TCellMng(TStringGrid& grid, int column, int row) : grid_(grid), column_(column), row_(row) {}
        TCellMng& operator=(const DString& text);
        TCellMng& operator=(int number) { return *this = DString() << number; }
        TCellMng& operator=(const TCellMng& o) { return *this = static_cast<DString>(o); }
        operator DString() const;
        const char* c_str();  // valid as long as this object

    private:
        TStringGrid& grid_;
        int column_, row_;
        DString read_;
    };
    class TColumnCells {
    public:
        TColumnCells(TStringGrid& grid, int column) : grid_(grid), column_(column) {}
        TCellMng operator[](int row) const { return {grid_, column_, row}; }

    private:
        TStringGrid& grid_;
        int column_;
    };
    class TCellsMng {
    public:
        explicit TCellsMng(TStringGrid& grid) : grid_(grid) {}
        TColumnCells operator[](int column) const { return {grid_, column}; }

    private:
        TStringGrid& grid_;
    };
    class TColWidthsMng {  // in pixels
    public:
        explicit TColWidthsMng(TStringGrid& grid) : grid_(grid) {}
        ValueMng<int> operator[](int column) const;

    private:
        TStringGrid& grid_;
    };
    class TOptionsMng {
    public:
        explicit TOptionsMng(TStringGrid& grid) : grid_(grid) {}
        TOptionsMng& operator<<(TGridOption option);

    private:
        TStringGrid& grid_;
    };

    explicit TStringGrid(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos kind) const override;
    void ScrollWindow(int dx, int dy, const wxRect* part) override;

    ValueMng<int> RowCount{[this] { return FixedRows + rows_; },
                           [this](int n) { SetDimensions(n - FixedRows, columns_); }};
    ValueMng<int> ColCount{[this] { return FixedCols + columns_; },
                           [this](int n) { SetDimensions(rows_, n - FixedCols); }};
    ValueMng<int> Row{[this] { return FixedRows + GetGridCursorRow(); }, [this](int r) { MoveTo(r, Col); }};
    ValueMng<int> Col{[this] { return FixedCols + GetGridCursorCol(); }, [this](int c) { MoveTo(Row, c); }};
    int &FixedRows = DfmData.FixedRows, &FixedCols = DfmData.FixedCols;  // before there is a table
    TCellsMng Cells{*this};
    TColWidthsMng ColWidths{*this};
    TOptionsMng Options{*this};

    TRectIG CellRect(int column, int row);  // in the grid's window
    void SetCellValueV(int row, int column, const DString& text);
    DString GetCellValueV(int row, int column) const;

    TOnEventMng OnClick{this, eOnClick}, OnDblClick{this, eOnDblClick}, OnSetEditText{this, eOnSetEditText},
        OnDrawCell{this, eOnDrawCell};

private:
    void SetDimensions(int rows, int columns);
    void ReCreateGrid();
    void MoveTo(int row, int column);
    void OnCellClick(wxGridEvent& e);
    void OnCellDblClick(wxGridEvent& e);
    void OnCellChanged(wxGridEvent& e);

    int rows_ = 0, columns_ = 0;  // without the fixed ones
    bool created_ = false;
};
