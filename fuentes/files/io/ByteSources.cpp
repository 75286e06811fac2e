/*
 * Serves the bytes of a disk file or of a memory block by position. Abre chooses how a disk file
 * is written: a new or replaced regular file goes to NAME.$$$ or, where that can't be made,
 * straight to its name or to a nameless file, while appending and writing in place work on the
 * file itself. Lee, Write and Cut share that one descriptor. Cierra must come last, as it alone
 * brings the temporary content to its name, or drops it when nothing is to be saved.
 */
#include "files/io/ByteSources.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "files/folders/VolumeFiles.h"
#include "files/io/Belongings.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"

namespace {

// pwrite may take fewer bytes than asked, so the rest is sent from where it stopped. A result of 0
// counts as a failure, or the loop might never end.
bool WriteAll(int fd, long long pos, const void* buf, long long n) {
    const char* p = static_cast<const char*>(buf);
    while (n > 0) {
        const ssize_t k = pwrite(fd, p, n, pos);
        if (k < 0 && errno == EINTR) continue;
        if (k <= 0) return false;
        p += k, pos += k, n -= k;
    }
    return true;
}

// How the bytes reach their name when the file is closed.
enum class Deliver {
    Direct,    // they are there already
    Move,      // from NAME.$$$
    CopyFrom,  // from a nameless file: the folder lets nobody make one beside it
};

class DiskSource : public ByteSource {
public:
    ~DiskSource() override {
        if (fd_ >= 0) ::close(fd_);
    }

    bool Abre(const std::string& path, int mode);
    long long Tamanyo() override;
    long long Lee(long long pos, void* buf, long long n) override;
    bool Write(long long pos, const void* buf, long long n) override;
    bool Cut(long long size) override;
    bool Cierra(bool saving, DString& error) override;

private:
    bool OpenNew();
    bool OpenTemporary();
    bool CopyToTarget();

