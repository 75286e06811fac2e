#pragma once
#include "files/TFicheroZKV.h"

// Reads the values of a record from an open file, and notices when the file ends too early. After that all
// values are 0: read the whole record, and ask Ok() once.
class RecordReader {
public:
    explicit RecordReader(TFicheroZKV& file)
        : file_(file), size_(file.FileSize64()), binary_(!(file.Modo() & TFicheroZKV::MF_Texto)) {}

    bool Ok() const { return ok_; }
    bool Fail() { return ok_ = false; }

    // Whether so many items of that size in a binary file can still follow; fails when not.
    bool Fits(long long count, size_t size) {
        const long long least = binary_ ? static_cast<long long>(size) : 1;
        return (ok_ && count >= 0 && count * least <= size_ - file_.PosActual64()) || Fail();
    }

    template <class T>
    T Read() {
        T value{};
        if (Fits(1, sizeof value)) file_ >> value;
        return value;
    }

    DString Text() {
        DString text;
        if (binary_) {  // its length, its bytes and a zero
            const long long start = file_.PosActual64();
            const long long length = file_.AnchoLongitud == 2 ? Read<unsigned short>()
                                     : file_.AnchoLongitud == 1 ? Read<unsigned char>()
                                                                : Read<int>();
            if (!Fits(length + 1, 1)) return text;
            file_.Posicionate64(start);
        }
        file_ >> text;
        return text;
    }

private:
    TFicheroZKV& file_;
    long long size_;
    bool binary_, ok_ = true;
};

// An opacity of 0 to 255 is stored as a share of 1.
inline int16_t OpacityFromShare(double share) {
    return share > -2 && share < 2 ? int16_t(share * 255 + (share < 0 ? -0.02 : 0.02)) : -1;
}

// What the user is told of a record that couldn't be read: names the file and the place.
DString DamagedFileText(const TFicheroZKV& file);
