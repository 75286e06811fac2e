/*
 * Plays the device's side of several receiver protocols over a pseudo-terminal. `Line` carries the
 * bytes, splits them into odd pieces and garbles or drops them while the two speeds differ; the
 * framing helpers build sentences and packets on top of it. Each device's `Step` handles about one
 * incoming message and returns soon when there is none, since it is called in a loop and a copy of
 * the device can only be taken between two calls. What a device was sent stays in its fields, from
 * which later requests are answered.
 */
#include "devices/standins/StandIn.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ctime>
#include <sstream>
#include <utility>

namespace {

template <class... Values>
std::string Format(const char* format, Values... values) {
    // Longer text is cut to 199 characters.
    char text[200];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

template <class T>
std::string Raw(T value) {
    // The bytes are in the machine's own order, so the low one comes first on a little-endian
    // machine, which is how the Garmin code takes numbers apart.
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

// Without a "*" the rest of the line is taken. An empty line would throw, so callers test for that
// first.
std::string FieldsOf(const std::string& line) { return line.substr(1, line.find('*') - 1); }

std::vector<std::string> Words(const std::string& fields) {
    std::vector<std::string> words;
    std::istringstream in(fields);
    for (std::string word; std::getline(in, word, ',');) words.push_back(word);
    // Callers index the words without checking, so short sentences are filled up with empty ones.
    // This also restores an empty last field, which `getline` doesn't deliver.
    words.resize(std::max<size_t>(words.size(), 10));
    return words;
}

constexpr double kRadians = M_PI / 180;

}  // namespace

// ---- The line

void Line::Rest(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

void Line::Send(const std::string& bytes) {
    for (size_t at = 0, size; at < bytes.size(); at += size) {
        // The sizes run through 8, 15, 22, 6 and so on, between 1 and 23, so a message seldom
        // arrives in one read. `substr` shortens the last piece.
        std::string piece = bytes.substr(at, size = 1 + ++pieces_ * 7 % 23);
        // Compared for each piece, so a change of speed in the middle of a message counts from the
        // next piece on. The noise has the top bit set in every byte, so none of it can pass for
        // ASCII text.
        if (cable.Baud() != baud)
            for (char& c : piece) c = char(0x80 | (c * 37 + int(pieces_)));
        cable.Write(piece);
        if (pieces_ % 16 == 0) Rest(1);
    }
}

std::string Line::Read(size_t count, int ms) {
    const std::string bytes = cable.Read(count, ms);
    // The bytes are taken off the cable even at the wrong speed, so they can't turn up later as
    // good ones.
    return cable.Baud() == baud ? bytes : "";
}

std::string Line::ReadLine() {
    // Stops when no byte comes in time, but keeps the unfinished line in `partial_` for the next
    // call. A "$" starts afresh, which drops any noise before it.
    for (std::string c; !(c = Read(1)).empty();) {
        if (c == "\n") return std::exchange(partial_, "");
        if (c == "$") partial_.clear();
        if (c != "\r") partial_ += c;
    }
    return "";
}

bool Line::AwaitSpeed() {
    // Gives the other side 300 waits of 10 ms, about three seconds.
    for (int i = 0; i < 300 && cable.Baud() != baud; i++) Rest(10);
    return cable.Baud() == baud;
}

std::string Sentence(const std::string& fields) {
    int sum = 0;
    // The checksum is the XOR of what stands between "$" and "*": "PMGNCMD,END" gives 3D.
    for (const char c : fields) sum ^= uint8_t(c);
    return "$" + fields + Format("*%02X\r\n", sum);
}

// The highest byte comes first: 300 in two bytes is 01 2C. Negative numbers come out in two's
// complement, so -10 in three bytes is FF FF F6.
std::string BigEndian(long long value, int size) {
    std::string bytes;
    while (size--) bytes += char(value >> (8 * size));
    return bytes;
}

// ---- Receivers that only talk

void Talker::Step(Line& line) {
    line.Send(next(count++));
    heard += line.Read(1000, intervalMs);
}

std::string NmeaSecond(int second) {
    const std::string time =
        Format("%02d%02d%02d.00", 12 + second / 3600 % 12, second / 60 % 60, second % 60);
    // Each second adds 0.0054 minutes of latitude, about 10 m, which agrees with the 19.4 knots
    // below. The remainder keeps the minutes under 60: 9999 gives 53.9946.
    const std::string place = Format("41%07.4f,N,00200.0000,E", second % 10000 * 0.0054);
    return Sentence("GNGGA," + time + "," + place + ",1,08,0.9,545.4,M,46.9,M,,") +
           Sentence("GPGSV,1,1,02,01,40,083,46,02,17,308,41") + Sentence("GLGSV,1,1,01,65,30,120,38") +
           Sentence("GNRMC," + time + ",A," + place + ",019.4,000.0,010623,,,A");
}

std::string SirfPacket(const std::string& payload) {
    int sum = 0;
    // Without the cast, bytes from 0x80 up would count as negative where `char` is signed.
    for (const char c : payload) sum += uint8_t(c);
    return "\xA0\xA2" + BigEndian(long(payload.size()), 2) + payload + BigEndian(sum & 0x7FFF, 2) +
           "\xB0\xB3";
}

std::string SirfSecond(int second) {
    const double lat = (41 + second * 0.00009) * kRadians, lon = 2 * kRadians, e2 = 0.00669437999014,
                 height = 500;
    // The position goes out as metres from the Earth's centre, so latitude and height are first
    // turned into x, y and z on the ellipsoid.
    const double n = 6378137 / std::sqrt(1 - e2 * std::sin(lat) * std::sin(lat));
    // Half a day is taken off before rounding down to whole days and then put back: at nine in the
    // morning this gives yesterday's noon, never one still to come.
    const long gps = (std::time(nullptr) - 43200) / 86400 * 86400 + 43200 + second - 315964800 + 18;
    std::string payload = "\2";
    for (const double metres :
         {(n + height) * std::cos(lat) * std::cos(lon), (n + height) * std::cos(lat) * std::sin(lon),
          (n * (1 - e2) + height) * std::sin(lat)})
        payload += BigEndian(std::lround(metres), 4);
    // These shares are the direction north at this place. They are multiplied by the speed of 10
    // m/s, and by 8 because the field counts eighths.
    for (const double share : {-std::sin(lat) * std::cos(lon), -std::sin(lat) * std::sin(lon), std::cos(lat)})
        payload += BigEndian(std::lround(share * 10 * 8), 2);
    payload += "\x84\x06" + BigEndian(0, 1) + BigEndian(gps / 604800 % 1024, 2) +
               BigEndian(gps % 604800 * 100, 4) + "\5";
    // Five satellite numbers and seven zeros fill twelve places. The zeros need a counted string,
    // as a literal would end at the first one.
    return SirfPacket(payload + "\1\2\3\4\5" + std::string(7, '\0'));
}

// ---- Garmin

std::string Garmin::Frame(const Packet& packet) {
    // The size is that of the data before any doubling, and has one byte, so data must stay below
    // 256 bytes.
    std::string body = std::string{char(packet.first), char(packet.second.size())} + packet.second,
                frame = "\x10";
    char sum = 0;
    // The sum makes id, size, data and checksum add up to zero. Packet 6 with data 23 00 adds up
    // to 2B, so its checksum is D5.
    for (const char c : body) sum = char(sum - c);
    // A 0x10 inside the packet is doubled, checksum included, so that a single one can only mark
    // an end.
    for (const char c : body + sum) frame.append(c == 0x10 ? 2 : 1, c);
    return frame + "\x10\x03";
}

std::string Garmin::Pvt(int second) {
    constexpr uint32_t kDaysToSunday = 12201;  // 28 May 2023
    // The fields are joined one by one because a struct could have padding between them. Each
    // literal's type sets its size: 18.0 makes the time an eight-byte double. Four days after
    // Sunday is Thursday 1 June, and the 18 seconds added to noon are also sent as a field of
    // their own.
    return Raw(550.f) + Raw(3.f) + Raw(2.f) + Raw(2.f) + Raw<int16_t>(3) +
           Raw(4 * 86400 + 43200 + 18.0 + second) + Raw((41 + second * 0.00009) * kRadians) +
           Raw(2 * kRadians) + Raw(3.f) + Raw(4.f) + Raw(0.f) + Raw(-50.f) + Raw<int16_t>(18) +
           Raw(kDaysToSunday);
}

namespace {

// The id is -1 for none, and for a damaged one.
Garmin::Packet ReadPacket(Line& line, int ms) {
    std::string body, c;
    // Only one byte is used up when it isn't a start, so noise is skipped a byte at a time.
    if (line.Read(1, ms) != "\x10") return {-1, ""};
    while (!(c = line.Read(1, 500)).empty() && (c != "\x10" || line.Read(1, 500) == "\x10")) body += c;
    char sum = 0;
    for (const char byte : body) sum = char(sum + byte);
    // The size is tested before 3 is taken from it, as the unsigned difference would wrap around
    // for a shorter body.
    if (sum || body.size() < 3 || uint8_t(body[1]) != body.size() - 3) return {-1, ""};
    return {uint8_t(body[0]), body.substr(2, body.size() - 3)};
}

bool Deliver(Line& line, const Garmin::Packet& packet, bool damaged = false) {
    for (int attempt = 0; attempt < 3; attempt++) {
        std::string frame = Garmin::Frame(packet);
        // Only the first attempt is spoiled, in the data and after the checksum was made, so the
        // repeat can succeed.
        if (damaged && !attempt) frame[4] ^= 1;
        line.Send(frame);
        const Garmin::Packet reply = ReadPacket(line, 2000);
        // Only a refusal, packet 21, leads to another attempt. Silence or any other answer ends
        // the delivery at once, and success needs an acknowledgement that names this very packet.
        if (reply.first != 21) return reply == Garmin::Packet(6, Raw(uint16_t(packet.first)));
    }
    return false;
}

}  // namespace

void Garmin::Step(Line& line) {
    static const std::map<int, int> kCommandFor = {{35, 7}, {29, 4}, {30, 4}, {98, 4}, {34, 6}, {99, 6}};
    if (streaming) line.Send(Frame({114, std::string(84, '\4')}) + Frame({51, Pvt(second++)}));
    const auto [id, data] = ReadPacket(line, 50);
    // Acknowledgements of streamed packets end here; they mustn't be acknowledged in turn.
    if (id < 0 || id == 6) return;
    // A refused point is neither stored nor counted, so it counts once when it is sent again.
    if (id == 34 && refusePoints-- > 0) return line.Send(Frame({21, Raw<uint16_t>(34)}));
    line.Send(Frame({6, Raw(uint16_t(id))}));
    // Each stored packet takes one off the announced number. After an announcement of 3 and only
    // two packets, 1 is left when packet 12 arrives, and that is a miscount.
    if (kCommandFor.contains(id)) stored[kCommandFor.at(id)].emplace_back(id, data), announced--;
    if (id == 27) announced = uint8_t(data[0]) + 256 * uint8_t(data[1]);
    if (id == 12) miscounts += announced != 0;
    if (id == 14) clock = data;
    if (id == 10) Obey(line, data[0]);
    if (id != 254) return;
    std::string list;
    for (const std::string& entry : capabilities)
        list += entry[0] + Raw(uint16_t(std::stoi(entry.substr(1))));
    // The product packet goes out in any case; the list follows only if that was acknowledged and
    // there are capabilities.
    if (Deliver(line, {255, Raw<uint16_t>(77) + Raw<int16_t>(301) + "Stand-in 3.01" + '\0'}) && !list.empty())
        Deliver(line, {253, list});
}

void Garmin::Obey(Line& line, int command) {
    commands.push_back(command);
    if (command == 49 || command == 50) streaming = command == 49;
    if (command == 2) line.Send(Frame({17, Raw(41 * kRadians) + Raw(2 * kRadians)}));
    // This time is fixed; a clock that was set is kept in `clock` but not given back.
    if (command == 5) line.Send(Frame({14, "\6\1" + Raw<uint16_t>(2023) + Raw<uint16_t>(12) + "\1\2"}));
    if (command != 4 && command != 6 && command != 7) return;
    const std::vector<Packet>& packets = stored[command];
    // With nothing stored, the download is still whole: a count of 0, then packet 12. Once a
    // delivery fails, `heard` stops the rest, that end included.
    bool heard = Deliver(line, {27, Raw(uint16_t(packets.size()))});
    for (size_t i = 0; heard && i < packets.size(); i++)
        heard = Deliver(line, packets[i], int(i) == damagePacket);
    if (heard) Deliver(line, {12, Raw(uint16_t(command))});
}

// ---- Magellan

void Magellan::SendAll(Line& line, const std::vector<std::string>& sentences) const {
    // The extra round sends the closing sentence, which can be damaged and must be acknowledged
    // like the others.
    for (size_t i = 0; i <= sentences.size(); i++) {
        const std::string good = Sentence(i < sentences.size() ? sentences[i] : "PMGNCMD,END");
        if (int(i) == damageSentence) {
            line.Send(std::string(good).replace(12, 1, "9"));
            // Without the handshake nobody asks for a repeat, so this sentence is simply lost.
            if (!handshake) continue;
            if (!line.ReadLine().empty()) return;  // it mustn't be acknowledged
        }
        line.Send(good);
        std::string reply;
        for (int wait = 0; handshake && reply.empty() && wait < 40; wait++) reply = line.ReadLine();
        // The acknowledgement must repeat the checksum of the good sentence, the two digits before
        // its line end.
        if (handshake && reply + "\r\n" != Sentence("PMGNCSM," + good.substr(good.size() - 4, 2))) return;
    }
}

void Magellan::Step(Line& line) {
    const std::string text = line.ReadLine();
    if (text.empty() || Sentence(FieldsOf(text)) != text + "\r\n") return;
    const std::string fields = FieldsOf(text);
    const std::vector<std::string> words = Words(fields);
    // This uses the state from before the command is obeyed, so HANDOFF is still acknowledged and
    // the HANDON that starts the handshake isn't.
    if (handshake && words[0] != "PMGNCSM") line.Send(Sentence("PMGNCSM," + text.substr(text.size() - 2)));
    if (words[0] == "PMGNWPL" && !std::ranges::count(waypoints, fields)) waypoints.push_back(fields);
    if (words[0] == "PMGNRTE") routes.push_back(fields);
    if (words[0] == "PMGNTRK") track.push_back(fields);
    if (words[0] != "PMGNCMD") return;
    if (words[1] == "HANDON" || words[1] == "HANDOFF") handshake = words[1] == "HANDON";
    if (words[1] == "VERSION") line.Send(Sentence("PMGNVER,30,4.02,Stand-in"));
    if (words[1] == "WAYPOINT") SendAll(line, waypoints);
    if (words[1] == "ROUTE") SendAll(line, routes);
    if (words[1] == "TRACK") SendAll(line, track);
    if (words[1] == "DELETE")
        (words[2] == "TRACK" ? track : words[2] == "ROUTE" ? routes : waypoints).clear();
}

// ---- MLR

void Mlr::SendFast(Line& line, char kind, const std::vector<std::string>& records) {
    line.baud = fastBaud;
    // If the port doesn't follow in time, nothing is sent and the old speed returns.
    if (line.AwaitSpeed()) {
        const std::string header = std::string("\x8B\1") + kind + "\1", trailer = "sums";
        // Two loose bytes come before the first header, the second of them equal to the header's
        // own first byte.
        line.Send("\xFF\x8B" + header + "DEBUT" + trailer);
        for (size_t at = 0; at < records.size(); at += 20) {
            // 45 points go out as blocks of 20, 20 and 5.
            const size_t count = std::min<size_t>(20, records.size() - at);
            line.Send(header + '\0' + char(count));
            for (size_t i = 0; i < count; i++) line.Send(records[at + i]);
            line.Send(trailer);
        }
        line.Send(header + "FIN");
    }
    line.baud = baud;
}

void Mlr::Step(Line& line) {
    static const std::map<std::string, int> kSpeeds = {
        {"00", 19200}, {"01", 38400}, {"02", 57600}, {"03", 115200}};
    const auto place = [](double lon, double lat) {
        // A full circle is 2 to the power of 32, so 45 degrees is 20 00 00 00. Latitude goes
        // first, although it is the second argument.
        return BigEndian(std::llround(lat / 360 * 4294967296.0), 4) +
               BigEndian(std::llround(lon / 360 * 4294967296.0), 4);
    };
    const std::string text = line.ReadLine();
    if (text.empty()) return;
    heard.push_back(text);
    const auto reply = [&](const std::string& fields) {
        // An ordinary second of NMEA comes first, so the answer has to be picked out from among
        // other sentences.
        line.Send(NmeaSecond(0) + "$PMLR," + fields + ",*00\r\n");
    };
    if (text == "$PMLR,26,01,01,0339") reply("IDGPS,01," + model + ",Ada,1234,2.70");
    if (text.starts_with("$PMLR,58,00,")) reply("NUMTRACKPOINTS," + std::to_string(points));
    if (text.starts_with("$PMLR,58,01,")) reply("NUMTRACKS,3");
    if (text.starts_with("$PMLR,58,02,")) reply(Format("TRACKINFO,1,%d,09061%c143000", points, text[15]));
    if (!text.starts_with("$PMLR,24,02,")) return;
    fastBaud = kSpeeds.at(text.substr(14, 2));
    std::vector<std::string> records;
    const bool ofTracks = text[13] == '1';
    for (int i = 0; ofTracks && i < points; i++)
        records.push_back(BigEndian(i, 2) + BigEndian(1369656000 + 10 * i, 4) + place(-2, 41 + i * 0.001) +
                          BigEndian(i * 100 - 10, 3) + char(i == 30 ? 0x71 : 0x70));
    // Waypoints come back from everything heard so far, in the order in which they were sent.
    for (const std::string& each : heard)
        if (const auto words = Words(FieldsOf(each)); !ofTracks && words[0] == "GPWPL") {
            const auto degrees = [](const std::string& s) {
                // "4130.000" is 41 degrees and 30 minutes, so 41.5.
                return std::stoi(s) / 100 + std::fmod(std::stod(s), 100) / 60;
            };
            records.push_back(words[5].substr(0, 6) + "...." + place(degrees(words[3]), degrees(words[1])) +
                              BigEndian(0, 4));
        }
    SendFast(line, ofTracks ? 'T' : 'W', records);
}

// ---- Flight instruments

void Compeo::Step(Line& line) {
    const std::string text = line.ReadLine();
    if (text.empty()) return;
    const std::vector<std::string> w = Words(FieldsOf(text));
    std::string reply;
    if (w[0] == "PBRSNP") reply = Sentence("PBRSNP,GALILEO,Ada Lovelace     ,04711," + firmware);
    // The durations work out as 0:20, 0:40 and 1:00 for `i` from 0 to 2.
    for (int i = 0; w[0] == "PBRTL" && i < 3; i++)
        reply +=
            Sentence(Format("PBRTL,03,%02d,0%d.06.23,12:00:00,0%d:%d0:00", i, i + 1, i / 2, (i + 1) * 2 % 6));
    if (w[0] == "PBRTR") {
        const int number = std::stoi(w[1]);
        reply = flight.empty() ? Format("ABRA04711\r\nHFDTE0%d0623\r\n", number + 1) : flight;
        // 120 fixes, ten seconds apart, make 20 minutes, so flight 2 has 360 of them and its
        // minutes end at 59.
        for (int i = 0; flight.empty() && i < (number + 1) * 120; i++)
            reply += Format("B12%02d%02d41%05dN00200000EA%05d%05d\r\n", i / 6, i % 6 * 10, i * 54, 2000 - i,
                            2010 - i);
    }
    if (w[0] == "PBRWPR")
        waypoints.push_back("PBRWPS," + w[1] + "," + w[2] + "," + w[3] + "," + w[4] + "," +
                            w[6].substr(0, w[6].find(' ')) + "," + w[6] + "," + w[7]);
    if (w[0] == "PBRRTR")
        routes.push_back("PBRRTS," + w[1] + "," + w[2] + "," + w[3] + "," +
                         (w[3] == "00" ? w[4] : w[5].substr(0, w[5].find(' '))));
    // Empties the waypoints only; routes stay.
    if (w[0] == "PBRWPX") waypoints.clear();
    if (w[0] == "PBRWPS" || w[0] == "PBRRTS")
        for (const std::string& each : w[0] == "PBRWPS" ? waypoints : routes) reply += Sentence(each);
    // The reply stands between XOFF and XON, and a command without an answer still gets these two.
    line.Send("\x13" + reply + "\x11");
}

void Aircotec::Step(Line& line) {
    const std::string ok = "@@OK\4\r\n";
    if (sends) {
        // Nothing is sent at the wrong speed, not even noise. Without an acknowledgement `sent`
        // stays put, so the next step sends the same message again.
        if (sent < messages.size() && line.cable.Baud() == baud) line.Send(messages[sent]);
        sent += line.Read(ok.size(), sent < messages.size() ? 700 : 50) == ok;
    } else if (const std::string kind = line.Read(4); kind == "@@WP" || kind == "@@RT") {
        messages.push_back(kind + line.Read(kind == "@@WP" ? 27 : 4, 500));
        line.Send(ok);
    }
}
