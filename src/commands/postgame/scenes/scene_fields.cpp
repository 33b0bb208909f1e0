/*
 * Reads single values out of scenes and key events, so that callers needn't know how a key is
 * spelled or what a missing one means. Scene values are looked up by the snake case key first and
 * then the camel case one. Key events are read for their time, kind and place, and a missing value
 * gives a default or nothing.
 */
#include "commands/postgame/scenes/scene_fields.hpp"
#include "base/game/map_geometry.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

std::optional<MapPoint> place_of(const Json& event) {
    const Json& position = event["raw"]["position"];
    // Half a place is no place: both coordinates have to be numbers.
    const auto x = position["x"].as_f64(), y = position["y"].as_f64();
    return x && y ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

}

const Json& scene_value(const Json& scene, std::string_view snake, std::string_view camel) {
    return first_present_key(scene, {snake, camel});
}

std::string_view scene_text(const Json& scene, std::string_view snake, std::string_view camel) {
    return json_trimmed_string(scene_value(scene, snake, camel));
}

std::string_view scene_id(const Json& scene) { return scene_text(scene, "scene_id", "sceneId"); }

std::optional<double> scene_time(const Json& scene) {
    const auto time = json_finite_f64(first_present_key(scene, {"game_time", "gameTime", "start"}));
    // 0 is a valid time. A negative one counts as none.
    return time && *time >= 0 ? time : std::nullopt;
}

Json playback_marker(const Json& event, double start, double end) {
    // A missing time becomes -1, which leaves the event out of a window that starts at 0 or later.
    const double time = json_finite_f64(event["t"]).value_or(-1);
    if (time < start || time > end) return {};
    Json marker = Json::object({{"source", "official_timeline"}, {"t_s", time}});
    for (const char* key : {"actor_slot", "description", "id", "team", "type", "victim_slot"})
        marker.set(key, event[key]);
    const Json* assists = event.find("assist_slots");
    marker.set("assist_slots", assists ? *assists : Json::array());
    return marker;
}

double event_time(const Json& event) { return event["t"].as_f64().value_or(0); }

bool is_champion_kill(const Json& event) { return event["type"].as_text() == "CHAMPION_KILL"; }

bool are_within(const Json& event, const Json& other, double reach) {
    const auto first = place_of(event), second = place_of(other);
    return first && second && distance(*first, *second) <= reach;
}

bool is_replay_clip_path(std::string_view path) {
    // Either kind of slash and any letter case will match, so Data\Raw\Replay\a.mp4 is recognized
    // too.
    return ascii_lower(replace_all(std::string(path), "\\", "/")).contains("data/raw/replay/");
}

}
