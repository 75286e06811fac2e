/*
 * Feeds a reader with broken forms of valid data. The first quarter of the forms at most are cuts
 * of growing length; the others are whole copies with one to three random damages. Random numbers
 * go into the damages alone, so a longer run with the same seed starts its damaged forms with
 * those of the shorter one.
 */
#include "support/Mutations.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

#include "support/TestFolder.h"

namespace {

using namespace std::string_view_literals;

// The sv suffix keeps the zero bytes: as plain C strings, some of these would end at once.
constexpr std::array kExtremeBytes = {"\xFF\xFF\xFF\xFF"sv, "\xFF\xFF\xFF\x7F"sv, "\0\0\0\x80"sv,
                                      "\0\0\0\0"sv,         "\xFF\x7F"sv,         "\0\0\xC0\x7F"sv};
constexpr std::array kExtremeTexts = {"-1"sv, "99999999999"sv, "1e308"sv, "nan"sv,
                                      "\n"sv, ","sv,           "<"sv,     "\""sv};

// `bytes` must not be empty, as the place is drawn modulo its size. Inserting and doubling make it
// longer, and dropping may empty it.
void Damage(std::string& bytes, std::mt19937& random) {
    constexpr size_t kHeader = 128, kLongestStretch = 64;
    enum { ChangeByte, FlipBit, ExtremeNumber, ExtremeText, Drop, Double, Kinds };
    const bool inHeader = random() % 3 == 0;  // where the counts and sizes are
    const size_t at = random() % (inHeader ? std::min(kHeader, bytes.size()) : bytes.size());
    const size_t stretch = 1 + random() % kLongestStretch;
    switch (random() % Kinds) {
        case ChangeByte:
            bytes[at] = char(random());
            break;
        case FlipBit:
            bytes[at] = char(bytes[at] ^ 1 << random() % 8);
            break;
        case ExtremeNumber: {
            const std::string_view number = kExtremeBytes[random() % kExtremeBytes.size()];
            // Near the end, this overwrites what is there and appends the rest: four bytes put two
            // before the end lengthen the data by two.
            bytes.replace(at, number.size(), number);
            break;
        }
        case ExtremeText:
            bytes.insert(at, kExtremeTexts[random() % kExtremeTexts.size()]);
            break;
        case Drop:
            bytes.erase(at, stretch);
            break;
        case Double:
            bytes.insert(at, bytes.substr(at, stretch));
    }
}

}  // namespace

void ForEachMutation(const std::string& valid, int count, const std::function<void(const std::string&)>& read,
                     unsigned seed) {
    constexpr unsigned kMostDamages = 3;
    if (const char* factor = getenv("VARNO_MUTATIONS")) count *= std::max(1, atoi(factor));
    std::mt19937 random(seed);
    const size_t cuts = std::min(size_t(count) / 4, valid.size());
    // A fatal failure ends the run, while after a failed EXPECT the next form still follows.
    for (size_t i = 0; i < size_t(count) && !testing::Test::HasFatalFailure(); i++) {
        SCOPED_TRACE("mutation " + std::to_string(i));
        // With 100 forms of 1000 bytes there are 25 cuts, of 0, 40, 80 and so on up to 960 bytes;
        // the full length is left out.
        std::string bytes = i < cuts ? valid.substr(0, valid.size() * i / cuts) : valid;
        if (i >= cuts)
            for (unsigned n = 1 + random() % kMostDamages; n && !bytes.empty(); n--) Damage(bytes, random);
        read(bytes);
    }
}

void ForEachMutatedFile(const std::string& name, const std::string& valid, int count,
                        const std::function<void(const TStringNomFitx&)>& read, unsigned seed) {
    const TestFolder folder;
    ForEachMutation(
        valid, count, [&](const std::string& bytes) { read(folder.Set(name, bytes)); }, seed);
}
