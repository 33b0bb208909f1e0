/*
 * Counts the minions of a frame by lane and side, and sums up over time which side has pushed.
 * sidecar_lane_pressure makes one record per lane from a frame, record_lane_pressure_sample turns
 * such records into samples in a window, and lane_priority_summary reads the last 30 seconds of
 * that window. The window belongs to the caller and is the only thing that lasts between calls.
 * Samples have to be added in the order of time, since old ones are dropped from the front and the
 * last one counts as current.
 */
#include "services/sidecar/lane_pressure.hpp"
#include <algorithm>
#include <vector>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::string_view lanes[] = {"top", "mid", "bot"};
constexpr std::int64_t pressing_from = 3;  // more minions than the other side

class Mean {
public:
    void add(std::optional<double> value) {
        // A missing value adds 0 to the sum and nothing to the count, so it doesn't pull the mean
        // down: 0.2, nothing and 0.4 give 0.3.
        sum_ += value.value_or(0);
        count_ += value.has_value();
    }
    // Nothing rather than 0 when no value came, so an unknown mean isn't taken for the start of
    // the lane.
    std::optional<double> value() const { return count_ > 0 ? std::optional(sum_ / count_) : std::nullopt; }

private:
    double sum_ = 0;
    int count_ = 0;
};

struct LaneMinions {
    std::int64_t allies = 0, enemies = 0;
    Mean confidence, progress, ally_progress, enemy_progress;
    std::map<std::string, int, std::less<>> segments, zones;

    void add(const Json& minion) {
        const std::string_view team = sidecar_team_text(text_of(minion["team"]));
        // A minion of neither side is left out of both counts, but its confidence and place still
        // go into the means.
        allies += team == "ally";
        enemies += team == "enemy";
        confidence.add(minion["confidence"].as_f64());
        const Json* place = first_member(minion, {"lane_meta", "laneMeta"});
        if (!place) return;
        count(segments, first_nonempty_text(*place, {"segment_tag", "segmentTag", "segment_code", "segmentCode"}));
        count(zones, first_nonempty_text(*place, {"zone_role", "zoneRole"}));
        // Progress may be missing although the place is known; Mean then passes over it.
        const auto at = (*place)["progress"].as_f64();
        progress.add(at);
        if (team == "ally") ally_progress.add(at);
        if (team == "enemy") enemy_progress.add(at);
    }

private:
    static void count(std::map<std::string, int, std::less<>>& counts, std::string_view name) {
        if (!name.empty()) ++counts[std::string(name)];
    }
};

std::string_view pressure_state(std::int64_t delta) {
    // 5 allies against 2 enemies is a lead of 3 and pressing; 4 against 2 is only an edge. The
    // bounds are the same for both sides.
    if (delta >= pressing_from) return "ally_pressing";
    if (delta <= -pressing_from) return "enemy_pressing";
    return delta > 0 ? "ally_edge" : delta < 0 ? "enemy_edge" : "neutral";
}

Json line_position(std::optional<double> progress) {
    struct Place {
        std::string_view side, meaning;
    };
    // Missing progress is caught first, before it is dereferenced. Exactly 0.35 and 0.65 still
    // count as the middle.
    const Place place = !progress          ? Place{"unknown", "line progress unavailable"}
                        : *progress < 0.35 ? Place{"blue_side", "wave line is on the blue-side half of the lane"}
                        : *progress > 0.65 ? Place{"red_side", "wave line is on the red-side half of the lane"}
                                           : Place{"river_midline", "wave line is near the lane midpoint"};
    return Json::object(
        {{"map_side", place.side}, {"semantic", place.meaning}, {"avg_progress", rounded_number_value(progress, 3)}});
}

Json counts_record(const std::map<std::string, int, std::less<>>& counts) {
    Json record = Json::object();
    for (const auto& [name, count] : counts) record.set(name, count);
    return record;
}

