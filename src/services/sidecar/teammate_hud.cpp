#include "services/sidecar/teammate_hud.hpp"
#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json_spellings.hpp"
#include "base/core/spellings.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::string_view roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
constexpr std::size_t teammates = 4;
constexpr std::string_view state_schema = "ostrel_teammate_hud_champion_state_v1";

// The whole text, or a part of a longer one
std::string_view role_in(std::string_view text) {
    if (const auto whole = normalize_role(text)) return *whole;
    const MatchRole role = match_role_from_text(text);
    return role == MatchRole::unknown ? "" : match_role_label(role);
}

using Assignments = std::map<std::string_view, std::string_view>;  // champions by role

void collect_lane_assignments(Assignments& assignments, const Json& lanes) {
    for (const auto& [name, player] : lanes.members()) {
        const std::string_view role = normalize_role(name).value_or("");
        if (role.empty()) continue;
        assignments.emplace(
            role, player.is_text() ? trim(text_of(player))
                                   : first_nonempty_text(player, {"champion", "championKey", "championName",
                                                                  "rawChampionName", "name", "displayName", "alias"}));
    }
}

// Names in other scripts than Latin have no key, and are compared as they are.
bool is_same_champion(std::string_view self, std::string_view other) {
    const std::string key = normalize_champion_key(self), letters = letters_and_digits(self);
    return (!key.empty() && key == normalize_champion_key(other)) ||
           (!letters.empty() && letters == letters_and_digits(other));
}

std::string_view told_role(const Json& lineup) {
    const auto role_of = [](const Json& record, Keys keys) -> std::string_view {
        for (std::string_view key : keys)
            if (const std::string_view role = role_in(text_of(record[key])); !role.empty()) return role;
        return {};
    };
    const Json& match = lineup["matchContext"];
    std::string_view role = role_of(lineup, {"myRole", "userRole", "role", "selectedRole", "selectedPosition",
                                             "position", "myPosition", "activeRole"});
    if (role.empty()) role = role_of(match, {"myRole", "userRole", "role", "selectedRole", "selectedPosition"});
    for (std::string_view player : {"self", "me", "activePlayer"})
        if (role.empty()) role = role_of(match[player], {"role", "position", "selectedRole", "selectedPosition"});
    return role;
}

struct Teammate {
    std::string_view role, champion;
};

// Nobody when not all four can be told: each portrait behind a missing one would be taken for somebody else's.
std::vector<Teammate> teammates_in(const Json& lineup, std::string_view self_champion) {
    Assignments assignments;
    const Json& match = lineup["matchContext"];
    for (const Json* lanes : {&lineup["myLaneAssignments"], &lineup["allyLaneAssignments"],
                              &match["laneAssignments"]["ally"], &match["allyLaneAssignments"]})
        collect_lane_assignments(assignments, *lanes);
    std::string_view own_role = told_role(lineup);
    for (const auto& [role, champion] : assignments)
        if (own_role.empty() && is_same_champion(self_champion, champion)) own_role = role;
    if (own_role.empty()) return {};

    std::vector<Teammate> found;
    for (std::string_view role : roles) {
        const auto assigned = assignments.find(role);
        const std::string_view champion = assigned == assignments.end() ? std::string_view() : assigned->second;
        if (role != own_role && !(!champion.empty() && is_same_champion(self_champion, champion)))
            found.push_back({role, champion});
    }
    if (found.size() < teammates) found.clear();
    return found;
}

void name_portrait(Json& slot, const Teammate& teammate) {
    if (!slot.is_object()) return;
    Json identity = slot["identity"].is_object() ? slot["identity"] : Json::object();
    identity.set("confidence", 0.72);
    for (Json* record : {&identity, &slot}) {
        record->set("role", teammate.role);
        append_nonempty(*record, "champion", teammate.champion);
    }
    slot.set("identity", std::move(identity));
}

Json state_of(const Json& slot, const Teammate& teammate) {
    Json state = Json::object({{"role", teammate.role},
                               {"source", "ostrel_teammate_hud"},
                               {"confidence", rounded_number_value(slot["confidence"].as_f64(), 3)}});
    append_nonempty(state, "champion", teammate.champion);
    const auto tell = [&](std::string_view camel, std::string_view snake, const Json& value) {
        if (!value.is_null()) set_both(state, camel, snake, value);
    };
    const auto told = [&](Keys keys) { return present_or(slot, keys, {}); };
    tell("healthPct", "health_pct",
         rounded_number_value(first_number(slot, {"hp_ratio", "health_ratio", "health_pct", "healthPct"}), 3));
    tell("resourcePct", "resource_pct",
         rounded_number_value(
             first_number(slot, {"resource_ratio", "resource_pct", "resourcePct", "manaPct", "mana_pct"}), 3));
    if (const auto dead = slot["dead"].as_bool()) {
        state.set("dead", *dead);
        state.set("alive", !*dead);
    }
    tell("ultimateReady", "ultimate_ready", told({"ultimateReady", "ultimate_ready"}).as_bool());
    tell("ultimateState", "ultimate_state", told({"ult_state", "ultimate_state"}).as_text());
    if (const Json index = told({"slot_index", "slotIndex", "slot"}); index.is_integer())
        tell("slotIndex", "slot_index", index);
    return state;
}

}

TeammateHud bind_teammate_hud(const Json& observation, const Json& lineup, std::string_view self_champion) {
    const Json* seen = first_member(observation, {"teammate_hud", "teammateHud", "ally_hud_status", "allyHudStatus"});
    if (!seen) return {};
    TeammateHud bound{.hud = *seen};
    if (!(*seen)["slots"].is_array()) return bound;

    const std::vector<Teammate> team = teammates_in(lineup, self_champion);
    const std::span<Json> slots = bound.hud.member("slots").items();
    Json allies;
    for (std::size_t i = 0; i < std::min(slots.size(), team.size()); ++i) {
        name_portrait(slots[i], team[i]);
        if (slots[i]["confidence"].as_f64().value_or(0) > 0) allies.set(team[i].role, state_of(slots[i], team[i]));
    }
    if (!allies.is_null())
        bound.champion_state = Json::object({{"schemaVersion", state_schema},
                                             {"schema_version", state_schema},
                                             {"source", "ostrel_teammate_hud"},
                                             {"ally", std::move(allies)}});
    return bound;
}

}
