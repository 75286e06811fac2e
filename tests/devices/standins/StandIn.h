#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "support/PseudoTerminal.h"

// Devices on pseudo-terminals, which share no code with the program. They keep what they are sent and give it
// back, deliver bytes in odd pieces, and are only noise while the port has another speed than theirs.
// `stand_in_gps` starts one by hand.

// The device's end of the cable.
class Line {
public:
    void Send(const std::string& bytes);
    std::string Read(size_t count, int ms = 50);  // "" too while the speed is wrong
    std::string ReadLine();                       // without its end; "": none is whole yet
    bool AwaitSpeed();                            // until the port has the device's
    static void Rest(int ms);

    PseudoTerminal cable;
    int baud = 4800;

private:
    std::string partial_;
    unsigned pieces_ = 0;
};

// A device, whose `Step` is called again and again on a thread of its own.
template <class Device>
class StandIn {
public:
    explicit StandIn(Device device = {}) : device_(std::move(device)) {
        line_.baud = device_.baud;
        thread_ = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                while (looking_) Line::Rest(1);
                const std::lock_guard lock(mutex_);
                device_.Step(line_);
            }
        });
    }

    const std::string& Path() const { return line_.cable.Path(); }
    Device Now() {  // a copy, a moment later
        Line::Rest(100);
        looking_ = true;
        const std::lock_guard lock(mutex_);
        looking_ = false;
        return device_;
    }
    void Unplug() {
        thread_ = {};
        line_.cable.Unplug();
    }

private:
    Device device_;
    Line line_;
    std::mutex mutex_;
    std::atomic<bool> looking_ = false;
    std::jthread thread_;
};

std::string Sentence(const std::string& fields);  // with "$", checksum and line end
std::string BigEndian(long long value, int size);

// Sends what `next` gives for 0, 1, 2 ..., and keeps what it hears.
struct Talker {
    int baud = 4800;
    std::function<std::string(int)> next = [](int) { return ""; };
    int intervalMs = 50, count = 0;
    std::string heard = {};

    void Step(Line& line);
};

// So many seconds after noon of 1 June 2023, from 41° N 2° E to the north.
std::string NmeaSecond(int second);
std::string SirfPacket(const std::string& payload);
std::string SirfSecond(int second);  // at 10 m/s; that long after the last noon

struct Garmin {
    using Packet = std::pair<int, std::string>;
    static std::string Frame(const Packet& packet);
    static std::string Pvt(int second);

    std::vector<std::string> capabilities = {};      // "A100", "D108" ...; none: an old unit
    int refusePoints = 0, damagePacket = -1;         // so many track points; that packet of a download, once
    std::map<int, std::vector<Packet>> stored = {};  // by the command that asks for them
    std::vector<int> commands = {};
    int baud = 9600, miscounts = 0, announced = 0, second = 0;
    bool streaming = false;
    std::string clock = {};  // as it was set

    void Step(Line& line);
    void Obey(Line& line, int command);
};

struct Magellan {
    std::vector<std::string> waypoints = {}, routes = {}, track = {};  // the fields of their sentences
    int damageSentence = -1;                                           // of each download, once
    int baud = 4800;
    bool handshake = false;

    void Step(Line& line);
    void SendAll(Line& line, const std::vector<std::string>& sentences) const;
};

// It holds `points` points in each of three tracks.
struct Mlr {
    std::string model = "SP24XC";
    int points = 45, baud = 4800, fastBaud = 0;
    std::vector<std::string> heard = {};

    void Step(Line& line);
    void SendFast(Line& line, char kind, const std::vector<std::string>& records);
};

// It holds three flights, of 20, 40 and 60 minutes.
struct Compeo {
    std::string firmware = "2.20";
    std::string flight = {};  // the IGC text of each; empty: straight glides
    std::vector<std::string> waypoints = {}, routes = {};
    int baud = 57600;

    void Step(Line& line);
};

// It keeps the messages that it gets, or else sends them, each until it is acknowledged.
struct Aircotec {
    std::vector<std::string> messages = {};
    bool sends = false;
    size_t sent = 0;
    int baud = 9600;

    void Step(Line& line);
};
