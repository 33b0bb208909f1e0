/*
 * Compares the nearby allies of the newest frame with earlier frames, to tell who has lost health
 * and who has moved away from the player. A call first drops the history if the match, the clock
 * or the pace of calls makes it useless, then stores a usable new frame. After that it picks an
 * older baseline for an ally and turns the differences into a record. The tracker is shared
 * between calls: it holds the frames, the last record and the time of the last call, so calls must
 * come in time order, with gaps no longer than the evidence stays fresh.
 */
#include "coach/jungle/ally_participation.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_allies = 4, most_sources = 4;
constexpr std::uint64_t shortest_trend_ms = 1000, longest_trend_ms = 5000;

// Zero stands for no value given and becomes 1200 ms; longer claims are cut, so 5000 becomes 3000.
std::uint64_t freshness_of(const TopStatusEvidence& evidence) {
    constexpr std::uint64_t usual_ms = 1200, longest_ms = 3000;
    return std::min(evidence.fresh_for_ms == 0 ? usual_ms : evidence.fresh_for_ms, longest_ms);
}

bool is_same_ally(const TeammateState& a, const TeammateState& b) {
    return a.champion_key == b.champion_key && a.lane == b.lane;
}

// The only one who can be meant
const TeammateState* find_ally(const std::vector<TeammateState>& allies, const TeammateState& ally) {
    // Null when nobody matches and also when two do, since a comparison with the wrong one would
    // invent damage or movement. The pointer leads into the given list and lasts no longer than
    // that list.
    auto is_he = [&](const TeammateState& other) { return is_same_ally(ally, other); };
    return std::ranges::count_if(allies, is_he) == 1 ? &*std::ranges::find_if(allies, is_he) : nullptr;
}

// The distance must be known and in range, which is what lets member_of read it without a check
// once a baseline has a distance.
bool ally_trackable(const TeammateState& ally) {
    return !ally.champion_key.empty() && ally.lane != MatchRole::unknown && ally.alive == Answer::yes &&
           ally.exact_distance && *ally.exact_distance >= 0 && *ally.exact_distance <= near_distance;
}

std::optional<double> ally_health_ratio(const TeammateState& ally) {
    const bool is_ratio = ally.hp_ratio && *ally.hp_ratio >= 0 && *ally.hp_ratio <= 1;
    return is_ratio ? ally.hp_ratio : std::nullopt;
}

template <class T>
std::vector<T> first_of(const std::vector<T>& list, std::size_t most) {
    return {list.begin(), list.begin() + static_cast<std::ptrdiff_t>(std::min(list.size(), most))};
}

// What an ally is compared with: the oldest frame of the last seconds up to which he was seen without a break
struct Baseline {
    // Health and distance can come from different frames, because health may be unreadable in a
    // frame where the distance is known.
    std::optional<double> health, distance;
    std::optional<std::uint64_t> started_at_ms;
    // These point into the tracker's history, so they must be used before a frame is added or
    // removed.
    const ParticipationSample *health_sample = nullptr, *distance_sample = nullptr;
};

// Walks from the newest frame to the oldest and overwrites as it goes, so the oldest usable frame
// is what remains. With frames 800, 2000 and 4500 ms old, the last one is the baseline.
Baseline baseline_of(const TeammateState& ally, const std::deque<ParticipationSample>& history,
                     std::uint64_t observed_at_ms) {
    Baseline baseline;
    // Starts from the current reading: without a health to compare, no baseline health is set.
    bool has_health = ally_health_ratio(ally).has_value();
    for (auto sample = history.rbegin(); sample != history.rend(); ++sample) {
        const TeammateState* then = find_ally(sample->allies, ally);
        if (!then || !ally_trackable(*then)) continue;
        // Stays false after the first unreadable health, even in a frame too young to be a
        // baseline. Older health is then ignored while the distance may still reach further back.
        has_health &= ally_health_ratio(*then).has_value();
        const std::uint64_t age = ms_since(sample->observed_at_ms, observed_at_ms);
        // The frame that was just stored has age 0 and drops out here, so an ally isn't compared
        // with himself.
        if (age < shortest_trend_ms || age > longest_trend_ms) continue;
        if (has_health) {
            baseline.health = then->hp_ratio;
            baseline.health_sample = &*sample;
        }
        baseline.distance = then->exact_distance;
        baseline.distance_sample = &*sample;
        baseline.started_at_ms = sample->observed_at_ms;
    }
    return baseline;
}

Json references(const TopStatusEvidence& evidence, const Baseline& baseline) {
    constexpr std::size_t most = 12;
    std::vector<std::string> all;
    auto add = [&](const std::vector<std::string>& sources) {
        for (const std::string& source : first_of(sources, most_sources))
            if (std::ranges::find(all, source) == all.end() && all.size() < most) all.push_back(source);
    };
    // Current sources go first. Three lists of at most 4 give at most 12, and a frame that serves
    // for both health and distance adds its sources once.
    add(evidence.sources);
    for (const ParticipationSample* sample : {baseline.health_sample, baseline.distance_sample})
        if (sample) add(sample->sources);
    return all;
}

