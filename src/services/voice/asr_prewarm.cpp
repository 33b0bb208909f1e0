#include "services/voice/asr_prewarm.hpp"
#include "base/core/log.hpp"

namespace tarnivel::voice {

void AsrPrewarm::set_language(const std::optional<std::string>& language) {
    const auto state = state_.lock();
    if (state->language == language) return;
    state->language = language;
    state->last_hot_words.reset();
}

void AsrPrewarm::schedule_asr_prewarm() {
    if (!state_.lock()->language) return;
    const std::string hot_words = parts_.words_to_expect();
    // That answer waits while a microphone is being opened, so it is asked for only when something depends on it.
    if (!state_.lock()->is_behind(hot_words) || !parts_.is_allowed()) return;
    const auto state = state_.lock();
    if (!state->is_behind(hot_words)) return;
    state->in_flight = true;
    state->last_hot_words = hot_words;
    tasks_.start("speech models", [this, language = *state->language, hot_words](const Scope&) {
        run_asr_prewarm(language, hot_words);
    });
}

void AsrPrewarm::run_asr_prewarm(const std::string& language, const std::string& hot_words) {
    constexpr log::Target target{"tarnivel_app_lib::game_voice_input"};
    const AtExit done([this] { state_.lock()->in_flight = false; });
    if (state_.lock()->language != language || !parts_.is_allowed()) {
        state_.lock()->last_hot_words.reset();  // the next time counts again
        return;
    }
    const TimePoint started_at = parts_.clock.now();
    if (const auto loaded = parts_.load(hot_words, language); !loaded) {
        log::warn(target, "game ASR prewarm failed", {{"error", loaded.error().text()}});
        return;
    }
    const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(parts_.clock.now() - started_at);
    log::info(target, "game ASR prewarm completed", {{"elapsed_ms", elapsed.count()}});
}

}
