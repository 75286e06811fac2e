#pragma once
#include <filesystem>
#include <set>
#include <vector>

#include "base/TMonitorProc.h"
#include "base/TStringNomFitx.h"
#include "files/translations/TDiccionarioZKV.h"

// What all steps of the map factory use.
//
// A step that can't go on throws a std::runtime_error whose text is for the user, and a cancelled one throws
// JobCancelled. Steps get a child of the user's monitor, so that starting it anew never takes a cancel back.
// Names of sources match in any letter case.

using TListaCapas = std::set<int>;
using FileNames = std::vector<TStringNomFitx>;

struct JobCancelled {};

[[noreturn]] void FailJob(const char* text);
[[noreturn]] void FailMissingFile(const TStringNomFitx& file);
[[noreturn]] void FailWriting(const TStringNomFitx& file);
// the text counts unless it was cancelled
void Require(bool done, const TMonitorProc& monitor, const DString& error);
void StopIfCancelled(const TMonitorProc& monitor);
void Advance(TMonitorProc& monitor, int steps = 1);
void WarnJob(int code, const char* text);
void WarnMissingFile(int code, const TStringNomFitx& file);

// ---- Texts ----
DString WithNames(const char* format, const char* first, const char* second = "");  // in place of its "%s"
std::vector<DString> WordsOf(const DString& list, const char* separators = ",");    // trimmed, none empty
void AddNumbers(const DString& list, TListaCapas& numbers);                         // an empty word is 0
// "(2): 17 [0x11], 42 [0x2A]"
DString ListOfCodes(const std::set<int>& codes);

// ---- Files ----
inline std::filesystem::path PathOf(const TStringNomFitx& name) { return name.c_str(); }
// as it is written there; absolute ones stand alone
TStringNomFitx Inside(const TStringNomFitx& folder, const DString& name);
TStringNomFitx WithExtension(TStringNomFitx file, const char* extension);  // likewise
bool Exists(const TStringNomFitx& name);
bool LiesBelow(const TStringNomFitx& folder, const TStringNomFitx& outer);  // wherever links lead
FileNames FilesLike(const TStringNomFitx& folder, const DString& pattern);  // sorted by name
FileNames Subfolders(const TStringNomFitx& folder);
void MakeFolder(const TStringNomFitx& folder);
void MoveOver(const TStringNomFitx& from, const TStringNomFitx& to);
TDiccionarioZKV ReadKeys(const TStringNomFitx& file);  // with trimmed values
bool ReadText(const TStringNomFitx& file, DString& text);
void WriteText(const TStringNomFitx& file, const DString& text);

// A file that takes its name only once it is whole, and goes when that never happens.
class PartialFile {
public:
    explicit PartialFile(const TStringNomFitx& target) : name(DString(target) << ".part"), target_(target) {}
    void Finish() { MoveOver(name, target_); }

    TStringNomFitxDel name;

private:
    const TStringNomFitx target_;
};
