/*
 * Translates the program's key names, such as "Ctrl+PageUp", into GTK's codes, and shows them in
 * menus or as text in GTK's wording. Both ways go through Parsed.
 */
#include "vcl/toolkit/MenuKeys.h"

#include <gtk/gtk.h>
#include <wx/menu.h>

#include <utility>

namespace {

struct Accelerator {
    guint code = 0;  // 0: the toolkit doesn't know it
    GdkModifierType held{};
};

Accelerator Parsed(std::string key) {
    constexpr std::pair<const char*, const char*> kNamesOfGtk[] = {
        {"Ctrl+", "<Control>"}, {"Alt+", "<Alt>"},     {"Shift+", "<Shift>"},
        {"Back", "BackSpace"},  {"PageUp", "Page_Up"}, {"PageDown", "Page_Down"},
        {"+", "plus"},          {"-", "minus"},        {",", "comma"},
        {".", "period"}};
    // The order matters: the modifiers go first and take their "+" along, so one that is left is
    // the key itself. "Ctrl++" becomes "<Control>+" and then "<Control>plus".
    for (const auto& [ours, theirs] : kNamesOfGtk)
        if (const size_t at = key.find(ours); at != std::string::npos)
            key.replace(at, std::string_view(ours).size(), theirs);
    Accelerator parsed;
    gtk_accelerator_parse(key.c_str(), &parsed.code, &parsed.held);
    return parsed;
}

}  // namespace

void ShowKeyInMenu(wxMenuItem& item, const std::string& key) {
    const auto [code, held] = Parsed(key);
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(item.GetMenuItem()));
    // A key that GTK doesn't know, or an item with another kind of label, leaves the menu as it
    // is.
    if (code && GTK_IS_ACCEL_LABEL(label)) gtk_accel_label_set_accel(GTK_ACCEL_LABEL(label), code, held);
}

// The toolkit looks these up once, the names of the other keys each time.
void RenameKeysInMenus() {
    auto* const labels = static_cast<GtkAccelLabelClass*>(g_type_class_ref(GTK_TYPE_ACCEL_LABEL));
    for (const auto& [name, key] : {std::pair(&labels->mod_name_shift, "Shift"),
                                    {&labels->mod_name_control, "Ctrl"},
                                    {&labels->mod_name_alt, "Alt"}}) {
        // The label class owns these strings, so the old one is freed and the new one has to be a
        // copy.
        g_free(*name);
        *name = g_strdup(g_dpgettext2("gtk30", "keyboard label", key));
    }
    g_type_class_unref(labels);
}

std::string KeyAsInMenu(const std::string& key) {
    const auto [code, held] = Parsed(key);
    // An unknown key comes back as it was written.
    if (!code) return key;
    gchar* const label = gtk_accelerator_get_label(code, held);
    const std::string text = label;
    g_free(label);
    return text;
}
