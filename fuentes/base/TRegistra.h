#pragma once
#include <cstdio>

#include "base/DString.h"
#include "base/TStringNomFitx.h"

// A log file: each call writes one line, from any thread.
//
// A bare name lies in the folder of the program's own files; until that folder is set, nothing is written.
// A file that has grown beyond some 500 KB is renamed to ".OLD", and a new one begins. Never log a
// password, a key or a user's position.
class TRegistra {
public:
    TRegistra(const TStringNomFitx& file, bool = false, bool = false, bool = false, bool = false)
        : file_(file) {}
    ~TRegistra();
    TRegistra(const TRegistra&) = delete;
    TRegistra& operator=(const TRegistra&) = delete;

    void operator()(const char* t, bool withTime = false) { Reg(t, withTime); }
    void Reg(const char* t, bool withTime = false);  // withTime: the local time in front
    TRegistra& operator<<(const char* t) {
        Reg(t);
        return *this;
    }

private:
    bool Abre();

    TStringNomFitx file_;
    std::FILE* open_ = nullptr;
    long length_ = 0;
};

class TRegistraGPS : public TRegistra {
public:
    using TRegistra::TRegistra;
    // Errors of devices and servers: not the same one twice running, and no more than 19 in a run.
    void ErrorComm(const char* message, const char* detail);

private:
    DString last_;
    int errors_ = 0;
};

extern TRegistraGPS RegistraGPS;  // the program's log, "varnogps.log"

void RegistraComun(const char* t, bool withTime = false);  // one line to it
