#include "services/voice/auto_listen.hpp"
#include <atomic>
#include <deque>
#include "base/core/log.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::voice_activity"};
constexpr std::size_t most_waiting_chunks = 12, most_segments = 3;
constexpr std::size_t shortest_utterance = 1024;  // samples; anything less is a cough
constexpr Duration between_checks = 2s;

}

// What a session has heard. It stays when the microphone changes.
struct AutoListen::Heard {
    Heard(std::string id, Clock& time) : session_id(std::move(id)), clock(time) {}

    void keep(const std::vector<float>& utterance) {
        if (utterance.size() < shortest_utterance) return;
        const std::uint64_t number = ++segment_count;
        SpeechSegment segment{.session_id = session_id,
                              .segment_id = fmt::format("{}:{}", session_id, number),
                              .speech = captured_speech(utterance),
                              .ended_at_ms = clock.unix_ms_u64(),
                              .ready_at = clock.now()};
        const auto waiting = segments.lock();
        if (waiting->size() == most_segments) waiting->pop_front();
        waiting->push_back(std::move(segment));
    }

    const std::string session_id;
    Clock& clock;
    Guarded<std::deque<SpeechSegment>> segments;
    Guarded<std::string> last_error;
    std::atomic<std::uint64_t> segment_count = 0, dropped_chunks = 0;
    std::atomic<bool> speech_started = false;
};

// One microphone that is listened to, and the thread that looks for speech in it
class AutoListen::Capture {
public:
    Capture(Heard& heard, std::unique_ptr<SpeechDetector> detector) : heard_(heard), detector_(std::move(detector)) {}
    ~Capture() {
        stream_.recording = {};
        chunks_.close();  // what has come in is still looked through
        segmenter_.join();
    }
    Capture(const Capture&) = delete;

    Result<> open(const SoundSource& source, std::string_view device_key) {
        const MicrophoneListener listener{.heard = [this](SoundSamples samples) { gather(samples); },
                                          .lost =
                                              [this] {
                                                  *heard_.last_error.lock() = voice_text("microphone_lost");
                                                  is_lost_ = true;
                                              }};
        stream_ = TRY(open_voice_input_stream(source, device_key, listener));
        segmenter_ = tasks_.start("voice activity", [this, signals = stream_.target.device.cancels_echo](const Scope&) {
            find_speech(signals);
        });
        return {};
    }

    CaptureTarget& target() { return stream_.target; }
    bool is_lost() const { return is_lost_; }

private:
    // What comes in small pieces mustn't fill the queue.
    void gather(SoundSamples samples) {
        gathered_.insert(gathered_.end(), samples.begin(), samples.end());
        if (gathered_.size() >= SpeechDetector::window && !chunks_.offer(std::exchange(gathered_, {})))
            ++heard_.dropped_chunks;
    }

    void find_speech(bool signals_speech) {
        std::vector<float> pending;
        while (const auto chunk = chunks_.pop(Scope())) {
            pending.insert(pending.end(), chunk->begin(), chunk->end());
            SoundSamples left = pending;
            for (; left.size() >= SpeechDetector::window; left = left.subspan(SpeechDetector::window)) {
                detector_->take(left.first(SpeechDetector::window));
                if (signals_speech) note_speech();
                keep_utterances();
            }
            pending.erase(pending.begin(), pending.end() - static_cast<std::ptrdiff_t>(left.size()));
        }
        if (!pending.empty()) {
            pending.resize(SpeechDetector::window);
            detector_->take(pending);
        }
        detector_->end();
        keep_utterances();
    }

    // A whole second of speech is no cough, and no word in between.
    void note_speech() {
        constexpr std::size_t second = microphone_sample_rate / SpeechDetector::window + 1;
        if (!detector_->hears_speech())
            speaking_windows_ = 0;
        else if (speaking_windows_++ == second)
            heard_.speech_started = true;
    }

    void keep_utterances() {
        while (const auto utterance = detector_->next_utterance()) heard_.keep(*utterance);
    }

    Heard& heard_;
    const std::unique_ptr<SpeechDetector> detector_;
    std::vector<float> gathered_;  // by the microphone's thread
    Queue<std::vector<float>> chunks_{most_waiting_chunks};
    std::atomic<bool> is_lost_ = false;
    std::size_t speaking_windows_ = 0;
    VoiceInputStream stream_;
    TaskPool tasks_;
    Task segmenter_;
};

struct AutoListen::Session {
    Session(std::string id, std::string_view device, Clock& clock)
        : heard(std::move(id), clock), device_key(normalize_device_key(device)), checked_at(clock.now()) {}
    const std::string& id() const { return heard.session_id; }

