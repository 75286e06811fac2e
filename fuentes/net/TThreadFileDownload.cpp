#include "net/TThreadFileDownload.h"

#include "base/TRegistra.h"
#include "files/folders/TFitxUtils.h"
#include "net/TInternetZKV.h"

TThreadFileDownload* TThreadFileDownload::GetInst() {
    // stays for owners that cancel at the program's very end
    static auto* instance = new TThreadFileDownload;
    return instance;
}

void TThreadFileDownload::DeleteGlobals() { GetInst()->End(); }

void TThreadFileDownload::End() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    Cancel();
    changed_.notify_all();
    WaitForEnd();
}

void TThreadFileDownload::DownLoadFile(const TStringNomFitx& file, const DString& url, const DString& tag,
                                       TFuncDownloaded callback, void* owner, const DString* options) {
    TDownloadDataThread item{
        {}, callback, owner, options && options->strstrpos("ignoreIfFileExists", 0, true) >= 0};
    item.record.url = url;
    item.record.form = tag;
    item.record.file = file;
    const std::lock_guard lock(mutex_);
    if (ending_) return;
    queue_.push_back(std::move(item));
    if (!started_) started_ = Start();
    changed_.notify_all();
}

void TThreadFileDownload::Cancel(void* owner) {
    CancelWhere([owner](void* other) { return other == owner; });
}

void TThreadFileDownload::Cancel() {
    CancelWhere([](void*) { return true; });
}

void TThreadFileDownload::CancelWhere(const std::function<bool(void*)>& matches) {
    std::unique_lock lock(mutex_);
    for (bool waited = true; std::exchange(waited, false);) {  // a callback may queue more
        std::erase_if(queue_, [&](const TDownloadDataThread& item) { return matches(item.owner); });
        if (!downloading_ || !matches(currentOwner_)) return;
        monitor_.Cancelar();
        if (!callingBack_ || thread_ == std::this_thread::get_id()) return;
        changed_.wait(lock, [&, number = taken_] { return !callingBack_ || taken_ != number; });
        waited = true;
    }
}

void TThreadFileDownload::GetStringState(DString& text) {
    const std::lock_guard lock(mutex_);
    if (!started_) text << " NoIniciado ";
    if (ending_) text << " Acabar ";
    if (ending_ && !downloading_) text << " Acabado ";
    if (downloading_) text << " Descargando ";
}

bool TThreadFileDownload::GetNextItem(TDownloadDataThread& item) {
    std::unique_lock lock(mutex_);
    thread_ = std::this_thread::get_id();
    downloading_ = callingBack_ = false;
    changed_.notify_all();
    changed_.wait(lock, [this] { return ending_ || !queue_.empty(); });
    if (ending_) return false;
    item = std::move(queue_.front());
    queue_.pop_front();
    monitor_.Reset();
    currentOwner_ = item.owner;
    downloading_ = true;
    taken_++;
    return true;
}

void TThreadFileDownload::Run() {
    for (TDownloadDataThread item; GetNextItem(item);) {
        try {
            Serve(item);
        } catch (...) {
            RegistraComun("TThreadFileDownload: exception in a callback", true);
        }
    }
}

void TThreadFileDownload::Serve(TDownloadDataThread& item) {
    TDownloadData& record = item.record;
    if (item.onlyIfMissing && record.file.strlen() && TFitxUtils::Verifica_Existencia_Archivo(record.file))
        return;
    DString error;
    const bool done = Download(record, error);
    {
        const std::lock_guard lock(mutex_);
        callingBack_ = item.callback && !monitor_.HayStop();
        if (!callingBack_) return;
    }
    item.callback(item.owner, record, error, done);
}

bool TThreadFileDownload::Download(TDownloadData& record, DString& error) {
    constexpr std::string_view kRefusal = "ERROR=";
    const TStringNomFitx target = record.file;
    if (target.strlen()) record.file.Texto() << ".temp";
    bool done = false;
    try {
        done = TInternetZKV::FuncDownloadData(&record, error, &monitor_);
    } catch (const std::exception& e) {
        error = e.what();
    }
    if (done && record.reply.View().starts_with(kRefusal)) {
        error = record.reply.SubString(kRefusal.size());
        done = false;
    }
    if (!target.strlen()) return done;
    if (done && !TFitxUtils::Move_File(record.file, target)) {
        error << "Error saving local file " << target;
        done = false;
    }
    TFitxUtils::Delete_File(record.file);
    record.file = target;
    return done;
}
