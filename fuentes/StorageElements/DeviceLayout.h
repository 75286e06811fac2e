#pragma once
#include "StorageElements/DeviceFiles.h"

// What a unit is, and where its program and its data lie, in its own memory and on its cards. A plain value,
// read on any thread.
struct DeviceLayout {
    DeviceIdentity identity;
    std::string name;     // of the model: "Druvel_Tolvane"
    DevicePath settings;  // "gps.ini"; of an Android device or a lone card, the identity file
    DevicePath prg_dir;
    DevicePath deviceRoot, sd_dir;  // of its data, in its own memory and on its card
    DevicePaths data, maps;
    DevicePath cameras;
    std::string updateProgram, updateSource;  // from "update.xml"
    bool cardOnly = false;
    bool damaged = false;  // its program is missing, or an update has been broken off

    // False: it doesn't say who it is. Software that is too old to tell its memory has no folders.
    bool Read(const DevicePath& settingsFile);
    bool ReadLoneCard(const DevicePath& identityFile);
    bool Requires_SD_extra() const;
    void AttachCard(const DevicePath& identityFile, const DeviceIdentity& card);
    void Manage_Update_Xml();

    DevicePaths LeePaths_GPS_INI(const char* key) const;            // as the device sees them
    DevicePath Get_Device_Path(const std::string& onDevice) const;  // "": not on this unit
    DevicePath ProgramFolder() const;                               // which an update replaces
    DevicePaths UserFolders() const;                                // data, maps and speed cameras
    bool Is(std::string_view model) const { return name == "Druvel_" + std::string(model); }
    bool operator==(const DeviceLayout&) const = default;

private:
    bool FindProgram();
    DevicePath DataRoot() const;
    void InitFolders(const DevicePath& root);
    void FoldersOfSettings(const DevicePath& root);
};
