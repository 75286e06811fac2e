/*
 * Exports a printout of ten pages to a PDF file through GTK and notes the last page drawn. The
 * begin-print handler sets the count to two, yet ten pages must come while a ChosenPages for the
 * printout exists. A second round cancels at page 3 and expects no page after it.
 */
#include <gtest/gtest.h>
#include <gtk/gtk.h>
#include <wx/print.h>

#include "support/TestFolder.h"
#include "support/WithWindows.h"
#include "vcl/toolkit/ChosenPages.h"

namespace {

class TenPages : public wxPrintout {
public:
    void GetPageInfo(int* first, int* last, int* from, int* to) override {
        *first = *from = 1, *last = *to = 10;
    }
    bool OnPrintPage(int) override { return true; }
};

using Printer = WithWindows;

TEST_F(Printer, HasAllPagesToChooseFromWhenTheToolkitCountsThoseThatAreChosenAndEndsAtOneThatFails) {
    const TestFolder folder;
    TenPages printout;
    // 0 stands for no failure: note compares it with page numbers that start at 1.
    for (const int failing : {0, 3}) {
        struct Job {
            ChosenPages pages;
            const int failing;
            int last;
        } job{ChosenPages(printout), failing, 0};
        GtkPrintOperation* const printing = gtk_print_operation_new();
        const auto countTwo = [](GtkPrintOperation* p, GtkPrintContext*) {
            gtk_print_operation_set_n_pages(p, 2);
        };
        const auto note = [](GtkPrintOperation*, GtkPrintContext*, int page, Job* of) {
            // GTK counts pages from 0. In the second round index 2 becomes 3, which equals
            // failing, so the job is cancelled and last stays 3.
            of->last = page + 1;
            if (of->last == of->failing) of->pages.Cancel();
        };
        // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast.
        g_signal_connect(printing, "begin-print", G_CALLBACK(+countTwo), nullptr);
        g_signal_connect(printing, "draw-page", G_CALLBACK(+note), &job);
        gtk_print_operation_set_export_filename(printing, (folder.Ruta() + "/pages.pdf").c_str());
        gtk_print_operation_run(printing, GTK_PRINT_OPERATION_ACTION_EXPORT, nullptr, nullptr);
        g_object_unref(printing);
        EXPECT_EQ(job.last, failing ? failing : 10);
    }
}

}  // namespace
