/*
 * Turns one entry of a recording's scene index, together with the match payload, into the full
 * record of a scene. A window of game time is worked out first, and the official events and
 * positions are then cut to it, each with its own margin. Entries may spell a key in snake or
 * camel case, so many reads try both, while the scene's own fields are written in snake case. The
 * helpers for challenges and the minimap also serve scenes that come from the official timeline
 * alone.
 */
#include "commands/postgame/scenes/recorded_scene.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/payload/minimap_budget.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr const char* playback_only = "user_playback_only";

struct Window {
    double time = 0, start = 0, end = 0;
};

// Fills in what the entry leaves out. A moment at 100 seconds without a start or end gets 88 to
// 112; one at 5 seconds gets 0 to 17, as a start that is worked out doesn't go below 0.
Window window_of(const Json& entry) {
    constexpr double around = 12;
    const double time = json_finite_f64(first_present_key(entry, {"game_time", "gameTime", "start"})).value_or(0);
    return {.time = time,
            .start = json_finite_f64(entry["start"]).value_or(std::max(0.0, time - around)),
            .end = json_finite_f64(entry["end"]).value_or(time + around)};
}

bool is_true(const Json& entry, std::string_view snake, std::string_view camel) {
    return json_truthy(scene_value(entry, snake, camel));
}

// Whether the video can be played at the scene's moment. One of a whole match may have begun after it.
bool is_video_aligned(const Json& entry) {
    // Either the flag or an address is enough to say that there is a video.
    if (!is_true(entry, "video_exists", "videoExists") && scene_text(entry, "video_url", "videoUrl").empty())
        return false;
    // Only a video kept for playback is held against the match's clock. One with another purpose,
    // or with none given, passes here.
    if (scene_text(entry, "video_purpose", "videoPurpose") != playback_only) return true;
    const auto time = json_finite_f64(first_present_key(entry, {"game_time", "gameTime", "start"}));
    const auto start = json_finite_f64(scene_value(entry, "video_start_game_time", "videoStartGameTime"));
    const auto end = json_finite_f64(scene_value(entry, "video_end_game_time", "videoEndGameTime"));
    // Both ends count as covered: a video from 300 to 1800 seconds fits a moment at 300 but not
    // one at 299. If one of the three times is missing, the answer is no.
    return time && start && end && *start <= *time && *time <= *end;
}

// A playable video outranks a still frame. A frame alone, known by its flag, path or address,
// makes the scene partial.
std::string_view asset_state(const Json& entry, bool has_video) {
    if (has_video) return "video_ready";
    const std::string_view frame =
        json_trimmed_string(first_present_key(entry, {"representative_frame_path", "representativeFramePath",
                                                      "representative_frame_url", "representativeFrameUrl"}));
    return is_true(entry, "representative_frame_exists", "representativeFrameExists") || !frame.empty() ? "partial"
                                                                                                        : "missing";
}

Json official_events(const Json& payload, const Window& window) {
    constexpr double around = 12, far_around = 30;
    constexpr std::size_t most = 6;
    // A start or end of 0 counts as not known, and that side then reaches 30 seconds from the
    // moment itself. A window of 88 to 112 takes events from 76 to 124. A moment at 8 seconds has
    // a window of 0 to 20, so events from -22 to 32 are taken.
    const double from = window.start > 0 ? window.start - around : window.time - far_around;
    const double to = window.end > 0 ? window.end + around : window.time + far_around;
    Json markers = Json::array();
    // Keeps the first six that fall inside, in the timeline's order, and not the six closest to
    // the moment.
    for (const Json& event : payload["core"]["timeline"].items())
        if (Json marker = playback_marker(event, from, to); !marker.is_null() && markers.size() < most)
            markers.push(std::move(marker));
    return markers;
}

const Json& coordinate_evidence(const Json& payload) { return payload["postgame_authority"]["coordinate_evidence"]; }

// Hands on the official timeline block with its position samples cut to the scene. A missing block
// is replaced by one that says why nothing is available, and a block without a list of samples is
// returned unchanged.
Json official_places(const Json& payload, double start, double end) {
    constexpr double around = 60;
    const Json* official = coordinate_evidence(payload).find("official_timeline");
    if (!official)
        return Json::object({{"available", false},
                             {"visibility", "official_hidden_full_map_auxiliary"},
                             {"reason", "official_timeline_unavailable"}});
    constexpr const char* samples = "participant_position_samples";
    if (!(*official)[samples].is_array()) return *official;
    Json places = Json::object(), within = Json::array();
    // The samples are left out of this pass and set afterwards, once they have been cut.
    for (const auto& [key, value] : official->members())
        if (key != samples) places.set(key, value);
    for (const Json& sample : (*official)[samples].items()) {
        const auto time = json_finite_f64(first_present_key(sample, {"t_s", "t"}));
        // Sixty seconds on both sides are kept, ends included: a window of 88 to 112 takes samples
        // from 28 to 172. The lower end stops at 0, and a sample without a time is dropped.
        if (time && *time >= std::max(0.0, start - around) && *time <= end + around) within.push(sample);
    }
    places.set(samples, std::move(within));
    return places;
}

}

bool has_minimap_evidence(const Json& payload) {
    // A missing flag counts as no evidence.
    return coordinate_evidence(payload)["user_perspective_minimap"]["available"].as_bool() == true;
}

