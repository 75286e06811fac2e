#include "files/folders/SafePaths.h"

#include <algorithm>
#include <filesystem>

#include "base/ExtensionSpellings.h"
#include "files/folders/TFitxUtils.h"

namespace {

namespace fs = std::filesystem;

constexpr size_t kLongestName = 200;  // bytes; leaves room for what safe saving appends
constexpr size_t kLongestExtension = 16;

std::string WithSlashes(std::string_view name) {
    std::string s(name);
    std::ranges::replace(s, '\\', '/');
    return s;
}

bool IsControl(char c) { return static_cast<unsigned char>(c) < ' '; }
bool HasDrive(std::string_view name) { return name.size() >= 2 && name[1] == ':'; }
bool ContinuesCharacter(char c) { return (c & 0xC0) == 0x80; }

DString Unescaped(std::string_view coded) {
    DString text;
    for (size_t i = 0; i < coded.size(); i++) {
        const bool escape = coded[i] == '%' && i + 2 < coded.size() && isxdigit(uint8_t(coded[i + 1])) &&
                            isxdigit(uint8_t(coded[i + 2]));
        text << (escape ? char(DString(&coded[i + 1], 2).ahextoi()) : coded[i]);
        if (escape) i += 2;
    }
    return text;
}

bool Exists(const fs::path& path) {
    std::error_code ignored;
    return fs::exists(path, ignored);
}

// Of several spellings the first in byte order, so that the answer doesn't depend on the disk.
fs::path EntryInAnyCase(const fs::path& folder, const fs::path& name) {
    if (Exists(folder / name)) return folder / name;
    fs::path best;
    std::error_code error;
    for (fs::directory_iterator i(folder.empty() ? "." : folder, error), end; !error && i != end;
         i.increment(error)) {
        const fs::path entry = i->path().filename();
        if (!Dstrcmpi(entry.c_str(), name.c_str()) && (best.empty() || entry < best)) best = entry;
    }
    return best.empty() ? best : folder / best;
}

}  // namespace

bool IsFileAddress(std::string_view text) {
    const size_t length = kFileScheme.size();
    return text.size() > length && text[length] == '/' &&
           !Dstrncmpi(std::string(text).c_str(), kFileScheme.data(), int(length));
}

DString PathOf(const DString& fileAddress) {
    constexpr std::string_view kHostBegins = "//", kThisMachine = "localhost";
    std::string_view coded = fileAddress.View().substr(kFileScheme.size());
    if (coded.starts_with(kHostBegins)) {
        const std::string host(coded.substr(2, coded.find('/', 2) - 2));
        if (host.empty() || !Dstrcmpi(host.c_str(), kThisMachine.data()))
            coded.remove_prefix(kHostBegins.size() + host.size());
    }
    return Unescaped(coded);
}

bool FindInAnyCase(const TStringNomFitx& name, TStringNomFitx& found) {
    if (!name.strlen()) return false;
    fs::path path;
    for (const fs::path& step : fs::path(WithSlashes(name.View()))) {
        path = EntryInAnyCase(path, step);
        if (path.empty()) break;
    }
    if (!path.empty())
        found = path.c_str();
    else if (TFitxUtils::Verifica_Existencia_Archivo(name))
        found = name;
    else
        return false;
    return true;
}

bool FindSideFile(const TStringNomFitx& file, const char* extension, TStringNomFitx& found) {
    DString lower = extension, upper = extension;
    lower.A_Minusculas();
    upper.A_Mayusculas();
    TStringNomFitx side = file;
    // The usual spellings need no listing of the folder, and reach into archives.
    for (const char* spelling : {extension, lower.c_str(), upper.c_str()}) {
        side = file;
        side.Cambia_Ext(spelling);
        if (!TFitxUtils::Verifica_Existencia_Archivo(side)) continue;
        found = side;
        return true;
    }
    if (FindInAnyCase(side, found)) return true;
    const char* other = OtherSpelling(extension);
    if (!other) return false;
    side.Cambia_Ext(other);
    return FindInAnyCase(side, found);
}

bool FindNamedFile(const TStringNomFitx& owner, std::string_view named, TStringNomFitx& found) {
    const fs::path name = WithSlashes(named), folder = fs::path(WithSlashes(owner.View())).parent_path();
    if (!name.has_filename()) return false;
    return (!HasDrive(named) && FindInAnyCase((folder / name).c_str(), found)) ||
           FindInAnyCase((folder / name.filename()).c_str(), found);
}

bool JoinInside(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& joined) {
    const fs::path name = WithSlashes(relative);
    if (!folder.strlen() || name.empty() || name.is_absolute() || HasDrive(relative) ||
        std::ranges::any_of(relative, IsControl) || std::ranges::count(name, fs::path("..")))
        return false;
    const fs::path whole = fs::path(folder.c_str()) / name.lexically_normal();
    std::error_code rootError, error;
    const fs::path root = fs::weakly_canonical(folder.c_str(), rootError);
    const fs::path way = fs::weakly_canonical(whole, error).lexically_relative(root);
    if (rootError || error || way.empty() || way == "." || *way.begin() == "..") return false;
    if (fs::is_symlink(whole, error) && !Exists(whole)) return false;  // writing would follow it
    joined = whole.c_str();
    return true;
}

bool JoinAddressInside(const TStringNomFitx& folder, std::string_view address, TStringNomFitx& joined) {
    const bool isInside = JoinInside(folder, address, joined);
    TStringNomFitx unescaped;
    if ((isInside && Exists(joined.c_str())) || !JoinInside(folder, Unescaped(address).View(), unescaped) ||
        !Exists(unescaped.c_str()))
        return isInside;
    joined = unescaped;
    return true;
}

DString PlainFileName(std::string_view text) {
    constexpr std::string_view kForbidden = ":*?\"<>|";
    std::string name(text.substr(text.find_last_of("/\\") + 1));
    std::ranges::replace_if(
        name, [&](char c) { return IsControl(c) || kForbidden.find(c) != kForbidden.npos; }, '_');
    if (name.size() > kLongestName) {
        const size_t dot = name.rfind('.');
        const std::string extension =
            dot != name.npos && name.size() - dot <= kLongestExtension ? name.substr(dot) : "";
        size_t cut = kLongestName - extension.size();
        while (cut && ContinuesCharacter(name[cut])) cut--;
        name = name.substr(0, cut) + extension;
    }
    return name.find_first_not_of(". ") == name.npos ? "_" : name.c_str();
}
