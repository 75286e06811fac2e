#pragma once
#include "files/TFicheroZKV.h"

// Reads the values of a record from an open file, and notices when the file ends too early. After that all
// values are 0: read the whole record, and ask Ok() once.
class RecordReader {
public:
    explicit RecordReader(TFicheroZKV& file) : file_(file), binary_(!(file.Modo() & TFicheroZKV::MF_Text)) {}

    bool Ok() const { return ok_; }
    bool Fail() { return ok_ = false; }

    // Runs `read`, which takes so many bytes of a binary file.
    template <class Reading>
    void Take(long long bytes, Reading read) {
        if (!ok_ || file_.eof()) return void(Fail());
        const long long start = file_.PosActual64();
        read();
        if (binary_ && file_.PosActual64() - start < bytes) Fail();
    }

    // Whether room may be taken for so many items: they are few, or the file is long enough. Fails when not.
    bool MayReserve(long long count, long long itemSize) {
        constexpr int kFew = 1000;  // asking for the file's size is slow
        if (!ok_ || count < 0) return Fail();
        return count < kFew || count * (binary_ ? itemSize : 1) <= file_.FileSize64() - file_.PosActual64() ||
               Fail();
    }

    template <class T>
    T Read() {
        T value{};
        Take(sizeof value, [&] { file_ >> value; });
        return value;
    }

    DString Text() {  // one that is cut leaves the file at its end
        DString text;
        Take(file_.LengthWidth + 1, [&] { file_ >> text; });
        return text;
    }

private:
    TFicheroZKV& file_;
    bool binary_, ok_ = true;
};

// An opacity of 0 to 255 is stored as a share of 1.
inline int16_t OpacityFromShare(double share) {
    return share > -2 && share < 2 ? int16_t(share * 255 + (share < 0 ? -0.02 : 0.02)) : -1;
}

// What the user is told of a record that couldn't be read: names the file and the place.
DString DamagedFileText(const TFicheroZKV& file);
