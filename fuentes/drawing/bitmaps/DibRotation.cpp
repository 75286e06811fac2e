// Bitmaps turned by any angle and by quarters.
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "base/TMonitorProc.h"
#include "drawing/bitmaps/TDibIG.h"

namespace {
// What a picture covers once it is turned, around its first pixel.
struct TTurned {
    double c, s, left, top;
    int width, height;

    // Turns the four corners and takes the box around them. A 100 by 100 picture at 45 degrees
    // spans about -70.7 to 70.7 across and 0 to 141.4 down, so it needs 142 by 142 pixels.
    TTurned(const TDibMem16& source, double angle) {
        // The sign of the height tells the order of the rows; reversing the angle makes both
        // orders turn the same way on screen.
        if (source.height < 0) angle = -angle;
        c = std::cos(angle), s = std::sin(angle);
        double w = source.width, h = source.Rows();
        auto [x1, x2] = std::minmax({0.0, w * c - h * s, w * c, -h * s});
        auto [y1, y2] = std::minmax({0.0, w * s + h * c, w * s, h * c});
        left = x1, top = y1;
        width = TruncInt(std::ceil(x2 - x1)), height = TruncInt(std::ceil(y2 - y1));
    }
};

// Makes `result` and fills it from `source`: at(x, y, from_x, from_y) tells where a pixel comes from.
template <class At>
bool Turn(const TDibIG& source, TDibIG& result, int width, int height, const TColorIG& outside,
          bool fill_outside, const TColorIG& background, TMonitorProc* monitor, At at) {
    // The loops run over the target and ask `at` for the source pixel, so no target pixel is left
    // as a hole. The sign of the height carries over to the result.
    const TDibMem16& from = *source.mem;
    if (!result.Crea(width, from.height < 0 ? -height : height, from.bits, source.GetNumColorsPallete(),
                     source.GetPallete()))
        return false;
    result.blue_first = source.blue_first;
    // Pixels skipped when fill_outside is false keep this background. SetAllPixels does nothing up
    // to 8 bits, so there they keep index 0 from the zeroed memory.
    result.SetAllPixels(background);
    if (source.transparency && from.bits == 16) result.CreaAlphaBuffer();
    // The colour is put into palette order and must match an entry exactly; otherwise index 0
    // fills the outside.
    int outside_index =
        from.bits <= 8
            ? result.IndexColorPal(TColorIG(outside.Blue(), outside.Green(), outside.Red()).color, false)
            : 0;
    // Bitmaps of 1 and 4 bits get size 0, which sends them through SetPixel, as their pixels share
    // bytes.
    int size = from.bits / 8, rows = from.Rows();
    TMonitorProc::Start(monitor, height);
    for (int y = 0; y < height; y++) {
        // Stopping here leaves the rows done so far in result, and the later ones with the
        // background.
        if (monitor && !monitor->Incre()) return false;
        uint8_t* to = result.mem->Row(y);
        uint8_t* plane =
            result.transparency ? &result.transparency[size_t(y) * size_t(result.AlphaLineBytes())] : nullptr;
        for (int x = 0; x < width; x++) {
            int from_x, from_y;
            at(x, y, from_x, from_y);
            if (from_x < 0 || from_y < 0 || from_x >= from.width || from_y >= rows) {
                if (!fill_outside) continue;
                if (size < 2)
                    result.SetPixel(x, y, outside_index);
                else
                    result.SetPixel(x, y, outside, 255);
                continue;
            }
            const uint8_t* row = from.Row(from_y);
            switch (size) {
                case 0:
                    result.SetPixel(x, y, GetColorIndexLine(row, from_x, from.bits));
                    break;
                case 1:
                    to[x] = row[from_x];
                    break;
                case 2:
                    std::memcpy(to + 2 * x, row + 2 * from_x, 2);
                    break;
                case 3:
                    std::memcpy(to + 3 * x, row + 3 * from_x, 3);
                    break;
                case 4:
                    std::memcpy(to + 4 * x, row + 4 * from_x, 4);
                    break;
                default:
                    std::memcpy(to + size * x, row + size * from_x, size_t(size));
            }
            if (plane)
                plane[x] =
                    source.transparency[size_t(from_y) * size_t(source.AlphaLineBytes()) + size_t(from_x)];
        }
    }
    return true;
}
}  // namespace

