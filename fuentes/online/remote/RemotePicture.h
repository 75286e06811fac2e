#pragma once
#include <atomic>
#include <memory>

#include "base/TStringNomFitx.h"

class TDibIGyMask;
class TElementoGPS;
struct TDownloadData;

// An icon or picture of a remote element, which comes in the background. The windows are told when it has.
// What it hands out lives as long as itself; when it goes, so does its download.
class RemotePicture {
public:
    RemotePicture();
    ~RemotePicture();

    // Once. With `cacheName` a copy is kept under that name, which shows at once the next time.
    void Fetch(TElementoGPS& owner, const DString& address, const DString& cacheName = {});
    TDibIGyMask* Get() const { return shown_; }  // null: not here

private:
    static void FuncEndDownloadImage(void* picture, TDownloadData& request, DString&, bool done);
    bool Show(const TStringNomFitx& file, std::unique_ptr<TDibIGyMask>& place);

    std::shared_ptr<TElementoGPS*> owner_;  // posted calls see by it whether this is still here
    TStringNomFitx cache_;
    std::unique_ptr<TDibIGyMask> cached_, fresh_;
    std::atomic<TDibIGyMask*> shown_ = nullptr;
};
