/*
 * Filters patches by copying the members that are known and small enough into a new object. One
 * shared filter does the work, and each public function gives it a different test for names.
 * Visual settings need a second pass, because their surfaces are nested objects that the flat
 * filter drops. Unwanted members vanish silently, and the rest of the patch still counts.
 */
#include "commands/settings/message_patches.hpp"
#include <algorithm>
#include "services/overlays/content/surface_visuals.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::commands {

namespace {

// Compared with size(), so it counts bytes and not characters: a text of 200 bytes passes, one of
// 201 does not.
constexpr std::size_t longest_text = 200;
constexpr std::string_view surfaces_member = "overlaySurfaceVisuals";
constexpr std::string_view visual_members[] = {"coachVoiceEnabled",
                                               "volume",
                                               "smoothModeEnabled",
                                               "liveQuestionAnswersEnabled",
                                               "riftCompanionVoiceEnabled",
                                               "mayhemCompanionVoiceEnabled",
                                               "coachBubbleFrequencyMode",
                                               "mayhemOcrEngine",
                                               "mayhemOcrEnabled",
                                               "mayhemOcrUserOptIn",
                                               "ostrelEnabled",
                                               "fontSize"};
constexpr std::string_view surface_members[] = {"scale",          "visible", "x",      "y",          "viewportWidth",
                                                "viewportHeight", "width",   "height", "startHidden"};

bool is_one_of(std::span<const std::string_view> names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

bool is_simple(const Json& value) {
    // Null, numbers and booleans have no text, so they count as length 0 and pass. Whether a value
    // has the right type for its name is not checked here.
    return !value.is_object() && !value.is_array() && value.as_text().value_or("").size() <= longest_text;
}

template <class Known>
Json only(const Json& patch, Known is_known) {
    if (!patch.is_object()) return patch;
    Json kept = Json::object();
    for (const auto& [name, value] : patch.members())
        if (is_known(name) && is_simple(value)) kept.set(name, value);
    return kept;
}

bool is_surface(std::string_view id) { return overlays::is_workspace_surface(id) || id == overlays::economy_surface; }

Json known_surfaces(const Json& surfaces) {
    Json kept = Json::object();
    // A surface that is known but brings no known members stays as an empty object; an entry that
    // is no object is dropped.
    for (const auto& [id, visuals] : surfaces.members())
        if (is_surface(id) && visuals.is_object())
            kept.set(id, only(visuals, [](std::string_view name) { return is_one_of(surface_members, name); }));
    return kept;
}

}

Json known_visuals(const Json& patch) {
    // The first pass leaves the surfaces out, since their name is not in visual_members and an
    // object is never simple. They are filtered separately and added afterwards.
    Json kept = only(patch, [](std::string_view name) { return is_one_of(visual_members, name); });
    if (const Json& surfaces = patch[surfaces_member]; surfaces.is_object())
        kept.set(surfaces_member, known_surfaces(surfaces));
    return kept;
}

Json known_shortcuts(const Json& patch) { return only(patch, settings::is_shortcut_action); }

Json known_auto_config(const Json& patch) {
    return only(patch, [](std::string_view name) {
        // This name is accepted in addition to the shared list of keys.
        return name == "recordingEnabled" || is_one_of(settings::auto_config_keys(), name);
    });
}

}
