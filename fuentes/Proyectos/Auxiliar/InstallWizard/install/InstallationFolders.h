#pragma once
#include "StorageElements/DeviceFiles.h"

namespace downloader {

// Where an installation of the main program, told by the folder of its settings, keeps the user's maps and
// tracks. While nothing is set, these are the folders that the program itself would make.
struct InstallationFolders {
    DevicePath maps, tracks;

    static InstallationFolders Of(const DevicePath& settings);
};

}  // namespace downloader
