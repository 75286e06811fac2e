#pragma once
#include <vector>

#include "base/DString.h"
#include "frames/lists/RowRanges.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// A table that paints itself and asks only for the cells that are seen, however many rows it has.
//
// It knows neither windows nor data. A derived class gives it columns and cells; its owner paints it into a
// paint box, hands over what mouse and keys do there, and acts on the answers. Places are the paint box's.
class TPropertyTable2D_ZKV {
public:
    struct Column {
        DString title;
        int width = kFitted;
        bool atRight = false;  // its texts, as numbers stand
    };
    static constexpr int kFitted = -1;  // as wide as its title and the first and last cells, once painted
    static constexpr int kNarrowest = 16, kWidest = 2000;

    struct Cell {
        int column = -1, row = kNoRow;
        bool operator==(const Cell&) const = default;
    };
    static constexpr int kHeaderRow = -1, kNoRow = -2;
    enum class Zone { Nothing, Header, Data, ColumnBorder, ChooseColumns };

    // What a release of the mouse asks for.
    struct Action {
        enum Kind { None, ColumnWidth, HeaderClick, ColumnMoved, ChooseColumns } kind = None;
        int column = -1;
        int value = 0;  // the new width, or the new place
    };

    virtual ~TPropertyTable2D_ZKV() = default;
    virtual int RowCount() const = 0;

    std::vector<Column> header;
    int sortedColumn = -1, sortDirection = 1;  // the arrow in the header
    bool canChooseColumns = false;
    RowRanges selection;
    Cell current{0, kNoRow}, hovered;

    // ---- Sizes and scrolling
    void SetItemsHeight(int row, int heading) { rowHeight_ = row, headerHeight_ = heading; }
    void Resize(int width, int height);
    int TotalWidth() const;
    int PageRows() const;  // that are seen whole; at least 1
    int TopRow() const { return topRow_; }
    int LeftOffset() const { return left_; }
    void ScrollTo(int topRow, int leftOffset);  // as far as it goes
    void ShowRow(int row);
    TRectIG CellRect(int column, int row) const;
    Zone MousePosToCellPos(const TPointIG& p, Cell& cell) const;

    void Paint(IDC& dc);

    // ---- Mouse and keys. They may change `selection` and `current`.
    // A right press on a selected row keeps the selection. So does a left one until its release: it may drag.
    void MouseDown(const TPointIG& p, bool extend, bool toggle, bool right);
    bool MouseMove(const TPointIG& p);  // true: it is to be painted again
    Action MouseUp(const TPointIG& p);
    bool MouseLeave() { return std::exchange(hovered, {}) != Cell(); }
    void CancelPress() { press_ = {}; }
    bool OverColumnBorder() const {
        return (press_.zone != Zone::Nothing ? press_.zone : zone_) == Zone::ColumnBorder;
    }
    bool DragsRows() const { return press_.zone == Zone::Data && press_.moved; }
    void MouseWheel(int rotation, bool sideways);
    bool KeyArrow(int key);   // with the bits of commands/Keys.h; false: not one of the table's
    void SelectRow(int row);  // it alone, and shows it

protected:
    struct CellText {
        DString text;
        int matchStart = -1, matchEnd = -1;  // the bytes to highlight
    };
    virtual void EvOnGetElementStr(int row, int column, CellText& cell) = 0;
    // True: it has painted the cell's content. Else it may give the text other colours.
    virtual bool EvOnDrawElement(int row, int column, IDC& dc, const TRectIG& r, TColorIG& background,
                                 TColorIG& ink) = 0;
    virtual bool IsGoing(int row) const = 0;                // it is about to be deleted
    virtual bool IsPicture(int row, int column) const = 0;  // and needs no room for its text

    int anchor_ = kNoRow;  // where a selection with Shift begins

private:
    struct Press {
        Zone zone = Zone::Nothing;
        Cell cell;
        TPointIG at;
        int width = 0;  // of the column, before
        bool moved = false, narrows = false,
             unmarks = false;  // its release selects that row alone, or unmarks it
    };
    int WidthOf(int column) const { return std::max(header[size_t(column)].width, kNarrowest); }
    int ColumnCount() const { return int(header.size()); }
    int ColumnAt(int x) const;  // the nearest one
    TRectIG ChooserRect() const;
    void MoveTo(int row, bool extend, bool keep);
    void MoveToColumn(int column);

    void FitColumns(IDC& dc);
    void PaintRow(IDC& dc, int row);
    void PaintText(IDC& dc, int row, int column, const TRectIG& r, const TColorIG& ink, bool selected);
    void PaintHeader(IDC& dc);
    void PaintHeading(IDC& dc, int column);

    int rowHeight_ = 22, headerHeight_ = 24, width_ = 0, height_ = 0;
    int topRow_ = 0, left_ = 0;
    Zone zone_ = Zone::Nothing;  // under the mouse
    Press press_;
};
