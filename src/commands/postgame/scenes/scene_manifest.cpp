/*
 * Builds the manifest of a match's scenes, tells whether a stored one still fits its recording,
 * and prepares it for two kinds of readers. Scenes come from the recording's marked moments or, if
 * that gives none, from the official timeline. A list of metadata runs beside them, index for
 * index, and both the tags and the recommendations rest on that pairing. The last two functions
 * take a manifest by value and give it back changed: one removes paths for the service, the other
 * fills in video addresses for pages.
 */
#include "commands/postgame/scenes/scene_manifest.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>
#include "base/core/json_spellings.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "commands/postgame/scenes/recorded_moments.hpp"
#include "commands/postgame/scenes/recorded_scene.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"
#include "commands/postgame/scenes/timeline_scenes.hpp"
#include "services/recording/files/recording_addresses.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view manifest_schema = "postgame_scene_manifest_v1", ready = "video_ready";

bool is_type(const Json& scene, std::string_view type) { return scene["type"].as_text() == type; }

// Makes a scene from an official event alone, without a frame or video. The window is 18 seconds
// on both sides and stops at 0, so an event at 10 seconds gets 0 to 28.
Json timeline_scene(const SceneSources& sources, const Json& event, std::size_t number) {
    constexpr double around = 18;
    // playback_marker gives null outside its window. This scene is about the event itself, so the
    // window has no ends and the marker is there whatever the time.
    constexpr double always = std::numeric_limits<double>::infinity();
    const double time = json_finite_f64(event["t"]).value_or(0);
    const double start = std::max(0.0, time - around), end = time + around;
    const char* type = is_type(event, "CHAMPION_KILL")        ? "fight"
                       : is_type(event, "ELITE_MONSTER_KILL") ? "objective"
                                                              : "timeline";
    const Json* description = event.find("description");
    return Json::object({
        {"scene_id", fmt::format("official_timeline_{}", number)},
        {"type", type},
        {"title", description ? *description
                              : Json(native_text(locale_for(sources.in_english), "scene.official_event",
                                                 fmt::arg("time", format_game_clock(time))))},
        {"game_time", time > 0 ? Json(time) : Json()},
        {"start", start},
        {"end", end},
        {"event_refs", Json::array({event["id"]})},
        {"tags", Json::array({type, "official_timeline"})},
        {"challenge_refs", scene_challenge_refs(sources.payload)},
        {"representative_frame_path", nullptr},
        {"video_path", nullptr},
        {"asset_state", "missing"},
        {"evidence_quality", Json::object({{"official_timeline", true},
                                           {"user_perspective_minimap", has_minimap_evidence(sources.payload)},
                                           {"representative_frame", false},
                                           {"video", false},
                                           {"recording_scene_index", false}})},
        {"source", "official_timeline_manifest"},
        {"official_events", Json::array({playback_marker(event, -always, always)})},
        {"minimap_summary", scene_minimap_summary(sources.payload, time, start, end)},
    });
}

// Twelve at most, in turns from the beginning, the middle and the end of the match
Json recommended_ids(std::span<const Json> scenes, std::span<const SceneMetadata> metadata) {
    constexpr std::size_t most = 12;
    constexpr double middle = 840, late = 1200;
    using Ranked = std::pair<SceneRank, std::string_view>;
    // The metadata has to run parallel to the scenes. The ids are views into the scenes, which
    // must stay as they are until the ids are written out below.
    std::array<std::vector<Ranked>, 3> phases;
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        const std::string_view id = scene_id(scenes[i]);
        const auto time = scene_time(scenes[i]);
        if (id.empty() || !time) continue;
        // A bound belongs to the later part: 840 seconds is already the middle and 1200 the end.
        phases[*time < middle ? 0 : *time < late ? 1 : 2].emplace_back(rank_of(metadata[i], scenes[i], *time), id);
    }
    for (auto& phase : phases) std::ranges::stable_sort(phase, {}, &Ranked::first);
    std::vector<Ranked> chosen;
    // Each turn takes the next best scene from every part that still has one, so a crowded part
    // fills only what the others leave. With 10, 1 and 3 scenes the first three turns take 3, 2
    // and 2, and the next five take one early scene each, which makes 8 early, 1 middle and 3
    // late.
    for (std::size_t turn = 0; turn < most; ++turn)
        for (const auto& phase : phases)
            if (turn < phase.size() && chosen.size() < most) chosen.push_back(phase[turn]);
    // The fourth part of a rank is the time, so the ids end up in the order of play and not by
    // rank.
    std::ranges::stable_sort(chosen, {}, [](const Ranked& each) { return std::get<3>(each.first); });
    Json ids = Json::array();
    for (const auto& [rank, id] : chosen) ids.push(id);
    return ids;
}

