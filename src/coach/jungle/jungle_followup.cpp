/*
 * Sums up what the player did after a gank call: how near he came to the lane, and which kills he
 * had a part in. recent_champion_kills turns the match's events into records, and a follow-up
 * holds such kills with positions by second. evaluate_jungle_followup fills short gaps between
 * positions, then lets add_way and add_kills write their parts. take_expired_jungle_followup
 * empties the pending slot, works out end and reason, and uses the same evaluation.
 */
#include "coach/jungle/jungle_followup.hpp"
#include <algorithm>
#include <set>
#include "base/core/numbers.hpp"
#include "coach/facts/match_ids.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t longest_gap_ms = 6000;  // between two sightings that a way is drawn through

using PositionsBySecond = std::map<std::uint64_t, MapPoint>;

// Goes in a straight line from a to b: with sightings at 0 and 4000 ms, the point for 1000 ms lies
// a quarter of the way. b has to be later than a, as their distance in time is the divisor;
// interpolated sees to that.
MapPoint between(const FollowupPositionSample& a, const FollowupPositionSample& b, std::uint64_t time) {
    const double since = static_cast<double>(ms_since(a.observed_at_ms, time));
    const double part = std::min(since / static_cast<double>(b.observed_at_ms - a.observed_at_ms), 1.0);
    return {a.at.x + (b.at.x - a.at.x) * part, a.at.y + (b.at.y - a.at.y) * part};
}

PositionsBySecond interpolated(const JungleCallFollowup& followup, std::uint64_t seconds) {
    PositionsBySecond filled;
    // Seconds count from 0, so the one equal to the length already lies outside.
    const auto end = followup.positions.lower_bound(seconds);
    for (auto a = followup.positions.begin(); a != end && std::next(a) != end; ++a) {
        const auto& [second, sample] = *std::next(a);
        // Times that don't increase are sorted out first, since the unsigned subtraction after it
        // would wrap around. A gap of exactly 6000 ms is still filled.
        if (sample.observed_at_ms <= a->second.observed_at_ms ||
            sample.observed_at_ms - a->second.observed_at_ms > longest_gap_ms)
            continue;
        // Only the seconds strictly between two sightings are filled: with 2 and 5 observed, 3 and
        // 4 are added.
        for (std::uint64_t s = a->first + 1; s < second; ++s)
            filled[s] = between(a->second, sample, followup.started_at_ms + s * 1000);
    }
    return filled;
}

void add_way(Json& record, const PositionsBySecond& positions, std::string_view lane) {
    std::optional<double> nearest;
    bool has_entered = false;
    for (const auto& [second, at] : positions) {
        // Interpolated points count as well, so the way may touch the lane without a sighting
        // there.
        has_entered |= classify_map_lane(at) == lane;
        if (auto left = lane_region_distance(lane, at)) nearest = std::min(nearest.value_or(*left), *left);
    }
    // Without positions the answer is null, meaning unknown, and not false.
    record.set("enteredTargetLane", positions.empty() ? Json() : Json(has_entered));
    record.set("nearestLaneRegionDistance", nearest);
    record.set("distanceModel", "sr11_fact_lane_grid_150_v1");
}

void add_kills(Json& record, const JungleCallFollowup& followup, double end_game_time) {
    bool took_part = false, died = false;
    std::set<std::string> victims;
    for (const auto& [id, kill] : followup.kills) {
        // Both ends belong to the span. The check is needed because recent kills reach back 45
        // seconds and can be older than the call.
        if (kill.event_time < followup.start_game_time || kill.event_time > end_game_time) continue;
        took_part |= kill.focus_involved;
        died |= kill.victim_is_focus;
        // A set, so a champion killed twice is named once, in alphabetical order.
        if (kill.focus_involved && !kill.victim_champion.empty()) victims.insert(kill.victim_champion);
    }
    const bool known = followup.identity_available;
    record.set("identityAvailable", known);
    // When the game told of no kills, taking part and dying are unknown, which null keeps apart
    // from a plain no.
    record.set("participatedInKill", known ? Json(took_part) : Json());
    record.set("selfDied", known ? Json(died) : Json());
    record.set("victimChampions", Json(Json::Items(victims.begin(), victims.end())));
}

}

