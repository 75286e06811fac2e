/*
 * Keeps a list of the clipboard's formats, so that Offers can answer from memory. A change of
 * owner runs AskOwner, which sends a request and returns; the answer reaches OnFormats later, and
 * Heard stores it.
 */
#include "vcl/toolkit/ClipboardWatch.h"

#include <gtk/gtk.h>

#include <algorithm>

namespace {

void OnFormats(GtkClipboard*, GdkAtom* atoms, gint count, gpointer watch) {
    std::vector<std::string> formats;
    // An answer without formats skips the loop, and the empty list that goes on clears the old
    // one.
    for (int i = 0; i < count; i++) {
        gchar* name = gdk_atom_name(atoms[i]);
        formats.emplace_back(name ? name : "");
        g_free(name);
    }
    static_cast<ClipboardWatch*>(watch)->Heard(std::move(formats));
}

void AskOwner(GtkClipboard* clipboard, GdkEvent*, gpointer watch) {
    gtk_clipboard_request_targets(clipboard, OnFormats, watch);
}

}  // namespace

ClipboardWatch::ClipboardWatch() {
    GtkClipboard* clipboard = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
    g_signal_connect_after(clipboard, "owner-change", G_CALLBACK(AskOwner), this);
    // No signal comes for what is already on the clipboard. Until the answer arrives, Offers says
    // false.
    AskOwner(clipboard, nullptr, this);
}

ClipboardWatch& ClipboardWatch::Get() {
    static ClipboardWatch watch;
    return watch;
}

bool ClipboardWatch::Offers(const std::string& format) const {
    return std::ranges::count(formats_, format) > 0;
}

void ClipboardWatch::Heard(std::vector<std::string> formats) {
    if (formats == formats_) return;
    // Stored before the call, so that onChange already sees the new formats through Offers.
    formats_ = std::move(formats);
    if (onChange) onChange();
}
