#pragma once
#include <algorithm>
#include <string_view>

namespace tarnivel::diagnostics {

// Support hears of the main window and of these; not of the panels beside the League client or of the companion.
inline constexpr std::string_view reported_overlays[] = {
    "overlay-main",         "overlay-lane",    "overlay-economy",      "overlay-build",   "overlay-mayhem",
    "overlay-mayhem-draft", "overlay-minimap", "overlay-lane-confirm", "overlay-postgame"};

// Their labels, for good; empty for other windows.
constexpr std::string_view reported_overlay(std::string_view label) {
    const auto* const known = std::ranges::find(reported_overlays, label);
    return known == std::end(reported_overlays) ? "" : *known;
}
constexpr std::string_view reported_window(std::string_view label) {
    return label == "main" ? "main" : reported_overlay(label);
}

}
