#pragma once
#include <string>
#include <string_view>

// How the files of a tiled set are named: a text with two integer conversions, "t/m%03d_%03d.rmap".
//
// It comes from a file, so it never reaches printf.
class TileNamePattern {
public:
    // False unless it holds exactly two of %d, %i, %u, %x and %X, with or without a width.
    bool Parse(std::string_view pattern);
    void SetPlain(std::string_view name);  // the name of a single file
    void PutInFront(std::string_view folder) { texts_[0].insert(0, folder); }

    std::string Name(long long first, long long second) const;
    // The two numbers of a file's name, without folder and in any letter case.
    bool ReadNumbers(std::string_view name, int& first, int& second) const;
    const std::string& Start() const { return texts_[0]; }  // up to the first number

private:
    struct Conversion {
        char letter = 'd', padding = ' ';
        int width = 0;
    };
    std::string texts_[3];  // around the numbers
    Conversion conversions_[2];
    bool plain_ = true;
};
