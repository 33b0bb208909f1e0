#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/orchestrator/reveal.hpp"

namespace tarnivel::overlays {

inline constexpr std::array<std::string_view, 12> managed_overlay_labels{
    "overlay-main",         "overlay-lane",    "overlay-draft-bp", "overlay-draft-summary", "overlay-draft-challenge",
    "overlay-draft-team",   "overlay-economy", "overlay-build",    "overlay-mayhem",        "overlay-mayhem-draft",
    "overlay-lane-confirm", "overlay-postgame"};

// Makes the windows follow what is wanted, on every pass: shows what is missing, and hides what has no business there.
// What can't be shown is tried four times, and again when its place has changed.
class OverlayEnforcement {
public:
    OverlayEnforcement(OverlayDesktop& desktop, OverlayReveal& reveal, bridge::BridgeState& bridge)
        : desktop_(desktop), reveal_(reveal), bridge_(bridge) {}

    // After a change of what is wanted: also places anew what is visible already.
    void reapply_overlay_visibility(GamePhase phase, const LabelSet& desired);
    void enforce_desired_overlay_visibility(GamePhase phase, const LabelSet& desired);
    // Takes over what the windows really show.
    void finish_overlay_enforcement(const LabelSet& desired);

    void forget_attempts() { states_.clear(); }
    const LabelSet& visible() const { return visible_; }

private:
    struct Target {
        bool eligible = true;
        std::optional<Bounds> bounds;
        bool is_same_as(const Target& other) const;
    };
    struct OverlayEnforcementState {
        std::optional<Target> target;
        int attempts = 0;
        std::optional<TimePoint> next_attempt_at;
        bool told = false;  // that it is being restored
    };

    bool is_wanted(std::string_view label, const LabelSet& desired) const;
    void hide_unwanted(const LabelSet& desired);
    Target find_target(std::string_view label, GamePhase phase);
    void keep_visible(std::string_view label, OverlayEnforcementState& state);
    void restore(std::string_view label, GamePhase phase, OverlayEnforcementState& state);
    void count_failed_attempt(OverlayEnforcementState& state);

    OverlayDesktop& desktop_;
    OverlayReveal& reveal_;
    bridge::BridgeState& bridge_;
    LabelSet visible_;
    std::map<std::string, OverlayEnforcementState, std::less<>> states_;
};

}
