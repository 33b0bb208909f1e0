#include "coach/facts/champion_tracker/event_positions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/structures.hpp"

namespace tarnivel::coach {

namespace {

// Those that come after the last one that is known, each once, by their ids
std::vector<std::pair<std::uint64_t, const Json*>> new_events(const Json& snapshot,
                                                              std::optional<std::uint64_t> last_id) {
    std::vector<std::pair<std::uint64_t, const Json*>> found;
    const auto events = snapshot_events(snapshot);
    for (std::size_t i = events.size(); i-- > 0;) {
        const auto id = events[i]["EventID"].as_u64();
        if (!id) continue;
        if (last_id && *id <= *last_id) break;
        found.emplace_back(*id, &events[i]);
    }
    std::ranges::stable_sort(found, {}, &std::pair<std::uint64_t, const Json*>::first);
    const auto repeated = std::ranges::unique(found, {}, &std::pair<std::uint64_t, const Json*>::first);
    found.erase(repeated.begin(), repeated.end());
    return found;
}

std::optional<MapPoint> building_place(const Json& event) {
    const bool is_turret = text_of(event["EventName"]) == "TurretKilled";
    const auto building = parse_structure_name(text_of(event[is_turret ? "TurretKilled" : "InhibKilled"]), !is_turret);
    if (!building || building->tier == "nexus") return {};  // there are two of those
    const auto structures = team_lane_structure_points();
    const auto found = std::ranges::find_if(structures, [&](const StructurePoint& each) {
        return each.team == building->team && each.lane == building->lane && each.tier == building->tier;
    });
    return found != structures.end() ? std::optional(found->at) : std::nullopt;
}

const ChampionSlot* slot_of(std::span<const ChampionSlot> slots, std::string_view key, std::string_view team) {
    const auto slot = std::ranges::find_if(
        slots, [&](const ChampionSlot& each) { return each.champion_key == key && each.team == team; });
    return slot != slots.end() ? &*slot : nullptr;
}

// Where the victim was seen shortly before
std::optional<MapPoint> kill_place(const Json& event, double time, const Json& snapshot,
                                   std::span<const ChampionSlot> previous) {
    constexpr double longest_before = 3;
    const std::string name = to_lower(text_of(event["VictimName"]));
    const auto players = snapshot_all_players(snapshot);
    auto is_victim = [&](const Json& player) { return has_player_name(player, name); };
    if (std::ranges::count_if(players, is_victim) != 1) return {};
    const Json& victim = *std::ranges::find_if(players, is_victim);
    const ChampionSlot* slot = slot_of(previous, tracked_champion_key(victim), text_of(victim["team"]));
    if (!slot || !slot->primary) return {};
    const double before = time - slot->primary->observed_at;
    return before >= 0 && before <= longest_before ? std::optional(slot->primary->at) : std::nullopt;
}

std::optional<MapPoint> place_of(const Json& event, double time, const Json& snapshot,
                                 std::span<const ChampionSlot> previous) {
    constexpr MapPoint upper_pit{5007, 10471}, lower_pit{9866, 4414};
    const Json& name = event["EventName"];
    if (one_of(name, {"BaronKill", "HordeKill", "HeraldKill"})) return upper_pit;
    if (text_of(name) == "DragonKill") return lower_pit;
    if (one_of(name, {"TurretKilled", "InhibKilled"})) return building_place(event);
    return text_of(name) == "ChampionKill" ? kill_place(event, time, snapshot, previous) : std::nullopt;
}

std::vector<std::string> participants_of(const Json& event) {
    std::vector<std::string> names;
    for (const Json& name : event["Assisters"].items()) names.push_back(to_lower(text_of(name)));
    names.push_back(to_lower(text_of(event["KillerName"])));
    return names;
}

}

void add_event_positions(ChampionTrackerState& state, const TrackedMatch& match, std::span<const ChampionSlot> previous,
                         const Json& calibration, std::vector<TrackedChampionEstimate>& candidates) {
    constexpr double fresh_for = 1.5;
    for (const auto& [id, event] : new_events(match.snapshot, state.last_event_id)) {
        state.last_event_id = id;
        const auto time = (*event)["EventTime"].as_f64();
        if (!time || *time > match.game_time || match.game_time - *time > fresh_for) continue;
        const auto at = place_of(*event, *time, match.snapshot, previous);
        if (!at) continue;
        const auto participants = participants_of(*event);
        for (const TrackedPlayer& player : match.players) {
            if (player.life != ChampionLife::alive || !shares_player_name(*player.record, participants)) continue;
            auto is_his = [&](const TrackedChampionEstimate& each) { return each.is_of(player.key, player.team); };
            if (std::ranges::any_of(candidates, [&](auto& each) { return is_his(each) && each.observed_now; }))
                continue;
            std::erase_if(candidates, is_his);
            const ChampionSlot* slot = slot_of(previous, player.key, player.team);
            candidates.push_back(
                {.last_observed_at = slot && slot->primary ? slot->primary->last_observed_at : std::nullopt,
                 .champion_key = player.key,
                 .team = std::string(player.team),
                 .relation = std::string(player.relation),
                 .at = *at,
                 .radius = event_radius(calibration),
                 .observed_at = *time,
                 .age = match.game_time - *time,
                 .source = EstimateSource::event,
                 .origin = EstimateSource::event});
        }
    }
}

}
