#pragma once
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

// Files that go to cards and devices, whose cable is pulled next.

// What a file is called in `folder`. On a volume that is a name that FAT takes, in the letter case of a file
// that is there already.
TStringNomFitx NameInFolder(const TStringNomFitx& file, const TStringNomFitx& folder);

// Where `file` goes when `main`, which names it, is copied into `folder`: what lies below the folder of
// `main` stays as deep there.
TStringNomFitx FolderInCopy(TStringNomFitx file, const TStringNomFitx& main, TStringNomFitx folder);

bool FitsVolumeFormat(const TStringNomFitx& folder, long long bytes);  // FAT holds no file of 4 GB
void FlushFolder(const TStringNomFitx& folder);                        // its names reach the disk
void FlushFoldersOf(const std::vector<std::string>& files);            // each once
void FlushVolume(const TStringNomFitx& folder);                        // so does all on the folder's disk
