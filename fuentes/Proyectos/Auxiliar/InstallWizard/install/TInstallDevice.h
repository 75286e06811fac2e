#pragma once
#include "base/TStringNomFitx.h"

class TStorageElementDruvel_Pocket;
class TStorageElementDruvel_VarnoGPS_PC;

namespace downloader {

// A place where the products are to go: a device, a phone, or an installation of the main program. The
// elements belong to the device list.
struct TInstallDevice {
    DString name;                                    // as it is listed
    DString id;                                      // "NA": unusable
    TStringNomFitx maps, data, radars;               // lists joined by "," or ";", of which the first counts
    TStringNomFitx tracks;                           // of an installation, where it also takes data files
    TStorageElementDruvel_Pocket* device = nullptr;  // one of the two
    TStorageElementDruvel_VarnoGPS_PC* installation = nullptr;

    long long free = 0, required = 0;  // KB
    bool hasRoom = true;
    bool installed = false;  // all that it was to get
    DString message;         // why not
};

}  // namespace downloader