Json scene_challenge_refs(const Json& payload) {
    constexpr std::size_t most = 4;
    Json refs = Json::array();
    // Takes the first four primary metrics in the order of the summary, and of each only what a
    // scene needs to refer to it.
    for (const Json& metric : payload["postgame_authority"]["challenge_summary_v1"]["metrics"].items())
        if (metric["primary"].as_bool() == true && refs.size() < most)
            refs.push(Json::object({{"metricId", first_present_key(metric, {"metricId", "id"})},
                                    {"category", metric["category"]},
                                    {"claimPolicy", metric["claimPolicy"]},
                                    {"source", "challenge_summary_v1"}}));
    return refs;
}

Json scene_minimap_summary(const Json& payload, double time, double start, double end) {
    const Json* seen = coordinate_evidence(payload).find("user_perspective_minimap");
    // A time of 0 is written as null, because window_of also gives 0 when the entry has no time. A
    // missing minimap block is replaced by one with a reason, so the key is there either way.
    return Json::object({
        {"scene_time", time > 0 ? Json(time) : Json()},
        {"policy", Json::object({{"visibility_claim_source", "user_perspective_minimap_first"},
                                 {"official_coordinates_usage", "auxiliary_not_hidden_info_blame"}})},
        {"user_perspective_minimap", seen ? minimap_of_window(*seen, start, end)
                                          : Json::object({{"available", false},
                                                          {"source", "recording_minimap_perspective_v3"},
                                                          {"reason", "not_attached"}})},
        {"official_timeline", official_places(payload, start, end)},
    });
}

// The position counts from 0 and gives a name to a scene that has no id of its own: position 3
// becomes recorder_scene_4. As it is the place in the whole index, the name doesn't depend on
// which other entries were chosen.
Json recorded_scene(const Json& payload, const Json& entry, std::size_t position, bool in_english) {
    const Window window = window_of(entry);
    // Being playable and being evidence are kept apart. A playback-only video that covers the
    // moment makes the asset state video_ready and playback_video true, while video in the
    // evidence stays false unless the entry also marks it as eligible.
    const bool has_video = is_video_aligned(entry),
               may_be_read = is_true(entry, "video_ai_eligible", "videoAiEligible");
    const bool is_playback = scene_text(entry, "video_purpose", "videoPurpose") == playback_only;
    const bool has_frame = is_true(entry, "representative_frame_exists", "representativeFrameExists") ||
                           !scene_text(entry, "representative_frame_path", "representativeFramePath").empty();
    // Read by the evidence_quality row and moved away by the last one. A braced list is evaluated
    // from left to right, so the row that moves the events has to stay below the one that reads
    // them.
    Json events = official_events(payload, window);
    // Takes the entry's value under either spelling, and the given one only when neither is found.
    const auto either = [&](const char* snake, const char* camel, Json otherwise) {
        const Json* value = first_member(entry, {snake, camel});
        return value ? *value : std::move(otherwise);
    };
    const auto own = [&](const char* key, Json otherwise) { return either(key, key, std::move(otherwise)); };
    return Json::object({
        {"scene_id", either("scene_id", "sceneId", fmt::format("recorder_scene_{}", position + 1))},
        {"type", own("type", "timeline")},
        {"title", own("title", native_text(locale_for(in_english), "scene.key_moment",
                                           fmt::arg("time", format_game_clock(window.time))))},
        {"game_time", window.time > 0 ? Json(window.time) : Json()},
        {"start", window.start},
        {"end", window.end},
        {"event_refs", either("event_refs", "eventRefs", Json::array())},
        {"tags", own("tags", Json::array())},
        {"challenge_refs", scene_challenge_refs(payload)},
        {"representative_frame_path", either("representative_frame_path", "representativeFramePath", {})},
        {"representative_frame_url", either("representative_frame_url", "representativeFrameUrl", {})},
        {"representative_frame_t", own("representative_frame_t", {})},
        {"representative_frame_clock_verified", own("representative_frame_clock_verified", false)},
        {"representative_frame_time_status", own("representative_frame_time_status", "unknown")},
        {"video_path", either("video_path", "videoPath", {})},
        {"video_url", either("video_url", "videoUrl", {})},
        {"video_exists", either("video_exists", "videoExists", false)},
        {"video_source", either("video_source", "videoSource", {})},
        {"video_purpose", either("video_purpose", "videoPurpose", {})},
        {"video_ai_eligible", may_be_read},
        {"video_start_game_time", either("video_start_game_time", "videoStartGameTime", {})},
        {"video_end_game_time", either("video_end_game_time", "videoEndGameTime", {})},
        {"video_seek_time", either("video_seek_time", "videoSeekTime", {})},
        {"video_duration_sec", own("video_duration_sec", {})},
        {"video_clock_segments", own("video_clock_segments", {})},
        {"video_clock_source", own("video_clock_source", {})},
        {"asset_state", asset_state(entry, has_video)},
        {"evidence_quality", Json::object({{"official_timeline", !events.empty()},
                                           {"user_perspective_minimap", has_minimap_evidence(payload)},
                                           {"representative_frame", has_frame},
                                           {"video", has_video && may_be_read},
                                           {"playback_video", has_video && is_playback},
                                           {"playback_video_ai_eligible", false},
                                           {"recording_scene_index", true}})},
        {"source", "recorder_scene_index_supplement"},
        {"minimap_summary", scene_minimap_summary(payload, window.time, window.start, window.end)},
        {"official_events", std::move(events)},
    });
}

}
