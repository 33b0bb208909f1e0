#include <set>
#include "base/core/chinese_numbers.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/structures.hpp"
#include "coach/notices/lineup_cues.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"

namespace tarnivel::coach {

namespace {

// Turrets taken less those lost; nothing when one can't be told
std::optional<int> turret_lead(const Json& snapshot, std::string_view own_team) {
    int lead = 0;
    std::set<std::string> seen;
    for (const Json& event : snapshot_events(snapshot)) {
        if (text_of(event["EventName"]) != "TurretKilled" || !seen.insert(event["EventID"].to_text()).second) continue;
        const auto turret = parse_structure_name(text_of(event["TurretKilled"]), false);
        if (!turret) return {};
        lead += turret->team == own_team ? -1 : 1;
    }
    return lead;
}

std::string counted(int lead, std::string_view zh, std::string_view en, bool is_english) {
    const int count = std::abs(lead);
    if (!is_english) return chinese_count_word(static_cast<std::uint64_t>(count)) + std::string(zh);
    return fmt::format("{} {}{}", count, en, count == 1 ? "" : "s");
}

}

std::string lineup_game_summary(const Json& snapshot, std::string_view own_team, bool is_english) {
    const auto taken = dragons_taken(snapshot, own_team);
    const int dragons = taken ? taken->mine - taken->theirs : 0, turrets = turret_lead(snapshot, own_team).value_or(0);
    const int lead = dragons != 0 ? dragons : turrets;
    if (lead == 0 || dragons * turrets < 0) return {};  // who is ahead isn't clear

    std::string parts;
    if (dragons != 0) parts = counted(dragons, "条龙", "dragon", is_english);
    if (dragons != 0 && turrets != 0) parts += is_english ? " and " : "、";
    if (turrets != 0) parts += counted(turrets, "座塔", "tower", is_english);
    if (is_english) return fmt::format(" {} are ahead by {}.", lead > 0 ? "We" : "They", parts);
    return fmt::format("现在{}多{}。", lead > 0 ? "我们" : "对面", parts);
}

}