Json lane_record(const LaneMinions& lane, const Json& frame_age) {
    constexpr std::int64_t surely_a_wave = 4;
    const std::int64_t delta = lane.allies - lane.enemies;
    const std::string_view state = pressure_state(delta);
    double confidence = lane.confidence.value().value_or(0);
    // Four counted minions lift a lower confidence to 0.66: with 3 allies, 1 enemy and a mean of
    // 0.5 the record says 0.66, while three minions would leave it at 0.5.
    if (lane.allies + lane.enemies >= surely_a_wave) confidence = std::max(confidence, 0.66);
    // The top is 0.95, so a record never claims to be certain.
    const Json sure = rounded_number_value(std::clamp(confidence, 0.0, 0.95), 2);
    const auto progress = lane.progress.value();
    // Several values stand under two names, such as ally_minions and ally. Both have to be changed
    // together, or readers of the one will disagree with readers of the other.
    return Json::object({{"ally_minions", lane.allies},
                         {"enemy_minions", lane.enemies},
                         {"ally", lane.allies},
                         {"enemy", lane.enemies},
                         {"minion_delta", delta},
                         {"pressure_score", delta},
                         {"pressure_state", state},
                         {"pressing_team", state == "ally_pressing"    ? Json("ally")
                                           : state == "enemy_pressing" ? Json("enemy")
                                                                       : Json()},
                         {"is_ally_pressing", delta >= pressing_from},
                         {"is_enemy_pressing", delta <= -pressing_from},
                         {"semantic_segments", counts_record(lane.segments)},
                         {"zone_counts", counts_record(lane.zones)},
                         {"line_position", line_position(progress)},
                         {"avg_progress", rounded_number_value(progress, 3)},
                         {"ally_progress_avg", rounded_number_value(lane.ally_progress.value(), 3)},
                         {"enemy_progress_avg", rounded_number_value(lane.enemy_progress.value(), 3)},
                         {"minion_count_confidence", sure},
                         {"confidence", sure},
                         {"source", "ostrel_sidecar"},
                         {"frame_age_ms", frame_age}});
}

bool is_flagged(const Json& lane, Keys keys) {
    const Json* flag = first_member(lane, keys);
    return flag && flag->as_bool() == true;
}

std::string_view recorded_state(const Json& lane) {
    // Records made by lane_record always have the state; the flags below serve records that lack
    // it.
    const std::string_view told = first_nonempty_text(lane, {"pressure_state", "pressureState"});
    if (!told.empty()) return told;
    if (is_flagged(lane, {"is_ally_pressing", "isAllyPressing"})) return "ally_pressing";
    if (is_flagged(lane, {"is_enemy_pressing", "isEnemyPressing"})) return "enemy_pressing";
    return "neutral";
}

std::optional<LanePressureSample> sample_of(const Json& lane) {
    const std::string_view state = recorded_state(lane);
    // The lane's own confidence goes before the one for the count of minions, and a record with
    // neither gets 0.
    const double confidence =
        first_number(lane, {"confidence", "minion_count_confidence", "minionCountConfidence"}).value_or(0);
    // Neutral without any confidence is no different from having seen nothing, so it isn't
    // sampled. A state other than neutral is kept even at 0 and then lowers the mean confidence.
    // The negated form also catches a value that isn't a number.
    if (!(confidence > 0) && state == "neutral") return {};
    // Without a score the lead in minions takes its place, and without either it is 0.
    const auto score = first_number(lane, {"pressure_score", "pressureScore", "minion_delta", "minionDelta"});
    return LanePressureSample{.ally_progress_avg = first_number(lane, {"ally_progress_avg", "allyProgressAvg"}),
                              .enemy_progress_avg = first_number(lane, {"enemy_progress_avg", "enemyProgressAvg"}),
                              .pressure_state = std::string(state),
                              .confidence = std::clamp(confidence, 0.0, 1.0),
                              .pressure_score = rounded_i64(score.value_or(0))};
}

