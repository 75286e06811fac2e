/*
 * Finds the serial ports by reading /dev, unless the environment names them. A port's number is
 * its place in the list as it stands at that moment, since SerialDeviceName gathers it anew, so
 * plugging a device in can shift the numbers.
 */
#include "base/SerialDevices.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// The kernel makes nodes for built-in ports that aren't there; their type is 0.
bool HasHardware(const std::string& name) {
    // Stays 0 if the file can't be opened.
    int type = 0;
    std::ifstream("/sys/class/tty/" + name + "/type") >> type;
    return type != 0;
}

// In the order of their numbers.
std::vector<std::string> NodesNamed(std::string_view prefix) {
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator node("/dev", error), end; !error && node != end; node.increment(error)) {
        std::string name = node->path().filename();
        // Only digits may follow the prefix: ttyS0 passes, ttySAC0 doesn't.
        if (name.starts_with(prefix) && name.find_first_not_of("0123456789", prefix.size()) == name.npos)
            names.push_back(std::move(name));
    }
    // Shorter names first, so ttyUSB2 comes before ttyUSB10.
    std::ranges::sort(names, {}, [](const std::string& name) { return std::pair(name.size(), name); });
    return names;
}

}  // namespace

bool IsBuiltInPort(const std::string& path) { return path.starts_with("/dev/ttyS"); }

std::string SerialDeviceName(int number) {
    const std::vector<std::string> paths = SerialDevices();
    // With two ports, number 4 gives "COM5".
    return number >= 0 && size_t(number) < paths.size() ? paths[size_t(number)]
                                                        : "COM" + std::to_string(number + 1);
}

std::vector<std::string> SerialDevices() {
    std::vector<std::string> paths;
    // Set but empty, it gives no ports at all.
    if (const char* given = std::getenv("VARNOGPS_PORTS")) {
        std::istringstream list(given);
        for (std::string path; std::getline(list, path, ':');)
            if (!path.empty()) paths.push_back(path);
        return paths;
    }
    // This order sets the numbers: built-in ports come last.
    for (const std::string_view prefix : {"ttyUSB", "ttyACM", "rfcomm", "ttyS"})
        for (const std::string& name : NodesNamed(prefix))
            if (prefix != "ttyS" || HasHardware(name)) paths.push_back("/dev/" + name);
    return paths;
}
