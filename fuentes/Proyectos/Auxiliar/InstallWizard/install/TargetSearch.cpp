/*
 * Looks for volumes and a phone at the same time, and hands both to the list of devices in a
 * separate step. Run only fills scan_ and phoneAnswers_, so the list itself changes in Prepare and
 * TakeOver alone.
 */
#include "install/TargetSearch.h"

#include <future>
#include <thread>

#include "StorageElements/TStorageElementDruvel_byIP.h"
#include "base/TMonitorProc.h"

namespace downloader {

TargetSearch::TargetSearch() : root_(std::make_unique<TElementoGPS>(OBJ_Other, nullptr)) { Prepare(nullptr); }
TargetSearch::~TargetSearch() = default;

void TargetSearch::Prepare(const Phone* phone) {
    // The phone was built on the old list, so it goes first.
    phone_.reset();
    devices_ = std::make_unique<TListStorageElements>(root_.get(), nullptr);
    if (!phone) return;
    access_ = *phone;
    phone_ = std::make_unique<TStorageElementDruvel_byIP>(*devices_);
}

bool TargetSearch::Run(DString& error, TMonitorProc* monitor) {
    constexpr auto kCancelCheck = std::chrono::milliseconds(50);
    // A volume may take its time to answer, so a cancel leaves the search alone.
    std::packaged_task<VolumeScan()> task(VolumeScan::Run);
    std::future<VolumeScan> scan = task.get_future();
    // The future of a packaged_task doesn't wait when it is destroyed, so Run can return while
    // this thread goes on.
    std::thread(std::move(task)).detach();
    phoneAnswers_ = phone_ && phone_->InitDlg(access_.address, access_.password, error, monitor);
    while (scan.wait_for(kCancelCheck) != std::future_status::ready)
        if (TMonitorProc::HayStop(monitor)) return false;
    scan_ = scan.get();
    scan_.garminDisks.clear();  // they take no such maps
    return phoneAnswers_ || !phone_;
}

void TargetSearch::TakeOver() {
    devices_->Take(scan_);
    if (phoneAnswers_) devices_->Take(std::move(phone_));
    phone_.reset();
}

}  // namespace downloader
