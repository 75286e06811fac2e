/*
 * Asks for file names with the toolkit's dialog, and reaches through to its GTK widget for what
 * the toolkit doesn't offer. Show turns the filter into a wildcard, makes the dialog and attaches
 * helpers to it: a timer that paints the chosen file, a listener that swaps the extension of a
 * name to save, and a check that files to open exist. The helpers keep references to the dialog
 * and to members of the FileDialog, so they are declared after the dialog and go before it. The
 * names and the entry are written back only after OK.
 */
#include "vcl/dialogs/FileDialog.h"

#include <gtk/gtk.h>
#include <wx/filedlg.h>
#include <wx/timer.h>
#include <wx/tokenzr.h>

#include <algorithm>
#include <optional>

#include "base/ExtensionSpellings.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/dialogs/MessageBox.h"

namespace {

// The widget has no GDK window until it is realized, so this may be called only for a window that
// is mapped or just being mapped.
wxSize RoomOnScreen(GtkWidget* window) {
    constexpr int kBorders = 40;  // the window manager's
    GdkRectangle area;
    gdk_monitor_get_workarea(
        gdk_display_get_monitor_at_window(gtk_widget_get_display(window), gtk_widget_get_window(window)),
        &area);
    return {area.width - kBorders, area.height - kBorders};
}

// Only ever shrinks, and each side by itself: 2000 x 900 with room for 1880 x 1040 becomes 1880 x
// 900.
void FitIntoScreen(GtkWidget* window) {
    const wxSize room = RoomOnScreen(window);
    wxSize size;
    gtk_window_get_size(GTK_WINDOW(window), &size.x, &size.y);
    if (size.x <= room.x && size.y <= room.y) return;
    size.DecTo(room);
    gtk_window_resize(GTK_WINDOW(window), size.x, size.y);
}

// Keeps a picture of the chosen file at the side of a dialog.
class PreviewPane : wxTimer {
public:
    // Keeps a reference to the paint function, which must outlive the pane. The chooser takes over
    // the new image widget, so nothing here frees it.
    PreviewPane(wxFileDialog& dialog, const FileDialog::Preview& paint)
        : chooser_(GTK_FILE_CHOOSER(dialog.GetHandle())), image_(gtk_image_new()), paint_(paint) {
        gtk_widget_set_size_request(image_, kSide, kSide);
        gtk_file_chooser_set_preview_widget(chooser_, image_);
        gtk_file_chooser_set_use_preview_label(chooser_, false);
        // A timer rather than a signal of the chooser, because an unfinished picture must be asked
        // for again though the selection hasn't changed.
        Start(kLookEveryMs);
    }

private:
    static constexpr int kSide = 256, kLookEveryMs = 100;

    // With large letters the names and buttons may leave no room for it.
    bool HasRoom() {
        GtkWidget* const window = GTK_WIDGET(chooser_);
        int least;
        gtk_widget_get_preferred_width(window, &least, nullptr);
        // Before the window is mapped there is no monitor to compare with, so the answer is yes
        // and a later tick asks again.
        if (!gtk_widget_get_mapped(window) || least <= RoomOnScreen(window).x) return true;
        // The pane has to go first: GTK makes no window smaller than its contents need.
        gtk_file_chooser_set_preview_widget_active(chooser_, false);
        FitIntoScreen(window);
        return false;
    }

    void Notify() override {
        // Nothing starts the timer again, so the dialog stays without a preview from here on.
        if (!HasRoom()) return Stop();
        g_autofree char* chosen = gtk_file_chooser_get_preview_filename(chooser_);
        // No selection, a folder and a device all count as the empty name.
        const std::string file = chosen && g_file_test(chosen, G_FILE_TEST_IS_REGULAR) ? chosen : "";
        // At first finished_ holds no value, which differs even from the empty name, so the first
        // tick always gets past this.
        if (file == finished_) return;
        if (file.empty()) {
            gtk_image_clear(GTK_IMAGE(image_));
            finished_ = file;
            return;
        }
        TDibIGrasterizable picture;
        picture.Crea(kSide, kSide);
        // An unfinished picture is shown as well, but leaves finished_ without a value, so the
        // next tick paints the same file again.
        finished_ = paint_(file.c_str(), picture) ? std::optional(file) : std::nullopt;
        picture.ConvertDIB_32_24();  // painting leaves no meaningful alpha
        const std::unique_ptr<wxBitmap> bitmap(picture.Exporta_a_WX(true, nullptr));
        // The image takes its own reference to the pixels, so the bitmap may go at the end of the
        // tick.
        if (bitmap->IsOk()) gtk_image_set_from_pixbuf(GTK_IMAGE(image_), bitmap->GetPixbuf());
    }

