#pragma once
#include <set>

#include "StorageElements/DeviceLayout.h"

// What is plugged in. A scan only reads, and looks at fixed names; it runs on any thread.

enum DetectionCode {
    DRIVE_Nothing = 0,
    DRIVE_Unit = 1,
    DRIVE_Card = 2,
    DRIVE_Garmin = 3,
    DRIVE_Magellan = 4,
    DRIVE_Lunaro = 5,
    DRIVE_Zelnav = 7,
    DRIVE_UnitWithAppData = 8,
};

// `file`: the settings or the identity that was found.
DetectionCode SmellDriveGPS(const DevicePath& root, DevicePath& file);

struct VolumeScan {
    std::set<std::string> volumes;
    std::vector<DeviceLayout> devices;  // with their cards; lone cards and damaged units too
    std::set<std::string> garminDisks;

    static VolumeScan Run();  // a volume that doesn't answer within seconds is left out
};

// The program's file for a lone card of that model; "": such a card isn't listed.
DevicePath UpdateDescriptionFor(const DeviceIdentity& card);
