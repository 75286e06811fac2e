/*
 * Builds a chain of ever smaller copies of an image, each made from the one before, and keeps the
 * chains of the eight images asked for last. A chain is found by the address of its image and
 * serves only while the pixels stay at the same place.
 */
#include "maps/raster/HalvedImages.h"

#include <algorithm>
#include <list>
#include <memory>
#include <mutex>
#include <vector>

#include "drawing/bitmaps/TDibIG.h"

namespace {

struct Halves {
    const TDibIG* image;
    const void* pixels;
    std::vector<std::unique_ptr<TDibIG>> smaller;
};

constexpr size_t kMostImages = 8;
std::list<Halves> kept;  // the last painted first
std::mutex list;         // a worker may load other maps meanwhile

void Remove(const TDibIG* image) {
    std::erase_if(kept, [image](const Halves& halves) { return halves.image == image; });
}

// The reference may be used after the lock is given up, because the nodes of a list stay put when
// others come or go.
Halves& HalvesOf(const TDibIG& image) {
    const std::lock_guard lock(list);
    const auto found = std::ranges::find(kept, &image, &Halves::image);
    if (found != kept.end() && found->pixels == image.GetBits()) {
        kept.splice(kept.begin(), kept, found);
    } else {
        Remove(&image);
        kept.push_front({&image, image.GetBits(), {}});
        if (kept.size() > kMostImages) kept.pop_back();
    }
    return kept.front();
}

}  // namespace

const TDibIG& halved::Get(const TDibIG& image, int& halvings) {
    constexpr int kLeastSide = 64, kColourBits = 24;
    if (halvings <= 0) return image;
    std::vector<std::unique_ptr<TDibIG>>& smaller = HalvesOf(image).smaller;
    const TDibIG* last = smaller.empty() ? &image : smaller.back().get();
    // Three halvings of a 200 x 200 image make 100 and 50 and stop there, as 50 is not above 64;
    // `halvings` then becomes 2.
    while (int(smaller.size()) < halvings && std::min(last->Width(), std::abs(last->Height())) > kLeastSide) {
        auto half = std::make_unique<TDibIG>();
        if (!half->Asigna(*last)) break;
        // a palette lacks the mixed colours
        if (half->Bits_Per_Pixel() < 16) half->ConvertDIB_Bits(kColourBits);
        half->ReduceHalfSize();
        if (half->Width() != last->Width() / 2) break;
        last = smaller.emplace_back(std::move(half)).get();
    }
    halvings = std::min(halvings, int(smaller.size()));
    return halvings ? *smaller[size_t(halvings) - 1] : image;
}

void halved::Forget(const TDibIG* image) {
    const std::lock_guard lock(list);
    Remove(image);
}
