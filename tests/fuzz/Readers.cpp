/*
 * Collects the rows of all topics into one table, finds a row and its stored seeds by name, and
 * runs a reader on given bytes. Feed is where it comes together: it brings up the shared World,
 * writes the bytes to a file if the reader wants one, calls the reader and then empties the
 * archive cache. World is built once and reused, so what a reader changes in the program's global
 * state is still there for the next input.
 */
#include "fuzz/Readers.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "document/WithDocument.h"
#include "files/archives/TArchivoMultiple.h"

namespace {

// The program's data, texts, projections and an empty document; made once, and there until the process ends.
class World : public WithDocument {
public:
    // SetUp is called by hand because no test runner does it for this object. The folder must
    // exist before Write opens a file in it.
    World() {
        SetUp();
        std::filesystem::create_directories(folder);
    }
    TStringNomFitx Write(const char* name, std::string_view bytes) const {
        const Path file = folder / name;
        // The stream is a temporary, closed at the end of the statement, so the bytes are on disk
        // before the reader opens the file. Opening truncates, so a short input keeps no tail of a
        // longer one.
        std::ofstream(file, std::ios::binary).write(bytes.data(), std::ssize(bytes));
        return file.c_str();
    }

private:
    // Pure virtual in the test base class; without a body no World could be made.
    void TestBody() override {}
    // Initialised before the constructor's body runs, hence before SetUp: raiz must have its value
    // from the base's construction.
    const Path folder = raiz / "input";
};

const World& TheWorld() {
    static const World* const kWorld = new World;
    return *kWorld;
}

}  // namespace

const std::vector<Reader>& AllReaders() {
    static const std::vector<Reader> kAll = [] {
        std::vector<Reader> rows;
        for (const auto& topic :
             {TrackReaders, MapReaders, DataReaders, PlugInReaders, DeviceReaders, ReplyReaders})
            std::ranges::move(topic(), std::back_inserter(rows));
        return rows;
    }();
    return kAll;
}

const Reader* FindReader(std::string_view name) {
    // The string_view makes this a comparison of text, not of pointers.
    const auto found = std::ranges::find(AllReaders(), name, &Reader::name);
    return found == AllReaders().end() ? nullptr : &*found;
}

std::vector<std::string> SeedsOf(const Reader& reader) {
    std::vector<std::string> seeds;
    const std::filesystem::path folder = std::filesystem::path(READER_SEEDS) / reader.name;
    if (!exists(folder)) return seeds;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        seeds.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    std::ranges::sort(seeds);  // the same order everywhere
    return seeds;
}

void Feed(const Reader& reader, std::string_view bytes) {
    const World& world = TheWorld();
    reader.read({bytes, reader.file ? world.Write(reader.file, bytes) : TStringNomFitx()});
    vMultipleFiles.Vacia();  // the next file of that name is another archive
}
