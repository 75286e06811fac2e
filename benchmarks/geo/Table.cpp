/*
 * Runs the comparisons and prints them as a table. Compare times all sides in turn, five rounds
 * over, then prints the best and median time for each item and how many times as long as the first
 * side each other one takes. The first side is thus the yardstick.
 */
#include "Table.h"

#include <time.h>

#include <algorithm>
#include <cstdio>

// Of this thread only, so that a busy machine disturbs less.
static double Now() {
    timespec t;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return static_cast<double>(t.tv_sec) * 1e9 + static_cast<double>(t.tv_nsec);
}

void Compare(const char* what, size_t n, const std::vector<Side>& sides,
             const std::function<std::string()>& apart) {
    constexpr int kRepetitions = 5;
    std::vector<std::vector<double>> times(sides.size());
    // The rounds go through all sides, so a slow spell of the machine does not fall on one alone.
    for (int i = 0; i < kRepetitions; i++)
        for (size_t s = 0; s < sides.size(); s++) {
            const double start = Now();
            sides[s].run();
            times[s].push_back((Now() - start) / static_cast<double>(n));
        }
    for (size_t s = 0; s < sides.size(); s++) {
        std::sort(times[s].begin(), times[s].end());
        std::printf("%-36s %-30s %8.1f %8.1f", s ? "" : what, sides[s].who.c_str(), times[s][0],
                    times[s][kRepetitions / 2]);
        if (s)
            std::printf(" %6.1f x\n", times[s][0] / times[0][0]);
        else
            std::printf("           apart %s\n", apart().c_str());
    }
    std::fflush(stdout);
}

std::string Apart(double value, const char* unit) {
    // A longer text would be cut at 59 characters.
    char text[60];
    std::snprintf(text, sizeof text, "%.3g %s", value, unit);
    return text;
}

int main() {
    std::printf("%-36s %-30s %8s %8s\n", "", "nanoseconds for each", "best", "median");
    CompareProjections();
    CompareViews();
    CompareClipping();
}
