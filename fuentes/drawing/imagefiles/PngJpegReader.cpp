/*
 * Serves a PNG, GIF or JPEG file as a big image by handing its bytes to the matching decoder. Abre
 * brings the bytes into view and reads only the header; pixels are decoded when Lee_Zona_Ex asks
 * for them. A request for the whole picture goes straight into the caller's bitmap, while one for
 * a part decodes the picture once into a kept bitmap and cuts from it.
 */
#include "drawing/imagefiles/PngJpegReader.h"

#include <cstdlib>
#include <cstring>

#include "drawing/imagefiles/OfferedMemory.h"
#include "files/TFicheroZKV.h"

namespace {
constexpr int kMost = 8;  // that the library reduces while it decodes

// The number follows its key directly: "/x=300" gives 300. A missing key gives 0, which Reduction
// takes as no wish.
int Option(const char* options, const char* key) {
    const char* at = options ? std::strstr(options, key) : nullptr;
    return at ? std::atoi(at + std::strlen(key)) : 0;
}

// How many times smaller a JPEG picture can be decoded and still be as large as wanted.
int Reduction(int width, int height, int wanted_width, int wanted_height, int most) {
    // For 4000 x 3000 with 900 x 700 wanted, 4 still leaves 1000 x 750 but 8 would leave 500 x
    // 375, so the result is 4.
    int n = 1;
    if (wanted_width <= 0 || wanted_height <= 0) return n;
    while (n < most && width / (2 * n) >= wanted_width && height / (2 * n) >= wanted_height) n *= 2;
    return n;
}
}  // namespace

bool PngJpegReader::IsExtension(const TStringNomFitx& name) {
    for (const char* extension : {"png", "jpg", "jpeg", "jpe", "gif"})
        if (name.es_extension(extension)) return true;
    return false;
}

void PngJpegReader::Deletea() {
    file_ = {};
    bytes_ = {};
    data_ = {};
    reduction_ = 1;
    whole_.Deletea();
    width = height = 0;
}

bool PngJpegReader::Abre(const TStringNomFitx& name, DString& error, bool, const char* options,
                         TMonitorProc*) {
    if (Abierto()) return true;
    if (OfferedMemory::IsName(name)) {
        size_t size = 0;
        const void* memory = OfferedMemory::Busca(name, size);
        // Only a view: the memory on offer has to outlast this reader.
        file_ = {static_cast<const uint8_t*>(memory), size};
    } else {
        TFicheroZKV file;
        if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
        bytes_.resize(size_t(file.FileSize64()));
        bytes_.resize(size_t(std::max(file.ReadUpTo(bytes_.data(), int64_t(bytes_.size())), 0LL)));
        file_ = bytes_;
    }
    // The first bytes decide the kind, not the extension; what is neither PNG nor GIF is tried as
    // JPEG.
    const auto readHeader = IsPng() ? ReadPngHeader : IsGif() ? ReadGifHeader : ReadJpegHeader;
    if (!readHeader(file_, data_, error)) {
        Deletea();
        return false;
    }
    if (!IsPng() && !IsGif())
        reduction_ =
            Reduction(data_.width, data_.height, Option(options, "/x="), Option(options, "/y="), kMost);
    // Rounded up like the decoder's sizes: 1001 at a quarter gives 1004 / 4 = 251. The negative
    // height means top-down rows.
    width = (data_.width + reduction_ - 1) / reduction_,
    height = -((data_.height + reduction_ - 1) / reduction_);
    return true;
}

bool PngJpegReader::Lee(TDibIG& dib, DString& error, TMonitorProc* monitor, int reduction) const {
    if (IsGif()) return ReadGif(file_, dib, error, monitor);
    return IsPng() ? DecodePng(file_, dib, error, monitor)
                   : DecodeJpeg(file_, dib, error, monitor, reduction_ * reduction);
}

bool PngJpegReader::Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) {
    int wanted = target.Ancho(), high = target.Alto();
    if (!params.dib || wanted <= 0 || high <= 0 || !Abierto()) return false;
    bool all =
        source.left <= 0 && source.top <= 0 && source.right >= width - 1 && source.bottom >= -height - 1;
    if (!all) {
        // Callers that come during the first decoding wait here and then find whole_ filled.
        std::lock_guard lock(mutex_);
        if (!whole_.GetBits() && !Lee(whole_, params.texto_error, params.monitor, 1)) return false;
        params.pintado = whole_.Genera_SubTdib_dir(target, source, *params.dib, false, nullptr);
        return params.pintado;
    }
    // Both reductions multiply, so one of 2 at opening leaves at most 4 here.
    int reduction = Reduction(width, -height, wanted, high, kMost / reduction_);
    if (!Lee(*params.dib, params.texto_error, params.monitor, reduction)) return false;
    if (wanted < width || high < -height) {
        DString ignored;
        params.dib->Resize(std::min(wanted, width), std::min(high, -height), ignored, true);
    }
    params.pintado = 1;
    return true;
}

long long PngJpegReader::MemoriaUsada() const {
    return TVisorGrandesBitmaps::MemoriaUsada() + static_cast<long long>(bytes_.size()) +
           whole_.MemoriaUsada();
}
