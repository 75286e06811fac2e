/*
 * Replaces a group of files by way of hidden copies in the same folders. Stage and StageWith
 * collect the new files and Remove those that go; Commit flushes the new ones, leaves a sign that
 * they are whole, and has Apply exchange them one after the other. If a step fails, RollBack
 * brings the old files back. Discard then deletes the copies that are left, as it also does from
 * the destructor when there was no Commit.
 */
#include "files/io/FileTransaction.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "files/TFicheroZKV.h"
#include "files/folders/VolumeFiles.h"
#include "files/io/Belongings.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/io/Leftovers.h"

namespace {

unsigned NextNumber() {
    static std::atomic<unsigned> counter;
    return counter++;
}

// A link is written through, as when one file is saved.
std::string Resolved(const TStringNomFitx& name) {
    const std::string path = DiskPath(name);
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(path, error);
    // A file that doesn't exist yet can't be resolved and keeps its path as given.
    return error ? path : real.string();
}

bool FlushToDisk(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    // EINVAL means that this kind of file can't be flushed, which is no write error.
    const bool flushed = fsync(file) == 0 || errno == EINVAL;
    close(file);
    return flushed;
}

}  // namespace

FileTransaction::FileTransaction() : number_(NextNumber()) {}
FileTransaction::~FileTransaction() { Discard(); }

TStringNomFitx FileTransaction::Stage(const TStringNomFitx& target) {
    // Targets are compared after links are followed, so two names of one file share one staged
    // copy.
    const std::string path = Resolved(target);
    for (const Change& c : changes_)
        if (c.target == path && !c.staged.empty()) return c.staged.c_str();
    // Leftovers of dead processes are dealt with before this transaction puts its own copy there.
    TidyBeside(path.c_str());
    changes_.push_back({path, NameBeside(path, Beside::New, number_), {}});
    return changes_.back().staged.c_str();
}

void FileTransaction::StageWith(const TStringNomFitx& staged, const char* extension,
                                const TStringNomFitx& target) {
    TStringNomFitx written = staged;
    written.Cambia_Ext(extension);
    changes_.push_back({Resolved(target), written.c_str(), {}});
}

// The path isn't resolved here: if it is a link, the link goes and the file behind it stays.
void FileTransaction::Remove(const TStringNomFitx& target) { changes_.push_back({DiskPath(target), {}, {}}); }

bool FileTransaction::Apply(Change& c) {
    struct stat old;
    if (stat(c.target.c_str(), &old) == 0) {
        // Commit takes its reason from errno, so each refusal has to set it. EISDIR stands for
        // everything that isn't a regular file.
        if (!S_ISREG(old.st_mode)) return errno = EISDIR, false;
        if (IsReadOnly(c.target.c_str())) return errno = EACCES, false;
        const std::string kept = NameBeside(c.target, Beside::Old, number_);
        // With a second link the target's name never stands empty; cards and sticks have no links.
        const bool linked = !c.staged.empty() && link(c.target.c_str(), kept.c_str()) == 0;
        if (!linked && rename(c.target.c_str(), kept.c_str()) != 0) return false;
        // Set only once the old file has its second name, because RollBack and Discard act on
        // whatever is named here.
        c.kept = kept;
        if (!c.staged.empty()) TakeBelongings(kept, c.staged);
    }
    // A removal is done as soon as the old file has been moved away, or if there was none.
    // Otherwise the rename puts the new file in place of the old one in a single step.
    c.done = c.staged.empty() || rename(c.staged.c_str(), c.target.c_str()) == 0;
    FileStamps::Renew(c.target);
    return c.done;
}

// The first old copy tells that the new files are whole. Where the first file is new, an empty one does.
bool FileTransaction::SayWhole() {
    // If the first target exists, Apply gives it an old copy before anything else changes, and
    // that is the sign. This is why the order of the changes matters.
    if (changes_.empty() || access(changes_.front().target.c_str(), F_OK) == 0) return true;
    mark_ = NameBeside(changes_.front().target, Beside::Old, number_);
    const int file = open(mark_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return file >= 0 && close(file) == 0;
}

// The order protects against a crash: the new files are flushed before the sign that they are
// whole appears, and only then are targets touched. A failure takes the same way out as success,
// through Discard, after RollBack has restored the targets.
bool FileTransaction::Commit(DString& error) {
    auto failed =
        std::ranges::find_if(changes_, [](Change& c) { return !c.staged.empty() && !FlushToDisk(c.staged); });
    if (failed == changes_.end() && !SayWhole()) failed = changes_.begin();
    if (failed == changes_.end())
        failed = std::ranges::find_if_not(changes_, [this](Change& c) { return Apply(c); });
    const bool committed = failed == changes_.end();
    if (!committed) {
        // Copied at once, since the calls that follow may change errno.
        const DString reason = std::strerror(errno);
        TFicheroZKV::ComposeStringError(error, TFicheroZKV::MF_Write, failed->target.c_str());
        error << " (" << reason << ")";
        RollBack();
    }
    std::vector<std::string> targets;
    for (const Change& c : changes_) targets.push_back(c.target);
    FlushFoldersOf(targets);  // before the old copies go
    Discard();
    FlushFoldersOf(targets);  // nor do those come back on a stick that is pulled next
    return committed;
}

// A target without an old copy was new and is deleted again; the others get their old copy back.
// Where that rename fails, the name is cleared so that Discard doesn't delete the copy. If the
// target is still the old file, linked under both names, the rename does nothing and Discard
// removes the second name.
void FileTransaction::RollBack() {
    for (Change& c : changes_) {
        if (c.kept.empty() && c.done && !c.staged.empty()) unlink(c.target.c_str());
        // its only copy
        if (!c.kept.empty() && rename(c.kept.c_str(), c.target.c_str()) != 0) c.kept.clear();
    }
}

// Names that have already been moved away no longer exist, and unlink just fails on them. The list
// and the mark are emptied, so the destructor has nothing left to do after a Commit.
void FileTransaction::Discard() {
    for (const Change& c : changes_)
        for (const std::string& leftover : {c.staged, c.kept})
            if (!leftover.empty()) unlink(leftover.c_str());
    if (!mark_.empty()) unlink(std::exchange(mark_, {}).c_str());
    changes_.clear();
}

// Without `whole` the result is false even if closing succeeds, and a reason is made up when the
// file gives none.
bool CloseStaged(TFicheroZKV& file, bool whole, const TStringNomFitx& target, DString& error) {
    const TStringNomFitx staged = file.Nombre();
    DString reason;
    if (file.CierraEx(whole, &reason) && whole) return true;
    if (!reason.strlen()) reason << "Error writing file " << staged;
    reason.Sustituye(staged, target);
    error << reason;
    return false;
}
