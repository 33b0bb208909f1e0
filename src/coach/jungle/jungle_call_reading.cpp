/*
 * Turns the status bubble of one tick into at most one jungle call. read_jungle_call takes the
 * kind from the bubble's copyId, settles the lane and how long the call holds, lets find_target
 * tie it to a gank window or an objective, and has explain add a reason last. That order matters,
 * since the reasons read the call's kind, lane, objective, game time and copy id. Nothing is kept
 * between ticks. An unknown copy, a call out of its time or a missing target ends the reading
 * without a call; a missing reason doesn't.
 */
#include "coach/jungle/jungle_call_reading.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/game/map_bands.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/jungle/lane_gank.hpp"
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

namespace {

using enum JungleCallKind;

std::string_view exact_lane_code(std::string_view text) { return one_of(text, {"top", "mid", "bot"}) ? text : ""; }

const Json& lane_record(const Json& evidence, std::string_view lane) { return evidence[fmt::format("{}Lane", lane)]; }

// A value counts only when its Known twin is true as well, so a lane with unconfirmed data gives
// neither dead nor home.
bool is_surely(const Json& record, std::string_view what) {
    return record[fmt::format("{}Known", what)].as_bool() == true && record[what].as_bool() == true;
}
// Why an ally isn't in his lane; empty when he may be.
std::string_view ally_down(const Json& lane) {
    // Dead is asked first, so an ally marked both dead and home counts as dead.
    return is_surely(lane, "teammateDead") ? "dead" : is_surely(lane, "teammateHome") ? "home" : "";
}

// An enemy who has come over the river, and the jungler near enough to be there in time
bool is_within_reach(const Json& window) {
    return window["windowType"].as_text() != "ally_pressing_countergank_window" &&
           window["strongProximitySource"].as_text() != "";
}

// The order of the tests decides, because one copy id can pass several of them. The tests on
// endings and middles come before those on beginnings, which would otherwise claim the same ids.
std::optional<JungleCallKind> kind_of_copy(std::string_view copy, const Json& evidence) {
    const bool is_pending = copy.starts_with("gank_window_pending.");
    const bool may_gank = is_within_reach(evidence["jungleGankWindow"]);
    const bool only_lane_left =
        evidence["resourceDecision"]["jungleResourceDecisionTreePackage"]["objectiveOnlyLaneLeft"].as_bool() == true;
    if (copy.ends_with(".self_state_verify.v0")) return self_state;
    if (copy.contains(".ally_recheck.")) return ally_changed;
    // Has to stand before the gank_almost test: gank_window_pending.top.weak_wave can pass both,
    // and would then be told as a gank that is almost on.
    if (is_pending && copy.ends_with(".weak_wave")) return wave_short;
    // A go that is out of reach ends here without a call; it isn't handed on to the later tests.
    if (copy.starts_with("gank_window_go.") || copy.starts_with("gank_window_map_go."))
        return may_gank ? std::optional(gank) : std::nullopt;
    if (copy.starts_with("gank_window_counter.")) return countergank;
    if (copy.starts_with("gank_window_rescue_go.")) return rescue;
    if (is_pending && may_gank && evidence["pendingOnlyVetoesLeft"].as_bool() == true) return gank_almost;
    if (copy.starts_with("gank_window_skip.")) return gank_skip;
    if (copy.starts_with("objective_resource_commit.")) return objective_go;
    if (copy.starts_with("objective_resource_risk.")) return objective_risk;
    // A verify copy with more than a lane still open falls through to the last line, which gives
    // no call for it.
    if (copy.starts_with("objective_resource_verify.") && only_lane_left) return objective_almost;
    return copy.starts_with("objective_resource_skip.") ? std::optional(objective_skip) : std::nullopt;
}

// An objective that is almost ready names the first lane still to be won. Other kinds take the
// first part of the state key that is exactly a lane: gank_window_pending_top gives top.
std::string_view lane_of(JungleCallKind kind, const Json& bubble, const Json& evidence) {
    if (kind == objective_almost) return exact_lane_code(text_of(evidence["objectiveLanes"]["remainingLanes"][0]));
    const std::string_view state = text_of(bubble["stateKey"]);
    for (const std::string_view part : split(state, '_'))
        if (const auto lane = exact_lane_code(part); !lane.empty()) return lane;
    // An objective's state without a lane stays without one, so that the lane of an unrelated gank
    // window isn't borrowed.
    if (state.starts_with("objective_resource")) return {};
    return exact_lane_code(text_of(evidence["jungleGankWindow"]["lane"]));
}

// A missing number is neither at most nor at least anything, so an unknown value never supports a
// reason. The two tests are therefore not each other's opposite.
bool is_at_most(const Json& value, double limit) {
    const auto number = value.as_f64();
    return number && *number <= limit;
}
bool is_at_least(const Json& value, double limit) {
    const auto number = value.as_f64();
    return number && *number >= limit;
}
bool lists(const Json& list, std::string_view text) {
    return std::ranges::any_of(list.items(), [&](const Json& item) { return item.as_text() == text; });
}

// Why a call is made, in a word or two. Empty when nothing stands out.
class Reasons {
public:
    // Keeps references into the call and the evidence, so a Reasons must not outlive them; explain
    // uses it within one expression.
    Reasons(const JungleCall& call, const Json& evidence, const Json& jungler_sighting)
        : call_(call),
          evidence_(evidence),
          jungler_sighting_(jungler_sighting),
          lane_(lane_record(evidence, call.lane.value_or(""))),
          decision_(evidence["resourceDecision"]) {
        const auto allies = decision_["allyAliveCount"].as_i64(), enemies = decision_["enemyAliveCount"].as_i64();
        // With only one of the counts known, ahead_ stays 0 and neither numbers_up nor
        // numbers_down can come out.
        if (allies && enemies) ahead_ = *allies - *enemies;
    }

