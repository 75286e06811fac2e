// The desktop's list of recent documents, which file dialogs and launchers show.
#include <gio/gio.h>

#include <memory>

#include "base/System.h"

// Adds the document or renews its entry, then writes the whole list back; a failure is not
// reported.
void AddRecentDocument(const char* path) {
    using Texto = std::unique_ptr<char, decltype(&g_free)>;
    const Texto uri(g_filename_to_uri(path, nullptr, nullptr), g_free);  // null: no absolute name
    if (!uri) return;
    const Texto list(g_build_filename(g_get_user_data_dir(), "recently-used.xbel", nullptr), g_free);
    // Starts empty, so where there is no list yet the entry makes a new one.
    const std::unique_ptr<GBookmarkFile, decltype(&g_bookmark_file_free)> marks(g_bookmark_file_new(),
                                                                                g_bookmark_file_free);
    if (!g_bookmark_file_load_from_file(marks.get(), list.get(), nullptr) &&
        g_file_test(list.get(), G_FILE_TEST_EXISTS))
        return;  // it can't be read: leave it alone

    // With no contents given, the guess rests on the file's name alone.
    const Texto type(g_content_type_guess(path, nullptr, 0, nullptr), g_free);
    const Texto mime(g_content_type_get_mime_type(type.get()), g_free);
    g_bookmark_file_set_mime_type(marks.get(), uri.get(), mime ? mime.get() : "application/octet-stream");
    const char* program = g_get_prgname() ? g_get_prgname() : "VarnoGPSPerdo";
    // The doubled percent sign leaves "%u" in the command, where launchers put the document's
    // address: "program %u".
    const Texto command(g_strdup_printf("%s %%u", program), g_free);
    g_bookmark_file_add_application(marks.get(), uri.get(), "VarnoGPSPerdo", command.get());
    // Without this folder the list couldn't be written.
    g_mkdir_with_parents(g_get_user_data_dir(), 0700);
    g_bookmark_file_to_file(marks.get(), list.get(), nullptr);
}
