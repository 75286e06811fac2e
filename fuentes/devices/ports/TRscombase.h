#pragma once
#include <termios.h>

#include <string>

#include "base/DString.h"

// What a port throws.
struct TXErrorRScom {
    enum Type { AlreadyOpen, CannotOpen, System, Reception, Closed, Transmission };
    int type = CannotOpen;
    DString text = {};
    int lastError = 0;

    void GetString(DString& description) const;
};

// A serial port as a raw line of 8 bits, the base of the devices' ports. Speeds are bits a second, times
// milliseconds. `raise`: a failure is thrown, not answered. One thread at a time.
class TRscombase {
public:
    TRscombase() = default;
    TRscombase(const TRscombase&) = delete;
    TRscombase& operator=(const TRscombase&) = delete;
    virtual ~TRscombase() { Cierra(); }

    bool Init(int port, unsigned long baud, bool raise);  // throws when it is open already
    void Cierra();
    void Reabre();                 // closes it for some seconds
    bool SetParametros(int baud);  // false: the system has no such speed
    void SetTimeOutCaracteres(int ms) { characterTimeOut = ms; }
    void Vacia_Buffers();  // drops what waits, in both directions

    // These throw when the port is closed. A negative length: a text; a negative count: `defaultCount`.
    bool transmit(const char* bytes, int length = -1, bool raise = true);
    // Waits that long for the first byte, and as long again for the rest. Answers how many came; `text` holds
    // them, zeros too.
    int recibe(long timeOut, DString& text, int count = -1);
    int transrec(const char* command, DString& reply, long timeOut, int length = -1, int count = -1);

    void Verifica_Conectado() const;
    void Verifica_Desconectado() const;

    DString pendingInput;  // for protocols that read lines: what they haven't used yet
    int pendingLength = 0;
    int defaultCount = 25500;
    int characterTimeOut = 40;

protected:
    virtual void SetBuffers() {}
    virtual void Arregla_tx(std::string& out, const char* bytes, int length);  // may frame or escape them

    int port_ = 0;
    unsigned long baud_ = 0;

private:
    bool Create_File(int port);

    int device_ = -1;
    termios settings_{};
};

bool Puerto_Disponible(int port);  // it can be opened
