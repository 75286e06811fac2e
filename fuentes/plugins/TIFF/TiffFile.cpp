/*
 * Opens files with the TIFF library through handlers set for each handle, which keep the text of
 * the last error and drop warnings.
 */
#include "plugins/TIFF/TiffFile.h"

#include <xtiffio.h>

#include <mutex>

namespace {

constexpr tmsize_t kLargestAllocation = tmsize_t(1) << 31;
// A result other than 0 keeps the library from calling its global handler as well.
constexpr int kHandled = 1;

int KeepError(TIFF*, void* text, const char* module, const char* format, va_list arguments) {
    char message[1000];
    std::vsnprintf(message, sizeof message, format, arguments);
    *static_cast<std::string*>(text) = module ? std::string(module) + ": " + message : message;
    return kHandled;
}

int IgnoreWarning(TIFF*, void*, const char*, const char*, va_list) { return kHandled; }

}  // namespace

bool TiffFile::Open(const std::string& path, const char* mode) {
    static std::once_flag geoTags;
    // The GeoTIFF tags have to be registered before the first file is opened, or the library
    // wouldn't know them.
    std::call_once(geoTags, XTIFFInitialize);
    Close();
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    if (!options) return false;
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, kLargestAllocation);
    TIFFOpenOptionsSetErrorHandlerExtR(options, KeepError, &lastError_);
    TIFFOpenOptionsSetWarningHandlerExtR(options, IgnoreWarning, nullptr);
    tiff_ = TIFFOpenExt(path.c_str(), mode, options);
    TIFFOpenOptionsFree(options);
    return tiff_;
}

void TiffFile::Close() {
    if (tiff_) TIFFClose(tiff_);
    tiff_ = nullptr;
}
