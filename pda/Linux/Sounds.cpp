// Plays sounds in the background, one after the other.
#include <alsa/asoundlib.h>
#include <sndfile.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <fstream>
#include <iterator>
#include <mutex>
#include <optional>
#include <thread>

#include "base/Sound.h"
#include "base/System.h"

namespace {

using Clock = std::chrono::steady_clock;

// Counted from Add(); a request still waiting after that is dropped unplayed.
constexpr auto kLongestWait = std::chrono::seconds(5);
constexpr int kMostChannels = 8, kLowestRate = 1000, kHighestRate = 192000;
constexpr unsigned kLatencyUs = 100000;
constexpr int kBlocksASecond = 20;

// A sound file in memory, read block by block.
class Clip {
public:
    // The library keeps this as the callbacks' argument, so a clip must never move: it isn't
    // copied, and requests hold it by pointer.
    explicit Clip(std::string bytes) : bytes_(std::move(bytes)) {
        SF_VIRTUAL_IO io{Length, Seek, Read, nullptr, Tell};
        static std::mutex opening;  // the library keeps the last error for all threads
        const std::scoped_lock lock(opening);
        file_ = sf_open_virtual(&io, SFM_READ, &info_, this);
    }
    ~Clip() {
        if (file_) sf_close(file_);
    }
    Clip(const Clip&) = delete;

    // Must be true before NextBlock(): file_ is null for unreadable bytes, and the lowest rate of
    // 1000 still gives blocks of 50 frames, so the size asked for is never zero.
    bool IsPlayable() const {
        return file_ && info_.channels >= 1 && info_.channels <= kMostChannels &&
               info_.samplerate >= kLowestRate && info_.samplerate <= kHighestRate;
    }
    std::pair<int, int> Format() const { return {info_.samplerate, info_.channels}; }

    std::vector<int16_t> NextBlock(int volume) {  // empty at the end
        // The division comes first to keep whole frames: 22050 in stereo gives 1102 * 2 = 2204
        // samples, while 22050 * 2 / 20 would give 2205, which ends in half a frame.
        std::vector<float> read(size_t(info_.samplerate / kBlocksASecond * info_.channels));
        read.resize(
            size_t(std::max<sf_count_t>(sf_read_float(file_, read.data(), sf_count_t(read.size())), 0)));
        // Volume 50 makes 16383.5, so a sample of 1.0 becomes 16383.
        const float scale = INT16_MAX * float(std::clamp(volume, 0, 100)) / 100;
        std::vector<int16_t> samples;
        // NaN is the one value unequal to itself; it becomes silence, as its conversion to a whole
        // number is undefined.
        for (const float sample : read)
            samples.push_back(sample == sample ? int16_t(std::clamp(sample, -1.0f, 1.0f) * scale)
                                               : int16_t{0});
        return samples;
    }

private:
    static Clip& Of(void* clip) { return *static_cast<Clip*>(clip); }
    static sf_count_t Length(void* clip) { return sf_count_t(Of(clip).bytes_.size()); }
    static sf_count_t Tell(void* clip) { return Of(clip).position_; }
    static sf_count_t Seek(sf_count_t offset, int whence, void* clip) {
        const sf_count_t origin = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? Tell(clip) : Length(clip);
        // Held between 0 and the length, so Read() never counts a negative rest.
        return Of(clip).position_ = std::clamp<sf_count_t>(origin + offset, 0, Length(clip));
    }
    static sf_count_t Read(void* to, sf_count_t count, void* clip) {
        count = std::clamp<sf_count_t>(count, 0, Length(clip) - Tell(clip));
        std::memcpy(to, Of(clip).bytes_.data() + Tell(clip), size_t(count));
        Of(clip).position_ += count;
        return count;
    }

    const std::string bytes_;
    sf_count_t position_ = 0;
    SF_INFO info_{};
    SNDFILE* file_ = nullptr;
};

// The sound device, open for one format. Clips that share it follow each other without a gap.
class Output {
public:
    explicit Output(std::pair<int, int> rateAndChannels) : format(rateAndChannels) {
        constexpr auto kSamples =
            std::endian::native == std::endian::little ? SND_PCM_FORMAT_S16_LE : SND_PCM_FORMAT_S16_BE;
        if (snd_pcm_open(&device_, "default", SND_PCM_STREAM_PLAYBACK, 0) < 0) device_ = nullptr;
        // The 1 lets ALSA convert a rate the device lacks. Where opening or setting up fails,
        // works_ is false and Write() refuses everything.
        works_ = device_ &&
                 snd_pcm_set_params(device_, kSamples, SND_PCM_ACCESS_RW_INTERLEAVED, unsigned(format.second),
                                    unsigned(format.first), 1, kLatencyUs) == 0;
    }
    ~Output() {
        // Waits until the buffered sound has been heard; closing alone would cut off the last
        // tenth of a second.
        if (works_) snd_pcm_drain(device_);
        if (device_) snd_pcm_close(device_);
    }
    Output(const Output&) = delete;

