#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "files/io/ByteReader.h"
#include "plugins/FIT/Fit.h"
#include "plugins/common/Host.h"

namespace fit {
namespace {

// Where the fields that we know lie in the data messages of one local number.
struct Layout {
    bool defined = false, bigEndian = false;
    int message = 0;
    size_t size = 0;
    std::array<int, RecordFieldCount> offset{};  // -1: absent
    int sport = -1, subSport = -1;               // their offsets in a session

    template <RecordField which>
    std::optional<int64_t> Value(const uint8_t* message) const {
        constexpr Field kField = kRecordFields[which];
        if (offset[which] < 0) return {};
        const uint8_t* bytes = message + offset[which];
        int64_t value = 0;
        for (int i = 0; i < kField.size; i++) value = value << 8 | bytes[bigEndian ? i : kField.size - 1 - i];
        if (value == kField.Invalid()) return {};
        return value > kField.Invalid() ? value - (int64_t(1) << 8 * kField.size) : value;
    }
};

constexpr uint8_t kSportField = 5, kSubSportField = 6;  // of a session, one byte each

Layout ReadDefinition(ByteReader& in, bool developerFields) {
    Layout layout;
    layout.defined = true;
    layout.offset.fill(-1);
    in.Skip(1);
    layout.bigEndian = in.U8() != 0;
    in.SetOrder(layout.bigEndian ? std::endian::big : std::endian::little);
    layout.message = in.U16();

    for (int fields = in.U8(); fields > 0; fields--) {
        const uint8_t number = in.U8(), size = in.U8();
        in.Skip(1);
        for (int i = 0; i < RecordFieldCount; i++)
            if (kRecordFields[i].number == number && kRecordFields[i].size == size)
                layout.offset[i] = int(layout.size);
        if (layout.message == Session && number == kSportField) layout.sport = int(layout.size);
        if (layout.message == Session && number == kSubSportField) layout.subSport = int(layout.size);
        layout.size += size;
    }
    for (int fields = developerFields ? in.U8() : 0; fields > 0; fields--) {
        in.Skip(1);
        layout.size += in.U8();
        in.Skip(1);
    }
    return layout;
}

// Null: none that we can name.
const char* SportName(uint8_t sport, uint8_t subSport) {
    struct Name {
        uint8_t sport;
        const char* name;
    };
    constexpr uint8_t kRunning = 1, kCycling = 2, kTrail = 3, kRoad = 7, kMountain = 8;
    constexpr Name kNames[] = {{kRunning, "running"},  {kCycling, "cycling"},
                               {5, "other"},  // swimming
                               {11, "walking"},        {12, "cross-country skiing"},
                               {13, "alpine skiing"},  {14, "alpine skiing"},  // on a snowboard
                               {15, "kayaking"},                               // rowing
                               {16, "mountaineering"}, {17, "hiking"},
                               {18, "multisport"},     {19, "kayaking"},  // any paddling
                               {20, "flying"},         {21, "e-biking"},
                               {22, "motorcycling"},   {23, "boating"},
                               {24, "driving"},        {26, "hang gliding"},
                               {27, "horse riding"},   {31, "climbing"},
                               {32, "sailing"},        {35, "snowshoeing"},
                               {41, "kayaking"}};
    if (sport == kRunning && subSport == kTrail) return "trail running";
    if (sport == kCycling && subSport == kRoad) return "road biking";
    if (sport == kCycling && subSport == kMountain) return "mountain biking";
    const auto* found = std::ranges::find(kNames, sport, &Name::sport);
    return found == std::end(kNames) ? nullptr : found->name;
}

// What chained files tell together.
struct Activity {
    const char* sport = nullptr;             // null: none that we can name
    bool placed = false;                     // a record has a position
    std::vector<TDataPointPlugIn> unplaced;  // the records until then, with distance or pulse
};

// Turns the messages of one file into points.
class Listener {
public:
    // Those of the files before are in the activity already.
    Listener(TDataLoaderPlugIn& loader, Activity& activity) : loader_(loader), activity_(activity) {}

