#pragma once

// Whether so many bytes can come out of `packed` bytes of a zlib or zip stream. Ask this before making room
// for what a file claims to hold.
constexpr bool CanUnzipTo(long long packed, long long size) {
    constexpr long long kBestRatio = 1032, kSlack = 1024;
    return size >= 0 && size <= packed * kBestRatio + kSlack;
}
