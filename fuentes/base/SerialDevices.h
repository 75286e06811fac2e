#pragma once
#include <string>
#include <vector>

// The paths of the system's serial devices, as they are now: USB adapters, then Bluetooth links, then the
// built-in ports that have hardware. The environment's VARNOGPS_PORTS (paths joined by ":") replaces them.
std::vector<std::string> SerialDevices();
bool IsBuiltInPort(const std::string& path);  // there without a device, too
std::string SerialDeviceName(int number);     // its path; "COM1" for number 0 while that isn't there
