/*
 * Follows every listed champion from one moment to the next and gives out candidates as well as
 * those that may be relied on. track_champions first decides whether the remembered state still
 * belongs to this match, then a ChampionTracking made for the moment rebuilds the slots player by
 * player, gathering a candidate from sight, the fountain or an earlier place. Events are added
 * after that, since they give way to what is seen now. Last, either the fusion or admit() chooses
 * what is admitted; both lists leave sorted by team and champion.
 */
#include "coach/facts/champion_tracker/champion_tracker.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "coach/facts/champion_tracker/event_positions.hpp"
#include "coach/facts/champion_tracker/screen_projection.hpp"

namespace tarnivel::coach {

namespace {

constexpr auto by_champion = [](const TrackedChampionEstimate& a, const TrackedChampionEstimate& b) {
    return std::tie(a.team, a.champion_key) < std::tie(b.team, b.champion_key);
};

bool holds(const std::vector<TrackedChampionEstimate>& estimates, const ChampionSlot& slot) {
    return std::ranges::any_of(estimates, [&](const TrackedChampionEstimate& estimate) {
        return estimate.is_of(slot.champion_key, slot.team);
    });
}

// No inventory and an empty one are kept apart: the first gives nullopt, so that items turning up
// after a gap aren't taken for purchases. Stacks of the same item in several places are added up.
std::optional<ChampionSlot::ItemCounts> item_counts_of(const LivePlayer& player) {
    if (!player.items) return {};
    ChampionSlot::ItemCounts counts;
    for (const LiveItem& item : *player.items) counts[item.id] += item.count;
    return counts;
}

// Items that are sold in the shop alone: those that change by themselves, or come with a quest, say nothing.
bool is_from_shop(const LiveItem& item) {
    constexpr std::uint64_t first = 1000, last = 6999;
    constexpr std::uint64_t changing[] = {2420, 2421, 2422, 2423, 2424, 3040, 3042, 3865,
                                          3866, 3867, 3869, 3870, 3871, 3876, 3877};
    return item.id >= first && item.id <= last && std::ranges::find(changing, item.id) == std::end(changing) &&
           item.price > 0;
}

// A purchase is a shop item of which there are more than before: one then and two now counts, one
// then and one now doesn't. Without both inventories there is nothing to compare, so a player's
// first moment is no purchase. The lookup with at() can't fail, because `now` was counted from the
// very items that are gone through here.
bool has_purchased(const TrackedPlayer& player, const std::optional<ChampionSlot::ItemCounts>& before,
                   const std::optional<ChampionSlot::ItemCounts>& now) {
    if (!before || !now || player.key == "ornn") return false;  // who shops wherever he is
    return std::ranges::any_of(*player.told->items, [&](const LiveItem& item) {
        const auto had = before->find(item.id);
        return is_from_shop(item) && now->at(item.id) > (had == before->end() ? 0 : had->second);
    });
}

// Made for a single moment and run once: run() moves the result out at its end.
class ChampionTracking {
public:
    ChampionTracking(ChampionTrackerState& state, const TrackedMatch& match, const Json& calibration)
        : state_(state), match_(match), calibration_(calibration) {}

