#pragma once
#include "base/DString.h"
#include "base/TStringNomFitx.h"

// One web request and its reply; TInternetZKV::FuncDownloadData carries it out.
struct TDownloadData {
    DString url;
    DString reply;        // also after a status of 400 or above; empty when it went into `file`
    DString form;         // "a=1&b=2": what is posted. In the queue: the caller's tag, which isn't sent
    DString fileField;    // the name under which `file` is uploaded
    DString mimeType;     // of a downloaded file
    TStringNomFitx file;  // the target of a download, the source of an upload; may be empty
    bool get = true;      // false: a POST or an upload
    int status = 0;       // of the server's reply; 0: none came
};
