/*
 * Records the streams that a game plays on the sound server, mixes them and writes them in blocks
 * of 20 ms. One task runs Capture: each pass serves the server for about 10 ms, whose callbacks
 * find the game's streams and fill their sample lists, and then writes the blocks that the clock
 * calls due. The voices have no lock, so the callbacks must come on that task's thread; other
 * threads reach it through the atomics and the signal in GameAudio.
 */
#include "platform/recorder/game_audio.hpp"
#include <map>
#include "base/core/text.hpp"
#include "platform/recorder/capture_capabilities.hpp"
#include "platform/system/linux/sound_server.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::recorder {

namespace {

// The values of all channels are counted, so half of this is 10 ms of sound.
constexpr std::size_t block_samples = audio_rate / 50 * audio_channels;  // 20 ms
// In units of 100 ns, of which 200,000 make 20 ms.
constexpr std::int64_t block_time = 200'000;
constexpr std::size_t most_kept = 20 * block_samples;
// Up to 80 ms of sound in a pass of about 10 ms, so a task that fell behind catches up within a
// few passes.
constexpr int most_blocks_at_once = 4;
constexpr Duration pass = 10ms;
constexpr Duration delivery = 20ms;  // how late sound comes in
constexpr std::array<Duration, 4> retries = {500ms, 1500ms, 3s, 5s};

// Also true for a descendant of the game's process, up to 16 generations down. The limit ends the
// walk when the parents form a ring. A pid without an entry leads to 0, which start() rules out as
// a game.
bool is_of_game(std::uint32_t pid, std::uint32_t game) {
    std::map<std::uint32_t, std::uint32_t> parents;
    if (pid != game)
        for (const ProcessEntry& process : list_processes()) parents[process.pid] = process.parent;
    for (int generations = 0; pid != game && generations < 16; ++generations) pid = parents[pid];
    return pid == game;
}

// One of the streams that the game plays; they come and go.
struct Voice {
    HeldSound<pa_stream> stream;
    std::vector<std::int16_t> samples;
};

}

class GameAudio::Capture {
public:
    Capture(GameAudio& audio, Mp4Sink& sink, std::uint32_t game) : audio_(audio), sink_(sink), game_(game) {}

    void run(const Scope& scope) {
        TimePoint retry_at = now();
        std::size_t failures = 0;
        while (!scope.stopping()) {
            // The waits grow from 500 ms to 5 s and stay there. A connection that is lost later is
            // tried again at once, as retry_at has passed by then.
            if (!server_ && now() >= retry_at) {
                if (open(scope))
                    failures = 0;
                else
                    retry_at = now() + retries[std::min(failures++, retries.size() - 1)];
                // Raised after a failure too, so that start() doesn't wait out its 3 s.
                audio_.tried_.raise();
            }
            hear(scope);
            write_blocks();
        }
    }

private:
    static TimePoint now() { return system_clock().now(); }

    bool open(const Scope& scope) {
        auto server = std::make_unique<SoundServer>();
        if (!server->connect(scope)) return false;
        server_ = std::move(server);
        // The changes are subscribed to before the list is asked for, so a stream that starts in
        // between isn't missed. One that is reported both ways is taken once, thanks to hears().
        pa_context_set_subscribe_callback(server_->context(), note_change, this);
        HeldSound<pa_operation>(
            pa_context_subscribe(server_->context(), PA_SUBSCRIPTION_MASK_SINK_INPUT, nullptr, nullptr));
        HeldSound<pa_operation>(pa_context_get_sink_input_info_list(server_->context(), take_voice, this));
        audio_.open_ = true;
        return true;
    }

    void close() {
        // The streams go before the server on whose context they were made. The order of the
        // fields gives the same at destruction.
        voices_.clear();
        server_.reset();
        audio_.open_ = false;
    }

