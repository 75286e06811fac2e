#pragma once
#include <array>
#include <memory>
#include <vector>

class TDibIG;

// The line styles that are drawn from pictures, by their number.
//
// Pictures are masks: black draws, white leaves free. Their height is 1, 2, 4, 8, 16 or 32; others are
// ignored. They are filled in when the program starts and then only read.
//
// Styles by number: 0 solid, 1 to 5 and 12 dashes, 6 to 11 double lines, rails and walls, 1235 to 1239 lines
// with free borders, 1240 to 1242 lines that fade towards their edges. Others exist only as pictures.
class TStandardIDCStyles {
public:
    // One style in several heights.
    class TLineTyleSlot {
    public:
        TLineTyleSlot();
        ~TLineTyleSlot();

        void Anyade(const TDibIG& dib);  // a copy, in the place of another one of that height
        // the largest that isn't higher than the line, else the smallest; or null
        TDibIG* GetBitmap(int width) const;
        int GetMinHeight() const;  // of the only picture; 1 when there are more
        const char* GetName() const;
        // the logarithm; -1, with `exact` also between powers of two
        static int HeighToIndex(int height, bool exact);

    private:
        std::array<std::unique_ptr<TDibIG>, 6> by_height_;  // 1, 2, 4 ... 32
        TDibIG* only_ = nullptr;
    };

    TStandardIDCStyles();
    ~TStandardIDCStyles();

    void SetStandardPenStyle(int id, const TDibIG& dib);
    TDibIG* GetDibLineStyleId(int id, int width);  // null: no picture. A width below 0: of middle size
    int GetMinSize(int id) const;                  // the thinnest line that shows the style, 1 to 8
    int PenCount() const;                          // places in a list of styles; some have no name
    const char* PenName(int i) const;              // null: leave it out
    void Deletea();

private:
    const TLineTyleSlot* Slot(int id) const;

    std::array<std::unique_ptr<TDibIG>, 3> fading_;  // 1240 to 1242
    std::vector<std::unique_ptr<TLineTyleSlot>> slots_;
};

extern TStandardIDCStyles StandardIDCStyles;
