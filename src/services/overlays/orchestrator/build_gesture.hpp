#pragma once
#include "services/overlays/orchestrator/overlay_desktop.hpp"

namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::overlays {

class BuildPreferences;

// One drag of the build overlay, from the press on it to the release.
struct BuildOverlayGesture {
    std::optional<std::int64_t> game_id;
    Json preferences;            // as they would be saved now
    double pixels_per_unit = 1;  // of the overlay's layout
    double anchor_offset_x = 0, anchor_offset_y = 0;
    int anchor_x = 0, anchor_y = 0;  // where the pointer was with these offsets
    bool changed = false;
};

// Moves and scales the build overlay while the player holds the middle mouse button over it. He sees it at once, and
// only the release saves it. A gesture that isn't to go on has given up what was tried out. The pointer is in pixels of
// the screen.
class BuildGestures {
public:
    struct Parts {
        const OverlayDesktop& desktop;
        bridge::BridgeState& bridge;
        const settings::Settings& settings;
        BuildPreferences& preferences;
    };
    explicit BuildGestures(const Parts& parts) : parts_(parts) {}

    bool build_overlay_gesture_allowed() const;
    std::optional<BuildOverlayGesture> begin_build_overlay_gesture(int x, int y);

    // False when the gesture isn't to go on.
    bool move_build_overlay_gesture(BuildOverlayGesture& gesture, int x, int y);
    bool zoom_build_overlay_gesture(BuildOverlayGesture& gesture, int x, int y, int wheel_delta);

    void end_build_overlay_gesture(const BuildOverlayGesture& gesture);

private:
    bool can_be_seen() const;
    bool build_overlay_gesture_alive(const BuildOverlayGesture& gesture) const;
    bool give_up();
    void try_out(BuildOverlayGesture& gesture);

    const Parts parts_;
};

}