// The video flag is worked out from the finished scenes, and one that is ready is enough. The
// other flags come from the payload and the recording; fits_recording later insists on
// recording_scene_index.
Json source_coverage(const SceneSources& sources, const Json& scenes) {
    const Json& authority = sources.payload["postgame_authority"];
    const auto is_available = [](const Json& block) { return block["available"].as_bool() == true; };
    return Json::object({
        {"official_detail", is_available(authority["summary"])},
        {"official_timeline", is_available(authority["timeline"])},
        {"official_challenge_summary", is_available(authority["challenge_summary_v1"])},
        {"user_perspective_minimap", has_minimap_evidence(sources.payload)},
        {"recording_scene_index", sources.recording["sceneIndexReady"].as_bool() == true},
        {"representative_frames", sources.recording["representativeFramesReady"].as_bool() == true},
        {"video", std::ranges::any_of(
                      scenes.items(),
                      [](const Json& scene) { return scene_text(scene, "asset_state", "assetState") == ready; })},
    });
}

Json evidence_policy() {
    return Json::object({
        {"primary_fact_sources", Json::array({"SGP/LCU detail", "SGP/LCU timeline", "challenge_summary_v1"})},
        {"player_perspective_spatial_source", "user_perspective_minimap"},
        {"official_coordinates_usage", "auxiliary_not_hidden_info_blame"},
        {"recording_usage", "temporal_context_and_player_perspective_visual_supplement"},
        {"playback_video_usage", "user_playback_only_not_ai_input"},
    });
}

// Calls the change for each scene that is an object; a manifest without a list of scenes comes
// back as it was. The check reads through a const view, and the writable member is asked for only
// once the list is known to be there.
template <class Change>
Json with_scenes_changed(Json manifest, Change change) {
    if (std::as_const(manifest)["scenes"].is_array())
        for (Json& scene : manifest.member("scenes").items())
            if (scene.is_object()) change(scene);
    return manifest;
}

// Does the same for the clips of one scene, in place.
template <class Change>
void change_clips(Json& scene, Change change) {
    if (std::as_const(scene)["clips"].is_array())
        for (Json& clip : scene.member("clips").items())
            if (clip.is_object()) change(clip);
}

void erase_keys(Json& object, Keys keys) {
    for (const std::string_view key : keys) object.erase(key);
}

}

Json build_scene_manifest(const SceneSources& sources) {
    const Json& payload = sources.payload;
    const SceneContext context{.events = payload["core"]["timeline"].items(),
                               .focus_slot = text_of(payload["core"]["match"]["focus_player_slot"]),
                               .gold_trend = payload["postgame_gold_trend"].items(),
                               .win_trend = payload["postgame_win_trend"].items()};
    Json scenes = Json::array();
    std::vector<SceneMetadata> metadata;
    // Each pass adds one scene and one piece of metadata, which keeps the two lists in step.
    for (RecordedMoment& moment : choose_recorded_moments(context, sources.recording["sceneIndex"]["scenes"])) {
        scenes.push(recorded_scene(payload, *moment.entry, moment.position, sources.in_english));
        metadata.push_back(std::move(moment.metadata));
    }
    // The timeline is used only when the recording gave no scene at all, so the two kinds aren't
    // mixed in one manifest.
    if (scenes.empty())
        for (const std::size_t index : timeline_scenes(context)) {
            const Json& event = context.events[index];
            scenes.push(timeline_scene(sources, event, scenes.size() + 1));
            // The event is passed as its own anchor, so the metadata describes this event and not
            // whichever lies closest in time.
            metadata.push_back(scene_metadata(context, json_finite_f64(event["t"]).value_or(0), "", &event));
        }
    attach_scene_metadata(scenes.items(), metadata, context.focus_slot);
    const auto list = [](std::span<const Json> items) { return Json(Json::Items(items.begin(), items.end())); };
    Json manifest = Json::object({
        {"schemaVersion", manifest_schema},
        {"gameId", sources.game_id},
        {"trend", Json::object({{"gold", list(context.gold_trend)}, {"win", list(context.win_trend)}})},
        {"recommended_scene_ids", recommended_ids(std::as_const(scenes).items(), metadata)},
        {"sourceCoverage", source_coverage(sources, scenes)},
        {"evidencePolicy", evidence_policy()},
    });
    // Moved in only now, because the recommendations and the source coverage above still read the
    // list. The clip evidence is collected after that, on a manifest that has its scenes.
    manifest.set("scenes", std::move(scenes));
    collect_clip_evidence(manifest, sources.clips);
    return manifest;
}

