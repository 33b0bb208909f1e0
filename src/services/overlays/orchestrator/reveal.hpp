#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/orchestrator/overlay_desktop.hpp"

namespace tarnivel::overlays {

enum class RevealOutcome { not_shown, shown, failed };  // not_shown: its time hasn't come, which is no failure

// Shows overlays by their labels: makes their windows when they are first wanted, and places them before they appear.
class OverlayReveal {
public:
    OverlayReveal(OverlayDesktop& desktop, bridge::BridgeState& bridge) : desktop_(desktop), bridge_(bridge) {}

    // A window that was shown before, or one that has appeared for the first time, since its page was loaded.
    enum class Appearance { again, anew };
    RevealOutcome reveal_overlay_window(std::string_view label, GamePhase phase,
                                        Appearance appearance = Appearance::again);
    void hide_overlay_by_label(std::string_view label);

    // Nothing while the window can't or needn't be shown.
    std::optional<LogicalRect> place_of(std::string_view label, GamePhase phase);

    // The window's smallest size: the main overlay can shrink to a pill.
    void apply_overlay_min_size(std::string_view label, bool collapsed);

private:
    RevealOutcome create_and_show(std::string_view label, GamePhase phase);
    RevealOutcome show(std::string_view label, std::string_view failure, TimePoint started);
    bool prepare_existing_overlay(std::string_view label, GamePhase phase);
    void record_reveal_receipt(std::string_view label, std::string_view result, TimePoint started);

    OverlayDesktop& desktop_;
    bridge::BridgeState& bridge_;

    struct RevealReceipt {
        std::string_view result;
        bool native_visible = false;
        TimePoint at;
    };
    std::map<std::string, RevealReceipt, std::less<>> receipts_;
};

}
