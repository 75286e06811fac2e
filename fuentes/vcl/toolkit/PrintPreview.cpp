/*
 * Learns by a GTK emission hook that a print operation wants its preview, and looks for the
 * configured viewer on the program path.
 */
#include "vcl/toolkit/PrintPreview.h"

#include <gtk/gtk.h>

#include <memory>

PrintPreviewWatch::PrintPreviewWatch() {
    g_type_class_ref(GTK_TYPE_PRINT_OPERATION);  // it has its signals from its first use on
    signal_ = g_signal_lookup("preview", GTK_TYPE_PRINT_OPERATION);
    const auto note = [](GSignalInvocationHint*, guint, const GValue*, gpointer asked) -> gboolean {
        *static_cast<bool*>(asked) = true;
        return TRUE;  // go on watching
    };
    // The hook keeps the address of `asked_`, so the object must stay in place until its
    // destructor removes it.
    hook_ = g_signal_add_emission_hook(signal_, 0, note, &asked_, nullptr);
}

PrintPreviewWatch::~PrintPreviewWatch() { g_signal_remove_emission_hook(signal_, hook_); }

std::string PrintPreviewWatch::MissingProgram() {
    using Text = std::unique_ptr<gchar, decltype(&g_free)>;
    gchar* command = nullptr;
    g_object_get(gtk_settings_get_default(), "gtk-print-preview-command", &command, nullptr);
    const Text owner(command, g_free);
    // Just the first word counts: "viewer --preview file" gives "viewer".
    const std::string line = command ? command : "", program = line.substr(0, line.find(' '));
    return Text(g_find_program_in_path(program.c_str()), g_free) ? "" : program;
}
