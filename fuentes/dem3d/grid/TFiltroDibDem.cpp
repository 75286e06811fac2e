/*
 * Turns tiles of 16-bit heights into colours or greys. Each sample is first brought to native byte
 * order with a single mark for holes, and from there it goes two ways: at full precision into the
 * slopes that darken a pixel, and rounded to steps of whole metres into its colour and the contour
 * lines. Contours are drawn last, over the finished colours. Neighbouring tiles supply the samples
 * just outside the borders; where one is missing, slopes make do with the tile itself and contours
 * leave the border pixel alone.
 */
#include "dem3d/grid/TFiltroDibDem.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "dem3d/grid/Tdem.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "settings/TConfig.h"

namespace {

// These index the neighbours that callers pass in as well as Beyond, so the order can't change
// here alone.
enum Side { SIDE_Above, SIDE_Below, SIDE_Left, SIDE_Right };
// Brightness is in parts of 256, as Packed shifts by 8: level ground keeps 232/256 of its colour,
// about nine tenths, which leaves room for slopes facing the light to be brighter.
constexpr int kLevelBrightness = 232, kUnshadedBrightness = 230, kDarkestColour = 10, kDarkestGrey = 64;
constexpr int kHoleHeight = -1, kRgb565 = 565;
// The step of a hole is the greatest value on purpose: DrawContours looks for a lower neighbour,
// so a hole never makes the land beside it black.
constexpr int16_t kHoleSample = INT16_MIN, kHoleStep = INT16_MAX;  // they fit no height
const TColorIG HoleColour(190, 190, 190);                          // neither land nor sea

int ColourStep() { return TruncInt(float(Config->DEM.Salto_Color_Todo_DEM)); }
bool WithContours() {
    return Config->DEM.Pintar_Curvas_Nivel_DEM && ColourStep() >= TFiltroDibDemBase::kLeastContourStep;
}

bool ShadesItself() {
    return Config->DEM.Sombreado_Todo_DEM != LIGHT_None && !Config->Mapa.DrawMapsShadingRelief;
}

bool LitFromTheSide() {
    const int light = Config->DEM.Sombreado_Todo_DEM;
    return light == LIGHT_West || light == LIGHT_East;
}

// The samples just beyond a tile's sides, in the order of Side; none where nothing is known of them.
using Beyond = std::array<std::vector<int16_t>, 4>;

// How much darker than level ground each sample of a tile is. Beside a hole it counts as level.
class Slopes {
public:
    // Keeps a pointer to the heights and a reference to the borders, so both must outlive it. The
    // shift divides by a power of two near the distance. For 60 metres, bit_width is 6 and the
    // shift -2: a drop of 10 metres gives 10 * 4 = 40. With 6 fraction bits the shift is 4, and
    // the same drop, now 640, gives 40 again.
    Slopes(std::span<const int16_t> heights, int width, const Beyond& beyond, double twoSamplesMetres,
           HeightUnit unit)
        : heights_(heights.data()),
          beyond_(beyond),
          width_(width),
          height_(int(heights.size()) / width),
          shift_(int(std::bit_width(unsigned(std::max(TruncInt(twoSamplesMetres), 0)))) - 8 +
                 unit.fractionBits),
          darkness_(size_t(width)) {
        const int light = Config->DEM.Sombreado_Todo_DEM;
        sideways_ = LitFromTheSide();
        // Positive means darker. Differences takes north minus south or west minus east, so ground
        // falling away from a northern or western light darkens; the other two lights turn the
        // sign.
        sign_ = light == LIGHT_South || light == LIGHT_East ? -1 : 1;
    }

    // The result is a view of one buffer that the next call overwrites.
    std::span<const int> Row(int y) {
        const int16_t* row = heights_ + y * width_;
        if (!sideways_) {
            const int16_t* const above = y > 0 ? row - width_ : Sample(SIDE_Above, 0);
            const int16_t* const below = y < height_ - 1 ? row + width_ : Sample(SIDE_Below, 0);
            // At an unknown border the row stands in for its missing neighbour. The distance is
            // then one sample instead of two, so the shift drops by one to double the difference.
            Differences(above ? above : row, below ? below : row, 0, width_, shift_ - !(above && below));
        } else if (width_ > 1) {
            const int16_t *const left = Sample(SIDE_Left, y), *const right = Sample(SIDE_Right, y);
            Differences(left ? left : row, row + 1, 0, 1, shift_ - !left);
            Differences(row, row + 2, 1, width_ - 2, shift_);
            Differences(row + width_ - 2, right ? right : row + width_ - 1, width_ - 1, 1, shift_ - !right);
        }
        return darkness_;
    }

private:
    const int16_t* Sample(Side side, int i) const {
        return beyond_[side].empty() ? nullptr : beyond_[side].data() + i;
    }

