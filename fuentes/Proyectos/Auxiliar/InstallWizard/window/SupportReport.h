#pragma once
#include <vector>

#include "install/TProduct.h"

namespace downloader {

// What the maker's support gets after an error: the program's logs, and nothing else of its folder.

TStringNomFitx ZipLogs(const TStringNomFitx& folder);  // the archive in that folder; else the log itself

// The mail's text, with room for the user's comments. Addresses come without what follows their "?".
std::string SupportMail(const DString& error, const std::vector<TProduct>& products);

// At the end of a run: keeps the log's last lines.
bool PurgeFile(int lines);

}  // namespace downloader
