#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include "base/core/json.hpp"

// What a reminder can wait for. Documents have the names as they stand here; what is true of a kind, and what its
// fields may hold, stands under its name in resources/reminders/conditions.json.
namespace tarnivel {

// clang-format off
#define TN_CONDITION_KINDS(KIND) \
    KIND(alive_advantage) KIND(alive_diff) KIND(alive_lead_ending) KIND(ally_area) \
    KIND(ally_ganked) KIND(ally_lane_state) KIND(at_time) KIND(base_area) \
    KIND(before_time) KIND(cannon_wave) KIND(death) KIND(duel_odds) \
    KIND(enemy_jungler_reach) KIND(enemy_jungler_seen) KIND(enemy_jungler_unseen) KIND(enemy_role_unseen) \
    KIND(enemy_sighted_area) KIND(enemy_unseen_count) KIND(enemy_vitals) KIND(event) \
    KIND(flash_down) KIND(game_phase) KIND(interval) KIND(item) \
    KIND(jungle_call) KIND(lane_over_river) KIND(lane_wave) KIND(life_state) \
    KIND(local_count) KIND(local_fight_odds) KIND(near_enemy_structure) KIND(nearby_count) \
    KIND(objective_reach) KIND(objective_spawn) KIND(objective_state) KIND(opening_once) \
    KIND(opp_new_items) KIND(recent_structure_kill) KIND(resource_call) KIND(respawn) \
    KIND(respawn_within) KIND(reviewed_teaching) KIND(roster) KIND(self_area) \
    KIND(self_arrive_before_spawn) KIND(self_carry) KIND(self_left_home) KIND(self_travel) \
    KIND(self_vitals) KIND(stakes) KIND(stat) KIND(structure_state) \
    KIND(team_diff) KIND(wave_moving)
// clang-format on

#define TN_NAME(name) name,
enum class ConditionKind : std::uint8_t { unknown, TN_CONDITION_KINDS(TN_NAME) };
#undef TN_NAME

const Json& condition_catalog();  // that document: coach/reminders/rules/condition_catalog.hpp explains it

ConditionKind condition_kind_named(std::string_view name);
ConditionKind condition_kind(const Json& condition);  // by its "kind"; what nobody knows stays in its document as it is

inline bool one_of(ConditionKind kind, std::initializer_list<ConditionKind> kinds) {
    return std::ranges::find(kinds, kind) != kinds.end();
}

}
