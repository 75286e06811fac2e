#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

// What was typed into a search, in any letter case, with or without accents. Several words find what holds
// all of them, in any order. One thread at a time.
class SoughtName {
public:
    enum Match {
        No,
        ByWords,  // not as it was typed, or only the folders are called so
        AsTyped
    };
    using Words = uint64_t;  // a bit for each

    // `folders`: the user's own, whose names aren't searched, but those within them.
    SoughtName(const char* typed, std::vector<DString> folders = {});

    // `title`: what the file's contents are called. Where nothing was typed all match.
    Match InFile(const TStringNomFitx& file, const DString& title) const;
    Words WordsOfFile(const TStringNomFitx& file) const;  // in its name and those of its folders
    // In that of something within a file, which may have some of the words.
    Match InText(const DString& text, Words ofFile) const;

private:
    void FoldNames(const TStringNomFitx& file, const DString& title) const;
    Words WordsIn(const std::string& folded) const;
    Words WordsOfFolder(const TStringNomFitx& file) const;

    std::string phrase_;
    std::vector<std::string> words_;
    Words all_ = 0;
    std::vector<DString> folders_;
    mutable std::map<std::string, Words, std::less<>> ofFolders_;
    mutable std::string folded_;
};
