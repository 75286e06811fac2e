// Which program the desktop starts for an address: an entry among the user's applications, and the entry's
// name in the user's list of defaults.
#include "base/UrlSchemes.h"

#include <glib.h>
#include <glib/gstdio.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>

namespace {

using Text = std::unique_ptr<char, decltype(&g_free)>;

bool IsPlain(const std::string& path) {
    return std::ranges::all_of(path, [](char c) { return g_ascii_isalnum(c) || std::strchr("/._-+", c); });
}

// The simplest of the desktops' openers divides a path at its blanks, and takes quotes for a part of it: a
// link in `folder` spares it both.
std::string PlainPathTo(const std::string& program, const std::string& folder) {
    const std::string link = folder + program.substr(program.rfind('/'));
    if (IsPlain(program) || !IsPlain(link)) return program;
    const Text target(g_file_read_link(link.c_str(), nullptr), g_free);
    if (target && program == target.get()) return link;
    g_unlink(link.c_str());
    return symlink(program.c_str(), link.c_str()) == 0 ? link : program;
}

// As the value of "Exec" wants it: quoted, then with its backslashes doubled.
std::string Quoted(const std::string& program) {
    if (IsPlain(program)) return program;
    std::string out = "\"";
    for (const char c : program) {
        if (c == '\\') {
            out += "\\\\\\\\";
        } else if (c == '"' || c == '`' || c == '$') {
            (out += "\\\\") += c;
        } else if (c == '%') {
            out += "%%";
        } else {
            out += c;
        }
    }
    return out + "\"";
}

bool SetDefault(const std::string& type, const std::string& entry) {
    constexpr char kDefaults[] = "Default Applications";
    const Text file(g_build_filename(g_get_user_config_dir(), "mimeapps.list", nullptr), g_free);
    const std::unique_ptr<GKeyFile, decltype(&g_key_file_free)> list(g_key_file_new(), g_key_file_free);
    if (!g_key_file_load_from_file(list.get(), file.get(),
                                   GKeyFileFlags(G_KEY_FILE_KEEP_COMMENTS | G_KEY_FILE_KEEP_TRANSLATIONS),
                                   nullptr) &&
        g_file_test(file.get(), G_FILE_TEST_EXISTS))
        return false;  // it can't be read: leave it alone
    g_key_file_set_string(list.get(), kDefaults, type.c_str(), entry.c_str());
    g_mkdir_with_parents(g_get_user_config_dir(), 0700);
    return g_key_file_save_to_file(list.get(), file.get(), nullptr);
}

}  // namespace

bool RegisterUrlScheme(const char* scheme, const char* program) {
    const Text title(g_path_get_basename(program), g_free);
    const std::string type = std::string("x-scheme-handler/") + scheme,
                      entry = std::string(title.get()) + ".desktop";
    const Text folder(g_build_filename(g_get_user_data_dir(), "applications", nullptr), g_free);
    g_mkdir_with_parents(folder.get(), 0700);
    const std::string wanted = std::string("[Desktop Entry]\nType=Application\nName=") + title.get() +
                               "\nExec=" + Quoted(PlainPathTo(program, folder.get())) +
                               " %u\nNoDisplay=true\nMimeType=" + type + ";\n";

    const Text file(g_build_filename(folder.get(), entry.c_str(), nullptr), g_free);
    char* present = nullptr;
    g_file_get_contents(file.get(), &present, nullptr, nullptr);
    const Text owner(present, g_free);
    if (present && wanted == present) return true;
    return SetDefault(type, entry) && g_file_set_contents(file.get(), wanted.c_str(), -1, nullptr);
}