    Heard heard;
    const std::string device_key;
    TimePoint checked_at;
    std::unique_ptr<Capture> capture;
};

AutoListen::AutoListen(Parts parts) : parts_(std::move(parts)) {}
AutoListen::~AutoListen() = default;

Result<std::unique_ptr<AutoListen::Capture>> AutoListen::open(Session& session) const {
    auto detector = parts_.make_detector();
    if (!detector) return fail(voice_text("detector_not_started"));
    auto capture = std::make_unique<Capture>(session.heard, *std::move(detector));
    TRY(capture->open(parts_.source, session.device_key));
    return capture;
}

Result<Json> AutoListen::start_voice_activity_session(std::string_view session_id, std::string_view device_key) {
    const std::string id = voice_id(session_id);
    if (id.empty()) return fail(voice_text("session_without_id"));
    TRY(parts_.check_model());
    const auto current = session_.lock();
    *current = {};
    auto session = std::make_unique<Session>(id, device_key, parts_.clock);
    session->capture = TRY(open(*session));
    *current = std::move(session);
    return status_of(current->get());
}

Json AutoListen::stop_voice_activity(std::string_view session_id) {
    const std::string id = voice_id(session_id);
    const auto current = session_.lock();
    if (*current && (id.empty() || (*current)->id() == id)) *current = {};
    return status_of(current->get());
}

Json AutoListen::voice_activity_status() const { return status_of(session_.lock()->get()); }

Result<std::optional<SpeechSegment>> AutoListen::take_voice_activity_segment(std::string_view session_id) {
    const std::string id = voice_id(session_id);
    if (id.empty()) return fail(voice_text("session_without_id"));
    const auto current = session_.lock();
    if (!*current) return std::nullopt;
    Session& session = **current;
    if (session.id() != id) return fail(voice_text("session_over"));
    keep_microphone(session);
    const auto segments = session.heard.segments.lock();
    if (segments->empty()) return std::nullopt;
    SpeechSegment oldest = std::move(segments->front());
    segments->pop_front();
    return oldest;
}

// The device may have been unplugged, or the default be another one by now.
void AutoListen::keep_microphone(Session& session) const {
    const TimePoint now = parts_.clock.now();
    const bool is_lost = session.capture->is_lost();
    if (!is_lost && now - session.checked_at < between_checks) return;
    session.checked_at = now;
    const auto set_error = [&](std::string text) { *session.heard.last_error.lock() = std::move(text); };
    auto wanted = resolve_capture_target(parts_.source, session.device_key);
    if (!wanted) return set_error(wanted.error().text());
    if (!is_lost && wanted->device.key == session.capture->target().device.key) {
        session.capture->target() = *std::move(wanted);
        return set_error("");
    }
    auto fresh = open(session);
    if (!fresh) return set_error(voice_text("microphone_not_recovered", fmt::arg("failure", fresh.error().text())));
    session.capture = *std::move(fresh);  // and only now the old one ends
    session.heard.speech_started = false;
    set_error("");
    log::info(target, "companion microphone capture recovered");
}

bool AutoListen::take_voice_activity_speech_start(std::string_view session_id) {
    const auto current = session_.lock();
    return *current && (*current)->id() == voice_id(session_id) && (*current)->capture->target().device.cancels_echo &&
           (*current)->heard.speech_started.exchange(false);
}

Json AutoListen::status_of(const Session* session) const {
    const bool installed = parts_.check_model().has_value();
    const bool listening = session != nullptr;
    const CaptureTarget none;
    const CaptureTarget& capture = session ? session->capture->target() : none;
    return Json::object({{"schemaVersion", "tarnivel_companion_voice_activity_status_v1"},
                         {"modelInstalled", installed},
                         {"canInstall", !listening && !installed},
                         {"listening", listening},
                         {"generation", session ? session->id() : ""},
                         {"pendingSegments", session ? session->heard.segments.lock()->size() : 0},
                         {"droppedAudioChunks", session ? session->heard.dropped_chunks.load() : 0},
                         {"requestedDeviceKey", session ? session->device_key : ""},
                         {"activeDeviceKey", capture.device.key},
                         {"activeDeviceLabel", capture.device.label},
                         {"deviceFallbackUsed", capture.fallback_used},
                         {"deviceCatalogFingerprint", capture.fingerprint},
                         {"captureBackend", session ? "pulseaudio" : ""},
                         {"echoCancellationActive", capture.device.cancels_echo},
                         {"lastError", session ? session->heard.last_error.copy() : ""},
                         {"message", listening   ? voice_text("listening")
                                     : installed ? voice_text("listening_ready")
                                                 : voice_text("listening_needs_download")}});
}

}
