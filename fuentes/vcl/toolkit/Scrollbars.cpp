#include "vcl/toolkit/Scrollbars.h"

#include <gtk/gtk.h>
#include <wx/window.h>

void AllowShortScrollbars(wxWindow& window) {
    static GtkCssProvider* const style = [] {
        GtkCssProvider* provider = gtk_css_provider_new();
        gtk_css_provider_load_from_data(
            provider,
            "scrollbar.vertical slider { min-height: 0; margin-top: 0; margin-bottom: 0; border-top-width: 0;"
            " border-bottom-width: 0; }"
            "scrollbar.horizontal slider { min-width: 0; margin-left: 0; margin-right: 0; border-left-width: "
            "0;"
            " border-right-width: 0; }",
            -1, nullptr);
        return provider;
    }();
    if (!GTK_IS_SCROLLED_WINDOW(window.GetHandle())) return;
    GtkScrolledWindow* scrolled = GTK_SCROLLED_WINDOW(window.GetHandle());
    for (GtkWidget* bar :
         {gtk_scrolled_window_get_hscrollbar(scrolled), gtk_scrolled_window_get_vscrollbar(scrolled)})
        gtk_style_context_add_provider(gtk_widget_get_style_context(bar), GTK_STYLE_PROVIDER(style),
                                       GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}
