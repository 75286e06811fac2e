#pragma once
#include <map>
#include <memory>

#include "elements/richtext/RichPage.h"

class IDC;
class TDibIG;
class TDibIGformat;
struct TRectIG;

// Draws the part of a page that is seen, in `ink` on what is there, whatever the page's length.
//
// The page is cut into blocks of lines. A block's height is a guess until it has been seen at the present
// width, so the whole height gets more exact as the user scrolls. Main thread only.
class PagePainter {
public:
    PagePainter(const RichPage& page, const TStringNomFitx& pictureFolder);
    ~PagePainter();

    TColorIG ink = TColoresIG::Black;  // of text that has no colour of its own

    // Draws the page from `offset` pixels below its top; answers its whole height.
    int Paint(IDC& dc, const TRectIG& area, int offset);

private:
    struct Block {
        DString markup;
        int lines = 0;
        int height = 0;
        bool measured = false;
    };
    void AddBlock(std::vector<RichPage::Line>& lines);
    void GuessHeights(int width);
    TDibIG* Picture(const TStringNomFitx& file);

    std::vector<Block> blocks_;
    int width_ = 0;
    TStringNomFitx folder_;
    std::map<std::string, std::unique_ptr<TDibIGformat>> pictures_;  // null: it can't be shown
};
