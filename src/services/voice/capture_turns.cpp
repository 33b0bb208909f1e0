#include "services/voice/capture_turns.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::voice_capture"};
constexpr Duration longest_turn = 30s, shortest_turn = 500ms;
constexpr std::size_t most_samples = 30 * microphone_sample_rate;

}

struct CaptureTurns::Turn {
    explicit Turn(std::string name) : id(std::move(name)) {}
    ~Turn() { limit.request_stop(); }

    void hear(SoundSamples samples) {
        const auto all = sound.lock();
        const auto taken = samples.first(std::min(samples.size(), most_samples - all->size()));
        all->insert(all->end(), taken.begin(), taken.end());
    }
    void close() { *microphone.lock() = {}; }

    const std::string id;
    TimePoint started_at;
    Guarded<std::vector<float>> sound;
    Guarded<std::unique_ptr<MicrophoneRecording>> microphone;  // ends before what it fills
    Task limit;
};

Json CaptureResult::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_voice_capture_result_v1"},
                         {"success", success()},
                         {"turnId", turn_id},
                         {"audioBase64", speech.audio_base64},
                         {"mimeType", "audio/wav"},
                         {"durationMs", speech.duration_ms},
                         {"sampleRate", microphone_sample_rate},
                         {"reason", reason()}});
}

CaptureTurns::CaptureTurns(const SoundSource& source, TaskPool& tasks) : source_(source), tasks_(tasks) {}
CaptureTurns::~CaptureTurns() = default;

Result<> CaptureTurns::start_voice_capture(std::string_view turn_id, std::string_view device_key) {
    const std::string id = voice_id(turn_id);
    if (id.empty()) return fail(voice_text("turn_without_id"));
    const auto current = turn_.lock();
    *current = {};
    const auto turn = std::make_shared<Turn>(id);
    auto opened = TRY(open_voice_input_stream(
        source_, device_key,
        {.heard = [turn = turn.get()](SoundSamples samples) { turn->hear(samples); },
         .lost =
             [] {
                 log::warn(target, "companion voice capture stream error", {{"error", "microphone lost"}});
             }}));
    *turn->microphone.lock() = std::move(opened.recording);
    turn->started_at = tasks_.clock().now();
    // The page that would complete the turn may have gone. What was said until then stays.
    turn->limit = tasks_.start("voice capture limit", [forgotten = std::weak_ptr(turn)](const Scope& scope) {
        if (!scope.sleep(longest_turn)) return;
        if (const auto open = forgotten.lock()) open->close();
    });
    *current = turn;
    return {};
}

Result<CaptureResult> CaptureTurns::complete_voice_capture(std::string_view turn_id) {
    const std::string id = voice_id(turn_id);
    if (id.empty()) return fail(voice_text("turn_without_id"));
    std::shared_ptr<Turn> turn;
    {
        const auto current = turn_.lock();
        if (!*current) return fail(voice_text("no_turn"));
        if ((*current)->id != id) return fail(voice_text("turn_over"));
        turn = std::exchange(*current, {});
    }
    turn->close();
    const auto sound = turn->sound.lock();
    CaptureResult result{.turn_id = id};
    const auto recorded = sound->size() * 1000ms / microphone_sample_rate;
    const auto lasted = std::chrono::duration_cast<std::chrono::milliseconds>(
        std::min(std::max<Duration>(tasks_.clock().now() - turn->started_at, recorded), longest_turn));
    if (lasted >= shortest_turn && !sound->empty()) result.speech = captured_speech(*sound);
    result.speech.duration_ms = static_cast<std::uint64_t>(lasted.count());
    return result;
}

bool CaptureTurns::cancel_voice_capture(std::string_view turn_id) {
    const std::string id = voice_id(turn_id);
    const auto current = turn_.lock();
    if (!*current || (!id.empty() && (*current)->id != id)) return false;
    *current = {};
    return true;
}

}
