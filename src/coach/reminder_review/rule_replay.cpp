/*
 * Plays a recorded match through the reminder engine to find when given lists of rules would have
 * spoken. Each frame is turned once into a tick, advisor events and battlefield facts, which then
 * pass through every distinct list, and each list keeps its own engine state and the times of its
 * fires. Frames must come in the order of the game, because sightings, advisor events and the
 * place in the recorded calls carry over from one to the next. Results are made after the last
 * frame, since whether a rule can be judged depends on what was seen in the whole match.
 */
#include "coach/reminder_review/rule_replay.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/notices/advisor_events.hpp"
#include "coach/reminder_review/jungle_calls.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "coach/reminders/rules/rule_density.hpp"

namespace tarnivel::coach {

namespace {

// What the rules of one density do in the match
class TriedList {
public:
    // Holds a reference to the tried rules, which must outlive the list. The copy gets the
    // cooldowns of the density and is what the engine runs; the untouched rules serve for the
    // result.
    explicit TriedList(const TriedRules& tried) : tried_(tried), in_force_(tried.rules), times_(tried.rules.size()) {
        apply_density_cooldowns(in_force_, tried.density, tried.epoch);
    }

    const Json& in_force() const { return in_force_; }

    // The untouched rules must match too, because fires are noted by their positions in them.
    bool does_the_same_as(const TriedList& other) const {
        return in_force_ == other.in_force_ && tried_.rules == other.tried_.rules;
    }
    // The times alone are taken over. Whether a rule is active is still worked out with this
    // list's own density.
    void take_times_of(const TriedList& other) { times_ = other.times_; }

    void pass(const ReminderPass& moment, double game_time) {
        evaluate_reminder_rules(state_, moment);
        // Fires are noted and then cleared, or the next frame would count them again. The engine's
        // other state stays, as later frames build on it.
        for (const Json& fire : state_.session_fires) note(fire["ruleId"], game_time);
        state_.session_fires.clear();
        state_.decision_events.clear();
        state_.voice_verdicts.clear();
    }

    // `why_not` tells of an active rule why it can't be judged; empty when it can.
    template <class WhyNot>
    Json result(WhyNot why_not) const {
        Json entries = Json::array();
        for (std::size_t i = 0; i < times_.size(); ++i) {
            const Json& rule = tried_.rules[i];
            // A rule must be both enabled and allowed at the density.
            const bool is_active = rule["enabled"].as_bool() == true && rule_tier_allowed(rule, tried_.density);
            Json& entry = entries.push(Json::object({{"ruleId", rule["id"]},
                                                     {"name", rule["name"]},
                                                     {"text", rule["text"]},
                                                     {"gameTimes", Json(times_[i])},
                                                     {"inactiveAtDensity", !is_active}}));
            // An inactive rule isn't asked about, so it keeps its list of times and gets no
            // reason.
            const std::string_view reason = is_active ? why_not(rule) : std::string_view();
            if (reason.empty()) continue;
            // Null sets a rule that can't be judged apart from one that was judged and stayed
            // silent, whose list is empty.
            entry.set("gameTimes", nullptr);
            entry.set("unavailableReason", reason);
        }
        return entries;
    }

private:
    void note(const Json& rule_id, double game_time) {
        const auto rules = tried_.rules.items();
        // The position among the tried rules is also the position in the times. A fire whose id
        // isn't found there is dropped.
        const auto rule = std::ranges::find_if(rules, [&](const Json& each) { return each["id"] == rule_id; });
        if (rule != rules.end()) times_[static_cast<std::size_t>(rule - rules.begin())].push_back(game_time);
    }

    const TriedRules& tried_;
    Json in_force_;
    std::vector<std::vector<double>> times_;  // of each rule
    ReminderEngineState state_;
};

// Everything but the rules themselves is the same for every list, and made once.
class MatchReplay {
public:
    MatchReplay(const ReviewedMatch& match, std::span<const TriedRules> tried)
        : match_(match),
          lists_(tried.begin(), tried.end()),
          jungle_(recorded_jungle_calls(match.jungle_events, match.game_id)) {
        // For each list, the index of the first one that does the same. A list matches itself at
        // the latest, so the search finds something: with the first and third of three alike, the
        // indices are 0, 1, 0.
        for (const TriedList& list : lists_)
            first_alike_.push_back(static_cast<std::size_t>(
                std::ranges::find_if(lists_, [&](const auto& other) { return list.does_the_same_as(other); }) -
                lists_.begin()));
    }

    Result<> run(const Scope& scope) {
        for (const ReviewFrame& frame : match_.frames) {
            TRY(scope.check());
            step(frame);
        }
        // Runs after the last frame, when the times of the lists that were played are final.
        for (std::size_t i = 0; i < lists_.size(); ++i)
            if (first_alike_[i] != i) lists_[i].take_times_of(lists_[first_alike_[i]]);
        return {};
    }

