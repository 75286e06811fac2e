/*
 * Hands over owner, rights and extended attributes from the old file, named by its path, to an
 * open descriptor. Each step is tried by itself, and one that fails is passed over without a
 * report.
 */
#include "files/io/Belongings.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string_view>
#include <vector>

namespace {

bool BelongsToTheUser(std::string_view name) {
    return name.starts_with("user.") || name == "system.posix_acl_access";
}

void CopyAttribute(const char* from, int to, const char* name) {
    const ssize_t size = getxattr(from, name, nullptr, 0);
    if (size < 0) return;
    std::vector<char> value(size_t(size) + 1);  // never empty
    const ssize_t read = getxattr(from, name, value.data(), value.size());
    if (read >= 0) fsetxattr(to, name, value.data(), size_t(read), 0);
}

}  // namespace

void TakeBelongings(const std::string& old, int to) {
    const char* const from = old.c_str();
    struct stat about;
    if (stat(from, &about) != 0) return;
    // Giving a file to another owner takes privileges, so the group alone is tried next. The
    // rights come after, as a change of owner can clear the set-user and set-group bits.
    if (fchown(to, about.st_uid, about.st_gid) != 0 && fchown(to, uid_t(-1), about.st_gid) != 0) errno = 0;
    if (fchmod(to, about.st_mode & ALLPERMS) != 0) errno = 0;
    const ssize_t size = listxattr(from, nullptr, 0);
    if (size <= 0) return;
    std::string names(size_t(size), '\0');
    names.resize(size_t(std::max<ssize_t>(listxattr(from, names.data(), names.size()), 0)));
    // The names stand one after another, each with its zero: in "user.a\0user.b\0", `at` goes 0,
    // 7, 14 and stops at the size.
    for (size_t at = 0; at < names.size(); at = names.find('\0', at) + 1)
        if (const char* name = names.c_str() + at; BelongsToTheUser(name)) CopyAttribute(from, to, name);
}

void TakeBelongings(const std::string& old, const std::string& next) {
    const int file = open(next.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (file < 0) return;
    TakeBelongings(old, file);
    close(file);
}
