#pragma once
#include <functional>
#include <mutex>
#include <vector>

// Reports a numbered warning, from any thread: it is logged, then shown by the window that has registered.
// `type` 1 is an error, 0 a notice; 3 and 4 are the same two, but held back when the previous warning had the
// same number and came less than 10 seconds before.
void Warning_VarnoGPS(int code, const char* text, int type);

// Who gets the warnings. The two lists live as long as the program.
struct TCallbackWarningsVarnoGPS {
    // the window's receiver; set it before threads start
    std::function<void(int code, const char* text, int type)> Func;

    void Ignora(int code);  // no longer shown, still logged
    void Debuga(int code);  // stops the debugger there and is always shown; a second call takes it back
    bool IsIgnored(int code) const;
    bool InDebug(int code) const;

private:
    mutable std::mutex lock_;
    std::vector<int> ignored_, debug_;
};
extern TCallbackWarningsVarnoGPS CallbackWarningsVarnoGPS;
