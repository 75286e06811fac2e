/*
 * Opens the real GTK file dialog and answers it with simulated keys. Show blocks until the dialog
 * closes, so each answer is queued with Later beforehand and comes 1500 ms later, when the dialog
 * is up. The first test goes through opening and saving with one FileDialog object, whose mode,
 * name, filter and entry carry over from step to step; the second looks at the size of the window
 * and its preview.
 */
#include "vcl/dialogs/FileDialog.h"

#include <gtk/gtk.h>

#include <filesystem>
#include <fstream>

#include "support/WithWindows.h"

namespace {

using FileDialogs = WithWindows;

// GTK shows what fits the filter; it selects the only file there is.
TEST_F(FileDialogs, FindFilesInAnySpelling) {
    const std::filesystem::path folder = std::filesystem::path(getenv("HOME")) / "file-dialog";
    // Leftovers of an earlier run would break the rule that just one file fits each filter.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    for (const char* name : {"a.txt", "b.Trk", "p.Jpeg"}) std::ofstream(folder / name) << "x";
    FileDialog d;
    d.title = "Open it";
    d.folder = folder.c_str();
    d.filter = "Tracks|*.TRK;*.IGC|All files|*.*";
    Later([] { wxUIActionSimulator().Char(WXK_RETURN); }, 1500);
    EXPECT_TRUE(d.Show());
    ASSERT_EQ(d.names.Numero(), 1);
    // The pattern *.TRK finds b.Trk, so case does not matter.
    EXPECT_STREQ(d.names[0].c_str(), (folder / "b.Trk").c_str());
    EXPECT_EQ(d.entry, 0);

    d.filter = "Pictures|*.JPG|All files|*.*";
    Later([] { wxUIActionSimulator().Char(WXK_RETURN); }, 1500);
    EXPECT_TRUE(d.Show());
    ASSERT_EQ(d.names.Numero(), 1);
    // The pattern *.JPG also takes the longer ending, here p.Jpeg.
    EXPECT_STREQ(d.names[0].c_str(), (folder / "p.Jpeg").c_str());

    d.mode = FileDialog::Save;
    d.name = "c";
    d.entry = 1;
    Later([] { wxUIActionSimulator().Char(WXK_RETURN); }, 1500);
    EXPECT_TRUE(d.Show());
    ASSERT_EQ(d.names.Numero(), 1);
    // Under "All files" the name stays as typed, with no ending added.
    EXPECT_STREQ(d.names[0].c_str(), (folder / "c").c_str());
    EXPECT_EQ(d.entry, 1);

    d.name = "c.JPEG";
    d.filter = "Pictures|*.JPG|Exchange|*.GPX";
    d.entry = 0;
    Later(
        [] {
            g_autoptr(GList) windows = gtk_window_list_toplevels();
            for (GList* w = windows; w; w = w->next)
                if (GTK_IS_FILE_CHOOSER(w->data) && gtk_widget_get_visible(GTK_WIDGET(w->data))) {
                    auto* const chooser = GTK_FILE_CHOOSER(w->data);
                    g_autoptr(GSList) formats = gtk_file_chooser_list_filters(chooser);
                    // Picks the second filter, as a user would in the list. The ending then
                    // follows it: c.JPEG is saved as c.gpx, and d.name changes too.
                    gtk_file_chooser_set_filter(chooser, GTK_FILE_FILTER(formats->next->data));
                }
            wxUIActionSimulator().Char(WXK_RETURN);
        },
        1500);
    EXPECT_TRUE(d.Show());
    ASSERT_EQ(d.names.Numero(), 1);
    EXPECT_STREQ(d.names[0].c_str(), (folder / "c.gpx").c_str());
    EXPECT_EQ(d.name, "c.gpx");

    Later([] { wxUIActionSimulator().Char(WXK_ESCAPE); }, 1500);
    EXPECT_FALSE(d.Show());
    std::filesystem::remove_all(folder);
}

// Where large letters leave no room beside the names and buttons, the preview gives way; CMakeLists.txt runs
// this again on such a screen.
TEST_F(FileDialogs, FitTheScreen) {
    FileDialog d;
    // Accepts whatever it is asked to show, so only the room on the screen decides whether the
    // preview is active.
    d.preview = [](auto&...) { return true; };
    Later(
        [] {
            g_autoptr(GList) windows = gtk_window_list_toplevels();
            for (GList* w = windows; w; w = w->next)
                if (GTK_IS_FILE_CHOOSER(w->data) && gtk_widget_get_visible(GTK_WIDGET(w->data))) {
                    const int screen = wxGetDisplaySize().x;
                    EXPECT_LT(gtk_widget_get_allocated_width(GTK_WIDGET(w->data)), screen);
                    EXPECT_EQ(gtk_file_chooser_get_preview_widget_active(GTK_FILE_CHOOSER(w->data)),
                              screen > 1200);
                }
            wxUIActionSimulator().Char(WXK_ESCAPE);
        },
        1500);
    EXPECT_FALSE(d.Show());
}

}  // namespace
