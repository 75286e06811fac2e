/*
 * Checks the packing of height tiles by DecodificaDEM9 and TDem9Compresor from both ends. A stream
 * written out bit by bit pins down the format without the packer, and the round trips then show
 * that packer and decoder agree on several terrains and tile sizes. Streams cut short or altered
 * must leave the memory around the tile as it was. Stream builds the bits for the hand-made cases,
 * and Repacked does one whole round trip.
 */
#include <gmock/gmock.h>

#include <random>

#include "dem3d/gridfiles/Dem9.h"
#include "support/Mutations.h"

namespace {

using Heights = std::vector<int16_t>;

// Fields of (value, bits), the least significant bit first.
std::vector<uint8_t> Stream(std::initializer_list<std::pair<int, int>> fields) {
    std::vector<uint8_t> bytes;
    size_t at = 0;
    for (const auto& [value, bits] : fields)
        for (int i = 0; i < bits; i++, at++) {
            bytes.resize(at / 8 + 1);
            bytes[at / 8] |= uint8_t((value >> i & 1) << at % 8);
        }
    return bytes;
}

Heights Repacked(const Heights& heights, int width) {
    const int rows = int(heights.size()) / width;
    TDem9Compresor packer;
    EXPECT_TRUE(packer.Comprime(width, rows, width, heights.data()));
    // Filled with 1 and not 0, so that heights the decoder leaves unwritten show up even on the
    // terrain that is 0 throughout.
    Heights back(heights.size(), 1);
    EXPECT_EQ(DecodificaDEM9(packer.output, width, rows, width, back.data()), DEM9_Decoded);
    return back;
}

TEST(Dem9, DecodesEachPredictorOfAStreamWrittenByHand) {
    // clang-format off
    const auto stream = Stream({{1, 2}, {4, 5},
        {0, 3}, {100, 16}, {0, 3}, {3, 4}, {5, 4}, {-3, 4},       // from the left
        {0, 3}, {-2, 4},   {1, 3}, {2, 4}, {2, 3}, {1, 3},        // the slope goes on
        {0, 3}, {1, 4},    {2, 3}, {1, 4}, {1, 2}, {-1, 2},       // between left and above
        {0, 3}, {0, 4},    {3, 3}, {0, 4},                        // as above
        {0, 3}, {7, 4},    {0, 3}, {15, 4}, {-9999, 16}, {8848, 16}});
    // clang-format on
    Heights heights(15);
    ASSERT_EQ(DecodificaDEM9(stream, 3, 5, 3, heights.data()), DEM9_Decoded);
    // In the second row 100 above gives 100 - 2 = 98, then 98 + 2 = 100, and that step of 2 goes
    // on: 100 + 2 + 1 = 103. In the third, halfway between 99 and 100 rounds to 99, plus 1 is 100.
    // The last two heights stand in the stream whole, not as differences.
    EXPECT_EQ(heights, (Heights{100, 105, 102, 98, 100, 103, 99, 100, 100, 99, 100, 100, 106, -9999, 8848}));
}

TEST(Dem9, GivesBackWhatItPacked) {
    std::mt19937 random(1);
    const std::function<int(int, int)> terrains[] = {
        [](int, int) { return 0; },
        [](int, int) { return -9999; },
        [](int, int row) { return -28 - row; },
        [](int column, int) { return 70 * column - 400; },
        [&](int column, int row) { return 1000 + column * row / 9 + int(random() % 9); },
        [&](int, int) { return int(random() % 19999) - 9999; },
    };
    for (const auto& terrain : terrains)
        for (const auto& [width, rows] : {std::pair{128, 128}, {37, 5}, {1, 3}, {64, 1}}) {
            Heights heights;
            for (int i = 0; i < width * rows; i++) heights.push_back(int16_t(terrain(i % width, i / width)));
            EXPECT_EQ(Repacked(heights, width), heights) << &terrain - terrains << " " << width;
        }
    // Heights beyond 9999 on either side come back as the nearest limit, so the round trip is
    // exact just within that range.
    EXPECT_EQ(Repacked({-32768, 32767}, 2), (Heights{-9999, 9999}));
}

TEST(Dem9, StaysInsideItsTileWhateverTheStream) {
    Heights heights(64 * 8);
    for (size_t i = 0; i < heights.size(); i++) heights[i] = int16_t(i * i % 500);
    TDem9Compresor packer;
    packer.Comprime(64, 8, 64, heights.data());
    EXPECT_EQ(DecodificaDEM9(std::span(packer.output).first(40), 64, 8, 64, heights.data()), DEM9_Damaged);
    EXPECT_EQ(DecodificaDEM9(Stream({{2, 2}, {0, 30}}), 64, 8, 64, heights.data()), DEM9_Damaged);
    ForEachMutation({packer.output.begin(), packer.output.end()}, 300, [](const std::string& bytes) {
        // The tile of 8 rows lies between two rows of 77, and the cells just before and just after
        // it are checked. The result is ignored, as an altered stream may still decode.
        Heights guarded(64 * 10, 77);
        DecodificaDEM9(std::vector<uint8_t>(bytes.begin(), bytes.end()), 64, 8, 64, guarded.data() + 64);
        EXPECT_TRUE(guarded[63] == 77 && guarded[64 * 9] == 77);
    });
}

}  // namespace
