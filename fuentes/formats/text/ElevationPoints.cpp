/*
 * Tells exported elevation nodes from other lists of points by their form and spacing. The first
 * lines, 500 at most, must be numbered from 1 and end in 0. Their eastward steps are gathered on
 * the way and must then be multiples of the smallest one.
 */
#include "formats/text/ElevationPoints.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "files/TFicheroZKV.h"
#include "formats/RecordText.h"

namespace {

enum Word { NUMBER, X, Y, HEIGHT, ZERO, WORDS };
using Words = std::array<std::string_view, WORDS + 1>;

bool IsNumber(std::string_view word) { return word.find_first_not_of("+-.0123456789") == word.npos; }

bool IsPoint(const DString& line, int number, Words& words) {
    // Words has a slot to spare, so that a sixth word makes the count differ from WORDS.
    return SplitAtBlanks(line.View(), words) == WORDS && words[NUMBER] == std::to_string(number) &&
           words[ZERO] == "0" && IsNumber(words[X]) && IsNumber(words[Y]) && IsNumber(words[HEIGHT]);
}

// Neighbours are a step apart, and across a hole a few of them.
bool AreRegular(const std::vector<double>& steps) {
    constexpr double kFarthest = 8, kTolerance = 0.1;
    // The list must not be empty, which IsElevationPoints checks first. Its steps are all above 0,
    // so the division below holds.
    const double least = *std::ranges::min_element(steps);
    return std::ranges::all_of(steps, [least](double step) {
        // With a least step of 10, a step of 30 gives 3 and passes, 14 gives 1.4 and fails, and 90
        // gives 9, a hole too wide to judge.
        const double count = step / least;
        return count > kFarthest || std::abs(count - std::round(count)) < kTolerance;
    });
}

}  // namespace

bool IsElevationPoints(const TStringNomFitx& name) {
    constexpr int kFewest = 4, kEnough = 500;
    constexpr double kSteepestRow = 0.25;
    TFicheroZKV file;
    if (!name.es_extension("txt") || !file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        return false;
    std::vector<double> steps;  // eastwards in a row
    double x = 0, y = 0;
    int count = 0;
    for (DString line; count < kEnough && file.get_linea_CR(line) && line.strlen();) {
        Words words;
        if (!IsPoint(line, ++count, words)) return false;
        const double formerX = std::exchange(x, ParseReal(words[X])),
                     formerY = std::exchange(y, ParseReal(words[Y]));
        // The jump back to the start of the next row is negative and fails this test, so it adds
        // no step.
        if (count > 1 && std::abs(y - formerY) < (x - formerX) * kSteepestRow) steps.push_back(x - formerX);
    }
    // At least half of the moves must run along a row: 4 lines make 3 moves and need 2 steps.
    return count >= kFewest && std::ssize(steps) * 2 >= count - 1 && AreRegular(steps);
}
