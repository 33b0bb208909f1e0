/*
 * Turns voice texts into what a page shows, and books a failed start on the companion's record.
 * Both message functions look texts up in one table of translations. Where it has none, the first
 * keeps the text and the second uses a general English sentence.
 */
#include "commands/companion/companion_voice.hpp"
#include <algorithm>

namespace tarnivel::commands {

namespace {

// Pages have words of their own for these.
bool is_code(std::string_view text) {
    // True for an empty text as well, so that one goes back empty instead of gaining a code in
    // front.
    return std::ranges::all_of(text, [](char c) { return c == '_' || (c >= 'a' && c <= 'z'); });
}

std::string_view in_english(std::string_view text) {
    return native_text_in_english(voice::texts_about_listening, text);
}

}

std::string voice_preflight_message(std::string_view text, bool is_english) {
    const std::string_view english = is_english ? in_english(text) : "";
    return std::string(english.empty() ? text : english);
}

std::string voice_start_error_message(std::string_view text, bool is_english) {
    if (!is_english || is_code(text)) return std::string(text);
    const std::string_view english = in_english(text);
    // A missing microphone is told from other failures by comparing the whole text, so callers
    // must pass no_microphone() on unchanged.
    return fmt::format("{}: {}", text == voice::no_microphone() ? "voice_input_no_device" : "voice_input_error",
                       english.empty() ? "Voice input failed. Please try again." : english);
}

void note_failed_start(const CompanionRecord& record, const std::string& error, std::string_view missing_reason,
                       std::string_view failed_reason) {
    if (error == voice::no_microphone())
        record.change(missing_reason,
                      [&](AudioIngress& audio, auto why) { audio.observe_microphones(false, error, why); });
    else
        record.change(failed_reason, [&](AudioIngress& audio, auto why) { audio.mark_capture_failed(error, why); });
}

}
