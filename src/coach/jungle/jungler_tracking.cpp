/*
 * Estimates on which side of the map the enemy jungler is and publishes the estimate as JSON. On a
 * tick, update_enemy_jungle_tracking first clears the state if the champion has changed, then
 * takes in the opening side, a reported sighting and camps in an unusual state, and last weighs
 * them into one hypothesis. The newer of sighting and camp finding wins, and the opening side
 * serves when neither gives a side. The state belongs to the caller and must be the same one from
 * tick to tick. On the reading side, enemy_jungler_lane_relation works from a published document
 * alone and needs no state.
 */
#include "coach/jungle/jungler_tracking.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/map_bands.hpp"
#include "coach/facts/position_reports.hpp"
#include "coach/jungle/jungler_reports.hpp"
#include "coach/jungle/jungler_sightings.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view tracker_source = "native_enemy_jungle_tracker";

// The first source and key that yield a side end the search; reports that aren't short are passed
// over. The side is returned after the affirmed copy is gone, so it must point to constant text.
std::string_view opening_side(const Json& live_context) {
    const auto [jungle, signal, other, document] = evidence_sources(live_context);
    const Json* plan = first_object_field(live_context, {"coachPlan", "coach_plan"});
    // Without a plan the document stands in its place, which keeps null out of the list. It is
    // then searched twice, with the same result.
    for (const Json* source : {jungle, other, plan ? plan : document, document})
        for (const char* key : {"enemyJungleOpeningSide", "enemy_jungle_opening_side", "enemyJunglerOpeningSide",
                                "enemy_jungler_opening_side", "openingSide", "opening_side", "startSide", "start_side",
                                "enemyJungleTrackingPlan", "enemy_jungle_tracking_plan"})
            if (const Json* told = source->find(key); told && is_short_report(*told))
                if (const auto side = jungle_side_of_value(affirmed(*told)); !side.empty()) return side;
    return {};
}

// What is told of camps that aren't as they should be; null when nothing is.
const Json& unusual_camps(const Json& live_context) {
    // The result is a reference, so the null has to outlive the call.
    static const Json nothing;
    constexpr std::string_view signs[] = {"missing", "empty", "cleared", "stolen", "invaded", "abnormal",
                                          "被反",    "被偷",  "已空",    "空了",   "没了",    "异常"};
    const auto [jungle, signal, other, document] = evidence_sources(live_context);
    for (const Json* source : {jungle, document, other})
        for (const char* key : {"campRespawnState", "camp_respawn_state", "campTimerState", "camp_timer_state",
                                "routeRecalibration", "route_recalibration"}) {
            const Json& state = (*source)[key];
            if (state.is_null() || !is_short_report(state)) continue;
            // The whole text is searched, names of members as well as values. That is why denied
            // members have to go first: "stolen": false would otherwise count as a sign.
            const std::string text = to_lower(affirmed(state).to_text());
            if (std::ranges::any_of(signs, [&](std::string_view sign) { return text.contains(sign); })) return state;
        }
    return nothing;
}

// The player's own camps lie the other way round for the team at the upper right.
std::string_view side_of_anchor(std::string_view anchor, std::string_view own_team) {
    // Any other team, an unknown one included, is treated as the one at the lower left: "gromp" is
    // then "upper", and "lower" for CHAOS.
    const bool is_chaos = trim(own_team) == "CHAOS";
    if (one_of(anchor, {"blue", "gromp", "wolves"})) return is_chaos ? "lower" : "upper";
    if (one_of(anchor, {"red", "krugs", "raptors"})) return is_chaos ? "upper" : "lower";
    // From here on the places lie the same for both teams, so the team isn't asked.
    if (one_of(anchor, {"grubs", "topGank", "upperScuttle"})) return "upper";
    if (one_of(anchor, {"dragon", "botGank", "lowerScuttle"})) return "lower";
    return anchor == "midGank" ? "mid" : "";
}

void recalibrate_route(EnemyJungleTrackingState& state, const JunglerTrackingMoment& moment) {
    constexpr std::size_t kept = 6;
    constexpr std::string_view reason = "camp_respawn_state_or_empty_camp_seen";
    const Json& camps = unusual_camps(moment.live_context);
    if (camps.is_null()) return;
    const Json told = affirmed(camps);
    const std::string_view side = jungle_side_of_value(told), anchor = camp_anchor_hint(told, side);
    // The key holds the ten-second step of the match: 605 and 609.9 both give 60, and 610 gives
    // 61. Camps that stay unusual are thus recorded again in each new step, with a fresh time, and
    // not on every tick.
    std::string key = fmt::format("{}:{}:{}", anchor, reason, std::floor(moment.game_time / 10));
    if (key == state.last_recalibration_key) return;
    state.last_recalibration_key = std::move(key);

    const double time = to_tenths(moment.game_time);
    Json record = in_both_spellings({{"schemaVersion", "jungle_route_recalibration_v1"},
                                     {"source", tracker_source},
                                     {"gameTime", time},
                                     {"reason", reason},
                                     {"anchorHint", anchor},
                                     {"recalculateRoute", true},
                                     {"campState", camps},
                                     {"policy", "missing_or_stolen_own_camp_invalidates_prior_route_probability"}});
    // A side that the report names itself goes before the one that follows from the camp.
    state.recalibrations.push_back(
        {std::move(record), side.empty() ? side_of_anchor(anchor, moment.own_team) : side, time});
    keep_newest(state.recalibrations, kept);
}

