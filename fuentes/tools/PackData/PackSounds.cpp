/*
 * Turns each line of a list into a WAV file, either by computing tones or by having a synthesizer
 * speak. A line of two cells goes through AppendTone, one tone after another into the same
 * samples, and a line of three goes through Speak. Both yield bare 16-bit samples, to which Wav
 * adds the header.
 */
#include <algorithm>
#include <numbers>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The program's sounds, played or spoken as sounds.txt says, into WAV files of 16 bits, mono.

namespace {

using namespace words;

const Path kSounds = "symbols/sounds.txt";
constexpr int kSamplesPerSecond = 22050, kLoudness = 20000;
constexpr double kFadeSamples = 150;  // without it each tone begins and ends with a click
constexpr double kLongestToneMs = 10000;

// Writes the lowest byte first, as WAV requires: 22050 in 2 bytes becomes 0x22, 0x56. Negative
// samples come out in two's complement.
void Put(std::string& bytes, int value, int size) {
    for (int i = 0; i < size; i++) bytes += char(value >> 8 * i);
}

// Takes "440:100", a steady pitch, or "400>800:200", a glide; without ">" front and back are the
// same cell. Nothing is appended when it returns false.
bool AppendTone(std::string& samples, const std::string& tone) {
    const std::vector<std::string> parts = Split(tone, ':'), pitches = Split(parts[0], '>');
    double from = 0, to = 0, ms = 0;
    if (parts.size() != 2 || !Number(pitches.front(), from) || !Number(pitches.back(), to) ||
        !Number(parts[1], ms) || ms <= 0 || ms > kLongestToneMs)
        return false;
    // 100 ms make 2205 samples, and a fraction of a sample is dropped.
    const int count = int(ms * kSamplesPerSecond / 1000);
    double phase = 0;
    for (int i = 0; i < count; i++) {
        // The phase is summed up step by step, so the wave stays unbroken while the pitch glides.
        // A pitch of 0 leaves it at 0, which gives silence.
        phase += 2 * std::numbers::pi * std::lerp(from, to, double(i) / count) / kSamplesPerSecond;
        // Rises over 150 samples, about 7 ms, and falls likewise. A tone under 300 samples never
        // gets to full loudness: 200 samples peak at two thirds.
        const double fade = std::min({1.0, i / kFadeSamples, (count - i) / kFadeSamples});
        Put(samples, int(kLoudness * fade * std::sin(phase)), 2);
    }
    return true;
}

std::string Wav(const std::string& samples) {
    constexpr int kFormatSize = 16, kPcm = 1, kChannels = 1, kSampleSize = 2, kHeaderRest = 36;
    std::string file = "RIFF";
    // This size leaves out the first 8 of the 44 header bytes: 4410 bytes of samples give 4446.
    Put(file, kHeaderRest + int(samples.size()), 4);
    file += "WAVEfmt ";
    Put(file, kFormatSize, 4);
    for (const int value : {kPcm, kChannels}) Put(file, value, 2);
    for (const int value : {kSamplesPerSecond, kSamplesPerSecond * kSampleSize}) Put(file, value, 4);
    for (const int value : {kSampleSize, 8 * kSampleSize}) Put(file, value, 2);
    file += "data";
    Put(file, int(samples.size()), 4);
    return file + samples;
}

// What the synthesizer streams has this program's format, but no lengths in its header.
std::string Speak(Packing& p, const std::string& voice, const std::string& words) {
    constexpr size_t kHeaderSize = 44;
    const std::string wave = p.Convert(words, {"espeak-ng", "-v", voice, "-s", "155", "--stdin", "--stdout"});
    // The limit keeps substr from throwing when the output is shorter than a header; the result is
    // then empty.
    return wave.substr(std::min(kHeaderSize, wave.size()));
}

const Packer packer("Sounds", {kSounds}, [](Packing& p) {
    for (const PackLine& line : p.Lines(kSounds)) {
        const std::vector<std::string> parts = Split(line.text, '|');
        std::string samples;
        const auto append = [&](const std::string& tone) {
            // Empty pieces between spaces count as good. The first bad tone ends the loop, and the
            // line is reported instead of written.
            return tone.empty() || AppendTone(samples, tone);
        };
        if (parts.size() == 3) samples = Speak(p, parts[1], parts[2]);
        if (parts.size() == 3 || (parts.size() == 2 && std::ranges::all_of(Split(parts[1], ' '), append)))
            p.Write("symbols/sounds/" + parts[0] + ".wav", Wav(samples));
        else
            p.Error(kSounds, line.number, "this line isn't: name | hertz:milliseconds ...");
    }
});

}  // namespace
