#include "charts/photos/Thumbnail.h"

#include "drawing/imagefiles/PngJpeg.h"
#include "files/TFicheroZKV.h"

namespace {

constexpr int kHeight = 120, kStrongestReduction = 8, kLargestSide = 2048;
constexpr size_t kCacheBytes = 48 << 20;

// Where a pixel of the upright picture is found in the stored one, for each orientation from 1 on.
struct Turn {
    bool transposed, fromRight, fromBottom;
};
constexpr Turn kTurns[] = {{false, false, false}, {false, true, false}, {false, true, true},
                           {false, false, true},  {true, false, false}, {true, false, true},
                           {true, true, true},    {true, true, false}};

Turn TurnOf(int orientation) {
    return kTurns[orientation >= 1 && orientation <= std::ssize(kTurns) ? orientation - 1 : 0];
}

// Of 24 bits, the top row first.
bool SetUpright(TDibIG& picture, const Turn& turn) {
    constexpr int kPixelBytes = 3;
    const int width = picture.Width(), height = std::abs(picture.Height());
    TDibIG upright;
    if (!upright.Crea(turn.transposed ? height : width, -(turn.transposed ? width : height), 24))
        return false;
    upright.blue_first = picture.blue_first;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            int column = turn.fromRight ? width - 1 - x : x, row = turn.fromBottom ? height - 1 - y : y;
            if (turn.transposed) std::swap(column, row);
            std::memcpy(upright.GetBits() + row * upright.LineSizeBytes() + column * kPixelBytes,
                        picture.GetBits() + y * picture.LineSizeBytes() + x * kPixelBytes, kPixelBytes);
        }
    picture.Swap(upright);
    return true;
}

size_t cachedBytes = 0;

bool Shrink(TDibIG& picture, int width, int height) {
    picture.ConvertDIB_Bits(24);
    while (picture.Width() >= 2 * width && std::abs(picture.Height()) >= 2 * height) {
        const int before = picture.Width();
        picture.ReduceHalfSize();
        if (picture.Width() == before) break;
    }
    DString error;
    return (picture.Width() == width && std::abs(picture.Height()) == height) ||
           picture.Resize(width, height, error, true);
}

}  // namespace

Thumbnail::Thumbnail() = default;

Thumbnail::~Thumbnail() {
    for (Unpacked& unpacked : unpacked_) unpacked.Drop();
}

bool Thumbnail::Take(std::vector<uint8_t> jpeg, int orientation) {
    ImageData header;
    DString error;
    if (jpeg.empty() || !ReadJpegHeader(jpeg, header, error)) return false;
    const int width = header.width, height = std::abs(header.height);
    if (std::max(width, height) > kLargestSide) return false;
    for (Unpacked& unpacked : unpacked_) unpacked.Drop();
    size_ = TurnOf(orientation).transposed ? TSizeIG{height, width} : TSizeIG{width, height};
    orientation_ = orientation;
    packed_ = std::move(jpeg);
    packed_.shrink_to_fit();
    return true;
}

bool Thumbnail::MakeFrom(const TStringNomFitx& photo, int orientation, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(photo, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    std::vector<uint8_t> whole(size_t(file.FileSize())), small;
    ImageData header;
    if (!file.LeeTokenBin(whole.data(), std::ssize(whole)) || !ReadJpegHeader(whole, header, error))
        return false;
    const int height = std::max(std::abs(header.height), 1);
    int reduction = kStrongestReduction;
    while (reduction > 1 && height / reduction < kHeight) reduction /= 2;
    TDibIG picture;
    return DecodeJpeg(whole, picture, error, nullptr, reduction) &&
           Shrink(picture, std::clamp(header.width * kHeight / height, 1, kLargestSide), kHeight) &&
           SaveJpeg(picture, small, error) && Take(std::move(small), orientation);
}

// Never destroyed: photos may outlive what is static.
std::list<Thumbnail::Unpacked*>& Thumbnail::Cache() {
    static auto& cache = *new std::list<Unpacked*>;
    return cache;
}

void Thumbnail::Unpacked::Drop() {
    if (!bytes) return;
    cachedBytes -= std::exchange(bytes, 0);
    Cache().erase(place);
    picture->Deletea();
}

bool Thumbnail::Unpack(TDibIG& picture, const TSizeIG& size) const {
    DString error;
    if (!DecodeJpeg(packed_, picture, error)) return false;
    picture.ConvertDIB_Bits(24);
    return (orientation_ <= 1 || SetUpright(picture, TurnOf(orientation_))) &&
           Shrink(picture, size.cx, size.cy);
}

TDibIG* Thumbnail::Picture(const TSizeIG& size) {
    if (packed_.empty() || size.cx < 1 || size.cy < 1) return nullptr;
    Unpacked& slot = unpacked_[size.cx != size_.cx];
    if (slot.bytes && slot.picture->Width() == size.cx) {
        Cache().splice(Cache().begin(), Cache(), slot.place);
        return slot.picture.get();
    }
    slot.Drop();
    if (!slot.picture) slot.picture = std::make_unique<TDibIG>();
    if (!Unpack(*slot.picture, size)) {
        packed_ = {};
        size_ = {0, 0};
        return nullptr;
    }
    cachedBytes += slot.bytes = size_t(size.cx) * size_t(size.cy) * sizeof(uint32_t);
    slot.place = Cache().insert(Cache().begin(), &slot);
    while (cachedBytes > kCacheBytes && Cache().back() != &slot) Cache().back()->Drop();
    return slot.picture.get();
}
