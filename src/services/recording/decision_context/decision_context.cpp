/*
 * Compiles what the recorded samples say around a match's scenes into one bounded record.
 * build_decision_context() has selected_scenes() pick the scenes, and context_of() turns each into
 * three snapshots, a series of observations, the local events and a judgement of how much is
 * covered. That judgement then feeds the unknowns and the confidence. All times are game time in
 * milliseconds, read from scenes that give seconds. Nothing is kept between calls, and samples
 * needn't be sorted by time for the observations or the cadence.
 */
#include "services/recording/decision_context/decision_context.hpp"
#include <algorithm>
#include <array>
#include <set>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/decision_context/recorded_events.hpp"
#include "services/recording/decision_context/recording_state.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_contexts = 8;
// beside_ms sets the snapshots before and after the moment, and one of the targets in
// observations(). half_window_ms only stands in for a start or end that the scene doesn't give.
constexpr std::int64_t beside_ms = 12'000, half_window_ms = 18'000;

using Ms = std::optional<std::int64_t>;

const Json& id_of(const Json& scene) { return first_present_key(scene, {"scene_id", "sceneId"}); }

// The recommended scenes, then others spread over the match
std::set<std::size_t> selected_scenes(const Json& manifest) {
    // Returns places in the manifest's list. As a set it drops a scene recommended twice and hands
    // the places out in the manifest's order, not in the order of recommendation.
    const auto scenes = manifest["scenes"].items();
    std::set<std::size_t> selected;
    if (scenes.size() <= most_contexts) {
        for (std::size_t i = 0; i < scenes.size(); ++i) selected.insert(i);
        return selected;
    }
    // Ids that aren't text or match no scene are passed over, and their places are filled by the
    // spread below.
    for (const Json& wanted : manifest["recommended_scene_ids"].items()) {
        if (selected.size() == most_contexts) return selected;
        const auto found =
            std::ranges::find_if(scenes, [&](const Json& scene) { return wanted.is_text() && id_of(scene) == wanted; });
        if (found != scenes.end()) selected.insert(static_cast<std::size_t>(found - scenes.begin()));
    }
    const std::size_t open = most_contexts - selected.size();
    for (std::size_t i = 0; i < open; ++i) {
        // Even steps from the first scene to the last: 20 scenes with none recommended give 0, 2,
        // 5, 8, 10, 13, 16 and 19. With one place open the target is the first scene, which also
        // avoids dividing by zero.
        const std::size_t target = open == 1 ? 0 : i * (scenes.size() - 1) / (open - 1);
        // If the target is taken, the nearest free scene is used, the later one first: for 5 it
        // tries 6, 4, 7, 3. There are more scenes than most_contexts here, so a free one is always
        // found.
        for (std::size_t apart = 0; apart < scenes.size(); ++apart) {
            if (target + apart < scenes.size() && selected.insert(target + apart).second) break;
            if (apart <= target && selected.insert(target - apart).second) break;
        }
    }
    return selected;
}

struct SceneWindow {
    std::int64_t moment = 0, start = 0, end = 0;
};

// A scene without a readable moment has no window and is left out. A game_time of 600 seconds
// alone gives 582000 to 618000; a scene with nothing but a start of 600 has its moment there, so
// its window runs from 600000 to 618000.
std::optional<SceneWindow> window_of(const Json& scene) {
    const Ms moment = ms_of_seconds(first_present_key(scene, {"game_time", "gameTime", "start"}));
    if (!moment) return {};
    return SceneWindow{*moment, ms_of_seconds(scene["start"]).value_or(*moment - half_window_ms),
                       ms_of_seconds(scene["end"]).value_or(saturating_add(*moment, half_window_ms))};
}

// Out of the feed as it stood at the window's end
Json local_events(std::span<const Json> samples, const SceneWindow& window) {
    constexpr std::size_t most_events = 16;
    // The sample nearest the end is the only one read for events; without one the list is empty.
    const Json* last = nearest_recording_sample(samples, window.end);
    return last ? recorded_events(*last, window.start, window.end, most_events) : Json::array();
}

