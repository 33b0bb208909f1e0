/*
 * Fetches the stored samples and decision events of a match and condenses what the coach showed
 * into a timeline. The look-ups go through the recording source index and return nothing for an
 * invalid game id or a limit of zero. The summary takes samples from the same look-up, reduces
 * each to its runtime authority and quest state, and leaves out those that have neither. Missing
 * data is reported inside the result, through available and reason.
 */
#include "services/recording/lookup/recorded_samples.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/replay/session_records.hpp"

namespace tarnivel::recording {

namespace {

// Milliseconds win if they can be read, from text as well; otherwise seconds are converted, and a
// sample without a time counts as 0.
std::int64_t game_time_ms(const Json& sample) {
    if (const auto time = json_i64_or_text(sample["gameTimeMs"])) return *time;
    return rounded_i64(sample["gameTime"].as_f64().value_or(0) * 1000);
}

// A sample that has the key itself is not searched further; the paths are for samples that keep
// the value deeper down.
const Json& first_present(const Json& sample, const char* key, Keys pointers) {
    if (const Json* own = sample.find(key)) return *own;
    for (const std::string_view pointer : pointers)
        if (const Json& value = sample.at_pointer(pointer); !value.is_null()) return value;
    static const Json none;
    return none;
}

// Returns a copy, so the result does not depend on how long the object lives.
Json member(const Json& object, Keys names) {
    const Json* found = first_member(object, names);
    return found ? *found : Json();
}

// Fields without a value are dropped, and anything but an object becomes null, so a missing light
// differs from an empty one.
Json compact_status_light(const Json& light) {
    if (!light.is_object()) return {};
    Json compact = Json::object();
    for (const char* key : {"tone", "kind", "source", "state", "level", "status", "deliveryStatus", "delivery_status"})
        if (!light[key].is_null()) compact.set(key, light[key]);
    return compact;
}

Json compact_quest(const Json& quest) {
    constexpr std::size_t most_tasks = 8;
    if (!quest.is_object()) return {};
    Json tasks = Json::array();
    // Held in a variable because the loop walks a view into it, which a temporary would not keep
    // alive.
    const Json lines = member(quest, {"compactLines", "compact_lines"});
    // The smaller of the two numbers is taken because first() may not ask for more than there is:
    // 3 lines give 3 tasks, 20 give 8.
    for (const Json& line : lines.items().first(std::min(lines.items().size(), most_tasks)))
        tasks.push(Json::object({{"slot", line["slot"]},
                                 {"status", line["status"]},
                                 {"status_light", compact_status_light(member(line, {"statusLight", "status_light"}))},
                                 {"task_id", member(line, {"taskId", "task_id"})}}));
    return Json::object({{"current_phase_id", member(quest, {"currentPhaseId", "current_phase_id"})},
                         {"delivery_status", "emitted"},
                         {"schema_version", member(quest, {"schemaVersion", "schema_version"})},
                         {"selected_task_id", member(quest, {"selectedTaskId", "selected_task_id"})},
                         {"state", quest["state"]},
                         {"status_light", compact_status_light(member(quest, {"statusLight", "status_light"}))},
                         {"tasks", std::move(tasks)}});
}

// Null for a sample that says nothing of the coach
Json recording_review_runtime_sample(const Json& sample) {
    const Json& authority = first_present(sample, "runtimeAuthority",
                                          {"/runtimeEvidence/runtimeAuthority", "/runtimeEvidence/runtime_authority"});
    const Json& quest = first_present(sample, "questRuntimeState",
                                      {"/runtimeEvidence/questRuntimeState", "/runtimeEvidence/quest_runtime_state"});
    // Either of the two is enough. The other may then be null, and its fields in the record come
    // out as null.
    if (!authority.is_object() && !quest.is_object()) return {};
    const Json& camera = authority["camera"];
    const Json shown = camera.is_object()
                           ? Json::object({{"current_lane", member(camera, {"current_lane", "currentLane"})},
                                           {"source", camera["source"]}})
                           : Json();
    // A time in milliseconds is passed on as it stands. Otherwise a numeric gameTime of 61.5
    // becomes 61500, a negative one 0, and without a number the field is null, so that an unknown
    // time does not look like the start of the match.
    const Json* time = sample.find("gameTimeMs");
    return Json::object(
        {{"authority_frame_id", member(authority, {"authorityFrameId", "authority_frame_id"})},
         {"camera", shown},
         {"game_time_ms", time                             ? *time
                          : sample["gameTime"].is_number() ? Json(std::max<std::int64_t>(game_time_ms(sample), 0))
                                                           : Json()},
         {"quest_runtime_state", compact_quest(quest)},
         {"sample_bundle_id", sample["sampleBundleId"]},
         {"schema_version", "recording_review_runtime_sample_v1"},
         {"segment_id", sample.at_pointer("/timeV2/segmentId")},
         {"status_delivery_status", "evaluated"},
         {"status_light", compact_status_light(authority.at_pointer("/status/selected"))}});
}

}

// The match itself is used to load the index, so the caller chooses whose recordings count, unlike
// the look-up by game id, which takes the current player.
std::vector<Json> find_live_client_samples(const RecordedMatch& match, std::size_t limit) {
    if (match.game_id < 1 || limit == 0) return {};
    return recording_session_sources(load_recording_source_index(match, recording_root_directories()),
                                     {.key = "liveClientSamplesPath", .game_id = match.game_id, .limit = limit});
}

std::vector<Json> live_client_samples_for_game(std::int64_t game_id, std::size_t limit) {
    return find_live_client_samples(match_of_current_player(game_id), limit);
}

std::vector<Json> runtime_decision_event_sources(std::int64_t game_id, std::size_t limit) {
    if (game_id < 1 || limit == 0) return {};
    return recording_session_sources(find_recording_source_index(game_id),
                                     {.key = "runtimeDecisionEventsPath", .game_id = game_id, .limit = limit});
}

Json recording_review_runtime_summary(std::int64_t game_id) {
    constexpr std::size_t most_samples = 1200;
    Json summary = Json::object({{"available", false}, {"schemaVersion", "recording_review_runtime_summary_v1"}});
    // The id is tested first, so an invalid one never reaches the index.
    const bool is_recorded = game_id > 0 && !find_recording_source_index(game_id).empty();
    if (!is_recorded) {
        summary.set("reason", game_id > 0 ? "recording_source_index_missing" : "invalid_game_id");
        return summary;
    }
    const std::vector<Json> samples = live_client_samples_for_game(game_id, most_samples);
    Json timeline = Json::array();
    for (const Json& sample : samples)
        if (Json shown = recording_review_runtime_sample(sample); !shown.is_null()) timeline.push(std::move(shown));
    // Depends on the timeline, not on the samples: 40 samples without coach data give false, with
    // a sample_count of 40 and samples_used of 0.
    summary.set("available", !timeline.empty());
    summary.set("policy", Json::object({{"emitted_does_not_prove_user_attention", true},
                                        {"evaluated_does_not_prove_rendered", true},
                                        {"quest_is_local_runtime_state", true},
                                        {"status_is_local_runtime_decision", true}}));
    // Names a reason only where no samples were found at all; in the other cases the two counts
    // tell what happened.
    summary.set("reason", samples.empty() ? Json("no_recording_samples") : Json());
    summary.set("sample_count", samples.size());
    // Has to be read before the timeline is moved into the summary below.
    summary.set("samples_used", timeline.size());
    summary.set("source", "recording_runtime_authority_and_quest_v1");
    summary.set("timeline", std::move(timeline));
    return summary;
}

}
