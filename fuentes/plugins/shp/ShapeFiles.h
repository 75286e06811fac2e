#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "files/TFicheroZKV.h"
#include "plugins/shp/Shapes.h"

// The files of one shapefile, and how new ones take their place together.
//
// New files are written as NAME.varno-new, the main one first. Moving the main one is the moment of the
// change: whoever opens the shapefile after a crash drops the new files while that one is there, and else
// moves the rest.
struct ShapeFiles {
    explicit ShapeFiles(const std::string& mainFile);

    std::string main, index, table;  // the last two needn't exist

    static std::string Staged(const std::string& file) { return file + ".varno-new"; }
    bool Commit() const;
    void Discard() const;
    void Recover() const;
    // Those of other programs, which would miss shapes that have moved or got another number.
    void RemoveSpatialIndexes() const;
};

// Writes a main file and its index from the start. Without a Commit nothing changes.
class ShapeWriter {
public:
    explicit ShapeWriter(const ShapeFiles& files) : files_(files) {}
    ~ShapeWriter();

    bool Open(std::string& error);
    bool Add(std::string_view content, std::string& error);
    // `endMark`: a record number of 0 follows the last record. Also commits a staged table.
    bool Commit(ShapeHeader& header, bool endMark, std::string& error);

    const std::vector<IndexEntry>& Entries() const { return entries_; }

private:
    const ShapeFiles& files_;
    TFicheroZKV main_, index_;
    std::vector<IndexEntry> entries_;
    bool committing_ = false;
};

constexpr int64_t kLargestShapefile = int64_t(INT32_MAX) * 2;
constexpr int kReadingMode = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kWritingMode = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;

inline bool PutBytes(TFicheroZKV& file, std::string_view bytes) {
    return file.PonTokenBin(bytes.data(), std::ssize(bytes));
}
// checks the count first
bool GetBytes(TFicheroZKV& file, int64_t position, int64_t count, std::string& bytes);
bool WriteInPlace(const std::string& file, int64_t position, std::string_view bytes);
bool FailWriting(std::string& error, const std::string& file);
