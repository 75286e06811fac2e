#pragma once
#include "base/DString.h"

class CJSON;

namespace downloader {

// Reads what the maker's pages and service write: some escape every quotation mark of the whole text. It is
// read as it stands first, so that a quotation mark within a value stays one.
bool ParseReply(const DString& text, CJSON& json);

}  // namespace downloader
