// Starts a stand-in device, and prints the path of its port, for VARNOGPS_PORTS.
#include <unistd.h>

#include <cstdio>

#include "devices/standins/StandIn.h"

namespace {

// Never returns, so the device lives until the process is ended.
template <class Device>
[[noreturn]] void Run(Device device) {
    const StandIn<Device> standIn(std::move(device));
    std::puts(standIn.Path().c_str());
    // Output to a pipe is buffered, and without this the path would stay in the buffer, as the
    // program never gets to its normal end.
    std::fflush(stdout);
    for (;;) pause();
}

}  // namespace

int main(int count, char** arguments) {
    const std::string kind = count > 1 ? arguments[1] : "";
    const int baud = count > 2 ? std::atoi(arguments[2]) : 4800;
    // One simulated second is sent about every 250 ms. The speed argument counts only for these
    // two kinds.
    if (kind == "nmea") Run(Talker{baud, NmeaSecond, 250});
    if (kind == "sirf") Run(Talker{baud, SirfSecond, 250});
    if (kind == "garmin")
        Run(Garmin{{"L001", "A100", "D108", "A201", "D202", "D210", "A301", "D310", "D301", "A800", "D800"}});
    if (kind == "old-garmin") Run(Garmin());
    if (kind == "magellan") Run(Magellan());
    if (kind == "mlr") Run(Mlr());
    if (kind == "compeo") Run(Compeo());
    if (kind == "aircotec") Run(Aircotec());
    // `Run` doesn't return, so only an unknown or absent kind gets here.
    std::puts(
        "usage: stand_in_gps nmea [BAUD] | sirf [BAUD] | garmin | old-garmin | magellan | mlr | compeo | "
        "aircotec");
    return 2;
}