bool TDibIG::Copia_Girando(const TDibIG& source, double angle, const TColorIG& outside, bool fill_outside,
                           const TColorIG& background, TMonitorProc* monitor) {
    if (!source.GetBits()) return false;
    TTurned t(*source.mem, angle);
    TDibIG result;
    // The mapping turns backwards, from target to source: left and top move the target pixel back
    // to the axes of the turn, then the opposite rotation is applied.
    bool whole = Turn(source, result, t.width, t.height, outside, fill_outside, background, monitor,
                      [&t](int x, int y, int& from_x, int& from_y) {
                          double xx = x + t.left, yy = y + t.top;
                          // Conversion to int cuts towards zero, so a position of -0.5 reads
                          // column or row 0 instead of counting as outside.
                          from_x = int(t.c * xx + t.s * yy), from_y = int(t.c * yy - t.s * xx);
                      });
    premultiplied = source.premultiplied;
    // The pixels are taken even when the turn was stopped, so on false this bitmap holds a partial
    // picture, or none if Crea failed. Working in a separate result also allows source to be this
    // same bitmap.
    TakePixels(result);
    return whole;
}

int64_t TDibIG::Tamanyo_Girado(double angle) const {
    if (!GetBits()) return -1;
    TTurned t(*mem, angle);
    // Padding of rows is not counted, and depths below 8 bits give 0. The 100 by 100 picture at 45
    // degrees with 24 bits gives 3 * 142 * 142 = 60492.
    return int64_t{mem->bits / 8} * t.width * t.height;
}

bool TDibIG::Copia_Girando_NSEW(const TDibIG& source, char direction, const TColorIG& outside,
                                bool fill_outside, const TColorIG& background, TMonitorProc* monitor) {
    // Only square pictures are accepted, so the quarter turns need no exchange of width and
    // height.
    if (!source.GetBits() || source.mem->width != source.mem->Rows()) return false;
    int n = source.mem->width, last = n - 1;
    TDibIG result;
    bool whole = Turn(source, result, n, n, outside, fill_outside, background, monitor,
                      [=](int x, int y, int& from_x, int& from_y) {
                          switch (direction) {
                              case 'E':
                                  // With 4 by 4 pixels, target (0, 0) comes from (0, 3): the first
                                  // column, read from its last row back, becomes the first row.
                                  from_x = y, from_y = last - x;
                                  break;
                              case 'W':
                                  from_x = last - y, from_y = x;
                                  break;
                              case 'S':
                                  from_x = last - x, from_y = last - y;
                                  break;
                              default:
                                  from_x = x, from_y = y;
                          }
                      });
    premultiplied = source.premultiplied;
    TakePixels(result);
    return whole;
}

void TDibIG::DesOrienta() {
    enum { kUpsideDown = 3, kTurnedLeft = 6, kTurnedRight = 8 };  // of EXIF
    const int orientation = GetOrientation();
    const bool lies = orientation == kTurnedLeft || orientation == kTurnedRight;
    if (!GetBits() || (!lies && orientation != kUpsideDown)) return;
    const int columns = mem->width, rows = mem->Rows();
    // A positive height stores the bottom row first, which mirrors the picture in memory, so a
    // clockwise turn on screen is the opposite one there.
    const bool clockwise = (orientation == kTurnedLeft) == (mem->height < 0);  // in the order of the rows
    // For 4 columns and 3 rows turned clockwise, the result is 3 by 4: its pixel (0, 0) comes from
    // (0, 2) and (2, 3) from (3, 0).
    const auto upright = [=](int x, int y, int& from_x, int& from_y) {
        if (!lies)
            from_x = columns - 1 - x, from_y = rows - 1 - y;
        else if (clockwise)
            from_x = y, from_y = rows - 1 - x;
        else
            from_x = columns - 1 - y, from_y = x;
    };
    TDibIG turned;
    if (!Turn(*this, turned, lies ? rows : columns, lies ? columns : rows, {}, false, {}, nullptr, upright))
        return;
    TakePixels(turned);
    // Clearing the mark after the pixels are in place keeps a second call from turning them again;
    // a failed turn leaves both as they were.
    SetOrientation(0);
}
