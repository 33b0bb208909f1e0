/*
 * Makes one spoken line out of a finished match review, offers it to the main window for a minute
 * and keeps track of whether it was spoken. Announcing stores the line and tells the window; the
 * window then asks whether it may claim the line, and marking it consumed ends further claims.
 * Only the latest line is on offer. Its state is shared under one lock, which is never held while
 * `is_current_` is asked.
 */
#include "coach/voice/postgame_voice.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t offered_ms = 60'000;
constexpr std::size_t longest_line = 96, kept_keys = 128;

// Headline and focus are joined by a space. If they are the same or one is missing, a single one
// is used, and with neither the line is empty.
std::string line_of(const Json& review) {
    const std::string_view headline = trim(text_of(review["headline"])), focus = trim(text_of(review["focus_point"]));
    if (headline.empty() || focus.empty() || headline == focus) return std::string(headline.empty() ? focus : headline);
    return fmt::format("{} {}", headline, focus);
}

}

void PostgameVoice::announce_postgame_voice(std::string_view account_key, const Json& review) {
    const std::int64_t game_id = review["gameId"].as_i64().value_or(0);
    // A review that is unsuccessful, still loading or without a positive game id leaves no key
    // behind, so the same match can be announced later when its review is ready.
    if (review["success"].as_bool() != true || review["loading"].as_bool() == true || game_id <= 0 ||
        !is_current_(account_key, game_id))
        return;
    Json line;
    {
        const auto state = state_.lock();
        const std::string key = fmt::format("{}:{}", account_key, game_id);
        // The key goes in before the line is looked at: a match whose line is empty or over 96
        // characters isn't tried again with a later review.
        if (!state->announced_keys.insert(key).second) return;
        const std::string text = line_of(review);
        if (text.empty() || count_characters(text) > longest_line) return;
        // At the 129th key the set starts over with only the current match, which keeps it from
        // growing without end.
        if (state->announced_keys.size() > kept_keys) state->announced_keys = {key};

        const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
        line = Json::object({{"schemaVersion", "postgame_voice_v1"},
                             {"gameId", game_id},
                             {"text", text},
                             {"receiptId", fmt::format("postgame:{}:{}", game_id, now)},
                             {"locale", review["locale"].as_text() == "en-US" ? "en-US" : "zh-CN"},
                             {"generatedAtMs", now},
                             {"expiresAtMs", now + offered_ms}});
        // Account, line and flag change together under the lock, so a new line can't inherit the
        // consumed mark of the last one.
        state->account_key = account_key;
        state->payload = line;
        state->consumed = false;
    }
    // Sent after the lock is released, with the line already stored, so a window that asks back at
    // once finds it.
    bridge::emit_to_window(context_.application, "main", "postgame-voice-ready", std::move(line));
}

bool PostgameVoice::postgame_voice_claimable(const Json& line, bool is_renewal) const {
    const bool speaks = settings::coach_voice_enabled(context_.settings);
    const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
    std::string account_key;
    {
        const auto state = state_.lock();
        // The line must equal the stored one in full, receipt included, so one that has since been
        // replaced is refused. A renewal passes although the line is consumed.
        if ((state->consumed && !is_renewal) || line != state->payload) return false;
        account_key = state->account_key;
    }
    return speaks && now < line["expiresAtMs"].as_u64().value_or(0) &&
           is_current_(account_key, line["gameId"].as_i64().value_or(0));
}

void PostgameVoice::mark_postgame_voice_consumed(const Json& line) {
    const auto state = state_.lock();
    // A late report about a replaced line leaves the new one unclaimed.
    if (line == state->payload) state->consumed = true;
}

}