    std::vector<Json> results() const {
        std::vector<Json> results;
        for (const TriedList& list : lists_)
            results.push_back(
                Json::object({{"gameId", match_.game_id},
                              {"available", true},
                              {"unavailableReason", nullptr},
                              {"rules", list.result([&](const Json& rule) { return why_not_judged(rule); })},
                              {"visualAvailable", sights_ == match_.frames.size()},
                              {"legacyNarrowingUpperBound", jungle_.may_be_too_many}}));
        return results;
    }

private:
    void step(const ReviewFrame& frame) {
        constexpr std::uint64_t first_ms = 1'000'000, longest_gap_ms = 6000;
        const Json &client = frame.client_context, &seen = frame.seen;
        // Without a clock time the game's own time stands in, moved up by 1,000,000: a frame at
        // 65.5 seconds gets 1,065,500.
        const std::uint64_t now_ms = frame.observed_at_ms ? frame.observed_at_ms : whole_ms(frame.game_time) + first_ms;
        const TickView tick{match_at(frame), client, frame.role, frame.game_time, now_ms, match_.game_id};
        if (shows_minimap(frame)) ++sights_;
        // These add up over the match: once a frame has shown the bars of a side, they count as
        // shown.
        shown_bars_.allies |= !seen["championState"]["ally"].empty();
        shown_bars_.enemies |= !seen["hero_health_estimates"].empty();

        evaluate_advisor_events(advisor_, tick);
        // The moment is remembered before the facts are built from the same memory, so that they
        // take in this frame.
        remember_moment(sightings_, match_.game_id, tick.match, seen, now_ms);
        Json facts = build_battlefield_facts(sightings_, tick, seen);
        // Taking a call moves the place in the recording forward, so it is done once for a frame
        // and the lists share the result.
        facts.set("callEvent", take_call(whole_ms(frame.game_time), now_ms));
        const Json objective_cycles = build_advisor_event_json(advisor_);
        for (std::size_t i = 0; i < lists_.size(); ++i) {
            if (first_alike_[i] != i) continue;
            lists_[i].pass({.match = tick.match,
                            .evidence = client,
                            .objective_cycles = objective_cycles,
                            .rules = lists_[i].in_force(),
                            .role = frame.role,
                            .game_id = match_.game_id,
                            .now_ms = now_ms,
                            .receipt = seen,
                            .readings = &facts,
                            .sample_gap_ms = longest_gap_ms},
                           frame.game_time);
        }
    }

    // Frames of the minimap share the game's data with the sample before them, and so what was read from it.
    const LiveMatch& match_at(const ReviewFrame& frame) {
        // Snapshots are compared by address, not by content. The match holds them for the whole
        // replay, so an address can't be reused for another. Frames with one snapshot keep the
        // lanes read with the first one's client data.
        if (std::exchange(read_, &*frame.snapshot) != &*frame.snapshot)
            live_ = read_match_with_lanes(frame.snapshot, frame.client_context);
        // Set for every frame, because frames that share a snapshot still have their own times.
        live_.game_time = frame.game_time;
        return live_;
    }

    // The last of the calls that have come since the frame before
    Json take_call(std::uint64_t game_ms, std::uint64_t now_ms) {
        // Needs the calls in order of time. With frames at 60,000 and 66,000 ms and calls at
        // 61,000 and 65,000, the second frame hears the later call and the earlier one is passed
        // over. The result is null when no call has come since.
        Json heard;
        for (; next_call_ < jungle_.calls.size(); ++next_call_) {
            const Json& call = jungle_.calls[next_call_];
            if (call["gameTimeMs"].as_u64().value_or(0) > game_ms) break;
            heard = jungle_call_at(call, game_ms, now_ms);
        }
        return heard;
    }

    // The first reason that applies is given: what is never recorded, then missing decisions for
    // the jungler, then missing sights. Empty means that the rule can be judged.
    std::string_view why_not_judged(const Json& rule) const {
        // The client's phases, what the player says of the enemies' spells, calls for great monsters, his next purchase
        const auto names = placeholders_in(text_of(rule["text"]));
        if (has_condition(rule, {ConditionKind::game_phase, ConditionKind::flash_down, ConditionKind::resource_call}) ||
            std::ranges::any_of(names, [](std::string_view name) {
                return one_of(name, {"target_item", "gold_short"});
            }))
            return "not_recorded";
        // Lost event files, no jungle events or missing copies each make the calls unknown;
        // silence would then prove nothing.
        const bool knows_calls = match_.events_complete && !match_.jungle_events.empty() && !jungle_.lacks_copies;
        if (has_condition(rule, {ConditionKind::jungle_call}) && !knows_calls) return "no_jungle_decisions";
        const NeededBars bars = needed_bars(rule);
        const bool lacks_bars = (bars.allies && !shown_bars_.allies) || (bars.enemies && !shown_bars_.enemies);
        // Bars are needed on the sides that the rule asks about; a rule that uses the map needs at
        // least one frame that showed it.
        return lacks_bars || (sights_ == 0 && rules_use_map_state(Json::array({rule}))) ? "no_visual" : "";
    }

    const ReviewedMatch& match_;
    std::vector<TriedList> lists_;
    std::vector<std::size_t> first_alike_;  // most packs sound the same at every density: then one is played for all
    const RecordedJungleCalls jungle_;
    // Moves forward only, so a call is heard in one frame at most.
    std::size_t next_call_ = 0;
    const Json* read_ = nullptr;
    LiveMatch live_;
    AdvisorEventsState advisor_;
    SightingsMemory sightings_;
    std::size_t sights_ = 0;  // frames in which the map could be read
    NeededBars shown_bars_;   // in any frame
};

}

// When the scope ends the replay early, no partial times are returned.
Result<std::vector<Json>> replay_rules(const ReviewedMatch& match, std::span<const TriedRules> tried,
                                       const Scope& scope) {
    MatchReplay replay(match, tried);
    TRY(replay.run(scope));
    return replay.results();
}

// `rules` is null rather than an empty list, which would read as a match in which there was
// nothing to try.
Json match_without_replay(std::string_view game_id, std::string_view reason) {
    return Json::object({{"gameId", game_id},
                         {"available", false},
                         {"unavailableReason", reason},
                         {"rules", nullptr},
                         {"visualAvailable", false}});
}

}
