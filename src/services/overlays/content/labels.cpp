/*
 * Looks up what follows from an overlay's label: its layer, its number as a draft panel, and
 * whether it belongs to a match alone. Both numbers are positions in fixed lists, so reordering a
 * list changes them.
 */
#include "services/overlays/content/labels.hpp"
#include <algorithm>

namespace tarnivel::overlays {

namespace {

// From the lowest up: what covers the game, its panels, and what wants an answer.
constexpr std::string_view layers[] = {"overlay-main",          "overlay-minimap",         "overlay-economy",
                                       "overlay-lane",          "overlay-build",           "overlay-mayhem",
                                       "overlay-mayhem-draft",  "overlay-bp-queue",        "overlay-draft-bp",
                                       "overlay-draft-summary", "overlay-draft-challenge", "overlay-draft-team",
                                       "overlay-lane-confirm",  "overlay-postgame"};

}

// Runs from 0 for "overlay-main" to 13 for "overlay-postgame". A label that is not listed gets 14,
// the end of the list, and so lies above the rest.
int overlay_layer(std::string_view label) { return static_cast<int>(std::ranges::find(layers, label) - layers); }

std::optional<int> draft_panel_from_label(std::string_view label) {
    const auto found = std::ranges::find(draft_panel_labels, label);
    if (found == draft_panel_labels.end()) return {};
    return static_cast<int>(found - draft_panel_labels.begin());
}

bool draft_panel_pinned(const settings::Settings& settings, int panel) {
    // The panel must be from 0 to 3, as the index is not checked.
    const auto key = draft_panel_pin_keys[static_cast<std::size_t>(panel)];
    return (*settings.read_setting_value(key)).as_bool().value_or(true);
}

bool is_ingame_only_overlay(std::string_view label) {
    return label == "overlay-build" || label == "overlay-mayhem" || label == "overlay-economy" ||
           label == "overlay-mayhem-draft";
}

}
