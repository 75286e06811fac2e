#include "install/Programs.h"

#include <cstdio>
#include <filesystem>

#include "base/Processes.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "files/archives/ArchiveReader.h"
#include "files/folders/TFitxUtils.h"
#include "install/BuildRecord.h"

namespace downloader {

namespace fs = std::filesystem;

namespace {

constexpr char kAskVersion[] = "--version", kFirst[] = "VarnoGPSDownloader",
               kSecond[] = "VarnoGPSDownloader2";
// in "bin", links to what came with the main program
constexpr char kShipped[] = "shipped", kData[] = "data";
constexpr int kLongestStartMs = 5000;

fs::path Copies() { return fs::path(GetSystemFolders(kCommonFolder).appdata.c_str()) / "bin"; }
fs::path OwnFolder() { return Mac_GetPathExe().c_str(); }
bool RunsAsCopy() {
    std::error_code error;
    return fs::equivalent(OwnFolder(), Copies(), error);
}

int VersionOf(const fs::path& program) {
    return std::atoi(OutputOf(program.c_str(), kAskVersion, kLongestStartMs).c_str());
}

// A copy finds the program's data, and the other program, by links beside it.
void LinkShipped() {
    const SystemFolders own = GetSystemFolders(kCommonFolder);
    std::error_code error;
    for (const auto& [name, target] : {std::pair(kShipped, own.program), {kData, own.datos}}) {
        if (fs::read_symlink(Copies() / name, error) == target.c_str()) continue;
        fs::remove(Copies() / name, error);
        fs::create_symlink(target.c_str(), Copies() / name, error);
    }
}

fs::path Newest(const char* name) {
    const fs::path folder = RunsAsCopy() ? Copies() / kShipped : OwnFolder();
    const fs::path shipped = folder / name, copy = Copies() / name;
    std::error_code error;
    if (!fs::exists(copy, error)) return shipped;
    const int version = VersionOf(copy);
    if (!version) {
        fs::remove(copy, error);
        return shipped;
    }
    // The shipped programs are of one version, and a copy runs only where it is newer: that saves asking.
    const int others = !RunsAsCopy() ? kProgramVersion : version < kProgramVersion ? VersionOf(shipped) : 0;
    return version > others ? copy : shipped;
}

}  // namespace

bool HandOver(int argc, char** argv, int& exitCode) {
    exitCode = 0;
    if (argc == 2 && !std::strcmp(argv[1], kAskVersion)) return std::printf("%d\n", kProgramVersion) > 0;
    if (RunsAsCopy()) return false;
    std::error_code error;
    if (!fs::exists(Copies(), error)) return false;
    LinkShipped();
    const fs::path newest = Newest(kBuild.Varno_GPS_InstallWizard_App);
    if (newest.parent_path() == Copies()) BecomeProgram(newest.c_str(), argv);
    return false;
}

DString SecondProgram() { return Newest(kSecond).c_str(); }

bool InstallPackage(const char* package, DString& error) {
    ArchiveReader reader;
    if (!reader.Abre(package, error)) return false;
    int installed = 0;
    for (const char* name : {kFirst, kSecond}) {
        const ArchiveEntry* const entry = reader.Directory()->Busca(name);
        if (!entry) continue;
        const fs::path program = Copies() / name, unpacked = program.string() + ".new";
        std::error_code failure;
        fs::create_directories(Copies(), failure);
        if (!reader.Extract(*entry, unpacked.c_str(), error)) return false;
        fs::permissions(unpacked, fs::perms::owner_all, failure);
        if (!failure) fs::rename(unpacked, program, failure);
        if (failure) return error << failure.message().c_str(), false;
        installed++;
    }
    if (!installed) error << package << ": it holds no program";
    if (installed && !RunsAsCopy()) LinkShipped();
    return installed > 0;
}

}  // namespace downloader
