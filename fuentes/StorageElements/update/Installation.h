#pragma once
#include "StorageElements/DeviceLayout.h"

class TMonitorProc;

// Puts unpacked software on a device. Killed at any step, the device keeps every file of its user.
//
// Where there is room, the old program is set aside as "NAME_old" until the new one is whole, and the user's
// folders within it only then move over. A mark "NAME_updating" beside them tells how far that had come. Any
// thread; nothing is asked.
class Installation {
public:
    DeviceLayout device;
    DevicePath package;  // the folder that it was unpacked into; used up
    DevicePath backups;  // the computer's folder for them
    long long packageKb = 0;
    int version = 0;  // of the package, times 100
    // nothing of the old program stays, and the user files are those of the last backup
    bool reinstall = false;
    bool unattended = false;      // in place, without backups
    bool keepOldProgram = false;  // as a copy on the computer
    DString notice;               // afterwards: what went wrong without harm

    bool Run(DString& error, TMonitorProc* monitor);
    bool Update_SD_Version(DString& error, TMonitorProc* monitor);  // onto a lone card

    static DevicePath OldProgram(const DevicePath& program) { return program + "_old"; }
    static bool IsBrokenOff(const DevicePath& program);
    static bool Recover(const DevicePath& program);  // finishes or takes back what was broken off

private:
    DevicePath Software() const;
    DevicePath BackupFolder() const;  // of this device and version
    bool BackUp(DevicePath& userFiles, DString& error, TMonitorProc* monitor) const;
    bool copy_user_files_monitor(const DevicePath& from, const DevicePath& to, DString& error,
                                 TMonitorProc* monitor) const;
    std::optional<DevicePaths> KeptFolders(const DevicePath& program) const;
    bool ManageBackupDoBackup(const DevicePath& program, const DevicePaths& kept) const;
    void EmptyProgram(const DevicePath& program, const DevicePaths& kept) const;
    bool ManageBackupCopyApp(const DevicePath& program, const DevicePath& userFiles, DString& error,
                             TMonitorProc* monitor) const;
    void ExtraInstallation() const;
    void ManageBackupCopyToPC(const DevicePath& old, TMonitorProc* monitor);
};
