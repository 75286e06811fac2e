/*
 * Creates a uniquely named temporary directory and removes it with all its contents on
 * destruction. Names given to the methods are relative to it, so tests can write, read and count
 * files without meeting those of others.
 */
#pragma once
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "base/TStringNomFitx.h"

// A folder of its own for one test, gone at its end.
class TestFolder {
public:
    TestFolder() {
        // mkdtemp replaces the six X in place, so it needs a buffer it may write to; path_ copies
        // the result before nombre goes.
        std::string nombre = (std::filesystem::temp_directory_path() / "varnoXXXXXX").string();
        path_ = mkdtemp(nombre.data());
    }
    ~TestFolder() { std::filesystem::remove_all(path_); }
    // With a copy, two destructors would remove the same folder, the first while the other object
    // still used it.
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    TStringNomFitx operator/(const std::string& nombre) const {
        return TStringNomFitx((path_ + "/" + nombre).c_str());
    }
    const std::string& Ruta() const { return path_; }

    // Makes a file, with the folders it needs.
    TStringNomFitx Set(const std::string& nombre, const std::string& bytes) const {
        const std::filesystem::path f = path_ + "/" + nombre;
        std::filesystem::create_directories(f.parent_path());
        std::ofstream(f, std::ios::binary) << bytes;
        return TStringNomFitx(f.c_str());
    }
    // A file that can't be opened reads as "", like an empty one; Has() tells them apart.
    std::string Lee(const std::string& nombre) const {
        std::ifstream f(path_ + "/" + nombre, std::ios::binary);
        return {std::istreambuf_iterator<char>(f), {}};
    }
    bool Has(const std::string& nombre) const { return std::filesystem::exists(path_ + "/" + nombre); }
    // Counts direct entries only: "a/b" and "a/c" together make 1.
    int HowMany() const {
        return static_cast<int>(
            std::distance(std::filesystem::directory_iterator(path_), std::filesystem::directory_iterator()));
    }

private:
    std::string path_;
};
