/*
 * Answers conditions about the jungle and the map around it: travel and arrival times, lanes over
 * the river, the state of allies, and where the enemy jungler was or could be. The functions work
 * from the pass and the readings in the context and keep no state between calls. They hold "no"
 * apart from "can't tell": input that is missing or expired mostly ends in an empty answer or
 * Truth::unknown, so that a gap in what was seen isn't taken for a fact. Conditions on the enemy
 * jungler's whereabouts first settle which half is meant, then take the sighting there.
 */
#include "coach/reminders/conditions/jungle_conditions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/game_patch.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roster_details.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/travel_estimate.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr double jungle_opens = 90;  // game seconds

// A record without an expiry counts as expired, and so does one that expires at this very moment.
bool is_valid_until(const Json& record, std::uint64_t now_ms) {
    const auto expires = record["expiresAtMs"].as_u64();
    return expires && *expires > now_ms;
}

bool asks_any(const Json& value) { return text_of(value) == "any"; }

// Of several lanes or allies, those for which it holds
struct Matches {
    // In the order they were tried; the first one supplies the "lane" fact.
    std::vector<std::string_view> lanes;
    bool has_unknown = false;

    ConditionAnswer answer(bool asks_for_any, Json facts) const {
        if (!lanes.empty()) facts.set("lane", lanes.front());
        if (asks_for_any && !lanes.empty()) facts.set("_matched_lanes", lanes);
        return {Truth::yes, std::move(facts)};
    }
    // One lane that can't be judged is enough to turn "no" into "unknown", as it might have been
    // the match.
    ConditionAnswer none() const { return {has_unknown ? Truth::unknown : Truth::no}; }
};

// How long the lane's players have been over the river; nothing when that isn't known, below zero when they aren't
std::optional<double> seconds_over_river(const Json& condition, const ConditionContext& context, std::string_view side,
                                         std::string_view lane) {
    // Below zero, because 0 is a real duration: the players have only just crossed.
    constexpr double not_over = -1;
    const Json& crossing = context.reading("laneCrossings")[side][lane];
    if (!is_valid_until(crossing, context.pass.now_ms) || !crossing["over"].as_bool()) return {};
    if (!*crossing["over"].as_bool()) return not_over;
    // The reach in seconds takes precedence over selfNearby. A lane too far from the player is
    // answered as not over, which is a definite no, while an unknown distance stays unknown.
    if (const auto reach = condition["teachingReachSeconds"].as_f64()) {
        const auto travel = self_travel_estimate(lane, context);
        if (!travel) return {};
        if (travel->seconds > *reach) return not_over;
    } else if (condition["selfNearby"].as_bool() == true) {
        const auto nearby = crossing["selfNearby"].as_bool();
        if (!nearby) return {};
        if (!*nearby) return not_over;
    }
    // Measured up to the last observation and not to the present, as nothing vouches for the time
    // after it: since 600, seen at 612, with the clock at 615, gives 12. Times out of order give
    // nothing.
    const auto since = crossing["sinceGameTime"].as_f64(), seen = crossing["observedGameTime"].as_f64();
    if (!since || !seen || *since > *seen || *seen > context.player.game_time) return {};
    return *seen - *since;
}

Truth ally_is(const Json& ally, const Json& condition) {
    const std::string_view metric = text_of(condition["metric"]);
    // "home" is a flag and has no threshold; the other metrics are percentages.
    if (metric == "home") return truth_of(ally["home"].as_bool());
    const auto percent = ally[metric].as_f64();
    // Written as a negated range so that NaN is turned away as well.
    if (!percent || !(*percent >= 0 && *percent <= 100)) return Truth::unknown;
    // Strictly below: 30 percent against a value of 30 is no.
    return truth_of(*percent < number_of(condition, "value"));
}

// Where the minimap shows an ally, when it says for sure that it is he.
std::optional<MapPoint> located_ally(const LivePlayer& player, const Json& receipt) {
    const Json* positions = evidence::minimap_positions_array(receipt);
    const Json* found = nullptr;
    for (const Json& entry : positions ? positions->items() : std::span<const Json>()) {
        if (!player.is_champion(icon_champion_key(entry))) continue;
        // A second portrait of the same champion makes the place ambiguous, so neither is used.
        if (std::exchange(found, &entry)) return {};
    }
    return found && text_of((*found)["team"]) == "ally" ? evidence::usable_minimap_position(*found) : std::nullopt;
}