using Samples = std::vector<const LanePressureSample*>;

// Needs at least one sample, as it divides by their number.
double share_of(const Samples& samples, Words states) {
    const auto count = std::ranges::count_if(
        samples, [&](const LanePressureSample* sample) { return one_of(sample->pressure_state, states); });
    return static_cast<double>(count) / static_cast<double>(samples.size());
}

std::string_view trend_of(std::size_t samples, double confidence, double ally_share, double enemy_share) {
    constexpr double lasting = 0.6, clear_lead = 0.15, rare = 0.35, least_confidence = 0.45;
    // One sample is no trend, and samples below a mean confidence of 0.45 aren't worth one.
    if (samples == 1 || confidence < least_confidence) return "unknown";
    // Of ten samples, 6 for the allies and 4 for the enemies give 0.6 against 0.4 + 0.15, so the
    // allies have priority.
    if (ally_share >= lasting && ally_share > enemy_share + clear_lead) return "ally_priority";
    if (enemy_share >= lasting && enemy_share > ally_share + clear_lead) return "enemy_priority";
    // With 3 of ten for each side both shares are below 0.35, which is stable; with 5 and 2
    // neither side lasts and one isn't rare, which is unstable.
    return ally_share < rare && enemy_share < rare ? "stable_neutral" : "unstable";
}

constexpr int window_sec = 30;

// The samples must not be empty: the mean confidence is dereferenced and the last sample is read.
// lane_priority_summary skips lanes without any.
Json lane_summary(std::string_view lane, const Samples& samples) {
    Mean confidence, score, ally_progress, enemy_progress;
    for (const LanePressureSample* sample : samples) {
        confidence.add(sample->confidence);
        score.add(static_cast<double>(sample->pressure_score));
        ally_progress.add(sample->ally_progress_avg);
        enemy_progress.add(sample->enemy_progress_avg);
    }
    // An edge counts toward priority as much as pressing does. The pressing shares further down
    // leave it out, so they can be smaller.
    const double ally_share = share_of(samples, {"ally_edge", "ally_pressing"}),
                 enemy_share = share_of(samples, {"enemy_edge", "enemy_pressing"});
    const auto hundredths = [](std::optional<double> value) { return rounded_number_value(value, 2); };
    // The values named Pct are shares from 0 to 1, not percent. Neutral is what the two sides
    // leave over, so a state word outside their four falls there, and the floor at 0 absorbs
    // rounding errors.
    return in_both_spellings({{"lane", lane},
                              {"trend", trend_of(samples.size(), *confidence.value(), ally_share, enemy_share)},
                              {"confidence", hundredths(confidence.value())},
                              {"windowSec", window_sec},
                              {"sampleCount", samples.size()},
                              {"allyPressingPct", hundredths(share_of(samples, {"ally_pressing"}))},
                              {"enemyPressingPct", hundredths(share_of(samples, {"enemy_pressing"}))},
                              {"neutralPct", hundredths(std::max(1 - ally_share - enemy_share, 0.0))},
                              {"allyPriorityPct", hundredths(ally_share)},
                              {"enemyPriorityPct", hundredths(enemy_share)},
                              {"currentState", samples.back()->pressure_state},
                              {"avgPressureScore", hundredths(score.value())},
                              {"allyProgressAvg", rounded_number_value(ally_progress.value(), 3)},
                              {"enemyProgressAvg", rounded_number_value(enemy_progress.value(), 3)}});
}

}