    int fd_ = -1, mode_ = 0;
    std::string target_, temporary_;
    Deliver delivery_ = Deliver::Direct;
    struct stat old_ {};  // the file that is replaced or lengthened
    bool exists_ = false, safe_ = false;
};

bool DiskSource::Abre(const std::string& path, int mode) {
    target_ = path;
    safe_ = mode & TFicheroZKV::MF_Safe;
    mode_ = mode;
    exists_ = stat(path.c_str(), &old_) == 0;
    if (exists_ && S_ISDIR(old_.st_mode)) return errno = EISDIR, false;

    const bool inPlace = mode & (TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Append);
    const bool write = inPlace || mode & TFicheroZKV::MF_Write;
    // Opening a pipe may wait for ever, and reading a device may never end.
    if (exists_ && (S_ISFIFO(old_.st_mode) || (!write && !S_ISREG(old_.st_mode))))
        return errno = ESPIPE, false;
    if (write && exists_ && IsReadOnly(path.c_str())) return errno = EACCES, false;
    if (write && !exists_ && FileStamps::IsDiskAway(path)) return errno = ENODEV, false;
    if (write && !inPlace && (!exists_ || S_ISREG(old_.st_mode))) return OpenNew();

    int how = O_CLOEXEC | (write ? O_RDWR : O_RDONLY);
    if (write && !(mode & TFicheroZKV::MF_Read)) how |= O_CREAT;
    if (mode & TFicheroZKV::MF_Write) how |= O_TRUNC;
    fd_ = ::open(path.c_str(), how, 0666);
    return fd_ >= 0;
}

bool DiskSource::OpenNew() {
    // Follows links to the real file, so that the later rename replaces that file and not the link
    // to it. A missing target keeps its path.
    if (char* real = realpath(target_.c_str(), nullptr)) target_ = real, std::free(real);
    temporary_ = target_ + ".$$$";
    delivery_ = Deliver::Move;
    if (OpenTemporary()) return true;
    // Somebody else holds the lock on NAME.$$$, so no other way of writing is tried.
    if (errno == EWOULDBLOCK) return false;
    if (!exists_) {  // there may be room for NAME, but not for the longer one
        delivery_ = Deliver::Direct;
        fd_ = ::open(target_.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
        return fd_ >= 0;
    }

    const char* tmp = std::getenv("TMPDIR");
    temporary_ = std::string(tmp && *tmp ? tmp : "/tmp") + "/varnogpsXXXXXX";
    delivery_ = Deliver::CopyFrom;
    fd_ = mkostemp(temporary_.data(), O_CLOEXEC);
    // Without a name the file vanishes when its descriptor is closed, even if the program dies.
    return fd_ >= 0 && unlink(temporary_.c_str()) == 0;
}

// Makes NAME.$$$, or takes over one that a killed program left. The lock tells it from one that is being
// written.
bool DiskSource::OpenTemporary() {
    for (;;) {
        fd_ = ::open(temporary_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0666);
        if (fd_ < 0) return false;
        struct stat open, now;
        if (flock(fd_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
            ::close(fd_), fd_ = -1;
            return errno = EWOULDBLOCK, false;
        }
        // It may have been moved to its final name in between; that file must not be touched.
        if (fstat(fd_, &open) == 0 && stat(temporary_.c_str(), &now) == 0 && open.st_ino == now.st_ino &&
            open.st_dev == now.st_dev)
            return ftruncate(fd_, 0) == 0;
        ::close(fd_);
    }
}

long long DiskSource::Tamanyo() {
    struct stat st;
    return fstat(fd_, &st) == 0 ? st.st_size : 0;
}

long long DiskSource::Lee(long long pos, void* buf, long long n) {
    long long done = 0;
    while (done < n) {
        const ssize_t k = pread(fd_, static_cast<char*>(buf) + done, n - done, pos + done);
        if (k < 0 && errno == EINTR) continue;
        // An error gives -1 only when nothing has been read yet; otherwise the bytes so far count,
        // as at the end of the file.
        if (k < 0) return done ? done : -1;
        if (k == 0) break;
        done += k;
    }
    return done;
}

bool DiskSource::Write(long long pos, const void* buf, long long n) { return WriteAll(fd_, pos, buf, n); }

bool DiskSource::Cut(long long size) { return ftruncate(fd_, size) == 0; }

// Opens the target without emptying it, since it still holds the old content. With 300 old and
// 1000 new bytes, room up to 1000 is reserved before anything is written; if that fails, the file
// is cut back to 300.
bool DiskSource::CopyToTarget() {
    const int a = ::open(target_.c_str(), O_WRONLY | O_CLOEXEC);
    if (a < 0) return false;
    const long long n = Tamanyo();
    // The room first: a full disk must not cost the old content.
    bool ok = n <= old_.st_size || (errno = posix_fallocate(a, 0, n)) == 0;
    if (!ok && ftruncate(a, old_.st_size) != 0) errno = ENOSPC;
    std::vector<char> buf(1 << 18);
    for (long long pos = 0; ok && pos < n;) {
        const long long k = Lee(pos, buf.data(), buf.size());
        ok = k > 0 && WriteAll(a, pos, buf.data(), k);
        pos += k;
    }
    // The new content may be shorter than the old, whose tail goes here.
    ok = ok && ftruncate(a, n) == 0 && (!safe_ || fsync(a) == 0);
    return ::close(a) == 0 && ok;
}

bool DiskSource::Cierra(bool saving, DString& error) {
    errno = 0;
    const bool move = delivery_ == Deliver::Move;
    bool ok = true;
    if (saving && delivery_ == Deliver::CopyFrom) ok = CopyToTarget();
    // Only a moved file is a new one that needs this; a copy is written into the old file, which
    // keeps its own.
    if (saving && move && exists_) TakeBelongings(target_, fd_);
    if (saving && safe_) ok = ok && fsync(fd_) == 0;
    // Giving up an append takes the file back to the length it had at opening.
    if (!saving && mode_ & TFicheroZKV::MF_Append && exists_) ok = ftruncate(fd_, old_.st_size) == 0;

    // The lock stays until the file has its name.
    const int lock = move ? fcntl(fd_, F_DUPFD_CLOEXEC, 0) : -1;
    // The duplicate shares the lock, so this close doesn't release it. It comes before the rename
    // because a write error may show only here, and then the old file must stay.
    ok = ::close(fd_) == 0 && ok;
    fd_ = -1;
    if (saving && ok && move) ok = rename(temporary_.c_str(), target_.c_str()) == 0;
    // Kept now, as the clean-up below may change errno.
    const int reason = errno;
    if (move && !(saving && ok)) unlink(temporary_.c_str());
    // A file that was created directly under its final name goes again when it isn't saved.
    if (!saving && !move && !exists_) unlink(target_.c_str());
    if (lock >= 0) ::close(lock);
    if (saving && ok && safe_) FlushFoldersOf({target_});  // a stick is pulled next
    if (constexpr int write = TFicheroZKV::MF_Write | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Append;
        mode_ & write)
        FileStamps::Renew(target_);
    if (!ok) error << std::strerror(reason);
    return ok;
}

}  // namespace

std::unique_ptr<ByteSource> OpenDiskSource(const std::string& path, int mode, int& reason) {
    auto source = std::make_unique<DiskSource>();
    if (source->Abre(path, mode)) return source;
    reason = errno;
    return nullptr;
}

// From 10 bytes, 5 asked at position 8 give 2; at position 12 the difference is -2 and the result
// 0. `n` must not be negative, as clamp needs its limits in order.
long long MemorySource::Lee(long long pos, void* buf, long long n) {
    n = std::clamp(n_ - pos, 0LL, n);
    if (n) std::memcpy(buf, data_ + pos, n);
    return n;
}

// Writing past the end grows the vector and fills a gap with zeros: 2 bytes at position 6 of a
// 4-byte source make 8, with zeros at 4 and 5.
bool MemorySource::Write(long long pos, const void* buf, long long n) {
    if (!writable_) return false;
    if (pos + n > n_) Cut(pos + n);
    std::memcpy(written_.data() + pos, buf, n);
    return true;
}

bool MemorySource::Cut(long long size) {
    if (!writable_) return false;
    written_.resize(size);
    // Resizing may move the bytes, so the pointer that Lee uses is taken anew.
    data_ = written_.data();
    n_ = size;
    return true;
}