    TrackerResult run() {
        // The old slots are kept whole until the end of run(). The new ones may already have lost
        // the place of somebody who has died, and the scene of a kill is found from exactly that
        // place. Slots of players who are no longer listed aren't taken over.
        const std::vector<ChampionSlot> previous = std::exchange(state_.slots, {});
        for (const TrackedPlayer& player : match_.players) {
            const auto known = std::ranges::find_if(previous, [&](const ChampionSlot& slot) {
                return slot.champion_key == player.key && slot.team == player.team;
            });
            ChampionSlot slot = known != previous.end()
                                    ? *known
                                    : ChampionSlot{.champion_key = player.key, .team = std::string(player.team)};
            follow(player, slot);
            state_.slots.push_back(std::move(slot));
        }
        // Has to come after the loop: it looks among the candidates for who is seen now, and
        // replaces the weaker ones of those who took part in an event.
        add_event_positions(state_, match_, previous, calibration_, result_.candidates);
        std::ranges::stable_sort(result_.candidates, by_champion);
        if (fusion_is_enabled(calibration_)) {
            if (!state_.fusion_state) state_.fusion_state.emplace();
            result_.admitted = fuse_tracker_evidence(*state_.fusion_state, match_, result_.candidates, calibration_);
        } else {
            // Dropped while the fusion is off, so that switching it on again starts afresh and not
            // from old places.
            state_.fusion_state.reset();
            admit();
        }
        std::ranges::stable_sort(result_.admitted, by_champion);
        return std::move(result_);
    }

private:
    void follow(const TrackedPlayer& player, ChampionSlot& slot) {
        // The exchange stores the new life while the old one is compared, so a revival is noticed
        // in one moment only. Going from unknown to alive is none.
        const bool respawned =
            std::exchange(slot.life, player.life) == ChampionLife::dead && player.life == ChampionLife::alive;
        auto items = item_counts_of(*player.told);
        const bool purchased = has_purchased(player, slot.item_counts, items);
        // Updated before the returns below, even for the dead; otherwise what was bought in the
        // meantime would count as a purchase later on.
        slot.item_counts = std::move(items);
        // Death wipes out the places, so nothing is carried on from before it. When the life is
        // unknown the slot keeps them, but no candidate is made.
        if (player.life == ChampionLife::dead) {
            slot.primary.reset();
            slot.admitted.reset();
            slot.primary_peers.clear();
            slot.admitted_peers.clear();
        }
        if (player.life != ChampionLife::alive) return;
        // The order is the ranking: sight goes before the fountain, and the fountain before an
        // older place.
        if (auto seen = observe(player))
            take_observed(slot, std::move(*seen));
        else if (respawned || purchased)
            take_fountain(player, slot, respawned ? EstimateSource::respawn : EstimateSource::purchase);
        else if (slot.primary)
            carry_on(slot);
    }

    TrackedChampionEstimate estimate_of(const TrackedPlayer& player, EstimateSource source, MapPoint at) const {
        return {.champion_key = player.key,
                .team = std::string(player.team),
                .relation = std::string(player.relation),
                .at = at,
                .source = source,
                .origin = source};
    }

    std::optional<TrackedChampionEstimate> observe(const TrackedPlayer& player) const {
        const auto places = champion_positions(match_, player.key, player.team);
        std::optional<TrackedChampionEstimate> seen;
        // Only a single place counts as a sighting. With none or several, self and allies may
        // still be found by their health bars on the screen; for an enemy there is no second way.
        if (places.size() == 1) {
            seen = estimate_of(player, EstimateSource::minimap, places.front());
        } else if (match_.visible && player.relation != "enemy") {
            const auto at = project_health_bar_anchor(*match_.visible, player.key, match_.self_key, calibration_);
            const bool is_self = player.relation == "self";
            if (at)
                seen =
                    estimate_of(player, is_self ? EstimateSource::self_on_screen : EstimateSource::ally_on_screen, *at);
        }
        if (!seen) return {};
        // The time is that of the picture, which may lie before the game time; the age covers the
        // difference.
        seen->last_observed_at = seen->observed_at = match_.seen_at;
        seen->age = match_.seen_age();
        seen->observed_now = true;
        return seen;
    }

    void take_observed(ChampionSlot& slot, TrackedChampionEstimate seen) {
        // A picture may be older than what is remembered: after a purchase noted at 100.0, a
        // sighting from 99.8 doesn't replace the primary. It still becomes a candidate.
        if (!slot.primary || seen.observed_at >= slot.primary->observed_at) {
            slot.primary = seen;
            slot.primary_peers = anchor_peer_keys(match_, seen.at, seen.champion_key, seen.team);
        }
        // A minimap sighting is remembered here even where the calibration doesn't admit it;
        // whether it is given out is decided in admit().
        if (seen.source == EstimateSource::minimap || estimate_admitted(calibration_, seen)) {
            slot.admitted = seen;
            slot.admitted_peers = slot.primary_peers;
        }
        result_.candidates.push_back(std::move(seen));
    }

