/*
 * Turns fresh match events into candidates: whoever took part is put where the event happened.
 * Each event is first checked against the last handled id and the clock, then given a place by its
 * kind, and then applied to the living players who had a part in it. An estimate that is observed
 * now is left as it is; any other of the same champion is replaced. Of the state only the last
 * event id is changed, so these places are not remembered in the slots.
 */
#include "coach/facts/champion_tracker/event_positions.hpp"
#include <algorithm>
#include "base/game/lane_paths.hpp"

namespace tarnivel::coach {

namespace {

// Team, lane and tier must all agree with a known structure; a building that matches none gives no
// place.
std::optional<MapPoint> building_place(const LiveEvent& event) {
    const auto& building = event.building;
    if (!building || building->tier == "nexus") return {};  // there are two of those
    const auto structures = team_lane_structure_points();
    const auto found = std::ranges::find_if(structures, [&](const StructurePoint& each) {
        return each.team == building->team && each.lane == building->lane && each.tier == building->tier;
    });
    return found != structures.end() ? std::optional(found->at) : std::nullopt;
}

// Points into the given slots, so it is good only as long as they are.
const ChampionSlot* slot_of(std::span<const ChampionSlot> slots, std::string_view key, std::string_view team) {
    const auto slot = std::ranges::find_if(
        slots, [&](const ChampionSlot& each) { return each.champion_key == key && each.team == team; });
    return slot != slots.end() ? &*slot : nullptr;
}

// Where the victim was seen shortly before
std::optional<MapPoint> kill_place(const LiveEvent& event, const LiveMatch& match,
                                   std::span<const ChampionSlot> previous) {
    constexpr double longest_before = 3;
    const LivePlayer* victim = match.at(event.victim);
    const ChampionSlot* slot = victim ? slot_of(previous, victim->champion, team_label(victim->team)) : nullptr;
    if (!slot || !slot->primary) return {};
    const double before = event.time - slot->primary->observed_at;
    // The sighting must lie 0 to 3 seconds before the kill. For a kill at 605 one from 603 will
    // do, but 601 is too old and 606 comes after it.
    return before >= 0 && before <= longest_before ? std::optional(slot->primary->at) : std::nullopt;
}

// Kinds that aren't listed have no place, and the caller passes over them.
std::optional<MapPoint> place_of(const LiveEvent& event, const LiveMatch& match,
                                 std::span<const ChampionSlot> previous) {
    using enum LiveEvent::Kind;
    constexpr MapPoint upper_pit{5007, 10471}, lower_pit{9866, 4414};
    switch (event.kind) {
        case baron_killed:
        case grub_killed:
        case herald_killed:
            return upper_pit;
        case dragon_killed:
            return lower_pit;
        case turret_killed:
        case inhibitor_killed:
            return building_place(event);
        case champion_kill:
            return kill_place(event, match, previous);
        default:
            return {};
    }
}

}

void add_event_positions(ChampionTrackerState& state, const TrackedMatch& match, std::span<const ChampionSlot> previous,
                         const Json& calibration, std::vector<TrackedChampionEstimate>& candidates) {
    constexpr double fresh_for = 1.5;
    for (const LiveEvent& event : match.told.events) {
        // The ids are taken to rise along the list: one that isn't above the last handled is
        // skipped. An event without an id is passed over too, since it couldn't be told from one
        // that was already handled.
        if (!event.id || (state.last_event_id && *event.id <= *state.last_event_id)) continue;
        // Noted before the tests below, so an event that is stale or has no place is not tried
        // again. When tracking starts in the middle of a match, the old events merely move the id
        // forward.
        state.last_event_id = event.id;
        if (event.time > match.game_time || match.game_time - event.time > fresh_for) continue;
        const auto at = place_of(event, match.told, previous);
        if (!at) continue;
        for (const TrackedPlayer& player : match.players) {
            if (player.life != ChampionLife::alive || !event.has_part(player.told->place)) continue;
            auto is_his = [&](const TrackedChampionEstimate& each) { return each.is_of(player.key, player.team); };
            if (std::ranges::any_of(candidates, [&](auto& each) { return is_his(each) && each.observed_now; }))
                continue;
            // Removes what came from the fountain, from an older place or from an earlier event in
            // this loop; of two fresh events the later in the list counts, and nobody is listed
            // twice.
            std::erase_if(candidates, is_his);
            const ChampionSlot* slot = slot_of(previous, player.key, player.team);
            candidates.push_back(
                {.last_observed_at = slot && slot->primary ? slot->primary->last_observed_at : std::nullopt,
                 .champion_key = player.key,
                 .team = std::string(player.team),
                 .relation = std::string(player.relation),
                 .at = *at,
                 .radius = event_radius(calibration),
                 .observed_at = event.time,
                 .age = match.game_time - event.time,
                 .source = EstimateSource::event,
                 .origin = EstimateSource::event});
        }
    }
}

}
