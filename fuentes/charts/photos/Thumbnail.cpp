#include "charts/photos/Thumbnail.h"

#include "charts/photos/TJpegExif.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "files/TFicheroZKV.h"

namespace {

constexpr int kHeight = 120, kStrongestReduction = 8, kLargestSide = 2048;
constexpr size_t kCacheBytes = 48 << 20;
constexpr int kTurnedRight = 6, kTurnedLeft = 8;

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
    TDatosImagen header;
    DString error;
    if (jpeg.empty() || !Lee_Cabecera_JPEG(jpeg, header, error)) return false;
    const int width = header.width, height = std::abs(header.height);
    if (std::max(width, height) > kLargestSide) return false;
    for (Unpacked& unpacked : unpacked_) unpacked.Drop();
    size_ = orientation == kTurnedRight || orientation == kTurnedLeft ? TSizeIG{height, width}
                                                                      : TSizeIG{width, height};
    orientation_ = orientation;
    packed_ = std::move(jpeg);
    packed_.shrink_to_fit();
    return true;
}

bool Thumbnail::MakeFrom(const TStringNomFitx& photo, int orientation, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(photo, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error)) return false;
    std::vector<uint8_t> whole(size_t(file.FileSize())), small;
    TDatosImagen header;
    if (!file.LeeTokenBin(whole.data(), std::ssize(whole)) || !Lee_Cabecera_JPEG(whole, header, error))
        return false;
    const int height = std::max(std::abs(header.height), 1);
    int reduction = kStrongestReduction;
    while (reduction > 1 && height / reduction < kHeight) reduction /= 2;
    TDibIG picture;
    return Lee_JPEG(whole, picture, error, nullptr, reduction) &&
           Shrink(picture, std::clamp(header.width * kHeight / height, 1, kLargestSide), kHeight) &&
           Guarda_JPEG(picture, small, error) && Take(std::move(small), orientation);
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
    if (!Lee_JPEG(packed_, picture, error)) return false;
    picture.ConvertDIB_Bits(24);
    if (orientation_ > 1) {
        TJpegExif tags;
        tags.SetOrientation(char(orientation_));
        picture.UseThisExif(&tags, false);
        picture.DesOrienta();
        picture.UseThisExif(nullptr, true);
    }
    return Shrink(picture, size.cx, size.cy);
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
