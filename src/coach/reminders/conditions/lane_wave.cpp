/*
 * Decides whether a lane's minions are in an asked state and have been in it long enough. In each
 * pass `track_lane_wave_holds` first matches the lanes' records against the catalog's states and
 * writes the times into `heldMs`; `evaluate_lane_wave_condition` reads them afterwards, and takes
 * a missing time as 0. Both go through `lane_wave_state_match`, which calls stale or missing
 * readings unknown rather than no. The holds outlive a pass, since a single reading of a state
 * can't tell how long it has lasted.
 */
#include "coach/reminders/conditions/lane_wave.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view lanes[] = {"top", "mid", "bot"};
constexpr std::uint64_t priority_holds_ms = 2500, position_holds_ms = 6000, screen_holds_ms = 750;
constexpr std::uint64_t hidden_holds_ms = 1500;  // while something covers what the estimate rests on
constexpr std::uint64_t longest_screen_hold_ms = 20'000;

bool is_priority(std::string_view state) { return state.starts_with("priority_"); }
bool is_screen_contact(const Json& wave) { return text_of(wave["positionSource"]) == "screen_contact"; }

// A priority that is missing or older than 2500 ms is unknown. Only a fresh one that names another
// state is a no.
Truth has_priority(const Json& wave, std::string_view state) {
    const auto priority = wave["priority"].as_text();
    const auto age = wave["priorityAgeMs"].as_u64();
    return priority && age && *age <= priority_holds_ms ? truth_of(priority == state) : Truth::unknown;
}

// What is only seen where the minions meet says nothing about turrets.
Truth has_position(const Json& wave, std::string_view state) {
    const std::string_view push = text_of(wave["push"]);
    // A record without a source counts as observed.
    const bool is_observed = !wave["positionSource"].is_text() || text_of(wave["positionSource"]) == "observed";
    const bool is_known_source =
        is_observed || is_screen_contact(wave) || text_of(wave["positionSource"]) == "opponent_laner";
    const auto age = wave["ageMs"].as_u64();
    if (!is_known_source || !age || *age > (is_screen_contact(wave) ? screen_holds_ms : position_holds_ms) ||
        !one_of(wave["push"], {"enemy", "ally", "even"}))
        return Truth::unknown;
    // The side is the one the minions have been pushed to: when the enemy pushes, they are on
    // ours.
    if (state == "middle") return truth_of(push == "even");
    if (state == "our_side") return truth_of(push == "enemy");
    if (state == "their_side") return truth_of(push == "ally");
    const auto was_at_turret = wave["turretHistory"].as_bool();
    // Only a missing `turretHistory` is unknown here; false goes on and becomes a no.
    if (!is_observed || !was_at_turret || (state != "our_turret" && state != "their_turret")) return Truth::unknown;
    return truth_of(*was_at_turret &&
                    text_of(wave["waveAt"]) == (state == "our_turret" ? "ally_turret" : "enemy_turret"));
}

std::vector<std::string_view> lanes_of(const Json& condition, MatchRole role) {
    const std::string_view lane = text_of(condition["lane"]);
    if (lane == "any") return {std::begin(lanes), std::end(lanes)};
    if (lane != "self") return {lane};
    // A role without a lane gives an empty list, and the condition then gets an empty answer.
    const auto own = role_lane_word(role);
    return own ? std::vector{*own} : std::vector<std::string_view>();
}

class HoldTracker {
public:
    HoldTracker(LaneWaveHolds& holds, std::uint64_t now_ms) : holds_(holds), now_(now_ms) {}

