// Each reader survives damaged forms of its valid inputs. ./fuzz looks deeper.
#include <gtest/gtest.h>

#include "fuzz/Readers.h"
#include "support/Mutations.h"

namespace {

class Readers : public testing::TestWithParam<Reader> {};

TEST_P(Readers, SurviveDamage) {
    constexpr int kDamaged = 60;  // of each valid input
    const std::vector<std::string> seeds = SeedsOf(GetParam());
    ASSERT_FALSE(seeds.empty()) << "no valid input in tests/fuzz/seeds/" << GetParam().name;
    for (const std::string& valid : seeds) {
        Feed(GetParam(), valid);
        ForEachMutation(valid, kDamaged, [](const std::string& bytes) { Feed(GetParam(), bytes); });
    }
}

INSTANTIATE_TEST_SUITE_P(All, Readers, testing::ValuesIn(AllReaders()), [](const auto& row) {
    std::string name = row.param.name;
    std::ranges::replace(name, '-', '_');
    return name;
});

}  // namespace
