#pragma once

class DString;
class TStringNomFitx;

// For files that the program goes on writing by itself, and that it couldn't read: gives the file a free name
// beside its own, and tells the user both that and `reason`. False: it is still there, and must not be
// written.
bool KeepUnreadableFileAside(const TStringNomFitx& file, const DString& reason);
