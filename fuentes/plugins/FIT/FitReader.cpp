#include <optional>
#include <vector>

#include "files/io/ByteReader.h"
#include "plugins/FIT/Fit.h"
#include "plugins/common/Host.h"

namespace fit {
namespace {

// Where the fields that we know lie in the data messages of one local number.
struct Layout {
    bool defined = false, isRecord = false, bigEndian = false;
    size_t size = 0;
    std::array<int, RecordFieldCount> offset{};  // -1: absent

    template <RecordField which>
    std::optional<int64_t> Value(const uint8_t* message) const {
        constexpr Field field = recordFields[which];
        if (offset[which] < 0) return {};
        const uint8_t* bytes = message + offset[which];
        int64_t value = 0;
        for (int i = 0; i < field.size; i++) value = value << 8 | bytes[bigEndian ? i : field.size - 1 - i];
        if (value == field.Invalid()) return {};
        return value > field.Invalid() ? value - (int64_t(1) << 8 * field.size) : value;
    }
};

Layout ReadDefinition(ByteReader& in, bool developerFields) {
    Layout layout;
    layout.defined = true;
    layout.offset.fill(-1);
    in.Skip(1);
    layout.bigEndian = in.U8() != 0;
    in.SetOrder(layout.bigEndian ? std::endian::big : std::endian::little);
    layout.isRecord = in.U16() == Record;

    for (int fields = in.U8(); fields > 0; fields--) {
        const uint8_t number = in.U8(), size = in.U8();
        in.Skip(1);
        for (int i = 0; i < RecordFieldCount; i++)
            if (recordFields[i].number == number && recordFields[i].size == size)
                layout.offset[i] = int(layout.size);
        layout.size += size;
    }
    for (int fields = developerFields ? in.U8() : 0; fields > 0; fields--) {
        in.Skip(1);
        layout.size += in.U8();
        in.Skip(1);
    }
    return layout;
}

// Turns the messages of one file into points.
class Listener {
public:
    explicit Listener(TDataLoaderPlugIn& loader) : loader_(loader) {}

    bool Decode(std::string_view messages, std::string& reason) {
        for (ByteReader in(messages); !in.AtEnd();) {
            const size_t place = in.Position();
            const uint8_t head = in.U8();
            const bool compressed = head & compressedTimeFlag;
            Layout& layout =
                layouts_[compressed ? head >> timeBits & compressedLocalMask : head & localNumberMask];
            if (!compressed && head & definitionFlag) {
                layout = ReadDefinition(in, head & developerFlag);
            } else if (!layout.defined) {
                return Fail(reason, "message without a definition at byte " + std::to_string(place));
            } else if (const uint8_t* message = in.Bytes(int64_t(layout.size)).data(); in.Ok()) {
                if (compressed) timestamp_ += (head - timestamp_) & timeMask;
                timestamp_ = layout.Value<Timestamp>(message).value_or(timestamp_);
                if (layout.isRecord) OnRecord(layout, message);
            }
            if (!in.Ok()) return Fail(reason, "incomplete message at byte " + std::to_string(place));
        }
        return true;
    }

private:
    static constexpr int timeBits = 5, timeMask = (1 << timeBits) - 1, compressedLocalMask = 3;
    static constexpr double noAltitude = -9000;         // the program takes -999 or less for unknown
    static constexpr int64_t lastDeviceTime = 1 << 28;  // up to here: seconds since it was switched on

    void OnRecord(const Layout& layout, const uint8_t* message) {
        if (timestamp_ > lastDeviceTime) time_ = double(timestamp_ + epoch);
        const auto latitude = layout.Value<Latitude>(message), longitude = layout.Value<Longitude>(message);
        if (!latitude || !longitude || !loader_.NewPoint) return;
        auto altitude = layout.Value<Altitude>(message);
        if (!altitude) altitude = layout.Value<EnhancedAltitude>(message);

        TDataPointPlugIn point{
            .longitude = double(*longitude) / semicirclesPerDegree,
            .latitude = double(*latitude) / semicirclesPerDegree,
            .altitude = altitude ? double(*altitude) / altitudeScale - altitudeOffset : noAltitude,
            .secondAltitude = noAltitude,
            .time = time_,
            .heartRate = int32_t(layout.Value<HeartRate>(message).value_or(0)),
            .cadence = int32_t(layout.Value<Cadence>(message).value_or(0)),
            .power = int32_t(layout.Value<Power>(message).value_or(0)),
            .grade = double(layout.Value<Grade>(message).value_or(0)) / hundredths,
            .resistance = int32_t(layout.Value<Resistance>(message).value_or(0)),
            .cycleLength = double(layout.Value<CycleLength>(message).value_or(0)) / hundredths,
            .temperature = int32_t(layout.Value<Temperature>(message).value_or(0)),
        };
        loader_.NewPoint(&loader_, &header_, &point);
    }

    TDataLoaderPlugIn& loader_;
    TDataHeaderPlugIn header_;
    std::array<Layout, localNumberMask + 1> layouts_;
    int64_t timestamp_ = 0;  // of the last message that had one
    double time_ = 0;
};

// The messages of each of the chained files; empty when one is damaged. What follows them is ignored.
std::vector<std::string_view> CheckedFiles(std::string_view bytes) {
    constexpr size_t versionBytes = 3;
    std::vector<std::string_view> files;
    for (;;) {
        ByteReader header(bytes);
        const size_t start = header.U8();
        header.Skip(versionBytes);
        const size_t size = header.U32();
        if (header.Text(signature.size()) != signature) return files;
        const size_t end = start + size + checksumSize;
        if (start < shortHeaderSize || end > bytes.size() || Checksum(bytes.substr(0, end)) != 0) return {};
        files.push_back(bytes.substr(start, size));
        bytes.remove_prefix(end);
    }
}

}  // namespace

bool ReadTrack(std::string_view file, TDataLoaderPlugIn& loader, std::string& error) {
    const std::vector<std::string_view> files = CheckedFiles(file);
    if (files.empty()) return Fail(error, "FIT file integrity failed");
    for (const std::string_view messages : files)
        if (std::string reason; !Listener(loader).Decode(messages, reason))
            return Fail(error, "Exception decoding file: " + reason + "\n");
    return true;
}

}  // namespace fit
