#pragma once
#include <memory>

#include "install/TDatosProcLentosD.h"
#include "install/TManagerComm.h"
#include "install/TargetSearch.h"

namespace downloader {

// What the window works with: the account, the devices that the user can tick, and the job that runs.
//
// One job runs at a time, and until it has ended the main thread only reads its progress. The calls marked
// "worker" are what jobs are made of.
class TManagerUtils {
public:
    explicit TManagerUtils(TManagerComm& client) : client_(client) {}
    ~TManagerUtils();  // cancels the job

    // ---- The account
    DString session, token;
    DString language = "en";
    TUserInfo user;
    std::vector<TProduct> products;

    void SetIdioma(const DString& code);                      // one that isn't known means English
    bool GetProducts(DString& error, TMonitorProc* monitor);  // worker
    bool IsAnyInstalled() const;

    // ---- The devices, in the order of the list
    enum class Memory { Own = 1, Card = 2 };
    struct DeviceRow {
        DString name;
        TStorageElementBase* element;
        bool selected = false;
        Memory memory = Memory::Own;  // where a device with a card gets its maps
    };
    TargetSearch search;
    std::vector<DeviceRow> devices;

    void GetDevices();  // after search.TakeOver(); what is still in its place stays ticked
    int GetSelectedDevices() const;
    DeviceRow* DeviceToAsk();  // the first ticked one whose memory the user has to choose; null: none

    // ---- The targets
    std::vector<TInstallDevice> targets;
    // Worker. Makes them of the ticked devices, and looks what they have. `optionalKb`: how much the files
    // take that the user may decline. False: one can't be used, with the reason.
    bool GetDevicesToInstall(long long& optionalKb, DString& error, TMonitorProc* monitor);
    // Worker. All products on all targets; the error text has a line for each failure.
    bool DoInstallProducts(DString& error, TMonitorProc* monitor);

    // ---- Updating itself
    TUpdateOffer update;
    bool Version_Check(DString& error, TMonitorProc* monitor);  // worker; true: `update` is newer
    bool IsNewVersion() const { return update.version.strlen() > 0; }

    // ---- The job. Its end shows in job->monitor->Terminado; then job->task has result and error text.
    std::unique_ptr<TDatosProcLentosD> job;
    void StartSlowProcess(Job what);  // cancels the one before, and waits for it
    void MonitorCancel();

private:
    void CheckInstallationSize();

    TManagerComm& client_;
};

}  // namespace downloader
