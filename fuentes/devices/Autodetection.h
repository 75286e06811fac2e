#pragma once
#include <optional>

class DString;
class TPuertoCom;
struct TEventoGPSMonitor;

// A receiver that tells its position unasked.
struct HeardReceiver {
    const char* protocol = "";
    int baud = 0;
};

// Listens on an open port, at one speed after the other, and leaves it at the receiver's. Nothing is sent. A
// port from which no byte comes for `ms` is given up at once. `first`: a speed to begin with.
std::optional<HeardReceiver> ListenForReceiver(TPuertoCom& port, TEventoGPSMonitor& monitor, int ms,
                                               int first = -1);

DString FoundText(const char* protocol, int port);  // for the user
