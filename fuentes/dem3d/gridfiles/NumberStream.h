#pragma once
#include <algorithm>
#include <vector>

#include "dem3d/gridfiles/GridText.h"

namespace gridtext {

// The numbers of a text file, which is read in large blocks.
class NumberStream {
public:
    explicit NumberStream(TFicheroZKV& file) : file_(file), block_(kBlockBytes) {}

    // False at the end, and at what is no number. `whole`: it was written without decimals.
    bool Next(double& value, bool& whole) {
        SkipBlanks();
        if (at_ < end_ && *at_ == '+') at_++;

        int integer;
        std::from_chars_result read = std::from_chars(at_, end_, integer);
        whole = Ends(read);
        if (whole)
            value = integer;
        else if (!Ends(read = std::from_chars(at_, end_, value)))
            return false;
        at_ = read.ptr;
        return true;
    }

    bool AtEnd() {  // nothing but blanks is left
        SkipBlanks();
        return at_ == end_;
    }

private:
    static constexpr int kBlockBytes = 1 << 18, kLongestNumber = 128;

    static bool IsBlank(char c) { return uint8_t(c) <= ' ' || uint8_t(c) == UINT8_MAX; }
    bool Ends(const std::from_chars_result& read) const {
        return read.ec == std::errc() && (read.ptr == end_ || IsBlank(*read.ptr));
    }

    void SkipBlanks() {
        do {
            if (end_ - at_ < kLongestNumber) Refill();
            while (at_ < end_ && IsBlank(*at_)) at_++;
        } while (end_ - at_ < kLongestNumber && !ended_);
    }

    void Refill() {
        if (ended_) return;
        char* const free = std::copy(at_, end_, block_.data());
        const long long room = block_.data() + kBlockBytes - free,
                        got = std::max(file_.ReadUpTo(free, room), 0LL);
        at_ = block_.data(), end_ = free + got;
        ended_ = got < room;
    }

    TFicheroZKV& file_;
    std::vector<char> block_;
    const char *at_ = nullptr, *end_ = nullptr;
    bool ended_ = false;
};

inline bool Short(DString& error, const TStringNomFitx& file, int row) {
    error = PtrIdiomaDef->Relieves[21303];  // "Heights are missing or damaged from row %d of %s on."
    error.Sustituye("%d", DString() << row + 1);
    error.Sustituye("%s", file.nom_fitx_ext());
    return false;
}

}  // namespace gridtext
