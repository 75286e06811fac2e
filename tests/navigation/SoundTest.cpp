/*
 * Plays sounds through an ALSA configuration whose default device is a raw file, so that what
 * would be heard can be read back as samples. The suite's set-up writes that configuration before
 * the tests run, and the tests then play WAV files of one constant value or the program's own
 * sounds. Each check plays first and calls Heard afterwards, which waits, reads the file and
 * clears it for the next sound.
 */
#include <fstream>
#include <thread>

#include "base/Sound.h"
#include "document/WithDocument.h"
#include "navigation/services/TThreadPitidos.h"
#include "routing/guidance/NavigationSymbols.h"

namespace {

// The loudspeaker is a file, which each sound writes anew.
class Sounds : public WithDocument {
protected:
    static void SetUpTestSuite() {
        WithDocument::SetUpTestSuite();
        const Path config = std::filesystem::temp_directory_path() / "sound.conf";
        std::ofstream(config) << "pcm.default { type file; slave.pcm { type null }; file \""
                              << Speaker().string() << "\"; format raw }\n";
        // ALSA takes its configuration from this variable, so it has to be set before the first
        // sound opens the device.
        setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
    }
    static Path Speaker() { return std::filesystem::temp_directory_path() / "speaker.raw"; }

    // A tenth of a second of one value.
    TStringNomFitx Level(const char* name, int16_t value) {
        constexpr int32_t kSamples = 2205;
        // Eleven 32-bit little-endian words make the 44-byte WAV header: 16-bit mono, 22050
        // samples and so 44100 bytes a second, then 2 * 2205 = 4410 bytes of data.
        const int32_t header[] = {0x46464952, 36 + 2 * kSamples, 0x45564157,  0x20746D66,
                                  16,         0x00010001,        22050,       44100,
                                  0x00100002, 0x61746164,        2 * kSamples};
        std::ofstream file(docs / name, std::ios::binary);
        file.write(reinterpret_cast<const char*>(header), sizeof header);
        for (int i = 0; i < kSamples; i++) file.write(reinterpret_cast<const char*>(&value), sizeof value);
        return (docs / name).c_str();
    }
    // Waits until playing has ended, as the file is complete only then. A missing file gives an
    // empty vector, and the removal keeps a later call from returning an old sound.
    static std::vector<int16_t> Heard() {
        while (IsSoundPlaying()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        std::vector<int16_t> samples;
        std::ifstream file(Speaker(), std::ios::binary);
        for (int16_t sample; file.read(reinterpret_cast<char*>(&sample), sizeof sample);)
            samples.push_back(sample);
        std::filesystem::remove(Speaker());
        return samples;
    }
};

TEST_F(Sounds, AListPlaysWholeAndInOrderAtItsVolume) {
    VectorS<TStringNomFitx> files;
    files.Anyade(Level("one.wav", 8000)), files.Anyade(Level("two.wav", -16000));
    Config->Vistas.Volumen = 100;
    ASSERT_TRUE(ThreadPitidos->Ejecuta_WAVs(files, WAV_Voice));
    const std::vector<int16_t> loud = Heard();
    ASSERT_GT(loud.size(), 4000u);
    // The quarter points lie amid each file, away from the seam: of 4410 samples, index 1102
    // belongs to the first and 3307 to the second.
    EXPECT_NEAR(loud[loud.size() / 4], 8000, 10);
    EXPECT_NEAR(loud[loud.size() * 3 / 4], -16000, 10);

    Config->Vistas.Volumen_Voces = 50;
    ASSERT_TRUE(ThreadPitidos->Ejecuta_WAVs(files, WAV_Voice));
    const std::vector<int16_t> soft = Heard();
    ASSERT_EQ(soft.size(), loud.size());
    // Half of 8000 is 4000, so the bounds admit a linear halving or a steeper curve, but not the
    // full level.
    EXPECT_GT(soft[soft.size() / 4], 1000);
    EXPECT_LT(soft[soft.size() / 4], 4100);

    TThreadPitidos::SetSoundMute(true);
    // Mute is no failure: the call still returns true, and only the absence of samples shows it.
    EXPECT_TRUE(ThreadPitidos->Ejecuta_WAVs(files, WAV_Voice));
    EXPECT_TRUE(Heard().empty());
}

TEST_F(Sounds, TheProgramsOwnAreFoundByTheirBareNames) {
    TStringNomFitx turnLeft;  // an MP3 inside an archive
    ASSERT_TRUE(GetNavigateSound(NAV_TurnLeft, turnLeft));
    for (const char* name : {"beep.wav", "ruc.wav", "red_alert.wav", "offroute.wav", "current/splimit.wav",
                             "soundClick.wav", "soundMessageBox.wav", "soundMaxVelocityReached.wav",
                             "conngps_es.wav", "errorgps_en.wav", turnLeft.c_str()}) {
        EXPECT_TRUE(ThreadPitidos->Ejecuta_WAV(name, WAV_Alarm)) << name;
        EXPECT_GT(Heard().size(), 400u) << name;
    }
    EXPECT_FALSE(ThreadPitidos->Ejecuta_WAV("nothing.wav"));
}

}  // namespace
