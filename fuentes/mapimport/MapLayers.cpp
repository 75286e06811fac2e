/*
 * Turns the numeric code of a map object into the id of its drawing layer and, for lines, into
 * routing flags. The range of the code picks the group: lines lie below 0x100000, polygons from
 * there on, points from 0x300000. The start of the group is subtracted before the lookup, so the
 * tables hold bare types. There is no state, so the two functions can be called in any order, and
 * a code without a row gives LAYER_Unknown.
 */
#include "mapimport/MapLayers.h"

#include "polylines/feature/TExtRoutingInfo.h"

namespace {

constexpr int kPolygons = 0x100000, kPoints = 0x300000;

// A row is a range of codes with both ends included, and the layer they share. Two numbers make a
// range of one code: {4, 5} sends code 4 to layer 5, while {6, 7, 6} sends codes 6 and 7 to layer
// 6.
struct Codes {
    int first, last, layer;
    constexpr Codes(int code, int layer) : first(code), last(code), layer(layer) {}
    constexpr Codes(int first, int last, int layer) : first(first), last(last), layer(layer) {}
};

// In each table the first row that holds a code counts.
// clang-format off
constexpr Codes kOfLines[] = {
    {0, 4}, {1, 0}, {9, 0}, {11, 0}, {2, 1}, {8, 1}, {3, 2}, {12, 2}, {4, 5}, {5, 3}, {6, 7, 6}, {10, 25}, {22, 25},
    {13, 11}, {14, 12}, {15, 13}, {16, 14}, {20, 7937}, {21, 7681}, {24, 7171}, {31, 7171}, {38, 7171}, {25, 16129},
    {26, 27, 26}, {28, 7683}, {29, 7684}, {32, 37, 7684}, {30, 7682}, {39, 16132}, {40, 16130}, {41, 16131}, {2816, 8197}};

constexpr Codes kOfPolygons[] = {
    {1, 2, 7168}, {3, 7193}, {4, 7180}, {5, 6, 7187}, {7, 7177}, {8, 7183}, {9, 7170}, {10, 7185}, {11, 7186},
    {12, 7169}, {13, 7191}, {14, 7178}, {19, 7455}, {20, 7174}, {21, 23, 7181}, {30, 32, 7181}, {24, 7176}, {25, 7437},
    {26, 7429}, {40, 41, 7171}, {50, 7171}, {59, 73, 7171}, {76, 7171}, {81, 7171}, {77, 7192}, {78, 7194}, {79, 7195},
    {80, 7173}, {82, 7196}, {83, 7197}};

// Keyed by the type alone, which is the point's code divided by 256: 0x4D00 is looked up as 0x4D
// and gives 4619.
constexpr Codes kOfPointsWithoutSubtype[] = {
    {0x01, 8193}, {0x02, 0x04, 8194}, {0x05, 0x09, 8195}, {0x0A, 0x0C, 8196}, {0x0D, 8197}, {0x12, 4616}, {0x25, 6401},
    {0x40, 5381}, {0x41, 5347}, {0x43, 5385}, {0x44, 4613}, {0x45, 4353}, {0x46, 5346}, {0x4A, 5360}, {0x4B, 5894},
    {0x4C, 5357}, {0x4D, 0x4E, 4619}, {0x4F, 5359}, {0x50, 5361}, {0x51, 6170}, {0x52, 5348}, {0x54, 5345},
    {0x57, 8457}, {0x5C, 5351}, {0x61, 8706}};

// The wide rows stand behind the single ones of their group and catch the rest: 0x2A01 gives 4368,
// but 0x2A06 has no row of its own and falls to 4353. Moved to the front, a wide row would hide
// the single ones.
constexpr Codes kOfPoints[] = {
    {0x2A01, 4368}, {0x2A02, 4362}, {0x2A03, 4356}, {0x2A04, 4377}, {0x2A05, 4360}, {0x2A07, 4376}, {0x2A08, 4359},
    {0x2A09, 4364}, {0x2A0A, 4378}, {0x2A0B, 4379}, {0x2A0C, 4380}, {0x2A0D, 4457}, {0x2A0E, 4382}, {0x2A0F, 4354},
    {0x2A10, 4357}, {0x2A11, 4370}, {0x2A12, 4358}, {0x2A00, 0x2A12, 4353},
    {0x2B01, 5121}, {0x2B03, 5125}, {0x2B04, 5358}, {0x2B00, 0x2B04, 5337},
    {0x2C01, 5128}, {0x2C02, 6146}, {0x2C03, 6151}, {0x2C04, 8454}, {0x2C05, 6154}, {0x2C06, 5136}, {0x2C07, 5129},
    {0x2C08, 5377}, {0x2C09, 4867}, {0x2C0A, 5635}, {0x2C0B, 6160}, {0x2C00, 0x2C0B, 5121},
    {0x2D00, 4871}, {0x2D01, 4869}, {0x2D02, 5636}, {0x2D03, 4868}, {0x2D04, 4870}, {0x2D05, 5381}, {0x2D06, 5386},
    {0x2D08, 5388}, {0x2D09, 5379}, {0x2D0B, 4623}, {0x2D00, 0x2D0B, 5378},
    {0x2E05, 5890}, {0x2E0A, 5633}, {0x2E00, 0x2E0B, 5634},
    {0x2F01, 4613}, {0x2F02, 4621}, {0x2F03, 4618}, {0x2F04, 4614}, {0x2F05, 6150}, {0x2F06, 6145}, {0x2F07, 4622},
    {0x2F08, 4609}, {0x2F09, 4616}, {0x2F0A, 4625}, {0x2F0B, 4619}, {0x2F0C, 5132}, {0x2F0D, 5387}, {0x2F0E, 4626},
    {0x2F11, 6167}, {0x2F12, 6168}, {0x2F16, 4619}, {0x2F17, 6145},
    {0x3001, 6148}, {0x3002, 5889}, {0x3003, 6155}, {0x3004, 6156}, {0x3005, 6149}, {0x3006, 5135}, {0x3007, 6158},
    {0x3008, 6169}, {0x3000, 0x3008, 6171},
    {0x5903, 4623}, {0x5904, 4627}, {0x5900, 0x5905, 4614},
    {0x6400, 8451}, {0x6401, 4624}, {0x6402, 8705}, {0x6403, 6161}, {0x6404, 6160}, {0x6408, 5889}, {0x640B, 8450},
    {0x640C, 8455}, {0x640D, 8456}, {0x640E, 5136}, {0x640F, 6150}, {0x6410, 6154}, {0x6411, 5122}, {0x6412, 5344},
    {0x6414, 5339}, {0x6415, 5340},
    {0x6502, 5126}, {0x6508, 5343}, {0x6509, 5352}, {0x650A, 5353}, {0x650B, 4616}, {0x650E, 5341}, {0x650F, 5342},
    {0x6512, 5349},
    {0x6601, 5122}, {0x6604, 5126}, {0x6607, 5354}, {0x6608, 5350}, {0x660A, 8449}, {0x6611, 5355}, {0x6612, 5356},
    {0x6616, 5131}};
// clang-format on

int LayerIn(std::span<const Codes> table, int code) {
    // A plain scan from the top, so rows needn't be sorted, but their order decides where ranges
    // overlap.
    const auto row = std::ranges::find_if(
        table, [&](const Codes& codes) { return code >= codes.first && code <= codes.last; });
    return row == table.end() ? LAYER_Unknown : row->layer;
}

}  // namespace