// All samples of the window, or of a long one unbroken pieces around its moments
Json observations(std::span<const Json> samples, const SceneWindow& window) {
    constexpr std::size_t most_observations = 24, block = 6, before_target = 2;
    // Time first and place in samples second, so sorting orders by time and keeps samples of one
    // time in their recorded order. Samples without a time are left out, and both ends of the
    // window count as inside.
    std::vector<std::pair<std::int64_t, std::size_t>> candidates;
    for (std::size_t i = 0; i < samples.size(); ++i)
        if (const Ms time = state_time_ms(samples[i]); time && *time >= window.start && *time <= window.end)
            candidates.emplace_back(*time, i);
    std::ranges::sort(candidates);

    // Holds ranks among the sorted candidates, not places in samples. Being a set, it merges
    // blocks that overlap and keeps the observations in order of time. Four targets with blocks of
    // 6 can't exceed 24.
    std::set<std::size_t> taken;
    if (candidates.size() <= most_observations)
        for (std::size_t i = 0; i < candidates.size(); ++i) taken.insert(i);
    else
        for (const std::int64_t target : {window.start, window.moment - beside_ms, window.moment, window.end}) {
            const auto nearest = std::ranges::min_element(
                candidates, {}, [&](const auto& candidate) { return ms_between(candidate.first, target); });
            const auto rank = static_cast<std::size_t>(nearest - candidates.begin());
            // Starts two before the nearest candidate, but is pushed inwards at the edges so that
            // the block stays whole. Of 100 candidates, rank 50 takes 48 to 53, rank 1 takes 0 to
            // 5 and rank 99 takes 94 to 99. More than 24 candidates are certain here, so the
            // subtraction can't wrap.
            const std::size_t first = std::min(rank - std::min(rank, before_target), candidates.size() - block);
            for (std::size_t i = first; i < first + block; ++i) taken.insert(i);
        }
    Json states = Json::array();
    // The state is built from all samples and a place among them, so the rank has to be turned
    // back into the original index.
    for (const std::size_t rank : taken) states.push(recording_state_in_sequence(samples, candidates[rank].second));
    return states;
}

// Expects only the snapshots that are available, three at most; the count itself decides the first
// entry. The last three entries are fixed, whatever the samples hold.
Json evidence_coverage(std::span<const Json> available) {
    const auto covered = [&](const char* key, std::size_t least = 0) {
        return state_field_coverage(available, key, least);
    };
    // Ally coverage and enemy pressure rest on the positions alone and never rise above "partial",
    // even where the positions themselves are "available".
    const std::string_view positions = covered("player_perspective_positions", 1),
                           map = positions == "unavailable" ? positions : "partial";
    return Json::object({{"temporal_snapshots", available.size() == 3 ? "available"
                                                : available.empty()   ? "unavailable"
                                                                      : "partial"},
                         {"self_health_resource_gold", covered("self_state")},
                         {"ten_player_alive_level_item_state", covered("players", 10)},
                         {"player_perspective_positions", positions},
                         {"on_screen_health", covered("observed_health", 1)},
                         {"teammate_hud_state", covered("teammate_hud_state", 1)},
                         {"ally_coverage", map},
                         {"enemy_pressure", map},
                         {"wave_state", covered("lane_pressure")},
                         {"camera_lane", covered("camera")},
                         {"exact_ability_cooldowns", "unavailable"},
                         {"voice_comms", "unavailable"},
                         {"player_intent", "unavailable"}});
}

