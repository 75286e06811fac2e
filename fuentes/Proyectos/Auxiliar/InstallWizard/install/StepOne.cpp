#include "install/BuildRecord.h"

const downloader::BuildRecord downloader::kBuild = {1, "VarnoGPSDownloader",
                                                    "varnoinstallwizard:", "VarnoGPSDownloader.pkg"};