// A place where he was seen lately is as sure as it gets without seeing him; only camps that he has just taken tell
// more.
constexpr double just_seen = 0.72, likely = 0.5;

struct Hypothesis {
    std::string_view side;
    double confidence = 0;
    std::string_view status, reason;
};

// What he has gained since he was seen; none when that isn't known.
std::optional<std::int64_t> gain_since(const JunglerSighting* seen, const JunglerProgress& progress) {
    // A count below that of the sighting gives no gain rather than a negative one.
    if (!seen || !seen->creep_score || !progress.creep_score || *progress.creep_score < *seen->creep_score) return {};
    return *progress.creep_score - *seen->creep_score;
}

// Up to 45 seconds after the sighting he is expected where he was seen. Later the sighting only
// helps if he has gained enough since to have changed sides.
std::optional<Hypothesis> by_sighting(const JunglerSighting& seen, double game_time, std::optional<std::int64_t> gain) {
    constexpr double recent_sec = 45;
    constexpr std::int64_t large_gain = 8;  // two camps: he has crossed the map
    if (seen.side == "unknown") return {};
    if (game_time - seen.game_time <= recent_sec)
        return Hypothesis{seen.side, just_seen, "recently_seen", "recent_runtime_sighting"};
    // An unknown gain counts as zero here, and "mid" has no opposite side to project to.
    if (seen.side == "mid" || gain.value_or(0) < large_gain) return {};
    // Seen at "upper" with 40 creeps at 600 seconds, he is expected at "lower" at 650 with 48: the
    // age of 50 is past the limit and the gain of 8 is just enough. With 46 creeps the sighting
    // would say nothing.
    return Hypothesis{seen.side == "upper" ? "lower" : "upper", 0.56, "projected_after_cs_delta",
                      "stale_sighting_with_cs_gain"};
}

std::optional<Hypothesis> by_camps(const RouteRecalibration& found) {
    // There is no limit of age here: a finding holds until a newer usable sighting or another
    // finding takes its place.
    if (found.side.empty()) return {};
    return Hypothesis{found.side, 0.78, "route_recalibrated_from_camp_state", "camp_missing_or_stolen_anchor"};
}

// Looks at the last entry of each list only, so both must stay in order of arrival. When the times
// are equal the camps win, since a sighting has to be strictly newer.
Hypothesis hypothesis_of(const EnemyJungleTrackingState& state, double game_time, std::optional<std::int64_t> gain) {
    const JunglerSighting* seen = state.sightings.empty() ? nullptr : &state.sightings.back();
    const RouteRecalibration* camps = state.recalibrations.empty() ? nullptr : &state.recalibrations.back();
    const auto sighting = seen ? by_sighting(*seen, game_time, gain) : std::nullopt;
    const auto route = camps ? by_camps(*camps) : std::nullopt;
    // Of both, what is newer
    if (sighting && (!route || seen->game_time > camps->game_time)) return *sighting;
    if (route) return *route;
    // At 0.44 this stays below the 0.5 that enemy_jungler_lane_relation asks for, so an opening
    // side alone is published but gives no relation to a lane.
    if (!state.opening_side_hint.empty()) return {state.opening_side_hint, 0.44, "route_prior", "opening_side_hint"};
    return {"unknown", 0, "insufficient_tracking_evidence", "missing_sighting"};
}

std::string_view confidence_label(double confidence) {
    // The limits are the hypotheses' own constants: 0.78 and 0.72 are "high", 0.56 is "medium",
    // 0.44 "low" and 0 "unknown". Changing a confidence can therefore change its label too.
    return confidence >= just_seen ? "high" : confidence >= likely ? "medium" : confidence > 0 ? "low" : "unknown";
}

