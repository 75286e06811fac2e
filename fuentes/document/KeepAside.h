#pragma once

class DString;
class TStringNomFitx;

// For files that the program goes on writing by itself, and that it couldn't read: gives the file a free name
// beside its own, and tells the user both that and `reason`. False: it is still there, and must not be
// written.
bool KeepUnreadableFileAside(const TStringNomFitx& file, const DString& reason);

// The section and key of the settings with the files that two copies of the program have parted, as "a|b|":
// each copy knows one of them, and the next start opens both.
inline constexpr const char *kPartedFilesSection = "AutoOpen", *kPartedFiles = "PartedFiles";
