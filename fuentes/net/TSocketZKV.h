#pragma once
#include "base/DString.h"

class TMonitorProc;

// A TCP connection to a server. Calls block, for one thread at a time.
//
// Time-outs are milliseconds without progress; 0 or less waits for ever. Connecting takes at most 15 s.
// A cancel of the monitor ends any wait within 50 ms, as a time-out would.
class TSocketZKV {
public:
    TSocketZKV() = default;
    TSocketZKV(const TSocketZKV&) = delete;
    TSocketZKV& operator=(const TSocketZKV&) = delete;
    ~TSocketZKV() { Close(); }

    DString host;  // a name or an address
    int port = 0;
    const TMonitorProc* monitor = nullptr;

    bool Connect(DString& error);
    void Close();
    bool Connected() const { return socket_ >= 0; }
    bool PeerClosed() const { return peerClosed_; }  // tells a receive of nothing from a time-out
    DString PeerAddress() const;                     // in numbers

    bool Send(const char* bytes, int size, DString& error, int timeout);  // all of them

    // What has come, at most `count` bytes; `count` becomes their number: 0 after a time-out or the peer's
    // end.
    bool Recv(char* bytes, int& count, DString& error, int timeout);
    bool Recv(DString& text, int& count, DString& error, int timeout);
    // Appends to `text` until it ends with the terminator, or nothing more comes. Without one it is Recv.
    bool RecvE(DString& text, int& count, DString& error, int timeout, const char* terminator);
    // A whole reply: waits for its first bytes, and takes what follows them without a pause. False when none
    // came.
    bool RecibeTodo(DString& text, int& count, DString& error, int timeout);

private:
    bool WaitFor(short events, int timeout) const;

    int socket_ = -1;
    bool peerClosed_ = false;
};
