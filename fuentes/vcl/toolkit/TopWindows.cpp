/*
 * Goes beneath wxWidgets to the GTK windows, to filter keys, move the focus, cancel what is modal
 * and adjust single windows. Two key snoopers see a key before its window does and drop it by
 * returning true. Cancelling has two halves: a hook refuses dialogs that are still to come, and a
 * walk over the top-level windows ends the open ones. As GTK demands, all of it belongs on the
 * main thread.
 */
#include "vcl/toolkit/TopWindows.h"

#include <memory>

#include <gtk/gtk.h>
#include <libintl.h>
#include <wx/dialog.h>
#include <wx/display.h>
#include <wx/modalhook.h>

void RealizeAtFullSize(wxWindow& window) { gtk_widget_realize(window.GetHandle()); }

void IgnoreKeysOfUnseenFields() {
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS  // nothing else sees a key before its window does
        gtk_key_snooper_install(
            [](GtkWidget* target, GdkEventKey*, gpointer) -> gint {
                GtkWidget* const window = gtk_widget_get_toplevel(target);
                GtkWidget* const field =
                    GTK_IS_WINDOW(window) ? gtk_window_get_focus(GTK_WINDOW(window)) : nullptr;
                // Without a focused field the key goes on as usual.
                return field && !gtk_widget_get_realized(field);
            },
            nullptr);
    G_GNUC_END_IGNORE_DEPRECATIONS
}

void KeepTypingFromAnswering() {
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS  // see above
        gtk_key_snooper_install(
            [](GtkWidget* target, GdkEventKey* key, gpointer) -> gint {
                constexpr guint32 kPauseMs = 400;
                // Shared by all windows, because the letters before a question were typed into
                // another one.
                static guint32 lastLetter = 0;
                const gunichar sign = gdk_keyval_to_unicode(key->keyval);
                const bool writes = g_unichar_isprint(sign) || key->keyval == GDK_KEY_Return;
                if (key->type != GDK_KEY_PRESS || !writes || key->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK))
                    return false;
                // After a letter at 1000 ms, a Return at 1300 is dropped in a message box and the
                // pause starts anew; at 1700 it would pass. The unsigned difference also holds
                // when the clock wraps round.
                const bool goesOn = key->time - lastLetter < kPauseMs;
                const bool ignored = goesOn && GTK_IS_MESSAGE_DIALOG(gtk_widget_get_toplevel(target));
                // A blank or Return that passes doesn't start a pause, so a question opened by
                // Return can be answered at once.
                if (ignored || g_unichar_isgraph(sign)) lastLetter = key->time;
                return ignored;
            },
            nullptr);
    G_GNUC_END_IGNORE_DEPRECATIONS
}

void PassKeysOn(wxWindow& control) {
    if (control.HasFocus()) {
        control.Navigate();
        return;
    }
    GtkWidget *const own = control.GetHandle(), *const top = gtk_widget_get_toplevel(own);
    GtkWidget* const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    // The focus may lie in a part inside the control. If it is elsewhere in the window, there is
    // nothing to pass on.
    if (!focus || (focus != own && !gtk_widget_is_ancestor(focus, own))) return;
    // The toolkit navigates only in the window in front, which may be the question that the control asked.
    const auto takes = [](const wxWindow* w) {
        return !w->IsTopLevel() && gtk_widget_child_focus(w->GetHandle(), GTK_DIR_TAB_FORWARD);
    };
    // Tries the siblings behind, then those before, then does the same one level up, as far as the
    // top-level window. If none takes the focus, it stays where it is.
    for (const wxWindow* w = &control; w && !w->IsTopLevel(); w = w->GetParent()) {
        for (const wxWindow* next = w->GetNextSibling(); next; next = next->GetNextSibling())
            if (takes(next)) return;
        for (const wxWindow* previous = w->GetPrevSibling(); previous; previous = previous->GetPrevSibling())
            if (takes(previous)) return;
    }
}

namespace {

class CancelsAll : public wxModalDialogHook {
public:
    explicit CancelsAll(bool (*stays)(const wxDialog&)) : stays_(stays) { Register(); }
    // wxID_NONE lets the dialog open; another value becomes the result of its ShowModal without
    // showing it.
    int Enter(wxDialog* form) override { return stays_(*form) ? int(wxID_NONE) : int(wxID_CANCEL); }

private:
    bool (*const stays_)(const wxDialog&);
};

}  // namespace

