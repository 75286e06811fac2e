#pragma once
#include <memory>

#include "base/FolderServices.h"

class DString;
class TElementoGPS;

// Lists that save themselves, of which two copies of the program have one open. Nobody is asked: what
// somebody else has changed stays, and a file beside it takes what is new here.

// They may save it at once, as when the session ends: the second has to see what the first has written. Null:
// it takes too long, or that disk knows no locks.
std::unique_ptr<FolderLock> WaitForFolder(const DString& folder);
void GiveWayToOthers(TElementoGPS& e);  // before it is saved under its name

// The section and key of the settings with the files that were parted, as "a|b|": each copy knows one of
// them, and the next start opens both.
inline constexpr const char *kPartedFilesSection = "AutoOpen", *kPartedFiles = "PartedFiles";
