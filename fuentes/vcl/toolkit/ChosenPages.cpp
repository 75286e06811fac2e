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

}  // namespace

ChosenPages::ChosenPages(wxPrintout& printout) : printout_(printout) {
    g_type_class_ref(GTK_TYPE_PRINT_OPERATION);  // it has its signals from its first use on
    signal_ = g_signal_lookup("begin-print", GTK_TYPE_PRINT_OPERATION);
    const auto begin = [](GSignalInvocationHint*, guint, const GValue* values, gpointer data) -> gboolean {
        auto* const pages = static_cast<ChosenPages*>(data);
        pages->printing_ = GTK_PRINT_OPERATION(g_value_get_object(values));
        g_signal_connect(pages->printing_, "paginate", G_CALLBACK(CountAll), &pages->printout_);
        return TRUE;  // go on watching
    };
    hook_ = g_signal_add_emission_hook(signal_, 0, begin, this, nullptr);
}

ChosenPages::~ChosenPages() { g_signal_remove_emission_hook(signal_, hook_); }

void ChosenPages::Cancel() { gtk_print_operation_cancel(printing_); }
