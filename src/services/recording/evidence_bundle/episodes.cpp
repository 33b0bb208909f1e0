/*
 * Groups a match's samples into episodes of three kinds: runs of calls about one objective,
 * samples that share a fight id, and samples that fall within a scene's bounds. Each kind goes
 * over the whole span and returns Json episodes that name their samples by evidence id. Runs of
 * calls depend on the order in which the samples are given, since a run grows from one sample to
 * the next, and they also tell which side was first seen near the objective. Fights sort their own
 * samples, and scenes only compare times. Nothing is kept between calls.
 */
#include "services/recording/evidence_bundle/episodes.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/map_geometry.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/evidence_bundle/evenly_spaced.hpp"
#include "services/recording/evidence_bundle/runtime_samples.hpp"

namespace tarnivel::recording {

namespace {

std::string_view trimmed(const Json& value) { return trim(text_of(value)); }

// Decisions about one objective, one after the other
struct ResourceWindow {
    std::string objective;
    Json::Items evidence, transitions;
    std::uint64_t start = 0, end = 0;
    bool is_closed = false;

    // Moves the end to this sample, so that the longest pause counts from the latest call and not
    // from the first. The caller gives the samples in order.
    void add(const Json& sample, std::uint64_t time, Json decision, Json tone) {
        end = time;
        const std::string_view id = evidence_id_of(sample);
        // A sample without an id still leaves a transition, with an empty evidence_ref, but adds
        // no evidence.
        if (!id.empty()) evidence.push_back(id);
        transitions.push_back(Json::object({{"game_time_ms", time},
                                            {"decision", std::move(decision)},
                                            {"status_tone", std::move(tone)},
                                            {"delivery_status", sample["delivery_status"]},
                                            {"evidence_ref", id}}));
    }
};

// Only the last window can grow. Dragon calls at 600000 and 680000, a baron call at 700000 and a
// clear at 710000 give two windows: dragon from 600000 to 680000, and baron from 700000 to 710000,
// closed. Samples that are neither a call nor a clear are passed over and don't prolong a window.
std::vector<ResourceWindow> resource_windows(std::span<const Json> samples) {
    constexpr std::uint64_t longest_pause_ms = 90'000;
    std::vector<ResourceWindow> windows;
    for (const Json& sample : samples) {
        const std::uint64_t time = sample_time_ms(sample);
        ResourceWindow* last = windows.empty() ? nullptr : &windows.back();
        // The limit itself still counts as open: after a call at 600000, one at 690000 joins the
        // window and one at 690001 starts another.
        const bool is_open = last && !last->is_closed && ms_since(last->end, time) <= longest_pause_ms;
        if (trimmed(sample["event_kind"]) == "status_cleared") {
            // With no window open there is nothing to take back, and a window made for the clear
            // would have no objective.
            if (!is_open) continue;
            // The clear isn't matched against an objective; it ends whichever window is open. It
            // goes in as the last transition, so the window's end is the time of the clear.
            last->add(sample, time, "clear", {});
            // Without this, a new call for the same objective within 90 seconds would run on in
            // the window that was just taken back.
            last->is_closed = true;
        } else if (const auto found = sample_objective_decision(sample)) {
            if (!is_open || last->objective != found->objective) {
                windows.push_back({.objective = found->objective, .start = time});
                // push_back may move the windows to new memory, so the pointer has to be taken
                // again before add.
                last = &windows.back();
            }
            last->add(sample, time, text_or_null(found->decision), sample["value"]["status"]["tone"]);
        }
    }
    return windows;
}

// Looks for a word anywhere in the name, so "elder_dragon" finds the first pit. The words are in
// lower case, and arrival_order lowers the name before it asks. A name with none of them gives no
// point, and the order is then "unknown".
std::optional<MapPoint> pit_of(std::string_view objective) {
    const auto has = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return objective.contains(word); });
    };
    if (has({"dragon", "小龙"})) return MapPoint{9866, 4414};
    if (has({"baron", "herald", "grub", "巢虫", "先锋", "大龙"})) return MapPoint{5007, 10471};
    return {};
}

// This and the next value are also written into each arrival order that has a pit, so a change
// here shows in the bundle's data.
constexpr double nearby = 3500;
constexpr int fewest_players = 2;

struct Observation {
    std::uint64_t time = 0, uncertainty = 0;
    // Stops at zero, as the times are unsigned: 500 with an uncertainty of 3000 gives 0 and
    // doesn't wrap around.
    std::uint64_t earliest() const { return time - std::min(time, uncertainty); }
    Json json() const { return Json::object({{"gameTimeMs", time}, {"uncertaintyMs", uncertainty}}); }
};