    // The sport is told behind the records, so the last point waits for it.
    bool Decode(std::string_view messages, std::string& reason) {
        const bool whole = DecodeMessages(messages, reason);
        header_.sport = activity_.sport;
        HandOver();
        return whole;
    }

    bool ranOut = false;  // the last message was incomplete

private:
    bool DecodeMessages(std::string_view messages, std::string& reason) {
        for (ByteReader in(messages); !in.AtEnd();) {
            const size_t place = in.Position();
            const uint8_t head = in.U8();
            const bool compressed = head & kCompressedTimeFlag;
            Layout& layout =
                layouts_[compressed ? head >> kTimeBits & kCompressedLocalMask : head & localNumberMask];
            if (!compressed && head & kDefinitionFlag) {
                layout = ReadDefinition(in, head & kDeveloperFlag);
            } else if (!layout.defined) {
                return Fail(reason, "message without a definition at byte " + std::to_string(place));
            } else if (const uint8_t* message = in.Bytes(int64_t(layout.size)).data(); in.Ok()) {
                if (compressed) timestamp_ += (head - timestamp_) & kTimeMask;
                timestamp_ = layout.Value<Timestamp>(message).value_or(timestamp_);
                if (layout.message == Event && time_ == 0 && timestamp_ > kLastDeviceTime)
                    start_ = double(timestamp_ + kEpoch);
                if (layout.message == Record) OnRecord(layout, message);
                if (layout.sport >= 0) OnSession(layout, message);
            }
            ranOut = !in.Ok();
            if (ranOut) return Fail(reason, "incomplete message at byte " + std::to_string(place));
        }
        return true;
    }

    static constexpr int kTimeBits = 5, kTimeMask = (1 << kTimeBits) - 1, kCompressedLocalMask = 3;
    static constexpr double kNoAltitude = -9000;         // the program takes -999 or less for unknown
    static constexpr int64_t kLastDeviceTime = 1 << 28;  // up to here: seconds since it was switched on

    void OnRecord(const Layout& layout, const uint8_t* message) {
        if (timestamp_ > kLastDeviceTime) time_ = double(timestamp_ + kEpoch);
        const auto latitude = layout.Value<Latitude>(message), longitude = layout.Value<Longitude>(message);
        // Some write 0°, 0° until they have a fix.
        const bool placed = latitude && longitude && (*latitude || *longitude);
        if (!loader_.NewPoint || (!placed && activity_.placed)) return;
        auto altitude = layout.Value<Altitude>(message);
        if (!altitude) altitude = layout.Value<EnhancedAltitude>(message);
        const auto distance = layout.Value<Distance>(message);
        auto speed = layout.Value<EnhancedSpeed>(message);
        if (!speed) speed = layout.Value<Speed>(message);

        const TDataPointPlugIn point{
            .longitude = placed ? double(*longitude) / kSemicirclesPerDegree : NAN,
            .latitude = placed ? double(*latitude) / kSemicirclesPerDegree : NAN,
            .altitude = altitude ? double(*altitude) / kAltitudeScale - kAltitudeOffset : kNoAltitude,
            .secondAltitude = kNoAltitude,
            .time = time_,
            .heartRate = int32_t(layout.Value<HeartRate>(message).value_or(0)),
            .cadence = int32_t(layout.Value<Cadence>(message).value_or(0)),
            .power = int32_t(layout.Value<Power>(message).value_or(0)),
            .grade = double(layout.Value<Grade>(message).value_or(0)) / kHundredths,
            .resistance = int32_t(layout.Value<Resistance>(message).value_or(0)),
            .cycleLength = double(layout.Value<CycleLength>(message).value_or(0)) / kHundredths,
            .temperature = int32_t(layout.Value<Temperature>(message).value_or(0)),
            .distance = distance ? double(*distance) / kHundredths : -1,
            .speed = speed ? double(*speed) / kThousandths : -1,
        };
        const bool tells = point.time > 0 && (distance || point.heartRate);
        if (!placed) return tells ? AddUnplaced(point) : void();
        activity_.placed = true, activity_.unplaced.clear();

        // A date for which the way doesn't wait is wrong.
        if (last_ && last_->time > time_ && former_ <= time_) last_->time = former_;
        HandOver();
        last_ = point;
    }