Json hypothesis_json(const EnemyJungleTrackingState& state, double game_time, const JunglerProgress& progress) {
    // This must be the same entry that hypothesis_of looks at, or the gain would belong to another
    // sighting than the projected side.
    const JunglerSighting* seen = state.sightings.empty() ? nullptr : &state.sightings.back();
    const auto gain = gain_since(seen, progress);
    const Hypothesis found = hypothesis_of(state, game_time, gain);
    return in_both_spellings(
        {{"projectedSide", found.side},
         {"confidence", found.confidence},
         {"confidenceLabel", confidence_label(found.confidence)},
         {"status", found.status},
         {"invalidationReason", found.reason},
         {"lastSightingAgeSec", seen ? Json(to_tenths(std::max(game_time - seen->game_time, 0.0))) : Json()},
         {"lastSightingSide", seen ? seen->side : ""},
         {"csSinceLastSighting", gain},
         {"lastCs", progress.creep_score},
         {"lastLevel", progress.level},
         {"sightingCount", state.sightings.size()},
         {"transitionCount", state.transitions.size()},
         {"recalibrationCount", state.recalibrations.size()},
         {"precision", "side_or_zone_only"},
         {"doNotClaim", Json::array({"hidden_exact_position", "exact_hidden_camp_order"})}});
}

// Readers refuse a record that is later than their own clock.
double passed_tenths(double time) { return std::isfinite(time) ? std::floor(time * 10) / 10 : 0; }

template <class T>
Json records_of(const std::vector<T>& list) {
    Json::Items records;
    // Records are copied, because the state needs its own again on the next tick.
    for (const T& each : list) records.push_back(each.record);
    return records;
}

}

Json update_enemy_jungle_tracking(EnemyJungleTrackingState& state, const JunglerTrackingMoment& moment) {
    const Json& jungler = moment.champions["enemy"]["JUNGLE"];
    const std::string_view champion = json_first_string(jungler, {"champion", "championName", "champion_name"});
    // A tick without a champion's name leaves the state alone, so a gap in the data doesn't wipe
    // what was gathered.
    if (!champion.empty() && champion != state.enemy_champion) {
        // Evidence from before the first name was known is kept. A change from one name to another
        // clears everything, the counters and last keys included, so ids start again at 1.
        if (!state.enemy_champion.empty()) state = {};
        state.enemy_champion = champion;
    }
    // The hint stays when a later tick says nothing of it, and a new side replaces it.
    if (const auto side = opening_side(moment.live_context); !side.empty()) state.opening_side_hint = side;
    const JunglerProgress progress = jungler_progress(jungler);
    if (const Json& report = reported_enemy_jungler(moment.live_context); !report.is_null())
        record_enemy_jungle_sighting(state, report, moment, progress);
    recalibrate_route(state, moment);

    // Creep score and level from the scoreboard alone don't make the tracking available.
    const bool is_available = !state.enemy_champion.empty() || !state.opening_side_hint.empty() ||
                              !state.sightings.empty() || !state.recalibrations.empty();
    return in_both_spellings(
        {{"schemaVersion", "enemy_jungle_tracking_state_v1"},
         {"available", is_available},
         {"source", tracker_source},
         {"gameTime", passed_tenths(moment.game_time)},
         {"updatedAt", moment.now_ms},
         {"enemyChampion", state.enemy_champion},
         {"openingSideHint", state.opening_side_hint},
         {"lastCs", progress.creep_score},
         {"lastLevel", progress.level},
         {"currentHypothesis", hypothesis_json(state, moment.game_time, progress)},
         {"sightings", records_of(state.sightings)},
         {"transitions", state.transitions},
         {"recalibrations", records_of(state.recalibrations)},
         {"claimPolicy",
          "probabilistic_half_map_tracking_only;do_not_claim_exact_hidden_position_or_exact_hidden_camp_"
          "order"}});
}

std::string_view enemy_jungler_lane_relation(const Json& document, std::string_view lane) {
    constexpr double least_confidence = 0.5;
    const Json* tracking = first_member(document, {"enemyJungleTrackingState", "enemy_jungle_tracking_state"});
    if (!tracking || (*tracking)["available"].as_bool() == false) return {};
    const Json* current = first_member(*tracking, {"currentHypothesis", "current_hypothesis"});
    // A document may also carry the hypothesis's members directly in the tracking object.
    const Json& hypothesis = current ? *current : *tracking;
    // A missing confidence counts as zero and is refused like a low one.
    if (hypothesis["confidence"].as_f64().value_or(0) < least_confidence) return {};
    // The projected side goes before the last seen one, because after a large gain the two are
    // opposites.
    const Json* side =
        first_member(hypothesis, {"projectedSide", "projected_side", "lastSightingSide", "last_sighting_side"});
    const std::string_view relation = lane_side_relation(lane, side && side->is_text() ? text_of(*side) : "unknown");
    return relation == "unknown" ? std::string_view() : relation;
}

}
