#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Small countdowns that reminders put on the screen. They stay until their time is over.
namespace tarnivel::coach {

struct ReminderCapsuleStore {
    std::string game_id;
    std::vector<Json> capsules;  // the next to end comes first
    bool had_timers = false;     // when the pages were last told
};

// Takes the notice's capsule, if it has one.
void build_reminder_capsule(ReminderCapsuleStore& store, const Json& notice, std::string_view game_id,
                            std::uint64_t now_ms);

Json reminder_capsule_json(ReminderCapsuleStore& store, std::string_view game_id, std::uint64_t now_ms);
// The same for the pages: while there are countdowns, and once more when the last has ended.
std::optional<Json> reminder_capsule_timers(ReminderCapsuleStore& store, std::string_view game_id,
                                            std::uint64_t now_ms);

// Drops those of reminders that are no longer in force.
void prune_capsules_to_rules(ReminderCapsuleStore& store, const std::set<std::string, std::less<>>& active_rule_ids);

}
