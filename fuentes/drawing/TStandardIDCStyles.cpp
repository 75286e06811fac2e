/*
 * Holds the pictures drawn along lines, by style number. A slot keeps copies of a picture in
 * several heights, each a power of two, and GetBitmap picks one for the width of the line. Three
 * fading styles are built on first use. The pointers handed out belong to this object and end with
 * Deletea or when a picture of the same height replaces theirs.
 */
#include "drawing/TStandardIDCStyles.h"

#include <array>

#include "drawing/bitmaps/TDibIG.h"
#include "geo/math/IntegerMath.h"

TStandardIDCStyles StandardIDCStyles;

namespace {

constexpr int kStandard = 14;  // places in lists before those of the pictures
constexpr std::array<const char*, 12> kNames = {"SOLID",   "DASH",        "DOT",
                                                "DASHDOT", "DASHDOTDOT",  "DOT LITTLE",
                                                "DOUBLE",  "DOUBLE FAT",  "DOUBLE ALTERNATE",
                                                "RAIL",    "DOUBLE RAIL", "LINE WALL"};

}  // namespace

TStandardIDCStyles::TLineTyleSlot::TLineTyleSlot() = default;
TStandardIDCStyles::TLineTyleSlot::~TLineTyleSlot() = default;

// With `exact`, 16 is accepted but 12 gives -1, because no power of two equals it.
int TStandardIDCStyles::TLineTyleSlot::HeighToIndex(int height, bool exact) {
    if (height < 1) return -1;
    const int index = Exp2(height);
    return exact && height != 1 << index ? -1 : index;
}

void TStandardIDCStyles::TLineTyleSlot::Anyade(const TDibIG& dib) {
    // The sign of the height is ignored. A picture whose height is no power of two, or too large
    // for the table, is dropped silently.
    const int k = HeighToIndex(std::abs(dib.Height()), true);
    if (k < 0 || k >= int(by_height_.size())) return;
    auto copy = std::make_unique<TDibIG>();
    if (!copy->Asigna(dib)) return;
    by_height_[k] = std::move(copy);

    // The old value may point to the picture just replaced, so it is worked out anew; it is set
    // only while the slot has exactly one picture.
    only_ = nullptr;
    int count = 0;
    for (const auto& picture : by_height_) {
        if (picture && ++count == 1) only_ = picture.get();
    }
    if (count > 1) only_ = nullptr;
}

TDibIG* TStandardIDCStyles::TLineTyleSlot::GetBitmap(int width) const {
    if (only_) return only_;
    const int k = HeighToIndex(width < 0 ? 8 : width, false), last = int(by_height_.size()) - 1;
    // Looks first for the nearest lower picture, then for a higher one. With heights 8 and 32,
    // index 4 gets 8, and so does index 2. Width 0 gives k = -1, which starts the second loop at
    // the lowest.
    for (int i = min_i(k, last); i >= 0; i--)
        if (by_height_[i]) return by_height_[i].get();
    for (int i = k + 1; i <= last; i++)
        if (by_height_[i]) return by_height_[i].get();
    return nullptr;
}

int TStandardIDCStyles::TLineTyleSlot::GetMinHeight() const { return only_ ? std::abs(only_->Height()) : 1; }

const char* TStandardIDCStyles::TLineTyleSlot::GetName() const {
    for (const auto& picture : by_height_)
        if (picture) return picture->nom_fitx.c_str();
    return nullptr;
}

TStandardIDCStyles::TStandardIDCStyles() = default;
TStandardIDCStyles::~TStandardIDCStyles() = default;

const TStandardIDCStyles::TLineTyleSlot* TStandardIDCStyles::Slot(int id) const {
    return id >= 1 && id <= int(slots_.size()) ? slots_[id - 1].get() : nullptr;
}

void TStandardIDCStyles::SetStandardPenStyle(int id, const TDibIG& dib) {
    if (id < 1) return;
    // Numbers start at 1 and may leave gaps; these stay null, and Slot reports them as missing.
    if (id > int(slots_.size())) slots_.resize(id);
    if (!slots_[id - 1]) slots_[id - 1] = std::make_unique<TLineTyleSlot>();
    slots_[id - 1]->Anyade(dib);
}

TDibIG* TStandardIDCStyles::GetDibLineStyleId(int id, int width) {
    if (const TLineTyleSlot* slot = Slot(id)) return slot->GetBitmap(width);
    if (id < 1240 || id > 1242) return nullptr;
    auto& dib = fading_[id - 1240];
    if (dib) return dib.get();
    dib = std::make_unique<TDibIG>();
    dib->Crea(1, 32, 8);
    dib->is_mask = true;
    for (int i = 0; i < 16; i++) {
        // Style 1240 falls from 255 at both ends to 15 in the middle, and 1242 only to 15 / 2 +
        // 128 = 135. Style 1241 fades in the first half and is 255 throughout the second.
        const int ink = id == 1242 ? (255 - 16 * i) / 2 + 128 : 255 - 16 * i;
        dib->SetPixelIndex(0, i, ink);
        dib->SetPixelIndex(0, 31 - i, id == 1241 ? 255 : ink);
    }
    return dib.get();
}

int TStandardIDCStyles::GetMinSize(int id) const {
    const TLineTyleSlot* slot = Slot(id);
    // A single picture asks for its own height, but for no more than 8.
    return slot ? min_i(slot->GetMinHeight(), 8) : 1;
}

int TStandardIDCStyles::PenCount() const { return int(slots_.size()) + kStandard; }

const char* TStandardIDCStyles::PenName(int i) const {
    if (i < 0) return nullptr;
    // There are fourteen places but twelve names, so 12 and 13 give null.
    if (i < kStandard) return i < int(kNames.size()) ? kNames[i] : nullptr;
    const TLineTyleSlot* slot = Slot(i);
    return slot ? slot->GetName() : nullptr;
}

void TStandardIDCStyles::Deletea() {
    slots_.clear();
    for (auto& dib : fading_) dib.reset();
}
