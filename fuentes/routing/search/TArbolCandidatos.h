#pragma once
#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <vector>

// The arrivals that a search has found but not yet settled, as numbers. The cheapest comes first, and of
// equal ones the one that was added first. Costs aren't negative, and none is added below the last one taken.
//
// A bucket holds the costs whose highest bit that differs from the lowest cost is the same, so a candidate is
// moved a few times instead of being compared. Such floats are ordered as their bits.
class TArbolCandidatos {
public:
    struct Candidate {
        float cost;
        int number;
    };

    bool Empty() const { return !count_; }

    void Anyade(float cost, int number) {
        buckets_[BucketOf(cost)].push_back({cost, number});
        count_++;
    }

    Candidate Saca_Menor() {
        if (taken_ == buckets_[0].size()) Refill();
        count_--;
        return buckets_[0][taken_++];
    }

private:
    using Bucket = std::vector<Candidate>;

    int BucketOf(float cost) const { return std::bit_width(std::bit_cast<uint32_t>(cost) ^ lowest_); }

    void Refill() {
        buckets_[0].clear();
        taken_ = 0;
        Bucket* next = &buckets_[1];
        while (next->empty()) next++;
        uint32_t lowest = UINT32_MAX;
        for (const Candidate& candidate : *next)
            lowest = std::min(lowest, std::bit_cast<uint32_t>(candidate.cost));
        lowest_ = lowest;
        for (const Candidate& candidate : *next) buckets_[BucketOf(candidate.cost)].push_back(candidate);
        next->clear();
    }

    std::array<Bucket, 33> buckets_;  // the first one holds the lowest cost
    uint32_t lowest_ = 0;
    size_t taken_ = 0, count_ = 0;
};