// The last time that he was seen, in one half of the map or anywhere; null when that is no use.
const Json& sighting_in(std::string_view area, const ConditionContext& context) {
    const Json& jungler = context.reading("enemyJungler");
    const Json& sighting = area == "any" ? jungler["last"] : jungler["areas"][area];
    const auto time = sighting["gameTime"].as_f64();
    // A sighting later than the present game time can't belong to this state of the clock and is
    // treated as none.
    return time && *time <= context.player.game_time ? sighting : ReminderPass::none;
}

// Who is told that he is elsewhere relies on it: half of the map isn't far when both are near its middle.
bool is_soon_here(const Json& sighting, double ago, const ConditionContext& context) {
    constexpr double soon = 25;
    const auto from = map_point_of(sighting), to = map_point_of(context.reading("selfPosition"));
    // The time he has had since then is taken off the way: 40 seconds away but seen 20 seconds ago
    // leaves 20, which is soon. If either position is missing this is false, and the sighting is
    // judged by its age alone.
    return from && to && distance(*from, *to) / enemy_move_speed - ago < soon;
}

}

ConditionAnswer holds::jungle_call(const Json& condition, const ConditionContext& context) {
    // Calls are answered only for a player in the jungle role.
    if (context.pass.role != MatchRole::jungle) return {};
    const Json& event = context.reading("callEvent");
    // "any" in the condition accepts whatever the event has; otherwise the two must be equal.
    auto fits = [&](const char* key) { return asks_any(condition[key]) || condition[key] == event[key]; };
    if (condition["call"] != event["call"] || !fits("lane") || !fits("objective")) return {Truth::no};
    return {Truth::yes, event};
}

ConditionAnswer holds::self_travel(const Json& condition, const ConditionContext& context) {
    const auto travel = self_travel_estimate(text_of(condition["target"]), context);
    if (!travel) return {};
    // The limit itself still counts as in reach.
    return {truth_of(travel->seconds <= number_of(condition, "seconds")),
            Json::object({{"travel_sec", travel->seconds}})};
}

ConditionAnswer holds::self_vitals(const Json& condition, const ConditionContext& context) {
    const bool is_health = text_of(condition["metric"]) == "health";
    const OwnState& own = context.pass.match.own;
    const auto share = is_health ? own.health_share() : own.resource_share();
    if (!share) return {};
    // The share is a fraction and the condition's value a percentage: 0.25 becomes 25, which is
    // below 30.
    const double percent = *share * 100;
    return {truth_of(percent < number_of(condition, "value")),
            Json::object({{is_health ? "hp_pct" : "mp_pct", percent}})};
}

ConditionAnswer holds::lane_over_river(const Json& condition, const ConditionContext& context, RuleAim aim) {
    const std::string_view lane = text_of(condition["lane"]), side = text_of(condition["side"]);
    const bool any_lane = lane == "any";
    Matches matches;
    double first_hold = 0;
    for (const std::string_view each : {"top", "mid", "bot"}) {
        if (!any_lane && lane != each) continue;
        // Escort rules read the "watch" record in place of "my"; the enemy side is read the same
        // way for all aims.
        const auto held =
            seconds_over_river(condition, context, aim == RuleAim::escort && side == "my" ? "watch" : side, each);
        // Noted before the lane is skipped, so that none() can tell an unknown lane from one that
        // isn't over.
        matches.has_unknown |= !held;
        if (!held || *held < 0 || *held < number_of(condition, "holdSeconds")) continue;
        // Kept for the first match only, so that "hold_sec" and "lane" speak of the same lane.
        // With 5 seconds asked, top at 4 and mid at 9, the facts are mid and 9.
        if (matches.lanes.empty()) first_hold = *held;
        matches.lanes.push_back(each);
    }
    return matches.lanes.empty() ? matches.none() : matches.answer(any_lane, Json::object({{"hold_sec", first_hold}}));
}

ConditionAnswer holds::ally_lane_state(const Json& condition, const ConditionContext& context) {
    const bool any_position = asks_any(condition["position"]);
    Matches matches;
    Json facts = Json::object();
    for (const std::string_view position : {"TOP", "MID", "ADC", "SUPPORT"}) {
        if (!any_position && text_of(condition["position"]) != position) continue;
        const Json& ally = context.reading("allies")[position];
        // An expired record says nothing about the ally now, so it is unknown and not no.
        const Truth truth = is_valid_until(ally, context.pass.now_ms) ? ally_is(ally, condition) : Truth::unknown;
        // The player himself has no portrait among his teammates'.
        const bool is_self = any_position && position == match_role_label(context.pass.role);
        // Without this exception the player's own missing record would keep "any" at unknown for
        // good.
        matches.has_unknown |= truth == Truth::unknown && !is_self;
        if (truth != Truth::yes) continue;
        // The facts describe the first ally who fits, the same one whose lane comes first.
        if (matches.lanes.empty())
            facts = Json::object({{"position", position},
                                  {"ally_hp", text_of(condition["metric"]) == "health" ? ally["health"] : Json()}});
        const std::string_view lane = role_lane_word(position).value_or("");
        // Two positions can share a lane, which is to be listed once.
        if (std::ranges::find(matches.lanes, lane) == matches.lanes.end()) matches.lanes.push_back(lane);
    }
    return matches.lanes.empty() ? matches.none() : matches.answer(any_position, std::move(facts));
}

