/*
 * Merges the records of several shapefiles into one shapefile and its index. The constructor opens
 * both files past the place of their headers, each Append copies one source's records and widens
 * the shared box, and Finish writes the headers, which need the final lengths. So Finish comes
 * once, after the last Append.
 */
#include "mapimport/ShapeWriter.h"

#include "files/translations/TIdiomaDef.h"

namespace {

constexpr int kFileCode = 9994, kFormatVersion = 1000, kHeaderBytes = 100, kRecordHeadBytes = 8;
constexpr int kLengthPlace = 24, kTypePlace = 32, kBoxPlace = 36;

// Turns the low 32 bits round, in either direction: 50, or 0x32, becomes 0x32000000, which a
// little-endian host stores as 00 00 00 32.
int Swapped(long long value) { return int(__builtin_bswap32(uint32_t(value))); }

template <class T>
T At(const std::string& bytes, size_t place) {
    T value;
    std::memcpy(&value, bytes.data() + place, sizeof value);
    return value;
}

// Lengths count words of 16 bits, with the high byte first.
long long LengthAt(const std::string& bytes, size_t place) {
    // The cast to unsigned keeps a count of 2^31 words or more from turning negative.
    return 2LL * uint32_t(Swapped(At<int>(bytes, place)));
}

[[noreturn]] void FailDamaged(const TStringNomFitx& source, int record) {
    // "%s is damaged at record %s"
    FailJob(WithNames(PtrIdiomaDef->Fendrilo[22502], source, DString() << record));
}

}  // namespace

ShapeWriter::ShapeWriter(const TStringNomFitx& target)
    : shapesName_(target), indexName_(WithExtension(target, "shx")) {
    for (const auto& [file, name] : {std::pair(&shapes_, &shapesName_.name), {&index_, &indexName_.name}})
        if (!file->Abre(*name, file->MF_Write | file->MF_Binary) || !file->Posicionate(kHeaderBytes))
            FailWriting(*name);
}

void ShapeWriter::TakeHeader(const std::string& header, const TStringNomFitx& source) {
    constexpr bool kIsLeast[] = {true, true, false, false, true, false, true, false};
    const int type = At<int>(header, kTypePlace);
    // "%s holds another kind of shapes..."
    if (count_ && type != type_) FailJob(WithNames(PtrIdiomaDef->Fendrilo[22503], source));
    type_ = type;
    for (size_t i = 0; i < box_.size(); i++) {
        const double own = At<double>(header, kBoxPlace + i * sizeof(double));
        // Until a record is written, the box takes the source's sides as they are; widening the
        // initial zeros would pull it to the origin.
        box_[i] = !count_ ? own : kIsLeast[i] ? std::min(box_[i], own) : std::max(box_[i], own);
    }
}

void ShapeWriter::Append(const TStringNomFitx& source, TMonitorProc& monitor,
                         const std::function<void(std::string&)>& change) {
    constexpr int kRecordsBetweenLooks = 1024, kSteps = 1000;
    TFicheroZKV file;
    std::string bytes(kHeaderBytes, '\0');
    if (DString error; !file.Abre(source, file.MF_Read | file.MF_Binary, &error)) FailJob(error);
    if (!file.LeeTokenBin(bytes.data(), kHeaderBytes) || Swapped(At<int>(bytes, 0)) != kFileCode)
        FailDamaged(source, 0);
    const long long end = LengthAt(bytes, kLengthPlace), size = file.FileSize64();
    if (end <= kHeaderBytes) return;
    TakeHeader(bytes, source);

    monitor.Start(kSteps);
    for (int record = 1; file.PosActual64() + kRecordHeadBytes <= end; record++) {
        int number, words;
        file >> number >> words;
        const long long length = 2LL * uint32_t(Swapped(words));
        // Checked before the resize, so that a damaged length can't ask for more memory than the
        // file has bytes.
        if (length < int{sizeof(int)} || length > size - file.PosActual64()) FailDamaged(source, record);
        bytes.resize(length);
        if (!file.LeeTokenBin(bytes.data(), length)) FailDamaged(source, record);
        if (change) change(bytes);
        // The index needs the place where the record starts, so this precedes the writing of its
        // head: 50 words for the first record, and 64 for the next if the first has 20 bytes of
        // content.
        index_ << Swapped(shapes_.PosActual64() / 2) << Swapped(std::ssize(bytes) / 2);
        shapes_ << Swapped(++count_) << Swapped(std::ssize(bytes) / 2);
        if (!shapes_.PonTokenBin(bytes.data(), std::ssize(bytes)) || shapes_.PosActual64() / 2 > UINT32_MAX)
            FailWriting(shapesName_.name);
        if (record % kRecordsBetweenLooks == 0)
            monitor.Position = int(kSteps * file.PosActual64() / end), StopIfCancelled(monitor);
    }
}

void ShapeWriter::Close(TFicheroZKV& file) {
    const long long size = file.PosActual64();
    file.Posicionate(0);
    // Nine numbers of 4 bytes and eight of 8 fill the 100 bytes that the constructor left free.
    file << Swapped(kFileCode) << 0 << 0 << 0 << 0 << 0 << Swapped(size / 2) << kFormatVersion << type_;
    for (const double side : box_) file << side;
    if (const TStringNomFitx name = file.Nombre(); !file.CierraEx()) FailWriting(name);
}

void ShapeWriter::Finish() {
    // Both closings must succeed before either file takes its name.
    Close(shapes_), Close(index_);
    indexName_.Finish(), shapesName_.Finish();
}