    bool Write(const std::vector<int16_t>& samples) {
        const size_t channels = size_t(format.second), frames = samples.size() / channels;
        // ALSA may take fewer frames than offered. After an error such as an underrun the same
        // frames are tried again, and if recovery fails the device is given up.
        for (size_t done = 0; works_ && done < frames;) {
            const snd_pcm_sframes_t written =
                snd_pcm_writei(device_, &samples[done * channels], frames - done);
            if (written >= 0)
                done += size_t(written);
            else
                works_ = snd_pcm_recover(device_, int(written), 1) >= 0;
        }
        // False for an empty block too, which is how PlayAll() notices a clip's end.
        return works_ && frames > 0;
    }

    const std::pair<int, int> format;

private:
    snd_pcm_t* device_ = nullptr;
    bool works_ = false;
};

// A machine without sound is no error to tell on the terminal.
void KeepQuiet(const char*, int, const char*, int, const char*, ...) {}

class Player {
public:
    Player() { snd_lib_error_set_handler(KeepQuiet); }
    ~Player() {
        // Set before the join: the thread stops after its present block and Next() empties the
        // queue.
        stopping_ = true;
        if (thread_.joinable()) thread_.join();
    }

    bool Add(const std::vector<std::string>& files, int volume, WhenBusy whenBusy) {
        Request request{{}, volume, Clock::now()};
        // Opened before taking the mutex, so the playing thread doesn't wait for it. Unplayable
        // files are left out.
        for (const std::string& bytes : files)
            if (auto clip = std::make_unique<Clip>(bytes); clip->IsPlayable())
                request.clips.push_back(std::move(clip));

        const std::scoped_lock lock(mutex_);
        if (request.clips.empty() || (busy_ && whenBusy == WhenBusy::Drop)) return false;
        waiting_.push_back(std::move(request));
        if (busy_.exchange(true)) return true;
        // busy_ was false, so the old thread has left Next() for good and needs the mutex no more:
        // this join can't deadlock.
        if (thread_.joinable()) thread_.join();
        thread_ = std::thread(&Player::PlayAll, this);
        return true;
    }

    bool IsBusy() const { return busy_; }

private:
    struct Request {
        std::vector<std::unique_ptr<Clip>> clips;
        int volume;
        Clock::time_point made;
    };

    std::optional<Request> Next() {
        const std::scoped_lock lock(mutex_);
        std::erase_if(waiting_,
                      [this](const Request& r) { return stopping_ || Clock::now() - r.made > kLongestWait; });
        // Cleared under the mutex, so Add() either finds the thread still fetching or starts a new
        // one; no request is stranded.
        if (waiting_.empty()) return busy_ = false, std::nullopt;
        Request next = std::move(waiting_.front());
        waiting_.pop_front();
        return next;
    }

    void PlayAll() {
        while (const std::optional<Request> request = Next()) {
            // Lives for one request, so its sound has drained before Next() is called again.
            std::optional<Output> output;
            for (const auto& clip : request->clips) {
                // emplace() destroys the old output first, so the device is drained and closed
                // before it is opened anew.
                if (!output || output->format != clip->Format()) output.emplace(clip->Format());
                while (!stopping_ && output->Write(clip->NextBlock(request->volume))) continue;
            }
        }
    }

    std::mutex mutex_;
    std::deque<Request> waiting_;
    std::atomic<bool> busy_ = false, stopping_ = false;
    std::thread thread_;
};

Player& ThePlayer() {
    static Player player;
    return player;
}

}  // namespace

bool PlaySoundClips(const std::vector<std::string>& clips, int volume, WhenBusy whenBusy) {
    return ThePlayer().Add(clips, volume, whenBusy);
}

bool IsSoundPlaying() { return ThePlayer().IsBusy(); }

bool iPhone_PlaySound(const TStringNomFitx& file, int volume) {
    VectorS<TStringNomFitx> one;
    one.Anyade(file);
    return iPhone_PlaySounds(one, volume);
}

bool iPhone_PlaySounds(const VectorS<TStringNomFitx>& files, int volume) {
    std::vector<std::string> clips;
    for (const TStringNomFitx& name : files) {
        // A file that can't be read gives an empty string, which Add() leaves out as unplayable.
        std::ifstream file(name.c_str(), std::ios::binary);
        clips.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    return PlaySoundClips(clips, volume, WhenBusy::Drop);
}
