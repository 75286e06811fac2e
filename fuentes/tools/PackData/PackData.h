#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Turns the plain files under data/ into what the program reads, in build/data.
//
// Each kind of file has its packer in a source of its own, PackNAME.cpp, which registers one function under
// that NAME and says which files of data/ it takes:
//
//     static const Packer packer("Datums", {"datums.txt"}, [](Packing& p) {
//         for (const PackLine& l : p.Lines("datums.txt"))
//             if (...) p.Error("datums.txt", l.number, "no such ellipsoid");
//         p.Write("datumsb.dat", bytes);
//     });
//
// With a line in CMakeLists.txt it runs whenever something that it read has changed. What no packer takes is
// copied as it is. The same sources must give the same bytes: no dates, no order of folders or hashes.

using Path = std::filesystem::path;

struct PackLine {
    int number;  // from 1
    std::string text;
};

class Packing {
public:
    Packing(Path data, Path out, Path stamp);

    // Reading. Names are relative to data/, or absolute.
    std::string Read(const Path& file);
    std::vector<PackLine> Lines(const Path& file);  // UTF-8; without blank ones and those that begin with "#"
    // with sub-folders, sorted; ".svg"
    std::vector<Path> Files(const Path& folder, std::string_view extension = "");
    std::vector<Path> Sources();  // the program's own .h, .cpp and .def files

    // Writing, to names relative to build/data. Nothing arrives there unless the packer ends without an
    // error.
    void Write(const Path& name, std::string_view bytes);
    // name, bytes
    void WriteZip(const Path& name, const std::vector<std::pair<std::string, std::string>>& entries);

    // What the command makes of these bytes, from its input to its output, for example
    // {"rsvg-convert", "-w", "24"}. Kept from build to build, so it must depend on nothing else.
    std::string Convert(std::string_view bytes, const std::vector<std::string>& command);

    // Errors for the files of this folder that haven't been read, and so would be lost.
    void RefuseUnread(const Path& folder);

    // Fails the build, after this packer has gone on to find more.
    void Error(const Path& file, int line, const std::string& text);

    bool Finish();  // false after an error

private:
    static std::string ReadFile(const Path& file);
    static void WriteFile(const Path& file, std::string_view bytes);
    Path Full(const Path& file) const { return data_ / file; }

    Path data_, out_, stamp_;
    std::set<Path> read_;
    std::map<Path, std::string> written_;
    Path last_read_;  // the one to blame when a conversion fails
    bool failed_ = false;
};

struct Packer {
    using Function = std::function<void(Packing&)>;

    Packer(const char* name, std::vector<Path> sources, Function pack);
    static const std::vector<const Packer*>& All();

    const char* name;
    std::vector<Path> sources;  // files and folders of data/
    Function pack;
};
