#pragma once
#include "StorageElements/TStorageElementDruvel_Pocket.h"

// The maker's app on a phone, reached by its FTP server. Its paths begin with "FTP1:", so there is one at a
// time.
class TStorageElementDruvel_byIP : public TStorageElementDruvel_Pocket {
public:
    explicit TStorageElementDruvel_byIP(TListStorageElements& list);
    ~TStorageElementDruvel_byIP() override;

    // Any thread, before it is in the list. The address may name another port than the app's usual one.
    bool InitDlg(const DString& address, const DString& password, DString& error, TMonitorProc* monitor);
    void Click_Command_Popup_Archivo_Download_Logs();
    static DevicePath TransformPath_iPhone(const std::string& onPhone);  // "": outside what it serves

    bool EsHardDrive() const override { return false; }
    bool SelectDriveDevice(TTipoObjetoGPS kind) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

private:
    class Session;

    std::vector<Property> Properties() const override;
    int Icon() const override;
    bool Connect(DString& error, TMonitorProc* monitor);
    bool ReadLayout(const DevicePath& start, DString& error);

    std::unique_ptr<Session> session_;
    DString address_;
    bool registered_ = false;
};
