/*
 * Adds what the program's own recordings and live state know of a match to a review's payload, or
 * returns it as pieces for one. Whole records go to the top of the payload, and a short summary of
 * them goes into its postgame_authority when that is an object. The decision context has to be
 * attached before the evidence bundle, which reads it back from the payload. The coach's plan and
 * the notes still in memory are used only while the bridge's current game is the one asked for;
 * recorded notes are looked up by game id.
 */
#include "commands/postgame/payload/recording_supplements.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/payload/authority.hpp"
#include "commands/postgame/payload/minimap_budget.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/recording/decision_context/decision_context.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/evidence_bundle/evidence_bundle.hpp"
#include "services/recording/lookup/minimap_perspective.hpp"
#include "services/recording/lookup/recorded_samples.hpp"
#include "services/recording/minimap/backfill_results.hpp"
#include "services/recording/replay/session_records.hpp"

namespace tarnivel::commands {

namespace {

// Whatever stands under the key and isn't an object is replaced by an empty one, so a null or a
// text there is lost. The result refers into the parent, and what is set on it lands there.
Json& object_member(Json& parent, std::string_view key) {
    Json& member = parent.member(key);
    if (!member.is_object()) member = Json::object();
    return member;
}

// A summary's members, each with what stands for a missing one
Json summary_of(const Json& record, std::initializer_list<Json::Field> members) {
    Json summary = Json::object();
    for (const auto& [key, otherwise] : members) {
        const Json* value = record.find(key);
        summary.set(key, value ? *value : otherwise);
    }
    return summary;
}

// The record is set in any case. The summary is dropped when there is no authority object, as one
// made here would hold nothing but the summary.
void attach(Json& payload, std::string_view key, Json record, std::string_view summary_key, Json summary) {
    payload.set(key, std::move(record));
    if (std::as_const(payload)["postgame_authority"].is_object())
        payload.member("postgame_authority").set(summary_key, std::move(summary));
}

// A note without a key of its own is known by its whole text, so two of those are the same only
// when they match to the letter. The prefix keeps such texts apart from real keys.
std::string note_key(const Json& note) {
    return recording::coach_note_dedup_key(note).value_or("raw:" + note.to_text());
}

// Heard notes come first and are all kept, even equal ones; a recorded note is added only if its
// key is new. Heard A, A and recorded A, B, B give A, A, B.
Json coach_notes_of(const std::vector<Json>& heard, std::int64_t game_id) {
    constexpr std::size_t most_recorded = 64;
    Json notes = Json::array();
    std::set<std::string> seen;
    for (const Json& note : heard) {
        seen.insert(note_key(note));
        notes.push(note);
    }
    const auto recordings = recording::find_recording_source_index(game_id);
    // The limit holds for the recorded notes that are read, before duplicates are dropped, and the
    // heard ones don't count towards it.
    for (Json& note : recording::recording_session_sources(
             recordings, {.key = "coachNotesPath", .game_id = game_id, .limit = most_recorded}))
        if (json_is_present(note) && seen.insert(note_key(note)).second) notes.push(std::move(note));
    return notes;
}

// Places a window's scores at the minute it ends. A start of 600 without an end gives 900 and so
// minute 15, and scores of 6 and 4 become 60 and 40. The result is null when the window isn't
// available or lacks its start or a score.
Json power_curve_point(const Json& window) {
    constexpr std::uint64_t usual_length = 300;
    constexpr double small_scale = 10;  // scores up to ten are meant as tenths of a hundred
    const auto start = window["startSec"].as_u64();
    const auto ally = window["allyScore"].as_f64(), enemy = window["enemyScore"].as_f64();
    if (window["available"].as_bool() != true || !start || !ally || !enemy) return {};
    const std::uint64_t end = window["endSec"].as_u64().value_or(*start + usual_length);
    // Both teams share one scale: 8 and 12 stay as they are, because raising only the 8 would turn
    // the comparison round.
    const double scale = *ally <= small_scale && *enemy <= small_scale ? small_scale : 1;
    // Whole minutes, but at least 1, so a window that ends at 45 seconds isn't put at minute 0.
    return Json::object({{"minute", std::max<std::uint64_t>(1, end / 60)},
                         {"allyPower", *ally * scale},
                         {"enemyPower", *enemy * scale}});
}

}

// Does nothing when the payload has no authority object. The evidence is kept whole in one place,
// and the policy and the snapshot get only its availability or a reference.
void attach_coordinate_evidence(Json& payload, std::int64_t game_id, std::span<const Json> samples) {
    if (!std::as_const(payload)["postgame_authority"].is_object()) return;
    Json evidence = recording::recorded_minimap_perspective(game_id, samples);
    const bool is_available = std::as_const(evidence)["available"].as_bool() == true;
    Json& authority = payload.member("postgame_authority");

    Json& policy = object_member(authority, "evidence_policy");
    const Json usual = default_coordinate_policy();
    // The default policy overwrites members of the same name but leaves others alone. The two
    // settings below come after the loop so that a default can't replace them.
    for (const auto& [key, value] : usual.members()) policy.set(key, value);
    policy.set("official_coordinates_usage", "auxiliary_for_context_and_statistics_not_hidden_info_blame");
    policy.set("user_perspective_minimap_available", is_available);
    // The snapshot is added to only if it exists, while the policy and the coordinate evidence are
    // made when missing.
    if (std::as_const(authority)["authority_snapshot"].is_object()) {
        Json& snapshot = authority.member("authority_snapshot");
        // The reference is made from the evidence while it is still whole; it is moved away
        // further down.
        object_member(snapshot, "coordinate_evidence").set("user_perspective_minimap", minimap_reference(evidence));
        object_member(snapshot, "field_coverage").set("user_perspective_minimap", is_available);
    }
    Json& coordinates = object_member(authority, "coordinate_evidence");
    coordinates.set("user_perspective_minimap", std::move(evidence));
    // A policy that already stands beside the evidence is kept.
    if (!coordinates.contains("policy")) coordinates.set("policy", default_coordinate_policy());
}

// Thins the usable samples out to points at least 15 seconds apart, counted from the last point
// kept. Times 0, 7, 15, 29 and 31 give 0, 15 and 31. A chance outside 0 to 1 drops the sample; it
// isn't clamped.
Json win_trend(std::span<const Json> samples) {
    constexpr double step = 15;
    constexpr std::size_t most = 180;
    std::vector<std::pair<double, double>> points;
    for (const Json& sample : samples) {
        const Json& value = sample["matchStateValue"];
        const auto time = sample["gameTime"].as_f64(), chance = value["p"].as_f64();
        if (value["schemaVersion"].as_text() == "match_state_value_sample_v1" && value["usable"].as_bool() == true &&
            time && *time >= 0 && chance && *chance >= 0 && *chance <= 1)
            points.emplace_back(*time, *chance);
    }
    // The thinning needs rising times. Being stable, the sort leaves samples of the same time in
    // the order they came, so the earlier one is taken.
    std::ranges::stable_sort(points, {}, [](const auto& point) { return point.first; });
    Json trend = Json::array();
    // One step before zero, so that a sample at time 0 is let through.
    double last = -step;
    for (const auto& [time, chance] : points) {
        // Once the list is full the rest is cut off, not thinned further. With a point every 15
        // seconds the last of the 180 stands 2685 seconds after the first.
        if (time < last + step || trend.size() == most) continue;
        trend.push(Json::object({{"p", chance}, {"t", time}}));
        last = time;
    }
    return trend;
}

// A recording without a completion for this game adds nothing; the ids keep the order of the
// recordings.
Json minimap_backfills(std::int64_t game_id, std::span<const Json> recordings) {
    Json ids = Json::array();
    for (const Json& entry : recordings)
        if (auto completion = recording::session_backfill_completion(entry, game_id))
            ids.push(std::move(completion->input_id));
    return ids;
}

// For a game that isn't the current one the plan and the heard notes stay empty, but the recorded
// notes and the quest progress are still looked up by id.
Json review_coach_context(const bridge::BridgeState& state, std::int64_t game_id) {
    bridge::MatchPlan plan;
    std::vector<Json> heard;
    if (bridge::current_game_id(state) == game_id) {
        plan = bridge::current_match_plan(state);
        // The lock lasts for this statement only. The notes are copied out, so it isn't held while
        // the recordings are read.
        heard = state.area<bridge::MatchDocuments>().lock()->coach_notes;
    }
    Json context = Json::object();
    // Each value is stored under both spellings, or under neither when it isn't present. The copy
    // has to come before the move.
    const auto add = [&](const char* camel, const char* snake, Json value) {
        if (!json_is_present(value)) return;
        context.set(snake, value);
        context.set(camel, std::move(value));
    };
    add("coachPlan", "coach_plan", plan.coach_plan);
    add("coachSessionProfile", "coach_session_profile", plan.session_profile);
    add("coachNotes", "coach_notes", coach_notes_of(heard, game_id));
    add("questPhaseRating", "quest_phase_rating", bridge::quest_progress_for_game(state, game_id));
    // Null and not an empty object, which tells attach_coach_context to leave the payload as it
    // is.
    return std::as_const(context).empty() ? Json() : context;
}

// The game id is taken from the payload, so that must already name its match; without a positive
// id nothing is added.
void attach_coach_context(Json& payload, const bridge::BridgeState& state) {
    const std::int64_t game_id = payload_game_id(payload);
    Json context = game_id > 0 ? review_coach_context(state, game_id) : Json();
    if (!context.is_null()) object_member(payload, "appendix").set("coach_context", std::move(context));
}

void attach_decision_context(Json& payload, std::int64_t game_id, const Json& scene_manifest,
                             std::span<const Json> samples) {
    Json record = recording::build_decision_context(game_id, scene_manifest, samples);
    // Copied out of the record before the record is moved. The schema version is set afterwards
    // because the summary has its own.
    Json summary = summary_of(record, {{"available", false},
                                       {"source", nullptr},
                                       {"sampleCount", 0},
                                       {"contextCount", 0},
                                       {"availableContextCount", 0},
                                       {"coverage", nullptr},
                                       {"reason", nullptr}});
    summary.set("schemaVersion", "decision_context_summary_v1");
    attach(payload, "decision_context_v1", std::move(record), "decision_context_summary_v1", std::move(summary));
}

// The manifest isn't const because its scenes are linked with the bundle's episodes.
void attach_evidence_bundle(Json& payload, std::int64_t game_id, Json& scene_manifest) {
    // Read without a limit, as events without a time would otherwise use up part of it before they
    // are erased below.
    std::vector<Json> events =
        recording::runtime_decision_event_sources(game_id, std::numeric_limits<std::size_t>::max());
    // The same file counts looks at the scoreboard, spoken lines and the like. Without a time in the match they would
    // all stand at its start, as decisions, and take the place of real ones.
    std::erase_if(events, [](const Json& event) { return !recording::recorded_time_ms(event); });
    // The fallback is read only when no event with a time is left.
    const Json fallback = events.empty() ? recording::recording_review_runtime_summary(game_id) : Json();
    Json bundle = recording::build_evidence_bundle({.game_id = game_id,
                                                    .scene_manifest = scene_manifest,
                                                    .decision_context = std::as_const(payload)["decision_context_v1"],
                                                    .runtime_events = events,
                                                    .fallback_summary = fallback});
    if (!events.empty() && std::as_const(bundle)["coverage"].is_object()) {
        const std::uint64_t read = events.size();
        // With 500 recorded, 420 read and 300 listed, 80 were left out before the catalog and 200
        // in all. The larger of the two numbers is taken so that stored - read can't wrap below
        // zero when the recorded count is the smaller.
        const std::uint64_t stored =
            std::max(read, rounded_u64(static_cast<double>(recording::recorded_runtime_decision_event_count(game_id))));
        Json& coverage = bundle.member("coverage");
        const std::uint64_t listed = std::as_const(coverage)["catalogEventCount"].as_u64().value_or(0);
        coverage.set("runtimeEventCountLocal", stored);
        coverage.set("runtimeEventsReadForProjection", read);
        coverage.set("omittedBeforeCatalogCount", stored - read);
        // The smaller number is subtracted, so a catalog that lists more than is stored gives 0
        // and not a huge unsigned value.
        coverage.set("omittedEventCount", stored - std::min(stored, listed));
    }
    recording::postgame_evidence_episodes(scene_manifest, bundle);
    const Json& known = bundle;
    Json summary = summary_of(known["coverage"], {{"catalogEventCount", 0},
                                                  {"runtimeEventCountLocal", 0},
                                                  {"eventLogAvailable", false},
                                                  {"fallbackUsed", false}});
    summary.set("schemaVersion", "postgame_evidence_bundle_summary_v1");
    summary.set("available", known["available"].as_bool() == true);
    // Counted after the episodes were handled above and before the bundle is moved into the
    // payload.
    summary.set("episodeCount", known["episodes"].items().size());
    summary.set("reason", known["reason"]);
    attach(payload, "postgame_evidence_bundle_v1", std::move(bundle), "evidence_bundle_summary_v1", std::move(summary));
}

// Wraps the curve in one entry with the nesting of an analysis response: dashboard_overview, then
// power_curve. It is null for another game, and also when no window gives a point.
Json pregame_power_context(const bridge::BridgeState& state, std::int64_t game_id) {
    constexpr std::size_t most_windows = 12;
    if (bridge::current_game_id(state) != game_id) return {};
    // Held in a variable because power and the windows are read from it after the temporary match
    // plan is gone.
    const SharedJson plan = bridge::current_match_plan(state).coach_plan;
    const Json& power = plan["teamPowerContext"];
    // referenceOnly must be there and false; a plan that doesn't say is refused.
    if (power["available"].as_bool() != true || power["referenceOnly"].as_bool() != false) return {};
    const auto windows = power["windows"].items();
    Json curve = Json::array();
    // The first twelve windows are taken before the unusable ones are dropped, so two bad ones
    // among them leave ten points even if more windows follow.
    for (const Json& window : windows.first(std::min(windows.size(), most_windows)))
        if (Json point = power_curve_point(window); !point.is_null()) curve.push(std::move(point));
    if (std::as_const(curve).empty()) return {};
    Json response = Json::object({{"dashboard_overview", Json::object({{"power_curve", std::move(curve)}})}});
    return Json::object({{"available", true},
                         {"entries", Json::array({Json::object({{"analysis_mode", "team_strategy_runtime"},
                                                                {"response", std::move(response)}})})}});
}

// The places are tried in order, the core match first. A zero or unusable id there doesn't end the
// search, so a later place can still answer.
std::int64_t payload_game_id(const Json& payload) {
    for (const char* pointer :
         {"/core/match/game_id", "/core/match/gameId", "/meta/game_id", "/meta/gameId", "/game_id", "/gameId"})
        if (const std::int64_t id = timeline_json_int(payload.at_pointer(pointer)); id > 0) return id;
    return 0;
}

}
