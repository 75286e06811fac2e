// The rasterizer's fast code against plain loops that follow the rules one pixel at a time, byte for byte.
#include <gtest/gtest.h>

#include <list>

#include "drawing/Sheet.h"
#include "drawing/software/BlitsTogether.h"
#include "drawing/software/PixelRows.h"

namespace {

// One generator with a fixed seed feeds all the tests here, so what a test sees depends on the
// numbers drawn before it, in other tests too. A round that fails comes back only in a run of the
// same tests in the same order.
std::mt19937 rnd(7);
int In(int from, int to) { return std::uniform_int_distribution<int>(from, to)(rnd); }

// The channels one by one.
uint32_t Over(uint32_t dst, uint32_t src, int a) {
    uint32_t out = 0;
    for (int k = 0; k < 24; k += 8) {
        uint32_t d = dst >> k & 255, s = src >> k & 255;
        // Opacities 127 and 128 are a plain average; the others divide by 256, and the lowest
        // channel alone gets 1 more before that. For d = 200, s = 100, a = 64 the upper channels
        // give (200 * 191 + 100 * 64) / 256 = 174. Even a = 255 turns 255 into 254.
        out |= (a == 127 || a == 128 ? (d + s) / 2 : (d * (255 - a) + s * a + (k == 0)) / 256) << k;
    }
    return out;
}
uint32_t OverPremultiplied(uint32_t dst, uint32_t src, int keep) {
    // 255 keeps the target whole, whatever src holds, and must be caught here: the formula would
    // make 255 * 255 >> 8 = 254 of a target of 255.
    if (keep == 255) return dst;
    uint32_t out = 0;
    // src is already multiplied by its alpha, so it is added as it is. For 200 with keep = 128 and
    // a source of 50: (200 * 128 >> 8) + 50 = 150.
    for (int k = 0; k < 32; k += 8) out |= (((dst >> k & 255) * keep >> 8) + (src >> k & 255)) << k;
    return out;
}

TEST(FastRaster, TranslucentRowsOfEveryOpacity) {
    std::vector<uint32_t> dst(61), want(61);
    for (int a = 0; a < 256; a++) {
        const uint32_t src = rnd();
        TColor16PMAsh colour;
        TRasterizerZKV16::MultiplicaColorAlpha(src, a, colour);
        for (size_t i = 0; i < dst.size(); i++) want[i] = Over(dst[i] = rnd(), src, a);
        BlendColour(dst.data(), int(dst.size()), colour);
        ASSERT_EQ(dst, want) << a;
    }
}

TEST(FastRaster, RowsOfPictures) {
    std::vector<uint32_t> dst(1021), src(1021), by_alpha(1021), by_mask(1021);
    std::vector<uint8_t> mask(1021);
    for (size_t i = 0; i < dst.size(); i++) {
        dst[i] = rnd();
        // A fifth of the pixels are quite clear, a fifth opaque. The mask on the next line has a
        // cycle of 7, which shares no factor with 5, so every pairing of these cases comes up.
        src[i] = i % 5 == 0 ? rnd() & 0xffffff : i % 5 == 1 ? rnd() | 0xff000000 : rnd();
        mask[i] = uint8_t(i % 7 == 0 ? 255 : i % 7 == 1 ? 0 : rnd());
        by_alpha[i] = OverPremultiplied(dst[i], src[i], 255 - int(src[i] >> 24));
        // The mask says what stays: 255 keeps the target, 0 replaces it, and the alpha in src
        // plays no part.
        by_mask[i] = OverPremultiplied(dst[i], src[i], mask[i]);
    }
    std::vector<uint32_t> out = dst;
    BlendPicture(out.data(), src.data(), int(out.size()));
    EXPECT_EQ(out, by_alpha);
    BlendPictureMask(dst.data(), src.data(), mask.data(), int(dst.size()));
    EXPECT_EQ(dst, by_mask);
}

// Dashes tested pixel by pixel, from line to line.
TEST(FastRaster, ThinLinesOfEveryStyle) {
    struct {
        int style, bits, unit;  // unit: pixels to a bit, of lines one pixel wide
    } cases[] = {{0, 0xff, 4}, {1, 0xee, 4}, {2, 0xaa, 4}, {3, 0x3a, 4},
                 {4, 0xea, 4}, {5, 0xaa, 2}, {12, 0xaa, 1}};
    for (const auto& k : cases) {
        Sheet c(200, 150);
        c.r.SetLineStyle(k.style);
        std::vector<uint32_t> want = c.Pixels();
        int counter = 0;
        // Each pixel of a line advances the counter, gaps too, and the next line goes on from
        // there. With 0xee and unit 4, pixels 0 to 3 are off, 4 to 15 on, 16 to 19 off.
        auto put = [&](int x, int y, uint32_t pixel) {
            const bool on = k.bits >> (counter++ % 256 / k.unit % 8) & 1;
            if (on && x >= 0 && x < 200 && y >= 0 && y < 150) want[size_t(y * 200 + x)] = pixel;
        };
        // The number of the line is its colour, so a wrong pixel tells which line it came from.
        for (uint32_t pixel = 1; pixel < 500; pixel++) {
            TPointIG a(In(0, 199), In(0, 149)), b(In(0, 199), In(0, 149));
            if (In(0, 5) == 0) b.y = a.y;
            if (a == b) continue;
            c.r.Line1(a, b, pixel);
            const int ax = std::abs(b.x - a.x), ay = std::abs(b.y - a.y);
            if (ax == 0 || ay == 0) {  // in order, without the end given second
                const TPointIG step((b.x > a.x) - (b.x < a.x), (b.y > a.y) - (b.y < a.y));
                std::vector<TPointIG> line;
                for (TPointIG p = a; p != b; p += step) line.push_back(p);
                // Lines to the left or up take their dashes from the other end: from x = 5 to 2
                // the pixels are 5, 4, 3 but are counted 3, 4, 5.
                if (step.x < 0 || step.y < 0) std::ranges::reverse(line);
                for (const TPointIG& p : line) put(p.x, p.y, pixel);
                continue;
            }
            if (ax < ay ? b.y < a.y : b.x < a.x) std::swap(a, b);
            const int side = (ax < ay ? b.x < a.x : b.y < a.y) ? -1 : 1;
            // Steps along the longer axis for each step across, in 1/256. 10 by 4 gives 640: rest
            // goes 640, 384, 128, -128, so the fourth pixel is the first one set over. The divisor
            // is never 0, as level and upright lines are done above.
            const int inc = std::max(ax, ay) * 256 / std::min(ax, ay);
            int rest = inc;
            // Steep lines include their last pixel, flat ones stop before it.
            for (TPointIG p = a; ax < ay ? p.y <= b.y : p.x < b.x; rest -= 256) {
                int& across = ax < ay ? p.x : p.y;
                if (rest <= 0) across += side, rest += inc;
                put(p.x, p.y, pixel);
                (ax < ay ? p.y : p.x)++;
            }
        }
        ASSERT_EQ(c.Pixels(), want) << k.style;
    }
}

// Every edge looked at in every row.
std::vector<uint32_t> PlainPolygon(const Sheet& c, std::vector<std::vector<TPointIG>> rings, bool by_x,
                                   uint32_t pixel, int alpha) {
    std::vector<uint32_t> out = c.Pixels();
    int lowest = INT_MIN;
    for (auto& ring : rings)
        for (auto& p : ring) {
            // Swapping x and y lets the same loops fill by columns; the swap is undone where the
            // pixel is written.
            if (by_x) std::swap(p.x, p.y);
            lowest = std::max(lowest, p.y);
        }
    for (int row = 0; row < (by_x ? c.r.width : c.r.height); row++) {
        std::vector<int64_t> cross;
        for (const auto& ring : rings)
            for (size_t i = 0; i < ring.size(); i++) {
                TPointIG a = ring[i], b = ring[(i + 1) % ring.size()];
                if (a.y > b.y) std::swap(a, b);
                // An edge holds its upper row but not its lower one, so that a corner between two
                // edges is not counted twice. Only in the lowest row of all the rings does the
                // lower end count as well, or that row would stay empty.
                if (a.y == b.y || row < a.y || !(row < b.y || (row == b.y && row == lowest))) continue;
                // The slope is cut to 1/1024 before it is multiplied, and that loss belongs to the
                // rule: 10 across in 3 rows gives 3413, and in row 3 10239 >> 10 = 9, not 10.
                int64_t slope = (int64_t{b.x} - a.x) * 1024 / (int64_t{b.y} - a.y);
                cross.push_back(a.x * int64_t{1024} + (int64_t{row} - a.y) * slope);
            }
        // Crossings of all the rings are sorted together and filled in pairs, so a ring inside
        // another cuts a hole.
        std::ranges::sort(cross);
        for (size_t i = 0; i + 1 < cross.size(); i += 2)
            for (int at = 0; at < (by_x ? c.r.height : c.r.width); at++) {
                // Both ends of a span are filled. Two spans that meet in one pixel blend it twice,
                // because p is read from out.
                if (at < cross[i] >> 10 || at > cross[i + 1] >> 10) continue;
                const int x = by_x ? row : at, y = by_x ? at : row;
                if (x < c.r.clip.left || x >= c.r.clip.right || y < c.r.clip.top || y >= c.r.clip.bottom)
                    continue;
                uint32_t& p = out[size_t(y * c.r.width + x)];
                p = alpha ? Over(p, pixel, alpha) : pixel;
            }
    }
    return out;
}

TEST(FastRaster, PolygonsOfEverySizeAndPlace) {
    for (int round = 0; round < 600; round++) {
        Sheet c(In(1, 90), In(1, 90));
        c.Randomise(rnd);
        if (round % 3 == 0) c.r.SelectClipRect({In(-5, 50), In(-5, 50), In(10, 100), In(10, 100)});
        // One round in ten uses coordinates near the limits of int: each fits, but the difference
        // of two can reach 4'000'000'000 and does not.
        const int reach = round % 10 == 0 ? 2'000'000'000 : round % 4 == 0 ? 30 : 200;
        std::vector<std::vector<TPointIG>> rings(size_t(In(1, 3)));
        std::vector<TPointIG> all;
        std::vector<int> counts;
        for (auto& ring : rings) {
            for (int n = In(1, round % 50 == 0 ? 300 : 12); n > 0; n--)
                ring.push_back({In(-reach, reach), In(-reach, reach)});
            if (In(0, 1)) ring.push_back(ring.front());
            all.insert(all.end(), ring.begin(), ring.end());
            counts.push_back(int(ring.size()));
        }
        const uint32_t pixel = rnd() & 0xffffff;
        const int alpha = round % 2 ? 90 : 0;

        // The expected picture starts from the present pixels, so it has to be made before the
        // sheet is drawn on.
        const std::vector<uint32_t> before = c.Pixels(), many = PlainPolygon(c, rings, false, pixel, alpha);
        c.r.PolyPolygonY(all.data(), counts.data(), int(counts.size()), pixel, alpha);
        ASSERT_EQ(c.Pixels(), many) << round;

        std::ranges::copy(before, c.r.pixels);
        const auto by_rows = PlainPolygon(c, {rings[0]}, false, pixel, alpha);
        c.r.PolygonY(all.data(), counts[0], pixel, false, alpha);
        ASSERT_EQ(c.Pixels(), by_rows) << round;

        std::ranges::copy(before, c.r.pixels);
        const auto by_columns = PlainPolygon(c, {rings[0]}, true, pixel, alpha);
        c.r.PolygonX(all.data(), counts[0], pixel, false, alpha);
        ASSERT_EQ(c.Pixels(), by_columns) << round;
        ASSERT_TRUE(c.MarginIntact());
    }
}

// A picture to draw, with its rows padded to 32 bits.
struct Picture {
    std::vector<uint8_t> bytes, mask;
    std::vector<uint32_t> palette;
    TRasterizerZKV view;

