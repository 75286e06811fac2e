/*
 * Loads a picture from the web without holding up its user. StartLoad queues the download,
 * EndDownload reads the file on the download thread into pending_, and Refresh later swaps it in
 * on the user's thread, with the mutex guarding the handover.
 */
#include "online/TDibIGurl.h"

#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "net/TThreadFileDownload.h"
#include "net/http/HttpTransfer.h"

namespace {
constexpr int kWarningNoDownload = 53001, kWarningNoPicture = 53004;
}

// The download holds a bare pointer to this object, so it is cancelled before the members go.
TDibIGurl::~TDibIGurl() { CancelLoad(); }

void TDibIGurl::CancelLoad() {
    if (started_) TThreadFileDownload::GetInst()->Cancel(this);
    pending_.reset();
}

void TDibIGurl::StartLoad(const DString& url, const char* name) {
    if (!IsWebAddress(url.View())) return;
    CancelLoad();
    started_ = true;
    // Without a name the address gives it, up to the query: "a.png?x=1" counts as "a.png".
    TStringNomFitx file = PlainFileName(name && *name ? name : url.View().substr(0, url.View().find('?')));
    file.Set_Path_Temp();
    TThreadFileDownload::GetInst()->DownLoadFile(file, url, {}, FuncEndDownload, this);
}

void TDibIGurl::FuncEndDownload(void* picture, TDownloadData& request, DString& error, bool done) {
    if (done)
        static_cast<TDibIGurl*>(picture)->EndDownload(request.file);
    else
        Warning_VarnoGPS(kWarningNoDownload, DString(error) << " " << request.url, 1);
}

void TDibIGurl::EndDownload(const TStringNomFitx& file) {
    auto image = std::make_unique<TDibIGformat>();
    DString error;
    if (image->Lee(file, error, nullptr, "/nocache")) {
        const std::lock_guard lock(mutex_);
        pending_ = std::move(image);
    } else {
        Warning_VarnoGPS(kWarningNoPicture, error, 1);
    }
    // Runs after the lock is released, so the receiver may call Refresh from here without a
    // deadlock.
    notification.DoFunc(this, error);
}

bool TDibIGurl::Refresh() {
    const std::lock_guard lock(mutex_);
    if (!pending_) return false;
    Swap(*pending_);
    pending_.reset();
    return true;
}
