/*
 * Writes log lines to a file, with "***" for the passwords and keys that it recognises in
 * addresses. Reg builds the whole line first and passes it through HideKeys, which hands each word
 * to WithoutKeys; the lock is taken only to open the file and write. Abre runs before each write,
 * opens the file at the first line and begins a new one when the length counted so far is beyond
 * the limit. ErrorComm drops repeats and then goes through Reg as well.
 */
#include "base/TRegistra.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <mutex>
#include <string>

#include "base/TTemps.h"

namespace {

constexpr long kMaxLog = 499997;
constexpr int kMaxErrors = 19;

// Ready without any code run at the start, since lines may be logged before main.
constinit std::mutex logLock;

// Finds a key anywhere in the name, so "access_token" matches "token". The keys must be given in
// lower case, as only the name is converted.
bool IsAnyOf(std::string_view name, std::initializer_list<std::string_view> keys) {
    std::string lowerCase(name);
    std::ranges::transform(lowerCase, lowerCase.begin(), [](unsigned char c) { return std::tolower(c); });
    return std::ranges::any_of(keys,
                               [&](std::string_view c) { return lowerCase.find(c) != std::string::npos; });
}

// Long, of letters and digits without an order that a person would choose: the key of a service stands in its
// paths too.
bool LooksLikeKey(std::string_view piece) {
    constexpr size_t kShort = 20;
    const auto has = [&](auto isOne) {
        return std::ranges::any_of(piece, [&](unsigned char c) { return isOne(c) != 0; });
    };
    // A dot rules a piece out, so a long file name with its extension stays readable.
    return piece.size() >= kShort && piece.find('.') == piece.npos &&
           has([](int c) { return std::isdigit(c); }) && has([](int c) { return std::isalpha(c); });
}

// An address without user, password and keys. One without its server begins at its query.
std::string WithoutKeys(std::string_view address) {
    constexpr std::string_view kHidden = "***", kServerSeparator = "://";
    const size_t scheme = address.find(kServerSeparator);
    const size_t start = scheme == address.npos ? 0 : scheme + kServerSeparator.size();
    const size_t path = std::min(address.find_first_of(start ? "/?#" : "?", start), address.size());
    // The last '@' before the path counts, so a password with an '@' of its own is hidden whole.
    const size_t atSign = start ? address.substr(0, path).rfind('@') : address.npos;
    std::string clean(address.substr(0, atSign == address.npos ? path : start));
    if (atSign != address.npos) (clean += kHidden) += address.substr(atSign, path - atSign);
    std::string_view name;
    for (size_t i = path; i < address.size();) {
        const char separator = address[i++];
        const size_t end = std::min(address.find_first_of("/?#&;=", i), address.size());
        const std::string_view piece = address.substr(i, end - i);
        const bool isSecret =
            (separator == '=' && IsAnyOf(name, {"key", "token", "pass", "pwd", "secret", "sig", "auth", "sid",
                                                "session", "user", "usr", "login", "register"})) ||
            LooksLikeKey(piece);
        (clean += separator) += isSecret && !piece.empty() ? kHidden : piece;
        // Behind a '=' the name is kept: in "key=ab=cd" both values belong to key and are hidden.
        if (separator != '=') name = piece;
        i = end;
    }
    return clean;
}

void HideKeys(std::string& line) {
    constexpr char kLimits[] = " \t\r\n\"'<>";
    if (line.find("://") == line.npos && line.find('?') == line.npos) return;
    for (size_t i = 0; (i = line.find_first_not_of(kLimits, i)) != line.npos;) {
        const size_t end = std::min(line.find_first_of(kLimits, i), line.size());
        const std::string clean = WithoutKeys(std::string_view(line).substr(i, end - i));
        line.replace(i, end - i, clean);
        // Goes on behind the new text, whose length may differ from the old.
        i += clean.size();
    }
}

}  // namespace

// Used by other globals before main and after it.
__attribute__((init_priority(200))) TRegistraGPS RegistraGPS("varnogps.log");

TRegistra::~TRegistra() {
    if (open_) std::fclose(open_);
}

bool TRegistra::Abre() {
    namespace fs = std::filesystem;
    if (open_ && length_ <= kMaxLog) return true;

    TStringNomFitx name = file_;
    if (name.npath().strlen() == 0) {
        // The line is lost then, and the next call tries again.
        if (TStringNomFitx::Ret_Path_AppData().strlen() == 0) return false;
        name.Set_Path_AppData();
    }
    if (open_) std::fclose(open_);
    std::error_code error;
    // A file that does not exist yet gives an error and counts as empty.
    const auto length = fs::file_size(name.c_str(), error);
    length_ = error ? 0 : long(length);
    if (length_ > kMaxLog) {
        TStringNomFitx old = name;
        old.Cambia_Ext("OLD");
        // An earlier ".OLD" is replaced.
        fs::rename(name.c_str(), old.c_str(), error);
        length_ = 0;
    }
    // The "e" keeps the file from being inherited by programs started from here. Without a buffer,
    // a line is handed to the system at once and outlives a crash.
    open_ = std::fopen(name.c_str(), "abe");
    if (open_) std::setvbuf(open_, nullptr, _IONBF, 0);
    return open_;
}

void TRegistra::Reg(const char* t, bool withTime) {
    std::string line;
    if (withTime) {
        TTempsLocal now;
        now.Set_Ahora();
        DString hour;
        now.A_str_aaaa_mm_dd_hora(hour);
        line = std::string(hour) + ' ';
    }
    if (t) line += t;
    HideKeys(line);
    while (line.ends_with('\n') || line.ends_with('\r')) line.pop_back();
    line += '\n';

    std::lock_guard guard(logLock);
    if (Abre()) length_ += long(std::fwrite(line.data(), 1, line.size(), open_));
}

void TRegistraGPS::ErrorComm(const char* message, const char* detail) {
    if (!message || !*message) return;
    DString line = "COMM Error: ";
    line << message << " " << detail;
    {
        // The block must end before Reg, which takes the same lock: a std::mutex cannot be locked
        // twice by one thread. The messages A, A, B, A give three lines.
        std::lock_guard guard(logLock);
        if (errors_ >= kMaxErrors || line == last_) return;
        errors_++;
        last_ = line;
    }
    Reg(line);
}

void RegistraComun(const char* t, bool withTime) { RegistraGPS(t, withTime); }