// Being static, the hook is registered once and stays until the program ends. The `stays` of a
// later call is ignored.
void CancelComingDialogs(bool (*stays)(const wxDialog&)) { static CancelsAll later(stays); }

void CancelModalDialogs(bool (*stays)(const wxDialog&)) {
    // First, so that a dialog opened in answer to a cancelled one is refused as well.
    CancelComingDialogs(stays);
    for (wxWindow* window : wxTopLevelWindows)
        if (auto* form = dynamic_cast<wxDialog*>(window); form && form->IsModal() && !stays(*form))
            form->EndModal(wxID_CANCEL);
    GList* all = gtk_window_list_toplevels();
    // This reaches the dialogs and menus that GTK runs itself. An open menu is the child of a
    // top-level window of its own.
    for (GList* each = all; each; each = each->next) {
        GtkWidget* content = gtk_bin_get_child(GTK_BIN(each->data));
        if (GTK_IS_MENU(content)) gtk_menu_shell_cancel(GTK_MENU_SHELL(content));
        if (GTK_IS_DIALOG(each->data)) gtk_dialog_response(GTK_DIALOG(each->data), GTK_RESPONSE_CANCEL);
    }
    g_list_free(all);
}

// The depth is 1 in a plain handler and 2 in one that a nested loop calls.
bool WithinOtherEvent() { return g_main_depth() > 1; }

bool WithinMousePress() {
    // GTK hands out a copy, which must be freed, or null outside any event. The second press of a
    // double click also comes as an event of another type, which doesn't count.
    const std::unique_ptr<GdkEvent, decltype(&gdk_event_free)> event(gtk_get_current_event(), gdk_event_free);
    return event && event->type == GDK_BUTTON_PRESS;
}

void BelongTo(wxWindow& form, wxWindow& opener) {
    gtk_window_set_transient_for(GTK_WINDOW(form.GetHandle()), GTK_WINDOW(opener.GetHandle()));
}

void MakeUnobtrusive(wxWindow& window, bool takesMouse) {
    gtk_window_set_accept_focus(GTK_WINDOW(window.GetHandle()), false);
    gtk_window_set_focus_on_map(GTK_WINDOW(window.GetHandle()), false);
    cairo_region_t* nowhere = cairo_region_create();
    // An empty region lets the mouse through everywhere; null takes the shape away, so the whole
    // window gets it.
    gtk_widget_input_shape_combine_region(window.GetHandle(), takesMouse ? nullptr : nowhere);
    cairo_region_destroy(nowhere);
}

void RaiseAboveOpenGL(wxWindow& window) {
    // There is no surface before this, and only a native one has its own place in the stacking
    // order.
    gtk_widget_realize(window.GetHandle());
    if (GdkWindow* surface = window.GTKGetDrawingWindow()) gdk_window_ensure_native(surface);
    window.Raise();
}

void MakeCompact(wxWindow& field) {
    GtkCssProvider* style = gtk_css_provider_new();
    gtk_css_provider_load_from_data(style, "* { min-height: 0; padding-top: 0; padding-bottom: 0; }", -1,
                                    nullptr);
    // Holds for this widget alone, and the context keeps its own reference to the provider.
    gtk_style_context_add_provider(gtk_widget_get_style_context(field.GetHandle()), GTK_STYLE_PROVIDER(style),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    g_object_unref(style);
}

void TranslateTitle(const char* title) {
    GList* all = gtk_window_list_toplevels();
    // The title must match GTK's English text exactly, as it is also the key of the translation.
    // Without a translation it comes back unchanged.
    for (GList* each = all; each; each = each->next)
        if (GTK_IS_DIALOG(each->data) && !g_strcmp0(gtk_window_get_title(GTK_WINDOW(each->data)), title))
            gtk_window_set_title(GTK_WINDOW(each->data), dgettext("gtk30", title));
    g_list_free(all);
}

wxPoint PulledIntoScreens(const wxRect& place, const wxWindow& near) {
    const int screen = wxDisplay::GetFromPoint(place.GetPosition());
    const wxRect area = screen == wxNOT_FOUND ? wxDisplay(&near).GetClientArea()
                                              : wxDisplay(unsigned(screen)).GetClientArea();
    return {std::max(area.x, std::min(place.x, area.x + area.width - place.width)),
            std::max(area.y, std::min(place.y, area.y + area.height - place.height))};
}