    GtkFileChooser* const chooser_;
    GtkWidget* const image_;
    const FileDialog::Preview& paint_;
    std::optional<std::string> finished_;  // the file whose final picture is shown
};

// Gives the proposed name the extension of each format that the user chooses.
class NameByFormat {
public:
    // Descriptions and patterns alternate, so the patterns are at the odd places: "Tracks
    // (*.TRK)|*.TRK|CSV File|*.CSV;*.CVS" gives {trk} and {csv, cvs}. The index of a format is
    // then that of its entry in the dialog.
    NameByFormat(wxFileDialog& dialog, const wxString& filter, DString& name)
        : dialog_(dialog), chooser_(GTK_FILE_CHOOSER(dialog.GetHandle())), name_(name) {
        const wxArrayString parts = wxSplit(filter, '|', 0);
        for (size_t i = 1; i < parts.size(); i += 2) {
            formats_.emplace_back();
            for (const wxString& pattern : wxSplit(parts[i], ';', 0))
                formats_.back().push_back(pattern.AfterLast('.').Lower().utf8_string());
        }
        g_signal_connect_swapped(chooser_, "notify::filter", G_CALLBACK(Follow), this);
    }
    // The chooser lives longer than this object, and would otherwise call Follow with a dangling
    // pointer.
    ~NameByFormat() { g_signal_handlers_disconnect_by_data(chooser_, this); }

private:
    using Extensions = std::vector<std::string>;  // "*": any

    // Touches a name only if it ends in an extension of another format. With CSV chosen, "lap.trk"
    // becomes "lap.csv", but "lap.v2" stays, since no format has that ending.
    static void Follow(NameByFormat* self) {
        const auto chosen = size_t(self->dialog_.GetFilterIndex());
        g_autofree char* shown = gtk_file_chooser_get_current_name(self->chooser_);
        const wxString name = wxString::FromUTF8(shown ? shown : "");
        const std::string extension = name.AfterLast('.').utf8_string();
        const auto has = [&extension](const Extensions& format) {
            return std::ranges::any_of(
                format, [&](const std::string& e) { return IsSameExtension(e.c_str(), extension.c_str()); });
        };
        const auto& formats = self->formats_;
        if (chosen >= formats.size() || formats[chosen].front() == "*" || has(formats[chosen]) ||
            std::ranges::none_of(formats, has))
            return;
        const wxString stem = name.BeforeLast('.');
        // This is the name in the FileDialog itself, so the caller finds the new extension there,
        // too.
        self->name_ = stem + "." + wxString::FromUTF8(formats[chosen].front());
        gtk_file_chooser_set_current_name(self->chooser_, self->name_);
        // What is typed next replaces the stem, as at first.
        self->dialog_.CallAfter([chooser = self->chooser_, letters = int(stem.length())] {
            if (GtkWidget* entry = gtk_window_get_focus(GTK_WINDOW(chooser)); GTK_IS_EDITABLE(entry))
                gtk_editable_select_region(GTK_EDITABLE(entry), 0, letters);
        });
    }

    wxFileDialog& dialog_;
    GtkFileChooser* const chooser_;
    DString& name_;
    std::vector<Extensions> formats_;
};

// A name may have been typed. The toolkit would check it, too, but speaks only English.
void AcceptOnlyFiles(wxFileDialog& dialog) {
    dialog.Bind(
        wxEVT_BUTTON,
        [&dialog](wxCommandEvent& e) {
            GSList* const files = gtk_file_chooser_get_filenames(GTK_FILE_CHOOSER(dialog.GetHandle()));
            // An empty list counts as a missing file, and one missing file among several refuses
            // them all.
            bool exist = files;
            for (const GSList* file = files; file; file = file->next)
                exist = exist && g_file_test(static_cast<char*>(file->data), G_FILE_TEST_EXISTS);
            g_slist_free_full(files, g_free);
            // "There is no such file. Choose one of those in the list."
            if (!exist) Application_MessageBox(PtrIdiomaDef->DudazUZI[21903], nullptr, MB_Error);
            // Skipping lets the dialog's own handler close it; without that it stays open for
            // another choice.
            e.Skip(exist);
        },
        wxID_OK);
}

}  // namespace

