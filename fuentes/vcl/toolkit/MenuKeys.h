#pragma once
#include <string>

class wxMenuItem;

// Shows a key such as "Ctrl+Home" beside a menu's entry, without making it a shortcut of the whole window.
void ShowKeyInMenu(wxMenuItem& item, const std::string& key);
std::string KeyAsInMenu(const std::string& key);  // "Ctrl+Inicio": what stands there
void RenameKeysInMenus();                         // after the toolkit has got another language