// Starts with the three that evidence_coverage() fixes as unavailable. The others are added only
// when wholly unavailable; a "partial" one isn't listed. Some get another name on the way, such as
// camera_lane, which becomes camera_view.
Json unknowns_of(const Json& coverage) {
    Json unknowns = Json::array({"exact_ability_cooldowns", "voice_comms", "player_intent"});
    for (const auto& [key, name] : {std::pair("player_perspective_positions", "unobserved_map_entities"),
                                    {"on_screen_health", "on_screen_health"},
                                    {"teammate_hud_state", "teammate_hud_state"},
                                    {"wave_state", "wave_state"},
                                    {"camera_lane", "camera_view"}})
        if (coverage[key] == Json("unavailable")) unknowns.push(name);
    return unknowns;
}

// Looks at all three snapshots, available or not. "high" needs one fresh snapshot and the ten
// players' state fully covered; any freshness given as text is enough for "medium". So a fresh
// snapshot with partly covered players gives "medium".
std::string_view confidence_of(std::span<const Json> snapshots, const Json& coverage) {
    const auto has = [&](auto test) { return std::ranges::any_of(snapshots, test); };
    const bool is_fresh = has([](const Json& state) { return state["freshness"] == Json("fresh"); });
    if (is_fresh && coverage["ten_player_alive_level_item_state"] == Json("available")) return "high";
    return has([](const Json& state) { return state["freshness"].is_text(); }) ? "medium" : "low";
}

bool is_available(const Json& state) { return state["available"].as_bool() == true; }

struct SceneContext {
    Json record;
    bool is_available = false;
};

// Puts together everything about one scene, or nothing if it has no moment. place is the scene's
// index in the manifest, not its number among the selected.
std::optional<SceneContext> context_of(const Json& scene, std::size_t place, std::span<const Json> samples) {
    const auto window = window_of(scene);
    if (!window) return {};
    // A moment of 600000 gives 588000, 600000 and 612000. These don't depend on the window, so
    // they may lie outside a short one.
    const std::array targets{window->moment - beside_ms, window->moment, saturating_add(window->moment, beside_ms)};
    std::array<Json, 3> snapshots;
    for (std::size_t i = 0; i < targets.size(); ++i)
        snapshots[i] = build_recording_state(nearest_recording_sample(samples, targets[i]), targets[i]);
    // A filtered copy for judging coverage. The array itself keeps all three, since its places
    // stand for before, at and after.
    Json::Items available;
    std::ranges::copy_if(snapshots, std::back_inserter(available), is_available);
    Json coverage = evidence_coverage(available), observed = observations(samples, *window);
    // One available observation is enough, so a scene can count as available even when none of its
    // three snapshots does.
    const bool holds_any = !available.empty() || std::ranges::any_of(std::as_const(observed).items(), is_available);

    const std::string_view named = trim(text_of(id_of(scene)));
    // Numbered from 1 by the place in the manifest, so the first scene without an id is scene_1,
    // whichever others were selected.
    const std::string id = named.empty() ? fmt::format("scene_{}", place + 1) : std::string(named);
    const Json* references = first_member(scene, {"event_refs", "eventRefs"});
    // Unknowns and confidence have to be worked out before the record is built, because building
    // it moves the coverage and the snapshots away.
    Json unknowns = unknowns_of(coverage);
    const std::string_view confidence = confidence_of(snapshots, coverage);
    return SceneContext{
        Json::object(
            {{"context_id", "decision_context:" + id},
             {"anchor", Json::object({{"scene_id", id},
                                      {"game_time_ms", window->moment},
                                      {"type", scene["type"]},
                                      {"event_refs", references ? *references : Json::array()}})},
             {"window", Json::object({{"start_ms", window->start},
                                      {"end_ms", window->end},
                                      {"before_target_ms", targets[0]},
                                      {"at_target_ms", targets[1]},
                                      {"after_target_ms", targets[2]}})},
             {"snapshots", Json::object({{"before", std::move(snapshots[0])},
                                         {"at", std::move(snapshots[1])},
                                         {"after", std::move(snapshots[2])}})},
             {"observation_policy", "contiguous_blocks_v2"},
             {"observations", std::move(observed)},
             {"local_events", local_events(samples, *window)},
             {"evidence_coverage", std::move(coverage)},
             {"unknowns", std::move(unknowns)},
             {"confidence", confidence},
             {"claim_policy",
              Json::object({{"recorded_state_is_time_bounded", true},
                            {"respect_snapshot_offset_and_freshness", true},
                            {"missing_detection_does_not_prove_absence", true},
                            {"positions_are_player_observed_only_when_epistemic_scope_is_player_observed", true},
                            {"exact_cooldowns_intent_and_comms_must_remain_unknown", true}})}}),
        holds_any};
}

