#pragma once
#include <tiffio.h>

#include <string>

// One handle of the TIFF library, with the last error that it reported. It leaves the library's own handlers
// alone, since the program shares them. One thread at a time.
class TiffFile {
public:
    TiffFile() = default;
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;
    ~TiffFile() { Close(); }

    bool OpenForReading(const std::string& path) {
        return Open(path, "rmO");
    }  // not mapped; offsets on demand
    bool Open(const std::string& path, const char* mode);
    void Close();

    operator TIFF*() const { return tiff_; }
    std::string LastError(const char* standard) const { return lastError_.empty() ? standard : lastError_; }

    template <class T>
    T Field(uint32_t tag, T absent = {}) const {
        TIFFGetField(tiff_, tag, &absent);
        return absent;
    }

private:
    TIFF* tiff_ = nullptr;
    std::string lastError_;
};
