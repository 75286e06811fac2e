#pragma once
#include <functional>
#include <initializer_list>
#include <string>

#include "base/DString.h"

namespace downloader {

// The catalog of the user's language, by key ("Txt.Button.Right.next"). The window fills it in; until then a
// key stands for its text. Asked from any thread.
inline std::function<DString(const char* key)> Catalog;

DString Text(const char* key);
// The values take the places of "%s", "%d" and "%ld", in their order.
DString Text(const char* key, std::initializer_list<std::string> values);

void AddLine(DString& text, const DString& line);  // unless it says so already

}  // namespace downloader