// Describes all samples of the match, not only those used in a context.
Json sample_coverage(std::span<const Json> samples) {
    std::vector<std::int64_t> times, steps;
    for (const Json& sample : samples)
        if (const Ms time = state_time_ms(sample)) times.push_back(*time);
    std::ranges::sort(times);
    // Samples with the same time give no step, so repeated ones don't pull the cadence to zero.
    for (std::size_t i = 1; i < times.size(); ++i)
        if (times[i] > times[i - 1]) steps.push_back(times[i] - times[i - 1]);
    std::ranges::sort(steps);
    // Without a time the first and last are null, and without two different times so is the
    // cadence. For an even number of steps the upper middle one counts: 1000, 1000, 2000 and 5000
    // give 2000. The 24 repeats most_observations from observations(), so the two have to change
    // together.
    return Json::object({{"firstGameTimeMs", times.empty() ? Json() : Json(times.front())},
                         {"lastGameTimeMs", times.empty() ? Json() : Json(times.back())},
                         {"medianCadenceMs", steps.empty() ? Json() : Json(steps[steps.size() / 2])},
                         {"anchorPolicy", "postgame_scene_manifest_v1"},
                         {"snapshotOffsetsMs", Json::array({-beside_ms, 0, beside_ms})},
                         {"maxUsableOffsetMs", 30'000},
                         {"maxWindowObservations", 24}});
}

}

Json build_decision_context(std::int64_t game_id, const Json& manifest, std::span<const Json> samples) {
    const auto scenes = manifest["scenes"].items();
    Json contexts = Json::array();
    std::size_t count = 0, available = 0;
    for (const std::size_t place : selected_scenes(manifest)) {
        auto context = context_of(scenes[place], place, samples);
        // Scenes without a moment add to neither count, so contextCount can be lower than the
        // number of scenes selected.
        if (!context) continue;
        ++count;
        available += context->is_available;
        contexts.push(std::move(context->record));
    }
    // The earliest cause wins: no samples, then no scenes. The last reason stands for all else,
    // also for scenes that had no readable moment. It is written only if no context is available.
    const std::string_view reason = samples.empty()  ? "recording_samples_unavailable"
                                    : scenes.empty() ? "decision_anchors_unavailable"
                                                     : "recording_samples_outside_anchor_windows";
    const bool is_known = !samples.empty() && available > 0;
    return Json::object({{"schemaVersion", "decision_context_v1"},
                         {"available", is_known},
                         {"source", "local_recording_decision_context_compiler_v1"},
                         {"gameId", game_id},
                         {"sampleCount", samples.size()},
                         {"contextCount", count},
                         {"availableContextCount", available},
                         {"coverage", sample_coverage(samples)},
                         {"contexts", std::move(contexts)},
                         {"privacy", Json::object({{"rawSamplesIncluded", false},
                                                   {"localPathsIncluded", false},
                                                   {"playerNamesIncluded", false},
                                                   {"riotIdsIncluded", false},
                                                   {"puuidsIncluded", false},
                                                   {"sourceMediaIncluded", false}})},
                         {"policy", Json::object({{"officialTimelineRemainsPrimaryForEvents", true},
                                                  {"recordedLiveClientStateSupportsTemporalContext", true},
                                                  {"visualPositionsRemainPlayerPerspectiveSupplement", true},
                                                  {"rawJsonlMustNotLeaveDevice", true}})},
                         {"reason", is_known ? Json() : Json(reason)}});
}

}
