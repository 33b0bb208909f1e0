#pragma once
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/orchestrator/overlay_desktop.hpp"
#include "services/overlays/orchestrator/reveal.hpp"
#include "services/overlays/places/pregame_rects.hpp"

namespace tarnivel::overlays {

// The main overlay during a draft on Summoner's Rift: it follows the League client's window, or stands where the user
// has put it, in the view that its page asked for.
class PregameSurface {
public:
    PregameSurface(OverlayDesktop& desktop, OverlayReveal& reveal, bridge::BridgeState& bridge,
                   const settings::Settings& settings)
        : desktop_(desktop), reveal_(reveal), bridge_(bridge), settings_(settings) {}

    void layout_overlay_main_surfaces();
    void leave();  // the draft

private:
    std::optional<AnchoredRect> wanted_place(const PregameLayout& layout, const LogicalRect& current,
                                             double scale) const;
    AnchoredRect rescaled(const PregameLayout& layout, const LogicalRect& current, double scale, double before) const;

    OverlayDesktop& desktop_;
    OverlayReveal& reveal_;
    bridge::BridgeState& bridge_;
    const settings::Settings& settings_;

    struct LayoutState {
        PregameLayout layout;
        AnchoredRect place;
        double scale = 1;
        bool operator==(const LayoutState&) const = default;
        Json to_json() const;
    };
    std::optional<LayoutState> pending_;  // what the page was last told
};

}
