#pragma once
#include "base/game/game_phase.hpp"
#include "services/overlays/orchestrator/reveal.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"
#include "services/overlays/places/window_memories.hpp"

namespace tarnivel::overlays {

class Workspace;

// Follows what the main overlay's panel of a Mayhem match lies on. The player may move it, and fold it to a pill.
class MayhemMainLayout {
public:
    // Where the panel must go; nothing when it may stay.
    std::optional<LogicalRect> mayhem_build_panel_rect(const LogicalRect& game, const LogicalRect& current,
                                                       std::optional<LogicalRect> remembered,
                                                       std::optional<LogicalRect> reference, bool collapsed,
                                                       double size_factor);

private:
    struct Last {
        LogicalRect game, fitted;
        bool collapsed = false;
        double size_factor = 1;
    };
    std::optional<Last> last_;
};

// The windows that only the Mayhem mode has, and the main overlay during it.
class MayhemWindows {
public:
    struct Parts {
        OverlayDesktop& desktop;
        OverlayReveal& reveal;
        bridge::BridgeState& bridge;
        const settings::Settings& settings;
        const WindowMemoryStore& memories;
        Workspace& workspace;
    };
    explicit MayhemWindows(const Parts& parts) : parts_(parts) {}

    // Made hidden, so that they are there at once when their moment comes.
    void precreate_mayhem_augment_overlay(GamePhase phase);
    void precreate_mayhem_main_overlay(GamePhase phase);

    // Called while the window is shown. What hasn't moved isn't touched.
    void reposition_mayhem_augment_overlay();
    void reposition_mayhem_draft_rail();
    void follow_mayhem_main_layout();

    void forget_places();                             // the next calls place the windows anew
    void forget_main_layout() { main_layout_ = {}; }  // another scene begins

private:
    void precreate(std::string_view label, std::optional<LogicalRect> place, LogicalSize size,
                   std::string_view failure);
    void record_place(std::string_view reason, const std::optional<Bounds>& wanted) const;

    const Parts parts_;
    MayhemMainLayout main_layout_;
    std::optional<LogicalRect> draft_rail_, augment_logical_;
    std::optional<Bounds> augment_physical_;
};

}
