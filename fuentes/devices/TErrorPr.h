#pragma once

#include "base/DString.h"

// What went wrong with a device: filled in before an operation answers false, or thrown by a transfer.
// One that is made with a message is logged at once.
class TErrorPr {
public:
    DString message;           // for the user
    DString detail;            // technical: the bytes received, the port's error
    bool serious = false;      // it ends the job; else the caller may try again
    bool no_response = false;  // the device didn't answer at all

    TErrorPr() = default;
    TErrorPr(bool serious, const char* message, const char* detail, const char* extra = nullptr);
};

class TErrorPrNoResponde : public TErrorPr {
public:
    explicit TErrorPrNoResponde(const char* detail = nullptr);
};

[[noreturn]] void throw_TErrorPr(bool serious, const char* message, const char* detail,
                                 const char* extra = nullptr);
[[noreturn]] void throw_TErrorPr(const TErrorPr& error);