    void Differences(const int16_t* a, const int16_t* b, int from, int count, int shift) {
        // A negative shift multiplies and a positive one divides, so just one of the two has an
        // effect.
        const int factor = sign_ << std::max(-shift, 0), right = std::max(shift, 0);
        int* out = darkness_.data() + from;
        for (int i = 0; i < count; i++) {
            const bool known = a[i] != kHoleSample && b[i] != kHoleSample;
            out[i] = known ? (a[i] - b[i]) * factor >> right : 0;
        }
    }

    const int16_t* heights_;
    const Beyond& beyond_;
    int width_, height_, shift_, sign_;
    bool sideways_;
    std::vector<int> darkness_;
};

// The colours from `low` to `high`, so that the scale isn't locked while a tile is coloured.
std::vector<TColorIG> ColoursBetween(int low, int high) {
    // Needs low <= high. The colour of a height is found at index height - low.
    std::vector<int16_t> heights(size_t(high - low + 1));
    for (int height = low; int16_t & next : heights) next = int16_t(height++);
    std::vector<TColorIG> colours(heights.size());
    const TCriticalSectionZKVEntra lock(colores_hipsometricos.crit);
    colores_hipsometricos.InitFast();
    colores_hipsometricos.ColourRow(std::span<const int16_t>(heights), colours.data());
    return colours;
}

uint16_t Packed(TColorIG colour, int brightness) {
    // A channel of 190 at brightness 230 becomes 43700 >> 8 = 170. The cap at 255 keeps a bright
    // channel from spilling into the bits of the next one.
    const auto lit = [brightness](int channel) { return std::min(channel * brightness >> 8, 255); };
    return uint16_t(lit(colour.Red()) >> 3 << 11 | lit(colour.Green()) >> 2 << 5 | lit(colour.Blue()) >> 3);
}

bool HoldsHeights(const TDibIG& tile) { return tile.GetBits() && tile.Bits_Per_Pixel() == 16; }

}  // namespace

// Rounds towards zero, but land never falls to sea level: with steps of 20, a height of 15 becomes
// 0, then 1, then 2, while -15 becomes 0. So the coast still gets its contour line.
int16_t TFiltroDibDemBase::ReduceVal(int height, int step) const {
    if (height == noData) height = kHoleHeight;
    const int reduced = step < 2     ? height
                        : height > 0 ? std::max(height / step * step, 1)
                                     : height / step * step;
    return int16_t(reduced == 1 ? 2 : reduced);
}

// Compares with noData before the unit is applied, as the mark is a raw sample and not a height in
// metres.
inline int16_t TFiltroDibDemBase::Height(const TDibIG& tile, int x, int y) const {
    const int16_t height = GetAlt(reinterpret_cast<const uint16_t*>(tile.mem->Row(y))[x]);
    return height < Tdem::kLowestHeight || height == noData ? kHoleSample : height;
}

inline int16_t TFiltroDibDemBase::Step(int16_t height, int step) const {
    return height == kHoleSample ? kHoleStep : ReduceVal(unit.Metres(height), step);
}

std::vector<int16_t> TFiltroDibDemBase::Heights(const TDibIG& tile) const {
    const int width = tile.Width(), rows = std::abs(tile.Height());
    std::vector<int16_t> heights(size_t(width) * size_t(rows));
    int16_t* out = heights.data();
    for (int y = 0; y < rows; y++)
        for (int x = 0; x < width; x++) *out++ = Height(tile, x, y);
    return heights;
}

// Only the sides that the light asks for.
std::array<std::vector<int16_t>, 4> TFiltroDibDemBase::Borders(const TDibIG& tile,
                                                               TDibIG** neighbours) const {
    Beyond beyond;
    for (const Side side :
         LitFromTheSide() ? std::array{SIDE_Left, SIDE_Right} : std::array{SIDE_Above, SIDE_Below}) {
        const TDibIG* const other = neighbours ? neighbours[side] : nullptr;
        if (!other || !HoldsHeights(*other)) continue;
        const int rows = other->mem->Rows(), width = other->Width();
        // A neighbour of another length along the shared side is passed over, as Slopes reads one
        // sample for each of the tile's rows or columns.
        if (LitFromTheSide() ? rows != tile.mem->Rows() : width != tile.Width()) continue;
        if (LitFromTheSide())
            for (int y = 0; y < rows; y++)
                beyond[side].push_back(Height(*other, side == SIDE_Left ? width - 1 : 0, y));
        else
            for (int x = 0; x < width; x++)
                beyond[side].push_back(Height(*other, x, side == SIDE_Above ? rows - 1 : 0));
    }
    return beyond;
}