    // A state that doesn't match loses its hold, so that its next match starts from 0. A masked
    // priority may keep its hold, but gets no time written in this pass.
    void note(Json& wave, std::string_view lane, std::string_view state) {
        const LaneWaveHolds::key_type key{lane, state};
        if (lane_wave_state_match(wave, state) == Truth::yes)
            wave.member("heldMs").set(state, extend(holds_[key], wave, state));
        else if (!is_hidden(wave, state, key))
            holds_.erase(key);
    }

private:
    std::uint64_t extend(LaneWaveHold& hold, const Json& wave, std::string_view state) const {
        const auto age = wave[is_priority(state) ? "priorityAgeMs" : "ageMs"].as_u64().value_or(0);
        // Dated by the sighting and not by the pass, so that a reading which merely ages doesn't
        // lengthen the hold. The minimum keeps the unsigned difference from wrapping.
        const std::uint64_t at = now_ - std::min(now_, age);
        // A screen contact brings its own duration, which replaces what was tracked. Seen at
        // 10,000 with 4000 held, it sets the start to 6000; an observation at 10,500 is within the
        // 750 ms gap and continues to 4500.
        if (!is_priority(state) && is_screen_contact(wave)) {
            const auto held = std::min(wave["screenContactHeldMs"].as_u64().value_or(0), longest_screen_hold_ms);
            hold = {at - std::min(at, held), at, screen_holds_ms};
            return held;
        }
        const bool is_first = hold.gap_ms == 0;
        // The gap is still the one that the previous sighting left, so this must come before it is
        // overwritten. With 6000 ms, a position seen at 10,000 and again at 15,000 has held for
        // 5000; seen next at 17,000 instead, it starts anew at 0.
        if (is_first || at < hold.last_ms || at - hold.last_ms > hold.gap_ms) hold.since_ms = at;
        hold.last_ms = at;
        hold.gap_ms = is_priority(state) ? priority_holds_ms : position_holds_ms;
        return at - hold.since_ms;
    }

    bool is_hidden(const Json& wave, std::string_view state, const LaneWaveHolds::key_type& key) const {
        const auto hold = holds_.find(key);
        if (text_of(wave["maskedPriority"]) != state || hold == holds_.end()) return false;
        // The shorter gap stays in the hold, so the priority must also be seen again within it to
        // continue. Last seen at 10,000, it survives passes up to 11,499.
        hold->second.gap_ms = std::min(hold->second.gap_ms, hidden_holds_ms);
        return now_ < hold->second.last_ms + hold->second.gap_ms;
    }

    LaneWaveHolds& holds_;
    const std::uint64_t now_;
};

}

ConditionAnswer evaluate_lane_wave_condition(const Json& condition, const ConditionContext& context) {
    const auto state = condition["state"].as_text();
    const auto asked = condition["holdSeconds"].as_u64();
    const auto hold = asked ? asked : number_limits_of("lane_wave", "holdSeconds")["default"].as_u64();
    const auto asked_lanes = lanes_of(condition, context.pass.role);
    if (!state || !hold || asked_lanes.empty()) return {};

    Json matched = Json::array();
    bool has_unknown = false;
    for (const std::string_view lane : asked_lanes) {
        const Json& wave = context.reading("laneWaves")[lane];
        const Truth is_so = lane_wave_state_match(wave, *state);
        if (is_so == Truth::no) continue;
        // A state that matches but hasn't lasted long enough leaves the answer unknown, not no.
        if (is_so == Truth::yes && wave["heldMs"][*state].as_u64().value_or(0) >= *hold * 1000)
            matched.push(lane);
        else
            has_unknown = true;
    }
    if (matched.empty()) return {has_unknown ? Truth::unknown : Truth::no};
    // The first match in the order top, mid, bot names the lane. It is read before `matched` is
    // moved away.
    Json facts = Json::object({{"lane", std::as_const(matched)[0]}});
    if (text_of(condition["lane"]) == "any") facts.set("_matched_lanes", std::move(matched));
    return {Truth::yes, std::move(facts)};
}

Truth lane_wave_state_match(const Json& wave, std::string_view state) {
    return is_priority(state) ? has_priority(wave, state) : has_position(wave, state);
}

bool is_priority_lane_wave_condition(const Json& condition) {
    const auto states = condition_catalog()["lane_wave"]["priorityStates"].items();
    return condition_kind(condition) == ConditionKind::lane_wave &&
           std::ranges::find(states, condition["state"]) != states.end();
}

void track_lane_wave_holds(LaneWaveHolds& holds, Json& readings, std::uint64_t now_ms) {
    HoldTracker tracker(holds, now_ms);
    const auto states = condition_catalog()["lane_wave"]["choices"]["state"].items();
    for (const std::string_view lane : lanes) {
        if (!std::as_const(readings)["laneWaves"][lane].is_object()) {
            // Without a record nothing of the lane can continue, so all its states start anew.
            std::erase_if(holds, [&](const auto& entry) { return entry.first.first == lane; });
            continue;
        }
        Json& wave = readings.member("laneWaves").member(lane);
        for (const Json& state : states) tracker.note(wave, lane, text_of(state));
    }
}

}
