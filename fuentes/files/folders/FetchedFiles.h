#pragma once
#include <map>
#include <string>

#include "base/TStringNomFitx.h"

// What was fetched from elsewhere into the user's folders. Its next edition takes its place, but never that
// of a file which the user has changed since, or had there before.
//
// The list is "fetched.txt" among the program's own files. Read it for each job; one thread at a time.
class FetchedFiles {
public:
    FetchedFiles();

    // Where something fetched may go: to `wanted`, or beside the user's file there as "a-2.gpx". One of that
    // size passes for the same; with `fetched`, only if it holds the same.
    TStringNomFitx PlaceFor(const TStringNomFitx& wanted, long long size,
                            const TStringNomFitx& fetched = "") const;
    bool IsUntouched(const TStringNomFitx& file) const;         // it lies there as it was fetched
    bool IsUntouchedOrMoved(const TStringNomFitx& file) const;  // or the user took it there
    bool IsChanged(const TStringNomFitx& file) const;           // it was fetched, and changed since

    void Note(const TStringNomFitx& file);  // it has just been put there
    void Save();

private:
    struct Stamp {
        long long size, seconds;
    };
    using List = std::map<std::string, Stamp>;
    static List Read();
    static Stamp StampOf(const TStringNomFitx& file);
    static bool IsSame(const Stamp& a, const Stamp& b);

    List known_, noted_;
};

// Moves a fetched file to its place, which `file` then names, and notes it.
bool PutInPlace(const TStringNomFitx& fetched, TStringNomFitx& file);
// The same for what isn't the next edition of anything, though it may bear its name: it replaces nothing.
bool PutBeside(const TStringNomFitx& fetched, TStringNomFitx& file);
