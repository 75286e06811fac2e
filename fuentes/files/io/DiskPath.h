#pragma once
#include <string>

class TStringNomFitx;

// The path by which the system knows a file name: "\" is "/", and a resource that the program ships is found
// in any letter case. A name that exists as it is written stays so.
std::string DiskPath(const TStringNomFitx& name);

// Settings and workspaces are texts in UTF-8. Where the name of a file or a folder isn't, theirs leads to
// nothing; this is the one on the disk then.
std::string OriginalSpelling(const std::string& path);

// No write permission at all, or none for this user.
bool IsReadOnly(const char* path);
