/*
 * Makes the outputs that need a library or another program. WriteZip builds its archive in a file
 * beside the stamp, reads it back and hands the bytes to Write, so they wait for Finish like other
 * output. Convert runs a command on the bytes and keeps the result under a digest of both, so
 * later builds can read it back without running the command.
 */
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>

#include "files/archives/TZipWrite.h"
#include "files/codecs/MD5.h"
#include "tools/PackData/PackData.h"

namespace fs = std::filesystem;

void Packing::WriteZip(const Path& name, const std::vector<std::pair<std::string, std::string>>& entries) {
    const Path file = stamp_.string() + ".zip";
    fs::create_directories(file.parent_path());
    DString error;
    TZipWrite zip;
    bool done = zip.Create(file.c_str(), error);
    for (const auto& [entry, bytes] : entries)
        done = done && zip.AddFile(entry.c_str(), bytes.data(), bytes.size(), error);
    // After a failure the loop skips further calls, so error still holds the text of the first
    // one.
    if (!done || !zip.CloseCreate(&error))
        throw std::runtime_error(name.string() + ": error: " + error.c_str());
    Write(name, ReadFile(file));
    fs::remove(file);
}

// Runs a program with these files as its input and output.
static bool Run(const std::vector<std::string>& command, const Path& in, const Path& out) {
    std::vector<char*> arguments;
    for (const std::string& a : command) arguments.push_back(const_cast<char*>(a.c_str()));
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, 0, in.c_str(), O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&files, 1, out.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
    pid_t child;
    int status = posix_spawnp(&child, arguments[0], &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    // posix_spawnp gives 0 once the child has started; waitpid then puts the child's end into
    // status, where 0 means exit code 0.
    return status == 0 && waitpid(child, &status, 0) == child && status == 0;
}

std::string Packing::Convert(std::string_view bytes, const std::vector<std::string>& command) {
    std::string key;
    // The zero after each argument keeps {"a", "bc"} apart from {"ab", "c"}.
    for (const std::string& a : command) key.append(a).append(1, '\0');
    key.append(bytes);
    char digest[17];
    MD5_String(key.data(), static_cast<int>(key.size()), digest);
    std::string name;
    // Byte 0xAF becomes "af"; the mask with 15 also drops the sign bits of a negative char.
    for (int i = 0; i < 16; ++i)
        name += "0123456789abcdef"[digest[i] >> 4 & 15], name += "0123456789abcdef"[digest[i] & 15];

    const Path kept = stamp_.parent_path() / "converted" / name;
    if (!fs::exists(kept)) {
        // Packers run side by side and may want the same picture.
        const std::string own = kept.string() + '.' + std::to_string(getpid());
        const Path in = own + ".in", out = own + ".out";
        WriteFile(in, bytes);
        if (!Run(command, in, out))
            throw std::runtime_error(last_read_.string() + ":1: error: " + command[0] + " failed");
        fs::remove(in);
        // The result gets its final name after the command has succeeded, so no other packer finds
        // it half written.
        fs::rename(out, kept);
    }
    return ReadFile(kept);
}
