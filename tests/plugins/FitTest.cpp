/*
 * Drives the FIT plug-in through its C entry points with files built byte by byte. Read and Write
 * in the fixture go through files in a temporary folder; Read collects the points and the sport
 * that the plug-in hands to a callback, and err holds its message. The tests cover record forms,
 * chained files, missing positions, odd clocks, sports and a round trip, then unfinished and
 * damaged files, where the result and the points already given are judged apart.
 */
#include "PlugInTest.h"
#include "support/FitBytes.h"
#include "support/KillWriter.h"

namespace {

using namespace std::string_literals;

std::string Big(uint32_t value, int size) {
    const std::string bytes = Little(value, size);
    return {bytes.rbegin(), bytes.rend()};
}

// Positions are signed 32-bit numbers in which 2^31 would be 180 degrees, so 2^29 is 45. The minus
// sign used on it below wraps around in unsigned arithmetic to the bytes of -2^29, read back as
// -45. kInvalid marks a position that is missing.
constexpr uint32_t kStart = 1'000'000'030, kDegrees45 = 1u << 29, kInvalid = 0x7FFFFFFF;

// Big-endian with a developer field and an enhanced altitude; then little-endian with compressed times.
const std::string kMessages =
    "\x60\0\x01\0\x14\x05\xFD\x04\x86\0\x04\x85\x01\x04\x85\x4E\x04\x86\x03\x01\x02\x01\0\x02\0"s +
    ("\0"s + Big(kStart, 4) + Big(kDegrees45, 4) + Big(-kDegrees45, 4) + Big(7500, 4) + "\x8C..") +
    ("\0"s + Big(kStart + 1, 4) + Big(kInvalid, 4) + Big(kInvalid, 4) + Big(7500, 4) + "\x8C..") +
    "\x41\0\0\x14\0\x04\0\x04\x85\x01\x04\x85\x03\x01\x02\x0D\x01\x01"s +
    ("\xA2" + Little(kDegrees45, 4) + Little(kDegrees45, 4) + "\xFF\xFB");

class Fit : public testing::Test {
protected:
    bool Read(const char* path) {
        points.clear();
        TDataLoaderPlugIn loader{.hostContext = this};
        // The entry point takes a plain function pointer, so the lambda can capture nothing and
        // finds the fixture through hostContext. Each point is copied, and the sport is that of
        // the last point's header, with null turned into an empty string.
        loader.NewPoint = [](TDataLoaderPlugIn* self, TDataHeaderPlugIn* header, TDataPointPlugIn* point) {
            static_cast<Fit*>(self->hostContext)->points.push_back(*point);
            static_cast<Fit*>(self->hostContext)->sport = header->sport ? header->sport : "";
            return 1;
        };
        return ENTRY(plugIn, Read_Track2)(path, &loader, &err);
    }
    bool Write(const char* path, std::vector<TDataPointPlugIn> track) {
        TDataLoaderPlugIn loader;
        if (!ENTRY(plugIn, Save_Track_Open)(path, nullptr, &loader, &err)) return false;
        // The result of each point is not looked at, so a failed write has to show in
        // Save_Track_Close.
        for (TDataPointPlugIn& point : track) ENTRY(plugIn, Save_Track_NewPoint)(&loader, &point);
        return ENTRY(plugIn, Save_Track_Close)(&loader);
    }

