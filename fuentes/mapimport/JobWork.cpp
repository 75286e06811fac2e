/*
 * Holds the helpers that the job's steps share for failing, cancelling, splitting lists and
 * handling files. Failures and cancels leave as exceptions, so callers need no result checks
 * except where a function returns bool. Paths go through Inside, which the settings and FilesLike
 * rely on for finding names in whatever case they are written.
 */
#include "mapimport/JobWork.h"

#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"

void FailJob(const char* text) { throw std::runtime_error(text); }

static DString NotFound(const TStringNomFitx& file) {
    return WithNames(PtrIdiomaDef->DudazUZI[50], file);  // "File not found: %s"
}

void FailMissingFile(const TStringNomFitx& file) { FailJob(NotFound(file)); }

void FailWriting(const TStringNomFitx& file) {
    FailJob(WithNames(PtrIdiomaDef->Fendrilo[22500], file));  // "%s couldn't be written..."
}

// The cancel is checked first, because a step that was stopped usually reports failure too and its
// error text would then mislead the user.
void Require(bool done, const TMonitorProc& monitor, const DString& error) {
    StopIfCancelled(monitor);
    if (!done) FailJob(error);
}

void StopIfCancelled(const TMonitorProc& monitor) {
    if (monitor.HayStop()) throw JobCancelled();
}

void Advance(TMonitorProc& monitor, int steps) {
    if (!monitor.Incre(steps)) throw JobCancelled();
}

void WarnJob(int code, const char* text) { Warning_VarnoGPS(code, text, 1); }

void WarnMissingFile(int code, const TStringNomFitx& file) { WarnJob(code, NotFound(file)); }

// ---- Texts

DString WithNames(const char* format, const char* first, const char* second) {
    return DString().Dsprintf(format, first, second);
}

std::vector<DString> WordsOf(const DString& list, const char* separators) {
    VectorS<DString> words;
    list.Separa_En_Palabras_SinEspacios(separators, words);
    std::vector<DString> all;
    for (const DString& word : words) all.push_back(word);
    return all;
}

// The set swallows repeats, so "3,7,3" adds 3 and 7, and calls for several files add up.
void AddNumbers(const DString& list, TListaCapas& numbers) {
    VectorS<DString> words;
    list.Separa_En_Palabras(",", words, -1, true);
    for (const DString& word : words) numbers.insert(word.atoi());
}

DString ListOfCodes(const std::set<int>& codes) {
    DString list;
    for (const int code : codes)
        list.AddCommaSical(", "), list << DString().Dsprintf("%d [0x%X]", code, code);
    return DString("(") << codes.size() << "): " << list;
}

// ---- Files

TStringNomFitx Inside(const TStringNomFitx& folder, const DString& name) {
    TStringNomFitx own = name;
    own.Arregla_dir_carac();
    // An absolute name replaces the folder, and "a/../b" shrinks to "b" by text alone, without
    // following links.
    std::filesystem::path path = (PathOf(folder) / PathOf(own)).lexically_normal();
    // A trailing separator leaves an empty last part, which is cut off here: "maps/" becomes
    // "maps". An empty name gives the folder itself.
    if (!path.has_filename()) path = path.parent_path();
    TStringNomFitx joined = path.c_str();
    // The name is passed as a copy because joined also takes the result.
    FindInAnyCase(TStringNomFitx(joined), joined);
    return joined;
}

TStringNomFitx WithExtension(TStringNomFitx file, const char* extension) {
    file.Cambia_Ext(extension);
    FindInAnyCase(TStringNomFitx(file), file);
    return file;
}

bool Exists(const TStringNomFitx& name) {
    std::error_code ignored;
    return std::filesystem::exists(PathOf(name), ignored);
}

bool LiesBelow(const TStringNomFitx& folder, const TStringNomFitx& outer) {
    std::error_code ignored;
    const auto inner = weakly_canonical(PathOf(folder), ignored),
               around = weakly_canonical(PathOf(outer), ignored);
    // Compares whole path parts, not letters: "/jobs/a/src" lies below "/jobs/a", but "/jobs/ab"
    // doesn't. The folder itself doesn't count either, since something has to remain after the
    // common part.
    const auto [endOfOuter, rest] = std::mismatch(around.begin(), around.end(), inner.begin(), inner.end());
    return endOfOuter == around.end() && rest != inner.end();
}

// Takes the folder by value, as the search pattern is appended to it.
static FileNames Entries(TStringNomFitx folder, bool folders) {
    FileNames found;
    for (TIteradorFitx entry(folder << "*.*"); entry.Siguiente();)
        if (entry.IsFolder == folders) found.push_back(entry);
    return found;
}

FileNames FilesLike(const TStringNomFitx& folder, const DString& pattern) {
    const auto capitals = [](DString text) { return text.A_Mayusculas(), text; };
    // The pattern may name subfolders. They go into the folder that is listed, and only the last
    // part is matched, with both sides in capitals.
    const TStringNomFitx whole = Inside(folder, pattern);
    const DString wanted = capitals(whole.nom_fitx_ext());
    FileNames found = Entries(Inside(folder, whole.npath()), false);
    std::erase_if(found, [&](const TStringNomFitx& file) {
        return !MatchesPattern(capitals(file.nom_fitx_ext()), wanted);
    });
    return found;
}

FileNames Subfolders(const TStringNomFitx& folder) { return Entries(folder, true); }

void MakeFolder(const TStringNomFitx& folder) {
    if (!TFitxUtils::Verifica_Existencia_Carpeta(folder) && !TFitxUtils::Crea_Carpeta(folder))
        FailWriting(folder);
}

void MoveOver(const TStringNomFitx& from, const TStringNomFitx& to) {
    if (!TFitxUtils::Move_File(from, to)) FailWriting(to);
}

TDiccionarioZKV ReadKeys(const TStringNomFitx& file) {
    TDiccionarioZKV keys;
    // Checked first so that the user reads that the file is missing, not an error from parsing.
    if (!Exists(file)) FailMissingFile(file);
    if (DString error; !keys.LeeFitx(file, error)) FailJob(error);
    keys.Saca_EspaciosTabs_AntesDespues();
    return keys;
}

// When the file can't be opened, text stays untouched; SetMapName counts on that.
bool ReadText(const TStringNomFitx& name, DString& text) {
    TFicheroZKV file;
    if (!file.Abre(name, file.MF_Read | file.MF_Binary)) return false;
    file.Lee_Todo_Str(text);
    return true;
}

void WriteText(const TStringNomFitx& name, const DString& text) {
    TFicheroZKV file;
    // Closing counts as well, since buffered data may fail to reach the disk only then.
    if (!file.Abre(name, file.MF_Write | file.MF_Binary) || !file.PonTokenBin(text.c_str(), text.strlen()) ||
        !file.CierraEx())
        FailWriting(name);
}
