#include "vcl/dialogs/FileDialog.h"

#include <wx/filedlg.h>
#include <wx/tokenzr.h>

#include <algorithm>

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
    if (dialog.ShowModal() != wxID_OK) return false;

    if (mode == OpenSeveral) {
        wxArrayString paths;
        dialog.GetPaths(paths);
        for (const wxString& path : paths) names.Anyade(TStringNomFitx(DString(path)));
    } else {
        names.Anyade(TStringNomFitx(DString(dialog.GetPath())));
    }
    entry = dialog.GetFilterIndex();
    return names.Numero() > 0;
}
