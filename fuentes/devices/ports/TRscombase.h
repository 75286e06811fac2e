#pragma once
#include <termios.h>

#include <string>
#include <string_view>

#include "base/DString.h"

// What a port throws.
struct TXErrorRScom {
    enum Type { AlreadyOpen, CannotOpen, System, Reception, Closed, Transmission, Lost };
    int type = CannotOpen;
    DString text = {};  // of a lost port: all there is to tell the user
    int lastError = 0;

    void GetString(DString& description) const;
};

// A serial port as a raw line of 8 bits, the base of the devices' ports. Speeds are bits a second, times
// milliseconds. `raise`: a failure is thrown, not answered. One thread at a time.
//
// What has come waits in a bounded buffer until it is consumed. No wait lasts longer than the line needs, and
// each ends within a twentieth of a second once the port is Interrupted.
class TRscombase {
public:
    static constexpr size_t kMostPending = 1 << 16;  // beyond that the oldest bytes go

    TRscombase() = default;
    TRscombase(const TRscombase&) = delete;
    TRscombase& operator=(const TRscombase&) = delete;
    virtual ~TRscombase() { Cierra(); }

    // For this object alone. Throws when it is open already.
    bool Init(int port, unsigned long baud, bool raise);
    void Cierra();                 // after what was sent has left
    void Reabre();                 // closes it for some seconds
    bool SetParametros(int baud);  // after the output has left; drops the input. False: no such speed
    void SetTimeOutCaracteres(int ms) { characterTimeOut = ms; }
    void Vacia_Buffers();  // drops what has come
    bool IsOpen() const { return device_ >= 0; }
    int Baud() const { return int(baud_); }

    // These throw when the port is closed. A negative length: a text; a negative count: `defaultCount`.
    bool transmit(const char* bytes, int length = -1, bool raise = true);
    // Waits that long for the first byte, and as long again for the rest. Answers how many came; `text` holds
    // them, zeros too.
    int recibe(long timeOut, DString& text, int count = -1);
    int transrec(const char* command, DString& reply, long timeOut, int length = -1, int count = -1);

    // The same for protocols. These also throw when the cable is pulled.
    void Send(std::string_view bytes) { transmit(bytes.data(), int(bytes.size())); }
    bool ReadMore(int timeOut);             // returns with the first bytes; false: none came
    bool Await(size_t count, int timeOut);  // until so many are pending; false after that long a silence
    std::string Take(size_t count, int timeOut);  // ... and consumes them, or the fewer that came
    std::string_view Pending() const { return std::string_view(input_).substr(consumed_); }
    void Consume(size_t count) { consumed_ += std::min(count, Pending().size()); }

    virtual void Pause(int ms) const;
    virtual bool Interrupted() const { return false; }

    void Verifica_Conectado() const;
    void Verifica_Desconectado() const;

    DString openFailure;    // the path and the reason, for the user
    bool refused = false;   // ... the port is there, but needs rights, or another program has it
    bool unlikely = false;  // ... nothing tells that a device is on it
    int defaultCount = 25500;
    int characterTimeOut = 40;

protected:
    virtual void SetBuffers() {}
    virtual void Arregla_tx(std::string& out, const char* bytes, int length);  // may frame or escape them

    int port_ = 0;
    unsigned long baud_ = 0;

private:
    bool Create_File(int port);
    void NoteOpenFailure(int reason);
    bool WaitFor(short events, int timeOut) const;
    TXErrorRScom LostPort() const;

    int device_ = -1;
    DString path_;
    termios settings_{};
    std::string input_;
    size_t consumed_ = 0;
};

bool Puerto_Disponible(int port);  // it can be opened