    // The first record of a pool swim comes after its first length.
    void AddUnplaced(const TDataPointPlugIn& point) {
        const double start = std::exchange(start_, INFINITY);
        if (start < point.time && point.distance > 0)
            activity_.unplaced.push_back({.longitude = NAN,
                                          .latitude = NAN,
                                          .altitude = kNoAltitude,
                                          .secondAltitude = kNoAltitude,
                                          .time = start,
                                          .distance = 0});
        activity_.unplaced.push_back(point);
    }

    // Several sports have a session each.
    void OnSession(const Layout& layout, const uint8_t* message) {
        const char* name =
            SportName(message[layout.sport], layout.subSport < 0 ? 0 : message[layout.subSport]);
        const char*& sport = activity_.sport;
        if (name) sport = sport && std::strcmp(sport, name) != 0 ? "multisport" : name;
    }

    void HandOver() {
        if (!last_) return;
        former_ = last_->time;
        loader_.NewPoint(&loader_, &header_, &*last_);
        last_.reset();
    }

    TDataLoaderPlugIn& loader_;
    TDataHeaderPlugIn header_;
    std::optional<TDataPointPlugIn> last_;
    Activity& activity_;
    std::array<Layout, localNumberMask + 1> layouts_;
    int64_t timestamp_ = 0;  // of the last message that had one
    double time_ = 0;
    double start_ = INFINITY;   // the last event before the first record; used once
    double former_ = INFINITY;  // of the record before `last_`
};

bool EndsWithinMessage(std::string_view messages) {
    TDataLoaderPlugIn nobody;
    Activity activity;
    std::string reason;
    Listener listener(nobody, activity);
    listener.Decode(messages, reason);
    return listener.ranOut;
}

// The messages of each of the chained files; empty when one is damaged. What follows them is ignored.
// cut: the last lacks its end, or tells no size, as when the device ran out of power. After a crash the size
// may be right, but a message stands in the place of the checksum.
std::vector<std::string_view> CheckedFiles(std::string_view bytes, bool& cut) {
    constexpr size_t kVersionBytes = 3;
    std::vector<std::string_view> files;
    for (;;) {
        ByteReader header(bytes);
        const size_t start = header.U8();
        header.Skip(kVersionBytes);
        const size_t size = header.U32();
        if (header.Text(kSignature.size()) != kSignature) return files;
        const size_t end = start + size + kChecksumSize;
        if (start < kShortHeaderSize || start > bytes.size()) return {};
        const bool whole = end <= bytes.size() && Checksum(bytes.substr(0, end)) == 0;
        cut = !whole && (end > bytes.size() || size == 0 || EndsWithinMessage(bytes.substr(start, size)));
        if (!whole && !cut) return {};
        files.push_back(bytes.substr(start, cut ? std::string_view::npos : size));
        if (cut) return files;
        bytes.remove_prefix(end);
    }
}

}  // namespace

bool ReadTrack(std::string_view file, TDataLoaderPlugIn& loader, std::string& error) {
    bool cut = false;
    const std::vector<std::string_view> files = CheckedFiles(file, cut);
    Activity activity;
    std::string reason;
    const bool sound = std::ranges::all_of(files, [&](std::string_view messages) {
        return Listener(loader, activity).Decode(messages, reason) || cut;
    });
    TDataHeaderPlugIn header;
    header.sport = activity.sport;
    for (TDataPointPlugIn& point : activity.unplaced) loader.NewPoint(&loader, &header, &point);
    if (!sound) return Fail(error, "Exception decoding file: " + reason + "\n");
    return (!files.empty() && !cut) || Fail(error, "FIT file integrity failed");
}

}  // namespace fit
