/*
 * Changes a ".dbf" table by its row count, the mark at the front of each row, and whole rows. The
 * constructor reads the sizes once, and the other methods compute every place from them. A table
 * that can't be used leaves rowSize_ at 0, which turns the changes into successes without effect.
 */
#include "plugins/shp/AttributeRows.h"

#include "plugins/shp/ShapeFiles.h"

namespace {

constexpr int kCountOffset = 4, kFixedHeaderSize = 32;
constexpr std::string_view kDeletedMark = "*", kValidMark = " ", kEndMark = "\x1A";

// Lowest byte first: 300, which is 0x12C, becomes 2C 01 00 00.
std::string CountBytes(int64_t count) {
    return {char(count), char(count >> 8), char(count >> 16), char(count >> 24)};
}

}  // namespace

AttributeRows::AttributeRows(std::string name) : file_(std::move(name)) {
    TFicheroZKV file;
    std::string header;
    if (!file.Abre(file_.c_str(), kReadingMode) || !GetBytes(file, 0, kFixedHeaderSize, header)) return;
    ByteReader in(header);
    in.Skip(kCountOffset);
    count_ = in.U32();
    headerSize_ = in.U16();
    rowSize_ = in.U16();
    // Offset(count_ + 1) is where the last row ends: a 97-byte header and 3 rows of 20 bytes need
    // a file of 157 bytes. A shorter file counts as no table.
    if (headerSize_ < kFixedHeaderSize || Offset(count_ + 1) > file.FileSize64()) rowSize_ = 0;
}

bool AttributeRows::GrowTo(int64_t count) {
    if (!Exist() || count <= count_) return true;
    // From 3 to 5 rows of 20 bytes, 40 blanks go over the old end mark. The count follows last, so
    // that a failure here leaves the old one in force.
    const std::string blanks(size_t((count - count_) * rowSize_), ' ');
    if (!WriteInPlace(file_, Offset(count_ + 1), blanks + std::string(kEndMark))) return false;
    count_ = count;
    return WriteInPlace(file_, kCountOffset, CountBytes(count));
}

bool AttributeRows::MarkDeleted(const std::set<int>& numbers, bool deleted) const {
    if (!Exist() || numbers.empty() || *numbers.begin() > count_) return true;
    TFicheroZKV file;
    if (!file.Abre(file_.c_str(), kReadingMode | TFicheroZKV::MF_InPlace)) return false;
    bool written = true;
    for (const int number : numbers)
        if (number <= count_)
            written = written && file.Posicionate64(Offset(number)) &&
                      PutBytes(file, deleted ? kDeletedMark : kValidMark);
    return file.CierraEx() && written;
}

bool AttributeRows::CopyWithout(const std::set<int>& numbers, const std::string& copy) const {
    if (!Exist()) return true;
    TFicheroZKV from, to;
    std::string bytes;
    if (!from.Abre(file_.c_str(), kReadingMode) || !GetBytes(from, 0, headerSize_, bytes) ||
        !to.Abre(copy.c_str(), kWritingMode))
        return false;
    // Each number must be that of a row, or the new count is wrong: 10 rows without {3, 7} give 8.
    PutBytes(to, bytes.replace(kCountOffset, sizeof(uint32_t), CountBytes(count_ - std::ssize(numbers))));
    for (int number = 1; number <= count_; number++)
        if (!numbers.contains(number) &&
            !(GetBytes(from, Offset(number), rowSize_, bytes) && PutBytes(to, bytes)))
            return false;
    return PutBytes(to, kEndMark) && to.CierraEx();
}
