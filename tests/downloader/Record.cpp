#include "install/BuildRecord.h"

// The tests are the second program.
const downloader::BuildRecord downloader::kBuild = {
    2, "VarnoGPSDownloader2", "varnoinstallwizard2:", downloader::Varno_GPS_InstallWizard_Setup_step2};
