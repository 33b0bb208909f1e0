#include "coach/voice/voice_samples.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/line_source.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/voice_lease.hpp"
#include "coach/voice/voice_profile.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "coach_voice_sample_v1";

Json refused(std::string_view reason) { return Json::object({{"granted", false}, {"reason", reason}}); }

// Why no voice can be tried out now; empty when one can.
std::string_view sample_block_reason(const CoachVoiceState& state, std::uint64_t now, bool in_game) {
    constexpr std::uint64_t ticks_are_late_ms = 3000;
    if (now < state.interrupt_until_ms || state.interrupt_window_end_ms >= now) return "user_input";
    if (state.last_busy_mark_ms >= now || now < state.busy_until_ms) return "player_busy";
    const bool knows_match = ms_since(state.last_tick_at_ms, now) < ticks_are_late_ms && !state.game_id.empty();
    return !in_game || knows_match ? "" : "match_context_unavailable";
}

class SampleCall {
public:
    explicit SampleCall(const VoiceCall& call)
        : call_(call),
          token_(text_of(call.payload["token"])),
          match_(voice_history_scope(call.context)),
          in_game_(is_playing(bridge::current_gameflow_phase(call.context.bridge))),
          now_(call.now_ms()),
          is_visible_(call.windows.is_visible(call.window)),
          state_(coach_voice_state().lock()) {}

    Result<Json> run(std::string_view action) {
        if (action == "release") return release();
        if (!is_visible_) return fail("voice_surface_unavailable");
        const std::string_view blocked = sample_block_reason(*state_, now_, in_game_);
        if (action == "request") return request(blocked);
        VoiceSample* sample = own_sample();
        if (!sample || sample->match != match_ || now_ >= sample->expires_at_ms) return refused("sample_expired");
        if (!blocked.empty()) return refused(blocked);
        if (action == "claim") return claim(*sample);
        if (action == "renew") return renew();
        return fail("invalid_voice_sample_action");
    }

private:
    VoiceSample* own_sample() {
        const auto found = state_->voice_samples.find(call_.window);
        return found != state_->voice_samples.end() && found->second.token == token_ ? &found->second : nullptr;
    }
    bool has_lease() const {
        const auto& playing = state_->current_playback;
        return playing && playing->label == call_.window && playing->token == token_ &&
               playing->payload["schemaVersion"].as_text() == schema;
    }
    // Whoever neither renewed nor released the voice in time has lost it.
    bool somebody_speaks() const {
        return state_->current_playback && now_ < state_->current_playback->playing_until_ms;
    }

    Result<Json> request(std::string_view blocked) {
        constexpr std::uint64_t offered_ms = 15'000;
        const Json& voice = call_.payload["voiceId"];
        if (!is_profile_voice_id(text_of(voice))) return fail("invalid_voice_profile");
        if (!blocked.empty()) return fail(std::string(blocked));
        if (somebody_speaks()) return fail("audio_busy");

        const std::string token = fmt::format("sample:{}:{}", now_, ++state_->voice_sample_count);
        const std::uint64_t expires_at = now_ + offered_ms;
        state_->voice_samples.insert_or_assign(
            std::string(call_.window), VoiceSample{.token = token, .match = match_, .expires_at_ms = expires_at});
        const std::string_view locale = locale_for(call_.payload["locale"].as_text() == "en-US");
        return Json::object({{"token", token},
                             {"expiresAtMs", expires_at},
                             {"voiceId", voice},
                             {"locale", locale},
                             {"text", native_text(locale, "voice_sample")}});
    }

    Json claim(VoiceSample& sample) {
        constexpr std::uint64_t longest_ms = 8000;
        if (has_lease() && somebody_speaks()) return Json::object({{"granted", true}});
        if (sample.consumed) return refused("sample_consumed");
        if (somebody_speaks()) return refused("audio_busy");
        sample.consumed = true;
        sample.expires_at_ms = std::min(sample.expires_at_ms, now_ + longest_ms);
        state_->current_playback = {.label = std::string(call_.window),
                                    .token = std::string(token_),
                                    .payload = Json::object({{"schemaVersion", schema}}),
                                    .playing_until_ms = now_ + voice_lease_ms};
        return Json::object({{"granted", true}});
    }

    Json renew() {
        if (!has_lease() || !somebody_speaks()) return refused("sample_expired");
        state_->current_playback->playing_until_ms = now_ + voice_lease_ms;
        return Json::object({{"granted", true}});
    }

    Json release() {
        if (has_lease()) state_->current_playback.reset();
        if (own_sample()) state_->voice_samples.erase(state_->voice_samples.find(call_.window));
        return Json::object({{"ok", true}});
    }

    const VoiceCall& call_;
    const std::string_view token_;
    const VoiceHistoryScope match_;
    const bool in_game_;
    const std::uint64_t now_;
    const bool is_visible_;
    const decltype(coach_voice_state().lock()) state_;  // last: what is asked of others takes locks of its own
};

}

Result<Json> run_voice_sample_operation(const VoiceCall& call) {
    if (!call.context.application.managed().find<LineSource>()) return fail("runtime_unavailable");
    forget_closed_window(call.windows);
    return SampleCall(call).run(text_of(call.payload["action"]));
}

}
