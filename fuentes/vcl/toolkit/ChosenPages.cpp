#include "vcl/toolkit/ChosenPages.h"

#include <gtk/gtk.h>
#include <wx/print.h>

namespace {

// Comes once the toolkit has counted the pages, and before any is chosen.
gboolean CountAll(GtkPrintOperation* operation, GtkPrintContext*, gpointer printout) {
    int first = 1, last = 1, from = 1, to = 1;
    static_cast<wxPrintout*>(printout)->GetPageInfo(&first, &last, &from, &to);
    gtk_print_operation_set_n_pages(operation, last - first + 1);
    return TRUE;  // no more to count
}

gboolean Begin(GSignalInvocationHint*, guint, const GValue* values, gpointer printout) {
    g_signal_connect(g_value_get_object(values), "paginate", G_CALLBACK(CountAll), printout);
    return TRUE;  // go on watching
}

}  // namespace

ChosenPages::ChosenPages(wxPrintout& printout) {
    g_type_class_ref(GTK_TYPE_PRINT_OPERATION);  // it has its signals from its first use on
    signal_ = g_signal_lookup("begin-print", GTK_TYPE_PRINT_OPERATION);
    hook_ = g_signal_add_emission_hook(signal_, 0, Begin, &printout, nullptr);
}

ChosenPages::~ChosenPages() { g_signal_remove_emission_hook(signal_, hook_); }
