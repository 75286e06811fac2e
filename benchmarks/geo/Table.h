#pragma once
#include <functional>
#include <string>
#include <vector>

// bench_geo prints one table: each row the same work on the same points, done by this program and by the
// libraries that others use for it.
struct Side {
    std::string who;
    std::function<void()> run;
};

// Runs the sides in turn, five times, and prints for each the nanoseconds that one of the n things took, and
// how many times as long as the first side's. apart(): the largest difference of the results, with its unit.
void Compare(const char* what, size_t n, const std::vector<Side>& sides,
             const std::function<std::string()>& apart);

std::string Apart(double value, const char* unit);

void CompareProjections();
void CompareViews();
void CompareClipping();
