/*
 * Makes the errors of device work. Constructing one with a message logs it, and the helpers below
 * either return such an error or throw it.
 */
#include "formats/sentences/TErrorPr.h"

#include "base/TRegistra.h"
#include "files/translations/TIdiomaDef.h"

TErrorPr::TErrorPr(bool isSerious, const char* text, const char* details, const char* extra)
    : message(text), detail(details), serious(isSerious) {
    if (extra && detail.strlen()) detail << " " << extra;
    // An exception from the log must not take the place of the error being made; the mark in the
    // message tells that logging failed.
    try {
        RegistraGPS.ErrorComm(message, detail);
    } catch (...) {
        message << "(...)";
    }
}

TErrorPrNoResponde::TErrorPrNoResponde(const char* details)
    : TErrorPr(true, PtrIdiomaDef->Comunicaciones[1],  // "The device does not answer"
               details ? details : "No contesta - TErrorPrNoResponde") {
    no_response = true;
}

void throw_TErrorPr(bool serious, const char* message, const char* detail, const char* extra) {
    throw TErrorPr(serious, message, detail, extra);
}

// Throws a plain TErrorPr even when given a TErrorPrNoResponde; no_response survives, as it is a
// field of the base.
void throw_TErrorPr(const TErrorPr& error) { throw error; }

TErrorPr CancelledError() { return {false, PtrIdiomaDef->Comunicaciones[8], ""}; }  // "Operation cancelled"

TErrorPr UnsupportedError() { return {false, kUnsupportedMessage, ""}; }

TErrorPr WrongAnswerError(const char* detail, const char* extra) {
    return {true, PtrIdiomaDef->Comunicaciones[1], detail, extra};  // "The device does not answer"
}
