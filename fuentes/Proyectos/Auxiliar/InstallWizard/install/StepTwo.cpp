#include "install/BuildRecord.h"

const downloader::BuildRecord downloader::kBuild = {
    2, "VarnoGPSDownloader2", "varnoinstallwizard2:", downloader::Varno_GPS_InstallWizard_Setup_step2};
