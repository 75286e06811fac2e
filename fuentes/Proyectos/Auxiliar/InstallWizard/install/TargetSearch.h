#pragma once
#include <memory>

#include "StorageElements/TListStorageElements.h"
#include "StorageElements/VolumeScan.h"

namespace downloader {

// Finds where products can go: installations of the main program, mounted devices and a phone.
//
//     search.Prepare(phone);               // main thread
//     search.Run(error, monitor);          // worker
//     search.TakeOver();                   // main thread again: now the list has them
class TargetSearch {
public:
    struct Phone {
        DString address, password;
    };

    TargetSearch();
    ~TargetSearch();

    void Prepare(const Phone* phone);                 // null: none is asked for
    bool Run(DString& error, TMonitorProc* monitor);  // false: the phone doesn't answer; all else counts
    void TakeOver();

    TListStorageElements& Devices() { return *devices_; }

private:
    std::unique_ptr<TElementoGPS> root_;
    std::unique_ptr<TListStorageElements> devices_;
    std::unique_ptr<TStorageElementDruvel_byIP> phone_;
    Phone access_;
    bool phoneAnswers_ = false;
    VolumeScan scan_;
};

}  // namespace downloader
