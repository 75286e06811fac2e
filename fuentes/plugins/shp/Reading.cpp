/*
 * Opens a shapefile and takes its shapes to the host in the order of the main file. Open only
 * settles leftovers and looks which files exist; the headers are read by ReadHeaders, at each Read
 * and again when editing starts. Read walks from record to record by their own lengths and, where
 * there is an index, requires each record to agree with it. It leaves the type of the shapes in
 * header_, where editing finds it.
 */
#include "files/folders/TFitxUtils.h"
#include "plugins/common/Files.h"
#include "plugins/common/Text.h"
#include "plugins/shp/TPrivateDataSHP.h"

namespace {

// "inpoint=X,Y;..."
std::optional<SearchPoint> SearchPointOf(const char* options) {
    // "inpoint=-3.5,40.2;" gives the point (-3.5, 40.2). Null options, another key or anything but
    // two numbers mean that no point is searched for.
    const std::string_view first = text::Before(options ? options : "", ';');
    const std::vector<std::string_view> numbers = text::Split(text::After(first, "="), ',');
    if (text::Before(first, '=') != "inpoint" || numbers.size() != 2) return {};
    return SearchPoint{text::Decimal(numbers[0]), text::Decimal(numbers[1])};
}

}  // namespace

bool TPrivateDataSHP::Open(std::string& error) {
    files_.Recover();
    NoteState();
    if (!TFicheroZKV().Abre(files_.main.c_str(), kReadingMode))
        return Fail(error, "Error: File " + files_.main + " not found.");
    // Asked after Recover, which may have just moved a staged index into place.
    hasIndex_ = TFitxUtils::Verifica_Existencia_Archivo(files_.index.c_str());
    return true;
}

bool TPrivateDataSHP::ReadHeaders(TFicheroZKV& main, std::string& error) {
    if (!main.Abre(files_.main.c_str(), kReadingMode))
        return Fail(error, "Error: File " + files_.main + " not found.");
    std::string bytes;
    // Read goes on from here without seeking, so it relies on the file standing right behind the
    // header afterwards.
    if (!GetBytes(main, 0, ShapeHeader::size, bytes) ||
        ShapeHeader::Of(bytes).fileCode != ShapeHeader().fileCode)
        return Fail(error, "Error: this is no SHP file.");
    header_ = ShapeHeader::Of(bytes);
    return !hasIndex_ || ReadIndex(error);
}

// The main file's header says where the shapes end. What an interrupted append left beyond that doesn't
// count, and an entry that the index's own header doesn't count yet does.
bool TPrivateDataSHP::ReadIndex(std::string& error) {
    constexpr int64_t kAllowedSlack = 8;
    const std::string bytes = ReadWholeFile(files_.index).value_or("");
    const ShapeHeader own = ShapeHeader::Of(bytes);
    // The index may still say Null where the main file already has a type.
    const bool sameType = own.type == header_.type || own.type == ShapeType::Null;
    if (std::ssize(bytes) < ShapeHeader::size || own.fileCode != header_.fileCode ||
        own.version != header_.version || !sameType)
        return Fail(error, "Error: headers are not identical between SHP and SHX");

    ByteReader in(bytes);
    in.Skip(ShapeHeader::size);
    index_.clear();
    index_.reserve(in.Left() / IndexEntry::size);
    while (in.Left() >= IndexEntry::size) {
        // Taken before the entry is read, as it is the entry's start that counts: with a length of
        // 116, the entries at 100 and 108 are counted and the one at 116 isn't.
        const bool counted = int64_t(in.Position()) < own.length;
        const IndexEntry entry = IndexEntry::Read(in);
        if (!counted && (entry.contentLength == 0 || entry.End() > header_.length)) break;
        index_.push_back(entry);
    }
    if (index_.empty() || index_.back().offset == 0 || index_.back().contentLength == 0) return true;
    // The two ends needn't be equal: the end mark that ShapeWriter::Commit can add belongs to the
    // main file's length, but to no entry.
    return std::abs(index_.back().End() - header_.length) <= kAllowedSlack ||
           Fail(error, "Error: FileSize error in the SHP - SHX header.");
}

bool TPrivateDataSHP::Read(TReadVectorMapPlugIn& host, Progress progress, std::string& error) {
    TFicheroZKV main;
    if (!ReadHeaders(main, error)) return false;
    const std::optional<SearchPoint> search = SearchPointOf(host.options);
    // Without an index the whole file is read; with one, what lies behind the header's length is
    // ignored.
    const int64_t size = main.FileSize64(), end = hasIndex_ ? header_.length : size;
    VectorSink sink(host);
    progress.Start(size - ShapeHeader::size);

    std::string bytes;
    int64_t position = ShapeHeader::size;
    for (int number = 1; position + IndexEntry::size <= end; number++) {
        const auto damaged = [&] { return Fail(error, "Error: damaged shape #" + std::to_string(number)); };
        char head[IndexEntry::size];
        if (!main.LeeTokenBin(head, sizeof head)) return damaged();
        ByteReader headReader(head, sizeof head);
        // A record's head has two fields like an index entry, so the same reader serves. The first
        // is the shape's number here, and is only compared with 0.
        const auto [storedNumber, length] = IndexEntry::Read(headReader);
        if (storedNumber == 0) break;
        const IndexEntry entry{position, length};
        if (hasIndex_ && !(Exists(number) && index_[number - 1].offset == position &&
                           index_[number - 1].contentLength == length))
            return Fail(error, "Error 1 in SHP-SHX relation in shape #" + std::to_string(number - 1));
        if (entry.End() > size) return damaged();
        bytes.resize(size_t(length));
        if (!main.LeeTokenBin(bytes.data(), length)) return damaged();

        ByteReader content(bytes);
        const auto type = ShapeType(content.I32());
        if (type > ShapeType::Last) break;
        // A file whose header names no type takes that of its first shape that isn't null. Later
        // shapes must have the same type or be null.
        if (header_.type == ShapeType::Null) header_.type = type;
        if (type != ShapeType::Null && type != header_.type)
            return Fail(error, "ShapeType Error reading SHP file.");
        if (!DeliverShape(type, content, number, search, sink)) return damaged();
        // Progress counts bytes, record heads included. False means that the user has cancelled,
        // and so no error is set.
        if (!progress.Advance(entry.End() - position)) return false;
        position = entry.End();
    }
    return true;
}