Json sidecar_lane_pressure(const Json& observation, std::optional<std::uint64_t> captured_at_ms, std::uint64_t now_ms) {
    // A degraded frame gives no pressure at all, because minions it failed to show would look like
    // a lead for the other side.
    if (observation["degraded"].as_bool() == true) return {};
    std::map<std::string_view, LaneMinions> minions;
    // Minions without a region are passed over. Others are gathered under whatever lane text they
    // get, but only those of the three known lanes are told below.
    for (const Json& minion : observation["minions"].items())
        if (const Json* region = first_member(minion, {"lane_region", "laneRegion"}))
            minions[sidecar_lane_text(text_of(*region))].add(minion);

    // Without a capture time the age is null, not 0, which would claim a frame of this moment.
    const Json frame_age = captured_at_ms ? Json(ms_since(*captured_at_ms, now_ms)) : Json();
    Json pressure;
    // A lane where only minions of unknown side were seen is left out. When no lane remains the
    // result stays null.
    for (std::string_view lane : lanes)
        if (const auto found = minions.find(lane);
            found != minions.end() && found->second.allies + found->second.enemies > 0)
            pressure.set(lane, lane_record(found->second, frame_age));
    return pressure;
}

void record_lane_pressure_sample(LanePressureWindow& window, std::uint64_t now_ms, std::string_view frame_key,
                                 const Json& lane_pressure) {
    constexpr std::uint64_t dropped_after_ms = 60'001;
    const std::string_view named = trim(frame_key);
    // The same frame filed twice in a row must not weigh double. Only the last key is compared, so
    // callers have to bring frames in order.
    if (!named.empty() && window.last_key == named) return;
    // A frame without a key gets one made of the time, such as "lane-pressure:1000", and so isn't
    // recognized when it is repeated.
    LanePressureEntry entry{.recorded_at_ms = now_ms,
                            .key = named.empty() ? fmt::format("lane-pressure:{}", now_ms) : std::string(named)};
    for (std::string_view lane : lanes)
        if (const Json* record = lane_pressure.find(lane))
            if (auto sample = sample_of(*record)) entry.samples.emplace(lane, *std::move(sample));
    // Returns before last_key is set, so a frame without samples leaves no trace and may be
    // brought again with better records.
    if (entry.samples.empty()) return;
    window.last_key = entry.key;
    window.entries.push_back(std::move(entry));
    // Entries are appended as time passes, so the oldest is in front and the loop can stop at the
    // first that is still young enough. They are kept longer than the 30 seconds that the summary
    // looks at.
    while (!window.entries.empty() && has_passed(window.entries.front().recorded_at_ms, now_ms, dropped_after_ms))
        window.entries.pop_front();
}

Json lane_priority_summary(const LanePressureWindow& window, std::uint64_t now_ms) {
    // The start of the window: at 100000 ms it is 70000, and an entry recorded exactly then still
    // counts.
    const std::uint64_t since_ms = ms_since(window_sec * 1000, now_ms);
    // Holds pointers into the window, which must not change until the summary is done.
    std::vector<const LanePressureEntry*> recent;
    for (const LanePressureEntry& entry : window.entries)
        if (entry.recorded_at_ms >= since_ms) recent.push_back(&entry);

    Json summaries;
    for (std::string_view lane : lanes) {
        Samples samples;
        // A lane may be missing from some entries, so each gets its own list, still from oldest to
        // newest as lane_summary expects.
        for (const LanePressureEntry* entry : recent)
            if (const auto found = entry->samples.find(lane); found != entry->samples.end())
                samples.push_back(&found->second);
        if (!samples.empty()) summaries.set(lane, lane_summary(lane, samples));
    }
    // Past this line at least one entry is recent, so reading the last one below is valid.
    if (summaries.is_null()) return {};
    // The count here is of frames, while each lane has its own: with five recent frames of which
    // three showed the top lane, this says 5 and the top lane 3.
    return in_both_spellings({{"source", "ostrel_lane_pressure"},
                              {"lanes", std::move(summaries)},
                              {"schemaVersion", "lane_pressure_rolling_stats_v1"},
                              {"windowSec", window_sec},
                              {"generatedAtMs", now_ms},
                              {"latestFrameId", recent.back()->key},
                              {"sampleCount", recent.size()}});
}

}