// Runs after GTK's own handler for "map", when the window has its size and its monitor is known.
void KeepWithinScreen(wxDialog& dialog) {
    g_signal_connect_after(dialog.GetHandle(), "map", G_CALLBACK(FitIntoScreen), nullptr);
}

// GTK tells letters of a pattern apart, and takes "*.*" at its word. Programs have no extension here.
static wxString Pattern(const wxString& pattern) {
    // "*.TRK" becomes "*.[tT][rR][kK]". Characters without two cases, such as the dot and digits,
    // are copied.
    if (pattern == "*.*" || pattern.IsSameAs("*.exe", false)) return "*";
    wxString any_case;
    for (const wxUniChar c : pattern) {
        const wxUniChar lower = wxTolower(c), upper = wxToupper(c);
        if (lower == upper)
            any_case << c;
        else
            any_case << '[' << lower << upper << ']';
    }
    return any_case;
}

// Rebuilds the filter pair by pair and counts the pairs in `entries`. A last description without a
// pattern is dropped.
static wxString Wildcard(const wxString& filter, int& entries) {
    wxString wildcard;
    entries = 0;
    wxStringTokenizer parts(filter, "|");
    while (parts.HasMoreTokens()) {
        const wxString description = parts.GetNextToken();
        if (!parts.HasMoreTokens()) break;
        if (entries++) wildcard << '|';
        wildcard << description << '|';
        wxStringTokenizer patterns(parts.GetNextToken(), ";");
        for (bool first = true; patterns.HasMoreTokens(); first = false) {
            const wxString pattern = patterns.GetNextToken();
            wildcard << (first ? "" : ";") << Pattern(pattern);
            // An extension that has a second spelling gets it as one more pattern of the same
            // entry.
            if (const char* other = OtherSpelling(pattern.AfterFirst('.').utf8_str()))
                wildcard << ";" << Pattern(wxString("*.") << other);
        }
    }
    return wildcard;
}

bool FileDialog::Show() {
    // Emptied before anything can return, so a cancelled dialog leaves no names of an earlier one.
    names.Vacia();
    if (Answer) return Answer(*this);
    const long style = mode == Save ? wxFD_SAVE : mode == OpenSeveral ? wxFD_OPEN | wxFD_MULTIPLE : wxFD_OPEN;
    int entries;
    const wxString wildcard = Wildcard(filter, entries);
    wxFileDialog dialog(wxWindow::FindFocus(), title.strlen() ? wxString(title) : wxFileSelectorPromptStr,
                        folder, mode == Save ? wxString() : wxString(name),
                        entries ? wildcard : wxString(wxFileSelectorDefaultWildcardStr), style);
    // An entry of 9 with three in the filter becomes 2. Without entries the upper bound would be
    // below the lower one, which clamp doesn't allow.
    if (entries) dialog.SetFilterIndex(std::clamp(entry, 0, entries - 1));
    // Given at once, a bare name would get the extension of the first entry.
    if (mode == Save) dialog.SetFilename(name);
    if (mode != Save) AcceptOnlyFiles(dialog);
    std::optional<PreviewPane> pane;
    if (preview) pane.emplace(dialog, preview);
    // Connected after the entry was set above, so that presetting it doesn't rename the proposal.
    std::optional<NameByFormat> follower;
    if (mode == Save) follower.emplace(dialog, filter, name);
    KeepWithinScreen(dialog);
    if (dialog.ShowModal() != wxID_OK) return false;

    if (mode == OpenSeveral) {
        wxArrayString paths;
        dialog.GetPaths(paths);
        for (const wxString& path : paths) names.Anyade(TStringNomFitx(DString(path)));
    } else if (const DString path = dialog.GetPath(); path.strlen()) {  // it may be no file
        names.Anyade(TStringNomFitx(path));
    }
    entry = dialog.GetFilterIndex();
    return names.Numero() > 0;
}