// Takes the first sample, in the order given, that shows enough players of one side near the pit
// at once. Players seen in different samples are not added up.
std::optional<Observation> first_observation(std::span<const Json* const> samples, Words side, const MapPoint& pit) {
    for (const Json* sample : samples) {
        const auto count =
            std::ranges::count_if((*sample)["value"]["positionSnapshot"].items(), [&](const Json& player) {
                const auto x = json_f64_or_text(player["game_coord"]["x"]),
                           y = json_f64_or_text(player["game_coord"]["y"]);
                // A player whose x or y can't be read doesn't count, rather than being placed at
                // zero.
                return x && y && one_of(ascii_lower(trimmed(player["team"])), side) &&
                       std::hypot(*x - pit.x, *y - pit.y) <= nearby;
            });
        // The uncertainty is at least 1, so two sightings in the same or the next millisecond
        // never get an order.
        if (count >= fewest_players)
            return Observation{sample_time_ms(*sample),
                               std::max<std::uint64_t>(rounded_count((*sample)["time_quality"]["uncertaintyMs"]), 1)};
    }
    return {};
}

// As far as the player could see it
Json arrival_order(std::string_view objective, std::span<const Json* const> samples) {
    const auto pit = pit_of(ascii_lower(objective));
    if (!pit)
        return Json::object({{"order", "unknown"},
                             {"reason", "objective_coordinate_unavailable"},
                             {"scope", "player_perspective_observation"},
                             {"missingDetectionDoesNotProveAbsence", true}});
    const auto allies = first_observation(samples, {"ally", "self", "allied", "friendly"}, *pit),
               enemies = first_observation(samples, {"enemy", "opponent", "opposing"}, *pit);
    // One side is first only if its latest possible time lies before the other's earliest. With an
    // uncertainty of 1000 each, 60000 comes before 62001, since 1000 < 61001 - 60000, but not
    // before 62000, where 1000 < 1000 fails. The first test keeps the unsigned subtraction in the
    // second from wrapping.
    const auto is_before = [](const Observation& a, const Observation& b) {
        return a.time < b.earliest() && a.uncertainty < b.earliest() - a.time;
    };
    // A side that was never seen makes the order unknown; it doesn't make the other side first.
    const std::string_view order = !allies || !enemies            ? "unknown"
                                   : is_before(*allies, *enemies) ? "ally_first"
                                   : is_before(*enemies, *allies) ? "enemy_first"
                                                                  : "simultaneous_or_uncertain";
    return Json::object({{"order", order},
                         {"allyFirstObserved", allies ? allies->json() : Json()},
                         {"enemyFirstObserved", enemies ? enemies->json() : Json()},
                         {"nearbyRadius", nearby},
                         {"minimumObservedPlayers", fewest_players},
                         {"scope", "player_perspective_observation"},
                         {"missingDetectionDoesNotProveAbsence", true},
                         {"isOfficialHiddenPositionProof", false}});
}

// Turns one window into an episode and takes over its lists. The place, counted from 1, keeps the
// ids of two windows apart that share an objective and a start.
Json resource_sequence(ResourceWindow window, std::size_t place, std::span<const Json> samples) {
    std::vector<const Json*> own;
    // Samples are found again by evidence id and not by time, so one without an id can't help to
    // tell who arrived first.
    for (const Json& sample : samples)
        if (const std::string_view id = evidence_id_of(sample);
            !id.empty() && std::ranges::find(window.evidence, Json(id)) != window.evidence.end())
            own.push_back(&sample);
    Json order = arrival_order(window.objective, own);
    return Json::object({{"episode_id", fmt::format("resource:{}:{}:{}", window.objective, window.start, place + 1)},
                         {"episode_type", "resource_decision_sequence"},
                         {"objective", window.objective},
                         {"start_game_time_ms", window.start},
                         {"end_game_time_ms", window.end},
                         {"window_policy", "event_driven_until_clear_or_90s_gap"},
                         {"evidence_refs", std::move(window.evidence)},
                         {"state_transitions", std::move(window.transitions)},
                         {"observed_arrival_order", std::move(order)},
                         {"claim_policy", Json::object({{"decisionOrderUsesRecordedEventTime", true},
                                                        {"overlappingUncertaintyReturnsUnknown", true},
                                                        {"playerPerspectivePositionsOnly", true},
                                                        {"missingDetectionDoesNotProveAbsence", true}})}});
}

// Scenes count in seconds and samples in milliseconds: 12.5 becomes 12500. A value that can't be
// read counts as 0.
std::uint64_t scene_time_ms(const Json& seconds) { return rounded_u64(json_f64_or_text(seconds).value_or(0) * 1000); }

