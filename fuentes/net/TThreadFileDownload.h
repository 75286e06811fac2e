#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"
#include "net/TDownloadData.h"

// Runs on the download thread: who touches windows or the document hands over to the main one, without
// waiting.
using TFuncDownloaded = void (*)(void* owner, TDownloadData& record, DString& error, bool done);

struct TDownloadDataThread {
    TDownloadData record;
    TFuncDownloaded callback = nullptr;
    void* owner = nullptr;
    bool onlyIfMissing = false;
};

// The one queue of downloads in the background, the oldest first. Any thread may add and cancel.
//
// A file arrives as NAME.temp, and takes its name when it is whole. A reply text that begins with "ERROR=" is
// a failure, with the rest as its reason.
class TThreadFileDownload : public TThreadZKV {
public:
    static TThreadFileDownload* GetInst();  // never null
    static void DeleteGlobals();            // drops all requests, and takes none any more

    // Without `file` the reply is kept as text. `tag` only travels with the record. The option
    // "ignoreIfFileExists" (several are joined by ",") drops the request, uncalled, when the file is there.
    void DownLoadFile(const TStringNomFitx& file, const DString& url, const DString& tag,
                      TFuncDownloaded callback, void* owner, const DString* options = nullptr);

    // Drops the owner's requests and stops the one under way. When it returns, no callback of theirs runs, or
    // will; from within a callback it doesn't wait.
    void Cancel(void* owner);
    void Cancel();  // the same for everybody

    void GetStringState(DString& text);  // appends, for the log

private:
    TThreadFileDownload() : TThreadZKV("TThreadFileDownload") {}
    ~TThreadFileDownload() override { End(); }

    void Run() override;
    bool GetNextItem(TDownloadDataThread& item);  // waits for one; false at the end
    void Serve(TDownloadDataThread& item);
    bool Download(TDownloadData& record, DString& error);
    void CancelWhere(const std::function<bool(void* owner)>& matches);
    void End();

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<TDownloadDataThread> queue_;
    TMonitorProc monitor_;
    std::thread::id thread_;
    void* currentOwner_ = nullptr;
    unsigned long taken_ = 0;  // requests so far
    bool started_ = false, ending_ = false, downloading_ = false, callingBack_ = false;
};
