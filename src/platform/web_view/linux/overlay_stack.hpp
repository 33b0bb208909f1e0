#pragma once
#include <optional>
#include <vector>
#include "platform/system/linux/x_connection.hpp"
#include "platform/system/windows.hpp"
#include "platform/web_view/application_state.hpp"

namespace tarnivel {

// The window manager doesn't know the overlays, so nobody but this program keeps them in their places: above all other
// programs' windows, in the order of their layers, or just above or below one window. The display tells when any window
// has gone up or down; as long as none does, nothing happens here. Belongs to the user-interface thread.
class OverlayStack {
public:
    explicit OverlayStack(Application::State& application);
    ~OverlayStack();
    OverlayStack(const OverlayStack&) = delete;

    void put_in_order_soon();

private:
    struct Overlay {
        WindowId id = 0;
        int layer = 0;
        WindowId above = 0, below = 0;  // the window that it is attached to
    };
    struct Overlays {
        std::vector<Overlay> on_top, attached;  // from the lowest up
    };
    Overlays visible_overlays() const;
    bool is_covered(const std::vector<Overlay>& on_top, const std::vector<DesktopWindow>& windows) const;
    void attach(const Overlay& overlay, const std::vector<DesktopWindow>& windows);
    void put_in_order();
    void raise(WindowId window);
    void put_beside(WindowId window, WindowId other, std::uint32_t side);  // XCB_STACK_MODE_ABOVE or _BELOW
    void hear_changes();
    bool note_place(std::uint32_t window, std::uint32_t below);

    Application::State& application_;
    std::optional<XConnection> display_;
    std::vector<std::uint32_t> windows_;  // all on the screen with their frames, from the lowest up
    unsigned changes_ = 0, pending_ = 0;  // sources of the main loop
};

}
