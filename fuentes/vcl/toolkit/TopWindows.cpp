#include "vcl/toolkit/TopWindows.h"

#include <gtk/gtk.h>
#include <wx/dialog.h>

void RealizeAtFullSize(wxWindow& window) { gtk_widget_realize(window.GetHandle()); }

void CancelModalDialogs() {
    for (wxWindow* window : wxTopLevelWindows)
        if (auto* form = dynamic_cast<wxDialog*>(window); form && form->IsModal())
            form->EndModal(wxID_CANCEL);
    GList* all = gtk_window_list_toplevels();
    for (GList* each = all; each; each = each->next) {
        GtkWidget* content = gtk_bin_get_child(GTK_BIN(each->data));
        if (GTK_IS_MENU(content)) gtk_menu_shell_cancel(GTK_MENU_SHELL(content));
        if (GTK_IS_DIALOG(each->data)) gtk_dialog_response(GTK_DIALOG(each->data), GTK_RESPONSE_CANCEL);
    }
    g_list_free(all);
}
