/*
 * Keeps the list of packers and does the reading, checking and writing for them. Read and Files
 * note in read_ what a packer depends on, and Write holds its output in memory. Error sets a flag
 * and lets the packer go on. Finish comes last: if the flag is clear, it removes stale files,
 * writes what has changed, and leaves a dependency list and a stamp for the next run.
 */
#include "tools/PackData/PackData.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "base/TCodePageHelper.h"

namespace fs = std::filesystem;

// Packers in other sources register before main, in no fixed order among the sources; a static
// inside a function exists from its first use.
static std::vector<const Packer*>& Registry() {
    static std::vector<const Packer*> packers;
    return packers;
}

Packer::Packer(const char* name, std::vector<Path> sources, Function pack)
    : name(name), sources(std::move(sources)), pack(std::move(pack)) {
    // The list keeps the address, so a Packer must live as long as the program and not be moved.
    Registry().push_back(this);
}

const std::vector<const Packer*>& Packer::All() { return Registry(); }

std::string Packing::ReadFile(const Path& file) {
    std::ifstream f(file, std::ios::binary);
    if (!f || fs::is_directory(file))
        throw std::runtime_error(file.string() + ": error: can't read this file");
    return {std::istreambuf_iterator<char>(f), {}};
}

void Packing::WriteFile(const Path& file, std::string_view bytes) {
    fs::create_directories(file.parent_path());
    std::ofstream f(file, std::ios::binary);
    f.write(bytes.data(), bytes.size());
    // Closing flushes the buffer, so a full disk shows in the test below.
    f.close();
    if (!f) throw std::runtime_error(file.string() + ": error: can't write this file");
}

Packing::Packing(Path data, Path out, Path stamp)
    : data_(std::move(data)), out_(std::move(out)), stamp_(std::move(stamp)) {}

std::string Packing::Read(const Path& file) {
    // The normal form makes "a/../b.txt" and "b.txt" one entry, and RefuseUnread looks files up in
    // the same form.
    last_read_ = Full(file).lexically_normal();
    read_.insert(last_read_);
    return ReadFile(last_read_);
}

std::vector<PackLine> Packing::Lines(const Path& file) {
    std::vector<PackLine> lines;
    std::istringstream text(Read(file));
    std::string line;
    // Skipped lines count too: "a", "", "#x", "b" gives the numbers 1 and 4.
    for (int number = 1; std::getline(text, line); ++number) {
        if (line.ends_with('\r')) line.pop_back();
        // Bytes that aren't valid UTF-8 don't survive the way to UTF-16 and back unchanged.
        if (TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(line, 65001), 65001) != line)
            Error(file, number, "this line isn't written in UTF-8");
        if (line.find_first_not_of(" \t") != line.npos && line[0] != '#') lines.push_back({number, line});
    }
    return lines;
}

std::vector<Path> Packing::Files(const Path& folder, std::string_view extension) {
    std::vector<Path> files;
    Path watched = Full(folder);  // one that is missing will show in the folder above
    while (!fs::exists(watched) && watched.has_parent_path()) watched = watched.parent_path();
    read_.insert(watched);
    if (!fs::is_directory(Full(folder))) return files;
    for (const auto& entry : fs::recursive_directory_iterator(Full(folder))) {
        if (entry.is_directory())
            read_.insert(entry.path());
        else if (entry.path().filename().native().starts_with('.') || entry.path().native().ends_with('~'))
            continue;  // what editors leave
        else if (extension.empty() || entry.path().extension() == extension)
            files.push_back(entry.path().lexically_relative(data_));
    }
    // A directory iterator gives no fixed order, and the output must not depend on it.
    std::sort(files.begin(), files.end());
    return files;
}

std::vector<Path> Packing::Sources() {
    std::vector<Path> files = Files("../fuentes");
    std::erase_if(files, [](const Path& f) {
        return f.extension() != ".cpp" && f.extension() != ".h" && f.extension() != ".def";
    });
    return files;
}

void Packing::Write(const Path& name, std::string_view bytes) { written_[name] = bytes; }

void Packing::RefuseUnread(const Path& folder) {
    // A packer that met an error may have left files unread for that reason.
    if (failed_) return;
    for (const Path& file : Files(folder))
        if (!read_.contains(Full(file).lexically_normal()))
            Error(file, 1, "files of this kind aren't packed from " + folder.string());
}

void Packing::Error(const Path& file, int line, const std::string& text) {
    std::cerr << Full(file).lexically_normal().string() << ':' << line << ": error: " << text << '\n';
    failed_ = true;
}

// A name as it stands in a list of dependencies.
static std::string Escaped(const Path& file) {
    std::string name;
    for (const char c : file.lexically_normal().string())
        name.append(c == ' ' || c == '#' ? "\\" : c == '$' ? "$" : "").append(1, c);
    return name;
}

// The stamp lists what was written, so that the next run can clear away what no longer comes. A file whose
// source is still there is now another packer's.
bool Packing::Finish() {
    if (failed_) return false;
    if (fs::exists(stamp_)) {
        std::istringstream former(ReadFile(stamp_));
        for (std::string name; std::getline(former, name);)
            if (!written_.contains(name) && !fs::exists(Full(name))) fs::remove(out_ / name);
    }
    std::string depends = Escaped(stamp_) + ":", names;
    for (const Path& file : read_) depends += " \\\n " + Escaped(file);
    for (const auto& [name, bytes] : written_) {
        // Equal bytes are left alone, so the file keeps its time and what depends on it isn't
        // built again.
        if (!fs::exists(out_ / name) || ReadFile(out_ / name) != bytes) WriteFile(out_ / name, bytes);
        depends += " \\\n " + Escaped(out_ / name);  // so that it comes back when it is deleted
        names += name.string() + '\n';
    }
    WriteFile(stamp_.string() + ".d", depends + '\n');
    // The stamp comes last: if an earlier write throws, the old list stays for the next run.
    WriteFile(stamp_, names);
    return true;
}
