/*
 * Makes building records from features with a roof height, and packs the pictures of a cell's
 * buildings into one texture. Trata_Extras_y_Buildings takes the heights from the feature, and the
 * picture with its corners from the feature's name. Comprime_Texturas then goes through the
 * records of a cell, which must stand in the order of `cell.buildings`: a part with nearly one
 * colour keeps just its mean, and the others are straightened into an atlas that is reduced to 256
 * colours at most.
 */
#include "vectormaps/writer/TInfoAltsBuildingsCreator.h"

#include <map>

#include "drawing/imagefiles/TDibIGformat.h"
#include "files/folders/SafePaths.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapaPolilineas.h"
#include "vectormaps/writer/TTextureMergerDN.h"

namespace {

using Building = TInfoAltsBuildingsCreator;
using Corners = std::vector<vector2D>;

constexpr float kLowestBuilding = 0.5f, kLeastSlope = 0.1f;  // metres
constexpr uint16_t kLightGrey = 0xC618;                      // 5-6-5
constexpr int kPlainSpread = 10;                             // of the colours of a plain wall
constexpr int kWallCorners = 4;
constexpr int kTrueColour = 24, kBlueFirst = 321;
// In the order of a part's corners: 0 to 1 is the top edge, 3 to 2 the base.
constexpr Corners::value_type kWholePicture[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

// Held between 0 and 655.35 m, as 16 bits have no room for more: 12.346 m give 1235, and a
// negative height gives 0.
uint16_t Centimetres(double metres) {
    return uint16_t(std::clamp(std::round(metres * 100), 0.0, double(UINT16_MAX)));
}

// A part of a picture as an upright rectangle.
class Straightened {
public:
    // Corners come as fractions of the picture and are kept in pixels.
    Straightened(const TDibIG& picture, const Corners& corners) : picture_(picture) {
        const vector2D size(picture.Width(), std::abs(picture.Height()));
        for (const vector2D& corner : corners) quad_.emplace_back(corner.x * size.x, corner.y * size.y);
        // The fourth corner completes a parallelogram: (0,0), (1,0), (1,1) get (0,1).
        if (quad_.size() == 3) quad_.push_back(quad_[0] + quad_[2] - quad_[1]);
        // The lengths of the top and the left edge; a part without extent still has one pixel.
        width = std::max(int(distancia(quad_[0], quad_[1])), 1),
        height = std::max(int(distancia(quad_[0], quad_[3])), 1);
    }

    // Both run from 0 to 1. The point is found on the top and on the base edge first, then between
    // the two, which is what straightens a slanted part.
    TColorIG At(double across, double down) const {
        const vector2D top = quad_[0] + (quad_[1] - quad_[0]) * across,
                       base = quad_[3] + (quad_[2] - quad_[3]) * across, p = top + (base - top) * down;
        // The fraction 1 falls one pixel behind the last, and corners may lie outside the picture,
        // hence the clamps. With a positive height the rows are counted from the bottom, so the
        // row is turned round.
        const int rows = std::abs(picture_.Height()), row = std::clamp(int(p.y), 0, rows - 1);
        TColorIG colour = picture_.GetPixel(std::clamp(int(p.x), 0, picture_.Width() - 1),
                                            picture_.Height() < 0 ? row : rows - 1 - row);
        // True colours are stored blue first, whether or not the picture knows.
        if (picture_.Bits_Per_Pixel() > 16 && !picture_.blue_first) colour.Invierte_Rojo_Azul();
        return colour;
    }

    // Each pixel is the mean of `factor` x `factor` of the picture.
    void PaintInto(TDibIG& atlas, int left, int top, int factor) const {
        const int across = std::max(width / factor, 1), down = std::max(height / factor, 1);
        for (int y = 0; y < down; y++)
            for (int x = 0; x < across; x++) {
                int red = 0, green = 0, blue = 0;
                for (int i = 0; i < factor * factor; i++) {
                    // Reads the middles of the smaller squares: with `factor` 2 and 10 pixels
                    // across, pixel 0 is read at 0.025 and 0.075.
                    const TColorIG colour = At((x + (i % factor + 0.5) / factor) / across,
                                               (y + (i / factor + 0.5) / factor) / down);
                    red += colour.Red(), green += colour.Green(), blue += colour.Blue();
                }
                const int count = factor * factor;
                atlas.SetPixel(left + x, top + y, TColorIG(red / count, green / count, blue / count), -1);
            }
    }

    // Of a few hundred places; the answer is how much they differ.
    int MeanColour(TColorIG& mean) const {
        constexpr int kSteps = 24;
        TDibIG sample;
        sample.Crea(kSteps, -kSteps, kTrueColour, kBlueFirst);
        for (int y = 0; y < kSteps; y++)
            for (int x = 0; x < kSteps; x++)
                sample.SetPixel(x, y, At((x + 0.5) / kSteps, (y + 0.5) / kSteps), -1);
        int spread = 0;
        sample.Calcula_Color_Medio_Rect({0, 0, kSteps, kSteps}, mean, spread);
        return spread;
    }

    int width, height;

private:
    // Not owned: the picture must outlive this object.
    const TDibIG& picture_;
    Corners quad_;
};

// 256 colours for a picture: the box with the widest side is halved again and again. A true-colour atlas
// wouldn't fit into a cell.
std::vector<uint32_t> ChoosePalette(const TDibIG& picture) {
    constexpr size_t kMost = 256;
    using Colour = std::array<uint8_t, 3>;
    std::vector<Colour> colours;
    for (int y = 0; y < std::abs(picture.Height()); y++)
        for (int x = 0; x < picture.Width(); x++) {
            const TColorIG c = picture.GetPixel(x, y);
            colours.push_back({uint8_t(c.Red()), uint8_t(c.Green()), uint8_t(c.Blue())});
        }
    struct Box {
        // A stretch of the one vector above, which is reordered in place and must not grow once
        // there are boxes.
        std::span<Colour> colours;
        // The channel whose values lie furthest apart, and by how much; 0 when its colours are all
        // alike.
        int channel = 0, width = 0;
    };
    const auto boxOf = [](std::span<Colour> of) {
        Box box{of};
        for (int channel = 0; channel < 3; channel++) {
            const auto [low, high] = std::ranges::minmax(of, {}, [&](const Colour& c) { return c[channel]; });
            if (high[channel] - low[channel] > box.width)
                box.channel = channel, box.width = high[channel] - low[channel];
        }
        return box;
    };
    std::vector<Box> boxes{boxOf(colours)};
    while (boxes.size() < kMost) {
        const auto widest = std::ranges::max_element(boxes, {}, &Box::width);
        // If the widest box has a single colour, so have all the others, and the palette stays
        // shorter.
        if (!widest->width) break;
        // Taken out first, since the box is overwritten below with its own lower half.
        const std::span<Colour> all = widest->colours;
        const int channel = widest->channel;
        // Puts the lower values before the middle without a full sort. A box with some width has
        // two colours at least, so neither half is empty and the means below don't divide by zero.
        // Five colours become two and three.
        std::ranges::nth_element(all, all.begin() + all.size() / 2, {},
                                 [&](const Colour& c) { return c[channel]; });
        *widest = boxOf(all.first(all.size() / 2));
        boxes.push_back(boxOf(all.subspan(all.size() / 2)));
    }
    std::vector<uint32_t> palette;
    for (const Box& box : boxes) {
        std::array<uint64_t, 3> sum{};
        for (const Colour& c : box.colours)
            for (int channel = 0; channel < 3; channel++) sum[channel] += c[channel];
        const auto mean = [&](int channel) { return uint32_t(sum[channel] / box.colours.size()); };
        // Blue goes into the lowest byte: red 255, green 128, blue 0 give 0xFF8000.
        palette.push_back(mean(2) | mean(1) << 8 | mean(0) << 16);
    }
    return palette;
}

}  // namespace

// Reads corners such as "(0,0)|(1,0)|(1,1)"; an empty text or one of the two words ends the list.
// `picture` is set last, so after a malformed pair it is still empty, and the caller then takes
// the feature as one without a picture.
bool Building::LeeDeString(std::string_view name, std::string_view cornerText) {
    picture.clear(), corners.clear();
    while (!cornerText.empty() && cornerText != "uelo" && cornerText != "all") {
        const std::string pair(cornerText.substr(0, cornerText.find('|')));
        // Takes the bar away with the pair; the last pair has none, hence the minimum.
        cornerText.remove_prefix(std::min(pair.size() + 1, cornerText.size()));
        vector2D corner;
        int end = 0;
        // `end` is set only if the closing bracket was matched, and must then be the whole length:
        // "(0,1" leaves it 0, and "(0,1)x" gives 5 of 6. Both are refused.
        if (std::sscanf(pair.c_str(), " (%lf , %lf ) %n", &corner.x, &corner.y, &end) != 2 ||
            size_t(end) != pair.size())
            return false;
        corners.push_back(corner);
    }
    picture = name;
    return true;
}

std::optional<Building> Trata_Extras_y_Buildings(const TPolilineaCoords& feature,
                                                 const TCapaPolilineas& layer, bool textures) {
    const TAttrLines* own = feature.attr_lines.get();
    const bool area = feature.IsArea() || feature.tipo == POLIL__AREA_PLUGIN;
    // Written with a negation, so that a height that is not a number is refused too.
    if (!own || !(own->altura_techo > kLowestBuilding)) return {};
    Building building;
    const std::string_view name = feature.nombre.View();
    // The character right after the bar is passed over: "a.png|x(0,0)|(1,0)|(1,1)" has the picture
    // "a.png" and corners from "(0,0)" on.
    if (const size_t bar = name.find('|'); textures && bar != name.npos && bar > 0 && bar + 2 <= name.size())
        building.LeeDeString(name.substr(0, bar), name.substr(bar + 2));
    // An area can stand without a picture; a line is a building only as a wall with one.
    if (!area && building.picture.empty()) return {};
    building.record.top = Centimetres(own->altura_techo), building.record.base = Centimetres(own->altura);
    building.record.colour = area ? layer.attr_dia.color_relleno.Col16bits(565) : kLightGrey;

    const std::span<const TPuntoCoord> vertices = feature.Vertices();
    const auto [low, high] = std::ranges::minmax(vertices, {}, &TPuntoCoord::alt);
    // Heights for each corner are kept only when they differ by more than kLeastSlope; otherwise
    // the record's top and base are enough.
    if (!(high.alt - low.alt > kLeastSlope) || vertices.size() < (area ? 3 : 2)) return building;
    for (const TPuntoCoord& vertex : vertices) building.heights.push_back(Centimetres(vertex.alt));
    // A wall has exactly four heights: with two vertices at 5 and 6 m over a base of 0 they are
    // 500, 600, 0, 0.
    if (!area) building.heights.resize(kWallCorners, building.record.base);
    return building;
}

void Comprime_Texturas(TDibVect& cell, const std::vector<const Building*>& sources,
                       const TStringNomFitx& folder) {
    constexpr int kLeastCorners = 3, kStrongestReduction = 16;
    constexpr double kEnough = 0.9;
    std::map<std::string, std::unique_ptr<TDibIGformat>> pictures;
    // Points into `cell.buildings`, which must not grow meanwhile, and into `pictures`, declared
    // before it and so destroyed after it.
    std::vector<std::pair<CellBuilding*, Straightened>> parts;
    for (size_t i = 0; i < sources.size(); i++) {
        const Building* source = sources[i];
        if (!source || source->corners.size() < kLeastCorners ||
            source->corners.size() > std::size(kWholePicture))
            continue;
        // A picture that wasn't found or read stays here as null, so it is tried once for all the
        // buildings that name it.
        const auto [entry, isNew] = pictures.try_emplace(source->picture);
        if (TStringNomFitx inside, file;
            isNew && JoinInside(folder, source->picture, inside) && FindInAnyCase(inside, file)) {
            DString ignored;
            entry->second = std::make_unique<TDibIGformat>();
            if (!entry->second->Lee(file, ignored)) entry->second = nullptr;
        }
        // Stays if there is no picture; otherwise the mean replaces it.
        cell.buildings[i].colour = kLightGrey;
        if (!entry->second) continue;
        const Straightened part(*entry->second, source->corners);
        TColorIG mean;
        const int spread = part.MeanColour(mean);
        cell.buildings[i].colour = mean.Col16bits(565);
        if (spread > kPlainSpread) parts.emplace_back(&cell.buildings[i], part);
    }
    if (parts.empty()) return;

    TTextureMergerDN merger;
    vector2D place[std::size(kWholePicture)];
    int factor = 1, count, area;
    TColorIG unused;
    // Makes the parts smaller until nine tenths of their area find a place, or the factor is 16. A
    // width of 300 goes through 150, 75, 37 and 18.
    for (;; factor *= 2) {
        merger.ResetItems();
        for (const auto& [building, part] : parts)
            merger.Add("", kWholePicture, std::size(kWholePicture), std::max(part.width / factor, 1),
                       std::max(part.height / factor, 1));
        merger.Merge();
        double fitting = 0, all = 0;
        for (int i = 0; i < std::ssize(parts); i++) {
            const bool fits = merger.Get(i, place, count, unused, area);
            all += area, fitting += fits ? area : 0;
        }
        if (fitting >= kEnough * all || factor == kStrongestReduction) break;
    }

    TDibIG atlas;
    // Without an atlas the buildings still have their mean colours.
    if (!atlas.Crea(merger.kAtlasSide, -merger.kAtlasSide, kTrueColour, kBlueFirst)) return;
    for (int i = 0; i < std::ssize(parts); i++) {
        auto& [building, part] = parts[i];
        // A part that found no place stays with its mean colour.
        if (!merger.Get(i, place, count, unused, area)) continue;
        part.PaintInto(atlas, int(std::lround(place[0].x * merger.kAtlasSide)),
                       int(std::lround(place[0].y * merger.kAtlasSide)), factor);
        building->firstTexel = int(cell.texels.size());
        // The distance from the first building is the index into `sources`. A part with three
        // corners leaves the last of the four places out.
        building->texelCount = uint8_t(sources[building - cell.buildings.data()]->corners.size());
        for (int corner = 0; corner < building->texelCount; corner++)
            cell.texels.push_back({float(place[corner].x), float(place[corner].y)});
    }
    // Chosen after all the painting, as the parts of the cell share these colours.
    const std::vector<uint32_t> palette = ChoosePalette(atlas);
    if (atlas.ConvertDIB_a_Paleta(8, int(palette.size()), palette.data(), nullptr))
        cell.texture = std::make_shared<TDibIG>(), cell.texture->Swap(atlas);
}
