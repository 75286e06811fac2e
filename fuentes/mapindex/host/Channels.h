#pragma once
#include "base/DString.h"
#include "base/ErrorTexts.h"
#include "plugins/Include_DLL_PlugInMapas.h"

class TMonitorProc;

// The host's ends of the channels to a plug-in, and the guard around a call. Each lives for one call.

inline constexpr const char* kNoPlugInForExtension = "There is No plugIn for this extension";
inline constexpr const char* kNoPlugInForThis = "There is No plugIn for this...";

// Receives a text.
struct TStringPlugInPriv : TStringPlugIn {
    TStringPlugInPriv();
    TStringPlugInPriv(const TStringPlugInPriv&) = delete;

    DString text;
};

// Hands progress to a monitor, which may be null.
struct TMonitorProcessPlugInPriv2 : TMonitorProcessPlugIn2 {
    explicit TMonitorProcessPlugInPriv2(TMonitorProc* monitor);
};

// A plug-in's reason in the user's language, if it is one of those that stand in plugins/Reasons.h.
const char* InOwnWords(const DString& told);

// Runs `call(TStringPlugIn* err)`. When it fails `error` is the plug-in's text; when it throws, `thrown`.
template <class Call>
bool CallPlugIn(DString& error, const char* thrown, Call call) {
    TStringPlugInPriv reason;
    try {
        return call(&reason) || Fail(error, InOwnWords(reason.text));
    } catch (...) {
        return Fail(error, thrown);
    }
}