    // Rows take whole groups of 4 bytes: 5 pixels of 24 bits are 120 bits, (120 + 31) / 32 * 4 =
    // 16 bytes. The mask has a byte for each pixel and rows padded to 32.
    Picture(int width, int height, int bits)
        : bytes(size_t((width * bits + 31) / 32 * 4 * height)), palette(256) {
        for (auto& b : bytes) b = uint8_t(rnd());
        for (auto& p : palette) p = rnd();
        if (bits == 32)  // colours multiplied by their alpha
            for (size_t i = 0; i < bytes.size(); i += 4)
                for (int k = 0; k < 3; k++) bytes[i + k] = uint8_t(bytes[i + k] * bytes[i + 3] / 255);
        mask.resize(size_t((width + 31) / 32 * 32 * height));
        for (auto& m : mask) m = uint8_t(rnd() % 3 ? rnd() : 255);
        EXPECT_TRUE(
            view.InitEx(width, height, 565, bytes.data(), bits, palette.data(), bits <= 8 ? 1 << bits : 0));
    }
    uint32_t At(int x, int y) const {
        const uint8_t* row = &bytes[bytes.size() / size_t(view.height) * size_t(y)];
        auto entry = [this](int i) { return palette[size_t(i)] & 0xffffff; };
        switch (view.bits) {
            case 1:
                // The leftmost pixel is the highest bit; with 4 bits a pixel it is the upper half
                // of the byte.
                return entry(row[x / 8] >> (7 - x % 8) & 1);
            case 4:
                return entry(x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4);
            case 8:
                return entry(row[x]);
            case 16: {
                int v = row[2 * x] | row[2 * x + 1] << 8;
                // Fields of 5, 6 and 5 bits are shifted up with zeros below, so full white is
                // 0xF8FCF8 and not 0xFFFFFF.
                return uint32_t((v & 31) << 3 | (v >> 5 & 63) << 10 | (v >> 11) << 19);
            }
            case 24:
                return uint32_t(row[3 * x] | row[3 * x + 1] << 8 | row[3 * x + 2] << 16);
            default:
                return uint32_t(row[4 * x] | row[4 * x + 1] << 8 | row[4 * x + 2] << 16) |
                       uint32_t(row[4 * x + 3]) << 24;
        }
    }
    // Between four pixels; x and y in 1/256 of a pixel. The top byte: what stays of the target.
    uint32_t Filtered(int64_t x, int64_t y) const {
        const int x0 = int(x >> 8), y0 = int(y >> 8), x1 = std::min(x0 + 1, view.width - 1);
        const int y1 = std::min(y0 + 1, view.height - 1);
        // The weights of a pair add up to 256 and of all four to 65536, hence the shift by 16.
        // Halfway between 100 and 200: (100 * 128 + 200 * 128) * 256 >> 16 = 150.
        const uint32_t a1 = x & 255, b1 = y & 255, a0 = 256 - a1, b0 = 256 - b1;
        uint32_t out = 0;
        for (int k = 0; k < 32; k += 8) {
            auto c = [&](int px, int py) { return At(px, py) >> k & 255; };
            out |=
                ((c(x0, y0) * a0 + c(x1, y0) * a1) * b0 + (c(x0, y1) * a0 + c(x1, y1) * a1) * b1) >> 16 << k;
        }
        // Turns the alpha into 255 minus alpha, which PlainBlit hands on as keep.
        return view.bits == 32 ? out ^ 0xff000000 : out;
    }
};

// Pixel by pixel, with the position in the source in 1/65536.
std::vector<uint32_t> PlainBlit(const Sheet& c, const Picture& p, TRectIG box, TRectIG src,
                                const TMatriz3int& m, bool mask, int alpha) {
    std::vector<uint32_t> out = c.Pixels();
    const int w = p.view.width, h = p.view.height;
    src = {std::clamp(src.left, 0, w), std::clamp(src.top, 0, h), std::clamp(src.right, 0, w),
           std::clamp(src.bottom, 0, h)};
    // After the clamp the part grows by one pixel on each side where the picture goes on, except
    // that a right or bottom edge just one short of the border stays where it is.
    src = {src.left - (src.left > 0), src.top - (src.top > 0), src.right + (src.right < w - 1),
           src.bottom + (src.bottom < h - 1)};
    const bool by_mask = mask && p.view.bits != 32;
    // Filtering needs steps of at most half a source pixel, 0x8000, from one target pixel to the
    // next in a row. Pictures of 32 bits must also be no larger than 64 by 64.
    const bool filter = c.r.smooth_scaling && !by_mask && std::abs(m.m[0]) <= 0x8000 &&
                        std::abs(m.m[3]) <= 0x8000 && (p.view.bits != 32 || (w <= 64 && h <= 64));
    for (int y = std::max(box.top, 0); y < std::min(box.bottom, c.r.height); y++)
        for (int x = std::max(box.left, 0); x < std::min(box.right, c.r.width); x++) {
            const int64_t sx = int64_t{m.m[0]} * x + int64_t{m.m[1]} * y + m.m[2] + 127;
            const int64_t sy = int64_t{m.m[3]} * x + int64_t{m.m[4]} * y + m.m[5] + 127;
            if (sx < src.left * 65536 || sx >= src.right * 65536 || sy < src.top * 65536 ||
                sy >= src.bottom * 65536)
                continue;
            const int px = int(sx >> 16), py = int(sy >> 16);
            uint32_t colour = filter ? p.Filtered(sx >> 8, sy >> 8) : p.At(px, py);
            uint32_t& dst = out[size_t(y * c.r.width + x)];
            const uint32_t below = alpha == 257 ? 0xffffff : dst;  // multiplied by white it stays
            uint32_t result = colour;
            if (p.view.bits == 32) {
                result = OverPremultiplied(below, colour, filter ? colour >> 24 : 255 - (colour >> 24));
            } else if (by_mask) {
                const int keep = p.mask[size_t(py * p.view.MaskStride() + px)];
                result = OverPremultiplied(below, colour, keep);
            }
            if (alpha == 257)
                dst = MultFuncM2(result, dst);
            else
                dst = alpha == 255 ? result : AlphaFuncM2(result, dst, alpha);
        }
    return out;
}

TEST(FastRaster, PicturesOfEveryDepthScaledAndTurned) {
    for (int round = 0; round < 1500; round++) {
        const int depths[] = {1, 4, 8, 16, 24, 32, 32}, bits = depths[round % 7];
        Sheet c(In(1, 400), In(1, 60));
        c.Randomise(rnd);
        c.r.smooth_scaling = In(0, 2);
        Picture p(In(1, 70), In(1, 70), bits);
        const bool mask = In(0, 3) == 0;
        const uint8_t* bytes = mask ? p.mask.data() : nullptr;
        const TRectIG src(In(-2, 20), In(-2, 20), In(21, 75), In(21, 75));

        // Straight, also mirrored, reduced and enlarged.
        TRectIG dest(In(-60, 60), In(-60, 60), In(61, 460), In(61, 300));
        if (In(0, 3) == 0) dest = TRectIG(TPointIG{dest.left, dest.top}, TSizeIG{src.Ancho(), src.Alto()});
        if (In(0, 4) == 0) std::swap(dest.left, dest.right);
        TMatriz3int m;
        // Only a mirrored target may be refused a matrix, and then Blt is not compared in this
        // round.
        ASSERT_TRUE(m.CalcMatrixRectToRect(src, dest) || dest.left > dest.right);
        if (m.CalcMatrixRectToRect(src, dest)) {
            TRectIG box = dest;
            box.Normalize();
            const auto want = PlainBlit(c, p, box, src, m, mask, 255);
            c.r.Blt(dest, src, p.view, bytes);
            ASSERT_EQ(c.Pixels(), want) << round << " bits " << bits;
        }

        // Turned and sheared.
        for (int i : {0, 1, 3, 4}) m.m[i] = In(-100000, 100000);
        m.m[2] = In(-1, 40) << 16;
        m.m[5] = In(-1, 40) << 16;
        m.m[6] = m.m[7] = 0;
        m.m[8] = 65536;
        const int alphas[] = {255, 257, 0, 100, 128}, alpha = alphas[In(0, 4)];
        TRectIG box(-5, -5, 500, 500), part = src;
        const auto want = PlainBlit(c, p, box, src, m, mask, alpha);
        EXPECT_TRUE(c.r.BltMatrix2(box, part, p.view, m, bytes, alpha));
        ASSERT_EQ(c.Pixels(), want) << round << " bits " << bits << " alpha " << alpha;
        ASSERT_TRUE(c.MarginIntact());
    }
}

TEST(FastRaster, PicturesTogetherAsOneByOne) {
    Sheet together(1200, 900), one_by_one(1200, 900);
    std::list<Picture> pictures;
    std::vector<TRectIG> places;
    for (const int bits : {24, 8, 32, 16, 32, 24}) {
        pictures.emplace_back(In(20, 90), In(20, 90), bits);
        // Left and top end at 300, right begins at 600 and bottom at 500, so all six overlap in
        // the middle and the order of drawing shows.
        places.emplace_back(In(-60, 300), In(-60, 300), In(600, 1300), In(500, 1000));
    }
    const auto draw = [&](Sheet& sheet) {
        auto place = places.begin();
        for (const Picture& p : pictures)
            sheet.r.Blt(*place++, {0, 0, p.view.width, p.view.height}, p.view, nullptr,
                        p.view.bits == 16 ? 90 : 255);
    };
    draw(one_by_one);
    {
        // While this object lives the pictures are only collected, so the sheet is still untouched
        // at the check inside; they are painted when the block ends.
        const BlitsTogether all(&together.r);
        draw(together);
        EXPECT_EQ(together.Count(), 0);
    }
    EXPECT_EQ(together.Pixels(), one_by_one.Pixels());
}

// Beside it nothing is dimmed, and no line of it stays bright.
TEST(FastRaster, AVeilLiesOverAllThatAPictureCovers) {
    // The top byte marks free pixels: a 24-bit picture leaves 0 there, so none of its pixels can
    // equal kFree.
    constexpr uint32_t kFree = 0x55000000;
    constexpr int kOpacity = 136;
    Sheet bright(900, 90, kFree), dim(900, 90, kFree);
    const Picture p(17, 9, 24);
    const TRectIG place(403, 5, 880, 77);
    bright.r.Blt(place, {0, 0, 17, 9}, p.view, nullptr);
    dim.r.veil = kOpacity;
    dim.r.Blt(place, {0, 0, 17, 9}, p.view, nullptr);
    std::vector<uint32_t> want = bright.Pixels();
    for (uint32_t& pixel : want)
        if (pixel != kFree) pixel = AlphaFuncM2(0, pixel, kOpacity);
    EXPECT_EQ(dim.Pixels(), want);
}

TEST(FastRaster, AVeilLeavesWhatShinesThroughAPicture) {
    constexpr uint32_t kGround = 0x804020, kRed = 0xff0000;
    Sheet sheet(40, 10, kGround);
    Picture p(4, 1, 32);
    const uint32_t clearHalfAndFull[] = {0, 0x80800000, 0xff000000 | kRed, 0xff000000 | kRed};
    // Written after the view was set up, so the test counts on it reading bytes in place.
    std::memcpy(p.bytes.data(), clearHalfAndFull, sizeof clearHalfAndFull);
    // Without filtering each source pixel fills exactly 10 columns, and x = 5, 15 and 25 read the
    // first three: clear, half and full.
    sheet.r.smooth_scaling = false;
    sheet.r.veil = 128;
    sheet.r.Blt({0, 0, 40, 10}, {0, 0, 4, 1}, p.view, nullptr);
    const std::vector<uint32_t> pixels = sheet.Pixels();
    EXPECT_EQ(pixels[5] & 0xffffff, kGround);
    EXPECT_NEAR(int(pixels[15] >> 16 & 255), 64 + 64,
                2);  // half of the red is dimmed, half of the ground not
    EXPECT_NEAR(int(pixels[15] >> 8 & 255), 32, 2);
    EXPECT_NEAR(int(pixels[25] >> 16 & 255), 127, 2);
}

}  // namespace
