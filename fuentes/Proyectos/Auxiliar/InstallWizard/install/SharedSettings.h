#pragma once
#include "base/DString.h"

namespace downloader {

// The settings of both programs: "VarnoGPSDownloader-CustomInfo.plist" in the folder of the first one. Any
// thread may ask; the main one writes.
namespace keys {
inline constexpr char SERVIDOR_WWW_COM[] = "SERVIDOR_WWW_COM";  // the installation service's host
inline constexpr char appkey[] = "appkey";                      // enciphers what is said to it
inline constexpr char kSupportAddress[] = "SupportAddress";
inline constexpr char kHelpPage[] = "HelpPage";
inline constexpr char kDownloadsPage[] = "DownloadsPage";
inline constexpr char kVersion[] = "Version";             // of the second program that ran last
inline constexpr char kVersionStep1[] = "Version_Step1";  // of the first one's last package
inline constexpr char kPhoneAddress[] = "IP";
inline constexpr char kPhonePassword[] = "Password";  // lies there enciphered
}  // namespace keys

// Makes the file. Transfers then go through the main program's proxy, and name the key of a host that leads
// nowhere.
void InitSharedSettings();
DString SharedValue(const char* key);  // what a missing key means, when it has a default
bool SetSharedValue(const char* key, const DString& value);

bool HasNightColours();  // the main program has them on

}  // namespace downloader