ConditionAnswer holds::objective_reach(const Json& condition, const ConditionContext& context) {
    constexpr double walking_speed = 325;
    const Json& receipt = context.pass.receipt;
    const auto pit = objective_pit_position(text_of(condition["objective"]));
    const auto needed = condition["count"].as_u64();
    // Without fresh evidence old portraits would pass for present positions.
    if (!pit || !needed || !evidence::evidence_hp_ratio_fresh(receipt, context.pass.now_ms)) return {};
    std::uint64_t arriving = 0, unplaced = 0;
    for (const LivePlayer& player : context.pass.match.allies()) {
        // A dead ally is neither arriving nor unplaced. One whose state is unknown is still
        // counted.
        if (player.dead == true) continue;
        const auto at = located_ally(player, receipt);
        unplaced += !at;
        // In a straight line at walking speed, so walls and detours aren't in the estimate.
        arriving += at && distance(*at, *pit) / walking_speed <= number_of(condition, "seconds");
    }
    // Unplaced allies might be near. With 3 needed and 2 arriving, one unplaced ally makes it
    // unknown and none makes it no; with 3 arriving the unplaced ones don't matter.
    return {arriving >= *needed              ? Truth::yes
            : arriving + unplaced >= *needed ? Truth::unknown
                                             : Truth::no,
            Json::object({{"reach_count", arriving}, {"objective", condition["objective"]}})};
}

ConditionAnswer holds::enemy_jungler_seen(const Json& condition, const ConditionContext& context) {
    const auto area = enemy_jungler_area(condition, context);
    if (!area) return {};
    // Both words claim that he is away from here, so they need the extra test of how soon he could
    // arrive.
    const bool is_elsewhere = one_of(condition["area"], {"other_side", "away_from_ally_jungler"});
    const Json& jungler = context.reading("enemyJungler");
    const Json& sighting = sighting_in(*area, context);
    // The sequence must come from the same area as the sighting, as the two go out together as
    // facts.
    const Json& sequence = *area == "any" ? jungler["seenSequence"] : jungler["areaSequences"][*area];
    if (sighting.is_null() || sequence.as_i64().value_or(0) == 0) return {};
    // The time can be read without a check: sighting_in only hands on sightings that have one.
    const double seen_at = *sighting["gameTime"].as_f64(), ago = context.player.game_time - seen_at;
    Json facts = Json::object({{"seen_ago", ago},
                               {"area", text_of(sighting["side"])},
                               {"sighting_id", sequence},
                               {"sighting_game_time", seen_at}});
    if (const auto at = map_point_of(sighting))
        if (const auto place = map_place_name(*at, context.player.team == "ORDER")) facts.set("place", *place);
    // An old sighting gives no, and so does a fresh one of a jungler who could already be close,
    // when the condition says he is elsewhere.
    const bool holds =
        ago <= number_of(condition, "withinSeconds") && !(is_elsewhere && is_soon_here(sighting, ago, context));
    return {truth_of(holds), std::move(facts)};
}

ConditionAnswer holds::enemy_jungler_reach(const Json& condition, const ConditionContext& context) {
    const Json& sighting = sighting_in("any", context);
    const std::string_view target = text_of(condition["target"]);
    const auto from = map_point_of(sighting),
               to = target == "self" ? map_point_of(context.reading("selfPosition")) : travel_target(target);
    if (!from || !to) return {};
    const double age = context.player.game_time - *sighting["gameTime"].as_f64();
    // Too old a sighting gives no answer instead of a no: he may be anywhere by now.
    if (age > number_of(condition, "maxAge")) return {};
    // He is assumed to have been on his way since he was seen: 20 seconds away and seen 8 seconds
    // ago leaves 12. The floor of 0 covers the case where he could have arrived already.
    const double seconds = std::max(distance(*from, *to) / enemy_move_speed - age, 0.0);
    return {truth_of(seconds <= number_of(condition, "seconds")), Json::object({{"reach_sec", seconds}})};
}

