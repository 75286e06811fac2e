#pragma once
#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <vector>

#include "geo/plane/TRectIG.h"

class DString;
class TDibIG;
class TStringNomFitx;

// The small picture of a photo. It is kept as a JPEG file, and unpacked when it is painted; of all thumbnails
// only those that were used last stay unpacked. Any thread may fill one that has never been painted; all else
// belongs to the main thread.
class Thumbnail {
public:
    Thumbnail();
    ~Thumbnail();
    Thumbnail(const Thumbnail&) = delete;
    Thumbnail& operator=(const Thumbnail&) = delete;

    // `orientation` as in EXIF.
    bool Take(std::vector<uint8_t> jpeg, int orientation);                        // false: it is no JPEG file
    bool MakeFrom(const TStringNomFitx& photo, int orientation, DString& error);  // 120 pixels high

    TSizeIG Size() const { return size_; }  // upright; 0 without one
    // Upright, in its own size or a smaller one; null without one. Its pixels may go once others are asked
    // for.
    TDibIG* Picture() { return Picture(size_); }
    TDibIG* Picture(const TSizeIG& size);
    size_t PackedBytes() const { return packed_.size(); }

private:
    struct Unpacked {
        std::unique_ptr<TDibIG> picture;
        std::list<Unpacked*>::iterator place;  // in the cache, while `bytes` isn't 0
        size_t bytes = 0;
        void Drop();
    };
    static std::list<Unpacked*>& Cache();  // the last used first
    bool Unpack(TDibIG& picture, const TSizeIG& size) const;

    std::vector<uint8_t> packed_;
    TSizeIG size_{0, 0};
    int orientation_ = 0;
    std::array<Unpacked, 2> unpacked_;  // in its own size, and in another
};
