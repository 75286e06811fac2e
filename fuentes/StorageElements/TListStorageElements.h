#pragma once
#include <set>

#include "StorageElements/TStorageElementBase.h"

class TDatos_VarnoGPS;
class TStorageElementDruvel_byIP;
class TStorageElement_GPS_Serial;
struct DeviceLayout;
struct VolumeScan;

// What the devices ask of the window.
class StorageHost {
public:
    virtual void Post(std::function<void()> call, int delayMs) = 0;  // from any thread, to the main one
    // The number of the button, from 1; anything else: none.
    virtual int Choose(const char* text, const std::vector<const char*>& buttons) = 0;
    virtual void Forget(TElementoGPS& device) = 0;  // it is about to go, with all below it
    virtual void Changed(TElementoGPS& list) = 0;

protected:
    ~StorageHost() = default;
};

// The devices node of the data tree: the computer first, then all that is plugged in or connected.
//
// Volumes are looked at by a worker, and what it found is put in on the main thread, never while a job runs.
// A device that is still there stays the same element. Main thread only.
class TListStorageElements : public TElementoGPS {
public:
    // Without a document it is in the installations mode: it lists the computer's installations in place of
    // the running program, and a scan neither repairs nor synchronises.
    TListStorageElements(TElementoGPS* parent, TDatos_VarnoGPS* document);
    ~TListStorageElements() override;

    TDatos_VarnoGPS* const document;  // null in the installations mode
    const bool installations;
    StorageHost* host = nullptr;
    void SetHost(StorageHost* window);  // null before it goes

    // While one lives, no device comes or goes by itself.
    class Busy {
    public:
        explicit Busy(TListStorageElements& list) : list_(list) { list.busy_++; }
        ~Busy() { list_.busy_--; }

    private:
        TListStorageElements& list_;
    };

    void PostReScan();                                             // needs a host; nobody waits
    std::function<void()> onScanned;                               // called once, when such a scan is in
    void Scan_Th();                                                // at once
    void Take(const VolumeScan& scan);                             // what a worker has found
    void Take(std::unique_ptr<TStorageElementDruvel_byIP> phone);  // connected by a worker
    void ClearScan();                                              // of all their folders
    void Changed();

    // ---- Connections. Null: it has failed. ----
    TStorageElement_GPS_Serial* Click_Command_Comm_Connect_Serial_GPS(bool asksVersion = false);
    // With the address and the password of the settings, behind the wait window.
    TStorageElementDruvel_byIP* Click_Command_Comm_Connect_Druvel_byIP(DString& error);
    void Click_Command_Popup_Archivo_DisconectDevice(TElementoGPS& device);
    // an app that the discovery plug-in announces at the settings' address is connected
    bool discovers = false;
    void DoCallBackFromPlugIn_Bonjour(int kind, const DString& text);

    template <class Kind>
    Kind* First() const {
        for (const auto& device : devices_)
            if (auto* found = dynamic_cast<Kind*>(device.get())) return found;
        return nullptr;
    }
    void Get_Lista_Dispositivos(VectorP<TValCampo>& names);
    void GetCommandsSendToDevice(TVectorComandas& menu, TElementoGPS* sent);
    TStorageElementBase* Named(const char* parameter) const;  // of such a command; null: it has gone

    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    bool TieneHijos() const override { return true; }
    int Numero() const override { return int(devices_.size()); }
    TElementoGPS* ElemN(int i) override {
        return i >= 0 && i < Numero() ? devices_[size_t(i)].get() : nullptr;
    }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void Cambia_Datums_Todo(int from, int to) override;

private:
    struct Link;  // from workers to the host

    void Apply(const VolumeScan& scan);
    void TakeWhenIdle(std::shared_ptr<const VolumeScan> scan, int number);
    void PutIn(const DeviceLayout& layout, bool plugged, std::vector<TElementoGPS*>& present);
    void CheckDevices(const std::set<std::string>& plugged, bool first);
    void Manage_VarnoGPS_PC();
    void Remove(TElementoGPS& device);
    // The mounted unit that answered as the GPS of the settings; null: another device did.
    TStorageElement_GPS_Serial* DiskOf(const TStorageElement_GPS_Serial& receiver) const;
    void Beep(const char* sound) const;

    std::vector<std::unique_ptr<TStorageElementBase>> devices_;
    std::optional<std::set<std::string>> volumes_;  // of the last scan
    std::shared_ptr<Link> link_;
    int scans_ = 0, busy_ = 0;
};
