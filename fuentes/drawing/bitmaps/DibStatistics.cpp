// The colours of parts of a bitmap.
#include <cstdlib>

#include "drawing/bitmaps/TDibIG.h"
#include "drawing/bitmaps/TDibIGyMask.h"

void TMediaColores::Anyade(const TColorIG& c) {
    count++;
    sum[0] += c.Red(), sum[1] += c.Green(), sum[2] += c.Blue();
}

// Averages are cut to whole numbers, and with nothing added the default colour comes back instead
// of a division by zero.
TColorIG TMediaColores::Media() const {
    return count > 0 ? TColorIG(int(sum[0] / count), int(sum[1] / count), int(sum[2] / count)) : TColorIG();
}

void TMediaColores::AnyadeVarianza(const TColorIG& c, const TColorIG& mean) {
    auto square = [](int d) { return int64_t{d} * d; };
    count_variance++;
    squares[0] += square(c.Red() - mean.Red());
    squares[1] += square(c.Green() - mean.Green());
    squares[2] += square(c.Blue() - mean.Blue());
}

// Greys 10 and 20 around a mean of 15 give squares of 25 each, so the variance is 25.
int TMediaColores::Varianza() const {
    int64_t n = count_variance;
    return n > 0 ? int((squares[0] / n + squares[1] / n + squares[2] / n) / 3) : 0;
}

void TDibIG::Calcula_Color_Medio_Rect(const TRectIG& rect, TColorIG& mean, int& variance) const {
    TMediaColores colours;
    auto each = [&](auto f) {
        for (int y = rect.top; y < rect.bottom; y++)
            for (int x = rect.left; x < rect.right; x++) f(GetPixel(x, y));
    };
    // Two passes are needed, since the variance is measured from the finished mean. Right and
    // bottom are exclusive, and pixels beyond the bitmap count with GetPixel's default colour.
    each([&](const TColorIG& c) { colours.Anyade(c); });
    mean = colours.Media();
    each([&](const TColorIG& c) { colours.AnyadeVarianza(c, mean); });
    variance = colours.Varianza();
}

int Interseccion_y(double y, const vector2D& a, const vector2D& b) {
    // A level edge would divide by zero, so it answers with the x of its first end.
    return a.y == b.y ? TruncInt(a.x) : TruncInt(a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y));
}

TColorIG TDibIG::Calcula_Color_Triangulo(vector2D (&p)[3]) const {
    // Sorts the corners by y within the caller's array. The edge p[0]-p[2] then spans the full
    // height and bounds both halves, above and below p[1].
    int first = 0;
    for (int i = 1; i < 3; i++)
        if (p[i].y < p[first].y) first = i;
    std::swap(p[0], p[first]);
    if (p[1].y > p[2].y) std::swap(p[1], p[2]);

    TMediaColores colours;
    auto rows = [&](const vector2D& from, const vector2D& to) {
        for (int y = TruncInt(from.y); y < to.y; y++) {
            int a = Interseccion_y(y, from, to), b = Interseccion_y(y, p[0], p[2]);
            for (int x = std::min(a, b); x < std::max(a, b); x++) colours.Anyade(GetPixel(x, y));
        }
    };
    rows(p[0], p[1]);
    rows(p[1], p[2]);
    return colours.Media();
}

bool TDibIG::GetAllPixelsColor(TColorIG& color) const {
    int width = Width(), height = std::abs(Height());
    if (!width || !height || !Es_Ok(15)) return false;
    // Set before the comparison, so color holds the first pixel even when the answer is false.
    color = GetPixel(0, 0);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            if (GetPixel(x, y) != color) return false;
    return true;
}