    void take_fountain(const TrackedPlayer& player, ChampionSlot& slot, EstimateSource source) {
        TrackedChampionEstimate there = estimate_of(player, source, team_fountain(player.team));
        // Being put at the fountain is no sighting, so last_observed_at stays that of the last
        // real one while observed_at becomes the present.
        if (slot.primary) there.last_observed_at = slot.primary->last_observed_at;
        there.radius = event_radius(calibration_);
        there.observed_at = match_.game_time;
        slot.primary = there;
        // Whoever stood around him before is not with him at the fountain, and carrying on must
        // not follow them.
        slot.primary_peers.clear();
        if (estimate_admitted(calibration_, there)) {
            slot.admitted = there;
            slot.admitted_peers.clear();
        }
        result_.candidates.push_back(std::move(there));
    }

    void carry_on(ChampionSlot& slot) {
        // The primary itself isn't overwritten, so the next moment starts from the same base and
        // the radius doesn't pile up. Once the retention time is over, it is forgotten.
        TrackedChampionEstimate now = retained_estimate(calibration_, *slot.primary, slot.primary_peers, match_,
                                                        WithoutMotionTable::follow_peers);
        if (now.age <= retention_seconds(calibration_)) {
            result_.candidates.push_back(std::move(now));
        } else {
            slot.primary.reset();
            slot.primary_peers.clear();
        }
    }

    // Enemies pass only when they are seen at this moment, whatever the calibration allows. The
    // others need its consent alone.
    void admit() {
        for (const TrackedChampionEstimate& estimate : result_.candidates)
            if ((estimate.relation != "enemy" || estimate.observed_now) && estimate_admitted(calibration_, estimate))
                result_.admitted.push_back(estimate);
        // An ally of whom nothing else is known stays for a moment where he could last be relied on to be.
        for (const ChampionSlot& slot : state_.slots) {
            if (slot.life != ChampionLife::alive || slot.team != match_.self_team || !slot.admitted ||
                holds(result_.candidates, slot) || holds(result_.admitted, slot))
                continue;
            // Starts from the last place that was admitted, which can differ from the primary, and
            // has to pass the age limit and the calibration like any other estimate.
            auto carried = retained_estimate(calibration_, *slot.admitted, slot.admitted_peers, match_,
                                             WithoutMotionTable::follow_peers_if_allies_are_admitted);
            if (carried.age <= retention_seconds(calibration_) && estimate_admitted(calibration_, carried))
                result_.admitted.push_back(std::move(carried));
        }
    }

    ChampionTrackerState& state_;
    const TrackedMatch& match_;
    const Json& calibration_;
    TrackerResult result_;
};

}

// A moment without a game time leaves the state alone, whereas one without a match id clears it.
// The state then belongs to one session and match, and calls must come in order of game time.
TrackerResult track_champions(ChampionTrackerState& state, const TrackerMoment& moment, const Json& calibration) {
    const auto game_time = moment.match.game_time;
    if (!game_time) return {};
    if (moment.game_id.empty()) {
        state = {};
        return {};
    }
    // The separator keeps the two parts from running together: "ab" with "c" and "a" with "bc"
    // would otherwise give the same key.
    std::string key = fmt::format("{}\x1f{}", moment.session_key, moment.game_id);
    // A clock that runs backwards means that the remembered places and event ids lie in the
    // future, so everything starts anew. An equal time is accepted.
    if (key != state.key || (state.last_game_time && *game_time < *state.last_game_time)) {
        state = {};
        state.key = std::move(key);
    }
    state.last_game_time = game_time;
    const auto match = read_tracked_match(moment, *game_time);
    return match ? ChampionTracking(state, *match, calibration).run() : TrackerResult{};
}

}
