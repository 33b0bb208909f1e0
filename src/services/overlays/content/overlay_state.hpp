#pragma once
#include <optional>
#include <set>
#include <string>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::overlays {

// How the main overlay shall show the draft on Summoner's Rift.
struct PregameLayout {
    enum class Mode { floating, docked, none };  // docked to the League client's window
    enum class View { compact, expanded, full, rail };
    Mode mode = Mode::none;
    View view = View::compact;
    bool operator==(const PregameLayout&) const = default;
};

// How the player has arranged the overlays, and what they show: an area of the bridge's state.
struct OverlayState {
    Json overlay_runtime_snapshot;
    bool overlay_collapsed = false;
    bool overlay_main_mouse_ignored = true;
    std::set<std::string, std::less<>> manually_hidden_overlays;
    bool scoreboard_key_held = false;
    PregameLayout pregame_layout;
    std::optional<double> pregame_text_height;  // of that page, once it has told it
};

}
