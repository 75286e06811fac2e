#pragma once
#include <set>

#include "StorageElements/DeviceLayout.h"
#include "StorageElements/TStorageElementBase.h"

// A handheld unit, a phone's storage or a lone card that is mounted as a volume.
class TStorageElementDruvel_Pocket : public TStorageElementBase {
public:
    TStorageElementDruvel_Pocket(TListStorageElements& list, const DeviceLayout& layout);

    const DeviceLayout& Layout() const { return layout_; }
    void SetLayout(const DeviceLayout& layout);  // what is still there stays open in the tree
    const DeviceIdentity& Identity() const override { return layout_.identity; }
    bool updatedNow = false;

    // ---- Copying to it (Destinations.cpp) ----
    bool GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) override;
    bool GetPathProgram(TTipoObjetoGPS kind, TStringNomFitx& folder) override;
    bool SelectDriveDevice(TTipoObjetoGPS kind) override;
    bool EsHardDrive() const override { return true; }
    // Only as a copy. Waypoints join the device's "Waypoints.wpt".
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    void Click_Command_Popup_Archivo_Update_Speedcams_Druvel();  // erases them
    bool Download_Remote_Radars();                               // the downloaded ones replace them

    // ---- Track logs (Synchronising.cpp): new files come to the computer, and none is ever replaced ----
    bool Check_Synchronize();  // the user has chosen this device
    // Of all its folders; or, with `plugged`, of those on its unit's volume and on these. Tells a failure.
    bool Synchronize_TrackLog(const std::set<std::string>* plugged = nullptr);
    DevicePath CopiesOfTrackLog() const;  // the computer's folder for them

    void Nom__Elemento(DString& text) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

protected:
    std::vector<Property> Properties() const override;
    int Icon() const override;

private:
    DevicePaths GetPathDestinoByObject(TTipoObjetoGPS kind) const;
    bool MergeWaypoints(const std::vector<TElementoGPS*>& waypoints, DString& error);
    bool CamerasHaveOwnFolder() const;

    DeviceLayout layout_;
    TMessageElemGPS notice_{this};
    std::string chosenVolume_;
};