    void hear(const Scope& scope) {
        if (!server_) {
            static_cast<void>(scope.sleep(pass));
            return;
        }
        const TimePoint until = now() + pass;
        while (now() < until) {
            const auto left = std::chrono::duration_cast<std::chrono::microseconds>(until - now());
            const int wait_us = static_cast<int>(std::max<std::int64_t>(left.count(), 0));
            if (!server_->is_connected() || !server_->step(wait_us)) return close();
        }
        std::erase_if(voices_, [](const auto& voice) { return !is_alive(voice.second); });
    }

    static void note_change(pa_context*, pa_subscription_event_type_t event, std::uint32_t index, void* capture) {
        auto& self = *static_cast<Capture*>(capture);
        // New and changed streams are both asked about. A change may be a move to another output,
        // after which the old recording stream is dead and another is needed.
        if ((event & PA_SUBSCRIPTION_EVENT_TYPE_MASK) == PA_SUBSCRIPTION_EVENT_REMOVE)
            self.voices_.erase(index);
        else
            HeldSound<pa_operation>(
                pa_context_get_sink_input_info(self.server_->context(), index, take_voice, capture));
    }

    static void take_voice(pa_context*, const pa_sink_input_info* input, int, void* capture) {
        auto& self = *static_cast<Capture*>(capture);
        // The end of a list comes as a call without input.
        if (!input || self.hears(input->index)) return;
        const char* const pid = pa_proplist_gets(input->proplist, PA_PROP_APPLICATION_PROCESS_ID);
        const auto number = parse_u64(pid ? pid : "");
        if (number && is_of_game(static_cast<std::uint32_t>(*number), self.game_)) self.listen_to(input->index);
    }

    // When the game's sound moves to another output, the server ends the recorder's stream, and only that.
    bool hears(std::uint32_t index) const {
        const auto voice = voices_.find(index);
        return voice != voices_.end() && is_alive(voice->second);
    }
    // A stream that is still connecting counts as alive, so a second event doesn't open another
    // one beside it.
    static bool is_alive(const Voice& voice) { return PA_STREAM_IS_GOOD(pa_stream_get_state(voice.stream.get())); }

    void listen_to(std::uint32_t index) {
        constexpr pa_sample_spec form{.format = PA_SAMPLE_S16NE, .rate = audio_rate, .channels = audio_channels};
        pa_buffer_attr buffer;
        std::memset(&buffer, 0xff, sizeof buffer);  // as the server likes
        // Sound is asked for in pieces of 10 ms, half a block.
        buffer.fragsize = block_samples / 2 * sizeof(std::int16_t);
        HeldSound<pa_stream> stream(pa_stream_new(server_->context(), "Recording", &form, nullptr));
        // This has to come before connecting, and it limits the recording to one stream instead of
        // all that the output plays.
        if (!stream || pa_stream_set_monitor_stream(stream.get(), index) < 0) return;
        pa_stream_set_read_callback(stream.get(), take_samples, this);
        if (pa_stream_connect_record(stream.get(), nullptr, &buffer, PA_STREAM_ADJUST_LATENCY) < 0) return;
        voices_[index].stream = std::move(stream);
    }

    static void take_samples(pa_stream* stream, std::size_t, void* capture) {
        auto& self = *static_cast<Capture*>(capture);
        const auto voice =
            std::ranges::find_if(self.voices_, [&](const auto& v) { return v.second.stream.get() == stream; });
        const void* data = nullptr;
        std::size_t size = 0;
        // A gap has a size but no data, and it must be dropped like data, or the next peek would
        // give it again. A size of 0 means that nothing is left.
        while (pa_stream_peek(stream, &data, &size) >= 0 && size > 0) {
            if (voice != self.voices_.end())
                self.keep(voice->second.samples, static_cast<const std::int16_t*>(data), size / sizeof(std::int16_t));
            pa_stream_drop(stream);
        }
    }

