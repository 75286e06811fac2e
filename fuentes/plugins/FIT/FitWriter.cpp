/*
 * Builds a FIT activity in memory and writes it in one go. Opening queues the file id and the
 * record definition, each added point appends one record, and closing puts the header in front and
 * the checksum behind. The header holds the byte count of the messages, so nothing reaches the
 * file before Close. Open must come before Add, since a reader needs the definition before the
 * records.
 */
#include <cmath>
#include <span>

#include "plugins/FIT/Fit.h"

namespace fit {
namespace {

enum LocalNumber : uint8_t { FileIdLocal, RecordLocal };

// Low byte first, cut to `size` bytes: 2100 in 2 bytes gives 0x34 0x08.
void Put(std::string& bytes, int64_t value, size_t size) {
    for (size_t i = 0; i < size; i++) bytes += char(value >> 8 * i);
}

void PutDefinition(std::string& bytes, LocalNumber local, Message message, std::span<const Field> fields) {
    constexpr char kReserved = 0, kLittleEndian = 0;
    bytes += {char(kDefinitionFlag | local), kReserved, kLittleEndian};
    Put(bytes, message, sizeof message);
    bytes += char(fields.size());
    for (const Field& field : fields) bytes += {char(field.number), char(field.size), char(field.type)};
}

void PutFileId(std::string& bytes) {
    constexpr int kActivity = 4, kManufacturer = 15, kProduct = 0, kSerialNumber = 465464;
    constexpr Field kFields[] = {{0, 1, Enum}, {1, 2, Uint16}, {2, 2, Uint16}, {3, 4, Uint32z}};
    constexpr int kValues[] = {kActivity, kManufacturer, kProduct, kSerialNumber};
    PutDefinition(bytes, FileIdLocal, FileId, kFields);
    bytes += char(FileIdLocal);
    for (size_t i = 0; i < std::size(kFields); i++) Put(bytes, kValues[i], kFields[i].size);
}

// Cut towards zero; what the field can't hold becomes invalid.
void PutValue(std::string& bytes, const Field& field, double value) {
    const auto limit = double(field.Invalid());
    // NaN fails both comparisons and so becomes invalid. With an invalid value of 127, a signed
    // field takes -128 to 126.
    const bool fits = value >= (field.Signed() ? -limit - 1 : 0) && value < limit;
    Put(bytes, fits ? int64_t(value) : field.Invalid(), field.size);
}

// A sensor's 0 says that there was no such sensor.
double Measured(double value) { return value == 0 ? NAN : std::round(value); }

}  // namespace

bool Writer::Open(const char* path) {
    PutFileId(messages_);
    // The number of fields here must equal the length of `values` in Add, or readers lose step
    // with the records.
    PutDefinition(messages_, RecordLocal, Record, std::span(kRecordFields).first(EnhancedAltitude));
    return file_.Abre(path, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe);
}

void Writer::Add(const TDataPointPlugIn& given) {
    TDataPointPlugIn point;
    // A short record leaves the defaults in the trailing fields; a longer one is cut.
    std::memcpy(static_cast<void*>(&point), &given, std::clamp<int>(given.size, 0, sizeof point));

    double values[EnhancedAltitude];
    values[Timestamp] = point.time - kEpoch;
    values[Latitude] = point.latitude * kSemicirclesPerDegree;
    // 180 degrees would be 2^31 semicircles, one too many for a signed 32-bit field, so it becomes
    // -180.
    values[Longitude] =
        (point.longitude >= 180 ? point.longitude - 360 : point.longitude) * kSemicirclesPerDegree;
    values[Altitude] = std::round((point.altitude + kAltitudeOffset) * kAltitudeScale);
    values[HeartRate] = Measured(point.heartRate);
    values[Cadence] = Measured(point.cadence);
    values[Power] = Measured(point.power);
    values[Grade] = Measured(point.grade * kHundredths);
    values[Resistance] = Measured(point.resistance);
    values[CycleLength] = Measured(point.cycleLength * kHundredths);
    values[Temperature] = Measured(point.temperature);

    messages_ += char(RecordLocal);
    for (size_t i = 0; i < std::size(values); i++) PutValue(messages_, kRecordFields[i], values[i]);
}

bool Writer::Close() {
    constexpr int kProtocolVersion = 0x10, kProfileVersion = 2100;
    std::string bytes = {char(kHeaderSize), kProtocolVersion};
    Put(bytes, kProfileVersion, sizeof(uint16_t));
    // Counts the messages alone, without header and checksums.
    Put(bytes, int64_t(messages_.size()), sizeof(uint32_t));
    bytes += kSignature;
    Put(bytes, Checksum(bytes), kChecksumSize);
    bytes += messages_;
    Put(bytes, Checksum(bytes), kChecksumSize);
    return file_.PonTokenBin(bytes.data(), std::ssize(bytes)) && file_.CierraEx();
}

}  // namespace fit
