/*
 * Logs a numbered warning, then passes it to the registered receiver unless its number is ignored
 * or it is a held back repetition. The lists of ignored and debugged numbers have their own lock,
 * and so does the memory of the last warning, so that threads can warn at the same time.
 */
#include "files/Warning_VarnoGPS.h"

#include <algorithm>
#include <chrono>

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/TThreadZKV.h"

// The priority has it constructed before global objects of ordinary priority, whose constructors
// may already warn.
__attribute__((init_priority(200))) TCallbackWarningsVarnoGPS CallbackWarningsVarnoGPS;

static bool Contains(const std::vector<int>& list, int n) {
    return std::find(list.begin(), list.end(), n) != list.end();
}

void TCallbackWarningsVarnoGPS::Ignora(int code) {
    const std::lock_guard guard(lock_);
    if (!Contains(ignored_, code)) ignored_.push_back(code);
}

void TCallbackWarningsVarnoGPS::Debuga(int code) {
    const std::lock_guard guard(lock_);
    if (std::erase(debug_, code) == 0) debug_.push_back(code);
}

bool TCallbackWarningsVarnoGPS::IsIgnored(int code) const {
    const std::lock_guard guard(lock_);
    return Contains(ignored_, code);
}

bool TCallbackWarningsVarnoGPS::InDebug(int code) const {
    const std::lock_guard guard(lock_);
    return Contains(debug_, code);
}

// Whether the previous warning had this number and came less than 10 seconds ago.
static bool IsRepeated(int code) {
    using namespace std::chrono;
    static std::mutex lock;
    static int last = 0;
    static steady_clock::time_point when;
    static bool hadOne = false;
    const std::lock_guard guard(lock);
    const auto now = steady_clock::now();
    const bool repeated = hadOne && code == last && now - when < 10s;
    // The time is renewed by repetitions too, so a warning that comes every 5 seconds stays a
    // repetition.
    last = code, when = now, hadOne = true;
    return repeated;
}

void Warning_VarnoGPS(int code, const char* text, int type) {
    DString line(TThreadZKV::InMainThreadNow() ? "" : "     th->");
    line << "Warning " << code << ": " << text;
    RegistraComun(line);

    // Called for every type, as it also records this warning as the last one.
    const bool repeated = IsRepeated(code);
    const bool inDebug = CallbackWarningsVarnoGPS.InDebug(code);
    if (inDebug) DebugBreak();
    if (type == 3 || type == 4) {
        if (repeated) return;
        // 3 becomes 0 and 4 becomes 1.
        type -= 3;
    }
    if (CallbackWarningsVarnoGPS.Func && (inDebug || !CallbackWarningsVarnoGPS.IsIgnored(code)))
        CallbackWarningsVarnoGPS.Func(code, text, type);
}
