#include "dialogs/SelectDirectory.h"

#include <wx/dirdlg.h>
#include <wx/filename.h>

#include "vcl/dialogs/FileDialog.h"

// Without a folder to begin with, the toolkit's dialog lists recent files, and takes no typed name.
static wxString FirstThere(std::initializer_list<DString> folders) {
    for (const DString& folder : folders)
        if (wxDirExists(folder)) return folder;
    return wxGetHomeDir();
}

bool SelectDirectory(void*, const char* message, DString& folder, const char* defaultPath) {
    wxDirDialog dialog(wxGetTopLevelParent(wxWindow::FindFocus()), DString(message),
                       FirstThere({folder, defaultPath}), wxDD_DEFAULT_STYLE, wxDefaultPosition,
                       wxDefaultSize, "wxDirCtrl");
    KeepWithinScreen(dialog);
    if (dialog.ShowModal() != wxID_OK) return false;
    folder = dialog.GetPath();
    return true;
}
