/*
 * Turns what is known of the enemy jungler and the numbers nearby into codes against going
 * forward. Tracking data has to pass a freshness test before a projected side is read from it, and
 * jungler_threat weighs that side against a place on the map or, without one, a lane.
 * trade_risk_reasons feeds it the player's own evidence and adds the codes for being outnumbered.
 * Nothing is kept between calls.
 */
#include "coach/lanes/jungler_threat.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t fresh_for_ms = 1200;
constexpr double fresh_for_sec = 1.2;
constexpr double map_middle = map_extent / 2;

bool is_near(const TeammateState& ally) {
    constexpr double never = map_extent * 2;
    // An unknown distance counts as twice the map's extent, so the known one of the two wins.
    return std::min(ally.exact_distance.value_or(never), ally.estimated_distance.value_or(never)) <= near_distance;
}

// Of the first key that holds the wanted kind
template <class Read>
auto first_read(const Json& record, Keys keys, Read read) -> decltype(read(record)) {
    // A value of another kind is passed over for the next key; a 0 that was found counts.
    for (std::string_view key : keys)
        if (auto found = read(record[key])) return found;
    return {};
}
constexpr auto as_u64 = [](const Json& value) { return value.as_u64(); };
constexpr auto as_f64 = [](const Json& value) { return value.as_f64(); };
constexpr auto as_text = [](const Json& value) { return value.as_text(); };

}

bool is_current_tracking(const Json& tracking, double game_time, std::uint64_t now_ms) {
    const auto updated = first_read(tracking, {"updatedAt", "updated_at"}, as_u64);
    const auto time = first_read(tracking, {"gameTime", "game_time"}, as_f64);
    // The comparison with now_ms has to come before the unsigned subtraction, which would wrap
    // around for an update from the future. At now_ms 10000 an update of 8800 still passes and one
    // of 8799 doesn't.
    return first_read(tracking, {"schemaVersion", "schema_version"}, as_text) == "enemy_jungle_tracking_state_v1" &&
           tracking["available"].as_bool() == true && updated && *updated <= now_ms &&
           now_ms - *updated <= fresh_for_ms && time && *time <= game_time && game_time - *time <= fresh_for_sec;
}

std::optional<JunglerProjection> read_enemy_jungler_projection(const Json& tracking, double game_time,
                                                               std::uint64_t now_ms) {
    if (!is_current_tracking(tracking, game_time, now_ms)) return {};
    const Json* hypothesis = first_member(tracking, {"currentHypothesis", "current_hypothesis"});
    if (!hypothesis) return {};
    const auto side = first_read(*hypothesis, {"projectedSide", "projected_side"}, as_text);
    const double confidence = (*hypothesis)["confidence"].as_f64().value_or(0);
    if (!side || !one_of(*side, {"mid", "upper", "lower"}) || !(confidence > 0)) return {};
    return JunglerProjection{std::string(*side), confidence};
}

bool side_threatens(std::string_view side, const std::optional<MapPoint>& position, std::string_view lane) {
    // A known position overrules the lane. The halves cut different axes: a point with both x and
    // y past the middle is threatened from upper and lower, one with both below it from neither.
    if (side == "upper") return position ? position->y >= map_middle : one_of(lane, {"top", "mid"});
    if (side == "lower") return position ? position->x >= map_middle : one_of(lane, {"bot", "mid"});
    return side == "mid";
}

JunglerThreat jungler_threat(EnemyJungler state, const std::optional<JunglerProjection>& projection,
                             const ThreatenedPlace& place) {
    JunglerThreat found{.covered = place.covered};
    if (state == EnemyJungler::near) {
        found.threat = true;
    } else if (state == EnemyJungler::unknown && projection &&
               side_threatens(projection->side, place.position, place.lane)) {
        // A confidence of 0.65 is a threat, 0.64 just a possible one. Cover removes the possible
        // threat and the reason below, but leaves threat itself set.
        found.threat = projection->confidence >= sure_side;
        found.possible_threat = !found.threat && !place.covered;
    }
    if (found.threat && !place.covered) found.reasons.push_back("enemy_jungler_likely_near");
    return found;
}

JunglerThreat trade_risk_reasons(const TopStatusEvidence& evidence) {
    const bool covered = std::ranges::any_of(evidence.teammates, [](const TeammateState& ally) {
        return ally.lane == MatchRole::jungle && ally.alive == Answer::yes && is_near(ally);
    });
    JunglerThreat found = jungler_threat(evidence.enemy_jungler, evidence.enemy_jungler_projection,
                                         {evidence.self_position, evidence.self_lane_region, covered});
    // The player counts too: with two allies near, three enemies are even and four outnumber.
    if (evidence.near_enemy_count > evidence.near_ally_count + 1) found.reasons.push_back("nearby_enemies_outnumber");
    if (evidence.overextended == Answer::yes && not_outnumbered(evidence) == Answer::no)
        found.reasons.push_back("deep_outnumbered");
    return found;
}

Answer not_outnumbered(const TopStatusEvidence& evidence) {
    const std::size_t here = evidence.near_ally_count + 1, enemies = evidence.near_enemy_count;
    if (here >= enemies) return Answer::yes;
    // Uncertain is who isn't known to be dead, has no exact distance and isn't near by estimate.
    // With one ally near against four enemies, two such allies make it unknown (2 + 2 >= 4), one
    // leaves a no.
    const auto uncertain = std::ranges::count_if(evidence.teammates, [](const TeammateState& ally) {
        return ally.alive != Answer::no && !ally.exact_distance && !is_near(ally);
    });
    return here + static_cast<std::size_t>(uncertain) >= enemies ? Answer::unknown : Answer::no;
}

}