Json scene_window(const Json& scene, std::size_t rank, std::span<const Json> samples,
                  const std::set<std::string, std::less<>>& context_ids) {
    // The pick keeps the first and the last reference. Of 33 it takes places 0 to 30 and then 32,
    // so only place 31 is left out.
    constexpr std::size_t most_evidence = 32;
    const std::string_view named = trimmed(first_present_key(scene, {"scene_id", "sceneId"}));
    // A scene without a name is called after its rank, so the first becomes "scene_1". The context
    // id is built from the same name and is only referred to if the decision context has it.
    const std::string id = named.empty() ? fmt::format("scene_{}", rank) : std::string(named),
                      context = "decision_context:" + id;
    // A scene without a readable end closes at its game_time. Both bounds belong to the window,
    // and an end before the start leaves it without evidence.
    const std::uint64_t start = scene_time_ms(scene["start"]),
                        end = scene_time_ms(json_f64_or_text(scene["end"]) ? scene["end"] : scene["game_time"]);
    Json::Items evidence;
    for (const Json& sample : samples)
        if (const std::uint64_t time = sample_time_ms(sample); time >= start && time <= end)
            if (const std::string_view ref = evidence_id_of(sample); !ref.empty()) evidence.push_back(ref);
    const Json* kind = scene.find("type");
    return Json::object({{"episode_id", "scene:" + id},
                         {"episode_type", "scene_context_window"},
                         {"scene_id", id},
                         {"scene_kind", kind ? *kind : Json("timeline")},
                         {"source_rank", rank},
                         {"source_score", scene["score"]},
                         {"focus_involved", first_present_key(scene, {"focus_involved", "focusInvolved"})},
                         {"official_event_count", scene["official_events"].items().size()},
                         {"start_game_time_ms", start},
                         {"end_game_time_ms", end},
                         {"window_policy", "scene_manifest_actual_bounds"},
                         {"evidence_refs", evenly_spaced_pick(std::move(evidence), most_evidence)},
                         {"decision_context_ref", context_ids.contains(context) ? Json(context) : Json()},
                         {"claim_policy", Json::object({{"provesUserAction", false},
                                                        {"provesUserAttention", false},
                                                        {"usesFixedTwelveSecondWindow", false}})}});
}

}

// The five spellings in resourceDecision come before the status. Whoever gets a result must keep
// the sample alive while using the decision, which is a view into its text; the objective is a
// copy.
std::optional<ObjectiveDecision> sample_objective_decision(const Json& sample) {
    const Json &resource = sample["value"]["resourceDecision"], &status = sample["value"]["status"];
    const Json* named =
        first_member(resource, {"objective", "objectiveKey", "objective_key", "objectiveType", "objective_type"});
    // A name that was found but is blank ends the search: the status is not asked then, and the
    // sample has no decision.
    const std::string objective = ascii_lower(trimmed(named ? *named : status["objective"]));
    if (objective.empty()) return {};
    const Json* decision = resource.find("decision");
    return ObjectiveDecision{objective,
                             trimmed(decision ? *decision : first_present_key(status, {"kind", "state", "tone"}))};
}

// One episode for each window, in the order in which the windows began among the samples.
Json::Items resource_decision_sequences(std::span<const Json> samples) {
    Json::Items sequences;
    for (ResourceWindow& window : resource_windows(samples))
        sequences.push_back(resource_sequence(std::move(window), sequences.size(), samples));
    return sequences;
}

// Samples belong to a fight by the id they carry and not by their time, so two fights that overlap
// stay apart. A sample without a fight id is left out.
Json::Items teamfight_sequences(std::span<const Json> samples) {
    // The keys are views into the samples, which outlive this map.
    std::map<std::string_view, std::vector<const Json*>> fights;
    for (const Json& sample : samples)
        if (const std::string_view id = trimmed(sample["value"]["teamfight"]["episode_id"]); !id.empty())
            fights[id].push_back(&sample);
    const auto time_of = [](const Json* sample) { return sample_time_ms(*sample); };
    Json::Items sequences;
    for (auto& [id, own] : fights) {
        // The start and the end are read from the front and the back below, so the samples must be
        // in order of time first. A fight enters the map together with its first sample, so
        // neither is missing.
        std::ranges::stable_sort(own, {}, time_of);
        Json evidence = Json::array();
        for (const Json* sample : own) evidence.push(evidence_id_of(*sample));
        sequences.push_back(Json::object({{"episode_id", fmt::format("teamfight:{}", id)},
                                          {"source_episode_id", id},
                                          {"episode_type", "teamfight_surface_sequence"},
                                          {"start_game_time_ms", time_of(own.front())},
                                          {"end_game_time_ms", time_of(own.back())},
                                          {"window_policy", "runtime_episode_id"},
                                          {"evidence_refs", std::move(evidence)},
                                          {"claim_policy", Json::object({{"provesTaskbarSurfaceEmitted", true},
                                                                         {"provesTeamfightEvaluatorScored", false},
                                                                         {"provesUserAttention", false}})}}));
    }
    // The map gave the fights in order of their ids. Those that start together stay in that order.
    std::ranges::stable_sort(sequences, {}, [](const Json& each) { return each["start_game_time_ms"].as_u64(); });
    return sequences;
}

// Takes the first 12 scenes in the manifest's own order, without looking at their scores.
Json::Items scene_context_windows(const Json& scenes, std::span<const Json> samples,
                                  const std::set<std::string, std::less<>>& context_ids) {
    constexpr std::size_t most_scenes = 12;
    Json::Items windows;
    const auto all = scenes.items();
    // The rank is the place in the manifest, counted from 1, because each scene taken adds exactly
    // one window.
    for (const Json& scene : all.first(std::min(all.size(), most_scenes)))
        windows.push_back(scene_window(scene, windows.size() + 1, samples, context_ids));
    return windows;
}

}
