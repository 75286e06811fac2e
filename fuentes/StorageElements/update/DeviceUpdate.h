#pragma once
#include "StorageElements/TStorageElementDruvel_Pocket.h"

// One attempt to update or repair a device's software, with the user: asks the maker's service, downloads and
// checks the package, and installs it (Installation.h). docs/services.md has the request. Main thread only.
class DeviceUpdate {
public:
    explicit DeviceUpdate(TStorageElementDruvel_Pocket& unit) : unit_(unit), device_(unit.Layout()) {}

    void Click_Command_Popup_Archivo_Update_Druvel();
    void Click_Command_Popup_Archivo_Repair_Druvel();
    void RepairUnattended();  // of a damaged unit, without more questions

private:
    bool PutBackBrokenUpdate();
    void Repair();
    void AskService();
    int Tipo_Programa() const;
    DString Request(double now) const;
    void EvWatchdogNewVersion(const DString& reply);
    void EvClickNotificacion(const DString& address);
    bool Download(const DString& address, const DevicePath& file);  // these two tell their failures
    void Install(const DevicePath& zip, const DevicePath& folder);
    DString Get_Message(bool installing, const char* format) const;

    TStorageElementDruvel_Pocket& unit_;
    DeviceLayout device_;
    bool forced_ = false, wholeSoftware_ = false, reinstall_ = false, calledRepair_ = false,
         unattended_ = false;
    bool secure_ = false;  // the service was asked over https
    long long bytes_ = 0;  // of the package; 0: not told
    int offered_ = 0;
};
