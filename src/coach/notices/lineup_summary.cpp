/*
 * Puts into one sentence who is ahead in dragons and turrets. A count that can't be told enters as
 * 0, so the other one can still carry the sentence alone. The result is empty when both are level
 * or when they point to different sides.
 */
#include "base/core/chinese_numbers.hpp"
#include "base/core/native_texts.hpp"
#include "coach/notices/lineup_cues.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"

namespace tarnivel::coach {

namespace {

// Turrets taken less those lost; nothing when one can't be told
std::optional<int> turret_lead(const LiveMatch& match) {
    int lead = 0;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::turret_killed) continue;
        // One turret without a known owner voids the whole count, as it could move the lead either
        // way.
        if (event.owner == Team::unknown) return {};
        lead += event.owner == match.own_team ? -1 : 1;
    }
    return lead;
}

// Drops the sign, which the caller puts back by choosing the sentence: -1 gives "lead.dragon", 2
// gives "lead.dragons".
std::string counted(int lead, std::string_view what, bool is_english) {
    const int count = std::abs(lead);
    return native_text(
        locale_for(is_english), fmt::format("lead.{}{}", what, count == 1 ? "" : "s"),
        fmt::arg("count", is_english ? std::to_string(count) : chinese_count_word(static_cast<std::uint64_t>(count))));
}

}

std::string lineup_game_summary(const LiveMatch& match, bool is_english) {
    const auto taken = dragons_taken(match);
    const int dragons = taken ? taken->mine - taken->theirs : 0, turrets = turret_lead(match).value_or(0);
    const int lead = dragons != 0 ? dragons : turrets;
    // With dragons 2 and turrets -1 the product is -2 and nothing is said; with 2 and 0 only the
    // dragons are named.
    if (lead == 0 || dragons * turrets < 0) return {};  // who is ahead isn't clear

    const std::string_view locale = locale_for(is_english);
    std::string parts;
    if (dragons != 0) parts = counted(dragons, "dragon", is_english);
    if (dragons != 0 && turrets != 0) parts += native_text(locale, "lead.and");
    if (turrets != 0) parts += counted(turrets, "tower", is_english);
    return native_text(locale, lead > 0 ? "lead.ours" : "lead.theirs", fmt::arg("lead", parts));
}

}
