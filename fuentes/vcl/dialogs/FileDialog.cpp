#include "vcl/dialogs/FileDialog.h"

#include <gtk/gtk.h>
#include <wx/filedlg.h>
#include <wx/timer.h>
#include <wx/tokenzr.h>

#include <algorithm>
#include <optional>

#include "drawing/bitmaps/TDibIGrasterizable.h"

namespace {

// Keeps a picture of the chosen file at the side of a dialog.
class PreviewPane : wxTimer {
public:
    PreviewPane(wxFileDialog& dialog, const FileDialog::Preview& paint)
        : chooser_(GTK_FILE_CHOOSER(dialog.GetHandle())), image_(gtk_image_new()), paint_(paint) {
        gtk_widget_set_size_request(image_, kSide, kSide);
        gtk_file_chooser_set_preview_widget(chooser_, image_);
        gtk_file_chooser_set_use_preview_label(chooser_, false);
        Start(kLookEveryMs);
    }

private:
    static constexpr int kSide = 256, kLookEveryMs = 100;

    void Notify() override {
        g_autofree char* chosen = gtk_file_chooser_get_preview_filename(chooser_);
        const std::string file = chosen && g_file_test(chosen, G_FILE_TEST_IS_REGULAR) ? chosen : "";
        if (file == finished_) return;
        if (file.empty()) {
            gtk_image_clear(GTK_IMAGE(image_));
            finished_ = file;
            return;
        }
        TDibIGrasterizable picture;
        picture.Crea(kSide, kSide);
        finished_ = paint_(file.c_str(), picture) ? std::optional(file) : std::nullopt;
        picture.ConvertDIB_32_24();  // painting leaves no meaningful alpha
        const std::unique_ptr<wxBitmap> bitmap(picture.Exporta_a_WX(true, nullptr));
        if (bitmap->IsOk()) gtk_image_set_from_pixbuf(GTK_IMAGE(image_), bitmap->GetPixbuf());
    }

    GtkFileChooser* const chooser_;
    GtkWidget* const image_;
    const FileDialog::Preview& paint_;
    std::optional<std::string> finished_;  // the file whose final picture is shown
};

}  // namespace

// GTK tells letters of a pattern apart, and takes "*.*" at its word. Programs have no extension here.
static wxString Pattern(const wxString& pattern) {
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
        for (bool first = true; patterns.HasMoreTokens(); first = false)
            wildcard << (first ? "" : ";") << Pattern(patterns.GetNextToken());
    }
    return wildcard;
}

bool FileDialog::Show() {
    names.Vacia();
    if (Answer) return Answer(*this);
    const long style = mode == Save          ? wxFD_SAVE
                       : mode == OpenSeveral ? wxFD_OPEN | wxFD_FILE_MUST_EXIST | wxFD_MULTIPLE
                                             : wxFD_OPEN | wxFD_FILE_MUST_EXIST;
    int entries;
    const wxString wildcard = Wildcard(filter, entries);
    wxFileDialog dialog(wxWindow::FindFocus(), title.strlen() ? wxString(title) : wxFileSelectorPromptStr,
                        folder, mode == Save ? wxString() : wxString(name),
                        entries ? wildcard : wxString(wxFileSelectorDefaultWildcardStr), style);
    if (entries) dialog.SetFilterIndex(std::clamp(entry, 0, entries - 1));
    // Given at once, a bare name would get the extension of the first entry.
    if (mode == Save) dialog.SetFilename(name);
    std::optional<PreviewPane> pane;
    if (preview) pane.emplace(dialog, preview);
    if (dialog.ShowModal() != wxID_OK) return false;

    if (mode == OpenSeveral) {
        wxArrayString paths;
        dialog.GetPaths(paths);
        for (const wxString& path : paths) names.Anyade(TStringNomFitx(DString(path)));
    } else if (const DString path = dialog.GetPath(); path.strlen()) {  // the toolkit also takes what is no file
        names.Anyade(TStringNomFitx(path));
    }
    entry = dialog.GetFilterIndex();
    return names.Numero() > 0;
}