    // Without data the server has lost some.
    void keep(std::vector<std::int16_t>& samples, const std::int16_t* data, std::size_t count) {
        if (!audio_.begun_) return;
        // What arrives within 20 ms after a pause was played during it: with a resume at 1000 ms,
        // sound that comes at 1015 ms turns silent and that at 1020 ms is kept.
        const bool from_pause = audio_.paused_ || now() < audio_.resumed_at_.load() + delivery;
        if (data && !from_pause) {
            samples.insert(samples.end(), data, data + count);
            audio_.captured_ = true;
        } else {
            // Zeros of the same length keep the later sound in its place.
            samples.resize(samples.size() + count);
        }
        if (samples.size() > most_kept)
            samples.erase(samples.begin(), samples.end() - static_cast<std::ptrdiff_t>(most_kept));
    }

    void write_blocks() {
        if (!audio_.begun_) return;
        if (!origin_) origin_ = now();
        // Only whole blocks count: 65 ms after the origin 3 are due, so with 1 written, two more
        // go out at 200,000 and 400,000. Pauses count as well, which keeps the sound with the
        // clock.
        const auto due = static_cast<std::uint64_t>((now() - *origin_) / 20ms);
        for (int count = 0; audio_.packets_ < due && count < most_blocks_at_once; ++count) {
            const auto time = static_cast<std::int64_t>(audio_.packets_) * block_time;
            if (!sink_.write_audio_samples(next_block(), time)) return;
            ++audio_.packets_;
        }
    }

    // Of all that the game plays at once. What hasn't come in yet is silence.
    std::array<std::int16_t, block_samples> next_block() {
        std::array<std::int16_t, block_samples> block{};
        for (auto& [index, voice] : voices_) {
            // A voice with less than a block stays out of this one and keeps what it has for the
            // next.
            if (voice.samples.size() < block_samples) continue;
            // Sums stop at the ends of the range: 30,000 and 10,000 give 32,767 instead of
            // wrapping round to a negative value.
            for (std::size_t i = 0; i < block_samples; ++i)
                block[i] = static_cast<std::int16_t>(std::clamp(block[i] + voice.samples[i], INT16_MIN, INT16_MAX));
            voice.samples.erase(voice.samples.begin(), voice.samples.begin() + block_samples);
        }
        return block;
    }

    GameAudio& audio_;
    Mp4Sink& sink_;
    const std::uint32_t game_;
    std::optional<TimePoint> origin_;
    std::unique_ptr<SoundServer> server_;
    std::map<std::uint32_t, Voice> voices_;  // by the server's number
};

std::unique_ptr<GameAudio> GameAudio::start(const StartRequest& request, Mp4Sink& sink) {
    std::unique_ptr<GameAudio> audio(new GameAudio);
    audio->wanted_ = request.audio_preference == AudioCapturePreference::game_audio;
    // Without a task open_ stays false, so backend() says disabled, and warning() speaks if sound
    // was wanted.
    if (!audio->wanted_ || !sink.has_audio_stream() || request.target_pid == 0) return audio;
    // Capture refers to the audio and the sink, so both have to outlast the task.
    audio->tasks_.start("recorder audio", [&audio = *audio, &sink, game = request.target_pid](const Scope& scope) {
        Capture(audio, sink, game).run(scope);
    });
    static_cast<void>(audio->tried_.wait(Scope().within(3s)));
    return audio;
}

bool can_record_game_sound_alone() {
    constexpr Duration patience = 1s;  // a server that runs answers at once
    return SoundServer().connect(Scope().within(patience)).has_value();
}

void GameAudio::resume() {
    // Set before the pause ends, since keep() looks at paused_ first and could otherwise judge by
    // the time of an earlier resume.
    resumed_at_ = system_clock().now();
    paused_ = false;
}

AudioCaptureBackend GameAudio::backend() const {
    return open_ ? AudioCaptureBackend::game_alone : AudioCaptureBackend::disabled;
}

std::optional<std::string> GameAudio::warning() const {
    if (!wanted_ || open_) return {};
    return "game_audio_unavailable_muted";
}

}
