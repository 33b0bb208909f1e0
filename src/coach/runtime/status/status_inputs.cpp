/*
 * Gathers what a tick's judgement reads: the champions' state with the player's rank band, and the
 * sidecar's observation with its map positions bound to those lanes. prepare_status_inputs does
 * this before it locks the live state, then takes the lock to count the situation and remember the
 * sightings. Later in the tick, build_visual_map_state adds the allies' portraits to the lanes.
 * The notice of a great monster is worked out from the game time and the kills alone.
 */
#include "coach/runtime/status/status_inputs.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/evidence/minimap_binding.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::coach {

namespace {

// The evaluators read either spelling, so both are written, each from the first source that the portrait has.
struct PortraitField {
    std::string_view camel, snake;
    std::string_view sources[3];
};
constexpr PortraitField portrait_fields[] = {
    {"healthPct", "health_pct", {"healthPct", "health_pct", "hp_ratio"}},
    {"resourcePct", "resource_pct", {"resourcePct", "resource_pct", "resource_ratio"}},
    {"dead", "dead", {"dead"}},
    {"alive", "alive", {"alive"}},
    {"ultimateReady", "ultimate_ready", {"ultimateReady", "ultimate_ready"}},
    {"ultimateState", "ultimate_state", {"ultimateState", "ultimate_state"}},
    {"confidence", "confidence", {"confidence"}},
    {"source", "source", {"source"}},
    {"slotIndex", "slot_index", {"slotIndex", "slot_index"}},
};

void fill_from_portrait(Json& ally, const Json& portrait) {
    ally.set("visualHud", portrait);
    ally.set("visual_hud", portrait);
    for (const PortraitField& field : portrait_fields) {
        // Fields with fewer than three sources leave empty names at the end of the array, which
        // must not be looked up as keys.
        const auto source = std::ranges::find_if(
            field.sources, [&](std::string_view key) { return !key.empty() && portrait.contains(key); });
        if (source == std::end(field.sources)) continue;
        for (std::string_view target : {field.camel, field.snake})
            if (!ally.contains(target)) ally.set(target, portrait[*source]);
    }
}

// An absent member is made; one of another kind is left alone.
Json* object_member(Json& parent, std::string_view key) {
    if (!parent.contains(key)) parent.set(key, Json::object());
    Json& member = parent.member(key);
    return member.is_object() ? &member : nullptr;
}

// spawns_at is in seconds of game time, like the clock it is compared with. is_over drops a
// monster whatever the time is.
struct Objective {
    std::string_view key, label;
    double spawns_at;
    bool is_over;
};

}

std::string_view bridge_rank_band(const bridge::BridgeState& bridge) {
    // The player and his bracket are read under one lock, so that they belong to the same moment.
    // Without a puuid, a bracket that is still stored is ignored.
    const auto inner = bridge.inner.lock();
    const bool has_player = !inner->current_summoner["puuid"].as_text().value_or("").empty();
    return has_player ? inner->rank_bracket.value_or(usual_rank_band) : usual_rank_band;
}

std::optional<StatusInputs> build_status_inputs(const CoachServices& services, const TickView& tick) {
    if (settings::smooth_mode_enabled(services.settings)) return {};
    StatusInputs inputs{.lane_assignments = build_live_champion_state(tick.match)};
    if (inputs.lane_assignments.is_object()) inputs.lane_assignments.set("rankBand", bridge_rank_band(services.bridge));
    inputs.visual_evidence = *observation_of_tick(services, tick, tick.match.own_champion());
    // Needs the lane assignments and the observation filled in first, because it binds the
    // positions of one to the other.
    evidence::build_map_position_evidence(inputs.visual_evidence, tick.client_context, inputs.lane_assignments,
                                          tick.match);
    return inputs;
}

std::optional<StatusInputs> prepare_status_inputs(const CoachServices& services, GuardedLiveState& live,
                                                  const TickView& tick) {
    auto inputs = build_status_inputs(services, tick);
    // The enemies are counted before the lock is taken, so that others needn't wait for it. A tick
    // without inputs is counted too, as suspended, but leaves the sightings as they were.
    const auto situation =
        inputs ? count_enemy_sightings(tick.match, inputs->visual_evidence, tick.now_ms) : SightingSituation::suspended;

    const auto state = live.lock();
    ++state->status.input_counts[static_cast<std::size_t>(situation)];
    if (inputs) remember_moment(state->sightings, tick.game_key, tick.match, inputs->visual_evidence, tick.now_ms);
    return inputs;
}

// Does nothing unless the observation has an ally object under the first spelling found and the
// assignments are an object. A lane that the assignments lack is made; a portrait or a lane entry
// of another kind is passed over.
void build_visual_map_state(Json& lane_assignments, const Json& visual_evidence) {
    const Json* state = first_member(visual_evidence, {"champion_state", "championState"});
    if (!state || !(*state)["ally"].is_object() || !lane_assignments.is_object()) return;
    Json* allies = object_member(lane_assignments, "ally");
    if (!allies) return;
    for (const auto& [lane, portrait] : (*state)["ally"].members())
        if (Json* ally = portrait.is_object() ? object_member(*allies, lane) : nullptr)
            fill_from_portrait(*ally, portrait);
}

// Picks the monster whose spawn is nearest to now, within 45 seconds before and 60 after, both
// ends included. For a dragon at 300 that is from 255 to 360: at 290 it is announced as coming, at
// 300 as already there. The spawn time in the key tells one dragon from the next.
std::optional<ObjectiveNotice> upcoming_objective_notice(double game_time, const MonsterKills& kills) {
    constexpr double told_before = 45, told_after = 60;
    const Objective objectives[] = {
        {"voidgrubs", "第一组巢虫", great_monsters::grubs.appears, kills.are_grubs_gone()},
        {"herald", "峡谷先锋", great_monsters::herald.appears, kills.heralds > 0},
        {"dragon", "小龙", kills.next_dragon(), false},
        {"baron", "大龙", kills.next_baron(), false},
    };
    std::optional<ObjectiveNotice> nearest;
    for (const auto& [key, label, spawns_at, is_over] : objectives) {
        const double distance = std::abs(spawns_at - game_time);
        // At equal distance the earlier entry of the table stays. The window is tested by negation
        // so that a time that is not a number is skipped.
        if (is_over || !(game_time >= spawns_at - told_before && game_time <= spawns_at + told_after) ||
            (nearest && distance >= nearest->distance))
            continue;
        nearest = {.key = fmt::format("{}:{:.0f}", key, spawns_at),
                   .label = fmt::format("{}{}", label, game_time < spawns_at ? "即将刷新" : "已刷新"),
                   .spawns_at = spawns_at,
                   .distance = distance};
    }
    return nearest;
}

}
