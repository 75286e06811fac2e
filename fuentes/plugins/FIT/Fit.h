#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "files/TFicheroZKV.h"
#include "plugins/Include_DLL_PlugInMapas.h"

// The FIT format of sports devices, as far as tracks need it.
//
// A file is a header, messages and a checksum; several may follow one another. A definition message says
// which fields the data messages of its local number have. A field without a value holds its type's
// "invalid".
namespace fit {

constexpr std::string_view kSignature = ".FIT";
constexpr size_t kShortHeaderSize = 12, kHeaderSize = 14, kChecksumSize = 2;
constexpr int64_t kEpoch = 631065600;  // 1989-12-31, in seconds since 1970
constexpr double kSemicirclesPerDegree = 2147483648.0 / 180;
constexpr double kAltitudeScale = 5, kAltitudeOffset = 500, kHundredths = 100, kThousandths = 1000;

// The first byte of a message.
constexpr uint8_t kCompressedTimeFlag = 0x80, kDefinitionFlag = 0x40, kDeveloperFlag = 0x20,
                  localNumberMask = 0x0F;

enum Message : uint16_t { FileId = 0, Session = 18, Record = 20, Event = 21 };
enum BaseType : uint8_t {
    Enum = 0,
    Sint8 = 1,
    Uint8 = 2,
    Sint16 = 0x83,
    Uint16 = 0x84,
    Sint32 = 0x85,
    Uint32 = 0x86,
    Uint32z = 0x8C
};

struct Field {
    uint8_t number, size;
    BaseType type;

    constexpr bool Signed() const { return type == Sint8 || type == Sint16 || type == Sint32; }
    constexpr int64_t Invalid() const { return (int64_t(1) << (8 * size - Signed())) - 1; }
};

// The fields of a record, by their place in kRecordFields. Those before EnhancedAltitude are written.
enum RecordField {
    Timestamp,
    Latitude,
    Longitude,
    Altitude,
    HeartRate,
    Cadence,
    Power,
    Grade,
    Resistance,
    CycleLength,
    Temperature,
    EnhancedAltitude,
    Distance,
    Speed,
    EnhancedSpeed,
    RecordFieldCount
};
constexpr Field kRecordFields[RecordFieldCount] = {
    {253, 4, Uint32}, {0, 4, Sint32},  {1, 4, Sint32}, {2, 2, Uint16}, {3, 1, Uint8},
    {4, 1, Uint8},    {7, 2, Uint16},  {9, 2, Sint16}, {10, 1, Uint8}, {12, 1, Uint8},
    {13, 1, Sint8},   {78, 4, Uint32}, {5, 4, Uint32}, {6, 2, Uint16}, {73, 4, Uint32}};

// CRC-16 with the reflected polynomial 0xA001. Over bytes and their checksum it gives 0.
inline uint16_t Checksum(std::string_view bytes) {
    static constexpr auto kTable = [] {
        std::array<uint16_t, 256> t{};
        for (unsigned byte = 0; byte < t.size(); byte++) {
            unsigned crc = byte;
            for (int bit = 0; bit < 8; bit++) crc = crc >> 1 ^ (crc & 1 ? 0xA001 : 0);
            t[byte] = uint16_t(crc);
        }
        return t;
    }();
    uint16_t crc = 0;
    for (const char byte : bytes) crc = crc >> 8 ^ kTable[uint8_t(crc ^ byte)];
    return crc;
}

// Hands each record that has a position to the loader, or all when none has; none when a checksum is wrong.
bool ReadTrack(std::string_view file, TDataLoaderPlugIn& loader, std::string& error);

// Writes an activity. A file of that name stays as it is until Close has succeeded.
class Writer {
public:
    ~Writer() { file_.CierraEx(false); }

    bool Open(const char* path);
    void Add(const TDataPointPlugIn& point);
    bool Close();

private:
    TFicheroZKV file_;
    std::string messages_;
};

}  // namespace fit
