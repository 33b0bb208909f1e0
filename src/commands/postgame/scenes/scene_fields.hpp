#pragma once
#include <cstddef>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Readers for the scenes of a match, which recordings, reviews and older files spell differently.
namespace tarnivel::commands {

std::string_view scene_id(const Json& scene);         // empty when it has none
std::optional<double> scene_time(const Json& scene);  // in the game's seconds; never negative
std::string_view scene_text(const Json& scene, std::string_view snake, std::string_view camel);
const Json& scene_value(const Json& scene, std::string_view snake, std::string_view camel);

// A key event as players see it beside a video; null outside the window.
Json playback_marker(const Json& event, double start, double end);

// Readers for the key events of a match
double event_time(const Json& event);  // in the game's seconds
bool is_champion_kill(const Json& event);
bool are_within(const Json& event, const Json& other, double reach);  // false where a place isn't known

bool is_replay_clip_path(std::string_view path);  // filmed from a replay, not while the match was played

}
