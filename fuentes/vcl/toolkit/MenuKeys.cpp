#include "vcl/toolkit/MenuKeys.h"

#include <gtk/gtk.h>
#include <wx/menu.h>

#include <utility>

void ShowKeyInMenu(wxMenuItem& item, std::string key) {
    constexpr std::pair<const char*, const char*> kNamesOfGtk[] = {
        {"Ctrl+", "<Control>"}, {"Alt+", "<Alt>"},     {"Shift+", "<Shift>"},
        {"Back", "BackSpace"},  {"PageUp", "Page_Up"}, {"PageDown", "Page_Down"},
        {"+", "plus"},          {"-", "minus"},        {",", "comma"},
        {".", "period"}};
    for (const auto& [ours, theirs] : kNamesOfGtk)
        if (const size_t at = key.find(ours); at != std::string::npos)
            key.replace(at, std::string_view(ours).size(), theirs);
    guint code = 0;
    GdkModifierType held{};
    gtk_accelerator_parse(key.c_str(), &code, &held);
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(item.GetMenuItem()));
    if (code && GTK_IS_ACCEL_LABEL(label)) gtk_accel_label_set_accel(GTK_ACCEL_LABEL(label), code, held);
}
