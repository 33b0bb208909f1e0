/*
 * Translates scene names into presentation names, and labels into the keys for remembered places.
 * An unknown scene, "hidden" among them, gives an empty name.
 */
#include "services/overlays/content/scenes.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::pair<std::string_view, std::string_view> presentations[] = {{"ingame_classic", "live_minimal"},
                                                                           {"ingame_mayhem", "classic_ingame"},
                                                                           {"champ_select_classic", "draft_bp"},
                                                                           {"champ_select_mayhem", "draft_mayhem"}};

}

std::string_view scene_presentation_name(std::string_view scene) {
    for (const auto& [name, presentation] : presentations)
        if (name == scene) return presentation;
    return "";
}

// In a draft outside Mayhem "overlay-main" becomes "overlay-main:rift:champselect"; in phases
// without a scene it keeps its bare label. The result may be the label itself, so it must not
// outlive the caller's text.
std::string_view overlay_memory_key(std::string_view label, GamePhase phase, bool is_mayhem) {
    if (label != "overlay-main") return label;
    if (is_loading_or_playing(phase)) return is_mayhem ? "overlay-main:mayhem:ingame" : "overlay-main:rift:ingame";
    if (phase == GamePhase::champ_select)
        return is_mayhem ? "overlay-main:mayhem:champselect" : "overlay-main:rift:champselect";
    return label;
}

}