bool fits_recording(const Json& manifest, std::int64_t game_id, const Json& recording) {
    const auto scenes = manifest["scenes"].items(), recorded = recording["sceneIndex"]["scenes"].items();
    // These are cheap reasons to say no: another schema or match, a manifest made without a scene
    // index, or nothing to compare on one of the two sides.
    if (manifest["schemaVersion"].as_text() != manifest_schema ||
        json_i64_rounded(first_present_key(manifest, {"gameId", "game_id"})) != game_id ||
        manifest["sourceCoverage"]["recording_scene_index"].as_bool() != true || scenes.empty() || recorded.empty())
        return false;
    std::set<std::string_view> recorded_ids, ids;
    for (const Json& scene : recorded) recorded_ids.insert(scene_id(scene));
    std::set<double> times;
    SeenObjectives objectives;
    for (const Json& scene : scenes) {
        const std::string_view id = scene_id(scene);
        const auto time = scene_time(scene);
        // A stored scene has to be found in the recording by its id. One that isn't there makes
        // the whole manifest unfit.
        if (id.empty() || !recorded_ids.contains(id)) return false;
        // choose_recorded_moments leaves objectives of the same tag more than 25 seconds apart, so
        // a closer pair shows that the manifest doesn't follow that rule. As the rule holds for
        // every kept pair, it doesn't matter that scenes are visited here in the manifest's order
        // and there by rank.
        if (time && is_type(scene, "objective") && objectives.repeats(scene, *time)) return false;
        ids.insert(id);
        if (time) times.insert(*time);
    }
    // Of several scenes at the same moment one was kept, whichever it was. One without a time never was.
    return std::ranges::all_of(recorded, [&](const Json& scene) {
        // Only kills and deaths have to be covered. An entry is let off when it says outright that
        // the player wasn't involved; one that doesn't say is still checked.
        if ((!is_type(scene, "kill") && !is_type(scene, "death")) || scene["focus_involved"].as_bool() == false)
            return true;
        const std::string_view id = scene_id(scene);
        const auto time = scene_time(scene);
        // Covered means kept under its own id, or replaced by a scene at exactly the same time. An
        // entry without an id or a time can't be compared and passes.
        return id.empty() || !time || ids.contains(id) || times.contains(*time);
    });
}

Json scenes_for_service(Json manifest) {
    return with_scenes_changed(std::move(manifest), [](Json& scene) {
        erase_keys(scene, {"anchor", "priority"});
        // For a replay clip the camel case keys are removed and the snake case ones set to null,
        // so neither spelling still holds the path or address.
        if (is_replay_clip_path(scene_text(scene, "video_path", "videoPath"))) {
            erase_keys(scene, {"videoPath", "videoUrl"});
            scene.set("video_path", nullptr);
            scene.set("video_url", nullptr);
        }
        change_clips(scene, [](Json& clip) {
            erase_keys(clip, {"filePath", "fileUrl", "file_path", "file_url"});
            // A clip without frames is finished here. Otherwise its frames have paths of their
            // own, which have to go as well.
            if (!std::as_const(clip)["frames"].is_array()) return;
            for (Json& frame : clip.member("frames").items())
                if (frame.is_object()) erase_keys(frame, {"path", "url", "filePath", "fileUrl"});
        });
    });
}

Json with_video_addresses(Json manifest) {
    return with_scenes_changed(std::move(manifest), [](Json& scene) {
        const Json& told = scene;
        const std::string_view path = scene_text(told, "video_path", "videoPath");
        // An address is worked out only for a video that is ready, exists and has a path but no
        // address yet, so a stored address isn't replaced at this step.
        if (scene_text(told, "asset_state", "assetState") == ready &&
            json_truthy(scene_value(told, "video_exists", "videoExists")) &&
            scene_text(told, "video_url", "videoUrl").empty() && !path.empty())
            if (auto address = recording::overlay_url_for_recording_path(path)) scene.set("video_url", *address);
        // Holds the address of the last completed clip in the list, which then replaces the
        // scene's own. While it is null, the scene keeps what it has.
        Json newest;
        change_clips(scene, [&](Json& clip) {
            // The clip's addresses are filled in first, because the next line reads one from the
            // result.
            clip = with_replay_clip_urls(clip);
            if (const Json& url = std::as_const(clip)["fileUrl"];
                json_trimmed_string(std::as_const(clip)["status"]) == "completed")
                newest = url;
        });
        if (!newest.is_null()) scene.set("video_url", std::move(newest));
    });
}

}