    PlugIn plugIn{"FIT"};
    TestFolder folder;
    TextChannel err;
    std::vector<TDataPointPlugIn> points;
    std::string sport;
};

TEST_F(Fit, ReadsEveryFormOfRecordInChainedFiles) {
    ASSERT_TRUE(Read(folder.Set("a.fit", FitFile(kMessages) + FitFile(kMessages)))) << err.text;
    ASSERT_EQ(points.size(), 4u);
    // Each file gives two points, as its record without a position is left out. For a, 7500 / 5 -
    // 500 is 1000 m and 0x8C is 140. The header 0xA2 of b carries only the low five bits of its
    // time, 2; those of kStart are 30, so the next time ending in 2 is kStart + 4. Its 0xFF means
    // no heart rate, and 0xFB is -5 as a signed byte.
    const TDataPointPlugIn a = points[2], b = points[3];
    EXPECT_THAT((std::vector{a.latitude, a.longitude, a.altitude, a.time, 1. * a.heartRate}),
                ElementsAre(45, -45, 1000, 1'631'065'630, 140));
    EXPECT_THAT((std::vector{b.time - a.time, b.altitude, 1. * b.heartRate, 1. * b.temperature}),
                ElementsAre(4, testing::Lt(-1000), 0, -5));
}

TEST_F(Fit, WithoutAnyPositionTheRecordsTellHowFarItWas) {
    const auto record = [](int second, uint32_t place) {
        return "\0"s + Little(kStart + second, 4) + Little(place, 4) + Little(place, 4) +
               Little(250 * second, 4);
    };
    const std::string layout = "\x40\0\0\x14\0\x04\xFD\x04\x86\0\x04\x85\x01\x04\x85\x05\x04\x86"s,
                      indoors = layout + record(0, kInvalid) + record(8, kInvalid);
    ASSERT_TRUE(Read(folder.Set("a.fit", FitFile(indoors)))) << err.text;
    ASSERT_EQ(points.size(), 2u);
    EXPECT_TRUE(std::isnan(points[1].latitude));
    EXPECT_THAT((std::vector{points[1].time - points[0].time, points[1].distance}), ElementsAre(8, 20));
    // One record with a position, in either file of the chain, is enough to drop those without.
    ASSERT_TRUE(Read(folder.Set("a.fit", FitFile(indoors + record(9, kDegrees45)) + FitFile(indoors))));
    EXPECT_EQ(points.size(), 1u);

    // A lone record would give no duration, so the message with just a time becomes a first point
    // at distance 0, eight seconds earlier.
    const std::string start = "\x41\0\0\x15\0\x01\xFD\x04\x86\x01"s + Little(kStart, 4);
    ASSERT_TRUE(
        Read(folder.Set("a.fit", FitFile(start + layout + record(8, kInvalid)))));  // a length of a pool
    ASSERT_EQ(points.size(), 2u);
    EXPECT_THAT((std::vector{points[1].time - points[0].time, points[0].distance}), ElementsAre(8, 0));
}

TEST_F(Fit, AWrongDateBetweenOthersIsThatOfTheRecordBefore) {
    std::string messages = "\x40\0\0\x14\0\x03\xFD\x04\x86\0\x04\x85\x01\x04\x85"s;
    // 900'000'000 fits neither neighbour and takes the 1 before it. The step back from 3 to 1 is
    // kept, because the next time, 2, goes on from there.
    const auto times = {0, 1, 900'000'000, 2, 3, 1, 2};  // at last a clock was set
    for (const uint32_t time : times)
        messages += "\0"s + Little(kStart + time, 4) + Little(kDegrees45, 4) + Little(kDegrees45, 4);
    ASSERT_TRUE(Read(folder.Set("a.fit", FitFile(messages)))) << err.text;
    std::vector<double> read;
    for (const TDataPointPlugIn& point : points) read.push_back(point.time - points[0].time);
    EXPECT_THAT(read, ElementsAre(0, 1, 1, 2, 3, 1, 2));
}

TEST_F(Fit, TheSportIsThatOfItsSessions) {
    const auto withSession = [](const std::string& sport) {
        return FitFile(kMessages + "\x42\0\0\x12\0\x02\x05\x01\0\x06\x01\0\x02"s + sport);
    };
    const std::string trail = withSession("\x01\x03"), road = withSession("\x02\x07"),
                      change = withSession("\x03\0"s);
    // Two different sports make a multisport. The session 3, 0 counts for nothing: beside a ride
    // it leaves road biking, and alone it gives no sport.
    for (const auto& [file, expected] :
         std::vector<std::pair<std::string, std::string>>{{trail, "trail running"},
                                                          {road + change, "road biking"},
                                                          {trail + road, "multisport"},
                                                          {change, ""}}) {
        ASSERT_TRUE(Read(folder.Set("a.fit", file))) << err.text;
        EXPECT_EQ(sport, expected);
    }
}

TEST_F(Fit, ASavedTrackReadsTheSame) {
    // Two values lie just outside what the format holds: 180 degrees would be 2^31, one too many
    // for a signed number, and comes back as -180, the same meridian; -273 does not fit a signed
    // byte and comes back as 0, like the cadence that was not given.
    ASSERT_TRUE(Write(folder / "a.fit", {{.longitude = 180,
                                          .latitude = -45,
                                          .altitude = 1234.6,
                                          .time = 1.7e9,
                                          .heartRate = 150,
                                          .power = 300,
                                          .grade = -2.5,
                                          .temperature = -273}}));
    ASSERT_TRUE(Read(folder / "a.fit")) << err.text;
    const TDataPointPlugIn p = points.at(0);
    EXPECT_THAT((std::vector{p.longitude, p.latitude, p.altitude, p.time, p.grade}),
                testing::Pointwise(testing::DoubleNear(1e-6), {-180., -45., 1234.6, 1.7e9, -2.5}));
    EXPECT_THAT((std::vector{p.heartRate, p.cadence, p.power, p.temperature}), ElementsAre(150, 0, 300, 0));
}

TEST_F(Fit, AFullDiskKeepsTheOldFile) {
    const auto file = folder.Set("a.fit", "old");
    {
        // The inner scope lifts the limit before the old file is looked at.
        const FullDisk full(100);
        EXPECT_FALSE(Write(file, std::vector<TDataPointPlugIn>(100)));
    }
    EXPECT_EQ(folder.Lee("a.fit"), "old");
}

TEST_F(Fit, AFileWithoutItsEndGivesThePointsBefore) {
    const std::string whole = FitFile(kMessages);
    ASSERT_TRUE(Read(folder.Set("a.fit", whole)));
    const size_t all = points.size();
    std::string unfinished = whole;  // the device writes the size last
    unfinished.replace(4, 4, 4, '\0');
    std::string crashed = whole.substr(0, whole.size() - 3);  // ... that of the file as it is
    // The file lost its two checksum bytes and one of its messages. With a size of three less than
    // the messages, header, data and checksum add up to the length left, so only the checksum
    // itself can tell that something is wrong.
    crashed.replace(4, 4, Little(uint32_t(kMessages.size() - 3), 4));
    for (const std::string& file : {unfinished, whole.substr(0, whole.size() - 3), crashed}) {
        EXPECT_FALSE(Read(folder.Set("a.fit", file)));
        EXPECT_THAT(err.text, StartsWith("FIT file integrity failed"));
        // At most the last point may be lost, though Read reports failure.
        EXPECT_GE(points.size() + 1, all);
    }
}

TEST_F(Fit, DamageIsRefused) {
    std::string damaged = FitFile(kMessages);
    damaged[40] ^= 1;
    EXPECT_FALSE(Read(folder.Set("a.fit", damaged)));
    EXPECT_THAT(err.text, testing::AllOf(StartsWith("FIT file integrity failed"), HasSubstr("a.fit")));
    EXPECT_TRUE(points.empty());
    // A record of local type 5, which no message before has defined.
    EXPECT_FALSE(Read(folder.Set("a.fit", FitFile(kMessages + "\x05"))));
    EXPECT_THAT(err.text, StartsWith("Exception decoding file: "));
    // The bytes are changed before FitFile wraps them, so that they get past the checks of the
    // file and reach the decoder. Results are ignored: it is enough that each Read returns.
    ForEachMutation(kMessages, 300,
                    [&](const std::string& bytes) { Read(folder.Set("a.fit", FitFile(bytes))); });
}

}  // namespace