Json member_of(const TeammateState& ally, const TopStatusEvidence& evidence, const Baseline* found) {
    constexpr double damage = 0.15, separation = 250;
    const Baseline baseline = found ? *found : Baseline{};
    std::optional<double> health_drop, separated;
    // A positive number is a loss: from 0.80 to 0.62 gives 0.18, which counts as recent damage.
    // Rounding to thousandths before the comparison keeps floating-point residue from deciding a
    // drop of exactly 0.15.
    if (baseline.health) health_drop = std::round((*baseline.health - *ally.hp_ratio) * 1000) / 1000;
    // Positive when he is further away than before: from 400 to 700 gives 300, which counts as
    // separating.
    if (baseline.distance) separated = std::round(*ally.exact_distance - *baseline.distance);
    return Json::object({{"champion", ally.champion_key},
                         {"role", match_role_label(ally.lane)},
                         {"alive", ally.alive == Answer::unknown ? Json() : Json(ally.alive == Answer::yes)},
                         {"distance", ally.exact_distance},
                         {"localObserved", found != nullptr},
                         {"healthDrop", health_drop},
                         {"separationDelta", separated},
                         {"recentDamage", health_drop ? Json(*health_drop >= damage) : Json()},
                         {"separating", separated ? Json(*separated >= separation) : Json()},
                         {"observedAtMs", evidence.observed_at_ms},
                         {"windowStartedAtMs", baseline.started_at_ms},
                         {"evidenceRefs", references(evidence, baseline)}});
}

// Leaves the identity and the last call time alone; the caller sets both itself.
void forget(AllyParticipationTracker& tracker) {
    tracker.history.clear();
    tracker.memo = {};
}

void remember(AllyParticipationTracker& tracker, const TopStatusEvidence& evidence) {
    constexpr std::size_t most_samples = 24;
    auto& history = tracker.history;
    // Ages are counted back from the newest frame, so the history has to stay in time order.
    if (!history.empty() && evidence.observed_at_ms < history.back().observed_at_ms) forget(tracker);
    history.push_back({evidence.observed_at_ms, evidence.source_frame_id, first_of(evidence.teammates, most_allies),
                       first_of(evidence.sources, most_sources)});
    // Ends at the latest with the frame just added, whose age is 0, so front() isn't called on an
    // empty history.
    while (history.size() > most_samples ||
           ms_since(history.front().observed_at_ms, evidence.observed_at_ms) > longest_trend_ms)
        history.pop_front();
}

}

Json track_ally_participation(AllyParticipationTracker& tracker, const TopStatusEvidence& evidence,
                              std::uint64_t now_ms) {
    const std::uint64_t fresh_for = freshness_of(evidence), observed = evidence.observed_at_ms;
    if (tracker.identity != evidence.game_key) forget(tracker);
    tracker.identity = evidence.game_key;
    // The first test also keeps the unsigned subtraction from wrapping round when the clock goes
    // back.
    if (now_ms < tracker.last_call_ms || now_ms - tracker.last_call_ms > fresh_for) forget(tracker);
    tracker.last_call_ms = now_ms;

    auto is_this_frame = [&](const ParticipationSample& sample) {
        return sample.source_frame_id == evidence.source_frame_id;
    };
    const bool is_available = evidence.visual_source && !evidence.game_key.empty() &&
                              !evidence.source_frame_id.empty() && observed != 0 && observed <= now_ms &&
                              now_ms - observed <= fresh_for;
    // Has to be found out before remember() adds the frame, or a new frame would look like its own
    // duplicate.
    const bool is_duplicate = std::ranges::any_of(tracker.history, is_this_frame);
    const bool memo_holds = std::as_const(tracker.memo)["expiresAtMs"].as_u64().value_or(0) > observed;
    // Repeated calls with the latest frame get the same record back. A repeat of an older frame
    // doesn't, and is reported below as a duplicate without trends.
    if (is_available && memo_holds && !tracker.history.empty() && is_this_frame(tracker.history.back()))
        return tracker.memo;
    if (!is_available)
        forget(tracker);
    else if (!is_duplicate)
        remember(tracker, evidence);

    bool has_trend = false;
    Json members = Json::array();
    for (const TeammateState& ally : first_of(evidence.teammates, most_allies)) {
        std::optional<Baseline> baseline;
        // Looks through the whole list, not just the first four, so an ally who is listed twice
        // gets no baseline.
        if (is_available && !is_duplicate && find_ally(evidence.teammates, ally) && ally_trackable(ally))
            baseline = baseline_of(ally, tracker.history, observed);
        // One ally with an old enough frame is enough. The first frame of a match has none, so it
        // is unavailable with an empty reason.
        has_trend |= baseline && baseline->started_at_ms;
        members.push(member_of(ally, evidence, baseline ? &*baseline : nullptr));
    }
    Json record = Json::object(
        {{"schemaVersion", "ally_participation_trend_v1"},
         {"identity", evidence.game_key},
         {"sourceFrameId", evidence.source_frame_id},
         {"observedAtMs", observed},
         {"expiresAtMs", observed + fresh_for},
         {"available", has_trend},
         {"reason", !is_available  ? "observation_unavailable"
                    : is_duplicate ? "duplicate_frame"
                                   : ""},
         {"members", std::move(members)},
         {"policy", "observed_health_and_relative_separation_only;no_movement_actor_or_eta;no_permission"}});
    // Duplicates and unusable frames don't replace the record that belongs to the latest stored
    // frame.
    if (is_available && !is_duplicate) tracker.memo = record;
    return record;
}

}
