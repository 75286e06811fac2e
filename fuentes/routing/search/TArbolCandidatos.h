#pragma once
#include <algorithm>
#include <bit>
#include <cstdint>
#include <functional>
#include <vector>

// The arrivals that a search has found but not yet settled: a heap of their numbers. The cheapest comes first,
// and of equal ones the lowest number. Costs aren't negative.
class TArbolCandidatos {
public:
    bool Empty() const { return heap_.empty(); }

    void Anyade(float cost, int number) {
        heap_.push_back(uint64_t{std::bit_cast<uint32_t>(cost)} << 32 | uint32_t(number));
        std::push_heap(heap_.begin(), heap_.end(), std::greater());
    }

    int Saca_Menor() {
        std::pop_heap(heap_.begin(), heap_.end(), std::greater());
        const int number = int(uint32_t(heap_.back()));
        heap_.pop_back();
        return number;
    }

private:
    std::vector<uint64_t> heap_;
};
