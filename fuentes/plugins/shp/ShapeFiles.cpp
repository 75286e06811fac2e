/*
 * Finds the files that make up a shapefile and replaces them together. ShapeWriter writes new
 * versions under staged names: Open, then Add for each shape, then Commit, which completes the
 * headers and has ShapeFiles::Commit rename the files. The staged main file serves as the sign:
 * while it exists the old files are still in force and Recover discards the new ones, and once it
 * has been renamed Recover moves the rest after it.
 */
#include "plugins/shp/ShapeFiles.h"

#include <filesystem>
#include <fstream>

#include "files/folders/SafePaths.h"
#include "files/folders/VolumeFiles.h"
#include "files/io/Belongings.h"
#include "files/io/DiskPath.h"

namespace fs = std::filesystem;

namespace {

// A link is written through.
std::string Resolved(const std::string& file) {
    std::error_code error;
    // Fails for a file that doesn't exist yet, as a new map's; then the name is used as given.
    const fs::path real = fs::canonical(file, error);
    return error ? file : real.string();
}

std::string SideFile(const std::string& mainFile, const char* extension) {
    TStringNomFitx name = mainFile.c_str(), found;
    if (FindSideFile(name, extension, found)) return Resolved(found.c_str());
    name.Cambia_Ext(extension);
    return name.c_str();
}

bool IsStaged(const std::string& file) {
    std::error_code ignored;
    return fs::exists(ShapeFiles::Staged(file), ignored);
}

bool MoveStaged(const std::string& file) {
    // Nothing staged is a success: the table often has no new version, and Recover may find part
    // of the work done.
    if (!IsStaged(file)) return true;
    std::error_code error;
    // Must come before the rename, which puts an end to the old file.
    TakeBelongings(file, ShapeFiles::Staged(file));
    fs::rename(ShapeFiles::Staged(file), file, error);
    return !error;
}

}  // namespace

ShapeFiles::ShapeFiles(const std::string& mainFile)
    : main(Resolved(mainFile)), index(SideFile(mainFile, "shx")), table(SideFile(mainFile, "dbf")) {}

bool ShapeFiles::Commit() const {
    // Removed before the new main file takes its place, since they describe the old one.
    if (IsStaged(main)) RemoveSpatialIndexes();
    return MoveStaged(main) && MoveStaged(index) && MoveStaged(table);
}

void ShapeFiles::RemoveSpatialIndexes() const {
    std::error_code ignored;
    for (const char* extension : {"qix", "sbn", "sbx", "QIX", "SBN", "SBX"})
        fs::remove(fs::path(main).replace_extension(extension), ignored);
}

void ShapeFiles::Discard() const {
    std::error_code ignored;
    // The main file goes last. If it went first and the rest were interrupted, Recover would move
    // the new index beside the old main file.
    for (const std::string& file : {table, index, main}) fs::remove(Staged(file), ignored);
}

void ShapeFiles::Recover() const {
    if (IsStaged(main))
        Discard();
    else
        Commit();
}

ShapeWriter::~ShapeWriter() {
    // Once the main file is complete, some renames may have happened, so Recover decides by what
    // is still staged. Before that everything staged is thrown away.
    if (committing_) {
        files_.Recover();
        return;
    }
    index_.CierraEx(false);
    files_.Discard();
    main_.CierraEx(false);
}

bool ShapeWriter::Open(std::string& error) {
    // Its content arrives when it is closed, but its name must be there before the others.
    if (!std::ofstream(ShapeFiles::Staged(files_.main))) return FailWriting(error, files_.main);
    // Keeps the header's place free, so that the first record starts right behind it. Commit
    // returns to fill it in when the lengths are known.
    const std::string placeHolder(ShapeHeader::size, '\0');
    for (const auto& [file, name] : {std::pair(&main_, files_.main), std::pair(&index_, files_.index)}) {
        std::error_code ignored;
        // A rename would replace a read-only file regardless of its protection, so it is refused
        // here.
        const bool protectedFile = fs::exists(name, ignored) && IsReadOnly(name.c_str());
        if (protectedFile || !file->Abre(ShapeFiles::Staged(name).c_str(), kWritingMode) ||
            !PutBytes(*file, placeHolder))
            return FailWriting(error, name);
    }
    return true;
}

bool ShapeWriter::Add(std::string_view content, std::string& error) {
    const IndexEntry entry{main_.PosActual64(), std::ssize(content)};
    // Added first, so that the size of the list is the new shape's number, counted from 1.
    entries_.push_back(entry);
    if (entry.End() > kLargestShapefile || !PutBytes(main_, entry.RecordHeader(int(entries_.size()))) ||
        !PutBytes(main_, content))
        return FailWriting(error, files_.main);
    return PutBytes(index_, entry.Bytes()) || FailWriting(error, files_.index);
}

bool ShapeWriter::Commit(ShapeHeader& header, bool endMark, std::string& error) {
    if (endMark) main_ << int32_t(0);
    header.length = main_.PosActual64();
    const auto finish = [&header](TFicheroZKV& file) {
        // Each file's header holds its own length, taken from the position before going back to
        // the start.
        const std::string bytes = header.Bytes(file.PosActual64());
        return file.Posicionate(0) && PutBytes(file, bytes) && file.CierraEx();
    };
    if (!finish(index_)) return FailWriting(error, files_.index);
    // Set before the first rename, because from then on the destructor must no longer simply
    // discard.
    committing_ = finish(main_);
    if (!committing_ || !files_.Commit()) return FailWriting(error, files_.main);
    FlushFoldersOf({files_.main, files_.index, files_.table});
    return true;
}

bool GetBytes(TFicheroZKV& file, int64_t position, int64_t count, std::string& bytes) {
    // Refuses a range that reaches beyond the end, before the buffer is sized for it.
    if (count < 0 || position + count > file.FileSize64()) return false;
    bytes.resize(size_t(count));
    return file.LeeBytesPos(position, bytes.data(), count);
}

bool WriteInPlace(const std::string& name, int64_t position, std::string_view bytes) {
    // Each call opens and closes the file, so the caller's own handle should be closed first, as
    // Remove and TakeBack do.
    TFicheroZKV file;
    return file.Abre(name.c_str(), kReadingMode | TFicheroZKV::MF_InPlace) && file.Posicionate64(position) &&
           PutBytes(file, bytes) && file.CierraEx();
}

bool FailWriting(std::string& error, const std::string& file) {
    return Fail(error, "Error writing " + file + " file.");
}
