#pragma once

#include "base/DString.h"

// What went wrong with a device: filled in before an operation answers false, or thrown by a transfer.
// One that is made with a message is logged at once.
class TErrorPr {
public:
    DString message;           // for the user
    DString detail;            // technical: the bytes received, the port's error
    bool serious = false;      // the line failed, and who connects or polls tries again; any other is final
    bool no_response = false;  // the device didn't answer at all

    TErrorPr() = default;
    TErrorPr(bool serious, const char* message, const char* detail, const char* extra = nullptr);

    bool Fail(const TErrorPr& reason) {  // `return error.Fail(...)`
        *this = reason;
        return false;
    }
};

class TErrorPrNoResponde : public TErrorPr {
public:
    explicit TErrorPrNoResponde(const char* detail = nullptr);
};

[[noreturn]] void throw_TErrorPr(bool serious, const char* message, const char* detail,
                                 const char* extra = nullptr);
[[noreturn]] void throw_TErrorPr(const TErrorPr& error);

TErrorPr CancelledError();
TErrorPr UnsupportedError();  // the protocol doesn't do that
inline constexpr const char* kUnsupportedMessage = "NOP";
TErrorPr WrongAnswerError(const char* detail, const char* extra = nullptr);  // serious
