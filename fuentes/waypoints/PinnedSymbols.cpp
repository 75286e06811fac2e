/*
 * Lays a symbol over the head of a pin and keeps the result under the addresses of both pictures.
 * PinnedSymbol looks the pair up under a mutex and has Join blend it only the first time. A pair
 * that can't be joined is kept as null, so it isn't tried again.
 */
#include "waypoints/PinnedSymbols.h"

#include "drawing/bitmaps/TDibIGyMask.h"

namespace {

constexpr int kPixelBytes = 4, kAlphaByte = 3, kOpaque = 255, kLargestSymbol = 32;

bool Premultiplied(const TDibIG& from, TDibIG& copy) {
    if (from.Bits_Per_Pixel() != 8 * kPixelBytes || !copy.Asigna(from)) return false;
    copy.SetYDirection(false);
    copy.Set_PreMultiplied();
    return true;
}

std::unique_ptr<TDibIGyMask> Join(const TDibIG& pin, const TDibIG& symbol) {
    auto both = std::make_unique<TDibIGyMask>();
    TDibIG head;
    const int width = symbol.Width(), height = std::abs(symbol.Height());
    // The head is taken as a square as wide as the pin: a 16 by 16 symbol on a pin 32 wide starts
    // at 8, 8.
    const int left = (pin.Width() - width) / 2, top = (pin.Width() - height) / 2;
    if (left < 0 || top < 0 || pin.Width() > std::abs(pin.Height()) || pin.blue_first != symbol.blue_first ||
        !Premultiplied(pin, *both) || !Premultiplied(symbol, head))
        return nullptr;
    for (int y = 0; y < height; y++) {
        const uint8_t* from = head.mem->Row(y);
        uint8_t* to = both->mem->Row(top + y) + left * kPixelBytes;
        // Premultiplied "over" blending, alpha included: 100 with alpha 128 over 200 gives 100 +
        // 200 * 127 / 255 = 199.
        for (int x = 0; x < width; x++, from += kPixelBytes, to += kPixelBytes)
            for (int c = 0; c < kPixelBytes; c++)
                to[c] = uint8_t(std::min(kOpaque, from[c] + to[c] * (kOpaque - from[kAlphaByte]) / kOpaque));
    }
    if (pin.twice && symbol.twice) both->twice = Join(*pin.twice, *symbol.twice);
    return both;
}

}  // namespace

const TDibIGyMask* PinnedSymbol(const TDibIGyMask& pin, const TDibIGyMask& symbol) {
    using Pictures = std::map<std::pair<const TDibIG*, const TDibIG*>, std::unique_ptr<TDibIGyMask>>;
    static Pictures& known = *new Pictures;  // their textures must not go after OpenGL has
    static std::mutex mutex;
    if (symbol.Width() > kLargestSymbol) return nullptr;
    const std::lock_guard lock(mutex);
    const auto [place, isNew] = known.try_emplace({&pin, &symbol});
    if (isNew) place->second = Join(pin, symbol);
    return place->second.get();
}
