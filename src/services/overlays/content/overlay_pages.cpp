/*
 * Tells which page an overlay window loads and in which phases that page has something to show.
 * The two answers are independent: a label may have an address and still have no content at the
 * moment.
 */
#include "services/overlays/content/overlay_pages.hpp"
#include "base/core/text.hpp"
#include "base/game/training_policy.hpp"

namespace tarnivel::overlays {

namespace {

// Two kinds of address: pages of the main front end, told apart by their query, and pages of their
// own under the tarn-overlay scheme.
constexpr std::pair<std::string_view, std::string_view> addresses[] = {
    {"overlay-main", "index.html?overlay=true&type=console"},
    {"overlay-draft-bp", "index.html?overlay=true&draftPanel=draft_bp"},
    {"overlay-draft-summary", "index.html?overlay=true&draftPanel=draft_summary"},
    {"overlay-draft-challenge", "index.html?overlay=true&draftPanel=draft_challenge"},
    {"overlay-draft-team", "index.html?overlay=true&draftTeam=1"},
    {"overlay-lane", "tarn-overlay://localhost/lane-overlay.html"},
    {"overlay-build", "tarn-overlay://localhost/build-overlay.html"},
    {"overlay-mayhem", "tarn-overlay://localhost/mayhem-overlay.html"},
    {"overlay-economy", "tarn-overlay://localhost/economy-overlay.html"},
    {"overlay-minimap", "tarn-overlay://localhost/minimap-overlay.html"},
    {"overlay-postgame", "tarn-overlay://localhost/postgame-popup.html"},
    {"overlay-mayhem-draft", "tarn-overlay://localhost/mayhem-draft-overlay.html"},
    {"overlay-lane-confirm", "tarn-overlay://localhost/lane-confirm-popup.html"},
};

}

std::optional<std::string> overlay_window_url(std::string_view label) {
    for (const auto& [window, address] : addresses)
        if (window == label) return std::string(address);
    return {};
}

// The rules are tried in turn, and a label that none of them names has no content in any phase.
// "overlay-main" is in two lists, as it has something to show both in a draft and from loading on.
bool overlay_has_content(std::string_view label, GamePhase phase) {
    if (one_of(label, {"overlay-main", "overlay-economy", "overlay-build", "overlay-mayhem"}) &&
        is_loading_or_playing(phase))
        return true;
    if (phase == GamePhase::champ_select &&
        one_of(label, {"overlay-main", "overlay-lane", "overlay-draft-bp", "overlay-draft-summary",
                       "overlay-draft-team", "overlay-mayhem-draft"}))
        return true;
    if (label == "overlay-postgame") return phase != GamePhase::champ_select && !is_loading_or_playing(phase);
    // The one answer that needs more than label and phase.
    if (label == "overlay-draft-challenge") return phase == GamePhase::champ_select && training_challenges_offered();
    return false;
}

}
