#pragma once
#include <memory>
#include <vector>

#include "document/collections/TBalizasPOIs.h"

// Reads the folders of points of interest and speed cameras, on any thread. What can't be read, or holds no
// point, is passed over. A stopped monitor leaves the rest unread.

// A category: a folder with files in it or below it.
struct PoiFolders {
    TStringNomFitx path;  // without a final "/"
    std::vector<PoiFolders> subfolders;
    std::vector<std::unique_ptr<TBalizasPOIs>> files;

    bool Empty() const { return subfolders.empty() && files.empty(); }
};

PoiFolders ReadPoiFolder(const TStringNomFitx& folder, TMonitorProc* monitor);
// Each file gets the icon, sound and pictures that lie beside it under its name, or else the program's.
PoiFolders ReadCameraFolder(const TStringNomFitx& folder, TMonitorProc* monitor);
