#pragma once
#include "StorageElements/DeviceFiles.h"

class TStorageElementDruvel_Pocket;

namespace downloader {

// A place where the products are to go: a device, a phone, or an installation of the main program.
struct TInstallDevice {
    DString name;  // as it is listed
    std::string id;
    DevicePath maps, data, radars;                   // an installation keeps data with its tracks
    TStorageElementDruvel_Pocket* device = nullptr;  // null: an installation. The device list owns it

    long long free = 0, required = 0;  // KB, on the disk where room is scarcest
    bool hasRoom = true;
    DString message;  // why it hasn't got a product
};

}  // namespace downloader
