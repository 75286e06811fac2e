#pragma once
#include "base/DString.h"

namespace downloader {

// What tells the two programs apart; all other code is common. Each program links its own `kBuild`.
//
// The first keeps both programs new and then starts the second, which installs the account's products.
struct BuildRecord {
    int step;                                   // 1 or 2
    const char* Varno_GPS_InstallWizard_App;    // the name of its file and of its folder
    const char* scheme;                         // of the address that starts it, with its ":"
    const char* Varno_GPS_InstallWizard_Setup;  // the package that renews it
};
extern const BuildRecord kBuild;

inline constexpr char Varno_GPS_InstallWizard_Title[] = "VarnoGPSDownloader";  // of both windows
// both programs keep their log and settings there
inline constexpr char kCommonFolder[] = "VarnoGPSDownloader";

// Packages are named so, the first one with its version behind it.
inline constexpr char Varno_GPS_InstallWizard_Setup_step2[] = "VarnoGPSDownloader_step2.pkg";
inline constexpr char Varno_GPS_InstallWizard_Setup_step1[] = "VarnoGPSDownloader_step1_";
inline constexpr char Varno_GPS_pkg[] = ".pkg";

inline constexpr int kProgramVersion = 113;  // of both programs; 113 is shown as "v1.13"

// What the service is told. The first program says what the second one is, as the shared settings have it.
// Set before any request.
inline DString varnogpsdownloader_version;

}  // namespace downloader