std::vector<RecentChampionKill> recent_champion_kills(const LiveMatch& match, double game_time) {
    constexpr double recent = 45;
    std::vector<RecentChampionKill> kills;
    for (const LiveEvent& event : match.events) {
        if (event.kind != LiveEvent::Kind::champion_kill || event.time < game_time - recent) continue;
        // The victim may not be found among the players; the champion's name is then empty.
        const LivePlayer* victim = match.at(event.victim);
        kills.push_back({.event_id = event_id_of(*event.record),
                         .victim_champion = std::string(victim ? victim->champion_name : ""),
                         .event_time = event.time,
                         .focus_involved = match.own_place && event.has_part(*match.own_place),
                         .victim_is_focus = victim && victim == match.me()});
    }
    return kills;
}

Json evaluate_jungle_followup(const JungleCallFollowup& followup, double end_game_time, std::uint64_t end_ms,
                              std::string_view reason) {
    const std::uint64_t lasted = ms_since(followup.started_at_ms, end_ms);
    // Started seconds count in full, up to 45: 12300 ms give 13, and 0 ms give 0.
    const std::uint64_t seconds = std::min((lasted + 999) / 1000, followup_ms / 1000);
    PositionsBySecond positions = interpolated(followup, seconds);
    // Counted before the observed positions go in. The two never share a second, so the size less
    // this number is what was really seen: observed seconds 0, 2 and 5 with short gaps draw 1, 3
    // and 4, which makes 6 positions, 3 of them observed.
    const std::size_t drawn = positions.size();
    for (auto each = followup.positions.begin(); each != followup.positions.lower_bound(seconds); ++each)
        positions[each->first] = each->second.at;

    const std::string lane = followup.call.lane.value_or("");
    Json record = Json::object({{"eventKind", "jungle_call_followup"},
                                {"schemaVersion", "jungle_call_followup_v1"},
                                {"callEventId", followup.call_event_id},
                                {"call", jungle_call_kind_name(followup.call.kind)},
                                {"lane", lane},
                                {"startGameTime", followup.start_game_time},
                                {"endGameTime", end_game_time},
                                {"endReason", reason},
                                {"positionSeconds", positions.size()},
                                {"observedPositionSeconds", positions.size() - drawn},
                                {"interpolatedPositionSeconds", drawn},
                                {"totalSeconds", seconds}});
    // A follow-up that ended at once has no share to tell, and null avoids dividing by zero.
    record.set("positionCoverage",
               seconds == 0 ? Json() : Json(static_cast<double>(positions.size()) / static_cast<double>(seconds)));
    add_way(record, positions, lane == "top" || lane == "mid" ? std::string_view(lane) : "bot");
    add_kills(record, followup, end_game_time);
    return record;
}

Json take_expired_jungle_followup(std::optional<JungleCallFollowup>& pending, std::uint64_t now_ms) {
    if (!pending) return {};
    // Empties the slot before anything else, so a follow-up is reported once and a second call
    // gives null.
    const JungleCallFollowup followup = *std::exchange(pending, std::nullopt);
    const std::uint64_t deadline = followup.started_at_ms + followup_ms, until = followup.call.expires_at_ms;
    const std::uint64_t end = std::min({now_ms, deadline, until});
    // Started at 100000 with a call until 103000, it ends as status_disappeared when now is 102000
    // and as expired at 104000, with 103000 as its end. When the deadline falls together with
    // another end, 45_seconds wins.
    const std::string_view reason = end == deadline                      ? "45_seconds"
                                    : std::min(now_ms, deadline) < until ? "status_disappeared"
                                                                         : "expired";
    // The end takes the game time last noted in the follow-up, not a current one;
    // gameTimeEndSource tells readers so.
    Json record = evaluate_jungle_followup(followup, followup.game_time, end, reason);
    record.set("gameTimeEndSource", "last_observed");
    return record;
}

}
