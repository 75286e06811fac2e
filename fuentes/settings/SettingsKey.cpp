#include "settings/SettingsKey.h"

#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>
#include <random>

#include "base/TStringNomFitx.h"

namespace fs = std::filesystem;

static constexpr size_t kLength = 32;

static std::string DrawKey() {
    static constexpr char kLetters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    std::random_device random;  // the system's own source
    std::uniform_int_distribution<size_t> one(0, sizeof kLetters - 2);
    std::string key;
    while (key.size() < kLength) key += kLetters[one(random)];
    return key;
}

static std::string Lee(const std::string& file) {
    std::string key(kLength, 0);
    FILE* f = std::fopen(file.c_str(), "rb");
    if (!f) return {};
    key.resize(std::fread(key.data(), 1, kLength, f));
    std::fclose(f);
    return key;
}

// The key that stands in the file from now on. It gets its name when it is whole, and nobody else may read it
// at any moment; another instance may do the same right now.
static std::string Create(const std::string& file) {
    std::error_code failure;
    fs::remove(file, failure);  // a short one, left by a full disk
    const std::string key = DrawKey();
    const std::string partial = file + "." + DrawKey();
    FILE* f = std::fopen(partial.c_str(), "wbx");
    if (!f) return key;
    fs::permissions(partial, fs::perms::owner_read | fs::perms::owner_write, failure);
    const bool written = !failure && std::fwrite(key.data(), 1, kLength, f) == kLength;
    if (std::fclose(f) == 0 && written) {
        fs::create_hard_link(partial, file, failure);  // where there is one already, that one counts
        if (failure && !fs::exists(file)) fs::rename(partial, file, failure);  // cards know no links
    }
    fs::remove(partial, failure);
    const std::string saved = Lee(file);
    return saved.size() == kLength ? saved : key;
}

const std::string& SettingsKey() {
    static std::mutex lock;
    static std::map<std::string, std::string> keys;  // by file, for programs that change the folder
    const std::lock_guard close(lock);
    TStringNomFitx file("gps.key");
    file.Set_Path_AppData();
    std::string& key = keys[file.c_str()];
    if (key.empty() && (key = Lee(file.c_str())).size() < kLength) key = Create(file.c_str());
    return key;
}
