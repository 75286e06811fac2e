#pragma once
#include <memory>
#include <string>
#include <vector>

#include "files/TFicheroZKV.h"

// The bytes of a file on disk; `mode` is that of TFicheroZKV. Null with the system's error number:
// EWOULDBLOCK when somebody else is writing it.
std::unique_ptr<ByteSource> OpenDiskSource(const std::string& path, int mode, int& reason);

// Bytes in memory. Without `data` it is written, and grows.
class MemorySource : public ByteSource {
public:
    explicit MemorySource(long long reserve) { written_.reserve(reserve), writable_ = true; }
    MemorySource(const void* data, long long n) : data_(static_cast<const unsigned char*>(data)), n_(n) {}
    MemorySource(FileBuffer theirs, long long n) : data_(theirs.get()), n_(n), owned_(std::move(theirs)) {}

    long long Tamanyo() override { return n_; }
    long long Lee(long long pos, void* buf, long long n) override;
    bool Write(long long pos, const void* buf, long long n) override;
    bool Cut(long long size) override;

private:
    const unsigned char* data_ = nullptr;
    long long n_ = 0;
    FileBuffer owned_;
    std::vector<unsigned char> written_;
    bool writable_ = false;
};
