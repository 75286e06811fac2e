#pragma once
#include "view/export/Sheet.h"

// How an area of the map is spread over pages of paper, true to scale.
//
// The pages join without overlap, row by row from the top left, and the area lies in the middle of them all.
class PageLayout {
public:
    static constexpr double kPixelsPerMm = 8;  // about 200 dots an inch
    static constexpr int kMostPages = 200;

    // `room`: what the map may take of a page, in millimetres. `scale`: the N of 1:N; 0 or less fits the area
    // on one page. Without `severalPages` only the middle of a larger area is printed.
    PageLayout(const Sheet& area, const vector2D& room, double scale, bool severalPages);

    double Scale() const { return scale_; }
    int Columns() const { return columns_; }
    int Rows() const { return rows_; }
    long long Pages() const { return 1LL * columns_ * rows_; }
    bool CutsArea() const { return cuts_; }
    Sheet Page(int index) const;  // from 0

private:
    Sheet middle_;  // a page in the middle of them all
    double scale_;
    int columns_ = 1, rows_ = 1;
    bool cuts_ = false;
};