    std::string find() const {
        switch (call_.kind) {
            case gank:
                return of_gank();
            case countergank:
                // An ally whose health is unknown also ends up as pushed_deep.
                return is_at_most(lane_["teammateHealthMin"], 0.35) ? "ally_low" : "pushed_deep";
            case rescue:
                return "ally_low_pressed";
            case objective_go:
                return of_objective();
            case objective_risk:
                return of_risk();
            case self_state:
                return of_own_state();
            case gank_skip:
                return of_skipped_gank();
            case ally_changed:
                return call_.copy_id.contains(".ally_recheck.damage.") ? "ally_damage" : "ally_separating";
            default:
                return {};
        }
    }

private:
    std::string of_gank() const {
        if (lane_["enemyHealthKnown"].as_bool() == true && is_at_most(lane_["enemyHealthMin"], 0.45))
            return "enemy_half_hp";
        // The last choice needs no proof of its own, so a gank always has a reason.
        return lane_["laneSetup"]["strongSetup"].as_bool() == true ? "ally_cc" : "past_river";
    }

    std::string of_objective() const {
        constexpr std::uint64_t enough_lanes = 2;
        if (decision_["enemyJungle"]["dead"].as_bool() == true) return "enemy_jg_dead";
        // The first match wins, so the numbers come before sightings and lanes. Four living allies
        // against three enemies give numbers_up:1.
        if (ahead_ > 0) return fmt::format("numbers_up:{}", ahead_);
        if (const auto side = recent_jungler_sighting_side("opposite_side"); !side.empty())
            return fmt::format("enemy_jg_seen_far:{}", side);
        if (lists(decision_["stableEvidence"], "resource_lane_control_verified") ||
            evidence_["objectiveLanes"]["supportedCount"].as_u64().value_or(0) >= enough_lanes)
            return "lanes_priority";
        return decision_["junglePower"]["allowsContest"].as_bool() == true ? "jungle_ahead" : "";
    }

    std::string of_risk() const {
        // Lanes are tried in the order listed, and the first with an ally dead or home is named.
        // explain cuts the lane out of this text again, so the prefix has to be the same in both
        // places.
        for (const Json& each : evidence_["objectiveLanes"]["relevantLanes"].items()) {
            const std::string_view lane = exact_lane_code(text_of(each));
            if (!lane.empty() && !ally_down(lane_record(evidence_, lane)).empty())
                return fmt::format("lane_ally_down:{}", lane);
        }
        if (ahead_ < 0) return fmt::format("numbers_down:{}", -ahead_);
        if (const auto side = recent_jungler_sighting_side("same_side"); !side.empty())
            return fmt::format("enemy_jg_seen_near:{}", side);
        return lists(decision_["riskReasons"], "no_entry_support") ? "lanes_pushed" : "";
    }

    std::string of_own_state() const {
        const Json& readiness = evidence_["selfReadiness"];
        if (is_at_most(readiness["health"], 0.32)) return "self_low_hp";
        // Only an explicit false counts; an unknown resource gives no reason.
        return readiness["resourceReady"].as_bool() == false ? "self_no_mana" : "";
    }

