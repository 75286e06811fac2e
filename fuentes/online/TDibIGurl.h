#pragma once
#include <mutex>

#include "base/System.h"
#include "drawing/imagefiles/TDibIGformat.h"

struct TDownloadData;

// A picture that fills itself from a web address, in the background. It keeps its old image until the new one
// has come and its user calls Refresh. One thread uses it.
class TDibIGurl : public TDibIGformat {
public:
    ~TDibIGurl() override;

    // Called on the download thread when a file has come; with an error text when it is no picture.
    TFuncEvent notification;

    void StartLoad(const DString& url, const char* name = nullptr);  // `name`: of its temporary file
    bool Refresh();                                                  // true: it shows a new image

private:
    static void FuncEndDownload(void* picture, TDownloadData& request, DString& error, bool done);
    void EndDownload(const TStringNomFitx& file);
    void CancelLoad();

    bool started_ = false;
    std::mutex mutex_;
    std::unique_ptr<TDibIGformat> pending_;
};
