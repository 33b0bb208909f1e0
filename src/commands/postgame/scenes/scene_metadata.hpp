#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What kind of scene a moment of a match is, and how much a review should care for it.
namespace tarnivel::commands {

struct SceneContext {
    std::span<const Json> events;  // the key events of a review's payload
    std::string_view focus_slot;   // of the reviewed player; may be empty
    std::span<const Json> gold_trend, win_trend;
};

struct SceneMetadata {
    Json fields;       // for the scene's record
    Json focus_death;  // the event in which the reviewed player died; null in other scenes
    std::uint32_t score = 0;
};

// The kind is what the recording calls the scene, and empty for moments of the timeline, which bring their event.
SceneMetadata scene_metadata(const SceneContext& context, double time, std::string_view kind,
                             const Json* anchor = nullptr);

// Adds the fields to the scenes, and what connects two deaths in the same place.
void attach_scene_metadata(std::span<Json> scenes, std::span<const SceneMetadata> metadata,
                           std::string_view focus_slot);

bool is_allied_shutdown_death(const Json& event);
bool takes_part(const Json& event, std::string_view slot);  // as killer, victim or helper; nobody has the empty slot

}