    std::string of_skipped_gank() const {
        const std::string_view outcome = text_of(evidence_["verificationOutcome"]);
        if (outcome == "enemy_dead") return "enemy_dead";
        if (outcome == "target_escape_blocks") return "escape";
        if (outcome == "ally_unavailable") return "ally_absent";
        // Three minions fewer are enough, two aren't, and the difference counts only with a count
        // signal.
        if (lane_["hasCountSignal"].as_bool() == true && is_at_most(lane_["minionDelta"], -3)) return "minions_down";
        const bool is_healthy =
            lane_["enemyHealthKnown"].as_bool() == true && is_at_least(lane_["enemyHealthMin"], worn_down);
        return is_healthy ? "enemy_healthy" : "";
    }

    // Where the enemy jungler was seen lately, if that lies so to the monster
    std::string_view recent_jungler_sighting_side(std::string_view relation) const {
        constexpr double longest_ago = 30;
        const auto time = jungler_sighting_["gameTime"].as_f64();
        const std::string_view side = text_of(jungler_sighting_["side"]);
        // For a call at game second 600, a sighting at 570 still counts and one at 569 doesn't. A
        // sighting later than the call is refused too.
        const bool is_recent = time && *time <= call_.game_time && call_.game_time - *time <= longest_ago;
        // The objective is filled in by find_target, so without that earlier step no sighting
        // would ever become a reason.
        if (!is_recent || !one_of(side, {"upper", "lower"}) || !call_.objective) return {};
        return map_band_relation(objective_side(*call_.objective).band, side) == relation ? side : "";
    }

    const JungleCall& call_;
    const Json &evidence_, &jungler_sighting_, &lane_, &decision_;
    std::int64_t ahead_ = 0;  // living allies more than enemies, where both are known
};

// Copies the text, so the result outlives the temporary string that find returns.
std::optional<std::string> unless_empty(std::string_view text) {
    return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

void explain(JungleCall& call, const Json& evidence, const Json& jungler_sighting) {
    constexpr std::string_view ally_missing = "lane_ally_down:";
    call.reason = unless_empty(Reasons(call, evidence, jungler_sighting).find());
    // lane_ally_down:bot leaves bot, whose record then tells whether the ally is dead or home.
    if (call.reason && call.reason->starts_with(ally_missing))
        call.reason_detail = unless_empty(ally_down(lane_record(evidence, call.reason->substr(ally_missing.size()))));
}

// False when there is nothing that the call could be about.
bool find_target(JungleCall& call, const Json& evidence) {
    if (!is_objective_call(call.kind)) {
        if (!call.lane) return false;
        const auto window = evidence["jungleGankWindow"]["windowId"].as_text();
        // Without a window id, the kind and lane together stand in as the instance, so the same
        // call keeps the same instance from tick to tick.
        call.instance =
            window ? std::string(*window) : fmt::format("{}:{}", jungle_call_kind_name(call.kind), *call.lane);
        return true;
    }
    const auto key = evidence["objectiveWindow"]["key"].as_text();
    if (!key) return false;
    // The part before the first colon is the objective, and the whole key is the cycle. A key
    // without a colon is the objective as a whole.
    call.objective = std::string(key->substr(0, key->find(':')));
    call.cycle = call.instance = std::string(*key);
    return true;
}

}

std::optional<JungleCall> read_jungle_call(const JungleCallMoment& moment, const Json& status) {
    constexpr std::uint64_t holds_ms = 3000;
    if (moment.role != MatchRole::jungle) return {};
    const Json& bubble = status_bubble_of(status);
    const auto copy = bubble["copyId"].as_text();
    const Json* evidence = bubble.find("evidence");
    const auto kind = copy && evidence ? kind_of_copy(*copy, *evidence) : std::nullopt;
    if (!kind) return {};

    const Json& decision = (*evidence)["actionDecision"];
    // A decision without a time counts as observed now, so its call starts afresh with each
    // reading.
    const std::uint64_t observed = decision["observedAtMs"].as_u64().value_or(moment.now_ms);
    // The addend is capped so that the sum can't wrap around near the top of the 64-bit range.
    const std::uint64_t latest = observed + std::min(holds_ms, std::numeric_limits<std::uint64_t>::max() - observed);
    // The decision's own end can shorten the call but not lengthen it: observed at 10000, an end
    // of 12000 stays, while 15000 becomes 13000.
    JungleCall call{.kind = *kind,
                    .lane = unless_empty(lane_of(*kind, bubble, *evidence)),
                    .observed_at_ms = observed,
                    .expires_at_ms = std::min(latest, decision["expiresAtMs"].as_u64().value_or(latest)),
                    .game_time = moment.game_time,
                    .copy_id = std::string(*copy)};
    // The end itself no longer belongs to the call, and an observation from the future gives none.
    const bool holds = observed <= moment.now_ms && moment.now_ms < call.expires_at_ms;
    if (!holds || !find_target(call, *evidence)) return {};
    explain(call, *evidence, moment.jungler_sighting);
    return call;
}

}
