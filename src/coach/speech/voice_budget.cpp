/*
 * Decides whether the coach may speak a line now, from what the ledger holds of the running match.
 * check_voice_budget changes nothing, so a line counts only after record_voice_line was called for
 * it. reset_voice_budget_for_game must have named a game first, or each check ends with
 * "source_invalid".
 */
#include "coach/speech/voice_budget.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t urgent_window_ms = 20'000, audio_window_ms = 60'000, longest_audio_ms = 20'000,
                        ordinary_window_ms = 300'000;

// They have rules of their own.
bool is_lane_return(std::string_view key) { return key.find(":lane_return:lane-return:") != key.npos; }

}

VoiceBudgetProfile voice_budget_profile(std::string_view mode) {
    // In the order of the struct: lines in a match, milliseconds between two, lines in five
    // minutes. Other modes get the defaults 10, 45,000 and 3.
    if (mode == "quiet") return {6, 90'000, 2};
    if (mode == "active") return {18, 30'000, 4};
    return {};
}

std::optional<std::string_view> VoiceBudgetLedger::check_voice_budget(const std::string& key, std::uint64_t now_ms,
                                                                      const Line& line,
                                                                      const VoiceBudgetProfile& profile,
                                                                      LineClass line_class) const {
    if (key.empty() || game_key_.empty()) return "source_invalid";
    if (spoken_.contains(key)) return "already_spoken";
    if (consumed_.contains(key)) return "opportunity_consumed";
    // Placed after the checks for repeats, so these lines skip the budgets but are still spoken
    // only once.
    if (is_lane_return(key)) return {};
    // Urgent lines are weighed against each other alone: with two in the last 20 seconds, a third
    // is refused.
    if (line.urgent) {
        const auto recent = std::ranges::count_if(lines_, [&](const Spoken& spoken) {
            return spoken.urgent && !has_passed(spoken.at_ms, now_ms, urgent_window_ms);
        });
        return recent >= 2 ? std::optional<std::string_view>("urgent_budget") : std::nullopt;
    }
    if (line_class == LineClass::exempt) return {};

    // Begins with the new line's own length, so the sum is what the minute would hold with it:
    // 12,000 spoken and 9,000 new make 21,000, which is over 20,000.
    std::uint64_t audio_ms = line.duration_ms, last_ordinary_ms = 0;
    std::size_t in_audio_window = 0, ordinary = 0, in_ordinary_window = 0;
    for (const Spoken& spoken : lines_) {
        if (spoken.urgent) continue;
        const bool counts = !spoken.companion || line_class == LineClass::audio_with_companion;
        if (counts && !has_passed(spoken.at_ms, now_ms, audio_window_ms)) {
            ++in_audio_window;
            audio_ms += spoken.duration_ms;
        }
        // Such a line has used up audio time above but doesn't count as an ordinary one.
        if (spoken.exempt_from_ordinary) continue;
        ++ordinary;
        // The last one in the list is taken as the latest, so lines must be recorded in the order
        // of their times.
        last_ordinary_ms = spoken.at_ms;
        in_ordinary_window += !has_passed(spoken.at_ms, now_ms, ordinary_window_ms);
    }
    if (audio_ms > longest_audio_ms) return "audio_budget";
    // The audio limit above holds for the other classes too; what follows is for ordinary lines
    // only.
    if (line_class != LineClass::ordinary) return {};
    if (ordinary >= profile.match_cap) return "match_budget";
    if (ordinary > 0 && !has_passed(last_ordinary_ms, now_ms, profile.ordinary_cooldown_ms)) return "ordinary_cooldown";
    if (in_ordinary_window >= profile.window_cap) return "window_budget";
    if (in_audio_window >= 2) return "audio_budget";
    return {};
}

bool VoiceBudgetLedger::record_voice_line(const std::string& key, std::uint64_t at_ms, const Line& line) {
    // A consumed key is refused before the insert, so it isn't noted as spoken.
    if (consumed_.contains(key) || !spoken_.insert(key).second) return false;
    if (!is_lane_return(key)) lines_.push_back({line, at_ms});
    return true;
}

void VoiceBudgetLedger::reset_voice_budget_for_game(std::string_view game_key) {
    // An empty key means no known game and keeps the ledger. A different one clears the spoken and
    // consumed keys too.
    if (game_key.empty() || game_key == game_key_) return;
    *this = {};
    game_key_ = game_key;
}

}
