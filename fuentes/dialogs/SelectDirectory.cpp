#include "dialogs/SelectDirectory.h"

#include <wx/dirdlg.h>

bool SelectDirectory(void*, const char* message, DString& folder, const char* defaultPath) {
    wxDirDialog dialog(wxGetTopLevelParent(wxWindow::FindFocus()), DString(message), DString(defaultPath),
                       wxDD_DEFAULT_STYLE, wxDefaultPosition, wxDefaultSize, "wxDirCtrl");
    if (folder.strlen()) dialog.SetPath(folder);
    if (dialog.ShowModal() != wxID_OK) return false;
    folder = dialog.GetPath();
    return true;
}
