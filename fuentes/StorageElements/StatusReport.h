#pragma once
#include "StorageElements/DeviceLayout.h"

// A zip file for the maker's support: logs, settings without their secrets, and a listing of the folders.

// Of a device; without one, of this program. The archive, or "" after a failure; the user is told either way.
TStringNomFitx Create_Status_Report(const DeviceLayout* device);

std::string WithoutSecrets(std::string_view settings);
std::string Create_Device_DataTree_Log(const DevicePaths& folders);  // as "ls -lnAR" writes it