ConditionAnswer holds::enemy_jungler_unseen(const Json& condition, const ConditionContext& context, RuleAim aim) {
    constexpr double escort_lasts = 30;  // later the player knows
    const Json& jungler = context.reading("enemyJungler");
    const auto dead = jungler["dead"].as_bool();
    // Death is settled before the observation is checked, so a known death gives a no even when
    // that isn't current.
    if (dead == true) return {Truth::no};
    if (!dead || jungler["observationCurrent"].as_bool() != true) return {};
    if (context.player.game_time < jungle_opens) return {Truth::no};
    const auto seen = jungler["last"]["gameTime"].as_f64();
    // Counts from the latest of these, so that time spent dead or before the camps isn't held
    // against him: seen at 300, revived at 340, clock at 400 gives 60 unseen.
    const double since = std::max({seen.value_or(0), number_of(jungler, "revivedAt"), jungle_opens});
    if (since > context.player.game_time) return {};
    const double unseen = context.player.game_time - since, needed = number_of(condition, "seconds");
    // An escort needs an earlier sighting and ends after a while: with 40 seconds needed it holds
    // from 40 to 70 and is a no after that.
    if (aim == RuleAim::escort && (!seen || unseen > needed + escort_lasts)) return {Truth::no};
    return {truth_of(unseen >= needed), Json::object({{"unseen_sec", unseen}})};
}

ConditionAnswer holds::self_arrive_before_spawn(const Json& condition, const ConditionContext& context) {
    constexpr double margin = 3, old_position = 5;
    const std::string_view objective = text_of(condition["objective"]);
    const auto spawn = next_spawn(objective, context);
    if (!spawn) return {};
    const double spawn_in = spawn->at - context.player.game_time;
    // Arriving before the spawn is no longer possible, whatever the travel time.
    if (spawn_in <= 0) return {Truth::no};
    const auto travel = self_travel_estimate(objective, context);
    if (!travel) return {};
    const double spare = spawn_in - travel->seconds;
    // An old position adds its whole age to the margin. With the spawn in 40 seconds and a way of
    // 30, 10 are spare: enough at an age of 4, where 3 are needed, but not at 8, where 11 are.
    return {truth_of(spare >= margin + (travel->age > old_position ? travel->age : 0)),
            Json::object({{"objective", spawn->objective},
                          {"travel_sec", travel->seconds},
                          {"spare_sec", std::max(spare, 0.0)},
                          {"spawn_in", spawn_in}})};
}

std::optional<std::string_view> enemy_jungler_area(const Json& condition, const ConditionContext& context) {
    const std::string_view area = text_of(condition["area"]);
    // Areas not defined by the allied jungler are already usable as they are.
    if (!is_ally_jungler_relation(area)) return area;
    // Outside the jungle role, the two sides are seen from the player's own lane; otherwise the
    // allied jungler's half is the reference.
    const bool by_lane = (area == "my_side" || area == "other_side") && context.pass.role != MatchRole::jungle;
    const auto half =
        by_lane ? lane_half(role_lane_word(context.pass.role).value_or("")) : allied_jungler_half(context);
    if (!half || area == "my_side" || area == "ally_jungler_side") return half;
    // What remains are the words for the opposite half, so the reference is flipped. An unknown
    // half has returned before this, as it has no opposite.
    return *half == "upper" ? "lower" : "upper";
}

std::optional<ObjectiveSpawn> scuttle_first_spawn(const LiveMatch& match, const Json& evidence) {
    const Json& first = scuttle_schedule();
    const auto at = first["spawnSec"].as_f64();
    if (!at || match.map != GameMap::rift) return {};
    const std::string_view version = text_of(evidence["lcuRuntime"]["gameVersion"]);
    // With no version to compare, the schedule is used only if the match yields a minion wave
    // anchor shift.
    if (version.empty())
        return minion_wave_anchor_shift(match) ? std::optional(ObjectiveSpawn{*at, "scuttle"}) : std::nullopt;
    const auto patch = game_patch(version);
    if (!patch) return {};
    const auto [major, minor] = *patch;
    // The major number may follow either of two countings, so both are accepted; the minor is
    // compared alike for both.
    const bool is_season = major == first["patchSeason"].as_u64() || major == first["runtimeMajor"].as_u64();
    return is_season && minor >= first["firstPatchMinor"].as_u64().value_or(0)
               ? std::optional(ObjectiveSpawn{*at, "scuttle"})
               : std::nullopt;
}

}