bool TFiltroDibDemBase::Shade(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale) const {
    if (!HoldsHeights(source) || !result.Crea(source.Width(), source.Height(), 8)) return false;
    result.Crea_Paleta_Grises();
    const std::vector<int16_t> heights = Heights(source);
    const Beyond beyond = Borders(source, neighbours);
    Slopes slopes(heights, source.Width(), beyond, twiceCell * scale, unit);
    for (int y = 0; y < result.mem->Rows(); y++)
        std::ranges::transform(slopes.Row(y), result.mem->Row(y), [](int darkness) {
            // A darkness of 40 gives the grey 192; a slope that faces the light with -40 would
            // give 272 and is held at 255.
            return uint8_t(std::clamp(kLevelBrightness - darkness, kDarkestGrey, 255));
        });
    return true;
}

bool TFiltroDibDemBase::Colour(const TDibIG& source, TDibIG& result, TDibIG** neighbours,
                               double scale) const {
    // Already at this brightness a channel of 1 reaches 255, and 255 times it still fits an int.
    constexpr int kSaturating = 1 << 16;
    const int width = source.Width(), step = ColourStep();
    if (!HoldsHeights(source) || !result.Crea(width, source.Height(), 16, kRgb565)) return false;
    const bool shaded = ShadesItself();

    const std::vector<int16_t> heights = Heights(source);
    std::vector<int16_t> steps(heights.size());
    int low = INT16_MAX, high = INT16_MIN;
    for (size_t i = 0; i < heights.size(); i++) {
        steps[i] = Step(heights[i], step);
        if (steps[i] == kHoleStep) continue;
        low = std::min<int>(low, steps[i]), high = std::max<int>(high, steps[i]);
    }
    // A tile of nothing but holes leaves low above high and the table empty; the loop below then
    // takes HoleColour and never indexes it.
    const std::vector<TColorIG> colours = low > high ? std::vector<TColorIG>() : ColoursBetween(low, high);

    const Beyond beyond = Borders(source, neighbours);
    Slopes slopes(heights, width, beyond, twiceCell * scale, unit);
    for (int y = 0; y < result.mem->Rows(); y++) {
        const int16_t* row = steps.data() + y * width;
        const int* darkness = shaded ? slopes.Row(y).data() : nullptr;
        auto* out = reinterpret_cast<uint16_t*>(result.mem->Row(y));
        for (int x = 0; x < width; x++)
            out[x] = Packed(row[x] == kHoleStep ? HoleColour : colours[size_t(row[x] - low)],
                            shaded ? std::clamp(kLevelBrightness - darkness[x], kDarkestColour, kSaturating)
                                   : kUnshadedBrightness);
    }
    if (WithContours()) DrawContours(steps, neighbours, step, result);
    return true;
}

// A pixel is black where it lies a step higher than one beside it. Holes have no outline.
void TFiltroDibDemBase::DrawContours(std::span<const int16_t> steps, TDibIG** neighbours, int step,
                                     TDibIG& result) const {
    const int width = result.Width(), rows = result.mem->Rows();
    const auto beyond = [&](Side side, int x, int y) -> std::optional<int> {
        const TDibIG* tile = neighbours ? neighbours[side] : nullptr;
        if (!tile || !HoldsHeights(*tile)) return {};
        if (side == SIDE_Above) y = tile->mem->Rows() - 1;
        if (side == SIDE_Left) x = tile->Width() - 1;
        if (x >= tile->Width() || y >= tile->mem->Rows()) return {};
        return Step(Height(*tile, x, y), step);
    };
    for (int y = 0; y < rows; y++) {
        const int16_t* row = steps.data() + y * width;
        const bool top = y == 0, bottom = y == rows - 1;
        // The four corner pixels are left out. Of two steps side by side only the higher is
        // blackened, so 100 beside 80 gives a line one pixel wide.
        for (int x = top || bottom; x < width - (top || bottom); x++) {
            const std::optional<int> above = top ? beyond(SIDE_Above, x, 0) : row[x - width];
            const std::optional<int> below = bottom ? beyond(SIDE_Below, x, 0) : row[x + width];
            const std::optional<int> left = x == 0 ? beyond(SIDE_Left, 0, y) : row[x - 1];
            const std::optional<int> right = x == width - 1 ? beyond(SIDE_Right, 0, y) : row[x + 1];
            if (row[x] != kHoleStep && above && below && left && right &&
                row[x] > std::min({*above, *below, *left, *right}))
                reinterpret_cast<uint16_t*>(result.mem->Row(y))[x] = 0;
        }
    }
}

// Shading goes on across the border of two tiles, and so do contour lines.
bool TFiltroDibDem::Requiere_Vecinos(int mode) const {
    return mode == TCeldaRaster_BASE::kReliefShading || WithContours() || ShadesItself();
}

bool TFiltroDibDem::Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale,
                                  TMonitorProc*, int mode, const TMatriz3*) {
    return mode == TCeldaRaster_BASE::kFiltered ? Colour(source, result, neighbours, scale)
                                                : Shade(source, result, neighbours, scale);
}