int MapMPLayers(int code) {
    constexpr int kSubtypes = 256;
    if (code < kPolygons) return LayerIn(kOfLines, code);
    if (code < kPoints) return LayerIn(kOfPolygons, code - kPolygons);
    // A point is first looked up with its subtype. If that fails and the subtype is 0, the type
    // alone counts: 0x304400 becomes 0x4400, has no row in kOfPoints, and as 0x44 gives 4613.
    // 0x304401 stays unknown.
    const int point = code - kPoints, layer = LayerIn(kOfPoints, point);
    return layer == LAYER_Unknown && point % kSubtypes == 0
               ? LayerIn(kOfPointsWithoutSubtype, point / kSubtypes)
               : layer;
}

int MapMPLayersBits(int code) {
    enum LineType { SlowRamp = 8, FastRamp, UnpavedRoad, Connector, Roundabout, Trail = 22 };
    constexpr int kUnpavedFlag = 0x20;
    // The layer table puts 8, 9 and 11 into the layers of major roads and motorways, so this flag
    // is what still tells them as ramps.
    if (code == SlowRamp || code == FastRamp || code == Connector) return TExtRoutingInfo::Ramp;
    if (code == UnpavedRoad || code == Trail) return kUnpavedFlag;
    return code == Roundabout ? TExtRoutingInfo::Roundabout : 0;
}
