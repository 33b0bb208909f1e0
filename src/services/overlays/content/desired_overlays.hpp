#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::settings {
class Settings;
}

// Which overlays the moment calls for. Nothing here touches a window.
namespace tarnivel::overlays {

using LabelSet = std::set<std::string, std::less<>>;

// What the user has switched on.
struct OrchestratorToggles {
    bool bp = true, lane = true, mayhem = true, mayhem_draft = true, economy = true, postgame_recall = true;
    std::vector<int> standalone_draft_panels;  // their numbers, in order
};
OrchestratorToggles read_orchestrator_toggles(const settings::Settings& settings);
bool is_build_recommendations_enabled(const settings::Settings& settings);

std::string_view overlay_scene_for_phase(GamePhase phase, bool is_mayhem, bool main_hidden);
bool default_mouse_ignored_for_phase(GamePhase phase, bool is_mayhem);
bool build_overlay_phase_allowed(GamePhase phase, std::int64_t map_id, bool is_mayhem);

bool is_rift_draft_queue(const bridge::BridgeState& state, bool is_mayhem);
bool draft_overlays_eligible(const settings::Settings& settings, const bridge::BridgeState& state);

struct OverlayMoment {
    GamePhase phase{};
    bool is_mayhem = false;
    bool mayhem_augment_ready = false;
    bool rift_draft = false;
};
LabelSet desired_overlays_for_phase(const settings::Settings& settings, const bridge::BridgeState& state,
                                    const OverlayMoment& moment);

// In a draft, what belongs to the client's window goes when the player turns to something else.
void hide_pregame_overlays_when_client_inactive(const bridge::BridgeState& state, const OverlayMoment& moment,
                                                const std::function<bool(std::string_view label)>& is_focused,
                                                LabelSet& labels);

// Whether a window would be out of place: a draft's panel in a match, or anything over the desktop after the game.
bool overlay_hidden_for_phase(std::string_view label, GamePhase phase, bool game_gone);
void drop_guarded_overlays(LabelSet& labels, GamePhase phase, bool game_gone);

}
